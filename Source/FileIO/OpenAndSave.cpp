/*
 * Reads documents from disk and writes them back. Opening goes from a path or the chooser past a
 * search of the open windows to a reader picked by file type, and the fresh document is then
 * adjusted before it is handed on. Saving asks about what the chosen format would drop, writes a
 * complete new file under a temporary name in the same folder and then moves it to the document's
 * name. The writer finds name, folder and kind in the document itself, so an attempt that doesn't
 * succeed has to put them back. Result codes tell the callers whether to finish, ask for another
 * name or kind, or give up.
 */
#include "Source/FileIO/OpenAndSave.h"
#include "Source/CanvasOps/SavedStateGuard.h"

#include "Platform/Basics/Mounts.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Exchange/Drag.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Colour/Mixer/MixerCommands.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/NozzleLayout.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Core/Signature.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/DocumentFile.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/BezierPaths.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/Backups.h"
#include "Source/FileIO/DocumentDialogs.h"
#include "Source/FileIO/FileTokens.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/FileIO/Native/CodedRows.h"
#include "Source/FileIO/Native/RiffFormat.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/Photoshop/PsdFormat.h"
#include "Source/FileIO/Printing/PrintLoop.h"
#include "Source/FileIO/RememberedFolders.h"
#include "Source/FileIO/SavedFile.h"
#include "Source/FileIO/Tiff/TiffReader.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Playback.h"
#include "Source/Shapes/TemporaryRasters.h"
#include "Source/Shell/DocumentMenus.h"
#include "Source/Shell/Failures.h"
#include "Source/Shell/FileCommands.h"
#include "Source/Shell/RecentDocuments.h"
#include "Source/Shell/Welcome/WelcomeDialog.h"
#include "Source/Text/TextPanel.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/Workspaces/Templates.h"
#include "Source/Workspaces/WorkspaceManager.h"
#include "Source/autopainting/Underpainting.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

#include <sys/stat.h>

// --- Opening

canvas* open_already(const std::string& path, const canvas* but) {
    // A name that can't be resolved, as when no file is there, is compared as it was given.
    const auto real = [](const std::string& name) {
        std::error_code error;
        const std::filesystem::path whole = std::filesystem::canonical(name, error);
        return error ? name : whole.string();
    };
    const std::string wanted = real(path);
    Mounts(true); // one may have come since
    // Where the case of letters doesn't matter, a file has several names without being linked.
    std::error_code none;
    // equivalent() also holds for two hard links to one file, and those are to count as different
    // files. It is therefore asked only when the link count is exactly 1; a failed count gives
    // another number and so rules it out, too.
    const bool has_one_name = std::filesystem::hard_link_count(path, none) == 1;
    const auto is_wanted = [&](const std::string& name) {
        if (LeadsAway(wanted, name)) return false; // two servers have no file in common
        return real(name) == wanted || (has_one_name && std::filesystem::equivalent(name, path, none));
    };
    // A frame stack is known by the path of the stack, not by the name of the frame that is shown.
    // Other documents count only while they have a saved state and an edit area, so a new picture
    // that merely bears the same name isn't found.
    const auto found = std::ranges::find_if(buffers, [&](const canvas* doc) {
        if (doc == but) return false;
        if (doc->frame_stack) return is_wanted(doc->frame_stack->path);
        return doc->save_state && doc->GetEditArea() && is_wanted(doc->getFullPathPOSIX().UTF8());
    });
    return found == buffers.end() ? nullptr : *found;
}

