// Where the user keeps photographs, and what came from the web, as the desktop's settings name these folders. They need
// not exist. FolderPath in Files.h has the others.
#pragma once

#include <string>

std::string PicturesFolder();
std::string DownloadsFolder();

// For temporary files of all programs; there, whatever the environment says.
std::string SystemTemporaryFolder();
