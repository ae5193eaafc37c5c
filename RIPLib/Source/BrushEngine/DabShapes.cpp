/*
 * Builds the 8-bit coverage masks of brush tips and paints 32-bit previews. dab_extent fixes the
 * box of pixels around the centre, make_dab allocates it zeroed, and the compute functions fill
 * it; make_pen picks among them by dab type. For a round tip, a pixel is mapped into the unit
 * disc, its distance from the centre comes from a shared table, and a Profile turns that into
 * coverage. Bristle tips scatter small discs from the shared speckles instead, which
 * install_speckle_fpu has to fill first. A null Dab means the allocation was refused.
 */
#include "RIPLib/Source/BrushEngine/DabShapes.h"
#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/WetRows.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "RIPLib/Source/Raster/VectorLength.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <new>
#include <numbers>
#include <optional>

SpeckleSet speckles;

namespace {

// Distances are in 2.14, while places are in 16.16, so a distance times 4 compares with kFixedOne.
constexpr int kRim = 16384; // a distance of 1.0
constexpr int kProfileSteps = 4096;

// Distances from the centre and the profiles over them, computed once.
struct StandardDab {
    // One quarter of the disc is enough, since the lookup drops the signs. 128 steps need 129
    // nodes, because interpolation reads the node after the last step.
    uint16_t distance[129][129];
    uint8_t profile[4][kProfileSteps + 1]; // Cusp, Cubic, Linear, Rounded

    StandardDab() {
        for (int16_t i = 0; i < 129; ++i)
            for (int16_t j = 0; j < 129; ++j)
                distance[i][j] = static_cast<uint16_t>(quick_length(i, j) >> 9);
        for (int k = 0; k <= kProfileSteps; ++k) {
            const double t = double(k) / kProfileSteps;
            // Halfway to the rim, at t = 0.5, these give 0.25, 0.5, 0.5 and 0.75, stored as 64,
            // 128, 128 and 191. The order has to match the profile numbers, as Profile indexes
            // with profile_ - 1.
            const double heights[4] = {(1 - t) * (1 - t), 2 * t * t * t - 3 * t * t + 1, 1 - t, 1 - t * t};
            for (int p = 0; p < 4; ++p)
                profile[p][k] = RoundHalfUp<uint8_t>(255 * std::clamp(heights[p], 0.0, 1.0));
        }
    }
};

const StandardDab& standard_dab() {
    static const StandardDab made;
    return made;
}

// The distance of a point from the centre of the unit disc, kRim from its rim on.
int standard_dab_lookup(const StandardDab& standard, Fixed x, Fixed y) {
    const int64_t h = std::abs(int64_t{x}), v = std::abs(int64_t{y});
    // This test also guards the table: below kFixedOne the column and row are at most 127, so the
    // reads at +1 stay inside.
    if (h >= kFixedOne || v >= kFixedOne) return kRim;
    const auto column = static_cast<int>(h >> 9), row = static_cast<int>(v >> 9);
    // The low 9 bits are the way to the next node. For x = 0x8100 the column is 64 and right is
    // 256, halfway between nodes 64 and 65.
    const auto right = static_cast<int>(h & 511), down = static_cast<int>(v & 511);
    const uint16_t* above = standard.distance[row] + column;
    const uint16_t* below = standard.distance[row + 1] + column;
    const int upper = above[0] * (512 - right) + above[1] * right;
    const int lower = below[0] * (512 - right) + below[1] * right;
    // Both mixes carry a factor of 512, hence the shift by 18. The second product can pass 32
    // bits, so it is taken in 64.
    return static_cast<int>((int64_t{upper} * (512 - down) + int64_t{lower} * down) >> 18);
}

struct WaterTable {
    // Coverage by the distance inwards from the rim in sixteenths of a pixel: 512 entries reach 32
    // pixels deep.
    uint8_t values[512];
    explicit WaterTable(double width) {
        for (int k = 0; k < 512; ++k)
            values[k] = water_profile(k * 0.0625, width);
    }
};

constexpr double kWidestLine = 9; // the radius of tips whose stroke is a line, not a wash

// The dark rim of a narrow tip is thinner than a pixel: unless each place takes the mean of a pixel around it, the rim
// of a slanting line is a row of dots. And the finer the tip, the more even it is: two rims would make its line a tube.
WaterTable narrow_water_table(double width) {
    constexpr double kFinest = 4, kEven = 115;
    // A radius of 9 pixels or more gives 0, 6.5 gives 0.5, and 4 or less gives 1, so tips change
    // gradually from a plain wash to an even line.
    const double evenness = std::clamp((kWidestLine - width) / (kWidestLine - kFinest), 0.0, 1.0);
    const WaterTable fine(width);
    WaterTable soft = fine;
    const int middle = RoundHalfUp(width * 16);
    for (int k = 0; k <= middle; ++k) {
        int sum = 0;
        // Sixteen entries span one pixel. Places before the rim count as nothing, and places past
        // the middle are mirrored, since beyond it the distance to the opposite rim shrinks again.
        for (int from = k - 8; from < k + 8; ++from)
            sum += from < 0 ? 0 : fine.values[std::min(from, 2 * middle - from)];
        // The low bit marks body or rising edge and has to survive the averaging, so it is taken
        // from the sharp table and put back after the mix.
        const int body = fine.values[k] & 1;
        // At full evenness the body becomes a flat 115, and the rising edge is scaled to climb to
        // the same height: a mean of 200 becomes 90.
        const double mean = sum / 16.0, even = body ? kEven : mean * kEven / 255;
        soft.values[k] = static_cast<uint8_t>((static_cast<int>(std::lerp(mean, even, evenness)) & ~1) | body);
    }
    return soft;
}

// Coverage by the distance from the centre in 2.14.
class Profile {
public:
    Profile(int32_t profile, Fixed radius, double squeeze) : profile_(profile), radius_(radius) {
        // One table serves all wide tips, because water_profile gives the same curve for widths of
        // 5 and up: its two limits are then fixed at 2 and 4.
        static const WaterTable wide(6.0);
        // The radius in pixels across the narrow side, which decides whether two rims come too
        // close together.
        const double narrowest = radius * squeeze / kFixedOne;
        if (profile == DabProfile::WaterColor) water_ = narrowest < kWidestLine ? narrow_water_table(narrowest) : wide;
    }

