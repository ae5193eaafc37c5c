/*
 * Paints strokes automatically: the stored stroke scattered over the picture, or a photograph,
 * held as the clone source, rendered in smart or random strokes or simply copied.
 * AutoPainting::play finds the photograph and calls Run, which sets up brush and seed and goes on
 * to inner_auto_playback; the plain playback command enters there directly. From there
 * prepare_layer finds a layer to paint on, and auto_stroker puts all strokes into one undo step.
 * Brush, stored stroke and clone source are globals, so guard objects and scoped values borrow
 * them and give them back. Stroke count and seed are recorded, which lets a script repeat a run.
 */
#include "Source/autopainting/AutoPainter.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Events/EventQueue.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/PenType.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/ContentPaths.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Changes.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/AppleEventHandlers.h"
#include "Source/Shell/DocumentMenus.h"
#include "Source/Shell/EventLoop.h"
#include "Source/ToneEffects/EffectFrame.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourLayer.h"
#include "Source/autopainting/AutoPaintingPalette.h"
#include "Source/autopainting/SmartStrokes.h"
#include "Source/autopainting/StyleChoice.h"
#include "Source/autopainting/Underpainting.h"
#include "Source/brushcontrols/BrushSettings.h"
#include "Source/brushcontrols/ColourVariability.h"
#include "Source/brushcontrols/DabAndStrokeType.h"
#include "Source/strokes/SavedStrokes.h"
#include "Source/strokes/StrokeDriver.h"
#include "Source/strokes/StrokeLibrary.h"

// --- What a run borrows

BrushName current_brush_name() {
    return {CurrentBrushSelection::getCategoryKey(), CurrentBrushSelection::getVariantKey()};
}

// Changes the brush, or keeps the old one if that fails. When A is in use, B is asked for and the
// selection ends up at some C, it returns to A. An empty category means that no brush was named.
void use_brush_named(const BrushName& name) {
    const BrushName before = current_brush_name();
    if (name == before || name.category.empty()) return;
    goto_brush_by_key(name.category, name.variant);
    if (const BrushName now = current_brush_name(); now != name && now != before)
        goto_brush_by_key(before.category, before.variant);
}

// The switch has to be in the table, because the result of the search is used without a test.
static void let_brush_bend(bool on) {
    set_brush_switch(
        *std::ranges::find(brush_switches(), parameter_deformable_brush_check_box, &BrushSwitch::parameter), on);
}

// Keeps the brush from bending while the object lives. It remembers whether the brush bent at all,
// so a brush that was stiff before isn't made to bend afterwards.
StiffBrush::StiffBrush() : bends_(bdef.is_deformable_brush()) {
    if (bends_) let_brush_bend(false);
}

StiffBrush::~StiffBrush() {
    if (bends_) let_brush_bend(true);
}

// Copies the points because a run with random strokes loads its shape into stroke_array and then
// overwrites that for each stroke.
KeepStoredStroke::KeepStoredStroke() : points_(stroke_array, stroke_array + nstroke) {}

KeepStoredStroke::~KeepStoredStroke() {
    // Count and points come back first, since center_stroke works on the stroke they form.
    nstroke = static_cast<int16_t>(points_.size());
    std::ranges::copy(points_, stroke_array);
    center_stroke();
}

bool test_cancel() {
    EventRecord click; // may be over before anybody looks at the button
    // EventAvail only looks, so a click stays in the queue and is found again at the next call.
    // Run empties the queue when it is done.
    return GetCurrentButtonState() || EventAvail(mDownMask, &click) || CheckEventQueueForUserCancel() ||
           desktop_waits();
}

bool now_cloning() { return clone_source && brush_clones(); }

// --- The strokes

AutoPainting& AutoPainting::instance() {
    static AutoPainting painting;
    return painting;
}

