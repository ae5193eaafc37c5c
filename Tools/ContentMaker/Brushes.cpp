/*
 * Reads the source of a brush library into categories of finished definitions. Settings pass down
 * by copying: a standard is the base of the categories after it, a category's attributes change
 * its copy, and a brush's attributes change a copy of that, so the innermost word wins. Captured
 * brushes also get a dab, made by laying forms on a surface, cutting them at a height and, if
 * asked, removing those that touch the rim. Unknown attributes and entries end the reading with a
 * Fault.
 */
#include "Tools/ContentMaker/Brushes.h"

#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushFields.h"
#include "Tools/ContentMaker/Textures.h"
#include "Tools/ResourceMaker/Source.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// Attributes are those of brush files; any others must be in `own`.
void read_settings(BrushDefinition& brush, const Element& e, std::initializer_list<std::string_view> own) {
    for (const auto& [name, text] : e.attributes) {
        if (std::ranges::find(own, name) != own.end()) continue;
        // A name that is neither a field's nor in `own` is a Fault, so a misspelt setting can't
        // pass unnoticed.
        const auto field = std::ranges::find(brush_fields(), std::string_view(name),
                                             [](const BrushField& f) { return std::string_view(f.attribute); });
        if (field == brush_fields().end()) throw Fault(e, "brushes have no " + name);
        read_field(brush, *field, text, [&](int16_t) { throw Fault(e, name + " can't be \"" + text + '"'); });
    }
}

BrushDefinition plain_brush(const Element& standard) {
    BrushDefinition brush;
    brush.version_number = written_brush_version;
    // Required fields have no value for when they are missing; they stay as the definition was
    // made until the standard sets them.
    for (const BrushField& field : brush_fields())
        if (field.missing != BrushField::Required) set_missing_field(brush, field);
    // This walks the definition's memory, so the animators must lie side by side as int8_t, radius
    // first and volume last; a field put between them would be set to None too. It comes before
    // the settings are read, which may choose other animators.
    for (int8_t* animator = &brush.radius_animator; animator <= &brush.volume_animator; ++animator)
        *animator = Animator::None;
    read_settings(brush, standard, {});
    return brush;
}

// 1 at the rim of a round dab.
float from_middle(float h, float v, int side) {
    // Measured from the middle of the cell: with a side of 16, cell (0, 7) gives hypot(7.5, 0.5) /
    // 8 = 0.94, and a corner 1.33, outside the round dab.
    return std::hypot(h + 0.5f - side / 2.f, v + 0.5f - side / 2.f) * 2 / side;
}

// The height between the middles of cells.
float height_at(const std::vector<uint8_t>& heights, int side, float h, float v) {
    // At h = 2.25 columns 2 and 3 are mixed with a share of 0.25. Places beyond the outer cells
    // take the nearest cell's height, and `right` and `below` stop at the last one.
    const float last = side - 1.f, x = std::clamp(h, 0.f, last), y = std::clamp(v, 0.f, last);
    const int left = int(x), top = int(y), right = std::min(left + 1, side - 1), below = std::min(top + 1, side - 1);
    const auto row = [&](int at) { return std::lerp(heights[at * side + left], heights[at * side + right], x - left); };
    return std::lerp(row(top), row(below), y - top);
}

// Leaves out the forms that the rim of a round dab would cut.
void keep_whole_forms(std::vector<uint8_t>& dab, int side) {
    constexpr int kFurrow = 3; // as wide as one may divide a form
    std::vector<int> cut;
    for (int v = 0; v < side; ++v)
        for (int h = 0; h < side; ++h)
            if (from_middle(h, v, side) > 0.98f) cut.push_back(v * side + h);
    // Clearing spreads from the rim: whatever is filled within three cells is emptied and then
    // searched around in turn. As a cell is emptied before it is listed, it can't be listed again
    // from here, which ends the loop. Two empty cells between filled ones don't stop the
    // spreading.
    while (!cut.empty()) {
        const int h = cut.back() % side, v = cut.back() / side;
        cut.pop_back();
        for (int y = std::max(v - kFurrow, 0); y <= std::min(v + kFurrow, side - 1); ++y)
            for (int x = std::max(h - kFurrow, 0); x <= std::min(h + kFurrow, side - 1); ++x)
                if (std::exchange(dab[size_t(y) * side + x], 0)) cut.push_back(y * side + x);
    }
}

