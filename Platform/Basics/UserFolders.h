// Where the user keeps photographs, as the desktop's settings name it. FolderPath in Files.h has the other folders.
#pragma once

#include <string>

std::string PicturesFolder(); // it need not exist
