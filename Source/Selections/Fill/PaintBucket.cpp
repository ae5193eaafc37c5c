/*
 * Turns clicks and drags into fills of a mask, a layer or the canvas, and keeps the bucket's
 * settings in step with their controls. bucket_down picks the target and either fills at once, as
 * where a selection decides the area, or leaves the seed in drag for bucket_move and bucket_up,
 * which add a limiting rectangle. Both ways end in fill_and_record, which fills, writes the script
 * tokens, remembers what was poured and then gives hints. The setters change bucket or fill_with
 * and finish in init_bucket_palette, so the controls show the value that was really kept.
 */
#include "Source/Selections/Fill/PaintBucket.h"

#include "Platform/Controls/Controls.h"
#include "Platform/Drawing/Regions.h"
#include "Platform/Events/EventQueue.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Core/Rectangles.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogSliders.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/OneHint.h"
#include "Source/Document/Compositing/CompositedLoads.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PixelEdit.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/Framework/DataSource.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Playback.h"
#include "Source/Selections/Fill/FillApplication.h"
#include "Source/Selections/Fill/FillBitset.h"
#include "Source/Selections/Fill/SeedFill.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/Text/TextTool.h"
#include "Source/strokes/StrokeTrace.h"

namespace {

// The drag that limits a fill to a rectangle around its click.
struct {
    Point seed;
    // The rectangle last drawn. It may change only while the frame is hidden, or the old frame
    // would stay on the screen.
    Rect limit;
    bool shown = false;
} drag;

Point in_picture(const DocEvent& e) {
    Point p;
    e.area->window_point_to_picture_point(snapped_to_guides(e.canvas, e.localPoint), &p);
    return p;
}

// The frame is drawn by inverting, so a second drawing of the same rectangle takes it away.
// Drawing only when shown changes keeps these pairs whole; a call that asks for the present state
// does nothing.
void show_frame(const DocEvent& e, bool show) {
    if (std::exchange(drag.shown, show) != show) xor_frisket_rect(*e.area, &drag.limit);
}

// Asks before a fill between lines where there are none. On a layer a selection stops the colour, too.
bool may_fill_without_lines(const PixelTarget& target) {
    constexpr int16_t kBlankLayer = 36, kCanvas = 37;
    // The canvas is asked about whatever it holds, a layer only when it is blank and there is no
    // selection. Any answer but 1 gives up the fill.
    if (!target.as_layer()) return caution_alrt(kCanvas) == 1;
    const bool stops = !is_blank(*target.as_layer()) || is_selection(&target.document(), nullptr);
    return stops || caution_alrt(kBlankLayer) == 1;
}

// By colour, a click beside the selection fills what isn't selected, which a hint says.
bool fills_the_rest(const PixelTarget& target, WhatToFill what, Point seed) {
    const bool by_selection = what == WhatToFill::selection || what == WhatToFill::rectangle;
    return by_selection && !in_a_selection(&target.document(), seed);
}

// Between lines and on a channel it fills nothing, which the user is told.
bool is_beside_selection(canvas& doc, Point seed) {
    constexpr int16_t kNotSelected = 309;
    const bool limited = is_channel(doc.get_selected_mask()) || bucket.layer_to_fill == 1;
    // Without a selection there is no outside, so the fill goes on.
    if (!limited || !is_selection(&doc, nullptr) || in_a_selection(&doc, seed)) return false;
    show_hint(kNotSelected);
    return true;
}

// What was poured is even and ends where its colour does: a line whose colour is near it stays when the area gets
// another colour. Elsewhere that colour may lie between others that belong to it, as in a scan.
int16_t tolerance_at(const PixelTarget& target, Point seed) try {
    // Zero is considered only for a fill with antialias and without feather; other fills keep the
    // user's tolerance.
    if (bucket.feather || !bucket.antialias) return bucket.tolerance;
    uint32_t pixel = 0;
    target.read(seed.v, seed.h, std::span(&pixel, 1));
    // Pours of the clicked colour count when they were made with at least the present tolerance.
    // After a red pour at 32, a click on red with 32 or 20 goes on to the search below, while one
    // with 40 keeps 40.
    std::vector<poured_area> alike;
    std::ranges::copy_if(target.pixels().poured, std::back_inserter(alike), [=](const poured_area& area) {
        return area.colour == (pixel & kColourBits) && area.tolerance >= bucket.tolerance;
    });
    if (alike.empty()) return bucket.tolerance;
    // This search takes only pixels of exactly the clicked colour that connect to the click. If
    // the seed of an earlier pour lies among them, the click is in that same area and gets 0.
    FillRegion even({.target = target,
                     .limit = target.document().whole(),
                     .match = Match::exact_colour,
                     .only_paint = target.as_layer() != nullptr});
    even.flood_search(seed);
    const bool is_poured = std::ranges::any_of(alike, [&](const poured_area& area) {
        // Seeds are kept relative to the picture's offset, so a pour is found again after its
        // layer has moved.
        const Point seed = offset_point(area.seed, target.pixels().offset_h, target.pixels().offset_v);
        // The rectangle is tested first, so marks are looked up only within the region that was
        // found.
        return PtInRect(seed, &even.totrect) && even.is_marked(seed.h, seed.v);
    });
    return is_poured ? 0 : bucket.tolerance;
} catch (const std::bad_alloc&) { // the fill itself will say so
    return bucket.tolerance;
}

// It would show nothing there.
void pour_no_picture_on_itself(const canvas* doc) {
    if (fill_with == kFillCloneSource && clone_source && clone_source == doc) external_set_fill_with(kFillColour);
}

// Null for a ground that is even from corner to corner, like a toned page: who clicks that means all of it.
const cruiser* seen_at(canvas& doc, Point place) {
    const auto colour = [&doc](int x, int y) {
        return load_pixel_composited(&doc, static_cast<int16_t>(x), static_cast<int16_t>(y));
    };
    // Two opposite corners stand for the whole ground. When both match the clicked colour, the
    // null result turns off the later hint about another layer.
    const uint32_t here = colour(place.h, place.v);
    if (here == colour(0, 0) && here == colour(doc.width - 1, doc.height - 1)) return nullptr;
    return seen_most_in(doc, make_rect(place.v, place.h, place.v + 1, place.h + 1));
}

// Whether the colour went far beyond what was clicked, which then lies on another layer.
bool ran_out(const Rect& reached, const cruiser& clicked, const canvas& doc) {
    // If clicked spans 10 to 50 and the fill reached 0 to 60, their common part is 10 to 50 and
    // differs from reached, so the colour ran out. A fill from 20 to 40 did not.
    return reached == doc.whole() || common_part(reached, clicked.bounds) != reached;
}

// The blank test and the layer seen under the click are taken before the fill changes the pixels,
// and the hints come after it. A declined question or a failed fill leaves with nothing recorded.
// A null limit means the whole document.
void fill_and_record(const PixelTarget& target, Point seed, const Rect* limit) {
    constexpr int16_t kRestIsFilled = 291, kNothingStopsIt = 346;
    // Comes first because the source may change to plain colour, and the recorded options and the
    // list of pours go by it.
    pour_no_picture_on_itself(&target.document());
    const WhatToFill what = what_to_fill(target);
    if (what == WhatToFill::cel && !limit && !may_fill_without_lines(target)) return;
    const bool rest = fills_the_rest(target, what, seed);
    // A mask without a selection is also WhatToFill::region, so masks have to be ruled out
    // separately.
    const bool by_colour = what == WhatToFill::region && !target.mask();
    const bool was_blank = by_colour && target.as_layer() && is_blank(*target.as_layer());
    const cruiser* clicked = by_colour && !limit ? seen_at(target.document(), seed) : nullptr;
    Rect reached{};
    const int16_t wanted = bucket.tolerance, used = by_colour ? tolerance_at(target, seed) : wanted;
    {
        // The recorded options read bucket.tolerance, so they get the value this fill used,
        // perhaps 0. A played click doesn't go through tolerance_at and could spread further with
        // the user's own setting. That setting returns when the block ends.
        const ScopedValue tolerance(bucket.tolerance, used);
        if (!fillmain(target, what, seed, limit ? *limit : target.document().whole(), true, &reached)) return;
        rec_bucket_fill(seed, limit);
    }
    if (by_colour && fill_with == kFillColour) {
        picture& filled = target.pixels();
        // Keeps wanted and not used: if a second pour at 32 ran with 0 and left 0 here,
        // tolerance_at would pass over it, as 0 is below 32.
        filled.poured.push_back(
            {offset_point(seed, -filled.offset_h, -filled.offset_v), pBSR->color & kColourBits, wanted});
    }
    const OneHint first;
    tell_if_hidden(&target.pixels());
    if (rest) show_hint(kRestIsFilled);
    if (was_blank && !limit && !get_prefs_preserve_transparency()) show_hint_once(kNothingStopsIt);
    // The last hint needs a layer that was seen under the click, isn't the one filled and was
    // overrun by the colour.
    if (!clicked || clicked == &target.pixels() || !ran_out(reached, *clicked, target.document())) return;
    const std::vector<std::string> names{title_of(*clicked), target.document().getNameOnDisk().UTF8()};
    // Many fill a new layer on purpose.
    was_blank ? show_hint_seldom(LayerHint::SeenOnAnother, names) : show_hint(LayerHint::SeenOnAnother, names);
}

// Brings a control's value to a whole number from 0 to 255, halves rounded up: 12.5 gives 13, -3
// gives 0 and 300 gives 255. Clamping comes first, so the added half can't overflow.
int16_t whole_setting(Fixed value) {
    return static_cast<int16_t>((std::clamp(value, 0, 255 * kFixedOne) + kFixedOne / 2) >> 16);
}

// Edits its own copy in chosen; bucket stays as it was until paint_bucket_options takes the copy
// over after DoModal succeeds.
class OptionsDialog : public CDialogHandler {
public:
    OptionsDialog() : CDialogHandler(121, nullptr) {
        if (!Dialog()) return;
        constexpr int16_t kTitleWidth = 104;
        MakeSlider(kThreshold, 0, 1, chosen.mask_threshold, IndexedString(2, 75), percent_report_proc, kTitleWidth);
        AddHandler(kSwatch);
        SetControlValue(kLockOut, chosen.do_lockout);
    }

