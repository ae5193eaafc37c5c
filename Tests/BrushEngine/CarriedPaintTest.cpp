// Brushes that paint with pictures: clone sources, wells, pushed paint, the image hose; and the rake.
#include "RIPLib/Source/BrushEngine/CloneMapping.h"
#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/DirectionalGrain.h"
#include "RIPLib/Source/BrushEngine/EngineHost.h"
#include "RIPLib/Source/BrushEngine/PictureMips.h"
#include "RIPLib/Source/BrushEngine/PixelWell.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"

namespace {
using Host = EngineHost;

// Every pixel tells its place.
void number_pixels(HostPicture& p) {
    // The column sits from bit 8 up and the row in the low byte, so 25, 34 reads 25 << 8 | 34.
    // Rows from 256 on would spill into the column's bits; the places checked stay below that.
    for (int v = 0; v < p.view.height; ++v) {
        std::vector<uint32_t> row(p.view.width);
        for (int h = 0; h < p.view.width; ++h)
            row[h] = static_cast<uint32_t>(h << 8 | v);
        p.view.color->pb_put(v, 0, p.view.width, row.data());
    }
}
} // namespace

// The mapping runs backwards: map_clone_point takes a destination pixel and gives the source place
// to fetch it from.
TEST(CloneMapping, FollowsItsPoints) {
    Host host(240, 240);
    struct Case {
        uint8_t type;
        std::vector<std::array<int16_t, 4>> points; // source h, v, destination h, v
        Point in, out;
    };
    // The second point lies 20 below the first in the source, but 10 to its right in the
    // destination. A step down in the destination is therefore two steps left in the source: 5
    // below 100, 100 fetches column 10 - 10 = 0, row 10.
    const std::vector<std::array<int16_t, 4>> turned = {{10, 10, 100, 100}, {10, 30, 110, 100}};
    const Case cases[] = {
        {CloneType::NormalClone1, {{10, 20, 100, 100}}, {.v = 105, .h = 103}, {.v = 25, .h = 13}},
        // A quarter turn at twice the size, only the size, only the turn, and mirrored.
        {CloneType::RotateScaleClone2, turned, {.v = 105, .h = 100}, {.v = 10, .h = 0}},
        {CloneType::ScaleClone2, turned, {.v = 105, .h = 100}, {.v = 20, .h = 10}},
        {CloneType::RotateClone2, turned, {.v = 105, .h = 100}, {.v = 10, .h = 5}},
        {CloneType::RotateMirrorClone2, turned, {.v = 105, .h = 100}, {.v = 10, .h = 15}},
        {CloneType::RotateScaleShearClone3,
         {{0, 0, 100, 100}, {20, 0, 110, 100}, {0, 30, 100, 110}},
         {.v = 105, .h = 105},
         {.v = 15, .h = 10}},
        // Three points on a line say nothing.
        {CloneType::RotateScaleShearClone3,
         {{0, 0, 1, 1}, {9, 0, 2, 2}, {0, 9, 3, 3}},
         {.v = 7, .h = 8},
         {.v = 7, .h = 8}},
    };
    for (const Case& c : cases) {
        host.brush.clone_type = c.type;
        host.clone_from(host.document, c.points);
        // The mapping is worked out from the type and the points, so both must be set before this
        // call.
        refigure_clone_mapping();
        Point out;
        map_clone_point(&c.in, &out);
        EXPECT_NEAR(out.h, c.out.h, 1) << "type " << int{c.type};
        EXPECT_NEAR(out.v, c.out.v, 1) << "type " << int{c.type};
    }
    for (const uint8_t type : {CloneType::BilinearClone4, CloneType::PerspectiveClone4}) {
        host.brush.clone_type = type;
        host.clone_from(host.document, {{0, 0, 100, 100}, {50, 5, 200, 100}, {60, 70, 200, 200}, {0, 60, 100, 200}});
        refigure_clone_mapping();
        // Point lists v before h, unlike the arrays of points: Point{100, 200} is row 100, column
        // 200, the second corner, whose source is column 50, row 5.
        for (const auto& [in, expected] :
             {std::pair{Point{200, 200}, Point{70, 60}}, {Point{100, 200}, Point{5, 50}}}) {
            Point out;
            map_clone_point(&in, &out);
            EXPECT_NEAR(out.h, expected.h, 1) << "type " << int{type};
            EXPECT_NEAR(out.v, expected.v, 1) << "type " << int{type};
        }
    }
}

