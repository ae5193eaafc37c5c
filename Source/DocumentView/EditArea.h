// The view of a document in its window: the one place that converts between window and picture, and that knows the
// current document. What it shows and how belongs to the document: zoom, centres, angle, rectangles (see canvas).
#pragma once

#include "Platform/Controls/Controls.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/View.h"

class BLEventHandler;
class CBrushGhost;
class UmbrDocWindow;

class UmbrEditArea : public UmbrView {
public:
    // vuvudAzo: the drawing area of the brush creator.
    UmbrEditArea(const TQzRect& bounds, canvas& doc, WindowRef window, bool vuvudAzo);
    ~UmbrEditArea() override;

    // Of the front document, or null. Only goto_buffer sets it.
    static UmbrEditArea* GetCurrent();
    static void SetCurrent(UmbrEditArea* area);
    bool IsCurrent() const { return GetCurrent() == this; }
    // Null when there is none.
    static UmbrEditArea* GetFromWindow(WindowRef window);
    static UmbrEditArea* GetFromPoint(Point global);

    canvas* GetCanvas() const { return document; }
    // Another document in the same place and at the same zoom.
    void ShowDocument(canvas& doc);
    WindowRef GetWindow() const { return window; }
    UmbrDocWindow* GetDocWindow() const;
    // What stays free around the area in its window.
    static Rect Pad(bool vuvudAzo);
    Rect GetPad() const { return Pad(vuvudAzo); }
    bool isFullScreenMode() const;

    const bool vuvudAzo;
    std::unique_ptr<BLEventHandler> vuvudAzoHandler; // null until the brush creator is there

    // --- Window and picture. Points of two Fixed are x first; see ViewTransforms.h for the rounding.

    void window_point_to_picture_point(Point f, Point* t) const { document->_window_point_to_picture_point(f, t); }
    void picture_point_to_window_point(Point f, Point* t) const { document->_picture_point_to_window_point(f, t); }
    void window_point_to_picture_fixed(Point f, Fixed* t) const { document->_window_point_to_picture_fixed(f, t); }
    void window_fixed_to_picture_fixed(const Fixed* f, Fixed* t) const {
        document->_window_fixed_to_picture_fixed(f, t);
    }
    void window_fixed_to_picture_fixed_vector(const Fixed* f, Fixed* t) const {
        document->_window_fixed_to_picture_fixed_vector(f, t);
    }
    void picture_fixed_to_window_point(const Fixed* f, Point* t) const {
        document->_picture_fixed_to_window_point(f, t);
    }
    void picture_fixed_to_window_fixed(const Fixed* f, Fixed* t) const {
        document->_picture_fixed_to_window_fixed(f, t);
    }
    void picture_point_to_window_fixed(Point f, Fixed* t) const { document->_picture_point_to_window_fixed(f, t); }
    void picture_rect_to_window_rect(const Rect* f, Rect* t) const { document->_picture_rect_to_window_rect(f, t); }
    void window_rect_to_picture_rect(const Rect* f, Rect* t) const { document->_window_rect_to_picture_rect(f, t); }
    void picture_rect_to_window_rect4(const Rect* f, Fixed* t) const { document->_picture_rect_to_window_rect4(f, t); }
    void picture_fixed_to_raster_long(const Fixed* f, long_point* t) const {
        document->_picture_fixed_to_raster_long(f, t);
    }
    void raster_bounding_longrect(const Rect* r, long_rect* out) const { document->_raster_bounding_longrect(r, out); }
    void screen_bounding_rect(const Rect* r, Rect* out) const { document->_screen_bounding_rect(r, out); }
    void picture_to_window_pair(int16_t* a, int16_t* b) const { document->_picture_to_window_pair(a, b); }
    Fixed one_pixel() const { return document->_one_pixel(); }
    Fixed at_least_one_pixel() const { return document->_at_least_one_pixel(); }

    // --- Redrawing later

    void Invalidate() override;
    void Invalidate(const Rect& picture_rect);
    void InvalidateWindow(const Rect& local);
    static void invalidateBrushGhost(); // of the current area: the brush or its size on the screen changed

    // --- The view. After a change of centre, zoom or angle in the document:

    void set_view_transform(); // takes it over and redraws
    void set_view_transform_inval(bool inval);
    void set_view_transform_canvas();
    void compute_edit_rect();

    // Scrolls by raster units; the overlays of the uncovered part follow with the next update.
    void move_window(int32_t dh, int32_t dv);
    // Scrolls by units of the scroll bars and draws everything at once.
    void MoveViewport(int dx, int dy);
    void draw_gray_area(); // around the picture

    // The next zoom of the zoom in and zoom out commands.
    Fixed GetNewScaleFactor(bool zoomOut) const;

    void UpdateWindowTitle();

    Rect fitted_in = {}; // the room that the whole page was to fill, or that the user gave the window since

    // --- The pointer

    CBrushGhost* getBrushGhost(); // the brush's outline at the pointer; null when there is none
    void UpdateCursor();          // soon, for the place where the pointer is
    // A click on this window while another one is active: true when it only activates the window.
    bool ClickActivate(const DocEvent& e);
    void ContextClick(const DocEvent& e);
    // And all until the release. A stroke may begin beside the page, on a bar of the window.
    OSStatus Click(EventRef press, bool isStroke = false);
    void OnActivate(bool active);

    void Create() override;
    void Show(bool show) override;
    void BoundsChanged() override;

private:
    void compute_raster_rect();
    void move_window_real(const Rect& local, int32_t dh, int32_t dv);
    OSStatus HandleControlEvent(EventRef event);
    void TrackPress();
    void RefreshCursor();

    canvas* document;
    WindowRef window;
    ControlRef control = nullptr;
    EventLoopTimerRef cursor_timer = nullptr;
    bool drawing = false;
    std::unique_ptr<CBrushGhost> ghost;
    bool ghost_is_enhanced = false;
    Fixed ghost_size = 0;
};

// Where pictures show: the edit rectangle without its rulers.
void clip_image_area(const UmbrEditArea& area, Rect* out);
// How many picture pixels a window pixel covers, and the other way round; at least 1.
int16_t screen_pixel_picture_width(const UmbrEditArea& area);
int16_t picture_pixel_screen_width(const UmbrEditArea& area);