namespace {

// In the order in which the chooser names them: old pictures and movies last.
std::vector<OSType> document_types() {
    std::vector<OSType> types;
    for (const document_kind& kind : document_kinds())
        types.push_back(kind.type);
    // Stable, so that the other kinds keep their order: A, PICT, B becomes A, B, PICT, and the
    // frame stack then follows as the last.
    std::ranges::stable_partition(types, [](OSType type) { return type != 'PICT'; });
    types.push_back(kFrameStackType);
    return types;
}

// The nozzle chooser offers the native type alone and works in a folder of its own. For documents
// the chooser gets a copy of the folder, which is stored after a choice, so cancelling leaves
// folders.Open as it was.
bool ask_for_file(FSSpec* file, bool image_hose, const unsigned char* prompt, const OpenFurther& open_further) {
    SavedSFState& folders = *SavedSFState::GetInstance();
    const OSType native = UmbrFileType::sot2type(UmbrFileType::Riff);
    if (image_hose) return choose_documents({&native, 1}, folders.ImageHose, prompt, *file, open_further);
    SFDirectory folder = folders.FolderToOpen();
    if (!choose_documents(document_types(), folder, prompt, *file, open_further)) return false;
    folders.Open = folder;
    return true;
}

// Splits after the last slash: "/a/b.rif" gives "/a/" and "b.rif". The folder keeps its slash,
// because saving joins folder and name without adding one. Without a slash, npos + 1 wraps to 0,
// and the whole path becomes the name.
void name_after(canvas& doc, const std::string& path) {
    const size_t name = path.rfind('/') + 1;
    doc.setPathPOSIX(TQzStringUTF8::FromUTF8(path.substr(0, name)));
    doc.setNameOnDisk(TQzStringUTF8::FromUTF8(path.substr(name)));
}

// Compares each pixel with the very first one and stops at the first row that differs. XOR leaves
// the bits in which two pixels differ, and the mask drops those that aren't colour. A document
// without rows counts as of one colour.
bool is_of_one_colour(canvas& doc) {
    std::vector<uint32_t> row(static_cast<size_t>(doc.width));
    std::optional<uint32_t> first;
    for (int y = 0; y < doc.height; ++y) {
        doc.color_plane->pb_get(y, 0, doc.width, row.data());
        if (!first) first = row[0];
        if (std::ranges::any_of(row, [&](uint32_t pixel) { return (pixel ^ *first) & kColourBits; })) return false;
    }
    return true;
}

// Where the file names no layer to go on with: strokes on mere paper would lie hidden under the layers.
void choose_top_layer(canvas& doc) {
    const SavedStateGuard guard(&doc);
    // Walks the list from its end and stops at the first layer that isn't hidden; groups, shapes
    // and other items are passed over.
    CruiserIterator layers(&doc.children, false, false);
    cruiser* item = layers.prev_item();
    while (item && (item->kind != CruiserKind::Layer || item->is_hidden()))
        item = layers.prev_item();
    // When something is painted on the paper itself, no layer is chosen and the document stays as
    // the reader left it.
    if (!item || !is_of_one_colour(doc)) return;
    set_floating_picture(&doc, item);
    // In a closed group it would neither stand in the list nor move.
    while ((item = find_tightest_enclosing_group(&doc, item)) != &doc)
        item->open = true;
}

bool came_as_pixels(const std::string& path) { return path.find(kDroppedPictures) != path.npos; }

// The document, or null after a message.
canvas* read_document(const FSSpec& file, const read_options& options) {
    const std::string path = PathFromSpec(file);
    const AlertsAboutFile about(path);
    OSType type = 'PICT'; // whose reader takes pictures of any kind
    if (!came_as_pixels(path) && !get_cfs_type(&file, &type, options.report_errors)) return nullptr;
    // A frame stack leaves before the kinds are looked up: its first frame gets a name and its
    // resources, but none of the later steps for paths, resolution or save state.
    if (type == kFrameStackType) {
        canvas* frame = read_first_frame(file);
        if (!frame) return nullptr;
        name_after(*frame, path);
        std::vector<stored_record> none;
        read_resources(frame, &file, none);
        return frame;
    }
    const int16_t index = UmbrFileType::type2sot(type);
    const document_kind* kind = find_document_kind(index);
    constexpr int16_t kUnknownKind = 19, kPngIsPasted = 1936, kWebPIsPasted = 1980;
    // The comma shows the alert first and then yields null, an idiom that comes back below. PNG
    // and WebP have messages of their own instead of the one for an unknown kind.
    if (!kind)
        return stop_alert(type == 'PNGf' ? kPngIsPasted : type == 'WebP' ? kWebPIsPasted : kUnknownKind), nullptr;
    std::ifstream in(path, std::ios::binary);
    set_wait_cursor();
    // The flag outlives a single reading and decides about save_state further down, so what an
    // earlier file left in it must be cleared before the reader runs.
    read_in_part = false;
    canvas* doc = kind->read(in, {file, options.quiet, options.placing, options.report_errors});
    if (!doc) return nullptr;
    // For the native kind the paper colour that its reader set must stand, so white paper and the
    // separate resources are only for the others. The list of records is required by the call and
    // thrown away.
    if (std::vector<stored_record> none; index != UmbrFileType::Riff) {
        doc->paper_color = 0xFFFFFF;
        read_resources(doc, &file, none);
    }
    if (index == UmbrFileType::Photoshop) free_frisket_queue(&doc->friskets); // it has paths of its own
    // Until it is returned, the document belongs to this function, so each way out from here on
    // that returns null has to dispose of it first.
    if (!options.placing && !options.image_hose && !settle_stored_paths(*doc, options.quiet)) {
        dispose_cruiser(doc);
        return nullptr;
    }
    // A reader can come back with a document although the temporary file ran out of room on the
    // way. Such a picture is given up with the message about a full disk rather than shown.
    if (RIP_GetTempFileOverflow()) {
        dispose_cruiser(doc);
        return stop_alert(kDiskFullMessage), nullptr;
    }
    if (index == UmbrFileType::Photoshop && !options.placing) choose_top_layer(*doc);
    name_after(*doc, path);
    // A dropped picture becomes a native document, whatever kind of file it came in; others keep
    // the kind that they were read as, which Save then uses.
    doc->file_type->SetFileType(came_as_pixels(path) ? int16_t{UmbrFileType::Riff} : index);
    // A resolution of 0 or 0.1 is replaced by 72, while 0.5 is kept as it is.
    constexpr float kLeastResolution = 0.2f, kUsualResolution = 72;
    if (doc->resolution < kLeastResolution) doc->resolution = kUsualResolution;
    // The file of a document that lacks a part stays as it is: Save asks for another name.
    doc->save_state = !read_in_part;
    if (options.report_errors && !options.placing && !options.image_hose) tell_missing_fonts(*doc);
    return doc;
}

// Null has two meanings: the reading failed or was stopped, or the file was open already and its
// window has been brought forward. Nozzles, and callers that set although_open, skip that search
// and read the file again.
canvas* read_chosen(const FSSpec& file, const read_options& options) {
    if (canvas* doc = options.although_open || options.image_hose ? nullptr : open_already(PathFromSpec(file))) {
        make_buffer_active(doc);
        return nullptr;
    }
    const std::optional<FileVersion> version = version_on_disk(PathFromSpec(file)); // it may change while it is read
    canvas* doc = read_document(file, options);
    if (!doc) {
        // A reading that the user broke off says nothing against the file, so it stays among the
        // recent documents; one that failed is taken off the list.
        if (!aborted) remove_current_file_from_recent_documents_list();
        return nullptr;
    }
    // Only a document that goes on as this file needs the version for a later save. Nozzles,
    // placed pictures and second readings leave the record alone.
    if (!options.although_open && !options.image_hose && !options.placing)
        note_read_version(PathFromSpec(file), version);
    if (options.add_to_recent && !options.image_hose && !options.placing)
        add_file_to_recent_documents_list(file.vRefNum, file.parID, file.name);
    return doc;
}

} // namespace

