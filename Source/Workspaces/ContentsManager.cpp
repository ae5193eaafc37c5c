/*
 * Keeps the table of places where content lies, and tells each library or settings file its
 * shipped folder and the user's folder. Initialize first provides the user's folders, nested as
 * maker, product and workspace, then finds what ships, then passes both on to the content objects,
 * and sets `initialized` last; the const accessors throw until then. Reinitialize runs the same
 * course again. The content objects hold a pointer to the one userFolder object, so they see its
 * new path when the workspace is another.
 */
#include "Source/Workspaces/ContentsManager.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Text/Fonts.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Workspaces/WorkspaceManager.h"

#include <algorithm>
#include <unistd.h>
#include <utility>

namespace {

ContentsManager* instance = nullptr;

constexpr int16_t kMakerFolder = 223, kProductFolder = 224;
constexpr int16_t kShippedFolders = 1003; // string list
constexpr int16_t kPicturesFolder = 2, kLayoutsFolder = 6;
constexpr int16_t kFontsList = 4000, kFontsFolder = 4;

struct DefaultName {
    ContentType type;
    int16_t list;
    int16_t item;
    int16_t common; // the item of the name on other systems
    const char* fixed = nullptr;
};
// For Selections the platform's own name is item 6 of list 3 and the common one item 5. Where
// `fixed` is set, the list and items aren't read.
constexpr DefaultName kDefaultNames[] = {
    {ContentType::Settings, 3, 7, 7},
    {ContentType::DotGain, 3, 11, 11},
    {ContentType::Selections, 3, 6, 5},
    {ContentType::Gradients, 1003, 3, 3},
    {ContentType::BrushLooks, 1003, 4, 4},
    {ContentType::Papers, 3, 4, 3},
    {ContentType::Nozzles, 3, 41, 41},
    {ContentType::ImagePortfolio, 3, 27, 26},
    {ContentType::Patterns, 3, 39, 39},
    {ContentType::Weaves, 1003, 5, 5},
    {ContentType::ColorSet, 3, 29, 28},
    {ContentType::BrushesFolder, 3, 75, 75},
    {ContentType::BrushLibrary, 3, 1, 1},
    {ContentType::Presets, 3, 77, 76},
    {ContentType::Shortcuts, 3, 78, 78},
    {ContentType::ColorManagement, 0, 0, 0, "KodakOP.ini"},
    {ContentType::RecentBrushes, 1003, 1, 1},
    {ContentType::ColorProfiles, 0, 0, 0, "Color Profiles"},
    {ContentType::Templates, 9880, 5, 5},
    {ContentType::WorkspaceXML, 0, 0, 0, "Workspace.xml"},
    {ContentType::AutoPaintingStyles, 0, 0, 0, "Auto Painting Styles"},
    {ContentType::SmartStrokeStyles, 0, 0, 0, "Smart Stroke Styles"},
    {ContentType::CustomStyle, 0, 0, 0, "Custom AP Style.xml"},
    {ContentType::Keys, 0, 0, 0, "Umbrane Keys.keys"},
};

} // namespace

void ContentsManager::GetDefaultFileName(unsigned char* name, ContentType type, PlatformType platform) {
    const auto known = std::ranges::find(kDefaultNames, type, &DefaultName::type);
    // A type without a row leaves `name` as it was; DefaultFileName starts with an empty one and
    // so answers with empty text.
    if (known == std::end(kDefaultNames)) return;
    if (known->fixed)
        SetPascal(name, known->fixed);
    else
        GetIndString(name, known->list, platform == PlatformType::Common ? known->common : known->item);
}

std::string ContentsManager::DefaultFileName(ContentType type) {
    Str255 name = {};
    GetDefaultFileName(name, type);
    return std::string(TextOf(name));
}

// --- Life

ContentsManager::ContentsManager() { TQzFile::Create(&userFolder); }
ContentsManager::~ContentsManager() { DeactivateFonts(); }

ContentsManager* ContentsManager::GetInstance() {
    if (!instance) instance = new ContentsManager;
    return instance;
}

// The pointer is cleared before the destructor runs. A later GetInstance makes a new manager,
// which has to be initialized again.
void ContentsManager::finalize() { delete std::exchange(instance, nullptr); }

