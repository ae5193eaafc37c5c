// The choosers with which every command opens and saves files.
#pragma once

#include "Platform/Dialogs/Navigation.h"

#include <span>

// The folder that a command remembers while the program runs; volume 0 is none.
struct SFDirectory {
    int32_t folder = 0;
    int16_t volume = 0; // its number, negated
};
// The same as settings keep it.
struct SavedDirectory {
    unsigned char volumeName[32] = {}; // with a colon at its end
    int32_t folder = 0;
};
OSErr get_saved_directory(SFDirectory* directory, const SavedDirectory* saved);
void put_saved_directory(const SFDirectory* directory, SavedDirectory* saved);

using UpdateEventProc = void (*)(EventRecord* event);
void DoUpdateEvent(EventRecord* event); // redraws its window
// To be called for every event of a chooser: a window below may still have to be drawn, such as a card just opened.
void UpdateBelowChooser(const NavCBRec& chooser, UpdateEventProc update = DoUpdateEvent);

// True when a file was chosen. Without types, every file is offered; `custom` also gets every message of the chooser.
bool POpenFileDialog(FSSpec* file, OSType& type, const unsigned char* title, int typeCount, const OSType* types,
                     UpdateEventProc update = nullptr, NavEventUPP custom = nullptr, SFDirectory* remembered = nullptr);
bool PSaveFileDialog(FSSpec* file, const unsigned char* title, const unsigned char* defaultName, UpdateEventProc update,
                     NavEventUPP custom, OSType type, SFDirectory* remembered = nullptr);
// Chooses a resource file of one or two types, or makes a new one of the first type.
bool get_resource_filename(const unsigned char* title, unsigned char* name, int16_t* vRefNum, int32_t* dirID,
                           OSType type1, OSType type2, OSType creator, SFDirectory* remembered);
// Whether a chooser of files of these types lists an item; without types, every file is listed.
bool is_shown_in_chooser(const AEDesc* item, const NavFileOrFolderInfo& info, std::span<const OSType> types);
// What a chooser says in a folder that has no such file: the ending of their names. Empty for types without one.
std::string text_of_folder_without(OSType type);
// In small letters, without a dot; empty for types that have none.
std::string usual_extension(OSType type);
// Cuts a name that someone typed to 100 characters and `extra`, before its extension when that is near the end.
void LimitFileName(std::string& name, size_t extra = 0);
