/*
 * Carries what the user does from a control to its responders, and finds responders by name.
 * fireEvent() calls onEvent() of the registered responders, which by default picks the method from
 * the type of the event. An event holds bare pointers to its responders and they have none back,
 * so a responder must unregister before it is destroyed.
 */
#include "Source/Framework/Events.h"

#include "Source/Framework/MacEvents.h"

namespace Tessary::Umbrane::Framework {

Event::~Event() { responders->clear(); }

void Event::registerForEvent(EventResponder* responder) {
    if (std::ranges::count(*responders, responder) == 0) responders->push_back(responder);
}

void Event::unregisterForEvent(EventResponder* responder) { std::erase(*responders, responder); }

void Event::fireEvent(const Object* sender) const {
    const auto living = responders;
    // Walks a copy but asks the living list before each call: when A of A, B and C unregisters B,
    // only A and C are called.
    for (EventResponder* responder : std::vector(*living))
        if (std::ranges::count(*living, responder) != 0) responder->onEvent(this, sender);
}

EventResponder::EventResponder(std::string text) : name(std::move(text)) {
    EventResponderRegistry::instance().add(this);
}
EventResponder::~EventResponder() { EventResponderRegistry::instance().remove(this); }

void EventResponder::onEvent(const Event* event, const Object* sender) {
    if (dynamic_cast<const EventClick*>(event))
        onClick(sender);
    else if (dynamic_cast<const EventDoubleClick*>(event))
        onDoubleClick(sender);
    else if (dynamic_cast<const EventClickAndHold*>(event))
        onClickAndHold(sender);
}

SelectorClickResponder::SelectorClickResponder(std::string text, std::function<void(const ::Rect&)> open)
    : EventResponder(std::move(text)), openSelector(std::move(open)) {}

void SelectorClickResponder::onClick(const Object* sender) {
    // Nothing opens unless the sender is also a native object that has its control; a null sender
    // fails the cast too.
    const auto* native = dynamic_cast<const Mac::IMacObject*>(sender);
    if (!native || !native->getControlRef()) return;
    openSelector(Mac::toGlobal(native->getWindowRef(), sender->getWindowBounds()).getMacRect());
}

EventResponderRegistry& EventResponderRegistry::instance() {
    static auto* registry = new EventResponderRegistry; // responders that are globals leave it late
    return *registry;
}

void EventResponderRegistry::add(EventResponder* responder) {
    if (!responder->getName().empty()) responders[responder->getName()] = responder;
}

void EventResponderRegistry::remove(const EventResponder* responder) {
    // For a responder without a name find() gives null, as add() stores no empty name; for one
    // whose name was taken over it gives the successor. Neither is erased.
    if (find(responder->getName()) == responder) responders.erase(responder->getName());
}

EventResponder* EventResponderRegistry::find(const std::string& name) const {
    const auto found = responders.find(name);
    return found == responders.end() ? nullptr : found->second;
}

} // namespace Tessary::Umbrane::Framework
