/*
 * Makes documents and their windows, switches between them and takes them down again. new_file
 * builds a canvas and hands it to make_edit_window, which sizes a window, enters the canvas in
 * buffers and has make_buffer_active make it current. That function swaps the windows and leaves
 * the document side to goto_buffer, which sets the current view and canvas::main_buffer together.
 * Closing goes from CloseFile, which may ask first and picks the next document, into Dispose,
 * which takes the document out of the lists before it is disposed of. Windows are measured against
 * the free space that GetMaxEditWindowRect reports.
 */
#include "Source/DocumentView/WindowLifeCycle.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Events/AppleEvents.h"
#include "Platform/Events/Keys.h"
#include "Platform/Events/LateInput.h"
#include "Platform/Host/Host.h"
#include "Source/CanvasOps/Crop.h"
#include "Source/CanvasOps/Layers/LayerRows.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Core/Rectangles.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/LengthUnits.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/Document/Changes.h"
#include "Source/Document/DocumentFile.h"
#include "Source/Document/PictureCreation.h"
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/GoldenGrid.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Overlays/LayoutGrid.h"
#include "Source/DocumentView/Overlays/Rulers.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/DocumentView/WindowControls.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/FileIO/FileTokens.h"
#include "Source/FileIO/Frames/FrameExport.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/FileIO/Frames/FrameWindow.h"
#include "Source/FileIO/OpenAndSave.h"
#include "Source/Framework/ItemFactory.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/StartFacts.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/RecordedDocuments.h"
#include "Source/Scripting/Recording.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/MagicWand.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/DocumentMenus.h"
#include "Source/Shell/RecentDocuments.h"
#include "Source/Shell/ShowChanges.h"
#include "Source/Text/TextTool.h"
#include "Source/VuvudAzo/BLWindow.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/Workspaces/ContentsManager.h"
#include "Source/autopainting/StyleChoice.h"
#include "Source/autopainting/Underpainting.h"
#include "Source/strokes/StrokeDriver.h"

using Tessary::Umbrane::Tools::CToolSelector;

std::vector<canvas*> buffers;

namespace {

int16_t Narrow(int value) { return static_cast<int16_t>(value); }

// Documents that others hide behind theirs.
bool IsOnMenu(const canvas& doc) { return !(doc.flags & kCruiserCloneReference); }

} // namespace

// --- New documents

canvas* new_canvas(int16_t width, int16_t height, double resolution, int16_t widthUnit, int16_t heightUnit,
                   int16_t resolutionUnit, uint32_t paperColor, const FSSpec* spec, bool waitCursor) {
    // make_picture takes the height before the width, the other way round from this function. The
    // top byte is set to FF for the paper it gets, while doc->paper_color below keeps only the
    // lower 24 bits.
    canvas* doc = make_picture(height, width, spec, paperColor | 0xFF000000, waitCursor);
    if (!doc) return nullptr;
    doc->resolution = static_cast<float>(resolution);
    doc->units[1] = widthUnit;
    doc->units[2] = heightUnit;
    doc->units[3] = resolutionUnit;
    // The rulers take over the unit of the width only if it is a length they can show; pixels
    // leave the unit they already have.
    if (widthUnit != LengthUnit::Pixels && suits_rulers(widthUnit)) doc->rulers->unit = widthUnit;
    doc->paper_color = paperColor & 0xFFFFFF;
    return doc;
}

// The number goes up with each call, so a name counts as used even when making the document fails
// afterwards.
void get_untitled_name(unsigned char (&name)[256]) {
    static int untitled_index = 1;
    GetIndString(name, kMessageList, kUntitledMessage);
    SetPascal(name, p2string(name) + "-" + std::to_string(untitled_index++));
}

