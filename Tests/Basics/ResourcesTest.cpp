/*
 * Exercises the resource manager on real files in a temporary folder. Most tests build a file with
 * Make and Add, which adds a handle and writes it at once, then close and reopen it, so that the
 * checks read what reached the disk and not what is left in memory. The chain of open files, the
 * current file and the load flag belong to the whole process, so the fixture closes and resets
 * them after each test. Later tests bring in other writers: a Python script, damaged bytes, a
 * second copy edited meanwhile, a killed child and a limit on file size.
 */
#include "Platform/Basics/Resources.h"

#include "Platform/Basics/Companion.h"
#include "Platform/Basics/Endian.h"
#include "Platform/Basics/ResourceMap.h"
#include "Platform/Basics/Text.h"
#include "Tests/Basics/TestFolder.h"

#include <csignal>
#include <fcntl.h>
#include <random>
#include <sys/resource.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

// PtrToHand copies the bytes into a new block, so the text may go away afterwards. The caller has
// to give the handle to a resource file or dispose of it.
Handle HandleWith(std::string_view text) {
    Handle handle = nullptr;
    PtrToHand(text.data(), &handle, static_cast<int32_t>(text.size()));
    return handle;
}
// A missing resource becomes "(none)" and an empty one an empty string, so the two can't be
// confused in a comparison. HandleBytes runs before the test for null, so it has to accept a null
// handle.
std::string Contents(Handle handle) {
    const auto bytes = HandleBytes(handle);
    return handle ? std::string(bytes.begin(), bytes.end()) : "(none)";
}

// Runs the second reader and writer; answers what it prints.
std::string Python(const std::string& arguments, const std::string& input = {}) {
    // popen gives a pipe in one direction only, here for the output, so the input goes through a
    // file that the shell redirects.
    const std::string lines = std::tmpnam(nullptr); // NOLINT: a test of one thread
    FILE* in = std::fopen(lines.c_str(), "w");
    std::fwrite(input.data(), 1, input.size(), in);
    std::fclose(in);
    FILE* pipe = popen(("python3 '" TEST_FOLDER "/resource_files.py' " + arguments + " <" + lines).c_str(), "r");
    std::string output;
    // An int keeps EOF apart from a byte 0xFF in the output.
    for (int c; (c = std::fgetc(pipe)) != EOF;)
        output += static_cast<char>(c);
    // pclose waits for the script and answers its status, so a script that fails is noticed even
    // if it printed something plausible.
    EXPECT_EQ(pclose(pipe), 0);
    std::remove(lines.c_str());
    return output;
}

} // namespace

class ResourcesTest : public FolderTest {
protected:
    // A test that stops at a failed ASSERT leaves its files open, and the next test would find
    // their resources in its chain. This runs before the destructor of FolderTest removes the
    // folder. The loop ends because closing the current file makes another one current, until 0
    // says that none is open.
    ~ResourcesTest() override {
        while (CurResFile() != 0)
            CloseResFile(CurResFile());
        SetResLoad(true);
    }
    // The new file is also opened and becomes the current one, so an Add right after it goes
    // there.
    int16_t Make(const std::string& name) const {
        const FSSpec spec = SpecOf(At(name));
        FSpCreateResFile(&spec, 'KVPC', 'KVST', 0);
        return FSpOpenResFile(&spec, fsRdWrPerm);
    }
    int16_t Reopen(const std::string& name) const {
        const FSSpec spec = SpecOf(At(name));
        return FSpOpenResFile(&spec, fsRdWrPerm);
    }
    // The file owns the handle once it is added, so nothing is disposed of here. Writing at once
    // means that a copy of the file made later in a test already holds the record. The ASSERT
    // leaves only this function, not the test that called it.
    static void Add(ResType type, int16_t id, std::string_view text, std::string_view name = {}) {
        const Handle handle = HandleWith(text);
        AddResource(handle, type, id, PStr(name));
        WriteResource(handle);
        ASSERT_EQ(ResError(), noErr);
    }
};

