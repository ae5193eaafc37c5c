// Numbers of open files, for data forks and resource files alike.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>

int16_t GiveFileNumber(const std::string& path); // 0 when all are taken
void FreeFileNumber(int16_t refNum);
std::string PathOfOpenFile(int16_t refNum); // follows renames; empty when not open

bool IsOpenForWriting(const std::string& path); // as a data fork
bool WasDeleted(int16_t refNum);     // under the open data fork, also into the trash, or another file took its place
int64_t LastWriting(int16_t refNum); // to the open data fork, by anybody; in nanoseconds
OSErr CopyOpenFile(int16_t refNum, const std::string& to); // its data, also when it was deleted

// Resource files learn of the first change to a file's own data, which may hold their resources so far.
void SetDataChangeListener(void (*listener)(const std::string& path));
