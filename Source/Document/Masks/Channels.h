// Channels, 8-bit masks beside a picture's pixels, and the mask list of a document. Mask databases hold four values to
// a cell, so a tile is 960 values wide.
#pragma once

#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "Source/Core/Queue.h"

#include <string>

struct canvas;
struct cruiser;
struct picture;

struct user_mask : queue {
    bool view_masked = false; // stored values are 255 less the selected amount
    bool visible = false;
    bool is_transparency = true; // in a TIFF file, for other programs; false when it came from one that didn't say so
    uint16_t opacity = 32768;    // of the overlay that shows the channel
    Str63 name = {};
    uint32_t color = 0xFFFF0000;
    picture_database pixels;

    virtual ~user_mask() = default;

    // The value of every place beyond it, also when it grows over that later.
    uint8_t Outside() const { return static_cast<uint8_t>(pixels->GetConstValue()); }
    virtual void SetOutside(uint8_t) {} // nothing is beyond a channel
    // Each puts new pixels in place of the old ones. The first two take the mask's size, and are false without memory.
    bool FlipHorizontal(int height, int width);
    bool FlipVertical(int height, int width);
    // By three shears; the rectangle gives the size, and becomes that of the result around the same centre.
    void Rotate(double angle, Rect* rect, uint8_t fill);
};

// A line of the mask list: the image, the current layer's mask, its channels, or a channel of the document.
struct mask_entry : queue {
    uint8_t kind = MaskKind::Image;
    bool selected = false;
    cruiser* layer = nullptr;
    user_mask* mask = nullptr; // not owned
};
inline bool is_channel(const mask_entry* entry) {
    return entry && entry->kind >= MaskKind::DocumentChannel && entry->kind <= MaskKind::LayerMask;
}

inline constexpr int kMostChannels = 32; // of one picture
inline constexpr int kMaskTileWidth = 4 * kTileSide;

// --- The mask list. Reading it brings it in step with the document's channels and its current layer: lines of masks
// that are gone go, the others stay the same objects, and without the selected one the image is selected.

listed<mask_entry> mask_lines(const canvas* doc);
void follow_masks(const canvas* doc); // does so without a reader
void start_mask_list(canvas* doc);    // with the image alone; a document without it has no lines
void select_mask(canvas* doc, mask_entry* entry);
int16_t num_masks(canvas* doc);
mask_entry* get_nth_mask(canvas* doc, int n);                     // from 0; null beyond the list
mask_entry* get_mask_line(const canvas* doc, const user_mask* m); // null for a mask that isn't listed
std::string mask_title(const mask_entry& entry);
// Of the current document, from 1 behind the image.
mask_entry* get_indexed_mask(int n);
// Appends the names behind the image's; returns the place of the selected one among them, or 0.
int16_t stuff_mask_menu(struct Menu* menu);

// --- Channels

user_mask* new_user_mask(canvas* doc, picture* p, const unsigned char* name); // null, after a message, beyond the most
void delete_user_mask(picture* p, user_mask* mask);
void dispose_user_mask(user_mask* mask); // one that is linked nowhere
// Frees a picture's channels, and a document's mask list.
void dispose_mask_params(picture* p);
bool new_mask_database(picture_database& pixels, picture* owner, int height, int width, uint8_t value);
// The values of a mask that lies over `from`, in a new database that lies over `to`.
bool relay_mask(picture_database& out, const user_mask& mask, const Rect& from, const Rect& to, picture* owner);

// Where the values of an entry's mask lie in the document.
Rect mask_extent(const canvas* doc, const mask_entry& entry);
// Values of a row in the mask's own places, in one byte of each word (3 is the top one) or packed.
inline void get_mask_span(user_mask* mask, int row, int column, int count, uint32_t* out, int byte) {
    mask->pixels->pb_get_mask(row, column, count, out, byte, false);
}
inline void put_mask_span(user_mask* mask, int row, int column, int count, const uint32_t* values, int byte) {
    mask->pixels->pb_put_mask(row, column, count, values, byte, false);
}
inline void get_mask_span_packed(user_mask* mask, int row, int column, int count, uint8_t* out) {
    mask->pixels->pb_get_mask_packed(row, column, count, out, false);
}
// A row of the document's places from a mask with that extent.
void get_mask_values(const user_mask& mask, const Rect& extent, uint8_t beyond, int y, int x, std::span<uint8_t> out);
// Sets a rectangle of the mask's own places to 255.
void clear_user_mask_rect(user_mask* mask, const Rect& r);
void clear_mask_rect(mask_entry* entry, const Rect& r); // of the current document's places
// A channel's value at a pixel of its picture, and between four pixels, in the top byte.
uint32_t load_pixel_mask(picture* p, user_mask* mask, int16_t x, int16_t y);
uint32_t pb_get_tmap_mask(picture* p, user_mask* mask, Fixed x, Fixed y);

// --- What is shown

// The visible layer mask or channel of a picture; a document also looks at its current layer's mask.
user_mask* get_visible_user_mask(picture* p);
bool is_layer_mask_visible(picture* p);
bool mask_is_visible(const mask_entry* entry);
// These two return how many masks the document shows. The image can be hidden only behind exactly one.
int16_t set_mask_visibility(canvas* doc, mask_entry* entry, bool on);
int16_t update_canvas_view_mask();
void set_floater_mask_visibility(cruiser* item);
void temp_view_mask(bool on); // the mask alone for a while
