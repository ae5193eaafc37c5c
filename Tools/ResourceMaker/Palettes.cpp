/*
 * Turns icons, cards, palettes and bars into records. AddIcon writes its record at once and enters
 * the icon in the table that IconNamed searches. AddEntry writes a palette at once but only
 * gathers cards and bars, since these share records that Finish can write only when it has seen
 * them all. Finish lays out the bars, then writes the property bar, the cards and the list of card
 * places. WritePalette gives the three kinds of palette one common form.
 */
#include "Tools/ResourceMaker/Palettes.h"

#include "Tools/ResourceMaker/Icons.h"

#include <algorithm>

namespace {

constexpr int16_t kPropertyBar = 3, kCardContents = 4, kFirstWithCards = 6;
constexpr int kCardWidth = 200, kCardMargin = 6;
constexpr int kCardFoot = 5; // the line below a card, and the gap to the next
constexpr int16_t kBarHeight = 36, kBarStates = 19;
// The order counts: the place in this list plus kFirstWithCards is the palette number kept with a
// card, so "brush", at index 2, is palette 8.
constexpr const char* kCardPalettes[] = {"main", "painting", "brush", "dab", "media", "guide"};

} // namespace

void PaletteMaker::AddIcon(const std::string& name, const Element& svg) {
    constexpr size_t kFirstId = 1000;
    const Icon icon = DrawIcon(svg);
    // Taken before the icon enters icons_, so the first icon gets 1000.
    const auto id = static_cast<int16_t>(kFirstId + icons_.size());
    BigWriter data;
    data.PutRect(RectOf(0, 0, icon.width, icon.height));
    for (const uint32_t pixel : icon.pixels)
        data.Int(pixel);
    output_.add({'K7PC', id, name, data.Release()}, svg);
    icons_[name] = {id, icon.width, icon.height};
}

PaletteMaker::IconRecord PaletteMaker::IconNamed(const Element& e, const std::string& attribute) const {
    const auto found = icons_.find(e.Attribute(attribute));
    if (found == icons_.end()) throw Fault(e, "there is no icon \"" + e.Attribute(attribute) + '"');
    return found->second;
}

// Without children this answers the element's own menu number, or 0. Otherwise the children are
// copied, because the source keeps its own, into a menu for MakeRecords, with the element's tag as
// its title.
int16_t PaletteMaker::MenuOf(const Element& e) {
    if (e.children.empty()) return static_cast<int16_t>(e.Number("menu", 0, 32767, 0));
    Element menu{e.file, e.line, "menu", {{"id", std::to_string(next_menu_)}, {"title", e.tag}}};
    for (const auto& item : e.children)
        menu.children.push_back(
            std::make_unique<Element>(item->file, item->line, item->tag, item->attributes, item->rawText));
    MakeRecords(menu, output_);
    return next_menu_++;
}

void PaletteMaker::AddEntry(const Element& e) {
    // Finish names this element as the source of the records that belong to no single entry.
    if (!first_) first_ = &e;
    if (e.tag == "card") return AddCard(e);
    if (e.tag == "palette") return AddPalette(e);
    if (e.tag != "bar") throw Fault(e, "no such entry: " + e.tag);
    e.Allow({"state", "order", "use"});
    if (!e.Has("state")) throw Fault(e, "bar needs state");
    // A bar that names several states stands in the list of each. Parts of equal order stay in the
    // order in which they were added.
    for (const int state : e.Numbers("state", 0))
        bars_[static_cast<int16_t>(state)].emplace(e.Number("order", 0, 1000, 50), &e);
}

