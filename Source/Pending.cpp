// Services that are called but not built yet, each with the answer for "not available". A line goes when its owner
// is built; the file only shrinks towards the end.
#include "Platform/Basics/Types.h"

#include "Source/CanvasOps/Crop.h"
#include "Source/CanvasOps/Layers/LayerPanel.h"
#include "Source/Colour/ColourManagement.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Distortion/Mosaic.h"
#include "Source/Document/FloatingLayers.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Annotations.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Tools/CloneMarkers.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/Palettes/Lists/Thumbnails.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteObject.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/PluginHost/PluginBrushes.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/MagicWand.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/Masks/ChannelList.h"
#include "Source/Selections/Masks/LayerMasks.h"
#include "Source/Selections/PathPrimitives.h"
#include "Source/Selections/Reselect.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/Shape.h"
#include "Source/Shapes/ShapeRaster.h"
#include "Source/Shell/Cursors.h"
#include "Source/Shell/MenuBar.h"
#include "Source/Shell/Preferences.h"
#include "Source/Text/TextLayer.h"
#include "Source/ToneEffects/TransferTables.h"
#include "Source/WetMedia/DigitalWet.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourLayer.h"
#include "Source/brushcontrols/ColourVariability.h"
#include "Source/strokes/StrokeDriver.h"

// Document: undo steps, cached layers, clone sources that travel with a document, grids
void dispose_undo_stack_entry(undo_stack_entry*) {}
void dispose_redo_stack_entry(undo_stack_entry*) {}
bool init_other_undo(canvas*, int16_t, int16_t, bool) { return false; }
bool init_operations_undo(int16_t) { return false; }
picture* cruiser::CreateLMCache() { return nullptr; }
void canvas::UpdateEmbeddedCloneSource() {}
void canvas::DeleteEmbeddedCloneSource() {}
void add_undo_insert(cruiser*, picture*) {}
void rec_create_floater(int16_t, int16_t, int16_t, int16_t, bool) {}
void render_grid(const UmbrEditArea&, uint32_t*, const Rect&) {}

// Selections
void update_layer_corner_info(bool) {}
bool is_selection(canvas*, bool*) { return false; }
void do_selection_none(canvas*) {}
void inval_floating_selection(canvas*, cruiser*) {}
void init_edges(canvas*) {}
void put_marquee(UmbrEditArea&, bool) {}
void refresh_mask_list() {}
void cleanup_edges(canvas*) {}
void destroy_wand_info(canvas*) {}
void select_floater(canvas*, cruiser*, bool, bool, bool) {}
void deselect_floater(canvas*, bool) {}
void copy_frisket_queue(queue*, queue*) {}
bool copy_layer_mask(cruiser*, cruiser*, const Rect&) { return false; }
void translate_frisket_queue(queue*, const Fixed*) {}
frisket_backup::~frisket_backup() {}
bool layer_mask_cover_oversize(cruiser*, const Rect&, bool) { return false; }

// DocumentView
grid_def global_grid_definition;
bool grid_tracing = false;
void snap_point_to_grid(Fixed*) {}
void draw_guides(const UmbrEditArea&) {}
void copy_annotations(picture*, picture*) {}
void translate_annotations(picture*, int16_t, int16_t) {}
void draw_clone_control_points(canvas*) {}
bool clone_tracing = false;
void toggle_tracing_paper(bool) {}
float get_tracing_paper_opacity() { return 0.5f; }

// Shapes
shape* copyshape(const shape*) { return nullptr; }
text_cruiser* copytext(const text_cruiser*) { return nullptr; }
void shape_bounds(shape*) {}
void render_shape(shape*, const Rect*, int16_t, uint32_t*, int16_t, int16_t, const Rect*, bool, bool, bool) {}
void screen_render_shape(shape*, const COffsetAffine2D&, uint32_t*, int16_t, int16_t, const Rect*, bool) {}
bool rasterize_shape_into_floaters(shape*, layer**, layer**) { return false; }

// Canvas operations
void flo_reset(bool) {}
void refresh_flo_list() {}
void init_flo_list() {}
void destroy_crop_info(canvas*) {}
bool animate_crop(UmbrEditArea&) { return false; }
void remove_crop_rect(UmbrEditArea&) {}
void dispose_pyramid(pyramid*) {}
void share_pyramid(pyramid*) {}

