/*
 * Keeps scripts in files made of pages of 64K. The first pages are the header, with a table of
 * scripts, a map whose entries chain the pages of each script, and a bitmap of the pages in use;
 * the others hold sessions and thumbnails. The header stays in memory as it is stored, and changes
 * to it reach the disk through sync_script_file_header. Opening a file checks its layout and
 * chains once, and the later walks rely on that. Callers hold pointers into the list of open files
 * until they close them.
 */
#include "Source/Scripting/ScriptLibrary.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"
#include "Source/ContentLibraries/LibraryKinds.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Signature.h"
#include "Source/Dialogs/Alerts.h"

#include <algorithm>
#include <fstream>
#include <list>

namespace {

// The bitmap's 8192 bytes are 65536 bits, enough for one bit for each page.
constexpr int64_t kPage = 65536, kMostPages = 65535, kBitmapSize = 8192;
constexpr int64_t kHeaderSize = 30, kRecordSize = 52, kEntrySize = 4;
// Three thumbnails must fit into a page of 65536 bytes, each with a rectangle of 8 bytes before
// its pixels. That allows sides of up to 73 pixels.
constexpr int64_t kThumbnailSize = 8 + 4 * kScriptThumbnailSide * kScriptThumbnailSide, kThumbnailsInPage = 3;
constexpr int kMostHeaderPages = 100, kLongestName = 31;

// A number at its offset in the header, in a script's record, or in an entry of the map.
template <class T>
struct Field {
    int64_t offset;
};
constexpr Field<int16_t> kSlots{0}, kCapacity{2}, kEntries{4}, kHeaderPages{6};
constexpr Field<uint16_t> kPages{8};
constexpr Field<uint32_t> kTable{10}, kMap{14}, kBitmap{18}, kFreeEntry{22}, kFreeThumbnail{26};
// A record begins with the script's name. The length byte and up to 31 letters fill offsets 0 to
// 31, so the numbers start at 32.
constexpr Field<uint16_t> kFirstEntry{32}, kLastEntry{34}, kOne{44}, kFlags{46};
constexpr Field<uint32_t> kSize{36}, kThumbnail{40}, kCreated{48};
constexpr Field<uint16_t> kNextEntry{0}, kEntryPage{2};

// Entries of string list 32.
enum Error : int16_t {
    kFine = 0,
    kHeaderTooLong = 3,
    kHeaderUnreadable = 5,
    kBadTable = 6,
    kBadSlotCount = 7,
    kBadMap = 8,
    kBadBitmap = 9,
    kBadPage = 11,
    kBadSlot = 12,
    kMapFull = 13,
    kBadEntry = 14,
    kNotWritable = 16
};

// Gives false, so that a caller can tell the user and return in one expression.
bool fail(Error error) {
    error_scripting(error);
    return false;
}

} // namespace

// An open file with its header. The base given to get and put chooses what a field belongs to: 0
// for the header, record(slot) for a script, or an entry's own offset for the map. Neither looks
// at bounds.
struct scr_file {
    std::string path;
    std::fstream stream;
    bool writable = false, dirty = false;
    std::vector<uint8_t> header; // as it is stored

