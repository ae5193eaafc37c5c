// Services that are called but not built yet, each with the answer for "not available". A line goes when its owner
// is built; the file only shrinks towards the end.
#include "Platform/Basics/Types.h"

#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/BrushLibrary/TrackerLists.h"
#include "Source/CanvasOps/CanvasSizeEngine.h"
#include "Source/CanvasOps/Crop.h"
#include "Source/CanvasOps/Layers/LayerAttributes.h"
#include "Source/CanvasOps/Layers/LayerPanel.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/Colour/ColourManagement.h"
#include "Source/Colour/ColourSetPalette.h"
#include "Source/Colour/ColourState.h"
#include "Source/Colour/Mixer/MixerPad.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/ImagePortfolio.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/ContentLibraries/PortfolioFile.h"
#include "Source/ContentLibraries/Weaving.h"
#include "Source/Distortion/Mosaic.h"
#include "Source/Document/ClipboardCommands.h"
#include "Source/Document/Collapse.h"
#include "Source/Document/FloatingLayers.h"
#include "Source/Document/Undo/UndoCommands.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Annotations.h"
#include "Source/DocumentView/Overlays/GoldenGrid.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Overlays/LayoutGrid.h"
#include "Source/DocumentView/Tools/CloneMarkers.h"
#include "Source/DocumentView/Tools/StraightLines.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/FileIO/OpenAndSave.h"
#include "Source/Framework/StringTable.h"
#include "Source/Palettes/InfoPalette.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Palettes/Lists/Thumbnails.h"
#include "Source/Palettes/PackedPalettes.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteMode.h"
#include "Source/Palettes/PaletteObject.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/PluginHost/PluginBrushes.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Scripting/Controls.h"
#include "Source/Scripting/ListEditor.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/RecordingSessions.h"
#include "Source/Scripting/ScriptLibrary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/MagicWand.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/Masks/ChannelList.h"
#include "Source/Selections/Masks/LayerMasks.h"
#include "Source/Selections/PathPrimitives.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PathRendering.h"
#include "Source/Selections/Reselect.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/Shape.h"
#include "Source/Shapes/ShapeCommands.h"
#include "Source/Shapes/ShapeGeometry.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/Shapes/ShapeRaster.h"
#include "Source/Shell/Commands/CommandHandlers.h"
#include "Source/Shell/Commands/FunctionDispatcher.h"
#include "Source/Shell/Cursors.h"
#include "Source/Shell/PreferenceDialogs.h"
#include "Source/Shell/Preferences.h"
#include "Source/Shell/Welcome/Help.h"
#include "Source/Shell/Welcome/WelcomeDialog.h"
#include "Source/Shell/WindowObjects.h"
#include "Source/Text/TextLayer.h"
#include "Source/ToneEffects/TransferTables.h"
#include "Source/VuvudAzo/BLMenus.h"
#include "Source/WetMedia/DigitalWet.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourLayer.h"
#include "Source/Workspaces/CustomiseDialog.h"
#include "Source/Workspaces/WorkspaceManager.h"
#include "Source/autopainting/AutoPaintingPalette.h"
#include "Source/autopainting/Underpainting.h"
#include "Source/brushcontrols/ColourVariability.h"
#include "Source/strokes/StrokeDriver.h"
#include "Source/strokes/StrokeLibrary.h"

// Document: undo records of text and plug-in layers, cached layers, clone sources that travel with a document, grids
void update_undo_redo_state() {}
void add_undo_text_insert(cruiser*, int16_t, const char*) {}
void add_undo_text_delete(cruiser*, int16_t, int16_t, const char*) {}
void add_undo_text_parameters(cruiser*) {}
void add_undo_text_curve_parameters(cruiser*) {}
bool add_undo_plugin_floater_picture(plugin_operation*) { return false; }
bool add_undo_plugin_floater(plugin_operation*) { return false; }
// Document: undo steps, cached layers, clone sources that travel with a document, grids
picture* cruiser::CreateLMCache() { return nullptr; }
void canvas::UpdateEmbeddedCloneSource() {}
void canvas::DeleteEmbeddedCloneSource() {}
void rec_create_floater(int16_t, int16_t, int16_t, int16_t, bool) {}
void render_grid(const UmbrEditArea&, uint32_t*, const Rect&) {}

// Selections
void update_layer_corner_info(bool) {}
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

void dirty_selection(const Rect*) {}
void render_frisket_queue(picture*, queue*, Rect*) {}
void external_set_pencil(int16_t) {}
void assure_frisket_display(UmbrEditArea&) {}
void clear_friskets(picture*, Rect*, bool) {}
void fri_reset(bool) {}
void inval_marquee_bits() {}
bool apply_layer_mask(cruiser*) { return false; }
void new_layer_mask_from_trans(cruiser*) {}
void update_canvas_view_mask() {}

// DocumentView
Fixed rubberlast[2];
void update_golden_grid_controls(bool) {}
void update_layout_grid_controls(bool) {}
grid_def global_grid_definition;
bool grid_tracing = false;
void save_grid_settings() {}
void restore_grid_settings() {}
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
void translate_shape(shape*, const Fixed*) {}
void translate_text(text_cruiser*, const Fixed*) {}
void render_shape(shape*, const Rect*, int16_t, uint32_t*, int16_t, int16_t, const Rect*, bool, bool, bool) {}
void screen_render_shape(shape*, const COffsetAffine2D&, uint32_t*, int16_t, int16_t, const Rect*, bool) {}
bool rasterize_shape_into_floaters(shape*, layer**, layer**) { return false; }

