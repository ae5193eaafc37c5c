/*
 * Runs the commands that resize, turn, flip, distort, trim and place pictures, and checks that
 * pixels, bounds, masks and channels come out together. Most tests open a document, paint a
 * pattern whose value follows from x and y, run one command and look the pattern up at its new
 * place. Document positions become plane positions by subtracting offset_v and offset_h, which
 * must be read after the command because it may change them. Several tests then undo or redo, or
 * compare the newest undo step, to see that a command leaves one step or, when it fails or is
 * stopped, none.
 */
#include "Source/CanvasOps/Scale.h"

#include "Platform/Basics/Text.h"
#include "Platform/Events/EventQueue.h"
#include "Source/CanvasOps/CanvasSize.h"
#include "Source/CanvasOps/Distort.h"
#include "Source/CanvasOps/Flip.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Place.h"
#include "Source/CanvasOps/Rotate.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Colour/ColourState.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Tests/Source/Document/Support.h"

#include <csignal>
#include <sys/resource.h>

namespace {

// The tile manager gets its temporary file here, before a test body opens a document.
class NewPicturesTest : public DocumentTest {
protected:
    NewPicturesTest() {
        ITileManager::instance()->open_temp_file();
        redo_max_undo_vector(5);
    }
};

TEST_F(NewPicturesTest, ResizingTakesChannelsAndLayerMasksAlong) {
    canvas* doc = Open(60, 100);
    layer* item = AddLayer({10, 20, 30, 60}, 0xE01D2D);
    ASSERT_TRUE(new_layer_mask(item, {10, 20, 30, 60}, 200));
    user_mask* channel = new_user_mask(doc, doc, PStr("Sky"));
    ASSERT_TRUE(channel);
    // Only the right half, columns 50 to 99, is set to 90, so after halving the border lies at
    // column 25. The checks at columns 20 and 30 keep clear of the blended pixels beside it.
    const std::vector<uint8_t> bright(50, 90);
    for (int y = 0; y < 60; ++y)
        channel->pixels->pb_put_mask_packed(y, 50, 50, bright.data());
    const Rect mask = item->layer_mask->GetFullRect();

    ASSERT_TRUE(resize_the_image(0.5));
    EXPECT_EQ(doc->bounds, (Rect{0, 0, 30, 50}));
    EXPECT_EQ(item->bounds, (Rect{5, 10, 15, 30}));
    EXPECT_EQ(channel->pixels->GetMaskPixel(20, 20) >> 24, 0u);
    EXPECT_EQ(channel->pixels->GetMaskPixel(20, 30) >> 24, 90u);
    // The mask has a rectangle of its own that changes with the resize, so it is fetched again
    // before a document position is turned into one of the mask.
    const Rect half = item->layer_mask->GetFullRect();
    EXPECT_EQ(item->layer_mask->pixels->GetMaskPixel(10 - half.top, 20 - half.left) >> 24, 200u);

    undo(false);
    EXPECT_EQ(doc->bounds, (Rect{0, 0, 60, 100}));
    EXPECT_EQ(item->bounds, (Rect{10, 20, 30, 60}));
    EXPECT_EQ(item->layer_mask->GetFullRect(), mask);
    EXPECT_EQ(channel->pixels->GetMaskPixel(40, 60) >> 24, 90u);
}

TEST_F(NewPicturesTest, MasksAndChannelsStayWithTheirPixels) {
    // One shade for pictures and masks alike, so they can be compared after a command without
    // knowing where each pixel went. On the page it reaches at most 5 * 29 + 3 * 30 = 235; the
    // clamp matters just for mask pixels beyond the page.
    const auto shade = [](int x, int y) { return static_cast<uint8_t>(std::clamp(5 * x + 3 * y, 0, 255)); };
    const auto shadeMask = [&](user_mask& mask, const Rect& extent) {
        std::vector<uint8_t> row(RectWidthOf(extent));
        for (int y = extent.top; y < extent.bottom; ++y) {
            for (int x = extent.left; x < extent.right; ++x)
                row[x - extent.left] = shade(x, y);
            mask.pixels->pb_put_mask_packed(y - extent.top, 0, RectWidthOf(extent), row.data());
        }
    };
    // Compares the picture's lowest colour byte with the mask's value, which sits in the top byte
    // of its entry. A quarter is cut off at each side, since near the edges the picture may be
    // blended with what lies outside it. The leeway of 2 is for rounding in two separate
    // resamplings.
    const auto expectSame = [](const picture& p, const user_mask& mask, const Rect& extent) {
        Rect middle = p.bounds;
        InsetRect(&middle, RectWidthOf(middle) / 4, RectHeightOf(middle) / 4);
        for (int y = middle.top; y < middle.bottom; ++y)
            for (int x = middle.left; x < middle.right; ++x)
                ASSERT_NEAR(p.color_plane->GetPixel(y - p.offset_v, x - p.offset_h) & 255,
                            mask.pixels->GetMaskPixel(y - extent.top, x - extent.left) >> 24, 2)
                    << x << ' ' << y;
    };
    // The corners given to perform_distort() are x, y pairs, clockwise from the top left. The
    // scales are percentages for a layer but plain factors for the whole page.
    const std::pair<const char*, std::function<void()>> commands[] = {
        {"turn left", [] { perform_rotate(90); }},
        {"turn right", [] { perform_rotate(-90); }},
        {"turn", [] { perform_rotate(20); }},
        {"reduce", [] { perform_scale(63, 63); }},
        {"enlarge", [] { perform_scale(330, 170); }},
        {"flip", do_flip_horizontal},
        {"distort",
         [] {
             perform_distort({{{0, 0}, {30, 5}, {36, 24}, {5, 20}}}, false);
         }},
        {"turn page left", [] { do_rotate_document(90); }},
        {"turn page", [] { do_rotate_document(15); }},
        {"reduce page", [] { resize_the_image(0.69); }},
        {"enlarge page", [] { resize_the_image(1.7); }},
        {"flip page", do_flip_canvas_vertical},
        {"flip canvas", [] {
             // Without a current layer the flip acts on the canvas itself.
             set_floating_picture(canvas::main_buffer, nullptr);
             do_flip_vertical();
         }}};
    for (const auto& [title, command] : commands) {
        SCOPED_TRACE(title);
        // The sides differ by one and one of them is odd, so a swapped width and height or a
        // centre rounded the wrong way shows.
        canvas* doc = Open(31, 30);
        layer* item = AddLayer({5, 4, 24, 26}, 0);
        for (picture* p : std::initializer_list<picture*>{doc, item})
            Paint(p, p->bounds, shade);
        ASSERT_TRUE(new_layer_mask(item, doc->bounds, 255));
        user_mask *ofLayer = new_user_mask(doc, item, PStr("Shade")), *ofPage = new_user_mask(doc, doc, PStr("Shade"));
        shadeMask(*item->layer_mask, item->layer_mask->GetFullRect());
        // A layer's channel lies over the layer's whole plane, while the layer mask has its own
        // rectangle and the page's channel covers the page. All three are worked out again after
        // the command.
        shadeMask(*ofLayer, document_rect(*item, item->whole()));
        shadeMask(*ofPage, doc->bounds);
        set_floating_picture(doc, item);

        command();
        expectSame(*item, *item->layer_mask, item->layer_mask->GetFullRect());
        expectSame(*item, *ofLayer, document_rect(*item, item->whole()));
        expectSame(*doc, *ofPage, doc->bounds);
        undo(false);
        // Row 30 is the last of the 31, and its shade in column 0 is 3 * 30 = 90. A page left on
        // its side would have 30 rows and lack it.
        EXPECT_EQ(ofPage->pixels->GetMaskPixel(30, 0) >> 24, shade(0, 30));
        EXPECT_EQ(item->layer_mask->pixels->GetMaskPixel(30, 0) >> 24, shade(0, 30));
    }
}

TEST_F(NewPicturesTest, LayersLieOnOneAnotherAsBeforeAfterAQuarterTurn) {
    canvas* doc = Open(60, 100);
    // One is 40 by 11 and the other 10 by 41. With one odd and one even side, a quarter turn about
    // the centre lands on half pixels, so both must be rounded the same way or they slip against
    // each other by a pixel.
    layer *wide = AddLayer({20, 10, 31, 50}, 0x20A040), *tall = AddLayer({10, 30, 51, 40}, 0xE01D2D);
    for (layer* item : {wide, tall})
        Fill(item, {25, 33, 26, 34}, 0x123456);
    set_floating_picture(doc, wide);
    // The turn has to take along the selected layer as well as the current one.
    tall->selected = true;
    // Finds the marked pixel in document coordinates; 0, 0 means that it is gone. Two lost marks
    // would agree with each other, which is why the last checks name the exact place.
    const auto marked = [](const layer* item) {
        for (int y = item->bounds.top; y < item->bounds.bottom; ++y)
            for (int x = item->bounds.left; x < item->bounds.right; ++x)
                if (item->color_plane->GetPixel(y - item->offset_v, x - item->offset_h) == 0x123456)
                    return std::pair(x, y);
        return std::pair(0, 0);
    };
    perform_rotate(90);
    EXPECT_NE(marked(wide), std::pair(33, 25));
    EXPECT_EQ(marked(wide), marked(tall));
    perform_rotate(-90);
    EXPECT_EQ(marked(wide), std::pair(33, 25));
    EXPECT_EQ(marked(tall), std::pair(33, 25));
}

TEST_F(NewPicturesTest, ATurnedPageHasASmoothEdge) {
    canvas* doc = Open(60, 100, 0);
    do_rotate_document(5);
    int between = 0;
    for (int x = 10; x < 100; ++x)
        for (int y = 0; y < 20; ++y) {
            const uint32_t shade = doc->color_plane->GetPixel(y, x) & 255, corner = back_rgb_color & 255;
            // Counts pixels that are neither the black of the page nor the colour of the corners.
            // An edge without blending would have none; the slope crosses most of the 90 columns
            // scanned.
            between += shade != 0 && shade != corner;
        }
    EXPECT_GT(between, 60);
}

TEST_F(NewPicturesTest, FourQuarterTurnsGiveBackEveryPixel) {
    canvas* doc = Open(31, 52);
    layer* item = AddLayer({3, 7, 20, 30}, 0xE01D2D);
    // In the last column 51 * 5 = 255 still fits its byte, so nothing carries and each position
    // has its own colour.
    const auto pattern = [](int x, int y) { return static_cast<uint32_t>(x * 0x30500 + y * 0x7); };
    Paint(doc, doc->bounds, pattern);
    Paint(item, item->bounds, pattern);
    const auto expectPattern = [&](picture* p, const Rect& r) {
        for (int y = r.top; y < r.bottom; ++y)
            for (int x = r.left; x < r.right; ++x)
                ASSERT_EQ(p->color_plane->GetPixel(y - p->offset_v, x - p->offset_h) & 0xFFFFFF, pattern(x, y));
    };

    CMDParams params(0, 0, true);
    CMDRotateCanvas90CW(params);
    EXPECT_EQ(doc->bounds, (Rect{0, 0, 52, 31}));
    // Turning clockwise sends x, y to 30 - y, x on a page 31 high. The layer's rows 3 to 19 become
    // columns 11 to 27, and its columns 7 to 29 become rows.
    EXPECT_EQ(item->bounds, (Rect{7, 11, 30, 28}));
    EXPECT_EQ(doc->color_plane->GetPixel(5, 30) & 0xFFFFFF, pattern(5, 0));
    for (int i = 0; i < 3; ++i)
        CMDRotateCanvas90CW(params);
    EXPECT_EQ(item->bounds, (Rect{3, 7, 20, 30}));
    expectPattern(doc, {0, 0, 31, 52});
    expectPattern(item, item->bounds);
}

TEST_F(NewPicturesTest, ClearPixelsDontDarkenTheEdgeOfPaint) {
    constexpr uint32_t kYellow = 0xFFE020;
    const std::function<void()> commands[] = {[] { perform_scale(63, 63); }, [] { perform_scale(170, 170); },
                                              [] { perform_rotate(20); },
                                              [] {
                                                  perform_distort({{{0, 0}, {50, 5}, {60, 40}, {5, 30}}}, false);
                                              }};
    for (const auto& command : commands) {
        Open(60, 100);
        layer* item = AddLayer({10, 20, 50, 60}, kYellow);
        // Splits the layer along a diagonal into opaque yellow and fully clear pixels whose hidden
        // colour is black. If that black counted in the average, a half covered pixel would drop
        // from 255 to about 128 in red.
        Paint(item, item->bounds, [](int x, int y) { return x - 20 < y - 10 ? kYellow : 0xFF000000; });
        set_floating_picture(canvas::main_buffer, item);
        command();
        int seen = 0;
        for (int y = 0; y < item->height; ++y)
            for (int x = 0; x < item->width; ++x) {
                const uint32_t pixel = item->color_plane->GetPixel(y, x);
                // Pixels less than about a quarter covered are passed over, because their colour
                // rests on too little paint to be exact.
                if (pixel >> 24 > 191) continue;
                ++seen;
                for (const int shift : {8, 16})
                    ASSERT_GE((pixel >> shift & 255) + 6, kYellow >> shift & 255) << x << ' ' << y;
            }
        // Keeps the test from passing when hardly a pixel was looked at.
        EXPECT_GT(seen, 100);
    }
}

TEST_F(NewPicturesTest, EscapeLeavesTheDocumentAndItsStepsAsTheyWere) {
    const std::function<void()> commands[] = {
        [] { do_rotate_document(15); }, [] { resize_the_image(1.5); },
        do_flip_canvas_vertical,        do_flip_horizontal,
        [] { perform_scale(50, 50); },  [] { perform_distort({{{0, 0}, {50, 5}, {60, 40}, {5, 30}}}, true); }};
    for (const auto& command : commands) {
        canvas* doc = Open(60, 100);
        layer* item = AddLayer({10, 20, 30, 60}, 0xE01D2D);
        Fill(item, {10, 20, 11, 21}, 0x123456);
        set_floating_picture(doc, item);
        // Resizing and undoing leaves a step that can be redone. A command that was stopped must
        // not throw it away, which the redo to a width of 200 proves at the end.
        ASSERT_TRUE(resize_the_image(2));
        undo(false);
        const void* checkpoint = get_undo_checkpoint();

        // Posted ahead of the command, so that the command finds the key waiting when it looks for
        // a cancel.
        PostEvent(keyDown, 0x351B); // Escape
        command();
        EXPECT_EQ(doc->bounds, (Rect{0, 0, 60, 100}));
        EXPECT_EQ(item->bounds, (Rect{10, 20, 30, 60}));
        EXPECT_EQ(item->color_plane->GetPixel(10 - item->offset_v, 20 - item->offset_h), 0x123456U);
        EXPECT_EQ(get_undo_checkpoint(), checkpoint);
        redo();
        EXPECT_EQ(doc->width, 200);
    }
}

TEST_F(NewPicturesTest, AResizeForWhichThereIsNoRoomIsTakenBack) {
    canvas* doc = Open(600, 600);
    Paint(doc, doc->bounds, [](int x, int y) { return static_cast<uint32_t>(x * y); }); // plain tiles need no room
    Fill(doc, {10, 20, 11, 21}, 0x123456);
    ITileManager* tiles = ITileManager::instance();
    tiles->SetPhysicalMemoryUsage(0);
    // Writing past the file size limit raises this signal, which by default ends the process.
    // Ignored, it lets the write fail with an error that the tile manager can report.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // Lowers just the soft limit, to 1 MiB, and keeps the hard one, so that the usual limit can be
    // set again. The enlarged page has 3000 * 3000 pixels of four bytes, some 36 MB.
    const rlimit full{1 << 20, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    const bool was_quiet = std::exchange(NoAlerts, true);
    const bool resized = resize_the_image(5);
    // Alerts, file limit, error flags and memory share are put back before the checks, because
    // they belong to the process and would reach into later tests.
    NoAlerts = was_quiet;
    setrlimit(RLIMIT_FSIZE, &usual);
    tiles->SetTempFileOverflow(false);
    tiles->SetDiskError(false);
    tiles->SetPhysicalMemoryUsage(75);

    EXPECT_FALSE(resized);
    EXPECT_EQ(doc->width, 600);
    EXPECT_EQ(doc->color_plane->GetPixel(10, 20), 0x123456U);
    // The failed command must also drop the step it may have begun.
    EXPECT_EQ(newest_undo_step(doc), nullptr);
}

TEST_F(NewPicturesTest, ATrimmedLayerKeepsItsPlace) {
    Open(60, 100);
    layer* item = AddLayer({0, 0, 30, 60}, 0xFF000000);
    Fill(item, {7, 5, 8, 6}, 0x123456);
    ASSERT_TRUE(trim_proc(item));
    EXPECT_EQ(item->bounds, (Rect{7, 5, 8, 6}));
    EXPECT_EQ(item->color_plane->GetPixel(7 - item->offset_v, 5 - item->offset_h), 0x123456U);
    const undo_stack_entry* step = newest_undo_step(canvas::main_buffer);
    // The bounds already fit the single pixel, so this counts as success but must not add a step
    // that undoes nothing.
    EXPECT_TRUE(trim_proc(item)); // there is nothing left to cut, nor to take back
    EXPECT_EQ(newest_undo_step(canvas::main_buffer), step);
}

TEST_F(NewPicturesTest, TrimKeepsThickAndWetPaintBesideTheColours) {
    for (picture_database layer::*plane : {&layer::depth_plane, &layer::digital_wet_plane}) {
        Open(60, 100);
        layer* item = AddLayer({0, 0, 30, 60}, 0xFF000000);
        Fill(item, {7, 5, 8, 6}, 0x123456);
        // A reference to the layer's member, so the check after trimming reads the plane the layer
        // has by then.
        picture_database& paint = item->*plane;
        ASSERT_TRUE(picture_database::new_database(paint, item, item->width, item->height, 0, kLongData, false, 0, 0));
        const uint32_t dab = 300;
        // The dab lies where the colours are clear. Trimming must take in both marks: rows 7 to 20
        // and columns 5 to 40 give {7, 5, 21, 41}.
        paint->pb_put(20 - item->offset_v, 40 - item->offset_h, 1, &dab);
        ASSERT_TRUE(trim_proc(item));
        EXPECT_EQ(item->bounds, (Rect{7, 5, 21, 41}));
        EXPECT_EQ(paint->GetPixel(20 - item->offset_v, 40 - item->offset_h), dab);
    }
}

TEST_F(NewPicturesTest, FreeTransformAndDistortThatMoveNothingChangeNoPixel) {
    const std::function<void()> commands[] = {[] {
                                                  floater_to_reference();
                                                  reference_to_floater(
                                                      static_cast<layer*>(canvas::main_buffer->current_layer));
                                              },
                                              [] {
                                                  // These are the corners of the layer's own
                                                  // rectangle, so nothing is to move.
                                                  perform_distort({{{20, 10}, {60, 10}, {60, 30}, {20, 30}}}, false);
                                              }};
    for (const auto& command : commands) {
        canvas* doc = Open(60, 100);
        // Neighbouring pixels differ wildly, so even a slight resampling would change them, and
        // the cut to 24 bits keeps them opaque.
        const auto pattern = [](int x, int y) { return static_cast<uint32_t>(x * y * 0x1F3A7 & 0xFFFFFF); };
        const Rect r{10, 20, 30, 60};
        set_floating_picture(doc, AddLayer(r, 0));
        Paint(static_cast<layer*>(doc->current_layer), r, pattern);
        command();
        // Proves that the command did its work and was not simply refused, which would leave the
        // pixels alone too.
        ASSERT_TRUE(newest_undo_step(doc));
        // Looked up after the command, since the current layer need not be the object added above.
        const auto& item = *static_cast<layer*>(doc->current_layer);
        for (int y = r.top; y < r.bottom; ++y)
            for (int x = r.left; x < r.right; ++x)
                ASSERT_EQ(item.color_plane->GetPixel(y - item.offset_v, x - item.offset_h), pattern(x, y));
    }
}

TEST_F(NewPicturesTest, APlacedPictureIsAveragedFromItsPyramid) {
    canvas* doc = Open(200, 200);
    canvas* source = make_picture(600, 800, nullptr, 0, false);
    // The left half is red and the right half a chequerboard of single black and white pixels. At
    // a quarter of the size, each block of 16 holds eight of either, which averages to 0x80;
    // picking single pixels would give black or white.
    Paint(source, source->bounds, [](int x, int y) { return x < 400 ? 0xFF0000U : (x + y) % 2 * 0xFFFFFFU; });
    ref_trans t = kIdentityTransform;
    t.forwards_xx = t.forwards_yy = kFixedOne / 4;
    ASSERT_TRUE(do_place(t, source, false, true, PStr("sky")));
    // Turns the placed picture into an ordinary layer, so that its colour plane can be read.
    reference_to_floater(static_cast<layer*>(doc->current_layer));
    const auto& item = *static_cast<layer*>(doc->current_layer);
    const auto at = [&](int x, int y) { return item.color_plane->GetPixel(y - item.offset_v, x - item.offset_h); };
    // The colours meet at 400 / 4 = 100, so columns 98 and 101 lie on either side. The placed
    // picture is 200 by 150, which makes row 149 its last and row 150 clear.
    EXPECT_EQ(at(98, 70), 0xFF0000U);
    EXPECT_EQ(at(101, 70), 0x808080U);
    EXPECT_EQ(at(199, 149), 0x808080U);
    EXPECT_EQ(at(199, 150) >> 24, 255U);
}

} // namespace
