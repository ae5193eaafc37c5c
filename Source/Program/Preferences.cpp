/*
 * Keeps the general preferences, the library paths and the shape settings in global structs and
 * moves them to and from fixed-size records of the settings file. For the first and the last, a
 * Visit function gives each field its offset, and the same list serves reading and writing, so the
 * two agree. load_prefs and load_shape_prefs store defaults when there is no record, then hand the
 * values on to the raster library and to the default shape. Quitting writes the general
 * preferences and libraries together with settings from other parts of the program, and reports
 * whether the file took them.
 */
#include "Source/Program/Preferences.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/ChosenItems.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/FileIO/RememberedFolders.h"
#include "Source/Palettes/InfoPalette.h"
#include "Source/Palettes/Lists/ThumbnailLists.h"
#include "Source/Palettes/PackedPalettes.h"
#include "Source/Program/SettingsRecords.h"
#include "Source/Scripting/Controls.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/Text/TextPanel.h"
#include "Source/Workspaces/ContentsManager.h"

#include <unistd.h>

// Until load_prefs has run, this holds the struct's initial values, in which the library names are
// empty.
prefs_record prefs;
prefs_libs prefs_libraries;
shapes_prefs shapes_preferences;

namespace {

constexpr size_t kPrefsSize = 712;
// Seven library slots of 514 bytes: 7 * 514 = 3598.
constexpr size_t kLibrariesSize = 3598;
constexpr size_t kLibrarySlot = 514;
constexpr size_t kShapesSize = 62;
constexpr int16_t kGeneralRecords = 2;
constexpr int16_t kShapeRecord = 1;
constexpr int kOldestVersion = 9;

// --- The layouts: each field with its place, for reading and for writing.

template <class Record, class Field>
constexpr void VisitPrefs(Record& p, Field field) {
    // The offsets are the file's format, so moving one would misread the records that users
    // already have. A string comes with the size of its slot: the paper library takes 64 bytes
    // from 4, and the next field starts at 68.
    field(0, p.version);
    field(1, p.flags);
    field(2, p.cursor_index);
    field(4, p.paper_library, 64);
    field(68, p.spare_word);
    field(70, p.pick_up_underlying_color);
    field(388, p.brush_library, 64);
    field(452, p.selection_library, 64);
    field(516, p.portfolio_library, 64);
    field(580, p.color_set_name, 64);
    field(644, p.zoom_step);
    field(648, p.units);
    field(650, p.format_word);
    field(652, p.commit_without_asking);
    field(653, p.tool_tips);
    field(654, p.auto_build_brush);
    field(656, p.brush_size_step);
    field(660, p.brush_ghost);
    field(661, p.enhanced_brush_ghost);
    field(662, p.auto_select_layer);
    field(663, p.preserve_transparency);
    field(664, p.foreground_hsv);
    field(668, p.background_hsv);
    field(676, p.quick_clone_options);
    field(678, p.foreground_color);
    field(682, p.background_color);
    field(686, p.memory_usage);
    field(690, p.cursor_style);
    field(692, p.cursor_color);
    field(696, p.show_welcome);
    field(697, p.welcome_first_visit);
    field(698, p.artists_page);
    field(700, p.tracing_paper_opacity);
    field(704, p.color_management);
    field(705, p.background_window);
    field(706, p.tutorial_page);
    field(708, p.keep_backup);
    field(709, p.tracing_paper_on);
    field(710, p.palette_mode);
}
// A full Str255 takes 256 bytes, from 132 up to 388, where the brush library begins. VisitPrefs
// leaves it out, so PackPrefs and load_prefs each handle it in a step of their own.
constexpr size_t kScratchVolume = 132; // length-prefixed
static_assert(FieldsFit<prefs_record>(kPrefsSize, NumbersOf('VRMP'), [](auto field) {
    prefs_record p;
    VisitPrefs(p, field);
    field(kScratchVolume, p.scratch_volume, sizeof(Str255));
}));

template <class Record, class Field>
constexpr void VisitShapes(Record& s, Field field) {
    field(0, s.tool_flags);
    field(4, s.default_flags);
    field(8, s.path_color);
    field(12, s.selected_point_color);
    field(16, s.wing_color);
    field(20, s.spare_long);
    field(24, s.fill_color);
    field(28, s.stroke_color);
    field(32, s.fill_opacity);
    field(36, s.stroke_opacity);
    field(40, s.miter_limit);
    field(44, s.stroke_width);
    field(48, s.flatness);
    field(50, s.cap);
    field(52, s.join);
    field(54, s.spare_word);
    field(56, s.snap_distance);
    field(60, s.snap_hidden);
}
static_assert(FieldsFit<shapes_prefs>(kShapesSize, NumbersOf('SHPF'), [](auto field) {
    shapes_prefs s;
    VisitShapes(s, field);
}));

// The order here is the order in the file: the first path lies at 0, the second at 514, and so on,
// and long paths are numbered alike. Swapping two entries would give each library the other's
// stored path.
template <class Libraries>
auto LibrarySlots(Libraries& l) {
    return std::array{&l.portfolio, &l.selections, &l.brush_looks, &l.gradients, &l.weaves, &l.nozzles, &l.patterns};
}
// Paths too long for their slot stand in records of their own, numbered from 1 as the slots are.
constexpr ResType kLongPath = 'PLBX';

} // namespace

