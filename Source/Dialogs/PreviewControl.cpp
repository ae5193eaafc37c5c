/*
 * Shows the part of an image around a movable centre and lets the mouse drag it. SetParentCtrl has
 * to come before SetImageInfo, which measures the item to place the centre in its middle. Dragging
 * shifts and limits that centre, and UpdatePreview turns it into the two rectangles for the
 * derived class's DrawPreview.
 */
#include "Source/Dialogs/PreviewControl.h"

#include <algorithm>

#include <unistd.h>

#include "Platform/Basics/UserFolders.h"
#include "Platform/Events/CarbonEvents.h"
#include "Platform/Windows/Windows.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogUtilities.h"

namespace {

struct Stretch {
    int source, destination, length;
};
// An image that fits stands in the middle; of a larger one the view shows the part about its centre.
Stretch visible_part(int view, int image, int centre) {
    // An image of 120 in a view of 200 is drawn whole, 40 from the edge. One of 500 with its
    // centre at 100 shows its pixels 150 to 350.
    if (image <= view) return {0, (view - image) / 2, image};
    return {image / 2 - centre, 0, view};
}

// No gap may open on either side.
int kept_centre(int centre, int view, int image) {
    // For an image of 500 in a view of 200 the centre may go from -50 to 250. At 250 the view
    // starts at the image's pixel 0, at -50 it ends at 500. An image that fits stays in the
    // middle.
    return image > view ? std::clamp(centre, view - image / 2, image / 2) : view / 2;
}

} // namespace

void CPreviewCtrl::SetParentCtrl(DialogRef parent, int16_t item) {
    dialog = parent;
    view = ItemArea(dialog, item);
}

void CPreviewCtrl::SetImageInfo(int width, int height) {
    image_width = width;
    image_height = height;
    centre_x = RectWidthOf(view) / 2;
    centre_y = RectHeightOf(view) / 2;
    // Decided anew for each image, so a call of EnableHand or DisableHand has to come after this
    // one to last.
    hand_enabled = width >= RectWidthOf(view) || height >= RectHeightOf(view);
}

void CPreviewCtrl::UpdatePreview() {
    const Stretch across = visible_part(RectWidthOf(view), image_width, centre_x);
    const Stretch down = visible_part(RectHeightOf(view), image_height, centre_y);
    Rect source, destination;
    SetRect(&source, across.source, down.source, across.source + across.length, down.source + down.length);
    SetRect(&destination, 0, 0, across.length, down.length);
    OffsetRect(&destination, view.left + across.destination, view.top + down.destination);
    const PortGuard port(GetDialogPort(dialog));
    DrawPreview(GetPortBitMapForCopyBits(GetDialogPort(dialog)), source, destination);
}

void CPreviewCtrl::Drag(Point by) {
    const int x = kept_centre(centre_x + by.h, RectWidthOf(view), image_width);
    const int y = kept_centre(centre_y + by.v, RectHeightOf(view), image_height);
    // At the limit further dragging changes nothing, and drawing is spared.
    if (x == centre_x && y == centre_y) return;
    centre_x = x;
    centre_y = y;
    UpdatePreview();
}

bool CPreviewCtrl::DoPreviewMouse(const EventRecord& event) {
    if (!hand_enabled || !PtInRect(event.where, &view)) return false;
    Tessary::Umbrane::CCursor::set_cursor(kHandCursor);
    Point before = event.where, now = before;
    for (MouseTrackingResult what = 0; what != kMouseTrackingMouseUp;) {
        if (TrackMouseLocation(GetDialogPort(dialog), &now, &what) != noErr) break;
        // Drag takes the distance since the last report, not since the press, so the last place is
        // renewed after each step.
        Drag({static_cast<int16_t>(now.v - before.v), static_cast<int16_t>(now.h - before.h)});
        before = now;
    }
    set_arrow_cursor();
    InvalWindowRect(GetDialogWindow(dialog), &view);
    return true;
}

std::string CPreviewCtrl::GetTempFS() {
    std::string path = SystemTemporaryFolder() + "/PreviewTmpFile-XXXXXX.tmp";
    // The 4 is the length of ".tmp", which must stay behind the replaced X's. The file is created
    // at once, which reserves its name; the path is changed in place.
    const int file = mkstemps(path.data(), 4);
    if (file < 0) return {};
    close(file);
    return path;
}
