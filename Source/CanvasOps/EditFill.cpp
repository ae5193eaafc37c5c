// Filling with the current colour.
#include "Platform/Drawing/QuickDraw.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Picture.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Fill/PaintBucket.h"
#include "Source/Shell/Commands/CommandHandlers.h"
#include "Source/Shell/Commands/LastEffect.h"

namespace {

struct filling {
    int16_t with = 0; // the current colour
    double opacity = 1;
};
constexpr token_field kFilling[] = {
    {"with", kShortField, offsetof(filling, with), 0, 255, {99, list_row::kRadioButtons, 4}},
    {"opacity", kDoubleField, offsetof(filling, opacity), 0, 1, {108}, false, "%8.5f"}};

filling last;

void Fill(const filling& values) {
    if (fill_selected(values.opacity, token_fill)) rec_fields(token_k7_fill_with_opacity, kFilling, &values);
}

class FillDialog : public CDialogHandler {
public:
    FillDialog() : CDialogHandler(222, nullptr) {
        if (!Dialog()) return;
        constexpr int16_t kOpacity = 3, kTitleWidth = 60, kNumberWidth = 44;
        MakeSlider(kOpacity, 0, 1, value, "Opacity", percent_report_proc, kTitleWidth, kNumberWidth);
    }

private:
    bool OnOk() override {
        last.opacity = value / double{kFixedOne};
        return true;
    }

    Fixed value = static_cast<Fixed>(last.opacity * kFixedOne + 0.5);
};

} // namespace

void CMDFill(const CMDParams&) {
    if (!canvas::main_buffer) return;
    const bool confirmed = FillDialog().DoModal();
    if (confirmed) Fill(last);
    set_last_effect(CMDFill);
}

bool proc_k7_fill_with_opacity(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                               bool alternate) {
    filling values;
    if (!handle_fields(token_k7_fill_with_opacity, kFilling, &values, mode, channel, header, cursor, alternate))
        return false;
    if (mode == kPlayMode) Fill(values);
    return true;
}
