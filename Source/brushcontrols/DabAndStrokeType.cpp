#include "Source/brushcontrols/DabAndStrokeType.h"

#include "RIPLib/Source/StrokeBrushes/Brush.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/Colour/ColourState.h"

namespace {

CRandom* BrushChance() {
    CBrushGlobals* const* globals = glbUmbrane.fBrushGlobals; // null before the brush engine has started
    return globals && *globals ? (*globals)->random.get() : nullptr;
}

} // namespace

int32_t get_new_brush_seed() {
    CRandom* random = BrushChance();
    return random ? random->Random() : 0;
}

void set_new_brush_seed(int32_t seed) {
    if (CRandom* random = BrushChance()) random->SetSeed(seed);
}

void rendered_brush_update() {
    CBrushGlobals* globals = *glbUmbrane.fBrushGlobals;
    const int engine = EngineOfDabType(bdef.dab_type);
    if (!globals || engine < 0) return;
    globals->current = (*glbUmbrane.fBrushes)[engine];
    globals->color = CPixel(fore_rgb_color);
    set_up_new_brushes();
}

void set_up_new_brushes() {
    const CBrushGlobals* globals = *glbUmbrane.fBrushGlobals;
    if (bdef.is_computed_brush() && globals && globals->current) globals->current->SetUp();
}
