// Dialogs that show an outline over the current document, in exclusive or, whose handles can be dragged.
#pragma once

#include "Source/CanvasOps/GeometryUndo.h"
#include "Source/Dialogs/DialogHandler.h"

class UmbrEditArea;

class OutlineDialog : public CDialogHandler {
public:
    ~OutlineDialog();
    bool Run(); // DoModal, with the outline taken away afterwards

    static const OutlineDialog* Over(const UmbrEditArea& area); // the open one, or null
    void Xor() const;                                           // shows the outline, or takes it away

protected:
    OutlineDialog(int16_t id, UmbrEditArea& area, const Point* position = nullptr);

    // Places in the picture. The first four are the corners, on the way round; none: no outline.
    void Show(std::vector<Place> places, bool with_handles = true);
    // Follows a press on a handle until the button is up.
    virtual void Drag(int, Place) {}
    void Follow(const std::function<void(Place)>& moved);
    Place InPicture(Point local) const;
    bool TypedNumber(int16_t item, double least, double most, double* value) const; // without a message

    UmbrEditArea& area;

    void OnEventEditWindow(const EventRecord&, Point local) override;

private:
    void PlaceBesideOutline() const;
    Point InWindow(Place at) const;

    std::vector<Place> outline;
    bool has_handles = false, has_position;
};
