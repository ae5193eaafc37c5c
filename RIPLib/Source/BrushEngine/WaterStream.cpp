/*
 * Moves water and its dyes between neighbouring pixels for one pass over a band of rows, eight
 * pixels at a time. A WaterPass fixes what the pass shares: its neighbours, strengths and seed.
 * Run then leads a row through Look, Choose, MakeRoom, Give with Mix, and Arrive. Each stage after
 * the first lags one reach behind the one before, because it reads what that one left in the rows
 * round its own. Up to Give they write to the stream's own lines; Arrive alone changes the wash,
 * once no later stage needs the old values.
 */
#include "RIPLib/Source/BrushEngine/WaterStream.h"

#include "RIPLib/Source/BrushEngine/Chance.h"
#include "RIPLib/Source/BrushEngine/DyePixel.h"
#include "RIPLib/Source/Raster/EachProcessor.h"

#include <array>
#include <cmath>
#include <cstring>
#include <numbers>
#include <utility>

using namespace EightFloats;

namespace {

constexpr int kMostNeighbours = WaterPass::kMostNeighbours;
constexpr int kDyes = WashRow::kDyes, kWater = WashRow::kWater;
constexpr float kDrop = 1e-6f; // next to nothing, to divide by
// Where all water runs one way, down a slope or with the wind, a larger share of a difference would gather in every
// other row, like a comb.
constexpr float kOneWay = 0.4f;

// The ring at distance 2, counter-clockwise from the right; every second one gives that at distance 1.
constexpr WaterPass::Offset kRing[kMostNeighbours] = {{0, 2},   {-1, 2},  {-2, 2}, {-2, 1}, {-2, 0}, {-2, -1},
                                                      {-2, -2}, {-1, -2}, {0, -2}, {1, -2}, {2, -2}, {2, -1},
                                                      {2, 0},   {2, 1},   {2, 2},  {1, 2}};

// The wind blows toward the two neighbours between which its direction lies, the more often the nearer.
std::array<float, kMostNeighbours> wind_table(float direction, int step) {
    constexpr float kTurn = 2 * std::numbers::pi_v<float>;
    const auto within_turn = [](float angle) { return angle - kTurn * std::floor(angle / kTurn); };
    const auto angle_of = [&](int k) {
        // The last sector ends at a full turn instead of at 0; otherwise the angles would fall
        // back there and t would be wrong. It also keeps kRing from being read at 16.
        return k == 16 ? kTurn
                       : within_turn(std::atan2(static_cast<float>(-kRing[k].dy), static_cast<float>(kRing[k].dx)));
    };
    const float wind = within_turn(direction);
    int k = 0;
    // Stops at the sector that holds the wind. With step 2 and a wind of 3/16 pi, k stays 0 and t
    // is 0.75, so neighbour 0 gets 0.25 and neighbour 2 gets 0.75.
    while (k + step < 16 && angle_of(k + step) < wind)
        k += step;
    const float t = (wind - angle_of(k)) / (angle_of(k + step) - angle_of(k));
    std::array<float, kMostNeighbours> chances{};
    chances[k] = 1 - t;
    // Past the last neighbour comes the first again, so 16 wraps to 0.
    chances[(k + step) % 16] = t;
    return chances;
}

// --- The loops over the pixels of a row

struct Bidder {
    // These are shifted by the neighbour's offset, so index i is the neighbour of pixel i, not
    // pixel i itself.
    const float *draw, *water, *luck;
    float wind;
};

// For each pixel the neighbour that draws most: by being drier, by the paper, the wind and chance; and how much would
// run there.
EACH_PROCESSOR void find_ways(const Bidder* bidders, int neighbours, const float* here, const float* water, float gust,
                              float flowing, int count, float* ways, float* amount) {
    constexpr float kLull = 0.05f;    // how often the wind lets go of water that it can't drive on
    constexpr float kByChance = 0.1f; // such differences chance turns every way
    const Floats none{};
    for (int i = 0; i < count; i += kAtOnce) {
        // Starting from minus infinity lets the first finite bid win, however low it is. Of equal
        // bids the earlier neighbour keeps its place.
        Floats best = none - INFINITY, way = none, there = none;
        for (int k = 0; k < neighbours; ++k) {
            const Bidder& bidder = bidders[k];
            const Floats draw = at(bidder.draw + i), luck = at(bidder.luck + i);
            Floats bid = luck + draw;
            if (bidder.wind > 0 && gust > 0) {
                // A neighbour gets the gust when its luck falls below its share of the wind. If it
                // doesn't draw more than this pixel does, the lowest 0.05 of luck gets none, so
                // water piled up against a rise can sometimes turn aside.
                const Floats lull = draw > at(here + i) ? none : none + kLull;
                const Floats blown = luck < bidder.wind ? none + gust : none;
                bid += luck < lull ? none : blown;
            }
            const auto wins = bid > best;
            best = wins ? bid : best;
            way = wins ? none + static_cast<float>(k) : way;
            there = wins ? Floats(at(bidder.water + i)) : there;
        }
        // The smaller limit holds. With flowing 0.5, a drop of 10 would give 5 but is cut to 4.1,
        // while a drop of 0.5 gives its 0.25, under the limit of 0.3. A neighbour with more water,
        // chosen for its paper or by the wind, gets nothing, as the result is kept from going
        // below 0.
        const Floats drop = at(water + i) - there;
        const Floats all = drop * flowing, one_way = drop * kOneWay + kByChance;
        const Floats falls = all < one_way ? all : one_way;
        at(ways + i) = way;
        at(amount + i) = falls > none ? falls : none;
    }
}

struct Giver {
    const float *ways, *amount;
};

// Where several pour into the same pixel, it rises meanwhile, and takes less of each. Less than nothing says that it
// has no room for more dye.
EACH_PROCESSOR void find_room(const Giver* givers, int neighbours, const float* const* dyes, float flowing, int count,
                              float* room) {
    constexpr float kCrowded = 0.9f * dyePixel::kMost;
    // With flowing 0.5 this is 1/3. A lone giver is then taken in full, as others is 0, while two
    // equal givers are each taken at 1 / (1 + 1/3) = 0.75.
    const float rises = flowing / (2 - flowing);
    const Floats none{};
    for (int i = 0; i < count; i += kAtOnce) {
        // Starting a little above 0 keeps the division below defined where nobody gives, and makes
        // taken positive there, so that its sign is free to carry a message.
        Floats all = none, most = none + kDrop;
        for (int k = 0; k < neighbours; ++k) {
            const Floats amount =
                at(givers[k].ways + i) == static_cast<float>(k) ? Floats(at(givers[k].amount + i)) : none;
            all += amount;
            most = amount > most ? amount : most;
        }
        const Floats others = all > most ? all - most : none;
        const Floats taken = most / (most + rises * others);
        Floats dye = at(dyes[0] + i);
        for (int c = 1; c < kDyes; ++c)
            dye = at(dyes[c] + i) > dye ? Floats(at(dyes[c] + i)) : dye;
        // The sign says whether dye may come, the size how much of the water. One crowded dye is
        // enough to keep out all three; the water still runs.
        at(room + i) = dye > kCrowded ? -taken : taken;
    }
}

using Whole [[gnu::vector_size(4 * kAtOnce)]] = int32_t;

// How dark a pixel is, floating and settled: all three dyes in one number, as whoever looks for the neighbour to which
// water runs picks it from sixteen.
EACH_PROCESSOR void find_stains(const float* const* wash, const float* const* settled, int count, float* stains) {
    // Each dye must fit its ten bits, or it would spill into the one above it.
    const Floats most = Floats{} + dyePixel::kMost;
    for (int i = 0; i < count; i += kAtOnce) {
        Whole stain{};
        for (int c = 0; c < kDyes; ++c) {
            const Floats dye = at(wash[c] + i) + at(settled[c] + i);
            stain = stain << 10 | __builtin_convertvector(dye < most ? dye : most, Whole);
        }
        // These are integer bits in a line of floats. They may be copied and chosen between, but
        // arithmetic on them as floats would be meaningless. Dyes of 1, 2 and 3 are kept as 1 <<
        // 20 | 2 << 10 | 3.
        at(stains + i) = reinterpret_cast<Floats>(stain);
    }
}

// Dyes don't gather: as much of one may go as makes both pixels alike, or this one darker by a share. Else it would
// make a dark line wherever it settles faster than beside it. What is gained comes from the other pixel.
inline void hold_back(const Floats& here, const Floats& there, int dye, const Floats& darker, Floats& gained) {
    // Dye 0 was shifted in first and so lies highest, at bit 20; dye 2 lies at bit 0.
    const int place = 20 - 10 * dye;
    const Floats own = __builtin_convertvector(reinterpret_cast<Whole>(here) >> place & int{dyePixel::kMost}, Floats);
    const Floats other =
        __builtin_convertvector(reinterpret_cast<Whole>(there) >> place & int{dyePixel::kMost}, Floats);
    // Half the difference makes both alike. With 100 here, 60 there and darker 0, due is -20, so a
    // gain of -40 becomes -20, and one of +5 becomes 0, since it would widen the difference. With
    // darker 0.5, due turns to +20: this pixel may now gain although it is the darker one.
    const Floats none{}, due = (other - own + (other + own) * darker) / 2;
    const Floats most = due > none ? due : none, least = due < none ? due : none;
    gained = gained > most ? most : gained < least ? least : gained;
}

// Thin water stays paler than deeper water beside it: where the wind stops a wash, a film reaches farthest, and with as
// much dye it would end there in a hard line.
inline void thin_out(const Floats& here, const Floats& there, float film, Floats& darker) {
    // This is the balance at which dye stands in proportion to water / (water + film). With film
    // 0.6, water 1 here and 3 there, darker is -1.2 / 8.4, about -0.14, which balances at 0.75 of
    // the dye there: just 0.625 / 0.833.
    const Floats all = (here + there) * film + 2 * here * there;
    darker += (here - there) * film / (all > kDrop ? all : Floats{} + kDrop);
}

struct Taker {
    const float *room, *stains;
};

// A pixel has one way, so the loop over the takers merely picks that neighbour's room and stain.
// The result goes into lines of its own and the wash stays as it is, because other pixels still
// have to be worked out from it.
EACH_PROCESSOR void give(const Taker* takers, int neighbours, const float* ways, const float* amount,
                         const float* stains, const float* const* wash, float flowing, float film, int count,
                         float* const* given) {
    const Floats none{};
    for (int i = 0; i < count; i += kAtOnce) {
        const Floats way = at(ways + i), here = at(stains + i);
        Floats room = none, there = none;
        for (int k = 0; k < neighbours; ++k) {
            const auto chosen = way == static_cast<float>(k);
            room = chosen ? Floats(at(takers[k].room + i)) : room;
            there = chosen ? Floats(at(takers[k].stains + i)) : there;
        }
        // Room is a factor here whatever its sign, so water runs into a crowded pixel too. Dye
        // goes in the same share as the water, and in none where room is negative.
        const Floats water = at(wash[kWater] + i), flows = at(amount + i) * (room < none ? -room : room);
        const Floats share = room > none ? flows / (water > kDrop ? water : none + kDrop) : none;
        Floats darker = none;
        if (film > 0) {
            // What the neighbour holds once this has come.
            const Floats filled = water - at(amount + i) * (1 / std::max(flowing, kDrop) - 1);
            thin_out(filled, water, film, darker);
        }
        for (int c = 0; c < kDyes; ++c) {
            Floats gives = at(wash[c] + i) * share;
            // The neighbour is the one that gains, so it comes first and this pixel second, the
            // other way round than in mix.
            hold_back(there, here, c, darker, gives);
            at(given[c] + i) = gives;
        }
        at(given[kWater] + i) = flows;
    }
}

// The other pixel's paper comes first in the arguments, but the result is here minus there. The
// bytes become floats before they are subtracted, as 10 - 20 in bytes would wrap to 246. They are
// copied in because a row shifted by an offset need not be aligned.
inline void subtract_paper(const uint8_t* there, const uint8_t* here, Floats& deeper) {
    using Bytes [[gnu::vector_size(kAtOnce)]] = uint8_t;
    Bytes a, b;
    std::memcpy(&a, here, sizeof a);
    std::memcpy(&b, there, sizeof b);
    deeper = __builtin_convertvector(a, Floats) - __builtin_convertvector(b, Floats);
}

// Water that stands level doesn't run, but its dyes mix. The paper's hollows keep more of them.
EACH_PROCESSOR void mix(const float* water, const float* other_water, const float* const* wash,
                        const float* const* other_wash, const float* stains, const float* other_stains,
                        const uint8_t* paper, const uint8_t* other_paper, float soaking, float mixing, float film,
                        int count, float* const* mixed) {
    const Floats none{};
    for (int i = 0; i < count; i += kAtOnce) {
        const Floats a = at(water + i), b = at(other_water + i);
        const Floats low = a < b ? a : b, high = a < b ? b : a;
        // Equally deep pixels mix at the full rate, water of 1 beside 4 at a quarter of it, and
        // beside a dry pixel nothing mixes.
        const Floats part = low * mixing / (high > kDrop ? high : none + kDrop);
        const Floats here = at(stains + i), there = at(other_stains + i);
        Floats deeper;
        subtract_paper(other_paper + i, paper + i, deeper);
        Floats darker = deeper * soaking;
        if (film > 0) thin_out(a, b, film, darker);
        for (int c = 0; c < kDyes; ++c) {
            Floats gained = (at(other_wash[c] + i) - at(wash[c] + i)) * part;
            hold_back(here, there, c, darker, gained);
            // What is gained here is taken from the partner in arrive. A negative value means that
            // dye goes the other way, so one line serves both.
            at(mixed[c] + i) = gained;
        }
    }
}

// Shifted like the bidders, but against the offset: index i is the pixel from which this
// neighbour's way leads to pixel i.
struct Source {
    const float *ways, *given[WashRow::kChannels];
};

EACH_PROCESSOR void arrive(const Source* sources, int neighbours, const float* const* given, const float* const* mixed,
                           const float* const* mixed_away, int count, float* const* wash) {
    const Floats none{};
    for (int i = 0; i < count; i += kAtOnce) {
        // Whatever is subtracted here is added at one other pixel, from the same stored value, so
        // dye is neither made nor lost within the layer. The mixed share comes in from this
        // pixel's own pair and leaves for the pair in which it is the partner.
        Floats cyan = at(wash[0] + i) - at(given[0] + i) + at(mixed[0] + i) - at(mixed_away[0] + i);
        Floats magenta = at(wash[1] + i) - at(given[1] + i) + at(mixed[1] + i) - at(mixed_away[1] + i);
        Floats yellow = at(wash[2] + i) - at(given[2] + i) + at(mixed[2] + i) - at(mixed_away[2] + i);
        Floats water = at(wash[3] + i) - at(given[3] + i);
        for (int k = 0; k < neighbours; ++k) {
            const Source& source = sources[k];
            const auto comes = at(source.ways + i) == static_cast<float>(k);
            cyan += comes ? Floats(at(source.given[0] + i)) : none;
            magenta += comes ? Floats(at(source.given[1] + i)) : none;
            yellow += comes ? Floats(at(source.given[2] + i)) : none;
            water += comes ? Floats(at(source.given[3] + i)) : none;
        }
        at(wash[0] + i) = cyan, at(wash[1] + i) = magenta, at(wash[2] + i) = yellow, at(wash[3] + i) = water;
    }
}

// Beyond the width there has to be room for the rest of the last eight and for neighbours that lie
// outside on either side.
int pitch_of(const PictureView& layer) { return layer.width + 3 * kAtOnce; }

} // namespace

