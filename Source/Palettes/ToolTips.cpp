/*
 * Decides when the pointer has rested long enough for a tip, finds the text for what lies under it
 * and opens a small window with that text. show_tool_tip walks the controls of a palette,
 * object_tool_tip composes the text of one, with notes on the brush and on why the control is dim,
 * and create_tool_tip measures, places and draws it. The tip on screen is kept in global_tool_tip,
 * which set_global_tool_tip fills and which IsDue reads and clears. Notes are joined with '\r', at
 * which create_tool_tip splits the text into lines.
 */
#include "Platform/Basics/Text.h"
#include "Platform/Windows/Help.h"
#include "Source/BrushLibrary/BrushCache.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/MethodControls.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/Document/Picture.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/Controls/Buttons.h"
#include "Source/Palettes/Controls/ScoreCards.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Program/Commands/CommandUpdates.h"
#include "Source/Program/Commands/KeysInTexts.h"
#include "Source/Program/Preferences.h"
#include "Source/Shell/Commands/CustomCommands.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/MenuBar.h"
#include "Source/brushcontrols/SizeOpacityGrain.h"
#include "Source/strokes/StrokeDriver.h"

#include <ranges>

static WindowRef global_tool_tip = nullptr;

bool get_tool_tips_on() { return prefs.tool_tips; }
WindowRef get_global_tool_tip() { return global_tool_tip; }

void set_global_tool_tip(WindowRef tip) {
    // A tip that is already held stays and the new one is not taken, so dispose of the old one
    // first.
    if (!global_tool_tip) global_tool_tip = tip;
}

void dispose_global_tool_tip() {
    // The variable is null before the window goes, so a second call does nothing.
    if (global_tool_tip) DisposeWindow(std::exchange(global_tool_tip, nullptr));
}

static bool picture_visited = false; // since the last press on a control

void end_press_on_control() { picture_visited = true; }

// Takes the events one after another. The first quiet one near place_ starts the clock in since_,
// and a later one finds the rest long enough: started at 100, it is too short at 110 and due at
// 111. Distance is measured from place_, where the rest began, and not from the previous event, so
// a slow drift ends the rest too. With tips off or in a moveable modal the state is left as it
// was.
bool ToolTipTimer::IsDue(const EventRecord& event) {
    constexpr uint32_t kRest = 10;
    if (!get_tool_tips_on() || in_moveable_modal) return false;
    constexpr int kBesidePress = 24;
    if (std::exchange(held_, false)) place_ = event.where; // what began there may have been a drag
    // After a press the pointer may stray by 24 before the press is forgotten.
    const int slop = pressed_ ? kBesidePress : slop_;
    const bool close = std::abs(event.where.h - place_.h) <= slop && std::abs(event.where.v - place_.v) <= slop;
    if (!close || event.what == mouseDown) {
        dispose_global_tool_tip();
        since_.reset();
        place_ = event.where;
        pressed_ = held_ = event.what == mouseDown;
        if (pressed_) picture_visited = false;
        return false;
    }
    // Beside a press nothing is due until end_press_on_control has been called. The usual slop and
    // a fresh rest apply from then on, because the press has cleared since_.
    if (pressed_ && !picture_visited) return false;
    pressed_ = false;
    if (!since_) since_ = event.when, place_ = event.where;
    if (event.when - *since_ <= kRest || global_tool_tip) return false;
    // If the caller ends up showing nothing, the next event starts a new rest, which can fall due
    // again.
    since_.reset();
    return true;
}

WindowRef create_popup_window(const Rect& global) {
    WindowRef window = nullptr;
    // The window gets no update events, so whoever opens it has to draw its contents at once. When
    // it can't be made the result is null.
    if (CreateNewWindow(kHelpWindowClass, kWindowNoUpdatesAttribute, &global, &window) == noErr) ShowWindow(window);
    return window;
}

