/*
 * Makes a paper from an area of the document. do_capture_texture finds the area and asks for a
 * name and a crossfade; capture_texture turns the pixels into grey cells whose edges meet when the
 * paper repeats, spread_greys widens their contrast, and keep_paper stores them. The crossfade is
 * remembered in chosen_crossfade for the next capture.
 */
#include "Source/ContentLibraries/PaperCapture.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Text.h"
#include "Source/ContentLibraries/ItemCapture.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/PaperLibrary.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/NameDialog.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/Picture.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Workspaces/WorkspaceElements.h"

#include <algorithm>
#include <cstring>

namespace {

int chosen_crossfade = 16; // of the last capture

class PaperName : public NameDialog {
public:
    PaperName() : NameDialog(98, message_text(kUntitledMessage)) {
        if (!Dialog()) return;
        constexpr int16_t kCrossfade = 4, kTitleWidth = 84;
        MakeSlider(kCrossfade, 0, 100, crossfade, IndexedString(2, 66), integer_pixels_report_proc, kTitleWidth);
    }

private:
    bool OnOk() override {
        if (!NameDialog::OnOk()) return false;
        // Rounds to whole pixels: 16.5 becomes 17. A name that is refused leaves the last choice
        // as it was.
        chosen_crossfade = (crossfade + kFixedOne / 2) / kFixedOne;
        return true;
    }

    Fixed crossfade = chosen_crossfade * kFixedOne;
};

// The weights add up to 100 and the 50 rounds, so white stays 255 and pure green becomes 150.
uint8_t grey(uint32_t pixel) {
    return static_cast<uint8_t>(((pixel >> 16 & 255) * 30 + (pixel >> 8 & 255) * 59 + (pixel & 255) * 11 + 50) / 100);
}

} // namespace

// The paper is smaller than the area by the blended strip: 200 by 100 with a crossfade of 16 gives
// 184 by 84.
PaperCells capture_texture(picture& from, const Rect& rect, int crossfade) {
    constexpr Fixed kQuarterTurn = 102944;
    const int width = rect.right - rect.left, height = rect.bottom - rect.top;
    // At most half of each side, so that the strip at the far end is never itself blended while it
    // is being read. Zero skips the loop below, and with it the division by blended.
    const int blended = std::min({crossfade, width / 2, height / 2});
    std::vector<uint32_t> pixels(static_cast<size_t>(width) * static_cast<size_t>(height));
    for (int row = 0; row < height; ++row)
        read_wet_combined(&from, {false, rect.top + row, rect.left, width}, &pixels[static_cast<size_t>(row) * width]);
    std::vector<uint8_t> cells(pixels.size());
    std::ranges::transform(pixels, cells.begin(), grey);

    // What would lie behind the edge fades into the start of each row, then of each column.
    const auto blend = [&](int length, int lines, int step, int line_step) {
        for (int i = 0; i < blended; ++i) {
            // The weight is the squared cosine, in 16.16: full at i = 0, about half at 8 of 16,
            // and close to nothing at the end. The first cell thus becomes the one that followed
            // the paper's last cell in the picture, and the seam runs on.
            const int64_t fade = FracCos(i * kQuarterTurn / blended) >> 14, weight = fade * fade >> 16;
            for (int line = 0; line < lines; ++line) {
                uint8_t& cell = cells[static_cast<size_t>(i * step + line * line_step)];
                const int behind = cells[static_cast<size_t>((length - blended + i) * step + line * line_step)];
                cell = static_cast<uint8_t>(cell + (((behind - cell) * weight + kFixedOne / 2) >> 16));
            }
        }
    };
    blend(width, height, 1, width);
    // Works on the result of the first pass, so the corner is blended in both directions.
    blend(height, width, width, 1);

    PaperCells paper{width - blended, height - blended, {}};
    for (int row = 0; row < paper.rows; ++row) {
        const auto start = cells.begin() + row * width;
        paper.cells.insert(paper.cells.end(), start, start + paper.columns);
    }
    return paper;
}

// Needs at least one cell. The outer hundredth at each end is ignored when the limits are sought:
// with limits of 100 and 150, a cell of 100 becomes 0, 125 becomes 127 and 150 becomes 255, and
// whatever lies outside is clamped.
void spread_greys(PaperCells& paper) {
    std::vector<uint8_t> sorted = paper.cells;
    std::ranges::sort(sorted);
    const size_t few = sorted.size() / 100;
    int darkest = sorted[few], lightest = sorted[sorted.size() - 1 - few];
    // Lines that cover less than a hundredth of the area vanish between the limits, so the true
    // extremes are taken instead. If these are equal too, the area is even and stays as it is.
    if (darkest == lightest) darkest = sorted.front(), lightest = sorted.back(); // thin lines
    if (darkest == lightest) return;
    constexpr int kHardlySeen = 16; // which stays fainter, or an even wash would turn into bars
    // Limits of 100 and 104 are spread only to 96 and 159.
    const int range = std::max(lightest - darkest, kHardlySeen);
    for (uint8_t& cell : paper.cells)
        cell = static_cast<uint8_t>(std::clamp(((2 * cell - darkest - lightest) * 255 / range + 255) / 2, 0, 255));
}

bool save_texture(const PaperCells& paper, const std::string& name) { return store_paper(name, pack_paper(paper)); }

// False if the name may not be taken or the saving failed; the alert here is for the second case.
bool keep_paper(const PaperCells& paper, const std::string& name) {
    enum : int16_t { kReplacePaper = 97, kNotAdded = 562 };
    if (!may_take_name(LibraryKind::Papers, name, kReplacePaper)) return false;
    const bool saved = save_texture(paper, name);
    if (saved)
        change_paper_lib();
    else
        stop_alert(kNotAdded);
    return saved;
}

bool paper_library_takes_more() {
    constexpr int16_t kLockedOrFull = 563;
    const int16_t volume = current_library(LibraryKind::Papers).vRefNum;
    if (free_space(volume) > 0 && !is_locked_by_hw(volume)) return true;
    stop_alert(kLockedOrFull);
    return false;
}

void do_capture_texture() {
    canvas* doc = canvas::main_buffer;
    bool is_rect = false;
    const bool selected = is_selection(doc, &is_rect);
    // A paper is a full grid of cells, so a selection of another shape is turned down.
    if (!doc || (selected && !is_rect)) return;
    // Asked before the dialog, so that nobody names a paper that cannot be stored.
    if (!paper_library_takes_more()) return;
    const OwnedLayer paint = is_floating(doc) ? copy_selected(*doc, false) : nullptr;
    if (is_floating(doc) && !paint) return;
    // A floating selection is captured from its own copy, a resting one by its rectangle, and
    // without either the whole document is taken. The copy must live until capture_texture has
    // read it, as from refers to it.
    const Rect area = paint ? paint->bounds : selected ? doc->effect_rect : doc->bounds;
    picture& from = paint ? static_cast<picture&>(*paint) : *doc;
    PaperName dialog;
    if (!dialog.DoModal()) return;
    PaperCells paper = capture_texture(from, area, chosen_crossfade);
    spread_greys(paper);
    // The same key stores the paper and then selects it in the library.
    const std::string name = new_key(LibraryKind::Papers, dialog.name);
    if (keep_paper(paper, name)) goto_library_item(LibraryKind::Papers, name);
}
