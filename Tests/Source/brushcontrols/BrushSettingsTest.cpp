/*
 * Tests the settings of a brush along the ways they can change: slider and switch, script text,
 * and recorded tokens. The brush record bdef keeps the values, the controls show globals that
 * update_brush_globals fills from it, and the engine paints from the built dab plan. The tests
 * change one of these and check that the others follow, and that playing a script ends in the same
 * brush as moving the slider by hand.
 */
#include "Source/brushcontrols/BrushSettings.h"

#include "RIPLib/Source/BrushEngine/DabPlan.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/PlainBrush.h"
#include "Source/BrushLibrary/BrushBuild.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/Vocabularies.h"
#include "Source/Program/StartFacts.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/brushcontrols/DabAndStrokeType.h"
#include "Source/brushcontrols/MediaControls.h"
#include "Source/brushcontrols/SizeOpacityGrain.h"
#include "Source/strokes/BrushStartUp.h"
#include "Tests/Platform/Resources.h"

namespace {

class BrushSettings : public testing::Test {
protected:
    BrushSettings() {
        // The engine starts once for the whole run, and later tests only take over the result. The
        // speckle resource is added before, while the test resources are the current file.
        static const bool ready = [] {
            const TestResources resources;
            const uint8_t one_speckle[14] = {1};
            resources.Add('PST2', 1, one_speckle);
            application_rsrcid = CurResFile();
            InitBrushEngine();
            return brush_init();
        }();
        EXPECT_TRUE(ready);
        // Only the record part of the brush is replaced here. The globals are then filled from it,
        // so each test starts with controls that agree with the plain brush.
        static_cast<BrushDefinitionRecord&>(bdef) = plain_brush();
        bdef.dab_flags = DabFlag::SaveRestoreDamping | DabFlag::SaveRestoreMouseParams;
        update_brush_globals();
    }

    // Plays a line of script text behind its keyword, as a recording of it would be.
    static bool Play(script_handler* handler, std::string text) {
        session_channel script;
        script.kind = kMemorySession;
        // The text was passed by value, so it can get the carriage return that ends a script line.
        text += '\r';
        char* cursor = text.data();
        token_header header;
        playback_state state;
        // The handler runs twice: first it parses the text and writes a token into the memory
        // session, then it plays that token once its header has been read back. If any stage
        // fails, the later ones do not run and the result is false.
        return handler(kParseMode, &script, nullptr, &cursor, false) &&
               session_get_bytes(&script, &header, kTokenHeaderSize, kItemHeader) == kSessionRead &&
               handler(kPlayMode, &script, &header, as_cursor(&state), false);
    }
    // The parameters that it records.
    template <class Action>
    static std::vector<int16_t> Recorded(Action action) {
        session_channel script;
        script.kind = kMemorySession;
        {
            // Recording lasts for this block only, so it is over before the tokens are read.
            const RecordingInto recording(&script);
            action();
        }
        std::vector<int16_t> parameters;
        // Only headers are read, and skip_token passes over what follows each of them. The low
        // eight bits of the flags are the parameter number.
        for (token_header header; session_get_bytes(&script, &header, kTokenHeaderSize, kItemHeader) == kSessionRead;
             skip_token(&script, &header))
            parameters.push_back(static_cast<int16_t>(header.flags & 0xFF));
        return parameters;
    }
};

} // namespace

TEST_F(BrushSettings, AllComeBackFromTheBrushThatKeepsThem) {
    bdef.pen_type = PenMethod::GrainDigitalWetSubtractive; // these keep their own fringe
    for (const BrushSlider& slider : brush_sliders()) {
        SCOPED_TRACE(slider.script.number);
        // A quarter above the minimum, so that fields which keep whole numbers show it: from a
        // minimum of 2 the value is 2.25.
        const Fixed value = static_cast<Fixed>(slider.script.min) * kFixedOne + kFixedOne / 4;
        // Counts are kept as 16-bit integers and lose the fraction, so 2.25 comes back as 2. The
        // others are floats and may differ by rounding.
        const bool count = std::holds_alternative<int16_t BrushDefinitionRecord::*>(slider.field);
        set_brush_slider(slider, value);
        *slider.value = -1;
        // The global was spoilt with -1 just before, so a right value can only have come out of
        // the brush record.
        update_brush_globals();
        EXPECT_NEAR(*slider.value, count ? value & ~0xFFFF : value, value / 100000 + 1);
    }
    for (const BrushSwitch& setting : brush_switches())
        for (const bool on : {true, false}) {
            turn_brush_switch(setting, on);
            EXPECT_EQ(is_on(setting), on) << setting.parameter;
        }
}

