/*
 * Lays out brush categories as rows of square tabs and keeps the area below for the children. The
 * places are worked out afresh from the width and the category count, and drawing, hit testing and
 * the children's area share them. A click only asks the brush selector to change; the selected tab
 * follows when the source reports the new index. Pointer moves track the tab under the pointer for
 * its name and help tag.
 */
#include "Source/Framework/Controls/Tabs.h"

#include "Platform/Events/LateInput.h"
#include "Platform/Look/Look.h"
#include "Platform/Windows/Help.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/Core/ScopedValue.h"

namespace Tessary::Umbrane::Framework {

namespace {

constexpr int32_t kTabSize = 36, kFirstTabLeft = 10, kBelowTabs = 5;

} // namespace

Tabs::Tabs(Object* parent, const Attributes& attributes) : NativeControl(parent, attributes) {
    attributes.read("rows", mostRows);
}

void Tabs::create() {
    createPane();
    installControlEventHandler({{kEventClassControl, kEventControlClick}});
    installWindowEventHandler({{kEventClassMouse, kEventMouseMoved}});
    Object::create();
}

void Tabs::onSourceChanged(const IDataSource* source) {
    const int16_t* index = valueOf<int16_t>(source);
    if (!index) return;
    selectedTab = *index;
    // Another library may need another number of rows.
    for (const auto& child : getChildren())
        child->onParentSizeChanged();
    invalidateControl();
}

// --- Places

int Tabs::tabsInRow() const { return std::max(1, (bounds.width - kFirstTabLeft) / kTabSize); }

// A width of 200 holds (200 - 10) / 36 = 5 tabs in a row, so two rows show 10 at most. Categories
// beyond that get no tab.
int Tabs::tabCount() const { return std::min(CBrushSelector::getInstance()->GetCellCount(), tabsInRow() * mostRows); }

Rect Tabs::tabRect(int index) const {
    const Rect all = getWindowBounds();
    // With 5 in a row, tab 7 is in column 2 of row 1, that is 82 from the left and 36 from the
    // top.
    return {all.left + kFirstTabLeft + index % tabsInRow() * kTabSize, all.top + index / tabsInRow() * kTabSize,
            kTabSize, kTabSize};
}

Rect Tabs::getContainerRect() const {
    const Rect all = getWindowBounds();
    // The body starts below the row of the last tab. Without any tabs, the room of one row is
    // still kept.
    const int32_t top = tabRect(std::max(0, tabCount() - 1)).top + kTabSize + kBelowTabs;
    return {all.left, top, all.width, all.top + all.height - top};
}

int Tabs::tabAt(EventRef mouseEvent) const {
    const auto where = EventParameter<Point>(mouseEvent, kEventParamWindowMouseLocation, typeQDPoint);
    const Rect first = tabRect(0);
    const int column = (where.h - first.left) / kTabSize,
              index = (where.v - first.top) / kTabSize * tabsInRow() + column;
    // Division cuts towards zero, so a point just above the tabs would count as the first row
    // without the test of its height. The column is tested by itself, or a point to the right of a
    // row would hit the first tab of the next.
    return where.v >= first.top && column >= 0 && column < tabsInRow() && index < tabCount() ? index : -1;
}

// --- Events

OSStatus Tabs::controlEventHandler(EventHandlerCallRef, EventRef event) {
    if (GetEventKind(event) == kEventControlDraw)
        onDraw();
    else if (!IsOtherButtonPress())
        onClick(tabAt(event));
    return noErr;
}

void Tabs::onClick(int index) {
    CBrushSelector& categories = *CBrushSelector::getInstance();
    // Nothing happens for the tab already chosen or when the selector refuses the index.
    if (index == selectedTab || !categories.SelectByIndex(index)) return;
    // Set while the change of category is announced, so that browsing leaves the current variant
    // alone.
    const ScopedValue browsing(keep_current_variant, true);
    categories.OnSelectionChanged();
}

OSStatus Tabs::windowEventHandler(EventHandlerCallRef, EventRef event) {
    const int index = IsControlVisible(control) ? tabAt(event) : -1;
    // Stores the new tab and goes on only if it differs from the last one, so moves within a tab
    // neither redraw nor restart the help tag.
    if (std::exchange(taggedTab, index) == index) return eventNotHandledErr;
    HMHideTag();
    invalidateControl();
    if (index >= 0) {
        const TQzStringUTF8 name(CBrushSelector::getInstance()->GetDisplayName(index));
        // The help tag wants its hot area in screen coordinates.
        HMHelpContent help{.absHotRect = Mac::toGlobal(getWindowRef(), tabRect(index)).getMacRect()};
        help.content[0] = {kHMCFStringContent, name.GetCFStringRef()};
        HMDisplayTag(&help);
    }
    return eventNotHandledErr;
}

void Tabs::onDraw() const {
    constexpr float kCorner = 4;
    const SavePortHelper port(getWindowRef());
    Look::fill(controlRect(), Look::colours().panel);
    for (int index = 0; index < tabCount(); ++index) {
        const ::Rect tab = tabRect(index).getMacRect();
        // The highlight goes down before the picture, which would otherwise be covered.
        if (index == selectedTab) Look::roundRect(tab, kCorner, Look::colours().accent);
        if (const NativePicture* icon = CBrushSelector::getInstance()->GetPreview(index))
            Mac::drawImage(tab, icon->GetPicture());
    }
    drawName();
}

// Of the tab under the pointer, else of the chosen one, where the last row leaves room.
void Tabs::drawName() const {
    constexpr int kGap = 8, kRoom = 60;
    const int named = taggedTab >= 0 ? taggedTab : selectedTab;
    // The chosen category may be one that did not fit, and the last row then carries no name.
    if (named >= tabCount()) return;
    ::Rect box = tabRect(tabCount() - 1).getMacRect();
    box.left = static_cast<int16_t>(box.right + kGap);
    box.right = static_cast<int16_t>(controlRect().right - kGap);
    const TQzStringUTF8 name(CBrushSelector::getInstance()->GetDisplayName(named));
    if (box.right - box.left >= kRoom)
        Look::text(box, name.UTF8(), Look::panelFont(), Look::colours().text, Look::Align::right);
}

} // namespace Tessary::Umbrane::Framework
