// A brush as a numbered list of attributes, for those who vary it without knowing what they mean.
#pragma once

#include "Source/BrushLibrary/BrushDefinition.h"

#include <variant>

// Reckons in the attribute's own type: whole numbers wrap, and flags add as "or" and subtract as "differs". Both
// operands must be of one type.
struct EnumeratorValue {
    std::variant<uint8_t, int16_t, bool, int32_t, float> held;

    EnumeratorValue Add(const EnumeratorValue& other) const;
    EnumeratorValue Sub(const EnumeratorValue& other) const;
    EnumeratorValue Mult(float factor) const; // whole numbers: plus a half, then cut towards zero
    bool IsLess(const EnumeratorValue& other) const { return held < other.held; }
    bool operator==(const EnumeratorValue&) const = default;
};

class Enumerator {
public:
    explicit Enumerator(BrushDefinition& itsBrush) : brush(itsBrush) {}

    // Those that are varied. Nine more answer to their numbers: the wetness of oils and the bending of hairs.
    static constexpr int GetAttributeCount() { return 59; }

    EnumeratorValue GetAttribute(int index) const;
    void SetAttribute(int index, const EnumeratorValue& value); // also beyond its limits
    static std::pair<EnumeratorValue, EnumeratorValue> GetAttributeMinMax(int index);
    static bool IsAttributeEnumeration(int index); // its values are choices, not a scale
    bool IsAttributeMutable(int index) const;      // it matters to the brush as that is now

private:
    BrushDefinition& brush;
};
