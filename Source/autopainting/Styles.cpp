/*
 * Translates between styles and XML files. The two folder readers go through for_each_file and
 * make one style of each file, while ReadCustomStyle and WriteCustomStyle handle a single file.
 * read_style serves both kinds of automatic painting style, so the element and attribute names
 * that WriteCustomStyle writes must match those it looks for. Numbers with a fraction are decimal
 * in the files and fixed-point in memory, and angles are degrees in the files and radians in
 * memory.
 */
#include "Source/autopainting/Styles.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/XmlReader.h"
#include "Source/Core/XmlText.h"

#include <algorithm>
#include <charconv>
#include <cstdio>

using Tessary::Umbrane::XML::Document;
using Tessary::Umbrane::XML::Node;

namespace {

// pi / 180 * 65536 is 1143.8, cut to a whole number.
constexpr int kDegree = 1143; // in radians

// Rounds to the nearest fixed-point value: 0.4 gives 26214, or 0x6666. A missing or unreadable
// number gives 0, since from_chars then leaves value alone.
Fixed fraction(const Node& node, const char* name) {
    const std::string& text = node.attributes[name];
    double value = 0;
    // from_chars accepts neither leading spaces nor a plus sign, so they are skipped. For a text
    // of nothing else the position is npos, and min turns it into an empty range.
    std::from_chars(text.data() + std::min(text.find_first_not_of(" +"), text.size()), text.data() + text.size(),
                    value);
    return Truncate(value * kFixedOne + 0.5);
}
// Reads up to the first character that isn't a digit; an empty attribute gives 0.
int16_t whole(const Node& node, const char* name) {
    return static_cast<int16_t>(std::strtol(node.attributes[name].c_str(), nullptr, 10));
}
bool flag(const Node& node, const char* name) { return node.attributes[name] == "True"; }
// Cut to 255 bytes, the most that a Pascal string holds, after the conversion to Mac Roman. A
// missing element gives an empty text.
std::string text(const Node* node, const char* name) {
    return node ? MacRomanFromUTF8(node->attributes[name]).substr(0, 255) : "";
}
BrushName brush(const Node& node) { return {text(&node, "brush-category"), text(&node, "brush-variant")}; }

// What a style has where its file leaves out a whole section. kSome is 0.4; the rotation, 0x28354,
// is about 2.513 radians or 144 degrees.
AutoPaintingStyle initial_style() {
    constexpr Fixed kSome = 0x6666;
    return {.smart_stroke_detail = kSome,
            .random = {12, kSome, false, false, false, kSome, kSome, 0x28354, kSome, kSome}};
}

// A missing section leaves the values that style came with, while a missing attribute in a section
// that is there sets its field to 0. The caller therefore decides what the defaults are.
void read_style(const Node& root, AutoPaintingStyle& style) {
    style.name = text(root.children.firstOf("auto-painting-style-name"), "style-name");
    const Node* all = root.children.firstOf("auto-painting-style-parameters");
    if (!all) return;
    style.smart_blur = fraction(*all, "smart-blur");
    style.edge_effect = whole(*all, "edge-effect");
    style.color_scheme = whole(*all, "color-scheme");
    style.paper = whole(*all, "paper");
    style.brush = brush(*all);
    style.stroke_mode = whole(*all, "custom-stroke-mode");
    if (const Node* smart = all->children.firstOf("smart-strokes-settings")) {
        style.smart_stroke_style = whole(*smart, "smart-stroke-style");
        style.smart_stroke_detail = fraction(*smart, "smart-stroke-detail");
    }
    // The rotation turns from degrees into radians: 90 degrees are 5898240 in fixed point, and
    // times 1143 / 65536 that is 102870, about 1.57. The product passes 6 thousand million on the
    // way, so it needs 64 bits.
    if (const Node* n = all->children.firstOf("random-strokes-settings"))
        style.random = {
            whole(*n, "shape"),          fraction(*n, "randomness"),
            flag(*n, "random-pressure"), flag(*n, "random-length"),
            flag(*n, "random-rotation"), fraction(*n, "pressure"),
            fraction(*n, "length"),      static_cast<Fixed>(int64_t{fraction(*n, "rotation")} * kDegree / kFixedOne),
            fraction(*n, "brush-size"),  fraction(*n, "number-of-strokes")};
}

SmartStrokesLevel read_level(const Node& n) {
    // The values are given by position, so their order has to follow the fields of
    // SmartStrokesLevel; most are of the same type, and the compiler wouldn't notice a swap.
    SmartStrokesLevel level{fraction(n, "clone-source-smoothing"),
                            fraction(n, "avg-stroke-length"),
                            fraction(n, "min-stroke-length"),
                            fraction(n, "max-stroke-length"),
                            fraction(n, "rand-stroke-length"),
                            fraction(n, "stroke-sampling"),
                            fraction(n, "gradient-threshold"),
                            fraction(n, "details-threshold"),
                            fraction(n, "loops"),
                            brush(n),
                            fraction(n, "brush-size")};
    // Hexadecimal. Without it the level has no colour of its own, and its strokes take theirs from
    // the clone source.
    if (const std::string& color = n.attributes["color"]; !color.empty())
        level.color = static_cast<uint32_t>(std::strtoul(color.c_str(), nullptr, 16));
    return level;
}

// Passes on the root of each XML file that loads, and skips folders, other files and those that
// fail. The order of the entries becomes the order of the styles, by which menu items and the
// numbers in smart-stroke-style count.
template <class Read>
void for_each_file(const std::string& folder, Read read) {
    std::vector<FolderEntry> entries;
    ListFolder(folder, &entries);
    for (const FolderEntry& entry : entries)
        if (Document file; !entry.isFolder && entry.name.ends_with(".xml") &&
                           file.load(TQzStringUTF8::FromUTF8(folder + '/' + entry.name)))
            read(*file.root());
}

// Three decimals, without zeros at the end but with at least one digit after the point: 0x6666
// becomes 0.400 and then 0.4, and kFixedOne becomes 1.0.
std::string written(Fixed value) {
    char digits[32];
    std::string number(digits, std::to_chars(digits, std::end(digits), static_cast<float>(value) / kFixedOne,
                                             std::chars_format::fixed, 3)
                                   .ptr);
    while (number.ends_with('0') && !number.ends_with(".0"))
        number.pop_back();
    return number;
}

} // namespace

