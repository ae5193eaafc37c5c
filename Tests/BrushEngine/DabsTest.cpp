/*
 * Builds brush dabs with a given radius, profile and kind, and checks their coverage bytes, the
 * plan of sizes and angles behind them, and the pixels they leave on a document or layer. A test
 * sets the fields of host.brush, calls build, and then reads the result from the global
 * glbUmbrane.pen_vector or paints with host.stroke. Each pen there holds one dab per sub-pixel
 * shift. Changed brush fields reach the dabs only through another build, while plan_dabs can be
 * asked directly. The last tests look at the global procedure pointers, which keep their value
 * from one choice to the next.
 */
#include "RIPLib/Source/BrushEngine/EngineHost.h"
#include "RIPLib/Source/BrushEngine/PluginBrush.h"
#include "RIPLib/Source/BrushEngine/SpanProcedures.h"

#include <limits>
#include <numbers>
#include <numeric>

namespace {
// The sum starts from an int 0, so the coverage bytes are added up as ints and do not wrap at 255.
int total(const pen_header& dab) { return std::accumulate(dab.coverage(), dab.coverage() + dab.nrows * dab.ncols, 0); }
} // namespace

// An n of 4 means 4 by 4 shifts of a quarter pixel, 16 dabs. All have the same box and nearly the
// same total, or a line would pulse as it passes from shift to shift.
TEST(Dabs, SmallOnesAreBuiltBetweenThePixels) {
    EngineHost host(240, 240);
    host.brush.radius = 4;
    ASSERT_EQ(host.build(), BuildResult::Built);
    const aa_pen& pen = glbUmbrane.pen_vector->front();
    ASSERT_EQ(pen.n, 4);
    for (int i = 0; i < 16; ++i) {
        EXPECT_EQ(pen.dab(i).nrows, 12);
        EXPECT_EQ(pen.dab(i).ncols, 12);
        EXPECT_NEAR(total(pen.dab(i)), total(pen.dab(0)), 0.02 * total(pen.dab(0)));
    }
    // Shifted by half a pixel, the dab is even around there.
    const pen_header& half = pen.dab(2);
    // Dab 2 is shifted by two quarters, which puts its middle between columns 6 and 7: 6 is
    // compared with 7, 5 with 8 and so on outwards.
    for (int i = 0; i < 6; ++i)
        EXPECT_NEAR(half.coverage()[6 * 12 + 6 - i], half.coverage()[6 * 12 + 7 + i], 2);
}

// Else a slanting line of watercolour has dots for a rim.
TEST(Dabs, TheWateryRimOfNarrowOnesPassesSmoothlyFromPixelToPixel) {
    EngineHost host(240, 240);
    host.brush.profile = DabProfile::WaterColor;
    for (const float radius : {2.0f, 2.7f, 4.0f}) {
        host.brush.radius = radius;
        ASSERT_EQ(host.build(), BuildResult::Built);
        const aa_pen& pen = glbUmbrane.pen_vector->front();
        ASSERT_EQ(pen.n, 4);
        // Dabs 0 to 3 move sideways by a quarter pixel each. Dab 4 would begin again at the left,
        // so the pairs end at 2 and 3.
        for (int i = 0; i < 3; ++i) {
            const pen_header &here = pen.dab(i), &next = pen.dab(i + 1);
            for (int k = 0; k < here.nrows * here.ncols; ++k)
                EXPECT_NEAR(here.coverage()[k], next.coverage()[k], 90) << radius;
        }
    }
}

// Two dark rims would make a tube of a mast.
TEST(Dabs, FineOnesLayAnEvenLineOfWatercolour) {
    EngineHost host(240, 240);
    host.brush.profile = DabProfile::WaterColor;
    host.brush.radius = 4.5f;
    ASSERT_EQ(host.build(), BuildResult::Built);
    const pen_header& dab = glbUmbrane.pen_vector->front().dab(0);
    const uint8_t* middle = dab.coverage() + dab.nrows / 2 * dab.ncols;
    // The strongest pixel of the middle row, rim included, may be at most 39 levels above the
    // centre.
    EXPECT_LT(*std::max_element(middle, middle + dab.ncols), middle[dab.ncols / 2] + 40);
}

