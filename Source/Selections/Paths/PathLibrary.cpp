/*
 * Keeps the current library of selection paths, a resource file that holds packed paths and a
 * thumbnail for each. library opens it on first use and take_as_library changes to another; both
 * set frisket_file_name and frisket_folder, on which recording and the search for neighbouring
 * libraries rely. Saving packs the selected paths into an item, and placing unpacks one into the
 * document with undo and recording. The script procedures go the same ways, and path_body lets an
 * item travel inside a script.
 */
#include "Source/Selections/Paths/PathLibrary.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Events/EventQueue.h"
#include "Source/ContentLibraries/LibraryBrowser.h"
#include "Source/ContentLibraries/LibraryKinds.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Signature.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/NameDialog.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/ScriptList.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/TokenRegistry.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PackedPaths.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/Paths/PathTokens.h"
#include "Source/Selections/Paths/SelectionPath.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Workspaces/ContentFiles.h"
#include "Source/Workspaces/ContentsManager.h"
#include "Source/Workspaces/WorkspaceElements.h"

#include <cstddef>

namespace {

constexpr ResType kThumbnail = 'KVPI';
constexpr int16_t kThumbnailSide = 30;

std::string frisket_file_name;
FSSpec frisket_folder; // any file in it

void refresh_thumbnails(int16_t file);

bool take_as_library(ResourceFile& current, const FSSpec& file) {
    // Write access is tried first because thumbnails can only be brought up to date with it. A
    // file that opens just for reading will still do, and if neither works the current library
    // stays.
    int16_t opened = open_resource_file(&file, fsRdWrPerm, true, true);
    if (opened != -1) refresh_thumbnails(opened);
    if (opened == -1) opened = open_resource_file(&file, fsRdPerm, true, true);
    if (opened == -1) return false;
    if (opened != current.GetFRefNum()) current.SetFRefNum(opened, true);
    frisket_folder = file;
    frisket_file_name = TextOf(file.name);
    return true;
}

ResourceFile& library() {
    ResourceFile& file = *ContentsManager::GetInstance()->GetSelections();
    // Runs on first use and whenever no file is open. Everything else here gets the file through
    // this function, so nothing needs opening beforehand.
    if (file.GetFRefNum() == -1 || frisket_file_name.empty()) {
        frisket_file_name = ContentsManager::DefaultFileName(ContentType::Selections);
        file.Open(PStr(frisket_file_name), ContentDomain::User, kPathLibraryType);
        frisket_folder.vRefNum = file.GetVolRefNum();
        frisket_folder.parID = file.GetDirID();
        // The default library is in place by now, so a preferred one that is gone or does not open
        // leaves that in use.
        if (FSSpec chosen;
            !prefs_libraries.selections.empty() && SpecFromPath(prefs_libraries.selections, &chosen) == noErr)
            take_as_library(file, chosen);
    }
    return file;
}

// Names from scripts never lead out of the current library's folder.
std::optional<FSSpec> beside_library(const std::string& name) {
    // Refusing a leading dot also covers the names of the folder itself and of the one above it.
    if (name.empty() || name.starts_with('.') || name.find_first_of("/:\\") != name.npos) return {};
    // Called for its effect: frisket_folder has no meaning until a library was opened.
    library();
    FSSpec file = frisket_folder;
    SetPascal(file.name, name, sizeof file.name - 1);
    return file;
}

// Looks for the name and then for the key that older libraries used for it. The handle belongs to
// the resource file, so callers copy it or remove the resource, but do not dispose of it.
Handle named_resource(int16_t file, ResType type, const std::string& name) {
    if (file == -1) return nullptr;
    const ResourceHelper current(file, true);
    if (const Handle found = Get1NamedResource(type, PStr(name))) return found;
    const std::string key = legacy_item_key(LibraryKind::Selections, name);
    return key.empty() ? nullptr : Get1NamedResource(type, PStr(key));
}

void add_crossings(const queue& paths, double y, std::vector<double>& crossings) {
    for (const frisket* path : listed<const frisket>(paths)) {
        for (size_t i = 1; i < path->points.size(); ++i) {
            const CFixedPoint2 a = path->points[i - 1], b = path->points[i];
            // An end exactly at y counts as below or above by the same rule for both its edges, so
            // a line through a corner is not counted wrongly. Level edges drop out, which also
            // rules out a division by zero. From (0,0) to (10,10) at y = 5 the crossing is at 5.
            if ((a.y < y) != (b.y < y)) crossings.push_back(a.x + (y - a.y) * (1.0 * b.x - a.x) / (1.0 * b.y - a.y));
        }
        // Holes add to the same list, so that pairing the sorted crossings leaves them blank.
        add_crossings(path->holes, y, crossings);
    }
}

// Each item gets a thumbnail of its number and name; those of no item go.
void refresh_thumbnails(int16_t file) {
    const ResourceHelper current(file);
    const std::vector<LibraryEntry> items = library_entries(file, kPackedPaths);
    const std::vector<LibraryEntry> thumbnails = library_entries(file, kThumbnail);
    // Both lists were taken before anything is removed, as removing resources shifts the index of
    // those after them.
    for (const LibraryEntry& thumbnail : thumbnails)
        if (!std::ranges::count(items, thumbnail)) DestroyResourceAndHandle(Get1Resource(kThumbnail, thumbnail.id));
    for (LibraryEntry item : items) {
        if (std::ranges::count(thumbnails, item)) continue;
        Handle made = render_frisket_bw(HandleBytes(Get1Resource(kPackedPaths, item.id)));
        // Once added, the handle belongs to the resource file. Only after a failure is it still
        // ours to free.
        if (!add_resource(file, made, kThumbnail, item.id, PStr(item.name), true) && made) DisposeHandle(made);
    }
    UpdateResFile(file);
}

void show_library() {
    if (CListBuddy* list = find_list_buddy(UpdateCategory::SelectionList)) list->ResetData();
    update_void_dispatcher(UpdateCategory::SelectionList, false);
}

bool add_item(int16_t file, const std::string& name, const path_block& item) {
    if (file == -1) return false;
    const ResourceHelper current(file);
    // Replaces an item of the same name together with its thumbnail, also one stored under its
    // older key.
    for (const ResType type : {kPackedPaths, kThumbnail})
        if (const Handle old = named_resource(file, type, name)) DestroyResourceAndHandle(old);
    // The same variable serves both additions, so that the thumbnail gets the number of its item.
    int16_t id = -1;
    if (!add_resource(file, static_cast<int32_t>(item.size()), item.data(), kPackedPaths, id, PStr(name), false))
        return false;
    Handle thumbnail = render_frisket_bw(item);
    // A missing thumbnail does not make the item fail: frisket_library_thumbnail can draw one when
    // it is asked for.
    if (!add_resource(file, thumbnail, kThumbnail, id, PStr(name), true) && thumbnail) DisposeHandle(thumbnail);
    UpdateResFile(file);
    show_library();
    return true;
}

// --- In scripts

struct placing {
    // First x, then y; kPlaceFields reaches them by their byte offsets, so the table must follow
    // any change here.
    Fixed offset[2] = {};
    Str255 name = {};
};
constexpr token_field kPlaceFields[] = {
    {"x", kFixedField, offsetof(placing, offset), 1, 0, {234}, false, "%8.3f"},
    {"y", kFixedField, offsetof(placing, offset) + sizeof(Fixed), 1, 0, {235}, false, "%8.3f"},
    {nullptr, kStringField, offsetof(placing, name), 1, 0, {236}, false, nullptr, true},
};
constexpr token_field kLibraryField[] = {{nullptr, kStringField, 0, 1, 0, {233}}};

// An item that travels with a script.
struct path_body {
    std::string library, name;
    path_block data;

