// Opening documents from files of every kind, and saving them.
#pragma once

#include "Platform/Basics/Files.h"
#include "Source/Core/Qz/UnicodeString.h"

struct canvas;

// --- Opening

// A file as a new document in a window; asks for one when there is none.
bool open_file(const FSSpec* file, bool quiet, bool report_errors, bool add_to_recent);
bool open_file(const FSRef* file, bool quiet, bool report_errors, bool add_to_recent);
// The document that stands for the file in a window, other than the one given; null when there is none.
canvas* open_already(const std::string& path, const canvas* but = nullptr);
// A file of any kind that the desktop handed over: libraries go to their owners. first_print is cleared by the first
// document that is printed.
void auto_open_file(const FSRef* file, bool print, bool skip_libraries, bool* first_print);

struct read_options {
    bool image_hose = false;    // ask for a source of nozzles, which are native documents in a folder of their own
    bool although_open = false; // without it, a file that is open already only comes to the front
    bool quiet = false;         // no questions
    bool placing = false;       // the picture goes into another document
    bool report_errors = true;
    bool add_to_recent = true;
};
// The document of a file, without a window, or null; asks for one when there is none. prompt: the
// title of the chooser.
canvas* read_file(const FSSpec* file, const read_options& options, const unsigned char* prompt = nullptr);
// Only asks for a file.
bool choose_file(FSSpec* file, const unsigned char* prompt = nullptr);

// --- Saving. False when the document was not written.

// Save, or Save As for a document without a file of its own.
bool write_file(canvas* doc, bool forceSaveAs, bool saveMask, bool ask);
bool save_as(canvas* doc);
// Whether what is saved in its own folder would become a template: only scripts mean that.
bool spoils_templates(const canvas& doc);
// Whether channels go into the file unless the user says otherwise. Most programs take that of a TIFF file for
// transparency and show next to nothing of the picture, so only a file that has one already keeps it.
bool keeps_channels(const canvas& doc);

// Two windows that write one file would silently replace each other's work. True after saying so.
bool refuse_file_of_another_window(const std::string& path, const canvas* own = nullptr);

// Writes the document under its name and in its format: 0, -1, or the format's own error. The old file stays until the
// new one is whole. It asks before something is lost, and says how to keep it unless another file has it.
enum class Losses { AreLastCopy, AreKept, AreAccepted };
int16_t write_out_file(canvas* doc, bool save_mask, bool with_resources, bool keep_backup, bool ask,
                       Losses losses = Losses::AreLastCopy);
// In place of a result: the user would rather keep what that format has no room for, or has cancelled that question.
constexpr int16_t kNotToBeLost = -2, kNotSavedYet = -3;
// After the first: Save As, which offers the one kind of file that does, perhaps one that is there already.
bool save_keeping_everything(canvas& doc, const std::string& offered = {});

// A document that could not be saved is called and saved as before: its name, folder and format come back at the end
// of the scope.
class SavingAttempt {
public:
    explicit SavingAttempt(canvas& document);
    ~SavingAttempt();
    SavingAttempt(const SavingAttempt&) = delete;
    SavingAttempt& operator=(const SavingAttempt&) = delete;

    void Succeeded() { saved = true; }

private:
    canvas& doc;
    const TQzStringUTF8 name, folder;
    const int16_t kind;
    const bool uncompressed;
    const uint8_t save_state;
    bool saved = false;
};

// Cuts the middle out of a long name.
void shortenFileName(TQzStringUTF8& name, uint32_t longest);
