/*
 * Paints whole strokes through an EngineHost and reads back the pixels they leave. A test fills in
 * host.brush, builds it, sets a colour and hands over pen points; the engine spaces dabs along
 * them and paints into the document, a layer or a channel. The animator tests at the end directly
 * call the functions that turn pen, way and chance into size or colour, and there shared state
 * such as seed carries over from call to call. The host takes the column first, the picture
 * databases the row.
 */
#include "RIPLib/Source/BrushEngine/Animators.h"
#include "RIPLib/Source/BrushEngine/EngineHost.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"

namespace {
using Host = EngineHost;

std::vector<int> painted_columns(const HostPicture& target, int row) {
    std::vector<int> painted;
    for (int h = 0; h < target.view.width; ++h)
        if ((target.pixel(h, row) & 0xFFFFFF) == 0) painted.push_back(h);
    return painted;
}

// With a smooth edge.
void take_pen(EngineHost& host, float radius) {
    host.brush.radius = radius;
    host.brush.min_radius_fraction = 1;
    host.brush.profile = DabProfile::Trapezoid;
    host.brush.behavior_flags = BehaviorFlag::FullEdge;
    host.brush.advance = 0.08f;
    host.build();
    host.set_color(0);
}

// Flat, and turned by the stroke's direction.
void take_directed_dab(EngineHost& host, float radius, float advance) {
    host.brush.radius = radius;
    host.brush.advance = advance;
    host.brush.delta_angle = 6.28f;
    host.brush.thinness = 0.2f;
    host.brush.angle_animator = Animator::Angle;
    host.build();
    host.set_color(0);
}
} // namespace

TEST(Strokes, DabsLieEvenlyAcrossInputPoints) {
    EngineHost host;
    host.brush.dab_type = DabType::SinglePixel;
    host.brush.advance = 0.5f;
    host.build();
    host.set_color(0);
    // The points are 3, 28 and 69 pixels apart and the dabs 5, so the way left over has to be
    // carried along: the first step is too short for a dab, the next one falls 2 pixels into the
    // second step, and after the dab at 130 one pixel is carried into the third.
    host.stroke({Host::point(100, 50), Host::point(103, 50), Host::point(131, 50), Host::point(200, 50)});
    std::vector<int> expected;
    for (int h = 100; h <= 200; h += 5)
        expected.push_back(h);
    EXPECT_EQ(painted_columns(host.document, 50), expected);
    EXPECT_EQ(host.strokes_begun, 1);
}

// A short step after a long one is slower, but no standstill, which would leave a blot.
TEST(Strokes, SpeedStaysBetweenThatOfItsSteps) {
    EngineHost host(240, 240);
    host.brush.radius_animator = Animator::Velocity;
    host.brush.min_radius_fraction = host.brush.min_advance = 0.1f;
    host.brush.advance = 0.05f;
    host.build();
    host.set_color(0);
    // Steps of 60, 10 and 10 pixels. Slow means broad here: at column 90 the line must reach 6
    // pixels up, but nowhere 9.
    host.stroke({Host::point(20, 50), Host::point(80, 50), Host::point(90, 50), Host::point(100, 50)});
    const uint32_t paper = host.document.pixel(200, 200);
    EXPECT_NE(host.document.pixel(90, 44), paper);
    for (int h = 0; h < 120; ++h)
        EXPECT_EQ(host.document.pixel(h, 41), paper) << h;
}

