// Effects on a picture of 6000 by 4000 pixels, with what is saved for undo.
#include <benchmark/benchmark.h>

#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/ToneEffects/EffectFrame.h"
#include "Source/ToneEffects/Lights.h"
#include "Source/ToneEffects/TransferTables.h"
#include "Source/autopainting/ColourMatch.h"
#include "Source/autopainting/SmartBlur.h"

namespace {

EffectPass whole_picture() {
    static canvas* const doc = [] {
        RIP_init();
        composite_init();
        picture_init();
        return canvas::main_buffer = make_picture(4000, 6000, nullptr, 0xFFFFFF, false);
    }();
    const EffectPass pass{doc, doc, doc->whole()};
    uint32_t noise = 1;
    change_rows(pass, {}, [&](int row, std::span<uint32_t> pixels) {
        for (uint32_t x = 0; x < pixels.size(); ++x)
            pixels[x] = with_colour(pixels[x], (x / 25 << 16 | row / 17 << 8 | 100) +
                                                   ((noise = noise * 1664525 + 1013904223) >> 8 & 0x070707));
    });
    return pass;
}

void effect(benchmark::State& state, const EffectWorker& work) {
    const EffectPass pass = whole_picture();
    for (auto _ : state)
        if (!apply_effect({token_equalize, work}, pass)) state.SkipWithError("it did not finish");
}

void table(benchmark::State& state) {
    const EffectPass pass = whole_picture();
    for (auto _ : state) {
        build_correction_tables(5000, 5000);
        if (!apply_correction(token_correction, pass, 0)) state.SkipWithError("it did not finish");
    }
}

bool light(const EffectPass& pass) {
    lighting lights;
    create_light(lights, {.x = 0.5, .y = 0.5, .vx = 0.5, .vz = 1});
    LitRectangle lit(lights, pass.area);
    return change_rows(pass, {}, [&](int row, std::span<uint32_t> pixels) { lit.Shade(row, pixels); });
}
bool match(const EffectPass& pass) { return DoColorMatch(pass, 5); }
bool blur(const EffectPass& pass) { return SmartBlur(pass, false, 0.25); }

} // namespace

BENCHMARK(table)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(effect, lighting, light)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(effect, colour_match, match)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(effect, smart_blur, blur)->Unit(benchmark::kMillisecond);
BENCHMARK_MAIN();
