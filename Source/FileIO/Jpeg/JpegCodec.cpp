/*
 * Wraps the JPEG library so that its errors come back as plain results. Every call that may fail
 * runs through Errors::Run, which catches the library's jump and refuses further calls after a
 * failure. A reader takes the header in its constructor, then needs Start before ReadRow; a writer
 * sets everything up in its constructor, then takes rows and needs Finish. Both keep the library's
 * structures in a Library on the heap, since these point to one another and must not move. The
 * streams belong to the caller and must outlive the reader or writer.
 */
#include "Source/FileIO/Jpeg/JpegCodec.h"

#include "Platform/Basics/MachineMemory.h"
#include "Source/Dialogs/Progress.h"

#include <algorithm>
#include <csetjmp>
#include <cstdio>
#include <istream>
#include <iterator>
#include <ostream>
#include <vector>

#include <jpeglib.h>
// After the library itself.
#include <jerror.h>

namespace {

// Dots per centimetre times this are dots per inch: 100 become 254.
constexpr double kInchesPerCentimetre = 2.54;
constexpr int kNotesMarker = JPEG_APP0 + 1, kProfileMarker = JPEG_APP0 + 2;

// The library ends its work by a jump out of it. Nothing between here and there may need a destructor.
struct Errors {
    // Must stay the first member: the library hands back a pointer to it, which is cast to the
    // whole structure.
    jpeg_error_mgr base;
    jmp_buf recovery;
    bool failed = false;
    char text[JMSG_LENGTH_MAX] = "";

    jpeg_error_mgr* Install() {
        jpeg_std_error(&base);
        // The library relies on this function not returning. The message is formatted before the
        // jump, while the details of the error are at hand.
        base.error_exit = [](j_common_ptr info) {
            auto* errors = reinterpret_cast<Errors*>(info->err);
            info->err->format_message(info, errors->text);
            longjmp(errors->recovery, 1);
        };
        // Warnings go into the text instead of to the standard error output, and the work goes on.
        // So text may be filled although nothing has failed.
        base.output_message = [](j_common_ptr info) {
            info->err->format_message(info, reinterpret_cast<Errors*>(info->err)->text);
        };
        return &base;
    }

    template <class Call>
    bool Run(Call call) {
        if (failed) return false;
        // setjmp answers 0 at first and the call is made; after the jump it answers 1. The jump
        // target is good only while this function is running, so no library call that can fail
        // should be made outside it.
        if (setjmp(recovery))
            failed = true;
        else
            call();
        return !failed;
    }
};

} // namespace

// --- Reading

struct JpegReader::Library {
    Errors errors;
    // Cleared, so that destroying it is harmless even when its creation failed: the library passes
    // over a structure without a memory manager.
    jpeg_decompress_struct info{};
    std::vector<uint8_t> row;
    State state = State::good;
    int64_t file_size = 0;
    int rows_since_end = 0;

    // From the stream in blocks.
    struct Source {
        // First for the same reason as in Errors: Of casts the library's pointer back. It starts
        // with no bytes, so the first read fills the block.
        jpeg_source_mgr base{};
        std::istream* in = nullptr;
        bool has_ended = false;
        JOCTET block[65536];

        static Source& Of(j_decompress_ptr info) { return *reinterpret_cast<Source*>(info->src); }
        static boolean Fill(j_decompress_ptr info) {
            Source& from = Of(info);
            from.in->read(reinterpret_cast<char*>(from.block), sizeof from.block);
            from.base.bytes_in_buffer = static_cast<size_t>(from.in->gcount());
            if (from.base.bytes_in_buffer == 0) { // or from where the disk can't be read
                from.has_ended = true;
                WARNMS(info, JWRN_JPEG_EOF);
                // A made-up end marker lets the library finish with what it has instead of asking
                // for ever. Every later call at the end gives these two bytes again.
                from.block[0] = 0xFF, from.block[1] = JPEG_EOI;
                from.base.bytes_in_buffer = 2;
            }
            from.base.next_input_byte = from.block;
            return true;
        }
        static void Skip(j_decompress_ptr info, int64_t count) {
            jpeg_source_mgr& base = Of(info).base;
            // Skips across blocks: with 100 bytes left and 70000 to skip, a full block of 65536 is
            // passed over and 4364 bytes of the next. A count of zero or less moves nothing.
            while (count > static_cast<int64_t>(base.bytes_in_buffer)) {
                count -= static_cast<int64_t>(base.bytes_in_buffer);
                Fill(info);
            }
            const auto rest = static_cast<size_t>(std::max<int64_t>(count, 0));
            base.next_input_byte += rest;
            base.bytes_in_buffer -= rest;
        }
    } source;
    jpeg_progress_mgr progress{};

