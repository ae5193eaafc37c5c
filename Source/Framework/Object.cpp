/*
 * Builds the tree of layout objects from attributes and keeps places and states in line with the
 * native side. Construction only reads values; create then ties the object to data sources or a
 * palette proxy. Places come either from flow, which lines up children without anchors, or from
 * onParentSizeChanged, which applies anchors, pads and docks when a message reports a new size.
 * Changes of place or state end in updateNative, which walks down the subtree because window
 * places and shown or enabled states derive from the ancestors.
 */
#include "Source/Framework/Object.h"

#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/Framework/PaletteProxy.h"
#include "Source/Framework/StringTable.h"
#include "Source/Palettes/ControlNames.h"
#include "Source/Workspaces/ContentsManager.h"

namespace Tessary::Umbrane::Framework {

::Rect Rect::getMacRect() const {
    // QuickDraw wants top, left, bottom, right in 16 bits, so every edge must fit that range. Left
    // 10, top 20, width 100, height 50 gives {20, 10, 70, 110}.
    return {static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(top + height),
            static_cast<int16_t>(left + width)};
}

Rect Rect::getMainWindowRect() { return Rect(Monitors::instance().getMain(false)); }

// --- Making one

Object::Object(Object* owner, const Attributes& attributes) : parent(owner) {
    if (parent) parent->children.emplace_back(this);
    // Caption and tooltip attributes hold references into the string table, not the text itself;
    // an empty reference skips the lookup.
    const auto text = [&](const char* name) {
        const std::string& reference = attributes[name];
        return reference.empty() ? std::wstring() : String::Table::instance()->getString(utf8_to_w(reference));
    };
    caption = text("caption");
    tooltip = text("tool-tip");
    readPlace(attributes);
    readState(attributes);
    updateCategory = attributes["update-category"];
    function = attributes["function"];
    dataSourceName = attributes["data-source"];
}

Object::~Object() {
    // Left to themselves, the members would go in reverse order: the children before the proxy,
    // and after the bindings and the tooltip. Here the proxy leaves the update table first, and
    // the children go while the parent's fields still exist.
    proxy.reset();
    children.clear();
}

void Object::readPlace(const Attributes& attributes) {
    attributes.read("x", bounds.left);
    attributes.read("y", bounds.top);
    attributes.read("width", bounds.width);
    attributes.read("height", bounds.height);

    constexpr std::pair<const char*, Anchor> kAnchors[] = {{"left", kLeft},        {"top", kTop},
                                                           {"right", kRight},      {"bottom", kBottom},
                                                           {"h-center", kHCenter}, {"v-center", kVCenter}};
    // Several words may be given, and their bits add up: left with right is 2 | 8 = 10, which
    // later stretches the object.
    for (const auto& [word, bit] : kAnchors)
        if (attributes.contains("anchor", word)) anchor |= bit;

    constexpr const char* kPads[kSides] = {"pad-left", "pad-right", "pad-top", "pad-bottom"};
    for (size_t side = 0; side < kSides; ++side) {
        // A pad is either a plain number, read now, or a tagged source, which is only noted here
        // and bound in create.
        if (const std::string& text = attributes[kPads[side]]; padBindings[side].isTaggedDataSource(text))
            padBindings[side].setDataSource(text);
        else
            attributes.read(kPads[side], pad[side]);
    }

    constexpr std::pair<const char*, Dock> kDocks[] = {
        {"top", Dock::Top}, {"left", Dock::Left}, {"right", Dock::Right}, {"bottom", Dock::Bottom}};
    for (const auto& [word, style] : kDocks)
        if (attributes["dock"] == word) dock = style;

    if (attributes["flow"] == "left-to-right") flowDirection = Flow::LeftToRight;
    if (attributes["flow"] == "top-to-bottom") flowDirection = Flow::TopToBottom;

    constexpr std::pair<const char*, ControlSizes> kStyles[] = {{"normal", ControlSizes::Normal},
                                                                {"small", ControlSizes::Small},
                                                                {"size-to-fit", ControlSizes::SizeToFit},
                                                                {"toolbox", ControlSizes::Toolbox}};
    // The first matching row wins, so the order of the table matters; without a match the size
    // stays Normal.
    const auto style = std::ranges::find_if(kStyles, [&](auto row) { return attributes.contains("style", row.first); });
    if (style != std::end(kStyles)) controlSize = style->second;
}

void Object::readState(const Attributes& attributes) {
    // A literal sets only initialVisibility, which notify acts on once loading is finished. With a
    // bound source it stays false, so loading does not override the source. The defaults differ:
    // only "true" asks for showing, while anything but "false" means enabled.
    if (const std::string& text = attributes["visible"]; visibilityBinding.isTaggedDataSource(text))
        visibilityBinding.setDataSource(text);
    else
        initialVisibility = text == "true";
    if (const std::string& text = attributes["enabled"]; enabledBinding.isTaggedDataSource(text))
        enabledBinding.setDataSource(text);
    else
        enabled = text != "false";
}

void Object::preCreate() {
    // Sizes not given are still -1 and take the default for the control size. With SizeToFit they
    // stay -1.
    const Size usual = controlSize == ControlSizes::SizeToFit ? Size{} : getDefaultSize();
    if (bounds.width < 0) bounds.width = usual.width;
    if (bounds.height < 0) bounds.height = usual.height;
}

void Object::create() {
    // A proxy needs both a category and a function, and then the named data source is not used
    // here. A category alone makes no proxy; followUpdateCategory is for that.
    if (!updateCategory.empty() && !function.empty()) {
        createPaletteProxyObject(function, NameToCategory(updateCategory), getProxyType());
    } else if (!dataSourceName.empty()) {
        if (IDataSource* source = DataSourceRegistry::instance().find(dataSourceName))
            source->registerForChangeNotifications(this, true);
    }
    if (!tooltip.empty()) tooltipControl.create(this);
    for (size_t side = 0; side < kSides; ++side)
        if (padBindings[side].hasDataSource()) padBindings[side].bind(&pad[side], this, &Object::onPositionChanged);
    if (visibilityBinding.hasDataSource()) visibilityBinding.bind(&visible, this, &Object::onVisibilityChanged);
    if (enabledBinding.hasDataSource()) enabledBinding.bind(&enabled, this, &Object::onEnabledChanged);
    updateNative();
}

void Object::createPaletteProxyObject(const std::string& functionName, int16_t category, ProxyType type) {
    // A later call keeps the proxy and gives it the new function and type. The type must be set
    // before listenToDataSource, which picks the first value by it.
    if (proxy) {
        proxy->setFunction(functionName);
        proxy->setType(type);
    } else {
        proxy = std::make_unique<PaletteObjectProxy>(functionName, type);
    }
    // Without a category the proxy neither enters the table nor reports to this object; an earlier
    // registration stays. Listening comes last because a new proxy runs no function on value
    // changes until then.
    if (category == -1) return;
    proxy->registerFrameworkObject(category);
    proxy->listenToDataSource(this);
}

void Object::followUpdateCategory() {
    // The empty function keeps the proxy from dispatching anything, so changes of the short value
    // just reach this object as a listener.
    if (!updateCategory.empty()) createPaletteProxyObject("", NameToCategory(updateCategory), ProxyType::Short);
}

void Object::copyCommonAttributesTo(Object& target) const {
    // Copies plain fields only. Bounds, pads, bindings and the enabled flag stay the target's own,
    // and its native side is not updated.
    target.anchor = anchor;
    target.dock = dock;
    target.caption = caption;
    target.tooltip = tooltip;
    target.visible = visible;
    target.initialVisibility = initialVisibility;
    target.updateCategory = updateCategory;
    target.function = function;
    target.dataSourceName = dataSourceName;
}

TQzStringUTF8 Object::getImagePath(const std::wstring& name) {
    const ContentsManager& contents = *ContentsManager::GetInstance();
    if (!contents.IsInitialized()) return {};
    const FSRef layouts = contents.GetFSRef(ContentDomain::Layouts);
    TQzStringUTF8 path;
    return GetPathFromFSRef(path, &layouts, std::string("Images"), true) ? path + name : TQzStringUTF8();
}

// --- Place

Rect Object::getWindowBounds() const {
    // Climbs through getContainerRect until an object that owns a window, or the root. A child at
    // (10, 5) in a group at (20, 30) directly inside a window object lies at (30, 35).
    const Rect around = parent ? parent->getContainerRect() : Rect();
    return bounds.offset(around.left, around.top);
}

Rect Object::getContainerRect() const {
    return ownsWindow() ? Rect(0, 0, bounds.width, bounds.height) : getWindowBounds();
}

void Object::move(int32_t left, int32_t top, int32_t width, int32_t height) {
    // Children keep their bounds, which count from this object; updateNative carries the shift to
    // their controls. Their anchors are not worked out again here.
    bounds = {left, top, width < 0 ? bounds.width : width, height < 0 ? bounds.height : height};
    updateNative();
}

void Object::flow() {
    if (flowDirection == Flow::None) return;
    const bool row = flowDirection == Flow::LeftToRight;
    const Spacing spacing = getSpacing();
    const Rect room = getContainerRect();
    int32_t position = row ? spacing.initialX : spacing.initialY;
    for (const auto& child : children) {
        // Anchored children are placed by onParentSizeChanged and take no room in the line.
        if (child->anchor != 0) continue;
        const Rect size = child->bounds;
        if (row)
            child->move(position, (room.height - size.height) / 2);
        else
            child->move((room.width - size.width) / 2, position);
        // A child left out of the flow is still moved, but the next one gets the same position. In
        // a column with default spacing, two children 20 high start at 17 and 17 + 20 + 3 = 40.
        if (child->includeInFlow()) position += row ? size.width + spacing.x : size.height + spacing.y;
    }
}

namespace {

// One axis of an object. Start and length refer into its bounds, so both methods change the object
// directly.
struct Span {
    int32_t& start;
    int32_t& length;
    int32_t before, after, room;

