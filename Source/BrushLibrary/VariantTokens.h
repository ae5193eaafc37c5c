// The current brush variant in scripts.
#pragma once

// Records which variant is current and by which settings it differs from the stored one.
void rec_current_variant_complete();