    void Begin() {
        // This clears the structure except for the error handler, so the handler must be installed
        // before and the source set after.
        jpeg_create_decompress(&info);
        source.base.init_source = source.base.term_source = [](j_decompress_ptr) {};
        source.base.fill_input_buffer = Source::Fill;
        source.base.skip_input_data = [](j_decompress_ptr from, auto count) { Source::Skip(from, count); };
        source.base.resync_to_restart = jpeg_resync_to_restart;
        info.src = &source.base;
        // The library drops these markers unless told to keep them before it reads the header.
        for (const int marker : {kNotesMarker, kProfileMarker})
            jpeg_save_markers(&info, marker, 0xFFFF);
        jpeg_read_header(&info, true);
        const J_COLOR_SPACE colours = info.jpeg_color_space;
        // Others, such as CMYK, are only noted here; the header stays readable and Start refuses
        // them.
        if (colours != JCS_GRAYSCALE && colours != JCS_RGB && colours != JCS_YCbCr) state = State::unknownColours;
        info.out_color_space = colours == JCS_GRAYSCALE ? JCS_GRAYSCALE : JCS_RGB;
    }

    // Of a file whose parts get finer the library holds all numbers at once.
    void CheckMemory() {
        // With a single scan the rows are decoded as they come, so neither check is needed.
        if (!jpeg_has_multiple_scans(&info)) return;
        uint64_t blocks = 0;
        for (int i = 0; i < info.num_components; ++i)
            blocks += uint64_t{info.comp_info[i].width_in_blocks} * info.comp_info[i].height_in_blocks;
        constexpr uint64_t kMostInAByte = 64; // blocks, even of a blank picture
        // A grey picture of 4000 by 4000 has 250000 blocks and so needs at least 3906 bytes. A
        // shorter file counts as damaged, and this is tested before the memory so that a false
        // size isn't reported as a lack of room.
        if (blocks / kMostInAByte > static_cast<uint64_t>(file_size)) ERREXIT(&info, JWRN_JPEG_EOF);
        if (!HasRoomFor(blocks * sizeof(JBLOCK))) state = State::tooLarge;
    }

    void ReadAllScans() {
        progress.progress_monitor = [](j_common_ptr common) {
            const jpeg_progress_mgr& now = *common->progress;
            const double done = static_cast<double>(now.pass_counter) / std::max(1.0, double(now.pass_limit));
            // With one of three passes done and the second at its half, the fraction is 0.5. The
            // limits of 1 guard against division by zero.
            if (wk_fraction((now.completed_passes + done) / std::max(now.total_passes, 1), true))
                ERREXIT(common, JERR_CANT_SUSPEND);
        };
        info.progress = &progress;
        jpeg_start_decompress(&info);
        // The monitor is for this step alone; rows read later must not call it.
        info.progress = nullptr;
    }
};

JpegReader::JpegReader(std::istream& in) : library(std::make_unique<Library>()) {
    Library& l = *library;
    // The size is needed by CheckMemory, and the stream must be back at its beginning before the
    // header is read.
    l.file_size = in.seekg(0, std::ios::end).tellg();
    in.seekg(0);
    l.source.in = &in;
    l.info.err = l.errors.Install();
    l.errors.Run([&l] { l.Begin(); });
}

JpegReader::~JpegReader() { jpeg_destroy_decompress(&library->info); }

