/*
 * Maps the selected layers from their rectangle onto any convex quadrilateral, in true
 * perspective, and records, stores and replays that step. perform_distort checks the corners,
 * builds a Perspective and lets reshape_selected drive it: Map places things forwards, while
 * Project walks over the new pixels and Sample looks each one up backwards in the old plane.
 * Scripts reach it through proc_distort, whose stored form is written by put_distortion and must
 * be read back in the same order. Replaying moves the recorded corners to where the layers are now
 * and calls perform_distort again.
 */
#include "Source/CanvasOps/Distort.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "Source/CanvasOps/GeometryUndo.h"
#include "Source/CanvasOps/NewPlanes.h"
#include "Source/CanvasOps/Reshaping.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/RectFields.h"
#include "Source/Scripting/ScriptList.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/SelectionState.h"

namespace {

// Rows of a matrix that turns (x, y, 1) into a place and its divisor.
using Projection = std::array<std::array<double, 3>, 3>;

// Dividing by the third row makes the scale of the whole matrix irrelevant, which adjoint relies
// on.
Place project(const Projection& m, Place at) {
    const auto row = [&](int i) { return m[i][0] * at.x + m[i][1] * at.y + m[i][2]; };
    return {row(0) / row(2), row(1) / row(2)};
}

// Otherwise a part of the rectangle would lie beyond the horizon.
bool is_convex(const quad& q) {
    // Adds up the direction of the turn at each corner; only four turns the same way reach 4 or
    // -4, so a mirrored shape passes. Crossed sides give two of each and a sum of 0, and three
    // corners in a line add nothing for that corner, so both are refused.
    int turns = 0;
    for (int i = 0; i < 4; ++i) {
        const Place a = q[i], b = q[(i + 1) % 4], c = q[(i + 2) % 4];
        const double cross = (b.x - a.x) * (c.y - b.y) - (b.y - a.y) * (c.x - b.x);
        turns += (cross > 1e-6) - (cross < -1e-6);
    }
    return std::abs(turns) == 4;
}

// From the unit square.
Projection projection_onto(const quad& q) {
    // The corners belong to (0,0), (1,0), (1,1) and (0,1). A parallelogram makes sx and sy zero,
    // hence g and h too, and the mapping is then plain affine. For (0,0), (4,0), (3,2), (1,2) g is
    // 0 and h is 1, so the middle of the square lands at (2, 1.33), not halfway down.
    const double sx = q[0].x - q[1].x + q[2].x - q[3].x, sy = q[0].y - q[1].y + q[2].y - q[3].y;
    const double dx1 = q[1].x - q[2].x, dx2 = q[3].x - q[2].x, dy1 = q[1].y - q[2].y, dy2 = q[3].y - q[2].y;
    // Zero when corners 1, 2 and 3 lie in a line, so is_convex has to come first.
    const double divisor = dx1 * dy2 - dy1 * dx2;
    const double g = (sx * dy2 - dx2 * sy) / divisor, h = (dx1 * sy - sx * dy1) / divisor;
    return {{{q[1].x - q[0].x + g * q[1].x, q[3].x - q[0].x + h * q[3].x, q[0].x},
             {q[1].y - q[0].y + g * q[1].y, q[3].y - q[0].y + h * q[3].y, q[0].y},
             {g, h, 1}}};
}

// The inverse but for a common factor, the determinant, which project divides out again. Taking
// the indices in a circle supplies the alternating signs.
Projection adjoint(const Projection& m) {
    Projection back;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            back[j][i] = m[(i + 1) % 3][(j + 1) % 3] * m[(i + 2) % 3][(j + 2) % 3] -
                         m[(i + 1) % 3][(j + 2) % 3] * m[(i + 2) % 3][(j + 1) % 3];
    return back;
}

class Perspective : public Reshaping {
public:
    Perspective(const Rect& from, const quad& corners, bool oversample)
        : from(from), forwards(projection_onto(corners)), backwards(adjoint(forwards)), oversample(oversample) {}

