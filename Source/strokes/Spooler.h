// From the pen's samples to the points of a stroke: pressure through the user's response curve, and the brush's own
// settings in place of what a mouse can't tell. And the curves that join the samples.
#pragma once

#include "Platform/Basics/Types.h"
#include "RIPLib/Source/BrushEngine/BrushState.h"

#include <memory>
#include <vector>

struct TQzScaledTabletPacket;

class CSpooler {
public:
    static CSpooler& getInstance();
    static void dispose(); // at quitting

    void init(); // at start-up

    // Rebuilds the response curve when the device's number of levels changed; with `force` always, as after a change of
    // the tracking settings.
    void tableCalc(bool force);

    // A press at a place local to the current port. What the pen sent before it is dropped.
    void mouseDown(Point local, uint32_t time);
    // The next point, on the whole screen in 16.16 pixels, from the press on. Without a new one this shows what was
    // painted and waits for a tick, then the last point comes again. False once the pen has been lifted.
    bool dragEvent(BrushSavePnt* p);
    bool notDoneStroke() const { return !stroke_done; }
    void mouseUp(); // back to the user's own brush

    bool moveEvent(BrushSavePnt* p); // where the pen hovers; false when it does not

    void convertPacket(const TQzScaledTabletPacket& packet, BrushSavePnt* p) const;

private:
    static std::unique_ptr<CSpooler> mpInstance;

    bool stroke_done = true;
    int table_levels = -1;
    std::vector<Fixed> pressure_table; // by level
};

// The response to a device's pressure levels; scale is the part of its pressure that counts as full.
std::vector<Fixed> PressureTable(int levels, Fixed scale, Fixed power);

// A Catmull-Rom curve through four values; it runs from g1 at t = 0 to g2 at t = 1.
struct CubicCurve {
    float g0 = 0, g1 = 0, g2 = 0, g3 = 0;

    void CatmullGeomToCoef(); // to be called after setting the values
    float EvaluateAt(float t) const { return a * t * t * t + b * t * t + c * t + d; }

private:
    float a = 0, b = 0, c = 0, d = 0;
};

struct CubicCurve2D {
    CubicCurve x, y;

    void CatmullGeomToCoef() {
        x.CatmullGeomToCoef();
        y.CatmullGeomToCoef();
    }
};
