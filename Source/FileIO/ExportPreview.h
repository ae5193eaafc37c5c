// In options dialogs: the document as it will look in the file.
#pragma once

#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/PreviewControl.h"
#include "Source/FileIO/ImageMaps.h"

struct canvas;

class ExportPreview : public CPreviewCtrl {
public:
    ExportPreview(canvas& doc, DialogRef dialog, int16_t item);
    ~ExportPreview() override;

protected:
    // An empty picture of the document's size for what is to be shown; null when memory is short.
    canvas* Renew();

    canvas& doc;

private:
    void DrawPreview(const BitMap* port, const Rect& source, const Rect& destination) override;

    canvas* shown = nullptr;
};

// A dialog of such options, with the preview as one of its items.
template <class Preview>
class ExportDialog : public CDialogHandler {
protected:
    ExportDialog(int16_t id, canvas& doc, int16_t preview_item)
        : CDialogHandler(id, nullptr), preview(doc, Dialog(), preview_item), doc(doc), preview_item(preview_item) {
        if (Dialog()) AddHandler(preview_item);
    }
    virtual void Choose(int16_t item) = 0; // the user clicked another item

    // Three check boxes for the image maps that go with the picture, and where a click beside their areas leads; only
    // for a picture with areas. What stands below is another check box and the buttons.
    void ShowMaps(int16_t first_box, int16_t address_item, int16_t below) {
        if (!has_map_areas(doc)) return HideMaps(first_box, address_item, below);
        first_map = first_box, address = address_item;
        SetText(address, default_address(doc));
        for (const int16_t i : {0, 1, 2})
            SetControlValue(static_cast<int16_t>(first_map + i), maps[i]);
        AllowAddress();
    }
    void HideMaps(int16_t first_box, int16_t address_item, int16_t below) {
        const DialogRef dialog = Dialog();
        const int unused = ItemArea(dialog, kStdOkItemIndex).top - ItemArea(dialog, first_box).top;
        for (const int i : {0, 1, 2, 3}) // with their title
            Hide(static_cast<int16_t>(first_box + i));
        Hide(address_item), Hide(static_cast<int16_t>(address_item + 1));
        for (const int16_t item : {int16_t{kStdOkItemIndex}, int16_t{kStdCancelItemIndex}, below}) {
            const Rect area = ItemArea(dialog, item);
            MoveDialogItem(dialog, item, area.left, static_cast<int16_t>(area.top - unused));
        }
        Rect inside;
        GetWindowPortBounds(GetDialogWindow(dialog), &inside);
        FitWindow(inside.right);
    }
    // Down to the buttons.
    void FitWindow(int16_t width) {
        const WindowRef window = GetDialogWindow(Dialog());
        SizeWindow(window, width, ItemArea(Dialog(), kStdOkItemIndex).bottom + 16, true);
        CenterWindow(window);
    }
    void KeepMaps() const {
        if (!first_map) return void(saveNCSAMap = saveCERNMap = saveClientSideMap = false);
        saveNCSAMap = maps[0], saveCERNMap = maps[1], saveClientSideMap = maps[2];
        Str255 text;
        GetText(address, text);
        set_default_address(doc, text);
    }

    Preview preview;

private:
    // Only maps lead anywhere.
    void AllowAddress() { maps[0] || maps[1] || maps[2] ? Enable(address) : Disable(address); }

    void HandleItem(int16_t) override {
        const PortGuard port(GetDialogPort(Dialog()));
        preview.UpdatePreview();
    }
    DialogChoice OnEvent(int16_t item, const EventRecord& event) override {
        const PortGuard port(GetDialogPort(Dialog()));
        if (const int map = item - first_map; first_map && map >= 0 && map < 3) {
            SetControlValue(item, maps[map] = !maps[map]);
            AllowAddress();
            return DialogChoice::None;
        }
        if (item != preview_item) {
            Choose(item);
            return DialogChoice::None;
        }
        EventRecord local = event;
        GlobalToLocal(&local.where);
        preview.DoPreviewMouse(local);
        return DialogChoice::None;
    }

    canvas& doc;
    int16_t preview_item, first_map = 0, address = 0;
    bool maps[3] = {saveNCSAMap, saveCERNMap, saveClientSideMap};
};

// Stretched over an area, of the current port when no other is given.
void draw_pixels(uint32_t* pixels, int16_t height, int16_t width, const Rect& area, const BitMap* port = nullptr);
