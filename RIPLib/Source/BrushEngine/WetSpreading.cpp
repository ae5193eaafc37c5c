/*
 * Lets wet paint creep from pixel to pixel, and turns dark rims between strokes that have run
 * together into even wash. In a pass each pixel picks one step by the colours and grain from
 * before it, and pigment moves in a second copy, so paint that has just arrived does not travel
 * on. A pixel of 0 is bare paper; in any other, the top byte holds the edge and a frozen bit. Rims
 * are all judged before the first is changed.
 */
#include "RIPLib/Source/BrushEngine/WetSpreading.h"

#include "Frameworks/Renderer/Renderer.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Raster/EachProcessor.h"

#include <array>

namespace {

constexpr uint32_t kFrozen = 0x02000000;
constexpr uint32_t kEven = 0x41000000;   // the top byte of paint without an edge
constexpr uint32_t kEvened = 0x45000000; // of a rim that has become wash, and looks the same
// White, so that bare paper draws paint most, and with the frozen bit set, so that nothing flows
// from it.
constexpr uint32_t kNoPaint = 0xFFFFFFFF;

struct Step {
    int v = 0, h = 0;
};
// Staying, then the straight steps clockwise from above, then the slanting ones. None may be
// longer than FlowWindow::kReach, or it would leave the loaded rows.
constexpr Step kSteps[] = {{0, 0}, {-2, 0}, {0, 2}, {2, 0}, {0, -2}, {-2, -2}, {-2, 2}, {2, 2}, {2, -2}};
constexpr int kFirstAslant = 5;

int channel(uint32_t pixel, int i) { return static_cast<int>(pixel >> (8 * i) & 255); }

// A step's attraction with its number, so that the highest bid is the first of the best steps.
int bid(int attraction, int way) { return attraction * 16 + 15 - way; }
// Attraction 10 by way 3 bids 160 + 12 = 172, which gives back 172 >> 4 = 10 and 15 - 12 = 3.
// Below zero it holds too, as the shift rounds down: -4081 gives -256 and way 0.
int attraction_of(int bid) { return bid >> 4; }
int way_of(int bid) { return 15 - (bid & 15); }

struct Line {
    const uint32_t* paint;
    const uint8_t* grain;
};

// Paint is drawn to where it is lighter, and up the grain.
[[gnu::flatten]] EACH_PROCESSOR void raise_bids(int* __restrict bids, ptrdiff_t count, Line here, Line there, int way,
                                                bool masked) {
    for (ptrdiff_t h = 0; h < count; ++h) {
        const auto lighter = [&](int i) { return channel(there.paint[h], i) - channel(here.paint[h], i); };
        const int most = std::max(std::max(lighter(0), lighter(1)), lighter(2)), rise = there.grain[h] - here.grain[h];
        // Under a mask the grain counts only where a channel is more than 4 lighter. Without one
        // it always does: between equal colours a rise of 20 attracts with 10.
        const int attraction = !masked ? most + (rise >> 1) : most > 4 ? most + rise / 2 : most;
        bids[h] = std::max(bids[h], bid(attraction, way));
    }
}

class Spreading {
public:
    explicit Spreading(const WetPicture& wet)
        : wet_(wet), masked_(wet.document.selection_masks || wet.preserves_transparency),
          paint_(*wet.target.digital_wet, wet.target.width, wet.target.height), grain_(wet.target),
          selected_(wet.target), straight_(wet.target.width), aslant_(wet.target.width) {}

    void Pass(const WetRows& fresh) {
        flow_through(
            fresh, [this](int y, auto span) { Load(y, span); }, [this](int y, auto span) { FlowRow(y, span); },
            [this](int y, auto span) { paint_.Store(y, span); });
    }

private:
    struct Row {
        const uint32_t* before;
        uint32_t* after;
        const uint8_t *grain, *selected;
    };
    const Row& row(int v) const { return rows_[v + FlowWindow::kReach]; }

