/*
 * Sets the pointer and keeps the cursors that were loaded. set_cursor tries a coloured cursor when
 * asked for one and otherwise takes the plain one from find_cursor. Both kinds are kept in the one
 * LoadedCursors object, whose tables fill as ids are first used and whose flag can hold back
 * changes altogether.
 */
#include "Source/Dialogs/Cursors.h"

#include "Source/Core/Utilities.h"
#include "Source/Dialogs/DialogHooks.h"

namespace Tessary::Umbrane {
namespace {

struct LoadedCursors {
    bool suppressed = false;
    Cursor arrow;
    std::map<int, Cursor> plain;
    std::map<int, CCrsrHandle> coloured;

    LoadedCursors() { GetQDGlobalsArrow(&arrow); }
};
LoadedCursors& Loaded() {
    static auto* cursors = new LoadedCursors; // cursors are shown to the very end
    return *cursors;
}

} // namespace

void CCursor::set_supress_cursor_change(bool suppress) { Loaded().suppressed = suppress; }

const Cursor* CCursor::find_cursor(int id) {
    LoadedCursors& cursors = Loaded();
    if (id == kArrowCursor) return &cursors.arrow;
    auto known = cursors.plain.find(id);
    if (known == cursors.plain.end()) {
        const CursHandle resource = GetCursor(static_cast<int16_t>(id));
        // A missing cursor is stored as the arrow, so its resource is looked for only once.
        known = cursors.plain.emplace(id, resource ? **resource : cursors.arrow).first;
    }
    return &known->second;
}

CCrsrHandle CCursor::find_color_cursor(int id) {
    std::map<int, CCrsrHandle>& cursors = Loaded().coloured;
    if (const auto known = cursors.find(id); known != cursors.end()) return known->second;
    const CCrsrHandle cursor = GetCCursor(static_cast<int16_t>(id));
    // Failures are not kept, so a missing cursor is asked for again at each use.
    if (cursor) cursors.emplace(id, cursor);
    return cursor;
}

// Changes the first colour that is not white, in the cached cursor itself, so a tint stays until
// another replaces it.
void CCursor::colorize_cursor(CCrsrHandle cursor, uint32_t rgb) {
    if (!(*cursor)->crsrMap) return;
    ColorTable& table = **(*(*cursor)->crsrMap)->pmTable;
    // The last entry is never looked at.
    for (int i = 0; i < table.ctSize; ++i) {
        RGBColor& colour = table.ctTable[i].rgb;
        if (colour.red == 0xFFFF && colour.green == 0xFFFF && colour.blue == 0xFFFF) continue;
        make_RGBColor(&colour, rgb == 0xFFFFFF ? 0xFFFFFE : rgb); // white would not be found the next time
        return;
    }
}

void CCursor::set_cursor(int id, bool colour, const uint32_t* tint) {
    if (Loaded().suppressed) return;
    if (id != kBrushOutlineCursor) dialog_hooks.pointer_changes();
    if (colour) {
        if (const CCrsrHandle cursor = find_color_cursor(id)) {
            if (tint) colorize_cursor(cursor, *tint);
            SetCCursor(cursor);
            return;
        }
    }
    // Also reached when the coloured cursor is missing: then the plain one with the same id
    // serves, and failing that the arrow.
    SetCursor(find_cursor(id));
}

} // namespace Tessary::Umbrane

void set_wait_cursor() { Tessary::Umbrane::CCursor::set_cursor(kWatchCursor, false, nullptr); }
void set_arrow_cursor() { Tessary::Umbrane::CCursor::set_cursor(kArrowCursor, false, nullptr); }

int painting_cursor(uint16_t style, uint16_t index) {
    constexpr int cursors[][8] = {
        {128, 132, 130, 135, 129, 134, 131, 133}, {253, 254, 253, 254, 253, 254, 253, 254},
        {252, 252, 252, 252, 252, 252, 252, 252}, {228, 232, 230, 235, 229, 234, 231, 233},
        {236, 240, 238, 243, 237, 242, 239, 241}, {244, 248, 246, 251, 245, 250, 247, 249},
    };
    if (index == 1) return kSinglePixelCursor;
    // Index picks the column and style the row, and values out of range take the first. Style 4
    // with index 3 means row 3, column 2, counted from 0, which is 230.
    const size_t turn = index >= 2 && index <= 8 ? index - 1 : 0;
    return cursors[style >= 1 && style <= std::size(cursors) ? style - 1 : 0][turn];
}
