/*
 * Turns the glyphs of installed fonts into nested contours in em units and draws them, large ones
 * from the outlines and the others from cached coverage bitmaps. A character is loaded when its
 * code is first asked for; its bitmaps are made on demand, for a scale and a place within the
 * pixel, and wait in a queue of limited length that the whole font shares. Bitmap and character
 * point at each other, so that a bitmap given to another glyph can be taken from its former one.
 * The font list keeps one font object for each face, so its users share these caches.
 */
#include "Source/Text/Outline/OutlineFont.h"

#include "Platform/Basics/Resources.h"
#include "Source/Core/ResourceHelpers.h"

#include <cmath>
#include <utility>

namespace {

constexpr size_t kMostBitmaps = 1000;
constexpr Fixed kLargestCachedScale = 128 * kFixedOne;

// Receives a glyph path by path: BeginPath, the segments, EndPath. Every segment is stored as a
// cubic curve, and y changes its sign, since it runs downwards here. `last` stays in the font's
// units, because the next segment is worked out in them.
class ContourBuilder : public TQzOutlineSink {
public:
    ContourBuilder(std::list<CShape>& contours, float scale) : contours(contours), scale(scale) {}

    int32_t BeginPath(const TOutlinePoint& first, bool) override {
        contour = {};
        contour.AddStart();
        contour.AddMoveTo(InEms(last = first));
        return 0;
    }
    // With both control points on its end the curve is straight, and ShapeSegments draws wings
    // that lie on an end as one edge.
    int32_t LineTo(const TOutlinePoint& end) override { return BezierTo(end, end, end); }
    int32_t CurveTo(const TOutlinePoint& control, const TOutlinePoint& end) override {
        // Raises a quadratic curve to the same curve as a cubic. From 0 by control 30 to 60, the
        // new control points are 20 and 40.
        const TOutlinePoint c1{last.x + 2 * (control.x - last.x) / 3, last.y + 2 * (control.y - last.y) / 3};
        return BezierTo(c1, {c1.x + (end.x - last.x) / 3, c1.y + (end.y - last.y) / 3}, end);
    }
    int32_t BezierTo(const TOutlinePoint& c1, const TOutlinePoint& c2, const TOutlinePoint& end) override {
        contour.AddCurveTo(InEms(c1), InEms(c2), InEms(last = end));
        return 0;
    }
    int32_t EndPath() override {
        contour.AddEnd();
        // A path without points is dropped. The exchange leaves an empty contour behind for the
        // next one.
        if (contour.fCount > 0) contours.push_back(std::exchange(contour, {}));
        return 0;
    }

private:
    CFixedPoint2 InEms(const TOutlinePoint& p) const {
        return {DoubleToFixed(p.x * scale), DoubleToFixed(-p.y * scale)};
    }

    std::list<CShape>& contours;
    float scale;
    CShape contour;
    TOutlinePoint last;
};

// Strokes of a glyph may overlap: only what runs the other way round is a hole.
bool IsHoleOf(CShape& inner, CShape& outer) {
    // Asking for the smaller area makes this one-sided: two contours can't be holes of each other.
    return inner.BoundaryOrientation() != outer.BoundaryOrientation() && inner.Area() < outer.Area() &&
           inner.Inside(&outer);
}

// Contours may come in any order. A new one sinks into the first contour whose hole it is; failing
// that, it takes in those that are holes of its own. If the inside of an "o" comes first, it
// stands alone until the outside arrives and adopts it.
void QueueInsert(std::list<CShape>& list, CShape contour) {
    for (CShape& other : list)
        if (IsHoleOf(contour, other)) return QueueInsert(other.fChildren, std::move(contour));
    for (auto other = list.begin(); other != list.end();) {
        if (!IsHoleOf(*other, contour)) {
            ++other;
            continue;
        }
        // The emptied entry is erased at once, and erase returns the next one, so the loop must
        // not step on here.
        QueueInsert(contour.fChildren, std::move(*other));
        other = list.erase(other);
    }
    list.push_back(std::move(contour));
}

// Small glyphs are rendered for several places within a pixel.
int SubPixelShift(Fixed scale) {
    // The result is a power of two: 8 places up to 10 pixels per em, 4 up to 16, 2 up to 22, then
    // 1. More than 3 would overrun the array of eight in fScaledCaches.
    return scale <= 10 * kFixedOne ? 3 : scale <= 16 * kFixedOne ? 2 : scale <= 22 * kFixedOne ? 1 : 0;
}

} // namespace

