/*
 * Finds, provides and opens pieces of content, from the shipped copy or from the user's folder.
 * Open runs a fixed course and leaves three steps to the kinds of content: GetUserFolderInfo fills
 * `found` and copies the original when the user has none, IsSound tests that copy, and
 * PrepareForUse opens it or tries it out. Initialize must come first. Kinds that stay open keep a
 * number or pointer that PrepareForUse sets, while PortfolioFolder switches between two folders
 * that it owns.
 */
#include "Source/Workspaces/ContentFiles.h"

#include "Platform/Basics/ResourceQueries.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/ContentLibraries/ImagePortfolio.h"
#include "Source/ContentLibraries/PortfolioFile.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Signature.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Scripting/ScriptLibrary.h"
#include "Source/Shell/Welcome/SplashScreen.h"
#include "Source/Workspaces/ContentsManager.h"

#include <filesystem>
#include <utility>

static void SayUnreadable(const unsigned char* name) {
    constexpr int16_t kFileUnreadable = 251;
    ParamText(nullptr, nullptr, nullptr, name);
    stop_alert(kFileUnreadable);
}

// The newest damaged file gets the plain prefix and an older one makes way: with "Damaged Papers"
// and "Damaged 2 Papers" present, the first becomes "Damaged 3 Papers", and then "Papers" becomes
// "Damaged Papers". False when nothing is found at `path` or when a move fails.
bool put_damaged_aside(const std::string& path) {
    constexpr int16_t kDamaged = 1931;
    const auto named = [&](const std::string& front) { return std::string(path).insert(path.rfind('/') + 1, front); };
    const std::string aside = named("Damaged ");
    std::string earlier = aside; // may hold the only copy of what the user made
    std::error_code unknown;
    if (!std::filesystem::exists(path, unknown)) return false;
    for (int number = 2; std::filesystem::exists(earlier, unknown); ++number)
        earlier = named("Damaged " + std::to_string(number) + ' ');
    if (earlier != aside && MoveFile(aside, earlier) != noErr) return false;
    if (MoveFile(path, aside) != noErr) return false;
    say_of_file(kDamaged, path.c_str());
    return true;
}

bool workspace_lacks_files = false;

// --- Any content

void UmbraneContents::Initialize(int16_t vRefNum, int32_t dirID, int16_t mainFile, const TQzFile* folder) {
    shipped = {vRefNum, dirID};
    mainResFile = mainFile;
    userFolder = folder;
    isFolder = false;
}

void UmbraneContents::Close() { throw "Unimplemented Close() for this UmbraneContents"; }

OSErr UmbraneContents::Open(const unsigned char* name, ContentDomain domain, OSType fileType, bool asFolder) {
    // Zero in either number counts as not initialized. What is thrown is a plain string, which a
    // handler for std::exception doesn't catch.
    if (!shipped.vRefNum || !shipped.dirID) throw "Uninitialized UmbraneContents";
    isFolder = asFolder;
    if (domain == ContentDomain::Application) {
        found = shipped;
        return PrepareForUse(name, found, fsRdPerm);
    }
    if (domain != ContentDomain::User) return fnfErr;
    OSErr error = GetUserFolderInfo(name, found);
    // Tested before PrepareForUse, which could only report the file as unreadable, while here it
    // can still be replaced.
    if (error == noErr && !IsSound(name, found)) {
        const std::string own = PathFromParts(found.vRefNum, found.dirID, name);
        if (!put_damaged_aside(own)) {
            constexpr int16_t kDamagedForGood = 1945;
            say_of_file(kDamagedForGood, own.c_str());
            // The damaged file couldn't be put aside, so the shipped copy serves, for reading
            // only. `found` then names the shipped folder, and so do GetVolRefNum, GetDirID and
            // GetFSRef.
            const FSRef originals = ContentsManager::GetInstance()->GetFSRef(ContentDomain::Resources);
            FolderFromPath(PathFromRef(originals), &found.vRefNum, &found.dirID);
            return PrepareForUse(name, found, fsRdPerm);
        }
        error = GetUserFolderInfo(name, found);
    }
    // `found` can be used in spite of fnfErr, since GetUserFolderInfo fills the place before it
    // looks for either file.
    if (error == fnfErr && fileType && !isFolder)
        error = create_resource_file(name, found.vRefNum, found.dirID, fileType, kUmbraneSignature, true, nullptr);
    if (error == noErr) return PrepareForUse(name, found, fsCurPerm);
    workspace_lacks_files |= error != fnfErr; // not every file has to exist
    return error;
}

