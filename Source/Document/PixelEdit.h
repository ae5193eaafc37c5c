// The one way in which commands and effects change pixels. They think in places of the document; a layer's planes and
// a layer's mask begin elsewhere. An edit converts, lets the layer grow, saves for undo and redraws:
//
//     PixelEdit edit(*target, DocumentRect(doc->selection_bounds), token_fill, PixelEdit::Covers);
//     edit.change_rows([&](int y, std::span<uint32_t> row) { ... });
//     edit.commit();
#pragma once

#include "Platform/Basics/Types.h"

#include <optional>
#include <span>
#include <vector>

struct canvas;
struct cruiser;
struct layer;
struct mask_entry;
struct picture;
struct undo_stack_entry;

// Rectangles that know where they are counted. Neither becomes the other, or is made of a plain one, without a word.
struct DocumentRect : Rect {
    DocumentRect() = default;
    explicit DocumentRect(const Rect& r) : Rect(r) {}
};
struct PlaneRect : Rect {
    PlaneRect() = default;
    explicit PlaneRect(const Rect& r) : Rect(r) {}
};

// What takes a change: the canvas, a layer, a channel or a layer's mask.
class PixelTarget {
public:
    // The document itself, or one of its layers.
    PixelTarget(canvas& doc, picture& pixels) : doc_(&doc), pixels_(&pixels) {}
    // The channel or layer mask of a line of the mask list; for other lines, the canvas.
    PixelTarget(canvas& doc, mask_entry& line);
    // What a brush would paint on now; nothing while the current item has no pixels of its own.
    static std::optional<PixelTarget> Current(canvas& doc);

    canvas& document() const { return *doc_; }
    picture& pixels() const { return *pixels_; } // of a mask: the picture that it goes with
    layer* as_layer() const;                     // null for the canvas and for masks
    mask_entry* mask() const { return mask_; }

    // These hold until the target grows: take them again after an edit has begun.
    PlaneRect in_planes(const DocumentRect& r) const;
    DocumentRect in_document(const PlaneRect& r) const;
    DocumentRect extent() const; // of all that its planes hold

    // Part of a row, from a place of the document on, as it looks: under wet paint. Beyond the planes there is their
    // background.
    void read(int y, int x, std::span<uint32_t> row) const;
    void read(int y, int x, std::span<uint8_t> row) const; // of a mask, as it is stored

private:
    friend class PixelEdit;
    Point origin() const; // the place in the document where the planes begin
    void grow(const DocumentRect& wanted) const;

    canvas* doc_;
    picture* pixels_;
    mask_entry* mask_ = nullptr;
};

// One undo step on the active document. An edit that ends without commit() leaves no trace.
class PixelEdit {
public:
    enum Reach {
        Recolours, // what is there: the area is cut to the target's planes, a layer keeps its bounds
        Covers     // also what is clear, or clears: a layer or its mask grows over the area, and gets new bounds
    };
    // The command is the token that names the step.
    PixelEdit(const PixelTarget& target, const DocumentRect& area, int16_t command, Reach reach = Recolours);
    PixelEdit(const PixelEdit&) = delete;
    PixelEdit& operator=(const PixelEdit&) = delete;
    ~PixelEdit();

    const PixelTarget& target() const { return target_; }
    const DocumentRect& area() const { return area_; }            // what may change; it can be empty
    PlaneRect planes() const { return target_.in_planes(area_); } // the same, for workers that go to the planes

    // Rows as wide as the area; y is a row of the document.
    void read(int y, std::span<uint32_t> row) const { target_.read(y, area_.left, row); }
    void read(int y, std::span<uint8_t> row) const { target_.read(y, area_.left, row); }
    void write(int y, std::span<const uint32_t> row) const; // on the canvas the top byte, its selection, stays
    void write(int y, std::span<const uint8_t> row) const;

    // Reads, hands over and writes every row. Value is uint8_t for a mask.
    template <typename Value = uint32_t, typename Change>
    void change_rows(Change change) const {
        std::vector<Value> row(static_cast<size_t>(area_.right - area_.left));
        for (int y = area_.top; y < area_.bottom; ++y) {
            read(y, std::span<Value>(row));
            change(y, std::span<Value>(row));
            write(y, std::span<const Value>(row));
        }
    }

    // Before colours change that lie under wet paint: it dries, within the edit.
    void dry_first() const;

    // Closes the step, redraws, and counts the document as changed.
    void commit();

private:
    void save(int16_t command);

    PixelTarget target_;
    DocumentRect area_;
    Reach reach_;
    undo_stack_entry* step_ = nullptr; // null when undo is off, and after the commit
};
