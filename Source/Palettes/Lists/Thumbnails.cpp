/*
 * Makes small pictures of documents, layers and masks, and keeps them by owner and size. Each
 * public Get chooses where its pictures are kept and a function that supplies one full-width
 * document row; the common Get returns the kept picture or scales those rows down into a new one.
 * Owners are known by address alone, so Forget has to reach the caches when one changes or goes
 * away. The rest draws the rows of the lists that show such pictures and holds their size modes.
 */
#include "Source/Palettes/Lists/Thumbnails.h"

#include "Platform/Events/LateInput.h"
#include "RIPLib/Source/Combine/CombineProcedures.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Compositing/DepthStack.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/Compositing/ThumbnailRows.h"
#include "Source/Document/Picture.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Selections/Masks/LayerMasks.h"
#include "Source/Shapes/Shape.h"
#include "Source/Shapes/ShapeRaster.h"
#include "Source/Shell/SettingsRecords.h"
#include "Source/Text/Geometry/FloatGeometry.h"
#include "Source/Text/TextLayer.h"

// --- Rows of the owners. Items show by themselves: without their opacity and composite method.

namespace {

using Pixels = std::span<uint32_t>;

// What a row has of a rectangle; empty when it has nothing.
Rect Covered(const Rect& bounds, int row, Pixels line) {
    const Rect whole = make_rect(row, 0, row + 1, static_cast<int>(line.size()));
    Rect covered;
    SectRect(&bounds, &whole, &covered);
    return covered;
}

// The item's pixels are addressed from its own corner: with an offset of 100 down and 30 across,
// document row 120 from column 50 is its row 20 from column 20. They pass through the shared
// itembuf, whose earlier contents are lost. The covered part must not be empty; LayItem sees to
// that.
void LayPixels(picture* item, const Rect& covered, Pixels line) {
    const int count = RectWidthOf(covered);
    read_wet_combined(item, {false, covered.top - item->offset_v, covered.left - item->offset_h, count}, itembuf);
    RIP_fc_max_mask_flat(line.data() + covered.left, itembuf, static_cast<int16_t>(count));
}

// Draws the live shape with full opacity and the default methods by changing it for the moment.
// Everything changed is put back at the end, so a way out in between would leave the user's shape
// altered.
void LayShape(shape* item, const Rect& covered, Pixels line) {
    // The line holds a single row, so the row is moved to 0 while the columns stay as they are.
    const Rect local = offset_rect(covered, 0, -covered.top);
    // Taken before set_method is called, so that the last line can put back the flags as they
    // were.
    const uint32_t flags = item->flags;
    const auto fillOpacity = std::exchange(item->fill_opacity, UINT16_MAX);
    const auto strokeOpacity = std::exchange(item->stroke_opacity, UINT16_MAX);
    item->set_method(false, kCombineDefault);
    item->set_method(true, kCombineDefault);
    // The fill goes first so that the stroke lies over it. Where a part has a layer of its own,
    // those pixels are used and the outline is not rendered.
    for (const bool stroke : {false, true}) {
        if (layer* copy = stroke ? item->stroke_layer : item->fill_layer)
            LayPixels(copy, covered, line);
        else if (stroke ? item->is_stroked() : item->is_filled())
            render_shape(item, &covered, 1, line.data(), 1, static_cast<int16_t>(line.size()), &local, stroke, false,
                         false);
    }
    item->flags = flags, item->fill_opacity = fillOpacity, item->stroke_opacity = strokeOpacity;
}

void LayText(CText* text, const Rect& covered, Pixels line) {
    if (!text) return;
    const Rect local = offset_rect(covered, 0, -covered.top);
    // Moves the text up by the number of the row: for row 120, what stands at 120 in the document
    // lands in row 0 of the line.
    const DTAffine2D toLine{1, 0, 0, 1, 0, static_cast<float>(-covered.top)};
    text->RenderOpaque(toLine, line.data(), 1, static_cast<int32_t>(line.size()), &local);
}

// Whatever is neither shape nor text is treated as a picture without a check, so groups must be
// kept out before this; Get does so.
void LayItem(cruiser* item, int row, Pixels line) {
    const Rect covered = Covered(item->bounds, row, line);
    if (EmptyRect(&covered)) return;
    if (item->kind == CruiserKind::Shape) return LayShape(static_cast<shape*>(item), covered, line);
    if (item->kind == CruiserKind::Text) return LayText(static_cast<text_cruiser*>(item)->text, covered, line);
    LayPixels(static_cast<picture*>(item), covered, line);
}

// Starts with the outside value everywhere and reads the mask only where its extent meets the row.
// With an extent from 50 down and 10 across, document row 70 is the mask's row 20, and its column
// 0 lands at place 10 of the line.
void LayMask(user_mask* mask, const Rect& extent, uint8_t outside, int row, Pixels line) {
    std::vector<uint8_t> values(line.size(), outside);
    if (const Rect covered = Covered(extent, row, line); !EmptyRect(&covered))
        mask->pixels->pb_get_mask_packed(row - extent.top, covered.left - extent.left, RectWidthOf(covered),
                                         values.data() + covered.left, false);
    // Spreads the grey over three channels and makes it opaque: 0x80 becomes 0xFF808080. The whole
    // line is overwritten.
    std::ranges::transform(values, line.begin(), [](uint32_t grey) { return 0xFF000000 | grey * 0x010101; });
}

std::vector<CThumbnails*>& Caches() {
    // Held by a reference to an object that is not deleted, so ~CThumbnails can still remove
    // itself while other statics are being destroyed.
    static auto& caches = *new std::vector<CThumbnails*>; // documents may go as late as the program ends
    return caches;
}

} // namespace

