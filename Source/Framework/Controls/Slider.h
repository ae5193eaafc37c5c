// A slider for a source in 16.16, with its caption above it and, if wanted, a field for the number.
#pragma once

#include "Source/Framework/Controls/LabelAndCheckBox.h"
#include "Source/Framework/Controls/MaskedEdit.h"

namespace Tessary::Umbrane::Framework {

// The slider and its field do not know each other's values directly; editValue stands between
// them.
class Slider : public CaptionedControl {
public:
    Slider(Object* parent, const Attributes& attributes);

    void create() override;
    void onSourceChanged(const IDataSource* source) override;

protected:
    Size getDefaultSize() const override { return {140, 36}; }
    ProxyType getProxyType() const override { return ProxyType::Fixed; }
    ::Rect controlRect() const override;

private:
    // Listens to editValue on behalf of the slider, whose own onSourceChanged() already serves the
    // outer source.
    struct EditChangedHandler : IDataListener {
        explicit EditChangedHandler(Slider& owner) : slider(owner) {}
        void onSourceChanged(const IDataSource*) override { slider.publish(slider.editValue.getValue()); }
        Slider& slider;
    };

    static void onTrack(ControlRef control, ControlPartCode);
    void createEdit();

    bool hasEdit;
    // These defaults hold where the attributes say nothing. Float also makes the field numeric,
    // without which it would take no digits.
    NumberRange range{.maximum = 2, .step = 1, .format = MaskedEditFormat::Float};
    DataSource<Fixed> editValue{0};
    // Keeps a reference to this slider, so it must not outlive it.
    EditChangedHandler editChanged{*this};
};

} // namespace Tessary::Umbrane::Framework
