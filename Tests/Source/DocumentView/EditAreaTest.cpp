/*
 * Opens pictures in windows and checks how the edit area shows, scrolls, zooms and snaps them,
 * against worked figures or a fresh redraw. Most tests take an area from Open, which is given
 * width before height, reach its canvas through GetCanvas, change the zoom or an overlay, and then
 * compare points or pixels. A Point holds its vertical part first, while a pair of Fixed values
 * holds the horizontal one first, so the two must not be filled alike. Where pixels are compared,
 * Serve has to run before Screen so that the pending redraw is in them.
 */
#include "Platform/Windows/Cursors.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/DocumentView/Display/CanvasDisplay.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Overlays/Rulers.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Zoom.h"
#include "Tests/Source/DocumentView/OpenDocument.h"

using Tessary::Umbrane::Tools::CToolSelector;

namespace {

class EditArea : public OpenDocument {
protected:
    // A picture that shows where each of its pixels is drawn.
    static void PaintSquares(canvas* doc) {
        std::vector<uint32_t> row(static_cast<size_t>(doc->width));
        for (int y = 0; y < doc->height; ++y) {
            // The squares are 7 wide and 5 high. The product term varies the colour inside them,
            // so that even a shift by whole squares shows. It stays below 16 and alters only the
            // lowest four bits, which are zero in both colours.
            for (int x = 0; x < doc->width; ++x)
                row[static_cast<size_t>(x)] =
                    0xFF000000u + ((x / 7 + y / 5) % 2 ? 0x203040u : 0xF0E0D0u) + static_cast<uint32_t>(x * y % 16);
            doc->color_plane->pb_put(static_cast<int16_t>(y), 0, doc->width, row.data());
        }
    }
};

} // namespace

TEST_F(EditArea, LiesInItsWindowWithThePictureInTheMiddle) {
    const WindowRef window = MakeWindow({100, 0, 700, 800});
    canvas* doc = make_picture(400, 600, nullptr, 0xFFFFFF, false);
    {
        const UmbrEditArea area({0, 0, 785, 585}, *doc, window, false);
        // The area is given as 785 wide and 585 high, but a Rect lists top, left, bottom, right.
        // The centres are halves in 16.16 fixed point: 785 / 2 = 392.5 across the window and 600 /
        // 2 = 300 across the picture, whose height comes first in make_picture.
        EXPECT_EQ(doc->view_rect, (Rect{0, 0, 585, 785}));
        EXPECT_EQ(doc->window_centre[0], 392.5 * 65536);
        EXPECT_EQ(doc->window_centre[1], 292.5 * 65536);
        EXPECT_EQ(doc->picture_centre[0], 300 * 65536);
        EXPECT_EQ(UmbrEditArea::GetFromWindow(window), &area);
    }
    // Leaving the block destroys the area, after which the window must no longer lead to it. The
    // picture was lent to the area by reference and so is disposed of last.
    EXPECT_EQ(UmbrEditArea::GetFromWindow(window), nullptr);
    dispose_picture(doc);
}

TEST_F(EditArea, ConvertsBetweenWindowAndPicture) {
    UmbrEditArea& area = Open(300, 200);
    canvas& doc = *area.GetCanvas();
    for (const double zoom : {0.01, 0.33, 1.0, 16.0})
        for (const double degrees : {0.0, 30.0, 90.0}) {
            doc.log_zoom = 0;
            zoom_window(static_cast<Fixed>(zoom * 65536), &area, nullptr);
            rotate_page(area, degrees * M_PI / 180);
            // The scale is read back from the document because a Fixed cannot hold every zoom:
            // 0.01 * 65536 is 655.36 and is passed as 655.
            const double s = doc.zoom / 65536.0, c = std::cos(degrees * M_PI / 180), t = std::sin(degrees * M_PI / 180);
            for (const Point p : {Point{0, 0}, Point{200, 300}, Point{77, 13}}) {
                const double dx = p.h - doc.picture_centre[0] / 65536.0, dy = p.v - doc.picture_centre[1] / 65536.0;
                Point shown, back;
                area.picture_point_to_window_point(p, &shown);
                // The offset from the picture's centre is turned, scaled and added to the window's
                // centre. At 90 degrees c is 0 and t is 1, so a place 10 to the right of the
                // centre shows 10 * s above it: the page turns anticlockwise.
                EXPECT_NEAR(shown.h, s * (c * dx + t * dy) + doc.window_centre[0] / 65536.0, 1);
                EXPECT_NEAR(shown.v, s * (-t * dx + c * dy) + doc.window_centre[1] / 65536.0, 1);
                area.window_point_to_picture_point(shown, &back);
                // A window point is whole, and one window pixel spans 1 / s picture pixels, about
                // 100 at the smallest zoom. The way back can be off by that much, and by one more
                // for its own rounding.
                EXPECT_NEAR(back.h, p.h, 1 + 1 / s);
                EXPECT_NEAR(back.v, p.v, 1 + 1 / s);
            }
        }
}

