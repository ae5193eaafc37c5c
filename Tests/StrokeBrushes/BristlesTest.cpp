/*
 * Lays single antialiased lines and whole bristle strokes on a 480 by 240 page and checks the
 * pixels they leave. A test sets fields of host.brush, perhaps lays a ground with Fill, and calls
 * Stroke, which builds the engine from those fields and sends the points through it. Paint then
 * sums the darkness within a rectangle, and many checks compare two such sums: early and late in a
 * stroke, a quick hand and a slow one, inside the brush and outside. The tests of lines skip the
 * engine and call the line painter directly.
 */
#include "RIPLib/Source/BrushEngine/EngineHost.h"
#include "RIPLib/Source/StrokeBrushes/BristleBrush.h"

namespace {

class Bristles : public testing::Test {
protected:
    // The speckles are no member of the fixture, so they are set anew for each test and none
    // depends on what another one left there.
    Bristles() {
        speckles = {.points = {{0.2, 0.3}, {0.7, 0.1}, {0.4, 0.8}, {0.9, 0.6}}, .avgmindist = 0.4, .s_scale = 2};
        host.brush.feature_size = 2;
        host.brush.boost = 0.05f;
    }
    // Writes whole rows of 480 pixels, with to_row excluded: Fill(0xFF0000, 0, 100) colours rows 0
    // to 99 and leaves row 100 as it was.
    void Fill(uint32_t color, int from_row = 0, int to_row = 240) {
        const std::vector<uint32_t> row(480, color);
        for (int v = from_row; v < to_row; ++v)
            host.document.view.color->pb_put(v, 0, 480, row.data());
    }
    // What lies there instead of white, in pixels of black.
    double Paint(int left, int top, int right, int bottom) {
        // Reads only the lowest byte, which is blue: 0x808080 counts as 127 / 255, about half a
        // pixel, while pure blue counts as white. Right and bottom are excluded.
        double sum = 0;
        for (int v = top; v < bottom; ++v)
            for (int h = left; h < right; ++h)
                sum += 255 - (host.document.pixel(h, v) & 255);
        return sum / 255;
    }
    // Set the fields of host.brush first, since the engine is built from them here. CBrushInit
    // must come before the globals are used, and the random numbers are reset before SetUp, so
    // that what SetUp draws from them repeats as well.
    void Stroke(std::vector<BrushSavePnt> points, int32_t dab_type = DabType::CamelHair) {
        host.brush.dab_type = dab_type;
        host.build();
        CBrushInit();
        (*glbUmbrane.fBrushGlobals)->random->Reset(1); // hairs and drops lie alike in every run
        CBrush* engine = (*glbUmbrane.fBrushes)[EngineOfDabType(dab_type)];
        (*glbUmbrane.fBrushGlobals)->current = engine;
        engine->SetUp();
        host.stroke(std::move(points));
    }

