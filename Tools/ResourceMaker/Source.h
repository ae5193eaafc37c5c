// A source file as a tree of elements that know their line, so that every complaint can name its place.
#pragma once

#include "Platform/Basics/Types.h"

#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

struct Element {
    std::string file;
    int line = 0;
    std::string tag;
    std::map<std::string, std::string> attributes;
    std::string rawText;
    std::vector<std::unique_ptr<Element>> children;

    bool Has(const std::string& name) const { return attributes.contains(name); }
    std::string Attribute(const std::string& name, const std::string& standard = {}) const;
    bool Flag(const std::string& name, bool standard = false) const;    // "yes" or "no"
    int Number(const std::string& name, int lowest, int highest) const; // must be there
    int Number(const std::string& name, int lowest, int highest, int standard) const;
    std::vector<int> Numbers(const std::string& name, size_t count) const; // any count for 0
    std::string TextAttribute(const std::string& name) const;              // in Mac Roman

    // The text in Mac Roman, its white space tidied, with "\n" and "\s" replaced.
    std::string Text() const;
    // Refuses attributes that mean nothing here: mostly slips of the pen.
    void Allow(std::initializer_list<const char*> names) const;
};

class Fault : public std::runtime_error {
public:
    Fault(const Element& element, const std::string& message)
        : std::runtime_error(element.file + ':' + std::to_string(element.line) + ": error: " + message) {}
};

int64_t ParseNumber(const Element& element, const std::string& text, int64_t lowest, int64_t highest);
std::vector<std::string> Words(const std::string& text);
std::unique_ptr<Element> ReadSource(const std::string& path); // throws Fault
