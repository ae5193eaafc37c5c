/*
 * Draws documents into a memory port and compares the window's pixels with colours worked out
 * separately or with a second drawing. Show() makes the port and the transforms for a zoom and a
 * corner, Draw() runs draw_picture(), and Shown() and AllShown() read the result. The tests cover
 * exact pixels from 100 percent on, averages and thin lines in reduced views, turned pages, hidden
 * canvases, input that stops a redraw, and lighting of thick paint. Several draw the window whole
 * and then a part again, since a part must not change what is there.
 */
#include "Tests/Source/Document/Support.h"

#include "Platform/Events/EventQueue.h"
#include "Platform/Text/Typing.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/Display/BandPainter.h"
#include "Source/Document/Display/DepthDisplay.h"
#include "Source/Document/Display/TileRasteriser.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/Display/CanvasDisplay.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/Palettes/PaletteObject.h"
#include "Source/Text/TextLayer.h"
#include "Source/WetMedia/Impasto.h"

class DisplayTest : public DocumentTest {
protected:
    ~DisplayTest() override { DisposePort(port); }

    // A window that shows the picture point (x, y) in its corner.
    void Show(int height, int width, double zoom, double x = 0, double y = 0) {
        // The earlier port goes, and with it what was drawn, so results to be compared must be
        // copied by AllShown() first.
        DisposePort(port);
        port = NewPort(width, height);
        target = {.port = port, .image_area = {0, 0, static_cast<int16_t>(height), static_cast<int16_t>(width)}};
        canvas* doc = canvas::main_buffer;
        doc->zoom = static_cast<Fixed>(zoom * kFixedOne);
        // The transforms map the picture's centre onto the window's. With 0, 0 for the window, the
        // point (x, y) comes to its upper left corner.
        doc->window_centre[0] = doc->window_centre[1] = 0;
        doc->picture_centre[0] = static_cast<Fixed>(x * kFixedOne);
        doc->picture_centre[1] = static_cast<Fixed>(y * kFixedOne);
        // The transforms are worked out here from the zoom and the matrix, so a test that turns
        // the page sets doc->matrix before it calls Show().
        doc->transforms.Init(doc->picture_centre, doc->window_centre, doc->zoom, doc->matrix);
    }
    // True means that input stopped the drawing; pending then receives what is left out. The
    // rectangle is in document coordinates, and null stands for the whole window.
    bool Draw(RgnHandle pending = nullptr, const Rect* r = nullptr) {
        return draw_picture(canvas::main_buffer, target, r, pending);
    }
    // Rows may be longer in memory than the window is wide, so the port's own row length counts.
    uint32_t Shown(int row, int col) const { return PortPixels(port)[row * PortRowWords(port) + col] & 0xFFFFFF; }
    std::vector<uint32_t> AllShown() const {
        std::vector<uint32_t> pixels;
        for (int y = 0; y < target.image_area.bottom; ++y)
            for (int x = 0; x < target.image_area.right; ++x)
                pixels.push_back(Shown(y, x));
        return pixels;
    }

    // relief gets plane coordinates, unlike the color of Paint(), which gets those of the
    // document; for the page itself they are the same.
    template <typename Relief>
    static void Raise(picture* p, Relief relief) {
        ASSERT_TRUE(create_impasto_db(p));
        std::vector<uint32_t> row(p->width);
        for (int y = 0; y < p->height; ++y) {
            for (int x = 0; x < p->width; ++x)
                row[x] = 0x8000 + relief(x, y);
            p->depth_plane->pb_put(y, 0, p->width, row.data());
        }
    }

    // Colours that tell every pixel from its neighbours.
    static uint32_t Color(int x, int y) { return (x * 40503u ^ y * 30011u ^ (x * y) << 3) & 0xFFFFFF; }

    CGrafPtr port = nullptr;
    DisplayTarget target;
};

