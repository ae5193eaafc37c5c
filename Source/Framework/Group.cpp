/*
 * Sizes a row by its children once they are complete, and makes the lines and gaps between
 * objects.
 */
#include "Source/Framework/Group.h"

namespace Tessary::Umbrane::Framework {

void Group::creationComplete() {
    // Widths add up and the greatest height counts: children of 40 by 42 and 27 by 11 give 67 by
    // 42.
    bounds.width = bounds.height = 0;
    for (const auto& child : getChildren()) {
        bounds.width += child->getBounds().width;
        bounds.height = std::max(bounds.height, child->getBounds().height);
    }
    onParentSizeChanged();
    Object::creationComplete();
}

void Group::onParentSizeChanged() {
    Object::onParentSizeChanged();
    notify(Messages::kGroup_FinishedLoading);
}

Divider::Divider(Object* parent, const Attributes& attributes)
    : NativeControl(parent, attributes), horizontal(attributes["orientation"] == "horizontal") {
    attributes.read("length", horizontal ? bounds.width : bounds.height);
}

void Divider::create() {
    // Only a horizontal divider gets a control; the other kind just takes up room.
    if (const ::Rect place = controlRect(); horizontal) CreateSeparatorControl(getWindowRef(), &place, &control);
    Object::create();
}

} // namespace Tessary::Umbrane::Framework
