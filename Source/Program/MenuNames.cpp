/*
 * Puts file names into menus as they are, and finds for each path the fewest folders that set it
 * apart from other files of its name.
 */
#include "Source/Program/MenuNames.h"

#include "Platform/Basics/Text.h"
#include "Source/Core/Qz/UnicodeString.h"

#include <algorithm>

namespace {

// The file's name with this many folders before it.
std::string_view end_of(std::string_view path, int folders) {
    size_t start = path.size();
    for (int part = 0; part <= folders && start != path.npos && start > 0; ++part)
        start = path.rfind('/', start - 1);
    return path.substr(start == path.npos ? 0 : start);
}

} // namespace

int16_t append_menu_name(MenuRef menu, const std::string& name) {
    // A blank starts the item; its real text follows as a CFString, in which no sign is special.
    const int16_t item = AppendMenuItemText(menu, PStr(" "));
    SetMenuItemTextWithCFString(menu, item, TQzStringUTF8::FromUTF8(name).GetCFStringRef());
    return item;
}

std::vector<std::string> folders_that_tell(const std::vector<std::string>& paths) {
    std::vector<std::string> told;
    for (const std::string& path : paths) {
        const auto is_alike = [&](const std::string& other, int folders) {
            return other != path && end_of(other, folders) == end_of(path, folders);
        };
        int folders = 0;
        // Ends at the latest when whole paths are compared, as a path equal to this one does not
        // count.
        while (std::ranges::any_of(paths, [&](const std::string& other) { return is_alike(other, folders); }))
            ++folders;
        const std::string_view end = end_of(path, folders);
        const size_t name = end.rfind('/');
        // "/x/red/sun.jpg" beside "/x/blue/sun.jpg" needs one folder: the end is "/red/sun.jpg"
        // and the answer " (red)".
        told.push_back(folders && name > 0 ? " (" + std::string(end.substr(1, name - 1)) + ")" : "");
    }
    return told;
}