    void Load(int y, RowSpan span) {
        paint_.Load(y, span);
        // Only the copy from before the pass gets white for 0. The other keeps its zeros, so paper
        // that no paint reaches is stored bare again.
        std::replace(paint_.before(y) + span.begin, paint_.before(y) + span.end, 0u, kNoPaint);
        grain_.Load(y, span);
        uint8_t* selected = selected_[y] + span.begin;
        std::fill_n(selected, span.count(), 255);
        if (!masked_) return;
        const PictureView& p = wet_.target;
        if (wet_.document.selection_masks) read_selection(wet_.document, p, y, span, selected);
        if (p.is_document || !wet_.preserves_transparency) return;
        std::vector<uint32_t> pixels(static_cast<size_t>(span.count()));
        p.color->pb_get_extended(y, span.begin, span.count(), pixels.data());
        // Where transparency is kept, a layer's pixel with a full top byte takes no paint unless
        // some already lies on it.
        for (int i = 0; i < span.count(); ++i)
            if (pixels[i] >> 24 == 255 && paint_.before(y)[span.begin + i] == kNoPaint) selected[i] = 0;
    }

    void FlowRow(int y, RowSpan span) {
        // The window reuses its rows in turn, so the pointers are set anew for each row.
        for (int i = 0, v = y - FlowWindow::kReach; i < std::ssize(rows_); ++i, ++v)
            rows_[i] = {paint_.before(v), paint_.after(v), grain_[v], selected_[v]};
        FindWays(span);
        for (int h = span.begin; h < span.end; ++h) {
            if (row(0).before[h] & kFrozen || row(0).selected[h] == 0) continue; // no paint counts as frozen
            if (const Step to = WayAt(h); to.v != 0 || to.h != 0) Move(h, to);
        }
    }

    // For each pixel of the span, the straight and the slanting step that draw its paint most.
    void FindWays(RowSpan span) {
        const auto at = [&](Step to) {
            return Line{row(to.v).before + span.begin + to.h, row(to.v).grain + span.begin + to.h};
        };
        // Staying bids first and wins ties, having the highest low bits. Under a mask a step must
        // therefore attract with at least 3; without one, -256 lets almost any step win, even to
        // darker paint.
        for (std::vector<int>* best : {&straight_, &aslant_})
            std::fill_n(best->begin() + span.begin, span.count(), bid(masked_ ? 2 : -256, 0));
        for (int way = 1; way < std::ssize(kSteps); ++way)
            raise_bids((way < kFirstAslant ? straight_ : aslant_).data() + span.begin, span.count(), at({}),
                       at(kSteps[way]), way, masked_);
    }

    // Nowhere is (0, 0).
    Step WayAt(int h) const {
        const int straight = straight_[h], aslant = aslant_[h];
        // A slanting step must beat the straight one by more than a quarter: against 20, 25 still
        // loses (100 <= 100) and 26 wins (104 > 100).
        if (way_of(aslant) == 0 || 4 * attraction_of(aslant) <= 5 * attraction_of(straight))
            return kSteps[way_of(straight)];
        const Step to = kSteps[way_of(aslant)];
        // Beside the corner, to the side with the higher grain; clockwise when both are level.
        Step first{to.v, to.h / 2}, second{to.v / 2, to.h};
        // Where both signs agree, the clockwise side is the other one: from (-2, -2) level grain
        // must give (-2, -1).
        if (to.v == to.h) std::swap(first, second);
        return row(first.v).grain[h + first.h] > row(second.v).grain[h + second.h] ? first : second;
    }

