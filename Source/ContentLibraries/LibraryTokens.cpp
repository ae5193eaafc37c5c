/*
 * Reads, writes, prints and plays the script tokens that choose library items or carry them along.
 * A change token names a library and an item; a body token holds an item's data. A body without a
 * library name is a carried item: playing it puts it into the playback state, where the change
 * token that follows finds it, so recording must write the body first. A body that names a library
 * is instead stored there if the item is missing. The functions on byte spans work on finished
 * scripts and swap carried items between whole data and digests.
 */
#include "Source/ContentLibraries/LibraryTokens.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/ResourceQueries.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/BrushLibrary/CarriedBrush.h"
#include "Source/ContentLibraries/CarriedItems.h"
#include "Source/ContentLibraries/ChosenItems.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/GradientOptions.h"
#include "Source/ContentLibraries/ImagePortfolio.h"
#include "Source/ContentLibraries/LibraryBrowser.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryPictures.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/ContentLibraries/PackedItems.h"
#include "Source/ContentLibraries/PaperGrain.h"
#include "Source/ContentLibraries/PaperLibrary.h"
#include "Source/ContentLibraries/PaperSettings.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/ContentLibraries/WeavingEditor.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Picture.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/ChangedSettings.h"
#include "Source/Scripting/ItemFormat.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/PlayedSizes.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/ScriptList.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Fill/FillBitset.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/Workspaces/ContentFiles.h"

namespace {

using enum LibraryKind;

struct KindTokens {
    LibraryKind kind;
    int16_t change, body;
    int16_t change_label, body_label; // of the library in the script list; the item's is the next
    uint16_t changed_setting = 0;
};
// Labels run in pairs, library first: a paper change lists its library under 225 and its item
// under 226. Kinds without a changed_setting leave changed_mask as it is.
constexpr KindTokens kTokens[] = {
    {Papers, token_paper_change, token_paper_body, 225, 225},
    {Gradients, token_gradation_change, token_gradation_body, 157, 157, ChangedSetting::Gradient},
    {Weaves, token_weaving_change, token_weave_body, 135, 135, ChangedSetting::Weave},
    {Patterns, token_pattern_change, token_pattern_body, 340, 340, ChangedSetting::Pattern},
    {Nozzles, token_nozzle_change, token_nozzle_body, 337, 340},
    {Portfolio, token_portfolio_change, token_floater_body, 233, 340},
    {BrushVariant, token_variant_change, token_brush_body, 36, 37},
};
const KindTokens& tokens_of(LibraryKind kind) { return *std::ranges::find(kTokens, kind, &KindTokens::kind); }
// These kinds have a library type but no resource type for single items, so their items live in
// container files and are reached through a port, not a resource file.
bool in_container(LibraryKind kind) { return get_library_ostype(kind) && !get_library_item_ostype(kind); }

// The token fields point into this struct by offsetof, so both names must stay Str255 members of a
// plain struct.
struct item_names {
    Str255 library = {}, item = {};

    std::string library_name() const { return std::string(TextOf(library)); }
    std::string item_name() const { return std::string(TextOf(item)); }
    void convert_for_script(LibraryKind kind) { SetPascal(library, library_name_for_script(kind, library_name())); }
};

std::vector<token_field> change_fields(LibraryKind kind) {
    const int16_t label = tokens_of(kind).change_label;
    std::vector<token_field> fields{{nullptr, kStringField, offsetof(item_names, library), 1, 0, {label}}};
    // A portfolio change switches only the library, so its token has no item name. The parser in
    // handle_change makes the same exception, and the two must agree.
    if (kind != Portfolio)
        fields.push_back({nullptr, kStringField, offsetof(item_names, item), 1, 0, {static_cast<int16_t>(label + 1)}});
    return fields;
}

// --- The library that a script names

// Is the current one, or a file beside it that stays open as long as this lives.
class NamedLibrary {
public:
    // The name from the script is taken as a file beside the current library. The default
    // library's name leads to the user's copy instead, except for patterns and nozzles, which have
    // no such default here. Open comes last because it depends on is_current.
    NamedLibrary(LibraryKind kind, const std::string& script_name) : kind(kind) {
        if (kind == Weaves) init_weaves();
        const LibraryPlace current = current_library(kind);
        place = current.beside(library_name_from_script(kind, script_name));
        const std::string standard = kind == Patterns || kind == Nozzles ? "" : default_library_name(kind);
        if (!standard.empty() && place.name == standard) place = library_in(ContentDomain::User, standard);
        // Whatever paper library was chosen lives on in the user's copy of the default one.
        is_current = place == current || (kind == Papers && place.name == standard);
        Open();
    }
    // Closes just what this object opened itself: not the current library's file, nor one that was
    // already open elsewhere.
    ~NamedLibrary() {
        if (!is_current && file != -1 && !was_open) CloseResFile(file);
    }
    // A copy would close the same resource file a second time.
    NamedLibrary(const NamedLibrary&) = delete;
    NamedLibrary& operator=(const NamedLibrary&) = delete;

