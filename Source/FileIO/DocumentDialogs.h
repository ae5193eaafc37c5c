// The kind of file that a document is saved as.
#pragma once

#include "Platform/Basics/Types.h"

class UmbrFileType {
public:
    int16_t GetFileType() const { return type; }
    void SetFileType(int16_t index) { type = index; }

private:
    int16_t type = 1; // 1 RIFF, 2 TIFF, 3 PICT, 4 Photoshop, 5 BMP, 6 GIF, 7 JPEG
};
