/*
 * Checks how pointer samples become a stroke, from pen events down to the pixels of the picture.
 * Some tests play events on the desktop and let Serve() handle them; others hand samples to
 * StrokePoints, or straight to DrawPointProcessor, which leaves out points that a straight run
 * does not need. Tests that look at the points set stroke_record and then read stroke_array and
 * nstroke. Where the processor is used directly, the order is set_drawing_buffer(), QueueFirst(),
 * QueueNext(), DrawRemaining() and draw_end(). The brush definition is global, so tests alter it
 * through ScopedValue.
 */
#include "Source/Colour/ColourState.h"
#include "Source/Core/ScopedValue.h"
#include "Source/DocumentView/Tools/StraightRuns.h"
#include "Source/DocumentView/Tools/StrokePoints.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/Tablet/Tablet.h"
#include "Source/strokes/Spooler.h"
#include "Source/strokes/StrokeDriver.h"
#include "Source/strokes/StrokeLibrary.h"
#include "Tests/Source/DocumentView/OpenDocument.h"
#include "Tests/Source/strokes/PaintingBrush.h"

using Tessary::Umbrane::Tools::DrawPointProcessor;
using Tessary::Umbrane::Tools::StrokePoints;

namespace {

constexpr uint32_t kRed = 0xE01D2D;

class BrushTool : public OpenDocument {
protected:
    void SetUp() override {
        OpenDocument::SetUp();
        StartBrushes();
        Build();
        pBSR->color = fore_rgb_color = kRed;
        // DrawWithMouse() raises this to 0.3 and does not put it back, so each test has to start
        // from 0 here.
        global_damping = 0;
        test_wacom();
        CSpooler::getInstance().init();
        area = &Open(400, 300);
    }
    void TearDown() override {
        clear_drawing_buffer();
        OpenDocument::TearDown();
        CSpooler::dispose();
        close_wacom();
    }

    // A pen at a place of the picture.
    HostInput Pen(Kind kind, double x, double y, double pressure = 1, uint16_t modifiers = 0) const {
        Point origin;
        // Just the picture's corner is mapped, and x and y are added to it as they are, so this
        // holds at 100 percent on an unturned page. LocalToGlobal() works on the current port,
        // hence the guard.
        area->picture_point_to_window_point({0, 0}, &origin);
        const PortGuard port(GetWindowPort(area->GetWindow()));
        LocalToGlobal(&origin);
        HostInput input = Pointer(kind, origin.h + x, origin.v + y, modifiers);
        input.pen = HostPen{.id = 7, .capabilities = 0x400, .pressure = pressure};
        return input;
    }
    // Needs at least one sample, since front() is taken unchecked. The idle hook is cleared at the
    // end so that a later Serve() plays nothing more.
    void Paint(std::vector<HostInput> samples) const {
        Desktop().Play(samples.front());
        samples.erase(samples.begin());
        PlayInTurn(samples);
        Serve();
        Desktop().idle = nullptr;
    }
    // As a mouse does, which tells whole pixels.
    void DrawWithMouse(int steps, const std::function<std::pair<int, int>(int step)>& place) const {
        // A failed ASSERT leaves this helper only; the calling test goes on.
        ASSERT_TRUE(init_stroke());
        stroke_record = true;
        global_damping = to_fixed(0.3);
        const auto at = [&](int step) {
            const auto [x, y] = place(step);
            // Places count from 100, 100 in the picture. Step 0 begins the stroke, so steps + 1
            // samples are given in all.
            const HostInput mouse = Pen(Kind::pointerMove, 100 + x, 100 + y);
            return BrushSavePnt{.x = to_fixed(mouse.x), .y = to_fixed(mouse.y)};
        };
        StrokePoints& points = StrokePoints::Instance();
        points.Begin(*area, at(0), false, false);
        for (int step = 1; step <= steps; ++step)
            points.Add(at(step), false);
        points.End(false);
    }
    uint32_t Pixel(int x, int y) const { return area->GetCanvas()->color_plane->GetPixel(y, x) & 0xFFFFFF; }

