/*
 * Turns the numbers of brush fields into the words of brush files and back. The tables further
 * down pair words with values: a WordList counts through its words from a first value, a FlagList
 * carries a bit number with each name. format has an answer for every value, while parse tells
 * problems through the report callback, with message numbers derived from the one given to the
 * list. Since stored files contain these words, one that is respelled here is no longer recognised
 * in them.
 */
#include "Source/BrushLibrary/Vocabularies.h"

#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"

#include <charconv>

// Looks the value up by its distance from the first one. In pen_type, which starts at 1, value 2
// has index 1 and gives "Opacity"; 103 lies beyond the words and gives "Plugin-3", because
// plug-ins start at 100 there. Lists without plug-ins write their otherwise text for such values,
// as they do for a null word.
std::string WordList::format(int32_t value) const {
    // Taken in 64 bits because the difference of two 32-bit numbers may not fit in 32.
    const int64_t index = int64_t{value} - first_;
    if (index >= 0 && index < std::ssize(words_) && words_[index]) return words_[index];
    return special_.plugins ? "Plugin-" + std::to_string(value - special_.plugins) : special_.otherwise;
}

// Tries the words first, then the two special cases of old files, and plug-in numbers last. When
// it fails, value is one past the last word, 6 for brush_source, so the result has to be looked at
// before the value is used.
bool WordList::parse(std::string_view text, int32_t& value, const VocabularyErrors& report) const {
    // Counts along with the words and so is right at the moment one matches: "Rake" in stroke_type
    // misses twice and leaves 2.
    value = first_;
    for (const char* word : words_) {
        if (word && text == word) return true;
        ++value;
    }
    // Zero stands for no such meaning, so a list can't have an empty text mean the value 0.
    if (text.empty() && special_.empty) {
        value = special_.empty;
        return true;
    }
    // Has to come before the general plug-in case. A wordless value of 5 with plug-ins from 100
    // would have been written as "Plugin--95", and the digit test below refuses the second hyphen.
    if (special_.wordless && text == "Plugin-" + std::to_string(special_.wordless - special_.plugins)) {
        value = special_.wordless;
        return true;
    }
    constexpr std::string_view prefix = "Plugin-";
    if (!special_.plugins || !text.starts_with(prefix)) {
        report(error_);
        return false;
    }
    text.remove_prefix(prefix.size());
    int32_t number = 0;
    const auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), number);
    // from_chars alone would accept "-3", and would stop at the x of "3x" without an error. An
    // empty number is refused here too.
    const bool digits = !text.empty() && text.find_first_not_of("0123456789") == text.npos;
    // A number too long for 32 bits leaves number at 0, so the limit alone wouldn't catch it;
    // problem does. 100 itself is still accepted.
    if (!digits || problem != std::errc() || number > 100) {
        // A list with plug-ins therefore owns three messages in a row: the given one for an
        // unknown word, the one before it for a number that is too large, and the one before that
        // for something that is no number.
        report(static_cast<int16_t>(digits ? error_ - 1 : error_ - 2));
        return false;
    }
    // "Plugin-3" becomes 13 in stroke_type and 103 in pen_type.
    value = number + special_.plugins;
    return true;
}

// Plain ASCII comparisons, so the answer doesn't depend on the locale and bytes above 127 are
// simply not part of a name.
static bool stands_in_names(char c) {
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '-';
}

// Writes the names in the order of the table, not of the bits: 3 in pen_control_flags gives
// "SaveColors|CurrentVariant". Bits without a name are lost, and 0 gives an empty text, which
// parse reads as 0 again.
std::string FlagList::format(int32_t value) const {
    std::string text;
    for (const Flag& flag : flags_)
        if (static_cast<uint32_t>(value) >> flag.bit & 1) text.append(text.empty() ? "" : "|").append(flag.name);
    return text;
}

