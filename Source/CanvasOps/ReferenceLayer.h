// Reference layers show a source picture through a transform, without changing it.
#pragma once

#include "Source/Document/Picture.h"
struct layer;
struct picture;

// --- Transforms. Points are x and y, changed in place.

inline constexpr ref_trans kIdentityTransform{0, 0, kFixedOne, 0, 0, kFixedOne, kFixedOne, 0, 0, kFixedOne, 0, 0};
void reference_to_instance(const ref_trans* t, Fixed* point); // from the source into the document
void instance_to_reference(const ref_trans* t, Fixed* point);
// Makes the backwards matrix from the forwards one; false, and nothing changes, when there is none.
bool invert_transform(ref_trans* t);
// Whether a rectangle of the source comes to lie where a layer can.
bool transform_fits(const ref_trans& t, const Rect& source);

struct standard_xform {
    Fixed h_scale, v_scale;
    Fixed angle, slant; // radians
};
// Fills the matrices; false, and nothing changes, for a slant of a quarter turn.
bool standard_xform_to_transform(const standard_xform* s, ref_trans* t);
extern ref_trans dup_transform; // for duplicates of shapes; its destination is their offset
struct duplication {
    double h_offset = 0, v_offset = 0;
    Fixed h_scale = kFixedOne, v_scale = kFixedOne;
    double slant = 0, angle = 0; // degrees
    bool operator==(const duplication&) const = default;
};
duplication get_duplicate_transform();
void set_duplicate_transform(const duplication& values); // and records it
void rec_duplicate_transform();

// What dialogs say of a transform: percent and degrees. A mirrored picture has a height below 0.
struct plain_transform {
    double width = 100, height = 100, slant = 0, angle = 0;
    bool operator==(const plain_transform&) const = default;
};
plain_transform plain_form(const ref_trans& t);
Fixed radians_of(double degrees);

// --- Layers

// One over the source, which it shares from now on, linked nowhere; null when memory is short.
layer* create_reference(picture* source, const ref_trans& t, bool retain_mask, bool use_pyramid);
picture* reference_source(const layer* item);
// For a copy that leaves the document: Undo may give back there what it shows, and that changes then.
void take_sources_along(cruiser* copy);
layer* current_reference();             // null when the current layer is none
void fit_reference_bounds(layer* item); // after its paths were rendered with another feather
// Renders the layer anew after its transform has changed.
void redo_reference(layer* item);
// Gives it another transform, as a step of undo. False when that can't be shown.
bool set_reference_transform(layer* item, ref_trans t, bool retain_mask, int16_t interpolation, int16_t command);
void rec_set_transform(const layer& item);

// Each puts a new layer in the old one's place, as a step of undo, and records it.
void floater_to_reference(); // the current one
void reference_to_floater(layer* item);
bool commit_current_reference(); // unless it is locked; false when there is none

void add_ref_trans_swap(cruiser* item); // for undo, before its transform changes