    UmbrEditArea* area = nullptr;
};

} // namespace

TEST_F(BrushTool, PaintsWhereThePenGoesWhileItMoves) {
    std::vector<HostInput> stroke{Pen(Kind::pointerDown, 60, 80)};
    for (int i = 1; i <= 50; ++i)
        stroke.push_back(Pen(Kind::pointerMove, 60 + 4 * i, 80 + i));
    const HostInput middle = stroke[25];
    Desktop().Play(stroke.front());
    uint32_t shownBeforeTheEnd = 0;
    // Plays one sample per idle call. Once the moves are used up, the next call reads the screen
    // at sample 25 while the pen is still down, and only then lifts the pen, which shows that
    // paint appears during the stroke.
    Desktop().idle = [&, next = size_t{1}](double) mutable {
        if (next < stroke.size()) {
            Desktop().Play(stroke[next++]);
        } else if (!shownBeforeTheEnd) {
            shownBeforeTheEnd = PixelAt(static_cast<int>(middle.x), static_cast<int>(middle.y));
            Desktop().Play(Pen(Kind::pointerUp, 260, 130, 0));
        }
        return 0.005;
    };
    Serve();
    EXPECT_EQ(shownBeforeTheEnd, kRed);
    int wrong = 0;
    for (int y = 0; y < 300; ++y)
        for (int x = 0; x < 400; ++x) {
            // Projects the pixel on the stroke, counted in steps of (4, 1), whose squared length
            // is 17. Pixel (100, 90) gives (40 * 4 + 10) / 17 = 10, the tenth sample, and lies 0
            // away from it. The clamp makes the ends of the stroke round.
            const double along = std::clamp(((x - 60) * 4 + (y - 80)) / 17.0, 0.0, 50.0);
            const double away = std::hypot(x - 60 - 4 * along, y - 80 - along);
            // The last dab lies up to a step before the end.
            wrong += away < 2 && x < 255 && (Pixel(x, y) >> 8 & 255) > 0x30;
            // Paint may spill two pixels beyond the radius; further out the page has to be white.
            wrong += away > bdef.radius + 2 && Pixel(x, y) != 0xFFFFFF;
        }
    EXPECT_EQ(wrong, 0);
}

TEST_F(BrushTool, LeavesOutWhatLiesOnAStraightRun) {
    struct Case {
        const char* what;
        std::vector<BrushSavePnt> points;
        // Counts the points that remain: 2 when the middle one is left out, 3 when it is needed.
        int16_t drawn;
    };
    const auto at = [](double x, double y, double pressure = 1) {
        return BrushSavePnt{.x = to_fixed(x), .y = to_fixed(y), .pressure = to_fixed(pressure)};
    };
    // A turn of 0.04 puts the third point 0.4 pixels off the line. The cases come in pairs around
    // each limit: 0.03 and 0.04 for the angle, steps of 10 and 26 pixels, pressures of 0.99 and
    // 0.97.
    const auto turned = [&](double angle) { return at(110 + 10 * std::cos(angle), 100 + 10 * std::sin(angle)); };
    const Case cases[] = {
        {"straight", {at(100, 100), at(110, 100), at(120, 100)}, 2},
        {"a slight turn", {at(100, 100), at(110, 100), turned(0.03)}, 2},
        {"a turn", {at(100, 100), at(110, 100), turned(0.04)}, 3},
        {"a long step", {at(100, 100), at(110, 100), at(136, 100)}, 3},
        {"nearly the same pressure", {at(100, 100), at(110, 100), at(120, 100, 0.99)}, 2},
        {"less pressure", {at(100, 100), at(110, 100), at(120, 100, 0.97)}, 3},
    };
    ASSERT_TRUE(init_stroke());
    for (const Case& c : cases) {
        stroke_record = true;
        ASSERT_TRUE(set_drawing_buffer());
        DrawPointProcessor& processor = DrawPointProcessor::Instance();
        processor.QueueFirst(c.points[0]);
        for (size_t i = 1; i < c.points.size(); ++i)
            processor.QueueNext(c.points[i]);
        // The last point waits until the processor knows whether the run goes on, so without this
        // call the end would be missing.
        processor.DrawRemaining();
        draw_end();
        EXPECT_EQ(nstroke, c.drawn) << c.what;
    }
}