// The flag tells a picture's own embedded photograph from another picture chosen as the clone
// source, for which this is false.
bool AutoPainting::currently_photopainting() {
    return canvas::main_buffer && clone_source && clone_source->flags & kCruiserCloneReference;
}

void AutoPainting::prepare_photograph() {
    rec_underpainting();
    if (!currently_photopainting()) return;
    canvas::main_buffer->UpdateEmbeddedCloneSource();
    if (clone_tracing) canvas::main_buffer->Invalidate();
}

// Renews the picture's photograph if it is marked as outdated. This waits while the photograph's
// own layer is the current one, and doesn't happen when the user has chosen another source.
void AutoPainting::follow_source_layer() {
    canvas& doc = *canvas::main_buffer;
    const bool goes_on = doc.current_layer && doc.current_layer->flags & kCruiserCloneReference;
    const bool is_wanted = !clone_source || currently_photopainting(); // not when another was chosen
    if (doc.IsEmbeddedCloneSourceInvalid() && !goes_on && is_wanted) doc.UpdateEmbeddedCloneSource();
}

static void invalidate_photographs() {
    for (const UmbrEditArea* area : windows_on_menu)
        area->GetCanvas()->InvalidateEmbeddedCloneSource();
}

// Marks the photographs of all listed windows as outdated, but at most the main picture's is
// renewed here; the rest stay marked.
void AutoPainting::prepare_photographs() {
    invalidate_photographs();
    if (!canvas::main_buffer) return;
    follow_source_layer();
    if (clone_tracing) canvas::main_buffer->Invalidate();
}

// Strokes for an area in pixels, reckoned per million of them. Half the full setting gives 25000,
// so 2000 by 1000 pixels get 50000. Below one hundredth the density stays at 500, which is also
// what one hundredth gives, so there is no jump.
float AutoPainting::NumberOfRandomStrokes(int width, int height) const {
    const float share = static_cast<float>(random.number_of_strokes) / kFixedOne;
    return (share < 0.01f ? 500 : std::min(share, 1.0f) * 50000) * (static_cast<float>(width * height) / 1e6f);
}

void AutoPainting::generateNextStroke() const {
    const double spread = random.randomness / double{kFixedOne};
    // Varies a value evenly by the spread to both sides: 1.0 with a spread of 0.25 gives 0.75 to
    // 1.25. Without variation it draws no random number, so the switches also decide how many
    // numbers a stroke uses up.
    const auto varied = [=](Fixed value, bool varies) {
        return (varies ? std::trunc(FixRand() * 2 * spread * value / kFixedOne) + value * (1 - spread) : value) /
               kFixedOne;
    };
    // Pressure, length and rotation draw in this order. A recorded seed repeats a run only as long
    // as the order stays the same.
    const double pressure = varied(random.pressure, random.random_pressure),
                 length = varied(random.length, random.random_length);
    // The angle is in radians. Length and angle together form one matrix that scales and turns:
    // length 2 and a quarter turn take the point (10, 0) to about (0, 20).
    const double angle = varied(random.rotation, random.random_rotation), along = length * std::cos(angle),
                 across = length * std::sin(angle);
    // Starts from shape_ each time and not from the last stroke, so that turns, scaling and
    // rounding don't add up.
    std::ranges::transform(shape_, stroke_array, [&](BrushSavePnt p) {
        // Both are read beforehand because p.x is overwritten before p.y is worked out.
        const double x = p.x, y = p.y;
        p.x = Truncate(along * x - across * y);
        p.y = Truncate(across * x + along * y);
        // Variation can raise the pressure above the full value, so it is capped.
        p.pressure = std::min(Truncate(p.pressure * pressure), kFixedOne);
        return p;
    });
}