TEST_F(DisplayTest, ShowsEveryPixelFrom100PercentOn) {
    canvas* doc = Open(600, 500);
    Paint(doc, doc->bounds, Color);
    for (int i = 0; i < 5; ++i) {
        // The layers start at -60, 20, 100, 180 and 260, so the first one hangs over the page's
        // corner and neighbours overlap.
        const auto at = static_cast<int16_t>(80 * i - 60);
        layer* item = AddLayer({at, at, static_cast<int16_t>(at + 250), static_cast<int16_t>(at + 300)}, 0xFF000000);
        // x * y spreads the transparency over the full range from covering to clear.
        Paint(item, item->bounds, [](int x, int y) { return Color(y, x) | (x * y & 255u) << 24; });
        item->method = static_cast<int16_t>(i * 5);
        item->opacity = 50000;
    }
    std::vector<uint32_t> row(480);
    for (const int zoom : {1, 2, 4}) {
        Show(550, 480, zoom, 37, 20);
        EXPECT_FALSE(Draw());
        for (int y = 0; y < 550; ++y) {
            // Reads 480 pixels from column 37, up to 517 and thus past the page's width of 500. At
            // zoom 2, window column 10 shows picture column 37 + 5 = 42.
            pb_get_composited_extended(doc, static_cast<int16_t>(y / zoom + 20), 37, 480, row.data());
            for (int x = 0; x < 480; ++x)
                ASSERT_EQ(Shown(y, x), row[x / zoom] & 0xFFFFFF) << x << " " << y;
        }
    }
}

TEST_F(DisplayTest, AveragesWhenZoomedOut) {
    canvas* doc = Open(600, 700);
    Paint(doc, doc->bounds, Color);
    for (const int block : {2, 4, 5}) {
        Show(600 / block, 700 / block, 1.0 / block);
        Draw();
        for (int y = 0; y < 600 / block; ++y) {
            for (int x = 0; x < 700 / block; ++x) {
                uint32_t mean = 0;
                for (int shift = 0; shift < 24; shift += 8) {
                    uint32_t sum = 0;
                    // Goes through one block: with block 2, window pixel (3, 1) averages columns 6
                    // and 7 of rows 2 and 3. The division below rounds down, and the display must
                    // do the same, as the comparison is exact.
                    for (int i = 0; i < block * block; ++i)
                        sum += Color(x * block + i % block, y * block + i / block) >> shift & 255;
                    mean |= sum / (block * block) << shift;
                }
                ASSERT_EQ(Shown(y, x), mean) << block << ": " << x << " " << y;
            }
        }
    }
}

TEST_F(DisplayTest, LayersHaveNoSeamsAtAnyZoom) {
    canvas* doc = Open(1500, 1500);
    Paint(doc, doc->bounds, [](int, int) { return 0xFFFFFFu; });
    // Half-clear black shows seams: where pieces of the layer overlap the result gets darker,
    // where they leave a gap it gets lighter.
    AddLayer(doc->bounds, 0x80000000);
    for (const double zoom : {0.95, 0.9, 0.8, 0.75, 2 / 3.0, 0.6, 0.5, 0.45, 1 / 3.0, 0.3, 0.25}) {
        for (const double corner : {10.0, 20.5, 30.0}) {
            // At zoom 0.25 the window covers 1200 pixels, from 30 to 1230 at most, so the page
            // fills it and one colour is right everywhere.
            Show(300, 300, zoom, corner, corner);
            Draw();
            const std::vector<uint32_t> shown = AllShown();
            EXPECT_EQ(std::ranges::count(shown, shown[0]), std::ssize(shown)) << zoom << " from " << corner;
        }
    }
}

