/*
 * Turns the selected layers, a single layer's planes or the whole canvas by an angle. Turn holds
 * the geometry: it maps places, sets the new rectangles and fills the new planes, and the
 * reshaping functions apply it to layers or document. Menu commands get their angle from
 * AngleDialog or use a fixed one, scripts get it from a token, and both end in perform_rotate or
 * do_rotate_document. These two take degrees, while Turn and rotate_picture take radians. An angle
 * is recorded only when the work has succeeded.
 */
#include "Source/CanvasOps/Rotate.h"

#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Events/EventQueue.h"
#include "Source/CanvasOps/Engines/Shear.h"
#include "Source/CanvasOps/GeometryUndo.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/NewPlanes.h"
#include "Source/CanvasOps/OutlineDialog.h"
#include "Source/CanvasOps/Reshaping.h"
#include "Source/Colour/ColourState.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/SelectionState.h"

#include <numbers>

namespace {

constexpr int16_t kRotating = 100;
constexpr double kMostDegrees = 360;

double radians_of(double degrees) { return degrees * std::numbers::pi / 180; }

// One place comes to lie on another, and everything turns about it.
class Turn : public Reshaping {
public:
    Turn(double radians, Place from, Place to) : radians(radians), from(from), to(to) {
        // In floating point the cosine of 90 degrees comes out near 6e-17, not 0. Rounding makes
        // both values exactly 0, 1 or -1, so a quarter turn maps pixels without any drift.
        if (quarter_turns(radians)) sine = std::round(sine), cosine = std::round(cosine);
    }
    Place Map(Place at) const override {
        const double dx = at.x - from.x, dy = at.y - from.y;
        // As y grows downwards, the minus sign stands at y. With 90 degrees a place 10 to the
        // right of from, dx = 10 and dy = 0, comes to lie 10 above to.
        return {to.x + dx * cosine + dy * sine, to.y - dx * sine + dy * cosine};
    }
    // At other angles the turned picture leaves the corners of its new upright rectangle bare, and
    // Fill then has to work by cover.
    bool UncoversCorners() const override { return !quarter_turns(radians); }
    bool KeepsTexts() const override { return true; }

private:
    Rect NewBounds(const Rect& r, const cruiser&) const override {
        // The middle is mapped and a rectangle of the turned size laid about it, so the corners
        // need no mapping of their own.
        const Place size = turned_size(r, radians), middle = Map(centre_of(r));
        return rect_around(middle, reaching_evenly(middle.x, size.x), reaching_evenly(middle.y, size.y));
    }
    // One pixel more where whole pixels would otherwise have their middle beside it.
    static double reaching_evenly(double middle, double size) {
        // A side of 20 about 10.5 would run from 0.5 to 20.5. Here round(21) - 20 = 1 makes it 21,
        // from 0 to 21. About 10 the difference is 0 and it stays 20.
        return size + std::abs(std::fmod(std::round(2 * middle) - size, 2));
    }
    bool Fill(const picture* source, const plane_work& work) override {
        const bool is_page = source && source->is_document && work.plane == &picture::color_plane;
        // The page's own colour plane shows the background colour in its bare corners. Other
        // planes are filled with the constant value of the plane they come from.
        const uint32_t fill = is_page ? with_top_byte(back_rgb_color, kUnselected) : work.from->GetConstValue();
        // The new rectangle lies on whole pixels, so its centre can miss the mapped middle. The
        // difference goes to turn_plane as an offset, which keeps the picture where Map puts it.
        const Place middle = Map(centre_of(work.from_place)), reached = centre_of(work.to_place);
        const auto turn = [&](plane_work w) {
            w.by_cover = w.by_cover || is_page; // both colours cover there
            return turn_plane(w, radians, {middle.x - reached.x, middle.y - reached.y}, fill,
                              w.plane == &picture::digital_wet_plane);
        };
        return UncoversCorners() ? fill_by_cover(source, work, turn) : turn(work);
    }

