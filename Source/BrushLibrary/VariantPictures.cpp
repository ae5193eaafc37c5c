/*
 * Paints small pictures of the brush in hand and writes them as PNG files for a user's variant.
 * save_variant_pictures prepares `bdef`, then makes a small square picture, from the captured dab
 * or a short stroke, and a longer stroke. Both are made kScale times as large, and picture_on_card
 * averages them down and rounds the corners. The global brush is changed on the way, so the
 * painting stays within the life of the BLStBrushState declared first.
 */
#include "Source/BrushLibrary/VariantPictures.h"

#include "Platform/Look/Surface.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/CanvasOps/Engines/Resample.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/Core/ScopedValue.h"
#include "Source/VuvudAzo/BLView/BLPreviews.h"

namespace {

constexpr int kScale = 2;
constexpr uint32_t kDark = 0x303848;

std::vector<uint32_t> row_of(const PicView& painted, int row) {
    const uint32_t* pixels = painted.row(row);
    return {pixels, pixels + painted.width};
}

// The least channel, so strong colours count as paint just as dark ones do: 0xFF0000 gives 0,
// 0x303848 gives 48, and only pure white gives 255.
uint64_t whiteness(uint32_t pixel) { return std::min({pixel & 255, pixel >> 8 & 255, pixel >> 16 & 255}); }

// How light the paint is on white, up to 255 for none.
uint64_t lightness(const PicView& painted) {
    // Pure white pixels are left out, and any other has a least channel of 254 or less. The
    // average is therefore below 255 as soon as one pixel is painted, which is how save_stroke
    // tells paint from none.
    uint64_t sum = 0, count = 0;
    for (int row = 0; row < painted.height; ++row)
        for (const uint32_t pixel : row_of(painted, row))
            if ((pixel & 0xFFFFFF) != 0xFFFFFF) {
                sum += whiteness(pixel);
                ++count;
            }
    return count ? sum / count : 255;
}

// Paint on white becomes paint of another colour on a dark ground, as dense as it can be.
void show_on_dark(const PicView& painted, uint32_t ground, uint32_t colour) {
    const auto density = [](uint32_t pixel) { return static_cast<float>(255 - whiteness(pixel)); };
    // This divides below, so at least one pixel must not be white; save_stroke comes here only
    // after finding paint. With a densest pixel of 200, one of 50 gets a fraction of 0.25.
    const float densest = density(std::ranges::max(painted.all(), {}, density));
    for (uint32_t& pixel : painted.all())
        pixel = mix_colors_float(ground, colour, density(pixel) / densest);
}

// Brushes of one kind are shown in one colour: that of the picture which the current one has, or had when it shipped.
uint32_t colour_of_kind() {
    const BrushKeys brush = CurrentBrushSelection::keys();
    // The shipped picture is asked first; the user's own, which save_stroke writes, counts only
    // where that one can't be read.
    for (const ContentDomain domain : {ContentDomain::Resources, ContentDomain::User})
        if (const auto shown = ReadImageFile(compute_variant_path(brush, VariantFile::StrokePreview, domain)))
            return strong_on_white(std::ranges::min(shown->pixels, {}, whiteness));
    return kDark;
}

// A brush that only moves or lifts what is there needs something below it. A pale colour that the brush keeps tells it
// from others: it lies on a dark card.
void save_stroke(const std::string& path, int16_t width, int16_t height) {
    constexpr PreviewGround white{.light = 0xFFFFFF, .dark = 0xFFFFFF}, coloured{0xD8A24A, 0x4A7A5C, 16};
    const auto paint = [&](uint32_t colour, const PreviewGround& ground) {
        const ScopedValue chosen(fore_rgb_color, colour), varied(fore_hsv_color, rgb2hsv(colour)),
            of_brush(pBSR->color, colour);
        BLBrushController::instance().setCurrentBrush(bdef, false, 0); // some take their colour here
        return paint_stroke_preview(width * kScale, height * kScale, 2, ground);
    };
    constexpr uint64_t kPaleColour = 0xA8;
    const bool keeps_colour = bdef.pen_control_flags & PenControlFlag::SaveColors;
    const uint32_t colour = keeps_colour ? bdef.foreground_color : colour_of_kind();
    const bool is_pale = whiteness(colour) >= kPaleColour;
    // A pale colour would hardly show on white, so its stroke is painted dark here and recoloured
    // by show_on_dark afterwards.
    OwnedHandle painted = paint(is_pale ? kDark : colour, white);
    const bool has_paint = painted && lightness(PicView(painted.get())) < 255;
    if (painted && !has_paint) {
        // No wet paint lies below it: a brush that lifts that is shown rubbing out.
        if (bdef.pen_type == PenMethod::DigitalWetRemoveDensity) bdef.pen_type = PenMethod::Eraser;
        painted = paint(colour, coloured);
    }
    if (!painted || path.empty()) return;
    const PicView view(painted.get());
    if (has_paint && is_pale) show_on_dark(view, kDark, colour);
    WritePNG(path, picture_on_card(width, height, kScale, [&](int row) { return row_of(view, row); }));
}

// A stamp is known by its shape; the strokes of all look much the same.
void save_captured_dab(const std::string& path, int side) {
    if (path.empty()) return;
    // The dab is centred in a white square to keep its proportions: 20 rows by 30 columns give an
    // edge of 30, with top 5 and left 0.
    const int edge = std::max(penpic_nrows, penpic_ncols);
    const int top = (edge - penpic_nrows) / 2, left = (edge - penpic_ncols) / 2;
    std::vector<std::vector<uint32_t>> rows;
    resize_pixels(
        edge, edge, side * kScale, side * kScale,
        [&](int row, uint32_t* out) {
            std::fill_n(out, edge, 0xFFFFFF);
            if (row < top || row >= top + penpic_nrows) return;
            const std::span<uint8_t> dab = HandleBytes(penpic_body).subspan(size_t(row - top) * penpic_ncols);
            for (int column = 0; column < penpic_ncols; ++column)
                out[left + column] = 0x010101u * (255u - dab[size_t(column)]);
        },
        [&](int, const uint32_t* in) { rows.emplace_back(in, in + side * kScale); });
    WritePNG(path, picture_on_card(side, side, kScale, [&](int row) { return rows[size_t(row)]; }));
}

} // namespace

