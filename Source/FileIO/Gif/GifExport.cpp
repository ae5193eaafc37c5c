#include "Source/FileIO/Gif/GifExport.h"
#include "Source/Core/ResourceHelpers.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Colour/ColourState.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Picture.h"
#include "Source/FileIO/ExportPreview.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/Cursors.h"

gif_options gif_choice;

indexed_picture make_indexed_picture(canvas& doc, const gif_options& options) {
    const auto width = static_cast<size_t>(doc.width);
    std::vector<uint32_t> row(width);
    const auto for_rows = [&](auto take) {
        composite_start();
        for (int16_t y = 0; y < doc.height; ++y) {
            pb_get_composited(&doc, y, 0, doc.width, row.data(), false);
            take(static_cast<size_t>(y));
        }
    };
    ColourHistogram histogram;
    for_rows([&](size_t) { histogram.Add(row); });
    std::vector<uint32_t> chosen = histogram.ChooseColours(options.Colours() - options.transparent);
    constexpr uint32_t kWebGrey = 0xC0C0C0;
    indexed_picture picture;
    picture.colours = chosen;
    picture.colours.resize(static_cast<size_t>(options.Colours()));
    if (options.transparent) picture.colours.back() = options.web_grey ? kWebGrey : back_rgb_color & 0xFFFFFF;

    const IndexedColours colours(std::move(chosen));
    Ditherer ditherer(colours, width);
    picture.pixels.resize(width * static_cast<size_t>(doc.height));
    for_rows([&](size_t y) {
        uint8_t* to = &picture.pixels[y * width];
        if (options.diffuse) ditherer.Convert(row, to);
        for (size_t x = 0; x < width; ++x) {
            if (!options.diffuse) to[x] = colours.Find(row[x]);
            if (options.transparent && static_cast<int>(row[x] >> 24) >= options.threshold)
                to[x] = options.ClearIndex();
        }
    });
    return picture;
}

namespace {

class Preview : public ExportPreview {
public:
    using ExportPreview::ExportPreview;

    void Show(const gif_options& options) {
        constexpr int kLargest = 7'500'000;
        if (doc.width * doc.height >= kLargest) return;
        const WaitCursor wait;
        canvas* to = Renew();
        if (!to) return;
        const indexed_picture picture = make_indexed_picture(doc, options);
        std::vector<uint32_t> row(static_cast<size_t>(doc.width));
        for (int y = 0; y < doc.height; ++y) {
            for (int x = 0; x < doc.width; ++x) {
                const uint8_t index = picture.pixels[static_cast<size_t>(y) * row.size() + static_cast<size_t>(x)];
                uint32_t colour = picture.colours[index];
                // What is transparent shows a grid.
                const bool on_line = x % 8 == 0 || y % 8 == 0;
                if (options.transparent && index == options.ClearIndex() && on_line) colour = colour >> 1 & 0x7F7F7F;
                row[static_cast<size_t>(x)] = colour;
            }
            to->color_plane->pb_put(y, 0, doc.width, row.data());
        }
        UpdatePreview();
    }
};

class OptionsDialog : public CDialogHandler {
public:
    explicit OptionsDialog(canvas& doc) : CDialogHandler(194, nullptr), preview(doc, Dialog(), kPreview) {
        if (!Dialog()) return;
        has_selection = is_selection(&doc, nullptr);
        wanted.transparent &= has_selection;
        threshold = MakeSlider(kThreshold, 0, 1, value, IndexedString(116, 2), percent_report_proc);
        AddHandler(kPreview);
        ShowChoice();
        preview.Show(wanted);
    }

private:
    enum Item : int16_t {
        kPreview = 3,
        kTwoBits,
        kEightBits = 10,
        kPlain = 12,
        kDithered,
        kTransparent,
        kWebGrey,
        kBackground,
        kThreshold,
        kInterlaced,
    };

    void ShowChoice() {
        for (int16_t item = kTwoBits; item <= kEightBits; ++item)
            SetControlValue(item, item - 2 == wanted.bits);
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

    void HandleItem(int16_t) override {
        const PortGuard port(GetDialogPort(Dialog()));
        preview.UpdatePreview();
    }

    DialogChoice OnEvent(int16_t item, const EventRecord& event) override {
        const PortGuard port(GetDialogPort(Dialog()));
        EventRecord local = event;
        GlobalToLocal(&local.where);
        if (item == kPreview) {
            preview.DoPreviewMouse(local);
            return DialogChoice::None;
        }
        if (item >= kTwoBits && item <= kEightBits) wanted.bits = item - 2;
        if (item == kPlain || item == kDithered) wanted.diffuse = item == kDithered;
        if (item == kTransparent) wanted.transparent = !wanted.transparent;
        if (item == kWebGrey || item == kBackground) wanted.web_grey = item == kWebGrey;
        if (item == kInterlaced) wanted.interlace = !wanted.interlace;
        if (item == kThreshold) wanted.threshold = std::clamp(value >> 8, 1, 255);
        ShowChoice();
        if (item != kInterlaced) preview.Show(wanted);
        return DialogChoice::None;
    }

    bool OnOk() override {
        gif_choice = wanted;
        return true;
    }

    gif_options wanted = gif_choice;
    bool has_selection = false;
    int32_t value = wanted.threshold * 257;
    slider* threshold = nullptr;
    Preview preview;
};

} // namespace

bool save_as_GIF_options(canvas& doc) { return OptionsDialog(doc).DoModal(); }
