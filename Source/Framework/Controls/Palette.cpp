/*
 * Gives a group of controls a floating window of its own, either fixed to the main screen or
 * movable with a close box. The bounds are settled first, then the window is made from them and
 * its events are installed. With a command id, the source's number shows or hides the window;
 * closing it by hand only hides it.
 */
#include "Source/Framework/Controls/Palette.h"

namespace Tessary::Umbrane::Framework {

Palette::Palette(Object* parent, const Attributes& attributes)
    : WindowObject(parent, attributes), child(attributes["child"] == "true") {
    attributes.read("command-id", commandID);
}

void Palette::create() {
    onParentSizeChanged();
    createWindow(kFloatingWindowClass,
                 isFixed() ? kWindowNoTitleBarAttribute | kWindowNoShadowAttribute | kWindowNoActivatesAttribute
                           : kWindowCloseBoxAttribute);
    installWindowEventHandler({{kEventClassMouse, kEventMouseDown}});
    if (!isFixed())
        installWindowEventHandler(
            {{kEventClassWindow, kEventWindowClose}, {kEventClassWindow, kEventWindowDragCompleted}});
    // The value -1 means that no command id was given, and the palette then follows no source.
    if (commandID != -1) followUpdateCategory();
    Object::create();
}

void Palette::onSourceChanged(const IDataSource* source) {
    if (const int16_t* value = valueOf<int16_t>(source)) *value == commandID ? show() : hide();
}

// Where an open drawer needs more room, it rises over what lies above.
void Palette::onParentSizeChanged() {
    // The bottom edge stays in place: a child that needs 144 in a palette 44 high moves the top up
    // by 100.
    Object::onParentSizeChanged();
    for (const auto& inner : getChildren())
        if (const int32_t missing = inner->getOpenHeight() - bounds.height; missing > 0)
            move(bounds.left, bounds.top - missing, bounds.width, inner->getOpenHeight());
}

Rect Palette::getCompleteBounds() const {
    Rect whole = bounds;
    for (const auto& inner : getChildren()) {
        // Only the first child with a closed width adds to the palette's own.
        if (inner->getClosedWidth() == 0) continue;
        whole.width += inner->getClosedWidth();
        break;
    }
    return whole;
}

Rect Palette::getContentBounds() const {
    const Rect screen = isFixed() ? Rect::getMainWindowRect() : Rect();
    return bounds.offset(screen.left, screen.top);
}

OSStatus Palette::windowEventHandler(EventHandlerCallRef, EventRef event) {
    passPressToApplication(event);
    if (GetEventClass(event) != kEventClassWindow) return eventNotHandledErr;
    if (GetEventKind(event) == kEventWindowClose)
        hide(); // the window lives as long as the palette
    else
        bounds = Mac::toGlobal(window, getContainerRect());
    return noErr;
}

} // namespace Tessary::Umbrane::Framework
