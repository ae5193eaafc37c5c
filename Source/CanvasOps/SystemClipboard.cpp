/*
 * Exchanges pictures and text between the program's own clipboard and that of the desktop.
 * Outward, promise_picture offers a picture without drawing it, and KeepPromise draws it when
 * another program asks. Inward, update_private_scrap compares the desktop clipboard with
 * known_scrap and, when it is a new one, takes over text or outlines at once, but leaves a picture
 * there until read_copied_picture fetches it. Whatever writes to the desktop must bring
 * known_scrap up to date, or the program's own content would be taken for another's.
 */
#include "Source/CanvasOps/SystemClipboard.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Exchange/Scrap.h"
#include "RIPLib/Source/Combine/ColourModels.h"
#include "Source/CanvasOps/ClipboardCommands.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/NewPicture.h"

// True from promise_picture until the promise is called in or another clipboard takes its place.
bool private_scrap_write = false;

namespace {

ScrapRef known_scrap = nullptr; // the clipboard as this program last saw it

ScrapRef CurrentScrap() {
    ScrapRef scrap = nullptr;
    return GetCurrentScrap(&scrap) == noErr ? scrap : nullptr;
}

// One error is told to the user, others stay silent. On false, callers write nothing.
bool zero_mac_scrap() {
    constexpr OSStatus kTooManyFilesOpen = -42;
    constexpr int16_t kCannotClear = 18;
    const OSStatus error = ClearCurrentScrap();
    if (error == kTooManyFilesOpen) stop_alert(kCannotClear);
    return error == noErr;
}

ImagePixels ForDesktop(const Rect& area, std::vector<uint32_t> pixels) {
    // Has to be worked out before the pixels are moved away in the return. With every top byte at
    // 255, the picture goes out as one without alpha.
    const bool hasAlpha = std::ranges::any_of(pixels, [](uint32_t pixel) { return top_byte(pixel) != 255; });
    return {
        .width = RectWidthOf(area), .height = RectHeightOf(area), .pixels = std::move(pixels), .hasAlpha = hasAlpha};
}

// A picture for other programs: colours on the paper of new pictures, and how much of each is covered.
struct ForOthers {
    explicit ForOthers(const Rect& area)
        : area(area), pixels(static_cast<size_t>(RectHeightOf(area)) * RectWidthOf(area), new_picture.paper_color),
          cover(pixels.size()) {}

    // The layer and what floats on it. Only where its transparency masks a layer does that count.
    void Lay(layer& item) {
        // Top bytes in a layer tell how clear a pixel is, 255 being wholly clear. Without such a
        // mask, the layer covers its whole rectangle.
        const bool masked = item.mask_on && !item.mask_inverted;
        const int width = RectWidthOf(item.bounds);
        std::vector<uint32_t> row(width);
        {
            // The method is changed just for the setup and comes back at the end of the block.
            const ScopedValue<int16_t> method(item.method, masked ? int16_t{kCombineDefault} : item.method);
            paper_combine_setup(item);
        }
        for (int y = item.bounds.top; y < item.bounds.bottom; ++y) {
            read_shown(item, {false, y, item.bounds.left, width}, row.data());
            // With an area 50 wide from left 10 and top 5, a layer at left 14 starts its row 7 at
            // 2 * 50 + 4 = 104. The area must hold every layer laid, which bounds_with_members
            // provides for.
            const size_t at = static_cast<size_t>(y - area.top) * RectWidthOf(area) + item.bounds.left - area.left;
            for (int x = 0; x < width; ++x) {
                // Where layers overlap the greater cover stays: a top byte of 55 gives 200, which
                // replaces 120 but not 230.
                cover[at + x] = std::max<uint8_t>(cover[at + x], masked ? top_byte(~row[x]) : 255);
                // A partly clear pixel goes down in full colour, its clearness kept in cover
                // alone; otherwise the paper would be mixed in as well. A wholly clear one keeps
                // its top byte and leaves what is below.
                if (masked && top_byte(row[x]) != 255) row[x] &= kColourBits; // they mix it with their own ground
            }
            combine_row(&pixels[at], row.data(), width, 0, y - item.bounds.top);
        }
        for (cruiser* above : listed<cruiser>(item.children))
            if (auto* floating = dynamic_cast<layer*>(above); floating && !floating->is_hidden()) Lay(*floating);
    }

