/*
 * Checks the program's cursors by the pixels they show on an in-memory desktop. The fixture opens
 * the program's resources and sets the arrow, so that every test starts from the same picture; the
 * tests then change the cursor and compare.
 */
#include "Source/Dialogs/Cursors.h"
#include "Tests/Platform/MemoryDesktop.h"

using Tessary::Umbrane::CCursor;

namespace {

class Cursors : public MemoryDesktop {
protected:
    void SetUp() override {
        MemoryDesktop::SetUp();
        ASSERT_NE(OpenProgramResources(), -1);
        set_arrow_cursor();
    }
    // Compares with full alpha, so a colour counts only where the cursor is opaque.
    static bool Shows(uint32_t rgb) {
        const std::vector<uint32_t>& pixels = Desktop().Cursor().pixels;
        return std::ranges::find(pixels, 0xFF000000 | rgb) != pixels.end();
    }
};

constexpr int kMissing = 9999, kHand = 205;

} // namespace

TEST_F(Cursors, ShowTheArrowForWhatIsMissing) {
    // Copied, because the desktop's own picture changes with the next cursor.
    const std::vector<uint32_t> arrow = Desktop().Cursor().pixels;
    CCursor::set_cursor(kHand);
    EXPECT_NE(Desktop().Cursor().pixels, arrow);
    CCursor::set_cursor(kMissing);
    EXPECT_EQ(Desktop().Cursor().pixels, arrow);
}

TEST_F(Cursors, StayWhileChangesAreSuppressed) {
    set_wait_cursor();
    const std::vector<uint32_t> watch = Desktop().Cursor().pixels;
    CCursor::set_supress_cursor_change(true);
    set_arrow_cursor();
    EXPECT_EQ(Desktop().Cursor().pixels, watch);
    CCursor::set_supress_cursor_change(false);
    // Asked for again, as the request made during suppression is not expected to be remembered.
    set_arrow_cursor();
    EXPECT_NE(Desktop().Cursor().pixels, watch);
}

TEST_F(Cursors, TakeATint) {
    constexpr int kBrush = 128;
    CCursor::set_cursor(kBrush, true);
    EXPECT_TRUE(Shows(0xC03028));
    const uint32_t green = 0x00C000;
    CCursor::set_cursor(kBrush, true, &green);
    EXPECT_TRUE(Shows(green));
    EXPECT_FALSE(Shows(0xC03028));
}