    // For the current patterns and nozzles both libraries of the pair are searched, though Port
    // gives only the user's. Papers are also looked for under the coloured type, which has its own
    // records.
    bool Has(const std::string& item) const {
        if (is_current && (kind == Patterns || kind == Nozzles)) return static_cast<bool>(find_in_pair(kind, item));
        if (in_container(kind)) return static_cast<bool>(lookup_FLOT_resource(Port(), item));
        return has_library_record(file, get_library_item_ostype(kind), item) ||
               (kind == Papers && has_library_record(file, kColouredPaper, item));
    }

    // A library that does not exist yet is created first, and Create opens it so that port or file
    // is set for the writing below. Resource kinds report a failure with an alert; a container
    // with an open port returns the result of save_item_payload without one.
    bool Add(const std::string& item, std::span<const uint8_t> record) {
        constexpr int16_t kNotStored = 246;
        if (!is_current && !place.exists() && !place.name.starts_with('.')) Create(); // no hidden files for scripts
        if (in_container(kind) && Port()) return save_item_payload(*Port(), item, record);
        if (!in_container(kind) && store_library_item(kind, file, item, record)) return true;
        stop_alert(kNotStored);
        return false;
    }

    LibraryPlace place;
    bool is_current = false;

private:
    portfolio_port* Port() const {
        if (!is_current) return port.get();
        return kind == Portfolio ? GetImagePortfolioPort() : library_pair(kind).GetUserPortfolioPort();
    }
    void Open() {
        if (in_container(kind)) {
            if (!is_current) port = open_library_port(place, get_library_ostype(kind));
            return;
        }
        // Must be asked before the library is opened below, otherwise the answer would be yes for
        // a file that this object opened, and the destructor would leave it open.
        was_open = IsResourceFileOpen(place.path());
        file = is_current ? library_rsrcid(kind) : open_library_rsrc_file(place);
    }
    void Create() {
        if (create_library(kind, place)) Open();
    }