// --- The cache

std::unique_ptr<CThumbnails> CreateThumbnailContainer(canvas* document) {
    return std::make_unique<CThumbnails>(document);
}

// Each cache enters itself in the list and must leave it when destroyed, since Forget calls
// through these pointers.
CThumbnails::CThumbnails(canvas* document) : document_(document) { Caches().push_back(this); }
CThumbnails::~CThumbnails() { std::erase(Caches(), this); }

void CThumbnails::MapDisposer::operator()(PixMapHandle map) const { free_pixmap(map); }

// Goes through the caches of all documents, as an owner may have pictures in more than one. An
// owner that is deleted has to be forgotten, or a new object at the same address would be given
// its pictures.
void CThumbnails::Forget(const void* owner) {
    for (CThumbnails* cache : Caches())
        cache->Dirty(owner);
}

void CThumbnails::Empty() {
    owners_.clear();
    // The combined pictures are kept apart from owners_, so clearing the map does not reach them.
    DirtyCombined();
}

// Asks about one size: a picture kept at 32 does not make 64 ready. An entry without pictures, as
// a failed Get leaves behind, counts as dirty, while a null owner does not.
bool CThumbnails::IsDirty(const void* owner, int16_t size) const {
    const auto found = owners_.find(owner);
    return owner && (found == owners_.end() || !found->second.contains(size));
}

PixMapHandle CThumbnails::Get(Sizes& sizes, const canvas* doc, int16_t size, std::optional<uint32_t> ground,
                              const LineSource& source) {
    // A kept picture is returned before the document is looked at. It belongs to the cache, so
    // callers must not free it or hold on to it after its owner is made dirty.
    if (const auto found = sizes.find(size); found != sizes.end()) return found->second.get();
    if (!doc) doc = canvas::main_buffer;
    if (!doc || size < 1 || doc->height < 1 || doc->width < 1) return nullptr;
    // The longer side gets the wanted size: a document 3000 wide and 1000 high at 64 gives 64 by
    // 21, each pixel standing for 46.875 of the document's. Documents smaller than the size are
    // enlarged.
    const double scale = static_cast<double>(size) / std::max(doc->height, doc->width), step = 1 / scale;
    // At least one pixel remains, so that a document 10000 by 20 at 64 still gets a height of 1
    // where rounding gives 0.
    const auto scaled = [scale](int length) { return static_cast<int16_t>(std::max(1.0, std::round(length * scale))); };
    const int16_t height = scaled(doc->height), width = scaled(doc->width);
    // Asks for the thumbnail and one document row at four bytes a pixel: (21 * 64 + 3000) * 4 is
    // 17376 bytes for the example above.
    if (!RIP_memory_prep(static_cast<uint64_t>(height * width + doc->width) * 4)) return nullptr;
    const PixMapHandle map = make_pixmap(height, width);
    if (!map) return stop_alert(kNoMemoryMessage), nullptr;
    const Shares rows{step, doc->height}, columns{step, doc->width};
    std::vector<uint32_t> line(static_cast<size_t>(doc->width));
    // Moves on by exactly the width after each row, which relies on the pixmap's rows following
    // each other without padding.
    auto* out = reinterpret_cast<uint32_t*>((*map)->baseAddr);
    for (int v = 0; v < height; ++v, out += width)
        reduce_row(v, {out, static_cast<size_t>(width)}, rows, columns, ground, line, source);
    // Entered only when all rows are done; from here the cache owns the map.
    sizes[size].reset(map);
    return map;
}

