/*
 * Builds the set of pens for a brush, one for each angle and radius, and draws their dabs when
 * they are first asked for. build_brush checks the memory, replaces the old plan and pens and
 * sizes the shared clone and well buffers, but draws nothing itself. Drawing happens in
 * aa_pen::dab, which keeps what it draws and counts it in drawn_bytes for all pens together. Once
 * that count passes the limit, all pens drop their dabs, so a reference to a dab shouldn't be kept
 * across a call for another.
 */
#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Resources.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/DabShapes.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"

#include <algorithm>

namespace {

// What the drawn dabs take together. When it is too much, all are drawn anew as they are needed.
constexpr uint64_t kMostDrawn = 256 << 20;
// Has to match what the pens hold: it grows with each dab kept and goes back to 0 when they are
// dropped.
uint64_t drawn_bytes = 0;

// Small dabs show where between two pixels they lie.
int16_t subpixel_count(const DabPlan& plan, Fixed radius) {
    // The count is for each direction, so a pen has its square in dabs: a radius of 5 gives 4
    // steps and 16 dabs. Larger dabs get fewer, as they cost more memory.
    if (plan.dab_type == DabType::StaticBristle) return 4;
    if (plan.smooth_edge && radius >= 10 * kFixedOne)
        return radius < 128 * kFixedOne ? 4 : radius < 512 * kFixedOne ? 2 : 1;
    return radius < 2 * kFixedOne ? 8 : radius < 10 * kFixedOne ? 4 : radius < 30 * kFixedOne ? 2 : 1;
}

// In 16.16: step 3 of 4 is 49152, or 0.75 of a pixel.
Fixed subpixel_shift(int i, int16_t n) { return i * FixRatio(1, n); }

// One byte for each pixel after the header.
uint64_t size_of(const pen_header& dab) { return sizeof dab + uint64_t(dab.nrows) * dab.ncols; }

void forget_all_dabs() {
    for (const aa_pen& pen : *glbUmbrane.pen_vector)
        pen.forget_dabs();
    drawn_bytes = 0;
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
        // Because done doesn't exceed all, the fraction fits in 16 bits. Without a window the
        // build can't be cancelled.
        return shown_ && glbFunc.wk_fraction(static_cast<uint16_t>(done * 0xFFFF / all), false);
    }

private:
    bool shown_;
    ResFileScope file_;
};

// Takes in every subpixel shift, since a shifted dab can reach into another row or column.
void grow_by(const aa_pen& pen) {
    for (int i = 0; i < pen.n * pen.n; ++i) {
        const Rect extent = pen.extent(i);
        clone_buf_width = std::max(clone_buf_width, static_cast<int16_t>(extent.right - extent.left));
        clone_buf_height = std::max(clone_buf_height, static_cast<int16_t>(extent.bottom - extent.top));
        wellbuf_rect = {std::min(wellbuf_rect.top, extent.top), std::min(wellbuf_rect.left, extent.left),
                        std::max(wellbuf_rect.bottom, extent.bottom), std::max(wellbuf_rect.right, extent.right)};
    }
}

// No half-built brush stays behind. Cancelling shows no alert.
int16_t give_up(int16_t result) {
    dispose_brush();
    if (result == BuildResult::OutOfMemory) glbFunc.stop_alert(BuildResult::OutOfMemory);
    return result;
}

} // namespace

aa_pen::aa_pen(const DabPlan& plan, Fixed radius, Fixed angle)
    : radius(radius), angle(angle), backwards(dab_transform(angle, plan.thinness).backwards),
      n(subpixel_count(plan, radius)), plan_(plan) {}

// The index counts shifts across first and then down: with n = 4, dab 6 lies 2/4 across and 1/4
// down.
Rect aa_pen::extent(int i) const {
    return dab_extent(plan_, radius, subpixel_shift(i % n, n), subpixel_shift(i / n, n));
}

