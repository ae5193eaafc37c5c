// The characters of a text on their lines, with the caret and the selection. Layout is in placement space, where the
// em is 36 units and the first line is justified against (0, 0).
#pragma once

#include "Source/Text/Characters.h"
#include "Source/Text/ObjectPlacement.h"

#include <optional>
#include <string>

struct cruiser_group;

// From one character to before another; a caret when both are the same.
struct TextRange {
    size_t start = 0, end = 0;

    size_t size() const { return end - start; }
    friend bool operator==(const TextRange&, const TextRange&) = default;
};

// How the letters of a text stand, at some scale. Along a curve the angle is that of the letters against it.
inline DTMasterAffine2D letter_form(const text_parameters& p, double scale) {
    return {.scaleX = p.ratio,
            .scaleY = 1 - p.ratio,
            .slant = p.slant,
            .scale = scale,
            .angle = p.curve_mode == kNoCurve ? p.angle : 0};
}

class CTextPlacement : public CObjectPlacement {
public:
    using CObjectPlacement::CObjectPlacement;

    size_t Count() const { return fCharacters.size(); }
    std::string GetText() const;
    void Replace(TextRange range, std::string_view text); // the caret goes behind it
    // After a change of the parameters or the curve.
    void UpdateProperties(const CFont* font, const DTMasterAffine2D& master);

    float LineLength() const; // of the longest line, in the picture

    // All that is drawn at full size, with box and curve.
    DTBounds GetDisplayBounds() const;
    // Those of the body or of the shadow, the last letter lowest.
    void GenerateShapes(bool shadow, cruiser_group* into) const;

    // --- Caret, selection and box. Points are in the picture.

    TextRange GetSelection() const { return fSelection; }
    void SetSelection(TextRange range); // starts the blinking anew
    bool BlinkCaret();                  // true when it has come or gone
    DTBounds CalculateCaretBounds() const;
    size_t FindInsertionPoint(Vector2D p) const;
    size_t OnNextLine(size_t position, bool below) const; // the same when there is none
    // From line to line the caret keeps to the place where it began, also past shorter ones, until it is set otherwise.
    float Column(size_t position) const;
    void KeepColumn(float column) { fColumn = column; }
    TextRange WordSearch(size_t position) const;
    size_t NextWord(size_t position, bool forward) const; // behind the next one, or before the last
    bool PointInsideTextBox(Vector2D p, float zoom) const;
    void RenderSelectionIntoPicture(CPicture* picture, const CRect& rect, const DTAffine2D& view, bool is_typed) const;

private:
    void RenderShapes(Vector2D offset, const CRect& rect, const DTAffine2D& view, const SpanPainter& paint) override;
    void LayOut();
    size_t LayOutLine(size_t first, float y);
    PointMapping GlyphTransform(const CCharacter& character, Vector2D offset = {}) const;

    bool IsRigid() const { return fParameters.curve_mode == kTurnedOnCurve; }
    float LineHeight() const { return kTextEm * fParameters.leading; }
    DTBounds LineBox(Vector2D point, float width) const;
    Vector2D CaretPoint(size_t position) const;
    std::array<Vector2D, 2> CaretLine() const;
    DTBounds CalculatePlacementSpaceTextBounds(float zoom) const;
    // The box, or that of each rigid letter, with the point by which it goes along the curve.
    void ForEachBox(float zoom, const std::function<void(const DTBounds&, Vector2D centre)>& visit) const;
    void RenderOriginIntoPicture(CPicture* picture, const CRect& rect, const DTAffine2D& view) const;

    std::vector<CCharacter> fCharacters;
    const CFont* fFont = nullptr;
    bool fDisplayMessage = true; // a damaged font is reported once
    Vector2D fEnd;               // where the next character would go
    TextRange fSelection;
    std::optional<float> fColumn;
    bool fCaretVisible = true;
    uint32_t fBlinkTime = 0;
};
