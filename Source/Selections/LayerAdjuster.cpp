// The layer adjuster's press: it floats, picks, copies and moves layers, also into other documents.
#include "Source/Selections/SelectionTools.h"

#include "Platform/Events/ClickMemory.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Windows/Windows.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/SavedStateGuard.h"
#include "Source/Core/Rectangles.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Display/BandPainter.h"
#include "Source/Document/Display/Reduction.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/Display/CanvasDisplay.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/DragAndDrop.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/DocumentView/Tracking.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Preferences.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextPanel.h"
#include "Source/Text/TextTokens.h"
#include "Source/Text/TextUndo.h"

#include <cmath>

using Tessary::Umbrane::CCursor;

namespace {

bool is_double_click(const DocEvent& e) {
    constexpr int kNear = 4;
    static ClickMemory last(kNear);
    return last.Add(e.localPoint, e.when, GetDblTime());
}

void drag_text_shadow(const DocEvent& e, text_cruiser* text) {
    constexpr int16_t kShadowAlone = 319;
    remember_text_parameters(text);
    bool moves = false;
    Fixed last[2];
    e.area->window_point_to_picture_fixed(e.localPoint, last);
    track_in_area(*e.area, [&](Point local) {
        Fixed now[2];
        e.area->window_point_to_picture_fixed(local, now);
        const Rect before = text->bounds;
        move_text_shadow(text, now[0] - std::exchange(last[0], now[0]), now[1] - std::exchange(last[1], now[1]));
        text->text->RedrawChange(before, true);
        moves = moves || is_drag(e, local);
    });
    update_text_state(text);
    rec_text_parameter_change(text);
    if (moves) show_hint_once(kShadowAlone);
}

Rect RectOfSelected() {
    Rect all{};
    for (cruiser* item : selected_floaters()) {
        Rect covered;
        compute_item_rect(item, &covered);
        UnionRect(&all, &covered, &all);
    }
    return all;
}

// A text snaps as it did where it was begun: with the line that it stands on, and with its start, middle or end.
Rect snapping_part(const Rect& all) {
    const std::vector<cruiser*> chosen = selected_floaters();
    if (chosen.size() != 1 || chosen.front()->kind != CruiserKind::Text) return all;
    const text_parameters& text = static_cast<const text_cruiser*>(chosen.front())->text->Parameters();
    if (text.curve_mode != kNoCurve) return all;
    const auto across = static_cast<int16_t>(text.centre.x), down = static_cast<int16_t>(text.centre.y);
    return {down, across, down, across};
}

// Shows the selected layers moved as far as the pointer, or their outline in another document's window.
class LayerDrag {
public:
    explicit LayerDrag(const DocEvent& e) : e(e) {}

    void Follow(Point local) {
        last = local;
        moves = moves || is_drag(e, local);
        const Point global = global_point(e.window, local);
        if (other.Follow(global)) return;
        over_portfolio = is_over_portfolio(global);
        if (over_portfolio) return Show(0, 0);
        if (!moves) return;

        const Point now =
            snap_rect_to_guides(*e.area, &local, snapping, static_cast<int16_t>(e.docPoint.h - snapping.left),
                                static_cast<int16_t>(e.docPoint.v - snapping.top));
        // The place that the pointer holds stays on the page, or comes no farther from it than it was.
        const auto way = [pixel = screen_pixel_picture_width(*e.area)](int at, int from, int size) {
            return static_cast<int16_t>(std::clamp(at, std::min(from, 0), std::max(from, size - pixel)) - from);
        };
        const int16_t dh = way(now.h, e.docPoint.h, e.canvas->width), dv = way(now.v, e.docPoint.v, e.canvas->height);
        const bool straight = e.modifiers & shiftKey, level = std::abs(dh) > std::abs(dv);
        Show(straight && !level ? 0 : dh, straight && level ? 0 : dv);
    }

