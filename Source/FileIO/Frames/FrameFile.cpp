/*
 * Keeps a movie in one file: a header of 20 bytes, frames of equal length one behind the other,
 * and perhaps 12 bytes of notes behind the last. Callers exchange rows of 32-bit pixels with Read
 * and Write, which convert them to the stored kind and byte order in frame_buffer; the next call
 * may overwrite that buffer. A frame to be replaced is first written whole at the end, then in its
 * place, and Open finishes this if an earlier run was stopped. A file cut off within a frame can
 * be read, and is made whole before new frames or notes are written.
 */
#include "Source/FileIO/Frames/FrameFile.h"

#include "Platform/Basics/Endian.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/Core/Digest.h"
#include "Source/Core/Signature.h"
#include "Source/Document/PictureCreation.h"
#include "Source/FileIO/Native/CodedRows.h"

#include <array>

namespace {

using StoredHeader = std::array<uint8_t, 20>;
// The same in both byte orders, so Unpacked can look at these two bytes before it knows the order.
constexpr uint32_t kLittleEndianMark = 0xFFFF;
// The cube has 6 * 6 * 6 = 216 colours, and the last of them, black, is stored as 255.
constexpr uint32_t kCubeBlack = 215, kStoredBlack = 255;

uint32_t GetNumber(const uint8_t* at, int size, bool big_endian) {
    uint32_t value = 0;
    // The bytes 1, 2 give 258 when big-endian and 513 when little-endian.
    for (int i = 0; i < size; ++i)
        value = value << 8 | at[big_endian ? i : size - 1 - i];
    return value;
}

void PutNumber(uint8_t* at, int size, bool big_endian, uint32_t value) {
    for (int i = 0; i < size; ++i, value >>= 8)
        at[big_endian ? size - 1 - i : i] = static_cast<uint8_t>(value);
}

StoredHeader Packed(const multiframe_file_header& header) {
    StoredHeader bytes;
    // The places and sizes are the file's format and must agree with those in Unpacked.
    const auto put = [&](size_t at, int size, auto value) {
        PutNumber(&bytes[at], size, header.big_endian, static_cast<uint32_t>(value));
    };
    put(0, 4, header.frame_count), put(4, 2, header.height), put(6, 2, header.width);
    put(8, 2, header.big_endian ? 0 : kLittleEndianMark), put(10, 2, header.pixel_kind);
    put(12, 4, header.data_offset), put(16, 4, header.frame_bytes);
    return bytes;
}

multiframe_file_header Unpacked(const StoredHeader& bytes) {
    const bool big_endian = bytes[8] == 0 && bytes[9] == 0;
    const auto get = [&](size_t at, int size) { return GetNumber(&bytes[at], size, big_endian); };
    return {static_cast<int32_t>(get(0, 4)),
            static_cast<int16_t>(get(4, 2)),
            static_cast<int16_t>(get(6, 2)),
            big_endian,
            static_cast<PixelKind>(get(10, 2)),
            get(12, 4),
            get(16, 4)};
}

uint32_t PixelBytes(const multiframe_file_header& header) {
    return static_cast<uint32_t>(bytes_per_pixel(header.pixel_kind) * header.height * header.width);
}

// The pixels lie in the file as in memory. Nearly all files are so, and every turn reads several frames.
bool IsPlain(const multiframe_file_header& header) {
    return header.pixel_kind == PixelKind::full && header.big_endian == (std::endian::native == std::endian::big);
}

// Frames may be longer than their pixels, but not shorter. An unknown kind has 0 bytes a pixel and
// fails; the sides are tested before PixelBytes multiplies them.
bool IsSound(const multiframe_file_header& header) {
    const auto fits = [](int16_t side) { return side > 0 && side <= kLargestSide; };
    return fits(header.height) && fits(header.width) && bytes_per_pixel(header.pixel_kind) && header.frame_count >= 0 &&
           header.data_offset >= sizeof(StoredHeader) && header.frame_bytes >= PixelBytes(header);
}

// Stands behind a frame that is whole, but not yet in its place.
std::vector<uint8_t> PendingNote(int32_t frame, std::span<const uint8_t> pixels) {
    constexpr OSType kMark = 'KVFP';
    // The digest covers the pixels, so a copy that was only partly written doesn't match its note.
    MD5 digest;
    digest.Update(pixels);
    BigWriter note;
    return note.Int(kMark).Int(static_cast<uint32_t>(frame)).Bytes(digest.Final()).Release();
}
// 4 bytes of mark, 4 of frame number and 16 of MD5 make 24.
constexpr uint32_t kNoteSize = 24, kFrameInNote = 4;

uint64_t DigestOf(std::span<const uint8_t> pixels) {
    row_digest digest;
    digest.Add(pixels.data(), pixels.size());
    return digest.Value();
}

constexpr FInfo kMovieInfo{.fdType = 'KVFS', .fdCreator = kUmbraneSignature};
constexpr OSType kMovieNotes = 'KVFN';
constexpr uint32_t kNotesSize = 12;

} // namespace

