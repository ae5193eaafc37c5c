/*
 * Softens a line of heights with one running sum, so that a wide blur costs no more than a narrow
 * one, and stores lines that at least touch the plane.
 */
#include "Source/Distortion/BoxBlur.h"

#include "Source/Document/Picture.h"

// Takes the whole part of a 16.16 radius: 2 gives 4, and 10 gives 10 + 2 * 7 = 24.
int soften_sidebearing(Fixed radius) {
    const int whole = radius >> 16;
    return whole <= 2 ? 2 * whole : whole + 2 * (71 * whole / 100);
}

void soften_1d(const uint32_t* in, uint32_t* out, int count, int width) {
    if (!in || !out || width < 1 || count < width) return;
    const int half = width / 2;
    uint32_t sum = 0;
    for (int i = 0; i < width - 1; ++i)
        sum += in[i];
    for (int j = half; j < count - half; ++j) {
        sum += in[j - half + width - 1];
        // Negative heights add up correctly in unsigned arithmetic, and the cast brings the sign
        // back. The lines must not overlap, as in[j - half] is read after out[j] is written.
        out[j] = static_cast<int32_t>(sum) / width;
        sum -= in[j - half];
    }
}

void xpb_put(picture* p, int height, int width, int row, int column, int count, const uint32_t* values) {
    if (p && values && row >= 0 && row < height && column < width && column + count >= 1)
        p->mosaic_plane->pb_put(row, column, count, values);
}

void xpb_put_column(picture* p, int height, int width, int row, int column, int count, const uint32_t* values) {
    if (p && values && column >= 0 && column < width && row < height && row + count >= 1)
        p->mosaic_plane->pb_put_column(row, column, count, values);
}
