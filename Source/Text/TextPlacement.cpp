/*
 * Keeps the characters of a text, sets them on lines and gives out their outlines for painting,
 * bounds and shapes. Replace and UpdateProperties both end in LayOut, which places line after line
 * and then measures the letters through GlyphTransform. Each character caches its glyph and its
 * bounds; both are dropped when font, form or curve change, and the bounds alone when the letter
 * moves. Painting relies on these caches, so a change of the parameters has to pass through
 * UpdateProperties first.
 */
#include "Source/Text/TextPlacement.h"

#include "Platform/Basics/Text.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Outlines/Shape.h"

#include <utility>

std::string CTextPlacement::GetText() const {
    std::string text;
    for (const CCharacter& character : fCharacters)
        text += character.code;
    return text;
}

void CTextPlacement::Replace(TextRange range, std::string_view text) {
    const auto at = [this](size_t i) { return fCharacters.begin() + static_cast<ptrdiff_t>(std::min(i, Count())); };
    // Erasing and inserting may move the storage, so only the iterator each call returns is used
    // afterwards. Putting "ab" in place of 2 to 5 leaves the caret at 4.
    auto next = fCharacters.erase(at(range.start), at(range.end));
    next = fCharacters.insert(next, text.size(), {});
    for (const char code : text)
        (next++)->code = code;
    SetSelection({range.start + text.size(), range.start + text.size()});
    LayOut();
}

void CTextPlacement::UpdateProperties(const CFont* font, const DTMasterAffine2D& master) {
    // Another font may be damaged too, so its message is due again.
    if (std::exchange(fFont, font) != font) fDisplayMessage = true;
    fAffine.Master(master);
    fColumn.reset(); // the letters move
    for (CCharacter& character : fCharacters)
        character.glyph = nullptr, character.bounds.reset();
    LayOut();
}

// Only what has moved is measured again.
void CTextPlacement::LayOut() {
    constexpr int16_t kCannotLayOut = 164;
    float y = 0;
    // A last pass with first equal to Count() is wanted: it gives an empty text, or one that ends
    // in a carriage return, its empty line and sets fEnd there.
    for (size_t first = 0; first <= Count(); y += LineHeight())
        first = LayOutLine(first, y) + 1;
    DTBounds all;
    bool damaged = false;
    for (CCharacter& character : fCharacters) {
        // Carriage returns never get a glyph, so theirs isn't missed.
        damaged |= !character.glyph && character.code != kCarriageReturn;
        if (!character.glyph) continue;
        if (!character.bounds) {
            character.bounds.emplace();
            for (const DTShape& contour : character.glyph->contours)
                character.bounds->Add(contour.MappedBounds(GlyphTransform(character)));
        }
        all.Add(*character.bounds);
    }
    TransformUpdate(all);
    // The flag is only used up when there is something to report.
    if (damaged && std::exchange(fDisplayMessage, false)) stop_alert(kCannotLayOut);
}

float CTextPlacement::LineLength() const {
    float left = 0, right = 0;
    for (const CCharacter& character : fCharacters) {
        left = std::min(left, character.point.x);
        right = std::max(right, character.point.x + character.box_width);
    }
    // The factor is how long one unit along the line becomes in the picture: a centred line from
    // -50 to 50 with a factor of 0.5 is 50 long.
    return (right - left) * Vector2D{fAffine.a, fAffine.b}.GetNorm();
}