// Content libraries, strokes, brush controls
picture* clone_source = nullptr;
bool clone_marker_onscreen = false;
int16_t master_clone_delta_h = 0;
int16_t master_clone_delta_v = 0;
void redraw_clone_marker() {}
picture* GetCurrentPatternFromLibrary() { return nullptr; }
void set_clone_to_pattern(picture*) {}
picture* main_drawing_picture = nullptr;
canvas* main_drawing_buffer = nullptr;
bool can_align_to_path() { return false; }

// Wet media
Fixed global_wet_fringe = 0;
void DigitalWet::ApplyWetPaint(uint32_t*, const uint32_t*, int32_t, Fixed) {}
void DigitalWet::ApplyWetPaintLayer(uint32_t*, const uint32_t*, int32_t, Fixed) {}
bool create_impasto_db(picture*) { return false; }
water_color_layer* water_color_layer::Create(canvas*, const Rect*) { return nullptr; }
bool water_color_layer::suspension_loop(Rect*) { return false; }
void water_color_layer::draw_R(const Rect*, bool) {}
liquid_ink_layer* liquid_ink_layer::Create(canvas*, const Rect*) { return nullptr; }

// Palettes
bool palettes_hidden = false;
void hide_palettes(bool) {}
void show_palettes(bool) {}
void end_palettes_hidden() {}
WindowRef get_global_tool_tip() { return nullptr; }
void dispose_global_tool_tip() {}
void deactivate_obj_with_focus() {}
void idle_obj_with_focus() {}
uint32_t window_background_color = 0x1F1F21;
void update_void_dispatcher(int16_t, bool) {}
void enable_disable_objects_in_updt_cat(bool, int16_t, bool) {}
std::unique_ptr<CThumbnails> CreateThumbnailContainer() { return nullptr; }

// Colour, tone effects, mosaics, plug-ins
void preview_colors(const BitMap*, uint32_t*, const Rect*) {}
bool unity_transfer = true;
uint8_t transfer_table_red[256];
uint8_t transfer_table_green[256];
uint8_t transfer_table_blue[256];
uint8_t transfer_table_alpha[256];
void free_mosaic_tile(queue*) {}
void free_mosaic_attributes(queue*) {}
void inval_back(canvas*, cruiser*, const Rect*, bool, bool) {}
cruiser_plugin* pf_copy(cruiser_plugin*) { return nullptr; }
void pf_update_lens(picture*, const Rect*, bool) {}
void release_plugin(plugin_record*, bool, bool) {}
plugin_brush* plugin_brush_pcp = nullptr;
void update_plugin_brushes() {}
bool plugin_brush_is_loaded(const unsigned char*) { return false; }
bool set_brush_type(const unsigned char*, BrushDefinition*) { return false; }

// Scripts, shell
bool full_playback = false;
bool temp_suspend_broadcasting() { return false; }
void temp_resume_broadcasting(bool) {}
prefs_record prefs;
void menu_update() {}
void load_menus() {}
void do_menu(int32_t, int16_t, palette_obj*) {}
OSStatus UpdateMenuRef(MenuRef) { return noErr; }
void undo_paste_enables() {}
std::vector<UmbrEditArea*> windows_on_menu;
#include "Platform/Windows.h"
#include "RIPLib/Source/StrokeBrushes/Brush.h"
#include "RIPLib/Source/StrokeBrushes/DeformableBrushes.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/DialogPreview.h"
#include "Source/DocumentView/Monitors.h"
#include "Source/Shell/Cursors.h"
#include "Source/Shell/Welcome/SplashScreen.h"

// Computed brushes, and brushes that bend.
void CBrushInit() {}
void CBrush::Update(CRect&, bool) {}
void CDeformableBitmapBrush::InitializeDeformableMedia(int32_t, int32_t, double, double, double, double, double, double,
                                                       double) {}
void CDeformableBitmapBrush::UpdateDeformableMedia(BrushTrackingState*, bool) {}
void CDeformableBitmapBrush::TerminateDeformableMedia() {}

// Shell/Welcome/SplashScreen
void DisposeSplash() {}