    uint8_t operator()(int d) const {
        // Beyond this test d >> 2 is at most 4095, so the table index stays in range.
        if (d >= kRim) return 0;
        switch (profile_) {
        case DabProfile::Cusp:
        case DabProfile::Cubic:
        case DabProfile::Linear:
        case DabProfile::Rounded:
            return standard_dab().profile[profile_ - 1][d >> 2];
        case DabProfile::WaterColor: {
            // The radius times the share left to the rim is a 32.32 product, and the shift by 28
            // leaves sixteenths of a pixel. With a radius of 10 pixels and d = 8192 this gives 80,
            // which is 5 pixels. Deeper than the table, the body value 65 goes on.
            const auto from_rim = static_cast<int>(int64_t{radius_} * (kFixedOne - 4 * d) >> 28);
            return from_rim < 0 ? 0 : from_rim > 511 ? 65 : water_->values[from_rim];
        }
        case DabProfile::Trapezoid: { // full but for the last pixel
            const double from_rim = (1 - double(d) / kRim) * radius_ / 65536;
            return Truncate<uint8_t>(255 * std::min(from_rim, 1.0));
        }
        default:
            return 0;
        }
    }

private:
    int32_t profile_;
    Fixed radius_;
    std::optional<WaterTable> water_;
};

// From a place relative to the dab's centre, in radii, into the unit disc.
class DabSpace {
public:
    // Squeezing works along the y axis of the tip: after the turn, y is divided by thinness, so
    // the rim of the ellipse lands on the unit circle. An unturned round tip skips the matrix
    // altogether.
    DabSpace(float thinness, Fixed angle) : plain_(angle == 0 && thinness == 1) {
        if (angle == 0)
            matrix_ = {kFixedOne, 0, 0, to_fixed(1 / double{thinness})};
        else
            std::ranges::copy(dab_transform(angle, thinness).forwards, matrix_.begin());
    }

