/*
 * Compares the different ways of compositing a document, by row, column, bitmap and tile, with one
 * another and with colours worked out by hand. Random documents show that the ways agree; small
 * ones fix what masks, groups, hidden layers, previews and the paint's relief must do. Pixels
 * carry colour in the low three bytes, and for layers the top byte tells how much of what lies
 * below shows through: 0 covers, 255 is empty. Lighting depends on neighbouring heights, so those
 * tests call composite_start before a new pass. The last tests reduce rows for thumbnails and need
 * no document.
 */
#include "Support.h"

#include "Frameworks/Renderer/Emap.h"
#include "Frameworks/Renderer/Renderer.h"
#include "Source/Document/Compositing/CompositedLoads.h"
#include "Source/Document/Compositing/DepthStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/Compositing/ThumbnailRows.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PicturePixels.h"

class CompositingTest : public DocumentTest {
protected:
    static constexpr int kHeight = 260, kWidth = 300;

    // random() yields 31 bits, so one call is shifted up to reach the top byte and a second fills
    // the low eight bits.
    uint32_t RandomColor() { return static_cast<uint32_t>(random()) << 8 ^ static_cast<uint32_t>(random()); }

    // Random paint in layers of many methods, some in groups, some hidden.
    canvas* OpenRandom() {
        canvas* doc = Open(kHeight, kWidth);
        Paint(doc, doc->bounds, [&](int, int) { return RandomColor() & 0xFFFFFF; });
        constexpr int16_t methods[] = {0, 1, 2, 8, 11, 12, 13, 17, 19, 21, 24};
        // The group is queued first, and layers 0, 3 and 6 go into it; the other five stand in the
        // document itself.
        cruiser_group* group = make_empty_cruiser_group();
        insqueue(&doc->children, group);
        for (int i = 0; i < 8; ++i) {
            // Corners from -40 to 159 and sizes from 1 to 250 let layers stick out over every edge
            // of the document, which exercises the clipping.
            const auto top = static_cast<int16_t>(random() % 200 - 40),
                       left = static_cast<int16_t>(random() % 200 - 40);
            const Rect r{top, left, static_cast<int16_t>(top + 1 + random() % 250),
                         static_cast<int16_t>(left + 1 + random() % 250)};
            layer* item = AddLayer(r, 0xFF000000, i % 3 ? doc : group);
            Paint(item, r, [&](int, int) { return RandomColor(); });
            item->method = methods[random() % std::size(methods)];
            item->opacity = static_cast<uint16_t>(random());
            item->mask_on = random() % 4;
            if (random() % 5 == 0) item->flags |= kCruiserHidden;
        }
        return doc;
    }

    // Reads from canvas::main_buffer, so it needs an open document but no pointer to it.
    uint32_t CompositedPixel(int row, int col) {
        uint32_t pixel;
        pb_get_composited(canvas::main_buffer, static_cast<int16_t>(row), static_cast<int16_t>(col), 1, &pixel, false);
        return pixel;
    }

    // Strings the rows together as they arrive and ignores their number. The result can be
    // compared with an array of rows because they come from top to bottom.
    static std::vector<uint32_t> ByTiles(canvas& doc) {
        std::vector<uint32_t> pixels;
        for_composited_rows(
            doc, [&](int16_t, std::span<uint32_t> row) { pixels.insert(pixels.end(), row.begin(), row.end()); });
        return pixels;
    }

    static bool AddRelief(picture* p, uint32_t depth) {
        return picture_database::new_database(p->depth_plane, p, p->width, p->height, depth, kLongData, false, 0, 0);
    }
    // Needs a canvas that has its relief already, so callers join the two with && and AddRelief
    // comes first. The light's direction is set before the map is computed, and the lighting
    // counts as shown just when that succeeds.
    static bool TurnOnLight(canvas* doc) {
        doc->impasto = new CEmap;
        doc->impasto->init_lightvec();
        return doc->impasto_shown = doc->impasto->compute_map();
    }
};

