/*
 * Turns a document into a map of named facts and lists the names under which two such maps differ.
 * A constructor records the canvas or one item, and AddItem and AddItems call each other to go
 * down the tree, each level lengthening the name. Planes and masks go through a Digest, whose text
 * tells whether two of them are equal and whose amounts tell how far apart they are. A fact that
 * is absent counts as one with empty text, so the helpers return empty text for what isn't there.
 * Numbers are rounded before they become text, so that tiny deviations don't count as differences.
 */
#include "Tests/Stage/DocumentState.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/Overlays/Annotations.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Overlays/Rulers.h"
#include "Source/FileIO/ImageMaps.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Text/TextLayer.h"
#include "Source/WetMedia/Impasto.h"

namespace {

using Fact = DocumentState::Fact;
using Facts = std::map<std::string, Fact>;

// Masks for a cell of 32 bits. In a layer's colour plane a top byte of FF marks a cell without
// paint, and the lower three bytes hold the colour.
constexpr uint32_t kTopByte = 0xFF000000, kColour = 0x00FFFFFF, kAllBits = 0xFFFFFFFF;

// A space follows each number, the last one too, so that lists can be joined as they are:
// Listed(3, 4) gives "3 4 ". The fold needs at least one number.
template <typename... Numbers>
std::string Listed(Numbers... numbers) {
    return ((std::to_string(numbers) + " ") + ...);
}

std::string Listed(const Rect& r) { return Listed(r.left, r.top, r.right, r.bottom); }

// Values at places, summed up in any order.
class Digest {
public:
    // The amounts are measured from `blank`, byte by byte, so a cell that was never added weighs
    // as much as a blank one: nothing.
    explicit Digest(uint32_t blank) : blank_(blank) {}

