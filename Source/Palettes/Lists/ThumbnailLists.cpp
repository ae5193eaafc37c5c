/*
 * Draws lists of rows with small pictures, tells double clicks in them, and keeps the size mode of
 * the layer and mask thumbnails. OnDraw walks the visible items and leaves each to the derived
 * list, which builds its row from the drawing helpers. The modes live in one shared object: Init
 * reads them, WriteSettings stores them in the same form, and a change of mode updates the list
 * concerned.
 */
#include "Source/Palettes/Lists/ThumbnailLists.h"

#include "Platform/Events/LateInput.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Picture.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/SettingsRecords.h"

// Rows are counted from the first one shown: with start 3, height 40 and an area from 100, item 5
// lies at 180 to 220.
Rect CThumbListUmbrane::RowOf(int index, const Rect& area) {
    const int top = area.top + (index - GetStartIndex()) * GetItemHeight();
    return make_rect(top, area.left, top + GetItemHeight(), area.right);
}

void CThumbListUmbrane::OnDraw(WindowRef window, const Rect& area) {
    // Comes before the indices are read, so a list whose range depends on its height can adapt it
    // first.
    OnResizeHeight(static_cast<int16_t>(RectHeightOf(area)));
    const CRegionClipper clip(area, window);
    int16_t index = GetStartIndex();
    for (; canvas::main_buffer && index < GetLastIndex() && RowOf(index, area).top < area.bottom; ++index)
        OnDrawItem(index, area, window);
    // The index is now the first one not drawn, so this fills what lies below the rows, or the
    // whole area if there is no document.
    if (const int top = RowOf(index, area).top; top < area.bottom)
        Look::fill(make_rect(top, area.left, area.bottom, area.right), Look::colours().panel);
}

void CThumbListUmbrane::DrawItemBackground(bool selected, const Rect& row) {
    Look::fill(row, selected ? GetHighlightColor() : Look::colours().panel);
    Look::fill(make_rect(row.bottom - 1, row.left, row.bottom, row.right), Look::colours().line);
}

void CThumbListUmbrane::DrawTextLabel(const unsigned char* text, const Rect& rect) {
    DrawQDText(text, rect, kLabelFont, kJustLeft, false);
}

void CThumbListUmbrane::DrawPixMap(PixMapHandle map, int16_t size, Point topLeft) {
    const Rect square = make_rect(topLeft.v, topLeft.h, topLeft.v + size, topLeft.h + size);
    // A picture smaller than the square is centred in it; without one the well takes the whole
    // square.
    const Rect place = map ? centred_rect(square, RectHeightOf((*map)->bounds), RectWidthOf((*map)->bounds)) : square;
    Look::well(inset_rect(place, -1, -1), {});
    draw_masked_pic(map, place, nullptr, false);
}

void CThumbListUmbrane::DrawBox(const Rect& rect, bool highlighted, bool emphasised, bool filled) {
    const Look::Palette& colours = Look::colours();
    if (filled) Look::fill(rect, highlighted ? colours.selected : colours.panel);
    if (emphasised || !filled) Look::outline(rect, 2, emphasised ? 2 : 1, emphasised ? colours.accent : colours.line);
}

void CThumbListUmbrane::DrawEyeBox(WindowRef, Rect& rect, bool highlighted, bool open) {
    // Stops one pixel above the bottom, which leaves the dividing line of DrawItemBackground
    // visible.
    DrawBox(make_rect(rect.top, rect.left, rect.bottom - 1, rect.left + 19), highlighted, false, true);
    const int middle = (rect.top + rect.bottom) / 2;
    rect = make_rect(middle - 7, rect.left + 3, middle + 7, rect.left + 18);
    draw_icon(open ? "eye" : "eye-closed", rect, open);
}

bool CThumbListUmbrane::IsDoubleClick(Point where, int16_t index) {
    const bool same = std::exchange(last_index, index) == index;
    // Add stands before the test of the item, so that each press is recorded, also one on another
    // item.
    return last_click.Add(where, LastInputTicks(), GetDblTime() - 1) && same;
}

// To be asked before IsDoubleClick takes in the same press, because that replaces last_index.
int16_t CThumbListUmbrane::PressedIndex(Point where, int16_t index) const {
    return last_click.IsSecond(where, LastInputTicks(), GetDblTime() - 1) ? last_index : index;
}

// --- Their modes

constexpr int16_t kLayersRecord = 1, kMasksRecord = 2;

CThumbListSettings* CThumbListSettings::GetThumbListSettings() {
    static CThumbListSettings m_ThumbList;
    return &m_ThumbList;
}

void CThumbListSettings::Init() {
    const auto read = [](int16_t id) {
        uint32_t mode = 1;
        if (const auto record = LoadRecord('ThSz', id, sizeof mode); !record.empty())
            FieldReader{record.data()}(0, mode);
        // The mode is unsigned here, so a stored -1 becomes very large and falls back to 1 like
        // any other mode without a size. A missing record leaves 1 too.
        return static_cast<int16_t>(mode < std::size(kSizes) ? mode : 1);
    };
    layers = read(kLayersRecord);
    masks = read(kMasksRecord);
}

void CThumbListSettings::WriteSettings() const {
    // The modes are widened to 32 bits, the size Init asks for.
    for (const auto& [id, mode] : {std::pair<int16_t, int32_t>{kLayersRecord, layers}, {kMasksRecord, masks}}) {
        uint8_t record[sizeof mode];
        FieldWriter{record}(0, mode);
        WriteRecord('ThSz', id, record, "PRTS");
    }
}

void CThumbListSettings::FloatersThumbnailModeChange(int16_t mode) {
    // The range is tested before the exchange, so a mode without a size is not stored. Choosing
    // the present mode again causes no update.
    if (mode >= 0 && mode < std::ssize(kSizes) && std::exchange(layers, mode) != mode)
        update_void_dispatcher(UpdateCategory::LayerList, false);
}

void CThumbListSettings::MasksThumbnailModeChange(int16_t mode) {
    if (mode >= 0 && mode < std::ssize(kSizes) && std::exchange(masks, mode) != mode)
        update_void_dispatcher(UpdateCategory::MaskList, false);
}
