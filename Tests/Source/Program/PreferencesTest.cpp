/*
 * Checks how preferences, library paths, the grid, shape defaults, undo levels and presets survive
 * being stored as resources, and what the loaders make of old, short or damaged records. Before
 * each test the user's settings file is opened and made current, and the globals are cleared.
 * Stored and Store then work on single records in the byte order of the file, so a test can look
 * at what was written or plant a record before it calls the program's loader.
 */
#include "Source/Program/Preferences.h"
#include "Platform/Basics/CoreFoundation.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/Core/ByteSwappers.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/PresetStore.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/Shell/BrushTracking.h"
#include "Tests/Source/Workspaces/UserContent.h"
#include "Tests/Source/strokes/PaintingBrush.h"

#include <cstring>
#include <gtest/gtest.h>

namespace {

class Preferences : public UserContent {
protected:
    static void SetUpTestSuite() { InstallFlippers(); }
    void SetUp() override {
        ASSERT_EQ(Start(), noErr);
        ASSERT_EQ(contents().GetUmbraneSettings()->Open(PStr("Settings"), ContentDomain::User, 'KVST'), noErr);
        // Get1Resource in Stored searches the current resource file only, so the settings file has
        // to be that one.
        UseResFile(SettingsFile());
        // These globals outlive a test, so values from the one before would hide a loader that
        // sets nothing.
        prefs = {};
        prefs_libraries = {};
        init_shape_defaults();
    }

    // A record as it lies in the file, numbers big-endian.
    static std::vector<uint8_t> Stored(OSType type, int16_t id) {
        const Handle record = Get1Resource(type, id);
        if (!record) return {};
        // The bytes are copied before they are swapped, so the resource in memory keeps its native
        // order. A missing record gives an empty vector.
        std::vector<uint8_t> bytes(*record, *record + GetHandleSize(record));
        ByteSwapRecord(kNativeToStored, type, static_cast<int32_t>(bytes.size()), bytes.data());
        return bytes;
    }
    // Takes the bytes as the file would hold them and turns them to native order, as the resource
    // in memory has it. Storing the same type and ID again replaces the record, which the tests of
    // undo levels and shapes rely on.
    static void Store(OSType type, int16_t id, std::vector<uint8_t> bytes) {
        ByteSwapRecord(kStoredToNative, type, static_cast<int32_t>(bytes.size()), bytes.data());
        ASSERT_TRUE(
            add_resource(SettingsFile(), static_cast<int32_t>(bytes.size()), bytes.data(), type, id, PStr(""), true));
    }
    // Reads four bytes with the highest first: 00 01 40 00 becomes 0x00014000.
    static uint32_t At(const std::vector<uint8_t>& bytes, size_t offset) {
        return bytes[offset] << 24 | bytes[offset + 1] << 16 | bytes[offset + 2] << 8 | bytes[offset + 3];
    }
};

} // namespace

TEST_F(Preferences, AreWrittenWithTheirDefaultsWhenMissing) {
    // As another workspace has left them.
    global_grid_definition.spacing_x = 50;
    pscale = 1;
    get_BTST_resource();
    load_prefs();
    EXPECT_EQ(global_grid_definition.spacing_x, 12);
    EXPECT_EQ(pscale, kFixedOne);
    // No record was planted, so load_prefs itself must have written this one.
    const std::vector<uint8_t> record = Stored('VRMP', 2);
    ASSERT_EQ(record.size(), 712u);
    // The first byte is the version; a record with an 8 here is replaced in a later test.
    EXPECT_EQ(record[0], 9);
    EXPECT_EQ(At(record, 644), 0x00014000u);
    EXPECT_EQ(At(record, 656), std::bit_cast<uint32_t>(1.0f));
    EXPECT_EQ(At(record, 678), 0x002565AFu);
    EXPECT_EQ(At(record, 686), 80u);
}

TEST_F(Preferences, ComeBackAsTheyWereWritten) {
    load_prefs();
    // Each value differs from the one a start gives, so that none can come back right by chance.
    prefs.color_set_name = "Evening";
    prefs.scratch_volume = "Data";
    prefs.cursor_color = 0x123456;
    prefs.tracing_paper_on = prefs.preserve_transparency = true;
    prefs.auto_build_brush = false;
    prefs.palette_mode = 2;
    write_prefs_records();
    // Cleared so that what is compared below can only come from the file.
    prefs = {};
    load_prefs();
    EXPECT_EQ(prefs.color_set_name, "Evening");
    EXPECT_EQ(prefs.scratch_volume, "Data");
    EXPECT_EQ(prefs.cursor_color, 0x123456u);
    EXPECT_TRUE(prefs.tracing_paper_on);
    EXPECT_EQ(prefs.palette_mode, 2);
    // Each start begins with these.
    EXPECT_FALSE(prefs.preserve_transparency);
    EXPECT_TRUE(prefs.auto_build_brush);
}

TEST_F(Preferences, OfAnOldVersionGiveWayToDefaults) {
    // The length is that of a current record, so only the version in the first byte can make the
    // loader turn it down.
    std::vector<uint8_t> old(712);
    old[0] = 8;
    Store('VRMP', 2, old);
    load_prefs();
    EXPECT_EQ(prefs.brush_size_step, 1);
    EXPECT_EQ(Stored('VRMP', 2).at(0), 9);
}