TEST(Dabs, LargeOnesReachTheirRimAllRound) {
    EngineHost host(240, 240);
    host.brush.radius = 700;
    host.brush.profile = DabProfile::Trapezoid;
    ASSERT_EQ(host.build(), BuildResult::Built);
    const pen_header& dab = glbUmbrane.pen_vector->front().dab(0);
    const uint8_t* middle = dab.coverage() + dab.center_v * dab.ncols;
    // With a radius of 700, 698 to either side is still full and 701 is bare, so the edge falls
    // within three pixels.
    for (int side : {-1, 1}) {
        EXPECT_EQ(middle[dab.center_h + side * 698], 255);
        EXPECT_EQ(middle[dab.center_h + side * 701], 0);
    }
}

TEST(Dabs, HaveASizeWhateverScriptsAskFor) {
    EngineHost host(240, 240);
    // NaN needs its own case: every ordered comparison with it is false, so a plain test for too
    // small a radius lets it through.
    for (const float radius : {0.0f, -5.0f, std::numeric_limits<float>::quiet_NaN()})
        for (const int32_t kind : {DabType::Circular, DabType::StaticBristle}) {
            host.brush.radius = radius;
            host.brush.dab_type = kind;
            ASSERT_EQ(host.build(), BuildResult::Built) << radius;
            EXPECT_GT(total(glbUmbrane.pen_vector->front().dab(0)), 0);
        }
}

// Whatever a brush file says, there is at least one size and one angle, and an end to both.
TEST(Dabs, StepsAreBounded) {
    // From half the radius to all of it, a ratio of 2 takes one step and gives two sizes. A ratio
    // of 1 would never get from 5 to 10, yet the plan ends after 71; a negative angle step leaves
    // one angle, and one of 900 gives 360.
    EngineHost host(240, 240);
    struct Case {
        float radius, least, ratio, delta_angle, min_angle;
        size_t sizes, angles;
    } const cases[] = {
        {10, 1, 1.05f, 0, 0, 1, 1},     {10, 0.5f, 2, 0.1f, 0, 2, 4},  {10, 0.5f, 1, 0, 0, 71, 1},
        {0.9f, 0.5f, 1.1f, 0, 0, 1, 1}, {10, 0.9f, 5, 0.01f, 0, 1, 1}, {10, 0, 1.00001f, 900, 0, 91, 360},
        {10, 0.5f, 1.1f, -3, 0, 8, 1},
    };
    for (const Case& c : cases) {
        host.brush.radius = c.radius;
        host.brush.min_radius_fraction = c.least;
        host.brush.radius_log = c.ratio;
        host.brush.delta_angle = c.delta_angle;
        host.brush.min_angle = c.min_angle;
        const DabPlan steps = plan_dabs(host.brush, nullptr);
        EXPECT_EQ(steps.radii.size(), c.sizes) << (&c - cases);
        EXPECT_EQ(steps.angles.size(), c.angles) << (&c - cases);
        // However the steps are cut, the last size is the full radius, so that full pressure gives
        // the brush's own width.
        EXPECT_NEAR(steps.radii.back(), to_fixed(c.radius), 2);
    }
}

// Sizes that grow by a ratio leave a pen thin up to a nearly full pressure, and each peak a knob.
TEST(Dabs, OfPensGrowEvenlyWithThePressure) {
    EngineHost host(240, 240);
    host.brush.profile = DabProfile::Trapezoid;
    host.brush.behavior_flags = BehaviorFlag::FullEdge;
    host.brush.radius = 40;
    host.brush.min_radius_fraction = 0.05f;
    const std::vector<Fixed> radii = plan_dabs(host.brush, nullptr).radii;
    EXPECT_NEAR(radii.front(), to_fixed(2.5), 2);
    EXPECT_NEAR(radii[radii.size() / 2], to_fixed(21.5), to_fixed(0.5));
    EXPECT_NEAR(radii.back(), to_fixed(40.5), 2);
    // The edges of the broadest, too, show no steps.
    host.brush.radius = 300;
    EXPECT_GT(plan_dabs(host.brush, nullptr).radii.size(), 140u);
}

