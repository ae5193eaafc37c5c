// Changes of a whole document that give every picture in it new pixels and a new place, as one step of undo.
#pragma once

#include "RIPLib/Source/PicDB/PictureDatabase.h"

struct canvas;
struct cruiser;
struct saved_picture;
struct undo_stack_entry;
struct user_mask;

enum class Samples : int8_t {
    colours,     // of a document, with its selection
    transparent, // of a layer
    numbers,     // depth
    masks,       // four to a cell
    records      // what cannot be mixed
};

class NewPictures {
public:
    explicit NewPictures(canvas& doc);
    NewPictures(const NewPictures&) = delete;
    NewPictures& operator=(const NewPictures&) = delete;
    virtual ~NewPictures();

    // The selection goes. False, after a message, when memory is short; all then stays as it was.
    bool Apply(int16_t command);

protected:
    // Where a place of the document comes to lie.
    virtual void Move(double& x, double& y) const = 0;
    virtual Rect NewPage() const = 0;
    // Fills a new plane. The rectangles say where the pixels of both lie in the document.
    virtual void Convert(picture_database& from, const Rect& old_place, picture_database& to, const Rect& new_place,
                         Samples kind) const = 0;

    canvas& doc;

private:
    bool Make();
    bool AddPicture(picture& p, const Rect& to);
    bool AddMask(picture& owner, user_mask& mask, const Rect& from, const Rect& to);
    bool AddLayerMask(cruiser& item);
    saved_picture& Add(picture& owner);
    Rect Moved(const Rect& r) const; // all that it touches
    Point Moved(Point p) const;

    std::vector<std::unique_ptr<saved_picture>> made;
};
