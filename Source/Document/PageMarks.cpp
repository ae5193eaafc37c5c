/*
 * Shifts colour labels with their picture, and sets up and empties the guide lists, which own
 * their records.
 */
#include "Source/Document/PageMarks.h"

#include "Source/Core/Rectangles.h"
#include "Source/Document/Picture.h"

// Both ends get the same offset, so label and point stay equally far apart.
void translate_annotations(picture* p, int16_t dh, int16_t dv) {
    for (annotation* one : listed<annotation>(p->annotations))
        for (Point* end : {&one->source, &one->destination})
            *end = offset_point(*end, dh, dv);
}

guide_lists_rec::guide_lists_rec() {
    initqueue(&vertical_guides);
    initqueue(&horizontal_guides);
}

guide_lists_rec::~guide_lists_rec() {
    free_records<one_guide_rec>(vertical_guides);
    free_records<one_guide_rec>(horizontal_guides);
}
