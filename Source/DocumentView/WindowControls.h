// What stands around the picture in a document's window: scroll bars, and below at the left the zoom and the size.
#pragma once

#include "Platform/Controls/Controls.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/View.h"
#include "Source/Palettes/Controls/Sliders.h"
#include "Source/Shell/EventLoop.h"

// A view with a control of the window.
class UmbrDocControl : public UmbrView {
public:
    using UmbrView::UmbrView;

    void Invalidate() override;
    void Show(bool show) override;
    void BoundsChanged() override;

protected:
    UmbrDocWindow& GetDocWindow();
    Rect ControlRect() const; // empty when the window is too small for it

    ControlRef control = nullptr;
};

class UmbrDocScrollBar : public UmbrDocControl {
public:
    explicit UmbrDocScrollBar(const TQzRect& bounds)
        : UmbrDocControl(bounds), vertical(bounds.GetWidth() < bounds.GetHeight()) {}

    void Create() override;
    void UpdateBarPosition(); // where the view is
    bool IsVertical() const { return vertical; }

private:
    static void Scroll(ControlRef control, ControlPartCode part);

    const bool vertical;
    int32_t last_value = 0;
};

// Between the scroll bars, where the window is grasped to size it.
class UmbrDocCorner : public UmbrDocControl {
public:
    using UmbrDocControl::UmbrDocControl;
    void Create() override;
};

// The zoom as a number that can be typed, the zoom as a slider, and the picture's size.
class UmbrDocScaleSlider : public UmbrDocControl {
public:
    static constexpr int kWidth = 320;

    using UmbrDocControl::UmbrDocControl;
    ~UmbrDocScaleSlider() override;

    void Create() override;
    void BoundsChanged() override;
    int32_t GetToolTipIndex() const override { return 9; }
    bool IsUsedAt(Point local) const; // the picture's size is only read

    // Keys are for the number while it is being typed. Return takes it over; without apply it is forgotten.
    bool ProcessScaleEdit(const KeyEvent& key);
    void CommitEditWindowScale(bool apply);

private:
    struct Parts {
        Rect number, track, size;
    };
    Parts GetParts() const;
    OSStatus HandleControlEvent(EventRef event);
    void Draw();
    void Click(const EventRecord& event);
    void TrackSlider(Point local);
    void OpenField(const EventRecord& click);

    PaletteTextBox field;
    std::string opened_as;
    EventLoopTimerRef caret = nullptr; // while a number is typed
};

// Takes over what is being typed as the current document's zoom.
void commit_edit_window_scale();
