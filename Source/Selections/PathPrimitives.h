// Freeing, copying and moving selection paths.
#pragma once

#include "Source/Selections/Paths/SelectionPath.h"

struct picture;

// Does not take the path out of a queue it is in, so that has to happen before.
void freefrisket(frisket* path);
void free_frisket_queue(queue* paths);
void delete_all_friskets(picture* p);
void copy_frisket_queue(queue* to, queue* from);
void translate_frisket_queue(queue* paths, const Fixed* offset);
