/*
 * Runs a window's tree of views: visibility, activation, drawing and mouse events pass from a view
 * to the subviews that it owns. All rectangles share the window's coordinates, so moving a view
 * has to move its whole subtree. Broadcasters and listeners keep pointers to each other and clear
 * both sides when either ends. The last part lends out the current brush, which is saved at the
 * first change and restored when the outermost BLStBrushState ends.
 */
#include "Source/VuvudAzo/BLView/BLView.h"

#include "Platform/Basics/Text.h"
#include "Platform/Events/CarbonEvents.h"
#include "Platform/Events/LateInput.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Scripting/Recording.h"

BLView* BLView::sLastMousedView = nullptr;

BLView::~BLView() {
    if (sLastMousedView == this) sLastMousedView = nullptr;
    // The children are destroyed after this body has run, and must not reach back into a parent
    // that is half gone.
    for (const auto& child : subviews)
        child->m_SuperView = nullptr;
}

BLView* BLView::adopt(std::unique_ptr<BLView> child, int itsBindings) {
    BLView* view = subviews.emplace_back(std::move(child)).get();
    view->m_SuperView = this;
    view->bindings = itsBindings;
    view->active = active;
    view->shown.inherited = isVisible();
    view->enabled.inherited = isEnabled();
    // Comes last, as overrides such as that of BLSelector call getWindow() and need the view
    // linked to its parent.
    view->create();
    return view;
}

void BLView::removeView(const BLView* child) {
    // Must come before the erasure, which destroys the child and leaves the caller's pointer
    // dangling.
    child->invalidate();
    std::erase_if(subviews, [child](const auto& view) { return view.get() == child; });
}

// Changes one part, own or inherited, of the shown or enabled switch. The part is stored in any
// case, but the work goes on to the subviews only if the combined state flips; they receive the
// new state as their inherited part and keep their own.
void BLView::set(Switch BLView::*which, bool Switch::*part, bool on) {
    Switch& state = this->*which;
    const bool before = state.on();
    state.*part = on;
    if (state.on() == before) return;
    invalidate();
    if (which == &BLView::shown) showSelf(!before);
    for (const auto& child : subviews)
        child->set(which, &Switch::inherited, !before);
}

void BLView::show(bool on) { set(&BLView::shown, &Switch::own, on); }
void BLView::enable(bool on) { set(&BLView::enabled, &Switch::own, on); }

void BLView::invalidate() const {
    if (const WindowRef window = getWindow()) InvalWindowRect(window, &rect);
}

// --- Places

void BLView::moveSelf(int dh, int dv) {
    // Invalidated before and after the change, so that both the old place and the new one are
    // redrawn.
    invalidate();
    rect = offset_rect(rect, dh, dv);
    invalidate();
}

void BLView::resizeSelf(int dh, int dv) {
    invalidate();
    rect = make_rect(rect.top, rect.left, rect.bottom + dv, rect.right + dh);
    invalidate();
}

void BLView::move(int dh, int dv) {
    moveSelf(dh, dv);
    for (const auto& child : subviews)
        child->move(dh, dv);
}

void BLView::resize(int dh, int dv) {
    resizeSelf(dh, dv);
    for (const auto& child : subviews) {
        // Along each axis a child bound to both edges grows, one bound only to the right or bottom
        // edge moves, and any other stays. If the parent gets 10 wider, a child bound to the right
        // moves by 10, and one bound to left and right becomes 10 wider and passes that on to its
        // own subviews.
        const int across = child->bindings & (BLEdge::Left | BLEdge::Right), down = child->bindings & BLEdge::Height;
        const int move_h = across == BLEdge::Right ? dh : 0, move_v = down == BLEdge::Bottom ? dv : 0;
        const int grow_h = across == (BLEdge::Left | BLEdge::Right) ? dh : 0, grow_v = down == BLEdge::Height ? dv : 0;
        if (move_h || move_v) child->move(move_h, move_v);
        if (grow_h || grow_v) child->resize(grow_h, grow_v);
    }
}

// --- Events

void BLView::activate_event(bool on) {
    if (std::exchange(active, on) == on) return;
    activateSelf(on);
    for (const auto& child : subviews)
        child->activate_event(on);
}

void BLView::update_event(const Region& area) {
    Region wanted = area, whole(rect);
    SectRgn(&wanted, &whole, &wanted);
    if (EmptyRgn(&wanted)) return;
    // Opaque children are cut out of what this view paints itself, which avoids painting beneath
    // them. They are still given the whole wanted area below, after their parent has drawn.
    Region revealed = wanted;
    for (const auto& child : subviews)
        if (Region covered(child->rect); child->opaque && child->isVisible()) DiffRgn(&revealed, &covered, &revealed);
    SetClip(&revealed);
    updateSelf();
    for (const auto& child : subviews)
        if (child->isVisible()) child->update_event(wanted);
}

void BLView::redraw() {
    // Starts at the root, because a view that is not opaque needs its parents' background drawn
    // first; the area is limited to this view.
    BLView* top = this;
    while (top->m_SuperView)
        top = top->m_SuperView;
    const PortGuard port(GetWindowPort(getWindow()));
    const ClipGuard clip;
    top->update_event(Region(rect));
}

