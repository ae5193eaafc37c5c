// The facts behind the menu categories, asked of the documents and the program whenever they are wanted.
#pragma once

#include "Platform/Basics/Types.h"

namespace MenuFact {
enum : int16_t {
    DocumentOpen = 2,
    ImpastoShown = 10,
    TracingPaperShown = 11,
    TracingPaper = 84,
    GridShown = 91,
    PerspectiveGridShown = 92,
    CanFade = 100,
    LastEffect = 113,
    SecondLastEffect = 114,
    CloneSource = 138,
    FirstPanel = 124,
    LastPanel = 166,
};
}

// 1 yes, 0 no, 2 does not apply now.
int16_t get_update_cat_value(int16_t category);

// What an item says that follows the fact, "Show Grid" or "Hide Grid". Leaves the text alone when there is nothing to
// say.
void menu_category_text(int16_t category, unsigned char* text);
// Beyond the categories, for items that only have a text.
inline constexpr int16_t kGoldenSectionText = 1001;
inline constexpr int16_t kLayoutGridText = 1002;
