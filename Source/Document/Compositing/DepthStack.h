// The impasto depth of a document's layers, and colour rows with their digital wet paint. The top byte of a depth pixel
// says how much of the lighting shows.
#pragma once

#include "Platform/Basics/Types.h"
#include "Source/Document/Compositing/ReliefLevel.h"

#include <optional>
#include <span>

struct Span;
struct canvas;
struct cruiser;
struct layer;
struct layer_mask;
struct picture;

inline constexpr uint32_t kNeutralDepth = 0xFF080000;
inline constexpr int32_t kDepthBase = 0x78000; // 7.5, what layers' depths are combined about

void get_wet_combined(picture* p, int16_t row, int16_t col, int16_t count, uint32_t* out);

// The depth of a document's layers below an item, along a row or down a column. The coverage of one image layer may
// come from an effect's preview row, which starts where the span does.
void pb_get_depth_composited(picture* doc, cruiser* stop, const Span& span, uint32_t* out, picture* previewed = nullptr,
                             const uint32_t* preview_row = nullptr);
// The depth of all layers in a part of the document, or of those below an item, while the selected ones are being
// dragged by so much.
void composite_depth(picture* doc, const Rect& area, Point drag, uint32_t* out, cruiser* stop = nullptr);
void pb_get_layer_depth(picture* p, int16_t row, int16_t col, int16_t count, uint32_t* out);

// How the relief of a layer lies on what is below: not at all when it has none.
int16_t depth_method_of(const layer& item);

// A layer becomes one with the picture below, row by row: changes that picture's own relief, if it has any, so that it
// looks as before. Paint without relief levels what it covers.
class ReliefMerge {
public:
    ReliefMerge(layer& item, picture& below);
    // The colours are those that the mask shows; they may change.
    void Row(const Span& at, std::span<uint32_t> colors, const layer_mask* mask);

private:
    layer& item_;
    picture& below_;
    std::optional<ReliefLevel> level_; // of paint that hides what is below
};
// Flat paint covers a part of the picture itself and its relief; the top byte of each colour says how clear it is.
void level_relief(picture& pixels, const Span& at, const uint32_t* paint);

// Whether relief lies below what the layer shows, and doesn't show itself.
bool hides_relief(canvas& doc, layer& item);
// Whether ridges below the layer show through its paint within an area.
bool adds_to_ridges(canvas& doc, layer& item, const Rect& area);
