/*
 * Carries out the commands that make, open, place, save and revert documents, for the menu
 * handlers at the end and for other callers. Opening reads a file into a canvas, gives it a window
 * and then takes up what came with it; reverting reads the file again and swaps the new canvas in
 * for the old. Both clear the shared flag has_selection before they read, so that a set flag
 * afterwards belongs to this file. The saving commands work on canvas::main_buffer, and a
 * successful save of a picture goes through document_was_saved before the list of recent documents
 * is brought up to date.
 */
#include "Source/Shell/FileCommands.h"

#include "Platform/Basics/Mounts.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/CanvasOps/Layers/Collapse.h"
#include "Source/CanvasOps/Place.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Changes.h"
#include "Source/Document/DocumentFile.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/Backups.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/FileIO/FileTokens.h"
#include "Source/FileIO/Frames/FrameExport.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/FileIO/Gif/GifFile.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/OpenAndSave.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/StartFacts.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Scripting/RecordedDocuments.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/NewPicture.h"
#include "Source/Shell/RecentDocuments.h"
#include "Source/WetMedia/LiquidInkLayer.h"

#include <filesystem>

// --- New documents

static bool make_new_picture(const NewPicture& p, int kind) {
    return new_file(p.width, p.height, p.resolution, p.width_unit, p.height_unit, p.resolution_unit, p.paper_color,
                    kind, nullptr);
}

// Kind 1 skips the question about the size and uses the fixed scratch values; any other kind asks
// first, and a refusal makes nothing. Only kind 0 is recorded for scripts, and only once the
// picture exists.
void do_file_new(int kind) {
    constexpr int kScratchPad = 1;
    NewPicture scratch;
    // The scroll bars are taken off the fixed outer size: with bars 15 wide the picture would be
    // 354 by 433.
    scratch.width = static_cast<int16_t>(369 - window_scroll_bar_width);
    scratch.height = static_cast<int16_t>(448 - window_scroll_bar_height);
    scratch.resolution = 72;
    if (kind != kScratchPad && !new_picture_size(new_picture, false)) return;
    if (make_new_picture(kind == kScratchPad ? scratch : new_picture, kind) && kind == 0) rec_new_file_umbrane3();
}

// Makes a picture without asking, from the last settings but with white paper and no movie. The
// changed settings stay in new_picture, which do_file_new hands to its dialog.
void new_blank_page() {
    new_picture = last_new_picture();
    new_picture.paper_color = 0xFFFFFF;
    new_picture.is_movie = false;
    if (make_new_picture(new_picture, 0)) rec_new_file_umbrane3();
}

void do_brush_lab() {
    // A brush lab window that is already there is made active instead of opening a second one; the
    // first found from the front wins.
    for (WindowRef window = FrontWindow(); window; window = GetNextWindow(window)) {
        if (is_brush_lab_window(window)) return make_buffer_active(UmbrEditArea::GetFromWindow(window)->GetCanvas());
    }
    enable_disable_objects_in_updt_cat(false, UpdateCategory::AlignToPath, true);
    do_file_new(1);
}

// --- Opening

namespace {

// A file keeps only the selection's bytes.
void TakeUpStoredSelection(canvas& doc) {
    // The exchange clears the flag as it reads it, so one stored selection is taken up once and
    // can't pass to the next document.
    if (!std::exchange(has_selection, false)) return;
    dirty_selection(nullptr);
    constexpr int16_t kInside = 2;
    external_set_pencil(kInside);
}

bool FileOf(const canvas& doc, FSSpec* file) { return getCanvasFSSpecUsingPath(&doc, file) == noErr; }

} // namespace

// Works on canvas::main_buffer and not on a parameter, so the document concerned must already be
// the current one. Its redo steps are disposed of, so nothing undone earlier can be redone after
// this.
void Preprocess() {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    commit_all_layers();
    free_records<undo_stack_entry>(doc->redo_queue, dispose_undo_stack_entry);
}

