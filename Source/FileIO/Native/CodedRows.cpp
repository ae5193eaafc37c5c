/*
 * Spares a save from coding rows again that already stand coded in a recently written file.
 * row_digest reduces pixels to 64 bits; Remember keeps these digests with the identity and times
 * of a finished file; Find picks the file that agrees in enough bands and opens it. NoteInPlace
 * has to follow once the file has its final name, because renaming alters the change time that
 * IsAsSaved compares. The list of files is shared by all saved_rows objects.
 */
#include "Source/FileIO/Native/CodedRows.h"

#include "Platform/Basics/Mounts.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace {

// Odd numbers without a pattern.
constexpr std::array<uint64_t, 4> kKeys{0x9E3779B185EBCA87, 0xC2B2AE3D27D4EB4F, 0x165667B19E3779F9, 0x85EBCA77C2B2AE63};

// Every bit of the product depends on many of both. They go in once more, since a product with zero tells nothing.
uint64_t fold(uint64_t a, uint64_t b) {
    __extension__ using Product = unsigned __int128;
    const Product product = static_cast<Product>(a) * b;
    // Turning b by half its width keeps equal a and b from cancelling out. When a is 0 the product
    // is 0 too, but the result is still b turned, so b is not lost.
    return a ^ std::rotl(b, 32) ^ static_cast<uint64_t>(product) ^ static_cast<uint64_t>(product >> 64);
}

// Which file it is, and when it was last written to.
using file_state = std::array<int64_t, 5>;
file_state state_of(const struct stat& found) {
    return {static_cast<int64_t>(found.st_dev), static_cast<int64_t>(found.st_ino), found.st_size, found.st_mtim.tv_sec,
            found.st_mtim.tv_nsec};
}

// A new name changes this too, but unlike the time of writing no program can set it back.
using change_time = std::array<int64_t, 2>;
change_time changed_at(const struct stat& found) { return {found.st_ctim.tv_sec, found.st_ctim.tv_nsec}; }

} // namespace

struct saved_rows::saved_file {
    std::string path;
    file_state state;
    change_time changed;
    std::vector<coded_rows> sections;
};
std::deque<saved_rows::saved_file> saved_rows::latest;

void row_digest::AddBlocks(const uint8_t* from, size_t count) {
    auto now = lanes; // bytes might be part of them
    for (; count > 0; --count)
        for (size_t i = 0; i < now.size(); ++i) {
            std::array<uint64_t, 2> words;
            std::memcpy(&words, from, sizeof words);
            // Each block of 64 bytes feeds four lanes with 16 bytes each. The second word is mixed
            // with what the lane held before, so the order of the blocks counts.
            now[i] = fold(words[0] ^ kKeys[i], words[1] ^ now[i]);
            from += sizeof words;
        }
    lanes = now;
}

void row_digest::Add(const void* data, size_t size) {
    const auto* from = static_cast<const uint8_t*>(data);
    // Bytes are gathered into whole blocks, so the digest doesn't depend on how the data is split
    // between calls. With 70 bytes added before, 6 are held; 100 more fill that block with 58, and
    // the remaining 42 wait in rest.
    const size_t held = length % rest.size();
    length += size;
    if (held) {
        const size_t more = std::min(rest.size() - held, size);
        std::copy_n(from, more, rest.begin() + held);
        if (held + more < rest.size()) return;
        AddBlocks(rest.data(), 1);
        from += more, size -= more;
    }
    const size_t whole = size / rest.size();
    AddBlocks(from, whole);
    std::copy(from + whole * rest.size(), from + size, rest.begin());
}

