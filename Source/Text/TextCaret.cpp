// The box around a text that is edited, its caret and its selection.
#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"
#include "RIPLib/Source/Combine/ScanLineCombine.h"
#include "Source/Text/TextPlacement.h"

namespace {

// A tick is about a sixtieth of a second, so the caret changes a little less than twice a second.
constexpr uint32_t kBlinkTicks = 34;
constexpr CPixel kMarkColour{0x8080FF}, kHighlight{0xFFC000};

// Or a digit.
bool is_letter(char code) {
    constexpr UniChar kFirstAccented = 0xC0, kFirstMark = 0x2000;
    const UniChar c = UnicodeFromMacRoman(static_cast<uint8_t>(code));
    // Curly quotes, dashes and other marks lie from 0x2000 on and are no letters: U+00E9 passes,
    // U+201C doesn't.
    return c < 128 ? std::isalnum(c) != 0 : c >= kFirstAccented && c < kFirstMark;
}
// A hyphen isn't among them, so "well-known" is one word to WordSearch.
bool parts_words(char code) {
    constexpr char kDash = '\xD1';
    return code == ' ' || code == kCarriageReturn || code == kDash;
}

} // namespace

void CTextPlacement::SetSelection(TextRange range) {
    // The ends may come in either order and may lie beyond the text: with five characters, {9, 2}
    // becomes {2, 5}. RenderSelectionIntoPicture takes its subspan without a check and relies on
    // this.
    const auto [start, end] = std::minmax(range.start, range.end);
    fSelection = {std::min(start, Count()), std::min(end, Count())};
    // The column belonged to the old place; without it, Column measures from the new one.
    fColumn.reset();
    fCaretVisible = true;
    // A caret that has just been moved stays visible for a full interval, however near the next
    // blink was.
    fBlinkTime = TickCount() + kBlinkTicks;
}

// True when the caret has changed and so has to be drawn again. A selection that isn't empty stops
// the blinking.
bool CTextPlacement::BlinkCaret() {
    if (fSelection.size() > 0 || TickCount() < fBlinkTime) return false;
    fBlinkTime = TickCount() + kBlinkTicks;
    fCaretVisible = !fCaretVisible;
    return true;
}

// The point lies on the baseline and y grows downwards. With a line height of 40 and a baseline at
// 100 the box reaches from 70 to 110; a width of 0 leaves the line of the caret.
DTBounds CTextPlacement::LineBox(Vector2D point, float width) const {
    DTBounds box;
    box.AddPoint({point.x, point.y - 0.75f * LineHeight()});
    box.AddPoint({point.x + width, point.y + 0.25f * LineHeight()});
    return box;
}

// There is one more place for the caret than there are characters: the last is behind them, at
// fEnd.
Vector2D CTextPlacement::CaretPoint(size_t position) const {
    return position < Count() ? fCharacters[position].point : fEnd;
}

std::array<Vector2D, 2> CTextPlacement::CaretLine() const {
    const Vector2D point = CaretPoint(fSelection.start);
    const DTBounds box = LineBox(point, 0);
    return {TransformPoint({point.x, box.top}, point), TransformPoint({point.x, box.bottom}, point)};
}

DTBounds CTextPlacement::CalculateCaretBounds() const {
    DTBounds bounds;
    for (const Vector2D end : CaretLine())
        bounds.AddPoint(end);
    return bounds;
}

DTBounds CTextPlacement::CalculatePlacementSpaceTextBounds(float zoom) const {
    const Vector2D pixel = OneScreenPixel(zoom);
    // Starting from fEnd gives an empty text a box too, one screen pixel wide before the margin is
    // added.
    DTBounds box = LineBox(fEnd, Count() == 0 ? pixel.x : 0);
    for (const CCharacter& character : fCharacters)
        box.Add(LineBox(character.point, character.box_width));
    // A negative inset widens the box, by three pixels of the screen at any zoom.
    box.Inset(-3 * pixel.x, -3 * pixel.y);
    return box;
}

void CTextPlacement::ForEachBox(float zoom, const std::function<void(const DTBounds&, Vector2D)>& visit) const {
    // Characters have boxes of their own just where the text is rigid; otherwise one box holds it
    // all, and an empty text takes this way too.
    if (!IsRigid() || Count() == 0) return visit(CalculatePlacementSpaceTextBounds(zoom), {});
    const Vector2D pixel = OneScreenPixel(zoom);
    for (const CCharacter& character : fCharacters) {
        if (character.code == kCarriageReturn) continue;
        DTBounds box = LineBox(character.point, character.box_width);
        box.Inset(-pixel.x, -pixel.y);
        visit(box, character.GetMiddlePoint());
    }
}

bool CTextPlacement::PointInsideTextBox(Vector2D p, float zoom) const {
    bool inside = false;
    ForEachBox(zoom, [&](const DTBounds& box, Vector2D centre) {
        const std::vector<Vector2D> outline = TransformedOutline(box, FullTransform(centre), 1);
        int crossings = 0;
        // An odd number of crossed edges means inside. The loop adds no closing edge, so the
        // outline has to end at the point where it began.
        for (size_t i = 1; i < outline.size(); ++i)
            crossings += findcrossing(p, outline[i], outline[i - 1]);
        inside |= crossings % 2 != 0;
    });
    return inside;
}

