/*
 * Brings the pixels of foreign pictures into the program's colours, and finds in a camera's notes
 * how a picture is to be turned. ImportedColours sets the profile up once in the shared colour
 * management; Convert then works in place.
 */
#include "Source/FileIO/Photographs.h"

#include "Platform/Basics/Endian.h"

ImportedColours::ImportedColours(std::span<const uint8_t> profile, CMMSpace space) : space_(space) {
    CUmbraneCMM& management = GetUmbraneCMM();
    works_ = !profile.empty() && management.SetImportProfile(profile) == CMMResult::done &&
             management->PrepareIETransform(space, CMMSpace::none) == CMMResult::done;
}

bool ImportedColours::Convert(std::vector<uint32_t>& pixels) const {
    return works_ && GetUmbraneCMM()->ApplyImportTransform(pixels.data(), pixels.data(),
                                                           static_cast<int>(pixels.size()), space_) == CMMResult::done;
}

int orientation_of_notes(std::span<const uint8_t> notes) {
    constexpr size_t kHead = 8, kEntry = 12;
    constexpr uint32_t kOrientation = 274;
    const bool big = notes.size() >= kHead && notes[0] == 'M';
    // A number that reaches past the end reads as 0. 'M' puts the high byte first, so 01 12 is
    // 274; otherwise 12 01 is.
    const auto number = [&](size_t place, size_t size) {
        uint32_t value = 0;
        for (size_t i = 0; i < size && place + size <= notes.size(); ++i)
            value = value << 8 | notes[big ? place + i : place + size - 1 - i];
        return value;
    };
    if (notes.size() < kHead) return 1;
    const size_t directory = number(4, 4);
    for (size_t i = 0; i < number(directory, 2); ++i) {
        const size_t entry = directory + 2 + i * kEntry;
        if (entry + kEntry > notes.size()) break;
        if (number(entry, 2) != kOrientation) continue;
        // A two-byte value lies at the front of its four-byte field in either byte order.
        const uint32_t value = number(entry + 8, 2);
        return value >= 1 && value <= 8 ? static_cast<int>(value) : 1;
    }
    return 1;
}
