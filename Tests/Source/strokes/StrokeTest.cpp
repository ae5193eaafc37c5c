/*
 * Paints whole strokes into a document in memory and reads the pixels back. A stroke goes through
 * draw_first_point, draw_next_point and draw_end, with the brush taken from the global bdef and
 * the dabs built from it beforehand, so tests that change the brush build again before drawing.
 * Further tests cover the stored stroke that can be played back, the warning about brushes that do
 * not suit a layer, and the path from pen events through the spooler to brush points.
 */
#include "Platform/Basics/Time.h"
#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/PenType.h"
#include "Source/BrushLibrary/BrushBuild.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/BrushFields.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Core/ScopedValue.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/Tablet/Tablet.h"
#include "Source/brushcontrols/DabAndStrokeType.h"
#include "Source/strokes/BrushStartUp.h"
#include "Source/strokes/Spooler.h"
#include "Source/strokes/StrokeDriver.h"
#include "Source/strokes/StrokeLibrary.h"
#include "Tests/Platform/MemoryDesktop.h"
#include "Tests/Source/Document/Support.h"
#include "Tests/Source/strokes/PaintingBrush.h"

namespace {

constexpr uint32_t kRed = 0xE01D2D;

class Strokes : public DocumentTest {
protected:
    // The engine must be ready and the dabs built before anything is drawn. The document is 240
    // high and 480 wide, and white.
    Strokes() {
        StartBrushes();
        Build();
        pBSR->color = fore_rgb_color = kRed;
        doc = Open(240, 480);
    }
    // This runs before the base class takes down the document that was drawn on.
    ~Strokes() override { clear_drawing_buffer(); }

    static BrushSavePnt At(int x, int y, Fixed pressure = kFixedOne) {
        return {.x = x * kFixedOne, .y = y * kFixedOne, .pressure = pressure};
    }
    // Takes the points by value, because draw_first_point writes layer coordinates back into the
    // point it is given.
    static void Draw(std::vector<BrushSavePnt> points) {
        draw_first_point(&points[0]);
        for (size_t i = 1; i < points.size(); ++i)
            draw_next_point(&points[i]);
        draw_end();
    }
    // The plane wants the row before the column. The top byte is cut off, as it holds no colour
    // but how far the pixel is covered or masked.
    static uint32_t Pixel(picture* p, int x, int y) { return p->color_plane->GetPixel(y, x) & 0xFFFFFF; }

    canvas* doc = nullptr;
};

} // namespace

TEST_F(Strokes, LandOnTheDocumentAndCanBeUndone) {
    Draw({At(200, 100), At(300, 100)});
    for (int x = 200; x <= 300; x += 10)
        EXPECT_EQ(Pixel(doc, x, 100), kRed) << x;
    // Eleven pixels below the middle of the stroke the brush no longer reaches.
    EXPECT_EQ(Pixel(doc, 250, 111), 0xFFFFFFu);
    EXPECT_TRUE(doc->dirty);
    undo(false);
    EXPECT_EQ(Pixel(doc, 250, 100), 0xFFFFFFu);
    redo();
    EXPECT_EQ(Pixel(doc, 250, 100), kRed);
}

TEST_F(Strokes, FollowTheLayerToItsPlace) {
    layer* item = AddLayer({20, 10, 220, 470}, 0xFF000000);
    set_floating_picture(doc, item);
    BrushSavePnt p = At(200, 100);
    draw_first_point(&p);
    // The caller gives document coordinates, and the engine moves the point into those of the
    // layer. The layer's pixels are therefore looked up less its offset, and the document below
    // must stay white.
    EXPECT_EQ(p.x, (200 - item->offset_h) * kFixedOne);
    EXPECT_EQ(p.y, (100 - item->offset_v) * kFixedOne);
    draw_end();
    EXPECT_EQ(Pixel(item, 200 - item->offset_h, 100 - item->offset_v), kRed);
    EXPECT_EQ(Pixel(doc, 200, 100), 0xFFFFFFu);

    item->flags |= kCruiserLocked;
    Draw({At(50, 100), At(60, 100)});
    // The layer was made as 0xFF000000, so zero in the colour bits means that the locked layer
    // took no paint.
    EXPECT_EQ(Pixel(item, 50 - item->offset_h, 100 - item->offset_v), 0u);
}

