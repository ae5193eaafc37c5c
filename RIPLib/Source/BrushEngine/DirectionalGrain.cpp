/*
 * Paints a dab through paper grain that has been filtered with a 3 by 3 kernel, so that slopes
 * along the stroke show. The store renews the kernel when needed, fetches the paper under the
 * visible part of the dab, convolves it, and hands the result row by row to the current vector
 * procedure together with pixels, coverage and selection. The kernel and the grain and clone
 * buffers are shared state, so the kernel has to be computed before any convolution and the
 * buffers hold one dab at a time.
 */
#include "RIPLib/Source/BrushEngine/DirectionalGrain.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/CanvasVectors.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/BrushEngine/StrokeEntry.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "RIPLib/Source/BrushEngine/TileWalk.h"

#include <algorithm>
#include <cmath>

int16_t grain_direction_kernal[9];

namespace {
float installed_grain_direction = 0;
float installed_grain_direction_amount = 0;
} // namespace

void compute_grain_convolution(float direction, float amount) {
    const float c = std::cos(direction), s = std::sin(direction);
    float slope[9], sum = 0;
    for (int k = 0; k < 9; ++k) {
        // The distance of a neighbour from the centre, measured along the direction: for direction
        // 0 the columns get -1, 0 and 1. The centre itself gets 0, and since sine and cosine are
        // never both 0, the sum stays above 0.
        slope[k] = (k % 3 - 1) * c + (k / 3 - 1) * s;
        sum += std::abs(slope[k]);
    }
    // Dividing by the sum keeps the strength equal for all directions. For direction 0 and amount
    // 1 the sum is 6, so the outer columns weigh -2731 and 2731 and the centre 0; opposite
    // neighbours cancel on even paper.
    for (int k = 0; k < 9; ++k)
        grain_direction_kernal[k] = trueround((k == 4 ? 1 - amount : slope[k] * amount / sum) * 16384);
    installed_grain_direction = direction;
    installed_grain_direction_amount = amount;
}

// The result is packed without gaps, columns - 2 bytes to a row, which is how the store indexes
// it. Even paper under a pure slope kernel gives 128; a rise from 0 to 255 across the direction-0
// kernel gives 3 * 255 * 2731 >> 14, or 127, and so 255.
void grain_convolve(const uint8_t* source, int16_t rows, int16_t columns, uint8_t* destination) {
    for (int r = 0; r < rows - 2; ++r) {
        for (int c = 0; c < columns - 2; ++c) {
            const uint8_t* corner = source + r * columns + c;
            int32_t sum = 0;
            for (int k = 0; k < 9; ++k)
                sum += corner[k / 3 * columns + k % 3] * grain_direction_kernal[k];
            *destination++ = static_cast<uint8_t>(std::clamp(((sum + 2048) >> 14) + 128, 0, 255));
        }
    }
}

void dirgrain_store(const pen_header* dab, Point point, const FixedPoint*, picture* target, BrushStateRec* state) {
    move_roundings_on();
    if (running.direction != installed_grain_direction || installed_grain_direction_amount != 1)
        compute_grain_convolution(running.direction, static_cast<float>(running.pressure) / 65536);
    update_clone_offsets(point, false);
    update_grain_offsets();

    const PictureView view = glbFunc.view_picture(target);
    Rect whole;
    get_pen_rect(dab, point, &whole);
    // Clipped to the picture, while the unclipped rectangle is kept to find the place in the dab:
    // with a left edge of -3, column_in_dab is 3 and three coverage bytes are skipped in a row.
    const Rect part = {std::max<int16_t>(whole.top, 0), std::max<int16_t>(whole.left, 0),
                       std::min(whole.bottom, view.height), std::min(whole.right, view.width)};
    const int width = part.right - part.left, height = part.bottom - part.top;
    if (!clone_buf || !grain_buf_1 || !grain_buf_2 || width <= 0 || height <= 0 || !view.color) return;
    if (state->clone_color) glbFunc.clone_screen_update(point);
    glbFunc.zelkTouchCanvas();
    touch_for_paint(part, target, kColorPlane);

    // The paper with a border of one pixel.
    const bool random = glbUmbrane.bdef->behavior_flags & BehaviorFlag::RandomGrainLookup;
    for (int i = 0; i < height + 2; ++i) {
        const int row = part.top - 1 + i, column = part.left - 1;
        uint8_t* out = grain_buf_1 + i * (width + 2);
        if (random)
            std::copy_n(brush_get_grain(column, row, width + 2), width + 2, out);
        else
            glbFunc.grain_get(static_cast<int16_t>(row), static_cast<int16_t>(column), static_cast<int16_t>(width + 2),
                              out);
    }
    grain_convolve(grain_buf_1, static_cast<int16_t>(height + 2), static_cast<int16_t>(width + 2), grain_buf_2);

    pb_get_rect(view.color, &part, clone_buf);
    // Unless the target has a separate selection that can be buffered, the selection is taken from
    // the pixels' own rows.
    const uint32_t* selection = clone_buf;
    if (state->masked_target && clone_buf2) {
        for (int row = 0; row < height; ++row)
            glbFunc.zelkGetPictureRow(target, kSelectionRows, static_cast<int16_t>(part.top + row), part.left,
                                      static_cast<int16_t>(width), clone_buf2 + row * width);
        selection = clone_buf2;
    }
    for (int row = 0; row < height; ++row) {
        const int row_in_dab = part.top - whole.top + row, column_in_dab = part.left - whole.left;
        VectorBrushMessage run{.kind = static_cast<uint16_t>(state->mask_mode | MessageFlag::Grain),
                               .count = static_cast<int16_t>(width),
                               .pixels = clone_buf + row * width,
                               .coverage = dab->coverage() + row_in_dab * dab->ncols + column_in_dab,
                               .grain_row = grain_buf_2 + row * width,
                               .selection_row = selection + row * width,
                               .x = part.left,
                               .y = static_cast<int16_t>(part.top + row),
                               .rounding = rounding_in_dab(row_in_dab, column_in_dab)};
        vectorproc(&run, state);
    }
    // The runs have changed clone_buf in place, so the whole part goes back in one piece.
    pb_put_rect(view.color, &part, clone_buf);
}
