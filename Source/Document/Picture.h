// Pictures carry pixels: up to five tiled planes besides their place in the layer tree. Layers and documents are
// pictures; a document is the background image, the root of its layers and the holder of everything kept for it.
#pragma once

#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "Source/Core/Qz/ByteString.h"
#include "Source/Core/Qz/UnicodeString.h"
#include "Source/Document/ChangedFlag.h"
#include "Source/Document/Cruiser.h"
#include "Source/Document/PageMarks.h"
#include "Source/Document/ViewTransforms.h"

class CThumbnails;
class DigitalWet;
class UmbrEditArea;
class UmbrFileType;
struct CEmap;
struct crop_info;
struct frisket_backup;
struct guide_lists_rec;
struct mask_entry;
struct multiframe_file;
struct plugin_record;
struct pyramid;
struct ruler_rec;
struct WaterWays;

// How a reference layer shows its source: a source point lands on the destination point; offsets from it turn by the
// forwards matrix. The backwards matrix is its inverse. All 16.16.
struct ref_trans {
    Fixed source_x = 0, source_y = 0;
    Fixed forwards_xx = 0, forwards_xy = 0, forwards_yx = 0, forwards_yy = 0;
    Fixed backwards_xx = 0, backwards_xy = 0, backwards_yx = 0, backwards_yy = 0;
    Fixed dest_x = 0, dest_y = 0;
};

// Anything that is to go with its picture.
struct picture_attachment {
    virtual ~picture_attachment() = default;
};

// What the paint bucket has filled with one colour.
struct poured_area {
    Point seed; // in the picture's own pixels
    uint32_t colour;
    int16_t tolerance;
};

struct picture : cruiser_group {
    Rect effect_rect;        // on a document: what effects and new layers act on
    Rect layer_effect_rect;  // on a layer: what cut and clear act on
    Rect effect_screen_rect; // on a document: effect_rect in the window
    bool floating = false;   // the planes carry a margin and whole tiles, see make_floating_picture
    int16_t use_count = 0;   // extra holders
    int16_t height = 0;
    int16_t width = 0;
    int16_t origin_h = 0; // on a floating picture: where in the planes its first rectangle starts
    int16_t origin_v = 0;

    picture_database color_plane; // top byte: selection in a document, transparency in a layer; 0 selected, opaque
    picture_database wet_plane;
    picture_database depth_plane;
    picture_database digital_wet_plane;
    picture_database mosaic_plane;

    Rect selection_bounds;
    queue friskets; // selection paths, owned
    int32_t feather_state = 0;
    int32_t feather = 0;

    bool marquee_shown = false;
    bool selection_from_paths = false; // its bytes are rendered from its paths
    bool selection_pixels = false;     // the selection is held as pixels, not rendered from its paths
    bool selection_inverted = false;   // the selection masks inverted
    bool selection_masks = false;      // the selection masks this item
    bool selection_active = false;     // a selection exists

    queue annotations;               // owned
    std::vector<poured_area> poured; // since it was opened
    uint8_t mask_channel = 0;

    bool wrap_on = false;
    int16_t wrap_kind = 0; // WrapKind
    int16_t wrap_shift = 0;

    queue user_masks; // channels, owned
    std::unique_ptr<picture_attachment> attachment;
    DigitalWet* digital_wet = nullptr; // owned; null when never painted wet

    picture();
    ~picture() override;
    void Dispose() override;

    // Its colours were changed by others than its own brushes: ink has a new edge there. In its own pixels.
    virtual void ColoursChanged(const Rect& area) {}

    picture_database& plane(PictureLayerType type);
    Rect whole() const { return {0, 0, height, width}; } // in its own pixels
};

struct picture_resolution {
    float resolution = 0; // dots per unit
    int16_t units[4] = {};
};

// How a layer shows, which all copies of it keep.
struct layer_properties {
    bool mask_inverted = false; // the transparency works inverted
    bool mask_on = false;       // the transparency masks the layer
    int16_t method = 0;         // composite method
    int16_t depth_method = 0;   // 0 to 3
    uint16_t opacity = 0;       // 65535 opaque
};

struct layer : picture, layer_properties {
    bool being_painted = false; // a stroke is painting into it; its bounds are recomputed afterwards
    bool mask_visible = false;
    picture_resolution resolution;

    uint8_t ref_kind = 0; // 0 none, 1 ref_source, 2 ref_pyramid
    picture* ref_source = nullptr;
    pyramid* ref_pyramid = nullptr;
    ref_trans ref_transform;
    int16_t ref_shown = 0;
    int16_t ref_interpolation = 0; // 0 nearest pixel, 1 bilinear
    bool ref_retain_mask = false;

    bool is_reference() const { return floating && ref_kind != 0; }
    layer_properties& properties() { return *this; }

    layer() = default;
    ~layer() override;

    // For water: before its planes get or lose tiles, and afterwards, with their old place as counted now.
    virtual void StopFlow() {}
    virtual void KeepWaterInPlace(const Rect& old_planes) {}
    virtual std::shared_ptr<const WaterWays> WaterForUndo() { return nullptr; }
};

