#include "Source/DocumentView/Overlays/Guides.h"

#include "Source/DocumentView/EditArea.h"

guide_lists_rec::guide_lists_rec() {
    initqueue(&vertical_guides);
    initqueue(&horizontal_guides);
}

guide_lists_rec::~guide_lists_rec() {
    free_records<one_guide_rec>(vertical_guides);
    free_records<one_guide_rec>(horizontal_guides);
}

void snap_to_guides(canvas* doc, Point* window) {
    constexpr int kReach = 6;
    const UmbrEditArea* area = doc ? doc->GetEditArea() : nullptr;
    if (!area || !doc->guides) return;
    Fixed p[2];
    area->window_point_to_picture_fixed(*window, p);
    const auto snap = [&](const queue& guides, int axis) {
        for (const one_guide_rec* guide : listed<const one_guide_rec>(guides)) {
            Fixed onGuide[2] = {};
            onGuide[axis] = guide->position;
            Point shown;
            area->picture_fixed_to_window_point(onGuide, &shown);
            const int away = axis == 0 ? window->h - shown.h : window->v - shown.v;
            if (std::abs(away) >= kReach) continue;
            p[axis] = onGuide[axis];
            return;
        }
    };
    snap(doc->guides->vertical_guides, 0);
    snap(doc->guides->horizontal_guides, 1);
    area->picture_fixed_to_window_point(p, window);
}