// With a file given, no chooser appears. Otherwise one chosen file comes back as the result, and
// further ones are opened as windows of their own through the callback.
canvas* read_file(const FSSpec* given, const read_options& options, const unsigned char* prompt) {
    if (given) return read_chosen(*given, options);
    FSSpec file;
    std::optional<AlertsTogether> of_several;
    OpenFurther open_further;
    // The callback refers to locals of this function, so it may be called only until the function
    // returns. Left empty, as for nozzles or when nothing goes to the recent list, it gives the
    // chooser no way to open further files.
    if (options.add_to_recent && !options.image_hose)
        open_further = [&](const FSSpec& further) {
            if (!of_several) of_several.emplace();
            open_document(&further, true);
        };
    const bool chosen = ask_for_file(&file, options.image_hose, prompt, open_further);
    canvas* doc = chosen ? read_chosen(file, options) : nullptr;
    // Comes after the chosen file has been read, so that its messages are gathered with those of
    // the further ones. With a single file nothing was gathered, and its alerts appear at once.
    if (of_several) of_several->Tell();
    return doc;
}

bool choose_file(FSSpec* file, const unsigned char* prompt) { return ask_for_file(file, false, prompt, nullptr); }

// False doesn't always mean failure: it is also the answer when the chooser was cancelled or the
// file was already open and its window came forward.
bool open_file(const FSSpec* file, bool quiet, bool report_errors, bool add_to_recent) {
    canvas* doc = read_file(file, {.quiet = quiet, .report_errors = report_errors, .add_to_recent = add_to_recent});
    return doc && show_read_document(doc);
}

// A null reference, or one that can't be turned into a file, is passed on as null and so brings up
// the chooser.
bool open_file(const FSRef* ref, bool quiet, bool report_errors, bool add_to_recent) {
    FSSpec file;
    const bool known = ref && SpecFromPath(PathFromRef(*ref), &file) == noErr;
    return open_file(known ? &file : nullptr, quiet, report_errors, add_to_recent);
}

// Sorts a file that came from outside the program by its type: dropped pictures, workspaces and
// libraries go to their own loaders, the rest is opened or printed as a document. first_print is
// shared by a run of files and is cleared once one of them has gone through printing.
void auto_open_file(const FSRef* ref, bool print, bool skip_libraries, bool* first_print) {
    constexpr OSType kLibraries[] = {'KVWZ', 'KVPB', 'KVBL', 'KVPP', 'KVSE', 'K5SD', 'KVGZ', 'KVPF',
                                     'PATL', 'NOZL', 'PICD', 'MSWT', 'SCRT', 'PWS ', 'PCST'};
    FSSpec file;
    OSType type = 0;
    if (!ref || SpecFromPath(PathFromRef(*ref), &file) != noErr) return;
    dispose_welcome_screen();
    if (const std::string path = PathFromSpec(file); came_as_pixels(path))
        return void(open_template_with_path(path.c_str())); // without a name, so that it isn't saved there
    if (!get_cfs_type(&file, &type, true)) return;
    if (type == 'UWS ' && !print) return CWorkspaceManager::GetInstance()->ImportWorkspace(&file);
    if (std::ranges::find(kLibraries, type) != std::end(kLibraries)) {
        constexpr int16_t kNothingToPrint = 44;
        // The two kinds of mixer files come before the test of skip_libraries and are loaded in
        // spite of it; the flag holds back only the other libraries.
        if (print)
            stop_alert(kNothingToPrint);
        else if (type == 'MSWT' || type == 'SCRT')
            (type == 'MSWT' ? load_mixer_colors : load_mixer_scratch)(PathFromSpec(file));
        else if (!skip_libraries)
            open_library_file(type, file);
        return;
    }
    if (!print) return open_document(&file, true);
    // In force until the function returns, so it covers the reading as well as the printing, and
    // the former answer comes back on each way out.
    const ScopedValue left_out(convert_paths_reply, static_cast<int16_t>(PathsAnswer::drop)); // paths don't print
    if (!open_file(&file, true, true, true)) return;
    // Page setup is asked for once in a run. If the first file can't be opened, the flag is still
    // set and the next file asks instead.
    if (*first_print) page_setup(true);
    printloop(*first_print);
    close_file(false);
    *first_print = false;
}

