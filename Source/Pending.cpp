// Services that are called but not built yet, each with the answer for "not available". A line goes when its owner
// is built; the file only shrinks towards the end.
#include "Source/Colour/ColourSetPalette.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/Shell/Commands/CommandHandlers.h"

// Colour
int colorset_visibility() { return 2; }

// ContentLibraries
void build_brush_notify_change() {}

// Commands that do not run yet. Their menu items stay disabled until the line goes.
#define PENDING_COMMAND(name)                                                                                          \
    void name(const CMDParams&) {}
