/*
 * Adds to or cuts from the four sides of the page or of the current layer. Amounts come from the
 * dialog or from a played script and meet in canvas_size, where positive numbers add and negative
 * ones cut. The work goes through a GeometryChange: the pieces are changed first, then the change
 * is committed and finished, and only then is the step recorded, so a refused change leaves
 * nothing in the script. trim_proc uses the same engine to cut layers down to what is painted on
 * them.
 */
#include "Source/CanvasOps/CanvasSize.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Look/Look.h"
#include "Platform/Windows/Windows.h"
#include "Source/CanvasOps/CanvasSizeEngine.h"
#include "Source/CanvasOps/GeometryUndo.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/UndoneUnlessKept.h"
#include "Source/Core/Rectangles.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/SelectionState.h"

namespace {

// Both tables describe the same side_amounts, but cuts are kept in scripts as positive numbers.
// Leaving out -32768 matters, since its opposite doesn't fit in 16 bits.
constexpr token_field kGrown[] = {
    {"add_top", kShortField, offsetof(side_amounts, top), -32767, 32767, {255}},
    {"add_left", kShortField, offsetof(side_amounts, left), -32767, 32767, {256}},
    {"add_bottom", kShortField, offsetof(side_amounts, bottom), -32767, 32767, {257}},
    {"add_right", kShortField, offsetof(side_amounts, right), -32767, 32767, {258}},
};
constexpr token_field kCut[] = {
    {"cut_top", kShortField, offsetof(side_amounts, top), 0, 32767, {403}},
    {"cut_left", kShortField, offsetof(side_amounts, left), 0, 32767, {404}},
    {"cut_bottom", kShortField, offsetof(side_amounts, bottom), 0, 32767, {405}},
    {"cut_right", kShortField, offsetof(side_amounts, right), 0, 32767, {406}},
};

// Changes between the positive cuts of a script and the negative amounts canvas_size works with.
side_amounts Reversed(const side_amounts& by) {
    return {static_cast<int16_t>(-by.top), static_cast<int16_t>(-by.left), static_cast<int16_t>(-by.bottom),
            static_cast<int16_t>(-by.right)};
}

// Amounts that only cut are recorded as a crop: -10 at the top becomes a cut_top of 10. Mixed
// amounts stay together in one canvas size step with their signs.
void Record(const side_amounts& by) {
    if (!by.only_cuts()) return rec_fields(token_canvas_size, kGrown, &by);
    const side_amounts cuts = Reversed(by);
    rec_fields(token_crop, kCut, &cuts);
}

// The image, watercolour and ink layers among an item and its members; or a plug-in layer and its source.
std::vector<layer*> layers_in(cruiser* item) {
    // Tested first, so that a plug-in layer and its rendered source are always changed together
    // and keep the same size.
    if (auto* plugin = dynamic_cast<cruiser_plugin*>(item))
        return plugin->rendered ? std::vector<layer*>{plugin, plugin->rendered} : std::vector<layer*>{plugin};
    std::vector<layer*> found;
    for (cruiser* each : with_members(item))
        if (each->has_pixels() && !is_reference_layer(each)) found.push_back(static_cast<layer*>(each));
    return found;
}

// Asks to commit what has no size of its own. False when the current layer can't be given one.
bool has_sides(canvas& doc) {
    constexpr int16_t kPluginRefuses = 574;
    cruiser* item = doc.current_layer;
    // Without a current layer the page itself is meant, which is refused while there is a frame
    // stack.
    if (!item) return !doc.frame_stack;
    if (is_held(item)) return show_hint(LayerHint::Locked), false;
    if (const auto* plugin = dynamic_cast<cruiser_plugin*>(item); plugin && plugin->plugin_flags & kPluginFixedSize)
        return stop_alert(kPluginRefuses), false;
    // The order matters: a group passes even when it holds no pixels, and only an item without any
    // layer of its own leads to the dialog. That dialog may change the current layer, so callers
    // read it from the document again afterwards.
    return item->kind == CruiserKind::Group || !layers_in(item).empty() || commit_to_floater_dialog(item);
}

// The larger of two cuts leaves one row or column.
void leave_one(int size, int16_t& first, int16_t& second) {
    // How many rows or columns are lacking to keep one. A size of 100 with -60 and -70 would give
    // -30, so 31 are missing; the second cut is the larger and becomes -39, and 100 - 60 - 39
    // leaves 1.
    const int missing = 1 - (size + first + second);
    int16_t& larger = second <= first ? second : first;
    if (missing > 0) larger = static_cast<int16_t>(larger + missing);
}

// Asks for the four amounts and shows old and new page while they are typed. The document or layer
// it measures is only borrowed and has to outlive the dialog. answer is filled in by OnOk, so it
// means something only after the dialog was confirmed.
class SizeDialog : public CDialogHandler {
public:
    // The base class comes first and makes the dialog, so arrows can already be given it.
    explicit SizeDialog(canvas* doc) : CDialogHandler(163, nullptr), arrows(Dialog()) {
        if (!Dialog()) return;
        constexpr int16_t kCanvasTitle = 370, kLayerTitle = 371;
        // The same choice decides the title, the size shown and the checks in OnOk.
        const cruiser* item = target = is_floating(doc) ? doc->current_layer : doc;
        Str255 title;
        GetIndString(title, kMessageList, item == doc ? kCanvasTitle : kLayerTitle);
        SetWTitle(GetDialogWindow(Dialog()), title);
        PutLong(kWidth, RectWidthOf(item->bounds));
        PutLong(kHeight, RectHeightOf(item->bounds));
        for (int16_t field = kFirstField; field <= kLastField; ++field) {
            PutLong(field, 0);
            arrows.TrapUpDownArrow(field, kLowest, kHighest, 1);
        }
        for (const int16_t drawn : {kSizeBox, kSidesBox, kDrawing})
            AddHandler(drawn);
        SelectDialogItemText(Dialog(), kFirstField, 0, 32767);
    }
    side_amounts answer;

private:
    // The four fields are items 5 to 8, for top, left, bottom and right. DrawPages and OnOk rely
    // on this order, and the labels follow it too.
    enum Item : int16_t {
        kWidth = 3,
        kHeight,
        kFirstField,
        kLastField = 8,
        kFirstLabel = 13,
        kSizeBox = 21,
        kSidesBox = 23,
        kDrawing = 25
    };
    static constexpr int32_t kLowest = -10000, kHighest = 32767;

