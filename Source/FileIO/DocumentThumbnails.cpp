/*
 * Makes small pictures of documents and files. A scale becomes a whole step, draw_thumbnail takes
 * pixels of the composited layers at that step, and createThumbnail lets it draw into a vector.
 * The result serves two paths: preview_of_file turns it into a picture when the file has no stored
 * preview, and save_thumbnail_resources writes it as icon, picture and preview record into a
 * resource fork.
 */
#include "Source/FileIO/DocumentThumbnails.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"
#include "Platform/Drawing/Images.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/ThumbnailRows.h"
#include "Source/Document/Picture.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/FileIO/Native/RiffPreview.h"

#include <algorithm>
#include <fstream>

// The factors rise, so the first whose fraction fits gives the largest picture within the scale:
// for 0.12, 1/8 is too much and 1/10 fits. When even 1/240 is too large, 240 is returned.
int16_t getTileFactor(Fixed scale) {
    constexpr int16_t kFactors[] = {1, 2, 3, 4, 5, 6, 8, 10, 12, 15, 20, 24, 30, 40, 60, 80, 120, 240};
    const auto fits = [scale](int16_t factor) { return FixRatio(1, factor) <= scale; };
    const auto found = std::ranges::find_if(kFactors, fits);
    return found == std::end(kFactors) ? kFactors[std::size(kFactors) - 1] : *found;
}

int16_t draw_thumbnail(canvas* document, Rect* area, PixMapHandle out, Fixed scale) {
    const int factor = getTileFactor(scale);
    // Rounded up, so that a rest narrower than the step still gets a pixel: 605 columns at a step
    // of 10 make 61.
    const int height = (document->height + factor - 1) / factor, width = (document->width + factor - 1) / factor;
    const bool centred = area->top == 0 && area->left == 0;
    const int top = area->top + (centred ? std::max(0, (RectHeightOf(*area) - height) / 2) : 0);
    const int left = area->left + (centred ? std::max(0, (RectWidthOf(*area) - width) / 2) : 0);

    const Rect& bounds = (**out).bounds;
    const auto row_at = [&](int y) {
        // Moved back by the corner of the bounds, so that rows and pixels are addressed in the
        // map's own coordinates.
        return reinterpret_cast<uint32_t*>(GetPixBaseAddr(out) + ptrdiff_t{y - bounds.top} * GetPixRowBytes(out)) -
               bounds.left;
    };
    Rect inside;
    // Clipped to the map, since the loops below write straight into its memory.
    if (!SectRect(area, &bounds, &inside)) return 0;
    const double step = factor;
    std::vector<uint32_t> line(document->width), shown(width);
    CompositedRows rows(*document);
    for (int y = inside.top; y < inside.bottom; ++y) {
        uint32_t* const row = row_at(y);
        const bool has_pixels = y >= top && y - top < height;
        if (has_pixels)
            reduce_row(y - top, shown, {step, document->height}, {step, document->width}, document->paper_color, line,
                       [&](int from, std::span<uint32_t> out) { std::ranges::copy(rows.At(from), out.begin()); });
        for (int x = inside.left; x < inside.right; ++x) {
            if (has_pixels && x >= left && x - left < width) row[x] = shown[x - left];
            // This also meets the pixels around the picture, which otherwise stay as they were.
            row[x] &= kColourBits;
        }
    }
    return 0;
}

document_thumbnail createThumbnail(canvas* document) {
    constexpr int kLongerSide = 120;
    const Fixed scale = FixRatio(kLongerSide, std::max(document->height, document->width));
    const int factor = getTileFactor(scale);
    document_thumbnail thumbnail;
    thumbnail.height = static_cast<int16_t>((document->height + factor - 1) / factor);
    thumbnail.width = static_cast<int16_t>((document->width + factor - 1) / factor);
    thumbnail.pixels.assign(size_t(thumbnail.height) * thumbnail.width, 0xFFFFFF);
    // The map only borrows the vector's memory, so the vector must not grow while the map is in
    // use, and disposing of the map leaves the pixels.
    const PixMapHandle map = make_empty_pixmap();
    dummy_up_pixmap(map, thumbnail.height, thumbnail.width, thumbnail.pixels.data());
    Rect area{0, 0, thumbnail.height, thumbnail.width};
    draw_thumbnail(document, &area, map, scale);
    DisposePixMap(map);
    return thumbnail;
}

