/*
 * Makes and keeps the reduced pictures of a document, its items and its masks. The public Get
 * overloads choose a store, a ground and a line source; the private Get returns the map kept for
 * that size, or has reduce_row build a new one row by row. Most sources lay one row of the
 * document at a time, while shapes and text are first drawn whole into a reduced picture whose
 * rows are then copied. All containers stand in one list, so that Forget reaches each of them.
 */
#include "Source/Document/Thumbnails.h"

#include "RIPLib/Source/Combine/CombineProcedures.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Core/Rectangles.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Compositing/DepthStack.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/Compositing/ThumbnailRows.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/FloatGeometry.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Outlines/ShapeRaster.h"
#include "Source/Document/Picture.h"
#include "Source/Document/TextItem.h"

// --- What is shown of the owners. Items show by themselves: without their opacity and composite method.

namespace {

using Pixels = std::span<uint32_t>;

// How a document becomes a small picture, by way of one that is `reduction` times smaller.
struct Scale {
    // The step is how many document pixels go into one of the thumbnail, by the longer side. A
    // document 1000 high and 500 wide at size 100 has a step of 10 and becomes 100 by 50. With a
    // reduction of 2 it is read as 500 rows with a step of 5. Lengths round up, so 1001 rows
    // become 501.
    Scale(const canvas& doc, int16_t size, int16_t reduction = 1)
        : step(1.0 * std::max(doc.height, doc.width) / size), height(Small(doc.height)),
          width(Small(doc.width)), rows{step / reduction, (doc.height + reduction - 1) / reduction},
          columns{step / reduction, (doc.width + reduction - 1) / reduction} {}

    // At least 1, so that a very narrow document keeps a visible side: 3 pixels at a step of 10
    // would round to 0.
    int16_t Small(int length) const { return static_cast<int16_t>(std::max(1.0, std::round(length / step))); }

