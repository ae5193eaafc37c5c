#include "Source/Core/Qz/File.h"

#include "Platform/Basics/CoreFoundation.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/Qz/ByteString.h"
#include "Source/Core/Qz/FileType.h"
#include "Source/Core/Qz/Folder.h"

#include <filesystem>

void TQzFile::Create(TQzFile** file) {
    if (file) QzHandOut(file, new TQzFile);
}

TQzFile::~TQzFile() { Close(); }

std::string TQzFile::DiskPath() const {
    std::string disk = path.UTF8();
    while (disk.size() > 1 && disk.back() == '/')
        disk.pop_back();
    return disk;
}

QzErr TQzFile::SetWithPathName(const TQzStringUTF8& newPath, bool isFolder) {
    path = newPath;
    if (isFolder && !(path.Length() && path.IsCharAt(path.Length() - 1, GetSeparator()))) path += GetSeparator();
    info.isDirectory = isFolder;
    if (APIFileInfo known; Exists()) GetFileInfo(known);
    return 0;
}

QzErr TQzFile::SetWithFullPathName(const TQzStringUTF8& newPath, bool isFolder) {
    if (newPath.FindCharPos(GetSeparator()) >= 0) return SetWithPathName(newPath, isFolder);
    SetFileName(newPath);
    return SetWithPathName(TQzStringUTF8(path), isFolder);
}

QzErr TQzFile::SetWithFile(const TQzFile& other) {
    permission = other.permission;
    return SetWithFullPathName(other.path, other.info.isDirectory);
}

QzErr TQzFile::SetWithRelativeFileName(const TQzStringUTF8& name, const TQzStringUTF8& base, bool isFolder) {
    if (!name.IsCharAt(0, GetSeparator())) return SetWithFullPathName(name, isFolder);
    TQzStringUTF8 whole(base);
    if (whole.Length()) whole.SetLength(whole.Length() - 1);
    return SetWithFullPathName(whole + name, isFolder);
}

void TQzFile::SetFileName(const TQzStringUTF8& name) {
    JustPathFromPathName(path);
    path += name;
}

void TQzFile::SetBaseName(const TQzStringUTF8& name) {
    TQzStringUTF8 extension;
    GetExtension(extension);
    SetFileName(name);
    if (extension.Length()) path += TQzStringUTF8('.') + extension;
}

void TQzFile::SetExtension(const TQzStringUTF8& extension) {
    const int32_t dot = path.FindCharPosFromRight('.');
    if (dot > path.FindCharPosFromRight(GetSeparator())) path.SetLength(static_cast<uint32_t>(dot));
    path += TQzStringUTF8('.') + extension;
}

void TQzFile::JustPathFromPathName(TQzStringUTF8& path) {
    path.SetLength(static_cast<uint32_t>(path.FindCharPosFromRight(GetSeparator()) + 1));
}

void TQzFile::GetPathName(TQzStringUTF8& out) const {
    out = path;
    JustPathFromPathName(out);
}

void TQzFile::GetFileName(TQzStringUTF8& out) const {
    out = path;
    if (info.isDirectory)
        while (out.Length() && out.IsCharAt(out.Length() - 1, GetSeparator()))
            out.SetLength(out.Length() - 1);
    const int32_t separator = out.FindCharPosFromRight(GetSeparator());
    // A file in the root folder keeps its separator.
    if (separator > 0 || info.isDirectory) out.EraseStr(0, static_cast<uint32_t>(separator + 1));
}

void TQzFile::GetBaseName(TQzStringUTF8& out) const {
    GetFileName(out);
    if (const int32_t dot = out.FindCharPosFromRight('.'); dot >= 0) out.SetLength(static_cast<uint32_t>(dot));
}

void TQzFile::GetExtension(TQzStringUTF8& out) const {
    const int32_t dot = path.FindCharPosFromRight('.');
    const bool hasOne = dot > path.FindCharPosFromRight(GetSeparator());
    out = path;
    out.EraseStr(0, hasOne ? static_cast<uint32_t>(dot) + 1 : out.Length());
}

