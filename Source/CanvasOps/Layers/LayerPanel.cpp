/*
 * Draws the list of layers and turns presses in it into changes of the document. `LayerRows` holds
 * the scroll position and row count, `RowParts` works out where the parts of a row lie, and
 * drawing, presses, tips and named places share that layout. A press goes from `OnHit` to
 * `HitRow`, which hands it to the eye, the lock or a sign, or else chooses the layer and may go on
 * to drag it. Choosing has a fixed order: the `selected` flags are set first, then
 * `adopt_selection` makes the current layer from them.
 */
#include "Source/CanvasOps/Layers/LayerPanel.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Events/LateInput.h"
#include "Platform/Menus/Menus.h"
#include "Platform/Windows/Help.h"
#include "RIPLib/Source/Combine/CombineSetup.h"
#include "Source/CanvasOps/Layers/LayerAttributes.h"
#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/CanvasOps/Layers/LayerDialogs.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerMoveTokens.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerRows.h"
#include "Source/CanvasOps/Layers/LayerSettings.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/Layers/WaterColorFlowIcon.h"
#include "Source/CanvasOps/SavedStateGuard.h"
#include "Source/ContentLibraries/LibraryPictures.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Document/Changes.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Thumbnails.h"
#include "Source/DocumentView/DragAndDrop.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Framework/MacEvents.h"
#include "Source/Palettes/ContextMenus.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Palettes/Lists/ThumbnailLists.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandUpdates.h"
#include "Source/Program/Commands/MenuFacts.h"
#include "Source/Scripting/Recording.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/Masks/ChannelList.h"
#include "Source/Shapes/PathStrings.h"
#include "Source/Shapes/PenTool.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/ShowChanges.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextPanel.h"
#include "Source/Text/TextTool.h"
#include "Source/brushcontrols/WaterControls.h"

namespace {

using LayerRows::kMargin, LayerRows::thumbnail_size;
using Tessary::Umbrane::Tools::CToolSelector;

// With thumbnails under `kSmallestThumbnail` no pictures are drawn; an icon takes the picture's
// place, and no sign stands at the right.
constexpr int kEyeWidth = 22, kIconSide = 16, kIndent = 12, kSmallestThumbnail = 21;
constexpr int kSteady = 5; // pixels by which a double click may slip

void redraw_list() { update_void_dispatcher(UpdateCategory::LayerList, true); }

std::string name_of(const cruiser* item) {
    constexpr int16_t kCanvasLabel = 123;
    // Filled only for the document, and read only then.
    Str255 label;
    if (item->is_document) GetIndString(label, kTextList, kCanvasLabel);
    return std::string(TextOf(item->is_document ? label : item->name));
}

// The names are more than pictures: `shows_kind`, `HitRow` and `kKindTips` compare them, so a name
// changed here must change there too.
const char* icon_of(cruiser* item) {
    switch (item->kind) {
    case CruiserKind::Group:
        return item->open ? "group-open" : "group";
    case CruiserKind::WaterColor:
        return "layer-water";
    case CruiserKind::LiquidInk:
        return "layer-ink";
    case CruiserKind::Text:
        return "text";
    case CruiserKind::Shape:
        return "pen";
    case CruiserKind::Layer:
        break;
    default:
        return "layer-dynamic";
    }
    // From here the first match wins: a floating piece that is also combined as dye shows as
    // floating, not as gel.
    if (is_reference_layer(item)) return "layer-reference";
    if (item->flags & kCruiserCloneReference) return "cloner";
    // A layer held by another image layer, not by a group or the document, is a piece that floats
    // on it.
    const cruiser* holder = containing_group_of(item);
    if (holder && !holder->is_document && holder->kind == CruiserKind::Layer) return "layer-floating";
    // The cast holds only for real layers, so the document must be ruled out first.
    if (!item->is_document && static_cast<layer*>(item)->method == kCombineDye) return "layer-gel";
    return "layer";
}

bool is_wet(const cruiser* item) {
    // Null for what has no pixels of its own kind, such as a group, which is then never wet.
    const auto* pixels = dynamic_cast<const picture*>(item);
    return pixels && pixels->digital_wet && !pixels->digital_wet->AllDry();
}

// In kTextList: what a sign beside the name means.
constexpr std::pair<std::string_view, int16_t> kKindTips[] = {
    {"layer-water", 244},     {"layer-ink", 245}, {"text", 246},      {"pen", 247},
    {"layer-reference", 248}, {"cloner", 249},    {"layer-gel", 250}, {"layer-floating", 251},
};

// A layer without anything special needs no sign beside its picture, nor does one whose sign is its picture.
bool shows_kind(cruiser* item) {
    return thumbnail_size() >= kSmallestThumbnail && item->kind != CruiserKind::Group &&
           std::string_view(icon_of(item)) != "layer";
}

// Where the parts of a row lie.
struct RowParts {
    // Without a layer mask, `mask` is the same as `thumbnail`, so `layer_mask` has to be tested
    // before a press there counts as one on the mask.
    Rect eye, thumbnail, mask, kind, lock, name;
    Rect drop; // of wet paint; empty without any

