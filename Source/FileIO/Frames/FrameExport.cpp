/*
 * Creates movies as files of frames and writes existing ones out as pictures, numbered files or
 * one grid for the image hose. A new movie first asks for its file and format, then ties the file
 * to the current document and adds the frames. The exports to pictures borrow the movie's own
 * document, name it after the movie and write it, while objects such as NamedAfterMovie,
 * DocumentLent and SavingAttempt put its state back when they go out of scope. So the order in
 * which these are made, and how long they live, matters.
 */
#include "Source/FileIO/Frames/FrameExport.h"

#include "Platform/Basics/Text.h"
#include "Source/ContentLibraries/NozzleLayout.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/DocumentFile.h"
#include "Source/Document/PictureCreation.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/Backups.h"
#include "Source/FileIO/DocumentDialogs.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/FileIO/OpenAndSave.h"
#include "Source/FileIO/RememberedFolders.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/FileCommands.h"
#include "Source/Shell/RecentDocuments.h"

#include <cmath>

namespace {

enum Message : int16_t {
    kNotCreated = 21,
    kSavingNumbered = 165,
    kNoDialog = 217,
    kNoRoomForNumbers = 261,
    kNameTheMovie = 275,
    kFramesThatFit = 353,
    kGridTooLarge = 933,
    kSaveMovie = 935,
};

// Groups of four radio buttons behind OK and Cancel; each choice counts from 0.
class ChoicesDialog : public CDialogHandler {
public:
    // The choices are the caller's and change with each click, even if the dialog is then
    // cancelled; they count only after DoModal has returned true.
    ChoicesDialog(int16_t id, std::span<int> choices) : CDialogHandler(id, nullptr), choices(choices) {
        Dialog() ? Show() : static_cast<void>(stop_alert(kNoDialog));
    }

private:
    static constexpr size_t kFirstButton = 3, kInGroup = 4;

    void Show() {
        for (size_t i = 0; i < choices.size() * kInGroup; ++i)
            SetControlValue(static_cast<int16_t>(kFirstButton + i), choices[i / kInGroup] == int(i % kInGroup));
    }
    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        // Item 8 is button 5, so choice 1 of group 1. OK and Cancel, items 1 and 2, wrap to huge
        // numbers and fail the test below.
        const size_t button = static_cast<size_t>(item) - kFirstButton;
        if (button < choices.size() * kInGroup) choices[button / kInGroup] = static_cast<int>(button % kInGroup);
        Show();
        return DialogChoice::None;
    }

    std::span<int> choices;
};

struct NewStack {
    FSSpec file{};
    int16_t slots = 2;
    PixelKind kind = PixelKind::full;
};

bool frame_stack_parms(NewStack& stack) {
    // Choices count from 0, slots from 2 and kinds from 1, so the four buttons mean 2 to 5 slots.
    int choices[] = {stack.slots - 2, static_cast<int>(stack.kind) - 1};
    if (!ChoicesDialog(169, choices).DoModal()) return false;
    stack.slots = static_cast<int16_t>(choices[0] + 2);
    stack.kind = static_cast<PixelKind>(choices[1] + 1);
    return true;
}

std::optional<NewStack> ask_for_stack(int16_t frames, int16_t width, int16_t height) {
    NewStack stack;
    if (!ask_for_movie_file(stack.file, kFrameStackType, ".frm") || !frame_stack_parms(stack)) return {};
    // 640 by 480 with 4 bytes a pixel makes 1228800 bytes, so 100000000 free bytes hold 81 frames
    // and a movie of 100 is refused. The least value of 1 keeps the next line from dividing by
    // zero.
    const int64_t frame_bytes = std::max<int64_t>(int64_t{width} * height * bytes_per_pixel(stack.kind), 1);
    const int64_t fitting = static_cast<int64_t>(free_space(stack.file.vRefNum)) / frame_bytes;
    if (fitting >= frames) return stack;
    ParamTextUTF8(2, std::to_string(fitting));
    stop_alert(kFramesThatFit);
    return {};
}

bool attach_new_stack(const NewStack& stack) {
    const canvas& doc = *canvas::main_buffer;
    const std::string path = PathFromSpec(stack.file);
    const FileOfUser file(path);
    if (!file || make_multiframe_file(path, doc.height, doc.width, stack.kind) != noErr)
        return say_of_file(kNotCreated, path.c_str()), false;
    if (!open_multiframe_file(path, stack.slots)) return false;
    add_file_to_recent_documents_list(stack.file.vRefNum, stack.file.parID, stack.file.name); // it is saved by itself
    return true;
}

