// Everything that shows the current document follows its changes: lists, thumbnails, cards, menus and buttons.
#pragma once

struct canvas;

// The event loops call this before they wait. While a tool follows the pointer the changes wait.
void show_changes();

// What the desktop calls the program's window: after the current document, or the one that a question is about.
void name_window_after(const canvas* doc);
