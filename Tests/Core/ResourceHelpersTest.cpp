/*
 * Runs the helpers for resource files, line-wise text, plain files, folders and name sorting
 * against real files in a test folder. The fixture turns the folder's path into the volume and
 * folder number that nearly all helpers take. Each test writes through one route and reads back
 * through another, often from the raw bytes on disk. The text reader and the name comparison keep
 * shared state, so they need their start call or their array first.
 */
#include "Source/Core/ResourceHelpers.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/ByteSwappers.h"
#include "Source/Core/Queue.h"
#include "Tests/Core/CoreFolder.h"

#include <gtest/gtest.h>

namespace {

// A place for files named by volume, folder number and length-prefixed name.
class ResourceHelpers : public CoreFolder {
protected:
    // A fatal failure here keeps the test body from running with a volume and folder number of 0.
    void SetUp() override { ASSERT_EQ(FolderFromPath(folder, &volume, &folderID), noErr); }

    int16_t volume = 0;
    int32_t folderID = 0;
};

} // namespace

TEST_F(ResourceHelpers, KeepRecordsInNativeOrder) {
    InstallFlippers();
    const int16_t before = CurResFile();
    ASSERT_EQ(create_resource_file(PStr("settings"), volume, folderID, 'KVST', 'KVPC', true, nullptr), noErr);
    const int16_t file = open_resource_file(volume, folderID, PStr("settings"), fsRdWrPerm, true, false);
    ASSERT_NE(file, -1);

    // Four different bytes, so that a swapped order cannot go unnoticed.
    const int32_t number = 0x01020304;
    int16_t id = -1;
    // The id goes in as -1 and comes back as the number chosen for the new resource. Later calls
    // use that id.
    EXPECT_TRUE(add_resource(file, 4, &number, 'LONG', id, PStr("first"), false));
    EXPECT_GE(id, 0);
    const int32_t other = 77;
    // The last argument permits replacing. With false a taken id is refused and the first value
    // stays.
    EXPECT_FALSE(add_resource(file, 4, &other, 'LONG', id, PStr("second"), false));
    int32_t value = 0;
    Str255 name;
    EXPECT_TRUE(read_resource(file, 4, &value, 'LONG', id, name));
    EXPECT_EQ(value, number);
    EXPECT_EQ(TextOf(name), "first");
    EXPECT_TRUE(add_resource(file, 4, &other, 'LONG', id, PStr("second"), true));
    // The 100 is only an upper limit. The resource has 4 bytes, and value has room for no more.
    EXPECT_TRUE(read_resource(file, 100, &value, 'LONG', PStr("second")));
    EXPECT_EQ(value, 77);
    // Replacing changed the name along with the data, so the old name finds nothing and the count
    // below stays at 1.
    EXPECT_FALSE(read_resource(file, 4, &value, 'LONG', PStr("first")));
    EXPECT_FALSE(read_resource(-1, 4, &value, 'LONG', id) || add_resource(-1, 4, &other, 'LONG', id, nullptr, true));
    EXPECT_EQ(count_resources(file, 'LONG'), 1);
    CloseResFile(file);
    // On disk the length 4 comes first, then 77 as 0x4D in the last byte, both big-endian. The
    // explicit 8 is needed because the literal contains zeros.
    EXPECT_NE(Read("settings").find(std::string("\0\0\0\4\0\0\0\x4D", 8)), std::string::npos);
    EXPECT_EQ(CurResFile(), before);

    // What cannot be written leaves the old resource in place.
    const int16_t locked = open_resource_file(volume, folderID, PStr("settings"), fsRdPerm, true, false);
    EXPECT_FALSE(add_resource(locked, 4, &number, 'LONG', id, PStr("third"), true));
    EXPECT_TRUE(read_resource(locked, 4, &value, 'LONG', id, name));
    EXPECT_EQ(value, 77);
    EXPECT_EQ(TextOf(name), "second");
    CloseResFile(locked);
}

