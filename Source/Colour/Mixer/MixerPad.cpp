/*
 * Holds the pad's paint as 800 by 800 pixels with plain alpha, shows it scaled and panned over a
 * background, and keeps the colours that brushes take from it. Tools and Erase change pixels and
 * add to one invalid area; RenderChanges draws that area and empties it, as Render does after
 * drawing everything. Sampling fills a square of 100 by 100 wells, which is then flattened into a
 * row of 100; each of the two has its own flag for being loaded. The free functions at the end
 * pass the brush engine's calls on to the one global pad.
 */
#include "Source/Colour/Mixer/MixerPad.h"

#include "Source/Colour/Mixer/MixerTokens.h"

CColorMixCanvas g_ColorMixCanvas;

namespace {

int on_pad(int place) { return std::clamp(place, 0, CColorMixCanvas::kSide - 1); }

// Colours count by how much paint they have.
class PaintMean {
public:
    // A pixel without paint adds nothing to the colour: full red and an empty pixel at weight 0.5
    // each give alpha 127.5 and still pure red.
    void Add(uint32_t pixel, float weight) {
        const float alpha = static_cast<float>(pixel >> 24) * weight;
        alpha_ += alpha;
        for (int i = 0; i < 3; ++i)
            color_[i] += alpha * static_cast<float>(pixel >> (8 * i) & 255);
    }
    uint32_t Get() const {
        // Next to no paint counts as an empty pixel, which also keeps the divisions below away
        // from zero.
        if (!(alpha_ > 1e-4f)) return 0;
        // The small addition keeps a mean such as 127.9999, which is 128 but for float rounding,
        // from being cut to 127.
        const auto byte = [](float value) { return uint32_t{Truncate<uint8_t>(value + 0.001f)}; };
        return byte(alpha_) << 24 | byte(color_[2] / alpha_) << 16 | byte(color_[1] / alpha_) << 8 |
               byte(color_[0] / alpha_);
    }

private:
    float alpha_ = 0, color_[3] = {};
};

// Between the four cells round a place in a square.
template <typename Cell>
uint32_t BilinearFilter(gCRPoint at, int side, Cell cell) {
    // A place beyond the square counts as the nearest one on its edge. At x = 2.25 columns 2 and 3
    // weigh 0.75 and 0.25; at the last column the right neighbour is held to the same column and
    // weighs 0.
    const auto last = static_cast<float>(side - 1);
    const float x = std::clamp(at.x, 0.0f, last), y = std::clamp(at.y, 0.0f, last);
    const int left = Truncate(x), top = Truncate(y);
    const float across = x - static_cast<float>(left), down = y - static_cast<float>(top);
    PaintMean mean;
    for (const int v : {0, 1})
        for (const int h : {0, 1})
            mean.Add(cell(std::min(left + h, side - 1), std::min(top + v, side - 1)),
                     (h ? across : 1 - across) * (v ? down : 1 - down));
    return mean.Get();
}

} // namespace

CColorMixCanvas::CColorMixCanvas() {
    invalid_.Nullify();
    ResetSwatches();
    SetMixerBrushSize(24);
}

bool CColorMixCanvas::IsMixerBrushLoading() { return g_ColorMixCanvas.LoadsBrush(); }
bool CColorMixCanvas::IsSubtractiveMode() { return g_ColorMixCanvas.oil_paint.IsSubtractiveMode(); }

std::span<uint32_t> CColorMixCanvas::Pixels() const {
    // Resizing fills new pixels with 0, which is no paint, and does nothing once the pad has its
    // size. So the first use after Clear finds an empty pad.
    pixels_.resize(kSide * kSide);
    return pixels_;
}

// Adds nothing to the invalid area, so it takes a full Render to show the emptied pad. The pan
// stays as it was.
void CColorMixCanvas::Clear() {
    pixels_.clear();
    scale = 1;
}

