/*
 * Moves a document through the frames of a movie's file: the current frame lies in the document's
 * own pixels, its neighbours in sheets, and each slot has a thumbnail. A move first stores the
 * current frame with save_current_frame; then show_frame reads or begins the other one and lets
 * FrameLayers settle what becomes of the layers. What is written comes from FrameRows, which
 * composes canvas and layers row by row. A current that equals count() marks a new frame the file
 * doesn't have yet, and many choices here hang on that comparison. The document holds the movie in
 * frame_stack from opening until end_frame_access.
 */
#include "Source/FileIO/Frames/FrameStack.h"

#include "Platform/Basics/FileReplacement.h"
#include "Platform/Basics/Mounts.h"
#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Changes.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/ThumbnailRows.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Thumbnails.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/Backups.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/FileIO/Frames/FrameWindow.h"
#include "Source/FileIO/SavedFile.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Scripting/Playback.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/TemporaryRasters.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/strokes/StrokeDriver.h"

#include <algorithm>
#include <filesystem>

multiframe_file* frame_chan = nullptr;

namespace {

enum Message : int16_t { kNoSuchSourceFrame = 265, kNoMovie = 931, kNotWritable, kOnlyFirstFrame = 936, kEndIsMissing };
constexpr uint32_t kWhite = 0xFFFFFFFF;
constexpr int kThumbWidth = 89, kThumbHeight = 67;

// By the number of slots. Tracing paper adds the sheets to half of the current frame.
constexpr uint32_t pro_rata_factor[] = {1, 1, 1, 4, 6, 8};
// Each byte is 255 divided by the factor at the same index: 255 / 4 = 63 = 0x3F, 255 / 6 = 42 =
// 0x2A, 255 / 8 = 31 = 0x1F. Two sheets then add up to 126, three to 126 and four to 124, which
// leaves room in a byte for half a white frame, 127. Both tables are indexed by sheet_count, so
// more slots than five need more entries.
constexpr uint32_t pro_rated_white[] = {kWhite, kWhite, kWhite, 0x3F3F3F3F, 0x2A2A2A2A, 0x1F1F1F1F};

void fill_picture(picture* p, uint32_t value) {
    const std::vector<uint32_t> row(static_cast<size_t>(p->width), value);
    for (int y = 0; y < p->height; ++y)
        p->color_plane->pb_put(y, 0, p->width, row.data());
}

// Divides byte by byte and rounds down, so that nothing spills from one channel into the next:
// 0xFF804020 by 4 becomes 0x3F201008. With factor 6 the top byte isn't visited and stays 0, as the
// pixel was cleared first. The sheet is changed in place, so another strength needs a fresh read
// from the file.
void pro_rate_picture(picture* p, uint32_t factor) {
    if (factor == 1) return;
    const int bytes = factor == 6 ? 3 : 4;
    std::vector<uint32_t> row(static_cast<size_t>(p->width));
    for (int y = 0; y < p->height; ++y) {
        p->color_plane->pb_get(y, 0, p->width, row.data());
        for (uint32_t& pixel : row) {
            const uint32_t whole = std::exchange(pixel, 0);
            for (int shift = 0; shift < 8 * bytes; shift += 8)
                pixel |= (whole >> shift & 255) / factor << shift;
        }
        p->color_plane->pb_put(y, 0, p->width, row.data());
    }
}

// `get_row` reads a row of the slot's frame.
void compute_frame_stack_thumbnail(multiframe_file& frames, int slot, const auto& get_row) {
    const canvas& doc = *frames.document;
    const Shares rows{static_cast<double>(doc.height) / frames.thumb_height, doc.height};
    const Shares columns{static_cast<double>(doc.width) / frames.thumb_width, doc.width};
    std::vector<uint32_t> row(static_cast<size_t>(doc.width));
    std::vector<uint32_t>& thumbnail = frames.thumbnails[slot];
    thumbnail.clear();
    for (int y = 0; y < frames.thumb_height; ++y) {
        std::vector<MeanColour> means(static_cast<size_t>(frames.thumb_width));
        // A tall share is sampled at evenly spaced rows, which limits the calls of get_row, as
        // each may have to compose all layers. With 20 rows and 4 looks the offsets are 0, 5, 10
        // and 15. The columns of a row that was read are averaged in full.
        const int looks = std::min(kMostLooks, rows.Count(y));
        for (int look = 0; look < looks; ++look) {
            get_row(rows.First(y) + look * rows.Count(y) / looks, row);
            for (int x = 0; x < frames.thumb_width; ++x)
                means[x].Add(std::span(row).subspan(columns.First(x), columns.Count(x)));
        }
        for (const MeanColour& mean : means)
            thumbnail.push_back(mean.Get());
    }
}

// Reads p->width pixels whatever the length of the span, so the row must be at least that wide. It
// is made for the document's width, which the sheets share.
auto rows_of(picture* p) {
    return [p](int y, std::span<uint32_t> row) { p->color_plane->pb_get(y, 0, p->width, row.data()); };
}

void establish_neighbours(multiframe_file& frames) {
    for (int i = 0; i < frames.sheet_count - 1; ++i) {
        // Sheets have no gap for the document, so those from the current slot on stand one slot
        // further: with four slots and current_slot 2, sheets 0, 1 and 2 belong to slots 0, 1 and
        // 3.
        const int slot = i + (i >= frames.current_slot);
        picture* sheet = frames.sheets[i];
        if (load_frame_from_file(frames, frames.frame_in(slot), sheet)) {
            // The thumbnail is taken before the sheet is weakened for tracing, or it would come
            // out dark.
            compute_frame_stack_thumbnail(frames, slot, rows_of(sheet));
            if (clone_tracing) pro_rate_picture(sheet, pro_rata_factor[frames.sheet_count]);
        } else {
            // Reached for slots before the first frame or behind the last, and when reading fails.
            fill_picture(sheet, pro_rated_white[frames.sheet_count]);
            frames.thumbnails[slot].assign(static_cast<size_t>(frames.thumb_height * frames.thumb_width), kWhite);
        }
    }
    if (&frames == frame_chan) inval_thumbnails();
}

// Makes the frame current and chooses its slot, then fills document, sheets and thumbnails.
// frames.current must be set first, as frame_in() counts from it together with current_slot.
void establish_frame(multiframe_file& frames, int32_t frame, bool clear_new) {
    canvas* doc = frames.document;
    frames.current = frame;
    // Near the movie's ends its first or last frames are at hand, not empty places: these would shine through as white.
    const int32_t last_slot = frames.sheet_count - 1, following = std::max(frames.count() - 1 - frame, 0);
    // The last frame, or a new one behind it, makes the last slot the chosen one, and it stays
    // chosen when the user goes back from there.
    if (following == 0) frames.chosen_slot = last_slot;
    // With 10 frames, 4 slots and chosen slot 1, frame 0 stands in slot 0, frame 5 in slot 1, and
    // frame 8, which has one frame after it, in slot max(1, 3 - 1) = 2, so that the slots hold
    // frames 6 to 9. In a movie shorter than its slots the end wins, and the first slots get
    // negative frame numbers, which has_frame refuses.
    frames.current_slot = std::max(std::min<int32_t>(frames.chosen_slot, frame), last_slot - following);
    // A new frame that isn't to be cleared keeps the pixels that the canvas has now. So it begins
    // as a copy of whatever the caller left there.
    if (frames.has_frame(frame))
        load_frame_from_file(frames, frame, doc);
    else if (clear_new && frames.fill_new_frames)
        fill_picture(doc, doc->paper_color | kUnselectedBits);
    compute_frame_stack_thumbnail(frames, frames.current_slot, rows_of(doc));
    establish_neighbours(frames);
}

// The rows of the document as its frame is to have them.
class FrameRows {
public:
    // The temporary rasters of the shapes last as long as this object, so it has to outlive each
    // row that is read through it.
    FrameRows(canvas& doc, bool with_layers) : doc_(doc), with_layers_(with_layers) {
        if (with_layers_) rasterize_all_shapes_temporary(&doc_, false);
        composite_start();
    }
    ~FrameRows() {
        if (with_layers_) release_all_shapes_temporary(&doc_);
    }
    // A copy would release the same temporary rasters a second time.
    FrameRows(const FrameRows&) = delete;

