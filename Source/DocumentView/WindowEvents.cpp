#include "Source/DocumentView/WindowEvents.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Events/Keys.h"
#include "Platform/Events/LateInput.h"
#include "Platform/Look/Look.h"
#include "Source/BrushLibrary/TrackerLists.h"
#include "Source/CanvasOps/Crop.h"
#include "Source/CanvasOps/Layers/LayerDialogs.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/CanvasOps/SavedStateGuard.h"
#include "Source/CanvasOps/ShiftPattern.h"
#include "Source/Colour/Dropper.h"
#include "Source/Core/Rectangles.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Display/BandPainter.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Rulers.h"
#include "Source/DocumentView/Tools/StraightLines.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/DocumentView/WindowControls.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/Palettes/InfoPalette.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/Shortcuts.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PathTransform.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/AttributesDialog.h"
#include "Source/Shapes/PenTool.h"
#include "Source/Shapes/PointEditing.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/Shell/MenuBar.h"
#include "Source/Text/TextTool.h"
#include "Source/VuvudAzo/BLWindow.h"

using Tessary::Umbrane::CCursor;
using Tessary::Umbrane::Tools::CTool;
using Tessary::Umbrane::Tools::CToolSelector;

namespace {

CTool& Tool() { return *CToolSelector::GetCurrentTool(); }

bool IsSpaceHeld() {
    KeyMap keys;
    GetKeys(keys);
    return keys[kSpaceKey / 8] >> (kSpaceKey % 8) & 1;
}

void ShowChanged(const DocEvent& e) {
    if (!e.area->vuvudAzo) UpdateWindowModification(e.window, e.canvas->dirty);
}

// Where presses and cursors are the tool's: the window without bars and rulers.
Rect ToolArea(const DocEvent& e) {
    const TQzRect all = UmbrWindow::GetWindowBounds(e.window);
    const Rect pad = e.area->GetPad();
    Rect r = RectConverter::GetRect(all);
    if (!e.area->isFullScreenMode()) {
        r.right = static_cast<int16_t>(r.right - pad.right - Look::kScrollBarWidth);
        r.bottom = static_cast<int16_t>(r.bottom - pad.bottom - Look::kScrollBarWidth);
    }
    if (e.canvas->rulers && e.canvas->rulers->shown) {
        r.top = static_cast<int16_t>(r.top + kRulerWidth);
        r.left = static_cast<int16_t>(r.left + kRulerWidth);
    }
    return r;
}

// --- The tools of the space bar, and of the mouse's third button

// It only moves the page: a row of straight strokes goes on afterwards.
void TakeHand() {
    const line_row row = open_row();
    CToolSelector::Instance().EnterTool(ToolNumber::Hand);
    go_on_with_row(row);
}

// True when it took the press.
bool HandleSpaceKey(const DocEvent& e) {
    if (!IsSpaceHeld() && !IsThirdButtonPress()) return false;
    if (e.modifiers & cmdKey)
        mag_tool_hit(e, !(e.modifiers & optionKey));
    else if (e.modifiers & optionKey)
        rotate_page_hit(e);
    else if ((e.modifiers & shiftKey) && e.canvas->wrap_on) {
        pattern_shift_down(e);
        Tool().StopAction();
    } else {
        TakeHand(); // the pointer may have rested since the key went down
        Tool().OnMouseDown(e);
    }
    return true;
}

bool TrackSpaceKey(const DocEvent& e) {
    if (!IsSpaceHeld()) return false;
    if (e.modifiers & cmdKey)
        CCursor::set_cursor(e.modifiers & optionKey ? kZoomOutCursor : kZoomInCursor);
    else if (e.modifiers & optionKey)
        CCursor::set_cursor(kFingerCursor);
    else {
        TakeHand();
        Tool().OnTrackCursor(e);
    }
    return true;
}

} // namespace

bool escape_mode = false;

// --- The pointer

bool edit_null_active() { return droppering || frisket_adjusting || Tool().IsActive(); }

void abandon_press() {
    droppering = frisket_adjusting = false;
    Tool().AbortAction();
    if (drag_delta_x == 0 && drag_delta_y == 0) return;
    drag_delta_x = drag_delta_y = 0; // layers are seen where they lie again
    inval_all_buffers();
}

void end_tool_of_space_key() {
    if (!Tool().IsActive() && !IsSpaceHeld()) CToolSelector::Instance().LeaveTool();
}

