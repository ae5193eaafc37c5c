// The lists from which the brush creator's tabs choose a brush. Those that are linked change the current brush.
#pragma once

#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/VuvudAzo/BLView/BLView.h"

// A drop-down list as a view.
template <class List>
class BLSelector : public BLView, public List, public BLBroadcaster {
public:
    BLSelector(const Rect& place, MenuRef menu, BLMessage message, bool linked)
        : BLView(place), List(place, nullptr, menu), linked_(linked) {
        setValueMessage(message);
    }

    void choose(const std::string& key) { // without changing the brush
        List::SelectByKey(key);
        invalidate();
        broadcastValueMessage();
    }

protected:
    virtual void updateGlobalBrush() = 0;

private:
    void create() override { List::parent_window = getWindow(); }
    void updateSelf() override { List::OnDraw(getWindow(), rect); }
    bool mouseDownSelf(const EventRecord&) override {
        Point origin;
        LocalToGlobal(&origin);
        List::ShowListWindow(offset_rect(rect, origin.h, origin.v));
        return true;
    }
    void OnSelectionChanged() override {
        invalidate();
        if (linked_) {
            updateGlobalBrush();
            BLBrushController::instance().currentBrushChanged();
        }
        broadcastValueMessage();
    }

    bool linked_;
};

class BLBrushSelector : public BLSelector<CBrushSelector> {
public:
    BLBrushSelector(const Rect& place, bool linked);
    void syncToGlobalBrush(bool refill);

private:
    void updateGlobalBrush() override;
};

// Lists the category of the selector that it listens to.
class BLVariantSelector : public BLSelector<CVariantSelector>, public BLListener {
public:
    BLVariantSelector(const Rect& place, bool linked);

private:
    void listenToMessage(BLMessage message, BLBroadcaster& sender) override;
    void updateGlobalBrush() override;
};

// The names that the selectors it listens to show.
class BLVariantLabel : public BLView, public BLListener {
public:
    using BLView::BLView;

private:
    void listenToMessage(BLMessage message, BLBroadcaster& sender) override;
    void updateSelf() override { label_.OnDraw(getWindow(), rect, false); }
    CVariantLabel label_;
};

// The icon of a selector's category, paler as that counts less.
class BLTransposerIcon : public BLView {
public:
    BLTransposerIcon(const Rect& place, const BLBrushSelector& selector) : BLView(place), selector_(selector) {}
    void updateIcon(int transparency); // in percent

private:
    void updateSelf() override;
    const BLBrushSelector& selector_;
    OwnedHandle icon_;
};
