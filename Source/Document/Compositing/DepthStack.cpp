#include "Source/Document/Compositing/DepthStack.h"

#include "Frameworks/Renderer/Renderer.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/LayerTree.h"
#include "Source/Shapes/Shape.h"
#include "Source/Shapes/ShapeRaster.h"
#include "Source/Text/Geometry/FloatGeometry.h"
#include "Source/Text/TextLayer.h"
#include "Source/WetMedia/DigitalWet.h"

void read_wet_combined(picture* p, const Span& span, uint32_t* out) {
    read_span(p->color_plane, span, out);
    if (!p->digital_wet || p->digital_wet->AllDry() || !p->digital_wet_plane.valid()) return;
    read_span(p->digital_wet_plane, span, itemdepth);
    DigitalWet::ApplyWetPaint(*p, out, itemdepth, span.count, global_wet_fringe);
}

void get_wet_combined(picture* p, int16_t row, int16_t col, int16_t count, uint32_t* out) {
    read_wet_combined(p, {false, row, col, count}, out);
}

namespace {

void add_layer_depth(layer* item, const Span& local, uint32_t* out) {
    read_span(item->depth_plane, local, itembuf);
    read_span(item->color_plane, local, itembuf2);
    Renderer::depth_combine_setup(item->depth_method);
    Renderer::call_depth_combine_proc(out, itembuf, itembuf2, kDepthBase, local.count);
}

// Paint with relief opens the lighting where it covers; paint without closes it.
void cover(uint32_t* out, const uint32_t* colors, int count, bool opens) {
    for (int i = 0; i < count; ++i) {
        const uint32_t weight = out[i] >> 24, clear = colors[i] >> 24;
        const uint32_t changed = opens ? std::max(weight, 255 - clear) : std::min(weight, clear);
        out[i] = (out[i] & 0xFFFFFF) | changed << 24;
    }
}

} // namespace

void pb_get_depth_composited(picture* doc, cruiser* stop, const Span& span, uint32_t* out, picture* previewed,
                             const uint32_t* preview_row) {
    std::fill_n(out, span.count, kNeutralDepth);
    if (doc->depth_plane.valid()) {
        read_span(doc->depth_plane, span, itembuf);
        Renderer::depth_composite_add(out, itembuf, nullptr, 0, span.count);
    }

    const int rows = span.down ? span.count : 1, columns = span.down ? 1 : span.count;
    CruiserIterator items(&doc->children, false, true);
    for (cruiser* item; (item = items.next_item()) && item != stop;) {
        if (item->is_hidden()) continue;
        auto* pixels = dynamic_cast<layer*>(item);
        const bool has_depth = pixels && pixels->depth_plane.valid() &&
                               (item->kind == CruiserKind::Layer || item->kind == CruiserKind::Plugin);
        if (has_depth) add_layer_depth(pixels, span.moved(-item->offset_h, -item->offset_v), out);

        const bool is_previewed = preview_row && item == previewed && item->kind == CruiserKind::Layer;
        Rect covered = item->bounds;
        if (is_previewed) {
            covered = previewed->whole();
            OffsetRect(&covered, item->offset_h, item->offset_v);
        }
        const SpanPart part = clip_span(span, covered);
        if (part.count < 1) continue;
        if (item->kind == CruiserKind::Shape || item->kind == CruiserKind::Text) {
            const Span met = span.part(part.skip, part.count);
            const Rect source{static_cast<int16_t>(met.row), static_cast<int16_t>(met.col),
                              static_cast<int16_t>(met.row + (span.down ? met.count : 1)),
                              static_cast<int16_t>(met.col + (span.down ? 1 : met.count))};
            Rect local = source;
            OffsetRect(&local, -span.col, -span.row);
            if (item->kind == CruiserKind::Text) {
                const DTAffine2D to_buffer{1, 0, 0, 1, static_cast<float>(-span.col), static_cast<float>(-span.row)};
                CText* text = static_cast<text_cruiser*>(item)->text;
                if (text) text->Render(to_buffer, out, rows, columns, &local);
                continue;
            }
            auto* s = static_cast<shape*>(item);
            for (const bool stroke : {false, true})
                if (stroke ? s->is_stroked() : s->is_filled())
                    render_shape(s, &source, 1, out, static_cast<int16_t>(rows), static_cast<int16_t>(columns), &local,
                                 stroke, false, true);
        } else if (pixels) {
            const uint32_t* colors = preview_row + part.skip;
            if (!is_previewed) {
                const Span met = span.part(part.skip, part.count).moved(-item->offset_h, -item->offset_v);
                read_span(pixels->color_plane, met, itembuf);
                colors = itembuf;
            }
            cover(out + part.skip, colors, part.count, has_depth && pixels->depth_method != 0);
        }
    }
}

void pb_get_layer_depth(picture* p, int16_t row, int16_t col, int16_t count, uint32_t* out) {
    const Span span{false, row, col, count};
    std::fill_n(out, count, kNeutralDepth);
    if (!p->depth_plane.valid()) return;
    if (p->is_document) {
        read_span(p->depth_plane, span, itembuf);
        Renderer::depth_composite_add(out, itembuf, nullptr, 0, count);
    } else {
        add_layer_depth(static_cast<layer*>(p), span, out);
    }
}
