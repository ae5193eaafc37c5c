// Telling the raster library how a layer or a shape lies on what is below it. Use the combine procedure right after.
#pragma once

#include "Platform/Basics/Types.h"
#include "RIPLib/Source/Combine/CombineProcedures.h"

struct layer;
struct picture;
struct shape;

// With alpha, the procedure also builds the transparency of what it is laid on.
void float_combine_setup(const layer* item, bool alpha);
void float_combine_setup_shapes(const shape* item, bool stroke);

// Whether the picture is a layer that adds its pigment to what lies below.
bool adds_pigment(const picture& p);
// Whether it is a layer whose paint only darkens what lies below: white shows nothing there.
bool darkens(const picture& p);

// Combines a row with the current procedure; x and y place its first pixel for methods that depend on the position.
void combine_row(uint32_t* destination, const uint32_t* source, int count, int x, int y);

// The same for one pixel of a layer, which comes to lie on the destination.
void pixel_combine(picture* item, uint32_t* destination, uint32_t* source);

// The plain method's procedures, by the name that documents know them by.
inline constexpr CombineProcedure fc_max_mask_flat = RIP_fc_max_mask_flat;
inline constexpr CombineProcedure fc_max_mask_norm = RIP_fc_max_mask_norm;
inline constexpr CombineProcedure fc_max_mask_inv = RIP_fc_max_mask_inv;
inline constexpr CombineProcedure fc_opacity_mask_flat = RIP_fc_opacity_mask_flat;
inline constexpr CombineProcedure fc_opacity_mask_norm = RIP_fc_opacity_mask_norm;
inline constexpr CombineProcedure fc_opacity_mask_inv = RIP_fc_opacity_mask_inv;
