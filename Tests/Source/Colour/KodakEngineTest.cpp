/*
 * Drives a CKodakCML engine through styles kept in a temporary folder and the shipped colour
 * profiles. The fixture restores the styles, Start sets the arrows of the current one and
 * initializes the engine with them, and the tests then convert small arrays of packed pixels.
 * Results are compared with Distance, because colour conversion rounds, and exactly only where
 * white or bare paper must stay as it is. Imports follow a fixed order: SetImportProfile,
 * PrepareIETransform, then ApplyImportTransform.
 */
#include "Source/Colour/KodakEngine.h"
#include "Platform/Basics/CoreFoundation.h"
#include "Source/Dialogs/Alerts.h"
#include "Tests/Basics/TestFolder.h"

#include <gtest/gtest.h>
#include <lcms2.h>

namespace {

class ColourEngine : public testing::Test {
protected:
    // NoAlerts is global, so the destructor has to clear it again for the tests that follow in the
    // same program.
    ColourEngine() {
        NoAlerts = true;
        styles.Restore();
    }
    ~ColourEngine() override { NoAlerts = false; }

    void Start(std::initializer_list<size_t> arrows) {
        // The arrows are cleared first because one test calls Start repeatedly on the same
        // fixture; otherwise a case would inherit the arrows of the case before.
        Style().arrows = {};
        for (const size_t arrow : arrows)
            Style().arrows[arrow] = true;
        engine.Initialize(styles, {ShippedFile("Color Profiles")});
    }
    StyleInfoRecStruct& Style() { return *styles.GetCurrentStyle(); }
    // Gives the largest difference found in a single byte, with the top byte counted too.
    // 0x7FBC0089 and 0x7FBB0088 are 1 apart, not 2.
    static int Distance(uint32_t a, uint32_t b) {
        int most = 0;
        for (const int shift : {0, 8, 16, 24})
            most = std::max(most, std::abs(static_cast<int>(a >> shift & 255) - static_cast<int>(b >> shift & 255)));
        return most;
    }

    // The primaries of sRGB, with values that are as the light is.
    static std::vector<uint8_t> LinearProfile() {
        const cmsCIExyY white{0.3127, 0.3290, 1};
        const cmsCIExyYTRIPLE primaries{{0.64, 0.33, 1}, {0.3, 0.6, 1}, {0.15, 0.06, 1}};
        cmsToneCurve* straight = cmsBuildGamma(nullptr, 1);
        cmsToneCurve* curves[] = {straight, straight, straight};
        cmsHPROFILE profile = cmsCreateRGBProfile(&white, &primaries, curves);
        uint32_t size = 0;
        // With a null buffer this call only reports the size; the second one fills the vector made
        // to that size.
        cmsSaveProfileToMem(profile, nullptr, &size);
        std::vector<uint8_t> bytes(size);
        cmsSaveProfileToMem(profile, bytes.data(), &size);
        cmsCloseProfile(profile);
        cmsFreeToneCurve(straight);
        return bytes;
    }

    // Declared before styles, which takes its path from it, and so also destroyed after it.
    const TemporaryFolder folder;
    CCMStyleList styles{folder.path + "/styles.ini"};
    CKodakCML engine;
};

} // namespace

