/*
 * Keeps one table of the document formats and answers from it which functions read, write and
 * measure a format and which file type it has. A format is known by its place in the table,
 * counted from 1, and types and name extensions are both turned into that place. The window's
 * proxy icon follows it too. get_cfs_type finds the type of a file on disk, from which a place can
 * be looked up.
 */
#include "Source/FileIO/DocumentKinds.h"

#include "Platform/Basics/FileTypes.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/Signature.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/FileIO/Bmp/Bmp.h"
#include "Source/FileIO/Frames/PictFile.h"
#include "Source/FileIO/Gif/GifFile.h"
#include "Source/FileIO/Jpeg/JpegDocument.h"
#include "Source/FileIO/Native/RiffPreview.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/Native/RiffWriter.h"
#include "Source/FileIO/Photoshop/PsdReader.h"
#include "Source/FileIO/Photoshop/PsdWriter.h"
#include "Source/FileIO/Tiff/TiffReader.h"
#include "Source/FileIO/Tiff/TiffWriter.h"

#include <algorithm>

namespace {

constexpr OSType kNoDocument = '\?\?\?\?';

// The native functions take other arguments than the table's, so three small ones stand between.
// Of the wishes only the file and placing reach open_RIFF.
canvas* open_native(std::istream& in, const read_request& wishes) {
    return open_RIFF(in, &wishes.file, true, wishes.placing);
}
int16_t save_native(const write_request& wishes) { return save_data(&wishes.doc, wishes.with_resources); }
bool native_size(std::fstream& in, const FSSpec&, int16_t& rows, int16_t& columns) {
    return read_RIFF_size(in, rows, columns);
}

// A new kind stands last, since scripts hold the places. Its extension stands in Platform/Basics/FileTypes.cpp.
constexpr document_kind kTable[] = {
    {'RIFF', "RIFF", open_native, save_native, native_size},
    {'TIFF', "TIFF", open_TIFF, create_TIFF, read_TIFF_size},
    {'PICT', "PICT", open_PICT, save_PICT, read_PICT_size},
    {'8BPS', "Photoshop", open_PhotoShop, create_PhotoShop, read_plopper_size},
    {'BMP ', "BMP", open_BMP, create_Bitmap, read_BMP_size},
    {'GIFf', "GIF", open_GIF, create_GIF, read_GIF_size},
    {'JPEG', "JPEG", open_JPEG, create_JPEG, read_JPEG_size},
};
// Stops the build when a new row pushes JPEG off the place that UmbrFileType::Jpeg names.
static_assert(kTable[UmbrFileType::Jpeg - 1].type == 'JPEG');
#ifndef __SANITIZE_ADDRESS__ // under the sanitisers no function's address is a constant
// Readers and measurers are called without a test for null; only write may be missing.
static_assert(std::ranges::all_of(kTable, [](const document_kind& kind) { return kind.read && kind.measure; }));
#endif

} // namespace

std::span<const document_kind> document_kinds() { return kTable; }

const document_kind* find_document_kind(int16_t index) {
    return index >= 1 && index <= std::ssize(kTable) ? &kTable[index - 1] : nullptr;
}

// The address is compared, so the native kind must be the table's own row and not a copy of it.
std::string chooser_name(const document_kind& kind) {
    constexpr int16_t kKeepsEverything = 105;
    return &kind == kTable ? message_text(kKeepsEverything) : kind.name;
}

void UmbrFileType::SetFileType(int16_t index) {
    constexpr int16_t kOnSystemDisk = -32768;
    type = index;
    if (proxy_updates) SetWindowProxyCreatorAndType(window, kUmbraneSignature, sot2type(index), kOnSystemDisk);
}

// Window and flag are set first because SetFileType reads both. Without a window the flag is
// false, so no proxy is touched.
void UmbrFileType::SetWindow(WindowRef document_window, bool proxyUpdates) {
    window = document_window;
    proxy_updates = window && proxyUpdates;
    SetFileType(type);
}

// TIFF stands at offset 1 and so gives 2.
int16_t UmbrFileType::type2sot(OSType type) {
    const auto found = std::ranges::find(kTable, type, &document_kind::type);
    return found == std::end(kTable) ? int16_t{None} : static_cast<int16_t>(found - kTable + 1);
}

OSType UmbrFileType::sot2type(int16_t index) {
    const document_kind* kind = find_document_kind(index);
    return kind ? kind->type : kNoDocument;
}

// No kind has type 0, so a name whose extension sets no type gives None.
int16_t get_file_type(const unsigned char* name) {
    OSType type = 0;
    GetFileTypeFromExt(name, type);
    return UmbrFileType::type2sot(type);
}

bool is_right_extension(const unsigned char* name, int16_t index) { return get_file_type(name) == index; }

// Shortens the Pascal string through its length byte: in "poster.jpg" the dot is at 6, which
// becomes the length. The last dot counts whether or not a known extension follows, but a leading
// one stays.
void remove_extension(unsigned char* name) {
    const size_t dot = TextOf(name).rfind('.');
    if (dot != std::string_view::npos && dot > 0) name[0] = static_cast<unsigned char>(dot);
}

std::string without_extension(const std::string& name) {
    OSType type = 0;
    GetFileTypeFromExt(PStr(name), type);
    const size_t dot = name.rfind('.');
    // Without a dot, rfind gives npos and substr returns the whole name.
    return type && dot > 0 ? name.substr(0, dot) : name;
}

void append_extension(unsigned char* name, int16_t index, bool lowercase) {
    const char* known = GetExtFromFileType(UmbrFileType::sot2type(index), false);
    if (!known || !name) return;
    std::string extension = known;
    if (lowercase) std::ranges::transform(extension, extension.begin(), [](char c) { return std::tolower(c); });
    SetPascal(name, std::string(TextOf(name)) + '.' + extension);
}

bool get_cfs_type(const FSSpec* file, OSType* type, bool report) {
    int16_t fork = 0;
    // Opening the data fork shows whether the file can be read. The type is left alone when it
    // can't.
    const OSErr error = FSpOpenDF(file, fsRdPerm, &fork);
    if (error == noErr) {
        FSClose(fork);
        FInfo info;
        FSpGetFInfo(file, &info);
        *type = info.fdType;
        // For these two the recorded type wins over the extension, so a WebP file named photo.jpg
        // stays WebP.
        const bool is_misnamed = *type == 'PNGf' || *type == 'WebP'; // as browsers save them
        if (!is_misnamed) GetFileTypeFromExt(file->name, *type);
        return true;
    }
    if (!report) return false;
    constexpr int16_t kTooManyOpen = 18, kNotOpened = 347, kNotAllowed = 1941;
    say_of_file(error == tmfoErr   ? kTooManyOpen
                : error == fnfErr  ? kFileGone
                : error == permErr ? kNotAllowed
                                   : kNotOpened,
                PathFromSpec(*file).c_str());
    return false;
}
