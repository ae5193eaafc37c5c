// How documents are saved as JPEG files: as the user has chosen it the last time.
#pragma once

#include "Source/FileIO/Jpeg/JpegCodec.h"

struct canvas;

extern jpeg_quality jpeg_options;
// Asks the user, who sees the document as it will look; false when he gave up.
bool JPEG_options(canvas& doc);
