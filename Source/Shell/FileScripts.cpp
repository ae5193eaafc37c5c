// Scripts make documents, name them and save them for printers.
#include "Platform/Basics/Text.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/LengthUnits.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/DocumentDialogs.h"
#include "Source/FileIO/FileTokens.h"
#include "Source/FileIO/Frames/FrameExport.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/RecordedDocuments.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shell/DocumentMenus.h"
#include "Source/Shell/NewPicture.h"

namespace {

// Backs the field tables of both tokens for new documents. A script with the old token has no
// movie or name, so these keep their defaults: a plain picture without a name.
struct NewDocument {
    NewPicture picture;
    int16_t movie = 0;
    Str255 name = {};
};

// The units' popups take consecutive labels from here: 105 for the width, 106 for the height and
// 107 for the resolution.
constexpr int16_t kUnitMenu = 105; // of the width; the others' follow
// The order counts, because the table for old scripts is the first seven entries of this one. A
// field put in before "movie" would push "paper_color" out of the old token, so new ones belong
// behind it.
constexpr token_field kNewDocument[] = {
    {"width", kShortField, offsetof(NewDocument, picture.width), 1, 32767, {87}},
    {"height", kShortField, offsetof(NewDocument, picture.height), 1, 32767, {88}},
    {"resolution", kDoubleField, offsetof(NewDocument, picture.resolution), 1, 10000, {89}},
    {"width_unit",
     kShortField,
     offsetof(NewDocument, picture.width_unit),
     1,
     LengthUnit::End - 1,
     {kUnitMenu, list_row::kPopup}},
    {"height_unit",
     kShortField,
     offsetof(NewDocument, picture.height_unit),
     1,
     LengthUnit::End - 1,
     {kUnitMenu + 1, list_row::kPopup}},
    {"resolution_unit",
     kShortField,
     offsetof(NewDocument, picture.resolution_unit),
     1,
     2,
     {kUnitMenu + 2, list_row::kPopup}},
    {"paper_color", kColourField, offsetof(NewDocument, picture.paper_color), 1, 0, {90}},
    {"movie", kShortField, offsetof(NewDocument, movie), 0, 1, {91, list_row::kCheckBox}},
    {"frames", kShortField, offsetof(NewDocument, picture.frames), 0, 32767, {92}},
    {.keyword = nullptr, .type = kStringField, .offset = offsetof(NewDocument, name), .row = {93}, .leads = true},
};
constexpr std::span<const token_field> kOldNewDocument(kNewDocument, 7); // without movies and names

// Pictures that the user hasn't named are numbered anew, or two of a name would be open.
bool IsUntitled(const unsigned char* name) {
    // The dash belongs to the prefix, so a name that merely begins with the message's word is kept
    // as the user's own.
    const std::string text(TextOf(name)), untitled = message_text(kUntitledMessage) + '-';
    // With a message of "Untitled", the names "Untitled-12" and "Untitled-" count as unnamed,
    // while "Untitled-2b" does not, since its "b" is found behind the prefix. An empty name counts
    // as well.
    return text.empty() ||
           (text.starts_with(untitled) && text.find_first_not_of("0123456789", untitled.size()) == text.npos);
}

// False when no document came about. After true, the callers take canvas::main_buffer for the new
// one.
bool Make(const NewDocument& document) {
    const NewPicture& p = document.picture;
    // A null name leaves the naming to new_file, which is how an untitled picture in a script gets
    // a number of its own.
    if (!document.movie)
        return new_file(p.width, p.height, p.resolution, p.width_unit, p.height_unit, p.resolution_unit, p.paper_color,
                        0, IsUntitled(document.name) ? nullptr : document.name);
    if (!new_frame_output(p.frames, p.width, p.height, p.resolution, p.width_unit, p.height_unit, p.resolution_unit,
                          p.paper_color))
        return false;
    // A movie gets its script's name only after it exists. An empty name leaves the one it has,
    // and IsUntitled is not asked here.
    if (document.name[0]) canvas::main_buffer->setFileName(document.name);
    canvas::main_buffer->UpdateWindowTitle();
    return true;
}

// True even when the document could not be made: the token was read and counts as handled. Nothing
// is registered or recorded then.
bool Play(NewDocument& document, playback_state& state) {
    // The script stores only "movie", so is_movie has to be derived before the picture is copied.
    // rec_new_file_umbrane3 reads it from new_picture.
    document.picture.is_movie = document.movie != 0;
    new_picture = document.picture;
    if (!Make(document)) return true;
    // The key is the name in the script, not the one the window got. A script may say "Untitled-3"
    // where the new picture is numbered 5, and its later commands still say 3. A second document
    // of the same name takes over the entry.
    state.documents[std::string(TextOf(document.name))] = canvas::main_buffer;
    rec_new_file_umbrane3();
    return true;
}

} // namespace