namespace {

constexpr int kReach = 8; // pixels from the page at which a stroke may begin

bool begins_beside_page(const DocEvent& e) {
    if (!e.IsValid() || !e.area->IsCurrent() || e.area->vuvudAzo || e.area->isFullScreenMode() || IsSpaceHeld() ||
        !Tool().IsBrushingTool())
        return false;
    const Rect whole = e.canvas->whole(), &view = e.canvas->view_rect;
    Rect page;
    e.area->picture_rect_to_window_rect(&whole, &page);
    Rect near = page;
    InsetRect(&near, -kReach, -kReach);
    const Point local = e.localPoint;
    if (!PtInRect(local, &near) || PtInRect(local, &view)) return false;
    WindowRef window = nullptr;
    const WindowPartCode part = FindWindow(e.globalPoint, &window);
    // Rulers give guides, and a window that lies free is dragged by its title.
    const bool ruled = e.canvas->rulers && e.canvas->rulers->shown;
    InsetRect(&page, 1, 1); // it ends between pixels
    if (local.v < view.top) return part == inDrag && !ruled && page.top >= view.top && UmbrDocWindow::IsMaximizedMode();
    if (part != inContent || local.h < view.left) return false;
    // A page that goes on is scrolled by the bars.
    const UmbrDocScaleSlider* zoom = e.GetDocWindow()->GetDocScaleSlider();
    return common_part(page, view) == page && !(zoom && zoom->IsUsedAt(local));
}

} // namespace

bool comes_over_page(const DocEvent& press) {
    constexpr double kPatience = 0.5; // who holds a bar's arrow wants it to scroll
    if (!begins_beside_page(press)) return false;
    const Rect& view = press.canvas->view_rect;
    const Point local = press.localPoint, start = press.globalPoint;
    const bool on_title = local.v < view.top;
    // Nothing is dragged by this title. However flat a stroke begins there, it only has to come down to the page.
    const auto tells = [&](Point place) {
        return !AreOnePlace(place, start, kReach) && (!on_title || place.v - start.v >= view.top - local.v);
    };
    std::optional<Point> next;
    const auto decides = [&] {
        const bool held = Button(); // this may read what has come meanwhile
        next = FindInPress(tells);
        return next || !held;
    };
    PumpUntil(decides, {.timeout = on_title ? -1 : kPatience});
    if (!next || on_title) return next.has_value();
    // Along the page it is a thumb that is dragged, by a hand that may stray a little.
    const int right = next->h - start.h, down = next->v - start.v;
    return local.h >= view.right ? -2 * right > std::abs(down) : -2 * down > std::abs(right);
}

void EDI__mouse_down_event(const DocEvent& e, bool is_stroke) {
    if (!e.IsValid()) return;
    const WindowRef selector = GetSelectorWindow();
    if (selector && IsWindowVisible(selector)) return HideWindow(selector); // which is all that the press was for
    if (Tool().IsActive()) return;
    const std::pair view(e.canvas->zoom, fRotationAngle);
    deactivate_obj_with_focus();
    commit_edit_window_scale();
    if (view != std::pair(e.canvas->zoom, fRotationAngle)) return; // the press has only ended the typing
    BLEventHandler* lab = e.area->vuvudAzoHandler.get();
    if (lab && lab->mouse_down_event(e.Export(true))) return;
    if (IsOtherButtonPress() && !IsThirdButtonPress()) return; // the tool has no menu

    const Rect r = ToolArea(e);
    const Point local = e.localPoint;
    if (is_stroke || PtInRect(local, &r)) {
        if ((is_typing() && !IsThirdButtonPress()) || !HandleSpaceKey(e)) Tool().OnMouseDown(e);
    } else if (!IsThirdButtonPress() && e.canvas->rulers && e.canvas->rulers->shown && local.h < r.right &&
               local.v < r.bottom) {
        ruler_hit(e);
    }
    if (UmbrEditArea::GetFromWindow(e.window) == e.area) ShowChanged(e);
}

void EDI__null_event(const DocEvent& e) {
    if (!e.IsValid()) return;
    Tool().OnMouseMove(e);
    if (droppering)
        dropper_move(e);
    else if (frisket_adjusting)
        frisket_adjust_move(e);
}

void EDI__mouse_up_event(const DocEvent& e) {
    if (!e.IsValid()) return;
    if (BLEventHandler* lab = e.area->vuvudAzoHandler.get()) {
        const PortGuard port(GetWindowPort(e.window));
        lab->mouse_up_event(e.Export(true));
    }
    const bool wasActive = Tool().IsActive();
    Tool().OnMouseUp(e);
    if (wasActive) AddCurrentBrushToRecent();
    if (droppering) {
        dropper_up();
    } else if (frisket_adjusting) {
        std_terminate(*e.area);
        frisket_adjusting = false;
    }
    Tool().StopAction();
    update_custom_palettes(); // there may be something to undo now
    if (UmbrEditArea::GetFromWindow(e.window) == e.area) ShowChanged(e);
}