    template <class T>
    int64_t get(Field<T> field, int64_t base = 0) const {
        return GetBig<T>(header.data() + base + field.offset);
    }
    template <class T>
    void put(Field<T> field, int64_t base, int64_t value) {
        // The value is cut to the width of the field, so it has to fit.
        PutBig<T>(header.data() + base + field.offset, static_cast<T>(value));
        dirty = true;
    }
    // With the table at 30, slot 2 begins at 30 + 2 * 52 = 134.
    int64_t record(int64_t slot) const { return get(kTable) + kRecordSize * slot; }
    // A creation time of 0 marks a free slot, which is why make_new_script_header stores at least
    // 1.
    bool is_used(int64_t slot) const { return slot >= 0 && slot < get(kSlots) && get(kCreated, record(slot)); }
    bool is_entry(int64_t at) const {
        const int64_t into = at - get(kMap);
        return into >= 0 && into % kEntrySize == 0 && into / kEntrySize < get(kEntries);
    }
    // Pages below are the header itself, and those from kPages on haven't been handed out yet.
    bool is_data_page(int64_t page) const { return page >= get(kHeaderPages) && page < get(kPages); }
    bool is_thumbnail(int64_t at) const {
        // An offset of 0 fails, since page 0 belongs to the header; so 0 can stand for no
        // thumbnail.
        return is_data_page(at / kPage) && at % kPage % kThumbnailSize == 0 &&
               at % kPage / kThumbnailSize < kThumbnailsInPage;
    }
    // The lowest bit comes first: page 10 is bit 2 of byte 1.
    bool page_in_use(int64_t page) const { return header[get(kBitmap) + page / 8] >> page % 8 & 1; }
    void mark_page(int64_t page, bool used) {
        uint8_t& bits = header[get(kBitmap) + page / 8];
        bits = static_cast<uint8_t>((bits & ~(1 << page % 8)) | used << page % 8);
        dirty = true;
    }

    bool reopen(bool write) {
        stream.close();
        // For writing, the file is opened with in and out together, since out alone would empty
        // it. A failed attempt leaves the stream closed, and the caller has to reopen it for
        // reading.
        stream.open(path, std::ios::binary | std::ios::in | (write ? std::ios::out : std::ios::in));
        writable = write && stream.is_open();
        return stream.is_open();
    }
    bool read(int64_t at, std::span<uint8_t> bytes) {
        // An earlier failure leaves its bits set, and then seeking would fail as well.
        stream.clear();
        return stream.seekg(at).read(reinterpret_cast<char*>(bytes.data()), std::ssize(bytes)).good();
    }
    bool write(int64_t at, std::span<const uint8_t> bytes) {
        stream.clear();
        // Flushed before the result is taken, so that an error shows now and not after the header
        // has come to name these bytes.
        return stream.seekp(at).write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes)).flush().good();
    }
};

