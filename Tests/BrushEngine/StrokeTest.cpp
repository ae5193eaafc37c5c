#include "Tests/BrushEngine/EngineHost.h"

TEST(Strokes, SinglePixelDabsLieEvenlySpaced) {
    EngineHost host;
    host.brush.dab_type = DabType::SinglePixel;
    host.brush.advance = 0.5f;
    host.build();
    host.set_color(0);
    host.stroke({EngineHost::point(100, 50), EngineHost::point(130, 50), EngineHost::point(200, 50)});
    std::vector<int> painted;
    for (int h = 0; h < 960; ++h)
        if ((host.document.pixel(h, 50) & 0xFFFFFF) == 0) painted.push_back(h);
    ASSERT_EQ(painted.size(), 21u);
    for (size_t i = 0; i < painted.size(); ++i) EXPECT_EQ(painted[i], 100 + 5 * static_cast<int>(i));
}