    const Rect& icon() const { return thumbnail_size() >= kSmallestThumbnail ? kind : thumbnail; }

    // Eye, thumbnail and mask are laid out from the left, lock, sign and drop from the right, and
    // the name gets what remains between them.
    RowParts(cruiser* item, Rect row) {
        row.right -= CListBuddy::kScrollStrip;
        const int side = thumbnail_size(), top = row.top + kMargin;
        // Level 1 isn't indented; level 3 starts at 22 + 2 * 12 = 46 pixels. The lower limit keeps
        // level 0 from moving to the left.
        const int left = row.left + kEyeWidth + (item->is_document ? 0 : std::max(item->level - 1, 0) * kIndent);
        // The eye isn't indented, so the eyes make one column that a sweep can follow through all
        // levels.
        eye = make_rect(row.top, row.left, row.bottom, row.left + kEyeWidth - kMargin);
        mask = thumbnail = make_rect(top, left, top + side, left + side);
        if (item->layer_mask) OffsetRect(&mask, side + 2 * kMargin, 0);
        const int corner = row.right - kIconSide - 2, middle = row.top + (RectHeightOf(row) - kIconSide) / 2;
        lock = make_rect(middle, corner, middle + kIconSide, corner + kIconSide);
        kind = offset_rect(lock, -kIconSide - 2, 0);
        // The drop goes left of the leftmost sign in use. From the right edge, the lock begins at
        // 18 pixels and the sign at 36; the drop is at 54, or at 36 if there is no sign.
        const Rect& first = shows_kind(item) ? kind : lock;
        drop = is_wet(item) ? offset_rect(first, -kIconSide - 2, 0) : Rect{};
        // When dry, `drop` is empty and its left edge is 0, so the name must end at the first sign
        // instead.
        name = make_rect(row.top, mask.right + 2 * kMargin, row.bottom, is_wet(item) ? drop.left : first.left);
    }
};

void show_context_menu(WindowRef window, Point where, cruiser* item) {
    enum { kMenu = 1513, kAttributes = 1, kDuplicate = 3, kDelete = 4 };
    const MenuRef menu = GetMenu(kMenu);
    if (!menu) return;
    canvas* doc = canvas::main_buffer;
    const bool selected = doc->current_layer && get_update_cat_value(MenuFact::LayerSelected);
    const bool unlocked = get_update_cat_value(MenuFact::SelectedLayersUnlocked),
               closed = get_update_cat_value(MenuFact::NoOpenGroup);
    // The reason is that of a command which needs the same.
    const auto disable = [menu](MenuItemIndex item, std::string_view like) {
        // A disabled item gives its reason in its help, borrowed from a command with the same
        // needs.
        DisableMenuItem(menu, item);
        SetMenuItemHelp(menu, item, reason_against_function(like));
    };
    // The needs differ: attributes may be set on an open group, a locked layer may be duplicated,
    // and deleting needs neither a lock nor an open group in the way.
    if (!selected || !unlocked) disable(kAttributes, "Drop Floaters");
    if (!selected || !closed) disable(kDuplicate, "Delete Floater");
    if (!selected || !unlocked || !closed) disable(kDelete, "Delete Floater");
    // `PopUpMenuSelect` finds the menu in the menu list, so it is put in before and taken out
    // again before it is disposed of.
    InsertMenu(menu, kInsertHierarchicalMenu);
    const Rect at = global_rect(window, make_rect(where.v, where.h, where.v, where.h));
    // The low word is the number of the item, the high word that of the menu.
    const int choice = PopUpMenuSelect(menu, at.top, at.left, 1) & 0xFFFF;
    DeleteMenu(kMenu);
    DisposeMenu(menu);
    // The look of a shape has its own dialog, a double click away.
    const bool has_look = item->kind == CruiserKind::Shape || item->kind == CruiserKind::Text;
    if (choice == kAttributes) has_look ? void(do_floater_options(item)) : do_item_options(item);
    if (choice == kDuplicate) duplicate_selected_floaters(doc);
    if (choice == kDelete) delete_btn_proc(true);
}

// Chooses one item and lets go of all others. It only sets flags and points; `adopt_selection`
// must follow to make it the current layer.
void select_alone(canvas* doc, cruiser* item) {
    const bool may_be_in_part = item->kind == CruiserKind::Group; // by one of its shapes
    if (item->kind == CruiserKind::Text) before_text_is_picked(doc, item);
    drop_single_point(item);
    // Nothing to do if it is already the only one. A group is chosen anew even so, as perhaps only
    // some of its shapes are.
    if (const auto selected = selected_floaters();
        item->selected && selected.size() == 1 && selected[0] == item && !may_be_in_part)
        return;
    // Looked at before the choice is dropped, as it asks about the layer that is current until
    // then.
    const auto* text = dynamic_cast<text_cruiser*>(doc->current_layer);
    const bool text_goes = text && text->text->Empty() && !is_locked(text);
    // Raised for this one call. A return between here and the line that lowers it would leave it
    // on for whatever comes next.
    dont_flo_reset = true;
    deselect_floater(doc, text_goes); // a script must drop it, too, before it counts the layers
    dont_flo_reset = false;
    item->selected = true;
    // The document can be selected, but has no control points to go with that.
    if (item != doc) select_all_control_points_in(item);
    inval_layer_choice(doc, item);
}

// Not for the document, which `Choose` keeps out. The control points have to follow the flag both
// ways.
void toggle_selected(cruiser* item) {
    drop_single_point(item);
    item->selected = !item->selected;
    item->selected ? select_all_control_points_in(item) : deselect_all_control_points_in(item);
    inval_layer_choice(canvas::main_buffer, item);
}

// The first selected item becomes the current layer.
void adopt_selection(canvas* doc) {
    // Without any selected item the document itself counts as selected, and null becomes the
    // current layer.
    cruiser* first = first_selected_floater();
    doc->selected = !first;
    set_floating_picture(doc, first);
    rec_item_selection_path(true);
    if (first && CToolSelector::CurrentTool() == ToolNumber::LayerAdjuster) show_layer_adjuster_state();
    if (auto* text = dynamic_cast<text_cruiser*>(first)) {
        update_text_state(text);
        // Its handles are part of the marquee.
        if (CToolSelector::CurrentTool() == ToolNumber::LayerAdjuster && !display_item_marquee)
            display_marquee_changeproc(true);
    }
}

// Both paths together tell whether a click changed anything, down to single points. `Choose`
// compares them before and after.
std::string choice_to_its_points() { return create_item_selection_path() + create_full_selection_path(); }

// Behind what an item goes to come into another row; null when it can't.
queue* place_for_row(canvas* doc, cruiser* item, int row) {
    const int now = get_floating_picture_index(item);
    if (row == now) return nullptr;
    // The last row is the canvas, so the one above it is the back of the list, for which the head
    // of the list stands.
    if (row == LayerRows::count() - 2) return &doc->children;
    // Going up, the item comes in front of what is in that row now: from row 5 to 2, that of row
    // 2. Going down, its own row falls away and those below move up, so from 2 to 5 it is the one
    // in row 6.
    cruiser* destination = get_indexed_floating_picture(static_cast<int16_t>(row < now ? row : row + 1));
    // An item isn't dropped among the pieces that float on an image layer. The document is let
    // through by name, as it may be of the same kind.
    const cruiser* holder = containing_group_of(destination);
    if (holder && holder != doc && holder->kind == CruiserKind::Layer) return nullptr;
    // An item can't go behind itself or anything that it holds.
    return std::ranges::count(with_members(item), destination) ? nullptr : destination;
}

// As one drop leaves its place, the next comes in from above.
void draw_falling_drop(const Rect& place, float fallen, WindowRef window) {
    const CRegionClipper clip(place, window);
    // `fallen` is a share of the height: at 0.25 of 16 pixels the leaving drop is drawn 4 down and
    // the next one 12 up. The clip cuts off what sticks out of the place.
    const int height = RectHeightOf(place), down = static_cast<int>(fallen * static_cast<float>(height));
    for (const int offset : {down, down - height})
        draw_icon("layer-water", offset_rect(place, 0, offset));
}

// The list keeps no scroll position of its own but asks `LayerRows` each time, so a scroll in the
// middle of a drag counts at once.
class CFloThumbList : public CThumbListUmbrane {
public:
    int16_t GetItemHeight() override { return LayerRows::height(); }
    int16_t GetStartIndex() override { return LayerRows::first(); }
    int16_t GetLastIndex() override { return LayerRows::count(); }
    void OnResizeHeight(int16_t height) override { LayerRows::list_resizes(height); }
    void OnDraw(WindowRef window, const Rect& area) override {
        // Must be set before the rows are drawn, as `OnDrawItem` marks this item even where its
        // `selected` flag isn't set.
        marked = LayerRows::chosen();
        CThumbListUmbrane::OnDraw(window, area);
    }
    bool IsItemThumbDirty(int16_t index) override;
    void OnDrawItem(int16_t index, Rect area, WindowRef window) override;
    bool OnHit(WindowRef window, const Rect& area, Point where, uint32_t, uint16_t modifiers) override;
    bool OnToolTip(const Rect& area, Point where, unsigned char* text) override;
    std::vector<NamedPlace> NamedPlaces(const Rect& area) override;
    bool HandlesOptionKey() const override { // a layer may be copied into the portfolio
        const quickdraw_rect_object* portfolio = get_qdraw_rect_object(UpdateCategory::ImageList);
        return portfolio && portfolio->in_sight();
    }
    using CThumbListUmbrane::RowOf;
    void OnWaterColorFlow(const quickdraw_rect_object& list, const cruiser* item, float fallen);

private:
    const cruiser* marked = nullptr;  // while the rows are drawn
    std::optional<float> drop_fallen; // while only a watercolour layer's drop is drawn

