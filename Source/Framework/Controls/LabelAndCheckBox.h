// A fixed text, and a tick that shows a boolean source.
#pragma once

#include "Source/Framework/MacEvents.h"

namespace Tessary::Umbrane::Framework {

class Label : public Mac::NativeControl<> {
public:
    static constexpr int32_t kHeight = 14;

    using NativeControl::NativeControl;
    void create() override;
    void create(const std::wstring& text, const Rect& place);

protected:
    Size getDefaultSize() const override { return {controlSize == ControlSizes::Small ? 60 : 150, kHeight}; }
};

// A control below the label that its caption makes.
class CaptionedControl : public Mac::NativeControl<> {
public:
    using NativeControl::NativeControl;

protected:
    void createLabel();
    ::Rect controlRect() const override;
};

class CheckBox : public Mac::NativeControl<> {
public:
    using NativeControl::NativeControl;
    void create() override;
    void onSourceChanged(const IDataSource* source) override;

protected:
    Size getDefaultSize() const override { return {controlSize == ControlSizes::Small ? 100 : 150, 20}; }
    ProxyType getProxyType() const override { return ProxyType::Bool; }
    OSStatus controlEventHandler(EventHandlerCallRef, EventRef) override;
};

} // namespace Tessary::Umbrane::Framework