// To be called once for each element, since shapes and area are added to what is there. Dividing
// by the font's size brings everything to ems.
void CCharCacheElement::LoadOutline(int32_t code, const TQzFont& font) {
    const float scale = 1 / font.GetSize();
    std::list<CShape> contours;
    ContourBuilder builder(contours, scale);
    TQzCharacterMetrics metrics;
    font.BuildOutline(static_cast<uint16_t>(code), metrics, builder);
    fMetrics = {0, 0, DoubleToFixed(metrics.advance.x * scale), DoubleToFixed(-metrics.advance.y * scale)};

    for (CShape& contour : contours)
        QueueInsert(fShapes, std::move(contour));
    fBounds.Nullify();
    for (CShape& outline : fShapes) {
        // Directions may change only after the nesting is done, because IsHoleOf reads them.
        outline.Orient(kContourClockwise);
        fBounds.Add(outline.fBounds);
        fArea += outline.Area();
    }
    fInkBounds = fBounds;
    const double box = fBounds.Width() / 65536.0 * fBounds.Height() / 65536.0;
    // A box of 1 by 1 em with an outline area of 0.25 is scaled by sqrt(0.25) to 0.5 by 0.5, which
    // has that area. A glyph without area, such as a space, keeps its plain bounds.
    if (fArea > 0 && box > 0) fInkBounds.ScaleAboutCenter(DoubleToFixed(std::sqrt(fArea / box)));
}

// Codes outside 0 to 65535 give null. A map doesn't move its entries, so the pointer stays good as
// long as the font.
CCharCacheElement* CFont::CharCacheElementPointer(int32_t code) {
    if (code < 0 || code > UINT16_MAX) return nullptr;
    const auto [entry, is_new] = fCharacters.try_emplace(code);
    if (is_new) entry->second.LoadOutline(code, *fFont);
    return &entry->second;
}

// These are the cached shapes themselves, not a copy: what a caller changes, later renders will
// see.
std::list<CShape>* CFont::BeginUsingShapes(int32_t code) {
    CCharCacheElement* glyph = CharCacheElementPointer(code);
    return glyph ? &glyph->fShapes : nullptr;
}

void CFont::GetMetrics(int32_t code, TCharacterMetrics& metrics) {
    const CCharCacheElement* glyph = CharCacheElementPointer(code);
    metrics = glyph ? glyph->fMetrics : TCharacterMetrics{};
}

Fixed CFont::GetKerningOffset(int32_t first, int32_t second) const {
    return DoubleToFixed(fFont->FindKerning(static_cast<uint16_t>(first), static_cast<uint16_t>(second)) /
                         fFont->GetSize());
}

// A full cache gives up its oldest bitmap that is large enough, or else its oldest.
GlyphBitmap& CFont::NewBitmap(size_t size) {
    // Age counts from when a bitmap was made; drawing it again doesn't make it younger.
    if (fBitmapQueue.size() < kMostBitmaps) return fBitmapQueue.emplace_back();
    auto old = std::ranges::find_if(fBitmapQueue, [&](const GlyphBitmap& b) { return b.pixels.capacity() >= size; });
    // The former owner's slot has to be cleared, or that glyph would be drawn with another one's
    // pixels.
    if (old == fBitmapQueue.end()) old = fBitmapQueue.begin();
    *old->slot = nullptr;
    // splice relinks the entry without moving it in memory, so pointers to it remain valid, and it
    // now counts as the newest.
    fBitmapQueue.splice(fBitmapQueue.end(), fBitmapQueue, old);
    return *old;
}

