// Thick paint: depth planes of pictures, and the light under which a document shows them.
#pragma once

#include "Frameworks/Renderer/Emap.h"

#include <span>

struct canvas;
struct cruiser;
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
// Whether paint stands up on the page or on an image layer. Its plane alone doesn't say so: it stays when the paint is
// undone, and comes when somebody only looks at the light.
bool has_thick_paint(const cruiser& item);
// For a piece of the page that becomes a layer: it hides the relief that it is moved over, if there is any.
int16_t depth_method_of_piece(canvas& doc);

// To be called after a change of the light, which becomes a step of undo.
void keep_light(canvas& doc, const emap_impasto& before);
// Lets the user set the light; false when nothing came of it.
bool impasto_dialog();

void rec_impasto_toggle(bool shown);
void rec_impasto_lighting(const CEmap&);

// To be called when the clone source changes: it may be mirrored in the paint.
void impasto_new_clone();
