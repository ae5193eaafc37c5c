/*
 * Turns two layer commands into script tokens and back: one moves an item in the tree, the other
 * sets whether it is open and visible. The `proc_` functions work by `mode`: parsing makes a
 * binary token from text, while the other modes first read such a token from the channel, then
 * print it or play it on `canvas::main_buffer`. Tokens hold paths in place of pointers, so a path
 * is made while the item is still where it says, and looked up only on playing.
 */
#include "Source/CanvasOps/Layers/LayerMoveTokens.h"

#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Document/Changes.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Thumbnails.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shapes/PathStrings.h"

namespace {

constexpr int32_t kLongestPath = 100000000;

struct move_sizes {
    int32_t item = 0, to = 0;
};
struct list_state {
    uint8_t open = 0, visible = 0;
};

// An empty path is a good one: it succeeds here without asking the channel for zero bytes.
bool read_item(session_channel* channel, void* data, int32_t size, int16_t type) {
    return size == 0 || session_get_bytes(channel, data, size, type) == kSessionRead;
}

void put_move(session_channel* channel, const std::string& item, const std::string& to) {
    const move_sizes sizes{static_cast<int32_t>(item.size()), static_cast<int32_t>(to.size())};
    // The size counts the body alone, without the header: paths of 5 and 3 bytes give 8 + 5 + 3 =
    // 16.
    put_header(channel, token_floater_move, sizeof sizes + sizes.item + sizes.to);
    put_item(channel, &sizes, sizeof sizes, kItemLongs);
    put_item(channel, item.data(), sizes.item, kItemBytes);
    put_item(channel, to.data(), sizes.to, kItemBytes);
}

bool read_move(session_channel* channel, const token_header& header, std::string& item, std::string& to) {
    move_sizes sizes;
    // The sizes come from the channel. A negative one must be refused before `resize`, which would
    // take it for a huge unsigned number.
    if (!read_item(channel, &sizes, sizeof sizes, kItemLongs) || sizes.item < 0 || sizes.to < 0) return false;
    // Added up in 64 bits, as two large sizes would overflow 32. The header has to account for
    // exactly these bytes and its own size.
    if (int64_t{sizes.item} + sizes.to + int{sizeof sizes} + kTokenHeaderSize != header.length) return false;
    if (std::max(sizes.item, sizes.to) > kLongestPath) return false;
    item.resize(sizes.item);
    to.resize(sizes.to);
    return read_item(channel, item.data(), sizes.item, kItemBytes) &&
           read_item(channel, to.data(), sizes.to, kItemBytes);
}

void put_state(session_channel* channel, list_state state, const std::string& path) {
    put_header(channel, token_floater_list_attributes,
               static_cast<int32_t>(sizeof state + sizeof(int32_t) + path.size()));
    put_item(channel, &state, sizeof state, kItemBytes);
    put_token_body(channel, path);
}

// Null for the document and the head of its list.
cruiser* as_item(queue* place) {
    canvas* doc = canvas::main_buffer;
    return place == doc || place == &doc->children ? nullptr : static_cast<cruiser*>(place);
}

void apply_state(cruiser* item, list_state state) {
    canvas* doc = canvas::main_buffer;
    if (item->kind == CruiserKind::Group) item->open = state.open;
    // The two sides are equal just when the state is wrong: hidden (true) with `visible` 1, or
    // shown (false) with 0. An item already as asked isn't touched.
    if (item->is_hidden() == bool(state.visible)) show_item(doc, item, state.visible);
    recompute_group_rects(doc);
    note_change(Change::layers);
}

} // namespace

void do_floater_move(cruiser* item, cruiser* destination) {
    if (const auto moved = with_members(item); std::ranges::count(moved, destination)) return;
    queue* place = destination ? destination : &canvas::main_buffer->children;
    // Recorded before the move, since both paths name places that the move changes. Playing looks
    // them up in a tree that hasn't changed yet either.
    put_move(nullptr, create_specific_selection_path(item), create_specific_selection_path(place));
    reorder_floater(item, place, token_floater_move);
}

void show_item(canvas* doc, cruiser* item, bool visible) {
    if (item == doc)
        visible ? set_visible_proc(item) : set_invisible_proc(item);
    else
        std::ranges::for_each(with_members(item), visible ? set_visible_proc : set_invisible_proc);
    // Every group in the document is marked, not only those around the item.
    flo_list_traverse_deep(doc, [](auto, cruiser* each, auto, auto) {
        if (each->kind == CruiserKind::Group) each->SetCacheDirty(true);
        return true;
    });
    if (doc->thumbnails) doc->thumbnails->DirtyCombined();
    if (is_layer_mask_visible(doc)) doc->Invalidate();
    doc->dirty = true;
}

void rec_floater_list_attributes(cruiser* item) {
    put_state(nullptr, {item->open, !item->is_hidden()}, create_specific_selection_path(item));
}

bool proc_floater_move(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    std::string item, to;
    if (mode == kParseMode) {
        // Set by `continuation_line`: the destination is parsed from the second line, not from
        // where `cursor` stands.
        char* second = nullptr;
        if (!parse_token_body(cursor, item, "item_size") || !continuation_line(&second, "floater_move2") ||
            !parse_token_body(&second, to, "to_size"))
            return false;
        return put_move(channel, item, to), true;
    }
    if (!read_move(channel, *header, item, to)) return false;
    if (mode == kPrintMode) {
        print_token_body("floater_move", item, "item_size");
        print_token_body("  floater_move2", to, "to_size");
    }
    if (mode != kPlayMode || !canvas::main_buffer) return true;
    queue *moved = interpret_single_selection_path(item), *place = interpret_single_selection_path(to);
    // The document itself can't be moved. As a destination, it or the head of its list becomes
    // null, which means the back. A path that leads nowhere is passed over without failing the
    // script.
    if (moved && place && as_item(moved)) do_floater_move(as_item(moved), as_item(place));
    return true;
}

bool proc_floater_list_attributes(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    list_state state;
    std::string path;
    if (mode == kParseMode) {
        int32_t open = 0, visible = 0;
        if (!kw_long(cursor, "open", &open, 0, 1) || !kw_long(cursor, "visible", &visible, 0, 1) ||
            !parse_token_body(cursor, path, "item_size"))
            return false;
        return put_state(channel, {open != 0, visible != 0}, path), true;
    }
    // `sizeof state` tells how much of the body was read before the path.
    if (!read_item(channel, &state, sizeof state, kItemBytes) || !get_token_body(channel, header, sizeof state, path))
        return false;
    if (mode == kPrintMode)
        print_token_body("floater_list_attributes open " + std::to_string(state.open) + " visible " +
                             std::to_string(state.visible),
                         path, "item_size");
    if (mode != kPlayMode || !canvas::main_buffer) return true;
    if (queue* place = interpret_single_selection_path(path)) {
        // Here, unlike in a move, a path to the document is meant: its own visibility can be set.
        cruiser* item = as_item(place) ? as_item(place) : canvas::main_buffer;
        apply_state(item, state);
        // Recorded from the item, not from the token, so it tells what came of it: `open` has no
        // effect on anything but a group.
        rec_floater_list_attributes(item);
    }
    return true;
}
