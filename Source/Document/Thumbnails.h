// The small pictures of a document, its layers and masks.
#pragma once

#include "Platform/Drawing/QuickDraw.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>

struct canvas;
struct cruiser;
struct layer_mask;
struct user_mask;

// One document's thumbnails. They have the document's proportions, with `size` pixels on the longer side; they are made
// when asked for, and are good until their owner changes.
class CThumbnails {
public:
    explicit CThumbnails(canvas* document = nullptr); // null: whichever is active
    ~CThumbnails();

    // Null without an owner, for a group, and without memory.
    PixMapHandle Get(canvas* document, int16_t size); // with all its layers
    PixMapHandle Get(cruiser* item, int16_t size);    // by itself; a document: its canvas alone
    PixMapHandle Get(user_mask* channel, int16_t size);
    PixMapHandle Get(layer_mask* mask, int16_t size);

    bool IsDirty(const void* owner, int16_t size) const;
    void Dirty(const void* owner) { owners_.erase(owner); }
    void DirtyCombined() { combined_.clear(); }
    void Empty();
    // For an owner that is freed: another may come to the same address.
    static void Forget(const void* owner);

private:
    struct MapDisposer {
        void operator()(PixMapHandle map) const;
    };
    using Sizes = std::map<int16_t, std::unique_ptr<PixMap*, MapDisposer>>;
    // Composites a row of the document over the line.
    using LineSource = std::function<void(int row, std::span<uint32_t> line)>;
    // On a ground of one colour, or on a checkerboard. The rows may be those of a document that is so much smaller.
    PixMapHandle Get(Sizes& sizes, const canvas* document, int16_t size, std::optional<uint32_t> ground,
                     const LineSource& source, int16_t reduction = 1);
    PixMapHandle GetDrawn(cruiser* item, int16_t size); // a shape or text

    canvas* document_;
    std::map<const void*, Sizes> owners_;
    Sizes combined_;
};
std::unique_ptr<CThumbnails> CreateThumbnailContainer(canvas* document = nullptr);
