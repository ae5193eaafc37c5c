// Reads the paths, colours and groups that drawing programs write into EPS files. No PostScript is run: a fixed set of
// operators is known, and everything else is passed over.
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/FileIO/Eps/EpsGradients.h"
#include "Source/FileIO/Eps/EpsPlugin.h"

#include <algorithm>

namespace FileFormatAI {

namespace {

// One in Fixed, which has 16 bits after the point.
constexpr Fixed kOne = 1 << 16;
constexpr size_t kMostNumbers = 32, kMostGroups = 60, kMostSpots = 1000;
constexpr int kAny = -1;

// The sum is taken in 64 bits, since two Fixed values can overflow 32. With both ends held to
// 16383, the widest difference is 32766, which a Fixed still holds.
Fixed Moved(Fixed place, Fixed by) {
    constexpr int64_t kFarthest = int64_t{16383} * kOne; // differences of places fit too
    return static_cast<Fixed>(std::clamp(int64_t{place} + by, -kFarthest, kFarthest));
}

// Read fetches lines, ScanLine cuts them into operands and words, and Operate looks each word up
// in kOperators and runs it on `numbers`. Step collects segments in `path`; ForgetPath hands them
// to the host's `art` and lists the pair in `unpainted`, where Paint finds it. A value in `error`
// ends the reading.
class Reader {
public:
    Reader(std::string_view text, const std::string& name) : lines{text}, name(name) {
        style.fill = style.stroke.color = {.inks = {kOne, kOne, kOne, 0}};
    }
    AIErr Read();

private:
    // As large as the file says the drawing is, and as it turns out.
    struct Extent {
        void Add(AIFixedPoint p) {
            least = {std::min(least.x, p.x), std::min(least.y, p.y)};
            most = {std::max(most.x, p.x), std::max(most.y, p.y)};
        }
        bool Meets(const Extent& other) const {
            return least.x <= other.most.x && least.y <= other.most.y && most.x >= other.least.x &&
                   most.y >= other.least.y;
        }
        AIFixedPoint least{INT32_MAX, INT32_MAX}, most{INT32_MIN, INT32_MIN};
    };
    struct Operator {
        std::string_view names; // with a blank on both sides of each
        int count;              // of the numbers without which it does nothing
        void (*run)(Reader&);
        bool needs_box = true;
    };
    static const Operator kOperators[];
    enum class Ending { asItIs, open, closed };
    struct Drawn {
        AIArtHandle art;
        AIPath path;
    };

    void ScanLine(std::string_view line);
    bool PushOperands(std::string_view& line);
    void Comment(std::string_view line);
    void ReadSpots(std::string_view line);
    void Operate();

    AIFixedPoint Place(size_t first) const {
        return {Moved(numbers[first], offset.x), Moved(numbers[first + 1], offset.y)};
    }
    AIColor Inks(Fixed strength = kOne) const;
    AIColor Lights() const;
    AIArtHandle Group() const { return groups.empty() ? nullptr : groups.back(); }
    void Step(AIFixedPoint out, AIFixedPoint next_in, AIFixedPoint next);
    void Close();
    void Paint(bool fill, bool stroke, Ending ending, bool may_blend);
    void FillTogether(const std::vector<Drawn>& paths);
    void ForgetPath();
    void DisposePath();
    void BeginGroup(AIArtType type);
    void EndGroup();
    void BeginBlend();
    void SetLine(int& setting) {
        error = numbers[0] < 0 || numbers[0] >= 3 * kOne ? kBadLineSetting : 0;
        if (!error) setting = numbers[0] / kOne;
    }
    void SetColour(bool fill, bool stroke, const AIColor& colour);
    void SetSpotColour();

    LineSource lines;
    const std::string& name;
    AIErr error = 0;
    // Until setup_ended, words are not run as operators. While in_text, paths and groups are
    // passed over, though painting operators still set the style.
    bool setup_ended = false, box_seen = false, has_spots = false, in_text = false, in_blend = false;
    bool has_drawn = false, passes_over = false;
    std::optional<bool> flat_blends; // the user's answer
    AIFixedPoint offset;
    Extent box, drawn;

