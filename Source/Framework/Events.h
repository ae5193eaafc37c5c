// What the user does with a control, and who hears of it. Layouts name a responder as
// "event-responder:fill-color-click".
#pragma once

#include "Platform/Basics/Types.h"

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace Tessary::Umbrane::Framework {

class Object;
class EventResponder;

class Event {
public:
    virtual ~Event();

    // A responder is called once, however often it registers. It leaves before it goes.
    void registerForEvent(EventResponder* responder);
    void unregisterForEvent(EventResponder* responder);
    // Responders may come, go and end the sender meanwhile.
    void fireEvent(const Object* sender) const;

private:
    std::shared_ptr<std::vector<EventResponder*>> responders = std::make_shared<std::vector<EventResponder*>>();
};

class EventClick : public Event {};
class EventDoubleClick : public Event {};
class EventClickAndHold : public Event {};
class EventDrag : public Event {};

class EventResponder {
public:
    // With a name, layouts can find it.
    explicit EventResponder(std::string name = {});
    virtual ~EventResponder();
    EventResponder(const EventResponder&) = delete;
    EventResponder& operator=(const EventResponder&) = delete;

    const std::string& getName() const { return name; }
    // Calls one of the next three; drags are for those who override this.
    virtual void onEvent(const Event* event, const Object* sender);
    virtual void onClick(const Object*) {}
    virtual void onDoubleClick(const Object*) {}
    virtual void onClickAndHold(const Object*) {}

private:
    std::string name;
};

// Opens something under the clicked control, whose place on the screen it is told.
class SelectorClickResponder : public EventResponder {
public:
    SelectorClickResponder(std::string name, std::function<void(const ::Rect& global)> open);
    void onClick(const Object* sender) override;

private:
    std::function<void(const ::Rect&)> openSelector;
};

class EventResponderRegistry {
public:
    static EventResponderRegistry& instance();

    void add(EventResponder* responder); // takes the place of an earlier one of its name
    void remove(const EventResponder* responder);
    EventResponder* find(const std::string& name) const;

private:
    std::map<std::string, EventResponder*> responders;
};

namespace EventResponderNames {
inline constexpr const char* kCurrentColorClickEvent = "current-color-click";
inline constexpr const char* kPaperTextureClickEvent = "paper-texture-click";
inline constexpr const char* kFillColorClickEvent = "fill-color-click";
inline constexpr const char* kFillGradientClickEvent = "fill-gradient-click";
inline constexpr const char* kBrushNozzleClickEvent = "brush-nozzle-click";
inline constexpr const char* kBrushPatternClickEvent = "brush-pattern-click";
} // namespace EventResponderNames

} // namespace Tessary::Umbrane::Framework
