// Brush looks: recorded states of the brush and its paper, by name, each with a small picture taken from the canvas.
#pragma once

#include "Platform/Basics/Memory.h"
#include "Source/ContentLibraries/LibraryKinds.h"

#include <span>

class CDropDownListControl;

int16_t GetBrushLooksRsrcid(); // their resource file; -1 while none is open
std::string GetBrushLooksFileName();
LibraryPlace chosen_brush_looks(); // the file that is open in place of the user's own; no name otherwise
// False after a message; the file before then stays open.
bool open_brush_looks_file(const LibraryPlace& file);
void forget_brush_looks_file();          // in another workspace, whose own is opened when it is wanted
bool brush_looks_library_btn_proc();     // the user chooses another
bool brush_looks_library_default_proc(); // back to what shipped

CDropDownListControl* look_selector();
std::unique_ptr<CDropDownListControl> unfiltered_look_list(); // whatever the workspace hides
void update_looks_selector();
void goto_brush_look_by_key(const std::string& name); // selects and plays it
void set_brush_look_by_index(int16_t index);          // the same by its place in the selector
bool set_brush_looks(const std::string& name);        // plays it

// The first two take the look's picture from the selected rectangle.
void new_look();
void import_look();
void export_look();
void edit_look(); // as text, in the desktop's editor

// The picture of a look, of any size; null when it has none or it is damaged.
OwnedHandle brush_look_picture(int16_t file, const std::string& name);
bool store_brush_look_picture(const unsigned char* name, Handle pic);
OwnedHandle
PICT_to_PIKT(std::span<const uint8_t> record); // a stored drawing as such a picture; older libraries have those
