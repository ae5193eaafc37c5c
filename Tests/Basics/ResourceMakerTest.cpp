// The maker runs as the build runs it; what it writes is read through the program's own calls.
#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Tests/Basics/TestFolder.h"

// Make writes each source as 0.xml, 1.xml and so on, wrapped in the root element, and runs the
// maker on all of them in one go. The resource file it writes lands in the test folder.
class ResourceMakerTest : public FolderTest {
protected:
    // Its exit status and, in `complaints`, what it says.
    int Make(const std::vector<std::string>& sources, std::string* complaints = nullptr,
             const std::string& root = "resources") {
        // Found from the place of the running test program: up two levels, then into Tools. The
        // working directory doesn't matter.
        const auto program =
            std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "Tools/resource_maker";
        std::string command = "'" + program.string() + "' " + folder;
        for (size_t i = 0; i < sources.size(); ++i)
            command += ' ' + Put(std::to_string(i) + ".xml", '<' + root + ">\n" + sources[i] + "</" + root + '>');
        // Complaints go to the error stream, which popen doesn't catch by itself.
        FILE* pipe = popen((command + " 2>&1").c_str(), "r");
        std::string said;
        // Reads to the end before pclose, or the maker could be cut off while it still writes.
        for (int c; (c = std::fgetc(pipe)) != EOF;)
            said += static_cast<char>(c);
        if (complaints) *complaints = said;
        return WEXITSTATUS(pclose(pipe));
    }
};

TEST_F(ResourceMakerTest, WritesWhatThePlatformReads) {
    // Both files have a part of string list 1: the sparse one leaves out the first string, which
    // the second file supplies. The dialog names its items out of order, and they must come out by
    // number.
    ASSERT_EQ(Make({R"(
        <strings id="1" sparse="yes"><string n="3">Größe:\s\n^0</string></strings>
        <dialog id="9" width="100" height="50" title="Name">
          <popup n="2" at="10 10 80 20" menu="57"/>
          <button n="1" at="0 30 100 20">OK</button>
          <user n="3" hidden="yes"/>
        </dialog>
        <menu id="57" title="Unit"><item key="I" mark="check">inches</item><divider/><item enabled="no">x</item></menu>)",
                    R"(<strings id="1"><string>first</string></strings>
        <data type="PST2" id="1" name="Set"><short>1 -2</short><repeat times="2"><fixed>0.5</fixed></repeat>
          <pascal size="4">ab</pascal><hex>0A ff</hex></data>)"}),
              0);
    const FSSpec spec = SpecOf(At("Umbrane.rsrc"));
    const int16_t file = FSpOpenResFile(&spec, fsRdPerm);
    ASSERT_GT(file, 0);
    Str255 text;
    GetIndString(text, 1, 1);
    EXPECT_EQ(TextOf(text), "first");
    GetIndString(text, 1, 3);
    // \s has become a blank and \n a carriage return, the line end of the classic Mac.
    EXPECT_EQ(UTF8FromPascal(text), "Größe: \r^0");

    const auto bytes = [](ResType type, int16_t id) { return HandleBytes(GetResource(type, id)); };
    const auto record = bytes('PST2', 1);
    // Two shorts, twice 0.5 as 0x00008000, then "ab" with its length and one zero to fill 4 bytes,
    // and the two hex bytes: 4 + 8 + 4 + 2 = 18. The count is given because the text contains
    // zeros.
    EXPECT_EQ(std::string(record.begin(), record.end()),
              std::string("\0\1\xFF\xFE\0\0\x80\0\0\0\x80\0\2ab\0\x0A\xFF", 18));
    Rect bounds; // in native order
    std::memcpy(&bounds, bytes('DLOG', 9).data(), sizeof bounds);
    EXPECT_EQ(bounds, (Rect{0, 0, 50, 100}));

    BigReader items(bytes('DITL', 9));
    // An item list starts with its count less one, so 2 means three items.
    EXPECT_EQ(items.Short(), 2);
    items.Skip(4);
    // The source gives left, top, width and height; the resource has top, left, bottom and right.
    // So "0 30 100 20" ends at 50 and 100.
    EXPECT_EQ(items.GetRect(), (Rect{30, 0, 50, 100}));
    EXPECT_EQ(items.Byte(), 4);
    EXPECT_EQ(items.Pascal(), "OK");
    // Passes over the second item's empty handle and its rectangle to its type, 7, for a control
    // that has a resource of its own. Its data are the 2 bytes of that resource's number.
    items.Skip(4 + 8);
    EXPECT_EQ(items.Byte(), 7);
    EXPECT_EQ(items.Byte(), 2);
    BigReader control(bytes('CNTL', items.Short()));
    // Passes over the rectangle, value, visibility and maximum. The minimum comes next, and in a
    // popup it holds the number of the menu.
    control.Skip(14);
    EXPECT_EQ(control.Short(), 57);

    BigReader menu(bytes('MENU', 57));
    menu.Skip(10);
    // Bit 0 is the menu itself and bit n its item n, so bits 2 and 3 are clear.
    EXPECT_EQ(menu.UInt(), 0xFFFFFFF3u); // the divider and the last item are off
    EXPECT_EQ(menu.Pascal(), "Unit");
    EXPECT_EQ(menu.Pascal(), "inches");
    CloseResFile(file);
}

