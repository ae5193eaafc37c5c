/*
 * Filters float planes in place, passing the floats unchanged through the databases' 32-bit cells.
 * Soften and Highpass use FloatFilter, which blurs columns from the target into the work database
 * and rows back again, once for each spacing. EdgeDetect and HysteresisThreshold use ByNeighbours,
 * which holds three unfiltered rows in memory and so needs no work database. In both, results
 * replace cells only once the filter no longer needs the old ones.
 */
#include "RIPLib/Source/PicDB/FloatDatabase.h"

#include "RIPLib/Source/BrushEngine/EngineContract.h"

#include <cstring>
#include <memory>
#include <new>
#include <utility>

namespace {
using Line = std::unique_ptr<float[]>;
Line NewLine(int32_t length) { return Line(new (std::nothrow) float[length]); }

// The row is counted in the database, but line[0] is the cell at r.left.
void GetRow(IPictureDatabase* from, const Rect& r, int32_t row, float* line) {
    from->pb_get(row, r.left, r.right - r.left, reinterpret_cast<uint32_t*>(line));
}
void PutRow(IPictureDatabase* to, const Rect& r, int32_t row, const float* line) {
    to->pb_put(row, r.left, r.right - r.left, reinterpret_cast<const uint32_t*>(line));
}

class FloatFilter {
public:
    FloatFilter(const picture_database& target, const picture_database& work, const Rect& r, float radius)
        : target_(target), work_(work), r_(r), levels_(r, radius) {
        // An empty rectangle leaves the lines null, so Ready refuses it just as it does a failed
        // allocation. Each line fits the longer side, because it serves columns and rows alike.
        if (Height() <= 0 || Width() <= 0) return;
        in_ = NewLine(std::max(Height(), Width()));
        out_ = NewLine(std::max(Height(), Width()));
    }

    bool Ready() const { return in_ && out_ && target_.valid() && work_.valid(); }
    // A radius of 6 in a large rectangle gives a level of about 2.58: full passes at spacings 1
    // and 2, then one at 4 that counts for 58 percent. That makes three.
    int32_t Passes() const { return levels_.whole + 1; }
    int32_t Width() const { return r_.right - r_.left; }
    int32_t Height() const { return r_.bottom - r_.top; }

    void Soften(StageProgress& progress) {
        for (int32_t k = 0; k < levels_.whole; ++k) {
            Convolve(1 << k, nullptr, progress);
            progress.NextStage();
        }
        // The last stage is left open, so a caller with more to do must call NextStage itself.
        Convolve(1 << levels_.whole, &levels_.fraction, progress);
    }

    // Hands each row over and writes back what the visitor makes of it.
    template <typename Visit>
    void Rows(IPictureDatabase* to, const StageProgress& progress, Visit visit) {
        for (int32_t y = r_.top; y < r_.bottom; ++y) {
            GetRow(target_, r_, y, in_.get());
            // Only the first line is written back. The second is room for the visitor's own use.
            visit(y, in_.get(), out_.get());
            PutRow(to, r_, y, in_.get());
            progress.Report(static_cast<float>(y - r_.top) / static_cast<float>(Height()));
        }
    }

private:
    void FilterLine(int32_t length, int32_t spacing) {
        const float* in = in_.get();
        for (int32_t i = 0; i < length; ++i) {
            // Beyond the ends the end cell is repeated, however wide the spacing. At spacing 1,
            // the cells 0 0 4 0 0 become 0 1 2 1 0. The weights add up to 1, so a flat line stays
            // flat.
            const float before = in[std::max(i - spacing, 0)], after = in[std::min(i + spacing, length - 1)];
            out_[i] = (2 * in[i] + before + after) * 0.25f;
        }
    }

    void Convolve(int32_t spacing, const float* fraction, const StageProgress& progress) {
        // Every column and every row counts as one equal step of the pass.
        const float step = 1.0f / static_cast<float>(Width() + Height());
        float done = 0;
        const auto report = [&] {
            progress.Report(done);
            done += step;
        };
        // The columns go to the work database, so the target keeps its state from before this pass
        // until the rows are written.
        for (int32_t c = r_.left; c < r_.right; ++c) {
            target_->pb_get_column(r_.top, c, Height(), reinterpret_cast<uint32_t*>(in_.get()));
            FilterLine(Height(), spacing);
            work_->pb_put_column(r_.top, c, Height(), reinterpret_cast<const uint32_t*>(out_.get()));
            report();
        }
        for (int32_t y = r_.top; y < r_.bottom; ++y) {
            GetRow(work_, r_, y, in_.get());
            FilterLine(Width(), spacing);
            // The filtered row is in out_, which frees in_ for the target's old row. With a
            // fraction of 0.25, an old 0.2 and a filtered 0.6 give 0.3.
            if (fraction) {
                GetRow(target_, r_, y, in_.get());
                for (int32_t i = 0; i < Width(); ++i)
                    out_[i] = in_[i] + (out_[i] - in_[i]) * *fraction;
            }
            PutRow(target_, r_, y, out_.get());
            report();
        }
    }

