// The pattern library, as far as documents know it.
#pragma once

struct picture;

picture* GetCurrentPatternFromLibrary(); // null when none is chosen
void set_clone_to_pattern(picture* pattern);
