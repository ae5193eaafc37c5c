// Documents for tests: made without windows, freed at the end.
#pragma once

#include <random>

#include "Frameworks/Renderer/Renderer.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/DocumentHooks.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"

// The static makes both set-ups run once per program, and a failure is remembered for later
// callers too.
inline bool PicturesAreReady() {
    static const bool ready = composite_init() && picture_init();
    return ready;
}

// Keeps one document at a time in canvas::main_buffer and frees it with the fixture, so tests need
// not dispose of it themselves.
class DocumentTest : public testing::Test {
protected:
    DocumentTest() {
        EXPECT_TRUE(PicturesAreReady());
        RIP_SetAbsorbtionDensityTables(Renderer::getAbsorptionTable(), Renderer::getDensityTable());
        document_hooks.settings = [] { return DocumentSettings{.averages = true}; };
        composite_start();
        RIP::RRandomData::instance()->Reset(1); // strokes round alike in every run
    }
    ~DocumentTest() override { Close(); }

    canvas* Open(int height, int width, uint32_t color = 0xFFFFFFFF) {
        Close();
        // Gives null for a refused size. Close() ran first, so pointers to the former document are
        // dead by now.
        canvas::main_buffer =
            make_picture(static_cast<int16_t>(height), static_cast<int16_t>(width), nullptr, color, false);
        return canvas::main_buffer;
    }
    void Close() { dispose_cruiser(canvas::main_buffer); }

    // A layer over a rectangle of the document, on top of a group.
    layer* AddLayer(const Rect& r, uint32_t color, cruiser_group* into = nullptr) {
        canvas* doc = canvas::main_buffer;
        layer* item = make_floating_picture(doc, &r, 0xFF000000);
        // Solves document = plane + offset for the layer's origin: r.left = 31 with an origin of
        // 50 gives -19. Fill() below reads the offsets, so they must be set before it.
        item->offset_h = static_cast<int16_t>(r.left - item->origin_h);
        item->offset_v = static_cast<int16_t>(r.top - item->origin_v);
        item->bounds = r;
        item->opacity = 65535;
        item->mask_on = true;
        Fill(item, r, color);
        insqueue((into ? into : doc)->children.prev, item);
        return item;
    }

    // In document coordinates.
    static void Fill(picture* p, Rect r, uint32_t color) {
        // r is a copy, so moving it into plane coordinates leaves the caller's rectangle alone.
        OffsetRect(&r, -p->offset_h, -p->offset_v);
        fill_picture_rect(p, &r, color, true, false);
    }
    // Calls color with document coordinates and writes row by row; the rectangle has to lie within
    // the plane.
    template <typename Color>
    static void Paint(picture* p, Rect r, Color color) {
        std::vector<uint32_t> row(RectWidthOf(r));
        for (int y = r.top; y < r.bottom; ++y) {
            for (int x = r.left; x < r.right; ++x)
                row[x - r.left] = color(x, y);
            p->color_plane->pb_put(y - p->offset_v, r.left - p->offset_h, RectWidthOf(r), row.data());
        }
    }

    // The fixed seed, in a fixture made anew for each test, gives the same numbers in every run.
    std::minstd_rand random{1};
};
