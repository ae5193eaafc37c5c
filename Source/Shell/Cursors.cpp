/*
 * Loads cursor resources by number, keeps them for later use and shows them. set_cursor() is the
 * way in: it stops if changes are suppressed, has the current tool erase its ghost, then tries the
 * colour cursor if asked and falls back on the plain one. Both caches, the arrow and the suppress
 * flag live in one object that is made on first use.
 */
#include "Source/Shell/Cursors.h"

#include "Source/Core/Utilities.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/Tool.h"

namespace Tessary::Umbrane {
namespace {

constexpr int kArrow = -1;
constexpr int kWatch = 4;
constexpr int kBesideBrushOutline = 155;

struct LoadedCursors {
    bool suppressed = false;
    Cursor arrow;
    std::map<int, Cursor> plain;
    std::map<int, CCrsrHandle> coloured;

    LoadedCursors() { GetQDGlobalsArrow(&arrow); }
};
LoadedCursors& Loaded() {
    static LoadedCursors cursors;
    return cursors;
}

} // namespace

void CCursor::set_supress_cursor_change(bool suppress) { Loaded().suppressed = suppress; }

const Cursor* CCursor::find_cursor(int id) {
    LoadedCursors& cursors = Loaded();
    if (id == kArrow) return &cursors.arrow;
    auto known = cursors.plain.find(id);
    if (known == cursors.plain.end()) {
        const CursHandle resource = GetCursor(static_cast<int16_t>(id));
        // A missing resource is remembered as the arrow and not looked for again.
        known = cursors.plain.emplace(id, resource ? **resource : cursors.arrow).first;
    }
    // Entries of a std::map stay where they are, so the pointer outlives later loads.
    return &known->second;
}

CCrsrHandle CCursor::find_color_cursor(int id) {
    std::map<int, CCrsrHandle>& cursors = Loaded().coloured;
    if (const auto known = cursors.find(id); known != cursors.end()) return known->second;
    const CCrsrHandle cursor = GetCCursor(static_cast<int16_t>(id));
    // A failed load isn't kept, so the next call tries again.
    if (cursor) cursors.emplace(id, cursor);
    return cursor;
}

void CCursor::colorize_cursor(CCrsrHandle cursor, uint32_t rgb) {
    if (!(*cursor)->crsrMap) return;
    ColorTable& table = **(*(*cursor)->crsrMap)->pmTable;
    // The last entry is never looked at.
    for (int i = 0; i < table.ctSize; ++i) {
        RGBColor& colour = table.ctTable[i].rgb;
        // White is passed over; the first other colour takes the tint, and the rest stay.
        if (colour.red == 0xFFFF && colour.green == 0xFFFF && colour.blue == 0xFFFF) continue;
        make_RGBColor(&colour, rgb);
        return;
    }
}

void CCursor::set_cursor(int id, bool colour, const uint32_t* tint) {
    if (Loaded().suppressed) return;
    // Beside the brush's outline the ghost has to stay visible.
    if (id != kBesideBrushOutline) Tools::CToolSelector::GetCurrentTool()->EraseGhost(UmbrEditArea::GetCurrent(), true);
    if (colour) {
        if (const CCrsrHandle cursor = find_color_cursor(id)) {
            if (tint) colorize_cursor(cursor, *tint);
            SetCCursor(cursor);
            return;
        }
    }
    SetCursor(find_cursor(id));
}

} // namespace Tessary::Umbrane

void set_wait_cursor() { Tessary::Umbrane::CCursor::set_cursor(Tessary::Umbrane::kWatch, false, nullptr); }
void set_arrow_cursor() { Tessary::Umbrane::CCursor::set_cursor(Tessary::Umbrane::kArrow, false, nullptr); }
