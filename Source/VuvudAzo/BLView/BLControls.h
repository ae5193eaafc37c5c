// The plain controls of the brush creator, and the two views in which it shows the controls of the brush's cards.
#pragma once

#include "Source/Dialogs/DialogSliders.h"
#include "Source/VuvudAzo/BLView/BLView.h"

class UmbrEditArea;
struct BLSettings;
struct palette;
struct palette_state;

std::string creator_text(int16_t index); // in UTF-8

// The root of the tree.
class BLWindow : public BLView {
public:
    explicit BLWindow(WindowRef window);
    WindowRef getWindow() const override { return window_; }

private:
    void updateSelf() override;
    WindowRef window_;
};

class BLBevelButton : public BLView, public BLBroadcaster {
public:
    BLBevelButton(const Rect& place, std::string title, std::string icon)
        : BLView(place), title_(std::move(title)), icon_(std::move(icon)) {}

private:
    void updateSelf() override;
    bool mouseDownSelf(const EventRecord& event) override;
    std::string title_, icon_;
    bool pressed_ = false;
};

class BLSeparator : public BLView {
public:
    using BLView::BLView;

private:
    void updateSelf() override;
};

class BLStaticText : public BLView {
public:
    using BLView::BLView;
    void setText(const std::string& utf8);

private:
    void updateSelf() override;
    std::string text_;
};

// Its subviews are its pages.
class BLTabControl : public BLView {
public:
    using BLView::BLView;

    template <class Page>
    Page* addTab(std::string title) {
        titles_.push_back(std::move(title));
        Page* page = addView<Page>(BLEdge::Height, getInternalRect());
        page->show(std::ssize(titles_) == current_ + 1);
        return page;
    }
    int getCurrentTab() const { return current_; }
    void setCurrentTab(int index);

private:
    Rect getInternalRect() const;
    Rect tabRect(int index) const;
    void updateSelf() override;
    bool mouseDownSelf(const EventRecord& event) override;
    std::vector<std::string> titles_;
    int current_ = 0;
};

// --- Sliders

class BLSlider : public BLView, public BLBroadcaster {
public:
    struct Setup {
        int16_t label; // of kCreatorTexts
        Fixed minimum, maximum;
        Fixed* value;
        SliderReport report;
        void (*changed)() = nullptr; // while it is dragged
        int ticks = 0;
    };
    BLSlider(const Rect& place, const Setup& setup) : BLView(place), setup_(setup) {}

protected:
    virtual void valueChanged() { broadcastValueMessage(); }

private:
    Rect track() const;
    void create() override;
    void moveSelf(int dh, int dv) override;
    void updateSelf() override;
    bool mouseDownSelf(const EventRecord& event) override;

    Setup setup_;
    std::unique_ptr<slider, void (*)(slider*)> slider_{nullptr, dispose_slider};
};

// The zoom of the scratch pad.
struct BLScaleSlider : BLSlider {
    BLScaleSlider(const Rect& place, UmbrEditArea& area);
};

class BLBrushSizeSlider : public BLSlider {
public:
    explicit BLBrushSizeSlider(const Rect& place);

private:
    void valueChanged() override;
};

// --- The brush's cards

// Borrows their controls while it is in sight in the active window, and shows those of one card.
class BLSwitchingPalette : public BLView, public BLBroadcaster {
public:
    using BLView::BLView;
    ~BLSwitchingPalette() override { takeBack(); }

    int16_t panel() const { return panel_; } // the card's number
    void showPanel(int16_t number);
    void ShowToolTip(Point where) override;

private:
    void activateSelf(bool) override { follow(); }
    void showSelf(bool) override { follow(); }
    void updateSelf() override;
    bool mouseDownSelf(const EventRecord& event) override;
    void follow() { isVisible() && isActive() ? lend() : takeBack(); }
    void lend();
    void takeBack();

    palette* lent_ = nullptr;
    WindowRef own_window_ = nullptr, lent_to_ = nullptr;
    Point own_size_, offset_;
    int16_t panel_ = 0;
};

// The list of those cards; its rows can be dragged into another order.
class BLVerticalTab : public BLView {
public:
    BLVerticalTab(const Rect& place, BLSwitchingPalette& shown);
    void getSettings(BLSettings& settings) const;
    void setSettings(const BLSettings& settings);

private:
    int rowHeight() const;
    int rowAt(Point where) const; // -1 for none
    void updateSelf() override;
    bool mouseDownSelf(const EventRecord& event) override;

    BLSwitchingPalette& shown_;
    std::vector<palette_state*> states_;
};
