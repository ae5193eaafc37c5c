/*
 * Writes the body of a PostScript page as text through an IPSWriter: shapes as paths, bytes as hex
 * digits, and the screen, marks and colour bar of a plate. Much of the text comes from string list
 * 5, partly as printf formats, so the arguments of post_string must match it in number and type.
 * Pixels, fills and strokes pass through PageInk::convert and so come out in the same inks. How
 * many bytes a pixel takes depends on the global printing_pcp, which has to stay the same from the
 * prologue to the last row.
 */
#include "Source/FileIO/Printing/PostScriptPage.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"
#include "RIPLib/Source/Combine/ColourModels.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/FileIO/Printing/Separation.h"

namespace {

// Runs of four strings have only their first in the enum: after(PostString::FirstPlateName, 2) is
// string 54.
PostString after(PostString first, int steps) { return static_cast<PostString>(static_cast<int>(first) + steps); }

void send_resource(IPSWriter& writer, Handle text) {
    writer.PS({*text, HandleBytes(text).size()});
    ReleaseResource(text);
}

void output_ps_path(IPSWriter& writer, const shape& item, double scale) {
    const auto x = [=](fixed_pair p) { return p[0] * scale / kFixedOne; };
    const auto y = [=](fixed_pair p) { return p[1] * scale / kFixedOne; };
    if (item.n_points < 1) return;
    send_formatted(writer, "  %6.4f %6.4f m\r", x(item.at(0).point), y(item.at(0).point));
    // A closed outline of 4 points has 4 curves and an open one 3. The last curve of a closed one
    // asks for at(4), which has to lead back to the first point.
    for (int i = 0; i < item.n_points - item.is_open(); ++i) {
        const control_point &from = item.at(i), &to = item.at(i + 1);
        send_formatted(writer, "  %6.4f %6.4f %6.4f %6.4f %6.4f %6.4f c\r", x(from.out_wing), y(from.out_wing),
                       x(from.next_in_wing), y(from.next_in_wing), x(to.point), y(to.point));
    }
    if (!item.is_open()) writer.PS("  cp\r");
}

void set_colour(IPSWriter& writer, uint32_t colour, const PageInk& ink) {
    std::vector<uint8_t> bytes;
    // convert overwrites its pixels, here only this function's copy of the colour. The number of
    // bytes that come back picks the operator.
    ink.convert({&colour, 1}, bytes);
    for (const uint8_t byte : bytes)
        send_formatted(writer, "%f ", double{byte / 255.0f});
    writer.PS(bytes.size() == 1 ? "setgray" : bytes.size() == 3 ? "rgb" : "cmyk");
}

void paint_ps_path(IPSWriter& writer, const shape& item, double scale, const PageInk& ink) {
    if (item.is_filled()) {
        // PostScript's fill uses up the current path, so gsave and grestore bring it back for the
        // stroke that follows.
        writer.PS(item.is_stroked() ? "  gsave\r    " : "  ");
        set_colour(writer, item.fill_color, ink);
        writer.PS(item.is_even_odd() ? " eofill\r" : " fill\r");
        if (item.is_stroked()) writer.PS("  grestore\r");
    }
    if (!item.is_stroked()) return;
    writer.PS("  ");
    set_colour(writer, item.stroke_color, ink);
    const double sharpest = std::max(1.0, item.miter_limit / double{kFixedOne}); // less is no limit there
    send_formatted(writer, " %f setmiterlimit %d %d %f s\r", sharpest, item.cap(), item.join(),
                   item.stroke_width * scale / kFixedOne);
}

} // namespace

std::string get_post_string(PostString index) { return IndexedString(5, static_cast<int16_t>(index)); }

// Breaks the digits into lines of 32 bytes: 100 bytes give three lines of 64 digits and one of 8.
void sendhexdata(IPSWriter& writer, std::span<const uint8_t> bytes) {
    constexpr size_t kInLine = 32;
    constexpr char kDigits[] = "0123456789ABCDEF";
    for (size_t done = 0; done < bytes.size(); done += kInLine) {
        char line[2 * kInLine + 2];
        size_t length = 0;
        for (const uint8_t byte : bytes.subspan(done, std::min(kInLine, bytes.size() - done))) {
            line[length++] = kDigits[byte >> 4];
            line[length++] = kDigits[byte & 15];
        }
        line[length++] = '\r';
        line[length++] = '\n';
        writer.PS({line, length});
    }
}