bool show_read_document(canvas* doc) {
    // The flag is read before the steps below, which may set it, and put back after them; a
    // document that the reader left dirty therefore stays dirty.
    const bool changed = doc->dirty;
    // The window comes first because Preprocess and what follows act on the current document. When
    // there is no window, false tells the caller to record nothing.
    if (!make_edit_window(doc, false)) return false;
    Preprocess();
    note_change(Change::document);
    TakeUpStoredSelection(*doc);
    take_up_frame_stack();
    if (doc->impasto) recompute_all_liquid_ink_layers(); // its relief shows again, even when it was saved hidden
    lay_own_tracing_paper(*doc);
    doc->dirty = changed; // some tools let go of the current layer
    document_was_opened(doc);
    return true;
}

void open_document(const FSSpec* file, bool addToRecent, const unsigned char* prompt) {
    canvas* doc = read_file(file, {.add_to_recent = addToRecent}, prompt);
    if (!doc || !show_read_document(doc)) return;
    Str255 path;
    // The path is asked of the document, since `file` is null when the call comes from
    // do_file_open. A path too long for a Str255 leaves the opening unrecorded, but the document
    // stays open.
    if (FSSpec opened; FileOf(*doc, &opened) && filepath(opened, path)) rec_open(path);
}

void do_file_open() {
    has_selection = false;
    open_document(nullptr, true);
}

void open_recent_document(int16_t menuItem) {
    if (const int16_t index = recent_document_of_item(menuItem); index >= 0) open_recent_document_at(index);
}

// Tells apart a place that doesn't answer, where the entry stays in the list, and a file that
// can't be found, where the entry is removed.
void open_recent_document_at(size_t index) {
    if (index >= recent_documents().size()) return;
    if (const std::string path = recent_document_path(index); !Answers(path))
        return void(say_of_file(kNoAnswer, path.c_str()));
    has_selection = false;
    // Set only while the entry is being opened or removed, and -1 again at the end; the returns
    // above come before it is set.
    current_recent_document = static_cast<int16_t>(index);
    if (FSSpec file; find_recent_document(index, &file)) {
        open_document(&file, true);
    } else { // its folder is gone
        say_of_file(kFileGone, recent_documents()[index].full_name.c_str());
        remove_current_file_from_recent_documents_list();
    }
    current_recent_document = -1;
}

void do_file_place() {
    if (!canvas::main_buffer) return;
    FSSpec file;
    OSType type = 0;
    constexpr int16_t kPlace = 1932;
    if (!choose_file(&file, PStr(message_text(kPlace))) || !get_cfs_type(&file, &type, true)) return;
    // The file may be one that is open already, because it is read into a canvas of its own to
    // serve as the source.
    canvas* source = read_file(&file, {.although_open = true, .placing = true});
    if (!source) return;
    // Starts empty because filepath leaves it untouched when it fails; the picture is then placed
    // with an empty path.
    Str255 path = {};
    filepath(file, path);
    if (place_image_reference(source, path)) note_change(Change::document);
}

// A Pascal string has one byte for its length, so 255 bytes still fit and 256 are refused. On
// false, `path` is unchanged.
bool filepath(const FSSpec& file, unsigned char* path) {
    const std::string whole = PathFromSpec(file);
    if (whole.empty() || whole.size() > 255) return false;
    SetPascal(path, whole);
    return true;
}

// --- Saving

void document_was_saved(canvas& doc) {
    doc.UpdateWindowTitle();
    // The dirty flag is tested before it is cleared: kept_in is emptied only when the document had
    // changes.
    if (doc.dirty) doc.kept_in.clear();
    doc.dirty = false;
    if (&doc == clone_source) follow_clone_source(); // the card of patterns has its name
}

namespace {

void AddToRecent(const canvas& doc) {
    FSSpec file;
    // A movie is listed by the path of its frame stack, a picture by its own file. Without a file
    // to name, nothing is added.
    if (doc.frame_stack ? SpecFromPath(doc.frame_stack->path, &file) == noErr : FileOf(doc, &file))
        add_file_to_recent_documents_list(file.vRefNum, file.parID, file.name);
}

void SaveMovieAs(canvas& doc) {
    // Static, so the dialog starts from the choice made the last time.
    static MovieOutput output = MovieOutput::video;
    if (!save_movie_dialog(output)) return;
    // A picture of it can go elsewhere when the movie's own disk is full.
    if (!save_current_frame(doc.frame_stack) && output != MovieOutput::currentFrame) return;
    switch (output) {
    case MovieOutput::currentFrame:
        save_frame_as_picture(doc, true);
        break;
    case MovieOutput::video:
        frame_stack_to_qt_movie();
        break;
    case MovieOutput::numberedFiles:
        save_numbered_files();
        break;
    case MovieOutput::animatedGif:
        create_GIF_animation();
        break;
    }
}

} // namespace

