/*
 * Runs the dialogs for a layer's name, place, note, image map area and liquid ink look, and plays
 * the same changes back from a script. The public dialog functions go through edit_item, which
 * shows a LayerDialog, compares the answers with the item and passes the differences to
 * change_float_item and change_look. Those two make the change and its undo record, and script
 * playback calls them too, so both ways end in the same step. Undo works by swapping: a record
 * holds the former values and trades them with the item on replay. The name step has to come
 * first, because the look change joins it.
 */
#include "Source/CanvasOps/Layers/LayerDialogs.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Events/EventQueue.h"
#include "Source/CanvasOps/Layers/LayerAttributes.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogSliders.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/BesidePicture.h"
#include "Source/FileIO/ImageMaps.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/AttributesDialog.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourDrying.h"

namespace {

// In the order of the rows of the form menu: row 1 is index 0. The outline must stay last, because
// ShowMapArea disables the row numbered by the size of this array.
constexpr uint32_t kMapForms[] = {kMapRectangle, kMapOval, kMapOutline};

// The script calls the first two top and left, but they are distances: moving an item from top 40
// to top 55 records 15.
struct name_and_place {
    int16_t dv = 0, dh = 0, method = 0;
    Str255 name = {};
};
constexpr token_field kNameAndPlace[] = {
    {"top", kShortField, offsetof(name_and_place, dv), -32767, 32767, {122}},
    {"left", kShortField, offsetof(name_and_place, dh), -32767, 32767, {123}},
    {"algorithm", kShortField, offsetof(name_and_place, method), 0, kLastCompositeMethod, {132, list_row::kPopup, 1}},
    {nullptr, kStringField, offsetof(name_and_place, name), 1, 0, {124}, false, nullptr, true}};

struct ink_look {
    float threshold = 0, amount = 0;
};
// Shared by the sliders and the script fields, so that both accept the same range.
constexpr double kLeastThreshold = -0.5, kMostThreshold = 2, kMostAmount = 10;
constexpr list_row kUnlisted{0, list_row::kNone};
constexpr token_field kInkLook[] = {
    {"threshold", kFloatField, offsetof(ink_look, threshold), kLeastThreshold, kMostThreshold, kUnlisted, false,
     "%2.5f"},
    {"amount", kFloatField, offsetof(ink_look, amount), 0, kMostAmount, kUnlisted, false, "%2.5f"}};

// What a dialog may change besides the place.
struct item_description : undo_item {
    // Not owned; the item has to outlive this record.
    cruiser* item;
    Str31 name;
    std::unique_ptr<unsigned char[]> note;
    int16_t method;
    uint32_t map_area;

    // Has to be built before the item is changed, as it captures the old state. It takes over the
    // item's note itself, which leaves the item without one, so AddNote gives the text back;
    // without that, a mere change of name would lose the note.
    explicit item_description(cruiser* item) : item(item), method(method_of(item)), map_area(item->flags & kMapBits) {
        std::ranges::copy(item->name, name);
        note = std::move(item->note);
        if (note) item->AddNote(note.get());
    }
    // The cast to layer holds just for items with pixels; the others report 0, which replay then
    // ignores.
    static int16_t method_of(const cruiser* item) {
        return item->has_pixels() ? static_cast<const layer*>(item)->method : int16_t{0};
    }
    // Everything is swapped, so the same code serves undo and redo and the direction can be
    // ignored. Of the flags just the map bits are traded; a lock set in the meantime stays.
    void replay(undo_stack_entry&, bool) override {
        std::ranges::swap_ranges(name, item->name);
        std::swap(note, item->note);
        const uint32_t area = item->flags & kMapBits;
        item->flags = (item->flags & ~kMapBits) | std::exchange(map_area, area);
        if (item->has_pixels()) std::swap(method, static_cast<layer*>(item)->method);
    }
};

// On return look holds what the layer had before, which the callers use as the undo value. The
// layer is drawn anew before its bounds are recomputed, and the screen is invalidated last, with
// the new bounds. The item must belong to the current document.
void exchange_look(liquid_ink_layer* item, ink_look& look) {
    std::swap(item->parameters.threshold, look.threshold);
    std::swap(item->parameters.amount, look.amount);
    item->m2d_draw_R(nullptr);
    recompute_mask_bounds(item, true);
    inval_floating_selection(canvas::main_buffer, item);
}

struct ink_look_change : undo_item {
    liquid_ink_layer* item;
    ink_look look;

