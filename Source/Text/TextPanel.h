// The text tool's property bar and card. They show the current text layer and change it.
#pragma once

#include "Source/Text/TextParameters.h"

class CFont;
struct canvas;
struct cruiser;

const text_parameters& text_panel_settings();
// Font, size and alignment as they stand, and what was chosen for the next text while none was. Place and colour are
// not among them.
text_parameters next_text_settings();
// As soon as the text in hand is left, if there is one that isn't changed before.
void set_next_text_settings(const text_parameters& next);
void save_text_choice();                 // font, size and alignment, for the next start
void update_text_state(cruiser* item);   // they show its settings, or the next text's when it is none
void set_text_settings_for(bool shadow); // colour, opacity, blur and method are then the shadow's
// The text that is being edited takes the current colour. All steps of a drag, with the call that ends it, are one
// change.
void text_color_change(bool dragging);

// Names the fonts of its texts that aren't installed, when there are any.
void tell_missing_fonts(canvas& doc);
// The font of that name, or else the palettes'; null without any font.
const CFont* translate_font_name(std::string_view name);
