/*
 * Ties command names to the numbered facts that enable, disable, check or word them, and finds
 * those facts by name. The data is one constant table whose rows pack several facts and several
 * names into strings. find_registration turns a name into a command number and looks that up in an
 * index made from the table on its first call. facts_about goes through find_registration and
 * unpacks the row's facts into numbers and letters. The results of find_registration point into
 * the table, so they stay good for the whole run and must not be freed.
 */
#include "Source/Shell/Commands/MenuRegistrations.h"

#include "Source/Palettes/ControlNames.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>

namespace {

// The strings are parsed by hand, so their form is strict. Facts are a number and one letter, with
// a single space between entries and none at the ends. Names are separated by | with no spaces
// around it; where a list runs over several literals, each but the last must end in |, or two
// names join into one. The primary fact need not be among the facts: "Float" has 23E but primary
// 16, and facts_about does not return it. A command listed in two rows gets the earlier one.
constexpr MenuRegistration registrations[] = {
    // clang-format off
    {"114T", 114, "2nd Last Effect"},
    {"66D", 66,
     "Add Current Color To Color Set|Decrement Color Set Cols By One|"
     "Decrement Color Set Rows By One|Decrement Color Square Height By One|"
     "Decrement Color Square Width By One|Delete Color From Color Set|Double Color Set Cols|"
     "Double Color Set Rows|Double Color Square Height|Double Color Square Width|"
     "Halve Color Set Cols|Halve Color Set Rows|Halve Color Square Height|"
     "Halve Color Square Width|Increment Color Set Cols By One|"
     "Increment Color Set Rows By One|Increment Color Square Height By One|"
     "Increment Color Square Width By One"},
    {"2E 7E 13D", 7,
     "Add Frames|Delete Frames|Erase Frames|Go To Frame|Insert Movie|Movie|Set Grain Position|"
     "Set Movie Clone Source"},
    {"8E", 8, "Add Image To Library"},
    {"2E", 2,
     "Add Nozzle To Library|Annotate|Auto Select|Capture Pattern|Clone|Close|Color Select|"
     "Grid Options|Grid Perspective Options|Impasto Lighting|Invoke Export Plugin|"
     "Lift Canvas To Watercolor Layer|Make Image Color Set|Make Layer Color Set|New Floater|"
     "New Mask|New Rividi Der Layer|New Swatch Set from Image|New Swatch Set from Layer|"
     "Place File|Print|Ruler Options|Save As File|Select All|Set Clone Source|Set Paper Color|"
     "Wet Paint|Zoom In|Zoom Out|Zoom To Fit Screen"},
    {"3E 17D 25D 33D 175D", 17,
     "Adjust Colors|Adjust Selected Colors|Apply Marbling|Apply Screen|Color Overlay|"
     "Dye Concentration|Grid Paper|Image Warp|Match Palette|Posterize Using Color Set|"
     "Printable Colors|Video Legal Colors"},
    {"4E 17E", 17, "Align"},
    {"2E 7E 13D 82E", 82, "Apply Brush Stroke To Movie"},
    {"0E 3E 17D 25D 33D 175D", 0,
     "Apply Lighting|Apply Surface Texture|Blobs|Distress|Quick Warp|Sketch|Spot Color|Woodcut"},
    {"2E 7E", 82, "Apply Script To Movie"},
    {"3E 17D 33D 175D", 17,
     "Auto Mask|Brightness/Contrast|Camera Motion Blur|Color Mask|Correct Colors|"
     "Depth Of Field|Equalize|Express In Image|Glass Distortion|Highpass|Motion Blur|Negative|"
     "Posterize|Sharpen|Soften|Zoom Blur"},
    {"3E 25D 32D 72E 75D", 25, "Auto Ostrelin"},
    {"3E 82E", 82, "Auto Playback"},
    {"50E", 50, "Average Points"},
    {"51E", 51, "Blend"},
    {"2E 20E", 20, "Border Selection|Contract Selection|Smooth Selection|Widen Selection"},
    {"68D", 68, "Build Brush"},
    {"2E 7D 32D", 7, "Canvas Size"},
    {"10T", 10, "Canvas Toggle Impasto"},
    {"11T", 11, "Canvas Toggle Tracing Paper"},
    {"2E 16E 18E", 18, "Capture Brush|Capture Grad|Capture Texture|Edit Rectangular Selection"},
    {"107D", 107, "Check Out Pattern|Make Fractal Pattern"},
    {"17D 27E 28D 37D 38D 39D 46D", 27, "Clear"},
    {"2E 81E", 81, "Clear Impasto"},
    {"2E 3E 25E", 25, "Clear Mask|Feather Mask|Invert Mask"},
    {"2E 25E", 25, "Duplicate Mask"},
    {"56E", 56,
     "Clear Script List Item|Copy Script List Item|Cut Script List Item|"
     "Deselect Script List Item"},
    {"55E", 55, "Close Script|Select All Script List Items"},
    {"4E 32E 116E 177E", 33, "Collapse Floater Group"},
    {"3E 32E 38E 76E", 38, "Commit Plugin Floater"},
    {"17D 33D 37E", 37, "Commit Transform|Set Transform"},
    {"63C", 63, "Compact Colors"},
    {"2E 16E 117E", 117, "Convert Selection to Path"},
    {"2E 16E 107D", 16, "Convert Selection to Shape"},
    {"2E 3E 17D 39E", 39, "Convert Text To Shapes"},
    {"2E 3E 17D 40E", 40, "Convert To Default Layer"},
    {"2E 4E 46E 47E", 47, "Convert To Floater"},
    {"48E", 48, "Convert To Selection"},
    {"17D 27E", 27, "Copy"},
    {"3E 17D 29D 30D 32E 39D", 17, "Create Drop Shadow"},
    {"3E 17D 25D 33D", 25, "Custom Tile|Pop Art Fill"},
    {"17D 27E 28D", 27, "Cut"},
    {"2E 105C", 105, "Define Pattern"},
    {"32E 118E 4E", 32, "Delete Floater|Drop|Drop Floater With Mask"},
    {"2E 3E 25E 26D", 26, "Delete Mask"},
    {"176E", 176, "Delete Variant"},
    {"16E", 16, "Clear Path|Deselect|Feather Select|Invert Select"},
    {"32E", 32, "Deselect All Floaters|Duplicate Layer"},
    {"2E 79E", 79, "Diffuse Digital Watercolor|Dry Canvas"},
    {"170C", 170, "Display Name"},
    {"2E 4E 25D 34E 47E", 47, "Distort"},
    {"2E 5E 31E", 32, "Drop All Floaters"},
    {"4E 32E", 32,
     "Drop Floaters|Move Floater Back One Layer|Move Floater Forwards One Layer|"
     "Move Floater To Front"},
    {"2E 3E 17D 78E", 78, "Dry Watercolor Layer|Wet Entire Watercolor Layer"},
    {"2E 46E 47E", 47, "Duplicate Shape"},
    {"178E", 178, "Edit Look|Export Look"},
    {"4E 36E 46D", 32, "Expand Floater"},
    {"3E 17D 33D 175D", 33, "Express Texture"},
    {"2E 99E 100E", 100, "Fade"},
    {"3E 17D 33D", 17, "Fill"},
    {"2E 4E 34E", 34, "Flip Horizontal|Flip Vertical"},
    {"23E", 16, "Float|Make Selection Color Set|New Swatch Set from Selection"},
    {"3E 17D 32E", 32, "Floater Attributes"},
    {"3E 4E 17D 32E 33D 37D 38D 39D 46D", 37, "Free Transform"},
    {"2E 7D", 7, "Get Info|Resize"},
    {"32E 29D 118E 4E", 32, "Group Floaters"},
    {"3E 17D 25D 33D 175D 13D", 13, "Growth"},
    {"119C", 119, "Info Actual"},
    {"122C", 122, "Info Canvas Preview"},
    {"121C", 121, "Info Hex"},
    {"123C", 123, "Info Layout Preview"},
    {"120C", 120, "Info Percentage"},
    {"109T", 109, "Invoke Acquire Plugin"},
    {"3E 25D", 25, "Invoke AI Filter Plugin"},
    {"3E 13D 33D 42E 76E", 42, "Invoke Current Plugin Floater"},
    {"4E 25D", 25, "Invoke Filter Plugin"},
    {"49E", 49, "Join Endpoints"},
    {"113T", 113, "Last Effect"},
    {"173D", 173, "Layer Mask Apply|Layer Mask Attributes|Layer Mask Delete"},
    {"173D 174T", 174, "Layer Mask Enable"},
    {"171D", 171, "Layer Mask New"},
    {"172D", 172, "Layer Mask New From Transparency"},
    {"2E 167E", 167, "Load Selection"},
    {"52E", 52, "Make Compound"},
    {"2E 32D", 32, "Make Mosaic"},
    {"2E 13D 31E 33E", 13, "Make Nozzle From Group"},
    {"2E 7E 13D", 13, "Make Nozzle From Movie"},
    {"3E 32D", 32, "Make Tesselation"},
    {"2E 24E 25E 26D", 26, "Mask Attributes"},
    {"3E 17D 21D 25D 33D", 21, "Maze"},
    {"4E 32E", 33, "Move Floater To Back"},
    {"108T", 108, "New File"},
    {"110T", 110, "Open File"},
    {"110D", 110, "Open Recent"},
    {"55D", 55, "Open Script"},
    {"2E 98E", 98, "Output Preview Options"},
    {"111T", 111, "Page Setup"},
    {"77E", 77, "Paste In New Image"},
    {"2E 77E", 77, "Paste In Place|Paste Normal"},
    {"57E", 57, "Paste Script List Item"},
    {"0E 3E 17D 25D 33D 75D", 0, "Place Elements"},
    {"3E 82E 83C", 83, "Playback Stroke"},
    {"74E", 74, "Plugin Brush Options"},
    {"2E 32E 43E", 43, "Plugin Floater Option"},
    {"112T", 112, "Quit"},
    {"3E", 3, "Record Stroke"},
    {"3E 101E", 101, "Redo"},
    {"53E", 53, "Release Compound"},
    {"2E 22E", 22, "Reselect"},
    {"6E 9E", 9, "Revert"},
    {"2E 32E 38E 41E 76E", 41, "Revert To Original"},
    {"64C", 64, "RGB Colors"},
    {"2E 4E 25D 34E", 34, "Rotate|Scale"},
    {"6E", 6, "Save File"},
    {"96E", 96, "Save Grad"},
    {"2E 16E", 16, "Save Selection"},
    {"82E", 82, "Save Stroke"},
    {"97E", 97, "Save Weave"},
    {"2E 31E", 31, "Select All Floaters"},
    {"46T 47T", 47, "Set Shape Attributes"},
    {"169C", 169, "Show Grid"},
    {"62C", 62, "Standard Colors"},
    {"3E 20E 23E", 20, "Stroke Selection"},
    {"3E 17D 33D 175D 25D", 25, "Super Soften"},
    {"2E 95T", 95, "Toggle Annotations"},
    {"69C", 69, "Toggle Auto Build Brush"},
    {"163T", 163, "Toggle Auto-Painting"},
    {"60T", 60, "Toggle Brushes Palette"},
    {"2E 7E 13D 115C", 115, "Toggle Clear New Frames"},
    {"168T", 168, "Toggle Color Info HSV"},
    {"65T", 65, "Toggle Color Set Palette"},
    {"124T", 121, "Toggle Color Wheel"},
    {"61T", 61, "Toggle Controls Palette"},
    {"32E 44T", 44, "Toggle Display Floater Marquee"},
    {"32E 35T", 35, "Toggle Floater Lock"},
    {"2E 91T", 91, "Toggle Grid"},
    {"88E 90T", 90, "Toggle Guides"},
    {"102T", 102, "Toggle HSV RGB Square"},
    {"148T", 148, "Toggle Layers"},
    {"67T", 67, "Toggle Palettes"},
    {"2E 92T", 92, "Toggle Perspective Grid"},
    {"2E 82E 83C", 83, "Toggle Playback Stroke"},
    {"162T", 162, "Toggle Quick Guide"},
    {"2E 87T", 87, "Toggle Rulers"},
    {"2E 94C", 94, "Toggle Screen Mode"},
    {"2E 19T", 19, "Toggle Selection Marquee"},
    {"2E 46E 54T", 54, "Toggle Shape Marquee"},
    {"91E 93C", 93, "Toggle Snap To Grid"},
    {"88E 89C", 89, "Toggle Snap To Guides"},
    {"85E 86C", 86, "Toggle Snap To Rulers"},
    {"59T", 59, "Toggle Tools Palette"},
    {"160T", 160, "Toggle Underpainting"},
    {"103C", 103, "Toggle Use Clone Color"},
    {"104C", 104, "Toggle Use Stroke Data"},
    {"2E 84C", 84, "Tracing Paper"},
    {"3E 32E 38D 46D", 38, "Trim Floater"},
    {"2E 99E", 99, "Undo"},
    {"32E 118E 33E 4E", 33, "Ungroup Floaters"},
    // clang-format on
};

} // namespace

