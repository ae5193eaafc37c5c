// Resource files: typed, numbered and named records, found through a chain of open files. Searches begin at the
// current file and go on through the files opened before it; the "1" calls look in the current file only.
//
// Records come in native byte order when their type has a flipper (CoreEndianInstallFlipper), which runs once when a
// record is loaded and once when it is written. 'ALRT' and 'DLOG' have one built in: all their numbers are native.
// Every other type without a flipper keeps its stored, big-endian bytes, 'STR#', 'DITL', 'MENU' and cursors too.
//
// A document keeps its resources in a companion file; a file that holds nothing else keeps them in its own data. The
// calls find out by themselves. Updates are written beside the file and renamed over it.
#pragma once

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Types.h"

#include <span>

inline constexpr OSErr resNotFound = -192;
inline constexpr OSErr resFNotFound = -193;
inline constexpr OSErr addResFailed = -194;
inline constexpr OSErr rmvResFailed = -196;
inline constexpr OSErr resAttrErr = -198;
inline constexpr OSErr mapReadErr = -199; // the file holds no sound resource map

OSErr ResError(); // of the last call of this header

// Files. A reference number is above 0, -1 stands for "no file". An opened file becomes the current one and heads the
// chain; one that is open already gives its number again. Permissions are fsRdPerm and so on; see Files.h.
void FSpCreateResFile(const FSSpec* spec, OSType creator, OSType fileType, int16_t scriptTag);
int16_t FSpOpenResFile(const FSSpec* spec, int8_t permission);
int16_t FSOpenResFile(const FSRef* ref, int8_t permission);
void CloseResFile(int16_t refNum); // writes what changed; handles still attached to the file die
void UpdateResFile(int16_t refNum);

// The same with the fork said: an empty name is the file's own data, RESOURCE_FORK its companion.
OSErr FSCreateResourceFile(const FSRef* parent, uint32_t nameLength, const UniChar* name, uint32_t whichInfo,
                           const FSCatalogInfo* info, uint32_t forkNameLength, const UniChar* forkName, FSRef* newRef,
                           FSSpec* newSpec);
OSErr FSOpenResourceFile(const FSRef* ref, uint32_t forkNameLength, const UniChar* forkName, int8_t permission,
                         int16_t* refNum);

int16_t CurResFile();
void UseResFile(int16_t refNum); // a number that is not open leaves the current file; 0 is the first one opened

// Look-ups give the same handle for the same resource, so changes made in memory are seen by all. Null when missing.
Handle GetResource(ResType type, int16_t id);
Handle Get1Resource(ResType type, int16_t id);
Handle Get1NamedResource(ResType type, ConstStr255Param name);
Handle GetIndResource(ResType type, int16_t index); // from 1, in the order of the file
Handle Get1IndResource(ResType type, int16_t index);
int16_t CountResources(ResType type);
int16_t Count1Resources(ResType type);
int16_t Count1Types();
void Get1IndType(ResType* type, int16_t index);

// While loading is off, look-ups answer handles without data, whose id and name can be read.
void SetResLoad(Boolean load);
Boolean LMGetResLoad();
void LoadResource(Handle resource);
int32_t GetResourceSizeOnDisk(Handle resource);

void GetResInfo(Handle resource, int16_t* id, ResType* type, unsigned char* name); // null for what is not wanted
void SetResInfo(Handle resource, int16_t id, ConstStr255Param name);               // a null name keeps the old one
int16_t GetResAttrs(Handle resource);
void SetResAttrs(Handle resource, int16_t attributes);
int16_t HomeResFile(Handle resource);
int16_t UniqueID(ResType type);
int16_t Unique1ID(ResType type);

// Changes. A new resource goes to the end of its type in the current file.
void AddResource(Handle handle, ResType type, int16_t id, ConstStr255Param name);
void ChangedResource(Handle resource);
void WriteResource(Handle resource);   // at once, when it was added or marked as changed
void RemoveResource(Handle resource);  // from its file; the handle is the caller's afterwards
void DetachResource(Handle resource);  // the handle outlives its file; changes not written yet are lost to the file
void ReleaseResource(Handle resource); // frees the memory; the file keeps the resource

// Strings of 'STR#' and 'STR ' resources; empty when missing.
void GetIndString(unsigned char* out, int16_t listID, int16_t index);

// Turns a record in place from stored to native order or back, as `currentlyNative` tells.
using CoreEndianFlipProc = OSStatus (*)(OSType dataDomain, OSType dataType, int16_t id, void* data, uint32_t dataSize,
                                        Boolean currentlyNative, void* refCon);
inline constexpr OSType kCoreEndianResourceManagerDomain = 'rsrc';
OSStatus CoreEndianInstallFlipper(OSType dataDomain, OSType dataType, CoreEndianFlipProc proc, void* refCon);

// Makes a file current until the end of the scope; -1 leaves the current one.
class ResFileScope {
public:
    [[nodiscard]] explicit ResFileScope(int16_t refNum) : previous_(CurResFile()) {
        if (refNum != -1) UseResFile(refNum);
    }
    ~ResFileScope() { UseResFile(previous_); }
    ResFileScope(const ResFileScope&) = delete;
    ResFileScope& operator=(const ResFileScope&) = delete;

private:
    int16_t previous_;
};

class ResLoadScope {
public:
    [[nodiscard]] explicit ResLoadScope(bool load) : previous_(LMGetResLoad()) { SetResLoad(load); }
    ~ResLoadScope() { SetResLoad(previous_); }
    ResLoadScope(const ResLoadScope&) = delete;
    ResLoadScope& operator=(const ResLoadScope&) = delete;

private:
    bool previous_;
};

// Holds WriteResource and UpdateResFile back until the end of the scope, then writes each changed file once: for code
// that adds many resources in a row.
class ResUpdateScope {
public:
    [[nodiscard]] ResUpdateScope();
    ~ResUpdateScope();
    ResUpdateScope(const ResUpdateScope&) = delete;
    ResUpdateScope& operator=(const ResUpdateScope&) = delete;
};