TEST_F(Preferences, OfARecordThatHasGrownKeepTheirValues) {
    // The record ends with the colour, whose four bytes are 20 to 23 with the lowest last, so a 7
    // in byte 23 gives the colour 7. The perspective spacing has no bytes here and must get its
    // default of 100.
    std::vector<uint8_t> before_it_grew(24);
    before_it_grew[23] = 7; // the colour of lines
    Store('GRST', 1, before_it_grew);
    restore_grid_settings();
    EXPECT_EQ(global_grid_definition.line_color, 7u);
    EXPECT_EQ(global_grid_definition.persp_spacing, 100);
}

TEST_F(Preferences, KeepLibraryPathsOfAnyLength) {
    prefs_libraries.portfolio = "/short";
    // Longer than the 255 characters a Pascal string can hold.
    prefs_libraries.patterns = "/" + std::string(700, 'p');
    // A copy, since loading overwrites the global it would be compared with.
    const prefs_libs written = prefs_libraries;
    write_prefs_records();
    load_prefs_libs();
    EXPECT_EQ(prefs_libraries.portfolio, written.portfolio);
    EXPECT_EQ(prefs_libraries.patterns, written.patterns);
    EXPECT_EQ(prefs_libraries.selections, "");

    // A record that cannot be read as paths is removed from the file, and the paths read before
    // must not linger in the globals.
    Store('PLIB', 2, std::vector<uint8_t>(3597, 'x'));
    load_prefs_libs();
    EXPECT_EQ(prefs_libraries.portfolio, "");
    EXPECT_TRUE(Stored('PLIB', 2).empty());
}

TEST_F(Preferences, MendTheAttributesOfNewShapes) {
    std::vector<uint8_t> record(62);
    // Two numbers of six bits each lie across these bytes. 40 fills the upper six bits of the
    // first byte and 30 is split, two bits here and four in the next, which gives 0xA1 and 0xE0.
    record[4] = 40 << 2 | 30 >> 4; // both methods beyond the last, neither filled nor stroked
    record[5] = (30 & 15) << 4;
    record[27] = 7;
    Store('SHPF', 1, record);
    load_shape_prefs();
    // A shape that is neither filled nor stroked could not be seen, so the loader makes it a
    // filled one and keeps its colour.
    EXPECT_EQ(shape_defaults->flags, kCruiserFilled);
    EXPECT_EQ(shape_defaults->fill_color, 7u);

    // Those of another workspace, whose record is damaged, don't look like them.
    record.resize(40);
    Store('SHPF', 1, record);
    load_shape_prefs();
    EXPECT_EQ(shape_defaults->fill_color, 0u);
    EXPECT_EQ(shape_defaults->stroke_width, 3 * kFixedOne);
}

TEST_F(Preferences, OfAnOldEraserStillLetItTakeAllAtOnce) {
    StartBrushes();
    BrushDefinition old;
    old.dab_type = DabType::Eraser;
    old.pen_type = PenMethod::WetRemoveDensity;
    // The stored opacity must not reach the tool: the eraser has to work with 1, counted for the
    // stroke as a whole.
    old.opacity = 0.3f;
    std::stringstream text;
    old.save_to_XML(text, false);
    Store('SBBC', 4, {std::istreambuf_iterator<char>(text), {}});
    const auto eraser = MakeSubstitutedBrushTool(ToolNumber::Eraser);
    eraser->BeginTool(ToolNumber::Brush);
    const BrushDefinition& brush = *BrushSubstitution::instance().getSubstitution();
    EXPECT_EQ(brush.opacity, 1);
    EXPECT_TRUE(brush.opacity_is_of_stroke());
    // The substitution belongs to a shared instance, so the tool has to end what it began.
    eraser->EndTool(ToolNumber::Brush);
}

TEST_F(Preferences, LimitTheLevelsOfUndo) {
    // Without a record there are 32 levels, and a stored 40 or 0x80 gives 32 as well. The latter
    // is 128, or -128 if the byte is taken as signed. A 5 is within the range and is kept.
    EXPECT_EQ(load_undo_levels(), 32);
    Store('UNPR', 0, {40});
    EXPECT_EQ(load_undo_levels(), 32);
    Store('UNPR', 0, {0x80});
    EXPECT_EQ(load_undo_levels(), 32);
    Store('UNPR', 0, {5});
    EXPECT_EQ(load_undo_levels(), 5);
}

TEST_F(Preferences, PresetsOutliveASettingThatIsAddedBehindTheirs) {
    struct {
        int32_t size = 1, angle = 2;
    } settings;
    ASSERT_EQ(contents().GetUmbranePresets()->Open(PStr("Presets"), ContentDomain::User, 'KVST'), noErr);
    const int32_t stored[] = {10, 20, 30};
    // The settings take eight bytes. Four bytes hold the first number only and are accepted, six
    // cut a number in half, and twelve are more than the settings have, so "Damaged" and "Newer"
    // are not listed.
    for (const auto& [name, size] : {std::pair{"Older", 4}, {"Damaged", 6}, {"Whole", 8}, {"Newer", 12}}) {
        int16_t id = -1;
        ASSERT_TRUE(add_resource(PresetsFile(), size, stored, 'PGPS', id, PStr(name), false));
    }
    // The store is made while the settings hold their defaults 1 and 2, since an older preset gets
    // its missing values from them.
    PresetStore presets('PGPS', settings);
    EXPECT_EQ(presets.Names(), (std::vector<std::string>{"Older", "Whole"}));
    EXPECT_TRUE(presets.Load(1));
    EXPECT_EQ(settings.angle, 20);
    EXPECT_TRUE(presets.Load(0));
    EXPECT_EQ(settings.size, 10);
    // "Older" has no angle, so it goes back to the default 2 and does not keep the 20 that "Whole"
    // has just set.
    EXPECT_EQ(settings.angle, 2);
    contents().GetUmbranePresets()->Close();
}
