/*
 * Puts a help tag on the native control of an object. Its tooltip is either installed as it stands
 * or, when it names a data source, bound so that onStringChanged installs each value the source
 * reports. Objects without a native control or a tooltip are passed over.
 */
#include "Source/Framework/Tooltip.h"

#include "Platform/Windows/Help.h"
#include "Source/Framework/MacEvents.h"

namespace Tessary::Umbrane::Framework {

void TooltipControl::create(const Object* owner) {
    constexpr uint32_t kDelayMilliseconds = 500;
    const auto* native = dynamic_cast<const Mac::IMacObject*>(owner);
    if (!native || owner->getTooltip().empty()) return;
    HMSetTagDelay(kDelayMilliseconds);
    control = native->getControlRef();
    // Done before the new text is looked at, so an earlier source can't write over a fixed one.
    if (IDataSource* earlier = binding.getDataSource()) earlier->unregisterForChangeNotifications(&binding);
    if (const std::string reference = w_to_mb(owner->getTooltip()); binding.isTaggedDataSource(reference))
        binding.bind(reference, this, &TooltipControl::onStringChanged);
    else
        install(owner->getTooltip());
}

void TooltipControl::onStringChanged(const IDataSource* source) {
    if (const auto* value = valueOf<std::wstring>(source)) install(*value);
}

void TooltipControl::install(const std::wstring& newText) {
    if (!control) return;
    text = newText;
    HMHelpContent help;
    help.content[0] = {kHMCFStringContent, text.GetCFStringRef()};
    HMSetControlHelpContent(control, &help);
}

} // namespace Tessary::Umbrane::Framework
