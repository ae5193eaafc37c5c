// The palettes that are built from layout files.
#pragma once

#include "Source/Framework/Object.h"

namespace Tessary::Umbrane::Framework {

class ItemFactory {
public:
    using Construct = Object* (*)(Object* parent, const Attributes& attributes);

    static ItemFactory* instance();
    // Builds what the files of the layout folder describe.
    static void initialize();
    static void shutdown();

    // False when the file is not read to its end; what was made of it stays.
    bool load(const TQzStringUTF8& path);

    const std::vector<std::unique_ptr<Object>>& getContainers() const { return containers; }
    void notify(const std::string& message, const Attributes& parameters = {});

private:
    ItemFactory();
    static void readXMLNodeStart(void* factory, const char* name, const char** attributes);
    static void readXMLNodeEnd(void* factory, const char* name);
    Object* createObject(const char* name, const char** attributes);

    std::map<std::string, Construct> registry;
    std::vector<std::unique_ptr<Object>> containers;
    std::vector<Object*> open; // for each open element its object, or null when it made none
};

} // namespace Tessary::Umbrane::Framework

// How much of each edge of the screen the docked and anchored palettes take.
Rect DockedMargins();
// Tells every object of the layouts, one of Framework::Messages.
void NotifyLayouts(const char* message);
// Hides their windows together with the other palettes, or brings them back.
void PutLayoutsAway(bool away);
bool LayoutsArePutAway();
