/*
 * Keeps a stack of running works, of which the last one receives the reports. A start pushes a
 * level, wk_fraction moves its track, and wk_done closes its window and takes it off. A delayed
 * level gets its window from a later wk_fraction, so work that never reports shows none. The flag
 * aborted is shared by all levels and cleared by each start that isn't suppressed.
 * wk_suppress_progress must be the same at a start and its end, or the stack no longer matches.
 */
#include "Source/Dialogs/Progress.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Time.h"
#include "Platform/Events/LateInput.h"
#include "Platform/Look/Look.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogUtilities.h"

#include <algorithm>
#include <vector>

bool aborted = false;
bool wk_suppress_progress = false;

namespace {

constexpr int16_t kProgressDialog = 99;
constexpr int16_t kStopItem = 2, kTrackItem = 3;
constexpr int kAll = 65535;
constexpr int kAlmostDone = 49151; // three quarters: no window for the little that is left
constexpr uint32_t kPatience = 90; // ticks before the window comes
constexpr int kBusyCursors = 8;

// With no window, either because none could be made or none is due yet, dialog is null. State none
// makes later reports return before they touch the cursor.
struct Level {
    enum class Window { none, pending, shown };

    Str255 title = {};
    Window window = Window::none;
    DialogRef dialog = nullptr;
    int done = 0;
    int position = 0; // of the progress on its way of 200 pixels
    uint32_t started = 0;
    uint32_t opened = 0; // the window
    uint32_t cursorChanged = 0;
    int cursor = 0;
};
// A reference to a level is good only until the next start, as a growing vector moves its
// elements.
std::vector<Level> levels; // the last one is the current

// The factor 201 lets the end be reached: 65535 gives 200, where a factor of 200 would stop at
// 199. Half, 32768, gives 100.
int PositionOf(int done) { return (done * 201) >> 16; }

void DrawTrack(DialogRef dialog, int16_t item) {
    const Rect area = ItemArea(dialog, item);
    // The window's own drawing also calls this, with nothing but the dialog, so the level is
    // looked up by it. Level::dialog must therefore be set before the window is first drawn.
    const auto level = std::find_if(levels.begin(), levels.end(), [&](const Level& l) { return l.dialog == dialog; });
    if (level == levels.end()) return;
    const PortGuard inDialog(GetDialogPort(dialog));
    Look::progressBar(area, level->position * RectWidth(&area) / 200, {});
}

void ShowTitle(const Level& level) { ParamText(nullptr, nullptr, nullptr, level.title); }

void OpenWindow(Level& level) {
    const PortGuard keepPort;
    level.dialog = GetPositionDialogNoShow(kProgressDialog, nullptr, kFirstWindow, 25);
    level.window = level.dialog ? Level::Window::shown : Level::Window::none;
    if (!level.dialog) return;
    SetItemDrawing(level.dialog, kTrackItem, DrawTrack);
    level.opened = TickCount();
    ShowWindow(GetDialogWindow(level.dialog));
    // Drawn and flushed at once, because no event loop runs during the work to do it later.
    DrawDialog(level.dialog);
    QDFlushPortBuffer(GetDialogPort(level.dialog), nullptr);
}

// Nobody waits for events while the work goes on. What the user does beside the window, like the next stroke, waits.
bool IsStopPressed() {
    // The first level with a window answers for the stack, even when inner levels have windows of
    // their own.
    const auto level = std::ranges::find_if(levels, [](const Level& each) { return each.dialog; });
    if (level == levels.end()) return false;
    const Rect button = ItemArea(level->dialog, kStopItem);
    Rect frame, content;
    GetWindowBounds(GetDialogWindow(level->dialog), kWindowStructureRgn, &frame);
    GetWindowBounds(GetDialogWindow(level->dialog), kWindowContentRgn, &content);
    bool stops = false;
    // The loop takes all waiting clicks in the window's frame out of the queue, also those beside
    // the button, and one on the button is enough. Clicks come in screen coordinates and are made
    // relative to the content, as the item's area is.
    while (const auto where = TakeClickIn(frame, level->opened)) {
        const Point local{static_cast<int16_t>(where->v - content.top), static_cast<int16_t>(where->h - content.left)};
        stops |= PtInRect(local, &button);
    }
    return stops;
}

void TurnCursor(Level& level) {
    const uint32_t now = TickCount();
    // At most one step in seven ticks, however often the work reports.
    if (now - level.cursorChanged <= 6) return;
    level.cursorChanged = now;
    level.cursor = (level.cursor + 1) % kBusyCursors;
    Tessary::Umbrane::CCursor::set_cursor(kFirstBusyCursor + level.cursor, true);
}

} // namespace

