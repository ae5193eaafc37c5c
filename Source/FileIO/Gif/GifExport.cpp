/*
 * Turns a document into a table of colours and one index for each pixel, and lets the user choose
 * how, with a preview. The table comes first, from the colour set or from a median cut over a
 * histogram, and then the pixels are matched to it; the preview takes the same two steps as
 * saving. gif_choice carries the settings from one save to the next, and the options dialog works
 * on a copy that it stores when accepted. Between start_create_gif_color_table and
 * end_create_gif_color_table one histogram outlives the single calls, so that several parts can
 * share a table.
 */
#include "Source/FileIO/Gif/GifExport.h"
#include "Source/Core/ResourceHelpers.h"

#include "Source/Colour/ColourSet.h"
#include "Source/Colour/ColourState.h"
#include "Source/Colour/MedianCut.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Picture.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/FileIO/Frames/FrameWindow.h"
#include "Source/FileIO/ImageMaps.h"
#include "Source/Selections/SelectionState.h"

gif_options gif_choice;

namespace {

constexpr int16_t kHistogramBits = 5;
constexpr int kMostBits = 8;
bool gPluginOutput = false; // the histogram holds the parts that share a table

// The table is the smallest power of two that holds the set, up to 256. Five colours give
// bit_width(4) = 3 bits and 8 entries, of which the last three stay black. The caller asks for at
// least two colours, as a single one would come to 0 bits.
gif_colours get_color_table_from_color_set() {
    const std::span<const crec> set = color_set_records();
    gif_colours colours{.bits = std::min(kMostBits, static_cast<int>(std::bit_width(set.size() - 1)))};
    colours.table.resize(size_t{1} << colours.bits);
    for (size_t i = 0; i < std::min(set.size(), colours.table.size()); ++i)
        colours.table[i] = set[i].color & kColourBits;
    return colours;
}

bool count_colours(canvas& doc) {
    if (!init_quantize(kHistogramBits)) return false;
    add_one_part_to_popularity(doc);
    return true;
}

// This also serves when the colour set is wanted but has fewer than two colours; then it cuts to
// the full 8 bits.
std::optional<gif_colours> choose_colours(canvas& doc, const gif_options& options) {
    gif_colours colours{.bits = options.use_color_set ? kMostBits : options.bits};
    colours.table.resize(size_t{1} << colours.bits);
    // With transparency one entry is kept out of the cut: 6 bits make 64 entries, of which 63 are
    // chosen here. make_GIF_colortables fills the last one.
    const auto wanted = static_cast<int16_t>(colours.table.size() - options.transparent);
    // A shared histogram is used as it stands, without counting this document, so each frame and
    // preview gets the same table.
    const bool chosen = ((gPluginOutput && options.global_table) || count_colours(doc)) &&
                        do_median_cut(colours.table.data(), wanted, kHistogramBits);
    if (chosen) keep_rare_colours(std::span(colours.table).first(static_cast<size_t>(wanted)));
    // A shared histogram must survive for the next caller; end_create_gif_color_table frees it.
    if (!gPluginOutput) term_quantize();
    return chosen ? std::optional(colours) : std::nullopt;
}

} // namespace

std::optional<gif_colours> make_GIF_colortables(canvas& doc, const gif_options& options) {
    constexpr uint32_t kWebGrey = 0xC0C0C0;
    std::optional<gif_colours> colours =
        options.use_color_set && n_colors_in_set > 1 ? get_color_table_from_color_set() : choose_colours(doc, options);
    // The last entry is overwritten whatever it held, because ClearIndex counts on transparency
    // being there.
    if (colours && options.transparent)
        colours->table.back() = options.web_grey ? kWebGrey : back_rgb_color & kColourBits;
    return colours;
}

