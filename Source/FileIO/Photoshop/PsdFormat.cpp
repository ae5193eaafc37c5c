/*
 * Translates between the program's composite methods and Photoshop's blend keys, and packs rows of
 * bytes as PackBits. The table works in both directions, with 0 for methods that have no key.
 */
#include "Source/FileIO/Photoshop/PsdFormat.h"

#include "RIPLib/Source/Combine/CombineSetup.h"
#include "Source/Document/Picture.h"

#include <algorithm>

namespace {

// By composite method. Several are stored as the same key, which then means the last of them.
constexpr uint32_t kKeys[] = {'norm', 'dark', 'colr', 'norm', 'mul ', 'lite', 'norm', 0, 'norm',
                              'diss', 0,      'mul ', 'scrn', 'over', 'sLit', 'hLit', 0, 'dark',
                              'lite', 'diff', 0,      'hue ', 'sat ', 'colr', 'lum ', 0};
static_assert(std::size(kKeys) == kCombineMethods);

} // namespace

uint32_t psd_blend_key(const layer& item) {
    // Wet paint multiplies.
    if (item.method == kCombineDye && (item.wet_plane.valid() || item.digital_wet_plane.valid())) return 'mul ';
    return item.method >= 0 && item.method < kCombineMethods ? kKeys[item.method] : 0;
}

std::optional<int16_t> psd_composite_method(uint32_t key) {
    // Searches from the end, so 'norm' gives 8 and not 0, 3 or 6. A key of 0 finds nothing.
    for (size_t method = std::size(kKeys); key != 0 && method-- > 0;)
        if (kKeys[method] == key) return static_cast<int16_t>(method);
    return {};
}

void psd_pack_row(std::span<const uint8_t> row, std::vector<uint8_t>& out) {
    constexpr size_t kLongest = 128;
    for (size_t at = 0; at < row.size();) {
        const auto differs = std::find_if(row.begin() + at, row.end(), [&](uint8_t byte) { return byte != row[at]; });
        const auto run = std::min(static_cast<size_t>(differs - row.begin()) - at, kLongest);
        if (run > 2) {
            // The count of a run is stored as 257 less its length: five equal bytes become 252 and
            // the byte.
            out.push_back(static_cast<uint8_t>(257 - run));
            out.push_back(row[at]);
            at += run;
            continue;
        }
        // Bytes as they are, up to the next that come twice.
        const bool ends_long_run = run == 1 && at > 0 && row[at - 1] == row[at]; // a packet of its own
        // A pair too short for a run starts the plain packet, so A A B is stored as 2, A, A, B.
        // The last of 129 equal bytes, left over by a run of 128, goes alone as 0 and the byte.
        size_t end = at + run;
        while (!ends_long_run && end < row.size() && end - at < kLongest &&
               (end + 1 == row.size() || row[end] != row[end + 1]))
            ++end;
        out.push_back(static_cast<uint8_t>(end - at - 1));
        out.insert(out.end(), row.begin() + at, row.begin() + end);
        at = end;
    }
}
