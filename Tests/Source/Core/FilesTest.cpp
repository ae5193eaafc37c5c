/*
 * Paths are taken apart and rebuilt in memory, and files, folders, volumes and file references are
 * tried out on the real disk inside temporary folders. A TQzFile is only a name until CreateOnDisk
 * or a copy makes something of it, so the helpers can build one for a path that does not exist.
 * Most results are error codes with 0 for success, and the contents are then read back through the
 * temporary folder, independently of the class under test.
 */
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Memory.h"
#include "Source/Core/FileTypes.h"
#include "Source/Core/Qz/File.h"
#include "Source/Core/Qz/Folder.h"
#include "Tests/Source/Core/TempFolder.h"

#include <gtest/gtest.h>

namespace {

// Sets a path without touching the disk. The caller has to say whether it means a folder, since
// that decides how the path is split.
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
// The getters hand their text back through a parameter; a pointer to the getter lets one helper
// serve them all and return a string that can be compared.
std::string Ask(const TQzFile& file, Part part) {
    TQzStringUTF8 text;
    (file.*part)(text);
    return text.UTF8();
}

// Puts a space after each name, the last one included, so a folder that gives nothing yields an
// empty string.
std::string Items(const TQzStringUTF8& folder, const TQzFileType* type = nullptr, bool resolve = false) {
    std::string names;
    const auto iterator = TQzFileIterator::Create(folder, type, resolve);
    const auto file = FileAt("/");
    // The file made from "/" is only a place for First and Next to put each item. More is asked
    // before the first use, so an empty walk adds no name.
    for (iterator->First(file); iterator->More(); iterator->Next(file))
        names += Ask(*file, &TQzFile::GetFileName) + " ";
    return names;
}

} // namespace

TEST(Paths, FallIntoTheirParts) {
    struct Case {
        const char* path;
        bool isFolder;
        const char* folder;
        const char* name;
        const char* base;
        const char* extension;
    };
    // Only the last dot of the name counts, and a dot in a folder does not. A folder's path
    // includes its own name, colons and backslashes are ordinary characters, and a name right
    // under the root keeps its slash.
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
    // The second extension takes the place of the first; otherwise this would end as c.doc.txt.
    file->SetExtension(TQzStringUTF8(std::string("txt")));
    EXPECT_EQ(path(), "/a/c.txt");
    file->SetBaseName(TQzStringUTF8(std::string("new")));
    EXPECT_EQ(path(), "/a/new.txt");

    TQzStringUTF8 relative;
    // The folder is matched without regard to case, so /A/ fits /a/new.txt. The relative name
    // keeps its leading slash, and joining it to /b/ below still gives a single one.
    file->GetRelativeFileName(relative, TQzStringUTF8(std::string("/A/")));
    EXPECT_EQ(relative.UTF8(), "/new.txt");
    file->SetWithRelativeFileName(relative, TQzStringUTF8(std::string("/b/")), false);
    EXPECT_EQ(path(), "/b/new.txt");
}

TEST(Paths, GiveExtensionCodes) {
    // The code is the dot and up to three letters in upper case, filled up with a zero byte: ai
    // gives '.AI\0'. Four letters do not fit and give 0, as does a name with nothing after its
    // dot.
    const std::pair<const char*, OSType> names[] = {
        {"/x/photo.jpg", '.JPG'}, {"/x/photo.JPEG", 0}, {"/x.y/photo", 0}, {"a.ai", '.AI\0'}, {"a.", 0}};
    for (const auto& [name, code] : names)
        EXPECT_EQ(ExtractFileExtension(TQzStringUTF8::FromUTF8(name)), code) << name;
}

