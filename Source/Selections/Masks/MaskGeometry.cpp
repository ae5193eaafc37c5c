// Flipping, turning and scaling channels and layer masks.
#include "Platform/Basics/Rounding.h"
#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "Source/CanvasOps/Engines/Resample.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"

#include <numbers>

namespace {

using byte_row = std::vector<uint8_t>;

// Gives a mask new pixels of a size. Each of its old rows may be changed, and says where it goes.
bool remake(user_mask& mask, int rows, int columns, int height, int width, uint8_t fill,
            const std::function<int(int y, byte_row& row)>& place) {
    // The new pixels are built apart and put in place at the end, so when they cannot be made the
    // mask keeps its old ones and the result is false. Places that no row reaches keep the fill.
    picture_database made;
    if (!new_mask_database(made, mask.pixels.owner(), height, width, fill)) return false;
    byte_row row;
    for (int y = 0; y < rows; ++y) {
        // Sized anew for each row, because place may have made it longer or shorter; it is written
        // at the length that place leaves.
        row.resize(columns);
        get_mask_span_packed(&mask, y, 0, columns, row.data());
        const int to = place(y, row);
        made->pb_put_mask_packed(to, 0, static_cast<int>(row.size()), row.data());
    }
    mask.pixels = made;
    return true;
}

// Moves a row right by a fractional offset, mixing each value with its left neighbor. An offset of
// 2.25 puts 100, 200 at places 2 and 3 as 100 and 175. The first value is not mixed with the fill,
// and what falls outside count is cut off.
byte_row skew_mask(const byte_row& in, int count, double offset, uint8_t fill) {
    // Rounded down and not toward zero, so that the fraction is never negative: -0.25 becomes -1
    // and 0.75.
    const int whole = Truncate(std::floor(offset)), end = std::min<int>(whole + std::ssize(in), count);
    const double fraction = offset - whole;
    byte_row out(count, fill);
    for (int i = std::max(whole, 0), j = i - whole; i < end; ++i, ++j)
        out[i] = j == 0 ? in[0] : static_cast<uint8_t>(in[j] + (in[j - 1] - in[j]) * fraction);
    return out;
}

void skew_columns(user_mask& mask, int rows, int width, int height, double first, double step, uint8_t fill) {
    picture_database made;
    if (!new_mask_database(made, mask.pixels.owner(), height, width, fill)) return;
    // Holds the old column when read and the new one when written, so it needs the longer of the
    // two.
    std::vector<uint32_t> column(std::max(rows, height));
    for (int x = 0; x < width; ++x) {
        mask.pixels->pb_get_mask_column(0, x, rows, column.data(), 0);
        std::ranges::copy(skew_mask({column.begin(), column.begin() + rows}, height, first + x * step, fill),
                          column.begin());
        made->pb_put_mask_column(0, x, height, column.data(), 0);
    }
    mask.pixels = made;
}

} // namespace

bool user_mask::FlipHorizontal(int height, int width) {
    return remake(*this, height, width, height, width, Outside(),
                  [](int y, byte_row& row) { return std::ranges::reverse(row), y; });
}

bool user_mask::FlipVertical(int height, int width) {
    return remake(*this, height, width, height, width, Outside(), [=](int y, byte_row&) { return height - 1 - y; });
}

// Turns by three skews: rows by the tangent of half the angle, columns by the sine, then rows
// again. The tangent grows without limit toward a half turn, so beyond a quarter turn the mask is
// first turned by 180 degrees exactly: 170 degrees becomes a half turn and -10.
void user_mask::Rotate(double angle, Rect* rect, uint8_t fill) {
    using std::numbers::pi;
    angle = std::remainder(angle, 2 * pi);
    const bool half_turn = std::abs(angle) > pi / 2;
    if (half_turn) angle -= std::copysign(pi, angle);
    const int w = RectWidthOf(*rect), h = RectHeightOf(*rect);
    const double s = std::sin(angle), c = std::cos(angle), t = std::tan(angle / 2), ta = std::abs(t);
    // Room for each skew. For 100 by 50 at 30 degrees, w1 is 114, h2 is 94 and w2 is 112.
    const int w1 = Truncate(ta * h + w + 1), h2 = Truncate(std::abs(s) * w + c * h + 1),
              w2 = Truncate(std::abs(s) * h + c * w + 1);
    remake(*this, h, w, h, w1, fill, [&](int y, byte_row& row) {
        // The half turn changes y before the offset is worked out from it. With a negative angle
        // the offsets fall from row to row, so they start at (h - 1) * ta to end at 0.
        if (half_turn) y = h - 1 - y, std::ranges::reverse(row);
        row = skew_mask(row, w1, (angle >= 0 ? 0 : (h - 1) * ta) + y * t, fill);
        return y;
    });
    skew_columns(*this, h, w1, h2, angle >= 0 ? (w - 1) * s : s * ta * (h - 1), -s, fill);
    remake(*this, h2, w1, h2, w2, fill, [&](int y, byte_row& row) {
        row = skew_mask(row, w2, (angle >= 0 ? 0 : ta * (h2 - 1)) - t * s * (w - 1) + y * t, fill);
        return y;
    });
    const int x = (rect->left + rect->right) / 2, y = (rect->top + rect->bottom) / 2;
    SetRect(rect, x - w2 / 2, y - h2 / 2, x + w2 / 2, y + h2 / 2);
}