// The lines are views into `text`, which must last through the call. The result is null when a
// menu is open, a help tag is shown, the text is empty or the window could not be made.
WindowRef create_tool_tip(const unsigned char* text, Point local, WindowRef window) {
    constexpr int kLineHeight = 13, kMarginH = 6, kMarginV = 3;
    if (in_modal_menu_state || IsHelpTagShown() || TextOf(text).empty()) return nullptr;
    std::vector<std::string_view> lines;
    int width = 0;
    for (const auto line : std::views::split(TextOf(text), '\r'))
        width = std::max(width, label_width(lines.emplace_back(line.begin(), line.end())));
    // Two lines, the wider one 100 across, make a box 32 high and 112 wide.
    const Rect size =
        make_rect(0, 0, kLineHeight * static_cast<int>(lines.size()) + 2 * kMarginV, width + 2 * kMarginH);
    // The tip hangs 5 to the right of the pointer and 20 below it. If it has to go above instead,
    // it ends 4 over the pointer: with the pointer at 700 and the bottom at 710, it moves up by 14
    // to 696.
    Rect place = global_rect(window, offset_rect(size, local.h + 5, local.v + 20));
    Monitors::instance().fitRectToScreen(place);
    // Pushed up from the screen's edge it would lie under the pointer.
    if (const Rect pointer = global_rect(window, make_rect(local.v, local.h, local.v + 1, local.h + 1));
        rects_overlap(place, pointer))
        place = offset_rect(place, 0, pointer.top - 4 - place.bottom);
    const WindowRef tip = create_popup_window(place);
    if (!tip) return nullptr;
    // The drawing below goes to the current port, which has to be the tip's own.
    const PortGuard port(GetWindowPort(tip));
    Look::helpTag(size);
    for (int top = kMarginV; const std::string_view line : lines) {
        draw_value(line, make_rect(top, kMarginH, top + kLineHeight, size.right));
        top += kLineHeight;
    }
    return tip;
}

// In kTextList: why a control is dim, and what can be done about it.
namespace DimBecause {
// The numbers are indexes in that list, and a name without one follows the name above it:
// ColourFromPhoto is 242, NotThisLayer 255. A name put in between shifts those after it up to the
// next number that is written out.
enum : int16_t {
    None = 0,
    OneColour = 241,
    ColourFromPhoto,
    NotThisBrush = 252,
    NoPicture,
    NoLayer,
    NotThisLayer,
    GridHidden = 259,
    NoRandomStrokes,
    NoShape,
    TextHasItsOwn = 284,
    NothingToFollow = 313,
    TurnedByWheel = 394,
};
}

static int16_t dim_on_card(int16_t card) {
    const canvas* doc = canvas::main_buffer;
    switch (card) {
    case CardNumber::Layers:
        // The picture is tested first, since without one there is no current layer to ask for.
        return !doc ? DimBecause::NoPicture : !doc->current_layer ? DimBecause::NoLayer : DimBecause::NotThisLayer;
    case CardNumber::GoldenSection:
    case CardNumber::LayoutGrid:
        return DimBecause::GridHidden;
    case CardNumber::RandomStrokes:
        return DimBecause::NoRandomStrokes;
    case CardNumber::General:
    case CardNumber::Size:
    case CardNumber::Cloning:
        return DimBecause::NotThisBrush;
    default:
        // This is a range of numbers, so a card numbered between Well and Airbrush gets this
        // reason as well.
        return card >= CardNumber::Well && card <= CardNumber::Airbrush ? DimBecause::NotThisBrush : DimBecause::None;
    }
}

static int16_t dim_in_bar(int16_t state) {
    enum { kLayerAdjuster = 7, kGoldenSection = 18, kLayoutGrid = 19, kShapeSelection = 23 };
    return state == kLayerAdjuster                           ? DimBecause::NoLayer
           : state == kGoldenSection || state == kLayoutGrid ? DimBecause::GridHidden
           : state == kShapeSelection                        ? DimBecause::NoShape
                                                             : DimBecause::None;
}