    // copies: the press has made some, of layers or of what was selected. in_step: its step of undo takes the move,
    // too.
    void Finish(bool copies, bool in_step) {
        drag_delta_x = drag_delta_y = 0;
        inval_picture_rect(e.canvas, &shown);
        inval_picture_rect(e.canvas, &start);
        if (other.Finish(copies || in_step)) return;
        if (over_portfolio)
            drop_on_portfolio(e.canvas, copies, in_step);
        else if (moved.h || moved.v)
            move_selected_floaters(e.canvas, moved.h, moved.v, !in_step);
    }

    bool IsClick() const { return !moves; }
    // Too far for a click, but not far enough to move anything.
    bool IsShort() const {
        constexpr int kSteady = 2;
        return !moves && (std::abs(last.h - e.localPoint.h) > kSteady || std::abs(last.v - e.localPoint.v) > kSteady);
    }

private:
    void Show(int16_t dh, int16_t dv) {
        if (dh == moved.h && dv == moved.v) return;
        moved = {.v = dv, .h = dh};
        update_floater_rect_info(offset_rect(start, dh, dv), true);
        drag_delta_x = InWholeBlocks(dh), drag_delta_y = InWholeBlocks(dv);
        const Rect now = offset_rect(start, drag_delta_x, drag_delta_y);
        Rect changed;
        UnionRect(&shown, &now, &changed);
        const int margin = 4 * screen_pixel_picture_width(*e.area);
        InsetRect(&changed, -margin, -margin);
        draw_picture(*e.area, &changed, nullptr);
        shown = now;
    }

    // A view that is zoomed out keeps the means of a layer's pixels for as long as it begins at the same place in their
    // blocks. So it is shown up to half a block beside its place, which is less than a pixel of the screen.
    int16_t InWholeBlocks(int length) const {
        const int span = reduction_at(e.canvas->zoom).span();
        return static_cast<int16_t>(std::lround(1.0 * length / span) * span);
    }

    const DocEvent& e;
    const Rect start = RectOfSelected(), snapping = snapping_part(start);
    Rect shown = start;
    Point last = e.localPoint, moved = {};
    bool moves = false, over_portfolio = false;
    DragToOtherPicture other{e.canvas, start};
};

// One of several chosen layers takes the others along, but a click chooses it alone.
void choose_alone(canvas* doc, cruiser* item) {
    if (selected_floaters().size() < 2) return;
    const SavedStateGuard guard(doc);
    deselect_all_floaters(doc);
    deselect_all_control_points_in(doc);
    select_floater(doc, item, {.show_tool_state = true, .record = true});
    select_all_control_points_in(item);
}

// A piece is taken from the current layer, or from the canvas where that is none of pixels. So of several chosen layers
// an image layer gives it, whichever was clicked last.
void make_image_layer_current(canvas* doc) {
    const std::vector<cruiser*> chosen = selected_floaters();
    const auto image = std::ranges::find_if(chosen, is_plain_layer);
    if (is_plain_layer(doc->current_layer) || image == chosen.end()) return;
    const SavedStateGuard guard(doc);
    select_floater(doc, *image, {.record = true});
}

void let_go(canvas* doc, cruiser* chosen) {
    const SavedStateGuard guard(doc);
    select_floater(doc, chosen, {.show_tool_state = true, .extend = true, .record = true});
    deselect_all_control_points_in(chosen);
}

// When a part of the page is dragged out while other layers are chosen.
int16_t hint_of_what_stays(const canvas& doc) {
    constexpr int16_t kCameFromCanvas = 277;
    const size_t chosen = selected_floaters().size();
    if (chosen > 0 && !is_plain_layer(doc.current_layer)) return kCameFromCanvas;
    return chosen > 1 ? int16_t{LayerHint::SeveralAsOne} : 0;
}

// What a press has taken hold of, and what it means when it ends where it began.
struct held_layer {
    cruiser* item = nullptr;
    bool was_current = false;
    bool is_part = false; // what was selected, which has become a layer for the drag
    int16_t hint = 0;     // of what it has left behind
    bool click_lets_go = false, click_picks = false;