    // A point outside is brought back to the nearest edge, so a drag above the list gives its
    // first row in sight. With few layers the result can lie past the last row; callers have to
    // check or limit it. With rows of 30 pixels, 75 below the top is the third in sight.
    int16_t RowAt(const Rect& area, int v) {
        return static_cast<int16_t>(LayerRows::first() +
                                    (std::clamp<int>(v, area.top, area.bottom - 1) - area.top) / LayerRows::height());
    }
    void DrawThumbnails(cruiser* item, const RowParts& parts);
    void SweepEyes(WindowRef window, const Rect& area, int16_t row);
    void Reorder(WindowRef window, const Rect& area, Point pressed, cruiser* item);
    void HitRow(WindowRef window, const Rect& area, Point where, int16_t row, bool extend);
    static void Choose(int16_t row, bool extend);
};

bool CFloThumbList::IsItemThumbDirty(int16_t index) {
    const canvas* doc = canvas::main_buffer;
    if (!doc || !doc->thumbnails) return true;
    const cruiser* item = get_indexed_floating_picture(index);
    // Groups are drawn with an icon and have no picture to grow stale.
    if (item->kind == CruiserKind::Group) return false;
    return doc->thumbnails->IsDirty(item, thumbnail_size()) ||
           (item->layer_mask && doc->thumbnails->IsDirty(item->layer_mask, thumbnail_size()));
}

void CFloThumbList::DrawThumbnails(cruiser* item, const RowParts& parts) {
    const canvas* doc = canvas::main_buffer;
    const int16_t size = thumbnail_size();
    // Either all of the row is drawn with pictures or all with icons, the mask as well as the
    // layer.
    const bool pictures = size >= kSmallestThumbnail && doc->thumbnails;
    if (pictures && item->kind != CruiserKind::Group) {
        DrawPixMap(doc->thumbnails->Get(item, size), size, {parts.thumbnail.top, parts.thumbnail.left});
        if (shows_kind(item)) draw_icon(icon_of(item), parts.kind);
    } else {
        draw_icon(icon_of(item), parts.thumbnail);
    }
    if (!item->layer_mask) return;
    if (pictures)
        DrawPixMap(doc->thumbnails->Get(item->layer_mask, size), size, {parts.mask.top, parts.mask.left});
    else
        draw_icon("layer-mask", parts.mask);
    if (!item->layer_mask->enabled) draw_icon("layer-mask-off", parts.mask);
    // Only the current layer gets the frame, and only if it has a mask: it shows which of the two
    // is chosen.
    if (item != doc->current_layer) return;
    Rect chosen = layer_mask::IsLayerMaskSelected(item, doc) ? parts.mask : parts.thumbnail;
    InsetRect(&chosen, -2, -2);
    DrawBox(chosen, true, true, false);
}

void CFloThumbList::OnDrawItem(int16_t index, Rect area, WindowRef window) {
    cruiser* item = get_indexed_floating_picture(index);
    Rect row = RowOf(index, area);
    const RowParts parts(item, row);
    // The document has no flag to go by here: it is marked while there is no current layer.
    const bool selected = item->is_document ? !canvas::main_buffer->current_layer : item->selected || item == marked;
    DrawItemBackground(selected, row);
    // While a drop falls, only the background and the drops are drawn. The caller refreshes just
    // the place of the icon, so the rest of the row stays as it was.
    if (drop_fallen) return draw_falling_drop(parts.icon(), *drop_fallen, window);
    DrawEyeBox(window, row, selected, !item->is_hidden());
    DrawThumbnails(item, parts);
    if (!item->is_document && is_locked(item)) draw_icon("lock", parts.lock);
    if (is_wet(item)) draw_icon("wet-paint", parts.drop);
    DrawTextLabel(PStr(name_of(item)), parts.name);
}

// The thumbnail is left alone: making it anew would hold the paint up.
void CFloThumbList::OnWaterColorFlow(const quickdraw_rect_object& list, const cruiser* item, float fallen) {
    for (int16_t row = LayerRows::first();
         row < LayerRows::count() && RowOf(row, list.hit_rect).top < list.hit_rect.bottom; ++row) {
        cruiser* listed = get_indexed_floating_picture(row);
        if (listed != item) continue;
        Rect place;
        // An icon that is scrolled out of sight needs no drawing; one cut by the edge is drawn in
        // part.
        if (!SectRect(&RowParts(listed, RowOf(row, list.hit_rect)).icon(), &list.hit_rect, &place)) return;
        // `OnDrawItem` looks at this during `Refresh`, which draws at once. It must be empty again
        // afterwards, or the next full drawing would show only drops.
        drop_fallen = fallen;
        list.Refresh(place, true);
        drop_fallen.reset();
    }
}

// All rows between the press and the release follow the first.
void CFloThumbList::SweepEyes(WindowRef window, const Rect& area, int16_t row) {
    const bool were_hidden = get_indexed_floating_picture(row)->is_hidden();
    int16_t last = row;
    // Only the last row is noted during the press. Nothing changes until the release, so a sweep
    // can still be taken back by returning.
    follow_pointer(window, [&](Point at) { last = std::min<int16_t>(RowAt(area, at.v), LayerRows::count() - 1); });
    if (IsPressLost()) return;
    // A sweep may go up or down; from row 5 to 2 the rows are still taken as 2 to 5.
    for (int16_t i = std::min(row, last); i <= std::max(row, last); ++i) {
        cruiser* item = get_indexed_floating_picture(i);
        // Passes over rows that are already as wanted, which includes members that a group in the
        // same sweep has just switched. They get no record of their own.
        if (item->is_hidden() != were_hidden) continue;
        show_item(canvas::main_buffer, item, were_hidden);
        rec_floater_list_attributes(item);
    }
}

// A locked layer stays in the picture, as any does that is dragged with Option.
void keep_in_portfolio(canvas* doc, cruiser* item) {
    // The keys are read after the drag, so Option counts if it is held at the release.
    const bool stays = is_locked(item) || GetCurrentKeyModifiers() & optionKey;
    stays ? void(save_cruiser_to_portfolio(doc, item)) : drop_on_portfolio(doc, false, false);
}

// The row follows the pointer, and the list scrolls while that rests beyond its end; the move is made for good from
// where it began. Not before the pointer has left the place of the press, though: choosing the layer takes an empty
// text away, and moves the rows below it up.
void CFloThumbList::Reorder(WindowRef window, const Rect& area, Point pressed, cruiser* item) {
    canvas* doc = canvas::main_buffer;
    constexpr double kScrollPause = 0.1;
    // The place of the press on the screen, not the item's row: choosing may have moved the rows
    // since.
    Rect held = RowOf(RowAt(area, pressed.v), area);
    held.bottom = std::min(held.bottom, area.bottom);
    bool moves = false, into_portfolio = false;
    double scrolls_again = 0; // however often the mouse tells of the hand
    Rect covered;
    compute_item_rect(item, &covered);
    DragToOtherPicture other(doc, covered);
    // What the item lies behind before the drag. While dragging, the item is really moved in the
    // list, without undo or record, so that the rows show the result; this is the way back.
    queue* const start = item->prev;
    const auto link = [item](queue* place) {
        // Once taken out, an item can't be put in behind itself: the list would lose it.
        if (place == item) return;
        remqueue(item);
        insqueue(place, item);
    };
    redraw_list();
    const auto follow = [&](Point at) {
        // Once the pointer has left the row it counts as a move for good, so coming back can put
        // the item where it was.
        moves = moves || at.v < held.top || at.v >= held.bottom;
        const Point global = global_point(window, at);
        into_portfolio = is_over_portfolio(global);
        const bool leaves = other.Follow(global) || into_portfolio;
        // Over another picture or the portfolio the item goes back to its first place, as a drop
        // there isn't a move in this list.
        if (leaves && item->prev != start) link(start), redraw_list();
        if (!moves || leaves) return;
        const double now = GetCurrentEventTime();
        // 1 below the list, -1 above it, 0 inside or during the pause: one row for each pause,
        // however fast the mouse reports.
        const int beyond = now < scrolls_again ? 0 : (at.v >= area.bottom) - (at.v < area.top);
        if (beyond) scrolls_again = now + kScrollPause;
        LayerRows::scroll_to(LayerRows::first() + beyond);
        // Read after the scroll, because `RowAt` counts from the first row in sight. The limit
        // keeps the item off the row of the canvas.
        queue* place = place_for_row(doc, item, std::min<int>(RowAt(area, at.v), LayerRows::count() - 2));
        if (!place) return;
        link(place);
        redraw_list();
    };
    // The pause is handed on too, so that `follow` also runs while the pointer rests.
    follow_pointer(window, follow, kScrollPause);
    if (other.Finish(false)) return;
    if (into_portfolio) return keep_in_portfolio(doc, item);
    queue* const end = item->prev;
    if (end == start) return;
    // Back to the start first: `do_floater_move` records the item by its present place and makes
    // the step of undo from there. Left at the end, it would record a move from where the item
    // already is.
    link(start);
    // The head of the list isn't an item and can't be cast to one; null stands for the back.
    do_floater_move(item, end == &doc->children ? nullptr : static_cast<cruiser*>(end));
}

void CFloThumbList::Choose(int16_t row, bool extend) {
    canvas* doc = canvas::main_buffer;
    cruiser* item = get_indexed_floating_picture(row);
    // How far the row is below the top of the list, to keep it there. For row 6 with 4 on top this
    // is 2; if an empty text above goes, the item is in row 5 and the list scrolls to 3.
    const int above = row - LayerRows::first();
    {
        const SavedStateGuard guard(doc);
        const std::string before = choice_to_its_points();
        // The document can't be added to a choice, so a click on it with Shift or Command changes
        // no flags.
        if (extend && item != doc) toggle_selected(item);
        if (!extend) select_alone(doc, item);
        // A script would choose by its place what may lie elsewhere then.
        std::optional<RecordingPause> pause;
        // A click that changes nothing isn't recorded. The pause lasts to the end of the block and
        // so covers what `adopt_selection` records.
        if (item != doc && choice_to_its_points() == before) pause.emplace();
        adopt_selection(doc);
    }
    // It stays under the hand, also when an empty text above it went.
    LayerRows::scroll_to(get_floating_picture_index(item) - above);
    LayerRows::chosen_by_hand();
    if (!extend) leave_channel(doc);
}

// The parts are tried in order. Eye and lock act on the row without choosing it; a press on the
// sign of a floating piece or on a drop chooses the layer and acts; all else goes on to choosing,
// masks and dragging.
void CFloThumbList::HitRow(WindowRef window, const Rect& area, Point where, int16_t row, bool extend) {
    canvas* doc = canvas::main_buffer;
    cruiser* item = get_indexed_floating_picture(row);
    const RowParts parts(item, RowOf(row, area));
    if (PtInRect(where, &parts.eye)) return SweepEyes(window, area, row);
    if (item != doc && PtInRect(where, &parts.lock)) {
        return toggle_layer_lock(item);
    }
    const bool lands = shows_kind(item) && PtInRect(where, &parts.kind) && !is_locked(item) &&
                       std::string_view(icon_of(item)) == "layer-floating";
    if (lands || PtInRect(where, &parts.drop)) {
        // `drop_btn_proc` and `dry_wet_paint` take no item but work on what is chosen, so this
        // item has to be chosen alone first.
        select_alone(doc, item);
        adopt_selection(doc);
        return lands ? drop_btn_proc() : dry_wet_paint();
    }
    const bool folds = item->kind == CruiserKind::Group && PtInRect(where, &parts.thumbnail);
    if (folds) {
        item->open = !item->open;
        recompute_group_rects(doc);
        doc->Invalidate(); // the marks of its members
        rec_floater_list_attributes(item);
    }
    // A group that was just folded is chosen too. Its row number still holds, since only the rows
    // below it come or go.
    Choose(row, extend);
    if (extend || folds || item == doc) return;
    // Comes after `Choose`, as the masks to pick from are those of the layer that is current by
    // then.
    if (item->layer_mask && PtInRect(where, &parts.mask)) choose_mask(doc, true);
    if (item->layer_mask && PtInRect(where, &parts.thumbnail)) choose_mask(doc, false);
    // The row goes into the test so that two quick clicks on different layers aren't a double
    // click. If the second press moves on by more than 5 pixels, it becomes a drag.
    if (IsDoubleClick(where, get_floating_picture_index(item)) &&
        !Tessary::Umbrane::Framework::Mac::pressMovesOn(global_point(window, where), kSteady))
        return do_item_options(item);
    if (item->kind != CruiserKind::Group || !item->open) return Reorder(window, area, where, item);
    // An open group can't be dragged. If the press ends outside its row, `has_layers_to_move` is
    // called only for the hint that it shows; its answer isn't needed.
    if (!track_press(window, RowOf(row, area), [](bool) {})) has_layers_to_move();
}

bool CFloThumbList::OnHit(WindowRef window, const Rect& area, Point where, uint32_t, uint16_t modifiers) {
    canvas* doc = canvas::main_buffer;
    if (!doc || !PtInRect(where, &area)) return false;
    const int16_t row = PressedIndex(where, RowAt(area, where.v));
    // Below the last row a click lets go of the choice, unless Shift or Command is held, when it
    // may be a slip while adding to it.
    if (row >= LayerRows::count()) {
        const SavedStateGuard guard(doc);
        drop_single_point(nullptr);
        if (!(modifiers & (shiftKey | cmdKey)) && doc->current_layer) deselect_floater(doc, true);
    } else if ((modifiers & (controlKey | cmdKey | shiftKey | optionKey)) == controlKey) {
        cruiser* item = get_indexed_floating_picture(row);
        const RowParts parts(item, RowOf(row, area));
        if (item->layer_mask && PtInRect(where, &parts.mask)) return no_context_menu(), true;
        // The menu is about what was clicked, and about all that is chosen if that is among it.
        if (!item->selected) {
            Choose(row, false);
            note_change(Change::layers);
        }
        // The menu stands beside its row, which must be the one that is marked.
        show_changes();
        // Drawn now, because the menu keeps control until it is closed.
        MainDispatcher::HandleOldUpdateEvents();
        show_context_menu(window, where, item);
    } else {
        HitRow(window, area, where, row, modifiers & (shiftKey | cmdKey));
    }
    // Said for all branches, as some of them, such as a press on the lock, return early from
    // `HitRow`.
    note_change(Change::layers);
    return true;
}

bool CFloThumbList::OnToolTip(const Rect& area, Point where, unsigned char* text) {
    constexpr int16_t kWetPaint = 240, kHowToPaint = 257, kHowToChoose = 289, kHowToOpen = 343, kPaperItself = 417;
    if (!PtInRect(where, &area) || RowAt(area, where.v) >= LayerRows::count()) return false;
    const int16_t row = RowAt(area, where.v);
    cruiser* item = get_indexed_floating_picture(row);
    const RowParts parts(item, RowOf(row, area));
    if (PtInRect(where, &parts.drop)) return GetIndString(text, kTextList, kWetPaint), true;
    // A sign that isn't in the table, such as `layer-dynamic`, falls through to the general hint
    // below.
    if (shows_kind(item) && PtInRect(where, &parts.kind))
        for (const auto& [icon, tip] : kKindTips)
            if (icon == icon_of(item)) return GetIndString(text, kTextList, tip), true;
    // The document is asked about first, so that its own hint wins even if it is a picture as
    // well.
    const int16_t hint = item->is_document                    ? kPaperItself
                         : dynamic_cast<const picture*>(item) ? kHowToPaint
                         : item->kind == CruiserKind::Group   ? kHowToOpen
                                                              : kHowToChoose;
    SetPascal(text, name_of(item) + '\r' + IndexedString(kTextList, hint));
    return true;
}

std::vector<CPalettedBuddy::NamedPlace> CFloThumbList::NamedPlaces(const Rect& area) {
    std::vector<NamedPlace> places;
    // Ends at the first row that begins below the area, so one cut by the lower edge still counts.
    // Two layers with the same name give places with the same name, in the order of the rows.
    for (int16_t row = LayerRows::first(); row < LayerRows::count() && RowOf(row, area).top < area.bottom; ++row) {
        cruiser* item = get_indexed_floating_picture(row);
        const RowParts parts(item, RowOf(row, area));
        const std::string name = name_of(item);
        places.insert(places.end(), {{name, parts.name},
                                     {name + " eye", parts.eye},
                                     {name + " lock", parts.lock},
                                     {name + " thumbnail", parts.thumbnail}});
        if (item->layer_mask) places.push_back({name + " mask", parts.mask});
        if (is_wet(item)) places.push_back({name + " drop", parts.drop});
        if (shows_kind(item)) places.push_back({name + " sign", parts.kind});
    }
    return places;
}

} // namespace