    void Add(int x, int y, uint32_t value) {
        // Squares are 32 cells wide and high: x 70, y 40 lie in square 1 * 4096 + 2 = 4098.
        // Neighbours in a row mostly share a square, so the map is searched only when the square
        // changes. The test of count_ is for the first cell, whose square may be 0, the initial
        // value of square_, while sums_ is still null.
        if (const int square = (y >> 5) * 4096 + (x >> 5); square != square_ || !count_) {
            square_ = square;
            // A std::map doesn't move its elements when others are inserted, so this pointer stays
            // good.
            sums_ = squares_[square].data();
        }
        for (int byte = 0; byte < 4; ++byte)
            sums_[byte] += static_cast<int>(value >> 8 * byte & 255) - static_cast<int>(blank_ >> 8 * byte & 255);
        // The place takes the upper half and the value the lower. The casts to 16 bits keep a
        // negative place from spilling over its neighbour: an x of -1 becomes 65535.
        uint64_t mixed = (uint64_t{static_cast<uint16_t>(x)} << 48 | uint64_t{static_cast<uint16_t>(y)} << 32) | value;
        mixed *= 0x9E3779B97F4A7C15;
        // Unsigned addition wraps around and doesn't depend on order, so the same cells give the
        // same sum however they are visited.
        sum_ += (mixed ^ mixed >> 29) * 0xBF58476D1CE4E5B9;
        ++count_;
        // These tests are independent, not alternatives, because the first cell has to set all
        // four edges. Right and bottom lie one past the last cell.
        if (x < left_) left_ = x;
        if (x >= right_) right_ = x + 1;
        if (y < top_) top_ = y;
        if (y >= bottom_) bottom_ = y + 1;
    }
    Fact AsFact() const {
        // Without cells the edges still hold their initial values, so the fact stays empty, just
        // as for a plane that doesn't exist.
        if (!count_) return {};
        // The upper 24 bits of the sum are enough to tell planes apart and keep the lines short.
        Fact fact(Listed(count_) + "in " + Listed(left_, top_, right_, bottom_) + "sum " + Listed(sum_ >> 40));
        for (const auto& [square, sums] : squares_)
            for (int byte = 0; byte < 4; ++byte)
                fact.amounts[4 * square + byte] = sums[byte];
        return fact;
    }

private:
    uint32_t blank_;
    // By square, the sums of the four bytes, lowest byte first.
    std::map<int, std::array<int, 4>> squares_;
    int square_ = 0;
    int* sums_ = nullptr; // of that square
    uint64_t sum_ = 0, count_ = 0;
    int left_ = INT16_MAX, top_ = INT16_MAX, right_ = INT16_MIN, bottom_ = INT16_MIN;
};

// The `bits` of all cells whose `telling` bits are not `blank`.
Fact OfPlane(const picture& p, const picture_database& plane, uint32_t bits, uint32_t telling, uint32_t blank) {
    // Added values are cut to `bits`, so `blank` has to be given in the same bits for the amounts
    // to count from it.
    Digest digest(blank);
    const int width = p.width;
    std::vector<uint32_t> buffer(static_cast<size_t>(width));
    uint32_t* row = buffer.data();
    for (int y = 0; y < p.height; ++y) {
        // Rows are read in the plane's own coordinates; the offsets below turn them into places in
        // the document.
        plane->pb_get_extended(y, 0, width, row);
        for (int x = 0; x < width; ++x)
            if ((row[x] & telling) != blank) digest.Add(x + p.offset_h, y + p.offset_v, row[x] & bits);
    }
    return digest.AsFact();
}

// For planes without a marker bit: a cell is blank when it equals the plane's constant value. A
// missing plane and one that holds nothing but that value therefore give the same empty fact.
Fact OfPlane(const picture& p, const picture_database& plane) {
    return plane.valid() ? OfPlane(p, plane, kAllBits, kAllBits, plane->GetConstValue()) : Fact();
}

// `place` is where the mask lies and `page` what may be seen of it, both in the same coordinates.
// Values outside the page are left out, and so are those equal to `blank`.
Fact OfMask(const user_mask& mask, const Rect& place, const Rect& page, uint8_t blank) {
    Digest digest(blank);
    Rect shown;
    if (!SectRect(&place, &page, &shown)) return "";
    const int width = RectWidthOf(shown);
    std::vector<uint8_t> buffer(static_cast<size_t>(width));
    uint8_t* row = buffer.data();
    for (int y = shown.top; y < shown.bottom; ++y) {
        // The mask is read from its own corner: with a place that starts at 10 and a page that
        // starts at 0, column 10 is read as 0. `blank` has to fit what this read gives under
        // view_masked.
        mask.pixels->pb_get_mask_packed(y - place.top, shown.left - place.left, width, row, mask.view_masked);
        for (int x = 0; x < width; ++x)
            if (row[x] != blank) digest.Add(x + shown.left, y, row[x]);
    }
    return digest.AsFact();
}

// Paint that the layer doesn't know of: commands see only what lies within its bounds.
Fact BeyondBounds(const layer& l) {
    Digest digest(0);
    // The wet row starts as zeros and stays so when there is no digital wet plane, so the test
    // below needs no second case.
    std::vector<uint32_t> row(static_cast<size_t>(l.width)), wet(row.size());
    for (int y = 0; y < l.height; ++y) {
        l.color_plane->pb_get_extended(y, 0, l.width, row.data());
        if (l.digital_wet_plane.valid()) l.digital_wet_plane->pb_get_extended(y, 0, l.width, wet.data());
        for (size_t x = 0; x < row.size(); ++x) {
            // A Point holds the vertical coordinate first.
            const Point place{static_cast<int16_t>(y + l.offset_v),
                              static_cast<int16_t>(static_cast<int>(x) + l.offset_h)};
            // A cell counts when it has colour or wet paint. Its value is always 1, since only the
            // place matters here.
            if (((row[x] & kTopByte) != kTopByte || wet[x]) && !PtInRect(place, &l.bounds))
                digest.Add(place.h, place.v, 1);
        }
    }
    return digest.AsFact();
}

// Serves the canvas and layers alike; `name` ends with a space and keeps their facts apart.
void AddPicture(Facts& facts, const std::string& name, const picture& p) {
    facts[name + "depth"] = OfPlane(p, p.depth_plane);
    facts[name + "wet paint"] = OfPlane(p, p.wet_plane);
    facts[name + "digital wet paint"] = OfPlane(p, p.digital_wet_plane);
    int number = 0;
    for (const user_mask* channel : listed<const user_mask>(p.user_masks)) {
        // Channels are numbered from 1 in the order of the list, so a changed order shows as a
        // difference.
        const std::string own = name + "channel " + std::to_string(++number);
        facts[own] = UTF8FromPascal(channel->name) + " " + Listed(channel->color, channel->opacity);
        facts[own + " values"] = OfMask(*channel, p.whole(), p.whole(), 0);
    }
    for (const annotation* label : listed<const annotation>(p.annotations))
        facts[name + "annotations"].text +=
            UTF8FromPascal(label->label) + " " + Listed(label->source.h + p.offset_h, label->source.v + p.offset_v);
}

// Colours and methods are recorded only while the fill or stroke is in use; what an unused one
// still holds makes no difference.
void AddShape(Facts& facts, const std::string& name, const shape& s) {
    facts[name + "fill"] = s.is_filled() ? Listed(s.fill_color) : "";
    facts[name + "fill's method, opacity"] = s.is_filled() ? Listed(s.fill_method(), s.fill_opacity) : "";
    facts[name + "stroke"] = s.is_stroked() ? Listed(s.stroke_color, s.stroke_width, s.cap_join) : "";
    facts[name + "stroke's method, opacity"] = s.is_stroked() ? Listed(s.stroke_method(), s.stroke_opacity) : "";
    facts[name + "path"] = s.is_open() ? "open" : "closed";
    // To a sixteenth of a pixel: script texts keep two decimals.
    const auto place = [](const Fixed* p) { return Listed((p[0] + 0x800) >> 12, (p[1] + 0x800) >> 12); };
    for (int i = 0; i < s.n_points; ++i) {
        const control_point& point = reinterpret_cast<const control_point*>(*s.point_handle)[i];
        facts[name + "points"].text += place(point.point) + place(point.out_wing);
    }
    int number = 0;
    // Holes are shapes themselves and may have holes, giving names like "item 2 hole 1 path".
    for (const shape* hole : listed<const shape>(s.children))
        AddShape(facts, name + "hole " + std::to_string(++number) + " ", *hole);
}

void AddText(Facts& facts, const std::string& name, const CText& text) {
    // Thousandths, rounded to the nearest: 0.12345 becomes 123.
    const auto numbers = [](auto... values) { return Listed(std::lround(values * 1000.0)...); };
    const auto paint = [&](const TStandardProperties& part) {
        return Listed(part.colour, part.method, part.blur_method) + numbers(part.opacity, part.blur, part.direction);
    };
    const text_parameters& p = text.Parameters();
    facts[name + "text"] = text.GetText();
    facts[name + "font"] = p.font;
    facts[name + "place"] = numbers(p.centre.x, p.centre.y, p.angle, p.slant);
    facts[name + "setting"] = Listed(p.justification) + numbers(p.point_size, p.ratio, p.tracking, p.leading);
    facts[name + "body"] = paint(p.body);
    facts[name + "shadow"] = Listed(p.shadow_method) + paint(p.shadow) + numbers(p.shadow_offset.x, p.shadow_offset.y);
    // The mode, offset and angle come first; the loop appends three points for each piece of the
    // curve.
    facts[name + "curve"] = Listed(p.curve_mode) + numbers(p.text_offset, text.GetCurve().fAngle);
    for (const DTBezier& piece : text.GetCurve().fBeziers)
        for (const Vector2D point : {piece.fControl1, piece.fControl2, piece.fEnd})
            facts[name + "curve"].text += numbers(point.x, point.y);
}

// Declared ahead because AddItems and AddItem call each other.
void AddItem(Facts& facts, const std::string& path, const cruiser* item, const Rect& page);

// Items are numbered from the bottom.
void AddItems(Facts& facts, const std::string& prefix, const cruiser_group& group, const Rect& page) {
    // With the prefix "item 2." the first child becomes "item 2.1". Numbers follow the position in
    // the list, so inserting an item renames those after it.
    int number = 0;
    for (const cruiser* item : listed<const cruiser>(group.children))
        AddItem(facts, prefix + std::to_string(++number), item, page);
}

void AddItem(Facts& facts, const std::string& path, const cruiser* item, const Rect& page) {
    const std::string name = path + " ";
    facts[name + "kind"] = Listed(item->kind);
    facts[name + "name"] = UTF8FromPascal(item->name);
    facts[name + "note"] = item->note ? UTF8FromPascal(item->note.get()) : "";
    facts[name + "hidden, locked"] = Listed(item->is_hidden(), (item->flags & kCruiserLocked) != 0);
    facts[name + "place in web maps"] = Listed(item->flags & kMapBits);
    if (const layer_mask* mask = item->layer_mask) {
        facts[name + "mask enabled, outside"] = Listed(mask->enabled, mask->Outside());
        // OfMask hands view_masked to its read, so the blank value is turned round under the same
        // flag: an Outside() of 0 becomes 255.
        const int outside = mask->view_masked ? 255 - mask->Outside() : mask->Outside();
        facts[name + "mask"] = OfMask(*mask, mask->GetFullRect(), page, static_cast<uint8_t>(outside));
    }
    if (const auto* l = dynamic_cast<const layer*>(item)) {
        // The names are bound by position, so they have to follow the order of the fields in
        // layer_properties.
        const auto& [inverted, masks, method, depth_method, opacity] = static_cast<const layer_properties&>(*l);
        // Cells with a top byte of FF are skipped whatever colour they hold; of all others the
        // whole value counts.
        facts[name + "colour"] = OfPlane(*l, l->color_plane, kAllBits, kTopByte, kTopByte);
        facts[name + "paint beyond its bounds"] = BeyondBounds(*l);
        // Brings 16 bits of opacity down to 8, rounded: 65535 gives 255 and 32768 gives 128.
        facts[name + "method, depth method, opacity"] = Listed(method, depth_method, (opacity + 128) / 257);
        facts[name + "masking, feather"] = Listed(masks, inverted, l->feather);
        facts[name + "reference"] = l->is_reference() ? "yes" : "";
        AddPicture(facts, name, *l);
    } else if (const auto* s = dynamic_cast<const shape*>(item)) {
        AddShape(facts, name, *s);
    } else if (const auto* t = dynamic_cast<const text_cruiser*>(item)) {
        facts[name + "bounds"] = Listed(item->bounds);
        AddText(facts, name, *t->text);
    }
    // Not a further `else`, since an item of one of the kinds above can hold members as well.
    if (const auto* members = dynamic_cast<const cruiser_group*>(item)) AddItems(facts, path + ".", *members, page);
}

// Squares found on one side only count in full: 100 against 40 in one square, and 5 more in
// another, make 65. Facts without amounts are at distance 0.
double Distance(const Fact& a, const Fact& b) {
    std::map<int, double> differences = a.amounts;
    for (const auto& [square, amount] : b.amounts)
        differences[square] -= amount;
    double sum = 0;
    for (const auto& [square, difference] : differences)
        sum += std::abs(difference);
    return sum;
}

// Thousandths, so that values which went through a text still compare equal.
int Fine(double value) { return static_cast<int>(std::lround(value * 1000)); }

// As scripts hold it. The usual light is none, for it comes with the first thick paint and stays.
std::string OfLight(const CEmap& emap) {
    const auto listed = [](const CEmap& e) {
        // Shares are parts of 4096, rounded to whole percents: 1024 gives 25.
        const auto percent = [](int share) { return (share * 100 + 2048) / 4096; };
        std::string all = Listed(e.amount, percent(e.picture), percent(e.shine), percent(e.refl), Fine(e.exposure));
        for (const illuminant& l : std::span(e.lights).first(static_cast<size_t>(e.light_count)))
            all += Listed(l.conc, Fine(l.brightness), Fine(l.x), Fine(l.y), Fine(l.z), Fine(l.red), Fine(l.green),
                          Fine(l.blue));
        return all;
    };
    CEmap usual;
    usual.init_lightvec();
    // Both lights are compared in their rounded form, so one that differs from the usual by less
    // than the rounding counts as usual.
    const std::string light = listed(emap);
    return light == listed(usual) ? "" : light;
}

} // namespace

