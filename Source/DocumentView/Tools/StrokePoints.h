// From the pen's samples to the points that are painted: damping, the smooth curve between samples, straight directions
// and snapping to shapes. StraightRuns.h hands them on.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/Tools/MouseWay.h"
#include "Source/DocumentView/Tools/Tremble.h"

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
    BrushSavePnt ToPicture(BrushSavePnt p) const;
    void ChooseDirection(const BrushSavePnt& newest);
    void DrawLatest(bool snap);
    bool IsStillDot(const BrushSavePnt& picture);
    bool LacksDot(const BrushSavePnt& end) const;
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
    MouseWay mouse_way;
    Tremble tremble;
    bool is_near = false; // the newest, to the one before: it moves on until it tells the way
    int pieces = 0;       // a stroke along a path has several when it leaves the path and comes back
    uint32_t step_before = 0;
    Fixed last[2] = {};
    bool constrained = false;
    bool moved = false; // far enough to tell a direction
    Fixed constrain_org[2] = {};
    std::optional<double> direction; // chosen when it has
    std::vector<BrushSavePnt> start; // in the picture, of a stroke that may yet become a dot
    bool still = false;              // it is one as yet
    BrushSavePnt strongest;          // where it began, with the pen as it pressed most
    bool pressed_harder = false;     // than at its first touch
    double slip = 0;                 // how far the pen has been from there, in the picture
    double way = 0;                  // that it has gone in all, up to the last point drawn
    BrushSavePnt last_drawn;
};

} // namespace Tessary::Umbrane::Tools
