/*
 * Turns the heights and colours of liquid ink into visible pixels, and carries the layer's
 * parameters to and from their stored record. m2d_draw_R picks the tiles that can show or have
 * shown ink, and DrawPart fills each of them: it takes the threshold from the heights, measures
 * with covered_share how much of a pixel lies under ink, and shades it through texture_point where
 * there is relief. Drawing reads the depth and wet planes and writes the colour plane, which can
 * therefore be made anew whenever a parameter or the light changes.
 */
#include "Source/WetMedia/LiquidInkLayer.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/WetRows.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/Document/LayerTree.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/WetMedia/WetLayer.h"

#include <bit>

namespace {

// The height of a place that was not painted. It lies below the default threshold of 0, so that
// such a place stays clear.
constexpr float kNoInk = -0.5f;
constexpr wet_plane_plan kPlanes[] = {{&picture::color_plane, kClearPixel, kPixelData},
                                      {&picture::depth_plane, std::bit_cast<uint32_t>(kNoInk), kFloatData},
                                      {&picture::wet_plane, kClearPixel, kPixelData}};

// The share of a pixel in which the surface through its corners lies above 0. They go round the pixel.
float covered_share(const std::array<float, 4>& corners) {
    int above = 0;
    for (const float height : corners)
        above += height > 0;
    // The remainder is 0 for none and for all four, which need no crossing: the share is 0 or 1.
    if (above % 4 == 0) return above ? 1 : 0;
    // How far from one corner towards the next the surface meets 0, as a part of the side: heights
    // 3 and -1 give 3 / 4. It is called for two corners on different sides of 0, so the divisor
    // isn't 0.
    const auto way = [&](int from, int to) { return corners[from] / (corners[from] - corners[to % 4]); };
    const bool counts_above = above <= 2; // else the one corner below is cut off
    float share = 0;
    for (int i = 0; i < 4; ++i) {
        const auto alike = [&](int other) { return (corners[other % 4] > 0) == counts_above; };
        // Goes on only at the first corner of a run of like ones, so that a run counts once. Two
        // corners across from each other are two runs and give two triangles.
        if (!alike(i) || alike(i + 3)) continue;
        // Two neighbours cut off a strip, whose area is the mean of its two sides; a lone corner
        // cuts off a triangle. With heights 1, -1, -1, -1 that is 0.5 * 0.5 / 2 = 0.125, and with
        // the signs turned round the last line makes 0.875 of it.
        share += alike(i + 1) ? (way(i, i + 3) + way((i + 1) % 4, i + 2)) / 2 : way(i, i + 1) * way(i, i + 3) / 2;
    }
    return counts_above ? share : 1 - share;
}

// Each number of the stored record in its place.
template <typename Parameters, typename Number>
void for_each_number(Parameters& p, Number number) {
    // The places are fixed by the file format. The shares lie in two groups, at 32 to 37 and 44 to
    // 49, with `more` between them at 40. Bytes that no number takes, such as 38 and 39, stay 0
    // when packed.
    number(0, p.threshold), number(4, p.amount);
    for (size_t i = 0; i < 6; ++i)
        number(8 + 4 * i, p.lighting[i]), number(i < 3 ? 32 + 2 * i : 38 + 2 * i, p.shares[i]);
    number(40, p.more), number(52, p.flag);
}
constexpr size_t kRecordSize = 54, kOldRecordSize = 53;

} // namespace

std::vector<uint8_t> pack_liquid_ink(const cruiser& item) {
    if (item.kind != CruiserKind::LiquidInk) return {};
    std::vector<uint8_t> data(kRecordSize);
    for_each_number(static_cast<const liquid_ink_layer&>(item).parameters, [&](size_t place, auto value) {
        // High byte first, then turned round: the record has the low byte first on whatever
        // machine writes it.
        PutBig<decltype(value)>(&data[place], value);
        std::reverse(&data[place], &data[place] + sizeof value);
    });
    return data;
}