    LibraryKind kind;
    OwnedPort port;
    int16_t file = -1;
    bool was_open = false;
};

// Gives the name under which the item is really stored. That can be the legacy key instead of the
// name in the script, so callers should go on with the result and not with what they passed in.
std::optional<std::string> find_in(const NamedLibrary& library, LibraryKind kind, const std::string& item) {
    if (library.Has(item)) return item;
    const std::string key = legacy_item_key(kind, item);
    return !key.empty() && library.Has(key) ? std::optional(key) : std::nullopt;
}

// --- Changes

bool switch_for_script(LibraryKind kind, const std::string& script_name) {
    constexpr int16_t kNoGradients = 340, kNoWeaves = 342;
    LibraryPlace place;
    {
        // The block ends before switch_library is called, so that a file opened just for this
        // check is closed by then.
        const NamedLibrary library(kind, script_name);
        if (library.is_current) return true;
        place = library.place;
    }
    if (kind == Portfolio && !place.exists()) return false; // a script says itself which image it misses
    if (switch_library(kind, place)) return true;
    if (kind == Gradients || kind == Weaves) stop_alert(kind == Gradients ? kNoGradients : kNoWeaves);
    return false;
}

void take_gradient(const std::string& name) {
    constexpr int16_t kNotListed = 341;
    if (goto_library_item(Gradients, name)) return;
    // The alert's text takes these parameters, so they have to be set before it is shown: the
    // gradient's name in ^1 and the library's in ^2.
    ParamText(nullptr, PStr(display_string(name)), PStr(current_library(Gradients).name), nullptr);
    stop_alert(kNotListed);
    set_library_item_by_index(Gradients, 1);
}

// A pattern or nozzle that is played larger or smaller has its recorded scale again when the script ends.
void put_back_scale(int16_t parameter, Fixed recorded) {
    const bool pattern = parameter == parameter_pattern_scale_slider;
    const Fixed* scale = pattern ? &pattern_scale : &nozzle_scale;
    // The scale is read when this is registered, so callers must have applied the played scale
    // already. At the end it is put back only if nothing else has touched it: played at 2.0 for a
    // recorded 1.0, it returns to 1.0, but a scale changed to 1.5 meanwhile stays, as does that of
    // another source.
    put_back_after_playing(parameter, [=, played = *scale] {
        const bool is_chosen = pattern ? clone_source == GetCurrentPatternFromLibrary()
                                       : structured_clone_source == GetCurrentNozzleFromLibrary();
        if (*scale == played && is_chosen) pattern ? rescale_pattern(recorded) : rescale_nozzle(recorded);
    });
}

// False when what came along is damaged, and nothing here has its name.
bool take_item(LibraryKind kind, const std::string& name, const CarriedItemPtr& own, playback_state& state) {
    // Gradients and weaves report success even when the name is not listed. A missing gradient has
    // been dealt with by take_gradient, and a missing weave leaves the current one in place.
    if (kind == Gradients) return take_gradient(name), true;
    if (kind == Weaves) return goto_library_item(Weaves, name), true;
    if (kind == Papers) {
        if (!take_recorded_paper(name, own, state)) return false;
        if (state.mapping) {
            // The scale has to be set before the reload, which builds the grain from it.
            set_paper_scale(state.scale_x);
            reload_paper(false);
        }
        rec_library_change(Papers);
        show_current_item(kind);
        return true;
    }
    const StoredItem picture = recorded_picture(kind, name, own, state);
    // Only an item that came along and cannot be used counts as a failure.
    if (own && !picture) return false;
    if (kind == Patterns) {
        new_pattern(picture); // at its own size, also when it was chosen before
        if (state.mapping) {
            rescale_pattern(state.scale_x);
            put_back_scale(parameter_pattern_scale_slider, kFixedOne);
        }
    } else {
        set_nozzle(picture);
        if (state.mapping) {
            rescale_nozzle(state.scale_x);
            put_back_scale(parameter_nozzle_scale_slider, kFixedOne);
        }
    }
    show_current_item(kind);
    return true;
}

// If the user or the settings behind handle_lost_lib_item do not let playing go on, the script is
// stopped. Otherwise it continues with the current item, which is recorded for the resource kinds
// so that a new recording names what was really used.
bool go_on_without(LibraryKind kind, const std::string& name) {
    if (!handle_lost_lib_item(kind, name)) return abort_playback();
    if (!in_container(kind)) rec_library_change(kind);
    return true;
}

void fill_again_with(int16_t fill) { update_short_dispatcher(UpdateCategory::FillWith, fill_with = fill, false); }

// The colours of a gradient or the threads of a weave make it, whether or not its name is known here.
bool is_made_next(session_channel* channel) {
    // A look ahead only: the position is restored whether or not a header could be read, so the
    // player still finds the next token where it was.
    const int32_t place = get_session_offset(channel);
    token_header next;
    const bool is_made =
        read_header(channel, &next) && (next.token == token_gradient_colors || next.token == token_weave_threads);
    session_address(channel, place);
    return is_made;
}

bool play_change(LibraryKind kind, const item_names& names, playback_state& state) {
    // Playing goes on whether or not the portfolio could be switched.
    if (kind == Portfolio) {
        switch_for_script(kind, names.library_name());
        return true;
    }
    const bool old = pre_ver7_script_playing(state);
    if (old && kind != Gradients && kind != Weaves) return abort_playback();
    const CarriedItemPtr own = brought_item(kind, names.item_name(), state);
    // An item with data needs neither a search nor a switch of library. One that came without data
    // is looked up by name like any other.
    const bool came_along = own && !own->record.empty();
    const auto item = came_along ? names.item_name() : find_library_item(kind, names.library_name(), names.item_name());
    // This test must come before the one for a lost item, or a script would complain about a
    // gradient whose colours it is about to set.
    if (!item && is_made_next(state.channel.get())) return true;
    if (!item) return old && kind == Gradients ? abort_playback() : go_on_without(kind, names.item_name());
    if (!came_along && !switch_for_script(kind, names.library_name())) return abort_playback();
    // Remembered before take_item, because choosing an item can change what fills use.
    const int16_t fill = fill_with;
    if (!take_item(kind, *item, own, state)) return go_on_without(kind, *item);
    if (aborted) return false;
    // What a look has, or a recording begins with, was chosen for no fill; each fill names its own.
    if (state.kind == kBrushLookSession || state.begins()) fill_again_with(fill);
    return true;
}

bool handle_change(LibraryKind kind, int16_t mode, session_channel* channel, token_header* header, char** cursor) {
    const std::vector<token_field> fields = change_fields(kind);
    item_names names;
    // Text becomes a token here without anything being played. The library name is converted to
    // its script form before it is recorded, while playing converts it back in NamedLibrary.
    if (mode == kParseMode) {
        if (!input_qstring(cursor, names.library) || (kind != Portfolio && !input_qstring(cursor, names.item)) ||
            !assure_eol(cursor))
            return false;
        names.convert_for_script(kind);
        rec_fields(tokens_of(kind).change, fields, &names, false, channel);
        return true;
    }
    if (!handle_fields(tokens_of(kind).change, fields, &names, mode, channel, header, cursor, false)) return false;
    return mode != kPlayMode || play_change(kind, names, played_state(cursor));
}

// --- Bodies

constexpr int32_t kBodyStart = kTokenHeaderSize + sizeof(int16_t); // which holds the size of both names
constexpr size_t kPiece = 32000;

// Text shows the 32-bit values of pictures with their lowest byte first.
void turn_for_text(LibraryKind kind, std::vector<uint8_t>& payload) {
    if (!in_container(kind)) return;
    // Reversing is its own inverse, so printing and parsing share this: 11 22 33 44 becomes 44 33
    // 22 11 and back. One to three bytes left at the end stay as they are.
    for (size_t i = 0; i + 4 <= payload.size(); i += 4)
        std::reverse(&payload[i], &payload[i] + 4);
}

void rec_item_body(LibraryKind kind, const item_names& names, std::vector<uint8_t> payload,
                   session_channel* channel = nullptr) {
    // A payload of 7 bytes is written as 8, the last one zero.
    payload.resize(payload.size() + payload.size() % 2); // tokens are of even length; papers need not be
    const auto names_size = static_cast<int16_t>(padded_string_size(names.library) + padded_string_size(names.item));
    // The length passed to put_header leaves out the header itself, whereas the length read back
    // from a header includes it, as handle_body and for_carried_items expect.
    put_header(channel, tokens_of(kind).body,
               kBodyStart - kTokenHeaderSize + names_size + static_cast<int32_t>(payload.size()));
    put_item(channel, &names_size, sizeof names_size, kItemShorts);
    for (const unsigned char* name : {names.library, names.item}) {
        // Length byte, text and one spare zero; padded_string_size decides whether that zero is
        // written.
        const std::string padded = std::string(1, static_cast<char>(name[0])) + std::string(TextOf(name)) + '\0';
        put_item(channel, padded.data(), padded_string_size(name), kItemBytes);
    }
    for (size_t at = 0; at < payload.size(); at += kPiece)
        put_item(channel, &payload[at], static_cast<int32_t>(std::min(kPiece, payload.size() - at)), kItemBytes);
}

// The library name is left empty, and that is what marks the body as a carried item for
// handle_body and for_carried_items. Filling it in would make playback store the item in a library
// instead.
void rec_own_item(LibraryKind kind, const std::string& name, std::vector<uint8_t> own) {
    if (own.empty()) return;
    item_names names;
    SetPascal(names.item, name);
    rec_item_body(kind, names, std::move(own));
}

bool parse_body(LibraryKind kind, session_channel* channel, char** cursor) {
    item_names names;
    int32_t size = 0;
    std::vector<uint8_t> payload;
    // The order and the word size must match what print_body writes, or printed scripts could not
    // be read again.
    if (!input_qstring(cursor, names.library) || !input_qstring(cursor, names.item) ||
        !kw_long(cursor, "size", &size, 0, INT32_MAX) || !assure_eol(cursor) ||
        !parse_hex_lines(cursor, size, payload) || !assure_eol(cursor))
        return false;
    if (payload.size() > kLargestPayload) {
        text_error(kTextNoMemory);
        return false;
    }
    names.convert_for_script(kind);
    turn_for_text(kind, payload);
    rec_item_body(kind, names, std::move(payload), channel);
    return true;
}

void print_body(LibraryKind kind, const item_names& names, std::vector<uint8_t>& payload) {
    script_output((std::string(keyword_of_token(tokens_of(kind).body, false)) + ' ' + quoted(names.library_name()) +
                   ' ' + quoted(names.item_name()) + " size " + std::to_string(payload.size()) + '\n')
                      .c_str());
    // This turns the caller's payload in place. handle_body may allow it because it does nothing
    // more with the data after printing.
    turn_for_text(kind, payload);
    print_hex_lines(payload);
}

bool handle_body(LibraryKind kind, int16_t mode, session_channel* channel, token_header* header, char** cursor) {
    if (mode == kParseMode) return parse_body(kind, channel, cursor);
    item_names names;
    // The size of the names is skipped, since each name carries its own length. It serves
    // for_carried_items, which jumps straight to the data.
    if (session_get_bytes(channel, nullptr, sizeof(int16_t), kItemShorts) != kSessionRead) return false;
    int32_t left = header->length - kBodyStart;
    int16_t label = tokens_of(kind).body_label;
    for (unsigned char* name : {names.library, names.item}) {
        // Taken before the name is read, because the script list needs to know where the name
        // begins.
        const int32_t offset = get_session_offset(channel);
        if (session_get_pstring2(channel, name) != kSessionRead) return false;
        if (mode == kListMode && name[0]) add_sl_pascal_string(label, offset, padded_string_size(name));
        ++label;
        left -= padded_string_size(name);
    }
    // It grows with what is really there, whatever a damaged header says.
    std::vector<uint8_t> payload;
    // A payload of 70000 bytes arrives in pieces of 32000, 32000 and 6000. Printing and listing
    // need this as well as playing, so that the channel ends up at the next token.
    while (left > 0) {
        const int32_t piece = std::min<int32_t>(left, kPiece);
        payload.resize(payload.size() + static_cast<size_t>(piece));
        if (session_get_bytes(channel, &payload.back() + 1 - piece, piece, kItemBytes) != kSessionRead) return false;
        left -= piece;
    }
    // Negative when the names alone are longer than the header's length allows.
    if (left < 0) return false;
    if (mode == kPrintMode) print_body(kind, names, payload);
    if (mode != kPlayMode) return true;
    // An item with a library name is stored there if it is missing, and playing goes on even if
    // that fails. Brush variants skip this and are treated as carried whether or not a library is
    // named.
    if (names.library[0] && kind != BrushVariant) {
        assure_library_item(kind, names.library_name(), names.item_name(), payload);
        return true;
    }
    playback_state& state = played_state(cursor);
    bring_item(kind, names.item_name(), std::move(payload), state);
    // A brush body without an item name has no change token to wait for, so the brush is taken at
    // once.
    if (const CarriedItemPtr dab = kind == BrushVariant && !names.item[0] ? brought_brush({}, state) : nullptr)
        take_brush_record(dab->record);
    return true;
}

// The items that came along in a part of a script: where the token begins, and what stands for the item at its end.
template <class Use>
void for_carried_items(std::span<const uint8_t> script, Use use) {
    // Stays within the script because a length is accepted only if it fits into what is left, so
    // the subtraction cannot wrap. A length shorter than a header ends the walk, which also rules
    // out standing still on a damaged token.
    for (size_t at = 0; script.size() - at > kBodyStart;) {
        token_header header;
        restore_item(&script[at], &header, kTokenHeaderSize, kItemHeader);
        const auto length = static_cast<size_t>(header.length);
        if (header.length < kTokenHeaderSize || length > script.size() - at) return;
        const bool comes_along =
            std::ranges::count(kTokens, header.token, &KindTokens::body) && !script[at + kBodyStart];
        // The names' size leads past both names to the data. Tokens without any data are passed
        // over.
        const size_t start = kBodyStart + GetBig<uint16_t>(&script[at + kTokenHeaderSize]);
        if (comes_along && start < length) use(at, script.subspan(at + start, length - start));
        at += length;
    }
}

// `other` gives what is to stand for an item of that token instead, or nothing.
template <class Other>
std::vector<uint8_t> with_other_forms(std::span<const uint8_t> script, Other other) {
    std::vector<uint8_t> out;
    size_t done = 0;
    for_carried_items(script, [&](size_t token, std::span<const uint8_t> form) {
        const std::span<const uint8_t> instead = other(GetBig<int16_t>(&script[token]), form);
        if (instead.empty()) return;
        const auto start = static_cast<size_t>(form.data() - script.data());
        // Copies everything since the last replacement, including this token's header and names.
        // Tokens that keep their form need no step of their own, as the next copy takes them
        // along.
        out.insert(out.end(), script.begin() + done, script.begin() + start);
        // Corrects the length in the header just copied, which lies four bytes into the token. If
        // the data starts 40 bytes into the token and the replacement has 100 bytes, the new
        // length is 140.
        PutBig<int32_t>(&out[out.size() - (start - token) + sizeof(int32_t)],
                        static_cast<int32_t>(start - token + instead.size()));
        out.insert(out.end(), instead.begin(), instead.end());
        done = start + form.size();
    });
    out.insert(out.end(), script.begin() + done, script.end());
    return out;
}

} // namespace

