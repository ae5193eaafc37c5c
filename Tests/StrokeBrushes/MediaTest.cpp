/*
 * Paints with oil, bending brushes, liquid ink and watercolour on a 480 by 480 page, and checks
 * colour, height, ink and dye in the planes of the picture. For a stroke, a test sets fields of
 * brush, calls Take to build and choose the engine, and then sends points with Line or
 * host.stroke. For flowing water it often writes water and dye straight into the planes, and
 * LetWaterFlow or a WaterSheet loads them, steps and stores them again. Many checks compare
 * neighbouring pixels, because seams, dots and stripes show there; others add up all the dye to
 * see that none is lost. The last tests call the helpers behind the brushes without a stroke.
 */
#include "RIPLib/Source/BrushEngine/DyePixel.h"
#include "RIPLib/Source/BrushEngine/EngineHost.h"
#include "RIPLib/Source/BrushEngine/WaterSheet.h"
#include "RIPLib/Source/BrushEngine/WetSpreading.h"
#include "RIPLib/Source/StrokeBrushes/BristleBrush.h"
#include "RIPLib/Source/StrokeBrushes/OilTool.h"
#include "RIPLib/Source/StrokeBrushes/SoftenLayers.h"

namespace {

class Media : public testing::Test {
protected:
    Media() {
        speckles = {.points = {{0.2, 0.3}, {0.7, 0.1}, {0.4, 0.8}, {0.9, 0.6}}, .avgmindist = 0.4, .s_scale = 2};
        brush.feature_size = 2;
        brush.boost = 0.05f;
    }
    // Call it again after changing brush or the colour, as the tests do. The colour goes both to
    // the host and to the globals of the engines, and CBrushInit must run before those globals are
    // used. The engine is returned for tests that look into it.
    CBrush& Take(int32_t dab_type, uint32_t color = 0) {
        brush.dab_type = dab_type;
        host.set_color(color);
        host.build();
        CBrushInit();
        CBrush* engine = (*glbUmbrane.fBrushes)[EngineOfDabType(dab_type)];
        (*glbUmbrane.fBrushGlobals)->current = engine;
        (*glbUmbrane.fBrushGlobals)->color = CPixel(color);
        (*glbUmbrane.fBrushGlobals)->random->Reset(1); // bristles lie alike in every run
        engine->SetUp();
        return *engine;
    }
    // Sends 101 points at even distances while the pressure rises evenly to 1. Line(20, 100, 400,
    // 100, 0) has a point every 3.8 pixels and reaches half pressure at column 210.
    void Line(double from_x, double from_y, double to_x, double to_y, double first_pressure = 1) {
        std::vector<BrushSavePnt> points;
        for (int i = 0; i <= 100; ++i)
            points.push_back(host.point(std::lerp(from_x, to_x, i / 100.0), std::lerp(from_y, to_y, i / 100.0),
                                        std::lerp(first_pressure, 1, i / 100.0)));
        host.stroke(points);
    }
    // Loads the wet part of the layer, takes the steps in one sheet and writes the result back;
    // without Store the planes would keep their old state. Calling it twice with 10 steps is not
    // quite the same as once with 20, since the planes round what is stored between.
    void LetWaterFlow(int steps) {
        const PictureView& view = host.layer.view;
        WaterSheet sheet(view, find_water(view, {0, 0, 480, 480}), steps);
        for (int step = 0; step < steps; ++step)
            sheet.Step(std::vector{WaterSettings(brush)}, {}, true);
        sheet.Store();
    }
    // Pixels of 240 and lighter count as bare, so the faint outermost edge of a stroke does not
    // add to its width.
    int PaintedRows(int h) {
        int rows = 0;
        for (int v = 0; v < 480; ++v)
            rows += (host.document.pixel(h, v) & 255) < 240;
        return rows;
    }
    // Gives 0 on a page without relief, which is stored as 32768; a stored 33168 is a height of
    // 400. The plane is asked by row first.
    int Height(int h, int v) { return static_cast<int>(host.document.view.depth->GetPixel(v, h)) - 32768; }

    EngineHost host{480, 480};
    // Refers to the host's own record, so a change here is what the next Take builds from. It must
    // stay declared after host.
    BrushDefinitionRecord& brush = host.brush;
};

} // namespace

TEST_F(Media, OilLeavesNeitherSeamsNorGaps) {
    brush.radius = 20, brush.opacity = 0.5f, brush.oil_load = 1, brush.grain = 0;
    Take(DabType::DigitalOilTool);
    Line(50.3, 60.2, 420, 275);
    // The middle of the stroke falls 215 rows in 370 columns: at column 235 it is at row 167. Ten
    // rows to each side are well within the radius. Paint laid twice would give 64 instead of 128,
    // a gap 255.
    for (int h = 100; h < 380; ++h)
        for (int aside = -10; aside <= 10; ++aside)
            ASSERT_NEAR(host.document.pixel(h, 60 + (h - 50) * 215 / 370 + aside) & 255, 128, 4) << h << ' ' << aside;
}

// On a bend of radius 210 a brush of radius 90 travels unevenly: while its middle goes 330 pixels,
// the inner edge goes 189 and the outer one 471. The paint in the middle must last as it does on a
// straight way.
TEST_F(Media, ABroadOilBrushGoesAsFarRoundABendAsStraightOn) {
    brush.radius = 90, brush.oil_load = 0.25f, brush.oil_viscosity = 0.5f, brush.oil_trailoff = 1, brush.grain = 0;
    const auto paint_left = [&](bool bent) { // at the end of a way of 330 pixels
        Take(DabType::DigitalOilTool);
        std::vector<BrushSavePnt> points;
        for (int i = 0; i <= 100; ++i) {
            // The bend is a quarter of a circle around (240, 350), from (30, 350) up to about
            // (240, 140), as 330 / 210 is 1.57. The straight way has the same length and the same
            // 3.3 pixels between points.
            const double way = 3.3 * i, angle = way / 210;
            points.push_back(bent ? host.point(240 - 210 * std::cos(angle), 350 - 210 * std::sin(angle))
                                  : host.point(75 + way, 240));
        }
        // The page is made white again for each way, as the two strokes cross and the second would
        // run through the paint of the first.
        const std::vector<uint32_t> paper(480, 0xFFFFFF);
        for (int v = 0; v < 480; ++v)
            host.document.view.color->pb_put(v, 0, 480, paper.data());
        host.stroke(points);
        // Looks at 297 of the 330 pixels, short of the end of the stroke. The points hold 16 bits
        // of fraction, which the shift drops.
        const BrushSavePnt& end = points[90];
        return 255 - static_cast<int>(host.document.pixel(end.x >> 16, end.y >> 16) & 255);
    };
    const int straight = paint_left(false);
    EXPECT_GT(straight, 80);
    EXPECT_NEAR(paint_left(true), straight, 40);
}

// The second stroke, in yellow, runs along the blue one. Yellow has no blue at all, so the lowest
// byte tells how much was taken up: little after 10 pixels, much after 340.
TEST_F(Media, OilTakesUpWhatItIsDraggedThrough) {
    brush.radius = 20, brush.oil_load = 1, brush.oil_wetness = 0.5f, brush.grain = 0;
    Take(DabType::DigitalOilTool, 0x0000FF);
    Line(30, 100, 450, 100);
    brush.oil_blend = 0.7f;
    Take(DabType::DigitalOilTool, 0xFFFF00);
    Line(60, 100, 420, 100);
    EXPECT_LT(host.document.pixel(70, 100) & 255, 60u);
    EXPECT_GT(host.document.pixel(400, 100) & 255, 150u);
    // The count changes its rule between 49.9 and 50: the sizes 50 and 750 both give 2.2 bristles
    // to a pixel of radius, while 49.9 gives 100. The cast throws if Take returned an engine of
    // another kind.
    for (const auto& [radius, bristles] : {std::pair{49.9f, 100}, {50, 110}, {750, 1650}}) {
        brush.radius = radius;
        EXPECT_EQ(dynamic_cast<CDigitalOilTool&>(Take(DabType::DigitalOilTool)).BristleCount(), bristles);
    }
}

// On pale paint it pales, without losing its hue; bare paper has nothing to give.
TEST_F(Media, OilMixesWithPaintAndNotWithPaper) {
    // Only the lower half of the page gets the pale ground, so the stroke at row 100 runs over
    // bare paper and the one at row 340 over paint.
    brush.radius = 20, brush.oil_load = 1, brush.oil_wetness = 0.5f, brush.oil_blend = 0.32f, brush.grain = 0;
    constexpr uint32_t kBlue = 0x2A4F8A, kPale = 0xEEEEEE;
    const std::vector<uint32_t> ground(480, kPale);
    for (int v = 240; v < 480; ++v)
        host.document.view.color->pb_put(v, 0, 480, ground.data());
    // Gives the share of the ground in one byte of the colour, averaged over 11 rows and 20
    // columns: 0 is the pure blue, 1 the ground. For the lowest byte, pure is 138 and the ground
    // 238, so a mean of 148 gives 0.1.
    const auto paled = [&](int row, int i) { // at the stroke's end
        double mean = 0;
        for (int v = row - 5; v < row + 6; ++v)
            for (int h = 400; h < 420; ++h)
                mean += (host.document.pixel(h, v) >> (8 * i) & 255) / 220.0;
        const int pure = kBlue >> (8 * i) & 255;
        return (mean - pure) / ((kPale & 255) - pure);
    };
    for (const int32_t type : {DabType::DigitalOilTool, DabType::BristleBlend}) {
        Take(type, kBlue);
        Line(30, 100, 450, 100);
        Line(30, 340, 450, 340);
        EXPECT_NEAR(paled(100, 0), 0, 0.02) << type;
        EXPECT_GT(paled(340, 0), 0.05) << type;
        // The same share in all three bytes means that the colour went straight towards the
        // ground's, so its hue was kept.
        EXPECT_NEAR(paled(340, 0), paled(340, 1), 0.05) << type;
        EXPECT_NEAR(paled(340, 0), paled(340, 2), 0.05) << type;
        // Meant for the next round: the oil tool has already painted, and Take reads these when it
        // builds the bristle brush.
        brush.feature_size = 1, brush.oil_viscosity = 0;
    }
}