    ink_look_change(liquid_ink_layer* item, ink_look look) : item(item), look(look) {}
    void replay(undo_stack_entry&, bool) override { exchange_look(item, look); }
};

// It joins the step of the name that is recorded before it.
void change_look(liquid_ink_layer* item, ink_look look) {
    // After this call look is the former one, and that goes into the record. With 0.2 in the layer
    // and 0.5 asked for, the layer gets 0.5 and the record 0.2. If no step can be opened, the
    // change stands without a record.
    exchange_look(item, look);
    if (check_last_undo(kUndoOperations, token_float_name) || init_operations_undo(token_float_name))
        add_undo_item(std::make_unique<ink_look_change>(item, look));
    done_with_undo();
}

// One class for three dialogs that agree in items 1 to 6 and differ after that. The constructor
// fills the fields from the item; name, note and corner are valid for the caller once OnOk has
// accepted them. Apart from the live preview of liquid ink, the item is not changed here.
class LayerDialog : public CDialogHandler {
public:
    LayerDialog(int16_t id, int16_t first_label, cruiser& item)
        : CDialogHandler(id, nullptr), first_label(first_label) {
        if (!Dialog()) return;
        SetText(kName, item.name);
        PutLong(kTop, item.bounds.top);
        PutLong(kLeft, item.bounds.left);
        // A held item can't be moved, so its place fields are disabled along with their labels.
        // With first_label 11 the label of kTop is 11 + 4 - 3 = 12.
        if (is_held(&item))
            for (const int16_t place : {kTop, kLeft})
                Disable(place), Disable(static_cast<int16_t>(first_label + place - kName));
        if (item.note) SetText(kNote, item.note.get());
        SelectDialogItemText(Dialog(), kName, 0, INT16_MAX);
        FollowName();
        if (item.kind == CruiserKind::LiquidInk) AddSliders(static_cast<liquid_ink_layer&>(item));
        if (id == kWithMapArea) ShowMapArea(item);
    }
    static constexpr int16_t kWithMapArea = 1280;

    // Zero when the box is off, whatever form the menu shows, so the form is dropped along with
    // the area.
    uint32_t MapArea() const {
        return in_map ? kMapArea | kMapForms[GetControlValue(ItemControl(Dialog(), kMapForm)) - 1] : 0;
    }

    ink_look Look() const {
        return {static_cast<float>(threshold) / kFixedOne, static_cast<float>(amount) / kFixedOne};
    }

    // Compared in slider units, because a float seldom survives the trip through Fixed: 0.3
    // becomes 19661 / 65536, about 0.300003, and would seem changed though nobody touched it.
    // Without sliders both sides are zero.
    bool LookChanged() const {
        return threshold != OnSlider(look_before.threshold) || amount != OnSlider(look_before.amount);
    }

    Str255 name = {}, note = {};
    Point corner;

private:
    // Items 7 and 8 have two meanings: sliders in the liquid ink dialog, box and menu in the one
    // with the map area. has_map_area tells them apart.
    enum Item : int16_t { kOk = 1, kName = 3, kTop, kLeft, kNote, kThreshold, kAmount, kInMap = kThreshold, kMapForm };

    static Fixed OnSlider(float value) { return RoundHalfUp(value * kFixedOne); }

    void ShowMapArea(const cruiser& item) {
        const uint32_t flags = item.flags;
        const auto* form = std::ranges::find_if(kMapForms, [flags](uint32_t bit) { return flags & bit; });
        if (item.kind != CruiserKind::Shape) // nothing else has an outline
            DisableMenuItem(GetControlPopupMenuHandle(ItemControl(Dialog(), kMapForm)), std::size(kMapForms));
        // An item without a form yet starts on row 1.
        SetControlValue(kMapForm, static_cast<int16_t>(form == std::end(kMapForms) ? 1 : form - kMapForms + 1));
        SetControlValue(kInMap, in_map = flags & kMapArea);
        has_map_area = true;
    }

