#include "Source/FileIO/Frames/FrameLayers.h"

#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Document/Changes.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/FileIO/Frames/FrameWindow.h"
#include "Source/Selections/FloatAndDrop.h"

#include <algorithm>
#include <utility>

namespace {

std::vector<cruiser*> all_layers(canvas& doc) {
    std::vector<cruiser*> layers;
    flo_list_traverse_deep(&doc, [&](auto, cruiser* item, auto, auto) {
        layers.push_back(item);
        return true;
    });
    return layers;
}

std::vector<uint32_t> pixels_of(const canvas& doc) {
    const auto width = static_cast<size_t>(doc.width);
    std::vector<uint32_t> pixels(width * static_cast<size_t>(doc.height));
    for (int y = 0; y < doc.height; ++y)
        doc.color_plane->pb_get(y, 0, doc.width, &pixels[static_cast<size_t>(y) * width]);
    return pixels;
}

// With wet paint, and the light on thick paint.
std::vector<uint32_t> look_of(canvas& doc) {
    std::vector<uint32_t> pixels(static_cast<size_t>(doc.width) * static_cast<size_t>(doc.height));
    composite_start();
    for (int16_t y = 0; y < doc.height; ++y)
        pb_get_layer_rendered(&doc, &doc, y, 0, doc.width,
                              &pixels[static_cast<size_t>(y) * static_cast<size_t>(doc.width)]);
    return pixels;
}

void put_pixels(const std::vector<uint32_t>& pixels, canvas& doc) {
    for (int y = 0; y < doc.height; ++y)
        doc.color_plane->pb_put(y, 0, doc.width, &pixels[static_cast<size_t>(y) * static_cast<size_t>(doc.width)]);
}

// Whether the steps since the frame was turned to, without those undone, are all of the canvas or the selection.
bool layers_are_as_before(const canvas& doc) {
    for (const undo_stack_entry* step : listed<const undo_stack_entry>(doc.undo_queue)) {
        const bool of_canvas = step->kind == kUndoPixels && step->target == step->canvas && !step->mask;
        if (!of_canvas && step->kind != kUndoFriskets) return false;
    }
    return true;
}

} // namespace

bool has_painted_layers(canvas& doc) {
    return std::ranges::any_of(all_layers(doc), [](cruiser* item) {
        return item->kind != CruiserKind::Group &&
               !(item->kind == CruiserKind::Layer && is_blank(*static_cast<layer*>(item)));
    });
}

std::set<const cruiser*> FrameLayers::InUse(canvas& doc) const {
    std::set<const cruiser*> in_use = aside;
    for (const cruiser* item : all_layers(doc))
        if (!item->is_hidden()) in_use.insert(item);
    return in_use;
}

void FrameLayers::DrawnInto(int32_t frame, canvas& doc) {
    in_paint = !aside.empty();
    if (std::set<const cruiser*> in = InUse(doc); in.empty())
        drawn.erase(frame);
    else
        drawn[frame] = std::move(in);
}

bool FrameLayers::IsWorkedAt(int32_t frame, canvas& doc) const {
    if (!AreIn(frame) || !in_paint) return AreIn(frame);
    const auto shown_again = std::ranges::count_if(
        all_layers(doc), [this](const cruiser* item) { return aside.contains(item) && !item->is_hidden(); });
    return shown_again == std::ssize(aside) && !layers_are_as_before(doc);
}

void FrameLayers::Leave(int32_t frame, canvas& doc, bool is_last) {
    if (IsWorkedAt(frame, doc))
        worked_at = {frame, look_of(doc)};
    else if (frame == worked_at.frame) // now without layers
        Forget();
    else if (AreIn(worked_at.frame) &&
             !(layers_are_as_before(doc) && std::ranges::includes(drawn[worked_at.frame], InUse(doc))))
        Forget(); // with layers that were changed or dropped here, that frame would lose what they had drawn into it
    if (is_last && (!in_paint || last.frame != frame))
        last = worked_at.frame == frame ? worked_at : Bare{frame, look_of(doc)};
}

void FrameLayers::CopyLast(canvas& doc) const { put_pixels(last.pixels, doc); }

void FrameLayers::Painted(int32_t frame) {
    if (frame == last.frame) last.frame = -1;
}

// A new layer may come to lie in memory where one was that is gone, and is in no frame yet.
void FrameLayers::ForgetLost(canvas& doc) {
    const std::vector<cruiser*> all = all_layers(doc);
    const std::set<const cruiser*> here(all.begin(), all.end());
    for (auto& [frame, in] : drawn)
        std::erase_if(in, [&](const cruiser* item) { return !here.contains(item); });
    std::erase_if(drawn, [](const auto& of_frame) { return of_frame.second.empty(); });
}

bool FrameLayers::TurnTo(int32_t frame, canvas& doc) {
    ForgetLost(doc);
    const std::set<const cruiser*> before = std::exchange(aside, {});
    const auto in = frame == worked_at.frame ? drawn.end() : drawn.find(frame);
    in_paint = in != drawn.end();
    std::set<const cruiser*> back = before;
    if (frame == worked_at.frame) {
        put_pixels(worked_at.pixels, doc);
        if (const auto its = drawn.find(frame); its != drawn.end()) // also what was hidden on others meanwhile
            back.insert(its->second.begin(), its->second.end());
    }
    cruiser* again = nullptr;
    for (cruiser* item : all_layers(doc)) {
        const bool was_aside = before.contains(item);
        if (in != drawn.end() && in->second.contains(item) && (was_aside || !item->is_hidden())) {
            aside.insert(item);
            set_invisible_proc(item);
            if (item == doc.current_layer) chosen = item;
        } else if (back.contains(item)) {
            set_visible_proc(item);
            if (item == chosen && was_aside) again = item;
        }
    }
    // What is painted now belongs to the frame, not to a layer that doesn't show.
    if (aside.contains(doc.current_layer)) deselect_floater(&doc, false);
    if (again && !doc.current_layer) set_floating_picture(&doc, again);
    if (!back.empty() || !aside.empty()) note_change(Change::layers);
    shown = InUse(doc);
    return frame == worked_at.frame;
}

DocumentLent::DocumentLent(multiframe_file& frames)
    : frames(frames), own_frame(frames.current), wet(std::exchange(frames.document->digital_wet, nullptr)),
      relief(std::exchange(frames.document->depth_plane, {})) {
    canvas& doc = *frames.document;
    pixels = pixels_of(doc);
    for (cruiser* item : all_layers(doc))
        if (!item->is_hidden()) hidden.push_back(item);
    std::ranges::for_each(hidden, set_invisible_proc);
    frames.document_is_lent = true;
}

DocumentLent::~DocumentLent() {
    canvas& doc = *frames.document;
    put_pixels(pixels, doc);
    doc.digital_wet = wet;
    doc.depth_plane = relief;
    std::ranges::for_each(hidden, set_visible_proc);
    frames.current = own_frame;
    frames.document_is_lent = false;
    doc.dirty = false; // it was saved before
    doc.Invalidate();
    note_change(Change::layers);
    inval_thumbnails();
}
