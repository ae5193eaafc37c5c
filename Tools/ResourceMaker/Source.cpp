/*
 * Reads an XML file into a tree of elements and gives checked access to what they hold. ReadSource
 * hands the whole text to expat, whose callbacks Start, Characters and End build the tree with the
 * help of a stack of open elements. Later the makers ask the elements for numbers, flags and
 * texts, and a value that does not fit throws a Fault with the file and line of its element.
 */
#include "Tools/ResourceMaker/Source.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/XmlPlace.h"

#include <algorithm>
#include <charconv>
#include <sstream>

namespace {

std::string ToMacRoman(const Element& element, const std::string& text) {
    const std::string converted = MacRomanFromUTF8(text, 0);
    // The converter is taken to give nothing when it fails, so an empty result is an error unless
    // the text was empty too.
    if (converted.empty() && !text.empty()) throw Fault(element, "a letter of \"" + text + "\" is not in Mac Roman");
    return converted;
}

// White space at both ends goes, inside it becomes one blank.
std::string Tidied(const std::string& text) {
    std::string out;
    for (const std::string& word : Words(text))
        out += (out.empty() ? "" : " ") + word;
    return out;
}

struct Reading {
    std::string file;
    XML_Parser parser = nullptr;
    std::unique_ptr<Element> root;
    // The way from the root down to the element being read. The plain pointers stay good while
    // `children` grows, since that moves the owning pointers and not the elements.
    std::vector<Element*> open;
};

void Start(void* data, const char* name, const char** attributes) {
    auto& reading = *static_cast<Reading*>(data);
    auto element = std::make_unique<Element>();
    element->file = reading.file;
    element->line = XmlLine(reading.parser);
    element->tag = name;
    // Expat gives names and values in turn, with a null after the last pair.
    for (; *attributes; attributes += 2)
        element->attributes[attributes[0]] = attributes[1];
    // Kept because the move below leaves `element` empty.
    Element* added = element.get();
    if (reading.open.empty()) {
        reading.root = std::move(element);
    } else {
        reading.open.back()->children.push_back(std::move(element));
    }
    reading.open.push_back(added);
}

void End(void* data, const char*) { static_cast<Reading*>(data)->open.pop_back(); }

// Expat may hand over one text in several pieces, without a zero at the end, so they are appended
// by length. An element collects its own text around its children: <a>x<b>y</b>z</a> gives "xz"
// for a and "y" for b.
void Characters(void* data, const char* text, int length) {
    static_cast<Reading*>(data)->open.back()->rawText.append(text, static_cast<size_t>(length));
}

} // namespace

std::vector<std::string> Words(const std::string& text) {
    std::istringstream in(text);
    std::vector<std::string> words;
    for (std::string word; in >> word;)
        words.push_back(word);
    return words;
}

// Takes decimal or, after "0x", hexadecimal digits with an optional minus before them. "-0x10"
// loses its sign and prefix, is read as 16 and becomes -16.
int64_t ParseNumber(const Element& element, const std::string& text, int64_t lowest, int64_t highest) {
    const bool negative = text.starts_with('-');
    std::string digits = text.substr(negative);
    const int base = digits.starts_with("0x") ? 16 : 10;
    if (base == 16) digits.erase(0, 2);
    uint64_t value = 0;
    // Reading stops without an error at the first letter that is no digit, so `end` must be
    // compared as well: "12x" gives 12 but stops before the x and is refused.
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value, base);
    const int64_t number = static_cast<int64_t>(negative ? 0 - value : value);
    if (digits.empty() || error != std::errc() || end != digits.data() + digits.size())
        throw Fault(element, '"' + text + "\" is no number");
    if (number < lowest || number > highest)
        throw Fault(element, text + " lies outside " + std::to_string(lowest) + " to " + std::to_string(highest));
    return number;
}

std::string Element::Attribute(const std::string& name, const std::string& standard) const {
    const auto found = attributes.find(name);
    return found == attributes.end() ? standard : found->second;
}

bool Element::Flag(const std::string& name, bool standard) const {
    // The default takes the same path as a written value, as "yes" or "no".
    const std::string value = Attribute(name, standard ? "yes" : "no");
    if (value != "yes" && value != "no") throw Fault(*this, name + " is yes or no, not \"" + value + '"');
    return value == "yes";
}

int Element::Number(const std::string& name, int lowest, int highest) const {
    if (!Has(name)) throw Fault(*this, tag + " needs " + name);
    // The cast loses nothing, as both limits are of type int.
    return static_cast<int>(ParseNumber(*this, Attribute(name), lowest, highest));
}
int Element::Number(const std::string& name, int lowest, int highest, int standard) const {
    return Has(name) ? Number(name, lowest, highest) : standard;
}

// A missing attribute reads as an empty text and so gives no numbers: a Fault when a count is
// asked for, an empty list when `count` is 0.
std::vector<int> Element::Numbers(const std::string& name, size_t count) const {
    std::vector<int> numbers;
    for (const std::string& word : Words(Attribute(name)))
        numbers.push_back(static_cast<int>(ParseNumber(*this, word, -32768, 32767)));
    if (count != 0 && numbers.size() != count)
        throw Fault(*this, tag + " needs " + name + " with " + std::to_string(count) + " numbers");
    return numbers;
}

std::string Element::TextAttribute(const std::string& name) const { return ToMacRoman(*this, Attribute(name)); }

std::string Element::Text() const {
    // Tidying comes before the replacing, so that blanks and line ends asked for by "\s" and "\n"
    // survive it.
    const std::string tidy = Tidied(rawText);
    std::string out;
    for (size_t i = 0; i < tidy.size(); ++i) {
        // Both letters of a pair are used up at once, so "\\n" gives a backslash and an n, not a
        // line end. A backslash before another letter, or at the very end, stays as it is.
        const char next = tidy[i] == '\\' && i + 1 < tidy.size() ? tidy[i + 1] : '\0';
        if (next == 'n' || next == 's' || next == '\\') {
            out += next == 'n' ? '\r' : next == 's' ? ' ' : '\\';
            ++i;
        } else {
            out += tidy[i];
        }
    }
    return ToMacRoman(*this, out);
}

void Element::Allow(std::initializer_list<const char*> names) const {
    for (const auto& [name, value] : attributes)
        if (std::ranges::find(names, name) == names.end()) throw Fault(*this, tag + " has no attribute " + name);
}

std::unique_ptr<Element> ReadSource(const std::string& path) {
    Reading reading;
    reading.file = path;
    // Stands for the file in faults that belong to no element; its line is 0 until the parser has
    // run.
    Element place;
    place.file = path;
    std::vector<uint8_t> text;
    if (ReadFile(path, &text) != noErr) throw Fault(place, "cannot be read");
    reading.parser = XML_ParserCreate(nullptr);
    XML_SetUserData(reading.parser, &reading);
    XML_SetElementHandler(reading.parser, Start, End);
    XML_SetCharacterDataHandler(reading.parser, Characters);
    // The 1 marks this as the last piece, so that elements still open count as an error.
    const bool sound = XML_Parse(reading.parser, reinterpret_cast<const char*>(text.data()),
                                 static_cast<int>(text.size()), 1) == XML_STATUS_OK;
    // Line and message have to be taken before the parser is freed.
    place.line = XmlLine(reading.parser);
    const std::string message = sound ? "" : XML_ErrorString(XML_GetErrorCode(reading.parser));
    XML_ParserFree(reading.parser);
    if (!sound) throw Fault(place, message);
    // Not null here, since expat refuses a text without a root element. A member is not moved by
    // itself on return, hence the move.
    return std::move(reading.root);
}
