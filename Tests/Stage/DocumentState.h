// All that a painter would miss in a document, as facts that can be compared: the layer tree, every plane, the
// selection. Places are those of the document, so a layer whose margin has grown is the same layer.
#pragma once

#include <map>
#include <string>

struct canvas;

class DocumentState {
public:
    DocumentState() = default;
    explicit DocumentState(canvas& doc);

    // A line for each fact that is not as in `wanted`; empty when there is none.
    std::string DifferencesFrom(const DocumentState& wanted) const;

private:
    std::map<std::string, std::string> facts_; // "item 2.1 opacity": "65535"
};
