/*
 * Turns rectangles, ovals and lasso paths into a document's selection, and takes selections away
 * again, for tools, menus and scripts. New shapes first have their style settled, then go through
 * combine_with_selection, which either draws the path into the mask or adds it to the path list,
 * and are then shown. Deselecting has two forms: one leaves the bytes and paths in the document,
 * the other clears them after storing a backup in doc->reselect. Undo records and backups copy the
 * selection as it stands, so they have to be made before it is changed.
 */
#include "Source/Selections/SelectionCommands.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Outlines/BezierPaths.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/StepCommands.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/Program/Commands/MenuFacts.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/TokenRegistry.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/Paths/PathRendering.h"
#include "Source/Selections/Paths/PathTokens.h"
#include "Source/Selections/Paths/SelectionPath.h"
#include "Source/Selections/Reselect.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Text/TextTool.h"
#include "Source/autopainting/Underpainting.h"

#include <cstddef>

namespace {

// Builds the oval from four curves, starting at the top and going through right, bottom and left.
// A point (x, y) on the unit circle is followed by (-y, x), which is why the handles swap the
// coordinates.
std::unique_ptr<frisket> oval_path(const Rect& r) {
    // About 0.552: in an oval 100 wide whose left edge is 0, the top point lies at 50 and its
    // first handle at about 77.6.
    constexpr double kWing = 36162.0 / kFixedOne; // of the radius, for a quarter of a circle
    const double rx = RectWidthOf(r) / 2.0, ry = RectHeightOf(r) / 2.0;
    const auto at = [&](double x, double y) {
        return CFixedPoint2(Truncate((r.left + rx + x * rx) * kFixedOne), Truncate((r.top + ry + y * ry) * kFixedOne));
    };
    auto path = std::make_unique<frisket>();
    path->flags = frisket::kBezierClosed;
    // Each entry holds its own point and both handles of the curve to the next one. For the top
    // point (0, -1) these are (kWing, -1) and (1, -kWing), the second belonging to the right-hand
    // point.
    for (const auto& [x, y] : {std::pair(0, -1), {1, 0}, {0, 1}, {-1, 0}})
        path->control_points.push_back({frisket_control_point::kHasSegment, at(x, y), at(x - y * kWing, y + x * kWing),
                                        at(x * kWing - y, y * kWing + x)});
    bezier_to_frisket(path.get());
    frisket_bounds(path.get());
    return path;
}

// The screen rectangle is worked out from effect_rect, so a caller with a new effect_rect must set
// it before calling this.
void show_new_selection(canvas* doc) {
    external_set_pencil(kDrawInside);
    doc->_screen_bounding_rect(&doc->effect_rect, &doc->effect_screen_rect);
    update_rt_corner_info(false);
}

// Only a selection that is in force can be added to or taken from.
bool settle_style(canvas* doc, SelectionStyle& style) {
    if (!doc) return false;
    if (is_selection(doc, nullptr)) return true;
    // With nothing selected, add turns into replace and goes on, while subtract fails because
    // there is nothing to take from. The caller's style is changed, so later steps see the settled
    // one.
    return std::exchange(style, SelectionStyle::replace) != SelectionStyle::subtract;
}

// A command of 0 means that no undo step is made here. Otherwise the old state is saved before the
// path is combined, and the step is closed right after.
bool select_path(canvas* doc, std::unique_ptr<frisket> path, SelectionStyle style, int16_t command) {
    if (!settle_style(doc, style)) return false;
    if (command) save_frisket_only_undo(doc, command);
    combine_with_selection(doc, std::move(path), style, true);
    if (command) done_with_undo();
    frisket_draw_select(kDrawInside);
    show_new_selection(doc);
    return true;
}

struct rectangle_selection {
    // Has to stay the first member: the field table uses offsets within Rect as offsets within the
    // whole struct.
    Rect rect;
    SelectionStyle style = SelectionStyle::replace;
};
// The style's range of 0 to 2 matches the three values of SelectionStyle, which is stored as a
// short like the other fields.
constexpr token_field kRectangleFields[] = {
    {"top", kShortField, offsetof(Rect, top), -32767, 32767, {82}},
    {"left", kShortField, offsetof(Rect, left), -32767, 32767, {83}},
    {"bottom", kShortField, offsetof(Rect, bottom), -32767, 32767, {84}},
    {"right", kShortField, offsetof(Rect, right), -32767, 32767, {85}},
    {"style", kShortField, offsetof(rectangle_selection, style), 0, 2, {430, list_row::kRadioButtons, 3}, true},
};

// Undo brings the selection back together with what was in it.
struct selection_dropped : undo_item {
    // Taken when the item is made, so the item must be created before the selection is dropped.
    int16_t drawing_mode = get_pencil_value();
    frisket_backup kept;
    bool goes_again = true;

    explicit selection_dropped(canvas* doc) : kept(doc) {}