    void HandleItem(int16_t item) override {
        if (item == kDrawing)
            DrawPages();
        else
            FrameTitledBox(item, true);
    }

    // The new page as paper, the old one as a frame in it.
    void DrawPages() const {
        // Reads the raw text, which may be half typed. Clamping keeps the sums below far from
        // overflowing.
        const auto typed = [&](int16_t field) {
            Str255 text;
            GetText(field, text);
            int32_t number = 0;
            StringToNum(text, &number);
            return std::clamp(number, kLowest, kHighest);
        };
        const int32_t top = typed(kFirstField), left = typed(kFirstField + 1);
        const int32_t old_width = RectWidthOf(target->bounds), old_height = RectHeightOf(target->bounds);
        // The last field is the right side and the one before it the bottom.
        const int32_t width = old_width + left + typed(kLastField), height = old_height + top + typed(kLastField - 1);
        const Rect room = ItemArea(Dialog(), kDrawing);
        Look::fill(room, Look::colours().panel);
        // Comes after the fill, so that an impossible size shows an empty panel and not the
        // previous drawing.
        if (width < 1 || height < 1) return;
        // Both pages have to fit in.
        const int32_t first_x = std::min(0, left), first_y = std::min(0, top);
        // Measured from the corner of the new page, the old one lies at left, top. An old width of
        // 400 with -100 at the left and 50 at the right gives a new width of 350; the old page
        // spans -100 to 300, so both together need 450.
        const double all_x = std::max(width, left + old_width) - first_x,
                     all_y = std::max(height, top + old_height) - first_y;
        // The smaller scale makes both directions fit. The divisors are at least 1, since width
        // and height were checked above.
        const double scale = std::min(RectWidthOf(room) / all_x, RectHeightOf(room) / all_y);
        const int corner_x = room.left + static_cast<int>((RectWidthOf(room) - all_x * scale) / 2),
                  corner_y = room.top + static_cast<int>((RectHeightOf(room) - all_y * scale) / 2);
        // Each end is scaled from its own position and not added up from rounded sizes, so ends at
        // the same distance fall on the same pixel. The + 1 keeps a very thin page visible.
        const auto place = [&](int32_t x, int32_t y, int32_t wide, int32_t high) {
            const auto at = [&](int32_t distance) { return static_cast<int>(distance * scale); };
            return make_rect(corner_y + at(y - first_y), corner_x + at(x - first_x),
                             corner_y + std::max(at(y - first_y + high), at(y - first_y) + 1),
                             corner_x + std::max(at(x - first_x + wide), at(x - first_x) + 1));
        };
        // Only a document has a paper colour, so the cast depends on is_document. Layers are drawn
        // on white.
        const uint32_t paper = target->is_document ? static_cast<const canvas*>(target)->paper_color : 0xFFFFFF;
        Look::roundRect(place(0, 0, width, height), 0, paper, Look::colours().line);
        Look::outline(place(left, top, old_width, old_height), 0, 1, Look::colours().accent);
    }

