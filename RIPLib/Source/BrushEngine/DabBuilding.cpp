#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/DabShapes.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

// Bounds on what a brush file may ask for. Pens are counted in 16 bits.
constexpr int kMostPens = INT16_MAX, kMostSizes = 512, kMostAngles = 360;
constexpr double kSmallestRatio = 1.01;

double smallest_radius(const BrushDefinitionRecord& brush) {
    return std::max(double{brush.painted_radius()} * brush.min_radius_fraction, 1.0);
}

std::vector<Fixed> compute_radii(const BrushDefinitionRecord& brush, int most) {
    const double radius = brush.painted_radius(), first = smallest_radius(brush);
    const double whole = std::log(radius / first);
    if (!(whole > 0)) return {to_fixed(radius)};
    const double ratio = std::log(std::max<double>(brush.radius_log, kSmallestRatio));
    int steps = std::min(RoundHalfUp(whole / ratio), most - 1);
    if (steps == 0) return {to_fixed(radius)};
    // By less than pixels, or the edges of a swelling line would have steps.
    constexpr double kSmooth = 0.5, kLargest = 256; // beyond, they would take too much memory
    if (has_smooth_edge(brush) && radius < kLargest)
        steps = std::max(steps, std::min(RoundHalfUp((radius - first) / kSmooth), most - 1));
    std::vector<Fixed> radii;
    for (int k = 0; k <= steps; ++k)
        radii.push_back(to_fixed(radius_at(brush, double(k) / steps)));
    return radii;
}

std::vector<Fixed> compute_angles(const BrushDefinitionRecord& brush) {
    constexpr Fixed kTwoDegrees = 2288;
    const Fixed base = to_fixed(brush.base_angle), whole = to_fixed(brush.delta_angle);
    const Fixed step = std::max(to_fixed(brush.min_angle), kTwoDegrees);
    const int steps = std::clamp(RoundHalfUp(double(whole) / step), 0, kMostAngles - 1);
    std::vector<Fixed> angles;
    for (int k = 0; k <= steps; ++k)
        angles.push_back(steps == 0 ? base : static_cast<Fixed>(base + int64_t{whole} * k / steps));
    return angles;
}

// Small dabs show where between two pixels they lie.
int16_t subpixel_count(const BrushDefinitionRecord& brush, Fixed radius) {
    if (brush.dab_type == DabType::StaticBristle) return 4;
    if (has_smooth_edge(brush) && radius >= 10 * kFixedOne)
        return radius < 128 * kFixedOne ? 4 : radius < 512 * kFixedOne ? 2 : 1;
    return radius < 2 * kFixedOne ? 8 : radius < 10 * kFixedOne ? 4 : radius < 30 * kFixedOne ? 2 : 1;
}

Fixed subpixel_shift(int i, int16_t n) { return i * FixRatio(1, n); }

struct WaterTable {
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
    const double evenness = std::clamp((kWidestLine - width) / (kWidestLine - kFinest), 0.0, 1.0);
    const WaterTable fine(width);
    WaterTable soft = fine;
    const int middle = RoundHalfUp(width * 16);
    for (int k = 0; k <= middle; ++k) {
        int sum = 0;
        for (int from = k - 8; from < k + 8; ++from)
            sum += from < 0 ? 0 : fine.values[std::min(from, 2 * middle - from)];
        const int body = fine.values[k] & 1;
        const double mean = sum / 16.0, even = body ? kEven : mean * kEven / 255;
        soft.values[k] = static_cast<uint8_t>((static_cast<int>(std::lerp(mean, even, evenness)) & ~1) | body);
    }
    return soft;
}

// The progress window and the wait cursor while the pens are built.
class BuildProgress {
public:
    explicit BuildProgress(bool shown) : shown_(shown), file_(-1) {
        if (!shown_) return;
        glbFunc.set_wait_cursor();
        Str255 title;
        {
            const ResFileScope application(*glbUmbrane.application_rsrcid);
            GetIndString(title, 1, 3);
        }
        glbFunc.wk_start(title);
    }
    ~BuildProgress() {
        if (!shown_) return;
        glbFunc.wk_done();
        glbFunc.set_arrow_cursor();
    }
    bool cancelled(size_t done, size_t all) const {
        return shown_ && glbFunc.wk_fraction(static_cast<uint16_t>(done * 0xFFFF / all), false);
    }

private:
    bool shown_;
    ResFileScope file_;
};

