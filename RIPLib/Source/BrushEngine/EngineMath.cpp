/*
 * Supplies the arithmetic the engines share: 16.16 fixed point, rounding, colour conversion and
 * mixing, random numbers, and memory blocks that know their size. The random functions all step
 * through next_random but keep separate states: one for rnd, one for eng_rnd, one in each CRandom,
 * and one that a caller may hold. Drawing from one therefore never disturbs the sequence of
 * another. load_colormix_tables works on the brush state and needs BEInit to have run.
 */
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Frameworks/Renderer/Renderer.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Time.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace {

constexpr double kOne = 65536;
constexpr int32_t kFirstSeed = 0x1234567;

// The Park-Miller minimal standard generator.
int32_t next_random(int32_t state) {
    if (state == 0 || state == 0x7FFFFFFF) state = kFirstSeed; // they would come back for ever
    // Computes 16807 * state modulo 2^31 - 1 without leaving 32 bits, by splitting the state at
    // 127773. A state of 127773 gives 0 - 2836, and adding the modulus makes it 2147480811.
    const int32_t next = 16807 * (state % 127773) - 2836 * (state / 127773);
    return next > 0 ? next : next + 0x7FFFFFFF;
}

int32_t seed_from_clock() {
    const auto ticks = static_cast<int32_t>(TickCount());
    return ticks > 0 ? ticks : kFirstSeed;
}

struct Channels {
    // The order matters: members are initialised as declared, and largest and smallest are worked
    // out from r, g and b.
    int r, g, b, largest, smallest;

    explicit Channels(uint32_t pixel)
        : r(pixel >> 16 & 255), g(pixel >> 8 & 255), b(pixel & 255), largest(std::max({r, g, b})),
          smallest(std::min({r, g, b})) {}
};

// Limits each channel, since the integer steps of the conversions can end slightly outside 0 to
// 255 and would spill into the neighbouring channel.
uint32_t pack(uint32_t top, int r, int g, int b) {
    const auto byte = [](int value) { return static_cast<uint32_t>(std::clamp(value, 0, 255)); };
    return top << 24 | byte(r) << 16 | byte(g) << 8 | byte(b);
}

} // namespace

Fixed to_fixed(double value) { return RoundHalfUp(value * kOne); }

Fixed FixedPower(Fixed base, Fixed exponent) {
    // Bases under 21/65536 count as 0, which also keeps zero and negative ones away from pow. A
    // base of 16384 (0.25) with the exponent 32768 (0.5) gives 32768.
    return base < 21 ? 0 : Truncate(std::pow(base / kOne, exponent / kOne) * kOne + 0.5);
}
Fixed FixExp(Fixed x) { return Truncate(std::exp(x / kOne) * kOne + 0.5); }
// Zero and negative values have no logarithm and give the lowest number there is.
Fixed FixLog(Fixed x) { return x < 1 ? INT32_MIN : Truncate(std::log(x / kOne) * kOne + 0.5); }

int16_t myround(float value) { return RoundHalfAway<int16_t>(value); }
int16_t trueround(double value) { return RoundHalfAway<int16_t>(value); }
int16_t truefloor(double value) { return Truncate<int16_t>(std::floor(value)); }
int16_t trueceiling(double value) { return Truncate<int16_t>(std::ceil(value)); }
int32_t longtrueround(double value) { return RoundHalfUp(value); }

bool RectOutsideRect(const Rect& a, const Rect& b) {
    // Rectangles that only touch are outside each other: right is exclusive, so 0 to 10 and 10 to
    // 20 share no pixel.
    return a.right <= b.left || a.left >= b.right || a.bottom <= b.top || a.top >= b.bottom;
}

// max must not be below 0, or std::clamp has no defined result.
void rangeit(int32_t& value, int32_t max) { value = std::clamp(value, 0, max); }

// With a = 0.5 and b = 3 this gives 1 / sqrt(x), for x above 0. For x = 4, y0 is 2, y1 is 16 / 32
// = 0.5, and the last line yields 0.5 * 0.5 * (3 - 1) = 0.5.
float fsqrtrecip(double x, float a, float b) {
    // Halving the exponent in the high word makes a first estimate; one step brings it close.
    const uint32_t high = static_cast<uint32_t>(std::bit_cast<uint64_t>(x) >> 32) / 2 + 0x1FF80000;
    const auto y0 = static_cast<float>(std::bit_cast<double>(uint64_t{high} << 32));
    const auto number = static_cast<float>(x);
    const float y1 = (y0 * y0 * b + number) / (y0 * (y0 * y0 + number * b));
    return a * y1 * (b - y1 * (number * y1));
}

