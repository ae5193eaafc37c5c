/*
 * Gathers the folders listed beside the files, with one extra that a ChooserPlace lends while it
 * lives. usualPlaces reads that extra when a chooser builds its list.
 */
#include "Platform/Dialogs/ChooserPlace.h"

#include "Platform/Basics/Mounts.h"
#include "Platform/Basics/UserFolders.h"
#include "Platform/Dialogs/Chooser.h"

#include <algorithm>

using ChooserPaths::isFolder;

// An empty path means that there is none; add passes it over.
static NavChooser::Place extraPlace;

ChooserPlace::ChooserPlace(std::string title, std::string path) { extraPlace = {std::move(title), std::move(path)}; }
ChooserPlace::~ChooserPlace() { extraPlace = {}; }

std::vector<NavChooser::Place> NavChooser::usualPlaces() {
    std::vector<Place> places;
    const std::string home = FolderPath(kCurrentUserFolderType, false);
    const auto add = [&](std::string title, const std::string& path) {
        const bool isNew = std::ranges::find(places, path, &Place::path) == places.end();
        // The first title of a path wins, so a desktop that is the home folder appears only as
        // Home. What LeadsAway accepts is listed without being opened, as isFolder would do.
        if (isNew && !path.empty() && (LeadsAway(home, path) || isFolder(path)))
            places.push_back({std::move(title), path});
    };
    add("Home", home);
    add("Desktop", FolderPath(kDesktopFolderType, false));
    add("Documents", FolderPath(kDocumentsFolderType, false));
    add("Pictures", PicturesFolder());
    add("Downloads", DownloadsFolder());
    add(extraPlace.title, extraPlace.path);
    for (const VolumeInfo& volume : MountedVolumes())
        add(volume.path == "/" ? "Computer" : volume.name, volume.path);
    return places;
}