const pen_header& aa_pen::dab(int i) const {
    if (!drawn_.empty() && drawn_[i]) return *drawn_[i];
    // Checked before drawing, so the total can pass the limit by one dab; compute_brush_size
    // allows for that.
    if (drawn_bytes > kMostDrawn) forget_all_dabs();
    const auto draw = [&] {
        return make_pen(plan_, radius, angle, subpixel_shift(i % n, n), subpixel_shift(i / n, n));
    };
    Dab drawn = draw();
    if (!drawn) {
        // Drawing failed, so the memory of all the other dabs is given up for one more try.
        forget_all_dabs();
        drawn = draw();
    }
    static const Dab nothing = make_dab(1, 1, 0, 0);
    // The caller gets a one-pixel dab rather than nothing. It isn't stored, so the next call tries
    // to draw again.
    if (!drawn) return *nothing;
    drawn_bytes += size_of(*drawn);
    // Forgetting may have emptied this pen's own list too, so it gets its size back just before
    // the dab is stored.
    drawn_.resize(static_cast<size_t>(n * n));
    return *(drawn_[i] = std::move(drawn));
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
    DabPlan plan = plan_dabs(brush, penpic);
    const uint64_t size = compute_brush_size(plan);
    const auto available = static_cast<uint64_t>(RIP_instance()->GetTotalMemForApp());
    // The brush may take four fifths of the memory: of 1000 bytes, 800. On failure the old brush
    // goes as well.
    if (size > available / 10 * 8 || !glbFunc.RIP_memory_prep(size)) return give_up(BuildResult::OutOfMemory);

    // This also empties the shared plan, so it must come before the new one is moved in. From
    // there on the pens use the shared plan, as the local one has been moved from.
    dispose_brush();
    *glbUmbrane.dab_plan = std::move(plan);
    const std::vector<Fixed>&radii = glbUmbrane.dab_plan->radii, &angles = glbUmbrane.dab_plan->angles;
    if (radii.empty()) return BuildResult::Built;
    const BuildProgress progress(show_progress);
    std::vector<aa_pen>& pens = *glbUmbrane.pen_vector;
    pens.reserve(radii.size() * angles.size());
    // Radii run fastest, so the pen for angle a and radius r is at a * radii.size() + r. The
    // sizing below relies on this: the first radii.size() pens are all the radii at one angle.
    for (size_t a = 0; a < angles.size(); ++a) {
        for (const Fixed radius : radii)
            pens.emplace_back(*glbUmbrane.dab_plan, radius, angles[a]);
        if (progress.cancelled(a + 1, angles.size())) return give_up(BuildResult::Cancelled);
    }
    clone_buf_width = clone_buf_height = 0;
    wellbuf_rect = {};
    for (size_t i = 0; i < radii.size(); ++i) // a turned dab takes no more room
        grow_by(pens[i]);
    // Only now are the largest width and height known.
    allocate_brush_buffers();
    return BuildResult::Built;
}

void dispose_brush() {
    glbUmbrane.pen_vector->clear();
    *glbUmbrane.dab_plan = {};
    drawn_bytes = 0;
}

uint64_t compute_brush_size(const DabPlan& plan) {
    uint64_t all = 0, largest = 0;
    for (const Fixed radius : plan.radii) {
        const uint64_t one = compute_pen_size(plan, radius);
        const int n = subpixel_count(plan, radius);
        all += one * static_cast<uint64_t>(n * n) * plan.angles.size();
        largest = std::max(largest, one);
    }
    // Dabs are dropped past the limit, so a brush never needs more than that plus its largest dab,
    // however many it could draw.
    return std::min(all, kMostDrawn + largest);
}

// Measured without a subpixel shift: 40 by 40 pixels give 1600 bytes and the header.
uint64_t compute_pen_size(const DabPlan& plan, Fixed radius) {
    const Rect extent = dab_extent(plan, radius, 0, 0);
    return sizeof(pen_header) +
           static_cast<uint64_t>(extent.bottom - extent.top) * static_cast<uint64_t>(extent.right - extent.left);
}