int bytes_per_pixel(PixelKind kind) {
    switch (kind) {
    case PixelKind::full:
        return 4;
    case PixelKind::fifteenBits:
        return 2;
    case PixelKind::colourCube:
    case PixelKind::grey:
        return 1;
    }
    return 0;
}

uint32_t pack_pixel(PixelKind kind, uint32_t pixel) {
    if (kind == PixelKind::full) return pixel;
    const uint32_t red = pixel >> 16 & 255, green = pixel >> 8 & 255, blue = pixel & 255;
    if (kind == PixelKind::fifteenBits) return pixel >> 31 << 15 | red >> 3 << 10 | green >> 3 << 5 | blue >> 3;
    if (kind == PixelKind::grey) return (red + green + blue + 1) / 3;
    // Rounds to the nearest of six levels, 0 for full and 5 for none: 128 gives 5 - 767 / 255 = 2.
    // Pure red becomes 0 + 30 + 5 = 35.
    const auto darkness = [](uint32_t level) { return 5 - (127 + 5 * level) / 255; };
    const uint32_t index = 36 * darkness(red) + 6 * darkness(green) + darkness(blue);
    return index == kCubeBlack ? kStoredBlack : index;
}

uint32_t unpack_pixel(PixelKind kind, uint32_t stored) {
    if (kind == PixelKind::full) return stored;
    if (kind == PixelKind::grey) return stored * 0x010101;
    if (kind == PixelKind::fifteenBits) {
        // Spreads 0 to 31 over 0 to 255: 31 gives 1023 >> 2 = 255, and 16 gives 132.
        const auto level = [&](int shift) { return 33 * (stored >> shift & 31) >> 2; };
        return (stored >> 15 ? kUnselectedBits : 0) | level(10) << 16 | level(5) << 8 | level(0);
    }
    if (stored >= kCubeBlack) return kUnselectedBits;
    // 35 has the digits 0, 5, 5 in base six, which gives back red 255, green 0 and blue 0.
    const auto level = [&](uint32_t step) { return (5 - stored / step % 6) * 51; };
    return kUnselectedBits | level(36) << 16 | level(6) << 8 | level(1);
}

OSErr make_multiframe_file(const std::string& path, int16_t height, int16_t width, PixelKind kind) {
    multiframe_file_header header{.height = height, .width = width, .pixel_kind = kind};
    header.frame_bytes = PixelBytes(header);
    if (const OSErr error = ReplaceFileContents(path, Packed(header))) return error;
    return SetFileInfo(path, kMovieInfo);
}

