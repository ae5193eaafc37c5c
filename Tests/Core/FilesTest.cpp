/*
 * Checks files, folders, volumes and the older file references against a real folder that belongs
 * to the test. The path tests need no disk, because a TQzFile is only a path until it is created
 * or opened. The other tests write their files through the fixture, act on them through the
 * library and then look at the disk or ask the library again. Errors are part of what is checked,
 * so many calls are meant to fail.
 */
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Memory.h"
#include "Source/Core/FileTypes.h"
#include "Source/Core/Qz/File.h"
#include "Source/Core/Qz/FileType.h"
#include "Source/Core/Qz/Folder.h"
#include "Source/Core/ScopedValue.h"
#include "Tests/Core/CoreFolder.h"

#include <gtest/gtest.h>

namespace {

// Only sets the path, so the file need not exist. The flag decides how a path without a closing
// slash is read.
TQzCountedPtr<TQzFile> FileAt(const TQzStringUTF8& path, bool isFolder = false) {
    TQzCountedPtr<TQzFile> file;
    TQzFile::Create(&file);
    file->SetWithFullPathName(path, isFolder);
    return file;
}
TQzCountedPtr<TQzFile> FileAt(const char* path, bool isFolder = false) {
    return FileAt(TQzStringUTF8::FromUTF8(path), isFolder);
}

using Part = void (TQzFile::*)(TQzStringUTF8&) const;
// Lets one call serve all the getters that fill a string passed to them, by taking the getter as a
// member pointer.
std::string Ask(const TQzFile& file, Part part) {
    TQzStringUTF8 text;
    (file.*part)(text);
    return text.UTF8();
}

// Gives the names in the order of the walk, each followed by a space. The iterator is gone on
// return, so the same folder can be walked again by the next call.
std::string Items(const TQzStringUTF8& folder, const TQzFileType* type = nullptr, bool resolve = false) {
    std::string names;
    const auto iterator = TQzFileIterator::Create(folder, type, resolve);
    // One object serves the whole walk; First and Next give it a new path each time, and the root
    // is only its first value.
    const auto file = FileAt("/");
    for (iterator->First(file); iterator->More(); iterator->Next(file))
        names += Ask(*file, &TQzFile::GetFileName) + " ";
    return names;
}

} // namespace

using Files = CoreFolder;
using Folders = CoreFolder;
using References = CoreFolder;
using Volumes = CoreFolder;

TEST(Paths, FallIntoTheirParts) {
    struct Case {
        const char* path;
        bool isFolder;
        const char* folder;
        const char* name;
        const char* base;
        const char* extension;
    };
    // The extension starts at the last dot of the name, so a dot in a folder's name doesn't count.
    // Colons and backslashes are ordinary characters. Right under the root the name keeps its
    // slash: "/x".
    const Case cases[] = {{"/a/c.tar.gz", false, "/a/", "c.tar.gz", "c.tar", "gz"},
                          {"/a.b/c", false, "/a.b/", "c", "c", ""},
                          {"/a/b", true, "/a/b/", "b", "b", ""},
                          {"/a/b:c\\d", false, "/a/", "b:c\\d", "b:c\\d", ""},
                          {"/x", false, "/", "/x", "/x", ""}};
    for (const Case& c : cases) {
        const auto file = FileAt(c.path, c.isFolder);
        EXPECT_EQ(Ask(*file, &TQzFile::GetPathName), c.folder) << c.path;
        EXPECT_EQ(Ask(*file, &TQzFile::GetFileName), c.name) << c.path;
        EXPECT_EQ(Ask(*file, &TQzFile::GetBaseName), c.base) << c.path;
        EXPECT_EQ(Ask(*file, &TQzFile::GetExtension), c.extension) << c.path;
    }
}

