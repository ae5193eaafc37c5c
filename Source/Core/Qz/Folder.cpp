#include "Source/Core/Qz/Folder.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/FileTypes.h"
#include "Source/Core/Qz/FileType.h"

#include <algorithm>
#include <filesystem>

namespace {

std::vector<const TQzFileIterator*> liveIterators;

// Where a link to a folder leads; empty when that folder encloses the link.
std::string ResolveFolderLink(const std::string& link) {
    std::error_code error;
    const auto target = std::filesystem::canonical(link, error);
    if (error) return {};
    const auto folder = std::filesystem::canonical(std::filesystem::path(link).parent_path(), error);
    const bool encloses =
        std::mismatch(target.begin(), target.end(), folder.begin(), folder.end()).first == target.end();
    return encloses ? std::string() : target.string();
}

} // namespace

std::unique_ptr<TQzFileIterator> TQzFileIterator::Create(const TQzStringUTF8& folder, const TQzFileType* type,
                                                         bool resolveAliases) {
    return std::unique_ptr<TQzFileIterator>(new TQzFileIterator(folder, type, resolveAliases));
}

TQzFileIterator::TQzFileIterator(const TQzStringUTF8& path, const TQzFileType* type, bool resolveAliases)
    : folder(path), type(type), resolveAliases(resolveAliases) {
    if (folder.Length() && !folder.IsCharAt(folder.Length() - 1, TQzFile::GetSeparator()))
        folder += TQzFile::GetSeparator();
    if (std::any_of(liveIterators.begin(), liveIterators.end(),
                    [this](const TQzFileIterator* other) { return other->folder == folder; }))
        folder.Empty();
    liveIterators.push_back(this);
}

TQzFileIterator::~TQzFileIterator() { std::erase(liveIterators, this); }

void TQzFileIterator::First(TQzFile* file) {
    names.clear();
    index = 0;
    std::vector<FolderEntry> entries;
    if (folder.Length() && ListFolder(folder.UTF8(), &entries) == noErr)
        for (FolderEntry& entry : entries)
            names.push_back(std::move(entry.name));
    Next(file);
}

void TQzFileIterator::Next(TQzFile* file) {
    for (more = false; !more && index < names.size(); ++index) {
        std::string path = folder.UTF8() + names[index];
        std::error_code error;
        const bool isFolder = std::filesystem::is_directory(path, error);
        if (isFolder && resolveAliases && std::filesystem::is_symlink(path, error)) {
            path = ResolveFolderLink(path);
            if (path.empty()) continue;
        }
        file->SetWithPathName(TQzStringUTF8::FromUTF8(path), isFolder);
        if (!file->Exists()) continue; // gone since the folder was read
        APIFileInfo info;
        file->CurrentFileInfo(info);
        more = isFolder || !type || type->ContainsPlatformType(ExtractFileExtension(TQzStringUTF8::FromUTF8(path))) ||
               type->ContainsPlatformType(info.fileType);
    }
}

QzErr TQzVolume::SetVolumeByNumber(int16_t vRefNum) {
    VolumeInfo info;
    const OSErr error = GetVolumeInfo(vRefNum, &info);
    SetVolume(info);
    return OSErrToQzErr(error);
}

void TQzVolume::SetVolume(const VolumeInfo& info) {
    readOnly = info.readOnly;
    network = info.network;
    freeSpace = info.freeBytes;
    totalSpace = info.totalBytes;
    name.FromCPtr(MacRomanFromUTF8(info.name).c_str());
}

QzErr TQzVolume::SetVolumeFromFile(const TQzFile* file) {
    TQzStringUTF8 folder;
    file->GetPathName(folder);
    int16_t vRefNum = 0;
    int32_t dirID = 0;
    if (const OSErr error = FolderFromPath(folder.UTF8(), &vRefNum, &dirID)) return OSErrToQzErr(error);
    return SetVolumeByNumber(vRefNum);
}

QzErr TQzVolume::SetVolumeByName(const TQzString& volumeName) {
    std::string sought = UTF8FromMacRoman(volumeName.StrGet());
    if (sought.ends_with(':')) sought.pop_back();
    for (const VolumeInfo& volume : MountedVolumes())
        if (volume.name == sought) return SetVolumeByNumber(volume.vRefNum);
    return OSErrToQzErr(nsvErr);
}

QzErr TQzVolumeIterator::First(TQzVolume& volume) {
    index = 0;
    return Next(volume);
}

QzErr TQzVolumeIterator::Next(TQzVolume& volume) {
    const std::vector<VolumeInfo> volumes = MountedVolumes();
    more = index < volumes.size();
    if (!more) return OSErrToQzErr(nsvErr);
    volume.SetVolume(volumes[index++]);
    return 0;
}
