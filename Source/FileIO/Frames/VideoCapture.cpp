/*
 * Shows the camera's picture in a window and turns the frame chosen with a click into a new
 * document. CMDGrabVideo opens the camera, monitor shows frames until the click, and grab_qtvideo
 * puts the chosen one on the clipboard and pastes it from there.
 */
#include "Source/FileIO/Frames/VideoCapture.h"

#include "Platform/Drawing/Images.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Host/Host.h"
#include "Source/CanvasOps/ClipboardCommands.h"
#include "Source/CanvasOps/SystemClipboard.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Picture.h"
#include "Source/FileIO/ExportPreview.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Shell/AppleEventHandlers.h"

namespace {

enum Message : int16_t { kNoMemoryForVideo = 64, kNoPicture = 947 };

// The frame that is shown when the button goes down.
std::optional<CameraFrame> monitor(Camera& camera, int scale) {
    constexpr int16_t kMonitor = 6000;
    // The first frame is fetched before the window is made, because its size decides that of the
    // window.
    std::optional<CameraFrame> frame = camera.Next();
    if (!frame) return stop_alert(kNoPicture), std::nullopt;
    const std::unique_ptr<Dialog, void (*)(DialogRef)> dialog(GetCarbonDialog(kMonitor), DisposeDialog);
    if (!dialog) return {};
    // The scale affects the view alone: 1280 by 720 at scale 2 is shown as 640 by 360, but the
    // frame is returned in full size.
    const Rect area{0, 0, static_cast<int16_t>(frame->height / scale), static_cast<int16_t>(frame->width / scale)};
    const WindowRef window = GetDialogWindow(dialog.get());
    SizeWindow(window, area.right, area.bottom, false);
    CenterWindow(window);
    ShowWindow(window);
    const PortGuard port(GetDialogPort(dialog.get()));
    // The click leaves the loop before the next frame is fetched, so the frame returned is the one
    // just drawn. A camera that delivers no more ends it with an empty result.
    for (EventRecord event; frame; frame = camera.Next()) {
        draw_pixels(frame->pixels.data(), static_cast<int16_t>(frame->height), static_cast<int16_t>(frame->width),
                    area);
        if (CheckEventQueueForUserCancel() || CurrentHost().Gone() || desktop_waits()) return {};
        if (WaitNextEvent(mDownMask, &event, 1, nullptr) && event.what == mouseDown) break;
    }
    // Waiting for the release lets the flush below take both halves of the click, which would
    // otherwise reach the new document.
    for (uint32_t now = 0; StillDown();)
        Delay(1, &now);
    FlushEvents(mDownMask | mUpMask, 0);
    return frame;
}

void grab_qtvideo(CameraFrame frame) {
    constexpr size_t kMostPixels = 16'000'000;
    // 4000 by 4000 pixels just pass; anything larger is dropped without an alert.
    if (frame.width < 2 || frame.height < 2 || frame.pixels.size() > kMostPixels) return;
    forget_clipboard();
    scrap_cruiser = LayerOfPicture({frame.width, frame.height, std::move(frame.pixels)});
    if (!scrap_cruiser) return void(stop_alert(kNoMemoryForVideo));
    promise_picture();
    paste_into_new_picture();
}

} // namespace

void CMDGrabVideo(int scale) {
    const std::unique_ptr<Camera> camera = CurrentHost().OpenCamera();
    if (!camera) return void(stop_alert(kNoPicture));
    if (std::optional<CameraFrame> frame = monitor(*camera, scale)) grab_qtvideo(std::move(*frame));
}

void CMDGrabVideo1(const CMDParams&) { CMDGrabVideo(1); }
void CMDGrabVideo2(const CMDParams&) { CMDGrabVideo(2); }