TEST_F(DisplayTest, SlantedEdgesHaveNoStepsInReducedViews) {
    canvas* doc = Open(450, 450);
    const auto grey = [](int x, int y) { return 5 * x > 2 * y ? 255u : 0u; };
    // Averages over the exact square, where pixels cut by its edge count by the part inside. From
    // left = 1.333 with side 1.333, pixels 1 and 2 weigh 0.667 each. Left and top may not be
    // negative, since the casts round towards 0.
    const auto mean_under = [&](double left, double top, double side) {
        double sum = 0;
        for (int y = static_cast<int>(top); y < top + side; ++y)
            for (int x = static_cast<int>(left); x < left + side; ++x)
                sum += grey(x, y) * (std::min(x + 1.0, left + side) - std::max<double>(x, left)) *
                       (std::min(y + 1.0, top + side) - std::max<double>(y, top));
        return sum / (side * side);
    };
    for (const bool turned : {false, true}) {
        const Fixed quarter[4] = {0, kFixedOne, -kFixedOne, 0};
        if (turned) std::copy_n(quarter, 4, doc->matrix);
        // On the turned page picture pixel (449, 0) comes to the window's corner, so the pattern
        // is painted turned the other way and the window shows the same slope in both rounds.
        Paint(doc, doc->bounds, [&](int x, int y) { return (turned ? grey(y, 449 - x) : grey(x, y)) * 0x010101; });
        for (const double zoom : {0.01, 0.23, 0.35, 0.45, 0.51, 0.616, 0.75, 0.95}) {
            // Keeps the window within the page: at zoom 0.01 it is 4 pixels wide, which cover 400
            // of the 450.
            const int side = std::min(100, static_cast<int>(450 * zoom));
            Show(side, side, zoom, turned ? 450 : 0);
            Draw();
            for (int y = 0; y < side; ++y)
                for (int x = 0; x < side; ++x)
                    ASSERT_NEAR(Shown(y, x) & 255, mean_under(x / zoom, y / zoom, 1 / zoom), zoom < 0.5 ? 64 : 4)
                        << zoom << turned; // blocks are mixed whole
        }
    }
}

TEST_F(DisplayTest, SlightlyReducedViewsSkipNoThinLine) {
    canvas* doc = Open(600, 600);
    Paint(doc, doc->bounds, [](int, int) { return 0xFFFFFFu; });
    layer* item = AddLayer(doc->bounds, 0xFF000000);
    Paint(item, doc->bounds, [](int x, int) { return x % 10 == 5 ? 0u : 0xFF000000u; });
    for (const double zoom : {0.68, 0.75, 0.9}) {
        Show(300, 300, zoom);
        Draw();
        const std::vector<uint32_t> whole = AllShown();
        for (int x = 5; x * zoom < 290; x += 10) {
            // Adds up the darkness in five columns around the line. A black line holds 255 * 0.68
            // = 173 at the smallest zoom when nothing is lost, and neighbouring lines are 6.8
            // columns away, so a sum above 120 comes from this line.
            const auto at = static_cast<int>(x * zoom);
            uint32_t paint = 0;
            for (int i = std::max(at - 2, 0); i <= at + 2; ++i)
                paint += 255 - (whole[static_cast<size_t>(i)] & 255);
            EXPECT_GT(paint, 120u) << zoom << ": " << x;
        }
        // Drawing a part again must meet the same source pixels as the whole, or its edges would
        // show.
        const Rect part{61, 87, 122, 201};
        Draw(nullptr, &part);
        EXPECT_EQ(AllShown(), whole) << zoom;
    }
}

TEST_F(DisplayTest, ReducedViewsSkipNoThinLine) {
    canvas* doc = Open(40, 900);
    for (const double zoom : {0.3, 0.35, 0.45, 0.55, 0.6, 0.65}) {
        // Sixty neighbouring positions let the line fall at different places between the columns
        // that the view samples.
        for (int line = 200; line < 260; ++line) {
            Paint(doc, doc->bounds, [line](int x, int) { return x == line ? 0u : 0xFFFFFFu; });
            Show(10, 250, zoom);
            Draw();
            uint32_t paint = 0;
            for (int x = 0; x < 250; ++x)
                paint += 255 - (Shown(3, x) & 255);
            // A third of the darkness that an exact average would leave, 255 * zoom.
            EXPECT_GT(paint, 255 * zoom / 3) << zoom << ": " << line;
        }
    }
}

