// A round brush of radius 10 that covers fully and follows nothing.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"

inline BrushDefinitionRecord plain_brush() {
    BrushDefinitionRecord b;
    b.version_number = 10;
    b.pen_type = PenMethod::Opacity;
    b.radius = 10;
    b.min_radius_fraction = 1;
    b.radius_log = 1.05f;
    b.thinness = 1;
    b.profile = DabProfile::Cubic;
    b.opacity = 1;
    b.grain = 1;
    b.advance = 0.25f;
    b.min_advance = 0.5f;
    b.resat = 1;
    b.boost = 1;
    b.factor = 1;
    b.speckle_scale = 1;
    // Steps through the fields by address, so the animators from radius_animator to
    // volume_animator must stay adjacent int8_t members in that order. A different field placed
    // between them would be overwritten too.
    for (int8_t* animator = &b.radius_animator; animator <= &b.volume_animator; ++animator)
        *animator = Animator::None;
    return b;
}