// The older, shorter record has the high bytes first.
bool unpack_liquid_ink(cruiser& item, std::span<const uint8_t> stored) {
    // An item of another kind has no such record, which is no failure.
    if (item.kind != CruiserKind::LiquidInk) return true;
    if (stored.size() < kOldRecordSize) return false;
    // A copy, as the bytes are turned round in place below.
    std::vector<uint8_t> data(stored.begin(), stored.end());
    liquid_ink_parameters read;
    for_each_number(read, [&](size_t place, auto& value) {
        // The length alone tells the order of the bytes: exactly 53 is the older record, and
        // anything longer is read with the low byte first.
        if (data.size() != kOldRecordSize) std::reverse(&data[place], &data[place] + sizeof value);
        value = GetBig<std::remove_reference_t<decltype(value)>>(&data[place]);
    });
    // Tested before anything is assigned, so that a refused record leaves the item's parameters as
    // they were.
    if (!std::isfinite(read.threshold) || !std::isfinite(read.amount)) return false;
    static_cast<liquid_ink_layer&>(item).parameters = read;
    return true;
}

liquid_ink_layer* liquid_ink_layer::Create(canvas* doc, const Rect* r) {
    auto item = std::make_unique<liquid_ink_layer>();
    item->kind = CruiserKind::LiquidInk;
    // The caller owns the layer from here on. When the planes can't be set up, the pointer still
    // holds it and frees it.
    return set_up_wet_layer(*item, doc, r, kPlanes) ? item.release() : nullptr;
}

bool liquid_ink_layer::Commit() { return commit_wet_layer(this); }

uint32_t liquid_ink_layer::texture_point(const CEmap& light, float here, float right, float below,
                                         uint32_t color) const {
    const float dx = (right - here) * parameters.amount, dy = (below - here) * parameters.amount;
    // Brings the normal to the length 4096, with 1 for its upright part. A slope of 1 to the right
    // and none downwards gives 4096 / 1.414, and so -2896 and 0.
    const float scale = 4096 / std::sqrt(dx * dx + dy * dy + 1);
    const int16_t normal[2] = {Truncate<int16_t>(-dx * scale), Truncate<int16_t>(dy * scale)};
    const auto channel = [color](int shift) { return static_cast<int16_t>((color >> shift & 255) * 16); };
    const int16_t rgb[3] = {channel(16), channel(8), channel(0)};
    const auto& shares = parameters.shares;
    // The sum is taken as int and then limited, so that two large shares can't overflow 16 bits.
    // The default ones make 1229 + 2867 = 4096.
    const photvecent surface{static_cast<int16_t>(std::clamp(shares[0] + shares[1], 0, 4096)), shares[0], shares[2]};
    return light.xrender_shade(normal, surface, rgb);
}

