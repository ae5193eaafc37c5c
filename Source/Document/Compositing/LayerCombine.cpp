/*
 * Hands the opacity, mask settings and method of a layer or shape to the raster library, then
 * combines pixels with the procedure that results. That procedure belongs to the one RIP instance,
 * so a setup holds until the next one and must come right before the rows it is meant for.
 */
#include "Source/Document/Compositing/LayerCombine.h"

#include "RIPLib/Source/Combine/CombineSetup.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"

void float_combine_setup(const layer* item, bool alpha) {
    RIP_float_combine_setup(item->opacity, item->view_mask, item->method, item->mask_on, item->mask_inverted,
                            item->selection_masks, item->selection_inverted, alpha);
}

void float_combine_setup_shapes(const shape* item, bool stroke) {
    if (stroke)
        RIP_float_combine_setup_shapes(item->stroke_opacity, item->stroke_method());
    else
        RIP_float_combine_setup_shapes(item->fill_opacity, item->fill_method());
}

bool adds_pigment(const picture& p) {
    // A picture that floats and is no document is taken to be a layer, which the unchecked cast
    // relies on.
    return !p.is_document && p.floating && static_cast<const layer&>(p).method == kCombineDye;
}

bool darkens(const picture& p) {
    const auto* item = dynamic_cast<const layer*>(&p);
    return item && (item->method == kCombineDye || item->method == kCombineMultiply);
}

void combine_row(uint32_t* destination, const uint32_t* source, int count, int x, int y) {
    IRIP* rip = RIP_instance();
    rip->SetCombineCoordinates(x, y);
    // The count must fit 16 bits.
    rip->GetFloatCombineProc()(destination, source, static_cast<int16_t>(count));
}

void pixel_combine(picture* item, uint32_t* destination, uint32_t* source) {
    float_combine_setup(static_cast<layer*>(item), false);
    RIP_instance()->GetFloatCombineProc()(destination, source, 1);
}
