// Files and folders. Paths are the truth: UTF-8, '/' between names. The program also names a file by volume number,
// folder number and a Mac Roman name (FSSpec and the H calls), or by a reference (FSRef) that follows it through
// renames; both are keys into one table, whose folder numbers last from run to run.
//
// A document's resources, type and creator live in a companion `._name` beside it. All calls here carry it along.
#pragma once

#include "Platform/Basics/Types.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

inline constexpr OSErr dirFulErr = -33;
inline constexpr OSErr dskFulErr = -34;
inline constexpr OSErr nsvErr = -35; // no such volume
inline constexpr OSErr ioErr = -36;
inline constexpr OSErr bdNamErr = -37;
inline constexpr OSErr fnOpnErr = -38; // file not open
inline constexpr OSErr eofErr = -39;
inline constexpr OSErr posErr = -40;
inline constexpr OSErr tmfoErr = -42;
inline constexpr OSErr fnfErr = -43;
inline constexpr OSErr wPrErr = -44;
inline constexpr OSErr fLckdErr = -45;
inline constexpr OSErr fBsyErr = -47; // also a folder that is not empty
inline constexpr OSErr dupFNErr = -48;
inline constexpr OSErr opWrErr = -49; // open for writing already
inline constexpr OSErr rfNumErr = -51;
inline constexpr OSErr permErr = -54;
inline constexpr OSErr wrPermErr = -61; // opened for reading only
inline constexpr OSErr dirNFErr = -120;
inline constexpr OSErr errFSBadFSRef = -1401;
inline constexpr OSErr notAFileErr = -1302;

inline constexpr int8_t fsCurPerm = 0;
inline constexpr int8_t fsRdPerm = 1;
inline constexpr int8_t fsWrPerm = 2;
inline constexpr int8_t fsRdWrPerm = 3;
inline constexpr int8_t fsRdWrShPerm = 4;

inline constexpr uint16_t fsAtMark = 0;
inline constexpr uint16_t fsFromStart = 1;
inline constexpr uint16_t fsFromLEOF = 2;
inline constexpr uint16_t fsFromMark = 3;

inline constexpr int32_t fsRtDirID = 2; // the root folder of every volume

// --- Naming files ---

// A file that may not exist yet. `realName` is the whole name in UTF-8; `name` is its short form, which old records
// keep. Code that builds a spec by hand fills `name` alone.
struct FSSpec {
    int16_t vRefNum = 0;
    int32_t parID = 0;
    Str63 name = {};
    char realName[256] = {};
};

// An existing file or folder; follows it when it is renamed or moved by this program. Zeros are no file.
struct FSRef {
    uint32_t node = 0;
    uint8_t hidden[76] = {};
    friend bool operator==(const FSRef&, const FSRef&) = default;
};

struct HFSUniStr255 {
    uint16_t length = 0;
    UniChar unicode[255] = {};
};

OSErr FSMakeFSSpec(int16_t vRefNum, int32_t dirID, ConstStr255Param name, FSSpec* spec); // fnfErr with the spec filled
OSErr FSpMakeFSRef(const FSSpec* spec, FSRef* ref);
OSErr FSMakeFSRefUnicode(const FSRef* parent, uint32_t nameLength, const UniChar* name, uint32_t encoding, FSRef* ref);
OSStatus FSPathMakeRef(const uint8_t* path, FSRef* ref, Boolean* isDirectory);
OSStatus FSRefMakePath(const FSRef* ref, uint8_t* path, uint32_t maxPathSize); // refuses a path that does not fit

// Plain C++ forms of the same. An empty path means that the folder or the name is no good.
std::string PathFromSpec(const FSSpec& spec);
std::string PathFromRef(const FSRef& ref);
std::string PathFromParts(int16_t vRefNum, int32_t dirID, ConstStr255Param name); // an empty name gives the folder
OSErr SpecFromPath(std::string_view path, FSSpec* spec);                          // the folder must exist
OSErr RefFromPath(std::string_view path, FSRef* ref);
OSErr FolderFromPath(std::string_view path, int16_t* vRefNum, int32_t* dirID);

// One file name between UTF-8 on disk and the Mac Roman of old records. A name beyond 63 bytes or Mac Roman gets a
// short form that still finds the file. The way back refuses names that could lead elsewhere ("/", "..", ".", empty, a
// zero byte) by answering an empty text.
std::string ShortFileName(std::string_view name);
std::string FileNameFromMacRoman(std::string_view name);

// "Volume:folder:file" and back.
std::string HFSPathFromPOSIX(std::string_view path);
std::string POSIXPathFromHFS(std::string_view path);

// --- Whole files; companions follow ---

