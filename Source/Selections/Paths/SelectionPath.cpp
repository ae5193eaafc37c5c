/*
 * Walks circular lists of paths, and the lists nested in groups, with one recursive routine behind
 * both public walks. Callers hand in a visitor whose false answer ends the walk, so the same
 * routine counts, clears flags and searches. Every walk also writes the group level into each path
 * it meets, so a walk that starts inside a group has to be given the level of its members.
 */
#include "Source/Selections/Paths/SelectionPath.h"

#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/SelectionState.h"

Fixed feather_radius = 0;

namespace {

// The head of the list is the end mark, so an empty list ends at once. The neighbour and the
// choice to enter are read before the visit, because the path may be gone after it.
frisket* traverse(queue& paths, const path_visitor& visit, int16_t level, bool into_closed) {
    for (queue *at = paths.prev, *before = nullptr; at != &paths; at = before) {
        before = at->prev;
        auto* path = static_cast<frisket*>(at);
        const bool enter = path->group && (path->open || into_closed);
        path->grouplevel = level;
        if (!visit(*path)) return path;
        if (!enter) continue;
        if (frisket* found = traverse(path->holes, visit, static_cast<int16_t>(level + 1), into_closed)) return found;
    }
    return nullptr;
}

void clear_flag(queue& paths, uint16_t flag) {
    fri_list_trav_2(paths, [flag](frisket& path) { return path.set(flag, false), true; });
}

} // namespace

frisket* fri_list_traverse(queue& paths, const path_visitor& visit, int16_t level) {
    return traverse(paths, visit, level, false);
}

frisket* fri_list_trav_2(queue& paths, const path_visitor& visit, int16_t level) {
    return traverse(paths, visit, level, true);
}

// An open group of three plain paths counts as 4, the same group closed as 1.
int16_t number_of_friskets() {
    int16_t count = 0;
    if (canvas* doc = canvas::main_buffer) fri_list_traverse(doc->friskets, [&](frisket&) { return ++count, true; });
    return count;
}

void fri_deselect_all_friskets() {
    if (canvas* doc = canvas::main_buffer) clear_flag(doc->friskets, frisket::kSelected);
}

void fri_derender_all_friskets(picture* p) { clear_flag(p->friskets, frisket::kRendered); }

// Members of a top-level group stand at level 2, hence the number passed. For a path two open
// groups deep, the outer group is the answer.
frisket* fri_outermost_enclosing_group(const frisket* path) {
    if (!canvas::main_buffer) return nullptr;
    for (frisket* top : listed<frisket>(canvas::main_buffer->friskets))
        if (top->is_open_group() && fri_list_traverse(
                                        top->holes, [&](frisket& met) { return &met != path; }, 2))
            return top;
    return nullptr;
}

void reset_feather() {
    feather_radius = 0;
    if (!canvas::main_buffer) return;
    // Groups are passed over even when selected, but members of open groups are looked at.
    const frisket* first = fri_list_traverse(canvas::main_buffer->friskets,
                                             [](frisket& path) { return path.group || !path.has(frisket::kSelected); });
    if (!first) return;
    feather_radius = first->feather_radius;
    update_fixed_dispatcher(UpdateCategory::PathFeather, feather_radius, false);
}

void redo_fri_list(UmbrEditArea& area) {
    canvas* doc = area.GetCanvas();
    if (!has_selected_pixels(*doc)) take_selection_out_of_force(doc);
}
