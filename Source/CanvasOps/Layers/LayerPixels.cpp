/*
 * Moves pixels between the document and its layers, one plane and one row at a time.
 * copy_selected_planes makes the planes a layer lacks, copies the same document area into it and,
 * when masked, sends each cell through masked_cell; erase_selected_pixels fills such an area with
 * paper or clears it. The top byte of the colour plane means two things: in the document it is the
 * selection, in a layer the transparency. Rectangles are turned into each picture's own before its
 * planes are touched.
 */
#include "Source/CanvasOps/Layers/LayerPixels.h"

#include "Source/Document/DigitalWet.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Selections/MaskedPixels.h"
#include "Source/Selections/SelectionState.h"

namespace {

// What stays of a cell where the document is not wholly selected.
uint32_t masked_cell(uint32_t cell, uint32_t outside, picture_plane plane, const IPictureDatabase& source) {
    // The larger byte is the clearer one: a cell at 40 where the selection holds 100 becomes 100,
    // and a cell at 200 stays at 200.
    if (plane == &picture::color_plane) return with_transparency(cell, std::max(top_byte(cell), outside));
    const uint32_t empty = source.GetConstValue();
    if (outside == kUnselected) return empty;
    if (plane != &picture::depth_plane || source.GetType() != kLongData || outside == 0) return cell;
    // 257 stretches a byte to 16 bits, so 255 gives 65535. The two weights add up to 65535, and
    // the sum with its rounding half still fits in 32 bits. With outside at 128, flat is 32896,
    // and a depth of 1000 over an empty 0 becomes 498.
    const uint32_t flat = outside * 257;
    return ((cell & 0xFFFF) * (65535 - flat) + (empty & 0xFFFF) * flat + 0x8000) >> 16;
}

} // namespace

bool is_clear(const picture_database& plane, const Rect& own_area) {
    if (!plane.valid()) return true;
    std::vector<uint32_t> row(RectWidthOf(own_area));
    for (int y = own_area.top; y < own_area.bottom; ++y) {
        plane->pb_get_extended(y, own_area.left, RectWidthOf(own_area), row.data());
        if (std::ranges::any_of(row, [](uint32_t pixel) { return top_byte(pixel) != kUnselected; })) return false;
    }
    return true;
}

bool is_reference_layer(const cruiser* item) {
    return item && !item->is_document && item->kind == CruiserKind::Layer &&
           static_cast<const layer*>(item)->is_reference();
}

// A plane that is there already is kept, whatever its size. Whether a new one could be made shows
// only in its validity afterwards.
bool assure_plane(picture& p, picture_plane plane, const picture& model) {
    picture_database like = model.*plane;
    if (!(p.*plane).valid()) picture_database::new_database(p.*plane, &p, p.width, p.height, like);
    return (p.*plane).valid();
}

void copy_plane_area(const picture_database& from, const Rect& own_area, const picture_database& to, Point corner) {
    if (EmptyRect(&own_area)) return;
    std::vector<uint32_t> row(RectWidthOf(own_area));
    for (int y = 0; y < RectHeightOf(own_area); ++y) {
        from->pb_get_extended(own_area.top + y, own_area.left, RectWidthOf(own_area), row.data());
        to->pb_put(corner.v + y, corner.h, RectWidthOf(own_area), row.data());
    }
}

// False may come after some planes are filled, so the target is then incomplete.
bool copy_selected_planes(canvas* doc, picture& source, layer& target, bool masked) {
    const Rect area = target.bounds, from = own_rect(source, area), to = own_rect(target, area);
    const int width = RectWidthOf(area);
    std::vector<uint32_t> row(width), selection(width);
    for (const picture_plane plane : kPicturePlanes) {
        const picture_database& cells = source.*plane;
        if (!cells.valid()) continue;
        if (!assure_plane(target, plane, source)) return false;
        const bool is_colour = plane == &picture::color_plane;
        // The wet plane of liquid ink is copied whole, whatever the selection.
        const bool obeys = masked && !(plane == &picture::wet_plane && source.kind == CruiserKind::LiquidInk);
        for (int y = 0; y < RectHeightOf(area); ++y) {
            cells->pb_get_extended(from.top + y, from.left, width, row.data());
            if (obeys) doc->color_plane->pb_get_extended(area.top + y, area.left, width, selection.data());
            for (int x = 0; x < width; ++x) {
                // The document's top byte is its selection, which the layer would otherwise take
                // for transparency.
                if (is_colour && source.is_document) row[x] &= kColourBits;
                if (obeys) row[x] = masked_cell(row[x], top_byte(selection[x]), plane, *cells.operator->());
            }
            (target.*plane)->pb_put(to.top + y, to.left, width, row.data());
        }
    }
    if (source.digital_wet) {
        target.digital_wet = new DigitalWet(*source.digital_wet);
        target.digital_wet->SetWetRect(&target);
    }
    if (!masked) return true;
    // What is cut from a layer keeps that layer's own edges too, which no path makes.
    target.selection_pixels = doc->selection_pixels || !source.is_document;
    copy_rendered_friskets(&doc->friskets, &target.friskets);
    // The copied paths still have the document's coordinates. With the layer at 30, 20, a point at
    // 50, 45 moves to 20, 25.
    const Fixed by[2] = {-target.offset_h * kFixedOne, -target.offset_v * kFixedOne};
    translate_frisket_queue(&target.friskets, by);
    return true;
}

void erase_selected_pixels(picture& p, const Rect& area, bool masked, bool keep_transparency) {
    canvas* doc = canvas::main_buffer;
    const bool clears = !p.is_document && !keep_transparency;
    const uint32_t colour = clears ? kClearPixel : doc->paper_color;
    const Rect own = own_rect(p, area);
    masked ? fill_picture_rect_mask(&p, &own, colour, clears, true) : fill_picture_rect(&p, &own, colour, clears, true);
    doc->dirty = true;
}

void exchange_planes_and_place(picture& a, picture& b) {
    for (const picture_plane plane : kPicturePlanes) {
        std::swap(a.*plane, b.*plane);
        // The planes have changed hands, so each is told which picture it belongs to now.
        database_new_picture(a.*plane, &a);
        database_new_picture(b.*plane, &b);
    }
    for (const auto field : {&picture::height, &picture::width, &picture::origin_h, &picture::origin_v})
        std::swap(a.*field, b.*field);
    std::swap(a.offset_h, b.offset_h);
    std::swap(a.offset_v, b.offset_v);
    std::swap(a.bounds, b.bounds);
    std::swap(a.floating, b.floating);
}
