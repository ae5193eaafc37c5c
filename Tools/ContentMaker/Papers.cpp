#include "Tools/ContentMaker/Papers.h"

#include "Tools/ContentMaker/Textures.h"

#include <cstdlib>
#include <future>

namespace {

float decimal(const Element& e, const std::string& name, float standard) {
    if (!e.Has(name)) return standard;
    const std::string text = e.Attribute(name);
    char* end = nullptr;
    const float value = std::strtof(text.c_str(), &end);
    if (text.empty() || *end || !(value >= 0)) throw Fault(e, name + " is not a number above 0");
    return value;
}

Paper make_paper(const Element& e) {
    e.Allow({"name", "size", "contrast"});
    const int side = e.Number("size", 16, 1024);
    Surface surface(side, side);
    for (const auto& child : e.children) {
        child->Allow({"size", "uneven", "weight", "seed"});
        const Form standard;
        const Form form{.name = child->tag,
                        .size = decimal(*child, "size", standard.size),
                        .uneven = decimal(*child, "uneven", standard.uneven),
                        .weight = decimal(*child, "weight", standard.weight),
                        .seed = child->Number("seed", 1, 1000, standard.seed)};
        if (form.size < 1) throw Fault(*child, "features have at least one cell");
        if (!lay_form(surface, form)) throw Fault(*child, "no such form: " + form.name);
    }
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
        body.Short(2).Short(paper.columns).Short(paper.rows).Short(0).Short(1);
        body.Int(72 << 16).Int(0).Int(header_size).Bytes(paper.cells);
        records.push_back({'KVPG', id, paper.name, body.Release()});

        BigWriter icon;
        icon.PutRect({0, 0, icon_side, icon_side});
        for (int row = 0; row < icon_side; ++row)
            for (int column = 0; column < icon_side; ++column)
                icon.Int(paper.cells[size_t(row) * paper.columns + column] * 0x01010101u);
        records.push_back({'KVPI', id, paper.name, icon.Release()});
    }
    return records;
}