// Canvas operations
void flo_reset(bool) {}
void redo_floating_picture() {}
void new_feather_value(picture*, Fixed, bool) {}
void canvas_size_picture_translate(UmbrEditArea&, picture*, int16_t, int16_t, bool, bool) {}
void redo_reference(layer*) {}
void refresh_flo_list() {}
void init_flo_list() {}
void destroy_crop_info(canvas*) {}
bool animate_crop(UmbrEditArea&) { return false; }
void remove_crop_rect(UmbrEditArea&) {}
void dispose_pyramid(pyramid*) {}
void share_pyramid(pyramid*) {}

// Content libraries, strokes, brush controls
picture* clone_source = nullptr;
double clone_src[4][2], clone_dest[4][2];
int16_t clone_org_h[4], clone_org_v[4], clone_dest_h[4], clone_dest_v[4];
int16_t clone_cnt = 0, clone_max = 0, clone_awaiting = 0;
int16_t clone_delta_h = 0, clone_delta_v = 0, master_clone_delta_h = 0, master_clone_delta_v = 0;
bool clone_following = false;
Fixed master_clone_following_amount = 0;
void add_clone_dest_cp(Point) {}
bool clone_marker_onscreen = false;
void init_clone_marker() {}
void update_clone_marker(int16_t, int16_t) {}
void remove_clone_marker() {}
void clone_screen_update(Point) {}
void redraw_clone_marker() {}
picture* GetCurrentPatternFromLibrary() { return nullptr; }
void set_clone_to_pattern(picture*) {}
bool can_align_to_path() { return false; }

// Wet media
Fixed global_wet_fringe = 0;
void DigitalWet::Translate(int, int) {}
void DigitalWet::ApplyWetPaint(uint32_t*, const uint32_t*, int32_t, Fixed) {}
void DigitalWet::ApplyWetPaintLayer(uint32_t*, const uint32_t*, int32_t, Fixed) {}
bool create_impasto_db(picture*) { return false; }
water_color_layer* water_color_layer::Create(canvas*, const Rect*) { return nullptr; }
bool water_color_layer::suspension_loop(Rect*) { return false; }
void water_color_layer::draw_R(const Rect*, bool) {}
liquid_ink_layer* liquid_ink_layer::Create(canvas*, const Rect*) { return nullptr; }

// Palettes
bool restore_new_interface_data(int16_t) { return true; }
void save_interface_data(int16_t, const std::string&, ResType) {}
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
void pf_render(cruiser_plugin*, const Rect*) {}
void pf_update_lens(picture*, const Rect*, bool) {}
void release_plugin(plugin_record*, bool, bool) {}
plugin_brush* plugin_brush_pcp = nullptr;
void update_plugin_brushes() {}
bool plugin_brush_is_loaded(const unsigned char*) { return false; }
bool set_brush_type(const unsigned char*, BrushDefinition*) { return false; }

// Scripts, shell
bool full_playback = false;
void rec_token(int16_t) {}
void ApplyUnderpainting() {}
void ResetUnderpainting() {}
bool temp_suspend_broadcasting() { return false; }
void temp_resume_broadcasting(bool) {}
#include "Platform/Windows.h"
#include "RIPLib/Source/StrokeBrushes/BitmapBrush.h"
#include "RIPLib/Source/StrokeBrushes/BristleBlend.h"
#include "RIPLib/Source/StrokeBrushes/BristleBrush.h"
#include "RIPLib/Source/StrokeBrushes/DeformableBrushes.h"
#include "RIPLib/Source/StrokeBrushes/KnifeAndSpray.h"
#include "RIPLib/Source/StrokeBrushes/OilTool.h"
#include "RIPLib/Source/StrokeBrushes/SpatterBrush.h"
#include "Source/Core/DialogPreview.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/DocumentView/Monitors.h"
#include "Source/Shell/Welcome/SplashScreen.h"

// Computed brushes, and brushes that bend.
std::unique_ptr<CBrush> MakeBristleBrush(CBrushType, CBrushGlobals*) { return nullptr; }
std::unique_ptr<CBrush> MakeKnifeBrush(CBrushType, CBrushGlobals*) { return nullptr; }
std::unique_ptr<CBrush> MakeSprayBrush(CBrushType, CBrushGlobals*) { return nullptr; }
std::unique_ptr<CBrush> MakeBristleBlendBrush(CBrushType, CBrushGlobals*) { return nullptr; }
std::unique_ptr<CBrush> MakeSpatterBrush(CBrushType, CBrushGlobals*) { return nullptr; }
std::unique_ptr<CBrush> MakeRenderedBrush(CBrushType, CBrushGlobals*) { return nullptr; }
std::unique_ptr<CBrush> MakeDigitalOilTool(CBrushType, CBrushGlobals*) { return nullptr; }
void CDeformableBitmapBrush::InitializeDeformableMedia(int32_t, int32_t, double, double, double, double, double, double,
                                                       double) {}
void CDeformableBitmapBrush::UpdateDeformableMedia(BrushTrackingState*, bool) {}
void CDeformableBitmapBrush::TerminateDeformableMedia() {}

