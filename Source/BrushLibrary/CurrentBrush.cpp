/*
 * Turns the definition in the global `bdef` into the brush that paints. build_current_variant
 * first settles the plug-in and the captured dab, then the clone state and the controls or
 * globals, and builds the dab last, from what those steps have set.
 */
#include "Source/BrushLibrary/CurrentBrush.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Memory.h"
#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "Source/BrushLibrary/BrushCache.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/ContentPaths.h"
#include "Source/BrushLibrary/MethodControls.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/PluginHost/PluginBrushes.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/brushcontrols/BrushSettings.h"

bool reset_clone_points_on_brush_build = true;

bool try_reuse_dab_from_current_variant() {
    const BrushKeys brush = CurrentBrushSelection::keys();
    // A file counts only if it can be read and is accepted as a dab; otherwise the next place is
    // tried. The user's cached picture comes first, unless variants are wanted as stored, then his
    // own picture, then the shipped one.
    const auto take = [&](VariantFile file, ContentDomain domain) {
        std::vector<uint8_t> bytes;
        return ReadFile(compute_variant_path(brush, file, domain), &bytes) == noErr &&
               take_dab_file(std::make_shared<std::vector<uint8_t>>(std::move(bytes)));
    };
    return (!variants_as_stored && take(VariantFile::CachedPicture, ContentDomain::User)) ||
           take(VariantFile::PenPicture, ContentDomain::User) ||
           take(VariantFile::PenPicture, ContentDomain::Resources);
}

void build_current_variant(bool reset_controls) {
    constexpr int16_t kPluginMissing = 566;
    // A version of 0 means there is no definition to build from.
    if (bdef.version_number == 0) return;
    if (bdef.plugin_brush_is_used()) {
        // Without its plug-in the build ends here, before the clone state, the controls and the
        // dab are touched.
        if (!plugin_brush_is_loaded(bdef.identifier)) {
            stop_alert(kPluginMissing);
            return;
        }
        set_brush_type(bdef.identifier, &bdef);
    }
    // A dab already in memory is kept. If none can be loaded, the build goes on and build_brush
    // gets a null pointer.
    if (bdef.dab_type == DabType::Captured && !penpic_body) try_reuse_dab_from_current_variant();
    update_plugin_brushes();
    plugin_brush_variant_load(bdef);
    pf_variant_load(bdef.pf_identifier);

    set_clone_type(bdef.clone_type, false, reset_clone_points_on_brush_build);
    if (reset_clone_points_on_brush_build) reset_clone_cp();
    if (reset_controls)
        reset_interface();
    else
        update_brush_globals();
    build_brush(penpic_body ? HandleBytes(penpic_body).data() : nullptr, reset_controls);
}

bool brush_uses_clone_color() { return bdef.clone_sample; }
bool brush_clones() { return bdef.clone_sample || get_methods_category() == MethodCategory::Cloning; }
bool brush_is_computed() { return bdef.is_computed_brush(); }
