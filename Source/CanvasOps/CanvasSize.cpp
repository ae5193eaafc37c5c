#include "Source/CanvasOps/CanvasSize.h"

#include "Platform/Basics/Resources.h"
#include "Source/CanvasOps/Layers/LayerPanel.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/MetaUndo.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/Commands/CommandHandlers.h"
#include "Source/Shell/MenuBar.h"

namespace {

constexpr token_field kGrown[] = {
    {"add_top", kShortField, offsetof(side_amounts, top), -32767, 32767, {255}},
    {"add_left", kShortField, offsetof(side_amounts, left), -32767, 32767, {256}},
    {"add_bottom", kShortField, offsetof(side_amounts, bottom), -32767, 32767, {257}},
    {"add_right", kShortField, offsetof(side_amounts, right), -32767, 32767, {258}},
};
constexpr token_field kCut[] = {
    {"cut_top", kShortField, offsetof(side_amounts, top), 0, 32767, {403}},
    {"cut_left", kShortField, offsetof(side_amounts, left), 0, 32767, {404}},
    {"cut_bottom", kShortField, offsetof(side_amounts, bottom), 0, 32767, {405}},
    {"cut_right", kShortField, offsetof(side_amounts, right), 0, 32767, {406}},
};

side_amounts Reversed(const side_amounts& by) {
    return {static_cast<int16_t>(-by.top), static_cast<int16_t>(-by.left), static_cast<int16_t>(-by.bottom),
            static_cast<int16_t>(-by.right)};
}

void Record(const side_amounts& by) {
    if (!by.only_cuts()) return rec_fields(token_canvas_size, kGrown, &by);
    const side_amounts cuts = Reversed(by);
    rec_fields(token_crop, kCut, &cuts);
}

// Layers of which nothing is left in the document go with the same Undo.
void RemoveOutside(canvas* doc) {
    std::vector<cruiser*> outside;
    for (cruiser* item : listed<cruiser>(doc->children)) {
        Rect common;
        if (!EmptyRect(&item->bounds) && !SectRect(&item->bounds, &doc->bounds, &common)) outside.push_back(item);
    }
    if (outside.empty() || !init_operations_undo(token_backspace)) return;
    for (cruiser* item : outside) {
        if (item == doc->current_layer) set_floating_picture(doc, nullptr);
        add_undo_delete(item, doc);
    }
    done_with_undo();
    redo_floating_picture();
}

void CutLayer(canvas* doc, cruiser* item, const side_amounts& by) {
    constexpr uint32_t kClear = 0xFF000000;
    if (item->kind != CruiserKind::Layer) return;
    auto* pixels = static_cast<layer*>(item);
    const Rect all = item->bounds;
    const Rect kept{static_cast<int16_t>(all.top - std::min<int>(by.top, 0)),
                    static_cast<int16_t>(all.left - std::min<int>(by.left, 0)),
                    static_cast<int16_t>(all.bottom + std::min<int>(by.bottom, 0)),
                    static_cast<int16_t>(all.right + std::min<int>(by.right, 0))};
    if (EmptyRect(&kept) || EqualRect(&kept, &all)) return;
    save_floating_for_undo(doc, item, &all, token_crop);
    const Rect strips[] = {{all.top, all.left, kept.top, all.right},
                           {kept.bottom, all.left, all.bottom, all.right},
                           {kept.top, all.left, kept.bottom, kept.left},
                           {kept.top, kept.right, kept.bottom, all.right}};
    for (Rect strip : strips) {
        OffsetRect(&strip, static_cast<int16_t>(-item->offset_h), static_cast<int16_t>(-item->offset_v));
        if (!EmptyRect(&strip)) fill_picture_rect(pixels, &strip, kClear, true, false);
    }
    done_with_undo();
    recompute_mask_bounds(pixels, false);
    inval_picture_rect(doc, &all);
    doc->dirty = true;
}

void CutLayers(canvas* doc, const side_amounts& by) {
    cruiser_group* group = as_container(doc->current_layer);
    if (!group) return CutLayer(doc, doc->current_layer, by);
    CruiserIterator members(&group->children, false, true);
    while (cruiser* item = members.next_item())
        CutLayer(doc, item, by);
}

class SizeDialog : public CDialogHandler {
public:
    explicit SizeDialog(canvas* doc) : CDialogHandler(163, nullptr), arrows(Dialog()) {
        if (!Dialog()) return;
        constexpr int16_t kMessages = 1, kCanvasTitle = 370, kLayerTitle = 371;
        const cruiser* item = is_floating(doc) ? doc->current_layer : doc;
        Str255 title;
        GetIndString(title, kMessages, item == doc ? kCanvasTitle : kLayerTitle);
        SetWTitle(GetDialogWindow(Dialog()), title);
        PutLong(kWidth, RectWidthOf(item->bounds));
        PutLong(kHeight, RectHeightOf(item->bounds));
        for (int16_t field = kFirstField; field <= kLastField; ++field) {
            PutLong(field, 0);
            arrows.TrapUpDownArrow(field, kLowest, kHighest, 1);
        }
        for (const int16_t box : {kSizeBox, kSidesBox})
            AddHandler(box);
        SelectDialogItemText(Dialog(), kFirstField, 0, 32767);
    }
    side_amounts answer;

private:
    enum Item : int16_t {
        kWidth = 3,
        kHeight,
        kFirstField,
        kLastField = 8,
        kFirstLabel = 13,
        kSizeBox = 21,
        kSidesBox = 23
    };
    static constexpr int32_t kLowest = -10000, kHighest = 32767;

