// Brushes that bend: a simulated brush head stands between the pen and what is painted. Heads are built from the
// settings of the current brush.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"
#include "RIPLib/Source/StrokeBrushes/DeformableMedia.h"

struct TBristlePoint;

class CDeformableBrush {
public:
    void TerminateDeformableMedia() { media_.reset(); }

protected:
    void BuildHead(std::span<const CVector2D> bristles); // anew for each stroke: nothing of another one bends it
    // Without a point the head is lifted and upright.
    HeadPoint HeadPosition(const BrushSavePnt*) const;
    static HeadPose Pose(const BrushSavePnt*);

    std::optional<CDeformableMedia> media_;
};

// For dabs and ribbons: they are painted where the tip of the head's one spine lies.
class CDeformableBitmapBrush : public CDeformableBrush {
public:
    void InitializeDeformableMedia() { BuildHead({}); }
    // Moves the head after the pen; the point comes back as the tip's.
    void UpdateDeformableMedia(BrushTrackingState*, bool reset);
};

// For bristles: the head places each, and tells how firmly it touches the paper. It comes down gently, and paints from
// a stroke's third point on.
class CDeformableBristleBrush : public CDeformableBrush {
public:
    virtual ~CDeformableBristleBrush() = default;
    virtual void PaintFirstPoint(BrushTrackingState* previous, BrushTrackingState* current) = 0;
    virtual void PaintNextPoint(BrushTrackingState* previous, BrushTrackingState* current, bool sample,
                                CRect& changed) = 0;

protected:
    using Bristles = std::span<TBristlePoint>;

    void InitializeDeformableMedia(Bristles);
    void UpdateDeformableMedia(Bristles, BrushTrackingState*, bool reset);
    void DeformableMediaFirstPoint(Bristles, BrushTrackingState* current);
    void DeformableMediaNextPoint(Bristles, BrushTrackingState* previous, BrushTrackingState* current, bool sample,
                                  CRect& changed);
    void PressDeformableMedia(Bristles, BrushSavePnt); // the tips spread where the head comes down
    double WarmedUp() const;                           // 0 to 1

private:
    double Splay();

    int points_ = 0, warm_up_points_ = 1;
    double way_ = 0; // pixels painted so far
    CPoint2D last_place_;
    HeadPoint tips_offset_; // of their mean from the head, which is set off against it
    double drag_ = 0;
};
