// Redraws of a document of painted layers in a window of 1920 x 1080: the whole view, as after every zoom or scroll,
// and a dab of a stroke. Beside them the same views by a well-known library for two-dimensional pictures.
#include <benchmark/benchmark.h>
#include <pixman.h>

#include "Platform/Drawing/QuickDraw.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/PictureCreation.h"
#include "Source/DocumentView/Display/CanvasDisplay.h"
#include "Source/Program/Preferences.h"
#include "Source/WetMedia/Impasto.h"

#include <cmath>
#include <numbers>

namespace {

constexpr int16_t kWindowHeight = 1080, kWindowWidth = 1920;

// Two equal values mean the same document, which is how document() decides whether it can use the
// last one again.
struct Contents {
    int16_t width = 4000, height = 3000;
    int layers = 10;
    bool thick_stroke = false;
    bool operator==(const Contents&) const = default;
};

struct View {
    int percent = 100;
    int degrees = 0;
    bool averaged = false;
};

uint32_t color_at(int x, int y) { return (x * 7 ^ y * 5) & 0xFFFFFF; }

// The canvas gets 0 in the top byte and the layers 100 and up, over the same pattern of colours
// that the peer's images use.
void paint(picture* p, uint32_t top_byte) {
    std::vector<uint32_t> row(p->width);
    for (int y = 0; y < p->height; ++y) {
        for (int x = 0; x < p->width; ++x)
            row[x] = top_byte << 24 | color_at(x, y);
        p->color_plane->pb_put(y, 0, p->width, row.data());
    }
}

// From corner to corner, with furrows.
void lay_thick_stroke(canvas* doc) {
    create_impasto(doc);
    doc->impasto_shown = true;
    std::array<uint32_t, 100> depths;
    for (uint32_t x = 0; x < depths.size(); ++x)
        depths[x] = 0x8400 + x % 7 * 60;
    // Each row starts further right in proportion: in a picture of 4000 by 3000, row 1500 starts
    // at column 2000.
    for (int y = 0; y < doc->height; ++y)
        doc->depth_plane->pb_put(y, y * doc->width / doc->height, depths.size(), depths.data());
}

canvas* make_document(const Contents& contents) {
    canvas* doc = make_picture(contents.height, contents.width, nullptr, 0xFFFFFF, false);
    paint(doc, 0);
    for (int i = 0; i < contents.layers; ++i) {
        layer* item = make_floating_picture(doc, &doc->bounds, 0xFF000000);
        // The offset cancels the origin, so that the layer lies exactly on the canvas.
        item->offset_h = static_cast<int16_t>(-item->origin_h);
        item->offset_v = static_cast<int16_t>(-item->origin_v);
        item->bounds = doc->bounds;
        item->opacity = 65535;
        item->mask_on = true;
        paint(item, 100 + i);
        // Goes in behind the last child, so the layers lie in the order in which they were made.
        insqueue(doc->children.prev, item);
    }
    if (contents.thick_stroke) lay_thick_stroke(doc);
    return doc;
}

// One at a time, since some fill the memory for tiles.
canvas* document(const Contents& contents) {
    // Kept from one benchmark to the next, so that making it isn't repeated for each view. The
    // pointer answered holds only until other contents are asked for.
    static canvas* doc = nullptr;
    static Contents made;
    if (doc && made == contents) return doc;
    if (doc) dispose_picture(doc);
    made = contents;
    return doc = make_document(contents);
}

Fixed fixed(double value) { return static_cast<Fixed>(std::lround(value * kFixedOne)); }
double radians(const View& view) { return view.degrees * std::numbers::pi / 180; }

// Without a changed rectangle the whole view is drawn. Setting up and the first drawing stay
// outside the measured loop.
void redraw(benchmark::State& state, View view, Contents contents = {}, const Rect* changed = nullptr) {
    canvas* doc = document(contents);
    prefs.flags = view.averaged ? prefs_record::kAreaAveraging : 0;
    CGrafPtr port = NewPort(kWindowWidth, kWindowHeight);
    const DisplayTarget target{.port = port, .image_area = {0, 0, kWindowHeight, kWindowWidth}};
    const Fixed c = fixed(std::cos(radians(view))), s = fixed(std::sin(radians(view)));
    // At 30 degrees the cosine becomes 56756 and the sine 32768, with 65536 for one.
    std::ranges::copy(std::array{c, s, -s, c}, doc->matrix);
    doc->zoom = view.percent * kFixedOne / 100;
    doc->window_centre[0] = kWindowWidth * (kFixedOne / 2);
    doc->window_centre[1] = kWindowHeight * (kFixedOne / 2);
    // Takes the centre, zoom and matrix set just above, so it has to come after them.
    doc->transforms.Init(doc->picture_centre, doc->window_centre, doc->zoom, doc->matrix);
    Region pending;                               // input could stop it, as in a window
    draw_picture(doc, target, changed, &pending); // above the budget, the first one writes out what was just painted
    for (auto _ : state)
        draw_picture(doc, target, changed, &pending);
    DisposePort(port);
}

// The rows lie without gaps, since each pixel has 32 bits, so one pointer can run through the
// whole image. Colours stay at 127 or below and the opacities used are at least 145, so no colour
// exceeds its opacity, as premultiplied pixels require.
pixman_image_t* peer_image(const Contents& contents, uint32_t opacity) {
    pixman_image_t* image = pixman_image_create_bits(PIXMAN_a8r8g8b8, contents.width, contents.height, nullptr, 0);
    uint32_t* pixel = pixman_image_get_data(image);
    for (int y = 0; y < contents.height; ++y)
        for (int x = 0; x < contents.width; ++x)
            *pixel++ = opacity << 24 | (color_at(x, y) & 0x7F7F7F); // premultiplied
    return image;
}

// pixman asks where in the picture a pixel of the window comes from, so the steps run backwards:
// from the window's centre to zero, turn, scale, then to the picture's centre. At 33 percent each
// step in the window passes about 3.03 pixels of the picture.
void look_through(pixman_image_t* image, const Contents& contents, const View& view) {
    const double step = 100.0 / view.percent;
    pixman_transform_t to_picture;
    pixman_transform_init_translate(&to_picture, fixed(kWindowWidth / -2), fixed(kWindowHeight / -2));
    pixman_transform_rotate(&to_picture, nullptr, fixed(std::cos(radians(view))), fixed(std::sin(radians(view))));
    pixman_transform_scale(&to_picture, nullptr, fixed(step), fixed(step));
    pixman_transform_translate(&to_picture, nullptr, fixed(contents.width / 2), fixed(contents.height / 2));
    pixman_image_set_transform(image, &to_picture);
    if (!view.averaged) return;
    int count = 0;
    pixman_fixed_t* box =
        pixman_filter_create_separable_convolution(&count, fixed(step), fixed(step), PIXMAN_KERNEL_IMPULSE,
                                                   PIXMAN_KERNEL_IMPULSE, PIXMAN_KERNEL_BOX, PIXMAN_KERNEL_BOX, 0, 0);
    pixman_image_set_filter(image, PIXMAN_FILTER_SEPARABLE_CONVOLUTION, box, count);
    // pixman keeps a copy of the filter's values, so the array can go at once.
    std::free(box);
}

void peer_redraw(benchmark::State& state, View view) {
    const Contents contents;
    std::vector<pixman_image_t*> images;
    // The first image is the opaque ground, the others have opacities from 154 down to 145. These
    // are close to 255 less the top bytes 100 to 109 of the document's layers.
    for (int i = 0; i <= contents.layers; ++i)
        look_through(images.emplace_back(peer_image(contents, i ? 155 - i : 255)), contents, view);
    pixman_image_t* window = pixman_image_create_bits(PIXMAN_x8r8g8b8, kWindowWidth, kWindowHeight, nullptr, 0);
    // The ground replaces what the window held, so nothing has to be cleared between rounds.
    for (auto _ : state)
        for (pixman_image_t* image : images)
            pixman_image_composite32(image == images[0] ? PIXMAN_OP_SRC : PIXMAN_OP_OVER, image, nullptr, window, 0, 0,
                                     0, 0, 0, 0, kWindowWidth, kWindowHeight);
    // Joins the list only after the loop, so that it is released with the others but never drawn
    // onto itself.
    images.push_back(window);
    std::ranges::for_each(images, pixman_image_unref);
}

// Top, left, bottom and right in the picture: 60 by 60 pixels near the middle of 4000 by 3000.
constexpr Rect kDab{1450, 1950, 1510, 2010};
constexpr struct {
    std::string_view name;
    View view;
} kViews[] = {{"100", {100}},
              {"200", {200}},
              {"33", {33}},
              {"33_averaged", {33, 0, true}},
              {"66_averaged", {66, 0, true}},
              {"turned", {100, 30}},
              {"turned_averaged", {100, 30, true}}};

template <typename... Arguments>
void add(const std::string& name, Arguments... arguments) {
    // The arguments are kept until the benchmark runs, so a pointer among them has to stay valid,
    // as the one to the constant kDab does. Default arguments are lost on this way, so main gives
    // them all.
    benchmark::RegisterBenchmark(name.c_str(), arguments...)->Unit(benchmark::kMillisecond);
}

} // namespace

int main(int argc, char** argv) {
    RIP_init();
    composite_init();
    picture_init();
    // This only registers. Documents are made when the benchmarks run, after the three calls
    // above, and those with equal contents stand together so that one document serves them.
    for (const auto& [title, view] : kViews) {
        const std::string name(title);
        add("view/" + name, redraw, view, Contents{}, nullptr);
        add("pixman/" + name, peer_redraw, view);
        add("dab/" + name, redraw, view, Contents{}, &kDab);
    }
    add("thick_stroke/100", redraw, View{100}, Contents{.thick_stroke = true}, nullptr);
    add("thick_stroke/33_averaged", redraw, View{33, 0, true}, Contents{.thick_stroke = true}, nullptr);
    add("above_budget/44_layers", redraw, View{33}, Contents{.layers = 44}, nullptr);
    add("above_budget/44_layers_averaged", redraw, View{33, 0, true}, Contents{.layers = 44}, nullptr);
    // At 6 percent the 16000 pixels become 960, so the whole picture is in the window.
    add("above_budget/16000_square", redraw, View{6}, Contents{16000, 16000, 3}, nullptr);
    add("above_budget/16000_square_averaged", redraw, View{6, 0, true}, Contents{16000, 16000, 3}, nullptr);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
