// Names of library items as the user sees them. An item is stored under a readable name, or under a key that stands for
// entry i of string list t: "<str t=00012 i=003>". Narrow text here is in the system's encoding.
#pragma once

#include "Source/Core/Qz/UnicodeString.h"

#include <map>
#include <string>

// Finds the stored name again for a name that was chosen in a list or menu.
class CReverseLookup {
public:
    void add(const unsigned char* display, const unsigned char* stored); // a later one of the same look replaces it
    // The name itself when it isn't known.
    void getKey(const unsigned char* display, unsigned char* stored) const;
    void convertToKey(unsigned char (&name)[256]) const { getKey(name, name); }
    void clear() { names.clear(); }

private:
    std::map<std::string, std::string> names;
};

class CStringSubstitution {
public:
    static CStringSubstitution* getInstance();
    // At the start: false, after saying so, when the file of names is missing.
    static bool initInstance();
    static void shutdown();
    CStringSubstitution(const CStringSubstitution&) = delete;
    CStringSubstitution& operator=(const CStringSubstitution&) = delete;

    // The name to show, always; true when it is another than the stored one.
    bool getDisplayString(const std::string& stored, std::string& display) const;
    bool getDisplayString(const unsigned char* stored, unsigned char* display) const;
    bool getDisplayString(const unsigned char* stored, unsigned char* display, CReverseLookup& lookup) const;
    // For an item known by its list and entry, and perhaps a stored name. The name is written only with true.
    bool getDisplayString(int16_t table, int16_t index, const std::string& stored, std::string& display) const;
    bool getDisplayString(int16_t table, int16_t index, const unsigned char* stored, unsigned char* display) const;

    // The list and entry in a key; false for readable names.
    static bool getTags(const std::string& text, int16_t& table, int16_t& index);
    // The text that a stored name carries behind its key; false when there is none.
    static bool getEmbeddedString(const char* stored, unsigned char* text);
    // The key of a readable name in a string list; false, with an empty key, when the list doesn't have it.
    bool getKeyFromLegacyString(const unsigned char* name, int16_t list, unsigned char* key) const;
    // The list and entry that a brush file names.
    static bool getSubstitutionIndex(const TQzStringUTF8& path, int16_t& table, int16_t& index);

    // Names that the user gave in the current workspace.
    void setDisplayString(const std::string& stored, const std::string& display) { overrides[stored] = display; }
    void forgetName(const std::string& stored) { overrides.erase(stored); }
    bool isOverrideKey(const std::string& stored) const { return overrides.contains(stored); }
    bool getOverrideValue(const std::string& stored, std::string& display) const;
    void clearOverrides() { overrides.clear(); }

private:
    CStringSubstitution();
    ~CStringSubstitution();

    std::string EntryText(int16_t table, int16_t index) const;
    bool NameOfEntry(int16_t table, int16_t index, const std::string& otherwise, std::string& display) const;

    int16_t file = -1;
    std::map<std::string, std::string> overrides;
};

// A stored name as the user sees it.
std::string display_string(const std::string& stored);
