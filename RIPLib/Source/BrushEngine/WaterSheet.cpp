/*
 * Simulates wet paint on a layer: water carries dye about, lays it into the paper and picks it up
 * again. The constructor loads dye, water, grain and selection as planes of floats and bytes, with
 * cells only for rows that the water can reach; Step then dries and moves the paint, and Store
 * rounds what changed and writes it back. Each Step dries all waters first and then lets them
 * flow, with the rows cut into bands that threads work on side by side. Bands read copies of rows
 * near their common borders, so no band sees what another is writing. One block of memory is
 * handed from sheet to sheet.
 */
#include "RIPLib/Source/BrushEngine/WaterSheet.h"

#include "RIPLib/Source/BrushEngine/Chance.h"
#include "RIPLib/Source/BrushEngine/DyePixel.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/Raster/EachProcessor.h"

#include <bit>
#include <cstring>
#include <utility>

using namespace EightFloats;

namespace {

// Dyes are the channels below kDyes, and kWater indexes the water beside them in the floating
// planes. Settled planes hold dyes alone.
constexpr int kDyes = WashRow::kDyes, kWater = WashRow::kWater;
constexpr float kFull = dyePixel::kMost;

// Whole amounts. What is over goes on to the next eight pixels, so that none is lost.
struct Rounding {
    // The start is a random rest from -0.5 to just under 0.5, the same for all dyes and lanes, so
    // repeated rounding doesn't lean the same way each time.
    explicit Rounding(uint32_t chance) {
        for (Floats& over : over)
            over = Floats{} + (static_cast<float>(chance & 0xFFFF) / 65536 - 0.5f);
    }
    // One rest for each dye and lane.
    Floats over[kDyes];
};

// Helpers come only where the work is worth calling them: all wait for each other at every step.
int threads_for(const WetRows& wet) {
    // For example, 160000 wet pixels get two threads, and 640000 or more get eight.
    constexpr int kMost = 8, kPixelsForOne = 80000;
    return std::clamp(wet.Pixels() / kPixelsForOne, 1, kMost);
}

// Part of the dyes goes from one row to another, of those pixels where there is room for all three: a dye that doesn't
// fit would be lost, and the hue with it.
inline void settle(float* const* from, float* const* to, int i, const Floats& part) {
    // Only the receiving row is tested. If it holds kFull - 2 of one dye and 3 more are due, none
    // of the three dyes moves in that pixel, while the other seven lanes go on as usual.
    const Floats none{};
    Floats moved[kDyes], most = none;
    for (int c = 0; c < kDyes; ++c) {
        moved[c] = at(from[c] + i) * part;
        const Floats sum = at(to[c] + i) + moved[c];
        most = sum > most ? sum : most;
    }
    for (int c = 0; c < kDyes; ++c) {
        const Floats fitting = most > kFull ? none : moved[c];
        at(from[c] + i) -= fitting, at(to[c] + i) += fitting;
    }
}

using Wholes [[gnu::vector_size(4 * kAtOnce)]] = int32_t;

// Conversion cuts toward zero, so 2.6 becomes 3.1 and then 3, and -0.7 becomes -0.2 and then 0.
// The limits come after it, and least must not be above most.
inline void round_between(const Wholes& least, const Wholes& most, const Floats& due, Wholes& whole) {
    const Floats up = due + 0.5f;
    whole = __builtin_convertvector(up, Wholes);
    whole = whole < least ? least : whole;
    whole = whole > most ? most : whole;
}

// All the dye of a pixel is rounded, and what of it lies in the paper: so where none has flowed, the colour stays the
// same for as long as it is wet. The cells have room for whole eights.
EACH_PROCESSOR void round_dyes(const float* const* floating, const float* const* settled, int count, Rounding& together,
                               Rounding& in_paper, uint32_t* floating_cells, uint32_t* settled_cells) {
    constexpr Wholes kPlaces = {0, 1, 2, 3, 4, 5, 6, 7};
    const Wholes none{}, full = none + int32_t{dyePixel::kMost};
    for (int i = 0; i < count; i += kAtOnce) {
        // Lanes at or beyond count are computed and written too, but must not disturb the rests
        // that are carried on.
        const auto counts = kPlaces < count - i;
        Wholes floating_cell{}, settled_cell{};
        for (int c = 0; c < kDyes; ++c) {
            Floats &over_all = together.over[c], &over_paper = in_paper.over[c];
            Wholes all, paper;
            const Floats due = at(floating[c] + i) + at(settled[c] + i) + over_all;
            // Two cells take the dye, each up to full, so their sum may be twice that.
            round_between(none, full + full, due, all);
            over_all = counts ? due - __builtin_convertvector(all, Floats) : over_all;
            const Floats paper_due = at(settled[c] + i) + over_paper;
            // These limits keep both cells in range: with all = full + 5 the paper must take at
            // least 5, or the floating cell would overflow into its neighbour's bits. It never
            // takes more than all, so the floating part can't go below zero.
            round_between(all > full ? all - full : none, all < full ? all : full, paper_due, paper);
            over_paper = counts ? paper_due - __builtin_convertvector(paper, Floats) : over_paper;
            // Ten bits for each dye. The first ends up highest, at bit 20, where Load looks for
            // it.
            floating_cell = floating_cell << 10 | (all - paper), settled_cell = settled_cell << 10 | paper;
        }
        std::memcpy(floating_cells + i, &floating_cell, sizeof floating_cell);
        std::memcpy(settled_cells + i, &settled_cell, sizeof settled_cell);
    }
}

// Where the paper takes less than nothing, other water stands.
EACH_PROCESSOR void dry(const WaterSettings& settings, const float* soaks, int count, float* const* floating,
                        float* const* settled) {
    const float threshold = settings.evaporation_threshold, pickup = as_share(settings.pickup);
    const Floats none{}, all = none + 1;
    for (int i = 0; i < count; i += kAtOnce) {
        const Floats soak = at(soaks + i), here = at(floating[kWater] + i);
        // A negative soak marks a pixel that belongs to another water; neither its dye nor its
        // water may change here.
        const auto wet = (here > none) & (soak >= none);
        // Lifting comes before settling, so that dye just picked up can be laid down again in the
        // same step.
        settle(settled, floating, i, wet ? none + pickup : none);
        // Water up to the threshold goes at once, and of the rest a share. With a threshold of 1,
        // a rate of 0.1 and 11 of water, 10 * 0.1 + 1 = 2 goes.
        const Floats above = here > threshold ? here - threshold : none;
        Floats gone = above * settings.dry_rate + threshold;
        gone = gone < here ? gone : here;
        // Dye settles in proportion to the water that leaves: 2 of 11 takes 2/11 of it at a soak
        // of 1. Lanes that aren't wet divide by 1 instead of a possible 0.
        Floats part = soak * gone / (wet ? here : all);
        part = part < all ? part : all;
        // When the last water goes, all the dye is to settle, however little the paper soaks in.
        part = gone < here ? part : all;
        settle(floating, settled, i, wet ? part : none);
        at(floating[kWater] + i) = wet ? here - gone : here;
    }
}

} // namespace

