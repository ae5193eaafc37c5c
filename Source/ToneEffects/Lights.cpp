/*
 * Lights a flat picture row by row with spot lights, and loads named sets of them from a resource
 * file. open_lighting_file leaves its file number in lighting_rsrcid, which lighting_styles and
 * restore_lighting then read from. A restored set is unpacked through create_light, which brings
 * each direction to length 1, as the lamp geometry requires. LitRectangle works out its lamps once
 * from such a set, and Shade then sums ambient light and lamps for each row.
 */
#include "Source/ToneEffects/Lights.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Workspaces/ContentsManager.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>

// A direction of 3, 0, 4 becomes 0.6, 0, 0.8; one of length 0 is left as it is, to avoid a
// division by zero.
void create_light(lighting& into, lighting_record light) {
    const float length = std::sqrt(light.vx * light.vx + light.vy * light.vy + light.vz * light.vz);
    if (length > 0) light.vx /= length, light.vy /= length, light.vz /= length;
    into.lights.insert(into.lights.begin(), light);
}

// Keeps a reference to the lighting, which must outlive this object. Later changes to ambient or
// exposure show in Shade, but the lamps are copies made here.
LitRectangle::LitRectangle(const lighting& lights, const Rect& area) : lighting_(lights), left_(area.left) {
    const auto width = static_cast<float>(area.right - area.left), height = static_cast<float>(area.bottom - area.top);
    for (const lighting_record& light : lights.lights) {
        const float away = width * light.distance;
        Lamp lamp{light, area.left + width * light.x + light.vx * away, area.top + height * light.y + light.vy * away,
                  light.vz * away, std::cos(light.spread)};
        // Scales the lamp so that its strength is exactly 1 at its spot, where the distance equals
        // away and the cosine is 1, whatever its distance, tilt or cone. Brightness then means the
        // same for every lamp.
        lamp.norm = away * away / (lamp.sz / away) / (1 - lamp.cos_spread);
        for (int c = 0; c < 3; ++c)
            lamp.gain[c] = static_cast<float>(light.color >> (16 - 8 * c) & 255) * light.brightness * (1.0f / 255);
        // A closed cone and a lamp that lies in the picture's plane give no light.
        if (std::isfinite(lamp.norm)) lamps_.push_back(lamp);
    }
}

// It falls off with the cube of the distance, and towards the edge of the cone.
void LitRectangle::Add(const Lamp& lamp, int row) {
    // Only dx changes along a row, so the rest is worked out once, and the loop steps dx by 1 and
    // the dot product by vx.
    const float dy = lamp.sy - static_cast<float>(row), rest = dy * dy + lamp.sz * lamp.sz;
    float dx = lamp.sx - left_, along = dx * lamp.light.vx + dy * lamp.light.vy + lamp.sz * lamp.light.vz;
    for (float& strength : strength_) {
        const float squared = dx * dx + rest, inverse = 1 / std::sqrt(squared), cosine = along * inverse;
        // The zero distance is tested first, because the inverse is then infinite and the cosine
        // not a number.
        strength = !(squared > 0) ? 1
                   : cosine >= lamp.cos_spread
                       ? inverse * inverse * inverse * lamp.sz * (cosine - lamp.cos_spread) * lamp.norm
                       : 0;
        dx -= 1;
        along -= lamp.light.vx;
    }
    for (int c = 0; c < 3; ++c)
        for (size_t i = 0; i < strength_.size(); ++i)
            sums_[c][i] += strength_[i] * lamp.gain[c];
}