// Pixels get their nearest opaque colour first, and the clear index is laid over them at the end.
// That order lets a document that turns out wholly clear keep its colours.
std::vector<uint8_t> index_pixels(canvas& doc, const gif_colours& colours, const gif_options& options) {
    const auto width = static_cast<size_t>(doc.width);
    // Leaving out the last entry keeps opaque pixels from landing on the clear index, even if
    // their colour equals that of the transparent entry.
    IndexedColours opaque(std::vector(colours.table.begin(), colours.table.end() - options.transparent));
    Ditherer ditherer(opaque, width);
    std::vector<uint8_t> pixels(width * static_cast<size_t>(doc.height));
    std::vector<bool> clear(pixels.size());
    for_composited_rows(doc, [&](int16_t y, std::span<uint32_t> row) {
        const size_t start = static_cast<size_t>(y) * width;
        // The ditherer takes a whole row at once, so it stands outside the loop over the pixels.
        if (options.diffuse) ditherer.Convert(row, &pixels[start]);
        for (size_t x = 0; x < width; ++x) {
            if (!options.diffuse) pixels[start + x] = opaque.Find(row[x]);
            // The top byte grows as a pixel is less selected. With a threshold of 64, a pixel with
            // 63 stays opaque and one with 64 becomes clear.
            clear[start + x] = options.transparent && static_cast<int>(top_byte(row[x])) >= options.threshold;
        }
    });
    if (std::ranges::find(clear, false) == clear.end()) return pixels; // a frame without a selection is whole
    for (size_t i = 0; i < pixels.size(); ++i)
        if (clear[i]) pixels[i] = colours.ClearIndex();
    return pixels;
}

// The choice is replaced as a whole, so what isn't passed here, such as the threshold and the
// delay, returns to its default. A value of 9 for bits means the colour set: it is clamped to 8
// and sets use_color_set.
void set_GIF_options(int16_t bits, bool interlace, bool diffuse, bool transparent, bool web_grey, bool global_table) {
    saveNCSAMap = saveCERNMap = saveClientSideMap = false;
    gif_choice = {.bits = std::clamp<int>(bits, 1, kMostBits),
                  .use_color_set = bits == kMostBits + 1,
                  .diffuse = diffuse,
                  .interlace = interlace,
                  .transparent = transparent,
                  .web_grey = web_grey,
                  .global_table = global_table};
}

// The flag is set only if the histogram could be made; otherwise later tables are counted from
// their own document.
bool start_create_gif_color_table() { return gPluginOutput = init_quantize(kHistogramBits); }

// Counts add to what the histogram already holds, which is how frames sum up to one table. It
// needs a histogram made by init_quantize before.
void add_one_part_to_popularity(canvas& part) {
    for_composited_rows(
        part, [&](int16_t, std::span<uint32_t> row) { add_popularity(row.data(), part.width, kHistogramBits); });
}

void end_create_gif_color_table() {
    term_quantize();
    gPluginOutput = false;
}

// Nothing is redrawn when the canvas or the colours can't be had.
void CGIFPreviewCtrl::SetParams(const gif_options& options) {
    constexpr int kLargest = 7'500'000;
    // Large documents outside a movie are left without a new preview, as each change of an option
    // would convert all pixels again. 3000 by 2500 is just large enough to be skipped.
    if (!doc.frame_stack && doc.width * doc.height >= kLargest) return;
    const WaitCursor wait;
    canvas* to = Renew();
    const std::optional<gif_colours> colours = make_GIF_colortables(doc, options);
    if (!to || !colours) return;
    const std::vector<uint8_t> pixels = index_pixels(doc, *colours, options);
    std::vector<uint32_t> row(static_cast<size_t>(doc.width));
    for (int y = 0; y < doc.height; ++y) {
        for (int x = 0; x < doc.width; ++x) {
            const uint8_t index = pixels[static_cast<size_t>(y) * row.size() + static_cast<size_t>(x)];
            uint32_t colour = colours->table[index];
            // What is transparent shows a grid.
            const bool on_line = x % 8 == 0 || y % 8 == 0;
            // The grid has a line at each eighth row and column, in half the brightness. The mask
            // drops the bit that each channel would shift into the one below it: 0xC0C0C0 becomes
            // 0x606060.
            if (options.transparent && index == colours->ClearIndex() && on_line) colour = colour >> 1 & 0x7F7F7F;
            row[static_cast<size_t>(x)] = colour;
        }
        to->color_plane->pb_put(y, 0, doc.width, row.data());
    }
    UpdatePreview();
}

