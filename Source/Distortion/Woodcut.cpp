// Turns the picture into a print: a black block that follows its edges, over a few flat colours.
#include "RIPLib/Source/PicDB/DatabaseConversion.h"
#include "RIPLib/Source/PicDB/FloatDatabase.h"
#include "RIPLib/Source/PicDB/PixelDatabase.h"
#include "Source/Colour/ColourSet.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/ToneEffects/EffectPresets.h"
#include "Source/ToneEffects/EffectSources.h"

namespace {

// These values are stored in presets and scripts, and the "source" field accepts just 1 to 2.
enum : int16_t { kFromPicture = 1, kFromColourSet };
constexpr int kMostColours = 256;

// As presets store it.
struct woodcut_preset {
    int16_t black = true, colour = true;
    int16_t colours = 32;
    int16_t source = kFromPicture;
    float edge = 20;          // the size of the details that the block follows
    float erosion = 2;        // how often its edges are worn
    float erosion_edge = 1.5; // and how far
    float heaviness = 0.4f;
} cut;
// Lies outside the preset, which is all that the dialog hands over for storing; scripts carry it
// through token_values.
float colour_edge = 4; // how round the patches of colour are

// The preset must stay the first member: most of kFields gives offsets within woodcut_preset, and
// these hold for token_values only while the preset starts at 0.
struct token_values {
    woodcut_preset preset;
    float colour_edge;
};
using W = woodcut_preset;
constexpr token_field kFields[] = {
    {"black", kShortField, offsetof(W, black), 0, 1, {607, list_row::kCheckBox}},
    {"color", kShortField, offsetof(W, colour), 0, 1, {608, list_row::kCheckBox}},
    {"colors", kShortField, offsetof(W, colours), 2, kMostColours, {613}},
    {"source", kShortField, offsetof(W, source), 1, 2, {535, list_row::kPopup}},
    {"edge", kFloatField, offsetof(W, edge), 1, 100, {609, list_row::kSlider}},
    {"erosion_time", kFloatField, offsetof(W, erosion), 0, 10, {610, list_row::kSlider}},
    {"erosion_edge", kFloatField, offsetof(W, erosion_edge), 1, 10, {611, list_row::kSlider}},
    {"heaviness", kFloatField, offsetof(W, heaviness), 0, 1, {612, list_row::kSlider}},
    {"color_edge", kFloatField, offsetof(token_values, colour_edge), 1, 30, {614, list_row::kSlider}}};

// Grey pixels: black where the block prints. What is darker than its surroundings prints, and so do deep shadows.
picture_database cut_block(const EffectPass& pass, EffectProgress& progress) {
    // Heaviness moves the threshold between 0.3 and 0.6; the default 0.4 gives 0.3 + 0.3 * 0.4 =
    // 0.42. The first transfer then works on the narrow band from 0.39 to 0.45, so that nearly
    // every tone becomes black or white. A higher threshold prints more black.
    constexpr float kEdgesOverTones = 0.75f, kLightest = 0.3f, kRange = 0.3f, kWear = 0.03f;
    const int margin = CPixelDatabase::SoftenSidebearing(cut.edge);
    const Rect around = with_paper_beside(pass, margin), *r = &around;
    const picture_database block = copy_on_paper(pass, around, margin), work = scratch_plane(*pass.target),
                           backup = scratch_plane(*pass.target);
    const float threshold = kLightest + kRange * cut.heaviness;
    const int wears = std::clamp(RoundHalfUp(cut.erosion), 0, 10);
    CFloatDatabase filters;
    convert_to_luminance(block, r, nullptr);
    filters.Highpass(block, work, backup, r, cut.edge, kEdgesOverTones, progress.Stage(0.25f));
    transfer_database(block, r, threshold - kWear, threshold + kWear, nullptr);
    // Each round blurs the block and then steepens the tones between 0.25 and 0.75 again, which
    // rounds off corners and thin details while the edges stay crisp. The rounds share a quarter
    // of the progress; with none, the block stays as it was cut.
    for (int i = 0; i < wears && !progress.Stopped(); ++i) {
        filters.Soften(block, work, r, cut.erosion_edge, progress.Stage(0.25f / static_cast<float>(wears)));
        transfer_database(block, r, 0.25f, 0.75f, nullptr);
    }
    convert_to_pixel(block, r, 0.5f, progress.Stage(0.05f));
    return block;
}

// The colours of the print, and for every colour of five bits a channel the nearest of them.
class Inks {
public:
    // An empty colour set falls back to colours computed from the picture. So there is at least
    // one colour here, which the search for the smallest distance in For needs.
    explicit Inks(const EffectPass& pass) {
        if (cut.source == kFromColourSet)
            for (const auto& record : color_set_records())
                colours_.push_back(record.color);
        if (!colours_.empty()) return;
        colours_.assign(std::clamp<int>(cut.colours, 2, kMostColours), kColourBits);
        compute_color_set_database(copy_on_paper(pass, pass.area, 0), &pass.area, static_cast<int16_t>(colours_.size()),
                                   colours_.data(), nullptr);
    }

