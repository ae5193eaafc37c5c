// Where the user keeps photographs, as the desktop's settings name it.
#pragma once

#include <string>

std::string PicturesFolder(); // it need not exist
