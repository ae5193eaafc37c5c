/*
 * Resizes rasters in one pass from the top row to the bottom one. resizepic checks the sizes,
 * copies equal ones, and otherwise picks a kind, which knows how an entry is split, weighed and
 * joined again, and passes it to one of three ways: Reduce, EnlargeBicubic or EnlargeBilinear.
 * Each way draws source rows through Line, brings them to the new width first, then combines them
 * downwards and hands finished rows to Run::Put. Any result but 0 from there ends the work.
 * resize_area and resize_pixels feed the same core from databases and from functions.
 */
#include "Source/CanvasOps/Engines/Resample.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/Raster/EachProcessor.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "Source/Dialogs/Progress.h"

#include <algorithm>
#include <bit>
#include <new>
#include <vector>

// Weights of the cubic curve through samples at -1, 0, 1 and 2, for a place t from 0 to below 1.
// Entry 128, half way, holds -512, 4608, 4608 and -512.
constinit const std::array<cubic_weights, 256> cubic_table = [] {
    std::array<cubic_weights, 256> table{};
    for (size_t i = 0; i < table.size(); ++i) {
        const double t = static_cast<double>(i) / 256;
        const auto share = [](double weight) { return static_cast<int16_t>(weight * 8192); };
        const int16_t before = share(-t * (t - 1) * (t - 2) / 6), left = share((t + 1) * (t - 1) * (t - 2) / 2),
                      right = share(-(t + 1) * t * (t - 2) / 2);
        // The other shares were cut to whole numbers, so the last takes what is left of 8192. With
        // another sum an even area would change its value.
        table[i] = {before, left, right, static_cast<int16_t>(8192 - before - left - right)};
    }
    return table;
}();

namespace {

struct Run {
    int src_rows, src_cols, dst_rows, dst_cols;
    row_callback get;
    void* get_data;
    row_callback put;
    void* put_data;
    bool abortable;
    double min, max;

    // A stop by the receiver wins over a cancel by the user. kResized is 0, which lets the callers
    // return on any other result.
    int16_t Put(std::vector<uint32_t>& row) const {
        if (put(put_data, row.data()) == 1) return kResizeStopped;
        return abortable && test_abort() ? kResizeCancelled : kResized;
    }
};

// Places between samples are 16.16 numbers, or floats.
int Whole(Fixed place) { return place >> 16; }
int Whole(float place) { return static_cast<int>(place); }
int32_t Fraction(Fixed place) { return place & 0xFFFF; }
float Fraction(float place) { return place - std::floor(place); }

// --- How an entry is taken apart. The channels of one are worked on together.

using Lanes = int32_t __attribute__((vector_size(16)));
using LaneBytes = uint8_t __attribute__((vector_size(16)));

// Works on a number and on a vector alike: a vector is compared lane by lane, and adding `highest`
// to a zero vector fills all lanes with it.
template <typename Value>
Value Bounded(Value value, int32_t highest) {
    value = value < 0 ? Value{} : value;
    return value > highest ? Value{} + highest : value;
}

struct PixelChannels {
    using Value = Lanes;
    static constexpr int kFineBits = 6; // as many as leave room for the sums
    static Lanes Split(uint32_t entry) {
        const auto bytes = reinterpret_cast<LaneBytes>(Lanes{static_cast<int32_t>(entry)});
        return reinterpret_cast<Lanes>(
            __builtin_shufflevector(bytes, LaneBytes{}, 0, 16, 16, 16, 1, 16, 16, 16, 2, 16, 16, 16, 3, 16, 16, 16));
    }
    // Bounding comes first, because only the lowest byte of each lane is kept: 256 would turn into
    // 0 and -1 into 255.
    static uint32_t Join(Lanes value) {
        const auto bytes = reinterpret_cast<LaneBytes>(Bounded(value, 255));
        return static_cast<uint32_t>(reinterpret_cast<Lanes>(__builtin_shuffle(bytes, LaneBytes{0, 4, 8, 12}))[0]);
    }
    // An average of at most 255 << 6 = 16320 times 65535 is about 1.07 billion, which still fits a
    // signed 32-bit lane.
    static Lanes Part(Lanes value, int32_t fraction) { return value * fraction >> 16; }
};

struct MaskChannel {
    using Value = int32_t;
    static constexpr int kFineBits = 6; // as many as leave room for the sums
    static int32_t Split(uint32_t entry) { return static_cast<int32_t>(entry >> 24); }
    static uint32_t Join(int32_t value) { return static_cast<uint32_t>(Bounded(value, 255)) << 24; }
    static int32_t Part(int32_t value, int32_t fraction) { return value * fraction >> 16; }
};

struct DyeChannels {
    using Value = Lanes;
    static constexpr int kFineBits = 4;
    static Lanes Split(uint32_t entry) {
        return Lanes{static_cast<int32_t>(entry >> 20 & 1023), static_cast<int32_t>(entry >> 10 & 1023),
                     static_cast<int32_t>(entry & 1023), 0};
    }
    static uint32_t Join(Lanes value) {
        value = Bounded(value, 1023);
        return static_cast<uint32_t>(value[0] << 20 | value[1] << 10 | value[2]);
    }
    static Lanes Part(Lanes value, int32_t fraction) { return value * fraction / 65535; }
};

// --- The arithmetic of each kind of sample

template <typename Channels>
struct FixedPointKind : Channels {
    using Value = typename Channels::Value;
    using Place = Fixed;
    static Fixed Ratio(int a, int b) { return FixRatio(a, b); }