    // The order counts: cover takes its size from pixels, which must be built before it.
    Rect area;
    std::vector<uint32_t> pixels;
    std::vector<uint8_t> cover;
};

ImagePixels PictureOf(layer& item) {
    ForOthers picture(bounds_with_members(&item));
    picture.Lay(item);
    std::ranges::transform(picture.pixels, picture.cover, picture.pixels.begin(), with_top_byte);
    return ForDesktop(picture.area, std::move(picture.pixels));
}

// What is seen of a group, a shape or a text, which stays one in this program alone. Empty when it is too large.
ImagePixels PictureOfSeen(cruiser& item) {
    const Rect area = bounds_with_members(&item);
    const int width = RectWidthOf(area), height = RectHeightOf(area);
    if (std::max(width, height) > kLargestSide) return {};
    std::vector<uint32_t> pixels(static_cast<size_t>(height) * width), on_white(width);
    for (int y = 0; y < height; ++y) {
        const std::span row(&pixels[static_cast<size_t>(y) * width], width);
        std::ranges::fill(on_white, kWhitePixel);
        // Drawn twice, on zero and on white, so that the difference shows how much of the ground
        // comes through.
        lay_item(&item, static_cast<int16_t>(area.top + y), area.left, row);
        lay_item(&item, static_cast<int16_t>(area.top + y), area.left, on_white);
        for (int x = 0; x < width; ++x) { // what tints is right on white
            const CPixel white(on_white[x]);
            // If clear is 127 and white reads 255, 127, 127, taking 127 off leaves 128, 0, 0.
            // Divided by the cover of 128, that is full red. With a cover of 0 there is no colour
            // to win back, and the paper colour stands in.
            const int clear = static_cast<int>(clear_between(row[x], on_white[x]));
            const int cover = 255 - clear;
            const uint32_t own =
                RIP_unpremultiply_alpha(cover / 255.0f, (white.Red() - clear) / 255.0f,
                                        (white.Green() - clear) / 255.0f, (white.Blue() - clear) / 255.0f);
            row[x] = with_top_byte(cover ? own : new_picture.paper_color, cover);
        }
    }
    return ForDesktop(area, std::move(pixels));
}

OSStatus KeepPromise(ScrapRef scrap, ScrapFlavorType flavor, void*) {
    constexpr int16_t kCannotGive = 63;
    // The promise counts as used up even when keeping it fails below.
    private_scrap_write = false;
    if (flavor != kScrapFlavorTypePicture || !scrap_cruiser) return noTypeErr;
    const WaitCursor wait;
    auto* item = dynamic_cast<layer*>(scrap_cruiser);
    ImagePixels picture = item ? PictureOf(*item) : PictureOfSeen(*scrap_cruiser);
    if (picture.pixels.empty()) {
        stop_alert(kCannotGive);
        return memFullErr;
    }
    const OSStatus error = PutScrapPicture(scrap, std::move(picture));
    // Noted again after the writing, so that update_private_scrap does not take this picture for a
    // foreign one.
    known_scrap = CurrentScrap();
    return error;
}

// The caller owns the handle and must dispose of it. Null stands for a missing or empty flavour,
// short memory or a failed read; in the last case the handle is freed here.
Handle ReadFlavour(ScrapRef scrap, ScrapFlavorType flavour) {
    int32_t size = 0;
    if (GetScrapFlavorSize(scrap, flavour, &size) != noErr || size <= 0) return nullptr;
    const Handle data = NewHandle(size);
    if (data && GetScrapFlavorData(scrap, flavour, &size, *data) == noErr) return data;
    if (data) DisposeHandle(data);
    return nullptr;
}

bool HasUsableSize(const ImagePixels& image) {
    constexpr int64_t kMostPixels = 64000000;
    // Multiplied in 64 bits, as two long sides could overflow 32. A count of 8000 * 8000 is just
    // within the limit. Pictures one pixel wide or high are refused.
    return std::min(image.width, image.height) > 1 && std::max(image.width, image.height) <= kLargestSide &&
           int64_t{image.width} * image.height <= kMostPixels;
}

bool OffersPicture(ScrapRef scrap) {
    uint32_t flags = 0;
    return GetScrapFlavorFlags(scrap, kScrapFlavorTypePicture, &flags) == noErr;
}

// Text comes before outlines, and those before a picture.
void ReadScrap(ScrapRef scrap) {
    constexpr ScrapFlavorType kOutlines = 'AICB';
    // The first flavour found wins and ends the search. If nothing usable is offered, the
    // program's own clipboard stays as it was.
    for (const ScrapFlavorType flavour : {kScrapFlavorTypeText, kOutlines}) {
        const Handle raw = ReadFlavour(scrap, flavour);
        if (!raw) continue;
        forget_clipboard();
        private_scrap_handle = raw;
        return;
    }
    if (OffersPicture(scrap)) forget_clipboard();
}

} // namespace

