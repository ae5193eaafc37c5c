// A test's own folder, with paths as the core library takes them.
#pragma once

#include "Source/Core/Qz/UnicodeString.h"
#include "Tests/Basics/TestFolder.h"

#include <fstream>

class CoreFolder : public FolderTest {
protected:
    TQzStringUTF8 Name(const std::string& name) const { return TQzStringUTF8::FromUTF8(At(name)); }
    TQzStringUTF8 Write(const std::string& name, std::string_view text) const {
        std::filesystem::create_directories(std::filesystem::path(At(name)).parent_path());
        std::ofstream(At(name), std::ios::binary) << text; // Put would wait for the disk each time
        return Name(name);
    }
    std::string Read(const std::string& name) const { return TextIn(At(name)); }
};