// The more special reason wins: first the control's own category, then a current text layer, then
// the card, and the state in the bar only for a control without a card. A "Brush Angle" that the
// wheel doesn't turn falls through to the later tests.
static int16_t dim_because(const palette_obj& control) {
    const std::string& category = control.names().update_category;
    if (category == "Toggle Align to Path") return DimBecause::NothingToFollow;
    if (category == "Brush Angle" && bdef.angle_animator == Animator::Wheel) return DimBecause::TurnedByWheel;
    if (category == "Current Mixer Tool") return DimBecause::OneColour;
    if (category == "Current Color" || category == "Background Color") return DimBecause::ColourFromPhoto;
    const cruiser* layer = canvas::main_buffer ? canvas::main_buffer->current_layer : nullptr;
    if (layer && layer->kind == CruiserKind::Text &&
        (category == "Floater Opacity" || category == "Floater Composite Method"))
        return DimBecause::TextHasItsOwn;
    if (control.card) return dim_on_card(control.card->card_number);
    return control.state ? dim_in_bar(control.state->id) : int16_t{DimBecause::None};
}

// On a line of its own, where it doesn't show by itself.
static std::string reason_to_be_dim(const palette_obj& control) {
    if (control.IsEnabled()) return {};
    const std::string& command = control.names().command_name;
    // The command name is tried as a function, then as a command, and dim_because is asked only if
    // both have nothing to say. Their answers are UTF-8 and need converting, unlike the strings of
    // the list.
    std::string fact = reason_against_function(command);
    if (fact.empty()) fact = reason_against_command(command); // on a palette of the user's own
    if (!fact.empty()) return '\r' + MacRomanFromUTF8(fact);
    const int16_t reason = dim_because(control);
    return reason ? '\r' + IndexedString(kTextList, reason) : "";
}

// Neither the variant's name nor its picture shows that it keeps changes, nor a number how soon the paint covers.
static std::string note_on_brush(const palette_obj& control) {
    constexpr int16_t kChanged = 239, kBuildsUp = 357;
    const std::string& category = control.names().update_category;
    const bool smudges = get_methods_category() == MethodCategory::Drip;
    // The order decides for "Brush Opacity": a brush in the Drip category gets the note on
    // smudging even if it builds up too. A note of 0 adds no line.
    const int16_t note = category == "Current Variant" && brush_is_changed() ? kChanged
                         : category != "Brush Opacity"                       ? int16_t{0}
                         : smudges                                           ? kSmudgesAtZero
                         : brush_builds_up()                                 ? kBuildsUp
                                                                             : int16_t{0};
    return note ? '\r' + IndexedString(kTextList, note) : "";
}