WaterSheet::Memory WaterSheet::spare_memory;

// The order matters: memory before loading, the selection before the cut that overrides it, and
// the fading last, as it needs both the dye and the final selection. With several threads there
// are two streams for each, so that uneven bands even out.
WaterSheet::WaterSheet(const PictureView& layer, const WetRows& wet, int steps, const PictureView* document,
                       std::span<const uint8_t> selected, std::span<const uint8_t> paint_left,
                       std::span<const CutPixel> cut, const DyeBelow& below)
    : layer_(layer), paint_left_(paint_left), below_(below), wet_(wet), changed_(layer.width, layer.height),
      rows_(static_cast<size_t>(layer.height)),
      selective_(document && (document->selection_masks || !selected.empty())), crew_(threads_for(wet)),
      streams_(threads_for(wet) > 1 ? size_t{2} * threads_for(wet) : 1) {
    // Spare cells before the first row and after the last let loops in eights look past the ends.
    size_t size = kAtOnce;
    for (int y = 0; y < layer.height; ++y) {
        // Water gets no farther than kFarthest in a step, and a stream also reads some rows around
        // it. Running more steps that flow than the constructor was told could reach rows without
        // cells. Rows left out here keep an end of 0.
        const RowSpan near = wet.Near(y, WaterPass::kFarthest * steps + WaterStream::kRowsAround);
        if (near.count() == 0) continue;
        Row& added = rows_[static_cast<size_t>(y)];
        // Whole eights: columns 13 to 21 become 8 to 24. The end may thus lie beyond the layer's
        // edge.
        added.begin = std::max(near.begin - WaterStream::kColumnsAround, 0) / kAtOnce * kAtOnce;
        added.end = (std::min(near.end + WaterStream::kColumnsAround, static_cast<int>(layer.width)) + kAtOnce - 1) /
                    kAtOnce * kAtOnce;
        // Taking begin off makes first + x the cell of column x. The unsigned difference may wrap
        // below zero; adding an x from begin on brings it back.
        added.first = size - static_cast<size_t>(added.begin);
        size += static_cast<size_t>(added.end - added.begin);
    }
    ShareMemory(size + kAtOnce, document);
    for (int y = 0; y < layer.height; ++y) {
        if (rows_[static_cast<size_t>(y)].end == 0) continue;
        Load(y);
        if (selective_) LoadSelection(y, *document, selected);
    }
    // A selection of 0 shuts a pixel out. Columns without cells are skipped, but y must be a row
    // of the layer.
    for (const CutPixel& pixel : cut)
        if (const Row& row = rows_[static_cast<size_t>(pixel.y)]; pixel.x >= row.begin && pixel.x < row.end)
            selected_[row.first + static_cast<size_t>(pixel.x)] = 0;
    for (int y = 0; y < layer.height; ++y)
        ShadeFading(y, {rows_[static_cast<size_t>(y)].begin, rows_[static_cast<size_t>(y)].end}, false);
}

