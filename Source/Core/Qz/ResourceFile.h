// The core library's own reader of resource files, which needs no resource manager, and the indexed strings in them.
#pragma once

#include "Source/Core/Qz/ByteString.h"
#include "Source/Core/Qz/File.h"

#include <memory>
#include <vector>

class TQzResourceFile {
public:
    struct Resource {
        OSType type = 0;
        int16_t id = 0;
        TQzString255 name;
        uint32_t offset = 0; // of its length and data in the file
    };

    // Reads the resource map; the file stays open as long as this lives. A damaged map holds no resources.
    explicit TQzResourceFile(TQzFile* file);
    ~TQzResourceFile();

    bool IsValid() const { return valid; }
    // The file that is searched after this one.
    void SetNext(TQzResourceFile* file) { next = file; }
    TQzResourceFile* GetNext() const { return next; }

    // kQzNoResource when it is missing or its data does not lie in the file.
    QzErr GetOneResource(OSType type, int16_t id, std::vector<char>& data) const;
    // Index counts from 1.
    QzErr GetIndString(TQzString& out, int16_t list, int16_t index, bool thisFileOnly) const;

    // The file that QzGetIndString searches first; none at start and after ShutDown.
    static void InitCurrentRessourceFile();
    static void SetCurrent(const TQzResourceFile* file);
    static void ShutDown();

private:
    bool ReadMap();

    TQzCountedPtr<TQzFile> file;
    std::vector<Resource> resources;
    TQzResourceFile* next = nullptr;
    uint64_t fileSize = 0;
    bool valid = false;
};

QzErr QzGetIndString(TQzString& out, int16_t list, int16_t index);

// The process-wide table, from the data of resource 'TRSL' 10000; null before.
void InitAsciiTranslationTable(const unsigned char* data, uint32_t size);
const TQzAsciiTranslationTable* GetAsciiTranslationTable();