namespace {

// A list, because callers keep pointers to its elements, and these stay valid while other files
// are opened and closed.
std::list<scr_file> script_files;

// --- Checks. What passes them can be walked without looking again.

Error check_layout(const scr_file& f) {
    // The table and the map share this room. The sums below use the capacity, so it is tested
    // first.
    const int64_t size = std::ssize(f.header), room = size - kHeaderSize - kBitmapSize, capacity = f.get(kCapacity);
    if (capacity < 1 || room / (kRecordSize + kEntrySize) < capacity || f.get(kTable) != kHeaderSize) return kBadTable;
    if (f.get(kSlots) < 0 || f.get(kSlots) > capacity) return kBadSlotCount;
    const int64_t entries = f.get(kEntries);
    if (entries < 1 || (room - kRecordSize * capacity) / kEntrySize < entries || f.get(kMap) != f.record(capacity) ||
        f.get(kMap) + kEntrySize * entries > kPage) // entries name each other in 16 bits
        return kBadMap;
    if (f.get(kBitmap) != size - kBitmapSize) return kBadBitmap;
    return f.get(kPages) < f.get(kHeaderPages) ? kBadPage : kFine;
}

Error check_chains(const scr_file& f) {
    // Shared by the free chain and those of the scripts, so no entry or page can belong to two of
    // them. They also end a chain that runs in a circle: its first entry comes up again and is
    // refused.
    std::vector<bool> entry_seen(kPage), page_seen(kMostPages);
    const auto visit = [&](int64_t entry) {
        // The single equals sign is meant: it marks the entry and makes the result true.
        return f.is_entry(entry) && !entry_seen[entry] && (entry_seen[entry] = true);
    };
    for (int64_t entry = f.get(kFreeEntry); entry; entry = f.get(kNextEntry, entry))
        if (!visit(entry)) return kBadEntry;
    for (const int16_t slot : script_slots(&f)) {
        int64_t room = 0;
        for (int64_t entry = f.get(kFirstEntry, f.record(slot)); entry;
             entry = f.get(kNextEntry, entry), room += kPage) {
            if (!visit(entry)) return kBadEntry;
            const int64_t page = f.get(kEntryPage, entry);
            if (!f.is_data_page(page) || !f.page_in_use(page) || page_seen[page]) return kBadPage;
            page_seen[page] = true;
        }
        const int64_t thumbnail = f.get(kThumbnail, f.record(slot));
        // A script can't claim more bytes than its pages hold. read_script counts bytes, not
        // entries, and would otherwise run past the end of the chain.
        if (f.get(kSize, f.record(slot)) > room || (thumbnail && !f.is_thumbnail(thumbnail))) return kBadPage;
    }
    return kFine;
}

Error read_header_block(scr_file& f) {
    // The first 30 bytes tell how many pages the header has. That number is limited before memory
    // is taken for them and the whole is read again from the start.
    f.header.resize(kHeaderSize);
    if (!f.read(0, f.header)) return kHeaderUnreadable;
    const int64_t pages = f.get(kHeaderPages);
    if (pages < 1 || pages > kMostHeaderPages) return kHeaderTooLong;
    f.header.resize(pages * kPage);
    if (!f.read(0, f.header)) return kHeaderUnreadable;
    const Error error = check_layout(f);
    return error ? error : check_chains(f);
}

bool may_change(const scr_file* f, int16_t slot) {
    if (!f->is_used(slot)) return fail(kBadSlot);
    return f->writable || fail(kNotWritable);
}

// --- Pages

// 0 when all are in use.
int64_t get_new_script_page(scr_file& f) {
    // Takes the lowest free page, so gaps are filled before the file grows. This changes the
    // header in memory only.
    int64_t page = f.get(kHeaderPages);
    while (page < kMostPages && f.page_in_use(page))
        ++page;
    if (page == kMostPages) return 0;
    f.mark_page(page, true);
    f.put(kPages, 0, std::max(f.get(kPages), page + 1));
    return page;
}

// Writes a new page to the end of the script's chain.
bool append_page(scr_file& f, int64_t record, std::span<const uint8_t> bytes) {
    // The bytes must fit into one page. A failure may leave the page marked as used, so
    // write_script puts the former header back.
    const int64_t entry = f.get(kFreeEntry);
    if (!entry) return fail(kMapFull);
    const int64_t page = get_new_script_page(f);
    std::vector<uint8_t> whole(kPage);
    std::ranges::copy(bytes, whole.begin());
    if (!page || !f.write(page * kPage, whole)) return false;
    // The free chain moves on before the entry's link is cleared; the other way round the
    // remaining free entries would be lost.
    f.put(kFreeEntry, 0, f.get(kNextEntry, entry));
    f.put(kNextEntry, entry, 0);
    f.put(kEntryPage, entry, page);
    const int64_t last = f.get(kLastEntry, record);
    // A script without a last entry has no pages yet, so this one becomes its first.
    last ? f.put(kNextEntry, last, entry) : f.put(kFirstEntry, record, entry);
    f.put(kLastEntry, record, entry);
    return true;
}

void free_chain(scr_file& f, int64_t entry) {
    while (entry) {
        // Read before the link is overwritten. The entries go to the front of the free chain one
        // after another: A and B before a free F end up as B, A, F.
        const int64_t next = f.get(kNextEntry, entry);
        f.mark_page(f.get(kEntryPage, entry), false);
        f.put(kNextEntry, entry, f.get(kFreeEntry));
        f.put(kFreeEntry, 0, std::exchange(entry, next));
    }
}

// A free place begins with the offset of the next one.
void free_thumbnail(scr_file& f, int64_t at) {
    uint8_t next[4];
    PutBig<uint32_t>(next, static_cast<uint32_t>(f.get(kFreeThumbnail)));
    // The header names the place only once its link is on the disk, so a failed write doesn't
    // break the list.
    if (f.write(at, next)) f.put(kFreeThumbnail, 0, at);
}

// 0 when there is no room.
int64_t take_thumbnail(scr_file& f) {
    // The list of free places lies in the data pages, where check_chains doesn't follow it, so its
    // first place is tested here. An empty or a bad list is replaced by the three places of a new
    // page.
    if (!f.is_thumbnail(f.get(kFreeThumbnail))) {
        f.put(kFreeThumbnail, 0, 0);
        const int64_t page = get_new_script_page(f);
        if (!page || !f.write(page * kPage, std::vector<uint8_t>(kPage))) return 0;
        for (int i = 0; i < kThumbnailsInPage; ++i)
            free_thumbnail(f, page * kPage + i * kThumbnailSize);
    }
    const int64_t at = f.get(kFreeThumbnail);
    // The link to the next free place is read now, since the thumbnail will overwrite it.
    uint8_t next[4];
    if (!at || !f.read(at, next)) return 0;
    f.put(kFreeThumbnail, 0, GetBig<uint32_t>(next));
    return at;
}

std::string path_of(const unsigned char* name, int16_t vRefNum, int32_t dirID) {
    return LibraryPlace{std::string(TextOf(name)), vRefNum, dirID}.path();
}

} // namespace