// A slanting line is as dark in every column as it is thick: no steps at its edges, no dents, no gaps in its middle.
// However many dabs lie on a place, it is no darker than its opacity.
TEST(Strokes, LinesWithASmoothEdgeAreEven) {
    constexpr std::pair<float, float> kPens[] = {{1.0f, 1.0f},  {2.0f, 1.0f},   {4.0f, 1.0f}, {10.0f, 1.0f},
                                                 {35.0f, 1.0f}, {100.0f, 1.0f}, {4.0f, 0.4f}, {35.0f, 0.4f}};
    for (const auto& [radius, opacity] : kPens) {
        EngineHost host(640, 300);
        take_pen(host, radius);
        host.brush.opacity = opacity;
        host.stroke({Host::point(110, 130), Host::point(530, 170)});
        for (int h = 220; h < 420; ++h) {
            double thickness = 0;
            for (int v = 0; v < 300; ++v)
                thickness += 1 - (host.document.pixel(h, v) & 0xFF) / 255.0;
            // A column cuts the line aslant, so it finds the width times 421.9 / 420, which is
            // 70.3 for a radius of 35. Dividing by the opacity makes the pens of 0.4 comparable,
            // and fails if overlapping dabs have added up beyond it.
            EXPECT_NEAR(thickness / opacity, 2 * radius * std::hypot(420, 40) / 420, 0.3) << radius << " at " << h;
        }
    }
}

// Also under a pen that presses lightly.
TEST(Strokes, WithASoftEdgeAreAsFirmWhereTheyBeginAsLaterOn) {
    EngineHost host(300, 100);
    take_pen(host, 15);
    host.brush.profile = DabProfile::Rounded;
    host.brush.opacity_animator = Animator::Pressure;
    host.build();
    host.stroke({Host::point(50, 50, 0.5), Host::point(250, 50, 0.5)});
    // Column 50 is where the stroke begins, so dabs reach it from one side only; column 150 has
    // them from both.
    EXPECT_NEAR(host.document.pixel(50, 50) & 0xFF, host.document.pixel(150, 50) & 0xFF, 3);
}

// Its paint grows denser with each dab, of which fewer would lie on the ends.
TEST(Strokes, OfWatercolourAreAsDarkAtTheirEndsAsAlongTheirSides) {
    EngineHost host(300, 100);
    host.brush.pen_type = PenMethod::GrainDigitalWetSubtractive;
    host.brush.radius = 15;
    host.brush.opacity = 0.03f;
    host.brush.advance = 0.08f;
    host.build();
    host.set_color(0);
    host.stroke({Host::point(40, 50), Host::point(200, 50)});
    host.stroke({Host::point(260, 50)});
    const auto paint = [&](int h, int v) {
        return static_cast<int>(host.document.view.digital_wet->GetPixel(v, h) & 0xFF);
    };
    for (const int off : {0, 5, 10, 13}) {
        const int side = paint(120, 50 - off);
        // Without this, bare paper everywhere would pass as even.
        EXPECT_LT(side, 230);
        // Each of these lies as far from an end of the line, or from the middle of the single dab,
        // as the probed side does from the line's axis.
        for (const int h : {40 - off, 200 + off, 260 - off, 260 + off})
            EXPECT_NEAR(paint(h, 50), side, 10) << off << " at " << h;
    }
}

namespace {
constexpr int kEdge = 239; // beside the next tile

// A fifth of the pixels in this column, and all beyond it.
void select_from(EngineHost& host) {
    host.document.view.selection_masks = true;
    for (int v = 0; v < 240; ++v)
        for (int h = 0; h < 480; ++h) {
            const uint32_t selected = h < kEdge ? 0 : h == kEdge ? 51 : 255, pixel = selected << 24 | 0xFFFFFF;
            host.document.view.color->pb_put(v, h, 1, &pixel);
        }
}
} // namespace

