// Memory for the averaged pixels of tiles (KeptBlocks.h) that is made ready while the painter rests.
#pragma once

bool lacks_room_for_blocks(); // redraws went without some
// Makes a little of it. True when there is enough now, and the next redraw can fill it.
bool make_room_for_blocks();
