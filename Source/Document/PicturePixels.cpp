/*
 * Fills, copies and masks rows of picture pixels. The masked writers mix old pixels back into a
 * new row as far as a mask says. Masks are read from top bytes: a document keeps its selection in
 * those of its colours, while a layer has its transparency there and looks the selection up at its
 * place in the document. The mixing functions at the end do the arithmetic for both cases.
 */
#include "Source/Document/PicturePixels.h"

#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/Undo/UndoPool.h"

#include <algorithm>
#include <bit>
#include <optional>

// The planes beside the colours, each with the value of a place without paint of its kind.
static std::vector<std::pair<picture_database*, uint32_t>> empty_planes(picture& p) {
    std::vector<std::pair<picture_database*, uint32_t>> planes;
    const auto add = [&](picture_database& plane, uint32_t value) {
        if (plane.valid()) planes.emplace_back(&plane, value);
    };
    switch (p.kind) {
    case CruiserKind::WaterColor:
        add(p.depth_plane, 0);
        add(p.digital_wet_plane, 0);
        add(p.wet_plane, 0);
        break;
    case CruiserKind::LiquidInk:
        // Depth here is a float kept as its 32 bits, and -0.5 stands for no ink, so a plain 0
        // would not be empty.
        add(p.depth_plane, std::bit_cast<uint32_t>(-0.5f));
        add(p.wet_plane, 0xFF000000);
        break;
    default:
        // The handle is tested here already, because the argument for add reads through it before
        // add can test it.
        if (p.depth_plane.valid()) add(p.depth_plane, p.depth_plane->GetConstValue());
        add(p.digital_wet_plane, 0);
    }
    return planes;
}

void fill_picture_rect(picture* p, const Rect* r, uint32_t color, bool replace_transparency, bool progress) {
    const Rect all = p->whole();
    Rect area;
    if (!SectRect(r, &all, &area)) return;
    std::optional<ProgressScope> shown;
    if (progress) shown.emplace(int16_t{47});

    const int width = RectWidthOf(area), height = RectHeightOf(area);
    const std::vector<uint32_t> colors(width, color);
    std::vector<std::pair<picture_database*, std::vector<uint32_t>>> others;
    for (const auto& [plane, value] : empty_planes(*p))
        others.emplace_back(plane, std::vector<uint32_t>(width, value));

    for (int i = 0; i < height; ++i) {
        const int row = area.top + i;
        if (replace_transparency)
            p->color_plane->pb_put(row, area.left, width, colors.data());
        else
            p->color_plane->pb_put_nomask(row, area.left, width, colors.data());
        // Thickness and wet paint are reset together with the colours, or the old paint would
        // remain with the new.
        for (const auto& [plane, values] : others)
            (*plane)->pb_put(row, area.left, width, values.data());
        if (progress) wk_fraction((i + 1) / static_cast<double>(height), false);
    }
    p->ColoursChanged(area);
}

void blit_pd(const Rect* src_rect, int dst_h, int dst_v, uint32_t channel_mask, picture* src, picture* dst) {
    const int dh = dst_h - src_rect->left, dv = dst_v - src_rect->top;
    // The rectangle is cut, in source coordinates, to where both pictures have pixels. With a left
    // of 0 and dst_h -30, dh is -30 and copying starts at source column 30, which lands on column
    // 0.
    const int top = std::max({0, int{src_rect->top}, -dv}), left = std::max({0, int{src_rect->left}, -dh});
    const int bottom = std::min({int{src->height}, int{src_rect->bottom}, dst->height - dv});
    const int right = std::min({int{src->width}, int{src_rect->right}, dst->width - dh});
    if (top >= bottom || left >= right) return;

    const int width = right - left;
    std::vector<uint32_t> row(width), old(width);
    // A copy onto the same picture must not read what it has written.
    const bool upwards = src == dst && dv > 0;
    for (int i = 0; i < bottom - top; ++i) {
        // When moving down, the lowest row goes first, since the rows above it are still to be
        // read. Overlap within a row does no harm, as the row is buffered whole.
        const int y = upwards ? bottom - 1 - i : top + i;
        read_wet_combined(src, {false, y, left, width}, row.data());
        if (channel_mask != UINT32_MAX) {
            dst->color_plane->pb_get(y + dv, left + dh, width, old.data());
            for (int x = 0; x < width; ++x)
                row[x] = (row[x] & channel_mask) | (old[x] & ~channel_mask);
        }
        dst->color_plane->pb_put(y + dv, left + dh, width, row.data());
    }
}

