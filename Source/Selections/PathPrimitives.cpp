/*
 * Frees a path together with everything nested in it, since the two functions call each other down
 * the tree.
 */
#include "Source/Selections/PathPrimitives.h"

#include "Platform/Basics/Memory.h"

void freefrisket(frisket* path) {
    DisposeHandle(path->points);
    DisposeHandle(path->control_points);
    free_frisket_queue(&path->holes);
    free_frisket_queue(&path->spare_queue);
    delete path;
}

void free_frisket_queue(queue* paths) {
    if (paths->next) free_records<frisket>(*paths, freefrisket);
}