    void operator()(Fixed& x, Fixed& y) const {
        if (plain_) return;
        const int64_t h = x, v = y;
        x = saturated(matrix_[0] * h + matrix_[1] * v);
        y = saturated(matrix_[2] * h + matrix_[3] * v);
    }

private:
    static Fixed saturated(int64_t product) {
        // A thin tip can push a far place beyond 32 bits, and wrapping round would bring it back
        // into the disc. The lower bound is one above INT32_MIN so that std::abs of the result
        // stays defined.
        return static_cast<Fixed>(std::clamp<int64_t>(product >> 16, INT32_MIN + 1, INT32_MAX));
    }

    bool plain_;
    std::array<int64_t, 4> matrix_;
};

// The distance of a point of the unit disc, as if it had as many pixels to the rim as the squeezed tip has there.
int from_squeezed_rim(int d, Fixed x, Fixed y, double squeeze) {
    const double h = x, v = y, length = std::sqrt(h * h + v * v);
    // Steepness is how much faster the rim comes closer here than along the wide axis: 1 on the x
    // axis, 1 / squeeze on the y axis. The centre has no direction and takes the steeper value,
    // which avoids 0 / 0.
    const double steepness = length == 0 ? 1 / squeeze : std::sqrt(h * h + v * v / (squeeze * squeeze)) / length;
    // With squeeze 0.5, a place on the y axis at 12288 moves to 14336, because half as many pixels
    // are left to the rim. As steepness is at least 1, the result is not below d and so not
    // negative.
    return kRim - RoundHalfUp((kRim - d) / steepness);
}

Dab allocate_dab(int rows, int columns, int center_v, int center_h) {
    // The header keeps the sizes in 16 bits, so larger dabs are refused rather than cut short.
    if (rows > INT16_MAX || columns > INT16_MAX) return nullptr;
    // Header and coverage share one block, rows following each other without padding. The coverage
    // is still unset here; make_dab clears it.
    const size_t bytes = sizeof(pen_header) + size_t(rows) * columns;
    RIP_memory_prep(bytes);
    void* memory = ::operator new(bytes, std::nothrow);
    if (!memory) return nullptr;
    return Dab(new (memory) pen_header{static_cast<int16_t>(rows), static_cast<int16_t>(columns),
                                       static_cast<int16_t>(center_v), static_cast<int16_t>(center_h)});
}

std::span<uint8_t> coverage_of(pen_header& dab) { return {dab.coverage(), size_t(dab.nrows) * dab.ncols}; }

} // namespace

// The zero fill matters: the bar and the bristles write just part of the box, and draw_bristle
// compares with what is already there.
Dab make_dab(int rows, int columns, int center_v, int center_h) {
    Dab dab = allocate_dab(rows, columns, center_v, center_h);
    if (dab) std::ranges::fill(coverage_of(*dab), 0);
    return dab;
}

DabTransform dab_transform(Fixed angle, float thinness) {
    // The Fract results in 2.30 become 16.16. Thinness is kept at one unit or more, since FixRatio
    // divides by it below.
    const Fixed c = FracCos(angle) >> 14, s = FracSin(angle) >> 14, t = std::max(to_fixed(thinness), 1);
    // Forwards turns and then stretches y by 1 / t; backwards is its inverse. At angle 0 and
    // thinness 0.5 they are {1, 0, 0, 2} and {1, 0, 0, 0.5}.
    return {.forwards = {c, -s, FixRatio(s, t), FixRatio(c, t)},
            .backwards = {c, FixedProduct(s, t), -s, FixedProduct(c, t)}};
}

DabTransform dab_transform(const BrushDefinitionRecord& brush) {
    return dab_transform(to_fixed(brush.base_angle), brush.thinness);
}

Rect dab_extent(const DabPlan& plan, Fixed radius, Fixed dx, Fixed dy) {
    const auto rect = [](int top, int left, int bottom, int right) {
        // Rect holds 16-bit edges, so far ones are clamped instead of wrapping to the other side.
        const auto edge = [](int place) { return static_cast<int16_t>(std::clamp<int>(place, INT16_MIN, INT16_MAX)); };
        return Rect{edge(top), edge(left), edge(bottom), edge(right)};
    };
    if (plan.dab_type == DabType::SinglePixel) return rect(0, 0, 1, 1);
    if (plan.dab_type == DabType::StaticBristle) {
        // Bristles get a box that follows the shift, with a spare pixel around it, so it need not
        // be square.
        const double r = radius / 65536.0, h = dx / 65536.0, v = dy / 65536.0;
        return rect(truefloor(v - r) - 1, truefloor(h - r) - 1, trueceiling(v + r) + 1, trueceiling(h + r) + 1);
    }
    // The box is square and ignores the shift. A radius of 3.7 pixels gives -5 to 5, ten pixels a
    // side, which leaves room for shifts of less than a pixel.
    const int half = (radius >> 16) + 2;
    return rect(-half, -half, half, half);
}