    // The body is the length of the names, two Pascal strings each filled up to an even size, and
    // the item. With a channel it goes into a script being parsed, without one into the recording.
    void Record(session_channel* channel) const {
        BigWriter names;
        for (const std::string& text : {library, name})
            names.Pascal(text).Zeros(names.Size() % 2);
        BigWriter body;
        body.Short(static_cast<int>(names.Size())).Bytes(names.Data()).Bytes(data).Zeros(data.size() % 2);
        const token_header header{token_frisket_body, 0, kTokenHeaderSize + static_cast<int32_t>(body.Size())};
        channel ? token_put_inner(channel, &header, kTokenHeaderSize, kItemHeader)
                : token_put(&header, kTokenHeaderSize, kItemHeader);
        put_token_body(channel, body.Data());
    }

    bool Read(session_channel* channel, const token_header& header) {
        if (!read_token_body(channel, header.length - kTokenHeaderSize, data)) return false;
        BigReader in(data);
        const size_t names = in.UShort();
        library = in.Pascal();
        // The length field before the names takes two bytes, so an odd position here means an odd
        // string and a filling byte after it.
        in.Skip(in.Position() % 2);
        name = in.Pascal();
        // Goes by the stored length, which also passes the filling after the second name. What is
        // left in data is then the item alone.
        in.Seek(2 + names);
        if (in.Good()) data.erase(data.begin(), data.begin() + in.Position());
        return in.Good();
    }

