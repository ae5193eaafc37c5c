/*
 * Keeps the brushes that plug-ins register and tracks which of them the current brush definition
 * uses. A brush gets its number on registration; a definition refers to it by that number, which
 * is matched against the list to find the current brush. Messages about locking, options and
 * settings go to the current brush's plug-in alone.
 */
#include "Source/PluginHost/PluginBrushes.h"

#include "Platform/Basics/Text.h"
#include "Platform/Menus/Menus.h"
#include "RIPLib/Source/BrushEngine/PluginBrush.h"
#include "Source/BrushLibrary/BrushDefinition.h"

#include <algorithm>
#include <list>

// Points into the list below, so it has to be reset before that is emptied.
const plugin_brush* plugin_brush_pcp = nullptr;

namespace {

constexpr int16_t kFirstMethod = 100, kFirstStrokeType = 10;
constexpr MenuID kMethodMenu = 2158;

// A list, since its elements stay where they are when more are added, and pointers to them are
// kept.
std::list<plugin_brush> brushes;

const plugin_brush* Find(const unsigned char* identifier) {
    const auto found = std::ranges::find(brushes, TextOf(identifier), [](auto& b) { return TextOf(b.identifier); });
    return found == brushes.end() ? nullptr : &*found;
}

void TellCurrent(std::string_view selector, std::span<uint8_t> settings = {}) {
    AIBrushMessage message;
    message.settings = settings;
    if (plugin_brush_pcp) plugin_brush_pcp->plugin->Send(selector, message);
}

// The old brush's plug-in is unlocked before the pointer changes, because TellCurrent sends to
// whatever it points at. Choosing the same brush again sends nothing.
void MakeCurrent(const plugin_brush* brush) {
    if (brush == plugin_brush_pcp) return;
    TellCurrent(kAIUnlock);
    plugin_brush_pcp = brush;
    TellCurrent(kAILock);
}

} // namespace

const AIBrushSuite& brush_suite() {
    static const AIBrushSuite suite = [] {
        AIBrushSuite made{{reinterpret_cast<SuiteEntry>(add_brush)}};
        BrushEngine_zelkBrushInit(&made);
        return made;
    }();
    return suite;
}

AIErr add_brush(plugin_brush brush) {
    if (!brush.plugin || Find(brush.identifier)) return kAIBadParameter;
    // Methods and stroke types are counted apart, before this one is added: with two methods
    // present, the next gets 102.
    brush.number = static_cast<int16_t>((brush.is_method ? kFirstMethod : kFirstStrokeType) +
                                        std::ranges::count(brushes, brush.is_method, &plugin_brush::is_method));
    brushes.push_back(brush);
    if (!brush.is_method) return 0;
    if (!GetMenuHandle(kMethodMenu)) InsertMenu(NewMenu(kMethodMenu, PStr("")), kInsertHierarchicalMenu);
    AppendMenuItemText(GetMenuHandle(kMethodMenu), brush.identifier);
    return 0;
}

void clear_plugin_brushes() {
    // Must come before the clearing, as the unlock message still reads the current brush.
    MakeCurrent(nullptr);
    brushes.clear();
    if (const MenuRef menu = GetMenuHandle(kMethodMenu)) DisposeMenu(menu);
}

void update_plugin_brushes() {
    const auto found = std::ranges::find_if(brushes, [](const plugin_brush& brush) {
        return brush.number == (brush.is_method ? bdef.pen_type : bdef.stroke_type);
    });
    MakeCurrent(found == brushes.end() ? nullptr : &*found);
}

bool plugin_brush_is_loaded(const unsigned char* identifier) { return Find(identifier); }

bool set_brush_type(const unsigned char* identifier, BrushDefinition* brush) {
    const plugin_brush* found = Find(identifier);
    // Only a definition that already holds a plug-in's number is changed; one with pen_type 5
    // keeps it.
    if (!found || (found->is_method ? brush->pen_type < kFirstMethod : brush->stroke_type < kFirstStrokeType))
        return false;
    (found->is_method ? brush->pen_type : brush->stroke_type) = found->number;
    return true;
}

bool set_plugin_brush_by_identifier(const unsigned char* identifier) {
    const plugin_brush* found = Find(identifier);
    if (!found || !found->is_method) return false;
    bdef.pen_type = found->number;
    // The new brush has to be current before the save, which takes the identifier and the settings
    // from it.
    update_plugin_brushes();
    plugin_brush_variant_save(bdef);
    return true;
}

void plugin_brush_variant_load(BrushDefinition& brush) { TellCurrent(kBrushLoad, brush.private_data); }

void plugin_brush_variant_save(BrushDefinition& brush) {
    if (!plugin_brush_pcp) return;
    std::ranges::copy(plugin_brush_pcp->identifier, brush.identifier);
    brush.pen_control_flags |= PenControlFlag::PluginBrush;
    TellCurrent(kBrushSave, brush.private_data);
}

bool plugin_brush_has_options() { return plugin_brush_pcp && plugin_brush_pcp->has_options; }

void plugin_brush_options() {
    TellCurrent(kBrushOptions);
    // Stores what the options may have changed in the current definition.
    plugin_brush_variant_save(bdef);
}