// --- Saving

namespace {

constexpr int16_t kNames = 4000; // parts of names, a list of strings

std::string NamePart(int16_t index) {
    const std::string part = IndexedString(kNames, index);
    return part.empty() ? "~" : UTF8FromMacRoman(part); // never the document's own name
}

// symlink_status doesn't follow links, so a link that leads nowhere still counts as an existing
// name. So does a name that can't be examined, since only a clear "not found" makes it free.
bool exists(const std::string& path) {
    std::error_code error;
    return std::filesystem::symlink_status(path, error).type() != std::filesystem::file_type::not_found;
}

// A save that was killed leaves its file behind; one that runs keeps writing to it.
void delete_if_abandoned(const std::string& temporary) {
    constexpr std::chrono::minutes kLongestPause(15);
    std::error_code error;
    const auto written = std::filesystem::last_write_time(temporary, error);
    // A file last written 20 minutes ago is deleted, one written 5 minutes ago stays. When its
    // time can't be read, or lies in the future, it stays as well.
    if (!error && std::filesystem::file_time_type::clock::now() - written > kLongestPause) DeleteFile(temporary);
}

// The name in the folder that a new file can have until it is whole; empty when all are taken.
std::string temporary_name(const std::string& folder, const std::string& name) {
    constexpr int kLastNumber = 999;
    constexpr uint32_t kMostLetters = 100;
    const std::string infix = NamePart(1);
    TQzStringUTF8 base = TQzStringUTF8::FromUTF8(std::filesystem::path(name).stem().string());
    shortenFileName(base, kMostLetters);
    // The three extra places are for the number: 7 becomes "007", and as counting ends at 999, the
    // padding can't become negative.
    const std::string stem = name_with_room(folder, base.UTF8(), infix.size() + 3);
    std::string first_free;
    // Goes on past the first usable name so that other abandoned files are cleared as well, and
    // ends at the first number that nothing had taken. With 001 abandoned, 002 still being written
    // and 003 unused, 001 is deleted and becomes the answer, 002 stays, and the loop stops at 003.
    for (int n = 1; n <= kLastNumber; ++n) {
        const std::string digits = std::to_string(n);
        const std::string candidate = stem + infix + std::string(3 - digits.size(), '0') + digits;
        const bool taken = exists(folder + candidate);
        if (taken) delete_if_abandoned(folder + candidate);
        if (first_free.empty() && !exists(folder + candidate)) first_free = candidate;
        if (!taken) break;
    }
    return first_free;
}

// The new file takes the place of the old one in one step: at any moment the document's name stands for one of them,
// whole. The old one may stay beside it.
OSErr put_in_place(const std::string& fresh, const std::string& path, bool keep_backup) {
    std::error_code error;
    const std::filesystem::path linked = std::filesystem::canonical(path, error);
    // Nothing stands under that name yet, so there is nothing to back up and a plain move is
    // enough.
    if (error) return MoveFile(fresh, path);

    const std::string target = linked.string(); // a link goes on pointing to the file
    const std::optional<FileVersion> before = version_on_disk(target);
    std::string backup;
    // When the old file can't be set aside as asked, nothing is moved. The old file keeps its
    // place, and the caller deletes the new one.
    if (!keep_replaced_file(target, keep_backup, backup)) return dupFNErr;
    const OSErr failed = MoveFile(fresh, target); // another program may hold the file
    // After a failed move the backup goes back only if the name is empty or still has the file
    // from before. If another program has put a different file there meanwhile, that one isn't
    // overwritten.
    if (const auto now = version_on_disk(target); failed && (!now || now == before)) take_back_backup(backup, target);
    return failed;
}

// Looks at the items below the document, not at the document itself, so a caller who means the
// paper as well has to test it separately.
template <typename Test>
bool any_item(canvas& doc, Test test) {
    CruiserIterator items(&doc.children, false, true);
    while (cruiser* item = items.next_item())
        if (test(*item)) return true;
    return false;
}

// Shapes without paint stay paths.
bool becomes_image(cruiser& item) {
    const auto* path = dynamic_cast<const shape*>(&item);
    return path ? path->is_visible() : item.kind != CruiserKind::Layer && item.kind != CruiserKind::Group;
}

bool has_live_paint(cruiser& item) {
    const auto* p = dynamic_cast<picture*>(&item);
    return has_thick_paint(item) || (p && p->kind == CruiserKind::Layer && p->digital_wet && !p->digital_wet->AllDry());
}

// Opened again, the layer has another.
bool loses_its_method(cruiser& item) {
    // Sends the method to its Photoshop key and back again. If two methods share a key, only one
    // of them survives the way, and the other is reported here. Method 0 is left out.
    const auto* image = dynamic_cast<layer*>(&item);
    return image && image->method != 0 && psd_composite_method(psd_blend_key(*image)) != image->method;
}

// Other programs reckon these in another way.
bool has_own_formula(cruiser& item) {
    constexpr int16_t kOwnFormulas[] = {kCombineHue, kCombineSaturation, kCombineColor, kCombineLuminosity,
                                        kCombineSoftLight};
    const auto* image = dynamic_cast<layer*>(&item);
    return image && std::ranges::find(kOwnFormulas, image->method) != std::end(kOwnFormulas);
}

bool has_guides(const canvas& doc) {
    return doc.guides && !(emptyqueue(&doc.guides->vertical_guides) && emptyqueue(&doc.guides->horizontal_guides));
}

// Labels that name colours on the picture, and what was written about a layer; not what a nozzle says of itself.
bool has_notes(cruiser& item) {
    // The note is a Pascal string whose first byte is its length, so 0 there means that nothing
    // was written.
    const auto* p = dynamic_cast<picture*>(&item);
    const bool is_written = item.note && item.note[0] > 0 &&
                            !(p && get_structured_clone_info(TextOf(item.note.get()), p->height, p->width));
    return is_written || (p && !emptyqueue(&p->annotations));
}

// One level below the top is enough: however deep groups are nested, the outermost pair is a group
// at the top with a group as its direct member.
bool has_group_in_group(canvas& doc) {
    for (cruiser* item : listed<cruiser>(doc.children)) {
        if (item->kind != CruiserKind::Group) continue;
        for (const cruiser* member : listed<cruiser>(static_cast<cruiser_group*>(item)->children))
            if (member->kind == CruiserKind::Group) return true;
    }
    return false;
}

// What the format has no room for, as messages.
std::vector<int16_t> losses(canvas& doc, bool with_channels) {
    // The messages appear in the order in which they are added here. An empty list means that the
    // file can be written without a question, as is the case for the native kind.
    constexpr int16_t kLosesLayers = 336, kLosesMosaic = 542, kMakesImages = 1919, kLosesChannels = 1920,
                      kDriesPaint = 1921, kLosesGuides = 1922, kChangesMethods = 1923, kLosesNotes = 1926,
                      kOpensGroups = 1927, kLooksOtherElsewhere = 1928;
    const int16_t kind = doc.file_type->GetFileType();
    if (kind == UmbrFileType::Riff) return {};
    std::vector<int16_t> lost;
    const auto add = [&lost](int16_t message, bool is_lost) {
        if (is_lost) lost.push_back(message);
    };
    if (kind == UmbrFileType::Photoshop) {
        add(kMakesImages, any_item(doc, becomes_image));
        add(kChangesMethods, any_item(doc, loses_its_method));
        add(kLooksOtherElsewhere, any_item(doc, has_own_formula));
        add(kOpensGroups, has_group_in_group(doc));
    } else {
        // TIFF has room for one channel if the user wants it written, PICT for one in any case,
        // the other kinds for none. A TIFF with channels thus reports a loss from two masks on,
        // and without them from the first.
        const bool keeps_one_channel = kind == UmbrFileType::Tiff ? with_channels : kind == UmbrFileType::Pict;
        add(kLosesLayers, !emptyqueue(&doc.children));
        add(kLosesChannels, countqueue(&doc.user_masks) > (keeps_one_channel ? 1 : 0));
        add(kLosesGuides, has_guides(doc));
    }
    add(kDriesPaint, has_live_paint(doc) || any_item(doc, has_live_paint));
    add(kLosesMosaic, !emptyqueue(&doc.mosaic_tiles));
    add(kLosesNotes, has_notes(doc) || any_item(doc, has_notes));
    return lost;
}

bool merges_layers(canvas& doc) {
    const int16_t kind = doc.file_type->GetFileType();
    return kind != UmbrFileType::Riff && kind != UmbrFileType::Photoshop && !emptyqueue(&doc.children);
}

// One question for everything; kWritten when it may be lost.
int16_t accept_losses(canvas& doc, bool with_channels, bool is_kept) {
    constexpr int16_t kSaveOrNot = 146, kKeepLayers = 147, kSave = 148, kKeepOwnFile = 1934;
    const multiframe_file* movie = doc.frame_stack;
    if (movie && movie->document_is_lent && movie->layers_are_saved) return kWritten; // a picture has everything
    std::vector<int16_t> messages = losses(doc, with_channels);
    if (messages.empty()) return kWritten;
    // A frame stack whose layers are saved, or are still to be, gets no advice here to keep a file
    // of its own.
    const bool closing_offers = movie && (movie->layers_are_saved || has_unsaved_layers(doc)); // or it is done
    if (!is_kept && !closing_offers) messages.push_back(kKeepOwnFile);
    std::string text;
    for (const int16_t message : messages)
        text += (text.empty() ? "" : "\n\n") + message_text(message);
    ParamTextUTF8(0, text);
    const int16_t question = is_kept ? kSaveOrNot : merges_layers(doc) ? kKeepLayers : kSave;
    const int16_t answer = caution_alrt(question);
    if (answer == kStdCancelItemIndex) return kNotSavedYet;
    // The default button means opposite things. In kKeepLayers it keeps everything, so OK gives
    // true == true. In the other two questions it saves with the losses: OK gives true == false,
    // and the remaining button gives false == false, which keeps everything.
    const bool keeps_all = (answer == kStdOkItemIndex) == (question == kKeepLayers); // what Return does there
    if (keeps_all) return kNotToBeLost;
    return kWritten;
}

// Until its file is whole, a document has that file's name for the time being; and where the format knows no shapes,
// theirs are pixels. Both end also when the writer fails.
class DocumentBeingWritten {
public:
    DocumentBeingWritten(canvas& doc, const std::string& temporary) : doc_(doc), own_name_(doc.getNameOnDisk()) {
        name_being_saved = own_name_.UTF8();
        // The document's name has to be noted before the next step puts the temporary one in its
        // place.
        doc.setOriginalFileName(doc.getFileName());
        doc.setNameOnDisk(TQzStringUTF8::FromUTF8(temporary));
    }
    ~DocumentBeingWritten() {
        doc_.setNameOnDisk(own_name_);
        doc_.setOriginalFileName(TQzDynamicString());
        // A destructor must not let an exception out, least of all while a failing writer unwinds,
        // so the release runs inside failure_of.
        if (rendered_) failure_of([this] { release_all_shapes_temporary(&doc_); });
    }
    DocumentBeingWritten(const DocumentBeingWritten&) = delete;
    DocumentBeingWritten& operator=(const DocumentBeingWritten&) = delete;

