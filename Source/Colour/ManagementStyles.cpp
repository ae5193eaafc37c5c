/*
 * Reads the styles from an ini text into a list sorted by name, picks the current one and writes
 * the list back. The table kFields ties a key to a member through a pair of functions, so
 * read_style and update_ini_file walk the same table. Restore looks up sections by number and
 * hands the styles it reads to Insert, while update_ini_file numbers them afresh from 0. The
 * current style is a pointer into the list, so its nodes must stay where they are.
 */
#include "Source/Colour/ManagementStyles.h"

#include "Platform/Basics/Blanks.h"
#include "Platform/Basics/Files.h"
#include "Source/Core/ResourceHelpers.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace {

using Style = StyleInfoRecStruct;
using Exchange = Style::Exchange;

// Folds A to Z alone; other bytes compare as they stand, so names that differ in the case of an
// accented letter are different styles.
std::string lower(std::string_view text) {
    std::string made(text);
    for (char& c : made)
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c + 'a' - 'A');
    return made;
}
bool comes_before(const std::string& a, const std::string& b) { return lower(a) < lower(b); }

// --- Values as text

using Arrows = std::array<bool, 9>;

std::string text_of(const std::string& value) { return value; }
std::string text_of(int32_t value) { return std::to_string(value); }
std::string text_of(bool value) { return value ? "T" : "F"; }
std::string text_of(const Arrows& arrows) {
    std::string text;
    for (const bool arrow : arrows)
        text += text_of(arrow);
    return text;
}

// In bytes. Longer text is cut when it is read, style names included.
constexpr size_t kLongestValue = 255;

bool take(std::string_view text, std::string& value) {
    value = text.substr(0, kLongestValue);
    return true;
}
bool take(std::string_view text, int32_t& value) {
    text = WithoutBlanks(text);
    // from_chars leaves the value alone when the text is no number or too large, so such text
    // gives this 0; "12abc" gives 12.
    value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return true;
}
bool take(std::string_view text, bool& value) {
    // A capital T at the very start is true. A small t, a blank before the T or an empty value
    // gives false, and nothing is refused.
    value = text.starts_with('T');
    return true;
}
bool take(std::string_view text, Arrows& arrows) {
    // Fewer than nine letters are refused, and read_style then drops the style. Letters after the
    // ninth are ignored.
    if (text.size() < arrows.size()) return false;
    std::ranges::transform(text.substr(0, arrows.size()), arrows.begin(), [](char c) { return c == 'T'; });
    return true;
}

// --- The keys of a style, in the order of the file

struct Field {
    const char* key;
    std::string (*write)(const Style&);
    bool (*read)(std::string_view, Style&);
    bool may_miss = false;
};

template <auto Member>
constexpr Field field(const char* key, bool may_miss = false) {
    // Member is a template argument, so the lambdas capture nothing and turn into plain function
    // pointers. The member's type picks the overloads of text_of and take.
    return {key, [](const Style& style) { return text_of(style.*Member); },
            [](std::string_view text, Style& style) { return take(text, style.*Member); }, may_miss};
}
template <auto Space, auto Member>
constexpr Field field_of(const char* key) {
    return {key, [](const Style& style) { return text_of(style.*Space.*Member); },
            [](std::string_view text, Style& style) { return take(text, style.*Space.*Member); }};
}

// A new key needs may_miss, or files that lack it lose their styles when they are read. StyleName
// is absent because Restore uses it to see whether a section exists.
constexpr Field kFields[] = {
    field<&Style::internal_profile>("InternalProf"),
    field<&Style::input_profile>("InputProf"),
    field<&Style::monitor_profile>("MonitorProf"),
    field<&Style::composite_printer_profile>("CompPrinterProf"),
    field<&Style::separations_printer_profile>("SepsPrinterProf"),
    field<&Style::arrows>("ArrowStates"),
    field_of<&Style::rgb, &Exchange::default_import>("RGBDfltImportProf"),
    field_of<&Style::rgb, &Exchange::constant_import>("RGBConstImportProf"),
    field_of<&Style::rgb, &Exchange::constant_export>("RGBConstExportProf"),
    field_of<&Style::rgb, &Exchange::import_action>("RGBImportAction"),
    field_of<&Style::rgb, &Exchange::export_action>("RGBExportAction"),
    field_of<&Style::rgb, &Exchange::import_warns>("RGBImportShowWarning"),
    field_of<&Style::cmyk, &Exchange::default_import>("CMYKDfltImportProf"),
    field_of<&Style::cmyk, &Exchange::constant_import>("CMYKConstImportProf"),
    field_of<&Style::cmyk, &Exchange::constant_export>("CMYKConstExportProf"),
    field_of<&Style::cmyk, &Exchange::import_action>("CMYKImportAction"),
    field_of<&Style::cmyk, &Exchange::export_action>("CMYKExportAction"),
    field_of<&Style::cmyk, &Exchange::import_warns>("CMYKImportShowWarning"),
    field<&Style::rendering_intent>("RGBRenderIntent", true),
    field<&Style::color_engine>("ColorEngine", true),
};

