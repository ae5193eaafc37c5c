// Files that are to take the place of others, or to take over parts of them.
#pragma once

#include "Platform/Basics/Types.h"

#include <cstddef>
#include <cstdint>
#include <string>

// Makes an empty file that nobody may use who may not use the model: it has the model's group, permissions, access list
// and other attributes, as far as the user may give them. Without a model it is as every new file. It has no companion.
// Answers 0 or the system's error number.
int CreateFileLike(const std::string& path, const std::string& model);
// The same for an empty file that is open already.
void MakeLike(int file, const std::string& model);

// Whether another file may take its place. In a folder where everybody may add files, like /tmp, only its owner's may,
// whoever else may write into it.
bool MayBeReplaced(const std::string& path);

// The same contents under a second name, which needs no room where the disk knows that; else a copy. It is for files
// that are only replaced, never changed in place.
OSErr DuplicateFile(const std::string& from, const std::string& to);

// How many bytes a name may have in that folder. In encrypted homes it is little more than half the usual.
size_t LongestFileName(const std::string& folder);

// Copies a part of an open file to where another one stands. Answers 0, the system's error number, or -1 when the file
// ends before.
int CopyPart(int from, int64_t place, int64_t size, int to);