    Place Map(Place at) const override {
        return project(forwards, {(at.x - from.left) / RectWidthOf(from), (at.y - from.top) / RectHeightOf(from)});
    }
    bool UncoversCorners() const override { return true; }

private:
    // A mask reaches farther than the mapping holds: it gets the bounds of its item, which pixels have by now.
    Rect NewBounds(const Rect& r, const cruiser& of) const override {
        // The rectangle differs from the item's own only for something like a mask; of.bounds has
        // then been mapped already and must not be mapped twice.
        const bool in_place = r != of.bounds && dynamic_cast<const picture*>(&of);
        const Rect mapped = in_place ? of.bounds : mapped_rect(of.bounds, [this](Place at) { return Map(at); });
        // Two pixels more on every side, so a mapped extent of 100 by 50 becomes 104 by 54 about
        // the same centre.
        constexpr int kRoom = 2;
        return rect_around(centre_of(mapped), double(mapped.right) - mapped.left + 2 * kRoom,
                           double(mapped.bottom) - mapped.top + 2 * kRoom);
    }

    // Goes from a place on the page back to the unit square, on to the old rectangle, and then
    // into the plane, whose top left corner lies at from_place on the page and at from_area in its
    // own cells.
    uint32_t Sample(const PictureView* view, const plane_work& work, Place at) const {
        const Place unit = project(backwards, at);
        const double x = from.left + unit.x * RectWidthOf(from) - work.from_place.left;
        const double y = from.top + unit.y * RectHeightOf(from) - work.from_place.top;
        // Written as a negated test so that a NaN from the division fails it too. Whatever lies
        // outside the old area gets the plane's constant value.
        if (!(x >= 0 && y >= 0 && x < RectWidthOf(work.from_area) && y < RectHeightOf(work.from_area)))
            return work.from->GetConstValue();
        const Fixed h = RoundHalfUp((x + work.from_area.left) * kFixedOne),
                    v = RoundHalfUp((y + work.from_area.top) * kFixedOne);
        if (view && work.plane == &picture::depth_plane) return pb_get_tmap_dd(*view, h, v);
        // Planes other than colour and depth, and masks that come without a view, take the one
        // cell that the place falls in; their values are not blended here.
        if (!view || work.plane != &picture::color_plane) return work.from->GetPixel(v >> 16, h >> 16);
        return oversample ? pb_get_tmap_alpha(*view, h, v) : pb_get_cubic_tmap_alpha(*view, h, v);
    }

    // Samples the middles of the nine thirds of a pixel, at offsets of -1/3, 0 and 1/3 each way.
    // Pixel data is averaged byte by byte, so that no channel carries into the next; other planes
    // are averaged as whole numbers, for which the sums need 64 bits.
    uint32_t MeanOfNine(const PictureView* view, const plane_work& work, Place at) const {
        const bool whole = work.from->GetType() != kPixelData;
        // Starting at 4 rounds to the nearest: a sum of 13 gives 17 / 9 = 1, and a sum of 14 gives
        // 18 / 9 = 2.
        uint64_t sums[4] = {4, 4, 4, 4};
        for (int i = 0; i < 9; ++i) {
            const uint32_t cell = Sample(view, work, {at.x + (i % 3 - 1) / 3.0, at.y + (i / 3 - 1) / 3.0});
            for (int byte = 0; byte < 4; ++byte)
                sums[byte] += whole ? cell : cell >> 8 * byte & 255;
        }
        return static_cast<uint32_t>(whole ? sums[0] / 9
                                           : sums[0] / 9 | sums[1] / 9 << 8 | sums[2] / 9 << 16 | sums[3] / 9 << 24);
    }

    bool Fill(const picture* source, const plane_work& work) override {
        return fill_by_cover(source, work, [=, this](const plane_work& w) { return Project(source, w); });
    }