// A brush that follows the speed would end in a knob, where the hand brakes.
TEST_F(BrushTool, TellsABrushOfLessSpeedOnlyAfterSomeWay) {
    ASSERT_TRUE(init_stroke());
    stroke_record = true;
    const ScopedValue follows_speed(bdef.radius_animator, Animator::Velocity);
    ASSERT_TRUE(set_drawing_buffer());
    DrawPointProcessor& processor = DrawPointProcessor::Instance();
    BrushSavePnt p{.x = to_fixed(100), .y = to_fixed(100), .pressure = kFixedOne};
    processor.QueueFirst(p);
    // The way adds up to 23 pixels, and the stroke has to end exactly there. Drawn one by one, the
    // steps from 3.0 downwards would fail the check for gaps of more than 3 pixels, so they have
    // to be gathered into longer ones.
    for (const double step : {4.0, 4.0, 4.0, 4.0, 3.0, 2.0, 1.0, 0.5, 0.25, 0.25}) {
        p.x += to_fixed(step);
        processor.QueueNext(p);
        processor.DrawRun(); // as when the pen rests
    }
    processor.DrawRemaining();
    draw_end();
    EXPECT_EQ(stroke_array[nstroke - 1].x - stroke_array[0].x, p.x - to_fixed(100));
    for (int i = 6; i < nstroke; ++i) // the first four pixels come in four steps
        EXPECT_GT(stroke_array[i].x - stroke_array[i - 1].x, to_fixed(3)) << i;
}

// The hairs of a rake would jump with every turn that a mouse seems to take from pixel to pixel.
TEST_F(BrushTool, RakesOnlyTakeStepsThatTellTheirWay) {
    ASSERT_TRUE(init_stroke());
    stroke_record = true;
    const ScopedValue rake(bdef.stroke_type, StrokeType::Rake);
    const ScopedValue width(bdef.bristle_scale, 10.0f);
    ASSERT_TRUE(set_drawing_buffer());
    StrokePoints& points = StrokePoints::Instance();
    const auto at = [this](int x) {
        // The whole-number division makes a staircase: two samples go level and the third goes
        // down by one. Single steps thus head at 0 or 0.785 radians, while the true way is
        // atan(1/3) = 0.32 and the drawn steps may stray from it by 0.15.
        const HostInput place = Pen(Kind::pointerMove, 100 + x, 100 + x / 3);
        return BrushSavePnt{.x = to_fixed(place.x), .y = to_fixed(place.y)};
    };
    points.Begin(*area, at(0), false, false);
    for (int x = 1; x <= 100; ++x)
        points.Add(at(x), false);
    points.End(false);
    // With fewer points there would be hardly a direction to compare in the loop below.
    ASSERT_GT(nstroke, 2);
    EXPECT_GT(stroke_array[nstroke - 1].x - stroke_array[0].x, to_fixed(90));
    for (int i = 1; i < nstroke; ++i) {
        const double dx = stroke_array[i].x - stroke_array[i - 1].x, dy = stroke_array[i].y - stroke_array[i - 1].y;
        EXPECT_NEAR(std::atan2(dy, dx), std::atan2(1, 3), 0.15) << i;
    }
}

