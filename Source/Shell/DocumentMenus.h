// The menus that list documents: those that are open, the clone sources among them, and the templates.
#pragma once

#include "Platform/Basics/Types.h"

#include <vector>

class UmbrEditArea;
struct canvas;

extern std::vector<UmbrEditArea*> windows_on_menu; // in the order of the Window menu
// The list of documents in the Window menu and the choice of clone sources.
void redo_windows_menu();
extern int16_t first_window_on_menu; // the item of the first document

// --- Templates for new documents

void build_templates_menu();
void open_template_file_from_menu(int16_t item);
// Opens a copy as an untitled document.
bool open_template_with_path(const char* path);

// --- The clone source

// Ticks it in its menu.
void mark_clone_source();
// Null is ignored.
void set_clone_source(canvas* document);
// An item of the menu of clone sources: the current pattern, then the documents.
void choose_clone_source(int16_t item);
