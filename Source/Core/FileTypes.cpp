/*
 * Answers single questions about files and folders, and converts between paths, references, specs
 * and names. The getters read their answers from the FSCatalogInfo that GetInfo fills. FSGetNodeID
 * also serves as the folder test for the path functions and as the root test for FSGetParentRef.
 * FSChangeCreatorType and FSBumpDate read the present information first and write back only the
 * group they altered.
 */
#include "Source/Core/FileTypes.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"
#include "Source/Core/Qz/File.h"

#include <algorithm>
#include <cstring>

OSType ExtractFileExtension(const TQzStringUTF8& path) {
    const std::string text(path.UTF8());
    const size_t dot = text.rfind('.');
    const size_t separator = text.rfind(TQzFile::GetSeparator());
    // A dot before the last separator belongs to a folder name, as in "a.b/c" when the separator
    // is a slash.
    if (dot == std::string::npos || (separator != std::string::npos && separator > dot)) return 0;
    const std::string extension = text.substr(dot + 1);
    if (extension.empty() || extension.size() > 3) return 0;
    // Each round shifts in one upper-case byte: "jpg" takes the code from 0x2E to 0x2E4A, 0x2E4A50
    // and 0x2E4A5047. Shorter extensions are filled up with zero bytes, not spaces.
    OSType code = '.';
    for (size_t i = 0; i < 3; ++i)
        code =
            code << 8 | (i < extension.size() ? static_cast<uint8_t>(ToUpper(static_cast<uint8_t>(extension[i]))) : 0);
    return code;
}

int32_t FSRefFromFullPathname(const TQzStringUTF8& path, FSRef& ref) {
    return OSErrToQzErr(RefFromPath(path.UTF8(), &ref));
}

int32_t FSSpecFromFullPathname(const TQzStringUTF8& path, FSSpec& spec) {
    const OSErr error = SpecFromPath(path.UTF8(), &spec);
    // Only a missing file is forgiven; other errors are translated and returned.
    return error == fnfErr ? 0 : OSErrToQzErr(error);
}

OSErr VolumeNameFromFullPathname(const TQzStringUTF8& path, TQzStringUTF8& name) {
    const int32_t separator = path.FindCharPos(TQzFile::GetSeparator());
    // Without a separator, name keeps its old text.
    if (separator < 0) return nsvErr;
    name = path;
    name.SetLength(static_cast<uint32_t>(separator));
    return noErr;
}

bool GetPathFromFSRef(TQzStringUTF8& path, const FSRef* ref) {
    std::string known = PathFromRef(*ref);
    if (known.empty()) return false;
    bool isFolder = false;
    FSGetNodeID(ref, nullptr, &isFolder);
    // A path that already ends in the separator, such as a root, must not get a second one. If the
    // lookup above failed, isFolder is still false and nothing is added.
    if (isFolder && known.back() != TQzFile::GetSeparator()) known += TQzFile::GetSeparator();
    path = TQzStringUTF8::FromUTF8(known);
    return true;
}

OSErr FSMakeFSRef(int16_t vRefNum, int32_t dirID, const unsigned char* name, FSRef* ref) {
    if (!ref) return paramErr;
    const std::string path = PathFromParts(vRefNum, dirID, name);
    return path.empty() ? fnfErr : RefFromPath(path, ref);
}

OSErr FSMakePath(int16_t vRefNum, int32_t dirID, const unsigned char* name, char* path, uint32_t maxSize) {
    if (!path) return paramErr;
    FSRef ref;
    if (const OSErr error = FSMakeFSRef(vRefNum, dirID, name, &ref)) return error;
    return static_cast<OSErr>(FSRefMakePath(&ref, reinterpret_cast<uint8_t*>(path), maxSize));
}

OSErr FSPathMakeFSSpec(const char* path, FSSpec* spec, bool* isDirectory) {
    if (!spec) return paramErr;
    FSRef ref;
    if (const OSErr error = RefFromPath(path, &ref)) return error;
    if (isDirectory) FSGetNodeID(&ref, nullptr, isDirectory);
    return FSRefMakeFSSpec(&ref, spec);
}

OSErr FSRefMakeFSSpec(const FSRef* ref, FSSpec* spec) {
    return spec ? FSGetCatalogInfo(ref, kFSCatInfoNone, nullptr, nullptr, spec, nullptr) : paramErr;
}

bool FSRefValid(const FSRef* ref) {
    // No information is requested; the call's error alone tells whether the reference still
    // resolves.
    return ref && FSGetCatalogInfo(ref, kFSCatInfoNone, nullptr, nullptr, nullptr, nullptr) == noErr;
}

// Fetches all gettable information at once, so the same call serves the getters whichever field
// they need.
static OSErr GetInfo(const FSRef* ref, FSCatalogInfo& info) {
    return FSGetCatalogInfo(ref, kFSCatInfoGettableInfo, &info, nullptr, nullptr, nullptr);
}

OSErr FSGetNodeID(const FSRef* ref, int32_t* nodeID, bool* isDirectory) {
    FSCatalogInfo info;
    // On an error neither answer is written, which GetPathFromFSRef relies on.
    if (const OSErr error = GetInfo(ref, info)) return error;
    if (nodeID) *nodeID = static_cast<int32_t>(info.nodeID);
    if (isDirectory) *isDirectory = (info.nodeFlags & kFSNodeIsDirectoryMask) != 0;
    return noErr;
}

