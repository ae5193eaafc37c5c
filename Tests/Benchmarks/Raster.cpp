// The raster library beside a well-known library for two-dimensional pictures: rows combined by layer methods, a
// picture written and read by rows, and the samplers. Items are pixels.
#include "RIPLib/Source/Combine/CombineProcedures.h"
#include "RIPLib/Source/PicDB/DatabaseAccess.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"

#include <benchmark/benchmark.h>
#include <pixman.h>

#include <memory>
#include <random>
#include <vector>

namespace {
// Both libraries combine a row of this length in each iteration and count its pixels as items, so
// their rates can be compared.
constexpr int kRow = 1920;

// The ground is opaque; the layer's coverage is the share of clear, half-clear and opaque pixels that the case names.
enum Coverage { kOpaque, kMixed };

// The generator starts from the same seed on every call, so runs repeat and calls of equal length
// give the same colours. The low 24 bits are random and top becomes the highest byte: 255 gives
// 0xFFrrggbb.
std::vector<uint32_t> Pixels(int count, uint32_t top) {
    std::mt19937 random(1);
    std::vector<uint32_t> pixels(count);
    for (uint32_t& pixel : pixels)
        pixel = (random() & 0x00FFFFFF) | top << 24;
    return pixels;
}

// The highest byte counts clearness here, so 0 is opaque; PixmanRow has to invert it. The mixed
// case steps it by 7 and keeps 8 bits: pixel 36 gets 252, pixel 37 gets 259 & 255 = 3. As 7 is
// odd, 256 neighbouring pixels take 256 different values.
std::vector<uint32_t> Layer(Coverage coverage) {
    std::vector<uint32_t> pixels = Pixels(kRow, 0);
    if (coverage == kMixed)
        for (int i = 0; i < kRow; ++i)
            pixels[i] |= static_cast<uint32_t>(i * 7 & 255) << 24;
    return pixels;
}

void CombineRow(benchmark::State& state, int16_t method, Coverage coverage) {
    auto ground = Pixels(kRow, 0);
    const auto layer = Layer(coverage);
    // The procedure is fetched below without arguments, so the method must be set up first. Both
    // happen ahead of the loop, which then times the combining alone.
    RIP_float_combine_setup(65535, false, method, true, false, false, false, false);
    const CombineProcedure combine = RIP_instance()->GetFloatCombineProc();
    for (auto _ : state) {
        combine(ground.data(), layer.data(), kRow);
        // Makes the compiler treat the ground as read, or it might drop writes that nothing uses.
        // The ground is not refilled between iterations.
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * kRow);
}

void PixmanRow(benchmark::State& state, pixman_op_t op, Coverage coverage) {
    auto ground = Pixels(kRow, 255);
    auto layer = Layer(coverage);
    for (uint32_t& pixel : layer) { // its pixels are premultiplied, with 255 for opaque
        const uint32_t a = 255 - (pixel >> 24);
        // Scales one channel in place: 200 at alpha 51 gives 200 * 51 / 255 = 40. The division
        // rounds down, so a channel cannot exceed alpha, as premultiplied pixels require.
        const auto by = [&](int shift) { return (pixel >> shift & 0xFF) * a / 255 << shift; };
        pixel = a << 24 | by(16) | by(8) | by(0);
    }
    // The image borrows the vector's memory, so the vector must outlive it and keep its size. The
    // stride is in bytes, hence the 4.
    const auto image = [](std::vector<uint32_t>& pixels, pixman_format_code_t format) {
        return pixman_image_create_bits(format, kRow, 1, pixels.data(), kRow * 4);
    };
    pixman_image_t *source = image(layer, PIXMAN_a8r8g8b8), *destination = image(ground, PIXMAN_x8r8g8b8);
    for (auto _ : state) {
        pixman_image_composite32(op, source, nullptr, destination, 0, 0, 0, 0, 0, 0, kRow, 1);
        benchmark::ClobberMemory();
    }
    pixman_image_unref(source);
    pixman_image_unref(destination);
    state.SetItemsProcessed(state.iterations() * kRow);
}

// Each case of the raster library is followed by its pixman counterpart with the same coverage, so
// that the two stand side by side in the results.
BENCHMARK_CAPTURE(CombineRow, normal, kCombineNormal, kOpaque);
BENCHMARK_CAPTURE(PixmanRow, over, PIXMAN_OP_OVER, kOpaque);
BENCHMARK_CAPTURE(CombineRow, normal_mixed, kCombineNormal, kMixed);
BENCHMARK_CAPTURE(PixmanRow, over_mixed, PIXMAN_OP_OVER, kMixed);
BENCHMARK_CAPTURE(CombineRow, multiply, kCombineMultiply, kMixed);
BENCHMARK_CAPTURE(PixmanRow, multiply, PIXMAN_OP_MULTIPLY, kMixed);
BENCHMARK_CAPTURE(CombineRow, screen, kCombineScreen, kMixed);
BENCHMARK_CAPTURE(PixmanRow, screen, PIXMAN_OP_SCREEN, kMixed);

constexpr int kSide = 4000;

struct Disposer {
    void operator()(IPictureDatabase* database) const { database->dispose_database(); }
};
std::unique_ptr<IPictureDatabase, Disposer> LargePicture() {
    // A static local, so the library is started once, by the first benchmark that needs a picture.
    static const bool started = RIP_init();
    if (!started) std::abort();
    std::unique_ptr<IPictureDatabase, Disposer> picture(
        RIP_instance()->CreatePictureDatabase(kSide, kSide, 0, kPixelData, 0, 0));
    const auto row = Pixels(kSide, 0);
    for (int y = 0; y < kSide; ++y)
        picture->pb_put(y, 0, kSide, row.data());
    return picture;
}

void PictureFill(benchmark::State& state) {
    const auto picture = LargePicture();
    const auto row = Pixels(kSide, 0);
    for (auto _ : state)
        for (int y = 0; y < kSide; ++y)
            picture->pb_put(y, 0, kSide, row.data());
    // The iteration count is a 64-bit number and comes first, so the product is too; 135 passes
    // over 16 million pixels would already overflow 32 bits.
    state.SetItemsProcessed(state.iterations() * kSide * kSide);
}
BENCHMARK(PictureFill)->Unit(benchmark::kMillisecond);

void PictureCopy(benchmark::State& state) {
    const auto from = LargePicture(), to = LargePicture();
    std::vector<uint32_t> row(kSide);
    for (auto _ : state)
        for (int y = 0; y < kSide; ++y) {
            from->pb_get(y, 0, kSide, row.data());
            to->pb_put(y, 0, kSide, row.data());
        }
    state.SetItemsProcessed(state.iterations() * kSide * kSide);
}
BENCHMARK(PictureCopy)->Unit(benchmark::kMillisecond);

void PictureRead(benchmark::State& state) {
    const auto picture = LargePicture();
    std::vector<uint32_t> row(kSide);
    for (auto _ : state)
        for (int y = 0; y < kSide; ++y) {
            picture->pb_get(y, 0, kSide, row.data());
            benchmark::DoNotOptimize(row.data());
        }
    state.SetItemsProcessed(state.iterations() * kSide * kSide);
}
BENCHMARK(PictureRead)->Unit(benchmark::kMillisecond);

// The same copy between two plain blocks of memory.
void PixmanCopy(benchmark::State& state) {
    // The copy gives the destination its full size and touches its memory before the clock starts.
    auto from = Pixels(kSide * kSide, 255), to = from;
    const auto image = [](std::vector<uint32_t>& pixels) {
        return pixman_image_create_bits(PIXMAN_a8r8g8b8, kSide, kSide, pixels.data(), kSide * 4);
    };
    pixman_image_t *source = image(from), *destination = image(to);
    for (auto _ : state)
        pixman_image_composite32(PIXMAN_OP_SRC, source, nullptr, destination, 0, 0, 0, 0, 0, 0, kSide, kSide);
    pixman_image_unref(source);
    pixman_image_unref(destination);
    state.SetItemsProcessed(state.iterations() * kSide * kSide);
}
BENCHMARK(PixmanCopy)->Unit(benchmark::kMillisecond);

// The sampler is a template argument, so the compiler knows which function is called and the loop
// needs no call through a variable.
template <uint32_t (*kSample)(const PictureView&, Fixed, Fixed)>
void Sampler(benchmark::State& state) {
    const auto picture = LargePicture();
    PictureView view;
    view.width = view.height = kSide;
    // The view merely points at the database, which picture must keep alive until the loop is
    // over.
    view.color = picture.get();
    constexpr int kSteps = 2000;
    // In 16.16 fixed point the steps are 0.9 across and 0.333 down, about 0.96 of a source pixel
    // in length.
    constexpr Fixed kStepX = 0xE666, kStepY = 0x5555; // a turned and slightly enlarged picture
    Fixed row = 0;
    uint32_t sum = 0;
    for (auto _ : state) {
        // Moves the start one row down and wraps after 1000 rows. The furthest sample lies near x
        // = 18 + 1999 * 0.9 = 1817 and y = 999 + 666 = 1665, well inside the 4000.
        row = (row + 0x10000) % (1000 << 16);
        for (int i = 0; i < kSteps; ++i)
            sum += kSample(view, 0x123456 + i * kStepX, row + i * kStepY);
    }
    benchmark::DoNotOptimize(sum);
    state.SetItemsProcessed(state.iterations() * kSteps);
}
BENCHMARK(Sampler<pb_get_tmap_alpha>);
BENCHMARK(Sampler<pb_get_cubic_tmap_alpha>);

void PixmanSampler(benchmark::State& state, pixman_filter_t filter) {
    auto from = Pixels(kSide * kSide, 255);
    std::vector<uint32_t> to(2000);
    pixman_image_t* source = pixman_image_create_bits(PIXMAN_a8r8g8b8, kSide, kSide, from.data(), kSide * 4);
    pixman_image_t* destination = pixman_image_create_bits(PIXMAN_a8r8g8b8, 2000, 1, to.data(), 8000);
    // Maps a destination pixel back to the source. One pixel to the right adds 0.9 to x and 0.333
    // to y, the same path that Sampler walks.
    const pixman_transform_t turn{{{0xE666, -0x5555, 0x123456}, {0x5555, 0xE666, 0x100000}, {0, 0, 0x10000}}};
    pixman_image_set_transform(source, &turn);
    if (filter == PIXMAN_FILTER_SEPARABLE_CONVOLUTION) {
        int count;
        // The table holds cubic weights for 2 to the power of 8 = 256 positions between two pixels
        // in either direction; count receives its length.
        pixman_fixed_t* values = pixman_filter_create_separable_convolution(
            &count, kFixedOne, kFixedOne, PIXMAN_KERNEL_IMPULSE, PIXMAN_KERNEL_IMPULSE, PIXMAN_KERNEL_CUBIC,
            PIXMAN_KERNEL_CUBIC, 8, 8);
        // pixman keeps its own copy of the values, so the table can be freed at once.
        pixman_image_set_filter(source, filter, values, count);
        std::free(values);
    } else {
        pixman_image_set_filter(source, filter, nullptr, 0);
    }
    for (auto _ : state)
        pixman_image_composite32(PIXMAN_OP_SRC, source, nullptr, destination, 0, 0, 0, 0, 0, 0, 2000, 1);
    pixman_image_unref(source);
    pixman_image_unref(destination);
    state.SetItemsProcessed(state.iterations() * 2000);
}
BENCHMARK_CAPTURE(PixmanSampler, bilinear, PIXMAN_FILTER_BILINEAR);
BENCHMARK_CAPTURE(PixmanSampler, cubic, PIXMAN_FILTER_SEPARABLE_CONVOLUTION);
} // namespace

BENCHMARK_MAIN();