// A layer whose pixels a plug-in renders.
struct cruiser_plugin : layer {
    static constexpr uint32_t kSavedPlane = 0x1; // the rendered picture is saved with the document
    static constexpr uint32_t kLens = 0x4;
    static constexpr uint32_t kHoldsPlugin = 0x80;

    plugin_record* plugin = nullptr;
    Handle data = nullptr;
    Handle private_data = nullptr;
    uint32_t plugin_flags = 0;
    layer* rendered = nullptr; // a floating picture, owned

    cruiser_plugin() = default;
    ~cruiser_plugin() override;
};

// What a document keeps of its brush cursor's clone points.
struct ghost_info {
    int16_t points = 0;
};

// A piece of the selection's outline.
struct marquee_edge {
    Fixed x0, y0, x1, y1;
};

struct canvas : picture {
    // The active document, or null.
    static canvas* main_buffer;

    CChangesBool dirty; // unsaved changes
    std::unique_ptr<CThumbnails> thumbnails;
    uint8_t save_state = 0; // 1: it has a file of its own
    std::string kept_in;   // the file that has everything, when the last one saved lacks some; empty when there is none
    bool undo_off = false; // no undo steps are opened

    queue undo_queue; // newest first
    queue redo_queue;
    bool rect_selection = false; // the selection is a plain rectangle
    cruiser* current_layer = nullptr;
    int16_t first_visible_row = 0; // of the layer panel

    // The view. The edit area of the document's window keeps these; see CanvasTransforms for the centres and matrix.
    Fixed zoom = 0; // window pixels per picture pixel
    Fixed log_zoom = 0;
    int32_t scroll_divisor = 0;
    long_rect raster_rect; // the space in which the view scrolls
    long_rect viewport;    // the part of it that is shown
    Rect view_rect;        // the window rectangle of the picture area
    Rect image_rect;       // the part of it that the picture covers
    int32_t margin_v = 0;
    int32_t margin_h = 0;
    Fixed window_centre[2] = {};
    Fixed picture_centre[2] = {}; // shown at window_centre
    Fixed angle = 0;
    Fixed matrix[4] = {};
    CanvasTransforms transforms;

    bool impasto_shown = false;
    CEmap* impasto = nullptr; // owned, made on first display
    int16_t display_values[2] = {};
    bool uncompressed = false; // its native file keeps rows as they are
    uint32_t paper_color = 0;
    float resolution = 0;         // dots per inch
    int16_t units[4] = {};        // in which the user gives the width [1], the height [2] and the resolution [3]
    bool floater_mask_on = false; // mirrors the current layer's mask_on and mask_inverted
    bool floater_mask_inverted = false;
    multiframe_file* frame_stack = nullptr; // of a movie document
    queue mosaic_tiles;
    queue mosaic_attributes;
    std::unique_ptr<ruler_rec> rulers;
    std::unique_ptr<guide_lists_rec> guides;
    int name_counters[7] = {};
    int16_t mask_name_counter = 1;
    mutable mask_entry* selected_mask = nullptr; // these two follow the masks when they are read: get_selected_mask(),
    mutable queue masks;                         // and mask_lines() in Masks/Channels.h
    int16_t first_mask_row = 0;                  // that the palette shows
    std::vector<marquee_edge> marquee_edges;
    std::shared_ptr<crop_info> crop;
    std::unique_ptr<ghost_info> ghost;
    std::shared_ptr<frisket_backup> reselect;
    GoldenGridParam golden_grid;
    LayoutGridParam layout_grid;
    UmbrEditArea* edit_area = nullptr; // the view that shows the document, or null
    std::unique_ptr<UmbrFileType> file_type;
    canvas* embedded_clone_source = nullptr;
    bool embedded_clone_source_invalid = true;
    int32_t meta_undo_group = 0;

    canvas();
    ~canvas() override;

    UmbrEditArea* GetEditArea() const { return edit_area; }
    void Invalidate();
    void Invalidate(const Rect& picture_rect);
    void UpdateWindowTitle();
    mask_entry* get_selected_mask() const;

    // File identity. Folder paths end in their separator or are empty. A name on the disk that is longer than old
    // records allow, or has other letters, goes by a short form in the program.
    void setFileName(const TQzString& name);
    void setFileName(const unsigned char* name);
    void setNameOnDisk(const TQzStringUTF8& name);
    const TQzDynamicString& getFileName() const { return file_name; }
    TQzStringUTF8 getNameOnDisk() const { return name_on_disk.Length() ? name_on_disk : TQzStringUTF8(file_name); }
    void setOriginalFileName(const TQzString& name);
    const TQzDynamicString& getOriginalFileName() const { return source_file_name; }
    void setPathPOSIX(const TQzStringUTF8& folder);
    void setPathHFS(const TQzString& folder);
    const TQzStringUTF8& getPathPOSIX() const { return path; }
    TQzDynamicString getPathHFS() const;
    TQzStringUTF8 getFullPathPOSIX() const;

