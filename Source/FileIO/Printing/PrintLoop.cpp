/*
 * Runs a print job from the dialog to the printer or file. printloop prepares the choices, and
 * print_document settles paper, resolution and place before it sends the picture on as a bitmap,
 * as one PostScript page or as a page for each plate. Temporary state is tied to scopes:
 * PrintingEngines sets the global conversion pointers that PageInk reads, and PostScriptPage holds
 * the rasters of shapes. A result of 0 means done or called off before printing began, and any
 * other that the run ended early.
 */
#include "Source/FileIO/Printing/PrintLoop.h"

#include "Platform/Basics/Text.h"
#include "Platform/Windows/Windows.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Colour/ColourManagement.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/PictureCreation.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Annotations.h"
#include "Source/FileIO/Backups.h"
#include "Source/FileIO/Printing/BitmapPrint.h"
#include "Source/FileIO/Printing/PostScriptPage.h"
#include "Source/FileIO/Printing/Separation.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Shapes/TemporaryRasters.h"
#include "Source/Text/TextLayer.h"
#include "Source/WetMedia/WatercolourDrying.h"

namespace {

enum Message : int16_t {
    kCannotPrint = 89,
    kCompositeTitle = 90,
    kSeparationSetting = 190,
    kMarksNeedRoom = 212,
    kMarksDoNotFit = 213,
    kPictureDoesNotFit = 214,
    kNoPostScript = 599
};
constexpr int16_t kPlateTitles[] = {71, 72, 92, 93};
constexpr int16_t kPageFailed = 1;
constexpr double kPointsPerInch = 72;

int16_t fail(int16_t message) {
    stop_alert(message);
    return message;
}

// Which conversions of the colour engine a run uses, for as long as it lasts. Six inks are never printed.
class PrintingEngines {
public:
    // With six inks on offer both pointers stay null. Otherwise four inks come before RGB, and
    // plates never take RGB. The pointers must hold for the whole run, since PageInk::components()
    // changes with them.
    explicit PrintingEngines(PrintType type) {
        IUmbraneCML& engine = *GetUmbraneCMM().operator->();
        const bool plates = type == kSeparationsPrint;
        if (plates ? engine.IsSepsHexachromeConversionAvailable() : engine.IsHexachromeConversionAvailable()) return;
        if (plates ? engine.IsSepsCMYKConversionAvailable() : engine.IsCMYKConversionAvailable())
            printing_pcp = &engine;
        else if (!plates && engine.IsRGBConversionAvailable())
            printing_pcp_rgb = &engine;
    }
    PrintingEngines(const PrintingEngines&) = delete;
    PrintingEngines& operator=(const PrintingEngines&) = delete;
    ~PrintingEngines() { printing_pcp = printing_pcp_rgb = nullptr; }
};

// --- Where the picture lies

PagePlace place_picture(const canvas& doc, const PrintChoices& choices) {
    constexpr float kFill = 0.995f;
    const PMRect area = choices.format.AdjustedPageRect();
    const auto resolution = static_cast<float>(choices.format.resolution);
    const bool plates = choices.print_type == kSeparationsPrint;
    // The right and bottom edges serve as width and height, which counts on the area starting at
    // 0, 0.
    PagePlace place{static_cast<int>(area.right), static_cast<int>(area.bottom)};

    const auto rows = static_cast<float>(doc.height), columns = static_cast<float>(doc.width);
    // Plates give up 1.5 inches across and 2 down for their marks. On small paper this can fall
    // below 0, and lies_on_page then refuses the fitted scale.
    const float across = static_cast<float>(place.maxwidth) / resolution - (plates ? 1.5f : 0);
    const float down = static_cast<float>(place.maxheight) / resolution - (plates ? 2.0f : 0);
    // To fit 1600 columns and 1000 rows on 576 by 720 points, the smaller of 8 / 1600 and 10 /
    // 1000 is 0.005 inches for a pixel. Times 0.995 and 72 the scale is 0.3582, so the picture
    // takes 573 by 358 dots and lies at 1, 181.
    const float inches = choices.sizeToFit ? kFill * std::min(down / rows, across / columns) : 1 / doc.resolution;
    place.scale = inches * resolution;
    // Paper is measured in whole points; a picture may be larger by less.
    const auto dots = [&](float pixels, int most) {
        // At 600 dots per inch up to 8 dots too many are cut off, as 8 * 72 is less than 600; at
        // 72 not even one is.
        const int wished = static_cast<int>(pixels * place.scale + 0.5f);
        return static_cast<float>(wished - most) * kPointsPerInch < resolution ? std::min(wished, most) : wished;
    };
    place.width = dots(columns, place.maxwidth);
    place.height = dots(rows, place.maxheight);
    place.x_off = (place.maxwidth - place.width) / 2;
    place.y_off = (place.maxheight - place.height) / 2;

    const int below = plates ? static_cast<int>(resolution + 0.5f) : 0; // for the colour bar
    // Moves the picture up from the middle when the inch below is missing. At 72 dots, a height of
    // 600 on 720 centres at 60, but 60 + 600 + 72 is 732, so it goes to 48.
    if (place.y_off + place.height + below > area.bottom)
        place.y_off = static_cast<int>(area.bottom - (place.height + below));
    if (plates) {
        // The left mark has its centre 0.375 inches out and reaches 0.1875 further, so 0.6 keeps
        // it on the page. y_off may stay negative here, and lies_on_page then refuses it.
        place.x_off = std::max(place.x_off, static_cast<int>(0.6f * resolution + 0.5f));
    } else {
        place.x_off = std::max(place.x_off, 0);
        place.y_off = std::max(place.y_off, 0);
    }
    return place;
}

// At which each pixel becomes a dot. No page is printed coarser than screens were.
double own_resolution(const canvas& doc, PrintChoices choices) {
    if (!choices.sizeToFit) return doc.resolution;
    choices.format.resolution = kPointsPerInch;
    // At 72 dots per inch the scale is points for a pixel: 0.3582 makes 201 pixels an inch.
    return std::max<double>(kPointsPerInch, kPointsPerInch / place_picture(doc, choices).scale);
}

// The margin is asked for only at the right and the top: for plates place_picture has already kept
// 0.6 inches at the left and an inch below.
bool lies_on_page(const PagePlace& place, const PrintChoices& choices, int margin = 0) {
    const PMRect area = choices.format.AdjustedPageRect();
    return place.scale > 0 && place.x_off + place.width + margin <= area.right && place.y_off - margin >= 0 &&
           place.y_off + place.height <= area.bottom;
}

bool fits_without_marks(const canvas& doc, PrintChoices choices) {
    choices.print_type = kColourPrint;
    return lies_on_page(place_picture(doc, choices), choices);
}

// At its own size, on some printer or in a file.
bool fits_on_paper(const canvas& doc, PrintChoices choices) {
    choices.sizeToFit = false;
    PrintPaper& paper = choices.format.paper;
    // The whole sheet counts here, with no white edge.
    paper.left = paper.top = paper.right = paper.bottom = 0;
    choices.format.resolution = kPointsPerInch;
    return fits_without_marks(doc, choices);
}

// Says so when it does not. Plates are printed without their marks.
bool fits(const canvas& doc, const PagePlace& place, const PrintChoices& choices) {
    const bool plates = choices.print_type == kSeparationsPrint;
    if (!lies_on_page(place, choices))
        return fail(plates && fits_without_marks(doc, choices) ? kMarksNeedRoom : kPictureDoesNotFit), false;
    // Only warns, as the picture itself fits: the run goes on.
    if (plates && !lies_on_page(place, choices, static_cast<int>(0.6 * choices.format.resolution + 0.5)))
        stop_alert(kMarksDoNotFit);
    return true;
}

// --- A PostScript page

class PostScriptPage {
public:
    // The shapes are marked in the initialiser, before the body rasterizes them. The destructor
    // releases the rasters even when the user stops in the middle of a page.
    PostScriptPage(IPSWriter& writer, canvas& doc, const PagePlace& place, const PageInk& ink)
        : writer(writer), doc(doc), place(place), ink(ink), vectors(mark_cruisers_needing_rasterization(&doc, true)) {
        rasterize_needed_shapes_temporary(&doc);
    }
    PostScriptPage(const PostScriptPage&) = delete;
    PostScriptPage& operator=(const PostScriptPage&) = delete;
    ~PostScriptPage() { release_all_shapes_temporary(&doc); }