    // Must stay declared before line, which is built from host.document: members are made in the
    // order of their declaration.
    EngineHost host{480, 240};
    CAntiAliasedLine line{host.document, host.document};
    // Begins inside out, with its least edges at the top of the range and its greatest at the
    // bottom, so that the first area added to it would be the whole of it. No test here reads it.
    CRect changed{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
};

} // namespace

TEST_F(Bristles, LinesAreAPixelWideInEveryDirection) {
    struct Case {
        CPoint2D from, to;
    } const cases[] = {{{200, 100}, {280, 100}},
                       {{280.5f, 100.3f}, {200.5f, 100.3f}},
                       {{240, 60}, {240, 140}},
                       {{200, 60}, {280, 140}},
                       {{200, 130}, {280, 100}}};
    for (const Case& c : cases) {
        Fill(0xFFFFFF);
        line.Paint({c.from}, {c.to}, nullptr, changed);
        EXPECT_NEAR(Paint(180, 40, 300, 160) / (c.to - c.from).Magnitude(), 1, 0.2) << (&c - cases);
    }
    // A line without length has no direction to be drawn in, and must leave nothing rather than a
    // dot.
    Fill(0xFFFFFF);
    line.Paint({{200, 100}}, {{200, 100}}, nullptr, changed);
    EXPECT_EQ(Paint(0, 0, 480, 240), 0);
}

// Neither where two lines join, nor where one crosses from tile to tile; also when many hairs lay very thin paint.
TEST_F(Bristles, LinesHaveNoSeams) {
    // The inner joints lie at fractions of a pixel, so both lines share the pixel where they meet,
    // and paint laid twice or left out there would show.
    const CPoint2D places[] = {{200.5f, 100}, {223.3f, 100}, {246.8f, 100}, {280, 100}};
    struct Case {
        float opacity;
        int hairs;
        double all, near;
    };
    // One hair at half opacity leaves 0.5 in a column. Of 120 hairs at 0.004, each about one step
    // of a byte, 1 - 0.996^120 = 0.38 is left, which rounding in each layer could easily spoil.
    for (const Case& c : {Case{0.5f, 1, 0.5, 0.02}, {0.004f, 120, 0.375, 0.05}}) {
        Fill(0xFFFFFF);
        for (int hair = 0; hair < c.hairs; ++hair) {
            CLineState last;
            for (int i = 0; i < 3; ++i) {
                line.Paint({places[i], c.opacity}, {places[i + 1], c.opacity}, i ? &last : nullptr, changed);
                // Hands the ends of this piece to the next, so that the joint can be worked out
                // from both. The first piece gets a null pointer, as nothing comes before it.
                last = {places[i], places[i + 1]};
            }
        }
        // Sums one column at a time, and leaves out the two ends, where the line covers its pixels
        // only in part.
        for (int h = 202; h < 279; ++h)
            EXPECT_NEAR(Paint(h, 90, h + 1, 110), c.all, c.near) << h;
    }
}

// Also where they pass from steep to flat.
TEST_F(Bristles, ThickLinesAreEvenInABend) {
    CAntiAliasedLine thick{host.document, host.document, nullptr, 40};
    // The pieces rise 40 for 34 across, then 37 for 37, then 34 for 40, so the way changes from
    // steeper than a diagonal to flatter.
    const CPoint2D places[] = {{120, 200}, {154, 160}, {191, 123}, {231, 89}};
    CLineState last;
    for (int i = 0; i < 3; ++i) {
        thick.Paint({places[i], 0.5f}, {places[i + 1], 0.5f}, i ? &last : nullptr, changed);
        last = {places[i], places[i + 1]};
    }
    // Looks at the 24 by 24 pixels around the two inner joints. Half opacity laid twice would give
    // 0.75 and a gap 0, both far beyond the tolerance.
    for (const CPoint2D joint : {places[1], places[2]})
        for (int h = -12; h < 12; ++h)
            for (int v = -12; v < 12; ++v) {
                const int x = static_cast<int>(joint.x) + h, y = static_cast<int>(joint.y) + v;
                EXPECT_NEAR(Paint(x, y, x + 1, y + 1), 0.5, 0.06) << x << " " << y;
            }
}

// The hairs of a bundle come down and lift one by one, and what one end lacks the other has.
TEST_F(Bristles, BundlesOfHairsHaveFrayedEnds) {
    CAntiAliasedLine bundle{host.document, host.document, nullptr, 20};
    bundle.streaked = true;
    // Starts from a white page in each call, so the results can be added and compared. It measures
    // a strip only 4 pixels wide, since the number of hairs that are down changes along the line.
    const auto paint = [&](CAntiAliasedLine::Hairs hairs, int from) {
        Fill(0xFFFFFF);
        bundle.hairs = hairs;
        bundle.Paint({{200, 100}}, {{240, 100}}, nullptr, changed);
        return Paint(from, 80, from + 4, 120);
    };
    using enum CAntiAliasedLine::Hairs;
    // Column 206 lies near the start of the line, where only a part of the hairs touches. Column
    // 222 is just past its middle, where ComingDown has them all down and Lifting has none left.
    const double all = paint(AllDown, 206);
    EXPECT_GT(paint(ComingDown, 206), all * 0.2);
    EXPECT_LT(paint(ComingDown, 206), all * 0.8);
    EXPECT_NEAR(paint(ComingDown, 206) + paint(Lifting, 206), all, 0.01);
    EXPECT_EQ(paint(ComingDown, 222), all);
    EXPECT_EQ(paint(Lifting, 222), 0);
}

// Thick paint has no steps that the light would turn into rows of dots.
TEST_F(Bristles, RaiseSlopingRidges) {
    // The page needs its depth plane, and the mask must ask for depth, before Stroke builds the
    // engine.
    host.document.add_depth();
    host.brush.z_drawing_mask = DepthDrawingMask::DrawColor | DepthDrawingMask::DrawDepth;
    host.brush.depth = 1;
    host.brush.radius = 20;
    host.brush.feature_size = 10; // hairs apart from each other
    Stroke({host.point(160, 60), host.point(220, 100), host.point(280, 140)});
    // GetPixel takes the row first, while pixel takes the column first. A height of 0 is stored as
    // 32768.
    const auto height = [&](int h, int v) {
        return static_cast<int>(host.document.view.depth->GetPixel(v, h)) - 32768;
    };
    // Compares each pixel with its left and its upper neighbour around the middle point of the
    // stroke. With a highest ridge of 500, a step of 350 would already fail.
    int highest = 0, steepest = 0;
    for (int v = 80; v < 120; ++v)
        for (int h = 200; h < 240; ++h) {
            highest = std::max(highest, height(h, v));
            steepest = std::max(
                {steepest, std::abs(height(h, v) - height(h - 1, v)), std::abs(height(h, v) - height(h, v - 1))});
        }
    EXPECT_GT(highest, 0);
    EXPECT_LT(steepest, highest * 0.7);
}

// White on black, so that paint which covers only in part would come out grey. Sample must then
// find white along the line and black 20 rows below it, and it gives no colour between a point and
// itself.
TEST_F(Bristles, LinesCoverFullyAndSeeWhatTheyCover) {
    Fill(0);
    line.Paint({{200, 100}, 1, 0xFFFFFF}, {{280, 100}, 1, 0xFFFFFF}, nullptr, changed);
    EXPECT_EQ(host.document.pixel(240, 100), 0xFFFFFFu);
    EXPECT_EQ(line.Sample({210, 100}, {270, 100}), 0xFFFFFFu);
    EXPECT_EQ(line.Sample({210, 120}, {270, 120}), 0u);
    EXPECT_FALSE(line.Sample({210, 100}, {210, 100}));
}

TEST_F(Bristles, SpreadOverTheBrush) {
    host.set_color(0);
    Stroke({host.point(100, 120), host.point(200, 120), host.point(300, 120)});
    // Asks for 300 of the 2000 pixels in this stretch, since there are gaps between the hairs. The
    // next two checks keep the paint within rows 109 to 131.
    EXPECT_GT(Paint(150, 110, 250, 130), 300);
    EXPECT_EQ(Paint(0, 0, 480, 109), 0);
    EXPECT_EQ(Paint(0, 132, 480, 240), 0);
    ASSERT_FALSE(host.updates.empty());

    // No setting makes it endless or empty, and laying out the bristles leaves the random numbers alone.
    const int32_t before = seed = 4711;
    for (const float radius : {0.0f, 1e9f, std::numeric_limits<float>::quiet_NaN()}) {
        host.brush.radius = radius;
        Stroke({host.point(100, 120)});
        // Stroke resets the generator of the brushes but not seed, so a change here would come
        // from laying out the bristles.
        EXPECT_EQ(seed, before);
    }
}

TEST_F(Bristles, PaintNoDarkerThanTheirOpacity) {
    host.set_color(0);
    host.brush.opacity = 0.3f;
    // Goes over the same way three times, one row lower at the turn. Three separate layers of 0.3
    // would add up to 1 - 0.7^3 = 0.66, but the 700 pixels measured must stay at 0.3.
    Stroke({host.point(100, 120), host.point(300, 120), host.point(100, 121), host.point(300, 120)});
    EXPECT_NEAR(Paint(150, 117, 250, 124) / 700, 0.3, 0.02);
}

TEST_F(Bristles, CarryPaintAlong) {
    Fill(0xFF0000, 0, 100);
    host.set_color(0x00FF00);
    host.brush.resat = 0;
    host.brush.bleed = 0.1f;
    // Runs from the red rows into the white ones. Red and white both have full red, so paint
    // carried along shows as a loss of blue and green, and the brush's own green would lift green
    // above blue.
    Stroke({host.point(240, 60), host.point(240, 90), host.point(240, 120), host.point(240, 130)});
    const uint32_t smeared = host.document.pixel(240, 110);
    EXPECT_EQ(smeared >> 16 & 255, 255u);
    EXPECT_LT(smeared & 255, 200u);
    EXPECT_NEAR(smeared >> 8 & 255, smeared & 255, 2); // nothing of its own colour
}

TEST_F(Bristles, RunOutOfPaint) {
    host.set_color(0);
    host.brush.oil_load = 0.2f;
    host.brush.oil_viscosity = 1;
    host.brush.oil_bristling = host.brush.oil_blend = 0;
    std::vector<BrushSavePnt> points;
    for (int h = 60; h <= 420; h += 4)
        points.push_back(host.point(h, 120));
    host.paint_on(host.layer);
    Stroke(points, DabType::BristleBlend);
    const auto opacity = [&](int left) {
        int sum = 0;
        // The top byte of a layer's pixel is 255 where nothing lies, so it is turned round to
        // count what covers.
        for (int v = 100; v < 140; ++v)
            for (int h = left; h < left + 20; ++h)
                sum += 255 - static_cast<int>(host.layer.pixel(h, v) >> 24);
        return sum;
    };
    // That is about 20 fully covered pixels out of 800, enough to keep the quarter in the next
    // check from being a quarter of almost nothing.
    EXPECT_GT(opacity(80), 5000); // the hairs stand by chance
    EXPECT_LT(opacity(380), opacity(80) / 4);
}

// A slow hand sends more points on the same way.
TEST_F(Bristles, KeepTheirColourAsFarHoweverSlowTheHand) {
    host.set_color(0);
    host.brush.oil_load = 1;
    host.brush.oil_bristling = 0;
    host.brush.oil_blend = 0.3f;
    // On the blue ground only the black of the brush counts as paint. The result is the share of
    // it that is left 75 pixels further on, so blue taken up by the hairs lowers it.
    const auto left_after = [&](int step) {
        std::vector<BrushSavePnt> points;
        for (int h = 60; h <= 180; h += step)
            points.push_back(host.point(h, 120));
        Fill(0x0000FF);
        Stroke(points, DabType::BristleBlend);
        return Paint(140, 100, 160, 140) / Paint(65, 100, 85, 140);
    };
    const double quick = left_after(5);
    EXPECT_LT(quick, 0.7);
    EXPECT_NEAR(left_after(1), quick, 0.05);
}

TEST_F(Bristles, SmearPaintAsFarHoweverSlowTheHand) {
    host.brush.resat = 0, host.brush.bleed = 0.25f;
    // The way is 144 long, a multiple of both 8 and 1, so the quick and the slow stroke end at the
    // same row. What is measured lies below the black, so it has been carried there.
    const auto smeared = [&](int step) {
        std::vector<BrushSavePnt> points;
        for (int v = 60; v <= 204; v += step)
            points.push_back(host.point(240, v));
        Fill(0, 0, 100);
        Fill(0xFFFFFF, 100);
        Stroke(points);
        return Paint(200, 100, 280, 240);
    };
    const double quick = smeared(8);
    EXPECT_GT(quick, 20);
    EXPECT_NEAR(smeared(1) / quick, 1, 0.3);
}

TEST_F(Bristles, BeginWithAsMuchFreshPaintHoweverQuickTheHand) {
    host.set_color(0);
    host.brush.resat = 0.2f, host.brush.bleed = 0.5f;
    // Only the first 30 pixels count. With steps of 28 that is hardly more than one step, where a
    // quick stroke would show if its fresh paint were counted by points.
    const auto first_paint = [&](int step) {
        std::vector<BrushSavePnt> points;
        for (int h = 60; h <= 340; h += step)
            points.push_back(host.point(h, 120));
        Fill(0xFFFFFF);
        Stroke(points);
        return Paint(60, 115, 90, 125);
    };
    const double slow = first_paint(2);
    EXPECT_GT(slow, 100);
    EXPECT_NEAR(first_paint(28) / slow, 1, 0.25);
}

// Damping lets the hairs trail behind, but not end there.
TEST_F(Bristles, EndWhereThePenIsLiftedHoweverQuickTheHand) {
    host.set_color(0);
    host.brush.opacity = 0.5f;
    host.brush.damping = 0.3f;
    host.brush.spread = 0.6f;
    for (const int32_t type : {DabType::CamelHair, DabType::BristleSpray}) {
        Fill(0xFFFFFF);
        Stroke({host.point(100, 120), host.point(150, 120), host.point(200, 120), host.point(250, 120)}, type);
        // Measures the same 10 columns' width in the run of the stroke and again just before the
        // pen lifts at 250, where trailing hairs would leave less.
        const double along = Paint(200, 100, 210, 140);
        EXPECT_GT(along, 20) << type;
        EXPECT_NEAR(Paint(235, 100, 245, 140) / along, 1, 0.1) << type;
    }
}

TEST_F(Bristles, LeaveAFullDabWhereTheyOnlyTouch) {
    host.set_color(0);
    host.brush.radius = 30;
    host.brush.damping = 0.3f;
    host.brush.jitter = 0.1f;
    Stroke({host.point(240, 120)});
    // Half the diagonal of this square is 25.5, less than the radius of 30, so the square lies
    // inside the dab. At least 1257 of its 1296 pixels must be black.
    EXPECT_GT(Paint(222, 102, 258, 138), 0.97 * 36 * 36); // the square within
}

// Hairs of several shades leave whole streaks, which the steps of the stroke don't break into dashes.
TEST_F(Bristles, LeaveUnbrokenStreaks) {
    host.set_color(0x808080);
    host.brush.oil_load = 1;
    host.brush.oil_bristling = host.brush.oil_blend = 0;
    host.brush.v_jitter = 0.5f;
    host.brush.feature_size = 1; // so close that they cover each other
    std::vector<BrushSavePnt> points;
    for (int h = 60; h <= 420; h += 10)
        points.push_back(host.point(h, 120));
    for (const int32_t type : {DabType::CamelHair, DabType::BristleBlend}) {
        Fill(0xFFFFFF);
        Stroke(points, type);
        const auto shade = [&](int h, int v) { return static_cast<int>(host.document.pixel(h, v) & 255); };
        int breaks = 0;
        // Counts jumps along the stroke and not across it, where the streaks rightly differ. Eight
        // steps of the pen fall into these columns.
        for (int v = 100; v < 140; ++v)
            for (int h = 200; h < 280; ++h)
                breaks += std::abs(shade(h, v) - shade(h + 1, v)) > 8;
        EXPECT_EQ(breaks, 0) << type;
    }
}

TEST_F(Bristles, StandInARowOnAKnife) {
    host.set_color(0);
    Stroke({host.point(240, 60), host.point(240, 100), host.point(240, 140)}, DabType::PaletteKnife);
    EXPECT_GT(Paint(222, 70, 241, 130), 200); // twice the radius, to the left of the pen
    EXPECT_EQ(Paint(0, 0, 219, 240) + Paint(242, 0, 480, 240), 0);
}

TEST_F(Bristles, DropletsStayWithinTheSpray) {
    host.set_color(0);
    host.brush.radius = 30;
    host.brush.spread = 0.5f;
    host.brush.min_flow = 1;
    host.brush.profile = DabProfile::Trapezoid;
    const std::vector<BrushSavePnt> points(60, host.point(240, 120));
    host.brush.continuous_time_deposition = true;
    for (const int32_t type : {DabType::Airbrush, DabType::PixelAirbrush, DabType::LineAirbrush}) {
        Fill(0xFFFFFF);
        host.brush.flow = 10;
        Stroke(points, type);
        // The square reaches 32 pixels from the pen, two more than the radius. The sums are whole
        // numbers until Paint divides them, so comparing them with the whole page is exact.
        const double inside = Paint(208, 88, 273, 153);
        EXPECT_GT(inside, 200) << type;
        EXPECT_EQ(Paint(0, 0, 480, 240), inside) << type;
        // The flow is set again at the top of each round because it is left at 0 here. Without
        // flow nothing may fall, whatever min_flow says.
        host.brush.flow = 0;
        Fill(0xFFFFFF);
        Stroke(points, type);
        EXPECT_EQ(Paint(0, 0, 480, 240), 0) << type;
    }
}

TEST_F(Bristles, AWideSprayIsAsDenseAsASmallOneAndAThinOneNoWiderThanItself) {
    host.set_color(0);
    host.brush.spread = 0.5f;
    host.brush.min_flow = 1;
    host.brush.profile = DabProfile::Trapezoid;
    host.brush.continuous_time_deposition = true;
    for (const auto& [type, flow] :
         {std::pair{DabType::Airbrush, 40}, {DabType::PixelAirbrush, 100}, {DabType::LineAirbrush, 20}}) {
        host.brush.flow = static_cast<float>(flow);
        // Measures the square that reaches half the radius to each side, which lies within the
        // round spray, and divides by its area: 38 by 38 pixels for a radius of 38, 150 by 150 for
        // 150.
        const auto density = [&](int radius) {
            Fill(0xFFFFFF);
            host.brush.radius = static_cast<float>(radius);
            Stroke(std::vector(6, host.point(240, 120)), type);
            const int reach = radius / 2;
            return Paint(240 - reach, 120 - reach, 240 + reach, 120 + reach) / (4 * reach * reach);
        };
        const double usual = density(38);
        EXPECT_NEAR(density(150), usual, usual * 0.2) << type;
        // Two sizes so close together must not differ much, or the spray would jump in density as
        // the brush grows.
        const double between = density(110);
        EXPECT_NEAR(density(114), between, between * 0.25) << type;
    }
    // The feature size is far larger than the brush here, and still no drop may land more than 6
    // pixels from the pen.
    host.brush.radius = 3, host.brush.feature_size = 20;
    Fill(0xFFFFFF);
    Stroke(std::vector(6, host.point(240, 120)), DabType::Airbrush);
    EXPECT_EQ(Paint(0, 0, 480, 240), Paint(234, 114, 247, 127));
}