// Thins the paint by its distance from the line between the two points. Only alpha changes; the
// colour bits stay.
void CColorMixCanvas::Erase(gCRPoint from, gCRPoint to, float radius) {
    const auto [left, right] = std::minmax(from.x, to.x);
    const auto [top, bottom] = std::minmax(from.y, to.y);
    const CRect area{on_pad(Truncate(top - radius)), on_pad(Truncate(left - radius)),
                     on_pad(Truncate(bottom + radius) + 1) + 1, on_pad(Truncate(right + radius) + 1) + 1};
    const gCRPoint way = to - from;
    // The square of the length, as the projection below needs it. At least 1, so that a click
    // without movement doesn't divide by zero.
    const float length = std::max(way.x * way.x + way.y * way.y, 1.0f);
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x) {
            const gCRPoint at = gCRPoint{static_cast<float>(x), static_cast<float>(y)} - from;
            const float along = std::clamp((at.x * way.x + at.y * way.y) / length, 0.0f, 1.0f);
            // The rim is one pixel soft: with a radius of 10, paint at distance 9 goes wholly, at
            // 9.5 half of it stays, and from 10 on all of it.
            const float kept = std::clamp((at - way * along).Length() - radius + 1, 0.0f, 1.0f);
            uint32_t& pixel = Row(y)[x];
            pixel = (pixel & 0xFFFFFF) | Truncate<uint32_t>(static_cast<float>(pixel >> 24) * kept) << 24;
        }
    Invalidate(area);
}

void CColorMixCanvas::ResetSwatches() {
    swatches = {0xE01D2D, 0xF1A710, 0xFAF003, 0x8ECB2E, 0x039940, 0x59B3D0,
                0x354F97, 0x3C0A4F, 0x070707, 0xB7B7B7, 0xFFFFFF};
}

void CColorMixCanvas::SetMixerBrushSize(float pixels) {
    oil_paint.SetToolSize(pixels);
    smear.SetToolSize(pixels);
}

// Each tool flips a flag of its own. They agree only while both are toggled together, and
// IsSubtractiveMode asks oil_paint alone.
void CColorMixCanvas::ToggleMixingMode() {
    oil_paint.ToggleMixingMode();
    smear.ToggleMixingMode();
}

// --- How it is shown

gCRPoint CColorMixCanvas::Range(const MixerDisplay& display) const {
    // How many pad pixels don't fit in the display: 200 wide at scale 1 leaves 600, and a pan of
    // 0.5 then puts the corner at 300. It is negative when the display has room for more than the
    // pad.
    return gCRPoint{kSide, kSide} -
           gCRPoint{static_cast<float>(display.width), static_cast<float>(display.height)} / scale;
}

gCRPoint CColorMixCanvas::Corner(const MixerDisplay& display) const {
    const gCRPoint range = Range(display);
    return {range.x * pan.x, range.y * pan.y};
}

gCRPoint CColorMixCanvas::ScalePanMousePoint(const MixerDisplay& display, gCRPoint in_display) const {
    return Corner(display) + in_display / scale;
}

void CColorMixCanvas::PanBy(const MixerDisplay& display, gCRPoint dragged) {
    const gCRPoint range = Range(display);
    // Paint follows the hand, so dragging right lowers the pan: 60 pixels at scale 1 with a range
    // of 600 take it from 0.5 to 0.4. An axis without range keeps its pan, which also avoids
    // dividing by zero.
    for (float gCRPoint::*axis : {&gCRPoint::x, &gCRPoint::y})
        if (range.*axis > 0) pan.*axis = std::clamp(pan.*axis - dragged.*axis / scale / range.*axis, 0.0f, 1.0f);
}

// Of all that one pixel of the display shows.
uint32_t CColorMixCanvas::Average(int left, int top) const {
    if (scale >= 1) return Row(top)[left];
    // At scale 0.5 this is a block of 2 by 2 pixels, at 0.25 one of 4 by 4. At the pad's far edges
    // the block shrinks, and `each` follows the true count. The given corner has to be on the pad
    // already.
    const int more = std::min(Truncate(1 / scale - 1), kSide), right = on_pad(left + more), bottom = on_pad(top + more);
    const float each = 1 / static_cast<float>((right - left + 1) * (bottom - top + 1));
    PaintMean mean;
    for (int y = top; y <= bottom; ++y)
        for (const uint32_t pixel : std::span(Row(y) + left, Row(y) + right + 1))
            mean.Add(pixel, each);
    return mean.Get();
}

