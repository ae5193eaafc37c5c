// The mask that hides parts of a layer: a channel with a place in the document. It moves when its layer
// moves, and grows by whole tiles alone, so that the tiles that undo has kept can be put back.
#pragma once

#include "Source/Document/Masks/Channels.h"

#include <memory>

struct cruiser;
struct original_mask;

struct layer_mask : user_mask {
    bool stored_flag = true;
    bool enabled = true;
    Rect mask_rect; // the extent of the database, in document coordinates
    // As it was before it was scaled or turned by its item's handles, and where in the database the result begins.
    std::shared_ptr<const original_mask> original;
    Point original_at;

    const Rect& GetFullRect() const { return mask_rect; }
    void SetOutside(uint8_t value) override;
    uint8_t ValueAt(Point place) const; // in the document; 0 hides
    // The mask bytes over the layer tile at a document position, rows of 960 bytes; good until the next call.
    const uint8_t* GetApplyTile(int16_t row, int16_t column);
    static bool IsLayerMaskSelected(const cruiser* item, const canvas* doc);

    void scale(double x_factor, double y_factor); // its place alone
    void Resample(double x_factor, double y_factor);
    // About the line before a column or row of the document.
    void FlipHorizontal(int axis);
    void FlipVertical(int axis);
};

// Where in the document the pixels of an item begin, or those of its mask while that is being painted. Null: of what
// the current stroke paints.
int16_t GetOrgX(cruiser* item = nullptr);
int16_t GetOrgY(cruiser* item = nullptr);

// Over both rectangles, and over the item's bounds and one rectangle. False when it has a mask already.
bool initialize_layer_mask(cruiser* item, const Rect& a, const Rect& b, uint8_t value);
bool new_layer_mask(cruiser* item, const Rect& rect, uint8_t value);
bool copy_layer_mask(cruiser* source, cruiser* target);
void dispose_layer_mask(cruiser* item);
void dispose_layer_mask(layer_mask* mask);
bool apply_layer_mask(cruiser* item);
// What it hides becomes clear, and the mask goes; one out of use stays so.
void merge_layer_mask(cruiser* item);
// Gives the target a new mask of the source's opacity; the source may become opaque wherever it has any.
bool copy_transparency_to_layer_mask(picture* source, cruiser* target, const Rect& rect, bool make_opaque);
// Moves the transparency of an image layer into a mask; null: of the current layer.
void new_layer_mask_from_trans(cruiser* item);
// Lets the mask cover the layer and a rectangle. False without a mask, or when it would become too large.
bool layer_mask_cover_oversize(cruiser* item, const Rect& rect);
// Takes the mask along after its item has moved away from these bounds.
void layer_mask_follow(cruiser* item, const Rect& before);
// Undo has kept tiles of a mask that began at `corner` then. Gives the copy the tiles that the mask has got since.
void match_layer_mask_tiles(picture_database& copy, Point corner, const layer_mask& mask);
