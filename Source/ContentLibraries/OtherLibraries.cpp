// Libraries that other areas keep, as the desktop hands them over.
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushLooks.h"
#include "Source/BrushLibrary/LibraryOpening.h"
#include "Source/BrushLibrary/OldLibraryImport.h"
#include "Source/BrushLibrary/VariantTokens.h"
#include "Source/Colour/ColourSetFile.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Palettes/Lists/DropDownList.h"
#include "Source/Selections/Paths/PathLibrary.h"
#include "Source/Workspaces/WorkspaceManager.h"

bool open_other_library_file(OSType type, const FSSpec& file) {
    constexpr int16_t kNotUnderstood = 19;
    switch (type) {
    case kPathLibraryType:
        if (!open_frisket_file(file)) return library_alert(LibraryMessage::DamagedLibrary), false;
        return true;
    case 'KVBL':
        if (!open_brush_looks_file(LibraryPlace::of(file))) return false;
        look_selector()->OnSelectionChanged(); // its first look, as when the library was chosen in the program
        return true;
    case 'KVPB': {
        std::string library = convert_library_file_name_to_directory_name(std::string(TextOf(file.name)));
        if (!std::ranges::count(EnumerateBrushLibraries(), library)) library = import_brush_library(file);
        if (library.empty() || !open_brush_library(library, true, true)) return false;
        rec_current_variant_complete();
        return true;
    }
    case 'PCST':
        open_existing_color_set(PathFromSpec(file));
        return true;
    case 'PWS ':
        CWorkspaceManager::GetInstance()->ImportWorkspace(&file);
        return true;
    default: // also libraries of scripts: the user's own stays the store
        stop_alert(kNotUnderstood);
        return false;
    }
}
