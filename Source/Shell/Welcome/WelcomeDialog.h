// The screen that welcomes the user.
#pragma once

#include "Platform/Basics/Types.h"

void do_welcome_screen(int16_t form, bool asked); // form 1 tells about the program
// It shows pages, which need their window bundle.
bool welcome_screen_available();
void dispose_welcome_screen(); // when it is shown

class CWelcomeDialog {
public:
    static void DoQueuedAction(); // what was chosen there, once it is gone
};
