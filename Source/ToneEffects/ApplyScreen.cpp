/*
 * Two effects that redraw the picture in a few chosen colours. apply_screen adds a texture to the
 * luminance and picks one of three colours by two thresholds; pop_art_fill adds a repeated grain
 * to a tone taken from the picture, a gradient, a clone source or a mask, and mixes two colours by
 * the sum. Each keeps its settings in one global, which its dialog edits, its fields record and
 * its script command reads, so the effect functions take them from there. Before either runs, a
 * source that is gone is replaced by the first choice.
 */
#include "Source/ToneEffects/ApplyScreen.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/Raster/CloneSampling.h"
#include "Source/CanvasOps/PaperResize.h"
#include "Source/Colour/ColourPicker.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Program/StartFacts.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/ToneEffects/EffectDialog.h"
#include "Source/ToneEffects/EffectSources.h"

#include <cstring>
#include <numeric>

screen_settings gs_settings;
pop_art_settings pop_art;

namespace {

constexpr ProgressTitle kApplying{112};
// 1 is left without a name: none of the branches for a source takes it, and the tones stay those
// of the picture itself.
enum : int16_t { kPopArtGradient = 2, kPopArtClone, kPopArtMasks }; // where its tones come from

// From 3 on the choices are masks, so 3 is mask 0; for the pop art fill that is 4.
EffectSource screen_texture(int16_t source) {
    return source == 1 ? EffectSource::kPaper : source == 2 ? EffectSource::kLuminance : EffectSource::Mask(source - 3);
}
EffectSource pop_art_mask() { return EffectSource::Mask(pop_art.source - kPopArtMasks); }

struct PopArtGrain {
    int columns = 0, rows = 0;
    std::vector<uint8_t> cells;

    // The grain repeats in all directions. The second remainder serves places above or left of the
    // origin, where the first is negative: row -1 of 8 gives (-1 + 8) % 8 = 7.
    uint8_t At(int row, int column) const {
        return cells[(row % rows + rows) % rows * columns + (column % columns + columns) % columns];
    }
};

// The record is that of a paper. Nothing, after a message, when it is missing or damaged.
std::optional<PopArtGrain> load_pop_art_fill_pattern() {
    constexpr int16_t kMissing = 15, kEmpty = 91;
    constexpr size_t kWidthAt = 2, kHeightAt = 4, kCellsAt = 18, kHeader = 22;
    const ResFileScope application(application_rsrcid);
    const Handle stored = Get1Resource('KVPG', 1);
    if (HandleBytes(stored).size() < kHeader) return stop_alert(kMissing), std::nullopt;
    // A scaled copy is owned here and goes at the return, while the stored record is not; the
    // cells are copied out of whichever is used, so the result depends on neither.
    const OwnedHandle scaled(pop_art.scale == kFixedOne ? nullptr : resize_paper_texture(stored, pop_art.scale));
    const std::span<const uint8_t> record = HandleBytes(scaled ? scaled.get() : stored);
    int16_t columns, rows;
    uint32_t first;
    // Copied bytewise, as the record gives no alignment: the 4-byte offset at 18 is not on a
    // multiple of 4.
    std::memcpy(&columns, &record[kWidthAt], sizeof columns);
    std::memcpy(&rows, &record[kHeightAt], sizeof rows);
    std::memcpy(&first, &record[kCellsAt], sizeof first);
    // The cells must end within the record. Both sides are at least 1 after this, so there is a
    // cell for minmax to work on.
    if (columns < 1 || rows < 1 || first + size_t(columns) * rows > record.size())
        return stop_alert(kEmpty), std::nullopt;
    PopArtGrain grain{columns, rows, {&record[first], &record[first] + columns * rows}};
    const auto [least, most] = std::ranges::minmax(grain.cells);
    // Inverting mirrors the cells within their own range and keeps its ends: between 40 and 200 a
    // cell of 50 becomes 190.
    for (uint8_t& cell : grain.cells)
        if (pop_art.inverted) cell = static_cast<uint8_t>(least + most - cell);
    return grain;
}

} // namespace

bool apply_screen(const EffectPass& pass) {
    const screen_settings& s = gs_settings;
    EffectSource texture = screen_texture(s.source);
    if (texture.kind() == EffectSource::kNone) return false;
    // The sum of grain and luminance goes up to 510, and so thresholds run to 2: 1.0 stands for
    // 255 and 0.5 for 128.
    const int first = Truncate(s.thresholds[0] * 255 + 0.5), second = Truncate(s.thresholds[1] * 255 + 0.5);
    return change_rows(pass, kApplying, [&](int row, std::span<uint32_t> pixels) {
        const uint8_t* value = texture.Row(pass, row, pixels).data();
        for (uint32_t& pixel : pixels) {
            // A soft edge takes the colour of the paint that it belongs to.
            const int grain = texture.kind() == EffectSource::kLuminance ? luminance_of(pixel) : *value;
            const int sum = grain + rounded_luminance_of(pixel);
            ++value;
            // With thresholds of 255 and 128 a sum of 280 takes the first colour, 160 the second
            // and 120 the third. The second is not used at all when its threshold is no lower than
            // the first.
            pixel = with_colour(pixel, s.colours[sum > first ? 0 : sum > second ? 1 : 2]);
        }
    });
}

