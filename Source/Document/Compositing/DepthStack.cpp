/*
 * Builds the relief by which a document is lit, and merges or flattens the relief of layers. A
 * pass starts from neutral depth, adds the document's own plane, then lets each visible item
 * before a stop change the rows: relief is combined in, and paint without relief lowers the
 * lighting weight in the top byte. Colours are read, masked and faded before they steer the depth.
 * Rows pass through the shared buffers itembuf, itembuf2 and itemdepth, whose content lasts only
 * until the next step that fills them. The last functions ask whether a layer's paint lies on
 * relief.
 */
#include "Source/Document/Compositing/DepthStack.h"

#include "Frameworks/Renderer/Renderer.h"
#include "RIPLib/Source/Combine/CombineSetup.h"
#include "RIPLib/Source/Raster/EachProcessor.h"
#include "Source/Core/Rectangles.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/DocumentHooks.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/FloatGeometry.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Outlines/ShapeRaster.h"
#include "Source/Document/TextItem.h"

#include <algorithm>

void read_wet_combined(picture* p, const Span& span, uint32_t* out) {
    read_span(p->color_plane, span, out);
    if (!p->digital_wet || p->digital_wet->AllDry() || !p->digital_wet_plane.valid()) return;
    // Wet paint goes through the shared itemdepth buffer, hence the parts of limited length; skip
    // keeps the output in step with them.
    by_parts(span, kLongestSpan, [&](const Span& part, int skip) {
        read_span(p->digital_wet_plane, part, itemdepth);
        DigitalWet::ApplyWetPaint(*p, out + skip, itemdepth, part.count, document_hooks.settings().wet_fringe);
    });
}

void get_wet_combined(picture* p, int16_t row, int16_t col, int16_t count, uint32_t* out) {
    read_wet_combined(p, {false, row, col, count}, out);
}

namespace {

// Wet layers keep other things in that plane.
bool has_relief(const picture& pixels) {
    return pixels.depth_plane.valid() && pixels.kind != CruiserKind::WaterColor &&
           pixels.kind != CruiserKind::LiquidInk;
}

// Watercolour stains what is below, however much of it: ridges go on catching the light.
bool is_wash(const layer& item) { return item.kind == CruiserKind::WaterColor && item.method == kCombineDye; }

// A null stop takes in all items. The colours of the previewed layer come from preview_row instead
// of its plane; each line of the target would read that same row, so a preview fits a target of
// one line.
struct DepthPass {
    cruiser* stop = nullptr;
    Point drag = {}; // of the selected items
    picture* previewed = nullptr;
    const uint32_t* preview_row = nullptr;
};

// Relief fades behind a mask, but not with the layer: who makes thick paint clearer keeps its ridges to the last.
void mask_relief(uint32_t* depth, int count, const layer_mask* mask, const Span& at) {
    if (!mask) return;
    static std::vector<uint8_t> shown;
    shown.resize(static_cast<size_t>(count));
    read_mask_span(*mask, at, shown.data());
    // Relief shrinks towards flat: a height of 100 where the mask shows 51 becomes 100 * 51 / 255
    // = 20.
    for (int i = 0; i < count; ++i)
        depth[i] = Renderer::kFlatDepth + Renderer::relief_of(depth[i]) * shown[static_cast<size_t>(i)] / 255;
}

// Scales the opacity, not the clearness: with 32768 an opaque pixel keeps 255 * 32768 / 65535 =
// 127 and so gets clearness 128.
void fade(uint32_t* colors, int count, uint32_t opacity) {
    if (opacity == UINT16_MAX) return;
    for (int i = 0; i < count; ++i)
        colors[i] = (colors[i] & 0xFFFFFF) | (255 - (255 - (colors[i] >> 24)) * opacity / UINT16_MAX) << 24;
}

void combine_depth(layer* item, const Span& local, const uint32_t* colors, const layer_mask* mask, const Span& at,
                   uint32_t* out) {
    read_span(item->depth_plane, local, itembuf2);
    // Replaced depth follows the colours, which have faded already.
    if (item->depth_method != Renderer::kReplaceDepth) mask_relief(itembuf2, local.count, mask, at);
    // The setup chooses the method for the call after it. kDepthBase goes with stacked rows;
    // merging into a picture's own plane passes 0 instead.
    Renderer::depth_combine_setup(item->depth_method);
    Renderer::call_depth_combine_proc(out, itembuf2, colors, kDepthBase, local.count);
}

// Paint with relief opens the lighting where it covers, on its own slopes; paint without closes it.
[[gnu::optimize("O3")]] EACH_PROCESSOR void cover(uint32_t* out, const uint32_t* colors, int count, bool opens) {
    for (int i = 0; i < count; ++i) {
        const uint32_t weight = out[i] >> 24, covered = 255 - (colors[i] >> 24);
        // Paint of clearness 55 covers 200: with relief it lifts a weight of 120 to 200, without
        // relief it lowers 120 to 55.
        const uint32_t changed = opens ? std::max(weight, covered) : std::min(weight, 255 - covered);
        out[i] = (out[i] & 0xFFFFFF) | changed << 24;
        const int open = static_cast<int>(colors[i] >> 24);
        // Levelling done for what lies below fades under new relief: a clearness of 51 leaves a
        // fifth of it, opaque paint none.
        if (opens) out[i] = Renderer::with_levelled(out[i], Renderer::levelled(out[i]) * open / 255);
    }
}

// What a text hides shows when it is drawn on black and on white.
void cover_by_text(text_item& text, const SpanBlock& target, const Rect& area, Point drag) {
    const int rows = target.rows(), columns = target.columns();
    const DTAffine2D to_buffer{
        1, 0, 0, 1, static_cast<float>(drag.h - target.line.col), static_cast<float>(drag.v - target.line.row)};
    std::vector<uint32_t> on_black(static_cast<size_t>(rows) * columns), on_white(on_black.size(), 0xFFFFFF);
    text.Render(to_buffer, on_black.data(), rows, columns, &area);
    text.Render(to_buffer, on_white.data(), rows, columns, &area);
    for (size_t i = 0; i < on_black.size(); ++i) {
        // Opaque text looks the same on both grounds, so nothing of what is below remains and the
        // weight falls to 0.
        const uint32_t below = clear_between(on_black[i], on_white[i]);
        target.pixels[i] = (target.pixels[i] & 0xFFFFFF) | std::min(target.pixels[i] >> 24, below) << 24;
    }
}

// A span of what a layer shows, and of its own relief.
struct Surface {
    std::vector<uint32_t> colors, depth;

