// The file of a movie: a header, then frames of one size, back to back.
#pragma once

#include "Platform/Basics/Files.h"
#include "Platform/Basics/OpenFiles.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>

enum class PixelKind : int16_t { full = 1, fifteenBits, colourCube, grey };
int bytes_per_pixel(PixelKind kind); // 0 for an unknown kind
constexpr bool keeps_selections(PixelKind kind) { return kind == PixelKind::full || kind == PixelKind::fifteenBits; }

// A pixel of a document as files of that kind keep it, and back.
uint32_t pack_pixel(PixelKind kind, uint32_t pixel);
uint32_t unpack_pixel(PixelKind kind, uint32_t stored);

struct multiframe_file_header {
    int32_t frame_count = 0;
    int16_t height = 0, width = 0;
    bool big_endian = false; // of older files, which stay so
    PixelKind pixel_kind = PixelKind::full;
    uint32_t data_offset = 20;
    uint32_t frame_bytes = 0;
};

// These stand behind the last frame, where other readers don't look: so copies of the file have them too.
struct MovieNotes {
    int rate = 25; // in frames per second
    uint32_t paper_color = 0xFFFFFF;
    int16_t slots = 3; // of frames that are at hand together
    friend bool operator==(const MovieNotes&, const MovieNotes&) = default;
};

// A file without frames, in place of any of that name.
OSErr make_multiframe_file(const std::string& path, int16_t height, int16_t width, PixelKind kind);

class FrameFile {
public:
    // Null for a file that can't be opened or is no movie.
    static std::unique_ptr<FrameFile> Open(const std::string& path, int8_t permission);
    FrameFile(const FrameFile&) = delete;
    FrameFile& operator=(const FrameFile&) = delete;
    ~FrameFile() { FSClose(fork); }

    const multiframe_file_header& Header() const { return header; }
    // The end is missing, as after a copy that broke off. The last frame may have white paper below what has come of
    // it; the first writing makes that whole.
    bool IsCutOff() const { return is_cut_off; }

    using RowAccess = std::function<void(int16_t y, std::span<uint32_t> pixels)>;
    bool Read(int32_t frame, const RowAccess& take);
    // The whole frame or, when anything fails, none of it. The frame behind the last one makes the movie longer.
    OSErr Write(int32_t frame, const RowAccess& give);

    std::optional<MovieNotes> ReadNotes() const;
    OSErr WriteNotes(const MovieNotes& notes);

    // Another program has deleted or replaced the file since it was opened. What it has can still be copied.
    bool IsDeleted() const;
    OSErr CopyTo(const std::string& path) const;

    // Another program may also write into the file. Whether none has since this one opened it or wrote to it; whether
    // the frame is still as it was read or written here.
    bool IsAsLeft() const { return LastWriting(fork) == left; }
    bool HasAsKnown(int32_t frame) const;
    // Takes over how many frames there are now. False when they aren't of this size any more.
    bool CountAgain();

private:
    explicit FrameFile(int16_t fork) : fork(fork) {}
    bool ReadHeader();
    void Pack(const RowAccess& give); // into the buffer
    OSErr MakeWhole();
    int64_t Offset(int32_t frame) const { return header.data_offset + int64_t{frame} * header.frame_bytes; }
    int64_t End() const; // behind the frames and the notes
    std::optional<MovieNotes> NotesBehind(int32_t frames) const;
    OSErr PutNotes(const MovieNotes& notes, int32_t frames);
    OSErr Put(int64_t offset, std::span<const uint8_t> bytes);
    OSErr Replace(int32_t frame);
    OSErr Append();
    OSErr PutInPlace(int32_t frame);
    void FindPending();
    OSErr increment_number_of_frames();

    const int16_t fork;
    multiframe_file_header header;
    bool is_cut_off = false;
    std::vector<uint8_t> frame_buffer;
    std::map<int32_t, uint64_t> known; // digests of frames
    int64_t left = 0;
    int32_t pending = -1; // the frame that lies behind all others and has yet to be put in its place
};