// Each setting is changed behind the back of its card, and then all dabs are built anew by force.
TEST_F(Strokes, FollowFromTheSettingsAlone) {
    // Paints one fixed stroke and returns its pixels. All three sources of chance are set back
    // first, since two runs with equal dabs would otherwise differ. The undo leaves a white canvas
    // for the next run. The dabs are not built here, as the test is about whether they already
    // are.
    const auto painted = [&] {
        set_pen_type();
        set_standard_store_level_procs();
        set_new_brush_seed(7);
        seed = 7;
        RIP::RRandomData::instance()->Reset(7);
        Draw({At(40, 60, kFixedOne / 4), At(100, 90), At(160, 60, kFixedOne / 4)});
        std::vector<uint32_t> pixels(200 * 160);
        for (int y = 0; y < 160; ++y)
            doc->color_plane->pb_get(y, 0, 200, &pixels[y * 200]);
        undo(false);
        return pixels;
    };
    // Numbers once, and of flags and choices bit after bit. False: there is no such bit.
    const auto change = [](const BrushField& field, int bit) {
        // Visits the member of bdef that the field stands for, whatever its type. It may change
        // the value and still return false, so the brush has to be set anew after each call.
        return std::visit(
            [bit](auto member) {
                if constexpr (std::is_same_v<decltype(member), std::monostate>) {
                    return false;
                } else {
                    auto& value = bdef.*member;
                    using Value = std::decay_t<decltype(value)>;
                    // A zero would stay zero if it were multiplied, so it becomes 0.5. Other
                    // numbers shrink to 0.7 of their value, 10 to 7 for example.
                    if constexpr (std::is_same_v<Value, float>)
                        value = value == 0 ? 0.5f : value * 0.7f;
                    else if constexpr (std::is_integral_v<Value>)
                        value = static_cast<Value>(value ^ 1 << bit);
                    // Floats have only a bit 0, so they are tried once. Integers of more than one
                    // byte go on to further bits, smaller ones such as switches stop after the
                    // first, and pointers are never tried.
                    return bit == 0 ? !std::is_pointer_v<Value> : std::is_integral_v<Value> && sizeof(Value) > 1;
                }
            },
            field.member);
    };
    // A flipped bit can turn a choice into a number that stands for nothing. Only brushes within
    // the known kinds are compared.
    const auto is_known = [] {
        return lays_built_dabs(bdef) && bdef.dab_type >= 0 && bdef.stroke_type <= StrokeType::Rake &&
               bdef.pen_type <= PenMethod::DigitalWetDiffuseSubtractive && bdef.version_number == written_brush_version;
    };
    // The plain brush has many settings without effect. Pressure, a minimum size and several
    // strokes are turned on so that more fields make a difference to the pixels.
    BrushDefinition pen = bdef;
    pen.pen_type = PenMethod::Subtractive;
    pen.profile = DabProfile::Trapezoid;
    pen.behavior_flags = BehaviorFlag::FullEdge;
    pen.radius_animator = Animator::Pressure;
    pen.min_radius_fraction = 0.3f;
    pen.njitter = 3;
    BrushDefinition bristles = pen;
    bristles.dab_type = DabType::StaticBristle;
    constexpr int kFlags = 6;
    for (const BrushDefinition& brush : {pen, bristles})
        for (const BrushField& field : brush_fields())
            for (int bit = 0; bit < kFlags; ++bit) {
                // Each trial starts from the untouched brush with its dabs built, so exactly one
                // change lies between them and the next check.
                bdef = brush;
                Build();
                if (!change(field, bit)) break;
                // This call has to notice by itself what the change requires. Trials where it does
                // not report a finished build are passed over.
                if (!is_known() || standard_build_test() != BuildResult::Built) continue;
                const std::vector<uint32_t> pixels = painted();
                Build();
                // A forced build of the same brush must not paint anything else. If it does, the
                // check before missed that this field matters to the dabs.
                EXPECT_TRUE(pixels == painted()) << field.attribute << ' ' << bit;
            }
}

TEST_F(Strokes, KeepToTheSelection) {
    // The top byte of the canvas is the mask. It becomes zero in the left 240 columns, and with
    // the inverted selection those are the ones that take paint, so the stroke has to end between
    // columns 239 and 240.
    Paint(doc, {0, 0, 240, 240}, [](int, int) { return 0x00FFFFFF; });
    doc->selection_masks = doc->selection_inverted = doc->selection_active = true;
    Draw({At(200, 100), At(280, 100)});
    EXPECT_EQ(Pixel(doc, 239, 100), kRed);
    EXPECT_EQ(Pixel(doc, 240, 100), 0xFFFFFFu);

    // Layers lie anywhere over it.
    layer* item = AddLayer({20, 10, 220, 470}, 0xFF000000);
    set_floating_picture(doc, item);
    Draw({At(200, 100), At(280, 100)});
    EXPECT_EQ(Pixel(item, 239 - item->offset_h, 100 - item->offset_v), kRed);
    // Read with its top byte, to see that the pixel just outside is still quite empty. The edge is
    // at column 240 of the document, wherever the layer lies.
    EXPECT_EQ(item->color_plane->GetPixel(100 - item->offset_v, 240 - item->offset_h), 0xFF000000u);
}

