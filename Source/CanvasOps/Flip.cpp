#include "Source/CanvasOps/Flip.h"

#include "Source/Document/ClipboardCommands.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/MetaUndo.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/Masks/LayerMasks.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/Commands/CommandHandlers.h"
#include "Source/Shell/Commands/LastEffect.h"
#include "Source/Shell/Cursors.h"
#include "Source/Shell/MenuBar.h"
#include "Source/WetMedia/DigitalWet.h"

namespace {

// Which ways a document turns over. Doing the same again brings everything back.
struct Mirror {
    bool sideways = false;
    bool upside_down = false;
};

// Reads, turns over and writes the rows of a plane. `exchange` swaps two values, or as much of them as moves.
template <typename Value, typename Read, typename Write, typename Exchange>
void mirror_rows(int height, int width, Mirror mirror, Read read, Write write, Exchange exchange) {
    std::vector<Value> upper(static_cast<size_t>(width)), lower(upper);
    const auto turn = [&](std::vector<Value>& row) {
        for (size_t i = 0, j = row.size(); mirror.sideways && i + 1 < j; ++i)
            exchange(row[i], row[--j]);
    };
    for (int top = 0, bottom = height - 1; top <= bottom; ++top, --bottom) {
        read(top, upper.data());
        turn(upper);
        if (top < bottom) {
            read(bottom, lower.data());
            turn(lower);
            for (size_t i = 0; mirror.upside_down && i < upper.size(); ++i)
                exchange(upper[i], lower[i]);
            write(bottom, lower.data());
        }
        write(top, upper.data());
    }
}

void mirror_plane(picture_database& plane, int height, int width, Mirror mirror, uint32_t moving = 0xFFFFFFFF) {
    if (!plane.valid()) return;
    mirror_rows<uint32_t>(
        height, width, mirror, [&](int row, uint32_t* out) { plane->pb_get(row, 0, width, out); },
        [&](int row, const uint32_t* in) { plane->pb_put(row, 0, width, in); },
        [moving](uint32_t& a, uint32_t& b) {
            const uint32_t change = (a ^ b) & moving;
            a ^= change;
            b ^= change;
        });
}

void mirror_mask(picture_database& plane, int height, int width, Mirror mirror) {
    if (!plane.valid()) return;
    mirror_rows<uint8_t>(
        height, width, mirror, [&](int row, uint8_t* out) { plane->pb_get_mask_packed(row, 0, width, out, false); },
        [&](int row, const uint8_t* in) { plane->pb_put_mask_packed(row, 0, width, in); },
        [](uint8_t& a, uint8_t& b) { std::swap(a, b); });
}

void mirror_rect(Rect& r, int height, int width, Mirror mirror) {
    if (mirror.sideways)
        r = {r.top, static_cast<int16_t>(width - r.right), r.bottom, static_cast<int16_t>(width - r.left)};
    if (mirror.upside_down)
        r = {static_cast<int16_t>(height - r.bottom), r.left, static_cast<int16_t>(height - r.top), r.right};
}

// The selection of a document lies in the top bytes of its colours and stays.
void mirror_pixels(picture* p, Mirror mirror) {
    mirror_plane(p->color_plane, p->height, p->width, mirror, p->is_document ? 0xFFFFFF : 0xFFFFFFFF);
    mirror_plane(p->depth_plane, p->height, p->width, mirror);
    mirror_plane(p->digital_wet_plane, p->height, p->width, mirror);
    if (p->digital_wet) p->digital_wet->SetWetRect(p);
    for (user_mask* channel : listed<user_mask>(p->user_masks))
        mirror_mask(channel->pixels, p->height, p->width, mirror);
}

void mirror_layer_mask(layer_mask& mask, const canvas& doc, Mirror mirror) {
    const Rect whole = mask.GetFullRect();
    mirror_mask(mask.pixels, RectHeightOf(whole), RectWidthOf(whole), mirror);
    mirror_rect(mask.mask_rect, RectHeightOf(mask.placement), RectWidthOf(mask.placement), mirror);
    mirror_rect(mask.placement, doc.height, doc.width, mirror);
}

void mirror_item(const canvas& doc, cruiser* item, Mirror mirror) {
    mirror_rect(item->bounds, doc.height, doc.width, mirror);
    if (item->layer_mask) mirror_layer_mask(*item->layer_mask, doc, mirror);
    if (item->kind == CruiserKind::Layer) {
        auto* pixels = static_cast<layer*>(item);
        mirror_pixels(pixels, mirror);
        Rect plane = pixels->whole();
        OffsetRect(&plane, pixels->offset_h, pixels->offset_v);
        mirror_rect(plane, doc.height, doc.width, mirror);
        pixels->offset_h = plane.left;
        pixels->offset_v = plane.top;
        pixels->origin_h = static_cast<int16_t>(pixels->bounds.left - plane.left);
        pixels->origin_v = static_cast<int16_t>(pixels->bounds.top - plane.top);
    }
    item->cache_dirty = true;
    if (cruiser_group* container = as_container(item))
        for (cruiser* member : listed<cruiser>(container->children))
            mirror_item(doc, member, mirror);
}

void mirror_document(canvas* doc, Mirror mirror) {
    const WaitCursor wait;
    mirror_pixels(doc, mirror);
    for (cruiser* item : listed<cruiser>(doc->children))
        mirror_item(*doc, item, mirror);
    doc->InvalidateEmbeddedCloneSource();
    doc->dirty = true;
    doc->Invalidate();
}

struct mirrored : undo_item {
    Mirror mirror;
    explicit mirrored(Mirror mirror) : mirror(mirror) {}
    void replay(undo_stack_entry& step, bool) override { mirror_document(step.canvas, mirror); }
};

// A layer in its place; without one the pixels of the document.
void mirror_target(canvas* doc, cruiser* item, Mirror mirror) {
    if (item) {
        const Rect place = item->bounds;
        mirror_item(*doc, item, mirror);
        add_delta_group(item, static_cast<int16_t>(place.left - item->bounds.left),
                        static_cast<int16_t>(place.top - item->bounds.top));
        inval_floating_selection(doc, item);
    } else {
        mirror_pixels(doc, mirror);
        doc->Invalidate();
    }
    doc->dirty = true;
}

struct mirrored_target : undo_item {
    cruiser* item;
    Mirror mirror;
    mirrored_target(cruiser* item, Mirror mirror) : item(item), mirror(mirror) {}
    void replay(undo_stack_entry& step, bool) override { mirror_target(step.canvas, item, mirror); }
};

bool is_plain(const cruiser* item) {
    if (item->kind == CruiserKind::Group) return true;
    return item->kind == CruiserKind::Layer && !static_cast<const layer*>(item)->is_reference();
}

} // namespace