    void RenderShapes() {
        // Set before the work begins: if rendering breaks off halfway, the destructor still
        // releases the shapes that were done.
        rendered_ = true;
        rasterize_all_shapes_temporary(&doc_, true);
    }

private:
    canvas& doc_;
    TQzStringUTF8 own_name_;
    bool rendered_ = false;
};

// The request has no path in it. The writer takes its target from the document's disk name, so the
// temporary name must stay in force until the writer has returned.
int16_t write_with(const document_kind& kind, const write_request& wishes, const std::string& temporary) {
    DocumentBeingWritten document(wishes.doc, temporary);
    if (kind.type != UmbrFileType::sot2type(UmbrFileType::Riff)) document.RenderShapes();
    return kind.write(wishes);
}

} // namespace

// A document from a frame stack isn't excepted from the search, so its picture can't be written
// over the very stack that it comes from.
bool refuse_file_of_another_window(const std::string& path, const canvas* own) {
    constexpr int16_t kOpenElsewhere = 1930;
    return open_already(path, own && own->frame_stack ? nullptr : own) &&
           (say_of_file(kOpenElsewhere, path.c_str()), true);
}

// Gives kWritten, the refusal from the question about losses, the writer's own code, or -1 when
// the file couldn't be made. The question comes before the paint is dried, so that refusing leaves
// the wet paint as it is.
int16_t write_out_file(canvas* doc, bool save_mask, bool with_resources, bool keep_backup, bool ask, Losses losses) {
    const document_kind* kind = find_document_kind(doc->file_type->GetFileType());
    const TQzStringUTF8 own_name = doc->getNameOnDisk();
    const std::string folder = doc->getPathPOSIX().UTF8(), path = folder + own_name.UTF8();
    if (refuse_file_of_another_window(path, doc) || !kind || !kind->write) return -1;
    if (with_resources && ask && losses != Losses::AreAccepted)
        if (const int16_t refused = accept_losses(*doc, save_mask, losses == Losses::AreKept)) return refused;
    set_wait_cursor();
    let_watercolour_dry(*doc);
    const std::string temporary = temporary_name(folder, own_name.UTF8());
    FSRef old;
    // A rename needs permission for the folder, not for the file that it replaces, so protection
    // of the old file has to be looked for here.
    const bool is_protected = RefFromPath(path, &old) == noErr && FSIsFileReadOnly(&old);
    if (temporary.empty() || is_protected) return say_not_created(folder, own_name.UTF8()), -1;

    // Fetched before write_with gives the document its temporary name, so that the request carries
    // the real one.
    const TQzDynamicString document_name = doc->getFileName();
    const write_request wishes{*doc, document_name, save_mask, with_resources, with_resources && ask};
    if (const int16_t result = write_with(*kind, wishes, temporary); result != kWritten) return result;
    // What was lost on the way is lost in the new file, too. The old one is worth more.
    if (exists(path) && tell_lost_paint()) return DeleteFile(folder + temporary), -1;

    if (put_in_place(folder + temporary, path, keep_backup) != noErr) {
        DeleteFile(folder + temporary);
        return say_not_created(folder, own_name.UTF8()), -1;
    }
    // Under its own name the file may tell its type by itself.
    if (FInfo info; GetFileInfo(path, &info) == noErr) {
        info.fdType = kind->type;
        info.fdCreator = kUmbraneSignature;
        SetFileInfo(path, info);
    }
    saved_rows::NoteInPlace(path);
    note_written_version(path);
    // This path now holds another picture, so documents that counted on it as their complete copy
    // must forget it.
    for (canvas* other : buffers)
        if (other != doc && other->kept_in == path) other->kept_in.clear();
    return kWritten;
}

