/*
 * Keeps a button's state and value, while a subclass supplies the drawing and the hold timer.
 * Pointer events go through onMouseOver, onButtonDown, onButtonUp and onClick, in that order: the
 * release settles the latch, and the click then publishes the value to the data source and fires
 * the event. In the other direction onSourceChanged sets the latch without publishing, so a change
 * doesn't echo. pushed is the lasting latch; state is what shows at the moment and falls back to
 * the latch when the pointer leaves.
 */
#include "Source/Framework/Controls/Button.h"

#include "Source/Framework/PaletteProxy.h"

namespace Tessary::Umbrane::Framework {

namespace {

constexpr std::wstring_view kIcon = L"icon:";

std::string iconOf(const std::wstring& name) {
    return name.starts_with(kIcon) ? w_to_mb(name.substr(kIcon.size())) : std::string();
}

std::unique_ptr<NativePicture> loadImage(const std::wstring& name) {
    return name.empty() || name.starts_with(kIcon) ? nullptr : NativePicture::Load(Object::getImagePath(name));
}

} // namespace

Button::Button(Object* parent, const Attributes& attributes) : Object(parent, attributes) {
    attributes.read("command-id", commandID);
    clickAction = attributes["onClick"];
    toggle = attributes.contains("behaviour", "toggle");
    sticky = attributes.contains("behaviour", "sticky");
    dragAllowed = attributes.contains("behaviour", "drag-drop");
    iconic = attributes.contains("image-button-type", "iconic");
    showsBackground = !attributes.contains("image-button-type", "no-background");
    defaultPushed = attributes["default-pushed"] == "true";
    attributes.readHex("bg-color", backgroundColor);
    attributes.read("hold-time", holdTime);
    readImageNames(attributes);
    pushed = toggle && defaultPushed;
    if (pushed) state = ButtonStates::Down;
}

void Button::readImageNames(const Attributes& attributes) {
    constexpr std::wstring_view kEnabled = L"enabled:", kDisabled = L";disabled:";
    const std::wstring file = utf8_to_w(attributes["image-file"]);
    if (file.find(kEnabled) == file.npos) {
        imageName = file;
    } else if (const size_t end = file.find(L';'); end != file.npos && end >= kEnabled.size()) {
        // For "enabled:a.png;disabled:b.png" the semicolon is at 13, so characters 8 to 12 give
        // "a.png" and the rest from 13 + 10 = 23 gives "b.png". The condition above keeps end - 8
        // from wrapping below zero; the min below keeps substr from throwing when the text ends
        // early.
        imageName = file.substr(kEnabled.size(), end - kEnabled.size());
        disabledImageName = file.substr(std::min(file.size(), end + kDisabled.size()));
    }
    pushedIcon = iconOf(utf8_to_w(attributes["image-pushed"]));
    alignLeft = !imageName.empty() && attributes["image-align"] == "left";
    overlayName = utf8_to_w(attributes["image-overlay"]);
    constexpr const char* kBackgrounds[kStates] = {"image-up", "image-over", "image-down", "image-pushed"};
    for (size_t i = 0; i < kStates && showsBackground; ++i)
        backgroundNames[i] = utf8_to_w(attributes[kBackgrounds[i]]);
}

void Button::create() {
    Object::create();
    connectClick();
}

void Button::create(const Rect& place, bool isIconic) {
    bounds = place;
    iconic = isIconic;
    preCreate();
    create();
}

void Button::connectClick() {
    constexpr std::string_view kResponder = "event-responder:";
    // create can run again, as it does at the end of copyAttributesTo; without this the old
    // responder would stay registered beside the new one.
    if (clickResponder) click.unregisterForEvent(std::exchange(clickResponder, nullptr));
    if (clickAction == "proxy") {
        if (commandID == -1) createPaletteProxyObject(function, -1, ProxyType::None);
        if (proxy && commandID != -1) doubleClick.registerForEvent(proxy.get());
        clickResponder = proxy.get();
    } else if (clickAction.find(kResponder) != std::string::npos) {
        clickResponder = EventResponderRegistry::instance().find(clickAction.substr(kResponder.size()));
    }
    if (clickResponder) click.registerForEvent(clickResponder);
}

void Button::setClick(const std::string& action, const std::string& functionName) {
    clickAction = action;
    function = functionName;
}

void Button::copyAttributesTo(Button* target) const {
    copyCommonAttributesTo(*target);
    target->clickAction = clickAction;
    target->backgroundNames = backgroundNames;
    // The cached pictures belong to the target's old names; once emptied, they are loaded anew by
    // getBackground.
    target->backgrounds = {};
    target->toggle = toggle;
    target->sticky = sticky;
    target->iconic = iconic;
    target->icon = icon;
    target->pushed = pushed;
    target->commandID = commandID;
    target->defaultPushed = defaultPushed;
    target->alignLeft = alignLeft;
    target->backgroundColor = backgroundColor;
    target->showsBackground = showsBackground;
    target->setPicture(picture.get());
    // The qualified call keeps to Button's own create, even if the target's class overrides it,
    // and connects the click action just copied.
    target->Button::create();
}

// --- Pictures

void Button::initPictureSource() {
    overlayPicture = loadImage(overlayName);
    icon = iconOf(imageName);
    overlayIcon = iconOf(overlayName);
    // A name that stands for a data source brings its picture through onPictureChanged; any other
    // name is loaded as a file here.
    if (const std::string name = w_to_mb(imageName); pictureBinding.isTaggedDataSource(name)) {
        pictureBinding.bind(name, this, &Button::onPictureChanged);
    } else if (!imageName.empty()) {
        picture = loadImage(imageName);
        disabledPicture = loadImage(disabledImageName);
    }
    updateBounds();
}

void Button::onPictureChanged(const IDataSource* source) {
    if (const auto* value = valueOf<NativePicture*>(source)) setPicture(*value);
}

void Button::setImage(const std::wstring& name) {
    imageName = name;
    initPictureSource();
    updatePicture();
}

void Button::setOverlayImage(const std::wstring& name) {
    overlayName = name;
    initPictureSource();
    updatePicture();
}

void Button::setPicture(const NativePicture* newPicture) {
    // The copy is made before the old picture is let go, so newPicture may be the present one;
    // previous keeps the old one alive until the display has been updated.
    const auto previous = std::exchange(picture, newPicture ? std::make_unique<NativePicture>(newPicture) : nullptr);
    updatePicture();
    updateBounds();
}

const NativePicture* Button::shownPicture() const {
    if (!picture || !picture->Valid()) return nullptr;
    return !isEnabledInWindow() && disabledPicture ? disabledPicture.get() : picture.get();
}

const NativePicture* Button::getBackground(ButtonStates of) {
    const auto index = static_cast<size_t>(of);
    // Loaded at first use. The index is the order of ButtonStates, which kBackgrounds in
    // readImageNames must match.
    if (!backgrounds[index]) backgrounds[index] = loadImage(backgroundNames[index]);
    return backgrounds[index].get();
}

void Button::updateBounds() {
    if (controlSize != ControlSizes::SizeToFit) return;
    int32_t width = 0, height = 0;
    // The button becomes as wide and as high as its largest parts: a 20 by 16 picture on a 24 by
    // 12 background gives 24 by 16.
    const auto hold = [&](const NativePicture* part) {
        if (!part) return;
        width = std::max(width, static_cast<int32_t>(part->getWidth()));
        height = std::max(height, static_cast<int32_t>(part->getHeight()));
    };
    hold(picture.get());
    hold(overlayPicture.get());
    for (size_t i = 0; i < kStates && showsBackground; ++i)
        hold(getBackground(static_cast<ButtonStates>(i)));
    move(bounds.left, bounds.top, width, height);
}

// --- The pointer

void Button::setState(ButtonStates newState) {
    const bool resting = newState == ButtonStates::Up || newState == ButtonStates::Over;
    // A latched toggle button rests in Down, not in Up or Over, so that moving the pointer across
    // it doesn't hide the latch.
    state = resting && toggle && pushed ? ButtonStates::Down : newState;
}

void Button::onMouseOver() {
    if (state == ButtonStates::Over || (toggle && pushed)) return;
    if (isEnabled()) setState(ButtonStates::Over);
    invalidate();
}

void Button::onButtonDown() {
    if (!isEnabled()) return;
    state = ButtonStates::Pushed;
    invalidate();
    // A negative holdTime, the default, means that the button has no click-and-hold.
    if (holdTime >= 0) startHoldTimer();
}

void Button::onHoldTimer() {
    stopHoldTimer();
    clickAndHold.fireEvent(this);
}

void Button::onButtonUp() {
    stopHoldTimer();
    // A sticky button can't be unlatched by its own click; setToggleState does that, for instance
    // when the source changes.
    if (isEnabled() && toggle && pushed && sticky) {
        state = ButtonStates::Pushed;
    } else if (isEnabled()) {
        // Flipped before setState, which looks at pushed: the first release shows Down, the next
        // one Over.
        if (toggle) pushed = !pushed;
        setState(ButtonStates::Over);
    }
    invalidate();
}

void Button::onClick() {
    if (!isEnabled()) return;
    // The source is told first, so that responders to the click already find the new value.
    updateDataSource();
    click.fireEvent(this);
}

void Button::onDoubleClick() {
    if (!isEnabled()) return;
    publish(commandID);
    doubleClick.fireEvent(this);
}

void Button::onMouseLeave() {
    stopHoldTimer();
    setState(ButtonStates::Up);
    invalidate();
}

// --- Its value

void Button::setToggleState(bool on) {
    if (!toggle) return;
    pushed = on;
    state = on ? ButtonStates::Down : ButtonStates::Up;
    invalidate();
}

void Button::onSourceChanged(const IDataSource* source) {
    // commandID 0 stands for false and any other for true: with 0, a source that turns false
    // latches the button.
    if (const bool* on = valueOf<bool>(source))
        setToggleState(*on == (commandID != 0));
    else if (const int16_t* chosen = valueOf<int16_t>(source); chosen && commandID != -1)
        setToggleState(*chosen == commandID);
}

void Button::updateDataSource() {
    // A number is tried first; if publish doesn't take it, a bool goes out: the latch itself for
    // commandID -1, else the value that the button stands for.
    if (!publish(commandID)) publish(commandID == -1 ? pushed : commandID != 0);
}

void Button::onEnabledChanged(const IDataSource* source) {
    Object::onEnabledChanged(source);
    updatePicture();
}

void Button::notify(const std::string& message, const Attributes& parameters) {
    // Only once: a group tells again whenever the screen changes its size, and the user has chosen by then.
    if (message == Messages::kGroup_FinishedLoading && std::exchange(defaultPushed, false)) updateDataSource();
    if (message == Messages::kShowModalDialog) disable();
    if (message == Messages::kCloseModalDialog) restoreEnabledState();
    Object::notify(message, parameters);
}

} // namespace Tessary::Umbrane::Framework
