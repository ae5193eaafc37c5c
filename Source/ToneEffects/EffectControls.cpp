/*
 * Adds the palette button that starts the enforcing of printable colours.
 */
#include "Source/Palettes/ControlTables.h"
#include "Source/ToneEffects/PrintableColours.h"

void add_effect_controls(ControlTables& t) {
    t.documentButton("Printable Colors", [] { do_enforce_printables(false); });
}