WaterPass::WaterPass(const WaterSettings& s, uint8_t n)
    : number(n), stays_on_page(s.stays_on_page), neighbours(s.accurate ? 8 : 16), reach(s.accurate ? 1 : 2),
      capillary(s.capillary_factor), gust(40 * s.wind), seed(RandomBuffer::Next16Bits()) {
    constexpr float kForGrain = 0.25f; // how much darker the deepest hollow may be than the highest grain
    const float amount = s.FlowingShare();
    // Wind drives a whole wash one way, so the limit against combing holds here from the start.
    // The film in give depends on that too.
    flowing = s.wind > 0 ? std::min(amount, kOneWay) : amount;
    mixing = amount * s.mixing;
    film = s.wind > 0 ? 0.6f : 0;
    // A paper difference of 255 with a soak-in share of 1 makes darker 0.25, which balances at a
    // dye of 125 in the hollow against 75 on the grain.
    soaking = kForGrain * as_share(s.grain_soak_in) / 255;
    const int step = 16 / neighbours;
    const std::array<float, 16> winds = wind_table(s.wind_direction, step);
    for (int k = 0; k < neighbours; ++k) {
        // Into its corners the ring would reach farther, and a flood become a box.
        const int part = std::abs(kRing[k * step].dy) == std::abs(kRing[k * step].dx) ? 2 : step;
        offsets[k] = {kRing[k * step].dy / part, kRing[k * step].dx / part}, wind[k] = winds[k * step];
    }
    // Half of them are enough, as both sides exchange: those to the right and below.
    mixes_with = offsets[Chance(seed, 0).Next16Bits() % (neighbours / 2)];
    // Turning an upward offset round leaves the pair the same. Mix and Arrive rely on dy not being
    // negative: the partner's row must not have been changed yet, and Mix checks the lower edge
    // alone. So {-2, 1} becomes {2, -1}; dx may well be negative.
    if (mixes_with.dy < 0) mixes_with = {-mixes_with.dy, -mixes_with.dx};
}

