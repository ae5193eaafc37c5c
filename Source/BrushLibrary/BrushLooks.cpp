/*
 * Stores, lists and plays brush looks, each a recorded session with a small picture under the same
 * name. They live in a resource file, either the user's own or one chosen in its place;
 * GetBrushLooksRsrcid opens it when first needed and tells which one counts. choose_file switches
 * between them and clears the name of the current look. Changes only mark the selector as stale,
 * and the next look_selector call reads the file again. Choosing a look ends in set_brush_looks,
 * which plays its session.
 */
#include "Source/BrushLibrary/BrushLooks.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Process.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/UserFolders.h"
#include "Platform/Drawing/Images.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/ContentLibraries/LibraryBrowser.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/ContentLibraries/PreviousLibraries.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/FileDialogs.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Picture.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/FileIO/RememberedFolders.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Palettes/Lists/DropDownList.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/SharedMenus.h"
#include "Source/Scripting/LibraryDialog.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/RecordedDocuments.h"
#include "Source/Scripting/RecordedSettings.h"
#include "Source/Scripting/RecordingSessions.h"
#include "Source/Scripting/ScriptStore.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/Commands/CustomCommands.h"
#include "Source/Workspaces/ContentsManager.h"
#include "Source/Workspaces/WorkspaceElements.h"

#include <cstdlib>
#include <filesystem>

namespace {

constexpr ResType kPicture = 'PICT', kPic = 'PIKT';
constexpr OSType kText = 'TEXT';
constexpr int16_t kPreviewHeight = 64, kPreviewWidth = 65;
// Messages of string list 1.
constexpr int16_t kCannotOpen = 117, kImportPrompt = 54, kExportPrompt = 500, kKeepChanges = 501, kNoRectangle = 622,
                  kNotWritten = 900, kNoEditor = 908;

int16_t chosen_file = -1; // in place of the user's own
// Has a meaning only while chosen_file isn't -1; readers ask that first.
LibraryPlace chosen_place;
std::string cur_brush_look_name;

SFDirectory* text_folder() { return &SavedSFState::GetInstance()->Sessions; }

ContentsManager& contents() { return *ContentsManager::GetInstance(); }
std::string default_name() { return ContentsManager::DefaultFileName(ContentType::BrushLooks); }

// The user's own file is never held as the chosen one: its number is turned into -1. The file
// chosen before is closed, unless opening it again gave the same number. With own file 5 and
// chosen file 7, passing 5 closes 7 and leaves -1, while passing 7 closes nothing. The current
// name is cleared because it belongs to the file before.
void choose_file(int16_t file, const LibraryPlace& place = {}) {
    chosen_place = place;
    const int16_t own = contents().GetUmbraneLooks()->GetFRefNum();
    const int16_t previous = std::exchange(chosen_file, file == own ? int16_t{-1} : file);
    if (previous != -1 && previous != file) CloseResFile(previous);
    cur_brush_look_name.clear();
}

// --- Pictures

// A port over 32-bit pixels, current until the end of the scope.
class ScratchPort {
public:
    // If the offscreen world can't be made, world stays null and the earlier port stays current,
    // so whoever draws here has to look at world first.
    explicit ScratchPort(const Rect& bounds) {
        GetGWorld(&port, &device);
        if (NewGWorld(&world, 32, &bounds, nullptr, nullptr, 0) != noErr) return;
        SetGWorld(world, nullptr);
        EraseRect(&bounds);
    }
    // The earlier port comes back before the world is disposed of, since a world must not be the
    // current port when it goes.
    ~ScratchPort() {
        SetGWorld(port, device);
        if (world) DisposeGWorld(world);
    }
    GWorldPtr world = nullptr;

private:
    CGrafPtr port = nullptr;
    GDHandle device = nullptr;
};

// Each pixel is the mean of one of the picture, as it is seen, and four around it.
OwnedHandle make_brush_look_preview(canvas& doc) {
    const Rect area = doc.effect_rect;
    // Steps through the selection, one for each preview pixel. A selection 640 high and 650 wide
    // gives steps of 10 both ways and a radius of 3, so the pixel in row 2, column 1 is taken 20
    // below and 10 right of the corner. The radius follows the height alone; below a height of 192
    // it is 0 and all five samples fall on one pixel.
    const double down = RectHeightOf(area) / double{kPreviewHeight}, across = RectWidthOf(area) / double{kPreviewWidth};
    const int radius = static_cast<int>(down / 3);
    composite_start();
    OwnedHandle pic(make_new_pic(kPreviewHeight, kPreviewWidth));
    const PicView view(pic.get());
    for (int v = 0; v < view.height; ++v) {
        for (int h = 0; h < view.width; ++h) {
            const int y = area.top + static_cast<int>(v * down + 0.5),
                      x = area.left + static_cast<int>(h * across + 0.5);
            uint32_t red = 0, green = 0, blue = 0;
            for (const auto& [dy, dx] : {std::pair{0, 0}, {-radius, 0}, {radius, 0}, {0, -radius}, {0, radius}}) {
                uint32_t pixel = 0;
                // Clamping repeats the edge pixels for samples that fall outside the picture: at a
                // height of 1000, row 1002 is read as row 999.
                pb_get_composited(&doc, static_cast<int16_t>(std::clamp(y + dy, 0, doc.height - 1)),
                                  static_cast<int16_t>(std::clamp(x + dx, 0, doc.width - 1)), 1, &pixel, false);
                red += pixel >> 16 & 0xFF, green += pixel >> 8 & 0xFF, blue += pixel & 0xFF;
            }
            // A sum is at most 5 × 255 = 1275 and is divided before it is shifted, so no channel
            // spills into the next. The top byte stays 0.
            view.row(v)[h] = red / 5 << 16 | green / 5 << 8 | blue / 5;
        }
    }
    return pic;
}

// Null, after a message, unless a rectangle is selected.
OwnedHandle preview_of_selection() {
    canvas* doc = canvas::main_buffer;
    const effect_target selected = doc ? is_selection_effect(doc, true) : effect_target{};
    // The whole layer is a rectangle too, but it doesn't count as a selection here.
    if (selected.whole_rect && !selected.whole_layer) return make_brush_look_preview(*doc);
    stop_alert(kNoRectangle);
    return nullptr;
}

// The callers have stored the session by now, so the look becomes the current one even if its
// picture couldn't be written.
void save_brush_look(const unsigned char* name, Handle preview) {
    if (!store_brush_look_picture(name, preview)) stop_alert(kNotWritten);
    cur_brush_look_name = TextOf(name);
    update_looks_selector();
}

// --- The selector

class CLookSelector : public CDropDownListControl {
public:
    CLookSelector() {
        constexpr int16_t kSettings = 6;
        settings_id = kSettings;
    }

