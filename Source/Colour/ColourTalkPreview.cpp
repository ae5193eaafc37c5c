// The preview of the colour language's dialog: a pixel map, shown as it is. No command opens that dialog.
#include "Platform/Basics/Memory.h"
#include "Source/Dialogs/PreviewControl.h"

#include <utility>

namespace {

class CColorTalkPreviewCtrl final : public CPreviewCtrl {
public:
    ~CColorTalkPreviewCtrl() override { CleanUp(); }

    void CleanUp() override {
        if (!pixels) return;
        DisposePtr(std::exchange((*pixels)->baseAddr, nullptr));
        DisposePixMap(std::exchange(pixels, nullptr));
    }

private:
    void DrawPreview(const BitMap* port, const Rect& source, const Rect& destination) override {
        if (!pixels) return;
        ForeColor(blackColor);
        BackColor(whiteColor);
        CopyBits(reinterpret_cast<const BitMap*>(*pixels), port, &source, &destination, srcCopy, nullptr);
    }

    PixMapHandle pixels = nullptr;
} preview;

} // namespace
