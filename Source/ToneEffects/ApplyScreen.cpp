#include "Source/ToneEffects/ApplyScreen.h"

#include "Platform/Basics/Resources.h"
#include "RIPLib/Source/Raster/CloneSampling.h"
#include "Source/CanvasOps/PaperResize.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shell/StartUp.h"
#include "Source/ToneEffects/EffectDialog.h"
#include "Source/ToneEffects/EffectSources.h"

#include <cstring>

screen_settings gs_settings;
pop_art_settings pop_art;

namespace {

constexpr ProgressTitle kApplying{112};

struct PopArtGrain {
    int columns = 0, rows = 0;
    std::vector<uint8_t> cells;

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
    const OwnedHandle scaled(pop_art.scale == kFixedOne ? nullptr : resize_paper_texture(stored, pop_art.scale));
    const std::span<const uint8_t> record = HandleBytes(scaled ? scaled.get() : stored);
    int16_t columns, rows;
    uint32_t first;
    std::memcpy(&columns, &record[kWidthAt], sizeof columns);
    std::memcpy(&rows, &record[kHeightAt], sizeof rows);
    std::memcpy(&first, &record[kCellsAt], sizeof first);
    if (columns < 1 || rows < 1 || first + size_t(columns) * rows > record.size())
        return stop_alert(kEmpty), std::nullopt;
    PopArtGrain grain{columns, rows, {&record[first], &record[first] + columns * rows}};
    const auto [least, most] = std::ranges::minmax(grain.cells);
    for (uint8_t& cell : grain.cells)
        if (pop_art.inverted) cell = static_cast<uint8_t>(least + most - cell);
    return grain;
}

} // namespace

bool apply_screen(const EffectPass& pass) {
    const screen_settings& s = gs_settings;
    EffectSource texture = s.source == 1   ? EffectSource::kPaper
                           : s.source == 2 ? EffectSource::kLuminance
                                           : EffectSource::Mask(s.source - 3);
    if (texture.kind() == EffectSource::kNone) return false;
    const int first = Truncate(s.thresholds[0] * 255 + 0.5), second = Truncate(s.thresholds[1] * 255 + 0.5);
    return change_rows(pass, kApplying, [&](int row, std::span<uint32_t> pixels) {
        const uint8_t* value = texture.Row(pass, row, pixels).data();
        for (uint32_t& pixel : pixels) {
            const int sum = *value++ + rounded_luminance_of(pixel);
            pixel = with_colour(pixel, s.colours[sum > first ? 0 : sum > second ? 1 : 2]);
        }
    });
}

bool pop_art_fill(const EffectPass& given) {
    enum { kGradient = 2, kClone, kMasks };
    const pop_art_settings& s = pop_art;
    EffectSource mask = EffectSource::Mask(s.source - kMasks);
    const std::optional<PopArtGrain> grain = load_pop_art_fill_pattern();
    if (!grain || (s.source >= kMasks && mask.kind() == EffectSource::kNone)) return false;
    EffectPass pass = given;
    if (mask.is_channel()) pass.masked = false;
    if (s.source == kGradient) test_update_ramp();
    const int64_t gain = Truncate(s.contrast * s.contrast * kFixedOne + 0.5);
    std::vector<uint32_t> tones;
    return change_rows(pass, kApplying, [&](int row, std::span<uint32_t> pixels) {
        const Point place = pass.document_place(row);
        tones.assign(pixels.begin(), pixels.end());
        if (s.source == kGradient) ramp_scan(tones.data(), pass.area.left, row, pass.width());
        if (s.source == kClone) clone_get(place.v, place.h, static_cast<int16_t>(pass.width()), tones.data());
        const std::span<const uint8_t> masked = mask.Row(pass, row, pixels);
        for (int i = 0; i < pass.width(); ++i) {
            const int tone = s.source >= kMasks ? masked[i] : rounded_luminance_of(tones[i]);
            const int64_t level =
                (((grain->At(row, pass.area.left + i) * 68157 >> 16) + tone - 245) * gain >> 16) + 128;
            const auto share = static_cast<uint16_t>(std::clamp<int64_t>(level, 0, 255) * 257);
            pixels[i] = with_colour(pixels[i], RIP_mix_colors(s.dot, s.background, share));
        }
    });
}

void gs_useritemproc(DialogRef dialog, int16_t item, bool masked, slider* threshold1, slider* threshold2) {
    enum { kPreview = 3, kFirstColour, kThreshold1 = 7, kThreshold2 };
    if (item == kPreview) draw_effect_preview(masked, apply_screen);
    if (item >= kFirstColour && item < kThreshold1) draw_swatch(dialog, item, gs_settings.colours[item - kFirstColour]);
    if (item == kThreshold1 || item == kThreshold2) draw_slider(item == kThreshold1 ? threshold1 : threshold2);
}

void pop_art_useritemproc(DialogRef dialog, int16_t item, bool masked, slider* scale, slider* contrast) {
    enum { kPreview = 3, kScale = 6, kDot, kBackground, kContrast = 10 };
    if (item == kPreview) draw_effect_preview(masked, pop_art_fill);
    if (item == kDot || item == kBackground) draw_swatch(dialog, item, item == kDot ? pop_art.dot : pop_art.background);
    if (item == kScale || item == kContrast) draw_slider(item == kScale ? scale : contrast);
}

bool proc_apply_screen(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    using S = screen_settings;
    static constexpr token_field kStored[] = {
        {nullptr, kColourField, offsetof(S, colours[0]), 1, 0, {1}, false, "1"},
        {nullptr, kColourField, offsetof(S, colours[1]), 1, 0, {2}, false, "2"},
        {nullptr, kColourField, offsetof(S, colours[2]), 1, 0, {3}, false, "3"},
        {nullptr, kDoubleField, offsetof(S, thresholds[0]), 0, 2, {34, list_row::kSlider}},
        {nullptr, kDoubleField, offsetof(S, thresholds[1]), 0, 2, {35, list_row::kSlider}},
        {"using", kShortField, offsetof(S, source), 1, 255, {123, list_row::kPopup}}};
    static constexpr token_field kText[] = {kStored[5],
                                            unlimited(kStored[3], "threshold1", "%8.5f"),
                                            unlimited(kStored[4], "threshold2", "%8.5f"),
                                            kStored[0],
                                            kStored[1],
                                            kStored[2]};
    return handle_settings(token_apply_screen, kStored, kText, gs_settings, mode, channel, header, cursor, alternate);
}

bool proc_pop_art(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    using S = pop_art_settings;
    static constexpr token_field kFields[] = {
        {"using", kShortField, offsetof(S, source), 1, 255, {525, list_row::kPopup}},
        {"scale", kFixedField, offsetof(S, scale), 0.25, 2, {231, list_row::kSlider}, false, "%4.1f"},
        {nullptr, kColourField, offsetof(S, dot), 1, 0, {410}, false, "1"},
        {nullptr, kColourField, offsetof(S, background), 1, 0, {178}, false, "2"},
        {"inverted", kShortField, offsetof(S, inverted), 0, 1, {319}},
        {"contrast", kDoubleField, offsetof(S, contrast), 0, 4, {182, list_row::kSlider}, false, "%8.5f"}};
    return handle_settings(token_pop_art, kFields, kFields, pop_art, mode, channel, header, cursor, alternate);
}