    void AddSliders(liquid_ink_layer& layer) {
        constexpr int16_t kTitles = 2, kTitleWidth = 76;
        const auto title = [](int16_t index) {
            Str255 text;
            GetIndString(text, kTitles, index);
            return std::string(TextOf(text));
        };
        // For a locked layer ink stays null: the sliders still move, but ShowInk leaves the layer
        // alone and edit_item shows a hint after OK.
        if (!is_locked(&layer)) ink = &layer;
        look_before = {layer.parameters.threshold, layer.parameters.amount};
        threshold = OnSlider(look_before.threshold);
        amount = OnSlider(look_before.amount);
        MakeSlider(kThreshold, kLeastThreshold, kMostThreshold, threshold, title(171), f42_report_proc, kTitleWidth);
        MakeSlider(kAmount, 0, kMostAmount, amount, title(172), f41_report_proc, kTitleWidth);
        place_beside_picture(Dialog());
    }
    // Equal values are skipped to spare a redraw. The look is a copy, so the values swapped into
    // it are dropped; look_before keeps the original.
    void ShowInk(ink_look look) {
        if (ink && (look.threshold != ink->parameters.threshold || look.amount != ink->parameters.amount))
            exchange_look(ink, look);
    }
    void FollowName() {
        GetText(kName, name);
        ok_allowed = name[0] > 0;
        ok_allowed ? Enable(kOk) : Disable(kOk);
    }
    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        if (item == kName) FollowName();
        if (has_map_area && item == kInMap) SetControlValue(kInMap, in_map = !in_map);
        if (item == kThreshold || item == kAmount) ShowInk(Look());
        // A click on a label selects the text of its field. With first_label 11, item 13 leads to
        // 3 + 13 - 11 = 5, the left field.
        if (item >= first_label && item <= first_label + kNote - kName)
            SelectDialogItemText(Dialog(), static_cast<int16_t>(kName + item - first_label), 0, INT16_MAX);
        return DialogChoice::None;
    }
    // Names of up to 31 bytes pass, as Str31 spends one of its 32 on the length. The preview is
    // taken back on success because change_look records whatever the layer holds at that moment;
    // otherwise undo would return to the previewed look.
    bool OnOk() override {
        constexpr int16_t kNameTooLong = 335;
        GetText(kName, name);
        GetText(kNote, note);
        if (name[0] >= sizeof(Str31)) return stop_alert(kNameTooLong), false;
        if (!GetShortIText(GetHandle(kTop), &corner.v, -kLargestSide, kLargestSide) ||
            !GetShortIText(GetHandle(kLeft), &corner.h, -kLargestSide, kLargestSide))
            return false;
        ShowInk(look_before); // the change itself is a step of undo
        return true;
    }
    void OnCancel() override { ShowInk(look_before); }

    liquid_ink_layer* ink = nullptr;
    ink_look look_before;
    Fixed threshold = 0, amount = 0;
    int16_t first_label;
    bool has_map_area = false, in_map = false;
};

// True means confirmed, even if nothing was changed.
bool edit_item(cruiser* item, int16_t dialog, int16_t first_label) {
    if (!item) return false;
    // The dialog shows the place from the bounds, and the distance is later measured from them, so
    // they must be up to date first.
    if (item->kind == CruiserKind::Layer) recompute_mask_bounds(static_cast<layer*>(item), false);
    LayerDialog asking(dialog, first_label, *item);
    if (!asking.DoModal()) return false;

    const uint32_t map_before = item->flags & kMapBits;
    // Dialogs without the area controls must keep the bits as they are; MapArea would give 0
    // there.
    const uint32_t map_area = dialog == LayerDialog::kWithMapArea ? asking.MapArea() : map_before;
    auto* ink = dynamic_cast<liquid_ink_layer*>(item);
    name_and_place change{static_cast<int16_t>(asking.corner.v - item->bounds.top),
                          static_cast<int16_t>(asking.corner.h - item->bounds.left), item_description::method_of(item)};
    std::ranges::copy(asking.name, change.name);
    const std::string_view note = item->note ? TextOf(item->note.get()) : std::string_view();
    // Confirming without a change leaves no undo step and no line in the script.
    if (!change.dv && !change.dh && TextOf(change.name) == TextOf(item->name) && TextOf(asking.note) == note &&
        map_area == map_before && !asking.LookChanged())
        return true;
    // Must precede the changes to note and flags below: it builds the undo record, which captures
    // their old values.
    change_float_item(item, change.name, change.dv, change.dh, change.method);
    // An emptied note still has to replace an existing one, but an item that had none isn't given
    // an empty one.
    if (asking.note[0] || item->note) item->AddNote(asking.note);
    item->flags = (item->flags & ~kMapBits) | map_area;
    rec_fields(token_float_name, kNameAndPlace, &change);
    if (ink && !is_locked(ink)) {
        const ink_look look = asking.Look();
        change_look(ink, look);
        rec_fields(token_liquid_ink_options, kInkLook, &look);
    } else if (asking.LookChanged()) {
        show_hint(LayerHint::Locked);
    }
    return true;
}

} // namespace

