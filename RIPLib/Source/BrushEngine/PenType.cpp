#include "RIPLib/Source/BrushEngine/PenType.h"
#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CloneMapping.h"
#include "RIPLib/Source/BrushEngine/CloneStore.h"
#include "RIPLib/Source/BrushEngine/DensityVectors.h"
#include "RIPLib/Source/BrushEngine/DepthVectors.h"
#include "RIPLib/Source/BrushEngine/DepthWell.h"
#include "RIPLib/Source/BrushEngine/DirectionalGrain.h"
#include "RIPLib/Source/BrushEngine/DropProcedures.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/MaskVectors.h"
#include "RIPLib/Source/BrushEngine/PixelWell.h"
#include "RIPLib/Source/BrushEngine/SpanProcedures.h"
#include "RIPLib/Source/BrushEngine/WetVectors.h"

#include <span>

UpdateProc updateproc = nullptr;

namespace {

struct Procedures {
    StoreProc store = nullptr;
    TileProc tile = nullptr; // null leaves the one in force
    VectorProc vector = nullptr;
};

void install(const Procedures& chosen) {
    *glbUmbrane.storeproc = chosen.store;
    if (chosen.tile) tileproc = chosen.tile;
    if (chosen.vector) vectorproc = chosen.vector;
}

// What each method paints colour with, by its number. A brush that carries a pixel well may need other procedures.
struct Method {
    Procedures plain;
    Procedures with_well = {};
    bool may_be_directional = false; // its grain can answer the stroke's direction
};

constexpr bool kDirectional = true;
constexpr Method kMethods[] = {
    {},
    {{pen_store, regular_tile, flat_overwrite}, {pen_store, regular_clone_tile, clone_flat_overwrite}},
    {{pen_store, regular_tile, pen_opacity}, {pen_store, regular_clone_tile, clone_pen_opacity}},
    {{pen_store, regular_tile, pen_subtractive}},
    {{pen_store, grain_tile, grain_flat_opacity}, {}, kDirectional},
    {{pen_store, grain_tile, grain_pen_opacity}, {pen_store, grain_clone_tile, grain_clone_opacity}, kDirectional},
    {{pen_store, grain_tile, grain_pen_subtractive}, {}, kDirectional},
    {{pen_store, grain_tile, grain_threshold_overwrite}, {}, kDirectional},
    {{pen_store, grain_tile, grain_bandpass_opacity},
     {pen_store, grain_clone_tile, grain_clone_bandpass_opacity},
     kDirectional},
    {{pen_store, grain_tile, grain_bandpass_subtractive}, {}, kDirectional},
    {{pen_store, regular_tile, bandpass_subtractive}},
    {{clone_store, regular_clone_tile, clone_pen_opacity}},
    {{clone_store, grain_clone_tile, grain_clone_opacity}},
    {{clone_store, regular_clone_tile, clone_flat_overwrite}},
    {{clone_store, grain_clone_tile, grain_clone_bandpass_opacity}},
    {{pen_store, regular_tile, pen_eraser}},
    {{pen_store, regular_tile, mask_colorize}},
    {{drop_store}},
    {{clone_store, drop_clone_tile}},
    {{pen_store, regular_tile, pen_remove_density}},
    {{pen_store, regular_tile, pen_increase_density}},
    {{pen_store, grain_tile, grain_threshold_subtractive}, {}, kDirectional},
    {{wet_store, grain_wet_tile, grain_wet_subtractive}},
    {{wet_store, grain_wet_tile, wet_remove_density}},
    {{wet_store, grain_wet_tile, wet_subtractive}},
    {{drop_store}},
    {{drop_store}},
    {{drop_store}},
    {{pen_mask_store, regular_mask_tile, pen_mask}},
    {{pen_mask_store, regular_mask_tile, flat_mask_overwrite}},
    {{pen_mask_store, grain_mask_tile, grain_bandpass_opacity_mask}},
    {{pen_mask_store, grain_mask_tile, grain_threshold_overwrite_mask}},
    {{pen_mask_store, grain_mask_tile, grain_pen_opacity_mask}},
    {{pen_mask_store, regular_mask_tile, pen_zbuf_mask}},
    {{pen_store, grain_tile, grain_colorize}, {}, kDirectional},
    {{digital_wet_store, grain_digital_wet_tile, grain_digital_wet_subtractive}},
    {{digital_wet_store, grain_digital_wet_tile, digital_wet_remove_density}},
    {{digital_wet_store, grain_digital_wet_tile, digital_wet_diffuse_subtractive}},
};

// The same while a mask is painted.
constexpr Procedures kFlatMask{pen_mask_store, regular_mask_tile, flat_mask_overwrite};
constexpr Procedures kPenMask{pen_mask_store, regular_mask_tile, pen_mask};
constexpr Procedures kGrainMask{pen_mask_store, grain_mask_tile, grain_pen_opacity_mask};
constexpr Procedures kThresholdMask{pen_mask_store, grain_mask_tile, grain_threshold_overwrite_mask};
constexpr Procedures kBandMask{pen_mask_store, grain_mask_tile, grain_bandpass_opacity_mask};
constexpr Procedures kNoWetMask{wet_store, grain_wet_tile, vector_nop};
constexpr Procedures kNoDigitalWetMask{pen_store, grain_tile, vector_nop};
constexpr Procedures kMaskMethods[] = {
    {},
    kFlatMask,
    kPenMask,
    {pen_mask_store, regular_mask_tile, pen_subtractive_mask},
    kGrainMask,
    kGrainMask,
    {pen_mask_store, grain_mask_tile, grain_pen_subtractive_mask},
    kThresholdMask,
    kBandMask,
    {pen_mask_store, grain_mask_tile, grain_bandpass_subtractive_mask},
    {pen_mask_store, regular_mask_tile, bandpass_subtractive_mask},
    kPenMask,
    kBandMask,
    kFlatMask,
    kBandMask,
    {pen_mask_store, regular_mask_tile, mask_eraser},
    kPenMask,
    kPenMask,
    kPenMask,
    kPenMask,
    kPenMask,
    {pen_mask_store, grain_mask_tile, grain_threshold_subtractive_mask},
    kNoWetMask,
    kNoWetMask,
    kNoWetMask,
    kPenMask,
    kPenMask,
    kPenMask,
    kPenMask,
    kFlatMask,
    kBandMask,
    kThresholdMask,
    kGrainMask,
    {pen_mask_store, regular_mask_tile, pen_zbuf_mask},
    kPenMask,
    kNoDigitalWetMask,
    kNoDigitalWetMask,
    kNoDigitalWetMask,
};
static_assert(std::size(kMethods) == 38 && std::size(kMaskMethods) == 38);

bool mask_is_selected() {
    canvas* document = *glbUmbrane.main_buffer;
    if (!document) return false;
    mask_entry* selected = glbFunc.view_document(document).selected_mask;
    return selected && glbFunc.view_mask(selected).kind != MaskKind::Image;
}

void install_depth(int16_t drawing_type) {
    const auto install = [](StoreProc store, TileProc tile, VectorProc vector) {
        impastostoreproc = store;
        impastotileproc = tile;
        impastovectorproc = vector;
    };
    const bool well = use_pixel_well_depth();
    switch (drawing_type) {
    case DepthDrawingType::Pen:
    case DepthDrawingType::PenLimit:
        if (well) return install(pen_depth_store, regular_clone_depth_tile, vp_vector);
        return install(pen_depth_store, regular_tile, drawing_type == DepthDrawingType::Pen ? vp_pen : vp_pen_limit);
    case DepthDrawingType::PenGrain:
        return install(pen_depth_store, grain_tile, vp_pen_grain);
    case DepthDrawingType::PenOriginalLum:
        return install(clone_depth_store, regular_clone_depth_tile, vp_clone);
    case DepthDrawingType::PenWeaving:
        return install(clone_depth_store, regular_clone_depth_tile, vp_weaving);
    default:
        return;
    }
}

WarpProc warp_for(uint8_t clone_type) {
    switch (clone_type) {
    case CloneType::NoOffsetClone0:
    case CloneType::NormalClone1:
        return nullptr;
    case CloneType::BilinearClone4:
        return bilinear_warpproc;
    case CloneType::PerspectiveClone4:
        return perspective_warpproc;
    default:
        return affine_warpproc;
    }
}

void install_color(const BrushDefinitionRecord& brush) {
    const Method& method = kMethods[brush.pen_type];
    if (method.with_well.store && use_pixel_well()) return install(method.with_well);
    install(method.plain);
    if (method.may_be_directional && glbFunc.GetDirectionalGrain()) *glbUmbrane.storeproc = dirgrain_store;

    switch (brush.pen_type) {
    case PenMethod::CloneOpacity:
    case PenMethod::GrainCloneOpacity:
    case PenMethod::CloneFlatOverwrite:
    case PenMethod::GrainCloneBandpassOpacity:
        warpproc = warp_for(brush.clone_type);
        break;
    case PenMethod::Eraser:
        // A layer is erased to clear, not to the colour of the paper.
        if (painting_a_layer() && !*glbUmbrane.preserve_transparency)
            install({pen_mask_store, regular_mask_tile, mask_eraser});
        break;
    case PenMethod::MaskColorize:
    case PenMethod::GrainColorize:
        build_mask_table();
        break;
    case PenMethod::Drop:
    case PenMethod::GrainDrop:
    case PenMethod::HardDrop:
    case PenMethod::HardGrainDrop:
        impastostoreproc = drop_depth_store;
        break;
    default:
        break;
    }
}

} // namespace