// --- Files

void create_script_file(const unsigned char* name, int16_t vRefNum, int32_t dirID) {
    // Together these fill one page: the map begins at 30 + 796 * 52 = 41422, its 3980 entries end
    // at 57342, and the bitmap takes the last 8192 bytes from 57344.
    constexpr int64_t kScripts = 796, kMapEntries = 5 * kScripts, kMapStart = kHeaderSize + kScripts * kRecordSize;
    scr_file f;
    f.path = path_of(name, vRefNum, dirID);
    if (ezmake(name, vRefNum, dirID, get_library_ostype(LibraryKind::Scripts), kUmbraneSignature) != noErr ||
        !f.reopen(true))
        return;
    f.header.resize(kPage);
    f.put(kCapacity, 0, kScripts);
    f.put(kEntries, 0, kMapEntries);
    f.put(kHeaderPages, 0, 1);
    f.put(kPages, 0, 1);
    f.put(kTable, 0, kHeaderSize);
    f.put(kMap, 0, kMapStart);
    f.put(kBitmap, 0, kPage - kBitmapSize);
    f.put(kFreeEntry, 0, kMapStart);
    // Links all entries into the free chain. The last keeps its 0, which ends the chain.
    for (int64_t i = 0; i + 1 < kMapEntries; ++i)
        f.put(kNextEntry, kMapStart + kEntrySize * i, kMapStart + kEntrySize * (i + 1));
    f.mark_page(0, true);
    sync_script_file_header(&f);
}

scr_file* open_script_file(const unsigned char* name, int16_t vRefNum, int32_t dirID, int16_t permission) {
    const std::string path = path_of(name, vRefNum, dirID);
    const bool write = permission != fsRdPerm;
    if (const auto open = std::ranges::find(script_files, path, &scr_file::path); open != script_files.end()) {
        // A file that is open already is shared, with its header as it is in memory. If it can't
        // be had for writing, it is reopened for reading for those who hold it, and this caller
        // gets null.
        if (!write || open->writable || open->reopen(true)) return &*open;
        open->reopen(false);
        return nullptr;
    }
    scr_file f;
    f.path = path;
    if (!f.reopen(write)) return nullptr;
    if (const Error error = read_header_block(f)) {
        fail(error);
        return nullptr;
    }
    return &script_files.emplace_back(std::move(f));
}

void close_script_file(scr_file* file) {
    // Stores pending changes before the object goes; the pointer must not be used afterwards.
    sync_script_file_header(file);
    script_files.remove_if([file](const scr_file& open) { return &open == file; });
}