TEST_F(ResourceHelpers, ReadTextLineByLine) {
    Write("text", "first line\r\n\r\nsecond\nlast");
    ASSERT_EQ(text_file_start(PStr("text"), volume, folderID), kTextFileRead);
    char line[8];
    std::string lines;
    // The result is true when there is no further line. Eight bytes hold seven characters and the
    // terminator, so "first line" becomes "first l" and its tail is dropped. The empty line is
    // skipped.
    while (!get_next_line(line, sizeof line))
        lines += std::string(line) + "|";
    EXPECT_EQ(lines, "first l|second|last|");
    text_file_restart();
    EXPECT_FALSE(get_next_line(line, sizeof line));
    // The rest begins after the whole first line, not where the short buffer cut it off.
    EXPECT_TRUE(text_file_rest().starts_with("second"));
    text_file_end();
    EXPECT_TRUE(get_next_line(line, sizeof line));
    EXPECT_EQ(text_file_start(PStr("missing"), volume, folderID), kTextFileNotOpened);
}

TEST_F(ResourceHelpers, WritePlainFiles) {
    EXPECT_EQ(ezopen(PStr("plain"), volume, folderID, fsRdPerm), nullptr);
    ASSERT_EQ(ezmake(PStr("plain"), volume, folderID, 'PATL', 'KVPC'), noErr);
    IOParam* file = ezopen(PStr("plain"), volume, folderID, fsRdWrPerm);
    ASSERT_NE(file, nullptr);
    EXPECT_EQ(ezwrite(file, "abcdef", 6), noErr);
    ezseek(file, 2);
    EXPECT_EQ(ezwrite(file, "XY", 2), noErr);
    char bytes[2];
    // Writing "XY" at 2 left the position at 4, so this reads the last two of "abXYef". Cutting at
    // 5 then drops the f.
    EXPECT_EQ(ezread(file, bytes, 2), noErr);
    EXPECT_EQ(std::string(bytes, 2), "ef");
    EXPECT_EQ(ezseteof(file, 5), noErr);
    EXPECT_EQ(ezclose(file), noErr);
    EXPECT_EQ(Read("plain"), "abXYe");
    EXPECT_EQ(filesize(volume, folderID, PStr("plain")), 5u);

    // Made again, it is empty and keeps its type.
    ASSERT_EQ(ezmake(PStr("plain"), volume, folderID, 'TEXT', 'ttxt'), noErr);
    EXPECT_EQ(Read("plain"), "");
    FInfo info;
    ASSERT_EQ(HGetFInfo(volume, folderID, PStr("plain"), &info), noErr);
    // The second ezmake asked for 'TEXT', but an existing file is only emptied.
    EXPECT_EQ(info.fdType, OSType{'PATL'});
    EXPECT_FALSE(FSIsFileReadOnly(volume, folderID, PStr("plain")));
    // A file that does not exist counts as read-only.
    EXPECT_TRUE(FSIsFileReadOnly(volume, folderID, PStr("missing")));
}

TEST_F(ResourceHelpers, FindFoldersAndPaths) {
    Write("sub/file", "x");
    int16_t outVolume = 0;
    int32_t outFolder = 0;
    ASSERT_TRUE(get_subdir_info(PStr("sub"), &outVolume, &outFolder, volume, folderID));
    // The name exists but is a file, so it is no subfolder.
    EXPECT_FALSE(get_subdir_info(PStr("file"), &outVolume, &folderID, outVolume, outFolder));
    EXPECT_EQ(outVolume, 16000);

    TQzStringUTF8 path, name;
    EXPECT_TRUE(GetPathFromParams(path, volume, outFolder, PStr("not yet")));
    EXPECT_EQ(path.UTF8(), At("sub/not yet"));
    EXPECT_TRUE(GetPathAndFileNameFromParams(path, name, volume, outFolder, PStr("file")));
    // Path and name join without anything between them, so the separator belongs to the path.
    EXPECT_EQ(path.UTF8() + name.UTF8(), At("sub/file"));
}

TEST(NameOrder, PutsShorterNamesFirst) {
    const unsigned char names[] = "\2ab\3abc\2ab";
    // The comparison gets only offsets and looks the names up in this shared array, so it must be
    // set before any call.
    pascal_gtr_name_array = names;
    // Each offset points at a length byte: 3 is "abc", 0 and 7 are both "ab". Equal names are not
    // greater in either direction.
    uint16_t offsets[] = {3, 0, 7};
    EXPECT_TRUE(pascal_gtr(&offsets[0], &offsets[1]));
    EXPECT_FALSE(pascal_gtr(&offsets[1], &offsets[0]) || pascal_gtr(&offsets[1], &offsets[2]));
    quicksort(offsets, 3, 2, pascal_gtr);
    EXPECT_EQ(offsets[2], 3);
}