    void operator()(int y, std::span<uint32_t> row) const {
        doc_.color_plane->pb_get(y, 0, doc_.width, row.data());
        if (!with_layers_) return;
        std::vector<uint32_t> seen(row.size());
        // Composes all that shows at this row; its colour is then joined with the top bits of the
        // canvas's own pixel read above.
        pb_get_composited(&doc_, y, 0, doc_.width, seen.data(), false);
        // What is selected on the canvas stays so: a text leaves its own transparency there.
        std::ranges::transform(seen, row, row.begin(),
                               [](uint32_t colour, uint32_t own) { return (colour & kColourBits) | (own & kTopBits); });
    }

private:
    canvas& doc_;
    bool with_layers_;
    // As a member it is set before the constructor's body runs and put back after the
    // destructor's, so the rasterizing and releasing of shapes happen under it as well.
    const ScopedValue<bool> keeps_paint_{hidden_canvas_counts, true}; // it is the frame's own
};

OSErr store_frame_to_file(multiframe_file& frames, bool with_layers) {
    OSErr error = noErr;
    with_flat_canvas(*frames.document, [&] {
        const FrameRows rows(*frames.document, with_layers);
        // FrameRows can't be copied, so it is passed by reference. File and thumbnail are fed by
        // the same rows, while the canvas is still flat.
        error = frames.file->Write(frames.current, std::cref(rows));
        if (error == noErr) compute_frame_stack_thumbnail(frames, frames.current_slot, rows);
    });
    // Noted only when the write succeeded: this record decides later whether the layers are
    // already in the frame's paint.
    if (error == noErr) frames.layers.Stored(frames.current, *frames.document, with_layers);
    return error;
}

// Selecting and painting on channels leaves the frame as it looked; a layer's own transparency and its mask do not.
bool shows_in_frame(const undo_stack_entry& step) {
    if (step.kind == kUndoFriskets) return false;
    if (!step.mask_only) return true;
    // Of the steps that touch a mask alone, one with a mask counts if it is a layer's mask; one
    // without counts if its target is a layer and not the canvas itself.
    return step.mask ? dynamic_cast<const layer_mask*>(step.mask) != nullptr : step.target != step.canvas;
}

// Whether nothing that shows was done since the frame was turned to, or all of it is undone.
bool paint_is_as_stored(const multiframe_file& frames) {
    canvas& doc = *frames.document;
    if (emptyqueue(&doc.undo_queue) && emptyqueue(&doc.redo_queue)) // not every change is a step
        return frames.layers.LookAsTurnedTo(doc);
    // Steps waiting in the redo queue are undone already and don't count. So an empty undo queue
    // beside a filled redo queue means that the paint is as it was stored.
    for (const undo_stack_entry* step : listed<const undo_stack_entry>(doc.undo_queue))
        if (shows_in_frame(*step)) return false;
    return true;
}

// Layers alone are no reason to store a frame: they lie over each that is only looked at.
bool draws_layers(const multiframe_file& frames) {
    return frames.current == frames.count() || frames.layers.AreIn(frames.current) ||
           frames.layers.SomeAppeared(*frames.document) || !paint_is_as_stored(frames);
}

// The canvas has other pixels, in the list of layers too.
void show_new_canvas(canvas& doc) {
    if (doc.thumbnails) doc.thumbnails->Dirty(&doc), doc.thumbnails->DirtyCombined();
    note_change(Change::pixels);
    doc.Invalidate();
}

// The steps belong to the pixels of the frame that was left; undone later, they would put these
// into another frame.
void forget_steps(canvas& doc) {
    for (queue* steps : {&doc.undo_queue, &doc.redo_queue})
        free_records<undo_stack_entry>(*steps, dispose_undo_stack_entry);
}

void leave_canvas(multiframe_file& frames) {
    canvas* doc = frames.document;
    // Must be read while the selection still exists; show_frame sets this mode again once the next
    // frame is there.
    if (doc == canvas::main_buffer && !EmptyRect(&doc->selection_bounds)) frames.drawing_mode = get_pencil_value();
    free_frisket_queue(&doc->friskets);
    doc->rect_selection = false;
    flatten_canvas(*doc);
}

// The order matters: Leave needs the old frame number and the flattened canvas, and the kind of
// turn is found from the old number too, before establish_frame replaces it. TurnTo then needs the
// new pixels in place, and KeepForRevert comes after it, so that a revert leads back to the frame
// as it was turned to. The caller must have saved the old frame, since its pixels are overwritten.
void show_frame(multiframe_file& frames, int32_t frame, bool clear_new) {
    canvas* doc = frames.document;
    const bool paints_on = !frames.has_frame(frame) && !clear_new; // a script, with all that it may undo
    if (!paints_on) leave_canvas(frames);
    frames.layers.Leave(frames.current, *doc);
    // The test for a new frame comes first: from frame 4 of 5, frame 5 is also the next one, but
    // counts as new.
    const Turn turn = !frames.has_frame(frame)      ? Turn::toNew
                      : frame == frames.current     ? Turn::again
                      : frame == frames.current + 1 ? Turn::onward
                                                    : Turn::elsewhere;
    // Has to precede establish_frame, which may leave these pixels as the beginning of the new
    // frame.
    if (turn == Turn::toNew && !paints_on) frames.layers.PutBackground(frames.current, *doc);
    establish_frame(frames, frame, clear_new);
    frames.layers.TurnTo(frame, *doc, turn);
    frames.layers.KeepForRevert(*doc, false);
    if (doc == canvas::main_buffer && !paints_on) {
        dirty_selection(nullptr);
        external_set_pencil(frames.drawing_mode);
    }
    // Filling a new frame is no work of the user; is_untouched_paper relies on this flag being
    // clear.
    doc->dirty = false;
    show_new_canvas(*doc);
    doc->UpdateWindowTitle();
    if (!paints_on) forget_steps(*doc);
}

// The source may have been closed meanwhile, so it is looked up among the open documents before it
// is used. The followed movie is moved by goto_frame, which saves its frame first, and not by
// after_move, so two movies can't set each other off.
void keep_clone_source_in_step(const multiframe_file& frames) {
    const auto source = std::ranges::find(buffers, clone_source);
    if (!clone_movie || source == buffers.end() || *source == frames.document || !(*source)->frame_stack) return;
    multiframe_file& followed = *(*source)->frame_stack;
    if (followed.current == frames.current) return; // perhaps a new one, which isn't stored yet
    if (followed.has_frame(frames.current))
        goto_frame(followed, frames.current, false);
    else
        stop_alert(kNoSuchSourceFrame);
}

bool after_move(bool moved) {
    constexpr int16_t kLayersCameAlong = 318;
    if (!moved) return false;
    keep_clone_source_in_step(*frame_chan);
    if (frame_chan->layers.CameAlong()) show_hint_until_rest(kLayersCameAlong);
    return true;
}

} // namespace