// The new mask is as wide on both sides of the axis, so it can hold the mirrored one. With 100
// columns and the axis 30 from the left, the width becomes 140, the 40 added columns follow the
// reversed row, and the left edge moves out by 40. With the axis at 70 they go before it, and the
// left edge stays.
void layer_mask::FlipHorizontal(int axis) {
    const int w = RectWidthOf(mask_rect), h = RectHeightOf(mask_rect), before = axis - GetFullRect().left;
    const int width = 2 * std::max(before, w - before);
    remake(*this, h, w, h, width, Outside(), [&](int y, byte_row& row) {
        std::ranges::reverse(row);
        row.insert(2 * before > w ? row.begin() : row.end(), width - w, Outside());
        return y;
    });
    if (2 * before <= w) mask_rect.left -= width - w;
    mask_rect.right = mask_rect.left + width;
}

void layer_mask::FlipVertical(int axis) {
    const int w = RectWidthOf(mask_rect), h = RectHeightOf(mask_rect), above = axis - GetFullRect().top;
    const int height = 2 * std::max(above, h - above);
    // Rows need no padding, as new pixels start out filled. For 100 rows made 140, row 0 goes to
    // 99, or to 139 if the axis lies past the middle.
    remake(*this, h, w, height, w, Outside(), [&](int y, byte_row&) { return (2 * above > h ? height : h) - 1 - y; });
    if (2 * above <= h) mask_rect.top -= height - h;
    mask_rect.bottom = mask_rect.top + height;
}

// Changes the rectangle only. The width is rounded by itself, as Resample does for the pixels:
// left 5 and width 9 at 0.5 give 3 and 5, whereas rounding the right edge would leave 4.
void layer_mask::scale(double x_factor, double y_factor) {
    const int left = Truncate(mask_rect.left * x_factor + 0.5), top = Truncate(mask_rect.top * y_factor + 0.5);
    SetRect(&mask_rect, left, top, left + Truncate(RectWidthOf(mask_rect) * x_factor + 0.5),
            top + Truncate(RectHeightOf(mask_rect) * y_factor + 0.5));
}

void layer_mask::Resample(double x_factor, double y_factor) {
    struct resize_vars {
        picture_database pixels;
        int width, row = 0;
    };
    const int rows = RectHeightOf(mask_rect), height = Truncate(rows * y_factor + 0.5);
    resize_vars from{pixels, RectWidthOf(mask_rect)}, to{{}, Truncate(from.width * x_factor + 0.5)};
    // Without memory neither pixels nor rectangle are changed, so they still match.
    if (!new_mask_database(to.pixels, pixels.owner(), height, to.width, Outside())) return;
    // Each call hands over the next row, counted in the structure behind the pointer, so rows must
    // be asked for from the top down.
    const row_callback getmaskscan = [](void* data, uint32_t* row) -> int16_t {
        auto& in = *static_cast<resize_vars*>(data);
        return in.pixels->pb_get_mask(in.row++, 0, in.width, row, 3, false), 0;
    };
    const row_callback putmaskscan = [](void* data, uint32_t* row) -> int16_t {
        auto& out = *static_cast<resize_vars*>(data);
        return out.pixels->pb_put_mask(out.row++, 0, out.width, row, 3, false), 0;
    };
    resizepic(true, rows, from.width, height, to.width, getmaskscan, &from, putmaskscan, &to, false, kMaskSamples, 0,
              0);
    pixels = to.pixels;
    // Comes last, since the sizes above were taken from the old rectangle.
    scale(x_factor, y_factor);
}
