// Around the choosers for documents: kinds of files and their extensions, the folders that choosers remember, the
// choices made while saving.
#pragma once

#include "Platform/Navigation.h"
#include "Platform/Windows.h"
#include "Source/Core/FileDialogs.h"

struct canvas;

// --- Kinds of documents

// The kind of file that a document is saved as.
class UmbrFileType {
public:
    enum : int16_t { None = -1, Riff = 1, Tiff, Pict, Photoshop, Bmp, Gif, Jpeg };
    static constexpr int16_t kKinds = 7;

    int16_t GetFileType() const { return type; }
    void SetFileType(int16_t index);
    // The document's window shows the kind in its title bar, if wanted.
    void SetWindow(WindowRef window, bool proxyUpdates);

    static int16_t type2sot(OSType type); // -1 for what is no document
    static OSType sot2type(int16_t index);

private:
    int16_t type = Riff;
    WindowRef window = nullptr;
    bool proxy_updates = false;
};

// The kind that a name's extension stands for, or -1.
int16_t get_file_type(const unsigned char* name);
bool is_right_extension(const unsigned char* name, int16_t index);
void remove_extension(unsigned char* name);
void append_extension(unsigned char* name, int16_t index, bool lowercase);
// The type of a file that can be read; report: a message says why it cannot.
bool get_cfs_type(const FSSpec* file, OSType* type, bool report);

// --- The choosers

// The file that the user chose, the first of several; the others are given to open_further. False when none was.
struct DocumentChoice {
    FSSpec file;
    bool browse = false; // the thumbnail browser is wanted, for this folder
    SFDirectory folder;
};
bool choose_documents(std::span<const OSType> types, const SFDirectory& start, const unsigned char* title,
                      DocumentChoice& choice, void (*open_further)(const FSSpec& file, bool add_to_recent),
                      bool add_to_recent);

// What the user chose in the last chooser for saving.
extern int16_t sot; // the kind of file
extern canvas* so_picture;
extern int16_t so_uncompressed;
extern int16_t so_savemask; // the selection goes into the file, where the format has room for it
extern int16_t so_append;   // the name gets the format's extension

// Asks for the document's name, folder and format and gives them to it. first: begin with the document's own.
bool get_save_file(canvas* doc, bool first);

// Whether to go on reading a document that loses features of its layers.
bool ContinueWithLayerConversionDialog(int16_t dialog);

struct file_save_settings {
    int16_t append_mode = 3; // 1 always, 2 never, others: the user decides
    int16_t lowercase = 1;
    int16_t reserved[2] = {3, 3};
    int16_t last_append = 0;
    int16_t last_reserved = 1;
};
void read_filesave_settings(file_save_settings* settings);
void write_filesave_settings(const file_save_settings* settings);

// --- Remembered folders

// The folder where the next chooser begins, and where the last one ended. The descriptor is for a chooser.
void set_stdfile_location(int16_t volume, int32_t folder, AEDesc* location = nullptr);
void get_stdfile_location(int16_t* volume, int32_t* folder);

// A folder for each kind of chooser, kept in the settings.
class SavedSFState {
public:
    static SavedSFState* GetInstance();
    static void finalize();

    void Initialize();    // the user's documents
    void ReadLocations(); // with the settings file current
    void SaveLocations();

    // The folder of the content kinds 1 to 10; null for others.
    SFDirectory* GetDefaultFolder(int16_t kind);

    enum Place : uint8_t {
        kUmbrane,
        kOpen,
        kSaveAs,
        kMovies,
        kImageHose,
        kLibraries,
        kFriskets,
        kSessions,
        kWeavings,
        kGradations,
        kLightings,
        kColorSets,
        kBrushLibrary,
        kColorMixerColors,
        kColorMixerPad,
        kCustomPalettes,
        kBrushLooks,
        kNozzles,
        kImagePortfolio,
        kPapers,
        kPatterns,
        kKeySets,
        kWorkspaceArchives,
        kPlaces
    };
    SFDirectory& operator[](Place place) { return places[place]; }

    SFDirectory& Umbrane() { return places[kUmbrane]; } // of the program
    SFDirectory& Open() { return places[kOpen]; }
    SFDirectory& SaveAs() { return places[kSaveAs]; }
    SFDirectory& Movies() { return places[kMovies]; }
    SFDirectory& ImageHose() { return places[kImageHose]; }
    SFDirectory& Libraries() { return places[kLibraries]; }
    SFDirectory& Friskets() { return places[kFriskets]; }
    SFDirectory& Sessions() { return places[kSessions]; }
    SFDirectory& Weavings() { return places[kWeavings]; }
    SFDirectory& Gradations() { return places[kGradations]; }
    SFDirectory& Lightings() { return places[kLightings]; }
    SFDirectory& ColorSets() { return places[kColorSets]; }
    SFDirectory& BrushLibrary() { return places[kBrushLibrary]; }
    SFDirectory& ColorMixerColors() { return places[kColorMixerColors]; }
    SFDirectory& ColorMixerPad() { return places[kColorMixerPad]; }
    SFDirectory& CustomPalettes() { return places[kCustomPalettes]; }
    SFDirectory& BrushLooks() { return places[kBrushLooks]; }
    SFDirectory& Nozzles() { return places[kNozzles]; }
    SFDirectory& ImagePortfolio() { return places[kImagePortfolio]; }
    SFDirectory& Papers() { return places[kPapers]; }
    SFDirectory& Patterns() { return places[kPatterns]; }
    SFDirectory& KeySets() { return places[kKeySets]; }
    SFDirectory& WorkspaceArchives() { return places[kWorkspaceArchives]; }

private:
    SFDirectory places[kPlaces];
};