// Starts from the values of the last new picture. If the dialog is cancelled, new_picture stays as
// it was.
void CMDNewMovie(const CMDParams&) {
    NewDocument document{.picture = new_picture, .movie = 1};
    if (!new_picture_size(document.picture, false, true)) return;
    document.picture.is_movie = true;
    document.picture.frames = 1;
    // Has to come before the recording, which takes its values from new_picture and not from this
    // local record.
    new_picture = document.picture;
    if (Make(document)) rec_new_file_umbrane3();
}

// Describes the document that was made last, so it is to be called only once new_picture holds its
// values and it is canvas::main_buffer.
void rec_new_file_umbrane3() {
    NewDocument document{new_picture, new_picture.is_movie};
    // Takes the name the document really has, which may differ from the one that was asked for.
    SetPascal(document.name, canvas::main_buffer->getFileName().StrGet());
    rec_fields(token_new_file_umbrane3, kNewDocument, &document);
}

// Reads the shorter token of old scripts. In modes other than playing, the work is done once
// handle_fields has returned true.
bool proc_new_file(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    NewDocument document;
    if (!handle_fields(token_new_file, kOldNewDocument, &document, mode, channel, header, cursor, alternate))
        return false;
    return mode != kPlayMode || Play(document, played_state(cursor));
}

bool proc_new_file_umbrane3(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                            bool alternate) {
    NewDocument document;
    if (!handle_fields(token_new_file_umbrane3, kNewDocument, &document, mode, channel, header, cursor, alternate))
        return false;
    return mode != kPlayMode || Play(document, played_state(cursor));
}

// --- Open documents, by their names

namespace {

struct DocumentName {
    Str255 name = {};
};
// A single string without a keyword. Only the label differs between the tokens that use it.
constexpr token_field NameField(int16_t label) {
    return {nullptr, kStringField, offsetof(DocumentName, name), 1, 0, {label}};
}

} // namespace

bool proc_set_clone_source(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                           bool alternate) {
    static constexpr token_field kFields[] = {NameField(38)};
    DocumentName source;
    if (!handle_fields(token_set_clone_source, kFields, &source, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    constexpr int16_t kAppliedToMovie = 3;
    // While a movie is the clone source and the script is applied to a movie, the token is passed
    // over. Setting a source here would disturb the advance of the frames.
    if (clone_movie && played_state(cursor).kind == kAppliedToMovie) return true; // its frames go on by themselves
    if (source.name[0] == 0)
        canvas::main_buffer->SwitchCloneSource(true); // that of the picture itself
    else if (canvas* doc = played_clone_source(played_state(cursor), source.name))
        use_as_clone_source(doc);
    return true;
}

// Makes the named document the active one. It returns true even if there is none, and leaves the
// name in the playback state.
bool proc_change_file(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    static constexpr token_field kFields[] = {NameField(93)};
    DocumentName wanted;
    if (!handle_fields(token_change_file, kFields, &wanted, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    playback_state& state = played_state(cursor);
    canvas* doc = find_recorded_document(state, wanted.name);
    // Emptied again by a successful change, so a name stands here only while the last change of
    // document failed.
    state.missing_document = doc ? "" : TextOf(wanted.name);
    if (doc)
        make_buffer_active(doc);
    else
        rec_pascal_string(token_change_file, wanted.name);
    return true;
}

// --- Saving for printers, as old scripts ask for it. The options are kept in the script; documents are saved in a
// format that the program has.

bool proc_save_as_eps(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    // All five values are read, so they survive in the script, but only path, type and flags reach
    // the saving below.
    struct values {
        Str255 path = {};
        int16_t type = 0, flags = 0, options = 0, spot_type = 0;
    };
    constexpr double kMost = 32767;
    static constexpr token_field kFields[] = {
        {nullptr, kStringField, offsetof(values, path), 1, 0, {93}},
        {"type", kShortField, offsetof(values, type), -kMost, kMost, {94}},
        {"flags", kShortField, offsetof(values, flags), -kMost, kMost, {95}},
        {"flags2", kShortField, offsetof(values, options), -kMost, kMost, {343}},
        {"spot_type", kShortField, offsetof(values, spot_type), -kMost, kMost, {344}},
    };
    values read;
    if (!handle_fields(token_save_as_eps, kFields, &read, mode, channel, header, cursor, alternate)) return false;
    // The bit for a merged copy is masked out and the other flags pass unchanged. The result of
    // the saving becomes that of the token.
    return mode != kPlayMode || save_for_script(played_state(cursor), read.path, read.type, read.flags & ~kMergedCopy);
}