bool make_frames(int16_t count) {
    const WaitCursor wait;
    bool made = true;
    // Frame 0 is the document itself, so a count of 1 skips the loop. The last frame is saved
    // before the return to frame 0.
    for (int frame = 1; frame < count && made; ++frame)
        made = goto_frame(*frame_chan, frame, true);
    return made && save_current_frame(frame_chan, true) && goto_frame(*frame_chan, 0, false);
}

// The user has agreed to the first name. The files of the next ones may be others'.
bool may_replace_the_next(const std::string& folder, std::string name, int32_t count) {
    constexpr int16_t kQuestion = 934;
    // The search stops at the first name that exists, and the one answer holds for the files after
    // it too.
    for (int32_t frame = 1; frame < count; ++frame) {
        increment_filename(name);
        FSRef existing;
        if (RefFromPath(folder + name, &existing) != noErr) continue;
        ParamTextUTF8(0, name);
        return caution_alrt(kQuestion) == kStdOkItemIndex;
    }
    return true;
}

bool keeps_layers(const canvas& doc) {
    const int16_t kind = doc.file_type->GetFileType();
    return kind == UmbrFileType::Riff || kind == UmbrFileType::Photoshop;
}

// As `write_out_file` answers.
int16_t write_numbered_files(multiframe_file& frames, std::string name) {
    const ProgressScope progress(kSavingNumbered);
    DocumentLent lent(frames);
    if (keeps_layers(*frames.document)) lent.TakeLayersAway(); // each frame has what they drew into it
    for (int32_t frame = 0; frame < frames.count(); ++frame) {
        frames.document->setNameOnDisk(TQzStringUTF8::FromUTF8(name));
        if (!load_frame_from_file(frames, frame, frames.document)) return kWriteFailed;
        if (frame == 0) frames.document->Invalidate(); // it lies behind the questions
        {
            // Ends before wk_fraction, which shows the progress of the whole: 0.25 after the first
            // of 4 files.
            const ScopedValue quiet(wk_suppress_progress, true);
            const int16_t result = write_out_file(frames.document, so_savemask, true, false, frame == 0);
            if (result != kWritten) return result;
        }
        // The answer can be ignored: save_numbered_files has tested that there is room for all
        // names, and none is needed after the last.
        increment_filename(name);
        if (wk_fraction((frame + 1.0) / frames.count(), true)) return kWriteCancelled;
    }
    return kWritten;
}

// Of a grid that is at most about twice as wide as high, with as few empty cells as that allows.
std::pair<int, int> rows_and_columns(int cells) {
    for (;; ++cells) {
        // rows goes down from the root to the nearest divisor. 7 gives 1 by 7, too wide, so a cell
        // is added and 8 gives 2 by 4. 10 passes as 2 by 5, since 10 / 4 is rounded down to 2.
        int rows = static_cast<int>(std::sqrt(cells));
        while (cells % rows)
            --rows;
        if (cells / (rows * rows) <= 2) return {rows, cells / rows};
    }
}

} // namespace

bool ask_for_movie_file(FSSpec& file, OSType type, const std::string& extension) {
    Str255 prompt, name;
    const bool is_new = type == kFrameStackType;
    SetPascal(prompt, message_text(is_new ? kNameTheMovie : kSaveMovie));
    SetPascal(name,
              (is_new ? message_text(kUntitledMessage) : MacRomanFromUTF8(without_extension(frame_chan->name), '_')) +
                  extension);
    SFDirectory* folder = is_new ? &SavedSFState::GetInstance()->Movies : nullptr;
    if (!PSaveFileDialog(&file, prompt, name, DoUpdateEvent, nullptr, type, folder)) return false;
    return !refuse_file_of_another_window(PathFromSpec(file));
}

bool new_frame_output(int16_t frames, int16_t width, int16_t height, double resolution, int16_t widthUnit,
                      int16_t heightUnit, int16_t resolutionUnit, uint32_t paperColor) {
    // Asked before new_file, so that giving up leaves no empty document behind.
    const std::optional<NewStack> stack = ask_for_stack(frames, width, height);
    if (!stack || !new_file(width, height, resolution, widthUnit, heightUnit, resolutionUnit, paperColor, 0, nullptr))
        return false;
    // The document was made for this movie and is closed with it; in start_frame_output it is the
    // user's and stays.
    if (!attach_new_stack(*stack)) return close_file(false), false;
    return make_frames(frames);
}

