/*
 * Saves documents into a temporary folder of their own and judges the result by what lies there
 * afterwards, by names and often by the colour of a file's first pixel. Tests of the fixture make
 * a canvas under one fixed name, write it through write_out_file and reopen it with the readers of
 * the native format. Trouble is staged from outside: a failing close, a full disk, missing
 * permissions, damaged files or a killed child process. The last test needs no folder and deals
 * with names and kinds of documents.
 */
#include "Source/FileIO/OpenAndSave.h"
#include "Platform/Basics/CoreFoundation.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Distortion/Mosaic.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/FileIO/Native/RiffFormat.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/Selections/Paths/PackedPaths.h"
#include "Tests/Basics/TestFolder.h"
#include "Tests/FullDisk.h"
#include "Tests/Source/Document/Support.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <fstream>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <thread>

// Servers may tell only when a file is closed that they had no room for what was copied into it.
static bool servers_are_full = false;
// Being defined in the program itself, this close is found before the one of the C library, which
// RTLD_NEXT then looks up once for all later calls.
extern "C" int close(int file) {
    static const auto close_it = reinterpret_cast<int (*)(int)>(dlsym(RTLD_NEXT, "close"));
    // The flags have to be read while the descriptor is still open. Only files opened for writing
    // alone and marked close-on-exec count as copies, so other descriptors close normally even
    // while the servers are full.
    const bool takes_copies = (fcntl(file, F_GETFL) & O_ACCMODE) == O_WRONLY && (fcntl(file, F_GETFD) & FD_CLOEXEC);
    const int result = close_it(file);
    if (!servers_are_full || !takes_copies) return result;
    errno = EDQUOT;
    return -1;
}

// Saving without anybody to answer questions: choosers end at once, and messages go to the log.
class Saving : public DocumentTest {
protected:
    Saving() {
        FSSpec texts;
        SpecFromPath(ShippedFile("Umbrane.rsrc"), &texts);
        FSpOpenResFile(&texts, fsRdPerm);
        NoAlerts = true;
    }
    ~Saving() override { NoAlerts = false; }

    // Each call gives another canvas for the same path, so that saving a second one goes over the
    // file of the first. A save_state of 1 is also what a file that was read whole gets; after
    // damage it is 0.
    canvas* Make(uint32_t color, int side = 300) {
        canvas* doc = Open(side, side, color);
        doc->setPathPOSIX(TQzStringUTF8::FromUTF8(folder));
        doc->setNameOnDisk(TQzStringUTF8::FromUTF8("Гавань.rif"));
        doc->save_state = 1;
        return doc;
    }
    static int16_t Save(canvas* doc, bool keep_backup = true) {
        return write_out_file(doc, true, true, keep_backup, false);
    }
    // A set takes the order of the directory out of the comparison, and a forgotten temporary file
    // shows up as one name too many.
    std::set<std::string> Names() const {
        std::set<std::string> names;
        for (const auto& entry : std::filesystem::directory_iterator(folder))
            names.insert(entry.path().filename());
        return names;
    }
    // Of the first pixel in the file of that name; -1 when it does not open whole.
    int64_t ColorIn(const std::string& name) {
        std::ifstream in(folder + name, std::ios::binary);
        canvas* doc = open_RIFF(in, nullptr, false, false);
        // The wider type keeps -1 apart from every 32-bit pixel, even one with all bits set. The
        // pixel is fetched before the document goes.
        const int64_t color = doc && !read_in_part ? int64_t{doc->color_plane->GetPixel(0, 0)} : -1;
        dispose_cruiser(doc);
        return color;
    }

    // Has to stand before folder, which is made from its path: members are initialised in the
    // order of declaration.
    const TemporaryFolder own;
    const std::string folder = own.path + '/';
};

TEST_F(Saving, KeepsTheFileBeforeAsOneBackup) {
    for (const uint32_t color : {0x111111, 0x222222, 0x333333})
        ASSERT_EQ(Save(Make(color)), 0);
    EXPECT_EQ(Names(), (std::set<std::string>{"Гавань.rif", "Гавань backup.rif"}));
    EXPECT_EQ(ColorIn("Гавань.rif"), 0x333333);
    EXPECT_EQ(ColorIn("Гавань backup.rif"), 0x222222);
}

