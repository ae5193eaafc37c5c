/*
 * Keeps the link between sources and their listeners, and finds sources by name. A listener points
 * to its source and the source's list points back, so whichever ends first clears the other's
 * pointer. A change goes out through notify(), which allows for the list changing under it.
 */
#include "Source/Framework/DataSource.h"

namespace Tessary::Umbrane::Framework {

IDataSource::~IDataSource() {
    if (!name.empty()) DataSourceRegistry::instance().remove(this);
    for (IDataListener* listener : *listeners)
        listener->source = nullptr;
    listeners->clear();
}

void IDataSource::publish(const std::string& newName) {
    if (newName.empty()) return;
    name = newName;
    DataSourceRegistry::instance().add(this);
}

void IDataSource::registerForChangeNotifications(IDataListener* listener, bool now) {
    if (listener->source != this) {
        if (listener->source) listener->source->unregisterForChangeNotifications(listener);
        listener->source = this;
        listeners->push_back(listener);
    }
    if (now) listener->onSourceChanged(this);
}

void IDataSource::unregisterForChangeNotifications(IDataListener* listener) {
    if (listener->source == this) listener->source = nullptr;
    std::erase(*listeners, listener);
}

void IDataSource::notify() const {
    // Holding the list keeps it alive when a listener ends the source. The destructor empties it,
    // so the check below then fails for the rest and the source is not touched again. Those who
    // join meanwhile are not in the copy and wait for the next change.
    const auto present = listeners;
    for (IDataListener* listener : Listeners(*present))
        if (std::ranges::find(*present, listener) != present->end()) listener->onSourceChanged(this);
}

IDataListener::~IDataListener() {
    if (source) source->unregisterForChangeNotifications(this);
}

DataSourceRegistry& DataSourceRegistry::instance() {
    static auto* registry = new DataSourceRegistry; // sources of other files may end after this one's statics
    return *registry;
}

void DataSourceRegistry::add(IDataSource* source) {
    if (!source->getName().empty()) sources[source->getName()] = source;
}

void DataSourceRegistry::remove(const IDataSource* source) {
    // A later source may have taken over the name; the end of the earlier one must leave that
    // entry alone.
    if (const auto known = sources.find(source->getName()); known != sources.end() && known->second == source)
        sources.erase(known);
}

IDataSource* DataSourceRegistry::find(const std::string& name) const {
    const auto known = sources.find(name);
    return known == sources.end() ? nullptr : known->second;
}

} // namespace Tessary::Umbrane::Framework
