// The user's scripts: sessions by name, in a resource file of their own.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>
#include <vector>

struct session_channel;

// The file that holds the scripts: the user's own, unless another one was set. -1 when it can't be had.
int16_t GetSessionRsrcid();
void SetSessionRsrcid(int16_t file);

struct named_session {
    int16_t id;
    std::string name; // in Mac Roman
};
std::vector<named_session> all_sessions(); // in the order of the file

int16_t find_session(const unsigned char* name); // -1 when there is none
int32_t get_session_size(int16_t number);        // in bytes
void delete_session(const unsigned char* name);
// Gives a finished recording its name and a small picture of the open document, or a white one.
void name_session(const session_channel& recording, const unsigned char* name, bool blank);

// Script text between files and the store. An import replaces the script of that name, once it has been read whole.
bool import_session(const char* path, const unsigned char* name);
bool export_session(int16_t number, const char* path);