// The centre is stored as the offset from the top left corner: an extent from -5 to 5 gives a
// centre of 5.
static Dab dab_within(const Rect& extent) {
    return make_dab(extent.bottom - extent.top, extent.right - extent.left, -extent.top, -extent.left);
}

namespace {

struct Tip {
    int32_t dab_type;
    Dab (*draw)(const DabPlan&, Fixed radius, Fixed angle, Fixed dx, Fixed dy);
};
constexpr Tip kTips[] = {
    {DabType::Circular, compute_circular_pen_dab},
    {DabType::SinglePixel, [](const DabPlan&, Fixed, Fixed, Fixed, Fixed) { return compute_single_pixel_pen_dab(); }},
    {DabType::StaticBristle, [](const DabPlan& plan, Fixed radius, Fixed, Fixed dx,
                                Fixed dy) { return compute_bristle_pen_dab(plan, radius, dx, dy); }},
    {DabType::Captured, compute_circular_pen_dab}, // until a picture is captured
    {DabType::Eraser, compute_circular_pen_dab},
};
static_assert(DabType::has_each(kTips, false), "each printed dab type has its tip here");

} // namespace

// The result may be null when the dab is too large or memory is short, so callers check it.
Dab make_pen(const DabPlan& plan, Fixed radius, Fixed angle, Fixed dx, Fixed dy) {
    const auto* tip = std::ranges::find(kTips, plan.dab_type, &Tip::dab_type);
    // Pictures show computed dabs as round ones.
    return (tip == std::end(kTips) ? compute_circular_pen_dab : tip->draw)(plan, radius, angle, dx, dy);
}

