// Lets a control of a layout stand in the update table of the compiled palettes and run their functions.
#pragma once

#include "Source/Framework/Events.h"
#include "Source/Framework/Object.h"
#include "Source/Palettes/PaletteObject.h"

namespace Tessary::Umbrane::Framework {

// Keeps the value in a source of its own, to which the control listens. Each change of it runs the function, whoever
// made it; so does each click.
class PaletteObjectProxy : public palette_obj, public IDataListener, public EventResponder {
public:
    PaletteObjectProxy(std::string functionName, ProxyType proxyType);
    ~PaletteObjectProxy() override;

    void setFunction(const std::string& name) { function = name; }
    void setType(ProxyType newType) { type = newType; }
    void registerFrameworkObject(int16_t newCategory);
    // Null for a proxy without a type.
    IDataSource* listenToDataSource(IDataListener* listener);

    bool HasFixed() override { return valueOf<Fixed>(source.get()); }
    bool HasShort() override { return valueOf<int16_t>(source.get()); }
    bool HasBool() override { return valueOf<bool>(source.get()); }
    Fixed GetFixed() override { return get<Fixed>(); }
    int16_t GetShort() override { return get<int16_t>(); }
    bool GetBool() override { return get<bool>(); }
    // A value of another type replaces the source, and the control hears no more of it.
    void SetFixed(Fixed value, bool) override { set(value); }
    void SetShort(int16_t value, bool) override { set(value); }
    void SetBool(bool value, bool) override { set(value); }

    void onSourceChanged(const IDataSource*) override;
    void onClick(const Object*) override { run(); }
    void onDoubleClick(const Object*) override;

private:
    template <class T>
    T get() const {
        const T* value = valueOf<T>(source.get());
        return value ? *value : T{};
    }
    template <class T>
    void set(T value) {
        if (auto* typed = dynamic_cast<DataSource<T>*>(source.get())) return typed->setValue(value);
        source = std::make_unique<DataSource<T>>(value);
        source->registerForChangeNotifications(this, true);
    }
    void run();

    std::unique_ptr<IDataSource> source;
    std::string function;
    int16_t category = -1;
    bool listening = false;
    ProxyType type;
};

} // namespace Tessary::Umbrane::Framework
