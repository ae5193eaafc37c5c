// Recording the choice of a brush in scripts.
#pragma once

// The chosen variant, followed by what the current brush has that differs from it.
void rec_current_variant_complete();
void rec_method(); // that of the current brush
void rec_build();  // its dabs were built