    void stretch() const {
        start = before;
        length = room - (before + after);
    }
    // Centring wins and ignores the pads; with no flag set nothing changes. In a room of 200 with
    // pads 10 and 20, a length of 50 starts at 75 when centred and at 130 when far; near and far
    // together give start 10, length 170.
    void anchor(bool centre, bool near, bool far) const {
        if (centre)
            start = (room - length) / 2;
        else if (near && far)
            stretch();
        else if (near)
            start = before;
        else if (far)
            start = room - (length + after);
    }
};

} // namespace

void Object::onParentSizeChanged() {
    // The parent must have its new size already; notify sees to that by going from the top down.
    const Rect room = parent ? parent->getRoomForChildren() : Rect::getMainWindowRect();
    const Span across{bounds.left, bounds.width, pad[kPadLeft], pad[kPadRight], room.width};
    const Span down{bounds.top, bounds.height, pad[kPadTop], pad[kPadBottom], room.height};
    across.anchor(anchor & kHCenter, anchor & kLeft, anchor & kRight);
    down.anchor(anchor & kVCenter, anchor & kTop, anchor & kBottom);
    // Runs after the anchors and overrides them: a top dock fills the width between the pads, a
    // left dock the height.
    if (dock == Dock::Top || dock == Dock::Left) {
        bounds.left = pad[kPadLeft];
        bounds.top = pad[kPadTop];
        (dock == Dock::Top ? across : down).stretch();
    }
    updateNative();
}

// --- State

void Object::updateNative() {
    for (const auto& child : children)
        child->updateNative();
}

bool Object::isShownInWindow() const {
    return visible && (!parent || parent->ownsWindow() || parent->isShownInWindow());
}

// Unlike isShownInWindow, this does not stop at a window: a disabled owner also disables what its
// window contains.
bool Object::isEnabledInWindow() const { return enabled && (!parent || parent->isEnabledInWindow()); }

void Object::show() {
    visible = true;
    updateNative();
}

void Object::hide() {
    visible = false;
    updateNative();
}

void Object::enable() {
    enabled = true;
    // Goes through the virtual handler, so overrides see direct calls as well as changes of a
    // bound source.
    onEnabledChanged(nullptr);
}

void Object::disable() {
    enabled = false;
    onEnabledChanged(nullptr);
}

void Object::restoreEnabledState() {
    // A bound source decides the state, so it is asked to notify instead of the flag being forced
    // to true.
    if (const IDataSource* source = enabledBinding.getDataSource())
        source->notify();
    else
        enable();
}

void Object::onVisibilityChanged(const IDataSource*) {
    // Calls the virtual show or hide so that overrides run too. The parent then flows again to
    // close or open the gap; calling Object's show or hide directly does not do that.
    visible ? show() : hide();
    if (parent) parent->flow();
}

void Object::setTooltip(const std::wstring& text) {
    tooltip = text;
    // Empty text is only stored; the tooltip control is not created again for it.
    if (!text.empty()) tooltipControl.create(this);
}

void Object::notify(const std::string& message, const Attributes& parameters) {
    using namespace Messages;
    // The object takes its new size before its children hear the message, since they measure
    // themselves against it.
    const bool loaded = message == kApplication_FinishedLoading;
    if (loaded || message == kMainFrame_Resize || message == kMainFrame_ResizeComplete || message == kDrawer_Resize)
        onParentSizeChanged();
    if (loaded && initialVisibility) show();
    // A child may make more children meanwhile.
    for (size_t i = 0; i < children.size(); ++i)
        children[i]->notify(message, parameters);
}

} // namespace Tessary::Umbrane::Framework
