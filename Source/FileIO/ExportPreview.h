// In options dialogs: the document as it will look in the file.
#pragma once

#include "Source/Dialogs/PreviewControl.h"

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
};

// Stretched over an area, of the current port when no other is given.
void draw_pixels(uint32_t* pixels, int16_t height, int16_t width, const Rect& area, const BitMap* port = nullptr);
