/*
 * Keeps the lists of recent and favourite brushes and puts their items back in hand. An item is a
 * snapshot: the keys of a variant, its settings at the time and, for a captured brush, the dab.
 * Painting sends the current brush through addCurrentBrush and addTrackerItem to the front, behind
 * the locked items, which stand together at the head; choosing one goes through SetSelected and
 * takeVariant. Positions count from 1 outside and from 0 in the vector. Changes are announced by
 * NotifyUserInterface, whose counter lets views see that their copies are old.
 */
#include "Source/BrushLibrary/TrackerLists.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushCache.h"
#include "Source/BrushLibrary/BrushFields.h"
#include "Source/BrushLibrary/BrushPaletteState.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Workspaces/WorkspaceElements.h"

// --- Items

BLTrackerItem BLTrackerItem::ofCurrentBrush() {
    // A brush still waiting for its source is recorded as a cloning one; the flag is changed just
    // while the copy is made.
    const ScopedValue clones(bdef.clone_sample, bdef.clone_sample || brush_awaits_source());
    return {.brush_style = CurrentBrushSelection::getCategoryKey(),
            .key = CurrentBrushSelection::getVariantKey(),
            .display_name = CurrentBrushSelection::getVariantDisplayName(),
            .brush = bdef,
            .lent = brush_is_lent(),
            .dab = bdef.dab_type == DabType::Captured ? captured_dab_file() : nullptr};
}

// From its file a brush comes back with a few decimals of each setting.
static bool read_alike(const BrushDefinition& one, const BrushDefinition& other) {
    return std::ranges::all_of(brush_fields(), [&](const BrushField& field) {
        return field.group == FieldGroup::Plugin || field_text(one, field) == field_text(other, field);
    });
}

bool BLTrackerItem::variantIsEqual(const BLTrackerItem& other) const {
    return brush_style == other.brush_style && key == other.key && read_alike(brush, other.brush);
}

// A dab missing on either side counts as equal; only two that are both there can differ.
bool BLTrackerItem::dabIsEqual(const BLTrackerItem& other) const { return !dab || !other.dab || *dab == *other.dab; }

// Tells whether two items are the same brush apart from size, opacity, grain, colours and cloning,
// which are evened out in a copy first. The keys aren't compared, so a variant saved under another
// name can match.
bool BLTrackerItem::brushIsEqual(const BLTrackerItem& other) const {
    BrushDefinition mine = brush;
    mine.radius = other.brush.radius;
    mine.opacity = other.brush.opacity;
    mine.grain = other.brush.grain;
    mine.foreground_color = other.brush.foreground_color;
    mine.background_color = other.brush.background_color;
    mine.clone_sample = other.brush.clone_sample;
    return read_alike(mine, other.brush) && dabIsEqual(other);
}

bool BLTrackerItem::isInHand() const {
    return brush_style == CurrentBrushSelection::getCategoryKey() && key == CurrentBrushSelection::getVariantKey();
}

// Lent brushes don't match even with the same keys, which keeps forgetVariant and followVariant
// off them.
bool BLTrackerItem::isOfVariant(const std::string& category, const std::string& variant) const {
    return !lent && brush_style == category && key == variant;
}

void BLTrackerItem::takeVariant() const {
    // Keys alone don't settle it: a lent brush in hand may bear the keys of this variant, and then
    // the variant still has to be fetched.
    if (!lent && (!isInHand() || brush_is_lent())) goto_brush_by_key(brush_style, key);
    // If the variant couldn't be selected, the keys still differ here, and the current brush just
    // takes on the item's name.
    if (lent || !isInHand()) name_current_brush(brush_style, key, getName());
    if (lent) lend_brush();
    take_dab_file(dab);
}

std::string BLTrackerItem::getName() const {
    return name_given_by_user("brushcategory", key, brush_style).value_or(display_name);
}

std::string BLTrackerItem::getNameAndSize() const { return getName() + ", " + std::to_string(getSize()); }

// The diameter in whole pixels, at least 1: a radius of 7.3 gives 14.6 and so 15, one of 0.2 gives
// 1.
int BLTrackerItem::getSize() const { return std::max(1, RoundHalfUp(2 * brush.painted_radius())); }

// Tries the library in use, then the shipped one, then the category. A picture found in the first
// two is kept until forgetPictures; that of the category is looked up each time.
const Tessary::Umbrane::Framework::NativePicture* BLTrackerItem::getPicture() const {
    if (!picture) picture = GetBrushPreview({brush_library_name, brush_style, key});
    // It may be of the library that ships while another is in use.
    const std::string shipped = ContentsManager::DefaultFileName(ContentType::BrushLibrary);
    if (!picture) picture = GetBrushPreview({shipped, brush_style, key});
    if (picture) return picture.get();
    // The user's own variants have none, and go by their category's; that of a lent brush may not be here.
    const CBrushSelector& categories = *CBrushSelector::getInstance();
    const int category = categories.GetIndexByKey(brush_style);
    return categories.GetPreview(category >= 0 ? category
                                               : categories.GetIndexByKey(key_of(StandardBrush::firstCategory)));
}