Dab compute_circular_pen_dab(const DabPlan& plan, Fixed radius, Fixed angle, Fixed dx, Fixed dy) {
    Dab dab = dab_within(dab_extent(plan, radius, dx, dy));
    if (!dab) return nullptr;
    // Rows and columns are equal here, as dab_extent gives these tips a square box.
    const int size = dab->nrows;
    // Each place from its own number: steps of 1/radius would drift across a large dab.
    const auto in_radii = [=](int pixel, Fixed shift) {
        const int64_t distance = int64_t{pixel - size / 2} * kFixedOne - shift;
        // Radius has to be above zero. With a radius of 4 pixels, a place 2 pixels from the centre
        // becomes 0.5. The clamp at 1024 radii lies far outside the disc and keeps the matrix
        // products within 64 bits.
        return static_cast<Fixed>(std::clamp<int64_t>(distance * kFixedOne / radius, -0x4000000, 0x4000000));
    };
    // A finer blade would vanish between two rows, and leave stripes. This one paints as much there as on a row.
    const double pixel = double(kFixedOne) / radius, finest = plan.smooth_edge ? 0 : std::min(pixel, 1.0);
    const double thinness = std::max<double>(plan.thinness, finest);
    const DabSpace into_disc(static_cast<float>(thinness), angle);
    // The soft pixel of a smooth edge lies half outside, across a squeezed tip too; the thinnest keeps a full middle.
    // The dark rim of a wash is as wide on all sides.
    const bool squeezed = plan.smooth_edge && thinness < 1;
    // For a smooth edge the tip is widened by up to half a pixel: with a radius of 10 pixels and
    // thinness 0.2 this is 0.2 * 0.95 + 0.05 = 0.24, so its half height grows from 2 to 2.4
    // pixels. At thinness 1 it would give 1, so there is no jump to round tips.
    const double squeeze = squeezed ? std::min(std::max(thinness * (1 - pixel / 2) + pixel / 2, pixel), 1.0)
                           : plan.profile == DabProfile::WaterColor ? thinness
                                                                    : 1;
    // into_disc has divided y by thinness; this factor turns that into a division by squeeze.
    const double narrower = squeezed ? thinness / squeeze : 1;
    const Profile coverage(plan.profile, radius, squeeze);
    // Each pixel of a reduced picture takes the mean of what comes together in it.
    const DabPicture& captured = plan.captured;
    // The picture spans two radii, so this is how many of its columns fall on one pixel of the
    // dab. 128 columns at a radius of 16 pixels give 4, that is 16 samples a pixel.
    const int across = std::clamp(RoundHalfUp(captured.columns * 32768.0 / radius), 1, 16);
    const auto picture_at = [&](int row, int column) {
        int sum = 0;
        for (int i = 0; i < across * across; ++i) {
            // Samples sit in the middle of equal parts of the pixel: for across = 2 they lie a
            // quarter pixel before and after its centre.
            const auto aside = [=](int part) { return (2 * part + 1 - across) * kFixedOne / (2 * across); };
            Fixed x = in_radii(column, dx - aside(i % across)), y = in_radii(row, dy - aside(i / across));
            into_disc(x, y);
            // Samples outside the picture add nothing but still count in the divisor, so its edges
            // fade out.
            if (std::abs(x) <= kFixedOne && std::abs(y) <= kFixedOne)
                sum += penpic_get_tmap(captured, (x + kFixedOne) / 2 * captured.columns,
                                       (y + kFixedOne) / 2 * captured.rows);
        }
        return static_cast<uint8_t>(sum / (across * across));
    };
    const StandardDab& standard = standard_dab();
    // The shift is the same for all rows, so the horizontal places are worked out once.
    std::vector<Fixed> columns(static_cast<size_t>(size));
    for (int column = 0; column < size; ++column)
        columns[column] = in_radii(column, dx);

    uint8_t* out = dab->coverage();
    for (int row = 0; row < size; ++row) {
        const Fixed from_centre = in_radii(row, dy);
        for (int column = 0; column < size; ++column, ++out) {
            // A captured picture takes the place of the profile entirely.
            if (!captured.bytes.empty()) {
                *out = picture_at(row, column);
                continue;
            }
            Fixed x = columns[column], y = from_centre;
            into_disc(x, y);
            y = static_cast<Fixed>(y * narrower);
            const int d = standard_dab_lookup(standard, x, y);
            *out = coverage(squeeze == 1 ? d : from_squeezed_rim(d, x, y, squeeze));
        }
    }
    return dab;
}

// Makes a solid bar, unturned and unsoftened, in the middle of a square box. A 20 pixel width with
// profile 1 gives a bar of 13; with a height of 1 the box is 15 a side, and the bar starts at
// column 1 in row 7.
Dab compute_rectangular_pen_dab(Fixed width, Fixed height, int32_t profile) {
    const double fractions[] = {1, 0.63, 0.78, 0.88, 0.95};
    const double fraction = profile >= 1 && profile <= 4 ? fractions[profile] : 1;
    const int bar = std::max(RoundHalfUp(((width + 0x8000) >> 16) * fraction), 0);
    const int band = std::max((height + 0x8000) >> 16, 0);
    const int size = std::max(bar, band) + 2;
    Dab dab = make_dab(size, size, size / 2, size / 2);
    if (!dab) return nullptr;
    const int left = (size - bar) / 2, top = (size - band) / 2;
    for (int row = top; row < top + band; ++row)
        std::fill_n(dab->coverage() + row * size + left, bar, uint8_t{255});
    return dab;
}

Dab compute_single_pixel_pen_dab() {
    Dab dab = make_dab(1, 1, 0, 0);
    if (dab) *dab->coverage() = 255;
    return dab;
}