// A pixel that is selected in part gets that share of what each stroke does inside, however many dabs and strokes lie
// on it, whoever shows it meanwhile, and as far as the edge is that of what was there.
TEST(Strokes, EdgesOfSelectionsStaySmooth) {
    struct Case {
        const char* name;
        bool on_layer;
        float radius, opacity;
        int method;
    };
    constexpr Case kCases[] = {{"pen", false, 10, 1, PenMethod::Opacity},
                               {"pen on a layer", true, 10, 1, PenMethod::Opacity},
                               {"building up", false, 10, 0.05f, PenMethod::Opacity},
                               {"building up on a layer", true, 10, 0.05f, PenMethod::Opacity},
                               {"eraser on a layer", true, 10, 0.3f, PenMethod::Eraser}};
    for (const Case& c : kCases) {
        SCOPED_TRACE(c.name);
        EngineHost host(480, 240);
        select_from(host);
        HostPicture& target = c.on_layer ? host.layer : host.document;
        host.paint_on(target);
        host.brush.pen_type = PenMethod::Opacity;
        take_pen(host, c.radius);
        const auto stroke = [&] { host.stroke({Host::point(200, 50), Host::point(235, 50), Host::point(300, 50)}); };
        // An eraser needs paint to take away, so a full pen stroke goes first, before the method
        // and opacity change.
        if (c.method == PenMethod::Eraser) stroke();
        host.brush.pen_type = static_cast<int16_t>(c.method);
        host.brush.opacity = c.opacity;
        host.brush.behavior_flags = 0;
        host.build();
        for (int i = 0; i < 4; ++i) {
            stroke();
            // A layer's top byte is transparency, 255 where it is empty, so there the paint is
            // what is missing from it; on the document it is how far the white has darkened.
            const auto paint = [&](int h) {
                const uint32_t pixel = target.pixel(h, 50);
                return c.on_layer ? 255 - static_cast<int>(pixel >> 24) : 255 - static_cast<int>(pixel & 255);
            };
            EXPECT_EQ(paint(kEdge - 1), 0);
            // Looked at after each stroke, since a share applied afresh to every dab would creep
            // up to full paint: where the inside has reached 255, the edge must still be at about
            // 51.
            EXPECT_NEAR(paint(kEdge), paint(kEdge + 1) / 5.0, 2) << "after stroke " << i;
        }
    }
}

// What one stroke leaves there is not quite what the next takes it for; but this doesn't add up.
TEST(Strokes, ManyStrokesLeaveNoSpecksOnTheEdgeOfASelection) {
    EngineHost host(480, 240);
    select_from(host);
    const auto line = [&](uint32_t color, float radius, double h) {
        take_pen(host, radius);
        host.set_color(color);
        host.stroke({Host::point(h, 20), Host::point(h, 80)});
    };
    for (int i = 0; i < 60; ++i) {
        line(0xFFFFFF, 2, kEdge + 2.5); // mostly beside it
        line(0, 10, kEdge);
    }
    // The black line comes last in each round, so the edge should end a fifth black, at 204,
    // however often the white one has touched it.
    EXPECT_NEAR(static_cast<int>(host.document.pixel(kEdge, 50) & 255), 255 - 51, 30);
}

// However short it is.
TEST(Strokes, LinesWithASmoothEdgeEndAtThePen) {
    for (int length = 1; length < 12; ++length) {
        EngineHost host(200, 100);
        take_pen(host, 20);
        host.stroke({Host::point(50, 50), Host::point(50 + length, 50)});
        double painted = 0;
        for (int h = 0; h < 200; ++h)
            painted += 1 - (host.document.pixel(h, 50) & 0xFF) / 255.0;
        // The radius of 20 sticks out at both ends, so a stroke of 7 pixels covers 47. If the last
        // dab stayed where the spacing put it, short of the last point, the sum would fall behind.
        EXPECT_NEAR(painted, 40 + length, 0.5);
    }
}

// A thin nib leaves no gaps in its line either.
TEST(Strokes, LinesOfANibAreEven) {
    constexpr float kThinness = 0.12f;
    for (const float radius : {5.5f, 22.0f}) {
        EngineHost host(240, 240);
        host.brush.thinness = kThinness;
        host.brush.base_angle = static_cast<float>(std::numbers::pi / 4);
        take_pen(host, radius);
        host.brush.advance = 0.02f;
        host.stroke({Host::point(40, 60), Host::point(200, 140)});
        const double slope = std::atan2(80, 160), across = std::numbers::pi / 4 + slope;
        // Across the way the nib reaches as far as the hypotenuse of what its long and its thin
        // side contribute. It stands 45 degrees up and the way goes 26.6 down, so they meet at
        // 71.6 degrees. Dividing by the cosine of the slope turns the width into a vertical cut,
        // 46.7 pixels for a radius of 22.
        const double width = 2 * radius * std::hypot(std::sin(across), kThinness * std::cos(across)) / std::cos(slope);
        for (int h = 80; h < 160; ++h) {
            double thickness = 0;
            for (int v = 0; v < 240; ++v)
                thickness += 1 - (host.document.pixel(h, v) & 0xFF) / 255.0;
            EXPECT_NEAR(thickness, width, 0.8) << radius << " at " << h;
        }
    }
}

