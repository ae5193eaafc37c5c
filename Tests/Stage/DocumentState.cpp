#include "Tests/Stage/DocumentState.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/Overlays/Annotations.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/Selections/Masks/LayerMasks.h"
#include "Source/Shapes/Shape.h"

namespace {

using Facts = std::map<std::string, std::string>;

constexpr uint32_t kTopByte = 0xFF000000, kColour = 0x00FFFFFF, kAllBits = 0xFFFFFFFF;

template <typename... Numbers>
std::string Listed(Numbers... numbers) {
    return ((std::to_string(numbers) + " ") + ...);
}

std::string Listed(const Rect& r) { return Listed(r.left, r.top, r.right, r.bottom); }

// Values at places, summed up in any order.
class Digest {
public:
    void Add(int x, int y, uint32_t value) {
        uint64_t mixed = (uint64_t{static_cast<uint16_t>(x)} << 48 | uint64_t{static_cast<uint16_t>(y)} << 32) | value;
        mixed *= 0x9E3779B97F4A7C15;
        sum_ += (mixed ^ mixed >> 29) * 0xBF58476D1CE4E5B9;
        ++count_;
        if (x < left_) left_ = x;
        if (x >= right_) right_ = x + 1;
        if (y < top_) top_ = y;
        if (y >= bottom_) bottom_ = y + 1;
    }
    std::string Text() const {
        if (!count_) return "";
        return Listed(count_) + "in " + Listed(left_, top_, right_, bottom_) + "sum " + Listed(sum_ >> 40);
    }

private:
    uint64_t sum_ = 0, count_ = 0;
    int left_ = INT16_MAX, top_ = INT16_MAX, right_ = INT16_MIN, bottom_ = INT16_MIN;
};

// The `bits` of all cells whose `telling` bits are not `blank`.
std::string OfPlane(const picture& p, const picture_database& plane, uint32_t bits, uint32_t telling, uint32_t blank) {
    Digest digest;
    const int width = p.width;
    std::vector<uint32_t> buffer(static_cast<size_t>(width));
    uint32_t* row = buffer.data();
    for (int y = 0; y < p.height; ++y) {
        plane->pb_get_extended(y, 0, width, row);
        for (int x = 0; x < width; ++x)
            if ((row[x] & telling) != blank) digest.Add(x + p.offset_h, y + p.offset_v, row[x] & bits);
    }
    return digest.Text();
}

std::string OfPlane(const picture& p, const picture_database& plane) {
    return plane.valid() ? OfPlane(p, plane, kAllBits, kAllBits, plane->GetConstValue()) : "";
}

std::string OfMask(const user_mask& mask, const Rect& place, const Rect& page, uint8_t blank) {
    Digest digest;
    Rect shown;
    if (!SectRect(&place, &page, &shown)) return "";
    const int width = RectWidthOf(shown);
    std::vector<uint8_t> buffer(static_cast<size_t>(width));
    uint8_t* row = buffer.data();
    for (int y = shown.top; y < shown.bottom; ++y) {
        mask.pixels->pb_get_mask_packed(y - place.top, shown.left - place.left, width, row, mask.view_masked);
        for (int x = 0; x < width; ++x)
            if (row[x] != blank) digest.Add(x + shown.left, y, row[x]);
    }
    return digest.Text();
}

void AddPicture(Facts& facts, const std::string& name, const picture& p) {
    facts[name + "depth"] = OfPlane(p, p.depth_plane);
    facts[name + "wet paint"] = OfPlane(p, p.wet_plane);
    facts[name + "digital wet paint"] = OfPlane(p, p.digital_wet_plane);
    int number = 0;
    for (const user_mask* channel : listed<const user_mask>(p.user_masks))
        facts[name + "channel " + std::to_string(++number)] = UTF8FromPascal(channel->name) + " " +
                                                              Listed(channel->color, channel->opacity) +
                                                              OfMask(*channel, p.whole(), p.whole(), 0);
    for (const annotation* label : listed<const annotation>(p.annotations))
        facts[name + "annotations"] +=
            UTF8FromPascal(label->label) + " " + Listed(label->source.h + p.offset_h, label->source.v + p.offset_v);
}

void AddShape(Facts& facts, const std::string& name, const shape& s) {
    facts[name + "fill"] = s.is_filled() ? Listed(s.fill_color, s.fill_opacity) : "";
    facts[name + "stroke"] = s.is_stroked() ? Listed(s.stroke_color, s.stroke_opacity, s.stroke_width, s.cap_join) : "";
    // To a sixteenth of a pixel: script texts keep two decimals.
    const auto place = [](const Fixed* p) { return Listed((p[0] + 0x800) >> 12, (p[1] + 0x800) >> 12); };
    for (int i = 0; i < s.n_points; ++i) {
        const control_point& point = reinterpret_cast<const control_point*>(*s.point_handle)[i];
        facts[name + "points"] += place(point.point) + place(point.out_wing);
    }
    int number = 0;
    for (const shape* hole : listed<const shape>(s.children))
        AddShape(facts, name + "hole " + std::to_string(++number) + " ", *hole);
}

// Items are numbered from the bottom.
void AddItems(Facts& facts, const std::string& prefix, const cruiser_group& group, const Rect& page) {
    int number = 0;
    for (const cruiser* item : listed<const cruiser>(group.children)) {
        const std::string path = prefix + std::to_string(++number), name = path + " ";
        facts[name + "kind"] = Listed(item->kind);
        facts[name + "name"] = UTF8FromPascal(item->name);
        facts[name + "note"] = item->note ? UTF8FromPascal(item->note.get()) : "";
        facts[name + "hidden, locked"] = Listed(item->is_hidden(), (item->flags & kCruiserLocked) != 0);
        if (const layer_mask* mask = item->layer_mask)
            facts[name + "mask"] = Listed(mask->enabled) + OfMask(*mask, mask->GetFullRect(), page, mask->outside_value);
        if (const auto* l = dynamic_cast<const layer*>(item)) {
            facts[name + "colour"] = OfPlane(*l, l->color_plane, kAllBits, kTopByte, kTopByte);
            facts[name + "method, depth method, opacity"] = Listed(l->method, l->depth_method, (l->opacity + 128) / 257);
            facts[name + "reference"] = l->is_reference() ? "yes" : "";
            AddPicture(facts, name, *l);
        } else if (const auto* s = dynamic_cast<const shape*>(item)) {
            AddShape(facts, name, *s);
        } else if (item->kind == CruiserKind::Text) {
            facts[name + "bounds"] = Listed(item->bounds);
        }
        if (const auto* members = dynamic_cast<const cruiser_group*>(item)) AddItems(facts, path + ".", *members, page);
    }
}

} // namespace