// --- Lists

BLTrackerBuddy::BLTrackerBuddy(const std::string& source_name, const char* file)
    : file_name(file ? file : ContentsManager::DefaultFileName(ContentType::RecentBrushes)), changes(source_name, 0) {}

// Null for 0 and beyond the end, which callers use to end their loops. The pointer holds only
// until the list changes.
const BLTrackerItem* BLTrackerBuddy::GetItem(int index) const {
    return index >= 1 && index <= Count() ? &items[static_cast<size_t>(index - 1)] : nullptr;
}

// The place of the first unlocked item, from 0, equals the number of locked ones before it: 0 when
// none is locked, Count() when all are.
int BLTrackerBuddy::FindLastLocked() const {
    return static_cast<int>(std::ranges::find(items, false, &BLTrackerItem::locked) - items.begin());
}

bool BLTrackerBuddy::CheckForDuplicate(const BLTrackerItem& item) const {
    return std::ranges::any_of(
        items, [&](const BLTrackerItem& old) { return old.variantIsEqual(item) && old.dabIsEqual(item); });
}

void BLTrackerBuddy::addCurrentBrush() {
    if (!CurrentBrushSelection::getVariantKey().empty())
        addTrackerItem(BLTrackerItem::ofCurrentBrush(), !allow_duplicates, true, true);
}

// In a full list the last item drops out, and that is the new one itself if it was put at the end.
void BLTrackerBuddy::insert(BLTrackerItem item, int before) {
    items.insert(items.begin() + std::clamp(before, 0, Count()), std::move(item));
    if (Count() > kMostItems) items.pop_back();
}

// With replace_equal an equal brush gives way to the new item; without it an exact duplicate is
// refused. With A and B locked before C and D, painting with D gives A, B, D, C and a selection of
// 3.
void BLTrackerBuddy::addTrackerItem(BLTrackerItem item, bool replace_equal, bool at_front, bool notify) {
    if (Tessary::Umbrane::Tools::CToolSelector::GetCurrentTool()->IsSubstitutedBrushTool()) return;
    const bool duplicate = CheckForDuplicate(item);
    const auto equal = std::ranges::find_if(items, [&](const BLTrackerItem& old) { return old.brushIsEqual(item); });
    if (duplicate && !replace_equal) return;
    if (replace_equal && equal != items.end()) {
        // A variant saved from another paints like it at first, and still is the one to come back.
        if (equal->brush_style == item.brush_style && equal->key == item.key) {
            item.picture = equal->picture;
            if (duplicate && equal == items.begin()) notify = false; // one stroke after another
        }
        // Inherits the lock, and front is worked out only after the erasure, so a locked brush
        // returns to the end of the locked ones and their run stays whole.
        item.locked = equal->locked;
        items.erase(equal);
    }
    // When locked items fill the list there is no room, and the brush isn't recorded.
    if (const int front = FindLastLocked(); front < kMostItems) {
        insert(std::move(item), at_front ? front : Count());
        if (at_front) selection = front + 1; // the brush in hand
    }
    if (notify) NotifyUserInterface(false);
}

void BLTrackerBuddy::insertTrackerItem(BLTrackerItem item, int position) {
    insert(std::move(item), position - 1);
    NotifyUserInterface(false);
}

void BLTrackerBuddy::DeleteItem(int index) {
    if (!GetItem(index)) return;
    items.erase(items.begin() + index - 1);
    NotifyUserInterface(false);
}

void BLTrackerBuddy::clearSelected() {
    DeleteItem(selection);
    // The next item moves up into the selection. After deleting the last of 5 it becomes 4, and in
    // an emptied list 0.
    selection = std::min(selection, Count());
}

// Relies on the locked items being at the head: cutting the list to their number leaves just them.
// Gives no notice; that is up to the caller.
void BLTrackerBuddy::clearAll(bool locked_too) {
    selection = 0;
    items.resize(locked_too ? 0 : static_cast<size_t>(FindLastLocked()));
}

void BLTrackerBuddy::forgetVariant(const std::string& category, const std::string& key) {
    if (std::erase_if(items, [&](const BLTrackerItem& item) { return item.isOfVariant(category, key); }))
        NotifyUserInterface(false);
}

void BLTrackerBuddy::forgetPictures() {
    for (const BLTrackerItem& item : items)
        item.picture = nullptr;
    NotifyUserInterface(false);
}