void wk_start(const unsigned char* title) { wk_start_heap(title, true); }

ProgressScope::ProgressScope(int16_t title) {
    Str255 text;
    GetIndString(text, kMessageList, title);
    wk_start(text);
}

void wk_start_heap(const unsigned char* title, bool delayed) {
    if (wk_suppress_progress) return;
    aborted = false;
    Level& level = levels.emplace_back();
    pstrcpy(level.title, title);
    ShowTitle(level);
    level.started = level.cursorChanged = TickCount();
    Tessary::Umbrane::CCursor::set_cursor(kFirstBusyCursor, true);
    if (delayed)
        level.window = Level::Window::pending;
    else
        OpenWindow(level);
}

bool wk_fraction(int32_t value, bool checkCancel) {
    if (wk_suppress_progress) return false;
    // Asked before the levels are looked at, so that work without a window, or without any level,
    // can be stopped too.
    if (checkCancel && test_abort()) return true;
    if (levels.empty() || levels.back().window == Level::Window::none) return false;
    Level& level = levels.back();
    // Values outside the range, negative ones included, count as finished.
    const int done = value >= 0 && value <= kAll ? value : kAll;
    TurnCursor(level);
    if (level.window == Level::Window::pending) {
        // A tick is a sixtieth of a second, so the window waits a second and a half. It also stays
        // away when the work has passed three quarters by then.
        if (TickCount() - level.started <= kPatience || done > kAlmostDone) return false;
        OpenWindow(level);
    }
    // The track only moves forwards; a smaller value than before is ignored.
    if (done <= level.done || !level.dialog) return false;
    level.done = done;
    // Many reports fall on the same one of the 200 positions, and drawing each would slow the
    // work.
    if (PositionOf(done) == level.position) return false;
    level.position = PositionOf(done);
    DrawTrack(level.dialog, kTrackItem);
    QDFlushPortBuffer(GetDialogPort(level.dialog), nullptr);
    return false;
}

bool wk_fraction(uint32_t done, bool checkCancel) {
    return wk_fraction(static_cast<int32_t>(std::min<uint32_t>(done, kAll)), checkCancel);
}

bool wk_fraction(double done, bool checkCancel) {
    // The half rounds to the nearest step: 0.5 becomes 32768, and 1.0 stays 65535.
    return wk_fraction(static_cast<int32_t>(std::clamp(done, 0.0, 1.0) * 65535.0 + 0.5), checkCancel);
}

void wk_done() {
    if (wk_suppress_progress || levels.empty()) return;
    if (levels.back().dialog) {
        // While the window still exists, a last look for a stop lets a late click set aborted.
        // Without a stop the track fills up before the window goes.
        wk_fraction(int32_t{kAll}, true);
        DisposeDialog(levels.back().dialog);
    }
    levels.pop_back();
    // ParamText is shared by all dialogs, so the outer level's title has to be put back for its
    // window.
    if (!levels.empty()) ShowTitle(levels.back());
}

void wk_abandon() {
    while (!wk_suppress_progress && !levels.empty())
        wk_done();
}

bool test_abort() {
    // Only sets the flag and never clears it, so that every later question in the same work gets
    // the same answer.
    if (CheckEventQueueForUserCancel() || IsStopPressed()) aborted = true;
    return aborted;
}
