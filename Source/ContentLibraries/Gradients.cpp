/*
 * Keeps one current gradient and paints rows of it. The gradient comes from a library or is made
 * of the two current colours, and test_update_ramp turns it into a table of colours. For a fill,
 * one of the extents functions measures the region into the shared fill geometry, and ramp_scan
 * then turns places into table entries, row by row. Measuring and scanning both go by
 * ramp_type_index, so it must not change between the two.
 */
#include "Source/ContentLibraries/Gradients.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "RIPLib/Source/Raster/VectorLength.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/GradientOptions.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/LibraryTokens.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Picture.h"
#include "Source/Selections/Fill/PaintBucket.h"
#include "Source/brushcontrols/DabAndStrokeType.h"

#include <array>

std::optional<ramp_record> global_ramp;
std::string global_ramp_name;
int16_t ramp_type_index = RampType::Linear;
Fixed ramp_angle = 0, ramp_spirality = kFixedOne;
uint32_t* sample_ramp = nullptr;
bool ramp_changed = false;

// --- The current gradient

static bool load_ramp(const std::string& name) {
    // The globals are left alone until the record has been found and unpacked, so a missing or
    // damaged item leaves the former gradient current. A missing one passes without an alert.
    const std::vector<uint8_t> record =
        library_record(GetRampRsrcid(), get_library_item_ostype(LibraryKind::Gradients), name);
    if (record.empty()) return false;
    auto ramp = unpack_ramp(record);
    if (!ramp) {
        library_alert(LibraryMessage::DamagedItem);
        return false;
    }
    global_ramp = std::move(ramp);
    global_ramp_name = name;
    ramp_changed = true;
    return true;
}

void set_ramp(const std::string& name) {
    if (!load_ramp(name)) return;
    // With a spirality of zero ramp_scan would add no winding at all, so one full turn from the
    // centre to the farthest point is taken instead.
    if (!global_ramp->spirality) global_ramp->spirality = kFixedOne;
    ramp_type_index = global_ramp->type;
    ramp_angle = global_ramp->angle;
    ramp_spirality = global_ramp->spirality;
    select_two_point_ramp();
    init_grads();
    external_set_fill_with(kFillGradient);
    set_up_new_brushes();
    rec_library_change(LibraryKind::Gradients);
    rec_gradient_colors();
    update_selector_picture(LibraryKind::Gradients, name);
}

void init_global_ramp() {
    constexpr int16_t kTwoPointName = 339;
    // A library gradient stays as it is. A two-point one is replaced, which also puts its type,
    // order and angle back to the record's defaults.
    if (global_ramp && !global_ramp->two_point) return;
    global_ramp = ramp_record{.two_point = true, .colors = {back_rgb_color, fore_rgb_color}};
    global_ramp_name = message_text(kTwoPointName);
    ramp_changed = true;
    select_two_point_ramp();
}

ramp_record& current_ramp() {
    // The reference points into global_ramp, so it must not be kept across use_plain_gradient,
    // which empties that.
    if (!global_ramp) init_global_ramp();
    return *global_ramp;
}

void update_global_ramp() {
    follow_colours_in_gradients();
    if (!global_ramp || !global_ramp->two_point) return;
    ramp_changed = true;
    select_two_point_ramp();
}

void use_plain_gradient() {
    // No two-point gradient is made here; the next call of current_ramp finds none and makes it.
    global_ramp.reset();
    external_set_ramp_type(RampType::Linear);
}

void set_gradient_angle(Fixed angle) {
    current_ramp().angle = ramp_angle = angle;
    init_grads();
}

int16_t get_global_ramp_type() { return global_ramp ? global_ramp->type : int16_t{RampType::Linear}; }
int16_t get_global_ramp_grad_order() { return global_ramp ? global_ramp->order : int16_t{RampOrder::Mirrored}; }

void test_update_ramp() {
    // sample_ramp points into this table from the first call on, so a rebuild changes the colours
    // behind a pointer that stays the same.
    static std::array<uint32_t, kRampTableSize> table;
    static std::optional<std::tuple<uint32_t, uint32_t, int16_t>> two_point_key; // that the table was made for
    ramp_record& ramp = current_ramp();
    decltype(two_point_key) key;
    // For the two-point gradient the key overrules the flag: a new colour or order is noticed even
    // if nobody raised ramp_changed, and a flag raised without a real change costs no rebuild. A
    // library gradient leaves the key empty, so coming back from one rebuilds the table.
    if (ramp.two_point) {
        key = {back_rgb_color, fore_rgb_color, ramp.order};
        ramp.colors = {back_rgb_color, fore_rgb_color};
        ramp_changed = key != two_point_key;
    }
    if (!ramp_changed && sample_ramp) return;
    std::ranges::copy(ramp_table(ramp), table.begin());
    sample_ramp = table.data();
    two_point_key = key;
    ramp_changed = false;
}

