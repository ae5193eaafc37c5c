// Redraws of a document of ten painted layers: the whole view, as after every zoom or scroll, and a dab of a stroke.
#include <benchmark/benchmark.h>

#include "Platform/Drawing/QuickDraw.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Display/CanvasDisplay.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Shell/Preferences.h"

namespace {

constexpr int16_t kHeight = 3000, kWidth = 4000;

void paint(picture* p, uint32_t top_byte) {
    std::vector<uint32_t> row(p->width);
    for (int y = 0; y < p->height; ++y) {
        for (int x = 0; x < p->width; ++x)
            row[x] = top_byte << 24 | ((x * 7 ^ y * 5) & 0xFFFFFF);
        p->color_plane->pb_put(y, 0, p->width, row.data());
    }
}

canvas* layered_document() {
    RIP_init();
    composite_init();
    picture_init();
    prefs.flags |= prefs_record::kAreaAveraging;
    canvas* doc = make_picture(kHeight, kWidth, nullptr, 0xFFFFFF, false);
    paint(doc, 0);
    for (int i = 0; i < 10; ++i) {
        layer* item = make_floating_picture(doc, &doc->bounds, 0xFF000000);
        item->offset_h = static_cast<int16_t>(-item->origin_h);
        item->offset_v = static_cast<int16_t>(-item->origin_v);
        item->bounds = doc->bounds;
        item->opacity = 65535;
        item->mask_on = true;
        paint(item, 100 + i);
        insqueue(doc->children.prev, item);
    }
    return doc;
}

void redraw(benchmark::State& state, const Rect* changed) {
    static canvas* doc = layered_document();
    constexpr int16_t kWindowHeight = 1080, kWindowWidth = 1920;
    CGrafPtr port = NewPort(kWindowWidth, kWindowHeight);
    const DisplayTarget target{.port = port, .image_area = {0, 0, kWindowHeight, kWindowWidth}};
    doc->zoom = static_cast<Fixed>(state.range(0) * kFixedOne / 100);
    doc->window_centre[0] = kWindowWidth * (kFixedOne / 2);
    doc->window_centre[1] = kWindowHeight * (kFixedOne / 2);
    doc->transforms.Init(doc->picture_centre, doc->window_centre, doc->zoom, doc->matrix);
    Region pending; // input could stop it, as in a window
    for (auto _ : state)
        draw_picture(doc, target, changed, &pending);
    DisposePort(port);
}

} // namespace

constexpr Rect kDab{1450, 1950, 1510, 2010};

BENCHMARK_CAPTURE(redraw, view, nullptr)
    ->ArgName("percent")
    ->Arg(100)
    ->Arg(33)
    ->Arg(200)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(redraw, dab, &kDab)->ArgName("percent")->Arg(100)->Arg(33)->Arg(200)->Unit(benchmark::kMillisecond);
BENCHMARK_MAIN();