bool AutoPainting::YeldToSpeedSettings() const {
    constexpr double kLongestPause = 30; // ticks
    // Full speed gives no pause, half speed 15 ticks and none at all 30, which is half a second.
    const auto pause = Truncate<uint32_t>((1 - speed / double{kFixedOne}) * kLongestPause);
    // Waits one tick at a time so that a click or key ends the pause early. Outside a run it
    // doesn't wait.
    for (uint32_t waited = 0; playing_ && waited < pause; ++waited) {
        if (test_cancel()) return false;
        Delay(1, nullptr);
    }
    return true;
}

bool AutoPainting::stopped(bool scripted) const {
    // Clicks and keys that test_cancel looks for don't end a scripted run, and there is no pause
    // for speed either.
    if (scripted) return test_abort() || IsAppleEventWaiting(kAEQuitApplication);
    // At full speed the pause ends without having looked for a cancel, hence the second test.
    return !YeldToSpeedSettings() || test_cancel();
}

namespace {

// A run with its settings. Of the stored stroke it is only told how often it was painted.
struct recorded_painting {
    // Must stay the first member: inner_auto_playback hands rec_fields the address of a bare count
    // together with kCount, which works only at offset 0.
    int32_t strokes = 0;
    int16_t mode = kSmartStrokes; // a StrokeMode
    int16_t levels = true;
    int32_t seed = 0;
    Str255 style = {}; // of smart strokes
    int16_t shape = 0;
    Fixed randomness = 0;
    int16_t varied = 0; // pressure 1, length 2, angle 4
    Fixed pressure = 0, length = 0, angle = 0, size = 0;
};
// The member's name is at the same time the field's name in scripts, so renaming a member changes
// what scripts have to say.
#define PAINTING_FIELD(name, type)                                                                                     \
    {                                                                                                                  \
#name, type, offsetof(recorded_painting, name), 1, 0, { 0, list_row::kNone }                                   \
    }
// Written out because the stroke count, unlike the others, has limits and a list row.
constexpr token_field kPainting[] = {{"strokes", kLongField, offsetof(recorded_painting, strokes), 0, 1e9, {615}},
                                     PAINTING_FIELD(mode, kShortField),
                                     PAINTING_FIELD(levels, kShortField),
                                     PAINTING_FIELD(seed, kLongField),
                                     PAINTING_FIELD(style, kStringField),
                                     PAINTING_FIELD(shape, kShortField),
                                     PAINTING_FIELD(randomness, kLongField),
                                     PAINTING_FIELD(varied, kShortField),
                                     PAINTING_FIELD(pressure, kLongField),
                                     PAINTING_FIELD(length, kLongField),
                                     PAINTING_FIELD(angle, kLongField),
                                     PAINTING_FIELD(size, kLongField)};

// The short form for plain playback: one nameless number, stored in the same struct so that one
// reader serves both forms.
constexpr token_field kCount[] = {{nullptr, kLongField, offsetof(recorded_painting, strokes), 0, 1e9, {615}}};

// To be called while the run's settings and seed are still in place. Copying takes precedence over
// smart strokes, and random strokes are what remains. Varied pressure and angle without length
// give 1 + 4 = 5.
void record_painting(int32_t strokes) {
    const AutoPainting& run = AutoPainting::instance();
    const RandomStrokes& random = run.random;
    recorded_painting done{.strokes = strokes,
                           .mode = run.source_copy     ? kCopySource
                                   : run.smart_strokes ? kSmartStrokes
                                                       : kRandomStrokes,
                           .levels = run.smart_settings,
                           .seed = run.Seed(),
                           .shape = random.shape,
                           .randomness = random.randomness,
                           .varied = static_cast<int16_t>(random.random_pressure | random.random_length << 1 |
                                                          random.random_rotation << 2),
                           .pressure = random.pressure,
                           .length = random.length,
                           .angle = random.rotation,
                           .size = random.brush_size};
    SetPascal(done.style, run.smart_style.name);
    rec_fields(token_stroke_auto_playback, kPainting, &done, true);
}

// The user's own settings come back afterwards. The picture's own photograph is the source, where it has one.
void play_painting(const recorded_painting& recorded) {
    AutoPainting& run = AutoPainting::instance();
    // Scripts can contain any number, so shares are brought into the range from 0 to 1. The angle
    // is exempt, since it isn't a share.
    const auto share = [](Fixed value) { return std::clamp(value, 0, kFixedOne); };
    const ScopedValue<AutoPaintingSettings> settings(
        run, {.source_copy = recorded.mode == kCopySource,
              .smart_strokes = recorded.mode == kSmartStrokes,
              .random_strokes = recorded.mode == kRandomStrokes,
              .smart_settings = recorded.levels != 0,
              .smart_style = smart_strokes_named(std::string(TextOf(recorded.style))),
              .random = {.shape = recorded.shape,
                         .randomness = share(recorded.randomness),
                         .random_pressure = (recorded.varied & 1) != 0,
                         .random_length = (recorded.varied & 2) != 0,
                         .random_rotation = (recorded.varied & 4) != 0,
                         .pressure = share(recorded.pressure),
                         .length = share(recorded.length),
                         .rotation = recorded.angle,
                         .brush_size = share(recorded.size)}});
    if (canvas* doc = canvas::main_buffer; doc->GetEmbeddedCloneSource()) doc->SwitchCloneSource(true);
    // The recorded count and seed make the run stop after as many strokes and draw the same random
    // numbers.
    run.play(AutoPainting::Recorded{recorded.strokes, recorded.seed});
}

// With the script's count, or as many as the settings ask for.
int32_t paint_at_random(const Rect& area, std::optional<int32_t> count) {
    const AutoPainting& painting = AutoPainting::instance();
    // Only a run varies the stroke. Plain playback repeats the stored one unchanged and merely
    // chooses its places.
    const bool varies = painting.isPlaying();
    // Without a count, the size of the clone source decides, if there is one, and otherwise that
    // of the area to be painted.
    const double wanted = count          ? *count
                          : clone_source ? painting.NumberOfRandomStrokes(clone_source->width, clone_source->height)
                                         : painting.NumberOfRandomStrokes(RectWidthOf(area), RectHeightOf(area));
    int32_t painted = 0;
    while (painted < wanted) {
        // Horizontal first, then vertical: the order within braces is fixed, so the same seed
        // gives the same places.
        const Fixed place[] = {area.left * kFixedOne + FixRand() * RectWidthOf(area),
                               area.top * kFixedOne + FixRand() * RectHeightOf(area)};
        // Has to come before play_stroke, which takes the points from stroke_array, and after the
        // place, to keep the sequence of random numbers.
        if (varies) painting.generateNextStroke();
        // A stroke that fails isn't counted, whereas one after which the user stops is. The result
        // is thus the number actually painted, and that is what gets recorded.
        if (!play_stroke(place, true, true, varies ? 3 : 1, 0)) break;
        ++painted;
        if (painting.stopped(count.has_value())) break;
    }
    return painted;
}

// An image hose can't paint without a nozzle. The user may open one here, and the answer depends
// on whether there is one afterwards, not on the button.
bool has_nozzle_if_needed() {
    constexpr int16_t kOpenOne = 136;
    if (bdef.stroke_type != StrokeType::ImageHose || structured_clone_source) return true;
    if (caution_alrt(kOpenOne) == 1) structured_clone_open();
    return structured_clone_source;
}

int32_t auto_stroker(canvas& doc, picture& target, const Rect& area, std::optional<int32_t> count) {
    // Without offsets, each spot takes its colour from the same spot of the source.
    if (now_cloning()) clone_delta_h = clone_delta_v = master_clone_delta_h = master_clone_delta_v = clone_awaiting = 0;
    if (!has_nozzle_if_needed()) return 0;
    const WaitCursor busy;
    if (!can_paint_or_say_why()) return 0; // which also makes the plane for depth
    // Strokes save the tiles that they touch into this one step, and open none of their own.
    start_undo_for_painting(token_stroke_auto_playback);
    undo_stack_entry* step = open_undo_step;
    // No step although undo is on means that it couldn't be opened, so nothing is painted that
    // couldn't be undone. With undo off, painting goes on without a step.
    if (!step && !doc.undo_off) return 0;
    const KeepUndoStep keep(step);
    const ScopedValue one_step(strokes_share_undo, true), playback(stroke_playback, true);
    const AutoPainting& painting = AutoPainting::instance();
    // Smart strokes belong to a run only. A null style stands for smart strokes without the smart
    // settings.
    const int32_t painted = painting.isPlaying() && painting.smart_strokes
                                ? DoSmartStrokes(painting.smart_settings ? &painting.smart_style : nullptr, count)
                                : paint_at_random(area, count);
    // Strokes may have reached beyond the layer's former mask bounds, so these are worked out anew
    // before the step is closed.
    if (auto* item = dynamic_cast<layer*>(&target)) recompute_mask_bounds(item, true);
    done_with_undo();
    return painted;
}

// Wet paint and ink need a layer of their kind; other brushes one of plain pixels.
bool prepare_layer(canvas& doc, bool scripted) {
    // Gives true when the brush can paint on what is current, having made or converted a layer
    // where needed. False means that the user was told or declined, or that the layer couldn't be
    // converted.
    constexpr int16_t kWetOnMask = 218, kInkOnMask = 625;
    const bool wet = bdef.is_wet_brush(), ink = bdef.is_liquid_ink_brush();
    const int16_t kind = wet ? CruiserKind::WaterColor : ink ? CruiserKind::LiquidInk : CruiserKind::Layer;
    if (wet || ink) {
        // Wet paint and ink can't go into a mask, except one of the image kind.
        if (doc.get_selected_mask() && doc.get_selected_mask()->kind != MaskKind::Image)
            return stop_alert(wet ? kWetOnMask : kInkOnMask), false;
        if (!doc.current_layer || doc.current_layer->kind != kind)
            (wet ? do_new_water_color_layer : do_new_liquid_ink_layer)(true, true);
    }
    // Null when the effect doesn't go to a layer; then there is nothing to convert.
    cruiser* item = is_selection_effect(&doc).on_layer ? doc.current_layer : nullptr;
    // An eraser may work on a watercolour layer directly; converting it to pixels would end its
    // being wet.
    const bool erases = bdef.is_eraser() && item && item->kind == CruiserKind::WaterColor;
    if (!item || item->kind == kind || erases || (item->kind == CruiserKind::Plugin && plugin_floater_locked))
        return true;
    // Groups are refused. Other layers are turned into pixels, by a script without asking and by
    // hand only after the dialog.
    return item->kind != CruiserKind::Group && (scripted ? commit_to_floater(item) : commit_to_floater_dialog(item));
}

// The clone source can also be the current pattern, which doesn't count as a photograph.
bool has_photograph() { return clone_source && clone_source != GetCurrentPatternFromLibrary(); }

// Asks for one when there is none.
bool find_photograph() {
    const CMDParams by_hand(0, 0, true);
    canvas* doc = canvas::main_buffer;
    // With no picture open, choosing an image has to supply the photograph as well, so the answer
    // is taken from the state afterwards.
    if (!doc) return CMDSourceImageSelectImage(by_hand), AutoPainting::currently_photopainting();
    // A picture that already has a photograph of its own, or a tutorial, uses itself; for others
    // the user is asked.
    if (!has_photograph())
        doc->GetEmbeddedCloneSource() || doc->isTutorial() ? doc->EmbedCloneSourceFromSelf()
                                                           : CMDSourceImageSelectImage(by_hand);
    if (!has_photograph()) return false;
    // Otherwise the strokes would go into the photograph's own layer, the very one they take their
    // colours from.
    if (doc->current_layer && doc->current_layer->flags & kCruiserCloneReference) deselect_floater(doc, true);
    return true;
}

// For a run, also while other cards than those for photographs show.
class PreparedPhotograph {
public:
    // Does nothing if the photographs were already being kept ready. In that case the destructor
    // doesn't mark them as outdated either.
    PreparedPhotograph() {
        if (!was_prepared_) AutoPainting::prepare_photographs();
    }
    ~PreparedPhotograph() {
        if (!was_prepared_) invalidate_photographs();
    }
    PreparedPhotograph(const PreparedPhotograph&) = delete;

private:
    // Must be declared before prepares_: members are initialised in this order, and prepares_ sets
    // the very flag that is read here.
    bool was_prepared_ = AutoPainting::instance().prepares_photograph;
    ScopedValue<bool> prepares_{AutoPainting::instance().prepares_photograph, true};
};

void copy_source(canvas& doc) {
    constexpr int16_t kUnderpainting = 342;
    Rect area = clone_source->whole();
    const Rect page = doc.whole();
    // Only the part that both cover is changed. If both start at the same corner, a source of 800
    // by 600 on a page of 1000 by 500 changes 800 by 500 pixels.
    SectRect(&area, &page, &area);
    const auto copy = [](const EffectPass& pass) {
        std::vector<uint32_t> source(pass.width());
        return change_rows(pass, {}, [&](int row, std::span<uint32_t> pixels) {
            clone_source->color_plane->pb_get(row, 0, pass.width(), source.data());
            std::ranges::transform(pixels, source, pixels.begin(), with_colour);
        });
    };
    apply_effect({kUnderpainting, copy}, {&doc, &doc, area});
}

} // namespace