namespace {

// Other windows' documents only let colours be picked.
void TrackOverOther(const DocEvent& e) {
    Rect r = RectConverter::GetRect(UmbrWindow::GetWindowBounds(e.window));
    r.right = static_cast<int16_t>(r.right - Look::kScrollBarWidth);
    r.bottom = static_cast<int16_t>(r.bottom - Look::kScrollBarWidth);
    const int16_t tool = CToolSelector::CurrentTool();
    const bool option = (e.modifiers & kToolModifiers) == optionKey;
    const bool picks =
        tool == ToolNumber::Dropper || (option && (tool == ToolNumber::Brush || tool == ToolNumber::Fill));
    const Point local = e.localPoint;
    if (picks && PtInRect(local, &r))
        CCursor::set_cursor(kDropperCursor);
    else
        set_arrow_cursor();
}

void TellPosition(const DocEvent& e) {
    static Fixed last[2];
    Fixed p[2];
    e.area->window_point_to_picture_fixed(e.localPoint, p);
    if (std::equal(p, p + 2, last)) return;
    std::copy(p, p + 2, last);
    InfoPal_SetMousePt(
        {static_cast<int16_t>((p[1] + kFixedOne / 2) >> 16), static_cast<int16_t>((p[0] + kFixedOne / 2) >> 16)});
    update_void_dispatcher(UpdateCategory::InfoPosition, true);
}

} // namespace

void EDI__track_cursor(const DocEvent& e) {
    if (!e.IsValid()) return;
    BLEventHandler* lab = e.area->vuvudAzoHandler.get();
    if (lab) {
        const PortGuard port(GetWindowPort(e.window));
        lab->track_cursor(e.Export(true));
    }
    if (!e.area->IsCurrent()) return TrackOverOther(e);
    if (!IsWindowHilited(e.window)) return;
    const Rect r = lab ? e.canvas->view_rect : ToolArea(e);
    const Point local = e.localPoint;
    if (!PtInRect(local, &r)) {
        set_arrow_cursor();
        Tool().EraseGhost(e.area, true);
        return;
    }
    if (!is_typing() && TrackSpaceKey(e)) return;
    TellPosition(e);
    Tool().OnTrackCursor(e);
    dispose_global_tool_tip();
}

// --- Keys. Each of these answers true when the key was for it.

