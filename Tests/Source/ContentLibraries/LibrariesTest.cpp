/*
 * Exercises the libraries of papers, gradients, weaves and the other kinds on real files in a
 * temporary user folder. The fixture starts the brushes, the contents and the libraries in that
 * order; the tests then list, open, switch, damage, extend and restore libraries and look at what
 * is current afterwards. Much of that state is global, so a test that wants to see a change first
 * puts something else in its place. Shipped files are only read or copied; damage is done to the
 * copies.
 */
#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/BrushLibrary/BrushLooks.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/ContentLibraries/ImagePortfolio.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryListing.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/LibraryTokens.h"
#include "Source/ContentLibraries/PaperLibrary.h"
#include "Source/ContentLibraries/PaperRecord.h"
#include "Source/ContentLibraries/Weaving.h"
#include "Source/Core/ByteSwappers.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Scripting/RecordingSessions.h"
#include "Source/Scripting/ScriptLibrary.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shell/Commands/CustomCommands.h"
#include "Tests/FullDisk.h"
#include "Tests/Source/Workspaces/UserContent.h"
#include "Tests/Source/strokes/PaintingBrush.h"

#include <filesystem>
#include <random>

namespace {

using enum LibraryKind;

struct Shipped {
    LibraryKind kind;
    const char* file;
};
// The order matters: one test takes the first eight, so Lighting and Scripts have to stay at the
// end.
constexpr Shipped kShipped[] = {
    {Papers, "Umbrane.papers"},           {Gradients, "Umbrane.gradients"},
    {Weaves, "Umbrane.weaves"},           {Patterns, "Patterns/Umbrane.patterns"},
    {Nozzles, "Nozzles/Umbrane.nozzles"}, {Portfolio, "Umbrane.portfolio"},
    {Selections, "Umbrane.selections"},   {Looks, "Umbrane.looks"},
    {Lighting, "Umbrane Presets.rsrc"},   {Scripts, "Umbrane Scripts"},
};

class Libraries : public UserContent {
protected:
    Libraries() {
        // A static, so that these two steps run once for the program and not again for each test.
        static const bool ready = (InstallFlippers(), RIP_init());
        EXPECT_TRUE(ready);
        StartBrushes();
        EXPECT_EQ(Start(), noErr);
        EXPECT_EQ(contents().GetUmbraneKeys()->Open(PStr(ContentsManager::DefaultFileName(ContentType::Keys)),
                                                    ContentDomain::Application),
                  noErr);
        EXPECT_TRUE(init_papers());
        init_libraries();
    }
    static LibraryPlace PlaceOf(const std::string& path) { return LibraryPlace::of(SpecOf(path)); }
    // Makes an empty looks file in the test's folder, opens it as the library in use and returns
    // where it lies. The file gets the type of its kind when it is created.
    LibraryPlace OpenNewLooks() const {
        const FSSpec file = SpecOf(At("Own.looks"));
        FSpCreateResFile(&file, 'KVPC', get_library_ostype(Looks), 0);
        EXPECT_TRUE(open_brush_looks_file(LibraryPlace::of(file)));
        return LibraryPlace::of(file);
    }
};

} // namespace

TEST_F(Libraries, OfEveryKindShowTheirItemsBeforeTheyAreOpened) {
    for (const auto& [kind, file] : kShipped) {
        const std::vector<ListedItem> items = library_listing(kind, PlaceOf(ShippedFile(file)));
        EXPECT_FALSE(items.empty()) << file;
        // Scripts are excused because their items need no icon; for the other kinds the icon has
        // to be a readable picture.
        for (const ListedItem& item : items)
            EXPECT_TRUE(kind == Scripts || PicView(item.icon.get())) << file << ": " << item.name;
    }
}

TEST_F(Libraries, OfScriptsLeaveOutTheOneBeingRecorded) {
    const LibraryPlace place = PlaceOf(At("Own.scripts"));
    create_script_file(PStr(place.name), place.vRefNum, place.dirID);
    scr_file* file = open_script_file(PStr(place.name), place.vRefNum, place.dirID, fsRdWrPerm);
    ASSERT_TRUE(file);
    set_script_name(file, make_new_script_header(file), PStr("Done"));
    // The second script is marked as being recorded, so only "Done" may be listed.
    set_script_flags(file, make_new_script_header(file), kScriptBeingRecorded);
    const std::vector<ListedItem> items = library_listing(Scripts, place);
    ASSERT_EQ(items.size(), 1u);
    EXPECT_EQ(items[0].name, "Done");
    // Listing reads a file that is already open here, and must not close it under its owner.
    ASSERT_TRUE(is_open_script_file(file));
    close_script_file(file);
}

