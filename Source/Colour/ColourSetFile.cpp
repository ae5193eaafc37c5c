/*
 * Reads colour sets from text and writes them back, for files that the user picks, for the default
 * file in his folder and for scripts. parse_color_set leaves the open set alone; read_color_set
 * and proc_color_set refuse a bad result before fill_color_set replaces the open set with it.
 * color_set_text goes the other way. The lines in on_disk tell save_color_set what another program
 * has changed in the default file. color_set_changes says that this file is behind, and
 * own_swatches that no other file has the user's swatches; both decide when he is asked.
 */
#include "Source/Colour/ColourSetFile.h"

#include "Platform/Basics/FileReplacement.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/ChooserPlace.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Text/Typing.h"
#include "Source/BrushLibrary/XmlMessages.h"
#include "Source/Colour/ColourSetPalette.h"
#include "Source/Colour/ColourSetWindow.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/FileDialogs.h"
#include "Source/FileIO/Backups.h"
#include "Source/FileIO/RememberedFolders.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Workspaces/ContentsManager.h"

#include <charconv>
#include <filesystem>
#include <set>

namespace {

enum Message : int16_t { kSavePrompt = 226, kOpenPrompt = 227, kAppendPrompt = 53, kBadLine = 294, kUnreadable = 605 };

// Places in the list of strings that library_text reads, so the order here is that of the list.
enum LibraryText : int16_t { kColourSet = 4, kShippedSets, kOwnSet };
std::string library_text(LibraryText text) {
    constexpr int16_t kLibraryTexts = 1901;
    return IndexedString(kLibraryTexts, text);
}

// --- Text

class LineReader {
public:
    // rest is what is still to be read. It doesn't begin with a blank, because whatever takes
    // something from it drops the blanks that follow.
    explicit LineReader(std::string_view line) : rest(line) { skip_blanks(); }

    std::string_view word() const {
        const auto end = std::ranges::find_if_not(rest, [](unsigned char c) { return std::isalpha(c) || c == '_'; });
        return {rest.begin(), end};
    }
    bool take(std::string_view text) {
        // Upper and lower case count as the same. A text that doesn't match leaves rest untouched.
        if (rest.size() < text.size() || strncasecmp(rest.data(), text.data(), text.size()) != 0) return false;
        rest.remove_prefix(text.size());
        skip_blanks();
        return true;
    }
    // A name may begin with the same letters.
    bool has_label(std::string_view label) const {
        // Tries on a copy, so nothing is used up. The word must have the label's length and a
        // colon must follow: "AR: 1" is a label, while "Arctic" and "AR blue" begin a name.
        LineReader ahead = *this;
        return word().size() == label.size() && ahead.take(label) && ahead.take(":");
    }
    template <class Number>
    bool number(Number& value) {
        // from_chars takes no plus sign, so that goes first. It expects a decimal point whatever
        // the language, and a number too large for the type is an error, not a wrapped value.
        take("+");
        const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), value);
        if (error != std::errc()) return false;
        rest.remove_prefix(static_cast<size_t>(end - rest.data()));
        skip_blanks();
        return true;
    }
    // "R: 1, G: 2, B: 3"
    template <class Number>
    bool triple(std::array<std::string_view, 3> labels, std::array<Number, 3>& values) {
        // A failure leaves the part before it already taken, so the callers give up the whole line
        // then.
        for (size_t i = 0; i < labels.size(); ++i)
            if ((i > 0 && !take(",")) || !take(labels[i]) || !take(":") || !number(values[i])) return false;
        return true;
    }
    bool color(std::array<std::string_view, 3> labels, uint32_t& rgb) {
        std::array<int32_t, 3> channels{};
        if (!triple(labels, channels)) return false;
        rgb = 0;
        // Each channel is pushed in from the right: 255, 128, 0 become 0xFF, 0xFF80, 0xFF8000.
        // Values outside a byte go to the nearest end, so 300 counts as 255.
        for (const int32_t channel : channels)
            rgb = rgb << 8 | static_cast<uint32_t>(std::clamp(channel, 0, 255));
        return true;
    }

    std::string_view rest;

