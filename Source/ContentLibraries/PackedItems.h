// The short form of an item's record: its rows are coded like those of document files, and nothing is lost. In front
// stands the record's digest, so that nobody has to unpack what he has already.
#pragma once

#include "Source/ContentLibraries/LibraryKinds.h"

#include <span>

using ItemDigest = std::vector<uint8_t>;
inline constexpr size_t kItemDigestSize = 16;
ItemDigest digest_of(std::span<const uint8_t> record);

// Of a paper, a brush or the flat form of a picture or a group. One that is no shorter for it stays as it is.
std::vector<uint8_t> pack_item(LibraryKind kind, std::vector<uint8_t> record, const ItemDigest& digest);
bool is_packed_item(std::span<const uint8_t> payload);
ItemDigest digest_of_form(std::span<const uint8_t> payload); // of the item: packed, as it is, or its digest alone
std::vector<uint8_t> unpack_item(std::span<const uint8_t> payload, int level = 0); // empty when damaged
