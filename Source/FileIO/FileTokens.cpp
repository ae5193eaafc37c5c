/*
 * Turns opening, saving, reverting and closing into script tokens and carries them out again. The
 * rec_ functions write a token; the proc_ functions get a mode, leave the token's text to shared
 * helpers and touch documents in play mode alone. Before a script replaces a file it may have to
 * ask; afterwards save_and_note keeps in the outermost playback state what the script has written.
 * Nested playbacks thus share one memory of it.
 */
#include "Source/FileIO/FileTokens.h"

#include "Platform/Basics/Text.h"
#include "Source/Core/Utilities.h"
#include "Source/Document/DocumentFile.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/DocumentDialogs.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/OpenAndSave.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/RecordedDocuments.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shell/DocumentMenus.h"
#include "Source/Shell/FileCommands.h"
#include "Source/Workspaces/Templates.h"

#include <cstddef>
#include <functional>

namespace {

struct opened_file {
    int16_t convert_paths = 0;
    Str255 path = {};
};
constexpr int16_t kPathLabel = 93;
// The path has to stay the second row: proc_open skips the first with subspan(1) for the form that
// has the path alone.
constexpr token_field kOpenFields[] = {
    {"convert_paths", kShortField, offsetof(opened_file, convert_paths), 0, 2, {435, list_row::kRadioButtons, 3}},
    {nullptr, kStringField, offsetof(opened_file, path), 1, 0, {kPathLabel}},
};

struct saved_file {
    Str255 path = {};
    int16_t kind = 0;
    int16_t flags = 0;
};
constexpr double kMost = 32767;
constexpr token_field kSaveFields[] = {
    {nullptr, kStringField, offsetof(saved_file, path), 1, 0, {kPathLabel}},
    {"type", kShortField, offsetof(saved_file, kind), -kMost, kMost, {kKindMenu, list_row::kPopup}},
    {"flags", kShortField, offsetof(saved_file, flags), -kMost, kMost, {95}},
};

std::string path_of(const canvas& doc) {
    FSSpec file;
    return getCanvasFSSpec(&doc, &file) == noErr ? PathFromSpec(file) : std::string();
}

// Saving replaces the picture's file: that is asked first, unless the script has written it itself. What has no file
// the user names, and a movie's frames are written as they are painted.
bool may_replace_file(playback_state& state, const canvas& doc) {
    const std::string path = path_of(doc);
    // script_may_write stands last, so the user is asked only when none of the other conditions
    // already allows the save.
    return !doc.save_state || path.empty() || doc.frame_stack || outermost(state).written_files.contains(path) ||
           script_may_write(state, path);
}

// A file that is new, perhaps as the user has named it, is the script's to replace. A picture that could not be saved
// is no longer the script's to close.
void save_and_note(playback_state& state, const std::function<void()>& save) {
    const canvas& doc = *canvas::main_buffer;
    // The save may give the document another file. A picture without one has an empty path before;
    // saved as /a/b.rif it differs, and that path joins written_files. Saved to the same path,
    // nothing is added.
    const std::string before = path_of(doc);
    save();
    if (path_of(doc) != before) outermost(state).written_files.insert(path_of(doc));
    if (doc.dirty) outermost(state).own_documents.erase(&doc);
}

} // namespace

void rec_open(const unsigned char* path) {
    // proc_open sets convert_paths_reply before it opens a file, so a recording made during
    // playback repeats the script's value.
    opened_file file{.convert_paths = convert_paths_reply};
    pstrcpy(file.path, path);
    rec_fields(token_open, kOpenFields, &file, true);
}

void rec_save() { rec_token(token_save); }
void rec_numbered_copy() { rec_token(token_save_numbered_copy); }

void rec_save_as(const unsigned char* path, int16_t file_type, int16_t flags) {
    saved_file file{.kind = file_type, .flags = flags};
    pstrcpy(file.path, path);
    rec_fields(token_save_as, kSaveFields, &file);
}

void rec_revert() { rec_token(token_revert); }

void rec_close(bool notCurrent, const unsigned char* name) {
    // The naming token goes first, so that on playback the close meets the right document.
    if (notCurrent) rec_pascal_string(token_change_file, name);
    rec_token(token_close);
}