TEST_F(Media, AnOilBrushWithoutPaintDrawsColoursAlongAndLeavesNoEnd) {
    host.document.add_depth();
    brush.z_drawing_mask = DepthDrawingMask::DrawColor | DepthDrawingMask::DrawDepth;
    brush.radius = 30, brush.oil_wetness = 0.2f, brush.oil_blend = 0.3f, brush.depth = 0, brush.grain = 0;
    // The left 200 columns are black and 400 high, the rest is bare. The stroke starts on the
    // black, crosses its edge at column 200 and ends at 260.
    const std::vector<uint32_t> black(200, 0), high(200, 32768 + 400);
    for (int v = 0; v < 480; ++v) {
        host.document.view.color->pb_put(v, 0, 200, black.data());
        host.document.view.depth->pb_put(v, 0, 200, high.data());
    }
    Take(DabType::DigitalOilTool, 0xFF0000);
    Line(100, 240, 260, 240);
    const auto grey = [&](int h) { return static_cast<int>(host.document.pixel(h, 240) & 255); };
    EXPECT_EQ(grey(195), 0);
    EXPECT_LT(grey(205), 80);
    // Goes on to column 320, past the reach of the brush at 290, so the place where the dragged
    // colour stops is looked at too.
    for (int h = 205; h < 320; ++h)
        EXPECT_NEAR(grey(h), grey(h + 1), 12) << h;
    // Steps of at most 40 mean that a height of 400 needs ten columns or more to run out.
    for (int h = 120; h < 320; ++h)
        EXPECT_NEAR(Height(h, 240), Height(h + 1, 240), 40) << h;
}

TEST_F(Media, AnOilBrushWithoutPaintDragsNoPaleStreaksFromTheSoftEdgeOfPaint) {
    brush.radius = 20, brush.oil_wetness = 0.2f, brush.oil_blend = 0.3f, brush.grain = 0;
    for (int v = 200; v < 480; ++v) {
        // Rows 200 to 203 go from 0xCC over 0x99 and 0x66 to 0x33, then all is black. The factor
        // is at most 4, so no byte of the product runs over into the next.
        const std::vector<uint32_t> greys(480, v < 204 ? 0x333333 * (204 - v) : 0);
        host.document.view.color->pb_put(v, 0, 480, greys.data());
    }
    Take(DabType::DigitalOilTool);
    Line(100, 140, 160, 320);
    // Row 210 lies six rows inside the black. Paper or the greys of the edge, carried along by the
    // brush, would show here as lighter streaks.
    for (int h = 80; h < 180; ++h)
        EXPECT_LT(host.document.pixel(h, 210) & 255, 12u) << h;
}

TEST_F(Media, AnOilStrokeAlongAnotherDragsNoPaleSeamFromItsSoftEdge) {
    brush.radius = 30, brush.oil_load = 1, brush.oil_wetness = 0.8f, brush.oil_blend = 0.55f, brush.grain = 0;
    for (const int32_t type : {DabType::DigitalOilTool, DabType::BristleBlend}) {
        // The two kinds of brush paint 240 rows apart, so neither runs over the strokes of the
        // other.
        const int top = type == DabType::DigitalOilTool ? 60 : 300;
        // With a radius of 30 and 52 rows between them, the two strokes overlap by about 8 rows.
        // The second must not draw the white at the first one's soft edge into a line.
        for (const int v : {top, top + 52}) {
            Take(type, 0x2A4F8A);
            Line(40, v, 440, v);
        }
        // The blue has 42 in its red byte and the paper 255, so this byte tells paper best. Column
        // 380 is late in the stroke, where dragged paper has had time to gather.
        for (int v = top; v < top + 52; ++v)
            EXPECT_LT(host.document.pixel(380, v) >> 16 & 255, 110u) << type << ' ' << v;
        brush.feature_size = 1, brush.oil_viscosity = 0;
    }
}

TEST_F(Media, AThickOilStrokeAlongAnotherDragsNoSeamOfTheGround) {
    host.document.add_depth();
    const std::vector<uint32_t> ochre(480, 0xC8963C);
    for (int v = 0; v < 480; ++v)
        host.document.view.color->pb_put(v, 0, 480, ochre.data());
    brush.z_drawing_mask = DepthDrawingMask::DrawColor | DepthDrawingMask::DrawDepth;
    brush.radius = 30, brush.oil_load = 1, brush.oil_wetness = 0.8f, brush.oil_blend = 0.55f, brush.depth = 1.8f,
    brush.grain = 0;
    // The strokes overlap by 12 rows. The ochre has 200 in its red byte and the brush 32, so the
    // limit of 40 leaves room for very little of the ground between them.
    for (const int v : {100, 148}) {
        Take(DabType::DigitalOilTool, 0x2050A0);
        Line(40, v, 440, v);
    }
    for (int v = 100; v < 148; ++v)
        EXPECT_LT(host.document.pixel(400, v) >> 16 & 255, 40u) << v;
}

TEST_F(Media, AQuickOilStrokeReachesBothItsEndsAndSwellsEvenly) {
    brush.radius = 20, brush.oil_load = 1, brush.grain = 0;
    brush.min_radius_fraction = 0.3f, brush.radius_animator = Animator::Pressure;
    Take(DabType::DigitalOilTool);
    // Four points, 30 pixels apart, while the pressure rises from 0.3 to 1. The width has to be
    // filled in between them, or the stroke would swell in steps and its two sides would differ.
    host.stroke(
        {host.point(100, 100, 0.3), host.point(130, 100, 0.5), host.point(160, 100, 0.8), host.point(190, 100)});
    // Counts the dark pixels on each side of the pen's row, from just after the press up to the
    // lift at 190.
    for (int h = 104; h <= 190; ++h) {
        int above = 0, below = 0;
        for (int aside = 1; aside < 30; ++aside) {
            above += (host.document.pixel(h, 100 - aside) & 255) < 128;
            below += (host.document.pixel(h, 100 + aside) & 255) < 128;
        }
        EXPECT_GT(above, 3) << h;
        EXPECT_NEAR(above, below, 2) << h;
    }
}

// An eye is painted with strokes hardly longer than the way that tells where the pen is going.
TEST_F(Media, AShortOilStrokeReachesFromPressToLift) {
    brush.radius = 4, brush.oil_load = 1, brush.grain = 0;
    Take(DabType::DigitalOilTool);
    // The stroke is 12 pixels long and the brush 8 wide, with points only 0.12 apart. Paint is
    // asked for one pixel inside each end, and bare paper 4 pixels outside.
    Line(100, 100, 112, 100);
    for (const int painted : {101, 106, 111})
        EXPECT_LT(host.document.pixel(painted, 100) & 255, 128u) << painted;
    for (const int bare : {96, 116})
        EXPECT_GT(host.document.pixel(bare, 100) & 255, 128u) << bare;
}

// A round end reaches 14 pixels past the pen on its axis and a flat one does not. At 14 along and
// 15 aside the distance is 20.5, just outside the radius of 20, so both must be bare there.
TEST_F(Media, RoundOilEndsRoundAndFlatOilSquare) {
    brush.radius = 20, brush.oil_load = 1, brush.grain = 0;
    for (const int32_t profile : {DabProfile::SoftRound, DabProfile::Flat})
        for (const int length : {12, 40, 200}) {
            brush.oil_profile = profile;
            Take(DabType::DigitalOilTool);
            const bool flat = profile == DabProfile::Flat;
            // The round strokes lie at rows 52, 80 and 240, the flat ones at 112, 140 and 300.
            // Some overlap, so each is checked before the next is laid, and the sideways look goes
            // down, away from the strokes above.
            const int v = 40 + length + (flat ? 60 : 0);
            Line(100, v, 100 + length, v);
            for (const auto& [h, outward] : {std::pair{100, -1}, {100 + length, 1}}) {
                // Outward is -1 at the start and 1 at the end, so beyond counts pixels past the
                // stroke at either of them.
                const auto painted = [&, h = h, outward = outward](int beyond, int aside) {
                    return (host.document.pixel(h + outward * beyond, v + aside) & 255) < 128;
                };
                EXPECT_TRUE(painted(5, 0)) << profile << ' ' << length;
                EXPECT_EQ(painted(14, 0), !flat) << length;
                EXPECT_FALSE(painted(20, 0)) << profile << ' ' << length;
                EXPECT_FALSE(painted(14, 15)) << profile << ' ' << length;
            }
        }
}