    // False when the user has stopped it.
    bool Print() {
        const bool plate = ink.type == kSeparationsPrint;
        const ProgressScope progress(plate ? kPlateTitles[ink.plate] : int16_t{kCompositeTitle});
        writer.StartPageHeader(static_cast<int16_t>(place.maxwidth), static_cast<int16_t>(place.maxheight));
        if (writer.FormingPrologue()) Prolog();
        writer.EndPageHeader();
        Post(PostString::PageStart, place.maxheight);
        // A screen holds for what is painted after it.
        if (plate) set_postscript_screen(writer, main_halftones, ink.plate);
        // A stopped page stays unfinished in the file, which the caller then neither finalizes nor
        // delivers.
        if (!Image()) return false;
        // Later paint covers earlier, so outlines come after the pixels, and annotations and marks
        // after both.
        if (vectors) Shapes();
        constexpr int16_t kAdditions = 31, kAfterShapes = 3; // may be missing
        writer.PS(IndexedString(kAdditions, kAfterShapes));
        if (display_annotations) Annotations();
        if (plate) Marks();
        Post(PostString::Close);
        writer.EndPage();
        return true;
    }

private:
    template <typename... Arguments>
    void Post(PostString index, Arguments... arguments) {
        post_string(writer, index, arguments...);
    }