    // The planes are read in the layer's own coordinates, the mask in those of the span passed in.
    // Depth stays unmasked, since replacing weighs it by the colours.
    void Read(layer& item, const Span& at) {
        const Span own = at.moved(-item.offset_h, -item.offset_v);
        colors.resize(static_cast<size_t>(at.count)), depth.resize(colors.size());
        read_span(item.color_plane, own, colors.data());
        if (const layer_mask* mask = mask_in_force(&item)) mask_span(*mask, at, colors.data());
        fade(colors.data(), at.count, item.opacity);
        read_span(item.depth_plane, own, depth.data());
    }
    int Covered(int i) const { return 255 - static_cast<int>(colors[static_cast<size_t>(i)] >> 24); }
    int Height(int i) const { return Renderer::relief_of(depth[static_cast<size_t>(i)]); }
};

// Where paint ends over relief that it hides, their heights differ: a false light would stand round the paint, the
// stronger the thinner it is. The surfaces begin a pixel before the row.
void level_edges(const Surface& now, const Surface& before, std::span<const uint32_t> below, std::span<uint32_t> row) {
    constexpr int kSteepest = 4; // of an edge so soft that it throws no such line
    for (int x = 0; uint32_t & pixel : row) {
        // The surfaces start a pixel early, so row[x] belongs to index x + 1 and index x is its
        // left neighbour. Therefore below is read before x is raised.
        const int hidden = std::abs(Renderer::stacked_depth(below[x]) - Renderer::stacked_depth(kNeutralDepth));
        const int left = x++, here = now.Covered(x);
        const int edge = std::max(std::abs(here - now.Covered(left)), std::abs(here - before.Covered(x)));
        if (edge == 0 || hidden == 0) continue;
        const int own = std::max({std::abs(now.Height(left)), std::abs(now.Height(x)), std::abs(before.Height(x))});
        // An edge of 32 with hidden 100 and own 50 gives 128 * 100 / 100 = 128, about half of
        // kWhollyLevel. With own 200 it is 64, so strong ridges in the paint itself keep more of
        // their light. The check above keeps the divisor from being 0.
        const int share =
            std::min(kSteepest * edge, 255) * hidden / std::max(hidden, own) * Renderer::kWhollyLevel / 255;
        pixel = Renderer::with_levelled(pixel, std::max(share, Renderer::levelled(pixel)));
    }
}

// The layer's relief takes the place of what is below.
void hide_relief(layer& item, const SpanBlock& target, const Rect& covered, Point drag) {
    static Surface now, before;
    static std::vector<uint32_t> below;
    Renderer::depth_combine_setup(Renderer::kReplaceDepth);
    for (int i = 0, read = 0; i < target.lines; ++i) {
        const Span line = target.line_at(i);
        const SpanPart part = clip_span(line, covered);
        if (part.count < 1) continue;
        // The extra pixel gives the first one a left neighbour; output therefore starts at index 1
        // of the surfaces.
        const Span at = line.part(part.skip - 1, part.count + 1).moved(-drag.h, -drag.v);
        // Only the first line needs its predecessor read; afterwards the swap hands each line on.
        // That works because the lines that meet a rectangle follow one another without gaps. For
        // spans that run down, the line before lies to the left.
        if (read++ == 0) before.Read(item, at.down ? at.moved(-1, 0) : at.moved(0, -1));
        now.Read(item, at);
        const std::span out(target.pixels_at(i) + part.skip, static_cast<size_t>(part.count));
        // Kept from before the combining, which overwrites the heights that level_edges compares.
        below.assign(out.begin(), out.end());
        Renderer::call_depth_combine_proc(out.data(), &now.depth[1], &now.colors[1], kDepthBase, part.count);
        cover(out.data(), &now.colors[1], part.count, true);
        level_edges(now, before, below, out);
        std::swap(now, before);
    }
}

bool is_raised(const SpanBlock& target) {
    const std::span all(target.pixels, static_cast<size_t>(target.rows()) * target.columns());
    return std::ranges::any_of(all, [](uint32_t depth) { return (depth ^ kNeutralDepth) & 0xFFFFFF; });
}

void add_item_depth(cruiser* item, const SpanBlock& target, const DepthPass& pass) {
    const Point drag = item->selected ? pass.drag : Point{};
    const bool is_previewed = pass.preview_row && item == pass.previewed && item->kind == CruiserKind::Layer;
    const Rect area = target.rect();
    // A stroke in preview may reach past the layer's present bounds, so its whole picture counts.
    Rect bounds = is_previewed ? offset_rect(pass.previewed->whole(), item->offset_h, item->offset_v)
                               : offset_rect(item->bounds, drag.h, drag.v);
    ++bounds.right, ++bounds.bottom; // the pixels whose slope begins on the paint
    Rect covered;
    if (!SectRect(&bounds, &area, &covered)) return;

    cruiser* drawn = drawn_item(item);
    const Rect local = offset_rect(covered, -target.line.col, -target.line.row);
    if (drawn->kind == CruiserKind::Text) {
        cover_by_text(*static_cast<text_item*>(drawn), target, local, drag);
    } else if (drawn->kind == CruiserKind::Shape) {
        auto* s = static_cast<shape*>(drawn);
        const Rect source = offset_rect(covered, -drag.h, -drag.v);
        for (const bool stroke : {false, true})
            if (stroke ? s->is_stroked() : s->is_filled())
                render_shape(s, &source, 1, target.pixels, static_cast<int16_t>(target.rows()),
                             static_cast<int16_t>(target.columns()), &local, stroke, false, true);
    } else if (auto* pixels = dynamic_cast<layer*>(drawn); pixels && pixels->opacity > 0 && !is_wash(*pixels)) {
        // The mask is the item's, even when drawn_item gave another one to draw. That one covers
        // with its colours but adds no relief.
        const layer_mask* mask = mask_in_force(item);
        const bool has_depth = drawn == item && depth_method_of(*pixels) != Renderer::kIgnoreDepth;
        // Edges need levelling only over relief; flat ground takes the loop below. So does a
        // previewed layer, because hide_relief reads colours from the plane and not from
        // preview_row.
        if (has_depth && !is_previewed && pixels->depth_method == Renderer::kReplaceDepth && is_raised(target))
            return hide_relief(*pixels, target, covered, drag);
        for (int i = 0; i < target.lines; ++i) {
            const Span line = target.line_at(i);
            const SpanPart part = clip_span(line, covered);
            const Span at = line.part(part.skip, part.count).moved(-drag.h, -drag.v);
            const Span own = at.moved(-pixels->offset_h, -pixels->offset_v);
            if (is_previewed)
                std::copy_n(pass.preview_row + part.skip, part.count, itembuf);
            else
                read_span(pixels->color_plane, own, itembuf);
            // Mask and opacity come first, as both combine_depth and cover go by the resulting
            // clearness.
            if (mask) mask_span(*mask, at, itembuf);
            fade(itembuf, part.count, pixels->opacity);
            uint32_t* out = target.pixels_at(i) + part.skip;
            if (has_depth) combine_depth(pixels, own, itembuf, mask, at, out);
            cover(out, itembuf, part.count, has_depth);
        }
    }
}

void composite_depth(picture* doc, const SpanBlock& target, const DepthPass& pass) {
    std::fill_n(target.pixels, static_cast<size_t>(target.rows()) * target.columns(), kNeutralDepth);
    for (int i = 0; i < target.lines && doc->depth_plane.valid() && !doc->is_hidden(); ++i) {
        read_span(doc->depth_plane, target.line_at(i), itembuf);
        Renderer::depth_composite_add(target.pixels_at(i), itembuf, nullptr, 0, target.line.count);
    }
    CruiserIterator items(&doc->children, true, true); // groups may be the stop, too
    // The stop is compared before visibility is asked, so a hidden stop ends the pass, too.
    for (cruiser* item; (item = items.next_item()) && item != pass.stop;)
        if (!item->is_hidden()) add_item_depth(item, target, pass);
}

} // namespace

