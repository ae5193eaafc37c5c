// The commands of the Shapes menu, and the preferences of shapes.
#include "Source/CanvasOps/Layers/Collapse.h"
#include "Source/Dialogs/FormDialog.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Preferences.h"
#include "Source/Shapes/AttributesDialog.h"
#include "Source/Shapes/ShapeCommands.h"
#include "Source/Shapes/ShapeDisplay.h"
#include "Source/Shapes/ShapeSelections.h"
#include "Source/Shapes/ShapeTransforms.h"

// Of the selected shapes, else of new ones.
void CMDSetShapeAttributes(const CMDParams&) { shape_name_dialog(!only_shapes_selected()); }
void CMDConvertToFloater(const CMDParams&) { convert_to_floater(); }
void CMDConvertToSelection(const CMDParams&) {
    // convert_sel_proc writes its token to a recording even when it finds no shape, so the test
    // for a document has to come first.
    if (canvas::main_buffer) convert_sel_proc();
}
void CMDDuplicateShape(const CMDParams&) { duplicate_shapes(); }

void CMDBlend(const CMDParams&) {
    constexpr int16_t kDialog = 1315, kPaces = 538, kColours = 539, kMatched = 7, kAligned = 8;
    if (!canvas::main_buffer) return;
    // Static, so that the dialog opens with what the last call left in the options.
    static blend_options options;
    bool matched = options.arc_length, aligned = options.align_starts;
    {
        FormDialog asking(kDialog);
        asking.AddNumber(3, options.count, 1, 100);
        asking.AddNumber(4, options.perspective, 0.01, 100, 2);
        asking.AddPopup(5, kPaces, options.ramp_kind);
        asking.AddPopup(6, kColours, options.color_space);
        asking.AddCheckBox(kMatched, matched);
        asking.AddCheckBox(kAligned, aligned);
        asking.DimWithout(kAligned, kMatched);
        if (!asking.DoModal()) return;
    }
    // The check boxes work on two local copies, which reach the options only after the dialog was
    // confirmed.
    options.arc_length = matched;
    options.align_starts = aligned;
    tweenproc(options);
}

void CMDAveragePoints(const CMDParams&) {
    constexpr int16_t kDialog = 1316;
    if (!canvas::main_buffer) return;
    // Both directions are on at the first call; later calls start from the last choice.
    static bool across = true, down = true;
    {
        FormDialog asking(kDialog);
        asking.AddCheckBox(3, across);
        asking.AddCheckBox(4, down);
        if (!asking.DoModal()) return;
    }
    do_average(across, down);
}

void CMDShapesPrefs(const CMDParams&) {
    constexpr int16_t kDialog = 1311;
    shapes_prefs& p = shapes_preferences;
    bool large = p.tool_flags & shapes_prefs::kLargeHandles;
    // The distance is kept in fixed point but edited as a plain number: a stored 8 * kFixedOne is
    // shown as 8.
    double distance = p.snap_distance / double{kFixedOne};
    FormDialog asking(kDialog);
    asking.AddColour(3, p.path_color);
    asking.AddColour(4, p.selected_point_color);
    asking.AddColour(5, p.wing_color);
    asking.AddCheckBox(6, large);
    asking.AddNumber(7, distance, 1, 100);
    asking.AddCheckBox(8, p.snap_hidden);
    if (!asking.DoModal()) return;
    // Only this one bit may change. The same word holds the fill and stroke switches of the path
    // tools, which plain assignment would wipe out.
    if (large)
        p.tool_flags |= shapes_prefs::kLargeHandles;
    else
        p.tool_flags &= ~shapes_prefs::kLargeHandles;
    // Rounds to the nearest fixed-point step; with entries from 1 to 100 the product stays well
    // within 32 bits.
    p.snap_distance = RoundHalfUp(distance * kFixedOne);
    save_shape_prefs();
    // The preferences are shared by the documents, so the shapes of all in `buffers` are drawn
    // again, not just those of the active one.
    for (canvas* doc : buffers)
        inval_shapes(doc);
}
