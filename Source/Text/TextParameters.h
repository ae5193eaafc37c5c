// How a text is set and painted: what its controls change, and what undo and scripts keep of it.
#pragma once

#include "Source/Document/Outlines/FloatGeometry.h"

#include <string_view>

enum JustToolItems : int32_t { kJustifyLeft, kJustifyCentre, kJustifyRight };
enum BlurMethodItems : int32_t { kDefocusBlur, kMotionBlur };
enum ShadowToolItems : int32_t { kNoShadow, kDropShadow, kInsideShadow };
// Along a curve letters stay upright, turn as they are, or bend with it.
enum CurveToolItems : int32_t { kNoCurve, kUprightOnCurve, kTurnedOnCurve, kBentOnCurve };

// Of the letters, or of their shadow.
struct TStandardProperties {
    uint32_t colour = 0;
    float opacity = 1;
    int16_t method = 0; // one of layers
    float blur = 0;     // in picture pixels
    int32_t blur_method = kDefocusBlur;
    float direction = 0; // of a motion blur, in radians
};

struct text_parameters {
    Vector2D centre;    // where the first line and the curve begin
    char font[64] = {}; // the name stays when the font is not installed
    int32_t justification = kJustifyLeft;
    float point_size = 24;
    float ratio = 0.5f; // the share of the size that goes to the width
    float angle = 0;    // radians
    float slant = 0;
    float tracking = 0; // ems
    float leading = 1;
    int32_t shadow_method = kNoShadow;
    int32_t curve_mode = kNoCurve;
    float text_offset = 0; // a share of the curve's length
    TStandardProperties body, shadow;
    Vector2D shadow_offset{4, 4};

    void set_font(std::string_view name) {
        std::ranges::fill(font, '\0');
        name.copy(font, sizeof font - 1);
    }
};

// Both are false for what is not a number.
inline bool is_within(float value, float limit) { return std::abs(value) <= limit; }
inline bool is_place(Vector2D p) { return is_within(p.x, 32000) && is_within(p.y, 32000); }