TEST(Files, ReadWriteAndGrow) {
    const TempFolder folder;
    const auto file = FileAt(folder.Name("new"));
    char bytes[8] = {};
    EXPECT_EQ(file->Read(bytes, 1), kQzNotOpen);
    // Open does not create a file, so it fails until CreateOnDisk has run.
    EXPECT_NE(file->Open(), 0);
    ASSERT_EQ(file->CreateOnDisk(), 0);
    ASSERT_EQ(file->Open(), 0);
    EXPECT_EQ(file->Write("0123456789", 10), 0);
    // Seeking beyond the 10 written bytes makes the file grow to 100 at once, without a write.
    EXPECT_EQ(file->Seek(100, kSeekFromStart), 0);
    uint64_t size = 0;
    EXPECT_EQ(file->GetSize(size), 0);
    EXPECT_EQ(size, 100u);
    file->Seek(7, kSeekFromStart);
    // Cuts the file back to its 10 digits while the position stays at 7. Of the 8 bytes asked for,
    // 3 are left; they are delivered together with the end-of-file error.
    file->SetEOF(10);
    uint32_t actual = 0;
    EXPECT_EQ(file->Read(bytes, 8, &actual), kQzEndOfFile);
    EXPECT_EQ(std::string(bytes, actual), "789");
    EXPECT_EQ(file->Close(), 0);
}

TEST(Files, TravelWithTypeAndCreator) {
    const TempFolder folder;
    const auto file = FileAt(folder.Write("one", "contents"));
    APIFileInfo info;
    ASSERT_EQ(file->GetFileInfo(info), 0);
    info.fileType = 'KVPB';
    info.creator = 'KVPC';
    ASSERT_EQ(file->SetFileInfo(info), 0);

    const auto copy = FileAt(folder.Write("two", "longer contents than before"));
    // The target is longer than the source, so a copy that did not shorten it would leave a tail
    // behind the 8 bytes.
    ASSERT_EQ(file->CopyTo(*copy), 0);
    EXPECT_EQ(folder.Read("two"), "contents");
    const auto moved = FileAt(folder.Name("three"));
    ASSERT_EQ(copy->MoveTo(*moved), 0);
    // After a move the object still names the old place, while a rename takes its object along, as
    // the loop below relies on.
    EXPECT_FALSE(copy->Exists());
    ASSERT_EQ(moved->Rename(TQzStringUTF8(std::string("four"))), 0);
    EXPECT_EQ(folder.Read("four"), "contents");
    for (const auto& each : {file, moved}) {
        ASSERT_EQ(each->GetFileInfo(info), 0);
        EXPECT_EQ(info.fileType, OSType{'KVPB'});
        EXPECT_EQ(info.dataSize, 8u);
    }
    EXPECT_NE(moved->Rename(TQzStringUTF8(std::string("one"))), 0); // taken
}

TEST(Folders, CopyWholeAndReportTheFirstError) {
    const TempFolder folder;
    // Five subfolders with eight files each, and each file holds its own number, so a mixed-up
    // copy would show in the diff.
    for (int i = 0; i < 40; ++i)
        folder.Write("from/" + std::to_string(i % 5) + "/" + std::to_string(i), std::to_string(i));
    const auto from = FileAt(folder.Name("from"), true);
    const auto to = FileAt(folder.Name("to"), true);
    ASSERT_EQ(from->CopyRecursive(*to), 0);
    EXPECT_EQ(std::system(("diff -r " + folder.Path("from") + " " + folder.Path("to")).c_str()), 0);

    // A folder can't be copied into itself, as the copy would keep finding its own output. The
    // next line tries a file as the source, which is refused with the same error.
    EXPECT_EQ(from->CopyRecursive(*FileAt(folder.Name("from/0/inside"), true)), kQzBadCopy);
    EXPECT_EQ(FileAt(folder.Name("from/1/1"))->CopyRecursive(*to), kQzBadCopy);
    // A folder stands where a file should go.
    std::filesystem::remove(folder.Path("to/2/2"));
    // The folder inside keeps to/2/2 from being empty, so it can't simply be replaced by the file.
    std::filesystem::create_directories(folder.Path("to/2/2/full"));
    EXPECT_NE(from->CopyRecursive(*to), 0);
}

