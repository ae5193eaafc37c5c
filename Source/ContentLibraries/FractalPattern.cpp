/*
 * Makes seamless noise by giving waves that fit a whole number of times into a square tile a
 * strength and a phase, and adding them up with a Fourier transform. fractal_tile does this for
 * any settings and returns grey pixels; the dialog calls it for a small preview and make_fractal
 * for the final document, which then becomes a pattern and is recorded as one token. last_settings
 * carries the choices from one accepted dialog or played script to the next dialog.
 */
#include "Source/ContentLibraries/FractalPattern.h"

#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Scripting/RecordedDocuments.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/ToneEffects/EffectDialog.h"

#include <complex>
#include <numbers>

namespace {

using std::numbers::pi;
using Wave = std::complex<float>;

constexpr int kSmallestSide = 128, kEdges = 4;

// From strengths of waves to heights, in place, by the fast Fourier transform.
void add_up_waves(Wave* line, size_t count, size_t step) {
    // Puts the values into bit-reversed order, which the passes below need; count must be a power
    // of two. turned counts upward with its bits mirrored: for a count of 8 it is 4, 2, 6 as i is
    // 1, 2, 3. Swapping only when i is the smaller keeps a pair from being swapped back.
    for (size_t i = 1, turned = 0; i < count; ++i) {
        size_t bit = count / 2;
        for (; turned & bit; bit /= 2)
            turned ^= bit;
        turned ^= bit;
        if (i < turned) std::swap(line[i * step], line[turned * step]);
    }
    // Each round joins sums of half waves into sums twice as long, until one covers the line. The
    // result is not divided by count, as fractal_tile stretches the heights anyway.
    for (size_t half = 1; half < count; half *= 2)
        for (size_t k = 0; k < half; ++k) {
            const Wave turn =
                std::polar(1.0f, static_cast<float>(pi * static_cast<double>(k) / static_cast<double>(half)));
            for (size_t i = k; i < count; i += 2 * half) {
                // Both results need the old line[i * step], so the difference is stored before the
                // sum overwrites it.
                const Wave other = line[(i + half) * step] * turn;
                line[(i + half) * step] = line[i * step] - other;
                line[i * step] += other;
            }
        }
}

// Of the wave that fits so many times across and down; its phase is the same in a tile of any size.
Wave wave_of(const fractal_settings& s, int across, int down) {
    constexpr double kOne = kFixedOne, kThinnest = 7, kFinestSoft = 24;
    // The wave's direction is turned by the angle, and its part along the angle counts up to eight
    // times as much at full thinness. Waves that change along the angle thus pass for finer ones
    // and grow weaker, which draws the forms out that way.
    const double angle = s.angle / kOne, along = across * std::cos(angle) - down * std::sin(angle);
    const double frequency =
        std::hypot(along * (1 + kThinnest * s.thinness / kOne), across * std::sin(angle) + down * std::cos(angle));
    // A feature_size of 32768, half the tile, makes 2 the largest form's frequency; the maximum
    // with 1 avoids a division by zero.
    const double largest = kOne / std::max(s.feature_size, 1), blur = frequency * s.softness / kOne / kFinestSoft;
    // Strength peaks at the frequency largest. Below it falls in proportion, to 0 for the wave
    // that is level everywhere; above it falls by the power: at 8 against 2, with power 1.5, it is
    // 4 to the -1.5, or 0.125, before softness takes its share.
    const double strength = std::pow(std::max(frequency / largest, 1.0), -s.power / kOne) *
                            std::min(frequency / largest, 1.0) * std::exp(-blur * blur);
    // The phase comes from the two counts and the seed alone, so the same seed gives the same
    // forms again.
    uint32_t hash = static_cast<uint32_t>(across * 7919 + down * 104729 + s.seed * 31337);
    for (const uint32_t factor : {0x85EBCA6Bu, 0xC2B2AE35u, 0x27D4EB2Fu})
        hash = (hash ^ hash >> 15) * factor;
    return std::polar(static_cast<float>(strength), static_cast<float>(2 * pi * hash / UINT32_MAX));
}

// FractalDialog takes the titles and ranges of its sliders from the first five entries by
// position, so their order must match its list of settings.
constexpr token_field kFields[] = {
    {"power", kFixedField, offsetof(fractal_settings, power), 0, 3, {640, list_row::kSlider}},
    {"feature_size", kFixedField, offsetof(fractal_settings, feature_size), 0.01, 1, {641, list_row::kSlider}},
    {"softness", kFixedField, offsetof(fractal_settings, softness), 0, 1, {642, list_row::kSlider}},
    {"angle", kFixedField, offsetof(fractal_settings, angle), 0, pi, {643, list_row::kSlider}},
    {"thinness", kFixedField, offsetof(fractal_settings, thinness), 0, 1, {644, list_row::kSlider}},
    {"edge", kShortField, offsetof(fractal_settings, edge), 1, kEdges, {1900, list_row::kPopup}},
    {"seed", kLongField, offsetof(fractal_settings, seed), 1, 0, {645}},
};
fractal_settings last_settings;

void make_fractal(const fractal_settings& settings) {
    constexpr int16_t kPixels = 1;
    // An edge of 3 gives 128 << 2, or 512 pixels; the clamp keeps the side within 128 to 1024.
    const auto side = static_cast<int16_t>(kSmallestSide << (std::clamp<int>(settings.edge, 1, kEdges) - 1));
    const WaitCursor wait;
    Str255 name;
    get_untitled_name(name);
    canvas* doc = new_canvas(side, side, 72, kPixels, kPixels, kPixels, 0xFFFFFF, nullptr, false);
    if (!doc) return;
    doc->setFileName(name);
    std::vector<uint32_t> pixels = fractal_tile(settings, side);
    for (uint32_t& pixel : pixels)
        pixel |= kUnselectedBits;
    doc->color_plane->pb_put_rect(&doc->bounds, pixels.data());
    {
        // Keeps the steps in this block out of the script. The block must end before rec_fields,
        // whose single token stands for them all.
        const RecordingPause pause;
        if (!make_edit_window(doc, false)) return;
        do_define_pattern();
    }
    doc->dirty = true;
    rec_fields(token_make_fractal_texture, kFields, &settings);
    rec_document_name();
}

class FractalDialog : public CDialogHandler {
public:
    FractalDialog() : CDialogHandler(1900, nullptr) {
        constexpr int16_t kTitles = 1902, kTitleWidth = 84;
        if (!Dialog()) return;
        // Each opening shows another pattern. Only do_fractal stores the settings, and only on
        // acceptance, so a cancelled dialog does not use up a seed.
        ++settings.seed;
        for (int16_t i = 0; Fixed * value : {&settings.power, &settings.feature_size, &settings.softness,
                                             &settings.angle, &settings.thinness}) {
            const token_field& field = kFields[i++];
            MakeSlider(static_cast<int16_t>(kPreview + i), field.min, field.max, *value, IndexedString(kTitles, i),
                       value == &settings.angle ? degrees_report_proc : percent_sign_report_proc, kTitleWidth);
        }
        SetControlValue(kEdge, settings.edge);
        AddHandler(kPreview);
    }

