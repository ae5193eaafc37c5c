// Commands for the brush in hand and the paper under it.
#include "Platform/Basics/FixMath.h"
#include "Source/BrushLibrary/BrushBuild.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/BrushPaletteState.h"
#include "Source/BrushLibrary/BrushPreview.h"
#include "Source/BrushLibrary/LibraryOpening.h"
#include "Source/BrushLibrary/NewBrush.h"
#include "Source/BrushLibrary/OldLibraryImport.h"
#include "Source/BrushLibrary/VariantEditing.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/CanvasOps/Layers/LayerAttributes.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/DocumentView/Tools/SnapToShape.h"
#include "Source/DocumentView/Tools/StraightLines.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Preferences.h"
#include "Source/brushcontrols/ColourVariability.h"
#include "Source/brushcontrols/SizeOpacityGrain.h"
#include "Source/brushcontrols/WaterControls.h"

// --- Keys for size and opacity

void CMDIncreaseMaxRadius(const CMDParams&) { change_brush_size(prefs.brush_size_step); }
void CMDDecreaseMaxRadius(const CMDParams&) { change_brush_size(-prefs.brush_size_step); }

// Acts on the current layer under the layer adjuster and on the brush under a brushing tool; with
// other tools the key does nothing. The percentage becomes 16.16, so 50 is passed on as 32768.
static void SetOpacityTo(int percent) {
    using Tessary::Umbrane::Tools::CToolSelector;
    if (CToolSelector::CurrentTool() == ToolNumber::LayerAdjuster) {
        if (!canvas::main_buffer || !canvas::main_buffer->current_layer) return; // the canvas has none to show
        set_floater_opacity(FixRatio(percent, 100));
        return opacity_floating_respond_proc();
    }
    if (!CToolSelector::GetCurrentTool()->IsBrushingTool()) return;
    // The second argument tells whether another brush stands in for the chosen one at the moment.
    // The release follows at once, as a key has no slider to let go of.
    set_brush_opacity(FixRatio(percent, 100), BrushSubstitution::instance().getSubstitution() != nullptr);
    brush_opacity_released();
}
// Joins the number to the name, so that 10 defines CMDSetOpacityTo10; each line below makes one
// command.
#define OPACITY_COMMAND(percent)                                                                                       \
    void CMDSetOpacityTo##percent(const CMDParams&) { SetOpacityTo(percent); }
OPACITY_COMMAND(10)
OPACITY_COMMAND(20)
OPACITY_COMMAND(30)
OPACITY_COMMAND(40)
OPACITY_COMMAND(50)
OPACITY_COMMAND(60)
OPACITY_COMMAND(70)
OPACITY_COMMAND(80)
OPACITY_COMMAND(90)
OPACITY_COMMAND(100)

// --- How it paints

void CMDSetBrushLineTool(const CMDParams&) {
    set_tool(ToolNumber::Brush);
    external_set_draw_style_brush(true);
    forget_line_origin();
}
// Takes the brush tool first, then looks for the variant. When the category can't be selected, the
// variant is left alone, since its key belongs to that category.
static void TakeCloner(StandardBrush cloner) {
    set_tool(ToolNumber::Brush);
    const std::string category = key_of(StandardBrush::cloners);
    if (select_category(category, true)) select_variant(category, key_of(cloner), true);
}
void CMDClonerSoftEdge(const CMDParams&) { TakeCloner(StandardBrush::softCloner); }
void CMDClonerHardEdge(const CMDParams&) { TakeCloner(StandardBrush::hardCloner); }

void CMDToggleCloneColor(const CMDParams& params) {
    if (params.mayRun) toggle_use_clone_color();
}
void CMDToggleAlignToPath(const CMDParams&) { toggle_align_to_path(); }
void CMDBuildBrush(const CMDParams&) { build_btn_proc(); }
void CMDToggleAutoBuildBrush(const CMDParams&) { toggle_auto_build_brush(); }

// --- Variants

static constexpr uint16_t kAllVariants = 0x0800; // as the option key asks for them
void CMDRestoreDefaultVariant(const CMDParams& params) {
    // The mask leaves 0x0800 or 0, which counts as true or false: with the option key all variants
    // are restored, otherwise one.
    remove_user_variant(params.keyEvent.modifiers & kAllVariants);
}
void CMDRestoreAllDefaultVariants(const CMDParams&) { remove_user_variant(true); }
void CMDDeleteVariant(const CMDParams&) { do_delete_variant(); }
void CMDCaptureBrush(const CMDParams&) {
    show_brush = true; // the card pictures what was captured
    capture_penpic();
    ShowHideScoreCard(CScoreCardMgr::GetAt(CardNumber::Size), true, true);
    constexpr int16_t kStretched = 286, kBrushIsSmall = 323;
    // The sides of the captured dab, read after the capture has set them.
    const auto [less, more] = std::minmax(penpic_nrows, penpic_ncols);
    const float size = 2 * bdef.painted_radius();
    // At most one hint shows, and the one about size goes first. A brush 10 pixels across whose
    // dab was captured at 60 gets it, since 40 < 60. The other is for a shorter side under four
    // fifths of the longer: 30 by 40 gets it, as 150 < 160, and 32 by 40 does not.
    if (size < 12 && size * 4 < float(more))
        show_hint(kBrushIsSmall);
    else if (less * 5 < more * 4)
        show_hint(kStretched);
}
void CMDSaveVariant(const CMDParams&) { do_save_variant(); }
void CMDSaveBrush(const CMDParams&) { do_save_brush(); }
void CMDCopyVariant(const CMDParams&) { do_copy_variant(); }
void CMDOpenBrushLibrary(const CMDParams&) { do_brush_library(); }
void CMDImportBrushLibrary(const CMDParams&) {
    // An empty name means that nothing was imported, so no library is opened.
    if (const std::string library = ImportBrushLibrary(); !library.empty()) open_brush_library(library, true, true);
}

// --- Wet paint

void CMDDryCanvas(const CMDParams&) { dry_wet_paint(); }
