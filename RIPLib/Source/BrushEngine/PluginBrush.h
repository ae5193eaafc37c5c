// What plug-in brushes may use of the dab engine: a table of functions in a fixed order, and the brush's settings as
// one record of fixed layout.
#pragma once

#include "RIPLib/Source/BrushEngine/PenType.h"
#include "RIPLib/Source/BrushEngine/StrokeEntry.h"

#include <cstddef>

using SuiteEntry = void (*)();

// Each entry has the type of its function. The host fills entries 0, 30 and 32 itself.
struct AIBrushSuite {
    SuiteEntry entries[35] = {};
};
void BrushEngine_zelkBrushInit(AIBrushSuite*);

inline constexpr int32_t kBadParameter = 'PARM';

// Which store and tile procedures come with a vector procedure.
enum BrushOtherProcTypes : int16_t {
    kPenProcs = 1,
    kPenGrainProcs,
    kCloneProcs,
    kCloneGrainProcs,
    kWetProcs,
    kMaskProcs,
    kMaskGrainProcs,
    kVectorProcAlone,
};
int32_t set_vector_proc(VectorProc, BrushOtherProcTypes);

int32_t zelkGetPictureUpdateProc(UpdateProc*);
int32_t zelkSetPictureUpdateProc(UpdateProc);

#pragma pack(push, 2)
// Settings are 16.16 numbers unless their name or width says otherwise.
struct BrushParams {
    uint32_t color = 0;
    uint32_t bkg_color = 0;
    uint32_t paper_color = 0;
    Fixed grain = 0;
    uint16_t mask_mode = 0;
    Fixed opacity = 0;
    uint8_t digital_wet = 0;
    uint8_t clone_sample = 0;
    uint8_t random_clone = 0;
    Fixed radius_log = 0;
    Fixed base_angle = 0;
    Fixed thinness = 0;
    int16_t profile = 0;
    uint8_t clone_type = 0;
    uint8_t clone_flags = 0;
    Fixed delta_angle = 0;
    Fixed min_angle = 0;
    Fixed factor = 0;
    Fixed rand_rad = 0;
    Fixed speckle_scale = 0;
    Fixed scale_size = 0;
    uint16_t behavior_flags = 0;
    Fixed advance = 0;
    Fixed min_advance = 0;
    Fixed jitter = 0;
    Fixed h_jitter = 0;
    Fixed s_jitter = 0;
    Fixed v_jitter = 0;
    int8_t animators[11] = {}; // radius, jitter, grain, colour, opacity, angle, bleed, resaturation, three ranks
    int16_t clone_jitter_amount = 0;
    int16_t clone_jitter_time_threshold = 0;
    int16_t njitter = 0;
    uint16_t well = 0; // how much the brush keeps of its last colour
    uint16_t bleed = 0;
    uint8_t pressure_radius = 0;
    uint8_t wet = 0;
    Fixed wet_fringe = 0;
    int16_t post_diffuse = 0;
    int16_t tapering_resat = 0;
    Fixed contact_angle = 0;
    Fixed bristle_scale = 0;
    Fixed turn = 0;
    int16_t stroke_type = 0;
};
#pragma pack(pop)
static_assert(offsetof(BrushParams, opacity) == 18 && offsetof(BrushParams, radius_log) == 26 &&
              offsetof(BrushParams, behavior_flags) == 66 && offsetof(BrushParams, animators) == 92 &&
              offsetof(BrushParams, wet_fringe) == 116 && sizeof(BrushParams) == 138);
int32_t zelkGetBrushParams(BrushParams*);