    // Must stay the first member: the initialisers of the height and width read it through Small.
    double step;
    int16_t height, width; // of the small picture
    Shares rows, columns;
};

// What a row has of a rectangle; empty when it has nothing.
Rect Covered(const Rect& bounds, int row, Pixels line) {
    const Rect whole = make_rect(row, 0, row + 1, static_cast<int>(line.size()));
    Rect covered;
    SectRect(&bounds, &whole, &covered);
    return covered;
}

void LayPixels(picture* item, const Rect& covered, Pixels line) {
    const int count = RectWidthOf(covered);
    // The covered part is counted in the document, the item's planes from its offsets: row 30 of
    // an item with offset_v 20 is read from its row 10.
    read_wet_combined(item, {false, covered.top - item->offset_v, covered.left - item->offset_h, count}, itembuf);
    RIP_fc_max_mask_flat(line.data() + covered.left, itembuf, static_cast<int16_t>(count));
}

void LayItem(cruiser* item, int row, Pixels line) {
    const Rect covered = Covered(item->bounds, row, line);
    if (EmptyRect(&covered)) return;
    LayPixels(static_cast<picture*>(item), covered, line);
}

// The line is filled with `outside` first, so places beyond the extent keep that value. Each value
// then becomes an opaque grey, 0x80 for instance 0xFF808080, which replaces whatever ground the
// line had.
void LayMask(user_mask* mask, const Rect& extent, uint8_t outside, int row, Pixels line) {
    std::vector<uint8_t> values(line.size(), outside);
    if (const Rect covered = Covered(extent, row, line); !EmptyRect(&covered))
        mask->pixels->pb_get_mask_packed(row - extent.top, covered.left - extent.left, RectWidthOf(covered),
                                         values.data() + covered.left, false);
    std::ranges::transform(values, line.begin(), [](uint32_t grey) { return 0xFF000000 | grey * 0x010101; });
}

// As large as the whole document, reduced.
struct ReducedPicture {
    int16_t reduction, rows, columns;
    std::vector<uint32_t> pixels;
    Rect Whole() const { return {0, 0, rows, columns}; }
};

void DrawShape(shape* item, const canvas& doc, ReducedPicture& on) {
    const Rect from = doc.whole(), to = on.Whole();
    const uint32_t flags = item->flags;
    // The shape itself is altered for the drawing and put back at the end, so nothing may return
    // in between. Fill comes before stroke, which therefore lies on top.
    const auto fillOpacity = std::exchange(item->fill_opacity, UINT16_MAX);
    const auto strokeOpacity = std::exchange(item->stroke_opacity, UINT16_MAX);
    item->set_method(false, kCombineDefault);
    item->set_method(true, kCombineDefault);
    for (const bool stroke : {false, true})
        if (stroke ? item->is_stroked() : item->is_filled())
            render_shape(item, &from, on.reduction, on.pixels.data(), on.rows, on.columns, &to, stroke, false, false);
    item->flags = flags, item->fill_opacity = fillOpacity, item->stroke_opacity = strokeOpacity;
}

void DrawText(text_item& text, ReducedPicture& on) {
    const Rect whole = on.Whole();
    const float scale = 1.0f / on.reduction;
    text.RenderOpaque({scale, 0, 0, scale, 0, 0}, on.pixels.data(), on.rows, on.columns, &whole);
}

ReducedPicture Draw(cruiser* item, const canvas& doc, int16_t size, int16_t reduction) {
    const Scale by(doc, size, reduction);
    ReducedPicture drawn{reduction, static_cast<int16_t>(by.rows.length), static_cast<int16_t>(by.columns.length), {}};
    // The leading size_t widens the product, which could exceed an int for a large picture.
    drawn.pixels.resize(size_t{1} * drawn.rows * drawn.columns);
    // The ground is laid in blocks, one for each pixel of the thumbnail, and not by reduced
    // pixels. So every block has a single colour, and the reduction keeps the pattern.
    for (int v = 0; v < by.height; ++v)
        for (int row = by.rows.First(v), end = row + by.rows.Count(v); row < end; ++row)
            for (int h = 0; h < by.width; ++h)
                std::fill_n(&drawn.pixels[size_t{1} * row * drawn.columns + by.columns.First(h)], by.columns.Count(h),
                            checkerboard(v, h));
    // Whatever is not a shape is taken for a text without a test; callers must pass no other kind.
    if (item->kind == CruiserKind::Shape)
        DrawShape(static_cast<shape*>(item), doc, drawn);
    else
        DrawText(*static_cast<text_item*>(item), drawn);
    return drawn;
}

std::vector<CThumbnails*>& Caches() {
    static auto& caches = *new std::vector<CThumbnails*>; // documents may go as late as the program ends
    return caches;
}

} // namespace

// --- The cache

std::unique_ptr<CThumbnails> CreateThumbnailContainer(canvas* document) {
    return std::make_unique<CThumbnails>(document);
}

CThumbnails::CThumbnails(canvas* document) : document_(document) { Caches().push_back(this); }
CThumbnails::~CThumbnails() { std::erase(Caches(), this); }

void CThumbnails::MapDisposer::operator()(PixMapHandle map) const { free_pixmap(map); }

void CThumbnails::Forget(const void* owner) {
    for (CThumbnails* cache : Caches())
        cache->Dirty(owner);
}

void CThumbnails::Empty() {
    owners_.clear();
    DirtyCombined();
}

// Looking up an owner creates its entry even when no map can be made, so an entry alone proves
// nothing and the size is looked for as well. Without an owner the answer is false.
bool CThumbnails::IsDirty(const void* owner, int16_t size) const {
    const auto found = owners_.find(owner);
    return owner && (found == owners_.end() || !found->second.contains(size));
}