PixMapHandle CThumbnails::Get(canvas* doc, int16_t size) {
    if (!doc) return nullptr;
    const LineSource source = [doc](int row, Pixels line) {
        pb_get_thumbnail_row(doc, static_cast<int16_t>(row), line.data());
    };
    // Another document's picture goes under its own address, so that it does not take the place of
    // this document's combined one.
    const bool foreign = document_ && doc != document_;
    return Get(foreign ? owners_[doc] : combined_, doc, size, doc->paper_color, source);
}

// An ordinary item is scaled by the size of the whole document, so it appears at its place in it,
// and has no ground colour. An item that is itself a document is scaled by its own size and laid
// on its own paper. Groups have no picture.
PixMapHandle CThumbnails::Get(cruiser* item, int16_t size) {
    if (!item || item->kind == CruiserKind::Group) return nullptr;
    if (!item->is_document)
        return Get(owners_[item], document_, size, {}, [item](int row, Pixels line) { LayItem(item, row, line); });
    auto* doc = static_cast<canvas*>(item);
    return Get(owners_[item], doc, size, doc->paper_color,
               [doc](int row, Pixels line) { get_wet_combined(doc, row, 0, doc->width, line.data()); });
}

PixMapHandle CThumbnails::Get(user_mask* channel, int16_t size) {
    if (!channel) return nullptr;
    // Has to come first: a layer mask has an extent and an outside value, which the general case
    // below would ignore.
    if (auto* mask = dynamic_cast<layer_mask*>(channel)) return Get(mask, size);
    return Get(owners_[channel], document_, size, 0, [channel](int row, Pixels line) {
        // The extent begins at 0 and reaches as far as a coordinate can, so the mask is read over
        // the full width of each row.
        LayMask(channel, {0, 0, INT16_MAX, INT16_MAX}, 0, row, line);
    });
}

PixMapHandle CThumbnails::Get(layer_mask* mask, int16_t size) {
    if (!mask) return nullptr;
    // The ground is the outside value as a grey, 255 giving 0xFFFFFF, the same one LayMask puts
    // around the extent.
    return Get(owners_[mask], document_, size, mask->Outside() * 0x010101,
               [mask](int row, Pixels line) { LayMask(mask, mask->GetFullRect(), mask->Outside(), row, line); });
}

// --- The lists

Rect CThumbListUmbrane::RowOf(int index, const Rect& area) {
    // Only the start index shifts the rows, so an item before it gets a place above the area: with
    // start 3 and height 40, item 2 begins 40 above.
    const int top = area.top + (index - GetStartIndex()) * GetItemHeight();
    return make_rect(top, area.left, top + GetItemHeight(), area.right);
}

void CThumbListUmbrane::OnDraw(WindowRef window, const Rect& area) {
    OnResizeHeight(static_cast<int16_t>(RectHeightOf(area)));
    // The last row may reach beyond the area; the clip cuts it off there.
    const CRegionClipper clip(area, window);
    int16_t index = GetStartIndex();
    for (; canvas::main_buffer && index < GetLastIndex() && RowOf(index, area).top < area.bottom; ++index)
        OnDrawItem(index, area, window);
    if (const int top = RowOf(index, area).top; top < area.bottom)
        Look::fill(make_rect(top, area.left, area.bottom, area.right), Look::colours().panel);
}

void CThumbListUmbrane::DrawItemBackground(bool selected, const Rect& row) {
    Look::fill(row, selected ? GetHighlightColor() : Look::colours().panel);
    // The lowest pixel line of the row belongs to the divider, so it is drawn after the ground.
    Look::fill(make_rect(row.bottom - 1, row.left, row.bottom, row.right), Look::colours().line);
}

