// Turns the picture into a print: a black block that follows its edges, over a few flat colours.
#pragma once

void do_woodcut(bool playback);