// Sheets that were not made yet are null, as when opening stopped for want of memory.
multiframe_file::~multiframe_file() {
    for (picture* sheet : sheets)
        if (sheet) dispose_picture_scrap(sheet);
}

bool doing_frame_stack() { return canvas::main_buffer && canvas::main_buffer->frame_stack && frame_chan; }
bool frames_start_empty() { return frame_chan && frame_chan->fill_new_frames; }

// The new file is opened and measured, and its sheets are made, before the document's former movie
// is ended. An early return thus leaves that one open, and the unique_ptr disposes of what was
// made so far.
bool open_multiframe_file(const std::string& path, int16_t sheet_count) {
    canvas* doc = canvas::main_buffer;
    auto frames = std::make_unique<multiframe_file>();
    frames->file = FrameFile::Open(path, fsRdWrPerm);
    if (!frames->file) return say_of_file(kOnlyFirstFrame, path.c_str()), false;
    const int height = frames->file->Header().height, width = frames->file->Header().width;
    if (height != doc->height || width != doc->width) return say_of_file(kNoMovie, path.c_str()), false;
    frames->path = path;
    note_read_version(path, version_on_disk(path));
    // The index just behind the last slash. Without a slash npos + 1 wraps to 0, and the whole
    // path is the name.
    const size_t name = path.rfind('/') + 1;
    frames->name = path.substr(name);
    frames->document = doc;
    frames->sheet_count = sheet_count;
    frames->chosen_slot = sheet_count - 1;
    // Fits the frame into 89 by 67: 1920 by 1080 gives 1080 * 89 / 1920 = 50 for the height, while
    // the width, 119, is cut to 89. The lower limit matters for very long shapes: 10000 by 50
    // would give a height of 0, by which the thumbnails divide.
    frames->thumb_height = static_cast<int16_t>(std::clamp(height * kThumbWidth / width, 1, kThumbHeight));
    frames->thumb_width = static_cast<int16_t>(std::clamp(width * kThumbHeight / height, 1, kThumbWidth));
    for (int i = 0; i < sheet_count - 1; ++i)
        if (!(frames->sheets[i] = make_picture_scrap(doc->height, doc->width, 0)))
            return stop_alert(kNoMemoryMessage), false;
    // Has to come before establish_frame, which reads the first frame over the pixels that the
    // former movie may still have to store.
    if (!end_frame_access(doc)) return false;
    establish_frame(*frames, 0, false);
    frames->layers.KeepForRevert(*doc, true);
    doc->frame_stack = frames.release();
    doc->setPathPOSIX(TQzStringUTF8::FromUTF8(path.substr(0, name)));
    doc->setNameOnDisk(TQzStringUTF8::FromUTF8(doc->frame_stack->name));
    doc->save_state = 1;
    show_frame_stack(doc->frame_stack);
    fit_edit_windows(); // above the movie's own
    doc->UpdateWindowTitle();
    if (doc->frame_stack->file->IsCutOff()) say_of_file(kEndIsMissing, path.c_str());
    return true;
}