// A share of 1 would be 65536, which turns into 0 in 16 bits; it is held at 65535.
uint16_t mixing_weight(float share) { return static_cast<uint16_t>(std::clamp(to_fixed(share), 0, 65535)); }
uint32_t mix_colors_mask(uint32_t c0, uint32_t c1, uint16_t weight) {
    return mix_colors(c0, c1, weight) | mix_channel(c0, c1, 24, weight);
}
uint32_t mix_colors_float(uint32_t c0, uint32_t c1, float weight) { return mix_colors(c0, c1, mixing_weight(weight)); }

uint32_t rgb2hsv(uint32_t pixel) {
    const Channels c(pixel);
    const int sum = c.largest + c.smallest, d = c.largest - c.smallest;
    const uint32_t lightness = (sum + 1) >> 1;
    int hue = 0, saturation = 0;
    if (d != 0) {
        // With d above 0 the sum lies between 1 and 509, so neither divisor can be 0.
        saturation = std::min(255, (d << 8) / (lightness <= 128 ? sum : 511 - sum));
        if (c.r == c.largest)
            hue = ((c.g - c.b) * 256 + d * 512) / (6 * d);
        else if (c.g == c.largest)
            hue = ((c.b - c.r) * 256 + d * 1024) / (6 * d);
        else
            hue = ((c.r - c.g) * 256) / (6 * d);
    }
    // Blue lies at hue 0, red at 85, green at 170. Hues just below blue come out negative and wrap
    // to the top of the byte. Pure red becomes hue 85, saturation 255, lightness 128; the pixel's
    // top byte moves to the bottom.
    return static_cast<uint32_t>(hue & 255) << 24 | static_cast<uint32_t>(saturation) << 16 | lightness << 8 |
           pixel >> 24;
}

uint32_t hsv2rgb(uint32_t packed) {
    const int h = packed >> 24, s = packed >> 16 & 255, l = packed >> 8 & 255;
    const uint32_t top = packed & 255;
    // m2 is the largest channel and m1 the smallest; the hue's sixth decides which channel gets
    // which. The way back is not exact: 85, 255, 128 gives m2 = 255 and m1 = 1, hence 0xFF0101.
    const int m2 = std::min(255, l <= 128 ? l * (s + 256) >> 8 : l + s - (l * s >> 8));
    const int m1 = std::min(255, 2 * l - m2);
    const int d = m2 - m1, t = h * 6 * d / 255;
    if (h < 43) return pack(top, m1 + t, m1, m2);
    if (h < 85) return pack(top, m2, m1, m1 + 2 * d - t);
    if (h < 128) return pack(top, m2, m1 + (6 * d * (h - 85) >> 8), m1);
    if (h < 171) return pack(top, m1 + 4 * d - t, m2, m1);
    if (h < 213) return pack(top, m1, m2, m1 - 4 * d + t);
    return pack(top, m1, m1 + 6 * d - t, m2);
}

void rgb2hsv2(uint32_t pixel, uint16_t out[3]) {
    const Channels c(pixel);
    const int sum = c.largest + c.smallest, d = c.largest - c.smallest;
    int hue = 0, saturation = 0;
    if (d != 0) {
        saturation = std::min(4095, (d << 12) / (sum < 256 ? sum : 510 - sum));
        if (c.r == c.largest)
            hue = (c.g - c.b) * 4096 / (6 * d) + 1365;
        else if (c.g == c.largest)
            hue = (c.b - c.r) * 4096 / (6 * d) + 2731;
        else
            hue = (c.r - c.g) * 4096 / (6 * d);
    }
    // Here too negative hues wrap, now at 4096.
    out[0] = hue & 0xFFF;
    out[1] = static_cast<uint16_t>(saturation);
    out[2] = static_cast<uint16_t>((sum * 4095 + 255) / 510);
}

