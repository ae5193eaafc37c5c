/*
 * Checks snapping to the grid by numbers and the composition grids by counting the screen pixels
 * they change. The grid's settings are globals, which the first test changes and the snapping
 * reads.
 */
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/GoldenGrid.h"
#include "Source/DocumentView/Overlays/LayoutGrid.h"
#include "Tests/Source/DocumentView/OpenDocument.h"

TEST(GridOverlay, SnapsToTheNearestLine) {
    const grid_def before = global_grid_definition;
    grid_tracing = grid_snapping = true;
    const struct {
        int16_t kind;
        double x, y, snapped_x, snapped_y;
    } cases[] = {
        {1, 18, 18.01, 12, 24}, {1, -18, 5.9, -12, 0}, {2, 13, 13, 12, 13}, {3, 13, 13, 13, 12}, {9, 13, 13, 13, 13}};
    for (const auto& c : cases) {
        global_grid_definition.kind = c.kind;
        Fixed p[2] = {static_cast<Fixed>(c.x * 65536), static_cast<Fixed>(c.y * 65536)};
        snap_point_to_grid(p);
        EXPECT_NEAR(p[0] / 65536.0, c.snapped_x, 0.001) << c.kind << ' ' << c.x;
        EXPECT_NEAR(p[1] / 65536.0, c.snapped_y, 0.001) << c.kind << ' ' << c.y;
    }
    global_grid_definition = before;
    grid_tracing = false;
    // Snapping is still on here; a hidden grid must leave the point alone.
    Fixed p[2] = {13 * kFixedOne, 13 * kFixedOne};
    snap_point_to_grid(p);
    EXPECT_EQ(p[0], 13 * kFixedOne);
}

class CompositionGrids : public OpenDocument {};

TEST_F(CompositionGrids, ShowOverThePictureAndGoAgain) {
    UmbrEditArea& area = Open(400, 300);
    toggle_enable_layout_grid();
    EXPECT_TRUE(area.GetCanvas()->dirty); // which the window's frame shows
    toggle_enable_layout_grid();
    Serve();
    // Taken once the document is dirty, so the changed frame does not count as a difference.
    const std::vector<uint32_t> plain = Screen();
    const auto difference = [&] {
        Serve();
        const std::vector<uint32_t> now = Screen();
        size_t count = 0;
        for (size_t i = 0; i < now.size(); ++i)
            count += now[i] != plain[i];
        return count;
    };
    toggle_enable_layout_grid();
    // Four lines each way, of which one lies past the picture's edge; two upright ones fall between pixels.
    EXPECT_NEAR(static_cast<double>(difference()), 5 * 300 + 3 * 400 - 15, 2);
    toggle_enable_layout_grid();
    toggle_enable_golden_grid();
    EXPECT_GT(difference(), 1500u);
    toggle_enable_golden_grid();
    EXPECT_EQ(difference(), 0u);
}