TEST_F(CompositingTest, RowsColumnsAndBitmapsAgree) {
    for (int round = 0; round < 5; ++round) {
        canvas* doc = OpenRandom();
        std::vector<uint32_t> rows(kHeight * kWidth), columns(rows.size()), bitmap(rows.size()), column(kHeight);
        for (int16_t y = 0; y < kHeight; ++y)
            pb_get_composited(doc, y, 0, kWidth, &rows[y * kWidth], false);
        for (int16_t x = 0; x < kWidth; ++x) {
            // A column arrives as consecutive pixels and is spread over the array one row apart,
            // so that it can be compared with the rows directly.
            pb_get_column_composited(doc, 0, x, kHeight, column.data(), false);
            for (int y = 0; y < kHeight; ++y)
                columns[y * kWidth + x] = column[y];
        }
        pb_get_composited_bitmap(doc, bitmap.data(), kHeight, kWidth, &doc->bounds);
        EXPECT_EQ(rows, columns);
        EXPECT_EQ(rows, bitmap);
        EXPECT_EQ(rows, ByTiles(*doc));
    }
}

TEST_F(CompositingTest, ReadsLayersWiderThanAnyPage) {
    Open(2, 100);
    // 20000 pixels is far wider than the document, so a buffer sized by the document or the screen
    // would not do for this row.
    const Rect all{0, 0, 2, 20000};
    layer* item = AddLayer(all, 0x222222);
    ASSERT_TRUE(new_layer_mask(item, all, 0));
    std::vector<uint32_t> row(all.right);
    read_shown(*item, {false, 0, 0, all.right}, row.data());
    // The mask is 0 throughout, so the opaque layer has to read as wholly empty, top byte 255, to
    // its last pixel.
    EXPECT_TRUE(std::ranges::all_of(row, [](uint32_t pixel) { return pixel >> 24 == 255; }));
}

TEST_F(CompositingTest, StopsBelowAnItem) {
    canvas* doc = Open(10, 10, 0x111111);
    AddLayer({0, 0, 10, 10}, 0x222222);
    layer* top = AddLayer({0, 0, 10, 10}, 0x333333);
    // The item given is left out together with what lies above it. Stopping at the first child
    // leaves the paper, stopping at the top layer leaves the one below, and null stops nowhere.
    struct {
        cruiser* stop;
        uint32_t expected;
    } cases[] = {{static_cast<cruiser*>(doc->children.next), 0x111111}, {top, 0x222222}, {nullptr, 0x333333}};
    for (const auto& c : cases) {
        uint32_t row = 0, column = 0;
        pb_get_composited_below_floater(doc, c.stop, 5, 5, 1, &row);
        pb_get_column_composited_below_floater(doc, c.stop, 5, 5, 1, &column);
        EXPECT_EQ(row, c.expected);
        EXPECT_EQ(column, c.expected);
    }
}

TEST_F(CompositingTest, RowsBeyondTheDocumentShowTheWindowBackground) {
    canvas* doc = Open(4, 4, 0x111111);
    const uint32_t back = window_background_color;
    std::vector<uint32_t> row(8);
    pb_get_composited_extended(doc, 1, -2, 8, row.data());
    // Eight pixels from column -2 give two outside, the four of the document, and two more
    // outside.
    EXPECT_EQ(row, (std::vector<uint32_t>{back, back, 0x111111, 0x111111, 0x111111, 0x111111, back, back}));
    // The first row above and the first below, then spans that just miss the document: -8 + 8 ends
    // at column 0, and 4 begins right after the last column.
    for (const auto& [y, x] : {std::pair{-1, 0}, {4, 0}, {1, -8}, {1, 4}}) {
        pb_get_composited_extended(doc, static_cast<int16_t>(y), static_cast<int16_t>(x), 8, row.data());
        EXPECT_EQ(row, std::vector<uint32_t>(8, back));
    }
}

