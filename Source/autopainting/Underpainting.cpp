/*
 * Changes the pixels of a document or a layer as a preview, which is then kept, as a rule with an
 * undo step, or taken back. Preview saves the old pixels and runs colour matching, hue shift,
 * tones, blur and edge in that order; ApplyEffect or ResetEffect ends it through Finish. In
 * between, pending_, saved_ and mBackup belong together: the target, the rectangle and its old
 * pixels. The settings sit in the base class, so that scripts can record and replace them without
 * overwriting that state. For the clone source, DoUnderpainting previews and applies in one go.
 */
#include "Source/autopainting/Underpainting.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/PicDB/DatabaseConversion.h"
#include "Source/CanvasOps/Engines/Feather.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Palettes/PaletteMode.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/MaskedPixels.h"
#include "Source/Selections/Reselect.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/ToneEffects/AdjustColours.h"
#include "Source/ToneEffects/CorrectColours.h"
#include "Source/autopainting/AutoPainter.h"
#include "Source/autopainting/SmartBlur.h"
#include "Source/autopainting/UnderpaintingControls.h"

CUnderpaintingMgr g_underpaint;

namespace {

// Amounts count as equal when they round to the same hundredth: 0.25 and 0.254 both give 25.
int percent_of(double value) { return RoundHalfEven(value * 100); }

} // namespace

// Both sides are rounded before they are compared, so 0.256 and 0.264 are equal (26 and 26), while
// 0.254 and 0.256 differ (25 and 26).
bool UnderpaintStyle::operator==(const UnderpaintStyle& other) const {
    using S = UnderpaintStyle;
    return std::ranges::all_of(
        std::array{&S::brightness, &S::contrast, &S::hue, &S::saturation, &S::value, &S::smartBlur},
        [&](double S::*field) { return percent_of(this->*field) == percent_of(other.*field); });
}

// Walks down the left side, along the bottom, up the right side and back along the top. Side n
// fills the points from 11n to 11n + 10, starting with its corner, so there are 44 points and a
// last one that closes the outline.
std::vector<CFixedPoint2> jagged_outline(const Rect& inner, int jag, double amount) {
    constexpr int kBetween = 10;
    // The step inwards for each side, in the order of the walk. These pairs are horizontal first,
    // whereas the corners below are given vertical first.
    constexpr int kInwards[4][2] = {{1, 0}, {0, -1}, {-1, 0}, {0, 1}};
    const Point corners[] = {
        {inner.top, inner.left}, {inner.bottom, inner.left}, {inner.bottom, inner.right}, {inner.top, inner.right}};
    CRandom random;
    // The seed comes from the amount alone, which makes the outline repeatable. The order of the
    // draws in the loop counts too: changing it changes the outline for a given amount.
    random.Reset(RoundHalfEven(65535 * amount));
    const auto fixed = [](float place) { return Truncate(place * double{kFixedOne} + 0.5); };
    // Filling with the first corner supplies the closing point, which the loops don't write.
    std::vector<CFixedPoint2> outline(4 * (kBetween + 1) + 1, {fixed(inner.left), fixed(inner.top)});
    for (int side = 0; side < 4; ++side) {
        const Point from = corners[side], to = corners[(side + 1) % 4];
        for (int i = kBetween; i >= 0; --i) {
            // Corners (i = 0) take no random number and stay exact. Points between them lie at
            // elevenths of the side: on a side 110 long, i = 3 is 30 from the corner, then moved
            // inwards, or outwards where aside is negative.
            const float along = static_cast<float>(i) / (kBetween + 1),
                        aside = i ? static_cast<float>(jag) * (random.URandom() - 0.5f) : 0;
            outline[side * (kBetween + 1) + i] = {fixed(from.h + along * (to.h - from.h) + aside * kInwards[side][0]),
                                                  fixed(from.v + along * (to.v - from.v) + aside * kInwards[side][1])};
        }
    }
    return outline;
}

static void make_new_jagged_selection(canvas* doc, const Rect& inner, int jag, double amount) {
    auto path = std::make_unique<frisket>();
    for (const CFixedPoint2& point : jagged_outline(inner, jag, amount))
        path->points.emplace_back(point.x, point.y);
    // The bounds need the finished list of points, and have to be worked out before the path is
    // handed over in the next call.
    frisket_bounds(path.get());
    make_lasso_selection(doc, std::move(path), SelectionStyle::replace);
}

// --- Settings