// Source 30, 30 is pinned to document 100, 100, so a place fetches from 70 less on both axes.
TEST(CloneStore, PaintsTheSourceAndKeepsWhatItLacks) {
    Host host(300, 300);
    HostPicture source(60, 60, 0);
    number_pixels(source);
    host.clone_from(source, {{30, 30, 100, 100}});
    host.brush.pen_type = PenMethod::CloneFlatOverwrite;
    host.brush.clone_type = CloneType::NormalClone1;
    refigure_clone_mapping();
    host.build();
    host.stroke({Host::point(100, 100)});
    EXPECT_EQ(host.document.pixel(100, 100), 30u << 8 | 30);
    EXPECT_EQ(host.document.pixel(95, 104), 25u << 8 | 34);
    host.stroke({Host::point(130, 100)}); // across the source's right edge
    // Column 129 fetches source column 59, the last there is; 131 would need column 61 and keeps
    // its white.
    EXPECT_EQ(host.document.pixel(129, 100), 59u << 8 | 30);
    EXPECT_EQ(host.document.pixel(131, 100), 0x00FFFFFFu);
}

// The clone points are given in the document's places, and a layer's place becomes the document's
// by adding the offset. Layer 150, 120 is document 100, 100 and so source 30, 30; without the
// offset it would fetch from 80, 50.
TEST(CloneStore, WarpsALayerByTheDocumentsPlaces) {
    Host host(300, 300);
    HostPicture source(200, 200, 0);
    number_pixels(source);
    host.layer.view.offset_h = -50, host.layer.view.offset_v = -20;
    host.paint_on(host.layer);
    host.clone_from(source, {{30, 30, 100, 100}, {40, 30, 110, 100}});
    host.brush.pen_type = PenMethod::CloneFlatOverwrite;
    host.brush.clone_type = CloneType::RotateScaleClone2;
    refigure_clone_mapping();
    host.build();
    host.stroke({Host::point(150, 120)});
    EXPECT_EQ(host.layer.pixel(150, 120), 30u << 8 | 30);
}

// With resat at 0 the stroke paints what last_dab_color holds, and bleed says how much of the
// paper is mixed into that with each dab. A radius of 3 and steps of 10 keep the dabs apart, so
// each meets untouched paper.
TEST(ResaturationWell, RunsDryAndTakesPaintUp) {
    Host host(300, 300);
    host.brush.radius = 3;
    host.brush.min_advance = 10;
    host.brush.resat = 0;
    const auto blue_along = [&](float bleed) {
        host.brush.bleed = bleed;
        host.build();
        host.set_color(0x00FF0000);
        *glbUmbrane.last_dab_color = 0; // as the stroke's start has loaded it
        host.stroke({Host::point(50, 100), Host::point(100, 100)});
        return std::array{host.document.pixel(50, 100) & 255, host.document.pixel(60, 100) & 255,
                          host.document.pixel(90, 100) & 255};
    };
    EXPECT_EQ(blue_along(0), (std::array{0u, 0u, 0u})); // black, and never the brush's red
    // The first run has left a black line, which the second would take up again, so the paper is
    // whitened in between.
    const std::vector<uint32_t> white(300, 0x00FFFFFF);
    for (int v = 0; v < 300; ++v)
        host.document.view.color->pb_put(v, 0, 300, white.data());
    // Half of the paper's white is taken up per dab, so blue goes 0, 127, 191, 223, 239 from
    // column 50 to 90.
    const auto [first, second, last] = blue_along(0.5f);
    EXPECT_EQ(first, 0u);
    EXPECT_NEAR(second, 127, 2);
    EXPECT_GT(last, 230u);
}

// However little a brush takes up with each dab, what it carries fades away over white.
TEST(ResaturationWell, FadesToNothing) {
    // Nine tenths of the black stay after each dab, which gives a blue of about 69 at column 50.
    // The end must be exactly 255: a mix rounded to whole levels could stall short of it, since a
    // tenth of a difference of 4 is only 0.4.
    Host host(960, 240);
    host.brush.radius = 3;
    host.brush.min_advance = 10;
    host.brush.resat = 0;
    host.brush.bleed = 0.1f;
    host.build();
    *glbUmbrane.last_dab_color = 0;
    host.stroke({Host::point(20, 120), Host::point(940, 120)});
    EXPECT_LT(host.document.pixel(50, 120) & 255, 200u);
    EXPECT_EQ(host.document.pixel(930, 120) & 255, 255u);
}

