/*
 * Checks how content files are recognised by stored digests. The fixture starts the contents in a
 * home folder of its own and opens the key library and the settings before each test. From there
 * the tests ask about shipped files, about which layout and variant files get a key, and about a
 * key saved for a file that changes between calls.
 */
#include "Source/Workspaces/ContentDigests.h"
#include "Platform/Basics/Text.h"
#include "Tests/Source/Workspaces/UserContent.h"

namespace {

class Digests : public UserContent {
protected:
    void SetUp() override {
        ASSERT_EQ(Start(), noErr);
        ASSERT_EQ(contents().GetUmbraneKeys()->Open(PStr("Umbrane Keys.keys"), ContentDomain::Application), noErr);
        ASSERT_EQ(contents().GetUmbraneSettings()->Open(PStr("Settings"), ContentDomain::User, 'KVST'), noErr);
    }
    // False stands both for a path that cannot be resolved and for a digest that does not match.
    bool Known(const std::string& path, const char* name) const {
        FSRef file;
        return RefFromPath(path, &file) == noErr && CheckFileKey(PStr(name), &file);
    }
};

} // namespace

TEST_F(Digests, KnowWhatShips) {
    EXPECT_TRUE(CheckUIFrameworkKeys());
    EXPECT_TRUE(CheckBrushKeys());
    const std::string papers = ShippedFile("Umbrane.papers");
    EXPECT_TRUE(Known(papers, "Umbrane.papers"));
    EXPECT_FALSE(Known(papers, "Other.papers"));
    std::string changed = TextIn(papers);
    // Flipping one bit in the middle leaves the length as it was, so only a check of the bytes can
    // notice it.
    changed[changed.size() / 2] ^= 1;
    EXPECT_FALSE(Known(Put("papers", changed), "Umbrane.papers"));
}

TEST_F(Digests, AreAskedForLayoutsAndVariantsOnly) {
    for (const char* name : {"Layouts/Tools.XML", "Layouts/stringdata.XML", "Layouts/a.png", "Layouts/Old/a.xml",
                             "Brushes/beside.xml", "Brushes/Pens/Ink.xml", "Brushes/Pens/Ink.stk"}) {
        std::filesystem::create_directories(std::filesystem::path(At(name)).parent_path());
        Put(name, "");
    }
    // Layouts count only directly in their folder and variants one folder below theirs, whose name
    // joins the key: Pens/Ink.xml becomes Pens_Ink.xml. The case of the extension does not matter,
    // and stringdata.XML is left out.
    const std::vector<KeyedFile> layouts = LayoutFiles(At("Layouts")), variants = VariantFiles(At("Brushes"));
    ASSERT_EQ(layouts.size(), 1u);
    EXPECT_EQ(layouts[0].key, "Tools.XML");
    ASSERT_EQ(variants.size(), 1u);
    EXPECT_EQ(variants[0].key, "Pens_Ink.xml");
}

TEST_F(Digests, TellWhetherTheRecentBrushesWereChangedByOthers) {
    const TQzStringUTF8 list = TQzStringUTF8::FromUTF8(At("list")), key = std::string("recent");
    // With neither file nor key there is nothing to object to, but a file without a saved key
    // counts as changed.
    EXPECT_TRUE(CheckTrackerKey(list, key));
    Put("list", "one");
    EXPECT_FALSE(CheckTrackerKey(list, key));
    for (const char* text : {"one", "two"}) {
        Put("list", text);
        SaveTrackerKey(list, key);
        EXPECT_TRUE(CheckTrackerKey(list, key));
    }
    // The key saved last was for "two", so the earlier content no longer passes.
    Put("list", "one");
    EXPECT_FALSE(CheckTrackerKey(list, key));
}
