/*
 * Checks shapes from geometry to pixels: fills, strokes, packing, editing of curves, fitting of
 * freehand strokes, glyph outlines, and shapes placed in pictures. Most drawing tests build a
 * shape with Polygon or Oval, draw it over white through Rendered and measure the darkness with
 * Ink, which can be compared with an area from geometry. One test compares random paths with what
 * Ghostscript draws. Points are 16.16 fixed-point pairs in x, y order, and shapes placed in a
 * queue are released to it. Bounds have to be computed before a shape is drawn.
 */
#include "Source/Core/OffsetAffine.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Compositing/CompositedLoads.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/ShapeGeometry.h"
#include "Source/Document/Outlines/ShapeRaster.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Shapes/CurveDrag.h"
#include "Source/Shapes/CurveFitting.h"
#include "Source/Shapes/PackedShape.h"
#include "Source/Shapes/PointEditing.h"
#include "Source/Shapes/TemporaryRasters.h"
#include "Source/Text/Geometry/SmoothLine.h"
#include "Source/Text/Outline/OutlineFont.h"
#include "Source/Text/TextLayer.h"
#include "Tests/Source/Document/Support.h"

#include <gtest/gtest.h>

#include <fstream>
#include <numbers>
#include <random>

namespace {

constexpr double kPi = std::numbers::pi;
constexpr uint32_t kWhite = 0xFFFFFF;

fixed_pair At(double x, double y) { return {DoubleToFixed(x), DoubleToFixed(y)}; }

// The wings sit on the corners at either end of a side, which makes the curves straight lines. The
// last corner leads back to the first, so the same points serve closed shapes and, with kPathOpen
// among the flags, open ones. The defaults must exist before they are copied.
std::unique_ptr<shape> Polygon(const std::vector<fixed_pair>& corners, uint32_t flags) {
    init_shape_defaults();
    auto item = std::make_unique<shape>(*shape_defaults);
    std::vector<control_point> points;
    for (size_t i = 0; i < corners.size(); ++i)
        points.push_back({kPointCurve, corners[i], corners[i], corners[(i + 1) % corners.size()]});
    item->flags = flags;
    item->set_points(points);
    return item;
}

// The four empty corners only provide the points that bounds_to_oval_shape then places. The bounds
// go left, top, right, bottom, unlike those of a Rect.
std::unique_ptr<shape> Oval(double left, double top, double right, double bottom) {
    auto item = Polygon(std::vector<fixed_pair>(4), kCruiserFilled);
    const Fixed bounds[] = {DoubleToFixed(left), DoubleToFixed(top), DoubleToFixed(right), DoubleToFixed(bottom)};
    bounds_to_oval_shape(bounds, item.get());
    return item;
}

// Judges by the lowest byte alone: 0xFF counts as 0 and 0 as one whole pixel of ink, so a black
// shape on white yields its area in pixels.
double Ink(const std::vector<uint32_t>& pixels) {
    double sum = 0;
    for (const uint32_t pixel : pixels)
        sum += 1 - (pixel & 0xFF) / 255.0;
    return sum;
}

// Draws the given part of the page into a buffer of just that size, so index 0 is the part's top
// left pixel. It refreshes the shape's bounds first, which lets tests change points or width and
// draw straight away.
std::vector<uint32_t> Rendered(shape* item, const Rect& part = {0, 0, 200, 200}) {
    const auto rows = static_cast<int16_t>(part.bottom - part.top),
               columns = static_cast<int16_t>(part.right - part.left);
    std::vector<uint32_t> pixels(static_cast<size_t>(rows * columns), kWhite);
    const Rect whole{0, 0, rows, columns};
    shape_bounds(item);
    render_shape(item, &part, 1, pixels.data(), rows, columns, &whole, item->is_stroked(), false, false);
    return pixels;
}

// Evaluates the cubic with its Bernstein weights. The loop goes through eight numbers: i / 2 picks
// the control point and i % 2 its x or y.
fixed_pair PointOn(const bezier& b, double t) {
    const double u = 1 - t, weights[] = {u * u * u, 3 * u * u * t, 3 * u * t * t, t * t * t};
    double sum[2] = {};
    for (int i = 0; i < 8; ++i)
        sum[i % 2] += weights[i / 2] * b[i / 2][i % 2] / 65536.0;
    return At(sum[0], sum[1]);
}

TEST(Shapes, FillsCoverTheirAreaEitherWayRound) {
    const auto circle = Oval(20.3, 30.6, 120.3, 130.6);
    const std::vector<uint32_t> one_way = Rendered(circle.get());
    EXPECT_NEAR(Ink(one_way), kPi * 50 * 50, 15);
    reverse_boundary(circle.get());
    const std::vector<uint32_t> other_way = Rendered(circle.get());
    for (size_t i = 0; i < one_way.size(); ++i)
        ASSERT_NEAR(one_way[i] & 0xFF, other_way[i] & 0xFF, 1) << i;

    // The sides cross at (60.5, 35.5) and form two triangles of 50 * 50 / 2 = 1250. They run in
    // opposite directions, so a fill that summed signed areas would cancel to nothing instead of
    // giving 2500.
    const auto bow_tie = Polygon({At(10.5, 10.5), At(110.5, 60.5), At(110.5, 10.5), At(10.5, 60.5)}, kCruiserFilled);
    EXPECT_NEAR(Ink(Rendered(bow_tie.get())), 2500, 2);
}

TEST(Shapes, APathInsideIsAHoleByTheRule) {
    // Areas are in units of pi: 50 * 50 = 2500 for the ring, less 20 * 20 = 400 where the inner
    // oval is a hole. It is one under the even-odd rule, or when it runs the other way round;
    // otherwise it is filled.
    for (const auto& [rule, reversed, area] :
         {std::tuple{kPathEvenOdd, false, 2100}, {0u, true, 2100}, {0u, false, 2500}}) {
        const auto ring = Oval(0, 0, 100, 100);
        shape* inner = Oval(30, 30, 70, 70).release();
        if (reversed) reverse_boundary(inner);
        insqueue(&ring->children, inner);
        ring->flags |= rule;
        EXPECT_NEAR(Ink(Rendered(ring.get())), kPi * area, 15);
    }
}

TEST(Shapes, StrokesCoverTheAreaOfTheirCapsAndJoins) {
    const std::vector<fixed_pair> line{At(30, 50.5), At(130, 50.5)},
        square{At(30, 30), At(130, 30), At(130, 130), At(30, 130)};
    // The line is 100 long and 10 wide; square caps add 5 at both ends, and round ones a circle of
    // radius 5, or 78.5. The mitred square covers 110 * 110 - 90 * 90 = 4000. A bevel takes 12.5
    // off a corner, and a round join about 5.4.
    const struct {
        const std::vector<fixed_pair>& corners;
        int cap_join;
        double area;
    } cases[] = {{line, kButtCap, 1000},          {line, kSquareCap, 1100},        {line, kRoundCap, 1078.5},
                 {square, kMiterJoin << 4, 4000}, {square, kBevelJoin << 4, 3950}, {square, kRoundJoin << 4, 3978.5}};
    for (const auto& [corners, cap_join, area] : cases) {
        const auto item = Polygon(corners, kCruiserStroked | (corners.size() == 2 ? kPathOpen : 0));
        item->stroke_width = 10 * kFixedOne;
        // The cap is kept in the low four bits and the join in those above.
        item->cap_join = static_cast<uint8_t>(cap_join);
        EXPECT_NEAR(Ink(Rendered(item.get())), area, 2) << cap_join;
    }
}

// Ghostscript draws the same paths at sixteen times the size.
TEST(Shapes, RandomPathsLookAsInPostScript) {
    constexpr int kPaths = 36, kFine = 16, kSide = 200 * kFine;
    // The process number in the name keeps test runs going on at the same time from overwriting
    // each other's file.
    const std::string file = testing::TempDir() + "paths" + std::to_string(getpid()) + ".ps";
    std::ofstream text(file);
    // A fixed seed gives the same paths on every run, so a path number in a failure can be looked
    // up again.
    std::mt19937 random(17);
    std::vector<std::vector<uint32_t>> ours;
    for (int n = 0; n < kPaths; ++n) {
        // Four kinds take turns: filled by winding, filled even-odd, stroked closed and stroked
        // open. With three joins and three caps this makes the 36 paths, so changing kPaths would
        // leave combinations out or run past the last cap.
        const bool stroked = n % 4 > 1, odd = n % 2;
        const auto item =
            Polygon(std::vector<fixed_pair>(4), stroked ? kCruiserStroked | odd * kPathOpen : odd * kPathEvenOdd);
        map_shape(item.get(), [&](fixed_pair) { return At(30 + random() % 1400 / 10.0, 30 + random() % 1400 / 10.0); });
        item->stroke_width = 7 * kFixedOne;
        item->cap_join = static_cast<uint8_t>(n / 4 % 3 << 4 | n / 12);
        ours.push_back(Rendered(item.get()));

        // PostScript counts y upwards from the bottom of the page, hence 200 - y.
        const auto put = [&](fixed_pair p) -> std::ostream& {
            return text << p[0] / 65536.0 << ' ' << 200 - p[1] / 65536.0 << ' ';
        };
        put(item->at(0).point) << "moveto ";
        // For an open path after() ends the loop at the last point, so no curve leads back to the
        // start.
        for (int i = 0; i < item->n_points && item->after(i); ++i)
            put(item->at(i).out_wing), put(item->at(i).next_in_wing), put(item->at(i + 1).point) << "curveto ";
        text << (item->is_open() ? "" : "closepath ") << item->cap() << " setlinecap " << item->join()
             << " setlinejoin 7 setmiterlimit 7 setlinewidth "
             << (stroked ? "stroke"
                 : odd   ? "eofill"
                         : "fill")
             << " showpage\n";
    }
    // The file has to be closed, and so written out, before Ghostscript is started on it.
    text.close();
    // At 1152 dots per inch, 16 times 72, one PostScript unit becomes 16 dots and the page 3200 by
    // 3200. The pages arrive one after another on the pipe as bare bits without headers.
    const std::string command = "gs -q -dBATCH -dNOPAUSE -sDEVICE=bit -r1152 -g3200x3200 -sOutputFile=- " + file;
    const std::unique_ptr<FILE, int (*)(FILE*)> pages(popen(command.c_str(), "r"), pclose);
    std::vector<uint8_t> bits(kSide * kSide / 8);
    for (int n = 0; n < kPaths; ++n) {
        ASSERT_EQ(std::fread(bits.data(), 1, bits.size(), pages.get()), bits.size());
        double difference = 0;
        for (int i = 0; i < 200 * 200; ++i) {
            int black = 0;
            // A pixel of ours corresponds to 16 rows of 2 bytes, or 256 bits. Here k / 2 picks the
            // row and k % 2 the byte, and the number of set bits is scaled to 255 levels for the
            // comparison.
            for (int k = 0; k < 2 * kFine; ++k)
                black += std::popcount(bits[(i / 200 * kFine + k / 2) * (kSide / 8) + i % 200 * 2 + k % 2]);
            difference += std::abs(255 - black * 255 / 256.0 - (ours[n][i] & 0xFF));
        }
        // The limit is an average over the page, under one grey level of 255, so small differences
        // along edges are allowed.
        EXPECT_LT(difference / (200 * 200), 1) << "path " << n;
    }
    std::remove(file.c_str());
}

TEST(Shapes, ACuspLeavesNoSpike) {
    // The line turns back on itself with an angle of about 10 degrees. A full mitre there would be
    // some 228 pixels long for a width of 20, far more ink than the limit of about 960.
    const auto item = Polygon({At(130, 100), At(150, 100), At(130.3, 103.5)}, kCruiserStroked | kPathOpen);
    item->stroke_width = 20 * kFixedOne;
    EXPECT_LT(Ink(Rendered(item.get())), 24 * 23 + kPi * 130);
}

TEST(Shapes, APartIsACutOfTheWhole) {
    const auto item = Oval(-30.2, 10.7, 170.1, 260.4);
    // The part starts at row 20 and column 100 and is 80 wide. The pixels must be equal, not just
    // close, or pieces drawn separately would show seams. The oval also runs off the page at the
    // left and bottom.
    const std::vector<uint32_t> whole = Rendered(item.get()), part = Rendered(item.get(), {20, 100, 70, 180});
    for (size_t i = 0; i < part.size(); ++i)
        ASSERT_EQ(part[i], whole[(20 + i / 80) * 200 + 100 + i % 80]) << i;
}

TEST(Shapes, AHugeShapeFillsAWideZoomedView) {
    constexpr int16_t kWidth = 3840, kMultiply = 4;
    const auto item = Oval(0, 0, 5000, 5000);
    item->flags |= kMultiply << 20;
    shape_bounds(item.get());
    COffsetAffine2D view;
    // The view starts at x = 4750 and enlarges 12 times, so the oval's right end at 5000 falls on
    // pixel 250 * 12 = 3000. Row 2500 passes through its middle. Enlarged, the shape measures
    // 60000 pixels, more than a signed 16.16 number can hold.
    view.Init(12 * kFixedOne, 0, 0, 12 * kFixedOne, 0, 0, 4750 * kFixedOne, 2500 * kFixedOne);
    std::vector<uint32_t> pixels(kWidth, kWhite);
    const Rect row{0, 0, 1, kWidth};
    screen_render_shape(item.get(), view, pixels.data(), 1, kWidth, &row, false);
    EXPECT_NEAR(Ink(pixels), 3000, 15);
    EXPECT_EQ(pixels[3001], kWhite);
}

TEST(Shapes, PackedBlocksComeBackAndCutOnesAreRefused) {
    const auto item = Oval(10, 20, 30, 40);
    EXPECT_EQ(pack_shapes(item.get(), 1).size(), 314u);
    insqueue(&item->children, Oval(15, 25, 25, 35).release());
    const std::vector<uint8_t> block = pack_shapes(item.get(), 1);
    cruiser_group read;
    NoAlerts = true;
    // Cut lengths go up in steps of 13, starting with an empty block.
    for (size_t size = 0; size < block.size(); size += 13)
        EXPECT_FALSE(unpack_shapes(std::span(block).first(size), &read.children)) << size;
    ASSERT_TRUE(unpack_shapes(block, &read.children));
    // Packing what was read must give the same bytes, which compares the shape and its child in
    // one go.
    EXPECT_EQ(pack_shapes(static_cast<shape*>(read.children.next), 1), block);
}

TEST(Shapes, DamagedRecordsAreRefusedOrCanBeDrawn) {
    init_shape_defaults();
    canvas doc;
    const Rect box{10, 10, 50, 60};
    const std::unique_ptr<shape> oval(make_shape(&doc, &box, kOvalShape, 4, kCruiserFilled | kCruiserStroked));
    insqueue(&oval->children, copyshape(oval.get()));
    shape_bounds(oval.get());
    BigWriter record;
    filepack_shape(record, *oval);
    constexpr Rect kPage{0, 0, 64, 64};
    std::vector<uint32_t> pixels(64 * 64);
    std::mt19937 random(1);
    int drawn = 0;
    for (int i = 0; i < 1000; ++i) {
        std::vector<uint8_t> damaged(record.Data().begin(), record.Data().end());
        // Up to four bytes are overwritten; the draws may hit the same place twice or put back the
        // old value.
        for (int k = 0; k < 4; ++k)
            damaged[random() % damaged.size()] = static_cast<uint8_t>(random());
        BigReader in(damaged);
        const std::unique_ptr<shape> read = fileunpack_shape(in);
        if (!read) continue;
        // A record that is accepted may still carry damaged values, so its methods are cut down to
        // known ones and its bounds computed before it is drawn as fill and as stroke.
        read->keep_known_methods();
        shape_bounds(read.get());
        for (const bool stroke : {false, true})
            render_shape(read.get(), &kPage, 1, pixels.data(), 64, 64, &kPage, stroke, true, false);
        ++drawn;
    }
    // Both limits matter: too few drawn would mean that drawing was hardly tried, and 1000 that no
    // damage was refused.
    EXPECT_GT(drawn, 500);
    EXPECT_LT(drawn, 1000);
}

TEST(Shapes, AnAddedPointKeepsTheCurve) {
    const auto item = Oval(0, 0, 300, 200);
    const bezier old = segment_between(item->at(3), item->at(4));
    // Segment 3 is the oval's closing one, leading back to the first point. Splitting it at a
    // quarter makes the first new curve run over 0 to 0.25 of the old one and the second over the
    // rest, hence t / 4 and 0.25 + 0.75 * t.
    ASSERT_TRUE(add_point(item.get(), 3, kFixedOne / 4));
    for (const double t : {0.2, 0.5, 0.9}) {
        // Distances are in fixed point: 130 is about 0.002 of a pixel, which leaves room for
        // rounding alone.
        EXPECT_LT(GetDistance(PointOn(segment_between(item->at(3), item->at(4)), t), PointOn(old, t / 4)), 130);
        EXPECT_LT(GetDistance(PointOn(segment_between(item->at(4), item->at(5)), t), PointOn(old, 0.25 + 0.75 * t)),
                  130);
    }
}

TEST(Shapes, ABentCurvePassesThroughThePointer) {
    // The second case has its wing on the end point itself, so the curve has no direction to be
    // read from that wing.
    for (const fixed_pair first_wing : {At(30, -60), At(0, 0)}) {
        bezier curve{At(0, 0), first_wing, At(70, -60), At(100, 0)};
        const fixed_pair wanted = PointOn(curve, 0.5) + At(10, 5);
        ASSERT_TRUE(move_curve(curve, kFixedOne / 2, At(10, 5)));
        EXPECT_LT(GetDistanceBezier(curve, wanted, 0), kFixedOne / 4);
    }
}

TEST(Shapes, AFreehandCircleBecomesFourCurves) {
    init_shape_defaults();
    // The last of the 101 points falls on the first again, so the stroke should be taken as
    // closed.
    std::vector<fixed_pair> stroke;
    for (int i = 0; i <= 100; ++i)
        stroke.push_back(At(200 + 100 * std::cos(i * kPi / 50), 200 + 100 * std::sin(i * kPi / 50)));
    const auto fitted = points2shape(stroke, 4 * kFixedOne);
    ASSERT_TRUE(fitted && !fitted->is_open());
    EXPECT_EQ(fitted->n_points, 4);
    // Four cubics can follow a circle to within about 0.03 percent of its radius, so 0.2 at a
    // radius of 100 asks for a good fit without demanding the best one.
    for (int i = 0; i < fitted->n_points; ++i)
        for (const curve_point& p : bezeval(segment_between(fitted->at(i), fitted->at(i + 1)), 1000))
            EXPECT_NEAR(GetDistance(p.at, At(200, 200)) / 65536.0, 100, 0.2);
    // Two points 1.4 pixels apart give no shape, so callers must expect null.
    EXPECT_FALSE(points2shape({At(5, 5), At(6, 6)}, 4 * kFixedOne));
}

TEST(Shapes, AFreehandRectangleKeepsItsStraightSides) {
    init_shape_defaults();
    std::vector<fixed_pair> stroke;
    // The stroke goes round in steps of 4, gives a corner once, and ends where it began at (0, 0).
    for (int i = 0; i <= 580; i += 4)
        stroke.push_back(At(i, 0));
    for (int i = 4; i <= 300; i += 4)
        stroke.push_back(At(580, i));
    for (int i = 576; i >= 0; i -= 4)
        stroke.push_back(At(i, 300));
    for (int i = 296; i >= 0; i -= 4)
        stroke.push_back(At(0, i));
    const auto fitted = points2shape(stroke, 4 * kFixedOne);
    ASSERT_TRUE(fitted && !fitted->is_open());
    EXPECT_EQ(fitted->n_points, 4);
    // The bounds run left, top, right, bottom. A side fitted as a bowed curve would push the top
    // or right beyond the half pixel allowed.
    EXPECT_NEAR(fitted->bounds_fixed[1] / 65536.0, 0, 0.5);
    EXPECT_NEAR(fitted->bounds_fixed[2] / 65536.0, 580, 0.5);
}

TEST(Outlines, AGlyphCoversItsOutlineWithoutItsHole) {
    CFont* font = the_font_list().GetFont(TFontList::GetFontList().DefaultFont());
    ASSERT_TRUE(font);
    CShape& outline = font->BeginUsingShapes('o')->front();
    ASSERT_EQ(outline.fChildren.size(), 1u);
    // The outline's area is for a size of 1, so the ink is divided by the square of the size
    // before comparing.
    const double area = outline.Area() - outline.fChildren.front().Area();
    for (const int size : {20, 150}) { // from the cache, and directly
        std::vector<uint32_t> pixels(200 * 200, kWhite);
        CPicture picture;
        picture.Init(200, 200, reinterpret_cast<CPixel*>(pixels.data()));
        CFixedPoint2 pen = At(10.4, 150);
        font->CachedDrawCharacter(&picture, 'o', size * kFixedOne, pen, kPixelBlack, kFixedOne, 0, nullptr);
        EXPECT_NEAR(Ink(pixels) / (size * size), area, area * 0.03);
    }
    int32_t x = 0;
    // The size grows by 1/65536 each time, which asks for 1500 different bitmaps; the cache must
    // stop at 1000.
    for (int i = 0; i < 1500; ++i)
        font->GetCharacterBitmap('o', 8 * kFixedOne + i, {}, x);
    EXPECT_EQ(font->CachedBitmaps(), 1000u);
}

TEST(Outlines, ThinLinesKeepToTheirRowAndClip) {
    std::vector<uint32_t> pixels(100, kWhite);
    CPicture picture;
    picture.Init(10, 10, reinterpret_cast<CPixel*>(pixels.data()));
    const CRect clip(0, 0, 9, 8);
    CAALine line;
    line.SetContext(&picture, &clip);
    // The line runs far beyond the clip, whose numbers are top, left, bottom, right. Columns 2 to
    // 7 remain, so 6 pixels turn black, the first at index 5 * 10 + 2.
    line.LineTo(2, 5, 1e6f, 5, 65536, 0);
    EXPECT_EQ(pixels[52], 0u);
    EXPECT_NEAR(Ink(pixels), 6, 0.01);
    // At half strength over rows 0 to 8 the upright line adds 9 * 0.5 = 4.5. It stays in column 0,
    // so it does not overlap the first line.
    line.LineTo(0, 20, 0, -20, 32768, 0);
    EXPECT_NEAR(Ink(pixels), 6 + 4.5, 0.05);
}

} // namespace

