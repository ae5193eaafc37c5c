#include "Source/Shell/StartUp.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Windows/Cursors.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Core/ByteSwappers.h"
#include "Source/Core/Qz/ResourceFile.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/Dialogs/Progress.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/FileIO/Backups.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Scripting/Playback.h"
#include "Source/Shapes/ShapeTools.h"
#include "Source/Shell/AppleEventHandlers.h"
#include "Source/Shell/Commands/KeysInTexts.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/MenuBar.h"
#include "Source/Shell/Preferences.h"
#include "Source/Shell/ShowChanges.h"
#include "Source/Shell/Welcome/SplashScreen.h"

#include <clocale>

ProcessSerialNumber gOurSN;
int16_t application_rsrcid = -1;
int16_t main_rsrcid = -1;
int16_t application_vref = 0;
int32_t application_dirID = 0;

int16_t window_scroll_bar_width = 15, window_scroll_bar_height = 15;
int16_t palette_top_structure_height = 16, palette_left_structure_width = 0, palette_right_structure_width = 0,
        palette_bottom_structure_height = 0;
int16_t window_top_structure_height = 22, window_left_structure_width = 0, window_right_structure_width = 0,
        window_bottom_structure_height = 0;
int16_t inter_window_h_gap = 1, inter_window_v_gap = 1;

RgnHandle save_GrayRgn = nullptr;
const uint8_t* marquee_patterns = nullptr;

// From the first moment on, and so for whoever starts only parts of the program.
[[maybe_unused]] static const bool hooks_filled = [] {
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

// --- Services of the start

Handle BetterGet1Resource(ResType type, int16_t id) {
    Handle resource = nullptr;
    {
        const ResLoadScope sizeOnly(false);
        resource = Get1Resource(type, id);
    }
    if (!resource || !RIP_memory_prep(static_cast<uint64_t>(GetResourceSizeOnDisk(resource)))) return nullptr;
    LoadResource(resource);
    return *resource ? resource : nullptr;
}

void ReportError4thParam(int16_t message, const unsigned char* text) {
    if (text) ParamText(nullptr, nullptr, nullptr, text);
    stop_alert(message);
}

// --- Plug-in layers

namespace {
std::vector<WaitingIcon> waitingIcons;
} // namespace

void add_icon_to_waiting_list(Handle icon, bool flag, const unsigned char* name) {
    if (!icon) {
        const ResFileScope application(application_rsrcid);
        icon = Get1Resource('PICH', 1);
        if (icon) DetachResource(icon);
    }
    if (icon && SettingsFile() != -1) {
        int16_t id = static_cast<int16_t>(waitingIcons.size() + 1);
        const std::span<uint8_t> bytes = HandleBytes(icon);
        add_resource(SettingsFile(), static_cast<int32_t>(bytes.size()), bytes.data(), 'KVBI', id, name, true);
    }
    waitingIcons.push_back({icon, flag, std::string(TextOf(name))});
}

// --- The first stage: what must be there before anything can be said

namespace {

constexpr int16_t kPaletteFrame = 1057;
constexpr int16_t kDocumentFrame = 8;

// How far the frame of such windows reaches beyond their content.
Rect MeasureFrame(int16_t definition, const Rect& otherwise) {
    const Rect bounds{100, 100, 200, 200};
    const WindowRef probe = NewCWindow(nullptr, &bounds, PStr("M"), false, definition, kFirstWindow, false, 0);
    if (!probe) return otherwise;
    Rect widths;
    GetWindowStructureWidths(probe, &widths);
    DisposeWindow(probe);
    return widths;
}

void set_up_window_structure_size() {
    const Rect palette = MeasureFrame(kPaletteFrame, {16, 0, 0, 0});
    palette_top_structure_height = palette.top;
    palette_left_structure_width = palette.left;
    palette_right_structure_width = palette.right;
    palette_bottom_structure_height = palette.bottom;
    const Rect document = MeasureFrame(kDocumentFrame, {22, 0, 0, 0});
    window_top_structure_height = document.top;
    window_left_structure_width = document.left;
    window_right_structure_width = document.right;
    window_bottom_structure_height = document.bottom;
}

int16_t OpenResources(const std::string& path) {
    FSSpec file;
    if (path.empty() || SpecFromPath(path, &file) != noErr) return -1;
    return FSpOpenResFile(&file, fsRdPerm);
}

// False when the program can't even say what is wrong.
bool main_init1() {
    InitCursor();
    Monitors::instance().recalculate();
    GetMacOSVersion();
    GetCurrentProcess(&gOurSN);
    application_rsrcid = OpenResources(ShippedFile("Umbrane.rsrc"));
    if (application_rsrcid == -1) {
        std::fputs("Umbrane's resource file is missing beside the program.\n", stderr);
        return false;
    }
    set_up_window_structure_size();
    FSRef program;
    if (GetInstallFolderFSRef(&program, false)) {
        FSGetVRefNum(&program, &application_vref);
        FSGetNodeID(&program, &application_dirID, nullptr);
    }
    InstallAppleEventHandlers();
    TQzResourceFile::InitCurrentRessourceFile();
    return true;
}

} // namespace

static bool RunStartUp(std::span<const StartUpStep> steps) {
    constexpr int16_t kStepMessages = 9876;
    for (const StartUpStep& step : steps) {
        const int told = alerts_so_far();
        try {
            if (step.run()) continue;
        } catch (const std::exception& failure) {
            std::fprintf(stderr, "%s\n", failure.what());
        }
        std::fprintf(stderr, "Umbrane could not start: %s.\n", step.name);
        if (step.message) {
            stop_alert(kStepMessages, step.message, nullptr);
        } else if (alerts_so_far() == told) {
            ParamText(PStr(step.name), nullptr, nullptr, nullptr);
            stop_alrt(kStepMessages);
        }
        return false;
    }
    return true;
}

// The window library sets the process to the user's locale, some versions anew with the first key. This thread, which
// reads and writes all files, keeps plain numbers and letters whatever the process has.
static void keep_plain_locale() {
    static const locale_t plain = [] {
        const locale_t numbers = newlocale(LC_ALL_MASK, "C", nullptr);
        const locale_t all = newlocale(LC_CTYPE_MASK, "C.UTF-8", numbers);
        return all ? all : numbers;
    }();
    uselocale(plain);
}

int RunUmbrane(std::unique_ptr<Host> host) { return RunUmbrane(std::move(host), StartUpSteps()); }

int RunUmbrane(std::unique_ptr<Host> host, std::span<const StartUpStep> steps) {
    keep_plain_locale();
    SetHost(std::move(host));
    CurrentHost().SetTitle("Umbrane");
    InstallFlippers();
    wk_suppress_progress = true;
    const bool ready = main_init1() && RunStartUp(steps);
    if (ready) {
        wk_suppress_progress = false;
        main_loop(true);
    }
    finalize_statics();
    return !ready;
}
