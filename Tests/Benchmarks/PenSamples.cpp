// How many pen samples a second the program turns into dabs in the tiles of a layer, with everything that a stroke does
// on the way but showing it: recording, spacing, undo, bounds. A pen sends 200.
#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/PenType.h"
#include "RIPLib/Source/BrushEngine/PlainBrush.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Program/StartFacts.h"
#include "Source/strokes/BrushStartUp.h"
#include "Source/strokes/StrokeDriver.h"
#include "Tests/Platform/Resources.h"

#include <benchmark/benchmark.h>

#include <cmath>

namespace {

// Feeds made-up pen strokes straight to the stroke functions and reports how many samples a second
// they take. start_painting sets up the libraries, the brush engine and a white picture with one
// clear layer, which becomes the target of the paint. pen_samples then sets a plain brush of the
// wanted radius and draws rings of 200 samples, each a full stroke from first point to end.
constexpr int16_t kSide = 2000;

void start_painting() {
    RIP_init();
    composite_init();
    picture_init();
    const TestResources resources;
    const uint8_t one_speckle[14] = {0, 1};
    resources.Add('PST2', 1, one_speckle);
    application_rsrcid = CurResFile();
    InitBrushEngine();
    brush_init();

    canvas* doc = make_picture(kSide, kSide, nullptr, 0xFFFFFF, false);
    layer* item = make_floating_picture(doc, &doc->bounds, 0xFF000000);
    // Cancels the layer's origin, so that the layer lies exactly over the picture.
    item->offset_h = static_cast<int16_t>(-item->origin_h);
    item->offset_v = static_cast<int16_t>(-item->origin_v);
    insqueue(doc->children.prev, item);
    canvas::main_buffer = doc;
    set_floating_picture(doc, item);
}

// Rings drawn by hand at 1,000 pixels a second.
void pen_samples(benchmark::State& state) {
    // The library calls this function several times, for each radius and while it looks for a pass
    // count; the static makes the setup happen once in the process.
    [[maybe_unused]] static const bool started = (start_painting(), true);
    // Starts from the same plain brush for each radius. The fields changed below have to be in
    // place before build_brush.
    static_cast<BrushDefinitionRecord&>(bdef) = plain_brush();
    bdef.radius = static_cast<float>(state.range(0));
    bdef.opacity = 0.3f;
    build_brush(nullptr, false);
    set_pen_type();
    set_standard_store_level_procs();
    pBSR->color = 0x285A9C;

    int64_t samples = 0;
    int ring = 0;
    for (auto _ : state) {
        // Radii run from 100 to 803 and then repeat. With the largest brush the paint reaches 903
        // from the centre, inside the 1000 that the picture has on each side.
        const double r = 100 + 37 * (ring++ % 20);
        for (int i = 0; i < 200; ++i) {
            // An angle of 5 * i / r moves 5 pixels along the ring for each sample, whatever its
            // radius; 200 of them make the 1,000 pixels of one second.
            BrushSavePnt p{.x = to_fixed(kSide / 2 + r * std::cos(5 * i / r)),
                           .y = to_fixed(kSide / 2 + r * std::sin(5 * i / r)),
                           .pressure = kFixedOne};
            i == 0 ? draw_first_point(&p) : draw_next_point(&p);
        }
        draw_end();
        samples += 200;
    }
    state.SetItemsProcessed(samples);
}
BENCHMARK(pen_samples)->Arg(5)->Arg(20)->Arg(100);

} // namespace

BENCHMARK_MAIN();