// False means that nothing was saved, or that there is no document. For a movie only the current
// frame is written, and the other two parameters play no part.
bool do_file_save(bool addToRecent, bool askWhenMissing, bool warnLosses) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return false;
    if (doc->frame_stack) {
        if (!save_current_frame(doc->frame_stack)) return false;
    } else {
        FSRef file;
        const std::string path = doc->getFullPathPOSIX().UTF8();
        // Asks for a place only if the caller allows it, the old place answers and the file can't
        // be found there. If the place doesn't answer, write_file is called without asking.
        const bool ask = askWhenMissing && Answers(path) && getCanvasFSRef(doc, &file) != noErr;
        if (ask && doc->save_state) say_of_file(kFileGone, path.c_str());
        if (!write_file(doc, ask, keeps_channels(*doc), warnLosses)) return false;
        document_was_saved(*doc);
    }
    if (addToRecent) AddToRecent(*doc);
    return true;
}

void do_file_save_as() {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    if (doc->frame_stack) return SaveMovieAs(*doc);
    if (!write_file(doc, true, false, true)) return;
    document_was_saved(*doc);
    AddToRecent(*doc);
}

namespace {

// The views point into the name given to PartsOf, which must outlive them.
struct NameParts {
    std::string_view base; // without its number
    int number = 0;
    std::string_view extension; // with its dot
};

// "sky_012.rif" gives "sky", 12 and ".rif"; "sky.rif" gives "sky", 0 and ".rif". Only an
// underscore with exactly three digits at the end of the base counts.
NameParts PartsOf(std::string_view name) {
    const size_t dot = name.rfind('.');
    NameParts parts{name.substr(0, dot), 0, dot == name.npos ? std::string_view() : name.substr(dot)};
    constexpr size_t kNumber = 4; // "_012"
    // A base of four bytes or fewer is left whole, so "_012.rif" doesn't end up with an empty
    // base.
    if (parts.base.size() <= kNumber) return parts;
    const std::string_view last = parts.base.substr(parts.base.size() - kNumber);
    if (last[0] != '_' || last.find_first_not_of("0123456789", 1) != last.npos) return parts;
    parts.number = (last[1] - '0') * 100 + (last[2] - '0') * 10 + last[3] - '0';
    parts.base.remove_suffix(kNumber);
    return parts;
}

void Rename(canvas& doc, const std::string& name) { doc.setNameOnDisk(TQzStringUTF8::FromUTF8(name)); }

} // namespace

// "sky.rif" becomes "sky_001.rif" and "sky_009.rif" becomes "sky_010.rif". Empty when the base is
// over 100 bytes or the number is 999; that limit also keeps the count of zeros below from going
// under 0.
std::string next_iteration(std::string_view name) {
    constexpr size_t kLongestBase = 100;
    const auto [base, number, extension] = PartsOf(name);
    if (base.size() > kLongestBase || number >= 999) return {};
    const std::string digits = std::to_string(number + 1);
    return std::string(base) + '_' + std::string(3 - digits.size(), '0') + digits + std::string(extension);
}

// The next version that no file stands for yet; empty when there is none.
static std::string free_iteration(const canvas& doc) {
    const std::string folder = doc.getPathPOSIX().UTF8();
    if (!Answers(folder)) return say_of_file(kNoAnswer, doc.getNameOnDisk().UTF8().c_str()), std::string();
    std::string name = next_iteration(doc.getNameOnDisk().UTF8());
    std::error_code error;
    // The link itself is looked at, not its target, so a link that leads nowhere also takes up a
    // name. The number grows with each turn and the name is empty after 999, so the loop ends.
    while (!name.empty() && std::filesystem::exists(std::filesystem::symlink_status(folder + name, error)))
        name = next_iteration(name);
    return name;
}