TEST_F(CompositingTest, LayerMasksHideTheirLayer) {
    Open(10, 10, 0xFFFFFF);
    layer* item = AddLayer({0, 0, 10, 10}, 0x000000);
    ASSERT_TRUE(new_layer_mask(item, {0, 0, 10, 10}, 0));
    const uint8_t shown = 255;
    item->layer_mask->pixels->pb_put_mask_packed(5, 5, 1, &shown);
    EXPECT_EQ(CompositedPixel(4, 5), 0xFFFFFFu);
    // One step of rounding is allowed where the mask lets the black layer through.
    EXPECT_LE(CompositedPixel(5, 5) & 0xFF, 1u);
    item->layer_mask->enabled = false;
    EXPECT_EQ(CompositedPixel(4, 5), 0u);
}

TEST_F(CompositingTest, PreviewsStandInForTheirLayer) {
    canvas* doc = OpenRandom();
    // The last child is on top. The cast holds because the last layer made, number 7, goes to the
    // document and not to the group.
    auto* item = static_cast<layer*>(static_cast<cruiser*>(doc->children.prev));
    item->flags &= ~kCruiserHidden;
    // Reaches five rows above the document and 30 columns past its right edge, so the preview is
    // also tested where there is no document.
    const Rect area{-5, 20, 195, 330};
    const int height = RectHeightOf(area), width = RectWidthOf(area);
    std::vector<uint32_t> preview(height * width, 0x00406080), shown(preview.size()), after(preview.size());
    pb_get_composited_bitmap_preview(doc, shown.data(), static_cast<int16_t>(height), static_cast<int16_t>(width),
                                     &area, preview.data(), false, item);

    Rect all{0, 0, item->height, item->width};
    // The layer itself now gets the preview's colour, and compositing it normally must give what
    // the preview gave. The rectangle is in the layer's own coordinates, hence the zeros.
    fill_picture_rect(item, &all, 0x00406080, false, false);
    for (int y = 0; y < height; ++y)
        pb_get_composited_extended(doc, static_cast<int16_t>(area.top + y), area.left, static_cast<int16_t>(width),
                                   &after[y * width]);
    EXPECT_EQ(shown, after);
}

TEST_F(CompositingTest, SamplesBetweenCompositedPixels) {
    canvas* doc = OpenRandom();
    for (int i = 0; i < 200; ++i) {
        // Leaves a margin at each edge, so the pixel to the right and the one below are still
        // inside the document.
        const int x = 1 + random() % (kWidth - 3), y = 1 + random() % (kHeight - 3);
        uint32_t upper[2], lower[2], rows[4];
        uint16_t fx, fy;
        // Positions have 16 bits of fraction, so 32768 puts the sample midway between pixels.
        pb_get_tmap_comp_neighborhood_below_floater(doc, nullptr, x * kFixedOne + 32768, y * kFixedOne + 32768, upper,
                                                    lower, &fx, &fy);
        // Layers that end within the four pixels are sampled where the position is, so only the first must agree.
        pb_get_composited_below_floater(doc, nullptr, static_cast<int16_t>(y), static_cast<int16_t>(x), 1, rows);
        ASSERT_EQ(upper[0], rows[0]) << x << " " << y;
    }
}

TEST_F(CompositingTest, SinglePixelsComeOfTheWholeOfAGroupOrOfALayer) {
    canvas* doc = Open(20, 20, 0x112233);
    cruiser_group* group = make_empty_cruiser_group();
    insqueue(&doc->children, group);
    // A group without layers gives an empty white pixel.
    EXPECT_EQ(load_pixel_composited_group(group, 0, 0), 0xFFFFFFFF);
    layer* item = AddLayer({5, 7, 15, 17}, 0x00ABCDEF, group);
    layer* hidden = AddLayer({5, 7, 15, 17}, 0x00000000, group);
    hidden->flags |= kCruiserHidden;
    // Has to follow the adding of layers, as positions in a group count from the corner of this
    // rectangle, here row 5, column 7. The hidden layer on top must not show.
    compute_group_rect(group);
    EXPECT_EQ(load_pixel_composited_group(group, 0, 0), 0xABCDEFu) << "from the group's corner";
    EXPECT_EQ(load_pixel_composited_group(group, -1, 0), 0xFFFFFFu);
    // Takes places in the document and turns them into the layer's own. Column 7 is the layer's
    // first; column 6 lies outside it and shows the paper.
    const auto at = [&](int x, int y) {
        return load_pixel_with_paper(doc, item, static_cast<int16_t>(x - item->offset_h),
                                     static_cast<int16_t>(y - item->offset_v));
    };
    EXPECT_EQ(at(7, 5), 0xABCDEFu);
    EXPECT_EQ(at(6, 5), 0x112233u);
}

