/*
 * Calls the engine's row functions directly, without strokes, and compares the pixels they leave
 * with worked values. A Row holds the buffers for a few pixels and a message that points into
 * them; the fixture's use() puts colour, opacity and grain into the brush state, and the function
 * under test gets both. What is painted on decides the meaning of a pixel's top byte: the mask on
 * the document, transparency on the layer, where 255 is empty. Thin paint is rounded by a position
 * that moves from dab to dab, so those tests average over long rows.
 */
#include "RIPLib/Source/BrushEngine/DensityVectors.h"
#include "RIPLib/Source/BrushEngine/DepthVectors.h"
#include "RIPLib/Source/BrushEngine/EngineHost.h"
#include "RIPLib/Source/BrushEngine/FineDensity.h"
#include "RIPLib/Source/BrushEngine/MaskVectors.h"
#include "RIPLib/Source/BrushEngine/WetVectors.h"

#include <random>

namespace {

// The message points into the vectors beside it, so a Row must not be copied, and its vectors may
// be refilled but not grown. By default it is white, fully covered and on the peaks of the paper,
// with its depth at the middle level.
struct Row {
    std::vector<uint32_t> pixels, selection, depth, source;
    std::vector<uint8_t> coverage, grain;
    VectorBrushMessage message;

    explicit Row(int count, uint32_t pixel = 0x00FFFFFF, uint8_t c = 255, uint8_t g = 255)
        : pixels(count, pixel), selection(count, 0), depth(count, 32768), source(count, 0), coverage(count, c),
          grain(count, g) {
        message = {.kind = MaskMode::Unmasked,
                   .count = static_cast<int16_t>(count),
                   .pixels = pixels.data(),
                   .coverage = coverage.data(),
                   .grain_row = grain.data(),
                   .clone_row = source.data(),
                   .depth_row = depth.data(),
                   .selection_row = selection.data()};
    }
};

class Vectors : public testing::Test {
protected:
    EngineHost host{240, 240};
    BrushStateRec& state = host.state();

    // The rounding position is shared and moves on as dabs are laid, so each test starts it afresh
    // and doesn't depend on those before.
    void SetUp() override { running.rounding = first_rounding({}); }
    void use(uint32_t color, double opacity, double grain = 1) {
        host.set_color(color);
        set_brush_state_opacity(to_fixed(opacity));
        set_brush_state_grain(to_fixed(grain));
    }
    uint32_t paint(VectorProc proc, Row&& row) {
        proc(&row.message, &state);
        return row.pixels[0];
    }
};

} // namespace

TEST_F(Vectors, StrengthKeepsItsScaledForms) {
    use(0, 1);
    EXPECT_EQ(state.opacity_u16, 0xFFFF);
    EXPECT_EQ(state.opacity_k16447, 16447);
    use(0, 0.5);
    EXPECT_EQ(state.opacity_u16, 0x8000);
    // 0.5 * 257 is 128.5 and rounds up to 129, which 0.5 * 258 gives exactly. Full opacity is
    // 0xFFFF above, for 0x10000 wouldn't fit into 16 bits.
    EXPECT_EQ(state.opacity_k257, 129);
    EXPECT_EQ(state.opacity_k258, 129);
    EXPECT_EQ(state.opacity_k516, 258);
}

TEST_F(Vectors, FullPaintCoversExactly) {
    use(0x00123456, 1);
    for (uint32_t under : {0xAB000000u, 0xABFFFFFFu}) {
        // Flat paint takes any coverage above 0 for full, even 3 of 255, and leaves the mask in
        // the top byte alone.
        EXPECT_EQ(paint(flat_overwrite, Row(1, under, 3)), 0xAB123456u);
        for (int i = 0; i < 200; ++i)
            EXPECT_NEAR(int(paint(pen_opacity, Row(1, under)) & 255), 0x56, 1);
    }
    EXPECT_EQ(paint(flat_overwrite, Row(1, 0xAB111111, 0)), 0xAB111111u);
}

TEST_F(Vectors, LayersBecomeOpaqueByThePaint) {
    host.paint_on(host.layer);
    use(0x00FF0000, 0.5);
    // The empty pixel's black has no real share in the colour: red comes out at 0xFF though only
    // half is covered, where a plain mix would give 0x7F.
    EXPECT_EQ(paint(flat_overwrite, Row(1, 0xFF000000)), 0x7FFF0202u);
    EXPECT_EQ(trans_mask_encode(200, 150, 220, 240) >> 24, 150u);
}