struct WaterStream::Band {
    const WaterPass& pass;
    const WetRows& wet;
    const std::function<WashRow(int)>& row;
};

WaterStream::WaterStream(const PictureView& layer, const PictureView* document, float* memory)
    : width_(layer.width), height_(layer.height), offset_h_(layer.offset_h), offset_v_(layer.offset_v),
      pitch_(pitch_of(layer)), cells_(memory) {
    // The page in the layer's own coordinates: with offset_h_ at -20 and a document 100 wide, it
    // goes from column 20 to 120. A pass that stays on the page needs a stream that was given the
    // document.
    if (document) page_ = {-offset_v_, -offset_h_, document->height - offset_v_, document->width - offset_h_};
}

// Counted in floats, not bytes; the caller has to provide that much for cells_.
size_t WaterStream::Size(const PictureView& layer) {
    return static_cast<size_t>(kLines * (kRowsAround + 1) * pitch_of(layer));
}

// Of a row within reach of the water, the columns that count, in whole eights.
RowSpan WaterStream::Around(const Band& band, int y) const {
    // The end may lie beyond the width. With 100 columns and water near 21 to 95, the span is 8 to
    // 104, so whoever uses it as a limit for real pixels has to cut it off again.
    const RowSpan near = band.wet.Near(y, 3 * band.pass.reach);
    if (near.count() == 0) return {0, 0};
    return {std::max(near.begin - kAtOnce, 0) / kAtOnce * kAtOnce,
            (std::min(near.end + kAtOnce, width_) + kAtOnce - 1) / kAtOnce * kAtOnce};
}

