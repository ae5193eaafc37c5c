/*
 * Moves the colours of a picture towards a target by matching the mean and the spread of one
 * lightness and two colour channels. Pixels are first counted by ChannelCounts, then MatchChannels
 * turns the resulting statistics and a scheme into a table for each channel, and the rows are
 * converted, looked up and converted back. A scheme comes from the built-in table, from an open
 * document or from the sliders of a dialog. The dialog's settings outlast it in mc, while
 * MatchSources keeps measured documents for the length of one command.
 */
#include "Source/autopainting/ColourMatch.h"

#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Program/MenuNames.h"
#include "Source/Shell/DocumentMenus.h"
#include "Source/ToneEffects/EffectDialog.h"

#include <map>

// The results take the places of red, green and blue: lightness from 16 to 235, the two colour
// channels around 128 from 16 to 240. Pure red becomes 81, 91, 240.
uint32_t RGB2YCbCr(uint32_t pixel) {
    constexpr float kLevel = 1.0f / 255;
    const float r = (pixel >> 16 & 255) * kLevel, g = (pixel >> 8 & 255) * kLevel, b = (pixel & 255) * kLevel;
    const auto level = [](double sum, int range, int zero) {
        // The cast cuts towards zero and the zero point is added afterwards, so sums below zero
        // come out rounded up: -37.856 becomes -37, and with 128 added 91.
        return static_cast<uint32_t>(static_cast<int>(static_cast<float>(sum) * range + 0.5) + zero);
    };
    return with_colour(pixel, level(0.299 * r + 0.5876 * g + 0.114 * b, 219, 16) << 16 |
                                  level(-0.169 * r - 0.331 * g + 0.5 * b, 224, 128) << 8 |
                                  level(0.5 * r - 0.419 * g - 0.081 * b, 224, 128));
}

uint32_t YCbCr2RGB(uint32_t pixel) {
    const CPixel p(pixel);
    // The factors undo the ranges above: 0.00456621 is 1/219, and 0.004464285 is 1/224.
    const double y = static_cast<float>((p.Red() - 16) * 0.00456621) * 0.9994;
    const auto cb = static_cast<float>((p.Green() - 128) * 0.004464285),
               cr = static_cast<float>((p.Blue() - 128) * 0.004464285);
    const auto level = [](double value) {
        // Shifted channels can describe colours that RGB does not have. Lightness 235 with a last
        // channel of 240 gives a red of about 434; without the clamp it would spill into the
        // neighbouring bytes when shifted.
        return static_cast<uint32_t>(std::clamp(static_cast<int>(value * 255 + 0.5), 0, 255));
    };
    return with_colour(pixel, level(y - 0.0007 * cb + 1.4021 * cr) << 16 | level(y - 0.3435 * cb - 0.7137 * cr) << 8 |
                                  level(y + 1.7724 * cb + 0.0014 * cr));
}

namespace {

// Keeps counts per level instead of pixels, so a picture of any size can be added row by row and
// the statistics still come out exact.
class ChannelCounts {
public:
    void Add(std::span<const uint32_t> pixels) {
        // The buffer is a member so that it need not be allocated anew for each row, and it leaves
        // the caller's pixels as they were.
        converted_.resize(pixels.size());
        std::ranges::transform(pixels, converted_.begin(), [](uint32_t pixel) { return RGB2YCbCr(pixel); });
        for (const uint32_t pixel : converted_) {
            const CPixel p(pixel);
            ++counts_[0][p.Red()], ++counts_[1][p.Green()], ++counts_[2][p.Blue()];
        }
        total_ += pixels.size();
    }

    ColourStatistics Statistics() const {
        // At least 1, so that without pixels mean and deviation are 0 instead of a division by
        // zero.
        const double pixels = std::max<size_t>(1, total_);
        ColourStatistics found;
        for (int c = 0; c < 3; ++c) {
            double sum = 0, squares = 0;
            for (int level = 0; level < 256; ++level)
                sum += double(level) * counts_[c][level];
            const double mean = sum / pixels;
            // Needs a second loop because the mean must be known first. Half the pixels at 100 and
            // half at 120 give a mean of 110 and a deviation of 10.
            for (int level = 0; level < 256; ++level)
                squares += (level - mean) * (level - mean) * counts_[c][level];
            found[c] = {mean, std::sqrt(squares / pixels)};
        }
        return found;
    }

private:
    uint32_t counts_[3][256] = {};
    size_t total_ = 0;
    std::vector<uint32_t> converted_;
};

// Takes pixels that have the statistics `own` towards a scheme.
class MatchChannels {
public:
    MatchChannels(const ColourStatistics& own, const UnderpaintingColorScheme& scheme) {
        for (int c = 0; c < 3; ++c) {
            const double weight = c ? scheme.colourWeight : scheme.lumWeight,
                         spread = c ? scheme.colourSpread : scheme.lumSpread;
            // A weight of 0 keeps the channel's own value and 1 takes the scheme's; the spread
            // then scales the deviation. With an own mean of 100 and deviation 20, an aim of 120
            // and 40, weight 0.5 and spread 1, the goal is 110 and 30. The gain is 1.5, and level
            // 140 goes to 40 * 1.5 + 110 = 170.
            const auto [mean, deviation] = own[c];
            const ChannelStatistics aim{std::lerp(mean, scheme.aim[c].mean, weight),
                                        std::lerp(deviation, scheme.aim[c].deviation, weight) * spread};
            // A channel of one even level has no deviation to divide by. Its only level equals the
            // mean, so the gain does not matter and it simply moves to the new mean.
            const double gain = aim.deviation / (deviation >= 0.00001 ? deviation : 1);
            // One differing channel is enough to make the whole conversion necessary.
            changes_ |= aim != own[c];
            for (int level = 0; level < 256; ++level)
                tables_[c][level] = Truncate<uint8_t>((level - mean) * gain + aim.mean + 0.5);
        }
    }

