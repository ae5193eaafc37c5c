// Writes the current document's shapes and groups as an EPS file.
#include "Platform/Basics/Text.h"
#include "Source/FileIO/Backups.h"
#include "Source/FileIO/Eps/EpsPlugin.h"

#include <algorithm>

namespace FileFormatAI {

namespace {

constexpr Fixed kOne = 1 << 16;

// The inks stand for the program's own colours, so they are painted as these and not as a printer's. The later
// definitions keep fill and stroke colours apart, and paint the paths of a compound together at its end.
constexpr std::string_view kProlog = R"(%AI5_FileFormat 1.1
%%EndComments
/b {gsave fill grestore} bind def
/c {curveto} bind def
/f {fill} bind def
/h {closepath} bind def
/i {setflat} bind def
/J {setlinecap} bind def
/j {setlinejoin} bind def
/k {setcmykcolor} bind def
/K {setcmykcolor} bind def
/l {lineto} bind def
/m {moveto} bind def
/M {setmiterlimit} bind def
/n {newpath} bind def
/q {} bind def
/Q {} bind def
/S {stroke} bind def
/u {} bind def
/U {} bind def
/w {setlinewidth} bind def
/W {setclip} bind def
/W {clip} bind def
/L {l} def /C {c} def
/v {currentpoint 6 2 roll c} def /V {v} def
/y {2 copy c} def /Y {y} def
/_inks {/_k exch def 3 {_k add 1 exch sub dup 0 lt {pop 0} if 3 1 roll} repeat setrgbcolor} def
/k {[ 5 1 roll /_inks cvx ] cvx /_fillcolor exch def} def
/K {[ 5 1 roll /_inks cvx ] cvx /_strokecolor exch def} def
/g {[ exch /setgray cvx ] cvx /_fillcolor exch def} def
/G {[ exch /setgray cvx ] cvx /_strokecolor exch def} def
/_compound false def
/_paint {_compound {/_last exch def} {exec} ifelse} def
/_fill {_fillcolor _compound {eofill} {fill} ifelse} def
/F {{_fill} _paint} def /f {h F} def
/S {{_strokecolor stroke} _paint} def /s {h S} def
/B {{gsave _fill grestore _strokecolor stroke} _paint} def /b {h B} def
/N {{newpath} _paint} def /n {N} def
/*u {/_compound true def /_last {} def} def
/*U {_last /_compound false def} def
%%EndProlog

%%BeginSetup
2 M
%%EndSetup
%% start of Umbrane Shapes data)";

// Write puts the header, prolog and starting state into `text`; then write_one_object walks down
// the groups to write_simple_art, which writes a single path. Colours and line settings are
// written only when they differ from `current`, so the text and `current` must change together.
class Writer {
public:
    AIErr Write(AIArtHandle root, std::string title);
    std::string text;

private:
    void Line(std::string_view line) { (text += line) += '\r'; }
    void Line(std::initializer_list<Fixed> numbers, char name);
    void write_color(const AIColor& colour, bool stroke);
    void write_new_stroke(const AIStroke& stroke, const AIStroke* before);
    void write_segment(const AIPathSegment& before, const AIPathSegment& segment);
    AIErr write_simple_art(AIArtHandle art, const AIPathStyle& style);
    AIErr write_one_object(AIArtHandle art, bool top_level);

    AIPathStyle current; // what the file has said so far
    size_t written = 0, total = sMatchingArt->GetMatchingArt().size();
};

void Writer::Line(std::initializer_list<Fixed> numbers, char name) {
    for (const Fixed number : numbers)
        text += Fixed2Alpha(number) + " ";
    Line({&name, 1});
}

void Writer::write_color(const AIColor& colour, bool stroke) {
    // A grey is written as lightness and not as ink: 0.75 black becomes `.25 g`.
    const auto [cyan, magenta, yellow, black] = colour.inks;
    colour.grey ? Line({kOne - black}, stroke ? 'G' : 'g') : Line({cyan, magenta, yellow, black}, stroke ? 'K' : 'k');
}

// Without `before`, each setting is written. The colour follows even when only the width differs.
void Writer::write_new_stroke(const AIStroke& stroke, const AIStroke* before) {
    if (!before || before->join != stroke.join) Line({stroke.join * kOne}, 'j');
    if (!before || before->cap != stroke.cap) Line({stroke.cap * kOne}, 'J');
    if (!before || before->width != stroke.width) Line({stroke.width}, 'w');
    // PostScript refuses a miter limit below one.
    if (!before || before->miter_limit != stroke.miter_limit) Line({std::max(stroke.miter_limit, kOne)}, 'M');
    write_color(stroke.color, true);
}

// `before` gives the outgoing handle, `segment` the incoming one and the end. `v` and `y` leave
// out a handle that lies on the anchor left or reached.
void Writer::write_segment(const AIPathSegment& before, const AIPathSegment& segment) {
    const AIFixedPoint out = before.out, in = segment.in, to = segment.anchor;
    // A capital marks a corner at the anchor reached; the prolog draws both forms alike.
    const auto name = [&](char smooth) { return segment.corner ? static_cast<char>(smooth - 'a' + 'A') : smooth; };
    if (in == to && out == to)
        Line({to.x, to.y}, name('l'));
    else if (in == to)
        Line({out.x, out.y, to.x, to.y}, name('y'));
    else if (out == before.anchor)
        Line({in.x, in.y, to.x, to.y}, name('v'));
    else
        Line({out.x, out.y, in.x, in.y, to.x, to.y}, name('c'));
}

AIErr Writer::write_simple_art(AIArtHandle art, const AIPathStyle& style) {
    if (sUser->Cancel()) return kAIStopped;
    const auto [segments, closed] = sPath->GetPath(art);
    // An empty path writes nothing, as segments[0] below needs one.
    if (segments.empty()) return 0;
    if (style.fill_paint && style.fill != current.fill) write_color(current.fill = style.fill, false);
    if (style.stroke_paint && style.stroke != current.stroke) {
        write_new_stroke(style.stroke, &current.stroke);
        current.stroke = style.stroke;
    }
    Line({segments[0].anchor.x, segments[0].anchor.y}, 'm');
    // A closed path takes one step more, and the remainder leads it back: with three segments i
    // runs through 1, 2 and 3, and 3 % 3 is the first.
    for (size_t i = 1; i < segments.size() + closed; ++i)
        write_segment(segments[i - 1], segments[i % segments.size()]);
    // The index is 2 for a fill plus 1 for a stroke: a closed path with both gives 3, `b`, and an
    // open one with only a fill gives 2, `F`.
    Line({}, (closed ? "nsfb" : "NSFB")[2 * style.fill_paint + style.stroke_paint]);
    sUser->UpdateProgress(std::min(++written, total), total);
    return 0;
}

AIErr Writer::write_one_object(AIArtHandle art, bool top_level) {
    const AIArtType type = sArt->GetArtType(art);
    const AIPathStyle style = sPathStyle->GetPathStyle(art);
    const bool compound = type == AIArtType::compoundPath || (type == AIArtType::path && style.even_odd);
    if (type == AIArtType::path && !compound) return write_simple_art(art, style);
    const bool clipped = !compound && sGroup->GetGroupClipped(art);
    // The root stands for the whole file, so it gets no begin or end.
    if (!top_level) Line(compound ? "*u" : clipped ? "q" : "u");
    // Members of a compound are written with the compound's style and not their own, since the
    // prolog paints them together by the last painting operator.
    for (const AIArtHandle member : sArt->GetArtMembers(art))
        if (const AIErr error = compound ? write_simple_art(member, style) : write_one_object(member, false))
            return error;
    if (!top_level) Line(compound ? "*U" : clipped ? "Q" : "U");
    return 0;
}

AIErr Writer::Write(AIArtHandle root, std::string title) {
    std::ranges::replace_if(
        title, [](unsigned char c) { return c < ' '; }, ' '); // it stays within its comment
    const AIFixedRect box = sArt->GetArtBounds(root);
    Line("%!PS-Adobe-2.0 EPSF-1.2");
    Line("%%Creator: Umbrane 7");
    Line("%%Title: " + title);
    Line("%%BoundingBox: " + Fixed2Alpha(box.left) + " " + Fixed2Alpha(box.bottom) + " " + Fixed2Alpha(box.right) +
         " " + Fixed2Alpha(box.top));
    Line(kProlog);
    // The prolog's line feeds become returns, like the endings that Line writes.
    std::ranges::replace(text, '\n', '\r');
    // States the starting values of `current` outright, so that later comparisons with it hold for
    // the file too.
    write_color(current.fill, false);
    write_new_stroke(current.stroke, nullptr);
    // After an error the text is still finished, but export_to_EPSF does not save it.
    const AIErr error = write_one_object(root, true);
    Line("% end of Umbrane Shapes data");
    Line("%%Trailer");
    return error;
}

} // namespace

std::string Fixed2Alpha(Fixed value) {
    constexpr int kRounding = 3, kPlaces = 10000;
    // Three units of 1/65536 are just under half of 0.0001, so cutting off after four places
    // rounds. 0.25 is 16384; with 3 added, 16387 * 10000 / 65536 is 2500, which becomes `.25`.
    const int64_t size = std::abs(int64_t{value}) + kRounding;
    // Adding 10000 and dropping the first digit keeps leading zeros: 500 becomes `0500`.
    std::string fraction = "." + std::to_string(kPlaces + size % kOne * kPlaces / kOne).substr(1);
    // The point goes too when only zeros follow it, so whole numbers have none. Zero comes out
    // empty, which the return below turns into `0`, without a minus.
    fraction.erase(fraction.find_last_not_of(".0") + 1);
    const std::string digits = (size >= kOne ? std::to_string(size / kOne) : "") + fraction;
    return digits.empty() ? "0" : value < 0 ? "-" + digits : digits;
}

AIErr export_to_EPSF(const FSSpec& spec) {
    const AIArtHandle root = sLayer->GetFirstArtOfLayer();
    if (!root) return kAINoDocument;
    Writer writer;
    // The text must be complete before the file is touched, so a cancel does not reach the disk.
    if (const AIErr error = writer.Write(root, std::string(TextOf(spec.name)))) return error;
    if (write_file_of_user(PathFromSpec(spec), writer.text) != noErr) return kNotWritable;
    FInfo info;
    info.fdType = 'EPSF', info.fdCreator = 'QQZZ';
    FSpSetFInfo(&spec, &info);
    return 0;
}

} // namespace FileFormatAI