    // Averages keep some bits below the point until the end: else white would come out as nearly white.
    static constexpr int kFine = Channels::kFineBits, kHalf = 1 << 15;
    // Each output column covers the source from x to x + step, and the step is at least 1, as
    // Reduce runs only when no side grows. From 5 columns to 2 it is 2.5: column 0 gets samples 0
    // and 1 and half of 2, column 1 the other half of 2 with 3 and 4, and each sum is multiplied
    // by 0.4.
    static void Average(const Run& run, const Value* line, Value* out) {
        const Fixed step = Ratio(run.src_cols, run.dst_cols), scale = Ratio(run.dst_cols, run.src_cols);
        Fixed x = 0;
        for (int i = 0; i < run.dst_cols; ++i, x += step) {
            // In the final column `last` can equal src_cols, which reads the extra sample that
            // Line puts behind the row.
            const int first = Whole(x), last = Whole(x + step);
            // Whole samples are added after the rounding, so that no sum outgrows 32 bits.
            Value sum =
                (line[first] * (kFixedOne - Fraction(x)) + line[last] * Fraction(x + step) + (kHalf >> kFine)) >>
                (16 - kFine);
            for (int between = first + 1; between < last; ++between)
                sum += line[between] << kFine;
            out[i] = (sum * scale + kHalf) >> 16;
        }
    }
    static uint32_t Mean(const Run&, Value sum, Fixed scale) {
        return Channels::Join((sum * scale + (kHalf << kFine)) >> (16 + kFine));
    }

    static const int16_t* Weights(Fixed place) { return cubic_table[place >> 8 & 255].data(); }
    // The weights have 13 bits; dropping 8 leaves 5 below the point for the second pass. That adds
    // 13 more, hence the shift by 18 in Down, with 131072 as its half. Values below 0 or too high
    // stay in until Join bounds them.
    static Value Across(Value weighted) { return weighted >> 8; }
    static uint32_t Down(const Run&, Value weighted) { return Channels::Join((weighted + 131072) >> 18); }