// The papers, four planes of bytes, share the space of one plane of floats; the streams' own space
// follows the planes.
void WaterSheet::ShareMemory(size_t size, const PictureView* document) {
    constexpr size_t kPapers = 4, kPlanes = WashRow::kChannels + kDyes + 1; // the papers take a byte each
    static_assert(kPapers <= sizeof(float));
    const size_t for_stream = WaterStream::Size(layer_), needed = kPlanes * size + streams_.size() * for_stream;
    // The spare block is taken out of its place, so a second sheet that lives at the same time
    // gets a block of its own.
    memory_ = std::exchange(spare_memory, {});
    if (memory_.size < needed) {
        // The small block is let go first, so that both needn't fit in memory at once.
        memory_ = {};
        memory_ = Memory(needed + needed / 4); // as water spreads
    }
    // Nothing is cleared here: a block used before may hold old numbers until Load fills the rows.
    float* free = memory_.cells.get();
    for (float*& cells : floating_)
        cells = std::exchange(free, free + size);
    for (float*& cells : settled_)
        cells = std::exchange(free, free + size);
    soak_ = reinterpret_cast<uint8_t*>(std::exchange(free, free + size));
    rise_ = soak_ + size, selected_ = rise_ + size, numbers_ = selected_ + size;
    for (WaterStream& stream : streams_)
        stream = WaterStream(layer_, document, std::exchange(free, free + for_stream));
}

WaterSheet::~WaterSheet() {
    // 160 MiB, counted in floats. A larger block is freed with its sheet.
    constexpr size_t kMostToKeep = (size_t{160} << 20) / sizeof(float);
    if (memory_.size <= kMostToKeep) spare_memory = std::move(memory_);
}

void WaterSheet::ForgetMemory() { spare_memory = {}; }

// The pointers are shifted so that [x] is column x of the layer. Selection and numbers are null
// when they don't matter.
WashRow WaterSheet::At(int y) {
    const size_t first = rows_[static_cast<size_t>(y)].first;
    return {{&floating_[0][first], &floating_[1][first], &floating_[2][first], &floating_[3][first]},
            {&settled_[0][first], &settled_[1][first], &settled_[2][first]},
            &rise_[first],
            selective_ ? &selected_[first] : nullptr,
            several_ ? &numbers_[first] : nullptr};
}