SavingAttempt::SavingAttempt(canvas& document)
    : doc(document), name(doc.getNameOnDisk()), folder(doc.getPathPOSIX()), kind(doc.file_type->GetFileType()),
      uncompressed(doc.uncompressed), save_state(doc.save_state) {}

// Unless Succeeded was called, every way out brings back folder, name, kind and packing, so
// callers may simply return.
SavingAttempt::~SavingAttempt() {
    if (saved) return;
    doc.setPathPOSIX(folder);
    doc.setNameOnDisk(name);
    doc.file_type->SetFileType(kind);
    doc.uncompressed = uncompressed;
    // Both must hold: a state that was lost during the attempt isn't revived, and one that the
    // document didn't have before isn't gained.
    doc.save_state = save_state && doc.save_state; // which the attempt may have ended
}

// Kinds other than TIFF, and files on a volume that doesn't answer, count as keeping channels. A
// TIFF that can't be opened counts as having none. Answers is asked first, so that opening the
// file doesn't wait for a lost volume.
bool keeps_channels(const canvas& doc) {
    const std::string path = doc.getFullPathPOSIX().UTF8();
    if (doc.file_type->GetFileType() != UmbrFileType::Tiff || !Answers(path)) return true;
    std::ifstream file(path, std::ios::binary);
    return file && TIFF_has_channel(file);
}