// The first build succeeds on purpose, so that there is an earlier brush which the stroke could
// wrongly go on using.
TEST(Dabs, OfABrushTooLargeForTheMemoryLeaveNone) {
    EngineHost host(240, 240);
    ASSERT_EQ(host.build(), BuildResult::Built);
    RIP_instance()->SetPhysicalMemoryUsage(0);
    host.brush.radius = 1000;
    EXPECT_EQ(host.build(), BuildResult::OutOfMemory);
    // The allowance is raised again before the stroke, so a lack of memory cannot be what keeps it
    // from painting. The instance is shared, and later builds need it too.
    RIP_instance()->SetPhysicalMemoryUsage(75);
    host.stroke({EngineHost::point(100, 100), EngineHost::point(150, 100)}); // not with the brush before
    EXPECT_TRUE(host.updates.empty());
    EXPECT_TRUE(glbUmbrane.dab_plan->radii.empty());
}

TEST(Dabs, BristlesMoveWithTheDab) {
    EngineHost host(240, 240);
    speckles = {.points = {{0.5, 0.5}}, .avgmindist = 0.2, .s_scale = 10};
    host.brush.dab_type = DabType::StaticBristle;
    ASSERT_EQ(host.build(), BuildResult::Built);
    // The middle of all coverage lies a quarter of a pixel further in each dab than in the one before.
    double last = 0;
    for (int i = 0; i < 4; ++i) {
        const pen_header& dab = glbUmbrane.pen_vector->front().dab(i);
        double sum = 0;
        for (int v = 0; v < dab.nrows; ++v)
            for (int h = 0; h < dab.ncols; ++h)
                sum += dab.coverage()[v * dab.ncols + h] * (h - dab.center_h);
        const double middle = sum / total(dab);
        // The first dab has none before it, so last is set to make its own check pass; the real
        // comparisons begin with the second.
        if (i == 0) last = middle - 0.25;
        EXPECT_NEAR(middle - last, 0.25, 0.06);
        last = middle;
    }
}

// The only bristle sits near a corner of its pattern and the brush is barely three pixels wide,
// yet each of the 16 shifts must catch some of it.
TEST(Dabs, BristlesPaintHoweverSmallTheyAre) {
    EngineHost host(240, 240);
    speckles = {.points = {{0.1, 0.1}}, .avgmindist = 0.2, .s_scale = 10};
    host.brush.dab_type = DabType::StaticBristle;
    host.brush.radius = 1.5;
    ASSERT_EQ(host.build(), BuildResult::Built);
    for (int i = 0; i < 16; ++i)
        EXPECT_GT(total(glbUmbrane.pen_vector->front().dab(i)), 0) << i;
}

// Or the lines of a small dry brush are but dots on the paper's grain.
TEST(Dabs, FineBristlesDoNotFadeBetweenThePixels) {
    EngineHost host(240, 240);
    speckles = {.points = {{0.5, 0.5}}, .avgmindist = 0.1, .s_scale = 10};
    host.brush.dab_type = DabType::StaticBristle;
    host.brush.radius = 5;
    host.brush.speckle_scale = 1;
    ASSERT_EQ(host.build(), BuildResult::Built);
    // Here the peak counts and not the total: a bristle spread thinly over several pixels would
    // keep its sum but fall below the paper's grain.
    for (int i = 0; i < 16; ++i) {
        const pen_header& dab = glbUmbrane.pen_vector->front().dab(i);
        EXPECT_GT(*std::max_element(dab.coverage(), dab.coverage() + dab.nrows * dab.ncols), 128);
    }
}

