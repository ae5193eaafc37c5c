// Filling and copying a 3840 x 2160 port, beside the same work in pixman; text and smooth shapes as panels draw them.
#include "Platform/Drawing/CoreGraphics.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Text/Fonts.h"

#include <benchmark/benchmark.h>
#include <pixman.h>

namespace {

// Times drawing calls on a port of 3840 x 2160 pixels, with pixman doing the plain fill and the
// plain copy for comparison. Each benchmark makes its own Screen before the timed loop, which
// creates the port, makes it current and lays a source picture of equal size beside it. Calls that
// name no port, such as PaintRect, draw in that current one, so a Screen has to exist before them.
constexpr int kWidth = 3840, kHeight = 2160;

struct Screen {
    CGrafPtr port = NewPort(kWidth, kHeight);
    std::vector<uint32_t> source = std::vector<uint32_t>(size_t{kWidth} * kHeight, 0x123456);
    PixMap map;
    Screen() {
        SetPort(port);
        map.bounds = port->portRect;
        map.rowBytes = kWidth * 4;
        // The map only points into the vector, so source must not be resized while the map is in
        // use.
        map.baseAddr = reinterpret_cast<Ptr>(source.data());
    }
    ~Screen() { DisposePort(port); }
    pixman_image_t* image(std::vector<uint32_t>& pixels) {
        // pixman borrows these pixels and does not free them: the vector must outlive the image,
        // and the caller drops the image with pixman_image_unref. The stride here is in bytes,
        // 15360 a row, whereas pixman_fill counts it in 32-bit words, 3840.
        return pixman_image_create_bits(PIXMAN_x8r8g8b8, kWidth, kHeight, pixels.data(), kWidth * 4);
    }
};

void Fill(benchmark::State& state) {
    Screen screen;
    for (auto _ : state)
        PaintRect(&screen.port->portRect);
}

void FillPixman(benchmark::State& state) {
    Screen screen;
    for (auto _ : state)
        pixman_fill(screen.source.data(), kWidth, 32, 0, 0, kWidth, kHeight, 7);
}

void Invert(benchmark::State& state) {
    Screen screen;
    for (auto _ : state)
        InvertRect(&screen.port->portRect);
}

void Pattern50(benchmark::State& state) {
    Screen screen;
    Pattern gray;
    // Pen pattern and mode are kept by the current port, so they are set once after Screen has
    // chosen it.
    PenPat(GetQDGlobalsGray(&gray));
    PenMode(patXor);
    for (auto _ : state)
        PaintRect(&screen.port->portRect);
}

void Copy(benchmark::State& state) {
    Screen screen;
    Region clip(screen.port->portRect);
    if (state.range(0)) // a window's worth of holes
        for (int i = 0; i < 20; ++i) {
            Rect hole;
            // Holes are 300 x 200 but only 170 x 90 apart, so neighbours overlap and the clip gets
            // a stepped outline. The last one ends at 3530 across and 1910 down, still inside the
            // port.
            SetRect(&hole, i * 170, i * 90, i * 170 + 300, i * 90 + 200);
            clip = clip - Region(hole);
        }
    SetClip(&clip);
    for (auto _ : state)
        CopyBits(&screen.map, GetPortBitMapForCopyBits(screen.port), &screen.map.bounds, &screen.map.bounds, srcCopy,
                 nullptr);
}

void CopyPixman(benchmark::State& state) {
    Screen screen;
    pixman_image_t *from = screen.image(screen.source), *to = screen.image(screen.port->pixels);
    for (auto _ : state)
        pixman_image_composite32(PIXMAN_OP_SRC, from, nullptr, to, 0, 0, 0, 0, 0, 0, kWidth, kHeight);
    // Releases the wrappers only; the pixels still belong to screen.
    pixman_image_unref(from);
    pixman_image_unref(to);
}

void Scroll(benchmark::State& state) {
    Screen screen;
    for (auto _ : state)
        ScrollRect(&screen.port->portRect, 3, 16, nullptr);
}

void Label(benchmark::State& state) {
    Screen screen;
    for (auto _ : state)
        DrawTextAt({0, 11, 0}, "Brush size 12.5 px", 100, 100);
}

void RoundButton(benchmark::State& state) {
    Screen screen;
    for (auto _ : state) {
        // Opening and closing the context is part of what is timed, as each pass makes a new one.
        CGContextRef context = nullptr;
        QDBeginCGContext(screen.port, &context);
        CGContextAddRoundRect(context, CGRectMake(100, 100, 120, 24), 4);
        CGContextFillPath(context);
        QDEndCGContext(screen.port, &context);
    }
}

BENCHMARK(Fill);
BENCHMARK(FillPixman);
BENCHMARK(Invert);
BENCHMARK(Pattern50);
BENCHMARK(Copy)->Arg(0)->Arg(1);
BENCHMARK(CopyPixman);
BENCHMARK(Scroll);
BENCHMARK(Label);
BENCHMARK(RoundButton);

} // namespace

BENCHMARK_MAIN();
