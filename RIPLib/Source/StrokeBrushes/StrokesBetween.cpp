#include "RIPLib/Source/StrokeBrushes/StrokesBetween.h"

#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/StrokeBrushes/Brush.h"

StrokesBetween::StrokesBetween(const StructuredCloneParams& hose)
    : seed_(seed), bristles_(eng_rnd_seed()), brushes_(BrushChance() ? BrushChance()->GetSeed() : 0),
      going_(random_going), roundings_(*RIP::RRandomData::instance()),
      hose_(hose), images_{*hose.rank1_next, *hose.rank2_next, *hose.rank3_next} {}

StrokesBetween::~StrokesBetween() {
    seed = seed_;
    random_going = going_;
    seed_eng_rnd(bristles_);
    if (CRandom* chance = BrushChance()) chance->SetSeed(brushes_);
    *RIP::RRandomData::instance() = roundings_;
    uint16_t* const next[] = {hose_.rank1_next, hose_.rank2_next, hose_.rank3_next};
    for (int i = 0; i < 3; ++i)
        *next[i] = images_[i];
}
