/*
 * Runs the floating panel of the current movie and plays that movie in its document.
 * show_frame_stack makes frame_chan the current movie and builds or deletes the panel, which the
 * file-wide fs_object points to. Clicks arrive in process_item and go on to the functions that
 * turn frames, set the rate or start playing. frame_movie repeats PlayPass, which loads and shows
 * frame after frame and asks WhatTheUserWants after each. The rate lives in FPS_value, shared by
 * slider, dialog and playing, and movie_playing tells the drawing code which controls are to look
 * active.
 */
#include "Source/FileIO/Frames/FrameWindow.h"

#include "Platform/Basics/Text.h"
#include "Platform/Host/Host.h"
#include "Platform/Look/Look.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Core/Rectangles.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/DialogSliders.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/FormDialog.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/Document/Changes.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/ExportPreview.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/Palettes/PackedPalettes.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Shell/AppleEventHandlers.h"
#include "Source/Shell/DocumentMenus.h"
#include "Source/Shell/EventLoop.h"

bool movie_playing = false;

namespace {

// The order counts: DrawButton takes its icon by the distance from kFirst, Draw treats everything
// below kRate as a button, and DrawControls runs from kFirst to kRate.
enum Item : int16_t { kIndex = 1, kCount, kFirst, kPrevious, kStop, kPlay, kNext, kLast, kRate, kSlots };
// Items from kSlots on come in groups of three, one group for each slot. The label of slot 2 is
// item 10 + 2 * 3 + 1 = 17, and (17 - 10) / 3 gives the slot back.
enum SlotItem : int16_t { kThumbnail, kLabel, kMarker, kItemsOfSlot };
constexpr int16_t kRateTitle = 230, kRateWidth = 16; // its number has two figures
constexpr int16_t kStopForRate = 395;
constexpr uint32_t kTicksBeforeRepeat = 12;

// Fixed point with 16 bits of fraction, because the slider works on it directly. It can stand
// between whole rates; movie_rate rounds it.
Fixed FPS_value = MovieNotes().rate * kFixedOne;
void fps_report_proc(int32_t value, unsigned char* text, bool) {
    SetPascal(text, std::to_string(nearest_whole(value)));
}

constexpr int kGap = 8; // between the panel and what is around it

// In the middle of the work area's foot.
Point docked_place(DialogRef dialog) {
    Rect area;
    GetMaxEditWindowRect(area);
    const Rect& own = GetDialogPort(dialog)->portRect;
    Point place;
    // With an area from 100 to 900 a panel 400 wide starts at 300. One 1000 wide would start at 0,
    // so the area's left edge, 100, is taken instead. The height is reckoned from the monitor and
    // not from the area, whose foot already lies above the docked panel.
    SetPt(&place, std::max<int>((area.left + area.right - RectWidthOf(own)) / 2, area.left),
          Monitors::instance().getActive().bottom - RectHeightOf(own) - kGap);
    return place;
}

class FrameWindow : public windoid_object {
public:
    FrameWindow(DialogRef dialog, int16_t slots);
    ~FrameWindow() override;

    void ShowNumbers();
    void ShowText(int item, const std::string& text);
    void Draw(int16_t item);
    void DrawControls();
    // Follows the pointer until it is released; true when that was inside and the button has not repeated.
    bool TrackButton(int16_t item, bool (*repeat)() = nullptr);

    void Dock();
    bool is_docked = false; // until the user takes it away from there

    const DialogRef dialog;
    const int16_t slots;

private:
    void go_away() override {} // it goes with its movie
    void drag(const EventRecord& event) override;
    void process_item(int16_t item, const EventRecord& event) override;
    void DrawButton(int16_t item, const Rect& area) const;

