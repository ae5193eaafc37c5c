/*
 * Checks how layers are made, copied, trimmed to their bounds, imported from pictures, grouped and
 * ungrouped. Each test opens a small document, adds layers to its list of children, runs one
 * operation and then reads the list, the bounds and single pixels. The list runs from the bottom
 * layer up, with the topmost at children.prev. Rectangles are given as top, left, bottom, right,
 * in the coordinates of the document.
 */
#include "Tests/Source/Document/Support.h"

#include "Platform/Drawing/Images.h"
#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/CanvasOps/Layers/Grouping.h"

class FloatingLayersTest : public DocumentTest {
protected:
    // Takes a document position and subtracts the layer's offsets, because the colour plane counts
    // rows and columns from its own corner.
    static uint32_t PixelAt(layer* item, int row, int col) {
        return item->color_plane->GetPixel(row - item->offset_v, col - item->offset_h);
    }
};

TEST_F(FloatingLayersTest, NewLayersGoOnTopOrAboveTheCurrentOne) {
    canvas* doc = Open(100, 200);
    layer* below = AddLayer({0, 0, 10, 10}, 0);
    layer* above = AddLayer({0, 0, 10, 10}, 0);
    // With no current layer the new one goes beneath those already there; with one, as in the next
    // call, it goes directly above it.
    layer* lowest = create_floater(doc, 0, 0, 5, 5, false, true, 0xFF000000, false);
    EXPECT_EQ(lowest->next, below) << "no layer was current";
    set_floating_picture(doc, below);
    EXPECT_EQ(create_floater(doc, 0, 0, 5, 5, false, true, 0xFF000000, false)->next, above);
    // With the seventh argument false the layer goes on top although another is current. The
    // numbers are left, top, width and height: 20 + 40 = 60 is the right edge and 30 + 50 = 80 the
    // bottom.
    layer* top = create_floater(doc, 20, 30, 40, 50, false, false, 0xFF000000, false);
    EXPECT_EQ(doc->children.prev, top);
    EXPECT_EQ(top->bounds, (Rect{30, 20, 80, 60}));
    // Offset plus origin must give the left edge of the bounds, or the pixels would lie beside the
    // place the bounds claim.
    EXPECT_EQ(top->offset_h + top->origin_h, 20);
}

TEST_F(FloatingLayersTest, CopiesHaveTheSamePixelsInTheSamePlace) {
    Open(300, 400);
    cruiser_group* group = make_empty_cruiser_group();
    insqueue(&canvas::main_buffer->children, group);
    const Rect r{-10, 50, 270, 330};
    layer* item = AddLayer(r, 0xFF000000, group);
    Paint(item, r, [&](int x, int y) { return static_cast<uint32_t>(x * 77 + y * 131071); });
    item->opacity = 1234;
    item->method = 12;
    // The string starts with its length, so note[0] is 5.
    item->AddNote(reinterpret_cast<const unsigned char*>("\5hello"));
    layer* source = make_picture_scrap(3, 3, 0);
    // Stands for the hold that item has on the picture. Copying the layer must add one to it and
    // disposing of the copy must take that one away, or the source would be freed too early or not
    // at all.
    source->use_count = 1;
    item->ref_kind = 1;
    item->ref_source = source;

    auto* copy = static_cast<cruiser_group*>(duplicate_cruiser(group, nullptr));
    ASSERT_EQ(countqueue(&copy->children), 1);
    // children.next is a bare link of the list, so it is cast to a cruiser first and then to a
    // layer.
    auto* twin = static_cast<layer*>(static_cast<cruiser*>(copy->children.next));
    EXPECT_EQ(twin->bounds, r);
    EXPECT_EQ(twin->opacity, 1234);
    EXPECT_EQ(twin->method, 12);
    EXPECT_EQ(twin->note[0], 5);
    EXPECT_EQ(source->use_count, 2);
    for (int y = r.top; y < r.bottom; y += 7)
        for (int x = r.left; x < r.right; x += 11)
            ASSERT_EQ(PixelAt(twin, y, x), PixelAt(item, y, x));
    dispose_cruiser(copy);
    EXPECT_EQ(source->use_count, 1);
}

