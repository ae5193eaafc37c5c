// How documents are saved as JPEG files: as the user has chosen it the last time.
#pragma once

#include "Source/FileIO/ExportPreview.h"
#include "Source/FileIO/Jpeg/JpegCodec.h"

struct canvas;

extern jpeg_quality jpeg_options;
void set_JPEG_options(const jpeg_quality& wanted); // for plug-ins: without image maps

// The document after it went through a file of the chosen quality.
class CJPEGPreviewCtrl : public ExportPreview {
public:
    using ExportPreview::ExportPreview;
    void SetParams(const jpeg_quality& wanted);
};

// Asks the user, who sees the document as it will look; false when he gave up.
bool JPEG_options(canvas& doc);