namespace {

int Character(const KeyEvent& key) { return static_cast<int>(key.message & charCodeMask); }
int KeyCode(const KeyEvent& key) { return static_cast<int>((key.message & keyCodeMask) >> 8); }

bool ProcessScaleEdit(const KeyEvent& key) {
    const UmbrDocWindow* window = UmbrDocWindow::GetCurrent();
    return window && window->GetDocScaleSlider() && window->GetDocScaleSlider()->ProcessScaleEdit(key);
}

bool ProcessPaletteEdit(const KeyEvent& key) {
    if (!get_obj_with_focus() || Character(key) == kFunctionKeyCharacter) return false;
    EventRecord event;
    event.what = key.repeat ? autoKey : keyDown;
    event.message = key.message;
    event.when = TickCount();
    event.modifiers = static_cast<EventModifiers>(key.modifiers);
    return key_to_obj_with_focus(event);
}

void TypeText(canvas* doc, uint8_t character, uint32_t modifiers) {
    const bool by_words = modifiers & cmdKey, extend = modifiers & shiftKey;
    if (character == kEscapeCharacter) { // so that keys are shortcuts again
        const SavedStateGuard guard(doc);
        return leave_text(doc);
    }
    if (character == kBackspaceCharacter || character == kDeleteCharacter)
        delete_text_character(doc, character, by_words);
    else if (character == kReturnCharacter || character == kEnterCharacter)
        text_tool_return(doc);
    else if (character < ' ' && character != kTabCharacter)
        extend ? extend_text_selection(doc, character, by_words) : move_text_caret(doc, character, by_words);
    else
        insert_text_character(doc, character);
}

// Select all, copy, paste and cut are for the field that is being typed into, and not for the picture.
bool EditsField(const KeyEvent& key) {
    return !(key.modifiers & controlKey) &&
           std::string_view("acvx").find(static_cast<char>(Character(key))) != std::string_view::npos;
}

// Neither Escape, which ends the typing, nor an arrow.
bool ChangesText(int character) {
    return character >= ' ' || character == kBackspaceCharacter || character == kReturnCharacter;
}

// With Control a word at a time, as in fields.
bool GoesByWords(const KeyEvent& key) {
    const int character = Character(key);
    const bool goes = character == kLeftCharacter || character == kRightCharacter || character == kHomeCharacter ||
                      character == kEndCharacter || character == kBackspaceCharacter || character == kDeleteCharacter;
    return goes && (key.modifiers & kToolModifiers & ~uint32_t{shiftKey}) == cmdKey;
}

// Whether more text waits. After a press it may go on in another place.
bool TypingGoesOn() {
    EventRecord next;
    return EventAvail(mDownMask | keyDownMask | autoKeyMask, &next) && next.what != mouseDown &&
           !(next.modifiers & (cmdKey | controlKey)) && ChangesText(static_cast<int>(next.message & charCodeMask));
}

// Whatever was typed while a long text was being drawn goes in at once.
bool ProcessTextTool(const KeyEvent& key) {
    constexpr size_t kMostAtOnce = 200;
    canvas* doc = canvas::main_buffer;
    const int character = Character(key);
    if (!is_typing() || character == kFunctionKeyCharacter || TurnsPages(KeyCode(key))) return false;
    std::string typed(1, static_cast<char>(character));
    while (ChangesText(character) && !GoesByWords(key) && typed.size() < kMostAtOnce && TypingGoesOn()) {
        EventRecord next;
        if (!GetNextEvent(keyDownMask | autoKeyMask, &next)) break;
        typed += static_cast<char>(next.message & charCodeMask);
    }
    for (const char c : typed)
        TypeText(doc, static_cast<uint8_t>(c), key.modifiers);
    return true;
}

// The key by what is printed on it, whatever the modifiers make of it.
uint32_t ShortcutCode(const KeyEvent& key) {
    const auto code = static_cast<uint32_t>(KeyCode(key));
    uint32_t state = 0;
    const uint32_t character = KeyTranslate(nullptr, static_cast<uint16_t>(code), &state) & charCodeMask;
    const bool printable = character > ' ' && character <= '~';
    return (printable ? character : character + (code << 8)) | (key.modifiers & kToolModifiers) << 16;
}

// A shape that was picked in a group has its handles shown, though the group is the current layer.
bool HasPickedShape(cruiser* group) {
    bool found = false;
    if (shows_control_points(CToolSelector::CurrentTool()))
        for_each_shape(group, [&](const shape* item) { found |= item->selected; });
    return found;
}

void OpenLayerSettings(cruiser* layer) {
    if (layer->kind == CruiserKind::Group && HasPickedShape(layer)) return void(shape_name_dialog(false));
    layer->kind == CruiserKind::WaterColor ? void(do_floater_options(layer)) : do_item_options(layer);
}

// What the arrows may have been meant for: the outline that the tool in hand drags, or the selected part.
int16_t HintOfNudge(canvas& doc) {
    constexpr int16_t kOutlineStays = 365;
    const int16_t tool = CToolSelector::CurrentTool();
    const bool drags_outline = selects_area(tool) || tool == ToolNumber::PathAdjuster;
    return drags_outline && is_selection(&doc, nullptr) ? kOutlineStays : hint_of_whole_layer(doc, doc.current_layer);
}

// A key that repeats goes on in the step of undo that it began, unless the other hand has painted since.
void NudgeLayers(const Fixed* offset, bool repeats) {
    static uint32_t begun = 0;
    if (!has_layers_to_move() || !chosen_layers_are_free()) return;
    if (!repeats || begun != newest_undo_stamp(canvas::main_buffer)) init_operations_undo(token_float_delta_move);
    begun = newest_undo_stamp(canvas::main_buffer);
    const Point way = reachable_move(*canvas::main_buffer, {.v = RoundHalfAway<int16_t>(offset[1] / 65536.0),
                                                            .h = RoundHalfAway<int16_t>(offset[0] / 65536.0)});
    for (cruiser* item : selected_floaters()) {
        add_undo_trans(item, way.h, way.v);
        move_floater(item, way.h, way.v);
    }
    canvas::main_buffer->dirty = true; // also when it was before: the thumbnails follow
    rec_float_delta_move(way.h, way.v);
    update_layer_corner_info(true);
    if (const int16_t hint = HintOfNudge(*canvas::main_buffer)) show_hint_until_rest(hint);
    tell_if_hidden(canvas::main_buffer->current_layer);
}

// What goes step by step goes on while its key is held. All else happens once: whoever holds the keys of Paste a little
// long wants no pile of copies.
bool GoesOn(void (*command)(const CMDParams&)) {
    // A path goes point by point. Then the key does nothing more, or it would take layers, too.
    if (command == CMDSelectionDelete) return draws_paths(CToolSelector::CurrentTool()) && selected_path_end().path;
    const auto is_one_of = [command](auto... steps) { return ((command == steps) || ...); };
    return is_one_of(CMDUndo, CMDRedo, CMDZoomIn, CMDZoomOut, CMDIncreaseMaxRadius, CMDDecreaseMaxRadius, CMDKeyHome,
                     CMDKeyEnd, CMDKeyPageUp, CMDKeyPageDown, CMDNextDocument, CMDPrevDocument,
                     CMDMoveFloaterForwardsOneLayer, CMDMoveFloaterBackOneLayer, CMDMoveSelectionLeft,
                     CMDMoveSelectionRight, CMDMoveSelectionUp, CMDMoveSelectionDown, CMDNudgeSelectionLeft,
                     CMDNudgeSelectionRight, CMDNudgeSelectionUp, CMDNudgeSelectionDown);
}

void EndWhatWasBegun() {
    constexpr int16_t kHowTransformEnds = 327;
    const int16_t tool = CToolSelector::CurrentTool();
    if (draws_paths(tool)) end_drawn_path();
    if (tool == ToolNumber::Crop && has_crop_frame(canvas::main_buffer)) crop_tool_cancel(canvas::main_buffer);
    Tool().ResetAction(); // the next straight stroke begins anew
    if (tool == ToolNumber::LayerAdjuster && current_reference()) show_hint(kHowTransformEnds);
}

} // namespace