TEST_F(ResourcesTest, SearchesFromTheCurrentFileDownTheChain) {
    const int16_t first = Make("first");
    Add('TEXT', 1, "first one", "Name");
    Add('TEXT', 2, "first two");
    const int16_t second = Make("second");
    Add('TEXT', 1, "second one");
    EXPECT_EQ(Contents(GetResource('TEXT', 1)), "second one");
    EXPECT_EQ(Contents(GetResource('TEXT', 2)), "first two");
    // The forms with a 1 in their names stop at the current file, so the record in the first file
    // is not found from the second.
    EXPECT_EQ(Get1Resource('TEXT', 2), nullptr);
    EXPECT_EQ(ResError(), resNotFound);
    // Both records with number 1 count, though one hides the other: one in the second file and two
    // in the first. Index 3 therefore passes "second one" and "first one" and lands on "first
    // two".
    EXPECT_EQ(CountResources('TEXT'), 3);
    EXPECT_EQ(Contents(GetIndResource('TEXT', 3)), "first two");
    {
        const ResFileScope scope(first);
        EXPECT_EQ(Contents(GetResource('TEXT', 1)), "first one");
        EXPECT_EQ(Count1Resources('TEXT'), 2);
    }
    EXPECT_EQ(CurResFile(), second);
    // A file that is open already isn't opened twice but answers its old number. Closing it
    // further down the chain leaves the second file current.
    EXPECT_EQ(Reopen("first"), first);
    CloseResFile(first);
    EXPECT_EQ(CurResFile(), second);
}

TEST_F(ResourcesTest, KeepsOrderNamesAndSharedHandles) {
    Make("file");
    for (const char* name : {"Zebra", "Ant", "Mole"})
        Add('KVPG', Unique1ID('KVPG'), name, name);
    // A second type in between and a negative number at the end: neither may disturb the order of
    // adding within KVPG, and nothing may be sorted by name or number.
    Add('OTHR', 5, "");
    Add('KVPG', -3, "last");
    CloseResFile(CurResFile());
    Reopen("file");
    std::string order;
    for (int16_t i = 1; i <= Count1Resources('KVPG'); ++i)
        order += Contents(Get1IndResource('KVPG', i)) + ' ';
    EXPECT_EQ(order, "Zebra Ant Mole last ");

    const Handle shared = Get1Resource('KVPG', -3);
    EXPECT_EQ(Get1IndResource('KVPG', 4), shared);
    // Exactly the resource bit is expected, so the handle is neither locked nor purgeable.
    EXPECT_EQ(HGetState(shared), kHandleIsResourceMask);
    **shared = 'L'; // changes in memory count for everybody, also before they are written
    EXPECT_EQ(Contents(Get1Resource('KVPG', -3)), "Last");
    int16_t id;
    ResType type;
    Str255 name;
    GetResInfo(Get1IndResource('KVPG', 2), &id, &type, name);
    EXPECT_EQ(TextOf(name), "Ant");
    EXPECT_GE(id, 1024);
}

TEST_F(ResourcesTest, DetachedHandlesOutliveTheirFile) {
    Make("file");
    Add('TEXT', 1, "kept");
    const Handle mine = Get1Resource('TEXT', 1);
    DetachResource(mine);
    // Detaching cuts only the tie between handle and file. The record stays in the file, so asking
    // again loads a second copy into another handle.
    EXPECT_NE(Get1Resource('TEXT', 1), mine);
    const Handle removed = Get1Resource('TEXT', 1);
    RemoveResource(removed);
    EXPECT_EQ(Get1Resource('TEXT', 1), nullptr);
    CloseResFile(CurResFile());
    // Closing the file frees neither handle: one was detached, the other left the file when its
    // record was removed. Both now belong to the test, which disposes of them.
    EXPECT_EQ(Contents(mine) + Contents(removed), "keptkept");
    DisposeHandle(mine);
    DisposeHandle(removed);
    Reopen("file");
    EXPECT_EQ(Count1Resources('TEXT'), 0);
}

