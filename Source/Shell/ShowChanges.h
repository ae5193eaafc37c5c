// Everything that shows the current document follows its changes: lists, thumbnails, cards, menus and buttons.
#pragma once

// The event loops call this before they wait. While a tool follows the pointer the changes wait.
void show_changes();
