// The commands that show and set rulers, guides, grids and notes.
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/FormDialog.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Changes.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Annotations.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Overlays/Rulers.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Program/Commands/CommandHandlers.h"

namespace {

// The origin is typed in the chosen unit, and goes along when that changes.
class RulerDialog : public FormDialog {
public:
    // typed and unit are handed to the form and read by Apply after DoModal. shown_unit is the
    // unit in which the two texts stand at the moment.
    explicit RulerDialog(canvas& doc) : FormDialog(1339), doc(doc), unit(doc.rulers->unit), shown_unit(unit) {
        constexpr int16_t kUnits = 1339;
        const Fixed origin[] = {doc.rulers->origin_x, doc.rulers->origin_y};
        for (const int axis : {0, 1}) {
            typed[axis] = pixels2units(origin[axis] / 65536.0, unit, Resolution(), 0);
            AddNumber(Field(axis), typed[axis], -kFarthest, kFarthest, 3);
            if (Dialog()) PutDoubleUText(GetHandle(Field(axis)), typed[axis], unit);
        }
        AddPopup(kUnit, kUnits, unit);
    }

    void Apply() const {
        doc.rulers->unit = unit;
        doc.rulers->origin_x = Origin(0);
        doc.rulers->origin_y = Origin(1);
    }

private:
    enum Item : int16_t { kUnit = 3, kAcross, kDown };
    // Also the limit in pixels: 30000 * 65536 = 1966080000 still fits a signed 32-bit number,
    // which 40000 would not.
    static constexpr double kFarthest = 30000;

    static int16_t Field(int axis) { return axis == 0 ? kAcross : kDown; }
    // A document without a resolution counts as 72, so the conversions do not get zero or less.
    double Resolution() const { return doc.resolution > 0 ? doc.resolution : 72; }
    Fixed Origin(int axis) const {
        const double pixels = units2pixels(typed[axis], unit, Resolution(), 0);
        return RoundHalfUp<Fixed>(std::clamp(pixels, -kFarthest, kFarthest) * 65536);
    }

    DialogChoice OnEvent(int16_t item, const EventRecord& event) override {
        const DialogChoice choice = FormDialog::OnEvent(item, event);
        if (item != kUnit) return choice;
        // The texts are still in the old unit, so exchange hands it out while it stores the new
        // one. They go by way of pixels, and the origin stays at its place but for rounding.
        const int16_t before = std::exchange(shown_unit, GetControlValue(ItemControl(Dialog(), kUnit)));
        for (const int axis : {0, 1}) {
            const Handle text = GetHandle(Field(axis));
            const double pixels = units2pixels(QGetDoubleIText(text), before, Resolution(), 0);
            PutDoubleUText(text, pixels2units(pixels, shown_unit, Resolution(), 0), shown_unit);
        }
        return choice;
    }

    canvas& doc;
    int16_t unit, shown_unit;
    double typed[2] = {};
};

bool ask_grid(grid_def& grid) {
    constexpr int16_t kDialog = 1338, kKinds = 1338;
    constexpr double kWidest = 10000;
    enum Item : int16_t { kKind = 3, kSpacingX, kSpacingY, kOffsetX, kOffsetY, kColour };
    FormDialog asking(kDialog);
    // Less than 1 is not offered, since the drawing of the grid makes no lines for it.
    asking.AddNumber(kSpacingX, grid.spacing_x, 1, kWidest, 3);
    asking.AddNumber(kSpacingY, grid.spacing_y, 1, kWidest, 3);
    asking.AddNumber(kOffsetX, grid.offset_x, -kWidest, kWidest, 3);
    asking.AddNumber(kOffsetY, grid.offset_y, -kWidest, kWidest, 3);
    asking.AddPopup(kKind, kKinds, grid.kind);
    asking.AddColour(kColour, grid.line_color);
    return asking.DoModal();
}

// Begins with the middle of the view, and the label above it to the right.
bool ask_note(const canvas& doc, Point& place, Point& label) {
    constexpr int16_t kDialog = 1337, kAside = 60, kAbove = 40;
    enum Item : int16_t { kAcross = 3, kDown, kLabelAcross, kLabelDown };
    // picture_centre holds across first and down second, in 16.16, while a Point begins with v.
    // The clamp keeps the note on the picture when the middle of the view lies beside it.
    place = {static_cast<int16_t>(std::clamp(doc.picture_centre[1] >> 16, 0, doc.height - 1)),
             static_cast<int16_t>(std::clamp(doc.picture_centre[0] >> 16, 0, doc.width - 1))};
    // For a middle at 200 across and 150 down the label starts at 260 and 110. It may lie outside
    // the picture, so its fields are not held to the picture's size.
    label = {static_cast<int16_t>(place.v - kAbove), static_cast<int16_t>(place.h + kAside)};
    FormDialog asking(kDialog);
    asking.AddNumber(kAcross, place.h, 0, doc.width - 1);
    asking.AddNumber(kDown, place.v, 0, doc.height - 1);
    asking.AddNumber(kLabelAcross, label.h, -INT16_MAX, INT16_MAX);
    asking.AddNumber(kLabelDown, label.v, -INT16_MAX, INT16_MAX);
    return asking.DoModal();
}

// The setting changes first, so that whatever is told of the change finds the new value. Works
// without a document too.
void flip(bool& setting) {
    setting = !setting;
    if (canvas::main_buffer) canvas::main_buffer->Invalidate();
    note_change(Change::commands);
}

} // namespace

