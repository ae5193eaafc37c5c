/*
 * Builds and tears down pictures, layers and documents, and keeps a document's names and folder in
 * agreement. The constructors initialise lists that the destructors later empty. Where a global
 * points to a dying picture or document, the destructor clears it before it frees anything. Redraw
 * requests go out through document_hooks. The last functions fill the border and allocate pixel
 * buffers that displays share.
 */
#include "Source/Document/Picture.h"

#include <cstring>
#include <new>

#include "Frameworks/Renderer/Emap.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/Qz/File.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/DocumentFile.h"
#include "Source/Document/DocumentHooks.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/MosaicTiles.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Thumbnails.h"
#include "Source/Document/Undo/UndoPool.h"

canvas* canvas::main_buffer = nullptr;
uint32_t window_background_color = 0x1F1F21;
std::unique_ptr<uint32_t[]> tr_pixels;
uint32_t* ppof_buf = nullptr;
int32_t ppof_pixel_cnt = 0;

picture::picture() {
    initqueue(&friskets);
    initqueue(&annotations);
    initqueue(&user_masks);
}

// The hook runs while the planes, annotations and masks still exist. A layer or canvas part is
// already destroyed by then, so only the picture's own members can be used.
picture::~picture() {
    if (main_drawing_picture == this) main_drawing_picture = nullptr;
    document_hooks.picture_goes(*this);
    attachment.reset();
    free_annotations(this);
    for (picture_database* db : {&wet_plane, &digital_wet_plane, &mosaic_plane, &depth_plane, &color_plane})
        db->release();
    dispose_mask_params(this);
    free_frisket_queue(&friskets);
    delete digital_wet;
}

// Counts 0 and 1 both mean the last holder. From 2, the first call leaves 1 and the second deletes
// the picture.
void picture::Dispose() {
    if (use_count > 1)
        --use_count;
    else
        delete this;
}

// Any type without a case of its own gets the colour plane; mosaic_plane is not reached from here.
picture_database& picture::plane(PictureLayerType type) {
    switch (type) {
    case kWetPlane:
        return wet_plane;
    case kDigitalWetPlane:
        return digital_wet_plane;
    case kDepthPlane:
        return depth_plane;
    default:
        return color_plane;
    }
}

// A shared source only loses one holder, while a pyramid belongs to this layer and is disposed of
// outright.
layer::~layer() {
    if (!floating) return;
    if (ref_kind == 1 && ref_source) ref_source->Dispose();
    if (ref_kind == 2 && ref_pyramid) dispose_pyramid(ref_pyramid);
}

// The hook comes first because the plug-in's handles and rendered picture are gone after it.
cruiser_plugin::~cruiser_plugin() {
    if (plugin) document_hooks.plugin_goes(*this);
    dispose_cruiser(rendered);
    if (data) DisposeHandle(data);
    if (private_data) DisposeHandle(private_data);
}

canvas::canvas() : file_type(std::make_unique<UmbrFileType>()) {
    for (queue* list : {&undo_queue, &redo_queue, &mosaic_tiles, &mosaic_attributes, &masks})
        initqueue(list);
    transforms.Init(picture_centre, window_centre, zoom, matrix);
}

// This body runs before the picture's destructor, so undo entries and mosaic records are freed
// while the planes are still there.
canvas::~canvas() {
    if (main_drawing_buffer == this) main_drawing_buffer = nullptr;
    if (main_buffer == this) main_buffer = nullptr;
    if (cruiser::active_cruiser == this || (current_layer && cruiser::active_cruiser == current_layer))
        cruiser::active_cruiser = nullptr;
    if (is_document) {
        DeleteEmbeddedCloneSource();
        delete impasto;
        destroy_ghost_info(this);
        free_records<undo_stack_entry>(undo_queue, dispose_undo_stack_entry);
        free_records<undo_stack_entry>(redo_queue, dispose_redo_stack_entry);
        free_records<queue>(mosaic_tiles, free_mosaic_tile);
        free_records<queue>(mosaic_attributes, free_mosaic_attributes);
    }
    dispose_mask_params(this);
}

