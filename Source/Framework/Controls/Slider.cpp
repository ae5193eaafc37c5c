/*
 * Maps a 16.16 source to a native slider that knows only whole steps, with an optional number
 * field beside it. A move of the thumb goes through onTrack() to the source and to editValue,
 * which feeds the field. A number typed in the field lands in editValue and is passed on by
 * editChanged. A change of the source comes back through onSourceChanged() and sets both thumb and
 * field.
 */
#include "Source/Framework/Controls/Slider.h"

namespace Tessary::Umbrane::Framework {

namespace {

constexpr float kStepsPerUnit = 1000; // of the native control
constexpr int32_t kEditWidth = 32, kEditHeight = 18, kRoomForEdit = 40;

int32_t toSteps(float value) { return static_cast<int32_t>(value * kStepsPerUnit); }

} // namespace

Slider::Slider(Object* parent, const Attributes& attributes)
    : CaptionedControl(parent, attributes), hasEdit(attributes["edit"] == "true") {
    range.read(attributes);
}

::Rect Slider::controlRect() const {
    ::Rect place = CaptionedControl::controlRect();
    if (hasEdit) place.right -= kRoomForEdit;
    return place;
}

void Slider::create() {
    const ::Rect place = controlRect();
    // The limits are given in steps, so the default range of 0 to 2 becomes 0 to 2000.
    CreateSliderControl(getWindowRef(), &place, 0, toSteps(range.minimum), toSteps(range.maximum), 0, 0, true, onTrack,
                        &control);
    if (control) SetControlReference(control, this);
    createLabel();
    if (hasEdit) createEdit();
    Object::create();
}

void Slider::createEdit() {
    auto* edit = new MaskedEdit(this);
    // The field sits in the lower right corner, at 108, 18 in a slider of the default size.
    edit->create(range, {bounds.width - kEditWidth, bounds.height - kEditHeight, kEditWidth, kEditHeight});
    editValue.registerForChangeNotifications(edit, true);
    editValue.registerForChangeNotifications(&editChanged, true);
}

void Slider::onTrack(ControlRef control, ControlPartCode) {
    auto& slider = *static_cast<Slider*>(GetControlReference(control));
    const Fixed value = toFixed(static_cast<float>(GetControl32BitValue(control)) / kStepsPerUnit);
    slider.editValue = value;
    slider.publish(value);
}

// A thumb at step 290 is stored as 19005/65536, or 289.99 steps. Rounding finds 290 again, where a
// cut would move the thumb back to 289.
void Slider::onSourceChanged(const IDataSource* source) {
    const Fixed* value = valueOf<Fixed>(source);
    if (!value) return;
    // To the nearest step, so that the thumb stays under the pointer that has just set the value.
    if (control) SetControl32BitValue(control, static_cast<int32_t>(std::lround(fromFixed(*value) * kStepsPerUnit)));
    editValue = *value;
}

} // namespace Tessary::Umbrane::Framework