bool proc_open(int16_t mode, session_channel* channel, token_header* header, char** text, bool alternate) {
    opened_file file;
    // Older scripts name the path alone.
    const bool whole = mode == kParseMode ? alternate : header->flags & kAlternateToken;
    const auto fields = std::span(kOpenFields).subspan(whole ? 0 : 1);
    if (mode == kParseMode && !whole) {
        if (!input_qstring(text, file.path) || !assure_eol(text)) return false;
        rec_fields(token_open, kOpenFields, &file, true, channel);
        return true;
    }
    if (mode == kPrintMode && !whole) {
        // kPlayMode gets file filled from the token without printing it; the full line is then
        // written by hand.
        if (!handle_fields(token_open, fields, &file, kPlayMode, channel, header, text, false)) return false;
        script_output(("umbrane5_open convert_paths 0 " + quoted(std::string(TextOf(file.path))) + '\n').c_str());
        return true;
    }
    if (!handle_fields(token_open, fields, &file, mode, channel, header, text, alternate)) return false;
    if (mode != kPlayMode) return true;

    convert_paths_reply = file.convert_paths;
    if (const std::string found = recorded_template(std::string(TextOf(file.path))); !found.empty())
        return open_template_with_path(found.c_str());
    FSSpec spec;
    if (!find_played_file(file.path, &spec)) return false;
    // open_file also gives false for a document that is open already, so the path is looked up
    // before this counts as a failure.
    const bool opened = open_file(&spec, true, true, true);
    // One that was open has come to the front.
    const canvas* doc = opened ? canvas::main_buffer : open_already(PathFromSpec(spec));
    if (!doc) return false;
    played_state(text).missing_document.clear();
    // A movie's frames are written as they are painted.
    if (doc->frame_stack && !script_may_write(played_state(text), path_of(*doc))) return false;
    if (opened) rec_open(file.path);
    return true;
}

static void write_as(canvas& doc, const FSSpec& file, int16_t kind, int16_t flags) {
    // Has to stand before the folder, name and kind change, since it puts them back. A merged copy
    // and a failed write return before Succeeded, which alone lets the picture keep them.
    SavingAttempt attempt(doc); // after which a copy leaves the picture its own file
    setCanvasParentFromFSSpec(&doc, &file);
    doc.setNameOnDisk(TQzStringUTF8::FromUTF8(file.realName));
    if (find_document_kind(kind)) doc.file_type->SetFileType(kind);
    doc.uncompressed = flags & kUncompressed;
    // The flags are bits: 5 is a merged copy with the mask, 2 the picture itself, uncompressed and
    // without the mask.
    if (flags & kMergedCopy) {
        Str255 path;
        if (write_out_file(&doc, flags & kKeepMask, true, prefs.keep_backup, true, Losses::AreAccepted) == kWritten &&
            filepath(file, path))
            rec_save_as(path, doc.file_type->GetFileType(), flags);
        return;
    }
    doc.save_state = 1;
    if (!write_file(&doc, false, flags & kKeepMask, true)) return;
    attempt.Succeeded();
    document_was_saved(doc);
}

bool save_for_script(playback_state& state, const unsigned char* path, int16_t kind, int16_t flags) {
    FSSpec file;
    pathname_to_cfs(path, &file);
    // Where there is no such folder the user chooses another one.
    if (!file.name[0]) return save_and_note(state, do_file_save_as), true;
    if (!script_may_write(state, PathFromSpec(file))) return false;
    const auto write = [&] { write_as(*canvas::main_buffer, file, kind, flags); };
    // A merged copy goes round save_and_note: the picture may rightly stay dirty, and would then
    // be struck from own_documents although nothing failed.
    flags& kMergedCopy ? write() : save_and_note(state, write);
    return true;
}

bool proc_save_as(int16_t mode, session_channel* channel, token_header* header, char** text, bool alternate) {
    saved_file file;
    if (!handle_fields(token_save_as, kSaveFields, &file, mode, channel, header, text, alternate)) return false;
    return mode != kPlayMode || save_for_script(played_state(text), file.path, file.kind, file.flags);
}

bool proc_save(int16_t mode, session_channel* channel, token_header* header, char** text, bool alternate) {
    if (mode == kParseMode) return rec_token_direct(channel, token_save), true; // whatever stands behind it
    if (!handle_bare_token(token_save, mode, channel, header, text, alternate)) return false;
    if (mode != kPlayMode) return true;
    if (!may_replace_file(played_state(text), *canvas::main_buffer)) return false;
    save_and_note(played_state(text), [] { do_file_save(true, true, true); });
    return true;
}

bool proc_save_numbered_copy(int16_t mode, session_channel* channel, token_header* header, char** text,
                             bool alternate) {
    if (!handle_bare_token(token_save_numbered_copy, mode, channel, header, text, alternate)) return false;
    if (mode != kPlayMode) return true;
    const canvas& doc = *canvas::main_buffer;
    playback_state& whole = outermost(played_state(text));
    // Beside the user's own picture a copy takes nothing away.
    if (whole.own_documents.contains(&doc) && !may_replace_file(whole, doc)) return false;
    save_and_note(whole, do_iterative_save);
    return true;
}

bool proc_revert(int16_t mode, session_channel* channel, token_header* header, char** text, bool alternate) {
    return handle_bare_token(token_revert, mode, channel, header, text, alternate) &&
           (mode != kPlayMode || revert_recorded_document(played_state(text)));
}

bool proc_close(int16_t mode, session_channel* channel, token_header* header, char** text, bool alternate) {
    // A token that could not be handled is not played.
    return handle_bare_token(token_close, mode, channel, header, text, alternate) &&
           (mode != kPlayMode || close_recorded_document(played_state(text)));
}