TEST_F(Saving, LeavesAFileOfTheUsersThatIsCalledLikeABackup) {
    // Seven bytes, checked below. The second save therefore goes on to backup_001, and the third
    // uses that name again instead of taking 002.
    std::ofstream(folder + "Гавань backup.rif") << "by hand";
    for (const uint32_t color : {0x111111, 0x222222, 0x333333})
        ASSERT_EQ(Save(Make(color)), 0);
    EXPECT_EQ(Names(), (std::set<std::string>{"Гавань.rif", "Гавань backup.rif", "Гавань backup_001.rif"}));
    EXPECT_EQ(std::filesystem::file_size(folder + "Гавань backup.rif"), 7u);
    EXPECT_EQ(ColorIn("Гавань backup_001.rif"), 0x222222);
}

// Who saves last isn't always who has seen the last version: theirs is even as long as the program's own.
TEST_F(Saving, NeverTakesAwayWhatOthersHaveSaved) {
    const std::string path = folder + "Гавань.rif";
    for (const bool keep_backup : {true, false})
        for (const bool in_place : {true, false}) {
            ASSERT_EQ(Save(Make(0x111111), keep_backup), 0);
            std::this_thread::sleep_for(std::chrono::milliseconds(20)); // some clocks are coarse
            std::vector<uint8_t> theirs, kept;
            ReadFile(path, &theirs);
            // Gives 3, 2, 1 and 0 in the four rounds, so that their versions differ although the
            // folder is not emptied in between. The length stays the same, so size cannot tell the
            // file from the program's own.
            theirs.back() = static_cast<uint8_t>(2 * keep_backup + in_place);
            if (!in_place) std::filesystem::remove(path);
            std::ofstream(path, std::ios::binary)
                .write(reinterpret_cast<const char*>(theirs.data()), std::ssize(theirs));
            for (const uint32_t color : {0x222222, 0x333333, 0x444444})
                ASSERT_EQ(Save(Make(color), keep_backup), 0);
            EXPECT_EQ(ColorIn("Гавань.rif"), 0x444444);
            // Their version must survive exactly once, under whatever name, through three more
            // saves and even when no backup is wished for.
            EXPECT_EQ(std::ranges::count_if(Names(),
                                            [&](const std::string& name) {
                                                return ReadFile(folder + name, &kept) == noErr && kept == theirs;
                                            }),
                      1)
                << keep_backup << in_place;
        }
}

TEST_F(Saving, KeepsNoBackupWhereItsNameHasNoRoom) {
    canvas* doc = Make(0x111111);
    // 254 bytes, while common file systems allow 255 in a name, so " backup" cannot be added. The
    // first save has nothing to back up; the second has, and must still succeed.
    const std::string name = std::string(250, 'a') + ".rif";
    doc->setNameOnDisk(TQzStringUTF8::FromUTF8(name));
    for (int i = 0; i < 2; ++i)
        ASSERT_EQ(Save(doc), 0);
    EXPECT_EQ(Names(), std::set<std::string>{name});
}

TEST_F(Saving, PutsAChannelOnlyIntoATiffFileThatHasOne) {
    canvas* doc = Make(0x111111, 20);
    new_user_mask(doc, doc, nullptr);
    EXPECT_TRUE(keeps_channels(*doc));
    doc->setNameOnDisk(TQzStringUTF8::FromUTF8("label.tif"));
    doc->file_type->SetFileType(UmbrFileType::Tiff);
    EXPECT_FALSE(keeps_channels(*doc));
    // A TIFF document answers by its last write: true as the second argument puts the channel in,
    // and false takes it out again.
    for (const bool wished : {true, false}) {
        ASSERT_EQ(write_out_file(doc, wished, true, false, false), 0);
        EXPECT_EQ(keeps_channels(*doc), wished);
    }
}

TEST_F(Saving, LeavesTheOldFileAloneWhenItFails) {
    ASSERT_EQ(Save(Make(0x111111)), 0);
    canvas* doc = Make(0x222222);
    const auto old_is_there = [&] {
        EXPECT_EQ(doc->getNameOnDisk().UTF8(), "Гавань.rif");
        EXPECT_EQ(ColorIn("Гавань.rif"), 0x111111);
    };
    {
        const FullDisk disk(1000);
        EXPECT_NE(Save(doc), 0);
    }
    {
        const ScopedValue full(servers_are_full, true);
        EXPECT_NE(Save(doc), 0);
    }
    EXPECT_EQ(Names().size(), 1u);
    old_is_there();
    // Renaming another file over this one needs only rights to the folder, so the save must heed
    // the permission of the file itself.
    std::filesystem::permissions(folder + "Гавань.rif", std::filesystem::perms::owner_read);
    EXPECT_NE(Save(doc), 0);
    old_is_there();
}

