// Buttons that share one place: the current one shows there, and holding it opens all of them beside it.
#pragma once

#include "Source/Framework/Controls/MacButton.h"

namespace Tessary::Umbrane::Framework {

class Flyout : public Mac::WindowObject, public EventResponder {
public:
    Flyout(Object* parent, const Attributes& attributes);

    void create() override;
    void creationComplete() override;
    void onSourceChanged(const IDataSource* source) override;
    void onClickAndHold(const Object*) override;
    Rect getContainerRect() const override { return {0, 0, popupWidth, popupHeight}; }

protected:
    Size getDefaultSize() const override { return {48, 40}; }
    Spacing getSpacing() const override { return {kGap, kGap, kGap, kGap}; }
    bool includeInFlow() const override { return false; }
    Rect getContentBounds() const override;
    OSStatus applicationEventHandler(EventHandlerCallRef, EventRef event) override;

private:
    static constexpr int32_t kGap = 3;

    void showOnFace(const Object& member);

    Mac::Button* face = nullptr; // a child of the parent
    int32_t popupWidth = 0, popupHeight = 0, holdTime = 500;
    int16_t defaultMember = 0;
};

} // namespace Tessary::Umbrane::Framework
