// The view of a document in a window: its place there, and every conversion between window and picture.
#pragma once

#include "Platform/QuickDraw.h"
#include "Platform/Windows.h"
#include "Source/Document/Picture.h"

class UmbrEditArea {
public:
    UmbrEditArea(canvas& doc, WindowRef window) : document(&doc), window(window) {}
    virtual ~UmbrEditArea() = default;

    // The area of the front document, or null.
    static UmbrEditArea* GetCurrent();

    canvas* GetCanvas() const { return document; }
    WindowRef GetWindow() const { return window; }

    virtual void Invalidate();
    virtual void Invalidate(const Rect& picture_rect);
    void UpdateWindowTitle();
    void set_view_transform();

private:
    canvas* document;
    WindowRef window;
};

// Where pictures show: the edit rectangle without its rulers.
void clip_image_area(const UmbrEditArea& area, Rect* out);