private:
    // With nothing but blanks left the search gives npos, and min turns that into the whole rest.
    void skip_blanks() { rest.remove_prefix(std::min(rest.size(), rest.find_first_not_of(" \t"))); }
};

// The order of the parts is fixed: the colour, then its alternate, then the variability, and what
// remains is the name. The first must be there; a label that is present must have its three
// numbers, or the line is bad.
bool parse_color_rec(LineReader& line, color_set_contents::line& out) {
    set_color& color = out.color;
    if (!line.color({"R", "G", "B"}, color.color)) return false;
    if (line.has_label("AR") && !line.color({"AR", "AG", "AB"}, color.alternate)) return false;
    if (line.has_label("HV")) {
        std::array<double, 3> shares{};
        if (!line.triple({"HV", "SV", "VV"}, shares)) return false;
        const auto fixed = [](double share) {
            // The test for more than 0 also turns a "nan" into 0. The limit of 100 keeps the
            // product within a Fixed, and the half rounds it.
            return share > 0 ? static_cast<Fixed>(std::min(share, 100.0) * kFixedOne + 0.5) : 0;
        };
        color.variability = {fixed(shares[0]), fixed(shares[1]), fixed(shares[2])};
    }
    // Text editors write Unicode.
    out.lacks_letters = IsValidUTF8(line.rest) && !FitsMacRoman(line.rest);
    // Bytes that aren't valid UTF-8 are taken to be Mac Roman already. The cut comes after the
    // conversion, so it can't split a letter, and 255 is the most that a Pascal string holds.
    out.name = (IsValidUTF8(line.rest) ? MacRomanFromUTF8(line.rest) : std::string(line.rest)).substr(0, 255);
    return true;
}

struct HeaderField {
    std::string_view key;
    int16_t color_set_layout::*field; // null: whether the set was modified
    int16_t least, most;
};
using Layout = color_set_layout;
// The table serves both ways: parse_line finds the key and its limits here, and color_set_text
// writes the fields in this order. A key is recognised only in capitals.
constexpr HeaderField kHeader[] = {
    {"ROWS", &Layout::rows, 1, Layout::kMostLines},
    {"COLS", &Layout::cols, 1, Layout::kMostLines},
    {"WIDTH", &Layout::width, 1, Layout::kLargestSwatch},
    {"HEIGHT", &Layout::height, 1, Layout::kLargestSwatch},
    {"TEXTHEIGHT", &Layout::textheight, 0, Layout::kLargestSwatch},
    {"MODIFIED", nullptr, 0, 1},
    {"SPACING", &Layout::spacing, 0, Layout::kLargestSwatch},
};

bool parse_line(LineReader line, bool appending, color_set_contents& set) {
    const auto header = std::ranges::find(kHeader, line.word(), &HeaderField::key);
    // The open set keeps its layout when colours are appended, so header lines are passed over, as
    // are lines that don't begin with a letter or an underscore.
    if (appending && (header != std::end(kHeader) || line.word().empty())) return true;
    if (header == std::end(kHeader)) {
        color_set_contents::line color;
        // n_colors_in_set is an int16_t, so a colour after the 32767th makes its line a bad one.
        if (!parse_color_rec(line, color) || set.colors.size() == INT16_MAX) return false;
        // A colour without an alternate becomes its own, so that exchanging would put the same
        // colour in its place. Appended ones keep kNoAlternateColor.
        if (!appending && color.color.alternate == kNoAlternateColor) color.color.alternate = color.color.color;
        set.colors.push_back(std::move(color));
        return true;
    }
    int32_t value = 0;
    if (!line.take(header->key) || !line.number(value)) return false;
    // Out of range isn't an error: ROWS 0 gives 1, and COLS 5000 gives 1024. A key without a
    // number is one.
    if (header->field)
        set.layout.*header->field = static_cast<int16_t>(std::clamp<int32_t>(value, header->least, header->most));
    else
        set.modified = value != 0;
    return true;
}

