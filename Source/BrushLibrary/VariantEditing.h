// Keeping, copying and deleting variants. Only the user's copies are ever touched.
#pragma once

#include "Source/BrushLibrary/ContentPaths.h"

// Keeps the current brush as a variant of the current category; false when the user would not replace an older one, or
// it can't be written. With `under_own_name` it is shown by its key, not by the table of display names.
bool save_variant(const std::string& variant, bool with_colors, bool ask, bool under_own_name = false);

std::string new_variant_key(const std::string& category, const std::string& name); // see new_key

void copy_variant(const std::string& category); // the current one, into another category
void do_copy_variant();                         // asks for that category

bool delete_current_variant(bool ask);
void do_delete_variant(); // unless it is the only one of its category

// Takes back what was changed of the current variant since it was kept, or of all variants of the library.
void remove_user_variant(bool all);
void restore_category(const std::string& folder, bool previews_too); // removes its cached variants
