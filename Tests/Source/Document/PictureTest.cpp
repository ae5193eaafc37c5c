/*
 * Tests the limits and the bookkeeping of pictures: allowed sizes, tile memory, shared ownership,
 * folder paths, the margin around layers, bounds and fills. Positions come in two systems, where a
 * document coordinate is a plane coordinate plus the picture's offset. Colours carry their
 * transparency in the top byte, with 0xFF for clear and 0 for covering paint. Apart from the test
 * of shared pictures, the tests work on the document that Open() puts into canvas::main_buffer.
 */
#include "Support.h"

#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/PicturePixels.h"

class PictureTest : public DocumentTest {};

TEST_F(PictureTest, DocumentsHave1To16382PixelsOnASide) {
    struct {
        int height, width;
        bool accepted;
    } cases[] = {{1, 1, true}, {16382, 16382, true}, {0, 5, false}, {5, 16383, false}, {5, -1, false}};
    for (const auto& c : cases)
        EXPECT_EQ(Open(c.height, c.width) != nullptr, c.accepted) << c.height << " " << c.width;
}

TEST_F(PictureTest, LargeDocumentsKeepWithinTheTileBudget) {
    ITileManager* tiles = ITileManager::instance();
    // The tile manager is shared by the whole program, so the test ends by setting 75 and does not
    // leave 0 behind for later tests.
    tiles->SetPhysicalMemoryUsage(0);
    canvas* doc = Open(16382, 16382);
    std::vector<uint32_t> column(16382), read(16382);
    for (uint32_t& pixel : column)
        pixel = random() & 0xFFFFFF;
    // The column runs through all 16382 rows and must come back whole, although at most 8 tiles
    // may be left afterwards.
    doc->color_plane->pb_put_column(0, 16000, 16382, column.data());
    doc->color_plane->pb_get_column(0, 16000, 16382, read.data());
    EXPECT_EQ(column, read);
    EXPECT_LE(tiles->get_n_tiles(), 8);
    tiles->SetPhysicalMemoryUsage(75);
}

TEST_F(PictureTest, SharedPicturesGoWithTheirLastHolder) {
    struct Marker : picture_attachment {
        // Keeps a reference, so the flag has to outlive the picture that owns the marker.
        explicit Marker(bool& gone) : gone(gone) {}
        ~Marker() override { gone = true; }
        bool& gone;
    };
    bool gone = false;
    layer* shared = make_picture_scrap(4, 4, 0);
    shared->attachment = std::make_unique<Marker>(gone);
    // Stands for two holders: the first dispose_picture() gives up one share, the second frees the
    // picture with its attachment and leaves the pointer dangling.
    shared->use_count = 2;
    dispose_picture(shared);
    EXPECT_FALSE(gone);
    dispose_picture(shared);
    EXPECT_TRUE(gone);
}

TEST_F(PictureTest, FolderPathsEndInTheirSeparator) {
    canvas* doc = Open(1, 1);
    struct {
        const char *given, *kept;
    } cases[] = {{"/home/ann", "/home/ann/"}, {"/home/ann/", "/home/ann/"}, {"/", ""}, {"", ""}};
    // A missing separator is added, and one that is already there is not doubled.
    for (const auto& c : cases) {
        doc->setPathPOSIX(TQzStringUTF8::FromUTF8(c.given));
        EXPECT_EQ(doc->getPathPOSIX().UTF8(), c.kept);
    }
    EXPECT_EQ(doc->getPathHFS().Length(), 0u);
}

