/*
 * Draws the fill or the stroke of a shape into pixels, over what is there, in its place or as a
 * mask, and can turn both into layers. Each way of drawing sets up a transform and ends in
 * render_pass, which cuts the area to the shape, feeds edges to the shared scan converter and has
 * rsscanproc paint the rows of coverage that come back. As there is one scan converter, a picture
 * must be finished before the next StartRender. The shape's bounds must be up to date, because
 * nothing outside them is drawn.
 */
#include "Source/Document/Outlines/ShapeRaster.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/Combine/ScanLineCombine.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Core/OffsetAffine.h"
#include "Source/Core/Utilities.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/BezierPaths.h"
#include "Source/Document/Outlines/Flattening.h"
#include "Source/Document/Outlines/OutlineShape.h"
#include "Source/Document/Outlines/OutlineStroke.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Outlines/ScanConverter.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"

namespace {

// In pixels of the target, since curves are flattened after the transform: the same curve gets
// more pieces in a zoomed view.
constexpr Fixed kFlatness = kFixedOne / 4;

// 16.16 in the target. A zoomed shape reaches far beyond what Fixed holds.
struct wide_point {
    int64_t x, y;
};
using wide_curve = std::array<wide_point, 4>;

wide_point mapped(const COffsetAffine2D& transform, fixed_pair p) {
    double place[2] = {1.0 * p[0], 1.0 * p[1]};
    transform.Transform(place);
    return {RoundHalfUp<int64_t>(place[0]), RoundHalfUp<int64_t>(place[1])};
}

// A curve never leaves the box around its four points, so the box can decide what may be skipped.
std::pair<wide_point, wide_point> hull(const wide_curve& p) {
    const auto [left, right] = std::minmax({p[0].x, p[1].x, p[2].x, p[3].x});
    const auto [top, bottom] = std::minmax({p[0].y, p[1].y, p[2].y, p[3].y});
    return {{left, top}, {right, bottom}};
}

// Hands the scan converter the edges of a shape, counted from the corner of the area that is drawn.
struct edge_feeder {
    // Held by reference, so the transform must outlive the feeder.
    const COffsetAffine2D& transform;
    Rect area;

    wide_point place(fixed_pair p) const {
        const wide_point at = mapped(transform, p);
        return {at.x - area.left * kFixedOne, at.y - area.top * kFixedOne};
    }
    static void line(wide_point a, wide_point b) { the_scan_converter->AddEdge(a.x, a.y, b.x, b.y); }

    void curve(const wide_curve& p) const {
        const auto [least, most] = hull(p);
        // Curves wholly above or below cross no row of the area. With a height of 100, one that
        // starts at 100.0 is already outside.
        if (most.y < 0 || least.y >> 16 >= RectHeight(&area)) return;
        // Beside the area only the crossings count.
        if (most.x < 0 || least.x >> 16 >= RectWidth(&area)) return line(p[0], p[3]);
        // The evaluator works in Fixed, which ends just below 32768 pixels, so it gets curves
        // relative to their first point and no more than 8000 pixels wide or high. An evenly
        // spaced curve 20000 wide is halved twice, into four of 5000. Each half is tested against
        // the area again, so parts outside drop out early.
        constexpr int64_t kLargest = int64_t{8000} * kFixedOne;
        if (most.x - least.x > kLargest || most.y - least.y > kLargest) return halves(p);

        const auto local = [&](int i) {
            return CFixedPoint2(static_cast<Fixed>(p[i].x - p[0].x), static_cast<Fixed>(p[i].y - p[0].y));
        };
        the_bezier_evaluator->Evaluate({}, local(1), local(2), local(3), kFlatness);
        wide_point last = p[0];
        for (const CFixedPoint2& step : the_bezier_evaluator->GetBezier().subspan(1)) {
            const wide_point next{p[0].x + step.x, p[0].y + step.y};
            line(last, next);
            last = next;
        }
    }
    // Splits the curve in the middle by repeated averaging. Both halves share the same rounded
    // middle point, so no gap opens between them.
    void halves(const wide_curve& p) const {
        const auto mid = [](wide_point a, wide_point b) { return wide_point{(a.x + b.x) >> 1, (a.y + b.y) >> 1}; };
        const wide_point a = mid(p[0], p[1]), b = mid(p[1], p[2]), c = mid(p[2], p[3]);
        const wide_point ab = mid(a, b), bc = mid(b, c), middle = mid(ab, bc);
        curve({p[0], a, ab, middle});
        curve({middle, bc, c, p[3]});
    }