bool JpegReader::Start() {
    Library& l = *library;
    // CheckMemory can refuse in two ways, by an error or by setting the state, so the state is
    // asked again after it.
    if (GetState() != State::good || !l.errors.Run([&l] { l.CheckMemory(); }) || GetState() != State::good)
        return false;
    if (!l.errors.Run([&l] { l.ReadAllScans(); })) {
        if (l.info.err->msg_code == JERR_CANT_SUSPEND) l.state = State::stopped;
        return false;
    }
    // The library knows the output's width and components only once it has started. A row has one
    // byte for each pixel in grey and three in colour.
    l.row.resize(size_t{l.info.output_width} * static_cast<size_t>(l.info.output_components));
    return true;
}

JpegReader::State JpegReader::GetState() const {
    // A failure that set no state of its own counts as damage.
    return library->errors.failed && library->state == State::good ? State::damaged : library->state;
}
std::string JpegReader::Problem() const { return library->errors.text; }

int32_t JpegReader::Width() const { return static_cast<int32_t>(library->info.image_width); }
int32_t JpegReader::Height() const { return static_cast<int32_t>(library->info.image_height); }

double JpegReader::Resolution() const {
    constexpr int kPerInch = 1, kPerCentimetre = 2;
    const jpeg_decompress_struct& info = library->info;
    if (info.density_unit == kPerInch) return info.X_density;
    // Without a unit the densities give just the shape of a pixel, hence 0.
    return info.density_unit == kPerCentimetre ? info.X_density * kInchesPerCentimetre : 0;
}

std::vector<uint8_t> JpegReader::Profile() const {
    JOCTET* data = nullptr;
    unsigned size = 0;
    if (!jpeg_read_icc_profile(&library->info, &data, &size)) return {};
    // The library allocates the profile with malloc and leaves it to the caller, so it is freed
    // here once copied, even if copying throws.
    const std::unique_ptr<JOCTET, decltype(&std::free)> owned(data, &std::free);
    return {data, data + size};
}

std::vector<uint8_t> JpegReader::CameraNotes() const {
    // The length is given because the text contains zeros, at which it would otherwise end.
    constexpr std::string_view kHead("Exif\0\0", 6);
    for (const jpeg_marker_struct* marker = library->info.marker_list; marker; marker = marker->next) {
        const std::string_view data(reinterpret_cast<const char*>(marker->data), marker->data_length);
        if (marker->marker == kNotesMarker && data.starts_with(kHead))
            return {marker->data + kHead.size(), marker->data + marker->data_length};
    }
    return {};
}

bool JpegReader::ReadRow(uint32_t* pixels) {
    Library& l = *library;
    uint8_t* row = l.row.data();
    // The library would go on in grey to the last row, however many a few bytes have promised.
    constexpr int kRowsInWork = 64;
    // has_ended is set once the library has asked for more than the stream holds. Up to 64 more
    // rows are let through, as some may still come from data read before. Files of several scans
    // were read whole by Start and are not limited.
    if (l.source.has_ended && !jpeg_has_multiple_scans(&l.info) && ++l.rows_since_end > kRowsInWork) return false;
    JDIMENSION read = 0;
    if (!l.errors.Run([&l, &row, &read] { read = jpeg_read_scanlines(&l.info, &row, 1); }) || read == 0) return false;
    const bool grey = l.info.out_color_space == JCS_GRAYSCALE;
    for (JDIMENSION x = 0; x < l.info.output_width; ++x) {
        const uint8_t* p = row + (grey ? x : 3 * x);
        // The factor repeats a grey value in all three channels: 0x80 becomes 0x808080.
        pixels[x] = grey ? *p * 0x010101u : static_cast<uint32_t>(p[0] << 16 | p[1] << 8 | p[2]);
    }
    return true;
}

// --- Writing

struct JpegWriter::Library {
    Errors errors;
    jpeg_compress_struct info{};
    std::vector<uint8_t> row;

    // To the stream in blocks.
    struct Destination {
        jpeg_destination_mgr base{};
        std::ostream* out = nullptr;
        JOCTET block[65536];