TEST_F(Media, OilTurnsBackInARoundBend) {
    brush.radius = 20, brush.oil_load = 1, brush.grain = 0;
    int v = 40;
    for (const int32_t profile : {DabProfile::SoftRound, DabProfile::Flat})
        for (const int apart : {2, 10, 20}) {
            brush.oil_profile = profile;
            Take(DabType::DigitalOilTool);
            std::vector<BrushSavePnt> way;
            // Goes right from column 100 to 300 and back in steps of 20. The row changes only
            // around the turn: up to the tenth point it is v, at the tip v + apart / 2, and from
            // then on v + apart.
            for (int i = 0; i <= 20; ++i)
                way.push_back(host.point(300 - 20 * std::abs(10 - i), v + apart * std::clamp(i - 9, 0, 2) / 2));
            host.stroke(way);
            // Measures from the middle between the way out and the way back, so that one
            // description of the bend fits each distance between them.
            const auto painted = [&](double h, double aside) {
                return (host.document.pixel(RoundReal(h), RoundReal(v + apart / 2 + aside)) & 255) < 128;
            };
            // Starts well inside the paint and walks to the right until it finds paper, which
            // gives the outermost point of the bend.
            double tip = 260;
            while (painted(tip, 0))
                ++tip;
            // Sends rays from 20 pixels behind the tip, through nearly a half circle, and walks
            // along each to the edge. An edge found about 20 pixels away in each direction is an
            // arc with the radius of the brush; a corner or a notch would fall out of the
            // tolerance.
            for (double angle = -1.5; angle <= 1.5; angle += 0.1) {
                double reach = 0;
                while (painted(tip - 20 + reach * std::cos(angle), reach * std::sin(angle)))
                    ++reach;
                EXPECT_NEAR(reach, 20, 4) << profile << ' ' << apart << ' ' << angle;
            }
            v += 70;
        }
}

TEST_F(Media, OilThatGoesBackALittleAtItsStartShowsNeitherATearNorACorner) {
    brush.radius = 24, brush.oil_load = 1, brush.oil_bristling = 0.9f, brush.grain = 0;
    for (const auto& [profile, h] : {std::pair{DabProfile::SoftRound, 120}, {DabProfile::Flat, 320}}) {
        brush.oil_profile = profile;
        Take(DabType::DigitalOilTool);
        std::vector<BrushSavePnt> way;
        // Begins at row 112, goes back up to 100 within four steps, then turns and runs down to
        // 238. The first 12 rows are thus painted twice, in opposite directions.
        for (int i = 0; i <= 50; ++i)
            way.push_back(host.point(h, 100 + 3 * std::abs(i - 4)));
        host.stroke(way);
        // Counts the dark pixels from the pen's column to the right. From one row to the next this
        // may change by one, so a tear at the turn or a corner at the start is found.
        const auto half_width = [&, h = h](int v) {
            int painted = 0;
            for (int aside = 0; aside < 30; ++aside)
                painted += (host.document.pixel(h + aside, v) & 255) < 128;
            return painted;
        };
        for (int v = 100; v < 200; ++v)
            EXPECT_NEAR(half_width(v), half_width(v - 1), 1) << profile << ' ' << v;
    }
}

// Furrows finer than pixels would show as rows of dots on a slanted stroke.
TEST_F(Media, ThinBrushesLayThickOilInLinesNotInDots) {
    host.document.add_depth();
    brush.z_drawing_mask = DepthDrawingMask::DrawColor | DepthDrawingMask::DrawDepth;
    brush.oil_load = 1, brush.depth = 4, brush.grain = 0;
    for (const auto& [radius, top] : {std::pair{8.0f, 60}, std::pair{14.0f, 120}}) {
        brush.radius = radius;
        Take(DabType::DigitalOilTool);
        Line(50, top, 350, top + 200);
        // Follows the slant of the stroke, 2 rows down for 3 columns, with aside counted from its
        // middle: at column 200 the middle is at top + 100.
        const auto height = [&](int h, int aside) {
            return static_cast<int>(host.document.view.depth->GetPixel(top + (h - 50) * 2 / 3 + aside, h)) - 32768;
        };
        double heights = 0, bends = 0;
        for (int h = 100; h < 300; ++h)
            for (int aside = -4; aside < 4; ++aside) {
                heights += height(h, aside);
                // Adds up how much the surface bends from row to row. An even slope adds nothing,
                // while heights of 100, 80 and 100 add 40, so narrow furrows soon exceed the share
                // of 0.025.
                bends += std::abs(height(h, aside + 1) - 2 * height(h, aside) + height(h, aside - 1));
            }
        // Keeps the division below from dividing by nothing, which would happen if no relief had
        // been laid.
        EXPECT_GT(heights, 0);
        EXPECT_LT(bends / heights, 0.025) << radius;
    }
}

// The light would show each upright side as a row of steps, and each hair at an end as a tooth of one pixel.
TEST_F(Media, ThinStrokesOfThickOilHaveSlopingSidesAndSmoothEnds) {
    host.document.add_depth();
    brush.z_drawing_mask = DepthDrawingMask::DrawColor | DepthDrawingMask::DrawDepth;
    brush.oil_load = 1, brush.depth = 4, brush.grain = 0, brush.oil_bristling = 0.5f;
    brush.radius = 14;
    Take(DabType::DigitalOilTool);
    Line(100, 100, 200, 100);
    const auto height = [&](int h, int v) {
        return static_cast<int>(host.document.view.depth->GetPixel(v, h)) - 32768;
    };
    int steepest = 0, teeth = 0;
    // Looks across the stroke at its middle. With 500 in the centre no step may reach 200, so a
    // side takes at least three rows to climb.
    for (int v = 80; v < 120; ++v)
        steepest = std::max(steepest, std::abs(height(150, v) - height(150, v + 1)));
    EXPECT_LT(steepest, height(150, 100) * 2 / 5);
    // Walks to the right from the last point of the pen to the first light pixel, which gives the
    // outline of the end in this row.
    const auto end = [&](int v) {
        int h = 200;
        while ((host.document.pixel(h, v) & 255) < 128)
            ++h;
        return h;
    };
    // A straight outline adds nothing, while one hair that sticks out by a pixel adds 1 + 2 + 1 =
    // 4. Over the 16 rows the sum must stay below one for each row.
    for (int v = 92; v < 108; ++v)
        teeth += std::abs(end(v - 1) - 2 * end(v) + end(v + 1));
    EXPECT_LT(teeth, 16);
}

TEST_F(Media, TheEdgeOfThickOilDigsNoPitsIntoWhatLiesThere) {
    host.document.add_depth();
    brush.z_drawing_mask = DepthDrawingMask::DrawColor | DepthDrawingMask::DrawDepth;
    brush.oil_load = 1, brush.depth = 1.8f, brush.grain = 0;
    // The thin stroke runs along the middle of the broad one, so its edges fall on paint that is
    // already there.
    for (const float radius : {60.0f, 18.0f}) {
        brush.radius = radius;
        Take(DabType::DigitalOilTool);
        Line(40, 100, 440, 110);
    }
    // A pixel lower than two thirds of the lower one of its neighbours is a pit: between heights
    // of 300 and 330 it must be above 200. The rows cover the upper edge of the thin stroke, which
    // moves down as the stroke slants.
    for (int h = 100; h < 380; ++h)
        for (int v = 76; v < 100; ++v)
            ASSERT_GT(3 * Height(h, v), 2 * std::min(Height(h, v - 1), Height(h, v + 1))) << h << ' ' << v;
}

TEST_F(Media, TheEdgeOfBroadThickOilRaisesNoLineInWhatLiesThere) {
    host.document.add_depth();
    brush.z_drawing_mask = DepthDrawingMask::DrawColor | DepthDrawingMask::DrawDepth;
    brush.oil_load = 1, brush.depth = 1.8f, brush.grain = 0, brush.radius = 55;
    // Three pairs of strokes, each about 40 rows apart. The radius of 55 puts the upper edge of
    // the second stroke at rows 85.3, 225.6 and 365.9, each at another fraction of a pixel and on
    // the paint of the first.
    for (const double v : {100.0, 140.3, 240.0, 280.6, 380.0, 420.9}) {
        Take(DabType::DigitalOilTool);
        Line(40, v, 440, v);
    }
    for (const int edge : {85, 225, 365})
        for (int v = edge - 3; v < edge + 4; ++v)
            EXPECT_LT(Height(240, v), 1.25 * std::max(Height(240, v - 1), Height(240, v + 1))) << v;
}

TEST_F(Media, OilBeginsOnRidgesWithoutASeam) {
    host.document.add_depth();
    brush.z_drawing_mask = DepthDrawingMask::DrawColor | DepthDrawingMask::DrawDepth;
    brush.oil_blend = 0.3f, brush.oil_bristling = 0.8f, brush.oil_load = 1, brush.oil_wetness = 0.5f, brush.grain = 0;
    brush.oil_profile = DabProfile::Flat;
    // The first stroke lays high ridges from column 40 on. The second is thinner and narrower and
    // starts on top of them at column 120, which is where the heights are then compared.
    for (const auto& [radius, depth, from] : {std::tuple{40.0f, 4.0f, 40}, {30.0f, 1.8f, 120}}) {
        brush.radius = radius, brush.depth = depth;
        Take(DabType::DigitalOilTool);
        Line(from, 240, 440, 240);
    }
    for (int v = 220; v < 260; v += 4)
        for (int h = 118; h < 123; ++h)
            EXPECT_NEAR(Height(h, v), (Height(h - 1, v) + Height(h + 1, v)) / 2, 20) << v;
}

TEST_F(Media, OilBeginsOverTheRaggedEndOfOlderPaintWithoutSpecks) {
    host.document.add_depth();
    brush.z_drawing_mask = DepthDrawingMask::DrawColor | DepthDrawingMask::DrawDepth;
    brush.oil_profile = DabProfile::Flat, brush.oil_bristling = 0.9f, brush.oil_load = 1, brush.grain = 0;
    brush.radius = 40, brush.depth = 1.8f;
    Take(DabType::DigitalOilTool);
    // Ends at column 240 with uneven bristles. The next stroke starts at column 250 with a radius
    // of 40, so its beginning lies over that end.
    Line(40, 200, 240, 200);
    Take(DabType::DigitalOilTool);
    Line(250, 200, 250, 400);
    for (int v = 165; v < 240; ++v)
        for (int h = 215; h < 285; ++h) {
            // Only a pixel above all four of its neighbours is a speck; a ridge goes on in at
            // least one direction and passes.
            const int beside = std::max({Height(h - 1, v), Height(h + 1, v), Height(h, v - 1), Height(h, v + 1)});
            EXPECT_LT(Height(h, v), beside + 60) << h << ' ' << v;
        }
}