    bool Project(const picture* source, const plane_work& work) const {
        PictureView planes = source ? view_picture(const_cast<picture*>(source)) : PictureView{};
        // Colour has to be read from the plane this work names, which need not be the one the
        // picture holds.
        if (work.plane == &picture::color_plane) planes.color = work.from;
        const PictureView* view = source ? &planes : nullptr;
        // Without a picture, as for a mask, the mean is always taken, whatever oversample says.
        const bool mixes =
            !source || (oversample && (work.plane == &picture::color_plane || work.plane == &picture::depth_plane));
        const int width = RectWidthOf(work.to_area), height = RectHeightOf(work.to_area);
        std::vector<uint32_t> row(width);
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                // A pixel stands for its middle; without the half, the result would be shifted by
                // half a pixel. to_place is on the page, to_area in the plane.
                const Place middle{work.to_place.left + x + 0.5, work.to_place.top + y + 0.5};
                row[x] = mixes ? MeanOfNine(view, work, middle) : Sample(view, work, middle);
            }
            work.to->pb_put(work.to_area.top + y, work.to_area.left, width, row.data());
            // A false report ends the work at once, and the caller learns that the plane is
            // incomplete.
            if (!work.Report(static_cast<double>(y) / height)) return false;
        }
        return true;
    }

    Rect from;
    // backwards is made from forwards in the constructor, so the two must stay declared in this
    // order.
    Projection forwards, backwards;
    bool oversample;
};

constexpr int32_t kStoredItemSize = 400;

// The values are the corners, the middles of the sides, and the two matrices.
struct distortion {
    distortion_item item;
    Rect bounds;
    int16_t oversampled = 0;
};

// The header announces the sizes of the three parts that follow, and proc_distort reads them in
// this sequence.
void put_distortion(session_channel* channel, const distortion& values) {
    put_header(channel, token_distort, kStoredItemSize + sizeof values.bounds + sizeof values.oversampled);
    put_item(channel, &values.item, kStoredItemSize, kItemDistortion);
    put_fields(kRectFields, &values.bounds, channel);
    put_item(channel, &values.oversampled, sizeof values.oversampled, kItemShorts);
}

void rec_distort(const Rect& bounds, const quad& corners, bool oversample) {
    distortion values{{}, bounds, oversample};
    double* next = values.item.values;
    const Projection m = projection_onto(corners), back = adjoint(m);
    for (const Place& corner : corners)
        *next++ = corner.x, *next++ = corner.y;
    // These are mapped middles, which in perspective are not halfway between the corners.
    for (const Place side : {Place{0.5, 0}, {1, 0.5}, {0.5, 1}, {0, 0.5}})
        *next++ = project(m, side).x, *next++ = project(m, side).y;
    // Column by column. The ninth element is always 1 in projection_onto, so only eight are
    // stored.
    for (int i = 0; i < 8; ++i)
        *next++ = m[i % 3][i / 3];
    // Scaling the first two rows makes the inverse yield pixels from the rectangle's top left
    // corner, not fractions of its extents.
    const int factors[] = {RectWidthOf(bounds), RectHeightOf(bounds), 1};
    for (int i = 0; i < 9; ++i)
        *next++ = back[i % 3][i / 3] * factors[i % 3];
    put_distortion(nullptr, values);
}

struct points_line {
    const char* keyword;
    std::array<const char*, 8> names;
};
constexpr points_line kLines[] = {{"quad1", {"p0X", "p0Y", "p1X", "p1Y", "p2X", "p2Y", "p3X", "p3Y"}},
                                  {"quad2", {"p01X", "p01Y", "p12X", "p12Y", "p23X", "p23Y", "p30X", "p30Y"}}};

