/*
 * Tests the file calls on real files in a test folder: names, folder numbers, types, forks,
 * listings, copies, mounts and the user's folders. Put writes a file, At gives its path and TextIn
 * reads it back, so that most tests compare what the calls report with what is really on the disk.
 * Types are remembered in companion files, and several tests go behind the program's back with
 * std::filesystem to see that a stale companion does no harm.
 */
#include "Platform/Basics/Files.h"

#include "Platform/Basics/Companion.h"
#include "Platform/Basics/FileAccess.h"
#include "Platform/Basics/FileReplacement.h"
#include "Platform/Basics/Mounts.h"
#include "Platform/Basics/Process.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/UserFolders.h"
#include "Tests/Basics/TestFolder.h"

#include <fcntl.h>
#include <sstream>
#include <sys/stat.h>
#include <unistd.h>

using FilesTest = FolderTest;

TEST_F(FilesTest, ShortNamesFindTheirFiles) {
    // Both names start with the same 80 letters, so that cutting them to 63 bytes would make them
    // one.
    std::string veryLong(80, 'n'), itsTwin = veryLong;
    veryLong += " one.tiff";
    itsTwin += " two.tiff";
    const std::string names[] = {"plain.tif", "Ärger.tif", "A\xCC\x88rger.tif", "絵.tif", "b:c", "x#12345678.tif",
                                 veryLong,    itsTwin};
    std::vector<std::string> shortNames;
    int16_t volume;
    int32_t number;
    ASSERT_EQ(FolderFromPath(folder, &volume, &number), noErr);
    for (const std::string& name : names) {
        // Each file contains its own name, which shows below that the short name has led to the
        // right one.
        Put(name, name);
        shortNames.push_back(ShortFileName(name));
        EXPECT_LE(shortNames.back().size(), 63u);
        FSSpec spec;
        EXPECT_EQ(FSMakeFSSpec(volume, number, PStr(shortNames.back()), &spec), noErr) << name;
        EXPECT_EQ(TextIn(PathFromSpec(spec)), name);
    }
    // adjacent_find compares neighbours, so equal names must first be brought together.
    std::ranges::sort(shortNames);
    EXPECT_EQ(std::ranges::adjacent_find(shortNames), shortNames.end());
}

TEST_F(FilesTest, RefusesNamesThatLeadElsewhere) {
    int16_t volume;
    int32_t number;
    FolderFromPath(folder, &volume, &number);
    FSSpec spec;
    // The length 3 is given because a view made from the bare literal would end before the zero
    // byte.
    for (const std::string_view name : {std::string_view(".."), std::string_view("."), std::string_view("a/b"),
                                        std::string_view("a\0b", 3), std::string_view("Computer:..:etc")})
        EXPECT_EQ(FSMakeFSSpec(volume, number, PStr(name), &spec), bdNamErr) << name;
    // A missing folder is an error of its own. A missing file in a folder that exists still fills
    // in the spec, so that the file can be created from it.
    EXPECT_EQ(FSMakeFSSpec(volume, 999999, PStr("new"), &spec), dirNFErr);
    EXPECT_EQ(FSMakeFSSpec(volume, number, PStr("new"), &spec), fnfErr);
    EXPECT_EQ(PathFromSpec(spec), At("new"));
    SetPascal(spec.name, "other"); // as old code names a neighbour
    EXPECT_EQ(PathFromSpec(spec), At("other"));
}

TEST_F(FilesTest, ReferencesRefusePathsThatDoNotFit) {
    std::filesystem::create_directory(At("old"));
    Put("old/picture", "pixels");
    FSRef file;
    RefFromPath(At("old/picture"), &file);
    // Eight bytes can't hold even the last two parts of the path; it must be refused and not cut
    // short.
    uint8_t path[8];
    EXPECT_EQ(FSRefMakePath(&file, path, sizeof path), bdNamErr);
}

// The part of the next test that another run of the program does.
TEST(DISABLED_AnotherRun, KnowsTheNumber) {
    // The DISABLED_ prefix keeps this out of ordinary runs; FolderNumbersLast asks for it by a
    // flag and a filter.
    EXPECT_EQ(PathFromParts(0, std::atoi(std::getenv("FOLDER_NUMBER")), nullptr), "/usr/share");
}

