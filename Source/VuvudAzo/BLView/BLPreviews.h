// Previews that are real strokes, painted into small documents of their own; and the scratch pad.
#pragma once

#include "Source/BrushLibrary/TrackerLists.h"
#include "Source/VuvudAzo/BLView/BLView.h"

#include <deque>

struct canvas;

// Checks, on which all kinds of brushes show.
struct PreviewGround {
    uint32_t light = 0xE6E6E6, dark = 0xCCCCCC;
    int16_t square = 11;
};

// A stroke of the current brush, as a pic; with a red cross when it could not be painted, null
// without memory. The program's document, target and stored stroke stay what they are.
OwnedHandle paint_stroke_preview(int16_t width, int16_t height, int half_waves, const PreviewGround& = {});

// Previews wait in a queue and are painted one for each update of the window, so that it stays awake.
class BLPreviewButton : public BLView {
public:
    BLPreviewButton(const Rect& place, int half_waves) : BLView(place), half_waves_(half_waves) {}
    ~BLPreviewButton() override { std::erase(sDirtyPreviewList, this); }

    virtual void recalculatePreview(); // a hidden one waits until it is shown
    static bool hasWaitingPreview() { return !sDirtyPreviewList.empty(); }
    static void processNextPreview();

protected:
    virtual Rect getStrokeRect() const { return inset_rect(rect, 1, 1); }
    virtual void calculateStroke();
    void updateSelf() override;

    bool pressed = false;

private:
    void showSelf(bool on) override;

    static std::deque<BLPreviewButton*> sDirtyPreviewList;
    OwnedHandle stroke_;
    int half_waves_;
    bool pending_ = false;
};

// A brush to choose.
class BLGridItem : public BLPreviewButton, public BLBroadcaster {
public:
    using BLPreviewButton::BLPreviewButton;
    const BLTrackerItem& getBrush() const { return brush_; }
    void setBrush(const BLTrackerItem& brush);

private:
    void calculateStroke() override;
    bool mouseDownSelf(const EventRecord& event) override;
    BLTrackerItem brush_;
};

// The current brush: its dab and its stroke.
class BLMainPreview : public BLPreviewButton {
public:
    explicit BLMainPreview(const Rect& place) : BLPreviewButton(place, 3) {}
    void recalculatePreview() override; // if the brush looks different now

private:
    Rect getDabRect() const;
    Rect getStrokeRect() const override;
    void calculateStroke() override;
    void updateSelf() override;
    BrushDefinition shown_;
    std::pair<uint32_t, uint32_t> shown_colours_;
    OwnedHandle dab_;
};

// Lies over the document's own view, which gets the clicks.
class BLScratchPad : public BLView {
public:
    BLScratchPad(const Rect& place, canvas& doc) : BLView(place), doc_(doc) { opaque = true; }

private:
    void updateSelf() override;
    bool mouse_down_event(const EventRecord&) override { return false; } // of any button
    bool trackCursorSelf(const EventRecord&) override { return false; }
    canvas& doc_;
};

void fill_with_creator_checks(canvas& doc);
