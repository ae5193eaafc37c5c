// One more folder beside the usual ones, Home and Documents, in every chooser of files that opens while this lives.
#pragma once

#include <string>

class ChooserPlace {
public:
    ChooserPlace(std::string title, std::string path); // UTF-8
    ~ChooserPlace();
    ChooserPlace(const ChooserPlace&) = delete;
    ChooserPlace& operator=(const ChooserPlace&) = delete;
};