// Shell/Welcome/SplashScreen
void DisposeSplash() {}
void set_splash_screen_info(const unsigned char*, const unsigned char*) {}

// Core/ResourceHelpers: waits for the windows' objects (Shell/WindowObjects). Windows keep their pictures meanwhile.

// What menus show and ask for
bool pdef_modified() { return false; }
bool brush_uses_clone_color() { return false; }
bool brush_is_computed() { return false; }
bool brush_can_paint_by_itself() { return false; }
bool is_application_brush() { return true; }
bool has_brush_look() { return false; }
int16_t BLTrackerBuddy::get_list_mode() { return 1; }
void BLTrackerBuddy::AdjustLockVariantWording(MenuRef, int16_t) {}
bool display_item_marquee = true;
CUmbraneCMM* GetUmbraneCMM() { return nullptr; }
bool color_set_locked = false;
bool colorset_grid_shown() { return false; }
bool colorset_name_shown() { return false; }
int colorset_visibility() { return 2; }
bool get_color_info_hsv() { return false; }
bool get_report_rgb() { return true; }
bool CColorMixCanvas::IsMixerBrushLoading() { return false; }
bool CColorMixCanvas::IsSubtractiveMode() { return false; }
bool can_use_tracing_paper(canvas*) { return false; }
void use_as_clone_source(canvas*) {}
bool weaving_changed = false;
cruiser* scrap_cruiser = nullptr;
Handle private_scrap_handle = nullptr;
bool collapsable_group(cruiser_group*) { return false; }
bool grid_snapping = false;
bool display_annotations = false;
bool doing_frame_stack() { return false; }
bool frames_start_empty() { return false; }
int16_t InfoPal_GetRGBMode() { return 0; }
int16_t InfoPal_GetPreviewMode() { return 0; }
int16_t selection_list_mode() { return 0; }
int16_t image_list_mode() { return 0; }
int layer_thumbnail_mode() { return 0; }
int mask_thumbnail_mode() { return 0; }
PaletteModeVisibilityHandler& PaletteModeVisibilityHandler::instance() {
    static PaletteModeVisibilityHandler handler;
    return handler;
}
bool PaletteModeVisibilityHandler::isVisible() const { return true; }
void enable_disable_palette_object(bool, palette_obj*, bool) {}
void get_object_function(palette_obj*, unsigned char* name) { name[0] = 0; }
void set_object_label(palette_obj*, const unsigned char*) {}
int palette_visibility(int16_t) { return 2; }
void reset_show_hide_score_card(int16_t, unsigned char*) {}
int16_t get_current_pfloater() { return -1; }
bool cur_pfloater_needs_selection() { return false; }
bool pfloater_needs_selection(int16_t) { return false; }
bool plugin_brush_has_options() { return false; }
void before_install_plugins() {}
bool full_recording = false;
bool script_is_shown() { return false; }
bool script_is_selected() { return false; }
bool script_list_has_scrap() { return false; }
void execute_recording() {}
bool average_legal(const UmbrEditArea*) { return false; }
bool make_compound_legal(const UmbrEditArea*) { return false; }
bool release_compound_legal(const UmbrEditArea*) { return false; }
bool join_legal() { return false; }
bool convert_shapes_to_selections_legal() { return false; }
int tween_legal(const UmbrEditArea*) { return 1; }
bool display_shape_marquee = true;
bool run_control_function(int16_t, palette_obj*, const CMDParams&) { return false; }
void activate_prefs_dialog(int16_t) {}
void do_html_help(int16_t, int16_t, bool) {}
void do_html_help(const std::wstring&, const std::wstring&, bool) {}
void do_video_browser(const std::string&) {}
bool welcome_screen_available() { return false; }
void do_welcome_screen(int16_t, bool) {}
bool text_clipboard_has_text() { return false; }
void LoadVuvudAzoMenus() {}
int16_t brush_creator_background() { return 1; }
portfolio_folder::~portfolio_folder() = default;
portfolio_port* portfolio_folder::GetCurrentPort() const { return nullptr; }
portfolio_port* open_port_file(const unsigned char*, int16_t, int32_t) { return nullptr; }
void close_port_file(portfolio_port*) {}
scr_file* open_script_file(const unsigned char*, int16_t, int32_t, int16_t) { return nullptr; }
void create_script_file(const unsigned char*, int16_t, int32_t) {}
void CWorkspaceManager::Initialize(MenuRef) {}
MenuRef stroke_resource_menu = nullptr;
void redo_stroke_menu() {}
void open_stroke_resource(int16_t, bool) {}
bool stroke_playback = false;
bool is_brush_lab_window(WindowRef) { return false; }

// Commands that do not run yet. Their menu items stay disabled until the line goes.
#define PENDING_COMMAND(name)                                                                                          \
    void name(const CMDParams&) {}