    bool click_counts() const { return click_lets_go || click_picks; }
    void click(canvas* doc) const {
        if (click_lets_go) let_go(doc, item);
        if (click_picks) choose_alone(doc, item);
    }
};

// It stays where it is, but may be picked.
void press_locked(const DocEvent& e, const held_layer& held) {
    bool moves = !held.click_counts();
    if (!moves && !track_in_area(*e.area, [&](Point local) { moves = moves || is_drag(e, local); })) return;
    moves ? show_hint(LayerHint::Locked) : held.click(e.canvas);
}

void drag_layers(const DocEvent& e, const held_layer& held, bool copies, bool in_step) {
    constexpr int16_t kTooShort = 370;
    canvas* doc = e.canvas;
    LayerDrag drag(e);
    if (track_in_area(*e.area, [&](Point local) { drag.Follow(local); })) {
        drag.Finish(copies, in_step);
        if (drag.IsShort() && !held.click_counts() && (held.is_part || held.was_current)) show_hint_once(kTooShort);
        if (drag.IsClick()) held.click(doc);
        if (held.hint) show_hint(held.hint);
        tell_if_hidden(doc->current_layer);
        if (!held.is_part && !drag.IsClick() && is_plain_layer(doc->current_layer))
            tell_of_ridges_below(*doc, static_cast<layer&>(*doc->current_layer), doc->current_layer->bounds);
    }
    drag_delta_x = drag_delta_y = 0;
}

} // namespace

void ptr_down(const DocEvent& e, bool copy) {
    canvas* doc = e.canvas;
    const cruiser* current = doc->current_layer;
    CCursor::set_cursor(copy ? kCopyLayerCursor : kMoveLayerCursor);
    if (is_double_click(e) && !becomes_drag(e)) {
        if (current && current->kind == CruiserKind::Shape) set_tool(ToolNumber::WholeShapeSelection);
        return;
    }
    held_layer held;
    const bool moves_whole = is_reference_layer(current) && current->selected; // no part of it can be taken
    held.is_part = !moves_whole && in_a_selection(doc, e.docPoint);
    if (held.is_part) {
        make_image_layer_current(doc);
        held.hint = hint_of_what_stays(*doc);
        if (!float_current_selection(doc, copy)) return;
    }

    const bool extend = e.modifiers & shiftKey && !held.is_part;
    bool on_shadow = false;
    cruiser* item = held.item = held.is_part ? doc->current_layer : floater_hit_test(e, &on_shadow);
    if (!item) {
        if (const SavedStateGuard guard(doc); !extend) activate_canvas(doc);
        return floaters_rt_select_down(e);
    }
    if (is_locked(item)) return show_hint(LayerHint::Locked);
    held.was_current = item == current;
    held.click_lets_go = extend && item->selected; // a drag moves it
    held.click_picks = prefs.auto_select_layer && !extend && !copy && !held.is_part;
    if (const SavedStateGuard guard(doc); !held.click_lets_go && (extend || item != doc->current_layer))
        select_floater(doc, item, {.show_tool_state = true, .extend = extend, .record = true});
    for_all_selected_floaters(select_all_control_points_in);
    if (!has_layers_to_move()) return;

    const bool duplicates = copy && !held.is_part && !imprint_on_layer(doc);
    if (duplicates) remove_marquee();
    if (duplicates && !duplicate_selected_floaters(doc)) return;
    if (!duplicates && std::ranges::any_of(selected_floaters(), is_held)) return press_locked(e, held);
    CCursor::set_cursor(kMoveLayerCursor);
    if (on_shadow && !duplicates && !held.click_lets_go) return drag_text_shadow(e, static_cast<text_cruiser*>(item));
    drag_layers(e, held, copy, duplicates || held.is_part);
}

void new_layer_via(const DocEvent& e, bool copy) {
    if (in_a_selection(e.canvas, e.docPoint)) set_frisket_hotspot_display(*e.area, false);
    float_current_selection(e.canvas, copy);
}
