/*
 * Shows the alerts for brush library files: one combines the place and the text of an XML problem,
 * the other names a file that wasn't saved.
 */
#include "Source/BrushLibrary/XmlMessages.h"

#include "Platform/Basics/Text.h"
#include "Platform/Basics/XmlPlace.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"

void show_xml_message(void* parser, const std::string& file_name, int16_t list, int16_t message) {
    constexpr int16_t kParserMessages = 504, kPlace = 1, kAlert = 540;
    const auto xml = static_cast<XML_Parser>(parser);
    char place[256];
    // The first entry of the list is used as the format, so it has to take the file name, line and
    // column in this order.
    snprintf(place, sizeof place, IndexedString(list, kPlace).c_str(), MacRomanFromUTF8(file_name).c_str(),
             XmlLine(xml), XmlColumn(xml));
    // Expat's error code serves directly as the index into the list of parser messages.
    const std::string text = message ? IndexedString(list, message)
                                     : IndexedString(kParserMessages, static_cast<int16_t>(XML_GetErrorCode(xml)));
    ParamText(PStr(place), PStr(text), nullptr, nullptr);
    stop_alrt(kAlert);
}

bool say_file_not_saved(const std::string& name) {
    constexpr int16_t kFileMessages = 15501, kNotSaved = 30;
    ParamText(nullptr, PStr(name), nullptr, nullptr);
    stop_alert(kFileMessages, kNotSaved, nullptr);
    return false;
}