void liquid_ink_layer::DrawPart(const Rect& area, const CEmap* light) {
    // Each pixel is a square between its own height and those to the right and below, so a row
    // needs one value more than it has pixels, and the area one row more.
    const auto count = static_cast<size_t>(RectWidthOf(area));
    std::vector<uint32_t> pixels(count + 1);
    // The root rounds the drops off like a liquid's surface.
    const auto read_heights = [&](int y, std::vector<float>& heights) {
        depth_plane->pb_get_extended(std::min(y, height - 1), area.left, static_cast<int>(count) + 1, pixels.data());
        // At the right border the last height is repeated, as the last row is at the bottom: ink
        // runs level to the edge of the layer.
        if (area.right >= width) pixels[count] = pixels[count - 1];
        for (size_t x = 0; x <= count; ++x) {
            const float above = std::bit_cast<float>(pixels[x]) - parameters.threshold;
            // The sign is kept, since covered_share needs to know how far below 0 a corner lies:
            // 0.25 becomes 0.5, and -0.25 becomes -0.5.
            heights[x] = above > 0 ? std::sqrt(above) : -std::sqrt(-above);
        }
    };
    std::vector<float> upper(count + 1), lower(count + 1);
    std::vector<uint32_t> colors(count + 1), colors_below(count + 1);
    const auto read_colors = [&](int y) {
        wet_plane->pb_get_extended(y, area.left, static_cast<int>(count) + 1, colors_below.data());
    };
    // The first row goes into the lower buffers, because the loop begins by swapping them up. This
    // way each row is read once.
    read_heights(area.top, lower);
    read_colors(area.top);
    for (int y = area.top; y < area.bottom; ++y) {
        upper.swap(lower);
        read_heights(y + 1, lower);
        colors.swap(colors_below);
        read_colors(y + 1);
        for (size_t x = 0; x < count; ++x) {
            // Upper left, upper right, lower right, lower left: covered_share takes neighbours in
            // the list for neighbours in the square.
            const float share = covered_share({upper[x], upper[x + 1], lower[x + 1], lower[x]});
            // Just outside a selection there is ink, but no colour of its own.
            uint32_t color = colors[x];
            // A high byte of 255 stands for no colour. The search goes right, below, then across,
            // and ends with the first that has one.
            for (const uint32_t beside : {colors[x + 1], colors_below[x], colors_below[x + 1]})
                if (color >> 24 == 255) color = beside;
            color &= 0xFFFFFF;
            if (light && share > 0) color = texture_point(*light, upper[x], upper[x + 1], lower[x], color);
            // The high byte tells how clear the pixel is: a share of 1 gives 0, and 0.25 gives
            // 191. The buffer may be overwritten, as its heights have already been converted.
            pixels[x] = uint32_t{Truncate<uint8_t>((1 - share) * 255 + 0.5f)} << 24 | color;
        }
        color_plane->pb_put(y, area.left, static_cast<int>(count), pixels.data());
    }
}

void liquid_ink_layer::m2d_draw_R(const Rect* r) {
    const Rect all = whole();
    Rect area = r ? *r : all;
    if (r) --area.left, --area.top; // a pixel looks by the ink to the right and below, too
    if (!SectRect(&area, &all, &area)) return;
    canvas* doc = canvas::main_buffer;
    const bool is_raised = doc && parameters.amount > 0;
    // Must come before the light is chosen, or the new relief would stay flat until the next
    // drawing.
    if (is_raised && !doc->depth_plane.valid()) doc->impasto_shown = true; // the picture's first relief
    // Where thick paint is hidden, ink lies flat, too.
    const CEmap* light = is_raised && doc->impasto_shown ? &lighting_of(doc) : nullptr;
    for (int row = area.top / kTileSide; row * kTileSide < area.bottom; ++row)
        for (int column = area.left / kTileSide; column * kTileSide < area.right; ++column) {
            const auto no_ink = [&](int h, int v) { return tile_is_untouched(*depth_plane, column + h, row + v); };
            // A tile's last column and row look into the tiles beside it, so those must be empty,
            // too. A colour tile that was touched is drawn even without ink, to clear what it
            // showed. With a threshold below -0.5 even unpainted places are ink, and nothing may
            // be skipped.
            if (no_ink(0, 0) && no_ink(1, 0) && no_ink(0, 1) && no_ink(1, 1) &&
                tile_is_untouched(*color_plane, column, row) && parameters.threshold >= kNoInk)
                continue;
            Rect part = TileRect(column, row);
            SectRect(&part, &area, &part);
            DrawPart(part, light);
        }
}

void recompute_all_liquid_ink_layers() {
    if (!canvas::main_buffer) return;
    for_all_floaters_in_group(canvas::main_buffer, [](cruiser* item) {
        if (item->kind == CruiserKind::LiquidInk) static_cast<liquid_ink_layer*>(item)->m2d_draw_R(nullptr);
    });
}

void do_new_liquid_ink_layer(bool first, bool floating) {
    constexpr int16_t kName = 624;
    add_wet_layer([](canvas* doc, const Rect* r) -> layer* { return liquid_ink_layer::Create(doc, r); },
                  CruiserKind::LiquidInk, token_create_new_liquid_ink_layer, kName, first, floating);
}

bool proc_create_new_liquid_ink_layer(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                      bool alternate) {
    return handle_new_wet_layer(token_create_new_liquid_ink_layer, do_new_liquid_ink_layer, mode, channel, header,
                                cursor, alternate);
}