TEST_F(FloatingLayersTest, LayersGiveUpTheirMargin) {
    Open(300, 400);
    const Rect r{100, 120, 350, 130};
    layer* item = AddLayer(r, 0xFF000000);
    Paint(item, r, [](int x, int y) { return static_cast<uint32_t>(x * 256 + y); });
    convert_layer_to_floater(item);
    EXPECT_EQ(item->bounds, r);
    // The plane now measures 350 - 100 = 250 by 130 - 120 = 10, exactly the bounds, and needs just
    // one tile across and two down.
    EXPECT_EQ(item->height, 250);
    EXPECT_EQ(item->width, 10);
    EXPECT_EQ(item->color_plane->GetXTiles(), 1);
    EXPECT_EQ(item->color_plane->GetYTiles(), 2);
    // First row, one in between and last row, so that pixels from both tiles are looked at.
    for (const int y : {100, 200, 349})
        EXPECT_EQ(PixelAt(item, y, 125), 125u * 256 + y);
}

TEST_F(FloatingLayersTest, PicturesBecomeLayers) {
    Open(10, 10);
    std::vector<uint32_t> pixels(200 * 700);
    // The largest value, 139999 * 97, is below 0xFFFFFF, so no two pixels are alike and a slip by
    // a row or column shows.
    for (size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = static_cast<uint32_t>(i * 97) & 0xFFFFFF;
    layer* item = convert_PICT_to_floater(PictureFromPixels(pixels.data(), 200, 700, 200));
    ASSERT_TRUE(item);
    EXPECT_EQ(item->bounds, (Rect{0, 0, 700, 200}));
    for (const int y : {0, 350, 699})
        for (const int x : {0, 199})
            EXPECT_EQ(PixelAt(item, y, x), pixels[y * 200 + x]);
    dispose_cruiser(item);

    struct {
        int height, width;
        bool accepted;
    } cases[] = {{1, 20, false}, {4001, 4000, false}};
    for (const auto& c : cases) {
        const std::vector<uint32_t> blank(static_cast<size_t>(c.height) * c.width);
        PicHandle pic = PictureFromPixels(blank.data(), c.width, c.height, c.width);
        EXPECT_EQ(convert_PICT_to_floater(pic) != nullptr, c.accepted);
        KillPicture(pic);
    }
}

TEST_F(FloatingLayersTest, GroupingKeepsOrderAndPlace) {
    canvas* doc = Open(10, 10);
    layer* items[5];
    for (int i = 0; i < 5; ++i)
        items[i] = AddLayer({0, static_cast<int16_t>(i), 5, 6}, 0);
    items[1]->selected = items[3]->selected = true;
    ASSERT_TRUE(group_items(true));
    const auto in_order = [doc] {
        std::vector<cruiser*> met;
        // The first flag makes the walk report groups too, each ahead of its children.
        CruiserIterator items(&doc->children, true, true);
        while (cruiser* item = items.next_item())
            met.push_back(item);
        return met;
    };
    const std::vector<cruiser*> met = in_order();
    // Has to stop the test on a wrong count, because met[2] is used next as the group.
    ASSERT_EQ(met.size(), 6u);
    auto* group = static_cast<cruiser_group*>(met[2]);
    // The group takes the place of its topmost member, items[3], so items[2] is now below
    // items[1]. Ungrouping leaves that order as it is.
    EXPECT_EQ(met, (std::vector<cruiser*>{items[0], items[2], group, items[1], items[3], items[4]}));
    // The union of {0, 1, 5, 6} and {0, 3, 5, 6}.
    EXPECT_EQ(group->bounds, (Rect{0, 1, 5, 6}));
    EXPECT_EQ(doc->current_layer, group);

    ungroup_items();
    EXPECT_EQ(in_order(), (std::vector<cruiser*>{items[0], items[2], items[1], items[3], items[4]}));
}

TEST_F(FloatingLayersTest, TreesDeeperThan15GroupsAreNotMade) {
    canvas* doc = Open(10, 10);
    cruiser_group* inner = doc;
    for (int i = 0; i < kDeepestGroup; ++i) {
        cruiser_group* group = make_empty_cruiser_group();
        group->open = true;
        insqueue(inner->children.prev, group);
        inner = group;
    }
    layer* item = AddLayer({0, 0, 5, 5}, 0, inner);
    item->selected = true;
    // Grouping would push the layer one level deeper than allowed. It must be refused before
    // anything is moved, so the walk still finds the layer at its old level.
    EXPECT_FALSE(group_items(true));
    CruiserIterator walk(&doc->children, false, true);
    EXPECT_EQ(walk.next_item(), item);
    EXPECT_EQ(item->level, 16);
}