void WaterSheet::Load(int y) {
    const Row& row = rows_[static_cast<size_t>(y)];
    const RowSpan span{row.begin, std::min(row.end, static_cast<int>(layer_.width))};
    const size_t first = row.first + static_cast<size_t>(span.begin), count = static_cast<size_t>(row.end - row.begin);
    std::vector<uint32_t> cells(count); // beyond the layer's edge all is dry
    // The buffer is reused for each plane. Only span.count() cells are read into it, so those past
    // the layer's edge stay zero.
    const auto load = [&](IPictureDatabase& plane, float* const* to) {
        plane.pb_get(y, span.begin, span.count(), cells.data());
        for (int c = 0; c < kDyes; ++c)
            std::ranges::transform(cells, &to[c][first], [shift = 20 - 10 * c](uint32_t cell) {
                return static_cast<float>(static_cast<int>(cell >> shift & dyePixel::kMost));
            });
    };
    load(*layer_.digital_wet, floating_);
    load(*layer_.depth, settled_);
    layer_.wet->pb_get(y, span.begin, span.count(), cells.data());
    // The water plane holds the bits of floats, not whole numbers.
    std::ranges::transform(cells, &floating_[kWater][first], [](uint32_t cell) { return std::bit_cast<float>(cell); });
    ShadeLights(y, span, false);
    // Grain is looked up by the place on the document, so a layer that has been moved still meets
    // the same paper. Soaking and rising read it at different offsets.
    const int v = y + layer_.offset_v, h = span.begin + layer_.offset_h;
    read_grain(v - *glbUmbrane.grain_row_org, h - *glbUmbrane.grain_col_org, span.count(), &soak_[first]);
    read_grain(v + *glbUmbrane.grain_y_offset, h + *glbUmbrane.grain_x_offset, span.count(), &rise_[first]);
}

// Between the paint that is there, and what would be if none had been lifted.
void WaterSheet::ShadeLights(int y, RowSpan span, bool as_lifted) {
    if (paint_left_.empty()) return;
    constexpr int kLeast = 16; // with less, the rounded rest would tell too little
    const size_t row = rows_[static_cast<size_t>(y)].first;
    for (int x = span.begin; x < span.end; ++x) {
        // The same floor serves both ways, so a pixel that hasn't changed comes back as it was:
        // with half of kAllPaint left, dye is doubled on loading and halved on storing. In between
        // it may exceed kFull, and settle then lets no more in.
        const int left = std::max<int>(paint_left_[static_cast<size_t>(y) * layer_.width + x], kLeast);
        if (left == kAllPaint) continue;
        const float share =
            as_lifted ? static_cast<float>(left) / kAllPaint : float{kAllPaint} / static_cast<float>(left);
        for (int c = 0; c < kDyes; ++c)
            floating_[c][row + x] *= share, settled_[c][row + x] *= share;
    }
}

// Between the paint that is there, and what would be if all were selected: that levels out.
void WaterSheet::ShadeFading(int y, RowSpan span, bool as_selected) {
    if (!selective_ || !below_.pixels) return;
    const auto place = [this](const DyeBelow::Pixel& pixel) {
        return std::pair{pixel.y + below_.origin_v, pixel.x + below_.origin_h};
    };
    // The pixels below must be sorted by row, then column. The search finds the first in this
    // span, and the loop walks on from there in step with x; a column without an entry has nothing
    // below.
    auto next = std::ranges::lower_bound(*below_.pixels, std::pair{y, span.begin}, {}, place);
    for (int x = span.begin; x < std::min(span.end, static_cast<int>(layer_.width)); ++x) {
        const uint32_t below = next != below_.pixels->end() && place(*next) == std::pair{y, x} ? next++->dye : 0;
        const size_t at = rows_[static_cast<size_t>(y)].first + static_cast<size_t>(x);
        // Nothing can be divided by 0, and 255 would change nothing.
        if (selected_[at] == 0 || selected_[at] == 255) continue;
        const float selected = static_cast<float>(selected_[at]) / 255;
        const float share = as_selected ? selected : 1 / selected;
        for (int c = 0; c < kDyes; ++c) {
            const auto before = static_cast<float>(below >> (20 - 10 * c) & dyePixel::kMost);
            floating_[c][at] *= share;
            // Only dye above what lay there before is scaled. At a selection of 51 the share is 5
            // on loading: 30 over 10 becomes 10 + 20 * 5 = 110, and on storing 10 + 100 * 0.2 = 30
            // again.
            settled_[c][at] = std::max(before + (settled_[c][at] - before) * share, 0.0f);
        }
    }
}