TEST_F(ResourcesTest, FindsWithoutLoading) {
    Make("file");
    Add('TEXT', 7, "some text", "Title");
    CloseResFile(CurResFile());
    Reopen("file");
    Handle found;
    {
        // With loading off, the record is found but its handle has no block yet. The size, 9 bytes
        // for "some text", has to come from the file. The scope ends before LoadResource, which
        // then fills the same handle.
        const ResLoadScope off(false);
        found = Get1IndResource('TEXT', 1);
        ASSERT_NE(found, nullptr);
        EXPECT_EQ(*found, nullptr);
        EXPECT_EQ(GetHandleSize(found), 0);
        EXPECT_EQ(GetResourceSizeOnDisk(found), 9);
    }
    LoadResource(found);
    EXPECT_EQ(Contents(found), "some text");
}

TEST_F(ResourcesTest, FlipsOnceEachWay) {
    // Reversing twice gives the original, so one flip too many or too few is visible at once:
    // "native" belongs in memory and "evitan" in the file.
    CoreEndianInstallFlipper(
        kCoreEndianResourceManagerDomain, 'FLIP',
        [](OSType, OSType, int16_t, void* data, uint32_t size, Boolean, void*) -> OSStatus {
            std::reverse(static_cast<char*>(data), static_cast<char*>(data) + size);
            return noErr;
        },
        nullptr);
    Make("file");
    const Handle handle = HandleWith("native");
    AddResource(handle, 'FLIP', 1, nullptr);
    WriteResource(handle);
    EXPECT_EQ(Contents(handle), "native");
    // This writes the same handle a second time. Had the first write left the memory flipped, this
    // one would put "native" into the file.
    ChangedResource(handle);
    UpdateResFile(CurResFile());
    DetachResource(handle);
    EXPECT_EQ(Contents(handle), "native");
    DisposeHandle(handle);
    EXPECT_NE(TextIn(At("file")).find("evitan"), std::string::npos);
    // The first handle is detached and gone, so this loads from the file and has to flip back.
    EXPECT_EQ(Contents(Get1Resource('FLIP', 1)), "native");
}

TEST_F(ResourcesTest, RefusesToWriteWhereItMayNot) {
    Make("file");
    Add('TEXT', 1, "old");
    CloseResFile(CurResFile());
    const FSSpec spec = SpecOf(At("file"));
    FSpOpenResFile(&spec, fsRdPerm);
    const Handle handle = HandleWith("new");
    AddResource(handle, 'TEXT', 2, nullptr);
    EXPECT_EQ(ResError(), addResFailed);
    // The refused record never entered the file, so the handle is still the test's own to dispose
    // of.
    DisposeHandle(handle);
    RemoveResource(Get1Resource('TEXT', 1));
    EXPECT_EQ(ResError(), rmvResFailed);
    CloseResFile(CurResFile());

    // This part needs an ordinary user, since root may write whatever the permission bits say.
    std::filesystem::permissions(At("file"), std::filesystem::perms::owner_read);
    EXPECT_EQ(FSpOpenResFile(&spec, fsRdWrPerm), -1);
    EXPECT_EQ(ResError(), permErr);
    EXPECT_GT(FSpOpenResFile(&spec, fsRdPerm), 0);
}

TEST_F(ResourcesTest, GivesStringsOfLists) {
    Make("file");
    // The count 2 in two bytes, then "First" after its length 5, then an empty string of length 0:
    // 2 + 1 + 5 + 1 = 9 bytes. The length is given because the literal begins with a zero byte,
    // where it would otherwise end.
    Add('STR#', 128, std::string_view("\0\2\5First\0", 9));
    Str255 out;
    // Index 2 is the empty string of the list itself, while 0 and 3 lie outside it. All three
    // answer an empty string and not what the buffer held before.
    for (const auto& [index, text] : std::map<int16_t, std::string>{{0, ""}, {1, "First"}, {2, ""}, {3, ""}}) {
        GetIndString(out, 128, index);
        EXPECT_EQ(TextOf(out), text) << index;
    }
}