void leave_channel(canvas* doc) {
    mask_entry* channel = doc->get_selected_mask();
    if (!channel || channel->kind != MaskKind::DocumentChannel) return;
    // Asked first, as the click is meant to put the channel out of sight, not to bring it up.
    if (mask_is_visible(channel)) handle_item_click(channel, true);
    choose_mask(doc, false);
}

void choose_mask(canvas* doc, bool layer_mask) {
    for (int n = 0; mask_entry* entry = get_nth_mask(doc, n); ++n) {
        if (entry->kind != (layer_mask ? MaskKind::LayerMask : MaskKind::Image)) continue;
        // Already chosen, so no click is made.
        if (entry->selected) return;
        handle_item_click(entry, false);
        // The layer is to be seen, not its mask, also when this is played.
        if (layer_mask && mask_is_visible(entry)) handle_item_click(entry, true);
        return;
    }
}

void add_layer_list_rows(ControlTables& t) {
    t.buddy("Floater List", [](quickdraw_rect_object* area) {
        LayerRows::list_opens(static_cast<int16_t>(RectHeightOf(area->hit_rect)));
        return std::make_unique<CFloThumbList>();
    });
    t.scrollBar(
        "Floater List",
        [](scroll_bar_object* bar, const EventRecord& event) {
            // A page is one row less than is in sight, so that a row stays to go by: 7 of 8. With
            // one row in sight it is still 1.
            return bar->track(event, 1, std::max(LayerRows::in_sight() - 1, 1), LayerRows::scroll_to);
        },
        [](scroll_bar_object*) {
            return ScrollMetrics{0, LayerRows::count(), LayerRows::first(), LayerRows::in_sight()};
        });
}

