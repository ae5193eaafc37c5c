// The Resize command: a new width, height and resolution, always in proportion.
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/Controls.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Menus/Menus.h"
#include "Source/CanvasOps/Scale.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/LengthUnits.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Preferences.h"

namespace {

constexpr int16_t kPixels = LengthUnit::Pixels, kPercent = LengthUnit::Percent;
// Centimetres to an inch: 300 pixels per inch show as about 118.11 per centimetre.
constexpr double kPerInch = 2.54;

// The order is relied upon. Each unit menu follows its field, so item - 1 leads back to it, and
// the labels 10, 11 and 12 stand for the fields 3, 5 and 7. The units of the old size likewise
// follow their numbers.
enum Item : int16_t {
    kWidth = 3,
    kWidthUnit,
    kHeight,
    kHeightUnit,
    kResolution,
    kResolutionUnit,
    kConstrain,
    kFirstLabel,
    kLastLabel = 12,
    kOldBox,
    kOldTitle,
    kNewBox,
    kNewTitle,
    kOldWidth = 18,
    kOldHeight = 21,
    kOldResolution = 24
};

// Lives longer than the dialog, so the next one opens with the last choice, even after a cancel.
bool keep_pixels = true; // the resolution changes instead

// The wanted result is held in per_inch and pixels_wide, both unrounded. Typing changes these two,
// and ShowAll derives the other fields from them, the height through the document's proportion.
class ResizeDialog : public CDialogHandler {
public:
    explicit ResizeDialog(canvas& doc)
        : CDialogHandler(62, nullptr), doc(doc), arrows(Dialog()), per_inch(doc.resolution), pixels_wide(doc.width) {
        if (!Dialog()) return;
        // Stored units may lie outside the menu's range, so they are clamped before they select an
        // entry.
        width_unit = height_unit = std::clamp<int16_t>(static_cast<int16_t>(prefs.units), kPixels, LengthUnit::End - 1);
        resolution_unit = std::clamp<int16_t>(doc.units[3], 1, 2);
        SetControlValue(kWidthUnit, width_unit);
        SetControlValue(kHeightUnit, height_unit);
        SetControlValue(kResolutionUnit, resolution_unit);
        SetControlValue(kConstrain, keep_pixels);
        constexpr double kLeast = 0.2, kMost = 10000;
        arrows.TrapUpDownArrow(kWidth, kLeast, kMost, 1.0, &width_unit, &per_inch);
        arrows.TrapUpDownArrow(kHeight, kLeast, kMost, 1.0, &height_unit, &per_inch);
        arrows.TrapUpDownArrow(kResolution, kLeast, kMost, 1.0);
        for (const int16_t box : {kOldBox, kNewBox})
            AddHandler(box);
        ShowAll();
        SelectDialogItemText(Dialog(), kWidth, 0, 32767);
    }

    // From 1600 to 800 pixels wide gives 0.5. With the pixels kept it is exactly 1, whatever the
    // resolution.
    double Scale() const { return keep_pixels ? 1 : pixels_wide / doc.width; }
    double PerInch() const { return per_inch; }

private:
    void HandleItem(int16_t item) override { FrameTitledBox(item, true); }

    DialogChoice OnEvent(int16_t item, const EventRecord& event) override {
        switch (item) {
        case kWidth:
        case kHeight:
            // The event has to reach the field first, since TakeLength reads the text that it
            // leaves.
            arrows.HandleEvent(item, event);
            TakeLength(item == kWidth);
            break;
        case kResolution:
            arrows.HandleEvent(item, event);
            TakeResolution();
            break;
        case kWidthUnit:
        case kHeightUnit:
            (item == kWidthUnit ? width_unit : height_unit) = GetControlValue(ItemControl(Dialog(), item));
            // A new unit only shows the same size differently: 600 pixels at 300 per inch turn
            // into 2 inches.
            ShowAll();
            break;
        case kResolutionUnit:
            resolution_unit = GetControlValue(ItemControl(Dialog(), item));
            ShowAll();
            break;
        case kConstrain:
            keep_pixels = !keep_pixels;
            SetControlValue(kConstrain, keep_pixels);
            // Going back to kept pixels drops what was typed, the resolution included. Switching
            // them off changes no number.
            if (keep_pixels) {
                pixels_wide = doc.width;
                per_inch = doc.resolution;
            }
            ShowAll();
            break;
        default:
            if (item >= kFirstLabel && item <= kLastLabel)
                SelectDialogItemText(Dialog(), static_cast<int16_t>(kWidth + 2 * (item - kFirstLabel)), 0, 32767);
        }
        // Who has clicked the way to a unit types its number next.
        if ((item == kWidthUnit || item == kHeightUnit || item == kResolutionUnit) && event.what == mouseDown)
            SelectDialogItemText(Dialog(), static_cast<int16_t>(item - 1), 0, 32767);
        return DialogChoice::None;
    }