// Two attempts are nested here. When save_as is cancelled, its own attempt goes back to the native
// kind and the offered name set here, and this outer one then to what the document had before. An
// empty offer keeps the present name.
bool save_keeping_everything(canvas& doc, const std::string& offered) {
    SavingAttempt attempt(doc);
    doc.file_type->SetFileType(UmbrFileType::Riff);
    if (exists(offered)) name_after(doc, offered);
    if (!save_as(&doc)) return false;
    attempt.Succeeded();
    return true;
}

// The file that has everything; empty once others have changed it since the export, or put another in its place.
static std::string still_kept_in(const canvas& doc) {
    if (!Answers(doc.kept_in)) return {};
    struct stat kept {};
    struct stat exported {};
    if (stat(doc.kept_in.c_str(), &kept) != 0) return {};
    if (stat(doc.getFullPathPOSIX().UTF8().c_str(), &exported) != 0) return {};
    const auto in_order = [](const timespec& time) { return std::pair(time.tv_sec, time.tv_nsec); };
    // A file that is moved here may have been written long ago, but this time is always new.
    return in_order(kept.st_ctim) <= in_order(exported.st_mtim) ? doc.kept_in : std::string();
}

// A photograph that was opened isn't to be written over, so the picture goes on as another file.
static bool go_on_in_file_with_layers(canvas& doc) {
    constexpr int16_t kStaysAsItWas = 377;
    const std::string before = doc.getNameOnDisk().UTF8();
    if (!save_keeping_everything(doc, still_kept_in(doc))) return false;
    if (const std::string now = doc.getNameOnDisk().UTF8(); now != before) show_hint(kStaysAsItWas, {now, before});
    return true;
}

bool spoils_templates(const canvas& doc) { return !global_pbs && holds_users_templates(doc.getPathPOSIX().UTF8()); }

// A picture that was saved as a template goes on being that file, and so does a template that was opened as a picture.
static int16_t ask_about_template(const canvas& doc) {
    // Gives kChange without asking when no template is at stake or this one was agreed to already.
    // Only one path is remembered, so agreeing to a second template makes the first one ask again.
    constexpr int16_t kQuestion = 144, kChange = 3;
    static std::string may_change; // the last one that was agreed to
    const std::string path = doc.getFullPathPOSIX().UTF8();
    if (may_change == path || !spoils_templates(doc)) return kChange;
    ParamTextUTF8(0, std::filesystem::path(path).stem().string());
    const int16_t answer = caution_alrt(kQuestion);
    if (answer == kChange) may_change = path;
    return answer;
}

// Writes to the document's present file if it has one, and otherwise turns to save_as. That is
// also the way out when the volume doesn't answer or the writing fails, so that the user can pick
// another place. False means that the document wasn't saved.
bool write_file(canvas* doc, bool forceSaveAs, bool saveMask, bool ask) {
    tell_lost_paint();
    if (forceSaveAs || !doc->save_state) return save_as(doc);
    // On a lost network it would wait for good, and all other pictures with it.
    if (const std::string path = doc->getFullPathPOSIX().UTF8(); !Answers(path))
        return say_of_file(kNoAnswer, path.c_str()), save_as(doc);
    const int16_t answer = ask_about_template(*doc);
    if (answer == kStdOkItemIndex) return save_as(doc);
    if (answer == kStdCancelItemIndex) return false;
    take_over_read_version(doc->getFullPathPOSIX().UTF8(), prefs.keep_backup);
    const int16_t result = write_out_file(doc, saveMask, true, prefs.keep_backup, ask);
    if (result == kWriteCancelled || result == kNotSavedYet) return false;
    // The user wants to keep everything, so the present file isn't written, and the picture is
    // saved as a native one instead.
    if (result == kNotToBeLost) return go_on_in_file_with_layers(*doc);
    if (result != kWritten) return save_as(doc);
    rec_save();
    return true;
}