OSErr FSGetVRefNum(const FSRef* ref, int16_t* vRefNum) {
    if (!vRefNum) return paramErr;
    FSCatalogInfo info;
    const OSErr error = GetInfo(ref, info);
    if (!error) *vRefNum = info.volume;
    return error;
}

OSErr FSGetParID(const FSRef* ref, int32_t* parentID) {
    if (!parentID) return paramErr;
    FSCatalogInfo info;
    const OSErr error = GetInfo(ref, info);
    if (!error) *parentID = static_cast<int32_t>(info.parentDirID);
    return error;
}

OSErr FSGetParentRef(const FSRef* ref, FSRef* parent) {
    if (!parent) return paramErr;
    int32_t nodeID = 0;
    if (const OSErr error = FSGetNodeID(ref, &nodeID, nullptr)) return error;
    // A loop that climbs through the folders must stop at the zeroed reference, since reaching the
    // root is not reported as an error.
    if (nodeID == fsRtDirID) return *parent = {}, noErr;
    return FSGetCatalogInfo(ref, kFSCatInfoNone, nullptr, nullptr, nullptr, parent);
}

OSErr FSGetFinderInfo(const FSRef* ref, FInfo* finderInfo, uint8_t* extendedInfo, bool* isDirectory) {
    FSCatalogInfo info;
    if (const OSErr error = GetInfo(ref, info)) return error;
    if (finderInfo) *finderInfo = info.finderInfo;
    if (extendedInfo) std::memcpy(extendedInfo, info.extFinderInfo, sizeof info.extFinderInfo);
    if (isDirectory) *isDirectory = (info.nodeFlags & kFSNodeIsDirectoryMask) != 0;
    return noErr;
}

OSErr FSGetUserPrivilegesPermissions(const FSRef* ref, uint8_t* privileges, uint32_t* permissions) {
    FSCatalogInfo info;
    if (const OSErr error = GetInfo(ref, info)) return error;
    if (privileges) *privileges = info.userPrivileges;
    // Copies the whole array, so permissions must point to as many elements as info.permissions
    // has.
    if (permissions) std::copy(std::begin(info.permissions), std::end(info.permissions), permissions);
    return noErr;
}

OSErr FSChangeCreatorType(const FSRef* ref, OSType creator, OSType type) {
    FSCatalogInfo info;
    if (const OSErr error = GetInfo(ref, info)) return error;
    if (info.nodeFlags & kFSNodeIsDirectoryMask) return notAFileErr;
    // Fields that are not replaced keep what GetInfo read, so the write below leaves them as they
    // were.
    if (creator) info.finderInfo.fdCreator = creator;
    if (type) info.finderInfo.fdType = type;
    if (const OSErr error = FSSetCatalogInfo(ref, kFSCatInfoFinderInfo, &info)) return error;
    // The change itself is done by now, so trouble with the parent's date does not turn the result
    // into an error.
    if (FSRef parent; FSGetParentRef(ref, &parent) == noErr) FSBumpDate(&parent);
    return noErr;
}

OSErr FSBumpDate(const FSRef* ref) {
    FSCatalogInfo info;
    if (const OSErr error = GetInfo(ref, info)) return error;
    uint32_t now = 0;
    GetDateTime(&now);
    // The new date must differ from the stored one: with 100 stored and 100 on the clock, 101 is
    // written.
    info.contentModDate.lowSeconds = now == info.contentModDate.lowSeconds ? now + 1 : now;
    FSSetCatalogInfo(ref, kFSCatInfoContentMod, &info);
    return noErr;
}

OSErr FSGetDirectoryItems(const FSRef* folder, Handle* items, int32_t* count, bool* changed) {
    if (!items || !count) return paramErr;
    *items = nullptr;
    *count = 0;
    if (changed) *changed = false;
    const std::string path = PathFromRef(*folder);
    std::vector<FolderEntry> entries;
    if (const OSErr error = ListFolder(path, &entries)) return error;
    std::vector<FSRef> refs;
    for (const FolderEntry& entry : entries) {
        // An entry that no longer resolves, for instance one deleted since the listing, is left
        // out and reported through changed; the others are still returned.
        if (FSRef ref; RefFromPath(path + "/" + entry.name, &ref) == noErr)
            refs.push_back(ref);
        else if (changed)
            *changed = true;
    }
    *items = NewHandle(static_cast<int32_t>(refs.size() * sizeof(FSRef)));
    if (!*items) return memFullErr;
    // An empty folder gives a handle of size 0 and a count of 0, with nothing to copy.
    if (!refs.empty()) std::memcpy(**items, refs.data(), refs.size() * sizeof(FSRef));
    *count = static_cast<int32_t>(refs.size());
    return noErr;
}

OSErr Unicode255GetStr255(uint32_t length, const UniChar* characters, uint32_t, unsigned char* out) {
    if (!out) return paramErr;
    PascalFromUnicode(characters, length, out);
    return noErr;
}

OSErr Str255GetUnicode255(const unsigned char* in, uint32_t, HFSUniStr255* out) {
    if (!out) return paramErr;
    const std::u16string text = UnicodeFromPascal(in);
    // The field holds 255 UTF-16 units; longer text is cut.
    out->length = static_cast<uint16_t>(std::min<size_t>(text.size(), 255));
    std::copy_n(text.begin(), out->length, out->unicode);
    return noErr;
}