void TQzFile::GetRelativeFileName(TQzStringUTF8& out, const TQzStringUTF8& base) const {
    out = path;
    TQzStringUTF8 start(path);
    start.SetLength(base.Length());
    if (base.Length() && start.IsEqualNotCaseSensitive(base)) out.EraseStr(0, base.Length() - 1);
}

bool TQzFile::Exists() const {
    FSRef ref;
    return RefFromPath(DiskPath(), &ref) == noErr;
}

QzErr TQzFile::GetFileInfo(APIFileInfo& out) {
    FSRef ref;
    FSCatalogInfo known;
    if (const OSErr error = RefFromPath(DiskPath(), &ref)) return OSErrToQzErr(error);
    if (const OSErr error = FSGetCatalogInfo(&ref, kFSCatInfoGettableInfo, &known, nullptr, nullptr, nullptr))
        return OSErrToQzErr(error);

    info = {.isDirectory = (known.nodeFlags & kFSNodeIsDirectoryMask) != 0,
            .readOnly = (known.finderInfo.fdFlags & kNameLocked) != 0,
            .invisible = (known.finderInfo.fdFlags & kIsInvisible) != 0,
            .created = {0, known.createDate.lowSeconds},
            .modified = {0, known.contentModDate.lowSeconds}};
    if (VolumeInfo volume; GetVolumeInfo(known.volume, &volume) == noErr) info.readOnly |= volume.readOnly;
    if (!info.isDirectory) {
        info.dataSize = known.dataLogicalSize;
        info.resourceSize = known.rsrcLogicalSize;
        info.fileType = known.finderInfo.fdType;
        info.creator = known.finderInfo.fdCreator;
    }
    out = info;
    return 0;
}

QzErr TQzFile::SetFileInfo(const APIFileInfo& newInfo) {
    info = newInfo;
    FSRef ref;
    FSCatalogInfo known;
    if (const OSErr error = RefFromPath(DiskPath(), &ref)) return OSErrToQzErr(error);
    if (const OSErr error = FSGetCatalogInfo(&ref, kFSCatInfoGettableInfo, &known, nullptr, nullptr, nullptr))
        return OSErrToQzErr(error);
    auto& flags = known.finderInfo.fdFlags;
    flags = static_cast<uint16_t>(flags & ~(kNameLocked | kIsInvisible));
    flags = static_cast<uint16_t>(flags | (info.readOnly ? kNameLocked : 0) | (info.invisible ? kIsInvisible : 0));
    known.createDate.lowSeconds = info.created.low;
    known.contentModDate.lowSeconds = info.modified.low;
    known.finderInfo.fdType = info.fileType;
    known.finderInfo.fdCreator = info.creator;
    return OSErrToQzErr(FSSetCatalogInfo(&ref, kFSCatInfoSettableInfo, &known));
}

QzErr TQzFile::GetPlatformFileType(OSType& type) {
    FInfo known;
    const OSErr error = ::GetFileInfo(DiskPath(), &known);
    type = error ? '\?\?\?\?' : known.fdType;
    return error == fnfErr || error == dirNFErr ? 0 : OSErrToQzErr(error);
}

QzErr TQzFile::SetPlatformFileType(OSType type) {
    info.fileType = type;
    FInfo known;
    if (::GetFileInfo(DiskPath(), &known) != noErr) return 0;
    known.fdType = type;
    return OSErrToQzErr(::SetFileInfo(DiskPath(), known));
}

QzErr TQzFile::GetQzFileType(uint32_t& id) {
    OSType code = 0;
    if (const QzErr error = GetPlatformFileType(code)) return error;
    const TQzFileTypeList* all = TQzFileType::GetAllTypes();
    const TQzFileType* type = all ? all->FindQzFileTypeThatContainsPlatformType(code) : nullptr;
    if (!type) return kQzNotOpen;
    id = type->id;
    return 0;
}