std::unique_ptr<FrameFile> FrameFile::Open(const std::string& path, int8_t permission) {
    int16_t fork = 0;
    if (OpenFile(path, permission, &fork) != noErr) return nullptr;
    std::unique_ptr<FrameFile> file(new FrameFile(fork));
    if (!file->ReadHeader()) return nullptr;
    // FindPending reads a frame into the buffer, which needs its size before that.
    file->frame_buffer.resize(PixelBytes(file->header));
    file->left = LastWriting(fork);
    file->FindPending();
    // Without leave to write, pending stays set, and Read takes that frame from the copy at the
    // end.
    if (permission == fsRdPerm) return file;
    if (file->pending >= 0) file->PutInPlace(file->pending);
    // ReadNotes also finds notes that a stopped Append had moved one frame on; they are put back
    // behind the last frame counted.
    const std::optional<MovieNotes> notes = file->ReadNotes();
    if (notes && !file->NotesBehind(file->header.frame_count)) file->WriteNotes(*notes);
    file->left = LastWriting(fork);
    return file;
}

bool FrameFile::ReadHeader() {
    StoredHeader bytes;
    uint32_t done = 0;
    int64_t size = 0;
    if (FSReadFork(fork, fsFromStart, 0, sizeof bytes, bytes.data(), &done) || FSGetForkSize(fork, &size)) return false;
    header = Unpacked(bytes);
    if (!IsSound(header)) return false;
    is_cut_off = size < Offset(header.frame_count);
    if (!is_cut_off) return true;
    // Rounded up, so that a part of a frame counts: with data at 20 and 100 bytes a frame, a size
    // of 250 gives (230 + 99) / 100 = 3, the last with 30 bytes. The file's own count is corrected
    // in MakeWhole.
    header.frame_count =
        static_cast<int32_t>((size - header.data_offset + header.frame_bytes - 1) / header.frame_bytes);
    return size > header.data_offset;
}

OSErr FrameFile::MakeWhole() {
    if (!is_cut_off) return noErr;
    const int32_t last = header.frame_count - 1;
    // Called for what it leaves in frame_buffer, the part with blank pixels behind it; the rows
    // are ignored. The frame is written before the header that counts it.
    if (!Read(last, [](int16_t, std::span<uint32_t>) {})) return ioErr;
    if (const OSErr error = Put(Offset(last), frame_buffer)) return error;
    if (const OSErr error = Put(0, Packed(header))) return error;
    is_cut_off = false;
    return noErr;
}

bool FrameFile::Read(int32_t frame, const RowAccess& take) {
    if (frame < 0 || frame >= header.frame_count) return false;
    const bool is_part = is_cut_off && frame == header.frame_count - 1;
    // The read then covers the pixels that the file has, and the rest stay blank. For this frame
    // alone the end of the file is no error.
    if (is_part) Pack([](int16_t, std::span<uint32_t> row) { std::ranges::fill(row, kUnselectedBits | kColourBits); });
    uint32_t done = 0;
    const OSErr error = FSReadFork(fork, fsFromStart, frame == pending ? End() : Offset(frame), PixelBytes(header),
                                   frame_buffer.data(), &done);
    if (error != noErr && !(is_part && error == eofErr)) return false;
    // Taken from the stored bytes, so HasAsKnown can compare without unpacking.
    known[frame] = DigestOf(frame_buffer);
    const int size = bytes_per_pixel(header.pixel_kind);
    std::vector<uint32_t> row(static_cast<size_t>(header.width));
    const uint8_t* at = frame_buffer.data();
    for (int16_t y = 0; y < header.height; ++y) {
        if (IsPlain(header))
            std::memcpy(row.data(), at, row.size() * size);
        else
            for (size_t x = 0; x < row.size(); ++x)
                row[x] = unpack_pixel(header.pixel_kind, GetNumber(at + x * size, size, header.big_endian));
        at += row.size() * size;
        take(y, row);
    }
    return true;
}

