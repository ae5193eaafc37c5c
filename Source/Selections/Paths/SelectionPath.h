// Selection paths: vector outlines that render into a document's selection.
#pragma once

#include "Platform/Basics/Types.h"
#include "Source/Core/Queue.h"

struct frisket : queue {
    static constexpr uint16_t kSelected = 0x0002;
    static constexpr uint16_t kRendered = 0x2000; // part of the selection

    uint16_t flags = 0;
    int16_t edge_count = 0;
    Handle points = nullptr; // edge_count + 1 points of two 16.16 numbers
    queue holes;             // of a group: its members
    queue spare_queue;
    Fixed bounds[4] = {};
    int16_t grouplevel = 0;
    int16_t cpoint_count = 0;
    Handle control_points = nullptr;
    Fixed feather_radius = 0;
    uint16_t opacity = 65535;
    bool group = false;
    bool open = false;
    Str63 name = {};
};
