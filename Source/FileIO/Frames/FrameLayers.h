// The layers of an open movie. What an animator may rely on:
// - A frame stays as it looked when it was left, whatever happens to the layers on others. Only ridges of the canvas no
//   longer show through layers: on the frames that follow they can't, and the movie would jump.
// - The layers go along to a new frame, and to the next, unless a later one has them already: then an earlier one was
//   mended with them. A frame takes up those that show when it is changed, or new; looking at it, and hiding layers
//   there, is no change.
// - On all others they are put aside, until the user shows them. So they are over a frame that has them in its paint,
//   as they would show twice, and over one on which the user hid them.
// - Where the user worked with them last all lies as it was left, unless the layers were changed elsewhere.
// - What layers have drawn into a frame is no part of its background. This is what a new frame may begin with, and what
//   lies under the layers in the picture that closing offers, which has all that are in use.
#pragma once

#include "Platform/Basics/Types.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "Source/Core/Queue.h"
#include "Source/Document/Cruiser.h"

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <vector>

struct canvas;
struct multiframe_file;
class DigitalWet;

// Whether there are any that are not empty. The movie's file keeps none of them as layers.
bool has_painted_layers(canvas& doc);

// Wet paint and light on relief become pixels, as they would lie over each frame that takes this one's place.
void flatten_canvas(canvas& doc);
void dry_canvas(canvas& doc); // the same without the light, for one whose pixels are replaced
void with_flat_canvas(canvas& doc, const std::function<void()>& use); // flat only meanwhile

enum class Turn { toNew, again, onward, elsewhere };

class FrameLayers {
public:
    using Layers = std::set<const cruiser*>;

    // The frame was stored, with those in its pixels that show, or without any.
    void Stored(int32_t frame, canvas& doc, bool with_layers);
    bool AreIn(int32_t frame) const { return drawn.contains(frame); }
    void Leave(int32_t frame, canvas& doc); // after it was stored and flattened
    void TurnTo(int32_t frame, canvas& doc, Turn turn);
    void PutBackground(int32_t frame, canvas& doc) const; // of a frame that the canvas shows

    bool SomeAppeared(canvas& doc) const;   // since the frame was turned to
    bool LookAsTurnedTo(canvas& doc) const; // with the canvas; whether they are hidden now doesn't matter
    bool CameAlong() const { return !is_new && look != 0; } // to a frame that was stored without them

    // Whether the frame shows the layers in use over their background.
    bool LieOverBackground(int32_t frame) const;
    // Those and all others in use, but for what the user hid on the last frame.
    void PutOverBackground(canvas& doc, Layers visible, int32_t last_frame) const;

    // The frame as it is now. Its file has no layers, so these are copied when they are others.
    void KeepForRevert(canvas& doc, bool layers_changed);
    void Revert(canvas& doc); // no step of undo may remain

private:
    using Pixels = std::vector<uint32_t>;

    void NoteHidden(int32_t frame, canvas& doc);
    Layers InUse(canvas& doc) const; // those that show or would, were they not put aside
    Pixels BackgroundOf(const Pixels& canvas_now) const;
    picture_database Keep(const Pixels& background, const canvas& doc) const;
    bool IsWorkedAt(int32_t frame, canvas& doc) const;
    bool TakeUpWork(int32_t frame, canvas& doc);
    void ForgetLost(canvas& doc);

    std::map<int32_t, Layers> drawn, left_out;       // those in the paint of a frame, and those that the user hid there
    std::map<int32_t, picture_database> backgrounds; // of frames that have or had layers in their paint

    Layers aside;
    cruiser* chosen = nullptr; // the current layer, when it was put aside

    // The current frame as it was turned to.
    bool is_new = false;
    Pixels canvas_then, bare; // the canvas, and its background; empty when they are the same
    Layers shown;
    size_t look = 0; // of all together, where no layer is in the paint

    struct Work { // where the user worked with the layers last
        int32_t frame = -1;
        Layers visible, in_use;
        picture_database background;
        bool stands = false; // the frame is still as it was left with them
        Pixels canvas;       // as it was left
        size_t look = 0;     // of all together
    } work;

    struct {
        Pixels canvas;
        std::unique_ptr<cruiser_group> copies; // null without memory: then the layers stay as they are
        std::vector<cruiser*> originals;       // in the same order
    } revert_to;
};

// While the document is lent to other frames, its layers, wet paint and relief are put aside, or they would lie over
// every one; and its canvas shows. Then it shows its own frame again, as it was.
class DocumentLent {
public:
    explicit DocumentLent(multiframe_file& frames);
    DocumentLent(const DocumentLent&) = delete;
    DocumentLent& operator=(const DocumentLent&) = delete;
    ~DocumentLent();

    void ShowWork();       // the layers over their background
    void TakeLayersAway(); // for files that would keep hidden ones, too

private:
    multiframe_file& frames;
    const int32_t own_frame;
    std::vector<uint32_t> pixels;
    DigitalWet* const wet;
    const picture_database relief;
    const std::set<const cruiser*> visible;
    const uint32_t hidden; // the canvas's own flag
    queue taken;           // layers
    cruiser* chosen = nullptr;
};