void PaletteMaker::AddCard(const Element& e) {
    e.Allow({"number", "title", "palette", "order", "open", "menu", "use"});
    const auto number = static_cast<int16_t>(e.Number("number", 1, 32767));
    if (number > 11 && number < 1000) throw Fault(e, "the numbers from 12 to 999 are those of the user's cards");
    if (std::ranges::any_of(cards_, [&](const State& card) { return card.record.id == number; }))
        throw Fault(e, "card " + std::to_string(number) + " is there already");
    const auto home = std::ranges::find(kCardPalettes, e.Attribute("palette"));
    if (home == std::end(kCardPalettes)) throw Fault(e, "there is no palette \"" + e.Attribute("palette") + '"');
    State card;
    card.record.id = number;
    card.record.title = e.TextAttribute("title");
    card.record.width = kCardWidth;
    card.record.height =
        static_cast<int16_t>(LayOutColumn(*this, e, kCardWidth, kCardMargin, 0, card.list) + kCardFoot);
    cards_.push_back(std::move(card));
    // Sorted by order for Finish. A card without a menu gets -1, which keeps it apart from menu 0.
    places_.insert({e.Number("order", 0, 1000, 50),
                    {number, static_cast<int16_t>(kFirstWithCards + (home - kCardPalettes)),
                     static_cast<int16_t>(e.Number("menu", 0, 32767, -1)), e.Flag("open")}});
}

void PaletteMaker::AddPalette(const Element& e) {
    e.Allow({"number", "width", "margin", "use"});
    packed_palette record;
    // Numbers from 6 on belong to the palettes that hold cards.
    record.number = static_cast<int16_t>(e.Number("number", 1, kFirstWithCards - 1));
    record.width = static_cast<int16_t>(e.Number("width", 1, 4000));
    const int margin = e.Number("margin", 0, 100, kCardMargin);
    ControlList common;
    record.height = static_cast<int16_t>(LayOutColumn(*this, e, record.width, margin, 0, common));
    std::vector<State> states;
    for (const auto& child : e.children) {
        if (child->tag != "state") continue;
        child->Allow({"id", "title", "use"});
        State& state = states.emplace_back();
        state.record.id = static_cast<int16_t>(child->Number("id", 1, 32767));
        state.record.title = child->TextAttribute("title");
        state.record.width = record.width;
        // A state begins where the common part ends, and its height counts both: if the common
        // part ends at 40 and the state adds 30, the height is 70.
        state.record.height =
            static_cast<int16_t>(LayOutColumn(*this, *child, record.width, margin, record.height, state.list));
    }
    // The first state in the source is the one the palette's own record names.
    if (!states.empty()) record.state_id = states.front().record.id;
    WritePalette(e, record, common, states);
}

// The record holds a head, its groups and its controls for the common part, then the same for each
// state. The counts are filled in here from the lists, so callers need not set them.
void PaletteMaker::WritePalette(const Element& source, packed_palette record, const ControlList& common,
                                const std::vector<State>& states) {
    BigWriter data;
    const auto write = [&data](auto head, const ControlList& list) {
        head.group_count = list.group_count;
        head.control_count = list.control_count;
        WritePacked(data, head);
        data.Bytes(list.groups.Data()).Bytes(list.controls.Data());
    };
    record.state_count = static_cast<int16_t>(states.size());
    write(record, common);
    for (const State& state : states)
        write(state.record, state.list);
    output_.add({'K7PA', record.number, "", data.Release()}, source);
}

void PaletteMaker::Finish() {
    if (!first_) return;
    std::vector<State> bars;
    // Naming an id makes an empty list when there is none, so the states 1 to 19 are written even
    // when no bar mentions them.
    for (int16_t id = 1; id <= kBarStates; ++id)
        bars_[id];
    for (const auto& [id, ordered] : bars_) {
        std::vector<const Element*> parts;
        for (const auto& [order, part] : ordered)
            parts.push_back(part);
        State& state = bars.emplace_back();
        state.record.id = id;
        LayOutBar(*this, parts, state.list);
    }
    WritePalette(*first_, {{.width = kCardWidth, .height = kBarHeight}, kPropertyBar}, {}, bars);
    // No height is given here, as each card brings its own.
    WritePalette(*first_, {{.width = kCardWidth}, kCardContents}, {}, cards_);
    BigWriter places;
    // Only the place is written; the order number shows in nothing but the sequence.
    for (const auto& [order, place] : places_)
        WritePacked(places, place);
    output_.add({'K7CD', 1, "", places.Release()}, *first_);
}
