/*
 * Fetches the size and a small picture of a native document. The size comes from the framework,
 * which reads the stream through CRiffDataStream; the picture comes from a record of the section
 * at the start of the file or, failing that, from the resource fork. The picture functions answer
 * null when they find nothing usable.
 */
#include "Source/FileIO/Native/RiffPreview.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Resources.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/FileIO/Native/RowCodec.h"

#include <algorithm>

void CRiffDataStream::read(void* buffer, int count) { stream.read(static_cast<char*>(buffer), count); }
void CRiffDataStream::write(const void* buffer, int count) { stream.write(static_cast<const char*>(buffer), count); }
void CRiffDataStream::seek(int offset, seek_direction direction) {
    // Indexed by the value of the direction, so the order must match that of seek_direction.
    constexpr std::ios::seekdir kFrom[] = {std::ios::beg, std::ios::cur, std::ios::end};
    stream.seekg(offset, kFrom[static_cast<int>(direction)]);
}
int CRiffDataStream::tellg() { return static_cast<int>(stream.tellg()); }
bool CRiffDataStream::fail() { return stream.fail(); }
void CRiffDataStream::clear() { stream.clear(); }

bool read_RIFF_size(std::iostream& stream, int16_t& rows, int16_t& columns) {
    // Has to come from new, since release deletes it.
    auto* adaptor = new CRiffDataStream(stream);
    const std::unique_ptr<IRiffFile> file = riffOpenFile(adaptor);
    adaptor->release();
    if (file) file->getPictureSize(rows, columns);
    return file != nullptr;
}

PicHandle read_RIFF_preview(std::istream& stream, const FSSpec* file) {
    PicHandle picture = getEmbeddedThumbnail(stream);
    return picture ? picture : read_preview(file);
}

PicHandle getEmbeddedThumbnail(std::istream& stream) {
    const auto canvas_section = riff_reader::ri_open(stream, 0);
    std::vector<stored_record> records;
    if (canvas_section) canvas_section->ri_GetResources(records);
    const auto found = std::ranges::find(records, OSType{'RETP'}, &stored_record::type);
    // The bytes are brought into this machine's order in place, which must happen before the frame
    // and pixels are copied out.
    if (found == records.end() || !riffByteSwapPixMap(found->data.data(), static_cast<int32_t>(found->data.size())))
        return nullptr;
    Rect frame;
    std::memcpy(&frame, found->data.data(), sizeof frame);
    // The number of pixels follows from the record's length: 408 bytes are 8 for the frame and 100
    // pixels.
    std::vector<uint32_t> pixels((found->data.size() - sizeof frame) / sizeof(uint32_t));
    std::memcpy(pixels.data(), found->data.data() + sizeof frame, pixels.size() * sizeof(uint32_t));
    return PictureFromPixels(pixels.data(), RectWidthOf(frame), RectHeightOf(frame), RectWidthOf(frame));
}

PicHandle read_preview(const FSSpec* file) {
    constexpr int32_t kTypePlace = 6, kNumberPlace = 10;
    const int16_t fork = open_resource_file(file, fsRdPerm, false, false);
    if (fork == -1) return nullptr;
    Handle preview = nullptr;
    {
        const ResourceHelper current(fork, true);
        if (Handle record = Get1Resource('pnot', 0)) {
            const auto* bytes = reinterpret_cast<const uint8_t*>(*record);
            // The number takes two bytes at place 10, so the record needs at least 12. If it is
            // shorter or names another type, there is no preview; 'prvw' is tried only without a
            // 'pnot'.
            if (GetHandleSize(record) >= kNumberPlace + 2 && GetBig<OSType>(bytes + kTypePlace) == 'PICT')
                preview = Get1Resource('PICT', GetBig<int16_t>(bytes + kNumberPlace));
        } else {
            preview = Get1Resource('prvw', 0);
        }
        // Closing the file disposes of its resources. A detached handle outlives that and passes
        // to the caller.
        if (preview) DetachResource(preview);
    }
    CloseResFile(fork);
    return reinterpret_cast<PicHandle>(preview);
}
