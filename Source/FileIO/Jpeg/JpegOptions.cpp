/*
 * Lets the user choose how strongly a document is compressed, judging by a preview that really
 * went through a JPEG stream in memory. The dialog works on its own copy of the settings: Choose
 * updates that copy and hands it to SetParams, which encodes the document, decodes it again and
 * shows the result. Within the dialog only OnOk writes the copy back to the shared jpeg_options,
 * so giving up leaves the earlier settings in force.
 */
#include "Source/FileIO/Jpeg/JpegOptions.h"
#include "Source/Core/ResourceHelpers.h"

#include "Platform/Drawing/QuickDraw.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Picture.h"
#include "Source/FileIO/ImageMaps.h"
#include "Source/FileIO/Jpeg/JpegDocument.h"

#include <sstream>

jpeg_quality jpeg_options;

void set_JPEG_options(const jpeg_quality& wanted) {
    jpeg_options = wanted;
    saveNCSAMap = saveCERNMap = saveClientSideMap = false;
}

void CJPEGPreviewCtrl::SetParams(const jpeg_quality& wanted) {
    const WaitCursor wait;
    const ScopedValue quiet(wk_suppress_progress, true); // Escape is for the dialog
    std::stringstream file;
    write_JPEG_pixels(file, doc, wanted);
    canvas* to = Renew();
    JpegReader reader(file);
    std::vector<uint32_t> row(static_cast<size_t>(doc.width));
    const bool good = to && reader.Start();
    // A row that can't be read ends the loop, and the preview is shown with the rows decoded so
    // far.
    for (int y = 0; good && y < doc.height && reader.ReadRow(row.data()); ++y)
        to->color_plane->pb_put(y, 0, doc.width, row.data());
    UpdatePreview();
}

namespace {

class OptionsDialog : public ExportDialog<CJPEGPreviewCtrl> {
public:
    explicit OptionsDialog(canvas& doc) : ExportDialog(196, doc, kPreview) {
        if (!Dialog()) return;
        constexpr int16_t kTitles = 2, kTitleWidth = 76;
        quality = MakeSlider(kQuality, 0, 1, values[0], IndexedString(kTitles, 150), percent_report_proc, kTitleWidth);
        MakeSlider(kSmoothing, 0, 1, values[1], IndexedString(kTitles, 151), percent_report_proc, kTitleWidth);
        SetControlValue(kProgressive, wanted.progressive);
        ShowButton();
        ShowMaps(kFirstMap, kAddress, kProgressive);
        preview.SetParams(wanted);
    }

private:
    enum Item : int16_t {
        kBest = 3,
        kLowest = 6,
        kQuality,
        kSmoothing,
        kProgressive,
        kFirstMap,
        kPreview = 15,
        kAddress
    };
    static constexpr double kLevels[] = {1, 0.8, 0.65, 0.25}; // of the buttons

    // Adding a half rounds shares to the nearest step, with 65536 steps to one: 0.8 gives 52428.8
    // and is kept as 52429. This holds for values that are not negative.
    static Fixed Share(double value) { return static_cast<Fixed>(value * kFixedOne + 0.5); }

    // The button of the next level that is as good.
    void ShowButton() {
        // Climbs from the lowest button while the quality is strictly above the level reached. A
        // quality of 0.7 passes 0.25 and 0.65 and stops at 0.8, so button 4 is on; exactly 0.65
        // stays at button 5. Both sides go through Share, so a quality set by a button compares
        // equal to its level.
        int chosen = kLowest;
        while (chosen > kBest && values[0] > Share(kLevels[chosen - kBest]))
            --chosen;
        for (int16_t item = kBest; item <= kLowest; ++item)
            SetControlValue(item, item == chosen);
    }

    void Choose(int16_t item) override {
        if (item == kProgressive)
            SetControlValue(item, wanted.progressive = !wanted.progressive);
        else if (item >= kBest && item <= kLowest)
            set_slider(quality, Share(kLevels[item - kBest]));
        wanted.quality = values[0] / double{kFixedOne};
        wanted.smoothing = values[1] / double{kFixedOne};
        ShowButton();
        // Progressive storage changes the order of the data in the file, not the picture, so there
        // is nothing new to see.
        if (item != kProgressive) preview.SetParams(wanted);
    }

    bool OnOk() override {
        jpeg_options = wanted;
        KeepMaps();
        return true;
    }

    jpeg_quality wanted = jpeg_options;
    // Computed from wanted, so it must be declared after it.
    Fixed values[2] = {Share(wanted.quality), Share(wanted.smoothing)};
    slider* quality = nullptr;
};

} // namespace

bool JPEG_options(canvas& doc) { return OptionsDialog(doc).DoModal(); }
