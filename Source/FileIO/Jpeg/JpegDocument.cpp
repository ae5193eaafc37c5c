#include "Source/FileIO/Jpeg/JpegDocument.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/Core/Signature.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/PictureCreation.h"
#include "Source/FileIO/ImageMaps.h"
#include "Source/FileIO/Jpeg/JpegOptions.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/Native/RiffWriter.h"
#include "Source/FileIO/SavedFile.h"

#include <fstream>

namespace {

constexpr int16_t kSaving = 443, kReading = 444, kDamaged = 445, kMended = 446, kOtherColours = 453;

void Tell(int16_t message, const std::string& problem) {
    ParamText(nullptr, PStr(problem), nullptr, nullptr);
    stop_alert(message);
}

} // namespace

bool read_JPEG_size(std::fstream& in, const FSSpec&, int16_t& rows, int16_t& columns) {
    const JpegReader file(in);
    if (file.GetState() != JpegReader::State::good) return false;
    rows = static_cast<int16_t>(std::min(file.Height(), INT16_MAX));
    columns = static_cast<int16_t>(std::min(file.Width(), INT16_MAX));
    return true;
}

canvas* open_JPEG(std::istream& in, const read_request& wishes) {
    JpegReader file(in);
    if (file.GetState() == JpegReader::State::damaged) return Tell(kDamaged, file.Problem()), nullptr;
    if (file.GetState() == JpegReader::State::unknownColours) return stop_alert(kOtherColours), nullptr;
    const int width = file.Width(), height = file.Height();
    if (width > kLargestSide || height > kLargestSide) return stop_alert(kTooLargeFileMessage), nullptr;
    canvas* doc =
        make_picture(static_cast<int16_t>(height), static_cast<int16_t>(width), &wishes.file, 0xFFFFFFFF, true);
    if (!doc) return stop_alert(kNoMemoryMessage), nullptr;

    std::vector<uint32_t> pixels(static_cast<size_t>(width));
    const uint32_t unselected = wishes.placing ? 0 : 0xFF000000;
    {
        const ProgressScope progress(kReading);
        for (int row = 0; row < height && file.ReadRow(pixels.data()); ++row) {
            for (uint32_t& pixel : pixels)
                pixel |= unselected;
            doc->color_plane->pb_put(row, 0, width, pixels.data());
            wk_fraction(double(row) / height, false);
        }
    }
    if (file.Resolution() > 0) doc->resolution = static_cast<float>(file.Resolution());
    doc->units[3] = 1;
    if (!file.Problem().empty()) {
        read_in_part = true;
        Tell(kMended, file.Problem());
    }
    return doc;
}

bool write_JPEG_pixels(std::ostream& out, canvas& doc, const jpeg_quality& wanted) {
    JpegWriter file(out, doc.width, doc.height, wanted, static_cast<int>(std::max(doc.resolution, 0.0f)));
    std::vector<uint32_t> pixels(static_cast<size_t>(doc.width));
    composite_start();
    for (int row = 0; row < doc.height; ++row) {
        pb_get_composited(&doc, static_cast<int16_t>(row), 0, doc.width, pixels.data(), false);
        if (!file.WriteRow(pixels.data())) return false;
        wk_fraction(double(row) / doc.height, false);
    }
    return file.Finish();
}

int16_t create_JPEG(const write_request& wishes) {
    canvas& doc = wishes.doc;
    if (wishes.ask && !JPEG_options(doc)) return kWriteCancelled;
    SavedFile out(doc, 0, 'JPEG');
    if (!out) return kWriteFailed;
    {
        const ProgressScope progress(kSaving);
        if (!write_JPEG_pixels(*out, doc, jpeg_options)) out->setstate(std::ios::failbit);
    }
    if (!out.Close()) return kWriteFailed;
    if (save_image_maps(doc, name_being_saved) != 0) {
        DeleteFile(doc.getFullPathPOSIX().UTF8());
        return kWriteFailed;
    }
    if (wishes.with_resources) write_resources(&doc);
    return kWritten;
}
