// Folders of a test's own, gone afterwards.
#pragma once

#include "Platform/Basics/Files.h"

#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>
#include <string>

// Numbers of folders go to a place of the test program's own.
inline void KeepFolderNumbersAside() {
    // A static is set up once, so all folders of the process share this place, and the variable is
    // set before the first test of a folder goes on.
    static const std::string state = [] {
        std::string kept = (std::filesystem::temp_directory_path() / "basics-state-XXXXXX").string();
        kept = mkdtemp(kept.data());
        setenv("XDG_STATE_HOME", kept.c_str(), 1);
        // atexit takes a plain function, so the lambda can't capture the name and reads it from
        // the environment again.
        std::atexit([] { std::filesystem::remove_all(std::getenv("XDG_STATE_HOME")); });
        return kept;
    }();
}

class TemporaryFolder {
public:
    TemporaryFolder() { KeepFolderNumbersAside(); }
    ~TemporaryFolder() { std::filesystem::remove_all(path); }
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    const std::string path = [] {
        std::string name = (std::filesystem::temp_directory_path() / "umbrane-test-XXXXXX").string();
        return std::string(mkdtemp(name.data()));
    }();
};

class FolderTest : public testing::Test {
protected:
    std::string At(const std::string& name) const { return folder + '/' + name; }
    std::string Put(const std::string& name, std::string_view text) const {
        // An ASSERT would need a function without a result, so a failure is only noted here and
        // the path is answered anyway.
        EXPECT_EQ(ReplaceFileContents(At(name), {reinterpret_cast<const uint8_t*>(text.data()), text.size()}), noErr);
        return At(name);
    }
    static std::string TextIn(const std::string& path) {
        std::vector<uint8_t> bytes;
        return ReadFile(path, &bytes) == noErr ? std::string(bytes.begin(), bytes.end()) : "(missing)";
    }
    static FSSpec SpecOf(const std::string& path) {
        FSSpec spec;
        SpecFromPath(path, &spec);
        return spec;
    }

private:
    // It has to stand before the reference below, which is bound to its path: members are set up
    // in the order of their declaration.
    const TemporaryFolder own;

protected:
    const std::string& folder = own.path;
};