namespace {

// Draws a disc with a soft rim of one pixel. Where bristles meet, the stronger one shows.
void draw_bristle(pen_header& dab, double h, double v, double radius, double strength) {
    // Pixel centres lie on whole coordinates. The bounds take those within the radius and clip
    // them to the dab, so a bristle may lie partly or wholly outside.
    const int top = std::max<int>(trueceiling(v - radius), 0),
              bottom = std::min<int>(truefloor(v + radius) + 1, dab.nrows);
    const int left = std::max<int>(trueceiling(h - radius), 0),
              right = std::min<int>(truefloor(h + radius) + 1, dab.ncols);
    for (int row = top; row < bottom; ++row) {
        uint8_t* pixels = dab.coverage() + row * dab.ncols;
        const double down = (row - v) * (row - v);
        for (int column = left; column < right; ++column) {
            const double inside = radius - std::sqrt((column - h) * (column - h) + down);
            // With radius 1.5, strength 1 and the centre on a pixel, that pixel gets 255, its
            // direct neighbours 127 and the diagonal ones 21.
            const auto value = Truncate<uint8_t>(std::clamp(inside, 0.0, 1.0) * strength * 255);
            pixels[column] = std::max(pixels[column], value);
        }
    }
}

} // namespace

Dab compute_bristle_pen_dab(const DabPlan& plan, Fixed radius, Fixed dx, Fixed dy) {
    Dab dab = dab_within(dab_extent(plan, radius, dx, dy));
    if (!dab) return nullptr;
    const BristlePlan& bristles = plan.bristles;
    const double r = radius / 65536.0, shift_h = dx / 65536.0, shift_v = dy / 65536.0;
    const double scale = FixRatio(radius, to_fixed(bristles.radius)) / 65536.0;
    // A small brush has finer bristles, which paint as strongly.
    constexpr double kCoarsest = 0.36; // of the radius
    // Speckles coarser than 0.36 of the radius are reduced to that, and finer keeps the ratio for
    // the strength below. A bristle radius of 5 and a scale of 3.6 give 3.6 / 1.8 = 2.
    const double finer = std::max(bristles.speckle_scale / (kCoarsest * bristles.radius), 1.0);
    // Pixels to a cell of speckles. A brush file may ask for cells of no size; two speckles a pixel are enough.
    const double spread = bristles.speckle_scale / finer * std::pow(scale, double(bristles.scale_size));
    // s_scale is the square root of the number of speckles, so a cell holding 256 of them is 16
    // spreads wide.
    const double cell = std::max(spread, 0.5) * speckles.s_scale;
    int32_t chance = 0x1234567; // every drawing of the same dab takes the same numbers
    // In cells: the dab's centre lies in the middle of one.
    constexpr double kCentre = 0.5;
    const double rim = r / cell;
    // The same cell is repeated until it covers the dab. A rim of 1.2 cells gives cells -1 to 1,
    // and a rim of 0.3 just cell 0.
    const int first_cell = truefloor(kCentre - rim), last_cell = truefloor(kCentre + rim);
    for (const SpeckleSet::Speckle& point : speckles.points) {
        for (int i = first_cell; i <= last_cell; ++i) {
            for (int j = first_cell; j <= last_cell; ++j) {
                const double h = i + point.x - kCentre, v = j + point.y - kCentre;
                // Speckles left out here draw no random number. Moving this test or changing the
                // order of the loops would give the remaining bristles other sizes.
                if (h * h + v * v >= rim * rim) continue;
                // Bristles keep their full size up to 80 percent of the radius and shrink to
                // nothing at the rim; at 90 percent they have half.
                const double near_rim = std::min(1.0, 5 * (1 - std::sqrt(h * h + v * v) / rim));
                const double size = ((urand_local(chance) - 0.5) * bristles.rand_rad + 1) * speckles.avgmindist *
                                    bristles.factor * near_rim * cell; // pixels
                // Smaller ones would fade between the pixels: they are drawn fainter instead.
                constexpr double kSmallest = 1.4;
                // A large rand_rad can make the size negative, and such a bristle is left out. A
                // size of 0.7 with finer at 1 is drawn with radius 1.4 and strength 0.7.
                if (size > 0)
                    draw_bristle(*dab, h * cell + shift_h + dab->center_h, v * cell + shift_v + dab->center_v,
                                 std::max(size, kSmallest), std::min(size * finer, 1.0));
            }
        }
    }
    // A dab that is too small for the speckles to come into it would paint nothing.
    constexpr uint8_t kSeen = 128;
    if (std::ranges::max(coverage_of(*dab)) < kSeen)
        draw_bristle(*dab, shift_h + dab->center_h, shift_v + dab->center_v, 1, std::min(r, 1.0));
    // Wet bristles become flat, in the value 65 that water_profile gives the inner body. This
    // comes last so that the substitute disc is flattened too.
    if (bristles.wet)
        for (uint8_t& pixel : coverage_of(*dab))
            pixel = pixel < 10 ? 0 : 65;
    return dab;
}