void WaterSheet::LoadSelection(int y, const PictureView& document, std::span<const uint8_t> selected) {
    const Row& row = rows_[static_cast<size_t>(y)];
    const RowSpan span{row.begin, std::min(row.end, static_cast<int>(layer_.width))};
    uint8_t* to = &selected_[row.first + static_cast<size_t>(span.begin)];
    // A selection handed in, a byte for each pixel of the layer, goes before the document's own.
    if (selected.empty()) return read_selection(document, layer_, y, span, to);
    std::copy_n(&selected[static_cast<size_t>(y) * layer_.width + span.begin], span.count(), to);
}

void WaterSheet::Store() {
    // Both live through all rows, so the rest of one row goes on into the next.
    Rounding together(RandomBuffer::Next16Bits()), in_paper(RandomBuffer::Next16Bits());
    std::vector<uint32_t> cells, in_paper_cells;
    for (int y = 0; y < changed_.height(); ++y) {
        const RowSpan span = changed_[y];
        if (span.count() == 0) continue;
        // Undone in the reverse order of loading. This scales the planes themselves, so Store
        // belongs at the very end: another Step or Store would start from dye that is already
        // scaled down.
        ShadeFading(y, span, true);
        ShadeLights(y, span, true);
        const size_t first = rows_[static_cast<size_t>(y)].first + static_cast<size_t>(span.begin);
        const float* const floating[] = {floating_[0] + first, floating_[1] + first, floating_[2] + first};
        const float* const settled[] = {settled_[0] + first, settled_[1] + first, settled_[2] + first};
        // Rounding writes whole eights, up to seven cells past the span.
        cells.resize(static_cast<size_t>(span.count() + kAtOnce)), in_paper_cells.resize(cells.size());
        round_dyes(floating, settled, span.count(), together, in_paper, cells.data(), in_paper_cells.data());
        layer_.digital_wet->pb_put(y, span.begin, span.count(), cells.data());
        layer_.depth->pb_put(y, span.begin, span.count(), in_paper_cells.data());
        std::memcpy(cells.data(), floating_[kWater] + first, static_cast<size_t>(span.count()) * sizeof(float));
        layer_.wet->pb_put(y, span.begin, span.count(), cells.data());
    }
}

// Bands with about as much water, some more than there are threads.
void WaterSheet::ForBands(const WetRows& due, int reach, const std::function<void(size_t, int, int)>& use) {
    const CRect bounds = due.Bounds();
    if (bounds.Null()) return;
    constexpr int kLeastRows = 48; // or more would be kept than flows
    // At least 48 rows a band on average, and no more bands than streams, as each band uses the
    // stream of its own number. A height of 200 allows four.
    const int64_t bands = std::clamp<int64_t>(bounds.Height() / kLeastRows, 1, std::ssize(streams_));
    const int64_t pixels = due.Pixels();
    borders_ = {std::max(bounds.top - reach, 0)};
    for (int y = bounds.top, passed = 0; y < bounds.bottom; ++y) {
        passed += due[y].count();
        // The number of borders so far tells which share is due next: of 1000 pixels in four
        // bands, the first border follows the row that takes the sum above 250, the second the one
        // above 500.
        if (std::ssize(borders_) < bands && passed > std::ssize(borders_) * pixels / bands) borders_.push_back(y + 1);
    }
    borders_.push_back(std::min(bounds.bottom + reach, wet_.height()));
    // Copies must be complete before any band starts to write. With a reach of 0 nothing is
    // copied.
    KeepBorders(4 * reach);
    crew_.ForEach(static_cast<int>(borders_.size()) - 1, [&](int i) {
        const auto band = static_cast<size_t>(i);
        use(band, borders_[band], borders_[band + 1]);
    });
}

