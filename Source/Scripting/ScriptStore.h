// The user's scripts: sessions by name, in a resource file of their own.
#pragma once

#include "Platform/Basics/Types.h"

#include "Source/Scripting/SessionChannel.h"

#include <string>
#include <vector>

// The file that holds the scripts: the user's own, unless another one was set. -1 when it can't be had.
int16_t GetSessionRsrcid();
void SetSessionRsrcid(int16_t file);

struct named_session {
    int16_t id;
    std::string name; // in Mac Roman
};
std::vector<named_session> all_sessions(); // in the order of the file

// Brush looks are sessions too; `use` tells which are meant.
int16_t find_session(const unsigned char* name, int16_t use = kScriptSession); // -1 when there is none
void delete_session(const unsigned char* name, int16_t use = kScriptSession);
int32_t get_session_size(int16_t number); // in bytes
// Gives a finished recording its name and a small picture of the open document, or a white one.
void name_session(const session_channel& recording, const unsigned char* name, bool blank);

// Script text between files and the store. An import replaces the script of that name, once it has been read whole.
bool import_session(const char* path, const unsigned char* name, int16_t use = kScriptSession);
// False when the text could not be written, or not to its end.
bool export_session(int16_t number, const char* path, int16_t use = kScriptSession);