    static Value Between(Value a, Value b, int32_t fraction) { return a + ((b - a) * fraction >> 16); }
};

// A sample that is partly used up is blended with its right neighbour by that part.
template <typename Real>
void AverageReals(const Run& run, const Real* line, Real* out) {
    // From 3 samples to 2 the span is 1.5. The first result is sample 0 and half of sample 1,
    // times 2/3. Half of sample 1 is left, so the next value blends 1 and 2 evenly and counts 0.5;
    // sample 2 follows with 1, which makes weights of 0.25 and 1.25.
    const Real ratio = static_cast<Real>(run.dst_cols) / static_cast<Real>(run.src_cols), span = 1 / ratio;
    Real available = 1, needed = span, sum = 0;
    for (int i = 0, at = 0; i < run.dst_cols;) {
        const Real value = line[at] * available + (1 - available) * line[at + 1];
        if (needed > available) {
            sum += value * available;
            needed -= available;
            available = 1;
            // Rounding may ask for more than the row holds; the last sample is then used again,
            // and at + 1 is still inside Line's padding.
            at = std::min(at + 1, run.src_cols - 1);
        } else {
            out[i++] = (sum + value * needed) * ratio;
            available -= needed;
            needed = span;
            sum = 0;
        }
    }
}

struct IntegerKind {
    using Value = double;
    using Place = Fixed;
    static Fixed Ratio(int a, int b) { return FixRatio(a, b); }
    static double Split(uint32_t entry) { return entry; }
    static uint32_t Join(double value) { return Truncate<uint32_t>(value); }
    // Some cubic weights are negative, so a result can leave the range of its samples; hence the
    // limits.
    static uint32_t Bound(const Run& run, double value) {
        return Join(std::min(std::max(value, std::trunc(run.min)), std::trunc(run.max)));
    }

    static void Average(const Run& run, const double* line, double* out) { AverageReals(run, line, out); }
    static double Part(double value, int32_t fraction) { return value * fraction / kFixedOne; }
    // The ratio comes from the row counts rather than from the 16.16 scale, whose rounding would
    // show in large numbers.
    static uint32_t Mean(const Run& run, double sum, Fixed) {
        return Bound(run, std::round(sum * run.dst_rows / run.src_rows));
    }

    static const int16_t* Weights(Fixed place) { return cubic_table[place >> 8 & 255].data(); }
    static double Across(double weighted) { return std::trunc(weighted / 8192); }
    static uint32_t Down(const Run& run, double weighted) { return Bound(run, weighted / 8192); }

    static double Between(double a, double b, int32_t fraction) { return std::trunc(a + (b - a) * fraction / 65535); }
};

struct FloatKind {
    using Value = float;
    using Place = float;
    static float Ratio(int a, int b) { return static_cast<float>(a) / static_cast<float>(b); }
    static float Split(uint32_t entry) { return std::bit_cast<float>(entry); }
    // Sets no limits, as bilinear values lie between their neighbours. Averages and cubic sums go
    // through Down, which does.
    static uint32_t Join(float value) { return std::bit_cast<uint32_t>(value); }
    static uint32_t Down(const Run& run, float value) {
        return Join(std::min(std::max(value, static_cast<float>(run.min)), static_cast<float>(run.max)));
    }

    static void Average(const Run& run, const float* line, float* out) { AverageReals(run, line, out); }
    static float Part(float value, float fraction) { return value * fraction; }
    static uint32_t Mean(const Run& run, float sum, float scale) { return Down(run, sum * scale); }

    static const float* Weights(float place) { return cubic_4x4_weights(Whole(Fraction(place) * kCubicSteps)); }
    static float Across(float weighted) { return weighted; }

    static float Between(float a, float b, float fraction) { return a + (b - a) * fraction; }
};

// --- The three ways

// The source row read last, taken apart; its first and last samples go on to both sides, and the last row for ever.
template <typename Kind>
class Line {
public:
    using Value = typename Kind::Value;
    // Three more values than columns: one before the row and two behind it, as far as the cubic
    // weights reach from the first and last samples.
    explicit Line(const Run& run) : run(run), entries(run.src_cols), values(run.src_cols + 3) {}

