// The styles of colour management: which profiles stand for the devices, and which ways between them are open. They are
// kept in a text file that the user may edit.
#pragma once

#include <array>
#include <cstdint>
#include <list>
#include <string>

// Profiles are named as the colour engine describes them.
struct StyleInfoRecStruct {
    std::string name;
    std::string internal_profile = "Generic Internal RGB Profile ";
    std::string input_profile = "Generic Scanner Profile ";
    std::string monitor_profile = "Generic Monitor Profile ";
    std::string composite_printer_profile = "Generic CMYK Printer Profile ";
    std::string separations_printer_profile = "Generic Separations Profile ";
    std::array<bool, 9> arrows = {}; // 0 from the input device, 3 to 8 to printers and to the screen

    // What to do with pictures of other spaces. Import: 0 by their own profile, or the default one; 1 always by the
    // constant one. Export: 0 with the printer's or internal profile, 1 with the constant one.
    struct Exchange {
        std::string default_import, constant_import, constant_export;
        int32_t import_action = 0;
        int32_t export_action = 0;
        bool import_warns = false;
    };
    Exchange rgb, cmyk;
    int32_t rendering_intent = 0;
    int32_t color_engine = 0;
};

class CCMStyleList {
public:
    explicit CCMStyleList(std::string path) : file(std::move(path)) {}

    void Restore();         // from the file; there is always a style afterwards
    bool update_ini_file(); // false when it could not be written, and is as it was

    const std::list<StyleInfoRecStruct>& Styles() const { return styles; } // by name
    StyleInfoRecStruct* GetCurrentStyle() { return current; }

private:
    StyleInfoRecStruct& Insert(StyleInfoRecStruct style);
    StyleInfoRecStruct* Find(const std::string& name);

    std::string file;
    std::list<StyleInfoRecStruct> styles;
    StyleInfoRecStruct* current = nullptr;
};
