/*
 * Turns a nozzle's layout into a line of text and back, and checks that the items it claims fit
 * the picture. A small reader goes through the text word by word, and a layout comes out only if
 * the whole text matches and passes the size check.
 */
#include "Source/ContentLibraries/NozzleLayout.h"

#include <algorithm>
#include <cctype>
#include <charconv>

// The ranks are checked before they bound the loop over `counts`. A count below 1 makes the
// product 0, which fails. A picture 120 high and 360 wide with items 40 high and 30 wide has 3 *
// 12 = 36 cells, just enough for 12 by 3.
bool NozzleLayout::fits(int height, int width) const {
    if (item_width < 1 || item_height < 1 || ranks < 1 || ranks > std::ssize(counts)) return false;
    int64_t items = 1;
    for (int rank = 0; rank < ranks; ++rank)
        items *= std::max<int>(counts[static_cast<size_t>(rank)], 0);
    return items >= 1 && items <= int64_t{height / item_height} * (width / item_width);
}

std::string nozzle_note(const NozzleLayout& layout) {
    if (layout.ranks < 1 || layout.ranks > std::ssize(layout.counts)) return {};
    std::string note = "image hose ";
    for (int rank = 0; rank < layout.ranks; ++rank)
        note += (rank ? " by " : "") + std::to_string(layout.counts[static_cast<size_t>(rank)]);
    return note + " items (height " + std::to_string(layout.item_height) + ", width " +
           std::to_string(layout.item_width) + ')';
}

namespace {

class NoteReader {
public:
    explicit NoteReader(std::string_view note) : rest(note) {}

    // A whole word in any case, or one sign.
    bool take(std::string_view wanted) {
        skip_blanks();
        const auto is_letter = [](unsigned char c) { return std::isalnum(c) != 0; };
        const auto letters = static_cast<size_t>(std::ranges::find_if_not(rest, is_letter) - rest.begin());
        const std::string_view next = rest.substr(0, std::max<size_t>(letters, 1));
        // Only the note's side is lowered, so `wanted` must be in lower case. On a mismatch the
        // word stays unread for the next try: a failed "by" leaves "items" in place.
        if (!std::ranges::equal(next, wanted, {}, [](unsigned char c) { return std::tolower(c); })) return false;
        rest.remove_prefix(next.size());
        return true;
    }
    bool number(int16_t& value) {
        skip_blanks();
        const auto [end, fault] = std::from_chars(rest.data(), rest.data() + rest.size(), value);
        rest.remove_prefix(static_cast<size_t>(end - rest.data()));
        return fault == std::errc();
    }
    bool at_end() {
        skip_blanks();
        return rest.empty();
    }

private:
    void skip_blanks() {
        while (!rest.empty() && static_cast<unsigned char>(rest.front()) <= ' ')
            rest.remove_prefix(1);
    }

    std::string_view rest;
};

} // namespace

std::optional<NozzleLayout> get_structured_clone_info(std::string_view note, int height, int width) {
    NoteReader in(note);
    NozzleLayout layout;
    if (!in.take("image") || !in.take("hose") || !in.number(layout.counts[0])) return {};
    // `ranks` is also the index of the next count, so "12 by 3" ends with 2. After a third count
    // no further "by" is taken, and the note then fails at "items".
    while (layout.ranks < std::ssize(layout.counts) && in.take("by"))
        if (!in.number(layout.counts[static_cast<size_t>(layout.ranks++)])) return {};
    const bool whole = in.take("items") && in.take("(") && in.take("height") && in.number(layout.item_height) &&
                       in.take(",") && in.take("width") && in.number(layout.item_width) && in.take(")") && in.at_end();
    return whole && layout.fits(height, width) ? std::optional(layout) : std::nullopt;
}