    // Each channel is settled by itself, and flows only if the target had less of its pigment
    // before the pass. The amount comes from the old pixels but is applied to the new ones, which
    // keeps what others gave or took meanwhile.
    void Move(int h, Step to) const {
        constexpr int kShare = 6; // of 16
        const int16_t* absorption = pBSR->absorption_table;
        uint32_t &source = row(0).after[h], &target = row(to.v).after[h + to.h];
        const uint32_t here = row(0).before[h], there = row(to.v).before[h + to.h];
        const uint32_t old_source = source ? source : kNoPaint, old_target = target ? target : kNoPaint;
        uint32_t new_source = 0, new_target = 0;
#pragma GCC unroll 3
        for (int i = 0; i < 3; ++i) {
            const auto pigment = [&](uint32_t pixel) { return absorption[channel(pixel, i)]; };
            const int more = pigment(here) - pigment(there);
            // Less than half the difference, so one move cannot turn it round: of 100, 600 >> 4 =
            // 37 go, which leaves 26.
            const int moved = std::max(0, more) * kShare >> 4;
            const auto light = [&](int amount) {
                return uint32_t{pBSR->density_table[std::clamp(amount, 0, Renderer::kDensityEntries - 1)]} << (8 * i);
            };
            new_source |= light(pigment(old_source) - moved);
            new_target |= light(pigment(old_target) + moved);
        }
        // The factor 257 stretches 0 to 255 over 16 bits, up to 65535. A pixel that is changed
        // loses its edge and becomes even paint.
        const auto blend = [](uint32_t& pixel, uint32_t fresh, int selected) {
            if (selected == 0) return;
            if (selected < 255)
                fresh = mix_colors(pixel ? pixel : kNoPaint, fresh, static_cast<uint16_t>(selected * 257));
            pixel = (fresh & 0xFFFFFF) | kEven;
        };
        blend(source, new_source, row(0).selected[h]);
        blend(target, new_target, row(to.v).selected[h + to.h]);
    }

    const WetPicture& wet_;
    bool masked_;
    FlowWindow paint_;
    GrainWindow grain_, selected_;
    std::vector<int> straight_, aslant_; // bids
    std::array<Row, 2 * FlowWindow::kReach + 1> rows_{};
};

// The dark rims of strokes: those beside bare paper, and inner ones, which become wash. Where a gap between two strokes
// closes, paper comes and goes: the rims fade there, or they would end in dashes.
class RimMap {
public:
    explicit RimMap(const CRect& bounds)
        : bounds_(bounds), kinds_(static_cast<size_t>(bounds.Width()) * static_cast<size_t>(bounds.Height())) {}

    void Add(int v, int h, bool inner) {
        kinds_[At(v, h)] = inner ? kInner : kOuter;
        has_inner_ |= inner;
    }
    // Calls with the darkest edge that a rim may keep.
    void ForPaler(int reach, const auto& use) const {
        // Outer rims are asked too, and fade where inner ones outnumber them.
        for (int v = bounds_.top; has_inner_ && v < bounds_.bottom; ++v)
            for (int h = bounds_.left; h < bounds_.right; ++h)
                if (kinds_[At(v, h)] != kNone)
                    if (const uint32_t darkest = DarkestAt(v, h, reach); darkest < 255) use(v, h, darkest);
    }

private:
    enum Kind : uint8_t { kNone, kInner, kOuter };

    size_t At(int v, int h) const {
        return static_cast<size_t>(v - bounds_.top) * static_cast<size_t>(bounds_.Width()) +
               static_cast<size_t>(h - bounds_.left);
    }
    uint32_t DarkestAt(int v, int h, int reach) const {
        uint32_t near[3] = {}; // of every other place
        for (int y = std::max(v - reach, bounds_.top); y < std::min(v + reach + 1, bounds_.bottom); y += 2)
            for (int x = std::max(h - reach, bounds_.left); x < std::min(h + reach + 1, bounds_.right); x += 2)
                ++near[kinds_[At(y, x)]];
        constexpr uint32_t kWash = kEvened >> 24;
        // This also keeps a count of 0 out of the division below.
        if (near[kOuter] >= near[kInner]) return 255;
        // 10 outer and 40 inner rims give 69 + 46 = 115, and 113 without the frozen bit. That bit
        // must be clear, as the caller combines the result with the pixel's own and would freeze
        // it otherwise.
        return ((kWash + (255 - kWash) * near[kOuter] / near[kInner]) & ~(kFrozen >> 24)) | 1;
    }

    CRect bounds_;
    std::vector<uint8_t> kinds_;
    bool has_inner_ = false;
};

} // namespace

WetRows find_wet_paint(const PictureView& p, const CRect& area, bool frozen_too) {
    WetRows wet(p.width, p.height);
    // Spans run from the first match in a row to the last, so dry or frozen pixels may lie
    // between; FlowRow tests each one again.
    wet.Find(*p.digital_wet, area, [=](uint32_t pixel) { return pixel != 0 && (frozen_too || !(pixel & kFrozen)); });
    return wet;
}