// Saves a changed document under the next free number and leaves the earlier file alone. Without
// an earlier save, a free name or the templates' consent it becomes Save As.
void do_iterative_save() {
    canvas* doc = canvas::main_buffer;
    if (!doc || !doc->dirty) return;
    // The old name is copied here because Rename replaces it; it is needed again to undo the
    // renaming and to find the old entries in the recent list.
    const std::string name = doc->getNameOnDisk().UTF8(), next = free_iteration(*doc);
    if (!doc->save_state || next.empty() || spoils_templates(*doc)) return do_file_save_as();

    // The document keeps the new name only when it was saved under it.
    Rename(*doc, next);
    const int16_t result = write_out_file(doc, true, true, false, true);
    if (result != kWritten) {
        if (result == kNotToBeLost) {
            if (save_keeping_everything(*doc)) document_was_saved(*doc), AddToRecent(*doc);
        } else if (result != kWriteCancelled && result != kNotSavedYet) {
            do_file_save_as();
        }
        // document_was_saved clears the flag, so a document still dirty here was saved by neither
        // way above and gets its old name back.
        if (doc->dirty) Rename(*doc, name);
        return;
    }
    rec_numbered_copy();
    rec_document_name();
    document_was_saved(*doc);
    const NameParts parts = PartsOf(name);
    FSSpec file;
    // After "sky_004.rif" is saved as "sky_005.rif", the entries for "sky" in this folder go. It
    // must happen before AddToRecent, or the new entry could go with them. A name without a
    // number, or with 000, removes nothing.
    if (parts.number && FileOf(*doc, &file))
        remove_iterations_from_recent_documents_list(file.vRefNum, file.parID, PStr(MacRomanFromUTF8(parts.base)));
    AddToRecent(*doc);
}

// --- Going back to the saved document

bool do_file_revert(bool noConfirm) {
    // A movie goes back by its frame and returns true at once; a picture is read again from its
    // file. False leaves the document as it was.
    constexpr int16_t kQuestion = 34;
    canvas* doc = canvas::main_buffer;
    if (!doc || (!noConfirm && caution_alrt(kQuestion) != kStdOkItemIndex)) return false;
    if (doc->frame_stack) return revert_frame(), true;
    FSSpec file;
    const std::string path = doc->getFullPathPOSIX().UTF8();
    if (!Answers(path)) return say_of_file(kNoAnswer, path.c_str()), false;
    const OSErr found = SpecFromPath(path, &file); // of a file that has gone the reader tells the user
    if (found != noErr && found != fnfErr) return say_of_file(kFileGone, path.c_str()), false;
    has_selection = false;
    // Taken before the reading: if the file changes meanwhile, the version noted is the earlier
    // one and the change can still be noticed.
    const std::optional<FileVersion> version = version_on_disk(path);
    // It is read as a document of its own, so that this one stays when the file can't be read.
    canvas* saved = read_file(&file, {.although_open = true, .add_to_recent = false});
    if (!saved) return false;
    note_read_version(path, version);
    // From here on the steps use `saved`. Preprocess acts on the current document, so it has to
    // wait for the replacement.
    replace_document(doc, saved);
    Preprocess();
    note_change(Change::document);
    TakeUpStoredSelection(*saved);
    // Nothing was written, but the document now equals its file, so the same steps apply: new
    // title and no unsaved changes.
    document_was_saved(*saved);
    rec_revert();
    return true;
}

// --- The menu's commands

void CMDNewFile(const CMDParams&) { do_file_new(0); }
void CMDOpenFile(const CMDParams&) { do_file_open(); }
void CMDOpenRecent(const CMDParams& params) { open_recent_document(params.menuItem); }
void CMDPlaceFile(const CMDParams&) { do_file_place(); }
void CMDSave(const CMDParams&) { do_file_save(true, true, true); }
void CMDSaveAs(const CMDParams&) { do_file_save_as(); }
void CMDIterativeSave(const CMDParams&) { do_iterative_save(); }
void CMDRevert(const CMDParams&) { do_file_revert(false); }
void CMDClose(const CMDParams&) { close_file(true); }
// Unlike the handlers above, this one looks at mayRun and does nothing when it is not set.
void CMDCloseAllWindows(const CMDParams& params) {
    if (params.mayRun) close_all_documents(true);
}
