// The disks and network folders that are there, by what the system's own table says of them. A network folder whose
// server is gone may never answer: none is asked here but by `Answers`, and where the user works already.
#pragma once

#include <cstdint>
#include <iosfwd>
#include <string>
#include <string_view>
#include <vector>

struct Mount {
    int16_t number = 0; // of the volume; none for a folder that a program passes on from elsewhere
    std::string path;   // of its root folder
    bool network = false;
    bool readOnly = false;
    bool ofServers = false;     // each has a folder of its own below
    bool mayStartFirst = false; // a disk behind it, which takes some seconds for that

    bool IsVolume() const { return number != 0; }
};

// The root first. `table` is the text of /proc/self/mountinfo.
std::vector<Mount> ReadMounts(std::istream& table);
const std::vector<Mount>& Mounts(bool again = false);

int16_t VolumeNumberOfPath(std::string_view path);
std::string PathOfVolume(int16_t vRefNum); // empty when it is not mounted
std::string VolumeName(int16_t vRefNum);   // likewise

// True when the path lies on a network folder, or leads there, and neither `from` nor the user's own folder does:
// whoever works there hasn't chosen it.
bool LeadsAway(const std::string& from, const std::string& path);

// False for a network folder that hasn't answered within a moment.
bool Answers(const std::string& path);