void wet_diffuse(const WetPicture& wet, WetRows fresh, int passes) {
    Spreading spreading(wet);
    // Paint gets at most two pixels further in a pass, so the next one must look that much wider:
    // three passes cover the first rows grown by 0, 2 and 4.
    for (int pass = 0; pass < passes; ++pass, fresh = fresh.Grown(FlowWindow::kReach))
        spreading.Pass(fresh);
}

void freeze_wet_paint(const PictureView& p, const WetRows& wet, bool frozen) {
    std::vector<uint32_t> row;
    for (int y = 0; y < wet.height(); ++y) {
        if (wet[y].count() == 0) continue;
        row.resize(static_cast<size_t>(wet[y].count()));
        p.digital_wet->pb_get(y, wet[y].begin, wet[y].count(), row.data());
        // Bare paper must stay 0: with the frozen bit alone it would pass for paint.
        for (uint32_t& pixel : row)
            if (pixel != 0) pixel = frozen ? pixel | kFrozen : pixel & ~kFrozen;
        p.digital_wet->pb_put(y, wet[y].begin, wet[y].count(), row.data());
    }
}

WetRows even_inner_rims(const PictureView& p, const CRect& area,
                        const std::function<void(const Rect&)>& before_change) {
    constexpr int kWidth = 5;
    IPictureDatabase& plane = *p.digital_wet;
    const auto edge = [](uint32_t pixel) { return (pixel & ~kFrozen) >> 24; };
    const auto is_rim = [edge](uint32_t pixel) { return edge(pixel) > kEvened >> 24; };
    // Steps are two pixels long, so halving makes far the distance along each axis used. Places
    // beyond the picture show its outermost pixels, so its border does not count as paper.
    const auto seen_from = [&](const Step& place, Step way, int far) {
        return plane.GetPixel(std::clamp(place.v + far * way.v / 2, 0, p.height - 1),
                              std::clamp(place.h + far * way.h / 2, 0, p.width - 1));
    };
    const auto meets_paper = [&](const Step& place) {
        for (int far = kWidth; far > 0; --far) // beside wide paper the first look tells
            for (const Step way : kSteps)
                if (seen_from(place, way, far) == 0) return true;
        return false;
    };
    // Strokes that are little more than rims would only turn pale where they are close. What was a rim still counts as
    // one, or they would in patches.
    const auto lies_in_wash = [&](const Step& place) {
        // Bare paper counts for neither side, and a tie leaves the rim dark.
        int wash = 0, rims = 0;
        for (const Step way : std::span(kSteps).subspan(1))
            for (int far = kWidth; far < 2 * kWidth; ++far)
                if (const uint32_t pixel = seen_from(place, way, far)) ++(edge(pixel) < kEvened >> 24 ? wash : rims);
        return wash > rims;
    };
    WetRows rims(p.width, p.height), paler(p.width, p.height);
    rims.Find(plane, area, is_rim);
    RimMap map(rims.Bounds());
    std::vector<uint32_t> row(static_cast<size_t>(p.width));
    for (int v = 0; v < rims.height(); ++v) {
        const RowSpan span = rims[v];
        plane.pb_get(v, span.begin, span.count(), row.data());
        // A rim away from paper that does not lie in wash is entered as outer too, and so holds
        // back the fading of its neighbours.
        for (int h = span.begin; h < span.end; ++h)
            if (is_rim(row[h - span.begin])) map.Add(v, h, !meets_paper({v, h}) && lies_in_wash({v, h}));
    }
    // Collected first, because before_change must be called while the plane still has its old
    // pixels.
    std::vector<std::pair<Step, uint32_t>> changed;
    map.ForPaler(2 * kWidth, [&](int v, int h, uint32_t darkest) {
        const uint32_t pixel = plane.GetPixel(v, h);
        // An edge already this pale stays, so rims are never darkened.
        if (edge(pixel) <= darkest) return;
        changed.push_back({{v, h}, (pixel & (kFrozen | 0xFFFFFF)) | darkest << 24});
        paler[v].Add({h, h + 1});
    });
    paler.ForBands(before_change);
    for (const auto& [place, pixel] : changed)
        plane.pb_put(place.v, place.h, 1, &pixel);
    return paler;
}
