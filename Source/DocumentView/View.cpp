/*
 * Keeps a tree of views in which a parent owns its children and hands moves, changes of size and
 * showing down to them. Each view changes its own bounds first, then tells its subclass through
 * BoundsChanged, and then turns to its children. The window is the root, found by climbing the
 * parents, and it converts points between its own coordinates and the screen's.
 */
#include "Source/DocumentView/View.h"

#include "Platform/Drawing/QuickDraw.h"

// The parent is set before Create runs, because Create may need the window, which GetUmbrWindow
// finds through the parents.
void UmbrView::Adopt(std::unique_ptr<UmbrView> child) {
    child->parent = this;
    children.push_back(std::move(child));
    children.back()->Create();
}

void UmbrView::Show(bool show) {
    for (const auto& child : children)
        child->Show(show);
}

void UmbrView::Move(int dx, int dy) {
    if (dx == 0 && dy == 0) return;
    // Once for the place it leaves and, after the offset, once for the place it comes to.
    Invalidate();
    bounds.Offset(dx, dy);
    Invalidate();
    BoundsChanged();
    for (const auto& child : children)
        child->Move(dx, dy);
}

// The bindings decide what a child does. With dw = 100, one bound left and right grows by 100, one
// bound right alone moves by 100, and one bound left alone or not at all stays as it is. The same
// goes for top and bottom with dh.
bool UmbrView::Resize(int dw, int dh, bool fromRight, bool fromBottom) {
    if (dw == 0 && dh == 0) return false;
    Invalidate();
    (fromRight ? bounds.right : bounds.left) += dw;
    (fromBottom ? bounds.bottom : bounds.top) += dh;
    BoundsChanged();
    const auto grows = [](bool near, bool far) { return near && far; };
    const auto follows = [](bool near, bool far) { return far && !near; };
    for (const auto& child : children) {
        const Bindings& edges = child->bindings;
        child->Move(follows(edges.left, edges.right) ? dw : 0, follows(edges.top, edges.bottom) ? dh : 0);
        child->Resize(grows(edges.left, edges.right) ? dw : 0, grows(edges.top, edges.bottom) ? dh : 0, fromRight,
                      fromBottom);
    }
    return true;
}

ControlRef MakeViewControl(WindowRef window, const Rect& bounds, EventHandlerUPP handler, UmbrView* view) {
    static constexpr EventTypeSpec kEvents[] = {{kEventClassControl, kEventControlDraw},
                                                {kEventClassControl, kEventControlSetCursor},
                                                {kEventClassControl, kEventControlClick}};
    ControlRef control = nullptr;
    if (CreateUserPaneControl(window, &bounds, 0, &control) != noErr) return nullptr;
    // The pane has no parts of its own, so each point in it answers as a button; part 0 would mean
    // that nothing was hit.
    const ControlUserPaneHitTestUPP everywhere = [](ControlRef, Point) -> ControlPartCode {
        return kControlButtonPart;
    };
    SetControlData(control, kControlEntireControl, kControlUserPaneHitTestProcTag, sizeof everywhere, &everywhere);
    InstallControlEventHandler(control, handler, std::size(kEvents), kEvents, view, nullptr);
    return control;
}

// Looks at direct children alone. Where two overlap, the one added first is found.
UmbrView* UmbrView::FindChildView(TQzPoint local) const {
    for (const auto& child : children)
        if (child->bounds.PtInside(local)) return child.get();
    return nullptr;
}

UmbrWindow* UmbrView::GetUmbrWindow() {
    UmbrView* root = this;
    while (root->parent)
        root = root->parent;
    return dynamic_cast<UmbrWindow*>(root);
}

TQzRect UmbrWindow::GetWindowBounds(WindowRef window) {
    Rect r;
    GetWindowPortBounds(window, &r);
    return {r.left, r.top, r.right, r.bottom};
}

void UmbrWindow::LocalToGlobal(Point& p) const {
    // QuickDraw converts by the current port, so this window's port is made current for the call
    // and the former one comes back afterwards.
    const PortGuard port(GetWindowPort(window));
    ::LocalToGlobal(&p);
}

void UmbrWindow::GlobalToLocal(Point& p) const {
    const PortGuard port(GetWindowPort(window));
    ::GlobalToLocal(&p);
}
