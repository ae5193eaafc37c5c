// Documents in windows on a screen in memory.
#pragma once

#include "Frameworks/Renderer/Renderer.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Program/Preferences.h"
#include "Source/Shell/EventLoop.h"
#include "Tests/Platform/MemoryDesktop.h"
#include "Tests/Source/Document/Support.h"

// Opens documents with new_file and lets Serve empty the event queue before anything is looked up,
// so that a test sees the state after the program has answered its own events.
class OpenDocument : public MemoryDesktop {
protected:
    void SetUp() override {
        MemoryDesktop::SetUp();
        ASSERT_TRUE(PicturesAreReady());
        RIP_SetAbsorbtionDensityTables(Renderer::getAbsorptionTable(), Renderer::getDensityTable());
        prefs.background_window = 0;
    }
    void TearDown() override {
        // Ends when no window is current, so a test may leave several documents open; the desktop
        // goes only after them.
        while (UmbrDocWindow* window = UmbrDocWindow::GetCurrent()) {
            window->Dispose();
            Serve(); // the next one becomes current
        }
        MemoryDesktop::TearDown();
    }

    static UmbrEditArea& Open(int16_t width, int16_t height, uint32_t paper = 0xFFFFFF) {
        EXPECT_TRUE(new_file(width, height, 72, 1, 1, 1, paper, 0, nullptr));
        Serve();
        return *UmbrEditArea::GetCurrent();
    }
    static void Serve() {
        EventRecord event;
        // With a wait of 0 an empty queue answers false at once, so this also handles events that
        // the handlers raise.
        while (WaitNextEvent(everyEvent, &event, 0, nullptr))
            MainDispatcher::instance().Dispatch(event, nullptr);
    }
    static std::vector<uint32_t> Screen() {
        PresentScreen();
        return Desktop().Picture();
    }
};