// --- Where its colours go

namespace {

struct Geometry {
    Rect area;
    Point centre;
    uint16_t turn = 0;                               // circular and spiral
    Fixed radius = 0;                                // radial and spiral: to the farthest point
    Fract across = 0, down = 0;                      // linear: its direction
    std::optional<std::pair<Fixed, Fixed>> reach;    // of the region along it
    uint32_t per_column = 0, per_row = 0, start = 0; // which put that on 0 to 2^30; their sums wrap
};
Geometry fill;

// False when the region does not matter.
bool start_extents(const Rect& area, Point centre) {
    // Assigning the whole struct clears the radius, reach and steps of the region before. If no
    // place is added afterwards, the steps stay 0 and a linear scan gives entry 0 throughout. The
    // sine is negated because y grows downwards on the screen.
    fill = {.area = area,
            .centre = centre,
            .turn = turn_fraction(ramp_angle),
            .across = FracCos(ramp_angle),
            .down = -FracSin(ramp_angle)};
    return ramp_type_index != RampType::Circular;
}

void add_extents(int x, int y) {
    if (ramp_type_index != RampType::Linear) {
        fill.radius =
            std::max(fill.radius, FixedVectorLength((x - fill.centre.h) * kFixedOne, (y - fill.centre.v) * kFixedOne));
        return;
    }
    const auto part = [](int distance, Fract share) {
        return Truncate(1.0 * distance * kFixedOne * share / kFractOne);
    };
    // Measured from the corner of the area, as ramp_scan does, so that start fits both.
    const Fixed along = part(x - fill.area.left, fill.across) + part(y - fill.area.top, fill.down);
    const auto [least, most] = fill.reach.value_or(std::pair(along, along));
    fill.reach = {std::min(least, along), std::max(most, along)};
}

void compute_linear_fractions() {
    // A region without any length along the direction would divide by zero. It keeps steps of 0
    // and so a single colour.
    if (!fill.reach || fill.reach->first == fill.reach->second) return;
    const double length = static_cast<double>(fill.reach->second) - fill.reach->first;
    // Across 100 pixels, 6553600 in 16.16, the scale is 10737418. At angle 0 that is also the step
    // per column, and 100 columns come to 1073741800, just below 2^30.
    const double scale = std::trunc(kFixedOne / length * kFractOne);
    const double values[] = {fill.across * scale / kFractOne, fill.down * scale / kFractOne,
                             -fill.reach->first / length * kFractOne};
    if (std::ranges::any_of(values, [](double value) { return std::abs(value) > INT32_MAX; })) return;
    fill.per_column = static_cast<uint32_t>(Truncate(values[0]));
    fill.per_row = static_cast<uint32_t>(Truncate(values[1]));
    fill.start = static_cast<uint32_t>(Truncate(values[2]));
}

// Both ends of every run of a row.
template <class Inside>
void add_runs(int y, Inside inside) {
    // Both the distance from the centre and the place along a line are greatest or least at the
    // ends of a run, so the pixels between can be skipped. The loop goes one step past the last
    // column to close a run that touches the right edge.
    bool in_run = false;
    for (int x = fill.area.left; x <= fill.area.right; ++x)
        if (in_run != (x < fill.area.right && inside(x))) {
            add_extents(x, y);
            in_run = !in_run;
        }
}

// As a 16.16 share of the radius.
Fixed distance_from_centre(int dx, int dy) {
    if (!fill.radius) return 0;
    const double length = quick_length(static_cast<int16_t>(dx), static_cast<int16_t>(dy));
    return Truncate(length / fill.radius * kFixedOne);
}

} // namespace

void rectextents(const Rect& area, Point centre) {
    if (!start_extents(area, centre)) return;
    // The four corners are enough, since no inner point of a rectangle lies farther out in any
    // direction.
    for (const int y : {area.top, area.bottom})
        for (const int x : {area.left, area.right})
            add_extents(x, y);
    compute_linear_fractions();
}

void bitsetextents(const Rect& area, Point centre, const uint8_t* bits, int row_bytes) {
    if (!start_extents(area, centre)) return;
    for (int y = area.top; y < area.bottom; ++y) {
        const uint8_t* row = bits + ptrdiff_t{y} * row_bytes;
        add_runs(y, [&](int x) { return (row[x >> 3] & 0x80 >> (x & 7)) != 0; });
    }
    compute_linear_fractions();
}

