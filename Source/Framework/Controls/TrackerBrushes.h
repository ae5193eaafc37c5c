// The column of the brush drawer: recent brushes from the top, favourites from the bottom, and below them the button
// that makes the current brush a favourite. Brushes are dropped into the favourites and dragged out of them. Above them
// a button has those that find no room; where there is room for one button only, it is that one.
#pragma once

#include "Source/Framework/Controls/DrawerDrag.h"
#include "Source/Framework/Controls/MacButton.h"

namespace Tessary::Umbrane::Framework {

// It makes both lists, which live as long as it does.
class Brush_MRU : public Mac::NativeControl<>, public EventResponder {
public:
    Brush_MRU(Object* parent, const Attributes& attributes);
    ~Brush_MRU() override;

    void create() override;
    void onParentSizeChanged() override;
    void notify(const std::string& message, const Attributes& parameters = {}) override;
    void onEvent(const Event* event, const Object* sender) override;

    struct Shown {
        int recent = 0, favorites = 0;
    };
    // Favourites come first, but leave one slot.
    static Shown share(int slots, int recent, int favorites);
    int slotCount() const;

protected:
    OSStatus controlEventHandler(EventHandlerCallRef, EventRef event) override;

private:
    struct ListBinding : IDataListener {
        explicit ListBinding(Brush_MRU& owner) : column(owner) {}
        void onSourceChanged(const IDataSource*) override { column.reloadData(); }
        Brush_MRU& column;
    };
    struct Slot {
        Mac::Button* button;
        BLTrackerBuddy* list = nullptr;
        int index = 0;
    };

    int32_t buttonSize() const { return bounds.width - 2 * xInset; }
    int32_t pitch() const { return buttonSize() + yOffset; }
    int32_t favoritesHeight() const;
    bool hidesFavorites() const { return favorites.Count() > shown.favorites; }
    bool hasRoomForTwo() const { return addTop() >= pitch(); }
    int32_t addTop() const;
    Mac::Button* makeButton();
    void reloadData();
    void showInSlot(Slot& slot, BLTrackerBuddy& list, int index, int32_t top);
    void take(BLTrackerBuddy& list, int index);
    void chooseHiddenFavorite();
    void onDraw() const;
    void redraw();

    std::optional<int> indexInFavorites(DragRef drag) const; // nothing when the pointer is elsewhere
    void setDropPoint(std::optional<int> index);
    bool onDragReceive(DragRef drag);
    void dragFavoriteOut(int index);
    void setAddRemoveIconState(bool add);

    BLTrackerBuddy &recent, &favorites;
    ListBinding recentBinding{*this}, favoritesBinding{*this};
    std::vector<Slot> slots;
    Mac::Button *addButton = nullptr, *moreButton = nullptr;
    int32_t xInset = 5, yInset = 10, yOffset = 5;
    Shown shown;
    std::optional<int> dropIndex; // an empty item stands there meanwhile
    bool drawerOpen = false, drawerDrag = false, showsAddIcon = true;
};

} // namespace Tessary::Umbrane::Framework