QzErr TQzFile::SetQzFileType(uint32_t id) {
    const TQzFileTypeList* all = TQzFileType::GetAllTypes();
    const TQzFileType* type = all ? all->FindQzFileTypeByID(id) : nullptr;
    if (!type) return kQzNotOpen;
    OSType code = 0;
    if (const QzErr error = GetPlatformFileType(code)) return error;
    if (type->ContainsPlatformType(code) || type->PlatformTypes().GetElemCount() == 0) return 0;
    return SetPlatformFileType(type->PlatformTypes()[0]);
}

QzErr TQzFile::GetFileFreeSpace(uint64_t& bytes) const {
    TQzVolume volume;
    const QzErr error = volume.SetVolumeFromFile(this);
    bytes = volume.GetFreeDiskSpace();
    return error;
}

QzErr TQzFile::Open() {
    if (IsOpen()) return 0;
    return OSErrToQzErr(OpenFile(DiskPath(), permission, &fork));
}

QzErr TQzFile::Close() { return IsOpen() ? OSErrToQzErr(FSCloseFork(std::exchange(fork, int16_t{0}))) : 0; }

QzErr TQzFile::Flush() { return IsOpen() ? OSErrToQzErr(FSFlushFork(fork)) : kQzNotOpen; }

QzErr TQzFile::Read(void* buffer, uint32_t count, uint32_t* actual) {
    uint32_t moved = 0;
    const QzErr error = IsOpen() ? OSErrToQzErr(FSReadFork(fork, fsAtMark, 0, count, buffer, &moved)) : kQzNotOpen;
    if (actual) *actual = moved;
    return error;
}

QzErr TQzFile::Write(const void* buffer, uint32_t count, uint32_t* actual) {
    uint32_t moved = 0;
    const QzErr error = IsOpen() ? OSErrToQzErr(FSWriteFork(fork, fsAtMark, 0, count, buffer, &moved)) : kQzNotOpen;
    if (actual) *actual = moved;
    return error;
}

QzErr TQzFile::Seek(int64_t offset, EFileSeekType from) {
    if (!IsOpen()) return kQzNotOpen;
    int64_t start = 0;
    if (from == kSeekFromMark) FSGetForkPosition(fork, &start);
    if (from == kSeekFromEnd) FSGetForkSize(fork, &start);
    OSErr error = FSSetForkPosition(fork, fsFromStart, start + offset);
    if (error == eofErr) {
        error = FSSetForkSize(fork, fsFromStart, start + offset);
        if (!error) error = FSSetForkPosition(fork, fsFromStart, start + offset);
    }
    return OSErrToQzErr(error);
}

QzErr TQzFile::SetEOF(uint64_t size) {
    return IsOpen() ? OSErrToQzErr(FSSetForkSize(fork, fsFromStart, static_cast<int64_t>(size))) : kQzNotOpen;
}

QzErr TQzFile::GetSize(uint64_t& size) const {
    int64_t known = 0;
    const QzErr error = IsOpen() ? OSErrToQzErr(FSGetForkSize(fork, &known)) : kQzNotOpen;
    size = static_cast<uint64_t>(known);
    return error;
}

QzErr TQzFile::GetPosition(uint64_t& position) const {
    int64_t known = 0;
    const QzErr error = IsOpen() ? OSErrToQzErr(FSGetForkPosition(fork, &known)) : kQzNotOpen;
    position = static_cast<uint64_t>(known);
    return error;
}

QzErr TQzFile::CreateOnDisk() {
    if (!info.isDirectory) return OSErrToQzErr(CreateFile(DiskPath(), 0, 0));
    FSSpec spec;
    int32_t folder = 0;
    if (const OSErr error = SpecFromPath(DiskPath(), &spec); error && error != fnfErr) return OSErrToQzErr(error);
    return OSErrToQzErr(FSpDirCreate(&spec, smSystemScript, &folder));
}

