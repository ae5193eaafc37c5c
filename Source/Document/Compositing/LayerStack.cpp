/*
 * Flattens a document by laying its items, from the bottom up, on the pixels of its canvas and
 * then lighting the result by the depth of the layers. The public functions differ in the block of
 * pixels they ask for and in the Pass that says where to stop and what to leave out; most go
 * through composite, which does the colours first and the light last. Spans are read into shared
 * buffers, so two passes can't run at once. Line by line, the depth of the last line is kept for
 * the next, which is why composite_start must come before a new pass.
 */
#include "Source/Document/Compositing/LayerStack.h"

#include <new>

#include "Frameworks/Renderer/Emap.h"
#include "Frameworks/Renderer/Renderer.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/Document/Compositing/DepthStack.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/FloatGeometry.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Outlines/ShapeRaster.h"
#include "Source/Document/Picture.h"
#include "Source/Document/TextItem.h"

// Scratch for one span at a time: what is read into itembuf must be combined before the next span
// is read.
uint32_t* itembuf = nullptr;
uint32_t* itembuf2 = nullptr;
uint32_t* itemdepth = nullptr;

namespace {

uint8_t* mask_bytes = nullptr;

// Passes go line by line, and each needs the depth of the line before: that, and the span whose depth it is.
uint32_t* lastitemdepth = nullptr;
// A count of -1 is less than that of any line, so depth_of finds nothing to reuse. The span
// doesn't tell which document or stop it came from, so a change of either needs composite_start.
Span last_depth{false, -1, -1, -1};

// With a null stop the walk goes on to the topmost item.
struct Pass {
    cruiser* stop = nullptr;
    bool marked_only = false;  // leave out shapes and text without the raster mark
    bool raster_copies = true; // use the temporary ones of shapes
    bool as_masks = true;      // layers that are viewed as their mask show so
};

// A fully opaque pixel under a full mask ends one short of opaque.
void apply_mask(uint32_t* pixels, const uint8_t* mask, int count) {
    for (int i = 0; i < count; ++i) {
        const uint32_t clear = pixels[i] >> 24;
        // The top byte is clearness, so the mask scales its complement. An opaque pixel (0) under
        // a mask of 128 gets 255 - (128 * 255 >> 8) = 128. Pixels that are wholly clear would stay
        // so anyway and are skipped.
        if (clear != 255) pixels[i] = (pixels[i] & 0xFFFFFF) | (255 - (mask[i] * (255 - clear) >> 8)) << 24;
    }
}

void lay_raster_copy(const layer* copy, const SpanBlock& target, const Rect& covered) {
    // One setup serves all lines, as nothing in the loop sets up another item.
    float_combine_setup(copy, false);
    for (int i = 0; i < target.lines; ++i) {
        const Span line = target.line_at(i);
        const SpanPart part = clip_span(line, covered);
        if (part.count < 1) continue;
        const Span at = line.part(part.skip, part.count);
        // The copy has its own origin: the span is moved back by its offset to read it, while
        // combining uses the place in the document.
        read_span(const_cast<layer*>(copy)->color_plane, at.moved(-copy->offset_h, -copy->offset_v), itembuf);
        combine_row(target.pixels_at(i) + part.skip, itembuf, part.count, at.col, at.row);
    }
}

void lay_shape(shape* item, const SpanBlock& target, const Rect& covered, const Pass& pass) {
    Rect local = covered;
    // The renderer needs the covered part twice: in the document and, here, counted from the first
    // pixel of the buffer.
    OffsetRect(&local, -target.line.col, -target.line.row);
    // The fill goes first, so that the stroke lies on top of it. The choice between copy and
    // outline is made for each by itself: a shape may have a copy of its fill and still have its
    // stroke rendered.
    for (const bool stroke : {false, true}) {
        const layer* copy = stroke ? item->stroke_layer : item->fill_layer;
        if (pass.raster_copies && copy)
            lay_raster_copy(copy, target, covered);
        else if (stroke ? item->is_stroked() : item->is_filled())
            render_shape(item, &covered, 1, target.pixels, static_cast<int16_t>(target.rows()),
                         static_cast<int16_t>(target.columns()), &local, stroke, false, false);
    }
}

void lay_text(text_item* item, const SpanBlock& target, const Rect& covered) {
    Rect local = covered;
    OffsetRect(&local, -target.line.col, -target.line.row);
    // Moves document places to buffer places: with a target that starts at column 100 and row 40,
    // the point 130, 50 lands on 30, 10.
    const DTAffine2D to_buffer{1, 0, 0, 1, static_cast<float>(-target.line.col), static_cast<float>(-target.line.row)};
    item->Render(to_buffer, target.pixels, target.rows(), target.columns(), &local);
}

void lay_layer(layer* item, const layer_mask* mask, const SpanBlock& target, const Rect& covered, const Pass& pass) {
    const bool viewed = item->view_mask;
    // The setup takes the flag from the item, so it is turned off just for that call and put back
    // at once. The procedure keeps what it was given.
    if (!pass.as_masks) item->view_mask = false;
    float_combine_setup(item, false);
    item->view_mask = viewed;
    for (int i = 0; i < target.lines; ++i) {
        const Span line = target.line_at(i);
        const SpanPart part = clip_span(line, covered);
        if (part.count < 1) continue;
        // The layer's pixels are read in its own coordinates, but its mask lies in those of the
        // document and takes the span that wasn't moved.
        const Span at = line.part(part.skip, part.count), local = at.moved(-item->offset_h, -item->offset_v);
        read_wet_combined(item, local, itembuf);
        if (mask) mask_span(*mask, at, itembuf);
        combine_row(target.pixels_at(i) + part.skip, itembuf, part.count, at.col, at.row);
    }
}

void lay_item(cruiser* item, const SpanBlock& target, const Pass& pass) {
    const Rect area = target.rect();
    Rect covered;
    // Bounds and mask come from the item itself, even when a flat picture is drawn in its place.
    if (!SectRect(&item->bounds, &area, &covered)) return;
    cruiser* drawn = drawn_item(item);
    const bool left_out = pass.marked_only && !(drawn->flags & kCruiserRaster);
    switch (drawn->kind) {
    case CruiserKind::Group:
        // Nothing to lay here: the members of a group come up one by one in lay_items.
        return;
    case CruiserKind::Shape:
        if (!left_out) lay_shape(static_cast<shape*>(drawn), target, covered, pass);
        return;
    case CruiserKind::Text:
        if (!left_out) lay_text(static_cast<text_item*>(drawn), target, covered);
        return;
    default:
        lay_layer(static_cast<layer*>(drawn), mask_in_force(item), target, covered, pass);
    }
}

void lay_items(cruiser_group* group, const SpanBlock& target, const Pass& pass) {
    CruiserIterator items(&group->children, true, true); // groups may be the stop, too
    // The stop is compared before anything is drawn, so neither it nor what follows is laid, even
    // if the stop is hidden.
    for (cruiser* item; (item = items.next_item()) && item != pass.stop;)
        if (!item->is_hidden()) lay_item(item, target, pass);
}

// The canvas must have a depth plane of its own, or relief in the layers isn't lit either.
bool is_lit(const canvas* doc) { return doc->depth_plane.valid() && doc->impasto_shown && doc->impasto; }

// The depth of a line and of the one before, each with the pixel before its first when there is one. read takes a span
// and where its depth goes.
struct DepthPair {
    const uint32_t* current;
    const uint32_t* before;
};
template <typename Read>
DepthPair depth_of(const Span& line, Read read) {
    // Slopes need the neighbour before the first pixel. A row from column 10 with 20 pixels is
    // read from column 9 with 21, and the pointers returned skip the extra one. At the edge of the
    // document there is none to read.
    const int lead = line.start() > 0;
    const Span wide = line.part(-lead, line.count + lead);
    const Span previous = line.down ? wide.moved(-1, 0) : wide.moved(0, -1);
    // The kept depth will do when it runs the same way, starts at the same pixel and is at least
    // as long. Otherwise the line before is read afresh, as for the first line of a pass that
    // starts further down.
    const bool known = last_depth.down == line.down && last_depth.row == previous.row &&
                       last_depth.col == previous.col && last_depth.count >= wide.count;
    if (line.line() > 0 && !known) read(previous, lastitemdepth);
    read(wide, itemdepth);
    // The first line of the document stands in for its own predecessor, which gives no slope
    // across the lines.
    return {itemdepth + lead, line.line() > 0 ? lastitemdepth + lead : itemdepth + lead};
}

void keep_depth(const Span& line) {
    // Swapping spares a copy: the line just read becomes the one before, and the older buffer is
    // free to be overwritten. The span noted has to include the extra leading pixel, because
    // depth_of compares it with widened spans.
    std::swap(itemdepth, lastitemdepth);
    const int lead = line.start() > 0;
    last_depth = line.part(-lead, line.count + lead);
}

// Colours by the slope down the column and across to the one on its left.
void light_column(const canvas* doc, uint32_t* pixels, const DepthPair& depth, const Span& line) {
    for (int i = 0; i < line.count; ++i) {
        // For the first pixel this reaches back to the leading one that depth_of read. In row 0
        // there is none, and the pixel is compared with itself.
        const uint32_t* above = i > 0 || line.row > 0 ? depth.current + i - 1 : depth.current;
        uint32_t normal, shaded;
        doc->impasto->compute_normals(depth.current + i, above, &normal, depth.before[i], 1);
        doc->impasto->render_shaded(pixels + i, &normal, &shaded, 1);
        // Spreads the byte over the full 16 bits: 255 * 257 = 65535 and 128 * 257 = 32896.
        const uint32_t weight = (depth.current[i] >> 24) * 257;
        pixels[i] = (pixels[i] & 0xFF000000) | mix_colors(pixels[i], shaded, static_cast<uint16_t>(weight));
    }
}

template <typename Read>
void light(const canvas* doc, uint32_t* pixels, const Span& line, Read read) {
    const DepthPair depth = depth_of(line, read);
    if (line.down)
        light_column(doc, pixels, depth, line);
    else
        Renderer::apply_impasto(doc->impasto, pixels, depth.current, depth.before, line.count, line.col == 0);
    // Comes after the lighting, since the next read may overwrite the buffers that the depth pair
    // points into.
    keep_depth(line);
}

void read_canvas(canvas* doc, const SpanBlock& target) {
    // A canvas that doesn't count is still read, for its top bytes: they stay, while the colour
    // becomes that of the paper.
    const bool bare = !canvas_counts(*doc);
    for (int i = 0; i < target.lines; ++i) {
        const std::span row(target.pixels_at(i), static_cast<size_t>(target.line.count));
        read_wet_combined(doc, target.line_at(i), row.data());
        if (!bare) continue;
        for (uint32_t& pixel : row)
            pixel = with_top_byte(doc->paper_color, pixel >> 24); // what is selected stays so
    }
}

void composite_colors(canvas* doc, const SpanBlock& target, const Pass& pass) {
    read_canvas(doc, target);
    lay_items(doc, target, pass);
}

// The depth comes at once, too, with the line above and the column to the left.
void light_block(canvas* doc, const SpanBlock& target, const Pass& pass) {
    const Rect area = target.rect();
    // One more line and column where the document has them. A block of 100 by 100 at row 200 and
    // column 300 gets a depth of 101 by 101 from row 199 and column 299, and its first pixel is at
    // index 101 + 1 = 102.
    const int up = area.top > 0, lead = area.left > 0, stride = target.line.count + lead;
    std::vector<uint32_t> depth(static_cast<size_t>(target.lines + up) * stride);
    composite_depth(
        doc, {static_cast<int16_t>(area.top - up), static_cast<int16_t>(area.left - lead), area.bottom, area.right}, {},
        depth.data(), pass.stop);
    for (int i = 0; i < target.lines; ++i) {
        const uint32_t* line = depth.data() + static_cast<ptrdiff_t>(i + up) * stride + lead;
        // In the first line of the document there is no line above in the buffer, so the line
        // itself is passed instead.
        Renderer::apply_impasto(doc->impasto, target.pixels_at(i), line, i + up > 0 ? line - stride : line,
                                target.line.count, area.left == 0);
    }
}

void composite(canvas* doc, const SpanBlock& target, const Pass& pass) {
    composite_colors(doc, target, pass);
    if (!is_lit(doc)) return;
    // A block reads its depth in one go and leaves the kept line alone; a single line goes through
    // the buffers that successive calls share.
    if (target.lines > 1) return light_block(doc, target, pass);
    light(doc, target.pixels, target.line,
          [&](const Span& span, uint32_t* out) { pb_get_depth_composited(doc, pass.stop, span, out); });
}

} // namespace

