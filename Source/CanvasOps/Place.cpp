/*
 * Places another document into the current one as a reference layer. place_image_reference asks
 * for scale and position with a PlaceDialog, whose outline follows the pointer, and passes the
 * resulting transform to do_place. There the source is flattened to a single layer, wrapped in a
 * reference, inserted as a step of undo, selected and recorded for scripts. Both functions take
 * over the source and dispose of it on all their paths, so a caller must not use it afterwards.
 */
#include "Source/CanvasOps/Place.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/Controls.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Events/EventQueue.h"
#include "Source/CanvasOps/GeometryUndo.h"
#include "Source/CanvasOps/OutlineDialog.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/DocumentFile.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/SelectionState.h"

namespace {

constexpr double kLeastPercent = 0.1, kMostPercent = 1000;

// In percent: as large as nine tenths of the view allow, but not enlarged.
double fitting_scale(const UmbrEditArea& area, const canvas& source) {
    Rect view;
    area.window_rect_to_picture_rect(&area.GetCanvas()->image_rect, &view);
    // With a view of 800 by 600, a source of 2000 by 1000 gets the smaller of 36 and 54, so 36
    // percent. A source of 100 by 100 would get 540 and is held at 100.
    const double fits = std::min(RectWidthOf(view) * 90.0 / source.width, RectHeightOf(view) * 90.0 / source.height);
    // Rounds down to a tenth of a percent, so the picture never grows past the nine tenths unless
    // the least scale forces it.
    return std::clamp(std::floor(fits * 10) / 10, kLeastPercent, 100.0);
}

class PlaceDialog : public OutlineDialog {
public:
    // Static, so the next dialog opens where the last one stood; empty until the first
    // confirmation that wasn't a click in the picture.
    static inline std::optional<Point> position; // where it was confirmed last

    PlaceDialog(UmbrEditArea& area, const canvas& source)
        : OutlineDialog(65, area, position ? &*position : nullptr), size{double(source.width), double(source.height)} {
        if (!Dialog()) return;
        const Fixed* seen = area.GetCanvas()->picture_centre;
        // As long as centre equals middle, nobody has pointed to a place. Corner relies on this.
        centre = middle = {seen[0] / double{kFixedOne}, seen[1] / double{kFixedOne}};
        // Remembers where the pointer lies at the start, so that an outline appears only after it
        // moves.
        GetGlobalMouse(&resting.emplace());
        percent[0] = percent[1] = fitting_scale(area, source);
        PutDouble(kAcross, percent[0]);
        PutDouble(kDown, percent[1]);
        SetControlValue(kProportional, proportional);
        SetControlValue(kPyramid, use_pyramid);
        AddHandler(kBox);
        SelectDialogItemText(Dialog(), kAcross, 0, INT16_MAX);
    }

    // Its corner lies on a whole pixel, so that a picture at its own size is not blurred.
    ref_trans Transform() const {
        ref_trans t;
        // 50 percent becomes 32768 in 16.16. The forward part alone is set here; do_place derives
        // the inverse.
        t.forwards_xx = RoundHalfUp(percent[0] / 100 * kFixedOne);
        t.forwards_yy = RoundHalfUp(percent[1] / 100 * kFixedOne);
        t.dest_x = Corner(centre.x, size.x * percent[0] / 100, canvas::main_buffer->width) * kFixedOne;
        t.dest_y = Corner(centre.y, size.y * percent[1] / 100, canvas::main_buffer->height) * kFixedOne;
        return t;
    }
    bool retain_mask = false, use_pyramid = true;

private:
    enum Item : int16_t { kAcross = 4, kDown = 7, kProportional = 9, kRetainMask, kPyramid, kBox = 13 };