    DialogChoice OnEvent(int16_t item, const EventRecord& event) override {
        if (item >= kFirstField && item <= kLastField) {
            arrows.HandleEvent(item, event);
            RedrawItem(Dialog(), kDrawing);
        }
        // Two items belong to each field: 13 and 14 select field 5, 19 and 20 select field 8.
        if (item >= kFirstLabel && item < kSizeBox)
            SelectDialogItemText(Dialog(), static_cast<int16_t>(kFirstField + (item - kFirstLabel) / 2), 0, 32767);
        return DialogChoice::None;
    }
    bool OnOk() override {
        // In the order of the fields, starting with kFirstField.
        int16_t* const sides[] = {&answer.top, &answer.left, &answer.bottom, &answer.right};
        for (int16_t i = 0; i < 4; ++i)
            if (!GetShortIText(GetHandle(static_cast<int16_t>(kFirstField + i)), sides[i], kLowest, kHighest))
                return false;
        // A page that would vanish is refused with a message. A group goes on as typed, because
        // its members have bounds of their own that canvas_size tests. A single layer has its cuts
        // reduced until one row and one column remain.
        if (target->is_document) return leaves_a_page() || (stop_alert(kNothingLeft), false);
        if (target->kind == CruiserKind::Group) return true;
        leave_one(RectHeightOf(target->bounds), answer.top, answer.bottom);
        leave_one(RectWidthOf(target->bounds), answer.left, answer.right);
        return true;
    }

    bool leaves_a_page() const {
        return RectHeightOf(target->bounds) + answer.top + answer.bottom >= 1 &&
               RectWidthOf(target->bounds) + answer.left + answer.right >= 1;
    }

    static constexpr int16_t kNothingLeft = 50;

    EditControlHelper arrows;
    const cruiser* target = nullptr;
};

// Layers keep what lies beyond the page, be it cropped off or painted there.
bool layers_show_beside(canvas& doc, const Rect& old_page) {
    // Looks for a layer whose part on the new page reaches outside the old one, so that something
    // already painted turns up in the added area. Both rectangles must be in the coordinates of
    // the new page.
    return std::ranges::any_of(with_members(&doc), [&](const cruiser* item) {
        const Rect shown = common_part(item->bounds, doc.bounds);
        return !item->is_document && !item->is_hidden() && !EmptyRect(&shown) && common_part(shown, old_page) != shown;
    });
}

} // namespace

void canvas_size(const side_amounts& by) {
    canvas* doc = canvas::main_buffer;
    // Amounts of zero are sorted out before has_sides, which may show a hint or a dialog.
    if (!doc || !(by.top || by.left || by.bottom || by.right) || !has_sides(*doc)) return;
    const int16_t command = by.only_cuts() ? token_crop : token_canvas_size;
    const WaitCursor wait;
    GeometryChange change(*doc);
    if (doc->current_layer) {
        const std::vector<layer*> layers = layers_in(doc->current_layer);
        // Stops only when no layer would keep anything. That is also true of an empty list, so a
        // group without pixels ends here and makes no step of undo.
        if (std::ranges::all_of(layers, [&](const layer* item) { return by.leave_nothing_of(item->bounds); })) return;
        for (layer* item : layers)
            if (!do_canvas_size_on_floater(change, *item, by)) return;
        if (!change.Commit(kUndoReshaped, command)) return;
        pf_resize(doc->current_layer, {by.top, by.left, by.bottom, by.right});
    } else {
        // Added up as int, because the sums may go beyond 16 bits before they are checked.
        const int height = doc->height + by.top + by.bottom, width = doc->width + by.left + by.right;
        if (std::max(height, width) > kLargestSide) return void(stop_alert(kTooLargeMessage));
        // The old page in new coordinates: 30 added at the left and 20 at the top move it right by
        // 30 and down by 20. It has to be taken before the bounds change.
        const Rect old_page = offset_rect(doc->bounds, by.left, by.top);
        if (std::min(height, width) < 1 || !do_canvas_size_on_background(change, *doc, by, command)) return;
        constexpr int16_t kLayersGoOn = 211;
        // Asked after the change, when doc->bounds is already the new page.
        if (layers_show_beside(*doc, old_page)) show_hint_once(kLayersGoOn);
        rec_token(token_deselect); // played where a layer is chosen, it is the page that is meant
    }
    change.Finish();
    Record(by);
}

