#include "Source/Shell/IdleWork.h"

#include "Platform/Basics/Time.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Core/Alerts.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Shell/Cursors.h"
#include "Source/Shell/Preferences.h"
#include "Source/Shell/StartUp.h"
#include "Source/Shell/WindowObjects.h"

bool marquee_animate = false;
Point cursor_point;

namespace {

constexpr uint32_t kUserPause = 150; // without input, before background work may begin
constexpr uint32_t kNothingMoves = 100;
constexpr uint32_t kOverDocument = 2;
constexpr int16_t kTempFileFull = 74;
constexpr int16_t kDiskError = 75;

// One thing at a time, so that painting never waits for it.
void DoBackgroundWork(IdleStateParams& idle) {
    const auto workedInFront = [&] {
        if (active_layer) idle.sleep_ticks = 0;
    };
    resume_mem_with_mainbuf();
    if (!(prefs.flags & prefs_record::kKeepDirtyBuffers) && RIP_write_dirty_buffer()) {
        workedInFront();
        return;
    }
    if (RIP_GetTempFileOverflow()) {
        RIP_SetTempFileOverflow(false);
        stop_alert(kTempFileFull);
    }
}

} // namespace

void DoIdleWork(const EventRecord& event, IdleStateParams* idle) {
    if (!were_done && active_layer) {
        const uint32_t wanted = track_cursor(event);
        if (idle) idle->sleep_ticks = std::min(idle->sleep_ticks, wanted);
    }
    if (RIP_GetDiskError()) {
        stop_alert(kDiskError);
        RIP_SetDiskError(false);
    }
    if (idle) {
        idle->idle_work_due = !active_layer || TickCount() - idle->last_event_ticks > kUserPause;
        if (idle->idle_work_due) DoBackgroundWork(*idle);
    }
}

uint32_t track_cursor(const EventRecord& event) {
    static WindowRef last = nullptr;
    const WindowRef front = FrontWindow();
    if (front && GetWindowKind(front) < 0 && front == last) return kNothingMoves;

    WindowRef window = nullptr;
    const WindowPartCode part = FindWindow(event.where, &window);
    cursor_point = event.where;
    last = window;
    if (part != inContent && part != inGrow) {
        set_arrow_cursor();
        return kNothingMoves;
    }
    if (window_object* object = find_object(window)) object->track_cursor(LocalEvent(window, event));
    return kNothingMoves;
}
