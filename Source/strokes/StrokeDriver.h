// Carries a stroke from the pen's first point to its last: chooses what it paints, hands each point to the brush
// engine, shows the paint while the pen moves, and closes the undo step.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

struct BrushDefinitionRecord;
struct canvas;
struct cruiser;
struct mask_entry;
struct picture;
struct undo_stack_entry;

// --- A stroke

// Positions are 16.16 document pixels; each point comes back as one of the painted picture. Points that follow a
// refused first point paint nothing.
void draw_first_point(BrushSavePnt* p);
void draw_next_point(BrushSavePnt* p);
void draw_end(bool stays = true); // or the caller takes it back, and there is nothing to tell of it

// The same with points of the painted picture, and without a recording: replays enter here. `abortable`: Escape stops
// the stroke.
void brush_first_point(BrushSavePnt* p);
void brush_next_point(BrushSavePnt* p, bool abortable);

// --- What strokes paint: the document, its current layer, or the selected channel

// Chooses it and makes it ready; false when there is nothing to paint or the layer is locked.
bool set_drawing_buffer();
picture* get_drawing_buffer(); // what would be chosen; null without a document
void clear_drawing_buffer();   // to be called when a document goes
bool IsLayerLocked();

extern undo_stack_entry* main_drawing_undo;

// Opens the undo step of a stroke. The engine asks for it with the first dab, through the second form.
void start_undo_for_painting(int16_t command);
void start_undo_stroke_start();
extern bool strokes_share_undo; // they go into the step that is open

// --- Showing paint

// The engine reports each dab here, as a rectangle of the painted picture. It is shown within two ticks, or at once
// with `force`.
void output_point_update(Rect* dab, int16_t, bool force);
void show_waiting_paint(); // at once, as there is time for it
void finish_batch_draw();  // the same, and what happens after a stroke

// --- State that replays, scripts and commands share

extern bool stroke_record;        // the next stroke is to become the stored one
extern bool replaying_stroke;     // the stored stroke is being painted
extern bool draw_in_output_point; // paint shows while the engine works
extern bool stroke_aborted;       // the user has stopped the running stroke
extern uint32_t draw_extents_timestamp;

// Placement and colour of the copy that a replay paints.
extern Fixed stroke_ox, stroke_oy; // offset
extern Fixed stroke_px, stroke_py; // a second one, in dab radii
extern uint32_t stroke_color;
extern Fixed stroke_direc; // written by the engine

// The clone source's colour under a stroke that is painted several times over.
extern uint32_t jitter_color, jitter_fore_rgb_color, jitter_fore_hsv_color;
void sample_jitter_color(const BrushSavePnt& p);

// Some tools paint with another clone source; it is put back when the guard goes.
class CloneSourceSaver {
public:
    CloneSourceSaver();
    ~CloneSourceSaver();
    CloneSourceSaver(const CloneSourceSaver&) = delete;
    CloneSourceSaver& operator=(const CloneSourceSaver&) = delete;

private:
    picture* saved;
};

// Whether the user wants to stop; looks at the events at most once in that many ticks.
bool CheckForUserCancelEx(int32_t interval);
bool test_stroke_abort();

// --- What the brush does to the layer

bool brush_copies_selection(); // it clones, and takes the source's selection along
bool brush_has_own_paint();    // doesn't only smudge, erase, lighten or darken what is there
bool brush_has_own_paint(const BrushDefinitionRecord&);
bool only_changes_paint(); // erases, bleaches or burns
bool brush_builds_up();    // dab by dab along a stroke, whatever its opacity

// The icon that warns of a brush that does not suit the layer.
extern bool show_brush_caution_icon;
bool update_show_brush_caution_icon(); // true when it changed
void display_brush_caution_icon();     // to be called after changes of brush, layer or method
bool brush_is_subtractive();
extern bool layer_needs_gel; // it suits only layers that darken what lies below