OSErr UmbraneContents::GetFSRef(FSRef* ref, const unsigned char* name) const {
    return FSMakeFSRef(found.vRefNum, found.dirID, name, ref);
}

TQzCountedPtr<TQzFile> UmbraneContents::InUserFolder(const unsigned char* name, bool asFolder) const {
    TQzCountedPtr<TQzFile> file;
    const std::string safe = FileNameFromMacRoman(TextOf(name));
    if (safe.empty() || !userFolder) return file;
    TQzStringUTF8 path;
    // The name is put straight after this path, which therefore has to end in a separator.
    userFolder->GetFileFullPathName(path);
    TQzFile::Create(&file);
    file->SetWithFullPathName(path + TQzStringUTF8::FromUTF8(safe), asFolder);
    return file;
}

// The folder that holds a file.
static OSErr FolderOf(const TQzFile& file, int16_t& vRefNum, int32_t& dirID) {
    TQzStringUTF8 folder;
    file.GetPathName(folder);
    return FolderFromPath(folder.UTF8(), &vRefNum, &dirID);
}

OSErr UmbraneContents::GetUserFolderInfo(const unsigned char* name, Place& place) const {
    const TQzCountedPtr<TQzFile> own = InUserFolder(name, false);
    if (!own) return bdNamErr;
    if (const OSErr error = FolderOf(*own, place.vRefNum, place.dirID)) return error;
    if (own->Exists()) {
        set_splash_screen_info(nullptr, PStr(""));
        return noErr;
    }
    set_splash_screen_info(nullptr, name);
    const FSRef resources = ContentsManager::GetInstance()->GetFSRef(ContentDomain::Resources);
    TQzStringUTF8 path, file;
    own->GetFileName(file);
    TQzCountedPtr<TQzFile> original;
    TQzFile::Create(&original);
    if (!GetPathFromFSRef(path, &resources, file, false)) return fnfErr;
    original->SetWithFullPathName(path, false);
    if (!original->Exists()) return fnfErr;
    // Only the folder itself is made, and only if something ships under this name; nothing inside
    // it is copied.
    if (isFolder) {
        const TQzCountedPtr<TQzFile> folder = InUserFolder(name, true);
        return folder->CreateOnDisk() ? OSErr{ioErr} : OSErr{noErr};
    }
    return original->CopyTo(*own) ? OSErr{ioErr} : OSErr{noErr};
}

OSErr UmbraneContents::PrepareForUse(const unsigned char* name, Place place, int8_t) {
    FSSpec spec;
    return FSMakeFSSpec(place.vRefNum, place.dirID, name, &spec);
}

// --- Resource files

void ResourceFile::SetFRefNum(int16_t newRefNum, bool closePrevious) {
    // Handing in the number that is held already must not close it: 5 after 5 stays open, 7 after
    // 5 closes 5.
    if (closePrevious && refNum != -1 && refNum != newRefNum) CloseResFile(refNum);
    refNum = newRefNum;
}

bool ResourceFile::IsSound(const unsigned char* name, Place place) const {
    // An open file passes at once, as the trial below ends in CloseResFile and could close it for
    // those who use it.
    if (IsResourceFileOpen(PathFromParts(place.vRefNum, place.dirID, name))) return true;
    const int16_t opened = open_resource_file(place.vRefNum, place.dirID, name, fsRdPerm, true, !dataForkOnly);
    if (opened != -1) CloseResFile(opened);
    return opened != -1;
}

OSErr ResourceFile::PrepareForUse(const unsigned char* name, Place place, int8_t permission) {
    const int16_t opened = open_resource_file(place.vRefNum, place.dirID, name, permission, true, !dataForkOnly);
    // Read at once, because UseResFile sets the error anew. That call is needed as a newly opened
    // resource file becomes the current one, where searches would then begin.
    const OSErr error = ResError();
    UseResFile(GetMainRsrcID());
    SetFRefNum(opened, true);
    if (opened != -1) return noErr;
    SayUnreadable(name);
    // Keeps a failure from being returned as noErr when ResError gave no reason.
    return error ? error : resFNotFound;
}