// Writers of documents add resources before, during and after the writing of the document itself.
TEST_F(ResourcesTest, DocumentsKeepTheirResourcesBesideThem) {
    const int16_t resources = Make("picture");
    Add('PCOL', 0, "paper");
    // The document is opened for its data while its resources are open too. Neither may overwrite
    // the other, in whichever order they are closed.
    int16_t data = 0;
    ASSERT_EQ(OpenFile(At("picture"), fsRdWrPerm, &data), noErr);
    EXPECT_EQ(FSWriteFork(data, fsAtMark, 0, 6, "pixels", nullptr), noErr);
    UseResFile(resources);
    Add('ANNO', 0, "note");
    EXPECT_EQ(FSClose(data), noErr);
    CloseResFile(resources);
    EXPECT_EQ(TextIn(At("picture")), "pixels");
    FInfo info;
    GetFileInfo(At("picture"), &info);
    EXPECT_EQ(info.fdType, OSType{'KVST'});

    // Moving, copying and deleting have to take the companion along. The copy is made before the
    // renamed file is deleted, so it must not depend on that one's companion.
    EXPECT_EQ(MoveFile(At("picture"), At("renamed")), noErr);
    EXPECT_EQ(CopyFile(At("renamed"), At("copy")), noErr);
    EXPECT_EQ(DeleteFile(At("renamed")), noErr);
    Reopen("copy");
    EXPECT_EQ(Contents(Get1Resource('PCOL', 0)) + Contents(Get1Resource('ANNO', 0)), "papernote");
    std::vector<FolderEntry> left;
    ListFolder(folder, &left);
    // The listing shows only the document, though its companion lies in the same folder, as the
    // next check proves.
    EXPECT_EQ(left.size(), 1u);
    EXPECT_TRUE(std::filesystem::exists(CompanionPath(At("copy"))));
    EXPECT_FALSE(std::filesystem::exists(CompanionPath(At("renamed"))));
}

TEST_F(ResourcesTest, OthersReadWhatWeWriteAndTheReverse) {
    // Type, number, attributes, name, data: with an empty name, an empty record, and two types.
    const std::string lines = "54455854 -5 32 =4e616d65 =010203\n54455854 128 0 - =\n53545223 1 0 = =00\n";
    // Types, names and data are in hexadecimal: 54455854 is TEXT and 4e616d65 is Name. A lone -
    // means no name, while = with nothing after it is an empty one.
    Python("write " + At("theirs"), lines);
    const FSSpec theirs = SpecOf(At("theirs"));
    ASSERT_GT(FSpOpenResFile(&theirs, fsRdWrPerm), 0);
    EXPECT_EQ(Contents(Get1NamedResource('TEXT', PStr("Name"))), "\1\2\3");
    Add('ZZZZ', 9, "new");
    CloseResFile(CurResFile());
    // Records that were only read have to come out exactly as they went in, attributes and empty
    // names included. Add passes an empty name, which is read back as none.
    EXPECT_EQ(Python("read " + At("theirs")), lines + "5a5a5a5a 9 0 - =6e6577\n");

    Put("document", "pixels");
    Python("write-companion " + CompanionPath(At("document")) + " PICDKVPC", lines);
    FInfo info;
    EXPECT_EQ(GetFileInfo(At("document"), &info), noErr);
    EXPECT_EQ(info.fdType, OSType{'PICD'});
    Reopen("document");
    Add('ZZZZ', 9, "new");
    // The creator changes while the resource file is still open with a new record. Both have to be
    // in the companion: PICD and ttxt make 8 bytes, and 48 zero digits the other 24 of the 32.
    info.fdCreator = 'ttxt';
    EXPECT_EQ(SetFileInfo(At("document"), info), noErr);
    EXPECT_EQ(Python("read-companion " + CompanionPath(At("document"))), "finder "
                                                                         "5049434474747874" +
                                                                             std::string(48, '0') + "\n" + lines +
                                                                             "5a5a5a5a 9 0 - =6e6577\n");
    // This text is neither in the records nor in the file information above, and has to survive
    // the rewriting of both.
    EXPECT_NE(TextIn(CompanionPath(At("document"))).find("a comment"), std::string::npos);
    EXPECT_EQ(TextIn(At("document")), "pixels");
}