// Follows the mouse until the button is released or tracking fails, redrawing only when the
// pointer crosses the edge. Returns whether it was last inside, and leaves pressed false.
bool BLView::trackPress(bool& pressed) {
    pressed = true;
    redraw();
    Point where;
    MouseTrackingResult result = kMouseTrackingMouseDown;
    while (result != kMouseTrackingMouseUp &&
           TrackMouseLocation(GetWindowPort(getWindow()), &where, &result) == noErr) {
        const bool inside = PtInRect(where, &rect);
        if (std::exchange(pressed, inside) != inside) redraw();
    }
    invalidate();
    return std::exchange(pressed, false);
}

BLView* BLView::findViewHitBy(Point where) const {
    for (const auto& child : subviews)
        if (child->isVisible() && PtInRect(where, &child->rect)) return child.get();
    return nullptr;
}

bool BLView::mouse_down_event(const EventRecord& event) {
    // A hit on a disabled child ends here with false; this view does not handle the click in its
    // place.
    if (BLView* child = findViewHitBy(event.where)) return child->isEnabled() && child->mouse_down_event(event);
    dispose_global_tool_tip();
    return IsOtherButtonPress() || mouseDownSelf(event);
}

void BLView::mouse_up_event(const EventRecord& event) {
    // Looked up afresh, so the release goes to the view now under the pointer, which need not be
    // the one that was pressed.
    BLView* child = findViewHitBy(event.where);
    if (!child) return mouseUpSelf(event);
    if (child->isEnabled()) child->mouse_up_event(event);
}

bool BLView::track_cursor(const EventRecord& event) {
    if (!isVisible()) return false;
    // Unlike clicks, tracking also reaches disabled children.
    if (BLView* child = findViewHitBy(event.where)) return child->track_cursor(event);
    sLastMousedView = this;
    return trackCursorSelf(event);
}

bool BLView::trackCursorSelf(const EventRecord&) {
    set_arrow_cursor();
    return true;
}

void BLView::ShowToolTip(Point where) {
    if (tool_tip)
        set_global_tool_tip(create_tool_tip(PStr(IndexedString(kCreatorTexts, tool_tip)), where, getWindow()));
}

// --- Messages

BLBroadcaster::~BLBroadcaster() {
    // Ends because removeListener takes the listener out of both lists, including repeated
    // entries.
    while (!listeners.empty())
        removeListener(listeners.back());
}

BLListener::~BLListener() {
    while (!broadcasters.empty())
        broadcasters.back()->removeListener(this);
}

void BLBroadcaster::addListener(BLListener* listener) {
    if (!listener) return;
    listeners.push_back(listener);
    listener->broadcasters.push_back(this);
}

void BLBroadcaster::removeListener(BLListener* listener) {
    std::erase(listeners, listener);
    std::erase(listener->broadcasters, this);
}

void BLBroadcaster::setValueMessage(BLMessage message, BLListener* listener) {
    value_message = message;
    addListener(listener);
}

void BLBroadcaster::broadcastMessage(BLMessage message) {
    // Goes by index, since a listener may add another while it handles the message, which can
    // reallocate the vector.
    for (size_t i = 0; message != BLMessage::None && i < listeners.size(); ++i)
        listeners[i]->listenToMessage(message, *this);
}

// --- The current brush

// The points that the user has set for cloning stay.
static void build_borrowed_brush() {
    const RecordingPause pause;
    const ScopedValue kept(reset_clone_points_on_brush_build, false);
    build_current_variant(false);
}

BLBrushController& BLBrushController::instance() {
    // Never deleted, so no order of destruction at exit can take it away from a view.
    static auto* controller = new BLBrushController;
    return *controller;
}

void BLBrushController::setCurrentBrush(const BrushDefinition& wanted, bool keepRadius, float maxRadius) {
    BrushDefinition brush = wanted;
    // A maxRadius of 0 means no limit; with 7, a radius of 20 becomes 7 and one of 3 stays.
    // keepRadius is applied afterwards and so wins over the limit.
    if (maxRadius != 0) brush.radius = std::min(brush.radius, maxRadius);
    if (keepRadius) brush.radius = bdef.radius;
    if (depth == 0) {
        set_current_brush(brush);
        return currentBrushChanged();
    }
    // Only the first change within a loan saves bdef; later ones would save a borrowed brush.
    if (!saved) saved = std::make_unique<BrushDefinition>(bdef);
    bdef = brush;
    build_borrowed_brush();
}

void BLBrushController::currentBrushChanged() {
    if (depth == 0) broadcastMessage(BLMessage::BrushChanged);
}

BLStBrushState::~BLStBrushState() {
    BLBrushController& controller = BLBrushController::instance();
    // Nested loans leave the restoring to the outermost one, and nothing is restored if no brush
    // was set meanwhile.
    if (--controller.depth > 0 || !controller.saved) return;
    take_dab_file(dab);
    // Empties saved as well, so that the next loan saves the brush anew. The brush is rebuilt only
    // once dab and bdef are both back.
    bdef = *std::exchange(controller.saved, nullptr);
    build_borrowed_brush();
}
