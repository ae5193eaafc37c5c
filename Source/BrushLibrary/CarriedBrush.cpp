/*
 * Packs a brush into one run of bytes and takes it back from there. The order is the form, the
 * length of the definition, its text, the rows and columns of the dab, and the dab's bytes;
 * brush_record and parts_of_brush must agree on it. take_brush_record installs what parts_of_brush
 * has found sound.
 */
#include "Source/BrushLibrary/CarriedBrush.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/ContentPaths.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/ContentLibraries/CapturedDab.h"

#include <sstream>

static constexpr uint32_t kForm = 1; // of the record; a later one may hold more

std::vector<uint8_t> brush_record(BrushDefinition* brush) {
    std::stringstream text;
    if (brush) {
        brush->save_to_XML(text, true);
        brush->open_from_XML(text, "");
    }
    const bool has_dab = penpic_body && (!brush || bdef.dab_type == DabType::Captured);
    BigWriter out;
    out.Int(kForm).Int(static_cast<uint32_t>(text.str().size())).Text(text.str());
    // Without a dab both sizes are 0, so the reader expects no bytes after them.
    out.Short(has_dab ? penpic_nrows : 0).Short(has_dab ? penpic_ncols : 0);
    if (has_dab) out.Bytes(HandleBytes(penpic_body));
    return out.Release();
}

BrushParts parts_of_brush(std::span<const uint8_t> record) {
    BigReader in(record);
    const bool is_known = in.UInt() == kForm;
    BrushParts parts{.definition = in.Bytes(in.UInt()), .rows = in.Short(), .columns = in.Short()};
    parts.dab_start = in.Position();
    // Negative sizes are refused before the product is formed. A dab of 20 by 30 needs at least
    // 600 bytes left.
    parts.are_sound = is_known && in.Good() && parts.rows >= 0 && parts.columns >= 0 &&
                      size_t(parts.rows) * size_t(parts.columns) <= in.Left();
    return parts;
}

bool take_brush_record(std::span<const uint8_t> record) {
    const BrushParts parts = parts_of_brush(record);
    BrushDefinition brush;
    std::istringstream text(std::string(parts.definition.begin(), parts.definition.end()));
    const std::string name = UTF8FromMacRoman(CurrentBrushSelection::getVariantKey());
    // Both tests come before the dab or the brush in hand is replaced.
    if (!parts.are_sound || (!parts.definition.empty() && !brush.open_from_XML(text, name.c_str()))) return false;
    take_captured_dab(parts.rows, parts.columns, record.subspan(parts.dab_start));
    if (!parts.definition.empty()) set_current_brush(brush);
    return true;
}
