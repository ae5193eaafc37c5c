/*
 * Strokes are painted on a small white document, and the low byte of single pixels is read back:
 * 255 is bare paper, 127 half covered, 0 full black. Draw feeds places straight to a
 * CMappedStroke, while the pattern test goes through the host's own build and stroke. Paint stays
 * on the document throughout a test, so later strokes are laid clear of earlier ones.
 */
#include "RIPLib/Source/BrushEngine/EngineHost.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "RIPLib/Source/StrokeBrushes/MappedStroke.h"

namespace {

class Ribbon : public testing::Test {
protected:
    Ribbon() {
        host.brush.profile = DabProfile::Trapezoid;
        changed.Nullify();
    }
    void Draw(std::initializer_list<CPoint2D> places, float opacity) {
        std::optional<CMappedStroke> stroke;
        for (const CPoint2D& place : places) {
            const RibbonPoint point{place, 12, opacity, 0};
            // The first place begins the stroke and the others extend it. At least one is needed,
            // since the end is rendered through the optional.
            stroke ? stroke->RenderLine(point, changed) : void(stroke.emplace(host.document, host.document, point));
        }
        stroke->RenderLineEnd(changed);
    }
    int Grey(int h, int v) { return static_cast<int>(host.document.pixel(h, v) & 255); }

    EngineHost host{480, 240};
    CRect changed;
};

} // namespace

// A wide turn over a tile's edge: no place inside is left out or painted twice.
TEST_F(Ribbon, IsEvenAllAlong) {
    Draw({{100, 60}, {180, 60}, {240, 90}, {270, 150}, {270, 210}}, 0.5f);
    int inside = 0;
    for (int v = 0; v < 240; ++v)
        for (int h = 0; h < 480; ++h) {
            // A place painted twice at half opacity would be near 64: not counted here, and failed
            // by the next check.
            if (Grey(h, v) > 120 && Grey(h, v) < 135) ++inside;
            EXPECT_GT(Grey(h, v), 120) << h << ' ' << v;
        }
    for (const auto& [h, v] : {std::pair{101, 60}, {180, 50}, {180, 70}, {240, 90}, {270, 150}, {262, 205}})
        EXPECT_NEAR(Grey(h, v), 127, 2) << h << ' ' << v;
    // The path is 80 + 67 + 67 + 60 = 274 long, and the ribbon reaches 12 to either side of it.
    EXPECT_NEAR(inside, 274 * 24, 274 * 24 * 0.06);
}

TEST_F(Ribbon, IsNoDarkerWhereItOverlaps) {
    // The way out covers 48 to 72 and the way back 60 to 84, so 66 lies under both. `running`
    // isn't the fixture's, so it is put back by hand.
    running.cover = StrokeCover(0.5f, StrokeCover::Edge::FillsUp);
    Draw({{100, 60}, {140, 60}, {146, 66}, {140, 72}, {100, 72}}, 0.5f);
    running.cover = {};
    EXPECT_NEAR(Grey(120, 66), 127, 2);
}

TEST_F(Ribbon, ThinnedByAPatternIsNoDarkerWhereItLiesOnItself) {
    host.brush.dab_type = DabType::Rendered;
    host.brush.brush_source = BrushSource::PatternOpacity;
    host.brush.profile = DabProfile::Linear;
    host.brush.radius = 20;
    host.set_color(0);
    host.build();
    CBrushInit();
    (*glbUmbrane.fBrushGlobals)->current = (*glbUmbrane.fBrushes)[EngineOfDabType(DabType::Rendered)];
    host.stroke({host.point(100, 60), host.point(200, 60)});
    host.stroke({host.point(100, 160), host.point(240, 160), host.point(240, 170), host.point(100, 170)});
    // Both places are 5 from the middle of a pass, the second from two passes at once. A linear
    // fall over the radius of 20 leaves 255 * 5 / 20 = 64 there; two layers of paint would leave
    // about 16.
    EXPECT_NEAR(Grey(150, 65), 64, 8);
    EXPECT_NEAR(Grey(150, 165), 64, 8);
}

TEST_F(Ribbon, EndsSquareAndNeedsTwoPlaces) {
    Draw({{100, 60}, {100, 60}}, 1);
    // This must be asked before the next Draw, which gets the same rectangle.
    EXPECT_TRUE(changed.Null());
    Draw({{100, 60}, {160, 60}}, 1);
    EXPECT_EQ(Grey(130, 60), 0);
    EXPECT_EQ(Grey(101, 52), 0);
    EXPECT_EQ(Grey(98, 60), 255);
    EXPECT_EQ(Grey(161, 60), 255);

    Draw({{100, 120}, {160, 150}}, 1);
    int between = 0; // along both ends, which are 24 long
    // The sum is 75 at either end of the slanted line, so above 70 lie the ends and what is beyond
    // them. Greys there show that the ends are smoothed.
    for (int v = 100; v < 170; ++v)
        for (int h = 80; h < 180; ++h)
            between += std::abs(2 * (h - 130) + v - 135) > 70 && Grey(h, v) > 20 && Grey(h, v) < 235;
    EXPECT_GT(between, 24);
}

TEST_F(Ribbon, RunsThroughItsColours) {
    host.brush.brush_source = BrushSource::Gradient;
    host.set_color(0);
    Draw({{100, 60}, {200, 60}}, 1);
    // The colours run across the ribbon, here from light at its upper edge to dark at its lower
    // one.
    EXPECT_GT(Grey(150, 50), Grey(150, 60) + 60);
    EXPECT_GT(Grey(150, 60), Grey(150, 70) + 60);
}