void frisketextents(const Rect& area, Point centre, picture& target) {
    // The selection belongs to a document, so when the target is something else the main document
    // is read, at the target's offset.
    picture* document = target.is_document ? &target : canvas::main_buffer;
    if (!start_extents(area, centre) || !document || EmptyRect(&area)) return;
    std::vector<uint32_t> row(static_cast<size_t>(RectWidthOf(area)));
    for (int y = area.top; y < area.bottom; ++y) {
        // Filled anew for each row, so that a pixel which pb_get leaves unwritten counts as
        // unselected.
        std::ranges::fill(row, kUnselectedBits);
        document->color_plane->pb_get(y + target.offset_v, area.left + target.offset_h, RectWidthOf(area), row.data());
        add_runs(y, [&](int x) { return row[static_cast<size_t>(x - area.left)] < kUnselectedBits; });
    }
    compute_linear_fractions();
}

void ramp_scan(uint32_t* out, int x, int y, int count) {
    if (!sample_ramp) test_update_ramp();
    const int dx = x - fill.centre.h, dy = y - fill.centre.v;
    // The cast drops whole turns: 49152 + 32768 = 81920 becomes 16384, which is entry 1024.
    const auto around = [](int turn) { return sample_ramp[static_cast<uint16_t>(turn) >> 4]; };
    switch (ramp_type_index) {
    case RampType::Linear: {
        uint32_t along = static_cast<uint32_t>(x - fill.area.left) * fill.per_column +
                         static_cast<uint32_t>(y - fill.area.top) * fill.per_row + fill.start;
        for (int i = 0; i < count; ++i, along += fill.per_column) {
            // Rounding can put the region's very first corner just before the start.
            const uint32_t entry = along >> 18;
            out[i] = sample_ramp[entry == UINT32_MAX >> 18 ? 0 : entry % kRampTableSize];
        }
        break;
    }
    case RampType::Circular:
        for (int i = 0; i < count; ++i)
            out[i] = around(frac_atan2(dy, dx + i) + fill.turn);
        break;
    case RampType::Radial:
        for (int i = 0; i < count; ++i)
            out[i] = sample_ramp[std::clamp(distance_from_centre(dx + i, dy), 0, kFixedOne) >> 4];
        break;
    case RampType::Spiral:
        for (int i = 0; i < count; ++i)
            out[i] = around(frac_atan2(dy, dx + i) + fill.turn +
                            FixedProduct(ramp_spirality, distance_from_centre(dx + i, dy)));
        break;
    }
}

// --- Numbers

uint16_t turn_fraction(Fixed angle) { return static_cast<uint16_t>(Truncate(1.0 * angle * kFixedOne / kFixedTurn)); }

// Works out the first eighth of a turn from a table of slopes and mirrors the result into place.
// For x = -3, y = 4 the slope index is 3 * 4096 / 4 = 3072, about 6712; the steep side makes it
// 16384 - 6712 = 9672, and the negative x makes it 32768 - 9672 = 23096, or some 127 degrees.
uint16_t frac_atan2(int y, int x) {
    constexpr int kSteps = 4096, kQuarter = 16384;
    static const auto atan_table = [] {
        std::array<uint16_t, kSteps + 1> table;
        for (int i = 0; i < kSteps; ++i)
            table[static_cast<size_t>(i)] = turn_fraction(FixATan2(kFixedOne, i * (kFixedOne / kSteps)));
        table[kSteps] = kQuarter / 2;
        return table;
    }();
    if (x == 0 && y == 0) return 0;
    const auto across = static_cast<size_t>(std::abs(x)), down = static_cast<size_t>(std::abs(y));
    int turn = down > across ? kQuarter - atan_table[across * kSteps / down] : atan_table[down * kSteps / across];
    if (x < 0) turn = 2 * kQuarter - turn;
    return static_cast<uint16_t>(y < 0 ? -turn : turn);
}

int16_t isqrt(int32_t value) {
    if (value <= 0) return 0;
    // A first guess from the highest eight bits, then one step of Newton's method.
    const int shifts = std::countl_zero(static_cast<uint32_t>(value)) / 2;
    // Shifting by an even number of bits keeps the root a plain shift away, and leaves at least 64
    // here, so the guess is never 0. For 99 the guess is 9, and the step below gives 9 + 9 / 9 =
    // 10.
    const uint32_t highest = static_cast<uint32_t>(value) << 2 * shifts >> 24;
    const int64_t guess = Truncate(std::sqrt(256.0 * highest + 132)) << 8 >> shifts;
    return static_cast<int16_t>(guess - ((guess * guess - value) >> 1) / guess);
}
