// New brushes out of old ones, attribute by attribute.
#pragma once

#include "Source/BrushLibrary/BrushDefinition.h"

class RandomizerEngine {
public:
    // So many attributes move, each by at most that share of its range. For 0 the engine chooses.
    RandomizerEngine(const BrushDefinition& source, int changes, float amount);
    void DoRandomize(BrushDefinition& out) const; // another variation each time

private:
    const BrushDefinition& source_;
    int changes_;
    float amount_;
};

class TransposerEngine {
public:
    TransposerEngine(const BrushDefinition& from, const BrushDefinition& to) : from_(from), to_(to) {}
    // The brush at that share of the way. Choices change at the half.
    void DoTranspose(float factor, BrushDefinition& out);

private:
    BrushDefinition from_, to_;
};
