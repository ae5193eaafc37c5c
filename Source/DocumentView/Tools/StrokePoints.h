// From the pen's samples to the points that are painted: damping, the smooth curve between samples, straight
// directions, snapping to shapes, and leaving out what lies on a straight run.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"
#include "Source/DocumentView/DocEvent.h"

#include <array>
#include <optional>
#include <vector>

extern bool g_use_brush_inbetweens; // points between the pen's, on a smooth curve
extern int32_t g_brush_inbetweens;  // how many
extern Fixed global_damping;        // 0 to 1.0

namespace Tessary::Umbrane::Tools {

// Rakes and ribbons lie across the way they take. Short steps between whole pixels tell that wrongly: a rake's outer
// hairs would jump and leave gaps, and a ribbon would cover itself in jags. 0 for other brushes.
double least_step_across(double zoom = 1);

// Drops the points of a stroke that lie on a straight run with the pen held alike. Where the brush follows the speed,
// it joins steps that are suddenly short.
class DrawPointProcessor {
public:
    static DrawPointProcessor& Instance();

    void QueueFirst(const BrushSavePnt& p);
    void QueueNext(const BrushSavePnt& p);
    void DrawRemaining(); // the point that is held back
    void DrawRun();       // the same, but not amid a step
    void Clear() { holding = holding_step = false; }

private:
    void ComeDown(const BrushSavePnt& next) const;
    void DrawTo(const BrushSavePnt&);
    void QueueStep(const BrushSavePnt& p);

    BrushSavePnt anchor; // the last point drawn
    BrushSavePnt run_start, run_end;
    bool begins = false;                        // nothing is drawn after the first point yet
    bool holding = false, holding_step = false; // the step from the anchor to the start of the run
    double step = 0;                            // how long the last one was
};

// One stroke at a time. Samples are in 16.16 pixels of the whole screen.
class StrokePoints {
public:
    static StrokePoints& Instance();

    // Constrained: to one of eight directions, once the pen has left its first place.
    void Begin(const UmbrEditArea& area, const BrushSavePnt& sample, bool constrained, bool snap);
    void Add(const BrushSavePnt& sample, bool snap);
    void End(bool snap);

    WinPoint InWindow(const BrushSavePnt& sample) const;
    WinPoint OnScreen() const; // the last point

private:
    BrushSavePnt ToWindow(BrushSavePnt sample) const;
    BrushSavePnt Evened(const BrushSavePnt&, bool snap);
    void DrawLatest(bool snap);
    BrushSavePnt ToPicture(BrushSavePnt p) const;
    bool IsStillDot(const BrushSavePnt& picture);
    void BeginPiece(const BrushSavePnt& picture);
    void EndPiece(bool snap);
    void DrawStart();
    void Draw(BrushSavePnt picture, bool snap);
    void CatchUp(bool snap);
    double LeastWay() const;
    BrushSavePnt Constrained(BrushSavePnt) const;
    void DrawCurve(bool snap);
    BrushSavePnt& Latest(size_t back = 0) { return fifo[(npoints - 1 - back) % fifo.size()]; }

    const UmbrEditArea* area = nullptr;
    Point screen_origin;              // in the window
    std::array<BrushSavePnt, 4> fifo; // the last points, damped, in the window
    size_t npoints = 0;
    std::vector<BrushSavePnt> latest_way; // the samples of the last straight piece, as a mouse told them
    bool is_near = false;                 // the newest, to the one before: it moves on until it tells the way
    int pieces = 0;                       // a stroke along a path has several when it leaves the path and comes back
    uint32_t step_before = 0;
    Fixed last[2] = {};
    bool constrained = false;
    bool moved = false; // far enough to tell a direction
    Fixed constrain_org[2] = {};
    std::optional<double> direction; // chosen when it has
    std::vector<BrushSavePnt> start; // in the picture, of a stroke that may yet become a dot
    bool still = false;              // it is one as yet
    BrushSavePnt strongest;          // where it began, with the pen as it pressed most
};

// Onto the line through the origin; y points down, angles turn upwards. Points are 16.16.
void snap_fixed_to_angle(const Fixed* origin, Fixed* point, double angle);
// The nearest of eight directions: level and upright ones reach 30 degrees to either side.
double nearest_octant(const Fixed* origin, const Fixed* point);

} // namespace Tessary::Umbrane::Tools