// Measured to the middle of each line's box: the top of a letter is nearer to the baseline above than to its own.
size_t CTextPlacement::FindInsertionPoint(Vector2D p) const {
    size_t nearest = 0;
    float least = INFINITY;
    // Count() is included, so that a click behind the last character can find the end. Of two
    // places equally near, the earlier stays.
    for (size_t i = 0; i <= Count(); ++i) {
        const Vector2D point = CaretPoint(i);
        // The box goes from 0.75 of the line height above the baseline to 0.25 below, which puts
        // its middle a quarter above.
        const float distance = (TransformPoint({point.x, point.y - LineHeight() / 4}, point) - p).GetSqrNorm();
        if (distance < least) least = distance, nearest = i;
    }
    return nearest;
}

float CTextPlacement::Column(size_t position) const { return fColumn.value_or(CaretPoint(position).x); }

size_t CTextPlacement::OnNextLine(size_t position, bool below) const {
    // Stepping up from 0 wraps round to the largest size_t, so the one test against Count() stops
    // both directions.
    const size_t step = below ? 1 : -1; // before the first it gets beyond the last
    const float start = CaretPoint(position).y, column = Column(position);
    size_t next = position;
    // Places with the same y are on the same line; this leaves the present one.
    while (next <= Count() && CaretPoint(next).y == start)
        next += step;
    // There is no line on that side, so the caret stays where it is.
    if (next > Count()) return position;
    const float line = CaretPoint(next).y;
    const auto distance = [&](size_t i) { return std::abs(CaretPoint(i).x - column); };
    size_t nearest = next;
    // On a line shorter than the column the nearest place is its end.
    for (; next <= Count() && CaretPoint(next).y == line; next += step)
        if (distance(next) < distance(nearest)) nearest = next;
    return nearest;
}

// Widens to the nearest separators first and then drops the marks at both ends: "(don't)" gives
// don't, with the apostrophe kept inside. A run of marks alone, such as "...", comes back whole.
TextRange CTextPlacement::WordSearch(size_t position) const {
    TextRange word{position, position};
    while (word.start > 0 && !parts_words(fCharacters[word.start - 1].code))
        --word.start;
    while (word.end < Count() && !parts_words(fCharacters[word.end].code))
        ++word.end;
    TextRange letters = word; // without the marks around them
    while (letters.start < letters.end && !is_letter(fCharacters[letters.start].code))
        ++letters.start;
    while (letters.start < letters.end && !is_letter(fCharacters[letters.end - 1].code))
        --letters.end;
    return letters.size() ? letters : word;
}

// The first pass goes over what isn't a letter, the second over the letters. In "one, two" this
// leads from 3 forward to 8, and from 5 back to 0.
size_t CTextPlacement::NextWord(size_t position, bool forward) const {
    // Asked before is_at_letter in the loop, which would otherwise look beyond the characters at
    // either end.
    const auto ends = [&] { return position == (forward ? Count() : 0); };
    const auto is_at_letter = [&] { return is_letter(fCharacters[forward ? position : position - 1].code); };
    for (const bool in_word : {false, true})
        while (!ends() && is_at_letter() == in_word)
            forward ? ++position : --position;
    return position;
}

void CTextPlacement::RenderSelectionIntoPicture(CPicture* picture, const CRect& rect, const DTAffine2D& view,
                                                bool is_typed) const {
    const float zoom = view.GetScale();
    for (const CCharacter& character : std::span(fCharacters).subspan(fSelection.start, fSelection.size())) {
        const DTBounds box = LineBox(character.point, character.box_width);
        // Darkening keeps the dark letters legible under the highlight.
        DTRenderPolygon(TransformedOutline(box, FullTransform(character.GetMiddlePoint()), zoom), view, rect,
                        FlatPainter(picture, kHighlight, 1, kScanDarken));
    }
    if (is_typed && fSelection.size() == 0 && fCaretVisible)
        DTRenderLines(CaretLine(), kMarkColour.Get(), view, picture, rect);
    RenderOriginIntoPicture(picture, rect, view);
    ForEachBox(zoom, [&](const DTBounds& box, Vector2D centre) {
        // On a curve that bends the box as a whole its sides are no longer straight, so its
        // outline is drawn as a line of many points.
        if (fParameters.curve_mode == kNoCurve || IsRigid())
            DTRenderHollowRect(box, OneScreenPixel(zoom), FullTransform(centre), view, rect,
                               FlatPainter(picture, kMarkColour, 1, kScanReplace));
        else
            DTRenderLines(TransformedOutline(box, FullTransform(), zoom), kMarkColour.Get(), view, picture, rect);
    });
    fCurve.RenderBezierIntoPicture(picture, rect, view);
}

// A cross of the same size on the screen at every zoom.
void CTextPlacement::RenderOriginIntoPicture(CPicture* picture, const CRect& rect, const DTAffine2D& view) const {
    // A screen pixel covers more of the picture the smaller the zoom, and the arms grow with it.
    const Vector2D arms = OneScreenPixel(view.GetScale()) * (0.15f * kTextEm);
    for (const Vector2D arm : {Vector2D{arms.x, 0}, Vector2D{0, arms.y}})
        DTRenderLines({{TransformPoint(arm * -1, {}), TransformPoint(arm, {})}}, kMarkColour.Get(), view, picture,
                      rect);
}
