/*
 * Holds values about the program and its window frames, with defaults that stand until they are
 * set, and offers three services. One loads a resource once the raster library has found room for
 * it, one shows an error as an alert, and one lists the icons of plug-in layers while copying them
 * to the settings file.
 */
#include "Source/Program/StartFacts.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Program/Preferences.h"

#include <vector>

ProcessSerialNumber gOurSN;
int16_t application_rsrcid = -1;
int16_t main_rsrcid = -1;
int16_t application_vref = 0;
int32_t application_dirID = 0;

int16_t window_scroll_bar_width = 15, window_scroll_bar_height = 15;
int16_t palette_top_structure_height = 16, palette_left_structure_width = 0, palette_right_structure_width = 0,
        palette_bottom_structure_height = 0;
int16_t window_top_structure_height = 22, window_left_structure_width = 0, window_right_structure_width = 0,
        window_bottom_structure_height = 0;
int16_t inter_window_h_gap = 1, inter_window_v_gap = 1;

RgnHandle save_GrayRgn = nullptr;
const uint8_t* marquee_patterns = nullptr;

// --- Services of the start

Handle BetterGet1Resource(ResType type, int16_t id) {
    Handle resource = nullptr;
    {
        // With loading off, the handle comes without reading the data, so the size can be asked
        // for before memory is spent on it.
        const ResLoadScope sizeOnly(false);
        resource = Get1Resource(type, id);
    }
    if (!resource || !RIP_memory_prep(static_cast<uint64_t>(GetResourceSizeOnDisk(resource)))) return nullptr;
    LoadResource(resource);
    // A load that failed leaves the handle empty, and the caller gets null instead.
    return *resource ? resource : nullptr;
}

void ReportError4thParam(int16_t message, const unsigned char* text) {
    if (text) ParamText(nullptr, nullptr, nullptr, text);
    stop_alert(message);
}

// --- Plug-in layers

namespace {
std::vector<WaitingIcon> waitingIcons;
} // namespace

void add_icon_to_waiting_list(Handle icon, bool flag, const unsigned char* name) {
    if (!icon) {
        const ResFileScope application(application_rsrcid);
        icon = Get1Resource('PICH', 1);
        // Detached, the handle no longer belongs to the application's resource file and can stay
        // in the list.
        if (icon) DetachResource(icon);
    }
    if (icon && SettingsFile() != -1) {
        // The id is the place in the list, counted from 1: with two icons waiting, the third gets
        // 3. An entry without an icon uses up its number too.
        int16_t id = static_cast<int16_t>(waitingIcons.size() + 1);
        const std::span<uint8_t> bytes = HandleBytes(icon);
        add_resource(SettingsFile(), static_cast<int32_t>(bytes.size()), bytes.data(), 'KVBI', id, name, true);
    }
    waitingIcons.push_back({icon, flag, std::string(TextOf(name))});
}