TEST_F(Media, ABroadTouchOfThickOilShowsBristlesNotGrit) {
    host.document.add_depth();
    brush.z_drawing_mask = DepthDrawingMask::DrawColor | DepthDrawingMask::DrawDepth;
    brush.oil_load = 1, brush.depth = 4, brush.grain = 0, brush.radius = 60, brush.oil_profile = DabProfile::Flat;
    Take(DabType::DigitalOilTool);
    // A single point, so the height comes from the touch alone and not from bristles drawn along.
    host.stroke({host.point(240, 240)});
    for (int h = 230; h < 250; ++h) {
        // The paint has to be thick everywhere in this stretch, yet from one pixel to the next it
        // may differ only by less than 180, which leaves room for bristles but not for single
        // grains.
        EXPECT_GT(Height(h, 240), 400) << h;
        EXPECT_LT(std::abs(Height(h + 1, 240) - Height(h, 240)), 180) << h;
    }
}

TEST_F(Media, ThickOilStandsAsHighOnThinPaintAsOnThePage) {
    host.document.add_depth();
    brush.z_drawing_mask = DepthDrawingMask::DrawColor | DepthDrawingMask::DrawDepth;
    brush.oil_load = 1, brush.depth = 0.5f, brush.grain = 0, brush.radius = 30;
    Take(DabType::DigitalOilTool);
    Line(40, 100, 440, 100);
    brush.depth = 4, brush.radius = 14;
    Take(DabType::DigitalOilTool);
    // Crosses the thin stroke at a right angle. Row 100 lies on the thin paint and row 50 on the
    // bare page, and the columns stay within 11 of the middle, inside the radius of 14.
    Line(240, 20, 240, 180);
    for (int h = 229; h <= 251; ++h)
        EXPECT_GT(Height(h, 100), 0.7 * Height(h, 50)) << h;
}

TEST_F(Media, ThickOilPaintsAChannelAlikeOverReliefAndWithout) {
    brush.z_drawing_mask = DepthDrawingMask::DrawColor | DepthDrawingMask::DrawDepth;
    brush.radius = 20, brush.oil_load = 1, brush.oil_bristling = 0.8f, brush.depth = 4, brush.grain = 0;
    const auto painted = [&] {
        // Each call paints into a new channel. At four values to a cell, the 120 cells of a row
        // hold 480 pixels, as wide as the page.
        picture_database channel; // four values to a cell
        picture_database::new_database(channel, nullptr, 120, 480, 0, kPixelData, false, 0, 0);
        host.paint_channel(channel);
        Take(DabType::DigitalOilTool, 0xC8);
        Line(50, 100, 400, 100);
        std::vector<uint32_t> values;
        for (int v = 70; v < 130; ++v)
            for (int h = 40; h < 420; ++h)
                values.push_back(channel->GetMaskPixel(v, h) >> 24);
        return values;
    };
    const std::vector<uint32_t> flat = painted();
    // Two empty channels would be equal as well, so the first must show some paint.
    EXPECT_TRUE(std::ranges::any_of(flat, [](uint32_t value) { return value > 0; }));
    // The page gets its relief only now, since the painting without it has to come first. The same
    // stroke must then give the same values in each pixel.
    host.document.add_depth();
    EXPECT_TRUE(painted() == flat);
}

TEST_F(Media, TheStreaksOfOilyBristlesRunToTheEndOfTheStroke) {
    brush.radius = 40, brush.oil_load = 1, brush.v_jitter = 0.3f;
    Take(DabType::BristleBlend, 0x808080);
    Line(60, 100, 300, 100);
    // Adds up the differences along the stroke, where a whole streak has next to none. The columns
    // from 295 take in the end at 300, which may be rougher than the middle, but not ten times as
    // rough.
    const auto breaks = [&](int from) { // in the streaks
        int sum = 0;
        for (int v = 85; v < 115; ++v)
            for (int h = from; h < from + 20; ++h)
                sum += std::abs(static_cast<int>(host.document.pixel(h + 1, v) & 255) -
                                static_cast<int>(host.document.pixel(h, v) & 255));
        return sum;
    };
    EXPECT_LT(breaks(295), 10 * breaks(200));
}

TEST_F(Media, ABendingBrushWidensUnderPressureAndPaintsADab) {
    brush.behavior_flags |= BehaviorFlag::DeformableBrush;
    brush.radius = 20, brush.boost = 0.3f, brush.min_radius_fraction = 0.3f, brush.radius_animator = Animator::Pressure;
    brush.dm_length = 1.5f, brush.dm_profile = brush.dm_roundness = 1, brush.oil_profile = DabProfile::Linear;
    Take(DabType::CamelHair);
    for (const int samples : {1, 5}) { // a click, and a stroke shorter than the brush is wide
        const int v = 250 + 30 * samples;
        std::vector<BrushSavePnt> points;
        // Centres the points on column 440: a single one lies there, five go from 432 to 448. That
        // is 16 pixels, less than half the width of the brush.
        for (int i = 0; i < samples; ++i)
            points.push_back(host.point(440 + 4 * (i - samples / 2), v));
        host.stroke(points);
        for (int h = 437; h < 444; ++h)
            EXPECT_LT(host.document.pixel(h, v) & 255, 128u) << h;
    }
    // The pressure starts at 0, so at columns 150, 260 and 370 it is about 0.34, 0.63 and 0.92,
    // and the stroke must be wider at each.
    Line(20, 100, 400, 100, 0);
    EXPECT_LT(PaintedRows(150), PaintedRows(260));
    EXPECT_LT(PaintedRows(260), PaintedRows(370));
}

// A click prints the brush. In a short stroke the print of a flat one would be a dark bar in the middle.
TEST_F(Media, AShortStrokeOfABendingBrushIsNoDarkerInItsMiddleThanAtItsEnd) {
    brush.behavior_flags |= BehaviorFlag::DeformableBrush;
    brush.radius = 30, brush.boost = 0.95f, brush.opacity = 0.2f;
    brush.dm_length = 1.5f, brush.dm_profile = 1, brush.dm_roundness = 0.2f, brush.oil_profile = DabProfile::SoftRound;
    Take(DabType::Flat);
    std::vector<BrushSavePnt> points;
    // Ten points over 54 pixels, a little less than the brush is wide, so this is a stroke and not
    // a click but still a short one.
    for (int h = 200; h <= 254; h += 6)
        points.push_back(host.point(h, 200));
    host.stroke(points);
    const auto paint = [&](int from) {
        int sum = 0;
        for (int v = 160; v < 240; ++v)
            for (int h = from; h < from + 10; ++h)
                sum += 255 - static_cast<int>(host.document.pixel(h, v) & 255);
        return sum;
    };
    // Columns 220 to 229 hold the middle of the stroke at 227, and 240 to 249 lie before its end.
    // A print laid in the middle would make the first sum the larger one.
    EXPECT_LT(paint(220), paint(240));
}

// A layer's planes begin elsewhere when it has grown, and a recorded stroke must not paint otherwise for that.
TEST_F(Media, AStrokeIsTheSameWhereverThePlanesBegin) {
    brush.radius = 12, brush.opacity = 0.6f, brush.resat = 0.5f, brush.bleed = 0.4f, brush.jitter = 0.2f;
    brush.flow = 20, brush.spread = brush.smoothness = 0.5f, brush.volume = brush.wetness = 1;
    brush.oil_load = 1, brush.oil_wetness = brush.oil_bristling = brush.grain = 0.5f;
    brush.dm_length = 1.5f, brush.dm_profile = brush.dm_roundness = 1;
    brush.liquid_ink_type = LiquidInkType::InkPlusColor;
    // Paints on a page of its own and returns the cells around the stroke. The points and the
    // cells that are read move by the same offset: with -50 and -107, the first point goes from
    // (90.3, 100) to (140.3, 207), and cell (60, 50) is read at (110, 157).
    const auto paint = [&](int16_t left, int16_t top) {
        EngineHost page(300, 300);
        HostPicture& layer = page.layer;
        layer.view.offset_h = left, layer.view.offset_v = top;
        if (brush.is_liquid_ink_brush()) layer.make_liquid_ink();
        if (brush.is_wet_brush()) layer.make_watercolour();
        // Copies the whole record, as this page has its own brush; it must be there before build.
        page.brush = brush;
        page.paint_on(layer);
        page.set_color(0x4080C0);
        page.build();
        CBrushInit();
        const int engine = EngineOfDabType(brush.dab_type);
        (*glbUmbrane.fBrushGlobals)->current = engine < 0 ? nullptr : (*glbUmbrane.fBrushes)[engine];
        (*glbUmbrane.fBrushGlobals)->random->Reset(1);
        // The engines and the random buffer have random states of their own, apart from the
        // generator reset above. If one of them went on from the first painting, the second would
        // differ without the offset being the cause.
        ResetBrushEngines(1);
        RandomBuffer::Reset(1);
        std::vector<BrushSavePnt> points;
        for (int i = 0; i <= 30; ++i)
            points.push_back(page.point(90.3 + i * 3.37 - left, 100 + 25 * std::sin(i / 5.0) - top, i / 30.0));
        page.stroke(points);
        // Makes sure that something was painted, or two empty pages would pass as equal.
        EXPECT_FALSE(page.updates.empty()) << brush.dab_type;
        std::vector<uint32_t> cells;
        // Layers differ in the planes they have, and a missing one is null and skipped. The kind
        // of layer is the same in both paintings, so the lists have the same length.
        for (IPictureDatabase* plane : {layer.view.color, layer.view.wet, layer.view.depth, layer.view.digital_wet})
            for (int v = 50; plane && v < 150; ++v)
                for (int h = 60; h < 230; ++h)
                    cells.push_back(plane->GetPixel(v - top, h - left));
        return cells;
    };
    // Tries each kind of dab with a stiff and with a bending head. The settings above are shared
    // by them all, so that each kind finds the ones it uses turned on.
    for (const uint32_t flags : {0u, uint32_t{BehaviorFlag::DeformableBrush}})
        for (int32_t type = DabType::Circular; type <= DabType::DigitalOilTool; ++type) {
            if (type == DabType::Captured || type == DabType::Eraser) continue; // neither has a dab here
            brush.dab_type = type, brush.behavior_flags = flags;
            EXPECT_TRUE(paint(0, 0) == paint(-50, -107)) << "dab type " << type << ", flags " << flags;
        }
}