// The well keeps a picture of the ground and not a single colour, so the pixel 3 below the
// stroke's end shows what lay 3 below its start: column 50, row 103.
TEST(PixelWell, SmearsWhatLiesUnderTheFirstPoint) {
    Host host(300, 300);
    number_pixels(host.document);
    host.brush.behavior_flags = BehaviorFlag::TwoDimensionalWell;
    host.brush.resat = 0;
    host.brush.pen_type = PenMethod::FlatOverwrite;
    host.build();
    // The stroke driver loads the well.
    pixel_well_init({.v = 100, .h = 50});
    host.stroke({Host::point(50, 100), Host::point(150, 100)});
    EXPECT_EQ(host.document.pixel(150, 103), 50u << 8 | 103);
}

// A blender that wanders a little from side to side draws colours into each other along their border, but none from
// where nothing is selected.
TEST(PixelWell, BlendsAlongABorderWithinTheSelection) {
    // The two runs differ only in the top byte of the green. With selection_masks and
    // selection_inverted both set, 0 there counts as selected and 255 does not.
    for (const bool selected : {true, false}) {
        Host host(300, 300);
        const std::vector<uint32_t> green(300, selected ? 0x008000 : 0xFF008000);
        for (int v = 0; v < 150; ++v)
            host.document.view.color->pb_put(v, 0, 300, green.data());
        host.brush.behavior_flags = BehaviorFlag::TwoDimensionalWell;
        host.brush.clone_flags = CloneFlag::ObeySourceSelection;
        host.brush.resat = 0, host.brush.bleed = 0.25f, host.brush.radius = 30, host.brush.jitter = 0.3f;
        host.brush.opacity = 0.5f, host.brush.advance = 0.05f;
        host.build();
        host.document.view.selection_masks = host.document.view.selection_inverted = true;
        load_wells(Host::point(50, 150), 0, false, false);
        host.stroke({Host::point(50, 150), Host::point(250, 150)});
        // Row 155 lies below the border, on white with a blue of 255, while the green has none.
        // Less than 250 means that green was drawn across.
        EXPECT_EQ((host.document.pixel(150, 155) & 255) < 250, selected);
    }
}

// Each dab fetches its pixel from behind it along the stroke, so a single point changes nothing.
// At column 150 it reaches 5 back, to 145, which still has its own number because the dabs are one
// pixel large and spaced out.
TEST(Drop, PushesPaintAlongTheStroke) {
    Host host(300, 300);
    number_pixels(host.document);
    host.brush.pen_type = PenMethod::HardDrop;
    host.brush.dab_type = DabType::SinglePixel;
    host.brush.opacity = 0;
    host.brush.grain = 0.5f;
    host.brush.advance = 10;
    host.build();
    host.stroke({Host::point(50, 100)});
    EXPECT_EQ(host.document.pixel(50, 100), 50u << 8 | 100); // no direction yet
    host.stroke({Host::point(50, 100), Host::point(150, 100)});
    EXPECT_EQ(host.document.pixel(150, 100), 145u << 8 | 100);
}

