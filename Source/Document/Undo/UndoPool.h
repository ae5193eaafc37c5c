// Undo steps. All documents share one pool of entries; a change that needs an entry when none is free throws away the
// oldest step of any document. Every restore exchanges what the step holds with the document, so one entry serves undo
// and redo.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Platform/Basics/Types.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "Source/Core/Queue.h"

class DigitalWet;
struct canvas;
struct cruiser;
struct picture;
struct undo_item;
struct user_mask;
struct WaterWays;

// What a step is. Where a partner stands, undo turns the step into it and redo turns it back.
enum undo_kind : int16_t {
    kUndoPixels = 1,
    kUndoFriskets = 2,
    kUndoLayerInserted = 3, // 4
    kUndoLayerRemoved = 4,  // 3
    kUndoLayerReordered = 5,
    kUndoFloated = 6, // 7
    kUndoDropped = 7, // 6
    kUndoLayerReplaced = 8,
    kUndoDropsRedone = 9,    // 10
    kUndoLayersDropped = 10, // 9
    kUndoUngrouped = 12,     // 13
    kUndoGrouped = 13,       // 12
    kUndoReshaped = 21,      // new sizes, flips and turns, see GeometryUndo.h
    kUndoTilesLaid = 24,     // 25
    kUndoTilesErased = 25,   // 24
    kUndoTilesColored = 26,
    kUndoMosaicStarted = 27,
    kUndoGrout = 28,
    kUndoOperations = 30,       // 31
    kUndoOperationsUndone = 31, // 30
    kUndoRecords = 32,          // nothing but records of its own, see UndoItems.h: the choice for new kinds
    kUndoChannelAdded = 33,     // 34
    kUndoChannelRemoved = 34,   // 33
};

// A layer and what stood before it in its list: an item or the list's head.
struct layer_move : queue {
    cruiser* item = nullptr;
    queue* predecessor = nullptr;
};

// What a document knows of its selection besides bytes and paths.
struct saved_selection {
    Rect bounds, effect_rect;
    bool from_paths, pixels, rect, active;
    int16_t drawing_mode;

    explicit saved_selection(const canvas& doc);
};

// How large the planes of a picture are, and where in them its first rectangle starts.
struct planes_size {
    int16_t height = 0, width = 0, origin_h = 0, origin_v = 0;

    planes_size() = default;
    explicit planes_size(const picture&);
    bool is_as_large_as(const picture&) const;
    void exchange(picture&);
};

struct undo_stack_entry : queue {
    uint32_t stamp = 0; // rises from step to step
    bool layer_step = false;
    bool stroke_step = false;     // a stroke on a layer, which may have been a straight line
    bool floater_mask_on = false; // as the document had them
    bool floater_mask_inverted = false;
    bool mask_only = false;
    bool in_pool = false;
    bool second_name = false; // of two commands that share a number, this is the other one
    bool building = false;    // being filled or restored: never thrown away
    bool has_wet = false;
    bool has_depth = false;
    bool has_digital_wet = false;
    bool has_mosaic = false;
    bool aliased = false;    // tiles were handed over rather than copied
    bool undone = false;     // the next restore redoes the step
    bool selected = false;   // part of the document was, before the step
    bool outlined = false;   // a fill that kept the outline of what was a shape or text
    bool on_mask = false;    // the current layer's mask was painted on, before the step
    bool mask_moved = false; // undoing gave the layer mask back from the layer that replaced its owner
    int16_t kind = 0;
    int16_t command = 0;  // script token that names the step
    int16_t commands = 1; // that a script plays in its place, each a step of its own
    std::string menu_name;
    ::canvas* canvas = nullptr;
    picture* target = nullptr;
    planes_size saved_size;
    Point saved_offset;
    std::shared_ptr<const WaterWays> water_ways; // of a wet layer's pixels
    picture_database color, wet, depth, digital_wet, mosaic;
    user_mask* mask = nullptr; // the mask that was saved instead of pixels
    queue* mask_position = nullptr;
    user_mask* saved_mask = nullptr;
    Fixed rubber_end[2] = {}; // where the last straight line ended
    queue friskets;
    cruiser* item = nullptr;
    queue* position = nullptr;          // an item, or the head of a list
    std::vector<const cruiser*> chosen; // the layers that were selected with it; only compared, as they may be gone
    Rect bounds;
    std::optional<saved_selection> selection; // with the paths in `friskets`
    std::shared_ptr<undo_item> deselected;    // what the user put aside after the step; its undo begins with this
    queue removed;
    queue moves; // layer_move
    queue items; // records of changes, see UndoItems.h; shapes have theirs apart
    queue shape_data, shape_attributes;
    queue mosaic_tiles;
    queue mosaic_attributes;
    uint32_t grout_color = 0;
    std::wstring meta_name;
    int32_t meta_group = 0;
};

inline constexpr int kMostUndoLevels = 32;
extern int16_t max_undo_vector; // steps that are kept now
extern int32_t undo_errors_in_operation;
int32_t new_undo_group(); // the number of a group that has no steps yet
extern undo_stack_entry* undo_plugin_limit;
extern undo_stack_entry* redo_plugin_limit;

// The step that saves what its command changes, until done_with_undo: never thrown away for memory. Or null.
extern undo_stack_entry* open_undo_step;
// Keeps a step from being thrown away while it is read or filled.
class KeepUndoStep {
public:
    explicit KeepUndoStep(undo_stack_entry* step) : step(step), before(step && step->building) {
        if (step) step->building = true;
    }
    KeepUndoStep(const KeepUndoStep&) = delete;
    KeepUndoStep& operator=(const KeepUndoStep&) = delete;
    ~KeepUndoStep() {
        if (step) step->building = before;
    }

private:
    undo_stack_entry* step;
    bool before;
};
// The document's newest step, or null.
undo_stack_entry* newest_undo_step(const canvas* doc);
uint32_t newest_undo_stamp(const canvas* doc); // 0 without one

void init_undo_vector();
// A command may take many steps, and uses up one level all the same: only its first is of the pool.
undo_stack_entry* alloc_undo_stack_entry(const canvas* doc);
// The caller has taken the entry off its document's queue.
void dispose_undo_stack_entry(undo_stack_entry* entry);
void dispose_redo_stack_entry(undo_stack_entry* entry);
// The raster library's memory callback: may run inside any tile access.
bool dispose_oldest_undo();
int16_t undo_levels(); // that the user wishes
void redo_max_undo_vector(int16_t levels);
void keep_all_undo_steps(bool on); // while a script plays, which needs as many as its recording had

bool undo_frame_has_ud(const undo_stack_entry* entry); // the kinds with a copy of the colour plane
bool undo_frame_has_allocated_saved_picture(const undo_stack_entry* entry);
bool undo_frame_has_allocated_saved_user_mask(const undo_stack_entry* entry);

// A copy of a plane with the same tiles, all of them empty; false when there is no memory for it.
bool new_undo_copy(picture_database& copy, canvas* doc, const picture_database& live);
// Saves those of a range of tiles that the copy doesn't hold yet; returns whether all could be.
bool undo_save_tile_loop(undo_stack_entry* entry, IPictureDatabase* live, IPictureDatabase* copy, int16_t first_row,
                         int16_t first_column, int16_t last_row, int16_t last_column);
