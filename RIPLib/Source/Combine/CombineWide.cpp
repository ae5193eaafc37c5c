// The combine procedures for processors with 256-bit integer vectors: eight pixels at a time, the same results.
#include "RIPLib/Source/Raster/RasterLibrary.h"

#include <cstring>
#include <utility>

#ifdef __x86_64__
#include <immintrin.h>

// After the standard headers, so that none of their functions is compiled for this target.
#pragma GCC push_options
#pragma GCC target("avx2")

namespace {
struct Lanes;
[[gnu::always_inline]] inline Lanes operator+(Lanes a, Lanes b);
[[gnu::always_inline]] inline Lanes operator-(Lanes a, Lanes b);
[[gnu::always_inline]] inline Lanes operator*(Lanes a, Lanes b);

// The channels of four pixels, 16 bits each.
struct Lanes {
    __m256i v;
    // 65535 does not fit a signed 16-bit lane, but the cast keeps its bits, and MulHigh and
    // ShiftRight read them as unsigned.
    [[gnu::always_inline]] static Lanes All(int x) { return {_mm256_set1_epi16(static_cast<int16_t>(x))}; }
};
inline Lanes operator+(Lanes a, Lanes b) { return {_mm256_add_epi16(a.v, b.v)}; }
inline Lanes operator-(Lanes a, Lanes b) { return {_mm256_sub_epi16(a.v, b.v)}; }
// Keeps the low 16 bits. Hard light's light side can wrap, as 255 * 511 does for s = 0 and d = 0,
// but Select drops that side whenever s is below 128.
inline Lanes operator*(Lanes a, Lanes b) { return {_mm256_mullo_epi16(a.v, b.v)}; }

#define LANES [[gnu::always_inline]] inline Lanes
template <int kBits>
LANES ShiftRight(Lanes x) {
    // The shift brings in zeros, because products such as 255 * 255 = 65025 have the top bit set
    // and would count as negative otherwise.
    return {_mm256_srli_epi16(x.v, kBits)};
}
LANES MulHigh(Lanes a, Lanes b) { return {_mm256_mulhi_epu16(a.v, b.v)}; }
LANES Min(Lanes a, Lanes b) { return {_mm256_min_epi16(a.v, b.v)}; }
LANES Max(Lanes a, Lanes b) { return {_mm256_max_epi16(a.v, b.v)}; }
LANES Distance(Lanes a, Lanes b) { return {_mm256_abs_epi16(_mm256_sub_epi16(a.v, b.v))}; }
// A true lane has all its bits set, not 1 as in the plain form, because Select chooses byte by
// byte from the top bit of each byte.
LANES Above127(Lanes x) { return {_mm256_cmpgt_epi16(x.v, _mm256_set1_epi16(127))}; }
LANES IsZero(Lanes x) { return {_mm256_cmpeq_epi16(x.v, _mm256_setzero_si256())}; }
LANES Select(Lanes which, Lanes yes, Lanes no) { return {_mm256_blendv_epi8(no.v, yes.v, which.v)}; }
// a + ((b - a) * w + 16383 >> 15) is a - ((a - b) * w + 16384 >> 15), for which there is one instruction.
LANES Mix(Lanes a, Lanes b, Lanes w) {
    return {_mm256_sub_epi16(a.v, _mm256_mulhrs_epi16(_mm256_sub_epi16(a.v, b.v), _mm256_srli_epi16(w.v, 1)))};
}
// Each pixel's top byte in all its lanes.
LANES Top(Lanes x) { return {_mm256_shufflehi_epi16(_mm256_shufflelo_epi16(x.v, 0xFF), 0xFF)}; }
} // namespace

#include "RIPLib/Source/Combine/CombineLanes.h"