// A soft brush that dabs in one place would leave rings, were its thinnest paint lost each time.
TEST_F(Vectors, ThinPaintAddsUpOnLayers) {
    host.paint_on(host.layer);
    constexpr int kPixels = 190, kDabs = 40;
    const auto opacity_after = [&](uint32_t color, uint16_t kind, double opacity) {
        use(color, opacity);
        Row row(kPixels, 0xFF000000);
        row.message.kind = kind;
        std::ranges::fill(row.selection, 0xFF000000);
        // Each dab adds half a level, which a fixed rounding would turn into 0 or 1, and so 40
        // dabs into 0 or 40. Moving the position by 37 each time lets about every second pixel
        // take a level, which makes 20 on average.
        for (int dab = 0; dab < kDabs; ++dab, row.message.rounding += 37)
            pen_opacity(&row.message, &state);
        double sum = 0;
        for (const uint32_t pixel : row.pixels)
            sum += 255 - (pixel >> 24);
        return sum / kPixels;
    };
    for (const uint16_t kind : {MaskMode::Unmasked, MaskMode::Selection})
        for (const uint32_t color : {0x00FFFFFFu, 0x00000000u})
            EXPECT_NEAR(opacity_after(color, kind, 0.5 / 255), kDabs * 0.5, 2) << kind << " " << color;
}

TEST_F(Vectors, FullPaintCoversLayersExactly) {
    host.paint_on(host.layer);
    for (const uint32_t color : {0x00000000u, 0x00FFFFFFu, 0x00123456u}) {
        for (const uint32_t below : {0xFF000000u, 0x00FFFFFFu, 0x00000000u}) {
            use(color, 1);
            // 191 is 23 * 8 + 7, so both the pixels mixed eight at a time and those left over are
            // checked.
            Row row(191, below);
            pen_opacity(&row.message, &state);
            EXPECT_EQ(std::ranges::count(row.pixels, color), 191) << color << " " << below;
        }
    }
}

// On a dark page it would have a pale rim otherwise.
TEST_F(Vectors, ThinPaintKeepsItsColourOnLayers) {
    host.paint_on(host.layer);
    struct Case {
        VectorProc proc;
        double opacity;
    } const cases[] = {{pen_opacity, 0.5 / 255},
                       {pen_opacity, 1.5 / 255},
                       {clone_pen_opacity, 0.5 / 255},
                       {flat_overwrite, 0.5 / 255}};
    for (const auto& [proc, opacity] : cases) {
        use(0x00800000, opacity);
        Row row(190, 0xFF000000);
        std::ranges::fill(row.source, 0x00800000);
        for (int dab = 0; dab < 200; ++dab, row.message.rounding += 37)
            proc(&row.message, &state);
        double red = 0, green = 0, covered = 0;
        for (const uint32_t pixel : row.pixels) {
            // A pixel counts by how far it is covered, as the colour of a nearly empty one hardly
            // shows.
            const double share = 1 - (pixel >> 24) / 255.0;
            covered += share, red += share * (pixel >> 16 & 255), green += share * (pixel >> 8 & 255);
        }
        EXPECT_NEAR(red / covered, 128, 16) << opacity;
        EXPECT_NEAR(green / covered, 0, 4) << opacity;
    }
}

TEST_F(Vectors, ThinPaintLeavesWhatItMissesOnLayers) {
    host.paint_on(host.layer);
    use(0, 1.0 / 255);
    // Without coverage the pixel must come back bit for bit, not unpacked and rounded anew.
    EXPECT_EQ(paint(grain_pen_opacity, Row(1, 0xF5787878, 0)), 0xF5787878u);
}

// On a page, ochre that is laid lightly many times would turn yellow, and a light eraser do the like.
TEST_F(Vectors, ThinPaintKeepsItsColourOnPages) {
    constexpr uint32_t kOchre = 0x00B07020;
    const auto paints_ochre = [&](VectorProc proc, double opacity, int dabs, uint8_t coverage = 255) {
        // Ochre is brush colour, paper, background and clone source at once, so that each function
        // lays it, whichever of them it reads.
        use(state.paper_color = state.bkg_color = kOchre, opacity);
        build_mask_table();
        Row row(190, 0x00FFFFFF, coverage);
        std::ranges::fill(row.source, kOchre);
        for (; dabs; --dabs, row.message.rounding += 37)
            proc(&row.message, &state);
        double red = 0, green = 0, blue = 0;
        for (const uint32_t pixel : row.pixels)
            red += 255 - (pixel >> 16 & 255), green += 255 - (pixel >> 8 & 255), blue += 255 - (pixel & 255);
        // White less ochre is 79, 143 and 223. At an opacity of 1/255 a dab takes 0.31, 0.56 and
        // 0.87 of a level, and rounding to the nearest would make that 0, 1 and 1. The ratios show
        // whether the hue has held, however much paint there is.
        EXPECT_NEAR(red / blue, 79 / 223.0, 0.04) << opacity;
        EXPECT_NEAR(green / blue, 143 / 223.0, 0.04) << opacity;
    };
    for (const VectorProc proc : {pen_opacity, flat_overwrite, grain_flat_opacity, grain_pen_opacity,
                                  grain_bandpass_opacity, clone_pen_opacity, clone_flat_overwrite, grain_clone_opacity,
                                  grain_clone_bandpass_opacity, pen_eraser, mask_colorize, grain_colorize}) {
        paints_ochre(proc, 0.5 / 255, 80);
        paints_ochre(proc, 1.0 / 255, 40);
        paints_ochre(proc, 0.02, 12);
    }
    paints_ochre(grain_pen_opacity, 0.04, 40, 16); // between the peaks of the paper
}