bool start_frame_output(int16_t frames) {
    const canvas* doc = canvas::main_buffer;
    if (!doc) return false;
    const std::optional<NewStack> stack = ask_for_stack(frames, doc->width, doc->height);
    return stack && attach_new_stack(*stack) && make_frames(frames);
}

bool save_movie_dialog(MovieOutput& output) {
    int choice[] = {static_cast<int>(output)};
    if (!ChoicesDialog(177, choice).DoModal()) return false;
    // The button's place is the enum's value, so MovieOutput and the dialog must have the same
    // order.
    output = static_cast<MovieOutput>(choice[0]);
    return true;
}

namespace {

// Meanwhile a frame is offered a place beside its movie, or where others of it went, and a name like "walk07"; the
// picture of the layers always one beside it, and its name without a number. Then the document has its own again.
class NamedAfterMovie {
public:
    NamedAfterMovie(multiframe_file& frames, std::optional<int32_t> frame);
    NamedAfterMovie(const NamedAfterMovie&) = delete;
    NamedAfterMovie& operator=(const NamedAfterMovie&) = delete;
    ~NamedAfterMovie();

private:
    multiframe_file& frames;
    // Has to stand before own_name and own_folder, which are read from it as the members are set
    // up in this order.
    canvas& doc;
    const TQzStringUTF8 own_name, own_folder;
    const bool numbered;
};

NamedAfterMovie::NamedAfterMovie(multiframe_file& frames, std::optional<int32_t> frame)
    : frames(frames), doc(*frames.document), own_name(doc.getNameOnDisk()), own_folder(doc.getPathPOSIX()),
      numbered(frame.has_value()) {
    std::string folder = numbered ? frames.pictures_folder : std::string();
    if (folder.empty()) folder = frames.path.substr(0, frames.path.rfind('/') + 1);
    doc.setPathPOSIX(TQzStringUTF8::FromUTF8(folder));
    std::string name = without_extension(frames.name);
    if (frame) {
        // Else "walk2" and frame 7 would join to "walk207", and increment_filename would count on
        // from 207.
        if (!name.empty() && name.back() >= '0' && name.back() <= '9') name += '_'; // "walk2_07"
        const std::string number = std::to_string(*frame + 1);
        // At least two digits, more when the count needs them: of 120 frames the seventh is 007.
        const size_t digits = std::max<size_t>(std::to_string(frames.count()).size(), 2);
        name += std::string(digits - std::min(digits, number.size()), '0') + number;
    } else { // a picture with earlier layers may be open, from which they were fetched
        while (open_already(doc.getPathPOSIX().UTF8() + name + ".rif"))
            name = next_iteration(name);
    }
    doc.setNameOnDisk(TQzStringUTF8::FromUTF8(name));
}

NamedAfterMovie::~NamedAfterMovie() {
    // Has to come first, while the document still has the folder that the user chose.
    if (numbered) frames.pictures_folder = doc.getPathPOSIX().UTF8();
    doc.setPathPOSIX(own_folder);
    doc.setNameOnDisk(own_name);
}

} // namespace

bool save_frame_as_picture(canvas& doc, bool numbered) {
    // Lives until the return, so that the recent documents get the path under which the picture
    // was saved, not the document's own.
    const NamedAfterMovie named(*doc.frame_stack, numbered ? std::optional(doc.frame_stack->current) : std::nullopt);
    if (!write_file(&doc, true, false, true)) return false;
    multiframe_file& frames = *doc.frame_stack;
    if (keeps_layers(doc))
        frames.layers_are_saved = frames.document_is_lent || frames.layers.LieOverBackground(frames.current);
    if (FSSpec file; getCanvasFSSpecUsingPath(&doc, &file) == noErr)
        add_file_to_recent_documents_list(file.vRefNum, file.parID, file.name);
    return true;
}

bool save_layers_as_picture(multiframe_file& frames) {
    if (!save_current_frame(&frames)) return false;              // it may be new
    frames.document->file_type->SetFileType(UmbrFileType::Riff); // numbered pictures may have been of a flat kind
    // Layers that lie over the current frame can be saved with the document as it is. Otherwise it
    // is lent until the save is done.
    if (frames.layers.LieOverBackground(frames.current)) return save_frame_as_picture(*frames.document, false);
    DocumentLent lent(frames);
    lent.ShowWork();
    return save_frame_as_picture(*frames.document, false);
}

