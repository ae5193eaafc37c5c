// The current brush variant in scripts.
#pragma once

#include <functional>

// Records which variant is current and by which settings it differs from the stored one.
void rec_current_variant_complete();
std::function<void()> keep_brush(); // what it gives takes the present one again
void rec_method();                  // that of the current brush
void rec_build();                   // its dabs were built