// The line of a swatch in a file, and also what tells swatches apart when sets are compared. The
// alternate isn't in it, so two that differ only there count as one.
std::string line_of(const set_color& color, std::string_view name) {
    // With a point, whatever the user's language has.
    const auto share = [](Fixed value) {
        char digits[16];
        // Two decimals survive being read again, which the comparisons with on_disk need: 21845 is
        // written as 0.33, read as 21627 and written as 0.33 once more.
        return std::string(digits,
                           std::to_chars(digits, std::end(digits), value / 65536.0, std::chars_format::fixed, 2).ptr);
    };
    char rgb[32];
    std::snprintf(rgb, sizeof rgb, "R: %03u, G:%03u, B:%03u", color.color >> 16 & 0xFF, color.color >> 8 & 0xFF,
                  color.color & 0xFF);
    const color_variability& varied = color.variability;
    return rgb + (" HV:" + share(varied.hue)) + ", SV:" + share(varied.saturation) + ", VV:" + share(varied.value) +
           ' ' + std::string(name) + '\n';
}

std::string line_of(const crec& record) {
    return line_of({.color = record.color, .variability = record.variability}, color_name(record));
}

// Neither the order nor doubles matter for comparing, so sorting alone doesn't make a set
// different.
std::set<std::string> lines_of_set() {
    std::set<std::string> lines;
    for (const crec& record : color_set_records())
        lines.insert(line_of(record));
    return lines;
}

// --- Files

std::set<std::string> on_disk; // the lines of the default file as it was last read or written

// Empty for a name that could lead elsewhere.
std::string in_user_folder(const std::string& name) {
    const ContentsManager& contents = *ContentsManager::GetInstance();
    const std::string file = FileNameFromMacRoman(name);
    if (file.empty() || !contents.IsInitialized()) return {};
    return contents.PathOf(ContentDomain::User, file);
}

std::string default_file_name() { return ContentsManager::DefaultFileName(ContentType::ColorSet); }

// Returns false so that a caller can leave with its result.
bool complain(Message message, const std::string& detail) {
    ParamText(PStr(MacRomanFromUTF8(detail)), nullptr, nullptr, nullptr);
    stop_alert(message);
    return false;
}

// The last part of the path, for messages.
std::string name_of(const std::string& path) { return std::filesystem::path(path).filename().string(); }

bool asked = false; // for a file, to open or to save

// The sets that ship are always within reach, and the first that one sees. Sets are never saved there.
std::string choose_file(int16_t prompt) {
    constexpr OSType kColourSets[] = {'PCST', 'TEXT'};
    const std::string shipped = ShippedFile("Colour Sets");
    const ChooserPlace beside_the_usual(library_text(kShippedSets), shipped);
    SFDirectory& remembered = SavedSFState::GetInstance()->ColorSets;
    SFDirectory folder = remembered;
    FSSpec file;
    if (!std::exchange(asked, true)) {
        // The file needn't exist: with fnfErr the spec still names its folder, and that is what is
        // wanted. Only the first dialog of a run starts there.
        const OSErr error = SpecFromPath(shipped + "/any", &file);
        if (error == noErr || error == fnfErr) folder = {file.parID, static_cast<int16_t>(-file.vRefNum)};
    }
    OSType type = 0;
    if (!POpenFileDialog(&file, type, PStr(message_text(prompt)), 2, kColourSets, DoUpdateEvent, nullptr, &folder))
        return {};
    const std::string path = PathFromSpec(file);
    // A look at the shipped sets doesn't displace the folder that the user last worked in.
    if (!path.starts_with(shipped + '/')) remembered = folder;
    return path;
}

std::optional<color_set_contents> contents_of(const std::string& path, bool appending) {
    std::vector<uint8_t> bytes;
    // Null only when the file can't be read. A bad line is noted in the result and left to the
    // caller, and no message appears.
    if (ReadFile(path, &bytes) != noErr) return std::nullopt;
    return parse_color_set({reinterpret_cast<const char*>(bytes.data()), bytes.size()}, appending);
}