const ContentsManager::Place& ContentsManager::At(ContentDomain domain) const {
    // Initialize gets its places from the non-const overload, as the flag is still false during
    // the first run.
    if (!initialized) throw "Uninitialized ContentsManager";
    return places.at(static_cast<size_t>(domain));
}
int16_t ContentsManager::GetVolRefNum(ContentDomain domain) const { return At(domain).vRefNum; }
int32_t ContentsManager::GetDirID(ContentDomain domain) const { return At(domain).dirID; }
FSRef ContentsManager::GetFSRef(ContentDomain domain) const { return At(domain).ref; }
std::string ContentsManager::PathOf(ContentDomain domain, const std::string& name) const {
    return PathFromRef(At(domain).ref) + '/' + name;
}
std::string ContentsManager::PathOf(ContentDomain domain, ContentType type) const {
    return PathOf(domain, FileNameFromMacRoman(DefaultFileName(type)));
}

// --- The user's folders

namespace {

// A folder of this name inside another, which `path` names and then names the new one. Refuses names that lead
// elsewhere, so that deleting never reaches beyond the one folder.
OSErr ProvideFolder(TQzFile& folder, TQzStringUTF8& path, const TQzStringUTF8& name, bool deleteFirst) {
    if (!name.IsFolderNameCompliant()) return bdNamErr;
    // `path` must end in a separator on entry and does so again on return, which lets the calls be
    // chained.
    path += name;
    path += TQzFile::GetSeparator();
    folder.SetWithFullPathName(path, true);
    // Remove and CreateOnDisk answer nonzero when they fail. A folder deleted here is made again,
    // empty, below.
    if (deleteFirst && folder.Exists() && folder.Remove(true)) return ioErr;
    if (folder.Exists()) return noErr;
    return folder.CreateOnDisk() ? OSErr{ioErr} : OSErr{noErr};
}

} // namespace

OSErr ContentsManager::CheckForUserFolder(ResetWorkspaceType reset) {
    FSRef support;
    if (const OSErr error = FSFindFolder(kUserDomain, kApplicationSupportFolderType, kCreateFolder, &support))
        return error;
    TQzStringUTF8 path;
    if (!GetPathFromFSRef(path, &support, TQzStringUTF8(), false)) return fnfErr;
    const TQzStringUTF8 maker = IndexedString(kTextList, kMakerFolder);
    const TQzStringUTF8 product = IndexedString(kTextList, kProductFolder);
    // The maker's folder is not deleted by any reset. AllWorkspaces deletes the product's with the
    // workspaces in it, CurrentWorkspace only the innermost one.
    if (const OSErr error = ProvideFolder(*userFolder, path, maker, false)) return error;
    if (const OSErr error = ProvideFolder(*userFolder, path, product, reset == ResetWorkspaceType::AllWorkspaces))
        return error;
    // Must be taken here, while `path` still names the product's folder. Only `ref` is filled for
    // this domain, not the volume and folder numbers.
    if (const OSErr error = RefFromPath(path.UTF8(), &At(ContentDomain::Workspaces).ref)) return error;

    CWorkspaceManager& workspaces = *CWorkspaceManager::GetInstance();
    workspaces.SetWorkspacesFolder(path);
    const bool resetCurrent = reset == ResetWorkspaceType::CurrentWorkspace;
    if (const OSErr error = ProvideFolder(*userFolder, path, workspaces.GetCurrentWSFolderName(), resetCurrent))
        return error;
    // Being able to list and enter the folder is enough; writing isn't tested. permErr is the one
    // error that Initialize may answer with a second attempt.
    if (access(path.UTF8().c_str(), R_OK | X_OK) != 0) return permErr;
    Place& user = At(ContentDomain::User);
    if (const OSErr error = FolderFromPath(path.UTF8(), &user.vRefNum, &user.dirID)) return error;
    return RefFromPath(path.UTF8(), &user.ref);
}

// --- What ships

