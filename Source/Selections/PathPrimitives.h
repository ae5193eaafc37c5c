// Freeing, copying and moving selection paths.
#pragma once

#include "Source/Selections/Paths/SelectionPath.h"

void freefrisket(frisket* path);
void free_frisket_queue(queue* paths);
void copy_frisket_queue(queue* to, queue* from);
void translate_frisket_queue(queue* paths, const Fixed* offset);
