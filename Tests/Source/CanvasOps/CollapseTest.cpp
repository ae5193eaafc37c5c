/*
 * Checks that a group collapsed into one layer looks as it did while its layers were composited
 * separately. The first test feeds single pixels straight to the scanline merge. The others build
 * a group, make it current, keep the page's look from Image(), start an undo step, call
 * collapse_group() and let Difference() say how far the page has moved. Pixels hold their
 * clearness in the top byte, 0 for opaque and 255 for nothing there, with the colour in the three
 * bytes below.
 */
#include "Tests/Source/Document/Support.h"

#include "RIPLib/Source/Combine/CombineProcedures.h"
#include "Source/CanvasOps/Layers/Collapse.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Undo/UndoStep.h"

class CollapseTest : public DocumentTest {
protected:
    // Composites the main buffer row by row into one packed array, so the pixel at x, y ends up at
    // y * width + x. composite_start() has to come before the first row is fetched.
    static std::vector<uint32_t> Image() {
        const canvas& doc = *canvas::main_buffer;
        std::vector<uint32_t> pixels(doc.height * doc.width);
        composite_start();
        for (int16_t y = 0; y < doc.height; ++y)
            pb_get_composited(canvas::main_buffer, y, 0, doc.width, &pixels[y * doc.width], false);
        return pixels;
    }
    // Gives the largest gap in a single colour byte; the shifts stop at 16, so the top byte
    // doesn't count. The length of a rules the loop, so b must be at least as long.
    static int Difference(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b) {
        int largest = 0;
        for (size_t i = 0; i < a.size(); ++i)
            for (int shift = 0; shift < 24; shift += 8)
                largest = std::max(largest, std::abs(int(a[i] >> shift & 255) - int(b[i] >> shift & 255)));
        return largest;
    }
};

TEST_F(CollapseTest, MergesOntoWhatIsHalfClear) {
    struct {
        // Clearness multiplies: half onto half leaves 127 * 127 / 255 = 63, which is 0x3F. Where
        // the target holds nothing, the source's colour is taken whole and the white stored there
        // must not tint it.
        uint32_t source, target, merged;
        uint16_t opacity;
    } cases[] = {
        {0x00102030, 0x00FFFFFF, 0x00102030, 65535}, // opaque onto opaque
        {0x7F102030, 0xFFFFFFFF, 0x7F102030, 65535}, // half onto nothing
        {0x7F404040, 0x7F404040, 0x3F404040, 65535}, // half onto half
        {0xFF102030, 0x7FABCDEF, 0x7FABCDEF, 65535}, // nothing
        {0x00102030, 0x00ABCDEF, 0x00ABCDEF, 0},
    };
    Open(1, 1);
    layer* item = AddLayer({0, 0, 1, 1}, 0);
    for (const auto& c : cases) {
        uint32_t target = c.target;
        item->opacity = c.opacity;
        // Done anew for each case, because the opacity has just changed.
        float_combine_setup(item, false);
        collapse_scan(*item, &c.source, &target, 1, 0, 0);
        EXPECT_EQ(target, c.merged) << std::hex << c.source << " on " << c.target << ": " << target;
    }
}

TEST_F(CollapseTest, AGroupLooksTheSameAsOneLayer) {
    canvas* doc = Open(90, 120, 0x8090A0);
    Paint(doc, doc->bounds, [](int x, int y) { return static_cast<uint32_t>(x * 0x020100 + y); });
    AddLayer({0, 0, 30, 30}, 0x80FF0000);
    cruiser_group* group = make_empty_cruiser_group();
    insqueue(doc->children.prev, group);
    layer* below = AddLayer({10, 10, 70, 80}, 0x00203040, group);
    // Reaches 20 rows above the page, so the merge also has to cope with a layer that starts at a
    // negative row.
    layer* above = AddLayer({-20, 40, 60, 110}, 0x60E0D0C0, group);
    above->opacity = 40000;
    ASSERT_TRUE(new_layer_mask(below, doc->bounds, 255));
    // Lowers the mask from 255 to 90 in rows 20 to 39, columns 30 to 49, which lie inside the
    // lower layer; a merge that ignored the mask would show there.
    const std::vector<uint8_t> hidden(20, 90);
    for (int y = 20; y < 40; ++y)
        below->layer_mask->pixels->pb_put_mask_packed(y, 30, 20, hidden.data());
    set_floating_picture(doc, group);
    const std::vector<uint32_t> before = Image();

    ASSERT_TRUE(init_operations_undo(136));
    const layer* flat = collapse_group(nullptr);
    ASSERT_TRUE(flat);
    EXPECT_EQ(doc->current_layer, flat);
    EXPECT_EQ(countqueue(&doc->children), 2);
    // The merged pixels are rounded to whole bytes, hence the leeway of 2. After undo the old
    // layers are back, so that comparison is exact.
    EXPECT_LE(Difference(Image(), before), 2);
    undo(false);
    EXPECT_EQ(Image(), before) << "the mask was not worked into its layer";
    redo();
    EXPECT_LE(Difference(Image(), before), 2);
    EXPECT_FALSE(collapse_group(nullptr)) << "it is no group any more";
}

TEST_F(CollapseTest, EachBlendLooksTheSameInOneLayer) {
    for (int16_t method = 0; method < kCombineMethods; ++method) {
        // Skips numbers that KnownCombineMethod() maps to some other method.
        if (KnownCombineMethod(method) != method) continue;
        canvas* doc = Open(60, 80, 0x8090A0);
        cruiser_group* group = make_empty_cruiser_group();
        insqueue(doc->children.prev, group);
        Paint(AddLayer(doc->bounds, 0, group), doc->bounds, [](int x, int y) { return x * 0x030001u + y * 0x000400u; });
        layer* above = AddLayer(doc->bounds, 0, group);
        // Clearness grows by 4 a row, from 0 to 236, and green by 3 a column up to 237, so no byte
        // carries into the next and each method meets many mixtures.
        Paint(above, doc->bounds, [](int x, int y) { return y * 0x04000004u + (x * 0x000300u | 0x600000u); });
        above->opacity = 50000;
        above->method = method;
        set_floating_picture(doc, group);
        const std::vector<uint32_t> before = Image();
        ASSERT_TRUE(init_operations_undo(136));
        ASSERT_TRUE(collapse_group(nullptr));
        EXPECT_LE(Difference(Image(), before), 2) << method;
    }
}

TEST_F(CollapseTest, SoftGlazesLookTheSameInOneLayer) {
    for (const int16_t method : {kCombineDye, kCombineMultiply}) {
        canvas* doc = Open(60, 60, 0xE0D8C0);
        cruiser_group* group = make_empty_cruiser_group();
        insqueue(doc->children.prev, group);
        layer *below = AddLayer(doc->bounds, 0, group), *above = AddLayer(doc->bounds, 0, group);
        // Clearness runs across in the lower layer and down in the upper one, so the page holds
        // each pairing of the two in steps of 4.
        Paint(below, doc->bounds, [](int x, int) { return x * 0x04000000u + 0x3090D0u; });
        Paint(above, doc->bounds, [](int, int y) { return y * 0x04000000u + 0xD0A040u; });
        below->method = above->method = method;
        set_floating_picture(doc, group);
        const std::vector<uint32_t> before = Image();
        ASSERT_TRUE(init_operations_undo(136));
        ASSERT_TRUE(collapse_group(nullptr));
        EXPECT_LE(Difference(Image(), before), 3) << method;
    }
}
