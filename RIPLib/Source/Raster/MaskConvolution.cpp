/*
 * Blurs 8-bit coverage masks in place by repeated 1-2-1 passes, so the number of passes grows with
 * the logarithm of the size. Passes turns a 16.16 size into the list of distances, and both blurs
 * walk it alike: the whole passes first, then one blended by the fraction. Defocus goes down the
 * columns into a scratch mask and along the rows back, while MotionBlur samples along an angle and
 * alternates between two buffers. The sidebearing functions tell the margin, which has to be part
 * of the mask before it is blurred.
 */
#include "RIPLib/Source/Raster/PictureBuffers.h"

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <utility>

namespace {
// Blurs are made of passes whose taps lie 1, 2, 4... pixels apart, and a last one that counts by the fraction.
struct Passes {
    int16_t whole;    // passes at distances 1, 2, ... 2^(whole - 1)
    int16_t last;     // distance of the last pass
    int32_t fraction; // of 65536
    // The size must be above 0 for the logarithm; both blurs return early otherwise. A size of 3.0
    // has the logarithm 1.585 or so: one whole pass at distance 1, then a last pass at distance 2
    // that counts for about 58 percent. At 1.0 the fraction is 0 and nothing changes.
    explicit Passes(Fixed size) {
        const Fixed log = DoubleToFixed(std::log(size / 65536.0) / std::log(2.0));
        whole = static_cast<int16_t>(log >> 16);
        fraction = log & 0xFFFF;
        // Below 1.0 the logarithm is rounded down to a negative whole, which is no valid shift
        // count.
        last = whole < 0 ? 0 : static_cast<int16_t>(1 << whole);
    }
};

uint8_t Blend(int32_t old, int32_t blurred, int32_t fraction) {
    // A fraction of 65536 gives blurred exactly and 0 gives old. From 200 towards 100 at 32768 the
    // result is 150.
    return static_cast<uint8_t>(old + ((blurred - old) * fraction >> 16));
}

// One row of the 1-2-1 kernel with taps d entries away; beyond the ends there is no coverage. store gets each entry's
// index and value.
template <typename Store>
void ConvolveRow(const uint8_t* row, int32_t length, int32_t d, Store store) {
    for (int32_t i = 0; i < length; ++i) {
        // With d = 1 a row of 255s falls to 191 at its first entry. The row must not be the one
        // that store writes, or row[i - d] would already be blurred.
        const int32_t before = i >= d ? row[i - d] : 0, after = i + d < length ? row[i + d] : 0;
        store(i, (before + 2 * row[i] + after) >> 2);
    }
}

// The vertical half of a pass, from the mask into the other one; by rows, for the memory's sake.
void ConvolveColumns(const CMask8& mask, CMask8& temp, int32_t d) {
    const int32_t width = mask.Width(), height = mask.Height();
    for (int32_t y = 0; y < height; ++y) {
        const uint8_t* row = mask.RowPointer(y);
        const uint8_t* above = y >= d ? mask.RowPointer(y - d) : nullptr;
        const uint8_t* below = y + d < height ? mask.RowPointer(y + d) : nullptr;
        uint8_t* out = temp.RowPointer(y);
        for (int32_t x = 0; x < width; ++x)
            out[x] = static_cast<uint8_t>(((above ? above[x] : 0) + 2 * row[x] + (below ? below[x] : 0)) >> 2);
    }
}

int16_t Margin(Fixed reach) { return static_cast<int16_t>((reach >> 16) + 1); }
Fixed WithReserve(Fixed size) { return size + (size >> 2); }
} // namespace

// A radius of 4.0 becomes 5.0 with the reserve of a quarter, then 6 whole pixels.
int16_t CMask8::DefocusSidebearing(Fixed radius) { return radius == 0 ? 0 : Margin(WithReserve(radius)); }

void CMask8::Defocus(Fixed radius) {
    if (radius <= 0) return;
    const Passes passes(radius);
    const CRect size(0, 0, height_, width_);
    CMask8 temp(&size);
    // Without scratch memory the mask stays unblurred.
    if (!temp.RowPointer(0)) return;
    for (int i = 0; i < passes.whole; ++i)
        DefocusConvolution(&temp, static_cast<int16_t>(1 << i));
    InterpolatedDefocusConvolution(&temp, passes.last, passes.fraction);
}

void CMask8::DefocusConvolution(CMask8* temp, int16_t d) {
    ConvolveColumns(*this, *temp, d);
    for (int32_t y = 0; y < height_; ++y) {
        uint8_t* out = RowPointer(y);
        ConvolveRow(temp->RowPointer(y), width_, d, [out](int32_t x, int32_t v) { out[x] = static_cast<uint8_t>(v); });
    }
}

void CMask8::InterpolatedDefocusConvolution(CMask8* temp, int16_t d, int32_t fraction) {
    // The column half writes only to temp, so this mask still holds the unblurred values that
    // Blend takes as old.
    ConvolveColumns(*this, *temp, d);
    for (int32_t y = 0; y < height_; ++y) {
        uint8_t* out = RowPointer(y);
        ConvolveRow(temp->RowPointer(y), width_, d, [=](int32_t x, int32_t v) { out[x] = Blend(out[x], v, fraction); });
    }
}

