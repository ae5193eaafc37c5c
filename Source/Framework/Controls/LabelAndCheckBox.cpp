/*
 * Wraps native static text and check boxes, with the caption as their text. Label takes its text
 * and place before it makes the control, CaptionedControl sets such a label above its own control,
 * and CheckBox keeps its tick in step with a boolean source by publishing clicks and following
 * onSourceChanged.
 */
#include "Source/Framework/Controls/LabelAndCheckBox.h"

namespace Tessary::Umbrane::Framework {

void Label::create() {
    const ::Rect place = controlRect();
    CreateStaticTextControl(getWindowRef(), &place, TQzStringUTF8(caption).GetCFStringRef(), nullptr, &control);
    if (control) useSmallFont();
    Object::create();
}

void Label::create(const std::wstring& text, const Rect& place) {
    caption = text;
    bounds = place;
    create();
}

void CaptionedControl::createLabel() {
    if (!caption.empty()) (new Label(this))->create(caption, {0, 0, bounds.width, Label::kHeight});
}

::Rect CaptionedControl::controlRect() const {
    ::Rect place = NativeControl::controlRect();
    // Leaves room for the label: with a caption, a top of 20 becomes 34.
    if (!caption.empty()) place.top += Label::kHeight;
    return place;
}

void CheckBox::create() {
    const ::Rect place = controlRect();
    CreateCheckBoxControl(getWindowRef(), &place, TQzStringUTF8(caption).GetCFStringRef(), 0, true, &control);
    installControlEventHandler({{kEventClassControl, kEventControlGetAutoToggleValue}});
    if (control) useSmallFont();
    Object::create();
}

void CheckBox::onSourceChanged(const IDataSource* source) {
    // Sources of another type, and changes before the control exists, are passed over.
    if (const bool* on = valueOf<bool>(source); on && control) SetControl32BitValue(control, *on);
}

// The tick comes by way of the source; without one the control toggles by itself.
OSStatus CheckBox::controlEventHandler(EventHandlerCallRef, EventRef) {
    const bool* on = valueOf<bool>(getDataSource());
    if (!on) return eventNotHandledErr;
    publish(!*on);
    return noErr;
}

} // namespace Tessary::Umbrane::Framework
