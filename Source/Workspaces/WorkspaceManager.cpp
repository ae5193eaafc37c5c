/*
 * Opens the program's files at start-up, puts the saved preferences into effect, and remembers
 * which workspace is current. InitWorkspaceFiles comes first, and InitWorkspacePrefs then loads
 * preferences and checks further content; each returns false as soon as a step fails. The current
 * name starts as a default, which the text in "Workspace.name" replaces if it can be a folder's
 * name.
 */
#include "Source/Workspaces/WorkspaceManager.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Colour/ColourManagement.h"
#include "Source/Colour/ColourState.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/FileIO/RememberedFolders.h"
#include "Source/Program/Commands/Shortcuts.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Controls.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/Shell/BrushTracking.h"
#include "Source/ToneEffects/Lights.h"
#include "Source/Workspaces/ContentDigests.h"
#include "Source/Workspaces/ContentsManager.h"

#include <algorithm>
#include <utility>
#include <vector>

static CWorkspaceManager* instance = nullptr;

CWorkspaceManager* CWorkspaceManager::GetInstance() {
    if (!instance) instance = new CWorkspaceManager;
    return instance;
}

// The pointer is cleared before the object is deleted, so a second call does nothing. GetInstance
// would make a new manager afterwards.
void CWorkspaceManager::finalize() { delete std::exchange(instance, nullptr); }

void CWorkspaceManager::SetWorkspacesFolder(const TQzStringUTF8& path) {
    constexpr int16_t kTexts = 1006, kDefaultName = 1;
    // The folder must be set first, as the path of the name file is made from it. The default name
    // comes before the loading, which leaves it alone when it fails.
    folder = path;
    current = IndexedString(kTexts, kDefaultName);
    LoadSelectedWorkspaceName();
}

// --- Its files

namespace {

bool OpenContent(UmbraneContents* content, ContentType type, ContentDomain domain, OSType fileType = 0) {
    return content->Open(PStr(ContentsManager::DefaultFileName(type)), domain, fileType) == noErr;
}

// Looks at the file among the program's resources, not at a user's copy. A missing file counts as
// damaged.
bool IsWhole(ContentType type) {
    const PStr name(ContentsManager::DefaultFileName(type));
    const FSRef resources = ContentsManager::GetInstance()->GetFSRef(ContentDomain::Resources);
    FSRef file;
    return FSMakeFSRefChild(&resources, name, &file) == noErr && CheckFileKey(name, &file);
}

} // namespace

bool CWorkspaceManager::InitWorkspaceFiles() {
    constexpr int16_t kStartUpTexts = 9876, kScripts = 2;
    if (!initialize_scripts()) {
        stop_alert(kStartUpTexts, kScripts, nullptr);
        return false;
    }
    ContentsManager& contents = *ContentsManager::GetInstance();
    if (!OpenContent(contents.GetUmbraneSettings(), ContentType::Settings, ContentDomain::User, 'KVST')) return false;
    SavedSFState::GetInstance()->Initialize();
    {
        // The settings are the current resource file just for this block, so that the locations
        // are read from them and the files opened next are not affected.
        const ResFileScope settings(contents.GetUmbraneSettings()->GetFRefNum());
        SavedSFState::GetInstance()->ReadLocations();
    }
    if (!OpenContent(contents.GetUmbraneKeys(), ContentType::Keys, ContentDomain::Application)) return false;
    if (!CSCKManager::InitSCKHandlers()) return false;
    if (!IsWhole(ContentType::Presets)) return say_content_damaged(); // those that ship; the user's are a copy
    ResourceFile* presets = contents.GetUmbranePresets();
    if (!OpenContent(presets, ContentType::Presets, ContentDomain::User, 'KVLZ') ||
        !open_lighting_file(PStr(ContentsManager::DefaultFileName(ContentType::Presets)), presets->GetVolRefNum(),
                            presets->GetDirID()))
        return false;
    load_prefs_libs();
    get_BTST_resource();
    return true;
}

bool CWorkspaceManager::InitWorkspacePrefs() {
    load_prefs();
    load_shape_prefs();
    load_chosen_script();
    {
        const ScopedValue lent(colours_are_lent, true); // they are not for what is selected
        // The block ends before colour management starts, and with it the lending of the colours.
        fore_hsv_color = prefs.foreground_hsv, back_hsv_color = prefs.background_hsv;
        set_fg_bg_colors(prefs.foreground_color, prefs.background_color);
    }
    GetUmbraneCMM().Initialize();
    if (!GetUmbraneCMM()->IsPreviewAvailable()) prefs.color_management = false; // nor is there a command to end it
    // The checks stop at the first that fails, so the message is shown once at most.
    return (CheckUIFrameworkKeys() && CheckBrushKeys() && IsWhole(ContentType::Papers)) || say_content_damaged();
}

// --- Which one is current

TQzStringUTF8 CWorkspaceManager::GetSelectedWorkspaceNameFileName() const {
    // Simply joined, so the folder has to end with a separator.
    return folder + TQzStringUTF8(std::string("Workspace.name"));
}

void CWorkspaceManager::LoadSelectedWorkspaceName() {
    constexpr size_t kLongestName = 255; // that a folder can have
    std::vector<uint8_t> text;
    if (ReadFile(GetSelectedWorkspaceNameFileName().UTF8(), &text) != noErr) return;
    // The name ends at the first carriage return, or with the file if there is none.
    const std::string line(text.begin(), std::ranges::find(text, '\r'));
    const TQzStringUTF8 name = TQzStringUTF8::FromUTF8(line);
    // The limit counts bytes, not characters: 100 characters of three bytes each make 300 and are
    // refused. The name set before then stays.
    if (line.size() <= kLongestName && IsValidUTF8(line) && name.IsFolderNameCompliant()) current = name;
}

bool CWorkspaceManager::SaveSelectedWorkspaceName() const {
    // Ends with the carriage return at which LoadSelectedWorkspaceName stops.
    const std::string line = current.UTF8() + '\r';
    return noErr == ReplaceFileContents(GetSelectedWorkspaceNameFileName().UTF8(),
                                        std::span(reinterpret_cast<const uint8_t*>(line.data()), line.size()));
}
