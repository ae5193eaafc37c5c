// The names of brush categories as the user sees them. A category's key is the name of its folder.
#pragma once

#include "Source/Core/Qz/UnicodeString.h"

#include <map>
#include <string>

class CCategoryNameLookupTable {
public:
    static CCategoryNameLookupTable* getInstance(); // the shared one

    // Replaces the names by those of a brush library: its folder's path leads to the file of names beside it.
    void load(const TQzStringUTF8& path);
    // Entry `index` of a string list names the category.
    void add(int16_t table, int16_t index, const char* key);
    void clear() { names.clear(); }

    // The key itself, and false, when the category has no name.
    bool getName(const unsigned char* key, unsigned char* name) const;
    // The first category of that name; false, with an empty key, when there is none. Names given by the user don't
    // count.
    bool getKey(const unsigned char* name, unsigned char* key) const;

    // Names that the user gave in the current workspace.
    void setName(const unsigned char* key, const unsigned char* name);
    void forgetName(const std::string& key) { overrides.erase(key); }
    bool isOverrideKey(const std::string& key) const { return overrides.contains(key); }
    void clearOverrides() { overrides.clear(); }

private:
    std::map<std::string, std::string> names, overrides;
};