bool is_open_movie(const std::string& path) {
    return std::ranges::any_of(buffers,
                               [&](canvas* doc) { return doc->frame_stack && doc->frame_stack->path == path; });
}

canvas* read_first_frame(const FSSpec& spec) {
    const std::string path = PathFromSpec(spec);
    const std::unique_ptr<FrameFile> file = FrameFile::Open(path, fsRdPerm);
    if (!file) return say_of_file(kNoMovie, path.c_str()), nullptr;
    canvas* doc = make_picture(file->Header().height, file->Header().width, &spec, kWhite, true);
    if (!doc) return stop_alert(kNoMemoryMessage), nullptr;
    doc->paper_color = kColourBits;
    doc->resolution = 72;
    file->Read(0, [&](int16_t y, std::span<uint32_t> row) { doc->color_plane->pb_put(y, 0, doc->width, row.data()); });
    return doc;
}

void take_up_frame_stack() {
    const std::string path = canvas::main_buffer->getFullPathPOSIX().UTF8();
    FSSpec file;
    OSType type = 0;
    if (SpecFromPath(path, &file) != noErr || !get_cfs_type(&file, &type, false) || type != kFrameStackType) return;
    if (is_open_movie(path)) return;
    uint32_t& paper = canvas::main_buffer->paper_color; // earlier versions kept it beside the file
    MovieNotes notes{.paper_color = paper};
    // This file is open for reading just within the statement and closed again before the movie is
    // opened for writing. Without readable notes the defaults hold, with the document's own paper
    // colour.
    if (const auto movie = FrameFile::Open(path, fsRdPerm)) notes = movie->ReadNotes().value_or(notes);
    if (!open_multiframe_file(path, notes.slots)) return;
    // Set after the movie has opened, so a failure leaves the document's paper as it was.
    paper = notes.paper_color;
    set_movie_rate(notes.rate);
    // Notes equal to these are not written again, so a movie that is merely looked at stays
    // unchanged.
    frame_chan->stored = notes;
}

