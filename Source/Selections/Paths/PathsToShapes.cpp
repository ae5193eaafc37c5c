// Making vector shapes of selection paths.
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Cruiser.h"
#include "Source/Document/Outlines/BezierPaths.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Outlines/ShapeGeometry.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/Masks/MaskCommands.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/Paths/PathTracing.h"
#include "Source/Selections/Paths/SelectionPath.h"
#include "Source/Shapes/ShapeEdit.h"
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

using stop_question = std::function<bool()>; // asked before each path
bool never_stopped() { return false; }

void add_with_holes(const frisket& path, canvas* doc, std::vector<shape*>& shapes, const stop_question& stopped) {
    if (stopped()) return;
    shape* outline = shape_of(path, doc);
    if (!outline) return;
    shapes.push_back(outline);
    for (const frisket* hole : listed<const frisket>(path.holes)) {
        if (stopped()) return;
        if (shape* inner = shape_of(*hole, doc)) insqueue(outline->children.prev, inner);
        for (const frisket* island : listed<const frisket>(hole->holes))
            add_with_holes(*island, doc, shapes, stopped);
    }
    orient_shape(outline, 0);
    shape_bounds(outline);
}

size_t count_with_holes(const queue& paths) {
    size_t count = 0;
    for (const frisket* path : listed<const frisket>(paths))
        count += 1 + count_with_holes(path->holes);
    return count;
}

// Of the outlines in a group; none when the user stops it.
std::vector<shape*> traced_shapes(frisket& group, canvas* doc) {
    constexpr int16_t kConverting = 942;
    constexpr size_t kPathsPerReport = 256;
    const ProgressScope progress(kConverting);
    const size_t all = count_with_holes(group.holes);
    size_t done = 0;
    bool stops = false;
    std::vector<shape*> shapes;
    const auto stopped = [&] {
        if (++done % kPathsPerReport == 0) stops = stops || wk_fraction(1.0 * done / all, true);
        return stops;
    };
    trav_q(
        &group.holes, [&](frisket* path) { add_with_holes(*path, doc, shapes, stopped); }, true, false);
    if (stops) std::ranges::for_each(std::exchange(shapes, {}), dispose_cruiser);
    return shapes;
}

bool stand_apart(std::vector<frisket*> paths) {
    std::ranges::sort(paths, {}, [](const frisket* path) { return path->bounds[1]; });
    for (auto path = paths.begin(); path != paths.end(); ++path)
        for (auto next = path + 1; next != paths.end() && (*next)->bounds[1] <= (*path)->bounds[3]; ++next)
            if (!bounds_outside_bounds((*next)->bounds, (*path)->bounds)) return false;
    return true;
}

// The selected paths as they are, if each stands alone and adds; else the selection's outline.
std::vector<shape*> shapes_of_selection(canvas* doc) {
    std::vector<frisket*> paths;
    trav_ss([&](frisket* path) { paths.push_back(path); }, false);
    const auto takes_out = [](const frisket* path) { return path->has(frisket::kInverted); };
    if (paths.empty() || std::ranges::any_of(paths, takes_out) || !stand_apart(paths)) {
        const std::unique_ptr<frisket> traced{generate_frisket_from_mask(doc, doc->selection_bounds)};
        return traced ? traced_shapes(*traced, doc) : std::vector<shape*>();
    }
    std::vector<shape*> shapes;
    for (const frisket* path : paths)
        add_with_holes(*path, doc, shapes, never_stopped);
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
        add_with_holes(*path, doc, shapes, never_stopped);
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
            insqueue(doc->children.prev, made);
            add_undo_insert(made, doc);
            made->selected = made != shapes.back();
        }
        select_floater(doc, shapes.back(), {.extend = true});
        inval_layer_choices();
        set_tool(ToolNumber::LayerAdjuster);
        finish_mask_command(doc);
    }
    rec_token(token_convert_to_shape);
}

COMMAND_HANDLER(convert_to_shape, convert_friskets_to_shapes)
