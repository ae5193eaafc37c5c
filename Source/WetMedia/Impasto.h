// Thick paint: depth planes of pictures, and the light under which a document shows them.
#pragma once

#include "Frameworks/Renderer/Emap.h"

#include <span>

struct canvas;
struct picture;

// As a document's file keeps it.
std::vector<uint8_t> pack_emap_impasto(const CEmap&);
bool unpack_emap_impasto(CEmap&, std::span<const uint8_t> data);

struct emap_impasto : CEmap {
    bool compute_map() override; // says so when memory is short
    bool get_clone_color(int32_t x, int32_t y, int16_t* out) const override;
};

emap_impasto& lighting_of(canvas* doc); // made when it has none yet
// Gives a document its lighting, and a flat depth plane; without memory it has neither.
bool create_impasto(canvas* doc);
// Gives a picture a flat depth plane; false when memory runs out.
bool create_impasto_db(picture* p);

// Lets the user set the light; false when nothing came of it.
bool impasto_dialog();

void rec_impasto_toggle(bool shown);
void rec_impasto_lighting(const CEmap&);

// To be called when the clone source changes: it may be mirrored in the paint.
void impasto_new_clone();
