/*
 * Translates names of commands, of categories and of two radio buttons into the numbers that stand
 * for them. Commands and categories each have a map that is filled on the first question and only
 * read afterwards; AddNames fills both and Find reads both. The radio buttons need no map. The
 * three functions number independently, so a result has a meaning only together with the function
 * that gave it: 0 is "16 x 16 Pixels" among the commands, but "Tool" among the radio buttons. A
 * name that isn't known gives -1 in all three.
 */
#include "Source/Palettes/ControlNames.h"

#include <unordered_map>

namespace {

// The number is that of the entry; several names of one number are separated by |.
constexpr const char* command_names[] = {
    // clang-format off
    // 0
    "16 x 16 Pixels", "24 x 24 Pixels", "2nd Last Effect", "8 x 8 Pixels", "8 x 16 Pixels",
    "Add Current Color To Color Set", "Add Frames", "Add Image To Library", "Add Nozzle To Library",
    "Add Swatch to Color Set...",
    // 10
    "Adjust Colors", "Adjust Grain Origin", "Adjust Pattern Origin", "Adjust Selected Colors", "Align",
    "Animate Grad Square", "Annotate", "Apply Brush Stroke To Movie", "Apply Lighting", "Apply Marbling",
    // 20
    "Apply Screen", "Apply Script To Movie", "Apply Surface Texture", "", "Auto Mask", "Auto Select",
    "Auto Playback", "Auto Ostrelin", "Average Points", "Blend",
    // 30
    "Blobs", "Border Selection", "Brightness/Contrast", "Brush Look Designer", "Brush Look Mover", "Brush Mover",
    "Brush Tracking Prefs", "Build Brush", "", "Camera Motion Blur",
    // 40
    "Canvas Checkered Box", "Canvas Color", "Canvas None", "Canvas Pattern", "Canvas Select Color", "Canvas Size",
    "Capture Brush", "Capture Grad", "Capture Pattern", "Capture Texture",
    // 50
    "Change Mixer Background...", "Check Out Nozzle", "Check Out Pattern", "Show Grid", "Clean Up Palettes", "Clear",
    "Clear Current Canvas", "Clear Impasto", "Clear Mask", "Clear Path",
    // 60
    "Clear Script List Item", "Clone", "", "Close", "Close Selection", "Close Script", "Collapse Floater Group",
    "Color Mask", "Color Overlay", "Color Select",
    // 70
    "Commit Plugin Floater", "Commit Transform", "Compact Colors", "Contract Selection", "Convert Selection to Path",
    "Convert Selection to Shape", "Convert Text To Shapes", "Convert To Default Layer", "Convert To Floater",
    "Convert To Selection",
    // 80
    "Copy", "Copy Script List Item", "Copy To Floater Mask", "Copy Variant", "Correct Colors", "Create Drop Shadow",
    "Custom Palette Organizer", "Custom Tile", "Customize...", "",
    // 90
    "Cut", "Cut Script List Item", "Decrement Color Set Cols By One", "Decrement Color Set Rows By One",
    "Decrement Color Square Height By One", "Decrement Color Square Width By One", "Define Pattern",
    "Delete Color From Color Set", "Delete Floater", "Delete Frames",
    // 100
    "Delete Mask", "Delete Variant", "Depth Of Field", "Deselect", "Deselect All Floaters",
    "Deselect Script List Item", "Display Name", "Distort", "Distress", "Double Color Set Cols",
    // 110
    "Double Color Set Rows", "Double Color Square Height", "Double Color Square Width", "Drop", "Drop All Floaters",
    "Drop Floater With Mask", "Drop Floaters", "Dry Canvas", "Dry Watercolor Layer", "Duplicate Layer",
    // 120
    "Duplicate Mask", "Duplicate Shape", "Dye Concentration", "Edit Grad", "Edit Rectangular Selection",
    "Edit Weave", "Equalize", "Erase Frames", "Expand Floater", "Express In Image",
    // 130
    "Express Texture", "Fade", "Feather Mask", "Feather Select", "Fill", "Find Color|Find Swatch...",
    "Flip Horizontal", "Flip Vertical", "Float", "Floater Mover",
    // 140
    "Floater Attributes", "Free Transform", "Function Keys", "General Prefs", "Get Weave Color Set", "Get Info",
    "Go To Frame", "Glass Distortion", "Grad Mover", "Grid Options",
    // 150
    "Grid Paper", "Group Floaters", "Grow", "Growth", "Halve Color Set Cols", "Halve Color Set Rows",
    "Halve Color Square Height", "Halve Color Square Width", "Highpass", "Image Warp",
    // 160
    "Impasto Lighting", "Import Brush Library", "Increment Color Set Cols By One", "Increment Color Set Rows By One",
    "Increment Color Square Height By One", "Increment Color Square Width By One", "Insert Movie", "Interface Prefs",
    "Invert Mask", "Invert Select",
    // 170
    "Invoke Acquire Plugin", "Invoke AI Filter Plugin", "", "Invoke Current Plugin Floater", "Invoke Export Plugin",
    "Invoke Filter Plugin", "Join Endpoints", "Last Effect", "Lift Canvas To Watercolor Layer",
    "Load Mixer Colors...",
    // 180
    "Open Scratch Pad...", "Load New Selection", "Load Nozzle", "Load Selection", "Make Compound",
    "Make Fractal Pattern", "Make Image Color Set|New Swatch Set from Image",
    "Make Layer Color Set|New Swatch Set from Layer", "New Swatch Set from Mixer", "Make Mosaic",
    // 190
    "Make Nozzle From Group", "Make Nozzle From Movie", "Make Paper Texture", "Make Selection",
    "Make Selection Color Set|New Swatch Set from Selection", "Make Tesselation", "Mask Attributes", "Match Palette",
    "Maze", "Clear Scratch Pad|Mixer Palette Clear",
    // 200
    "Mixer Palette Zoom In", "Mixer Palette Zoom Out", "Mixer Swatch", "Motion Blur", "Move Floater Back One Layer",
    "Move Floater Forwards One Layer", "Move Floater To Back", "Move Floater To Front",
    "Move Plugin Floater Back One Layer", "Move Plugin Floater Forwards One Layer",
    // 210
    "Move Plugin Floater To Back", "Move Plugin Floater To Front", "Movie", "Negative",
    "New Color Set|New Empty Swatch Set", "New File", "New Floater", "New Rividi Der Layer", "New Look", "New Mask",
    // 220
    "New Script", "Nozzle Mover", "Open Brush Library", "Open Brush Looks Library",
    "Open Color Set|Open Swatch Set...", "Open File", "Open Grad Library", "Open Nozzle Library",
    "Open Paper Library", "Open Pattern Library",
    // 230
    "Restore Default Brush Looks Library", "Restore Default Grad Library", "Restore Default Weaving Library",
    "Open Default Nozzle Library", "Restore Default Paper Library", "Open Default Pattern Library", "Open Recent",
    "Open Script", "Open Script Library", "Open Weaving Library",
    // 240
    "Output Preview Options", "Page Setup", "Print", "Paper Mover", "Paste Normal", "Paste In New Image",
    "Paste Script List Item", "Path Mover", "Pattern Mover", "Pause Script",
    // 250
    "Place Elements", "Place File", "Playback Script", "Play Script", "Playback Stroke", "Plugin Brush Options",
    "Plugin Floater Option", "Plugin Prefs", "Pop Art Fill", "Posterize",
    // 260
    "Posterize Using Color Set", "Postscript Setup", "Printable Colors", "Put Color Set In Weave", "More Help",
    "Quick Warp", "Quit", "", "Record Stroke", "Redo",
    // 270
    "Release Compound", "Remove Palette Layout", "Reselect", "Reset Mixer Colors", "Resize",
    "Restore Default Variant", "Restore All Default Variants", "Revert", "Revert To Original", "RGB Colors",
    // 280
    "Rotate", "Ruler Options", "Reset Grid Position", "Save File", "Save As File", "Save Brush",
    "Save Built Variant", "Save Grad", "Save Mixer Colors...", "Save Scratch Pad...",
    // 290
    "Save Palette Layout", "Save Selection", "Save Stroke", "Save Swatch Set...", "Save Variant", "Save Weave",
    "Scale", "Script Mover", "Script Options", "Select All",
    // 300
    "Select All Floaters", "Select All Script List Items", "Select TWAIN Source", "Set Art Material",
    "Set Background Color", "Set Blue", "Set Boost", "Set Bristle Clumpiness", "Set Bristle Hair Scale",
    "Set Bristle Number",
    // 310
    "Set Bristle Scale Size", "Set Bristle Thickness", "", "Set Brush Angle", "Set Brush Angle Range",
    "Set Brush Angle Squeeze", "Set Brush Angle Step", "Set Brush Bleed", "Set Brush Bristle Fraction",
    "Set Brush Bristle Random Size",
    // 320
    "Set Brush Bristle Random Volume", "Set Brush Capillary Factor", "Set Brush Diffuse Direction Amount",
    "Set Brush Diffusion Amount", "Set Brush Draw Style", "Set Brush Dryout", "Set Brush Dry Rate",
    "Set Brush Evaporation Threshold", "Set Brush Grain", "Set Brush Grain Soak In",
    // 330
    "Set Brush Rividi Der Type", "Set Brush Look", "Set Brush Method", "Set Brush Min Feature Size",
    "Set Brush Min Volume", "Set Brush Opacity", "Set Brush Pickup", "Set Brush Random Size",
    "Set Brush Random Volume", "Set Brush Resaturation",
    // 340
    "Set Brush Size", "Set Brush Size Plus Minus", "Set Brush Size Step", "Set Brush Smoothness", "Set Brush Source",
    "Set Brush Submethod", "Set Brush Tip", "Set Brush Variant", "Set Brush Volume", "Set Brush Wetness",
    // 350
    "Set Bucket Color Feather", "Set Bucket Tolerance", "Set Clone Location Randomness", "Set Clone Source",
    "Set Clone Time Randomness", "Set Clone Type", "HLS", "LHS", "Saved", "SHL",
    // 360
    "Set Color Set Sort Type", "Set Color Variability Hue", "Set Color Variability Saturation",
    "Set Color Variability Type", "Set Color Variability Value", "Set Crop Ratio Width", "Set Crop Ratio Height",
    "Set Current Color", "Set Current Image", "Set Dab Min Spacing",
    // 370
    "Set Dab Placement Randomness", "Set Dab Spacing Size", "Set Dab Type", "Set Damping", "Set Direction Angle",
    "Set Direction Bleed", "Set Direction Color", "Set Direction Depth", "Set Direction Feature",
    "Set Direction Flow",
    // 380
    "Set Direction Grain", "Set Direction Jitter", "Set Direction Opacity", "Set Direction Rank",
    "Set Direction Resaturation", "Set Direction Size", "Set Direction Volume", "Set Duplicate Transform",
    "Set Expression Angle", "Set Expression Bleed",
    // 390
    "Set Expression Color", "Set Expression Depth", "Set Expression Feature Size", "Set Expression Flow",
    "Set Expression Grain", "Set Expression Jitter", "Set Expression Opacity", "Set Expression Resaturation",
    "Set Expression Size", "Set Expression Volume",
    // 400
    "Set Feature Size", "Set Fill With", "", "", "Set Floater Feather", "Set Floater Mask View Mode",
    "Set Floater Opacity", "Set Flow", "Set Grad", "Set Grad Order",
    // 410
    "Set Grad Type", "Set Grain Position", "Set Green", "Set Hex Color", "Set Impasto Depth",
    "Set Impasto Depth Method", "Set Impasto Draw To", "Set Impasto Smoothing", "Set Impasto Plow", "Set Mask Color",
    // 420
    "Set Mask Mode", "Set Min Flow", "Set Min Spread", "Set Mixer Brush Size", "Set Mixer Tool", "Set Mouse Bearing",
    "Set Mouse Pressure", "Set Mouse Tilt", "Set Mouse Wheel", "Set Movie Clone Source",
    // 430
    "Set N Cubic Intermediates", "Set Nozzle", "Set Nozzle Rank 1", "Set Nozzle Rank 2", "Set Nozzle Rank 3",
    "Set Nozzle Scale", "", "Set Oil Load", "Set Oil Viscosity", "Set Oil Blend",
    // 440
    "Set Oil Bristling", "Set Oil Clumpiness", "Set Oil Trail-off", "Set Oil Wetness", "", "Set Palette Layout",
    "Set Paper", "Set Paper Brightness", "Set Paper Color", "Set Paper Contrast",
    // 450
    "Set Paper Scale", "Set Pattern", "Set Pattern Offset", "Set Pattern Scale", "Set Pattern Type",
    "Set Plugin Floater",
    "Set Plugin Floater Composite Method", "Set Plugin Floater Opacity", "Set Rake Brush Scale",
    "Set Rake Contact Angle",
    // 460
    "Set Rake Turn Amount", "Set Red", "", "Set Selection Style", "Set Shape Attributes", "Set Def Shape Attributes",
    "Set Cur Shape Attributes", "Set Shape Fill Color", "Set Shape Stroke Color", "Set Shape Stroke Width",
    // 470
    "Set Spread", "Set Stroke Type", "Set Text Align", "Set Text Blur", "Set Text Blur Direction", "Set Text Composite Method", "Set Text Curve Centering", "Set Text Curve Style", "Set Text Font", "Set Text Leading",
    // 480
    "Set Text Opacity", "Set Text Point Size", "Set Text Settings For", "Set Text Shadow State", "Set Text Tracking", "Set Tool", "Set Transform", "Set Wand Color Feather",
    "Set Wand Destination", "Set Wand Tolerance",
    // 490
    "Set Weave", "Set Weave H Scale", "Set Weave H Thickness", "Set Weave V Scale", "Set Weave V Thickness",
    "Set Wet Brush Diffusion", "Set Wet Brush Fringe", "Set What To Fill", "Set Zoom Factor", "Shapes Prefs",
    // 500
    "Sharpen", "Show Color Palette", "Show Floaters Palette", "Show Looks Palette", "Show Nozzles Palette",
    "Show Paths Palette", "Show Scripts Palette", "Show Sets Palette", "Single Step Script", "Smooth Selection",
    // 510
    "Soften", "Spot Color", "Standard Colors", "Stop Script", "Stroke Selection", "", "Super Soften", "Swap Colors",
    "Tear Off Menu", "Toggle 4-Point Tiling",
    // 520
    "Toggle Annotations", "", "Toggle Auto Build Brush", "Toggle Auto Select Layer", "", "Toggle Brush Dab Preview",
    "Toggle Brushes Palette", "Toggle Bucket Antialias", "Toggle Clear New Frames", "Toggle Color Info HSV",
    // 530
    "Toggle Color Set Lock", "Toggle Color Set Palette", "Toggle Continuous Time Deposition",
    "Toggle Controls Palette", "Toggle Copy Source Selection", "Toggle Crop Aspect Ratio", "Toggle Custom Palette",
    "Toggle Directional Paper Grain", "Toggle Display Color Set Grid", "Toggle Display Color Set Text",
    // 540
    "Toggle Display Floater Marquee", "Toggle Diffuse Accurate", "Toggle Delayed Diffuse",
    "Toggle Drop Floater With Mask", "Toggle Expression Angle Invert", "Toggle Expression Bleed Invert",
    "Toggle Expression Color Invert", "Toggle Expression Depth Invert", "Toggle Expression Feature Size Invert",
    "Toggle Expression Flow Invert",
    // 550
    "Toggle Expression Grain Invert", "Toggle Expression Jitter Invert", "Toggle Expression Opacity Invert",
    "Toggle Expression Resaturation Invert", "Toggle Expression Size Invert", "Toggle Expression Volume Invert",
    "Toggle Floater Lock", "Toggle Grid", "Toggle Guides", "Toggle HSV RGB Square",
    // 560
    "Canvas Toggle Impasto", "Toggle Impasto Invert", "Toggle Impasto Negative Depth", "Toggle Invert Paper Grain",
    "Toggle Quick Guide",
    "Toggle Nozzle Add To Mask", "Toggle Nozzle Rank 1 Invert", "Toggle Nozzle Rank 2 Invert",
    "Toggle Nozzle Rank 3 Invert", "Toggle Nozzle Use Brush Grid",
    // 570
    "Toggle Obey Source Selection", "", "Toggle Oil Dirty Mode", "Toggle Palette Closed State", "Toggle Palettes",
    "", "Toggle Playback Stroke", "", "Toggle Random Brush Stroke Grain", "Toggle Random Clone Source",
    // 580
    "Toggle Rulers", "Toggle Screen Mode", "Toggle Script Recording", "Toggle Selection Marquee",
    "Toggle Shape Fill|Toggle Shape Stroke", "Toggle Shape Marquee", "Toggle Printable Colors Only",
    "Toggle Snap To Grid", "Toggle Snap To Guides", "Toggle Snap To Rulers",
    // 590
    "Toggle Soften Rake Bristle Edge", "Toggle Spread Bristles", "Toggle Text Directional Blur", "Toggle Tools Palette",
    "Canvas Toggle Tracing Paper", "Toggle Two-Dimensional Well", "Toggle Subtractive Color",
    "Toggle Use Clone Color", "Toggle Use Stroke Data", "Toggle Wand Antialias",
    // 600
    "Toggle Wand Contiguous", "Toggle Weaving Fiber Type", "Tracing Paper", "Tracker Clear All",
    "Tracker Clear Selected", "Tracker Save Variant", "Trim Floater", "TWAIN Acquire", "Undo", "Undo Prefs",
    // 610
    "Ungroup Floaters", "Unlock Floater", "Variant Mover", "Video Legal Colors", "View Mask", "Weave Mover",
    "Wet Entire Watercolor Layer", "Wet Paint", "Widen Selection", "Windows Prefs",
    // 620
    "Woodcut", "Zoom Blur", "Zoom In", "Zoom Out", "Zoom To Fit Screen", "Zoom Actual Pixels", "Reset Zoom",
    "Center Image", "Toggle Perspective Grid", "Grid Perspective Options",
    // 630
    "", "", "", "Toggle Show Vertical Grid", "Toggle Show Horizontal Grid", "Perspective Grid Options",
    "Reset Rotate", "Set Rotation Angle", "Set Shape Edit Tool", "Reset Selection Tool",
    // 640
    "Set Selection Tool", "Set Selection Mode", "Reset Layer Adjuster", "Save Prefs", "Sketch", "Palettes Prefs",
    "Memory Prefs", "Selection List Mode", "Selection Thumb Mode", "Image List Mode",
    // 650
    "Image Thumb Mode", "Vuvud Azo", "Toggle Tracker Palette", "Toggle Color Wheel", "Toggle Mixer",
    "Toggle Swatches", "Toggle Color Info", "Toggle Color Variability", "Toggle Color Expression",
    "Toggle Deformable Media",
    // 660
    "Toggle Layers", "Toggle Channels", "Toggle Info", "Toggle Papers", "Toggle Gradients", "Toggle Patterns",
    "Toggle Weaves", "Toggle Image Portfolio", "Toggle Selection Portfolio", "Toggle Text",
    // 670
    "Toggle Scripts", "Info Actual", "Info Percentage", "Info Hex", "Toggle PB Shape Stroke", "Toggle PB Shape Fill",
    "Toggle PB Default Shape Stroke", "Toggle PB Default Shape Fill", "Set Shape Design Tool",
    "Perspective Grid Spacing",
    // 680
    "Grid Add Preset", "Grid Delete Preset", "Reset Grabber", "Set Wand Selection Mode",
    "Set VuvudAzo Background Image", "Layer Mask New", "Layer Mask New From Transparency", "Layer Mask Enable",
    "Layer Mask Apply", "Layer Mask Delete",
    // 690
    "Layer Mask Attributes", "Thumbnail Mode Floaters No", "Thumbnail Mode Floaters Small",
    "Thumbnail Mode Floaters Medium", "Thumbnail Mode Floaters Large", "Thumbnail Mode Masks No",
    "Thumbnail Mode Masks Small", "Thumbnail Mode Masks Medium", "Thumbnail Mode Masks Large", "Paste In Place",
    // 700
    "Info Canvas Preview", "Info Layout Preview", "Grid Presets Popup", "Reset Perspective Grid",
    "Reset Paint Bucket", "Reset Magic Wand", "Reset Crop", "Reset Shape Tool", "Reset Text Tool", "Set BL Tool",
    // 710
    "Open Selection Library", "Open Image Library", "Tracker List Mode", "Tracker Stroke Mode", "Tracker Thumb Mode",
    "Launch Gradients", "Launch Papers", "Launch Patterns", "Launch Weaves", "Launch Color Set",
    // 720
    "Diffuse Digital Watercolor", "", "Use Command", "Append Swatch Set...", "Toggle Multi-Color Brush Loading",
    "Toggle Use Pick-up Color", "Toggle Align to Path", "Toggle Variant Lock|Tracker Lock Selected",
    "Set Artists' Oils Brush Tip", "",
    // 730
    "Cloner Hard Edge", "Cloner Soft Edge", "Set Clone Tool", "Set Rubber Stamp Mode", "Set Eraser Mode",
    "Reset Rubber Stamp", "Reset Eraser", "Reset Dodge", "Reset Burn", "Reset Golden",
    // 740
    "Reset Proportional Grid", "Toggle Underpainting", "", "", "Toggle Golden Section", "", "Toggle Layout Grid", "",
    "Set Smart Blur", "Apply Quick Clone",
    // 750
    "Reset Underpainting", "Apply Underpainting", "Toggle Auto-Painting", "AP Play Script", "AP Stop Script",
    "AutoPaint Stroke", "AutoPaint Randomness", "AutoPaint Pres Rnd", "AutoPaint Pressure", "AutoPaint Length Rnd",
    // 760
    "AutoPaint Length", "AutoPaint Direction Rnd", "AutoPaint Direction", "AutoPaint Size", "AP Enable Smart Stroke",
    "AP Enable Smart Settings", "AP Speed", "AP Random Strokes", "", "Set Edge Amount",
    // 770
    "Edge Effect Type", "Underpainting Style", "UP Add Preset", "UP Delete Preset", "UP Set Hue",
    "UP Set Saturation", "UP Set Value", "UP Set Contrast", "UP Set Brightness", "UP Color Scheme",
    // 780
    "Toggle deformable brush", "Set Brush DM Fanness", "Set Brush DM Roundness", "Set Brush DM Profile",
    "Set Brush DM Length", "Set Brush DM Rigidity", "Set Brush DM Friction", "Set Brush DM Height Min",
    "Export Look", "Import Look",
    // 790
    "Edit Look", "Enable Golden Section", "Golden Presets Popup", "Golden Add Preset", "Golden Delete Preset",
    "Golden Orientation", "Set Golden Size", "Set Golden Angle", "Golden Grid", "Enable Golden Grid",
    // 800
    "Golden Spiral", "Enable Golden Spiral", "Golden Axis", "Enable Golden Axis", "Set Golden Opacity",
    "Set Golden Levels", "Enable Layout Grid", "Layout Grid Presets Popup", "Layout Grid Add Preset",
    "Layout Grid Delete Preset",
    // 810
    "Set Layout Grid Vertical", "Set Layout Grid Horizontal", "Layout Grid Vertical Color",
    "Enable Layout Grid Vertical", "Layout Grid Horizontal Color", "Enable Layout Grid Horizontal",
    "Set Layout Grid Opacity", "Layout Grid Sync", "Set Layout Grid Angle", "Set Layout Grid Size Vertical",
    // 820
    "Set Layout Grid Size Horizontal", "Layout Grid Size Sync", "Delete Stroke", "CS Palette Click",
    "CS Select Image", "CS Use Open Image", "CS Tracing Paper", "CS Tracing Paper Opacity", "Auto Painting Style",
    "Auto Painting Color",
    // 830
    "", "Custom Strokes", "Set Floater Composite Method", "Set Floater Composite Depth", "Toggle Preserve Transparency",
    "Toggle Pick Up Underlying Color",
    // clang-format on
};
// A command's number is its place in the list, so an entry put in or taken out in the middle would
// renumber all that follow. Two neighbouring literals without a comma become one: "Cut" "Copy"
// would be the single entry "CutCopy", the list would have 835 entries, and this line would stop
// the build. It compares the count alone, so two entries that change places get past it. Numbers
// without a name hold their place with an empty string, as 23 and 38 do, and the last number is
// 835.
static_assert(std::size(command_names) == 836, "a new name is counted here; a missing comma joins two");

using Numbers = std::unordered_map<std::string_view, int16_t>;

// Enters each part of a list such as "Find Color|Find Swatch..." under the same number, so that
// either spelling leads to command 135. The parts are views into the text that was passed in, and
// the map keeps those views as its keys without copying the characters. The text must therefore
// outlive the map. String literals do, as they last as long as the program; a std::string built
// for the call would leave the map with keys that point to freed memory.
void AddNames(Numbers& numbers, int16_t number, std::string_view names) {
    // An empty list adds nothing, which is how the unused numbers of the table stay out of the
    // map. Asking for an empty name therefore doesn't lead to the first of the gaps in the command
    // list, but to -1 like other unknown names.
    while (!names.empty()) {
        // For "Find Color|Find Swatch..." this is 10, the length of the first name. In the second
        // round no bar is left and the result is npos, which the next two lines each treat in
        // their own way.
        const size_t end = names.find('|');
        // With npos as the length, substr takes all that remains, so the last name needs no case
        // of its own. Spaces and dots are kept as written and belong to the name. The emplace call
        // leaves an entry that is already there alone: should a name turn up under two numbers,
        // the one entered first stays. For commands that is the lower number, as they are entered
        // in rising order. Writing numbers[name] = number instead would turn this round and let
        // the last one win.
        numbers.emplace(names.substr(0, end), number);
        // The test for npos is what ends the loop. npos is the largest size_t, so npos + 1 wraps
        // round to 0, and substr(0) would give the same name again without end. In the example
        // above, the rest begins at 11, just behind the bar, and is "Find Swatch..."; after that
        // round the view is empty. A bar at the very end does no harm, since substr may start at
        // the size of the view and then yields an empty one.
        names = end == names.npos ? std::string_view() : names.substr(end + 1);
    }
}

// Gives -1 for a missing name, because 0 is a number like the others and can't serve as a sign of
// failure. Callers have to compare with -1 or test for a negative result; taking the number as a
// truth value would refuse the first command and accept every unknown name. The table's numbers
// start at 0, so no command can be mistaken for the failure.
int16_t Find(const Numbers& numbers, std::string_view name) {
    // Uses find and not the subscript operator, which would add the missing name with number 0 and
    // isn't available on a const map. The view in name is needed for the length of the call only,
    // so it may point to a temporary string, unlike the names given to AddNames.
    const auto found = numbers.find(name);
    return found == numbers.end() ? -1 : found->second;
}

} // namespace