std::optional<color_set_contents> read_contents(const std::string& path, bool appending) {
    auto set = contents_of(path, appending);
    if (!set) complain(kUnreadable, name_of(path));
    if (set && std::ranges::any_of(set->colors, &color_set_contents::line::lacks_letters)) RefuseLetters(true);
    return set;
}

// Another program with the same home may have written the default file since: its swatches stay, and those that it took
// away go. A set of its own that ships gives way to one that was changed here.
void take_in_changes(const std::string& path) {
    const auto theirs = contents_of(path, false);
    if (!color_set_handle || !theirs) return;
    std::set<std::string> there;
    for (const color_set_contents::line& line : theirs->colors)
        there.insert(line_of(line.color, display_string(line.name)));
    const std::set<std::string> here = lines_of_set();
    // A damaged file is left out of account, and so is one with the lines we last saw.
    if (theirs->bad_line || there == on_disk || (!theirs->modified && here != on_disk)) return;

    // Say on_disk has A, B, C, the file now has A, C, D, and here are A, B, E. B goes, as the
    // other program took it away; D is added below; C stays away, as it was deleted here. A, E, D
    // remain.
    const auto gone = std::ranges::remove_if(color_set_records(), [&](const crec& record) {
        const std::string line = line_of(record);
        return on_disk.contains(line) && !there.contains(line);
    });
    // remove_if only moves the records that stay to the front; the lower count is what drops the
    // rest.
    n_colors_in_set = static_cast<int16_t>(n_colors_in_set - std::ssize(gone));
    for (const color_set_contents::line& line : theirs->colors) {
        const std::string name = display_string(line.name), text = line_of(line.color, name);
        if (!on_disk.contains(text) && !here.contains(text) && !add_color_to_set(name, line.color)) break;
    }
    own_swatches |= theirs->modified;
    fit_layout_to_colors();
}

bool complain_of_line(const std::string& path, int line) {
    return complain(kBadLine, std::to_string(line) + " of “" + name_of(path) + "”");
}

} // namespace

color_set_contents parse_color_set(std::string_view text, bool appending) {
    color_set_contents set;
    for (int number = 1; !set.bad_line; ++number) {
        // A run of line ends is skipped as one, so CR, LF and CRLF all serve and empty lines
        // aren't counted. Counting starts at 1, because 0 in bad_line means that none was bad.
        text.remove_prefix(std::min(text.size(), text.find_first_not_of("\r\n")));
        if (text.empty()) break;
        const std::string_view line = text.substr(0, text.find_first_of("\r\n"));
        text.remove_prefix(line.size());
        if (!parse_line(LineReader(line), appending, set)) set.bad_line = number;
    }
    return set;
}

std::string color_set_text() {
    std::string text;
    // The entry without a field, MODIFIED, gets own_swatches and not color_set_changes.
    for (const HeaderField& header : kHeader)
        text += std::string(header.key) + ' ' + std::to_string(header.field ? ct_layout.*header.field : own_swatches) +
                '\n';
    for (const crec& record : color_set_records())
        text += line_of(record);
    return text;
}

static bool fill_color_set(const color_set_contents& set) {
    if (!empty_color_set()) return false;
    for (const color_set_contents::line& line : set.colors) {
        // When there is no room for a colour, those before it stay and the set still counts as
        // filled.
        if (!add_color_to_set(display_string(line.name), line.color)) break;
        color_set_records().back().saved_index = static_cast<int16_t>(n_colors_in_set - 1);
    }
    ct_layout = set.layout;
    color_set_locked = false;
    global_sorttype = ColorSetOrder::Saved;
    return true;
}

