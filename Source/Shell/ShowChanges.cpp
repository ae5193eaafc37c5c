#include "Source/Shell/ShowChanges.h"

#include "Platform/Basics/Text.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Host/Host.h"
#include "Source/CanvasOps/Layers/LayerAttributes.h"
#include "Source/CanvasOps/Layers/LayerPanel.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Colour/ColourPicker.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Changes.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/DocumentView/WindowEvents.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/FileIO/Frames/FrameWindow.h"
#include "Source/Framework/Controls/BackgroundWindow.h"
#include "Source/Palettes/InfoPalette.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/KeysInTexts.h"
#include "Source/Scripting/Playback.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/DocumentMenus.h"
#include "Source/Shell/MenuBar.h"
#include "Source/autopainting/Underpainting.h"
#include "Source/strokes/StrokeDriver.h"

#include <utility>

namespace {

// Rows with their thumbnails, and what the cards tell of the document.
void show_document() {
    const bool document = take_change(Change::document), masks = take_change(Change::masks) || document,
               layers = take_change(Change::layers) || masks, pixels = take_change(Change::pixels) || document;
    if (layers)
        flo_reset();
    else if (pixels)
        refresh_flo_list();
    if (masks || pixels) update_void_dispatcher(UpdateCategory::MaskList, false);
    if (pixels) update_void_dispatcher(UpdateCategory::InfoPreview, false);
    if (pixels) show_painted_pattern();
    if (take_change(Change::clone_source)) update_void_dispatcher(UpdateCategory::CloneSource, false);
    if (layers || pixels) {
        show_paint_in_thumbnail();
        display_brush_caution_icon();
    }
    if (!document) return;
    update_void_dispatcher(UpdateCategory::DocumentSize, false);
    InfoPal_ShowPlaces(false);
}

// The colours in hand are grey while a channel is painted on, and where paint lands while nothing is selected.
void show_greyness() {
    static bool shown = false;
    if (const bool grey = is_grayscale_mode(); std::exchange(shown, grey) != grey) redraw_color_squares();
    enable_disable_objects_in_updt_cat(is_selection(canvas::main_buffer, nullptr), UpdateCategory::MaskMode, false);
}

// On the Info card, also after Undo.
void show_selection_corners() {
    static Rect shown;
    if (const Rect now = selection_corners(); std::exchange(shown, now) != now) update_rt_corner_info(true);
}

// The box of tracing paper, in whatever way that came or went.
void show_tracing_paper_box() {
    const bool usable = can_use_tracing_paper(nullptr);
    enable_disable_objects_in_updt_cat(usable, UpdateCategory::TracingPaper, false);
    update_bool_dispatcher(UpdateCategory::TracingPaper, usable && clone_tracing, false);
}

// Maximised documents fill what the palettes leave; without a document it says how to begin.
void fill_work_area() {
    constexpr int16_t kFirstStep = 153;
    static Rect filled;
    Rect area;
    GetMaxEditWindowRect(area);
    const bool other_area = std::exchange(filled, area) != area;
    if (other_area) {
        place_movie_panel_again();
        if (UmbrDocWindow::IsMaximizedMode()) fit_edit_windows();
        for (const UmbrEditArea* document : windows_on_menu)
            document->GetDocWindow()->KeepBesidePalettes();
    }
    if (!other_area && !anything_changed()) return;
    Tessary::Umbrane::Framework::ShowOnGround(
        area, windows_on_menu.empty() ? WithKeysInForce(UTF8FromMacRoman(message_text(kFirstStep))) : std::string());
}

// A mask that has come or gone may have to be seen on the canvas.
void show_masks(canvas& doc) {
    follow_masks(&doc);
    const bool showed_masks = doc.view_mask;
    if (take_change(Change::mask_lines) && (update_canvas_view_mask() || showed_masks)) doc.Invalidate();
}

// While other frames pass through it, its own layers are only put aside.
bool lent_to_frames() { return frame_chan && frame_chan->document_is_lent; }

// Thumbnails wait until a press is over: making them would hold the paint up.
bool only_pixels_changed() {
    return !has_changed(Change::document) && !has_changed(Change::masks) && !has_changed(Change::layers);
}

} // namespace

void name_window_after(const canvas* doc) {
    static std::string shown = "Umbrane";
    std::string title = "Umbrane";
    if (doc) title = (doc->frame_stack ? doc->frame_stack->name : doc->getNameOnDisk().UTF8()) + " - " + title;
    if (title != shown) CurrentHost().SetTitle(shown = title);
}

void show_changes() {
    fill_work_area();
    if (!anything_changed()) return;
    if (canvas::main_buffer) show_masks(*canvas::main_buffer);
    if (edit_null_active() || lent_to_frames()) return;
    if (!only_pixels_changed() || !Button()) show_document();
    show_greyness();
    show_selection_corners();
    show_tracing_paper_box();
    if (full_playback || in_modal_menu_state || !take_change(Change::commands)) return;
    menu_update();
    undo_paste_enables();
    update_undo_redo_state();
    mark_clone_source();
    UpdateUnderpaintingControls(); // dim while another source than the picture's own is cloned
}