    double radians, sine = std::sin(radians), cosine = std::cos(radians);
    Place from, to;
};

// Where the middle of pixels goes. A quarter turn that would lay them between others takes it half a pixel aside, and
// back when they are turned back.
Place turned_middle(Place middle, double radians) {
    // The middle of a rectangle is whole along an even side and ends in .5 along an odd one.
    const auto is_half = [](double at) { return at != std::floor(at); };
    const std::optional<int> quarters = quarter_turns(radians);
    if (!quarters || *quarters % 2 == 0 || is_half(middle.x) == is_half(middle.y)) return middle;
    // A layer 3 wide and 2 high about (1.5, 1) becomes 2 wide and 3 high, which needs a whole x
    // and a half y: it goes to (2, 1.5). Turned back from there, x is whole, so -0.5 brings it to
    // (1.5, 1) again.
    const double aside = is_half(middle.x) ? 0.5 : -0.5;
    return {middle.x + aside, middle.y + aside};
}

constexpr token_field kAngle[] = {
    {nullptr, kFloatField, 0, -kMostDegrees, kMostDegrees, {251, list_row::kSlider, 5}, false, "%6.2f"}};

void record(int16_t token, double degrees) {
    // kAngle reads a float at offset 0, so the address passed on must be that of a float, not of
    // the double.
    const auto angle = static_cast<float>(degrees);
    rec_fields(token, kAngle, &angle);
}

// With a rectangle, its outline shows the turn.
class AngleDialog : public OutlineDialog {
public:
    AngleDialog(UmbrEditArea& area, double degrees, const Rect& turned)
        : OutlineDialog(42, area), degrees(degrees), turned(turned), arrows(Dialog()) {
        if (!Dialog()) return;
        arrows.TrapUpDownArrow(kField, -kMostDegrees, kMostDegrees, 0.1);
        ShowField();
        ShowOutline();
    }
    double degrees;

private:
    static constexpr int16_t kField = 3;

    void ShowField() {
        PutDouble(kField, degrees);
        SelectDialogItemText(Dialog(), kField, 0, INT16_MAX);
    }
    void ShowOutline() {
        // The canvas command passes an empty rectangle and so gets the dialog without an outline.
        if (EmptyRect(&turned)) return;
        const Turn turn(radians_of(degrees), centre_of(turned), centre_of(turned));
        // The outline runs through the outermost pixels, and right and bottom lie one past them.
        const double left = turned.left, top = turned.top, right = turned.right - 1, bottom = turned.bottom - 1;
        Show({turn.Map({left, top}), turn.Map({right, top}), turn.Map({right, bottom}), turn.Map({left, bottom})});
    }
    void Drag(int, Place start) override {
        const Place centre = centre_of(turned);
        const auto direction = [centre](Place at) {
            return std::atan2(at.y - centre.y, at.x - centre.x) / radians_of(1);
        };
        const double before = degrees;
        Follow([&](Place at) {
            // With y downwards atan2 grows with the clock, so the change is subtracted: dragging
            // from the right of the centre (0) to above it (-90) adds 90. The remainder keeps the
            // result within -180 to 180 and swallows the jump of 360 where atan2 wraps round.
            // Measuring from the start of the drag keeps errors from adding up.
            degrees = std::remainder(before - (direction(at) - direction(start)), kMostDegrees);
            ShowOutline();
        });
        // The number is written once, after the drag, while the outline follows each move.
        ShowField();
    }
    DialogChoice OnEvent(int16_t item, const EventRecord& event) override {
        if (item != kField) return DialogChoice::None;
        arrows.HandleEvent(item, event);
        if (TypedNumber(kField, -kMostDegrees, kMostDegrees, &degrees)) ShowOutline();
        return DialogChoice::None;
    }
    bool OnOk() override {
        if (!GetDoubleIText(GetHandle(kField), &degrees, -kMostDegrees, kMostDegrees, true)) return false;
        // 270 becomes -90 here, so callers get the shortest way round.
        degrees = static_cast<float>(std::remainder(degrees, kMostDegrees)); // as the script keeps it
        return true;
    }

    Rect turned;
    EditControlHelper arrows;
};

std::optional<double> ask_angle(double degrees, const Rect& turned) {
    AngleDialog asking(*UmbrEditArea::GetCurrent(), degrees, turned);
    return asking.Run() ? std::optional(asking.degrees) : std::nullopt;
}

} // namespace

layer* rotate_picture(layer* source, double radians) {
    const ProgressScope progress(kRotating);
    const Place middle = centre_of(source->bounds);
    return Turn(radians, middle, turned_middle(middle, radians)).Planes(*source);
}