// If a carried item ends exactly where the step begins, the start moves back to that item's token:
// with an item from 200 to 500, step 500 gives 200. Otherwise step is returned unchanged. Of
// several items in a row only the last is included.
int32_t start_with_own_item(std::span<const uint8_t> script, int32_t step) {
    int32_t start = step;
    for_carried_items(script, [&](size_t token, std::span<const uint8_t> form) {
        if (form.data() + form.size() == script.data() + step) start = static_cast<int32_t>(token);
    });
    return start;
}

// Puts full data back into a part that was cut from a script. Forms of digest size count as
// digests, others as whole items, and the whole ones are gathered from the entire script. In the
// part, the first mention of an item becomes whole and later ones stay digests; if the first is
// whole already, it counts as that mention.
std::vector<uint8_t> with_whole_items(std::span<const uint8_t> part, std::span<const uint8_t> script) {
    std::map<ItemDigest, std::span<const uint8_t>> whole;
    for_carried_items(script, [&](size_t, std::span<const uint8_t> form) {
        if (form.size() != kItemDigestSize) whole.emplace(digest_of_form(form), form);
    });
    std::set<ItemDigest> known;
    return with_other_forms(part, [&](int16_t, std::span<const uint8_t> form) {
        const auto found = whole.find(digest_of_form(form));
        const bool comes_first = found != whole.end() && known.insert(found->first).second;
        return comes_first && form.size() == kItemDigestSize ? found->second : std::span<const uint8_t>();
    });
}

