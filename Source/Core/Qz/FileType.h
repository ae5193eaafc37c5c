// Kinds of files by the library's own numbers, each with the stored types and extension codes that stand for it.
#pragma once

#include "Source/Core/Qz/ByteString.h"
#include "Source/Core/Qz/Containers.h"

class TQzFileTypeList;

class TQzFileType {
public:
    // The registry through which files tell and take their kind. The program keeps none.
    static inline const TQzFileTypeList* fgAllFileTypeList = nullptr;
    static const TQzFileTypeList* GetAllTypes() { return fgAllFileTypeList; }

    bool ContainsPlatformType(OSType code) const;
    void AddPlatformType(OSType code);
    const TQzArray<OSType>& PlatformTypes() const { return platformTypes; }

    uint32_t id = 0;
    uint32_t familyID = 0;
    TQzString31 name;

private:
    TQzArray<OSType> platformTypes;
};

struct TQzFileTypeFamily {
    uint32_t familyID = 0;
    TQzString31 name;
};

// Both give the first match, or null.
class TQzFileTypeList : public TQzClassArray<TQzFileType> {
public:
    const TQzFileType* FindQzFileTypeByID(uint32_t id) const;
    const TQzFileType* FindQzFileTypeThatContainsPlatformType(OSType code) const;
};
