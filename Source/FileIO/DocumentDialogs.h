// The choosers for opening and saving documents, and what they remember.
#pragma once

#include "Source/Dialogs/FileDialogs.h"
#include "Source/FileIO/DocumentKinds.h"

#include <functional>
#include <span>

// Asks for documents of these types. False when none was chosen. Of several, the first comes back and the others go to
// open_further. title: may be null.
using OpenFurther = std::function<void(const FSSpec& file)>; // without it only one can be chosen
bool choose_documents(std::span<const OSType> types, SFDirectory& remembered, const unsigned char* title, FSSpec& file,
                      const OpenFurther& open_further);

// What the user chose in the last chooser for saving.
extern int16_t sot; // the kind of file
extern canvas* so_picture;
extern int16_t so_uncompressed;
extern int16_t so_savemask; // the selection goes into the file, where the format has room for it
extern int16_t so_append;   // the name gets the format's extension

// Asks for the document's name, folder and format and gives them to it. first: begin with the document's own.
// The document's own file, when given, is replaced without a question.
bool get_save_file(canvas* doc, bool first, const std::string& own_file = {});

// Whether to go on reading a document that loses features of its layers. True when that question has no text.
bool ContinueWithLayerConversionDialog(int16_t dialog);

// How names get their extensions, as the settings keep it.
struct file_save_settings {
    int16_t append_mode = 3; // 1 always, 2 never, others: the user decides
    int16_t lowercase = 1;
    int16_t reserved[2] = {3, 3};
    int16_t last_append = 1;
    int16_t last_reserved = 1;
};
void read_filesave_settings(file_save_settings* settings);
void write_filesave_settings(const file_save_settings* settings);