    bool Parse(char** cursor) {
        Str255 first, second;
        int32_t size = 0;
        if (!input_qstring(cursor, first) || !input_qstring(cursor, second) ||
            !kw_long(cursor, "size", &size, 0, 1000000) || !assure_eol(cursor))
            return false;
        library = TextOf(first), name = TextOf(second);
        // The size read before tells how many bytes to expect from the hex lines that Print wrote.
        return parse_hex_lines(cursor, size, data) && assure_eol(cursor);
    }

    void Print() const {
        script_printf("path_body %s %s size %zu\n", quoted(library).c_str(), quoted(name).c_str(), data.size());
        print_hex_lines(data);
    }

    // Adds it to its library unless it is there.
    bool assure_frisket() const {
        const std::optional<FSSpec> place = beside_library(library);
        if (!place) return false;
        // The global function has to be named with its scope, since the member library hides it.
        const int16_t current = ::library().GetFRefNum();
        // The current library is used through the number it already has. Any other is opened, or
        // created if it cannot be, and closed again below.
        int16_t file = library == frisket_file_name ? current : open_resource_file(&*place, fsRdWrPerm, true, true);
        if (FSSpec made; file == -1 && create_resource_file(place->name, place->vRefNum, place->parID, kPathLibraryType,
                                                            kUmbraneSignature, true, &made) == noErr)
            file = open_resource_file(&made, fsRdWrPerm, true, true);
        // An item already there under this name is kept without comparing its contents.
        const bool there = named_resource(file, kPackedPaths, name) || add_item(file, name, data);
        if (file != current && file != -1) CloseResFile(file);
        return there;
    }
};

} // namespace

// Draws the paths black on white by finding, for each row, where their edges cross it. An item
// that cannot be read gives a blank picture. The caller owns the handle.
Handle render_frisket_bw(std::span<const uint8_t> item) {
    Handle pic = make_new_pic(kThumbnailSide, kThumbnailSide);
    const PicView view(pic);
    std::ranges::fill(view.all(), kColourBits);
    owned_paths paths;
    Fixed b[4];
    if (!view || !unpack_library_item(&paths, item, nullptr)) return pic;
    compute_frisket_queue_bounds(&paths, b);
    // Library units per pixel of the thumbnail. The longer side gets 26 of the 30 pixels: bounds
    // of 260 by 130 give a step of 10 and a picture of 26 by 13.
    const double step = std::max(1.0 * b[2] - b[0], 1.0 * b[3] - b[1]) / (kThumbnailSide - 4);
    // Bounds without extent give a step of 0; the loop is then skipped, and with it the division
    // by step.
    for (int y = 0; step > 0 && y < kThumbnailSide; ++y) {
        const auto column = [&](double x) {
            // The middle of the bounds goes to column 15. With a width of 260 the edges fall on
            // columns 2 and 28. Halving each bound before adding keeps large coordinates from
            // overflowing.
            return std::clamp(RoundHalfUp((x - b[0] / 2.0 - b[2] / 2.0) / step) + kThumbnailSide / 2, 0,
                              int{kThumbnailSide});
        };
        std::vector<double> crossings;
        // The 0.5 samples each row at the middle of its pixels rather than at their upper edge.
        add_crossings(paths, b[1] / 2.0 + b[3] / 2.0 + (y + 0.5 - kThumbnailSide / 2) * step, crossings);
        std::ranges::sort(crossings);
        // Inside lies between the first and second crossing, the third and fourth, and so on.
        for (size_t i = 1; i < crossings.size(); i += 2)
            std::fill(view.row(y) + column(crossings[i - 1]), view.row(y) + column(crossings[i]), 0);
    }
    return pic;
}

