// Soften, high-pass and sharpen for a rectangle of a picture's pixels, of one of its 8-bit masks, or of its
// transparency alone.
//
// All databases have the picture's size. The target holds the input, also around the rectangle, and receives the
// result inside it; the work database is scratch; the backup receives the unfiltered rectangle. A radius of 0 does
// nothing. `top`: the top byte is filtered with the colours.
#pragma once

#include "RIPLib/Source/PicDB/FilterStages.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"

class CPixelDatabase {
public:
    void Soften(picture*, const picture_database& target, const picture_database& work, const Rect* r, float radius,
                ProgressCallback, bool top);
    void SoftenUserMask(picture*, const picture_database& target, const picture_database& work, const Rect* r,
                        float radius, ProgressCallback);
    void SoftenAlpha(picture*, const picture_database& target, const picture_database& work, const Rect* r,
                     float radius, ProgressCallback);
    // Colours count by their opacity.
    void MaskedSoften(picture*, const picture_database& target, const picture_database& work, const Rect* r,
                      float radius, ProgressCallback);

    // What differs from its surroundings, around 128.
    void Highpass(picture*, const picture_database& target, const picture_database& work,
                  const picture_database& backup, const Rect* r, float radius, ProgressCallback, bool top);
    void HighpassUserMask(picture*, const picture_database& target, const picture_database& work,
                          const picture_database& backup, const Rect* r, float radius, ProgressCallback);
    void HighpassAlpha(picture*, const picture_database& target, const picture_database& work,
                       const picture_database& backup, const Rect* r, float radius, ProgressCallback);

    // highlight and shadow: how much of the difference is added where a pixel is lighter or darker than around it.
    void Sharpen(picture*, const picture_database& target, const picture_database& work, const picture_database& backup,
                 const Rect* r, float radius, float highlight, float shadow, bool red, bool green, bool blue,
                 ProgressCallback, bool top);
    void SharpenUserMask(picture*, const picture_database& target, const picture_database& work,
                         const picture_database& backup, const Rect* r, float radius, float highlight, float shadow,
                         ProgressCallback);
    void SharpenAlpha(picture*, const picture_database& target, const picture_database& work,
                      const picture_database& backup, const Rect* r, float radius, float highlight, float shadow,
                      ProgressCallback);

    // How many pixels beyond a shape its softened form reaches.
    static int16_t SoftenSidebearing(float radius);
};