TEST_F(DisplayTest, SlightlyReducedViewsSkipNoThinLineWhereTilesMeet) {
    canvas* doc = Open(20, 600);
    // The last column of one tile and the first of the next.
    for (const int line : {kTileSide - 1, kTileSide}) {
        Paint(doc, doc->bounds, [line](int x, int) { return x == line ? 0u : 0xFFFFFFu; });
        // Moves the view in tenths of a pixel, so the border of the tiles falls at different
        // places within a window pixel.
        for (double corner = 0; corner < 1.5; corner += 0.1) {
            Show(10, 300, 0.68, corner);
            Draw();
            uint32_t paint = 0;
            for (int x = 0; x < 300; ++x)
                paint += 255 - (Shown(3, x) & 255);
            EXPECT_GT(paint, 120u) << line << " from " << corner;
        }
    }
}

TEST_F(DisplayTest, SlightlyReducedViewsShowNotWhereTilesMeet) {
    canvas* doc = Open(700, 700);
    const auto line = [](int x, int y) { return std::abs(x - y) < 3 ? 0u : 0xFFFFFFu; };
    layer* item = AddLayer({31, 47, 631, 647}, 0xFF000000); // with tiles that meet elsewhere
    for (const double zoom : {0.55, 0.68, 0.9}) {
        // At zoom 0.55 the view ends at 50 + 545 = 595, within the layer, so page and layer can
        // both carry the whole line.
        Show(300, 300, zoom, 50, 50);
        Paint(doc, doc->bounds, line);
        Paint(item, item->bounds, [](int, int) { return 0xFF000000u; });
        Draw();
        // First the line lies on the page under a clear layer, then on the layer over a white
        // page. The tiles of the two meet at different places, so equal pictures show that the
        // borders leave no mark.
        const std::vector<uint32_t> shown = AllShown();
        Paint(doc, doc->bounds, [](int, int) { return 0xFFFFFFu; });
        Paint(item, item->bounds, line);
        Draw();
        EXPECT_EQ(AllShown(), shown) << zoom;
    }
}

// Its squares are those of the window, whatever lies on them.
TEST_F(DisplayTest, AHiddenCanvasShowsSquaresOfOneSize) {
    canvas* doc = Open(600, 600);
    doc->flags |= kCruiserHidden;
    AddLayer({0, 0, 600, 200}, 0x800000FF);
    for (const double zoom : {0.5, 0.7, 0.9, 1.0}) {
        Show(250, 250, zoom);
        Draw();
        const auto edge = static_cast<int>(200 * zoom);
        for (const int x : {20, edge - 20}) {
            // A square is 8 window pixels high at each of these zooms: row 7 is like row 0, row 8
            // differs, and row 16 is like row 0 again. The columns lie near both ends of the
            // half-clear layer.
            EXPECT_EQ(Shown(7, x), Shown(0, x)) << zoom;
            EXPECT_NE(Shown(8, x), Shown(0, x)) << zoom;
            EXPECT_EQ(Shown(16, x), Shown(0, x)) << zoom;
        }
    }
}

TEST_F(DisplayTest, TheSquaresOfAHiddenCanvasEndWithThePage) {
    canvas* doc = Open(300, 400);
    Paint(doc, doc->bounds, [](int, int) { return 0xFFFFFFu; });
    const auto page_pixels = [&] {
        Draw();
        // Counts the white page and the squares with one test, so one of the two square colours
        // has to be white.
        return std::ranges::count_if(AllShown(), [](uint32_t p) { return p == kSquares[0] || p == kSquares[1]; });
    };
    // The factors 4/5 and 3/5 turn the page without changing its size.
    const Fixed turned[4] = {kFixedOne * 4 / 5, kFixedOne * 3 / 5, -kFixedOne * 3 / 5, kFixedOne * 4 / 5};
    for (const bool is_turned : {false, true}) {
        if (is_turned) std::copy_n(turned, 4, doc->matrix);
        doc->flags &= ~kCruiserHidden;
        Show(600, 600, 1, -100, -100);
        const auto in_sight = page_pixels();
        doc->flags |= kCruiserHidden;
        Show(600, 600, 1, -100, -100);
        // On a turned page pixels along the edge are mixed and match neither colour, so the counts
        // may differ by 50.
        EXPECT_NEAR(page_pixels(), in_sight, is_turned ? 50 : 0);
    }
}