// Or a slanting line of a fine pencil has gaps.
TEST(Dabs, FineOnesPaintBetweenTwoPixelsToo) {
    // A dab one pixel wide can slip between the places where coverage is measured and come out
    // empty, so 64 shifts are tried here, not 16.
    EngineHost host(240, 240);
    host.brush.radius = 0.5;
    for (const int32_t profile : {DabProfile::Trapezoid, DabProfile::Cubic}) {
        host.brush.profile = profile;
        ASSERT_EQ(host.build(), BuildResult::Built);
        for (int i = 0; i < 64; ++i)
            EXPECT_GT(total(glbUmbrane.pen_vector->front().dab(i)), 0) << profile;
    }
    // Nor does a blade leave stripes.
    host.brush.radius = 12;
    host.brush.thinness = 0.01f;
    ASSERT_EQ(host.build(), BuildResult::Built);
    // The total must exceed 1275, the worth of five full pixels, at each shift tried, although the
    // blade is far thinner than a pixel.
    for (int i = 0; i < 4; ++i)
        EXPECT_GT(total(glbUmbrane.pen_vector->front().dab(i)), 5 * 255) << i;
}

TEST(Dabs, CapturedOnesTurn) {
    EngineHost host(240, 240);
    host.brush.dab_type = DabType::Captured;
    // The angles begin at 0 and go on by a quarter turn, so pen 0 is the picture as it was
    // captured and pen 1 the turned one.
    host.brush.delta_angle = host.brush.min_angle = std::numbers::pi_v<float> / 2;
    constexpr uint8_t paint_at_left[] = {255, 0};
    *glbUmbrane.penpic_nrows = 1;
    *glbUmbrane.penpic_ncols = 2;
    ASSERT_EQ(host.build(paint_at_left), BuildResult::Built);
    for (const int turned : {0, 1}) {
        const pen_header& dab = (*glbUmbrane.pen_vector)[turned].dab(0);
        double h = 0, v = 0;
        for (int row = 0; row < dab.nrows; ++row)
            for (int column = 0; column < dab.ncols; ++column) {
                // Weighting each pixel's distance by its share of the coverage gives the paint's
                // middle. Upright it lies off to one side, turned it lies above or below; abs
                // leaves open which way the turn goes.
                const double share = double(dab.coverage()[row * dab.ncols + column]) / total(dab);
                h += share * (column - dab.center_h), v += share * (row - dab.center_v);
            }
        EXPECT_GT(std::abs(turned ? v : h), 3);
        EXPECT_LT(std::abs(turned ? h : v), 1);
    }
}

TEST(Dabs, CrossTilesSeamlesslyAndCanBeUndone) {
    const auto painted = [](int h, int v, HostPicture& target, EngineHost& host) {
        host.brush.radius = 40;
        host.brush.pen_type = PenMethod::GrainOpacity;
        host.paint_on(target);
        host.set_color(0x00336699);
        host.build();
        host.stroke({EngineHost::point(h, v)});
        std::vector<uint32_t> block;
        for (int y = v - 44; y < v + 44; ++y)
            for (int x = h - 44; x < h + 44; ++x)
                block.push_back(target.pixel(x, y));
        return block;
    };
    EngineHost host;
    for (HostPicture* target : {&host.document, &host.layer}) {
        // The first dab lies inside one tile, the second on the corner where four meet. Both
        // blocks reach 44 around the middle, past the radius of 40, so the rims are compared as
        // well.
        const std::vector<uint32_t> whole = painted(120, 120, *target, host), split = painted(480, 240, *target, host);
        EXPECT_EQ(whole, split);
        // Corner and middle must differ, or two blocks without any paint would pass as equal.
        EXPECT_NE(whole.front(), whole[44 * 88 + 44]);
        // The copy still holds the white from before the stroke; the top byte is masked out of the
        // comparison. The tile asked for next is row 1, column 2 of four columns, the one that
        // begins at this pixel.
        EXPECT_EQ(target->copies[kColorPlane]->GetPixel(240, 480) | 0xFF000000, 0xFFFFFFFFu);
        EXPECT_TRUE(target->copies[kColorPlane]->GetTileControl(4 + 2)->IsUndone());
    }
}