void CThumbListUmbrane::DrawTextLabel(const unsigned char* text, const Rect& rect) {
    DrawQDText(text, rect, kLabelFont, kJustLeft, false);
}

// The well goes one pixel beyond the picture on each side and is drawn before it, so a frame
// remains visible. A picture 64 wide and 32 high in a square of 64 begins 16 below its top.
void CThumbListUmbrane::DrawPixMap(PixMapHandle map, int16_t size, Point topLeft) {
    const Rect square = make_rect(topLeft.v, topLeft.h, topLeft.v + size, topLeft.h + size);
    const Rect place = map ? centred_rect(square, RectHeightOf((*map)->bounds), RectWidthOf((*map)->bounds)) : square;
    Look::well(inset_rect(place, -1, -1), {});
    draw_masked_pic(map, place, nullptr, false);
}

void CThumbListUmbrane::DrawBox(const Rect& rect, bool highlighted, bool emphasised, bool filled) {
    const Look::Palette& colours = Look::colours();
    if (filled) Look::fill(rect, highlighted ? colours.selected : colours.panel);
    // A filled box without emphasis gets no outline; an unfilled one gets at least the thin line,
    // as nothing else would show it.
    if (emphasised || !filled) Look::outline(rect, 2, emphasised ? 2 : 1, emphasised ? colours.accent : colours.line);
}

void CThumbListUmbrane::DrawEyeBox(WindowRef, Rect& rect, bool highlighted, bool open) {
    DrawBox(make_rect(rect.top, rect.left, rect.bottom - 1, rect.left + 19), highlighted, false, true);
    const int middle = (rect.top + rect.bottom) / 2;
    // Changes the caller's rectangle to the icon's place: a row from 100 to 140 with its left at 0
    // gives 113 to 127 down and 3 to 18 across.
    rect = make_rect(middle - 7, rect.left + 3, middle + 7, rect.left + 18);
    draw_icon(open ? "eye" : "eye-closed", rect, open);
}

// True only if the press is the second one and on the same item. The index is replaced either way,
// so the next press is compared with this one.
bool CThumbListUmbrane::IsDoubleClick(Point where, int16_t index) {
    const bool same = std::exchange(last_index, index) == index;
    return last_click.Add(where, LastInputTicks(), GetDblTime() - 1) && same;
}

// Only looks at the click memory, without adding the press, and uses the same time limit as
// IsDoubleClick so that both judge alike.
int16_t CThumbListUmbrane::PressedIndex(Point where, int16_t index) const {
    return last_click.IsSecond(where, LastInputTicks(), GetDblTime() - 1) ? last_index : index;
}

// --- Their modes

constexpr int16_t kLayersRecord = 1, kMasksRecord = 2;

CThumbListSettings* CThumbListSettings::GetThumbListSettings() {
    static CThumbListSettings m_ThumbList;
    return &m_ThumbList;
}

// Leaves both modes within kSizes, which the size getters index without a check.
void CThumbListSettings::Init() {
    const auto read = [](int16_t id) {
        uint32_t mode = 1;
        if (const auto record = LoadRecord('ThSz', id, sizeof mode); !record.empty())
            FieldReader{record.data()}(0, mode);
        return static_cast<int16_t>(mode < std::size(kSizes) ? mode : 1);
    };
    layers = read(kLayersRecord);
    masks = read(kMasksRecord);
}

void CThumbListSettings::WriteSettings() const {
    for (const auto& [id, mode] : {std::pair<int16_t, int32_t>{kLayersRecord, layers}, {kMasksRecord, masks}}) {
        uint8_t record[sizeof mode];
        FieldWriter{record}(0, mode);
        WriteRecord('ThSz', id, record, "PRTS");
    }
}

// With layers at 1, a call with 2 stores it and updates the layer list; a call with 1, -1 or 4
// changes nothing.
void CThumbListSettings::FloatersThumbnailModeChange(int16_t mode) {
    if (mode >= 0 && mode < std::ssize(kSizes) && std::exchange(layers, mode) != mode)
        update_void_dispatcher(UpdateCategory::LayerList, false);
}

void CThumbListSettings::MasksThumbnailModeChange(int16_t mode) {
    if (mode >= 0 && mode < std::ssize(kSizes) && std::exchange(masks, mode) != mode)
        update_void_dispatcher(UpdateCategory::MaskList, false);
}