// Level for a while and then down by one.
TEST_F(BrushTool, AMouseDrawsWithoutSteps) {
    for (const auto& [level, step] : {std::pair(6, 1), std::pair(20, 1), std::pair(20, 6), std::pair(20, 12)}) {
        // The division rounds down, so with level 6 the samples fall behind the true line by up to
        // 5/6 of a pixel before y steps on. Smoothing has to bring this spread below 0.4.
        DrawWithMouse(120 / step, [=](int i) { return std::pair(i * step, i * step / level); });
        double highest = -1, lowest = 1;
        for (int i = 0; i < nstroke; ++i) {
            const double x = (stroke_array[i].x - stroke_array[0].x) / 65536.0;
            const double off = (stroke_array[i].y - stroke_array[0].y) / 65536.0 - x / level;
            // Leaves out both ends, where the smoothing has samples on one side only.
            if (x > 20 && x < 110) highest = std::max(highest, off), lowest = std::min(lowest, off);
        }
        EXPECT_LT(highest - lowest, 0.4) << level << ' ' << step;
        // Smoothing may not cut the stroke short: it ends exactly where the mouse stopped.
        EXPECT_EQ(stroke_array[nstroke - 1].x - stroke_array[0].x, 120 * kFixedOne);
    }
}

TEST_F(BrushTool, ASlowMouseDrawsTinyCirclesToo) {
    static constexpr int kRound[] = {0, 1, 2, 3, 4, 4, 4, 3, 2, 1, 0, 0};
    constexpr int kSteps = std::size(kRound);
    // y takes the same table three steps later, a quarter of the twelve, which makes a circle 4
    // pixels across: step 3 is at (3, 0), step 5 at (4, 2). The circle is drawn four times.
    DrawWithMouse(4 * kSteps, [](int i) { return std::pair(kRound[i % kSteps], kRound[(i + kSteps - 3) % kSteps]); });
    // A quarter of the points from the middle on is about one round, away from the start and the
    // end. Smoothing may take less than 0.8 of the 4 pixels.
    const std::span<const BrushSavePnt> drawn(stroke_array + nstroke / 2, nstroke / 4);
    const auto [left, right] = std::ranges::minmax_element(drawn, {}, &BrushSavePnt::x);
    EXPECT_GT(right->x - left->x, to_fixed(3.2));
}

TEST_F(BrushTool, AMouseDrawsCorners) {
    for (const auto& [step, rounding] : {std::pair(1, 1.4), std::pair(3, 1.4), std::pair(4, 1.4), std::pair(12, 4.5)}) {
        const int side = 48 / step;
        // Goes 48 pixels to the right and then 48 down. With step 12 that is four samples a side,
        // which is why that case may round the corner by 4.5 pixels and the others by 1.4.
        DrawWithMouse(2 * side,
                      [&](int i) { return std::pair(step * std::min(i, side), step * std::max(i - side, 0)); });
        double nearest = 48, farthest = 0;
        for (const BrushSavePnt& p : std::span(stroke_array, static_cast<size_t>(nstroke))) {
            const double x = (p.x - stroke_array[0].x) / 65536.0, y = (p.y - stroke_array[0].y) / 65536.0;
            // The corner lies at (48, 0). The nearest point tells how much of it is cut off, the
            // farthest one whether the stroke shoots past it.
            nearest = std::min(nearest, std::hypot(x - 48, y));
            farthest = std::max(farthest, x);
        }
        EXPECT_LT(nearest, rounding) << step;
        EXPECT_LT(farthest, 48.4) << step;
    }
}

TEST_F(BrushTool, BroadBrushesReachTheTipsOfAZigzag) {
    const ScopedValue rake(bdef.stroke_type, StrokeType::Rake);
    const ScopedValue width(bdef.bristle_scale, 10.0f);
    for (int side = 15; side < 25; ++side) {
        // Runs out to x = 3 * side and back while y goes down steadily. The ten lengths put the
        // tip at different places among the steps that a rake gathers.
        DrawWithMouse(2 * side, [=](int i) { return std::pair(3 * (side - std::abs(i - side)), i); });
        double farthest = 0;
        for (const BrushSavePnt& p : std::span(stroke_array, static_cast<size_t>(nstroke)))
            farthest = std::max(farthest, (p.x - stroke_array[0].x) / 65536.0);
        EXPECT_NEAR(farthest, 3 * side, 2) << side;
    }
}

