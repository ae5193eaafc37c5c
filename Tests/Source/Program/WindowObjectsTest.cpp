/*
 * Sends played pointer events through the program's own dispatcher and checks which window object
 * hears them, how the list of windows is ordered and how a menu item shows and hides a palette.
 * Init ties an object to its window, and from then on events for the window reach the object. They
 * wait until Serve hands them out, so a test serves first and compares afterwards.
 */
#include "Source/Program/WindowObjects.h"
#include "Platform/Basics/Text.h"
#include "Source/Shell/EventLoop.h"
#include "Tests/Platform/MemoryDesktop.h"

namespace {

// Writes down what reaches it.
template <class Base>
struct Noting : Base {
    // Each call adds a word and a space, so a comparison covers the order of the calls and their
    // number too.
    std::string heard;
    Point place;

    void update_event(const EventRecord&) override { heard += "update "; }
    // Activating and deactivating arrive as the same kind of event, told apart by activeFlag.
    void activate_event(const EventRecord& event) override { heard += event.modifiers & activeFlag ? "on " : "off "; }
    void mouse_down_event(const EventRecord& event) override {
        heard += "down ";
        place = event.where;
    }
    void mouse_up_event(const EventRecord&) override { heard += "up "; }
    void go_away() override { heard += "close "; }
};

class WindowObjects : public MemoryDesktop {
protected:
    // Events go through the program's own dispatcher until nothing happens any more.
    static void Serve() {
        EventRecord event;
        // With a wait of 0 the call returns false as soon as nothing is pending, which ends the
        // loop.
        while (WaitNextEvent(everyEvent, &event, 0, nullptr))
            MainDispatcher::instance().Dispatch(event, nullptr);
    }
    static void Click(double x, double y) {
        Play(Kind::pointerDown, x, y);
        Play(Kind::pointerUp, x, y);
        Serve();
    }
};

} // namespace

TEST_F(WindowObjects, GetTheEventsOfTheirWindow) {
    Noting<window_object> left, right;
    left.Init(MakeWindow({100, 100, 300, 300}, kDocumentWindowClass, kWindowCloseBoxAttribute));
    right.Init(MakeWindow({100, 400, 300, 600}, kDocumentWindowClass, kWindowCloseBoxAttribute));
    Serve();
    // Making the windows causes events of its own, which are served and forgotten here.
    left.heard = right.heard = "";

    Click(450, 160);
    EXPECT_EQ(right.heard, "down up ");
    // The place is counted from the window's own corner. Its rectangle is given as top, left,
    // bottom, right, so 450 - 400 is 50 and 160 - 100 is 60.
    EXPECT_EQ(right.place.h, 50);
    EXPECT_EQ(right.place.v, 60);
    EXPECT_EQ(left.heard, "");

    SelectWindow(left.window);
    const Rect corner{0, 0, 10, 10};
    InvalWindowRect(right.window, &corner);
    Serve();
    EXPECT_EQ(left.heard, "on ");
    EXPECT_EQ(right.heard, "down up off update ");

    Rect closeBox;
    GetWindowBounds(left.window, kWindowCloseBoxRgn, &closeBox);
    // A click in the close box arrives as go_away alone, without the press being heard.
    Click((closeBox.left + closeBox.right) / 2.0, (closeBox.top + closeBox.bottom) / 2.0);
    EXPECT_EQ(left.heard, "on close ");
}

TEST_F(WindowObjects, MayGoBeforeTheButtonIsReleased) {
    auto object = std::make_unique<Noting<window_object>>();
    const WindowRef window = MakeWindow({100, 100, 300, 300});
    object->Init(window);
    Serve();
    Play(Kind::pointerDown, 200, 200);
    Serve();
    EXPECT_EQ(mouse_up_object, object.get());
    object.reset();
    // The object that waits for the release must be forgotten when it is destroyed, or the release
    // served below would call into freed memory. The window itself is still there but has no
    // object any more.
    EXPECT_EQ(mouse_up_object, nullptr);
    EXPECT_EQ(find_object(window), nullptr);
    Play(Kind::pointerUp, 200, 200);
    Serve();
}

TEST_F(WindowObjects, ListDocumentsLastWithTheNewestFirst) {
    window_object plain;
    edit_object older, newer;
    windoid_object palette;
    plain.Init(MakeWindow({0, 0, 50, 50}));
    older.Init(MakeWindow({0, 0, 50, 50}));
    newer.Init(MakeWindow({0, 0, 50, 50}));
    EXPECT_EQ(windows, (std::vector<window_object*>{&plain, &newer, &older}));
    palette.Init(MakeWindow({0, 0, 50, 50}, kFloatingWindowClass));
    // Moving a palette forward must not take it past the plain window, nor let it fall among the
    // documents.
    MoveForward(&palette);
    EXPECT_EQ(windows, (std::vector<window_object*>{&plain, &palette, &newer, &older}));
    EXPECT_EQ(front_editing_window(), newer.window);
    EXPECT_EQ(last_windoid(), palette.window);
}

TEST_F(WindowObjects, ShowAndHideByTheirMenuItem) {
    menu_window_object palette;
    palette.Init(MakeWindow({100, 100, 200, 200}, kFloatingWindowClass));
    HideWindow(palette.window);
    palette.menu = NewMenu(900, PStr("Window"));
    AppendMenu(palette.menu, PStr("Colours"));
    palette.menu_item = 1;

    palette.window_menu();
    EXPECT_TRUE(IsWindowVisible(palette.window));
    // The mark is set by hand, so that hiding the palette has something to clear.
    CheckMenuItem(palette.menu, 1, true);
    palette.window_menu();
    EXPECT_FALSE(IsWindowVisible(palette.window));
    int16_t mark = -1;
    GetItemMark(palette.menu, 1, &mark);
    EXPECT_EQ(mark, 0);
    DisposeMenu(palette.menu);
}
