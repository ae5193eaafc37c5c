// The attributes of one element of a layout.
#pragma once

#include <charconv>
#include <map>
#include <string>
#include <string_view>
#include <type_traits>

namespace Tessary::Umbrane::Framework {

class Attributes {
public:
    Attributes() = default;
    Attributes(std::initializer_list<std::pair<const std::string, std::string>> pairs) : values(pairs) {}
    // From the XML reader's list of names and values. The first of two equal names counts.
    explicit Attributes(const char** pairs) {
        for (; pairs && pairs[0]; pairs += pairs[1] ? 2 : 1)
            values.emplace(pairs[0], pairs[1] ? pairs[1] : "");
    }

    // Empty for one that is not there.
    const std::string& operator[](const std::string& name) const {
        static const std::string none;
        const auto found = values.find(name);
        return found == values.end() ? none : found->second;
    }
    bool contains(const std::string& name, std::string_view word) const {
        return (*this)[name].find(word) != std::string::npos;
    }

    // These leave the field as it is when the attribute is missing or no number.
    template <class Number>
    void read(const std::string& name, Number& field) const {
        const std::string& text = (*this)[name];
        std::from_chars(text.data(), text.data() + text.size(), field);
    }
    void readHex(const std::string& name, uint32_t& field) const {
        std::string_view text = (*this)[name];
        if (text.starts_with("0x") || text.starts_with("0X")) text.remove_prefix(2);
        std::from_chars(text.data(), text.data() + text.size(), field, 16);
    }

private:
    std::map<std::string, std::string> values;
};

} // namespace Tessary::Umbrane::Framework