    // Counts calls rather than rows, so that loops waiting for rows_read to pass a place also end
    // below the last row; `get` is called src_rows times at most. The samples are overwritten by
    // the next call that reads a row.
    const Value* Next() {
        Value* samples = values.data() + 1;
        if (rows_read++ >= run.src_rows) return samples;
        run.get(run.get_data, entries.data());
        const uint32_t* read = entries.data();
        const int count = run.src_cols;
        for (int i = 0; i < count; ++i)
            samples[i] = Kind::Split(read[i]);
        samples[-1] = samples[0];
        samples[count] = samples[count + 1] = samples[count - 1];
        return samples;
    }
    int rows_read = 0;

private:
    const Run& run;
    std::vector<uint32_t> entries;
    std::vector<Value> values;
};

// `sums` gathers the rows that fall onto one output row, and `latest` is the row that its lower
// edge cuts. From 5 rows to 2 the edges lie at 2.5 and 5: the first result is rows 0 and 1 and
// half of 2, times 0.4, and the other half of 2 stays in `sums` for the second.
template <typename Kind>
int16_t Reduce(const Run& run) {
    using Value = typename Kind::Value;
    const int count = run.dst_cols;
    Line<Kind> line(run);
    std::vector<Value> rows(2 * count);
    std::vector<uint32_t> out(count);
    Value *sums = rows.data(), *latest = sums + count;
    const auto read = [&](Value* into) { Kind::Average(run, line.Next(), into); };

    read(sums);
    const auto step = Kind::Ratio(run.src_rows, run.dst_rows), scale = Kind::Ratio(run.dst_rows, run.src_rows);
    auto y = step;
    for (int row = 0; row < run.dst_rows; ++row, y += step) {
        // Reads at least one row, so the step must not be below 1; is_reduced sees to that.
        // Afterwards `latest` is row Whole(y). If the edge falls on a whole number, the fraction
        // is 0 and all of `latest` goes to the next output row.
        for (read(latest); line.rows_read <= Whole(y); read(latest))
            for (int i = 0; i < count; ++i)
                sums[i] += latest[i];
        const auto fraction = Fraction(y);
        uint32_t* finished = out.data();
        for (int i = 0; i < count; ++i) {
            const Value part = Kind::Part(latest[i], fraction);
            finished[i] = Kind::Mean(run, sums[i] + part, scale);
            sums[i] = latest[i] - part;
        }
        if (const int16_t result = run.Put(out)) return result;
    }
    return kResized;
}

// From 3 samples to 5 the step is 2 / 4 = 0.5, so the places are 0, 0.5, 1, 1.5 and 2, and both
// ends are hit. A single output sample takes place 0, which also avoids dividing by 0.
template <typename Kind>
typename Kind::Place StepBetweenEnds(int from, int to) {
    return to > 1 ? Kind::Ratio(from - 1, to - 1) : typename Kind::Place{};
}

template <typename Kind>
int16_t EnlargeBicubic(const Run& run) {
    using Value = typename Kind::Value;
    const int count = run.dst_cols, last = run.src_cols - 1;
    const auto step_x = StepBetweenEnds<Kind>(run.src_cols, count);
    const auto step_y = StepBetweenEnds<Kind>(run.src_rows, run.dst_rows);
    Line<Kind> line(run);
    std::vector<Value> rows(4 * count);
    std::vector<uint32_t> out(count);
    Value* ring[4] = {&rows[0], &rows[count], &rows[2 * count], &rows[3 * count]}; // oldest first

    typename Kind::Place y{};
    for (int row = 0; row < run.dst_rows; ++row, y += step_y) {
        // Reads until the ring holds rows Whole(y) - 1 to Whole(y) + 2, to which the four weights
        // belong.
        while (line.rows_read <= Whole(y) + 2) {
            std::rotate(ring, ring + 1, ring + 4);
            const Value* samples = line.Next();
            typename Kind::Place x{};
            for (int i = 0; i < count; ++i, x += step_x) {
                // Summed steps can come out a little beyond the last sample; held at `last`, s[2]
                // is still within Line's padding.
                const Value* s = samples + std::min(Whole(x), last);
                const auto* w = Kind::Weights(x);
                ring[3][i] = Kind::Across(s[-1] * w[0] + s[0] * w[1] + s[1] * w[2] + s[2] * w[3]);
            }
            // The row above the first is a copy of the first. Two more rotations bring it to
            // ring[0] before anything is put.
            if (line.rows_read == 1) std::copy_n(ring[3], count, ring[2]);
        }
        const auto* w = Kind::Weights(y);
        const auto w0 = w[0], w1 = w[1], w2 = w[2], w3 = w[3];
        uint32_t* finished = out.data();
        for (int i = 0; i < count; ++i)
            finished[i] = Kind::Down(run, ring[0][i] * w0 + ring[1][i] * w1 + ring[2][i] * w2 + ring[3][i] * w3);
        if (const int16_t result = run.Put(out)) return result;
    }
    return kResized;
}

template <typename Kind>
int16_t EnlargeBilinear(const Run& run) {
    using Value = typename Kind::Value;
    const int count = run.dst_cols, last = run.src_cols - 1;
    const auto step_x = StepBetweenEnds<Kind>(run.src_cols, count);
    const auto step_y = StepBetweenEnds<Kind>(run.src_rows, run.dst_rows);
    Line<Kind> line(run);
    std::vector<Value> above(count), below(count);
    std::vector<uint32_t> out(count);

    typename Kind::Place y{};
    for (int row = 0; row < run.dst_rows; ++row, y += step_y) {
        // For y = 1.25 it reads until three rows are in: `above` is then row 1 and `below` row 2,
        // and the result is three quarters of the one and a quarter of the other.
        while (line.rows_read <= Whole(y) + 1) {
            above.swap(below);
            const Value* samples = line.Next();
            typename Kind::Place x{};
            for (int i = 0; i < count; ++i, x += step_x) {
                const Value* s = samples + std::min(Whole(x), last);
                below[i] = Kind::Between(s[0], s[1], Fraction(x));
            }
        }
        for (int i = 0; i < count; ++i)
            out[i] = Kind::Join(Kind::Between(above[i], below[i], Fraction(y)));
        if (const int16_t result = run.Put(out)) return result;
    }
    return kResized;
}

// Entries pass whole, without being split, so even bits that a kind would drop are kept.
int16_t CopyRows(const Run& run) {
    std::vector<uint32_t> row(run.src_cols);
    for (int i = 0; i < run.src_rows; ++i) {
        run.get(run.get_data, row.data());
        if (const int16_t result = run.Put(row)) return result;
    }
    return kResized;
}

// Averaging needs fewer rows and no more columns than before. 100 rows of 100 columns become 50 of
// 100 that way, while 100 of 50 or 50 of 200 are interpolated. resized_place asks this too, and
// must agree with ResizeAs.
bool is_reduced(int src_rows, int src_cols, int dst_rows, int dst_cols) {
    return src_rows > dst_rows && src_cols >= dst_cols;
}

template <typename Kind>
int16_t ResizeAs(const Run& run, bool bicubic) {
    if (is_reduced(run.src_rows, run.src_cols, run.dst_rows, run.dst_cols)) return Reduce<Kind>(run);
    return bicubic ? EnlargeBicubic<Kind>(run) : EnlargeBilinear<Kind>(run);
}

// Nearly all of the work is this kind's, and newer processors multiply its four channels at once.
[[gnu::flatten]] EACH_PROCESSOR int16_t ResizeColours(const Run& run, bool bicubic) try {
    return ResizeAs<FixedPointKind<PixelChannels>>(run, bicubic);
} catch (const std::bad_alloc&) { // nothing may be thrown through the choice of the processor
    return kResizeFailed;
}

int RowToGet(resize_vars& area) { return area.first_row + std::min<int>(area.next_row++, area.num_rows - 1); }

int16_t CountPut(resize_vars& area) {
    // next_row grows first, so that after the last row the progress stands at the end of the
    // share.
    wk_fraction(double{++area.next_row * area.progress_step + area.progress_base}, false);
    return 0;
}

} // namespace