// Without a first point the engine would go on with an older stroke.
TEST_F(Strokes, WithoutASourceClonesPaintNothing) {
    // This stroke leaves an older state in the engine, which the next one could wrongly go on
    // with.
    Draw({At(50, 50), At(60, 50)});
    bdef.clone_sample = true;
    ASSERT_FALSE(clone_source);
    Draw({At(200, 100), At(300, 100)});
    EXPECT_EQ(Pixel(doc, 200, 100), 0xFFFFFFu);
    EXPECT_EQ(Pixel(doc, 250, 100), 0xFFFFFFu);
}

TEST_F(Strokes, TakeThePenFromTheStoredStroke) {
    bdef.opacity_animator = Animator::Pressure;
    bdef.dab_type = DabType::SinglePixel;
    // No spacing by size and a minimum of 10 pixels puts one dab on each of the points below,
    // which are 10 apart.
    bdef.advance = 0;
    bdef.min_advance = 10;
    Build();
    start_stroke();
    // Only the pressure of the stored points matters here; their places are all zero. There are
    // three of them for five drawn points, so the last two find nothing left.
    for (const Fixed pressure : {kFixedOne, kFixedOne / 2, kFixedOne / 4}) {
        BrushSavePnt p = At(0, 0, pressure);
        save_stroke(&p);
    }
    use_stroke_data = true;
    Draw({At(100, 50), At(110, 50), At(120, 50), At(130, 50), At(140, 50)});
    use_stroke_data = false;
    // Red has 29 in green and white 255. At half pressure the mix is 142, at a quarter about 199,
    // and without any pressure it is white.
    const int green[] = {0x1D, 0x8E, 0xC7, 0xFF, 0xFF}; // white shines through as the pressure falls
    for (int i = 0; i < 5; ++i)
        EXPECT_NEAR(Pixel(doc, 100 + 10 * i, 50) >> 8 & 255, green[i], 2) << i;
}

TEST_F(Strokes, OfMultiBrushesArePaintedAtTheEnd) {
    bdef.stroke_type = StrokeType::Multi;
    bdef.njitter = 3;
    bdef.jitter = 2;
    Build();
    BrushSavePnt first = At(200, 100), next = At(300, 100);
    draw_first_point(&first);
    draw_next_point(&next);
    // Until the stroke ends its points are only collected, so the canvas is still white.
    EXPECT_EQ(Pixel(doc, 250, 100), 0xFFFFFFu);
    draw_end();
    int painted = 0;
    for (int y = 60; y < 140; ++y)
        painted += Pixel(doc, 250, y) != 0xFFFFFF;
    EXPECT_GT(painted, 15);
    // The collected points are used up, and the next stroke does not start with them.
    EXPECT_EQ(nstroke, 0);
}

TEST_F(Strokes, StoredOnesAreCentred) {
    start_stroke();
    // The points span 0 to 4 across and 0 to 8 down, so the centre is at 2, 4. It is subtracted
    // from all of them: the first x becomes -2 and the third y becomes 4.
    for (BrushSavePnt p : {At(0, 0), At(4, 2), At(2, 8)})
        save_stroke(&p);
    center_stroke();
    EXPECT_EQ(stroke_array[0].x, -2 * kFixedOne);
    EXPECT_EQ(stroke_array[2].y, 4 * kFixedOne);
    Rect bounds;
    stroke_max_rect(&bounds);
    // Top, left, bottom and right: half the height is 4 and half the width 2, each with one pixel
    // more around it.
    EXPECT_EQ(bounds, (Rect{-5, -3, 5, 3}));
    // True moves the points back to where they were drawn, and false returns them to the centre.
    uncenter_stroke(true);
    EXPECT_EQ(stroke_array[0].x, 0);
    EXPECT_EQ(stroke_array[1].y, 2 * kFixedOne);
    uncenter_stroke(false);
    EXPECT_EQ(stroke_array[0].x, -2 * kFixedOne);
}

