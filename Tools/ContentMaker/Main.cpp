// Turns the readable sources of `Content/` into the brushes and papers that ship with the program.
//     content_maker <resources folder> <content sources>
//     content_maker --libraries <resources folder> <sources of the libraries>
//     content_maker --keys <resources folder>
//     content_maker --sheet <picture.png> <resources folder> <content sources> [category]
// The form with --keys makes the digests by which the program knows its content, when all of it is there. --sheet
// paints a sample of every brush, for those who tune them; with --papers it paints the category's first brush on every
// paper.
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/CategoryData.h"
#include "Source/BrushLibrary/VariantFiles.h"
#include "Tools/ContentMaker/Keys.h"
#include "Tools/ContentMaker/Libraries/Libraries.h"
#include "Tools/ContentMaker/Presets.h"
#include "Tools/ContentMaker/Press.h"
#include "Tools/ContentMaker/Profiles.h"
#include "Tools/ContentMaker/Samples.h"
#include "Tools/ContentMaker/Selections.h"
#include "Tools/ContentMaker/Sessions.h"
#include "Tools/ContentMaker/Settings.h"
#include "Tools/ContentMaker/Templates.h"
#include "Tools/ResourceMaker/ResourceFile.h"

#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

namespace {

// Thrown by the writing steps and caught in main or make_keys, which print its text and return 1.
// What is passed need not be a path: main also gives it plain descriptions such as "the
// templates".
class CannotWrite : public std::runtime_error {
public:
    explicit CannotWrite(const std::string& path) : std::runtime_error(path + ": cannot be written") {}
};

void write_picture(const std::string& path, const ImagePixels& image) {
    if (!WritePNG(path, image)) throw CannotWrite(path);
}

// Hoses have no nozzle here: leaves stand in for what they spray.
LibraryBrush shown_as(const LibraryBrush& source, const std::vector<BrushCategory>& categories) {
    // Brushes other than hoses come back as an unchanged copy.
    if (source.brush.stroke_type != StrokeType::ImageHose) return source;
    LibraryBrush shown = source;
    // The search runs on after a match, so the last brush named "Leaves" wins. If there is none,
    // the hose itself stays in hand.
    for (const BrushCategory& category : categories)
        for (const LibraryBrush& leaves : category.brushes)
            if (leaves.name == "Leaves") shown = leaves;
    // These come after the search because taking the leaves replaces the whole brush. The hose's
    // own spacing and angle are kept and its scatter is cut to a quarter: a jitter of 2 becomes
    // 0.5.
    shown.brush.jitter = source.brush.jitter / 4;
    shown.brush.advance = source.brush.advance;
    shown.brush.angle_animator = source.brush.angle_animator;
    return shown;
}

// Names are held in Mac Roman, while paths here are built in UTF-8. The path comes back without a
// final slash, so that make_brushes can append ".png" for a picture beside the folder.
std::string make_folder(const std::string& library, const BrushCategory& category) {
    std::string folder = library + '/' + UTF8FromMacRoman(category.name);
    fs::create_directories(folder);
    return folder;
}

// Takes the path without its extension, since the pictures of a brush share the same stem.
void write_brush(const std::string& path, LibraryBrush& source) {
    std::ofstream file(path + ".xml", std::ios::binary);
    if (!source.brush.save_to_XML(file, false)) throw CannotWrite(path);
}

// Rebuilds the whole library from nothing: one folder and one picture for a category, then the
// definition and sample pictures of its brushes. A category must hold at least one brush, because
// the first stands for it in the picture and in CategoryData.xml.
void make_brushes(const std::string& library, std::vector<BrushCategory>& categories,
                  const std::vector<Paper>& papers) {
    fs::remove_all(library); // brushes may have got other names
    for (BrushCategory& category : categories) {
        const std::string folder = make_folder(library, category);
        const LibraryBrush first = shown_as(category.brushes.front(), categories);
        write_picture(folder + ".png", stroke_sample(first, paper_of(first, papers), category.color, 30, 30));
        std::ofstream(folder + "/CategoryData.xml") << category_data(category.brushes.front().name);
        for (LibraryBrush& source : category.brushes) {
            const std::string path = folder + '/' + UTF8FromMacRoman(source.name);
            write_brush(path, source);
            // A dab is a square of bytes, so its side is the root of its size: 3600 bytes make 60
            // by 60. Here a true result means failure, the reverse of write_picture.
            if (!source.dab.empty() &&
                ReplaceFileContents(path + ".jpg", encode_pen_picture(source.dab, static_cast<int>(std::lround(
                                                                                      std::sqrt(source.dab.size()))))))
                throw CannotWrite(path);
            // The paper is looked up for the brush itself, not for the leaves that may stand in
            // for it.
            const Paper& paper = paper_of(source, papers);
            const LibraryBrush shown = shown_as(source, categories);
            // The two shapes are also painted at different scales by stroke_sample: the square one
            // at three times its size and the wide one at twice, unless the dab is a single pixel.
            write_picture(path + ".nib", stroke_sample(shown, paper, category.color, 30, 30));
            write_picture(path + ".stk", stroke_sample(shown, paper, category.color, 151, 24));
        }
    }
}

// Takes its own copy of the categories, because write_brush wants brushes that may be changed.
// These brushes get definitions alone, without sample pictures or category data.
void make_earlier_brushes(const std::string& library, std::vector<BrushCategory> categories) {
    fs::remove_all(library);
    for (BrushCategory& category : categories) {
        const std::string folder = make_folder(library, category);
        for (LibraryBrush& source : category.brushes)
            write_brush(folder + '/' + UTF8FromMacRoman(source.name), source);
    }
}

// All of them to be opened, and one as that with which a new user begins.
void copy_colour_sets(const fs::path& sources, const fs::path& resources) {
    // Without this flag the copying would throw as soon as a file exists from an earlier run.
    // Files that have since left the sources are not removed from the target.
    constexpr auto kReplacing = fs::copy_options::overwrite_existing;
    fs::copy(sources / "Colour Sets", resources / "Colour Sets", kReplacing | fs::copy_options::recursive);
    fs::copy_file(sources / "Colour Sets/Artists' Colours.colors", resources / "Umbrane.colors", kReplacing);
}

// Returns the exit code for main, with its own catch because main calls it outside its try block.
// The presets are completed before key_records looks at the folder, so that the keys are reckoned
// from the finished file.
int make_keys(const std::string& resources) {
    try {
        complete_presets(resources + "/Umbrane Presets.rsrc");
        const std::string keys = resources + "/Umbrane Keys.keys";
        if (!WriteResourceFile(keys, key_records(resources), 'KVKY', 'KVPC')) throw CannotWrite(keys);
    } catch (const std::exception& fault) {
        std::fprintf(stderr, "%s\n", fault.what());
        return 1;
    }
    return 0;
}

} // namespace