bool make_all_plain(canvas* doc) {
    CruiserIterator walk(&doc->children, true, true);
    while (cruiser* item = walk.next_item())
        if (!is_plain(item) && !commit_to_floater_dialog(item)) return false;
    return true;
}

namespace {

bool turn_over(Mirror mirror, int16_t command) {
    canvas* doc = canvas::main_buffer;
    if (!doc || !make_all_plain(doc) || !init_operations_undo(command)) return false;
    mirror_document(doc, mirror);
    add_undo_item(std::make_unique<mirrored>(mirror));
    done_with_undo();
    menu_update();
    return true;
}

// The selected layers, or what is selected as a layer of its own, or the document's pixels.
void flip_target(Mirror mirror, int16_t command) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    const CMetaUndo one_step(doc, L"Undo", L"Flip");
    if (!is_floating(doc)) float_selection(false);
    std::vector<cruiser*> items;
    for (cruiser* item : listed<cruiser>(doc->children))
        if (item->selected && !(item->flags & kCruiserLocked)) items.push_back(item);
    if (!is_floating(doc)) items = {nullptr};
    const auto turns = [](cruiser* item) { return !item || is_plain(item) || commit_to_floater_dialog(item); };
    if (items.empty() || !std::ranges::all_of(items, turns) || !init_operations_undo(command)) return;
    for (cruiser* item : items) {
        mirror_target(doc, item, mirror);
        add_undo_item(std::make_unique<mirrored_target>(item, mirror));
    }
    done_with_undo();
    menu_update();
    rec_token(command);
}
void flip_horizontal() { flip_target({.sideways = true}, token_flip_horizontal); }
void flip_vertical() { flip_target({.upside_down = true}, token_flip_vertical); }

} // namespace

void do_flip_canvas_horizontal() {
    if (turn_over({.sideways = true}, token_flip_canvas_horizontal)) rec_token(token_flip_canvas_horizontal);
}
void do_flip_canvas_vertical() {
    if (turn_over({.upside_down = true}, token_flip_canvas_vertical)) rec_token(token_flip_canvas_vertical);
}
void rotate_canvas_half_turn() {
    if (!turn_over({true, true}, token_canvas_rotate)) return;
    rec_token(token_flip_canvas_horizontal);
    rec_token(token_flip_canvas_vertical);
}

bool proc_flip_canvas_horizontal(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                 bool alternate) {
    return handle_command(token_flip_canvas_horizontal, mode, channel, header, cursor, alternate,
                          do_flip_canvas_horizontal);
}
bool proc_flip_canvas_vertical(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                               bool alternate) {
    return handle_command(token_flip_canvas_vertical, mode, channel, header, cursor, alternate,
                          do_flip_canvas_vertical);
}

void CMDFlipCanvasHoriz(const CMDParams& params) {
    if (params.mayRun) do_flip_canvas_horizontal();
}
void CMDFlipCanvasVert(const CMDParams& params) {
    if (params.mayRun) do_flip_canvas_vertical();
}
void CMDRotateCanvas180(const CMDParams& params) {
    if (params.mayRun) rotate_canvas_half_turn();
}

bool proc_flip_horizontal(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    return handle_command(token_flip_horizontal, mode, channel, header, cursor, alternate, flip_horizontal);
}
bool proc_flip_vertical(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    return handle_command(token_flip_vertical, mode, channel, header, cursor, alternate, flip_vertical);
}
void CMDFlipHorizontal(const CMDParams&) {
    flip_horizontal();
    set_last_effect(CMDFlipHorizontal);
}
void CMDFlipVertical(const CMDParams&) {
    flip_vertical();
    set_last_effect(CMDFlipVertical);
}