    // In three loops, so that the two conversions become vector code.
    void operator()(int, std::span<uint32_t> pixels) const {
        if (!changes_) return; // the way there and back alone would cost a level or two
        std::ranges::transform(pixels, pixels.begin(), [](uint32_t pixel) { return RGB2YCbCr(pixel); });
        for (uint32_t& pixel : pixels) {
            const CPixel p(pixel);
            pixel = with_colour(pixel, tables_[0][p.Red()] << 16 | tables_[1][p.Green()] << 8 | tables_[2][p.Blue()]);
        }
        std::ranges::transform(pixels, pixels.begin(), [](uint32_t pixel) { return YCbCr2RGB(pixel); });
    }

private:
    uint8_t tables_[3][256];
    bool changes_ = false;
};

} // namespace

// The whole area has to be read before there is an answer, so a match goes over its rows twice:
// here to measure them, then in change_rows. Pixels are counted as on_paper gives them.
ColourStatistics GetChannelStatistics(const EffectPass& pass) {
    ChannelCounts counts;
    read_rows(pass, {}, [&](int, std::span<uint32_t> pixels) {
        for (uint32_t& pixel : pixels)
            pixel = on_paper(pass, pixel);
        counts.Add(pixels);
    });
    return counts.Statistics();
}

bool MatchColourToPreset(const UnderpaintingColorScheme& scheme, const EffectPass& pass, bool show_progress) {
    // The tables are complete before the first row changes; otherwise colours already matched
    // would be measured along with the old ones.
    return change_rows(pass, show_progress ? ProgressTitle{234, kTextList} : ProgressTitle{},
                       MatchChannels(GetChannelStatistics(pass), scheme));
}

namespace {

// Built-in schemes have the numbers 2 to 7, one for each row of the table.
constexpr int kFirstScheme = 2;
// A row gives mean and deviation for each channel, in the levels of RGB2YCbCr, then weight and
// spread for lightness and for colour. The third row has weights of 0 and spreads of 2: the
// picture keeps its own means, and its deviations are doubled.
constexpr UnderpaintingColorScheme kSchemes[] = {
    {{{{111.4037810661, 36.30686216401}, {124.382414976094, 9.70083681675049}, {124.29130778891, 9.5026372839464}}},
     0.75,
     0.75,
     0.75,
     2},
    {{{{82.3737154712823, 51.7229824654033},
       {115.873826151907, 13.064335062842},
       {138.543912506315, 9.77789618644257}}},
     1,
     1.25,
     0.75,
     1.25},
    {{{{119.353464059989, 60.030034133957}, {117.173625632828, 20.4352415393793}, {139.407546959309, 19.535069064227}}},
     0,
     2,
     0,
     2},
    {{{{162.974176046346, 43.1948381383691},
       {124.269666421809, 13.2431741130442},
       {130.437686044636, 12.9935756212946}}},
     1,
     1,
     1,
     1},
    {{{{175.105090166641, 30.351248789026},
       {112.796376505761, 4.84840914060306},
       {139.236230906457, 4.08473023273418}}},
     0.75,
     1.5,
     0.75,
     0.75},
    {{{{131.209888026204, 44.7572153695923},
       {108.02810939876, 10.1591377691338},
       {139.983916401823, 7.42308156225341}}},
     1,
     1,
     1,
     1.5}};

ColourStatistics statistics_of(canvas& doc) { return GetChannelStatistics({&doc, &doc, doc.whole()}); }

// Kept from one use of the dialog to the next. The starting values change nothing, as the weights
// and the additions to the spreads are 0. The source counts from 1, like the items of the popup.
struct match_settings {
    double colour = 0, colour_spread = 0, lightness = 0, lightness_spread = 0, amount = 1;
    int16_t source = 1;
} mc;

class MatchSources {
public:
    MatchSources() {
        for (const UmbrEditArea* area : windows_on_menu)
            if (canvas* doc = area->GetCanvas(); doc && !(doc->flags & kCruiserCloneReference))
                documents.push_back(doc);
        // The remembered source may point past the documents that are open now: 4 becomes 2 when
        // there are two. The inner maximum keeps the upper bound from falling below the lower one
        // when there are none, which std::clamp does not allow.
        mc.source = static_cast<int16_t>(std::clamp<int>(mc.source, 1, std::max<int>(1, documents.size())));
    }