PixMapHandle CThumbnails::Get(Sizes& sizes, const canvas* doc, int16_t size, std::optional<uint32_t> ground,
                              const LineSource& source, int16_t reduction) {
    // A kept map is returned before the document or size is checked. It still belongs to the
    // store, so callers must not free it, nor use it once its owner is dirtied.
    if (const auto found = sizes.find(size); found != sizes.end()) return found->second.get();
    if (!doc) doc = canvas::main_buffer;
    if (!doc || size < 1 || doc->height < 1 || doc->width < 1) return nullptr;
    const Scale by(*doc, size, reduction);
    const auto [height, width] = std::pair(by.height, by.width);
    // Bytes for the map and one full line: 100 by 50 from a document 500 wide takes (5000 + 500) *
    // 4 = 22000.
    if (!RIP_memory_prep(static_cast<uint64_t>(height * width + doc->width) * 4)) return nullptr;
    const PixMapHandle map = make_pixmap(height, width);
    if (!map) return stop_alert(kNoMemoryMessage), nullptr;
    std::vector<uint32_t> line(static_cast<size_t>(by.columns.length));
    auto* out = reinterpret_cast<uint32_t*>((*map)->baseAddr);
    for (int v = 0; v < height; ++v, out += width)
        reduce_row(v, {out, static_cast<size_t>(width)}, by.rows, by.columns, ground, line, source);
    // Stored only when complete. After a failure nothing is kept, and the next call tries again.
    sizes[size].reset(map);
    return map;
}

PixMapHandle CThumbnails::Get(canvas* doc, int16_t size) {
    if (!doc) return nullptr;
    const LineSource source = [doc](int row, Pixels line) {
        pb_get_thumbnail_row(doc, static_cast<int16_t>(row), line.data());
    };
    // A container bound to one document files the composite of another under that document's
    // address. Its own goes to combined_, which Dirty leaves alone and DirtyCombined clears.
    const bool foreign = document_ && doc != document_;
    return Get(foreign ? owners_[doc] : combined_, doc, size, doc->paper_color, source);
}

PixMapHandle CThumbnails::Get(cruiser* item, int16_t size) {
    if (!item || item->kind == CruiserKind::Group) return nullptr;
    if (item->kind == CruiserKind::Shape || item->kind == CruiserKind::Text) return GetDrawn(item, size);
    if (!item->is_document)
        return Get(owners_[item], document_, size, {}, [item](int row, Pixels line) { LayItem(item, row, line); });
    auto* doc = static_cast<canvas*>(item);
    return Get(owners_[item], doc, size, doc->paper_color,
               [doc](int row, Pixels line) { get_wet_combined(doc, row, 0, doc->width, line.data()); });
}

// Outlines are drawn once, not for each row anew, and many times as large as they show.
PixMapHandle CThumbnails::GetDrawn(cruiser* item, int16_t size) {
    const canvas* doc = document_ ? document_ : canvas::main_buffer;
    if (!doc || size < 1) return nullptr;
    // Rounding down leaves at least kMostLooks reduced pixels along each side of a thumbnail pixel
    // whenever the reduction is above 1. The size has to be checked first, as it divides here.
    const auto reduction = static_cast<int16_t>(std::max(1, std::max(doc->height, doc->width) / size / kMostLooks));
    std::optional<ReducedPicture> drawn;
    const LineSource source = [&](int row, Pixels line) {
        // Drawn at the first row asked for, so a thumbnail that is already kept costs no drawing.
        if (!drawn) drawn = Draw(item, *doc, size, reduction);
        // The row counts in the reduced picture. The line is just as wide, because Draw and Get
        // build their Scale from the same arguments.
        std::copy_n(&drawn->pixels[row * line.size()], line.size(), line.begin());
    };
    return Get(owners_[item], doc, size, {}, source, reduction);
}

PixMapHandle CThumbnails::Get(user_mask* channel, int16_t size) {
    if (!channel) return nullptr;
    // A layer mask may arrive as a plain channel; it needs its own extent and outside value.
    if (auto* mask = dynamic_cast<layer_mask*>(channel)) return Get(mask, size);
    return Get(owners_[channel], document_, size, 0, [channel](int row, Pixels line) {
        LayMask(channel, {0, 0, INT16_MAX, INT16_MAX}, 0, row, line);
    });
}

PixMapHandle CThumbnails::Get(layer_mask* mask, int16_t size) {
    if (!mask) return nullptr;
    return Get(owners_[mask], document_, size, mask->Outside() * 0x010101,
               [mask](int row, Pixels line) { LayMask(mask, mask->GetFullRect(), mask->Outside(), row, line); });
}
