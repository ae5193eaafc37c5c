/*
 * Runs a column of brush buttons: recent brushes from the top, favourites at the bottom above the
 * add button. The two lists hold the brushes; reloadData() deals them out to a pool of reused
 * buttons, and each slot remembers its list and index for later clicks. Lists count from 1, drop
 * points from 0. During a drag an empty item in the favourites marks the drop point, and it has to
 * be taken out before the real brush goes in.
 */
#include "Source/Framework/Controls/TrackerBrushes.h"

#include "Platform/Basics/Text.h"
#include "Platform/Controls/Appearance.h"
#include "Platform/Look/Look.h"
#include "Source/BrushLibrary/BrushPaletteState.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Framework/StringTable.h"

namespace Tessary::Umbrane::Framework {

namespace {

constexpr int32_t kBelowAddButton = 5;

// The list is owned by the named place it is put in, and a list already there is destroyed. The
// caller gets only a reference.
BLTrackerBuddy& makeList(const char* name, const char* source, const char* file) {
    return *(get_tracker_buddy(name) = std::make_unique<BLTrackerBuddy>(source, file));
}

} // namespace

Brush_MRU::Brush_MRU(Object* parent, const Attributes& attributes)
    : NativeControl(parent, attributes), recent(makeList("main", DataSourceNames::kBrushTrackerDataSource, nullptr)),
      favorites(makeList("favorites", DataSourceNames::kBrushFavoritesDataSource, "Favorites.xml")) {
    attributes.read("x-button-inset", xInset);
    attributes.read("y-button-inset", yInset);
    attributes.read("y-button-offset", yOffset);
    favorites.AllowDuplicates();
    recent.LoadList(false);
    favorites.LoadList(false);
    if (!favorites.HasFile()) add_first_favorites(favorites);
}

// Both references are dead after this, so nothing may use the lists once it has run.
Brush_MRU::~Brush_MRU() {
    get_tracker_buddy("main").reset();
    get_tracker_buddy("favorites").reset();
}

void Brush_MRU::create() {
    createPane();
    installControlEventHandler({{kEventClassControl, kEventControlDragEnter},
                                {kEventClassControl, kEventControlDragWithin},
                                {kEventClassControl, kEventControlDragLeave},
                                {kEventClassControl, kEventControlDragReceive}});
    // Without this the control gets none of the drag events installed above.
    SetControlDragTrackingEnabled(control, true);
    addButton = makeButton();
    addButton->setClick("proxy", "Toggle Variant Lock");
    addButton->Framework::Button::create();
    addButton->setTooltip(String::Table::instance()->getString(L"General", L"Favorites Tooltip"));
    setAddRemoveIconState(true);
    moreButton = makeButton();
    moreButton->setImage(L"icon:more");
    moreButton->setTooltip(String::Table::instance()->getString(L"General", L"More Favorites"));
    moreButton->clickEvent().registerForEvent(this);
    Object::create();
    const DataSourceRegistry& sources = DataSourceRegistry::instance();
    sources.find(DataSourceNames::kBrushTrackerDataSource)->registerForChangeNotifications(&recentBinding, false);
    sources.find(DataSourceNames::kBrushFavoritesDataSource)->registerForChangeNotifications(&favoritesBinding, false);
}

Mac::Button* Brush_MRU::makeButton() {
    auto* button = new Mac::Button(this);
    button->create({xInset, yInset, buttonSize(), buttonSize()}, true);
    // Needs the native control that create() has just made. As part of the pane, the button is
    // hidden along with it.
    EmbedControl(button->getControlRef(), control);
    return button;
}

// --- The buttons

int Brush_MRU::slotCount() const {
    // One place goes to the add button. With a pitch of 40, insets of 4, an offset of 8 and a
    // height of 416, (416 - 16) / 40 - 1 leaves 9 slots.
    return pitch() > 0 ? std::max(0, (bounds.height - 2 * yInset - yOffset) / pitch() - 1) : 0;
}

// Favourites go first but leave one slot. Of 9 slots, 12 favourites get 8 and the recent brushes
// 1; with 3 favourites, up to 6 recent ones fit. No slots give none to either.
Brush_MRU::Shown Brush_MRU::share(int slots, int recent, int favorites) {
    favorites = std::min(favorites, std::max(0, slots - 1));
    return {std::min(recent, slots - favorites), favorites};
}

int32_t Brush_MRU::addTop() const { return bounds.height - buttonSize() - kBelowAddButton; }

// The height of the framed area at the bottom: the add button and, if there are any, the
// favourites shown above it.
int32_t Brush_MRU::favoritesHeight() const {
    return buttonSize() + yInset - 1 + (shown.favorites > 0 ? yOffset + shown.favorites * pitch() : 0);
}

void Brush_MRU::onParentSizeChanged() {
    Object::onParentSizeChanged();
    // Buttons are only ever added. When the room shrinks, the surplus stays in the pool and
    // reloadData() hides it.
    while (std::ssize(slots) < slotCount()) {
        slots.push_back({makeButton()});
        slots.back().button->clickEvent().registerForEvent(this);
        slots.back().button->doubleClickEvent().registerForEvent(this);
        slots.back().button->dragEvent().registerForEvent(this);
    }
    reloadData();
}

void Brush_MRU::reloadData() {
    // Also limited by the buttons that exist, since the height may have grown before new ones were
    // made; the loops below rely on it not to run past the end.
    shown = share(std::min(slotCount(), static_cast<int>(slots.size())), recent.Count(), favorites.Count());
    if (hidesFavorites()) shown.recent = 0; // whose slot the button takes
    const bool onlyMore = hidesFavorites() && !hasRoomForTwo();
    addButton->move(xInset, addTop());
    onlyMore ? addButton->hide() : addButton->show();
    auto slot = slots.begin();
    for (int index = 1; index <= shown.recent; ++index)
        showInSlot(*slot++, recent, index, yInset + (index - 1) * pitch());
    // The last favourite shown sits right above the add button. With 3 shown, a pitch of 40 and
    // the add button at 300, number 3 is at 260 and number 1 at 180.
    for (int index = shown.favorites; index >= 1; --index)
        showInSlot(*slot++, favorites, index, addTop() - (shown.favorites - index + 1) * pitch());
    for (; slot != slots.end(); ++slot)
        slot->button->hide();
    // One place above the favourites, or in place of the add button when there is room for only
    // one of them.
    moreButton->move(xInset, addTop() - (onlyMore ? 0 : shown.favorites + 1) * pitch());
    hidesFavorites() ? moreButton->show() : moreButton->hide();
    invalidateControl();
}

// The index must exist in the list, as the item is used without a test. List and index are kept
// because a click only tells which button it came from.
void Brush_MRU::showInSlot(Slot& slot, BLTrackerBuddy& list, int index, int32_t top) {
    const BLTrackerItem& item = *list.GetItem(index);
    slot.list = &list;
    slot.index = index;
    slot.button->setPicture(item.getPicture());
    slot.button->setTooltip(mb_to_w(item.getNameAndSize()));
    slot.button->allowDragDrop(&list == &favorites);
    slot.button->move(xInset, top);
    slot.button->show();
}

// The brush is selected first, because the recent list then takes whichever brush is current.
void Brush_MRU::take(BLTrackerBuddy& list, int index) {
    if (!list.SetSelected(index)) return;
    set_tool(ToolNumber::Brush);
    recent.addCurrentBrush();
}

// It takes the last place in sight, if there is one, where it is at hand from now on and can be dragged out.
void Brush_MRU::chooseHiddenFavorite() {
    constexpr MenuID kMenu = 8157;
    const MenuRef menu = NewMenu(kMenu, PStr(""));
    // AppendMenuItemText takes a name as it is, where AppendMenu would read some characters in it
    // as commands.
    for (int index = shown.favorites + 1; index <= favorites.Count(); ++index)
        AppendMenuItemText(menu, PStr(favorites.GetItem(index)->getNameAndSize()));
    const Rect at = Mac::toGlobal(getWindowRef(), moreButton->getWindowBounds());
    const int choice =
        PopUpMenuSelect(menu, static_cast<int16_t>(at.top), static_cast<int16_t>(at.left + at.width), 1) & 0xFFFF;
    DisposeMenu(menu);
    if (!choice) return;
    // The menu begins after the favourites in sight: with 8 shown, its entry 3 is number 11 of the
    // list. Both positions are kept here because the changes below may alter what is shown.
    const int hidden = shown.favorites + choice, last = shown.favorites;
    if (!last) return take(favorites, hidden);
    // A copy, since the item leaves the list before it goes back in. Deleting number 11 does not
    // shift number 8, so the brush can be inserted there; the former number 8 moves to 9, out of
    // sight.
    const BLTrackerItem item = *favorites.GetItem(hidden);
    favorites.DeleteItem(hidden);
    favorites.insertTrackerItem(item, last);
    take(favorites, last);
}

void Brush_MRU::onEvent(const Event* event, const Object* sender) {
    if (sender == moreButton) return chooseHiddenFavorite();
    const auto found = std::ranges::find(slots, sender, &Slot::button);
    if (found == slots.end() || !found->list) return;
    // Copied because taking a brush changes the recent list, and with it what the slots hold.
    const Slot slot = *found;
    // The first click may have moved another brush there.
    if (dynamic_cast<const EventDoubleClick*>(event)) return slot.button->SetButtonHold(true);
    if (dynamic_cast<const EventDrag*>(event)) return dragFavoriteOut(slot.index);
    take(*slot.list, slot.index);
}

void Brush_MRU::notify(const std::string& message, const Attributes& parameters) {
    // The message is also the name of its parameter. Without a value the drawer's state is left
    // alone, and the message still goes on to the base class.
    if (const std::string& value = parameters[message]; !value.empty()) {
        if (message == Messages::kDrawer_Toggle) drawerOpen = value == "open";
        if (message == Messages::kDrawer_Drag) drawerDrag = value == "start";
        redraw();
    }
    Object::notify(message, parameters);
}

// --- Drawing

void Brush_MRU::onDraw() const {
    constexpr float kCorner = 4;
    const SavePortHelper port(getWindowRef());
    const Look::Palette& colours = Look::colours();
    ::Rect area = controlRect();
    Look::fill(area, colours.panel);
    // The frame grows by one place when the button for more favourites stands above them.
    area.top =
        static_cast<int16_t>(area.bottom - favoritesHeight() - (hidesFavorites() && hasRoomForTwo() ? pitch() : 0));
    Look::outline(area, kCorner, drawerDrag ? 2 : 1,
                  drawerDrag   ? colours.accent
                  : drawerOpen ? colours.quiet
                               : colours.line);
}

// Also in the middle of a drag, when no update comes.
void Brush_MRU::redraw() {
    if (IsControlVisible(control)) Draw1Control(control);
}

// --- Drags

OSStatus Brush_MRU::controlEventHandler(EventHandlerCallRef, EventRef event) {
    const auto drag = EventParameter<DragRef>(event, kEventParamDragRef, typeDragRef);
    switch (GetEventKind(event)) {
    case kEventControlDraw:
        onDraw();
        return noErr;
    case kEventControlDragEnter:
        // Without this answer the control hears no more of the drag. A favourite being moved
        // already has its drop point, so it is let in without the test for duplicates.
        if (const auto data = DrawerDragData::ofDrag(drag); drawerOpen && data && (dropIndex || data->CheckUnique()))
            SetParameter(event, kEventParamControlWouldAcceptDrop, typeBoolean, true);
        return noErr;
    case kEventControlDragWithin:
        setDropPoint(indexInFavorites(drag));
        SetThemeCursor(indexInFavorites(drag) && showsAddIcon ? kThemeCopyArrowCursor : kThemeArrowCursor);
        return noErr;
    case kEventControlDragLeave:
        setDropPoint({});
        SetThemeCursor(kThemeArrowCursor);
        return noErr;
    default:
        return onDragReceive(drag) ? noErr : eventNotHandledErr;
    }
}

// A depth of 90 with a pitch of 40 gives index 2, but never more than the last favourite; with
// none shown it is 0. While the remove icon shows, its place at the bottom does not count, so a
// drop there removes the brush.
std::optional<int> Brush_MRU::indexInFavorites(DragRef drag) const {
    Point where;
    GetDragMouse(drag, &where, nullptr);
    const Rect all = Mac::toGlobal(getWindowRef(), getWindowBounds());
    const int32_t depth = where.v - (all.top + all.height - favoritesHeight());
    const int32_t removeButton = showsAddIcon ? 0 : pitch();
    if (where.h <= all.left || where.h >= all.left + all.width || depth <= 0 ||
        depth >= favoritesHeight() - removeButton)
        return {};
    return std::max(0, std::min(depth / pitch(), shown.favorites - 1));
}

void Brush_MRU::setDropPoint(std::optional<int> index) {
    if (index == dropIndex) return;
    // The old marker goes before the new one comes, so that there is at most one and the new index
    // counts real favourites only. The + 1 turns a drop point into a list position.
    if (dropIndex) favorites.DeleteItem(*std::exchange(dropIndex, {}) + 1);
    // In a full list the empty item would push the last one out for good.
    if (index && *index <= shown.favorites && favorites.Count() < BLTrackerBuddy::kMostItems) {
        dropIndex = index;
        favorites.insertTrackerItem({.brush = bdef}, *index + 1);
    }
    redraw();
}

bool Brush_MRU::onDragReceive(DragRef drag) {
    const auto data = DrawerDragData::ofDrag(drag);
    // Read before the marker is removed, since that changes the height the index is measured by.
    const std::optional<int> index = indexInFavorites(drag);
    setDropPoint({});
    if (!data || !index) return false;
    data->InsertToFavorites(*index);
    keep_tracker_lists();
    return true;
}

// Dropped among the favourites it has a new place; dropped anywhere else it is gone.
void Brush_MRU::dragFavoriteOut(int index) {
    if (!drawerOpen || !favorites.GetItem(index)) return;
    // A copy that outlives the deletion below and can be put back if the drag fails.
    const BLTrackerItem item = *favorites.GetItem(index);
    DrawerDragData data;
    data.FillFromTrackerItem(item);
    drawerDrag = true;
    favorites.DeleteItem(index);
    setDropPoint(index - 1); // or the others would close up, away from the pointer
    setAddRemoveIconState(false);
    redraw();
    // The drag runs inside this call, and its events reach controlEventHandler() meanwhile. That
    // is why the marker and the remove icon are set up before it and undone after it.
    const bool dragged = DoDrawerDragDrop(data, item.getPicture(), false);
    setAddRemoveIconState(true);
    drawerDrag = false;
    // Clears a marker that no drop has removed, and does so before the brush goes back, or its old
    // index would be off.
    setDropPoint({});
    if (!dragged) favorites.insertTrackerItem(item, index);
    keep_tracker_lists();
    redraw();
}

// This is more than the icon: the flag also decides whether the button's place counts as part of
// the favourites and which cursor a drag shows.
void Brush_MRU::setAddRemoveIconState(bool add) {
    showsAddIcon = add;
    addButton->setImage(add ? L"icon:favourite-add" : L"icon:favourite-remove");
}

} // namespace Tessary::Umbrane::Framework
