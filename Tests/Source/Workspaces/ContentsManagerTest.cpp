/*
 * Runs the start of the contents and the opening of libraries against real files in a temporary
 * home folder. The tests lay files down first, call Start or Open, and then look at what is on
 * disk: what was copied, set aside, created or removed. Resets are tried for the named workspace,
 * for all of them, and with names that are no proper folder names. The rest covers a start that
 * fails and the default file names.
 */
#include "Platform/Basics/Text.h"
#include "Tests/Source/Workspaces/UserContent.h"

namespace fs = std::filesystem;

namespace {

class Contents : public UserContent {
protected:
    static constexpr auto kWorkspaces = "umbrane/Workspaces/";

    // Makes the missing parent folders too, so a test can name a file at any depth.
    void Fill(const std::string& name) const {
        fs::create_directories(fs::path(At(name)).parent_path());
        Put(name, "kept");
    }
    bool Has(const std::string& name) const { return fs::exists(At(name)); }
};

} // namespace

TEST_F(Contents, AreCopiedAtTheFirstStartOnly) {
    ASSERT_EQ(Start(), noErr);
    const std::string own = At(kWorkspaces) + "Default/Umbrane.papers";
    ResourceFile& papers = *contents().GetPaperTextures();
    // The first pass opens with no copy in the user's folder and has to make it, while the second
    // finds the copy of the first.
    for (const bool first : {true, false}) {
        SCOPED_TRACE(first);
        EXPECT_EQ(fs::exists(own), !first);
        // The copy gets a fixed old time before the second opening. Copying again would give it
        // another one, which the check after the loop would see.
        if (!first) fs::last_write_time(own, fs::file_time_type{});
        ASSERT_EQ(papers.Open(PStr("Umbrane.papers"), ContentDomain::User), noErr);
        EXPECT_GT(papers.GetFRefNum(), 0);
        papers.Close();
    }
    EXPECT_EQ(fs::last_write_time(own), fs::file_time_type{});
    EXPECT_EQ(TextIn(own), TextIn(ShippedFile("Umbrane.papers")));
}

TEST_F(Contents, GiveWayToWhatShipsWhenTheyAreDamaged) {
    ASSERT_EQ(Start(), noErr);
    const std::pair<UmbraneContents*, std::string> libraries[] = {
        {contents().GetPaperTextures(), "Umbrane.papers"}, {contents().GetImagePortfolio(), "Umbrane.portfolio"}};
    for (const auto& [library, name] : libraries) {
        const std::string folder = std::string(kWorkspaces) + "Default/";
        Put(folder + name, "cut off");
        // An earlier damaged file already holds the name that the new one needs. Both have to
        // survive: "cut off" ends up as "Damaged" and "earlier" moves on to "Damaged 2", while the
        // library itself is the shipped one again.
        Put(folder + "Damaged " + name, "earlier");
        EXPECT_EQ(library->Open(PStr(name), ContentDomain::User), noErr) << name;
        EXPECT_EQ(TextIn(At(folder + name)), TextIn(ShippedFile(name))) << name;
        EXPECT_EQ(TextIn(At(folder + "Damaged " + name)), "cut off");
        EXPECT_EQ(TextIn(At(folder + "Damaged 2 " + name)), "earlier");
    }
}

TEST_F(Contents, AreMadeWhereNothingShipsWhenTheirTypeIsKnown) {
    ASSERT_EQ(Start(), noErr);
    ResourceFile& settings = *contents().GetUmbraneSettings();
    // A missing file is made only when a type is given and the domain is the user's. Without the
    // type, or in the layouts, it is just not found, and a name that leads out of the folder is
    // refused as a bad name.
    EXPECT_EQ(settings.Open(PStr("Mine"), ContentDomain::User), fnfErr);
    EXPECT_EQ(settings.Open(PStr("Mine"), ContentDomain::Layouts, 'KVST'), fnfErr);
    EXPECT_EQ(settings.Open(PStr("../Mine"), ContentDomain::User, 'KVST'), bdNamErr);
    EXPECT_EQ(settings.Open(PStr("Mine"), ContentDomain::User, 'KVST'), noErr);
    EXPECT_TRUE(Has(std::string(kWorkspaces) + "Default/Mine"));
}