// A layer without usable relief counts as ignoring depth, whatever method is set on it.
int16_t depth_method_of(const layer& item) {
    return has_relief(item) ? item.depth_method : int16_t{Renderer::kIgnoreDepth};
}

void pb_get_depth_composited(picture* doc, cruiser* stop, const Span& span, uint32_t* out, picture* previewed,
                             const uint32_t* preview_row) {
    composite_depth(doc, {out, span}, {.stop = stop, .previewed = previewed, .preview_row = preview_row});
}

// Rows follow one another without gaps, so out must hold width times height values.
void composite_depth(picture* doc, const Rect& area, Point drag, uint32_t* out, cruiser* stop) {
    composite_depth(doc, {out, {false, area.top, area.left, RectWidthOf(area)}, RectHeightOf(area)},
                    {.stop = stop, .drag = drag});
}

void pb_get_layer_depth(picture* p, int16_t row, int16_t col, int16_t count, uint32_t* out) {
    const Span span{false, row, col, count};
    std::fill_n(out, count, kNeutralDepth);
    if (!p->depth_plane.valid()) return;
    if (p->is_document) {
        read_span(p->depth_plane, span, itembuf);
        Renderer::depth_composite_add(out, itembuf, nullptr, 0, count);
    } else {
        read_span(p->color_plane, span, itembuf);
        // Neither mask nor opacity enters here: the layer's relief is laid on neutral depth by its
        // paint alone.
        combine_depth(static_cast<layer*>(p), span, itembuf, nullptr, span, out);
    }
}

