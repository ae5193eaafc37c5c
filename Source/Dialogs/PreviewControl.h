// An image in a dialog item, which the user drags about when it is larger than the item. What the image is, the derived
// class knows: exported pictures as they will look.
#pragma once

#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Drawing/QuickDraw.h"

#include <string>

class CPreviewCtrl {
public:
    CPreviewCtrl() = default;
    CPreviewCtrl(const CPreviewCtrl&) = delete;
    CPreviewCtrl& operator=(const CPreviewCtrl&) = delete;
    virtual ~CPreviewCtrl() = default;

    void SetParentCtrl(DialogRef dialog, int16_t item);
    void SetImageInfo(int width, int height); // shows its middle

    void EnableHand() { hand_enabled = true; }
    void DisableHand() { hand_enabled = false; }
    bool bIsHandEnabled() const { return hand_enabled; }

    void UpdatePreview();
    virtual void CleanUp() {}
    // For a press in the dialog, in its own coordinates: true when it was in the item, after the drag.
    bool DoPreviewMouse(const EventRecord& event);

protected:
    virtual void DrawPreview(const BitMap* port, const Rect& source, const Rect& destination) = 0;

    // An empty file of this user's alone, for what an encoder writes; remove it afterwards. Empty when none can be
    // made.
    static std::string GetTempFS();

private:
    void Drag(Point by);

    DialogRef dialog = nullptr;
    Rect view;
    int image_width = 0;
    int image_height = 0;
    int centre_x = 0; // where the image's centre lies in the view
    int centre_y = 0;
    bool hand_enabled = false;
};