    void ShapeSegments(const shape* path) const {
        for (int i = 0; i < path->n_points; ++i) {
            const bezier b = segment_between(path->at(i), path->at((i + 1) % path->n_points));
            // With both wings on its ends a curve only runs along the straight line, as the sides
            // of a rectangle do. An open path is closed by a line as well, because the scan
            // converter needs closed outlines.
            const auto at_an_end = [&](fixed_pair wing) { return wing == b[0] || wing == b[3]; };
            if (!path->after(i) || (at_an_end(b[1]) && at_an_end(b[2])))
                line(place(b[0]), place(b[3]));
            else
                curve({place(b[0]), place(b[1]), place(b[2]), place(b[3])});
        }
    }
    void OutlineSegments(shape* item) const {
        for (const stroke_ring& ring : stroke_outline(item)) {
            // Starting at the last point makes the first edge close the ring. A ring must have at
            // least one point.
            wide_point last = place(ring.back());
            for (const fixed_pair& p : ring) {
                const wide_point next = place(p);
                line(last, next);
                last = next;
            }
        }
    }
};

struct render_shape_info {
    uint32_t* pixels; // at the corner of the area that is drawn
    int32_t columns;
    Point corner; // which places patterned methods
    uint32_t colour;
    Fixed opacity;
    int16_t method;
    bool replace, mask;
    const Fixed* outline = nullptr; // its coverage, in as many columns, where it hides the fill below it
};

// Both numbers are plain paint, which rsscanproc lays down without the combine procedure.
constexpr bool is_normal(int16_t method) {
    constexpr int16_t kNormalMethod = 8;
    return method == 0 || method == kNormalMethod;
}

// A shape whose fill and outline are equally clear is so as a whole: the fill doesn't show through the outline.
bool fades_as_one(const shape& s) {
    // At full opacity the outline hides the fill by itself. Leaving that case out also keeps the
    // divisor in leave_out_outline above 0.
    return s.is_filled() && s.is_stroked() && s.fill_opacity == s.stroke_opacity && s.fill_opacity < UINT16_MAX &&
           is_normal(s.fill_method()) && is_normal(s.stroke_method());
}

// What must be left of the fill so that the outline, laid over it, makes up for the rest.
void leave_out_outline(const render_shape_info& pass, const Fixed* outline, int32_t count, Fixed* coverage) {
    // The outline will dim the fill by opacity * covered, so the fill is divided by what that lets
    // through. With opacity 0.5 and covered 0.5, a coverage of 1.0 becomes 0.5 / 0.75 = 0.667. Of
    // the fill 0.5 * 0.667 * 0.75 = 0.25 then remains, beside 0.25 of outline: 0.5 in all, as
    // wanted.
    const double opacity = pass.opacity / double{kFixedOne};
    for (int32_t i = 0; i < count; ++i) {
        if (outline[i] == 0) continue;
        const double covered = outline[i] / double{kFixedOne};
        coverage[i] = Truncate(coverage[i] * (1 - covered) / (1 - opacity * covered));
    }
}

// The top byte tells how clear a pixel is: coverage 0 gives 255 and 0.5 gives 255 - 128 = 127.
// Full coverage is handled apart, since 0x10000 >> 8 is 256 and the result would fall below 0.
uint32_t transparency(Fixed coverage) {
    return coverage >= kFixedOne ? 0 : static_cast<uint32_t>(255 - (coverage >> 8)) << 24;
}

void rsscanproc(void* context, int32_t y, int32_t x, int32_t count, Fixed* coverage) {
    const auto& pass = *static_cast<render_shape_info*>(context);
    const ptrdiff_t place = static_cast<ptrdiff_t>(y) * pass.columns + x;
    uint32_t* row = pass.pixels + place;
    if (pass.outline) leave_out_outline(pass, pass.outline + place, count, coverage);
    // A mask keeps the colours and can only make pixels less clear, so a later shape doesn't wipe
    // out an earlier one.
    if (pass.mask) {
        for (int32_t i = 0; i < count; ++i)
            row[i] = (row[i] & kColourBits) |
                     std::min(row[i] & kClearPixel, transparency(ZFixMul(coverage[i], pass.opacity)));
    } else if (pass.replace) {
        // The opacity stays out of the pixels here; tile_render_shape gives it to the layer.
        for (int32_t i = 0; i < count; ++i)
            row[i] = coverage[i] == kFixedOne ? pass.colour : (pass.colour & kColourBits) | transparency(coverage[i]);
    } else if (is_normal(pass.method)) {
        composite_flat_color(kScanReplace, pass.opacity, reinterpret_cast<CPixel*>(row), CPixel(pass.colour), coverage,
                             static_cast<int16_t>(count));
    } else {
        static std::vector<uint32_t> sr_linebuf;
        sr_linebuf.resize(static_cast<size_t>(count));
        for (int32_t i = 0; i < count; ++i) // the combine procedure has the opacity
            sr_linebuf[i] = (pass.colour & kColourBits) | transparency(coverage[i]);
        // Counted from where the picture's origin falls, so a pattern stays in place when only
        // part of the shape is redrawn.
        RIP_instance()->SetCombineCoordinates(pass.corner.h + x, pass.corner.v + y);
        RIP_instance()->GetFloatCombineProc()(row, sr_linebuf.data(), static_cast<int16_t>(count));
    }
}

// What the shape's bounds touch of a rectangle of the target.
bool cut_to_shape(Rect& area, const shape* item, const COffsetAffine2D& transform) {
    const Fixed* b = item->bounds_fixed;
    if (b[0] > b[2] || b[1] > b[3]) return false;
    // All four corners are mapped, because in a turned view any of them may be the outermost.
    const auto corner = [&](int x, int y) { return mapped(transform, {b[x], b[y]}); };
    const auto [least, most] = hull({corner(0, 1), corner(2, 1), corner(2, 3), corner(0, 3)});
    const auto side = [](int64_t v) {
        return static_cast<int16_t>(std::clamp<int64_t>(v >> 16, INT16_MIN, INT16_MAX));
    };
    // Adding 0xFFFF rounds right and bottom up: 2.25 gives 3, while 3.0 stays 3.
    const Rect touched{side(least.y), side(least.x), side(most.y + 0xFFFF), side(most.x + 0xFFFF)};
    return SectRect(&area, &touched, &area);
}

struct coverage_buffer {
    std::vector<Fixed> cells;
    int32_t columns;
};

void keep_coverage(void* context, int32_t y, int32_t x, int32_t count, Fixed* coverage) {
    auto& kept = *static_cast<coverage_buffer*>(context);
    std::copy_n(coverage, count, &kept.cells[static_cast<size_t>(y) * kept.columns + x]);
}

std::vector<Fixed> outline_coverage(shape* item, const edge_feeder& feeder, int32_t columns) {
    const int rows = RectHeight(&feeder.area);
    // As wide as the target rather than the area, so that rsscanproc finds a pixel and its
    // coverage with one index. Cells that no row reaches stay 0.
    coverage_buffer kept{std::vector<Fixed>(static_cast<size_t>(rows) * columns), columns};
    the_scan_converter->StartRender(true, RectWidth(&feeder.area), rows);
    feeder.OutlineSegments(item);
    the_scan_converter->Render(&kept, keep_coverage);
    return std::move(kept.cells);
}

struct render_target {
    uint32_t* pixels;
    int16_t rows, columns;
    const Rect& clip;
};

void render_pass(shape* item, const COffsetAffine2D& transform, const render_target& target, bool stroke, bool replace,
                 bool mask) {
    const uint16_t opacity = stroke ? item->stroke_opacity : item->fill_opacity;
    Rect area{0, 0, target.rows, target.columns};
    if (opacity == 0 || !SectRect(&area, &target.clip, &area) || !cut_to_shape(area, item, transform)) return;

    const edge_feeder feeder{transform, area};
    std::vector<Fixed> outline;
    // Has to come before the StartRender below, as it takes the shared scan converter through a
    // whole picture of its own.
    if (!stroke && fades_as_one(*item)) outline = outline_coverage(item, feeder, target.columns);
    // A stroke that crosses itself is still one band of paint, whatever the rule of the fill.
    the_scan_converter->StartRender(stroke || !item->is_even_odd(), RectWidth(&area), RectHeight(&area));
    if (stroke)
        feeder.OutlineSegments(item);
    else
        for_each_path(item, [&](const shape* path) { feeder.ShapeSegments(path); });

    const wide_point origin = mapped(transform, {});
    // An opacity of 0xFFFF is raised to 0x10000, exactly 1.0; other values pass as they are.
    render_shape_info pass{
        target.pixels + static_cast<ptrdiff_t>(area.top) * target.columns + area.left,
        target.columns,
        {static_cast<int16_t>(area.top - (origin.y >> 16)), static_cast<int16_t>(area.left - (origin.x >> 16))},
        stroke ? item->stroke_color : item->fill_color,
        opacity == 0xFFFF ? kFixedOne : opacity,
        stroke ? item->stroke_method() : item->fill_method(),
        replace,
        mask,
        outline.empty() ? nullptr : outline.data()};
    // rsscanproc fetches the combine procedure while Render runs, so the setup comes first.
    float_combine_setup_shapes(item, stroke);
    the_scan_converter->Render(&pass, rsscanproc);
}

} // namespace