TEST_F(FilesTest, FolderNumbersLast) {
    int16_t volume;
    int32_t number;
    ASSERT_EQ(FolderFromPath("/", &volume, &number), noErr);
    EXPECT_EQ(number, fsRtDirID);
    ASSERT_EQ(FolderFromPath("/usr/share", &volume, &number), noErr);
    setenv("FOLDER_NUMBER", std::to_string(number).c_str(), 1);
    // The path under /proc leads to this test program itself. The second process shares none of
    // this one's memory, so the number must mean the same folder without it.
    EXPECT_EQ(RunProgram({"/proc/" + std::to_string(getpid()) + "/exe", "--gtest_also_run_disabled_tests",
                          "--gtest_filter=DISABLED_AnotherRun.*", "--gtest_brief=1"}),
              0);
}

TEST_F(FilesTest, CompanionsFollowTheirDocuments) {
    // A failed call gives 1, which no file here has as its type, so it can't pass for the 0 of a
    // file without one.
    const auto type = [&](const std::string& name) {
        FInfo info;
        return GetFileInfo(At(name), &info) == noErr ? info.fdType : OSType{1};
    };
    EXPECT_EQ(CreateFile(At("a"), 'KVPC', 'PICD'), noErr);
    EXPECT_EQ(CreateFile(At("a"), 'KVPC', 'PICD'), dupFNErr);
    EXPECT_EQ(CreateFile(At("b"), 'KVPC', 'NOZL'), noErr);
    // The types go along with the contents: a was PICD and is now NOZL.
    EXPECT_EQ(ExchangeFiles(At("a"), At("b")), noErr);
    EXPECT_EQ(type("a"), OSType{'NOZL'});
    EXPECT_EQ(type("b"), OSType{'PICD'});
    Put("plain", "x");
    // Also when one side has no type: the NOZL moves on to plain, and a is left with none.
    EXPECT_EQ(ExchangeFiles(At("a"), At("plain")), noErr);
    EXPECT_EQ(type("a"), 0u);
    EXPECT_EQ(type("plain"), OSType{'NOZL'});
    EXPECT_EQ(MoveFile(At("a"), At("b")), noErr); // nothing is left of the file that was replaced
    EXPECT_EQ(type("b"), 0u);
    std::filesystem::remove(At("plain")); // by somebody who knows no companions
    // The companion that still says NOZL must not lend its type to the new file.
    EXPECT_EQ(CreateFile(At("plain"), 0, 0), noErr);
    EXPECT_EQ(type("plain"), 0u);

    std::filesystem::create_directory(At("folder"));
    CreateFile(At("folder/a"), 'KVPC', 'PICD');
    // A real file inside keeps the folder from being deleted.
    EXPECT_EQ(DeleteFile(At("folder")), fBsyErr);
    std::filesystem::remove(At("folder/a"));
    EXPECT_EQ(DeleteFile(At("folder")), noErr); // although the companion is still there
}

TEST_F(FilesTest, TypesComeFromTheFileUnlessSaidOtherwise) {
    // Contents win over the ending: photo.jpg holds a WebP and is taken for one. The ending, in
    // capitals or not, decides where the contents say nothing, and e has neither, which gives 0.
    const struct {
        std::string name, contents;
        OSType type;
    } cases[] = {{"a.JPG", "", 'JPEG'},       {"b", "\x89PNG\r\n\x1A\n", 'PNGf'},
                 {"c.txt", "GIF89a", 'GIFf'}, {"photo.jpg", "RIFF1234WEBPVP8 ", 'WebP'},
                 {"d.rif", "x", 'RIFF'},      {"e", "x", 0}};
    FInfo info;
    for (const auto& [name, contents, type] : cases) {
        Put(name, contents);
        EXPECT_EQ(GetFileInfo(At(name), &info), noErr);
        EXPECT_EQ(info.fdType, type) << name;
        // Setting the type that the file shows by itself must leave no companion behind.
        EXPECT_EQ(SetFileInfo(At(name), info), noErr);
        EXPECT_FALSE(std::filesystem::exists(CompanionPath(At(name)))) << "nothing to remember";
    }
    info = {.fdType = 'TIFF', .fdCreator = 'KVPC'};
    SetFileInfo(At("e"), info);
    // The remembered TIFF must give way, as the new contents start like a JPEG.
    Put("e", "\xFF\xD8\xFF then a photograph"); // saved over by another program
    GetFileInfo(At("e"), &info);
    EXPECT_EQ(info.fdType, OSType{'JPEG'});
}