    // Initialised before the constructor's body runs, so the controls start from the present
    // settings.
    bucket_settings chosen = bucket;

private:
    enum Item : int16_t { kThreshold = 3, kSwatch, kTakeColour, kLockOut };

    void HandleItem(int16_t item) override { draw_colour_swatch(ItemArea(Dialog(), item), chosen.lockout_pix); }

    // Taking the foreground colour also turns the lock on. The checkbox is set after either item,
    // so it follows chosen and not the click itself.
    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        if (item == kLockOut) chosen.do_lockout = !chosen.do_lockout;
        if (item == kTakeColour) {
            chosen.do_lockout = true;
            chosen.lockout_pix = fore_rgb_color;
            RedrawItem(Dialog(), kSwatch);
        }
        SetControlValue(kLockOut, chosen.do_lockout);
        return DialogChoice::None;
    }
};

} // namespace

// The order decides: a selected channel wins over the current layer, and with nothing floating the
// canvas itself is the target. There is none without a document, for a group, or when the question
// about committing another kind of layer is declined.
std::optional<PixelTarget> bucket_target(canvas* doc) {
    if (!doc) return {};
    if (is_channel(doc->get_selected_mask())) return PixelTarget(*doc, *doc->get_selected_mask());
    if (!is_floating(doc)) return PixelTarget(*doc, *doc);
    cruiser* item = doc->current_layer;
    const bool plain = item->kind == CruiserKind::Layer && !static_cast<layer*>(item)->is_reference();
    if (item->kind == CruiserKind::Group || (!plain && !commit_to_floater_dialog(item))) return {};
    // Asked for afresh, since the commit may have put another layer in the place of item.
    return PixelTarget::Current(*doc);
}

