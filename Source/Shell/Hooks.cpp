// What the levels below the application ask of it.
#include "Source/CanvasOps/Layers/Collapse.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/DocumentHooks.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/FileIO/Backups.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Commands/KeysInTexts.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Ownership.h"
#include "Source/Scripting/Playback.h"
#include "Source/Selections/Marquee.h"
#include "Source/Shapes/ShapeTools.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/MenuBar.h"
#include "Source/Shell/ShowChanges.h"
#include "Source/Shell/Welcome/SplashScreen.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/autopainting/Underpainting.h"
#include "Source/brushcontrols/WaterControls.h"

// A const at namespace scope is private to its file unless it is declared extern, and then no
// other file could refer to it.
extern const bool hooks_filled; // by this name every program links it that uses the application, see CMakeLists.txt

// From the first moment on, and so for whoever starts only parts of the program.
const bool hooks_filled = [] {
    using Tessary::Umbrane::Tools::CToolSelector;
    // Assigns the whole record at once, so hooks that are not named here fall back to their
    // defaults. The names have to stay in the order in which the type declares them.
    dialog_hooks = {
        .alert_comes =
            [] {
                DisposeSplash();
                end_command_controls(); // the key that brought it may still be down
            },
        .before_waiting = show_changes,
        .pointer_changes = [] { CToolSelector::GetCurrentTool()->EraseGhost(UmbrEditArea::GetCurrent(), true); },
        .modal = modal_menu_state,
        .other_event = process_modal_event,
        .end_beside = key_that_ends_beside_dialog,
        .update_window = UpdateWindow,
        .document_window = []() -> WindowRef {
            // Null while no document has an edit area, so whoever asks has to allow for that.
            const UmbrEditArea* area = UmbrEditArea::GetCurrent();
            return area ? area->GetWindow() : nullptr;
        },
        .script_plays = [] { return global_pbs != nullptr; },
        .replace_file =
            [](const std::string& path, const std::function<bool()>& make) {
                // The place is held until make has returned, since it is destroyed only at the end
                // of this function. If it can't be had, make is not called; false thus means that
                // either of the two failed.
                const FileOfUser place(path);
                return place && make();
            },
        .with_keys = WithKeysInForce,
    };
    document_hooks = {
        .settings =
            [] {
                // Read anew at each call, so a change of the preferences shows at the next
                // question without any notice.
                return DocumentSettings{static_cast<int16_t>(prefs.units),
                                        (prefs.flags & prefs_record::kAreaAveraging) != 0, global_wet_fringe};
            },
        .redraw =
            [](canvas* doc, const Rect* area, bool with_lenses) {
                // Lenses depend on what lies below them, so their redraw goes through inval_back.
                // Otherwise the edit area is enough. A null area stands for all of it.
                if (with_lenses)
                    inval_back(doc, nullptr, area, true, true);
                else
                    area ? doc->edit_area->Invalidate(*area) : doc->edit_area->Invalidate();
            },
        .marks_layers = [] { return CToolSelector::CurrentTool() == ToolNumber::LayerAdjuster; },
        .onion_skins =
            [](const canvas& doc) {
                // An empty span when tracing is off or the document has no frames, so the caller
                // can loop over it without a test.
                return clone_tracing && doc.frame_stack ? doc.frame_stack->OnionSkins() : std::span<picture* const>();
            },
        .flattened = [](cruiser* item) -> picture* { return flattened(item); },
        .item_replaced = item_was_replaced,
        .picture_goes =
            [](picture& p) {
                if (p.is_document) inval_marquee_bits();
                // From here on it concerns only the picture that is the clone source. The pointer
                // is cleared first, so that it doesn't outlive the picture. The current pattern
                // then steps in, unless it is the very picture that goes.
                if (clone_source != &p) return;
                clone_source = nullptr;
                picture* pattern = GetCurrentPatternFromLibrary();
                if (pattern && pattern != &p) set_clone_to_pattern(pattern);
            },
        .plugin_goes =
            [](cruiser_plugin& item) {
                constexpr uint32_t kLens = cruiser_plugin::kLens;
                // A lens gives a set bit in both arguments, an item that only holds its plug-in in
                // the last one alone, and other items give zero twice.
                release_plugin(item.plugin, item.plugin_flags & kLens,
                               item.plugin_flags & (kLens | cruiser_plugin::kHoldsPlugin));
            },
        .clone_source_chosen =
            [] {
                // Choosing a source touches the tracing paper only where it is on; with tracing
                // off nothing is toggled.
                if (clone_tracing) toggle_tracing_paper(true);
            },
        .before_step =
            [](canvas& doc, const picture& target, int16_t kind, int16_t command) {
                // Redo is forgotten before the water is prepared for the step, and only while a
                // layer flows.
                if (flowing_layer(doc)) forget_redo(doc); // which dries with the step
                water_before_step(doc, &target, kind, command);
            },
        .after_step = ApplyUnderpainting,
        .take_back = [] { undo(true); },
    };
    // The assignments are what counts: computing this value runs them while the program's globals
    // are set up.
    return true;
}();
