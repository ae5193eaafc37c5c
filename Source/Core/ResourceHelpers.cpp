/*
 * Wraps the Resource Manager and File Manager in calls that take a file as an FSSpec, an FSRef, or
 * a volume, folder and name; the overloads convert their arguments and pass them on to a common
 * routine. Code that opens, reads or adds resources holds a ResourceHelper, whose destructor
 * brings back the previous current file on each way out. Resources are added through Append or
 * Overwrite, depending on whether the id is taken, and read through Read. The path calls report
 * failure by an empty string from the platform layer. State kept between calls is the name block
 * for sorting and the remembered dialog folder.
 */
#include "Source/Core/ResourceHelpers.h"

#include "Platform/Basics/Text.h"
#include "Source/Core/Qz/File.h"
#include "Source/Core/Qz/Folder.h"
#include "Source/Core/Utilities.h"

#include <algorithm>
#include <cstring>
#include <unistd.h>

namespace {

constexpr std::u16string_view kResourceFork = u"RESOURCE_FORK";

// Opens one fork by its name. On an error the number left by the call is ignored and -1 is
// returned.
int16_t OpenFork(const FSRef* file, std::u16string_view fork, int16_t permission) {
    int16_t refNum = -1;
    const OSErr error = FSOpenResourceFile(file, static_cast<uint32_t>(fork.size()), fork.data(),
                                           static_cast<int8_t>(permission), &refNum);
    return error ? int16_t{-1} : refNum;
}

} // namespace

int16_t open_resource_file(const FSSpec* file, int16_t permission, bool dataFork, bool fallBack) {
    // With -1 this selects nothing; it is there for its destructor. Opening a resource file makes
    // it the current one, and the caller's choice has to come back afterwards.
    const ResourceHelper keepCurrent(-1);
    if (dataFork) {
        FSRef ref;
        const int16_t refNum = FSpMakeFSRef(file, &ref) == noErr ? OpenFork(&ref, {}, permission) : int16_t{-1};
        // A failed conversion to an FSRef and a failed open are treated alike: both give -1, which
        // goes to the caller unless the fallback below is wanted.
        if (refNum != -1 || !fallBack) return refNum;
    }
    return FSpOpenResFile(file, static_cast<int8_t>(permission));
}

int16_t open_resource_file(int16_t vRefNum, int32_t dirID, const unsigned char* name, int16_t permission, bool dataFork,
                           bool fallBack) {
    FSSpec file;
    // Any error ends it here, fnfErr too, since a file that is to be opened must exist;
    // create_resource_file below lets that one pass.
    if (FSMakeFSSpec(vRefNum, dirID, name, &file) != noErr) return -1;
    return open_resource_file(&file, permission, dataFork, fallBack);
}

int16_t open_resource_file(const FSRef* file, int16_t permission, bool dataFork) {
    const ResourceHelper keepCurrent(-1);
    return OpenFork(file, dataFork ? std::u16string_view() : kResourceFork, permission);
}

OSErr create_resource_file(const unsigned char* name, int16_t vRefNum, int32_t dirID, OSType type, OSType creator,
                           bool dataFork, FSSpec* file) {
    FSSpec spec;
    // fnfErr is the normal case, as the file is yet to be made, and the spec is filled in all the
    // same. Other errors, such as an unknown volume, stop the call.
    if (const OSErr error = FSMakeFSSpec(vRefNum, dirID, name, &spec); error && error != fnfErr) return error;
    OSErr error = noErr;
    if (dataFork) {
        FSRef folder;
        // Without a name the volume and folder id stand for the folder itself, which the FSRef
        // version needs as the parent.
        error = FSMakeFSRef(vRefNum, dirID, nullptr, &folder);
        if (!error) error = create_resource_file(folder, name, type, creator, true);
    } else {
        FSpCreateResFile(&spec, creator, type, smSystemScript);
        // FSpCreateResFile returns nothing, so its outcome has to be fetched at once, before
        // another resource call replaces it.
        error = ResError();
    }
    // The caller's spec is written on success only, and may be null.
    if (!error && file) *file = spec;
    return error;
}

OSErr create_resource_file(const FSRef& folder, const unsigned char* name, OSType type, OSType creator, bool dataFork) {
    const std::u16string wide = UnicodeFromPascal(name);
    const std::u16string_view fork = dataFork ? std::u16string_view() : kResourceFork;
    FSRef made;
    if (const OSErr error =
            FSCreateResourceFile(&folder, static_cast<uint32_t>(wide.size()), wide.data(), kFSCatInfoNone, nullptr,
                                 static_cast<uint32_t>(fork.size()), fork.data(), &made, nullptr))
        return error;
    // The file was made without catalog information, so type and creator are set in a second step.
    // An error from this step is returned although the file already exists.
    return FSChangeCreatorType(&made, creator, type);
}

