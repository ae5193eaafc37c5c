// Text layers: characters in an outline font that stay editable, and are drawn anew wherever they are needed.
#pragma once

#include "Platform/Events/ClickMemory.h"
#include "Source/Document/TextItem.h"
#include "Source/Text/TextOnCurve.h"

#include <optional>

class CTextPlacement;
class DocEvent;
struct TextRange;
struct layer;
struct text_cruiser;

inline constexpr size_t kLongestText = 1023;

struct text_coverage {
    uint8_t body = 0, shadow = 0;
    bool body_above = true;
};

// Setters bring the layer's bounds up to date. What they redraw, they redraw in the active document.
class CText {
public:
    CText(text_cruiser* layer, float resolution);
    CText(const CText&) = delete;
    virtual ~CText();

    bool Empty() const;
    std::string GetText() const; // Mac Roman
    void ChangeText(std::string_view text);

    const text_parameters& Parameters() const { return fParameters; }
    // False, and nothing changes, for numbers that no text can have. The place becomes whole pixels, as files keep it.
    bool SetParameters(const text_parameters& wanted);
    float GetResolution() const { return fResolution; }
    void SetResolution(float pixels_per_inch);
    float GetPixelSize() const { return fParameters.point_size * PixelsPerPoint(); }
    const DTCurve& GetCurve() const { return fCurveTransform.GetCurve(); }
    void SetCurve(const DTCurve& curve, Vector2D centre);
    // All letters lie on a curve that nobody has bent, and it stays on the page: this is the one that the text needs
    // after its lines became longer or shorter, when it has another.
    std::optional<DTCurve> FittingCurve(float length_before) const;
    void TakeFittingCurve(const DTCurve& fitting); // a centred text stays in its place
    CTextPlacement& Placement() const { return *fPlacement; }

    double GetOpacity() const { return fParameters.body.opacity; }
    int32_t GetShadowMethod() const { return fParameters.shadow_method; }
    double GetShadowOpacity() const { return fParameters.shadow.opacity; }
    bool IsBlurred() const { return fParameters.body.blur > 0; }
    bool HasShapelessShadow() const; // a soft one, or one inside the letters

    void RedrawFloater() const; // at the next update
    // Where it was and where it is: at once for a step of a drag.
    void RedrawChange(const Rect& before, bool at_once) const;

    // --- Editing at the caret. Each is a step of undo, and is recorded.

    // Letters that are typed one after another share their step. A script says whether this one goes on.
    void InsertCharacter(char code, std::optional<bool> goes_on = {});
    void DeleteCharacter(); // the selection, or what is before the caret
    void Copy() const;
    void Cut();
    void Clear();
    void Paste();
    void PasteInner(std::string_view text); // as much as fits
    void SetSelection(const TextRange& range);
    bool SelectionDown(Vector2D p, const DocEvent& e); // false outside its box

    // --- Drags. Handles count from the bottom left with the clock.

    void AdjustDown(const DocEvent& e, int handle);
    void SkewDown(const DocEvent& e, int handle);
    void RotateDown(const DocEvent& e);
    bool MoveCPDown(const DocEvent& e); // of the curve; false when nothing of it is under the pointer

    // --- Its look. The view leads from the picture to the pixels, of which those in `rect` are drawn.

    virtual void Render(const DTAffine2D& view, uint32_t* pixels, int32_t rows, int32_t columns, const Rect* rect);
    // Whatever its opacity and composite method, as for a thumbnail.
    void RenderOpaque(const DTAffine2D& view, uint32_t* pixels, int32_t rows, int32_t columns, const Rect* rect);
    // The box and curve; the caret is in the text that is typed.
    void RenderSelection(const DTAffine2D& view, uint32_t* pixels, int32_t rows, int32_t columns, const Rect* rect,
                         bool is_typed);
    text_coverage RenderMasksOnePixel(const DTAffine2D& view);
    void GenerateShapes(cruiser_group* into); // a shadow that shapes can't show becomes an image layer
    bool Shows(bool shadow) const;
    layer* TileRenderText(bool shadow); // linked nowhere; null when memory runs out
    // New layers that are linked nowhere, the shadow below; either may be missing. An inside shadow is part of the
    // body. False when memory runs out.
    bool RasterizeTextIntoLayers(layer*& body, layer*& shadow);

    // --- As files keep it

    std::vector<uint8_t> PackData() const;
    static bool HasCurve(std::span<const uint8_t> record);                       // all but the oldest
    bool UnpackData(std::span<const uint8_t> record, bool hostOrderCurveFloats); // false for a damaged one

private:
    float PixelsPerPoint() const;
    void TotalUpdate();
    void UpdateFloaterBounds();
    void Replace(int16_t command, const TextRange& range, std::string_view text, bool in_last_step = false);
    void RemoveSelection(int16_t command);
    void DragTo(const text_parameters& wanted);

    text_cruiser* fLayer;
    float fResolution;
    text_parameters fParameters;
    DTCurveTransformation fCurveTransform;
    std::unique_ptr<CTextPlacement> fPlacement;
    // Only carried from file to file.
    uint8_t fColorMethods = 0;
    bool fStoredFlag = true, fEditingShadow = false;
    ClickMemory fLastClick{3};
};

struct text_cruiser : text_item {
    CText* text = nullptr; // owned

    text_cruiser() { kind = CruiserKind::Text; }
    // A copy names the source's text: give it its own at once.
    text_cruiser(const text_cruiser&) = default;
    text_cruiser& operator=(const text_cruiser&) = default;
    ~text_cruiser() override;

    void Render(const DTAffine2D& view, uint32_t* pixels, int32_t rows, int32_t columns, const Rect* rect) override;
    void RenderOpaque(const DTAffine2D& view, uint32_t* pixels, int32_t rows, int32_t columns,
                      const Rect* rect) override;
    bool LetsThrough() const override;
};

// An empty text at a 16.16 place, in the current colour and the panel's font and size, linked nowhere.
text_cruiser* new_text(const Fixed* where, const canvas* doc);
// A copy with a text of its own, linked nowhere.
text_cruiser* copytext(const text_cruiser* item);
void update_text_layer_name(text_cruiser* item);
void name_after_text(const CText& text, cruiser* made);

// Both put what they make in the text's place. Without a step of undo of its own, text and shadow become one layer.
void convert_text_to_layers(text_cruiser* item, bool undoable);
void convert_text_to_shapes(); // the current layer

// --- For the commands and tools of layers

void translate_text(text_cruiser* item, const Fixed* offset);
// Both into the open step of undo.
void transform_text(text_cruiser* item, const DTAffine2D& change); // of places on the page, without mirroring them
void keep_text_size(text_cruiser* item); // in pixels, after the document has got its new resolution
text_coverage text_coverage_at(text_cruiser* item, Point window);
void move_text_shadow(text_cruiser* item, Fixed dx, Fixed dy);
// How far box and marks may reach beyond a text's bounds at the document's zoom, in its pixels.
int16_t text_marks_margin(const canvas& doc);
