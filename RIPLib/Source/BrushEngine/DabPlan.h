// All that shapes the dabs of a brush. Whoever builds dabs sees this and not the brush: a setting that isn't in the
// plan can't shape them, and when the plan is another one, so are the dabs.
#pragma once

#include "Platform/Basics/Types.h"

#include <vector>

struct BrushDefinitionRecord;

// A captured dab: bytes of coverage.
struct DabPicture {
    int columns = 0, rows = 0;
    std::vector<uint8_t> bytes;

    bool operator==(const DabPicture&) const = default;
};

// What only dabs of bristles have.
struct BristlePlan {
    float radius = 0; // of the largest dab
    float factor = 0;
    float rand_rad = 0;
    float speckle_scale = 0;
    float scale_size = 0;
    bool wet = false;

    bool operator==(const BristlePlan&) const = default;
};

struct DabPlan {
    // Sizes in pixels and angles in radians, 16.16: of each there is a pen. Image hoses and computed brushes lay no
    // dabs, and have none.
    std::vector<Fixed> radii, angles;
    int32_t dab_type = 0;
    int32_t profile = 0; // of the coverage, as it is drawn
    float thinness = 0;
    bool smooth_edge = false;
    BristlePlan bristles;
    DabPicture captured;

    bool operator==(const DabPlan&) const = default;
};

// Computed brushes and image hoses don't.
bool lays_built_dabs(const BrushDefinitionRecord&);
// penpic is the captured dab, or null.
DabPlan plan_dabs(const BrushDefinitionRecord&, const uint8_t* penpic);
// The shape alone, also of brushes that lay no dabs: for pictures of a tip.
DabPlan plan_tip(const BrushDefinitionRecord&, const uint8_t* penpic);

// A round tip whose edge is along the whole line as it is in a dab. Thick paint fills up as its relief does, and of a
// rake the same flag softens the sides.
bool keeps_edge(const BrushDefinitionRecord&);
// The same of a hard tip, one pixel soft.
bool has_smooth_edge(const BrushDefinitionRecord&);

// How large the brush paints, from its smallest size (0) to its largest (1).
double radius_at(const BrushDefinitionRecord&, double share);
