/*
 * Checks the airbrush by the pixels it leaves on a picture in memory; two tests without the
 * fixture check how a point repeats around a pattern and the tables between light and density of
 * paint. The fixture puts the brush in hand, Step sprays once, and Painted gathers the pixels of
 * one colour to be counted or measured. Each test gets a fixture of its own, so a setting changed
 * in one does not reach the next.
 */
#include "RIPLib/Source/StrokeBrushes/Airbrush.h"
#include "RIPLib/Source/BrushEngine/EngineHost.h"

namespace {

// A document with the airbrush in hand: upright, it paints whole discs of a radius of 60 * tan(0.5) = 32.8 pixels.
class Airbrush : public testing::Test {
protected:
    Airbrush() {
        host.brush.dab_type = DabType::Projection;
        host.brush.profile = DabProfile::Trapezoid;
        host.brush.radius = 60;
        host.brush.spread = 0.5f;
        host.brush.continuous_time_deposition = true;
        host.build();
        host.set_color(0);
        CBrushInit();
        (*glbUmbrane.fBrushGlobals)->current = (*glbUmbrane.fBrushes)[EngineOfDabType(DabType::Projection)];
    }

    // The airbrush sprays where the pen was, so that a step needs a second point.
    void Step(double h, Fixed tilt = 0) {
        const BrushSavePnt at = EngineHost::point(h, 120);
        BrushSavePnt on = at;
        on.x += kFixedOne;
        on.tilt = tilt;
        host.stroke({at, on});
    }
    // Goes row by row, so the first point is the leftmost one in the topmost painted row. Pixels
    // that are covered only in part don't match and are left out.
    std::vector<Point> Painted(const HostPicture& target, uint32_t paint = 0) const {
        std::vector<Point> painted;
        for (int16_t v = 0; v < target.view.height; ++v)
            for (int16_t h = 0; h < target.view.width; ++h)
                if ((target.pixel(h, v) & 0xFFFFFF) == paint) painted.push_back({v, h});
        return painted;
    }

    EngineHost host{480, 240};
};

} // namespace

TEST_F(Airbrush, SpraysAWholeDiscAcrossTiles) {
    Step(240);
    const std::vector<Point> painted = Painted(host.document);
    // The area of the disc, pi * 32.78 * 32.78; the margin is for the rim.
    EXPECT_NEAR(painted.size(), 3375, 20);
    for (const Point& p : painted)
        EXPECT_LT(std::hypot(p.h - 240, p.v - 120), 32.8);
    ASSERT_EQ(host.updates.size(), 1u);
    // Top, left, bottom, right, the last two exclusive: 120 - 32 = 88 and 120 + 33 = 153.
    EXPECT_EQ(host.updates[0], (Rect{88, 208, 153, 273}));
}

TEST_F(Airbrush, KeepsToTheSelection) {
    const std::vector<uint32_t> outside(240, 0xFFFFFFFF);
    for (int row = 0; row < 240; ++row)
        host.document.view.color->pb_put(row, 0, 240, outside.data());
    host.document.view.selection_masks = host.document.view.selection_inverted = true;
    Step(240);
    const size_t half = Painted(host.document).size();
    // The selection begins at column 240, the axis itself, so that column is painted whole. Half
    // of its 65 pixels come on top of half the disc: 1687 + 33 = 1720.
    EXPECT_NEAR(half, 3375 / 2 + 33, 20);
    EXPECT_EQ(host.document.pixel(239, 120), 0xFFFFFFFFu);

    // On a layer, the selection lies in the document below it.
    host.paint_on(host.layer);
    Step(240);
    EXPECT_NEAR(Painted(host.layer).size(), half, 20);
}

TEST_F(Airbrush, LeansWithThePen) {
    Step(240, to_fixed(0.25));
    const std::vector<Point> leaning = Painted(host.document);
    EXPECT_GT(leaning.size(), 3375u);
    EXPECT_LT(leaning.front().h, 240); // away from the pen, which leans to the right
    host.updates.clear();
    host.set_color(0xFF0000);
    Step(240, to_fixed(0.8)); // the cone reaches the horizon
    EXPECT_TRUE(host.updates.empty());
    EXPECT_TRUE(Painted(host.document, 0xFF0000).empty());
}

TEST_F(Airbrush, CoversByItsProfile) {
    struct Case {
        int32_t profile;
        double axis, halfway; // coverage
    };
    // Halfway to the rim lies 16 pixels from the axis.
    const double t = (60 / std::hypot(60, 16) - std::cos(0.5)) / (1 - std::cos(0.5));
    // t goes by the cosine of the angle, from 1 on the axis to 0 at the rim, and is 0.724 here.
    // Black on white, Linear then leaves 255 * (1 - 0.724) = 70 in the pixel. WaterColor is the
    // other way round, bare on the axis and densest at the rim.
    const Case cases[] = {{DabProfile::Cusp, 1, t * t},
                          {DabProfile::Cubic, 1, t * t * (3 - 2 * t)},
                          {DabProfile::Linear, 1, t},
                          {DabProfile::Rounded, 1, t * (2 - t)},
                          {DabProfile::WaterColor, 0, (1 - t) * (1 - t)}};
    // Centres 80 apart keep discs of radius 32.8 from touching.
    int h = 40;
    for (const Case& c : cases) {
        host.brush.profile = c.profile;
        Step(h);
        EXPECT_NEAR(host.document.pixel(h, 120) & 255, 255 * (1 - c.axis), 1) << c.profile;
        EXPECT_NEAR(host.document.pixel(h + 16, 120) & 255, 255 * (1 - c.halfway), 1) << c.profile;
        h += 80;
    }
}

