// Walks over the items of a folder, and what is known of the mounted volumes.
#pragma once

#include "Source/Core/Qz/ByteString.h"
#include "Source/Core/Qz/File.h"

#include <memory>
#include <string>
#include <vector>

class TQzFileType;
struct VolumeInfo;

// The items in the order of their names; subfolders are given, not entered. With a type, only files of that type by
// their extension or stored type. While an iterator lives, a second one over the same folder gives nothing, so that
// links in circles end.
class TQzFileIterator {
public:
    static std::unique_ptr<TQzFileIterator> Create(const TQzStringUTF8& folder, const TQzFileType* type = nullptr,
                                                   bool resolveAliases = false);
    ~TQzFileIterator();
    TQzFileIterator(const TQzFileIterator&) = delete;
    TQzFileIterator& operator=(const TQzFileIterator&) = delete;

    // Point the file at the next item; More tells whether there was one.
    void First(TQzFile* file);
    void Next(TQzFile* file);
    bool More() const { return more; }

private:
    TQzFileIterator(const TQzStringUTF8& folder, const TQzFileType* type, bool resolveAliases);

    TQzStringUTF8 folder;
    const TQzFileType* type;
    bool resolveAliases;
    bool more = false;
    std::vector<std::string> names;
    size_t index = 0;
};

class TQzVolume {
public:
    static std::unique_ptr<TQzVolume> Create() { return std::make_unique<TQzVolume>(); }

    QzErr SetVolumeFromFile(const TQzFile* file);
    QzErr SetVolumeByName(const TQzString& name); // with or without a colon at its end
    QzErr SetVolumeByNumber(int16_t vRefNum);
    void SetVolume(const VolumeInfo& info); // as it was found, without asking the disk

    void GetVolumeName(TQzString& out) const { out = name; }
    bool GetReadOnly() const { return readOnly; }
    bool GetNetwork() const { return network; }
    bool GetEjected() const { return false; }
    uint64_t GetFreeDiskSpace() const { return freeSpace; }
    uint64_t GetUsedDiskSpace() const { return totalSpace - freeSpace; }
    uint64_t GetTotalDiskSpace() const { return totalSpace; }

private:
    bool readOnly = false;
    bool network = false;
    uint64_t freeSpace = 0;
    uint64_t totalSpace = 0;
    TQzDynamicString name;
};

class TQzVolumeIterator {
public:
    static std::unique_ptr<TQzVolumeIterator> Create() { return std::make_unique<TQzVolumeIterator>(); }

    QzErr First(TQzVolume& volume);
    QzErr Next(TQzVolume& volume);
    bool More() const { return more; }

private:
    size_t index = 0;
    bool more = true;
};
