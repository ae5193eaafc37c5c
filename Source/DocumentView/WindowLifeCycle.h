// Opening documents in windows, making one the current one, and closing them.
#pragma once

#include "Platform/Basics/Files.h"
#include "Platform/Windows/Windows.h"

#include <vector>

struct canvas;
class UmbrEditArea;

// All open documents, in the order of opening.
extern std::vector<canvas*> buffers;

// A blank document without a window, or null. The paper's colour is 0x00RRGGBB; units as the New picture dialog has
// them.
canvas* new_canvas(int16_t width, int16_t height, double resolution, int16_t widthUnit, int16_t heightUnit,
                   int16_t resolutionUnit, uint32_t paperColor, const FSSpec* spec, bool waitCursor);
// The same in a window. Kind 0 is a document, 1 and 2 are the brush creator's. Without a name it is untitled.
bool new_file(int16_t width, int16_t height, double resolution, int16_t widthUnit, int16_t heightUnit,
              int16_t resolutionUnit, uint32_t paperColor, int kind, const unsigned char* name);
void get_untitled_name(unsigned char (&name)[256]);

// Opens a window for a document and makes it current. When that fails the document is disposed of.
bool make_edit_window(canvas* doc, bool vuvudAzo);
// A document without a window takes the place of an open one, which is disposed of.
void replace_document(canvas* old, canvas* fresh);
// The space for documents on the active screen, between the palettes.
void GetMaxEditWindowRect(Rect& out);
// Brings windows back within it after the screen has changed.
void fit_edit_windows();
// Moves a window back into it that was pushed out of sight, at least for the most part.
void bring_into_sight(const UmbrEditArea& area);
// What a document's picture takes at 100 %, turned as it is.
void compute_picture_needed_size(const UmbrEditArea& area, int16_t& height, int16_t& width);

// Makes a document the current one, or none with null.
void make_buffer_active(canvas* doc); // with its window
void goto_buffer(canvas* doc);
void inval_all_buffers();

// False when the user cancelled.
bool close_file(bool ask);
bool close_all_documents(bool ask);
// Asks what to do with unsaved changes, and saves them; true when the document may be closed.
bool test_changes(canvas* doc);
