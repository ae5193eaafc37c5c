/*
 * Moves a dialog to the lower right of the current document's window, or beside the picture if it
 * would cover too much of it there. Positions are compared in screen coordinates and by the
 * dialog's outer frame.
 */
#include "Source/DocumentView/BesidePicture.h"

#include "Source/Core/Rectangles.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/WindowLifeCycle.h"

void place_beside_picture(DialogRef dialog, const std::optional<Rect>& part) {
    constexpr int kMargin = 16;
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    if (!area || !dialog) return;
    Rect window, page, own, content, space;
    GetWindowBounds(area->GetWindow(), kWindowContentRgn, &window);
    area->screen_bounding_rect(part ? &*part : nullptr, &page);
    OffsetRect(&page, window.left, window.top);
    SectRect(&page, &window, &page);
    GetWindowBounds(GetDialogWindow(dialog), kWindowStructureRgn, &own);
    GetWindowBounds(GetDialogWindow(dialog), kWindowContentRgn, &content);
    GetMaxEditWindowRect(space);
    const int width = RectWidthOf(own), height = RectHeightOf(own);
    // The near edge is applied last, so a dialog larger than the room keeps its left and top edges
    // in it.
    const auto place = [&](const Rect& room, int left, int top) {
        left = std::max<int>(std::min(left, room.right - width), room.left);
        top = std::max<int>(std::min(top, room.bottom - height), room.top);
        return make_rect(top, left, top + height, left + width);
    };
    const auto covered = [&](const Rect& at) {
        Rect common;
        return SectRect(&at, &page, &common) ? RectWidthOf(common) * RectHeightOf(common) : 0;
    };
    const Rect corner = place(space, window.right - width - kMargin, window.bottom - height - kMargin);
    // A place wins only if it covers less than three fifths of what the best so far covers:
    // against 1000 pixels, 599 wins and 600 doesn't. If the corner covers nothing, it stays.
    Rect best = corner;
    // Rather over palettes than over the picture, when that leaves much more of it free.
    for (const Rect& room : {space, Monitors::instance().getActive()})
        for (const Rect& beside :
             {place(room, page.right + kMargin, corner.top), //
              place(room, corner.left, page.bottom + kMargin), place(room, page.left - kMargin - width, corner.top)})
            if (5 * covered(beside) < 3 * covered(best)) best = beside;
    // The frame's place becomes that of the content by adding the width of the frame's left and
    // top borders.
    SetDialogPosition(dialog, static_cast<int16_t>(best.left + content.left - own.left),
                      static_cast<int16_t>(best.top + content.top - own.top));
}
