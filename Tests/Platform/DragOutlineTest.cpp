/*
 * Drags the outline of a region, with and without a drawing action, and checks that it shows
 * during the drag and that the picture afterwards equals the one before. DragGrayRgn returns only
 * when the drag is over, so the idle hook supplies the moves and the release meanwhile.
 */
#include "Tests/Platform/MemoryDesktop.h"

namespace {

class DragOutline : public MemoryDesktop {};

WindowRef drawnWhileDragging = nullptr;

void drawBelow() {
    const PortGuard guard(GetWindowPort(drawnWhileDragging));
    const Rect area{50, 50, 200, 200};
    EraseRect(&area);
}

} // namespace

TEST_F(DragOutline, IsDraggedAndLeavesNoTrace) {
    const WindowRef window = MakeWindow({100, 100, 400, 500});
    drawnWhileDragging = window;
    Settle();
    for (bool withAction : {false, true})
        for (bool outside : {false, true}) {
            PixelAt(0, 0);
            const std::vector<uint32_t> before = Desktop().Picture();
            Region region(Rect{200, 200, 240, 260});
            const Rect limit{100, 100, 300, 300}, slop{50, 50, 500, 500};
            Play(Kind::pointerDown, 210, 210);
            EventRecord event;
            ASSERT_TRUE(WaitNextEvent(mDownMask, &event, 0, nullptr));
            bool seen = false;
            // Spaces the input over several idle calls, so the outline can show in between. The
            // hook captures locals of this round and must be cleared before they go.
            Desktop().idle = [&, step = 0](double) mutable {
                seen |= Desktop().Picture() != before;
                if (++step == 1) Play(Kind::pointerMove, 250, 230);
                if (step == 4) Play(Kind::pointerMove, outside ? 700 : 400, 230);
                if (step == 7) Play(Kind::pointerUp, outside ? 700 : 400, 230);
                return 0.01;
            };
            CGrafPtr screen = CreateNewPort();
            SetPort(screen);
            const int32_t moved = DragGrayRgn(&region, {210, 210}, &limit, &slop, 0, withAction ? drawBelow : nullptr);
            DisposePort(screen);
            Desktop().idle = nullptr;
            EXPECT_TRUE(seen);
            // The pointer ends at 400, but the limit holds it at 300: 300 - 210 = 90 across and
            // 230 - 210 = 20 down, with down in the upper 16 bits. At 700 it is beyond the slop,
            // which cancels.
            EXPECT_EQ(moved, outside ? kDragCancelled : 20 << 16 | 90);
            EXPECT_EQ(region.bounds(), outside ? (Rect{200, 200, 240, 260}) : (Rect{220, 290, 260, 350}));
            PixelAt(0, 0);
            EXPECT_TRUE(Desktop().Picture() == before);
            Settle();
        }
}