// A pen may have stored it in steps that tell a rake its way wrongly.
TEST_F(Strokes, StoredOnesAreWholeWhenARakePaintsThem) {
    bdef.stroke_type = StrokeType::Rake;
    bdef.dab_type = DabType::SinglePixel;
    bdef.njitter = 6;
    bdef.bristle_scale = 2;
    bdef.contact_angle = 4;
    bdef.advance = 0;
    Build();
    start_stroke();
    for (int x = 0; x <= 200; ++x) {
        // The whole division makes stairs: y stays for three points and then jumps by one. Taken
        // step by step the way is level or diagonal, while the stroke really falls by one in
        // three.
        BrushSavePnt p = At(x, x / 3);
        save_stroke(&p);
    }
    // The place where the stroke is played, across and down.
    const Fixed start[] = {to_fixed(100), to_fixed(80)};
    const ScopedValue playing(stroke_playback, true);
    ASSERT_TRUE(play_stroke(start, true, false, 1, 0));
    // The columns keep clear of both ends of the stroke, where hairs may start or stop unevenly.
    // In each of them at least six pixels must be painted, one for each hair, so a gap in the
    // stroke shows at once.
    for (int x = 150; x < 250; ++x) {
        int hairs = 0;
        for (int y = 40; y < 240; ++y)
            hairs += Pixel(doc, x, y) != 0xFFFFFF;
        EXPECT_GE(hairs, bdef.njitter) << x;
    }
}

// A brush file may ask for both.
TEST_F(Strokes, OfComputedDabsInARakeAreSingle) {
    bdef.dab_type = DabType::Rendered;
    bdef.stroke_type = StrokeType::Rake;
    // Brings the computed dab up to date after both settings were written straight into the brush.
    rendered_brush_update();
    Draw({At(100, 100), At(150, 100), At(200, 100)});
    EXPECT_NE(Pixel(doc, 150, 100), 0xFFFFFFu);
}

TEST_F(Strokes, WarnOfBrushesThatDoNotSuitTheLayer) {
    layer* item = AddLayer({0, 0, 240, 480}, 0xFF000000);
    set_floating_picture(doc, item);
    constexpr uint32_t kPaint = 0;
    // One pixel with a zero top byte is full paint. Without it the layer would be empty.
    item->color_plane->pb_put(100, 100, 1, &kPaint);
    // The brush's pen method, the layer's method, whether to warn, and the kind of layer, which is
    // an ordinary one unless given.
    struct Case {
        int16_t brush, layer;
        bool warns;
        int16_t kind = CruiserKind::Layer;
    } const cases[] = {{PenMethod::Subtractive, 0, true},
                       {PenMethod::Subtractive, 1, false},
                       {PenMethod::WetRemoveDensity, 0, false},
                       {PenMethod::Opacity, 1, true},
                       {PenMethod::Opacity, 0, false},
                       {PenMethod::FlatOverwrite, 1, false},
                       {PenMethod::Opacity, 0, true, CruiserKind::WaterColor},
                       {PenMethod::GrainWetSubtractive, 0, false, CruiserKind::WaterColor},
                       {PenMethod::Opacity, 0, true, CruiserKind::LiquidInk}};
    for (const Case& c : cases) {
        bdef.pen_type = c.brush;
        item->method = c.layer;
        item->kind = c.kind;
        update_show_brush_caution_icon();
        EXPECT_EQ(show_brush_caution_icon, c.warns) << c.brush << " on " << c.layer;
    }
    item->kind = CruiserKind::Layer;
    bdef.pen_type = PenMethod::Subtractive;
    for (const auto& [method, warns] :
         {std::pair{kCombineDefault, false}, {kCombineMultiply, false}, {kCombineScreen, true}}) {
        // Stands in for the dab type during one round of the loop. The pen method remains
        // subtractive, and yet the default method gives no warning here as it did in the table.
        const ScopedValue marker(bdef.dab_type, DabType::Rendered); // covers on the canvas, too
        item->method = method;
        update_show_brush_caution_icon();
        EXPECT_EQ(show_brush_caution_icon, warns) << "a marker on " << method;
    }
    // Without a chosen layer there is nothing to warn of.
    set_floating_picture(doc, nullptr);
    update_show_brush_caution_icon();
    EXPECT_FALSE(show_brush_caution_icon);
}

// --- From the pen

TEST(Spooler, PressureTables) {
    const Fixed half = kFixedOne / 2;
    // The arguments are the number of levels, the pressure that already counts as full, and the
    // power. The middle of three levels is 0.5, which squared is 0.25, or 0x4000.
    EXPECT_EQ(PressureTable(3, kFixedOne, 2 * kFixedOne), (std::vector<Fixed>{0, 0x4000, kFixedOne}));
    // So few levels tell no pressures apart, and both entries are full.
    for (const int levels : {1, 2})
        EXPECT_EQ(PressureTable(levels, kFixedOne, kFixedOne), (std::vector<Fixed>{kFixedOne, kFixedOne}));
    const std::vector<Fixed> steep = PressureTable(1024, half, kFixedOne);
    // Full force is reached at half the pressure, so level 256 of 1024 gives about a half and
    // level 512 is the first that is full.
    EXPECT_NEAR(steep[256], half, 100);
    EXPECT_LT(steep[511], kFixedOne);
    EXPECT_EQ(steep[512], kFixedOne);
    // A negative power would press harder than fully.
    EXPECT_LE(std::ranges::max(PressureTable(1024, kFixedOne, -2 * kFixedOne)), kFixedOne);
}