uint32_t strong_on_white(uint32_t colour) {
    constexpr uint32_t kLightness = 88;
    const uint32_t hsv = rgb2hsv(colour);
    // Saturation grows by a quarter up to the limit: 160 becomes 200, 230 becomes 255, and a grey
    // with 0 stays grey.
    return hsv2rgb((hsv & 0xFF000000) | std::min(255u, (hsv >> 16 & 255) * 5 / 4) << 16 | kLightness << 8);
}

ImagePixels picture_on_card(int width, int height, int scale,
                            const std::function<std::vector<uint32_t>(int row)>& painted) {
    ImagePixels image{width, height, {}, 72, true};
    const Look::RoundedBox card({0, 0, static_cast<int16_t>(height), static_cast<int16_t>(width)}, 3);
    for (int v = 0; v < height; ++v) {
        std::vector<std::array<uint32_t, 3>> sums(static_cast<size_t>(width));
        for (int part = 0; part < scale; ++part) {
            // With a scale of 2, card row 5 gathers painted rows 10 and 11. A row may hold at most
            // width * scale pixels, or the index into `sums` would run past its end.
            const std::vector<uint32_t> row = painted(v * scale + part);
            for (size_t h = 0; h < row.size(); ++h)
                for (int i = 0; i < 3; ++i)
                    sums[h / scale][i] += row[h] >> (8 * i) & 255;
        }
        for (int h = 0; h < width; ++h) {
            // Coverage is taken at the pixel's centre: a distance of 0 gives 127, and half a pixel
            // further in gives 255. The three shifts below move it into the top byte, above the
            // averaged channels.
            auto pixel = static_cast<uint32_t>(255 * std::clamp(0.5f - card(h + 0.5f, v + 0.5f), 0.f, 1.f));
            for (int i = 2; i >= 0; --i)
                pixel = pixel << 8 | sums[h][i] / (scale * scale);
            image.pixels.push_back(pixel);
        }
    }
    return image;
}

void save_variant_pictures(const BrushKeys& brush) {
    constexpr float kLargest = 9;
    const BLStBrushState borrowed;
    BLBrushController::instance().setCurrentBrush(bdef, false, kLargest);
    bdef.wetness = std::min(bdef.wetness, kMostWaterOnCard);
    const auto path = [&](VariantFile file) { return compute_variant_path(brush, file, ContentDomain::User); };
    constexpr int16_t kSide = 30;
    // Without its pixels in hand, a captured dab is shown by a stroke in the same square.
    if (bdef.dab_type == DabType::Captured && penpic_body)
        save_captured_dab(path(VariantFile::DabPreview), kSide);
    else
        save_stroke(path(VariantFile::DabPreview), kSide, kSide);
    save_stroke(path(VariantFile::StrokePreview), 151, 24);
}