bool pop_art_fill(const EffectPass& given) {
    const pop_art_settings& s = pop_art;
    EffectSource mask = pop_art_mask();
    const std::optional<PopArtGrain> grain = load_pop_art_fill_pattern();
    if (!grain || (s.source >= kPopArtMasks && mask.kind() == EffectSource::kNone)) return false;
    EffectPass pass = given;
    if (mask.is_channel()) pass.masked = false;
    if (s.source == kPopArtGradient) {
        Rect whole = pass.doc->effect_rect; // also while only a part is previewed
        // The extents are moved into the target's coordinates, in which ramp_scan is asked for its
        // rows, and must be set before the first of them is scanned.
        OffsetRect(&whole, -pass.target->offset_h, -pass.target->offset_v);
        test_update_ramp();
        rectextents(whole, {static_cast<int16_t>(std::midpoint(whole.top, whole.bottom)),
                            static_cast<int16_t>(std::midpoint(whole.left, whole.right))});
    }
    // Squaring makes the slider finer at low contrast: 0.5 gives a gain of 0.25, or 16384, and 4
    // gives 16. A gain of 0 makes an even mix everywhere.
    const int64_t gain = Truncate(s.contrast * s.contrast * kFixedOne + 0.5);
    std::vector<uint32_t> tones;
    return change_rows(pass, kApplying, [&](int row, std::span<uint32_t> pixels) {
        // The grain is placed by the document and not by the area, so parts done apart join
        // without a seam.
        const Point place = pass.document_place(row);
        tones.assign(pixels.begin(), pixels.end());
        if (s.source == kPopArtGradient) ramp_scan(tones.data(), pass.area.left, row, pass.width());
        if (s.source == kPopArtClone) clone_get(place.v, place.h, static_cast<int16_t>(pass.width()), tones.data());
        const std::span<const uint8_t> masked = mask.Row(pass, row, pixels);
        for (int i = 0; i < pass.width(); ++i) {
            const int tone = s.source >= kPopArtMasks ? masked[i] : rounded_luminance_of(tones[i]);
            // The grain is raised by 1.04, and 245 is the balance point. At contrast 1 a grain of
            // 120 becomes 124, and with a tone of 121 the sum is 0 and the level 128, about half
            // of each colour; a tone of 200 gives 207, mostly background. High contrast drives the
            // level to 0 or 255, which leaves hard dots.
            const int64_t level = (((grain->At(place.v, place.h + i) * 68157 >> 16) + tone - 245) * gain >> 16) + 128;
            const auto share = static_cast<uint16_t>(std::clamp<int64_t>(level, 0, 255) * 257);
            pixels[i] = with_colour(pixels[i], RIP_mix_colors(s.dot, s.background, share));
        }
    });
}

// --- Their dialogs

namespace {

// With swatches, which ask for another colour when they are clicked.
class FlatColoursDialog : public EffectDialog {
protected:
    using EffectDialog::EffectDialog;

    // The pointer is kept as long as the dialog, so the colour must outlive it, as the global
    // settings do.
    void AddSwatch(int16_t item, uint32_t& colour) {
        swatches_.emplace_back(item, &colour);
        if (Dialog()) AddHandler(item);
    }
    void HandleItem(int16_t item) override {
        if (uint32_t* colour = ColourOf(item)) return draw_swatch(Dialog(), item, *colour);
        EffectDialog::HandleItem(item);
    }
    bool Hit(int16_t item, const EventRecord&) override {
        uint32_t* colour = ColourOf(item);
        if (!colour || !choose_local_color(*colour, *colour, PStr(""))) return false;
        RedrawItem(Dialog(), item);
        return true;
    }

private:
    uint32_t* ColourOf(int16_t item) const {
        const auto found = std::ranges::find(swatches_, item, &std::pair<int16_t, uint32_t*>::first);
        return found == swatches_.end() ? nullptr : found->second;
    }
    std::vector<std::pair<int16_t, uint32_t*>> swatches_;
};

struct ScreenDialog : FlatColoursDialog {
    enum Item : int16_t { kFirstColour = 4, kFirstThreshold = 7, kSource = 9 };

    explicit ScreenDialog(const EffectPass& pass) : FlatColoursDialog(1307, pass, apply_screen) {
        constexpr int16_t kTitles[] = {206, 207}, kSources = 536;
        RestoreOnCancel(gs_settings);
        for (int16_t i = 0; i < 3; ++i)
            AddSwatch(static_cast<int16_t>(kFirstColour + i), gs_settings.colours[i]);
        for (int16_t i = 0; i < 2; ++i)
            AddSlider(static_cast<int16_t>(kFirstThreshold + i), 0, 2, gs_settings.thresholds[i], kTitles[i],
                      percent_sign_report_proc);
        AddSourcePopup(kSource, kSources, gs_settings.source);
    }
};

struct PopArtDialog : FlatColoursDialog {
    enum Item : int16_t { kSource = 4, kInverted, kScale, kDot, kBackground, kContrast = 10 };

