/*
 * Reads named outlines from a text into records: the first line is skipped, and each "name:" is
 * followed by pairs of coordinates, with more pairs after each word "hole".
 */
#include "Tools/ContentMaker/Selections.h"

#include "Platform/Basics/Rounding.h"
#include "Source/Selections/Paths/PackedPaths.h"

#include <fstream>
#include <stdexcept>

std::vector<Record> selection_records(const std::string& source) {
    std::ifstream in(source);
    std::string word;
    if (!std::getline(in, word) || !(in >> word)) throw std::runtime_error("cannot read " + source);
    std::vector<Record> records;
    while (in) {
        if (!word.ends_with(':')) throw std::runtime_error(source + ": a name is expected instead of " + word);
        const std::string name = word.substr(0, word.size() - 1);
        owned_paths paths;
        do {
            auto* path = new frisket;
            // The first outline goes into the list itself, each later one into the holes of that
            // first outline.
            append_frisket(emptyqueue(&paths) ? paths : static_cast<frisket*>(paths.next)->holes, path);
            for (double x = 0, y = 0; in >> x >> y;)
                path->points.emplace_back(RoundHalfUp(x * kFixedOne), RoundHalfUp(y * kFixedOne));
            if (path->points.empty()) throw std::runtime_error(source + ": " + name + " has no corners");
            path->points.push_back(path->points.front());
            // The word that ended the numbers left the stream failed, and it can be read only
            // after this.
            in.clear();
        } while (in >> word && word == "hole");
        records.push_back({kPackedPaths, static_cast<int16_t>(1024 + records.size()), name, write_path_block(paths)});
    }
    return records;
}