int16_t resizepic(bool bicubic, int src_rows, int src_cols, int dst_rows, int dst_cols, row_callback get,
                  void* get_data, row_callback put, void* put_data, bool abortable, tile_data_type kind, double min,
                  double max) try {
    // Below 1 there is no sample for Line to repeat; above 32767 a place would outgrow a 16.16
    // number.
    for (const int size : {src_rows, src_cols, dst_rows, dst_cols})
        if (size < 1 || size > INT16_MAX) return kResizeFailed;
    const Run run{src_rows, src_cols, dst_rows, dst_cols, get, get_data, put, put_data, abortable, min, max};
    // Comes before the kind is looked at, so equal sizes work for an unknown kind too.
    if (src_rows == dst_rows && src_cols == dst_cols) return CopyRows(run);
    if (kind == kPixelData) return ResizeColours(run, bicubic);
    if (kind == kMaskSamples) return ResizeAs<FixedPointKind<MaskChannel>>(run, bicubic);
    if (kind == kDyeData) return ResizeAs<FixedPointKind<DyeChannels>>(run, bicubic);
    if (kind == kLongData) return ResizeAs<IntegerKind>(run, bicubic);
    return kind == kFloatData ? ResizeAs<FloatKind>(run, bicubic) : int16_t{kResizeFailed};
} catch (const std::bad_alloc&) {
    return kResizeFailed;
}