// Puts the corner of source on the corner of destination at 1 / reduction; the size of source
// plays no part. With a reduction of 2, source from 100 and destination from 0, x = 140 lands at
// 20.
void render_shape(shape* item, const Rect* source, int16_t reduction, uint32_t* pixels, int16_t rows, int16_t columns,
                  const Rect* destination, bool stroke, bool replace, bool mask) {
    const Fixed scale = FixRatio(1, reduction);
    COffsetAffine2D transform;
    transform.Init(scale, 0, 0, scale, destination->left * kFixedOne, destination->top * kFixedOne,
                   source->left * kFixedOne, source->top * kFixedOne);
    render_pass(item, transform, {pixels, rows, columns, *destination}, stroke, replace, mask);
}

COffsetAffine2D on_whole_pixels(COffsetAffine2D view) {
    Fixed a, b;
    view.Fetch(&a, &b, nullptr, nullptr);
    // Both factors are there when the view is turned off the axes, and then no shift lines its
    // edges up with pixels.
    if (a != 0 && b != 0) return view;
    const wide_point corner = mapped(view, {});
    // Adds what is missing to the next whole pixel: an origin at 10.25 moves by 0.75 to 11, one at
    // 10.0 stays.
    view.Translate({static_cast<Fixed>(-corner.x & 0xFFFF), static_cast<Fixed>(-corner.y & 0xFFFF)});
    return view;
}