// A brush file without any spacing must not keep the engine busy for ever.
TEST(Strokes, NoSpacingStillEnds) {
    EngineHost host(240, 240);
    host.brush.advance = host.brush.min_advance = 0;
    host.build();
    host.stroke({Host::point(100, 50), Host::point(110, 50)});
    // Without spacing there are still only sixteen dabs to a pixel: 10 pixels make 160, and one
    // lies at the start.
    EXPECT_EQ(host.updates.size(), 161u);
}

// Nor may any other number that a damaged file brings do harm.
TEST(Strokes, AnyNumbersEnd) {
    using Brush = BrushDefinitionRecord;
    constexpr float Brush::*kSettings[] = {&Brush::radius,        &Brush::min_radius_fraction,
                                           &Brush::radius_log,    &Brush::base_angle,
                                           &Brush::delta_angle,   &Brush::thinness,
                                           &Brush::min_angle,     &Brush::factor,
                                           &Brush::speckle_scale, &Brush::scale_size,
                                           &Brush::rand_rad,      &Brush::opacity,
                                           &Brush::grain,         &Brush::advance,
                                           &Brush::min_advance,   &Brush::jitter,
                                           &Brush::h_jitter,      &Brush::resat,
                                           &Brush::bleed};
    constexpr float kNumbers[] = {0, -1, 1e-20f, 1e9f, std::numeric_limits<float>::infinity(), std::nanf("")};
    EngineHost host(240, 240);
    speckles = {.points = {{0.5, 0.5}}, .avgmindist = 0.2, .s_scale = 10};
    for (const int32_t dab : {DabType::Circular, DabType::StaticBristle})
        for (float Brush::*setting : kSettings)
            for (const float number : kNumbers) {
                host.brush = plain_brush();
                host.brush.dab_type = dab;
                host.brush.min_radius_fraction = 0.5f;
                host.brush.radius_animator = Animator::Pressure;
                // This has to come after the settings above, as it may replace one of them,
                // min_radius_fraction.
                host.brush.*setting = number;
                host.build();
                // Nothing is compared here: it is enough that each of the 228 strokes comes back.
                host.stroke({Host::point(100, 50), Host::point(110, 60, 0.3)});
            }
    // Afterwards a plain brush must still paint, so no infinity or NaN may stay behind in what the
    // engine keeps between strokes.
    host.brush = plain_brush();
    host.build();
    host.set_color(0);
    host.stroke({Host::point(100, 50)});
    EXPECT_EQ(host.document.pixel(100, 50) & 0xFFFFFF, 0u);
}

// Many dabs add up on a pixel, and their roundings must not.
TEST(Strokes, ThinPaintIsSmoothWhicheverWayTheBrushMoves) {
    for (const auto& [from, to] : {std::pair{100, 300}, {300, 100}}) {
        EngineHost host;
        host.brush.advance = 0;
        host.brush.opacity = 0.02f;
        host.build();
        host.set_color(0);
        host.stroke({Host::point(from, 50), Host::point(to, 50)});
        int lightest = 0, darkest = 255;
        for (int h = 150; h < 250; ++h) {
            const int grey = static_cast<int>(host.document.pixel(h, 50) & 255);
            lightest = std::max(lightest, grey), darkest = std::min(darkest, grey);
        }
        EXPECT_LE(lightest - darkest, 12) << "to " << to;
    }
}

