// A window over the current document that shows a bending brush's head, for whoever tunes the simulation: hand one to
// the CDeformableMedia in CDeformableBrush::BuildHead.
#pragma once

#include "Platform/Drawing/CoreGraphics.h"
#include "Platform/Windows/Windows.h"
#include "RIPLib/Source/StrokeBrushes/DeformableMedia.h"

class BrushHeadWindow : public IHeadOverlay {
public:
    BrushHeadWindow() = default;
    BrushHeadWindow(const BrushHeadWindow&) = delete;
    BrushHeadWindow& operator=(const BrushHeadWindow&) = delete;
    ~BrushHeadWindow() override { Terminate(); }

    void Initialize(int size) override;
    double Clear() override;
    void DrawLine(Line, CPoint2D from, CPoint2D to) override;
    void DrawFerule(CVector2D lean, float width, float height, float angle) override;
    void Update(CPoint2D head_in_picture) override;

private:
    void Terminate();

    WindowRef window_ = nullptr;
    CGContextRef context_ = nullptr; // from Clear to Update, with the head at its origin
    int half_ = 0;
};