    slider* fps_slider = nullptr;
    // The item drawn as held down; 0 is none, as items count from 1.
    int16_t pressed = 0;
    // Draw goes by this copy, which ShowNumbers renews, and does not ask the movie itself.
    bool filled[multiframe_file::kMostSlots] = {}; // the slots with a frame; they stay so while the movie plays
};
FrameWindow* fs_object = nullptr;

void FS_draw_item_proc(DialogRef, int16_t item) {
    // The constructor shows the window before fs_object is set, and show_frame_stack clears
    // fs_object before the destructor runs, so a call to draw can come while there is no panel to
    // ask.
    if (fs_object && frame_chan) fs_object->Draw(item);
}

FrameWindow::FrameWindow(DialogRef dialog, int16_t slots)
    : windoid_object(kFrameStackObject), dialog(dialog), slots(slots) {
    // A rectangle without height means that the panel was docked or has no place yet; the
    // destructor leaves one pixel of height when there is a place to go back to.
    if (const Rect& last = interface_header.frame_stack; last.top != last.bottom)
        SetDialogPosition(dialog, last.left, last.top);
    else
        Dock();
    // The index, the count and the labels are left out because ShowText sets them as plain dialog
    // text.
    for (int16_t item = kFirst; item <= CountDITL(dialog); ++item)
        if (item < kSlots || (item - kSlots) % kItemsOfSlot != kLabel) SetItemDrawing(dialog, item, FS_draw_item_proc);
    Init(GetDialogWindow(dialog));
    was_shown = shown = true;

    const PortGuard port(GetDialogPort(dialog));
    Rect area = ItemArea(dialog, kRate);
    InsetRect(&area, 0, 1);
    // The slider gets what is left between its title and the number at its right, which has
    // kRateWidth to itself.
    area.left += slider_space_ind(kTextList, kRateTitle, 3, 9) + 8;
    area.right -= kRateWidth + 8;
    // The ends are 1 and 40 in fixed point, the same range as in set_movie_rate and ask_for_rate.
    fps_slider = make_slider(&area, 1 << 16, 40 << 16, &FPS_value, window, nullptr, // keys go to the picture
                             IndexedString(kTextList, kRateTitle).c_str(), fps_report_proc, nullptr, true);
    fps_slider->readout_width = kRateWidth;
    ShowWindow(window);
}

void FrameWindow::Dock() {
    const Point place = docked_place(dialog);
    SetDialogPosition(dialog, place.h, place.v);
    is_docked = true;
}

// Brought back to the screen's foot, it stays there.
void FrameWindow::drag(const EventRecord& event) {
    constexpr int kNear = 24;
    windoid_object::drag(event);
    Rect panel;
    GetWindowBounds(window, kWindowStructureRgn, &panel);
    // With the monitor's foot at 1000, a panel let go with its lower edge at 977 or below docks
    // again; at 976 it stays where it was put.
    is_docked = panel.bottom > Monitors::instance().getActive().bottom - kNear;
    if (is_docked) Dock();
}

FrameWindow::~FrameWindow() {
    Rect& last = interface_header.frame_stack;
    Point now;
    // The position has to be read while the dialog still exists. A panel at 40, 600 is kept as a
    // rectangle from there to 41, 601; a docked one leaves an empty rectangle, so that the
    // constructor docks it anew.
    GetDialogPosition(dialog, &now.h, &now.v);
    last = is_docked ? Rect{} : make_rect(now.v, now.h, now.v + 1, now.h + 1);
    Destroy();
    dispose_slider(fps_slider);
    DisposeDialog(dialog);
}

void FrameWindow::ShowText(int item, const std::string& text) {
    int16_t kind = 0;
    Handle handle = nullptr;
    Rect area;
    GetDialogItem(dialog, static_cast<int16_t>(item), &kind, &handle, &area);
    Str255 counted;
    SetPascal(counted, text);
    SetDialogItemText(handle, counted);
}

// Needs a current movie, which inval_thumbnails checks first. It renews the filled slots before it
// asks for the redrawing that depends on them.
void FrameWindow::ShowNumbers() {
    const multiframe_file& frames = *frame_chan;
    ShowText(kIndex, std::to_string(frames.current + 1));
    // A new frame at the end is not stored yet: with 5 stored and the sixth on the screen the
    // panel says 6 of 6, not 6 of 5.
    ShowText(kCount, "of " + std::to_string(std::max(frames.count(), frames.current + 1)));
    for (int slot = 0; slot < slots; ++slot) {
        const int32_t frame = frames.frame_in(slot);
        const int first = kSlots + slot * kItemsOfSlot;
        filled[slot] = frames.has_frame(frame);
        // The current frame shows its number even before it is stored; other slots without a frame
        // get dashes.
        ShowText(first + kLabel, filled[slot] || frame == frames.current ? std::to_string(frame + 1) : "---");
        // The label changes with its text, but the thumbnail and the marker are drawn by Draw and
        // have to be asked for.
        for (const int part : {kThumbnail, kMarker})
            RedrawItem(dialog, static_cast<int16_t>(first + part));
    }
}

void FrameWindow::DrawButton(int16_t item, const Rect& area) const {
    static constexpr const char* kIcons[] = {"movie-first", "movie-back", "script-stop",
                                             "script-play", "movie-next", "movie-last"};
    // While the movie plays, the buttons that would turn frames look inactive, and only play and
    // stop keep their look.
    const bool works = !movie_playing || item == kPlay || item == kStop;
    Look::bevelButton(area, {.active = works, .pressed = item == pressed, .on = item == kPlay && movie_playing});
    draw_icon(kIcons[item - kFirst], area, works);
}

void FrameWindow::Draw(int16_t item) {
    const PortGuard port(GetDialogPort(dialog));
    Rect area = ItemArea(dialog, item);
    if (item == kRate) {
        fps_slider->disabled = movie_playing;
        return draw_slider(fps_slider);
    }
    // Clearing first is what removes the marker from a slot that is no longer current, and the
    // thumbnail from one that has lost its frame.
    Look::fill(area, Look::colours().panel);
    if (item < kRate) return DrawButton(item, area);
    multiframe_file& frames = *frame_chan;
    const int slot = (item - kSlots) / kItemsOfSlot;
    if ((item - kSlots) % kItemsOfSlot == kMarker) {
        if (slot == frames.current_slot) Look::triangle(area, Look::Direction::up, Look::colours().accent);
    } else if (filled[slot]) {
        // The item's rectangle is cut to the thumbnail's own size, so the pixels are not stretched
        // to fill the item.
        area.bottom = area.top + frames.thumb_height, area.right = area.left + frames.thumb_width;
        Rect shadow = area;
        OffsetRect(&shadow, 2, 2);
        Look::fill(shadow, Look::colours().line);
        draw_pixels(frames.thumbnails[slot].data(), frames.thumb_height, frames.thumb_width, area);
    }
}

// Leaves the slots out: what changes when playing starts or ends is the look of the buttons and
// the slider.
void FrameWindow::DrawControls() {
    for (int16_t item = kFirst; item <= kRate; ++item)
        Draw(item);
}

bool FrameWindow::TrackButton(int16_t item, bool (*repeat)()) {
    const Rect area = ItemArea(dialog, item);
    const uint32_t start = TickCount();
    bool inside = false, repeated = false;
    do {
        // GetMouse answers in the coordinates of the current port, so the dialog's port is set
        // anew on each turn, whatever the repeated action did to it.
        const PortGuard port(GetDialogPort(dialog));
        Point where;
        GetMouse(&where);
        inside = PtInRect(where, &area);
        if (std::exchange(pressed, inside ? item : int16_t{0}) != pressed) Draw(item);
        // Holding the button for more than 12 ticks, a fifth of a second, starts the repeating; it
        // pauses while the pointer is outside. An action that returns false ends it, yet the
        // button is followed until it is let go.
        if (repeat && inside && TickCount() - start > kTicksBeforeRepeat) {
            repeated = true;
            if (!repeat()) repeat = nullptr;
            // The event loop does not run while the button is down, so the updates are handled
            // here to let each new frame be seen.
            MainDispatcher::HandleOldUpdateEvents();
        }
        uint32_t now = 0;
        Delay(1, &now);
    } while (StillDown());
    // Cleared before the last drawing, or the button would go on looking pressed.
    pressed = 0;
    Draw(item);
    return inside && !repeated;
}

// Keys go to the picture, so the number beside the slider is typed in a dialog.
void ask_for_rate() {
    constexpr int16_t kDialog = 1322;
    int rate = movie_rate();
    FormDialog asking(kDialog);
    asking.AddNumber(3, rate, 1, 40);
    if (asking.DoModal()) set_movie_rate(rate);
}

void FrameWindow::process_item(int16_t item, const EventRecord& event) {
    // Clicks on the index and the count, which come before kFirst, do nothing.
    if (!doing_frame_stack() || item < kFirst) return;
    if (item >= kSlots) {
        frame_goto_slot((item - kSlots) / kItemsOfSlot);
    } else if (item == kRate) {
        // The slider's frame is in the dialog's coordinates, and so must the pointer be. A click
        // to the right of the slider hits the number and opens the dialog for it.
        const PortGuard port(GetDialogPort(dialog));
        Point where;
        GetMouse(&where);
        where.h > fps_slider->frame.right ? ask_for_rate() : track_slider(fps_slider, &where);
    } else if (item == kPrevious) {
        // A short click steps once on release. A held one has stepped while repeating, and
        // TrackButton then returns false so that no further step follows.
        if (TrackButton(item, frame_page_down)) frame_page_down();
    } else if (item == kNext) {
        // On the last stored frame nothing repeats, so that holding the button cannot run on past
        // the end; letting go takes one step.
        const bool is_last = !frame_chan->has_frame(frame_chan->current + 1);
        if (TrackButton(item, is_last ? nullptr : frame_run_on)) frame_page_up(true);
    } else if (TrackButton(item)) {
        if (item == kFirst) frame_goto_start();
        if (item == kLast) frame_goto_end();
        if (item == kPlay) frame_movie();
    }
}

// What to do after a frame: show the next one, end, or end and then go to the frame last shown.
enum class Playing { goOn, goBack, stay };

Playing WhatTheUserWants() {
    EventRecord event;
    const bool clicked = GetNextEvent(mDownMask, &event);
    // Must come before the keys are flushed below, or the key that cancels would be thrown away
    // unseen.
    if (CheckEventQueueForUserCancel() || CurrentHost().Gone() || desktop_waits()) return Playing::goBack;
    follow_screen();
    FlushEvents(keyDownMask | autoKeyMask, 0); // other keys mean nothing now, and a waiting one stops every redraw
    if (!clicked) return Playing::goOn;
    const Point where = LocalEvent(fs_object->window, event).where;
    const Rect stop = ItemArea(fs_object->dialog, kStop), rate = ItemArea(fs_object->dialog, kRate);
    // The slider is disabled during playing, so a click on it is answered with a hint.
    if (PtInRect(where, &rate)) show_hint(kStopForRate);
    if (!PtInRect(where, &stop) || !fs_object->TrackButton(kStop)) return Playing::goOn;
    // Option held at the click on stop keeps the frame that is showing.
    return event.modifiers & optionKey ? Playing::stay : Playing::goBack;
}

// Once through; a movie of which nothing can be read ends.
Playing PlayPass(multiframe_file& frames) {
    const auto rate = static_cast<uint32_t>(movie_rate());
    const uint32_t start = TickCount();
    const auto wait_for = [&](int32_t frame) {
        // Times count from the start of the pass, so neither rounding nor one slow frame adds up.
        // At 24 frames a second, frame 1 is due after (60 + 12) / 24 = 3 ticks and frame 2 after
        // (120 + 12) / 24 = 5.
        const uint32_t due = start + (60 * static_cast<uint32_t>(frame) + rate / 2) / rate;
        uint32_t now = TickCount();
        // A late frame is shown at once and none is skipped. The test also keeps the unsigned
        // difference from wrapping round.
        Delay(due > now ? due - now : 0, &now);
    };
    int32_t frame = 0;
    // The first frame that cannot be loaded ends the pass, and that is also how the end of the
    // movie is noticed.
    for (; load_frame_from_file(frames, frame, frames.document); ++frame) {
        frames.current = frame;
        // Waiting after the loading makes the time it took part of the interval.
        wait_for(frame);
        fs_object->ShowText(kIndex, std::to_string(frame + 1));
        frames.document->UpdateWindowTitle();
        frames.document->Invalidate();
        MainDispatcher::HandleOldUpdateEvents();
        if (const Playing wish = WhatTheUserWants(); wish != Playing::goOn) return wish;
    }
    wait_for(frame); // the last frame gets its time too
    // Without this a movie whose first frame cannot be read would start pass after pass without
    // end.
    return frame > 0 ? Playing::goOn : Playing::goBack;
}

} // namespace

