/*
 * Gives plug-in brushes a fixed table of engine functions and a copy of the brush's settings. The
 * host hands over a suite and BrushEngine_zelkBrushInit fills in its entries; a plug-in then uses
 * them to read or replace the engine's procedure pointers. set_vector_proc can bring a matching
 * store and tile procedure along. Replacements go into the same global pointers that set_pen_type
 * writes, so a later call of that may undo them.
 */
#include "RIPLib/Source/BrushEngine/PluginBrush.h"
#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CloneStore.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/BrushEngine/SpanProcedures.h"

#include <algorithm>

// The indexes are a contract with plug-ins: an entry must never move, and the gaps at 0, 30 and 32
// are left untouched for the host.
void BrushEngine_zelkBrushInit(AIBrushSuite* suite) {
    // The cast drops the function's type, so a caller must cast an entry back to its exact
    // signature before calling it.
    const auto entry = [](auto function) { return reinterpret_cast<SuiteEntry>(function); };
    SuiteEntry* e = suite->entries;
    e[1] = entry(get_vector_proc);
    e[2] = entry(set_vector_proc);
    e[3] = entry(get_store_proc);
    e[4] = entry(set_store_proc);
    e[5] = entry(get_color_modify_proc);
    e[6] = entry(set_color_modify_proc);
    e[7] = entry(get_loc_modify_proc);
    e[8] = entry(set_loc_modify_proc);
    e[9] = entry(get_general_procs);
    e[10] = entry(set_general_procs);
    e[11] = entry(get_pen_rect);
    e[12] = entry(set_wet_undo_context);
    e[13] = entry(get_clone_info);
    e[14] = entry(get_brush_buffers);
    e[15] = entry(brush_get_grain);
    e[16] = entry(get_brush_radius);
    e[17] = entry(get_stroke_direction);
    // This one comes from glbFunc and is copied as the table is filled, so glbFunc must be set up
    // before.
    e[18] = entry(glbFunc.clone_screen_update);
    e[19] = entry(update_grain_offsets);
    e[20] = entry(update_clone_offsets);
    e[21] = entry(for_all_pen_spans);
    e[22] = entry(animation_start);
    e[23] = entry(get_animation_fraction);
    e[24] = entry(well_init);
    e[25] = entry(well_preproc);
    e[26] = entry(well_postproc);
    e[27] = entry(clone_sample_color);
    e[28] = entry(enumerate_pattern_symmetries);
    e[29] = entry(enumerate_pattern_symmetries_fixed);
    e[31] = entry(zelkGetBrushParams);
    e[33] = entry(zelkGetPictureUpdateProc);
    e[34] = entry(zelkSetPictureUpdateProc);
}

// Returns 0, or kBadParameter for an unknown kind or a null procedure. With a null procedure the
// vector procedure in force stays, but the store and tile of the kind have been installed by then.
int32_t set_vector_proc(VectorProc proc, BrushOtherProcTypes kind) {
    struct Companions {
        StoreProc store;
        TileProc tile;
    };
    // Rows follow BrushOtherProcTypes from kPenProcs on: kCloneProcs is 3, so it takes row 2,
    // clone_store with regular_clone_tile. kVectorProcAlone has no row and must stay last in the
    // enumeration.
    constexpr Companions kCompanions[] = {
        {pen_store, regular_tile},         {pen_store, grain_tile},     {clone_store, regular_clone_tile},
        {clone_store, grain_clone_tile},   {wet_store, grain_wet_tile}, {pen_mask_store, regular_mask_tile},
        {pen_mask_store, grain_mask_tile},
    };
    if (kind < kPenProcs || kind > kVectorProcAlone) return kBadParameter;
    if (kind != kVectorProcAlone) {
        *glbUmbrane.storeproc = kCompanions[kind - kPenProcs].store;
        tileproc = kCompanions[kind - kPenProcs].tile;
    }
    if (!proc) return kBadParameter;
    vectorproc = proc;
    return 0;
}

int32_t zelkGetPictureUpdateProc(UpdateProc* out) {
    *out = updateproc;
    return 0;
}
// Holds until the next set_standard_store_level_procs, which installs the application's procedure
// again.
int32_t zelkSetPictureUpdateProc(UpdateProc proc) {
    updateproc = proc;
    return 0;
}

// Fills the whole record from two sources: the brush definition, and the running state for values
// such as colour, grain and opacity that change during a stroke. It is a copy, so a plug-in that
// changes it does not change the brush.
int32_t zelkGetBrushParams(BrushParams* out) {
    const BrushDefinitionRecord& b = *glbUmbrane.bdef;
    const BrushStateRec& s = *pBSR;
    // Fits a share into 16 bits. A full share is 65536 in 16.16, one too many, so it is clamped to
    // 65535. The well is the reverse of resat: 0.25 gives 0.75, or 49152.
    const auto fraction = [](float share) { return static_cast<uint16_t>(std::clamp(to_fixed(share), 0, 0xFFFF)); };
    *out = {
        .color = s.color,
        .bkg_color = s.bkg_color,
        .paper_color = s.paper_color,
        .grain = s.grain,
        .mask_mode = s.mask_mode,
        .opacity = s.opacity,
        .digital_wet = s.digital_wet,
        .clone_sample = b.clone_sample,
        .random_clone = s.random_clone,
        .radius_log = to_fixed(b.radius_log),
        .base_angle = to_fixed(b.base_angle),
        .thinness = to_fixed(b.thinness),
        .profile = static_cast<int16_t>(b.profile),
        .clone_type = b.clone_type,
        .clone_flags = b.clone_flags,
        .delta_angle = to_fixed(b.delta_angle),
        .min_angle = to_fixed(b.min_angle),
        .factor = to_fixed(b.factor),
        .rand_rad = to_fixed(b.rand_rad),
        .speckle_scale = to_fixed(b.speckle_scale),
        .scale_size = to_fixed(b.scale_size),
        .behavior_flags = static_cast<uint16_t>(b.behavior_flags),
        .advance = to_fixed(b.advance),
        .min_advance = to_fixed(b.min_advance),
        .jitter = to_fixed(b.jitter),
        .h_jitter = to_fixed(b.h_jitter),
        .s_jitter = to_fixed(b.s_jitter),
        .v_jitter = to_fixed(b.v_jitter),
        .animators = {b.radius_animator, b.jitter_animator, b.grain_animator, b.graduation_animator, b.opacity_animator,
                      b.angle_animator, b.bleed_animator, b.resat_animator, b.rank1_animator, b.rank2_animator,
                      b.rank3_animator},
        .clone_jitter_amount = b.clone_jitter_amount,
        .clone_jitter_time_threshold = b.clone_jitter_time_threshold,
        .njitter = b.njitter,
        .well = fraction(1 - b.resat),
        .bleed = fraction(b.bleed),
        .pressure_radius = b.pressure_radius,
        .wet = b.wet,
        .wet_fringe = to_fixed(b.wet_fringe),
        .post_diffuse = b.post_diffuse,
        .tapering_resat = b.tapering_resat,
        .contact_angle = to_fixed(b.contact_angle),
        .bristle_scale = to_fixed(b.bristle_scale),
        .turn = to_fixed(b.turn),
        .stroke_type = b.stroke_type,
    };
    return 0;
}
