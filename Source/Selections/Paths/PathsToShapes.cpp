// Making vector shapes of selection paths.
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Cruiser.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/Masks/MaskCommands.h"
#include "Source/Selections/PathPrimitives.h"
#include "Source/Selections/Paths/BezierPaths.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/Paths/PathTracing.h"
#include "Source/Selections/Paths/SelectionPath.h"
#include "Source/Shapes/Shape.h"
#include "Source/Shapes/ShapeEdit.h"
#include "Source/Shapes/ShapeGeometry.h"
#include "Source/Shapes/ShapePanel.h"

namespace {

// Of the path's own outline, linked nowhere; or null. The path stays as it is.
shape* shape_of(const frisket& path, canvas* doc) {
    constexpr int16_t kPathKind = 100;
    frisket fitted(path);
    free_frisket_queue(&fitted.holes);
    if (fitted.control_points.empty()) frisket_to_bezier(&fitted);
    std::vector<control_point> points;
    for (const auto& [fl, anchor, c1, c2] : fitted.control_points)
        points.push_back({fl, anchor, c1, c2});
    shape* made = points.empty() ? nullptr : make_shape(doc, nullptr, kPathKind, 1, -1);
    if (made && !made->set_points(points)) return dispose_cruiser(made), nullptr;
    if (made) shape_bounds(made);
    return made;
}

void add_with_holes(const frisket& path, canvas* doc, std::vector<shape*>& shapes) {
    shape* outline = shape_of(path, doc);
    if (!outline) return;
    shapes.push_back(outline);
    for (const frisket* hole : listed<const frisket>(path.holes)) {
        if (shape* inner = shape_of(*hole, doc)) insqueue(outline->children.prev, inner);
        for (const frisket* island : listed<const frisket>(hole->holes))
            add_with_holes(*island, doc, shapes);
    }
    orient_shape(outline, 0);
    shape_bounds(outline);
}

// The selected paths as they are, if each stands alone and adds; else the selection's outline.
std::vector<shape*> shapes_of_selection(canvas* doc) {
    std::vector<frisket*> paths;
    bool alone = true;
    const auto add = [&](frisket* path) {
        for (const frisket* other : paths)
            alone = alone && bounds_outside_bounds(path->bounds, other->bounds);
        alone = alone && !path->has(frisket::kInverted);
        paths.push_back(path);
    };
    trav_ss(add, false);
    std::vector<shape*> shapes;
    const auto convert = [&](frisket* path) { add_with_holes(*path, doc, shapes); };
    if (alone && !paths.empty())
        std::ranges::for_each(paths, convert);
    else if (const std::unique_ptr<frisket> traced{generate_frisket_from_mask(doc, doc->selection_bounds)})
        trav_q(&traced->holes, convert, true, false);
    return shapes;
}

} // namespace

PathsAnswer ask_to_convert_paths_to_shapes() {
    constexpr int16_t kQuestion = 158;
    const int16_t button = note_alrt(kQuestion);
    return button == 1 ? PathsAnswer::convert : button == 3 ? PathsAnswer::drop : PathsAnswer::cancel;
}

void convert_frisket_q_to_shapes(queue* paths, canvas* doc) {
    for (queue* at = paths->prev; at != paths;) {
        auto* path = static_cast<frisket*>(std::exchange(at, at->prev));
        if (path->group) {
            if (!path->open) convert_frisket_q_to_shapes(&path->holes, doc);
            continue;
        }
        std::vector<shape*> shapes;
        add_with_holes(*path, doc, shapes);
        for (shape* made : shapes) {
            made->selected = false;
            made->flags &= ~(kCruiserFilled | kCruiserStroked); // the picture shows as it did: paths aren't paint
            insqueue(doc->children.prev, made);
        }
        remqueue(path);
        freefrisket(path);
    }
}

void convert_friskets_to_shapes() {
    canvas* doc = canvas::main_buffer;
    begin_shapes_with_current_colour();
    const std::vector<shape*> shapes = doc ? shapes_of_selection(doc) : std::vector<shape*>();
    if (shapes.empty()) return;
    {
        const RecordingPause pause;
        init_operations_undo(token_convert_to_shape);
        deselect_pixels_in_edit(doc);
        deselect_floater(doc, false);
        for (shape* made : shapes) {
            made->selected = false;
            insqueue(doc->children.prev, made);
            add_undo_insert(made, doc);
            select_floater(doc, made, {.extend = true});
        }
        set_tool(ToolNumber::LayerAdjuster);
        finish_mask_command(doc);
    }
    rec_token(token_convert_to_shape);
}

COMMAND_HANDLER(convert_to_shape, convert_friskets_to_shapes)