std::vector<uint8_t> without_whole_items(std::span<const uint8_t> script) {
    // Lives outside the lambda because the returned span points into it until with_other_forms has
    // copied the bytes.
    ItemDigest digest;
    return with_other_forms(script, [&](int16_t token, std::span<const uint8_t> form) {
        // Brushes stay whole; an empty answer means no replacement.
        if (token == token_brush_body) return std::span<const uint8_t>();
        digest = digest_of_form(form);
        return std::span<const uint8_t>(digest);
    });
}

void rec_library_change(LibraryKind kind) {
    item_names names;
    SetPascal(names.library, current_library(kind).name);
    SetPascal(names.item, current_item_name(kind));
    if (!names.library[0] || (kind != Portfolio && !names.item[0])) return;
    // The item's data goes ahead of the change token, so that playback has it in hand when the
    // change asks for it. Its own name is used as it is, before the library name is converted.
    if (is_recording()) rec_own_item(kind, names.item_name(), carried_form(kind));
    names.convert_for_script(kind);
    rec_fields(tokens_of(kind).change, change_fields(kind), &names);
    changed_mask |= tokens_of(kind).changed_setting;
}

void rec_own_image(const StoredItem& image) {
    if (is_recording()) rec_own_item(Portfolio, image.name, carried_form(Portfolio, image));
}

