// A panel that slides out of the right edge of its palette. While it is closed its own right edge shows there.
#pragma once

#include "Source/Framework/MacEvents.h"

namespace Tessary::Umbrane::Framework {

// Its boolean source opens and closes it; so does a press anywhere else.
class Drawer : public Mac::WindowObject {
public:
    Drawer(Object* parent, const Attributes& attributes);
    ~Drawer() override { endAnimation(); }

    void create() override;
    void onSourceChanged(const IDataSource* source) override;
    void notify(const std::string& message, const Attributes& parameters = {}) override;
    int32_t getClosedWidth() const override { return closedWidth; }
    int32_t getOpenHeight() const override { return open ? openHeight : 0; }

protected:
    Rect getContentBounds() const override;
    bool isWindowShown() const override { return visible && !animation.overlay; }
    OSStatus windowEventHandler(EventHandlerCallRef, EventRef event) override;
    OSStatus applicationEventHandler(EventHandlerCallRef, EventRef event) override;

private:
    // A picture of the open drawer slides in a window of its own meanwhile.
    struct AnimationData {
        WindowRef overlay = nullptr;
        CGImageRef image = nullptr;
        EventLoopTimerRef timer = nullptr;
        int frame = 0, frames = 1;
        bool opening = false;
    };

    void setOpen(bool opens);
    void startAnimation(bool opening);
    void animationTimer();
    void endAnimation();
    void updateTooltip() const;

    bool open;
    int32_t animationTime = 0; // milliseconds
    int32_t closedWidth = 51, openWidth, openHeight = 0;
    AnimationData animation;
};

} // namespace Tessary::Umbrane::Framework