TEST_F(Saving, DoesNotPutAPictureThatHasLostPaintInPlaceOfTheWholeOne) {
    ASSERT_EQ(Save(Make(0x111111)), 0);
    canvas* doc = Make(0x222222);
    const ScopedValue open(buffers, {doc});
    RIP_SetTempFileOverflow(true); // as when there was no room for all of it while it was written
    EXPECT_NE(Save(doc), 0);
    EXPECT_EQ(ColorIn("Гавань.rif"), 0x111111);
    EXPECT_EQ(Names().size(), 1u);
    EXPECT_EQ(doc->save_state, 0); // so Save asks for another name
    // The flag was set by hand above; the failed save itself must put it back.
    EXPECT_FALSE(RIP_GetTempFileOverflow());
}

TEST_F(Saving, GivesUpWhenNoTemporaryNameIsLeft) {
    canvas* doc = Make(0x111111);
    Str255 infix;
    GetIndString(infix, 4000, 1);
    for (int n = 1; n <= 999; ++n) {
        const std::string digits = std::to_string(n);
        // Pads to three digits, so 7 becomes 007. The files are new, unlike the hour-old one that
        // a later test expects to be cleared away.
        std::ofstream(folder + "Гавань" + UTF8FromPascal(infix) + std::string(3 - digits.size(), '0') + digits);
    }
    EXPECT_EQ(Save(doc), -1);
    EXPECT_EQ(Names().size(), 999u);
    EXPECT_EQ(doc->getNameOnDisk().UTF8(), "Гавань.rif");
}

TEST_F(Saving, LeavesAWholeFileWhenTheProgramIsKilled) {
    canvas* doc = Make(0x111111, 1000);
    ASSERT_EQ(Save(doc), 0);
    for (int run = 0; run < 8; ++run) {
        // The child saves without end until it is killed, after 10 ms in the first run and 59 ms
        // in the last, so that death can meet it at different steps. Odd runs keep a backup.
        const pid_t child = fork();
        if (child == 0)
            for (;;)
                Save(doc, run % 2 != 0);
        std::this_thread::sleep_for(std::chrono::milliseconds(10 + 7 * run));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        EXPECT_EQ(ColorIn("Гавань.rif"), 0x111111) << run;
    }
}

TEST_F(Saving, AsksForANewNameAfterDamage) {
    canvas* doc = Make(0x111111);
    AddLayer({10, 10, 200, 200}, 0x20304050);
    ASSERT_EQ(Save(doc), 0);
    const std::string path = folder + "Гавань.rif";
    FSSpec file;
    SpecFromPath(path, &file);
    // Gives -1 when the file does not open at all, as opposed to 0 when it opens with losses.
    const auto save_state = [&] {
        canvas* read = read_file(&file, {.although_open = true, .add_to_recent = false});
        const int state = read ? read->save_state : -1;
        dispose_cruiser(read);
        return state;
    };
    EXPECT_EQ(save_state(), 1);
    std::filesystem::resize_file(path, std::filesystem::file_size(path) - 700);
    EXPECT_EQ(save_state(), 0);
    std::filesystem::resize_file(path, 100);
    EXPECT_EQ(save_state(), -1);
}

TEST_F(Saving, KeepsWhoMayReadAndClearsAwayWhatAKilledSaveLeft) {
    namespace fs = std::filesystem;
    ASSERT_EQ(Save(Make(0x111111)), 0);
    const std::string path = folder + "Гавань.rif";
    fs::permissions(path, fs::perms(0640));
    // Where the file system has no user attributes this is false, and then none are expected in
    // the end.
    const bool has_attributes = setxattr(path.c_str(), "user.rating", "5", 1, 0) == 0;
    Str255 infix;
    GetIndString(infix, 4000, 1);
    const std::string left = folder + "Гавань" + UTF8FromPascal(infix) + "001";
    std::ofstream(left) << "half";
    fs::last_write_time(left, fs::file_time_type::clock::now() - std::chrono::hours(1));

    ASSERT_EQ(Save(Make(0x222222), false), 0);
    EXPECT_EQ(Names().size(), 1u);
    EXPECT_EQ(fs::status(path).permissions(), fs::perms(0640));
    EXPECT_EQ(getxattr(path.c_str(), "user.rating", nullptr, 0) == 1, has_attributes);
}