void edit_key(const KeyEvent& key) {
    constexpr int kFirstDigitKey = 18, kLastDigitKey = 20;
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    const bool inField = get_obj_with_focus(); // there Return asks for no dialog
    const bool plain = !(key.modifiers & (cmdKey | controlKey));
    if ((plain || EditsField(key)) && (ProcessScaleEdit(key) || ProcessPaletteEdit(key))) return;
    if ((plain || GoesByWords(key)) && ProcessTextTool(key)) return;
    const int character = Character(key);
    if (!CKeyMonitor::instance().isSingle(static_cast<unsigned char>(character))) return;

    // The top row chooses how selections limit painting, also where it gives no digits.
    const int code = KeyCode(key);
    const uint32_t shortcut = ShortcutCode(key), printed = shortcut & charCodeMask;
    if (code >= kFirstDigitKey && code <= kLastDigitKey && (printed < '0' || printed > '3')) {
        if (area) frisket_draw_select(static_cast<int16_t>(code - kFirstDigitKey));
        return;
    }
    if (const auto run = CSCKManager::GetHandler(shortcut)) {
        if (key.repeat && !GoesOn(run)) return;
        if (!can_run_by_hand(CSCKManager::GetSCKGuid(shortcut))) return;
        CMDParams params(0, 0, !area || !area->vuvudAzo);
        params.keyEvent = key;
        params.keyEvent.modifiers = 0; // they have chosen the command, and mean no variant of it
        run(params);
        return;
    }
    if (area && character == kEscapeCharacter) EndWhatWasBegun();
    // The key that ended a dialog may still be held.
    if (!area || key.repeat || (character != kEnterCharacter && character != kReturnCharacter)) return;
    cruiser* layer = area->GetCanvas()->current_layer;
    if (!Tool().OnEnterKey() && layer && !inField) OpenLayerSettings(layer);
}

bool takes_back_a_step(const KeyEvent& key) { return CSCKManager::GetHandler(ShortcutCode(key)) == CMDUndo; }

void ProcessArrowKeys(const KeyEvent& key, Fixed dx, Fixed dy, bool large) {
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    if (!area) return;
    canvas* doc = area->GetCanvas();
    const int factor = large ? 10 : 1;
    Fixed delta[2] = {dx * factor, dy * factor};
    if (shows_control_points(CToolSelector::CurrentTool()))
        move_control_points(*area, delta);
    else if (doc->current_layer)
        NudgeLayers(delta, key.repeat);
    else if (CToolSelector::CurrentTool() == ToolNumber::LayerAdjuster && !is_selection(doc, nullptr))
        show_hint(LayerHint::CanvasStays);
    else
        nudge_friskets(doc, delta);
}
