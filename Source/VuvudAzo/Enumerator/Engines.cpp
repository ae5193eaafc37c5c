/*
 * Makes new brushes by changing attributes through Enumerator, which tells whether an attribute
 * matters to the brush as it stands. Randomizing draws attributes without repetition and picks a
 * value from a window around the present one; transposing mixes two brushes at a given share. Both
 * begin with a full copy, so what they don't touch stays as in the source or the first brush.
 */
#include "Source/VuvudAzo/Enumerator/Engines.h"

#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/VuvudAzo/Enumerator/Enumerator.h"

#include <array>
#include <numeric>

namespace {

float random_share() {
    static CRandom sRand;
    return sRand.URandom();
}

EnumeratorValue between(const EnumeratorValue& from, const EnumeratorValue& to, float share) {
    return from.Add(to.Sub(from).Mult(share));
}

// Around the present value and within the limits, also where the value itself lies outside of them.
std::pair<EnumeratorValue, EnumeratorValue> window_of(int attribute, const EnumeratorValue& now, float amount) {
    const auto [min, max] = Enumerator::GetAttributeMinMax(attribute);
    const EnumeratorValue range = max.Sub(min).Mult(amount);
    EnumeratorValue low = now.Sub(range), high = now.Add(range);
    // Narrow whole numbers wrap: 3 less 5 in a byte is 254, which only the second test catches.
    // The next line does the same for sums.
    if (low.IsLess(min) || now.IsLess(range)) low = min;
    if (max.IsLess(high) || high.IsLess(now)) high = max;
    // If the range rounds to 0, the whole span is used: for whole numbers 1 to 6, an amount of
    // 0.05 gives 0.25, thus 0.
    return low.IsLess(high) ? std::pair(low, high) : std::pair(min, max);
}

} // namespace

// A share of 0.5 gives 11 changes or an amount of 0.3, kept for the engine's life.
RandomizerEngine::RandomizerEngine(const BrushDefinition& source, int changes, float amount)
    : source_(source), changes_(changes ? changes : static_cast<int>(random_share() * 12 + 5)),
      amount_(amount != 0 ? amount : random_share() * 0.4f + 0.1f) {}

void RandomizerEngine::DoRandomize(BrushDefinition& out) const {
    out = source_;
    Enumerator brush(out);
    std::array<int, Enumerator::GetAttributeCount()> order;
    std::iota(order.begin(), order.end(), 0);
    for (int made = 0, left = Enumerator::GetAttributeCount(); made < changes_ && left > 0;) {
        // The last open entry fills the gap, so no attribute is drawn twice.
        const auto drawn = static_cast<size_t>(static_cast<float>(--left) * random_share());
        const int attribute = std::exchange(order[drawn], order[left]);
        if (!brush.IsAttributeMutable(attribute)) continue;
        const EnumeratorValue now = brush.GetAttribute(attribute);
        const auto [low, high] = window_of(attribute, now, amount_);
        const EnumeratorValue value = between(low, high, random_share());
        if (value == now) continue;
        brush.SetAttribute(attribute, value);
        ++made;
    }
}

// A change can make other attributes matter, so it takes several passes.
void TransposerEngine::DoTranspose(float factor, BrushDefinition& out) {
    constexpr int kMostPasses = 4;
    out = from_;
    const Enumerator from(from_), to(to_);
    Enumerator brush(out);
    bool changed = true;
    // Values come from the two ends and not from the mix, so further passes don't add up.
    for (int pass = 0; pass < kMostPasses && std::exchange(changed, false); ++pass) {
        for (int i = 0; i < Enumerator::GetAttributeCount(); ++i) {
            if (!brush.IsAttributeMutable(i)) continue;
            const EnumeratorValue a = from.GetAttribute(i), b = to.GetAttribute(i);
            const EnumeratorValue value = !Enumerator::IsAttributeEnumeration(i) ? between(a, b, factor)
                                          : factor < 0.5f                        ? a
                                                                                 : b;
            changed |= value != brush.GetAttribute(i);
            brush.SetAttribute(i, value);
        }
    }
}
