// A category of the user's own, begun with the current brush.
#pragma once

void do_save_brush(); // a selected rectangle of the picture becomes its icon; asks for the name
