// The current brush kept under a name: as a variant of its category, or as the first of a new one.
#pragma once

void do_save_variant(); // asks for the name
void do_save_brush();   // asks for the name; its icon is the selected rectangle of the picture, else the brush's dab
