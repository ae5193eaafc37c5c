// What a button does: pushing, latching, standing for one value of a source. Mac::Button shows it.
#pragma once

#include "Source/Framework/Events.h"
#include "Source/Framework/NativePicture.h"
#include "Source/Framework/Object.h"

namespace Tessary::Umbrane::Framework {

class Button : public Object {
public:
    // Down: latched. Pushed: the pointer presses it.
    enum class ButtonStates : uint8_t { Up, Over, Down, Pushed };
    static constexpr uint32_t kNoBackgroundColor = 0xFFFFFFFF;

    explicit Button(Object* parent, const Attributes& attributes = {});

    void create() override;
    // For buttons that other controls make; a negative size is the usual one.
    void create(const Rect& place, bool isIconic);

    // "proxy" runs the function; "event-responder:name" calls that responder.
    void setClick(const std::string& action, const std::string& functionName);
    void setImage(const std::wstring& name);
    void setOverlayImage(const std::wstring& name);
    void setPicture(const NativePicture* newPicture); // keeps a copy
    void setBackgroundColor(uint32_t colour) { backgroundColor = colour; }
    void showBackgroundImages(bool shown) { showsBackground = shown; }
    void allowDragDrop(bool allowed) { dragAllowed = allowed; }
    void setHoldTime(int32_t milliseconds) { holdTime = milliseconds; }
    void setToggleState(bool on);
    // Makes another button look and act like this one.
    void copyAttributesTo(Button* target) const;

    int16_t getCommandID() const { return commandID; }
    ButtonStates getState() const { return state; }
    Event& clickEvent() { return click; }
    Event& doubleClickEvent() { return doubleClick; }
    Event& dragEvent() { return drag; }
    Event& clickAndHoldEvent() { return clickAndHold; }

    void onSourceChanged(const IDataSource* source) override;
    void notify(const std::string& message, const Attributes& parameters = {}) override;

protected:
    // In the order in which the pointer brings them.
    void onMouseOver();
    void onButtonDown();
    void onDrag() { drag.fireEvent(this); }
    void onHoldTimer();
    void onButtonUp();
    void onClick();
    void onDoubleClick();
    void onMouseLeave();

    virtual void startHoldTimer() = 0;
    virtual void stopHoldTimer() = 0;
    virtual void updatePicture() = 0;

    ProxyType getProxyType() const override { return ProxyType::Short; }
    void onEnabledChanged(const IDataSource* source) override;
    void initPictureSource();
    const NativePicture* shownPicture() const; // null for none
    const NativePicture* getBackground(ButtonStates of);

    bool toggle = false, iconic = false, pushed = false, dragAllowed = false, showsBackground = true;
    bool alignLeft = false;
    uint32_t backgroundColor = kNoBackgroundColor; // its low byte is a grey
    int32_t holdTime = -1;
    std::string icon, pushedIcon, overlayIcon; // of the program's icons, where a layout says "icon:" and a name
    std::unique_ptr<NativePicture> picture, disabledPicture, overlayPicture;

private:
    static constexpr size_t kStates = 4;

    void readImageNames(const Attributes& attributes);
    void connectClick();
    void setState(ButtonStates newState);
    void updateDataSource();
    void updateBounds();
    void onPictureChanged(const IDataSource* source);

    std::string clickAction;
    std::wstring imageName, disabledImageName, overlayName;
    std::array<std::wstring, kStates> backgroundNames;
    std::array<std::unique_ptr<NativePicture>, kStates> backgrounds;
    bool sticky = false, defaultPushed = false;
    int16_t commandID = -1;
    ButtonStates state = ButtonStates::Up;
    EventClick click;
    EventDoubleClick doubleClick;
    EventDrag drag;
    EventClickAndHold clickAndHold;
    EventResponder* clickResponder = nullptr; // the one that the click action named
    AttributeBinding<NativePicture*, Button> pictureBinding;
};

} // namespace Tessary::Umbrane::Framework
