/*
 * Keeps the clone source and up to four pairs of control points, from which the mapping between
 * source and picture is figured. The clone type sets how many pairs count; points are then placed
 * one by one, or put on the corners of a new source. Changes to them end in a new mapping and a
 * notice to the palettes. The state is global and shared with the brushes, so the counts,
 * coordinates and deltas have to be kept in step. A cross drawn in exclusive or marks the place
 * being cloned in the source's window.
 */
#include "Source/ContentLibraries/CloneSettings.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Drawing/QuickDraw.h"
#include "RIPLib/Source/BrushEngine/CloneMapping.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/ChangedSettings.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/RecordedDocuments.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/WetMedia/Impasto.h"

// May point to a document or to the current pattern of the library; several functions below tell
// the two apart by comparing pointers.
picture* clone_source = nullptr;
// Exact positions, which may have fractions; the whole numbers below are the same points rounded.
double clone_src[4][2], clone_dest[4][2];
int16_t clone_org_h[4], clone_org_v[4], clone_dest_h[4], clone_dest_v[4];
int16_t clone_cnt = 0, clone_max = 0, clone_awaiting = 0;
int16_t clone_delta_h = 0, clone_delta_v = 0, master_clone_delta_h = 0, master_clone_delta_v = 0;
bool clone_following = false, clone_movie = false;
Fixed master_clone_following_amount = 0;
bool clone_marker_onscreen = false;

namespace {

// Where the cross was last drawn, in the source's own coordinates: needed to draw it there again
// and so take it away.
Point marker;

void clear_deltas() { clone_delta_h = clone_delta_v = master_clone_delta_h = master_clone_delta_v = 0; }

// Keeps the exact and the rounded position in step. It doesn't count the point: callers set
// clone_cnt.
void set_source_point(int i, double h, double v) {
    clone_org_h[i] = RoundHalfUp<int16_t>(h);
    clone_org_v[i] = RoundHalfUp<int16_t>(v);
    clone_src[i][0] = h;
    clone_src[i][1] = v;
}

// Every point of the picture clones from the same place of the source.
void put_destination_on_source() {
    // Copies all four points, however many the type needs.
    std::ranges::copy(clone_org_h, clone_dest_h);
    std::ranges::copy(clone_org_v, clone_dest_v);
    for (int i = 0; i < 4; ++i)
        std::ranges::copy(clone_src[i], clone_dest[i]);
}

bool has_flag(uint8_t flag) { return (bdef.clone_flags & flag) != 0; }
constexpr uint8_t kObeysSelection = 1, kCopiesSelection = 2, kTiles = 4;

// Changes one bit and leaves the others: with flags 5, turning off 4 leaves 1. The change is
// recorded and shown even when the bit was so already.
void set_flag(uint8_t flag, int16_t parameter, int16_t category, bool on) {
    bdef.clone_flags = static_cast<uint8_t>(on ? bdef.clone_flags | flag : bdef.clone_flags & ~flag);
    rec_short_parameter_change(parameter, on);
    update_bool_dispatcher(category, on, true);
}

// The window of the source, when it is a document that shows.
UmbrEditArea* source_area() {
    const canvas* doc = as_document(clone_source);
    UmbrEditArea* area = doc ? doc->GetEditArea() : nullptr;
    return area && IsWindowVisible(area->GetWindow()) ? area : nullptr;
}

// Drawing twice at the same marker with an unchanged view restores the pixels. Each arm is cut to
// the view, whose right and bottom edges lie just outside it, hence the - 1: with the view's top
// at 0 and the centre at 5, the upright runs from 0 to 13. An arm shows even when the centre
// itself lies a little outside along its direction. Where the arms cross, the pixel is inverted
// twice and so stays as it was.
void xor_marker(const UmbrEditArea& area) {
    constexpr int kArm = 8;
    Point centre;
    area.picture_point_to_window_point(marker, &centre);
    const Rect& view = area.GetCanvas()->view_rect;
    const PortGuard port(GetWindowPort(area.GetWindow()));
    const PenGuard pen;
    PenNormal();
    PenMode(patXor);
    const int top = std::max<int>(view.top, centre.v - kArm), bottom = std::min(view.bottom - 1, centre.v + kArm);
    if (centre.h >= view.left && centre.h < view.right && top <= bottom) {
        MoveTo(centre.h, top);
        LineTo(centre.h, bottom);
    }
    const int left = std::max<int>(view.left, centre.h - kArm), right = std::min(view.right - 1, centre.h + kArm);
    if (centre.v >= view.top && centre.v < view.bottom && left <= right) {
        MoveTo(left, centre.v);
        LineTo(right, centre.v);
    }
}

} // namespace