void close_all_script_files() {
    while (!script_files.empty())
        close_script_file(&script_files.front());
}

bool is_open_script_file(const std::string& path) {
    return std::ranges::count(script_files, path, &scr_file::path) > 0;
}

bool is_open_script_file(const scr_file* file) {
    // Compares addresses without looking into the file, so it can be asked about a pointer whose
    // file is closed by now.
    return std::ranges::any_of(script_files, [file](const scr_file& open) { return &open == file; });
}

bool sync_script_file_header(scr_file* file) {
    // A failed write leaves the header dirty, so the next call tries again.
    if (file->dirty) file->dirty = !file->write(0, file->header);
    return !file->dirty;
}

// --- The table

std::vector<int16_t> script_slots(const scr_file* file) {
    std::vector<int16_t> slots;
    for (int16_t slot = 0; slot < file->get(kSlots); ++slot)
        if (file->is_used(slot)) slots.push_back(slot);
    return slots;
}

int16_t lookup_named_script(const scr_file* file, const unsigned char* name) {
    // Names aren't kept unique here; of several the lowest slot is found.
    for (const int16_t slot : script_slots(file))
        if (get_script_name(file, slot) == TextOf(name)) return slot;
    return -1;
}

std::string get_script_name(const scr_file* file, int16_t slot) {
    if (!file->is_used(slot)) return {};
    // The stored length byte can claim up to 255 letters. The cut keeps the name within its 32
    // bytes.
    return std::string(TextOf(file->header.data() + file->record(slot)).substr(0, kLongestName));
}

int32_t get_script_size(const scr_file* file, int16_t slot) {
    return file->is_used(slot) ? static_cast<int32_t>(file->get(kSize, file->record(slot))) : 0;
}

uint16_t get_script_flags(const scr_file* file, int16_t slot) {
    return file->is_used(slot) ? static_cast<uint16_t>(file->get(kFlags, file->record(slot))) : 0;
}

void set_script_name(scr_file* file, int16_t slot, const unsigned char* name) {
    if (!may_change(file, slot)) return;
    SetPascal(file->header.data() + file->record(slot), TextOf(name), kLongestName);
    // SetPascal writes past put, so the change has to be noted by hand. It is stored at the next
    // sync or on closing.
    file->dirty = true;
}

void set_script_flags(scr_file* file, int16_t slot, uint16_t flags) {
    if (may_change(file, slot)) file->put(kFlags, file->record(slot), get_script_flags(file, slot) | flags);
}

void clear_script_flags(scr_file* file, int16_t slot, uint16_t flags) {
    if (may_change(file, slot)) file->put(kFlags, file->record(slot), get_script_flags(file, slot) & ~flags);
}

int16_t make_new_script_header(scr_file* file) {
    int16_t slot = 0;
    // Finds the lowest free slot. With 0 and 2 in use that is 1, and the count of slots stays 3.
    while (file->is_used(slot))
        ++slot;
    if (slot == file->get(kCapacity) || !file->writable) return -1;
    file->put(kSlots, 0, std::max<int64_t>(file->get(kSlots), slot + 1));
    const int64_t record = file->record(slot);
    // Clears what the slot held before, so that the script starts without name, pages or
    // thumbnail.
    std::fill_n(file->header.begin() + record, kRecordSize, 0);
    uint32_t now = 0;
    GetDateTime(&now);
    file->put(kOne, record, 1);
    file->put(kCreated, record, std::max(now, 1u));
    return slot;
}

void delete_script(scr_file* file, int16_t slot) {
    if (!may_change(file, slot)) return;
    const int64_t record = file->record(slot);
    // Pages and thumbnail are found through the record, so they are freed before it is cleared.
    free_chain(*file, file->get(kFirstEntry, record));
    if (const int64_t thumbnail = file->get(kThumbnail, record)) free_thumbnail(*file, thumbnail);
    std::fill_n(file->header.begin() + record, kRecordSize, 0);
    int64_t slots = file->get(kSlots);
    // Drops free slots at the end: with 0, 1 and 4 in use, deleting 4 lowers the count from 5 to
    // 2. The other scripts keep their slots.
    while (slots > 0 && !file->is_used(slots - 1))
        --slots;
    file->put(kSlots, 0, slots);
    sync_script_file_header(file);
}

