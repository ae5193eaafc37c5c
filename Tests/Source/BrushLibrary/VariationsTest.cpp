/*
 * Checks the two ways of making new brushes from given ones: blending between two, and changing a
 * set number of attributes of one at random.
 */
#include "Source/VuvudAzo/Enumerator/Engines.h"
#include "Source/VuvudAzo/Enumerator/Enumerator.h"

#include <gtest/gtest.h>

TEST(Variations, ScalesAreBlendedAndChoicesChangeAtTheHalf) {
    BrushDefinition from, to, out;
    from.stroke_type = StrokeType::Multi;
    from.njitter = 2, to.njitter = 30;
    from.color_variability_type = ColorVariability::Gradient;
    to.h_jitter = 0.4f; // matters only once the choice has changed
    TransposerEngine engine(from, to);
    engine.DoTranspose(0.25f, out);
    // A quarter of the way from 2 to 30: 2 + 0.25 * 28 = 9.
    EXPECT_EQ(out.njitter, 9);
    engine.DoTranspose(0.49f, out);
    EXPECT_EQ(out.color_variability_type, ColorVariability::Gradient);
    // A plain blend would give 0.49 * 0.4 = 0.196, but the jitter stays out while the choice is
    // still Gradient.
    EXPECT_EQ(out.h_jitter, 0);
    engine.DoTranspose(0.5f, out);
    EXPECT_EQ(out.color_variability_type, ColorVariability::Hsv);
    EXPECT_FLOAT_EQ(out.h_jitter, 0.2f);
}

TEST(Variations, RandomValuesStayWithinTheirLimits) {
    BrushDefinition source, out;
    source.stroke_type = StrokeType::Rake;
    source.z_drawing_mask = DepthDrawingMask::DrawDepth;
    for (int round = 0; round < 540; ++round) {
        // Takes the dab types in turn from 0 to DigitalOilTool, since the random choice depends on
        // the brush it starts from.
        source.dab_type = round % (DabType::DigitalOilTool + 1);
        RandomizerEngine(source, 5, 0).DoRandomize(out);
        int changed = 0;
        for (int i = 0; i < Enumerator::GetAttributeCount(); ++i) {
            const EnumeratorValue value = Enumerator(out).GetAttribute(i);
            // Values left alone aren't held to the limits. As the output brush is used again each
            // round, anything left from the round before would raise the count above 5.
            if (value == Enumerator(source).GetAttribute(i)) continue;
            const auto [min, max] = Enumerator::GetAttributeMinMax(i);
            ASSERT_FALSE(value.IsLess(min) || max.IsLess(value)) << i;
            ++changed;
        }
        ASSERT_EQ(changed, 5);
        ASSERT_TRUE(out.z_drawing_mask & DepthDrawingMask::DrawDepth);
    }
}
