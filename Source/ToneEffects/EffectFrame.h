// What all effects do alike: find what to work on, ask, save for undo, change rows under a progress window that can be
// stopped, and record. An effect is its worker, its dialog (see EffectDialog.h) and its token:
//
//   bool negative_rect(const EffectPass& pass) {
//       return change_rows(pass, {kTitle}, [](int, std::span<uint32_t> pixels) {
//           for (uint32_t& pixel : pixels)
//               pixel ^= kColourBits;
//       });
//   }
//   void do_negative(bool playback) {
//       run_effect({token_negative, negative_rect, rec_negative, ask_with<NegativeDialog>}, playback);
//   }
#pragma once

#include "Source/Document/Picture.h"
#include "Source/Selections/SelectionState.h"

#include <functional>
#include <optional>
#include <span>

// The pixel with another colour; its selection or transparency stays.
constexpr uint32_t with_colour(uint32_t pixel, uint32_t colour) {
    return (pixel & ~kColourBits) | (colour & kColourBits);
}

// What the rows of a pass hold. Values of a mask stand in the lowest byte.
enum class EffectPlane { colours, transparency, mask };

// One run of a worker.
struct EffectPass {
    canvas* doc = nullptr;
    picture* target = nullptr; // the document or its current layer
    Rect area;                 // in the target's own pixels
    bool masked = false;       // the selection limits the effect
    bool preview = false;      // rows go to the dialog's pane; no progress is shown
    EffectPlane plane = EffectPlane::colours;
    bool takes_more = false; // a piece that was chosen went back into its layer, all of which is the target

    int width() const { return area.right - area.left; }
    int height() const { return area.bottom - area.top; }
    bool on_layer() const { return target != doc; }
    Rect in_document() const;
    Point document_place(int row) const; // of the row's first pixel
};

// False when it was stopped or has failed, which it says itself. It may throw std::bad_alloc.
using EffectWorker = std::function<bool(const EffectPass&)>;

// --- For workers

struct ProgressTitle {
    int16_t index = 0; // 0: no progress is shown, and the work cannot be stopped
    int16_t list = 1;
};

// The progress window of a pass, until the end of the scope.
class EffectProgress {
public:
    EffectProgress(const EffectPass& pass, ProgressTitle title);
    ~EffectProgress();
    EffectProgress(const EffectProgress&) = delete;
    EffectProgress& operator=(const EffectProgress&) = delete;

    bool Report(double done) const; // false: the user wants to stop
    // For the raster library's filters, as the next of several stages; null when nothing is shown.
    void (*Stage(float share))(float);
    bool Stopped() const;

private:
    bool shown_;
    float done_ = 0;
};

// Hands each row to `change`, top to bottom, and puts what the selection lets through into the target or the preview.
using RowChange = std::function<void(int row, std::span<uint32_t> pixels)>;
bool change_rows(const EffectPass& pass, ProgressTitle title, const RowChange& change);
// The same as the last part of a longer work, from that share of it on.
bool change_rows(const EffectPass& pass, const EffectProgress& progress, double from, const RowChange& change);
// A layer's clear pixels are stored black, which is no colour of theirs. What compares neighbours, counts colours or
// takes lightness looks at the paint as it shows on the paper: as it would be on the canvas, whose pixels stay the
// same.
uint32_t on_paper(const EffectPass& pass, uint32_t pixel);
// The pixel in the colour that shows as `seen` there, through as much paint as it has.
uint32_t off_paper(const EffectPass& pass, uint32_t pixel, uint32_t seen);
// A layer's area ends where its paint does: filters that find edges need some of the paper beside it.
Rect with_paper_beside(const EffectPass& pass, int margin);
// A layer's paint that ends at the page's edge, or less than `reach` beyond it, is taken to go on from there: filters
// would find an edge along the page. Gives the part, in the layer's own pixels, from whose sides it does.
Rect part_that_goes_on(const EffectPass& pass, int reach);
// The target's pixels for a filter that reaches so far; then its colours on the paper. They throw std::bad_alloc.
picture_database copy_to_filter(const EffectPass& pass, const Rect& area, int reach);
picture_database copy_on_paper(const EffectPass& pass, const Rect& area, int reach);

// Only looks at them.
bool read_rows(const EffectPass& pass, ProgressTitle title, const RowChange& look);

// Cells of the target's size to work in. Throws std::bad_alloc.
picture_database scratch_plane(const picture& like, tile_data_type type = kPixelData);

// --- For commands

struct Effect {
    int16_t command; // names the undo step: the effect's token
    EffectWorker work;
    std::function<void()> record = {};
    std::function<bool(const EffectPass&)> ask = {}; // not in playback; false cancels
    bool changes_transparency = false;
    bool changes_masks = false; // that which is selected in the list of masks, in place of the colours
    bool in_scripts = true;     // false: undoing it while a script is recorded leaves that as it is
};

template <class Dialog>
bool ask_with(const EffectPass& pass) {
    return Dialog(pass).DoModal();
}

// The whole sequence. True when the picture was changed.
bool run_effect(const Effect& effect, bool playback);

// Its two halves. The first turns a layer of another kind into pixels, asking unless `quiet`, and gives nothing without
// a document, for a group and for an empty rectangle. The second leaves no trace unless the worker finishes; with
// command 0 nothing is saved for undo.
std::optional<EffectPass> choose_effect_target(bool quiet);
// Nor when `agrees` says no, like a dialog that is cancelled; the layer is then as before.
std::optional<EffectPass> choose_effect_target(bool quiet, const std::function<bool(EffectPass&)>& agrees);
bool apply_effect(const Effect& effect, const EffectPass& pass);
bool effect_was_stopped(); // the last one, by the user

// For effects that also work on what is selected in the list of masks.
EffectPlane selected_plane(const canvas& doc);