// Whole rows are mixed in steps of eight; one pixel at a time must give the same.
TEST_F(Vectors, RowsAgreeWithSinglePixels) {
    std::minstd_rand random(7);
    host.paint_on(host.layer);
    for (int round = 0; round < 400; ++round) {
        // 1 to 37 pixels, so some rows are shorter than one step of eight and others leave a
        // remainder.
        const int count = 1 + round % 37;
        Row row(count);
        for (int i = 0; i < count; ++i) {
            row.pixels[i] = random() << 8 ^ random();
            if (random() % 4 == 0) row.pixels[i] |= 0xFF000000;
            if (random() % 4 == 0) row.pixels[i] &= 0xFFFFFF;
            row.coverage[i] = static_cast<uint8_t>(random() % 3 ? random() : 0);
        }
        use(random() & 0xFFFFFF, (random() % 749 + 250) / 998.0); // thinner paint is rounded by chance
        std::vector<uint32_t> expected = row.pixels;
        for (int i = 0; i < count; ++i) {
            // As grain_pen_opacity has it where the paper is all peak.
            const uint32_t weight = (row.coverage[i] * 255u * state.opacity_k516 + 512) >> 10;
            uint8_t t, r, g, b;
            if (!trans_mask_load(expected[i], weight >> 7, t, r, g, b)) continue;
            const auto mixed = [&](int x, int shift) {
                return static_cast<uint32_t>(x + (((int(state.color >> shift & 255) - x) * int(weight) + 16384) >> 15));
            };
            trans_mask_store(&expected[i], t, mixed(r, 16), mixed(g, 8), mixed(b, 0));
        }
        grain_pen_opacity(&row.message, &state);
        ASSERT_EQ(row.pixels, expected) << "round " << round;
    }
}

TEST_F(Vectors, MasksHoldPaintBack) {
    use(0, 1);
    // A document's mask rides in its own pixels, a layer's beside them.
    for (const bool on_layer : {false, true}) {
        host.preserve_transparency = true;
        host.paint_on(on_layer ? host.layer : host.document);
        for (const uint32_t mask : {0u, 255u}) {
            for (const uint16_t kind : {MaskMode::Selection, MaskMode::InvertedSelection}) {
                // The layer's pixel stays opaque whatever the mask, since its top byte means
                // transparency.
                Row row(1, on_layer ? 0x00FFFFFF : mask << 24 | 0xFFFFFF);
                row.selection[0] = mask << 24;
                row.message.kind = kind;
                flat_overwrite(&row.message, &state);
                const bool painted = (mask == 255) == (kind == MaskMode::Selection);
                EXPECT_EQ(row.pixels[0] & 0xFFFFFF, painted ? 0u : 0xFFFFFFu);
            }
        }
    }
}

TEST_F(Vectors, PaperShowsThrough) {
    struct Case {
        VectorProc proc;
        double grain;
        uint8_t coverage, paper;
        bool paints;
    } const cases[] = {
        {grain_threshold_overwrite, 0.125, 255, 255, true},
        {grain_threshold_overwrite, 0, 255, 1, false},
        {grain_threshold_overwrite, 0, 255, 0, true},
        {grain_bandpass_opacity, 0.05, 255, 200, false},
        {grain_bandpass_opacity, 1, 255, 200, true},
        {grain_pen_opacity, 1, 255, 0, false},
        {grain_pen_opacity, 0, 255, 0, true},
        {grain_flat_opacity, 1, 1, 0, false},
    };
    for (const Case& c : cases) {
        use(0, 1, c.grain);
        // Paint counts only if the pixel turns wholly black, so false also allows a partial shade.
        EXPECT_EQ(paint(c.proc, Row(1, 0x00FFFFFF, c.coverage, c.paper)) == 0, c.paints) << (&c - cases);
    }
}