// Takes one name and one separator off the front in each round. "Grain|FullEdge" in behavior_flags
// sets bits 0 and 5, which makes 33. An unknown name is reported but reading goes on and can still
// succeed; a wrong separator ends it, with the bits found so far left in value.
bool FlagList::parse(std::string_view text, int32_t& value, const VocabularyErrors& report) const {
    value = 0;
    while (!text.empty()) {
        const size_t length = std::ranges::find_if_not(text, stands_in_names) - text.begin();
        // Empty at the end of the text, which is the one place where a name may go without a
        // separator after it.
        const auto separator = text.substr(length, 1);
        if (length > 0) {
            // The whole run of name characters has to match. A repeated name does no harm, since
            // its bit is only set once more, and the unsigned shift keeps bit 31 from overflowing.
            const auto flag = std::ranges::find(flags_, text.substr(0, length),
                                                [](const Flag& f) { return std::string_view(f.name); });
            if (flag != flags_.end())
                value |= static_cast<int32_t>(1u << flag->bit);
            else
                report(error_);
        }
        // A length of 0 means that no name stands here, as between the bars of "Grain||FullEdge".
        // A single bar at the end passes, because nothing is left after it is removed.
        if (length == 0 || (!separator.empty() && separator != "|")) {
            report(static_cast<int16_t>(error_ + 1));
            return false;
        }
        text.remove_prefix(length + separator.size());
    }
    return true;
}

