// In options dialogs: the document as it will look in the file.
#pragma once

#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/PreviewControl.h"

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
        : CDialogHandler(id, nullptr), preview(doc, Dialog(), preview_item), preview_item(preview_item) {
        if (Dialog()) AddHandler(preview_item);
    }
    virtual void Choose(int16_t item) = 0; // the user clicked another item

    Preview preview;

private:
    void HandleItem(int16_t) override {
        const PortGuard port(GetDialogPort(Dialog()));
        preview.UpdatePreview();
    }
    DialogChoice OnEvent(int16_t item, const EventRecord& event) override {
        const PortGuard port(GetDialogPort(Dialog()));
        if (item != preview_item) {
            Choose(item);
            return DialogChoice::None;
        }
        EventRecord local = event;
        GlobalToLocal(&local.where);
        preview.DoPreviewMouse(local);
        return DialogChoice::None;
    }

    int16_t preview_item;
};

// Stretched over an area, of the current port when no other is given.
void draw_pixels(uint32_t* pixels, int16_t height, int16_t width, const Rect& area, const BitMap* port = nullptr);