int16_t SettingsFile() { return ContentsManager::GetInstance()->GetUmbraneSettings()->GetFRefNum(); }

// --- General preferences

prefs_record default_prefs() {
    constexpr auto DefaultFileName = ContentsManager::DefaultFileName;
    prefs_record fresh;
    fresh.brush_library = DefaultFileName(ContentType::BrushLibrary);
    fresh.paper_library = DefaultFileName(ContentType::Papers);
    fresh.selection_library = DefaultFileName(ContentType::Selections);
    fresh.portfolio_library = DefaultFileName(ContentType::ImagePortfolio);
    fresh.color_set_name = DefaultFileName(ContentType::ColorSet);
    // The scratch disk starts out as the default volume.
    Str255 volume = {};
    HGetVol(volume, nullptr, nullptr);
    fresh.scratch_volume = TextOf(volume);
    return fresh;
}

namespace {

std::array<uint8_t, kPrefsSize> PackPrefs(const prefs_record& p) {
    std::array<uint8_t, kPrefsSize> record{};
    VisitPrefs(p, FieldWriter{record.data()});
    SetPascal(record.data() + kScratchVolume, p.scratch_volume);
    return record;
}

void WritePrefs() { WriteRecord('VRMP', kGeneralRecords, PackPrefs(prefs)); }

} // namespace

// Packs the values it is given and leaves the global prefs alone.
bool store_prefs(const prefs_record& values, int16_t file) {
    int16_t id = kGeneralRecords;
    return add_resource(file, kPrefsSize, PackPrefs(values).data(), 'VRMP', id, PStr(""), true);
}

namespace {

// Where the user may write on the chosen disk; empty for the system's own place.
std::string ScratchFolder() {
    const std::vector<VolumeInfo> volumes = MountedVolumes();
    // The preference holds the disk's name in Mac Roman, so the mounted names are converted for
    // the comparison.
    const auto chosen = std::ranges::find(volumes, prefs.scratch_volume,
                                          [](const VolumeInfo& volume) { return MacRomanFromUTF8(volume.name); });
    // A disk that is no longer mounted gives the same empty answer as the first volume.
    if (chosen == volumes.end() || chosen == volumes.begin()) return {};
    const char* user = std::getenv("USER");
    // The first folder that can be written to wins: the top of the disk, its tmp, then one named
    // after the user. Without USER the last try is tmp again.
    for (const std::string& folder : {chosen->path, chosen->path + "/tmp", chosen->path + '/' + (user ? user : "tmp")})
        if (access(folder.c_str(), W_OK) == 0) return folder;
    return {};
}

} // namespace

void hand_prefs_to_raster_library() {
    IRIP& raster = *RIP_instance();
    raster.SetSystemPreferences(reinterpret_cast<const char*>(static_cast<ConstStr255Param>(PStr(ScratchFolder()))));
    raster.SetPhysicalMemoryUsage(static_cast<int>(prefs.memory_usage));
    Str255 name;
    GetIndString(name, 3, 16);
    raster.SetTempFileName(name);
}

void load_prefs() {
    const std::vector<uint8_t> record = LoadRecord('VRMP', kGeneralRecords, kPrefsSize);
    // The version byte is taken as signed, so 200 becomes -56 and, like 8, leads to the defaults.
    if (!record.empty() && static_cast<int8_t>(record[0]) >= kOldestVersion) {
        VisitPrefs(prefs, FieldReader{record.data()});
        prefs.scratch_volume = TextOf(record.data() + kScratchVolume);
        if (prefs.scratch_volume.empty()) prefs.scratch_volume = default_prefs().scratch_volume;
        // These three override what the record held, so a saved value of theirs does not last
        // beyond the next loading.
        prefs.format_word = 1;
        prefs.preserve_transparency = false;
        prefs.auto_build_brush = true;
    } else {
        prefs = default_prefs();
        // Stored at once, so that the next start finds a record of the present version.
        WritePrefs();
    }
    // Has to follow the loading, as it reads the scratch disk and the memory share from prefs.
    hand_prefs_to_raster_library();
    restore_grid_settings();
}

// --- Libraries