TEST_F(Libraries, HandedOverBecomeCurrentUnlessTheyAreDamaged) {
    for (const auto& [kind, file] : std::span(kShipped).first(8)) {
        const std::string name = "Other " + std::filesystem::path(file).filename().string();
        const OSType type = get_library_ostype(kind);
        ASSERT_EQ(CopyFile(ShippedFile(file), At(name)), noErr);
        EXPECT_TRUE(open_library_file(type, SpecOf(At(name)))) << name;
        // The damaged file is offered after the good copy, so the check of the current name below
        // also shows that a refusal leaves the good one in use.
        EXPECT_FALSE(open_library_file(type, SpecOf(Put("Bad " + name, "no library")))) << name;
        // For these two kinds only the answers of open_library_file are checked, not the current
        // name.
        if (kind == Selections || kind == Looks) continue;
        // The library in use of these two kinds is asked for through its open port, not through
        // current_library.
        const bool pair = kind == Patterns || kind == Nozzles;
        EXPECT_EQ(pair ? writable_user_port(kind)->name : current_library(kind).name, name);
    }
}

// An old library of looks has only the first kind of picture.
TEST_F(Libraries, OfLooksKeepTheOldPicturesBesideANewOne) {
    OpenNewLooks();
    const uint8_t drawn[] = {0, 0};
    int16_t id = -1;
    // Puts a picture in directly as a PICT resource, as the old libraries hold it, without going
    // through store_brush_look_picture.
    ASSERT_TRUE(add_resource(GetBrushLooksRsrcid(), 2, drawn, 'PICT', id, PStr("Old"), false));
    const OwnedHandle picture(make_new_pic(64, 65));
    ASSERT_TRUE(store_brush_look_picture(PStr("New"), picture.get()));
    // Both must be found: storing the new picture may not hide or remove the old one.
    for (const char* name : {"Old", "New"})
        EXPECT_TRUE(has_library_record(GetBrushLooksRsrcid(), 'PICT', name)) << name;
}

TEST_F(Libraries, TakeALookByItsButtonAlsoWhenTheListShowsIt) {
    initialize_scripts();
    const LibraryPlace looks = OpenNewLooks();
    Str255 name;
    SetPascal(name, "Chalky");
    // The look chooses a paper, so whether it was applied can be read from the current item of
    // Papers.
    const std::string script =
        Put("look.txt", "script_version_number version 3\ntexture \"Umbrane.papers\" \"Pastel Paper\"\n");
    ASSERT_TRUE(import_brush_look(name, script.c_str(), true));
    update_looks_selector();
    // The look is already the selected one before the button is used, which is the case that could
    // be mistaken for nothing to do.
    ASSERT_EQ(look_selector()->GetSelectedKey(), "Chalky");

    Tessary::Umbrane::Commands::CCmdSetBrushLook button(looks.name, "Chalky", "Chalky");
    // Goes to another paper first. Finding "Pastel Paper" afterwards then proves that the choice
    // applied the look, and that it was not still there from the time before.
    const auto sets_paper = [](auto choice) {
        goto_library_item(Papers, "Fine Linen");
        choice();
        return current_item_name(Papers) == "Pastel Paper";
    };
    EXPECT_TRUE(sets_paper([&] { button.Execute(); }));
    // The second time the button's look is already in use, and it must still be applied.
    EXPECT_TRUE(sets_paper([&] { button.Execute(); }));
    // Opening the library that is already open must apply its selected look as well.
    EXPECT_TRUE(sets_paper([&] { open_library_file(get_library_ostype(Looks), SpecOf(looks.path())); }));
}

TEST_F(Libraries, FromElsewhereNeedNoIcons) {
    ASSERT_EQ(CopyFile(ShippedFile("Umbrane.gradients"), At("Bare.gradients")), noErr);
    const LibraryPlace place = PlaceOf(At("Bare.gradients"));
    const size_t count = library_listing(Gradients, place).size();
    {
        const ResFileScope library(open_library_rsrc_file(place));
        // Index 1 is asked for each time because removing a resource moves the next one up.
        // RemoveResource takes the handle out of the file but does not free it, hence
        // DisposeHandle.
        while (const Handle icon = Get1IndResource('KVRI', 1)) {
            RemoveResource(icon);
            DisposeHandle(icon);
        }
        // Closing writes the removals to disk, so that the listing below reads a file without
        // icons.
        CloseResFile(CurResFile());
    }
    EXPECT_EQ(library_listing(Gradients, place).size(), count);
    ASSERT_TRUE(open_library_file(get_library_ostype(Gradients), SpecOf(place.path())));
    // The selector must show as many cells as the library had items with their icons, so none is
    // left out for lack of one.
    EXPECT_EQ(static_cast<size_t>(library_selector(Gradients).GetCellCount()), count);
}