TEST(ImageHose, LaysItemsInSequenceAndTurned) {
    Host host(300, 300);
    HostPicture nozzle(40, 10, 0);
    number_pixels(nozzle);
    // The hose keeps a pointer to this counter, so the sequence goes on from stroke to stroke. It
    // is stepped before use: 3 wraps round, and the first stroke lays item 0.
    uint16_t next = 3;
    const StructuredCloneParams hose{.columns = 4,
                                     .item_width = 10,
                                     .item_height = 10,
                                     .rank1_count = 4,
                                     .ranks = 1,
                                     .rank1_next = &next,
                                     .nozzle = nozzle};
    host.brush.stroke_type = StrokeType::ImageHose;
    host.brush.rank1_animator = Animator::Sequential;
    host.brush.radius = 5;
    host.build();
    for (uint32_t item : {0, 1, 2, 3, 0}) {
        host.stroke({Host::point(100, 100)}, hose);
        // The item's middle, 5, 5, falls on the stroke's point, so this is its column 97 - 100 + 5
        // = 2 and row 98 - 100 + 5 = 3.
        EXPECT_EQ(host.document.pixel(97, 98), (item * 10 + 2) << 8 | 3);
    }
    host.brush.base_angle = 1.5707963f; // a quarter turn: right becomes up
    host.stroke({Host::point(200, 100)}, hose);
    // Item 1 follows, beginning at column 10. Measured between pixel middles, 203, 98 lies 3.5
    // right and 1.5 up; turned back that is 1.5 right and 3.5 down, the item's column 6 and row 8.
    // Column 206 is 6.5 out, past half the item's width.
    EXPECT_EQ(host.document.pixel(203, 98), 16u << 8 | 8);
    EXPECT_EQ(host.document.pixel(206, 98), 0x00FFFFFFu);

    // However it is turned, its neighbours in the nozzle don't show; nor from the smaller sizes.
    static Mip smaller;
    smaller.Create(nozzle, false, 4, 1);
    smaller.UpdateAll(nullptr);
    const auto without = mip_of_picture;
    // The hook is a plain function pointer and can capture nothing, hence the static object. The
    // plus turns the lambda into such a pointer, so that both entries have one type.
    for (const auto mips : {without, +[](picture*) -> IMip* { return &smaller; }}) {
        mip_of_picture = mips;
        for (const float angle : {0.3f, 1.0f, 2.5f, 4.4f}) {
            HostPicture page(100, 100, 0x00FFFFFF);
            host.paint_on(page);
            next = 0;
            host.brush.base_angle = angle;
            host.stroke({Host::point(50, 50)}, hose);
            for (int i = 0; i < 100 * 100; ++i)
                if (const uint32_t pixel = page.pixel(i % 100, i / 100); pixel != 0x00FFFFFF) {
                    // With next at 0 each stroke lays item 1, columns 10 to 19. A 9 or a 20 would
                    // come from a neighbour.
                    EXPECT_GE(pixel >> 8, 10u);
                    EXPECT_LE(pixel >> 8, 19u);
                }
        }
    }
    // The hook is put back before the copy it hands out is destroyed. The checks above are EXPECT
    // for this reason too: a failing ASSERT would leave the test and skip this.
    mip_of_picture = without;
    smaller.Destroy();
}

TEST(Rake, PaintsAsManyLinesAsItHasBristles) {
    Host host(300, 300);
    host.brush.stroke_type = StrokeType::Rake;
    host.brush.dab_type = DabType::SinglePixel;
    host.brush.radius = 10;
    host.brush.njitter = 5;
    host.brush.bristle_scale = 1;
    host.brush.contact_angle = 1.5f;
    host.brush.min_advance = 1;
    host.brush.advance = 0;
    host.build();
    host.set_color(0);
    host.stroke({Host::point(50, 150), Host::point(100, 150), Host::point(250, 150)});
    int lines = 0;
    for (int v = 0; v < 300; ++v) {
        // Black at column 150 marks a bristle's line, which is then followed from 110 to 239,
        // clear of the stroke's ends.
        if (host.document.pixel(150, v) & 0xFFFFFF) continue;
        ++lines;
        for (int h = 110; h < 240; ++h)
            ASSERT_EQ(host.document.pixel(h, v) & 0xFFFFFF, 0u) << h << ", " << v;
    }
    EXPECT_EQ(lines, 3); // two of the five are turned away from the paper

    // In a sharp turn they go over to their new places without a mark.
    host.stroke({Host::point(20, 50), Host::point(100, 50), Host::point(100, 46)});
    // The stroke turns upwards at column 100, so paint to the right of it could only come from
    // bristles swinging round.
    for (int v = 20; v < 80; ++v)
        for (int h = 102; h < 130; ++h)
            ASSERT_EQ(host.document.pixel(h, v) & 0xFFFFFF, 0xFFFFFFu) << h << ", " << v;
}

