// Services that are called but not built yet, each with the answer for "not available". A line goes when its owner
// is built; the file only shrinks towards the end.
#include "Platform/Basics/Types.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/CanvasOps/Crop.h"
#include "Source/CanvasOps/Layers/LayerAttributes.h"
#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/CanvasOps/Layers/LayerDialogs.h"
#include "Source/CanvasOps/Layers/LayerPanel.h"
#include "Source/CanvasOps/Place.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/CanvasOps/TransformHandles.h"
#include "Source/Colour/ColourSetPalette.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Distortion/Mosaic.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/DocumentView/Tools/EditingTools.h"
#include "Source/PluginHost/PluginBrushes.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Fill/FillBitset.h"
#include "Source/Selections/Fill/PaintBucket.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/MagicWand.h"
#include "Source/Selections/Masks/ChannelList.h"
#include "Source/Selections/Masks/Channels.h"
#include "Source/Selections/Masks/LayerMasks.h"
#include "Source/Selections/PathPrimitives.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/Paths/PathRendering.h"
#include "Source/Selections/Paths/PathTransform.h"
#include "Source/Selections/Reselect.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/Commands/CommandHandlers.h"
#include "Source/Shell/Commands/FunctionDispatcher.h"
#include "Source/Shell/WindowObjects.h"
#include "Source/WetMedia/WatercolourLayer.h"
#include "Source/autopainting/Underpainting.h"
#include "Source/strokes/SavedStrokes.h"

// BrushLibrary

// CanvasOps

// Colour
int colorset_visibility() { return 2; }

// ContentLibraries
void build_brush_notify_change() {}
bool open_other_library_file(OSType, const FSSpec&) { return stop_alert(19), false; }
OwnedHandle other_library_icon(LibraryKind, int16_t, const std::string&) { return nullptr; }

// Distortion

// Document

// DocumentView

// FileIO

// PluginHost
plugin_brush* plugin_brush_pcp = nullptr;
void update_plugin_brushes() {}
bool plugin_brush_is_loaded(const unsigned char*) { return false; }
bool set_brush_type(const unsigned char*, BrushDefinition*) { return false; }
void use_plugin_brush_settings(const BrushDefinition&) {}
bool pf_to_floater(cruiser_plugin*, bool) { return false; }
cruiser_plugin* pf_copy(cruiser_plugin*) { return nullptr; }
void pf_render(cruiser_plugin*, const Rect*) {}
void pf_update_lens(picture*, const Rect*, bool) {}
void release_plugin(plugin_record*, bool, bool) {}
int16_t get_current_pfloater() { return -1; }
bool cur_pfloater_needs_selection() { return false; }
bool pfloater_needs_selection(int16_t) { return false; }
bool plugin_brush_has_options() { return false; }
void before_install_plugins() {}
void pf_options(cruiser_plugin*) {}
bool plugin_floater_base_draw = false;
void pf_lock(cruiser*) {}
void pf_unlock(cruiser*) {}

// Scripting

// Selections

// Shell

// WetMedia
void water_color_layer::draw_icon() {}

// Commands that lead nowhere without a service. Their menu items stay disabled until the service is built.
#define WAITING_COMMAND(name, service)

// Commands that do not run yet. Their menu items stay disabled until the line goes.
#define PENDING_COMMAND(name)                                                                                          \
    void name(const CMDParams&) {}
PENDING_COMMAND(CMDFineArtPrints)
PENDING_COMMAND(CMDInvokeCurrentPluginFloater)
PENDING_COMMAND(CMDRevertToOriginal)

// What scripts can't do yet: such a token ends their reading and playing, with the message that it is not known.
#define PENDING_SCRIPT(name)                                                                                           \
    bool proc_##name(int16_t, session_channel*, token_header*, char**, bool) { return error_scripting(19), false; }
