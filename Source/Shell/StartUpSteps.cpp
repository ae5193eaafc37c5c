/*
 * Holds the table of start-up steps and the small functions behind them. Each row pairs a name
 * with a function that answers whether the start may go on, and some add a message number; the
 * runner takes the rows from top to bottom and stops at the first false. Functions with nothing to
 * report are wrapped so that they answer true. Steps pass their results on through globals and
 * through the current resource file, so a row's place in the table matters as much as its
 * function.
 */
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/BrushLibrary/BrushPaletteState.h"
#include "Source/Colour/ColourSetFile.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/PaperLibrary.h"
#include "Source/Core/Qz/ResourceFile.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Framework/ItemFactory.h"
#include "Source/Palettes/PackedPalettes.h"
#include "Source/Program/Commands/FunctionKeys.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/StartFacts.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Shell/DocumentMenus.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/MenuBar.h"
#include "Source/Shell/StartUp.h"
#include "Source/Shell/Welcome/Help.h"
#include "Source/Shell/Welcome/SplashScreen.h"
#include "Source/Shell/Welcome/WelcomeDialog.h"
#include "Source/Tablet/Tablet.h"
#include "Source/Workspaces/ContentsManager.h"
#include "Source/Workspaces/WorkspaceManager.h"
#include "Source/autopainting/StyleChoice.h"
#include "Source/strokes/BrushStartUp.h"
#include "Source/strokes/Spooler.h"

#include <utility>