TEST_F(PictureTest, LayersKeepAMarginAroundTheDocument) {
    Open(300, 500);
    const Rect r{-20, -30, 40, 60};
    layer* item = AddLayer(r, 0xFF000000);
    EXPECT_EQ(item->origin_h, 50);
    EXPECT_EQ(item->origin_v, 50);
    // With left = -30 and an origin of 50 the offset is -80, so plane column 50 shows document
    // column -30.
    EXPECT_EQ(item->offset_h + item->origin_h, r.left);

    // Column 450 is far to the right of r, so the plane has to span the document and not just the
    // rectangle it was made for.
    Fill(item, {100, 450, 101, 451}, 0x00123456);
    recompute_mask_bounds(item, false);
    EXPECT_EQ(item->bounds, (Rect{100, 450, 101, 451}));

    // Moved far out and back, the planes follow and the pixel stays where it is.
    for (const int shift : {900, -1800, 900}) {
        // Offset and bounds must move together, or the bounds would no longer lie on the paint.
        // The shifts add up to 0: the pixel goes from column 450 to 1350, to -450 and back to 450.
        item->offset_h = static_cast<int16_t>(item->offset_h + shift);
        OffsetRect(&item->bounds, shift, 0);
        normalize_layer_border(item);
        const int margins[] = {-item->offset_v, -item->offset_h, item->offset_v + item->height - 300,
                               item->offset_h + item->width - 500};
        for (const int margin : margins)
            EXPECT_GE(margin, 50);
        // Normalizing may change both the offset and the size of the plane, so the pixel is looked
        // up anew from its document position.
        EXPECT_EQ(item->color_plane->GetPixel(item->bounds.top - item->offset_v, item->bounds.left - item->offset_h),
                  0x00123456u);
        EXPECT_EQ(item->width, item->color_plane->GetXTiles() * kTileSide);
    }
    // At column 1350 the right margin had to be at least 851 to hold the pixel. The limit of 289
    // shows that the planes shrink again once that room is not needed.
    const int margins[] = {-item->offset_v, -item->offset_h, item->offset_v + item->height - 300,
                           item->offset_h + item->width - 500};
    for (const int margin : margins)
        EXPECT_LE(margin, 289);
}

TEST_F(PictureTest, BoundsFollowThePixels) {
    canvas* doc = Open(300, 500);
    layer* item = AddLayer({0, 0, 10, 10}, 0xFF000000);
    recompute_mask_bounds(item, false);
    // Without paint the stored bounds fall back to the whole document, while
    // compute_minimum_picture_bounds() answers false.
    EXPECT_EQ(item->bounds, doc->bounds) << "a clear layer covers the document";
    Rect found;
    EXPECT_FALSE(compute_minimum_picture_bounds(item, &found));

    for (int i = 0; i < 20; ++i) {
        // Clears the page and 50 pixels around it, so dots of the round before do not count. A new
        // dot ends at row 298 and column 498 at the furthest and thus stays on the page.
        Fill(item, {-50, -50, 350, 550}, 0xFF000000);
        Rect all;
        for (int j = 0; j < 3; ++j) {
            const auto top = static_cast<int16_t>(random() % 280), left = static_cast<int16_t>(random() % 480);
            const Rect dot{top, left, static_cast<int16_t>(top + 1 + random() % 19),
                           static_cast<int16_t>(left + 1 + random() % 19)};
            Fill(item, dot, 0x80000000);
            UnionRect(&all, &dot, &all);
        }
        recompute_mask_bounds(item, false);
        EXPECT_EQ(item->bounds, all);
        EXPECT_TRUE(compute_minimum_picture_bounds(item, &found));
        EXPECT_EQ(found, all);
    }
}

TEST_F(PictureTest, FillsCanKeepTheTransparency) {
    Open(10, 10);
    layer* item = AddLayer({0, 0, 10, 10}, 0x80112233);
    Rect inside{0, 0, item->height, item->width};
    // The first false keeps the top byte: 0x80112233 filled with 0x00445566 gives 0x80445566.
    // Fill() passes true there and replaces the transparency too.
    fill_picture_rect(item, &inside, 0x00445566, false, false);
    EXPECT_EQ(item->color_plane->GetPixel(item->origin_v, item->origin_h), 0x80445566u);
}

TEST_F(PictureTest, DeletedItemsTakeTheirMaskAndCacheAlong) {
    Open(10, 10);
    layer* item = AddLayer({0, 0, 10, 10}, 0);
    EXPECT_TRUE(new_layer_mask(item, {0, 0, 20, 20}, 255));
    item->cached_picture = make_picture_scrap(3, 3, 0);
    // Item and cached picture now point to one mask, which must be freed once. No check follows,
    // so a second release would show as a crash or in a memory checker.
    item->cached_picture->layer_mask = item->layer_mask; // lent, as drawing does
    remqueue(item);
    dispose_cruiser(item);
}
