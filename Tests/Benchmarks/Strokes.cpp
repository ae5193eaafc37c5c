// Shipped brushes in the whole program, on a layer of a picture of 4000 x 3000 that is zoomed to fit: what a sample of
// the pen costs with its display, what lifting the pen costs, and what taking a large brush does.
#include "RIPLib/Source/PicDB/TileManager.h"
#include "Source/BrushLibrary/BrushBuild.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/Colour/ColourState.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/StartUp.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourLayer.h"
#include "Source/brushcontrols/SizeOpacityGrain.h"
#include "Source/strokes/StrokeDriver.h"
#include "Tests/Benchmarks/Measuring.h"

#include <benchmark/benchmark.h>

#include <cmath>

namespace {

constexpr int kWidth = 4000, kHeight = 3000;
constexpr int kSamples = 200; // of a second
// At 200 samples a second this shows the paint about 33 times a second.
constexpr int kSamplesBetweenUpdates = 6;

// Both pointers refer to string literals, so a Variant can be copied into a registered benchmark
// and used long after add_cases has returned.
struct Variant {
    const char *category, *name;
};

// Closes what the case before left open, so that each case starts on a fresh picture. Liquid ink
// and flowing watercolour get a layer of their own kind, the other categories a plain one.
void start_picture(const Variant& variant) {
    close_all_documents(false);
    new_file(kWidth, kHeight, 300, 1, 1, 1, 0xFFFFFF, 0, nullptr);
    // The string_view makes this compare the characters; two bare pointers would compare
    // addresses.
    if (variant.category == std::string_view("Liquid Ink"))
        do_new_liquid_ink_layer(false, false);
    else if (variant.category == std::string_view("Flowing Watercolour"))
        do_new_water_color_layer(false, false);
    else
        do_new_floater(false, false, 0xFF000000);
    // Multiplied before dividing, since 3 / 10 is 0 in whole numbers. At 0.3 the picture measures
    // 1200 x 900 on the screen.
    zoom_window(kFixedOne * 3 / 10, UmbrEditArea::GetCurrent(), nullptr);
    set_fg_bg_colors(0xE0B020, 0xFFFFFF);
}

void take(benchmark::State& state, const Variant& variant) {
    if (!select_category(variant.category, false) || !select_variant(variant.category, variant.name, false))
        state.SkipWithError("no such brush");
    // The radius comes from the case's argument and is set after the variant is selected, so that
    // it is the last value given.
    set_max_radius(static_cast<Fixed>(state.range(0) * kFixedOne), false);
    standard_build_test();
}

// From corner to corner in a second; the pen stays down.
void draw_diagonal() {
    for (int i = 0; i < kSamples; ++i) {
        // Runs from 5 / 210 to 204 / 210, which keeps the centre of the stroke off the corners.
        const double along = (i + 5.0) / (kSamples + 10);
        BrushSavePnt point{.x = static_cast<Fixed>(along * kWidth * kFixedOne),
                           .y = static_cast<Fixed>(along * kHeight * kFixedOne),
                           .time = i * 60 / kSamples,
                           .pressure = static_cast<Fixed>((0.6 + 0.4 * std::sin(3 * along)) * kFixedOne)};
        // The first point opens the stroke. The caller has to close it with draw_end.
        i == 0 ? draw_first_point(&point) : draw_next_point(&point);
        if (i % kSamplesBetweenUpdates == 0) show_waiting_paint();
    }
}

void sample(benchmark::State& state, Variant variant) {
    start_picture(variant);
    take(state, variant);
    // A batch counts 200 iterations, so the reported time is that of one pen sample, with its
    // share of the display and of lifting the pen.
    while (state.KeepRunningBatch(kSamples)) {
        draw_diagonal();
        draw_end();
    }
}

// The difference between two calls shows how much picture memory the work between them has kept.
int tiles_in_use() { return ITileManager::instance()->get_n_tiles() - ITileManager::instance()->free_tiles(); }

void lift(benchmark::State& state, Variant variant) {
    start_picture(variant);
    take(state, variant);
    draw_diagonal(); // after it, what a stroke adds is its undo step
    draw_end();
    for (auto _ : state) {
        state.PauseTiming();
        // Counted before the stroke, while the clock stands still. The stroke is drawn untimed as
        // well, and draw_end alone is measured.
        const int before = tiles_in_use();
        draw_diagonal();
        state.ResumeTiming();
        draw_end();
        // The factor 1e-6 comes before the size of a tile, so the product is a floating-point
        // number and cannot overflow.
        state.counters["undo_megabytes"] = (tiles_in_use() - before) * 1e-6 * kTileBytes;
    }
}

void choose(benchmark::State& state, Variant variant) {
    start_picture(variant);
    for (auto _ : state)
        take(state, variant);
}

// Returns the registered benchmark so that the caller can add radii and iterations. Names come out
// like sample/Camel Hair/radius:100.
auto* add(std::string title, void (*measure)(benchmark::State&, Variant), const Variant& variant) {
    title += variant.name;
    return benchmark::RegisterBenchmark(title.c_str(), measure, variant)
        ->ArgName("radius")
        ->Unit(benchmark::kMillisecond);
}

void add_cases() {
    for (const Variant variant : {Variant{"Brushes", "Camel Hair"},
                                  {"Brushes", "Flat Bristles"},
                                  {"Brushes", "Bristle Brush"},
                                  {"Oils", "Oily Bristles"},
                                  {"Oils", "Round Oil"},
                                  {"Blenders", "Smearing Bristles"},
                                  {"Thick Paint", "Thick Bristles"},
                                  {"Liquid Ink", "Flat Ink"},
                                  {"Flowing Watercolour", "Flat Wash"},
                                  {"Watercolour", "Watercolour Wash"},
                                  {"Pattern Pens", "Pattern Chalk"}})
        add("sample/", sample, variant)->Arg(100)->Arg(300);
    // One iteration, so the counter for undo memory belongs to a single stroke.
    for (const Variant variant : {Variant{"Watercolour", "Watercolour Wash"}, {"Watercolour", "Glaze"}})
        add("lift/", lift, variant)->Arg(36)->Arg(100)->Iterations(1);
    for (const Variant variant :
         {Variant{"Brushes", "Bristle Brush"}, {"Brushes", "Dry Brush"}, {"Sponges and Stamps", "Sea Sponge"}})
        add("choose/", choose, variant)->Arg(300);
}

} // namespace

int main(int argc, char** argv) {
    // The cases must be registered before the benchmarks are run.
    add_cases();
    benchmark::Initialize(&argc, argv);
    return RunUmbrane(std::make_unique<Measuring>());
}
