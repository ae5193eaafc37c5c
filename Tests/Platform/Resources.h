// A resource file for one test, in front of all others.
#pragma once

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Resources.h"
#include "Tests/Basics/TestFolder.h"

#include <filesystem>
#include <string>
#include <unistd.h>

class TestResources {
public:
    TestResources() {
        KeepFolderNumbersAside();
        FSSpec spec;
        SpecFromPath(path_, &spec);
        FSpCreateResFile(&spec, 'KVPC', 'rsrc', 0);
        // Opening the file makes it the current one, and Add relies on that, because AddResource
        // writes to whichever file is current.
        file_ = FSpOpenResFile(&spec, fsRdWrPerm);
    }
    ~TestResources() {
        // Closing writes the changes out, so it comes before the file and its "._" companion are
        // removed.
        CloseResFile(file_);
        std::filesystem::remove(path_);
        std::filesystem::remove(std::filesystem::path(path_).parent_path() /
                                ("._" + std::filesystem::path(path_).filename().string()));
    }
    TestResources(const TestResources&) = delete;
    TestResources& operator=(const TestResources&) = delete;

    void Add(ResType type, int16_t id, std::span<const uint8_t> data) const {
        Handle handle = nullptr;
        // PtrToHand copies the bytes, and AddResource then gives the handle to the file, so it
        // isn't disposed here.
        PtrToHand(data.data(), &handle, static_cast<int32_t>(data.size()));
        AddResource(handle, type, id, nullptr);
    }

private:
    // The process number keeps test runs side by side apart.
    std::string path_ =
        (std::filesystem::temp_directory_path() / ("umbrane-test-" + std::to_string(getpid()) + ".rsrc")).string();
    int16_t file_ = -1;
};
