/*
 * Reads the first image of a GIF file into a new document, and writes a document or all frames of
 * a movie as one. Reading takes the bytes into memory, walks the blocks up to the pixels, unpacks
 * them and puts the rows where interlacing wants them. Writing gets the colours first, then puts
 * out the header, extensions, image data and end mark in that order. A movie goes through its
 * frames twice, once to count colours for a common table and once to write, and loads each into
 * the same document. The settings come from gif_choice, which opening a transparent file also
 * changes.
 */
#include "Source/FileIO/Gif/GifFile.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/FileReplacement.h"
#include "Platform/Events/AppleEvents.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/Core/Signature.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/PictureCreation.h"
#include "Source/FileIO/Backups.h"
#include "Source/FileIO/Frames/FrameExport.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/FileIO/Gif/GifExport.h"
#include "Source/FileIO/Gif/Lzw.h"
#include "Source/FileIO/ImageMaps.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/Native/RiffWriter.h"
#include "Source/FileIO/SavedFile.h"
#include "Source/Selections/SelectionState.h"

#include <algorithm>
#include <fstream>
#include <sstream>

namespace {

enum Message : int16_t { kSaving = 405, kReading = 406, kNoGif = 408, kOtherVersion, kDamaged, kAnimation = 1924 };
enum Block : uint8_t { kExtension = 0x21, kImage = 0x2C, kEnd = 0x3B, kGraphicControl = 0xF9, kApplication = 0xFF };
enum Flag : uint8_t { kHasColours = 0x80, kInterlaced = 0x40 };

// The low byte is read in a statement of its own, because the operands of | may be evaluated in
// either order.
int Little(BigReader& in) {
    const int low = in.Byte();
    return low | in.Byte() << 8;
}

std::vector<uint8_t> ReadFromStart(std::istream& in, int64_t most = INT64_MAX) {
    in.seekg(0, std::ios::end);
    // A stream that can't tell its position gives -1, which becomes an empty vector.
    std::vector<uint8_t> bytes(static_cast<size_t>(std::clamp<int64_t>(in.tellg(), 0, most)));
    in.seekg(0);
    in.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    return bytes;
}

// The data of small blocks, joined.
std::vector<uint8_t> ReadBlocks(BigReader& in) {
    std::vector<uint8_t> data;
    while (const uint8_t size = in.Byte()) {
        // A block that promises more than the file still has yields what is left, so a file cut
        // short can be shown in part.
        const auto part = in.Bytes(std::min<size_t>(size, in.Left()));
        data.insert(data.end(), part.begin(), part.end());
    }
    return data;
}

// The reader must stand right behind the data of the first image. Extensions are passed over, each
// with its label and its blocks.
bool HasAnotherImage(BigReader& in) {
    uint8_t block = in.Byte();
    for (; block == kExtension; block = in.Byte())
        in.Skip(1), ReadBlocks(in);
    return block == kImage;
}

// The first image of a file, as far as its pixels.
struct GifImage {
    // A clear_index of -1 means that no colour is transparent.
    int width = 0, height = 0, clear_index = -1;
    bool interlaced = false;
    // There are 256 entries however few the file brings, so any index of a pixel finds one; those
    // not read stay black.
    std::vector<uint32_t> colours = std::vector<uint32_t>(256);