namespace {
template <typename Blend, CombineMode kMode, Scaling kScaling>
struct WideRow {
    // The modes in which a source top byte of 255 means no weight. In the invmask modes the same
    // byte means full cover, so skipping there would lose pixels.
    static constexpr bool kSourceCovers =
        kMode == CombineMode::mask_flat || kMode == CombineMode::mask_norm || kMode == CombineMode::mask_inv;
    // Copying equals mixing only at weight 65535, which the plain blend has for opaque pixels when
    // no opacity is applied.
    static constexpr bool kCopiesOpaque =
        std::is_same_v<Blend, PlainBlend> && kMode == CombineMode::mask_flat && kScaling == Scaling::none;

    [[gnu::always_inline]] static inline Lanes Combine(Lanes d, Lanes s, Lanes opacity) {
        const Lanes weight = ScaledWeight<kMode, kScaling>(Top(s), Top(d), opacity);
        // Without weight a lane keeps its value: so the top byte stays.
        const __m256i colours = _mm256_set1_epi64x(0x0000FFFFFFFFFFFF);
        return Blend::Apply(d, s, Lanes{_mm256_and_si256(weight.v, colours)});
    }

    // Both shortcuts need all eight pixels to agree; a mixed group takes the full calculation. The
    // source is tested first, so a clear group never touches the destination.
    [[gnu::always_inline]] static inline void Eight(uint32_t* destination, const uint32_t* source, Lanes opacity) {
        const __m256i zero = _mm256_setzero_si256(), tops = _mm256_set1_epi32(static_cast<int32_t>(0xFF000000));
        const __m256i s = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(source));
        // Layers are mostly clear or opaque.
        if (kSourceCovers && _mm256_testc_si256(s, tops)) return;
        const __m256i d = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(destination));
        if (kCopiesOpaque && _mm256_testz_si256(s, tops)) {
            _mm256_storeu_si256(reinterpret_cast<__m256i*>(destination), _mm256_or_si256(s, _mm256_and_si256(d, tops)));
            return;
        }
        // Unpacking works within each 128-bit half, so low holds pixels 0, 1, 4, 5 and high holds
        // 2, 3, 6, 7. The pack below works by halves too and restores the order.
        const Lanes low = Combine({_mm256_unpacklo_epi8(d, zero)}, {_mm256_unpacklo_epi8(s, zero)}, opacity);
        const Lanes high = Combine({_mm256_unpackhi_epi8(d, zero)}, {_mm256_unpackhi_epi8(s, zero)}, opacity);
        _mm256_storeu_si256(reinterpret_cast<__m256i*>(destination), _mm256_packus_epi16(low.v, high.v));
    }

    // Rows need no alignment. Of 19 pixels, 16 go through the loop and the last 3 through the
    // buffers.
    static void Run(uint32_t* destination, const uint32_t* source, int16_t count) {
        const Lanes opacity = Lanes::All(IRIP::float_combine_opacity);
        int i = 0;
        for (; i + 8 <= count; i += 8)
            Eight(destination + i, source + i, opacity);
        if (i >= count) return;
        // Eight reads and writes 32 bytes, which would run past the end of the row. The rest is
        // therefore worked on in zero-filled copies, and only its own bytes are written back.
        uint32_t last_d[8] = {}, last_s[8] = {};
        const size_t bytes = (count - i) * sizeof(uint32_t);
        std::memcpy(last_d, destination + i, bytes);
        std::memcpy(last_s, source + i, bytes);
        Eight(last_d, last_s, opacity);
        std::memcpy(destination + i, last_d, bytes);
    }
};

constexpr LaneProcedures kWideProcedures = MakeLaneProcedures<WideRow>();
} // namespace

#pragma GCC pop_options

// Stands after the pop of the target options because it runs on every processor, also on those
// that lack the instructions used above.
const LaneProcedures* WideLaneProcedures() { return __builtin_cpu_supports("avx2") ? &kWideProcedures : nullptr; }
#else
#include "RIPLib/Source/Combine/CombineLanes.h"
const LaneProcedures* WideLaneProcedures() { return nullptr; }
#endif