    // With the pixels kept, a length in inches and the like says how densely they lie.
    void TakeLength(bool of_width) {
        const int16_t item = of_width ? kWidth : kHeight, unit = of_width ? width_unit : height_unit;
        const double value = QGetLengthIText(ItemText(Dialog(), item), unit), whole = of_width ? doc.width : doc.height;
        // Nothing useful has been typed yet, so the last good size stays.
        if (value <= 0) return;
        const double pixels = units2pixels(value, unit, per_inch, whole);
        const bool relative = unit == kPixels || unit == kPercent;
        // Another number of pixels, or a percentage leading to one, contradicts keeping them, so
        // the box is unticked. Typing the present size again leaves it ticked.
        if (keep_pixels && relative && RoundHalfAway(pixels) != RoundHalfAway(whole)) {
            keep_pixels = false;
            SetControlValue(kConstrain, false);
        }
        // With 600 pixels kept at 100 per inch, typing 3 inches makes 300 pixels, and the
        // resolution becomes 100 * 600 / 300 = 200. Otherwise the length sets the width: for 800
        // by 600, a height of 300 pixels gives 300 * 800 / 600 = 400.
        if (keep_pixels)
            per_inch *= whole / pixels;
        else
            pixels_wide = pixels * doc.width / whole;
        ShowAll(item);
    }

    void TakeResolution() {
        const double value = QGetDoubleIText(ItemText(Dialog(), kResolution));
        if (value <= 0) return;
        const double before = std::exchange(per_inch, resolution_unit == 1 ? value : value * kPerInch);
        const bool lengths_stay = width_unit != kPixels && width_unit != kPercent;
        // Inches stay and the pixels follow: 800 pixels at 100 per inch become 1600 at 200. If the
        // width is in pixels or percent, the pixels stay instead.
        if (!keep_pixels && lengths_stay) pixels_wide *= per_inch / before;
        ShowAll(kResolution);
    }