    // Undoing restores the selection and decides whether a later redo may drop it again. The pause
    // covers both directions, because the removal would otherwise record a token of its own.
    void replay(undo_stack_entry& step, bool undoing) override {
        const RecordingPause pause;
        if (!undoing) {
            if (goes_again) do_selection_remove(step.canvas);
            return;
        }
        // Not with a step that selects, nor when it was selected anew.
        goes_again = step.kind != kUndoFriskets && !is_selection(step.canvas, nullptr);
        kept.RestoreAndActivate();
        // Comes after the restore, which may have set the pencil to drawing inside.
        external_set_pencil(drawing_mode);
    }
};

} // namespace

// Takes over the path. If the selection is already held as pixels, the path is drawn into them and
// freed on return; otherwise the document's list becomes its owner.
void combine_with_selection(canvas* doc, std::unique_ptr<frisket> path, SelectionStyle style, bool record) {
    tell_if_outside_ends();
    path->set(frisket::kSelected | frisket::kRendered, true);
    if (style == SelectionStyle::subtract) path->set(frisket::kInverted, true);
    if (path->has(frisket::kControlPoints)) bezier_to_frisket(path.get());
    if (record) rec_incremental_frisket_selection(path.get(), static_cast<int16_t>(style), true);
    // The old selection goes before selection_pixels is tested, so the choice below rests on the
    // state after clearing.
    if (style == SelectionStyle::replace) clear_selection(doc);
    // Combining in general leaves no plain rectangle. make_rect_selection sets the flag again
    // afterwards where it holds.
    doc->rect_selection = false;
    if (doc->selection_pixels) {
        Rect touched;
        render_frisket_and_feather(doc, path.get(), &touched);
        dirty_selection(&touched);
        note_selection_change(doc);
    } else {
        append_frisket(doc->friskets, path.release());
        change_friskets(doc);
    }
}

// The rectangle is cut to the page first: one from -10 to 50 becomes 0 to 50, and one wholly
// outside fails before any undo is saved.
bool make_rect_selection(canvas* doc, const Rect& rect, SelectionStyle style, bool with_undo) {
    if (!settle_style(doc, style)) return false;
    Rect r = doc->whole();
    if (!SectRect(&rect, &r, &r)) return false;
    if (with_undo) save_frisket_only_undo(doc, token_rect_selection);
    // Recording is off here because the rectangle gets its own token below, with the clipped edges
    // and the settled style.
    combine_with_selection(doc, std::unique_ptr<frisket>(make_rectangle_frisket(r)), style, false);
    if (with_undo) done_with_undo();
    // Must follow combine_with_selection, which clears the flag. An add with nothing selected has
    // become replace by now, so it counts as a rectangle too.
    doc->rect_selection = style == SelectionStyle::replace;
    if (doc->rect_selection) doc->effect_rect = r;
    rec_rect_selection(r, style);
    show_new_selection(doc);
    return true;
}

// Unlike a rectangle, the oval is not cut to the page here. An empty rectangle is refused before a
// path is built, and the shape is recorded as a path.
bool make_oval_selection(canvas* doc, const Rect& rect, SelectionStyle style, bool with_undo) {
    return !EmptyRect(&rect) && select_path(doc, oval_path(rect), style, with_undo ? kOvalSelectionCommand : 0);
}

bool make_lasso_selection(canvas* doc, std::unique_ptr<frisket> path, SelectionStyle style) {
    return select_path(doc, std::move(path), style, kLassoCommand);
}

// Layers are dropped before the test for typing. While text is being typed, its text is selected
// instead of the page.
void do_selection_all(bool drop_layers) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    if (drop_layers) do_drop_all();
    if (is_typing()) return select_all_text(doc);
    make_rect_selection(doc, doc->whole(), SelectionStyle::replace);
}

void sel_window() {
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    // In a turned view the visible part is not an upright rectangle of the picture, so nothing is
    // selected.
    if (!area || area->GetCanvas()->angle != 0) return;
    Rect visible, r;
    clip_image_area(*area, &visible);
    area->window_rect_to_picture_rect(&visible, &r);
    make_new_rect_selection(area->GetCanvas(), r, true);
    last_marquee_ticks = 0;
}

void edit_rectangular_selection() {
    canvas* doc = canvas::main_buffer;
    // The dialog opens by size each time, since the mode it hands back is not kept.
    bool is_rect = false, size_mode = true;
    if (!is_selection(doc, &is_rect) || !is_rect) return;
    if (Rect r = doc->effect_rect; get_sel_rect(&r, &size_mode)) make_new_rect_selection(doc, r, true);
}

// The bytes and paths remain, so do_selection_reselect can show them again without a backup.
bool do_selection_none(canvas* doc) {
    if (!is_selection(doc, nullptr)) return false;
    take_selection_out_of_force(doc);
    doc->reselect.reset(); // the document itself keeps the last one now
    update_rt_corner_info(false);
    rec_deselect(true);
    return true;
}

// The backup comes before the two calls that take the selection apart, as it copies flags, paths
// and mask from the document. It replaces any earlier backup.
void do_selection_remove(canvas* doc) {
    if (!is_selection(doc, nullptr)) return;
    ApplyUnderpainting();
    doc->reselect = std::make_unique<frisket_backup>(doc);
    take_selection_out_of_force(doc);
    clear_selection(doc);
    note_selection_change(doc);
    update_rt_corner_info(false);
    rec_token(token_remove_selection);
}