void FrameFile::Pack(const RowAccess& give) {
    const int size = bytes_per_pixel(header.pixel_kind);
    std::vector<uint32_t> row(static_cast<size_t>(header.width));
    uint8_t* at = frame_buffer.data();
    for (int16_t y = 0; y < header.height; ++y) {
        // row is reused, so give has to fill all of it; what it leaves out keeps the pixels of the
        // row before.
        give(y, row);
        if (IsPlain(header))
            std::memcpy(at, row.data(), row.size() * size);
        else
            for (size_t x = 0; x < row.size(); ++x)
                PutNumber(at + x * size, size, header.big_endian, pack_pixel(header.pixel_kind, row[x]));
        at += row.size() * size;
    }
}

OSErr FrameFile::Write(int32_t frame, const RowAccess& give) {
    // A frame equal to the count is added at the end; a higher one would leave a gap.
    if (frame < 0 || frame > header.frame_count) return posErr;
    // Has to come before Pack, as it uses frame_buffer too and would overwrite the new pixels.
    OSErr error = MakeWhole();
    if (error == noErr) {
        Pack(give);
        error = frame < header.frame_count ? Replace(frame) : Append();
    }
    if (error == noErr) known[frame] = DigestOf(frame_buffer);
    left = LastWriting(fork);
    return error;
}

OSErr FrameFile::Append() {
    // It takes the place of the notes, which therefore first go behind it.
    const std::optional<MovieNotes> notes = ReadNotes();
    // With 3 frames, the notes go behind the place of a fourth, then its pixels are written, then
    // the count. Stopped in between, the header still says 3 and ReadNotes finds the notes one
    // frame on.
    OSErr error = notes ? PutNotes(*notes, header.frame_count + 1) : noErr;
    if (error == noErr) error = Put(Offset(header.frame_count), frame_buffer);
    return error == noErr ? increment_number_of_frames() : error;
}

OSErr FrameFile::WriteNotes(const MovieNotes& notes) {
    OSErr error = MakeWhole();
    if (error == noErr) error = PutNotes(notes, header.frame_count);
    left = LastWriting(fork);
    return error;
}

bool FrameFile::IsDeleted() const { return WasDeleted(fork); }

OSErr FrameFile::CopyTo(const std::string& path) const {
    const OSErr error = CopyOpenFile(fork, path);
    return error == noErr ? SetFileInfo(path, kMovieInfo) : error;
}

bool FrameFile::HasAsKnown(int32_t frame) const {
    // A buffer of its own leaves frame_buffer as it is. A frame without a known digest gives
    // false.
    std::vector<uint8_t> now(frame_buffer.size());
    uint32_t done = 0;
    const auto digest = known.find(frame);
    return digest != known.end() &&
           FSReadFork(fork, fsFromStart, Offset(frame), PixelBytes(header), now.data(), &done) == noErr &&
           DigestOf(now) == digest->second;
}

bool FrameFile::CountAgain() {
    // Takes over a new count only while sides, kind and byte order are the same, as frame_buffer
    // was sized for them. Otherwise the old header stands again.
    const multiframe_file_header before = header;
    const bool was_cut_off = is_cut_off;
    const bool is_same = ReadHeader() && !is_cut_off && header.height == before.height &&
                         header.width == before.width && header.pixel_kind == before.pixel_kind &&
                         header.big_endian == before.big_endian;
    if (!is_same) header = before, is_cut_off = was_cut_off;
    return is_same;
}

// A program that was killed while it added a frame has left them behind that one.
std::optional<MovieNotes> FrameFile::ReadNotes() const {
    const std::optional<MovieNotes> notes = NotesBehind(header.frame_count);
    return notes ? notes : NotesBehind(header.frame_count + 1);
}

std::optional<MovieNotes> FrameFile::NotesBehind(int32_t frames) const {
    uint8_t bytes[kNotesSize];
    uint32_t done = 0;
    if (FSReadFork(fork, fsFromStart, Offset(frames), sizeof bytes, bytes, &done) != noErr ||
        GetBig<OSType>(bytes) != kMovieNotes)
        return {};
    MovieNotes notes{GetBig<int32_t>(bytes + 4), GetBig<uint32_t>(bytes + 8) & kColourBits};
    if (const uint8_t slots = bytes[8]; slots >= 2 && slots <= 5) notes.slots = slots; // older files have 0
    return notes;
}