// Adds the handle to the current file and writes it out. AddResource makes the handle part of the
// resource map; afterwards it is taken out again, by detaching it after a good write or removing
// the entry after a bad one. Either way the caller is left with an ordinary handle to dispose.
static bool Append(Handle data, ResType type, int16_t id, const unsigned char* name) {
    AddResource(data, type, id, name);
    if (ResError() != noErr) return false;
    WriteResource(data);
    // Fetched before the next line, whose calls set ResError anew.
    const bool written = ResError() == noErr;
    written ? DetachResource(data) : RemoveResource(data);
    return written;
}

// The resource never leaves its file, so that it is still there as it was when the disk is full.
static bool Overwrite(Handle old, Handle data, int16_t id, const unsigned char* name) {
    // The old name is kept so that it can be put back if the write fails.
    Str255 oldName = {};
    GetResInfo(old, nullptr, nullptr, oldName);
    // Resized before the bytes are fetched, because resizing may move the block, and the copy
    // needs the new length. If memory runs out, nothing is copied or marked as changed.
    SetHandleSize(old, GetHandleSize(data));
    bool written = MemError() == noErr;
    if (written) {
        std::ranges::copy(HandleBytes(data), HandleBytes(old).begin());
        ChangedResource(old);
        written = ResError() == noErr;
    }
    if (written) {
        // Id and name are touched only once ChangedResource has accepted the new contents.
        SetResInfo(old, id, name);
        WriteResource(old);
        written = ResError() == noErr;
        if (!written) SetResInfo(old, id, oldName);
    }
    // Detaching comes first, as DisposeHandle is meant for handles that no longer belong to a
    // resource map.
    DetachResource(old);
    DisposeHandle(old);
    return written;
}

// The caller's handle is disposed and set to null on success only; after false it still belongs to
// the caller. A negative id is replaced as soon as the file is selected, so the new number stays
// in id even if adding fails.
bool add_resource(int16_t file, Handle& data, ResType type, int16_t& id, const unsigned char* name, bool replace) {
    if (file == -1) return false;
    // Loading must be on, or Get1Resource could return a handle without its data.
    const ResourceHelper inFile(file, true);
    if (id < 0) id = UniqueID(type);

    // Looks in this file alone, so that a resource with the same id in another open file is not
    // taken for the old one.
    const Handle old = Get1Resource(type, id);
    if (!(old ? replace && Overwrite(old, data, id, name) : Append(data, type, id, name))) return false;
    DisposeHandle(data);
    data = nullptr;
    return true;
}

bool add_resource(int16_t file, int32_t size, const void* data, ResType type, int16_t& id, const unsigned char* name,
                  bool replace) {
    Handle copy = nullptr;
    if (PtrToHand(data, &copy, size) != noErr) return false;
    const bool added = add_resource(file, copy, type, id, name, replace);
    // The handle version nulls the copy when it succeeds, so this frees it only after a failure.
    if (copy) DisposeHandle(copy);
    return added;
}

// Copies the smaller of the two sizes: with room for 100 bytes and a resource of 40, the last 60
// bytes stay as they were and the result is still true. A missing resource leaves both outputs
// untouched.
static bool Read(Handle resource, int32_t size, void* destination, unsigned char* outName) {
    if (!resource) return false;
    // The name has to be taken before the resource is released below.
    if (outName) GetResInfo(resource, nullptr, nullptr, outName);
    const int32_t copied = std::min(size, GetHandleSize(resource));
    if (copied > 0) std::memcpy(destination, *resource, static_cast<size_t>(copied));
    ReleaseResource(resource);
    return true;
}

bool read_resource(int16_t file, int32_t size, void* destination, ResType type, int16_t id, unsigned char* outName) {
    if (file == -1) return false;
    const ResourceHelper inFile(file, true);
    return Read(Get1Resource(type, id), size, destination, outName);
}

bool read_resource(int16_t file, int32_t size, void* destination, ResType type, const unsigned char* name,
                   unsigned char* outName) {
    if (file == -1) return false;
    const ResourceHelper inFile(file, true);
    return Read(Get1NamedResource(type, name), size, destination, outName);
}

int16_t count_resources(int16_t file, ResType type) {
    if (file == -1) return 0;
    // Counting needs no resource data, so the load setting is left alone.
    const ResourceHelper inFile(file);
    return CountResources(type);
}