void paper_combine_setup(layer& item) {
    // Pigment darkens the paper; what lightens or tints would be lost on it.
    const ScopedValue<int16_t> method(item.method, darkens(item) ? item.method : int16_t{kCombineDefault});
    float_combine_setup(&item, false);
}

bool write_mac_scrap() { return true; }

void promise_picture() {
    if (!zero_mac_scrap()) return;
    // Asked for after the clearing, which makes earlier references stale. The keeper is set before
    // the flavour is put, whose null data and unknown size make it a promise.
    const ScrapRef scrap = CurrentScrap();
    SetScrapPromiseKeeper(scrap, NewScrapPromiseKeeperUPP(KeepPromise), nullptr);
    PutScrapFlavor(scrap, kScrapFlavorTypePicture, kScrapFlavorMaskNone, kScrapFlavorSizeUnknown, nullptr);
    private_scrap_write = true;
    known_scrap = CurrentScrap();
}

void update_private_scrap() {
    const ScrapRef scrap = CurrentScrap();
    if (!scrap || scrap == known_scrap) return;
    known_scrap = scrap;
    private_scrap_write = false;
    ReadScrap(scrap);
}

// A text or outline taken over by ReadScrap outranks a picture on the same clipboard.
bool clipboard_has_picture() { return scrap_cruiser || (!private_scrap_handle && OffersPicture(known_scrap)); }

bool read_copied_picture() {
    // True also when there is no picture at all, so callers still have to look at scrap_cruiser.
    // Once fetched, the layer stays there and is not read again.
    if (scrap_cruiser || !clipboard_has_picture()) return true;
    constexpr int16_t kNoMemory = 64, kUnreadable = 645;
    const WaitCursor wait;
    const std::optional<ImagePixels> image = GetScrapPicture(known_scrap);
    scrap_cruiser = image ? LayerOfPicture(*image) : nullptr;
    // A picture of usable size that still gave no layer means short memory; anything else counts
    // as unreadable.
    if (!scrap_cruiser) stop_alert(image && HasUsableSize(*image) ? kNoMemory : kUnreadable);
    return scrap_cruiser;
}

bool text_clipboard_has_text() {
    int32_t size = 0;
    return GetScrapFlavorSize(CurrentScrap(), kScrapFlavorTypeText, &size) == noErr && size > 0;
}

bool text_scrap_lacks_letters() {
    uint32_t flags = 0;
    return GetScrapFlavorFlags(CurrentScrap(), kScrapFlavorTypeUTF8, &flags) == noErr;
}

std::string read_text_scrap() {
    const Handle data = ReadFlavour(CurrentScrap(), kScrapFlavorTypeText);
    if (!data) return {};
    // Built with the handle's size, so zero bytes within the text do not cut it off.
    std::string text(*data, static_cast<size_t>(GetHandleSize(data)));
    DisposeHandle(data);
    return text;
}

void write_text_scrap(std::string_view text) {
    if (!zero_mac_scrap()) return;
    PutScrapFlavor(CurrentScrap(), kScrapFlavorTypeText, kScrapFlavorMaskNone, static_cast<int32_t>(text.size()),
                   text.data());
    // known_scrap is left alone until here, so the new text is read back and becomes the program's
    // own clipboard too.
    update_private_scrap();
}

layer* LayerOfPicture(const ImagePixels& image) {
    constexpr int16_t kName = 357;
    if (!HasUsableSize(image)) return nullptr;
    // Starts out wholly clear, with a top byte of 255, and is then filled row by row. Null when
    // the size is refused or no layer can be made.
    layer* item = make_picture_scrap(static_cast<int16_t>(image.height), static_cast<int16_t>(image.width), 0xFF000000);
    if (!item) return nullptr;
    std::vector<uint32_t> row(static_cast<size_t>(image.width));
    for (int y = 0; y < image.height; ++y) {
        for (size_t x = 0; x < row.size(); ++x) {
            const uint32_t pixel = image.pixels[static_cast<size_t>(y) * row.size() + x];
            // Turns alpha into clearness: an alpha of 200 becomes 55. Without alpha the top byte
            // of the source is ignored and the pixel is made opaque with 0.
            row[x] = with_top_byte(pixel, image.hasAlpha ? top_byte(~pixel) : 0);
        }
        item->color_plane->pb_put(y, 0, image.width, row.data());
    }
    item->bounds = {0, 0, static_cast<int16_t>(image.height), static_cast<int16_t>(image.width)};
    item->mask_on = true;
    item->opacity = 65535;
    GetIndString(item->name, kMessageList, kName);
    return item;
}