void load_prefs_libs() {
    // Cleared first, so that without a record all paths are empty and the shipped libraries serve.
    prefs_libraries = {};
    const std::vector<uint8_t> record = LoadRecord('PLIB', kGeneralRecords, kLibrariesSize);
    if (record.empty()) return;
    // Get1Resource searches just the current resource file, so the settings file has to be current
    // for the long paths.
    const ResFileScope settings(SettingsFile());
    int16_t slot = 0;
    for (std::string* path : LibrarySlots(prefs_libraries)) {
        FieldReader{record.data()}(slot * kLibrarySlot, *path, kLibrarySlot);
        ++slot;
        // A path of 512 bytes and its end mark take 513 and leave room, so it is complete. One of
        // 513 fills the slot and may have been cut, so its own record is looked for; without that
        // record the slot's text stays.
        if (path->size() + 1 < kLibrarySlot) continue;
        if (const Handle whole = Get1Resource(kLongPath, slot)) path->assign(*whole, GetHandleSize(whole));
    }
}

static void WriteLibraries() {
    std::array<uint8_t, kLibrariesSize> record{};
    int16_t slot = 0;
    for (const std::string* path : LibrarySlots(std::as_const(prefs_libraries))) {
        FieldWriter{record.data()}(slot * kLibrarySlot, *path, kLibrarySlot);
        ++slot;
        // The same test as in load_prefs_libs, and the two must change together. The record of an
        // earlier long path may stay behind when a short one follows; it does no harm, because the
        // reader looks for it only when the slot is full.
        if (path->size() + 1 >= kLibrarySlot)
            WriteRecord(kLongPath, slot, {reinterpret_cast<const uint8_t*>(path->data()), path->size()});
    }
    WriteRecord('PLIB', kGeneralRecords, record);
}

void write_prefs_records() {
    const ResUpdateScope together;
    WritePrefs();
    WriteLibraries();
    store_chosen_items();
    save_grid_settings();
}

// --- Shapes

void save_shape_prefs() {
    std::array<uint8_t, kShapesSize> record{};
    VisitShapes(std::as_const(shapes_preferences), FieldWriter{record.data()});
    WriteRecord('SHPF', kShapeRecord, record);
}

namespace {

void SetDefaultShape(const shapes_prefs& p) {
    shape& s = *shape_defaults;
    s.flags = p.default_flags;
    s.keep_known_methods();
    // With neither fill nor stroke a new shape would show nothing, so it gets a fill.
    if (!s.is_filled() && !s.is_stroked()) s.flags |= kCruiserFilled;
    s.fill_color = p.fill_color;
    s.stroke_color = p.stroke_color;
    // Cuts to the low 16 bits: 0xFFFFFFFF becomes 0xFFFF.
    s.fill_opacity = static_cast<uint16_t>(p.fill_opacity);
    s.stroke_opacity = static_cast<uint16_t>(p.stroke_opacity);
    // Both share one byte, the join in the upper four bits: join 1 with cap 2 gives 0x12.
    s.cap_join = static_cast<uint8_t>(p.join << 4 | p.cap);
    s.miter_limit = p.miter_limit;
    s.stroke_width = p.stroke_width;
    s.flatness = p.flatness;
}

} // namespace

void load_shape_prefs() {
    shapes_preferences = {};
    // The struct starts with 0 for both. Round ends and corners count when there is no record, and
    // are then saved with the other defaults; a record overwrites them.
    shapes_preferences.cap = kRoundCap;
    shapes_preferences.join = kRoundJoin;
    const std::vector<uint8_t> record = LoadRecord('SHPF', kShapeRecord, kShapesSize);
    if (record.empty())
        save_shape_prefs();
    else
        VisitShapes(shapes_preferences, FieldReader{record.data()});
    SetDefaultShape(shapes_preferences);
    begin_shapes_as_stored();
}

// --- Undo levels, and quitting

int16_t load_undo_levels() {
    const std::vector<uint8_t> record = LoadRecord('UNPR', 0, 1);
    // A stored 0, or a number above the limit, gives the full number of levels rather than the
    // nearest valid one.
    return record.empty() || record[0] < 1 || record[0] > kMostUndoLevels ? kMostUndoLevels : int16_t{record[0]};
}

static void WriteSettings() {
    const ResUpdateScope together;
    save_interface_data(2, "Palette Default Locations", 'PLOC');
    CThumbListSettings::GetThumbListSettings()->WriteSettings();
    // One byte is enough for the limit, and load_undo_levels reads just that byte.
    const auto levels = static_cast<uint8_t>(undo_levels());
    WriteRecord('UNPR', 0, {&levels, 1}, "Undo Max Level");
    update_color_prefs();
    save_chosen_script();
    save_text_choice();
    store_colours_of_new_shapes();
    save_info_choices();
    write_prefs_records();
    const ResFileScope settings(SettingsFile());
    SavedSFState::GetInstance()->SaveLocations();
}

bool write_quit_data() {
    WriteSettings();
    UpdateResFile(SettingsFile()); // what has failed is still waiting
    // Asked right after the update, since a further resource call would replace the error.
    return ResError() == noErr;
}
