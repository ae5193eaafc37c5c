/*
 * Answers questions about a document's selection from its flags, its pixels and its tree of paths,
 * and changes nothing in the document.
 */
#include "Source/Document/Selection.h"

#include "Source/Document/Outlines/Frisket.h"
#include "Source/Document/Picture.h"

namespace {

// Goes down into a group through its holes and never tests the group's own flags, so a flagged
// group without a flagged path in it gives false.
bool any_has_flag(const queue& paths, uint16_t flag) {
    for (const frisket* path : listed<const frisket>(paths)) {
        if (path->group ? any_has_flag(path->holes, flag) : (path->flags & flag) != 0) return true;
    }
    return false;
}

bool is_document(const canvas* doc) { return doc && doc->kind == CruiserKind::Layer && doc->is_document; }

} // namespace

bool is_floating(canvas* doc) { return is_document(doc) && doc->current_layer; }
bool are_selected_friskets(const picture* p) { return any_has_flag(p->friskets, frisket::kSelected); }
bool are_rendered_friskets(const picture* p) { return any_has_flag(p->friskets, frisket::kRendered); }

bool is_selection(canvas* doc, bool* is_rect) {
    if (is_rect) *is_rect = false;
    if (!is_document(doc) || !doc->selection_active) return false;
    if (doc->rect_selection) {
        if (is_rect) *is_rect = true;
        return true;
    }
    // An active selection that is no rectangle still needs pixels or a rendered path to count.
    return doc->selection_pixels || are_rendered_friskets(doc);
}

int16_t get_pencil_value() {
    const canvas* doc = canvas::main_buffer;
    return !doc || !doc->selection_masks ? kDrawAnywhere : doc->selection_inverted ? kDrawInside : kDrawOutside;
}