TEST_F(BrushTool, DrawsASmoothCurveBetweenSamples) {
    ASSERT_TRUE(init_stroke());
    stroke_record = true;
    // Two points between samples, for this test; the value is set to 3 below for those that
    // follow.
    g_brush_inbetweens = 2;
    StrokePoints& points = StrokePoints::Instance();
    const auto sample = [this](int i, double bearing) {
        const HostInput at = Pen(Kind::pointerMove, 100 + 30 * i, 100);
        return BrushSavePnt{.x = to_fixed(at.x),
                            .y = to_fixed(at.y),
                            .pressure = (i + 1) * kFixedOne / 5,
                            .bearing = to_fixed(bearing)};
    };
    points.Begin(*area, sample(0, 0.9), false, false);
    points.Add(sample(1, 0.95), false);
    points.Add(sample(2, 0.05), false);
    points.Add(sample(3, 0.1), false);
    points.End(false);
    g_brush_inbetweens = 3;
    // From the second sample to the third, and on to the last one, where the pen is lifted.
    ASSERT_EQ(nstroke, 8);
    // Four samples and two points in each of the last two gaps make 8; the first gap gets none.
    // The values are those of a Catmull-Rom curve that counts the last sample twice, which gives
    // 71.11 and 82.22 where a straight division would give 70 and 80.
    const double way[] = {0, 30, 40, 50, 60, 71.11, 82.22, 90};
    // Bearings go round at 1 and take the short way: from 0.95 to 0.05 is a step of 0.1, so its
    // thirds are 0.983 and 0.017 and do not run back through 0.5.
    const double bearing[] = {0.9, 0.95, 0.983, 0.017, 0.05, 0.067, 0.083, 0.1};
    for (int i = 0; i < 8; ++i) {
        EXPECT_NEAR((stroke_array[i].x - stroke_array[0].x) / 65536.0, way[i], 0.01) << i;
        EXPECT_NEAR(stroke_array[i].bearing / 65536.0, bearing[i], 0.001) << i;
    }
}

// As they come when a redraw has taken its time.
TEST_F(BrushTool, TakesEverySampleThatWaits) {
    // Without points in between, the points recorded can be counted against the samples.
    g_use_brush_inbetweens = false;
    ASSERT_TRUE(init_stroke());
    stroke_record = true;
    Desktop().Play(Pen(Kind::pointerDown, 100, 100));
    // The zigzag keeps samples from lying on a straight run, where they would be left out. All of
    // them are queued before Serve() starts.
    for (int i = 1; i <= 30; ++i)
        Desktop().Play(Pen(Kind::pointerMove, 100 + i, i % 2 ? 104 : 100));
    Desktop().Play(Pen(Kind::pointerUp, 130, 100, 0));
    Serve();
    g_use_brush_inbetweens = true;
    ASSERT_EQ(nstroke, 32); // the last one once more when the pen is lifted
    for (int i = 0; i <= 30; ++i)
        EXPECT_EQ(stroke_array[i].x - stroke_array[0].x, i * kFixedOne);
}

TEST_F(BrushTool, ShiftKeepsToOneOfEightDirections) {
    std::vector<HostInput> stroke{Pen(Kind::pointerDown, 100, 100, 1, shiftKey)};
    for (int i = 1; i <= 40; ++i)
        stroke.push_back(Pen(Kind::pointerMove, 100 + 3 * i, 100 + i, 1, shiftKey));
    stroke.push_back(Pen(Kind::pointerUp, 220, 140, 0, shiftKey));
    Paint(stroke);
    // The hand goes 3 across for 1 down, about 18 degrees, so the nearest direction is level.
    // Paint lies at row 100, and the true way, which passes row 133 at column 200, stays white.
    EXPECT_EQ(Pixel(200, 100), kRed);
    EXPECT_EQ(Pixel(200, 133), 0xFFFFFFu);
}