void WaterSheet::KeepBorders(int rows) {
    kept_.resize(rows_.size());
    // The outermost borders are left out, as no band lies beyond them.
    for (size_t i = 1; i + 1 < borders_.size(); ++i)
        for (int y = std::max(borders_[i] - rows, 0); y < std::min(borders_[i] + rows, wet_.height()); ++y) {
            const Row& row = rows_[static_cast<size_t>(y)];
            std::vector<float>& kept = kept_[static_cast<size_t>(y)];
            kept.assign(kAtOnce, 0); // the loops look a little beyond both ends
            for (const float* cells : floating_)
                kept.insert(kept.end(), &cells[row.first + static_cast<size_t>(row.begin)],
                            &cells[row.first + static_cast<size_t>(row.end)]);
            kept.resize(kept.size() + kAtOnce);
        }
}

WashRow WaterSheet::KeptAt(int y) {
    WashRow row = At(y);
    const Row& columns = rows_[static_cast<size_t>(y)];
    // The channels lie one after another behind the spare cells. For columns 16 to 48, channel 2
    // starts at 8 + 2 * 32 = 72, so its pointer is set to 56 and [16] finds it. Only the wash is a
    // copy; the other pointers still lead to the live planes.
    for (int c = 0; c < WashRow::kChannels; ++c)
        row.wash[c] =
            kept_[static_cast<size_t>(y)].data() + kAtOnce + c * (columns.end - columns.begin) - columns.begin;
    return row;
}

void WaterSheet::Dry(const WaterSettings& settings, uint8_t number, const WetRows& due) {
    for (int y = 0; y < wet_.height(); ++y)
        changed_[y].Add(due[y]);
    // A drying pixel looks at no other row, so the bands need no reach.
    ForBands(due, 0, [&](size_t, int top, int bottom) {
        for (int y = top; y < bottom; ++y)
            if (const RowSpan span = due[y]; span.count() > 0) DryRow(y, settings, number, span);
    });
}

void WaterSheet::DryRow(int y, const WaterSettings& settings, uint8_t number, RowSpan due) {
    constexpr int kAtATime = 64;
    const size_t row = rows_[static_cast<size_t>(y)].first;
    // From a whole eight on, 64 columns at most: a span from 13 to 90 is done as 8 to 72 and 72 to
    // 96.
    for (int x = due.begin / kAtOnce * kAtOnce; x < due.end; x += kAtATime) {
        const int count = std::min(kAtATime, (due.end - x + kAtOnce - 1) / kAtOnce * kAtOnce);
        const size_t first = row + static_cast<size_t>(x);
        float soaks[kAtATime];
        // 0.0039216 is about 1/255. Full grain soaks 1, and none soaks 1 - grain_soak_in, so 0.6
        // for 0.4. It must not fall below 0, which would mean another water.
        for (int i = 0; i < count; ++i)
            soaks[i] = std::max((soak_[first + i] * 0.0039216f - 1) * settings.grain_soak_in + 1, 0.0f);
        // Spans of several waters may overlap, so each pixel's number decides whose it is.
        for (int i = 0; several_ && i < count; ++i)
            if (x + i < due.begin || x + i >= due.end || numbers_[first + i] != number) soaks[i] = -1;
        float* const floating[] = {&floating_[0][first], &floating_[1][first], &floating_[2][first],
                                   &floating_[3][first]};
        float* const settled[] = {&settled_[0][first], &settled_[1][first], &settled_[2][first]};
        dry(settings, soaks, count, floating, settled);
    }
    const float* water = &floating_[kWater][row];
    RowSpan& span = wet_[y];
    // The wet span shrinks to its outermost water; dry pixels between stay in it. Bands may do
    // this side by side, as each changes its own rows and due is a separate copy.
    while (span.count() > 0 && !(water[span.begin] > 0))
        ++span.begin;
    while (span.count() > 0 && !(water[span.end - 1] > 0))
        --span.end;
    if (span.count() == 0) span = {};
}

