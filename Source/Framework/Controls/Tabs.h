// The categories of the brush library as tabs with their pictures. Choosing one lists its variants and takes none.
#pragma once

#include "Source/Framework/MacEvents.h"

namespace Tessary::Umbrane::Framework {

// The tabs stand in as many rows as the attribute "rows" allows; its children lie in the body below them.
class Tabs : public Mac::NativeControl<> {
public:
    Tabs(Object* parent, const Attributes& attributes);

    void create() override;
    void onSourceChanged(const IDataSource* source) override;
    Rect getContainerRect() const override;

protected:
    Rect getRoomForChildren() const override { return getContainerRect(); }
    OSStatus controlEventHandler(EventHandlerCallRef, EventRef event) override;
    OSStatus windowEventHandler(EventHandlerCallRef, EventRef event) override;

private:
    int tabsInRow() const;
    int tabCount() const; // of those that fit
    Rect tabRect(int index) const;
    int tabAt(EventRef mouseEvent) const; // -1 for none
    void onClick(int index);
    void onDraw() const;
    void drawName() const;

    int32_t mostRows = 1;
    int selectedTab = 0, taggedTab = -1;
};

} // namespace Tessary::Umbrane::Framework