// Levelling is prepared only where the item's paint hides relief, by ignoring or by replacing it.
// The cases in which Row does nothing are ruled out here as well.
ReliefMerge::ReliefMerge(layer& item, picture& below) : item_(item), below_(below) {
    const int16_t method = depth_method_of(item);
    if (item.opacity > 0 && below.depth_plane.valid() && !is_wash(item) &&
        (method == Renderer::kIgnoreDepth || method == Renderer::kReplaceDepth))
        level_.emplace(item, below);
}

// Merges one row of relief into the plane below; the offsets turn the span into each picture's own
// place. colors must hold at.count pixels. When relief is replaced, the mask can act only through
// these colours, and they are faded in place, which the caller gets to see.
void ReliefMerge::Row(const Span& at, std::span<uint32_t> colors, const layer_mask* mask) {
    if (item_.opacity == 0 || !below_.depth_plane.valid() || is_wash(item_)) return;
    static std::vector<uint32_t> own, depth;
    const Span there = at.moved(-below_.offset_h, -below_.offset_v);
    depth.resize(colors.size());
    read_span(below_.depth_plane, there, depth.data());
    // An item that ignores depth comes in as flat relief, which then replaces what is below.
    own.assign(colors.size(), Renderer::kFlatDepth);
    if (depth_method_of(item_) != Renderer::kIgnoreDepth)
        read_span(item_.depth_plane, at.moved(-item_.offset_h, -item_.offset_v), own.data());
    if (level_) level_->Raise(at, own);
    // Without level_ the method is neither ignoring nor replacing, as the constructor sets it up
    // for both. Replacing goes by faded colours, the other methods by masked relief.
    const int16_t method = level_ ? int16_t{Renderer::kReplaceDepth} : item_.depth_method;
    if (method == Renderer::kReplaceDepth)
        fade(colors.data(), at.count, item_.opacity);
    else
        mask_relief(own.data(), at.count, mask, at);
    Renderer::depth_combine_setup(method);
    Renderer::call_depth_combine_proc(depth.data(), own.data(), colors.data(), 0, at.count);
    // Depth is held to 16 bits before it is stored: 0x012345 becomes 0x00FFFF, and the top byte
    // stays.
    for (uint32_t& value : depth)
        value = (value & 0xFF000000) | std::min<uint32_t>(value & 0xFFFFFF, UINT16_MAX);
    below_.depth_plane->pb_put(there.row, there.col, there.count, depth.data());
}

