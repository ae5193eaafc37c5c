/*
 * Turns an XML source into paper surfaces and packs these into resource records. Each child of the
 * root is drawn in a task of its own, and the results are gathered in the order of the source.
 * That order matters, because a paper's place decides the number that its two records share,
 * beginning with 1.
 */
#include "Tools/ContentMaker/Papers.h"

#include "Tools/ContentMaker/Textures.h"

#include <future>

namespace {

Paper make_paper(const Element& e) {
    e.Allow({"name", "size", "contrast"});
    const int side = e.Number("size", 16, 1024);
    Surface surface(side, side);
    lay_forms(surface, e);
    // Brushes touch the low values first.
    for (float& height : surface.heights)
        height = -height;
    return {e.TextAttribute("name"), side, side, even_bytes(surface, decimal(e, "contrast", 1))};
}

} // namespace

std::vector<Paper> make_papers(const std::string& source) {
    const auto root = ReadSource(source);
    if (root->tag != "papers") throw Fault(*root, "a source of papers begins with <papers>");
    std::vector<std::future<Paper>> making;
    // Tasks may refer to the children because root outlives the futures, whose destructors wait. A
    // Fault thrown in a task comes out of get() below.
    for (const auto& child : root->children)
        making.push_back(std::async(std::launch::async, [&child] { return make_paper(*child); }));
    std::vector<Paper> papers;
    for (auto& paper : making)
        papers.push_back(paper.get());
    return papers;
}

std::vector<Record> paper_records(const std::vector<Paper>& papers) {
    constexpr int header_size = 22, icon_side = 30;
    std::vector<Record> records;
    for (size_t i = 0; i < papers.size(); ++i) {
        const Paper& paper = papers[i];
        const auto id = static_cast<int16_t>(i + 1);
        BigWriter body;
        // Five two-byte and three four-byte values make the 22 bytes of header_size, which is
        // written as the offset of the cells.
        body.Short(2).Short(paper.columns).Short(paper.rows).Short(0).Short(1);
        body.Int(72 << 16).Int(0).Int(header_size).Bytes(paper.cells);
        records.push_back({'KVPG', id, paper.name, body.Release()});

        BigWriter icon;
        icon.PutRect({0, 0, icon_side, icon_side});
        // The product repeats a cell in all four bytes, so 0x80 gives 0x80808080.
        for (int row = 0; row < icon_side; ++row)
            for (int column = 0; column < icon_side; ++column)
                icon.Int(paper.cells[size_t(row) * paper.columns + column] * 0x01010101u);
        records.push_back({'KVPI', id, paper.name, icon.Release()});
    }
    return records;
}