OSErr FrameFile::PutNotes(const MovieNotes& notes, int32_t frames) {
    // Earlier versions read the rate and the colour, and skip the byte above that.
    const uint32_t slots = static_cast<uint32_t>(notes.slots) << 24;
    BigWriter out;
    // Three slots and white paper make 0x03FFFFFF.
    out.Int(kMovieNotes).Int(static_cast<uint32_t>(notes.rate)).Int(slots | (notes.paper_color & kColourBits));
    return Put(Offset(frames), out.Data());
}

int64_t FrameFile::End() const {
    // The notes are counted in, so the copy that Replace puts here doesn't overwrite them.
    return Offset(header.frame_count) + (NotesBehind(header.frame_count) ? kNotesSize : 0);
}

OSErr FrameFile::Put(int64_t offset, std::span<const uint8_t> bytes) {
    uint32_t done = 0;
    return FSWriteFork(fork, fsFromStart, offset, static_cast<uint32_t>(bytes.size()), bytes.data(), &done);
}

// The new pixels first lie whole behind all that the file has. Whatever ends the program, the next to open the file
// finds the old frame or the new one.
OSErr FrameFile::Replace(int32_t frame) {
    const int64_t end = End();
    OSErr error = Put(end, frame_buffer);
    if (error == noErr) error = Put(end + PixelBytes(header), PendingNote(frame, frame_buffer));
    // The copy has to be on the disk before the old frame is touched, else a stop could leave
    // neither whole. If a step up to here fails, the file is cut back and the old frame still
    // stands.
    if (error == noErr) error = FSFlushFork(fork);
    if (error == noErr) return PutInPlace(frame);
    FSSetForkSize(fork, fsFromStart, end);
    return error;
}

OSErr FrameFile::PutInPlace(int32_t frame) {
    // Set before the old pixels are overwritten, so that after a failure Read goes to the copy.
    // Once the frame is flushed in its place, this is cleared and the copy cut off. The pixels
    // must be in frame_buffer, where Replace and FindPending have them.
    pending = frame;
    if (const OSErr error = Put(Offset(frame), frame_buffer)) return error;
    if (const OSErr error = FSFlushFork(fork)) return error;
    pending = -1;
    return FSSetForkSize(fork, fsFromStart, End());
}

// Leaves the frame's pixels in the buffer.
void FrameFile::FindPending() {
    const int64_t end = End();
    uint8_t note[kNoteSize];
    uint32_t done = 0;
    // The note is read first; where the file ends before it, the pixels needn't be read.
    if (FSReadFork(fork, fsFromStart, end + PixelBytes(header), kNoteSize, note, &done) != noErr ||
        FSReadFork(fork, fsFromStart, end, PixelBytes(header), frame_buffer.data(), &done) != noErr)
        return;
    const auto frame = GetBig<int32_t>(note + kFrameInNote);
    // Making the note anew from the pixels tests mark, number and digest at once.
    if (frame >= 0 && frame < header.frame_count && std::ranges::equal(PendingNote(frame, frame_buffer), note))
        pending = frame;
}

// The header counts a frame only when the file holds it.
OSErr FrameFile::increment_number_of_frames() {
    multiframe_file_header longer = header;
    const int64_t end = Offset(++longer.frame_count);
    const uint32_t notes = NotesBehind(longer.frame_count) ? kNotesSize : 0;
    // The file is to end behind the new frame and the notes that Append has moved. The header in
    // memory follows once the one on disk is written, so a failure leaves the old count.
    if (const OSErr error = FSSetForkSize(fork, fsFromStart, end + notes)) return error;
    const StoredHeader bytes = Packed(longer);
    uint32_t done = 0;
    if (const OSErr error = FSWriteFork(fork, fsFromStart, 0, sizeof bytes, bytes.data(), &done)) return error;
    header = longer;
    return noErr;
}