TEST(Strokes, WidthFollowsPressure) {
    EngineHost host;
    host.brush.radius = 20;
    host.brush.min_radius_fraction = 0.05f;
    host.brush.radius_animator = Animator::Pressure;
    host.brush.profile = DabProfile::Trapezoid;
    host.brush.advance = 0.1f;
    host.build();
    host.set_color(0);
    host.stroke({Host::point(100, 100, 0), Host::point(500, 100, 1)});
    int last = 0;
    for (int h = 110; h <= 500; h += 30) {
        int width = 0;
        for (int v = 60; v < 140; ++v)
            width += (host.document.pixel(h, v) & 255) < 128;
        EXPECT_GE(width, last);
        // The radius grows from 1 to 20 by powers: at column 290 the pressure is 0.475 and the
        // width 2 * 20^0.475, about 8, where even growth would give 20.
        EXPECT_NEAR(width, 2 * std::pow(20, (h - 100) / 400.0), 3); // each size larger by the same ratio
        last = width;
    }
}

// A slow hand's steps go down, then aslant: neither begins the line with a knot, nor makes beads of it.
TEST(Strokes, WidthFollowsTheWayAndNotItsSingleSteps) {
    EngineHost host(240, 240);
    host.brush.radius_animator = Animator::Angle;
    host.brush.direction_size = static_cast<float>(std::numbers::pi / 4);
    take_pen(host, 8);
    host.brush.min_radius_fraction = 0.2f;
    host.build();
    std::vector<BrushSavePnt> points;
    // The integer division moves the pen one column to the right in one step of five, so single
    // steps go either straight down or at 45 degrees, while the way as a whole keeps about 11
    // degrees off the vertical. A width taken from single steps would jump between the two.
    for (int i = 0; i <= 100; ++i)
        points.push_back(Host::point(100 + (i + 4) / 5, 50 + i));
    host.stroke(points);
    std::vector<double> widths;
    for (int v = 50; v < 145; ++v) {
        widths.push_back(0);
        for (int h = 0; h < 240; ++h)
            widths.back() += 1 - (host.document.pixel(h, v) & 0xFF) / 255.0;
    }
    EXPECT_LT(std::ranges::max(widths) - std::ranges::min(widths), 2);
}

TEST(Strokes, WidthThatFollowsTheWayGrowsBehindABend) {
    EngineHost host(240, 240);
    host.brush.radius_animator = Animator::Angle;
    host.brush.direction_size = static_cast<float>(std::numbers::pi / 2);
    take_pen(host, 8);
    host.brush.min_radius_fraction = 0.2f;
    host.build();
    host.stroke({Host::point(40, 100), Host::point(120, 100), Host::point(200, 180)});
    double before_bend = 0;
    for (int v = 0; v < 240; ++v)
        before_bend += 1 - (host.document.pixel(117, v) & 0xFF) / 255.0;
    // Column 117 is 3 pixels before the bend. At its smallest fraction the line is 3.2 broad; more
    // than 4.5 would mean that it already follows the new way.
    EXPECT_LT(before_bend, 4.5);
    EXPECT_LT(host.document.pixel(165, 140) & 0xFF, 128u) << "but there it is broad";

    host.stroke({Host::point(20, 20), Host::point(60, 180), Host::point(100, 20)});
    // On the way back the pen is at column 60 + (180 - v) / 4, so this is 7 to its right and needs
    // nearly the full radius of 8, from the bend onwards.
    for (int v = 40; v < 180; ++v)
        EXPECT_LT(host.document.pixel(67 + (180 - v) / 4, v) & 0xFF, 128u) << "also on the way back: " << v;
}

