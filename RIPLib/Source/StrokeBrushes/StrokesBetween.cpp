/*
 * The constructor copies the random states, the state of the brush engines and the hose's images,
 * and the destructor writes them back unless Stay was called.
 */
#include "RIPLib/Source/StrokeBrushes/StrokesBetween.h"

#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/StrokeBrushes/Brush.h"

StrokesBetween::StrokesBetween(std::array<uint16_t, 3>& hose_sequence)
    : seed_(seed), bristles_(eng_rnd_seed()), brushes_(BrushChance() ? BrushChance()->GetSeed() : 0),
      put_engines_back_(BrushEnginesAsTheyAre()), going_(random_going), roundings_(*RIP::RRandomData::instance()),
      hose_sequence_(hose_sequence), images_(hose_sequence) {}

StrokesBetween::~StrokesBetween() {
    if (stay_) return;
    seed = seed_;
    random_going = going_;
    seed_eng_rnd(bristles_);
    // Asked for anew, as it may have come or gone since; one that was missing at the start gets
    // seed 0.
    if (CRandom* chance = BrushChance()) chance->SetSeed(brushes_);
    put_engines_back_();
    *RIP::RRandomData::instance() = roundings_;
    hose_sequence_ = images_;
}