    void Prolog() {
        constexpr int16_t kShapeProlog = 1001, kLettering = 1002;
        // Written once for the whole file, so the outlines of later plates rest on it too.
        if (vectors) send_postscript_TEXT_resource(writer, kShapeProlog);
        send_postscript_TEXT_resource(writer, kLettering);
        // The image procedure chosen from this must take as many bytes for a pixel as convert
        // later delivers.
        const int components = ink.components();
        Post(PostString::PictureSize, doc.width, doc.height, double{place.scale});
        Post(PostString::Components, components);
        Post(PostString::RowBuffer);
        Post(PostString::LabelFont);
        Post(components == 1   ? PostString::GreyImage
             : components == 3 ? PostString::ColourImage
                               : PostString::InkImage);
        Post(PostString::PrologEnd);
    }

    bool Image() {
        Post(ink.type == kColourPrint ? PostString::BeforeColour : PostString::BeforeGrey);
        Post(PostString::ImagePlace, place.x_off, place.y_off);
        // From here to the last row only hex digits may go out, because they are the image's data.
        // 100 pixels in four inks are 400 bytes, so 800 digits in 13 lines.
        Post(PostString::ImageStart);
        std::vector<uint32_t> row(static_cast<size_t>(doc.width));
        std::vector<uint8_t> bytes;
        composite_start();
        for (int16_t y = 0; y < doc.height; ++y) {
            // Fills the row anew each time, since convert has used its pixels up.
            pb_get_composited(&doc, y, 0, doc.width, row.data(), true);
            ink.convert(row, bytes);
            sendhexdata(writer, bytes);
            if (wk_fraction(static_cast<double>(y) / doc.height, true) || test_abort()) return false;
        }
        Post(PostString::Close);
        return true;
    }

    void Shapes() {
        writer.PS("% begin shape layer\r");
        // Puts the origin at the picture's far edge and turns the y axis round. With y_off of 181,
        // height of 1000 and fact of 0.3582 it lies at 539.2.
        send_formatted(writer, "gsave %d %d height fact mul add translate 1 -1 scale\r", place.x_off, place.y_off);
        CruiserIterator items(&doc.children, false, true);
        while (cruiser* item = items.next_item()) {
            // What has kCruiserRaster is left to the pixels of Image(); here it would be painted a
            // second time.
            if (item->flags & (kCruiserHidden | kCruiserRaster)) continue;
            if (item->kind == CruiserKind::Shape) print_shape(writer, *static_cast<shape*>(item), place.scale, ink);
            if (item->kind != CruiserKind::Text) continue;
            // Text is turned into outlines in a group that lives for this one item. If no group
            // can be made, the text is left out.
            cruiser_group* letters = make_empty_cruiser_group();
            if (!letters) continue;
            convert_text_to_shapes_temporary(static_cast<text_cruiser*>(item), letters);
            print_shape_group(writer, *letters, place.scale, ink);
            dispose_cruiser(letters);
        }
        writer.PS("grestore\r% end shape layer\r\n");
    }