// DocumentView: windows, tools and what they call.
#include "Source/CanvasOps/TransformHandles.h"
#include "Source/Colour/Dropper.h"
#include "Source/DocumentView/Overlays/BrushGhost.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/DocumentView/Tools/EditingTools.h"
#include "Source/DocumentView/Tools/NavigationTools.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/SelectionTools.h"
#include "Source/VuvudAzo/BLWindow.h"
using Tessary::Umbrane::Tools::CTool;
std::unique_ptr<CTool> MakeEditingTool(int16_t) { return std::make_unique<CTool>(); }
std::unique_ptr<CTool> MakeSubstitutedBrushTool(int16_t) { return std::make_unique<CTool>(); }
bool floater_handles_proc(const DocEvent&, int16_t*) { return false; }
bool rt_floater_hotspots(UmbrEditArea&, const WinPoint&, int16_t*) { return false; }
bool rt_frisket_hotspots(UmbrEditArea&, const DocPoint&, int16_t*) { return false; }
int16_t ptr_down(const DocEvent&, bool, bool, bool) { return 0; }
bool droppering = false;
void dropper_down(const DocEvent&, bool) {}
namespace Tessary::Umbrane::Tools {
CBrushTool::~CBrushTool() = default;
void CBrushTool::OnMouseDown(const DocEvent&) {}
void CBrushTool::OnMouseMove(const DocEvent&) {}
void CBrushTool::OnMouseUp(const DocEvent&) {}
void CBrushTool::OnTrackCursor(const DocEvent&) {}
void CBrushTool::BeginTool(int16_t) {}
void CBrushTool::EndTool(int16_t) {}
void CBrushTool::EraseGhost(UmbrEditArea*, bool) {}
void CBrushTool::AbortAction() {}
void CBrushTool::ResetAction() {}
bool CBrushTool::OnEnterKey() { return false; }
} // namespace Tessary::Umbrane::Tools
// Core/DialogPreview
picture* preview_p = nullptr;
void preview_null_event(const EventRecord&) {}
void preview_mouse_down(const EventRecord&) {}
void preview_inval() {}
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/DocumentView/WindowEvents.h"
#include "Source/DocumentView/Tools/PenEnds.h"
void process_QzTablet_event(const TQzTabletEventData&) {}

#include "Source/BrushLibrary/MethodControls.h"
#include "Source/BrushLibrary/TrackerLists.h"
#include "Source/CanvasOps/Layers/LayerDialogs.h"
#include "Source/CanvasOps/ShiftPattern.h"
#include "Source/DocumentView/Overlays/GridPalettes.h"
#include "Source/DocumentView/Overlays/Rulers.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/FileIO/FileTokens.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/FileIO/OpenAndSave.h"
#include "Source/Framework/ItemFactory.h"
#include "Source/Palettes/ContextMenus.h"
#include "Source/Palettes/InfoPalette.h"
#include "Source/Selections/Fill/PaintBucket.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PathTransform.h"
#include "Source/Shapes/AttributesDialog.h"
#include "Source/Shapes/PointEditing.h"
#include "Source/Shapes/ShapeDisplay.h"
#include "Source/Shell/RecentDocuments.h"
#include "Source/Text/TextTool.h"
#include "Source/autopainting/Underpainting.h"

