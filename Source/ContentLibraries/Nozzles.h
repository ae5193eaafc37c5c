// The nozzle of the image hose: a picture cut into a grid of items, from the nozzle libraries or from a document's
// file.
#pragma once

#include "RIPLib/Source/BrushEngine/ImageHose.h"
#include "Source/ContentLibraries/NozzleLayout.h"

#include <array>

struct PairItem;
struct StoredItem;

extern picture* structured_clone_source; // null when none is loaded
extern NozzleLayout structured_clone_layout;
extern std::array<uint16_t, 3> hose_sequence; // where the ranks stand that are taken in sequence
StructuredCloneParams CurrentNozzle();        // for a stroke

// The hose paints from a picture from now on, which is its own unless it is the library's; null for none.
void set_hose_source(picture* source, const NozzleLayout& layout = {});
void set_hose_grid(bool on); // recorded
void rec_current_nozzle();   // for the start of a recording

// --- From the libraries

picture* GetCurrentNozzleFromLibrary(); // null when none was chosen
std::string GetCurrentNozzleName();
PairItem GetCurrentNozzleItem();
// Makes an item current at its own size, and records that.
void set_nozzle(const StoredItem& item);

extern Fixed nozzle_scale;
void set_nozzle_scale(Fixed scale); // only the value
void rescale_nozzle(Fixed scale);   // and the picture
// Its slider has been moved, or has been let go; that is recorded.
void noz_scale_changeproc();
void noz_scale_respond();

// --- Commands

void check_out_nozzle();             // opens the library's nozzle as a document, at a size that the user is asked for
void add_sclone_to_nozzle_library(); // the nozzle that was opened from a file
void nozzle_scale_dialog();          // fits the brush's size to the items
void structured_clone_open();        // the user chooses a document's file; see NozzleMaking.h