    const picture_database target_, work_;
    const Rect r_;
    const SoftenLevels levels_;
    Line in_, out_;
};

// Makes each cell from the nine around it. At the rectangle's edges the cells there stand for those beyond.
template <typename Cell>
void ByNeighbours(const picture_database& target, const Rect& r, ProgressCallback callback, Cell cell) {
    const int32_t width = r.right - r.left, height = r.bottom - r.top;
    if (width <= 0 || height <= 0) return;
    Line above = NewLine(width), row = NewLine(width), below = NewLine(width), out = NewLine(width);
    if (!above || !row || !below || !out) {
        constexpr int16_t kOutOfMemory = 11;
        if (glbFunc.stop_alert) glbFunc.stop_alert(kOutOfMemory);
        return;
    }
    // The first row also serves as the one above it.
    GetRow(target, r, r.top, row.get());
    std::copy_n(row.get(), width, above.get());
    const StageProgress progress(callback, 1);
    for (int32_t i = 0; i < height; ++i) {
        // Read before row i is written, so even the last row, which stands in for the one below
        // it, is still unfiltered.
        GetRow(target, r, r.top + std::min(i + 1, height - 1), below.get());
        for (int32_t j = 0; j < width; ++j)
            out[j] = cell(above.get(), row.get(), below.get(), std::max(j - 1, 0), j, std::min(j + 1, width - 1));
        PutRow(target, r, r.top + i, out.get());
        progress.Report(static_cast<float>(i) / static_cast<float>(height));
        // The two swaps move each row up by one and leave the oldest buffer to be filled next.
        std::swap(above, row);
        std::swap(row, below);
    }
}
} // namespace

void CFloatDatabase::Soften(const picture_database& target, const picture_database& work, const Rect* r, float radius,
                            ProgressCallback callback) {
    FloatFilter filter(target, work, *r, radius);
    if (radius == 0 || !filter.Ready()) return;
    StageProgress progress(callback, filter.Passes());
    filter.Soften(progress);
}

void CFloatDatabase::Highpass(const picture_database& target, const picture_database& work,
                              const picture_database& backup, const Rect* r, float radius, float amount,
                              ProgressCallback callback) {
    FloatFilter filter(target, work, *r, radius);
    if (radius == 0 || !filter.Ready() || !backup.valid()) return;
    // Two stages more than the blur: the backup before it and the combination after it.
    StageProgress progress(callback, filter.Passes() + 2);
    // The empty visitor changes nothing, so this copies the target. It must come before Soften
    // overwrites it, and the backup must not be the work database, which Soften also overwrites.
    filter.Rows(backup, progress, [](int32_t, float*, float*) {});
    progress.NextStage();
    filter.Soften(progress);
    progress.NextStage();
    filter.Rows(target, progress, [&](int32_t y, float* soft, float* unfiltered) {
        GetRow(backup, *r, y, unfiltered);
        // With an amount of 1, a softened 0.4 and an unfiltered 0.7 give 0.8, and a flat area
        // becomes 0.5.
        for (int32_t i = 0; i < filter.Width(); ++i)
            soft[i] = (0.5f - soft[i]) * amount + unfiltered[i];
    });
}

void CFloatDatabase::EdgeDetect(const picture_database& target, const Rect* r, float strength,
                                ProgressCallback callback) {
    if (!target.valid() || !r || strength == 0) return;
    ByNeighbours(target, *r, callback,
                 [strength](const float* p, const float* c, const float* n, int32_t l, int32_t j, int32_t k) {
                     // Eight times the middle less its neighbours is 0 on flat ground, and the
                     // added 1 makes that white. With a strength of 1, a cell 0.05 darker than all
                     // its neighbours gives -0.4 and ends at 0.6. Values above 0.62 are not
                     // raised.
                     float e = (-c[l] - p[l] - n[l] - p[j] + 8 * c[j] - n[j] - c[k] - p[k] - n[k]) * strength;
                     if (!(e > 0.62f)) e += 1;
                     return std::max(0.0f, std::min(kMaxLuminanceValue, e));
                 });
}

void CFloatDatabase::HysteresisThreshold(const picture_database& target, const Rect* r, float centre, float neighbours,
                                         ProgressCallback callback) {
    if (!target.valid() || !r) return;
    ByNeighbours(target, *r, callback,
                 [=](const float* p, const float* c, const float* n, int32_t l, int32_t j, int32_t k) {
                     // The neighbours are unfiltered values, so a cell raised to 1 does not help
                     // the next one. With thresholds 0.6 and 0.4, a 0.7 becomes 1 if its least
                     // neighbour is 0.45 and stays 0.7 if that is 0.4.
                     const float least = std::min({c[l], c[k], p[l], p[j], p[k], n[l], n[j], n[k]});
                     return c[j] > centre && least > neighbours ? kMaxLuminanceValue : c[j];
                 });
}