bool has_unsaved_layers(canvas& doc) {
    return doc.frame_stack && !doc.frame_stack->layers_are_saved &&
           (!emptyqueue(&doc.user_masks) || has_painted_layers(doc));
}

bool end_frame_access(canvas* doc) {
    if (!doc->frame_stack) return true;
    // A failed save holds the movie open only while changes remain. If just the notes couldn't be
    // written, the document isn't dirty and the movie may go.
    if (!save_current_frame(doc->frame_stack) && doc->dirty) return false;
    // The document loses its pointer at once, but the movie itself lives until the return, so the
    // comparison with frame_chan below is still sound.
    const std::unique_ptr<multiframe_file> frames(std::exchange(doc->frame_stack, nullptr));
    if (!Answers(frames->path))
        static_cast<void>(frames->file.release()); // to close it would take for ever
    else if (!frames->file->IsDeleted() && frames->file->IsAsLeft())
        note_changed_version(frames->path);
    if (frames.get() == frame_chan) show_frame_stack(nullptr);
    return true;
}

bool load_frame_from_file(multiframe_file& frames, int32_t frame, picture* target) {
    const bool read = frames.file->Read(frame, [&](int16_t y, std::span<uint32_t> row) {
        target->color_plane->pb_put(y, 0, target->width, row.data());
    });
    // Reading a sheet must not clear the flags, as the document may have unsaved paint at that
    // moment.
    if (read && target == frames.document) frames.document->dirty = frames.may_have_lost_paint = false;
    return read;
}