TEST_F(ColourEngine, ConvertsPicturesByTheirProfileAndLeavesItsOwnAlone) {
    Start({});
    // Linear red 0x80 is 0.502, which the sRGB curve turns into 0.737, or 0xBC; blue 0x40 becomes
    // 0x89 likewise. The top byte 0x7F has to come through. Checking the last of 1300 pixels shows
    // that the whole row is converted.
    std::vector<uint32_t> row(1300, 0x7F800040);
    ASSERT_EQ(engine.SetImportProfile(LinearProfile()), CMMResult::done);
    ASSERT_EQ(engine.PrepareIETransform(CMMSpace::rgb, CMMSpace::none), CMMResult::done);
    // Only rgb was prepared, so cmyk is refused. The row must be left untouched by that, since the
    // next call converts the same pixels.
    EXPECT_EQ(engine.ApplyImportTransform(row.data(), row.data(), 1300, CMMSpace::cmyk), CMMResult::failed);
    ASSERT_EQ(engine.ApplyImportTransform(row.data(), row.data(), 1300, CMMSpace::rgb), CMMResult::done);
    EXPECT_LE(Distance(row.back(), 0x7FBC0089), 1); // by the formula of sRGB

    // The engine's own export profile needs no conversion: setting and preparing succeed, but
    // applying answers something other than done.
    ASSERT_EQ(engine.SetImportProfile(engine.GetExportProfile(CMMSpace::rgb)), CMMResult::done);
    ASSERT_EQ(engine.PrepareIETransform(CMMSpace::rgb, CMMSpace::none), CMMResult::done);
    EXPECT_NE(engine.ApplyImportTransform(row.data(), row.data(), 1, CMMSpace::rgb), CMMResult::done);

    // A damaged profile does not leave the one of the file before in force.
    engine.SetImportProfile(LinearProfile());
    EXPECT_EQ(engine.SetImportProfile(std::vector<uint8_t>(200, 7)), CMMResult::failed);
    EXPECT_EQ(engine.PrepareIETransform(CMMSpace::rgb, CMMSpace::none), CMMResult::failed);
}

TEST_F(ColourEngine, OpensTheWaysThatItsStyleAsksFor) {
    // In these cases composite comes with arrow 3, or with 4 and 8 together, and separations with
    // 4. Arrows 6, 7 and 8 open nothing by themselves, as the last row shows.
    const struct {
        std::initializer_list<size_t> arrows;
        bool composite, separations, preview, printed;
    } cases[] = {
        {{}, false, false, false, false},  {{5}, false, false, true, false},    {{3, 6}, true, false, true, true},
        {{4, 7}, false, true, true, true}, {{4, 8, 6}, true, true, true, true}, {{6, 7, 8}, false, false, false, false},
    };
    for (const auto& way : cases) {
        SCOPED_TRACE(&way - cases);
        Start(way.arrows);
        EXPECT_EQ(engine.IsCMYKConversionAvailable(), way.composite);
        EXPECT_EQ(engine.IsSepsCMYKConversionAvailable(), way.separations);
        uint32_t shown[] = {0x00FF00, 0x9A8070, 0xFFFFFF}; // no ink gives the first
        EXPECT_EQ(engine.MatchPixelsPreview(shown, shown, 3) == CMMResult::done, way.preview);
        // Pure green lies outside what ink can print, so a shift of more than 40 tells that the
        // preview went by way of the printer. With arrow 5 alone it stays close.
        EXPECT_EQ(Distance(shown[0], 0x00FF00) > 40, way.printed);
        EXPECT_LE(Distance(shown[1], 0x9A8070), 10);
        EXPECT_EQ(shown[2], 0xFFFFFFu);
    }
}

TEST_F(ColourEngine, PutsEachInkInItsPlace) {
    Start({3, 4});
    // Full ink in the top byte comes out as the cyan 0x00A0E4. The second pixel goes to RGB and
    // back and must return mainly in its own byte, while no ink must return as exactly 0.
    uint32_t pixels[] = {0xFF000000, 0x0000FF00, 0}, inks[3];
    ASSERT_EQ(engine.ConvertCMYKtoRGB(pixels, pixels, 3), CMMResult::done);
    EXPECT_LE(Distance(pixels[0], 0x00A0E4), 12);
    ASSERT_EQ(engine.ConvertInternalToSepPrinter(pixels, inks, 3), CMMResult::done);
    EXPECT_LE(Distance(inks[1], 0x0000FF00), 50);
    EXPECT_EQ(inks[2], 0u);
}

TEST_F(ColourEngine, ForgetsAProfileThatIsGone) {
    // No profile has this name, so the preview is not available although arrow 5 asks for it.
    // After Restore the name is empty and the internal profile is the default one.
    Style().monitor_profile = "Sold";
    Start({5});
    uint32_t pixel = 0;
    EXPECT_EQ(engine.MatchPixelsPreview(&pixel, &pixel, 1), CMMResult::not_available);
    styles.Restore();
    EXPECT_EQ(Style().monitor_profile, "");
    EXPECT_EQ(Style().internal_profile, StyleInfoRecStruct().internal_profile);
}
