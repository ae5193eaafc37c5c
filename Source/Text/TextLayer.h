// Text layers.
#pragma once

#include "Source/Document/Cruiser.h"

struct DTAffine2D;
struct layer;

// The text of a layer: characters, font, colours, shadow and curve.
class CText {
public:
    virtual ~CText() = default;

    virtual bool Empty() const = 0;
    virtual double GetOpacity() const = 0;
    virtual int16_t GetShadowMethod() const = 0;
    virtual double GetShadowOpacity() const = 0;
    virtual int16_t GetBlurMethod() const = 0;
    virtual double GetBlurAmplitude() const = 0;
    virtual int16_t GetShadowBlurMethod() const = 0;
    virtual double GetShadowBlurAmplitude() const = 0;

    virtual void Render(const DTAffine2D& view, uint32_t* pixels, int32_t rows, int32_t row_length,
                        const Rect* clip) = 0;
    virtual void RenderSelection(const DTAffine2D& view, uint32_t* pixels, int32_t rows, int32_t row_length,
                                 const Rect* clip) = 0;
    virtual void GenerateShapes(canvas* doc, cruiser_group* into) = 0;
    // New layers that are linked nowhere.
    virtual bool RasterizeTextIntoLayers(layer*& body, layer*& shadow, bool& shadow_made) = 0;
};

struct text_cruiser : cruiser {
    CText* text = nullptr; // owned

    text_cruiser() = default;
    // A copy names the source's text: give it its own at once.
    text_cruiser(const text_cruiser&) = default;
    text_cruiser& operator=(const text_cruiser&) = default;
    ~text_cruiser() override;
};

// A copy with a text of its own, linked nowhere; null when memory runs out.
text_cruiser* copytext(const text_cruiser* item);
// Puts image layers of the text, and of its shadow, in its place.
void convert_text_to_layers(text_cruiser* item, bool undoable);
void translate_text(text_cruiser* item, const Fixed* offset);

bool text_clipboard_has_text(); // of characters cut or copied while typing
