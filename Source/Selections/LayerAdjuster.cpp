// The layer adjuster's press: it floats, picks, copies and moves layers, also into other documents.
#include "Source/Selections/SelectionTools.h"

#include "Platform/Events/ClickMemory.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Windows/Windows.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/TransformHandles.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Display/CanvasDisplay.h"
#include "Source/Document/LayerPixels.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/Document/SavedStateGuard.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/DragAndDrop.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/DocumentView/Tracking.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/Shapes/Shape.h"
#include "Source/Shell/Preferences.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextPanel.h"
#include "Source/Text/TextTokens.h"
#include "Source/Text/TextUndo.h"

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
        const int16_t dh = std::exchange(drag_delta_x, 0), dv = std::exchange(drag_delta_y, 0);
        inval_picture_rect(e.canvas, &shown);
        inval_picture_rect(e.canvas, &start);
        if (other.Finish(copies || in_step)) return;
        if (over_portfolio)
            drop_on_portfolio(e.canvas, copies, in_step);
        else if (dh || dv)
            move_selected_floaters(e.canvas, dh, dv, !in_step);
    }

    bool IsClick() const { return !moves; }
    // Too far for a click, but not far enough to move anything.
    bool IsShort() const {
        constexpr int kSteady = 2;
        return !moves && (std::abs(last.h - e.localPoint.h) > kSteady || std::abs(last.v - e.localPoint.v) > kSteady);
    }

private:
    void Show(int16_t dh, int16_t dv) {
        if (dh == drag_delta_x && dv == drag_delta_y) return;
        Rect moved = start, changed;
        OffsetRect(&moved, drag_delta_x = dh, drag_delta_y = dv);
        update_floater_rect_info(moved, true);
        UnionRect(&shown, &moved, &changed);
        const int margin = 4 * screen_pixel_picture_width(*e.area);
        InsetRect(&changed, -margin, -margin);
        draw_picture(*e.area, &changed, nullptr);
        shown = moved;
    }

    const DocEvent& e;
    const Rect start = RectOfSelected(), snapping = snapping_part(start);
    Rect shown = start;
    Point last = e.localPoint;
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

} // namespace

int16_t ptr_down(const DocEvent& e, bool copy, bool via, bool force_float) {
    canvas* doc = e.canvas;
    if (int16_t active = 0; !via && floater_handles_proc(e, &active)) return active;
    if (!via) CCursor::set_cursor(copy ? kCopyLayerCursor : kMoveLayerCursor);
    if (!via && is_double_click(e)) {
        if (doc->current_layer && doc->current_layer->kind == CruiserKind::Shape)
            set_tool(ToolNumber::WholeShapeSelection);
        return 0;
    }
    const cruiser* chosen = doc->current_layer;
    const bool moves_whole = is_reference_layer(chosen) && chosen->selected; // no part of it can be taken
    const bool floats = force_float || (!moves_whole && in_a_selection(doc, e.docPoint, nullptr));
    if (floats && !via) make_image_layer_current(doc);
    const int16_t left_behind = floats && !via ? hint_of_what_stays(*doc) : 0;
    if (floats && !float_current_selection(doc, copy)) return 0;

    const bool extend = e.modifiers & shiftKey && !floats;
    bool on_shadow = false;
    cruiser* target = via || floats ? doc->current_layer : floater_hit_test(e, &on_shadow);
    if (!target) {
        if (const SavedStateGuard guard(doc); !extend) activate_canvas(doc);
        if (!via) floaters_rt_select_down(e);
        return 0;
    }
    if (is_locked(target)) return show_hint(LayerHint::Locked), 0;
    const bool click_lets_go = extend && target->selected; // a drag moves it
    if (const SavedStateGuard guard(doc); !click_lets_go && (extend || target != doc->current_layer))
        select_floater(doc, target, {.show_tool_state = true, .extend = extend, .record = true});
    for_all_selected_floaters(select_all_control_points_in);
    if (selected_floaters().empty()) return has_layers_to_move(), 0;

    const bool duplicates = copy && !floats && !imprint_on_layer(doc);
    if (duplicates) remove_marquee();
    if (duplicates && !duplicate_selected_floaters(doc)) return 0;
    if (via) return 0;
    const bool click_picks = prefs.auto_select_layer && !extend && !copy && !floats;
    const auto click = [&] {
        if (click_lets_go) let_go(doc, target);
        if (click_picks) choose_alone(doc, target);
    };
    if (!duplicates && std::ranges::any_of(selected_floaters(), is_held)) {
        bool moves = !click_lets_go && !click_picks;
        if (!moves && !track_in_area(*e.area, [&](Point local) { moves = moves || is_drag(e, local); })) return 0;
        return moves ? show_hint(LayerHint::Locked) : click(), 0;
    }
    CCursor::set_cursor(kMoveLayerCursor);
    if (on_shadow && !duplicates && !click_lets_go) return drag_text_shadow(e, static_cast<text_cruiser*>(target)), 0;

    LayerDrag drag(e);
    if (track_in_area(*e.area, [&](Point local) { drag.Follow(local); })) {
        constexpr int16_t kTooShort = 370;
        drag.Finish(copy, duplicates || floats);
        if (drag.IsShort() && !click_lets_go && !click_picks && (floats || target == chosen)) show_hint_once(kTooShort);
        if (drag.IsClick()) click();
        if (left_behind) show_hint(left_behind);
        tell_if_hidden(doc->current_layer);
        if (!floats && !drag.IsClick() && is_plain_layer(doc->current_layer))
            tell_of_ridges_below(*doc, static_cast<layer&>(*doc->current_layer), doc->current_layer->bounds);
    }
    drag_delta_x = drag_delta_y = 0;
    return 0;
}

int16_t new_layer_via(const DocEvent& e, bool copy) {
    if (in_a_selection(e.canvas, e.docPoint, nullptr)) set_frisket_hotspot_display(*e.area, false);
    return ptr_down(e, copy, true, true);
}