void show_frame_stack(multiframe_file* frames) {
    constexpr int16_t kDialogWithoutSlots = 169;
    // The rate is handed back to the movie that is leaving, which must therefore still exist at
    // this call.
    if (frame_chan) frame_chan->rate = movie_rate();
    frame_chan = frames;
    // Each number of slots has a dialog of its own, so another number needs a new panel: 5 slots
    // take dialog 169 - 5 = 164.
    if (fs_object && (!frames || fs_object->slots != frames->sheet_count)) delete std::exchange(fs_object, nullptr);
    if (frames && !fs_object) {
        const DialogRef dialog = GetNewDialog(kDialogWithoutSlots - frames->sheet_count, nullptr, kFirstWindow);
        if (!dialog) return static_cast<void>(stop_alert(kNoMemoryMessage));
        fs_object = new FrameWindow(dialog, frames->sheet_count);
    }
    // Comes after the panel is made, so that its slider shows the rate of this movie.
    if (frames) set_movie_rate(frames->rate);
    inval_thumbnails();
}

int movie_panel_room() {
    // A panel that the user has moved away takes nothing from the work area.
    if (!fs_object || !fs_object->is_docked) return 0;
    Rect panel;
    GetWindowBounds(fs_object->window, kWindowStructureRgn, &panel);
    return RectHeightOf(panel) + kGap;
}