// Whatever is cut off or changed, opening ends in an answer and the document stays as it is.
TEST_F(ResourcesTest, SurvivesDamage) {
    Make("sound");
    for (int i = 0; i < 6; ++i)
        Add(i % 2 ? 'TEXT' : 'KVPG', static_cast<int16_t>(i), std::string(i * 7, 'x'), "name");
    CloseResFile(CurResFile());
    const std::string plain = TextIn(At("sound"));
    Put("document", "pixels");
    BigWriter companion;
    // An AppleDouble header: 4 + 4 + 16 + 2 bytes and two entries of 12 make 50, where entry 9,
    // the Finder information, begins. Its 32 bytes, 8 of text and 24 zeros, end at 82, where entry
    // 2, the resource fork, begins. A change to any part moves these offsets.
    companion.Int(0x00051607).Int(0x00020000).Zeros(16).Short(2).Int(9).Int(50).Int(32).Int(2).Int(82);
    companion.Int(static_cast<uint32_t>(plain.size())).Text("PICDKVPC").Zeros(24).Text(plain);
    const std::string beside(companion.Data().begin(), companion.Data().end());

    // A fixed seed repeats the same damage in each run, so a failing round can be found again.
    std::mt19937 random(1);
    const std::string damagedFile = At("damaged"), damagedCompanion = CompanionPath(At("document"));
    int opened = 0;
    for (int i = 0; i < 20000; ++i) {
        std::string bytes = i % 2 ? beside : plain;
        // Every fifth round only cuts, by at least one byte and perhaps down to nothing. The
        // others only change one to three bytes, so the divisions by the size below never meet an
        // empty string.
        if (i % 5 == 0) bytes.resize(random() % bytes.size());
        // Most hits go where the structure is: the first bytes and the map at the end.
        for (int hits = i % 5 ? 1 + random() % 3 : 0; hits > 0; --hits) {
            // Held to the size of the file, so that counting back from the end can't pass its
            // beginning.
            const size_t reach = std::min<size_t>(bytes.size(), random() % 2 ? 100 : 260);
            bytes[random() % 2 ? random() % reach : bytes.size() - 1 - random() % reach] = static_cast<char>(random());
        }
        const std::string& path = i % 2 ? damagedCompanion : damagedFile;
        const int file = open(path.c_str(), O_WRONLY | O_CREAT, 0600);
        ASSERT_EQ(write(file, bytes.data(), bytes.size()), static_cast<ssize_t>(bytes.size()));
        // The file is written over from its start without being emptied first, so the tail of a
        // longer earlier round has to be cut off.
        ASSERT_EQ(ftruncate(file, static_cast<off_t>(bytes.size())), 0);
        close(file);
        const int16_t refNum = Reopen(i % 2 ? "document" : "damaged");
        if (refNum == -1) {
            EXPECT_NE(ResError(), noErr);
            continue;
        }
        ++opened;
        // A file that opens may still hold damaged records, so each one is loaded. Any answer will
        // do, as long as the walk comes to an end.
        for (int16_t n = 1; n <= Count1Types(); ++n) {
            ResType type;
            Get1IndType(&type, n);
            for (int16_t k = 1; k <= Count1Resources(type); ++k)
                Get1IndResource(type, k);
        }
        CloseResFile(refNum);
    }
    // Both limits keep the test honest: if nearly all rounds were refused or nearly all accepted,
    // one of the two paths would hardly be tried.
    EXPECT_GT(opened, 1000);
    EXPECT_LT(opened, 19000);
    EXPECT_EQ(TextIn(At("document")), "pixels");
}

