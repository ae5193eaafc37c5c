// A field for a number, which it keeps in 16.16 in its source, or for showing a text.
#pragma once

#include "Source/Framework/Events.h"
#include "Source/Framework/MacEvents.h"

namespace Tessary::Umbrane::Framework {

// Log shows e to the power of the value, Degrees shows radians.
enum class MaskedEditFormat : uint8_t { Text, Float, Log, Percent, Degrees };

// What the attributes min, max, step, precision and format say.
struct NumberRange {
    float minimum = 0, maximum = 0, step = 0;
    int16_t precision = 1;
    MaskedEditFormat format = MaskedEditFormat::Text;

    void read(const Attributes& attributes);
    std::wstring show(float value) const;
    float parse(const std::wstring& text) const; // within the limits
};
Fixed toFixed(float value);
inline float fromFixed(Fixed value) { return static_cast<float>(value) / kFixedOne; }

class MaskedEdit : public Mac::NativeControl<> {
public:
    explicit MaskedEdit(Object* parent, const Attributes& attributes = {});

    void create() override;
    void create(const NumberRange& numbers, const Rect& place);
    void onSourceChanged(const IDataSource* source) override;
    std::wstring getText() const;

protected:
    Size getDefaultSize() const override { return {60, 20}; }
    ProxyType getProxyType() const override { return isNumeric() ? ProxyType::Fixed : ProxyType::None; }
    OSStatus controlEventHandler(EventHandlerCallRef, EventRef event) override;

private:
    bool isNumeric() const { return range.format != MaskedEditFormat::Text; }
    void setText(const std::wstring& text);
    void notifyChanged();
    bool passesKey(int16_t character);

    NumberRange range;
};

} // namespace Tessary::Umbrane::Framework
