/*
 * Compares two brushes field by field through the table in BrushFields.h, and empties plug-in data
 * that a brush has no use for. A field added to that table takes part in the comparison without a
 * change here, unless its group is Plugin or its form is Version.
 */
#include "Source/BrushLibrary/BrushDefinition.h"

#include "Source/BrushLibrary/BrushFields.h"

#include <algorithm>
#include <cmath>
#include <cstring>

static_assert(std::is_trivially_copyable_v<BrushDefinition>);

BrushDefinition bdef;

bool BrushDefinition::operator==(const BrushDefinition& other) const {
    const auto same = [&](const auto& member) {
        if constexpr (std::is_same_v<std::decay_t<decltype(member)>, std::monostate>) {
            return true;
        } else {
            const auto &a = this->*member, &b = other.*member;
            using Value = std::decay_t<decltype(a)>;
            // A text is compared by its length byte and that many characters: four bytes for a
            // length of 3. What lies behind the text doesn't count, and std::min keeps an overlong
            // length byte from leading past the array.
            if constexpr (std::is_same_v<Value, float>)
                return std::fabs(a - b) <= 1e-5f;
            else if constexpr (std::is_pointer_v<Value>) // a text behind its length
                return std::equal(a, a + 1 + std::min<size_t>(a[0], sizeof a - 1), b);
            else
                return a == b;
        }
    };
    return std::ranges::all_of(brush_fields(), [&](const BrushField& field) {
        return field.group == FieldGroup::Plugin || field.form.form == FieldForm::Version ||
               std::visit(same, field.member);
    });
}

void BrushDefinition::zero_pcf_plugin_floater() {
    // A computed brush loses these fields even when its flag is set.
    if (!is_computed_brush() && pen_control_flags & PenControlFlag::PluginFloater) return;
    std::ranges::fill(pf_identifier, 0);
    pf_res_type = 0;
    std::ranges::fill(pf_private_data, 0);
}

void BrushDefinition::zero_pcf_plugin_brush() {
    if (!is_computed_brush() && pen_control_flags & PenControlFlag::PluginBrush) return;
    std::ranges::fill(identifier, 0);
    res_type = 0;
    std::ranges::fill(private_data, 0);
}
