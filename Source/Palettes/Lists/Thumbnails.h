// The small pictures of a document, its layers and masks.
#pragma once

#include <memory>

// One document's thumbnails. They are made when asked for and stay until their owner changes.
class CThumbnails {
public:
    virtual ~CThumbnails() = default;
    virtual void Dirty(const void* owner) = 0;
    virtual void DirtyCombined() = 0; // the picture of the whole document
    virtual void Empty() = 0;
};

std::unique_ptr<CThumbnails> CreateThumbnailContainer();

// How large layers and masks show theirs in the palettes: 0 none, 1 small, 2 medium, 3 large.
int layer_thumbnail_mode();
int mask_thumbnail_mode();