    void Annotations() {
        const double x = place.x_off, y = place.y_off;
        // Start and end take the same numbers in a different order, maxheight as an int, x and y
        // as doubles. The placeholders in the strings must match, as snprintf can't check them.
        Post(PostString::AnnotationsStart, place.maxheight, x, y);
        if (UmbrEditArea* area = doc.GetEditArea()) print_annotations(writer, *area, doc, place.scale);
        Post(PostString::AnnotationsEnd, x, y, place.maxheight);
        Post(PostString::Close);
    }

    void Marks() {
        constexpr double kMark = 0.375 * kPointsPerInch, kCell = 0.1875 * kPointsPerInch;
        const double left = std::max(0, place.x_off), right = std::min(place.maxwidth, place.x_off + place.width);
        const double top = std::max(0, place.y_off), bottom = std::min(place.maxheight, place.y_off + place.height);
        const double x = (left + right) / 2, y = (top + bottom) / 2;
        Post(PostString::MarksStart);
        Post(PostString::BeforeGrey);
        register_mark(writer, right + kMark, y, kMark, kMark);
        register_mark(writer, left - kMark, y, kMark, kMark);
        register_mark(writer, x, top - kMark, kMark, kMark);
        // The bar is 24 cells of 13.5 points, 324 in all or 4.5 inches, so starting 2.25 left of
        // the middle centres it.
        swop_bar(writer, ink.plate, x - 2.25 * kPointsPerInch, bottom + 0.75 * kPointsPerInch, kCell, kCell,
                 print_choices().settings.title);
        // These stand 189 points from the middle, 27 beyond the ends of the bar, which lie at 162.
        for (const double side : {-2.625, 2.625})
            register_mark(writer, x + side * kPointsPerInch, bottom + kMark, kMark, kMark);
        Post(PostString::Close);
    }

    IPSWriter& writer;
    canvas& doc;
    const PagePlace place;
    const PageInk ink;
    const bool vectors; // some shapes or texts are printed as outlines
};

// --- Runs

int first_plate(const PrintChoices& choices) {
    // The pages of the settings are plates counted from 1: pages 2 to 3 print plates 1 and 2. A
    // first page below 1 counts as 1.
    return choices.print_type == kSeparationsPrint ? std::max(choices.settings.firstPage, 1) - 1 : 0;
}

int16_t print_postscript(canvas& doc, const PrintChoices& choices, const PagePlace& place) {
    const int first = first_plate(choices);
    const int last = choices.print_type == kSeparationsPrint ? std::min(choices.settings.lastPage, 4) - 1 : 0;
    PSWriter writer;
    if (!writer.StartPSFile(choices.settings.title)) return fail(kCannotPrint);
    // The page object lives only for its statement, so the rasters are gone before the next plate
    // begins.
    for (int plate = first; plate <= last; ++plate)
        if (!PostScriptPage(writer, doc, place, {choices.print_type, plate}).Print()) return kPageFailed;
    // The file is complete on disk only after this, so delivery has to wait for it.
    if (!writer.FinalizePSFile()) return fail(kCannotPrint);
    if (!writer.PrintFile(choices.format, choices.settings)) return fail(kCannotPrint), kPageFailed;
    return 0;
}

int16_t print_separations(canvas& doc, const PrintChoices& choices, const PagePlace& place) {
    bool opened = false;
    if (!temp_separation_setup(PStr(message_text(kSeparationSetting)), &opened)) return fail(kNoMemoryMessage);
    const int16_t result = print_postscript(doc, choices, place);
    temp_separation_terminate(opened);
    return result;
}

int16_t print_bitmap(canvas& doc, const PrintChoices& choices, const PagePlace& place) {
    const BitmapPage page(choices.format);
    if (!page.Port()) return fail(kCannotPrint);
    // This way of printing draws only pixels, so all shapes are rasterized. They are released
    // before the results are looked at, so that no return skips it.
    rasterize_all_shapes_temporary(&doc, false);
    bool drawn = false;
    {
        const ProgressScope progress(kCompositeTitle);
        composite_start();
        drawn = quickprint(doc, place, choices.format.landscape, page.Port());
    }
    release_all_shapes_temporary(&doc);
    if (!drawn) return fail(kNoMemoryMessage);
    if (aborted) return kPageFailed;
    if (!page.Deliver(TempPSFiles::GetTempFileName(), choices.settings)) return fail(kCannotPrint), kPageFailed;
    return 0;
}

int16_t print_document(canvas& doc, PrintChoices& choices) {
    const bool to_printer = choices.settings.destination == PMPrintSettings::Destination::printer;
    const PrinterInfo printer = DescribePrinter(to_printer ? choices.settings.printer : "");
    if (choices.print_type != kBitmapPrint && !printer.takesPostScript && !printer.takesPDF) return fail(kNoPostScript);

    // The changes of paper below are for this job alone; only the resolution goes back into
    // choices.
    PrintChoices job = choices;
    PrintPaper& paper = job.format.paper;
    // Each printer has its own edge that stays white, whatever the page was set up for.
    const auto own = std::ranges::find(printer.papers, paper.name, &PrintPaper::name);
    if (to_printer && own != printer.papers.end()) paper = *own;
    // A file has none: a picture as large as the paper fits.
    if (!to_printer && !job.sizeToFit) paper.left = paper.top = paper.right = paper.bottom = 0;
    // A picture fitted at 201 pixels an inch asks for 201 dots, or for the printer's finest if
    // that is less.
    choices.format.resolution = job.format.resolution = std::min(own_resolution(doc, job), printer.finestResolution);
    // A PostScript page is laid out in points, and the scale in its prologue brings the pixels to
    // size.
    if (job.print_type != kBitmapPrint) job.format.resolution = kPointsPerInch;
    const PagePlace place = place_picture(doc, job);
    // Runs that begin at a later plate skip the check and its alerts.
    if (first_plate(job) == 0 && !fits(doc, place, job)) return kPageFailed;
    if (!name_printed_file(job.settings)) return 0;
    const FileOfUser file(job.settings.file); // none for a printer
    if (!file) return fail(kCannotPrint);

    const WaitCursor wait;
    const PrintingEngines engines(job.print_type);
    RIP_memory_prep(4 * static_cast<uint64_t>(doc.width));
    switch (job.print_type) {
    case kBitmapPrint:
        return print_bitmap(doc, job, place);
    case kSeparationsPrint:
        return print_separations(doc, job, place);
    default:
        return print_postscript(doc, job, place);
    }
}

Rect rounded(const PMRect& r) {
    const auto whole = [](double value) { return static_cast<int16_t>(std::lround(value)); };
    return {whole(r.top), whole(r.left), whole(r.bottom), whole(r.right)};
}

} // namespace

