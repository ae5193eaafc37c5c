/*
 * Decides how a library item travels with a recorded script, and finds the right item again when
 * the script plays. While recording, the carried_form overloads compare an item with what ships
 * and answer with nothing, a packed copy or a bare digest. While playing, bring_item turns such a
 * form into an item that waits in the playback state, and brought_item hands it to the change that
 * follows. The other functions for playing weigh it by digest against the libraries here. Records
 * that came whole stay in the outermost state, where a later bare digest finds them.
 */
#include "Source/ContentLibraries/CarriedItems.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/BrushLibrary/CarriedBrush.h"
#include "Source/ContentLibraries/ChosenItems.h"
#include "Source/ContentLibraries/ImagePortfolio.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryPictures.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/ContentLibraries/PackedItems.h"
#include "Source/ContentLibraries/PaperGrain.h"
#include "Source/ContentLibraries/PaperLibrary.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Workspaces/ContentFiles.h"

namespace {

using enum LibraryKind;

// Reading all of a large picture takes long, so it is done once for each state of its library.
ItemDigest picture_digest(const StoredItem& picture) {
    // What came along has its digest already, and it need not have the port that the key below
    // reads.
    if (picture.carried) return picture.carried->digest;
    static std::map<std::array<int64_t, 3>, ItemDigest> known;
    // The reference goes into the map, so the digest assigned below is what the next call finds.
    // The port itself is not in the key: its version has to tell one library from another as well
    // as one state from the next. A picture that can't be read leaves an empty entry, and is read
    // again next time.
    ItemDigest& digest = known[{picture.port->version, picture.place.tile, picture.place.offset}];
    if (!digest.empty()) return digest;
    const std::vector<uint8_t> record = item_payload(picture);
    return record.empty() ? ItemDigest() : digest = digest_of(record);
}

std::vector<uint8_t> paper_record(const std::string& name) {
    return library_record(GetGrainRsrcid(), get_library_item_ostype(Papers), name);
}

// The image portfolio is a copy of what ships.
std::vector<uint8_t> shipped_image(const std::string& name) {
    const LibraryPlace place = library_in(ContentDomain::Resources, default_library_name(Portfolio));
    const OwnedPort port = open_library_port(place, kImagePortfolioType);
    // The item found refers to a place in the port, so its bytes are copied out while the port is
    // still held.
    const StoredItem item = lookup_FLOT_resource(port.get(), name);
    return item ? item_payload(item) : std::vector<uint8_t>();
}

// Null when nothing of that name ships. Kinds other than papers are looked up in the shipped
// portfolio.
CarriedItemPtr shipped_item(LibraryKind kind, const std::string& name) {
    std::vector<uint8_t> record = kind == Papers ? shipped_record(Papers, name) : shipped_image(name);
    if (record.empty()) return nullptr;
    ItemDigest digest = digest_of(record);
    return std::make_shared<CarriedItem>(kind, name, std::move(record), std::move(digest));
}

// The digest alone stands for an item that the recording has already, or whose packed form is over
// 16,776,192 bytes; one of exactly that size still goes whole. The record comes as a function, so
// that a large one is not read unless it is to be packed.
template <class Read>
std::vector<uint8_t> form_of(LibraryKind kind, const ItemDigest& digest, Read record) {
    if (!is_new_to_recording(digest)) return digest;
    std::vector<uint8_t> packed = pack_item(kind, record(), digest);
    return packed.size() <= kLargestPayload ? packed : digest;
}

// Null, after a message, when it is damaged.
CarriedItemPtr unpacked(const CarriedItem& item) {
    // The digest is handed on as it came, not taken again from the unpacked bytes. The check below
    // needs the plain record, so it follows the unpacking.
    CarriedItem whole{item.kind, item.name, is_packed_item(item.record) ? unpack_item(item.record) : item.record,
                      item.digest};
    if (is_sound_item(whole.kind, whole.record)) return std::make_shared<CarriedItem>(std::move(whole));
    library_alert(LibraryMessage::DamagedItem);
    return nullptr;
}

// What the script has captured itself is that of the picture on which it is played.
bool is_captured(LibraryKind kind, const std::string& name, playback_state& state) {
    return outermost(state).captured_items.contains({kind, name});
}

// Once; then the user may also end the script.
void tell_of_another(const CarriedItem& item, playback_state& state) {
    constexpr int16_t kIsAnother = 904, kCancel = 2;
    // The set belongs to the outermost script, so a script played within it doesn't ask again
    // about the same digest.
    if (!outermost(state).told_of.insert(item.digest).second) return;
    ParamText(nullptr, PStr(display_string(item.name)), nullptr, nullptr);
    aborted = stop_cancel_alert(kIsAnother) == kCancel;
}

} // namespace

// A brush is judged by its parts, a kind whose items have a resource type by whether an icon can
// be made of the record, and the rest by the payload check for their library type.
bool is_sound_item(LibraryKind kind, std::span<const uint8_t> record) {
    if (kind == BrushVariant) return parts_of_brush(record).are_sound;
    return get_library_item_ostype(kind) ? library_item_icon(kind, record) != nullptr
                                         : is_item_payload(get_library_ostype(kind), record);
}