void CUnderpaintingMgr::SelectColorScheme(int16_t scheme) {
    // DoEffect prefers recorded colours to the scheme, so the user's choice would have no effect
    // if they stayed.
    mRecordedColours = {};
    if (std::exchange(mColorScheme, scheme) != scheme) AutoPainting::prepare_photograph();
}

void CUnderpaintingMgr::SetEdgeEffectType(int16_t type) {
    if (std::exchange(mEdgeType, type) != type) AutoPainting::prepare_photograph();
}

void CUnderpaintingMgr::SetEdgeAmount(double amount) {
    // The new amount is stored in any case. The photograph is prepared anew only if the amount
    // differs by hundredths and there is an edge to show it.
    if (percent_of(std::exchange(mEdgeAmount, amount)) != percent_of(amount) && mEdgeType != kNoEdge)
        AutoPainting::prepare_photograph();
}

bool CUnderpaintingMgr::DoEffectIfStyleChanged() {
    // mAppliedStyle is set by DoEffect, so this stays true until an effect has run with the new
    // style.
    if (mStyle == mAppliedStyle) return false;
    AutoPainting::prepare_photograph();
    return true;
}

// Follows the order of DoEffect: scheme, hue shift, then tones. Blur and edge are left out. It
// reads mStyle, so the chart can show settings that no picture has had yet.
std::array<uint32_t, kSampleSide * kSampleSide> CUnderpaintingMgr::SampleColours() const {
    std::array<uint32_t, kSampleSide* kSampleSide> colours = {
        0xE8E4DC, 0xA8C4E0, 0x7098C8, 0x405C90, 0xE8D080, 0xE0B090, 0xC87850, 0xA04038,
        0xB0C070, 0x70984C, 0x487050, 0x785880, 0xA8A098, 0x886848, 0x504038, 0x282830};
    MatchSample(colours, mColorScheme);
    const auto fixed = [](double amount) { return RoundHalfUp(amount * kFixedOne); };
    const HueShift shift({fixed(mStyle.hue), fixed(mStyle.saturation), fixed(mStyle.value)});
    // Fractions are cut off as in DoEffect: a brightness of 62.7 counts as 62. The curve has to be
    // set before the loop reads its levels.
    cc_rec curve{Truncate<int16_t>(mStyle.brightness), Truncate<int16_t>(mStyle.contrast)};
    set_bc_curve(curve);
    for (uint32_t& colour : colours) {
        uint16_t hsv[3];
        rgb2hsv2(colour, hsv);
        const CPixel shifted(shift.Shifted(hsv));
        // The three channels go through the same table and are packed with red highest and blue
        // lowest.
        colour = curve.levels[shifted.Red()] << 16 | curve.levels[shifted.Green()] << 8 | curve.levels[shifted.Blue()];
    }
    return colours;
}

// --- The preview

bool CUnderpaintingMgr::HasEdge() const { return mEdgeType != kNoEdge && percent_of(mEdgeAmount) > 0; }

// Copies mBackup over the saved rectangle, so something must be pending. Which pixels these are
// depends on the moment: the old ones, except in ApplyEffect, where the swap has left the preview
// in mBackup.
void CUnderpaintingMgr::PutBack() const {
    copy_database(mBackup, pending_->target->color_plane, &saved_, nullptr, false);
}

// Makes the target ready and saves what the effect may change. An earlier preview is taken back
// first, even on another target, so that effects don't pile up and the backup holds unaltered
// pixels. Returns false with nothing pending if there is no target.
bool CUnderpaintingMgr::InitEffect(canvas& doc) {
    if (pending_) {
        PutBack();
        PostEffect();
    }
    pending_.reset();
    // The clone source is treated as a whole, without asking for a target.
    const std::optional<EffectPass> pass =
        &doc == clone_source ? EffectPass{&doc, &doc, doc.whole()} : choose_effect_target(false);
    if (!pass) return false;
    // An edge also clears pixels outside the effect's area, so the whole target is saved for it.
    // The edge settings must therefore stay the same from here until DoEffect has run.
    saved_ = HasEdge() ? pass->target->whole() : pass->area;
    mBackup = scratch_plane(*pass->target);
    copy_database(pass->target->color_plane, mBackup, &saved_, nullptr, false);
    // Set last, because the lines above may run out of memory: Preview takes a pending effect to
    // mean that mBackup is complete and can be put back.
    pending_ = pass;
    return true;
}

