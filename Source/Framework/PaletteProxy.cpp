/*
 * Stands in the palettes' update table for a layout object and passes its value changes and clicks
 * to the function dispatcher. Value changes count only once listenToDataSource has run; clicks
 * always do.
 */
#include "Source/Framework/PaletteProxy.h"

#include "Platform/Basics/Text.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/FunctionDispatcher.h"

namespace Tessary::Umbrane::Framework {

PaletteObjectProxy::PaletteObjectProxy(std::string functionName, ProxyType proxyType)
    : function(std::move(functionName)), type(proxyType) {}

// The table is given this pointer, so the entry must go before the object does.
PaletteObjectProxy::~PaletteObjectProxy() { registerFrameworkObject(-1); }

void PaletteObjectProxy::registerFrameworkObject(int16_t newCategory) {
    if (category == newCategory) return;
    // The old entry goes before the new one is made, so the proxy is under one category at a time;
    // -1 means none.
    if (category != -1) update_table_manager(false, category, this);
    category = newCategory;
    if (category != -1) update_table_manager(true, category, this);
}

IDataSource* PaletteObjectProxy::listenToDataSource(IDataListener* listener) {
    // Creates a zero value of the proxy's type. The flag is set last, so neither this nor the
    // registration runs the function.
    if (!source && type == ProxyType::Short) SetShort(0, false);
    if (!source && type == ProxyType::Fixed) SetFixed(0, false);
    if (!source && type == ProxyType::Bool) SetBool(false, false);
    if (!source) return nullptr;
    source->registerForChangeNotifications(listener, true);
    listening = true;
    return source.get();
}

void PaletteObjectProxy::onSourceChanged(const IDataSource*) {
    if (listening) run();
}

void PaletteObjectProxy::onDoubleClick(const Object*) { tool_double_click(GetShort()); }

void PaletteObjectProxy::run() {
    if (!function.empty()) function_dispatcher(PStr(function), this, 0, 0);
}

} // namespace Tessary::Umbrane::Framework