// Where nothing was done and no layer shows. What the user has emptied is to stay so.
static bool is_untouched_paper(const multiframe_file& frames) {
    canvas& doc = *frames.document;
    // The first frame never counts as untouched, so even a blank one is stored in a movie without
    // frames.
    if (frames.current == 0 || doc.dirty) return false;
    const FrameRows rows(doc, true);
    std::vector<uint32_t> row(static_cast<size_t>(doc.width));
    for (int y = 0; y < doc.height; ++y) {
        rows(y, row);
        if (std::ranges::any_of(row, [&](uint32_t pixel) { return (pixel ^ doc.paper_color) & kColourBits; }))
            return false;
    }
    return true;
}

// Paint that was lost doesn't replace the frame that is stored, unless the user says so.
static bool may_store_frame(multiframe_file& frames) {
    constexpr int16_t kStoreAllTheSame = 834;
    tell_lost_paint();
    // Anything but a 1 from the alert keeps the flag, so the next attempt to save asks again.
    // After a 1 it is clear, and this paint is stored.
    if (frames.may_have_lost_paint) frames.may_have_lost_paint = stop_cancel_alert(kStoreAllTheSame) != 1;
    return !frames.may_have_lost_paint;
}

// Another program may have deleted the file under the open movie, alone or with its folder: what is painted now would
// go with it. One that was only moved is painted on where it is.
// The same holds for a file that now stands in its place.
static OSErr go_on_in_own_file(multiframe_file& frames) {
    // The error is not looked at here: without the folder, one of the following steps fails and
    // reports it.
    std::error_code no_folder;
    std::filesystem::create_directories(std::filesystem::path(frames.path).parent_path(), no_folder);
    const FileOfUser place(frames.path);
    if (!place) return dupFNErr;
    if (const OSErr error = frames.file->CopyTo(frames.path)) return error;
    // The old file object is replaced only after the copy could be opened; until then a failure
    // leaves the movie with the one it had.
    std::unique_ptr<FrameFile> file = FrameFile::Open(frames.path, fsRdWrPerm);
    if (!file) return ioErr;
    frames.file = std::move(file);
    return noErr;
}

