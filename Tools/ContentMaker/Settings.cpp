#include "Tools/ContentMaker/Settings.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Program/Preferences.h"
#include "Source/Workspaces/ContentsManager.h"

bool write_first_settings(const std::string& resources) {
    prefs_record first = default_prefs();
    first.flags |= prefs_record::kAreaAveraging; // or thin lines show as dashes in reduced views
    first.pick_up_underlying_color = true;       // or blenders paint white on an empty layer
    first.scratch_volume.clear();                // that of this machine means nothing on the user's

    const std::string path = resources + '/' + ContentsManager::DefaultFileName(ContentType::Settings);
    DeleteFile(path);
    FSSpec file;
    SpecFromPath(path, &file);
    if (create_resource_file(file.name, file.vRefNum, file.parID, 'KVST', 'KVPC', true, nullptr) != noErr) return false;
    const int16_t settings = open_resource_file(&file, fsRdWrPerm, true, false);
    if (settings == -1) return false;
    const bool written = store_prefs(first, settings);
    CloseResFile(settings);
    return written && ResError() == noErr;
}
