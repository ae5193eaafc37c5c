/*
 * Turns the brush's method number into the store, tile and vector procedures held in engine-wide
 * pointers. set_pen_type clears what only some brushes need, then either installs the mask
 * procedures and stops, or installs depth, then colour, then the eraser's overrides. That order
 * matters, because each later step may replace what an earlier one chose. The table kMethods holds
 * the choice for each method, and small builders fill its rows at compile time.
 * set_standard_store_level_procs is separate and picks the modifiers of location and colour as
 * well as the redraw procedure.
 */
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

// Null until set_standard_store_level_procs runs. Each run puts the application's own procedure
// back, so a replacement has to be set after it.
UpdateProc updateproc = nullptr;

namespace {

// The procedures one choice brings. Only tile and vector may be left out: install writes the store
// even when it is null.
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

// A way into the tiles, which a vector procedure completes.
struct Way {
    // Store and tile belong together, so a row of the table names the pair once and adds just the
    // vector procedure.
    StoreProc store;
    TileProc tile;

    constexpr Procedures operator()(VectorProc vector) const { return {store, tile, vector}; }
};
constexpr Way plain{pen_store, regular_tile};
constexpr Way grain{pen_store, grain_tile};
// The well ways share their tile procedures with the clone ways but keep pen_store. install_color
// knows a clone method by clone_store, so these never get a warp.
constexpr Way well{pen_store, regular_clone_tile};
constexpr Way grain_well{pen_store, grain_clone_tile};
constexpr Way clone{clone_store, regular_clone_tile};
constexpr Way grain_clone{clone_store, grain_clone_tile};
constexpr Way wet{wet_store, grain_wet_tile};
constexpr Way digital_wet{digital_wet_store, grain_digital_wet_tile};
constexpr Way mask{pen_mask_store, regular_mask_tile};
constexpr Way grain_mask{pen_mask_store, grain_mask_tile};

// One row of kMethods. The number repeats the row's index so that the compiler can check the
// order.
struct Method {
    int16_t number;
    Procedures color;
    Procedures on_mask;        // while a mask is painted
    // Left empty, its store is null, which install_color takes to mean that the method has no
    // variant for a well.
    Procedures with_well = {}; // for a brush that carries a pixel well
};

namespace M = PenMethod;
// Indexed directly by pen type, so a new method must go at the place its number gives. Rows such
// as Drop name a store alone and keep the tile and vector procedures already in force.
constexpr Method kMethods[] = {
    {M::None, {}, {}},
    {M::FlatOverwrite, plain(flat_overwrite), mask(flat_mask_overwrite), well(clone_flat_overwrite)},
    {M::Opacity, plain(pen_opacity), mask(pen_mask), well(clone_pen_opacity)},
    {M::Subtractive, plain(pen_subtractive), mask(pen_subtractive_mask)},
    {M::GrainFlatOpacity, grain(grain_flat_opacity), grain_mask(grain_pen_opacity_mask)},
    {M::GrainOpacity, grain(grain_pen_opacity), grain_mask(grain_pen_opacity_mask), grain_well(grain_clone_opacity)},
    {M::GrainPenSubtractive, grain(grain_pen_subtractive), grain_mask(grain_pen_subtractive_mask)},
    {M::GrainThresholdOverwrite, grain(grain_threshold_overwrite), grain_mask(grain_threshold_overwrite_mask)},
    {M::GrainBandpassOpacity, grain(grain_bandpass_opacity), grain_mask(grain_bandpass_opacity_mask),
     grain_well(grain_clone_bandpass_opacity)},
    {M::GrainBandpassSubtractive, grain(grain_bandpass_subtractive), grain_mask(grain_bandpass_subtractive_mask)},
    {M::BandpassSubtractive, plain(bandpass_subtractive), mask(bandpass_subtractive_mask)},
    {M::CloneOpacity, clone(clone_pen_opacity), mask(pen_mask)},
    {M::GrainCloneOpacity, grain_clone(grain_clone_opacity), grain_mask(grain_bandpass_opacity_mask)},
    {M::CloneFlatOverwrite, clone(clone_flat_overwrite), mask(flat_mask_overwrite)},
    {M::GrainCloneBandpassOpacity, grain_clone(grain_clone_bandpass_opacity), grain_mask(grain_bandpass_opacity_mask)},
    {M::Eraser, plain(pen_eraser), mask(mask_eraser)},
    {M::MaskColorize, plain(mask_colorize), mask(pen_mask)},
    {M::Drop, {drop_store}, mask(pen_mask)},
    {M::CloneDrop, {clone_store, drop_clone_tile}, mask(pen_mask)},
    {M::RemoveDensity, plain(pen_remove_density), mask(mask_remove_density)},
    {M::IncreaseDensity, plain(pen_increase_density), mask(mask_increase_density)},
    {M::GrainThresholdSubtractive, grain(grain_threshold_subtractive), grain_mask(grain_threshold_subtractive_mask)},
    {M::GrainWetSubtractive, wet(grain_wet_subtractive), wet(vector_nop)},
    {M::WetRemoveDensity, wet(wet_remove_density), wet(vector_nop)},
    {M::WetDiffuseSubtractive, wet(wet_subtractive), wet(vector_nop)},
    {M::GrainDrop, {drop_store}, mask(pen_mask)},
    {M::HardDrop, {drop_store}, mask(pen_mask)},
    {M::HardGrainDrop, {drop_store}, mask(pen_mask)},
    {M::Frisket, mask(pen_mask), mask(pen_mask)},
    {M::FlatFrisket, mask(flat_mask_overwrite), mask(flat_mask_overwrite)},
    {M::GrainBandpassOpacityMask, grain_mask(grain_bandpass_opacity_mask), grain_mask(grain_bandpass_opacity_mask)},
    {M::GrainThresholdOverwriteMask, grain_mask(grain_threshold_overwrite_mask),
     grain_mask(grain_threshold_overwrite_mask)},
    {M::GrainPenOpacityMask, grain_mask(grain_pen_opacity_mask), grain_mask(grain_pen_opacity_mask)},
    {M::Linoleum, mask(pen_zbuf_mask), mask(pen_zbuf_mask)},
    {M::GrainColorize, grain(grain_colorize), mask(pen_mask)},
    {M::GrainDigitalWetSubtractive, digital_wet(grain_digital_wet_subtractive), grain(vector_nop)},
    {M::DigitalWetRemoveDensity, digital_wet(digital_wet_remove_density), grain(vector_nop)},
    {M::DigitalWetDiffuseSubtractive, digital_wet(digital_wet_diffuse_subtractive), grain(vector_nop)},
};
// Stops the build when a row is out of place; otherwise a brush would silently get the procedures
// of a neighbouring method.
static_assert([] {
    for (size_t i = 0; i < std::size(kMethods); ++i)
        if (kMethods[i].number != static_cast<int>(i)) return false;
    return true;
}());

// A selected mask of kind Image does not count: the brush then gets its colour procedures as if no
// mask were selected.
bool mask_is_selected() {
    canvas* document = *glbUmbrane.main_buffer;
    if (!document) return false;
    mask_entry* selected = glbFunc.view_document(document).selected_mask;
    return selected && glbFunc.view_mask(selected).kind != MaskKind::Image;
}

// Chooses the procedures that paint depth. A type not listed leaves the store and tile as they
// were, but its vector procedure stays null because set_pen_type has just cleared it. The depth
// well matters only to Pen and PenLimit.
void install_depth(int16_t drawing_type) {
    // Always sets all three pointers, unlike the outer install of the same name.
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

// Null means no warp, and pixel_well_preproc then adds the plain clone offset itself. Types not
// listed fall to the affine warp.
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

// Expects a pen type within the table, as set_pen_type has checked. The two early returns skip the
// adjustments below, so on those paths warpproc stays null.
void install_color(const BrushDefinitionRecord& brush) {
    const Method& method = kMethods[brush.pen_type];
    if (method.with_well.store && use_pixel_well()) return install(method.with_well);
    // A layer is erased to clear, not to the colour of the paper.
    if (brush.pen_type == PenMethod::Eraser && painting_a_layer() && !*glbUmbrane.preserve_transparency)
        return install(method.on_mask);

    // The names refer to the chosen row, not to the global pointers, so the tests below still see
    // the row's store after storeproc has been replaced.
    const auto& [store, tile, vector] = method.color;
    install(method.color);
    // Comparing with grain_tile picks out the plain grain methods; masks and clones with grain
    // have tile procedures of their own and keep their store.
    if (tile == grain_tile && glbFunc.GetDirectionalGrain()) *glbUmbrane.storeproc = dirgrain_store;
    // CloneDrop has clone_store but no vector procedure, so it gets no warp.
    if (store == clone_store && vector) warpproc = warp_for(brush.clone_type);
    // Replaces the depth store that install_depth has just chosen, so this must come after it.
    if (store == drop_store) impastostoreproc = drop_depth_store;
    // Both colorize procedures need their table built before the first dab.
    if (vector == mask_colorize || vector == grain_colorize) build_mask_table();
}

} // namespace

// Works out everything afresh from the brush and the target, apart from pointers that the chosen
// method leaves alone.
void set_pen_type() {
    if (!glbUmbrane.bdef) return; // there is no brush yet
    BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    // Zero and numbers outside the table are not known: the colour procedures in force then stay,
    // while depth and eraser are still handled.
    const bool known = brush.pen_type > 0 && brush.pen_type < static_cast<int>(std::size(kMethods));
    // Cleared first, since only some paths below set them: the warp comes with clone methods, the
    // depth vector with the listed depth types. On a mask both stay null.
    warpproc = nullptr;
    impastovectorproc = nullptr;
    // Stored in the brush itself for others to read, as the rake does when it picks a plane. The
    // range covers the three adjoining wet methods, 22 to 24; the digital wet ones are not in it.
    brush.wet = brush.pen_type >= PenMethod::GrainWetSubtractive && brush.pen_type <= PenMethod::WetDiffuseSubtractive;

    // Masks take no depth, so this returns before install_depth.
    if (mask_is_selected()) {
        // The method of an eraser is that of the colours it clears.
        if (known) install(kMethods[brush.is_eraser() ? int{PenMethod::Eraser} : brush.pen_type].on_mask);
        return;
    }
    install_depth(brush.z_drawing_type);
    if (known) install_color(brush);
    // Comes last so that it overrides both the method and its depth, including the depth store a
    // drop method has just set.
    if (brush.is_eraser()) {
        install({eraser_store, eraser_tile, vector_nop});
        impastostoreproc = nullptr;
        impastovectorproc = nullptr;
    }
}

// Needs a current brush, which it reads without a test.
void set_standard_store_level_procs() {
    constexpr ColorModifyProc kModifiers[] = {jitter_hsvcolor, jitter_rgbcolor, jitter_gradient, jitter_color_set};
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    ColorModifyProc& modifier = *glbUmbrane.colormodifyproc;
    locmodifyproc = brush.jitter > 0 ? jitter_location : nullptr;
    // A type outside 0 to 3 leaves the modifier already in force, which is then recorded as the
    // standard one.
    if (brush.color_variability_type >= 0 && brush.color_variability_type < static_cast<int>(std::size(kModifiers)))
        modifier = kModifiers[brush.color_variability_type];
    *glbUmbrane.standard_colormodifyproc = modifier;
    // The standard modifier is recorded before this, so it survives the swap. A modifier that
    // reports itself inactive gives way to the gradation, or to none when nothing drives the
    // gradation.
    if (modifier && !modifier(kIsActive, nullptr, nullptr))
        modifier = brush.graduation_animator == Animator::None ? nullptr : gradation_color;
    updateproc = glbFunc.Umbrane_draw_picture;
}