void rec_own_brush(const std::string& name, const std::vector<uint8_t>& record) {
    rec_own_item(BrushVariant, name, carried_form(BrushVariant, record));
}

// Remembers the papers now and returns a function that puts them back. States, chosen item and
// grain position are captured by value, so it can run long after this call.
std::function<void()> keep_papers() {
    return [states = all_paper_states(), own = chosen_item(Papers), which = item_in_use(Papers),
            position = grain_position()] {
        const bool is_another = own != chosen_item(Papers) || which != item_in_use(Papers);
        const bool is_as_before = !is_another && position == grain_position() && states == all_paper_states();
        // The script's watercolour runs on the script's paper.
        if (canvas::main_buffer && !is_as_before) let_watercolour_dry(*canvas::main_buffer);
        // The states go back whatever has changed. The paper itself is chosen again only if
        // another one is in use and there was one to remember.
        take_paper_states(states);
        if (!own.empty() && is_another) take_chosen_item(Papers, own, &which);
        if (position != grain_position()) set_grain_position(position);
    };
}

// Weaves have to be set up before their state is captured, otherwise there would be nothing to
// return to. The returned function restores the library first and compares the item only after
// that, since switching can itself change what is chosen.
std::function<void()> keep_library_item(LibraryKind kind) {
    if (kind == Weaves) init_weaves();
    return [=, library = current_library(kind), own = chosen_item(kind), which = item_in_use(kind)] {
        if (!library.name.empty() && library != current_library(kind)) switch_library(kind, library);
        if (!own.empty() && (own != chosen_item(kind) || which != item_in_use(kind)))
            take_chosen_item(kind, own, &which);
    };
}

