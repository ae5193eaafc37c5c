/*
 * Checks selection paths in both directions: outlines rendered into selection bytes, and selection
 * bytes traced back into outlines. Expected values come from plain geometry, such as areas and
 * corner counts, and are compared with sums over the whole picture. Further tests cover the packed
 * form of paths, undo and reselect, the marquee's edges and feathering. Coordinates of paths are
 * 16.16 fixed point, while Rect takes top, left, bottom, right in whole pixels. Tracing yields a
 * group whose holes queue lists the outlines, and those carry their own holes in turn.
 */
#include "Platform/Basics/Companion.h"
#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/Types.h"
#include "Platform/Controls/Controls.h"
#include "Platform/Controls/Lists.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Source/BrushLibrary/BrushFields.h"
#include "Source/CanvasOps/Engines/Feather.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Core/Queue.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/BezierPaths.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/Overlays/Rulers.h"
#include "Source/FileIO/Native/RiffFormat.h"
#include "Source/Framework/Controls/BackgroundWindow.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Scripting/Recording.h"
#include "Source/Selections/Paths/PackedPaths.h"
#include "Source/Selections/Paths/PathTracing.h"
#include "Source/Selections/Paths/SelectionPath.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Tests/Source/Selections/Support.h"

#include <numbers>

namespace {

using PathsTest = SelectionTest;

// The first point is repeated at the end to close the path, and the bounds are computed once the
// points are in place. The caller owns the result; Select takes it over.
frisket* Polygon(std::initializer_list<std::pair<double, double>> corners) {
    auto* path = new frisket;
    path->flags = frisket::kRendered;
    for (const auto& [x, y] : corners)
        path->points.emplace_back(Truncate(x * kFixedOne), Truncate(y * kFixedOne));
    path->points.push_back(path->points.front());
    frisket_bounds(path);
    return path;
}

// Takes ownership of the path, so a caller must not use or free it afterwards. Paths still held by
// a group have to be copied first.
void Select(frisket* path) {
    combine_with_selection(canvas::main_buffer, std::unique_ptr<frisket>(path), SelectionStyle::replace, false);
}

TEST_F(PathsTest, CoverageFollowsTheEdgeAndTheFillRule) {
    canvas* doc = Open(60, 60);
    // The left edge runs through the middle of column 10, so that column is half covered and reads
    // 127. The 9 columns from 11 to 19 over 10 rows make the 90 fully selected pixels, yet the
    // bounds include column 10.
    Select(Polygon({{10.5, 10}, {20, 10}, {20, 20}, {10.5, 20}}));
    EXPECT_EQ(doc->selection_bounds, (Rect{10, 10, 20, 20}));
    EXPECT_EQ(ByteAt(10, 15), 127u);
    EXPECT_EQ(std::ranges::count(Bytes(), 0u), 90);

    // Both rectangles run the same way round. The winding rule therefore fills the inner one too,
    // for 40 * 40 = 1600, while the other rule cuts out its 10 * 10 and leaves 1500.
    for (const bool winding : {false, true}) {
        frisket* path = make_rectangle_frisket({0, 0, 40, 40});
        append_frisket(path->holes, make_rectangle_frisket({10, 10, 20, 20}));
        path->set(frisket::kWinding, winding);
        Select(path);
        EXPECT_EQ(SelectedArea(), winding ? 1600 : 1500);
    }
}

TEST_F(PathsTest, ManyEdgesOnALineAndPathsBeyondThePictureAreRendered) {
    Open(20, 200);
    // The holes blank the 100 even columns, leaving 100 columns of 20 rows, or 2000 pixels. That
    // puts 200 hole edges on a row, inside an outline reaching far past the picture.
    frisket* comb = make_rectangle_frisket({-5, -5, 30000, 30000});
    for (int16_t x = 0; x < 200; x += 2)
        append_frisket(comb->holes, make_rectangle_frisket({0, x, 20, static_cast<int16_t>(x + 1)}));
    Select(comb);
    EXPECT_EQ(SelectedArea(), 2000);

    Open(40, 40);
    // With diagonals of 40 the whole diamond covers 800; the left and top corners fall outside,
    // which leaves 600.
    Select(Polygon({{-10, 10}, {10, -10}, {30, 10}, {10, 30}})); // lacks two corners of 100 each
    EXPECT_NEAR(SelectedArea(), 600, 5);
}

TEST_F(PathsTest, BlocksHaveTheirStoredFormAndDamagedOnesAreRefused) {
    // Numbers in the block that point to points or a child count bytes from its start: the outer
    // record begins at 12, its points at 52, its child at 68 and the child's points at 96.
    // Changing the length of a part means moving the offsets behind it.
    BigWriter block;
    block.Text("KVKT").Int(1).Int(12).Int(2).Int(52).Int(0xC2000001).Int(68).Int(1).Int(65535).Int(0x20000).Int(0);
    block.Pascal("Star").Zeros(3).Int(1).Int(2).Int(3).Int(4);
    block.Int(2).Int(96).Int(0).Int(2).Int(7).Int(0).Int(0).Int(5).Int(6).Int(7).Int(8);
    const std::unique_ptr<frisket> path = unpack_a_frisket(block.Data());
    ASSERT_TRUE(path);
    EXPECT_EQ(TextOf(path->name), "Star");
    EXPECT_EQ(path->flags, frisket::kInverted | frisket::kRendered);
    EXPECT_EQ(path->feather_radius, 2 * kFixedOne);
    // The outer path's own points reach only 3, so 7 comes from the child: bounds take in the
    // holes.
    EXPECT_EQ(path->bounds[2], 7);
    EXPECT_EQ(pack_a_frisket(path.get(), true), block.Data());

    // The queue already holds one path, so the final count shows that refused blocks add nothing,
    // not even a part read before the failure.
    owned_paths kept;
    append_frisket(kept, copyfrisket(path.get()));
    for (size_t size = 0; size < block.Size(); ++size)
        EXPECT_FALSE(unpack_frisket_queue(&kept, std::span(block.Data()).first(size), true, nullptr));
    // Byte 24 holds the child's offset. Setting it to 12 points the record at itself, which would
    // send a reader round without end unless it is refused.
    block.PatchAt<uint32_t>(24, 12); // its own child
    EXPECT_FALSE(unpack_frisket_queue(&kept, block.Data(), true, nullptr));
    EXPECT_EQ(countqueue(&kept), 1);
}

TEST_F(PathsTest, ARingIsTracedAndFittedWithItsArea) {
    canvas* doc = Open(240, 260);
    make_oval_selection(doc, {20, 20, 220, 220}, SelectionStyle::replace);
    make_oval_selection(doc, {70, 70, 170, 170}, SelectionStyle::subtract);
    // Radii of 100 and 50 give about 23562 pixels. Rendering may miss this by half a percent, and
    // the traced and fitted outline by one percent.
    const double ring = std::numbers::pi * (100 * 100 - 50 * 50);
    EXPECT_NEAR(SelectedArea(), ring, ring / 200);

    const std::unique_ptr<frisket> group(generate_frisket_from_mask(doc, doc->whole()));
    ASSERT_TRUE(group);
    ASSERT_EQ(countqueue(&group->holes), 1);
    // The group keeps its own outline, so a copy is fitted and later handed to Select, which takes
    // ownership.
    frisket* outline = copyfrisket(static_cast<frisket*>(group->holes.next));
    ASSERT_EQ(countqueue(&outline->holes), 1);
    // The hole must run opposite to its outline, so that it stays a hole under the winding rule as
    // well.
    EXPECT_NE(pts_ort(outline), pts_ort(static_cast<frisket*>(outline->holes.next)));
    frisket_to_bezier(outline);
    EXPECT_LT(outline->control_points.size(), outline->points.size());
    Select(outline);
    EXPECT_NEAR(SelectedArea(), ring, ring / 100);
}

TEST_F(PathsTest, HolesGoToTheOutlineAroundThemAndIslandsStayAlone) {
    canvas* doc = Open(200, 300);
    // The order builds the nesting: a block, a hole in it, an island inside that hole with two
    // holes of its own, a second hole in the block, and a separate block at the right.
    const std::pair<SelectionStyle, Rect> parts[] = {
        {SelectionStyle::replace, {10, 10, 190, 200}},  {SelectionStyle::subtract, {20, 20, 180, 100}},
        {SelectionStyle::add, {40, 30, 160, 90}},       {SelectionStyle::subtract, {60, 40, 80, 80}},
        {SelectionStyle::subtract, {100, 40, 120, 80}}, {SelectionStyle::subtract, {20, 110, 180, 190}},
        {SelectionStyle::add, {50, 220, 150, 290}}};
    for (const auto& [style, area] : parts)
        make_rect_selection(doc, area, style);
    const std::unique_ptr<frisket> group(generate_frisket_from_mask(doc, doc->whole()));
    std::map<int, int> holes; // by the outline's left side
    // Half a pixel is added before dividing so that a traced side slightly off the grid still
    // gives its whole column as the key.
    for (const frisket* outline : listed<const frisket>(group->holes))
        holes[(outline->bounds[0] + kFixedOne / 2) / kFixedOne] = countqueue(&outline->holes);
    // The island at 30 is listed beside the block at 10 instead of inside its hole, and the holes
    // at 20 and 110 are the two counted for the block.
    EXPECT_EQ(holes, (std::map<int, int>{{10, 2}, {30, 2}, {220, 0}}));
}

TEST_F(PathsTest, AStraightSideBelowARoundTopStaysStraight) {
    canvas* doc = Open(400, 400);
    make_rect_selection(doc, {30, 20, 176, 380}, SelectionStyle::replace);
    // The small oval rounds the top right corner and touches the straight side at x = 380. A fit
    // that carried the round part on into the side would bulge beyond it, so segments must start
    // left of 381.
    make_oval_selection(doc, {20, 360, 40, 380}, SelectionStyle::add);
    const std::unique_ptr<frisket> group(generate_frisket_from_mask(doc, doc->whole()));
    auto* outline = static_cast<frisket*>(group->holes.next);
    frisket_to_bezier(outline);
    bezier_segments(outline, [](CFixedPoint2 from, CFixedPoint2) { EXPECT_LT(from.x, 381 * kFixedOne); });
}

TEST_F(PathsTest, ABlockIsTracedWithSquareCorners) {
    canvas* doc = Open(200, 200);
    make_rect_selection(doc, {20, 30, 120, 160}, SelectionStyle::replace);
    make_rect_selection(doc, {100, 30, 180, 90}, SelectionStyle::add);
    const std::unique_ptr<frisket> group(generate_frisket_from_mask(doc, doc->whole()));
    ASSERT_TRUE(group);
    const auto* outline = static_cast<const frisket*>(group->holes.next);
    // The two rectangles share their left side and form an L, which has six corners.
    EXPECT_EQ(outline->edge_count(), 6);
    for (const CFixedPoint2 p : outline->points) {
        constexpr double kOn = 0.01;
        const double x = p.x / 65536.0, y = p.y / 65536.0;
        // The corners of the L lie on multiples of ten, so the distance to the nearest one shows
        // how far tracing moved a corner.
        EXPECT_NEAR(x, std::round(x / 10) * 10, kOn);
        EXPECT_NEAR(y, std::round(y / 10) * 10, kOn);
    }
}

TEST_F(PathsTest, UndoAndReselectBringBackEveryByte) {
    canvas* doc = Open(300, 300);
    make_oval_selection(doc, {20, 20, 280, 250}, SelectionStyle::replace);
    const auto oval = Bytes();
    invert_selection(true);
    const auto inverted = Bytes();
    make_rect_selection(doc, {0, 0, 10, 10}, SelectionStyle::replace);
    undo(false);
    EXPECT_EQ(Bytes(), inverted);
    undo(false);
    EXPECT_EQ(Bytes(), oval);
    // Going round twice shows that reselecting does not use up the remembered selection.
    for (int i = 0; i < 2; ++i) {
        do_selection_remove(doc);
        EXPECT_EQ(SelectedArea(), 0);
        do_selection_reselect(doc);
        EXPECT_EQ(Bytes(), oval);
    }
    // This takes back the last reselect, so the picture is again without a selection.
    undo(false);
    EXPECT_FALSE(is_selection(doc, nullptr));
    EXPECT_EQ(SelectedArea(), 0);
    make_rect_selection(doc, {0, 0, 10, 10}, SelectionStyle::replace);
    // Here a selection already exists; the oval that was removed must still come back and replace
    // the small rectangle.
    do_selection_reselect(doc); // as a script may
    EXPECT_EQ(Bytes(), oval);
}

TEST_F(PathsTest, TheMarqueeRunsAlongEverySideOfTheSelection) {
    canvas* doc = Open(30, 50);
    // The values 127 and 128 lie on either side of the threshold, so a wrong comparison would
    // change the count. Painting bypasses the selection commands, hence the dirty_selection call
    // before bounds and edges are read.
    Paint(doc, {3, 5, 25, 45}, [&](int, int) { return random() % 4 ? 127u << 24 : 128u << 24; });
    dirty_selection(nullptr);
    EXPECT_EQ(doc->selection_bounds, (Rect{3, 5, 25, 45}));
    int sides = 0, length = 0;
    // Comparing with the left and upper neighbour counts a shared side once. Starting at 1 loses
    // nothing, as the painted part stays clear of the picture's border.
    for (int y = 1; y < 30; ++y)
        for (int x = 1; x < 50; ++x)
            sides +=
                ((ByteAt(x, y) < 128) != (ByteAt(x - 1, y) < 128)) + ((ByteAt(x, y) < 128) != (ByteAt(x, y - 1) < 128));
    for (const marquee_edge& edge : doc->marquee_edges)
        length += edge.x1 - edge.x0 + edge.y1 - edge.y0;
    // Edges may join several sides into one, so lengths are compared instead of numbers; one pixel
    // side is kFixedOne long.
    EXPECT_EQ(length, sides * kFixedOne);
}

TEST_F(PathsTest, FeatheringIsABoxFilterOnTheTopByte) {
    canvas* doc = Open(100, 100, 0x123456);
    // A radius of one pixel averages 3 by 3 pixels, so a lone 255 becomes 255 / 9, or 28, in nine
    // places. The colour in the lower three bytes must survive.
    Paint(doc, doc->whole(), [](int x, int y) { return (x == 50 && y == 50 ? 255u << 24 : 0) | 0x123456; });
    Rect r{50, 50, 51, 51};
    feather_frisket_rendering(&r, kFixedOne, doc, false, false);
    EXPECT_EQ(std::ranges::count(Bytes(), 28u), 9);
    EXPECT_EQ(doc->color_plane->GetPixel(49, 51), 0x1C123456u);

    doc = Open(100, 100);
    // The assignment inside the call also sets the bounds that feathering reads and then widens.
    Select(make_rectangle_frisket(r = {0, 30, 100, 70}));
    feather_frisket_rendering(&r, 10 * kFixedOne, doc, false, false);
    // A radius of 10 reaches 24 columns further on both sides, while rows stay within the picture.
    // Feathering moves coverage about without changing its sum, so 40 * 100 pixels remain.
    EXPECT_EQ(r, (Rect{0, 6, 100, 94}));
    EXPECT_NEAR(SelectedArea(), 4000, 40);
    EXPECT_EQ(ByteAt(29, 0), ByteAt(29, 50)); // the picture's edge goes on
    EXPECT_NEAR(ByteAt(29, 50), 136, 1);
}

} // namespace