void CMask8::MotionBlurSidebearing(Fixed length, Fixed angle, int16_t& horizontal, int16_t& vertical) {
    horizontal = vertical = 0;
    if (length == 0) return;
    const double radians = angle / 65536.0;
    // The absolute value gives a usable margin whichever way the angle points.
    const auto reach = [length](double part) { return std::abs(ZFixMul(WithReserve(length), DoubleToFixed(part))); };
    horizontal = Margin(reach(std::cos(radians)));
    vertical = Margin(reach(std::sin(radians)));
}

void CMask8::MotionBlur(Fixed length, Fixed angle) {
    if (length <= 0) return;
    const Passes passes(length);
    const CRect size(0, 0, height_, width_);
    CMask8 other(&size);
    if (!other.RowPointer(0)) return;
    // Each pass goes from one buffer to the other; the result ends in this mask's own memory.
    CMask8 *from = this, *to = &other;
    // A pass reads neighbours of pixels it has already written, so it needs a separate target.
    // After an odd number of whole passes the last one writes into this mask; otherwise it writes
    // into the other, and Copy brings the result back.
    for (int i = 0; i < passes.whole; ++i) {
        from->MotionBlurConvolution(to, static_cast<int16_t>(1 << i), angle);
        std::swap(from, to);
    }
    from->InterpolatedMotionBlurConvolution(to, passes.last, angle, passes.fraction);
    if (to != this) to->Copy(this);
}

int16_t CMask8::GetSymmetricSumInterpolated(int16_t x, int16_t y, Fixed dx, Fixed dy) const {
    // The cells of the two samples mirror each other, so that opposite corners share a weight.
    const auto split = [](int32_t at, Fixed d, int32_t& a, int32_t& b) {
        // For x = 10 and dx = 2.25 the samples lie at 12.25 and 7.75: a is 12, b is 7, and columns
        // 13 and 7 both weigh a quarter. For dx = -2.25 the two cells change places and the weight
        // becomes three quarters.
        const int32_t whole = std::abs(d) >> 16, fraction = std::abs(d) & 0xFFFF;
        a = d >= 0 ? at + whole : at - whole - 1;
        b = d >= 0 ? at - whole - 1 : at + whole;
        return d >= 0 ? fraction : 65536 - fraction;
    };
    int32_t xa, xb, ya, yb;
    const int32_t fx = split(x, dx, xa, xb), fy = split(y, dy, ya, yb);
    const auto outside = [&](int32_t cx, int32_t cy) { return cx < 0 || cy < 0 || cx >= width_ || cy >= height_; };
    const bool a_out = outside(xa, ya), b_out = outside(xb, yb);
    if (a_out && b_out) return 0;
    const auto corner = [&](bool cell_out, int32_t cx, int32_t cy) -> int32_t {
        // A cell that starts inside can still reach one column or row past the end; such corners
        // count as 0.
        return cell_out || cx >= width_ || cy >= height_ ? 0 : RowPointer(cy)[cx];
    };
    const int32_t s00 = corner(a_out, xa, ya) + corner(b_out, xb + 1, yb + 1);
    const int32_t s10 = corner(a_out, xa + 1, ya) + corner(b_out, xb, yb + 1);
    const int32_t s01 = corner(a_out, xa, ya + 1) + corner(b_out, xb + 1, yb);
    const int32_t s11 = corner(a_out, xa + 1, ya + 1) + corner(b_out, xb, yb);
    const int32_t left = s00 + ((s01 - s00) * fy >> 16), right = s10 + ((s11 - s10) * fy >> 16);
    // Two samples of up to 255 add up to 510, more than a byte holds.
    return static_cast<int16_t>(left + ((right - left) * fx >> 16));
}

void CMask8::MotionBlurConvolution(CMask8* dest, int16_t d, Fixed angle) const {
    // The full fraction makes Blend return the blurred value alone.
    InterpolatedMotionBlurConvolution(dest, d, angle, 65536);
}

void CMask8::InterpolatedMotionBlurConvolution(CMask8* dest, int16_t d, Fixed angle, int32_t fraction) const {
    const double radians = static_cast<float>(angle / 65536.0);
    // The direction has length 1 in 16.16, so a whole distance keeps the format: angle 0 with d =
    // 4 gives dx = 4.0.
    const Fixed dx = DoubleToFixed(std::cos(radians)) * d, dy = DoubleToFixed(std::sin(radians)) * d;
    for (int32_t y = 0; y < height_; ++y) {
        const uint8_t* from = RowPointer(y);
        uint8_t* to = dest->RowPointer(y);
        for (int32_t x = 0; x < width_; ++x) {
            const int32_t sum = GetSymmetricSumInterpolated(static_cast<int16_t>(x), static_cast<int16_t>(y), dx, dy);
            to[x] = Blend(from[x], (2 * from[x] + sum) >> 2, fraction);
        }
    }
}
