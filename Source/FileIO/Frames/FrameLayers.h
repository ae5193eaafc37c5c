// The layers of an open movie. They stay from frame to frame, and a stored frame has them in its pixels as they stood
// when it was left.
#pragma once

#include "Platform/Basics/Types.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"

#include <map>
#include <set>
#include <vector>

struct canvas;
struct cruiser;
struct multiframe_file;
class DigitalWet;

// Whether there are any that are not empty. The movie's file keeps none of them as layers.
bool has_painted_layers(canvas& doc);

class FrameLayers {
public:
    // Those that show are in the frame's pixels from now on.
    void DrawnInto(int32_t frame, canvas& doc);
    bool AreIn(int32_t frame) const { return drawn.contains(frame); }
    // Over a frame that has them they would hide what was painted there, and replace it with the next change. So they
    // are put aside there, until one comes that is without them, or the one at which the user was working with them:
    // there all are back, also those that were hidden elsewhere.
    void Leave(int32_t frame, canvas& doc, bool is_last);
    bool TurnTo(int32_t frame, canvas& doc); // true when it has to be stored again, as they may have changed meanwhile
    // The last frame without them, once it was left: a new one may begin so.
    void CopyLast(canvas& doc) const;
    void Painted(int32_t frame); // it was stored with other paint
    bool ShowAsTurnedTo(canvas& doc) const { return InUse(doc) == shown; }
    // The frame at which the user is working with them, or was last.
    int32_t FrameOfWork(int32_t current, canvas& doc) const {
        return worked_at.frame < 0 || IsWorkedAt(current, doc) ? current : worked_at.frame;
    }
    void Forget() { worked_at.frame = -1; } // what the user was working at: the stored frame holds

private:
    // They are drawn into it, and not put aside; or the user shows all again there, and changes them.
    bool IsWorkedAt(int32_t frame, canvas& doc) const;
    std::set<const cruiser*> InUse(canvas& doc) const; // those that show or would, were they not put aside
    void ForgetLost(canvas& doc);

    std::map<int32_t, std::set<const cruiser*>> drawn;
    std::set<const cruiser*> aside;
    bool in_paint = false;           // the canvas has the frame's layers in its own pixels
    std::set<const cruiser*> shown;  // those in use when the frame was turned to
    const cruiser* chosen = nullptr; // the current layer, when it was put aside
    struct Bare {
        int32_t frame = -1;
        std::vector<uint32_t> pixels; // what it showed without the layers
    };
    Bare worked_at, last;
};

// While the document is lent to other frames, its layers, wet paint and relief are put aside, or they would lie over
// every one. Then it shows its own frame again, as it was.
class DocumentLent {
public:
    explicit DocumentLent(multiframe_file& frames);
    DocumentLent(const DocumentLent&) = delete;
    DocumentLent& operator=(const DocumentLent&) = delete;
    ~DocumentLent();

private:
    multiframe_file& frames;
    const int32_t own_frame;
    std::vector<uint32_t> pixels;
    DigitalWet* const wet;
    const picture_database relief;
    std::vector<cruiser*> hidden;
};