OSErr ContentsManager::FindShippedFolders(int16_t appVRefNum, int32_t appDirID) {
    Place& application = At(ContentDomain::Application);
    application.vRefNum = appVRefNum;
    application.dirID = appDirID;
    if (!GetInstallFolderFSRef(&application.ref, false)) return fnfErr;

    // Its absence does no harm: file dialogs start elsewhere then.
    Place& pictures = At(ContentDomain::Pictures);
    // Set anew each time, so that a repeated call doesn't keep an old place when the folder has
    // gone.
    pictures = {-1, -1, {}};
    const PStr picturesName(IndexedString(kShippedFolders, kPicturesFolder));
    if (FSMakeFSRefChild(&application.ref, picturesName, &pictures.ref) == noErr) {
        FSGetVRefNum(&pictures.ref, &pictures.vRefNum);
        FSGetNodeID(&pictures.ref, &pictures.dirID, nullptr);
    }

    Place& resources = At(ContentDomain::Resources);
    const CFURLRef address = CFBundleCopyResourcesDirectoryURL(CFBundleGetMainBundle());
    const bool known = CFURLGetFSRef(address, &resources.ref);
    // By Core Foundation's rule for functions with Copy in their name, the URL must be released
    // here, also when no FSRef came of it.
    if (address) CFRelease(address);
    if (!known) return fnfErr;
    FSGetVRefNum(&resources.ref, &resources.vRefNum);
    FSGetNodeID(&resources.ref, &resources.dirID, nullptr);

    const PStr layouts(IndexedString(kShippedFolders, kLayoutsFolder));
    // Layouts gets only its `ref`, too. If the folder is missing, the whole of Initialize fails.
    return FSMakeFSRefChild(&resources.ref, layouts, &At(ContentDomain::Layouts).ref);
}

void ContentsManager::InitializeContents() {
    // The place given here is what Open uses for ContentDomain::Application, so for the second
    // group below that domain means the resources folder.
    const auto tell = [&](ContentDomain shipped, std::initializer_list<UmbraneContents*> contents) {
        const Place& place = At(shipped);
        for (UmbraneContents* content : contents)
            content->Initialize(place.vRefNum, place.dirID, mainResFile, userFolder);
    };
    tell(ContentDomain::Application, {&settings, &templates});
    tell(ContentDomain::Resources, {&printerSettings, &presets, &gradients, &looks, &weaves, &selections, &papers,
                                    &imagePortfolio, &patterns, &nozzles, &scriptsData, &scriptsResources, &colors,
                                    &brushes, &shortcuts, &colorManagement, &workspaceXML, &keys});
}

void ContentsManager::ActivateFonts() {
    // Reinitialize comes here again; without this the fonts would be activated a second time and
    // the number of the first activation lost.
    DeactivateFonts();
    FSRef folder;
    const PStr name(IndexedString(kFontsList, kFontsFolder));
    // Looking for fonts reads all that are installed, which takes a while.
    if (FSMakeFSRefChild(&At(ContentDomain::Resources).ref, name, &folder) == noErr)
        ATSFontActivateFromFolder(PathFromRef(folder), &fonts);
}

void ContentsManager::DeactivateFonts() {
    if (fonts) ATSFontDeactivate(std::exchange(fonts, 0));
}

OSErr ContentsManager::Initialize(int16_t appVRefNum, int32_t appDirID, int16_t mainFile, ResetWorkspaceType reset) {
    OSErr error = CheckForUserFolder(reset);
    // Only the first start falls back: deleting the file that remembers the chosen workspace lets
    // the second check take the default one. Once initialized, the caller gets permErr back
    // instead.
    if (error == permErr && !initialized) { // the program starts with the default workspace then
        constexpr int16_t kClosedWorkspace = 832;
        const CWorkspaceManager& workspaces = *CWorkspaceManager::GetInstance();
        ParamTextUTF8(3, workspaces.GetCurrentWSFolderName().UTF8());
        stop_alert(kClosedWorkspace);
        DeleteFile(workspaces.GetSelectedWorkspaceNameFileName().UTF8());
        error = CheckForUserFolder(reset);
    }
    if (error) return error;
    if (const OSErr missing = FindShippedFolders(appVRefNum, appDirID)) return missing;
    mainResFile = mainFile;
    InitializeContents();
    ActivateFonts();
    // A failed first run leaves the const accessors throwing; after an earlier success the flag
    // stays true even if a later run fails.
    initialized = true;
    return noErr;
}

OSErr ContentsManager::Reinitialize() {
    // Closed before the user's folder may change, so that their numbers don't go on meaning files
    // of the former workspace. They aren't opened again here, and stay closed also when Initialize
    // fails.
    for (ResourceFile* file :
         {&papers, &selections, &presets, &gradients, &looks, &weaves, &settings, &keys, &scriptsResources})
        file->Close();
    const Place application = At(ContentDomain::Application);
    return Initialize(application.vRefNum, application.dirID, mainResFile, ResetWorkspaceType::Nothing);
}