void grow_by(const aa_pen& pen) {
    for (const PlannedDab& dab : pen.pens) {
        const Rect extent = dab.Extent();
        clone_buf_width = std::max(clone_buf_width, static_cast<int16_t>(extent.right - extent.left));
        clone_buf_height = std::max(clone_buf_height, static_cast<int16_t>(extent.bottom - extent.top));
        wellbuf_rect = {std::min(wellbuf_rect.top, extent.top), std::min(wellbuf_rect.left, extent.left),
                        std::max(wellbuf_rect.bottom, extent.bottom), std::max(wellbuf_rect.right, extent.right)};
    }
}

int16_t give_up(int16_t result) {
    dispose_brush();
    // So that the next build is not passed over.
    glbUmbrane.built_bdef->radius = glbUmbrane.built_bdef->min_radius_fraction = 0;
    if (result == BuildResult::OutOfMemory) glbFunc.stop_alert(BuildResult::OutOfMemory);
    return result;
}

} // namespace

bool keeps_edge(const BrushDefinitionRecord& brush) {
    return (brush.behavior_flags & BehaviorFlag::FullEdge) && !(brush.z_drawing_mask & DepthDrawingMask::DrawDepth) &&
           (brush.dab_type == DabType::Circular || brush.is_eraser()) && brush.stroke_type <= StrokeType::Multi;
}

bool has_smooth_edge(const BrushDefinitionRecord& brush) {
    return brush.profile == DabProfile::Trapezoid && keeps_edge(brush);
}

double radius_at(const BrushDefinitionRecord& brush, double share) {
    const double radius = brush.painted_radius(), first = smallest_radius(brush);
    if (!(first < radius)) return radius;
    // A pen's line swells as evenly as the hand presses, or a short peak of pressure would leave a knob. Of other dabs
    // each size is larger than the one before by the same ratio.
    const bool evenly = brush.is_computed_brush() || has_smooth_edge(brush);
    return evenly ? std::lerp(first, radius, share) : first * std::exp(std::log(radius / first) * share);
}

PenSteps compute_pen_steps() {
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    std::vector<Fixed> angles = compute_angles(brush);
    const int most_sizes = std::min(kMostSizes, kMostPens / static_cast<int>(angles.size()));
    std::vector<Fixed> radii = compute_radii(brush, most_sizes);
    if (has_smooth_edge(brush)) // half of the soft pixel lies outside
        for (Fixed& radius : radii)
            radius += std::min(radius, kFixedOne / 2);
    // Finer round dabs would vanish between two rows of pixels, and leave gaps in a slanting line.
    constexpr Fixed kFinest = kFixedOne * 85 / 100;
    if (brush.dab_type == DabType::Circular || brush.is_eraser())
        for (Fixed& radius : radii)
            radius = std::max(radius, kFinest);
    return {std::move(radii), std::move(angles)};
}

int16_t build_brush(const uint8_t* penpic, bool show_progress) {
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    if (brush.version_number == 0) return BuildResult::Built;
    if (brush.dab_type == DabType::Captured && !penpic) {
        glbFunc.try_reuse_dab_from_current_variant();
        glbFunc.stop_alert(BuildResult::NoCapturedDab);
        return BuildResult::NoCapturedDab;
    }
    glbFunc.build_brush_notify_change();
    if (brush.is_computed_brush() || brush.stroke_type == StrokeType::ImageHose) {
        *glbUmbrane.built_bdef = brush;
        return BuildResult::Built;
    }

    const uint64_t size = compute_brush_size();
    const auto available = static_cast<uint64_t>(RIP_instance()->GetTotalMemForApp());
    if (size > available / 10 * 8 || !glbFunc.RIP_memory_prep(size)) return give_up(BuildResult::OutOfMemory);

    dispose_brush();
    const BuildProgress progress(show_progress);
    const auto [radii, angles] = compute_pen_steps();
    const size_t count = radii.size() * angles.size();
    *glbUmbrane.pen_vector = new aa_pen*[count]();
    *glbUmbrane.nvector = static_cast<int16_t>(count);
    *glbUmbrane.n_rad_steps = static_cast<int16_t>(radii.size());
    *glbUmbrane.n_ang_steps = static_cast<int16_t>(angles.size());
    clone_buf_width = clone_buf_height = 0;
    wellbuf_rect = {};

    const WaterTable water(6.0);
    const SharedDabPicture captured = copy_penpic(penpic);
    aa_pen** slot = *glbUmbrane.pen_vector;
    for (size_t a = 0; a < angles.size(); ++a) {
        set_dab_angle(angles[a]);
        for (const Fixed radius : radii) {
            const Fixed bristle_scale =
                brush.dab_type == DabType::StaticBristle ? FixRatio(radius, to_fixed(brush.painted_radius())) : 0;
            *slot = make_aa_pen(captured, radius, angles[a], subpixel_count(brush, radius), water.values, bristle_scale)
                        .release();
            if (!*slot) return give_up(BuildResult::OutOfMemory);
            grow_by(**slot++);
        }
        if (progress.cancelled(a + 1, angles.size())) return give_up(BuildResult::Cancelled);
    }
    allocate_brush_buffers();
    *glbUmbrane.built_bdef = brush;
    return BuildResult::Built;
}

