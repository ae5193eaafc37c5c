// Brushes that bend: a simulated brush head stands between the pen and what is painted.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

// The head of dab brushes: the dab is painted where the tip of its one spine lies.
class CDeformableBitmapBrush {
public:
    // Settings of the brush definition: fanness, roundness, profile, length, rigidity, friction, least height.
    void InitializeDeformableMedia(int32_t dab_type, int32_t oil_profile, double fanness, double roundness,
                                   double profile, double length, double rigidity, double friction, double height_min);
    // Moves the head after the pen; the point comes back as the tip's.
    void UpdateDeformableMedia(BrushTrackingState*, bool first);
    void TerminateDeformableMedia();
};