void screen_render_shape(shape* item, const COffsetAffine2D& view, uint32_t* pixels, int16_t rows, int16_t columns,
                         const Rect* area, bool stroke) {
    COffsetAffine2D transform = view;
    // The view counts from the corner of the area, so the area's own place in the target is added.
    transform.Translate({area->left * kFixedOne, area->top * kFixedOne});
    render_pass(item, transform, {pixels, rows, columns, *area}, stroke, false, false);
}

bool tile_render_shape(shape* item, layer* target, bool stroke) {
    constexpr int kSide = 240;
    Rect own = target->bounds;
    // From places in the picture to places in the layer, by which its tiles are counted.
    OffsetRect(&own, -target->offset_h, -target->offset_v);
    const Rect whole = target->whole();
    SectRect(&own, &whole, &own);
    // Pixels outside the shape get its colour too, fully clear, so that only the clearness varies
    // across an edge.
    const uint32_t clear = (stroke ? item->stroke_color : item->fill_color) | kClearPixel;
    // Visits just the tiles that the bounds touch: from 500 to 720 that is column 2, which starts
    // at 480, since 3 * 240 is not below 720.
    for (int row = own.top / kSide; row * kSide < own.bottom; ++row) {
        for (int column = own.left / kSide; column * kSide < own.right; ++column) {
            ITile* tile = target->color_plane->load_tile(column, row, true, true);
            if (!tile) return false;
            std::fill_n(tile->GetData(), kSide * kSide, clear);
            const Rect in_tile{0, 0, kSide, kSide};
            Rect source = in_tile;
            OffsetRect(&source, column * kSide + target->offset_h, row * kSide + target->offset_v);
            render_shape(item, &source, 1, tile->GetData(), kSide, kSide, &in_tile, stroke, true, false);
        }
    }
    p32strcpy(target->name, item->name);
    // The pixels hold coverage alone; with the opacity in them as well it would count twice.
    target->opacity = stroke ? item->stroke_opacity : item->fill_opacity;
    target->mask_on = true;
    target->selected = target->mask_inverted = false;
    target->selection_masks = target->selection_inverted = target->selection_active = false;
    target->feather = 0;
    target->selection_bounds = own;
    return true;
}