void dispose_brush() {
    aa_pen**& pens = *glbUmbrane.pen_vector;
    if (!pens) return;
    for (int i = 0; i < *glbUmbrane.nvector; ++i)
        delete pens[i];
    delete[] pens;
    pens = nullptr;
}

uint64_t compute_brush_size() {
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    const auto [radii, angles] = compute_pen_steps();
    uint64_t size = 0;
    for (const Fixed radius : radii)
        size += compute_aa_pen_size(radius, subpixel_count(brush, radius)) + sizeof(aa_pen*);
    return size * angles.size();
}

uint64_t compute_aa_pen_size(Fixed radius, int16_t n) {
    uint64_t size = 0;
    for (int j = 0; j < n; ++j)
        for (int i = 0; i < n; ++i)
            size += compute_pen_size(radius, subpixel_shift(i, n), subpixel_shift(j, n));
    return size;
}

uint64_t compute_pen_size(Fixed radius, Fixed dx, Fixed dy) {
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    if (!(brush.thinness > 0) || radius <= 0) return 0;
    switch (brush.dab_type) {
    case DabType::Circular:
    case DabType::Captured:
    case DabType::Eraser: {
        const uint64_t side = 2 * static_cast<uint64_t>(radius >> 16) + 4;
        return side * side + sizeof(pen_header);
    }
    case DabType::SinglePixel:
        return 1 + sizeof(pen_header);
    case DabType::StaticBristle: {
        const auto side = [radius](Fixed shift) {
            const double r = radius / 65536.0, at = shift / 65536.0;
            return static_cast<uint64_t>(std::ceil(at + r) - std::floor(at - r) + 2);
        };
        return side(dx) * side(dy) + sizeof(pen_header);
    }
    default:
        return sizeof(pen_header);
    }
}

std::unique_ptr<aa_pen> make_aa_pen(const SharedDabPicture& penpic, Fixed radius, Fixed angle, int16_t n,
                                    const uint8_t* water_table, Fixed bristle_scale) {
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    auto pen = std::make_unique<aa_pen>();
    pen->radius = radius;
    pen->profile = static_cast<int16_t>(brush.profile);
    pen->n = n;
    if (*glbUmbrane.n_ang_steps > 1) pen->backwards = pdef_backwards;

    const bool narrow =
        radius < kWidestLine * kFixedOne && (uses_water_profile(brush) || brush.profile == DabProfile::WaterColor);
    std::optional<WaterTable> own;
    if (narrow) own = narrow_water_table(radius / 65536.0);
    for (int j = 0; j < n; ++j) {
        for (int i = 0; i < n; ++i) {
            pen->pens.push_back(make_pen(penpic, radius, angle, subpixel_shift(i, n), subpixel_shift(j, n),
                                         own ? own->values : water_table, bristle_scale));
            if (!pen->pens.back()) return nullptr;
        }
    }
    return pen;
}

PlannedDab make_pen(const SharedDabPicture& penpic, Fixed radius, Fixed angle, Fixed dx, Fixed dy,
                    const uint8_t* water_table, Fixed bristle_scale) {
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    if (!(brush.thinness > 0) || radius <= 0) return {};
    switch (brush.dab_type) {
    case DabType::Circular:
    case DabType::Captured:
    case DabType::Eraser:
        return compute_circular_pen_dab(penpic, radius, angle, dx, dy, water_table);
    case DabType::SinglePixel:
        return PlannedDab(compute_single_pixel_pen_dab());
    case DabType::StaticBristle:
        return compute_bristle_pen_dab(radius, dx, dy, bristle_scale);
    default:
        return {};
    }
}