void page_setup(bool ask) {
    if (ask) page_setup_dialog(print_choices());
    update_void_dispatcher(UpdateCategory::InfoPreview, false);
}

int16_t printloop(bool ask) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return 0;
    PrintChoices& choices = print_choices();
    choices.settings.title = doc->getNameOnDisk().UTF8();
    if (choices.settings.title.empty()) choices.settings.title = UTF8FromMacRoman(message_text(kUntitledMessage));
    // What is larger than the paper is offered smaller, and the dialog says so; the next picture isn't.
    const bool fits = fits_on_paper(*doc, choices);
    // Outlives print_document, so the job still prints to fit, and puts the old choice back on
    // return.
    std::optional<ScopedValue<bool>> smaller;
    if (ask && !fits && !choices.sizeToFit) smaller.emplace(choices.sizeToFit, true);
    if (ask && !print_dialog(choices, fits)) return 0;
    // Comes after the dialog, so that cancelling leaves the paint as it is.
    let_watercolour_dry(*doc);

    const int16_t result = print_document(*doc, choices);
    // Runs after a failed job too; the returns above come before any memory was prepared for
    // printing.
    resume_mem_with_mainbuf();
    update_void_dispatcher(UpdateCategory::InfoPreview, false);
    if (const UmbrEditArea* area = doc->GetEditArea()) SelectWindow(area->GetWindow());
    return result;
}

PrintedPage current_printed_page() {
    // A copy, so the 72 dots that make these rectangles points don't touch the stored resolution.
    PMPageFormat format = print_choices().format;
    format.resolution = kPointsPerInch;
    return {rounded(format.AdjustedPaperRect()), rounded(format.AdjustedPageRect()), print_choices().sizeToFit};
}

void CMDPageSetup(const CMDParams&) { page_setup(true); }
void CMDPrint(const CMDParams&) { printloop(true); }