using ShapesInPictures = DocumentTest;

TEST_F(ShapesInPictures, AreSampledAnewAfterAChange) {
    canvas* doc = Open(60, 60);
    shape* item = Oval(10, 10, 50, 50).release();
    shape_bounds(item);
    insqueue(&doc->children, item);
    // The second colour is the real check: a composite kept from the first round would still
    // return the old one. The undo step is saved before the change.
    for (const uint32_t colour : {0xC02010u, 0x1020C0u}) {
        save_frisket_only_undo(doc, 0);
        item->fill_color = colour;
        EXPECT_EQ(pb_get_tmap_composited(doc, 30 * kFixedOne, 30 * kFixedOne) & kWhite, colour);
    }
}

TEST_F(ShapesInPictures, PrintAsOutlinesUnlessPixelsOrAMaskCoverThem) {
    canvas* doc = Open(60, 60);
    // Inserting after the last entry puts the item at the end of the queue, above what is already
    // there.
    const auto add = [](cruiser* item, cruiser_group* into) { insqueue(into->children.prev, item); };
    const auto oval = [&](cruiser_group* into) {
        shape* item = Oval(10, 10, 50, 50).release();
        shape_bounds(item);
        add(item, into);
        return item;
    };
    shape* covered = oval(doc);
    cruiser_group* panel = make_empty_cruiser_group();
    add(panel, doc);
    layer* paint = AddLayer({0, 0, 60, 60}, 0xFFFFFF, panel);
    const shape* balloon = oval(panel);
    // The paint lies above the first oval but below the one in its own group, so only the first
    // must become pixels, even though the two are in different groups.
    for (const int16_t kind : {CruiserKind::Layer, CruiserKind::WaterColor}) {
        paint->kind = kind;
        mark_cruisers_needing_rasterization(doc, false);
        EXPECT_TRUE(covered->flags & kCruiserRaster);
        EXPECT_FALSE(balloon->flags & kCruiserRaster);
    }
    paint->kind = CruiserKind::Layer;
    // The marks are worked out anew on each call: with the paint hidden, the oval loses the mark
    // it had.
    paint->flags |= kCruiserHidden;
    mark_cruisers_needing_rasterization(doc, false);
    EXPECT_FALSE(covered->flags & kCruiserRaster);
    // The mask alone is enough to bring the mark back, though the layer above is still hidden.
    ASSERT_TRUE(new_layer_mask(covered, {0, 0, 60, 60}, 255));
    mark_cruisers_needing_rasterization(doc, false);
    EXPECT_TRUE(covered->flags & kCruiserRaster);

    text_cruiser* letters = new_text(At(10, 50), doc);
    letters->text->ChangeText("I");
    add(letters, doc);
    // Text in the normal method can stay an outline, while multiply needs what lies below it and
    // so has to become pixels.
    for (const int16_t method : {kCombineNormal, kCombineMultiply}) {
        text_parameters look = letters->text->Parameters();
        look.body.method = method;
        letters->text->SetParameters(look);
        mark_cruisers_needing_rasterization(doc, false);
        EXPECT_EQ((letters->flags & kCruiserRaster) != 0, method == kCombineMultiply);
    }
}
