/*
 * Reads a script into a named session and writes that session out again, expecting the same text.
 * The exception is the short form of open, which comes back in the full form with convert_paths 0.
 */
#include "Source/Scripting/RecordingSessions.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/TextWriter.h"
#include "Tests/Source/Scripting/ScriptFolder.h"

class FileTokens : public ScriptFolder {};

TEST_F(FileTokens, KeepTheirTextForm) {
    const std::string script = "umbrane5_open convert_paths 2 \"/home/ada/sea.rif\"\n"
                               "save\n"
                               "save_as \"/home/ada/sky.psd\" type 4 flags 3\n"
                               "revert\n"
                               "close\n";
    // Older scripts name the path alone.
    ASSERT_TRUE(import_session(Put("in.txt", script + "open \"/home/ada/sea.rif\"\n").c_str(), PStr("Read")));
    ASSERT_TRUE(export_session(find_session(PStr("Read")), At("out.txt").c_str()));
    EXPECT_EQ(TextIn(At("out.txt")), script + "umbrane5_open convert_paths 0 \"/home/ada/sea.rif\"\n");
}