bool hidden_canvas_counts = false;
bool canvas_counts(const canvas& doc) { return hidden_canvas_counts || !doc.is_hidden(); }

const layer_mask* mask_in_force(const cruiser* item) {
    return item->layer_mask && item->layer_mask->enabled ? item->layer_mask : nullptr;
}

bool shows_clear_pixels(const layer& item) { return !item.mask_on || item.mask_inverted; }

cruiser* drawn_item(cruiser* item) {
    const bool draws_itself = item->kind == CruiserKind::Layer || item->kind == CruiserKind::WaterColor ||
                              item->kind == CruiserKind::Group; // whose members are drawn one by one
    // May make the flat picture on the way, so it isn't a mere lookup. When none can be had, the
    // item is drawn directly.
    if (!mask_in_force(item) || draws_itself) return item;
    picture* flat = item->GetCacheDirty() ? item->CreateLMCache() : item->GetCachedPicture();
    return flat ? flat : item;
}

void read_mask_span(const layer_mask& mask, const Span& at, uint8_t* values) {
    const Rect full = mask.GetFullRect();
    // The mask may be smaller than the span: what lies beyond its rectangle has the outside value,
    // and the part that meets it is overwritten below.
    std::fill_n(values, at.count, mask.Outside());
    const SpanPart part = clip_span(at, full);
    if (part.count < 1) return;
    const Span met = at.part(part.skip, part.count);
    const int row = met.row - full.top, column = met.col - full.left;
    if (!at.down)
        mask.pixels->pb_get_mask_packed(row, column, met.count, values + part.skip, false);
    else
        for (int i = 0; i < met.count; ++i)
            mask.pixels->pb_get_mask_packed(row + i, column, 1, values + part.skip + i, false);
}