void WaterStream::Run(const WaterPass& pass, const WetRows& wet, int top, int bottom,
                      const std::function<WashRow(int)>& row) {
    const Band band{pass, wet, row};
    const int reach = pass.reach;
    const int lines = 4 * reach + 1;
    // A different reach changes how many rows the memory holds, and old values would then turn up
    // in the wrong rows. The count is the distance from the row that Look fills to the one where
    // Arrive still compares with the Water noted there.
    if (std::exchange(lines_, lines) != lines) std::fill_n(cells_, kLines * lines * pitch_, 0.0f);
    for (int y = top - 4 * reach; y < bottom + 4 * reach; ++y) { // each row as soon as those are known that it needs
        Look(band, y);
        if (y >= top - 2 * reach) Choose(band, y - reach);
        if (y >= top) MakeRoom(band, y - 2 * reach);
        if (y >= top + 2 * reach) Give(band, y - 3 * reach);
        // Changing a row now is harmless to the others: Give has just finished the row one reach
        // below, and later rows mix downward only.
        if (y >= top + 4 * reach) Arrive(band, y - 4 * reach);
    }
}

// Beyond its edges the layer goes on as it ends.
void WaterStream::Look(const Band& band, int y) {
    const RowSpan span = Around(band, y);
    if (span.count() == 0) return;
    // Rows above and below the layer repeat its first or last row.
    const WashRow row = band.row(std::clamp(y, 0, height_ - 1));
    float *draw = At(Draw, y), *water = At(Water, y);
    float* stains = At(Stain, y);
    for (int x = span.begin; x < span.end; ++x) {
        water[x] = row.wash[kWater][x];
        draw[x] = static_cast<float>(row.rise[x]) * band.pass.capillary - water[x];
    }
    const float *wash[kDyes], *settled[kDyes];
    for (int c = 0; c < kDyes; ++c)
        wash[c] = row.wash[c] + span.begin, settled[c] = row.settled[c] + span.begin;
    find_stains(wash, settled, span.count(), stains + span.begin);
    // This has to follow the loops above, which also filled the columns from the width to the end
    // of the last eight. With the same water beyond the edge, a level wash has no drop there and
    // doesn't drain away.
    for (float* line : {draw, water, stains})
        for (int i = 0; i < WaterPass::kFarthest; ++i) {
            if (span.begin == 0) line[-1 - i] = line[0];
            if (span.end >= width_) line[width_ + i] = line[width_ - 1];
        }
}

