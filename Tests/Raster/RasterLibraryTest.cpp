/*
 * Small checks of library helpers: the airbrush numbers, the memory requests and the blending of
 * tiles for tracing paper. Each test sets the shared state it depends on, the seed or the coming
 * refusal of memory, right before the calls it checks.
 */
#include "RIPLib/Source/Raster/RasterLibrary.h"

#include "Platform/Basics/Memory.h"
#include "Tests/Raster/Pixels.h"

namespace {
TEST(RasterLibrary, AirbrushNumbersRepeatBySeed) {
    RIP::RRandomData* data = RIP_instance()->GetRandomData();
    std::vector<uint32_t> first, second;
    data->Reset(77);
    for (int i = 0; i < 192; ++i)
        first.push_back(data->get_airrand_token());
    data->Reset(77);
    for (int i = 0; i < 192; ++i)
        second.push_back(data->get_airrand_token());
    EXPECT_EQ(first, second);
    // The sequence has a length of 191 and then starts over, so the 192nd number is the first
    // again.
    EXPECT_EQ(first[191], first[0]);
    for (uint32_t token : first)
        EXPECT_TRUE(token >= 5461 && token <= 27306);
}

TEST(RasterLibrary, MemoryIsAskedForOnceMore) {
    RefuseMemoryRequest(1);
    Ptr block = FullNewPtr(100);
    EXPECT_TRUE(block);
    DisposePtr(block);
    // The refusal is armed anew, since the request above has used it up. FullNewPtr got its block
    // in spite of one, while FullNewHandle gives nothing.
    RefuseMemoryRequest(1);
    EXPECT_FALSE(FullNewHandle(100));
}

TEST(RasterLibrary, TracingPaperBlendsTiles) {
    EXPECT_FALSE(RIP_get_view_tracing(1));
    EXPECT_FALSE(RIP_get_view_tracing(6));
    ITile a, b;
    std::fill_n(a.GetData(), kTileCells, 0x00FF0000);
    std::fill_n(b.GetData(), kTileCells, 0x000000FF);
    std::vector<uint32_t> view(kTileCells);
    Rect r{0, 0, 240, 240};
    RIP_get_view_tracing(2)(&a, &b, nullptr, nullptr, nullptr, view.data(), 240, 240, 2, &r);
    // Half of 0xFF is 0x7F, in red and in blue. At a reduction of 2 the 240 cells fill only 120,
    // so column 119 is the last written and column 120 keeps the zero of the new vector.
    EXPECT_EQ(view[119 * 240 + 119], 0x007F007Fu);
    EXPECT_EQ(view[119 * 240 + 120], 0u);
    // Only the last two rows and columns are asked for now, and the cell checked is their far
    // corner.
    r = {238, 238, 240, 240};
    RIP_get_view_tracing(3)(&a, &b, &b, nullptr, nullptr, view.data(), 240, 240, 1, &r);
    EXPECT_EQ(view[239 * 240 + 239], 0x007F01FEu);
}
} // namespace