// Returns false both when there is no memory for the picture, after an alert, and when no window
// could be made. In the second case make_edit_window has already disposed of doc, so it must not
// be touched here.
bool new_file(int16_t width, int16_t height, double resolution, int16_t widthUnit, int16_t heightUnit,
              int16_t resolutionUnit, uint32_t paperColor, int kind, const unsigned char* name) {
    constexpr int16_t kCreatorTexts = 800, kCannotMake = 73;
    Str255 title;
    if (kind >= 1)
        GetIndString(title, kCreatorTexts, 1);
    else if (name)
        pstrcpy(title, name);
    else
        get_untitled_name(title);
    FSSpec file;
    if (const ContentsManager* contents = ContentsManager::GetInstance(); contents->IsInitialized()) {
        file.vRefNum = contents->GetVolRefNum(ContentDomain::User);
        file.parID = contents->GetDirID(ContentDomain::User);
    }
    p63strcpy(file.name, title);
    canvas* doc = new_canvas(width, height, resolution, widthUnit, heightUnit, resolutionUnit, paperColor, &file, true);
    set_arrow_cursor();
    if (!doc) {
        stop_alert(kCannotMake);
        return false;
    }
    // The handler of the view in front is put to rest before the new window opens, because
    // make_edit_window changes which view is current.
    const UmbrEditArea* before = UmbrEditArea::GetCurrent();
    if (before && before->vuvudAzoHandler) {
        before->vuvudAzoHandler->activate_event(false, false);
        before->vuvudAzoHandler->deactivate_brush_lab_ui();
    }
    if (!make_edit_window(doc, kind >= 1)) return false;
    if (kind < 1) {
        lay_own_tracing_paper(*doc);
        return true;
    }
    // The handler can be made only now, as it needs the edit area that make_edit_window has
    // created. The window title was set there without a handler, so it is set once more.
    UmbrEditArea& area = *doc->GetEditArea();
    area.vuvudAzoHandler = MakeBLEventHandler(area, kind != 2);
    area.UpdateWindowTitle();
    if (area.vuvudAzoHandler) area.vuvudAzoHandler->activate_event(true, true);
    return true;
}

// --- Windows

void GetMaxEditWindowRect(Rect& out) {
    // Docked layouts and palettes may lie along the same side, so the larger margin of the two
    // counts and not their sum: 60 and 200 on the left give 200. The frame is added only when
    // something is docked at the top, left or right. Below, only the room of the movie panel is
    // taken off.
    constexpr int kFrameTop = 8, kFrameLeft = 12; // the frame around the work area covers these
    Rect layouts = DockedMargins();
    if (layouts.top || layouts.left || layouts.right) layouts.top += kFrameTop, layouts.left += kFrameLeft;
    const Rect palettes = palette_margins();
    const Rect margins{std::max(layouts.top, palettes.top), std::max(layouts.left, palettes.left), 0,
                       std::max(layouts.right, palettes.right)};
    out = Monitors::instance().getActive();
    out = {Narrow(out.top + margins.top), Narrow(out.left + margins.left), Narrow(out.bottom - movie_panel_room()),
           Narrow(out.right - margins.right)};
}

namespace {

// What a window's content takes to show a picture whole.
Point SizeFor(const canvas& doc, double zoom) {
    // Neither side gets below 100 pixels, scroll bar included, so that a tiny picture still has a
    // usable window.
    constexpr int kSmallest = 100;
    return {Narrow(std::max(kSmallest, RoundHalfAway(doc.height * zoom + window_scroll_bar_height))),
            Narrow(std::max(kSmallest, RoundHalfAway(doc.width * zoom + window_scroll_bar_width)))};
}

// The first of a few even zooms at which the picture fits into the space; 0 when it fits at none.
double FirstZoom(const canvas& doc, Point space) {
    // The zooms fall from 100 % down, so the first that fits is also the largest. Width and height
    // must both fit, scroll bars included.
    constexpr double kZooms[] = {1,       2 / 3.0,  1 / 2.0,  1 / 3.0,  1 / 4.0, 1 / 6.0,
                                 1 / 8.0, 1 / 12.0, 1 / 16.0, 1 / 20.0, 0.0425};
    for (const double zoom : kZooms)
        if (const Point size = SizeFor(doc, zoom); size.h <= space.h && size.v <= space.v) return zoom;
    return 0;
}

// What the content of a window may take.
Rect ContentSpace() {
    Rect r;
    GetMaxEditWindowRect(r);
    return {Narrow(r.top + window_top_structure_height + 1), Narrow(r.left + window_left_structure_width + 1),
            Narrow(r.bottom - window_bottom_structure_height - 1), Narrow(r.right - window_right_structure_width - 1)};
}

// The content of a new window: the space there is, shrunk to the picture.
Rect FirstBounds(const canvas& doc, bool vuvudAzo) {
    // An ordinary window takes its size from the zoom FirstZoom finds, not from doc.zoom, which
    // make_edit_window corrects later through zoom_to_fit. If no zoom fits, the window keeps the
    // whole space.
    Rect r = ContentSpace();
    const double zoom = doc.zoom / 65536.0;
    const double width = std::round(doc.width * zoom), height = std::round(doc.height * zoom);
    if (vuvudAzo) {
        const Rect pad = UmbrEditArea::Pad(true);
        // The sums stay in double until they have been limited to the space. A picture 20000
        // pixels wide at 200 % would take 40000, more than an int16_t holds.
        const double right = r.left + width + window_scroll_bar_width + pad.left + pad.right;
        const double bottom = r.top + height + window_scroll_bar_height + pad.top + pad.bottom;
        r.right = Truncate<int16_t>(std::min<double>(right, r.right));
        r.bottom = Truncate<int16_t>(std::min<double>(bottom, r.bottom));
        return r;
    }
    if (const double fit = FirstZoom(doc, {Narrow(RectHeightOf(r)), Narrow(RectWidthOf(r))}); fit > 0) {
        const Point size = SizeFor(doc, fit);
        r.right = Narrow(r.left + size.h);
        r.bottom = Narrow(r.top + size.v);
    }
    return r;
}

} // namespace