void WaterSheet::Flow(const WaterSettings& settings, uint8_t number, const WetRows& due) {
    // The second pass starts from all that the first may have wetted.
    const WetRows reached = RunPass(WaterPass(settings, number), due);
    // Blown water moves less at once, but twice as often.
    if (settings.accurate && settings.wind > 0) RunPass(WaterPass(settings, number), reached);
}

// Each pixel goes with the water of any that is near, another one at each step: so two waters meet without an edge.
// Returns the rows of each.
std::vector<WetRows> WaterSheet::Share(std::span<const uint8_t> numbers, size_t waters) {
    constexpr uint32_t kNear = 4;
    // A byte becomes -4 to 4: 0 gives -4, 128 gives 1152 >> 8 = 4 and so 0, and 255 gives 4.
    const auto stray = [](uint32_t byte) { return static_cast<int>((byte & 255) * (2 * kNear + 1) >> 8) - int{kNear}; };
    std::vector<WetRows> parts(waters, WetRows(layer_.width, layer_.height));
    Chance chance(RandomBuffer::Next16Bits());
    for (int y = 0; y < wet_.height(); ++y) {
        const RowSpan span = wet_[y];
        const Row& columns = rows_[static_cast<size_t>(y)];
        uint8_t* row = numbers_ + columns.first;
        // Pixels outside the wet span belong to no water, so this number can't be one of the
        // waters.
        std::fill(row + columns.begin, row + columns.end, UINT8_MAX);
        for (int x = span.begin; x < span.end; ++x) {
            const uint32_t two_bytes = chance.Next16Bits();
            const int v = std::clamp(y + stray(two_bytes >> 8), 0, layer_.height - 1);
            const int h = std::clamp(x + stray(two_bytes), 0, layer_.width - 1);
            const uint8_t there = numbers[static_cast<size_t>(v) * layer_.width + h];
            // Where the strayed place has no water, the pixel keeps its own number. If that names
            // none either, it joins no part and neither dries nor sends out water in this step.
            row[x] = there < waters ? there : numbers[static_cast<size_t>(y) * layer_.width + x];
            if (row[x] < waters) parts[row[x]][y].Add({x, x + 1});
        }
    }
    return parts;
}

// All dry before any flows: what flows wets rows beyond those that are due, and they would dry twice.
void WaterSheet::Step(std::span<const WaterSettings> waters, std::span<uint8_t> numbers, bool flows) {
    several_ = !numbers.empty();
    // Without numbers there is a single part, a copy of wet_, and only the first of the waters is
    // used. It must be a copy, because drying and flowing change wet_.
    const std::vector<WetRows> parts = several_ ? Share(numbers, waters.size()) : std::vector{wet_};
    const auto each = [&](auto change) {
        for (size_t i = 0; i < parts.size(); ++i)
            if (parts[i].Pixels() > 0) change(waters[i], static_cast<uint8_t>(i), parts[i]);
    };
    each([this](const auto&... water) { Dry(water...); });
    if (!flows) return;
    each([&](const WaterSettings& settings, uint8_t number, const WetRows& due) {
        Flow(settings, number, due);
        // Pixels that this water took over get its number once all bands are done, so the next
        // Share knows them as its own. The lists are emptied on the way.
        for (WaterStream& stream : streams_)
            for (const size_t pixel : std::exchange(stream.taken_over, {}))
                numbers[pixel] = number;
    });
}

WetRows WaterSheet::RunPass(const WaterPass& pass, const WetRows& due) {
    ForBands(due, pass.reach, [&](size_t band, int top, int bottom) {
        streams_[band].Run(pass, due, top, bottom, [&](int y) {
            // A row between the outer borders but outside this band is being written by another
            // one, so its copy is read. Copies reach only four times the pass's reach from a
            // border; a stream must not ask for rows farther off in other bands.
            const bool elsewhere = y < top ? y >= borders_.front() : y >= bottom && y < borders_.back();
            return elsewhere ? KeptAt(y) : At(y);
        });
    });
    // Rows count as wet and changed as far as water could have come, not as far as it did; the
    // next drying trims them.
    const WetRows reached = due.Grown(pass.reach);
    for (int y = 0; y < wet_.height(); ++y)
        wet_[y].Add(reached[y]), changed_[y].Add(reached[y]);
    return reached;
}
