/*
 * Serves files in two ways. The text functions keep one whole file in a shared buffer, which
 * text_file_start fills, get_next_line walks through and text_file_end empties, so starting
 * another text drops the former. The ez functions work on an IOParam block that ezopen creates,
 * ezread and ezwrite reuse and ezclose frees.
 */
#include "Source/Core/ResourceHelpers.h"

#include "Source/Core/Signature.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <string_view>
#include <vector>

// --- Text files ---

namespace {

struct TextFile {
    std::vector<uint8_t> body;
    // Offset of the next unread byte, from 0 up to body.size().
    size_t position = 0;
};
TextFile text;

} // namespace

TextFileResult text_file_start(const unsigned char* name, int16_t vRefNum, int32_t dirID) {
    text_file_end();
    switch (ReadFile(PathFromParts(vRefNum, dirID, name), &text.body)) {
    case noErr:
        return kTextFileRead;
    case memFullErr:
        return kTextFileNoMemory;
    default:
        return kTextFileNotOpened;
    }
}

std::string_view text_file_rest() {
    // A view into the buffer, valid until text_file_end or the next text_file_start.
    return {reinterpret_cast<const char*>(text.body.data()) + text.position, text.body.size() - text.position};
}

bool get_next_line(char* destination, uint32_t size) {
    const std::string_view rest = text_file_rest();
    // True means that the end was reached and destination was not written.
    if (rest.empty()) return true;
    const size_t length = std::min(rest.find_first_of("\r\n"), rest.size());
    // One byte is kept for the closing zero, so size must be at least 1. With size 4, "abcdef"
    // becomes "abc".
    const size_t copied = std::min<size_t>(length, size - 1);
    std::memcpy(destination, rest.data(), copied);
    destination[copied] = 0;
    // Advances by the full length, so the cut-off part of a long line is dropped. A run of line
    // ends is skipped as one, which covers CR LF and also swallows blank lines.
    text.position += std::min(rest.find_first_not_of("\r\n", length), rest.size());
    return false;
}

void text_file_restart() { text.position = 0; }
void text_file_end() { text = {}; }

OSErr fs_open(const unsigned char* name, int16_t vRefNum, int32_t dirID, int16_t* refNum) {
    return HOpenDF(vRefNum, dirID, name, fsRdPerm, refNum);
}

uint64_t filesize(const FSRef* file) {
    FSCatalogInfo info;
    const OSErr error = FSGetCatalogInfo(file, kFSCatInfoGettableInfo, &info, nullptr, nullptr, nullptr);
    return error ? 0 : info.dataLogicalSize;
}

uint64_t filesize(int16_t vRefNum, int32_t dirID, const unsigned char* name) {
    FSRef file;
    return FSMakeFSRef(vRefNum, dirID, name, &file) == noErr ? filesize(&file) : 0;
}

// --- Plain files by block ---

OSErr ezmake(const unsigned char* name, int16_t vRefNum, int32_t dirID, OSType type, OSType creator) {
    const std::string path = PathFromParts(vRefNum, dirID, name);
    if (path.empty()) return bdNamErr;
    const OSErr error = CreateFile(path, creator, type);
    // An existing file keeps its type, creator and flags.
    return error == dupFNErr ? ReplaceFileContents(path, {}) : error;
}

IOParam* ezopen(const unsigned char* name, int16_t vRefNum, int32_t dirID, int16_t permission) {
    const std::string path = PathFromParts(vRefNum, dirID, name);
    if (path.empty()) return nullptr;
    auto file = std::make_unique<IOParam>();
    OSErr error = OpenFile(path, static_cast<int8_t>(permission), &file->ioRefNum);
    // A missing file is created only when more than reading is asked for, and the open is then
    // tried once more.
    if (error == fnfErr && permission != fsRdPerm && CreateFile(path, kUmbraneSignature, 'TEXT') == noErr)
        error = OpenFile(path, static_cast<int8_t>(permission), &file->ioRefNum);
    return error ? nullptr : file.release();
}

void ezseek(IOParam* file, int64_t offset) {
    // Nothing moves yet: the next transfer applies the position.
    file->ioPosMode = fsFromStart;
    file->ioPosOffset = offset;
}

static OSErr Transfer(IOParam* file, void* buffer, int32_t count, OSErr (*transfer)(ParamBlockRec*)) {
    file->ioBuffer = buffer;
    file->ioReqCount = count;
    const OSErr error = transfer(file);
    // Without this reset, each further call would start again at the last seek offset instead of
    // following on.
    file->ioPosMode = fsAtMark;
    file->ioPosOffset = 0;
    return error;
}

OSErr ezread(IOParam* file, void* buffer, int32_t count) { return Transfer(file, buffer, count, PBReadSync); }
OSErr ezwrite(IOParam* file, const void* buffer, int32_t count) {
    return Transfer(file, const_cast<void*>(buffer), count, PBWriteSync);
}

OSErr ezseteof(IOParam* file, int64_t size) {
    file->ioMisc = size;
    return PBSetEOFSync(file);
}

OSErr ezclose(IOParam* file) {
    if (const OSErr error = PBCloseSync(file)) return error;
    if (const OSErr error = PBFlushVolSync(file)) return error;
    // Freed only after closing and flushing have both succeeded, so the block must not be used
    // after noErr.
    delete file;
    return noErr;
}