void mask_span(const layer_mask& mask, const Span& at, uint32_t* pixels) {
    // In parts, because mask_bytes holds no more than the longest span.
    by_parts(at, kLongestSpan, [&](const Span& part, int skip) {
        read_mask_span(mask, part, mask_bytes);
        apply_mask(pixels + skip, mask_bytes, part.count);
    });
}

void read_shown(layer& item, const Span& at, uint32_t* out) {
    // The place is given in the document, as for the mask, and moved into the layer for reading.
    read_wet_combined(&item, at.moved(-item.offset_h, -item.offset_v), out);
    if (const layer_mask* mask = mask_in_force(&item)) mask_span(*mask, at, out);
}

bool composite_init() {
    // Two pixels more than a span, for the neighbours that lighting reads.
    constexpr size_t kSpan = kLongestSpan + 2;
    // One allocation for four buffers of 16386 pixels; the other three pointers are set into it.
    // As keep_depth swaps the last two, neither stays tied to its part.
    itembuf = new (std::nothrow) uint32_t[4 * kSpan];
    mask_bytes = new (std::nothrow) uint8_t[kSpan];
    if (!itembuf || !mask_bytes) return false;
    itembuf2 = itembuf + kSpan;
    itemdepth = itembuf2 + kSpan;
    lastitemdepth = itemdepth + kSpan;
    return true;
}