// The low bit tells the rising edge (even) from the body (odd).
uint8_t water_profile(double r, double w) {
    constexpr double kRise = 1.3;
    const double pi = std::numbers::pi;
    const double e = std::min(w - 1, 2.0), o = std::min(w - 1, 4.0);
    if (r < 0) return 0;
    // Half a sine wave: 0 at the rim, 128 at 0.65 pixels and 254 at 1.3, since the low bit is
    // cleared.
    if (r <= kRise) return RoundHalfUp<uint8_t>(255 * (std::sin(pi * r / kRise - pi / 2) + 1) / 2) & ~1;
    if (r < e) return 255;
    if (r < o) {
        const double fall = std::sin(pi * std::pow((r - e) / (o - e), 0.6) + pi / 2);
        // Falls from 255 at e to 65 at o, which meets the constant body without a step.
        return RoundHalfUp<uint8_t>(255 * (0.75 * (fall + 1) / 2 + 0.25)) | 1;
    }
    return 65;
}

// Reads a 16-bit count followed by records of three 32-bit numbers. On failure it returns false
// and leaves the speckles as they were, since they are reset after the last check.
bool install_speckle_fpu() {
    constexpr ResType kSpeckles = 'PST2';
    const ResFileScope application(*glbUmbrane.application_rsrcid);
    const std::span<const uint8_t> data = HandleBytes(Get1Resource(kSpeckles, 1));
    uint16_t stored = 0;
    if (data.size() < sizeof stored) return false;
    std::memcpy(&stored, data.data(), sizeof stored);
    struct {
        uint32_t x, y, squared_distance;
    } speckle;
    // The stored count is cut to the whole records that the data really holds.
    const size_t count = std::min<size_t>(stored, (data.size() - sizeof stored) / sizeof speckle);
    if (count == 0) return false;
    speckles = {};
    double distances = 0;
    for (size_t i = 0; i < count; ++i) {
        // Records start after a 2-byte count and may be unaligned, so they are copied out rather
        // than read in place.
        std::memcpy(&speckle, &data[sizeof stored + i * sizeof speckle], sizeof speckle);
        // Coordinates become fractions of a cell, from 0 to just below 1.
        speckles.points.push_back({speckle.x * 0x1p-32, speckle.y * 0x1p-32});
        distances += std::sqrt(speckle.squared_distance * 0x1p-32);
    }
    speckles.avgmindist = distances / static_cast<double>(count);
    speckles.s_scale = std::sqrt(static_cast<double>(count));
    return true;
}

// Reads between four neighbours, with x and y in picture pixels as 16.16. The picture must not be
// empty; compute_circular_pen_dab checks that before it samples.
uint8_t penpic_get_tmap(const DabPicture& penpic, Fixed x, Fixed y) {
    const int columns = penpic.columns, rows = penpic.rows;
    const auto place = [](Fixed at, int size, int& whole, int& next, int& fraction) {
        // Pixel centres lie at halves, hence the shift. At x = 2.0 this is 1.5, so pixels 1 and 2
        // are mixed equally. Beyond the outer centres the edge pixel goes on.
        at = std::clamp(at - 0x8000, 0, std::max(size - 1, 0) << 16);
        whole = at >> 16;
        next = std::min(whole + 1, size - 1);
        // Fifteen bits keep the product with a difference of up to 255 within a signed int.
        fraction = (at & 0xFFFF) >> 1;
    };
    int column, right, fx, row, below, fy;
    place(x, columns, column, right, fx);
    place(y, rows, row, below, fy);
    const auto mix = [](int a, int b, int f) { return a + (((b - a) * f) >> 15); };
    const uint8_t* upper = penpic.bytes.data() + row * columns;
    const uint8_t* lower = penpic.bytes.data() + below * columns;
    return static_cast<uint8_t>(mix(mix(upper[column], upper[right], fx), mix(lower[column], lower[right], fx), fy));
}