// That has the picture as it is now, with everything; empty when there is none.
static std::string file_that_keeps(const canvas& doc) {
    // A changed picture has no such file, since whatever is on disk is older. A native document is
    // its own complete file; for other kinds it is the one remembered in kept_in.
    const std::string path = doc.getFullPathPOSIX().UTF8();
    if (!doc.save_state || doc.dirty || !Answers(path)) return {};
    if (doc.file_type->GetFileType() != UmbrFileType::Riff) return still_kept_in(doc);
    return exists(path) ? path : std::string();
}

// The lowest bit tells of the mask and the next of missing compression, so both at 1 give 3, to
// which the further flags are added. The values come from the globals, which must still be those
// of the file just written.
static void record_save_as(const canvas& doc, int16_t further_flags = 0) {
    Str255 path;
    if (FSSpec file; getCanvasFSSpec(&doc, &file) == noErr && filepath(file, path))
        rec_save_as(path, doc.file_type->GetFileType(),
                    static_cast<int16_t>(so_savemask | so_uncompressed << 1 | further_flags));
}

namespace {

// The file that was asked for, when its layers are to be kept in another: it is written, too, unless that one has taken
// its name, as it can without extensions.
struct MergedCopy {
    TQzStringUTF8 name, folder;
    int16_t kind, save_mask, uncompressed;

    explicit MergedCopy(const canvas& doc)
        : name(doc.getNameOnDisk()), folder(doc.getPathPOSIX()), kind(doc.file_type->GetFileType()),
          save_mask(so_savemask), uncompressed(so_uncompressed) {}

    void Write(canvas& doc) const {
        std::error_code error;
        const std::string path = folder.UTF8() + name.UTF8(), with_layers = doc.getFullPathPOSIX().UTF8();
        // Also false when the file doesn't exist yet, so a new copy is written.
        if (std::filesystem::equivalent(path, with_layers, error)) return;
        // Never told that it succeeded, so it always gives the document its layered file back,
        // even after the copy was written well.
        const SavingAttempt own_file(doc); // which it has again afterwards
        doc.setPathPOSIX(folder);
        doc.setNameOnDisk(name);
        doc.file_type->SetFileType(kind);
        doc.uncompressed = uncompressed;
        // record_save_as reads these globals, so for the copy they must have the values from when
        // it was asked for.
        const ScopedValue mask(so_savemask, save_mask), packing(so_uncompressed, uncompressed);
        if (write_out_file(&doc, save_mask, true, prefs.keep_backup, true, Losses::AreAccepted) == kWritten)
            record_save_as(doc, kMergedCopy);
    }
};

} // namespace

// Asks for a name and kind until a file is written or the user gives up. If "Sea.tif" is chosen
// but the layers are to be kept, merged remembers it and the next round proposes the native kind.
// Once "Sea.rif" is written, "Sea.tif" follows as a copy, and the document goes on as "Sea.rif".
bool save_as(canvas* doc) {
    std::optional<MergedCopy> merged;
    // Asked before the chooser changes the document's name and kind, from which the answer is
    // worked out.
    const std::string kept_in = file_that_keeps(*doc);
    const std::string own_file = doc->save_state ? doc->getFullPathPOSIX().UTF8() : std::string();
    SavingAttempt attempt(*doc);
    for (bool first = true; get_save_file(doc, first, merged ? own_file : std::string()); first = false) {
        ApplyUnderpainting();
        if (doc->getFullPathPOSIX().UTF8() == own_file) take_over_read_version(own_file, prefs.keep_backup);
        // Judged anew in each round, since the picture may have changed since the complete file
        // was found.
        const bool is_kept = !kept_in.empty() && !doc->dirty;
        const int16_t result = write_out_file(doc, so_savemask, true, prefs.keep_backup, true,
                                              is_kept ? Losses::AreKept : Losses::AreLastCopy);
        if (result == kWriteCancelled) break;
        // Who would rather not lose anything is offered the kind that keeps it.
        if (result == kNotToBeLost) {
            if (merges_layers(*doc)) merged.emplace(*doc);
            sot = UmbrFileType::Riff;
        }
        // A write that failed also leads back to the chooser, not out of the function.
        if (result != kWritten) continue;
        // The attempt and the save state are settled before the merged copy is written, because
        // that takes the document's state at this moment as the one to return to.
        attempt.Succeeded();
        doc->save_state = 1;
        doc->kept_in = is_kept ? kept_in : std::string();
        if (merged && !merges_layers(*doc)) merged->Write(*doc);
        record_save_as(*doc);
        return true;
    }
    return false;
}

// Cuts out the middle, so that beginning and end stay readable. With longest 10, last is 3 and
// first is 4: "abcdefghijklmn" becomes "abcd...lmn". A limit of 3 or less leaves no room beside
// the dots, and the name stays whole.
void shortenFileName(TQzStringUTF8& name, uint32_t longest) {
    constexpr uint32_t kDots = 3;
    if (name.Length() <= longest || longest <= kDots) return;
    const uint32_t last = (longest - kDots) / 2, first = longest - kDots - last;
    // The end must be copied before SetLength cuts it off the name.
    TQzStringUTF8 end = name;
    end.SubString(name.Length() - last, last);
    name.SetLength(first);
    name += TQzStringUTF8::FromUTF8("...") + end;
}