namespace {
// The place of a word is its value, so the order must be that of the enumeration. The assertion
// below compares only the counts: two swapped words would still compile, but give stored brushes
// another type. The same holds for the other word tables.
constexpr const char* dab_types[] = {"Circular",
                                     "SinglePixel",
                                     "StaticBristle",
                                     "Captured",
                                     "Eraser",
                                     "CamelHair",
                                     "Flat",
                                     "PaletteKnife",
                                     "BristleSpray",
                                     "Airbrush",
                                     "PixelAirbrush",
                                     "LineAirbrush",
                                     "Projection",
                                     "Rendered",
                                     "LiquidInkCamelHair",
                                     "LiquidInkFlat",
                                     "LiquidInkPaletteKnife",
                                     "LiquidInkBristleSpray",
                                     "LiquidInkAirbrush",
                                     "WaterColorCamelHair",
                                     "WaterColorFlat",
                                     "WaterColorPaletteKnife",
                                     "WaterColorBristleSpray",
                                     "WaterColorAirbrush",
                                     "BristleBlend",
                                     "FlatBristleBlend",
                                     "DigitalOilTool"};
static_assert(std::size(dab_types) == DabType::End);
constexpr const char* brush_sources[] = {"Color",   "Gradient",        "GradientRepeat",
                                         "Pattern", "PatternWithMask", "PatternOpacity"};
static_assert(std::size(brush_sources) == BrushSource::End);
constexpr const char* stroke_types[] = {"Single", "Multi", "Rake", "ImageHose"};
static_assert(std::size(stroke_types) == StrokeType::End);
// The values start at 1 here, as pen_type says, so "FlatOverwrite" is 1 and
// "DigitalWetDiffuseSubtractive" is 37. That is why the assertion compares with End - 1.
constexpr const char* methods[] = {"FlatOverwrite",
                                   "Opacity",
                                   "Subtractive",
                                   "GrainFlatOpacity",
                                   "GrainOpacity",
                                   "GrainPenSubtractive",
                                   "GrainThresholdOverwrite",
                                   "GrainBandpassOpacity",
                                   "GrainBandpassSubtractive",
                                   "BandpassSubtractive",
                                   "CloneOpacity",
                                   "GrainCloneOpacity",
                                   "CloneFlatOverwrite",
                                   "GrainCloneBandpassOpacity",
                                   "Eraser",
                                   "MaskColorize",
                                   "Drop",
                                   "CloneDrop",
                                   "RemoveDensity",
                                   "IncreaseDensity",
                                   "GrainThresholdSubtractive",
                                   "GrainWetSubtractive",
                                   "WetRemoveDensity",
                                   "WetDiffuseSubtractive",
                                   "GrainDrop",
                                   "HardDrop",
                                   "HardGrainDrop",
                                   "Frisket",
                                   "FlatFrisket",
                                   "GrainBandpassOpacityMask",
                                   "GrainThresholdOverwriteMask",
                                   "GrainPenOpacityMask",
                                   "Linoleum",
                                   "GrainColorize",
                                   "GrainDigitalWetSubtractive",
                                   "DigitalWetRemoveDensity",
                                   "DigitalWetDiffuseSubtractive"};
static_assert(std::size(methods) == PenMethod::End - 1);
// Values start at 1, up to 9 for the last word.
constexpr const char* liquid_ink_types[] = {
    "InkPlusColor",    "InkOnly", "ColorOnly", "SoftenInkPlusColor",     "SoftenInkOnly",
    "SoftenColorOnly", "Resist",  "Erase",     "PresoftenedInkPlusColor"};
static_assert(std::size(liquid_ink_types) == LiquidInkType::End - 1);
constexpr const char* profiles[] = {"Cusp",      "Cubic",       "Linear",   "Rounded", "WaterColor", "Trapezoid",
                                    "SoftRound", "PointedRake", "FlatRake", "Flat",    "Chisel",     "Wedge"};
static_assert(std::size(profiles) == DabProfile::End - 1);
constexpr const char* depth_types[] = {"Default", "Pen", "PenLimit", "PenGrain", "PenOriginalLum", "PenWeaving"};
static_assert(std::size(depth_types) == DepthDrawingType::End);
constexpr const char* color_variabilities[] = {"HSV", "RGB", "Gradient", "ColorSet"};
static_assert(std::size(color_variabilities) == ColorVariability::End);
// "None" is 1 and not 0, so code that tests for no animator has to compare with the enumerator.
constexpr const char* animators[] = {"None",    "Velocity", "Angle", "Pressure", "Wheel",     "Tilt",
                                     "Bearing", "Rotation", "Clone", "Random",   "Sequential"};
static_assert(std::size(animators) == Animator::End - 1);
constexpr const char* clone_types[] = {
    "NoOffsetClone0",     "NormalClone1",           "RotateScaleClone2", "ScaleClone2",      "RotateClone2",
    "RotateMirrorClone2", "RotateScaleShearClone3", "BilinearClone4",    "PerspectiveClone4"};
static_assert(std::size(clone_types) == CloneType::End);

// Bits are given explicitly in the flag tables, so moving a row changes only the order in which
// names are written, while changing a number changes the meaning of stored files.
constexpr FlagList::Flag dab[] = {{0, "SinglePixel"},
                                  {1, "NewFormat"},
                                  {2, "PenPicture"},
                                  {3, "PenSpeckle"},
                                  {4, "PenStructuredClone"},
                                  {5, "SaveRestoreDamping"},
                                  {6, "SaveRestoreMouseParams"}};
// Bit 21 stands between 5 and 6, so a value with these three bits is written as
// "FullEdge|MultiColorBrush|TwoDimensionalWell".
constexpr FlagList::Flag behavior[] = {{0, "Grain"},
                                       {1, "BristleModel"},
                                       {2, "RandomGrainLookup"},
                                       {3, "SizeInvert"},
                                       {4, "RandomCloneLookup"},
                                       {5, "FullEdge"},
                                       {21, "MultiColorBrush"},
                                       {6, "TwoDimensionalWell"},
                                       {7, "JitterInvert"},
                                       {8, "OpacityInvert"},
                                       {9, "GrainInvert"},
                                       {10, "ColorInvert"},
                                       {11, "AngleInvert"},
                                       {12, "ResaturationInvert"},
                                       {13, "BleedInvert"},
                                       {14, "FeatureSizeInvert"},
                                       {15, "FlowInvert"},
                                       {16, "DepthInvert"},
                                       {17, "Rank1Invert"},
                                       {18, "Rank2Invert"},
                                       {19, "Rank3Invert"},
                                       {20, "VolumeInvert"},
                                       {22, "DeformableBrush"}};
constexpr FlagList::Flag pen_control[] = {
    {9, "PluginFloater"}, {8, "PluginBrush"}, {1, "SaveColors"}, {0, "CurrentVariant"}};
// Runs from the highest bit down: 3 is written as "DrawDepth|DrawColor".
constexpr FlagList::Flag depth_mask[] = {{3, "Subtract"}, {2, "Invert"}, {1, "DrawDepth"}, {0, "DrawColor"}};
constexpr FlagList::Flag cloning[] = {
    {0, "CloneObeySourceSelection"}, {1, "CloneCopySourceSelection"}, {2, "Clone4PtTiling"}};
// All 32 bits have a name. Bit 31 is the sign of the stored int32_t, so a value with "SpacingSize"
// is negative and has to be treated as a bit pattern, not compared as a number.
constexpr FlagList::Flag controls[] = {{31, "SpacingSize"},
                                       {30, "MinSpacing"},
                                       {29, "BristlesNo"},
                                       {28, "DabLocPlacement"},
                                       {27, "CloneLocVar"},
                                       {26, "CloneLocTime"},
                                       {25, "RandBrushGrain"},
                                       {24, "RandCloneSrc"},
                                       {23, "BristleThickness"},
                                       {22, "BristleClumpiness"},
                                       {21, "BristleHairScale"},
                                       {20, "BristleScaleSize"},
                                       {19, "RakeContactAngle"},
                                       {18, "RakeBrushScale"},
                                       {17, "RakeTurnAmount"},
                                       {16, "RakeSpreadBristle"},
                                       {15, "RakeSoftenBrEdge"},
                                       {14, "Resaturation"},
                                       {13, "Bleed"},
                                       {12, "Dryout"},
                                       {11, "Diffusion"},
                                       {10, "WetFringe"},
                                       {9, "HCVar"},
                                       {8, "SCVar"},
                                       {7, "VCVar"},
                                       {6, "UseCloneColor"},
                                       {5, "NozzleScale"},
                                       {4, "UseBrushGrid"},
                                       {3, "AddToMask"},
                                       {2, "CloneType"},
                                       {1, "UseCloneSel"},
                                       {0, "CopyCloneSel"}};
// Only bits 31 to 8 have names; the lower eight don't reach the file. "4PointCloning" is the
// reason why names may begin with a digit.
constexpr FlagList::Flag controls2[] = {{31, "Size"},
                                        {30, "PlusMinusSize"},
                                        {29, "SizeStep"},
                                        {28, "Squeeze"},
                                        {27, "Angle"},
                                        {26, "AngRng"},
                                        {25, "AngStep"},
                                        {24, "4PointCloning"},
                                        {23, "BrushLoading"},
                                        {22, "Damping"},
                                        {21, "ContinuousTimeDeposition"},
                                        {20, "Source"},
                                        {19, "MinSize"},
                                        {18, "Feature"},
                                        {17, "ImpastoDrawTo"},
                                        {16, "ImpastoDrawMethod"},
                                        {15, "ImpastoInvert"},
                                        {14, "ImpastoNegativeDepth"},
                                        {13, "ImpastoDepth"},
                                        {12, "ImpastoSmoothing"},
                                        {11, "ImpastoPlow"},
                                        {10, "AirbrushSpread"},
                                        {9, "AitbrushFlow"}, // so in every stored file
                                        {8, "AirbrushMinFlow"}};
} // namespace