// --- Sessions

std::optional<std::vector<uint8_t>> read_script(scr_file* file, int16_t slot) {
    if (!file->is_used(slot)) return std::nullopt;
    std::vector<uint8_t> session(static_cast<size_t>(get_script_size(file, slot)));
    int64_t entry = file->get(kFirstEntry, file->record(slot));
    // 150000 bytes are read as 65536, 65536 and 18928. An empty script gives an empty vector, not
    // nullopt, which stands for a failure.
    for (std::span<uint8_t> left = session; !left.empty(); entry = file->get(kNextEntry, entry)) {
        const size_t here = std::min<size_t>(left.size(), kPage);
        if (!file->read(file->get(kEntryPage, entry) * kPage, left.first(here))) {
            fail(kBadPage);
            return std::nullopt;
        }
        left = left.subspan(here);
    }
    return session;
}

// The new pages are written first; only the header then makes them the script.
bool write_script(scr_file* file, int16_t slot, std::span<const uint8_t> session) {
    if (!may_change(file, slot)) return false;
    // Kept whole, so that a failure at any page undoes the marked pages, the used entries and the
    // script's record at once.
    const std::vector<uint8_t> before = file->header;
    const int64_t record = file->record(slot), old_chain = file->get(kFirstEntry, record);
    file->put(kFirstEntry, record, 0);
    file->put(kLastEntry, record, 0);
    file->put(kSize, record, std::ssize(session));
    // Runs at least once, so an empty session gets a page, too.
    do {
        const size_t here = std::min<size_t>(session.size(), kPage);
        if (!append_page(*file, record, session.first(here))) {
            file->header = before;
            return false;
        }
        session = session.subspan(here);
    } while (!session.empty());
    // The old pages stay marked until the new ones are written, so they can't be overwritten
    // meanwhile. The file therefore needs room for both.
    free_chain(*file, old_chain);
    return sync_script_file_header(file);
}

// --- Thumbnails

bool add_script_thumbnail(scr_file* file, int16_t slot, std::span<const uint32_t> pixels) {
    if (!may_change(file, slot) || std::ssize(pixels) != kScriptThumbnailSide * kScriptThumbnailSide) return false;
    std::vector<uint8_t> stored(kThumbnailSize);
    // Bottom and right of the rectangle before the pixels; top and left stay 0.
    PutBig<int16_t>(&stored[4], kScriptThumbnailSide);
    PutBig<int16_t>(&stored[6], kScriptThumbnailSide);
    for (size_t i = 0; i < pixels.size(); ++i)
        PutBig<uint32_t>(&stored[sizeof(Rect) + 4 * i], pixels[i]);
    // A script that has a thumbnail keeps its place, and the new one is written over it.
    int64_t at = file->get(kThumbnail, file->record(slot));
    if (!at) at = take_thumbnail(*file);
    if (!at || !file->write(at, stored)) return false;
    file->put(kThumbnail, file->record(slot), at);
    return sync_script_file_header(file);
}

std::vector<uint32_t> load_script_thumbnail(scr_file* file, int16_t slot) {
    const int64_t at = file->is_used(slot) ? file->get(kThumbnail, file->record(slot)) : 0;
    std::vector<uint8_t> stored(kThumbnailSize);
    std::vector<uint32_t> pixels;
    // An empty vector means that there is no thumbnail or that it can't be read.
    if (!at || !file->read(at, stored)) return pixels;
    for (size_t i = sizeof(Rect); i < stored.size(); i += 4)
        pixels.push_back(GetBig<uint32_t>(&stored[i]));
    return pixels;
}
