// A document's window: the edit area with its scroll bars and zoom controls, and the window's own events. A window is
// normal, fills the screen alone, or all of them are maximised to the space between the palettes.
#pragma once

#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/View.h"

class UmbrDocScaleSlider;
class UmbrDocScrollBar;
class UmbrEditArea;
class edit_object;

class UmbrDocWindow : public UmbrWindow {
public:
    UmbrDocWindow(WindowRef window, canvas& doc, bool vuvudAzo);
    ~UmbrDocWindow() override;

    // The front document's, or null.
    static UmbrDocWindow* GetCurrent();

    UmbrEditArea* GetEditArea() const { return edit_area; }
    UmbrDocScaleSlider* GetDocScaleSlider() const { return zoom_slider; } // null in the brush creator

    // Asks to save changes; false when the document stays open. Otherwise this window is gone.
    bool CloseFile(bool ask);
    // Closes at once, and disposes of the document.
    void Dispose();

    void Activate(bool active); // its title bar
    void BringWindowToFront();
    void resize_window(); // takes over the window's size
    void UpdateScrollBarPositions();
    void UpdateZoomControls(); // shows the zoom and the size
    Point GetIdealSize() const;
    void ShowPointer(Point global, uint32_t modifiers); // the one that belongs to what lies there

    bool isFullScreenMode() const { return full_screen; }
    void window_into_full_screen();
    void window_out_of_full_screen();
    void KeepBesidePalettes(); // on the full screen, after the free space changed

    static bool IsMaximizedMode();
    static void MaximizeAllWindows(bool on);
    static void UpdateMaximizedWindows(); // after the free space changed
    void SetMaximizedMode(bool on);

    // Keeps the bounds that the user drags the window to on the screen and lets them snap to the maximised ones.
    Rect ConstrainBounds(const Rect& start, const Rect& proposed);

    void BoundsChanged() override;

private:
    void CreateControls(canvas& doc, bool vuvudAzo);
    void ShowControls(bool show);
    void SetTrackingArea();
    OSStatus HandleWindowEvent(EventRef event);
    OSStatus HandleCursorChange(EventRef event);
    OSStatus HandleSizeEvent(EventRef event);
    void OnBoundsChanged();
    void OnActivate(bool active);
    void ShowToolTip(Point local);
    Rect GetMaximizedBounds(WindowRegionCode region) const;
    bool AlmostMaximized(const Rect& r, WindowRegionCode region) const;

    UmbrEditArea* edit_area = nullptr;
    UmbrDocScrollBar* v_scroll_bar = nullptr;
    UmbrDocScrollBar* h_scroll_bar = nullptr;
    UmbrDocScaleSlider* zoom_slider = nullptr;
    std::unique_ptr<edit_object> object;
    Point last_global_mouse{-32767, -32767};
    EventLoopTimerRef tool_tip_timer = nullptr;
    MouseTrackingRef tracking = nullptr;
    Rect saved_bounds;  // the content's place before it filled the screen
    Rect normal_bounds; // the frame's place outside the maximised mode
    bool full_screen = false;
    bool user_changing = false; // the user drags or resizes the window
};
