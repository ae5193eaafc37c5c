// The tree of views in a document's window. Views lie in the window's local coordinates and follow its edges.
#pragma once

#include "Platform/Controls/Controls.h"
#include "Source/Core/Qz/Geometry.h"

#include <memory>
#include <vector>

class UmbrWindow;

class UmbrView {
public:
    struct Bindings {
        bool left = false;
        bool right = false;
        bool top = false;
        bool bottom = false;

        void BindBottomLeft() { left = bottom = true; }
    };

    explicit UmbrView(const TQzRect& bounds) : bounds(bounds) {}
    UmbrView(const UmbrView&) = delete;
    UmbrView& operator=(const UmbrView&) = delete;
    virtual ~UmbrView() = default;

    // Takes the child and has it make what it shows.
    template <class View>
    View& AddChild(std::unique_ptr<View> child) {
        View& added = *child;
        Adopt(std::move(child));
        return added;
    }

    virtual void Create() {}
    virtual void Invalidate() {}
    virtual void Show(bool show);
    // Grows at the right or left edge and at the bottom or top one, and carries the children along as they are bound.
    // False when nothing changes.
    virtual bool Resize(int dw, int dh, bool fromRight, bool fromBottom);
    virtual void Move(int dx, int dy);
    virtual void BoundsChanged() {}

    // Of string list 401; 0: none.
    virtual int32_t GetToolTipIndex() const { return tool_tip; }
    virtual void SetToolTipIndex(int32_t index) { tool_tip = index; }

    UmbrView* FindChildView(TQzPoint local) const;
    UmbrWindow* GetUmbrWindow(); // the root; null when that is no window
    const TQzRect& GetBounds() const { return bounds; }
    Bindings& GetBindings() { return bindings; }
    const std::vector<std::unique_ptr<UmbrView>>& GetChildren() const { return children; }

protected:
    TQzRect bounds;
    void RemoveChildren() { children.clear(); }

private:
    void Adopt(std::unique_ptr<UmbrView> child);

    UmbrView* parent = nullptr;
    Bindings bindings;
    std::vector<std::unique_ptr<UmbrView>> children;
    int32_t tool_tip = 0;
};

// The control by which a view is drawn and clicked: the handler gets its draw, set-cursor and click events, and the
// view as its data.
ControlRef MakeViewControl(WindowRef window, const Rect& bounds, EventHandlerUPP handler, UmbrView* view);

class UmbrWindow : public UmbrView {
public:
    explicit UmbrWindow(WindowRef window) : UmbrView(GetWindowBounds(window)), window(window) {}

    WindowRef GetWindowRef() const { return window; }
    static TQzRect GetWindowBounds(WindowRef window); // of its port
    void LocalToGlobal(Point& p) const;
    void GlobalToLocal(Point& p) const;

protected:
    WindowRef window;
};
