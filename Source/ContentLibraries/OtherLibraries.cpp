// Libraries that other areas keep, as the browser shows them and the desktop hands them over.
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushLooks.h"
#include "Source/BrushLibrary/LibraryOpening.h"
#include "Source/BrushLibrary/VariantTokens.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Scripting/ScriptStore.h"
#include "Source/Selections/Paths/PathLibrary.h"
#include "Source/Workspaces/WorkspaceManager.h"

namespace {

// It has the number of its script.
OwnedHandle script_icon(int16_t file, const std::string& name) {
    const ResFileScope current(file);
    for (const LibraryEntry& entry : library_entries(file, 'RECS'))
        if (entry.name == name) return convertSESP(Get1Resource('SESP', entry.id));
    return nullptr;
}

} // namespace

OwnedHandle other_library_icon(LibraryKind kind, int16_t file, const std::string& name) {
    switch (kind) {
    case LibraryKind::Selections:
        return OwnedHandle(render_frisket_bw(library_record(file, kPackedPaths, name)));
    case LibraryKind::Looks:
        return brush_look_picture(file, name);
    case LibraryKind::Scripts:
        return script_icon(file, name);
    default:
        return library_picture(file, 'LITP', name);
    }
}

bool open_other_library_file(OSType type, const FSSpec& file) {
    constexpr int16_t kNotUnderstood = 19;
    switch (type) {
    case kPathLibraryType:
        return open_frisket_file(file);
    case 'KVBL':
        if (!open_brush_looks_file(LibraryPlace::of(file))) return false;
        update_looks_selector();
        return true;
    case 'KVPB':
        if (!open_brush_library(std::string(TextOf(file.name)), true, true)) return false;
        rec_current_variant_complete();
        return true;
    case 'PWS ':
        CWorkspaceManager::GetInstance()->ImportWorkspace(&file);
        return true;
    default: // also libraries of scripts: the user's own stays the store
        stop_alert(kNotUnderstood);
        return false;
    }
}