TEST(Folders, AreRemovedWithoutWhatTheirLinksLeadTo) {
    const TempFolder folder;
    folder.Write("kept/file", "x");
    folder.Write("gone/sub/file", "x");
    std::filesystem::create_directory_symlink(folder.Path("kept"), folder.Path("gone/link"));
    const auto gone = FileAt(folder.Name("gone"), true);
    // Without the flag a folder that still has contents is not removed.
    EXPECT_NE(gone->Remove(false), 0);
    EXPECT_EQ(gone->Remove(true), 0);
    EXPECT_FALSE(gone->Exists());
    // The link goes away as an item of its own, and the folder behind it keeps its file.
    EXPECT_EQ(folder.Read("kept/file"), "x");
}

TEST(Folders, GiveTheirItemsByType) {
    const TempFolder folder;
    for (const char* name : {"b.JPG", "a.jpg", "c.png", "Sub/x.jpg"})
        folder.Write(name, "x");
    TQzFileType pictures;
    pictures.AddPlatformType('.JPG');
    const TQzStringUTF8 path = folder.Name("");
    // The order ignores case: a.jpg comes before b.JPG, and Sub comes after c.png.
    EXPECT_EQ(Items(path), "a.jpg b.JPG c.png Sub ");
    // The type matches both spellings of the extension, and folders pass the filter whatever the
    // type.
    EXPECT_EQ(Items(path, &pictures), "a.jpg b.JPG Sub ");
    EXPECT_EQ(Items(folder.Name("missing")), "");

    // A link to an enclosing folder ends there; a second walk of a folder gives nothing while the first one lives.
    std::filesystem::create_directory_symlink(folder.root, folder.Path("Sub/up"));
    EXPECT_EQ(Items(folder.Name("Sub"), nullptr, true), "x.jpg ");
    // Holds the folder for the rest of the test; it is never advanced, its being alive is enough.
    const auto outer = TQzFileIterator::Create(path);
    EXPECT_EQ(Items(path), "");
}

TEST(Volumes, AddUp) {
    TQzVolume volume, byName;
    const TempFolder folder;
    ASSERT_EQ(volume.SetVolumeFromFile(FileAt(folder.Write("x", "x"))), 0);
    EXPECT_GT(volume.GetTotalDiskSpace(), 0u);
    EXPECT_EQ(volume.GetUsedDiskSpace() + volume.GetFreeDiskSpace(), volume.GetTotalDiskSpace());
    TQzDynamicString name;
    volume.GetVolumeName(name);
    // SetVolumeByName is given the name with a colon at its end, which GetVolumeName leaves off.
    name += ':';
    ASSERT_EQ(byName.SetVolumeByName(name), 0);
    EXPECT_EQ(byName.GetTotalDiskSpace(), volume.GetTotalDiskSpace());

    const auto volumes = TQzVolumeIterator::Create();
    size_t count = 0;
    // The walk reuses volume, so the comparisons with it have to come before.
    for (volumes->First(volume); volumes->More(); volumes->Next(volume))
        ++count;
    EXPECT_EQ(count, MountedVolumes().size());
}

TEST(References, NameFilesThatDoNotExistYet) {
    const TempFolder folder;
    folder.Write("there", "x");
    FSSpec spec;
    // An FSSpec may name a file that is still to be made, as long as its folder exists. The FSRef
    // below is taken from a file that is already there.
    EXPECT_EQ(FSSpecFromFullPathname(folder.Name("not yet"), spec), 0);
    EXPECT_EQ(PathFromSpec(spec), folder.Path("not yet"));
    EXPECT_NE(FSSpecFromFullPathname(folder.Name("no folder/file"), spec), 0);

    FSRef ref, parent;
    ASSERT_EQ(FSRefFromFullPathname(folder.Name("there"), ref), 0);
    // A zero leaves that code as it is, so the two calls set creator and type one after the other
    // and both remain.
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
    ASSERT_EQ(FSGetDirectoryItems(&parent, &items, &count), noErr);
    // Only the file there is counted; making a spec for the other name did not create it.
    EXPECT_EQ(count, 1);
    // The handle holds an array of FSRefs, which the caller has to dispose of.
    EXPECT_EQ(*reinterpret_cast<FSRef*>(*items), ref);
    DisposeHandle(items);
}
