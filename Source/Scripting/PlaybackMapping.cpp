// Recorded places, layers and files, found again in the present document and on this machine.
#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/PlayedSizes.h"
#include "Source/Scripting/Recording.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Workspaces/ContentsManager.h"

#include <algorithm>
#include <charconv>

namespace {

constexpr Fixed kHalf = kFixedOne / 2;

Fixed to_fixed(int16_t whole) { return whole * kFixedOne; }
// Rounds to the nearest whole, halves upward: 2.5 gives 3 and -2.5 gives -2. The sum is made in 64
// bits, where adding the half can't overflow.
int16_t to_whole(Fixed value) { return static_cast<int16_t>((int64_t{value} + kHalf) >> 16); }

Fixed clamped(int64_t value) { return static_cast<Fixed>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX)); }

// Products are cut toward zero.
Fixed map(Fixed value, Fixed reference, Fixed scale, Fixed target) {
    // The distance from the recorded edge is scaled and laid off from the present one: with
    // reference 100, scale 2 and target 50, 130 becomes 30 * 2 + 50 = 110. Two 16.16 numbers
    // multiplied need 64 bits before the division.
    return clamped((int64_t{value} - reference) * scale / kFixedOne + target);
}

} // namespace

static std::map<int16_t, std::function<void()>> played_sizes; // by parameter

void put_back_after_playing(int16_t parameter, std::function<void()> put_back) {
    // A later call for the same parameter replaces the earlier one, so each is put back once, in
    // the way given last.
    played_sizes[parameter] = std::move(put_back);
}

void put_back_played_sizes() {
    const RecordingPause pause;
    // The map is emptied before the first call. What a call registers anew goes into the fresh map
    // and doesn't disturb the loop, and a second round finds nothing left to do.
    for (const auto& [parameter, put_back] : std::exchange(played_sizes, {}))
        put_back();
}

void map_to_selection(playback_state& state, const Rect& reference) {
    bool rectangle = false;
    canvas* document = canvas::main_buffer;
    state.mapping = document && is_selection(document, &rectangle) && rectangle;
    // Cleared even when mapping stays off, so that pictures mapped by an earlier reference are
    // forgotten.
    state.mapped.clear();
    if (!state.mapping) return;
    state.mapped.insert(document);
    const Rect& selection = document->selection_bounds;
    state.reference_x = to_fixed(reference.left);
    state.reference_y = to_fixed(reference.top);
    // A selection 300 wide for a recorded one of 200 gives 1.5. Width and height have scales of
    // their own, so shapes may be stretched.
    state.scale_x = FixRatio(selection.right - selection.left, reference.right - reference.left);
    state.scale_y = FixRatio(selection.bottom - selection.top, reference.bottom - reference.top);
    state.target_x = to_fixed(selection.left);
    state.target_y = to_fixed(selection.top);
}

void xform_fixed_pnt(const playback_state* state, Fixed* point) {
    point[0] = map(point[0], state->reference_x, state->scale_x, state->target_x);
    point[1] = map(point[1], state->reference_y, state->scale_y, state->target_y);
}

void xform_pnt(const playback_state* state, Point* point) {
    Fixed place[] = {to_fixed(point->h), to_fixed(point->v)};
    xform_fixed_pnt(state, place);
    // Places left of or above the picture are moved to its edge; played_place, in contrast, lets
    // them be negative.
    point->h = std::max<int16_t>(0, to_whole(place[0]));
    point->v = std::max<int16_t>(0, to_whole(place[1]));
}

void xform_Rect(const playback_state* state, Rect* rect) {
    // A Point holds v before h, hence top before left. Both corners go through xform_pnt, so a
    // rectangle that reaches beyond the top or left edge is cut there.
    Point first{rect->top, rect->left}, last{rect->bottom, rect->right};
    xform_pnt(state, &first);
    xform_pnt(state, &last);
    *rect = {first.v, first.h, last.v, last.h};
}

// With reference and target 0 only the scale is left, as a distance has no place. At scale 1.5, 10
// becomes 15, and -3 becomes -4.5 and is rounded to -4.
void xform_delta_x(const playback_state* state, int16_t* distance) {
    *distance = to_whole(map(to_fixed(*distance), 0, state->scale_x, 0));
}
void xform_delta_y(const playback_state* state, int16_t* distance) {
    *distance = to_whole(map(to_fixed(*distance), 0, state->scale_y, 0));
}

void xform_double_pnt(const playback_state* state, double* point) {
    // The way leads through 16.16, so the result comes in steps of 1/65536.
    Fixed place[] = {Truncate(point[0] * kFixedOne + 0.5), Truncate(point[1] * kFixedOne + 0.5)};
    xform_fixed_pnt(state, place);
    point[0] = place[0] / double{kFixedOne};
    point[1] = place[1] / double{kFixedOne};
}

void xform_frisket(const playback_state* state, frisket* path) {
    process_frisket(path, [state](CFixedPoint2 point) {
        Fixed place[] = {point.x, point.y};
        xform_fixed_pnt(state, place);
        return CFixedPoint2(place[0], place[1]);
    });
    // Has to follow the moving of the points, or the bounds would be those of the recorded places.
    frisket_bounds(path);
}

void xform_frisket_queue(const playback_state* state, queue* paths) {
    // Paths without kRendered keep their recorded places.
    for (frisket* path : listed<frisket>(*paths))
        if (path->has(frisket::kRendered)) xform_frisket(state, path);
}