// --- The type and its options

static constexpr int16_t kPoints[] = {0, 1, 2, 2, 2, 2, 3, 4, 4}; // that the types need

// A type outside the table becomes 0. The points are put back to the corners when the number
// needed differs: going from type 2 to 3, both with two points, keeps those that are placed, even
// with `force`, though the deltas are cleared.
void set_clone_type(int16_t type, bool quiet, bool force) {
    if (type < 0 || type >= std::ssize(kPoints)) type = 0;
    const bool changed = type != bdef.clone_type;
    if ((changed || force) && clone_max != kPoints[type]) {
        // Set before the corners, which take their count from it.
        clone_max = kPoints[type];
        set_clone_src_cp_to_corners();
        put_destination_on_source();
    }
    bdef.clone_type = static_cast<uint8_t>(type);
    if (changed || force) {
        clear_deltas();
        // The corners were mapped under the old type, so the mapping is figured again now that the
        // new one is stored.
        refigure_clone_mapping();
    }
    update_void_dispatcher(UpdateCategory::ClonePoints, true);
    if (changed || !quiet) rec_short_parameter_change(parameter_clone_type, type);

    update_short_dispatcher(UpdateCategory::CloneType, type, true);
    update_bool_dispatcher(UpdateCategory::CloneObeysSelection, has_flag(kObeysSelection), true);
    update_bool_dispatcher(UpdateCategory::CloneCopiesSelection, has_flag(kCopiesSelection), true);
    update_bool_dispatcher(UpdateCategory::CloneTiling, has_flag(kTiles), true);
    // Tiling needs all four points, so its control is disabled for types with fewer and for
    // brushes that don't clone.
    enable_disable_objects_in_updt_cat(brush_clones() && clone_max == 4, UpdateCategory::CloneTiling, true);
    if (clone_tracing && type > 1) toggle_tracing_paper(true); // what it shows would lie elsewhere
}

void toggle_obey_source_selection(bool on) {
    set_flag(kObeysSelection, parameter_obey_source_selection, UpdateCategory::CloneObeysSelection, on);
}
void toggle_copy_source_selection(bool on) {
    set_flag(kCopiesSelection, parameter_copy_source_selection, UpdateCategory::CloneCopiesSelection, on);
}
void toggle_4_pt_tiling(bool on) { set_flag(kTiles, parameter_4_pt_tiling, UpdateCategory::CloneTiling, on); }

// --- The points

void clone_points_changed() {
    // The mapping comes first, so that what is told of the change finds the new one.
    refigure_clone_mapping();
    update_void_dispatcher(UpdateCategory::ClonePoints, true);
}

// The coordinates keep their old values; the counts alone say that nothing is placed.
void reset_clone_cp() {
    clone_cnt = 0;
    clone_awaiting = clone_max;
    clear_deltas();
}

void set_clone_src_cp_to_corners() {
    if (!clone_source) return reset_clone_cp();
    // Marking the places as awaited makes them follow to the new corners below. Places that were
    // moved stay where they are.
    if (points_lie_in_place()) clone_awaiting = clone_max; // nobody has moved them from the last corners
    // A pattern's corners are those that it has at its own size.
    const auto far = [](int side) {
        // For a pattern 101 wide at half scale this gives 100 * 2 - 1 = 199; for any other source
        // of that width, 100.
        const bool scaled = clone_source == GetCurrentPatternFromLibrary();
        return scaled ? (side - 1.0) * kFixedOne / pattern_scale - 1 : side - 1;
    };
    const double right = far(clone_source->width), bottom = far(clone_source->height);
    // All four corners are filled in, clockwise from the top left, but this count says how many
    // matter: two-point types use the top corners, and three points leave out the bottom left.
    clone_cnt = clone_max;
    set_source_point(0, 0, 0);
    set_source_point(1, right, 0);
    set_source_point(2, right, bottom);
    set_source_point(3, 0, bottom);
    if (clone_awaiting) {
        clone_awaiting = 0;
        put_destination_on_source();
    }
    clone_points_changed();
}

void add_clone_src_cp(Point p) {
    // The points may still be those of another brush: a tool with one of its own leaves them when it takes it.
    if (const int16_t type = std::max<int16_t>(bdef.clone_type, 1);
        type != bdef.clone_type || clone_max != kPoints[type])
        set_clone_type(type, false, true);
    if (bdef.clone_type == 1) clone_awaiting = 1; // also after strokes without a source
    // After the last point the next one is the first again. With two points, a third call replaces
    // point 0; with one, each call does. The source is recorded at the first point of such a
    // round.
    if (clone_cnt >= clone_max) clone_cnt = 0;
    if (clone_cnt == 0) rec_clone_source();
    set_source_point(clone_cnt++, p.h, p.v);
    clone_points_changed();
}