GlyphBitmap& CFont::BuildCachedBitmap(const CCharCacheElement& glyph, Fixed scale, Fixed offset) {
    CAffine2D xf{scale, 0, 0, scale, offset, 0};
    CBounds bounds = glyph.fBounds;
    xf.TransformBounds(&bounds);
    CRect rect;
    if (!bounds.Null()) bounds.ConvertToRect(rect);
    const size_t size = static_cast<size_t>(rect.Width()) * static_cast<size_t>(rect.Height());
    GlyphBitmap& bitmap = NewBitmap(size);
    bitmap.rect = rect;
    // Old pixels must be cleared, as composite_mask8 adds to what a row holds. The vector also
    // needs its final size before data() is taken below.
    bitmap.pixels.assign(size, 0);

    CMask8 mask;
    mask.Init(static_cast<int16_t>(rect.Height()), static_cast<int16_t>(rect.Width()), bitmap.pixels.data());
    const CRect whole(0, 0, rect.Height(), rect.Width());
    // The rectangle's corner moves to 0, 0, where the scan converter's area begins; so this has to
    // follow the computing of `rect`.
    xf.Translate({-rect.left * kFixedOne, -rect.top * kFixedOne});
    // All outlines in one render: a hole may reach across several strokes.
    fScanConverter->StartRender(true, whole.right, whole.bottom);
    for (const CShape& outline : glyph.fShapes)
        ShapeSegments(fScanConverter, the_bezier_evaluator, &outline, &xf, &whole);
    MaskSpans spans{&mask, kFixedOne};
    fScanConverter->Render(&spans, scanprocmask8);
    return bitmap;
}

const GlyphBitmap* CFont::GetCharacterBitmap(int32_t code, Fixed scale, const CFixedPoint2& pen, int32_t& pixelX) {
    CCharCacheElement* glyph = CharCacheElementPointer(code);
    if (!glyph) return nullptr;
    const int shift = SubPixelShift(scale);
    // At 12 pixels per em there are 4 places. A pen at 5.3 gives 21.2, rounded to 21: pixel 5,
    // place 1, a bitmap rendered at an offset of 0.25. A pen at 5.9 rounds to 24, which is pixel
    // 6, place 0. The 64 bits keep the shifted pen from overflowing.
    const auto place = static_cast<int32_t>(((int64_t{pen.x} << shift) + 0x8000) >> 16);
    const int32_t within = place & ((1 << shift) - 1);
    pixelX = place >> shift;
    GlyphBitmap*& slot = glyph->fScaledCaches[scale][within];
    if (!slot) {
        slot = &BuildCachedBitmap(*glyph, scale, within * kFixedOne >> shift);
        // NewBitmap follows this pointer when it takes the bitmap away. It may be kept because
        // entries of the maps don't move.
        slot->slot = &slot;
    }
    return slot;
}

