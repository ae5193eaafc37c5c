/*
 * Builds ICC profiles with Little CMS and saves them under the names that a default style holds.
 * The screen is the library's sRGB profile; the press starts empty and gets tables in both
 * directions, sampled from the model in press_colour and press_inks. Two transforms link that
 * model's screen levels to Lab, in which the profile is expressed. The press must be described
 * before it is saved, and the first failure ends the work with false.
 */
#include "Tools/ContentMaker/Profiles.h"

#include "Source/Colour/ManagementStyles.h"
#include "Tools/ContentMaker/Press.h"

#include <algorithm>
#include <filesystem>
#include <lcms2.h>
#include <memory>

namespace {

using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;
using Transform = std::unique_ptr<void, decltype(&cmsDeleteTransform)>;
constexpr double kFull = 65535;

// Writing a tag stores a copy, so the text may be freed on return.
bool write_text(const Profile& profile, cmsTagSignature tag, const std::string& text) {
    const std::unique_ptr<cmsMLU, decltype(&cmsMLUfree)> texts(cmsMLUalloc(nullptr, 1), cmsMLUfree);
    return cmsMLUsetASCII(texts.get(), "en", "US", text.c_str()) && cmsWriteTag(profile.get(), tag, texts.get());
}

// The same profile object is saved several times: each call replaces its class and description
// first. Blanks at the end of the name are dropped from the file name but kept in the description.
bool save(const Profile& profile, cmsProfileClassSignature device, const std::string& name, const std::string& folder) {
    cmsSetDeviceClass(profile.get(), device);
    const std::string path = folder + '/' + name.substr(0, name.find_last_not_of(' ') + 1) + ".icc";
    return write_text(profile, cmsSigProfileDescriptionTag, name) &&
           write_text(profile, cmsSigCopyrightTag, "No copyright, use freely") &&
           cmsSaveProfileToFile(profile.get(), path.c_str());
}

// Called for each node of the ink grid, with 0 to 65535 standing for amounts from 0 to 1.
// Returning true lets the sampling go on.
int32_t colour_of_inks(const uint16_t in[], uint16_t out[], void* to_lab) {
    const auto levels = press_colour({in[0] / kFull, in[1] / kFull, in[2] / kFull, in[3] / kFull});
    cmsDoTransform(to_lab, levels.data(), out, 1);
    return true;
}

int32_t inks_of_colour(const uint16_t in[], uint16_t out[], void* from_lab) {
    std::array<double, 3> levels;
    cmsDoTransform(from_lab, in, levels.data(), 1);
    // Many Lab nodes lie outside what the screen can show and may come out beyond 0 to 1, a range
    // that press_inks relies on.
    for (double& level : levels)
        level = std::clamp(level, 0.0, 1.0);
    std::ranges::transform(press_inks(levels), out,
                           [](double ink) { return static_cast<uint16_t>(ink * kFull + 0.5); });
    return true;
}

// One table serves all intents.
bool write_table(const Profile& profile, std::initializer_list<cmsTagSignature> tags, uint32_t nodes, uint32_t from,
                 uint32_t to, cmsSAMPLER16 sample, const Transform& helper) {
    const std::unique_ptr<cmsPipeline, decltype(&cmsPipelineFree)> steps(cmsPipelineAlloc(nullptr, from, to),
                                                                         cmsPipelineFree);
    // The grid starts without values and is filled by the sampling below. Once inserted it belongs
    // to the pipeline, so the plain pointer must not be freed here.
    cmsStage* grid = cmsStageAllocCLut16bit(nullptr, nodes, from, to, nullptr);
    // Curves made from null change nothing. They are there because a version 4 table with a grid
    // is stored with curves on both sides.
    for (cmsStage* step :
         {cmsStageAllocToneCurves(nullptr, from, nullptr), grid, cmsStageAllocToneCurves(nullptr, to, nullptr)})
        if (!cmsPipelineInsertStage(steps.get(), cmsAT_END, step)) return false;
    // The sampling has to come before the writing, which copies the table as it stands. The first
    // tag receives the data and the others are linked to it, so the table is kept once in the
    // file.
    return cmsStageSampleCLut16bit(grid, sample, helper.get(), 0) &&
           std::ranges::all_of(tags, [&](cmsTagSignature tag) {
               return tag == *tags.begin() ? cmsWriteTag(profile.get(), tag, steps.get())
                                           : cmsLinkTag(profile.get(), tag, *tags.begin());
           });
}

bool describe_press(const Profile& press, const Profile& screen) {
    const Profile lab(cmsCreateLab4Profile(nullptr), cmsCloseProfile);
    // Four inputs at 9 nodes make 6561 entries and three at 17 make 4913, so the two tables are of
    // similar size.
    constexpr int kIntent = INTENT_RELATIVE_COLORIMETRIC, kInkNodes = 9, kColourNodes = 17;
    const Transform to_lab(cmsCreateTransform(screen.get(), TYPE_RGB_DBL, lab.get(), TYPE_Lab_16, kIntent, 0),
                           cmsDeleteTransform);
    const Transform from_lab(cmsCreateTransform(lab.get(), TYPE_Lab_16, screen.get(), TYPE_RGB_DBL, kIntent, 0),
                             cmsDeleteTransform);
    // The version is set before any tag is written, because the library chooses the stored form of
    // a table by it.
    cmsSetProfileVersion(press.get(), 4.3);
    cmsSetColorSpace(press.get(), cmsSigCmykData);
    cmsSetPCS(press.get(), cmsSigLabData);
    return to_lab && from_lab && cmsWriteTag(press.get(), cmsSigMediaWhitePointTag, cmsD50_XYZ()) &&
           write_table(press, {cmsSigAToB0Tag, cmsSigAToB1Tag, cmsSigAToB2Tag}, kInkNodes, 4, 3, colour_of_inks,
                       to_lab) &&
           write_table(press, {cmsSigBToA0Tag, cmsSigBToA1Tag, cmsSigBToA2Tag}, kColourNodes, 3, 4, inks_of_colour,
                       from_lab);
}

} // namespace

bool write_profiles(const std::string& folder) {
    std::filesystem::create_directories(folder);
    const StyleInfoRecStruct names;
    const Profile screen(cmsCreate_sRGBProfile(), cmsCloseProfile);
    const Profile press(cmsCreateProfilePlaceholder(nullptr), cmsCloseProfile);
    // The chain stops at the first failure, and files saved before it remain.
    return describe_press(press, screen) && save(screen, cmsSigDisplayClass, names.internal_profile, folder) &&
           save(screen, cmsSigDisplayClass, names.monitor_profile, folder) &&
           save(screen, cmsSigInputClass, names.input_profile, folder) &&
           save(press, cmsSigOutputClass, names.composite_printer_profile, folder) &&
           save(press, cmsSigOutputClass, names.separations_printer_profile, folder);
}