int16_t getscan(void* vars, uint32_t* row) {
    auto& area = *static_cast<resize_vars*>(vars);
    area.pdb->pb_get_extended(RowToGet(area), area.first_col, area.num_cols, row);
    return 0;
}

int16_t putscan(void* vars, uint32_t* row) {
    auto& area = *static_cast<resize_vars*>(vars);
    area.pdb->pb_put(area.first_row + area.next_row, area.first_col, area.num_cols, row);
    return CountPut(area);
}

int16_t resize_area(const picture_database& from, const Rect& from_area, const picture_database& to,
                    const Rect& to_area, bool bicubic, progress_share progress) {
    const auto vars_of = [](const picture_database& database, const Rect& r) {
        return resize_vars{database, 0,    static_cast<int16_t>(RectHeightOf(r)), static_cast<int16_t>(RectWidthOf(r)),
                           r.left,   r.top};
    };
    resize_vars source = vars_of(from, from_area), target = vars_of(to, to_area);
    target.progress_base = progress.base;
    // An empty target would mean dividing by 0; resizepic then refuses it.
    target.progress_step = progress.length / std::max<float>(target.num_rows, 1);
    return resizepic(bicubic, source.num_rows, source.num_cols, target.num_rows, target.num_cols, getscan, &source,
                     putscan, &target, true, from->GetType(), from->GetMinVal(), from->GetMaxVal());
}

// Reduced areas scale from edge to edge, others between the middles of their end pixels, as the
// ways above do. From 3 columns to 5, a place 1.5 columns in goes to 0.5 + 1 * 4 / 2 = 2.5.
Place resized_place(Place at, const Rect& from, const Rect& to) {
    const bool reduced = is_reduced(RectHeightOf(from), RectWidthOf(from), RectHeightOf(to), RectWidthOf(to));
    const auto along = [reduced](double way, int length, int new_length) {
        // From the middle of the first pixel to that of the last, where there are several.
        const double end = reduced || std::min(length, new_length) < 2 ? 0 : 0.5;
        return end + (way - end) * (new_length - 2 * end) / (length - 2 * end);
    };
    return {to.left + along(at.x - from.left, RectWidthOf(from), RectWidthOf(to)),
            to.top + along(at.y - from.top, RectHeightOf(from), RectHeightOf(to))};
}

void resize_pixels(int src_rows, int src_cols, int dst_rows, int dst_cols,
                   const std::function<void(int row, uint32_t* out)>& get,
                   const std::function<void(int row, const uint32_t* in)>& put) {
    using Step = std::function<void(uint32_t*)>;
    // Each step counts its own rows and lives only as long as this call. One plain callback serves
    // both: it gets the step as its data and answers 0, so `put` can't stop the run.
    Step next_source = [&, row = 0](uint32_t* out) mutable { get(row++, out); };
    Step next_result = [&, row = 0](uint32_t* in) mutable { put(row++, in); };
    const row_callback run = [](void* step, uint32_t* row) -> int16_t { return (*static_cast<Step*>(step))(row), 0; };
    resizepic(true, src_rows, src_cols, dst_rows, dst_cols, run, &next_source, run, &next_result, false, kPixelData, 0,
              0);
}
