// The tree of light views that makes up the brush creator's window, the messages between them, and their hold on the
// current brush. Places are local to the window.
#pragma once

#include "Platform/Events/EventQueue.h"
#include "Platform/Windows/Windows.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/Palettes/SmallPictures.h"

#include <memory>
#include <vector>

inline constexpr int16_t kCreatorTexts = 800; // a string list

// The edges of its parent that a view follows when that changes size.
namespace BLEdge {
enum : int { Left = 1, Right = 2, Top = 4, Bottom = 8, Height = Top | Bottom, All = 15 };
}

class BLView {
public:
    explicit BLView(const Rect& place) : rect(place) {}
    BLView(const BLView&) = delete;
    virtual ~BLView();

    // Views are drawn in the order in which they were added, and the first gets a click.
    template <class View, class... Arguments>
    View* addView(int bindings, Arguments&&... arguments) {
        auto view = std::make_unique<View>(std::forward<Arguments>(arguments)...);
        return static_cast<View*>(adopt(std::move(view), bindings));
    }
    void removeView(const BLView* child); // and destroys it

    virtual WindowRef getWindow() const { return m_SuperView ? m_SuperView->getWindow() : nullptr; }
    const Rect& getViewRect() const { return rect; }
    bool isVisible() const { return shown.on(); }
    bool isEnabled() const { return enabled.on(); }
    bool isActive() const { return active; }
    void setToolTip(int16_t text) { tool_tip = text; } // of kCreatorTexts

    // A view that was hidden or disabled by itself stays so when its parent comes back.
    void show(bool on);
    void enable(bool on);
    void invalidate() const;
    void move(int dh, int dv);
    void resize(int dh, int dv);

    void activate_event(bool on);
    void update_event(const Region& area); // into the current port
    virtual bool mouse_down_event(const EventRecord& event);
    void mouse_up_event(const EventRecord& event);
    bool track_cursor(const EventRecord& event);
    virtual void ShowToolTip(Point where);

    static BLView* sLastMousedView;

protected:
    virtual void create() {} // once it is in the tree
    virtual void updateSelf() {}
    virtual bool mouseDownSelf(const EventRecord&) { return true; }
    virtual void mouseUpSelf(const EventRecord&) {}
    virtual bool trackCursorSelf(const EventRecord&);
    virtual void activateSelf(bool) {}
    virtual void showSelf(bool) {}
    virtual void moveSelf(int dh, int dv);
    virtual void resizeSelf(int dh, int dv);

    void redraw(); // at once
    // Follows a press, with `pressed` set while the pointer is over the view. True when it was let go there.
    bool trackPress(bool& pressed);

    Rect rect;
    bool opaque = false; // it paints all of its rectangle, so that its parent needn't
    std::vector<std::unique_ptr<BLView>> subviews;

private:
    struct Switch {
        bool own = true, inherited = true;
        bool on() const { return own && inherited; }
    };
    BLView* adopt(std::unique_ptr<BLView> child, int bindings);
    BLView* findViewHitBy(Point where) const;
    void set(Switch BLView::*which, bool Switch::*part, bool on);

    BLView* m_SuperView = nullptr;
    Switch shown, enabled;
    bool active = false;
    int bindings = 0;
    int16_t tool_tip = 0;
};

// --- Messages

enum class BLMessage {
    None = 0,
    Randomize = 2,
    BrushChanged = 3,
    CellChosen = 4,
    AmountChanged = 5,
    ClearPad = 6,
    CategoryChosen = 8,
    VariantChosen = 9,
    Transpose = 10
};

class BLListener;

class BLBroadcaster {
public:
    virtual ~BLBroadcaster();
    void addListener(BLListener* listener);
    void removeListener(BLListener* listener);
    void broadcastMessage(BLMessage message);
    void setValueMessage(BLMessage message, BLListener* listener = nullptr); // what it says when the user has worked it
    void broadcastValueMessage() { broadcastMessage(value_message); }

private:
    std::vector<BLListener*> listeners;
    BLMessage value_message = BLMessage::None;
};

class BLListener {
public:
    virtual ~BLListener();
    virtual void listenToMessage(BLMessage message, BLBroadcaster& sender) = 0;

private:
    friend BLBroadcaster;
    std::vector<BLBroadcaster*> broadcasters;
};

// --- The current brush

class BLBrushController : public BLBroadcaster {
public:
    static BLBrushController& instance();

    // A largest radius of 0 is none. Listeners are told, unless the brush is only borrowed.
    void setCurrentBrush(const BrushDefinition& brush, bool keepRadius, float maxRadius);
    void currentBrushChanged();

private:
    friend struct BLStBrushState;
    int depth = 0;
    std::unique_ptr<BrushDefinition> saved;
};

// Brushes that are made current are only borrowed until the outermost of these goes.
struct BLStBrushState {
    BLStBrushState() { ++BLBrushController::instance().depth; }
    BLStBrushState(const BLStBrushState&) = delete;
    ~BLStBrushState();

private:
    DabFile dab = captured_dab_file();
};
