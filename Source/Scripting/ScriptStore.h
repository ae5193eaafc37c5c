// The user's scripts: sessions by name, in a resource file of their own.
#pragma once

#include "Platform/Basics/Memory.h"
#include "Source/Scripting/SessionChannel.h"

#include <optional>
#include <string>
#include <vector>

// The file that holds the scripts: the user's own, unless another one was set. -1 when it can't be had.
int16_t GetSessionRsrcid();
void SetSessionRsrcid(int16_t file);

// The user's library file, which is the store while session_storage_type says so. Null when it can't be had.
scr_file* GetSessionScriptFile();

const char* session_file_name(); // of the store

struct named_session {
    int16_t id;
    std::string name; // in Mac Roman
};
std::vector<named_session> all_sessions(); // in the order of the file
void name_forgotten_sessions();            // recordings that were cut off before they got their name

// Brush looks are sessions too; `use` tells which are meant.
int16_t find_session(const unsigned char* name, int16_t use = kScriptSession); // -1 when there is none
void delete_session(const unsigned char* name, int16_t use = kScriptSession);
int32_t get_session_size(int16_t number); // in bytes
// Gives a finished recording its name and a small picture of the open document, or a white one.
void name_session(const session_channel& recording, const unsigned char* name, bool blank);

// The small picture of a script, as a pic; null when it has none or that is damaged.
OwnedHandle session_thumbnail(int16_t number);
OwnedHandle script_thumbnail_pic(scr_file* library, int16_t slot);
OwnedHandle convertSESP(Handle stored); // a copy with pixels of 32 bits; old ones have 16

// A script as it is stored. Nothing for one of the oldest kind, whose steps can't be moved about.
std::optional<std::vector<uint8_t>> session_bytes(int16_t number);
int32_t session_origin(int16_t number); // the offset at which they begin
// Other bytes under the same name and picture. Answers the script's number, which may be a new one; -1, after a
// message, when it stayed as it was.
int16_t rewrite_session(int16_t number, const std::vector<uint8_t>& bytes);

void say_not_stored(const session_channel& session); // after token_end, and why

// Script text between files and the store. An import replaces the script of that name, once it has been read whole.
bool import_session(const char* path, const unsigned char* name, int16_t use = kScriptSession);
// False when the text could not be written, or not to its end.
bool export_session(int16_t number, const char* path, int16_t use = kScriptSession);
bool export_session(session_channel& session, const char* path); // one that is open