void send_postscript_TEXT_resource(IPSWriter& writer, int16_t id) {
    if (const Handle text = GetResource('TEXT', id)) send_resource(writer, text);
}

// --- Colours

int PageInk::components() const { return type != kColourPrint ? 1 : printing_pcp ? 4 : 3; }

void PageInk::convert(std::span<uint32_t> pixels, std::vector<uint8_t>& bytes) const {
    const auto count = static_cast<int32_t>(pixels.size());
    bytes.resize(pixels.size() * static_cast<size_t>(components()));
    if (type == kSeparationsPrint) {
        colorconvertcomponent(pixels.data(), bytes.data(), count, plate);
        // The plate comes back as an amount of ink, but 0 has to be dark, so 255 turns into 0.
        for (uint8_t& amount : bytes)
            amount = static_cast<uint8_t>(~amount);
    } else if (type == kGreyPrint) {
        std::ranges::transform(pixels, bytes.begin(), [](uint32_t pixel) { return pixel_luminance(pixel) / 100; });
    } else if (printing_pcp || !colorconvertRGB(pixels.data(), bytes.data(), count)) {
        if (printing_pcp) colorconvert(pixels.data(), pixels.data(), count);
        // The highest byte goes first: four components start at shift 24, three at 16, so
        // 0x00102030 becomes 16, 32, 48.
        const int first = 8 * (components() - 1);
        uint8_t* out = bytes.data();
        for (const uint32_t pixel : pixels)
            for (int shift = first; shift >= 0; shift -= 8)
                *out++ = static_cast<uint8_t>(pixel >> shift);
    }
}

// --- Shapes

void print_shape(IPSWriter& writer, const shape& item, double scale, const PageInk& ink) {
    // postscript_text drops control characters, so a line end in the name can't close the comment
    // and let the rest run as PostScript.
    if (item.name[0]) writer.PS("% " + postscript_text(TextOf(item.name)) + "\r");
    writer.PS("bs\r");
    output_ps_path(writer, item, scale);
    // The children's outlines join the same path before it is painted, so they can cut holes in
    // it, and they take the parent's fill and stroke.
    for (const shape* child : listed<const shape>(item.children))
        output_ps_path(writer, *child, scale);
    paint_ps_path(writer, item, scale, ink);
    writer.PS("es\r");
}

void print_shape_group(IPSWriter& writer, const cruiser& item, double scale, const PageInk& ink) {
    if (item.kind == CruiserKind::Shape) print_shape(writer, static_cast<const shape&>(item), scale, ink);
    if (item.kind != CruiserKind::Group) return;
    for (const cruiser* member : listed<const cruiser>(static_cast<const cruiser_group&>(item).children))
        print_shape_group(writer, *member, scale, ink);
}

// --- Plates

void set_postscript_screen(IPSWriter& writer, const screen& halftones, int plate) {
    if (const Handle spot = GetResource('SCRE', -1)) {
        post_string(writer, PostString::SpotStart, ' ');
        send_resource(writer, spot);
        post_string(writer, PostString::SpotEnd);
    }
    // The plate must be 0 to 3. A frequency counted by the centimetre is turned to inches: 24
    // becomes 60.96.
    const auto [frequency, angle] = halftones.plates[plate];
    post_string(writer, PostString::Screen, frequency * (halftones.per_centimetre ? 2.54 : 1), double{angle}, ' ');
}

// Paints in layers: the long cross and the circle first, then a short cross over them in
// MarkPaper. With w of 27 the long lines reach 13.5 from the centre and the short ones 5.4.
void register_mark(IPSWriter& writer, double x, double y, double w, double h) {
    const auto cross = [&](double share) {
        post_string(writer, PostString::Line, x - share * w, y, x + share * w, y);
        post_string(writer, PostString::Line, x, y - share * h, x, y + share * h);
    };
    post_string(writer, PostString::MarkStart);
    post_string(writer, PostString::MarkInk);
    cross(0.5);
    post_string(writer, PostString::Circle, x, y, 0.2 * w);
    post_string(writer, PostString::MarkPaper);
    cross(0.2);
    post_string(writer, PostString::MarkInk);
}