    // When the current look isn't among the cells that pass the filter, the name follows whatever
    // is selected instead. Only the name changes; nothing is played.
    void ResetData() override {
        selector_menu = hLookSelectorMenu;
        ListAll();
        ApplyFilter();
        if (!SelectByKey(cur_brush_look_name)) cur_brush_look_name = GetSelectedKey();
    }
    void ListAll() {
        const int16_t file = GetBrushLooksRsrcid();
        std::vector<std::unique_ptr<CellInfo>> looks;
        for (const LibraryEntry& look : library_entries(file, 'BLKS')) {
            OwnedHandle picture = brush_look_picture(file, look.name);
            const Handle icon = resize_pic(picture.get(), kIconSize, kIconSize);
            // resize_pic may hand back the very picture it was given. It is then duplicated,
            // because the cell keeps icon and preview separately and the preview is owned by its
            // own handle.
            looks.push_back(std::make_unique<CellInfo>(icon == picture.get() ? duplicate_pic(icon) : icon, look.name));
            looks.back()->preview_icon = std::move(picture);
        }
        SetCells(std::move(looks));
    }
    void OnSelectionChanged() override {
        set_brush_looks(GetSelectedKey());
        update_void_dispatcher(UpdateCategory::CurrentBrushLook, false);
    }
    // The command carries the library's file name along with the look's name, as the name alone
    // doesn't tell which file it is from.
    std::unique_ptr<Tessary::Umbrane::Commands::CCommand> GetCommand(int index) override {
        if (!GetCell(index)) return nullptr;
        return std::make_unique<Tessary::Umbrane::Commands::CCmdSetBrushLook>(GetBrushLooksFileName(), GetKey(index),
                                                                              GetDisplayName(index));
    }
    std::string GetWorkspaceClassName() const override { return "looks"; }
};

// True at first, so that the first look_selector call fills the list.
bool selector_is_stale = true;

// Null when no look is current or when its session isn't found.
std::unique_ptr<session_channel> open_current_look() {
    const int16_t look = has_brush_look() ? find_session(PStr(cur_brush_look_name), kBrushLookSession) : int16_t{-1};
    return std::unique_ptr<session_channel>(
        look < 0 ? nullptr : session_init(kResourceSession, look, kBrushLookSession, nullptr));
}

bool open_in_editor(const std::string& path) {
    FSRef file;
    const CFURLRef url = RefFromPath(path, &file) == noErr ? CFURLCreateFromFSRef(nullptr, &file) : nullptr;
    // Success means only that the desktop has taken the request; the editor may still be open long
    // after this returns.
    const bool opened = url && LSOpenCFURLRef(url, nullptr) == noErr;
    if (url) CFRelease(url);
    return opened;
}

} // namespace