// --- As layers

layer* clear_layer_over(const shape& item) {
    // Bounds of a straight line may have no width or height, and the layer needs at least one
    // pixel each way.
    Rect area = item.bounds;
    area.right = std::max<int16_t>(area.right, area.left + 1);
    area.bottom = std::max<int16_t>(area.bottom, area.top + 1);
    return make_layer_over(canvas::main_buffer, area);
}

static layer* pass_into_floater(shape* item, bool stroke) {
    layer* made = clear_layer_over(*item);
    if (!made) return nullptr;
    made->method = stroke ? item->stroke_method() : item->fill_method();
    if (!tile_render_shape(item, made, stroke)) return dispose_picture(made), nullptr;
    if (frisket* outline = shape_to_frisket(item, stroke).release()) {
        // Moves the outline from places in the picture to places in the layer, whose list then
        // takes it over. Without an outline the layer is still returned.
        translate_frisket(outline, fixed_pair(-made->offset_h * kFixedOne, -made->offset_v * kFixedOne));
        append_frisket(made->friskets, outline);
    }
    return made;
}

// True means that at least one layer was made. False leaves both pointers null, even if the fill
// was already finished.
bool rasterize_shape_into_floaters(shape* item, layer** fill, layer** stroke) {
    *fill = *stroke = nullptr;
    if (!item->is_visible() || item->n_points == 1) return false;
    // clear_layer_over reads the pixel bounds and render_pass the 16.16 ones, so both are renewed
    // first.
    shape_bounds(item);
    if (item->is_filled() && !(*fill = pass_into_floater(item, false))) return false;
    if (!item->is_stroked() || item->stroke_width <= 0 || (*stroke = pass_into_floater(item, true))) return true;
    dispose_picture(std::exchange(*fill, nullptr));
    return false;
}

// Each pointer is cleared as its layer is handed over, so the shape doesn't go on naming a layer
// that is gone.
void dispose_raster_copies(shape& item) {
    dispose_picture_scrap(std::exchange(item.fill_layer, nullptr));
    dispose_picture_scrap(std::exchange(item.stroke_layer, nullptr));
}

void dispose_raster_copies(canvas* doc) {
    if (!doc) return;
    CruiserIterator items(&doc->children, false, true);
    while (cruiser* item = items.next_item())
        if (item->kind == CruiserKind::Shape) dispose_raster_copies(*static_cast<shape*>(item));
}
