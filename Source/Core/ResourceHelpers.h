// Resource files and plain files as the rest of the program uses them. Every call leaves the current resource file as
// it was.
#pragma once

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Resources.h"
#include "Source/Core/FileTypes.h"

#include <string>

struct EventRecord;
struct SFDirectory;

// --- Resource files; -1 stands for "no file" ---

// From the file's own data when dataFork is set, with its resource fork as the fallback when wanted; else from the
// resource fork. A file that is open already gives its number.
int16_t open_resource_file(const FSSpec* file, int16_t permission, bool dataFork, bool fallBack);
int16_t open_resource_file(int16_t vRefNum, int32_t dirID, const unsigned char* name, int16_t permission, bool dataFork,
                           bool fallBack);
int16_t open_resource_file(const FSRef* file, int16_t permission, bool dataFork);
OSErr create_resource_file(const unsigned char* name, int16_t vRefNum, int32_t dirID, OSType type, OSType creator,
                           bool dataFork, FSSpec* file);
OSErr create_resource_file(const FSRef& folder, const unsigned char* name, OSType type, OSType creator, bool dataFork);

// Writes the data as a resource and disposes the handle. A negative id is replaced by a new one. False, with the old
// resource kept, when the id is taken and replace is off, or when the resource cannot be written.
bool add_resource(int16_t file, Handle& data, ResType type, int16_t& id, const unsigned char* name, bool replace);
bool add_resource(int16_t file, int32_t size, const void* data, ResType type, int16_t& id, const unsigned char* name,
                  bool replace);
// Copy at most size bytes; false when the resource is missing. Clear the destination first.
bool read_resource(int16_t file, int32_t size, void* destination, ResType type, int16_t id,
                   unsigned char* outName = nullptr);
bool read_resource(int16_t file, int32_t size, void* destination, ResType type, const unsigned char* name,
                   unsigned char* outName = nullptr);
int16_t count_resources(int16_t file, ResType type);
// Removes the resource from its file and lets go of its handle.
void DestroyResourceAndHandle(Handle resource);
// An entry of a string list, in Mac Roman; empty when there is none.
std::string IndexedString(int16_t list, int16_t index);
inline constexpr int16_t kTextList = 400; // names, questions and texts of menus that change

// Makes a resource file current, and with load set turns the loading of resources on, until the end of the scope.
class ResourceHelper {
public:
    explicit ResourceHelper(int16_t file, bool load = false);
    ~ResourceHelper();
    ResourceHelper(const ResourceHelper&) = delete;
    ResourceHelper& operator=(const ResourceHelper&) = delete;

private:
    int16_t previous;
    bool turnedLoadOn;
};

// A file among the application's resources, the user's language first.
bool getLocalizedResource(const TQzStringUTF8& name, FSRef* file);
bool getLocalizedResource(const unsigned char* name, FSSpec* file);

// --- Files and folders ---

// Also true for a missing file.
bool FSIsFileReadOnly(const FSRef* file);
bool FSIsFileReadOnly(int16_t vRefNum, int32_t dirID, const unsigned char* name);
OSErr SetFiletypeAndCreator(const FSSpec* file, OSType type, OSType creator);
OSErr FSMakeFSRefChild(const FSRef* folder, const unsigned char* name, FSRef* child);
bool GetFSRefParentFromFSSpec(const FSSpec* file, FSRef* folder);

// POSIX paths, also of files that do not exist yet.
bool GetPathFromFSRef(TQzStringUTF8& path, const FSRef* folder, const TQzStringUTF8& name, bool addSeparator);
bool GetPathFromFSSpec(TQzStringUTF8& path, const FSSpec* file);
bool GetPathFromFSSpec(char* path, uint32_t size, const FSSpec* file);
bool GetPathFromParams(TQzStringUTF8& path, int16_t vRefNum, int32_t dirID, const unsigned char* name);
bool GetPathAndFileNameFromParams(TQzStringUTF8& folder, TQzStringUTF8& name, int16_t vRefNum, int32_t dirID,
                                  const unsigned char* file);

// The folder of the application with all that ships with it, or the one that holds the running program.
bool GetInstallFolderFSRef(FSRef* folder, bool ofProgram);
// The path of a name in the application's folder.
void LocalNameToPathName(const TQzString& name, TQzStringUTF8& path);
// False, with volume 16000, unless the named item is a folder.
bool get_subdir_info(const unsigned char* name, int16_t* outVolume, int32_t* outFolder, int16_t vRefNum, int32_t dirID);
void filename2mac(const unsigned char* source, unsigned char* destination);
void filename2mac(const std::string& source, unsigned char* destination);
void mac2filename(const unsigned char* source, unsigned char* destination);

// The order of names for quicksort: the records are 16-bit offsets of length-prefixed names in this block.
extern const unsigned char* pascal_gtr_name_array;
bool pascal_gtr(const void* a, const void* b);

// --- Volumes ---

OSErr flush_volume(const FSRef* file);
OSErr flush_volume(int16_t vRefNum);
uint64_t volume_size(int16_t vRefNum);
uint64_t free_space(int16_t vRefNum);
bool is_locked_by_hw(int16_t vRefNum);

// --- Text files, read whole and given out line by line; one at a time ---

enum TextFileResult : int16_t {
    kTextFileRead = 0,
    kTextFileCancelled = 1,
    kTextFileNoMemory = 2,
    kTextFileNotOpened = 3
};
TextFileResult text_file_start(const unsigned char* name, int16_t vRefNum, int32_t dirID);
// The user chooses a file of the type, or also of type 'TEXT'; the first three tell which.
TextFileResult text_file_start(unsigned char* name, int16_t& vRefNum, int32_t& dirID, const unsigned char* prompt,
                               OSType type, SFDirectory* saved, bool onlyThisType);
// Zero-terminated; a longer line is cut to the size. Empty lines are skipped. True at the end of the text.
bool get_next_line(char* destination, uint32_t size);
// Where the next line begins, up to the end of the text.
std::string_view text_file_rest();
void text_file_restart();
void text_file_end();

OSErr fs_open(const unsigned char* name, int16_t vRefNum, int32_t dirID, int16_t* refNum);
uint64_t filesize(int16_t vRefNum, int32_t dirID, const unsigned char* name);
uint64_t filesize(const FSRef* file);

// --- Plain files by block; calls return File Manager errors ---

// An empty file of that name. An existing one keeps its type, creator and flags; its contents go only when the new
// file stands.
OSErr ezmake(const unsigned char* name, int16_t vRefNum, int32_t dirID, OSType type, OSType creator);
// Null when the file cannot be opened. A missing one is made unless it is only to be read.
IOParam* ezopen(const unsigned char* name, int16_t vRefNum, int32_t dirID, int16_t permission);
void ezseek(IOParam* file, int64_t offset);
OSErr ezread(IOParam* file, void* buffer, int32_t count);
OSErr ezwrite(IOParam* file, const void* buffer, int32_t count);
OSErr ezseteof(IOParam* file, int64_t size);
OSErr ezclose(IOParam* file); // on an error the block stays the caller's

// --- The folder that file dialogs remember ---

int16_t LMGetSFSaveDisk();
void LMSetSFSaveDisk(int16_t volume);
int32_t LMGetCurDirStore();
void LMSetCurDirStore(int32_t folder);
