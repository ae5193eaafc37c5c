/*
 * Checks how points of the picture are mapped to points of the clone source, for the type with
 * four points and for an offset set by a pair of points. The fixture makes a source 480 high and
 * 640 wide and selects it through the global clone settings, which the mapping reads.
 */
#include "Source/ContentLibraries/CloneSettings.h"

#include "RIPLib/Source/BrushEngine/CloneMapping.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Tests/Source/strokes/PaintingBrush.h"

namespace {

class CloneSettings : public testing::Test {
protected:
    CloneSettings() {
        StartBrushes();
        source = make_picture(480, 640, nullptr, 0xFFFFFF, false);
        use_as_clone_source(source);
        set_clone_type(1, true, true);
    }
    ~CloneSettings() override {
        // The global must let go of the picture before it is disposed of, or it would point to
        // freed memory.
        clone_source = nullptr;
        dispose_picture(source);
    }

    static Point Cloned(int16_t h, int16_t v) {
        Point there;
        map_clone_short(h, v, &there);
        return there;
    }
    canvas* source = nullptr;
};

} // namespace

TEST_F(CloneSettings, FourPointsBeginAtTheCorners) {
    set_clone_type(8, true, false);
    const std::vector<int> h(clone_org_h, clone_org_h + 4), v(clone_dest_v, clone_dest_v + 4);
    // The corners go round from the top left; the last column is 639 and the last row 479.
    EXPECT_EQ(h, (std::vector{0, 639, 639, 0}));
    EXPECT_EQ(v, (std::vector{0, 0, 479, 479}));
    EXPECT_EQ(Cloned(100, 200), (Point{.v = 200, .h = 100}));
}

TEST_F(CloneSettings, APointOfTheSourceMovesToTheNextOneOfThePicture) {
    add_clone_src_cp({.v = 50, .h = 300});
    EXPECT_EQ(clone_awaiting, 1);
    add_clone_dest_cp({.v = 10, .h = 20});
    // The offset is 300 - 20 = 280 across and 50 - 10 = 40 down, so (25, 10) maps to (305, 50).
    EXPECT_EQ(Cloned(25, 10), (Point{.v = 50, .h = 305}));
    add_clone_src_cp({.v = 0, .h = 0}); // the next one begins anew
    add_clone_dest_cp({.v = 5, .h = 5});
    // The second pair replaces the first: its offset is -5 both ways, so 5 across becomes 0 and 6
    // down becomes 1.
    EXPECT_EQ(Cloned(5, 6), (Point{.v = 1, .h = 0}));
}
