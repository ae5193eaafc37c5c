// The commands that save the selection into a channel and load it from there.
#include "Platform/Basics/Text.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/StartFacts.h"
#include "Source/Selections/Masks/MaskCombination.h"
#include "Source/Selections/SelectionState.h"

namespace {

// A place first of its own, then a line and the masks; and how the new values meet the old.
class MaskDialog : public CDialogHandler {
public:
    MaskDialog(int16_t id, int16_t menu) : CDialogHandler(id, nullptr) {
        if (!Dialog()) return;
        masks.Install(main_rsrcid, Dialog(), kMask, menu, nullptr, &place, true);
        chosen = stuff_mask_menu(masks.menu);
        ways.Install(main_rsrcid, Dialog(), kWay, kWays, nullptr, &way, true);
    }

    bool IsFirst() const { return place == 1; }
    mask_entry* Entry() const { return IsFirst() ? nullptr : get_indexed_mask(place - 2); }
    MaskOperation Operation() const { return static_cast<MaskOperation>(way - 1); }

protected:
    enum Item : int16_t { kMask = 3, kWay, kName };
    static constexpr int16_t kWays = 1334;

    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        if (item == kMask && popup_respond(&masks)) OnPlace();
        if (item == kWay) popup_respond(&ways);
        return DialogChoice::None;
    }
    virtual void OnPlace() {}
    void LetCombine(bool on) {
        if (!on) way = 1, recheck_popup(&ways, true);
        on ? popup_enable(&ways) : popup_disable(&ways);
    }

    Popup masks, ways;
    int16_t place = 1, way = 1;
    int16_t chosen = 0; // of the masks
};

// A new channel has a name, which is made up when nobody gives one, and no old values. A layer's mask that was just
// made waits for what is to show.
class SaveDialog : public MaskDialog {
public:
    SaveDialog() : MaskDialog(1331, 183) {
        if (!Dialog()) return;
        const mask_entry* entry = get_indexed_mask(chosen);
        if (entry && entry->kind == MaskKind::LayerMask && !has_content(entry->mask->pixels)) place = chosen + 2;
        masks.Modify();
        recheck_popup(&masks, true);
        OnPlace();
    }
    Str255 name = {};

private:
    void OnPlace() override {
        LetCombine(!IsFirst());
        for (const int16_t item : {int16_t{kName}, kNameLabel})
            IsFirst() ? ShowDialogItem(Dialog(), item) : HideDialogItem(Dialog(), item);
    }
    bool OnOk() override {
        constexpr size_t kLongest = 31;
        SetPascal(name, TextIn(kName), kLongest);
        return true;
    }
    static constexpr int16_t kNameLabel = 8;
};

// Begins with the mask that was made last, or else with what the current layer covers.
class LoadDialog : public MaskDialog {
public:
    LoadDialog(canvas& doc, bool has_layer) : MaskDialog(1334, 1331) {
        if (!Dialog()) return;
        if (const int16_t count = CountMenuItems(masks.menu); count > 1) place = count;
        if (!has_layer) DisableMenuItem(masks.menu, 1);
        masks.Modify();
        recheck_popup(&masks, true);
        LetCombine(is_selection(&doc, nullptr));
    }
};

} // namespace

void CMDSaveSelection(const CMDParams&) {
    canvas* doc = canvas::main_buffer;
    if (!doc || !is_selection(doc, nullptr)) return;
    SaveDialog asking;
    if (!asking.DoModal()) return;
    const bool named = asking.IsFirst() && asking.name[0];
    save_mask_from_selection(doc, asking.Entry(), asking.Operation(), named ? asking.name : nullptr);
}

void CMDLoadSelection(const CMDParams&) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    auto* item = doc->current_layer ? dynamic_cast<picture*>(doc->current_layer) : nullptr;
    if (item && !item->has_pixels()) item = nullptr;
    if (!item && !get_indexed_mask(1)) return;
    LoadDialog asking(*doc, item);
    if (!asking.DoModal()) return;
    asking.IsFirst() ? load_layer_to_selection(doc, item, asking.Operation())
                     : load_mask_to_selection(doc, asking.Entry(), asking.Operation());
    tell_if_nothing_selected(*doc);
}