namespace {

// Null for what has no own preview, or would keep the painter waiting.
canvas* read_for_preview(const FSSpec& file) {
    constexpr int kMostPixels = 40000000;
    OSType type = 0;
    // get_cfs_type comes first because it sets the type. Native files drop out here, since
    // preview_of_file has already looked for their stored preview.
    if (!get_cfs_type(&file, &type, false) || type == 'RIFF' || !needs_own_preview(type)) return nullptr;
    const ScopedValue silent(NoAlerts, true);
    // Frame stacks give their first frame without the checks of size below.
    if (type == kFrameStackType) return read_first_frame(file);
    if (IsTooLargeToPreview(PathFromSpec(file))) return nullptr;
    std::fstream in(PathFromSpec(file), std::ios::in | std::ios::binary);
    const document_kind* kind = find_document_kind(UmbrFileType::type2sot(type));
    int16_t rows = 0, columns = 0;
    // Measured before the file is read whole: 8000 by 5000 pixels just pass, one row more is
    // refused. The reader then gets a fresh stream that stands at the start.
    if (!kind || !kind->measure(in, file, rows, columns) || rows * columns > kMostPixels) return nullptr;
    std::ifstream whole(PathFromSpec(file), std::ios::binary);
    return kind->read(whole, {.file = file, .quiet = true, .placing = true, .report_errors = false});
}

} // namespace

PicHandle preview_of_file(const FSSpec& file) {
    std::fstream in(PathFromSpec(file), std::ios::in | std::ios::binary);
    if (const PicHandle stored = read_RIFF_preview(in, &file)) return stored;
    canvas* document = read_for_preview(file);
    if (!document) return nullptr;
    // The thumbnail has its own pixels, so the document can go before the picture is made.
    const document_thumbnail thumbnail = createThumbnail(document);
    dispose_cruiser(document);
    return PictureFromPixels(thumbnail.pixels.data(), thumbnail.width, thumbnail.height, thumbnail.width);
}

namespace {

// An icon family of one size: red, green and blue in planes of unpacked pieces, and a mask. The picture is in the
// middle.
std::vector<uint8_t> icon_family(const document_thumbnail& thumbnail) {
    // Each entry begins with its type and length, eight bytes that the length includes. The
    // colours take 4 + 3 * 128 * 129 = 49540 bytes and the mask 16384, so the whole family has
    // 65948.
    constexpr int kSide = 128, kHead = 8;
    const int top = (kSide - thumbnail.height) / 2, left = (kSide - thumbnail.width) / 2;
    BigWriter colours, mask;
    colours.Int(0);
    for (const int shift : {16, 8, 0})
        for (int y = -top; y < kSide - top; ++y) {
            // A count of 127 announces 128 plain bytes, so a row is one unpacked piece of 129
            // bytes.
            colours.Byte(kSide - 1);
            for (int x = -left; x < kSide - left; ++x) {
                const bool inside = y >= 0 && y < thumbnail.height && x >= 0 && x < thumbnail.width;
                colours.Byte(inside ? static_cast<uint8_t>(thumbnail.pixels[y * thumbnail.width + x] >> shift) : 0);
                // Written during the blue pass alone, since the mask has one plane.
                if (shift == 0) mask.Byte(inside ? 255 : 0);
            }
        }
    BigWriter family;
    family.Int('icns').Int(static_cast<uint32_t>(3 * kHead + colours.Size() + mask.Size()));
    family.Int('it32').Int(static_cast<uint32_t>(kHead + colours.Size())).Bytes(colours.Data());
    family.Int('t8mk').Int(static_cast<uint32_t>(kHead + mask.Size())).Bytes(mask.Data());
    return family.Release();
}

} // namespace

void save_thumbnail_resources(canvas* document, int16_t fork) {
    constexpr int16_t kIcon = -16455, kPicture = 128;
    const ResFileScope current(fork);
    const auto add = [](ResType type, int16_t id, const char* name, std::span<const uint8_t> data) {
        // The old resource goes first, or two would share a type and number. AddResource then
        // takes over the new handle, so it isn't disposed of here.
        if (Handle old = Get1Resource(type, id)) DestroyResourceAndHandle(old);
        if (Handle copy = nullptr; PtrToHand(data.data(), &copy, static_cast<int32_t>(data.size())) == noErr)
            AddResource(copy, type, id, PStr(name));
    };
    const document_thumbnail thumbnail = createThumbnail(document);
    add('icns', kIcon, "", icon_family(thumbnail));
    const PicHandle picture =
        PictureFromPixels(thumbnail.pixels.data(), thumbnail.width, thumbnail.height, thumbnail.width);
    if (!picture) return;
    add('PICT', kPicture, "Thumbnail", HandleBytes(reinterpret_cast<Handle>(picture)));
    KillPicture(picture);
    uint32_t now = 0;
    GetDateTime(&now);
    // Refers to the picture just stored by type and number, so it comes last and only when there
    // is a picture.
    add('pnot', 0, "Preview", BigWriter().Int(now).Short(0).Int('PICT').Short(kPicture).Data());
}