    // Returns 0 or the number of the message to show. On success the reader stands at the code
    // size, where open_GIF goes on.
    int16_t Read(BigReader& in) {
        if (in.Text(3) != "GIF") return kNoGif;
        const std::string_view version = in.Text(3);
        if (version != "87a" && version != "89a") return kOtherVersion;
        // The size of the whole screen is passed over; the document takes the size of the image
        // itself.
        in.Skip(4);
        const uint8_t flags = in.Byte();
        in.Skip(2);
        ReadColours(in, flags);
        for (uint8_t block = in.Byte(); block != kImage; block = in.Byte()) {
            if (block != kExtension) return kNoGif;
            const bool is_control = in.Byte() == kGraphicControl;
            const std::vector<uint8_t> data = ReadBlocks(in);
            constexpr size_t kControlSize = 4;
            // Bit 0 tells whether the index in the fourth byte counts. If several such blocks
            // precede the image, the last with that bit wins.
            if (is_control && data.size() >= kControlSize && data[0] & 1) clear_index = data[3];
        }
        in.Skip(4);
        width = Little(in);
        height = Little(in);
        const uint8_t image_flags = in.Byte();
        interlaced = image_flags & kInterlaced;
        // A table of the image's own overwrites the common one from the start: with 4 colours,
        // entries 0 to 3 change and the others stay.
        ReadColours(in, image_flags);
        return in.Good() && width > 0 && height > 0 ? 0 : int16_t{kNoGif};
    }

private:
    void ReadColours(BigReader& in, uint8_t flags) {
        // The low three bits hold the size: 5 gives 2 << 5 = 64 colours. Without the flag nothing
        // is read.
        for (int i = 0; flags & kHasColours && i < 2 << (flags & 7); ++i) {
            const uint32_t red = in.Byte(), green = in.Byte();
            colours[static_cast<size_t>(i)] = red << 16 | green << 8 | in.Byte();
        }
    }
};

// Interlaced images come in four passes, each with the rows between those before.
std::vector<int> RowOrder(int height, bool interlaced) {
    // Reading and writing both take the rows in this order, so they agree about where each one
    // belongs.
    std::vector<int> rows;
    const auto pass = [&](int first, int step) {
        for (int row = first; row < height; row += step)
            rows.push_back(row);
    };
    if (!interlaced) {
        pass(0, 1);
        return rows;
    }
    // For a height of 10 this gives 0, 8, then 4, then 2, 6, then 1, 3, 5, 7, 9.
    pass(0, 8), pass(4, 8), pass(2, 4), pass(1, 2);
    return rows;
}

// Each number is cut to its low eight bits, so callers can pass number >> 8 without a mask:
// PutLittle turns 300 into 44 and 1.
void PutBytes(std::ostream& out, std::initializer_list<int> bytes) {
    for (const int byte : bytes)
        out.put(static_cast<char>(byte));
}

void PutLittle(std::ostream& out, int number) { PutBytes(out, {number, number >> 8}); }

void output_GIF_header(std::ostream& out, const canvas& doc, const gif_colours& colours, bool extended) {
    constexpr int kSortedEightBits = 0x78, kSquarePixels = 49;
    out << (extended ? "GIF89a" : "GIF87a");
    PutLittle(out, doc.width), PutLittle(out, doc.height);
    // Readers derive the length of the table from the low three bits, so it must have exactly 2 to
    // the power of bits entries. With 6 bits the first byte is 0xFD.
    PutBytes(out, {kHasColours | kSortedEightBits | (colours.bits - 1), 0, kSquarePixels});
    for (const uint32_t colour : colours.table)
        for (const int shift : {16, 8, 0})
            out.put(static_cast<char>(colour >> shift));
}

void output_NS_loop_block(std::ostream& out, int loops) {
    PutBytes(out, {kExtension, kApplication, 11});
    out << "NETSCAPE2.0";
    // Three bytes of data follow: a 1 and the count, low byte first. The 0 ends the blocks.
    PutBytes(out, {3, 1, loops, loops >> 8, 0});
}

void output_GIF_GC_extension(std::ostream& out, int disposal, int delay, const gif_colours& colours, bool transparent) {
    // The disposal stands above two lower bits, of which the lowest marks transparency: disposal 2
    // with transparency gives 9.
    PutBytes(out, {kExtension, kGraphicControl, 4, disposal << 2 | transparent, delay, delay >> 8,
                   transparent ? colours.ClearIndex() : 0, 0});
}

// The document as one of so many images of its file.
void output_image(std::ostream& out, canvas& doc, const gif_colours& colours, int32_t image, int32_t images) {
    PutBytes(out, {kImage, 0, 0, 0, 0});
    PutLittle(out, doc.width), PutLittle(out, doc.height);
    PutBytes(out, {gif_choice.interlace ? kInterlaced : 0});
    const std::vector<uint8_t> pixels = index_pixels(doc, colours, gif_choice);
    // The format wants a code size of at least 2, even for two colours.
    LzwWriter codes(out, std::max(colours.bits, 2));
    const auto width = static_cast<size_t>(doc.width);
    double written = 0;
    for (const int y : RowOrder(doc.height, gif_choice.interlace)) {
        codes.Write(std::span(pixels).subspan(static_cast<size_t>(y) * width, width));
        // The progress spans all images: half of the second of four is (1 + 0.5) / 4 = 0.375.
        wk_fraction((image + ++written / doc.height) / images, false);
    }
    // The last codes and the end of the blocks are written here, so nothing else may go out before
    // it.
    codes.Close();
}

// The histogram from count_colours_of_frames must still exist, since the table for all frames is
// cut from it unless the colour set is used.
OSErr write_animation(const std::string& path, multiframe_file& frames) {
    const WaitCursor wait;
    const ProgressScope progress(kSaving);
    canvas& doc = *frames.document;
    const DocumentLent lent(frames);
    const std::optional<gif_colours> colours = make_GIF_colortables(doc, gif_choice);
    if (!colours) return ioErr;
    FileReplacement file(path);
    std::ostringstream out;
    output_GIF_header(out, doc, *colours, true);
    if (gif_choice.loop) output_NS_loop_block(out, gif_choice.loop_count);
    for (int32_t frame = 0; frame < frames.count() && !file.Error(); ++frame) {
        if (!load_frame_from_file(frames, frame, &doc)) return ioErr;
        output_GIF_GC_extension(out, gif_choice.disposal, gif_choice.delay, *colours, gif_choice.transparent);
        output_image(out, doc, *colours, frame, frames.count());
        if (frame == frames.count() - 1) PutBytes(out, {kEnd});
        // Each frame is written when it is complete and the buffer is then emptied, so memory
        // holds the packed data of one frame at a time. The header goes out with the first and the
        // end mark with the last.
        file.Write({reinterpret_cast<const uint8_t*>(out.view().data()), out.view().size()});
        out.str({});
    }
    return file.Commit();
}

// On success the histogram is left open for the preview and the writing; create_GIF_animation
// closes it. The document holds the last frame afterwards.
bool count_colours_of_frames(multiframe_file& frames) {
    const WaitCursor wait;
    if (!start_create_gif_color_table()) return false;
    for (int32_t frame = 0; frame < frames.count(); ++frame) {
        if (!load_frame_from_file(frames, frame, frames.document)) return false;
        add_one_part_to_popularity(*frames.document);
    }
    return true;
}

// The preview shows the frame as its file has it, without layers that only came along, in the colours of the movie.
OSErr ask_for_options(multiframe_file& frames) {
    const DocumentLent lent(frames);
    frames.document->Invalidate();                                       // it lies behind the question
    const int32_t stored = std::min(frames.current, frames.count() - 1); // the current one may be new
    // Counting has put other frames into the document, so the one to show is loaded after it.
    if (!count_colours_of_frames(frames) || !load_frame_from_file(frames, stored, frames.document)) return ioErr;
    return save_as_GIF_anim_options(*frames.document) ? OSErr{noErr} : OSErr{userCanceledErr};
}

} // namespace

