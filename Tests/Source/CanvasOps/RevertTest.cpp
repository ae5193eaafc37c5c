/*
 * Reverts a small document to 20 rows by 300 columns, and expects the same canvas object, without
 * layers and two tiles wide.
 */
#include "Source/CanvasOps/Revert.h"
#include "Tests/Source/Document/Support.h"

using RevertTest = DocumentTest;

TEST_F(RevertTest, RevertingToAnotherSizeEmptiesTheDocument) {
    canvas* doc = Open(10, 10);
    AddLayer({0, 0, 10, 10}, 0);
    EXPECT_EQ(revert_picture(20, 300, nullptr, false), doc);
    EXPECT_TRUE(emptyqueue(&doc->children));
    EXPECT_EQ(doc->color_plane->GetXTiles(), 2);
    EXPECT_EQ(doc->bounds, (Rect{0, 0, 20, 300}));
    EXPECT_EQ(countqueue(&doc->masks), 1);
}