TEST(Strokes, PatternsArePaintedOnAllSides) {
    EngineHost host(100, 80);
    host.brush.dab_type = DabType::SinglePixel;
    host.build();
    host.set_color(0);
    // The shift of the pattern's rows or columns, and where a dab beyond the right and lower edge comes in again.
    struct Case {
        int16_t kind, shift;
        int h, v;
    } const cases[] = {{1, 0, 3, 5}, {2, 10, 93, 5}, {3, 10, 3, 75}};
    for (const Case& c : cases) {
        host.document.view.wrap_on = true;
        host.document.view.wrap_kind = c.kind;
        host.document.view.wrap_shift = c.shift;
        // The point lies 3 columns and 5 rows beyond a picture of 100 by 80. Kind 2 takes the
        // shift of 10 off the column, 3 - 10 + 100 = 93, and kind 3 off the row, 5 - 10 + 80 = 75.
        host.stroke({Host::point(103, 85)});
        EXPECT_EQ(host.document.pixel(c.h, c.v) & 255, 0u) << "kind " << c.kind;
    }
}

TEST(Strokes, DirectedDabsWaitForADirection) {
    EngineHost host(240, 240);
    take_directed_dab(host, 20, 0.05f);
    host.stroke({Host::point(100, 50)});
    EXPECT_TRUE(host.updates.empty());
    host.stroke({Host::point(100, 50), Host::point(120, 50)});
    EXPECT_NE(host.document.pixel(100, 50), host.document.pixel(100, 90)) << "and begin where the stroke does";
}

TEST(Strokes, DirectedDabsTurnByMoreThanTheFirstPixel) {
    for (const int down : {8, 30}) { // the stroke ends before it has come far enough, or after
        EngineHost host(240, 240);
        take_directed_dab(host, 40, 2);
        host.stroke({Host::point(100, 100), Host::point(101, 100), Host::point(101, 100 + down)});
        // The first step, a single pixel to the right, would lay the dab flat. The way as a whole
        // goes down, so the long side must reach 25 pixels up and not 25 to the right.
        EXPECT_LT(host.document.pixel(100, 75) & 255, host.document.pixel(125, 100) & 255) << down;
    }
}

TEST(Strokes, DirectedDabsTurnAtACorner) {
    EngineHost host(240, 240);
    take_directed_dab(host, 20, 0.05f);
    std::vector<BrushSavePnt> points;
    for (int i = 0; i <= 80; ++i)
        points.push_back(Host::point(100 + std::min(i, 40), 100 + std::max(i - 40, 0)));
    host.stroke(points);
    EXPECT_LT(host.document.pixel(140, 114) & 255, 128);
    EXPECT_GT(host.document.pixel(147, 110) & 255, 250) << "and none lies across it";
}

// The tip of the dab goes round a circle of 110 pixels.
TEST(Strokes, LongTipsSwingRoundABendWithoutScallops) {
    EngineHost host(480, 480);
    take_directed_dab(host, 100, 0.08f);
    take_pen(host, 100);
    const auto on_circle = [](double turn, double radius) {
        return Host::point(240 + radius * std::sin(turn), 240 - radius * std::cos(turn));
    };
    std::vector<BrushSavePnt> points;
    for (int i = -10; i <= 100; i += 5)
        points.push_back(on_circle(i * std::numbers::pi / 180, 46));
    host.stroke(points);
    for (int i = 90; i <= 140; ++i) {
        // The pen goes round at 46 pixels with a dab that reaches 100 along the tangent, so its
        // tip is 65 degrees ahead, at hypot(46, 100) = 110. The tips seen here thus come from the
        // pen at 25 to 75 degrees, well inside the stroke. Looking 6 pixels within their circle
        // allows small notches but no scallops.
        const BrushSavePnt tip = on_circle(i * std::numbers::pi / 180, 104);
        EXPECT_LT(host.document.pixel(tip.x >> 16, tip.y >> 16) & 255, 128) << i;
    }
}

TEST(Strokes, PensTurnTheShorterWayRound) {
    BrushSavePnt p{.bearing = 0xFFF0};
    const PenRates rates(p, {.bearing = 0x0010}, 32 * kFixedOne);
    // The bearings are 0x20 apart across the wrap at 0x10000, and 0xFFE0 the other way. Half of
    // the 32 pixels adds 0x10, which gives 0 once the carry is masked off; the long way round
    // would give 0x8000.
    rates.advance(p, 16 * kFixedOne);
    EXPECT_EQ(p.bearing & 0xFFFF, 0);
}