TEST_F(DisplayTest, APartThatBeginsWhereTilesMeetIsWhole) {
    canvas* doc = Open(600, 600);
    Paint(doc, doc->bounds, [](int, int) { return 0xFFFFFFu; });
    constexpr double kTrace = 5 / 65536.0;
    // Picture column 240 falls at (240 - 40) / 2 = 100 plus a tiny fraction. The part drawn below
    // begins there, and window pixel 100 must still come out whole.
    Show(200, 200, 0.5, 40 - kTrace, 40 - kTrace);
    Draw();
    const std::vector<uint32_t> shown = AllShown();
    constexpr Rect kSecondTile{240, 240, 480, 480};
    Draw(nullptr, &kSecondTile);
    EXPECT_EQ(AllShown(), shown);
}

TEST_F(DisplayTest, LayersCoverTheReducedPageToItsEdge) {
    canvas* doc = Open(400, 500); // both end within blocks of three
    Paint(doc, doc->bounds, [](int, int) { return 0xFFFFFFu; });
    AddLayer(doc->bounds, 0);
    for (const double zoom : {0.836, 2 / 3.0, 0.531, 1 / 3.0, 1 / 6.0}) {
        // Rounding up gives the window a last row and column that the page covers in part: 400 / 3
        // needs 134 rows, the last with a single picture row. The layer's black must reach there
        // without white shining through.
        Show(static_cast<int>(std::ceil(400 * zoom)), static_cast<int>(std::ceil(500 * zoom)), zoom);
        Draw();
        const std::vector<uint32_t> shown = AllShown();
        EXPECT_EQ(std::ranges::count(shown, 0u), std::ssize(shown)) << zoom;
    }
}

TEST_F(DisplayTest, ClearPixelsDoNotTintAverages) {
    canvas* doc = Open(120, 120);
    Paint(doc, doc->bounds, [](int, int) { return 0u; });
    layer* item = AddLayer(doc->bounds, 0xFF000000);
    // Covering red alternates with clear green. Averaged without regard to transparency, the green
    // would come in at half strength; weighted by it, half red over black remains.
    Paint(item, item->bounds, [](int x, int y) { return (x + y) % 2 ? 0x00FF0000 : 0xFF00FF00; });
    for (const double zoom : {43691 / 65536.0, 0.6, 0.5, 0.25}) { // two thirds are rounded up
        Show(20, 20, zoom, 12, 12);
        Draw();
        for (const uint32_t pixel : AllShown()) {
            ASSERT_EQ(pixel & 0xFFFF, 0u) << zoom;
            ASSERT_NEAR(pixel >> 16, 0x80, 16) << zoom; // a pixel may cover more of the one than of the other
        }
    }
}

TEST_F(DisplayTest, OnionSkinsKeepWetPaint) {
    canvas* doc = Open(20, 20);
    doc->digital_wet = new DigitalWet(doc, 153);
    const uint32_t wet = 0x410000FF;
    doc->digital_wet_plane->pb_put(5, 5, 1, &wet);
    multiframe_file movie;
    movie.sheets[0] = make_picture_scrap(20, 20, 0xFFFFFF);
    doc->frame_stack = &movie;
    clone_tracing = true;
    Show(20, 20, 1);
    Draw();
    clone_tracing = false;
    // movie lives on the stack, so the document must let go of it before the test ends.
    doc->frame_stack = nullptr;
    // The wet paint is blue, so where it shows through the white sheet there is less red than
    // beside it.
    EXPECT_LT(Shown(5, 5) >> 16, Shown(5, 9) >> 16);
}

