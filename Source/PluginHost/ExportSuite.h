// What the host offers to a plug-in that saves a document in parts, as GIF or JPEG files.
#pragma once

#include "Source/FileIO/Gif/GifExport.h"
#include "Source/FileIO/Jpeg/JpegOptions.h"

#include <memory>

// Gathers the host's GIF and JPEG functions into one table of pointers. Both preview entries are
// instances of a single template, which builds the control in place and hands it to the caller to
// own.
template <typename Control>
std::unique_ptr<Control> new_preview_control(canvas& part, DialogRef dialog, int16_t item) {
    return std::make_unique<Control>(part, dialog, item);
}

// Each member takes its type and its default from the same function, so a default-constructed
// suite is complete.
struct AIExportSuite {
    decltype(&set_GIF_options) SetGIFOptions = set_GIF_options;
    decltype(&set_JPEG_options) SetJPEGOptions = set_JPEG_options;
    decltype(&GIF_preview) PreviewGIF = GIF_preview;
    decltype(&start_create_gif_color_table) StartColorTable = start_create_gif_color_table;
    decltype(&add_one_part_to_popularity) AddPart = add_one_part_to_popularity;
    decltype(&end_create_gif_color_table) ClearColorTable = end_create_gif_color_table;
    decltype(&new_preview_control<CGIFPreviewCtrl>) NewGIFPreview = new_preview_control<CGIFPreviewCtrl>;
    decltype(&new_preview_control<CJPEGPreviewCtrl>) NewJPEGPreview = new_preview_control<CJPEGPreviewCtrl>;
};
