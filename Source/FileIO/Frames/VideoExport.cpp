// The current movie as a video file.
#include "Platform/Movies/MovieWriter.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Dialogs/Progress.h"
#include "Source/FileIO/Backups.h"
#include "Source/FileIO/Frames/FrameExport.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/FileIO/Frames/FrameWindow.h"
#include "Source/FileIO/Jpeg/JpegCodec.h"
#include "Source/FileIO/SavedFile.h"
#include "Source/Selections/SelectionState.h"

#include <sstream>

namespace {

struct VideoSettings {
    bool lossless = false;
    int16_t quality = 85;   // percent
    int16_t frame_rate = 0; // 0: the usual one
    int16_t key_rate = 25;  // frames from one key frame to the next

    // A rate of 0, which the dialog accepts, gives 30.
    uint32_t FramesPerSecond() const { return static_cast<uint32_t>(frame_rate ? frame_rate : 30); }
} settings;
int16_t offered_rate = 0; // the rate goes along with the movie until the user has chosen another

// Works on a copy of the settings, so that cancelling or a refused number leaves the real ones as
// they were.
class SettingsDialog : public CDialogHandler {
public:
    SettingsDialog() : CDialogHandler(178, nullptr) {
        if (!Dialog()) return;
        // A rate equal to the one last offered was not chosen by the user and gives way to the
        // movie's. If 12 was offered and accepted, a movie of 24 now shows 24; if 15 was typed
        // instead, 15 stays. At first both are 0, so the movie's own rate appears.
        if (wanted.frame_rate == offered_rate) wanted.frame_rate = static_cast<int16_t>(movie_rate());
        PutLong(kFrameRate, wanted.frame_rate), PutLong(kQuality, wanted.quality), PutLong(kKeyRate, wanted.key_rate);
        SelectItemText(GetHandle(kFrameRate));
        ShowCodec();
    }

private:
    enum Item : int16_t { kFrameRate = 3, kJpeg, kQuality, kLossless, kKeyRate };

    void ShowCodec() { SetControlValue(kJpeg, !wanted.lossless), SetControlValue(kLossless, wanted.lossless); }
    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        if (item == kJpeg || item == kLossless) wanted.lossless = item == kLossless;
        ShowCodec();
        return DialogChoice::None;
    }
    bool OnOk() override {
        // The first number out of range ends the checks and returns false, and nothing is taken
        // over from the dialog.
        if (!GetShortIText(GetHandle(kFrameRate), &wanted.frame_rate, 0, 120) ||
            !GetShortIText(GetHandle(kQuality), &wanted.quality, 1, 100) ||
            !GetShortIText(GetHandle(kKeyRate), &wanted.key_rate, 1, INT16_MAX))
            return false;
        offered_rate = static_cast<int16_t>(movie_rate());
        settings = wanted;
        return true;
    }

    VideoSettings wanted = settings;
};

// Empty when it fails.
std::vector<uint8_t> PackJpeg(const std::vector<uint32_t>& frame, int width, int height) {
    std::ostringstream out;
    // The writer wants quality as a fraction: 85 percent becomes 0.85.
    JpegWriter writer(out, width, height, {.quality = settings.quality / 100.0}, 72);
    // Steps from row to row, so the frame must consist of whole rows of this width.
    for (size_t at = 0; at < frame.size(); at += static_cast<size_t>(width))
        writer.WriteRow(&frame[at]);
    if (!writer.Finish()) return {};
    return {out.view().begin(), out.view().end()};
}

// Reads each frame from the file, packs it and adds it to the video. An unreadable frame or an
// empty sample ends the work with ioErr.
OSErr add_frame_stack_to_qt_movie(FrameFile& file, MovieWriter& movie) {
    constexpr int16_t kTitle = 365;
    const ProgressScope progress(kTitle);
    const multiframe_file_header& header = file.Header();
    std::vector<uint32_t> frame, before;
    for (int32_t n = 0; n < header.frame_count && !movie.Error(); ++n) {
        const bool read = file.Read(n, [&](int16_t, std::span<uint32_t> row) {
            for (const uint32_t pixel : row)
                frame.push_back(pixel & kColourBits);
        });
        if (!read) return ioErr;
        // An empty before makes a key frame, one that needs no other to be shown. JPEG frames are
        // all such; without loss and with a key rate of 25 they are frames 0, 25, 50 and so on,
        // and those between are packed against the frame before.
        if (!settings.lossless || n % settings.key_rate == 0) before.clear();
        const std::vector<uint8_t> sample = settings.lossless
                                                ? PackRunLengths(frame, before, static_cast<size_t>(header.width))
                                                : PackJpeg(frame, header.width, header.height);
        if (sample.empty()) return ioErr;
        // Must come before the next line, which fills before and so would hide that this was a key
        // frame.
        movie.Add(sample, before.empty());
        // Keeps this frame for comparison and leaves frame empty, as the reading above appends to
        // it.
        before = std::exchange(frame, {});
        wk_fraction((n + 1.0) / header.frame_count, false);
    }
    return movie.Finish();
}

} // namespace

bool frame_stack_to_qt_movie() {
    FSSpec spec;
    // Asks for the place first and the settings second; giving up either ends the export before a
    // file is begun.
    if (!doing_frame_stack() || !ask_for_movie_file(spec, 'MooV', ".mov") || !SettingsDialog().DoModal()) return false;
    const std::string path = PathFromSpec(spec);
    const FileOfUser place(path);
    if (!place) return say_not_written(permErr, path), false;
    FrameFile& file = *frame_chan->file;
    // Made after the dialog, because the kind of packing and the rate are fixed here from the
    // accepted settings.
    MovieWriter movie(path, file.Header().width, file.Header().height,
                      settings.lossless ? MovieWriter::kRunLengths : MovieWriter::kJpeg, settings.FramesPerSecond());
    const OSErr error = add_frame_stack_to_qt_movie(file, movie);
    if (error) say_not_written(error, path);
    return error == noErr;
}