OSErr CreateFile(const std::string& path, OSType creator, OSType fileType); // dupFNErr when it exists
OSErr DeleteFile(const std::string& path);                                  // also an empty folder
OSErr MoveFile(const std::string& from, const std::string& to); // replaces a file of the new name in one step
OSErr CopyFile(const std::string& from, const std::string& to);
OSErr ExchangeFiles(const std::string& a, const std::string& b);
OSErr ReadFile(const std::string& path, std::vector<uint8_t>* contents);
OSErr FlushFile(const std::string& path); // until its contents are on the disk
// Written beside the file, flushed and renamed over it: a crash leaves the old or the new contents whole.
OSErr ReplaceFileContents(const std::string& path, std::span<const uint8_t> contents);

OSErr FSpDelete(const FSSpec* spec);
OSErr FSpDirCreate(const FSSpec* spec, int16_t scriptTag, int32_t* createdDirID);
OSErr FSCreateFileUnicode(const FSRef* parent, uint32_t nameLength, const UniChar* name, uint32_t whichInfo,
                          const struct FSCatalogInfo* info, FSRef* newRef, FSSpec* newSpec);

// --- Open files ---

// A data fork. Positions and sizes have 64 bits; reading at the end gives eofErr with the bytes that were there.
OSErr FSpOpenDF(const FSSpec* spec, int8_t permission, int16_t* refNum);
OSErr HOpenDF(int16_t vRefNum, int32_t dirID, ConstStr255Param name, int8_t permission, int16_t* refNum);
OSErr OpenFile(const std::string& path, int8_t permission, int16_t* refNum);
OSErr FSCloseFork(int16_t refNum);
inline OSErr FSClose(int16_t refNum) { return FSCloseFork(refNum); }

OSErr FSReadFork(int16_t refNum, uint16_t positionMode, int64_t positionOffset, uint32_t count, void* buffer,
                 uint32_t* actual);
OSErr FSWriteFork(int16_t refNum, uint16_t positionMode, int64_t positionOffset, uint32_t count, const void* buffer,
                  uint32_t* actual);
OSErr FSGetForkPosition(int16_t refNum, int64_t* position);
OSErr FSSetForkPosition(int16_t refNum, uint16_t positionMode, int64_t positionOffset); // eofErr beyond the end
OSErr FSGetForkSize(int16_t refNum, int64_t* size);
OSErr FSFlushFork(int16_t refNum); // returns when the contents are on the disk
OSErr FSSetForkSize(int16_t refNum, uint16_t positionMode, int64_t positionOffset);
OSErr AllocateFork(int16_t refNum, int64_t bytes); // reserves room, so that later writes cannot fail

// --- What is known of a file ---

struct FInfo {
    OSType fdType = 0;
    OSType fdCreator = 0;
    uint16_t fdFlags = 0;
    Point fdLocation;
    int16_t fdFldr = 0;
};
inline constexpr uint16_t kHasCustomIcon = 0x0400;
inline constexpr uint16_t kNameLocked = 0x1000;
inline constexpr uint16_t kIsInvisible = 0x4000;
inline constexpr uint16_t kIsAlias = 0x8000;

// Without a stored type, the first bytes and the extension of the name tell it; 0 when they do not.
OSErr FSpGetFInfo(const FSSpec* spec, FInfo* info);
OSErr FSpSetFInfo(const FSSpec* spec, const FInfo* info);
OSErr HGetFInfo(int16_t vRefNum, int32_t dirID, ConstStr255Param name, FInfo* info);
OSErr GetFileInfo(const std::string& path, FInfo* info);
OSErr SetFileInfo(const std::string& path, const FInfo& info);

struct UTCDateTime {
    uint16_t highSeconds = 0;
    uint32_t lowSeconds = 0; // since 1904
    uint16_t fraction = 0;
};
struct FSCatalogInfo {
    uint16_t nodeFlags = 0;
    int16_t volume = 0;
    uint32_t parentDirID = 0;
    uint32_t nodeID = 0;
    UTCDateTime createDate;
    UTCDateTime contentModDate;
    uint32_t permissions[4] = {}; // user, group, -, mode
    uint8_t userPrivileges = 0;
    FInfo finderInfo;
    uint8_t extFinderInfo[16] = {};
    uint64_t dataLogicalSize = 0;
    uint64_t dataPhysicalSize = 0;
    uint64_t rsrcLogicalSize = 0;
    uint64_t rsrcPhysicalSize = 0;
};
inline constexpr uint16_t kFSNodeLockedMask = 0x0001;
inline constexpr uint16_t kFSNodeIsDirectoryMask = 0x0010;
inline constexpr uint32_t kFSCatInfoNone = 0;
inline constexpr uint32_t kFSCatInfoContentMod = 0x0040;
inline constexpr uint32_t kFSCatInfoCreateDate = 0x0020;
inline constexpr uint32_t kFSCatInfoFinderInfo = 0x0800;
inline constexpr uint32_t kFSCatInfoGettableInfo = 0x3FFFF;
inline constexpr uint32_t kFSCatInfoSettableInfo = 0x1FE3;

