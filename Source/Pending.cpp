// Services that are called but not built yet, each with the answer for "not available". A line goes when its owner
// is built; the file only shrinks towards the end.
#include "Platform/Basics/Types.h"
#include "Source/Shell/StartUp.h"

int RunUmbrane(std::unique_ptr<Host>) { return 1; }