TEST_F(Media, InkDropsAreDiscs) {
    host.layer.make_liquid_ink();
    host.paint_on(host.layer);
    brush.liquid_ink_type = LiquidInkType::InkPlusColor, brush.volume = 1, brush.smoothness = 0;
    CRect changed;
    InkRenderer(host.layer, host.document).RenderLiquidInk({240, 240}, 10, 0x102030, 1, changed);
    double sum = 0;
    // The ink height is a float whose bits lie in the depth plane, -0.5 where there is none, so
    // 0.5 is added to count bare cells as 0.
    for (int v = 220; v < 260; ++v)
        for (int h = 220; h < 260; ++h)
            sum += std::bit_cast<float>(host.layer.view.depth->GetPixel(v, h)) + 0.5;
    // Exactly 317 cells have their centre at most 10 away from the middle one. Each adds 1 if the
    // disc is filled to its edge and its edge is not blurred.
    EXPECT_EQ(sum, 317);
    EXPECT_EQ(host.layer.view.wet->GetPixel(240, 240), 0x102030u);
}

// However unequal the hairs are: by chance its only one could be without ink.
TEST_F(Media, AThinBrushLeavesInkWithEveryStroke) {
    host.layer.make_liquid_ink();
    host.paint_on(host.layer);
    // The hairs are made as unequal as the settings allow, and the feature size is three times the
    // radius, so there is hardly room for more than one hair.
    brush.liquid_ink_type = LiquidInkType::InkPlusColor, brush.volume = 0.5f, brush.min_volume = 1;
    brush.radius = 2, brush.feature_size = 6, brush.bristle_fraction = brush.bristle_random_volume = 1;
    brush.advance = 2;
    Take(DabType::LiquidInkCamelHair);
    // Take ran only once, so the random numbers go on through the nine strokes and each may get
    // other hairs. In each, some cell must rise above 0, where bare ones are at -0.5.
    for (int v = 60; v < 420; v += 40) {
        Line(100, v, 300, v);
        float highest = -1;
        for (int row = v - 10; row < v + 10; ++row)
            for (int h = 100; h < 300; ++h)
                highest = std::max(highest, std::bit_cast<float>(host.layer.view.depth->GetPixel(row, h)));
        EXPECT_GT(highest, 0) << v;
    }
}

TEST_F(Media, SoftenedInkKeepsItsColourAtItsEdge) {
    constexpr uint32_t kRed = 0xC02010;
    host.layer.make_liquid_ink();
    host.paint_on(host.layer);
    brush.smoothness = 0, brush.volume = 1;
    CRect changed;
    // The drop of radius 10 comes first, then a softening one of radius 20 over it, which spreads
    // its edge outwards.
    for (const int type : {LiquidInkType::InkPlusColor, LiquidInkType::SoftenInkPlusColor}) {
        brush.liquid_ink_type = static_cast<int16_t>(type);
        InkRenderer(host.layer, host.document)
            .RenderLiquidInk({240, 240}, type == LiquidInkType::InkPlusColor ? 10 : 20, kRed, 1, changed);
    }
    // The cells 11 to 15 away from the middle were bare before the softening, so mixing in an
    // empty cell's colour would show there. The top byte is not part of the colour.
    for (int x = 225; x < 255; ++x)
        EXPECT_EQ(host.layer.view.wet->GetPixel(x, 240) & 0xFFFFFF, kRed) << x;
}

TEST_F(Media, WatercolourKeepsItsDyeRunsWithTheWindAndDries) {
    host.layer.make_watercolour();
    host.paint_on(host.layer);
    // The wind of 4.712, three quarters of a turn in radians, blows down the page, towards higher
    // rows.
    brush.opacity = 0.1f, brush.wetness = 20, brush.dry_rate = 0.02f, brush.evaporation_threshold = 0.01f;
    brush.diffusion_amount = 0.4f, brush.pickup = 0.02f, brush.diffuse_direction = 4.712f,
    brush.diffuse_direction_amount = 1;
    Take(DabType::WaterColorCamelHair, 0x4080C0);
    Line(200, 230, 280, 230);
    const PictureView& view = host.layer.view;
    // Adds the dye of both planes, as it settles from the water in digital_wet onto the paper in
    // depth. The second number is the mean row, weighted by dye, which tells how far the wash has
    // run.
    const auto dye_and_row = [&] {
        double dye = 0, moment = 0;
        for (int v = 150; v < 480; ++v)
            for (int h = 100; h < 380; ++h)
                for (IPictureDatabase* plane : {view.depth, view.digital_wet}) {
                    const double cyan = dyePixel(plane->GetPixel(v, h)).GetCyan();
                    dye += cyan, moment += cyan * v;
                }
        return std::pair{dye, moment / dye};
    };
    // The colour 0x4080C0 has much cyan and little yellow. Small amounts suffer first when cells
    // are rounded, so the share of yellow shows whether weak dye was lost.
    const auto weak_share = [&](int top) { // of the weakest dye
        double weak = 0, strong = 0;
        for (int v = top; v < 480; ++v)
            for (int h = 100; h < 380; ++h)
                for (IPictureDatabase* plane : {view.depth, view.digital_wet}) {
                    const dyePixel cell(plane->GetPixel(v, h));
                    weak += cell.GetYellow(), strong += cell.GetCyan();
                }
        return weak / strong;
    };
    // Both are measured before the water flows, since LetWaterFlow changes the layer itself.
    const double share = weak_share(150);
    const auto [dye, row] = dye_and_row();
    ASSERT_GT(dye, 0);
    // Forty turns of 10 steps, each of which loads the planes and stores them again, so losses
    // from rounding would add up.
    for (int step = 0; step < 400; step += 10)
        LetWaterFlow(10);
    EXPECT_TRUE(find_water(view, {0, 0, 480, 480}).Bounds().Null());
    EXPECT_NEAR(dye_and_row().first, dye, 40);
    EXPECT_GT(dye_and_row().second, row + 1.5);
    // Row 245 is 15 below the stroke, so only dye that has run there is counted.
    EXPECT_NEAR(weak_share(245), share, 0.1 * share); // where it runs thin
}

TEST_F(Media, FreshWashesHaveNoGapsBeforeTheyFlow) {
    host.layer.make_watercolour();
    host.paint_on(host.layer);
    brush.feature_size = 2.8f, brush.opacity = 0.17f, brush.wetness = 5, brush.min_radius_fraction = 0.35f;
    for (const float radius : {3.0f, 4.5f, 7.0f, 12.0f, 30.0f}) {
        brush.radius = radius;
        Take(DabType::WaterColorCamelHair, 0x6EA0BE);
        // The strokes lie at rows 90, 105, 130, 180 and 360, far enough from each other for their
        // radius. The rows looked at reach half the radius to each side, so the thin rim does not
        // count.
        const int middle = static_cast<int>(60 + 10 * radius), aside = static_cast<int>(radius / 2);
        Line(100, middle, 380, middle);
        double least = 1e9, most = 0;
        for (int v = middle - aside; v <= middle + aside; ++v) {
            double dye = 0;
            for (int h = 200; h < 300; ++h)
                dye += dyePixel(host.layer.view.digital_wet->GetPixel(v, h)).GetCyan();
            least = std::min(least, dye), most = std::max(most, dye);
        }
        // No water has flowed yet, so a row between two hairs would still be empty. The palest row
        // must have more than a third of the dye of the richest.
        EXPECT_GT(least, most / 3) << radius;
    }
}

TEST_F(Media, RoughWaterComesToRestAndItsDyesRunTogether) {
    host.layer.make_watercolour();
    brush.diffusion_amount = 1, brush.diffuse_accurate = true;
    const PictureView& view = host.layer.view;
    constexpr int kSide = 60;
    std::vector<uint32_t> water(kSide), dye(kSide);
    for (int y = 0; y < kSide; ++y) {
        for (int x = 0; x < kSide; ++x) {
            // Water of 8 and 12 in a chequered pattern, the roughest surface there can be. The
            // left half holds 200 of cyan, which starts at bit 20, the right half 200 of yellow in
            // the lowest bits.
            water[x] = std::bit_cast<uint32_t>((x + y) % 2 ? 8.0f : 12.0f);
            dye[x] = x < kSide / 2 ? 200u << 20 : 200;
        }
        view.wet->pb_put(100 + y, 100, kSide, water.data());
        view.digital_wet->pb_put(100 + y, 100, kSide, dye.data());
    }
    LetWaterFlow(60);
    const auto water_at = [&](int x) { return std::bit_cast<float>(view.wet->GetPixel(130, x)); };
    int yellow_on_the_left = 0;
    // Neighbours began 4 apart and must now be within 1.5. These columns belong to the half that
    // began without yellow, so what is found there has crossed the middle at column 130.
    for (int x = 120; x < 130; ++x) {
        EXPECT_NEAR(water_at(x), water_at(x + 1), 1.5f) << x;
        yellow_on_the_left += dyePixel(view.digital_wet->GetPixel(130, x)).GetYellow();
    }
    EXPECT_GT(yellow_on_the_left, 100);
}

