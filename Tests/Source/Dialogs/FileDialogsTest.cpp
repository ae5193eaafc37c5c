/*
 * Checks how file types and extensions are matched, how long names are cut, how a folder is
 * remembered, and what the open and save dialogs return. The plain functions are tried with tables
 * of cases. The dialogs run on a desktop in memory, over a temporary folder with three small
 * files, and start in that folder through a remembered directory. Their keys are queued before
 * each call, and the chosen file is compared by its full path.
 */
#include "Source/Dialogs/FileDialogs.h"
#include "Platform/Basics/FileTypes.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Tests/Basics/TestFolder.h"
#include "Tests/Platform/MemoryDesktop.h"

#include <fstream>

TEST(FileTypes, FollowTheExtension) {
    const std::tuple<const char*, OSType, OSType> names[] = {{"photo.JPEG", 0, 'JPEG'},
                                                             {"photo.jpg", '\?\?\?\?', 'JPEG'},
                                                             {"photo.gif", 'TIFF', 'TIFF'},
                                                             {"a.gradients", 0, 'KVGZ'},
                                                             {"none", 0, 0},
                                                             {"a.", 0, 0},
                                                             {"a.unknown", 7, 7}};
    for (const auto& [name, stored, expected] : names) {
        OSType type = stored;
        GetFileTypeFromExt(PStr(name), type);
        EXPECT_EQ(type, expected) << name;
    }
    // With true the long form of the extension is returned, with false the short one; a type
    // without an extension gives null.
    EXPECT_STREQ(GetExtFromFileType('KVGZ', true), "gradients");
    EXPECT_STREQ(GetExtFromFileType('KVGZ', false), "GRD");
    EXPECT_EQ(GetExtFromFileType('none', false), nullptr);
}

TEST(FileNames, KeepTheirExtensionWhenCut) {
    // The limit is 100 characters. 99 + 10 is too long, so nine are taken from the stem: 90 + 10.
    // An extension of 140 can't be kept whole, so that name is simply cut at its end. Folders
    // before the last slash don't count: the third path has 131 characters but a short name.
    const std::pair<std::string, std::string> names[] = {
        {std::string(99, 'n') + ".extension", std::string(90, 'n') + ".extension"},
        {"a." + std::string(140, 'n'), "a." + std::string(98, 'n')},
        {'/' + std::string(120, 'f') + "/short.tif", '/' + std::string(120, 'f') + "/short.tif"},
        {"short.tif", "short.tif"}};
    for (const auto& [typed, expected] : names) {
        std::string name = typed;
        LimitFileName(name);
        EXPECT_EQ(name, expected);
    }
}

class FileDialogs : public FolderTest {};

TEST_F(FileDialogs, RememberFoldersAcrossRuns) {
    SFDirectory directory, back;
    int16_t volume = 0;
    ASSERT_EQ(FolderFromPath(folder, &volume, &directory.folder), noErr);
    // SFDirectory holds the volume number with its sign turned, so it is negated on the way in and
    // again on the way out. The cast is needed because negation yields an int.
    directory.volume = static_cast<int16_t>(-volume);
    SavedDirectory saved;
    put_saved_directory(&directory, &saved);
    ASSERT_EQ(get_saved_directory(&back, &saved), noErr);
    EXPECT_EQ(PathFromParts(static_cast<int16_t>(-back.volume), back.folder, nullptr), folder);

    // A volume that can't be found is an error and leaves the volume at 0, whereas a
    // SavedDirectory that was never filled in is accepted.
    SetPascal(saved.volumeName, "gone:");
    EXPECT_NE(get_saved_directory(&back, &saved), noErr);
    EXPECT_EQ(back.volume, 0);
    saved = {};
    EXPECT_EQ(get_saved_directory(&back, &saved), noErr);
}

class Choosers : public MemoryDesktop {
protected:
    void SetUp() override {
        MemoryDesktop::SetUp();
        // One file has a .txt extension, one has none and one is a JPEG, so a dialog that filters
        // by type has something to leave out.
        for (const char* name : {"/a.txt", "/notes", "/photo.JPEG"})
            std::ofstream(folder + name) << "one line";
        int16_t volume = 0;
        ASSERT_EQ(FolderFromPath(folder, &volume, &remembered.folder), noErr);
        remembered.volume = static_cast<int16_t>(-volume);
    }

    // Declared before the reference below, which is bound to its path. Members are set up in the
    // order of declaration.
    const TemporaryFolder own;
    const std::string& folder = own.path;
    SFDirectory remembered;
    FSSpec file;
    OSType type = 0;
};

TEST_F(Choosers, OpenFilesByTheirExtension) {
    const OSType types[] = {'JPEG'};
    PlayInTurn({Key("\x1F", 0x7D), Key("\r", 0x24)}); // the first file that is listed
    // Just photo.JPEG fits the type asked for, so it is the first entry although two other names
    // sort before it. Its type is found by extension, as the file was written as plain text.
    ASSERT_TRUE(POpenFileDialog(&file, type, PStr("Open"), 1, types, nullptr, nullptr, &remembered));
    EXPECT_EQ(PathFromSpec(file), folder + "/photo.JPEG");
    EXPECT_EQ(type, OSType{'JPEG'});
    PlayInTurn({Key("\x1B", 0x35)});
    EXPECT_FALSE(POpenFileDialog(&file, type, PStr("Open"), 1, types, nullptr, nullptr, &remembered));
}

TEST_F(Choosers, SaveUnderANewName) {
    PlayInTurn({Key("\r", 0x24)});
    ASSERT_TRUE(PSaveFileDialog(&file, PStr("Save"), PStr("new.tif"), nullptr, nullptr, 'TIFF', &remembered));
    EXPECT_EQ(PathFromSpec(file), folder + "/new.tif");

    // Command-A selects the proposed name, so the hundred letters replace it, extension included.
    std::vector<HostInput> longest{Key("a", 0, cmdKey)};
    longest.insert(longest.end(), 100, Key("n"));
    longest.push_back(Key("\r", 0x24));
    PlayInTurn(longest);
    ASSERT_TRUE(PSaveFileDialog(&file, PStr("Save"), PStr("new.tif"), nullptr, nullptr, 'TIFF', &remembered));
    // The extension for 'TIFF' is added back within the limit of 100: 96 letters and the four
    // characters of .tif.
    EXPECT_EQ(PathFromSpec(file), folder + '/' + std::string(96, 'n') + ".tif") << "the extension counts";

    PlayInTurn({Key("a", 0, cmdKey), Key("b"), Key("."), Key("g"), Key("i"), Key("f"), Key("\r", 0x24)});
    ASSERT_TRUE(PSaveFileDialog(&file, PStr("Save"), PStr("new.tif"), nullptr, nullptr, 'TIFF', &remembered));
    // The type passed in decides: the typed .gif is replaced, not followed by a second extension.
    EXPECT_EQ(PathFromSpec(file), folder + "/b.tif") << "another kind's extension gives way";
}

TEST_F(Choosers, ReadTheTextThatWasChosen) {
    Str255 name;
    int16_t volume = 0;
    int32_t dirID = 0;
    PlayInTurn({Key("a"), Key("\r", 0x24)});
    // A successful start opens the chosen file. text_file_rest then reads what is left of it, and
    // text_file_end has to come last to finish the reading.
    ASSERT_EQ(text_file_start(name, volume, dirID, PStr("Open"), 'TEXT', &remembered, true), kTextFileRead);
    EXPECT_EQ(TextOf(name), "a.txt");
    EXPECT_EQ(text_file_rest(), "one line");
    text_file_end();
}