// `part` is in display pixels and has to lie within the display, since the writes aren't checked.
// Places off the pad repeat its edge pixels.
void CColorMixCanvas::RenderPart(const MixerDisplay& display, const CRect& part, bool quick) {
    const gCRPoint corner = Corner(display);
    for (int v = part.top; v < part.bottom; ++v) {
        const int y = on_pad(RoundReal(corner.y + static_cast<float>(v) / scale));
        const uint32_t* row = Row(y);
        for (int h = part.left; h < part.right; ++h) {
            const float x = corner.x + static_cast<float>(h) / scale;
            const uint32_t paint = quick || scale >= 1 ? row[on_pad(RoundReal(x))] : Average(on_pad(Truncate(x)), y);
            display.pixels[v * display.width + h] = gPixelBlend(paint, background) & 0xFFFFFF;
        }
    }
}

void CColorMixCanvas::Render(const MixerDisplay& display, bool quick) {
    RenderPart(display, {0, 0, display.height, display.width}, quick);
    invalid_.Nullify();
}

CRect CColorMixCanvas::RenderChanges(const MixerDisplay& display) {
    CRect part = invalid_;
    invalid_.Nullify();
    if (part.Null()) return part;
    const gCRPoint corner = Corner(display);
    const auto shown = [&](int place, float from) {
        return Truncate<int16_t>((static_cast<float>(place) - from) * scale);
    };
    // Wider than the change itself, because rounding and averaging let it show in neighbouring
    // display pixels. With the corner at 0 and scale 2, pad rows 10 to 20 become display rows 17
    // to 42.
    part = {shown(part.top - 1, corner.y) - 1, shown(part.left - 1, corner.x) - 1, shown(part.bottom, corner.y) + 2,
            shown(part.right, corner.x) + 2};
    part.Intersect({0, 0, display.height, display.width});
    RenderPart(display, part, false);
    return part;
}

// --- Taking paint from it

uint32_t CColorMixCanvas::Sample(gCRPoint at) const {
    // In a reduced view this is the mean of the same kind of block that an averaged display pixel
    // shows, laid over the background.
    return gPixelBlend(Average(on_pad(RoundReal(at.x)), on_pad(RoundReal(at.y))), background) & 0xFFFFFF;
}

void CColorMixCanvas::MultiColourSampleAroundPoint2D(gCRPoint middle, float radius) {
    // Well 50 is the middle: well 0 lies a whole radius before it and well 99 at 0.98 of the
    // radius after it. The first index runs along x and the second along y, which SetCanvasWells
    // and MixerWellColor keep to.
    const auto from_middle = [radius](int well) { return static_cast<float>(well - 50) / 50 * radius; };
    const uint32_t* pixels = Row(0);
    for (int a = 0; a < kMixerWells; ++a)
        for (int b = 0; b < kMixerWells; ++b)
            square_wells_[a][b] = BilinearFilter(middle + gCRPoint{from_middle(a), from_middle(b)}, kSide,
                                                 [pixels](int x, int y) { return pixels[y * kSide + x]; });
    square_loaded_ = true;
    FlattenWells();
}

// Each bristle of a flat brush reaches a little way to one side of the middle line.
void CColorMixCanvas::FlattenWells() {
    constexpr int kMiddle = 50, kNear = 5;
    const gCRandom noise;
    for (int i = 0; i < kMixerWells; ++i) {
        const int reach = RoundReal(noise.SNoise(static_cast<uint32_t>(i) * 65535) * (50.0 / 65535)) - kMiddle / 2;
        // A far reach averages the wells from there up to the one beside the middle: 12 takes 62
        // down to 51, -8 takes 42 up to 49. A reach of 5 or less takes its single well.
        const int count = std::abs(reach) > kNear ? std::abs(reach) : 1;
        flat_wells_[i] = 0;
        // Each channel, alpha too, is averaged by itself and not by the amount of paint, unlike in
        // PaintMean.
        for (int shift = 0; shift < 32; shift += 8) {
            int sum = 0;
            for (int k = 0; k < count; ++k)
                sum += square_wells_[i][kMiddle + reach + (reach > 0 ? -k : k)] >> shift & 255;
            flat_wells_[i] |= static_cast<uint32_t>(DivideHalfUp(sum, count)) << shift;
        }
    }
    flat_loaded_ = true;
}

bool CColorMixCanvas::GetCanvasWells(MixerWells& wells, bool& reversed) const {
    if (flat_loaded_) wells = flat_wells_, reversed = reversed_;
    return flat_loaded_;
}