void composite_start() { last_depth = {false, -1, -1, -1}; }

void pb_get_composited(canvas* doc, int16_t row, int16_t col, int16_t count, uint32_t* out, bool marked_only) {
    composite(doc, {out, {false, row, col, count}}, {.marked_only = marked_only, .as_masks = false});
}

std::span<uint32_t> CompositedRows::At(int y) {
    const auto width = static_cast<size_t>(doc_.width);
    const int top = y / kTileSide * kTileSide, lines = std::min(kTileSide, doc_.height - top);
    // The band is made once and serves the rows within it. Going back and forth between bands
    // makes them anew each time, so rows are best asked for in order.
    if (std::exchange(top_, top) != top) {
        rows_.resize(width * lines);
        block_.resize(static_cast<size_t>(kTileSide) * lines);
        for (int left = 0; left < doc_.width; left += kTileSide) {
            const SpanBlock block{block_.data(), {false, top, left, std::min(kTileSide, doc_.width - left)}, lines};
            composite(&doc_, block, {.as_masks = false});
            for (int i = 0; i < lines; ++i)
                std::copy_n(block.pixels_at(i), block.line.count, &rows_[width * i + left]);
        }
    }
    // Points into the band, so it holds until a row of another band is asked for.
    return std::span(rows_).subspan(width * (y - top), width);
}

