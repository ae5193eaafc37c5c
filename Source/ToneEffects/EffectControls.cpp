#include "Source/Palettes/ControlTables.h"
#include "Source/ToneEffects/PrintableColours.h"

void add_effect_controls(ControlTables& t) {
    t.button("Printable Colors", [] { do_enforce_printables(false); });
}