// Calls use for pixels whose neighbour lies on the other side of the page's edge, in either
// direction. On a very narrow page the two side ranges overlap and a pixel may come twice, so use
// must bear repeating, as setting to 0 does.
void WaterStream::ForPageEdge(int y, RowSpan row, const auto& neighbour, const auto& use) const {
    constexpr int kFarthest = WaterPass::kFarthest;
    const auto on_page = [this](int v, int h) {
        return v >= page_.top && v < page_.bottom && h >= page_.left && h < page_.right;
    };
    const auto look = [&](int begin, int end) {
        for (int x = std::max(begin, row.begin); x < std::min(end, row.end); ++x)
            if (const auto [dy, dx] = neighbour(x); on_page(y, x) != on_page(y + dy, x + dx)) use(x);
    };
    // Near the top or bottom edge any column may cross it; elsewhere just those near the sides
    // can, which spares testing the whole row.
    if (std::abs(y - page_.top) <= kFarthest || std::abs(y - page_.bottom) <= kFarthest)
        return look(row.begin, row.end);
    for (const int edge : {page_.left, page_.right})
        look(edge - kFarthest, edge + kFarthest);
}

// Only the water of this pass runs. What lies round it may be wet too, but has a turn of its own: if it ran now, what
// it gives would arrive here without being taken there.
void WaterStream::Choose(const Band& band, int y) {
    const WaterPass& pass = band.pass;
    const RowSpan span = Around(band, y), wet = band.wet[y];
    float *ways = At(Ways, y), *amount = At(Amount, y);
    // Ways may stay old here, as with an amount of 0 they bring nothing.
    if (wet.count() == 0) return void(std::fill(amount + span.begin, amount + span.end, 0.0f));
    // Chance depends on the pass and the row, not on the band. Bands also work out rows beyond
    // their borders, and both sides must choose alike there, or water given on one side wouldn't
    // arrive on the other.
    Chance chance(pass.seed, y + offset_v_);
    uint32_t lucks[kMostNeighbours];
    // The addition keeps the sum below from wrapping under zero where a layer begins left of the
    // document: 5 with column -30 gives 1048551, not a number near the top of the range.
    for (uint32_t& luck : lucks)
        luck = chance.Next16Bits() + (1u << 20);
    for (int x = span.begin; x < span.end; x += RandomBuffer::kMostAtOnce) {
        Bidder bidders[kMostNeighbours];
        for (int k = 0; k < pass.neighbours; ++k) {
            const auto [dy, dx] = pass.offsets[k];
            bidders[k] = {At(Draw, y + dy) + x + dx, At(Water, y + dy) + x + dx,
                          RandomBuffer::Numbers(lucks[k] + static_cast<uint32_t>(x + offset_h_)), pass.wind[k]};
        }
        find_ways(bidders, pass.neighbours, At(Draw, y) + x, At(Water, y) + x, pass.gust, pass.flowing,
                  std::min(RandomBuffer::kMostAtOnce, span.end - x), ways + x, amount + x);
    }
    std::fill(amount + span.begin, amount + wet.begin, 0.0f);
    std::fill(amount + wet.end, amount + span.end, 0.0f);
    if (pass.stays_on_page)
        ForPageEdge(
            y, wet, [&](int x) { return pass.offsets[static_cast<int>(ways[x])]; }, [&](int x) { amount[x] = 0; });
    const WashRow row = band.row(y);
    if (!row.numbers && !row.selected) return;
    for (int x = wet.begin; x < wet.end; ++x) {
        if (amount[x] == 0) continue;
        if (row.numbers && row.numbers[x] != pass.number) amount[x] = 0;
        if (!row.selected) continue;
        const auto [dy, dx] = pass.offsets[static_cast<int>(ways[x])];
        // The less selected end decides. From 255 here to 51 there a fifth of the amount runs, and
        // none to a pixel outside the selection.
        const uint8_t there = band.row(std::clamp(y + dy, 0, height_ - 1)).selected[std::clamp(x + dx, 0, width_ - 1)];
        amount[x] *= static_cast<float>(std::min(row.selected[x], there)) / 255;
    }
}

