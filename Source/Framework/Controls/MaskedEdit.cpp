/*
 * Carries a number or a text between a data source and a native edit control. A new value comes in
 * through onSourceChanged(), becomes text in NumberRange::show() and lands in the field. Typed
 * text goes back through NumberRange::parse() and publish() when the field loses the focus. The
 * key filter holds back what the format does not allow, turns Return and Enter into that loss of
 * focus, and publishes the steps of the arrow keys at once.
 */
#include "Source/Framework/Controls/MaskedEdit.h"

#include "Platform/Events/Keys.h"
#include "Source/Core/Qz/ByteString.h"
#include "Source/Core/Utilities.h"
#include "Source/Framework/StringTable.h"

#include <iomanip>
#include <sstream>

namespace Tessary::Umbrane::Framework {

namespace {

// The characters that may be typed, by format.
constexpr std::string_view kMasks[] = {"", "-1234567890.,", "-1234567890.,", "-1234567890%", "1234567890"};

// Reads the number at the front and ignores what follows, so "50%" gives 50. Text that does not
// begin with a number gives 0.
float parseWith(const std::wstring& text, wchar_t decimalPoint) {
    std::wistringstream in(text);
    in.imbue(CLocaleHelper::getLocale(decimalPoint));
    float number = 0;
    in >> number;
    return number;
}

// With a point or a comma.
float parseDecimal(const std::wstring& text) {
    // A reading that stops at a mark it does not know loses the fraction: if "1,5" reads as 1 and
    // as 1.5, the one further from zero wins. The sizes are compared without sign so that this
    // holds below zero too.
    const float point = parseWith(text, L'.'), comma = parseWith(text, L',');
    return std::abs(comma) > std::abs(point) ? comma : point;
}

std::wstring unit(const wchar_t* key) { return String::Table::instance()->getString(L"General", key); }

} // namespace

// The limits are applied in double and before the cast, because converting a number outside the
// range of the integer is undefined. The added half rounds a positive value to the nearest
// 1/65536.
Fixed toFixed(float value) {
    return static_cast<Fixed>(std::clamp(value * 65536.0 + 0.5, -2147483648.0, 2147483647.0));
}

void NumberRange::read(const Attributes& attributes) {
    attributes.read("min", minimum);
    attributes.read("max", maximum);
    attributes.read("step", step);
    attributes.read("precision", precision);
    constexpr std::pair<const char*, MaskedEditFormat> kFormats[] = {{"float", MaskedEditFormat::Float},
                                                                     {"log", MaskedEditFormat::Log},
                                                                     {"percent", MaskedEditFormat::Percent},
                                                                     {"degrees", MaskedEditFormat::Degrees}};
    // A word that matches none of these leaves the format as it was, so a plain field stays Text
    // and a slider stays Float.
    for (const auto& [word, named] : kFormats)
        if (attributes["format"] == word) format = named;
}

// The precision counts for Float and Log only. Percent is cut to a whole number and Degrees
// rounded to one; a Log value of 0 shows as 1.
std::wstring NumberRange::show(float value) const {
    std::wostringstream out;
    out.imbue(CLocaleHelper::getUserLocale());
    out << std::fixed << std::setprecision(precision);
    if (format == MaskedEditFormat::Percent)
        out << static_cast<int32_t>(value * 100) << unit(L"Percent");
    else if (format == MaskedEditFormat::Degrees)
        out << std::setprecision(0) << Math::rad2deg(value) << unit(L"Degrees");
    else
        out << (format == MaskedEditFormat::Log ? std::exp(value) : value);
    return out.str();
}

float NumberRange::parse(const std::wstring& text) const {
    constexpr float kAgainstTruncation = 0.005f; // so that a typed percentage shows again as it was typed
    float value = parseDecimal(text);
    // A typed 29 would be stored as 19005/65536, which is 28.999 percent and would be cut to 28.
    // With the margin it is stored as 19009/65536 and shows as 29.
    if (format == MaskedEditFormat::Percent) value = (value + kAgainstTruncation) / 100;
    if (format == MaskedEditFormat::Degrees) value = Math::deg2rad(value);
    // There is no logarithm of zero or less, so such input, an empty field included, gives the
    // minimum.
    if (format == MaskedEditFormat::Log) value = value > 0 ? std::log(value) : minimum;
    return std::max(minimum, std::min(maximum, value));
}

MaskedEdit::MaskedEdit(Object* parent, const Attributes& attributes) : NativeControl(parent, attributes) {
    range.read(attributes);
}

void MaskedEdit::create() {
    const ::Rect place = controlRect();
    if (CreateEditUnicodeTextControl(getWindowRef(), &place, nullptr, false, nullptr, &control) == noErr) {
        const ControlKeyFilterUPP filter = [](ControlRef field, int16_t*, int16_t* character, EventModifiers*) {
            const bool passes = static_cast<MaskedEdit*>(GetControlReference(field))->passesKey(*character);
            return passes ? kControlKeyFilterPassKey : kControlKeyFilterBlockKey;
        };
        // The key filter is a plain function without an object and finds the field through this
        // reference, so it has to be set before a key can arrive.
        SetControlReference(control, this);
        SetControlData(control, kControlEntireControl, kControlEditTextKeyFilterTag, sizeof filter, &filter);
        installControlEventHandler({{kEventClassControl, kEventControlSetFocusPart}});
        useSmallFont();
    }
    Object::create();
}

// Replaces the range read from the attributes, for an owner that has its own, as Slider does.
void MaskedEdit::create(const NumberRange& numbers, const Rect& place) {
    range = numbers;
    bounds = place;
    create();
}

void MaskedEdit::setText(const std::wstring& text) {
    const TQzStringUTF8 unicode(text);
    const CFStringRef string = unicode.GetCFStringRef();
    if (control) SetControlData(control, kControlEntireControl, kControlEditTextCFStringTag, sizeof string, &string);
}

std::wstring MaskedEdit::getText() const {
    CFStringRef string = nullptr;
    if (control)
        GetControlData(control, kControlEntireControl, kControlEditTextCFStringTag, sizeof string, &string, nullptr);
    if (!string) return {};
    std::wstring text = CFStringGetWideString(string);
    // The control hands out a string that the caller owns. Without a control, or when the call
    // fails, the pointer stays null and the text is empty.
    CFRelease(string);
    return text;
}

void MaskedEdit::onSourceChanged(const IDataSource* source) {
    if (const Fixed* number = valueOf<Fixed>(source); number && isNumeric()) setText(range.show(fromFixed(*number)));
    if (const auto* text = valueOf<TQzDynamicString>(source); text && !isNumeric()) setText(std::wstring(*text));
}

void MaskedEdit::notifyChanged() {
    if (isNumeric())
        publish(toFixed(range.parse(getText())));
    else
        publish(TQzDynamicString(getText()));
    // A number beyond the limits may leave the value as it was.
    onSourceChanged(getDataSource());
}

bool MaskedEdit::passesKey(int16_t character) {
    constexpr int16_t kUp = 30, kDown = 31;
    if (character == kEnterCharacter || character == kReturnCharacter) {
        ClearKeyboardFocus(getWindowRef()); // which commits
        return false;
    }
    if ((character == kUp || character == kDown) && isNumeric()) {
        // Steps from what stands in the field, even if it is not yet committed. In the Log format
        // the step is added to the logarithm, so it multiplies the number shown.
        const float next = range.parse(getText()) + (character == kUp ? range.step : -range.step);
        publish(toFixed(std::max(range.minimum, std::min(range.maximum, next))));
        return false;
    }
    // Control characters such as Tab and the left and right arrows must reach the control, or the
    // field could not be edited or left by key.
    if (character == kDeleteCharacter || (character >= 0 && character <= kDown)) return true;
    // The format is the index, so kMasks has to keep the order of MaskedEditFormat. The mask of
    // Text is empty: such a field takes no typed characters.
    return kMasks[static_cast<size_t>(range.format)].find(static_cast<char>(character)) != std::string_view::npos;
}

OSStatus MaskedEdit::controlEventHandler(EventHandlerCallRef, EventRef event) {
    // The event comes when the focus arrives as well as when it goes; only the latter commits. It
    // is reported as not handled so that the control still changes its focus.
    if (EventParameter<ControlPartCode>(event, kEventParamControlPart, typeControlPartCode) == kControlFocusNoPart)
        notifyChanged();
    return eventNotHandledErr;
}

} // namespace Tessary::Umbrane::Framework