    explicit PopArtDialog(const EffectPass& pass) : FlatColoursDialog(1308, pass, pop_art_fill) {
        constexpr int16_t kScaleTitle = 208, kContrastTitle = 190, kSources = 537;
        RestoreOnCancel(pop_art);
        const Popup& sources = AddSourcePopup(kSource, kSources, pop_art.source);
        if (!clone_source && sources.menu) DisableMenuItem(sources.menu, kPopArtClone);
        AddCheckBox(kInverted, pop_art.inverted);
        AddSlider(kScale, 0.25, 2, pop_art.scale, kScaleTitle, percent_sign_report_proc);
        AddSwatch(kDot, pop_art.dot);
        AddSwatch(kBackground, pop_art.background);
        AddSlider(kContrast, 0, 4, pop_art.contrast, kContrastTitle, f41_report_proc);
    }
};

using Screen = screen_settings;
// proc_apply_screen takes these entries by index, so a change of their order must be made there
// too.
constexpr token_field kStoredScreen[] = {
    {nullptr, kColourField, offsetof(Screen, colours[0]), 1, 0, {1}, false, "1"},
    {nullptr, kColourField, offsetof(Screen, colours[1]), 1, 0, {2}, false, "2"},
    {nullptr, kColourField, offsetof(Screen, colours[2]), 1, 0, {3}, false, "3"},
    {nullptr, kDoubleField, offsetof(Screen, thresholds[0]), 0, 2, {34, list_row::kSlider}},
    {nullptr, kDoubleField, offsetof(Screen, thresholds[1]), 0, 2, {35, list_row::kSlider}},
    {"using", kShortField, offsetof(Screen, source), 1, 255, {123, list_row::kPopup}}};

using PopArt = pop_art_settings;
constexpr token_field kPopArt[] = {
    {"using", kShortField, offsetof(PopArt, source), 1, 255, {525, list_row::kPopup}},
    {"scale", kFixedField, offsetof(PopArt, scale), 0.25, 2, {231, list_row::kSlider}, false, "%4.1f"},
    {nullptr, kColourField, offsetof(PopArt, dot), 1, 0, {410}, false, "1"},
    {nullptr, kColourField, offsetof(PopArt, background), 1, 0, {178}, false, "2"},
    {"inverted", kShortField, offsetof(PopArt, inverted), 0, 1, {319}},
    {"contrast", kDoubleField, offsetof(PopArt, contrast), 0, 4, {182, list_row::kSlider}, false, "%8.5f"}};

} // namespace

// A mask or clone source that has gone since the last time gives way to the first choice.

static void do_apply_screen(bool playback) {
    if (screen_texture(gs_settings.source).kind() == EffectSource::kNone) gs_settings.source = 1;
    run_effect({token_apply_screen, apply_screen, [] { rec_fields(token_apply_screen, kStoredScreen, &gs_settings); },
                ask_with<ScreenDialog>},
               playback);
}

static void do_pop_art_fill(bool playback) {
    // Sources 1 and 2 are not tested; only the clone source and the masks can be gone.
    const bool gone = pop_art.source == kPopArtClone
                          ? !clone_source
                          : pop_art.source >= kPopArtMasks && pop_art_mask().kind() == EffectSource::kNone;
    if (gone) pop_art.source = 1;
    run_effect(
        {token_pop_art, pop_art_fill, [] { rec_fields(token_pop_art, kPopArt, &pop_art); }, ask_with<PopArtDialog>},
        playback);
}

bool proc_apply_screen(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    // The text form puts the source first and gives the thresholds keywords, which the stored form
    // leaves out.
    static constexpr token_field kText[] = {kStoredScreen[5],
                                            unlimited(kStoredScreen[3], "threshold1", "%8.5f"),
                                            unlimited(kStoredScreen[4], "threshold2", "%8.5f"),
                                            kStoredScreen[0],
                                            kStoredScreen[1],
                                            kStoredScreen[2]};
    if (!handle_settings(token_apply_screen, kStoredScreen, kText, gs_settings, mode, channel, header, cursor,
                         alternate))
        return false;
    if (mode == kPlayMode) do_apply_screen(true);
    return true;
}

bool proc_pop_art(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    if (!handle_settings(token_pop_art, kPopArt, kPopArt, pop_art, mode, channel, header, cursor, alternate))
        return false;
    // handle_settings has dealt with pop_art by then; modes other than play run nothing.
    if (mode == kPlayMode) do_pop_art_fill(true);
    return true;
}

EFFECT_COMMAND(ApplyScreen, do_apply_screen(false))
EFFECT_COMMAND(PopArtFill, do_pop_art_fill(false))
