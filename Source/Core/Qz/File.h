// A file or folder named by its full path, and the work on it. A folder's path ends with the separator. Operations
// return library error codes (Allocator.h), 0 for success.
#pragma once

#include "Source/Core/Qz/Containers.h"
#include "Source/Core/Qz/UnicodeString.h"

// Seconds since 1904.
struct TQzSystemTime {
    uint32_t high = 0;
    uint32_t low = 0;
};

struct APIFileInfo {
    bool isDirectory = false;
    bool readOnly = false;
    bool invisible = false;
    TQzSystemTime created;
    TQzSystemTime modified;
    uint64_t dataSize = 0;
    uint64_t resourceSize = 0;
    OSType fileType = 0;
    OSType creator = 0;
};

enum EFilePermission : int8_t { kFileRead = 1, kFileWrite = 2, kFileReadWrite = 3 };
enum EFileSeekType { kSeekFromStart = 0, kSeekFromMark = 1, kSeekFromEnd = 2 };

class TQzFile : public TQzCounted<> {
public:
    static void Create(TQzFile** file);
    static constexpr char GetSeparator() { return '/'; }
    static constexpr char GetPOSIXSeparator() { return '/'; }
    static constexpr char GetHFSSeparator() { return ':'; }

    // Naming. A full path name without a separator replaces the last part of the present path.
    QzErr SetWithPathName(const TQzStringUTF8& path, bool isFolder);
    QzErr SetWithFullPathName(const TQzStringUTF8& path, bool isFolder);
    QzErr SetWithFile(const TQzFile& other);
    QzErr SetWithRelativeFileName(const TQzStringUTF8& name, const TQzStringUTF8& base, bool isFolder);
    void SetBaseName(const TQzStringUTF8& name); // keeps the extension
    void SetExtension(const TQzStringUTF8& extension);

    void GetFileFullPathName(TQzStringUTF8& out) const { out = path; }
    void GetPathName(TQzStringUTF8& out) const; // up to and including the last separator
    void GetFileName(TQzStringUTF8& out) const;
    void GetBaseName(TQzStringUTF8& out) const;  // without the part from the last dot on
    void GetExtension(TQzStringUTF8& out) const; // without its dot
    // The path below a base folder, beginning with the separator.
    void GetRelativeFileName(TQzStringUTF8& out, const TQzStringUTF8& base) const;
    bool IsSameAs(const TQzFile& other) const { return path == other.path; }
    static void JustPathFromPathName(TQzStringUTF8& path);

    // What is known of the file. The last two read what the other calls found, without asking the disk.
    bool Exists() const;
    QzErr GetFileInfo(APIFileInfo& out);
    QzErr SetFileInfo(const APIFileInfo& info);
    QzErr GetPlatformFileType(OSType& type); // '????' when there is no file
    QzErr SetPlatformFileType(OSType type);
    // The same by the numbers of the registry (FileType.h); kQzNotOpen for what it doesn't know.
    QzErr GetQzFileType(uint32_t& id);
    QzErr SetQzFileType(uint32_t id);
    QzErr GetFileFreeSpace(uint64_t& bytes) const;
    void CurrentFileInfo(APIFileInfo& out) const { out = info; }
    bool IsDirectory() const { return info.isDirectory; }

    // Contents. The permission serves the next Open.
    void SetPermissions(EFilePermission wanted) { permission = wanted; }
    void GetPermissions(EFilePermission& out) const { out = permission; }
    bool IsOpen() const { return fork != 0; }
    QzErr Open();
    QzErr Close();
    QzErr Flush(); // until the contents are on the disk
    QzErr Read(void* buffer, uint32_t count, uint32_t* actual = nullptr);
    QzErr Write(const void* buffer, uint32_t count, uint32_t* actual = nullptr);
    QzErr Seek(int64_t offset, EFileSeekType from); // a place beyond the end makes the file longer
    QzErr SetEOF(uint64_t size);
    QzErr GetSize(uint64_t& size) const;
    QzErr GetPhysicalSize(uint64_t& size) const { return GetSize(size); }
    QzErr GetPosition(uint64_t& position) const;

    // On the disk.
    QzErr CreateOnDisk();
    QzErr Remove(bool recursive); // with all that a folder holds
    QzErr Rename(const TQzStringUTF8& name);
    // Copies carry the resources, type and creator along. A copy that fails halfway stops at the first error.
    QzErr CopyTo(TQzFile& destination);
    QzErr CopyRecursive(TQzFile& destination); // kQzBadCopy unless both are files or both folders
    QzErr MoveTo(TQzFile& destination);

    // The folder with all that ships with the application, without a separator at its end; or the running program.
    static QzErr GetAppPath(TQzStringUTF8& out, bool ofProgram);
    static void ConvertPOSIXtoHFS(const TQzStringUTF8& posix, TQzString& hfs);
    static void ConvertHFStoPOSIX(const TQzString& hfs, TQzStringUTF8& posix);

protected:
    TQzFile() = default;
    ~TQzFile() override;

private:
    std::string DiskPath() const; // without a separator at the end
    void SetFileName(const TQzStringUTF8& name);

    TQzStringUTF8 path;
    APIFileInfo info{.fileType = 'TEXT', .creator = 'QZVN'};
    EFilePermission permission = kFileReadWrite;
    int16_t fork = 0;
};
using IQzFile = TQzFile;