// An empty result makes show_tool_tip try the controls before this one. The cases that return have
// their whole text; those that break go on to the end, where the control's name stands in for a
// missing tip and the notes are added.
std::string object_tool_tip(palette_obj* control, Point where) {
    using Tessary::Umbrane::Commands::CCustomPalCommand;
    std::string own = control->names().tool_tip;
    switch (control->type) {
    case ControlType::MaskedPicture: {
        const PicView pic(static_cast<masked_24_bit_object*>(control)->picture.get());
        Point at;
        SetPt(&at, where.h - control->hit_rect.left, where.v - control->hit_rect.top);
        // A top byte of 255 means that the mask leaves this pixel out, so the tip is left to
        // another control. The bounds are tested before the pixel is read, as the point may lie
        // outside the picture.
        if (const Rect all = pic.bounds(); PtInRect(at, &all) && pic.row(at.v)[at.h] >> 24 == 255) return {};
        break;
    }
    case ControlType::PictureButton:
        if (const auto* command = dynamic_cast<CCustomPalCommand*>(control->command.get());
            command && !command->GetToolTip().empty())
            own = command->GetToolTip();
        break;
    case ControlType::PushButton: // on a palette of the user's own, where a name like "None" says little
        if (dynamic_cast<CCustomPalCommand*>(control->command.get())) {
            constexpr int16_t kHowItMoves = 266;
            return MacRomanFromUTF8(MenusBefore(control->names().command_name)) + control->name + '\r' +
                   IndexedString(kTextList, kHowItMoves) + reason_to_be_dim(*control);
        }
        break;
    case ControlType::DrawingArea:
        if (CPalettedBuddy* buddy = static_cast<quickdraw_rect_object*>(control)->buddy.get()) {
            Str255 text = {};
            // False means no tip at this place, even if the control has a text of its own. True
            // with an empty `text` leaves that text to stand alone.
            if (!buddy->OnToolTip(control->hit_rect, where, text)) return {};
            // The item's name, and below it what can be done with it.
            if (text[0]) own = display_string(std::string(TextOf(text))) + (own.empty() ? own : '\r' + own);
        }
        break;
    case ControlType::CheckBox: // its name stands beside it
        // Returning here keeps the name from standing in for an empty tip.
        return own + reason_to_be_dim(*control);
    case ControlType::ScoreCard: {
        constexpr int16_t kCommands = 110, kOpensAlone = 243;
        const auto* card = static_cast<score_card_object*>(control);
        const Rect button = card->menu_button();
        if (PtInRect(where, &button)) return IndexedString(kTextList, kCommands);
        return card->OpensAlone(where) ? IndexedString(kTextList, kOpensAlone) : "";
    }
    case ControlType::Label: {
        constexpr int16_t kTurnsByCorner = 372;
        const bool is_angle = control->names().update_category == "Text Angle Indicator";
        return is_angle ? IndexedString(kTextList, kTurnsByCorner) : "";
    }
    case ControlType::ScrollBar:
    case ControlType::MenuBar:
    case ControlType::Browser:
        return {};
    }
    // With this text a control stays silent; an empty one would bring up its name.
    if (own == "(none)") return {};
    return (own.empty() ? control->name : own) + note_on_brush(*control) + reason_to_be_dim(*control);
}

// A field's name is a label before it.
static palette_obj* field_of(palette_obj* label, palette_obj* next) {
    // `next` is the control that follows `label` in the list. The callers walk backwards, so it is
    // the one they have just passed.
    return label->type == ControlType::Label && next && next->name == label->name ? next : label;
}

// The control there, or the one whose name is there: a slider takes no clicks on its name, but tells what it means.
static palette_obj* control_or_name_at(palette_obj* control, Point where) {
    // What FindObject gives goes first. Beyond this line the point lies within draw_rect, but on
    // nothing that FindObject reports.
    if (palette_obj* found = control->FindObject(where); found || !PtInRect(where, &control->draw_rect)) return found;
    if (const auto* icon = dynamic_cast<const rect_rb_icon_object*>(control); icon && !icon->shows()) return nullptr;
    const auto* card = dynamic_cast<const score_card_object*>(control);
    if (!card) return control;
    if (!card->Visible() || card->closed) return nullptr;
    palette_obj* next = nullptr;
    // Walked from the end, so that `next` is the follower of `inner`. Controls with a state_id
    // other than 0 don't answer here.
    for (palette_obj* inner : card->controls.Backwards()) {
        if (inner->state_id == 0 && PtInRect(where, &inner->draw_rect)) return field_of(inner, next);
        next = inner;
    }
    return nullptr;
}

WindowRef show_tool_tip(palette* p, Point where) {
    const std::vector<palette_obj*> controls = p->shown_controls();
    palette_obj* next = nullptr;
    // The last control is asked first, and one without text lets those before it answer.
    for (palette_obj* control : std::views::reverse(controls)) {
        palette_obj* found = control_or_name_at(control, where);
        if (found) found = field_of(found, next);
        next = control;
        const std::string text = found ? object_tool_tip(found, where) : "";
        // The first text ends the search, even when create_tool_tip returns null. The window is
        // not entered in global_tool_tip here; that is left to the caller.
        if (!text.empty()) return create_tool_tip(PStr(WithKeysInForce(display_string(text))), where, p->window);
    }
    return nullptr;
}
