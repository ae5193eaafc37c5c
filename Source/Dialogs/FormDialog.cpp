/*
 * Keeps a working copy of the caller's values while the dialog is open. The Add calls make the
 * copies and show them, and OnEvent changes check boxes, popups and colours in the copies alone.
 * OnOk reads the typed fields and, once they have all passed, writes everything back through the
 * stored pointers and functions. The caller's variables must therefore outlive the dialog.
 */
#include "Source/Dialogs/FormDialog.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/ColorPicker.h"
#include "Platform/Look/Look.h"
#include "Source/Dialogs/DialogUtilities.h"

FormDialog::FormDialog(int16_t id) : CDialogHandler(id, nullptr), arrows_(Dialog()) {}

// Without a dialog the field is dropped, so OnOk will not touch its variable.
void FormDialog::AddField(Field field, double value, std::function<void(double)> take) {
    if (!Dialog()) return;
    field.take = std::move(take);
    if (field.decimals) {
        PutTrimmedIText(GetHandle(field.item), value, field.decimals);
        arrows_.TrapUpDownArrow(field.item, field.least, field.most, 1.0);
    } else {
        PutLong(field.item, RoundHalfUp(value));
        arrows_.TrapUpDownArrow(field.item, static_cast<int32_t>(field.least), static_cast<int32_t>(field.most), 1);
    }
    // The first field added gets the selection, so that typing replaces its text.
    if (fields_.empty()) SelectDialogItemText(Dialog(), field.item, 0, INT16_MAX);
    fields_.push_back(std::move(field));
}

void FormDialog::AddCheckBox(int16_t item, bool& on) {
    boxes_.push_back({item, &on, on});
    if (Dialog()) ShowCheckBox(boxes_.back());
}

// The check box must have been added before, or nothing happens. A box holds one such item: a
// second call for it replaces the first.
void FormDialog::DimWithout(int16_t item, int16_t check_box) {
    const auto box = std::ranges::find(boxes_, check_box, &CheckBox::item);
    if (!Dialog() || box == boxes_.end()) return;
    box->dims = item;
    ShowCheckBox(*box);
}

void FormDialog::ShowCheckBox(const CheckBox& box) {
    SetControlValue(box.item, box.now);
    if (box.dims) box.now ? Enable(box.dims) : Disable(box.dims);
}

// The popup is handed the address of `now`, which must stay put. A list leaves its elements in
// place as it grows, where a vector would move them.
void FormDialog::AddPopup(int16_t item, int16_t menu, int16_t& choice) {
    Choice& added = choices_.emplace_back();
    added.choice = &choice;
    added.now = choice;
    if (Dialog()) added.popup.Install(CurResFile(), Dialog(), item, menu, nullptr, &added.now, true);
}

void FormDialog::AddColour(int16_t item, uint32_t& colour) {
    colours_.push_back({item, &colour, colour});
    if (Dialog()) AddHandler(item);
}

void FormDialog::HandleItem(int16_t item) {
    const auto colour = std::ranges::find(colours_, item, &Colour::item);
    if (colour != colours_.end()) draw_colour_swatch(ItemArea(Dialog(), item), colour->now);
}

DialogChoice FormDialog::OnEvent(int16_t item, const EventRecord& event) {
    arrows_.HandleEvent(item, event);
    for (CheckBox& box : boxes_)
        if (box.item == item) box.now = !box.now, ShowCheckBox(box);
    for (Choice& choice : choices_)
        if (choice.popup.item == item) popup_respond(&choice.popup);
    for (Colour& colour : colours_) {
        const RGBColor start = Look::rgb(colour.now);
        RGBColor chosen;
        // Cancelling the colour picker keeps the old colour and redraws nothing.
        if (colour.item != item || !GetColor({}, PStr(""), &start, &chosen)) continue;
        colour.now = Look::packed(chosen);
        RedrawItem(Dialog(), item);
    }
    return DialogChoice::None;
}

bool FormDialog::OnOk() {
    // Every field is read before anything is written. If the second of two is refused, the first
    // has changed only its `typed`, not the caller's variable.
    for (Field& field : fields_) {
        const Handle text = GetHandle(field.item);
        int32_t whole = 0;
        const bool good = field.decimals ? GetDoubleIText(text, &field.typed, field.least, field.most, true)
                                         : GetLongIText(text, &whole, static_cast<int32_t>(field.least),
                                                        static_cast<int32_t>(field.most));
        if (!good) return false;
        if (!field.decimals) field.typed = whole;
    }
    for (const Field& field : fields_)
        field.take(field.typed);
    for (const CheckBox& box : boxes_)
        *box.on = box.now;
    for (const Choice& choice : choices_)
        *choice.choice = choice.now;
    for (const Colour& colour : colours_)
        *colour.colour = colour.now;
    return true;
}
