// A pop-up whose choice, counted from 0, is the value of a source. Its entries come from a menu or a list of texts.
#pragma once

#include "Source/Core/Qz/ByteString.h"
#include "Source/Framework/Controls/LabelAndCheckBox.h"

namespace Tessary::Umbrane::Framework {

class ComboBox : public CaptionedControl {
public:
    ComboBox(Object* parent, const Attributes& attributes);

    void create() override;
    void onSourceChanged(const IDataSource* source) override;
    int16_t getSelectedItem() const { return static_cast<int16_t>(GetControlValue(control) - 1); }

protected:
    Size getDefaultSize() const override { return {controlSize == ControlSizes::Small ? 70 : 150, 35}; }
    ProxyType getProxyType() const override { return ProxyType::Short; }
    OSStatus controlEventHandler(EventHandlerCallRef, EventRef event) override;

private:
    using Entries = std::vector<TQzDynamicString>;
    struct DynamicEntriesListener : IDataListener {
        explicit DynamicEntriesListener(ComboBox& owner) : combo(owner) {}
        void onSourceChanged(const IDataSource* source) override;
        ComboBox& combo;
    };

    Entries getItemsFromMenuID() const;
    void fillCombo(const Entries& entries);

    int16_t menuID = -1;
    DynamicEntriesListener entriesListener{*this};
};

} // namespace Tessary::Umbrane::Framework