// Pixels and columns are no lengths to rule by.
TEST_F(EditArea, HasRulersInTheUnitThatItsPictureWasMadeIn) {
    constexpr int16_t kPixels = 1, kInches = 2, kCentimetres = 3, kColumns = 6;
    // The first pair is spelled out because the element type is deduced from it; the braces after
    // it only follow.
    for (const auto& [unit, shown] : {std::pair(kPixels, kInches), {kCentimetres, kCentimetres}, {kColumns, kInches}}) {
        ASSERT_TRUE(new_file(100, 100, 72, unit, unit, 1, 0xFFFFFF, 0, nullptr));
        EXPECT_EQ(canvas::main_buffer->rulers->unit, shown);
    }
}

TEST_F(EditArea, HasRulersToWhoseNearestMarksGuidesSnap) {
    constexpr int16_t kPixels = 1, kCentimetres = 3;
    UmbrEditArea& area = Open(2000, 2000);
    canvas& doc = *area.GetCanvas();
    // At 254 pixels to the inch a centimetre is exactly 100 pixels, so with the origin at 10 the
    // eighth centimetre lies at 10 + 800 = 810.
    doc.resolution = 254;
    *doc.rulers = {
        .shown = true, .unit = kPixels, .origin_x = 10 * kFixedOne, .origin_y = 10 * kFixedOne, .snap = true};
    zoom_window(kFixedOne / 4, &area, nullptr);
    for (const auto& [unit, pointed, mark] : {std::array<int, 3>{kPixels, 849, 850},
                                              {kPixels, 851, 850},
                                              {kPixels, 1, 10},
                                              {kCentimetres, 809, 810},
                                              {kCentimetres, 811, 810}}) {
        doc.rulers->unit = static_cast<int16_t>(unit);
        Fixed place[2] = {pointed * kFixedOne, pointed * kFixedOne};
        snap_to_ruler_ticks(area, place);
        // The tolerance is in Fixed units: 16 / 65536 of a picture pixel.
        EXPECT_NEAR(place[0], mark * kFixedOne, 16) << unit << ' ' << pointed;
        EXPECT_EQ(place[1], place[0]);
    }
}

TEST_F(EditArea, SnapsAPlaceToALevelGuideWithoutMovingItSideways) {
    UmbrEditArea& area = Open(2480, 3508);
    canvas& doc = *area.GetCanvas();
    doc.guides->shown = doc.guides->snapping = true;
    add_guide_direct(&doc, 1754 * kFixedOne, false);
    for (const double zoom : {0.26, 0.59, 0.73}) {
        zoom_window(static_cast<Fixed>(zoom * kFixedOne), &area, nullptr);
        Point guide;
        area.picture_point_to_window_point({1754, 1000}, &guide);
        // The pointer starts 3 window pixels below the guide. Only its vertical part may change,
        // at every h, although none of these zooms maps window pixels to whole picture pixels.
        for (int16_t h = 0; h < 400; ++h) {
            Point pointed{static_cast<int16_t>(guide.v + 3), h};
            snap_to_guides(&doc, &pointed);
            EXPECT_EQ(pointed, (Point{guide.v, h})) << zoom;
        }
    }
}

TEST_F(EditArea, SnapsThePointerToWhereTheGridsLinesShow) {
    UmbrEditArea& area = Open(2480, 3508);
    const ScopedValue shown(grid_tracing, true), snaps(grid_snapping, true);
    for (const double zoom : {0.26, 0.59, 0.73}) {
        zoom_window(static_cast<Fixed>(zoom * kFixedOne), &area, nullptr);
        for (int16_t at = 0; at < 400; ++at) {
            Point pointed{at, at}, line;
            Fixed place[2];
            // One snap yields both a window point and an exact picture place. Converting the place
            // must give the very same pixel, or the pointer would rest beside the line.
            area.GetCanvas()->SnapToGrid(&pointed, place, nullptr);
            area.picture_fixed_to_window_point(place, &line);
            EXPECT_EQ(pointed, line) << zoom << ' ' << at;
        }
    }
}