void for_composited_rows(canvas& doc, const std::function<void(int16_t y, std::span<uint32_t> row)>& take) {
    CompositedRows rows(doc);
    for (int16_t y = 0; y < doc.height; ++y)
        take(y, rows.At(y));
}

void pb_get_composited_extended(canvas* doc, int16_t row, int16_t col, int16_t count, uint32_t* out) {
    const Rect page = doc->whole();
    // For a page 60 wide, 100 pixels from column -10 give a skip of 10 and a count of 60: the
    // first 10 and the last 30 become background, and the page is read from column 0.
    const SpanPart part = clip_span({false, row, col, count}, page);
    // A row above or below the page, or wholly beside it, is background throughout.
    if (part.count < 1) {
        std::fill_n(out, count, window_background_color);
        return;
    }
    std::fill_n(out, part.skip, window_background_color);
    std::fill(out + part.skip + part.count, out + count, window_background_color);
    pb_get_composited(doc, row, static_cast<int16_t>(col + part.skip), static_cast<int16_t>(part.count),
                      out + part.skip, false);
}

void pb_get_composited_below_floater(canvas* doc, cruiser* stop, int16_t row, int16_t col, int16_t count,
                                     uint32_t* out) {
    composite(doc, {out, {false, row, col, count}}, {.stop = stop});
}

void pb_get_colors_composited(canvas* doc, cruiser* stop, int16_t row, int16_t col, int16_t count, uint32_t* out) {
    composite_colors(doc, {out, {false, row, col, count}}, {.stop = stop});
}

void pb_get_thumbnail_row(canvas* doc, int16_t row, uint32_t* out) {
    const SpanBlock target{out, {false, row, 0, doc->width}};
    // Goes by the canvas itself being hidden; hidden_canvas_counts makes no difference here.
    if (doc->is_hidden())
        std::fill_n(out, doc->width, 0xFFFFFFFF);
    else
        read_wet_combined(doc, target.line, out);
    lay_items(doc, target, {.as_masks = false});
}

uint32_t composite_group_pixel(cruiser_group* group, int16_t row, int16_t col) {
    uint32_t pixel = 0xFFFFFFFF;
    // Shapes are rendered from their outlines, even when they have raster copies.
    lay_items(group, {&pixel, {false, row, col, 1}}, {.raster_copies = false});
    return pixel;
}

void lay_item(cruiser* item, int16_t row, int16_t col, std::span<uint32_t> onto) {
    const SpanBlock target{onto.data(), {false, row, col, static_cast<int>(onto.size())}};
    // The inner function does nothing for a group, so its members have to be walked here.
    if (item->kind == CruiserKind::Group)
        lay_items(static_cast<cruiser_group*>(item), target, {.as_masks = false});
    else
        lay_item(item, target, {.as_masks = false});
}

uint32_t clear_between(uint32_t on_black, uint32_t on_white) {
    const CPixel black(on_black), white(on_white);
    // An opaque pixel looks the same on both and gives 0; an untouched one gives 255 - 0. Half
    // covering red, 128, 0, 0 on black and 255, 127, 127 on white, gives 127. The least of the
    // three channels counts, and a negative difference, which some methods could give, becomes 0.
    const int clear = std::min({white.Red() - black.Red(), white.Green() - black.Green(), white.Blue() - black.Blue()});
    return static_cast<uint32_t>(std::max(clear, 0));
}