// Answers where the line ends: at its carriage return, or with the text.
size_t CTextPlacement::LayOutLine(size_t first, float y) {
    const float tracking = kTextEm * fParameters.tracking;
    const auto code = [this](size_t i) { return static_cast<uint8_t>(fCharacters[i].code); };
    const auto goes_on = [&](size_t i) { return i < Count() && code(i) != kCarriageReturn; };
    size_t end = first;
    float width = 0;
    for (; goes_on(end); ++end) {
        CCharacter& character = fCharacters[end];
        // A glyph stays until UpdateProperties drops it, so typing looks up just the new
        // characters.
        if (!character.glyph && fFont) character.glyph = GetCharacter(*fFont, code(end));
        character.box_width = character.GetWidth();
        // Tracking and kerning belong to the gap between two letters. The last one goes without,
        // or a centred line would stand off its middle.
        if (character.glyph && goes_on(end + 1))
            character.box_width += tracking + GetKerning(*fFont, code(end), code(end + 1));
        width += character.box_width;
    }
    // The justification's value counts half widths: a line of 100 starts at 0, -50 or -100.
    Vector2D pen{-width * static_cast<float>(fParameters.justification) / 2, y};
    for (size_t i = first; i < end; ++i) {
        // Letters before an edit in a left-justified line keep their place, and with it their
        // measured bounds.
        if (std::exchange(fCharacters[i].point, pen) != pen) fCharacters[i].bounds.reset();
        pen.x += fCharacters[i].box_width;
    }
    // The caret behind the last letter stands where another one would begin, so the tracking left
    // out above is added here.
    if (end > first) pen.x += tracking;
    (end < Count() ? fCharacters[end].point : fEnd) = pen;
    return end;
}

PointMapping CTextPlacement::GlyphTransform(const CCharacter& character, Vector2D offset) const {
    // The offset is added after the mapping, so a shadow is shifted in the picture and not along
    // the curve. The map holds `this` and must not outlive the placement.
    return [this, point = character.point, middle = character.GetMiddlePoint(), offset](Vector2D p) {
        return TransformPoint(p + point, middle) + offset;
    };
}

void CTextPlacement::RenderShapes(Vector2D offset, const CRect& rect, const DTAffine2D& view,
                                  const SpanPainter& paint) {
    for (const CCharacter& character : fCharacters) {
        if (!character.bounds) continue;
        DTBounds bounds = *character.bounds;
        bounds.Translate(offset);
        // Painting is confined to the letter's own area, and letters wholly outside the rectangle
        // cost no rendering.
        CRect area = view.TransformBounds(bounds).ConvertToRect();
        if (area.Outside(rect)) continue;
        area.Intersect(rect);
        DTRenderShapes(character.glyph->contours, GlyphTransform(character, offset), view, area, paint);
    }
}

DTBounds CTextPlacement::GetDisplayBounds() const {
    constexpr float kOriginArms = 6;
    DTBounds bounds = GetTextDisplayBounds();
    if (fParameters.shadow_method != kNoShadow) bounds.Add(GetShadowDisplayBounds());
    const Vector2D origin = TransformPoint({}, {});
    bounds.Add({origin.x - kOriginArms, origin.y - kOriginArms, origin.x + kOriginArms, origin.y + kOriginArms});
    // The outline is mapped point by point, as a turned or bent box reaches beyond its mapped
    // corners.
    ForEachBox(1, [&](const DTBounds& box, Vector2D centre) {
        for (const Vector2D p : TransformedOutline(box, FullTransform(centre), 1))
            bounds.AddPoint(p);
    });
    bounds.Add(fCurve.BezierPictureBounds());
    return bounds;
}

void CTextPlacement::GenerateShapes(bool shadow, cruiser_group* into) const {
    const TStandardProperties& part = shadow ? fParameters.shadow : fParameters.body;
    for (const CCharacter& character : fCharacters) {
        if (!character.glyph) continue;
        const PointMapping map = GlyphTransform(character, shadow ? fParameters.shadow_offset : Vector2D());
        // Each contour becomes a shape of its own, so a letter with two contours gives two shapes
        // of the same name.
        for (const DTShape& contour : character.glyph->contours) {
            std::unique_ptr<shape> made = contour.ConvertToShape(map, part.colour, part.opacity, part.method);
            if (!made) continue;
            SetPascal(made->name, {&character.code, 1}, 1);
            // From here on the group owns the shape.
            insqueue(&into->children, made.release());
        }
    }
}