TEST(Paths, TakeNewNamesAndExtensions) {
    const auto file = FileAt("/a/c");
    const auto path = [&] { return Ask(*file, &TQzFile::GetFileFullPathName); };
    file->SetExtension(TQzStringUTF8(std::string("doc")));
    // The second extension replaces the first and is not added to it, which would give c.doc.txt.
    file->SetExtension(TQzStringUTF8(std::string("txt")));
    EXPECT_EQ(path(), "/a/c.txt");
    file->SetBaseName(TQzStringUTF8(std::string("new")));
    EXPECT_EQ(path(), "/a/new.txt");

    TQzStringUTF8 relative;
    // The folder matches although its case differs. The relative name keeps its leading slash, and
    // joining it to "/b/" below must not double that slash.
    file->GetRelativeFileName(relative, TQzStringUTF8(std::string("/A/")));
    EXPECT_EQ(relative.UTF8(), "/new.txt");
    file->SetWithRelativeFileName(relative, TQzStringUTF8(std::string("/b/")), false);
    EXPECT_EQ(path(), "/b/new.txt");
}

TEST(Paths, GiveExtensionCodes) {
    // The code is the dot and up to three letters in upper case, filled up with a zero: ".ai"
    // gives '.AI\0'. Four letters, as in JPEG, don't fit and give 0, as does an extension that is
    // empty or absent.
    const std::pair<const char*, OSType> names[] = {
        {"/x/photo.jpg", '.JPG'}, {"/x/photo.JPEG", 0}, {"/x.y/photo", 0}, {"a.ai", '.AI\0'}, {"a.", 0}};
    for (const auto& [name, code] : names)
        EXPECT_EQ(ExtractFileExtension(TQzStringUTF8::FromUTF8(name)), code) << name;
}

TEST_F(Files, ReadWriteAndGrow) {
    const auto file = FileAt(Name("new"));
    char bytes[8] = {};
    EXPECT_EQ(file->Read(bytes, 1), kQzNotOpen);
    EXPECT_NE(file->Open(), 0);
    // Open doesn't create a file, so this has to come first.
    ASSERT_EQ(file->CreateOnDisk(), 0);
    ASSERT_EQ(file->Open(), 0);
    EXPECT_EQ(file->Write("0123456789", 10), 0);
    // Seeking past the end makes the file longer, here from 10 bytes to 100.
    EXPECT_EQ(file->Seek(100, kSeekFromStart), 0);
    uint64_t size = 0;
    EXPECT_EQ(file->GetSize(size), 0);
    EXPECT_EQ(size, 100u);
    file->Seek(7, kSeekFromStart);
    // Cuts the file back to its ten digits and leaves the position at 7. The read of 8 bytes then
    // reports the end of the file, but still delivers the 3 that are left.
    file->SetEOF(10);
    uint32_t actual = 0;
    EXPECT_EQ(file->Read(bytes, 8, &actual), kQzEndOfFile);
    EXPECT_EQ(std::string(bytes, actual), "789");
    EXPECT_EQ(file->Flush(), 0);
    EXPECT_EQ(file->Close(), 0);
    EXPECT_EQ(file->Flush(), kQzNotOpen);
}

TEST_F(Files, TravelWithTypeAndCreator) {
    const auto file = FileAt(Write("one", "contents"));
    APIFileInfo info;
    // The info is read before it is changed, so the fields not set here go back as they were.
    ASSERT_EQ(file->GetFileInfo(info), 0);
    info.fileType = 'KVPB';
    info.creator = 'KVPC';
    ASSERT_EQ(file->SetFileInfo(info), 0);

    // The target is longer than the source, so bytes of the old text would be left at the end if
    // the copy didn't shorten it.
    const auto copy = FileAt(Write("two", "longer contents than before"));
    ASSERT_EQ(file->CopyTo(*copy), 0);
    EXPECT_EQ(Read("two"), "contents");
    const auto moved = FileAt(Name("three"));
    ASSERT_EQ(copy->MoveTo(*moved), 0);
    EXPECT_FALSE(copy->Exists());
    // Takes a bare name, and the object follows the file to it: the calls below reach "four"
    // through the same object.
    ASSERT_EQ(moved->Rename(TQzStringUTF8(std::string("four"))), 0);
    EXPECT_EQ(Read("four"), "contents");
    // The original and the file that was copied, moved and renamed must both have the type, and
    // the 8 bytes of "contents".
    for (const auto& each : {file, moved}) {
        ASSERT_EQ(each->GetFileInfo(info), 0);
        EXPECT_EQ(info.fileType, OSType{'KVPB'});
        EXPECT_EQ(info.dataSize, 8u);
    }
    EXPECT_NE(moved->Rename(TQzStringUTF8(std::string("one"))), 0); // taken
}

