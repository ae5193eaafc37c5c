// A floating window with the controls of a layout.
#pragma once

#include "Source/Framework/MacEvents.h"

namespace Tessary::Umbrane::Framework {

// With a command id it shows while its source holds that number.
class Palette : public Mac::WindowObject {
public:
    Palette(Object* parent, const Attributes& attributes);

    void create() override;
    void onSourceChanged(const IDataSource* source) override;
    Rect getCompleteBounds() const override;
    void onParentSizeChanged() override;

protected:
    Size getDefaultSize() const override { return {48, 44}; }
    Rect getContentBounds() const override;
    void onPositionChanged(const IDataSource*) override { notify(Messages::kMainFrame_Resize); }
    OSStatus windowEventHandler(EventHandlerCallRef, EventRef event) override;

private:
    // Without a title bar, and placed from the corner of the main screen.
    bool isFixed() const { return getDockStyle() != Dock::None || child; }

    int16_t commandID = -1;
    bool child;
};

} // namespace Tessary::Umbrane::Framework
