#include "Source/Selections/FloaterPicking.h"

#include "Platform/Regions.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/Masks/LayerMasks.h"
#include "Source/Shapes/Shape.h"
#include "Source/Shapes/ShapeGeometry.h"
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