TEST_F(Folders, CopyWholeAndReportTheFirstError) {
    // File i goes into folder i % 5, which makes five folders of eight files.
    for (int i = 0; i < 40; ++i)
        Write("from/" + std::to_string(i % 5) + "/" + std::to_string(i), std::to_string(i));
    const auto from = FileAt(Name("from"), true);
    const auto to = FileAt(Name("to"), true);
    ASSERT_EQ(from->CopyRecursive(*to), 0);
    // diff ends with 0 only if both trees have the same names and contents.
    EXPECT_EQ(std::system(("diff -r " + At("from") + " " + At("to")).c_str()), 0);

    // A folder can't be copied into itself, as the copy would become part of its own source. The
    // next line tries a single file as the source, which is refused too.
    EXPECT_EQ(from->CopyRecursive(*FileAt(Name("from/0/inside"), true)), kQzBadCopy);
    EXPECT_EQ(FileAt(Name("from/1/1"))->CopyRecursive(*to), kQzBadCopy);
    // A folder stands where a file should go.
    std::filesystem::remove(At("to/2/2"));
    // The folder has something in it, so it can't be cleared away like an empty one to make room
    // for the file.
    std::filesystem::create_directories(At("to/2/2/full"));
    EXPECT_NE(from->CopyRecursive(*to), 0);
}

TEST_F(Folders, AreRemovedWithoutWhatTheirLinksLeadTo) {
    Write("kept/file", "x");
    Write("gone/sub/file", "x");
    // The link leads out of the folder to be removed. Only the link itself may go; following it
    // would delete kept/file.
    std::filesystem::create_directory_symlink(At("kept"), At("gone/link"));
    const auto gone = FileAt(Name("gone"), true);
    // Without the flag a folder that isn't empty is refused, and its contents must still be there
    // for the next call.
    EXPECT_NE(gone->Remove(false), 0);
    EXPECT_EQ(gone->Remove(true), 0);
    EXPECT_FALSE(gone->Exists());
    EXPECT_EQ(Read("kept/file"), "x");
}

TEST_F(Files, TellAndTakeTheirKindThroughTheRegistry) {
    Write("notes", "x");
    const auto file = FileAt(Name("notes"));
    uint32_t id = 0;
    // No list of types is registered yet, and this is the error for it.
    EXPECT_EQ(file->GetQzFileType(id), kQzNotOpen);

    TQzFileType photo;
    photo.id = 7;
    photo.AddPlatformType('JPEG');
    photo.AddPlatformType('JFIF');
    TQzFileTypeList all;
    all.AddElem(photo);
    // Declared after the list, so it is destroyed first, while the list it points to still exists.
    const ScopedValue registry(TQzFileType::fgAllFileTypeList, &all);
    // No type in the list has the id 8.
    EXPECT_EQ(file->SetQzFileType(8), kQzNotOpen);
    // 'TEXT' doesn't belong to type 7, so the file gets that type's first code, 'JPEG'. 'JFIF'
    // belongs to it already and is kept, though it isn't the first.
    for (const auto& [before, after] : {std::pair<OSType, OSType>{'TEXT', 'JPEG'}, {'JFIF', 'JFIF'}}) {
        OSType stored = 0;
        file->SetPlatformFileType(before);
        EXPECT_EQ(file->SetQzFileType(7), 0);
        file->GetPlatformFileType(stored);
        EXPECT_EQ(stored, after);
    }
    EXPECT_EQ(file->GetQzFileType(id), 0);
    EXPECT_EQ(id, 7u);
}

