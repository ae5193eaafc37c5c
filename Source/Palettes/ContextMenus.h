// The menus that a control-click opens.
#pragma once

#include "Platform/Events/EventQueue.h"

// Of a tool, over a document; the place is local to the window.
struct CToolContextMMngr {
    static void DoSelect(EventRecord* event, int16_t tool);
};

// Tells the user that there is none, as in the lists of channels, scripts and recent brushes.
void no_context_menu();
