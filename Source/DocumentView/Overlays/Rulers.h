// The rulers of a document.
#pragma once

#include "Platform/Basics/Types.h"

class DocEvent;
class UmbrEditArea;

struct ruler_rec {
    bool shown = false;
    int16_t unit = 2;
    Fixed origin_x = 0;
    Fixed origin_y = 0;
    bool snap = false; // guides snap to ruler ticks
};

inline constexpr int kRulerWidth = 15;
void draw_rulers(UmbrEditArea& area);
void ruler_hit(const DocEvent& e); // a press in them