// Forms that stand out of a round dab: `cover` is how much of it they fill, `soft` how slowly they fade at their edges,
// and `whole` leaves out what the rim would cut.
std::vector<uint8_t> make_dab(const Element& e) {
    e.Allow({"size", "cover", "soft", "whole"});
    const int side = e.Number("size", 16, 512);
    Surface surface(side, side);
    lay_forms(surface, e);
    const bool whole = e.Attribute("whole", "") == "True";
    // Heights above the sea show. A cover of 0.5 puts it at 127.5, and a soft of 0.1 makes the
    // fade 26.5, so a height of 140.75 is half covered. The added 1 keeps the division below
    // possible when soft is 0.
    const float sea = 255 * (1 - decimal(e, "cover", 0.5f)), fade = 255 * decimal(e, "soft", 0.1f) + 1;
    const std::vector<uint8_t> heights = even_bytes(surface, 1);
    const auto cover = [&](float h, float v) {
        // From 0.85 outwards the sea rises, by 127.5 at 0.925 and by 255 at 1, where no height can
        // stand out. Whole forms aren't faded so, as keep_whole_forms takes out those that reach
        // the rim.
        const float rim = whole ? 0 : 255 * std::max(0.f, (from_middle(h, v, side) - 0.85f) / 0.15f);
        return std::clamp((height_at(heights, side, h, v) - sea - rim) / fade, 0.f, 1.f);
    };
    // A cell is as full as its parts are: a large brush shows each, and the edges would have steps.
    constexpr int kParts = 4;
    std::vector<uint8_t> dab(heights.size());
    for (size_t i = 0; i < dab.size(); ++i) {
        float sum = 0;
        for (int part = 0; part < kParts * kParts; ++part) {
            // The four parts lie at -0.375, -0.125, 0.125 and 0.375 from the middle of the cell.
            const auto aside = [](int of_part) { return (of_part + 0.5f) / kParts - 0.5f; };
            sum += cover(i % side + aside(part % kParts), i / side + aside(part / kParts));
        }
        dab[i] = static_cast<uint8_t>(255 * sum / (kParts * kParts));
    }
    if (whole) keep_whole_forms(dab, side);
    return dab;
}

} // namespace

std::vector<BrushCategory> read_brushes(const std::string& source) {
    const auto root = ReadSource(source);
    if (root->tag != "brushes") throw Fault(*root, "a source of brushes begins with <brushes>");
    BrushDefinition standard;
    std::vector<BrushCategory> categories;
    for (const auto& entry : root->children) {
        if (entry->tag == "standard") {
            // A further standard starts afresh and takes nothing from the one before.
            standard = plain_brush(*entry);
            continue;
        }
        if (entry->tag != "category") throw Fault(*entry, "no such entry: " + entry->tag);
        // What a category says holds for all its brushes.
        BrushDefinition common = standard;
        read_settings(common, *entry, {"name", "color", "paper"});
        BrushCategory category{
            entry->TextAttribute("name"),
            static_cast<uint32_t>(std::stoul(entry->Attribute("color", "#D0D0D0").substr(1), nullptr, 16)),
            {}};
        for (const auto& child : entry->children) {
            LibraryBrush brush{
                child->TextAttribute("name"), child->Attribute("paper", entry->Attribute("paper")), common, {}};
            read_settings(brush.brush, *child, {"name", "paper"});
            // The limit of 55 also lets the name fit whole into the 63 characters of the variant's
            // name.
            if (brush.name.empty() || brush.name.size() > 55 || brush.name.find('/') != std::string::npos)
                throw Fault(*child, "a brush needs a name that can be a file's");
            SetPascal(brush.brush.variant_name, brush.name, 63);
            // The type may come from the standard, the category or the brush, so it is known only
            // after all have been read.
            if (brush.brush.dab_type == DabType::Captured) {
                if (child->children.size() != 1 || child->children[0]->tag != "dab")
                    throw Fault(*child, "a captured brush needs its <dab>");
                brush.dab = make_dab(*child->children[0]);
            }
            category.brushes.push_back(std::move(brush));
        }
        if (category.brushes.empty()) throw Fault(*entry, "a category needs brushes");
        categories.push_back(std::move(category));
    }
    return categories;
}