        void Offer() {
            base.next_output_byte = block;
            base.free_in_buffer = sizeof block;
        }
        void Write(j_compress_ptr info, size_t size) {
            out->write(reinterpret_cast<const char*>(block), static_cast<std::streamsize>(size));
            // Raised as a library error, so that a full disk ends the work through Run like any
            // other failure.
            if (!*out) ERREXIT(info, JERR_FILE_WRITE);
            Offer();
        }
        static Destination& Of(j_compress_ptr info) { return *reinterpret_cast<Destination*>(info->dest); }
    } destination;

    void Begin(int32_t width, int32_t height, const jpeg_quality& wanted, int dots_per_inch,
               const std::vector<uint8_t>& profile) {
        jpeg_create_compress(&info);
        destination.base.init_destination = [](j_compress_ptr c) { Destination::Of(c).Offer(); };
        destination.base.empty_output_buffer = [](j_compress_ptr c) -> boolean {
            // The library calls this when the block is full, so all of it is written, whatever the
            // counters say.
            Destination::Of(c).Write(c, sizeof destination.block);
            return true;
        };
        destination.base.term_destination = [](j_compress_ptr c) {
            Destination& to = Destination::Of(c);
            // Only the used part of the last block: with 60000 bytes free, 5536 are written.
            to.Write(c, sizeof to.block - to.base.free_in_buffer);
        };
        info.dest = &destination.base;
        info.image_width = static_cast<JDIMENSION>(width);
        info.image_height = static_cast<JDIMENSION>(height);
        info.input_components = 3;
        info.in_color_space = JCS_RGB;
        // Needs the input's colour space and resets the settings, so all choices follow it.
        jpeg_set_defaults(&info);
        // The product is made in float because a double would turn 0.29 into a little less than
        // 29, which the cast would cut to 28.
        jpeg_set_quality(&info, static_cast<int>(static_cast<float>(wanted.quality) * 100), true);
        constexpr double kFullColour = 0.9; // from here on the colours are as fine as the light and dark
        // By default brightness is sampled twice as finely as colour in both directions; a factor
        // of 1 makes them equal.
        if (wanted.quality >= kFullColour) info.comp_info[0].h_samp_factor = info.comp_info[0].v_samp_factor = 1;
        info.smoothing_factor = static_cast<int>(100 * static_cast<float>(wanted.smoothing));
        info.dct_method = JDCT_ISLOW;
        info.density_unit = 1;
        info.X_density = info.Y_density = static_cast<UINT16>(dots_per_inch);
        // The best codes are known only after the whole picture has been seen, so the library
        // holds its numbers and writes the pixel data when it finishes.
        info.optimize_coding = true;
        if (wanted.progressive) jpeg_simple_progression(&info);
        jpeg_start_compress(&info, true);
        // Markers have their place after the start and before the first row.
        if (!profile.empty()) jpeg_write_icc_profile(&info, profile.data(), static_cast<unsigned>(profile.size()));
    }
};

JpegWriter::JpegWriter(std::ostream& out, int32_t width, int32_t height, const jpeg_quality& wanted, int dots_per_inch,
                       const std::vector<uint8_t>& profile)
    : library(std::make_unique<Library>()) {
    Library& l = *library;
    l.row.resize(3 * static_cast<size_t>(width));
    l.destination.out = &out;
    l.info.err = l.errors.Install();
    // A failure here isn't reported at once; the first WriteRow then answers false.
    l.errors.Run([&] { l.Begin(width, height, wanted, dots_per_inch, profile); });
}

JpegWriter::~JpegWriter() { jpeg_destroy_compress(&library->info); }

bool JpegWriter::WriteRow(const uint32_t* pixels) {
    Library& l = *library;
    for (size_t x = 0; x < l.row.size() / 3; ++x)
        for (size_t channel = 0; channel < 3; ++channel)
            l.row[3 * x + channel] = static_cast<uint8_t>(pixels[x] >> (16 - 8 * channel));
    uint8_t* row = l.row.data();
    return l.errors.Run([&l, &row] { jpeg_write_scanlines(&l.info, &row, 1); });
}

bool JpegWriter::Finish() {
    Library& l = *library;
    // The library raises an error if fewer rows came than the height promised. A warning also
    // counts as a failure here.
    return l.errors.Run([&l] { jpeg_finish_compress(&l.info); }) && l.errors.base.num_warnings == 0;
}
