/*
 * Turns a font's characters into glyphs and keeps them, with the kerning, for the whole run. The
 * font plays its outline into a sink, which gathers closed contours of cubic curves, scaled to the
 * em of text layers and with y pointing down. These are then sorted into outer contours and holes.
 * Glyphs are found by the address of their font and by code, so asking again gives the same
 * object.
 */
#include "Source/Text/Characters.h"

#include "Source/Text/Outline/OutlineFont.h"

#include <map>
#include <utility>

namespace {

class TATMContext : public TQzOutlineSink {
public:
    explicit TATMContext(float scale) : scale(scale) {}

    int32_t BeginPath(const TOutlinePoint& first, bool) override {
        contour = {};
        Append(FontTransform(first));
        return 0;
    }
    // Lines have controls too, so that they bend along a curve.
    int32_t LineTo(const TOutlinePoint& end) override {
        const Vector2D to = FontTransform(end);
        return Curve(Third(last, to), Third(to, last), to);
    }
    int32_t CurveTo(const TOutlinePoint& control, const TOutlinePoint& end) override {
        const Vector2D pull = FontTransform(control), to = FontTransform(end);
        // A quadratic stays the same curve as a cubic whose controls lie two thirds of the way
        // from each end to its one control: from 0 by 3 to 6 gives 2 and 4.
        return Curve(Third(pull, last), Third(pull, to), to);
    }
    int32_t BezierTo(const TOutlinePoint& control1, const TOutlinePoint& control2, const TOutlinePoint& end) override {
        return Curve(FontTransform(control1), FontTransform(control2), FontTransform(end));
    }
    int32_t EndPath() override {
        if (contour.points.empty()) return 0;
        if (const Vector2D first = contour.points[0].position; last != first)
            Curve(Third(last, first), Third(first, last), first);
        // The last point now repeats the first, to which DTShape::Segment leads back by itself.
        contour.points.pop_back();
        // Some fonts mark places by a contour of one point, which covers nothing.
        if (contour.points.size() > 1) contours.push_back(std::exchange(contour, {}));
        return 0;
    }

    std::vector<DTShape> contours;

private:
    static Vector2D Third(Vector2D from, Vector2D to) { return from + (to - from) / 3; }
    Vector2D FontTransform(const TOutlinePoint& p) const { return {p.x * scale, -p.y * scale}; }
    // The controls rest on the point itself until Curve knows where the next one is.
    void Append(Vector2D p) { contour.points.push_back({last = p, p, p}); }
    int32_t Curve(Vector2D control1, Vector2D control2, Vector2D end) {
        if (contour.points.empty()) Append(last);
        contour.points.back().control1 = control1;
        contour.points.back().control2 = control2;
        Append(end);
        return 0;
    }

    float scale;
    DTShape contour;
    Vector2D last;
};

// Strokes of a glyph may overlap: only what runs the other way round is a hole, of the smallest contour around it.
std::vector<DTShape> Nested(std::vector<DTShape> contours) {
    // Largest first: a parent is then in the list before its holes, and the search from the back
    // meets the smallest one first.
    std::ranges::stable_sort(contours, std::greater(), [](const DTShape& c) { return std::abs(c.Area()); });
    std::vector<DTShape> outer;
    for (DTShape& contour : contours) {
        const auto parent = std::find_if(outer.rbegin(), outer.rend(), [&](const DTShape& other) {
            // Directions are only compared, so it does not matter which way a font winds. An
            // island in a hole runs like the contour around both and becomes an outer one itself.
            return other.BoundaryOrientation() != contour.BoundaryOrientation() &&
                   std::ranges::any_of(contour.points,
                                       [&](const TShapePoint& p) { return other.PtInside(p.position); });
        });
        (parent != outer.rend() ? parent->children : outer).push_back(std::move(contour));
    }
    for (DTShape& contour : outer)
        contour.Orient(Winding::clockwise);
    return outer;
}

std::optional<Glyph> BuildGlyph(const TQzFont& font, uint8_t code) {
    const float scale = kTextEm / font.GetSize();
    TATMContext context(scale);
    TQzCharacterMetrics metrics;
    if (font.BuildOutline(code, metrics, context) != 0) return std::nullopt;
    return Glyph{Nested(std::move(context.contours)), metrics.advance.x * scale};
}

} // namespace

const Glyph* GetCharacter(const CFont& font, uint8_t code) {
    static std::map<const CFont*, std::map<int, std::optional<Glyph>>> fonts;
    // The entry comes before the glyph, so a failure stays as an empty one and is not tried again.
    // A map's nodes do not move, which keeps the returned pointers good.
    const auto [entry, is_new] = fonts[&font].try_emplace(code);
    if (is_new) {
        // A letter that the font lacks is borrowed.
        const CFont* other = font.fFont->HasCharacter(code) ? nullptr : UI_font();
        // A borrowed letter is scaled by the size of the font that lends it.
        entry->second = BuildGlyph(other && other->fFont->HasCharacter(code) ? *other->fFont : *font.fFont, code);
    }
    return entry->second ? &*entry->second : nullptr;
}

float GetKerning(const CFont& font, uint8_t first, uint8_t second) {
    static std::map<const CFont*, std::map<int, float>> fonts;
    const auto [entry, is_new] = fonts[&font].try_emplace(first << 8 | second);
    // An offset of 65536 is a whole em, which makes 36 units; -6554 gives about -3.6.
    if (is_new) entry->second = static_cast<float>(font.GetKerningOffset(first, second)) * kTextEm / kFixedOne;
    return entry->second;
}