TEST_F(DisplayTest, TurnsThePage) {
    canvas* doc = Open(300, 400);
    Paint(doc, doc->bounds, Color);
    Fixed quarter[4] = {0, kFixedOne, -kFixedOne, 0};
    std::copy_n(quarter, 4, doc->matrix);
    Show(400, 300, 1, 400, 0);
    Draw();
    const Fixed corner[2] = {};
    Point origin;
    doc->_picture_fixed_to_window_point(corner, &origin);
    int compared = 0;
    for (int y = 1; y < 299; ++y) {
        for (int x = 1; x < 399; ++x) {
            const Fixed from[2] = {x * kFixedOne, y * kFixedOne};
            Point to;
            doc->_picture_fixed_to_window_point(from, &to);
            // Points outside the window are passed over, which is why they are counted: without
            // the check below, a wrong transform that throws the page out of sight would pass.
            if (to.h < 0 || to.v < 0 || to.h >= 300 || to.v >= 400) continue;
            ++compared;
            ASSERT_EQ(Shown(to.v, to.h), Color(x, y)) << x << " " << y;
        }
    }
    EXPECT_GT(compared, 100000);
}

TEST_F(DisplayTest, EdgesOnATurnedPageAreSmoothWhateverPartIsDrawn) {
    canvas* doc = Open(500, 500);
    const auto half = [](int x, int) { return x < 250 ? 0u : 0xFFFFFFu; };
    Paint(doc, doc->bounds, half);
    layer* item = AddLayer({0, 0, 500, 500}, 0xFF000000);
    // Below row 250 the left half is covering red and the right half clear green. Black, red and
    // white then meet at edges, while the green should not be seen.
    Paint(item, {250, 0, 500, 500}, [](int x, int) { return x < 250 ? 0x00FF0000u : 0xFF00FF00u; });
    constexpr double kAngle = 0.3;
    const auto fixed = [](double value) { return static_cast<Fixed>(value * kFixedOne); };
    const Fixed turned[4] = {fixed(std::cos(kAngle)), fixed(std::sin(kAngle)), fixed(-std::sin(kAngle)),
                             fixed(std::cos(kAngle))};
    std::copy_n(turned, 4, doc->matrix);
    Show(400, 400, 1, 250, 60);
    Draw();
    const std::vector<uint32_t> whole = AllShown();
    // Looks at blue, which is 0 in black and red and 255 in white, so values in between are found
    // along both kinds of edge.
    const auto is_mixed = [](uint32_t p) { return (p & 255) > 40 && (p & 255) < 215; };
    EXPECT_GT(std::ranges::count_if(whole, is_mixed), 300);
    // Clear paint has no colour of its own.
    EXPECT_TRUE(std::ranges::none_of(whole, [](uint32_t p) { return (p >> 8 & 255) > (p & 255) + 2; }));
    // The smoothing at the rim of a part needs the pixels beyond it; taken from the part alone,
    // the rim would differ from the whole drawing.
    for (const Rect part : {Rect{200, 190, 283, 301}, Rect{61, 240, 122, 257}}) {
        Draw(nullptr, &part);
        EXPECT_EQ(AllShown(), whole);
    }
}

TEST_F(DisplayTest, ThePointerFindsWholePixelsWhereTheWindowHasAnOddSize) {
    canvas* doc = Open(30, 40);
    // A window 71 pixels wide has its middle at 35.5. Taken plainly, column 80 would give 80 -
    // 35.5 - 40 = 4.5, half a pixel off the grid on which the picture is shown.
    const Fixed window_centre[2] = {kFixedOne * 71 / 2, kFixedOne * 20}, picture_centre[2] = {-40 * kFixedOne, 0};
    doc->transforms.Init(picture_centre, window_centre, kFixedOne, doc->matrix);
    Fixed place[2];
    doc->_window_point_to_picture_fixed({20, 80}, place);
    EXPECT_EQ(place[0] & 0xFFFF, 0);
}

