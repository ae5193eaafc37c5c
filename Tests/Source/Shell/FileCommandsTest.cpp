/*
 * Checks how the next name in a series of saves is found and how the list of recent documents is
 * kept. The list tests open a settings file, add files by their specs and then load the list again
 * before comparing it, so they cover what a later start would find and not only what is in memory.
 */
#include "Source/Shell/FileCommands.h"
#include "Platform/Basics/Text.h"
#include "Source/Shell/RecentDocuments.h"
#include "Tests/Source/Workspaces/UserContent.h"

TEST(NumberedSaves, CountFromTheLastNumber) {
    const std::string longName(101, 'a');
    // Only an underscore with exactly three digits behind a stem counts as a number: _041 goes on
    // to _042, while _41 belongs to the name and gets _001 after it. An empty result means that
    // there is no next name, either past 999 or because the name, here 105 characters with its
    // suffix, is too long.
    const std::pair<std::string, std::string> cases[] = {
        {"picture.rif", "picture_001.rif"},
        {"picture_041.rif", "picture_042.rif"},
        {"picture", "picture_001"},
        {"picture_41.rif", "picture_41_001.rif"},
        {"_041.rif", "_041_001.rif"},
        {"pic_999.rif", ""},
        {longName + ".rif", ""},
        {"Dämmerung.rif", "Dämmerung_001.rif"},
    };
    for (const auto& [name, next] : cases)
        EXPECT_EQ(next_iteration(name), next) << name;
}

namespace {

class RecentDocuments : public UserContent {
protected:
    void SetUp() override {
        ASSERT_EQ(Start(), noErr);
        ASSERT_EQ(contents().GetUmbraneSettings()->Open(PStr("Settings"), ContentDomain::User, 'KVST'), noErr);
        add_recent_documents_list_to_menu();
    }

    // Creates no file, so a name added here need not exist on disk; a test that needs the file
    // creates it first.
    void Add(const std::string& name) const {
        const FSSpec file = SpecOf(At(name));
        add_file_to_recent_documents_list(file.vRefNum, file.parID, file.name);
    }
    // As the next start finds them.
    static std::string Stored() {
        add_recent_documents_list_to_menu();
        std::string names;
        for (const RecentDocument& document : recent_documents())
            names += document.name + " ";
        return names;
    }
};

} // namespace

TEST_F(RecentDocuments, AreTheFiveNewest) {
    for (const char* name : {"a", "b", "c", "d", "b", "e", "f"})
        Add(name);
    // Adding b again moves it to the front instead of listing it twice, so six names are left, and
    // the sixth, a, drops out.
    EXPECT_EQ(Stored(), "f e b d c ");
    FSSpec file;
    // Indices start at 0 with the newest, so 4 is the oldest of the five.
    ASSERT_TRUE(find_recent_document(4, &file));
    EXPECT_EQ(PathFromSpec(file), At("c"));
}

TEST_F(RecentDocuments, KeepAllLettersOfANameWhoseFileIsGone) {
    const std::string name = "Żółw – кот.rif";
    ASSERT_EQ(CreateFile(At(name), 0, 0), noErr);
    Add(name);
    ASSERT_EQ(DeleteFile(At(name)), noErr);
    Stored();
    EXPECT_EQ(recent_document_titles(), std::vector{name});
    FSSpec file;
    ASSERT_TRUE(find_recent_document(0, &file));
    EXPECT_EQ(PathFromSpec(file), At(name));
}

TEST_F(RecentDocuments, LoseThoseOfAnotherComputer) {
    ASSERT_EQ(CreateFile(At("here"), 0, 0), noErr);
    for (const char* name : {"elsewhere", "here", "nowhere"})
        Add(name);
    remove_missing_files_from_recent_documents_list();
    EXPECT_EQ(Stored(), "here ");
}

TEST_F(RecentDocuments, HaveTheOneThatIsOpenedAgainFirstUnlessItIsNoGood) {
    for (const char* name : {"a", "b", "c"})
        Add(name);
    // The list is c b a, so index 1 is b, which then moves to the front.
    current_recent_document = 1;
    Add("b");
    EXPECT_EQ(Stored(), "b c a ");
    // The index is still 1, which is now c, so c goes and b a remain.
    remove_current_file_from_recent_documents_list();
    // Global state, put back so that later tests have no current document.
    current_recent_document = -1;
    EXPECT_EQ(Stored(), "b a ");
}

TEST_F(RecentDocuments, KnowTheNumbersOfASeries) {
    constexpr std::pair<const char*, bool> cases[] = {
        {"sea", true},     {"sea.rif", true},   {"sea_012.rif", true}, {"sea_012", true},
        {"sea_12", false}, {"sea2.rif", false}, {"lake", false},       {"se", false},
    };
    for (const auto& [stored, same] : cases)
        EXPECT_EQ(compare_filename_for_iterations(PStr(stored), PStr("sea")), same) << stored;
}