// Nothing that others have done to the file since is written over. Frames that they have added stay before a new one.
static OSErr settle_with_others(multiframe_file& frames) {
    // Settles three cases: a deleted file is written anew, an unchanged one is used as it is, and
    // a changed one is counted again. Then a frame that others have altered sends the movie into
    // its own copy, while frames they added are kept.
    if (frames.file->IsDeleted()) return go_on_in_own_file(frames);
    if (frames.file->IsAsLeft()) return noErr;
    // Must be asked before CountAgain changes the count. If the movie had 10 frames and the new
    // one is number 10, two frames added by others make the count 12, and the new one is stored as
    // number 12. When others have shortened the movie below the current frame, it likewise goes to
    // the end.
    const bool is_new = frames.current == frames.count();
    if (!frames.file->CountAgain()) return notAFileErr;
    if (is_new || frames.current > frames.count())
        frames.current = frames.count();
    else if (frames.has_frame(frames.current) && !frames.file->HasAsKnown(frames.current))
        return go_on_in_own_file(frames);
    note_read_version(frames.path, version_on_disk(frames.path)); // others' frames are in it now
    return noErr;
}

// Three things may be due: the frame's pixels, the notes, or nothing. Every failure returns before
// dirty is cleared, so the paint still counts as unsaved and a later call tries again.
bool save_current_frame(multiframe_file* frames, bool also_empty) {
    canvas* doc = frames->document;
    // It doesn't run on in another frame, unless a script is in the midst of its stroke.
    if (!global_pbs || !global_pbs->in_stroke) let_watercolour_dry(*doc);
    if (doc->dirty) frames->layers_are_saved = false;
    const bool is_new = frames->current == frames->count();
    // A frame of the file is written when the document is dirty. A new one is written also when
    // undirtied but not blank, as when it began as a copy of the last, or when the caller wants
    // even an empty one.
    const bool changes = is_new ? also_empty || !is_untouched_paper(*frames) : doc->dirty;
    if (changes && !may_store_frame(*frames)) return false;
    const MovieNotes notes{frames == frame_chan ? movie_rate() : frames->rate, doc->paper_color, frames->sheet_count};
    if (changes && !Answers(frames->path)) return say_of_file(kNoAnswer, frames->path.c_str()), false;
    OSErr error = changes ? settle_with_others(*frames) : noErr;
    // Called after settling, which may have changed both the current number and the count that
    // draws_layers compares.
    if (error == noErr && changes) error = store_frame_to_file(*frames, draws_layers(*frames));
    // For them alone nothing is put back, and nothing written into what others have changed.
    const bool may_write = changes || (Answers(frames->path) && frames->file->IsAsLeft());
    if (error == noErr && may_write && (changes || frames->stored != notes)) error = frames->file->WriteNotes(notes);
    if (error != noErr) {
        // An empty value is unequal to any notes, so the next save writes them again.
        frames->stored.reset(); // the attempt may have taken their place
        const bool lacks_room = error == dskFulErr || error == fileBoundsErr;
        lacks_room ? say_not_written(error, frames->path) : void(say_of_file(kNotWritable, frames->path.c_str()));
        return false;
    }
    frames->stored = notes;
    doc->dirty = false;
    if (!changes) return true;
    // From here on a revert leads to what was just saved.
    frames->layers.KeepForRevert(*doc, true);
    if (frames == frame_chan) inval_thumbnails();
    return true;
}