void set_pen_type() {
    BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    const bool known = brush.pen_type > 0 && brush.pen_type < static_cast<int>(std::size(kMethods));
    warpproc = nullptr;
    impastovectorproc = nullptr;
    brush.wet = brush.pen_type >= PenMethod::GrainWetSubtractive && brush.pen_type <= PenMethod::WetDiffuseSubtractive;

    if (mask_is_selected()) {
        if (known) install(kMaskMethods[brush.pen_type]);
        return;
    }
    install_depth(brush.z_drawing_type);
    if (known) install_color(brush);
    if (brush.is_eraser()) {
        install({eraser_store, eraser_tile, vector_nop});
        impastostoreproc = nullptr;
        impastovectorproc = nullptr;
    }
}

void set_standard_store_level_procs() {
    constexpr ColorModifyProc kModifiers[] = {jitter_hsvcolor, jitter_rgbcolor, jitter_gradient, jitter_color_set};
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    ColorModifyProc& modifier = *glbUmbrane.colormodifyproc;
    locmodifyproc = brush.jitter > 0 ? jitter_location : nullptr;
    if (brush.color_variability_type >= 0 && brush.color_variability_type < static_cast<int>(std::size(kModifiers)))
        modifier = kModifiers[brush.color_variability_type];
    *glbUmbrane.standard_colormodifyproc = modifier;
    if (modifier && !modifier(kIsActive, nullptr, nullptr))
        modifier = brush.graduation_animator == Animator::None ? nullptr : gradation_color;
    updateproc = glbFunc.Umbrane_draw_picture;
}