// Or a slanting pencil line would have gaps where it lies between two rows.
TEST_F(Vectors, PaperOnlyThinsFineLines) {
    use(0, 1, 0.2);
    for (const VectorProc proc : {grain_bandpass_opacity, grain_bandpass_subtractive}) {
        const auto blue = [&](uint8_t fineness, uint8_t coverage, uint8_t paper) {
            state.fineness = fineness;
            return paint(proc, Row(1, 0x00FFFFFF, coverage, paper)) & 255;
        };
        // Without fineness a coverage of 80 gets nothing onto paper of 200. With it some paint
        // comes through, more at a paper value of 150 than of 200, and full coverage isn't
        // changed.
        EXPECT_EQ(blue(0, 80, 200), 255u);
        EXPECT_LT(blue(255, 80, 200), 230u);
        EXPECT_LT(blue(255, 80, 150), blue(255, 80, 200));
        EXPECT_EQ(blue(255, 255, 200), blue(0, 255, 200));
    }
}

TEST_F(Vectors, CloneSelectionIsObeyedAndCopied) {
    use(0, 1);
    // The source's top byte is cut at its half: 127 still paints, 128 doesn't. The target keeps
    // its own top byte here, whereas CopySourceSelection below brings the source's 0x40 along.
    for (const auto& [top, painted] : {std::pair{127u, true}, {128u, false}}) {
        host.brush.clone_flags = CloneFlag::ObeySourceSelection;
        Row row(1, 0xFFFFFFFF);
        row.source[0] = top << 24 | 0x102030;
        clone_flat_overwrite(&row.message, &state);
        EXPECT_EQ(row.pixels[0], painted ? 0xFF102030u : 0xFFFFFFFFu);
    }
    host.brush.clone_flags = CloneFlag::CopySourceSelection;
    Row row(1, 0xFFFFFFFF);
    row.source[0] = 0x40102030;
    clone_flat_overwrite(&row.message, &state);
    EXPECT_EQ(row.pixels[0], 0x40102030u);
}

TEST_F(Vectors, DyesDarkenAndDensityScales) {
    use(0x0000FFFF, 1);
    EXPECT_EQ(paint(pen_subtractive, Row(1, 0x00FFFFFF)), 0x0000FFFFu);
    EXPECT_EQ(paint(pen_subtractive, Row(1, 0x00FFFF00)), 0x0000FF00u); // cyan on yellow is green
    use(0x00FFFFFF, 1);
    EXPECT_EQ(paint(pen_subtractive, Row(1, 0x00406080)), 0x00406080u);
    EXPECT_EQ(paint(pen_remove_density, Row(1, 0x00406080)), 0x00FFFFFFu);
    EXPECT_LT(paint(pen_increase_density, Row(1, 0x00808080)) & 255, 0x60u);
    host.paint_on(host.layer);
    EXPECT_EQ(paint(grain_threshold_subtractive, Row(1, 0x80808080)) >> 24, 0u);
}

TEST_F(Vectors, LiftingKeepsToTheSelection) {
    constexpr uint32_t kPaint = 0x01406080, kSelected[] = {0, 0x01000000, 0xFF000000};
    use(0, 0.12);
    for (VectorProc lift : {wet_remove_density, digital_wet_remove_density}) {
        Row row(std::size(kSelected), kPaint);
        row.message.kind = MaskMode::Selection;
        row.source = row.pixels;
        row.message.wet_row = row.source.data();
        row.selection.assign(std::begin(kSelected), std::end(kSelected));
        for (int dab = 0; dab < 40; ++dab, running.rounding = next_rounding(running.rounding))
            lift(&row.message, &state);
        EXPECT_EQ(row.pixels[0], kPaint);
        EXPECT_EQ(row.source[0], kPaint);
        // At 1 of 255 a dab should take far less than a level; rounded up each time, 40 dabs would
        // take 40.
        EXPECT_NEAR(row.pixels[1] & 255, kPaint & 255, 4) << "where hardly anything is selected";
        EXPECT_GT(std::abs(static_cast<int>(row.pixels[2] & 255) - static_cast<int>(kPaint & 255)), 100);
    }
}

