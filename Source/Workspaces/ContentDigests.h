// Tells whether shipped content, and the list of recent brushes, are as the program left them. The digests of what
// ships lie in the keys file, that of the recent brushes in the user's settings. Both files must be open.
#pragma once

#include "Source/Core/Qz/UnicodeString.h"

#include <string>
#include <vector>

struct FSRef;

// Of pattern and nozzle libraries, which are large, only every so many bytes count.
inline constexpr int32_t kLibraryStride = 64 * 1024;

// False when the file or its key is missing, too. The key's name is that of the file.
bool CheckFileKey(const unsigned char* name, const FSRef* file, int32_t stride = 0);
// Says that a file which ships with the program is damaged. Answers false.
bool say_content_damaged();
bool CheckUIFrameworkKeys(); // the layouts of palettes
bool CheckBrushKeys();       // the variants of the default library

// A list that isn't there is as it should be.
bool CheckTrackerKey(const TQzStringUTF8& path, const TQzStringUTF8& keyName);
void SaveTrackerKey(const TQzStringUTF8& path, const TQzStringUTF8& keyName);

// What the two checks of many files look at; the program that makes the keys file goes by them too.
struct KeyedFile {
    std::string key; // in Mac Roman
    std::string path;
};
std::vector<KeyedFile> LayoutFiles(const std::string& folder);
std::vector<KeyedFile> VariantFiles(const std::string& library);
