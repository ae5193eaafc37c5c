// The items of a document's layer tree. Every image layer, group, shape, text, plug-in or wet layer is a cruiser;
// the document itself is the root group of its tree.
#pragma once

#include <memory>

#include "Platform/Basics/Types.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "Source/Core/Queue.h"

struct canvas;
struct layer_mask;
struct picture;

// Bits of cruiser::flags; the others belong to shapes.
inline constexpr uint32_t kCruiserFilled = 0x2;
inline constexpr uint32_t kCruiserStroked = 0x4;
inline constexpr uint32_t kCruiserHidden = 0x40;
inline constexpr uint32_t kCruiserRaster = 0x100; // needs, or has, a temporary raster copy
inline constexpr uint32_t kCruiserCloneReference = 0x4000;
inline constexpr uint32_t kCruiserLocked = 0x40000;
// The item has an area in maps for the web. Of the three forms the first counts.
inline constexpr uint32_t kMapArea = 0x400, kMapRectangle = 0x800, kMapOval = 0x1000, kMapOutline = 0x2000;
inline constexpr uint32_t kMapBits = kMapArea | kMapRectangle | kMapOval | kMapOutline;

struct cruiser : queue {
    int16_t kind = CruiserKind::Layer; // the document too
    int16_t level = 0;                 // nesting depth that the last walk wrote
    bool selected = false;
    bool open = false; // a group shown expanded; closed groups count as one item
    bool is_document = false;
    int16_t offset_h = 0; // document position of the item's own pixel (0, 0)
    int16_t offset_v = 0;
    Rect bounds; // in document coordinates
    uint32_t flags = 0;
    Str31 name = {};
    std::unique_ptr<unsigned char[]> note; // 256 bytes with a length-prefixed text, or none
    ::layer_mask* layer_mask = nullptr;    // owned
    bool view_mask = false;                // shown as the grey image of its transparency
    bool view_mask_only = false;
    bool view_mask_over = false;
    bool cache_dirty = false;
    picture* cached_picture = nullptr; // flattened rendering of a group, shape or text, owned

    // The current layer of the active document, or the document itself when no layer is current.
    static cruiser* active_cruiser;

    cruiser();
    // A copy is linked nowhere and still names the source's mask and cache: call CleanLMAttr on it at once.
    cruiser(const cruiser&);
    cruiser& operator=(const cruiser&);
    virtual ~cruiser();

    // Lets go of the item; shared pictures only count down.
    virtual void Dispose();

    void AddNote(const unsigned char* text);
    void TakePlaceOf(const cruiser& other); // hidden and locked like that one, with its note and its area in web pages

    void SetCacheDirty(bool dirty) { cache_dirty = dirty; }
    bool GetCacheDirty();
    picture* GetCachedPicture() const { return cached_picture; }
    void CleanLMAttr();
    void DestroyLMCache();
    // Flattens the item for display and returns the cache, or null when memory runs out. An image layer is its own.
    picture* CreateLMCache();

    bool is_hidden() const { return flags & kCruiserHidden; }
    // Image, watercolour and liquid ink layers keep pixels of their own; the document does too.
    bool has_pixels() const {
        return kind == CruiserKind::Layer || kind == CruiserKind::WaterColor || kind == CruiserKind::LiquidInk;
    }
};

struct cruiser_group : cruiser {
    queue children; // owned, bottom-most first

    cruiser_group();
    cruiser_group(const cruiser_group&) = delete;
    ~cruiser_group() override;
};

// The one way to release an item; null is ignored.
void dispose_cruiser(cruiser* item);

cruiser_group* make_empty_cruiser_group();

// Makes an item the document's current layer, or the document itself with null. Returns the active cruiser.
cruiser* set_floating_picture(canvas* doc, cruiser* item);
void reset_active_cruiser();