TEST_F(BrushSettings, HaveWordsForTheirFlagsInBrushFiles) {
    // Only switches that are a bit of the behaviour flags need a word; those kept in a field of
    // their own are passed over.
    for (const BrushSwitch& setting : brush_switches())
        if (const auto* flag = std::get_if<uint32_t>(&setting.place)) {
            EXPECT_NE(Vocabularies::behavior_flags.format(static_cast<int32_t>(*flag)), "") << setting.function;
        }
}

TEST_F(BrushSettings, AreRecordedWhenTheSliderIsLetGo) {
    const BrushSlider& turn = slider_of_parameter(parameter_contact_angle_slider);
    global_contact_angle = kFixedOne;
    // Dragging already changes the brush, here to an angle of 1, but records nothing. A script
    // would otherwise get an entry for each step on the way.
    EXPECT_EQ(Recorded([&] { brush_slider_dragged(turn); }), std::vector<int16_t>{});
    EXPECT_EQ(bdef.contact_angle, 1);
    EXPECT_EQ(Recorded([&] { brush_slider_released(turn); }), std::vector<int16_t>{41});

    // The dabs are built anew at once.
    const BrushSlider& squeeze = slider_of_parameter(parameter_thinness_slider);
    global_thinness = kFixedOne / 2;
    // Letting go of this slider records two parameters, and the plan has the new thinness without
    // a separate build.
    EXPECT_EQ(Recorded([&] { brush_slider_released(squeeze); }), (std::vector<int16_t>{31, 33}));
    EXPECT_EQ(glbUmbrane.dab_plan->thinness, 0.5f);
}

TEST_F(BrushSettings, PlayFromScriptText) {
    // A number may be a percentage or a plain fraction: 50 percent is 0.5. The 500 further down
    // shows that a number far too large ends at the limit of 1.
    EXPECT_TRUE(Play(proc_clumpiness_slider, " 50 percent"));
    EXPECT_EQ(bdef.rand_rad, 0.5f);
    EXPECT_TRUE(Play(proc_oil_load_slider, " 0.25"));
    EXPECT_EQ(bdef.oil_load, 0.25f);
    EXPECT_TRUE(Play(proc_oil_clumpiness_slider, " 500"));
    EXPECT_EQ(bdef.oil_clumpiness, 1);
    EXPECT_TRUE(Play(proc_max_radius_slider, " 20"));
    EXPECT_EQ(bdef.radius, 20);
    EXPECT_FALSE(pdef_modified());
    // The size slider works on a logarithmic scale. Its global holds the natural logarithm of the
    // radius in fixed point, for 20 about 2.996 times 65536.
    EXPECT_NEAR(pdw_max_radius_log, std::log(20) * kFixedOne, 2);
    EXPECT_TRUE(Play(proc_radius_popup, " 3"));
    EXPECT_EQ(bdef.radius_animator, Animator::Angle);
    EXPECT_TRUE(brush_uses(BrushUse::SizeDirection));
    // One script value reaches three direction settings, and 0.5 in each makes the sum of 1.5.
    EXPECT_TRUE(Play(proc_v7_direction, " 50 percent"));
    EXPECT_EQ(bdef.direction_angle + bdef.direction_rank + bdef.direction_volume, 1.5f);
    EXPECT_TRUE(Play(proc_draw_to_popup, " 7"));
    EXPECT_EQ(draw_to_valueproc(), 2);
    // The menu's first choice selects colour, and the invert bit stands beside it in the mask.
    draw_to_changeproc(0);
    EXPECT_EQ(bdef.z_drawing_mask, DepthDrawingMask::DrawColor | DepthDrawingMask::Invert);
}

