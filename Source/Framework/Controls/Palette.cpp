#include "Source/Framework/Controls/Palette.h"

namespace Tessary::Umbrane::Framework {

Palette::Palette(Object* parent, const Attributes& attributes)
    : WindowObject(parent, attributes), child(attributes["child"] == "true") {
    attributes.read("command-id", commandID);
}

void Palette::create() {
    onParentSizeChanged();
    createWindow(kFloatingWindowClass,
                 isFixed() ? kWindowNoTitleBarAttribute | kWindowNoShadowAttribute : kWindowCloseBoxAttribute);
    installWindowEventHandler({{kEventClassMouse, kEventMouseDown}});
    if (!isFixed())
        installWindowEventHandler(
            {{kEventClassWindow, kEventWindowClose}, {kEventClassWindow, kEventWindowDragCompleted}});
    if (commandID != -1) followUpdateCategory();
    Object::create();
}

void Palette::onSourceChanged(const IDataSource* source) {
    if (const int16_t* value = valueOf<int16_t>(source)) *value == commandID ? show() : hide();
}

Rect Palette::getCompleteBounds() const {
    Rect whole = bounds;
    for (const auto& inner : getChildren()) {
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
