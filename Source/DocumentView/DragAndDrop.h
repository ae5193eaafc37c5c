// Layers and pictures that are dragged into a document's window.
#pragma once

#include "Platform/Windows/Windows.h"

class UmbrEditArea;
struct canvas;

// A drag that may take copies of the selected layers into another document's window. Their outline follows it there.
class DragToOtherPicture {
public:
    DragToOtherPicture(canvas* from, const Rect& layers) : from(from), layers(layers) {}
    // False where no other picture is.
    bool Follow(Point global);
    // False when it didn't end over one, which becomes the current document. Layers that the last step has made for
    // this go again.
    bool Finish(bool made_for_this);

private:
    Point OntoPage() const;
    void FlipOutline() const;

    canvas* from;
    Rect layers;
    UmbrEditArea* other = nullptr;
    Point outline_at{};
};

// A picture or its file that is dropped on the window becomes a layer; files of other kinds are left to be opened.
void accept_dropped_pictures(WindowRef window, bool accepts);

// Over a card's list in sight, by its update category.
bool is_over_list(int16_t category, Point global);
bool is_over_portfolio(Point global);
// The current layer moves into the image portfolio, as a step of undo. A copy that was made for the drag goes again,
// and what was cut out of the picture for it (the last step has made both) does so when it isn't stored.
void drop_on_portfolio(canvas* doc, bool is_copy, bool made_for_this);