namespace {

// Hundredths of a second for each frame, rounded to the nearest: a rate of 15 gives 107 / 15 = 7.
int16_t delay_of_movie() { return static_cast<int16_t>((100 + movie_rate() / 2) / movie_rate()); }
int16_t offered_delay = 0; // the delay goes along with the movie until the user has chosen another

// One dialog serves single pictures and animations and hides what doesn't apply. Choose changes
// the copy in wanted, ShowChoice sets all controls from it, and OnOk stores it, so cancelling
// leaves gif_choice as it was.
class OptionsDialog : public ExportDialog<CGIFPreviewCtrl> {
public:
    OptionsDialog(canvas& doc, bool animation) : ExportDialog(194, doc, kPreview), animation(animation) {
        if (!Dialog()) return;
        if (animation) {
            wanted.bits = std::max(wanted.bits, 2); // it has no button for fewer
            // The preview must use the histogram of all frames, not that of the frame on show.
            wanted.global_table = true;
            // An unchanged delay follows the movie: if 7 was offered and accepted last time, a
            // movie at rate 10 now gets 10, while a delay of 20 that the user typed stays.
            if (wanted.delay == offered_delay) wanted.delay = delay_of_movie();
            PutLong(kDelay, wanted.delay), PutLong(kLoopCount, wanted.loop_count);
            SelectItemText(GetHandle(kDelay));
            Hide(kColourCounts);
            HideMaps(kFirstMap, kAddress, kInterlaced);
        } else {
            HideAnimation();
            ShowMaps(kFirstMap, kAddress, kInterlaced);
        }
        // For a movie the pixel format of its file decides, since the frame on show says nothing
        // about the others.
        has_selection =
            animation ? keeps_selections(frame_chan->file->Header().pixel_kind) : is_selection(&doc, nullptr);
        wanted.transparent &= has_selection;
        threshold = MakeSlider(kThreshold, 0, 1, value, IndexedString(116, 2), percent_report_proc);
        ShowChoice();
        preview.SetParams(wanted);
    }

private:
    // The loops and sums below rely on these numbers being consecutive: a button's number less 2
    // is its bits, so item 4 is two bits and item 10 is eight, and items 25 to 28 are disposals 0
    // to 3.
    enum Item : int16_t {
        kPreview = 3,
        kTwoBits,
        kEightBits = 10,
        kColourSet,
        kPlain,
        kDithered,
        kTransparent,
        kWebGrey,
        kBackground,
        kThreshold,
        kInterlaced,
        kDelayLabel = 22,
        kDelay,
        kFirstDisposal = 25,
        kLastDisposal = 28,
        kLoop,
        kLoopCount,
        kLastOfAnimation,
        kFirstMap,
        kColourCounts = 40,
        kAddress,
    };

    // Its items stand in a column at the right. The pop-up takes the place of the buttons for the colours.
    void HideAnimation() {
        FitWindow(ItemArea(Dialog(), kDelayLabel).left);
        for (int16_t item = kDelayLabel; item <= kLastOfAnimation; ++item)
            Hide(item);
        for (int16_t item = kTwoBits; item <= kColourSet; ++item)
            Hide(item);
        for (const int16_t item : {kPlain, kDithered})
            MoveDialogItem(Dialog(), item, ItemArea(Dialog(), item).left, ItemArea(Dialog(), kTwoBits).top);
    }

    void ShowChoice() {
        for (int16_t item = kTwoBits; item <= kEightBits; ++item)
            SetControlValue(item, item - 2 == wanted.bits && !wanted.use_color_set);
        SetControlValue(kColourSet, wanted.use_color_set);
        // The pop-up has the colour set as its ninth choice, behind the 1 to 8 bits.
        SetControlValue(kColourCounts, wanted.use_color_set ? kMostBits + 1 : wanted.bits);
        for (int16_t item = kFirstDisposal; item <= kLastDisposal; ++item)
            SetControlValue(item, item - kFirstDisposal == wanted.disposal);
        SetControlValue(kLoop, wanted.loop);
        for (const int16_t item : {kLoopCount, kLastOfAnimation}) // “0 means for ever”, but only where it repeats
            wanted.loop ? Enable(item) : Disable(item);
        SetControlValue(kPlain, !wanted.diffuse);
        SetControlValue(kDithered, wanted.diffuse);
        SetControlValue(kTransparent, wanted.transparent);
        SetControlValue(kWebGrey, wanted.web_grey);
        SetControlValue(kBackground, !wanted.web_grey);
        SetControlValue(kInterlaced, wanted.interlace);
        has_selection ? Enable(kTransparent) : Disable(kTransparent);
        for (const int16_t item : {kWebGrey, kBackground})
            wanted.transparent ? Enable(item) : Disable(item);
        threshold->disabled = !wanted.transparent;
        draw_slider(threshold);
    }

