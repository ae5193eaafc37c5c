/*
 * Mixes colours, depths and mask bytes one value at a time, and looks up the paint to mix in from
 * the gradient, the pattern or the colour variability. NewBrushMix reads the brush state at each
 * call to choose between depth, layer and plain mixing, so that state must be set up first. The
 * caller keeps the left-over beside each pixel and passes it back with the next layer.
 * PatternPaint builds on PatternLookup and takes the pattern's ground out of half-clear pixels.
 */
#include "RIPLib/Source/BrushEngine/BrushMix.h"
#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/PictureMips.h"
#include "RIPLib/Source/BrushEngine/VectorWeights.h"

#include <algorithm>

bool override_depth = false;
std::optional<uint32_t> pattern_ground;

// The settings are read once, here; an instance kept for many pixels does not see later changes of
// the brush state.
DepthMix::DepthMix() : depth_(pBSR->depth_8), sign_(pBSR->z_drawing_mask & DepthDrawingMask::Subtract ? -1 : 1) {
    const int32_t type = glbUmbrane.bdef->dab_type;
    const bool bristles = (type >= DabType::CamelHair && type <= DabType::BristleSpray) ||
                          type == DabType::LineAirbrush || type == DabType::BristleBlend ||
                          type == DabType::FlatBristleBlend;
    // Otherwise smoothing_ stays 0 and the fresh depth has no say: the old one only rises or falls
    // by the step.
    if (bristles && pBSR->smoothing > 0) smoothing_ = pBSR->smoothing_8;
}

uint32_t NewBrushMix(uint32_t fresh, uint32_t old, Fixed amount, LeftOver& left_over) {
    // This must come first, since both values are then depths, not pixels. The left-over stays
    // untouched.
    if (override_depth) return DepthMix()(fresh, old, amount);
    if (pBSR->alter_transparency) return mix_into_layer(fresh, old, amount, left_over);
    Fixed weight = amount;
    if (pBSR->mask_mode != MaskMode::Unmasked) {
        const auto mask = static_cast<Fixed>(SelectedShare()(old));
        // Divides by 255 without a division: a share of 255 and an amount of 65536 give 65535.
        weight = (mask * amount + (mask * amount >> 8)) >> 8;
    }
    return toward_color(old, fresh, weight, left_over);
}

uint8_t NewBrushMaskMix(uint8_t fresh, uint8_t old, Fixed amount, uint8_t& left_over) {
    // From 100 toward 101 by 0x4000, the left-over goes 64, 128, 192, and the fourth layer makes
    // the step to 101.
    const int32_t way = (fresh - old) * amount + (left_over << 8);
    left_over = static_cast<uint8_t>(way >> 8);
    return static_cast<uint8_t>(old + (way >> 16));
}

uint32_t GradientLookup(float place) {
    glbFunc.test_update_ramp();
    const uint32_t* ramp = *glbUmbrane.sample_ramp;
    // Place 1 reads entry 4096, so a ramp needs 4097 entries.
    return ramp ? ramp[Truncate(std::clamp(place, 0.0f, 1.0f) * 4096)] : 0;
}

CPixel PatternLookup(float a, float b) {
    picture* pattern = *glbUmbrane.clone_source;
    if (!pattern) return kPixelBlack;
    const PictureView view = glbFunc.view_picture(pattern);
    const Fixed h = DoubleToFixed(double(view.width) * b), v = DoubleToFixed(double(view.height) * a);
    canvas* document = glbFunc.as_document(pattern);
    return CPixel(document ? glbFunc.pb_get_tmap_composited(document, h, v) : glbFunc.pb_get_tmap_alpha(pattern, h, v));
}

CPixel PatternPaint(float a, float b) {
    const CPixel pixel = PatternLookup(a, b);
    // A top byte of 255 would make the cover 0, by which colour_off_ground divides; at 0 no ground
    // shows through.
    if (!pattern_ground || pixel.Top() == 0 || pixel.Top() == 255 || glbFunc.as_document(*glbUmbrane.clone_source))
        return pixel;
    return CPixel((pixel.Get() & 0xFF000000) | colour_off_ground(pixel.Get(), *pattern_ground, 255 - pixel.Top()));
}

uint32_t colour_off_ground(uint32_t seen, uint32_t ground, int cover) {
    uint32_t colour = 0;
    for (const int shift : {0, 8, 16}) {
        const int below = ground >> shift & 255, shown = seen >> shift & 255;
        // Undoes the covering: 155 seen over 255 at cover 128 gives 255 - 199 = 56. The clamp
        // catches colours that no paint could give at that cover.
        colour |= static_cast<uint32_t>(std::clamp(below + (shown - below) * 255 / cover, 0, 255)) << shift;
    }
    return colour;
}

CPixel PatternLookup(float a, float b, float level) {
    picture* pattern = *glbUmbrane.clone_source;
    IMip* mip = pattern ? mip_of_picture(pattern) : nullptr;
    if (!mip) return PatternLookup(a, b);
    const PictureView view = glbFunc.view_picture(pattern);
    return CPixel(mip->MipSample(DoubleToFixed(double(view.width) * b), DoubleToFixed(double(view.height) * a),
                                 DoubleToFixed(level), 0));
}

CPixel GetRandomColor(uint32_t color) {
    const ColorModifyProc modifier = *glbUmbrane.standard_colormodifyproc;
    if (!modifier || !modifier(kIsActive, nullptr, nullptr)) return CPixel(color);
    if (!modifier(kWorksInHsv, nullptr, nullptr)) {
        modifier(kModifyColor, nullptr, &color);
        return CPixel(color);
    }
    uint32_t hsv = rgb2hsv(color);
    modifier(kModifyColor, nullptr, &hsv);
    return CPixel(hsv2rgb(hsv));
}