void CFont::CachedDrawCharacter(CPicture* picture, int32_t code, Fixed scale, CFixedPoint2& pen, CPixel colour,
                                Fixed opacity, int16_t method, const CRect* clip) {
    CCharCacheElement* glyph = CharCacheElementPointer(code);
    if (!glyph) return;
    const CRect whole(0, 0, picture->Height(), picture->Width());
    CRect shown = whole;
    if (clip) shown.Intersect(*clip);

    // Very large glyphs would need large bitmaps, so they are drawn from the outlines, at the
    // pen's exact place.
    if (scale > kLargestCachedScale) {
        const CAffine2D xf{scale, 0, 0, scale, pen.x, pen.y};
        for (CShape& outline : glyph->fShapes) {
            // RenderShapeIntoPicture reads colour and opacity from the shape, so they are written
            // into the cached outline before each render.
            outline.fFillColor = colour;
            outline.fFillOpacity = opacity;
            RenderShapeIntoPicture(fScanConverter, &outline, method, &xf, picture, &shown);
        }
    } else if (!glyph->fShapes.empty()) {
        int32_t x = 0;
        const GlyphBitmap& bitmap = *GetCharacterBitmap(code, scale, pen, x);
        CRect placed = bitmap.rect;
        // Only x has places within a pixel; y goes to the nearest whole one.
        placed.Translate({x, (pen.y + 0x8000) >> 16});
        shown.Intersect(placed);
        if (shown.Width() > 0 && shown.Height() > 0) {
            CMask8 mask, mask_part;
            CPicture picture_part;
            mask.Init(static_cast<int16_t>(placed.Height()), static_cast<int16_t>(placed.Width()),
                      const_cast<uint8_t*>(bitmap.pixels.data()));
            // Both views are cut to `shown`, so that their pixels correspond one to one.
            mask.SubSlice(&placed, &shown, &mask_part);
            picture->SubSlice(&whole, &shown, &picture_part);
            mask_part.Composite(&picture_part, colour, method, opacity);
        }
    }
    // Glyphs without outlines advance the pen too, but an invalid code has returned before this.
    // An advance of 0.5 em at scale 20 is 10 pixels.
    pen = pen + CFixedVector2(glyph->fMetrics.advance_x, glyph->fMetrics.advance_y) * scale;
}

CFont* CFontList::LoadFont(const TQzString& name) {
    for (CFont& font : fFonts)
        if (font.fFont->GetName().IsEqualNotCaseSensitive(name)) return &font;
    // FindFont may answer with a font that is already listed under another name; GetFont then
    // returns the existing entry.
    return GetFont(fFontList->FindFont(name));
}

CFont* CFontList::GetFont(TQzFont* font) {
    if (!font) return nullptr;
    // Faces are told apart by their address. Since fFonts is a list, pointers given out earlier
    // survive the growth.
    const auto known = std::ranges::find(fFonts, font, &CFont::fFont);
    return known != fFonts.end() ? &*known : &fFonts.emplace_back(font, fScanConverter);
}

// By families, each with its plain face first, and the upright ones before the slanted.
void CFontList::AddAllOutlineFonts() {
    // The slant counts first, then the remaining style bits, where 4 and above count alike: styles
    // 5 and 9 keep the order in which they were found, thanks to the stable sort.
    const auto place = [](const TQzFont& font) {
        constexpr uint32_t kNamed = 4;
        const uint32_t style = font.GetFontStyle() & ~kQzMadeUpStyleName;
        return std::pair(style & kQzItalic, std::min(style & ~kQzItalic, kNamed));
    };
    std::vector<TQzFont*> faces;
    for (const std::unique_ptr<TQzFont>& font : fFontList->Fonts())
        if (font->GetFontType() <= kQzPostScript) faces.push_back(font.get());
    std::ranges::stable_sort(faces, [&](const TQzFont* a, const TQzFont* b) {
        const TQzString &family = a->GetDisplayName(), &other = b->GetDisplayName();
        // Two names of which neither is greater belong to one family, and only then does the style
        // decide.
        return other > family || (!(family > other) && place(*a) < place(*b));
    });
    for (TQzFont* font : faces)
        GetFont(font);
}

CFontList& the_font_list() {
    static CFontList list(&TFontList::GetFontList(), the_scan_converter);
    // Asked on every call, so an empty list is filled again later if no font was found at first.
    if (list.fFonts.empty()) list.AddAllOutlineFonts();
    return list;
}

CFont* UI_font() {
    // Looked up once; a null result is kept as well.
    static CFont* const font = [] {
        constexpr int16_t kFontName = 124;
        Str255 text;
        GetIndString(text, kTextList, kFontName);
        TQzDynamicString name;
        name.FromPPtr(text);
        return the_font_list().LoadFont(name);
    }();
    return font;
}