TEST_F(BrushSettings, AreTheSameFromScriptsAsByHand) {
    // The table comes from the same list as the sliders, with SLIDER defined to pair each
    // parameter number with its handler. A slider added to that list is tested here without
    // further work.
    constexpr std::pair<int16_t, script_handler*> kHandlers[] = {
#define SLIDER(name, ...) {parameter_##name, proc_##name},
#include "Source/brushcontrols/BrushSliders.inc"
#undef SLIDER
    };
    const BrushDefinition before = bdef;
    // Both ways have to start from the same brush, globals and dabs, or the comparison would show
    // what the way before left behind.
    const auto begin_again = [&] {
        bdef = before;
        update_brush_globals();
        standard_build_test();
    };
    for (const auto& [number, handler] : kHandlers) {
        const BrushSlider& slider = slider_of_parameter(number);
        // Three tenths of the way from the minimum to the maximum, for example 30 between 0 and
        // 100.
        const auto value = static_cast<Fixed>(std::lerp(slider.script.min, slider.script.max, 0.3) * kFixedOne);
        begin_again();
        set_brush_slider(slider, value);
        brush_slider_released(slider);
        const BrushDefinition by_hand = bdef;
        // This is a copy, because the engine's plan is built again before the script is played.
        const DabPlan built = *glbUmbrane.dab_plan;

        begin_again();
        session_channel script;
        script.kind = kMemorySession;
        // Writes the token straight into the session, without the slider, so that only the handler
        // can bring the value into the brush.
        rec_long_parameter_change_direct(&script, number, value);
        token_header header;
        playback_state state;
        ASSERT_TRUE(read_header(&script, &header));
        EXPECT_TRUE(handler(kPlayMode, &script, &header, as_cursor(&state), false)) << number;
        EXPECT_FALSE(bdef != by_hand) << number;
        EXPECT_TRUE(*glbUmbrane.dab_plan == built) << number;
    }
}

TEST_F(BrushSettings, SuitTheKindOfDab) {
    // A source that the new kind of dab cannot paint with is exchanged for one it can: the pattern
    // loses its opacity for the projection and becomes plain colour for the line airbrush.
    bdef.brush_source = BrushSource::PatternOpacity;
    set_dab_type(DabType::Projection);
    EXPECT_EQ(bdef.brush_source, BrushSource::Pattern);
    EXPECT_TRUE(brush_uses(BrushUse::Airbrush));
    EXPECT_FALSE(brush_uses(BrushUse::Angle));
    set_dab_type(DabType::LineAirbrush);
    EXPECT_EQ(bdef.brush_source, BrushSource::Color);
    // Without a captured dab there is nothing to build.
    set_dab_type(DabType::Circular);
    set_dab_type(DabType::Captured);
    // The refused choice leaves the kind that was set before.
    EXPECT_EQ(bdef.dab_type, DabType::Circular);
    // A brush saved as one kind may have nothing of what the others paint with.
    bdef.flow = bdef.spread = bdef.feature_size = 0;
    bdef.njitter = 0;
    // The zeros reach the globals too. Each change of kind below then has to raise what it paints
    // with above zero: flow and spread for the airbrush, feature size for liquid ink, and the
    // number of strokes for multi.
    update_brush_globals();
    set_dab_type(DabType::Airbrush);
    EXPECT_TRUE(bdef.flow > 0 && bdef.spread > 0);
    set_dab_type(DabType::LiquidInkAirbrush);
    EXPECT_GT(bdef.feature_size, 0);
    set_dab_type(DabType::Circular);
    set_stroke_type(StrokeType::Multi);
    EXPECT_GT(bdef.njitter, 0);

    // The scale is logarithmic: one step below its end the distance is e to the power of 10, about
    // 22026. At the end itself the tapering is switched off.
    set_resat_taper(kNeverRunsOut - 1);
    EXPECT_NEAR(bdef.resat_taper_dist, 22026, 1);
    EXPECT_TRUE(bdef.tapering_resat);
    set_resat_taper(kNeverRunsOut);
    EXPECT_FALSE(bdef.tapering_resat);
}