TEST(Spooler, CurvesPassThroughTheSamples) {
    CubicCurve curve;
    // The curve runs from the second value to the third, and the outer two only shape it. Evenly
    // spaced values make it a straight line, hence 1.5 in the middle. The coefficients must be
    // worked out before it is evaluated.
    curve.g0 = 0, curve.g1 = 1, curve.g2 = 2, curve.g3 = 3;
    curve.CatmullGeomToCoef();
    EXPECT_FLOAT_EQ(curve.EvaluateAt(0), 1);
    EXPECT_FLOAT_EQ(curve.EvaluateAt(0.5f), 1.5f);
    EXPECT_FLOAT_EQ(curve.EvaluateAt(1), 2);
}

class Pen : public MemoryDesktop {
protected:
    // The desktop comes first, since the window is made on it, and that window's port has to be
    // current for the change to local coordinates in Follow. TearDown goes the other way round.
    void SetUp() override {
        MemoryDesktop::SetUp();
        StartBrushes();
        test_wacom();
        CSpooler::getInstance().init();
        SetPort(GetWindowPort(MakeWindow({100, 50, 500, 650})));
    }
    void TearDown() override {
        CSpooler::dispose();
        close_wacom();
        MemoryDesktop::TearDown();
    }
    static HostInput Sample(Kind kind, double x, double pressure) {
        HostInput input = Pointer(kind, x, 300);
        input.pen = HostPen{.id = 7, .capabilities = 0x400, .pressure = pressure};
        return input;
    }
    // As the brush tool follows a press.
    static std::vector<BrushSavePnt> Follow() {
        EventRecord event;
        // Passes over whatever comes before the press, such as events of the new window.
        while (WaitNextEvent(everyEvent, &event, 0, nullptr) && event.what != mouseDown) {
        }
        Point local = event.where;
        GlobalToLocal(&local);
        CSpooler& spooler = CSpooler::getInstance();
        spooler.mouseDown(local, event.when);
        std::vector<BrushSavePnt> points;
        for (BrushSavePnt p; spooler.dragEvent(&p);)
            if (points.empty() || p.x != points.back().x) points.push_back(p);
        EXPECT_FALSE(spooler.notDoneStroke());
        return points;
    }
};

TEST_F(Pen, GivesEverySampleWithItsPressure) {
    Desktop().Play(Sample(Kind::pointerDown, 200.25, 0.5));
    std::vector<HostInput> rest;
    for (int i = 1; i <= 20; ++i)
        rest.push_back(Sample(Kind::pointerMove, 200.25 + i, 0.5 + i / 40.0));
    rest.push_back(Sample(Kind::pointerUp, 220.25, 0));
    PlayInTurn(rest);
    const std::vector<BrushSavePnt> points = Follow();
    // The press and twenty moves. The release is at the x of the last move and adds none.
    ASSERT_EQ(points.size(), 21u);
    for (int i = 0; i <= 20; ++i) {
        const double pressure = 0.5 + i / 40.0;
        // The quarter of a pixel must survive, so positions are not rounded on the way.
        EXPECT_EQ(points[size_t(i)].x, to_fixed(200.25 + i));
        // The default response squares the pressure: 0.5 at the press becomes 0.25, and only full
        // pressure remains what it is.
        EXPECT_NEAR(points[size_t(i)].pressure / 65536.0, pressure * pressure, 0.001);
    }
}

TEST_F(Pen, TheBrushSaysWhatAMouseStandsFor) {
    // A mouse has no tilt of its own, so the brush supplies it: 0.5 arrives as 0x8000 in fixed
    // point. Its pressure counts as full.
    bdef.mouse_tilt = 0.5f;
    Play(Kind::pointerDown, 200, 300);
    Play(Kind::pointerMove, 210, 300);
    Play(Kind::pointerUp, 210, 300);
    const std::vector<BrushSavePnt> points = Follow();
    ASSERT_EQ(points.size(), 2u);
    EXPECT_EQ(points[1].pressure, kFixedOne);
    EXPECT_EQ(points[1].tilt, 0x8000);
}