// Between lines is tested first, so it wins over a selection, though not on a channel. Without a
// selection a channel gets region, too.
WhatToFill what_to_fill(const PixelTarget& target) {
    bool is_rect = false;
    if (!target.mask() && bucket.layer_to_fill == 1) return WhatToFill::cel;
    if (!is_selection(&target.document(), &is_rect)) return WhatToFill::region;
    if (target.mask()) return is_rect ? WhatToFill::channel_rectangle : WhatToFill::channel_selection;
    return is_rect ? WhatToFill::rectangle : WhatToFill::selection;
}

// Concerns fills by colour outside channels. A clear place on a layer is not locked, whatever
// colour its other bits hold, and the comparison leaves the top bytes out.
static bool is_locked_out(const PixelTarget& target, Point seed) {
    if (!bucket.do_lockout || target.mask() || what_to_fill(target) != WhatToFill::region) return false;
    uint32_t pixel = 0;
    target.read(seed.v, seed.h, std::span(&pixel, 1));
    const bool clear = target.as_layer() && top_byte(pixel) == kUnselected;
    return !clear && (pixel & kColourBits) == (bucket.lockout_pix & kColourBits);
}

bool bucket_down(const DocEvent& e) {
    constexpr int16_t kNotOnGroups = 219;
    Point seed = in_picture(e);
    scissor(e.canvas, &seed, 1); // beside the page it fills from the edge
    if (is_beside_selection(*e.canvas, seed)) return false;
    if (!is_on_chosen_text(e)) leave_text_to_paint(e.canvas);
    // Kept from before bucket_target, whose question may change the current layer. If it did, the
    // fill below happens at once, because no drag can follow.
    const cruiser* before = e.canvas->current_layer;
    // Tested ahead of bucket_target, which would give nothing for a group without telling the
    // user.
    if (before && before->kind == CruiserKind::Group && !is_channel(e.canvas->get_selected_mask()))
        return stop_alrt(kNotOnGroups), false;
    const std::optional<PixelTarget> target = bucket_target(e.canvas);
    if (!target || is_locked_out(*target, seed)) return false;
    const WhatToFill what = what_to_fill(*target);
    // After a question the button is up again.
    if ((what != WhatToFill::region && what != WhatToFill::cel) || before != e.canvas->current_layer) {
        fill_and_record(*target, seed, nullptr);
        return false;
    }
    // Also empties the limit and marks the frame as hidden, so nothing of an earlier drag is
    // carried over.
    drag = {seed, {}};
    Tessary::Umbrane::CCursor::set_cursor(kPlainCursor);
    return true;
}

