// The brush tool: from the pen's samples to the points of a stroke. Cloner, eraser and the other painting tools share
// all of it.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"
#include "Source/DocumentView/Tools/Tool.h"

extern bool brush_tracking;         // a freehand stroke is being followed
extern bool stroke_any;             // a stroke has had a point
extern int16_t stroke_modifiers;    // of its first press
extern bool brush_is_constrained;   // to one of eight directions
extern bool g_use_brush_inbetweens; // points between the pen's, on a smooth curve
extern int32_t g_brush_inbetweens;  // how many
extern Fixed global_damping;        // 0 to 1.0
extern bool segmented_strokes;      // clicks join straight lines
extern bool stroke_playback;        // a click plays the stored stroke
inline bool get_draw_style_brush_value() { return segmented_strokes; }

namespace Tessary::Umbrane::Tools {

class CBrushTool : public CTool {
public:
    ~CBrushTool() override;

    void OnMouseDown(const DocEvent& e) override;
    void OnMouseMove(const DocEvent& e) override;
    void OnMouseUp(const DocEvent& e) override;
    void OnTrackCursor(const DocEvent& e) override;
    void BeginTool(int16_t previousId) override;
    void EndTool(int16_t nextId) override;
    void EraseGhost(UmbrEditArea* area, bool alsoInvalidate) override;
    void AbortAction() override;
    void ResetAction() override;
    bool OnEnterKey() override;
    bool IsBrushingTool() const override { return true; }

protected:
    bool track_down(const DocEvent& e); // true when a stroke began
    void track_move(const DocEvent& e);
    void track_up(const DocEvent& e);

private:
    bool liquidInkEraseSwap = false; // an eraser paints on liquid ink, with another dab
};

// Drops the points of a stroke that lie on a straight run with the pen held alike.
class DrawPointProcessor {
public:
    static DrawPointProcessor& Instance();

    void QueueFirst(const BrushSavePnt& p);
    void QueueNext(const BrushSavePnt& p);
    void DrawRemaining(); // the point that is held back
    void Clear() { holding = false; }

private:
    bool CheckLine(const BrushSavePnt& a, const BrushSavePnt& b, const BrushSavePnt& c) const;
    static bool CheckTabletParams(const BrushSavePnt& a, const BrushSavePnt& b);
    void Draw(BrushSavePnt p);

    BrushSavePnt anchor; // the last point drawn
    BrushSavePnt run_start, run_end;
    bool holding = false;
};

} // namespace Tessary::Umbrane::Tools

// Makes the layer current that the brush needs, or the picture itself.
void activate_proper_layer(canvas* doc);
// Onto the line through the origin in the nearest of eight directions, chosen once for each stroke; points are 16.16.
void snap_fixed_to_nearest_octant(const Fixed* origin, Fixed* point);
void snap_fixed_to_angle(const Fixed* origin, Fixed* point, double angle);
