#include "Source/Shapes/ShapeSelections.h"

#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Outlines/BezierPaths.h"
#include "Source/Document/Outlines/OutlineStroke.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Shapes/ShapeEdit.h"

namespace {

constexpr uint16_t kShown = frisket::kSelected | frisket::kRendered;

// The rings keep their directions, by which the winding rule leaves the inside of a closed path free.
std::unique_ptr<frisket> outline_frisket(shape* item) {
    std::unique_ptr<frisket> outline;
    for (const stroke_ring& ring : stroke_outline(item)) {
        auto path = std::make_unique<frisket>();
        path->flags = kShown | frisket::kWinding;
        path->points.assign(ring.begin(), ring.end());
        path->points.push_back(ring.front());
        if (outline && pt_in_frisket(outline->points.front(), (frisket_bounds(path.get()), path.get())) &&
            emptyqueue(&outline->holes))
            std::swap(outline, path);
        if (outline)
            append_frisket(outline->holes, path.release());
        else
            outline = std::move(path);
    }
    return outline;
}

std::unique_ptr<frisket> fill_frisket(const shape* item) {
    if (item->n_points == 0) return nullptr;
    auto path = std::make_unique<frisket>();
    path->flags = kShown | frisket::kBezierClosed | frisket::kControlPoints;
    path->set(frisket::kWinding, !item->is_even_odd());
    for (const control_point& cp : item->points())
        path->control_points.push_back({cp.flags, cp.point, cp.out_wing, cp.next_in_wing});
    if (const fixed_pair last = item->points().back().point; item->is_open())
        path->control_points.back() = {kPointCurve, last, last, item->at(0).point};
    for (const shape* child : listed<const shape>(item->children))
        if (std::unique_ptr<frisket> hole = fill_frisket(child)) append_frisket(path->holes, hole.release());
    return path;
}

} // namespace

std::unique_ptr<frisket> shape_to_frisket(shape* item, bool stroke) {
    std::unique_ptr<frisket> path = stroke ? outline_frisket(item) : fill_frisket(item);
    if (!path) return nullptr;
    p32strcpy(path->name, item->name);
    if (!stroke) bezier_to_frisket(path.get());
    if (!stroke && !emptyqueue(&path->holes)) orient_frisket(path.get(), false);
    frisket_bounds(path.get());
    return path;
}

bool shape_to_selection(canvas* doc, shape* item, SelectionStyle style, bool keep_undo, bool record) {
    std::unique_ptr<frisket> path = shape_to_frisket(item, false);
    if (!path) return false;
    inval_shape_with_wings(item);
    if (keep_undo) {
        add_undo_delete(item, nullptr);
    } else {
        remqueue(item);
        dispose_cruiser(item);
    }
    combine_with_selection(doc, std::move(path), style, record);
    return true;
}

void convert_sel_proc() {
    constexpr int16_t kSomeUnconverted = 541;
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    std::vector<shape*> shapes;
    for_each_marked_shape([&](shape* item) { shapes.push_back(item); });
    const bool any_open = std::erase_if(shapes, [](const shape* item) { return item->is_open() || !item->n_points; });
    if (area && !shapes.empty()) {
        canvas* doc = area->GetCanvas();
        const RecordingPause pause;
        begin_item_edit(token_convert_sel);
        save_frisket_undo(doc);
        if (doc->selection_pixels) save_selected_bytes(doc);
        for (auto style = SelectionStyle::replace; shape * item : shapes)
            shape_to_selection(doc, item, std::exchange(style, SelectionStyle::add), true, false);
        deselect_all_floaters(doc);
        set_floating_picture(doc, nullptr);
        set_marquee_state(*area, true);
        frisket_draw_select(kDrawInside);
        layers_changed();
    }
    rec_token(token_convert_sel);
    if (any_open) stop_alert(kSomeUnconverted);
}

COMMAND_HANDLER(convert_sel, convert_sel_proc)