    // All but the field that the user is typing in.
    void ShowAll(int16_t typed = 0) {
        // Taken from the unrounded width each time, so the proportion can't drift while typing.
        const double pixels_high = pixels_wide * doc.height / doc.width;
        if (typed != kWidth) Show(kWidth, pixels2units(pixels_wide, width_unit, per_inch, doc.width), width_unit);
        if (typed != kHeight) Show(kHeight, pixels2units(pixels_high, height_unit, per_inch, doc.height), height_unit);
        if (typed != kResolution)
            PutDoubleIText(ItemText(Dialog(), kResolution), resolution_unit == 1 ? per_inch : per_inch / kPerInch);
        // No item has the number 0, so it means that no field is being typed in. The old size
        // depends only on the units and needs no update during typing.
        if (!typed) ShowOld();
        constexpr int16_t kNewSize = 524;
        ShowMemory(kNewTitle, kNewSize, pixels_wide * pixels_high);
        RedrawItem(Dialog(), kNewBox);
        // The shorter side decides: 1000 by 10 at a scale of 0.05 leaves 50 by 0.5, which is too
        // small.
        const bool is_small = std::min(pixels_wide, pixels_high) < 1;
        ok_allowed = !is_small && std::max(pixels_wide, pixels_high) <= kLargestSide;
        constexpr int16_t kTooSmall = 45, kTooLarge = 46;
        // Has to follow ShowMemory, whose text in the same title it replaces.
        if (!ok_allowed) SetText(kNewTitle, PStr(message_text(is_small ? kTooSmall : kTooLarge)));
        ok_allowed ? Enable(kStdOkItemIndex) : Disable(kStdOkItemIndex);
    }
    void ShowOld() {
        constexpr int16_t kOldSize = 523;
        // Uses the document's own resolution, not per_inch, so the old size stays put while a new
        // one is typed.
        Show(kOldWidth, pixels2units(doc.width, width_unit, doc.resolution, doc.width), width_unit);
        Show(kOldHeight, pixels2units(doc.height, height_unit, doc.resolution, doc.height), height_unit);
        PutDoubleIText(ItemText(Dialog(), kOldResolution), doc.resolution / (resolution_unit == 1 ? 1 : kPerInch));
        ShowUnit(kOldWidth + 1, kWidthUnit);
        ShowUnit(kOldHeight + 1, kHeightUnit);
        ShowUnit(kOldResolution + 1, kResolutionUnit);
        // The leading double keeps the product of the two sides from overflowing an int.
        ShowMemory(kOldTitle, kOldSize, double{1} * doc.width * doc.height);
    }
    void ShowUnit(int16_t item, int16_t popup) {
        const ControlRef control = ItemControl(Dialog(), popup);
        Str255 name;
        GetMenuItemText(GetControlPopupMenuHandle(control), GetControlValue(control), name);
        SetText(item, name);
    }
    void Show(int16_t item, double value, int16_t unit) { PutDoubleUText(ItemText(Dialog(), item), value, unit); }
    void ShowMemory(int16_t item, int16_t message, double pixels) {
        constexpr double kMega = 1 << 20;
        // Four bytes a pixel, rounded up: 1000 by 1000 is 4000000 bytes, or 3.81 megabytes, and
        // shows as 4. Exactly one megabyte still shows as 1024 kilobytes.
        const double bytes = 4 * pixels;
        Str255 text, unit;
        GetIndString(text, kMessageList, message);
        GetIndString(unit, kMessageList, bytes > kMega ? kMegabytesMessage : kKilobytesMessage);
        const auto amount = static_cast<int64_t>(std::ceil(bytes / (bytes > kMega ? kMega : 1024)));
        SetText(item, PStr(std::string(TextOf(text)) + ": " + std::to_string(amount) + std::string(TextOf(unit))));
    }

    bool OnOk() override {
        constexpr double kLeast = 0.2, kDensest = 10000;
        double value = 0;
        // The texts themselves are checked again, as ShowAll doesn't rewrite the field being typed
        // in and TakeLength ignores values that aren't positive.
        for (const int16_t field : {kWidth, kHeight, kResolution})
            if (!GetDoubleIText(GetHandle(field), &value, kLeast, field == kResolution ? kDensest : kLargestSide, true))
                return false;
        // Percent is relative to this one resize, so the document keeps its earlier unit.
        if (width_unit != kPercent) doc.units[1] = width_unit;
        if (height_unit != kPercent) doc.units[2] = height_unit;
        doc.units[3] = resolution_unit;
        return true;
    }

    canvas& doc;
    EditControlHelper arrows;
    double per_inch, pixels_wide;
    // A resolution_unit of 1 means per inch, 2 per centimetre.
    int16_t width_unit = kPixels, height_unit = kPixels, resolution_unit = 1;
};

} // namespace

void CMDResize(const CMDParams& params) {
    if (!params.mayRun) return;
    canvas* doc = canvas::main_buffer;
    if (!doc || doc->frame_stack) return;
    double scale = 1;
    float per_inch = 0;
    {
        // The inner block destroys the dialog before the resizing starts, so the results are
        // copied out first.
        ResizeDialog asking(*doc);
        if (!asking.DoModal()) return;
        scale = asking.Scale();
        per_inch = static_cast<float>(asking.PerInch());
    }
    // A scale that moves neither side by a whole pixel is passed as 1. At 1.0004, 800 by 600 gives
    // 800.32 by 600.24 and rounds back to the same size; at 1.001 the width becomes 801 and the
    // scale counts. The resolution is passed on in both cases.
    const auto changes = [scale](int side) { return RoundHalfAway(side * scale) != side; };
    resize_the_image(changes(doc->width) || changes(doc->height) ? scale : 1, per_inch);
}
