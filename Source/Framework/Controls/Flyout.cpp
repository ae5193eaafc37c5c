/*
 * Shows one of several buttons on a face in the parent and opens them all in a utility window when
 * the face is held. create makes the window and the face, creationComplete measures and lays out
 * the members once they exist, and a change of the int16_t source puts the matching member on the
 * face and closes the window.
 */
#include "Source/Framework/Controls/Flyout.h"

namespace Tessary::Umbrane::Framework {

Flyout::Flyout(Object* parent, const Attributes& attributes) : WindowObject(parent, attributes) {
    attributes.read("flyout-width", popupWidth);
    attributes.read("flyout-height", popupHeight);
    attributes.read("hold-time", holdTime);
    attributes.read("default", defaultMember);
    if (flowDirection == Flow::None) flowDirection = Flow::LeftToRight;
}

void Flyout::create() {
    createWindow(kUtilityWindowClass, kWindowNoTitleBarAttribute);
    installApplicationEventHandler(
        {{kEventClassMouse, kEventMouseDown}, {kEventClassApplication, kEventAppDeactivated}});
    if (getParentPtr()) {
        face = new Mac::Button(getParentPtr());
        face->setControlSize(ControlSizes::Toolbox);
        // Placed by hand, the flyout gives its place to the face; in a flow the face has one of its own.
        face->create(bounds.left >= 0 ? bounds : Rect(-1, -1, -1, -1), true);
        face->clickAndHoldEvent().registerForEvent(this);
        face->setOverlayImage(L"icon:flyout-mark");
        face->setHoldTime(holdTime);
    }
    followUpdateCategory();
    Object::create();
}

void Flyout::creationComplete() {
    // A negative default becomes a huge size_t and fails the test, so the face stays as it was
    // created.
    if (static_cast<size_t>(defaultMember) < getChildren().size())
        showOnFace(*getChildren()[static_cast<size_t>(defaultMember)]);
    // With neither size in the layout, three members of 48 by 34 give 3 * (48 + 3) + 6 = 159 wide
    // and 34 + 6 = 40 high. This comes before flow, as getContainerRect returns these sizes.
    if (popupWidth == 0 || popupHeight == 0) {
        for (const auto& member : getChildren()) {
            popupWidth += member->getBounds().width + kGap;
            popupHeight = std::max(popupHeight, member->getBounds().height);
        }
        popupWidth += 2 * kGap;
        popupHeight += 2 * kGap;
    }
    flow();
    updateNative();
}

Rect Flyout::getContentBounds() const {
    const Rect place = getWindowBounds();
    // Centred on the height of its place: 40 high at 100, with a popup 60 high, gives a top of 90.
    return Mac::toGlobal(Mac::windowOfParent(*this),
                         {place.left, place.top + (place.height - popupHeight) / 2, popupWidth, popupHeight});
}

void Flyout::showOnFace(const Object& member) {
    const auto* button = dynamic_cast<const Button*>(&member);
    if (!button || !face) return;
    button->copyAttributesTo(face);
    face->invalidate();
}

void Flyout::onSourceChanged(const IDataSource* source) {
    const int16_t* chosen = valueOf<int16_t>(source);
    if (!chosen) return;
    const auto member = std::ranges::find_if(getChildren(), [&](const auto& child) {
        const auto* button = dynamic_cast<const Button*>(child.get());
        return button && button->getCommandID() == *chosen;
    });
    // An unknown command leaves the face alone, but the window closes all the same.
    if (member != getChildren().end()) showOnFace(**member);
    hide();
}

void Flyout::onClickAndHold(const Object*) { visible ? hide() : show(); }

OSStatus Flyout::applicationEventHandler(EventHandlerCallRef, EventRef event) {
    // A press inside leaves the window open for the button there; the event is passed on either
    // way.
    if (visible && (GetEventClass(event) != kEventClassMouse || !contentContains(event))) hide();
    return eventNotHandledErr;
}

} // namespace Tessary::Umbrane::Framework