void ask_canvas_size() {
    canvas* doc = canvas::main_buffer;
    // Made before has_sides, which may commit a layer. Each way out before Keep, including a
    // cancelled dialog, leaves that conversion unkept.
    UndoneUnlessKept conversion;
    if (!doc || !has_sides(*doc)) return;
    SizeDialog asking(doc);
    if (!asking.DoModal()) return;
    conversion.Keep();
    canvas_size(asking.answer);
}

// The item has to belong to the main buffer, where the change is opened. Unlike layers_in, this
// takes ordinary layers only and leaves plug-in layers alone.
bool trim_proc(cruiser* item) {
    constexpr int16_t kNothingToTrim = 1952;
    std::vector<layer*> layers;
    for (cruiser* each : with_members(item))
        if (each->kind == CruiserKind::Layer && !is_reference_layer(each)) layers.push_back(static_cast<layer*>(each));
    if (layers.empty()) return stop_alert(kNothingToTrim), false;
    const WaitCursor wait;
    GeometryChange change(*canvas::main_buffer);
    bool cuts = false;
    for (layer* each : layers) {
        const Rect& all = each->bounds;
        // The painted part is moved by the layer's offsets to make it comparable with the bounds.
        const Rect seen = offset_rect(painted_part(*each), each->offset_h, each->offset_v);
        // A layer with nothing painted is left as it is, and so is one that already fits.
        if (EmptyRect(&seen) || seen == all) continue;
        cuts = true;
        // The differences come out negative, as cuts: bounds from 10 to 200 with paint from 25 to
        // 180 give -15 at the top and -20 at the bottom. They are worked out before the call that
        // changes the bounds, to which all still refers.
        const side_amounts by{static_cast<int16_t>(all.top - seen.top), static_cast<int16_t>(all.left - seen.left),
                              static_cast<int16_t>(seen.bottom - all.bottom),
                              static_cast<int16_t>(seen.right - all.right)};
        if (!do_canvas_size_on_floater(change, *each, by)) return false;
    }
    if (!cuts) return true; // a step of undo would take nothing back
    if (!change.Commit(kUndoReshaped, token_trim)) return false;
    change.Finish();
    return true;
}

void CMDCanvasSize(const CMDParams&) { ask_canvas_size(); }

// As much of a larger picture.
static side_amounts Played(const side_amounts& by, const playback_state& state) {
    // The sides are scaled in pairs, each taken as a point: top with left, bottom with right.
    const Point first = played_distance({.v = by.top, .h = by.left}, state);
    const Point last = played_distance({.v = by.bottom, .h = by.right}, state);
    return {first.v, first.h, last.v, last.h};
}

bool proc_canvas_size(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    side_amounts by;
    // Runs in each mode, to handle the fields of the step; the picture is touched only when
    // playing.
    if (!handle_fields(token_canvas_size, kGrown, &by, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) canvas_size(Played(by, played_state(cursor)));
    return true;
}
bool proc_crop(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    side_amounts cuts;
    if (!handle_fields(token_crop, kCut, &cuts, mode, channel, header, cursor, alternate)) return false;
    // The cuts of the script are positive and have to be turned round before canvas_size gets
    // them, or a crop would add to the page.
    if (mode == kPlayMode) canvas_size(Played(Reversed(cuts), played_state(cursor)));
    return true;
}
