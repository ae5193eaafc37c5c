#include "Source/DocumentView/Overlays/Guides.h"

guide_lists_rec::guide_lists_rec() {
    initqueue(&vertical_guides);
    initqueue(&horizontal_guides);
}

guide_lists_rec::~guide_lists_rec() {
    for (queue* guides : {&vertical_guides, &horizontal_guides}) {
        while (!emptyqueue(guides)) {
            auto* guide = static_cast<one_guide_rec*>(guides->next);
            remqueue(guide);
            delete guide;
        }
    }
}