// Each step works on the result of the one before, so their order shapes the picture. Neutral
// settings, 0 or, for the tones, 50, skip their step.
void CUnderpaintingMgr::DoEffect() {
    const UnderpaintStyle& s = mAppliedStyle = mStyle;
    // Colours recorded by a script come before the scheme, whose number may mean another document
    // here or none. Statistics equal to the default mean that nothing was recorded.
    if (mRecordedColours != ColourStatistics())
        MatchColourToPreset({mRecordedColours}, *pending_);
    else if (mColorScheme)
        DoColorMatch(*pending_, mColorScheme);
    if (s.hue != 0 || s.saturation != 0 || s.value != 0) shift_colours(*pending_, s.hue, s.saturation, s.value);
    if (s.brightness != 50 || s.contrast != 50) correct_tones(*pending_, Truncate(s.brightness), Truncate(s.contrast));
    if (s.smartBlur != 0) SmartBlur(*pending_, true, static_cast<float>(s.smartBlur));
    aborted = false;
    if (HasEdge()) DoEdgeEffect();
}

// Clears what lies outside a feathered shape, or outside the selection.
void CUnderpaintingMgr::DoEdgeEffect() {
    constexpr int kWidestFeather = 181;
    canvas* doc = pending_->doc;
    // The selections made below are only tools. The undo step for the whole effect is saved later,
    // in ApplyEffect.
    const ScopedValue no_undo(doc->undo_off, true);
    const EffectProgress progress(*pending_, {235, kTextList});
    const auto quietly = [&](double done, const auto& step) {
        {
            // Silences the step's own progress. The inner block ends this before Report, which
            // would otherwise be silenced as well.
            const ScopedValue one_window(wk_suppress_progress, true);
            step();
        }
        progress.Report(done);
    };
    // At full amount the border is a quarter of the shorter side. For 1000 by 800 and an amount of
    // 0.25 it is 50, which leaves an inner rectangle from 50 to 950 across and 50 to 750 down.
    const int border = RoundHalfEven(0.25 * mEdgeAmount * std::min(doc->width, doc->height));
    Rect inner = doc->whole();
    InsetRect(&inner, border, border);
    std::optional<frisket_backup> selection;
    quietly(0.2, [&] {
        // An active selection serves as the shape itself, whatever the edge type, and is kept for
        // restoring at the end.
        if (doc->selection_active)
            selection.emplace(doc);
        else if (mEdgeType == kRectangularEdge)
            make_new_rect_selection(doc, inner, false);
        else if (mEdgeType == kOvalEdge)
            make_new_oval_selection(doc, inner);
        else
            make_new_jagged_selection(doc, inner, border, mEdgeAmount);
    });
    quietly(0.5, [&] {
        // Jagged points may lie beside the inner rectangle and a user's selection may lie
        // anywhere, so the bounds are read from the selection. The rectangle and the oval were
        // made to fit inner.
        if (mEdgeType == kJaggedEdge || selection) inner = doc->selection_bounds;
        // A border of 200, as for a shorter side of 800 at full amount, is feathered by 181.
        feather_frisket_rendering(&inner, std::min(border, kWidestFeather) * kFixedOne, doc, false, true);
    });
    // The shape is what stays, so it is inverted for the clearing below. A layer is cleared
    // through the mask, a document is filled with its paper colour.
    quietly(0.7, [] { invert_selection(false); });
    quietly(0.9, [&] {
        if (pending_->on_layer())
            clear_floater_mask_frisket(pending_->target, &saved_, false);
        else
            fill_picture_rect_mask(doc, &saved_, doc->paper_color, false, false);
    });
    // The shape used here is dropped before the user's selection comes back, if there was one.
    quietly(1, [&] {
        if (!selection) do_selection_none(doc);
        clear_selection(doc);
        doc->selection_active = false;
        if (selection) selection->RestoreAndActivate();
    });
}

// Needed after an effect and after taking it back alike: in both cases the pixels have changed,
// and with them perhaps the extent of a layer.
void CUnderpaintingMgr::PostEffect() const {
    if (pending_->on_layer()) recompute_mask_bounds(static_cast<layer*>(pending_->target), true);
    inval_picture_rect(pending_->doc, nullptr);
    pending_->doc->dirty = true;
}

// True means that a preview now stands. Until this returns, working_ makes ApplyEffect and
// ResetEffect do nothing, should a step of the effect lead to them.
bool CUnderpaintingMgr::Preview(canvas& doc) {
    const ScopedValue working(working_, true);
    const RecordingPause unrecorded; // played back, its steps would change the document itself
    try {
        if (!InitEffect(doc)) return false;
        DoEffect();
    } catch (const std::bad_alloc&) {
        stop_alert(kNoMemoryMessage);
        // Without a pending effect the memory ran out before any new change, and there is nothing
        // to put back. Otherwise the effect may be half done, so the saved pixels return.
        if (!pending_) return false;
        PutBack();
        Finish();
        return false;
    }
    PostEffect();
    return true;
}

