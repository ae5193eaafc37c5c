/*
 * Writes a QuickTime movie with one video track straight to its file. The constructor writes the
 * file type and an open media atom, Add appends samples and notes their sizes and which are key
 * frames, and Finish writes the index from these notes, fills in the media size and commits.
 * Finish must therefore come last and once. PackRunLengths stands apart: it packs a frame into
 * bytes that a caller can hand to Add.
 */
#include "Platform/Movies/MovieWriter.h"

#include <cerrno>
#include <numeric>
#include <unistd.h>

namespace {

// The file begins with its type and the head of the samples' atom, whose size has 64 bits.
constexpr off_t kTypeSize = 20, kSizePlace = kTypeSize + 8, kFirstSample = kSizePlace + 8;
// 1.0 as a 16.16 fixed-point number.
constexpr uint32_t kOne = 0x10000;
// Of time to a second; for rates that these don't divide there are more.
constexpr uint32_t kUsualUnits = 600;

BigWriter Fields() { return {}; }

template <typename... Parts>
BigWriter Atom(OSType type, const Parts&... parts) {
    BigWriter atom;
    // The size counts the atom's own 8-byte head: the 12 bytes of 'ftyp' give 20. Parts are
    // complete before they are passed in, so nested atoms need no patching later.
    atom.Int(static_cast<uint32_t>((8 + ... + parts.Size()))).Int(type);
    (atom.Bytes(parts.Data()), ...);
    return atom;
}

// Nine numbers in 36 bytes. The last one is 1.0 too, but in 2.30 fixed point.
BigWriter UnitMatrix() { return Fields().Int(kOne).Zeros(12).Int(kOne).Zeros(12).Int(0x40000000); }

BigWriter Handler(OSType kind, OSType subject) {
    return Atom('hdlr', Fields().Int(0).Int(kind).Int(subject).Zeros(13));
}

BigWriter Counted(const std::vector<uint32_t>& numbers) {
    BigWriter list;
    list.Int(static_cast<uint32_t>(numbers.size()));
    for (const uint32_t number : numbers)
        list.Int(number);
    return list;
}

// For a row A A A B without `before` the bytes are 1, 0xFD, A, 1, B, 0xFF: a run of three as 256 -
// 3, one literal pixel, then the end.
void PackRow(std::span<const uint32_t> row, std::span<const uint32_t> before, BigWriter& out) {
    constexpr size_t kLongestRun = 127, kLongestSkip = 254;
    constexpr uint8_t kSkip = 0, kEndOfRow = 0xFF;
    // Writes three bytes and drops the top one, though the comparisons below use all 32 bits.
    const auto put = [&](uint32_t pixel) { out.Byte(static_cast<uint8_t>(pixel >> 16)).Short(pixel & 0xFFFF); };
    const auto unchanged = [&](size_t x) { return !before.empty() && row[x] == before[x]; };
    const auto repeats = [&](size_t x) { return x + 1 < row.size() && row[x] == row[x + 1]; };
    out.Byte(1); // skips count from 1
    for (size_t x = 0, count = 0; x < row.size(); x += count) {
        const auto stretch = [&](size_t longest, auto goes_on) {
            for (count = 1; count < longest && x + count < row.size() && goes_on(x + count);)
                ++count;
        };
        if (unchanged(x)) {
            stretch(kLongestSkip, unchanged);
            // The limit of 254 keeps count + 1 within a byte.
            out.Byte(kSkip).Byte(static_cast<uint8_t>(count + 1));
        } else if (repeats(x)) {
            stretch(kLongestRun, [&](size_t at) { return row[at] == row[x]; });
            // A run has at least two pixels, since repeats() saw an equal neighbour. A count of 1
            // would give 0xFF, which is the end of the row.
            out.Byte(static_cast<uint8_t>(256 - count));
            put(row[x]);
        } else {
            stretch(kLongestRun, [&](size_t at) { return !unchanged(at) && !repeats(at); });
            out.Byte(static_cast<uint8_t>(count));
            for (const uint32_t pixel : row.subspan(x, count))
                put(pixel);
        }
    }
    out.Byte(kEndOfRow);
}

} // namespace