    uint32_t For(uint32_t pixel) {
        // The top five bits of each channel form the index: 0xFF8040 gives 31, 16 and 8, which is
        // 0x7C00 + 0x200 + 8 = 0x7E08.
        uint32_t& ink = nearest_[(pixel >> 9 & 0x7C00) | (pixel >> 6 & 0x3E0) | (pixel >> 3 & 0x1F)];
        // An ink is looked up when its cell is first met. The distance is taken from the middle of
        // the cell (0xFF8040 counts as 0xFC8444), so the answer does not depend on which of its
        // pixels came first.
        if (ink == kUnknown)
            ink =
                std::ranges::min(colours_, {}, [=](uint32_t c) { return Distance(c, (pixel & 0xF8F8F8) | 0x040404); }) &
                kColourBits;
        return ink;
    }

private:
    static constexpr uint32_t kUnknown = ~0u;
    // Weighted squares, with green counting most and blue least. The largest sum, 9 * 255 * 255 =
    // 585225, fits an int easily.
    static int Distance(uint32_t one, uint32_t two) {
        const CPixel a(one), b(two);
        const int red = a.Red() - b.Red(), green = a.Green() - b.Green(), blue = a.Blue() - b.Blue();
        return 3 * red * red + 4 * green * green + 2 * blue * blue;
    }

    std::vector<uint32_t> colours_, nearest_ = std::vector<uint32_t>(1 << 15, kUnknown);
};

// Block and patches are made for the area of pass, but the inks come from whole, so that a preview
// of a part shows the same colours as the final print.
bool woodcut_rect(const EffectPass& pass, const EffectPass& whole) {
    picture_database block, colours;
    EffectProgress progress(pass, {3, 176});
    if (cut.black) block = cut_block(pass, progress);
    if (progress.Stopped()) return false;
    std::optional<Inks> inks;
    if (cut.colour) {
        inks.emplace(whole);
        Rect around = pass.area;
        const Rect planes = pass.target->whole();
        const int margin = 2 * CPixelDatabase::SoftenSidebearing(colour_edge);
        InsetRect(&around, -margin, -margin);
        SectRect(&around, &planes, &around);
        colours = copy_on_paper(pass, around, margin);
        // With both parts on and some wear, the stages add up to the 0.85 given to change_rows:
        // 0.25 + 0.25 + 0.05 in cut_block and 0.3 here.
        CPixelDatabase().Soften(pass.target, colours, scratch_plane(*pass.target), &around, colour_edge,
                                progress.Stage(0.3f), false);
        if (progress.Stopped()) return false;
    }
    // Rows start as kColourBits and stay so for a part that is switched off: without a block
    // nothing prints black, and without colours the block prints on plain kColourBits.
    std::vector<uint32_t> open(pass.width(), kColourBits);
    std::vector<uint32_t> flat = open;
    return change_rows(pass, progress, 0.85, [&](int row, std::span<uint32_t> pixels) {
        if (cut.black) block->pb_get(row, pass.area.left, pass.width(), open.data());
        if (inks) colours->pb_get(row, pass.area.left, pass.width(), flat.data());
        for (size_t i = 0; i < pixels.size(); ++i)
            pixels[i] = with_colour(pixels[i], RIP_mix_colors(0, inks ? inks->For(flat[i]) : flat[i],
                                                              static_cast<uint16_t>((open[i] & 255) * 257)));
    });
}

// The preview takes its colours from all that will be printed.
struct WoodcutDialog : PresetDialog {
    explicit WoodcutDialog(const EffectPass& whole)
        : PresetDialog(
              562, whole, [whole](const EffectPass& pass) { return woodcut_rect(pass, whole); }, {'WCPS', cut}, 13,
              15) {
        // The preview reads these globals, so the controls change them while the dialog is open,
        // and cancelling has to put back both.
        RestoreOnCancel(cut);
        RestoreOnCancel(colour_edge);
        AddCheckBox(4, cut.black);
        AddSlider(5, 1, 100, cut.edge, 194, f41_report_proc);
        AddSlider(6, 0, 10, cut.erosion, 195, whole_number_report_proc);
        AddSlider(7, 1, 10, cut.erosion_edge, 196, f41_report_proc);
        AddSlider(8, 0, 1, cut.heaviness, 197, percent_sign_report_proc);
        AddCheckBox(9, cut.colour);
        // The slider ends at 64, while scripts may ask for up to 256 colours.
        AddSlider(10, 2, 64, cut.colours, 198, whole_number_report_proc);
        AddSlider(11, 1, 30, colour_edge, 199, f41_report_proc);
        AddPopup(12, 535, cut.source);
    }
};

void rec_woodcut() {
    const token_values values{cut, colour_edge};
    rec_fields(token_woodcut, kFields, &values);
}

void do_woodcut(bool playback) {
    run_effect({token_woodcut, [](const EffectPass& pass) { return woodcut_rect(pass, pass); }, rec_woodcut,
                ask_with<WoodcutDialog>},
               playback);
}

} // namespace

bool proc_woodcut(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    token_values values{};
    if (!has_own_length(kFields, mode, header) ||
        !handle_fields(token_woodcut, kFields, &values, mode, channel, header, cursor, alternate))
        return false;
    // Reading and printing end here, before the current settings are touched. Playing replaces
    // them, so they also become the ones that the next dialog starts from.
    if (mode != kPlayMode) return true;
    cut = values.preset;
    // values{} starts this at 0. Whatever is not at least 1, even NaN, becomes 1, and 30 is the
    // upper end, as in kFields.
    colour_edge = values.colour_edge >= 1 ? std::min(values.colour_edge, 30.0f) : 1;
    do_woodcut(true);
    return true;
}

EFFECT_COMMAND(Woodcut, do_woodcut(false))
