// The lists of recent and favourite brushes as XML files, with the captured dabs that their brushes need.
#include "Platform/Basics/FileReplacement.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/BrushLibrary/ContentPaths.h"
#include "Source/BrushLibrary/TrackerLists.h"
#include "Source/BrushLibrary/VariantFiles.h"
#include "Source/BrushLibrary/VariantXml.h"
#include "Source/BrushLibrary/XmlMessages.h"
#include "Source/Core/Digest.h"
#include "Source/Core/XmlReader.h"
#include "Source/Core/XmlText.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Workspaces/ContentDigests.h"

#include <expat.h>
#include <filesystem>
#include <set>
#include <sstream>

namespace XML = Tessary::Umbrane::XML;

namespace {

// Shared by key_line and has_its_key, which must agree to the character.
constexpr std::string_view kKeyStart = "<!-- key ", kKeyEnd = " -->\n";
constexpr std::string_view kBase64 = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr std::string_view kItemTag = "umbrane-tracker-item", kDefinitionTag = "umbrane-brush-definition";

BrushKeys keys_of(const BLTrackerItem& item) { return {brush_library_name, item.brush_style, item.key}; }

// Prefers the dab that the item carries to the variant's file. With neither, the element is left
// out and the item reads back without a dab.
void EncodePenPic(std::ostream& out, const BLTrackerItem& item) {
    const std::vector<uint8_t> bytes = item.dab ? *item.dab : stored_dab_file(keys_of(item));
    if (!bytes.empty())
        out << "\t<captured-dab size=\"" << bytes.size() << "\" data=\"\n\t\t" << Base64Encode(bytes)
            << "\t\n\"></captured-dab>\n";
}

// Never over a picture that is there: it may be a newer one, or another library's.
void DecodePenPic(std::span<const uint8_t> dab, const BrushKeys& brush) {
    for (const ContentDomain domain : kUsersThenShipped)
        if (has_variant_file(brush, VariantFile::PenPicture, domain)) return;
    if (const std::string path = compute_variant_path(brush, VariantFile::PenPicture, ContentDomain::User);
        !path.empty())
        ReplaceFileContents(path, dab);
}

// This text is also what items are compared by when a list is merged, so the same item must give
// the same text each time. A brush that isn't lent has no such attribute, and reads back as false.
void save_to_XML(std::ostream& out, BLTrackerItem item) {
    out << "<!-- Umbrane 9 Tracker Item -->\n<" << kItemTag << ">\n\t<item-parameters brush-style=\""
        << TextForXml(item.brush_style) << "\" variant-name=\"" << TextForXml(item.key) << "\" locked=\""
        << (item.locked ? "true" : "false") << (item.lent ? "\" lent=\"true" : "") << "\"/>\n";
    item.brush.save_to_XML(out, true);
    if (item.brush.dab_type == DabType::Captured) EncodePenPic(out, item);
    out << "</" << kItemTag << ">\n";
}

// What the expat callbacks keep between calls. While in_definition is set, tags go to the parser
// of brush definitions; has_brush tells that the current item's definition proved valid.
struct ListReading {
    XML_Parser parser;
    std::vector<BLTrackerItem> items;
    TBrushDefinitionParserState definition;
    BLTrackerItem item;
    std::string dab;
    bool in_definition = false, has_brush = false;