// The field is null before disposal starts, so nothing that runs during it finds the old pointer
// there.
void canvas::DeleteEmbeddedCloneSource() { dispose_cruiser(std::exchange(embedded_clone_source, nullptr)); }

void canvas::Invalidate() {
    if (edit_area) document_hooks.redraw(this, nullptr, false);
}

void canvas::Invalidate(const Rect& picture_rect) {
    if (edit_area) document_hooks.redraw(this, &picture_rect, false);
}

void inval_picture_rect(canvas* doc, const Rect* r) { document_hooks.redraw(doc, r, true); }

// With name_on_disk empty, getNameOnDisk falls back to file_name, so a stale disk name cannot
// outlive a rename.
void canvas::setFileName(const TQzString& name) {
    file_name = name;
    name_on_disk.Empty();
}
void canvas::setFileName(const unsigned char* name) {
    file_name.FromPPtr(name);
    name_on_disk.Empty();
}
// The name goes to Mac Roman and back. If it returns unchanged, one name serves for both;
// otherwise file_name gets a short form and name_on_disk keeps the exact one.
void canvas::setNameOnDisk(const TQzStringUTF8& name) {
    const std::string real = name.UTF8(), exact = MacRomanFromUTF8(real, 0);
    if (UTF8FromMacRoman(exact) == real) return setFileName(TQzDynamicString(exact));
    file_name = TQzDynamicString(ShortFileName(real));
    name_on_disk = name;
}
void canvas::setOriginalFileName(const TQzString& name) { source_file_name = name; }

// Fewer than two characters leave the path empty. Otherwise it ends in one separator, "/a"
// becoming "/a/", so getFullPathPOSIX can simply append the name.
void canvas::setPathPOSIX(const TQzStringUTF8& folder) {
    if (folder.Length() < 2) {
        path = TQzStringUTF8();
        return;
    }
    path = folder;
    if (!path.IsCharAt(path.Length() - 1, TQzFile::GetPOSIXSeparator())) path += TQzFile::GetPOSIXSeparator();
}

void canvas::setPathHFS(const TQzString& folder) {
    TQzStringUTF8 posix;
    TQzFile::ConvertHFStoPOSIX(folder, posix);
    setPathPOSIX(posix);
}

TQzDynamicString canvas::getPathHFS() const {
    TQzDynamicString hfs;
    if (path.Length()) TQzFile::ConvertPOSIXtoHFS(path, hfs);
    // This also covers a conversion that gave nothing, so the index of the last character below is
    // valid.
    if (hfs.Length() < 2) return {};
    if (hfs[hfs.Length() - 1] != TQzFile::GetHFSSeparator()) hfs += TQzFile::GetHFSSeparator();
    return hfs;
}

TQzStringUTF8 canvas::getFullPathPOSIX() const { return path + getNameOnDisk(); }

void free_annotations(picture* p) { free_records<annotation>(p->annotations); }

void destroy_ghost_info(canvas* doc) {
    if (doc) doc->ghost.reset();
}

// The top byte is forced to 255, which is unselected or transparent here: 0x1F1F21 is written as
// 0xFF1F1F21.
void gray_border(picture* p) {
    if (p->color_plane.valid())
        p->color_plane->FillExtraData(p->width, p->height, window_background_color | 0xFF000000);
}

bool picture_init() {
    tr_pixels.reset(new (std::nothrow) uint32_t[kTileCells]);
    return tr_pixels != nullptr;
}

// The old pixels are lost, even on failure, which leaves a null buffer and a count of 0. The count
// is per row: n = 100 allocates 400 pixels but stores 100.
bool reallocate_ppof_buffer(int32_t n) {
    delete[] ppof_buf;
    ppof_buf = new (std::nothrow) uint32_t[4 * static_cast<size_t>(n)];
    ppof_pixel_cnt = ppof_buf ? n : 0;
    return ppof_buf;
}
