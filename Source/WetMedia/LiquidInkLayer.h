// Layers of liquid ink.
#pragma once

#include "Source/Document/Picture.h"

#include <array>
#include <span>
#include <vector>

struct CEmap;

struct liquid_ink_parameters {
    float threshold = 0; // ink shows where it is higher; -0.5 to 2
    float amount = 0;    // of relief, to 10
    // Its surface. The first three shares, in 4.12, are lit with a gloss, lit without one, and mirrored.
    std::array<float, 6> lighting{0.3f, 0.7f};
    std::array<int16_t, 6> shares{1229, 2867};
    uint32_t more = 0; // these two are only carried through files
    uint8_t flag = 0;
};

// Its depth plane holds the heights of the ink, as floats, and its wet plane the colours.
struct liquid_ink_layer : layer {
    liquid_ink_parameters parameters;

    // A layer over a rectangle, linked nowhere; null when memory runs out.
    static liquid_ink_layer* Create(canvas* doc, const Rect* r);
    // Puts an image layer in its place, with undo records; false when nothing has changed.
    bool Commit();

    // Makes the visible pixels of a part anew; null for all.
    void m2d_draw_R(const Rect* r);
    void ColoursChanged(const Rect& area) override { m2d_draw_R(&area); }

private:
    void DrawPart(const Rect& area, const CEmap* light);
    uint32_t texture_point(const CEmap&, float here, float right, float below, uint32_t color) const;
};

// Adds one to the current document, to paint on.
void do_new_liquid_ink_layer(bool first, bool floating);
void recompute_all_liquid_ink_layers(); // of the active document, after its light has changed

// The parameters as a document's file keeps them; nothing for other items.
std::vector<uint8_t> pack_liquid_ink(const cruiser&);
bool unpack_liquid_ink(cruiser&, std::span<const uint8_t> data);