// The span has to begin at the area's left edge, and row counts in the same coordinates as the
// area, since Add starts from there.
void LitRectangle::Shade(int row, std::span<uint32_t> pixels) {
    strength_.resize(pixels.size());
    for (int c = 0; c < 3; ++c)
        sums_[c].assign(pixels.size(), lighting_.ambient[c]);
    for (const Lamp& lamp : lamps_)
        Add(lamp, row);
    for (size_t i = 0; i < pixels.size(); ++i) {
        // The top byte goes in first and is shifted back into its place by the three channels, so
        // it comes through unchanged.
        uint32_t lit = pixels[i] >> 24;
        for (int c = 0; c < 3; ++c) {
            // A channel of 100 under ambient 0.3 and one white lamp of strength 1 becomes 130 at
            // exposure 1. Results are capped at 255, and negative ones or NaN give 0.
            const float value = static_cast<float>(pixels[i] >> (16 - 8 * c) & 255) * sums_[c][i] * lighting_.exposure;
            lit = lit << 8 | static_cast<int>(value > 0 ? std::min(value, 255.0f) + 0.5f : 0);
        }
        pixels[i] = lit;
    }
}

// --- The library

static int16_t lighting_rsrcid = -1;

int16_t GetLightingRsrcid() { return lighting_rsrcid; }

bool open_lighting_file(const unsigned char* name, int16_t vRefNum, int32_t dirID) {
    const ResFileScope keep(-1);
    int16_t file = open_resource_file(vRefNum, dirID, name, fsRdWrPerm, true, true);
    // Falls back to reading only, so a file that can't be written still opens.
    if (file == -1) file = open_resource_file(vRefNum, dirID, name, fsRdPerm, true, true);
    if (file == -1) {
        constexpr int16_t kCannotOpen = 312;
        stop_alert(kCannotOpen);
        return false;
    }
    const int16_t presets = PresetsFile();
    // The old library is closed only once the new one is open. It stays open if it is the same
    // file, which would otherwise close the one just opened, or if it is the presets file.
    if (lighting_rsrcid != -1 && lighting_rsrcid != file && lighting_rsrcid != presets) CloseResFile(lighting_rsrcid);
    lighting_rsrcid = file;
    return true;
}

std::vector<std::string> lighting_styles() {
    if (lighting_rsrcid == -1) return {};
    constexpr int16_t kMostListed = 3;
    const ResFileScope library(lighting_rsrcid);
    // The map puts the names in order of resource id, though the three are chosen by their index
    // in the file.
    std::map<int16_t, std::string> by_id;
    for (int16_t index = 1; index <= std::min(Count1Resources('LITP'), kMostListed); ++index) {
        int16_t id = 0;
        Str255 name = {};
        GetResInfo(Get1IndResource('LITP', index), &id, nullptr, name);
        by_id[id] = TextOf(name);
    }
    std::vector<std::string> names;
    for (const auto& [id, name] : by_id)
        names.push_back(name);
    return names;
}

bool unpack_lighting(std::span<const uint8_t> record, lighting& into) {
    constexpr size_t kCountAt = 2, kExposureAt = 4, kAmbientAt = 8, kHeader = 60, kLight = 80, kSettingsAt = 4;
    // The settings are copied byte for byte into the struct, so its size and the order of its
    // members are part of the file format.
    static_assert(sizeof(lighting_record) == 36);
    if (record.size() < kHeader) return false;
    int16_t count;
    std::memcpy(&count, &record[kCountAt], sizeof count);
    std::memcpy(&into.exposure, &record[kExposureAt], sizeof into.exposure);
    std::memcpy(into.ambient, &record[kAmbientAt], sizeof into.ambient);
    into.lights.clear();
    // Stops at the count or at the last light that is wholly there: a count of 3 in 200 bytes
    // gives one light, as the second would end at 220. Since create_light inserts in front, the
    // lights end up in reverse order.
    for (size_t at = kHeader; count-- > 0 && at + kLight <= record.size(); at += kLight) {
        lighting_record light;
        std::memcpy(&light, &record[at + kSettingsAt], sizeof light);
        create_light(into, light);
    }
    return true;
}

bool restore_lighting(const std::string& name, lighting& into) {
    if (lighting_rsrcid == -1) return false;
    const ResFileScope library(lighting_rsrcid);
    return unpack_lighting(HandleBytes(Get1NamedResource('LITE', PStr(name))), into);
}