// The paper change leads, so that on playback the settings after it fall on that paper. Without a
// current paper nothing is recorded.
void rec_current_paper() {
    if (cur_grain_name.empty()) return;
    rec_library_change(Papers);
    rec_short_parameter_change(parameter_invert_check_box, paper_state.inverted);
    rec_short_parameter_change(parameter_dirgrain_checkbox, directional_grain);
    rec_long_parameter_change(parameter_scale_slider, paper_state.scale);
    rec_long_parameter_change(parameter_pp_brightness_slider, paper_state.brightness);
    rec_long_parameter_change(parameter_pp_contrast_slider, paper_state.contrast);
    rec_grain_position();
}

void rec_library_item(LibraryKind kind) {
    if (kind == Nozzles) return rec_current_nozzle();
    if (kind == Weaves) {                     // else the script would fill with what is chosen where it plays
        const RecordingInto nowhere(nullptr); // what is recorded into one session goes on in a pause
        const RecordingPause pause;
        init_weaves();
    }
    rec_library_change(kind);
    // The colours must directly follow the change token, and so must the threads of a weave:
    // is_made_next looks at just one token to decide whether an unknown name matters.
    if (kind == Gradients) {
        rec_gradient_colors();
        rec_gradation_options();
    }
    if (kind == Weaves) rec_weaving_threads();
    if (kind != Patterns) return;
    // The scale is recorded only for a pattern from the library, not for a document that is used
    // as one.
    if (GetCurrentPatternFromLibrary()) rec_long_parameter_change(parameter_pattern_scale_slider, pattern_scale);
    rec_pattern_options();
}