// Ends a preview whose pixels are already final, whether kept or taken back.
void CUnderpaintingMgr::Finish() {
    PostEffect();
    // Has to be read before pending_ is emptied.
    const bool of_source = pending_->doc == clone_source;
    pending_.reset();
    mBackup.release();
    // The clone source keeps its settings for the next time it is prepared. For other documents
    // everything returns to its default, so that the next preview starts from neutral settings.
    if (of_source) return;
    *this = {};
    show_underpainting_settings();
}

// The preview and the pixels before it change places twice, which needs no memory.
void CUnderpaintingMgr::ApplyEffect() {
    constexpr int16_t kUnderpainting = 342;
    if (!pending_ || working_) return;
    const ScopedValue working(working_, true);
    const EffectPass& pass = *pending_;
    // Now the picture holds the old pixels, which the undo step has to save, and mBackup holds the
    // preview. PutBack then brings the preview in again, and only after that is the step closed.
    swap_databases(pass.target->color_plane, mBackup, &saved_, nullptr);
    if (pass.on_layer())
        save_floating_for_undo(pass.doc, pass.target, &saved_, kUnderpainting);
    else if (!(pass.doc->flags & kCruiserCloneReference)) // nobody can undo there, and steps are few
        save_for_undo(pass.doc, &saved_, kUnderpainting);
    PutBack();
    done_with_undo();
    Finish();
}

void CUnderpaintingMgr::ApplyIfNeeded(bool force) {
    const canvas* doc = canvas::main_buffer;
    // A preview on a layer is kept once another layer or document is current; one on a document,
    // once another document is in front. Without a document in front nothing happens, even if
    // forced.
    if (doc && pending_ && (force || pending_->target != (pending_->on_layer() ? doc->current_layer : doc)))
        ApplyEffect();
}

void CUnderpaintingMgr::ResetEffect() {
    if (!pending_ || working_) return;
    PutBack();
    Finish();
}

void ApplyUnderpainting() { g_underpaint.ApplyEffect(); }
void ResetUnderpainting() { g_underpaint.ResetEffect(); }

// Does nothing unless the clone source is a document. If the preview fails, nothing is pending and
// ApplyEffect returns at once. The clone source stands in as the main document only inside the
// block, so the update at the end sees the usual one again.
void DoUnderpainting() {
    auto* source = dynamic_cast<canvas*>(clone_source);
    if (!source) return;
    if (AutoPainting::instance().prepares_photograph) {
        const ScopedValue current(canvas::main_buffer, source);
        const WaitCursor busy;
        g_underpaint.Preview(*source);
        g_underpaint.ApplyEffect();
    }
    update_void_dispatcher(UpdateCategory::CloneSource, true);
}

// --- In scripts

namespace {

struct recorded_underpainting {
    int16_t by_hand, colours, edge; // the first: whether it counts for such strokes, too
    Fixed amount, brightness, contrast, hue, saturation, value, blur;
    ColourStatistics picture; // whose colours these are, if any: its place among the windows says nothing elsewhere