TEST_F(DisplayTest, ZoomedInWindowsAreWideAndFarAway) {
    canvas* doc = Open(100, 4000);
    Paint(doc, doc->bounds, Color);
    AddLayer({0, 0, 100, 4000}, 0xFF000000);
    Show(60, 3840, 12, 3690, 2);
    Draw();
    EXPECT_EQ(Shown(0, 0), Color(3690, 2));
    // The last column, 3999, is 309 columns from the corner and takes 12 window pixels, so 309 *
    // 12 + 6 is its middle; one column on, the page has ended.
    EXPECT_EQ(Shown(18, 309 * 12 + 6), Color(3999, 3));
    EXPECT_EQ(Shown(18, 310 * 12 + 6), window_background_color);

    // The whole picture reaches from far left of the window to far right.
    Show(60, 100, 12, 2000, 2);
    const Rect everything = doc->bounds;
    Draw(nullptr, &everything);
    EXPECT_EQ(Shown(30, 99), Color(2008, 4));
}

// Input that arrives while the layer is drawn.
struct InterruptingText : CText {
    using CText::CText;
    int draws_before = 0;

    // Draws nothing but posts a key press when the count reaches 0, that is after draws_before
    // calls. A start at -1 counts on downwards and never posts.
    void Render(const DTAffine2D&, uint32_t*, int32_t, int32_t, const Rect*) override {
        if (draws_before-- == 0) PostEvent(keyDown, 'a');
    }
};

TEST_F(DisplayTest, LosesNoSpaceThatIsTypedMeanwhile) {
    for (const bool typing : {true, false}) {
        SetDocumentTyping({.caret = [typing](Rect*) { return typing; }, .refuse = {}});
        PostEvent(keyDown, ' ');
        // While text is typed, the space stops the view and stays in the queue for the text.
        // Otherwise it does not stop the view and is taken out, so the queue is empty afterwards.
        EXPECT_EQ(test_view_abort(), typing);
        EventRecord event;
        EXPECT_EQ(GetNextEvent(keyDownMask, &event), typing);
    }
    SetDocumentTyping({});
}

TEST_F(DisplayTest, GoesOnWhereInputStoppedIt) {
    canvas* doc = Open(900, 1500);
    Paint(doc, doc->bounds, Color);
    auto* item = new text_cruiser;
    auto* text = new InterruptingText(item, doc->resolution);
    // The text covers the whole document, so Render() is called wherever a piece of the window is
    // drawn.
    item->bounds = doc->bounds;
    item->text = text;
    insqueue(doc->children.prev, item);
    AddLayer({100, 100, 800, 1400}, 0x80123456);

    Show(900, 1500, 1);
    text->draws_before = -1;
    ASSERT_FALSE(Draw());
    const std::vector<uint32_t> undisturbed = AllShown();

    for (int stop = 0; stop < 4; ++stop) {
        Show(900, 1500, 1);
        text->draws_before = stop;
        Region pending;
        ASSERT_TRUE(Draw(&pending));
        const Rect left_out = pending.bounds(); // above or below, as the redraw begins at either end
        EXPECT_TRUE(left_out.top == 0 || left_out.bottom == 900);
        // With stop = 0 the key comes at the first call, before a piece is finished, so the full
        // height of 900 is left. Later stops leave less.
        EXPECT_EQ(RectHeightOf(left_out) < 900, stop > 0);
        EventRecord event;
        // Empties the queue, or the same key would stop the drawing of the rest as well.
        while (GetNextEvent(keyDownMask, &event)) {
        }
        // At 100 percent from corner 0, 0 window and document coordinates agree, so what was left
        // out can be handed over as it is.
        for (const Rect& left : std::vector<Rect>(pending.rects().begin(), pending.rects().end())) {
            Region rest;
            EXPECT_FALSE(Draw(&rest, &left));
        }
        EXPECT_EQ(AllShown(), undisturbed);
    }
}

TEST_F(DisplayTest, TouchesOnlyTheTilesItNeeds) {
    canvas* doc = Open(900, 1500);
    Paint(doc, doc->bounds, Color);
    AddLayer({0, 0, 900, 1500}, 0x80123456);
    AddLayer({0, 0, 100, 100}, 0x80123456);
    Show(900, 1500, 1);
    Draw();
    const Rect dab{300, 300, 310, 310};
    // The counter moves on when a tile is used, so the difference tells how many were touched. The
    // small layer ends at 100 and must not add to it.
    const uint64_t before = ITile::LRU;
    Draw(nullptr, &dab);
    EXPECT_EQ(ITile::LRU - before, 2u) << "one of the page, one of the layer";
}

