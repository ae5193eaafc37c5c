// What reading and writing layered Photoshop files have in common.
#pragma once

#include "Platform/Basics/Types.h"

#include <optional>
#include <span>
#include <vector>

struct layer;

// Image resources, which say what else a document has.
enum PsdResource : int16_t {
    kPsdResolution = 1005,
    kPsdChannelNames = 1006,
    kPsdChannelLooks = 1007,
    kPsdGridAndGuides = 1032,
    kPsdProfile = 1039
};

// Channels of a layer besides its colours, which count from 0.
enum PsdChannel : int16_t { kPsdTransparency = -1, kPsdLayerMask = -2 };

// Bits of a layer's flags.
enum PsdFlag : uint8_t { kPsdHidden = 0x02, kPsdHasFlags = 0x08, kPsdNoPixels = 0x10, kPsdPlainLayer = 0x28 };

// What a layer record is, by its section block: most have none.
enum PsdSection : uint8_t { kPsdLayer, kPsdOpenGroup, kPsdClosedGroup, kPsdGroupStart };

// The composite methods that other programs know have a key.
uint32_t psd_blend_key(const layer& item);
std::optional<int16_t> psd_composite_method(uint32_t key);

// Appends a row, packed.
void psd_pack_row(std::span<const uint8_t> row, std::vector<uint8_t>& out);
