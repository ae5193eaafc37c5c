// All that a painter would miss in a document, as facts that can be compared: the layer tree, every plane, the
// selection. Places are those of the document, so a layer whose margin has grown is the same layer.
#pragma once

#include <map>
#include <string>

struct canvas;
struct cruiser;

class DocumentState {
public:
    DocumentState() = default;
    explicit DocumentState(canvas& doc);
    DocumentState(const canvas& doc, const cruiser& item); // the work on that item, without its attributes

    // A line for each fact that is not as in `wanted`; empty when there is none.
    std::string DifferencesFrom(const DocumentState& wanted) const;
    // The same, but planes need only have come most of the way from `start`.
    std::string RoughDifferencesFrom(const DocumentState& wanted, const DocumentState& start) const;

    struct Fact {
        Fact() = default;
        Fact(std::string words) : text(std::move(words)) {}
        Fact(const char* words) : text(words) {}

        std::string text;
        std::map<int, double> amounts; // of a plane: the sum of each byte in each square of a coarse grid
    };

private:
    std::string Differences(const DocumentState& wanted, const DocumentState* start) const;

    std::map<std::string, Fact> facts_; // by names like "item 2.1 colour"
};