void fit_edit_windows() {
    // Must come before the first window changes: it notes which pages are fitted now, and its
    // destructor fits them again when this function ends, after all windows have their new bounds.
    const KeepPagesFitted pages;
    UmbrDocWindow::UpdateMaximizedWindows();
    const Rect space = ContentSpace();
    for (const UmbrEditArea* area : windows_on_menu) {
        if (UmbrDocWindow::IsMaximizedMode() && !area->isFullScreenMode()) continue; // it fills its space by now
        const WindowRef window = area->GetWindow();
        Rect r;
        GetWindowBounds(window, kWindowContentRgn, &r);
        // Moves the window left only as far as it sticks out, and never past the left edge of the
        // space. With a space from 0 to 1000, a window from 900 to 1200 moves by -200. One from
        // 100 to 1400 would need -400 but moves by -100, and its right side is then cut from 1300
        // to 1000. A window already beyond the left edge is not moved. The same holds for top and
        // bottom.
        const int dh = std::clamp(space.right - r.right, std::min(space.left - r.left, 0), 0);
        const int dv = std::clamp(space.bottom - r.bottom, std::min(space.top - r.top, 0), 0);
        OffsetRect(&r, Narrow(dh), Narrow(dv));
        r.right = std::min(r.right, space.right);
        r.bottom = std::min(r.bottom, space.bottom);
        if (area->isFullScreenMode()) r = Monitors::instance().findBestMonitor(r);
        SetWindowBounds(window, kWindowContentRgn, &r);
    }
}

void bring_into_sight(const UmbrEditArea& area) {
    const Rect space = ContentSpace();
    Rect r;
    GetWindowBounds(area.GetWindow(), kWindowContentRgn, &r);
    const Rect seen = common_part(r, space);
    // A window stays where it is if at least half its width and half its height are in the space:
    // of 400 pixels, 200 are enough. Otherwise it goes to the top left corner of the space, with
    // its size unchanged.
    if (2 * RectWidthOf(seen) >= RectWidthOf(r) && 2 * RectHeightOf(seen) >= RectHeightOf(r)) return;
    r = offset_rect(r, space.left - r.left, space.top - r.top);
    SetWindowBounds(area.GetWindow(), kWindowContentRgn, &r);
}