// Then the document is ready for its numbered files again.
static bool save_layers_meanwhile(multiframe_file& frames) {
    // Succeeded is not called, so the Riff kind that save_layers_as_picture sets gives way to that
    // of the numbered files. The mask is set to its own value just to be restored afterwards.
    const SavingAttempt numbered(*frames.document);
    const ScopedValue mask(so_savemask, so_savemask);
    return save_layers_as_picture(frames);
}

bool increment_filename(std::string& name) {
    std::string next = name;
    // Adds from the right with a carry: "walk09" becomes "walk10". "walk99" wraps to zeros until
    // the loop meets the k, and name stays untouched. at is unsigned, so a step below 0, like a
    // name without digits, fails the first test.
    for (size_t at = next.find_last_of("0123456789"); at < next.size() && next[at] >= '0' && next[at] <= '9'; --at) {
        next[at] = next[at] == '9' ? '0' : static_cast<char>(next[at] + 1);
        if (next[at] != '0') return name = next, true;
    }
    return false;
}

bool test_numbered_filename(std::string name, int32_t count) {
    bool room = name.find_last_of("0123456789") != std::string::npos;
    // Takes count - 1 steps: "walk98" has room for 2 names but not for 3.
    for (int32_t n = 1; n < count && room; ++n)
        room = increment_filename(name);
    return room;
}

bool save_numbered_files() {
    if (!doing_frame_stack() || !save_current_frame(frame_chan)) return false;
    multiframe_file& frames = *frame_chan;
    canvas* doc = frames.document;
    const NamedAfterMovie named(frames, 0);
    std::string name;
    // name is empty at first and fails the test, so the dialog comes up at least once; the alert
    // waits for the second round.
    for (bool first = true; !test_numbered_filename(name, frames.count()); first = false) {
        if (!first) stop_alert(kNoRoomForNumbers);
        if (!get_save_file(doc, first)) return false;
        name = doc->getNameOnDisk().UTF8();
    }
    if (!may_replace_the_next(doc->getPathPOSIX().UTF8(), name, frames.count())) return false;
    int16_t result = write_numbered_files(frames, name);
    // Once the layers are saved in a picture of their own, the numbered files start again from
    // frame 0 and the first name, as name is passed by value. Giving up that save ends the loop.
    while (result == kNotToBeLost && save_layers_meanwhile(frames))
        result = write_numbered_files(frames, name);
    return result == kWritten;
}

void movie_to_structured_clone() {
    if (!doing_frame_stack() || !save_current_frame(frame_chan)) return;
    FrameFile& file = *frame_chan->file;
    const int16_t height = file.Header().height, width = file.Header().width;
    const int32_t count = file.Header().frame_count;
    const auto [rows, columns] = rows_and_columns(count);
    // Dividing the limit avoids an overflow of the products. The note's counts have 16 bits, hence
    // the last test.
    if (rows > kLargestSide / height || columns > kLargestSide / width || count > INT16_MAX)
        return static_cast<void>(stop_alert(kGridTooLarge));
    const WaitCursor wait;
    FSSpec untitled;
    SetPascal(untitled.name, message_text(kUntitledMessage));
    canvas* doc = make_picture(static_cast<int16_t>(height * rows), static_cast<int16_t>(width * columns), &untitled,
                               kUnselected << 24, true);
    if (!doc) return static_cast<void>(stop_alert(kNoMemoryMessage));
    for (int32_t frame = 0; frame < count; ++frame)
        file.Read(frame, [&](int16_t y, std::span<uint32_t> row) {
            // Cells fill row by row: with 5 columns, frame 7 goes to row 1, column 2, so frames 80
            // wide and 100 high begin there at x 160, y 100.
            doc->color_plane->pb_put(height * (frame / columns) + y, width * (frame % columns), width, row.data());
        });
    doc->selection_pixels = true;
    doc->selection_bounds = doc->whole();
    doc->paper_color = kColourBits;
    doc->resolution = frame_chan->document->resolution;
    doc->dirty = true;
    doc->note = std::make_unique<unsigned char[]>(sizeof(Str255));
    // count is that of the frames, not of the cells, so empty cells at the end of the grid are
    // left out.
    SetPascal(doc->note.get(),
              nozzle_note({.item_width = width, .item_height = height, .counts = {static_cast<int16_t>(count), 1, 1}}));
    show_read_document(doc);
}

void CMDMakeNozzleFromMovie(const CMDParams&) { movie_to_structured_clone(); }