TEST_F(ResourcesTest, TwoProgramsKeepEachOthersChanges) {
    const auto change = [](int16_t id, std::string_view text) {
        const Handle handle = Get1Resource('PAPR', id);
        // The size comes first, because resizing may move the block. The pointer is read from the
        // handle only afterwards.
        SetHandleSize(handle, static_cast<int32_t>(text.size()));
        std::ranges::copy(text, *handle);
        ChangedResource(handle);
    };
    const auto remove = [](int16_t id) {
        const Handle handle = Get1Resource('PAPR', id);
        RemoveResource(handle);
        DisposeHandle(handle);
    };
    const int16_t ours = Make("papers");
    for (int16_t id = 1; id <= 5; ++id)
        Add('PAPR', id, "old", "Paper " + std::to_string(id));
    const Handle removed_there = Get1Resource('PAPR', 2); // who holds it keeps it
    std::filesystem::copy_file(At("papers"), At("theirs"));
    const int16_t theirs = Reopen("theirs");
    change(1, "theirs");
    remove(2);
    Add('PAPR', 6, "captured there", "Hemp");
    Add('ICN#', 6, "its icon", "Hemp");
    CloseResFile(theirs);
    // The name now leads to another file, while ours still has the former one open. The update
    // below has to find the changes of both.
    std::filesystem::rename(At("theirs"), At("papers"));

    UseResFile(ours);
    change(1, "old"); // as settings are, which are all written at the end
    change(3, "ours");
    remove(4);
    // Both sides took number 6. Ours and theirs have to stay, so one gets another number, and the
    // icon that shares the number of Hemp has to move with it.
    Add('PAPR', 6, "captured here", "Jute");
    UpdateResFile(ours);
    DisposeHandle(removed_there);
    // Run once on what is in memory after the update and once on the file read anew. The five left
    // are 1, 3, 5, Jute and Hemp, since each side removed one.
    const auto expect_all = [&] {
        const auto named = [](const char* name) { return Contents(Get1NamedResource('PAPR', PStr(name))); };
        EXPECT_EQ(named("Paper 2") + named("Paper 4"), "(none)(none)");
        EXPECT_EQ(named("Paper 3"), "ours");
        EXPECT_EQ(named("Paper 5"), "old");
        EXPECT_EQ(named("Jute"), "captured here");
        const Handle other = Get1NamedResource('PAPR', PStr("Hemp"));
        EXPECT_EQ(Contents(other), "captured there");
        int16_t id = 0;
        GetResInfo(other, &id, nullptr, nullptr);
        EXPECT_EQ(Contents(Get1Resource('ICN#', id)), "its icon");
        EXPECT_EQ(Count1Resources('PAPR'), 5);
    };
    expect_all();
    CloseResFile(ours);
    Reopen("papers");
    expect_all();
    // Our side marked this record as changed but wrote the text it had read, so the real change of
    // the other side wins.
    EXPECT_EQ(Contents(Get1Resource('PAPR', 1)), "theirs");
}

// Some programs that bring files up to date write into the old one, whose records then lie elsewhere.
TEST_F(ResourcesTest, TakesInWhatWasWrittenIntoTheOpenFile) {
    const int16_t ours = Make("papers");
    Add('PAPR', 1, "old", "Linen");
    Add('PAPR', 2, "old", "Cotton");
    UpdateResFile(ours);
    std::filesystem::copy_file(At("papers"), At("theirs"));
    const int16_t theirs = Reopen("theirs");
    // The added 500 bytes and the growth of the first record to 700 shift the records, so places
    // remembered from opening the file no longer fit.
    Add('PAPR', 3, std::string(500, 't'), "Hemp");
    const Handle first = Get1Resource('PAPR', 1);
    SetHandleSize(first, 700);
    std::ranges::fill(HandleBytes(first), uint8_t{'t'});
    ChangedResource(first);
    CloseResFile(theirs);
    std::this_thread::sleep_for(std::chrono::milliseconds(20)); // some clocks are coarse
    std::filesystem::copy_file(At("theirs"), At("papers"), std::filesystem::copy_options::overwrite_existing);

    UseResFile(ours);
    // Number 3 is taken in the file by now, which our side has not seen yet. Both papers have to
    // be there at the end.
    Add('PAPR', 3, "captured here", "Jute");
    CloseResFile(ours);
    Reopen("papers");
    const auto named = [](const char* name) { return Contents(Get1NamedResource('PAPR', PStr(name))); };
    EXPECT_EQ(named("Linen"), std::string(700, 't'));
    EXPECT_EQ(named("Cotton"), "old");
    EXPECT_EQ(named("Hemp"), std::string(500, 't'));
    EXPECT_EQ(named("Jute"), "captured here");
}