// Takes over doc: on success it belongs to the new window until Dispose, on failure it is disposed
// of here. Either way the caller must not free it.
bool make_edit_window(canvas* doc, bool vuvudAzo) {
    constexpr WindowAttributes kAttributes = kWindowCloseBoxAttribute | kWindowFullZoomAttribute |
                                             kWindowCollapseBoxAttribute | kWindowResizableAttribute |
                                             kWindowStandardHandlerAttribute | kWindowLiveResizeAttribute;
    CToolSelector::Instance()->ResetAction();
    // FirstBounds multiplies by the zoom for a pad, and later steps take its logarithm, so a
    // document without one starts at 100 %.
    if (doc->zoom <= 0) doc->zoom = kFixedOne;
    const Rect bounds = FirstBounds(*doc, vuvudAzo);
    if (UmbrDocWindow* front = UmbrDocWindow::GetCurrent()) front->Activate(false);
    WindowRef window = nullptr;
    if (CreateNewWindow(kDocumentWindowClass, kAttributes, &bounds, &window) != noErr) {
        dispose_picture(doc);
        return false;
    }
    SetWindowUserState(window, &bounds);
    doc->angle = 0;
    // The window lives until it is closed; see Dispose.
    auto* view = new UmbrDocWindow(window, *doc, vuvudAzo);
    UmbrEditArea& area = *view->GetEditArea();
    view->resize_window();
    area.set_view_transform();
    view->UpdateScrollBarPositions();
    area.UpdateWindowTitle();
    // Setting up the view must not count as a change, or closing an untouched document would bring
    // up the question in test_changes.
    doc->dirty = false;
    // The document is listed before it becomes current, since goto_buffer rebuilds the windows
    // menu. A pad is left out of windows_on_menu, so fit_edit_windows passes it by.
    buffers.push_back(doc);
    if (!vuvudAzo) windows_on_menu.push_back(&area);

    {
        // The command that makes the document records it.
        const ScopedValue unrecorded(recorded_document, doc);
        make_buffer_active(doc);
        if (!vuvudAzo) {
            // zoom_to_fit works on the current view, so it has to follow make_buffer_active. It
            // comes before ShowWindow, so that the window first appears with its page fitted.
            zoom_to_fit(false);
            ShowWindow(window);
        }
        ActivateWindow(window, true);
    }
    return true;
}

// Each row of the matrix holds a cosine and a sine, whose absolute shares of width and height add
// up to the extent. A picture of 200 by 100 turned by 30 degrees needs 173.2 + 50 = 223.2, so 224
// across, and 100 + 86.6 = 186.6, so 187 down. The small amount taken off before rounding up keeps
// a rounding error from adding a pixel.
void compute_picture_needed_size(const UmbrEditArea& area, int16_t& height, int16_t& width) {
    const canvas& doc = *area.GetCanvas();
    // Opposite corners turn alike, so two of the four tell the extent.
    const auto extent = [&](const Fixed* row) {
        const double a = std::abs(row[0] / 65536.0 * doc.width), b = std::abs(row[1] / 65536.0 * doc.height);
        return Truncate<int16_t>(std::ceil(a + b - 1e-3));
    };
    width = extent(doc.matrix);
    height = extent(doc.matrix + 2);
}

// --- The current document

namespace {

// What was begun in the current document ends or rests before another one takes its place.
void LeaveDocument(canvas* next) {
    // Runs while canvas::main_buffer and the current view are still those of the old document, on
    // which these calls work. It has to stay the first step of goto_buffer.
    ApplyUnderpainting();
    choose_layers_again(canvas::main_buffer);
    if (next != canvas::main_buffer && next) finish_drying(); // a document that closes needs it no more
    deactivate_obj_with_focus();
    const UmbrEditArea* area = next ? next->GetEditArea() : nullptr;
    // The ghost is left alone when the next view is already the current one, as after
    // replace_document, where only the canvas in it has changed.
    if (!area || !area->IsCurrent()) CToolSelector::GetCurrentTool()->EraseGhost(UmbrEditArea::GetCurrent(), true);
}

void ShowOnCards(canvas* doc) {
    frisket_new_file();
    update_golden_grid_controls(true);
    update_layout_grid_controls(true);
    update_zoom_menus();
    redo_windows_menu();
    rot_angle_update_proc(false);
    update_void_dispatcher(UpdateCategory::View, true);
    UmbrEditArea::invalidateBrushGhost();
    note_change(Change::document);
    flo_accomodate();
    show_frame_stack(doc ? doc->frame_stack : nullptr);
}

// These two begin with nothing selected.
void PrepareForWandOrCrop(canvas* doc) {
    const int16_t tool = CToolSelector::CurrentTool();
    if (!doc || (tool != ToolNumber::MagicWand && tool != ToolNumber::Crop)) return;
    put_selection_aside(doc);
    if (tool == ToolNumber::MagicWand) return reset_wand_internals();
    put_layers_aside(doc, false);
    update_crop_info();
}

} // namespace