// --- Files

int16_t GetBrushLooksRsrcid() {
    ResourceFile& looks = *contents().GetUmbraneLooks();
    // Until the contents manager is initialized nothing is opened and the result is -1. The user's
    // own file comes first, since choose_file compares with its number. If the remembered library
    // can't be opened, choose_file receives -1 and the user's own stays in use.
    if (looks.GetFRefNum() == -1 && contents().IsInitialized()) {
        looks.Open(PStr(default_name()), ContentDomain::User, 'KVBL');
        FSSpec file;
        const std::string& remembered = prefs_libraries.brush_looks;
        if (!remembered.empty() && SpecFromPath(remembered, &file) == noErr && LibraryPlace::of(file).exists())
            choose_file(open_library_rsrc_file(LibraryPlace::of(file)), LibraryPlace::of(file));
    }
    return chosen_file != -1 ? chosen_file : looks.GetFRefNum();
}

std::string GetBrushLooksFileName() {
    // Called for its effect: the first opening may bring in the remembered library and so change
    // the answer.
    GetBrushLooksRsrcid();
    return chosen_file != -1 ? chosen_place.name : default_name();
}

LibraryPlace chosen_brush_looks() { return chosen_file != -1 ? chosen_place : LibraryPlace{}; }

bool open_brush_looks_file(const LibraryPlace& file) {
    // Makes sure that the first opening is over. Otherwise a later call could still bring in the
    // remembered library and close the one chosen here.
    GetBrushLooksRsrcid();
    const int16_t opened = open_library_rsrc_file(file);
    if (opened == -1) {
        say_of_file(kCannotOpen, file.path().c_str());
        return false;
    }
    choose_file(opened, file);
    update_looks_selector();
    return true;
}

void forget_brush_looks_file() { choose_file(-1); }

// False only when the browser yields no file. A file that can't be opened still gives true, after
// its message, and the preference keeps its former value.
bool brush_looks_library_btn_proc() {
    FSSpec file;
    if (!library_browser(LibraryKind::Looks, file)) return false;
    if (!open_brush_looks_file(LibraryPlace::of(file))) return true;
    prefs_libraries.brush_looks = PathFromSpec(file);
    look_selector()->OnSelectionChanged();
    return true;
}

bool brush_looks_library_default_proc() {
    const LibraryPlace shipped = library_in(ContentDomain::Resources, default_name());
    // The chosen library is closed and its preference cleared before the user's own is replaced.
    // This holds even if the replacing fails, so the selector is refreshed in both cases.
    choose_file(-1);
    prefs_libraries.brush_looks.clear();
    const bool restored = replace_user_library(*contents().GetUmbraneLooks(), default_name(), shipped);
    if (!restored) library_alert(LibraryMessage::NotCreated);
    update_looks_selector();
    look_selector()->OnSelectionChanged();
    return restored;
}

OwnedHandle PICT_to_PIKT(std::span<const uint8_t> record) {
    const Rect bounds{0, 0, kPreviewHeight, kPreviewWidth};
    Handle copy = nullptr;
    // PtrToHand copies the record into a handle, because DrawPicture needs one; the copy is freed
    // on every way out.
    if (record.empty() || PtrToHand(record.data(), &copy, static_cast<int32_t>(record.size())) != noErr) return nullptr;
    const OwnedHandle picture(copy);
    OwnedHandle pic(make_new_pic(kPreviewHeight, kPreviewWidth));
    const ScratchPort port(bounds);
    // DrawPicture scales the drawing to the bounds, whatever its own size, and draws into the
    // current port. That is why the scratch port has to be set up before this.
    if (!pic || !port.world || DrawPicture(reinterpret_cast<PicHandle>(copy), &bounds) != noErr) return nullptr;
    const PixMapHandle map = make_pic_pixmap(pic.get());
    CopyBits(GetPortBitMapForCopyBits(port.world), reinterpret_cast<BitMap*>(*map), &bounds, &bounds, srcCopy, nullptr);
    free_pic_pixmap(map);
    return pic;
}

