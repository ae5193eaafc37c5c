/*
 * Shows what is selected in an open chooser, as a picture with a few words. A new selection only
 * sets a time; run calls updatePreview after each wait, and when the time has come the program may
 * draw the preview itself. Otherwise a picture from the program or from the file goes to the pane,
 * which owns it from then on.
 */
#include "Platform/Dialogs/Chooser.h"

#include "Platform/Basics/Time.h"
#include "Platform/Controls/ControlRecord.h"
#include "Platform/Drawing/Images.h"

#include <algorithm>

constexpr uint32_t kPreviewTicks = 12; // the selection rests so long before a picture is read
constexpr int kPreviewSide = 480;      // no more of it is kept, and no preview is larger

struct ChooserPreview : Control {
    ChooserPreview(WindowRef owner, const Rect& place) : Control(owner, place) {}
    void draw() override {
        Look::well(bounds, {});
        Rect room = bounds;
        InsetRect(&room, 8, 8);
        if (image) {
            const int width = static_cast<int>(CGImageGetWidth(image)),
                      height = static_cast<int>(CGImageGetHeight(image));
            // At most a square: the words go below.
            const double scale = std::min({1.0, double(RectWidthOf(room)) / width, double(RectWidthOf(room)) / height});
            Rect place;
            // In a pane 180 wide the room is 164, so an image of 328 by 164 is halved to 164 by
            // 82. Smaller ones aren't enlarged. One of 480 by 1 would shrink to no height at all,
            // hence the least of 1.
            const int wide = std::max(1, static_cast<int>(width * scale)),
                      high = std::max(1, static_cast<int>(height * scale));
            const int left = (room.left + room.right - wide) / 2;
            SetRect(&place, left, room.top, left + wide, room.top + high);
            DrawImageInWindow(window, place, image, false);
            room.top = static_cast<int16_t>(place.bottom + 8);
        }
        Look::paragraph(room, words, Look::panelFont(), Look::colours().quiet, Look::Align::centre);
    }
    // The pane takes no clicks itself; pressOwnItem passes them on when the program has a preview
    // procedure.
    ControlPartCode partAt(Point) const override { return kControlNoPart; }
    // Takes over the picture, so the caller must not release it. Null leaves the words alone in
    // the pane.
    void show(CGImageRef picture, std::string text) {
        if (image) CGImageRelease(image);
        image = picture;
        words = std::move(text);
        refresh();
    }
    ~ChooserPreview() override {
        if (image) CGImageRelease(image);
    }
    CGImageRef image = nullptr;
    std::string words;
};

void NavChooser::makePreview() {
    ControlRef pane = nullptr;
    MakeControl<ChooserPreview>(&pane, window, &record.previewRect);
    preview = static_cast<ChooserPreview*>(pane);
}

// Each further change puts the time off again, so that running through a list by key doesn't read
// every file on the way.
void NavChooser::previewSoon() { previewDue = TickCount() + kPreviewTicks; }

void NavChooser::updatePreview() {
    if (previewDue == 0 || TickCount() < previewDue) return;
    previewDue = 0;
    const std::vector<const FolderItem*> chosen = files->selection();
    call(kNavCBAdjustPreview);
    if (previewProc && previewProc(&record, data)) return;
    if (!preview) return;
    if (chosen.size() != 1)
        return preview->show(nullptr, chosen.empty() ? "" : std::to_string(chosen.size()) + " files");
    std::string words = chosen[0]->name + "\n" + ReadableTime(chosen[0]->modified);
    CGImageRef image = nullptr;
    if (!chosen[0]->isFolder) {
        words += "\n" + ReadableSize(chosen[0]->size);
        // Taken out of the record, so that it can't appear again with the next file. It is this
        // function's to kill once the pixels are copied.
        const PicHandle own = std::exchange(record.previewPicture, nullptr);
        const std::string path = files->pathOf(*chosen[0]);
        // A picture from the program goes before the file's own. Without pixels the pane still
        // gets name, time and size.
        if (const auto pixels = own                         ? PixelsFromPicture(own)
                                : IsTooLargeToPreview(path) ? std::nullopt
                                                            : ReadImageFile(path, kPreviewSide)) {
            image = CGImageFromPixels(pixels->pixels.data(), pixels->width, pixels->height, pixels->width);
            if (!own)
                words += "\n" + std::to_string(pixels->wholeWidth) + " \u00D7 " + std::to_string(pixels->wholeHeight) +
                         " pixels";
        }
        if (own) KillPicture(own);
    }
    preview->show(image, words);
}
