#include "Source/CanvasOps/Scale.h"

#include "Platform/Basics/Text.h"
#include "Source/Document/Undo/UndoCommands.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Selections/Masks/LayerMasks.h"
#include "Source/Shell/Commands/CommandHandlers.h"
#include "Tests/Source/Document/Support.h"

namespace {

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
    const std::vector<uint8_t> bright(50, 90);
    for (int y = 0; y < 60; ++y)
        channel->pixels->pb_put_mask_packed(y, 50, 50, bright.data());
    const Rect mask = item->layer_mask->GetFullRect();

    ASSERT_TRUE(resize_the_image(0.5));
    EXPECT_EQ(doc->bounds, (Rect{0, 0, 30, 50}));
    EXPECT_EQ(item->bounds, (Rect{5, 10, 15, 30}));
    EXPECT_EQ(channel->pixels->GetMaskPixel(20, 20) >> 24, 0u);
    EXPECT_EQ(channel->pixels->GetMaskPixel(20, 30) >> 24, 90u);
    const Rect half = item->layer_mask->GetFullRect();
    EXPECT_EQ(item->layer_mask->pixels->GetMaskPixel(10 - half.top, 20 - half.left) >> 24, 200u);

    undo(false);
    EXPECT_EQ(doc->bounds, (Rect{0, 0, 60, 100}));
    EXPECT_EQ(item->bounds, (Rect{10, 20, 30, 60}));
    EXPECT_EQ(item->layer_mask->GetFullRect(), mask);
    EXPECT_EQ(channel->pixels->GetMaskPixel(40, 60) >> 24, 90u);
}

TEST_F(NewPicturesTest, FourQuarterTurnsGiveBackEveryPixel) {
    canvas* doc = Open(31, 52);
    layer* item = AddLayer({3, 7, 20, 30}, 0xE01D2D);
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
    EXPECT_EQ(item->bounds, (Rect{7, 11, 30, 28}));
    EXPECT_EQ(doc->color_plane->GetPixel(5, 30) & 0xFFFFFF, pattern(5, 0));
    for (int i = 0; i < 3; ++i)
        CMDRotateCanvas90CW(params);
    EXPECT_EQ(item->bounds, (Rect{3, 7, 20, 30}));
    expectPattern(doc, {0, 0, 31, 52});
    expectPattern(item, item->bounds);
}

} // namespace