TEST_F(FilesTest, ReadsAndWritesForks) {
    Put("file", "0123456789");
    int16_t file, second;
    char bytes[20];
    uint32_t actual;
    ASSERT_EQ(OpenFile(At("file"), fsRdWrPerm, &file), noErr);
    // While one writer has the file open, a second is turned away.
    EXPECT_EQ(OpenFile(At("file"), fsRdWrPerm, &second), opWrErr);
    // Ten bytes less the first four leave six: they are delivered and counted although the call
    // reports the end of the file.
    EXPECT_EQ(FSReadFork(file, fsFromStart, 4, 20, bytes, &actual), eofErr);
    EXPECT_EQ(std::string(bytes, actual), "456789");
    EXPECT_EQ(FSWriteFork(file, fsFromStart, int64_t{5} << 30, 1, "x", nullptr), noErr); // beyond 32 bits
    int64_t size;
    FSGetForkSize(file, &size);
    EXPECT_EQ(size, (int64_t{5} << 30) + 1);
    EXPECT_EQ(FSSetForkSize(file, fsFromStart, 3), noErr);
    // The file now has 3 bytes, so 4 is past its end, while 100 back from the mark is before its
    // start. The two have different errors.
    EXPECT_EQ(FSSetForkPosition(file, fsFromStart, 4), eofErr);
    EXPECT_EQ(FSSetForkPosition(file, fsFromMark, -100), posErr);
    EXPECT_EQ(FSClose(file), noErr);
    // A number that was closed is no longer valid, and closing it again must say so.
    EXPECT_EQ(FSClose(file), rfNumErr);
    ASSERT_EQ(OpenFile(At("file"), fsRdPerm, &file), noErr);
    EXPECT_EQ(FSWriteFork(file, fsAtMark, 0, 1, "x", nullptr), wrPermErr);
    FSClose(file);
    // What the cut has left; the refused write has changed nothing.
    EXPECT_EQ(TextIn(At("file")), "012");
}

TEST_F(FilesTest, ListsFoldersInOneOrder) {
    for (const char* name : {"b", "C", "a", "B", "Ähre", ".hidden"})
        Put(name, "");
    // This type can't be told from the file, so it is kept in a companion, which must not turn up
    // in the list.
    SetFileInfo(At("a"), {.fdType = 'PICD'});
    std::filesystem::create_directory(At("D"));
    std::vector<FolderEntry> entries;
    ListFolder(folder, &entries);
    std::string order;
    for (const FolderEntry& entry : entries)
        order += entry.name + (entry.isFolder ? "/ " : " ");
    // Case and accents count for little: Ähre stands before B, and B before b. The folder is
    // sorted in among the files, and hidden files are listed too.
    EXPECT_EQ(order, ".hidden a Ähre B b C D/ ");
}

TEST_F(FilesTest, HFSPathsLeadBack) {
    // A colon separates the parts of an HFS path, so one within a name has to be changed on the
    // way there and back.
    Put("a:b", "");
    for (const std::string& path : {At("a:b"), folder, std::string("/")})
        EXPECT_EQ(POSIXPathFromHFS(HFSPathFromPOSIX(path)), path);
    EXPECT_EQ(POSIXPathFromHFS("No such disk:file"), "");
}

TEST_F(FilesTest, CopiesPartsAlsoWhereTheSystemCannot) {
    const int to = open(At("copy").c_str(), O_WRONLY | O_CREAT, 0600);
    for (const std::string& path : {Put("file", "from Linux"), std::string("/proc/version")}) { // "Linux version ..."
        const int from = open(path.c_str(), O_RDONLY);
        // Skips "from " in the first file and starts at 0 in the other. Files under /proc report a
        // size of 0, so neither their size nor a copy within the kernel can be relied on.
        EXPECT_EQ(CopyPart(from, path == At("file") ? 5 : 0, 5, to), 0) << path;
        // A megabyte in there is nothing to copy. That must fail and add no bytes, or the text
        // below would differ.
        EXPECT_EQ(CopyPart(from, 1 << 20, 5, to), -1) << path;
        close(from);
    }
    close(to);
    EXPECT_EQ(TextIn(At("copy")), "LinuxLinux");
}