// Serves plain playback as well as a run; isPlaying tells which. A count means that a script
// asked, which suppresses questions and the user's cancelling.
void inner_auto_playback(std::optional<int32_t> count) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    // Photographs are painted with the user's brush whatever tool is in hand.
    std::optional<ToolBrushInForce> tools_brush;
    // The optional keeps the tool's brush in force until the function returns; inside the branch
    // it would end at once.
    AutoPainting::instance().isPlaying() ? set_pen_type() : void(tools_brush.emplace());
    // Work done in here, such as making a layer, leaves no tokens. The whole playback is recorded
    // as one token further down, and a script would otherwise do those steps twice.
    const auto unrecorded = [&](auto work) {
        const RecordingPause one_token;
        return work();
    };
    // The buffer is fetched only after prepare_layer, which may have made another layer current.
    picture* target =
        unrecorded([&] { return prepare_layer(*doc, count.has_value()); }) ? get_drawing_buffer() : nullptr;
    if (!target) return;
    // Asked before painting and kept, so that locking and unlocking go together.
    const bool locks = target->kind == CruiserKind::Plugin;
    if (locks) pf_lock(target);
    const Rect area = doc->selection_active ? doc->effect_rect : doc->whole();
    const int32_t painted = unrecorded([&] { return auto_stroker(*doc, *target, area, count); });
    if (AutoPainting::instance().isPlaying())
        record_painting(painted);
    else
        rec_fields(token_stroke_auto_playback, kCount, &painted);
    if (locks) pf_unlock(target), plugin_floater_locked = false;
    inval_picture_rect(doc, nullptr);
    doc->dirty = true;
}