// Passes a newly stored variant on to its items, except those used at a size of their own. If the
// size went from 20 to 30, an item of 20 becomes 30 and one of 45 stays. If an item of 30 exists
// already, that of 20 keeps its size as well.
void BLTrackerBuddy::followVariant(const BLTrackerItem& stored, int size_before) {
    const auto is_of_variant = [&](const BLTrackerItem& item) {
        return item.isOfVariant(stored.brush_style, stored.key);
    };
    const bool has_new_size = std::ranges::any_of(
        items, [&](const BLTrackerItem& item) { return is_of_variant(item) && item.getSize() == stored.getSize(); });
    std::vector<BLTrackerItem> followed;
    for (BLTrackerItem& item : std::exchange(items, {})) {
        if (is_of_variant(item)) {
            const float own_radius = item.brush.radius;
            const bool has_own_size =
                item.getSize() != stored.getSize() && (has_new_size || item.getSize() != size_before);
            item.brush = stored.brush;
            item.dab = stored.dab;
            if (has_own_size) item.brush.radius = own_radius;
            const auto is_like_it = [&](const BLTrackerItem& other) {
                return allow_duplicates ? other.variantIsEqual(item) : other.brushIsEqual(item);
            };
            // Items may have become alike through the new settings; the first one stays.
            if (std::ranges::any_of(followed, is_like_it)) continue;
        }
        followed.push_back(std::move(item));
    }
    items = std::move(followed);
    NotifyUserInterface(false);
}

bool BLTrackerBuddy::SetSelected(int index) {
    if (!GetItem(index)) return false;
    selection = index;
    const BLTrackerItem item = *GetItem(index); // choosing a brush may change the list
    // Goes before set_current_brush, so that the settings in the item have the last word over
    // those of the selected variant.
    item.takeVariant();
    set_current_brush(item.brush);
    take_kept_colours();
    return true;
}

void BLTrackerBuddy::NotifyUserInterface(bool redraw) {
    update_void_dispatcher(UpdateCategory::Tracker, redraw);
    changes = changes + 1;
}

// Every name but "favorites" means the recent brushes. The reference is to the pointer itself,
// which is null until a list is put there, so callers check it.
std::unique_ptr<BLTrackerBuddy>& get_tracker_buddy(std::string_view name) {
    static std::unique_ptr<BLTrackerBuddy> recent, favourites;
    return name == "favorites" ? favourites : recent;
}

std::vector<BLTrackerBuddy*> tracker_lists() {
    std::vector lists{get_tracker_buddy("main").get(), get_tracker_buddy("favorites").get()};
    std::erase(lists, nullptr);
    return lists;
}

// Recent brushes are searched before favourites, and the first match that carries a dab wins.
DabFile find_dab_of(const BLTrackerItem& brush) {
    for (BLTrackerBuddy* list : tracker_lists())
        for (int index = 1; const BLTrackerItem* item = list->GetItem(index); ++index)
            if (item->dab && item->variantIsEqual(brush)) return item->dab;
    return nullptr;
}

void AddCurrentBrushToRecent() {
    if (const auto& recent = get_tracker_buddy("main")) recent->addCurrentBrush();
}

void save_tracker_list() {
    for (BLTrackerBuddy* list : tracker_lists())
        list->SaveList();
}

void keep_tracker_lists() {
    // Holds alerts back while the lists are written, so a failure goes by without a message.
    const ScopedValue silent(NoAlerts, true);
    save_tracker_list();
}

void reload_tracker_lists() {
    for (BLTrackerBuddy* list : tracker_lists()) {
        list->clearAll(true);
        list->LoadList(false);
        // A file that LoadList put aside as damaged counts as missing here, so the favourites
        // start afresh. The notice waits until they are in.
        if (list == get_tracker_buddy("favorites").get() && !list->HasFile()) add_first_favorites(*list);
        list->NotifyUserInterface(true);
    }
}

// --- Commands

int16_t BLTrackerBuddy::get_list_mode() {
    const auto& recent = get_tracker_buddy("main");
    return recent ? recent->mode : 1;
}

void BLTrackerBuddy::set_list_mode(int16_t new_mode) {
    const auto& recent = get_tracker_buddy("main");
    if (!recent) return;
    recent->mode = new_mode;
    recent->NotifyUserInterface(true);
}

void BLTrackerBuddy::AdjustLockVariantWording(MenuRef menu, int16_t item) {
    constexpr int16_t kUnlock = 233;
    static Str255 wording = {};
    const auto& recent = get_tracker_buddy("main");
    if (!recent || !menu) return;
    // The menu's own text is read once, before the first change to it, since it is needed to put
    // the wording back when the chosen brush isn't locked or there is none.
    if (wording[0] == 0) GetMenuItemText(menu, item, wording);
    const BLTrackerItem* chosen = recent->GetItem(recent->selection);
    SetMenuItemText(menu, item,
                    PStr(chosen && chosen->locked ? IndexedString(kTextList, kUnlock) : std::string(TextOf(wording))));
}
