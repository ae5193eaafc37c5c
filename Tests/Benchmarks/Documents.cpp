// Saving and opening a painted document of ten layers, beside writing and reading the same pixels as the pages of a
// TIFF file.
#include <benchmark/benchmark.h>
#include <tiffio.h>

#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/PictureCreation.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/Native/RiffWriter.h"

#include <filesystem>
#include <fstream>

namespace {

// Builds one document of eleven 4000 x 3000 pictures, the canvas itself and its ten layers, and
// times how long it takes to go to disk and come back. The document is made on first use and then
// shared by the benchmarks, so building it is kept out of the timed loops. save_document and
// open_document work on its native file. write_pages and read_pages send the same pixels through
// libtiff, one page for each picture. Files go to the temporary folder under fixed names, and each
// reading benchmark first writes the file that it reads.
constexpr int16_t kHeight = 3000, kWidth = 4000;
constexpr int kLayers = 10;

std::string path_of(const char* name) { return (std::filesystem::temp_directory_path() / name).string(); }

// Colours that change slowly, with the grain of paint; layers have paint in soft-edged bands.
void paint(picture* p, int number) {
    std::vector<uint32_t> row(kWidth);
    uint32_t noise = 1;
    for (int y = 0; y < kHeight; ++y) {
        for (int x = 0; x < kWidth; ++x) {
            noise = noise * 1664525 + 1013904223;
            // The steps differ with the shift, so the channels drift apart: every 16 columns
            // channel(0) rises by 3 and channel(2) by 5. The noise bits add 0 to 3, and the mask
            // wraps the sum at 256.
            const auto channel = [&](int shift) {
                return static_cast<uint32_t>((x >> 4) * (shift + 3) + (y >> 3) + (noise >> (20 + shift) & 3)) & 0xFF;
            };
            // Bands repeat every 2400 pixels along a row. Cover climbs by 4 a pixel from either
            // edge: band 10 gives 40, bands 64 to 636 give the full 255, and from 700 on the
            // result is negative and clamps to 0. The layer's number changes the slant and the
            // start, so bands of different layers cross.
            const int band = (x + y * (number + 1) + number * 400) % 2400;
            const int cover = p->is_document ? 255 : std::clamp(std::min(band, 700 - band) * 4, 0, 255);
            const uint32_t colour = channel(0) << 16 | channel(1) << 8 | channel(2);
            // The top byte holds transparency, not cover: 0 is solid and 0xFF is clear. Cover 40
            // is stored as 215, and clear pixels carry no colour.
            row[x] = cover == 0 ? 0xFF000000 : p->is_document ? colour : uint32_t(255 - cover) << 24 | colour;
        }
        // x and y count from the corner of the document; subtracting the offsets turns them into
        // places in the picture's own plane. write_tiff reads with the same shift.
        p->color_plane->pb_put(y - p->offset_v, -p->offset_h, kWidth, row.data());
    }
}

canvas* document() {
    static canvas* const doc = [] {
        RIP_init();
        composite_init();
        picture_init();
        canvas* made = make_picture(kHeight, kWidth, nullptr, 0xFFFFFF, false);
        paint(made, 0);
        for (int i = 1; i <= kLayers; ++i) {
            layer* item = make_floating_picture(made, &made->bounds, 0xFF000000);
            // The offsets cancel the layer's origin, which puts its paint in line with the
            // document. They must be set before paint, which reads them.
            item->offset_h = static_cast<int16_t>(-item->origin_h);
            item->offset_v = static_cast<int16_t>(-item->origin_v);
            item->bounds = made->bounds;
            item->opacity = 65535;
            item->mask_on = true;
            paint(item, i);
            insqueue(made->children.prev, item);
        }
        // Joining an empty name leaves the folder with a separator at its end.
        const std::string folder = path_of("");
        made->setPathPOSIX(TQzStringUTF8::FromUTF8(folder));
        made->setNameOnDisk(TQzStringUTF8::FromUTF8("umbrane-benchmark.rif"));
        return made;
    }();
    return doc;
}

void report_size(benchmark::State& state, const std::string& path) {
    state.counters["megabytes"] = static_cast<double>(std::filesystem::file_size(path)) / 1e6;
}

void save_document(benchmark::State& state) {
    canvas* doc = document();
    // The document is shared, so this flag stays as the last benchmark left it; each one that
    // saves has to set it again.
    doc->uncompressed = state.range(0);
    for (auto _ : state)
        if (save_data(doc, true) != 0) state.SkipWithError("not saved");
    report_size(state, doc->getFullPathPOSIX().UTF8());
}

void open_document(benchmark::State& state) {
    canvas* doc = document();
    doc->uncompressed = state.range(0);
    // Saved outside the timed loop, so that the file on disk matches the flag of this run.
    save_data(doc, true);
    for (auto _ : state) {
        std::ifstream in(doc->getFullPathPOSIX().UTF8(), std::ios::binary);
        canvas* opened = open_RIFF(in, nullptr, true, false);
        if (!opened || read_in_part) state.SkipWithError("not opened");
        // Only opening is timed; giving the opened document back is not.
        state.PauseTiming();
        dispose_cruiser(opened);
        state.ResumeTiming();
    }
}

bool write_tiff(const std::string& path, uint16_t compression) {
    TIFF* file = TIFFOpen(path.c_str(), "w");
    std::vector<uint32_t> row(kWidth);
    canvas* doc = document();
    bool written = file;
    // The list of children is a ring whose head lies in the canvas. The head stands for the canvas
    // itself, which makes the first page; the layers follow until the walk is back at the head.
    for (queue* q = &doc->children; written;) {
        auto* p = q == &doc->children ? static_cast<picture*>(doc) : static_cast<layer*>(q);
        TIFFSetField(file, TIFFTAG_IMAGEWIDTH, kWidth);
        TIFFSetField(file, TIFFTAG_IMAGELENGTH, kHeight);
        TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, 8);
        TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, 4);
        TIFFSetField(file, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
        const uint16_t transparency = EXTRASAMPLE_UNASSALPHA;
        TIFFSetField(file, TIFFTAG_EXTRASAMPLES, 1, &transparency);
        TIFFSetField(file, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
        TIFFSetField(file, TIFFTAG_COMPRESSION, compression);
        // The predictor belongs to the LZW and Deflate codecs, so it can be set only after one of
        // them has been chosen.
        if (compression != COMPRESSION_NONE) TIFFSetField(file, TIFFTAG_PREDICTOR, PREDICTOR_HORIZONTAL);
        // libtiff works the strip size out from the length of a row, so width, bits and samples
        // have to be set before this.
        TIFFSetField(file, TIFFTAG_ROWSPERSTRIP, TIFFDefaultStripSize(file, 0));
        for (int y = 0; y < kHeight && written; ++y) {
            p->color_plane->pb_get(y - p->offset_v, -p->offset_h, kWidth, row.data());
            written = TIFFWriteScanline(file, row.data(), y) == 1;
        }
        // Ends the page and starts an empty one, which is why the tags are set again on each turn.
        written = written && TIFFWriteDirectory(file);
        q = q->next;
        if (q == &doc->children) break;
    }
    if (file) TIFFClose(file);
    return written;
}

void write_pages(benchmark::State& state) {
    const std::string path = path_of("umbrane-benchmark.tif");
    // Makes the document now, or the first timed pass would pay for it.
    document();
    for (auto _ : state)
        if (!write_tiff(path, static_cast<uint16_t>(state.range(0)))) state.SkipWithError("not written");
    report_size(state, path);
}

void read_pages(benchmark::State& state) {
    const std::string path = path_of("umbrane-benchmark.tif");
    write_tiff(path, static_cast<uint16_t>(state.range(0)));
    // Room for one page, 12,000,000 pixels; each page overwrites the one before.
    std::vector<uint32_t> pixels(size_t{kWidth} * kHeight);
    for (auto _ : state) {
        TIFF* file = TIFFOpen(path.c_str(), "r");
        do
            for (int y = 0; y < kHeight; ++y)
                TIFFReadScanline(file, &pixels[size_t(y) * kWidth], y);
        while (TIFFReadDirectory(file));
        TIFFClose(file);
    }
}

} // namespace

BENCHMARK(save_document)->ArgName("uncompressed")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(write_pages)
    ->ArgName("compression")
    ->Arg(COMPRESSION_LZW)
    ->Arg(COMPRESSION_ADOBE_DEFLATE)
    ->Arg(COMPRESSION_NONE)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(open_document)->ArgName("uncompressed")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(read_pages)
    ->ArgName("compression")
    ->Arg(COMPRESSION_LZW)
    ->Arg(COMPRESSION_ADOBE_DEFLATE)
    ->Arg(COMPRESSION_NONE)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_MAIN();