// A dab over four tiles is what plain arithmetic makes of one array.
TEST(Dabs, MixAsTheirWeightsSay) {
    EngineHost host;
    host.brush.pen_type = PenMethod::GrainOpacity;
    host.brush.opacity = 0.6f;
    host.build();
    host.set_color(0x00336699);
    host.stroke({EngineHost::point(240, 240)});
    const pen_header& dab = glbUmbrane.pen_vector->front().dab(0);
    for (int v = 0; v < dab.nrows; ++v)
        for (int h = 0; h < dab.ncols; ++h) {
            // Where coverage is full the share is 0.6, and red, 0x33 or 51, becomes 255 + 0.6 *
            // (51 - 255) = 132.6. One level is left for rounding.
            const double share = dab.coverage()[v * dab.ncols + h] / 255.0 * 0.6;
            const uint32_t pixel = host.document.pixel(240 + h - dab.center_h, 240 + v - dab.center_v);
            for (int shift : {16, 8, 0})
                ASSERT_NEAR(pixel >> shift & 255, 255 + share * (int(0x336699 >> shift & 255) - 255), 1)
                    << h << ' ' << v;
        }
}

TEST(Dabs, MethodsChooseTheirProcedures) {
    EngineHost host(240, 240);
    // set_pen_type leaves its choice in the global vectorproc, which is read straight afterwards.
    const auto chosen = [&](int16_t method, HostPicture& target) {
        host.brush.pen_type = method;
        host.paint_on(target);
        set_pen_type();
        return vectorproc;
    };
    EXPECT_EQ(chosen(PenMethod::Opacity, host.document), pen_opacity);
    EXPECT_EQ(chosen(PenMethod::Eraser, host.document), pen_eraser);
    const VectorProc layer_eraser = chosen(PenMethod::Eraser, host.layer);
    EXPECT_NE(layer_eraser, pen_eraser);
    host.preserve_transparency = true;
    EXPECT_EQ(chosen(PenMethod::Eraser, host.layer), pen_eraser);
    // For a plug-in method set_pen_type leaves vectorproc alone, so this sees the eraser chosen in
    // the line before; the order of the two matters.
    EXPECT_EQ(chosen(PenMethod::FirstPlugin, host.layer), pen_eraser); // plug-ins bring their own
    host.brush.dab_type = DabType::Eraser;
    // The kind of dab outweighs the method: Opacity would otherwise give pen_opacity.
    EXPECT_EQ(chosen(PenMethod::Opacity, host.document), vector_nop);
}

TEST(BrushEngine, DoesNotStartWithoutItsSpeckles) {
    EngineHost host(240, 240);
    EXPECT_FALSE(BrushEngine_brush_init(*RIP_instance()));
    // The start that failed has left the brush's radius at its usual 10.
    EXPECT_EQ(host.brush.radius, 10);
}

TEST(PluginBrush, InstallsItsProceduresAndReadsTheBrush) {
    EngineHost host(240, 240);
    host.build();
    EXPECT_EQ(set_vector_proc(nullptr, kVectorProcAlone), kBadParameter);
    EXPECT_EQ(set_vector_proc(vector_nop, static_cast<BrushOtherProcTypes>(9)), kBadParameter);
    // Both refusals must leave the procedure that build chose in place.
    EXPECT_EQ(vectorproc, pen_opacity);
    EXPECT_EQ(set_vector_proc(vector_nop, kPenGrainProcs), 0);
    EXPECT_EQ(vectorproc, vector_nop);
    EXPECT_EQ(tileproc, grain_tile);

    host.brush.resat = 0;
    host.brush.bleed = 1;
    BrushParams params;
    zelkGetBrushParams(&params);
    // The well is the reverse of resat, so 0 becomes the full 16-bit 0xFFFF, while a bleed of 1
    // reaches it directly.
    EXPECT_EQ(params.well, 0xFFFF);
    EXPECT_EQ(params.bleed, 0xFFFF);
}