// A program that is killed while it updates leaves the old or the new file whole.
TEST_F(ResourcesTest, SurvivesAKill) {
    Make("settings");
    Add('TEXT', 1, std::string(200000, 'a'));
    Add('TEXT', 2, std::string(200000, 'a'));
    CloseResFile(CurResFile());
    std::mt19937 random(2);
    for (int round = 0; round < 25; ++round) {
        const pid_t child = fork();
        // The child never leaves this loop by itself, so it can't run on into the rest of the
        // tests.
        if (child == 0) {
            Reopen("settings");
            for (char letter = 'b';; letter = letter == 'z' ? 'a' : static_cast<char>(letter + 1)) {
                // Holds both records together as one update. Without it a kill between the two
                // writes could leave them with different letters, which the parent checks.
                const ResUpdateScope together;
                for (int16_t id : {1, 2}) {
                    const Handle handle = Get1Resource('TEXT', id);
                    std::ranges::fill(HandleBytes(handle), letter);
                    ChangedResource(handle);
                    WriteResource(handle);
                }
            }
        }
        usleep(1000 + random() % 20000);
        kill(child, SIGKILL);
        // Waits until the child is really gone, so that it can't write while the parent reads.
        waitpid(child, nullptr, 0);
        ASSERT_GT(Reopen("settings"), 0);
        const std::string first = Contents(Get1Resource('TEXT', 1));
        // One letter throughout means that no write was caught halfway.
        EXPECT_EQ(first, std::string(200000, first[0]));
        EXPECT_EQ(Contents(Get1Resource('TEXT', 2)), first);
        CloseResFile(CurResFile());
    }
    EXPECT_LE(std::distance(std::filesystem::directory_iterator(folder), {}), 2); // what is left over is used again
}

TEST_F(ResourcesTest, KeepsWhatTheLayoutCannotHold) {
    Make("file");
    Add('TEXT', 1, "small");
    // Places of records are kept in three bytes, so a record has to begin below 16 MB. This one
    // begins right after "small" and fits, but whatever follows its 17 MB would begin too far out.
    const Handle huge = NewHandleClear(17 << 20);
    AddResource(huge, 'HUGE', 1, nullptr);
    WriteResource(huge); // the last one may reach beyond 16 MB
    EXPECT_EQ(ResError(), noErr);
    const Handle more = HandleWith("more");
    AddResource(more, 'MORE', 1, nullptr);
    WriteResource(more);
    EXPECT_EQ(ResError(), addResFailed);
    // Only the writing failed and the record is still listed, so it has to leave the file before
    // its handle is disposed of.
    DetachResource(more);
    DisposeHandle(more);
    **Get1Resource('TEXT', 1) = 'S'; // the rest can still be written
    ChangedResource(Get1Resource('TEXT', 1));
    CloseResFile(CurResFile());
    EXPECT_EQ(ResError(), noErr);
    Reopen("file");
    EXPECT_EQ(Contents(Get1Resource('TEXT', 1)), "Small");
}

TEST_F(ResourcesTest, KeepsTheOldFileWhenTheDiskIsFull) {
    Make("file");
    Add('TEXT', 1, "old");
    const std::string before = TextIn(At("file"));
    // A write beyond the limit sends this signal, which would end the program. Ignored, it lets
    // the write fail with an error, as on a full disk.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    // Only the soft limit is lowered. The hard one stays, or an ordinary user couldn't raise the
    // limit again below.
    const rlimit small{100000, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const Handle large = NewHandleClear(200000);
    AddResource(large, 'TEXT', 2, nullptr);
    WriteResource(large);
    EXPECT_EQ(ResError(), dskFulErr);
    setrlimit(RLIMIT_FSIZE, &usual);
    // Otherwise closing would try the record again, now without the limit, and the file would no
    // longer equal its earlier bytes.
    DetachResource(large);
    DisposeHandle(large);
    CloseResFile(CurResFile());
    EXPECT_EQ(TextIn(At("file")), before);
    // Only the file itself is left, with no half-written one beside it.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);
}