void show_paint_in_thumbnail() {
    if (!frame_chan || frame_chan->document_is_lent || !frame_chan->has_frame(frame_chan->current)) return;
    // Asks the same question as saving does, so the thumbnail has the layers exactly when the
    // stored frame would get them.
    const FrameRows rows(*frame_chan->document, draws_layers(*frame_chan));
    compute_frame_stack_thumbnail(*frame_chan, frame_chan->current_slot, rows);
    inval_thumbnails();
}

void revert_frame() {
    if (!frame_chan) return;
    canvas* doc = frame_chan->document;
    clear_drawing_buffer();
    // The layers are replaced next, and steps that refer to the old ones must be gone by then.
    forget_steps(*doc);
    frame_chan->layers.Revert(*doc);
    if (!emptyqueue(&doc->user_masks)) frame_chan->layers_are_saved = false; // channels stay as they are now
    doc->dirty = false;
    const Rect whole = doc->whole();
    inval_back(doc, nullptr, &whole, true, true);
    show_new_canvas(*doc);
}

// Weakening has altered the sheets themselves, so they are read from the file again and not
// converted.
void update_frames_for_tracing_paper() {
    for (canvas* doc : buffers)
        if (doc->frame_stack) establish_neighbours(*doc->frame_stack);
}

// Going forward stores even an empty new frame: with 5 frames and number 5 untouched, a move to 6
// first makes the count 6, and 6 is then the new one. Going back leaves an untouched one out of
// the movie.
bool goto_frame(multiframe_file& frames, int32_t frame, bool clear_new) {
    if (!save_current_frame(&frames, frame > frames.current)) return false;
    show_frame(frames, frame, clear_new);
    return true;
}

bool frame_page_up(bool clear_new) {
    return frame_chan && after_move(goto_frame(*frame_chan, frame_chan->current + 1, clear_new));
}

// As the frame exists, it is read from the file, and the argument true has no effect.
bool frame_run_on() { return frame_chan && frame_chan->has_frame(frame_chan->current + 1) && frame_page_up(true); }

bool frame_page_down() {
    return frame_chan && frame_chan->current > 0 && after_move(goto_frame(*frame_chan, frame_chan->current - 1, false));
}

bool frame_goto_start() { return frame_chan && after_move(goto_frame(*frame_chan, 0, false)); }

// Saving first settles the count: from new frame 10 behind 10 others the end is 10 if it was
// stored, and 9 if it was untouched. The save within goto_frame then finds nothing more to write.
bool frame_goto_end() {
    return frame_chan && save_current_frame(frame_chan) && // it may be new
           after_move(goto_frame(*frame_chan, frame_chan->count() - 1, false));
}

bool frame_goto(int32_t frame) {
    return frame_chan && frame_chan->has_frame(frame) && after_move(goto_frame(*frame_chan, frame, false));
}

bool frame_goto_slot(int16_t slot) {
    if (!frame_chan || slot == frame_chan->current_slot) return false;
    const int32_t frame = frame_chan->frame_in(slot);
    if (!frame_chan->has_frame(frame) || !save_current_frame(frame_chan)) return false;
    // Near the movie's ends the current frame stands elsewhere than chosen, and a click only goes to another one.
    if (frame_chan->current_slot == frame_chan->chosen_slot) frame_chan->chosen_slot = slot;
    // With the slot newly chosen the strip stands still under the pointer: when slots 0 to 3 hold
    // frames 6 to 9 and 7 is current, a click on slot 2 makes 8 current in slot 2, and the others
    // keep their places.
    show_frame(*frame_chan, frame, false);
    return after_move(true);
}
