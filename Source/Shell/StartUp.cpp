/*
 * Takes the program from its first call to its exit status. It makes the host current, runs a bare
 * first stage, then goes through a table of steps in order, and enters the main loop only when
 * both have succeeded. The statics are put away at the end in either case. The first stage sets
 * application_rsrcid, application_vref and application_dirID, which the content folders step
 * reads, so it has to run before the table.
 */
#include "Source/Shell/StartUp.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Windows/Cursors.h"
#include "Source/Core/ByteSwappers.h"
#include "Source/Core/Qz/ResourceFile.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Program/StartFacts.h"
#include "Source/Shell/AppleEventHandlers.h"
#include "Source/Shell/EventLoop.h"

#include <clocale>

// --- The first stage: what must be there before anything can be said

namespace {

constexpr int16_t kPaletteFrame = 1057;
constexpr int16_t kDocumentFrame = 8;

// How far the frame of such windows reaches beyond their content.
Rect MeasureFrame(int16_t definition, const Rect& otherwise) {
    // A hidden window is made just to be measured and is disposed of at once.
    const Rect bounds{100, 100, 200, 200};
    const WindowRef probe = NewCWindow(nullptr, &bounds, PStr("M"), false, definition, kFirstWindow, false, 0);
    if (!probe) return otherwise;
    Rect widths;
    GetWindowStructureWidths(probe, &widths);
    DisposeWindow(probe);
    return widths;
}

void set_up_window_structure_size() {
    // A Rect lists top, left, bottom and right, so the fallback here is 16 above the content and
    // nothing on the other sides.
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
    // Without an install folder both values stay as they were and the start goes on.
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
        // Compared after a failure, this count shows whether the step has already raised an alert
        // of its own.
        const int told = alerts_so_far();
        try {
            if (step.run()) continue;
        } catch (const std::exception& failure) {
            std::fprintf(stderr, "%s\n", failure.what());
        }
        std::fprintf(stderr, "Umbrane could not start: %s.\n", step.name);
        if (step.message) {
            // A step's own message number wins even if the step has raised an alert; the bare name
            // is the last resort.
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
        // When newlocale succeeds it takes over the locale passed as its base, so numbers may be
        // used again only if this call fails.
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
    // The steps are not tried when the first stage fails.
    const bool ready = main_init1() && RunStartUp(steps);
    if (ready) {
        wk_suppress_progress = false;
        main_loop(true);
    }
    finalize_statics();
    // 0 after a normal run, 1 when the start failed.
    return !ready;
}
