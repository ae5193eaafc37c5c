// The brush tool: what a click means, whether the brush can paint there, and the stroke that follows. Cloner, eraser
// and the other painting tools share all of it.
#pragma once

#include "Source/DocumentView/Tools/Tool.h"

extern bool brush_tracking;      // a freehand stroke is being followed
extern int16_t stroke_modifiers; // of its first press
extern bool segmented_strokes;   // clicks join straight lines
extern bool stroke_playback;     // a click plays the stored stroke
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
    class Preparation;
    void FinishStroke(); // puts back what the stroke changed for itself
};

} // namespace Tessary::Umbrane::Tools

// Makes the layer current that the brush needs, or the picture itself.
void activate_proper_layer(canvas* doc);
// Whether the brush can paint on what is current; says why not. Makes a layer for the brushes that need their own.
bool brush_can_paint_on(canvas* doc, bool in_brush_creator);