TEST_F(Media, WashesKeepTheirDarkRimsOnlyBesideBarePaper) {
    host.layer.make_watercolour();
    const PictureView& view = host.layer.view;
    // The three values differ only in their top byte, which marks the rim; the colour below it is
    // the same and must not change.
    constexpr uint32_t kWash = 0x41C0D0E0, kRim = 0xFDC0D0E0, kWasRim = 0x45C0D0E0;
    // The first two washes touch between rows 119 and 120. Row 139 stays bare, so the rims at 138
    // and 140 still lie beside paper.
    for (const auto& [first, last] : {std::pair{100, 119}, {120, 138}, {140, 160}})
        for (int y = first; y <= last; ++y) {
            const std::vector<uint32_t> row(100, y == first || y == last ? kRim : kWash);
            view.digital_wet->pb_put(y, 100, 100, row.data());
        }
    for (int y = 170; y <= 190; ++y) // thin strokes, side by side
        view.digital_wet->pb_put(y, 100, 100, std::vector(100, kRim).data());
    std::vector<int> saved;
    // The callback is told the rectangle that the change touches: rows 119 and 120, with its
    // bottom at 121 excluded.
    const WetRows evened = even_inner_rims(view, {90, 90, 200, 210}, [&](const Rect& r) { saved = {r.top, r.bottom}; });
    EXPECT_EQ(saved, (std::vector{119, 121}));
    EXPECT_EQ(evened.Bounds().top, 119);
    for (const int y : {100, 138, 140, 160, 180})
        EXPECT_EQ(view.digital_wet->GetPixel(y, 150), kRim) << y;
    for (const int y : {119, 120})
        EXPECT_EQ(view.digital_wet->GetPixel(y, 150), kWasRim) << y;

    // Nor does a wash at their side turn thin strokes pale, one after the other.
    for (int y = 170; y <= 190; ++y)
        view.digital_wet->pb_put(y, 100, 30, std::vector(30, kWash).data());
    // A wash has just replaced the first 30 columns. One round might change only the cells next to
    // it, so ten are made before looking at the middle, where a paling that spreads would have
    // arrived.
    for (int stroke = 0; stroke < 10; ++stroke)
        even_inner_rims(view, {90, 90, 200, 210}, [](const Rect&) {});
    EXPECT_EQ(view.digital_wet->GetPixel(180, 150), kRim);
}

TEST_F(Media, DarkRimsFadeWhereTheGapBetweenTwoWashesCloses) {
    host.layer.make_watercolour();
    const PictureView& view = host.layer.view;
    // One wash with two dark rims at rows 119 and 121, and a row between them that is filled for
    // now.
    for (int y = 100; y <= 140; ++y)
        view.digital_wet->pb_put(y, 60, 140, std::vector(140, y == 119 || y == 121 ? 0xFDC0D0E0 : 0x41C0D0E0).data());
    // Opens the gap again: from column 150 on it is all bare, and between 110 and 149 only in
    // pieces, as x / 8 is odd for 110 to 111, 120 to 127 and 136 to 143.
    for (int x = 110; x < 200; ++x)
        if (const uint32_t paper = 0; x >= 150 || x / 8 % 2) view.digital_wet->pb_put(120, x, 1, &paper);
    even_inner_rims(view, {90, 50, 150, 210}, [](const Rect&) {});
    const auto edge = [&](int x) { return static_cast<int>(view.digital_wet->GetPixel(119, x) >> 24); };
    EXPECT_EQ(edge(80), 0x45);
    EXPECT_EQ(edge(180), 0xFD);
    // From 0x45 to 0xFD the rim has 184 to go. With less than 60 from one column to the next, it
    // needs at least four columns and cannot end in a hard edge.
    for (int x = 80; x < 180; ++x)
        EXPECT_LT(std::abs(edge(x) - edge(x + 1)), 60) << x;
}

TEST_F(Media, ADropInAWashSpreadsWithoutDots) {
    host.layer.make_watercolour();
    brush.diffusion_amount = 0.8f;
    const PictureView& view = host.layer.view;
    constexpr int kMiddle = 150, kReach = 40;
    const auto put = [](IPictureDatabase& plane, int x, int y, uint32_t cell) { plane.pb_put(y, x, 1, &cell); };
    for (int y = -kReach; y <= kReach; ++y)
        for (int x = -kReach; x <= kReach; ++x) {
            // A round hill over a sheet of water 5 deep. Ten cells from the middle the height is
            // 0.61, which gives about 35 of water and 364 of dye.
            const double height = std::exp(-(x * x + y * y) / 200.0);
            put(*view.wet, kMiddle + x, kMiddle + y, std::bit_cast<uint32_t>(static_cast<float>(5 + 50 * height)));
            put(*view.digital_wet, kMiddle + x, kMiddle + y, static_cast<uint32_t>(600 * height));
        }
    LetWaterFlow(10);
    // Takes settled and floating dye together, and makes it signed, as the differences below can
    // be negative.
    const auto dye = [&](int x) {
        return static_cast<int>(dyePixel(view.digital_wet->GetPixel(kMiddle, x)).GetYellow() +
                                dyePixel(view.depth->GetPixel(kMiddle, x)).GetYellow());
    };
    // Adds up the bends along a row through the middle. A smooth hill has small ones only, while a
    // dot of 10 on even ground would add 40.
    int roughness = 0;
    for (int x = kMiddle - 25; x < kMiddle + 25; ++x)
        roughness += std::abs(2 * dye(x) - dye(x - 1) - dye(x + 1));
    EXPECT_LT(roughness, 1500);
}

TEST_F(Media, BlownWaterRunsWithoutStripes) {
    host.layer.make_watercolour();
    brush.diffusion_amount = 0.8f, brush.diffuse_accurate = true;
    brush.diffuse_direction = 4.712f, brush.diffuse_direction_amount = 1;
    const PictureView& view = host.layer.view;
    const std::vector<uint32_t> water(200, std::bit_cast<uint32_t>(20.0f));
    // A band of 20 rows and 200 columns, all 20 deep, so that each unevenness across the rows
    // comes from the flow.
    for (int y = 100; y < 120; ++y)
        view.wet->pb_put(y, 100, 200, water.data());
    LetWaterFlow(40);
    // The mean depth of a row, without the outer 20 columns on each side, where water also runs
    // off sideways.
    const auto water_in = [&](int y) {
        double sum = 0;
        for (int x = 120; x < 280; ++x)
            sum += std::bit_cast<float>(view.wet->GetPixel(y, x)) / 160;
        return sum;
    };
    // Row 124 was dry at the start, so the wind has blown the water down the page. Below that,
    // rows that are deep and shallow by turns would miss the mean of their neighbours.
    EXPECT_GT(water_in(124), 1);
    for (int y = 112; y < 130; ++y)
        EXPECT_NEAR(water_in(y), (water_in(y - 1) + water_in(y + 1)) / 2, 1) << y;
}

TEST_F(Media, BlownPaintEndsSoftlyAgainstTheWind) {
    host.layer.make_watercolour();
    brush.diffusion_amount = 0.8f, brush.dry_rate = 0.006f, brush.pickup = 0.004f;
    brush.diffuse_accurate = true, brush.evaporation_threshold = 0.01f;
    brush.diffuse_direction = 4.712f, brush.diffuse_direction_amount = 0.06f;
    const PictureView& view = host.layer.view;
    const std::vector<uint32_t> water(200, std::bit_cast<uint32_t>(20.0f)), dye(200, 400);
    for (int y = 100; y < 140; ++y) {
        view.wet->pb_put(y, 100, 200, water.data());
        view.digital_wet->pb_put(y, 100, 200, dye.data());
    }
    // One sheet makes all 200 steps, long enough for the water to dry and the dye to settle in
    // part.
    LetWaterFlow(200);
    const auto dye_in = [&](int y) {
        double sum = 0;
        for (int x = 120; x < 280; ++x)
            for (IPictureDatabase* plane : {view.depth, view.digital_wet})
                sum += dyePixel(plane->GetPixel(y, x)).GetYellow() / 160.0;
        return sum;
    };
    EXPECT_GT(dye_in(120), 200);
    // These rows lie on the side the wind comes from. With less than 60 more dye from one row to
    // the next, the rise to 300 takes at least five rows.
    for (int y = 60; y < 120; ++y)
        EXPECT_LT(dye_in(y) - dye_in(y - 1), 60) << y; // of 300
}

TEST_F(Media, LargeWashesFlowWithoutSeams) {
    const PictureView& view = host.layer.view;
    std::vector<uint32_t> water(480), dye(480);
    // The left half is deep and holds the dye, the right half is shallow and holds none. The water
    // runs across column 240 and carries dye along.
    for (size_t x = 0; x < 480; ++x)
        water[x] = std::bit_cast<uint32_t>(x < 240 ? 20.0f : 2.0f), dye[x] = x < 240 ? 400 : 0;
    for (const bool accurate : {true, false}) {
        brush.diffuse_accurate = accurate, brush.diffusion_amount = 0.8f;
        host.layer.make_watercolour();
        for (int y = 0; y < 480; ++y) {
            view.wet->pb_put(y, 0, 480, water.data());
            view.digital_wet->pb_put(y, 0, 480, dye.data());
        }
        LetWaterFlow(20);
        const auto dye_on_the_right = [&](int y) {
            double sum = 0;
            for (int v = y; v < y + 8; ++v)
                for (int x = 240; x < 480; ++x)
                    sum += dyePixel(view.digital_wet->GetPixel(v, x)).GetYellow() / 8.0;
            return sum;
        };
        const double usual = dye_on_the_right(236);
        EXPECT_GT(usual, 400);
        // The rows all began alike, so each band of 8 must receive about as much dye as the one in
        // the middle. The outer 40 rows are left out.
        for (int y = 40; y < 440; y += 8)
            EXPECT_NEAR(dye_on_the_right(y), usual, 0.25 * usual) << y;
    }
}