// As a pencil's do, whichever brush painted before.
TEST(Rake, FineLinesOnPaperHaveNoGaps) {
    Host host(300, 300);
    host.set_paper(64, 64, [](int column, int) { return column % 8 < 4 ? 220 : 0; });
    host.brush.pen_type = PenMethod::GrainBandpassOpacity;
    host.brush.grain = 0.14f;
    host.brush.radius = 20;
    host.build();
    // This broad stroke goes first so that whatever it leaves in the engine's state is there when
    // the single bristle is built.
    host.stroke({Host::point(20, 20), Host::point(40, 20)});
    host.brush.stroke_type = StrokeType::Rake;
    host.brush.radius = 1;
    host.brush.njitter = 1;
    host.build();
    host.stroke({Host::point(50, 150), Host::point(100, 155), Host::point(250, 170)});
    // The line slants from row 150 to 170, so each column is searched for its darkest pixel,
    // wherever the line crosses it.
    for (int h = 60; h < 240; ++h) {
        uint32_t darkest = 255;
        for (int v = 140; v < 180; ++v)
            darkest = std::min(darkest, host.document.pixel(h, v) & 255);
        EXPECT_LT(darkest, 230u) << h;
    }
}

TEST(DryBrush, LeavesNoGapsInAThinLine) {
    Host host(300, 100);
    // The paper has stripes four columns wide across the stroke, 220 and 0 by turns, and the line
    // must hold on both.
    host.set_paper(64, 64, [](int column, int) { return column % 8 < 4 ? 220 : 0; });
    speckles = {.points = {{0.5, 0.5}}, .avgmindist = 0.2, .s_scale = 10};
    host.brush.dab_type = DabType::StaticBristle;
    host.brush.pen_type = PenMethod::GrainBandpassOpacity;
    host.brush.grain = 0.12f;
    host.brush.radius = 4;
    host.build();
    host.stroke({Host::point(20, 50), Host::point(280, 50)});
    for (int h = 40; h < 260; ++h)
        EXPECT_LT(host.document.pixel(h, 50) & 255, 130u) << h;
}

// The kernel weighs right against left. The slope rises by 120 over two columns, 60 for each, and
// the result is that much above the middle value of 128.
TEST(DirectionalGrain, FollowsTheStroke) {
    compute_grain_convolution(0, 1);
    EXPECT_EQ(grain_direction_kernal[3], -2731);
    EXPECT_EQ(grain_direction_kernal[4], 0);
    EXPECT_EQ(grain_direction_kernal[5], 2731);
    const uint8_t slope[9] = {0, 60, 120, 0, 60, 120, 0, 60, 120};
    uint8_t filtered;
    grain_convolve(slope, 3, 3, &filtered);
    EXPECT_EQ(filtered, 128 + 60);
}

// Rounded alike in each row and dab, it would have stripes.
TEST(DirectionalGrain, LeavesThinPaintItsColour) {
    // At full strength this colour takes 56 from red and 196 from blue, and that ratio must
    // survive. At an opacity of 0.01 a full dab takes only about half a level of red, so the
    // rounding decides the hue; ten strokes and ten rows are summed to even it out.
    Host host(300, 100);
    glbFunc.GetDirectionalGrain = [] { return true; };
    host.set_color(0x00C79A3B);
    host.brush.pen_type = PenMethod::GrainBandpassOpacity;
    host.brush.radius = 20;
    host.brush.opacity = 0.01f;
    host.build();
    for (int i = 0; i < 10; ++i)
        host.stroke({Host::point(30, 50), Host::point(270, 50)});
    for (int h = 100; h < 200; ++h) {
        double red = 0, blue = 0;
        for (int v = 45; v < 55; ++v)
            red += 255 - (host.document.pixel(h, v) >> 16 & 255), blue += 255 - (host.document.pixel(h, v) & 255);
        EXPECT_NEAR(red / blue, 56 / 196.0, 0.06) << h;
    }
}

TEST(PaperGrain, BeginsWhereItLies) {
    Host host;
    host.set_paper(64, 32, [](int column, int row) { return column == 0 && row == 0 ? 255 : 0; });
    *glbUmbrane.grain_col_org = 40;
    *glbUmbrane.grain_row_org = 10;
    // The paper's one bright cell is 0, 0, and the origins put it at pixel 40, 10. They are
    // written directly, so the offsets are refreshed before any grain is read.
    update_grain_offsets();
    EXPECT_EQ(grain_load_pixel(40, 10), 255);
    for (const int count : {1, 300}) // long runs are copied
        EXPECT_EQ(*brush_get_grain(40, 10, count), 255) << count;
}