TEST_F(Saving, KeepsTheMosaicAndTurnsOldPathsIntoShapes) {
    init_shape_defaults();
    canvas* doc = Make(0x111111);
    const tile_boundary corners{{0, 0}, {9 << 16, 0}, {0, 7 << 16}};
    add_mosaic_tile(*doc, corners, corners, 0x123456);
    const std::unique_ptr<frisket> path(make_rectangle_frisket({10, 10, 50, 50}));
    auto old = std::make_unique<kept_records>();
    old->records.push_back({kPackedPaths, 0, "", pack_a_frisket(path.get(), false)});
    doc->attachment = std::move(old);
    ASSERT_EQ(Save(doc), 0);

    FSSpec file;
    SpecFromPath(folder + "Гавань.rif", &file);
    // The answer is also the number of shapes expected: 1 converts the path, 0 leaves it out. No
    // frisket remains either way.
    for (const int16_t reply : {1, 0}) {
        const ScopedValue answer(convert_paths_reply, reply);
        canvas* read = read_file(&file, {.although_open = true, .quiet = true, .add_to_recent = false});
        ASSERT_TRUE(read);
        EXPECT_EQ(countqueue(&read->children), reply);
        EXPECT_TRUE(emptyqueue(&read->friskets));
        ASSERT_EQ(countqueue(&read->mosaic_tiles), 1);
        EXPECT_EQ(static_cast<mosaic_tile*>(read->mosaic_tiles.next)->reach, corners);
        EXPECT_EQ(static_cast<mosaic_tile*>(read->mosaic_tiles.next)->attribute, 0x123456u);
        dispose_cruiser(read);
    }
}

TEST_F(Saving, FollowsLinks) {
    ASSERT_EQ(Save(Make(0x111111)), 0);
    std::filesystem::rename(folder + "Гавань.rif", folder + "real.rif");
    // The link is relative, so it is resolved in its own folder. Saving must write to its target
    // and name the backup after that.
    std::filesystem::create_symlink("real.rif", folder + "Гавань.rif");
    ASSERT_EQ(Save(Make(0x222222)), 0);
    EXPECT_TRUE(std::filesystem::is_symlink(folder + "Гавань.rif"));
    EXPECT_EQ(ColorIn("real.rif"), 0x222222);
    EXPECT_EQ(Names(), (std::set<std::string>{"Гавань.rif", "real.rif", "real backup.rif"}));
}

TEST(DocumentNames, CarryTheirKind) {
    // Case does not matter, and only the last ending is cut. A name that is all ending stays
    // whole, and an unknown ending such as .2 gives no kind but is cut all the same.
    const std::tuple<const char*, int16_t, const char*> names[] = {
        {"photo.JPEG", UmbrFileType::Jpeg, "photo"}, {"a.b.psd", UmbrFileType::Photoshop, "a.b"},
        {".rif", UmbrFileType::Riff, ".rif"},        {"v1.2", UmbrFileType::None, "v1"},
        {"plain", UmbrFileType::None, "plain"},
    };
    for (const auto& [text, kind, base] : names) {
        Str255 name;
        SetPascal(name, text);
        EXPECT_EQ(get_file_type(name), kind) << text;
        remove_extension(name);
        EXPECT_EQ(TextOf(name), base);
    }
    Str255 name;
    SetPascal(name, "pic");
    append_extension(name, UmbrFileType::Gif, false);
    EXPECT_EQ(TextOf(name), "pic.GIF");
    for (int16_t kind = 1; find_document_kind(kind); ++kind) {
        SetPascal(name, "pic");
        append_extension(name, kind, true);
        EXPECT_EQ(get_file_type(name), kind) << "no extension for " << find_document_kind(kind)->name;
    }
    std::ifstream entry(TEST_FOLDER "/../../../Tools/Install/umbrane.desktop");
    std::string types; // that file managers offer to open
    while (std::getline(entry, types) && !types.starts_with("MimeType=")) {
    }
    // Each type in that line ends with a semicolon, so their number has to match that of the
    // kinds.
    EXPECT_EQ(std::ranges::count(types, ';'), std::ssize(document_kinds())) << types;

    TQzStringUTF8 longer = TQzStringUTF8::FromUTF8("abcdefghij");
    // Of eight characters the dots take three; the other five are split into abc at the front and
    // ij at the end.
    shortenFileName(longer, 8);
    EXPECT_EQ(longer.UTF8(), "abc...ij");
}