// In the square the colours lie across the stroke, as they did on the pad.
void CColorMixCanvas::SetCanvasWells(const MixerWells& wells, bool reversed, gCRPoint direction) {
    flat_wells_ = wells;
    reversed_ = reversed;
    // A level stroke has its width along y, the second index; otherwise the width lies along x,
    // the first.
    const bool level = std::abs(direction.x) > std::abs(direction.y);
    // Reversed wells and a stroke towards lower coordinates each turn the order round, and
    // together they cancel out. Going right, unreversed, well b goes to column b; going left, to
    // 99 - b.
    const bool backwards = reversed != ((level ? direction.x : direction.y) < 0);
    for (int a = 0; a < kMixerWells; ++a)
        for (int b = 0; b < kMixerWells; ++b) {
            const int across = level ? b : a;
            square_wells_[a][b] = wells[backwards ? kMixerWells - 1 - across : across];
        }
    flat_loaded_ = square_loaded_ = true;
}

void CColorMixCanvas::CopyToMixerBrushWells(const uint32_t* wells, bool reversed) {
    // With loading switched off the row stays as it was. The square isn't touched either way.
    if (!loads_brush_ || !wells) return;
    std::copy_n(wells, kMixerWells, flat_wells_.begin());
    flat_loaded_ = true;
    reversed_ = reversed;
}

void CColorMixCanvas::CopyTo2DMixerBrushWells(const uint32_t* table) {
    if (!table) return;
    for (MixerWells& row : square_wells_)
        for (uint32_t& well : row)
            well = *table++ | 0xFF000000;
    square_loaded_ = true;
    // The square is taken in any case, but the row follows only while brushes load from the mixer.
    if (loads_brush_) FlattenWells();
}

uint32_t CColorMixCanvas::MixerWellColor(float u, float v) const {
    // Maps -1 to 1 onto wells 0 to 99, so 0 falls midway between 49 and 50. Whether the square is
    // loaded isn't checked here; ChargeWellFromMixer tells.
    return BilinearFilter(gCRPoint{u + 1, v + 1} * ((kMixerWells - 1) / 2.0f), kMixerWells,
                          [this](int a, int b) { return square_wells_[a][b]; });
}

std::vector<uint32_t> CColorMixCanvas::LoadedPaint(bool square) const {
    std::vector<uint32_t> colours;
    if (!square && flat_loaded_) colours.assign(flat_wells_.begin(), flat_wells_.end());
    if (square && square_loaded_)
        for (const MixerWells& row : square_wells_)
            colours.insert(colours.end(), row.begin(), row.end());
    return colours;
}

void CColorMixCanvas::LoadPaint(std::span<const uint32_t> colours, bool reversed) {
    // The count alone tells row from square, and another count changes nothing. The row isn't
    // derived from a square here, and `reversed` goes with the row only.
    if (colours.size() == kMixerWells) {
        std::ranges::copy(colours, flat_wells_.begin());
        flat_loaded_ = true;
        reversed_ = reversed;
    } else if (colours.size() == kMixerWells * kMixerWells) {
        for (size_t row = 0; row < kMixerWells; ++row)
            std::ranges::copy(colours.subspan(row * kMixerWells, kMixerWells), square_wells_[row].begin());
        square_loaded_ = true;
    }
}

void InvalidateMixerWells() {
    g_ColorMixCanvas.InvalidateWells();
    // Without this, taking up the same colours again would look like paint that a replay still
    // has, and they wouldn't be recorded.
    forget_loaded_paint();
}

bool GetMixerBrushWells(uint32_t* wells, uint32_t* copy, bool& reversed) {
    MixerWells colors;
    if (!wells || !copy || !g_ColorMixCanvas.GetCanvasWells(colors, reversed)) return false;
    std::ranges::copy(colors, wells);
    std::ranges::copy(colors, copy);
    return true;
}

void CopyToMixerBrushWells(const uint32_t* wells, bool reversed) {
    g_ColorMixCanvas.CopyToMixerBrushWells(wells, reversed);
}
void CopyTo2DMixerBrushWells(const uint32_t* table) { g_ColorMixCanvas.CopyTo2DMixerBrushWells(table); }
bool ChargeWellFromMixer() { return g_ColorMixCanvas.ChargeWellFromMixer(); }
uint32_t MixerWellColor(float x, float y) { return g_ColorMixCanvas.MixerWellColor(x, y); }
