/*
 * Turns stored keys into the names a user sees, and names back into keys. A key such as <str
 * t=00012 i=003> stands for text 3 of string list 12, and the text may come from the user, from
 * the list or from the loaded table. The fixture writes the lists into a resource file for each
 * test and afterwards shuts down the shared table and substitution, which would otherwise carry
 * over.
 */
#include "Source/Framework/Controls/DisplayNames.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Framework/Controls/CategoryNames.h"
#include "Source/Framework/StringTable.h"
#include "Tests/Core/CoreFolder.h"

namespace {

// The names lie in a string list of the current resource file.
class DisplayNames : public CoreFolder {
protected:
    void SetUp() override {
        const FSSpec spec = SpecOf(At("names"));
        FSpCreateResFile(&spec, 'KVPC', 'KVST', 0);
        // The opened file becomes the current one, and AddResource puts the lists there.
        file = FSpOpenResFile(&spec, fsRdWrPerm);
        AddList(12, {"Ash", "Birch", "Cedar", "", "Elm"});
        AddList(200, {"a", "b", "c", "d", "e", "f", "Fir"});
        names().clearOverrides();
    }
    void TearDown() override {
        CloseResFile(file);
        Tessary::Umbrane::Framework::String::Table::finalize();
        CStringSubstitution::shutdown();
    }
    static CStringSubstitution& names() { return *CStringSubstitution::getInstance(); }

    static void AddList(int16_t id, std::initializer_list<std::string_view> texts) {
        // A string list begins with its count in two bytes, high byte first, so five texts give 0
        // and 5. Each text follows behind a length byte, which limits both the count and the
        // lengths here to 255.
        std::string bytes{0, static_cast<char>(texts.size())};
        for (const std::string_view text : texts)
            (bytes += static_cast<char>(text.size())) += text;
        Handle list = nullptr;
        PtrToHand(bytes.data(), &list, static_cast<int32_t>(bytes.size()));
        AddResource(list, 'STR#', id, PStr(""));
    }

    int16_t file = -1;
};

} // namespace

TEST_F(DisplayNames, StandForKeys) {
    Tessary::Umbrane::Framework::String::Table::instance()->load(
        Write("texts.xml", R"(<t><category key="12"/><string key="4" value="Dogwood"/></t>)"));
    names().setDisplayString("Plain", "My own");
    // Item 9 lies beyond the five texts of list 12, so the name inside the tag is shown, and
    // without one the bare number. Item 4 is empty in the list, which lets the table's "Dogwood"
    // through. A tag that cannot be read is shown as it stands.
    const struct {
        const char *stored, *shown;
        bool substituted;
    } cases[] = {
        {"Mahogany", "Mahogany", false},
        {"Plain", "My own", true},
        {"<str t=00012 i=003>", "Cedar", true},
        {"<str t=00012 i=003>Old name</str>", "Cedar", true},
        {"<str t=00012 i=004>Old name</str>", "Dogwood", true}, // from the texts of the interface
        {"<str t=00012 i=009>", "9", true},
        {"<str t=00012 i=009></str>", "9", true},
        {"<str t=00012 i=009>X</str>", "X", true},
        {"<str t=twelve>", "<str t=twelve>", false},
    };
    for (const auto& c : cases) {
        std::string shown;
        EXPECT_EQ(names().getDisplayString(std::string(c.stored), shown), c.substituted) << c.stored;
        EXPECT_EQ(shown, c.shown);
    }
    // A list and an entry come before a readable name, but not before the user's.
    std::string shown;
    EXPECT_TRUE(names().getDisplayString(12, 3, std::string("Mahogany"), shown));
    EXPECT_EQ(shown, "Cedar");
    EXPECT_TRUE(names().getDisplayString(12, 3, std::string("Plain"), shown));
    EXPECT_EQ(shown, "My own");
}

TEST_F(DisplayNames, LeadBackToTheirKeys) {
    Str255 key;
    EXPECT_TRUE(names().getKeyFromLegacyString(PStr("Fir"), 200, key));
    EXPECT_EQ(TextOf(key), "<str t=00200 i=007>");
    EXPECT_FALSE(names().getKeyFromLegacyString(PStr("Elm"), 12, key)); // behind an empty entry
    // A failed search empties the key instead of leaving the earlier one in it.
    EXPECT_EQ(key[0], 0);

    CReverseLookup lookup;
    Str255 name;
    // Fetching the name also notes its key in the lookup, which is what leads back from it.
    // "Other" was not fetched and stays as it is.
    names().getDisplayString(PStr("<str t=00012 i=001>"), name, lookup);
    lookup.convertToKey(name);
    EXPECT_EQ(TextOf(name), "<str t=00012 i=001>");
    lookup.getKey(PStr("Other"), name);
    EXPECT_EQ(TextOf(name), "Other");
}

TEST_F(DisplayNames, OfBrushesAreNamedInTheirFiles) {
    int16_t table = 0, index = 0;
    EXPECT_TRUE(CStringSubstitution::getSubstitutionIndex(
        Write("brush.xml", R"(<b><format-control-parameters substitution-table="12" substitution-index="2"/></b>)"),
        table, index));
    EXPECT_EQ(table, 12);
    EXPECT_EQ(index, 2);
    EXPECT_FALSE(CStringSubstitution::getSubstitutionIndex(Write("none.xml", "<b/>"), table, index));
}

TEST_F(DisplayNames, OfCategoriesComeFromTheFileBesideTheirLibrary) {
    CCategoryNameLookupTable categories;
    const auto load = [&](std::string_view lines) {
        Write("Library.xml", "<brush-category-lookup>\n" + std::string(lines));
        categories.load(Name("Library/"));
    };
    const auto name = [&](const char* key) {
        Str255 shown;
        categories.getName(PStr(key), shown);
        return std::string(TextOf(shown));
    };
    // Pens and Chalk share text 2, "Birch", and the way back from it leads to Chalk. The line with
    // list 0 is the faulty one.
    load(R"(<c t="12" i="2" key="Pens"/>
<c t="12" i="2" key="Chalk"/>
<c t="12" i="1" key="Oils"/>
<c t="0" i="1" key="Ink"/>
<c t="12" i="3" key="Wax"/>
)");
    EXPECT_EQ(name("Pens"), "Birch");
    EXPECT_EQ(name("Wax"), "Wax"); // a faulty line ends the list
    Str255 key;
    EXPECT_TRUE(categories.getKey(PStr("Birch"), key));
    EXPECT_EQ(TextOf(key), "Chalk");

    // A name set by the user outlives a new load, while the keys read from the file are dropped:
    // Oils then shows its own key. The user's name does not lead back to a key.
    categories.setName(PStr("Pens"), PStr("Nibs"));
    load("");
    EXPECT_EQ(name("Pens"), "Nibs");
    EXPECT_EQ(name("Oils"), "Oils");
    EXPECT_FALSE(categories.getKey(PStr("Nibs"), key));
}
