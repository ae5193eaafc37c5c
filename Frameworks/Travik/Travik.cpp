/*
 * Converts stored headers between big-endian bytes and RIFF_Header, turns stored pixels into the
 * machine's own order, and recognizes a stream as a document. for_each_field sets the layout of
 * the header for both directions. riffOpenFile reads and checks the header, then hands a copy to a
 * RiffFile, which does not keep the stream.
 */
#include "Frameworks/Travik/Travik.h"

#include "Platform/Basics/Endian.h"

namespace {

// The fields in the order in which they are stored.
template <typename Header, typename Field>
void for_each_field(Header& h, Field field) {
    // Reading and writing both walk this list and step by the size of each field, so moving a
    // field or changing its type changes the stored format.
    field(h.version), field(h.rows), field(h.columns), field(h.flags), field(h.kind), field(h.levels);
    for (auto& chunk : h.chunks)
        field(chunk);
    field(h.chunk_table), field(h.resolution), field(h.resolution_fraction), field(h.dictionary_entries);
    field(h.top), field(h.left), field(h.gamma);
    field(h.wet_rect.top), field(h.wet_rect.left), field(h.wet_rect.bottom), field(h.wet_rect.right);
    field(h.first_resource), field(h.next_section), field(h.marker);
}

class RiffFile : public IRiffFile {
public:
    explicit RiffFile(const RIFF_Header& header) : header(header) {}
    void getPictureSize(int16_t& rows, int16_t& columns) const override {
        // riffOpenFile lets no side beyond 16382 through, so both fit into 16 signed bits.
        rows = static_cast<int16_t>(header.rows);
        columns = static_cast<int16_t>(header.columns);
    }

private:
    RIFF_Header header;
};

} // namespace

void riffByteSwapHeader(const uint8_t* stored, RIFF_Header* header) {
    for_each_field(*header, [&]<typename T>(T& field) {
        field = GetBig<T>(stored);
        stored += sizeof(T);
    });
}

void riffByteSwapHeader(const RIFF_Header& header, uint8_t* stored) {
    for_each_field(header, [&]<typename T>(const T& field) {
        PutBig<T>(stored, field);
        stored += sizeof(T);
    });
}

double getPictureResolution(const RIFF_Header& header) {
    // The fraction counts 65536ths: 72 and 32768 make 72.5.
    return header.resolution + header.resolution_fraction / 65536.0;
}

bool riffByteSwapPixMap(void* data, int32_t size) {
    auto* bytes = static_cast<uint8_t*>(data);
    BigReader reader(bytes, size < 0 ? 0 : static_cast<size_t>(size));
    const Rect r = reader.GetRect();
    const int64_t rows = r.bottom - r.top, columns = r.right - r.left;
    // Checked before the first write, so a refusal leaves the data as it was. The product needs 64
    // bits: 40000 by 40000 pixels would take 6.4 billion bytes.
    if (!reader.Good() || rows <= 0 || columns <= 0 || rows * columns * 4 > static_cast<int64_t>(reader.Left()))
        return false;
    std::memcpy(bytes, &r, sizeof r);
    static_assert(sizeof r == 8);
    // A pixel is read before its own four bytes are overwritten, which makes it possible to work
    // in place.
    for (int64_t i = 0; i < rows * columns; ++i) {
        const uint32_t pixel = reader.UInt();
        std::memcpy(bytes + sizeof r + i * 4, &pixel, sizeof pixel);
    }
    return true;
}

std::unique_ptr<IRiffFile> riffOpenFile(IDataStream* stream) {
    uint8_t stored[RIFF_Header::kStoredSize];
    stream->seek(0, seek_direction::begin);
    stream->read(stored, sizeof stored);
    if (stream->fail()) {
        // Takes back the failure of a stream that is too short, so that the caller can go on using
        // it.
        stream->clear();
        return nullptr;
    }
    RIFF_Header header;
    riffByteSwapHeader(stored, &header);
    constexpr uint16_t kLargestSide = 16382;
    const bool is_document = (header.kind == 0 || header.kind == 7) && header.rows > 0 && header.columns > 0 &&
                             header.rows <= kLargestSide && header.columns <= kLargestSide;
    return is_document ? std::make_unique<RiffFile>(header) : nullptr;
}