// Gives the place of a command in command_names, or -1. The match is exact: "Undo" gives 608,
// while "undo" or "Undo " with a space behind it gives -1. Names joined by a bar are asked for one
// at a time, so "Clear Scratch Pad" and "Mixer Palette Clear" both give 199, but the whole text
// with its bar is not a key and gives -1. To give a command a further name, add it to its entry
// behind a bar; a separate entry would get a number of its own.
int16_t NameToCommand(std::string_view name) {
    // The initialiser runs once, when control first passes here, and other threads that arrive
    // meanwhile wait for it. If it throws, for want of memory say, the map counts as not made and
    // the next call tries again. Later calls go straight to the lookup. As the map is const from
    // then on, several threads may search it at the same time without a lock.
    static const Numbers numbers = [] {
        Numbers all;
        // The index itself becomes the number, so the loop must visit the empty entries too and
        // can't skip ahead. std::ssize gives a signed size, which keeps the comparison with the
        // signed counter free of a mixed-sign conversion. The counter has the type of the result,
        // so the list has to stay below 32768 entries for it to reach the end; at 836 it ends
        // there with room to spare.
        for (int16_t number = 0; number < std::ssize(command_names); ++number)
            AddNames(all, number, command_names[number]);
        return all;
    }();
    return Find(numbers, name);
}