TEST_F(Media, WashesKeepTheirDyeWhereTurnsEnd) {
    const PictureView& view = host.layer.view;
    const std::vector<uint32_t> water(200, std::bit_cast<uint32_t>(20.0f)), dye(200, 400);
    brush.diffusion_amount = 0.8f, brush.diffuse_direction = 4.712f;
    for (const bool accurate : {true, false})
        for (const float wind : {0.0f, 1.0f}) {
            brush.diffuse_accurate = accurate, brush.diffuse_direction_amount = wind;
            host.layer.make_watercolour();
            // The water reaches across row 240, where the two halves meet, but the dye lies only
            // above it, so it has to cross from one half into the other.
            for (int y = 140; y < 340; ++y) {
                view.wet->pb_put(y, 140, 200, water.data());
                if (y < 240) view.digital_wet->pb_put(y, 140, 200, dye.data());
            }
            for (int step = 0; step < 10; ++step)
                for (const int top : {0, 240}) {
                    WaterSheet sheet(view, find_water(view, {top, 0, top + 240, 480}), 1);
                    sheet.Step(std::vector{WaterSettings(brush)}, {}, true);
                    sheet.Store();
                }
            double all_dye = 0, all_water = 0;
            for (int y = 0; y < 480; ++y)
                for (int x = 0; x < 480; ++x) {
                    all_dye += dyePixel(view.digital_wet->GetPixel(y, x)).GetYellow();
                    all_water += std::bit_cast<float>(view.wet->GetPixel(y, x));
                }
            // At the start there are 100 rows of 200 cells with 400 each, 8,000,000 in all, so the
            // tolerance is very small. Both ways of reckoning, with and without wind, have to keep
            // it.
            EXPECT_NEAR(all_dye, 100 * 200 * 400, 100) << accurate << wind;
            EXPECT_NEAR(all_water, 200 * 200 * 20, 10) << accurate << wind;
        }
}

TEST_F(Media, WaterDriesOnlyInItsTurn) {
    const PictureView& view = host.layer.view;
    host.layer.make_watercolour();
    const std::vector<uint32_t> water(480, std::bit_cast<uint32_t>(20.0f));
    for (int y = 0; y < 480; ++y)
        view.wet->pb_put(y, 0, 480, water.data());
    brush.dry_rate = 0.5f, brush.diffusion_amount = 0;
    // One number for each cell of the page, by rows of 480, tells which of the settings given to
    // Step holds there.
    std::vector<uint8_t> numbers(480 * 480, 1); // but for a corner, all is the second water
    numbers[0] = 0;
    WaterSheet sheet(view, find_water(view, {0, 0, 240, 480}), 2);
    sheet.Step(std::vector(2, WaterSettings(brush)), numbers, true);
    sheet.Store();
    // Two steps at a rate of 0.5 must take away nearly half of the 20. Row 240 is the first one
    // outside the rectangle, and its bits must be untouched, though the water goes on there.
    EXPECT_LT(std::bit_cast<float>(view.wet->GetPixel(239, 300)), 11);
    EXPECT_EQ(view.wet->GetPixel(240, 300), water[0]);
}

TEST_F(Media, SeveralWatersKeepTheirDyeWhereTheyMeet) {
    const PictureView& view = host.layer.view;
    host.layer.make_watercolour();
    std::vector<uint8_t> numbers(480 * 480);
    std::vector<uint32_t> water(300), dye(300, 300);
    for (int y = 90; y < 390; ++y) {
        for (int x = 0; x < 300; ++x) {
            // Three blocks side by side, numbered 0 to 2, and one more below row 240: at x = 250
            // it is 2 above and 3 below. So each of the four waters borders on others.
            const int number = x / 100 + (y > 240 ? 1 : 0);
            numbers[static_cast<size_t>(y * 480 + x + 90)] = static_cast<uint8_t>(number);
            // The second water is 20 times as deep as the rest and presses outwards over its
            // borders.
            water[static_cast<size_t>(x)] = std::bit_cast<uint32_t>(number == 1 ? 100.0f : 5.0f);
        }
        view.wet->pb_put(y, 90, 300, water.data());
        view.digital_wet->pb_put(y, 90, 300, dye.data());
        view.depth->pb_put(y, 90, 300, dye.data());
    }
    brush.pickup = 0.05f, brush.diffusion_amount = 0.8f;
    std::vector<WaterSettings> waters(4, WaterSettings(brush));
    // Makes the waters differ in drying, in the way of reckoning and in wind, so that two
    // neighbours would not agree by themselves on what passes between them.
    waters[1].dry_rate = 0.1f, waters[2].accurate = !waters[2].accurate, waters[3].wind = 1;
    WaterSheet sheet(view, find_water(view, {0, 0, 480, 480}), 30);
    for (int step = 0; step < 30; ++step)
        sheet.Step(waters, numbers, true);
    sheet.Store();
    double all = 0;
    for (int y = 0; y < 480; ++y)
        for (IPictureDatabase* plane : {view.depth, view.digital_wet})
            for (int x = 0; x < 480; ++x)
                all += dyePixel(plane->GetPixel(y, x)).GetYellow();
    // Each of the 90,000 cells began with 300 in either plane, 54,000,000 together. An error of
    // 500 is less than one part in 100,000.
    EXPECT_NEAR(all, 300 * 300 * 600, 500);
}

TEST_F(Media, WaterOnDryPaintLeavesNoDarkOutline) {
    const PictureView& view = host.layer.view;
    host.layer.make_watercolour();
    const std::vector<uint32_t> dye(160, 300), water(40, std::bit_cast<uint32_t>(20.0f));
    // The settled dye covers 160 columns but the water only the 40 in the middle, so its edges lie
    // on paint that is dry.
    for (int y = 200; y < 240; ++y) {
        view.depth->pb_put(y, 160, 160, dye.data());
        view.wet->pb_put(y, 220, 40, water.data());
    }
    brush.evaporation_threshold = 0.01f, brush.diffusion_amount = 0.6f, brush.dry_rate = 0.012f, brush.pickup = 0.02f;
    LetWaterFlow(200);
    // Averages 20 rows of each column over both planes. The dye began at 300, so a column may gain
    // at most a fifth where the water stopped.
    for (int x = 180; x < 300; ++x) {
        double sum = 0;
        for (int y = 210; y < 230; ++y)
            for (IPictureDatabase* plane : {view.depth, view.digital_wet})
                sum += dyePixel(plane->GetPixel(y, x)).GetYellow() / 20.0;
        EXPECT_LT(sum, 360) << x;
    }
}

TEST_F(Media, DyeThatCannotFlowKeepsItsColourHoweverLongItIsWet) {
    const PictureView& view = host.layer.view;
    host.layer.make_watercolour();
    const std::vector<uint32_t> water(64, std::bit_cast<uint32_t>(20.0f));
    std::vector<uint32_t> dye(64);
    // Packs three amounts of ten bits each. The top one goes up to 6 * 170 = 1020, just below the
    // limit of 1023, the middle one counts up with x and the lowest is 300.
    for (uint32_t x = 0; x < dye.size(); ++x)
        dye[x] = x % 7 * 170 << 20 | x << 10 | 300;
    view.wet->pb_put(100, 100, 64, water.data());
    view.depth->pb_put(100, 100, 64, dye.data());
    brush.pickup = 0.1f, brush.dry_rate = 0.02f;
    for (int moment = 0; moment < 60; ++moment) {
        // A new sheet for each step, so the planes are rounded 60 times. Step gets false as its
        // last argument, and each cell has to keep its own dye.
        WaterSheet sheet(view, find_water(view, {0, 0, 480, 480}), 1);
        sheet.Step(std::vector{WaterSettings(brush)}, {}, false);
        sheet.Store();
    }
    EXPECT_NE(view.digital_wet->GetPixel(100, 110), 0U); // some still floats
    for (int x = 0; x < 64; ++x)                         // no colour carries over: none is more than full
        EXPECT_EQ(view.depth->GetPixel(100, 100 + x) + view.digital_wet->GetPixel(100, 100 + x),
                  dye[static_cast<size_t>(x)])
            << x;
}

TEST_F(Media, TheLastWaterLeavesNoLightLine) {
    const PictureView& view = host.layer.view;
    host.layer.make_watercolour();
    const std::vector<uint32_t> dye(160, 300);
    for (int y = 200; y <= 240; ++y) { // the middle dries last
        // The water is 2 deep at row 220 and falls to 0.2 at rows 200 and 240, so it dries from
        // the outside to the middle.
        const auto depth = 2 - 0.09f * static_cast<float>(std::abs(y - 220));
        view.digital_wet->pb_put(y, 160, 160, dye.data());
        view.wet->pb_put(y, 160, 160, std::vector(160, std::bit_cast<uint32_t>(depth)).data());
    }
    brush.evaporation_threshold = 0.01f, brush.diffusion_amount = 0.8f, brush.dry_rate = 0.001f, brush.pickup = 0;
    LetWaterFlow(250);
    const auto dye_in = [&](int y) {
        double sum = 0;
        for (int x = 180; x < 300; ++x)
            for (IPictureDatabase* plane : {view.depth, view.digital_wet})
                sum += dyePixel(plane->GetPixel(y, x)).GetYellow();
        return sum;
    };
    // Row 210 is dry long before the middle. Dye drawn away from the last water, or towards it,
    // would make the rows in between differ from it by more than the 2 percent allowed.
    for (int y = 212; y <= 228; ++y)
        EXPECT_NEAR(dye_in(y) / dye_in(210), 1, 0.02) << y;
}

