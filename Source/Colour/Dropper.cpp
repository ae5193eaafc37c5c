/*
 * Takes a colour from the composited picture, or a grey from a mask, while the mouse is down. The
 * press decides what is sampled, and each move to a new place picks again, shows the colour at
 * once and leaves it unrecorded. The release records the last one for the colour that took it. A
 * press that loads a brush goes another way and changes no colour, so moves and the release then
 * do nothing more.
 */
#include "Source/Colour/Dropper.h"

#include "Platform/Events/EventQueue.h"
#include "RIPLib/Source/BrushEngine/PixelWell.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/Colour/ColourState.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/Compositing/CompositedLoads.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/Scripting/Recording.h"

bool droppering = false;

namespace {

bool samples_mask = false, loads_brush = false; // the running pick
e_color_selector picked = e_color_selector::edited;
WinPoint last_place;

// In this state the dropper samples the mask without shift being held.
bool shows_layer_mask_alone(const canvas& doc) {
    const mask_entry* entry = doc.get_selected_mask();
    return entry && entry->kind == MaskKind::LayerMask && entry->selected && entry->mask->visible;
}

// 0 to 255, of the selected line of the mask list; 0 for the image.
uint32_t mask_value(canvas& doc, Point at) {
    const mask_entry* entry = doc.get_selected_mask();
    if (!entry) return 0;
    if (entry->kind == MaskKind::LayerMask) return static_cast<layer_mask*>(entry->mask)->ValueAt(at);
    if (entry->kind == MaskKind::Image) return 0;
    // Other masks and channels belong either to the document or to a layer, and must be read
    // through their owner.
    picture& owner =
        entry->kind == MaskKind::DocumentChannel || !entry->layer ? doc : *static_cast<picture*>(entry->layer);
    // A layer counts from its own corner: document column 100 is column 70 of a layer offset by
    // 30.
    if (&owner != &doc) {
        at.h = static_cast<int16_t>(at.h - owner.offset_h);
        at.v = static_cast<int16_t>(at.v - owner.offset_v);
    }
    return (is_channel(entry) ? load_pixel_mask(&owner, entry->mask, at.h, at.v) : load_pixel(&owner, at.h, at.v)) >>
           24;
}

// Option and a function key choose the colour that takes the pick.
e_color_selector selector_from_keyboard() {
    constexpr int kOption = 58, kF1 = 122, kF2 = 120;
    KeyMap keys;
    GetKeys(keys);
    // The map has one bit for each key: key 58 is bit 2 of byte 7.
    const auto down = [&](int key) { return keys[key / 8] >> key % 8 & 1; };
    if (!down(kOption)) return e_color_selector::edited;
    return down(kF1) ? e_color_selector::current : down(kF2) ? e_color_selector::background : e_color_selector::edited;
}

void pick(const DocEvent& e) {
    const Point at = e.docPoint;
    // The multiplication copies the mask's byte into red, green and blue, so 0x80 becomes
    // 0x808080.
    const uint32_t color =
        samples_mask ? mask_value(*e.canvas, at) * 0x010101 : load_pixel_composited(e.canvas, at.h, at.v) & 0xFFFFFF;
    // Read again at each step, so the keys can redirect a drag under way; the release uses the
    // last choice.
    picked = selector_from_keyboard();
    uint32_t& taken = picked == e_color_selector::edited    ? *cur_rgb_color
                      : picked == e_color_selector::current ? fore_rgb_color
                                                            : back_rgb_color;
    taken = color;
    // Lasts until the function returns, so the steps of a drag stay out of the script.
    const RecordingPause pause;
    total_rgb_change(picked, true);
}

} // namespace

void dropper_down(const DocEvent& e, bool loading) {
    droppering = true;
    last_place = e.localPoint;
    // Set before the early return, as moves and the release depend on it to leave the colours
    // alone.
    loads_brush = loading && use_pixel_well() && !brush_clones(); // others take one colour
    if (loads_brush) return multi_color_loading_setup(e.docPoint);
    Tessary::Umbrane::CCursor::set_cursor(kDropperCursor);
    // Settled once for the whole drag. Of the tool modifiers shift must be the only one held, so
    // shift with another samples the picture.
    samples_mask =
        (e.modifiers & kToolModifiers) == shiftKey || e.canvas->view_mask_only || shows_layer_mask_alone(*e.canvas);
    pick(e);
}

void dropper_move(const DocEvent& e) {
    if (loads_brush || e.localPoint == last_place) return;
    last_place = e.localPoint;
    pick(e);
}

void dropper_up() {
    droppering = false;
    if (!loads_brush) end_color_drag(picked);
}
