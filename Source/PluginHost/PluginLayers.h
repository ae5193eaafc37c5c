// Layers that plug-ins render, and lenses, which show what lies below them changed.
#pragma once

#include "Platform/Basics/Types.h"

#include <functional>

struct canvas;
struct cruiser;
struct cruiser_plugin;
struct picture;
struct plugin_operation;
struct plugin_record;

inline constexpr uint32_t kPluginFixedSize = 0x8; // among a layer's flags: only its plug-in may size it

// Has the lenses over a rectangle render again and, with redraw, shows the rectangle. Null: all layers, everything.
void inval_back(canvas* doc, cruiser* item, const Rect* r, bool update_lenses, bool redraw);
void pf_update_lens(picture* p, const Rect* r);
// Has a plug-in layer render a rectangle of its planes again, or all of them.
void pf_render(cruiser_plugin* item, const Rect* r);

// Strokes that change what a plug-in renders from keep it loaded.
void pf_lock(cruiser* item);
void pf_unlock(cruiser* item);
extern bool plugin_floater_locked;

// Makes plain image layers of a shape, text, reference, plug-in, watercolour or ink layer, or of those in a group; null
// is the current layer. The item is gone afterwards and its successor is current. False when it stays.
bool commit_to_floater(cruiser* item);
bool commit_to_floater_dialog(cruiser* item); // after asking
// One question for all such items of the active document that are wanted. True when none is left; records nothing.
bool commit_layers_dialog(const std::function<bool(const cruiser*)>& wanted);

// Strokes on a plug-in layer paint what the plug-in renders from.
extern bool plugin_floater_base_draw;

// A plug-in layer lets go of its plug-in, which is unloaded when no layer holds it any more.
void release_plugin(plugin_record* plugin, bool lens, bool loaded);
// A copy, linked nowhere; null when the plug-in cannot make one.
cruiser_plugin* pf_copy(cruiser_plugin* item);
// Puts an image layer in its place; false when nothing has changed.
bool pf_to_floater(cruiser_plugin* item);

void pf_options(cruiser_plugin* item); // its settings
// Tells the plug-in what each side has gained; all 0 after a scaling. Other items are left alone.
void pf_resize(cruiser* item, const Rect& by);
void pf_private_undo(const plugin_operation& record, bool redo);

// The kind of plug-in layer that would be made next, or -1, and whether it works on a selection.
int16_t get_current_pfloater();
bool cur_pfloater_needs_selection();
bool pfloater_needs_selection(int16_t kind);
void pf_variant_load(const unsigned char* identifier); // a brush may name the kind
void invoke_AIplugin_floater(int16_t position);        // has that kind, from 1, make a layer
void clear_pfloaters();                                // forgets all kinds