TEST(Strokes, EffectsLaySingleDabs) {
    EngineHost host(240, 240);
    host.brush.min_radius_fraction = 0.1f;
    host.build();
    host.set_color(0x00FF0000);
    StructuredCloneParams hose;
    const FixedPoint at{to_fixed(100), to_fixed(50)};
    for (const auto& [size, radius] : {std::pair{0, 1}, {kFixedOne, 10}}) {
        Rect painted;
        dab_of_paint(&at, &painted, size, 0, kFixedOne, kFixedOne / 2, 0, 0, 0, false, hose);
        EXPECT_NEAR(painted.right - painted.left, 2 * radius, 4);
        EXPECT_EQ(painted.left + painted.right, 200);
    }
    EXPECT_NEAR(int(host.document.pixel(100, 50) & 255), 64, 2); // half the white, twice
    EXPECT_EQ(host.strokes_begun, 0);
    EXPECT_FALSE(*glbUmbrane.replaying_stroke);
}

TEST(Strokes, DepthIsPaintedBesideColour) {
    EngineHost host(240, 240);
    host.document.add_depth();
    host.brush.z_drawing_type = DepthDrawingType::Pen;
    host.brush.z_drawing_mask = DepthDrawingMask::DrawDepth;
    host.brush.depth = 1;
    host.build();
    host.set_color(0);
    host.stroke({Host::point(100, 50)});
    EXPECT_GT(host.document.view.depth->GetPixel(50, 100), 32768u);
    EXPECT_EQ(host.document.pixel(100, 50), 0x00FFFFFFu);
    host.brush.z_drawing_mask |= DepthDrawingMask::DrawColor;
    host.stroke({Host::point(100, 50)});
    EXPECT_EQ(host.document.pixel(100, 50) & 0xFFFFFF, 0u);
}

TEST(Strokes, ChannelsTakePaintAcrossTheirTiles) {
    EngineHost host(1200, 240);
    picture_database mask; // four values to a cell
    picture_database::new_database(mask, nullptr, 300, 240, 0, kPixelData, false, 0, 0);
    host.paint_channel(mask);
    host.brush.pen_type = PenMethod::FlatOverwrite;
    host.brush.profile = DabProfile::Trapezoid;
    host.build();
    host.set_color(0x000000C8);
    host.stroke({Host::point(960, 100)});
    // Four values share a cell, so column 960 begins cell 240, the first of the next tile, and
    // these columns lie on both sides of that border.
    for (int h : {952, 959, 960, 967})
        EXPECT_EQ(mask->GetMaskPixel(100, h) >> 24, 0xC8u) << h;
    EXPECT_EQ(mask->GetMaskPixel(100, 980) >> 24, 0u);
    EXPECT_EQ(host.document.pixel(960, 100), 0x00FFFFFFu);
}

TEST(Strokes, ErasersClearLayersAndFlattenRelief) {
    EngineHost host(240, 240);
    host.paint_on(host.layer);
    host.layer.add_depth();
    const uint32_t paint = 0x00102030, relief = 40000;
    host.layer.view.color->pb_put(100, 100, 1, &paint);
    host.layer.view.depth->pb_put(100, 100, 1, &relief);
    host.brush.dab_type = DabType::Eraser;
    host.build();
    host.stroke({Host::point(100, 100)});
    EXPECT_EQ(host.layer.pixel(100, 100), 0xFF102030u);
    EXPECT_EQ(host.layer.view.depth->GetPixel(100, 100), 0x8000u);
    // The copy still has the relief from before the stroke.
    EXPECT_EQ(host.layer.copies[kDepthPlane]->GetPixel(100, 100), relief);
}