bool read_GIF_size(std::fstream& in, const FSSpec&, int16_t& rows, int16_t& columns) {
    // Extensions can stand before the image, so more than the first few bytes are needed, but not
    // the whole file.
    constexpr int64_t kNotesBeforeImage = 1 << 20;
    const std::vector<uint8_t> bytes = ReadFromStart(in, kNotesBeforeImage);
    BigReader file(bytes);
    GifImage image;
    if (image.Read(file) != 0) return false;
    // The file can give sizes up to 65535, more than the results can hold.
    rows = static_cast<int16_t>(std::min(image.height, INT16_MAX));
    columns = static_cast<int16_t>(std::min(image.width, INT16_MAX));
    return true;
}

// Returns null after an alert or when the user stops. A damaged image still gives a document, with
// read_in_part set.
canvas* open_GIF(std::istream& in, const read_request& wishes) {
    const std::vector<uint8_t> bytes = ReadFromStart(in);
    BigReader file(bytes);
    GifImage image;
    if (const int16_t problem = image.Read(file)) return stop_alert(problem), nullptr;
    const int bits = file.Byte();
    if (bits < 1 || bits > 8) return stop_alert(kNoGif), nullptr;
    if (image.width > kLargestSide || image.height > kLargestSide) return stop_alert(kTooLargeFileMessage), nullptr;
    canvas* doc = make_picture(static_cast<int16_t>(image.height), static_cast<int16_t>(image.width), &wishes.file,
                               wishes.placing ? 0xFFFFFF : 0xFFFFFFFF, true);
    if (!doc) return stop_alert(kNoMemoryMessage), nullptr;

    // What isn't transparent is selected.
    const bool has_clear = image.clear_index >= 0;
    // Selection is put into the table, so the pixels bring it along when they are looked up. With
    // a clear colour, that entry alone is unselected; without one, all are when opening and none
    // when placing.
    for (size_t i = 0; i < image.colours.size(); ++i)
        if (has_clear ? static_cast<int>(i) == image.clear_index : !wishes.placing) image.colours[i] |= kUnselectedBits;
    if (has_clear) has_selection = true;
    if (has_clear && !wishes.placing) gif_choice.transparent = true; // saved again, it keeps that

    const auto width = static_cast<size_t>(image.width);
    const size_t count = width * static_cast<size_t>(image.height);
    std::optional<ProgressScope> progress(kReading);
    const std::vector<uint8_t> pixels = unpack_indices(ReadBlocks(file), bits, count);
    std::vector<uint32_t> row(width);
    size_t at = 0;
    for (const int y : RowOrder(image.height, image.interlaced)) {
        // A row that isn't complete is left out, and so are those behind it.
        if (at + width > pixels.size()) break;
        for (uint32_t& pixel : row)
            pixel = image.colours[pixels[at++]];
        doc->color_plane->pb_put(y, 0, image.width, row.data());
        if (wk_fraction(static_cast<double>(at) / static_cast<double>(count), true))
            return dispose_picture(doc), nullptr;
    }
    // The progress ends before an alert may come up.
    progress.reset();
    if (pixels.size() < count) {
        read_in_part = true;
        stop_alert(kDamaged);
    } else if (HasAnotherImage(file)) {
        read_in_part = true;
        if (!wishes.placing) note_alert(kAnimation);
    }
    return doc;
}