    // Completes an item at its end tag, when both the definition and the dab behind it have been
    // read. The display name isn't in the file and is worked out from the key.
    void finish_item() {
        item.brush.zero_pcf_plugin_floater();
        item.brush.zero_pcf_plugin_brush();
        item.display_name = item.key;
        CStringSubstitution::getInstance()->getDisplayString(
            item.brush.substitution_table, item.brush.substitution_index, item.key, item.display_name);
        if (!dab.empty()) {
            item.dab = std::make_shared<std::vector<uint8_t>>(Base64Decode(dab));
            // A lent brush keeps its dab in the item alone; it isn't stored among the user's
            // variants.
            if (!item.lent) DecodePenPic(*item.dab, keys_of(item));
        }
        items.push_back(item);
    }
};

void tracker_list_start(void* data, const char* name, const char** attributes) {
    auto& reading = *static_cast<ListReading*>(data);
    const std::string_view tag = name;
    // Needs the item's key, so item-parameters has to stand before the definition, as save_to_XML
    // writes it. The opening tag of the definition is itself passed on below.
    if (tag == kDefinitionTag && !reading.in_definition)
        reading.in_definition = reading.item.brush.initialize_XML(
            reading.definition, UTF8FromMacRoman(reading.item.key).c_str(), reading.parser);
    if (reading.in_definition) return brush_definition_start(&reading.definition, name, attributes);
    if (tag == kItemTag) {
        // Without this an item lacking a dab or a definition would inherit those of the one
        // before.
        reading.item = {};
        reading.dab.clear();
        reading.has_brush = false;
    }
    for (; attributes[0]; attributes += 2) {
        const std::string_view attribute = attributes[0], value = attributes[1];
        // The line breaks and tabs around the data arrive as blanks, which Base64Decode skips.
        if (tag == "captured-dab" && attribute == "data") reading.dab = value;
        if (tag != "item-parameters") continue;
        // Expat hands over UTF-8. Cutting comes after the conversion, where each character is one
        // byte, so none is split; 255 is the most a Pascal string holds.
        if (attribute == "brush-style") reading.item.brush_style = MacRomanFromUTF8(value).substr(0, 255);
        if (attribute == "variant-name") reading.item.key = MacRomanFromUTF8(value).substr(0, 64);
        if (attribute == "locked") reading.item.locked = value == "true";
        if (attribute == "lent") reading.item.lent = value == "true";
    }
}

void tracker_list_end(void* data, const char* name) {
    auto& reading = *static_cast<ListReading*>(data);
    if (reading.in_definition) {
        brush_definition_end(&reading.definition, name);
        if (name != kDefinitionTag) return;
        reading.in_definition = false;
        reading.has_brush = reading.item.brush.validate_XML(reading.definition);
    } else if (name == kItemTag && reading.has_brush) {
        reading.finish_item();
    }
}

// Those before an error are read, and the error is told.
std::vector<BLTrackerItem> read_items(const std::string& path, const std::string& file_name) {
    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser(XML_ParserCreate("ISO-8859-1"),
                                                                              XML_ParserFree);
    ListReading reading{parser.get()};
    if (!XML::parseXML(parser.get(), TQzStringUTF8::FromUTF8(path), tracker_list_start, tracker_list_end, &reading))
        show_xml_message(parser.get(), file_name, 502, 0);
    return std::move(reading.items);
}

// Covers all that is saved, the lock included: a brush that gets locked counts as another entry
// from then on.
std::string as_text(const BLTrackerItem& item) {
    std::ostringstream out;
    save_to_XML(out, item);
    return out.str();
}

// The last line of a list: the digest of all before it. A list and what vouches for it are written at once.
std::string key_line(std::string_view list) {
    MD5 digest;
    digest.Update({reinterpret_cast<const uint8_t*>(list.data()), list.size()});
    return std::string(kKeyStart) + Base64Encode(digest.Final()) + std::string(kKeyEnd);
}

// Looks for the last key in the file and works it out anew from all that precedes it. The
// comparison runs to the end of the file, so text added after the key fails too, as does a file
// that can't be read.
bool has_its_key(const std::string& path) {
    std::vector<uint8_t> bytes;
    if (ReadFile(path, &bytes) != noErr) return false;
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    const size_t end = text.rfind(kKeyStart);
    return end != text.npos && text.substr(end) == key_line(text.substr(0, end));
}

} // namespace

// Three bytes become four characters, and missing bytes count as zero: the single byte 0x4D gives
// the bits 0x4D0000, so 19 and 16, "TQ", then "==". A line breaks after 57 bytes, which are 76
// characters.
std::string Base64Encode(std::span<const uint8_t> bytes) {
    constexpr size_t kBytesInLine = 57;
    std::string text;
    for (size_t at = 0; at < bytes.size(); at += 3) {
        const size_t count = std::min<size_t>(3, bytes.size() - at);
        uint32_t bits = 0;
        for (size_t i = 0; i < 3; ++i)
            bits = bits << 8 | (i < count ? bytes[at + i] : 0);
        for (size_t i = 0; i < 4; ++i)
            text += i <= count ? kBase64[bits >> (18 - 6 * i) & 63] : '=';
        if (count == 3 && (at + 3) % kBytesInLine == 0) text += "\r\n";
    }
    return text;
}

