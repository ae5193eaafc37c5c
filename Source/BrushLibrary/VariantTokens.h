// The current brush variant in scripts.
#pragma once

// Records which variant is current and by which settings it differs from the stored one.
void rec_current_variant_complete();
void rec_method(); // that of the current brush
void rec_build();  // its dabs were built