DocumentState::DocumentState(canvas& doc) {
    facts_["size"] = Listed(doc.width, doc.height);
    facts_["resolution"] = Listed(std::lround(doc.resolution));
    facts_["paper colour"] = Listed(doc.paper_color & kColour);
    facts_["canvas hidden"] = doc.is_hidden() ? "yes" : "";
    // White is blank here, and the top byte is left out because it belongs to the selection.
    facts_["canvas colour"] = OfPlane(doc, doc.color_plane, kColour, kColour, kColour);
    // The selection lies in the top byte of the canvas's colour plane, where FF means not
    // selected.
    if (doc.selection_active) facts_["selection"] = OfPlane(doc, doc.color_plane, kTopByte, kTopByte, kTopByte);
    if (is_selection(&doc, nullptr))
        facts_["paint stays in or out"] = Listed(doc.selection_masks, doc.selection_inverted);
    if (doc.impasto) facts_["light"] = OfLight(*doc.impasto);
    AddPicture(facts_, "canvas ", doc);
    AddItems(facts_, "item ", doc, doc.whole());
    if (const GoldenGridParam& g = doc.golden_grid; g.on)
        facts_["golden section"] =
            Listed(int{g.orientation}, Fine(g.size), Fine(g.angle), Fine(g.position_x), Fine(g.position_y));
    if (const LayoutGridParam& g = doc.layout_grid; g.on)
        facts_["layout grid"] =
            Listed(Fine(g.width_size), Fine(g.height_size), Fine(g.angle), Fine(g.position_x), Fine(g.position_y));
    if (doc.rulers) facts_["rulers"] = Listed(doc.rulers->unit, doc.rulers->origin_x, doc.rulers->origin_y);
    // Guides have to stay last, for this return skips whatever follows.
    if (!doc.guides) return;
    for (const one_guide_rec* guide : listed<const one_guide_rec>(doc.guides->vertical_guides))
        facts_["vertical guides"].text += Listed(guide->position);
    for (const one_guide_rec* guide : listed<const one_guide_rec>(doc.guides->horizontal_guides))
        facts_["horizontal guides"].text += Listed(guide->position);
}

