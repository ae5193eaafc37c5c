// Filters for a rectangle of a plane of floats: luminance from 0 to 1. The result replaces the input.
#pragma once

#include "RIPLib/Source/PicDB/FilterStages.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"

inline constexpr float kMaxLuminanceValue = 1.0f;

class CFloatDatabase {
public:
    // The work database is scratch of the same size. A radius of 0 does nothing.
    void Soften(const picture_database& target, const picture_database& work, const Rect* r, float radius,
                ProgressCallback);
    // amount x (0.5 - softened) + unfiltered; the backup receives the unfiltered rectangle.
    void Highpass(const picture_database& target, const picture_database& work, const picture_database& backup,
                  const Rect* r, float radius, float amount, ProgressCallback);
    // Dark lines where the plane changes, white elsewhere.
    void EdgeDetect(const picture_database& target, const Rect* r, float strength, ProgressCallback);
    // A cell above the first threshold becomes 1 when all its neighbours are above the second.
    void HysteresisThreshold(const picture_database& target, const Rect* r, float centre, float neighbours,
                             ProgressCallback);
};