    void Choose(int16_t item) override {
        if (item >= kTwoBits && item <= kEightBits) wanted.bits = item - 2;
        // Choosing a number of bits also turns the colour set off.
        if (item >= kTwoBits && item <= kColourSet) wanted.use_color_set = item == kColourSet;
        if (item == kColourCounts) {
            const int chosen = GetControlValue(ItemControl(Dialog(), item));
            // The assignment inside the condition is meant: choice 9 turns the set on and keeps
            // the former bits, 1 to 8 turn it off and become the bits.
            if (!(wanted.use_color_set = chosen > kMostBits)) wanted.bits = chosen;
        }
        if (item >= kFirstDisposal && item <= kLastDisposal)
            wanted.disposal = static_cast<uint8_t>(item - kFirstDisposal);
        if (item == kDelayLabel) SelectItemText(GetHandle(kDelay));
        if (item == kLoop) wanted.loop = !wanted.loop;
        if (item == kPlain || item == kDithered) wanted.diffuse = item == kDithered;
        if (item == kTransparent) wanted.transparent = !wanted.transparent;
        if (item == kWebGrey || item == kBackground) wanted.web_grey = item == kWebGrey;
        if (item == kInterlaced) wanted.interlace = !wanted.interlace;
        // A threshold of 0 would make even fully selected pixels clear, as their top byte of 0
        // would reach it.
        if (item == kThreshold) wanted.threshold = std::clamp(value >> 8, 1, 255);
        ShowChoice();
        // This has to follow ShowChoice, which enables the field.
        if (item == kLoop && wanted.loop) SelectItemText(GetHandle(kLoopCount));
        // Interlacing, delay, disposal and loops don't change how a single frame looks, so they
        // don't cost a new conversion.
        if (item < kInterlaced || item == kColourCounts) preview.SetParams(wanted);
    }

    bool OnOk() override {
        if (animation) {
            // The count is read only while looping is on; otherwise 0 replaces the one from last
            // time.
            wanted.loop_count = 0;
            if (!GetShortIText(GetHandle(kDelay), &wanted.delay, 0, INT16_MAX) ||
                (wanted.loop && !GetShortIText(GetHandle(kLoopCount), &wanted.loop_count, 0, INT16_MAX)))
                return false;
            offered_delay = delay_of_movie();
        }
        gif_choice = wanted;
        if (!animation) KeepMaps();
        return true;
    }

    const bool animation;
    gif_options wanted = gif_choice;
    bool has_selection = false;
    // The slider works in 16 bits: 64 becomes 16448, and shifting that down by 8 gives 64 again.
    // It is declared after wanted because it is initialised from it.
    int32_t value = wanted.threshold * 257;
    slider* threshold = nullptr;
};

class PreviewDialog : public CDialogHandler {
public:
    PreviewDialog(canvas& doc, const gif_options& options)
        : CDialogHandler(195, nullptr), preview(doc, Dialog(), kPicture) {
        if (!Dialog()) return;
        Rect area = ItemArea(Dialog(), kPicture);
        // Centres a small document in the area: at 200 pixels in a width of 300, each side moves
        // in by 50. A larger one keeps the whole area.
        InsetRect(&area, std::max(0, (RectWidthOf(area) - doc.width) / 2),
                  std::max(0, (RectHeightOf(area) - doc.height) / 2));
        MoveDialogItem(Dialog(), kPicture, area.left, area.top);
        SizeDialogItem(Dialog(), kPicture, RectWidthOf(area), RectHeightOf(area));
        preview.SetParentCtrl(Dialog(), kPicture);
        preview.SetImageInfo(doc.width, doc.height);
        AddHandler(kPicture);
        preview.SetParams(options);
    }

private:
    static constexpr int16_t kPicture = 2;
    void HandleItem(int16_t) override { preview.UpdatePreview(); }

    CGIFPreviewCtrl preview;
};

} // namespace

bool save_as_GIF_options(canvas& doc) { return OptionsDialog(doc, false).DoModal(); }
bool save_as_GIF_anim_options(canvas& doc) { return OptionsDialog(doc, true).DoModal(); }
void GIF_preview(canvas& doc, const gif_options& options) { PreviewDialog(doc, options).DoModal(); }