int16_t create_GIF(const write_request& wishes) {
    canvas& doc = wishes.doc;
    if (wishes.ask && !save_as_GIF_options(doc)) return kWriteCancelled;
    set_wait_cursor();
    if (doc.width <= 0 || doc.height <= 0) return stop_alert(kEmptyPictureMessage), kWriteFailed;
    // This matters also when the user wasn't asked, as the stored choice may come from a document
    // with a selection.
    gif_choice.transparent &= is_selection(&doc, nullptr);
    const gif_options& options = gif_choice;
    const std::optional<gif_colours> colours = make_GIF_colortables(doc, options);
    if (!colours) return stop_alert(kNoMemoryMessage), kWriteFailed;
    SavedFile out(doc, int64_t{doc.width} * doc.height + 1024, 'GIFf');
    if (!out) return kWriteFailed;

    const ProgressScope progress(kSaving);
    // Extensions need the later version, so transparency asks for it.
    output_GIF_header(*out, doc, *colours, options.transparent || options.interlace);
    if (options.transparent) output_GIF_GC_extension(*out, 0, 0, *colours, true);
    output_image(*out, doc, *colours, 0, 1);
    out->put(static_cast<char>(kEnd));
    if (!out.Close()) return kWriteFailed;
    // The maps come after the picture is closed; if they fail, the picture is deleted too, so that
    // no half of the pair remains.
    if (save_image_maps(doc, final_name_on_disk(doc)) != 0)
        return DeleteFile(doc.getFullPathPOSIX().UTF8()), kWriteFailed;
    if (wishes.with_resources) write_resources(&doc);
    return kWritten;
}

int16_t create_GIF_animation() {
    // The current frame is stored first, because counting and writing load other frames into the
    // document.
    if (!doing_frame_stack() || !save_current_frame(frame_chan)) return kWriteFailed;
    multiframe_file& frames = *frame_chan;
    FSSpec file;
    if (!ask_for_movie_file(file, 'GIFf', ".gif")) return kWriteCancelled;
    const std::string path = PathFromSpec(file);
    OSErr error = ask_for_options(frames);
    if (!error) {
        const FileOfUser file(path);
        error = file ? write_animation(path, frames) : OSErr{permErr};
    }
    // This stands before all returns that follow, so the histogram is freed after success,
    // cancelling and errors alike.
    end_create_gif_color_table();
    if (error == userCanceledErr) return kWriteCancelled;
    if (error) return say_not_written(error, path), kWriteFailed;
    return kWritten;
}