    // Where nobody points to a place, a picture as large as the page covers it, though the page may be scrolled.
    int16_t Corner(double at, double length, int16_t page) const {
        const bool pointed = centre.x != middle.x || centre.y != middle.y;
        const auto corner = RoundHalfUp<int16_t>(at - length / 2);
        // For a page of 1000 and a length of 1200, a centre at 900 gives corner 300, which is held
        // at 0; a centre at 100 gives -500, held at -200. Either way the page stays covered. The
        // test of the length also keeps the lower limit of the clamp from exceeding the upper.
        return pointed || length < page ? corner : std::clamp(corner, Truncate<int16_t>(page - length), int16_t{0});
    }
    void HandleItem(int16_t item) override { FrameTitledBox(item, true); }
    // On its way to the dialog the pointer has only crossed the page.
    void OnNullEvent(const EventRecord& event) override {
        // Once the pointer has left the picture, the outline goes and the place falls back to the
        // middle of the view.
        if (IsOver(edit_window, event)) return;
        Show({});
        centre = middle;
    }
    void NullEventEditWindow(const EventRecord& event, Point local) override {
        // Both points are global. After the reset the optional is empty and equals no point, so
        // coming back to the first spot counts as pointing.
        if (resting == event.where) return;
        resting.reset();
        centre = InPicture(local);
        // Percent over 200 gives half the scaled side: 400 pixels at 50 percent reach 100 to
        // either side of the centre.
        const double dx = size.x * percent[0] / 200, dy = size.y * percent[1] / 200, x = centre.x, y = centre.y;
        Show({{x - dx, y - dy}, {x + dx, y - dy}, {x + dx, y + dy}, {x - dx, y + dy}}, false);
    }
    void OnEventEditWindow(const EventRecord&, Point local) override {
        centre = InPicture(local);
        // Tells OnOk that the place comes from this click, so it must not be reset by where the
        // pointer is.
        clicked = true;
        EndWith(DialogChoice::Ok);
    }
    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        if (item == kProportional) SetControlValue(item, proportional = !proportional);
        if (item == kRetainMask) SetControlValue(item, retain_mask = !retain_mask);
        if (item == kPyramid) SetControlValue(item, use_pyramid = !use_pyramid);
        if (item >= kProportional) return DialogChoice::None;
        // Items 4 and 5 belong to the horizontal field, 6 to 8 to the vertical one. A click on an
        // item beside a field selects that field's text.
        const int axis = item > kAcross + 1;
        if (item != kAcross && item != kDown)
            SelectDialogItemText(Dialog(), axis ? kDown : kAcross, 0, INT16_MAX);
        else if (TypedNumber(item, kLeastPercent, kMostPercent, &percent[axis]) && proportional)
            PutDouble(axis ? kAcross : kDown, percent[!axis] = percent[axis]);
        return DialogChoice::None;
    }
    bool OnOk() override {
        // The exchange clears the flag at once, so if a number below is refused, the next OK isn't
        // taken for a click.
        if (!std::exchange(clicked, false)) {
            EventRecord now;
            GetGlobalMouse(&now.where);
            // Brings the place up to date for an OK given by button or key: with the pointer
            // outside the picture it becomes the middle again.
            OnNullEvent(now);
            position.emplace();
            GetDialogPosition(Dialog(), &position->h, &position->v);
        }
        // Reads both fields once more, because percent holds the last values within range and not
        // necessarily what the fields now show. False when either is refused.
        return GetDoubleIText(GetHandle(kAcross), &percent[0], kLeastPercent, kMostPercent, true) &&
               GetDoubleIText(GetHandle(kDown), &percent[1], kLeastPercent, kMostPercent, true);
    }

    Place size, middle{}, centre{};
    std::optional<Point> resting; // the pointer, which points to a place only once it has moved
    double percent[2] = {100, 100};
    bool proportional = true, clicked = false;
};

// As the document shows.
layer* flattened(canvas& source, const user_mask* transparency) {
    layer* flat = make_picture_scrap(source.height, source.width, kClearPixel);
    if (!flat) return nullptr;
    flat->bounds = flat->whole();
    // The selection is of no account, but that of a GIF file is what isn't transparent there.
    const uint32_t kept = source.file_type->GetFileType() == UmbrFileType::Gif ? ~0U : kColourBits;
    for_composited_rows(source, [&](int16_t y, std::span<uint32_t> row) {
        for (uint32_t& pixel : row)
            pixel &= kept;
        // Must come after the top byte was cleared or kept above, as it writes the mask's values
        // into that byte.
        if (transparency) // what it selects is opaque
            transparency->pixels->pb_get_mask(y, 0, source.width, row.data(), 3, !transparency->view_masked);
        flat->color_plane->pb_put(y, 0, source.width, row.data());
    });
    return flat;
}

} // namespace

bool place_image_reference(canvas* source, const unsigned char* path) {
    std::optional<ref_trans> t;
    bool retain_mask = false, use_pyramid = false;
    // Without a current edit area there is nothing to ask, and t stays empty as it does after a
    // cancel.
    if (UmbrEditArea* area = UmbrEditArea::GetCurrent()) {
        ParamTextUTF8(0, source->getNameOnDisk().UTF8());
        if (PlaceDialog asking(*area, *source); asking.Run())
            std::tie(t, retain_mask, use_pyramid) =
                std::tuple(asking.Transform(), asking.retain_mask, asking.use_pyramid);
    }
    if (t) return do_place(*t, source, retain_mask, use_pyramid, path);
    dispose_cruiser(source);
    return false;
}

bool do_place(ref_trans t, canvas* source, bool retain_mask, bool use_pyramid, const unsigned char* path) {
    canvas* doc = canvas::main_buffer;
    const WaitCursor wait;
    // Keeping the mask makes sense only if the source has one; the first in the list is used.
    retain_mask = retain_mask && !emptyqueue(&source->user_masks);
    // The inverse has to be computed before the test of the size. `fits` also chooses the message
    // below.
    const bool fits = invert_transform(&t) && transform_fits(t, source->bounds);
    layer* flat =
        fits ? flattened(*source, retain_mask ? static_cast<user_mask*>(source->user_masks.next) : nullptr) : nullptr;
    layer* item = flat ? create_reference(flat, t, retain_mask, use_pyramid) : nullptr;
    // The name comes from the source, so it must be copied before the source is disposed of. One
    // byte of the field is left for the length.
    if (item) SetPascal(item->name, MacRomanFromUTF8(source->getNameOnDisk().UTF8(), '_'), sizeof item->name - 1);
    dispose_cruiser(source);
    if (!item) {
        // Without an item the flat layer still belongs to this function.
        dispose_cruiser(flat);
        return stop_alert(fits ? kNoMemoryMessage : kTooLargeMessage), false;
    }
    // The layer is inserted even when no step of undo could be opened.
    if (init_operations_undo(token_place)) add_undo_insert(item, nullptr);
    insqueue(doc->children.prev, item);
    done_with_undo();
    select_floater(doc, item, {.show_tool_state = true});
    rec_place(path, t, retain_mask, use_pyramid);
    set_tool(ToolNumber::LayerAdjuster);
    return true;
}
