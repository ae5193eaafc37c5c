// Reads an XML file into a tree of elements and their attributes; text between tags is not kept.
#pragma once

#include "Source/Core/Qz/UnicodeString.h"

#include <map>
#include <memory>
#include <string>

class TQzFile;

namespace Tessary::Umbrane::XML {

class Node;

class NodeAttributes {
public:
    // The empty string for an absent attribute.
    const std::string& operator[](const std::string& name) const;
    void insert(std::string name, std::string value);

    auto begin() const { return values.begin(); }
    auto end() const { return values.end(); }

private:
    std::map<std::string, std::string> values;
};

// The child elements by name, equal names in the order of the file. All four calls share one cursor: after the last
// child they give null, and the call after that starts again.
class NodeChildren {
public:
    Node* first() const;
    Node* next() const;
    Node* firstOf(const std::string& name) const;
    Node* nextOf(const std::string& name) const;
    Node* insert(std::unique_ptr<Node> child);

private:
    using Children = std::multimap<std::string, std::unique_ptr<Node>>;
    Node* current() const;

    Children children;
    mutable Children::const_iterator cursor = children.end();
};

class Node {
public:
    std::string name;
    NodeAttributes attributes;
    NodeChildren children;
    Node* parent = nullptr;

    // Replaces the five characters that XML reserves by their entities, or the entities by the characters.
    static void processXMLString(std::string& text, bool escape);
};

class Document {
public:
    // Replaces the tree; false when the file cannot be read or is not well-formed.
    bool load(const TQzStringUTF8& path);
    Node* root() const { return tree.get(); }

private:
    static void XMLTagStart(void* document, const char* name, const char** attributes);
    static void XMLTagEnd(void* document, const char* name);

    std::unique_ptr<Node> tree;
    Node* open = nullptr;
    int level = 0;
    bool tooDeep = false;
};

using StartHandler = void (*)(void* userData, const char* name, const char** attributes);
using EndHandler = void (*)(void* userData, const char* name);

// Feeds a file to an expat parser, a new one when none is given. Files are read as ISO-8859-1, whatever they declare.
bool parseXML(void* parser, const TQzStringUTF8& path, StartHandler start, EndHandler end, void* userData);

} // namespace Tessary::Umbrane::XML

// Reads the next block of a file into the parser's buffer and advances the position; does nothing at the end. False
// when the file delivers less than it should.
bool get_XML_buffer(void* parser, TQzFile* file, uint32_t block, uint64_t* position, uint32_t* bytesRead,
                    uint64_t fileSize);