void WaterStream::MakeRoom(const Band& band, int y) {
    const RowSpan span = Around(band, y);
    float* room = At(Room, y);
    // Water running off the layer meets no crowding, so its giver loses the full amount.
    if (y < 0 || y >= height_) return void(std::fill(room + span.begin, room + span.end, 1.0f));
    if (span.count() == 0) return;
    Giver givers[kMostNeighbours];
    for (int k = 0; k < band.pass.neighbours; ++k) {
        const auto [dy, dx] = band.pass.offsets[k];
        // Looks against the offset: a pixel there pours into this one if its way is k.
        givers[k] = {At(Ways, y - dy) + span.begin - dx, At(Amount, y - dy) + span.begin - dx};
    }
    const WashRow row = band.row(y);
    const float* const dyes[] = {row.wash[0] + span.begin, row.wash[1] + span.begin, row.wash[2] + span.begin};
    find_room(givers, band.pass.neighbours, dyes, band.pass.flowing, span.count(), room + span.begin);
    // Set after find_room, which writes whole eights and so goes past the width.
    for (int i = 0; i < WaterPass::kFarthest; ++i)
        room[-1 - i] = room[width_ + i] = 1;
}

void WaterStream::Give(const Band& band, int y) {
    const RowSpan span = Around(band, y);
    if (y < 0 || y >= height_) {
        // Arrive reads these lines for rows near the edge too. Left as they were, they would pour
        // in what an earlier row had given.
        for (int line = Given; line < kLines; ++line)
            std::fill(At(line, y) + span.begin, At(line, y) + span.end, 0.0f);
        return;
    }
    if (span.count() == 0) return;
    Taker takers[kMostNeighbours];
    for (int k = 0; k < band.pass.neighbours; ++k) {
        const auto [dy, dx] = band.pass.offsets[k];
        const auto line = [&, to = y + dy, x = span.begin + dx](int which) { return At(which, to) + x; };
        takers[k] = {line(Room), line(Stain)};
    }
    const WashRow row = band.row(y);
    const float* wash[WashRow::kChannels];
    float* given[WashRow::kChannels];
    for (int c = 0; c < WashRow::kChannels; ++c)
        wash[c] = row.wash[c] + span.begin, given[c] = At(Given + c, y) + span.begin;
    give(takers, band.pass.neighbours, At(Ways, y) + span.begin, At(Amount, y) + span.begin, At(Stain, y) + span.begin,
         wash, band.pass.flowing, band.pass.film, span.count(), given);
    Mix(band, y, span);
}