// From long waits to fine work: the loops add up to 43, of which the last level has 16. In
// between, the share of the length in which a contour must be found falls from 0.75 to 0.525. A
// share of 1 covers the whole length, so those levels leave out no stroke.
SmartStrokesStyle built_in_smart_strokes() {
    constexpr struct {
        int average;
        Fixed details;
        int loops;
    } kLevels[] = {{2, kFixedOne, 1}, {3, kFixedOne, 1}, {4, 0xC000, 1},  {5, 0xA666, 2},
                   {5, 0x999A, 4},    {5, 0x8CCD, 7},    {5, 0x8666, 11}, {5, kFixedOne, 16}};
    SmartStrokesStyle style;
    for (const auto& [average, details, loops] : kLevels)
        style.levels.push_back({.average = average * kFixedOne, .details = details, .loops = loops * kFixedOne});
    return style;
}

std::vector<AutoPaintingStyle> ReadAutoPaintingStyles(const std::string& folder) {
    std::vector<AutoPaintingStyle> styles;
    // Lives outside the loop, so a section that one file leaves out keeps the values of the file
    // before it.
    AutoPaintingStyle style = initial_style();
    for_each_file(folder, [&](const Node& root) {
        read_style(root, style);
        styles.push_back(style);
    });
    return styles;
}