PENDING_COMMAND(CMD16x16Swatches)
PENDING_COMMAND(CMD24x24Swatches)
PENDING_COMMAND(CMD8x16Swatches)
PENDING_COMMAND(CMD8x8Swatches)
PENDING_COMMAND(CMDAddImageToLibrary)
PENDING_COMMAND(CMDAddNozzleToLibrary)
PENDING_COMMAND(CMDAddSwatchToColorSet)
PENDING_COMMAND(CMDAppendColorSet)
PENDING_COMMAND(CMDApplyLighting)
PENDING_COMMAND(CMDApplySurfaceTexture)
PENDING_COMMAND(CMDAutoOstrelin)
PENDING_COMMAND(CMDAutoPlayback)
PENDING_COMMAND(CMDBrightnessContrast)
PENDING_COMMAND(CMDBrushTrackingPrefs)
PENDING_COMMAND(CMDBuildBrush)
PENDING_COMMAND(CMDCanvasCheckeredBox)
PENDING_COMMAND(CMDCanvasColor)
PENDING_COMMAND(CMDCanvasNone)
PENDING_COMMAND(CMDCanvasPattern)
PENDING_COMMAND(CMDCanvasSelectColor)
PENDING_COMMAND(CMDCanvasSize)
PENDING_COMMAND(CMDCaptureBrush)
PENDING_COMMAND(CMDCaptureGrad)
PENDING_COMMAND(CMDCapturePattern)
PENDING_COMMAND(CMDCaptureTexture)
PENDING_COMMAND(CMDChangeMixerBack)
PENDING_COMMAND(CMDCheckOutNozzle)
PENDING_COMMAND(CMDCheckOutPattern)
PENDING_COMMAND(CMDCleanUpPalettes)
PENDING_COMMAND(CMDClear)
PENDING_COMMAND(CMDClearCurrentCanvas)
PENDING_COMMAND(CMDClearScriptListItem)
PENDING_COMMAND(CMDClone)
PENDING_COMMAND(CMDCloneOpen)
PENDING_COMMAND(CMDClonerHardEdge)
PENDING_COMMAND(CMDClonerSoftEdge)
PENDING_COMMAND(CMDClose)
PENDING_COMMAND(CMDCloseAllWindows)
PENDING_COMMAND(CMDCloseScript)
PENDING_COMMAND(CMDColSetShowGrid)
PENDING_COMMAND(CMDColSetShowName)
PENDING_COMMAND(CMDCollapse)
PENDING_COMMAND(CMDColorMask)
PENDING_COMMAND(CMDCommitPluginFloater)
PENDING_COMMAND(CMDCompactColors)
PENDING_COMMAND(CMDConvertMemInfo)
PENDING_COMMAND(CMDConvertTextToShapes)
PENDING_COMMAND(CMDConvertToDefaultLayer)
PENDING_COMMAND(CMDCopy)
PENDING_COMMAND(CMDCopyScriptListItem)
PENDING_COMMAND(CMDCopyVariant)
PENDING_COMMAND(CMDCustomizeColorSets)
PENDING_COMMAND(CustomizeDlg::CMDCustomizeWorkspace)
PENDING_COMMAND(CMDCut)
PENDING_COMMAND(CMDCutScriptListItem)
PENDING_COMMAND(CMDDecreaseMaxRadius)
PENDING_COMMAND(CMDDefinePattern)
PENDING_COMMAND(CMDDelete)
PENDING_COMMAND(CMDDeleteLayer)
PENDING_COMMAND(CMDDeleteMask)
PENDING_COMMAND(CMDDeleteStroke)
PENDING_COMMAND(CMDDeleteVariant)
PENDING_COMMAND(CMDDeselectAllFloaters)
PENDING_COMMAND(CMDDeselectScriptListItem)
PENDING_COMMAND(CMDDrop)
PENDING_COMMAND(CMDDryCanvas)
PENDING_COMMAND(CMDDuplicateMask)
PENDING_COMMAND(CMDEditLook)
PENDING_COMMAND(CMDEditWeave)
PENDING_COMMAND(CMDEqualize)
PENDING_COMMAND(CMDEscapeMode)
PENDING_COMMAND(CMDExportLook)
PENDING_COMMAND(CWorkspaceManager::CMDExportWorkspace)
PENDING_COMMAND(CMDExpressInImage)
PENDING_COMMAND(CMDExpressTexture)
PENDING_COMMAND(CMDFade)
PENDING_COMMAND(CMDFeatherMask)
PENDING_COMMAND(CMDFeatherSelect)
PENDING_COMMAND(CMDFill)
PENDING_COMMAND(CMDFindColor)
PENDING_COMMAND(CMDFineArtPrints)
PENDING_COMMAND(CMDFlipCanvasHoriz)
PENDING_COMMAND(CMDFlipCanvasVert)
PENDING_COMMAND(CMDFlipHorizontal)
PENDING_COMMAND(CMDFlipVertical)
PENDING_COMMAND(CMDFloat)
PENDING_COMMAND(CMDFloatCopy)
PENDING_COMMAND(CMDFloaterLayerMaskAttr)
PENDING_COMMAND(CMDFloatersToggleLargeThumbnailMode)
PENDING_COMMAND(CMDFloatersToggleMediumThumbnailMode)
PENDING_COMMAND(CMDFloatersToggleNoThumbnailMode)
PENDING_COMMAND(CMDFloatersToggleSmallThumbnailMode)
PENDING_COMMAND(CMDGeneralPrefs)
PENDING_COMMAND(CMDGetWeaveColorSet)
PENDING_COMMAND(CMDGrabVideo1)
PENDING_COMMAND(CMDGrabVideo2)
PENDING_COMMAND(CMDGroupFloaters)
PENDING_COMMAND(CMDImageListMode)
PENDING_COMMAND(CMDImageThumbMode)
PENDING_COMMAND(CMDImportBrushLibrary)
PENDING_COMMAND(CMDImportLook)
PENDING_COMMAND(CWorkspaceManager::CMDImportWorkspace)
PENDING_COMMAND(CMDIncreaseMaxRadius)
PENDING_COMMAND(CMDInfoPreviewCanvas)
PENDING_COMMAND(CMDInfoPreviewLayout)
PENDING_COMMAND(CMDInfoRGBActual)
PENDING_COMMAND(CMDInfoRGBHex)
PENDING_COMMAND(CMDInfoRGBPercentage)
PENDING_COMMAND(CMDInvertMask)
PENDING_COMMAND(CMDInvertSelection)
PENDING_COMMAND(CMDInvokeCurrentPluginFloater)
PENDING_COMMAND(CMDIterativeSave)
PENDING_COMMAND(CMDKeyEnd)
PENDING_COMMAND(CMDKeyHome)
PENDING_COMMAND(CMDKeyPageDown)
PENDING_COMMAND(CMDKeyPageUp)
PENDING_COMMAND(CMDLoadMixerColors)
PENDING_COMMAND(CMDLoadMixerScratch)
PENDING_COMMAND(CMDMakeFractalPattern)
PENDING_COMMAND(CMDMakeMixerColorSet)
PENDING_COMMAND(CMDMakeNozzleFromGroup)
PENDING_COMMAND(CMDMakeNozzleFromMovie)
PENDING_COMMAND(CMDMakePaperTexture)
PENDING_COMMAND(CMDMaskAttributes)
PENDING_COMMAND(CMDMasksMenuToggleLargeThumbnailMode)
PENDING_COMMAND(CMDMasksMenuToggleMediumThumbnailMode)
PENDING_COMMAND(CMDMasksMenuToggleNoThumbnailMode)
PENDING_COMMAND(CMDMasksMenuToggleSmallThumbnailMode)
PENDING_COMMAND(CMDMatchPalette)
PENDING_COMMAND(CMDMemoryPrefs)
PENDING_COMMAND(CMDMixerPaletteClear)
PENDING_COMMAND(CMDMoveSelectionDown)
PENDING_COMMAND(CMDMoveSelectionLeft)
PENDING_COMMAND(CMDMoveSelectionRight)
PENDING_COMMAND(CMDMoveSelectionUp)
PENDING_COMMAND(CMDNewLayer)
PENDING_COMMAND(CMDNewLook)
PENDING_COMMAND(CMDNewMask)
PENDING_COMMAND(CMDNewScript)
PENDING_COMMAND(CWorkspaceManager::CMDNewWorkspace)
PENDING_COMMAND(CMDNextDocument)
PENDING_COMMAND(CMDNudgeSelectionDown)
PENDING_COMMAND(CMDNudgeSelectionLeft)
PENDING_COMMAND(CMDNudgeSelectionRight)
PENDING_COMMAND(CMDNudgeSelectionUp)
PENDING_COMMAND(CMDOpenBrushLibrary)
PENDING_COMMAND(CMDOpenBrushLooksLibrary)
PENDING_COMMAND(CMDOpenColorSet)
PENDING_COMMAND(CMDOpenDefaultBrushLooksLibrary)
PENDING_COMMAND(CMDOpenDefaultGradLibrary)
PENDING_COMMAND(CMDOpenDefaultNozzleLibrary)
PENDING_COMMAND(CMDOpenDefaultPaperLibrary)
PENDING_COMMAND(CMDOpenDefaultPatternLibrary)
PENDING_COMMAND(CMDOpenDefaultWeavingLibrary)
PENDING_COMMAND(CMDOpenFile)
PENDING_COMMAND(CMDOpenGradLibrary)
PENDING_COMMAND(CMDOpenImagesLib)
PENDING_COMMAND(CMDOpenNozzleLibrary)
PENDING_COMMAND(CMDOpenPaperLibrary)
PENDING_COMMAND(CMDOpenPatternLibrary)
PENDING_COMMAND(CMDOpenRecent)
PENDING_COMMAND(CMDOpenScript)
PENDING_COMMAND(CMDOpenScriptLibrary)
PENDING_COMMAND(CMDOpenSelectionsLib)
PENDING_COMMAND(CMDOpenWeavingLibrary)
PENDING_COMMAND(CMDPageSetup)
PENDING_COMMAND(CMDPaste)
PENDING_COMMAND(CMDPasteInNewImage)
PENDING_COMMAND(CMDPasteScriptListItem)
PENDING_COMMAND(CMDPlaceFile)
PENDING_COMMAND(CMDPlayMovie)
PENDING_COMMAND(CMDPlaybackScript)
PENDING_COMMAND(CMDPluginFloaterOptions)
PENDING_COMMAND(CMDPrevDocument)
PENDING_COMMAND(CMDPrint)
PENDING_COMMAND(CMDPutColorSetInWeave)
PENDING_COMMAND(CMDQuickClone)
PENDING_COMMAND(CMDQuickGuideMoreHelp)
PENDING_COMMAND(CMDRecordStroke)
PENDING_COMMAND(CMDRemoveSelection)
PENDING_COMMAND(CMDReselect)
PENDING_COMMAND(CMDResetMixerColors)
PENDING_COMMAND(CMDResize)
PENDING_COMMAND(CMDRestoreAllDefaultVariants)
PENDING_COMMAND(CMDRestoreDefaultVariant)
PENDING_COMMAND(CMDRevert)
PENDING_COMMAND(CMDRevertToOriginal)
PENDING_COMMAND(CMDRotate)
PENDING_COMMAND(CMDRotateCanvas)
PENDING_COMMAND(CMDRotateCanvas180)
PENDING_COMMAND(CMDRotateCanvas90CCW)
PENDING_COMMAND(CMDRotateCanvas90CW)
PENDING_COMMAND(CMDSave)
PENDING_COMMAND(CMDSaveAs)
PENDING_COMMAND(CMDSaveBrush)
PENDING_COMMAND(CMDSaveMixerColors)
PENDING_COMMAND(CMDSaveMixerScratch)
PENDING_COMMAND(CMDSaveStroke)
PENDING_COMMAND(CMDSaveSwatchSet)
PENDING_COMMAND(CMDSaveWeave)
PENDING_COMMAND(CMDScale)
PENDING_COMMAND(CMDScriptInsertDelay)
PENDING_COMMAND(CMDScriptOptions)
PENDING_COMMAND(CMDSelectAll)
PENDING_COMMAND(CMDSelectAllLayers)
PENDING_COMMAND(CMDSelectAllScriptListItems)
PENDING_COMMAND(CMDSelectNone)
PENDING_COMMAND(CWorkspaceManager::CMDSelectWorkspace)
PENDING_COMMAND(CMDSelectionDelete)
PENDING_COMMAND(CMDSelectionListMode)
PENDING_COMMAND(CMDSelectionThumbMode)
PENDING_COMMAND(CMDSetBrushLineTool)
PENDING_COMMAND(CMDSetBrushTool)
PENDING_COMMAND(CMDSetBucketTool)
PENDING_COMMAND(CMDSetBurnTool)
PENDING_COMMAND(CMDSetColorSetSortHLS)
PENDING_COMMAND(CMDSetColorSetSortLHS)
PENDING_COMMAND(CMDSetColorSetSortSHL)
PENDING_COMMAND(CMDSetColorSetSortSaved)
PENDING_COMMAND(CMDSetCropTool)
PENDING_COMMAND(CMDSetCurrentImage)
PENDING_COMMAND(CMDSetDirectSelectionTool)
PENDING_COMMAND(CMDSetDodgeTool)
PENDING_COMMAND(CMDSetDropperTool)
PENDING_COMMAND(CMDSetEraserTool)
PENDING_COMMAND(CMDSetFloatingSelectionTool)
PENDING_COMMAND(CMDSetGoldenTool)
PENDING_COMMAND(CMDSetHandTool)
PENDING_COMMAND(CMDSetLassoTool)
PENDING_COMMAND(CMDSetMagicWandTool)
PENDING_COMMAND(CMDSetMagnifierTool)
PENDING_COMMAND(CMDSetNozzleScale)
PENDING_COMMAND(CMDSetOpacityTo10)
PENDING_COMMAND(CMDSetOpacityTo100)
PENDING_COMMAND(CMDSetOpacityTo20)
PENDING_COMMAND(CMDSetOpacityTo30)
PENDING_COMMAND(CMDSetOpacityTo40)
PENDING_COMMAND(CMDSetOpacityTo50)
PENDING_COMMAND(CMDSetOpacityTo60)
PENDING_COMMAND(CMDSetOpacityTo70)
PENDING_COMMAND(CMDSetOpacityTo80)
PENDING_COMMAND(CMDSetOpacityTo90)
PENDING_COMMAND(CMDSetOvalSelectionTool)
PENDING_COMMAND(CMDSetPageRotateTool)
PENDING_COMMAND(CMDSetPaperColor)
PENDING_COMMAND(CMDSetPathAdjusterTool)
PENDING_COMMAND(CMDSetPointTool)
PENDING_COMMAND(CMDSetProportionalGridTool)
PENDING_COMMAND(CMDSetRectSelectionTool)
PENDING_COMMAND(CMDSetRubberStampTool)
PENDING_COMMAND(CMDSetTextTool)
PENDING_COMMAND(CMDSetVuvudAzoBackgroundImage)
PENDING_COMMAND(CMDSharpen)
PENDING_COMMAND(CMDSketch)
PENDING_COMMAND(CMDSnapToGrid)
PENDING_COMMAND(CMDSoften)
PENDING_COMMAND(CMDSourceImageSelectImage)
PENDING_COMMAND(CMDSourceImageUseOpenImage)
PENDING_COMMAND(CMDStandardColors)
PENDING_COMMAND(CMDSubtractiveColorMixing)
PENDING_COMMAND(CMDSwapColors)
PENDING_COMMAND(CMDSwapPalvetColors)
PENDING_COMMAND(CMDTearOffMenu)
PENDING_COMMAND(CMDTightestEnclosingGroup)
PENDING_COMMAND(CMDToggleAlignToPath)
PENDING_COMMAND(CMDToggleAutoBuildBrush)
PENDING_COMMAND(CMDToggleAutoPaint)
PENDING_COMMAND(CMDToggleBrushDrawer)
PENDING_COMMAND(CMDToggleBrushesPalette)
PENDING_COMMAND(CMDToggleCloneColor)
PENDING_COMMAND(CMDToggleColorManagement)
PENDING_COMMAND(CMDToggleColorWheel)
PENDING_COMMAND(CMDToggleControlsPalette)
PENDING_COMMAND(CMDToggleCustomPalette)
PENDING_COMMAND(CMDToggleGeneral)
PENDING_COMMAND(CMDToggleGoldenSection)
PENDING_COMMAND(CMDToggleGrid)
PENDING_COMMAND(CMDToggleInvertPaperGrain)
PENDING_COMMAND(CMDToggleLayerMarquee)
PENDING_COMMAND(CMDToggleLayers)
PENDING_COMMAND(CMDToggleLayoutGrid)
PENDING_COMMAND(CMDToggleMixerBrushLoading)
PENDING_COMMAND(CMDTogglePalettes)
PENDING_COMMAND(CMDToggleQuickGuide)
PENDING_COMMAND(CMDToggleRenderImpasto)
PENDING_COMMAND(CMDToggleRestoration)
PENDING_COMMAND(CMDToggleScreenMode)
PENDING_COMMAND(CMDToggleSize)
PENDING_COMMAND(CMDToggleSourceImageCard)
PENDING_COMMAND(CMDToggleToolsPalette)
PENDING_COMMAND(CMDToggleTracingPaper)
PENDING_COMMAND(CMDToggleUnderpainting)
PENDING_COMMAND(CMDToggleUseStrokeData)
PENDING_COMMAND(CMDTracingPaper)
PENDING_COMMAND(CMDTrackerClearAll)
PENDING_COMMAND(CMDTrackerClearSelected)
PENDING_COMMAND(CMDTrackerListMode)
PENDING_COMMAND(CMDTrackerLockSelected)
PENDING_COMMAND(CMDTrackerStrokeMode)
PENDING_COMMAND(CMDTrackerThumbMode)
PENDING_COMMAND(CMDUnderpaintingApply)
PENDING_COMMAND(CMDUnderpaintingReset)
PENDING_COMMAND(CMDUngroupFloaters)
PENDING_COMMAND(CMDVuvudAzo)
PENDING_COMMAND(CMDWoodcut)
PENDING_COMMAND(CMDZoomIn)
PENDING_COMMAND(CMDZoomOut)
PENDING_COMMAND(CMDZoomToActual)
PENDING_COMMAND(CMDZoomToFit)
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
UmbrEditArea* UmbrEditArea::GetCurrent() { return nullptr; }
UmbrEditArea* UmbrEditArea::GetFromWindow(WindowRef) { return nullptr; }
UmbrEditArea* UmbrEditArea::GetFromPoint(Point) { return nullptr; }
UmbrDocWindow* UmbrEditArea::GetDocWindow() const { return nullptr; }
void UmbrEditArea::UpdateCursor() {}
void UmbrEditArea::InvalidateWindow(const Rect&) {}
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
#include "Source/DocumentView/Tools/PenEnds.h"
#include "Source/DocumentView/WindowEvents.h"
void process_QzTablet_event(const TQzTabletEventData&) {}