    void HandleItem(int16_t item) override { FrameTitledBox(item, true); }
    DialogChoice OnEvent(int16_t item, const EventRecord& event) override {
        if (item >= kFirstField && item <= kLastField) arrows.HandleEvent(item, event);
        if (item >= kFirstLabel && item < kSizeBox)
            SelectDialogItemText(Dialog(), static_cast<int16_t>(kFirstField + (item - kFirstLabel) / 2), 0, 32767);
        return DialogChoice::None;
    }
    bool OnOk() override {
        int16_t* const sides[] = {&answer.top, &answer.left, &answer.bottom, &answer.right};
        for (int16_t i = 0; i < 4; ++i)
            if (!GetShortIText(GetHandle(static_cast<int16_t>(kFirstField + i)), sides[i], kLowest, kHighest))
                return false;
        return true;
    }

    EditControlHelper arrows;
};

} // namespace

void canvas_size(const side_amounts& by) {
    constexpr int16_t kNoUndo = 249;
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    if (!area || !(by.top || by.left || by.bottom || by.right)) return;
    canvas* doc = area->GetCanvas();
    const CMetaUndo one_step(doc, L"Undo", by.only_cuts() ? L"Crop" : L"Canvas Size");
    if (is_floating(doc)) {
        CutLayers(doc, by);
    } else {
        if (doc->frame_stack || !can_change_canvas_size(*doc, by)) return;
        if (!init_other_undo(doc, kUndoCanvasSize, by.only_cuts() ? token_crop : token_canvas_size, false)) {
            stop_alert(kNoUndo);
            return;
        }
        const bool changed = do_canvas_size_on_background(*area, by);
        done_with_undo();
        if (changed && by.only_cuts()) RemoveOutside(doc);
    }
    menu_update();
    Record(by);
    update_void_dispatcher(UpdateCategory::DocumentSize, false);
}

void CMDCanvasSize(const CMDParams&) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    SizeDialog asking(doc);
    if (asking.DoModal()) canvas_size(asking.answer);
}

bool proc_canvas_size(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    side_amounts by;
    if (!handle_fields(token_canvas_size, kGrown, &by, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) canvas_size(by);
    return true;
}
bool proc_crop(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    side_amounts cuts;
    if (!handle_fields(token_crop, kCut, &cuts, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) canvas_size(Reversed(cuts));
    return true;
}