void DestroyResourceAndHandle(Handle resource) {
    // This only takes the entry out of the map; the memory stays allocated and becomes ours to
    // free.
    RemoveResource(resource);
    if (ResError() == noErr) DisposeHandle(resource); // else it still belongs to its file
}

// The current file is noted before it is changed. Loading counts as turned on only if it was off,
// so an inner helper cannot switch it off while an outer one still needs it.
ResourceHelper::ResourceHelper(int16_t file, bool load)
    : previous(CurResFile()), turnedLoadOn(load && !LMGetResLoad()) {
    if (file != -1) UseResFile(file);
    if (turnedLoadOn) SetResLoad(true);
}

std::string IndexedString(int16_t list, int16_t index) {
    Str255 text;
    // GetIndString counts from 1.
    GetIndString(text, list, index);
    return std::string(TextOf(text));
}

ResourceHelper::~ResourceHelper() {
    if (turnedLoadOn) SetResLoad(false);
    UseResFile(previous);
}

bool getLocalizedResource(const TQzStringUTF8& name, FSRef* file) {
    const std::string path = ShippedFile(name.UTF8());
    return !path.empty() && RefFromPath(path, file) == noErr;
}

bool getLocalizedResource(const unsigned char* name, FSSpec* file) {
    const std::string path = ShippedFile(UTF8FromPascal(name));
    return !path.empty() && SpecFromPath(path, file) == noErr;
}

// Asks in three steps, and any failure means read-only. A mode of 0444 has no owner write bit and
// ends the test; 0644 has it, and access() then decides for the current user, which also covers a
// volume mounted read-only.
bool FSIsFileReadOnly(const FSRef* file) {
    uint32_t permissions[4] = {};
    constexpr uint32_t kOwnerMayWrite = 0200;
    return FSGetUserPrivilegesPermissions(file, nullptr, permissions) != noErr || !(permissions[3] & kOwnerMayWrite) ||
           access(PathFromRef(*file).c_str(), W_OK) != 0;
}

bool FSIsFileReadOnly(int16_t vRefNum, int32_t dirID, const unsigned char* name) {
    FSRef file;
    return FSMakeFSRef(vRefNum, dirID, name, &file) != noErr || FSIsFileReadOnly(&file);
}

OSErr SetFiletypeAndCreator(const FSSpec* file, OSType type, OSType creator) {
    FSRef ref;
    if (const OSErr error = FSpMakeFSRef(file, &ref)) return error;
    return FSChangeCreatorType(&ref, creator, type);
}

OSErr FSMakeFSRefChild(const FSRef* folder, const unsigned char* name, FSRef* child) {
    if (!folder || !name || !child) return paramErr;
    const std::u16string wide = UnicodeFromPascal(name);
    return FSMakeFSRefUnicode(folder, static_cast<uint32_t>(wide.size()), wide.data(), kTextEncodingUnknown, child);
}

// Uses only the volume and parent id of the spec, so the file itself need not exist.
bool GetFSRefParentFromFSSpec(const FSSpec* file, FSRef* folder) {
    return file && folder && FSMakeFSRef(file->vRefNum, file->parID, nullptr, folder) == noErr;
}

bool GetPathFromFSRef(TQzStringUTF8& path, const FSRef* folder, const TQzStringUTF8& name, bool addSeparator) {
    std::string known = PathFromRef(*folder);
    if (known.empty()) return false;
    // Added only where it is missing, as a root folder already ends in a separator.
    if (known.back() != TQzFile::GetSeparator()) known += TQzFile::GetSeparator();
    path = TQzStringUTF8::FromUTF8(known) + name;
    if (addSeparator) path += TQzFile::GetSeparator();
    return true;
}

bool GetPathFromFSSpec(TQzStringUTF8& path, const FSSpec* file) {
    const std::string known = PathFromSpec(*file);
    if (!known.empty()) path = TQzStringUTF8::FromUTF8(known);
    return !known.empty();
}

bool GetPathFromFSSpec(char* path, uint32_t size, const FSSpec* file) {
    TQzStringUTF8 known;
    return GetPathFromFSSpec(known, file) && known.ToCPtr(path, size);
}

bool GetPathFromParams(TQzStringUTF8& path, int16_t vRefNum, int32_t dirID, const unsigned char* name) {
    const std::string known = PathFromParts(vRefNum, dirID, name);
    if (!known.empty()) path = TQzStringUTF8::FromUTF8(known);
    return !known.empty();
}