bool read_color_set(const std::string& given) {
    constexpr int16_t kReplaceChangedSet = 545, kCancel = 2, kAppend = 3;
    // Changes that the default file lacks are written there first. If that fails, the open set
    // stays, since replacing it would lose them. A script skips this and the question below.
    if (!full_playback && !test_color_set_changes()) return false;
    const bool is_default = given == in_user_folder(default_file_name());
    if (!full_playback && (color_set_changes || (own_swatches && !is_default))) {
        ParamText(PStr(library_text(kColourSet)), PStr(prefs.color_set_name), nullptr, nullptr);
        const int16_t answer = caution_alrt(kReplaceChangedSet);
        if (answer == kAppend) append_existing_color_set(given);
        if (answer == kCancel || answer == kAppend) return answer == kAppend;
    }
    // An empty path asks the user. The file is read and judged before fill_color_set empties the
    // present set, so a bad one leaves that as it was.
    const std::string path = given.empty() ? choose_file(kOpenPrompt) : given;
    const auto set = path.empty() ? std::nullopt : read_contents(path, false);
    if (!set) return false;
    if (set->bad_line) return complain_of_line(path, set->bad_line);
    if (!set->layout.fits()) return complain(kUnreadable, name_of(path));

    if (!fill_color_set(*set)) return false;
    color_set_changes = set->modified;
    // Swatches from another file aren't the user's alone, as that file still has them.
    own_swatches = is_default && set->modified;
    if (is_default) on_disk = lines_of_set();
    // A set picked in the dialog goes into the default file at once. For a given path that is left
    // to the caller, as in open_existing_color_set.
    if (given.empty()) save_color_set(true);
    make_csw();
    show_color_set();
    mark_color_in_hand();
    return true;
}

bool append_color_set(const std::string& given) {
    const std::string path = given.empty() ? choose_file(kAppendPrompt) : given;
    const auto set = path.empty() ? std::nullopt : read_contents(path, true);
    // Makes an empty set if there is none. Room is tested for the whole lot before the first
    // colour goes in.
    if (!set || (!color_set_handle && !empty_color_set()) || !color_set_has_room(set->colors.size())) return false;
    const size_t before = color_set_records().size();
    for (const color_set_contents::line& line : set->colors)
        if (!add_color_to_set(line.name, line.color)) break;
    // The number of colours from before is the index of the first new one.
    rec_added_colors(before);
    fit_layout_to_colors();
    color_set_locked = false;
    color_set_changes = own_swatches = true;
    show_color_set();
    // The colours before a bad line have been added by now, so false comes with a message but
    // undoes nothing.
    return !set->bad_line || complain_of_line(path, set->bad_line);
}

bool save_color_set(bool to_default_file) {
    std::string path = in_user_folder(default_file_name());
    if (FSSpec file; !to_default_file) {
        if (!PSaveFileDialog(&file, PStr(message_text(kSavePrompt)), PStr(library_text(kOwnSet)), DoUpdateEvent,
                             nullptr, 'TEXT', &SavedSFState::GetInstance()->ColorSets))
            return false;
        asked = true;
        path = PathFromSpec(file);
    }
    const FileTurn turn(path);
    // Must come before the text is made, so that what another program added is written again and
    // not overwritten.
    if (to_default_file) take_in_changes(path);
    const bool were_own = own_swatches;
    // The new file will hold these swatches, so they are no longer only in the default one. This
    // is set before color_set_text, which writes it as MODIFIED, and is put back if the file can't
    // be written.
    if (!to_default_file) own_swatches = false;
    const std::string text = color_set_text();
    const std::span bytes(reinterpret_cast<const uint8_t*>(text.data()), text.size());
    if ((to_default_file ? ReplaceFileContents(path, bytes) : write_file_of_user(path, text)) != noErr) {
        own_swatches = were_own;
        return say_file_not_saved(MacRomanFromUTF8(name_of(path)));
    }
    if (to_default_file) on_disk = lines_of_set();
    color_set_changes = !to_default_file; // the default file is to learn of it
    // The file has the swatches in the order they stand in now, so that is the saved order from
    // here on.
    global_sorttype = ColorSetOrder::Saved;
    update_short_dispatcher(UpdateCategory::ColorSetSortType, global_sorttype, false);
    return true;
}

// True when nothing was waiting or when it has been saved; false only after a failed save.
bool test_color_set_changes() { return !color_set_changes || save_color_set(true); }

