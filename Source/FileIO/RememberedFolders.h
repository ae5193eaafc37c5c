// The folders in which choosers begin, one for each kind, kept in the settings.
#pragma once

#include "Platform/Events/AppleEvents.h"
#include "Source/Dialogs/FileDialogs.h"

// The folder where the next chooser begins, and where the last one ended. The descriptor is for a chooser.
void set_stdfile_location(int16_t volume, int32_t folder, AEDesc* location = nullptr);
void get_stdfile_location(int16_t* volume, int32_t* folder);

// Takes these folders, and the pictures that were opened last, out of a settings file that comes from another computer
// or goes to one: there their numbers mean others.
void forget_places_of_settings(const std::string& path);

class SavedSFState {
public:
    static SavedSFState* GetInstance();
    static void finalize();

    void Initialize();    // the user's documents; none for Open, until a picture was opened
    void ReadLocations(); // with the settings file current
    void SaveLocations();

    // Where the chooser for pictures begins: for who has opened none elsewhere before, where the last one was saved.
    SFDirectory FolderToOpen() const;

    // The next chooser for pictures begins among the user's photographs, unless one was opened elsewhere before.
    // Whoever chooses nothing there gets back the folder that was to be the next: the answer.
    SFDirectory BeginAmongPhotographs();

    // The folder of the content kinds 1 to 10; null for others.
    SFDirectory* GetDefaultFolder(int16_t kind);

    SFDirectory Umbrane; // of the program
    SFDirectory Open, SaveAs, Movies, ImageHose, Libraries, Friskets, Sessions, Weavings, Gradations, Lightings,
        ColorSets, BrushLibrary, ColorMixerColors, ColorMixerPad, CustomPalettes, BrushLooks, Nozzles, ImagePortfolio,
        Papers, Patterns, KeySets, WorkspaceArchives;
};
