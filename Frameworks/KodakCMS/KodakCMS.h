// Colour profiles, and the transforms between the devices that they describe. Little CMS does the arithmetic.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

enum class SpStatus : int16_t { success = 0, bad_profile = 1, incompatible = 517 };
std::string SpGetErrorText(); // what is known about the last failure; may be empty

// --- Profiles. One lasts as long as anybody holds it.

struct SpProfileData;
using SpProfile = std::shared_ptr<const SpProfileData>;

struct SpHeader {
    uint32_t device_class; // 'scnr', 'prtr', 'mntr' and others
    uint32_t space;        // 'RGB ', 'CMYK', 'MCH6' and others
};

// The profiles in these folders and below them, then those of the desktop, as many as there is room for.
std::vector<SpProfile> SpProfileSearch(std::vector<std::string> folders, size_t room);
std::vector<SpProfile> SpProfileSearchRefine(uint32_t device_class, std::span<const SpProfile> profiles);
SpStatus SpProfileLoadFromBuffer(std::span<const uint8_t> bytes, SpProfile& profile); // null after a failure

SpHeader SpProfileGetHeader(const SpProfile& profile);
std::string SpProfileGetName(const SpProfile& profile);                           // of its file; empty without one
bool SpProfileLoadTag(const SpProfile& profile, uint32_t tag, std::string& text); // false when it has none
const std::vector<uint8_t>& SpProfileSaveToBuffer(const SpProfile& profile);

// --- Transforms

enum class SpRender : uint8_t {
    preferred, // by the profile
    perceptual,
    colorimetric,
    saturation,
    automatic, // colorimetric, with black on black
};
// A chain runs from the device of its first link to that of its last. A simulated device in between takes the colours
// and gives back what it has made of them.
enum class SpRole : uint8_t { input = 1, output = 2, simulation = 4 };
struct SpLink {
    SpProfile profile;
    SpRender intent;
    SpRole role;
};

struct SpXformData;
using SpXform = std::shared_ptr<const SpXformData>;
SpStatus SpCombineXforms(std::span<const SpLink> chain, SpXform& transform); // null after a failure

// Pixels are one byte for each channel, without gaps. It fails when these are not the channels of the chain's ends.
SpStatus SpEvaluate(const SpXform& transform, const uint8_t* from, int from_channels, uint8_t* to, int to_channels,
                    int count);
