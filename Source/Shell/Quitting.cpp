/*
 * Ends the program, asking its questions first and tearing down last. quit_check refuses until
 * can_quit is set; then put_everything_away stops playback, closes documents, saves what is kept
 * and releases shared resources, and a refusal before the release leaves the program running.
 * were_done records that the release has happened, so a later call skips straight to success.
 * clean_up and finalize_statics free further global state and are not called on this path.
 */
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Events/AppleEvents.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/BrushLibrary/BrushCache.h"
#include "Source/BrushLibrary/BrushPaletteState.h"
#include "Source/BrushLibrary/TrackerLists.h"
#include "Source/CanvasOps/SystemClipboard.h"
#include "Source/Colour/ColourSetFile.h"
#include "Source/Colour/Mixer/MixerCommands.h"
#include "Source/ContentLibraries/PaperGrain.h"
#include "Source/Core/Qz/ResourceFile.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Distortion/Mosaic.h"
#include "Source/Document/Display/BandPainter.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/DocumentView/Display/CanvasDisplay.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/Frames/FrameWindow.h"
#include "Source/FileIO/RememberedFolders.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Framework/ItemFactory.h"
#include "Source/Framework/StringTable.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/PluginHost/PluginHost.h"
#include "Source/Program/Commands/Shortcuts.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/StartFacts.h"
#include "Source/Scripting/Controls.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/RecordingSessions.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/Failures.h"
#include "Source/Shell/ShowChanges.h"
#include "Source/Shell/StartUp.h"
#include "Source/Shell/Welcome/WelcomeDialog.h"
#include "Source/Tablet/Tablet.h"
#include "Source/Workspaces/ContentsManager.h"
#include "Source/Workspaces/WorkspaceManager.h"
#include "Source/autopainting/StyleChoice.h"
#include "Source/strokes/Spooler.h"

bool can_quit = false;

// On a full disk each of them would complain; the user gets one question instead.
static bool SaveWhatIsKept() {
    const ScopedValue silent(NoAlerts, true);
    // Most of the savers below return nothing and show a failure only by an alert. Any rise of
    // this count therefore means that something was not saved, though the user saw no message.
    const int told = alerts_so_far();
    // Results go into variables instead of one chain of &&, so a colour set that fails to save
    // doesn't keep the mixer and the rest from being saved.
    const bool colours = test_color_set_changes(), mixer = ColorMixPersistData();
    leave_cloner_category(); // or the next start finds the brush tool among the cloners
    update_brush_cache();
    save_MRUB();
    save_tracker_list();
    save_paper_states();
    save_auto_painting_style();
    const bool settings = write_quit_data();
    return colours && mixer && settings && alerts_so_far() == told;
}

bool serialize_quit() {
    constexpr int16_t kGoOnUnsaved = 321;
    return SaveWhatIsKept() || caution_alrt(kGoOnUnsaved) == kStdOkItemIndex;
}

static bool put_everything_away() {
    constexpr int16_t kScriptStopped = 783;
    dispose_welcome_screen();
    if (!were_done) {
        if (movie_playing) return false;
        // Taken before playback ends: if a document then keeps the program open, the user must
        // still hear that the script was cut off.
        const bool cuts_script = full_playback || play_paused;
        end_any_playback();
        if (!close_all_documents(true)) {
            if (cuts_script) note_alert(kScriptStopped);
            return false;
        }
        name_window_after(nullptr);
        terminate_scripts(); // a recording still gets its name
        if (!serialize_quit()) return false;
        // Opened from the desktop while the last questions stood: the program stays for them.
        if (IsAppleEventWaiting(kAEOpenDocuments)) return false;
        // No step from here on returns false. A new question that can call off quitting belongs
        // above, while the resources are still there.
        if (private_scrap_write) write_mac_scrap();
        TQzResourceFile::ShutDown();
        deinitializeDisplayCode();
        RIP_cleanupTiles();
        close_wacom();
        were_done = true;
    }
    gDoneUmbrane = true;
    return true;
}

bool quit_check() {
    constexpr int16_t kLeaveAnyway = 324;
    if (!can_quit) return false;
    bool leaves = false;
    // An exception comes back as a Failure and `leaves` stays false; without one, `leaves` holds
    // the answer.
    const std::optional<Failure> failure = failure_of([&] { leaves = put_everything_away(); });
    if (!failure) return leaves;
    // It would fail each time.
    std::fprintf(stderr, "Umbrane could not put everything away: %s\n", failure->text.c_str());
    end_what_failed();
    if (caution_alrt(kLeaveAnyway) != kStdOkItemIndex) return false;
    // _Exit runs no destructors of static objects and no atexit handlers, which would otherwise
    // work on a state that is only half put away.
    std::_Exit(EXIT_FAILURE);
}

void clean_up() {
    DisposeRgn(save_GrayRgn);
    save_GrayRgn = nullptr;
    shape_defaults.reset();
}

void finalize_statics() {
    shutdown_plugins();
    Tessary::Umbrane::Framework::ItemFactory::shutdown();
    dispose_all_palettes();
    SavedSFState::finalize();
    CSCKManager::FinalizeSCKManager();
    CStringSubstitution::shutdown();
    Tessary::Umbrane::Framework::String::Table::finalize();
    CWorkspaceManager::finalize();
    ContentsManager::finalize();
    CSpooler::dispose();
}
