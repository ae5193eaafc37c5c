// The picture that shows while the program starts.
#pragma once

#include <cstdint>

void ShowSplash();
// Says on the splash screen, when it is open, what is being done. Null leaves a line as it is.
void set_splash_screen_info(const unsigned char* line1, const unsigned char* line2);
// Closes the splash screen when it is open.
void DisposeSplash();

extern int16_t gRandomGloryIndex; // of the first of its small pictures