void refresh_flo_list() {
    const canvas* doc = canvas::main_buffer;
    const quickdraw_rect_object* area = get_qdraw_rect_object(UpdateCategory::LayerList);
    auto* list = area ? dynamic_cast<CFloThumbList*>(area->buddy.get()) : nullptr;
    // Small thumbnails are icons, which don't change with the paint.
    if (!doc || !list || thumbnail_size() < kSmallestThumbnail) return;
    Rect changed{}; // at once: drawing one row makes the thumbnails of all
    for (int16_t row = LayerRows::first();
         row < std::min<int>(LayerRows::count(), LayerRows::first() + LayerRows::in_sight() + 1); ++row)
        if (Rect shown = list->RowOf(row, area->hit_rect);
            list->IsItemThumbDirty(row) && SectRect(&shown, &area->hit_rect, &shown))
            UnionRect(&changed, &shown, &changed);
    // One rectangle spans all that is stale, so rows between two stale ones are drawn again too.
    if (!EmptyRect(&changed)) area->Refresh(changed, true);
}

void show_water_color_flow(const cruiser* item, float fallen) {
    const quickdraw_rect_object* area = get_qdraw_rect_object(UpdateCategory::LayerList);
    // Without the palette, or with something else in its place, there is no list and nothing to
    // animate.
    if (auto* list = area ? dynamic_cast<CFloThumbList*>(area->buddy.get()) : nullptr)
        list->OnWaterColorFlow(*area, item, fallen);
}