void swop_bar(IPSWriter& writer, int plate, double x, double y, double cw, double ch, std::string_view document) {
    constexpr int kCells = 6;
    constexpr double kWedge[kCells] = {0, 0, 0.95, 0.75, 0.5, 0.25};
    // Greys of three inks in three mixtures, and one of black; 0 for none.
    constexpr double kPatches[4][4] = {{0.5, 0.5, 0.55}, {0.5, 0.5, 0.45}, {0.5, 0.4, 0.35}, {0, 0, 0, 0.5}};
    // Each plate has its own group of six cells: with cw of 13.5 the groups begin 81 apart and the
    // four take 324.
    const auto group = [&](int number) { return x + kCells * cw * number; };

    post_string(writer, PostString::CellWidth, cw);
    post_string(writer, PostString::CellHeight, ch);
    post_string(writer, PostString::DefineCell);
    post_string(writer, PostString::DefinePatch);
    for (int i = 0; i < kCells; ++i)
        post_string(writer, PostString::Cell, kWedge[i], group(plate) + i * cw, y);
    post_string(writer, PostString::DefineLabel);
    post_string(writer, PostString::BarFont);
    post_string(writer, PostString::PlateLabelPlace, group(plate) + 0.2 * cw, y - 0.7 * ch);
    post_string(writer, after(PostString::FirstPlateLabel, plate));
    // Rows of kPatches are plates and columns are groups, so a mixture comes together only when
    // the plates print over each other: the third group gets 0.55 of cyan, 0.45 of magenta and
    // 0.35 of yellow.
    for (int i = 0; i < 4; ++i)
        if (kPatches[plate][i] > 0) post_string(writer, PostString::Patch, kPatches[plate][i], group(i), y - ch);
    for (const int i : {1, 3})
        post_string(writer, PostString::Tick, group(i), y - 2 * ch);
    for (int i = 0; i < 4; ++i)
        post_string(writer, after(PostString::FirstGroupLabel, i), group(i) + 0.2 * cw, y - 2.7 * ch);

    uint32_t now = 0;
    GetDateTime(&now);
    Str255 date, time;
    DateString(now, shortDate, date, nullptr);
    TimeString(now, true, time, nullptr);
    post_string(writer, PostString::JobPlace, x + 0.2 * cw, y + 0.3 * ch);
    post_string(writer, PostString::Job, postscript_label(document).c_str(),
                postscript_label(UTF8FromPascal(date)).c_str(), postscript_label(UTF8FromPascal(time)).c_str(),
                get_post_string(after(PostString::FirstPlateName, plate)).c_str());
}

// Solves x = c + 4 * kGain * c * (1 - c) for the coverage c, taking the smaller root, which runs
// from 0 to 1 as x does: 0.65 gives (1.6 - 1) / 1.2 = 0.5. Beyond about 1.067 there is no real
// root.
double invert_dot_gain(double x) {
    constexpr double kGain = 0.15; // at half coverage
    constexpr double a = 4 * kGain + 1;
    return (a - std::sqrt(a * a - 16 * kGain * x)) / (8 * kGain);
}

// Turns each level into coverage with the gamma, takes the gain out and turns the rest back into a
// rounded level; 0 stays 0 and 255 stays 255. The clamp catches the half added for rounding.
std::array<uint8_t, 256> build_translate_table() {
    constexpr float kGamma = 1.8f;
    std::array<uint8_t, 256> table;
    double level = 0;
    for (uint8_t& entry : table) {
        entry = static_cast<uint8_t>(
            std::clamp((1 - invert_dot_gain(1 - std::pow(level, kGamma))) * 255 + 0.5, 0.0, 255.0));
        level += 0.00392156862745098;
    }
    return table;
}