// Returns 0 when all is done, 1 when a step throws and 2 when too few arguments are given. The
// forms with --keys and --libraries are settled first and need their exact number of arguments.
int main(int argc, char** argv) {
    std::vector<std::string> arguments(argv + 1, argv + argc);
    if (arguments.size() == 2 && arguments[0] == "--keys") return make_keys(arguments[1]);
    if (arguments.size() == 3 && arguments[0] == "--libraries") return make_libraries(arguments[1], arguments[2]);
    std::string sheet;
    const bool on_papers = !arguments.empty() && arguments[0] == "--papers";
    if (arguments.size() >= 2 && (arguments[0] == "--sheet" || on_papers)) {
        sheet = arguments[1];
        // With the option and the picture's path gone, the folders stand at the same places in
        // both forms: "--sheet a.png R S Oils" leaves R, S and Oils.
        arguments.erase(arguments.begin(), arguments.begin() + 2);
    }
    if (arguments.size() < 2) {
        std::fprintf(
            stderr,
            "usage: content_maker [--sheet|--papers <picture.png>] <resources folder> <content sources> [category]\n");
        return 2;
    }
    // This refers into the vector, so arguments must not grow or shrink from here on.
    const std::string& resources = arguments[0];
    try {
        const auto papers = make_papers(arguments[1] + "/Papers.xml");
        auto brushes = read_brushes(arguments[1] + "/Brushes.xml");
        constexpr int kPatternSide = 96;
        const auto patterns = ReadSource(arguments[1] + "/Libraries/Patterns.xml");
        // The first pattern of the library serves the samples of brushes that paint with a
        // pattern. The source must therefore hold at least one.
        const Sheet first_pattern = draw_sheet(*patterns->children.front(), kPatternSide, kPatternSide, true, 0);
        // Has to come before the first sample, since painting relies on the resource file opened
        // here and on the pattern handed over.
        if (!prepare_engine(resources + "/Umbrane.rsrc", first_pattern))
            throw std::runtime_error("Umbrane.rsrc is missing");
        if (!sheet.empty()) {
            const std::string wanted = arguments.size() > 2 ? arguments[2] : "";
            // Without a category on the command line all brushes stay, and --papers then takes the
            // first brush of the first category.
            if (!wanted.empty()) std::erase_if(brushes, [&](const BrushCategory& c) { return c.name != wanted; });
            if (brushes.empty()) throw std::runtime_error("there is no category " + wanted);
            write_picture(sheet, on_papers ? paper_sheet(papers, brushes.front().brushes.front())
                                           : sample_sheet(brushes, papers));
            // A sheet is for looking at, so this form ends before anything is written to the
            // resources folder.
            return 0;
        }
        const std::string library = resources + "/Umbrane.papers";
        if (!WriteResourceFile(library, paper_records(papers), 'KVPP', 'KVPC')) throw CannotWrite(library);
        const std::string press = resources + "/Dot Gain";
        if (!WriteResourceFile(press, press_records(), 'KVPR', 'KVPC')) throw CannotWrite(press);
        if (!write_profiles(resources + "/Color Profiles")) throw CannotWrite("the colour profiles");
        if (!write_first_settings(fs::absolute(resources))) throw CannotWrite("the first settings");
        const std::string portfolio = resources + "/Umbrane.selections";
        if (!WriteResourceFile(portfolio, selection_records(arguments[1] + "/Selections.txt"), 'KVPF', 'KVPC'))
            throw CannotWrite(portfolio);
        const std::string looks = resources + "/Umbrane.looks", scripts = resources + "/Umbrane Scripts";
        if (!WriteResourceFile(looks, look_records(arguments[1] + "/Looks.txt", brushes, papers), 'KVBL', 'KVPC'))
            throw CannotWrite(looks);
        if (!WriteResourceFile(scripts, script_records(arguments[1] + "/Scripts.txt"), 'KVSE', 'KVPC'))
            throw CannotWrite(scripts);
        copy_colour_sets(arguments[1], resources);
        // Comes after look_records has read the brushes, and deletes the folder of the earlier run
        // before it fills it again.
        make_brushes(resources + "/Brushes/Umbrane Brushes", brushes, papers);
        make_earlier_brushes(resources + "/Earlier Brushes/Umbrane Brushes",
                             read_brushes(arguments[1] + "/EarlierBrushes.xml"));
        if (!write_templates(fs::absolute(resources + "/Templates"))) throw CannotWrite("the templates");
    } catch (const std::exception& fault) {
        // Nothing is rolled back: files written before the fault stay, so a failed run can leave a
        // mixture of new and old content.
        std::fprintf(stderr, "%s\n", fault.what());
        return 1;
    }
    return 0;
}
