#include "Source/Core/Qz/FileType.h"

#include <algorithm>

bool TQzFileType::ContainsPlatformType(OSType code) const {
    return std::find(platformTypes.begin(), platformTypes.end(), code) != platformTypes.end();
}

void TQzFileType::AddPlatformType(OSType code) {
    if (!ContainsPlatformType(code)) platformTypes.AddElem(code);
}

const TQzFileType* TQzFileTypeList::FindQzFileTypeByID(uint32_t id) const {
    const TQzFileType* found = std::ranges::find(*this, id, &TQzFileType::id);
    return found == end() ? nullptr : found;
}

const TQzFileType* TQzFileTypeList::FindQzFileTypeThatContainsPlatformType(OSType code) const {
    const TQzFileType* found =
        std::ranges::find_if(*this, [code](const TQzFileType& type) { return type.ContainsPlatformType(code); });
    return found == end() ? nullptr : found;
}
