// Turning and resizing a whole document of 24 million pixels, beside a library that maps the same pixels.
#include <benchmark/benchmark.h>
#include <pixman.h>

#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/CanvasOps/Rotate.h"
#include "Source/CanvasOps/Scale.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoPool.h"

#include <cmath>
#include <numbers>
#include <vector>

namespace {

constexpr int16_t kHeight = 4000, kWidth = 6000;

// A linear congruential generator that wraps at 32 bits, so the picture is the same in every run.
// The low bits of such a generator repeat quickly, so the upper 24 become the colour: the first
// state is 1015568748, and the first pixel 0xFF3C8859.
std::vector<uint32_t> noise() {
    std::vector<uint32_t> pixels(kHeight * kWidth);
    for (uint32_t value = 1; uint32_t & pixel : pixels)
        pixel = 0xFF000000 | (value = value * 1664525 + 1013904223) >> 8;
    return pixels;
}

// Every case calls this, but the document is made once and shared; a case must therefore leave it
// as it was found.
void open_document() {
    if (canvas::main_buffer) return;
    RIP_init();
    composite_init();
    picture_init();
    redo_max_undo_vector(2);
    canvas::main_buffer = make_picture(kHeight, kWidth, nullptr, 0xFFFFFF, false);
    canvas::main_buffer->color_plane->pb_put_rect(&canvas::main_buffer->bounds, noise().data());
}

void reshape(benchmark::State& state, double degrees, double scale) {
    open_document();
    for (auto _ : state) {
        // Zero degrees stands for a case that resizes. The cast gives both branches the type void,
        // which the conditional operator demands.
        degrees ? do_rotate_document(degrees) : void(resize_the_image(scale));
        state.PauseTiming();
        // Every case below changes the width: 90 degrees gives 4000, half size 3000. An unchanged
        // width thus means that the operation did nothing.
        if (canvas::main_buffer->width == kWidth) state.SkipWithError("nothing has changed");
        // Brings back the 6000 x 4000 document for the next iteration, outside the measured time.
        undo(true);
        state.ResumeTiming();
    }
}

// With bilinear samples, into the rectangle around the result.
void pixman(benchmark::State& state, double degrees, double scale) {
    const double sine = std::sin(degrees * std::numbers::pi / 180), cosine = std::cos(degrees * std::numbers::pi / 180);
    std::vector<uint32_t> pixels = noise();
    pixman_image_t* from = pixman_image_create_bits(PIXMAN_a8r8g8b8, kWidth, kHeight, pixels.data(), 4 * kWidth);
    // Maps a pixel of the result back to the source. The last column moves the turned page into
    // the positive quadrant: at 90 degrees x = 6000 - Y and y = X, so result pixel (0, 0) comes
    // from the top right corner.
    const pixman_f_transform back{{{cosine / scale, -sine / scale, kWidth * sine * sine},
                                   {sine / scale, cosine / scale, -kWidth * sine * cosine},
                                   {0, 0, 1}}};
    pixman_transform_t fixed;
    pixman_transform_from_pixman_f_transform(&fixed, &back);
    pixman_image_set_transform(from, &fixed);
    pixman_image_set_filter(from, PIXMAN_FILTER_BILINEAR, nullptr, 0);
    // The rectangle around the turned page, for angles from 0 to 90 degrees, where sine and cosine
    // are not negative. At 15 degrees it is 5795 + 1035, or 6830 wide after rounding down, and
    // 5416 high.
    const auto width = static_cast<int>(scale * (kWidth * cosine + kHeight * sine));
    const auto height = static_cast<int>(scale * (kWidth * sine + kHeight * cosine));
    for (auto _ : state) {
        // Given no memory, pixman allocates the pixels itself and frees them with the last
        // reference, so that work is part of the measured time.
        pixman_image_t* to = pixman_image_create_bits(PIXMAN_a8r8g8b8, width, height, nullptr, 0);
        pixman_image_composite32(PIXMAN_OP_SRC, from, nullptr, to, 0, 0, 0, 0, 0, 0, width, height);
        pixman_image_unref(to);
    }
    pixman_image_unref(from);
}

// Registers a case for both functions under one name. The last line has no semicolon because the
// use of the macro supplies it.
#define BOTH(name, degrees, scale)                                                                                     \
    BENCHMARK_CAPTURE(reshape, name, degrees, scale)->Unit(benchmark::kMillisecond);                                   \
    BENCHMARK_CAPTURE(pixman, name, degrees, scale)->Unit(benchmark::kMillisecond)
BOTH(quarter_turn, 90, 1);
BOTH(turn_by_15, 15, 1);
BOTH(half_size, 0, 0.5);
BOTH(one_and_a_half, 0, 1.5);

} // namespace

BENCHMARK_MAIN();