// --- Rulers and guides

void CMDToggleRulers(const CMDParams&) {
    constexpr int16_t kUnderBars = 228;
    if (!canvas::main_buffer) return;
    flip(canvas::main_buffer->rulers->shown);
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    // Only when the rulers have just come on, and only in the full screen mode.
    if (area && area->isFullScreenMode() && canvas::main_buffer->rulers->shown) show_hint(kUnderBars);
}
void CMDToggleSnapToRulers(const CMDParams&) {
    if (canvas::main_buffer) flip(canvas::main_buffer->rulers->snap);
}
void CMDToggleGuides(const CMDParams&) {
    constexpr int16_t kNoneYet = 306;
    // The const covers the canvas and not the lists it points to, so shown can still be changed.
    const canvas* doc = canvas::main_buffer;
    if (!doc) return;
    flip(doc->guides->shown);
    if (emptyqueue(&doc->guides->vertical_guides) && emptyqueue(&doc->guides->horizontal_guides)) show_hint(kNoneYet);
}
void CMDSnapToGuides(const CMDParams& params) {
    if (params.mayRun && canvas::main_buffer) flip(canvas::main_buffer->guides->snapping);
}

void CMDRulerOptions(const CMDParams&) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    RulerDialog asking(*doc);
    if (!asking.DoModal()) return;
    asking.Apply();
    doc->dirty = true;
    doc->Invalidate();
}

// --- Grids

void CMDToggleGrid(const CMDParams&) { toggle_grid(); }
void CMDTogglePerspectiveGrid(const CMDParams&) {
    if (canvas::main_buffer) toggle_perspective_grid();
}
void CMDToggleSnapToGrid(const CMDParams&) {
    toggle_snap_to_grid();
    note_change(Change::commands);
}
void CMDSnapToGrid(const CMDParams& params) { CMDToggleSnapToGrid(params); }
void CMDGridOptions(const CMDParams&) {
    // The dialog is given the global grid itself, and only OK goes on to show it.
    if (canvas::main_buffer && ask_grid(global_grid_definition)) show_plain_grid();
}

// --- Notes

void CMDToggleAnnotations(const CMDParams&) {
    display_annotations = !display_annotations;
    // The setting is one for all documents, so the redraw is not limited to the front one.
    inval_all_buffers();
    note_change(Change::commands);
}

void CMDAnnotate(const CMDParams&) {
    canvas* doc = canvas::main_buffer;
    UmbrEditArea* area = doc ? doc->GetEditArea() : nullptr;
    // The current layer takes the note, or the document itself where there is none. A layer that
    // is no picture casts to null, and the next line ends the command.
    picture* target = !area ? nullptr : doc->current_layer ? dynamic_cast<picture*>(doc->current_layer) : doc;
    if (!target || target->kind != CruiserKind::Layer) return;
    Point place, label;
    if (!ask_note(*doc, place, label)) return;
    // Set after the dialog, so Cancel does not bring hidden notes into view.
    display_annotations = true;
    make_annotation(*area, target, place, label);
}
