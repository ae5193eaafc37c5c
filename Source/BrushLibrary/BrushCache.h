// A variant remembers how the user last left it, in a copy beside the stored one, until it is restored.
#pragma once

#include "Source/BrushLibrary/ContentPaths.h"

#include <optional>

struct BrushDefinition;

// Keeps what the user has changed of the brush in hand since it was taken. To be called before it is left, and before
// the files of variants are read.
void update_brush_cache();
// As the user left the variant, else as it is stored.
std::optional<BrushDefinition> open_variant_as_left(const BrushKeys& brush);
void forget_changes_of(const BrushKeys& brush);
bool brush_is_changed(); // the one in hand

// Only what changes from here on is the user's doing.
void brush_is_taken();
// A script or a look has brought the brush: nothing that is set is remembered for the user's own of that name.
void lend_brush();
bool brush_is_lent();
void played_brush_is_taken(); // when it is just as he left his own

// While this is set, variants are taken as they are stored, and the brushes that come and go are not the user's.
extern bool variants_as_stored;
extern bool variants_as_shipped; // likewise, whatever the user has saved under their names