DocumentState::DocumentState(canvas& doc) {
    facts_["size"] = Listed(doc.width, doc.height);
    facts_["resolution"] = Listed(std::lround(doc.resolution));
    facts_["paper colour"] = Listed(doc.paper_color & kColour);
    facts_["canvas colour"] = OfPlane(doc, doc.color_plane, kColour, kColour, kColour);
    if (doc.selection_active) facts_["selection"] = "all but " + OfPlane(doc, doc.color_plane, kTopByte, kTopByte, 0);
    AddPicture(facts_, "canvas ", doc);
    AddItems(facts_, "item ", doc, doc.whole());
    if (!doc.guides) return;
    for (const one_guide_rec* guide : listed<const one_guide_rec>(doc.guides->vertical_guides))
        facts_["vertical guides"] += Listed(guide->position);
    for (const one_guide_rec* guide : listed<const one_guide_rec>(doc.guides->horizontal_guides))
        facts_["horizontal guides"] += Listed(guide->position);
}

std::string DocumentState::DifferencesFrom(const DocumentState& wanted) const {
    Facts found = facts_, other = wanted.facts_;
    for (const auto& fact : wanted.facts_)
        found.try_emplace(fact.first);
    std::string lines;
    for (const auto& [name, value] : found)
        if (value != other[name]) lines += "\n    " + name + ": \"" + value + "\" for \"" + other[name] + "\"";
    return lines;
}
