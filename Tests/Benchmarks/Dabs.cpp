// Dabs per second of a soft round brush on a layer, on one core. Beside them the same dabs by a well-known brush
// library.
#include "RIPLib/Source/BrushEngine/EngineHost.h"

#include <benchmark/benchmark.h>
#include <mypaint-fixed-tiled-surface.h>

#include <cmath>

namespace {

constexpr int kSide = 2000;

struct Painter : EngineHost {
    explicit Painter(int64_t radius) : EngineHost(kSide, kSide) {
        brush.radius = static_cast<float>(radius);
        brush.opacity = 0.3f;
        paint_on(layer);
        set_color(0x00285A9C);
        build();
    }
};

// Each lands far from the one before, where the picture is in no near cache.
void ScatteredDabs(benchmark::State& state) {
    Painter host(state.range(0));
    StructuredCloneParams hose;
    Fixed direction = 0;
    StrokeParams params{.direc = &direction};
    int32_t step = 0;
    for (auto _ : state) {
        step = (step + 7919) % 1600;
        BrushSavePnt point = EngineHost::point(200 + step, 200 + (step * 31) % 1600);
        BrushTrackingState ts{.point = &point};
        output_point(&ts, params, hose);
        host.updates.clear();
    }
    state.SetItemsProcessed(static_cast<int64_t>(state.iterations()));
}
BENCHMARK(ScatteredDabs)->Arg(5)->Arg(20)->Arg(100);

void PeerDabs(benchmark::State& state) {
    MyPaintSurface* surface = mypaint_fixed_tiled_surface_interface(mypaint_fixed_tiled_surface_new(kSide, kSide));
    constexpr int kBatch = 32; // it queues dabs, and draws them tile by tile
    int32_t step = 0;
    while (state.KeepRunningBatch(kBatch)) {
        mypaint_surface_begin_atomic(surface);
        for (int i = 0; i < kBatch; ++i) {
            step = (step + 7919) % 1600;
            const auto x = static_cast<float>(200 + step), y = static_cast<float>(200 + (step * 31) % 1600);
            mypaint_surface_draw_dab(surface, x, y, static_cast<float>(state.range(0)), 0.16f, 0.35f, 0.61f, 0.3f, 0.5f,
                                     1, 1, 0, 0, 0);
        }
        MyPaintRectangle changed;
        mypaint_surface_end_atomic(surface, &changed);
    }
    mypaint_surface_unref(surface);
    state.SetItemsProcessed(static_cast<int64_t>(state.iterations()));
}
BENCHMARK(PeerDabs)->Arg(5)->Arg(20)->Arg(100);

// From the pen's samples to the tiles: rings drawn by hand at 1,000 pixels and 200 samples a second.
void StrokesOfDabs(benchmark::State& state) {
    Painter host(state.range(0));
    constexpr int kSamples = 200;
    int64_t dabs = 0, samples = 0;
    int ring = 0;
    for (auto _ : state) {
        std::vector<BrushSavePnt> points;
        const double r = 100 + 37 * (ring++ % 20);
        for (int i = 0; i < kSamples; ++i)
            points.push_back(
                EngineHost::point(kSide / 2 + r * std::cos(5 * i / r), kSide / 2 + r * std::sin(5 * i / r)));
        host.stroke(std::move(points));
        samples += kSamples;
        dabs += static_cast<int64_t>(host.updates.size());
        host.updates.clear();
    }
    state.SetItemsProcessed(dabs);
    state.counters["samples_per_second"] =
        benchmark::Counter(static_cast<double>(samples), benchmark::Counter::kIsRate);
}
BENCHMARK(StrokesOfDabs)->Arg(5)->Arg(20)->Arg(100);

// What a change of the brush's size costs before it can paint: pens of all sizes that the pressure may ask for.
void BuildPens(benchmark::State& state) {
    EngineHost host(240, 240);
    host.brush.radius = static_cast<float>(state.range(0));
    host.brush.min_radius_fraction = 0.1f;
    for (auto _ : state)
        host.build();
}
BENCHMARK(BuildPens)->Arg(5)->Arg(20)->Arg(100)->Arg(500)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
