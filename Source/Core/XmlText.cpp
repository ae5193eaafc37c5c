/*
 * Makes text fit for an XML attribute: blanks, then entities, then character numbers.
 */
#include "Source/Core/XmlText.h"

#include "Platform/Basics/Text.h"
#include "Source/Core/XmlReader.h"

#include <algorithm>

std::string TextForXml(std::string mac_roman) {
    std::ranges::replace_if(
        mac_roman, [](uint8_t c) { return c < ' '; }, ' ');
    // Goes first, or the & of a number such as &#228; would itself be escaped.
    Tessary::Umbrane::XML::Node::processXMLString(mac_roman, true);
    std::string text;
    for (const char c : mac_roman) {
        const auto byte = static_cast<uint8_t>(c);
        text += byte < 0x7F ? std::string(1, c) : "&#" + std::to_string(UnicodeFromMacRoman(byte)) + ';';
    }
    return text;
}
