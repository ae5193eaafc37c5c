/*
 * Writes a picture as a single uncompressed little-endian TIFF of 8-bit samples: header,
 * directory, its tables, the colour profile and then the rows. The places of all these are worked
 * out from their sizes before anything is written, so the bytes go out once from front to back.
 * Strips does the sums and Head writes by them, so a change to what one of them counts must be
 * made in the other too.
 */
#include "Source/FileIO/Tiff/TiffWriter.h"

#include "Source/Colour/ColourManagement.h"
#include "Source/Core/Signature.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/FileIO/Native/RiffWriter.h"
#include "Source/FileIO/SavedFile.h"

namespace {

constexpr uint32_t kDirectory = 8, kEntrySize = 12, kColours = 3;
// Must equal the number of entries that Head writes: 14 in any case, one more for the channel and
// one for the profile.
uint32_t Entries(uint32_t samples, bool profile) { return 14 + (samples > kColours) + profile; }
// Places of what stands behind the directory.
uint32_t Resolutions(uint32_t samples, bool profile) {
    // Behind the entries come 4 bytes for the place of the next directory. With three samples and
    // no profile this is 8 + 2 + 14 * 12 + 4 = 182.
    return kDirectory + 2 + Entries(samples, profile) * kEntrySize + 4;
}
uint32_t BitsPerSample(uint32_t samples, bool profile) { return Resolutions(samples, profile) + 16; }

// Little-endian numbers one after another.
class Numbers {
public:
    void Put(uint64_t value, int size) {
        for (; size > 0; --size, value >>= 8)
            bytes.push_back(static_cast<uint8_t>(value));
    }
    void Entry(uint16_t tag, uint16_t type, uint32_t count, uint32_t value) {
        Put(tag, 2), Put(type, 2), Put(count, 4), Put(value, 4);
    }
    void Write(std::ostream& out) const {
        out.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    }

private:
    std::vector<uint8_t> bytes;
};

// Rows go into strips of about 32,000 bytes, so that their sizes fit 16 bits.
struct Strips {
    uint32_t row_size, rows, count, last_size, tables, profile;

    Strips(const canvas& doc, uint32_t samples, size_t profile_size) : profile(static_cast<uint32_t>(profile_size)) {
        constexpr uint32_t kUsualSize = 32000;
        const auto width = static_cast<uint32_t>(doc.width), height = static_cast<uint32_t>(doc.height);
        row_size = samples * width;
        // A row of 1000 pixels with 3 samples has 3000 bytes, so a strip takes 10 rows; 25 rows
        // make 3 strips, the last with 5 rows and 15000 bytes. A row of more than 32000 bytes gets
        // a strip of its own. The width must not be 0.
        rows = std::max(1u, kUsualSize / row_size);
        count = (height + rows - 1) / rows;
        last_size = (height - (count - 1) * rows) * row_size;
        tables = BitsPerSample(samples, profile) + 2 * samples;
    }
    uint32_t Size(uint32_t i) const { return i + 1 < count ? rows * row_size : last_size; }
    // The tables hold 4 bytes for the place of each strip and 2 for its size.
    uint32_t Profile() const { return tables + 6 * count; }
    uint32_t Place(uint32_t i) const { return Profile() + profile + i * rows * row_size; }
};

uint32_t Samples(const user_mask* channel) { return kColours + (channel != nullptr); }

Numbers Head(const canvas& doc, const user_mask* channel, const Strips& strips) {
    const uint32_t samples = Samples(channel);
    enum Type : uint16_t { kShort = 3, kLong, kRational, kBytes = 7 };
    Numbers head;
    head.Put('I' | 'I' << 8, 2), head.Put(42, 2), head.Put(kDirectory, 4);
    const bool profile = strips.profile;
    head.Put(Entries(samples, profile), 2);
    // Entries must stand in rising order of their tags, as TIFF demands.
    head.Entry(254, kLong, 1, 0);
    head.Entry(256, kShort, 1, static_cast<uint32_t>(doc.width));
    head.Entry(257, kShort, 1, static_cast<uint32_t>(doc.height));
    head.Entry(258, kShort, samples, BitsPerSample(samples, profile));
    head.Entry(259, kShort, 1, 1); // not compressed
    head.Entry(262, kShort, 1, 2); // red, green, blue
    // Tables that fit into their entry stand there.
    const bool one = strips.count == 1, few = strips.count < 3;
    head.Entry(273, kLong, strips.count, one ? strips.Place(0) : strips.tables);
    head.Entry(277, kShort, 1, samples);
    head.Entry(278, kLong, 1, strips.rows);
    // Two sizes of 16 bits share the 4 bytes of the entry, the second in the upper half, as the
    // lowest byte is written first.
    const uint32_t second = strips.count == 2 ? strips.Size(1) << 16 : 0;
    head.Entry(279, kShort, strips.count, few ? strips.Size(0) | second : strips.tables + 4 * strips.count);
    head.Entry(282, kRational, 1, Resolutions(samples, profile));
    head.Entry(283, kRational, 1, Resolutions(samples, profile) + 8);
    head.Entry(284, kShort, 1, 1); // samples of a pixel together
    head.Entry(296, kShort, 1, 2); // in an inch
    if (channel) head.Entry(338, kShort, 1, channel->is_transparency ? 2 : 0);
    if (profile) head.Entry(34675, kBytes, strips.profile, strips.Profile()); // what the colours stand for
    head.Put(0, 4);

    constexpr uint32_t kFraction = 10000;
    for (int direction = 0; direction < 2; ++direction) {
        head.Put(static_cast<uint32_t>(doc.resolution * double{kFraction} + 0.5), 4);
        head.Put(kFraction, 4);
    }
    for (uint32_t i = 0; i < samples; ++i)
        head.Put(8, 2);
    // The tables are written even when their values stand in the entries, then filled with 0,
    // because Profile counts 6 bytes for each strip in any case.
    for (uint32_t i = 0; i < strips.count; ++i)
        head.Put(one ? 0 : strips.Place(i), 4);
    for (uint32_t i = 0; i < strips.count; ++i)
        head.Put(few ? 0 : strips.Size(i), 2);
    return head;
}

} // namespace

