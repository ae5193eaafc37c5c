// How the raster library and the engines see the application's documents. They know a picture, a document or a mask
// only as a pointer; the host answers with these small records, which are good until the document changes.
#pragma once

#include "Platform/Basics/Types.h"

class cruiser;     // any item of a layer tree
class picture;     // an item with pixels
class canvas;      // a document
struct mask_entry; // an entry of a document's mask list
struct user_mask;  // a channel
class IPictureDatabase;

// The planes of a picture. Selection is no plane of its own: its rows are the document's colour pixels under the
// picture, whose top byte is the selection.
enum PictureLayerType : uint8_t {
    kColorPlane = 0,
    kWetPlane = 1,
    kDigitalWetPlane = 3,
    kDepthPlane = 4,
    kSelectionRows = 5,
};

namespace CruiserKind {
enum : int16_t { Layer, Group, Shape, Plugin, WaterColor, LiquidInk, Text = 6 };
}

// How the copies of a pattern lie beside each other: on a grid, or with each row or column shifted.
enum WrapKind : int16_t { kPlainGrid = 1, kRowsShifted, kColumnsShifted };

struct PictureView {
    int16_t height = 0;
    int16_t width = 0;
    int16_t kind = CruiserKind::Layer;
    bool is_document = false;
    bool floating = false;

    // Where the picture's first pixel lies in its document.
    int16_t offset_h = 0;
    int16_t offset_v = 0;

    // The picture repeats as a pattern.
    bool wrap_on = false;
    int16_t wrap_kind = kPlainGrid;
    int16_t wrap_shift = 0;

    // The selection masks this picture, perhaps inverted.
    bool selection_masks = false;
    bool selection_inverted = false;

    // A layer whose transparency works inverted: 255 is opaque.
    bool mask_inverted = false;

    // The usable planes; null where the picture has none.
    IPictureDatabase* color = nullptr;
    IPictureDatabase* wet = nullptr;
    IPictureDatabase* digital_wet = nullptr;
    IPictureDatabase* depth = nullptr;

    IPictureDatabase* plane(PictureLayerType type) const {
        switch (type) {
        case kColorPlane:
            return color;
        case kWetPlane:
            return wet;
        case kDigitalWetPlane:
            return digital_wet;
        case kDepthPlane:
            return depth;
        default:
            return nullptr;
        }
    }
};

struct DocumentView : PictureView {
    uint32_t paper_color = 0x00FFFFFF;
    double view_rotation = 0; // of the page in its window, radians
    mask_entry* selected_mask = nullptr;
    bool saved_for_undo = false; // the open undo step holds the whole document already
};

namespace MaskKind {
enum : uint8_t { Image, Transparency, DocumentChannel, LayerChannel, LayerMask };
}

struct MaskView {
    uint8_t kind = MaskKind::Image;
    user_mask* mask = nullptr;
    IPictureDatabase* plane = nullptr; // four mask pixels in each cell; none for the first two kinds

    bool has_own_plane() const { return kind >= MaskKind::DocumentChannel && kind <= MaskKind::LayerMask; }
};