// At 25 frames a second a frame lasts 600 / 25 = 24 units. 29 doesn't divide 600, so there are
// 17400 units and a frame lasts 600. The rate must not be 0, and units_per_second must be declared
// before frame_duration, which is computed from it.
MovieWriter::MovieWriter(const std::string& path, int width, int height, OSType codec, uint32_t frames_per_second)
    : file(path), width(width), height(height), codec(codec),
      units_per_second(kUsualUnits % frames_per_second ? kUsualUnits * frames_per_second : kUsualUnits),
      frame_duration(units_per_second / frames_per_second) {
    // Size 1 means that the real size follows in 64 bits. It stays zero until Finish knows it.
    file.Write(Atom('ftyp', Fields().Int('qt  ').Int(0).Int('qt  ')).Int(1).Int('mdat').Zeros(8).Data());
}

void MovieWriter::Add(std::span<const uint8_t> sample, bool key) {
    file.Write(sample);
    sizes.push_back(static_cast<uint32_t>(sample.size()));
    // Samples count from 1, so this must follow the push to `sizes`.
    if (key) keys.push_back(static_cast<uint32_t>(sizes.size()));
}

// All samples are one chunk.
BigWriter MovieWriter::SampleTable() const {
    constexpr uint32_t kResolution = 72 * kOne, kNormalQuality = 512;
    constexpr int kDepth = 24, kNoColourTable = -1;
    const auto count = static_cast<uint32_t>(sizes.size());
    // Version and flags, then a count of 1, as four of the tables below begin.
    const BigWriter one_entry = Fields().Int(0).Int(1);
    BigWriter description;
    description.Zeros(6).Short(1).Zeros(12).Int(kNormalQuality).Short(width).Short(height);
    description.Int(kResolution).Int(kResolution).Int(0).Short(1).Zeros(32).Short(kDepth).Short(kNoColourTable);
    // Frames all last equally long and lie in one chunk, so one entry does for times, chunks and
    // offset. Only key frames and sizes need lists.
    return Atom('stbl', Atom('stsd', one_entry, Atom(codec, description)),
                Atom('stts', one_entry, Fields().Int(count).Int(frame_duration)),
                Atom('stss', Fields().Int(0), Counted(keys)),
                Atom('stsc', one_entry, Fields().Int(1).Int(count).Int(1)),
                Atom('stsz', Fields().Zeros(8), Counted(sizes)), Atom('stco', one_entry, Fields().Int(kFirstSample)));
}

BigWriter MovieWriter::Track() const {
    constexpr uint32_t kShown = 0xF, kInThisFile = 1;
    const BigWriter head = Atom('tkhd', Fields().Int(kShown).Zeros(8).Int(1).Int(0).Int(Duration()).Zeros(16),
                                UnitMatrix(), Fields().Short(width).Short(0).Short(height).Short(0));
    // The flag says that the samples are in this same file, so no address follows.
    const BigWriter place = Atom('dinf', Atom('dref', Fields().Int(0).Int(1), Atom('url ', Fields().Int(kInThisFile))));
    return Atom(
        'trak', head,
        Atom('mdia', Atom('mdhd', Fields().Zeros(12).Int(units_per_second).Int(Duration()).Int(0)),
             Handler('mhlr', 'vide'),
             Atom('minf', Atom('vmhd', Fields().Int(1).Zeros(8)), Handler('dhlr', 'url '), place, SampleTable())));
}

OSErr MovieWriter::Finish() {
    const BigWriter head = Atom('mvhd', Fields().Zeros(12).Int(units_per_second).Int(Duration()).Int(kOne).Zeros(12),
                                UnitMatrix(), Fields().Zeros(24).Int(2));
    file.Write(Atom('moov', head, Track()).Data());
    if (Error()) return Error();
    uint8_t size[8];
    // Adds the atom's 16-byte head: samples of 1000 and 500 bytes give 1516. The 64-bit start
    // value keeps the sum from overflowing at 32 bits.
    PutBig<uint64_t>(size, std::accumulate(sizes.begin(), sizes.end(), uint64_t{kFirstSample - kTypeSize}));
    if (pwrite(file.File(), size, sizeof size, kSizePlace) < 0) return ErrorFromSystem(errno);
    return file.Commit();
}

// An empty `before` packs the frame whole, as a key frame needs; otherwise it must be as long as
// `frame`. The length must be a multiple of `width`, and `width` not 0.
std::vector<uint8_t> PackRunLengths(std::span<const uint32_t> frame, std::span<const uint32_t> before, size_t width) {
    BigWriter out;
    out.Int(0).Short(0); // its size; all rows follow
    for (size_t at = 0; at < frame.size(); at += width)
        PackRow(frame.subspan(at, width), before.empty() ? before : before.subspan(at, width), out);
    out.Byte(0);
    // The size includes its own four bytes and the closing zero.
    out.PatchAt<uint32_t>(0, static_cast<uint32_t>(out.Size()));
    return out.Release();
}
