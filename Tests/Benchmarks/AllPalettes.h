// For benchmarks of the whole program.
#pragma once

#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/ScoreCardPalettes.h"

// With every card open. Those that float are moved to the right, out of the picture's way.
inline void ShowAllPalettes() {
    constexpr int16_t kLeft = 1100, kTop = 90, kStep = 30;
    int16_t left = kLeft;
    for (palette* p : all_palettes()) {
        if (score_cards(p).empty() || (is_docked(p) && !is_palette_visible(p))) continue;
        ShowHideScoreCard(score_cards(p).front(), true, true);
        score_card_open_all(p);
        if (!is_docked(p)) MoveWindow(p->window, std::exchange(left, static_cast<int16_t>(left + kStep)), kTop, false);
    }
}