TEST_F(EditArea, ScrollsToWhatAFreshRedrawShows) {
    UmbrEditArea& area = Open(700, 500);
    PaintSquares(area.GetCanvas());
    for (const bool pending : {false, true}) {
        area.Invalidate();
        // Without a pending redraw the screen is up to date before it scrolls; with one, the
        // scroll meets a window that still waits to be painted.
        if (!pending) Serve();
        area.move_window(50, 30);
        Serve();
        const std::vector<uint32_t> scrolled = Screen();
        area.Invalidate();
        Serve();
        EXPECT_EQ(scrolled, Screen()) << pending;
    }
    const long_rect before = area.GetCanvas()->viewport;
    // Scrolling far past the left edge stops at 0, a further step stays there, and the vertical
    // position is untouched.
    area.move_window(-100000, 0);
    EXPECT_EQ(area.GetCanvas()->viewport.left, 0);
    area.move_window(-50, 0);
    EXPECT_EQ(area.GetCanvas()->viewport.left, 0);
    EXPECT_EQ(area.GetCanvas()->viewport.top, before.top);
}

// Pixels are sharp only at exactly 100 %, which a turned wheel and the magnifier would miss by a hair.
TEST_F(EditArea, StopsAtFullSizeOnItsWayThroughTheZooms) {
    UmbrEditArea& area = Open(300, 200);
    // A reference, so each check below reads the zoom as the last turn left it.
    const Fixed& zoom = area.GetCanvas()->zoom;
    const auto turn = [](int notches) { HandleMouseWheel({}, 0, notches, kEventMouseWheelAxisY); };
    for (const int notches : {1, 2, 5, 17, 60})
        for (const int way : {1, -1}) {
            for (int i = 0; i < notches; ++i)
                turn(way);
            // The way back may take fewer notches than the way out, but never more, and it ends as
            // soon as full size is met.
            for (int i = 0; i < notches && zoom != kFixedOne; ++i)
                turn(-way);
            EXPECT_EQ(zoom, kFixedOne) << notches * way;
        }
    for (const double begun : {0.01, 0.47, 0.87, 0.9, 1.08, 3.0, 16.0}) {
        zoom_window(static_cast<Fixed>(begun * 65536), &area, nullptr);
        const int way = begun < 1 ? 1 : -1;
        // Steps of 10 / 9 from 0.47 would go from about 0.98 to 1.09. The turn that would cross
        // full size has to land on it exactly, and the next one moves on by a whole step.
        while ((zoom - kFixedOne) * way < 0)
            turn(way);
        EXPECT_EQ(zoom, kFixedOne) << begun;
        turn(way);
        EXPECT_NEAR(zoom, way > 0 ? kFixedOne * 10 / 9 : kFixedOne * 9 / 10, 2) << begun;
        // From 10 / 9, five notches down would reach about 0.66, yet a single event that crosses
        // full size stops there too.
        turn(-5 * way);
        EXPECT_EQ(zoom, kFixedOne) << "several notches at once";
    }
}

TEST_F(EditArea, TellsHandlesOfARectangle) {
    UmbrEditArea& area = Open(300, 200);
    // Right and bottom lie just outside a Rect, so its last pixels are 149 across and 99 down.
    // Codes 1 to 8 run clockwise from the top left corner, 9 is the inside and 0 is a miss. The
    // shift dh is in window pixels: 2 to the left is within the reach of 3, 4 is not.
    const Rect r{50, 50, 100, 150};
    const struct {
        Point picture;
        int dh;
        int16_t code;
    } cases[] = {{{50, 50}, 0, 1},  {{50, 100}, 0, 2}, {{50, 149}, 0, 3}, {{75, 149}, 0, 4}, {{99, 149}, 0, 5},
                 {{99, 100}, 0, 6}, {{99, 50}, 0, 7},  {{75, 50}, -2, 8}, {{75, 50}, -4, 0}, {{75, 100}, 0, 9}};
    for (const auto& c : cases) {
        Point p;
        area.picture_point_to_window_point(c.picture, &p);
        p.h = static_cast<int16_t>(p.h + c.dh);
        EXPECT_EQ(point_near_rect(area, p, r, 3), c.code) << c.picture.h << ' ' << c.picture.v;
    }
}