void row_digest::AddCells(IPictureDatabase& plane, int top, int left, int rows, int columns, uint32_t bits) {
    std::vector<uint32_t> masked;
    // Rounds down, also below zero, where plain division would round towards zero: -1 belongs to
    // tile -1, not to tile 0.
    const auto tile_of = [](int at) { return (at < 0 ? at - kTileSide + 1 : at) / kTileSide; };
    // The offset within the first tile and the size go in first, so equal cells in a differently
    // shaped part give another digest.
    Note(top - tile_of(top) * kTileSide, left - tile_of(left) * kTileSide, rows, columns);
    for (int trow = tile_of(top); trow * kTileSide < top + rows; ++trow)
        for (int tcol = tile_of(left); tcol * kTileSide < left + columns; ++tcol) {
            const bool inside = trow >= 0 && tcol >= 0 && trow < plane.GetYTiles() && tcol < plane.GetXTiles();
            const ITileControl* position = inside ? plane.GetTileControl(trow * plane.GetXTiles() + tcol) : nullptr;
            // Places outside the plane, or without a tile, count as filled with the plane's
            // constant value.
            uint32_t value = position ? position->GetConstValue() : plane.GetConstValue();
            const bool empty = !position || position->IsConstant();
            const ITile* tile = empty ? nullptr : plane.load_tile(tcol, trow, false, false);
            const uint32_t* cells = tile ? tile->GetData() : nullptr;
            bool even = !tile || tile_is_constant(tile, value);
            // A tile that differs only in bits that don't count must be treated like an even one,
            // so it is tested again after masking.
            if (!even && ~bits) {
                masked.resize(kTileSide * kTileSide);
                std::transform(cells, cells + masked.size(), masked.begin(),
                               [bits](uint32_t cell) { return cell & bits; });
                cells = masked.data(), value = masked[0];
                even = std::ranges::all_of(masked, [value](uint32_t cell) { return cell == value; });
            }
            // Even tiles lose their memory at any time. Their places count: paint may have moved from one to another.
            if (even) {
                // Sixteen ints fill exactly the 64 bytes that are taken; those not named are zero.
                Add(std::array<int, 16>{trow, tcol, static_cast<int>(value & bits)}.data(), rest.size());
                continue;
            }
            // The part of this tile that is asked for, from 0 to kTileSide: a position before the
            // tile gives 0, one beyond it kTileSide.
            const auto within = [](int at, int number) { return std::clamp(at - number * kTileSide, 0, kTileSide); };
            const int first = within(left, tcol), end = within(left + columns, tcol);
            for (int y = within(top, trow); y < within(top + rows, trow); ++y)
                Add(cells + y * kTileSide + first, (end - first) * sizeof(uint32_t));
        }
}

uint64_t row_digest::Value() const {
    // Works on a copy, so more can be added afterwards. The last block is filled up with zeros,
    // and the length goes into the value to tell this filling from real zeros at the end.
    row_digest whole = *this;
    std::fill(whole.rest.begin() + length % rest.size(), whole.rest.end(), uint8_t{0});
    whole.AddBlocks(whole.rest.data(), 1);
    uint64_t value = length;
    for (size_t i = 0; i < lanes.size(); ++i)
        value = fold(value ^ kKeys[i], whole.lanes[i] ^ kKeys[0]);
    return value;
}

void saved_rows::Remember(const std::string& file, const std::string& path, std::vector<coded_rows> sections) {
    constexpr size_t kMostFiles = 8;
    // The old entry goes first, even if the new file can't be examined: what it tells about this
    // path is out of date. Each path thus stands in the list once at most.
    std::erase_if(latest, [&](const saved_file& one) { return one.path == path; });
    struct stat found {};
    if (stat(file.c_str(), &found) != 0) return;
    latest.push_front({path, state_of(found), changed_at(found), std::move(sections)});
    if (latest.size() > kMostFiles) latest.pop_back();
}

void saved_rows::NoteInPlace(const std::string& path) {
    const auto saved = std::ranges::find(latest, path, &saved_file::path);
    struct stat found {};
    // The new change time is accepted only if device, file number, size and time of writing are as
    // remembered. Otherwise the old one stays, and IsAsSaved will refuse the file.
    if (saved != latest.end() && stat(path.c_str(), &found) == 0 && state_of(found) == saved->state)
        saved->changed = changed_at(found);
}

void saved_rows::Close() {
    if (file >= 0) close(std::exchange(file, -1));
}

const coded_rows* saved_rows::Find(uint64_t layout, std::span<const uint64_t> bands) {
    const saved_file* where = nullptr;
    const coded_rows* best = nullptr;
    size_t most = 0;
    for (const saved_file& one : latest)
        for (const coded_rows& rows : one.sections) {
            if (rows.layout != layout || rows.bands.size() != bands.size()) continue;
            size_t same = 0;
            // Bands are compared place by place, so one that has moved does not count as the same.
            for (size_t i = 0; i < bands.size(); ++i)
                same += rows.bands[i].rows == bands[i];
            // Of 5 bands 3 must agree, since 2 are less than half. The newest file stands first
            // and wins a tie, and without any bands nothing is found.
            if (2 * same >= bands.size() && same > most) most = same, best = &rows, where = &one;
        }
    if (!best) return nullptr;
    // Searches that lead to the same file share one descriptor. A failed opening leaves -1, which
    // IsAsSaved turns into a refusal.
    if (opened != where) {
        opened = where;
        Close();
        // It may be a pipe by now, or on a lost network.
        file = Answers(where->path) ? open(where->path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK) : -1;
    }
    return IsAsSaved() ? best : nullptr;
}

bool saved_rows::IsAsSaved() const {
    struct stat found {};
    // Asks the descriptor rather than the path, so the answer is about the very file that rows are
    // read from, even if another one has taken its name.
    return file >= 0 && fstat(file, &found) == 0 && state_of(found) == opened->state &&
           changed_at(found) == opened->changed;
}
