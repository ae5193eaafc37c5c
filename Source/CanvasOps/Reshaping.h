// What flips, turns, scalings and distortions of pictures have in common.
#pragma once

#include "Source/CanvasOps/NewPlanes.h"

class Reshaping {
public:
    virtual ~Reshaping() = default;

    // Gives the item and all that it holds new planes, channels and layer masks; shapes and texts keep their outlines.
    // False when memory is short or the user has stopped it.
    bool Apply(GeometryChange& change, cruiser* item);
    bool ApplyToPicture(GeometryChange& change, picture& p); // without its members and its layer mask
    // The planes alone, as a layer that is linked nowhere; or null.
    layer* Planes(picture& source);
    // The shapes and texts among an item and its members, with records in the open step.
    void ApplyToOutlines(cruiser* item);

    virtual Place Map(Place at) const = 0;
    virtual bool UncoversCorners() const { return false; }
    virtual bool KeepsTexts() const { return false; } // lines stay straight, and nothing is mirrored

protected:
    virtual Rect NewBounds(const Rect& r, const cruiser& of) const = 0;
    virtual bool Fill(const picture* source, const plane_work& work) = 0; // the source is null for masks

    // Through Fill, as a plane. The pixels of its item, if it has any, lay over `before` and are in place.
    virtual bool RemakeMask(user_mask& mask, const Rect& from, const Rect& to, const cruiser& of, const Rect& before);
    virtual void Begin(cruiser&) {} // before each item that is not a member of another
    virtual bool MovesSelection() const { return true; }
    virtual double Growth() const { return 1; }

private:
    bool ApplyToChannel(user_mask& channel, const picture& p, const Rect& old_planes, const Rect& before);
    bool ApplyToMask(GeometryChange& change, cruiser& item, const Rect& before);
};

// The selected layers, as one step of undo: without the images when the current one is a shape, and the other way
// round. Groups may hold both. Texts stay such if they can. What can't be reshaped as it is becomes pixels, when the
// user agrees; images and shapes then go together.
bool reshape_selected(canvas& doc, Reshaping& reshaping, int16_t command, int16_t title);
// The document with everything in it; the step stays open for what is to be added until the change is finished.
bool reshape_document(GeometryChange& change, canvas& doc, Reshaping& reshaping, int16_t command, int16_t title);
// The middle about which they turn and grow: that of the current layer. With a shape it is the mean of the middles of
// what counts, with a text or mixed group that of all.
enum class Counted : uint8_t { shapes_and_groups, all_selected };
Place centre_of_selected(canvas& doc, Counted counted);
// Floats the selection when no layer is current, and asks to commit a single layer that can only be reshaped as plain
// pixels, or a group with one. False when there is nothing to work on then.
bool prepare_reshaping(canvas& doc, bool floats_whole_canvas, bool keeps_texts = false);
// Work that may float or commit layers on its way, as one step of undo. When it answers false, that is taken back.
bool all_or_nothing(canvas& doc, const wchar_t* undo_name, const std::function<bool()>& work);
// Work for a command, all or nothing, which answers whether it was done. Of what is selected on an image layer it takes
// that part alone, as the layer adjuster does; hints say what it takes whole, and when there is no paint. What is
// prepared is a command of its own in scripts, such as committing a layer.
void reshape_by_hand(canvas& doc, const wchar_t* undo_name, const std::function<bool()>& prepare,
                     const std::function<bool()>& work);
// The same for a dialog and what follows it.
void reshape_after_dialog(canvas& doc, const wchar_t* undo_name, bool keeps_texts,
                          const std::function<bool()>& ask_and_reshape);
Rect selected_floaters_rect();