TEST(Animators, FollowThePen) {
    EngineHost host(240, 240);
    BrushSavePnt point = Host::point(0, 0, 0.25);
    BrushTrackingState ts{.point = &point, .velocity = 0, .dir_h = 0, .dir_v = kFixedOne};
    const auto fraction = [&](int8_t animator, bool invert, float direction = 0) {
        return get_animation_fraction(animator, invert, direction, kProjectedAngle, &ts, kOpacityControl);
    };
    EXPECT_EQ(fraction(Animator::Pressure, false), kFixedOne / 4);
    EXPECT_EQ(fraction(Animator::Pressure, true), kFixedOne * 3 / 4);
    // What nothing drives is full either way: the pen doesn't lean or turn here, and there is no clone source.
    for (const int8_t animator :
         {Animator::None, Animator::Tilt, Animator::Bearing, Animator::Rotation, Animator::Clone})
        for (const bool invert : {false, true})
            EXPECT_EQ(fraction(animator, invert), kFixedOne) << int{animator};
    // But a line that is fixed the other way round stays at its thinnest, which paints.
    EXPECT_EQ(get_animation_fraction(Animator::None, true, 0, kProjectedAngle, &ts, kSizeControl), 0);
    // The way goes straight down here: a brush directed at 0 is a quarter turn off and gets
    // nothing, one at 1.5708 agrees with it.
    EXPECT_EQ(fraction(Animator::Angle, false, 0), 0);
    EXPECT_NEAR(fraction(Animator::Angle, false, 1.5708f), kFixedOne, 8);
    // Speed makes itself felt slowly.
    animation_start();
    int dabs = 1;
    // Each call moves the remembered speed on, so it is the calls that are counted: a velocity of
    // 0 stands for the full value, first returned by the twentieth. The bound ends the loop if it
    // is never reached.
    while (fraction(Animator::Velocity, false) < kFixedOne && dabs < 100)
        ++dabs;
    EXPECT_EQ(dabs, 20);
    // An effect lays dabs that follow no pen.
    EXPECT_EQ(get_animation_fraction(Animator::Pressure, false, 0, kProjectedAngle, nullptr, kOpacityControl),
              kFixedOne);
}

// Where a rank follows the way, the point before there is one leaves no trace in what the others would take next.
TEST(Animators, AHoseWaitsForTheWayWhicheverRankFollowsIt) {
    EngineHost host;
    host.brush.rank1_animator = Animator::Random;
    host.brush.rank2_animator = Animator::Angle;
    BrushSavePnt point = Host::point(0, 0);
    BrushTrackingState first{.point = &point, .velocity = 10 * kFixedOne, .dir_h = 0, .dir_v = 0};
    const int32_t before = seed;
    ih_data item;
    EXPECT_FALSE(compute_image_hose_animators(&first, {}, &item));
    // The first rank is random and would draw a number before the second finds that there is no
    // way yet. The way has to be looked for first, or seed would have moved and later draws with
    // it.
    EXPECT_EQ(seed, before);
    first.dir_h = kFixedOne;
    EXPECT_TRUE(compute_image_hose_animators(&first, {}, &item));
}

TEST(Animators, ColoursVaryWithinTheirBounds) {
    EngineHost host(240, 240);
    host.brush.h_jitter = host.brush.s_jitter = 0.1f;
    const uint32_t blue = 5u << 24 | 250 << 16 | 128 << 8;
    int wrapped = 0;
    for (int i = 0; i < 500; ++i) {
        uint32_t color = blue;
        ASSERT_TRUE(jitter_hsvcolor(kModifyColor, nullptr, &color));
        // The hue is read as signed because it goes round: 5 - 20 is stored as 241 and read as
        // -15.
        const int hue = static_cast<int8_t>(color >> 24), saturation = color >> 16 & 255;
        EXPECT_NEAR(hue, 5, 27);
        EXPECT_GE(saturation, 250 - 26); // up to 255, where it stops
        EXPECT_EQ(color >> 8 & 255, 128u);
        wrapped += hue < 0;
    }
    EXPECT_GT(wrapped, 50);
    uint32_t color = blue;
    EXPECT_FALSE(jitter_color_set(kModifyColor, nullptr, &color)); // there is none
    EXPECT_EQ(color, blue);
}