// --- The file

constexpr char kGeneral[] = "Kodak OP";

class IniText {
public:
    explicit IniText(const std::vector<uint8_t>& bytes) {
        std::string_view rest(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        while (!rest.empty()) {
            // A carriage return and a line feed both end a line, and the empty piece between them
            // is dropped.
            const size_t end = std::min(rest.find_first_of("\r\n"), rest.size());
            if (end > 0) lines.emplace_back(rest.substr(0, end));
            rest.remove_prefix(std::min(end + 1, rest.size()));
        }
    }

    // Section and key in any case; the value as it stands.
    std::optional<std::string_view> Find(const std::string& section, const char* key) const {
        // The closing bracket belongs to the header, so Style1 does not match [Style10].
        const std::string header = lower("[" + section + "]"), wanted = lower(key);
        auto line = std::ranges::find_if(
            lines, [&](const std::string& text) { return lower(WithoutBlanks(text)).starts_with(header); });
        if (line == lines.end()) return {};
        while (++line != lines.end()) {
            const std::string_view text = *line;
            if (WithoutBlanks(text).starts_with('[')) break;
            const size_t equals = text.find('=');
            if (equals == std::string_view::npos) continue;
            // The view points into lines, so the IniText must outlive it. Blanks in the value are
            // kept because they count: the default profile names end in one.
            if (lower(WithoutBlanks(text.substr(0, equals))) == wanted) return text.substr(equals + 1);
        }
        return {};
    }

private:
    std::vector<std::string> lines;
};

std::string section_of(int number) { return "Style" + std::to_string(number); }

// A style that lacks something is none.
std::optional<Style> read_style(const IniText& text, const std::string& section, std::string_view name) {
    Style style;
    take(name, style.name);
    for (const Field& known : kFields) {
        const auto value = text.Find(section, known.key);
        if (!(value && known.read(*value, style)) && !known.may_miss) return {};
    }
    return style;
}

std::string custom_style_name() {
    constexpr int16_t kManagementTexts = 15501, kCustomStyle = 7;
    return IndexedString(kManagementTexts, kCustomStyle);
}

} // namespace

void CCMStyleList::Restore() {
    std::vector<uint8_t> bytes;
    std::string wanted;
    if (ReadFile(file, &bytes) == noErr) {
        const IniText text(bytes);
        // Cleared after a successful read, so a failed one leaves the earlier styles. From here
        // until it is set again below, current may point to a style that is gone.
        styles.clear();
        // Stops at the first number without a StyleName, so a gap hides the sections behind it. A
        // section that read_style refuses is skipped without ending the count.
        for (int number = 0; const auto name = text.Find(section_of(number), "StyleName"); ++number)
            if (auto style = read_style(text, section_of(number), *name)) Insert(std::move(*style));
        wanted = text.Find(kGeneral, "CurrentStyle").value_or("");
    }
    current = Find(wanted);
    if (!current && !styles.empty()) current = &styles.front();
    if (!current) {
        Style custom;
        custom.name = custom_style_name();
        current = &Insert(std::move(custom));
    }
}

bool CCMStyleList::update_ini_file() {
    std::string text = std::string("[") + kGeneral + "]\nwarning=off\ncolor=255 255 255\nopacity=0\n";
    if (current) text += "CurrentStyle=" + current->name + "\n";
    int number = 0;
    for (const Style& style : styles) {
        // Numbers follow the order of the list without a gap, as Restore needs.
        text += "\n[" + section_of(number++) + "]\nStyleName=" + style.name + "\n";
        for (const Field& known : kFields)
            text.append(known.key).append("=").append(known.write(style)).append("\n");
    }
    return ReplaceFileContents(file, std::span(reinterpret_cast<const uint8_t*>(text.data()), text.size())) == noErr;
}

// A later style of the same name takes the place of the earlier.
StyleInfoRecStruct& CCMStyleList::Insert(StyleInfoRecStruct style) {
    // Assigning in place keeps the node, so current stays good if it points there, and the order
    // holds because the names differ in case at most.
    if (Style* same = Find(style.name)) return *same = std::move(style);
    // insert takes the style by reference and std::move is a mere cast, so lower_bound still finds
    // the name whole, whichever argument is worked out first.
    return *styles.insert(std::ranges::lower_bound(styles, style.name, comes_before, &Style::name), std::move(style));
}

StyleInfoRecStruct* CCMStyleList::Find(const std::string& name) {
    const auto found = std::ranges::find(styles, lower(name), [](const Style& style) { return lower(style.name); });
    return found == styles.end() ? nullptr : &*found;
}
