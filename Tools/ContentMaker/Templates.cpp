/*
 * Saves an empty picture for each entry of a table. write_templates empties the folder and starts
 * the compositing, then write makes a canvas, gives it rulers and guides if the entry asks for
 * them, saves it and disposes of it. The first picture that fails ends the run with false.
 */
#include "Tools/ContentMaker/Templates.h"

#include "Platform/Basics/Text.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/PictureCreation.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Overlays/Rulers.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/Native/RiffWriter.h"

#include <filesystem>

namespace {

enum Unit : int16_t { kNoRulers, kPixels, kInches, kCentimetres };

struct Template {
    const char* name;
    int16_t width, height;
    double resolution;
    uint32_t paper;
    Unit rulers = kNoRulers;
    // In pixels, and 0 for no guides. At a resolution of 150, 75 pixels are half an inch and 89
    // about 1.5 centimetres.
    int margin = 0; // of the guides along its edges
};
constexpr Template kTemplates[] = {
    {"A Blank Page", 1500, 1000, 150, 0xFFFFFF},
    {"A4 with Rulers", 1240, 1754, 150, 0xFFFFFF, kCentimetres, 89},
    {"Letter with Rulers", 1275, 1650, 150, 0xFFFFFF, kInches, 75},
    {"Screen with Rulers", 1920, 1080, 96, 0xFFFFFF, kPixels},
    {"Toned Paper", 1500, 1000, 150, 0xCDBFA8},
};

void add_rulers(canvas& doc, const Template& wanted) {
    doc.rulers->shown = doc.guides->shown = doc.guides->snapping = true;
    doc.rulers->unit = wanted.rulers;
    if (!wanted.margin) return;
    // Two guides each way: the Letter page of 1275 by 1650 gets vertical ones at 75 and 1200,
    // horizontal ones at 75 and 1575.
    for (const bool vertical : {true, false})
        for (const int place : {wanted.margin, (vertical ? doc.width : doc.height) - wanted.margin})
            add_guide_direct(&doc, place * kFixedOne, vertical);
}

bool write(const Template& wanted, const std::string& folder) {
    canvas* doc =
        new_canvas(wanted.width, wanted.height, wanted.resolution, kPixels, kPixels, 1, wanted.paper, nullptr, false);
    if (!doc) return false;
    canvas::main_buffer = doc;
    if (wanted.rulers != kNoRulers) add_rulers(*doc, wanted);
    doc->setPathPOSIX(TQzStringUTF8::FromUTF8(folder));
    doc->setFileName(PStr(wanted.name + std::string(".rif")));
    const bool written = save_data(doc, true) == 0;
    dispose_cruiser(doc);
    return written;
}

} // namespace

bool write_templates(const std::string& folder) {
    // Deletes everything in the folder, so it must hold nothing but templates.
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    NoAlerts = true;
    if (!composite_init() || !picture_init()) return false;
    composite_start();
    return std::ranges::all_of(kTemplates, [&](const Template& wanted) { return write(wanted, folder); });
}
