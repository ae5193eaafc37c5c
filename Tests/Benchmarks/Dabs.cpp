// Dabs per second of a soft round brush on a layer, on one core. The aims are 1,600,000 for radius 5, 200,000 for
// radius 20 and 9,800 for radius 100.
#include "Tests/BrushEngine/EngineHost.h"

#include <benchmark/benchmark.h>

static void SoftRoundDabs(benchmark::State& state) {
    EngineHost host(2000, 2000);
    host.brush.radius = static_cast<float>(state.range(0));
    host.brush.opacity = 0.3f;
    host.paint_on(host.layer);
    host.set_color(0x00285A9C);
    host.build();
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
BENCHMARK(SoftRoundDabs)->Arg(5)->Arg(20)->Arg(100);
BENCHMARK_MAIN();