void place_movie_panel_again() {
    if (!fs_object) return;
    if (fs_object->is_docked) return fs_object->Dock();
    Point place;
    GetDialogPosition(fs_object->dialog, &place.h, &place.v);
    SetDialogPosition(fs_object->dialog, place.h, place.v); // as near as the screen has room
}

int movie_rate() { return nearest_whole(FPS_value); }
void set_movie_rate(int rate) {
    // Rates from outside are brought into range: 0 becomes 1 and 60 becomes 40. PlayPass divides
    // by the rate, so it must not be 0.
    FPS_value = std::clamp(rate, 1, 40) * kFixedOne;
    if (fs_object) fs_object->Draw(kRate);
}

void inval_thumbnails() {
    if (fs_object && frame_chan) fs_object->ShowNumbers();
}

void frame_movie() {
    // Playing loads other frames into the document, so the current one is stored first; if that
    // fails nothing plays.
    if (!doing_frame_stack() || !fs_object || !save_current_frame(frame_chan)) return;
    multiframe_file& frames = *frame_chan;
    int32_t shown = frames.current;
    Playing wish = Playing::goOn;
    {
        const ScopedValue playing(movie_playing, true), tracing(clone_tracing, false);
        const ModalMenus menus;
        const DocumentLent lent(frames);
        // Drawn once after movie_playing is set and once more after the block has set it back, as
        // the look of the controls depends on it.
        fs_object->DrawControls();
        while (wish == Playing::goOn)
            wish = PlayPass(frames);
        // Read before lent goes, so that goto_frame below gets the frame that was last played.
        shown = frames.current;
        // Clicks and keys left over from playing must not act on the document afterwards.
        FlushEvents(mDownMask | mUpMask | keyDownMask, 0);
    }
    fs_object->DrawControls();
    frames.document->UpdateWindowTitle();
    if (wish == Playing::stay) goto_frame(frames, shown, false);
}

