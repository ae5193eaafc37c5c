#include "Source/brushcontrols/DabAndStrokeType.h"

#include "RIPLib/Source/StrokeBrushes/Brush.h"

namespace {

CRandom* BrushChance() {
    const CBrushGlobals* globals = *glbUmbrane.fBrushGlobals;
    return globals ? globals->random.get() : nullptr;
}

} // namespace

int32_t get_new_brush_seed() {
    CRandom* random = BrushChance();
    return random ? random->Random() : 0;
}

void set_new_brush_seed(int32_t seed) {
    if (CRandom* random = BrushChance()) random->SetSeed(seed);
}