// Changes the document without touching window order or activation, which is what replace_document
// and Dispose need. The view and main_buffer are both set before ShowOnCards, because the updates
// there, such as update_zoom_menus and rot_angle_update_proc, read the current view. With null
// nothing is current and they fall back to their resting values.
void goto_buffer(canvas* doc) {
    LeaveDocument(doc);
    UmbrEditArea* area = doc ? doc->GetEditArea() : nullptr;
    UmbrEditArea::SetCurrent(area);
    canvas::main_buffer = doc;
    reset_active_cruiser();
    if (area) {
        area->Invalidate();
        if (doc->rulers && doc->rulers->shown) draw_rulers(*area);
        if (doc->guides && doc->guides->shown) draw_guides(*area);
    }
    ShowOnCards(doc);
    PrepareForWandOrCrop(doc);
    update_layer_corner_info(false);
    update_rt_corner_info(false);
    inval_marquee_bits();
}

void make_buffer_active(canvas* doc) {
    // Without this return, choosing the current document again would deactivate its own window
    // further down.
    if (doc == canvas::main_buffer) return;
    commit_edit_window_scale();
    UmbrEditArea* before = UmbrEditArea::GetCurrent();
    UmbrEditArea* area = doc ? doc->GetEditArea() : nullptr;
    if (before) before->OnActivate(false);
    if (area) area->OnActivate(true);
    CToolSelector::Instance()->ResetAction();
    // Noted before the switch, since it decides afterwards whether the recording needs a fresh
    // start for random numbers.
    const bool leavesPad = before && before->vuvudAzo;
    if (area) {
        area->GetDocWindow()->BringWindowToFront();
        if (area->vuvudAzoHandler) area->vuvudAzoHandler->activate_brush_lab_ui();
    }
    if (before) {
        before->GetDocWindow()->Activate(false);
        if (before->vuvudAzoHandler) {
            before->vuvudAzoHandler->activate_event(false, false);
            before->vuvudAzoHandler->deactivate_brush_lab_ui();
        }
    }
    goto_buffer(doc);
    // A window from make_edit_window is still hidden at this point and is shown and activated
    // there instead.
    if (area && IsWindowVisible(area->GetWindow())) SelectWindow(area->GetWindow());
    if (leavesPad) rec_start_rnd(); // its strokes have used up random numbers
    rec_current_document();
    if (doc && is_left_text(doc->current_layer) && CToolSelector::CurrentTool() != ToolNumber::Text)
        text_tool_changed(doc); // while another was active
    update_undo_redo_state();
}

// The window and its edit area stay and only the canvas in them changes. What pointed to old is
// turned to fresh first, in the list at the same place, and old is disposed of last, because
// document_was_replaced still gets both.
void replace_document(canvas* old, canvas* fresh) {
    CToolSelector::Instance()->ResetAction();
    UmbrEditArea& area = *old->GetEditArea();
    std::ranges::replace(buffers, old, fresh);
    if (clone_source == old) clone_source = fresh;
    area.ShowDocument(*fresh);
    area.GetDocWindow()->UpdateScrollBarPositions();
    if (canvas::main_buffer == old) goto_buffer(fresh);
    document_was_replaced(old, fresh);
    dispose_picture(old);
    clear_drawing_buffer();
}

void inval_all_buffers() {
    for (canvas* doc : buffers)
        doc->Invalidate();
}

// --- Closing

