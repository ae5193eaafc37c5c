// A program without a desktop: tests play input and look at windows and pixels.
#pragma once

#include "Platform/Basics/CoreFoundation.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Host/Memory.h"
#include "Platform/Windows/Windows.h"

#include <gtest/gtest.h>

// The base of tests that need a host. Input goes in through the Play functions, either at once or
// by the idle hook while the program waits; Settle then serves the queue and returns the events.
// The host outlives the single test, so TearDown has to take away what a test leaves on it.
class MemoryDesktop : public testing::Test {
protected:
    using Kind = HostInput::Kind;

    static MemoryHost& Desktop() {
        static MemoryHost* const host = [] {
            auto made = std::make_unique<MemoryHost>(800, 600);
            MemoryHost* const kept = made.get();
            // SetHost takes ownership. The plain pointer kept here stays good as long as no other
            // host is set.
            SetHost(std::move(made));
            return kept;
        }();
        return *host;
    }

    void SetUp() override {
        // Called for its effect: the host must be in place before Settle asks for events.
        Desktop();
        Settle();
    }
    void TearDown() override {
        // The hook goes first, or inputs that a test left unplayed could still come in during the
        // clean-up. The last Settle then empties the queue for the next test.
        Desktop().idle = nullptr;
        for (const WindowRef window : AllWindows())
            DisposeWindow(window);
        Settle();
    }

    static HostInput Pointer(Kind kind, double x, double y, uint16_t modifiers = 0) {
        HostInput input;
        input.kind = kind;
        input.x = x;
        input.y = y;
        // Moves carry no button; presses and releases carry button 1.
        input.button = kind == Kind::pointerMove ? 0 : 1;
        input.modifiers = modifiers;
        return input;
    }
    static void Play(Kind kind, double x, double y, uint16_t modifiers = 0) {
        Desktop().Play(Pointer(kind, x, y, modifiers));
    }
    static HostInput Key(const std::string& text, uint8_t code = 0, uint16_t modifiers = 0) {
        HostInput input;
        input.kind = Kind::keyDown;
        input.text = text;
        input.keyCode = code;
        input.modifiers = modifiers;
        return input;
    }
    static void PlayKey(const std::string& text, uint8_t code, uint16_t modifiers = 0) {
        Desktop().Play(Key(text, code, modifiers));
    }
    // Plays each of these when the program waits for the user.
    static void PlayInTurn(std::vector<HostInput> inputs) {
        // The hook owns the inputs and plays one a call; once they are used up it plays nothing
        // more. A second call of PlayInTurn replaces the hook, along with inputs still left in it.
        Desktop().idle = [inputs = std::move(inputs), next = size_t{0}](double) mutable {
            if (next < inputs.size()) Desktop().Play(inputs[next++]);
            return 0.01;
        };
    }

    // Serves all that waits, as a main loop does.
    static std::vector<EventRecord> Settle() {
        std::vector<EventRecord> events;
        EventRecord event;
        // With a wait of 0 the loop ends as soon as the queue is empty.
        while (WaitNextEvent(everyEvent, &event, 0, nullptr)) {
            events.push_back(event);
            // An update event comes back until the window's update region is cleared, which
            // BeginUpdate does. Without this pair the loop would never end.
            if (event.what != updateEvt) continue;
            BeginUpdate(reinterpret_cast<WindowRef>(event.message));
            EndUpdate(reinterpret_cast<WindowRef>(event.message));
        }
        return events;
    }

    // The program's texts, dialogs and pictures; -1 when they are missing.
    static int16_t OpenProgramResources() {
        FSSpec file;
        return SpecFromPath(ShippedFile("Umbrane.rsrc"), &file) == noErr ? FSpOpenResFile(&file, fsRdPerm)
                                                                         : int16_t{-1};
    }

    static WindowRef MakeWindow(const Rect& content, WindowClass windowClass = kDocumentWindowClass,
                                WindowAttributes attributes = 0) {
        WindowRef window = nullptr;
        // A function that returns a value can't use ASSERT, so a failure is noted here and the
        // test goes on.
        EXPECT_EQ(CreateNewWindow(windowClass, attributes, &content, &window), noErr);
        ShowWindow(window);
        return window;
    }
    static uint32_t PixelAt(int x, int y) {
        // Brings what was drawn to the host's picture before it is read. The mask drops the top
        // byte, so callers compare with plain 0xRRGGBB.
        PresentScreen();
        return Desktop().Picture()[size_t(y) * Desktop().Width() + x] & 0xFFFFFF;
    }

    // Presses in a window and drags to another place, both in its own coordinates.
    static void PlayDrag(WindowRef window, Point from, Point to) {
        const Rect content = ContentOf(window);
        const auto at = [&](Kind kind, Point p) { return Pointer(kind, content.left + p.h, content.top + p.v); };
        Play(Kind::pointerMove, content.left + from.h, content.top + from.v);
        Play(Kind::pointerDown, content.left + from.h, content.top + from.v);
        // Serves the press and drops its events, so the caller starts the tracking itself. The
        // move and the release are held for the idle hook and come while that tracking waits.
        Settle();
        PlayInTurn({at(Kind::pointerMove, to), at(Kind::pointerUp, to)});
    }
    static Rect ContentOf(WindowRef window) {
        Rect content;
        GetWindowBounds(window, kWindowContentRgn, &content);
        return content;
    }
};
