// The dialog for the place and size of a rectangular selection.
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/Controls.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Drawing/Regions.h"
#include "Platform/Events/EventQueue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Selections/SelectionCommands.h"

namespace {

// Keeps one rectangle and shows it in two ways: as a place with height and width, or as two
// corners. The fields are turned back into the rectangle before the mode changes and again on OK,
// and the caller reads rect and size_mode from here afterwards.
class RectangleDialog : public CDialogHandler {
public:
    RectangleDialog(const Rect& rect, bool size_mode) : CDialogHandler(150, nullptr), rect(rect), size_mode(size_mode) {
        if (!Dialog()) return;
        PutLong(kTop, rect.top);
        PutLong(kLeft, rect.left);
        ShowMode();
        SelectDialogItemText(Dialog(), kTop, 0, INT16_MAX);
    }

    Rect rect;
    bool size_mode;

private:
    // The order matters: OnOk counts from kTop to kAcross, and OnEvent subtracts kDownLabel from a
    // label to find its field.
    enum Item : int16_t {
        kTop = 3,
        kLeft,
        kDown,
        kAcross,
        kBySize,
        kByCorner,
        kDownLabel,
        kAcrossLabel,
        kTopLabel,
        kLeftLabel
    };

    void ShowMode() {
        constexpr int16_t kHeight = 268, kBottom = 270; // in string list 1, each before its counterpart
        SetControlValue(kBySize, size_mode);
        SetControlValue(kByCorner, !size_mode);
        SetText(kDownLabel, PStr(message_text(size_mode ? kHeight : kBottom)));
        SetText(kAcrossLabel, PStr(message_text((size_mode ? kHeight : kBottom) + 1)));
        PutLong(kDown, size_mode ? RectHeightOf(rect) : rect.bottom);
        PutLong(kAcross, size_mode ? RectWidthOf(rect) : rect.right);
    }

    // Typed numbers are held between 0 and kLargestSide. With top 10, left 20, down 30 and across
    // 40, size mode gives bottom 40 and right 60, corner mode bottom 30 and right 40.
    void ReadFields() {
        constexpr int16_t kPixels = 1;
        const auto typed = [&](int16_t item) {
            return std::clamp<int>(Truncate(QGetLengthIText(GetHandle(item), kPixels)), 0, kLargestSide);
        };
        const int top = typed(kTop), left = typed(kLeft);
        SetRect(&rect, left, top, typed(kAcross) + (size_mode ? left : 0), typed(kDown) + (size_mode ? top : 0));
    }

    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        constexpr int16_t kLabelled[] = {kDown, kAcross, kTop, kLeft};
        if (item == kBySize || item == kByCorner) {
            // The fields still hold numbers of the old mode, so they must be read before size_mode
            // changes.
            ReadFields();
            size_mode = item == kBySize;
            ShowMode();
        } else if (item >= kDownLabel && item <= kLeftLabel) {
            SelectDialogItemText(Dialog(), kLabelled[item - kDownLabel], 0, INT16_MAX);
        }
        return DialogChoice::None;
    }

    bool OnOk() override {
        constexpr int16_t kOutsidePicture = 140;
        // The fields are tested against the limits first, as ReadFields would silently clamp what
        // lies outside them.
        for (int16_t item = kTop, value = 0; item <= kAcross; ++item)
            if (!GetShortIText(GetHandle(item), &value, 0, kLargestSide)) return false;
        ReadFields();
        // This also refuses corners in the wrong order, such as top 40 with bottom 30.
        if (EmptyRect(&rect)) return false;
        // Left and top cannot be negative after the clamping, so two edges are enough. An edge
        // equal to the page's is still inside.
        if (rect.bottom <= canvas::main_buffer->height && rect.right <= canvas::main_buffer->width) return true;
        stop_alrt(kOutsidePicture);
        return false;
    }
};

} // namespace

bool get_sel_rect(Rect* rect, bool* size_mode) {
    // OnOk reads the size of the current document without asking whether there is one.
    if (!canvas::main_buffer) return false;
    RectangleDialog asking(*rect, *size_mode);
    if (!asking.DoModal()) return false;
    *rect = asking.rect;
    *size_mode = asking.size_mode;
    return true;
}