TEST_F(Contents, GoBackToTheFirstStartAsFarAsAsked) {
    const struct {
        ResetWorkspaceType reset;
        bool keepsCurrent, keepsOther;
    } cases[] = {
        {ResetWorkspaceType::Nothing, true, true},
        {ResetWorkspaceType::CurrentWorkspace, false, true},
        {ResetWorkspaceType::AllWorkspaces, false, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(static_cast<int>(c.reset));
        for (const char* name : {"umbrane/beside", "umbrane/Workspaces/Mine/x", "umbrane/Workspaces/Default/x"})
            Fill(name);
        // This file names the current workspace, ended by a carriage return. So Mine is the
        // current one here, and Default is the other that only a reset of all workspaces removes.
        Put("umbrane/Workspaces/Workspace.name", "Mine\r");
        ASSERT_EQ(Start(c.reset), noErr);
        EXPECT_EQ(Has("umbrane/Workspaces/Mine/x"), c.keepsCurrent);
        EXPECT_EQ(Has("umbrane/Workspaces/Default/x"), c.keepsOther);
        // What lies beside the Workspaces folder stays, whatever the reset.
        EXPECT_TRUE(Has("umbrane/beside"));
    }
}

// A damaged name must not lead a reset to other folders.
TEST_F(Contents, AreOfTheDefaultWorkspaceWhenTheNameIsNoFolders) {
    using namespace std::string_literals;
    // Empty, dots, paths, a zero byte, a byte that is not UTF-8, and 300 letters, which is longer
    // than usual file systems take for one name.
    for (const std::string& name : {""s, "."s, ".."s, "../x"s, "a/b"s, "\0"s, "\xFF"s, std::string(300, 'a')}) {
        SCOPED_TRACE(name);
        // The first three are where such names would lead if they were simply appended to a path:
        // "../x" to umbrane/x and "a/b" to a folder within a folder. Only the file in Default may
        // go.
        for (const char* file : {"x", "umbrane/x/x", "umbrane/Workspaces/a/b/x", "umbrane/Workspaces/Default/x"})
            Fill(file);
        Put("umbrane/Workspaces/Workspace.name", name + '\r');
        ASSERT_EQ(Start(ResetWorkspaceType::CurrentWorkspace), noErr);
        EXPECT_TRUE(Has("x") && Has("umbrane/x/x") && Has("umbrane/Workspaces/a/b/x"));
        EXPECT_FALSE(Has("umbrane/Workspaces/Default/x"));
    }
}

TEST_F(Contents, SayWhenTheirFoldersCannotBeMade) {
    // The data home is now a plain file, so no folder can be made below it. This has to come after
    // the fixture's constructor, which sets the variable to the test folder, and before Start.
    setenv("XDG_DATA_HOME", Put("file", "").c_str(), 1);
    EXPECT_NE(Start(), noErr);
    EXPECT_FALSE(contents().IsInitialized());
    // A start that failed leaves no folder to ask for, and asking throws a string instead of
    // returning an error code.
    EXPECT_THROW(contents().GetDirID(ContentDomain::User), const char*);
}

TEST_F(Contents, HaveNamesByTheirType) {
    Str255 name = {};
    ContentsManager::GetDefaultFileName(name, ContentType::Keys, PlatformType::Common);
    EXPECT_EQ(TextOf(name), "Umbrane Keys.keys");
    // The number 5 gives the same name as the keys do, and the platform may be left out.
    ContentsManager::GetDefaultFileName(name, ContentType{5});
    EXPECT_EQ(TextOf(name), "Umbrane Keys.keys");
    ContentsManager::GetDefaultFileName(name, ContentType::BrushesFolder);
    EXPECT_EQ(TextOf(name), "Brushes");
}