    bool mc_rect(const EffectPass& pass) {
        // Measuring reads a whole document, and the dialog and the final pass both use this
        // worker, so each source is measured once. Its statistics also stay those from before the
        // change if it is the picture being changed.
        const auto [measured, is_new] = measured_.try_emplace(mc.source);
        if (is_new) measured->second = statistics_of(*documents[mc.source - 1]);
        // The amount scales all four settings towards no change. At 0.5, a lightness of 0.8 gives
        // a weight of 0.4, and a spread of -1 a factor of 0.5. At 0 the weights are 0 and the
        // factors 1, and MatchChannels leaves the pixels untouched.
        return MatchColourToPreset({measured->second, mc.lightness * mc.amount, 1 + mc.amount * mc.lightness_spread,
                                    mc.colour * mc.amount, 1 + mc.amount * mc.colour_spread},
                                   pass, true);
    }

    std::vector<canvas*> documents;

private:
    std::map<int, ColourStatistics> measured_;
};

struct MatchDialog : EffectDialog {
    enum Item : int16_t { kReset = 3, kPreview, kSource = 6 };

    MatchDialog(const EffectPass& pass, const EffectWorker& work, const MatchSources& sources)
        : EffectDialog(550, pass, work, {kPreview}) {
        if (!Dialog()) return;
        // Comes before the controls are added, which are bound to mc itself and change it
        // directly.
        RestoreOnCancel(mc);
        Popup& popup = AddPopup(kSource, 211, mc.source);
        // Added in the order of sources.documents, since mc_rect uses the chosen item, less 1, as
        // the index there.
        for (const canvas* doc : sources.documents)
            append_menu_name(popup.menu, doc->getNameOnDisk().UTF8());
        popup.Modify();
        recheck_popup(&popup, false);
        AddSlider(7, 0, 1, mc.colour, 183, percent_sign_report_proc);
        AddSlider(8, -1, 1, mc.colour_spread, 65, percent_sign_report_proc);
        AddSlider(9, 0, 1, mc.lightness, 34, percent_sign_report_proc);
        AddSlider(10, -1, 1, mc.lightness_spread, 65, percent_sign_report_proc);
        AddSlider(11, 0, 1, mc.amount, 18, percent_sign_report_proc);
    }
    bool Hit(int16_t item, const EventRecord&) override {
        // Puts the sliders' values back to their defaults but keeps the chosen document.
        if (item == kReset) mc = {.source = mc.source};
        return item == kReset;
    }
};

} // namespace

ColourStatistics ColoursOfDocument(int scheme) {
    // A number below the first document's wraps round to a huge one, so the single comparison
    // rejects it too. The answer is then empty statistics, which DoColorMatch recognises.
    const size_t document = scheme - kFirstDocumentScheme;
    return document < windows_on_menu.size() ? statistics_of(*windows_on_menu[document]->GetCanvas())
                                             : ColourStatistics();
}

bool DoColorMatch(const EffectPass& pass, int scheme) {
    // Unsigned for the same reason: schemes 0 and 1 wrap round and are not taken for built-in
    // ones. Scheme 7 gives 5, the last row; 8 gives 6 and is tried as a document.
    const size_t built_in = scheme - kFirstScheme;
    if (built_in < std::size(kSchemes)) return MatchColourToPreset(kSchemes[built_in], pass);
    const ColourStatistics aim = ColoursOfDocument(scheme);
    // Having nothing to match counts as success, and the picture stays as it is.
    return aim == ColourStatistics() || MatchColourToPreset({aim}, pass);
}

// Lets a handful of colours follow a built-in scheme; with any other number they stay as they are.
// They are measured among themselves and not as part of a picture.
void MatchSample(std::span<uint32_t> colours, int scheme) {
    const size_t built_in = scheme - kFirstScheme;
    if (built_in >= std::size(kSchemes)) return;
    ChannelCounts counts;
    counts.Add(colours);
    MatchChannels(counts.Statistics(), kSchemes[built_in])(0, colours);
}

static void do_match_color() {
    constexpr int16_t kMatchPalette = 343; // names the undo step; there is no token
    MatchSources sources;
    if (sources.documents.empty()) return;
    // Refers to sources, which therefore has to outlive both the dialog and apply_effect. Sharing
    // it lets the final pass reuse what the preview has measured.
    const EffectWorker work = [&](const EffectPass& rows) { return sources.mc_rect(rows); };
    const auto agrees = [&](EffectPass& pass) { return MatchDialog(pass, work, sources).DoModal(); };
    // Nothing is applied when no target comes back.
    if (const auto pass = choose_effect_target(false, agrees))
        apply_effect({.command = kMatchPalette, .work = work, .in_scripts = false}, *pass);
}

EFFECT_COMMAND(MatchPalette, do_match_color())