DocumentState::DocumentState(const canvas& doc, const cruiser& item) {
    // The path is plain "item", without a number, so that items from different places in the tree
    // can be compared.
    AddItem(facts_, "item", &item, doc.whole());
    const bool with_members = item.kind == CruiserKind::Group; // what floats on a layer is no part of it
    // Members have names that begin with "item.", the item's own facts begin with "item ".
    // Attributes go by the end of the name, so those of members and holes are dropped too, and
    // "method, opacity" also catches a layer's "method, depth method, opacity".
    std::erase_if(facts_, [&](const auto& fact) {
        constexpr std::string_view kAttributes[] = {"name",
                                                    "note",
                                                    "annotations",
                                                    "method, opacity", // of shapes, too
                                                    "masking, feather",
                                                    "mask enabled, outside",
                                                    "hidden, locked",
                                                    "place in web maps"};
        return (!with_members && fact.first.starts_with("item.")) ||
               std::ranges::any_of(kAttributes, [&](std::string_view name) { return fact.first.ends_with(name); });
    });
}

std::string DocumentState::DifferencesFrom(const DocumentState& wanted) const { return Differences(wanted, nullptr); }

std::string DocumentState::RoughDifferencesFrom(const DocumentState& wanted, const DocumentState& start) const {
    return Differences(wanted, &start);
}

// Text decides whether two facts are equal; amounts only excuse a difference, and only when there
// is a `start`.
std::string DocumentState::Differences(const DocumentState& wanted, const DocumentState* start) const {
    constexpr double kRoughShare = 0.1;
    // Copies, because looking up a name with [] adds an empty fact where there was none.
    Facts found = facts_, other = wanted.facts_, before = start ? start->facts_ : Facts();
    // Adds the names that only `wanted` has. try_emplace leaves existing facts alone, so the loop
    // below sees every name of both sides.
    for (const auto& fact : wanted.facts_)
        found.try_emplace(fact.first);
    std::string lines;
    for (const auto& [name, fact] : found) {
        const Fact& right = other[name];
        // If a plane began at a distance of 1000, 80 is near enough and 120 is not. The comparison
        // is strict, so facts without amounts, where both sides are 0, still have to match
        // exactly, and so does a plane that should not have changed.
        const bool near = start && Distance(fact, right) < kRoughShare * Distance(before[name], right);
        if (fact.text != right.text && !near)
            lines += "\n    " + name + ": \"" + fact.text + "\" for \"" + right.text + "\"";
    }
    return lines;
}
