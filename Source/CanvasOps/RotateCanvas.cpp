// Turning the canvas with all that is on it.
#include "Source/CanvasOps/Flip.h"
#include "Source/CanvasOps/Resampling.h"
#include "Source/Colour/ColourState.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shell/Commands/CommandHandlers.h"

#include <numbers>

namespace {

// Angles go against the clock. The middle stays the middle.
class Turned : public NewPictures {
public:
    Turned(canvas& doc, double degrees) : NewPictures(doc) {
        const double quarters = degrees / 90, angle = degrees * std::numbers::pi / 180;
        cosine = std::cos(angle);
        sine = std::sin(angle);
        // A rounded pi leaves tiny remainders in the sine and cosine of quarter turns. Without
        // this step they would spoil the sizes and the steps from pixel to pixel.
        if (quarters == std::floor(quarters)) { // exactly
            cosine = std::round(cosine);
            sine = std::round(sine);
        }
        // The sides of the upright rectangle that just holds the turned page. 300 by 200 becomes
        // 200 by 300 at 90 degrees, and at 45 both sides are 500 * 0.7071 = 353.55, rounded to
        // 354.
        width = std::abs(doc.width * cosine) + std::abs(doc.height * sine);
        height = std::abs(doc.width * sine) + std::abs(doc.height * cosine);
        width = std::floor(width + 0.5);
        height = std::floor(height + 0.5);
    }
    // Must be asked before Apply: the sides are doubles, and NewPage casts them to int16_t without
    // a check.
    bool fits() const { return std::max(width, height) <= kLargestSide; }

private:
    void Move(double& x, double& y) const override {
        const double from_x = x - doc.width / 2.0, from_y = y - doc.height / 2.0;
        // Places are taken from the old middle, turned, and set down about the new middle. The
        // sine is negative at y because y grows downwards.
        x = width / 2 + cosine * from_x + sine * from_y;
        y = height / 2 - sine * from_x + cosine * from_y;
    }
    Rect NewPage() const override { return {0, 0, static_cast<int16_t>(height), static_cast<int16_t>(width)}; }
    void Convert(picture_database& from, const Rect& old_place, picture_database& to, const Rect& new_place,
                 Samples kind) const override {
        const double x = new_place.left + 0.5 - width / 2, y = new_place.top + 0.5 - height / 2;
        // This is the inverse of Move: where in the old plane the first new pixel lies, then the
        // step in old x and y for one column and for one row. The halves go from pixel numbers to
        // pixel middles and back. For 300 by 200 at 90 degrees x is -99.5 and y is -149.5, which
        // gives column 149.5 + 150 - 0.5 = 299 and row -99.5 + 100 - 0.5 = 0. The old top right
        // corner becomes the new top left one.
        const TurnedGrid grid{cosine * x - sine * y + doc.width / 2.0 - 0.5 - old_place.left,
                              sine * x + cosine * y + doc.height / 2.0 - 0.5 - old_place.top,
                              cosine,
                              sine,
                              -sine,
                              cosine};
        // Colours get an opaque background where the turned page does not reach. Other kinds of
        // samples get the constant value of their plane.
        const uint32_t background = kind == Samples::colours ? 0xFF000000 | back_rgb_color : from->GetConstValue();
        turn_pixels(from, RectHeightOf(old_place), RectWidthOf(old_place), to, RectHeightOf(new_place),
                    RectWidthOf(new_place), kind, grid, background);
    }

    double cosine, sine, width, height;
};

struct turn {
    float angle = 0;
};
constexpr token_field kTurn[] = {{nullptr, kFloatField, offsetof(turn, angle), 1, 0, {}, false, "%6.2f"}};

void Rotate(double degrees) {
    canvas* doc = canvas::main_buffer;
    // Whole turns drop out: 450 becomes 90, and 720 becomes 0, which the next line turns away. The
    // sign is kept.
    degrees = std::fmod(degrees, 360);
    if (!doc || doc->frame_stack || degrees == 0 || !make_all_plain(doc)) return;
    Turned turned(*doc, degrees);
    if (!turned.fits() || !turned.Apply(token_canvas_rotate)) return;
    const turn values{static_cast<float>(degrees)};
    rec_fields(token_canvas_rotate, kTurn, &values);
}

class AngleDialog : public CDialogHandler {
public:
    AngleDialog() : CDialogHandler(42, nullptr), arrows(Dialog()) {
        if (!Dialog()) return;
        arrows.TrapUpDownArrow(kAngle, -kMost, kMost, 0.1);
        PutDoubleIText(ItemText(Dialog(), kAngle), 0);
        SelectDialogItemText(Dialog(), kAngle, 0, 32767);
    }
    // Stays 0 until OnOk reads a number from the field.
    double answer = 0;

private:
    static constexpr int16_t kAngle = 3;
    static constexpr double kMost = 360;

    DialogChoice OnEvent(int16_t item, const EventRecord& event) override {
        if (item == kAngle) arrows.HandleEvent(item, event);
        return DialogChoice::None;
    }
    bool OnOk() override { return GetDoubleIText(ItemText(Dialog(), kAngle), &answer, -kMost, kMost, true); }

    EditControlHelper arrows;
};

} // namespace

void CMDRotateCanvas90CW(const CMDParams& params) {
    // 270 against the clock is a quarter with it.
    if (params.mayRun) Rotate(270);
}
void CMDRotateCanvas90CCW(const CMDParams& params) {
    if (params.mayRun) Rotate(90);
}
void CMDRotateCanvas(const CMDParams& params) {
    if (!params.mayRun || !canvas::main_buffer) return;
    // A cancelled dialog leaves this at 0, for which Rotate does nothing. The inner block ends the
    // dialog before the canvas is turned.
    double degrees = 0;
    {
        AngleDialog asking;
        if (asking.DoModal()) degrees = asking.answer;
    }
    Rotate(degrees);
}

bool proc_canvas_rotate(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    turn values;
    if (!handle_fields(token_canvas_rotate, kTurn, &values, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) Rotate(values.angle);
    return true;
}