bool perform_rotate(double degrees) {
    canvas* doc = canvas::main_buffer;
    if (!doc || !std::isfinite(degrees)) return false;
    const double radians = radians_of(degrees);
    const Place centre = centre_of_selected(*doc, Counted::all_selected);
    // The half pixel aside serves pixels only. Shapes have none to line up, so they turn about
    // their exact centre.
    Turn turn(radians, centre, consists_of_shapes(doc->current_layer) ? centre : turned_middle(centre, radians));
    if (!reshape_selected(*doc, turn, token_rotate, kRotating)) return false;
    record(token_rotate, degrees);
    return true;
}

void do_rotate_document(double degrees) {
    canvas* doc = canvas::main_buffer;
    if (!doc || doc->frame_stack || !std::isfinite(degrees)) return;
    const Rect page = doc->bounds;
    const double radians = radians_of(degrees);
    const Place size = turned_size(page, radians);
    // Checked before the work begins, so a page that would be too large changes nothing.
    if (std::max(size.x, size.y) > kLargestSide) return void(stop_alert(kTooLargeMessage));

    const auto work = [&] {
        // The predicate accepts every layer, so the dialog is asked about all of them before any
        // plane is turned.
        if (!commit_layers_dialog([](const cruiser*) { return true; })) return false;
        GeometryChange change(*doc);
        // The middle of the old page goes to the middle of the new one, which starts at 0, 0. A
        // page 300 wide and 200 high turned by 90 takes (150, 100) to (100, 150).
        Turn turn(radians, centre_of(page), {size.x / 2, size.y / 2});
        if (!reshape_document(change, *doc, turn, token_canvas_rotate, kRotating)) return false;
        // The grids are given the old page's size, from the copy taken before the reshaping.
        doc->RotateGrids(radians, page.right, page.bottom);
        change.Finish();
        return true;
    };
    // The pause lasts as long as this if statement. What runs inside is not recorded, and the one
    // record below is made with the pause over.
    if (const RecordingPause pause; !all_or_nothing(*doc, L"Rotate Canvas", work)) return;
    record(token_canvas_rotate, degrees);
}

bool proc_rotate(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    float angle = 0;
    if (!handle_fields(token_rotate, kAngle, &angle, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) perform_rotate(angle);
    return true;
}

bool proc_canvas_rotate(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    float angle = 0;
    if (!handle_fields(token_canvas_rotate, kAngle, &angle, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) do_rotate_document(angle);
    return true;
}

void CMDRotate(const CMDParams&) {
    if (!UmbrEditArea::GetCurrent()) return;
    reshape_after_dialog(*canvas::main_buffer, L"Rotate", true, [] {
        const std::optional<double> degrees = ask_angle(0, selected_floaters_rect());
        // A cancelled dialog gives no angle, and the false tells reshape_after_dialog that nothing
        // was turned.
        return degrees && perform_rotate(*degrees);
    });
    set_last_effect(CMDRotate);
}

// A movie's frames keep their size. Only a script is refused without a word, as it may play on each frame.
static bool can_turn_canvas(const CMDParams& params) {
    constexpr int16_t kNotMovies = 586;
    const canvas* doc = canvas::main_buffer;
    if (!params.mayRun || !doc) return false;
    // The comma shows the alert and then yields false.
    return !doc->frame_stack || (stop_alert(kNotMovies), false);
}

void CMDRotateCanvas(const CMDParams& params) {
    if (!UmbrEditArea::GetCurrent() || !can_turn_canvas(params)) return;
    // The dialog opens with the angle of the view. That is kept as fixed-point radians, so it is
    // divided by kFixedOne first and then turned into degrees.
    const double of_view = std::remainder(canvas::main_buffer->angle / double{kFixedOne} / radians_of(1), kMostDegrees);
    if (const std::optional<double> degrees = ask_angle(of_view, {})) do_rotate_document(*degrees);
}
void CMDRotateCanvas90CW(const CMDParams& params) {
    // Three quarters against the clock are one quarter with it.
    if (can_turn_canvas(params)) do_rotate_document(270);
}
void CMDRotateCanvas90CCW(const CMDParams& params) {
    if (can_turn_canvas(params)) do_rotate_document(90);
}
void CMDRotateCanvas180(const CMDParams& params) {
    if (can_turn_canvas(params)) do_rotate_document(180);
}
