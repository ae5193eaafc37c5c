// Files that hold a library of scripts, in pages of 64 KiB. The first pages hold a table of the scripts, a map that
// chains the pages of each, and a bitmap of the pages in use. A script is known by its slot in the table.
#pragma once

#include "Platform/Basics/Types.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

struct scr_file; // an open library

void create_script_file(const unsigned char* name, int16_t vRefNum, int32_t dirID); // an empty one
// Null when the file is missing, or damaged, which is reported. One that is open already is shared.
scr_file* open_script_file(const unsigned char* name, int16_t vRefNum, int32_t dirID, int16_t permission);
void close_script_file(scr_file* file);
void close_all_script_files();
bool is_open_script_file(const scr_file* file);
bool is_open_script_file(const std::string& path);
bool sync_script_file_header(scr_file* file); // writes what changed in the table and the maps

// --- The table

inline constexpr uint16_t kScriptBeingRecorded = 0x0100;

std::vector<int16_t> script_slots(const scr_file* file);                      // those in use
int16_t lookup_named_script(const scr_file* file, const unsigned char* name); // byte for byte; -1 for none
std::string get_script_name(const scr_file* file, int16_t slot);
int32_t get_script_size(const scr_file* file, int16_t slot);
uint16_t get_script_flags(const scr_file* file, int16_t slot);
void set_script_name(scr_file* file, int16_t slot, const unsigned char* name); // at most 31 letters are kept
void set_script_flags(scr_file* file, int16_t slot, uint16_t flags);
void clear_script_flags(scr_file* file, int16_t slot, uint16_t flags);
int16_t make_new_script_header(scr_file* file); // -1 when the table is full, or the file only to be read
void delete_script(scr_file* file, int16_t slot);

// --- Sessions

std::optional<std::vector<uint8_t>> read_script(scr_file* file, int16_t slot);
// In place of what the script held, which stays when this fails.
bool write_script(scr_file* file, int16_t slot, std::span<const uint8_t> session);

// --- Thumbnails, of 64 by 64 pixels

inline constexpr int16_t kScriptThumbnailSide = 64;
bool add_script_thumbnail(scr_file* file, int16_t slot, std::span<const uint32_t> pixels);
std::vector<uint32_t> load_script_thumbnail(scr_file* file, int16_t slot); // empty when it has none