TEST_F(DisplayTest, LightingHasNoSeams) {
    canvas* doc = Open(200, 300, 0x808080);
    Raise(doc, [this](int, int) { return random() % 1000; });
    lighting_of(doc);
    for (const double zoom : {1.0, 0.75, 0.3}) {
        Show(200, 300, zoom);
        const Rect band{0, 0, 200, 300};
        std::vector<uint32_t> expected;
        // The band has 200 * 300 = 60000 pixels. The first size holds them at once and gives the
        // expected picture; the smaller ones force the lighting to work in pieces, whose borders
        // must not show.
        for (const int scratch : {100000, 9000, 1000}) {
            std::vector<uint32_t> pixels(60000, 0x808080), depth(scratch);
            EXPECT_FALSE(light_band(doc, pixels.data(), band, doc->transforms, depth.data(), scratch, false));
            if (expected.empty()) expected = pixels;
            EXPECT_EQ(pixels, expected) << zoom << " " << scratch;
        }
        // At zoom 0.75 the page covers 225 * 150 = 33750 pixels, of which more than 28125 must
        // have changed; otherwise an effect that does nothing would pass.
        EXPECT_GT(std::ranges::count_if(expected, [](uint32_t p) { return p != 0x808080; }), 50000 * zoom * zoom);
    }
}

TEST_F(DisplayTest, FineRidgesStayWholeInReducedViews) {
    canvas* doc = Open(240, 480, 0x808080);
    // The height depends on x + y alone, so ridges run slantwise, 3 pixels apart. Going one up and
    // one to the right stays on the same ridge, which is why the loop below expects nearly the
    // same light there.
    Raise(doc, [](int x, int y) { return (x + y) % 3 * 90; });
    lighting_of(doc);
    doc->impasto_shown = true;
    const auto light_at = [this](int y, int x) { return static_cast<int>(Shown(y, x) & 255); };
    for (const double zoom : {0.9, 0.75}) {
        Show(static_cast<int>(240 * zoom), static_cast<int>(480 * zoom), zoom);
        Draw();
        for (int y = 2; y < 240 * zoom - 1; ++y)
            for (int x = 1; x < 480 * zoom - 2; ++x)
                ASSERT_NEAR(light_at(y, x), light_at(y - 1, x + 1), 12) << zoom << ": " << x << " " << y;
    }
}

TEST_F(DisplayTest, ThickPaintLooksTheSameInTheWindowAndInFiles) {
    canvas* doc = Open(60, 80, 0x808080);
    const auto add_relief = [this](picture* p) { Raise(p, [this](int, int) { return random() % 100; }); };
    add_relief(doc);
    AddLayer({5, 5, 40, 30}, 0x00C04020);
    AddLayer({30, 10, 50, 60}, 0x8020C040)->opacity = 40000;
    layer* raised = AddLayer({10, 25, 55, 75}, 0x000040C0);
    add_relief(raised);
    // The raised layer adds its relief to what lies below, and its mask leaves only part of it to
    // be seen, so lighting, layer order and mask have to work together in both ways of drawing.
    raised->depth_method = Renderer::kAddDepth;
    ASSERT_TRUE(new_layer_mask(raised, {10, 25, 30, 50}, 255)); // the rest is hidden
    lighting_of(doc);
    doc->impasto_shown = true;
    Show(60, 80, 1);
    ASSERT_FALSE(Draw());

    composite_start();
    std::vector<uint32_t> row(80);
    for (int16_t y = 0; y < 60; ++y) {
        // Reads the document row by row through the compositor. Window and compositor may round
        // differently, hence one level of tolerance in each channel.
        pb_get_composited(doc, y, 0, 80, row.data(), false);
        for (int x = 0; x < 80; ++x)
            for (int shift : {0, 8, 16})
                ASSERT_NEAR(Shown(y, x) >> shift & 255, row[x] >> shift & 255, 1) << x << " " << y;
    }
}
