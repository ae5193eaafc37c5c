#include "RIPLib/Source/StrokeBrushes/StrokesBetween.h"

#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/StrokeBrushes/Brush.h"

StrokesBetween::StrokesBetween()
    : seed_(seed), bristles_(eng_rnd_seed()), brushes_(BrushChance() ? BrushChance()->GetSeed() : 0),
      going_(random_going), roundings_(*RIP::RRandomData::instance()) {}

StrokesBetween::~StrokesBetween() {
    seed = seed_;
    random_going = going_;
    seed_eng_rnd(bristles_);
    if (CRandom* chance = BrushChance()) chance->SetSeed(brushes_);
    *RIP::RRandomData::instance() = roundings_;
}