void rec_frisket_library_change() {
    if (!frisket_file_name.empty()) rec_fields(token_frisket_library_change, kLibraryField, PStr(frisket_file_name));
}

std::function<void()> keep_frisket_library() {
    // Name and folder are captured by value, so the returned function can bring back this library
    // whatever was opened since. It does nothing if none was open at the time or the name is still
    // the same.
    return [own = frisket_file_name, folder = frisket_folder] {
        if (own.empty() || own == frisket_file_name) return;
        FSSpec file = folder;
        SetPascal(file.name, own, sizeof file.name - 1);
        open_frisket_file(file);
    };
}

bool open_frisket_file(const FSSpec& file) {
    // Calling library first makes sure there is one to fall back on. Only a successful change is
    // recorded and shown.
    if (!take_as_library(library(), file)) return false;
    rec_frisket_library_change();
    show_library();
    return true;
}

void frisket_library_btn_proc() {
    constexpr int16_t kCannotOpen = 119;
    FSSpec file;
    if (!library_browser(LibraryKind::Selections, file)) return;
    // The preference follows the user's choice in the browser alone; a script that changes the
    // library goes through open_frisket_file and leaves it as it is.
    if (open_frisket_file(file)) return void(prefs_libraries.selections = PathFromSpec(file));
    ParamText(file.name, nullptr, nullptr, nullptr);
    stop_alert(kCannotOpen);
}

std::vector<std::string> frisket_library_items() {
    std::vector<std::string> names;
    const int16_t file = library().GetFRefNum();
    if (file == -1) return names;
    const ResourceHelper current(file);
    // Resource indexes start at 1.
    for (int16_t i = 1; i <= Count1Resources(kPackedPaths); ++i) {
        int16_t id = 0;
        ResType type = 0;
        Str255 name = {};
        GetResInfo(Get1IndResource(kPackedPaths, i), &id, &type, name);
        names.emplace_back(TextOf(name));
    }
    return names;
}

// Returns a copy, so the bytes stay good when the library changes or closes. Callers take an empty
// result to mean that there is no such item.
path_block frisket_library_item(const std::string& name) {
    const auto bytes = HandleBytes(named_resource(library().GetFRefNum(), kPackedPaths, name));
    return {bytes.begin(), bytes.end()};
}

Handle frisket_library_thumbnail(const std::string& name) {
    Handle stored = named_resource(library().GetFRefNum(), kThumbnail, name);
    // The copy belongs to the caller, while the original stays with the resource file. Without a
    // stored thumbnail, or if copying fails, one is drawn.
    return stored && HandToHand(&stored) == noErr ? stored : render_frisket_bw(frisket_library_item(name));
}

void save_frisket() {
    canvas* doc = canvas::main_buffer;
    // The walk stops where the callback returns false, which gives the first selected path.
    frisket* first =
        doc ? fri_list_traverse(doc->friskets, [](frisket& path) { return !path.has(frisket::kSelected); }) : nullptr;
    constexpr int16_t kOnlyPaths = 347;
    if (!first) return show_hint(kOnlyPaths);
    constexpr int16_t kNameDialog = 1024, kReplace = 25, kNotSaved = 119;
    std::string name;
    if (NameDialog asking(kNameDialog, first->name[0]
                                           ? item_name(LibraryKind::Selections, std::string(TextOf(first->name)))
                                           : message_text(kUntitledMessage));
        asking.DoModal())
        name = new_key(LibraryKind::Selections, asking.name);
    // An empty name means the dialog gave none. A name in use needs consent before the old item is
    // replaced.
    if (name.empty() || (!frisket_library_item(name).empty() && caution_alrt(kReplace) != 1)) return;
    // Has to come before packing, so that the stored path carries its new name. The item keeps
    // only the curves of paths that have control points.
    SetPascal(first->name, name, sizeof first->name - 1);
    if (add_item(library().GetFRefNum(), name, pack_frisket_queue(&doc->friskets, frisket::kSelected, true))) {
        if (CListBuddy* list = find_list_buddy(UpdateCategory::SelectionList)) list->Choose(name);
        return;
    }
    ParamText(PStr(frisket_file_name), nullptr, nullptr, nullptr);
    stop_alert(kNotSaved);
}

