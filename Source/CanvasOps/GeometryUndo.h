// Changes of a picture's size or placement make new planes and keep the old ones for undo. They are all or nothing: the
// step of undo is opened only when everything has been made.
#pragma once

#include "Source/Document/Undo/UndoItems.h"

#include <cmath>
#include <functional>
#include <vector>

struct canvas;
struct layer;
struct layer_mask;

// A change of places, in pixels.
struct Place {
    double x, y;
    bool operator==(const Place&) const = default;
};
using place_map = std::function<Place(Place)>;

// One that leaves lines straight and parallel.
struct StraightMap {
    Place origin{0, 0}, across{1, 0}, down{0, 1};

    Place operator()(Place at) const {
        return {origin.x + across.x * at.x + down.x * at.y, origin.y + across.y * at.x + down.y * at.y};
    }
    double Growth() const { return std::abs(across.x * down.y - across.y * down.x); }
};
StraightMap straight(const place_map& map);
StraightMap inverse(const StraightMap& map);

class GeometryChange {
public:
    explicit GeometryChange(canvas& doc);
    GeometryChange(const GeometryChange&) = delete;
    GeometryChange& operator=(const GeometryChange&) = delete;
    ~GeometryChange(); // puts back all that was kept, unless it is committed

    // Before they change. What they keep is shared with them: they must get new planes, not write into the old ones.
    void Keep(picture& p); // with its channels, paths and annotations; a document with its grids, guides and view
    void KeepMask(cruiser& item);
    // Keeps the first and gives it the planes and the place of the second, which is disposed of. Its paths and
    // annotations follow a change of the document's places.
    void Replace(picture& p, layer* made, const place_map& map, bool moves_selection);

    // Opens the step, to which more may be added until Finish. False, after a message, when there can be none.
    bool Commit(int16_t kind, int16_t command);
    void Finish();
    bool Fail(); // says that memory is short, unless the user has stopped it; false

private:
    canvas& doc;
    bool had_no_room; // already before
    std::vector<std::unique_ptr<undo_item>> records;
};

// For a step of undo: the mask as it is, before it gets another database or place.
std::unique_ptr<undo_item> kept_mask(layer_mask& mask);

// After the change, and after each undo and redo of it.
void show_geometry(canvas& doc);

Rect mapped_rect(const Rect& r, const place_map& map); // around its corners, to the nearest pixels
double growth_at(Place at, const place_map& map);      // how much longer things become, both ways taken together