QzErr TQzFile::Remove(bool recursive) {
    const std::string disk = DiskPath();
    std::error_code error;
    // A link to a folder goes alone, without what it leads to.
    if (recursive && std::filesystem::is_directory(std::filesystem::symlink_status(disk, error)))
        for (std::filesystem::directory_iterator at(disk, error), end; !error && at != end; at.increment(error)) {
            std::filesystem::remove_all(*at, error);
            if (error) return kQzIOError;
        }
    return OSErrToQzErr(DeleteFile(disk));
}

QzErr TQzFile::Rename(const TQzStringUTF8& name) {
    if (name.Length() > 254) return kQzFailed;
    TQzCountedPtr<TQzFile> target;
    Create(&target);
    target->path = path;
    if (info.isDirectory) target->path = TQzStringUTF8::FromUTF8(DiskPath());
    if (name.FindCharPos(GetSeparator()) >= 0)
        target->path = name;
    else
        target->SetFileName(name);
    if (target->Exists()) return kQzFailed;
    if (const OSErr error = MoveFile(DiskPath(), target->DiskPath())) return OSErrToQzErr(error);
    return SetWithPathName(target->path, info.isDirectory);
}

QzErr TQzFile::CopyTo(TQzFile& destination) {
    const QzErr error = OSErrToQzErr(CopyFile(DiskPath(), destination.DiskPath()));
    if (APIFileInfo copied; !error) destination.GetFileInfo(copied);
    return error;
}

QzErr TQzFile::CopyRecursive(TQzFile& destination) {
    if (!Exists() || info.isDirectory != destination.info.isDirectory) return kQzBadCopy;
    if (!info.isDirectory) return CopyTo(destination);
    // A folder copied into itself would never end.
    if (destination.path.UTF8().starts_with(path.UTF8())) return kQzBadCopy;
    if (!destination.Exists())
        if (const QzErr error = destination.CreateOnDisk()) return error;

    std::vector<FolderEntry> entries;
    if (const OSErr error = ListFolder(DiskPath(), &entries)) return OSErrToQzErr(error);
    for (const FolderEntry& entry : entries) {
        TQzCountedPtr<TQzFile> from, to;
        Create(&from);
        Create(&to);
        const TQzStringUTF8 name = TQzStringUTF8::FromUTF8(entry.name);
        from->SetWithPathName(path + name, entry.isFolder);
        to->SetWithPathName(destination.path + name, entry.isFolder);
        if (const QzErr error = from->CopyRecursive(*to)) return error;
    }
    return 0;
}

QzErr TQzFile::MoveTo(TQzFile& destination) {
    if (MoveFile(DiskPath(), destination.DiskPath()) != noErr) {
        // Another volume, perhaps: the original goes when the copy is whole.
        if (const QzErr error = CopyRecursive(destination)) return error;
        return Remove(true);
    }
    APIFileInfo moved;
    return destination.GetFileInfo(moved);
}

QzErr TQzFile::GetAppPath(TQzStringUTF8& out, bool ofProgram) {
    CFBundleRef bundle = CFBundleGetMainBundle();
    if (!bundle) return kQzFailed;
    CFURLRef url = ofProgram ? CFBundleCopyExecutableURL(bundle) : CFBundleCopyBundleURL(bundle);
    out = TQzStringUTF8::FromUTF8(PathFromURL(url));
    CFRelease(url);
    return 0;
}

void TQzFile::ConvertPOSIXtoHFS(const TQzStringUTF8& posix, TQzString& hfs) {
    hfs.FromCPtr(MacRomanFromUTF8(HFSPathFromPOSIX(posix.UTF8())).c_str());
}

void TQzFile::ConvertHFStoPOSIX(const TQzString& hfs, TQzStringUTF8& posix) {
    posix = TQzStringUTF8::FromUTF8(POSIXPathFromHFS(UTF8FromMacRoman(hfs.StrGet())));
}