OwnedHandle brush_look_picture(int16_t file, const std::string& name) {
    const std::vector<uint8_t> record = library_record(file, kPic, name);
    // The drawing is used only when there is no pixel record at all. A damaged pixel record gives
    // null and not the drawing.
    if (record.empty()) return PICT_to_PIKT(library_record(file, kPicture, name));
    BigReader in(record);
    const Rect bounds = in.GetRect();
    const int64_t height = RectHeightOf(bounds), width = RectWidthOf(bounds);
    // The 8 bytes of the rectangle are read by now, and four for each pixel must be left: 16,640
    // for a picture of 64 by 65. The product is taken in 64 bits, as large bounds in a damaged
    // record would overflow 32.
    if (height < 1 || width < 1 || height * width * 4 > static_cast<int64_t>(in.Left())) return nullptr;
    OwnedHandle pic(make_new_pic(static_cast<int16_t>(height), static_cast<int16_t>(width)));
    for (uint32_t& pixel : PicView(pic.get()).all())
        pixel = in.UInt();
    return pic;
}

// The two pictures of a look go by one number. Old files have looks with only one of them.
static int16_t fresh_picture_id(int16_t file) {
    const ResFileScope looks(file);
    // With loading off, Get1Resource still tells whether a resource exists, but doesn't read its
    // data.
    const ResLoadScope numbers_only(false);
    // Unique1ID looks at one type only, so the search goes on until the number is free for both.
    // If 200 is free as a pixel picture but taken by a drawing, 201 is tried next.
    int16_t id = Unique1ID(kPic);
    while (Get1Resource(kPic, id) || Get1Resource(kPicture, id))
        ++id;
    return id;
}

bool store_brush_look_picture(const unsigned char* name, Handle pic) {
    const PicView view(pic);
    const Rect bounds = view.bounds();
    // The record is a rectangle of four 16-bit numbers and then the pixels, all big-endian. Top
    // and left stay 0 from the vector's initialization; bottom goes to byte 4, right to byte 6,
    // and the first pixel to byte 8. brush_look_picture reads the same layout.
    std::vector<uint8_t> record(sizeof(Rect) + view.all().size_bytes());
    PutBig<int16_t>(&record[4], bounds.bottom);
    PutBig<int16_t>(&record[6], bounds.right);
    for (size_t at = sizeof(Rect); const uint32_t pixel : view.all())
        PutBig<uint32_t>(&record[std::exchange(at, at + 4)], pixel);

    const int16_t file = GetBrushLooksRsrcid();
    int16_t id = fresh_picture_id(file);
    if (!view || !add_resource(file, static_cast<int32_t>(record.size()), record.data(), kPic, id, name, true))
        return false;
    const ScratchPort port(bounds);
    // What is drawn between OpenPicture and ClosePicture is recorded into the picture, which
    // becomes the second form of the look.
    auto picture = reinterpret_cast<Handle>(OpenPicture(&bounds));
    draw_pic(pic, bounds);
    ClosePicture();
    const bool stored = picture && add_resource(file, picture, kPicture, id, name, true);
    // Once added, the handle belongs to the resource file and must not be disposed of here. If
    // only this second step fails, the result is false although the pixel record is already in the
    // file.
    if (picture && !stored) DisposeHandle(picture);
    UpdateResFile(file);
    return stored;
}

// --- Choosing

CDropDownListControl* look_selector() {
    static auto* selector = new CLookSelector; // stays to the end, since windows point to it
    // The flag is cleared before the reset, so a call that comes back here during it doesn't start
    // another.
    if (std::exchange(selector_is_stale, false)) selector->ResetData();
    return selector;
}

std::unique_ptr<CDropDownListControl> unfiltered_look_list() {
    auto list = std::make_unique<CLookSelector>();
    // ListAll instead of ResetData: that one would apply the filter and could change the name of
    // the current look.
    list->ListAll();
    return list;
}