void do_auto_playback() { inner_auto_playback({}); }

// --- A run

void AutoPainting::Run(std::optional<Recorded> recorded) {
    const StiffBrush stiff;
    const KeepStoredStroke stored;
    const float radius = bdef.radius;
    // Smart strokes don't use the chosen shape or brush size; only random ones load the shape and
    // scale the radius. Half size makes a radius of 20 into 10, and it doesn't fall below 1.
    if (!smart_strokes) {
        open_stroke_resource(random.shape, false);
        shape_.assign(stroke_array, stroke_array + nstroke);
        bdef.radius = std::max(1.0f, radius * static_cast<float>(random.brush_size) / kFixedOne);
    }
    build_current_variant(false);
    start_rnd();
    // After start_rnd, so that a recorded seed replaces whatever seed a fresh run would have.
    if (recorded) seed = recorded->seed;
    seed_ = seed;
    // Both the random numbers and the brush start from the one seed, so neither may be left out if
    // a replay is to look the same.
    RIP::RRandomData::instance()->Reset(seed_);
    set_new_brush_seed(seed_);
    {
        // Ends with the block, so that the run no longer counts as playing while the brush is
        // being restored.
        const ScopedValue playing(playing_, true);
        show_auto_painting_state();
        MainDispatcher::HandleOldUpdateEvents();
        inner_auto_playback(recorded ? std::optional(recorded->strokes) : std::nullopt);
    }
    bdef.radius = radius;
    // The variant was built with the scaled radius and has to be built again for the user's own.
    build_current_variant(false);
    FlushEvents(mDownMask | mUpMask | keyDownMask | keyUpMask | autoKeyMask, 0); // they were meant to stop it
}