void pic_put_obey_frisket(picture* p, int16_t row, int16_t col, int16_t n, uint32_t* pixels, uint32_t* mask_row) {
    canvas* doc = canvas::main_buffer;
    if (!doc || !doc->selection_masks) {
        p->color_plane->pb_put_nomask(row, col, n, pixels);
        return;
    }
    if (ppof_pixel_cnt < n && !reallocate_ppof_buffer(n)) return;
    uint32_t* old = ppof_buf;
    p->color_plane->pb_get(row, col, n, old);
    // The document's old pixels carry the selection in their own top bytes. For a layer it is read
    // from the document at the layer's offset, into the buffer behind the old pixels.
    if (p == doc && !mask_row) {
        mask_restore(pixels, old, n);
    } else {
        if (!mask_row) {
            mask_row = ppof_buf + ppof_pixel_cnt;
            doc->color_plane->pb_get_extended(row + p->offset_v, col + p->offset_h, n, mask_row);
        }
        mask_restore(pixels, old, mask_row, n);
    }
    p->color_plane->pb_put(row, col, n, pixels);
}

void restore_frisket_mask(picture* p, int16_t row, int16_t col, int16_t n, uint32_t* pixels, uint32_t* saved,
                          bool alpha) {
    canvas* doc = canvas::main_buffer;
    // Without a separate selection row, the top bytes of saved decide how much of it returns. The
    // result stays in pixels; nothing is written to the picture here.
    if (!doc || p == doc || !doc->selection_active) {
        mask_restore(pixels, saved, n);
        return;
    }
    std::vector<uint32_t> selection(n);
    doc->color_plane->pb_get_extended(row + p->offset_v, col + p->offset_h, n, selection.data());
    if (alpha)
        mask_restore_alpha(pixels, saved, selection.data(), n);
    else
        mask_restore(pixels, saved, selection.data(), n);
}

void pb_get_xundo(canvas* doc, int16_t row, int16_t col, int16_t n, uint32_t* out) {
    undo_stack_entry* step = newest_undo_step(doc);
    if (!step) {
        doc->color_plane->pb_get(row, col, n, out);
        return;
    }
    // The step may belong to a layer, and then row and col count in that layer's planes, not in
    // the document's.
    picture* target = step->target ? step->target : doc;
    if (step->color.valid())
        step->color->pb_get_combined(target->color_plane, row, col, n, out);
    else
        target->color_plane->pb_get(row, col, n, out);
}

Rect own_rect(const picture& p, Rect in_document) {
    OffsetRect(&in_document, -p.offset_h, -p.offset_v);
    return in_document;
}

Rect document_rect(const picture& p, Rect own) {
    OffsetRect(&own, p.offset_h, p.offset_v);
    return own;
}

// Spreads a byte over 16 bits and meets both ends: 0 stays 0, and 255 * 257 is 65535.
static uint16_t weight_of(uint32_t pixel) { return static_cast<uint16_t>((pixel >> 24) * 257); }

uint32_t mix_paint(uint32_t from, uint32_t to, uint16_t weight) {
    const uint32_t mixed = mix_colors_mask(from, to, weight);
    if (top_byte(from) == top_byte(to)) return mixed;
    // Coverage is 255 less the top byte, so a wholly clear side weighs 0 and lends no colour. The
    // sum is at most 255 * 65535; times 255, plus half the sum for rounding, it still fits into 32
    // bits.
    const uint32_t first = (255 - top_byte(from)) * (65535u - weight), second = (255 - top_byte(to)) * weight;
    const uint32_t sum = first + second;
    // Happens when the full weight is on a clear pixel, and keeps the loop below from dividing by
    // zero.
    if (sum == 0) return mixed;
    uint32_t pixel = mixed & kTopBits;
    for (const int shift : {0, 8, 16})
        pixel |= ((from >> shift & 255) * first + (to >> shift & 255) * second + sum / 2) / sum << shift;
    return pixel;
}

// The top byte of the old pixel stays whatever the weight is; mask_restore_alpha mixes it as well.
void mask_restore(uint32_t* new_row, const uint32_t* old_row, const uint32_t* mask_row, int16_t n) {
    for (int i = 0; i < n; ++i)
        new_row[i] = (old_row[i] & 0xFF000000) | mix_colors(new_row[i], old_row[i], weight_of(mask_row[i]));
}

void mask_restore(uint32_t* new_row, const uint32_t* old_row, int16_t n) { mask_restore(new_row, old_row, old_row, n); }

void mask_restore_alpha(uint32_t* new_row, const uint32_t* old_row, const uint32_t* mask_row, int16_t n) {
    for (int i = 0; i < n; ++i)
        new_row[i] = mix_paint(new_row[i], old_row[i], weight_of(mask_row[i]));
}