TEST_F(Airbrush, AQuickHandLeavesALine) {
    host.brush.continuous_time_deposition = false;
    host.brush.boost = 0.1f;
    host.stroke({EngineHost::point(80, 120), EngineHost::point(240, 120), EngineHost::point(400, 120)});
    // Row 90 is 30 pixels off the axis, where a disc reaches only 13 to either side: dabs more
    // than about 26 apart would show a gap.
    for (int h = 80; h < 400; ++h)
        ASSERT_EQ(host.document.pixel(h, 90) & 255, 0u) << h;
}

TEST_F(Airbrush, AFineLineHasNoGaps) {
    struct Case {
        float radius, spread;
        int32_t profile;
    };
    host.brush.continuous_time_deposition = false;
    host.brush.boost = 0.5f;
    host.brush.radius_animator = Animator::Pressure;
    host.brush.min_radius_fraction = 0;
    int y = 40;
    for (const Case& c : {Case{0.5f, 0.5f, DabProfile::Cubic}, Case{0.5f, 0.5f, DabProfile::WaterColor},
                          Case{60, 0.1f, DabProfile::Cubic}}) {
        host.brush.radius = c.radius;
        host.brush.spread = c.spread;
        host.brush.profile = c.profile;
        const auto lightly = [y](double h, double down) { return EngineHost::point(h, y + down, 0.5); };
        host.stroke({lightly(80, 0), lightly(240, 10), lightly(400, 20)});
        // Columns 85 to 394, clear of both ends of the stroke. Each is summed over 30 rows, so
        // that paint shared between two rows counts as much as paint in one.
        std::vector<uint32_t> darkness(310);
        for (int h = 0; h < std::ssize(darkness); ++h)
            for (int v = y - 5; v < y + 25; ++v)
                darkness[h] += 255 - (host.document.pixel(h + 85, v) & 255);
        const auto [least, most] = std::ranges::minmax(darkness);
        // A stroke that leaves nothing fails too, as 0 is not greater than 0.
        EXPECT_GT(least, most / 2) << "with radius " << c.radius << " and profile " << c.profile;
        y += 60;
    }
}

TEST_F(Airbrush, PaintsReliefBesideColour) {
    host.document.add_depth();
    host.brush.z_drawing_mask = DepthDrawingMask::DrawColor | DepthDrawingMask::DrawDepth;
    host.brush.depth = 1;
    host.build();
    Step(240);
    // GetPixel takes the row first, unlike pixel. Column 250 lies within the disc; 280 is 40 off
    // the axis and keeps the level of untouched relief.
    EXPECT_GT(host.document.view.depth->GetPixel(120, 250), 32768u);
    EXPECT_EQ(host.document.view.depth->GetPixel(120, 280), 32768u);
    EXPECT_NEAR(Painted(host.document).size(), 3375, 20);
}

TEST(StrokeBrushes, RepeatAroundAPattern) {
    EngineHost host(100, 80);
    // Kind and shift of the pattern, and the copies of (0, 0).
    struct Case {
        // 1 repeats straight; 2 shifts the rows above and below sideways, (0, 80) to (10, 80); 3
        // shifts the columns beside it, (100, 0) to (100, 10).
        int16_t kind;
        std::set<std::pair<float, float>> copies;
    } const cases[] = {
        {1, {{100, 0}, {100, 80}, {0, 80}, {-100, 80}, {-100, 0}, {-100, -80}, {0, -80}, {100, -80}}},
        {2, {{100, 0}, {110, 80}, {10, 80}, {-90, 80}, {-100, 0}, {-110, -80}, {-10, -80}, {90, -80}}},
        {3, {{0, 80}, {100, 90}, {100, 10}, {100, -70}, {0, -80}, {-100, -90}, {-100, -10}, {-100, 70}}},
    };
    for (const Case& c : cases) {
        host.document.view.wrap_on = true;
        host.document.view.wrap_kind = c.kind;
        host.document.view.wrap_shift = 10;
        std::set<std::pair<float, float>> copies;
        float x = 0, y = 0;
        // The call itself moves index on and returns false after the last copy, so the loop has no
        // step.
        for (int16_t index = 0; CBrush::NextWrapAroundAlias(index, x, y, host.document);)
            copies.insert({x, y});
        EXPECT_EQ(copies, c.copies) << c.kind;
    }
    host.document.view.wrap_on = false;
    int16_t index = 0;
    float x = 0, y = 0;
    EXPECT_FALSE(CBrush::NextWrapAroundAlias(index, x, y, host.document));
}

TEST(StrokeBrushes, DensitiesOfPaint) {
    // Densities are logarithmic: they add up where light multiplies. Half the light, as from 2 to
    // 1, costs 821 - 719 = 102, and twice that leaves 255 / 4 = 64.
    const auto density = ColorConverter::GetRGB2CMYTable();
    const auto color = ColorConverter::GetCMY2RGBTable();
    EXPECT_EQ(density[0], 1023);
    EXPECT_EQ(density[1], 821);
    EXPECT_EQ(density[2], 719);
    EXPECT_EQ(density[255], 0);
    for (int i = 1; i < 256; ++i)
        EXPECT_NEAR(color[density[i]], i, 1);
    // Sums of densities are used as an index, so the table has to go on far beyond 1023, the
    // density of black.
    EXPECT_EQ(color[925], 0);
    EXPECT_EQ(color[9999], 0);
    // Two layers of half grey let a quarter of the light back.
    EXPECT_NEAR(color[2 * density[128]], 64, 1);
}