void AutoPainting::play(std::optional<Recorded> recorded) {
    // Events are handled during a run, so this can be called again before it has ended; a second
    // run would borrow brush and stroke from the first.
    if (playing_ || in_moveable_modal) return;
    if (find_photograph()) {
        const PreparedPhotograph prepared;
        if (source_copy) {
            copy_source(*canvas::main_buffer);
            // Copying has no strokes to count, and on replay the mode alone leads back here.
            record_painting(0);
        } else {
            set_clone_sample(true);
            Run(recorded);
        }
    }
    // Comes after PreparedPhotograph has gone and perhaps marked the photographs as outdated. The
    // picture is tested anew because this point is also reached when none was found.
    if (canvas::main_buffer) follow_source_layer();
    stop();
}

// Only brings the display up to date: playing_ has already been reset at the end of its block in
// Run.
void AutoPainting::stop() { show_auto_painting_state(); }

// --- Commands and scripts

void record_a_stroke() {
    stroke_record = true;
    stroke_playback = false;
    note_change(Change::commands);
    rec_token(token_stroke_record);
}

void CMDRecordStroke(const CMDParams&) { record_a_stroke(); }
void CMDAutoPlayback(const CMDParams&) { do_auto_playback(); }

// Records the resulting state rather than a toggle, so a script leads to the same state whatever
// was set before.
static void set_stroke_playback(bool on) {
    stroke_playback = on;
    note_change(Change::commands);
    rec_token(on ? token_stroke_playback : token_stroke_stop_playback);
}
void CMDTogglePlaybackStroke(const CMDParams&) { set_stroke_playback(!stroke_playback); }

COMMAND_HANDLER(stroke_record, record_a_stroke)
COMMAND_HANDLER(stroke_playback, [] { set_stroke_playback(true); })
COMMAND_HANDLER(stroke_stop_playback, [] { set_stroke_playback(false); })

bool proc_stroke_auto_playback(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                               bool alternate) {
    // While parsing, the argument tells whether this is the full form of a run; in other modes the
    // token's own flag does. The short form carries just the count.
    const bool is_run = mode == kParseMode ? alternate : header->flags & kAlternateToken;
    const std::span<const token_field> fields = is_run ? std::span<const token_field>(kPainting) : kCount;
    recorded_painting recorded;
    if (!handle_fields(token_stroke_auto_playback, fields, &recorded, mode, channel, header, cursor, alternate))
        return false;
    // In the other modes handling the fields was all there was to do.
    if (mode != kPlayMode) return true;
    // Cleared first, or an abort from earlier would make this playback count as failed.
    aborted = false;
    is_run ? play_painting(recorded) : inner_auto_playback(recorded.strokes);
    return !aborted;
}