TEST_F(Vectors, SoftlyDodgedPaintKeepsItsHueUntilItIsWhite) {
    use(0, 0.02);
    Row row(200, 0x00E0A0C0);
    const auto darkness = [&](int shift) {
        double sum = 0;
        for (const uint32_t pixel : row.pixels)
            sum += 255 - (pixel >> shift & 255);
        return sum / 200;
    };
    const auto dodge = [&](int dabs) {
        for (; dabs; --dabs, running.rounding = next_rounding(running.rounding))
            pen_remove_density(&row.message, &state);
    };
    dodge(50);
    // The ratios go by logarithms, as densities do, and not by the 31, 95 and 63 that the channels
    // lack to white: -ln(224/255) is 0.13, -ln(160/255) 0.47 and -ln(192/255) 0.28, which gives
    // about 0.28 and 0.61.
    EXPECT_NEAR(darkness(16) / darkness(8), 0.29, 0.03);
    EXPECT_NEAR(darkness(0) / darkness(8), 0.61, 0.03);
    const auto [darkest, lightest] = std::ranges::minmax(row.pixels, {}, [](uint32_t pixel) { return pixel & 0xFF00; });
    EXPECT_LE((lightest & 0xFF00) - (darkest & 0xFF00), 0x0500u) << "no grain";
    // Paint this thin must still reach white; a step that is rounded to nothing would leave a veil
    // for good.
    dodge(400);
    EXPECT_LT(darkness(8), 0.5);
}

TEST_F(Vectors, MaskBytesLieAtAnyStride) {
    use(0x00FF0040, 1);
    Row row(3, 0x80112233);
    // On a little-endian machine byte 3 is the pixel's top byte, and a stride of 4 goes from pixel
    // to pixel, so the three colour bytes must stay as they are.
    row.message.pixels = reinterpret_cast<uint8_t*>(row.pixels.data()) + 3;
    state.mask_stride = 4;
    flat_mask_overwrite(&row.message, &state);
    EXPECT_EQ(row.pixels, std::vector<uint32_t>(3, 0x40112233));
    mask_eraser(&row.message, &state);
    EXPECT_EQ(row.pixels, std::vector<uint32_t>(3, 0xFF112233));
    state.mask_stride = 1;
    row.message.pixels = row.pixels.data();
    pen_zbuf_mask(&row.message, &state);
    // With a stride of 1 the three values are the lower three bytes of the first pixel; its top
    // byte is 0xFF already.
    EXPECT_EQ(row.pixels[0], 0xFFFFFFFFu);
    EXPECT_EQ(row.pixels[1], 0xFF112233u);
}

// Rounded to the nearest value, a light hand would leave nothing, or ripples where its dabs overlap.
TEST_F(Vectors, ThinPaintShadesMasksEvenly) {
    use(0, 1.0 / 1000);
    state.mask_stride = 4;
    Row row(190, 0xFF, 255, 0);
    for (int dab = 0; dab < 100; ++dab, row.message.rounding += 37)
        pen_mask(&row.message, &state);
    double sum = 0;
    for (const uint32_t pixel : row.pixels)
        sum += pixel;
    // Each dab leaves 999 parts in 1000, so 100 of them leave 255 * 0.905, about 231. The first
    // takes only 0.26 of a level, which rounding to the nearest would drop.
    EXPECT_NEAR(sum / 190, 255 * std::pow(0.999, 100), 1);
}

TEST_F(Vectors, MasksAreDodgedAndBurntWhateverTheColour) {
    use(0x00FF0040, 0.5f);
    const auto changed = [&](VectorProc proc) {
        Row row(1, 0x80);
        state.mask_stride = 4;
        proc(&row.message, &state);
        return static_cast<int>(row.pixels[0]);
    };
    EXPECT_GT(changed(mask_remove_density), 0x90);
    EXPECT_LT(changed(mask_increase_density), 0x70);
}

TEST_F(Vectors, DepthStaysInRange) {
    struct Case {
        VectorProc proc;
        uint8_t drawing_mask;
        uint32_t before, after;
    } const cases[] = {
        {vp_pen, 0, 32768, 32768 + 511}, {vp_pen, DepthDrawingMask::Subtract, 32768, 32768 - 511},
        {vp_pen, 0, 65400, 65535},       {vp_pen, DepthDrawingMask::Subtract, 100, 0},
        {vp_pen_limit, 0, 32700, 32768}, {vp_pen_limit, 0, 40000, 39489},
    };
    state.depth = kFixedOne;
    state.depth_8 = 256;
    for (const Case& c : cases) {
        Row row(1);
        row.depth[0] = c.before;
        state.z_drawing_mask = c.drawing_mask;
        c.proc(&row.message, &state);
        // A full dab moves the depth by 511 and stops at 0 and 65535. The limiting pen goes
        // towards the middle level from either side and stops there: 32700 + 511 would pass it,
        // 40000 - 511 doesn't reach it.
        EXPECT_EQ(row.depth[0], c.after) << (&c - cases);
    }
}