TEST_F(ResourceMakerTest, RefusesControlsWithoutMeaningOrRoom) {
    const std::pair<std::string, std::string> cases[] = {
        {R"(<check function="Set brush size"/>)", "no function"},
        {R"(<check category="Brush Sise"/>)", "no category"},
        {R"(<button icon="none"/>)", "no icon"},
        {R"(<check width="189"/>)", "wider"},
        {R"(<row><check width="100"/><check width="100"/></row>)", "wider"},
        {R"(<stack height="20"><check at="0 1 20 20"/></stack>)", "leaves"},
    };
    // Each card has one mistake. Two widths of 100 are too much for a row together, and a box from
    // 1 to 21 leaves a stack that is 20 high.
    for (const auto& [controls, complaint] : cases) {
        std::string said;
        EXPECT_EQ(Make({R"(<card number="1" title="A" palette="main">)" + controls + "</card>"}, &said, "palettes"), 1);
        EXPECT_NE(said.find(complaint), std::string::npos) << controls << said;
    }
}

TEST_F(ResourceMakerTest, RefusesWhatDoesNotFit) {
    // A button without a fault, so that a case built from it fails for its one reason, such as
    // being there twice.
    const std::string ok = R"(<button n="1" at="0 0 9 9">OK</button>)";
    const auto dialog = [&](const std::string& items) {
        return "<dialog id=\"1\" width=\"50\" height=\"50\">" + items + "</dialog>\n";
    };
    // Some limits by numbers: a button from 45 to 54 is outside a dialog 50 wide, 40000 is above
    // the largest 16-bit number, 32767, and "abc" with its length byte needs 4 bytes, not 3.
    const struct {
        std::string source, complaint;
    } cases[] = {
        {R"(<strings id="1"><string n="2">b</string></strings>)", "no string 1"},
        {R"(<strings id="1"><string n="1">a</string><string n="1">b</string></strings>)", "taken"},
        {dialog(ok) + dialog(ok), "taken"},
        {dialog(ok + ok), "second item 1"},
        {dialog(R"(<button n="2" at="0 0 9 9">OK</button>)"), "left out"},
        {dialog(R"(<button n="1" at="45 0 9 9">OK</button>)"), "out of its dialog"},
        {dialog(R"(<buton n="1" at="0 0 9 9">OK</buton>)"), "no such item"},
        {R"(<text id="1">絵</text>)", "Mac Roman"},
        {R"(<text id="40000">a</text>)", "outside"},
        {R"(<text id="1" sise="3">a</text>)", "no attribute"},
        {R"(<data type="PST2" id="1"><pascal size="3">abc</pascal></data>)", "longer"},
        {R"(<cursor id="1" hot="0 0">##</cursor>)", "16 rows"},
        {R"(<icon id="1" colours="a=#FF0000">ab</icon>)", "no colour for the sign b"},
        {"<text id=\"1\">", "mismatched"},
    };
    for (const auto& [source, complaint] : cases) {
        std::string said;
        EXPECT_EQ(Make({source}, &said), 1) << source;
        EXPECT_NE(said.find(complaint), std::string::npos) << source << said;
        // A complaint must also name the source file, so that whoever reads the build's output can
        // find the place.
        EXPECT_NE(said.find("0.xml:"), std::string::npos) << said;
    }
    // After all these runs not even a partial file may be there, which a build could take for a
    // finished one.
    EXPECT_FALSE(std::filesystem::exists(At("Umbrane.rsrc")));
}