// Works as NameToCommand does, with the same splitting at bars and the same -1, but takes its
// numbers from the lines of UpdateCategories.inc and not from positions. Gaps and a different
// order of lines therefore don't change a number. The order matters only if a name comes twice, as
// the first line that has it wins. The map is separate from that of the commands, so a name may be
// in both with different numbers.
int16_t NameToCategory(std::string_view name) {
    static const Numbers numbers = [] {
        Numbers all;
// Turns each CATEGORY entry of the included list into a call of AddNames on the map above, which
// is why the include stands inside the function, after all is declared. The second argument is
// dropped by the preprocessor, so the constant it names needn't be known here. The semicolon is
// part of the macro, so an entry is a full statement without one of its own. The names must be
// string literals or last as long, as the map keeps views of them. The macro is undefined right
// after the list, which leaves the name free for another definition.
#define CATEGORY(number, constant, names) AddNames(all, number, names);
#include "Source/Palettes/UpdateCategories.inc"
#undef CATEGORY
        return all;
    }();
    // Searches the map of the categories, which hides nothing of the commands: both are called
    // numbers, but each is local to its function.
    return Find(numbers, name);
}

// Knows two names, which is too few to be worth a map, and compares them one after the other. The
// results follow the same convention as the lookups above: 0 is a valid answer, for "Tool", and -1
// stands for a name without a number. A caller that tests the result for truth would treat "Tool"
// as a failure and an unknown name as a success.
int16_t NameToRadioButtonDoubleClick(std::string_view name) {
    // Each comparison covers the whole text, so "Mixer Tool" isn't caught by the test for "Tool"
    // and goes on to give 1. The order of the two tests doesn't matter for that reason. An empty
    // name equals neither and gives -1.
    return name == "Tool" ? 0 : name == "Mixer Tool" ? 1 : -1;
}