namespace {

// The values are the item numbers of the dialog's buttons. AskToSave casts the result of the alert
// to them and SaveQuestionKeys casts them back, so they have to match the alerts.
enum class Answer : int16_t { save = 1, cancel = 2, discard = 3 };

// Who types while the desktop ends the session goes on typing. Keys answer the question only after a pause, or when one
// is pressed three times, as in no word; but at once for who has gone to the window's own button with the pointer.
class Typing {
public:
    void QuestionComes() {
        Point pointer;
        GetGlobalMouse(&pointer);
        const bool has_gone_out = pointer.h < 0 && !IsHandOnKeys();
        const bool types = is_typing() || get_obj_with_focus();
        // Zero means that nothing is held back, because any time is then past the limit and keys
        // answer at once.
        until_ = types && DesktopEndsProgram() && !has_gone_out ? TickCount() + kPause : 0;
        presses_ = 0;
    }
    // True means the key belongs to the typing and must not reach the question. Each key held back
    // extends the wait by kPause, 60 ticks or about a second, so steady typing never answers. The
    // escape character always gets through.
    bool GoesOnWith(const EventRecord& event) {
        const uint32_t now = LastInputTicks();
        const bool isKey = event.what == keyDown || event.what == autoKey;
        if (!isKey || (event.message & charCodeMask) == kEscapeCharacter || now >= until_) return false;
        // Only real presses count, not the repeats of a key held down. Pressing s at ticks 10, 30
        // and 50 gives 1, 2 and 3: two are swallowed and the third answers. Another key in between
        // starts again at 1.
        if (event.what == keyDown) presses_ = std::exchange(key_, event.message) == event.message ? presses_ + 1 : 1;
        until_ = std::max(until_, now + kPause);
        return presses_ < 3;
    }

private:
    static constexpr uint32_t kPause = 60; // ticks
    uint32_t until_ = 0, key_ = 0;
    int presses_ = 0; // of that key, one after the other
} typing;

// True ends the question with the button in item, false leaves the event to the dialog. A key that
// goes on with typing is turned into a null event, so the dialog does not see it either.
bool SaveQuestionKeys(DialogRef, EventRecord* event, int16_t* item) {
    if (typing.GoesOnWith(*event)) event->what = nullEvent;
    if (event->what != keyDown) return false;
    const auto answer = [item](Answer answer) {
        *item = static_cast<int16_t>(answer);
        return true;
    };
    switch (event->message & charCodeMask) {
    case 'd':
    case 'D':
        return answer(Answer::discard);
    case 'c':
    case 'C':
    case 27:
        return answer(Answer::cancel);
    case 's':
    case 'S':
    case 3:
    case 13:
        return answer(Answer::save);
    default:
        return false;
    }
}

// The name comes by value because it is shortened here for the text of the question. Callers treat
// any result besides save and discard as a cancel.
Answer AskToSave(int16_t question, const canvas& doc, TQzStringUTF8 name) {
    constexpr uint32_t kLongestName = 25;
    set_arrow_cursor();
    show_changes(); // of the document that the one closed before has left in front
    name_window_after(&doc);
    typing.QuestionComes();
    const ResourceHelper texts(application_rsrcid);
    shortenFileName(name, kLongestName);
    ParamTextUTF8(0, name.UTF8());
    return static_cast<Answer>(caution_alrt(question, SaveQuestionKeys));
}

// False when the movie is to stay open.
bool test_layers_of_movie(canvas& doc) {
    constexpr int16_t kLayersQuestion = 935;
    multiframe_file& frames = *doc.frame_stack;
    // The current frame is saved without a question, and a failure keeps the movie open. Only
    // layers that are not in the movie yet are asked about.
    if (doc.dirty && !save_current_frame(doc.frame_stack)) return false;
    if (!has_unsaved_layers(doc)) return true;
    switch (AskToSave(kLayersQuestion, doc, TQzStringUTF8::FromUTF8(frames.name))) {
    case Answer::save:
        return save_layers_as_picture(frames);
    case Answer::discard:
        return true;
    default:
        return false;
    }
}

// The next document behind a window, for the time after it.
canvas* DocumentBehind(WindowRef window) {
    // Goes through the windows from front to back, passing over those without an edit area and
    // documents that are not on the menu. Null means there is none to go on with.
    for (WindowRef next = GetNextWindow(window); next; next = GetNextWindow(next)) {
        const UmbrEditArea* area = UmbrEditArea::GetFromWindow(next);
        if (area && IsOnMenu(*area->GetCanvas())) return area->GetCanvas();
    }
    return nullptr;
}

} // namespace