void add_undo_selection(canvas* doc) { add_undo_item(std::make_unique<selection_dropped>(doc)); }

void remove_selection_with_undo(canvas* doc) {
    if (!is_selection(doc, nullptr)) return;
    const RecordingPause pause;
    // The record joins the newest step instead of opening one. With undo off or no step yet, the
    // selection still goes, and only the backup in doc->reselect is left to bring it back.
    if (!doc->undo_off && newest_undo_step(doc)) add_undo_selection(doc);
    do_selection_remove(doc);
}

// Hangs a copy on the newest step if that step selected something or changed paths and is not
// itself a deselection. In other cases the selection is put out of force without an undo record.
bool deselect_in_passing(canvas* doc) {
    if (!is_selection(doc, nullptr)) return false;
    undo_stack_entry* last = doc->undo_off ? nullptr : newest_undo_step(doc);
    if (last && last->command != token_deselect && (last->selected || last->kind == kUndoFriskets))
        last->deselected = std::make_shared<selection_dropped>(doc);
    return do_selection_none(doc);
}

// Saving comes first, then the removal, then the step is closed, so that undo holds the selection
// as it was.
void select_nothing(canvas* doc) {
    if (!is_selection(doc, nullptr)) return;
    save_frisket_only_undo(doc, token_deselect);
    do_selection_remove(doc);
    done_with_undo();
    note_if_as_saved(*doc);
}

void set_marquee_state(UmbrEditArea& area, bool shown) {
    canvas* doc = area.GetCanvas();
    // Asking for the present state does nothing, so the menu and the screen are touched only on a
    // real change.
    if (std::exchange(doc->marquee_shown, shown) == shown) return;
    update_menu_category(static_cast<int16_t>(MenuFact::MarqueeShown), shown);
    if (!shown) {
        set_frisket_hotspot_display(area, false);
        return inval_marquee(doc);
    }
    // Edges that are already traced are used again; code that changes the selection has to retrace
    // or empty them.
    if (doc->marquee_edges.empty()) retrace_marquee(doc);
    if (doc->selection_active) show_hotspots_of_path_adjuster(area);
}

// --- In scripts

void rec_rect_selection(const Rect& rect, SelectionStyle style) {
    const rectangle_selection values{rect, style};
    rec_fields(token_rect_selection, kRectangleFields, &values);
}

// One token serves two purposes, told apart by the alternate flag, which proc_deselect reads back.
void rec_deselect(bool selection) { rec_token_and_flags(token_deselect, selection ? kAlternateToken : 0); }

bool proc_rect_selection(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    rectangle_selection read;
    if (!handle_fields(token_rect_selection, kRectangleFields, &read, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    // The mapping comes before make_rect_selection, so the clipping to the page works on the
    // mapped rectangle.
    if (played_state(cursor).mapping) xform_Rect(&played_state(cursor), &read.rect);
    make_rect_selection(canvas::main_buffer, read.rect, read.style);
    return true;
}

bool proc_deselect(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    if (!handle_bare_token(token_deselect, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    // Without a version in the script the flag is not relied on, and both the selection and the
    // floater are let go. With one, the flag picks one of the two.
    const bool both = !played_state(cursor).version_seen, selection = header->flags & kAlternateToken;
    if (both || selection) deselect_in_passing(canvas::main_buffer);
    if (both || !selection) deselect_floater(canvas::main_buffer, true);
    return true;
}

bool proc_marquee_state(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    return handle_bare_token(token_marquee_state, mode, channel, header, cursor, alternate);
}

bool proc_transform_selection(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                              bool alternate) {
    return handle_bare_token(token_transform_selection, mode, channel, header, cursor, alternate);
}

// These do not look at mayRun, unlike the menu command for inverting. Removing goes through
// select_nothing and so makes an undo step.
COMMAND_HANDLER(invert_selection, [] { invert_selection(true); })
COMMAND_HANDLER(remove_selection, [] { select_nothing(canvas::main_buffer); })
COMMAND_HANDLER(reselect, [] { do_selection_reselect(canvas::main_buffer); })

// --- The menu's commands

void CMDSelectAll(const CMDParams& params) { do_selection_all(!params.mayRun); }
// Clears the bytes and paths as an undoable step, whereas CMDSelectNone leaves them in the
// document and saves no undo.
void CMDRemoveSelection(const CMDParams&) { select_nothing(canvas::main_buffer); }
void CMDReselect(const CMDParams&) { do_selection_reselect(canvas::main_buffer); }

void CMDSelectNone(const CMDParams& params) {
    if (params.mayRun) do_selection_none(canvas::main_buffer);
}

void CMDConvertSelectiontoShape(const CMDParams&) {
    if (canvas::main_buffer) convert_friskets_to_shapes();
}
void CMDInvertSelection(const CMDParams& params) {
    if (params.mayRun) invert_selection(true);
}