void CMDPlayMovie(const CMDParams& params) {
    if (params.mayRun) frame_movie();
}

void CMDGoToFrame(const CMDParams&) {
    constexpr int16_t kDialog = 1320;
    if (!doing_frame_stack()) return;
    int32_t frame = frame_chan->current + 1;
    {
        // The block closes the dialog before the frame is changed. The user counts from 1, the
        // movie from 0.
        FormDialog asking(kDialog);
        asking.AddNumber(3, frame, 1, std::max(frame, frame_chan->count())); // a new one is not stored yet
        if (!asking.DoModal()) return;
    }
    frame_goto(frame - 1);
}

// One, at the end, which stays also when it is left empty.
void CMDAddFrames(const CMDParams&) {
    // Each step needs the success of the one before: the current frame is stored before the movie
    // moves to its end and beyond. The second saving stores the new frame at once.
    if (doing_frame_stack() && save_current_frame(frame_chan, true) && frame_goto_end() && frame_page_up(true))
        save_current_frame(frame_chan, true);
}

void CMDToggleClearNewFrames(const CMDParams&) {
    // The choice belongs to the movie and not to the program.
    if (doing_frame_stack()) frame_chan->fill_new_frames = !frame_chan->fill_new_frames;
    note_change(Change::commands);
}

// From now on its frames go along with those of the movie that one paints.
void CMDSetMovieCloneSource(const CMDParams&) {
    if (!doing_frame_stack()) return;
    set_clone_source(canvas::main_buffer);
    clone_movie = true;
}