TEST_F(EditArea, KeepsTheToolThatWaits) {
    CToolSelector& tools = CToolSelector::Instance();
    auto* brush = CToolSelector::GetCurrentTool();
    EXPECT_EQ(brush->id, ToolNumber::Brush);
    // Choosing the tool already in use keeps the same object instead of making another.
    tools.SetNewTool(ToolNumber::Brush);
    EXPECT_EQ(CToolSelector::GetCurrentTool(), brush);
    tools.EnterTool(ToolNumber::Hand);
    EXPECT_EQ(CToolSelector::CurrentTool(), ToolNumber::Hand);
    tools.LeaveTool();
    EXPECT_EQ(CToolSelector::GetCurrentTool(), brush);
    // Leaving with no entered tool to leave changes nothing.
    tools.LeaveTool();
    EXPECT_EQ(CToolSelector::GetCurrentTool(), brush);
    EXPECT_EQ(CToolSelector::CreateTool(0), nullptr);
    EXPECT_EQ(CToolSelector::CreateTool(33), nullptr);
}

TEST_F(EditArea, KeepsItsCursorWhileNothingHappens) {
    const UmbrEditArea& area = Open(300, 200);
    Cursor own{};
    own.data[3] = own.mask[3] = 0x0FF0;
    SetCursor(&own);
    const std::vector<uint32_t> shown = Desktop().Cursor().pixels;
    EventRecord idle;
    area.picture_point_to_window_point({100, 150}, &idle.where);
    {
        // LocalToGlobal works from the current port, so the window's port has to be set while the
        // event's place is converted.
        const PortGuard port(GetWindowPort(area.GetWindow()));
        LocalToGlobal(&idle.where);
    }
    MainDispatcher::instance().Dispatch(idle, nullptr);
    EXPECT_EQ(Desktop().Cursor().pixels, shown);
    // The same idle event sets the cursor again once the tick of the last event has changed.
    ++idleParams.last_event_ticks;
    MainDispatcher::instance().Dispatch(idle, nullptr);
    EXPECT_NE(Desktop().Cursor().pixels, shown) << "what a command has left, while the hand rests";
}

TEST_F(EditArea, GivesReducedCopies) {
    UmbrEditArea& area = Open(300, 200, 0x123456);
    int16_t rows = 0, columns = 0;
    double scale = 0;
    // At four bytes a pixel, 150 by 100 takes 60000 bytes, which is just the limit of 300 * 200.
    // Full size would take four times that, so each side is halved.
    const PixMapHandle map = canvas_to_pixmap(area.GetCanvas(), &rows, &columns, &scale, 300 * 200);
    ASSERT_NE(map, nullptr);
    EXPECT_EQ(rows, 100);
    EXPECT_EQ(columns, 150);
    EXPECT_DOUBLE_EQ(scale, 2);
    EXPECT_EQ(*reinterpret_cast<uint32_t*>(GetPixBaseAddr(map)) & 0xFFFFFF, 0x123456u);
    free_pixmap(map);
}

TEST_F(EditArea, LeavesTheMaximisedPlaceOnlyOnPurpose) {
    UmbrDocWindow& window = *Open(300, 200).GetDocWindow();
    UmbrDocWindow::MaximizeAllWindows(true);
    Rect start;
    GetWindowBounds(window.GetWindowRef(), kWindowContentRgn, &start);
    // Moving both sides alike is a drag of the whole window; moving only the right one resizes it.
    const auto dragged = [&](int corner, int edge) {
        Rect r = start;
        r.left = static_cast<int16_t>(r.left + corner);
        r.right = static_cast<int16_t>(r.right + edge);
        return window.ConstrainBounds(start, r);
    };
    EXPECT_EQ(dragged(100, 100), start) << "by its title";
    // A change of 14 is undone and one of 15 is accepted. The accepted one ends the maximised
    // mode, so it has to come last.
    EXPECT_EQ(dragged(0, -14), start);
    EXPECT_TRUE(UmbrDocWindow::IsMaximizedMode());
    EXPECT_EQ(dragged(0, -15).right, start.right - 15);
    EXPECT_FALSE(UmbrDocWindow::IsMaximizedMode());
}