uint32_t hsv2rgb2(const uint16_t in[3]) {
    const int h = in[0], s = in[1], l = in[2];
    const int m2 = l > 2048 ? l + s - (s * l >> 12) : (s + 4096) * l >> 12;
    const int m1 = std::min(4095, 2 * l - m2);
    const int d = 6 * (m2 - m1);
    // m2 can reach 4096 at full lightness and saturation, and shifting that would give 256, one
    // too many for a byte.
    const int high = m2 >= 4096 ? 255 : m2 >> 4, low = m1 >> 4;
    const auto between = [&](int steps) { return (m1 + (d * steps >> 12)) >> 4; };
    if (h < 683) return pack(0, between(h), low, high);
    if (h < 1365) return pack(0, high, low, between(1365 - h));
    if (h < 2048) return pack(0, high, between(h - 1365), low);
    if (h < 2731) return pack(0, between(2731 - h), high, low);
    if (h < 3413) return pack(0, low, high, between(h - 2731));
    return pack(0, low, between(4095 - h), high);
}

int32_t seed = 0;
bool random_going = false;

void start_rnd() {
    const auto ticks = static_cast<int32_t>(TickCount());
    seed = ticks == 0 ? kFirstSeed : ticks;
    random_going = true;
}

int32_t rnd() {
    if (!random_going) start_rnd();
    return seed = next_random(seed);
}
// Takes the upper 16 of the 31 bits: 0 up to 65535, just under 1 in fixed point.
Fixed FixRand() { return rnd() >> 15 & 0xFFFF; }
double urand_local() { return rnd() / 2147483647.0; }
double urand_local(int32_t& state) { return (state = next_random(state)) / 2147483647.0; }

namespace {
int32_t& engine_state() {
    static int32_t state = seed_from_clock();
    return state;
}
} // namespace

int32_t eng_rnd() { return engine_state() = next_random(engine_state()); }
void seed_eng_rnd(int32_t value) { engine_state() = value > 0 ? value : kFirstSeed; }
int32_t eng_rnd_seed() { return engine_state(); }
// Unlike urand_local this can return exactly 1, as the largest numbers round up to 2^31 in a
// float. Allow for it when scaling to an index.
float urand() { return static_cast<float>(eng_rnd()) * 0x1p-31f; }

CRandom::CRandom() { Reset(seed_from_clock()); }

// Discards the first kWarmUp numbers, whereas SetSeed uses the given state directly and so can
// resume a sequence.
void CRandom::Reset(int32_t seed) {
    seed_ = seed;
    for (int i = 0; i < kWarmUp; ++i)
        Random();
}

int32_t CRandom::Random() { return seed_ = next_random(seed_); }
float CRandom::URandom() { return static_cast<float>(Random()) * 0x1p-31f; }
void CRandom::SetSeed(int32_t seed) { seed_ = seed > 0 ? seed : kFirstSeed; }

namespace {
constexpr size_t kHeader = 16; // keeps what follows aligned for anything
uint32_t& size_of_block(void* block) { return *reinterpret_cast<uint32_t*>(static_cast<char*>(block) - kHeader); }
} // namespace

// Stores the size ahead of the block for SMrealloc. Such blocks must be released with SMmfree, as
// the pointer is not the one malloc returned.
void* SMmalloc(uint32_t size) {
    RIP_memory_prep(uint64_t{size} + kHeader);
    auto* start = static_cast<char*>(std::malloc(size + kHeader));
    if (!start) return nullptr;
    size_of_block(start + kHeader) = size;
    return start + kHeader;
}

void* SMrealloc(void* block, uint32_t size) {
    void* moved = SMmalloc(size);
    // On failure the old block stays valid and still belongs to the caller.
    if (!moved || !block) return moved;
    std::memcpy(moved, block, std::min(size, size_of_block(block)));
    SMmfree(block);
    return moved;
}

void SMmfree(void* block) {
    if (block) std::free(static_cast<char*>(block) - kHeader);
}

void eng_filllong(uint32_t* destination, int32_t count, uint32_t value) {
    if (count > 0) std::fill_n(destination, count, value);
}

bool load_colormix_tables() {
    pBSR->absorption_table = Renderer::getAbsorptionTable();
    pBSR->density_table = Renderer::getDensityTable();
    return pBSR->absorption_table && pBSR->density_table;
}