bool open_default_color_set() {
    // Cleared first, or read_color_set below would save the open set over the default file or ask
    // about it.
    color_set_changes = own_swatches = false;
    const std::string own = in_user_folder(default_file_name());
    // Before anybody else says what is wrong with it.
    std::error_code unknown;
    const auto set = contents_of(own, false);
    const bool is_sound = set && !set->bad_line && set->layout.fits();
    // A missing file isn't damage, hence the test that it exists. The form with an error code
    // doesn't throw.
    if (!is_sound && std::filesystem::exists(own, unknown)) put_damaged_aside(own);
    ContentsManager::GetInstance()->GetUmbraneColors()->Open(PStr(default_file_name()), ContentDomain::User);
    return read_color_set(own) || empty_color_set();
}

void restore_default_color_set() {
    if (!color_set_may_give_way()) return;
    // The user has already been asked, and with this flag still set read_color_set would ask him
    // again. It comes back if the shipped file can't be read.
    const bool were_own = std::exchange(own_swatches, false);
    if (!read_color_set(ShippedFile(default_file_name())))
        own_swatches = were_own;
    else if (save_color_set(true))
        rec_color_set();
}

void open_existing_color_set(const std::string& path) {
    if (!read_color_set(path)) return;
    // Without a path read_color_set has already saved it.
    if (!path.empty()) save_color_set(true);
    rec_color_set();
}

void append_existing_color_set(const std::string& path) {
    // A script may add to a locked set.
    if (!color_set_locked || full_playback) append_color_set(path);
}

// --- Scripts

namespace {

constexpr token_field kIndex[] = {{"index", kShortField, 0, 0, INT16_MAX, {70}}};

constexpr token_field kSize[] = {{"size", kLongField, 0, 0, 10000000, {0, list_row::kNone}}};
constexpr body_token kColorSet{token_color_set, kSize}; // the text of a file

} // namespace

// Records the whole text of the set with its length in front, not the name of a file, so the
// script can be played where that file is missing.
void rec_color_set() {
    const std::string text = color_set_text();
    const auto size = static_cast<int32_t>(text.size());
    rec_body(kColorSet, &size, {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

bool proc_color_set(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    std::vector<uint8_t> text;
    if (!handle_bytes(kColorSet, text, mode, channel, header, cursor)) return false;
    if (mode != kPlayMode) return true;
    const color_set_contents set = parse_color_set({reinterpret_cast<const char*>(text.data()), text.size()}, false);
    // A set that can't be used is passed over and the script goes on: true says that the token was
    // dealt with, not that the set was taken.
    if (set.bad_line || !set.layout.fits() || !fill_color_set(set)) return true;
    // A set from a script isn't the user's, so it isn't written to his default file and he isn't
    // asked about it later.
    color_set_changes = own_swatches = false;
    show_color_set();
    mark_color_in_hand();
    rec_color_set();
    return true;
}

void rec_color_set_square_store(int16_t index) { rec_fields(token_color_set_square_store, kIndex, &index); }

bool proc_color_set_square_store(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                 bool alternate) {
    int16_t index = 0;
    if (!handle_fields(token_color_set_square_store, kIndex, &index, mode, channel, header, cursor, alternate))
        return false;
    // Other modes just pass the index along; the swatch changes only in playing.
    if (mode == kPlayMode) add_color_to_color_set_index(index);
    return true;
}

bool proc_color_set_change(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                           bool alternate) {
    static constexpr token_field kName[] = {{nullptr, kStringField, 0, 1, 0, {38}}};
    Str255 name = {};
    if (!handle_fields(token_color_set_change, kName, name, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    // An empty path has to be caught here, because read_color_set would take it as a request to
    // show the file dialog.
    if (const std::string path = in_user_folder(std::string(TextOf(name))); path.empty())
        complain(kUnreadable, UTF8FromPascal(name));
    else if (read_color_set(path))
        rec_color_set();
    return true;
}

COMMAND_HANDLER(add_color_to_color_set, add_color_to_color_set)
COMMAND_HANDLER(new_color_set, [] { make_new_color_set(); })

bool proc_posterize_using_color_set(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                    bool alternate) {
    return handle_bare_token(token_posterize_using_color_set, mode, channel, header, cursor, alternate);
}
