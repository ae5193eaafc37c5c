#include "Source/DocumentView/DragAndDrop.h"

#include "Platform/Drawing/QuickDraw.h"
#include "Source/CanvasOps/Layers/LayerPanel.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/ClipboardCommands.h"
#include "Source/Document/FloatingLayers.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/MetaUndo.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Selections/FloatAndDrop.h"

void copy_all_selected_floaters(canvas* source, canvas* target) {
    if (!target || source != canvas::main_buffer || source == target) return;
    const std::vector<cruiser*> items = selected_floaters();
    make_buffer_active(target);
    const CMetaUndo one_step(target, L"Undo", L"Paste");
    std::vector<cruiser*> copies;
    for (cruiser* item : items) {
        cruiser* copy = duplicate_cruiser(item, &item->bounds);
        if (!copy) break;
        deselect_floater(target, false);
        insert_pasted_floater(copy, {item->bounds.top, item->bounds.left});
        p32strcpy(copy->name, item->name);
        copies.push_back(copy);
    }
    if (copies.size() < items.size() && !aborted) stop_alert(kNoMemoryMessage);
    for (cruiser* copy : copies)
        copy->selected = true;
    redo_floating_picture();
}

void xor_other_edit_win_rect(const UmbrEditArea& area, Point global, const Rect& picture_rect) {
    const DrawingOverPicture drawing(area);
    GlobalToLocal(&global);
    Rect r;
    area.picture_rect_to_window_rect(&picture_rect, &r);
    OffsetRect(&r, global.h - (r.left + r.right) / 2, global.v - (r.top + r.bottom) / 2);
    PenSize(2, 2);
    PenMode(patXor);
    FrameRect(&r);
}