// The line's position in kLines decides where its values lie: quad1 takes 0 to 7, quad2 takes 8 to
// 15. It must therefore be an element of that array itself, never a copy.
std::vector<token_field> fields_of(const points_line& line) {
    std::vector<token_field> fields;
    for (size_t i = 0; i < line.names.size(); ++i)
        fields.push_back(
            {line.names[i], kDoubleField, (8 * (&line - kLines) + i) * sizeof(double), 1, 0, {}, false, "%8.3f"});
    return fields;
}

// The text holds the corners and the middles of the sides but not the matrices; replaying needs
// just the corners and the rectangle.
bool parse_distortion(session_channel* channel, char** cursor) {
    distortion values;
    if (!parse_rect_fields(cursor, &values.bounds)) return false;
    values.oversampled = kw_optional(cursor, "oversampled");
    if (!assure_eol(cursor)) return false;
    for (const points_line& line : kLines)
        if (!continuation_line(cursor, line.keyword) || !parse_fields(fields_of(line), values.item.values, cursor))
            return false;
    put_distortion(channel, values);
    return true;
}

// The corners keep their places with respect to the layer.
void play_distortion(distortion& values, const playback_state& state) {
    if (!is_floating(canvas::main_buffer)) return;
    const Rect now = selected_floaters_rect();
    // The rectangle and the corners must go through the same mapping before they are compared
    // below. A corner at 15 of a rectangle that began at 10 then goes to 115 on a layer that
    // begins at 110.
    if (state.mapping) xform_Rect(&state, &values.bounds);
    quad corners;
    for (double* point = values.item.values; Place & corner : corners) {
        if (state.mapping) xform_double_pnt(&state, point);
        corner = {point[0] + now.left - values.bounds.left, point[1] + now.top - values.bounds.top};
        point += 2;
    }
    perform_distort(corners, values.oversampled);
}

} // namespace

bool perform_distort(const quad& corners, bool oversample) {
    constexpr int16_t kDistorting = 1953, kNotConvex = 1951;
    canvas* doc = canvas::main_buffer;
    if (!is_floating(doc)) return false;
    if (!is_convex(corners)) return stop_alert(kNotConvex), false;
    // Taken before the layers are reshaped, since the recording needs the old rectangle.
    const Rect bounds = selected_floaters_rect();
    Perspective perspective(bounds, corners, oversample);
    // An empty rectangle must be caught before reshaping, because Map divides by its width and
    // height.
    if (EmptyRect(&bounds) || !reshape_selected(*doc, perspective, token_distort, kDistorting)) return false;
    rec_distort(bounds, corners, oversample);
    return true;
}

bool proc_distort(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    constexpr int16_t kFirstCornerLabel = 74, kOversampledLabel = 86;
    // Parsing starts from text, so there is nothing stored to read yet.
    if (mode == kParseMode) return parse_distortion(channel, cursor);
    for (int16_t i = 0; mode == kListMode && i < 8; ++i)
        add_sl_double(kFirstCornerLabel + i, get_session_offset(channel) + 4 + i * kStoredDoubleSize, 1, 0);
    distortion values;
    if (session_get_bytes(channel, &values.item, kStoredItemSize, kItemDistortion) != kSessionRead ||
        !read_fields(kRectFields, &values.bounds, channel, mode == kListMode))
        return false;
    // The offset is noted before the value is read, so that the check box refers to the value's
    // own place.
    if (mode == kListMode) add_sl_check_box(kOversampledLabel, get_session_offset(channel));
    if (session_get_bytes(channel, &values.oversampled, sizeof values.oversampled, kItemShorts) != kSessionRead)
        return false;
    if (mode == kPlayMode) play_distortion(values, played_state(cursor));
    if (mode != kPrintMode) return true;
    print_line(keyword_of_token(token_distort, false), kRectFields, &values.bounds,
               values.oversampled ? " oversampled" : "");
    for (const points_line& line : kLines)
        print_line(line.keyword, fields_of(line), values.item.values);
    return true;
}