std::vector<SmartStrokesStyle> ReadSmartStrokesStyles(const std::string& folder) {
    constexpr size_t kMostLevels = 20;
    constexpr const char* kLevel = "smart-stroke-style-parameters";
    std::vector<SmartStrokesStyle> styles;
    for_each_file(folder, [&](const Node& root) {
        // The reference stays good during this call; the next file's emplace_back may move the
        // styles.
        SmartStrokesStyle& style =
            styles.emplace_back(text(root.children.firstOf("smart-stroke-style-name"), "style-name"));
        // nextOf is given no position, so the list of children keeps it: no other search in
        // root.children may come between. Levels after the twentieth are ignored.
        for (const Node* level = root.children.firstOf(kLevel); level && style.levels.size() < kMostLevels;
             level = root.children.nextOf(kLevel))
            style.levels.push_back(read_level(*level));
    });
    return styles;
}

// Empty when the file is missing or can't be parsed, which the caller takes as having no custom
// style.
std::optional<AutoPaintingStyle> ReadCustomStyle(const std::string& path) {
    Document file;
    if (!file.load(TQzStringUTF8::FromUTF8(path))) return {};
    AutoPaintingStyle style = initial_style();
    read_style(*file.root(), style);
    return style;
}

// Writes what read_style reads, under a fixed name. Of the values only the brush names are free
// text, so they alone go through TextForXml.
bool WriteCustomStyle(const std::string& path, const AutoPaintingStyle& style) {
    std::string xml = "<?xml version=\"1.0\"?>\n<!-- Custom Auto-Painting Style -->\n";
    // Works as a stack: its size is the depth of indentation, and its last entry the next element
    // to close. It holds bare pointers, so tags have to be literals.
    std::vector<const char*> open; // the elements
    const auto begin = [&](const char* tag, std::initializer_list<std::pair<const char*, std::string>> attributes) {
        xml += std::string(open.size(), '\t') + '<' + tag;
        for (const auto& [name, value] : attributes)
            xml += '\n' + std::string(open.size() + 1, '\t') + name + "=\"" + value + '"';
        xml += ">\n";
        open.push_back(tag);
    };
    const auto end = [&] {
        const char* tag = open.back();
        open.pop_back();
        xml += std::string(open.size(), '\t') + "</" + tag + ">\n";
    };
    const auto said = [](bool on) { return on ? "True" : "False"; };
    const RandomStrokes& r = style.random;
    // pi in fixed point. A rotation of 102944 is half of it, so it becomes 90 degrees and is
    // written as 90.0.
    constexpr double kHalfTurn = 205888;
    begin("auto-painting-style-definition", {});
    begin("auto-painting-style-name", {{"style-name", "Custom Style"}});
    end();
    begin("auto-painting-style-parameters", {{"smart-blur", written(style.smart_blur)},
                                             {"edge-effect", std::to_string(style.edge_effect)},
                                             {"color-scheme", std::to_string(style.color_scheme)},
                                             {"paper", std::to_string(style.paper)},
                                             {"brush-category", TextForXml(style.brush.category)},
                                             {"brush-variant", TextForXml(style.brush.variant)},
                                             {"custom-stroke-mode", std::to_string(style.stroke_mode)}});
    begin("smart-strokes-settings", {{"smart-stroke-style", std::to_string(style.smart_stroke_style)},
                                     {"smart-stroke-detail", written(style.smart_stroke_detail)}});
    end();
    begin("random-strokes-settings", {{"shape", std::to_string(r.shape)},
                                      {"randomness", written(r.randomness)},
                                      {"random-pressure", said(r.random_pressure)},
                                      {"pressure", written(r.pressure)},
                                      {"random-length", said(r.random_length)},
                                      {"length", written(r.length)},
                                      {"random-rotation", said(r.random_rotation)},
                                      {"rotation", written(Truncate(r.rotation * 180.0 / kHalfTurn * kFixedOne))},
                                      {"brush-size", written(r.brush_size)},
                                      {"number-of-strokes", written(r.number_of_strokes)}});
    // Closes the random strokes, the parameters and the definition, innermost first.
    while (!open.empty())
        end();
    return ReplaceFileContents(path, std::span(reinterpret_cast<const uint8_t*>(xml.data()), xml.size())) == noErr;
}
