/*
 * Lists the cells of the shared CVariantSelector in a one-column native data browser that hands
 * drawing and tracking back to this class. create builds the control and stores the object in its
 * reference, where the drawing callback finds it again. A change of the numeric source refills the
 * rows; names, strokes and the marked row are read from the selector at each drawing. A press ends
 * in trackRow, which either drags the variant or selects it.
 */
#include "Source/Framework/Controls/BrushList.h"

#include "Platform/Basics/Text.h"
#include "Platform/Look/Look.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/Framework/Controls/DrawerDrag.h"
#include "Source/Framework/ItemFactory.h"

namespace Tessary::Umbrane::Framework {

namespace {

constexpr DataBrowserPropertyID kColumn = 0x6C73;

// Data browser items count from 1, since 0 is kDataBrowserNoItem, and the selector's cells from 0:
// item 1 is cell 0.
int indexOf(DataBrowserItemID item) { return static_cast<int>(item) - 1; }

void tellOfDrag(const char* stage) {
    ItemFactory::instance()->notify(Messages::kDrawer_Drag, {{Messages::kDrawer_Drag, stage}});
}

} // namespace

BrushList::BrushList(Object* parent, const Attributes& attributes) : NativeControl(parent, attributes) {
    attributes.read("cell-height", cellHeight);
    attributes.read("text-offset-x", textOffsetX);
    attributes.read("text-offset-y", textOffsetY);
}

void BrushList::create() {
    onParentSizeChanged();
    const ::Rect place = controlRect();
    // On failure control stays null, which updateNative and onSourceChanged check before they
    // touch it.
    if (CreateDataBrowserControl(getWindowRef(), &place, kDataBrowserListView, &control) != noErr) return;
    SetControlReference(control, this);
    const DataBrowserCustomCallbacks callbacks{
        .drawItemCallback =
            [](ControlRef list, DataBrowserItemID item, DataBrowserPropertyID, uint32_t, const ::Rect* row, int16_t,
               bool) { static_cast<BrushList*>(GetControlReference(list))->drawRow(indexOf(item), *row); },
        .trackingCallback =
            [](ControlRef, DataBrowserItemID item, DataBrowserPropertyID, const ::Rect*, Point, EventModifiers) {
                trackRow(indexOf(item));
                // The press was followed to its end in trackRow, so the browser must not track it
                // as well.
                return kDataBrowserStopTracking;
            }};
    SetDataBrowserCustomCallbacks(control, &callbacks);
    const DataBrowserListViewColumnDesc column{kColumn, kDataBrowserCustomType};
    AddDataBrowserListViewColumn(control, &column, 0);
    SetDataBrowserTableViewRowHeight(control, static_cast<uint16_t>(cellHeight));
    // The parent's ground would cover it otherwise.
    if (const auto* around = getParent<Mac::EventHandler>(); around && around->getControlRef())
        EmbedControl(control, around->getControlRef());
    Object::create();
}

void BrushList::updateNative() {
    NativeControl::updateNative();
    if (!control) return;
    SetDataBrowserTableViewNamedColumnWidth(control, kColumn, static_cast<uint16_t>(std::max(bounds.width, 0)));
    // With cells 30 high, 9 variants make 270 and need no bar in a height of 300; 10 make 300 and
    // get one.
    SetDataBrowserHasScrollBars(control, false,
                                CVariantSelector::getInstance()->GetCellCount() * cellHeight >= bounds.height);
}

void BrushList::onSourceChanged(const IDataSource* source) {
    // The number itself isn't used: a source of that type merely says that the rows are to be
    // filled again.
    if (!valueOf<int16_t>(source) || !control) return;
    RemoveDataBrowserItems(control, kDataBrowserNoItem, 0, nullptr, 0);
    // Without a list of items the browser numbers the new rows from 1 up to the count, which
    // indexOf relies on.
    AddDataBrowserItems(control, kDataBrowserNoItem,
                        static_cast<uint32_t>(CVariantSelector::getInstance()->GetCellCount()), nullptr, 0);
    SetDataBrowserScrollPosition(control, 0, 0);
    updateNative();
}

void BrushList::drawRow(int index, const ::Rect& row) const {
    constexpr int16_t kInset = 3, kTextInset = 5;
    const CVariantSelector& variants = *CVariantSelector::getInstance();
    const BrushKeys current = CurrentBrushSelection::keys();
    // Variant keys are compared within the brush's own category, so a variant with the same key in
    // another listed category isn't marked.
    Look::listRow(row, variants.category() == current.category && variants.GetKey(index) == current.variant, true);
    if (const NativePicture* stroke = variants.GetStrokePicture(index)) {
        const Rect place(row.left + kInset, row.top + kInset, static_cast<int32_t>(stroke->getWidth()),
                         static_cast<int32_t>(stroke->getHeight()));
        Mac::drawImage(place.getMacRect(), stroke->GetPicture());
    }
    ::Rect words = row;
    words.left = static_cast<int16_t>(words.left + kTextInset + textOffsetX);
    words.top = static_cast<int16_t>(words.top + textOffsetY);
    Look::text(words, UTF8FromMacRoman(variants.GetDisplayName(index)), Look::dialogFont(), Look::colours().text);
}

void BrushList::trackRow(int index) {
    constexpr int kLongestSlip = 14;
    Point start;
    GetGlobalMouse(&start);
    bool dragged = false;
    if (DrawerDragData data; Mac::pressMovesOn(start, kLongestSlip) && data.FillFromBrushList(index)) {
        tellOfDrag("start");
        dragged = DoDrawerDragDrop(data, CVariantSelector::getInstance()->GetPreview(index), true);
        tellOfDrag("end");
    }
    // A drag that was not carried out counts as a click, so the variant is selected all the same.
    if (!dragged) set_brush_variant_notify(index);
}

} // namespace Tessary::Umbrane::Framework
