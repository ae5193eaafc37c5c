// What the one floating selector window shows.
#pragma once

#include "Platform/Events/EventQueue.h"

class CSelectorWindow {
public:
    virtual ~CSelectorWindow() = default;
    virtual void update_event(const EventRecord&) {}
    virtual void mouse_down_event(const EventRecord&) {}
    virtual bool key_down_event(const EventRecord&) { return false; } // true: the key was for it
    virtual void update_tooltip(const EventRecord&) {}
    virtual void activate_event(const EventRecord&) {}
};