// Replaces relief with flat depth as far as the paint covers it. A row that is flat already is not
// written back.
void level_relief(picture& pixels, const Span& at, const uint32_t* paint) {
    if (!has_relief(pixels)) return;
    const Span own = at.moved(-pixels.offset_h, -pixels.offset_v);
    const auto count = static_cast<size_t>(at.count);
    const std::vector<uint32_t> flat(count, Renderer::kFlatDepth);
    std::vector<uint32_t> depth(count);
    read_span(pixels.depth_plane, own, depth.data());
    if (depth == flat) return;
    Renderer::depth_combine_setup(Renderer::kReplaceDepth);
    Renderer::call_depth_combine_proc(depth.data(), flat.data(), paint, 0, at.count);
    pixels.depth_plane->pb_put(own.row, own.col, own.count, depth.data());
}

// Whether what lies below the layer's paint within an area is so high anywhere, or so deep.
static bool lies_on_relief(canvas& doc, layer& item, Rect area, int height) {
    const int flat = Renderer::stacked_depth(kNeutralDepth);
    const Rect page = doc.whole();
    if (!SectRect(&area, &page, &area)) return false;
    std::vector<uint32_t> colors(kTileCells), depth(kTileCells);
    // A part ends at the next multiple of kTileSide: an area that starts inside a tile gets a
    // shorter first part, and later ones follow the tiles.
    const auto end_of_part = [](int at, int end) { return std::min(end, (at / kTileSide + 1) * kTileSide); };
    for (int top = area.top, bottom; top < area.bottom; top = bottom) {
        bottom = end_of_part(top, area.bottom);
        for (int left = area.left, right; left < area.right; left = right) {
            right = end_of_part(left, area.right);
            const SpanBlock part{depth.data(), {false, top, left, right - left}, bottom - top};
            const std::span shown = std::span(colors).first(static_cast<size_t>(part.rows()) * part.columns());
            for (int i = 0; i < part.lines; ++i)
                read_shown(item, part.line_at(i), &shown[static_cast<size_t>(part.columns()) * i]);
            // A part without paint is passed over before the stack below it is composited, which
            // is the greater work.
            if (std::ranges::all_of(shown, [](uint32_t color) { return color >> 24 == 255; })) continue;
            composite_depth(&doc, part, {.stop = &item});
            // One painted pixel is enough, and the absolute value lets hollows count like ridges.
            for (size_t i = 0; i < shown.size(); ++i)
                if (shown[i] >> 24 < 255 && std::abs(Renderer::stacked_depth(depth[i]) - flat) >= height) return true;
        }
    }
    return false;
}

// A height of 1 lets any relief count. The method is read directly, not through depth_method_of: a
// layer set to another method gives false even if it has no relief of its own.
bool hides_relief(canvas& doc, layer& item) {
    return item.depth_method == Renderer::kIgnoreDepth && lies_on_relief(doc, item, item.bounds, 1);
}

// The layer's settings are tested first, so the stack is searched only for one that adds its
// depth. Relief counts from 64 steps above or below neutral.
bool adds_to_ridges(canvas& doc, layer& item, const Rect& area) {
    constexpr int kRidge = 64;
    return item.method == kCombineDefault && depth_method_of(item) == Renderer::kAddDepth &&
           lies_on_relief(doc, item, area, kRidge);
}