// --- Data files

OSErr DataFile::PrepareForUse(const unsigned char* name, Place place, int8_t permission) {
    int16_t fork = 0;
    const OSErr error = HOpenDF(place.vRefNum, place.dirID, name, permission, &fork);
    if (error)
        SayUnreadable(name);
    else
        FSClose(fork);
    return error;
}

OSErr ScriptDataFile::PrepareForUse(const unsigned char* name, Place place, int8_t permission) {
    constexpr int16_t kScriptsUnreadable = 174;
    file = open_script_file(name, place.vRefNum, place.dirID, permission);
    // Only a missing library is made anew: a damaged one may still be saved by somebody.
    if (FSRef known; !file && FSMakeFSRef(place.vRefNum, place.dirID, name, &known) != noErr) {
        create_script_file(name, place.vRefNum, place.dirID);
        file = open_script_file(name, place.vRefNum, place.dirID, permission);
    }
    if (file) return noErr;
    stop_alert(kScriptsUnreadable);
    return ioErr;
}

void PortfolioDataFile::SetPortfolioPort(portfolio_port* newPort) {
    if (port != newPort) close_port_file(port);
    port = newPort;
}

bool PortfolioDataFile::IsSound(const unsigned char* name, Place place) const {
    // The trial port goes into a temporary and leaves `port` alone.
    return OwnedPort(open_port_file(name, place.vRefNum, place.dirID, true)) != nullptr;
}

OSErr PortfolioDataFile::PrepareForUse(const unsigned char* name, Place place, int8_t) {
    // The new port is opened before the old one is closed, so a failure leaves the old one in use.
    // That failure is fnfErr whatever its reason, and no message is given here.
    portfolio_port* opened = open_port_file(name, place.vRefNum, place.dirID);
    if (!opened) return fnfErr;
    SetPortfolioPort(opened);
    return noErr;
}

// --- Folders

OSErr ContentsFolder::GetUserFolderInfo(const unsigned char* name, Place& place) const {
    const TQzCountedPtr<TQzFile> folder = InUserFolder(name, true);
    if (!folder) return bdNamErr;
    if (!folder->Exists() && folder->CreateOnDisk()) return ioErr;
    // Asked for as a file, as the place is the folder around this one; the name is joined to it
    // later.
    return FolderOf(*InUserFolder(name, false), place.vRefNum, place.dirID);
}

// Both are defined here, where portfolio_folder is complete; the header only declares it, and
// unique_ptr can't delete an incomplete type.
PortfolioFolder::PortfolioFolder() = default;
PortfolioFolder::~PortfolioFolder() = default;

void PortfolioFolder::SetApplicationPortfolioFolder(std::unique_ptr<portfolio_folder> folder) {
    // The move deletes the former folder, to which `current` may still point, so the next line has
    // to follow at once. Null leaves no current folder, even if the user's exists.
    application = std::move(folder);
    current = application.get();
}

void PortfolioFolder::SetUserPortfolioFolder(std::unique_ptr<portfolio_folder> folder) {
    user = std::move(folder);
    current = user.get();
}

portfolio_port* PortfolioFolder::GetApplicationPortfolioPort() {
    if (!application) return nullptr;
    current = application.get();
    return current->GetCurrentPort();
}

portfolio_port* PortfolioFolder::GetUserPortfolioPort() {
    if (!user) return nullptr;
    current = user.get();
    return current->GetCurrentPort();
}

portfolio_port* PortfolioFolder::GetCurrentPortfolioPort() const {
    return current ? current->GetCurrentPort() : nullptr;
}

bool PortfolioFolder::SetCurrentPortfolioPort(const portfolio_port* port) {
    if (!port) return false;
    // The user's folder is asked first. If neither has the port, `current` doesn't change.
    for (portfolio_folder* folder : {user.get(), application.get()}) {
        if (!folder || folder->GetCurrentPort() != port) continue;
        current = folder;
        return true;
    }
    return false;
}