    bool operator==(const recorded_underpainting&) const = default;
};
// Takes the keyword and the offset from the same member name, so renaming a member also changes
// the word used in scripts.
#define UNDERPAINTING_FIELD(name, type, min, max)                                                                      \
    {                                                                                                                  \
#name, type, offsetof(recorded_underpainting, name), min, max, { 0, list_row::kNone }                          \
    }
// Treats the statistics as doubles in a row: index 3 lies three doubles after the start. The order
// of the rows below must match the order of the members.
constexpr token_field picture_field(const char* keyword, size_t index) {
    const size_t offset = offsetof(recorded_underpainting, picture) + index * sizeof(double);
    return {keyword, kDoubleField, offset, 0, 255, {0, list_row::kNone}, true};
}
// The picture's fields must stay last, because rec_underpainting leaves them out by cutting the
// end of the table.
constexpr token_field kUnderpainting[] = {UNDERPAINTING_FIELD(by_hand, kShortField, 0, 1),
                                          UNDERPAINTING_FIELD(colours, kShortField, 0, INT16_MAX),
                                          UNDERPAINTING_FIELD(edge, kShortField, kNoEdge, kJaggedEdge),
                                          UNDERPAINTING_FIELD(amount, kFixedField, 0, 1),
                                          UNDERPAINTING_FIELD(brightness, kFixedField, 0, 100),
                                          UNDERPAINTING_FIELD(contrast, kFixedField, 0, 100),
                                          UNDERPAINTING_FIELD(hue, kFixedField, -1, 1),
                                          UNDERPAINTING_FIELD(saturation, kFixedField, -1, 1),
                                          UNDERPAINTING_FIELD(value, kFixedField, -1, 1),
                                          UNDERPAINTING_FIELD(blur, kFixedField, 0, 1),
                                          picture_field("lightness", 0),
                                          picture_field("lightness_spread", 1),
                                          picture_field("blue", 2),
                                          picture_field("blue_spread", 3),
                                          picture_field("red", 4),
                                          picture_field("red_spread", 5)};
constexpr size_t kPictureFields = 6;

// The values follow the order of the members of the struct. An amount of 0.25 becomes 16384.
recorded_underpainting current_underpainting() {
    const auto fixed = [](double amount) { return RoundHalfUp(amount * kFixedOne); };
    const UnderpaintStyle& style = g_underpaint.mStyle;
    return {AutoPainting::instance().prepares_photograph,
            g_underpaint.mColorScheme,
            g_underpaint.mEdgeType,
            fixed(g_underpaint.mEdgeAmount),
            fixed(style.brightness),
            fixed(style.contrast),
            fixed(style.hue),
            fixed(style.saturation),
            fixed(style.value),
            fixed(style.smartBlur),
            g_underpaint.mRecordedColours};
}

void use_underpainting(const UnderpaintingSettings& settings, bool by_hand) {
    // The cast limits the assignment to the settings, so a pending preview keeps its target and
    // backup. Preparing comes afterwards, as it reads the new settings.
    static_cast<UnderpaintingSettings&>(g_underpaint) = settings;
    AutoPainting::instance().prepares_photograph = by_hand;
    AutoPainting::prepare_photographs();
    show_underpainting_settings();
}

} // namespace

// Stores the colours of the document that the scheme names, since a script may be played where
// that document is missing. If there are none, the first 10 of the 16 fields are written.
void rec_underpainting() {
    if (!is_recording()) return;
    recorded_underpainting now = current_underpainting();
    if (now.picture == ColourStatistics()) now.picture = ColoursOfDocument(now.colours);
    const size_t left_out = now.picture == ColourStatistics() ? kPictureFields : 0;
    rec_fields(token_underpainting, std::span(kUnderpainting).first(std::size(kUnderpainting) - left_out), &now);
}

// Remembers the settings now and returns a function that brings them back. The settings are kept
// in full precision, while the comparison uses the form of scripts, so that nothing is prepared
// anew when nothing has changed.
std::function<void()> keep_underpainting() {
    const PaletteModeTabHandler& cards = PaletteModeTabHandler::instance();
    return [&cards, shown = cards.getPaletteMode(), own = UnderpaintingSettings(g_underpaint),
            wanted = current_underpainting()]() mutable {
        // The user may have turned to other cards while the script was held.
        if (cards.getPaletteMode() != shown)
            wanted.by_hand = cards.getPaletteMode() != PaletteModeTabHandler::kPainting;
        if (current_underpainting() != wanted) use_underpainting(own, wanted.by_hand != 0);
    };
}

bool proc_underpainting(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    const recorded_underpainting before = current_underpainting();
    recorded_underpainting read = before;
    // Fields that the script leaves alone keep their present values, but colours of a picture must
    // come from the script itself, or they would override its scheme.
    read.picture = {};
    if (!handle_fields(token_underpainting, kUnderpainting, &read, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode || read == before) return true;
    // Brings numbers from a script into range: a brightness of 120 becomes 100.
    const auto within = [](Fixed amount, double min, double max) {
        return std::clamp(amount / double{kFixedOne}, min, max);
    };
    const UnderpaintStyle style{within(read.brightness, 0, 100), within(read.contrast, 0, 100),
                                within(read.hue, -1, 1),         within(read.saturation, -1, 1),
                                within(read.value, -1, 1),       within(read.blur, 0, 1)};
    const int16_t edge = std::clamp<int16_t>(read.edge, kNoEdge, kJaggedEdge);
    use_underpainting({style, read.colours, read.picture, edge, within(read.amount, 0, 1)}, read.by_hand != 0);
    // Passes the settings on to a script being recorded while this one plays.
    rec_underpainting();
    return true;
}
