/*
 * Keeps the current layer's opacity, procedure and position hook in static members that the row
 * procedures and their callers share. A setup replaces all three, so it must run before the
 * layer's first row. Until then the procedure is one that draws nothing.
 */
#include "RIPLib/Source/Combine/CombineSetup.h"

#include "RIPLib/Source/Combine/CombineProcedures.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"

uint16_t IRIP::float_combine_opacity = 0;
CombineProcedure IRIP::float_combine_proc = RIP_fc_zero_opacity;
void (*IRIP::set_combine_coords)(int32_t, int32_t) = nullptr;

namespace {
// Relies on the order of CombineMode, three selection states for each mask state: an inverted mask
// with an inverted selection gives 3 * 1 + 2 = 5, invmask_inv. Alpha counts only with a plain mask
// and no selection.
CombineMode ChooseMode(bool layerMask, bool layerMaskInverted, bool selection, bool selectionInverted, bool alpha) {
    if (alpha && layerMask && !layerMaskInverted && !selection) return CombineMode::mask_flat_alpha;
    const int mask = !layerMask ? 2 : layerMaskInverted ? 1 : 0;
    const int by_selection = !selection ? 0 : selectionInverted ? 2 : 1;
    return static_cast<CombineMode>(3 * mask + by_selection);
}
} // namespace

void IRIP::float_combine_setup(uint16_t opacity, bool viewMask, int16_t method, bool layerMask, bool layerMaskInverted,
                               bool selection, bool selectionInverted, bool alpha) {
    float_combine_opacity = opacity;
    set_combine_coords = nullptr;
    // Never the last layer's blend: without a method a layer shows nothing.
    float_combine_proc = RIP_fc_zero_opacity;
    if (opacity == 0) return;
    const bool full = opacity == 65535;
    if (viewMask && !alpha) {
        float_combine_proc = full ? RIP_fc_max_viewmask_flat : RIP_fc_viewmask_flat;
        return;
    }
    const CombineMode mode = ChooseMode(layerMask, layerMaskInverted, selection, selectionInverted, alpha);
    if (CombineProcedure found = FindCombineProcedure(method, mode, full)) float_combine_proc = found;
    // Only dissolve depends on the position; for other methods the hook stays null.
    if (method == kCombineDissolve) set_combine_coords = SetDissolvePosition;
}

void IRIP::float_combine_setup_shapes(uint16_t opacity, int16_t method) {
    float_combine_setup(opacity, false, method, true, false, false, false, false);
}
