// Brush libraries of earlier versions, which are resource files.
#pragma once

// The user chooses one, and it becomes a library among his content; false when he doesn't, or it can't be read.
bool ImportBrushLibrary();