TEST_F(Folders, GiveTheirItemsByType) {
    for (const char* name : {"b.JPG", "a.jpg", "c.png", "Sub/x.jpg"})
        Write(name, "x");
    TQzFileType pictures;
    pictures.AddPlatformType('.JPG');
    const TQzStringUTF8 path = Name("");
    // Sorted without regard to case: by plain character codes "Sub" would come before "a.jpg".
    EXPECT_EQ(Items(path), "a.jpg b.JPG c.png Sub ");
    // The filter ignores case as well, and it lets folders through whatever the type.
    EXPECT_EQ(Items(path, &pictures), "a.jpg b.JPG Sub ");
    EXPECT_EQ(Items(Name("missing")), "");

    // A link to an enclosing folder ends there; a second walk of a folder gives nothing while the first one lives.
    std::filesystem::create_directory_symlink(folder, At("Sub/up"));
    EXPECT_EQ(Items(Name("Sub"), nullptr, true), "x.jpg ");
    // Has to stay in a variable: the walk below is empty only as long as this iterator lives.
    const auto outer = TQzFileIterator::Create(path);
    EXPECT_EQ(Items(path), "");
}

TEST_F(Volumes, AddUp) {
    TQzVolume volume, byName;
    ASSERT_EQ(volume.SetVolumeFromFile(FileAt(Write("x", "x"))), 0);
    EXPECT_GT(volume.GetTotalDiskSpace(), 0u);
    EXPECT_EQ(volume.GetUsedDiskSpace() + volume.GetFreeDiskSpace(), volume.GetTotalDiskSpace());
    TQzDynamicString name;
    volume.GetVolumeName(name);
    // The name is given without a colon, but the search by name takes it with one.
    name += ':';
    ASSERT_EQ(byName.SetVolumeByName(name), 0);
    // Only the totals are compared, since free space can change between the two calls.
    EXPECT_EQ(byName.GetTotalDiskSpace(), volume.GetTotalDiskSpace());

    const auto volumes = TQzVolumeIterator::Create();
    size_t count = 0;
    for (volumes->First(volume); volumes->More(); volumes->Next(volume))
        ++count;
    EXPECT_EQ(count, MountedVolumes().size());
}

TEST_F(References, NameFilesThatDoNotExistYet) {
    Write("there", "x");
    FSSpec spec;
    // The file may be missing, but its folder must exist. Nothing is created: the count of items
    // below still finds one file.
    EXPECT_EQ(FSSpecFromFullPathname(Name("not yet"), spec), 0);
    EXPECT_EQ(PathFromSpec(spec), At("not yet"));
    EXPECT_NE(FSSpecFromFullPathname(Name("no folder/file"), spec), 0);

    FSRef ref, parent;
    ASSERT_EQ(FSRefFromFullPathname(Name("there"), ref), 0);
    // A zero leaves that code alone, so the two calls together set creator and type, and the
    // second doesn't wipe out the first.
    EXPECT_EQ(FSChangeCreatorType(&ref, 'KVPC', 0), noErr);
    EXPECT_EQ(FSChangeCreatorType(&ref, 0, 'KVPP'), noErr);
    FInfo info;
    ASSERT_EQ(FSGetFinderInfo(&ref, &info, nullptr, nullptr), noErr);
    EXPECT_TRUE(info.fdCreator == 'KVPC' && info.fdType == 'KVPP');
    ASSERT_EQ(FSGetParentRef(&ref, &parent), noErr);
    EXPECT_EQ(FSChangeCreatorType(&parent, 'KVPC', 'KVPP'), notAFileErr);
    TQzStringUTF8 path;
    EXPECT_TRUE(GetPathFromFSRef(path, &parent));
    EXPECT_TRUE(path.UTF8().ends_with('/'));

    Handle items = nullptr;
    int32_t count = 0;
    // The handle holds count FSRefs one after another and belongs to the caller, who disposes of
    // it.
    ASSERT_EQ(FSGetDirectoryItems(&parent, &items, &count), noErr);
    EXPECT_EQ(count, 1);
    EXPECT_EQ(*reinterpret_cast<FSRef*>(*items), ref);
    DisposeHandle(items);
}
