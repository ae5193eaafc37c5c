// The documents that were opened or saved last. The File menu lists them above Quit, the newest first.
#pragma once

#include "Source/Dialogs/FileDialogs.h"

#include <string>
#include <vector>

struct RecentDocument {
    SavedDirectory folder;
    std::string name;      // in Mac Roman, as old records have it
    std::string full_name; // in UTF-8, also once the file is gone
};
const std::vector<RecentDocument>& recent_documents();
std::string recent_document_path(size_t index); // only the name when its disk isn't there
// As lists show them, in UTF-8: shortened, and of two with one name the folder tells which is which.
std::vector<std::string> recent_document_titles();
// False when the folder is gone.
bool find_recent_document(size_t index, FSSpec* file);
// From a choice in the File menu; -1 for other items.
int16_t recent_document_of_item(int16_t menuItem);

inline constexpr ResType kRecentDocumentsType = 'K2RD'; // where the settings have them
inline constexpr int16_t kRecentDocumentsID = 2;
// Reads the list from the settings and shows it. Once the File menu has been built.
void add_recent_documents_list_to_menu();

// To its top, also one that the list has.
void add_file_to_recent_documents_list(int16_t vRefNum, int32_t dirID, const unsigned char* name);
// The first of a series that was saved under numbered names, "harbour" for "harbour.rif" and "harbour_012.rif".
void remove_iterations_from_recent_documents_list(int16_t vRefNum, int32_t dirID, const unsigned char* name);
bool compare_filename_for_iterations(const unsigned char* stored, const unsigned char* name);

// While a document of the list is being opened, which goes when its file turns out to be no good.
extern int16_t current_recent_document; // -1: none
void remove_current_file_from_recent_documents_list();
// Those of another computer, after its settings have been taken in.
void remove_missing_files_from_recent_documents_list();