    fractal_settings settings = last_settings;

private:
    enum Item : int16_t { kPreview = 3, kEdge = 9 }; // the sliders lie between them

    // Drawn at the smallest side whatever edge is chosen: the waves that both sizes hold are the
    // same, so the preview shows the forms of the larger tile.
    void HandleItem(int16_t) override {
        const PortGuard port(GetDialogPort(Dialog()));
        const OwnedHandle pic(make_new_pic(kSmallestSide, kSmallestSide));
        if (pic) std::ranges::copy(fractal_tile(settings, kSmallestSide), PicView(pic.get()).pixels);
        draw_pic(pic.get(), ItemArea(Dialog(), kPreview));
    }
    DialogChoice OnEvent(int16_t, const EventRecord&) override {
        settings.edge = GetControlValue(ItemControl(Dialog(), kEdge));
        HandleItem(kPreview);
        return DialogChoice::None;
    }
};

} // namespace

std::vector<uint32_t> fractal_tile(const fractal_settings& settings, int side) {
    const auto count = static_cast<size_t>(side);
    // The upper half of the indices stands for negative counts: with a side of 8, 7 means -1 and 4
    // means -4.
    const auto frequency = [&](int i) { return i < side / 2 ? i : i - side; };
    std::vector<Wave> field;
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x)
            field.push_back(wave_of(settings, frequency(x), frequency(y)));
    // First along each row, with neighbours 1 apart, then down each column, with neighbours a row
    // apart.
    for (size_t i = 0; i < count; ++i)
        add_up_waves(&field[i * count], count, 1);
    for (size_t i = 0; i < count; ++i)
        add_up_waves(&field[i], count, count);
    // Only the real parts are used, themselves a sum of plain waves. They are stretched so that
    // the lowest becomes 0 and the highest 255; the tiny least range avoids a division by zero if
    // all are equal.
    const auto [low, high] = std::ranges::minmax(field, {}, [](Wave w) { return w.real(); });
    const float range = std::max(high.real() - low.real(), 1e-20f);
    std::vector<uint32_t> pixels;
    for (const Wave height : field)
        pixels.push_back(static_cast<uint32_t>(myround((height.real() - low.real()) / range * 255)) * 0x010101);
    return pixels;
}

void do_fractal() {
    {
        FractalDialog dialog;
        if (!dialog.DoModal()) return;
        last_settings = dialog.settings;
    }
    make_fractal(last_settings);
}

bool proc_make_fractal_texture(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                               bool alternate) {
    fractal_settings read;
    if (!handle_fields(token_make_fractal_texture, kFields, &read, mode, channel, header, cursor, alternate))
        return false;
    // Kept as well, so the next dialog starts from what the script made.
    if (mode == kPlayMode) make_fractal(last_settings = read);
    return true;
}
