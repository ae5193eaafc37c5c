// Services that are called but not built yet, each with the answer for "not available". A line goes when its owner
// is built; the file only shrinks towards the end.
#include "Source/Shell/Commands/CommandHandlers.h"
// Commands that do not run yet. Their menu items stay disabled until the line goes.
#define PENDING_COMMAND(name)                                                                                          \
    void name(const CMDParams&) {}