// Reads nothing itself, so several changes in a row cost one reading when the selector is next
// asked for.
void update_looks_selector() {
    selector_is_stale = true;
    update_void_dispatcher(UpdateCategory::CurrentBrushLook, false);
}

bool has_brush_look() { return !cur_brush_look_name.empty(); }

void goto_brush_look_by_key(const std::string& name) {
    // Selecting a cell doesn't play the look; that takes the explicit call. An unknown name does
    // nothing.
    if (look_selector()->SelectByKey(name)) look_selector()->OnSelectionChanged();
}

void set_brush_look_by_index(int16_t index) {
    // Counts from 0 among the cells of the selector, which leaves out what the filter hides. An
    // index outside them is ignored.
    if (index >= 0 && index < look_selector()->GetCellCount()) goto_brush_look_by_key(look_selector()->GetKey(index));
}

bool set_brush_looks(const std::string& name) {
    const int16_t look = find_session(PStr(name), kBrushLookSession);
    // An unknown name leaves the current look as it was.
    if (look < 0) return false;
    cur_brush_look_name = name;
    bool played = false;
    {
        // While the session plays, its steps must not be recorded as the user's own. The braces
        // end the pause and restore both settings before recording is asked about below.
        const RecordingPause pause;
        const ScopedValue no_frames(save_frames_on_playback, false), cloned(cloned_picture_stays, true);
        played = playback_session(look, kBrushLookSession);
    }
    if (is_recording()) {
        // A running recording gets the state that the look has led to, in place of the steps that
        // were played.
        record_state_stuff();
        rec_clone_source(); // the pattern has taken its place
    }
    return played;
}

// --- Commands

void new_look() {
    Str255 name = {};
    int16_t id = 0;
    // The preview comes first, so without a selected rectangle the user isn't asked to record
    // anything.
    if (const OwnedHandle preview = preview_of_selection(); preview && record_brush_look(name, &id))
        save_brush_look(name, preview.get());
}

void import_look() {
    const OwnedHandle preview = preview_of_selection();
    FSSpec file;
    OSType type = kText;
    const PStr prompt(message_text(kImportPrompt));
    if (!preview || !POpenFileDialog(&file, type, prompt, 1, &kText, nullptr, nullptr, text_folder())) return;
    Str255 name;
    SetPascal(name, TextOf(file.name));
    // The file's name without its extension becomes the look's name: Chalk.txt is imported as
    // Chalk.
    remove_extension(name);
    if (!import_brush_look(name, PathFromSpec(file).c_str(), false)) return;
    save_brush_look(name, preview.get());
    // save_brush_look has just set this name, so the order of the two calls matters.
    set_brush_looks(cur_brush_look_name);
}

void export_look() {
    if (const auto look = open_current_look())
        save_as_text(*look, item_name(LibraryKind::Looks, cur_brush_look_name), kExportPrompt);
}

// The text lies in a folder of its own, so that nobody else can put one in its place.
void edit_look() {
    std::error_code ignored;
    std::string folder = SystemTemporaryFolder() + "/umbrane-look-XXXXXX";
    const auto look = open_current_look();
    // The session is tested first, so that no folder is made without a current look. mkdtemp
    // replaces the six X in the string itself, which is why the path is put together only
    // afterwards.
    if (!look || !mkdtemp(folder.data())) return;
    const std::string path = folder + "/EditLook.txt";
    if (!export_session(*look, path.c_str()))
        stop_alert(kNotWritten);
    else if (!open_in_editor(path))
        stop_alert(kNoEditor);
    else if (stop_cancel_alert(kKeepChanges) == 1 &&
             import_session(path.c_str(), PStr(cur_brush_look_name), kBrushLookSession))
        set_brush_looks(cur_brush_look_name);
    // Reached after failures too, so the text never outlasts the command unless the removal itself
    // fails.
    std::filesystem::remove_all(folder, ignored);
}

void CMDNewLook(const CMDParams&) { new_look(); }
void CMDImportLook(const CMDParams&) { import_look(); }
void CMDExportLook(const CMDParams&) { export_look(); }
void CMDEditLook(const CMDParams&) { edit_look(); }
void CMDOpenBrushLooksLibrary(const CMDParams&) { brush_looks_library_btn_proc(); }
void CMDOpenDefaultBrushLooksLibrary(const CMDParams&) {
    if (may_restore_default_library(LibraryKind::Looks)) brush_looks_library_default_proc();
}