// `whichInfo` matters for setting; getting fills the whole record.
OSErr FSGetCatalogInfo(const FSRef* ref, uint32_t whichInfo, FSCatalogInfo* info, HFSUniStr255* name, FSSpec* spec,
                       FSRef* parent);
OSErr FSSetCatalogInfo(const FSRef* ref, uint32_t whichInfo, const FSCatalogInfo* info);

// --- Folders ---

struct FolderEntry {
    std::string name;
    bool isFolder = false;
};
// Sorted by name without regard to case, always the same. Companions and "." are left out, hidden files are not.
OSErr ListFolder(const std::string& path, std::vector<FolderEntry>* entries);

struct FSFolderIterator;
inline constexpr uint32_t kFSIterateFlat = 0;

inline constexpr OSType kTemporaryFolderType = 'temp';
inline constexpr OSType kDocumentsFolderType = 'docs';
inline constexpr OSType kPreferencesFolderType = 'pref';
inline constexpr OSType kApplicationSupportFolderType = 'asup';
inline constexpr OSType kDesktopFolderType = 'desk';
inline constexpr OSType kCurrentUserFolderType = 'cusr';
inline constexpr int16_t kOnSystemDisk = -32768;
inline constexpr int16_t kUserDomain = -32763;
inline constexpr Boolean kCreateFolder = true;
inline constexpr Boolean kDontCreateFolder = false;
OSErr FindFolder(int16_t domain, OSType folderType, Boolean create, int16_t* vRefNum, int32_t* dirID);
OSErr FSFindFolder(int16_t domain, OSType folderType, Boolean create, FSRef* ref);
std::string FolderPath(OSType folderType, bool create = true); // without a '/' at the end

// The default folder, in which names without one are looked up.
OSErr HGetVol(unsigned char* volumeName, int16_t* vRefNum, int32_t* dirID);

// --- Volumes ---

struct VolumeInfo {
    int16_t vRefNum = 0;
    std::string name; // at most 27 letters
    std::string path; // of its root folder
    uint64_t totalBytes = 0;
    uint64_t freeBytes = 0;
    bool readOnly = false;
    bool network = false;
};
std::vector<VolumeInfo> MountedVolumes();               // the root's volume first
OSErr GetVolumeInfo(int16_t vRefNum, VolumeInfo* info); // 0 is the volume of the default folder
OSErr FlushVol(ConstStr255Param volumeName, int16_t vRefNum);

// --- Parameter blocks ---

// One record serves all requests; each reads and fills the fields that it names.
struct ParamBlockRec {
    OSErr ioResult = 0;
    unsigned char* ioNamePtr = nullptr; // the name asked for, or the place for the one answered
    int16_t ioVRefNum = 0;
    int32_t ioDirID = 0;     // in: the folder; out of PBGetCatInfoSync: the folder's own number
    int16_t ioFDirIndex = 0; // also ioVolIndex
    int8_t ioPermssn = 0;
    int16_t ioRefNum = 0;
    void* ioBuffer = nullptr;
    int32_t ioReqCount = 0;
    int32_t ioActCount = 0;
    uint16_t ioPosMode = 0;
    int64_t ioPosOffset = 0;
    int64_t ioMisc = 0; // the new length for PBSetEOFSync
    FInfo ioFlFndrInfo;
    uint8_t ioFlAttrib = 0; // bit 4: a folder
    int32_t ioFlParID = 0;
    uint16_t ioVAtrb = 0;  // bits 7 and 15: locked
    uint32_t vMAttrib = 0; // bit 16: network volume
    uint64_t ioVTotalBytes = 0;
    uint64_t ioVFreeBytes = 0;
};
using IOParam = ParamBlockRec;
using HParamBlockRec = ParamBlockRec;
using CInfoPBRec = ParamBlockRec;
using XVolumeParam = ParamBlockRec;
using FCBPBRec = ParamBlockRec;

OSErr PBReadSync(ParamBlockRec* block);
OSErr PBWriteSync(ParamBlockRec* block);
OSErr PBSetEOFSync(ParamBlockRec* block);
OSErr PBCloseSync(ParamBlockRec* block);
OSErr PBFlushVolSync(ParamBlockRec* block);
