// The ground behind the palettes: the whole screen while documents are maximised, else a frame that keeps documents
// from showing between the docked palettes.
#pragma once

#include "Source/Framework/MacEvents.h"

namespace Tessary::Umbrane::Framework {

inline constexpr int16_t kBackgroundWindowNormal = 0, kBackgroundWindowMaximized = 1;
extern DataSource<int16_t> backgroundWindowStateDS;
// By how many pixels a maximised document window resists, and snaps: what the layouts say, or the usual number.
int32_t DragThreshold();
// A quiet line in the middle of the area; an empty one takes it away.
void ShowOnGround(const ::Rect& area, const std::string& utf8);

class Background_Window : public Mac::WindowObject {
public:
    Background_Window(Object* parent, const Attributes& attributes);
    ~Background_Window() override;

    void create() override;
    void notify(const std::string& message, const Attributes& parameters = {}) override;
    void onSourceChanged(const IDataSource* source) override;
    int32_t DragThreshold() const { return dragThreshold; }
    void Paint();

    static constexpr int32_t kUsualDragThreshold = 15;

protected:
    bool hidesWithPalettes() const override { return false; }
    Rect getContentBounds() const override;
    OSStatus windowEventHandler(EventHandlerCallRef, EventRef) override;

private:
    void setMode(int16_t newMode);
    void CreatePath(CGContextRef context, const Rect& all) const;

    std::optional<uint32_t> colour = 0xFFFFFFFF; // none: the look's ground
    int32_t padding = 7, cornerRadius = 8, drawerCornerRadius = 15, dragThreshold = kUsualDragThreshold;
    bool noBackgroundWindow;
    WindowGroupRef group = nullptr;
    int16_t mode = kBackgroundWindowMaximized;
};

} // namespace Tessary::Umbrane::Framework