bool install_frisket(UmbrEditArea& area, const Fixed* offset, const std::string& name, const path_block& item,
                     const playback_state* larger) {
    owned_paths paths;
    // Unpacked before the document is touched, so a damaged item changes nothing and leaves no
    // undo step.
    if (!unpack_library_item(&paths, item, PStr(name))) return false;
    translate_frisket_queue(&paths, offset);
    for (frisket* path : listed<frisket>(paths))
        if (larger) xform_frisket(larger, path);
    canvas* doc = area.GetCanvas();
    // Saved before the selection is cleared and paths are added, as the undo must hold the state
    // before both.
    save_frisket_only_undo(doc, token_frisket_place);
    clear_selection(doc);
    move_records(paths, doc->friskets);
    change_friskets(doc);
    done_with_undo();

    if (larger) {
        rec_frisket_selection(true); // no item is as large
    } else {
        // The body goes ahead of the placing, because on playback proc_frisket_body leaves the
        // item where proc_frisket_place looks for it.
        if (is_recording()) path_body{frisket_file_name, name, item}.Record(nullptr);
        placing record{{offset[0], offset[1]}};
        SetPascal(record.name, name);
        rec_fields(token_frisket_place, kPlaceFields, &record);
    }
    // Comes after the paths are in, since this mode falls back to kDrawAnywhere while no pixels
    // are selected. It also records itself behind the placing.
    frisket_draw_select(kDrawInside);
    show_hotspots_of_path_adjuster(area);
    return true;
}

void install_frisket_from_file(picture* p, std::span<const uint8_t> block) {
    p->selection_pixels = true;
    p->selection_from_paths = false;
    p->selection_bounds = p->whole();
    // A block that cannot be read adds no paths, and the selection set above, the whole picture,
    // stands alone.
    if (is_path_block(block)) unpack_frisket_queue(&p->friskets, block, false, nullptr);
}

bool proc_frisket_place(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    placing read;
    if (!handle_fields(token_frisket_place, kPlaceFields, &read, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    const playback_state& state = played_state(cursor);
    const std::string name(TextOf(read.name));
    // The library may have another one of this name by now.
    const CarriedItemPtr own = state.brought;
    // Kind and name are both compared, as the item brought last may belong to another command.
    const bool came_along = own && own->kind == LibraryKind::Selections && own->name == name;
    const path_block item = came_along ? own->record : frisket_library_item(name);
    // For a missing item handle_lost_lib_item decides: when it returns true the step is passed
    // over and the script goes on.
    if (!area || (item.empty() && !handle_lost_lib_item(LibraryKind::Selections, name))) return false;
    return item.empty() || install_frisket(*area, read.offset, name, item, state.mapping ? &state : nullptr);
}

bool proc_frisket_body(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    path_body body;
    // The list needs the place of the first name, 2 bytes after the start for the length field. It
    // is taken before Read moves the channel on.
    const int32_t offset = mode == kListMode ? get_session_offset(channel) + 2 : 0;
    if (mode == kParseMode ? !body.Parse(cursor) : !body.Read(channel, *header)) return false;
    if (mode == kParseMode) body.Record(channel);
    if (mode == kPrintMode) body.Print();
    if (mode == kListMode) {
        // The length byte and the text, rounded up to an even size as Record does it: "ab" and
        // "abc" both take 4 bytes.
        const auto padded = [](const std::string& text) { return static_cast<int32_t>(text.size() + 2) & ~1; };
        add_sl_pascal_string(225, offset, padded(body.library));
        add_sl_pascal_string(375, offset + padded(body.library), padded(body.name));
    }
    if (mode != kPlayMode) return true;
    // Kept for a placing that follows, which then uses this very item even if the library has
    // another of that name.
    played_state(cursor).brought = std::make_shared<CarriedItem>(LibraryKind::Selections, body.name, body.data);
    return body.assure_frisket();
}

bool proc_frisket_library_change(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                 bool alternate) {
    Str255 name = {};
    if (!handle_fields(token_frisket_library_change, kLibraryField, name, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    const std::optional<FSSpec> file = beside_library(std::string(TextOf(name)));
    // The library in use is not opened again, so it is neither recorded nor shown anew. The script
    // only stops when beside_library refuses the name.
    if (file && TextOf(name) != frisket_file_name) open_frisket_file(*file);
    return file.has_value();
}

void CMDOpenSelectionsLib(const CMDParams&) { frisket_library_btn_proc(); }
