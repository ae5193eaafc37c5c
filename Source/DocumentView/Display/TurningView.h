// Follows a hand that turns the page. The layers are composed once, upright, and that picture is turned; the window is
// only exact again when it is redrawn afterwards.
#pragma once

#include "Platform/Drawing/QuickDraw.h"
#include "Source/Document/ViewTransforms.h"

struct canvas;

class TurningView {
public:
    // While it lives, redraws of the document's window take their pixels from here.
    explicit TurningView(canvas& doc);
    ~TurningView();
    TurningView(const TurningView&) = delete;
    TurningView& operator=(const TurningView&) = delete;

    // The one that draws the document; null without.
    static const TurningView* Of(const canvas& doc);
    void Draw(uint32_t* pixels, const Rect& band) const;

private:
    canvas& doc;
    CGrafPtr upright = nullptr;
    CanvasTransforms to_upright;
};
