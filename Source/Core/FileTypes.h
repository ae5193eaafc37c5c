// Helpers around file references. They return File Manager errors; a null place for
// a required answer gives paramErr.
#pragma once

#include "Platform/Basics/Files.h"
#include "Source/Core/Qz/ByteString.h"
#include "Source/Core/Qz/Containers.h"
#include "Source/Core/Qz/UnicodeString.h"

// '.JPG' for "photo.jpg"; 0 for names without an extension and for extensions beyond three letters.
OSType ExtractFileExtension(const TQzStringUTF8& path);

// Paths and references; library error codes (Allocator.h) for the first two.
int32_t FSRefFromFullPathname(const TQzStringUTF8& path, FSRef& ref);
int32_t FSSpecFromFullPathname(const TQzStringUTF8& path, FSSpec& spec); // the file need not exist, its folder must
OSErr VolumeNameFromFullPathname(const TQzStringUTF8& path, TQzStringUTF8& name);
// A folder's path ends with the separator.
bool GetPathFromFSRef(TQzStringUTF8& path, const FSRef* ref);
OSErr FSMakeFSRef(int16_t vRefNum, int32_t dirID, const unsigned char* name, FSRef* ref);
OSErr FSMakePath(int16_t vRefNum, int32_t dirID, const unsigned char* name, char* path, uint32_t maxSize);
OSErr FSPathMakeFSSpec(const char* path, FSSpec* spec, bool* isDirectory = nullptr);
OSErr FSRefMakeFSSpec(const FSRef* ref, FSSpec* spec);
bool FSRefValid(const FSRef* ref);

// Single pieces of catalogue information.
OSErr FSGetNodeID(const FSRef* ref, int32_t* nodeID, bool* isDirectory);
OSErr FSGetVRefNum(const FSRef* ref, int16_t* vRefNum);
OSErr FSGetParID(const FSRef* ref, int32_t* parentID);
OSErr FSGetParentRef(const FSRef* ref, FSRef* parent); // zeros for a volume's root
OSErr FSGetFinderInfo(const FSRef* ref, FInfo* info, uint8_t* extendedInfo, bool* isDirectory);
OSErr FSGetUserPrivilegesPermissions(const FSRef* ref, uint8_t* privileges, uint32_t* permissions);

// A zero keeps the old value. Folders are refused.
OSErr FSChangeCreatorType(const FSRef* ref, OSType creator, OSType type);
// Marks the contents as changed just now.
OSErr FSBumpDate(const FSRef* ref);
// A new handle of file references.
OSErr FSGetDirectoryItems(const FSRef* folder, Handle* items, int32_t* count, bool* changed = nullptr);

// Between file names and length-prefixed strings. The encoding is that of the system, whatever the number says.
OSErr Unicode255GetStr255(uint32_t length, const UniChar* characters, uint32_t encoding, unsigned char* out);
OSErr Str255GetUnicode255(const unsigned char* in, uint32_t encoding, HFSUniStr255* out);