std::vector<uint8_t> carried_form(LibraryKind kind) {
    if (kind != Papers && kind != Patterns && kind != Nozzles) return {};
    const PairItem current = item_in_use(kind);
    if (kind != Papers) return carried_form(kind, current.find(kind));
    // A paper that came with a script goes along again without being compared with what ships.
    if (current.carried) return form_of(kind, current.carried->digest, [&] { return current.carried->record; });
    const std::vector<uint8_t> record = paper_record(current.name);
    // Whole records are compared, not names: a user's paper under a shipped name still goes along.
    // For an equal one nothing is recorded, which take_recorded_paper reads as the shipped paper.
    if (record == shipped_record(kind, current.name)) return {};
    return form_of(kind, digest_of(record), [&] { return record; });
}

std::vector<uint8_t> carried_form(LibraryKind kind, const StoredItem& picture) {
    // A carried picture may have no port, so that is tested before the port's place is asked for.
    if (!picture || (picture.port && place_of(picture.port).is_shipped())) return {};
    const ItemDigest digest = picture_digest(picture);
    if (digest.empty()) return {};
    if (picture.port == GetImagePortfolioPort() && digest == digest_of(shipped_image(picture.name))) return {};
    return form_of(kind, digest, [&] { return item_payload(picture); });
}

std::vector<uint8_t> carried_form(LibraryKind kind, const std::vector<uint8_t>& record) {
    return form_of(kind, digest_of(record), [&] { return record; });
}

void bring_item(LibraryKind kind, const std::string& name, std::vector<uint8_t> form, playback_state& state) {
    auto& records = outermost(state).carried_records;
    // Taken first, since the form is moved away on the next line.
    ItemDigest digest = digest_of_form(form);
    // The size alone tells a bare digest from a whole form. A record already kept under the digest
    // stays. When there is none at all, the item below gets an empty record: only its digest is
    // known.
    if (form.size() != kItemDigestSize) records.emplace(digest, std::move(form));
    const auto known = records.find(digest);
    state.brought = std::make_shared<CarriedItem>(
        kind, name, known == records.end() ? std::vector<uint8_t>() : known->second, std::move(digest));
}

CarriedItemPtr brought_item(LibraryKind kind, const std::string& name, playback_state& state) {
    // The waiting item is taken out whatever the outcome, so one that doesn't fit this kind and
    // name is dropped and can't reach a later change.
    const CarriedItemPtr item = std::exchange(state.brought, nullptr);
    return item && item->kind == kind && item->name == name && !is_captured(kind, name, state) ? item : nullptr;
}

bool take_recorded_paper(const std::string& name, CarriedItemPtr own, playback_state& state) {
    // From kShippedItems on, nothing brought means the paper as it ships. In an older script it
    // tells nothing, and the name decides.
    if (!own && state.version >= kShippedItems) own = shipped_item(Papers, name);
    // From here on a null own stands for the library's paper of that name.
    if (own && own->digest == digest_of(paper_record(name))) own = nullptr;
    if (own && own->record.empty()) {
        tell_of_another(*own, state);
        own = nullptr;
    }
    const CarriedItemPtr current = carried_paper();
    // A carried paper is the current one by its digest, a library's when no carried paper is in
    // use; the name has to agree in both cases. Then nothing is loaded anew.
    const bool is_current = own ? current && current->digest == own->digest : !current;
    if (is_current && name == cur_grain_name) return true;
    // A damaged item makes own null here, so the library's paper of the name takes its place, if
    // there is one.
    if (own && !(own = unpacked(*own)) && paper_record(name).empty()) return false;
    own ? take_carried_paper(own) : new_paper_grain(name);
    return true;
}

StoredItem recorded_picture(LibraryKind kind, const std::string& name, const CarriedItemPtr& own,
                            playback_state& state) {
    const PairItem current = item_in_use(kind);
    // An older script doesn't say which of several items of a name it meant, so one in use that
    // has the name is kept.
    if (!own && state.version < kShippedItems && current.name == name) return current.find(kind);
    if (own) {
        // An item of the name may be found under either value of the flag; an equal digest makes
        // it the recorded one.
        for (const bool users : {true, false})
            if (const StoredItem item = find_in_pair(kind, name, users); item && picture_digest(item) == own->digest)
                return item;
        if (own->record.empty())
            tell_of_another(*own, state);
        else if (const CarriedItemPtr whole = unpacked(*own))
            return {.name = name, .carried = whole};
    }
    // Reached when nothing was brought, when a bare digest found no match, or when the item is
    // damaged: now the name alone decides.
    return find_in_pair(kind, name, is_captured(kind, name, state));
}

StoredItem recorded_image(const std::string& name, playback_state& state) {
    CarriedItemPtr own = brought_item(Portfolio, name, state);
    if (!own && state.version >= kShippedItems) own = shipped_item(Portfolio, name);
    if (!own) return {};
    const StoredItem here = lookup_FLOT_resource(GetImagePortfolioPort(), name);
    if (here && picture_digest(here) == own->digest) return here;
    if (!own->record.empty()) {
        own = unpacked(*own);
        return own ? StoredItem{.name = name, .carried = own} : StoredItem();
    }
    // The user is told when another image has the name; when none has, the answer is null without
    // a message.
    if (here) tell_of_another(*own, state);
    return {};
}

CarriedItemPtr brought_brush(const std::string& name, playback_state& state) {
    // A bare digest counts as no brush, but the waiting item is used up all the same.
    const CarriedItemPtr brush = brought_item(BrushVariant, name, state);
    return brush && !brush->record.empty() ? unpacked(*brush) : nullptr;
}