void add_clone_dest_cp(Point p) {
    // Type 0 needs no points, so the counts and deltas are cleared.
    if (bdef.clone_type == 0) {
        clear_deltas();
        clone_cnt = clone_awaiting = 0;
        return;
    }
    if (!clone_awaiting) clone_awaiting = clone_max;
    // Counts up while clone_awaiting counts down: with three points the indexes are 0, 1 and 2,
    // then nothing is awaited, and the next call starts over at 0.
    const int i = clone_max - clone_awaiting--;
    clone_dest_h[i] = p.h;
    clone_dest_v[i] = p.v;
    clone_dest[i][0] = p.h;
    clone_dest[i][1] = p.v;
    clone_points_changed();
}

bool points_lie_in_place() {
    // Compares the rounded positions, and only as many as the type needs; with none needed and
    // none awaited it is true.
    return !clone_awaiting && std::equal(clone_org_h, clone_org_h + clone_max, clone_dest_h) &&
           std::equal(clone_org_v, clone_org_v + clone_max, clone_dest_v);
}

// --- The source

void use_as_clone_source(canvas* document, bool chosen) {
    // The source has to be changed first, since the corners are taken from its size. A null
    // document leaves no points placed.
    change_clone_source(document, chosen);
    set_clone_src_cp_to_corners();
}

void change_clone_source(canvas* document, bool chosen) {
    clone_source = document;
    // A new source doesn't go on with the frames, whatever the last one did.
    clone_movie = false;
    changed_mask |= ChangedSetting::CloneSource;
    impasto_new_clone();
    follow_clone_source();
    chosen ? brush_has_source() : brush_has_source_of_page();
}

bool has_picture_to_clone() { return clone_source && clone_source != GetCurrentPatternFromLibrary(); }

bool source_has_other_size(const canvas& doc) {
    return has_picture_to_clone() && (clone_source->width != doc.width || clone_source->height != doc.height);
}

bool can_use_tracing_paper(canvas* doc) {
    if (!doc) doc = canvas::main_buffer;
    if (!doc) return false;
    // A frame stack settles it before the source is looked at, so it needs none.
    if (doc->frame_stack) return true;
    // Tracing paper shows the source in place, so a type with more than one point, the document
    // itself as source, or a shift between the two rules it out.
    if (bdef.clone_type > 1 || !clone_source || clone_source == doc || master_clone_delta_h || master_clone_delta_v)
        return false;
    if (doc->current_layer && (doc->current_layer->flags & kCruiserCloneReference)) return false;
    const UmbrEditArea* area = doc->GetEditArea();
    // Another size matters just for a document with an edit area whose vuvudAzo is not set.
    if (area && !area->vuvudAzo && source_has_other_size(*doc)) return false;
    return clone_source != GetCurrentPatternFromLibrary();
}

// --- The marker

void init_clone_marker() { clone_marker_onscreen = false; }

void update_clone_marker(int16_t h, int16_t v) {
    const UmbrEditArea* area = source_area();
    if (!area) return;
    // The old cross has to go before `marker` is overwritten, or its place would be lost and it
    // would stay on the screen.
    if (clone_marker_onscreen) xor_marker(*area);
    marker = {.v = v, .h = h};
    xor_marker(*area);
    clone_marker_onscreen = true;
}

void remove_clone_marker() {
    const UmbrEditArea* area = source_area();
    if (area && clone_marker_onscreen) xor_marker(*area);
    // Cleared even when the source's window is gone or hidden, so that no later call tries to
    // erase a cross that isn't there.
    clone_marker_onscreen = false;
}

// The flag stays as it is, so calls have to come in pairs, or follow a redrawing of the window
// that wiped the cross.
void redraw_clone_marker() {
    const UmbrEditArea* area = source_area();
    if (area && clone_marker_onscreen) xor_marker(*area);
}

void clone_screen_update(Point p) {
    if (!(prefs.flags & prefs_record::kUpdateCloneSource)) return;
    // The point is first brought to the document's coordinates, as the mapping leads from there to
    // the source.
    const Point here = to_document(p);
    Point there;
    map_clone_point(&here, &there);
    update_clone_marker(there.h, there.v);
}