bool test_changes(canvas* doc) {
    constexpr int16_t kSaveQuestion = 10;
    if (doc->frame_stack) return test_layers_of_movie(*doc);
    const UmbrEditArea* area = doc->GetEditArea();
    // Unchanged documents, pads and blank pages close without a question.
    if (!doc->dirty || (area && area->vuvudAzo) || is_blank_page(*doc)) return true;
    // Only the one button throws work away; whatever else ends the question keeps the document.
    switch (AskToSave(kSaveQuestion, *doc, doc->getNameOnDisk())) {
    case Answer::save:
        // A failed save counts like a cancel: the document stays open and its changes are not
        // lost.
        if (!write_file(doc, false, keeps_channels(*doc), true)) return false;
        if (FSSpec file; getCanvasFSSpecUsingPath(doc, &file) == noErr)
            add_file_to_recent_documents_list(file.vRefNum, file.parID, file.name);
        return true;
    case Answer::discard:
        return true;
    default:
        return false;
    }
}

bool UmbrDocWindow::CloseFile(bool ask) {
    const bool wasCurrent = edit_area->IsCurrent();
    canvas* doc = edit_area->GetCanvas();
    // A collapsed pad is brought up instead of closed, and false tells the caller that it is still
    // open.
    if (edit_area->vuvudAzo && IsWindowCollapsed(window)) {
        SelectWindow(window);
        return false;
    }
    // Comes before the question, so that what it changes in the picture is part of what
    // test_changes looks at and saves.
    ApplyUnderpainting();
    if (!full_playback && ask && !test_changes(doc)) return false;
    // These facts and the name are copied because Dispose deletes this object and the document,
    // yet the steps after it still need them.
    const bool onMenu = IsOnMenu(*doc);
    const bool wasCloneSource = clone_source == doc;
    Str255 name;
    TQzStringUTF8(doc->getFileName()).ToPPtr(name);
    if (!end_frame_access(doc)) return false;
    if (wasCurrent) rec_current_document();
    // The next document becomes current while this one still exists, so that make_buffer_active
    // can deactivate the old view and goto_buffer can finish what was begun in it.
    if (wasCurrent || IsWindowHilited(window)) {
        canvas* next = DocumentBehind(window);
        const ScopedValue unrecorded(recorded_document, next); // nobody has chosen it
        if (next) SelectWindow(next->GetEditArea()->GetWindow());
        make_buffer_active(next);
    }
    const bool isPad = edit_area->vuvudAzo;
    Dispose(); // and with it this object
    if (onMenu) redo_windows_menu();
    if (wasCloneSource) {
        // The clone source must not go on pointing to the disposed document. The current pattern
        // takes its place if there is one.
        clone_source = nullptr;
        if (picture* pattern = GetCurrentPatternFromLibrary()) set_clone_to_pattern(pattern);
    }
    if (!isPad) rec_close(!wasCurrent, name);
    return true;
}

void UmbrDocWindow::Dispose() {
    // Held in a local, since doc is needed after the object that leads to it is gone. From delete
    // this on, only locals may be used.
    canvas* doc = edit_area->GetCanvas();
    int16_t tool = 0;
    if (edit_area->vuvudAzoHandler) {
        // The tool is fetched before the handler goes and set only as the last step, when no list
        // or current view refers to the closed document any more. Zero means there is none to
        // restore.
        tool = edit_area->vuvudAzoHandler->getSaveTool();
        edit_area->vuvudAzoHandler.reset();
        if (get_draw_style_brush_value()) enable_disable_objects_in_updt_cat(true, UpdateCategory::AlignToPath, true);
    }
    if (full_screen) CurrentHost().SetFullScreen(false);
    CToolSelector::Instance()->ResetAction();
    auto_painting_loses(edit_area);
    std::erase(windows_on_menu, edit_area);
    std::erase(buffers, doc);
    document_was_closed(doc);
    // CloseFile has usually moved on to another document by now; this covers the case where the
    // closing one is still current.
    if (canvas::main_buffer == doc) goto_buffer(nullptr);
    DisposeWindow(window); // its last events still come here
    delete this;
    dispose_picture(doc);
    clear_drawing_buffer();
    if (tool > 0) set_tool_toolbox(tool);
}

bool close_file(bool ask) {
    UmbrDocWindow* window = UmbrDocWindow::GetCurrent();
    // Having no window counts as success, so callers can go on.
    return !window || window->CloseFile(ask);
}

bool close_all_documents(bool ask) {
    // Each close makes the document behind current, so the loop works its way back until none is
    // left. A cancel stops it, and those closed before stay closed.
    while (UmbrDocWindow* window = UmbrDocWindow::GetCurrent())
        if (!window->CloseFile(ask)) return false;
    return true;
}