namespace {

// For steps that can't fail.
template <auto... Functions>
bool Do() {
    (static_cast<void>(Functions()), ...);
    // The fold over the comma calls the functions from left to right and drops their results, so
    // Do<init_papers, init_brushes> prepares the papers first.
    return true;
}

// With the shift key held, the user can go back to the state of the first start.
bool PrepareContents() {
    constexpr uint32_t kShiftKey = 0x200;
    constexpr int16_t kAskForReset = 320;
    auto reset = ResetWorkspaceType::Nothing;
    // The number of the button pressed is used directly as the kind of reset, so the alert's
    // buttons and the enumeration have to agree. Without the key nothing is asked and nothing is
    // reset.
    if (GetCurrentKeyModifiers() & kShiftKey) reset = static_cast<ResetWorkspaceType>(caution_alrt(kAskForReset));
    return ContentsManager::GetInstance()->Initialize(application_vref, application_dirID, application_rsrcid, reset) ==
           noErr;
}

constexpr int16_t kFileNames = 3;
constexpr int16_t kTextsFile = 68;
constexpr int16_t kTextsMissing = 251;

// The texts in the user's language; where there is no translation, the program's own file has them.
bool OpenTexts() {
    Str255 name;
    GetIndString(name, kFileNames, kTextsFile);
    FSSpec file;
    if (getLocalizedResource(name, &file)) main_rsrcid = open_resource_file(&file, fsRdPerm, true, false);
    // One test covers a file that was not found and one that would not open, provided main_rsrcid
    // is -1 before this step.
    if (main_rsrcid == -1) {
        ParamText(nullptr, nullptr, nullptr, name);
        stop_alert(kTextsMissing);
        return false;
    }
    // From here on, resource look-ups begin in the file of texts.
    UseResFile(main_rsrcid);
    return true;
}

// On a full disk the program does without what it can't copy for the user, but not without his settings.
void TellMissingFiles() {
    // The flag is cleared as it is read, so the same lack is not told twice.
    if (std::exchange(workspace_lacks_files, false)) workspace_alert(WorkspaceMessage::NotCreated);
}

bool OpenWorkspaceFiles() {
    const bool opened = CWorkspaceManager::InitWorkspaceFiles();
    // A failure here ends the start before the later row for missing files is reached, so the user
    // is told now.
    if (!opened) TellMissingFiles();
    return opened;
}

bool PrepareTextServices() {
    constexpr int16_t kTranslation = 10000;
    // The start goes on without the table if it is not there.
    if (const Handle table = GetResource('TRSL', kTranslation)) {
        const std::span<uint8_t> bytes = HandleBytes(table);
        InitAsciiTranslationTable(bytes.data(), static_cast<uint32_t>(bytes.size()));
        ReleaseResource(table);
    }
    return true;
}

bool StartRasterLibrary() {
    // Both callbacks are in place before RIP_init, in case the library needs them while it starts.
    // The undo row stands earlier because requests for memory are answered from the undo pool.
    RIP_SetReportRipErrorCallback([](int16_t message, unsigned char* text) { ReportError4thParam(message, text); });
    RIP_SetFreeMemoryRequestCallback(dispose_oldest_undo);
    return RIP_init();
}

// What the menu bar leaves of the screen.
void KeepDesktop() {
    Monitors::instance().recalculate();
    save_GrayRgn = NewRgn();
    // A copy, so that later changes to the desktop region leave the saved one alone.
    CopyRgn(GetGrayRgn(), save_GrayRgn);
}

void LoadMarqueePatterns() {
    constexpr int kCount = 2;
    // The pointer leads into the resource's own bytes, just past the two-byte count, so the handle
    // must not be released while the patterns are in use.
    if (const Handle patterns = GetResource('PAT#', 1)) marquee_patterns = HandleBytes(patterns).data() + kCount;
}

bool StartUndo() {
    max_undo_vector = load_undo_levels();
    init_undo_vector();
    return true;
}

void StartSpooler() { CSpooler::getInstance().init(); }

bool LoadPigments() {
    if (!load_colormix_tables()) return false;
    // The library is handed the tables in pBSR, so they have to be loaded first, and its own row
    // has to come before this one.
    RIP_SetAbsorbtionDensityTables(pBSR->absorption_table, pBSR->density_table);
    return true;
}

void ShowLayouts() {
    using namespace Tessary::Umbrane::Framework;
    ItemFactory::initialize();
    NotifyLayouts(Messages::kApplication_FinishedLoading);
}

void LoadWorkspaceSettings() { CWorkspaceManager::GetInstance()->LoadCurrentWorkspaceSettings(); }

void Splash() {
    // The line comes from a string list, which is why the texts are opened before the splash
    // screen.
    constexpr int16_t kStarting = 222;
    ShowSplash();
    set_splash_screen_info(PStr(IndexedString(kTextList, kStarting)), nullptr);
}

void StartQuickGuide() { CQuickGuide::instance().Navigate(); }

// A new row belongs after the rows whose results it uses. The splash screen stays from its own row
// until the last one, which disposes of it, so the rows between run while it is up.
constexpr StartUpStep kSteps[] = {
    {"brush engine", Do<InitBrushEngine>},
    {"content folders", PrepareContents, 12},
    {"texts", OpenTexts},
    {"display names", CStringSubstitution::initInstance},
    {"splash screen", Do<Splash>},
    {"interface texts", PrepareTextServices},
    {"compositing", composite_init, 3},
    {"the workspace's files", OpenWorkspaceFiles},
    {"undo", StartUndo},
    {"pictures", picture_init, 6},
    {"raster library", StartRasterLibrary},
    {"brushes", brush_init, 8},
    {"defaults", Do<init_shape_defaults, init_color_picker>},
    {"preferences", CWorkspaceManager::InitWorkspacePrefs},
    {"menus",
     Do<init_fkeys, load_fkey_settings, load_menus, build_templates_menu, InstallApplicationEventHandlerOnAppTarget>},
    {"the workspace's lists", Do<LoadWorkspaceSettings>},
    {"desktop", Do<KeepDesktop, LoadMarqueePatterns>},
    {"pigments", LoadPigments},
    {"papers and brushes", Do<init_papers, init_brushes>},
    {"other libraries", Do<init_libraries>},
    {"colour set", open_default_color_set},
    {"missing files", Do<TellMissingFiles>},
    {"layouts", Do<ShowLayouts>},
    {"automatic painting", Do<start_auto_painting>},
    {"pen", Do<test_wacom, StartSpooler>},
    {"menus up to date", Do<update_last_commands>},
    {"selector window", Do<MakeSelectorWindow>},
    {"palettes", Do<init_palettes>},
    {"tracing paper", Do<update_tracing_paper_state>},
    {"welcome", Do<StartQuickGuide, DisposeSplash, prep_welcome>},
};

} // namespace

std::span<const StartUpStep> StartUpSteps() { return kSteps; }
