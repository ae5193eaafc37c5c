// A folder of its own for a test, gone afterwards.
#pragma once

#include "Source/Core/Qz/UnicodeString.h"

#include <filesystem>
#include <fstream>
#include <string>
#include <unistd.h>

// Owns its directory: the constructor makes it and the destructor deletes it with its contents.
// Pass it by reference, since a copy would delete the same directory when it goes.
class TempFolder {
public:
    TempFolder() {
        // mkdtemp writes over the six X's in place, so the pattern has to be a writable string.
        std::string pattern = (std::filesystem::temp_directory_path() / "core-XXXXXX").string();
        root = mkdtemp(pattern.data());
    }
    ~TempFolder() {
        // With an error code remove_all reports a failed deletion here instead of throwing out of
        // a destructor.
        std::error_code error;
        std::filesystem::remove_all(root, error);
    }

    std::string Path(const std::string& name) const { return root + "/" + name; }
    TQzStringUTF8 Name(const std::string& name) const { return TQzStringUTF8::FromUTF8(Path(name)); }
    TQzStringUTF8 Write(const std::string& name, std::string_view contents) const {
        std::filesystem::create_directories(std::filesystem::path(Path(name)).parent_path());
        // The stream is a temporary, so the file is flushed and closed before the name is
        // returned.
        std::ofstream(Path(name), std::ios::binary) << contents;
        return Name(name);
    }
    std::string Read(const std::string& name) const {
        std::ifstream file(Path(name), std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    std::string root;
};