#include "Source/BrushLibrary/MethodControls.h"
#include "Source/CanvasOps/Layers/LayerDialogs.h"
#include "Source/CanvasOps/ShiftPattern.h"
#include "Source/DocumentView/Overlays/GridPalettes.h"
#include "Source/DocumentView/Overlays/Rulers.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/FileIO/FileTokens.h"
#include "Source/Framework/ItemFactory.h"
#include "Source/Palettes/ContextMenus.h"
#include "Source/Selections/Fill/PaintBucket.h"
#include "Source/Selections/Paths/PathTransform.h"
#include "Source/Shapes/AttributesDialog.h"
#include "Source/Shapes/PointEditing.h"
#include "Source/Shapes/ShapeDisplay.h"
#include "Source/Shell/RecentDocuments.h"
#include "Source/Text/TextTool.h"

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
void draw_annotations(UmbrEditArea&, picture*) {}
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
void update_rt_corner_info(bool) {}
bool shape_name_dialog(bool) { return false; }
void move_control_points(UmbrEditArea&, const Fixed*) {}
void shapes_update(UmbrEditArea&) {}
void inval_shapes(cruiser_group*) {}
void add_file_to_recent_documents_list(int16_t, int32_t, const unsigned char*) {}
void insert_text_character(canvas*, uint8_t) {}
void delete_text_character(canvas*, uint8_t) {}
void text_tool_return(canvas*) {}
void text_arrow_key(canvas*, uint8_t) {}
void text_arrow_key_select(canvas*, uint8_t) {}
void text_tool_changed(canvas*) {}
#include "Source/Shell/Commands/Shortcuts.h"
bool segmented_strokes = false;
void canvas::SwitchCloneSource(bool) {}
// What strokes call: papers, nozzles, gradients, colours, wells, wet layers, recording.
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/Colour/ColourSet.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/ContentLibraries/PaperGrain.h"
#include "Source/FileIO/Printing/Separation.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Shell/BrushTracking.h"
#include "Source/brushcontrols/MediaControls.h"
#include "Source/brushcontrols/WaterControls.h"
#include "Source/strokes/StrokeTokens.h"
void rec_stroke_start() {}
void rec_point(BrushSavePnt*) {}
void rec_stroke_end() {}
Fixed global_mouse_pressure = kFixedOne;
Fixed global_mouse_wheel = kFixedOne;
Fixed vscale = 50 * kFixedOne, vpower = kFixedOne, pscale = kFixedOne, ppower = 2 * kFixedOne;
void rec_dry() {}
bool try_reuse_dab_from_current_variant() { return false; }
void set_composite_method(int16_t) {}
void set_composite_depth_method(int16_t) {}
Handle color_set_handle = nullptr;
int16_t n_colors_in_set = 0;
uint32_t fore_rgb_color = 0, fore_hsv_color = 0, back_rgb_color = 0x00FFFFFF;
void InvalidateMixerWells() {}
bool GetMixerBrushWells(uint32_t*, uint32_t*, bool&) { return false; }
void CopyToMixerBrushWells(const uint32_t*, bool) {}
void CopyTo2DMixerBrushWells(const uint32_t*) {}
bool ChargeWellFromMixer() { return false; }
uint32_t MixerWellColor(float, float) { return 0; }
int16_t penpic_nrows = 0, penpic_ncols = 0;
void build_brush_notify_change() {}
uint32_t* sample_ramp = nullptr;
void test_update_ramp() {}
picture* structured_clone_source = nullptr;
StructuredCloneParams CurrentNozzle() { return {}; }
Handle grain_body = nullptr;
int16_t grain_nrows = 0, grain_ncols = 0, grain_x_ncols = 0, grain_row_org = 0, grain_col_org = 0;
uint8_t gGrainMin = 0, gGrainMax = 255, gGrainMedian = 128;
void grain_get(int16_t, int16_t, int16_t, uint8_t*) {}
bool GetDirectionalGrain() { return false; }
void printable_color_check(uint32_t*) {}
bool drop_floater_on_layer(canvas*, picture*, bool) { return false; }
void delete_all_friskets(picture*) {}
bool create_impasto(canvas*) { return false; }
void toggle_impasto() {}
void DigitalWet::ApplyEffects(picture*, canvas*, const Rect&, bool, bool, bool) {}
DigitalWet::DigitalWet(picture*, int16_t) {}
void liquid_ink_layer::m2d_draw_R(const Rect*) {}
uint32_t *liquid_ink_layer::gRowVal1 = nullptr, *liquid_ink_layer::gScanBuf = nullptr,
         *liquid_ink_layer::gSoftenBuf = nullptr;