int16_t create_TIFF(const write_request& wishes) {
    constexpr int16_t kSaving = 28;
    canvas& doc = wishes.doc;
    set_wait_cursor();
    // Must come before Strips, which divides by the size of a row.
    if (doc.width <= 0 || doc.height <= 0) return stop_alert(kEmptyPictureMessage), kWriteFailed;
    // Only the first mask is saved, as the fourth sample of each pixel.
    user_mask* channel =
        wishes.keep_mask && !emptyqueue(&doc.user_masks) ? static_cast<user_mask*>(doc.user_masks.next) : nullptr;
    std::vector<uint8_t> profile = GetUmbraneCMM()->GetExportProfile(CMMSpace::rgb);
    profile.resize(profile.size() + profile.size() % 2); // rows begin at an even place
    const Strips strips(doc, Samples(channel), profile.size());
    SavedFile out(doc, int64_t{strips.Place(0)} + int64_t{strips.row_size} * doc.height, 'TIFF');
    if (!out) return kWriteFailed;

    Head(doc, channel, strips).Write(*out);
    out->write(reinterpret_cast<const char*>(profile.data()), static_cast<std::streamsize>(profile.size()));
    std::vector<uint8_t> mask(static_cast<size_t>(doc.width)), row(strips.row_size);
    {
        const ProgressScope progress(kSaving);
        for_composited_rows(doc, [&](int16_t y, std::span<uint32_t> pixels) {
            if (channel) channel->pixels->pb_get_mask_packed(y, 0, doc.width, mask.data(), channel->view_masked);
            uint8_t* sample = row.data();
            for (size_t x = 0; x < pixels.size(); ++x) {
                // Red, green and blue, in the order that the directory promises; the top byte of
                // the pixel is dropped.
                for (const int shift : {16, 8, 0})
                    *sample++ = static_cast<uint8_t>(pixels[x] >> shift);
                if (channel) *sample++ = mask[x];
            }
            out->write(reinterpret_cast<const char*>(row.data()), static_cast<std::streamsize>(row.size()));
            wk_fraction(double(y) / doc.height, false);
        });
    }
    if (!out.Close()) return kWriteFailed;
    // The resources are written only once the file has been closed without failure.
    if (wishes.with_resources) write_resources(&doc);
    return kWritten;
}