std::vector<uint8_t> clear_along(std::span<cruiser* const> items, int16_t row, int16_t col, int count) {
    constexpr uint32_t kWhite = 0xFFFFFF;
    std::vector<uint32_t> on_black(static_cast<size_t>(count)), on_white(on_black.size(), kWhite);
    // Both rows gather the items in turn, so each is laid on what those before it left, and the
    // difference at the end is that of the whole pile.
    for (cruiser* item : items) {
        lay_item(item, row, col, on_black);
        lay_item(item, row, col, on_white);
    }
    std::vector<uint8_t> clear(on_black.size());
    std::ranges::transform(on_black, on_white, clear.begin(), clear_between);
    return clear;
}

void pb_get_column_composited(canvas* doc, int16_t row, int16_t col, int16_t count, uint32_t* out, bool marked_only) {
    // Unlike in pb_get_composited, a layer that is viewed as its mask shows as such here.
    composite(doc, {out, {true, row, col, count}}, {.marked_only = marked_only});
}

void pb_get_column_composited_below_floater(canvas* doc, cruiser* stop, int16_t row, int16_t col, int16_t count,
                                            uint32_t* out) {
    composite(doc, {out, {true, row, col, count}}, {.stop = stop});
}

void pb_get_composited_bitmap(canvas* doc, uint32_t* out, int16_t height, int16_t width, const Rect* area) {
    // The area gives just the top left corner; the size comes from height and width.
    composite(doc, {out, {false, area->top, area->left, width}, height}, {.raster_copies = false, .as_masks = false});
}

namespace {

// The result of an effect, laid out like the area that is composited.
struct Preview {
    uint32_t* pixels;
    picture* of;
    bool modifies_mask;
    bool as_mask;
    int stride;
    Rect area;

    uint32_t* at(int row, int col) const {
        // Takes places in the document. With an area from row 20 and column 30 and a stride of
        // 100, row 22 and column 35 are at 2 * 100 + 5 = 205.
        return pixels + static_cast<ptrdiff_t>(row - area.top) * stride + (col - area.left);
    }
};

void lay_preview(layer* item, const SpanBlock& target, const Preview& preview) {
    const Rect area = target.rect();
    Rect covered = item->bounds;
    if (preview.modifies_mask) {
        // A changed mask may show pixels outside the present bounds, so the whole layer is taken,
        // moved to its place in the document.
        covered = item->whole();
        OffsetRect(&covered, item->offset_h, item->offset_v);
    }
    if (!SectRect(&covered, &area, &covered)) return;
    const int width = RectWidthOf(covered);
    // What is seen is then the mask and not paint, so the result is copied over what lies below
    // without combining.
    const bool replaces = !preview.modifies_mask && (item->view_mask || preview.as_mask);
    if (!replaces) float_combine_setup(item, false);
    for (int row = covered.top; row < covered.bottom; ++row) {
        uint32_t* out = target.pixels_at(row - area.top) + covered.left - area.left;
        uint32_t* result = preview.at(row, covered.left);
        if (replaces) {
            std::copy_n(result, width, out);
            continue;
        }
        if (!preview.modifies_mask) {
            read_wet_combined(item, {false, row - item->offset_v, covered.left - item->offset_h, width}, itembuf);
            // The effect gave colours alone; the coverage is still the layer's own. This writes
            // into the caller's preview.
            for (int i = 0; i < width; ++i)
                result[i] = (result[i] & 0xFFFFFF) | (itembuf[i] & 0xFF000000);
        }
        const layer_mask* mask = mask_in_force(item);
        if (mask) {
            // The layer's mask is applied to a copy, since light_preview later reads the preview
            // as coverage without it. copy_n returns the end, so going back by the width gives the
            // start of itembuf.
            result = std::copy_n(result, width, itembuf) - width;
            mask_span(*mask, {false, row, covered.left, width}, result);
        }
        combine_row(out, result, width, covered.left, row);
    }
}

void light_preview(canvas* doc, const SpanBlock& target, const Preview& preview) {
    std::vector<uint32_t> coverage(target.line.count + 1);
    for (int i = 0; i < target.lines; ++i) {
        const Span line = target.line_at(i);
        light(doc, target.pixels_at(i), line, [&](const Span& span, uint32_t* out) {
            // An effect on colours leaves the depth as it is. So does a line above the preview,
            // asked for as the one before the first, for which there is no result to read.
            if (!preview.modifies_mask || span.row < preview.area.top) {
                pb_get_depth_composited(doc, nullptr, span, out);
                return;
            }
            // The depth may start a pixel before the preview, whose first pixel then counts for both.
            const int lead = line.col - span.col;
            const uint32_t* result = preview.at(span.row, line.col);
            // When the depth starts one pixel early, the result goes to places 1 and up, and place
            // 0 repeats its first pixel. Otherwise place 0 is simply written again with the same
            // value.
            coverage[0] = result[0];
            std::copy_n(result, line.count, coverage.begin() + lead);
            pb_get_depth_composited(doc, nullptr, span, out, preview.of, coverage.data());
        });
    }
}

} // namespace