// The rectangle is centred on the seed with the pointer at one corner: a seed at 100 and a pointer
// at 130 give 70 to 130 in that direction.
void bucket_move(const DocEvent& e) {
    const Point now = in_picture(e);
    Point mirrored;
    SetPt(&mirrored, 2 * drag.seed.h - now.h, 2 * drag.seed.v - now.v);
    Rect limit;
    Pt2Rect(now, mirrored, &limit);
    // The old frame goes before drag.limit changes, because only the same rectangle can undo it.
    show_frame(e, false);
    if (EmptyRect(&limit)) return;
    drag.limit = limit;
    show_frame(e, true);
}

// The target is worked out again, as drag keeps only the place and the limit. The frame has to go
// before the fill changes the pixels under it.
void bucket_up(const DocEvent& e) {
    show_frame(e, false);
    if (const auto target = bucket_target(e.canvas))
        fill_and_record(*target, drag.seed, limits_a_search(*e.area, drag.limit) ? &drag.limit : nullptr);
}

// --- Settings

// For layouts that show a control only with one kind of fill.
namespace Framework = Tessary::Umbrane::Framework;
static Framework::DataSource<bool> g_ColorFillVisibility(Framework::DataSourceNames::kCurrentColorFill, true),
    g_GradientFillVisibility(Framework::DataSourceNames::kCurrentGradienFill, false);

// Sends all the settings to their controls, whichever of them changed. Tolerance and feather are
// whole numbers in bucket and go out as Fixed, the reverse of whole_setting.
void init_bucket_palette() {
    g_ColorFillVisibility = fill_with == kFillColour;
    g_GradientFillVisibility = fill_with == kFillGradient;
    update_fixed_dispatcher(UpdateCategory::BucketColorFeather, bucket.feather * kFixedOne, false);
    update_fixed_dispatcher(UpdateCategory::BucketTolerance, bucket.tolerance * kFixedOne, false);
    update_bool_dispatcher(UpdateCategory::BucketAntialias, bucket.antialias, false);
    update_short_dispatcher(UpdateCategory::WhatToFill, bucket.layer_to_fill, false);
    update_short_dispatcher(UpdateCategory::FillWith, fill_with, false);
    update_void_dispatcher(UpdateCategory::FillPreview, false);
    update_void_dispatcher(UpdateCategory::FillSelector, false);
}

void set_bucket_tolerance(Fixed value) {
    bucket.tolerance = whole_setting(value);
    init_bucket_palette();
}

void set_bucket_color_feather(Fixed value) {
    bucket.feather = whole_setting(value);
    init_bucket_palette();
}

void toggle_bucket_antialias(bool on) {
    bucket.antialias = on;
    init_bucket_palette();
}

void external_set_what_to_fill(int16_t value) {
    bucket.layer_to_fill = value;
    init_bucket_palette();
}

void external_set_fill_with(int16_t value) {
    // The weave would come out as the clone source here, so take_options sets fill_with itself for
    // scripts.
    fill_with = std::clamp<int16_t>(value, kFillColour, kFillCloneSource);
    init_bucket_palette();
}

void reset_paint_bucket() {
    // The lock and the mask threshold are carried over; members not named fall back to their
    // defaults. The call after this also refreshes the palette for all of them.
    bucket = {
        .do_lockout = bucket.do_lockout, .lockout_pix = bucket.lockout_pix, .mask_threshold = bucket.mask_threshold};
    external_set_fill_with(kFillColour);
}

void paint_bucket_options() {
    OptionsDialog asking;
    if (!asking.DoModal()) return;
    bucket = asking.chosen;
    // Reads the threshold from bucket, so it has to follow the assignment.
    rec_mask_threshold();
}

// Who chooses a colour with the bucket in hand expects it to be poured; gradients may take it up.
void pour_chosen_colour() {
    const bool in_hand = Tessary::Umbrane::Tools::CToolSelector::CurrentTool() == ToolNumber::Fill;
    // Only the clone source and the weave give way to plain colour; a gradient stays.
    if (in_hand && !colours_are_lent && !global_pbs && fill_with > kFillGradient) external_set_fill_with(kFillColour);
}