// A view of the constant table, not a copy, valid for the whole run.
std::span<const MenuRegistration> MenuRegistrations() { return registrations; }

// Names are compared by command number, so another name for the same command finds the same row
// even if the table does not spell it that way. Null means that the name is unknown or that no row
// mentions its command.
const MenuRegistration* find_registration(std::string_view name) {
    // By number: a function may have two names.
    static const auto byNumber = [] {
        // Runs once, on the first call, and the finished map is not changed after that.
        // NameToCommand must therefore know its names by then; a name it learns later will not be
        // added to the index.
        std::unordered_map<int16_t, const MenuRegistration*> map;
        for (const MenuRegistration& r : registrations)
            for (std::string_view rest = r.functions; !rest.empty();) {
                // Without another | find gives npos, which min cuts down to the length. For
                // "Copy|Cut" the first end is 4 and yields "Copy"; the second is 3, the whole of
                // "Cut". Because end is limited here, adding 1 to it below cannot overflow.
                const size_t end = std::min(rest.find('|'), rest.size());
                // emplace leaves an existing entry alone, so the first row to mention a command
                // keeps it, and a second name for it in the same row is harmless. The address
                // stored is that of the row in the constant table; r has to be a reference for
                // that, since a copy would be gone after the loop.
                map.emplace(NameToCommand(rest.substr(0, end)), &r);
                // Drops the name and its separator. After the last name there is no separator, so
                // the cut is held to what is left: for "Cut" min(4, 3) removes 3 characters, rest
                // becomes empty and the loop ends.
                rest.remove_prefix(std::min(end + 1, rest.size()));
            }
        return map;
    }();
    const auto found = byNumber.find(NameToCommand(name));
    // Negative numbers stand for names without a command. Names in the table that did not resolve
    // are in the map under such numbers too, so without this test one unknown name would be given
    // the row of another. The end test must come first, as found may not be read otherwise.
    return found == byNumber.end() || found->first < 0 ? nullptr : found->second;
}

// Returns the facts in the order of the row, each with its letter. The same number can stand in a
// row for more than one purpose, so nothing is merged or sorted.
std::vector<MenuFactUse> facts_about(std::string_view function) {
    const MenuRegistration* found = find_registration(function);
    // An empty result means that no row concerns the function, and is not an error.
    if (!found) return {};
    std::vector<MenuFactUse> uses;
    const char* at = found->facts.data();
    const char* end = at + found->facts.size();
    // Each pass leaves at on the letter, and the step of two skips the letter and the space. In
    // "2E 16E" it goes from the first E to the 1 of 16. After the last letter it lands one beyond
    // end, on the far side of the literal's closing null, so the test has to be < and not !=.
    for (; at < end; at += 2) {
        // The reference is good only until the next emplace_back, which may move the elements;
        // both fields are filled before that.
        MenuFactUse& use = uses.emplace_back();
        // from_chars stops at the first character that is not a digit, which is the letter, and
        // returns that place. It does not skip leading spaces, so a doubled space in a row would
        // leave the number at 0.
        at = std::from_chars(at, end, use.fact).ptr;
        // Relies on each number being followed by a letter; a row ending in a bare number would
        // make this read at the end of the string.
        use.letter = *at;
    }
    return uses;
}