// DocumentView calls these of other areas.
int16_t get_methods_category() { return 0; }
void AddCurrentBrushToRecent() {}
bool do_floater_options(cruiser*) { return false; }
bool do_liquid_ink_layer_options(cruiser*) { return false; }
void pattern_shift_down(const DocEvent&) {}
void create_crop_info(canvas*) {}
Rect crop_rect(const canvas*) { return {}; }
bool crop_tool_mouse_down(const DocEvent&) { return false; }
void update_crop_info() {}
void dropper_move(const DocEvent&, bool) {}
void dropper_up(const DocEvent&, bool) {}
void DigitalWet::DryAll(picture*, Fixed) {}
void draw_mosaic_overlays(UmbrEditArea&) {}
bool display_annotations = false;
void draw_annotations(UmbrEditArea&, picture*) {}
void update_golden_grid_controls(bool) {}
void update_layout_grid_controls(bool) {}
void init_perspective_grid_palette() {}
void draw_rulers(UmbrEditArea&) {}
void ruler_hit(const DocEvent&) {}
void rec_new_mode(int16_t) {}
std::unique_ptr<CBrushGhost> MakeBrushGhost(UmbrEditArea&, bool) { return nullptr; }
std::unique_ptr<BLEventHandler> MakeBLEventHandler(UmbrEditArea&, bool) { return nullptr; }
void rec_close(bool, const unsigned char*) {}
bool save_current_frame(multiframe_file*) { return false; }
void end_frame_access(canvas*) {}
void show_frame_stack(multiframe_file&) {}
bool write_file(canvas*, bool, bool, bool) { return false; }
void shortenFileName(TQzStringUTF8&, uint32_t) {}
Rect DockedMargins() { return {}; }
void CToolContextMMngr::DoSelect(EventRecord*, int16_t) {}
void InfoPal_SetMousePt(Point) {}
void set_global_tool_tip(WindowRef) {}
WindowRef create_tool_tip(const unsigned char*, Point, WindowRef) { return nullptr; }
void show_tool_controls(int16_t, int16_t) {}
palette_obj* get_obj_with_focus() { return nullptr; }
bool key_to_obj_with_focus(const EventRecord&) { return false; }
void update_short_dispatcher(int16_t, int16_t, bool) {}
void update_fixed_dispatcher(int16_t, Fixed, bool) {}
void pf_options(cruiser_plugin*) {}
void rec_c_string(int16_t, const char*) {}
bool bucket_down(const DocEvent&) { return false; }
void bucket_move(const DocEvent&) {}
void bucket_up(const DocEvent&) {}
void init_bucket_palette() {}
void paint_bucket_options() {}
void activate_canvas(canvas*, bool) {}
int16_t tran_xoff = 0;
int16_t tran_yoff = 0;
void translate_floater(cruiser*) {}
void rec_float_delta_move(int16_t, int16_t) {}
void frisket_draw_select(int16_t) {}
void frisket_new_file() {}
void inval_frisket_commands() {}
bool frisket_hotspots_shown = false;
void toggle_frisket_hotspot_display(UmbrEditArea&) {}
void set_frisket_hotspot_display(UmbrEditArea&, bool) {}
void inval_unrendered_friskets(picture*) {}
bool frisket_adjusting = false;
void frisket_adjust_move(const DocEvent&) {}
void std_terminate(UmbrEditArea&) {}
void nudge_friskets(canvas*, const Fixed*) {}
void do_selection_all(bool) {}
void set_marquee_state(UmbrEditArea&, bool) {}
bool is_floating(canvas* doc) { return doc && doc->current_layer; }
void update_rt_corner_info(bool) {}
void inval_marquee_bits() {}
bool shape_name_dialog(bool) { return false; }
void move_control_points(UmbrEditArea&, const Fixed*) {}
void shapes_update(UmbrEditArea&) {}
void inval_shapes(cruiser_group*) {}
void UpdateWindowModification(WindowRef window, bool modified) { SetWindowModified(window, modified); }
void redo_windows_menu() {}
void add_file_to_recent_documents_list(int16_t, int32_t, const unsigned char*) {}
void insert_text_character(canvas*, uint8_t) {}
void delete_text_character(canvas*, uint8_t) {}
void text_tool_return(canvas*) {}
void text_arrow_key(canvas*, uint8_t) {}
void text_arrow_key_select(canvas*, uint8_t) {}
void text_tool_changed(canvas*) {}
void ApplyUnderpainting() {}
void clear_drawing_buffer() {}
bool IsLayerLocked() { return false; }
void display_brush_caution_icon() {}
#include "Source/Document/Undo/UndoCommands.h"
#include "Source/Shell/Commands/Shortcuts.h"
void add_undo_trans(cruiser*, int16_t, int16_t) {}
void update_undo_redo_state() {}
bool segmented_strokes = false;
bool is_command_enabled(const std::string&) { return false; }
void (*CSCKManager::GetHandler(uint32_t))(const CMDParams&) { return nullptr; }
std::string CSCKManager::GetSCKGuid(uint32_t) { return {}; }
bool in_modal_menu_state = false;
void canvas::SwitchCloneSource(bool) {}