TEST_F(CompositingTest, PaintOpensAndClosesTheLighting) {
    // The canvas is 5 above flat. One layer without relief covers it, fully except for its first
    // column, and above that a narrow layer adds 100. The top byte of a composited depth says how
    // far the lighting is open.
    canvas* doc = Open(10, 10);
    ASSERT_TRUE(AddRelief(doc, Renderer::kFlatDepth + 5));
    layer* flat = AddLayer({2, 2, 8, 8}, 0);
    Fill(flat, {2, 2, 8, 3}, 0x60000000);
    layer* raised = AddLayer({2, 6, 8, 8}, 0);
    ASSERT_TRUE(AddRelief(raised, Renderer::kFlatDepth + 100));
    raised->depth_method = Renderer::kAddDepth;

    std::vector<uint32_t> row(10), column(10);
    pb_get_depth_composited(doc, nullptr, {false, 4, 0, 10}, row.data());
    const uint32_t canvas_depth = (kNeutralDepth & 0xFFFFFF) + 5;
    struct {
        int x;
        uint32_t weight, relief;
    } cases[] = {{1, 255, 0}, {2, 0x60, 0}, {4, 0, 0}, {7, 255, 100}};
    // Column 1 has bare canvas and is open. Column 2 is covered in part and keeps 0x60, column 4
    // is covered and closed. At column 7 the raised paint opens it again, with its 100 on top of
    // the canvas's 5.
    for (const auto& c : cases) {
        EXPECT_EQ(row[c.x] >> 24, c.weight) << c.x;
        EXPECT_EQ(row[c.x] & 0xFFFFFF, canvas_depth + c.relief) << c.x;
        // Read downwards from row 0, so element 4 is the pixel that the row holds at this column.
        pb_get_depth_composited(doc, nullptr, {true, 0, c.x, 10}, column.data());
        EXPECT_EQ(column[4], row[c.x]);
    }
    // Below the first layer just the canvas is left, open all along.
    pb_get_depth_composited(doc, flat, {false, 4, 0, 10}, row.data());
    EXPECT_EQ(row, std::vector<uint32_t>(10, 0xFF000000 | canvas_depth));
}

TEST_F(CompositingTest, TheLightOnThickPaintHasNoSeamsWhereTilesMeet) {
    canvas* doc = Open(kHeight, kWidth, 0x808080);
    ASSERT_TRUE(AddRelief(doc, Renderer::kFlatDepth) && TurnOnLight(doc));
    layer* item = AddLayer({200, 200, 255, 280}, 0x204060);
    ASSERT_TRUE(AddRelief(item, Renderer::kFlatDepth));
    item->depth_method = Renderer::kAddDepth;
    for (picture* p : {static_cast<picture*>(doc), static_cast<picture*>(item)})
        for (int y = 190; y < 250; ++y) {
            std::vector<uint32_t> heights(90);
            for (uint32_t& height : heights)
                height = Renderer::kFlatDepth + random() % 300;
            // Both planes get heights at the same places in the document, so each offset is
            // subtracted. For the layer at 200, 200 this starts at -10, and what falls outside it
            // has to be clipped.
            p->depth_plane->pb_put(y - p->offset_v, 190 - p->offset_h, 90, heights.data());
        }
    std::vector<uint32_t> rows(kHeight * kWidth);
    composite_start();
    for (int16_t y = 0; y < kHeight; ++y)
        pb_get_composited(doc, y, 0, kWidth, &rows[y * kWidth], false);
    EXPECT_EQ(rows, ByTiles(*doc));
}