void pb_get_composited_bitmap_preview(canvas* doc, uint32_t* out, int16_t height, int16_t width, const Rect* area,
                                      uint32_t* preview_pixels, bool modifies_mask, picture* previewed) {
    std::fill_n(out, static_cast<size_t>(height) * width, window_background_color);
    const Rect page = doc->whole();
    Rect shown;
    if (!SectRect(area, &page, &shown)) return;

    const mask_entry* selected = doc->get_selected_mask();
    // Origin and stride are those of the whole area asked for, not of the part within the
    // document.
    const Preview preview{
        preview_pixels, previewed, modifies_mask, selected && selected->kind == MaskKind::Transparency, width, *area};
    // The part within the document is composited by itself and then put in its place.
    const int columns = RectWidthOf(shown), rows = RectHeightOf(shown);
    std::vector<uint32_t> pixels(static_cast<size_t>(rows) * columns);
    const SpanBlock target{pixels.data(), {false, shown.top, shown.left, columns}, rows};
    // When the effect is on the canvas itself, its result takes the place of the canvas pixels as
    // the ground for the items.
    if (previewed != doc)
        read_canvas(doc, target);
    else
        for (int i = 0; i < rows; ++i)
            std::copy_n(preview.at(shown.top + i, shown.left), columns, target.pixels_at(i));

    CruiserIterator items(&doc->children, false, true);
    while (cruiser* item = items.next_item()) {
        if (item->is_hidden()) continue;
        auto* pixel_layer = dynamic_cast<layer*>(item);
        if (item == previewed && pixel_layer)
            lay_preview(pixel_layer, target, preview);
        else
            lay_item(item, target, {.raster_copies = false, .as_masks = false});
    }
    // The light comes last, over the finished colours, as in composite.
    if (is_lit(doc)) light_preview(doc, target, preview);
    for (int i = 0; i < rows; ++i)
        std::copy_n(target.pixels_at(i), columns,
                    out + static_cast<ptrdiff_t>(shown.top - area->top + i) * width + (shown.left - area->left));
}

void pb_get_layer_rendered(canvas* doc, picture* item, int16_t row, int16_t col, int16_t count, uint32_t* out) {
    const Span line{false, row, col, count};
    read_wet_combined(item, line, out);
    // The cast is reached only when the item isn't the document, and then it has to be a layer. A
    // layer whose depth method is 0 stays unlit.
    const bool takes_part = item == doc || static_cast<const layer*>(item)->depth_method != 0;
    if (!is_lit(doc) || !item->depth_plane.valid() || !takes_part) return;
    // Row and column count in the item's own pixels, and the kept depth is shared with the
    // document's passes, so composite_start belongs between the two.
    const DepthPair depth = depth_of(line, [&](const Span& span, uint32_t* to) {
        pb_get_layer_depth(item, static_cast<int16_t>(span.row), static_cast<int16_t>(span.col),
                           static_cast<int16_t>(span.count), to);
    });
    Renderer::apply_impasto_alpha(doc->impasto, out, depth.current, depth.before, count, col == 0, item->is_document);
    keep_depth(line);
}