// The parts are first joined to a full path, which a TQzFile then splits. Both outputs stay
// untouched if either step fails.
bool GetPathAndFileNameFromParams(TQzStringUTF8& folder, TQzStringUTF8& name, int16_t vRefNum, int32_t dirID,
                                  const unsigned char* file) {
    TQzStringUTF8 path;
    if (!GetPathFromParams(path, vRefNum, dirID, file)) return false;
    TQzCountedPtr<TQzFile> object;
    TQzFile::Create(&object);
    if (object->SetWithFullPathName(path, false) != 0) return false;
    object->GetPathName(folder);
    object->GetFileName(name);
    return true;
}

bool GetInstallFolderFSRef(FSRef* folder, bool ofProgram) {
    TQzStringUTF8 path;
    if (!folder || TQzFile::GetAppPath(path, ofProgram) != 0) return false;
    if (ofProgram) TQzFile::JustPathFromPathName(path);
    return FSRefFromFullPathname(path, *folder) == 0;
}

void LocalNameToPathName(const TQzString& name, TQzStringUTF8& path) {
    path.Empty();
    // When the folder cannot be found the path stays empty, and the result is the bare name.
    if (FSRef folder; GetInstallFolderFSRef(&folder, false)) GetPathFromFSRef(path, &folder);
    path += TQzStringUTF8(name);
}

bool get_subdir_info(const unsigned char* name, int16_t* outVolume, int32_t* outFolder, int16_t vRefNum,
                     int32_t dirID) {
    constexpr int16_t kNoVolume = 16000;
    FSRef item;
    bool isFolder = false;
    *outVolume = kNoVolume;
    // The order matters: FSGetNodeID needs the reference and fills in isFolder, which is therefore
    // tested last. After a false result outFolder may have been written already.
    if (FSMakeFSRef(vRefNum, dirID, name, &item) != noErr || FSGetNodeID(&item, outFolder, &isFolder) != noErr ||
        !isFolder)
        return false;
    return FSGetVRefNum(&item, outVolume) == noErr;
}

// The Pascal versions copy the bytes unchanged in both directions, and a null source gives an
// empty name.
void filename2mac(const unsigned char* source, unsigned char* destination) { pstrcpy(destination, source); }
void filename2mac(const std::string& source, unsigned char* destination) { SetPascal(destination, source); }
void mac2filename(const unsigned char* source, unsigned char* destination) { pstrcpy(destination, source); }

// Must point at the name block before sorting starts. It is shared, so two sorts over different
// blocks cannot run at once.
const unsigned char* pascal_gtr_name_array = nullptr;

// True when a comes after b, found by asking whether b's name is less than a's; equal names give
// false. Bytes compare as signed, so 0x8E counts as -114 and sorts before 'A', which is 65.
bool pascal_gtr(const void* a, const void* b) {
    const auto name = [](const void* record) {
        uint16_t offset;
        // Copied bytewise, since a record need not be aligned for a 16-bit read.
        std::memcpy(&offset, record, 2);
        return TextOf(pascal_gtr_name_array + offset);
    };
    const std::string_view first = name(a), second = name(b);
    return std::lexicographical_compare(second.begin(), second.end(), first.begin(), first.end(), [](char x, char y) {
        return static_cast<signed char>(x) < static_cast<signed char>(y);
    });
}

// FlushVol would take 0 for the default volume; here 0 flushes nothing and counts as success.
OSErr flush_volume(int16_t vRefNum) { return vRefNum ? FlushVol(nullptr, vRefNum) : noErr; }

OSErr flush_volume(const FSRef* file) {
    int16_t vRefNum = 0;
    if (const OSErr error = FSGetVRefNum(file, &vRefNum)) return error;
    return flush_volume(vRefNum);
}

uint64_t volume_size(int16_t vRefNum) {
    TQzVolume volume;
    volume.SetVolumeByNumber(vRefNum);
    return volume.GetTotalDiskSpace();
}

uint64_t free_space(int16_t vRefNum) {
    TQzVolume volume;
    volume.SetVolumeByNumber(vRefNum);
    return volume.GetFreeDiskSpace();
}

bool is_locked_by_hw(int16_t vRefNum) {
    TQzVolume volume;
    volume.SetVolumeByNumber(vRefNum);
    return volume.GetReadOnly();
}

// Plain variables behind the four accessors below: 0 until set, and forgotten when the program
// ends.
static int16_t savedVolume = 0;
static int32_t savedFolder = 0;
int16_t LMGetSFSaveDisk() { return savedVolume; }
void LMSetSFSaveDisk(int16_t volume) { savedVolume = volume; }
int32_t LMGetCurDirStore() { return savedFolder; }
void LMSetCurDirStore(int32_t folder) { savedFolder = folder; }