// The last number is the item of the name's label; those of top, left and note follow it in that
// order.
bool do_floater_options(cruiser* item) { return edit_item(item, 1280, 11); }
bool do_water_color_layer_options(cruiser* item) { return edit_item(item, 543, 7); }
bool do_liquid_ink_layer_options(cruiser* item) { return edit_item(item, 542, 9); }

// The item must not be null. Text layers get just a hint here, and kinds without a case of their
// own get the general dialog.
void do_item_options(cruiser* item) {
    constexpr int16_t kTextHasCard = 364;
    switch (item->kind) {
    case CruiserKind::Plugin:
        return pf_options(static_cast<cruiser_plugin*>(item));
    case CruiserKind::Shape:
        return void(shape_name_dialog(false));
    case CruiserKind::Text:
        return show_hint(kTextHasCard);
    case CruiserKind::LiquidInk:
        return void(do_liquid_ink_layer_options(item));
    case CruiserKind::WaterColor:
        return void(do_water_color_layer_options(item));
    default:
        do_floater_options(item);
    }
}

// The distance is settled first, to zero for a held item and otherwise to what reachable_move
// allows, so that the undo record and the move use the same numbers. The record is made before
// name and method change. A method out of range leaves the old one, and a name too long is cut to
// fit. Group bounds are recomputed last, since they depend on where the item ended up.
void change_float_item(cruiser* item, const unsigned char* name, int16_t dv, int16_t dh, int16_t method) {
    canvas* doc = canvas::main_buffer;
    if (is_held(item)) dv = dh = 0;
    const Point reached = reachable_move(*doc, *item, {.v = dv, .h = dh});
    dv = reached.v;
    dh = reached.h;
    if (dv || dh) let_watercolour_dry(*doc); // in its place
    if (init_operations_undo(token_float_name)) {
        add_undo_item(std::make_unique<item_description>(item));
        if (dv || dh) add_undo_trans(item, dh, dv);
    }
    SetPascal(item->name, TextOf(name), sizeof item->name - 1);
    if (item->has_pixels() && method >= 0 && method <= kLastCompositeMethod) static_cast<layer*>(item)->method = method;
    move_floater(item, dh, dv);
    done_with_undo();
    recompute_group_rects(doc);
    doc->dirty = true;
}

// In modes other than playing, handling the fields is all there is to do. When playing, the
// distance is first adapted to the playback state, but the new record gets the fields as they were
// read, not the adapted distance.
bool proc_float_name(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    name_and_place change;
    if (!handle_fields(token_float_name, kNameAndPlace, &change, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode || !is_floating(canvas::main_buffer)) return true;
    const Point by = played_distance({.v = change.dv, .h = change.dh}, played_state(cursor));
    change_float_item(canvas::main_buffer->current_layer, change.name, by.v, by.h, change.method);
    rec_fields(token_float_name, kNameAndPlace, &change);
    return true;
}

bool proc_liquid_ink_options(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                             bool alternate) {
    ink_look look;
    if (!handle_fields(token_liquid_ink_options, kInkLook, &look, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    // The cast gives null for any other kind of layer. Then, or when the layer is locked, the
    // command is passed over and still counts as handled.
    auto* ink = dynamic_cast<liquid_ink_layer*>(canvas::main_buffer->current_layer);
    if (ink && !is_locked(ink)) change_look(ink, look);
    return true;
}