// Skips whatever isn't in the alphabet, line breaks and "=" included. For "TQ==" the 12 bits of 19
// and 16 are 1232; shifted right by 4 they give 0x4D, and the 4 bits left over are dropped. Older
// bits that run out of the top of the word have been used by then.
std::vector<uint8_t> Base64Decode(std::string_view text) {
    std::vector<uint8_t> bytes;
    uint32_t bits = 0, count = 0;
    for (const char c : text) {
        const size_t value = kBase64.find(c);
        if (value == kBase64.npos) continue;
        bits = bits << 6 | static_cast<uint32_t>(value);
        if ((count += 6) >= 8) bytes.push_back(static_cast<uint8_t>(bits >> (count -= 8)));
    }
    return bytes;
}

std::string BLTrackerBuddy::path() const {
    return ContentsManager::GetInstance()->PathOf(ContentDomain::User, FileNameFromMacRoman(file_name));
}

bool BLTrackerBuddy::HasFile() const {
    std::error_code error;
    return std::filesystem::exists(path(), error);
}

// Another program with the same home may have written the list since: what it added stays, and what it took away goes.
void BLTrackerBuddy::TakeInChanges() {
    if (!has_its_key(path())) return;
    std::vector<BLTrackerItem> theirs = read_items(path(), file_name);
    std::set<std::string> there, here;
    for (const BLTrackerItem& item : theirs)
        there.insert(as_text(item));
    if (there == on_disk) return;
    std::erase_if(items, [&](const BLTrackerItem& item) {
        const std::string text = as_text(item);
        // An item that was added here and not yet saved isn't in on_disk, and so survives.
        const bool gone = on_disk.contains(text) && !there.contains(text);
        if (!gone) here.insert(text);
        return gone;
    });
    for (BLTrackerItem& item : theirs) {
        const std::string text = as_text(item);
        const auto like_it = [&](const BLTrackerItem& mine) { return mine.brushIsEqual(item); };
        // A text that is in on_disk but no longer among the items was deleted here, and mustn't
        // come back from the file.
        if (on_disk.contains(text) || here.contains(text) || Count() == kMostItems) continue;
        if (allow_duplicates || std::ranges::none_of(items, like_it)) insert(std::move(item), Count());
    }
    NotifyUserInterface(false);
}

bool BLTrackerBuddy::SaveList() {
    // Lives until the function returns, so the turn spans both the merging and the writing.
    const FileTurn turn(path());
    TakeInChanges();
    std::set<std::string> written;
    std::string list = "<?xml version=\"1.0\"?>\n<umbrane-tracker-list>\n";
    for (const BLTrackerItem& item : items)
        list += *written.insert(as_text(item)).first;
    list += "</umbrane-tracker-list>\n";
    const std::string text = list + key_line(list);
    if (ReplaceFileContents(path(), {reinterpret_cast<const uint8_t*>(text.data()), text.size()}) != noErr)
        return say_file_not_saved(file_name);
    // Set only after a successful write; until then the next merge has to compare with the older
    // state.
    on_disk = std::move(written);
    SaveTrackerKey(TQzStringUTF8::FromUTF8(path()), file_name); // where earlier versions look for it
    return true;
}

void BLTrackerBuddy::LoadList(bool notify) {
    clearAll(true);
    on_disk.clear();
    const TQzStringUTF8 file = TQzStringUTF8::FromUTF8(path());
    // Either key is enough. With neither, the file is put aside under another name and the list
    // stays empty; a failed renaming is passed over.
    if (!has_its_key(file.UTF8()) && !CheckTrackerKey(file, file_name)) { // older ones have it among the settings
        constexpr int16_t kMessages = 503, kListChanged = 3;
        std::error_code error;
        std::filesystem::rename(path(), path() + ".damaged", error);
        ParamText(nullptr, PStr(file_name), nullptr, nullptr);
        stop_alert(kMessages, kListChanged, nullptr);
    } else if (HasFile()) {
        for (BLTrackerItem& item : read_items(path(), file_name)) {
            // Noted before the item is moved away, and also for one that addTrackerItem refuses as
            // a duplicate; otherwise a later merge would take it for new.
            on_disk.insert(as_text(item));
            // Added at the end to keep the order of the file, and without a notice for each item.
            addTrackerItem(std::move(item), false, false, false);
        }
    }
    if (notify) NotifyUserInterface(false);
}
