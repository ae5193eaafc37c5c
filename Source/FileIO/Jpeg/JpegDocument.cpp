/*
 * Opens JPEG files as documents and saves documents as JPEG files, with JpegReader and JpegWriter
 * doing the coding. Opening checks the header and size, starts the reader, makes a document and
 * passes each row through colour conversion and turning into the colour plane. Saving composites
 * the layers row by row, closes the file and then adds image maps and resources. Messages to the
 * user are given here, according to the reader's state.
 */
#include "Source/FileIO/Jpeg/JpegDocument.h"

#include "Platform/Basics/Rounding.h"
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
#include "Source/FileIO/Photographs.h"
#include "Source/FileIO/SavedFile.h"

#include <fstream>

namespace {

constexpr int16_t kSaving = 443, kReading = 444, kDamaged = 445, kMended = 446, kOtherColours = 453;

void Tell(int16_t message, const std::string& problem) {
    // The problem fills the second of the message's four places.
    ParamText(nullptr, PStr(problem), nullptr, nullptr);
    stop_alert(message);
}

} // namespace

bool read_JPEG_size(std::fstream& in, const FSSpec&, int16_t& rows, int16_t& columns) {
    const JpegReader file(in);
    if (file.GetState() != JpegReader::State::good) return false;
    // Larger sides are held at 32767, as the results have 16 bits.
    rows = static_cast<int16_t>(std::min(file.Height(), INT16_MAX));
    columns = static_cast<int16_t>(std::min(file.Width(), INT16_MAX));
    if (is_on_its_side(orientation_of_notes(file.CameraNotes()))) std::swap(rows, columns);
    return true;
}

canvas* open_JPEG(std::istream& in, const read_request& wishes) {
    JpegReader file(in);
    if (file.GetState() == JpegReader::State::damaged) return Tell(kDamaged, file.Problem()), nullptr;
    if (file.GetState() == JpegReader::State::unknownColours) return stop_alert(kOtherColours), nullptr;
    const int width = file.Width(), height = file.Height();
    // Refused before Start, which may read the whole file.
    if (width > kLargestSide || height > kLargestSide) return stop_alert(kTooLargeFileMessage), nullptr;
    std::optional<ProgressScope> progress(kReading);
    if (!file.Start()) {
        // The progress display goes before a message comes up. A stop by the user gets no message.
        progress.reset();
        if (file.GetState() == JpegReader::State::damaged) Tell(kDamaged, file.Problem());
        if (file.GetState() == JpegReader::State::tooLarge) stop_alert(kNoMemoryMessage);
        return nullptr;
    }
    const int orientation = orientation_of_notes(file.CameraNotes());
    // The document's sides are those after turning: a file 4000 wide and 3000 high that lies on
    // its side gets 4000 rows and 3000 columns.
    const auto [rows, columns] = is_on_its_side(orientation) ? std::pair(width, height) : std::pair(height, width);
    canvas* doc =
        make_picture(static_cast<int16_t>(rows), static_cast<int16_t>(columns), &wishes.file, 0xFFFFFFFF, true);
    if (!doc) return stop_alert(kNoMemoryMessage), nullptr;

    std::vector<uint32_t> pixels(static_cast<size_t>(width));
    // The top byte of each pixel, which ReadRow leaves at 0: it stays 0 when the picture is placed
    // into another and is 0xFF otherwise.
    const uint32_t unselected = wishes.placing ? 0 : 0xFF000000;
    const ImportedColours colours(file.Profile(), CMMSpace::rgb);
    UprightRows<uint32_t> upright(
        orientation, width, height, [doc](int row, int column, std::span<const uint32_t> piece) {
            doc->color_plane->pb_put(row, column, static_cast<int>(piece.size()), piece.data());
        });
    // A row that can't be read ends the loop but not the opening; the rows so far are kept.
    for (int row = 0; row < height && file.ReadRow(pixels.data()); ++row) {
        colours.Convert(pixels);
        for (uint32_t& pixel : pixels)
            pixel = (pixel & 0xFFFFFF) | unselected;
        upright.Add(pixels);
        // The user has stopped, and the unfinished document belongs to this function, so it is
        // disposed of here.
        if (wk_fraction(double(row) / height, true)) return dispose_picture(doc), nullptr;
    }
    upright.End();
    progress.reset();
    if (file.Resolution() > 0) doc->resolution = static_cast<float>(file.Resolution());
    doc->units[3] = 1;
    // The text may hold a mere warning or the error that ended the rows early. Either way the
    // document is returned and marked as read in part.
    if (!file.Problem().empty()) {
        read_in_part = true;
        Tell(kMended, file.Problem());
    }
    return doc;
}

bool write_JPEG_pixels(std::ostream& out, canvas& doc, const jpeg_quality& wanted) {
    // A negative resolution is written as 0.
    JpegWriter file(out, doc.width, doc.height, wanted, RoundHalfAway(std::max(doc.resolution, 0.0f)),
                    GetUmbraneCMM()->GetExportProfile(CMMSpace::rgb));
    CompositedRows rows(doc);
    for (int row = 0; row < doc.height; ++row) {
        if (!file.WriteRow(rows.At(row).data())) return false;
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
        // The failure is passed on through the stream's state, so that Close below reports it.
        if (!write_JPEG_pixels(*out, doc, jpeg_options)) out->setstate(std::ios::failbit);
    }
    if (!out.Close()) return kWriteFailed;
    if (save_image_maps(doc, final_name_on_disk(doc)) != 0) {
        // Picture and maps succeed together: if a map fails, the finished picture is deleted as
        // well.
        DeleteFile(doc.getFullPathPOSIX().UTF8());
        return kWriteFailed;
    }
    if (wishes.with_resources) write_resources(&doc);
    return kWritten;
}