uint8_t grain_load_pixel(int32_t h, int32_t v) {
    // Without a grain the paper counts as full, so a caller can multiply by the result either way.
    if (!*glbUmbrane.grain_body) return 255;
    uint8_t grain;
    read_grain(v - *glbUmbrane.grain_row_org, h - *glbUmbrane.grain_col_org, 1, &grain);
    return grain;
}

// Draws the largest and the smallest size of the current brush as two nested shapes, black inside
// and mid grey between them. Pixels outside the larger one are left alone, so the background has
// to be there already. rowbytes counts bytes, not pixels.
void brush_fpu(uint32_t* destination, int16_t rows, int16_t cols, int32_t rowbytes, double scale) {
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    const double outer = brush.painted_radius() * scale, inner = outer * brush.min_radius_fraction;
    const auto grey = [](double value) { return RoundHalfUp<uint8_t>(value) * 0x010101u; };
    const std::array<Fixed, 4> forwards = dab_transform(brush).forwards;
    for (int row = 0; row < rows; ++row) {
        auto* out = reinterpret_cast<uint32_t*>(reinterpret_cast<char*>(destination) + row * rowbytes);
        for (int column = 0; column < cols; ++column) {
            const double x = column - cols / 2, y = row - rows / 2, d = std::hypot(x, y);
            const auto along = [&](int i) { return (forwards[i] * x + forwards[i + 1] * y) / 65536; };
            // The distance after undoing turn and squeeze, so both shapes can be tested as
            // circles.
            const double e = std::hypot(along(0), along(2));
            // Half a pixel, as the squeezed dab sees it.
            const double w = d == 0 ? 0.5 : e / (2 * d);
            if (e >= outer + w) continue;
            // With one size there is no grey ring, and the edge runs from black to white.
            // Otherwise the outer edge runs from 128 to 255 and the inner one from 0 to 128;
            // exactly on them the greys are 192 and 64.
            if (outer == inner)
                out[column] = e <= outer - w ? 0 : grey(127.5 * (e - outer + w) / w);
            else if (e > outer - w)
                out[column] = grey(128 + 63.5 * (e - outer + w) / w);
            else if (e >= inner + w)
                out[column] = 0x808080;
            else
                out[column] = e <= inner - w ? 0 : grey(64 * (e - inner + w) / w);
        }
    }
}

void display_brush_dab(const uint8_t* penpic, Fixed radius, Fixed angle, uint32_t* destination, int16_t rows,
                       int16_t cols, int32_t rowbytes) {
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    DabPlan tip = plan_tip(brush, penpic);
    const auto hold = [&](double turned, float thinness) {
        // Replaces the angle passed in. The 6.283 turns base_angle from whole turns into radians,
        // and the addition is a quarter or half turn.
        angle = to_fixed(brush.base_angle * 6.283 + turned);
        tip.thinness = thinness;
    };
    if (brush.is_flat_brush())
        hold(1.57075, 0.3f);
    else if (brush.is_palette_knife())
        hold(3.1415, 0.05f);
    else if (brush.is_digital_oil_brush())
        hold(1.57075, 0.5f);
    const Dab dab = brush.dab_type == DabType::Rendered
                        ? compute_rectangular_pen_dab(2 * radius, kFixedOne, brush.profile)
                        : make_pen(tip, radius, angle, 0, 0);
    if (!dab) return;
    // Centres the dab in the destination. Both become negative when the dab is larger, and the
    // loops then clip it on both sides.
    const int top = (rows - dab->nrows) / 2, left = (cols - dab->ncols) / 2;
    for (int row = std::max(top, 0); row < std::min(top + dab->nrows, int{rows}); ++row) {
        auto* out = reinterpret_cast<uint32_t*>(reinterpret_cast<char*>(destination) + row * rowbytes);
        const uint8_t* in = dab->coverage() + (row - top) * dab->ncols;
        // Coverage is inverted and copied into all four bytes: none gives 0xFFFFFFFF, full gives
        // 0. Pixels outside the dab's box are not written.
        for (int column = std::max(left, 0); column < std::min(left + dab->ncols, int{cols}); ++column)
            out[column] = (255u - in[column - left]) * 0x01010101u;
    }
}
