#include "Source/Selections/FloaterPicking.h"

#include "Platform/Drawing/Regions.h"
#include "Source/Document/FloatingLayers.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/Masks/LayerMasks.h"
#include "Source/Shapes/Shape.h"
#include "Source/Shapes/ShapeGeometry.h"
#include "Source/Shell/Preferences.h"
#include "Source/Text/TextLayer.h"

void deselect_all_floaters(cruiser_group* group) {
    for (cruiser* item : listed<cruiser>(group->children)) {
        if (item->selected) {
            item->selected = false;
            inval_floating_selection(canvas::main_buffer, item);
        }
        if (cruiser_group* container = as_container(item)) deselect_all_floaters(container);
    }
}

void add_delta_group(cruiser* item, int16_t dh, int16_t dv) {
    const canvas* doc = canvas::main_buffer;
    const Rect page = doc ? doc->bounds : item->bounds;
    layer_mask_cover_oversize(item, page, true);
    item->offset_h = static_cast<int16_t>(item->offset_h + dh);
    item->offset_v = static_cast<int16_t>(item->offset_v + dv);
    OffsetRect(&item->bounds, dh, dv);

    const Fixed by[2] = {dh * kFixedOne, dv * kFixedOne};
    switch (item->kind) {
    case CruiserKind::Layer:
    case CruiserKind::WaterColor:
    case CruiserKind::LiquidInk: {
        auto* moved = static_cast<layer*>(item);
        normalize_layer_border(moved);
        moved->ref_transform.dest_x += by[0];
        moved->ref_transform.dest_y += by[1];
        layer_mask_cover_oversize(item, page, false);
        break;
    }
    case CruiserKind::Shape:
        translate_shape(static_cast<shape*>(item), by);
        break;
    case CruiserKind::Text:
        translate_text(static_cast<text_cruiser*>(item), by);
        break;
    default:
        break;
    }
    if (cruiser_group* container = as_container(item))
        for (cruiser* member : listed<cruiser>(container->children))
            add_delta_group(member, dh, dv);
}

// --- Picking

namespace {

constexpr int kClear = 255;

int transparency_at(const picture& p, Point at) {
    const int h = at.h - p.offset_h, v = at.v - p.offset_v;
    if (h < 0 || v < 0 || h >= p.width || v >= p.height) return kClear;
    return static_cast<int>(p.color_plane->GetPixel(v, h) >> 24);
}

bool is_hit(const cruiser& item, Point at) {
    if (item.flags & (kCruiserHidden | kCruiserLocked) || !PtInRect(at, &item.bounds)) return false;
    switch (item.kind) {
    case CruiserKind::Layer:
    case CruiserKind::WaterColor:
    case CruiserKind::LiquidInk:
    case CruiserKind::Plugin: {
        const auto& p = static_cast<const layer&>(item);
        if (p.opacity == 0) return false;
        const int clear = transparency_at(p, at);
        return !p.mask_on || (p.mask_inverted ? kClear - clear : clear) != kClear;
    }
    default:
        return item.kind != CruiserKind::Group; // shapes and text by their rectangle
    }
}

} // namespace

cruiser* floater_hit_test(const DocEvent& e) {
    if (e.canvas->current_layer && !prefs.auto_select_layer) return e.canvas->current_layer;
    CruiserIterator walk(&e.canvas->children, false, false);
    while (cruiser* item = walk.prev_item()) {
        if (!is_hit(*item, e.docPoint)) continue;
        cruiser_group* closed = walk.find_enclosing_closed_group(nullptr);
        if (!closed) return item;
        if (!(closed->flags & kCruiserLocked)) return closed;
    }
    return nullptr;
}

void option_copy_proc(cruiser* item) {
    canvas* doc = canvas::main_buffer;
    cruiser* copy = duplicate_cruiser(item, &item->bounds);
    if (!copy) return;
    insqueue(item, copy);
    add_undo_insert(copy, nullptr);
    item->selected = false;
    copy->selected = true;
    if (doc->current_layer == item) set_floating_picture(doc, copy);
    inval_floating_selection(doc, copy);
}
