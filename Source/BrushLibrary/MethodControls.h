// The method of the current brush as the user chooses it: a category, and a method within it.
#pragma once

#include <cstdint>

struct popup_record;

namespace MethodCategory {
enum : int16_t { Buildup, Cover, Eraser, Drip, Mask, Cloning, Wet, DigitalWet, Plugin, None };
}
int16_t get_methods_category();
extern int16_t methods_subcategory; // counted from 0

void type_to_method(int16_t pen_type); // shows this one as chosen
void show_brush_method();              // that of the current brush
// The same, and the brush takes it as if it had been chosen: a method for masks becomes one that covers. Recorded.
void inval_method_popup();

// Gives the current brush the chosen method.
void methods_respond_proc();
// The same for a newly chosen category, with its usual method.
void choose_method_category(int16_t category);

void stuff_methods_menu_2(popup_record* popup); // with the categories
void stuff_methods_menu(popup_record* popup);   // with the methods of the chosen category
