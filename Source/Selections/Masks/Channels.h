// Channels, 8-bit masks beside a picture's pixels, and the mask list of a document. Mask databases hold four values to
// a cell, so a tile is 960 values wide.
#pragma once

#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "Source/Core/Queue.h"

struct canvas;
struct picture;

struct user_mask : queue {
    bool view_masked = false; // stored values are 255 less the selected amount
    bool visible = false;
    uint16_t opacity = 32768; // of the overlay that shows the channel
    Str63 name = {};
    uint32_t color = 0xFFFF0000;
    picture_database pixels;

    virtual ~user_mask() = default;
};

// A line of the mask list: the image, the current layer's mask, its channels, or a channel of the document.
struct mask_entry : queue {
    uint8_t kind = MaskKind::Image;
    bool selected = false;
    unsigned char name[68] = {};
    picture* layer = nullptr;
    user_mask* mask = nullptr; // not owned
};
inline bool is_channel(const mask_entry* entry) {
    return entry && entry->kind >= MaskKind::DocumentChannel && entry->kind <= MaskKind::LayerMask;
}

mask_entry* new_mask(canvas* doc, picture* p, uint8_t kind, const unsigned char* name, user_mask* mask);
void select_mask(canvas* doc, mask_entry* entry);

user_mask* new_user_mask(canvas* doc, picture* p, const unsigned char* name);
void dispose_user_mask(user_mask* mask);
// Frees a picture's channels, and a document's mask list.
void dispose_mask_params(picture* p);

// A channel's value at a pixel of its picture, in the top byte.
uint32_t load_pixel_mask(picture* p, user_mask* mask, int16_t x, int16_t y);

// The visible layer mask or channel of a picture; a document also looks at its current layer's mask.
user_mask* get_visible_user_mask(picture* p);
bool is_layer_mask_visible(picture* p);
bool mask_is_visible(const mask_entry* entry);

void mask_list_reset();
// Whether the document shows masks, after one has appeared or gone.
void update_canvas_view_mask();