int32_t liquid_ink_layer::gSoftenBufSize = 0;
bool plugin_floater_base_draw = false;
void SetRealBristleGhost(int, int, int, Point*, int, int) {}
BrushSubstitution::BrushSubstitution() = default;
BrushSubstitution::~BrushSubstitution() = default;
BrushSubstitution& BrushSubstitution::instance() {
    static BrushSubstitution none;
    return none;
}
void BrushSubstitution::switchToMain() {}
int16_t stroke_modifiers = 0;
// FileIO
#include "Source/FileIO/DocumentDialogs.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/Native/RiffWriter.h"
bool open_document_file(const char*) { return false; }
bool open_file(const FSSpec*, bool, bool, bool, const unsigned char*) { return false; }
bool open_file(const FSRef*, bool, bool, bool) { return false; }
void auto_open_file(const FSRef*, bool, bool, bool*) {}
canvas* read_file(FSSpec*, bool, bool, bool, bool, bool, bool, bool, bool, unsigned char*, const unsigned char*) {
    return nullptr;
}
bool save_as(canvas*) { return false; }
int16_t write_out_file(canvas*, int16_t, bool, bool, bool) { return -1; }
bool has_selection = false;
int16_t convert_paths_reply = 0;
void UmbrFileType::SetFileType(int16_t index) { type = index; }
void UmbrFileType::SetWindow(WindowRef, bool) {}
bool get_cfs_type(const FSSpec*, OSType*, bool) { return false; }
void set_stdfile_location(int16_t, int32_t, AEDesc*) {}
void get_stdfile_location(int16_t*, int32_t*) {}
void read_filesave_settings(file_save_settings*) {}
void write_filesave_settings(const file_save_settings*) {}
void SavedSFState::Initialize() {}
void SavedSFState::ReadLocations() {}
void SavedSFState::SaveLocations() {}
void SavedSFState::finalize() {}
SFDirectory* SavedSFState::GetDefaultFolder(int16_t) { return nullptr; }
SavedSFState* SavedSFState::GetInstance() {
    static SavedSFState state;
    return &state;
}
void rec_open(const unsigned char*) {}
void rec_save() {}
void rec_save_as(const unsigned char*, int16_t, int16_t) {}
void rec_revert() {}
bool proc_open(int16_t, session_channel*, token_header*, char**, bool) { return false; }
bool proc_close(int16_t, session_channel*, token_header*, char**, bool) { return false; }
bool proc_save(int16_t, session_channel*, token_header*, char**, bool) { return false; }
bool proc_save_as(int16_t, session_channel*, token_header*, char**, bool) { return false; }
bool proc_revert(int16_t, session_channel*, token_header*, char**, bool) { return false; }
#include "Source/Document/SystemClipboard.h"
bool private_scrap_write = false;
bool write_mac_scrap() { return true; }
void update_private_scrap() {}
bool doing_mosaic = false;
bool movie_playing = false;
