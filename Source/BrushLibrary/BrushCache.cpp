/*
 * Keeps the user's changes to a variant in files of their own, apart from the stored variant.
 * as_taken holds the brush as it was last taken or kept; update_brush_cache compares the one in
 * hand with it and writes or deletes the files, and open_variant_as_left reads the definition
 * back. brush_is_taken must run once a variant is in hand, or its changes go unnoticed. From
 * lend_brush until the next taking as_taken is empty, and nothing is kept.
 */
#include "Source/BrushLibrary/BrushCache.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Memory.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/VariantFiles.h"
#include "Source/BrushLibrary/XmlMessages.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"

#include <filesystem>
#include <utility>

// With the first set, changes are neither saved nor opened; with the second, open_variant_as_left
// tries open_variant_file before it looks for changes.
bool variants_as_stored = false, variants_as_shipped = false;

namespace {

struct HeldBrush {
    BrushDefinition brush;
    DabFile dab;         // only of a brush that paints with it
    std::string changes; // their file; another library or workspace may have a brush of that name

    static HeldBrush now() {
        const BrushDefinition& brush = *BrushSubstitution::instance().getMainBrush();
        return {brush, brush.dab_type == DabType::Captured ? captured_dab_file() : nullptr,
                compute_variant_path(CurrentBrushSelection::keys(), VariantFile::Cached, ContentDomain::User)};
    }
};

std::optional<HeldBrush> as_taken; // nothing while the brush is lent

// The colours in hand, and whether they come from a source picture, are no settings of the variant.
BrushDefinition with_colours_of(BrushDefinition brush, const BrushDefinition& stored) {
    constexpr auto kColours = PenControlFlag::SaveColors;
    brush.pen_control_flags = (brush.pen_control_flags & ~kColours) | (stored.pen_control_flags & kColours);
    brush.clone_sample = stored.clone_sample;
    brush.foreground_color = stored.foreground_color;
    brush.background_color = stored.background_color;
    return brush;
}

// The brush in hand, when it is another than was taken or kept last.
std::optional<HeldBrush> changed_brush(const BrushKeys& keys) {
    if (variants_as_stored || !as_taken || keys.variant.empty()) return {};
    HeldBrush held = HeldBrush::now();
    // Another path means that the variant was switched without being taken, so the difference is
    // no change to this one.
    if (held.changes != as_taken->changes) return {};
    if (held.dab == as_taken->dab && with_colours_of(held.brush, as_taken->brush) == as_taken->brush) return {};
    return held;
}

bool is_as_stored(const HeldBrush& held, const BrushDefinition& stored) {
    // A captured dab is not compared with the stored one, so a brush that holds one always counts
    // as changed.
    return !held.dab && with_colours_of(held.brush, stored) == stored;
}

// The captured dab in hand is the one that the user left with the brush.
bool has_dab_as_left(const BrushKeys& brush) {
    std::vector<uint8_t> file;
    if (ReadFile(compute_variant_path(brush, VariantFile::CachedPicture, ContentDomain::User), &file) != noErr)
        file = stored_dab_file(brush);
    const PenPicture left = decode_pen_picture(file);
    // The width counts too, as the same bytes in rows of another length are another picture.
    return left.pixels && left.columns == penpic_ncols &&
           std::ranges::equal(HandleBytes(left.pixels.get()), HandleBytes(penpic_body));
}

bool save_copy(const BrushKeys& keys, HeldBrush held) {
    const auto path = [&](VariantFile file) { return compute_variant_path(keys, file, ContentDomain::User); };
    std::error_code error;
    std::filesystem::create_directories(compute_category_path(keys, ContentDomain::User), error);
    // The picture goes first, so that a failure here leaves the definition as it was. An old
    // picture is removed only once the definition that needs none is saved.
    if (held.dab && ReplaceFileContents(path(VariantFile::CachedPicture), *held.dab) != noErr) return false;
    if (!save_definition_file(held.brush, path(VariantFile::Cached))) return false;
    if (!held.dab) std::filesystem::remove(path(VariantFile::CachedPicture), error);
    return true;
}

} // namespace

void update_brush_cache() {
    const BrushKeys keys = CurrentBrushSelection::keys();
    const auto held = changed_brush(keys);
    if (!held) return;
    // Set before the outcome is known, so that a brush whose variant is gone, or that is back to
    // its stored state, is not handled again at the next call; a failed save puts the old one
    // back.
    const auto before = std::exchange(as_taken, held);
    const auto stored = open_base_variant_file(keys);
    if (!stored) return; // it is gone
    if (is_as_stored(*held, *stored)) return forget_changes_of(keys);
    if (save_copy(keys, {with_colours_of(held->brush, *stored), held->dab})) return;
    as_taken = before; // there may be room the next time
    say_file_not_saved(keys.variant);
}

std::optional<BrushDefinition> open_variant_as_left(const BrushKeys& brush) {
    if (auto shipped = variants_as_shipped ? open_variant_file(brush) : std::nullopt) return shipped;
    if (!variants_as_stored && has_variant_file(brush, VariantFile::Cached, ContentDomain::User)) {
        if (auto as_left = open_cached_variant_file(brush)) return as_left;
        // The user has read what is wrong with it, and would again at each start.
        const std::string damaged = compute_variant_path(brush, VariantFile::Cached, ContentDomain::User);
        MoveFile(damaged, damaged + " damaged");
    }
    return open_base_variant_file(brush);
}

void forget_changes_of(const BrushKeys& brush) {
    // Passed so that a failed removal does not throw and the other file still gets its turn.
    std::error_code error;
    for (const VariantFile file : {VariantFile::Cached, VariantFile::CachedPicture})
        if (const std::string path = compute_variant_path(brush, file, ContentDomain::User); !path.empty())
            std::filesystem::remove(path, error);
}

bool brush_is_changed() {
    if (brush_is_lent()) return false;
    const BrushKeys keys = CurrentBrushSelection::keys();
    const auto held = changed_brush(keys);
    // Nothing has changed since the last taking or keeping, so a file kept earlier tells whether
    // the brush differs from the stored one.
    if (!held) return has_variant_file(keys, VariantFile::Cached, ContentDomain::User);
    const auto stored = open_base_variant_file(keys);
    return stored && !is_as_stored(*held, *stored);
}

void brush_is_taken() {
    if (!variants_as_stored) as_taken = HeldBrush::now();
}

void lend_brush() { as_taken.reset(); }

bool brush_is_lent() { return !as_taken; }

void played_brush_is_taken() {
    if (!brush_is_lent()) return;
    const BrushKeys keys = CurrentBrushSelection::keys();
    const auto own = test_variant_exists(keys) ? open_variant_as_left(keys) : std::nullopt;
    const HeldBrush held = HeldBrush::now();
    // Colours aside, the brush must equal the variant as the user left it, captured dab included.
    // Otherwise it stays lent, so that its settings are not kept as changes to that variant.
    if (own && with_colours_of(held.brush, *own) == *own && (!held.dab || has_dab_as_left(keys))) brush_is_taken();
}