void WaterStream::Mix(const Band& band, int y, RowSpan span) {
    const auto [dy, dx] = band.pass.mixes_with;
    const RowSpan wet = band.wet[y];
    float* mixed[] = {At(Mixed, y), At(Mixed + 1, y), At(Mixed + 2, y)};
    const auto keep_apart = [&](int begin, int end) {
        for (float* line : mixed)
            std::fill(line + begin, line + std::max(begin, end), 0.0f);
    };
    // Without a partner below, or without water of this pass, the lines still have to be cleared,
    // since Arrive adds and subtracts them regardless.
    if (wet.count() == 0 || y + dy >= height_) return keep_apart(span.begin, span.end);
    const WashRow row = band.row(y), other = band.row(y + dy);
    const float *here[kDyes], *there[kDyes];
    float* out[kDyes];
    for (int c = 0; c < kDyes; ++c)
        here[c] = row.wash[c] + span.begin, there[c] = other.wash[c] + span.begin + dx, out[c] = mixed[c] + span.begin;
    mix(At(Water, y) + span.begin, At(Water, y + dy) + span.begin + dx, here, there, At(Stain, y) + span.begin,
        At(Stain, y + dy) + span.begin + dx, row.rise + span.begin, other.rise + span.begin + dx, band.pass.soaking,
        band.pass.mixing, band.pass.film, span.count(), out);
    // Mixing ran over whole eights; here the columns without a partner are cleared again. With dx
    // -2 these are columns 0 and 1, with dx 2 the last two of the layer.
    keep_apart(span.begin, std::max(wet.begin, -dx));
    keep_apart(std::max(span.begin, std::min(wet.end, width_ - dx)), span.end);
    if (band.pass.stays_on_page)
        ForPageEdge(
            y, wet, [&](int) { return band.pass.mixes_with; }, [&](int x) { keep_apart(x, x + 1); });
    if (!row.numbers && !row.selected) return;
    for (int x = std::max(wet.begin, -dx); x < std::min(wet.end, width_ - dx); ++x) {
        // For a pair that fades at the selection's edge the less selected end counts, as it does
        // for flowing. The number, however, is looked up for this pixel alone, not for its
        // partner.
        float open = row.selected ? static_cast<float>(std::min(row.selected[x], other.selected[x + dx])) / 255 : 1;
        if (row.numbers && row.numbers[x] != band.pass.number) open = 0;
        for (float* line : mixed)
            line[x] *= open;
    }
}