    // The operands of the word being read. PushOperands empties this first, so operands must stand
    // on the same line as their operator.
    std::vector<Fixed> numbers;
    std::string word, last_string;
    std::vector<AIArtHandle> groups;
    AIArtHandle art = nullptr; // gets `path` when that has ended
    AIPath path;
    std::vector<Drawn> unpainted; // the paths since the last one that was painted
    // Where the last step ended, and the handle by which it came in. Both wait here because a
    // segment also needs its outgoing handle, which only the next line or curve tells.
    AIFixedPoint point, incoming;
    bool starts_path = true; // the next line or curve
    AIPathStyle style;
    std::vector<AIColor> spots;
    Gradients gradients;
    const Gradient* gradient = nullptr;
};

// Small n, f, s and b close the path before painting; the capitals leave it open. Curves with four
// numbers take the missing handle from the point left (v) or the point reached (y). Counts must
// match exactly unless they are kAny, so `u` with a number in front does nothing.
const Reader::Operator Reader::kOperators[] = {
    {" m moveto ", 2, [](Reader& r) { r.point = r.incoming = r.Place(0), r.starts_path = true; }},
    {" C c curveto ", 6, [](Reader& r) { r.Step(r.Place(0), r.Place(2), r.Place(4)); }},
    {" V v ", 4, [](Reader& r) { r.Step(r.point, r.Place(0), r.Place(2)); }},
    {" Y y ", 4, [](Reader& r) { r.Step(r.Place(0), r.Place(2), r.Place(2)); }},
    {" L l lineto ", 2, [](Reader& r) { r.Step(r.point, r.Place(0), r.Place(0)); }},
    {" h closepath ", kAny, [](Reader& r) { r.Close(); }},
    {" n ", kAny, [](Reader& r) { r.Paint(false, false, Ending::closed, true); }},
    {" N ", kAny, [](Reader& r) { r.Paint(false, false, Ending::open, true); }},
    {" newpath ", kAny, [](Reader& r) { r.style.fill_paint = r.style.stroke_paint = false; }},
    {" f fill eofill ", kAny, [](Reader& r) { r.Paint(true, false, Ending::closed, true); }},
    {" F ", kAny, [](Reader& r) { r.Paint(true, false, Ending::open, true); }},
    {" s ", kAny, [](Reader& r) { r.Paint(false, true, Ending::closed, false); }},
    {" S stroke ", kAny, [](Reader& r) { r.Paint(false, true, Ending::open, false); }},
    {" b ", kAny, [](Reader& r) { r.Paint(true, true, Ending::closed, false); }},
    {" B ", kAny, [](Reader& r) { r.Paint(true, true, Ending::open, false); }},
    {" W ", kAny, [](Reader& r) { r.Paint(false, false, Ending::asItIs, false); }},
    {" i setflat ", kAny, [](Reader&) {}},
    {" gsave grestore translate scale rotate concat cm arc arcn arct rmoveto rlineto rcurveto rectfill re image show ",
     kAny, [](Reader& r) { r.passes_over = true; }, false},
    {" j setlinejoin ", 1, [](Reader& r) { r.SetLine(r.style.stroke.join); }},
    {" J setlinecap ", 1, [](Reader& r) { r.SetLine(r.style.stroke.cap); }},
    {" w setlinewidth ", 1,
     [](Reader& r) { r.error = (r.style.stroke.width = r.numbers[0]) < 0 ? kBadLineSetting : 0; }},
    {" M setmiterlimit ", 1, [](Reader& r) { r.style.stroke.miter_limit = r.numbers[0]; }},
    {" g ", 1,
     [](Reader& r) {
         // Grey 1 is white, so the black ink is the rest: `0.25 g` gives 0.75 black. Unlike
         // setgray and k, this leaves fill_paint and stroke_paint alone.
         r.style.fill = {true, {0, 0, 0, kOne - r.numbers[0]}};
     }},
    {" G ", 1,
     [](Reader& r) {
         r.style.stroke.color = {true, {0, 0, 0, kOne - r.numbers[0]}};
     }},
    {" setgray ", 1,
     [](Reader& r) {
         r.SetColour(true, true, {true, {0, 0, 0, kOne - r.numbers[0]}});
     }},
    {" setrgbcolor ", 3, [](Reader& r) { r.SetColour(true, true, r.Lights()); }},
    {" k ", 4, [](Reader& r) { r.SetColour(true, false, r.Inks()); }},
    {" K ", 4, [](Reader& r) { r.SetColour(false, true, r.Inks()); }},
    {" x ", 6, [](Reader& r) { r.SetColour(true, false, r.Inks(kOne - r.numbers[5])); }},
    {" X ", 6, [](Reader& r) { r.SetColour(false, true, r.Inks(kOne - r.numbers[5])); }},
    {" setcmykcolor LScmyk ", 4, [](Reader& r) { r.SetColour(true, true, r.Inks()); }},
    {" setcolor ", kAny, [](Reader& r) { r.SetSpotColour(); }, false},
    {" q u ", 0, [](Reader& r) { r.BeginGroup(AIArtType::group); }, false},
    {" *u ", 0, [](Reader& r) { r.BeginGroup(AIArtType::compoundPath); }, false},
    {" Q U *U ", 0, [](Reader& r) { r.EndGroup(); }, false},
    {" To ", kAny, [](Reader& r) { r.in_text |= !r.numbers.empty(); }, false},
    {" TO ", kAny, [](Reader& r) { r.in_text = false; }, false},
    {" Bb ", kAny, [](Reader& r) { r.BeginBlend(); }, false},
    {" Bg ", kAny,
     [](Reader& r) { r.gradient = r.gradients.contains(r.last_string) ? &r.gradients[r.last_string] : nullptr; },
     false},
};

AIErr Reader::Read() {
    const size_t total = lines.rest.size();
    BeginGroup(AIArtType::group);
    const AIArtHandle all = Group();
    if (!error) sPathStyle->SetPathStyle(all, {.name = name});
    for (std::string_view line; !error && lines.get_line(line);) {
        sUser->UpdateProgress(total - lines.rest.size(), total);
        if (sUser->Cancel()) return ForgetPath(), kAIStopped;
        ScanLine(line);
    }
    // The last path may lack a painting operator. This call can set `error`, so it comes before
    // the tests below.
    ForgetPath();
    // Some programs give the usual words a meaning of their own, and other measures.
    if (has_drawn && !error && !drawn.Meets(box)) return sArt->DisposeArt(all), kOtherPostScript;
    constexpr int16_t kLooksOtherwise = 779;
    if (passes_over && has_drawn && !error) note_alert(kLooksOtherwise);
    return lines.too_long ? kLineTooLong : error || has_drawn ? error : kNoShapes;
}

// Numbers and strings, which count as zeros. False when a string does not end on the line.
bool Reader::PushOperands(std::string_view& line) {
    numbers.clear();
    for (;;) {
        std::ranges::copy(get_numbers(line), std::back_inserter(numbers));
        if (!take(line, "(")) return true;
        const size_t end = line.find(')');
        if (end == line.npos) return false;
        last_string = line.substr(0, end);
        line.remove_prefix(end + 1);
        // A one-letter painting name as a string before ` *`, as in `(N) *`, marks the path before
        // it as a guide, which is thrown away and not painted.
        const bool is_guide = end == 1 && last_string.find_first_of("fFsSnN") == 0 && line.starts_with(" *");
        if (is_guide) DisposePath();
        // The zero keeps later numbers in their places: in `0 1 1 0 (Red) 0.25 x` the tint is
        // numbers[5], and the count is the six that the table asks for.
        numbers.push_back(0);
    }
}

void Reader::ScanLine(std::string_view line) {
    while (!error && PushOperands(line) && !line.empty()) {
        if (take(line, "%")) return Comment(line);
        // A definition, or anything before the setup ends, is skipped to the end of the line. The
        // one exception is the table named SPOTS, when has_spots is set.
        if (take(line, "/") || !setup_ended)
            return has_spots && getid(line, true) == "SPOTS" ? ReadSpots(line) : void();
        if (std::string_view("[]{}<>").find(line[0]) != line.npos) {
            const bool ends_array = line[0] == ']';
            line.remove_prefix(1);
            skwhit(line);
            // Going on to the next turn drops the numbers inside the brackets. Only before
            // setcolor are they kept, as SetSpotColour takes the array for its operands.
            if (!has_spots || !ends_array || !line.starts_with("setcolor")) continue;
        }
        if ((word = getid(line, false)).empty()) return;
        Operate();
    }
}

void Reader::Operate() {
    // The blanks keep a word from matching inside a longer one: ` c ` is not found in ` closepath
    // `.
    const std::string key = " " + word + " ";
    const auto found =
        std::ranges::find_if(kOperators, [&](const Operator& o) { return o.names.find(key) != key.npos; });
    if (found == std::end(kOperators)) return;
    if (found->needs_box && !box_seen)
        error = kBoxMissing;
    else if (numbers.size() > kMostNumbers)
        error = kTooComplex;
    else if (found->count == kAny || found->count == std::ssize(numbers))
        found->run(*this);
}

void Reader::Comment(std::string_view line) {
    if (!take(line, "%"))
        return getid(line, false) == "AI5_BeginGradient" ? checkSetGradient(line, lines, gradients) : void();
    const std::string keyword = getid(line, true);
    line.remove_prefix(!line.empty());
    skwhit(line);
    if (keyword == "ENDSETUP") {
        setup_ended = true;
    } else if (keyword == "BOUNDINGBOX") {
        const std::vector<Fixed> sides = get_numbers(line);
        AIFixedPoint centre;
        // `(atend)` puts the box at the end of the file, which is too late, as places need the
        // offset from the first moveto on. get_numbers stops at the bracket, so the word is still
        // there to be tested.
        if ((error = line.starts_with("(atend)") ? kOtherPostScript
                     : sides.size() < 4          ? kBadBox
                                                 : sDocumentView->GetDocumentViewCenter(&centre)))
            return;
        offset = {centre.x - Halfway(sides[0], sides[2]), centre.y - Halfway(sides[1], sides[3])};
        for (const size_t corner : {0, 2})
            box.Add({Moved(sides[corner], offset.x), Moved(sides[corner + 1], offset.y)});
        box_seen = true;
    } else if (keyword == "CREATOR") {
        const std::string creator = getid(line, true);
        has_spots = creator == "FREEHAND";
        setup_ended |= creator == "LETRASTUDIO" || creator == "COLORSTUDIO";
    } else if (keyword == "DOCUMENTDATA" && getid(line, true) != "ASCII") {
        error = kOtherPostScript;
    }
}

// The table runs from `[` to a line that begins with `]`, one colour a line. Lines without four
// numbers are passed over and take up no index. The lines come from the same source, so Read goes
// on after the table.
void Reader::ReadSpots(std::string_view line) {
    const size_t start = line.find('[');
    if (start == line.npos) return;
    line.remove_prefix(start + 1);
    do {
        skwhit(line);
        if (line.starts_with(']')) return;
        numbers = get_numbers(line);
        if (numbers.size() == 4 && spots.size() < kMostSpots) spots.push_back(Inks());
    } while (lines.get_line(line));
}

// Needs at least four numbers. A strength below one thins the inks alike: x passes one minus its
// tint, so 0.25 leaves three quarters of each.
AIColor Reader::Inks(Fixed strength) const {
    AIColor colour;
    std::ranges::transform(std::span(numbers).first(4), colour.inks.begin(),
                           [&](Fixed ink) { return Times(ink, strength); });
    return colour;
}

// Red, green and blue, as inks that give the same.
AIColor Reader::Lights() const {
    const auto ink = [&](size_t light) { return kOne - std::clamp(numbers[light], 0, kOne); };
    return {.inks = {ink(0), ink(1), ink(2), 0}};
}

void Reader::SetColour(bool fill, bool stroke, const AIColor& colour) {
    // The flags are assigned inside the conditions, so they change even when no colour does. Thus
    // k, which sets only the fill, turns stroke_paint off until a painting operator sets both.
    if ((style.fill_paint = fill)) style.fill = colour;
    if ((style.stroke_paint = stroke)) style.stroke.color = colour;
}

void Reader::SetSpotColour() {
    if (!has_spots) return;
    if (!box_seen) return void(error = kBoxMissing);
    if (numbers.size() == 4) SetColour(true, true, Inks());
    if (numbers.size() != 2) return;
    // The whole part of the second number counts from zero, so 2 picks the third colour. A
    // negative one becomes a huge index and fails the test below.
    const auto index = static_cast<size_t>(numbers[1] >> 16);
    index < spots.size() ? SetColour(true, true, spots[index]) : void(error = kTooComplex);
}

// A segment stands for the point that a line or curve leaves.
void Reader::Step(AIFixedPoint out, AIFixedPoint next_in, AIFixedPoint next) {
    // A moveto alone makes no art; the first line or curve after it does. The path before it is
    // ended first and waits in `unpainted`.
    if (starts_path && !in_text) {
        ForgetPath();
        if (error || (error = sArt->NewArt(AIArtType::path, Group(), &art))) return;
        sPathStyle->SetPathStyle(art, style);
        has_drawn = true;
    }
    if (!art) return;
    drawn.Add(point), drawn.Add(next);
    // With no offset, `0 0 m 10 0 L 10 10 L S` stores (0, 0) and (10, 0) here, each as it is left;
    // Paint adds (10, 10).
    if (!in_text) path.segments.push_back({point, incoming, out, word[0] < 'a'});
    incoming = next_in, point = next, starts_path = false;
}

void Reader::Close() {
    // Setting `closed` in the test makes a second call do nothing, as when s follows h. While
    // there is art, `path` has at least one segment, so front() may be used below.
    if (!art || in_text || std::exchange(path.closed, true)) return;
    // A path that has come back to its start gets no second anchor there; the last handle goes to
    // the first segment. `0 0 m 10 0 L 10 10 L 0 0 L s` ends with three segments.
    if (point == path.segments.front().anchor)
        path.segments.front().in = incoming;
    else
        path.segments.push_back({point, incoming, point, true}); // a straight line leads back
}

void Reader::Paint(bool fill, bool stroke, Ending ending, bool may_blend) {
    style.fill_paint = fill, style.stroke_paint = stroke;
    style.even_odd = word == "eofill";
    if (in_text) return;
    // in_blend is spent by the first operator that may blend, with a path or without. Since
    // may_blend is tested first, a stroke leaves it set.
    const bool blends = may_blend && std::exchange(in_blend, false) && gradient;
    const AIArtHandle painted = art;
    if (!painted) return;
    if (ending == Ending::closed) Close();
    // The last point has not been left yet, so it is stored here. After another moveto `point`
    // belongs elsewhere, hence the test of starts_path.
    if (ending == Ending::open && !path.closed && !starts_path) path.segments.push_back({point, incoming, point});
    // This puts the path itself into `unpainted` too, so `together` holds one entry for a single
    // path and more when earlier ones await painting.
    ForgetPath();
    const std::vector<Drawn> together = std::exchange(unpainted, {});
    if (error) return;
    if (fill && together.size() > 1) return FillTogether(together);
    for (const Drawn& drawn : together)
        if (drawn.art != painted) sPathStyle->SetPathStyle(drawn.art, style);
    // flat_blends has a value here, since only BeginBlend sets in_blend, and it settles the
    // answer. A flat blend works with `style`, so it comes before SetPathStyle.
    if (blends && *flat_blends) blendGradient(*gradient, style);
    if (blends && !*flat_blends)
        error = makeGradients(*gradient, painted, Group());
    else
        sPathStyle->SetPathStyle(painted, style);
}

// Paths that are filled together have holes where they lie over each other.
void Reader::FillTogether(const std::vector<Drawn>& paths) {
    AIArtHandle whole = nullptr;
    if ((error = sArt->NewArt(AIArtType::compoundPath, Group(), &whole))) return;
    for (const Drawn& drawn : paths) {
        AIArtHandle part = nullptr;
        // The old art goes only after the host has taken its copy, so an error on the way loses no
        // path.
        if ((error = sArt->NewArt(AIArtType::path, whole, &part)) || (error = sPath->SetPath(part, drawn.path))) return;
        sPathStyle->SetPathStyle(part, style);
        sArt->DisposeArt(drawn.art);
    }
}

// Without art this does nothing, so it may be called again. Art whose path the host refuses is
// disposed of and does not reach `unpainted`.
void Reader::ForgetPath() {
    if (const AIErr refused = art ? sPath->SetPath(art, path) : 0) {
        error = refused;
        sArt->DisposeArt(art);
    } else if (art) {
        unpainted.push_back({art, path});
    }
    art = nullptr, path = {};
}

void Reader::DisposePath() { sArt->DisposeArt(std::exchange(art, nullptr)), path = {}; }

void Reader::BeginGroup(AIArtType type) {
    if (in_text) return;
    ForgetPath();
    // A fill must not join paths across the border of a group.
    unpainted.clear();
    AIArtHandle group = Group(); // what lies deeper than the host's groups go joins the innermost
    const AIErr refused = groups.size() < kMostGroups ? sArt->NewArt(type, Group(), &group) : kTooComplex;
    if (refused && refused != kAIBadParameter) error = refused;
    if (!refused && word == "q") sGroup->SetGroupClipped(group, true);
    // Pushed even when no new group was made, so that the matching end has something to pop.
    groups.push_back(group);
}

void Reader::EndGroup() {
    if (in_text) return;
    ForgetPath();
    unpainted.clear();
    groups.empty() ? void(error = kAIStopped) : groups.pop_back();
}

void Reader::BeginBlend() {
    constexpr int16_t kQuestion = 15372, kStepped = 1, kFlat = 2;
    in_blend = true;
    if (flat_blends) return;
    ParamTextUTF8(0, UTF8FromMacRoman(name));
    const int16_t answer = caution_alrt(kQuestion);
    flat_blends = answer == kFlat;
    if (answer != kStepped && answer != kFlat) DisposePath(), error = kAIStopped;
}

} // namespace

// The reader keeps a view of `text` and a reference to `name`, so both must outlive it; here it
// lives only within the call.
AIErr read_epsf(std::string_view text, const std::string& name) { return Reader(text, name).Read(); }

} // namespace FileFormatAI