TEST_F(Media, WaterFlowsAsFarAtOnceAsStepByStep) {
    struct Case {
        float wetness, dry_rate, diffusion, pickup, wind;
    };
    const PictureView& view = host.layer.view;
    brush.evaporation_threshold = 0.01f, brush.diffuse_direction = 4.712f;
    for (const Case& c : {Case{5, 0.02f, 0.8f, 0, 0}, {60, 0.012f, 0.6f, 0.1f, 0}, {50, 0.006f, 0.8f, 0.01f, 1}}) {
        brush.dry_rate = c.dry_rate, brush.diffusion_amount = c.diffusion, brush.pickup = c.pickup;
        brush.diffuse_direction_amount = c.wind;
        // Gives the share of all the dye that lies in each row, settled or floating: 40 rows of
        // 100 cells with 300 of magenta make 1. The magenta lies above the ten lowest bits.
        const auto dye_by_row = [&](int steps_at_once) {
            host.layer.make_watercolour();
            const std::vector<uint32_t> water(100, std::bit_cast<uint32_t>(c.wetness)), dye(100, 300 << 10);
            for (int y = 200; y < 240; ++y) {
                view.wet->pb_put(y, 200, 100, water.data());
                view.digital_wet->pb_put(y, 200, 100, dye.data());
            }
            for (int step = 0; step < 60; step += steps_at_once)
                LetWaterFlow(steps_at_once);
            std::vector<double> rows(480);
            for (int y = 0; y < 480; ++y)
                for (int x = 150; x < 350; ++x)
                    for (IPictureDatabase* plane : {view.depth, view.digital_wet})
                        rows[y] += dyePixel(plane->GetPixel(y, x)).GetMagenta() / (40 * 100 * 300.0);
            return rows;
        };
        // The same 60 steps, once with the planes stored after each of them and once after 30.
        const std::vector<double> one_by_one = dye_by_row(1), at_once = dye_by_row(30);
        double difference = 0;
        for (int y = 0; y < 480; ++y)
            difference += std::abs(one_by_one[y] - at_once[y]);
        // Dye that lies in another row counts twice, once where it is missing and once where it is
        // too much, so less than 2 percent of it may have moved.
        EXPECT_LT(difference, 0.04) << c.wetness;
    }
}

TEST_F(Media, OneLargeStepDriesAsMuchAsManySmallOnes) {
    host.layer.make_watercolour();
    brush.dry_rate = 0.04f, brush.evaporation_threshold = 0.01f, brush.pickup = 0, brush.grain_soak_in = 0;
    const PictureView& view = host.layer.view;
    // Works on a single cell, written anew in each call, and gives its water and its floating dye
    // afterwards. Nothing flows, so only drying is compared.
    const auto after = [&](int steps, const WaterSettings& settings) {
        const uint32_t water = std::bit_cast<uint32_t>(4.0f), dye = 1000;
        view.wet->pb_put(100, 100, 1, &water);
        view.digital_wet->pb_put(100, 100, 1, &dye);
        WaterSheet sheet(view, find_water(view, {100, 100, 101, 101}), 0);
        for (int step = 0; step < steps; ++step)
            sheet.Step(std::vector{settings}, {}, false);
        sheet.Store();
        return std::pair{std::bit_cast<float>(view.wet->GetPixel(100, 100)), view.digital_wet->GetPixel(100, 100)};
    };
    const WaterSettings small(brush);
    const auto [water, dye] = after(10, small);
    // One step of tenfold length has to come within 0.01 of the water and 1 percent of the dye
    // that ten small ones leave.
    const auto [water_at_once, dye_at_once] = after(1, small.InOneStep(10));
    EXPECT_NEAR(water_at_once, water, 0.01);
    EXPECT_NEAR(dye_at_once, dye, 10);
    // StepsToDry must not promise too much: five steps before its end, less than 0.2 of the 4 may
    // be left.
    EXPECT_NEAR(after(static_cast<int>(small.StepsToDry(4)) - 5, small).first, 0, 0.2);
}

TEST_F(Media, WatercolourIsNoDarkerWithALargerBrush) {
    host.layer.make_watercolour();
    host.paint_on(host.layer);
    brush.opacity = 0.1f, brush.wetness = 1;
    // Adds the dye in the 7 middle rows only, which both brushes cover. The broad stroke covers
    // rows 170 to 330, so it does not touch the thin one at row 60.
    const auto dye_of = [&](float radius, int row) {
        brush.radius = radius;
        Take(DabType::WaterColorCamelHair, 0x4080C0);
        Line(100, row, 380, row);
        double dye = 0;
        for (int v = row - 3; v <= row + 3; ++v)
            for (int h = 200; h < 280; ++h)
                dye += dyePixel(host.layer.view.digital_wet->GetPixel(v, h)).GetCyan();
        return dye;
    };
    const double small = dye_of(10, 60);
    EXPECT_GT(small, 0);
    EXPECT_NEAR(dye_of(80, 250) / small, 1, 0.35);
}

TEST_F(Media, WetPaintGetsNoDarkerThanItsColour) {
    host.layer.make_watercolour();
    host.paint_on(host.layer);
    brush.opacity = 1, brush.wetness = 1;
    Take(DabType::WaterColorCamelHair, 0x4080C0);
    // Twenty full strokes in the same place would overfill the cell if each one simply added its
    // dye.
    for (int i = 0; i < 20; ++i)
        Line(100, 100, 380, 100);
    const dyePixel full(host.layer.view.digital_wet->GetPixel(100, 240));
    const auto dye = ColorConverter::GetRGB2CMYTable();
    // The table gives the dye for a byte of colour: cyan comes from the red byte 0x40 and yellow
    // from the blue byte 0xC0. The cell must hold just that much.
    EXPECT_EQ(full.GetCyan(), dye[0x40]);
    EXPECT_EQ(full.GetYellow(), dye[0xC0]);
}

TEST(Soften, SpreadsAPointByDoublingTaps) {
    // An amount of 1.9 leaves the point as it was. At 2 a quarter of its 256 stays in the middle,
    // and at 4 a quarter of that quarter, 16.
    for (const auto& [amount, middle] : {std::pair{1.9f, 256.f}, {2, 64}, {4, 16}}) {
        // The point sits in the centre, with 16 cells on each side to spread into, so the border
        // does not send anything back.
        CFloatLayer layer(33, 33);
        layer.RowPointer(16)[16] = 256;
        layer.Soften(amount);
        EXPECT_FLOAT_EQ(layer.RowPointer(16)[16], middle) << amount;
    }
}

// Looks for the point nearest to the origin with x[0] + x[1] of at least 1, which is (0.5, 0.5).
// The constraint is met when its value is not above 0; at the start it is 1 + 1 - 0.3 = 1.7.
TEST(Minimiser, FindsTheNearestAllowedPointAndEndsOnNonsense) {
    struct Problem : CSqp {
        double scale = 1;
        double ObjectiveFunction(std::span<double> constraints, std::span<const double> x) override {
            constraints[0] = 1 - x[0] - x[1];
            return scale * (x[0] * x[0] + x[1] * x[1]);
        }
    } problem;
    problem.Initialize(0, 1, 50, 1e-5);
    std::vector<double> x{-1, 0.3};
    EXPECT_TRUE(problem.Sqp(x));
    EXPECT_NEAR(x[0], 0.5, 1e-3);
    EXPECT_NEAR(x[1], 0.5, 1e-3);
    // Makes each value of the objective NaN, for which comparisons are false. The search has to
    // end and report failure instead of going on for ever.
    problem.scale = NAN;
    EXPECT_FALSE(problem.Sqp(x));
}

TEST_F(Media, HairsSpreadWhenTheHeadIsPressedDown) {
    const HeadSettings settings{.kind = DabType::CamelHair,
                                .profile_type = DabProfile::Flat,
                                .size = 20,
                                .fanness = 0.1,
                                .roundness = 1,
                                .profile = 1,
                                .length = 1.5,
                                .rigidity = 0.6,
                                .friction = 0.5};
    const CVector2D bristle{0, 0};
    CDeformableMedia head(settings, {&bristle, 1});
    double largest_jump = 0;
    // Drags the head 2 pixels a step for 300 steps at a fixed height and gives the distance
    // between the tips of two spines at the end. The last argument of Update is true in the first
    // step only, so each height begins a new stroke.
    const auto spread = [&](double height) {
        double last = 0;
        for (int step = 0; step < 300; ++step) {
            head.Update({step * 2.0, 0, height * head.Height()}, {}, 1, false, step == 0);
            const double now = (head.GetSpineTipPos(0) - head.GetSpineTipPos(2)).Norm();
            // The first two steps are left out: last is still 0 in the first, and in the second
            // the head only begins to move. The largest jump is kept over both heights.
            if (step > 1) largest_jump = std::max(largest_jump, std::abs(now - last));
            last = now;
        }
        return last;
    };
    // At 1.1 times its height the head hangs above the page, at 0.5 it is pressed down to half.
    // The spread has to differ by more than 2 between them.
    const double hanging = spread(1.1);
    EXPECT_GT(std::abs(spread(0.5) - hanging), 2);
    EXPECT_LT(largest_jump, 1); // or the stroke would get a step
}

TEST(BrushHead, BristlesFollowTheNearestSpines) {
    // The five expected weights add up to 1.001, which is 1 but for the rounding to three places.
    // The tolerance of 0.001 allows for the same rounding.
    const SpineWeights weights = GetWeights(-0.5, -0.5), expected{0.517, 0.067, 0.017, 0.067, 0.333};
    for (size_t k = 0; k < weights.size(); ++k)
        EXPECT_NEAR(weights[k], expected[k], 0.001);
}
