// What the levels below the application ask of it.
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/Progress.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/FileIO/Backups.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Program/Commands/KeysInTexts.h"
#include "Source/Scripting/Playback.h"
#include "Source/Shapes/ShapeTools.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/MenuBar.h"
#include "Source/Shell/ShowChanges.h"
#include "Source/Shell/Welcome/SplashScreen.h"

extern const bool hooks_filled; // by this name every program links it that uses the application, see CMakeLists.txt

// From the first moment on, and so for whoever starts only parts of the program.
const bool hooks_filled = [] {
    using Tessary::Umbrane::Tools::CToolSelector;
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
            const UmbrEditArea* area = UmbrEditArea::GetCurrent();
            return area ? area->GetWindow() : nullptr;
        },
        .script_plays = [] { return global_pbs != nullptr; },
        .file_gives_way = [](const std::string& path) { return keep_replaced_file(path, false); },
        .with_keys = WithKeysInForce,
    };
    return true;
}();