TEST_F(Libraries, SurviveDamage) {
    // A fixed seed, so that a failure comes back in the same round with the same bytes.
    std::minstd_rand random(1);
    for (const auto& [kind, file] : kShipped) {
        std::vector<uint8_t> sound;
        ASSERT_EQ(ReadFile(ShippedFile(file), &sound), noErr);
        for (int round = 0; round < 8; ++round) {
            std::vector<uint8_t> bytes = sound;
            // Three writes out of four fall within the first 60000 bytes, or the whole file if it
            // is shorter; the fourth may fall anywhere.
            for (size_t i = 0; i < 400; ++i) // most of them where the records are
                bytes[random() % std::min<size_t>(bytes.size(), i % 4 ? 60000 : SIZE_MAX)] =
                    static_cast<uint8_t>(random());
            // Each kind and round has its own file, so no round meets the contents of the one
            // before.
            const std::string path = At(std::to_string(static_cast<int>(kind)) + '-' + std::to_string(round));
            ASSERT_EQ(ReplaceFileContents(path, bytes), noErr);
            const std::vector<ListedItem> items = library_listing(kind, PlaceOf(path));
            // Damage may lose items but must not make up new ones.
            EXPECT_LE(items.size(), library_listing(kind, PlaceOf(ShippedFile(file))).size());
            // Where the damaged file can still be switched to, each item listed is visited too, so
            // that its record is read and not only its name.
            if (unfiltered_library_list(kind) && switch_library(kind, PlaceOf(path)))
                for (const ListedItem& item : items)
                    goto_library_item(kind, item.name);
        }
    }
}

TEST_F(Libraries, TakeWhatAScriptBringsButOnlyIntoTheirFolder) {
    // Writes the given numbers and fills up with zeros to the full size. The second part of each
    // size is the pixels at four bytes each: 3 by 2 gives 24, and 2 by 2 gives 16.
    const auto flat = [](std::initializer_list<int> header, size_t size) {
        BigWriter out;
        for (const int value : header)
            out.Int(value);
        return out.Zeros(size - out.Size()).Release();
    };
    const std::pair<LibraryKind, std::vector<uint8_t>> bodies[] = {
        {Papers, pack_paper({2, 1, {10, 200}})},
        {Gradients, pack_ramp({.colors = {0x102030, 0x405060}})},
        {Weaves, pack_weaving(new_weaving())},
        {Patterns, flat({3, 2, 1}, 88 + 24)},
        {Nozzles, flat({2, 2, 1, 1, 1, 4, 1, 1}, 112 + 16)},
        {Portfolio, flat({2, 2}, 96 + 16)},
    };
    for (const auto& [kind, body] : bodies) {
        SCOPED_TRACE(get_library_item_str(kind));
        const std::string other = "Other " + get_library_item_str(kind);
        init_weaves();
        // The same item goes once into the library in use and once into one of another name, and
        // must be found in both.
        for (const std::string& library : {current_library(kind).name, other}) {
            EXPECT_TRUE(assure_library_item(kind, library, "Brought", body));
            EXPECT_EQ(find_library_item(kind, library, "Brought"), "Brought");
        }
        // The portfolio is excused from being gone to.
        EXPECT_TRUE(kind == Portfolio || goto_library_item(kind, "Brought"));
        // One byte too few must be refused, so a record cut short is not stored.
        EXPECT_FALSE(assure_library_item(kind, other, "Cut", std::span(body).first(body.size() - 1)));
        // A library name that leads out of the folder must be refused. The search below goes
        // through the whole test folder for a file that was made all the same.
        EXPECT_FALSE(assure_library_item(kind, "../Outside", "Brought", body));
    }
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder.c_str()))
        EXPECT_EQ(entry.path().filename().string().find("Outside"), std::string::npos) << entry;
}

TEST_F(Libraries, OfTheUserAreKeptWhenTheDefaultComesBack) {
    const auto kept = [](const std::string& library, const std::string& item) {
        return find_library_item(Gradients, library, item).has_value();
    };
    // Two rounds, because the second finds the name of the first backup taken and has to choose
    // another: "Previous Umbrane.gradients", then "Previous Umbrane 2.gradients".
    for (const std::string item : {"First", "Second"}) {
        ASSERT_TRUE(assure_library_item(Gradients, "Umbrane.gradients", item, pack_ramp({.colors = {7}})));
        EXPECT_TRUE(restore_default_library(Gradients));
        EXPECT_FALSE(kept("Umbrane.gradients", item));
    }
    // The library was just restored, so this third time leaves no backup, which the missing number
    // 3 shows at the end.
    EXPECT_TRUE(restore_default_library(Gradients)); // holds nothing of the user's
    EXPECT_TRUE(kept("Previous Umbrane.gradients", "First"));
    EXPECT_TRUE(kept("Previous Umbrane 2.gradients", "Second"));
    EXPECT_FALSE(current_library(Gradients).beside("Previous Umbrane 3.gradients").exists());
}

TEST_F(Libraries, ChosenOnAFullDiskLeaveTheOldOneInUse) {
    // The own items make the libraries differ from the shipped ones, so it can be seen afterwards
    // which of them is in use.
    ASSERT_TRUE(assure_library_item(Gradients, current_library(Gradients).name, "Own", pack_ramp({.colors = {7}})));
    ASSERT_TRUE(assure_library_item(Papers, grain_file_name, "Own", pack_paper({1, 1, {7}})));
    for (const LibraryKind kind : {Papers, Gradients}) {
        // Limits files to 1000 bytes for this pass only. Reading is not limited, so the library
        // can still be searched while the limit holds.
        const FullDisk full(1000);
        EXPECT_FALSE(restore_default_library(kind));
        EXPECT_TRUE(find_library_item(kind, current_library(kind).name, "Own"));
    }
}