std::optional<std::string> find_library_item(LibraryKind kind, const std::string& library, const std::string& item) {
    // The library lives until the search is over, so a file opened for it is closed again on
    // return.
    return find_in(NamedLibrary(kind, library), kind, item);
}

bool assure_library_item(LibraryKind kind, const std::string& library, const std::string& item,
                         std::span<const uint8_t> record) {
    NamedLibrary named(kind, library);
    // An item of that name is left as it is, without comparing its contents with the record. The
    // record is checked only when it would have to be stored.
    if (find_in(named, kind, item)) return true;
    if (item.empty() || !is_sound_item(kind, record)) {
        library_alert(LibraryMessage::DamagedItem);
        return false;
    }
    if (!named.Add(item, record)) return false;
    // Lists show the current library, so a store into another one needs no refill.
    if (named.is_current) kind == Portfolio ? redo_portfolio() : refill_library_selector(kind);
    return true;
}

// A script in which no version has been seen does not count as old.
bool pre_ver7_script_playing(const playback_state& state) {
    return state.version_seen && state.version < kPresentNames;
}

bool handle_scale(int16_t parameter, int16_t label, void (*change)(Fixed), int16_t mode, session_channel* channel,
                  char** cursor) {
    Fixed scale = 0;
    if (!handle_parameter({parameter, kReal, {label, list_row::kSlider}, 0.25, 4}, &scale, mode, channel, cursor))
        return false;
    if (mode != kPlayMode) return true;
    const playback_state& state = played_state(cursor);
    // The change has to come before put_back_scale, which takes the scale in force at that moment
    // as the played one. If mapping turns a recorded 1.5 into 3.0, then 3.0 is remembered as
    // played and 1.5 is what returns.
    change(buildable_scale(played_length(scale, state)));
    if (state.mapping) put_back_scale(parameter, scale);
    return true;
}

// Returns false so that a handler can stop the script and report failure in one statement.
bool abort_playback() {
    aborted = true;
    return false;
}

// Gives the token handlers one common signature and binds each to its kind. The last argument is
// left unnamed because neither handler uses it.
#define LIBRARY_HANDLER(name, handle, kind)                                                                            \
    bool proc_##name(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {              \
        return handle(kind, mode, channel, header, cursor);                                                            \
    }
LIBRARY_HANDLER(paper_change, handle_change, Papers)
LIBRARY_HANDLER(gradation_change, handle_change, Gradients)
LIBRARY_HANDLER(weaving_change, handle_change, Weaves)
LIBRARY_HANDLER(pattern_change, handle_change, Patterns)
LIBRARY_HANDLER(nozzle_change, handle_change, Nozzles)
LIBRARY_HANDLER(portfolio_change, handle_change, Portfolio)
LIBRARY_HANDLER(paper_body, handle_body, Papers)
LIBRARY_HANDLER(gradation_body, handle_body, Gradients)
LIBRARY_HANDLER(weave_body, handle_body, Weaves)
LIBRARY_HANDLER(pattern_body, handle_body, Patterns)
LIBRARY_HANDLER(nozzle_body, handle_body, Nozzles)
LIBRARY_HANDLER(floater_body, handle_body, Portfolio)
LIBRARY_HANDLER(brush_body, handle_body, BrushVariant)
