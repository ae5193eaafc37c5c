// The screen that welcomes the user: a picture with two web pages, whose links say what to do first.
#pragma once

#include "Platform/Basics/Types.h"

#include <functional>

namespace WelcomePage {
enum : int16_t { Welcome, About, Content, Videos };
}

void do_welcome_screen(int16_t page, bool show);
// It shows pages, which need their window bundle.
bool welcome_screen_available();
void dispose_welcome_screen(); // when it is shown
void centre_welcome_screen();

extern bool gShowWelcome; // at the start; a program that is worked by a script has no use for it
void prep_welcome();      // at the start: turns to the next tip, and asks for the screen

// Closes the screen; the action runs once it is gone. A page of 0 or more opens it again after that.
void close_welcome_screen_for(std::function<void()> action, int16_t reopen = -1);
void do_queued_welcome_action();