namespace Vocabularies {
// The extern declarations in the header give these constants external linkage; without that
// include they would be private to this file and users of the header would not link. An empty text
// means 24 here, which is "BristleBlend".
constexpr WordList dab_type(0, dab_types, 17, {.empty = 24});
constexpr WordList brush_source(0, brush_sources, 20);
// Plug-ins go from 10 to 110. Besides 23 the list uses messages 21 and 22, so those must not be
// given to another list.
constexpr WordList stroke_type(0, stroke_types, 23, {.plugins = 10});
// Uses messages 24 to 26. Plug-ins go from 100 to 200, well above the 37 words.
constexpr WordList pen_type(1, methods, 26, {.plugins = 100, .wordless = PenMethod::GrainOpacity});
// A value of 0 has no word and is written as "InkPlusColor", so it comes back as 1.
constexpr WordList liquid_ink_type(1, liquid_ink_types, 27, {.otherwise = "InkPlusColor"});
constexpr WordList profile(1, profiles, 32);
constexpr WordList z_drawing_type(0, depth_types, 33);
constexpr WordList color_variability_type(0, color_variabilities, 36);
// As with liquid ink, 0 is written as "None" and comes back as 1.
constexpr WordList animator(1, animators, 37, {.otherwise = "None"});
constexpr WordList clone_type(0, clone_types, 38);

// Each flag list takes two messages, here 18 for an unknown name and 19 for a wrong separator. A
// new list needs both numbers free.
constexpr FlagList dab_flags(dab, 18);
constexpr FlagList behavior_flags(behavior, 28);
constexpr FlagList pen_control_flags(pen_control, 30);
constexpr FlagList z_drawing_mask(depth_mask, 34);
constexpr FlagList clone_flags(cloning, 39);
constexpr FlagList brush_control_flags(controls, 45);
constexpr FlagList brush_control_flags2(controls2, 47);
} // namespace Vocabularies
