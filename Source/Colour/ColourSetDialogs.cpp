// Choosing the size of the swatches, and finding a colour among them.
#include "Platform/Basics/Text.h"
#include "Source/Colour/ColourSetPalette.h"
#include "Source/Colour/ColourState.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/NumericFields.h"

namespace {

// Works on the open set directly: each event puts both sides into the layout, so the swatches
// change while the dialog is up. Cancelling is undone in customize_swatch_size.
class SwatchSizeDialog : public CDialogHandler {
public:
    SwatchSizeDialog() : CDialogHandler(kDialog, nullptr) {
        for (Side& side : sides) {
            side.control = MakeSlider(side.item, kSmallest, kLargest, side.value, {}, nullptr);
            PutLong(static_cast<int16_t>(side.item + 1), side.pixels());
        }
    }

private:
    static constexpr int16_t kDialog = 23, kWidth = 5, kHeight = 7; // each slider is followed by its field
    static constexpr int kSmallest = 4, kLargest = 64;

    struct Side {
        int16_t item;
        Fixed value;
        slider* control = nullptr;
        // Rounds to the nearest pixel: 20.5 gives 21 and 20.4 gives 20.
        int16_t pixels() const { return static_cast<int16_t>((value + kFixedOne / 2) >> 16); }
    };

    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        for (Side& side : sides) {
            if (item == side.item) PutLong(static_cast<int16_t>(item + 1), side.pixels());
            if (item != side.item + 1 || !side.control) continue;
            const double typed = QGetDoubleIText(GetHandle(item));
            // A number outside 4 to 64 leaves the slider alone, such as the 3 on the way to 32. A
            // fraction is cut off: 12.7 sets 12.
            if (typed >= kSmallest && typed <= kLargest)
                set_slider(side.control, static_cast<Fixed>(typed) * kFixedOne);
        }
        colorset_set_swatch_size(sides[0].pixels(), sides[1].pixels());
        return DialogChoice::None;
    }

    Side sides[2] = {{kWidth, ct_layout.width* kFixedOne}, {kHeight, ct_layout.height* kFixedOne}};
};

class FindColorDialog : public CDialogHandler {
public:
    FindColorDialog() : CDialogHandler(kDialog, nullptr) {
        choose(false);
        show_found();
    }
    int16_t found = -1;

private:
    enum : int16_t { kOk = 1, kByName = 3, kNearest, kName, kFind, kResult, kDialog = 133 };

    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        // Typing a name also switches to the search by name.
        if (item == kByName || item == kName || item == kNearest) choose(item != kNearest);
        const std::string name = TextIn(kName);
        // An empty text would be held by any name, so it counts as finding nothing.
        found = !by_name ? lookup_color2(*cur_rgb_color, nullptr) : name.empty() ? -1 : find_color_by_name(name);
        show_found();
        return DialogChoice::None;
    }
    void choose(bool name) {
        by_name = name;
        SetControlValue(kByName, name);
        SetControlValue(kNearest, !name);
    }
    void show_found() {
        // Runs after each search, so OK can be pressed only while found is the index of a record.
        // At the start it is -1 and OK is off.
        ok_allowed = found >= 0;
        SetText(kResult, PStr(ok_allowed ? color_name(color_set_records()[static_cast<size_t>(found)]) : ""));
        ok_allowed ? Enable(kOk) : Disable(kOk);
    }

    bool by_name = false;
};

} // namespace

void customize_swatch_size() {
    const color_set_layout before = ct_layout;
    // The layout already has the new size here; only a cancelled dialog has something to put back.
    if (!SwatchSizeDialog().DoModal()) colorset_set_swatch_size(before.width, before.height);
}

void find_color() {
    FindColorDialog dialog;
    // The index is tested before it reaches the records.
    if (!dialog.DoModal() || dialog.found < 0) return;
    set_color_rgb(color_set_records()[static_cast<size_t>(dialog.found)].color, false);
    ShowEntry(dialog.found);
}