    void setTutorial() { tutorial = true; }
    bool isTutorial() const { return tutorial; }
    void setMetaUndoGroup(int32_t group) { meta_undo_group = group; }
    int32_t getMetaUndoGroup() const { return meta_undo_group; }

    // The clone source that travels with the document: a hidden layer, from which a document of its own is made when it
    // is needed.
    canvas* GetEmbeddedCloneSource() const { return embedded_clone_source; }
    bool IsEmbeddedCloneSourceInvalid() const { return embedded_clone_source_invalid; }
    void InvalidateEmbeddedCloneSource() { embedded_clone_source_invalid = true; }
    void EmbedCloneSourceFromCanvas(canvas& source);
    void EmbedCloneSourceFromSelf();
    void UpdateEmbeddedCloneSource();
    void SwitchCloneSource(bool on);
    void DeleteEmbeddedCloneSource();

    // Grids that are on follow the picture, which has its new size already.
    void PadGrids(int top, int left, int bottom, int right);
    void FlipGrids(bool horizontal);
    void RotateGrids(double radians, int old_width, int old_height); // against the clock

    // Conversions between picture and window, see ViewTransforms.h for the rounding. Points of two Fixed are x first.
    void _picture_fixed_to_window_fixed(const Fixed* f, Fixed* t) const {
        transforms.picture_fixed_to_window_fixed(f, t);
    }
    void _picture_point_to_window_fixed(Point f, Fixed* t) const { transforms.picture_point_to_window_fixed(f, t); }
    void _picture_fixed_to_window_point(const Fixed* f, Point* t) const {
        transforms.picture_fixed_to_window_point(f, t);
    }
    void _picture_point_to_window_point(Point f, Point* t) const { transforms.picture_point_to_window_point(f, t); }
    void _picture_rect_to_window_rect4(const Rect* f, Fixed* t) const { transforms.picture_rect_to_window_rect4(f, t); }
    void _picture_rect_to_window_rect(const Rect* f, Rect* t) const { transforms.picture_rect_to_window_rect(f, t); }
    void _window_fixed_to_picture_fixed(const Fixed* f, Fixed* t) const {
        transforms.window_fixed_to_picture_fixed(f, t);
    }
    void _window_fixed_to_picture_fixed_vector(const Fixed* f, Fixed* t) const {
        transforms.window_fixed_to_picture_fixed_vector(f, t);
    }
    void _window_point_to_picture_fixed(Point f, Fixed* t) const { transforms.window_point_to_picture_fixed(f, t); }
    void _window_point_to_picture_point(Point f, Point* t) const { transforms.window_point_to_picture_point(f, t); }
    void _window_rect_to_picture_rect(const Rect* f, Rect* t) const { transforms.window_rect_to_picture_rect(f, t); }
    void _picture_to_window_pair(int16_t* a, int16_t* b) const;
    Fixed _one_pixel() const;                                   // the size of a window pixel in the picture
    Fixed _at_least_one_pixel() const;                          // the same, but never below 1.0
    void _screen_bounding_rect(const Rect* r, Rect* out) const; // null for the whole picture
    void _picture_fixed_to_raster_long(const Fixed* from, long_point* to) const;
    void _picture_rect_to_raster_longrect4(const Rect* r, int32_t* corners) const;
    void _raster_bounding_longrect(const Rect* r, long_rect* out) const;
    void SnapToGrid(Point* window_point, Fixed* picture_fixed, Fixed* snapped) const;

    // Fills a band of the window with the source as this document's view shows it; see CanvasDisplay.h. True when input
    // was waiting, if the caller lets it stop for that; the band is then not finished.
    bool Image(uint32_t* buffer, const Rect& band, const CanvasTransforms& view, bool may_stop, picture* source);
    // The composited impasto depth of a band in the same way; see DepthDisplay.h.
    bool ImageDepth(uint32_t* buffer, const Rect& band, const CanvasTransforms& view, bool may_stop, picture* source);

private:
    TQzDynamicString file_name;
    TQzStringUTF8 name_on_disk;        // when it is another
    TQzDynamicString source_file_name; // the name under which it was opened
    TQzStringUTF8 path;
    bool tutorial = false;
};

// Redraws a picture rectangle of the document with everything below and above it.
void inval_picture_rect(canvas* doc, const Rect* r);

void free_annotations(picture* p);
void destroy_ghost_info(canvas* doc);

extern uint32_t window_background_color; // what shows around documents
// Fills what the last tiles have beyond the picture with it.
void gray_border(picture* p);

// Start-up: the pixels that displays share.
bool picture_init();
extern std::unique_ptr<uint32_t[]> tr_pixels; // one tile of tracing output

// The scratch block that displays and masked writers share: four rows of n pixels.
bool reallocate_ppof_buffer(int32_t n);
extern uint32_t* ppof_buf;
extern int32_t ppof_pixel_cnt;