void WaterStream::Arrive(const Band& band, int y) {
    // Water can come no farther than one reach, so this span is narrower than the one for the
    // stages before.
    RowSpan span = band.wet.Near(y, band.pass.reach);
    if (span.count() == 0) return;
    span = {std::max(span.begin, 0) / kAtOnce * kAtOnce,
            (std::min(span.end, width_) + kAtOnce - 1) / kAtOnce * kAtOnce};
    Source sources[kMostNeighbours];
    for (int k = 0; k < band.pass.neighbours; ++k) {
        const auto [dy, dx] = band.pass.offsets[k];
        const auto line = [&, from = y - dy, x = span.begin - dx](int which) { return At(which, from) + x; };
        sources[k] = {line(Ways), {line(Given), line(Given + 1), line(Given + 2), line(Given + 3)}};
    }
    const WashRow row = band.row(y);
    const auto [dy, dx] = band.pass.mixes_with;
    const float *given[WashRow::kChannels], *mixed[kDyes], *mixed_away[kDyes];
    float* wash[WashRow::kChannels];
    for (int c = 0; c < WashRow::kChannels; ++c)
        given[c] = At(Given + c, y) + span.begin, wash[c] = row.wash[c] + span.begin;
    // The pair in which this pixel is the partner began at the opposite offset, so its gain is
    // this pixel's loss.
    for (int c = 0; c < kDyes; ++c)
        mixed[c] = At(Mixed + c, y) + span.begin, mixed_away[c] = At(Mixed + c, y - dy) + span.begin - dx;
    arrive(sources, band.pass.neighbours, given, mixed, mixed_away, span.count(), wash);
    for (float* line : row.wash)
        for (int x = width_; x < span.end; ++x)
            line[x] = 0; // what runs off the layer is lost
    if (row.numbers) TakeOver(band, y, {span.begin, std::min(span.end, width_)}, row.wash[kWater]);
}

// Notes pixels that may go over to this pass's water, as places in the layer counted by its width,
// not by the pitch. The numbers themselves stay unchanged, as Choose and Mix still read them for
// rows nearby. The inverted seed keeps these draws apart from those that chose the ways.
void WaterStream::TakeOver(const Band& band, int y, RowSpan span, const float* water) {
    const float* before = At(Water, y);
    Chance chance(~band.pass.seed, y + offset_v_);
    // The chance grows with the share of new water: a pixel that rose from 1 to 4 is weighed 3
    // against 4, and one that was dry 4 against 4.
    for (int x = span.begin; x < span.end; ++x)
        if (water[x] > before[x] && chance.Wins(water[x] - before[x], water[x])) // the span may begin before the water
            taken_over.push_back(static_cast<size_t>(y) * width_ + x);
}