TEST_F(FilesTest, WaitForNoPipe) {
    std::vector<uint8_t> bytes;
    // Opening a pipe to read waits until somebody writes, so a plain open would hang here. The
    // ending .jpg promises a picture, but the kind of file decides.
    ASSERT_EQ(mkfifo(At("x.jpg").c_str(), 0600), 0);
    EXPECT_EQ(ReadFile(At("x.jpg"), &bytes), notAFileErr);
}

// Where others may write, they can lay a link in the place of what is being written.
TEST_F(FilesTest, WhatOthersLayInTheWayIsNotWrittenOver) {
    Put("diary", "my only copy");
    const std::string beside = At(kReplacementPrefix + std::string("page"));
    // A hard link and a symbolic link both lead to the diary; opening the name to write would
    // empty it.
    for (const auto lay : {link, symlink}) {
        // Clears the name for the next link, which can't be made where something already lies.
        unlink(beside.c_str());
        ASSERT_EQ(lay(At("diary").c_str(), beside.c_str()), 0);
        Put("page", "printed");
        EXPECT_EQ(TextIn(At("page")), "printed");
        EXPECT_EQ(TextIn(At("diary")), "my only copy");
    }
}

// One table has a disk whose name nobody can look up, and a network folder that isn't there: nobody may ask it.
TEST(Mounts, ComeFromTheTableAlone) {
    // The rows have the form of /proc/self/mountinfo, where \040 stands for a blank. The 300
    // letters are more than the 255 bytes that Linux allows in one name.
    std::istringstream table("22 1 8:1 / / rw,noatime shared:1 - ext4 /dev/sda1 rw\n"
                             "30 22 8:17 / /media/" +
                             std::string(300, 'x') +
                             " rw - ext4 /dev/sdb1 rw\n"
                             "28 22 0:40 / /mnt/disk rw - autofs systemd-1 rw\n" // has mounted the next
                             "29 28 8:1 / /mnt/disk rw - ext4 /dev/sda1 rw\n"
                             "31 22 0:50 / /mnt/far\\040away rw - nfs4 server:/far ro,vers=4.2\n"
                             "32 22 0:51 / /run/user/1000/gvfs rw - fuse.gvfsd-fuse gvfsd-fuse rw\n"
                             "33 22 0:52 / /run/user/1000/doc rw - fuse /dev/fuse rw\n"
                             "34 22 0:53 / /run/user/1000 rw - tmpfs tmpfs rw\n");
    const std::vector<Mount> mounts = ReadMounts(table);
    // Eight rows leave four mounts, and /mnt/disk isn't among them: its second row has the device
    // 8:1, which is already there as the root.
    ASSERT_EQ(mounts.size(), 4u);
    EXPECT_TRUE(mounts[0].path == "/" && !mounts[0].network && !mounts[0].readOnly);
    EXPECT_TRUE(mounts[1].path == "/mnt/far away" && mounts[1].network && mounts[1].readOnly);
    for (const int passedOn : {2, 3}) // no disks that anybody would choose
        EXPECT_TRUE(mounts[passedOn].network && !mounts[passedOn].IsVolume());
}

TEST_F(FilesTest, TheDesktopSaysWhereTheUsersFoldersAre) {
    // The first line is a comment and must not count, and $HOME has to be replaced. Nothing is
    // said of the pictures, which therefore fall back to the usual folder.
    Put("user-dirs.dirs", "# XDG_DOWNLOAD_DIR=\"/old\"\nXDG_DOWNLOAD_DIR=\"$HOME/Téléchargements\"\n");
    setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
    const std::string home = FolderPath(kCurrentUserFolderType);
    EXPECT_EQ(DownloadsFolder(), home + "/Téléchargements");
    EXPECT_EQ(PicturesFolder(), home + "/Pictures");
    // The environment belongs to the whole process, so later tests would see this folder too.
    unsetenv("XDG_CONFIG_HOME");
}