Point played_place(Point recorded, const playback_state& state) {
    if (!state.mapping) return recorded;
    Fixed place[] = {to_fixed(recorded.h), to_fixed(recorded.v)};
    xform_fixed_pnt(&state, place);
    return {.v = to_whole(place[1]), .h = to_whole(place[0])};
}

Point played_distance(Point recorded, const playback_state& state) {
    if (!state.mapping) return recorded;
    xform_delta_x(&state, &recorded.h);
    xform_delta_y(&state, &recorded.v);
    return recorded;
}

Fixed played_length(Fixed recorded, const playback_state& state) {
    // A length has no direction, and the horizontal scale stands for both: with scales 2 across
    // and 1 down, 10 becomes 20.
    return state.mapping ? FixedProduct(recorded, state.scale_x) : recorded;
}

// --- Layers by path

namespace {

// Messages of string list 1.
constexpr int16_t kNoGroup = 243;
constexpr int16_t kBadPath = 244;
constexpr int16_t kNoSuchLayer = 245;

bool fail(int16_t message) {
    stop_alert(message);
    return false;
}

// Counted from the top. The lowest item of a group is number 0 as well.
cruiser* numbered_item(cruiser_group& group, int number) {
    const std::vector<cruiser*> items = items_in_script(group.children);
    // The list runs from the lowest item up. Of five, number 1 is at index 4, and numbers 5 and 0
    // are at index 0. Number 6 wraps around to a huge index, which the next line turns into null,
    // as it does for an empty list.
    const auto place = items.size() - (number ? static_cast<size_t>(number) : items.size());
    return place < items.size() ? items[place] : nullptr;
}

void select_item(canvas& document, cruiser& item) {
    // set_float_path has cleared the current layer, so the first item named becomes it, and the
    // later ones are only selected beside it. The state of the mask is taken over before the
    // switch.
    if (!document.current_layer) {
        if (item.kind == CruiserKind::Layer) {
            const auto& pixels = static_cast<layer&>(item);
            document.floater_mask_on = pixels.mask_on;
            document.floater_mask_inverted = pixels.mask_inverted;
        }
        set_floating_picture(&document, &item);
    }
    item.selected = true;
    inval_layer_choice(&document, &item);
}

bool select_by_path(canvas& document, cruiser_group& group, std::string_view path) {
    if (!path.starts_with('/')) return false;
    // Starting with a comma lets the first round in; remove_prefix then takes off the leading
    // slash and, in later rounds, the comma. In "/2,3" items 2 and 3 of this group are selected in
    // turn.
    for (char separator = ','; separator == ',';) {
        path.remove_prefix(1);
        int number = 0;
        const auto [end, error] = std::from_chars(path.data(), path.data() + path.size(), number);
        // No digits, a number too large for an int or a negative one gives false without a
        // message.
        if (error != std::errc() || number < 0) return false;
        path.remove_prefix(static_cast<size_t>(end - path.data()));
        cruiser* item = numbered_item(group, number);
        if (!item) return fail(kNoSuchLayer);
        separator = path.empty() ? '\0' : path.front();
        if (separator == '/') {
            if (item->kind != CruiserKind::Group) return fail(kNoGroup);
            item->open = true;
            // In "/1/2,3" the rest, "/2,3", is counted within group 1, which is opened but not
            // selected. Nothing is left to do here after that.
            return select_by_path(document, static_cast<cruiser_group&>(*item), path);
        }
        // Items are selected as they are read, so when a later part of the path fails, those
        // before it stay chosen.
        select_item(document, *item);
        if (separator && separator != ',') return fail(kBadPath);
    }
    return true;
}

} // namespace

bool set_float_path(const unsigned char* path) {
    canvas* document = canvas::main_buffer;
    if (!document) return false;
    inval_layer_choices();
    // The old choice is dropped first, also when the path turns out to be bad.
    set_floating_picture(document, nullptr);
    for_all_floaters_including_group(document, [](cruiser* item) { item->selected = false; });
    // The first byte is the length of the string, so 0 is the empty path, which succeeds with
    // nothing chosen. The document itself serves as the outermost group.
    const bool found = path[0] == 0 || select_by_path(*document, *document, TextOf(path));
    return found;
}

void make_local_FSRef(FSRef* result, const unsigned char* name) {
    const FSRef folder = ContentsManager::GetInstance()->GetFSRef(ContentDomain::User);
    // On an error the result is zeroed, so that the caller doesn't go on with a half-filled
    // reference.
    if (FSMakeFSRefChild(&folder, name, result) != noErr) *result = {};
}

void pathname_to_cfs(const unsigned char* path, FSSpec* result) {
    const std::string text(TextOf(path));
    // Older scripts have "Volume:folder:file".
    SpecFromPath(text.starts_with('/') ? text : POSIXPathFromHFS(UTF8FromMacRoman(text)), result);
}

bool find_played_file(const unsigned char* path, FSSpec* result) {
    pathname_to_cfs(path, result);
    // Only an empty name counts as not found. A file that doesn't exist yet in a folder that does
    // passes, so callers that read it still have to be ready for its absence.
    return result->name[0] || (say_of_file(kFileGone, std::string(TextOf(path)).c_str()), false);
}