TEST_F(CompositingTest, ImpastoLightsSlopesInRowsAndColumns) {
    canvas* doc = Open(40, 40, 0x808080);
    ASSERT_TRUE(AddRelief(doc, Renderer::kFlatDepth) && TurnOnLight(doc));
    std::vector<uint32_t> ridge(40, Renderer::kFlatDepth + 200);
    for (int y = 15; y < 25; ++y)
        doc->depth_plane->pb_put(y, 15, 10, ridge.data());

    std::vector<uint32_t> rows(1600), column(40);
    composite_start();
    for (int16_t y = 0; y < 40; ++y)
        pb_get_composited(doc, y, 0, 40, &rows[y * 40], false);
    // Light depends on the slope alone, so the ridge's level top, 200 higher, looks like the level
    // ground around it.
    EXPECT_EQ(rows[5 * 40 + 5], rows[20 * 40 + 20]) << "flat paint, high or low";
    // Row 15 is the first of the ridge and row 25 the first beyond it, so one has a step up from
    // the row above and the other a step down.
    EXPECT_NE(rows[15 * 40 + 20], rows[25 * 40 + 20]) << "one edge faces the light";
    // Starts afresh, so the columns can't lean on heights left over from the rows.
    composite_start();
    for (int16_t x = 0; x < 40; ++x) {
        pb_get_column_composited(doc, 0, x, 40, column.data(), false);
        for (int y = 0; y < 40; ++y)
            EXPECT_EQ(column[y], rows[y * 40 + x]) << x << " " << y;
    }
    // A single row needs the one above it, whatever was composited before.
    std::vector<uint32_t> alone(30);
    composite_start();
    // Row 15 is the rising edge, where a missing row above would change the light. The span begins
    // at column 10, which is index 15 * 40 + 10 among the full rows.
    pb_get_composited(doc, 15, 10, 30, alone.data(), false);
    EXPECT_TRUE(std::equal(alone.begin(), alone.end(), &rows[15 * 40 + 10]));
}

TEST(ThumbnailRows, AFinePatternLeavesTheGroundItsColour) {
    constexpr uint32_t kGround = 0xFFF0E0, kDots = 0x206020;
    const Shares shares{20, 200};
    std::vector<uint32_t> line(200), shown(10);
    reduce_row(0, shown, shares, shares, kGround, line, [](int row, std::span<uint32_t> out) {
        // One dot in each block of 10 by 10. A plain mean would move red from 0xF0 by about 2, so
        // the upper bound of 0xC0 asks for more weight on the dots, and the lower one keeps them
        // from taking over. Pixels without a dot are left as they came, in the ground's colour.
        for (size_t x = 7; x < out.size(); x += 10)
            if (row % 10 == 5) out[x] = kDots;
    });
    for (const uint32_t pixel : shown) {
        EXPECT_GT(pixel >> 16, 0x80u);
        EXPECT_LT(pixel >> 16, 0xC0u) << "the dots don't vanish";
    }
}

TEST(ThumbnailRows, AThinLineOverPaintHasNoGaps) {
    constexpr uint32_t kGround = 0xFFFFFF, kPaint = 0xA0A0A0;
    // The line covers a tenth of each reduced pixel. Black over 0xA0 gives 160 * 0.9 = 144, which
    // is 0x90; white gives 169.5, expected as 0xA9. So a line in the ground's colour is averaged
    // like any other.
    for (const auto& [colour, expected] : {std::pair(0x000000u, 0x909090u), std::pair(kGround, 0xA9A9A9u)}) {
        const Shares shares{10, 100};
        std::vector<uint32_t> line(100), shown(10);
        reduce_row(0, shown, shares, shares, kGround, line, [&](int row, std::span<uint32_t> out) {
            // The line drops one row every 12 columns and reaches row 8 at column 99, so it stays
            // within the ten rows that make up the first reduced one.
            for (size_t x = 0; x < out.size(); ++x)
                out[x] = static_cast<int>(x / 12) == row ? colour : kPaint; // it falls slowly
        });
        for (const uint32_t pixel : shown)
            EXPECT_EQ(pixel, expected);
    }
}
