// Image maps for the web, in files beside a picture. An item of the document has an area in them when its flags say so;
// its note is the address that the area leads to.
#pragma once

#include "Source/Document/Cruiser.h"

#include <cstdint>
#include <string>

struct canvas;

inline constexpr uint32_t kMapDefault = 0x800; // of the document: its note is the address of all that is left

// Without areas a map leads nowhere.
bool has_map_areas(canvas& doc);

// Which maps go with pictures that are saved for the web.
extern bool saveNCSAMap, saveCERNMap, saveClientSideMap;

// Where a click beside all areas leads; empty for nowhere.
const unsigned char* default_address(const canvas& doc);
void set_default_address(canvas& doc, const unsigned char* address);

// The picture's name is that on the disk, in the document's folder. 0, or after a message -1 when the file cannot be
// made and 1 when the disk is full.
int16_t save_NCSA_map_data(canvas& doc, const std::string& picture_name);
int16_t save_CERN_map_data(canvas& doc, const std::string& picture_name);
int16_t save_client_side_map_data(canvas& doc, const std::string& picture_name);
// Those that are switched on, up to the first that fails.
int16_t save_image_maps(canvas& doc, const std::string& picture_name);
