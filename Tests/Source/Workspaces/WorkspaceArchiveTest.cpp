/*
 * Builds small zip archives with libzip and unpacks them into a folder named New. Entries that
 * point outside, or that are links, must make the whole import fail without leaving anything
 * behind.
 */
#include "Source/Workspaces/WorkspaceArchive.h"

#include "Tests/Basics/TestFolder.h"

#include <sys/stat.h>
#include <zip.h>

namespace fs = std::filesystem;

class WorkspaceArchive : public FolderTest {
protected:
    bool Import() {
        return make_whole_folder(At("New"), [&](auto& place) { return Compression::Decompress(At("a.uws"), place); });
    }
    // Entry 1 is the one under test and comes after a harmless one, so a failure happens when
    // something may already have been unpacked. Its Unix mode belongs in the upper 16 bits of the
    // attributes. The content ".." serves as the target when the mode says link.
    void WriteArchive(const std::string& name, uint32_t mode) {
        zip_t* zip = zip_open(At("a.uws").c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
        zip_file_add(zip, "harmless", zip_source_buffer(zip, "x", 1, 0), 0);
        zip_file_add(zip, name.c_str(), zip_source_buffer(zip, "..", 2, 0), 0);
        zip_file_set_external_attributes(zip, 1, 0, ZIP_OPSYS_UNIX, mode << 16);
        zip_close(zip);
    }
};

TEST_F(WorkspaceArchive, LeavesNothingOfAnArchiveThatLeadsOutside) {
    const std::pair<std::string, uint32_t> entries[] = {
        {"../x", S_IFREG}, {"in/../../x", S_IFREG}, {At("x"), S_IFREG}, {"link", S_IFLNK}};
    for (const auto& [name, mode] : entries) {
        WriteArchive(name, mode);
        EXPECT_FALSE(Import()) << name;
        // The one thing left is the archive itself, so neither New nor x was made.
        EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1) << name;
    }
}

TEST_F(WorkspaceArchive, KeepsAnyNameAndNeverFillsAFolderThatIsThere) {
    WriteArchive("Pinsel/\"naïve\" $1", S_IFREG);
    ASSERT_TRUE(Import());
    EXPECT_EQ(fs::file_size(At("New/Pinsel/\"naïve\" $1")), 2u);
    // New is there from the first import, so the same archive is now refused.
    EXPECT_FALSE(Import());
}
