/*
 * Makes five content libraries from XML sources. Patterns, nozzles and portfolio pictures are
 * painted by draw_sheet and saved through a portfolio port; weaves and gradients are packed into
 * bytes and written as resource records, with an icon beside each. make_libraries runs them in
 * turn once the raster library has started. The first exception ends the run with exit code 1, and
 * libraries written before it stay.
 */
#include "Tools/ContentMaker/Libraries/Libraries.h"

#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/ContentLibraries/GradientEditor.h"
#include "Source/ContentLibraries/ImagePortfolio.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/ContentLibraries/WeaveLanguage.h"
#include "Source/ContentLibraries/Weaving.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Palettes/SmallPictures.h"
#include "Tools/ContentMaker/Libraries/Motifs.h"
#include "Tools/ContentMaker/Textures.h"
#include "Tools/ResourceMaker/ResourceFile.h"

#include <filesystem>
#include <numbers>
#include <ranges>

namespace {

// --- Gradients and weaves

std::vector<uint8_t> gradient(const Element& e) {
    e.Allow({"name", "colours", "two-point", "type", "angle", "smooth"});
    // The angle is given in degrees and stored as fixed-point radians: 90 becomes 1.5708.
    ramp_record ramp{.two_point = e.Flag("two-point"),
                     .type = static_cast<int16_t>(e.Number("type", 0, 3, 0)),
                     .angle = to_fixed(decimal(e, "angle", 0) * std::numbers::pi / 180),
                     .colors = colours_of(e, "colours")};
    if (!ramp.two_point) convert_to_points(ramp);
    // This follows the conversion to points, so that it reaches the segments the ramp has
    // afterwards.
    for (ramp_segment& segment : ramp.segments)
        segment.linear = !e.Flag("smooth");
    return pack_ramp(ramp);
}

std::vector<uint8_t> cloth(const Element& e) {
    e.Allow({"name", "warp", "weft", "warp-colours", "weft-colours", "colours", "lifts", "step", "thread", "gap",
             "ground"});
    weaving made{.fiber_type = weaving::kShaded,
                 .background = e.Has("ground") ? colours_of(e, "ground").front() : 0x504840};
    // Colours beyond the size of the table are dropped, and entries for which none is given keep
    // their defaults.
    std::ranges::copy(colours_of(e, "colours") | std::views::take(made.color_table.size()), made.color_table.begin());
    made.warp = {e.Attribute("warp", "1-8"), e.Attribute("warp-colours", "K"),
                 static_cast<uint16_t>(e.Number("thread", 1, 20, 3)), static_cast<uint16_t>(e.Number("gap", 0, 20, 0))};
    // A weft that isn't given repeats the warp, so a cloth may name its warp alone. Thickness and
    // gap are shared by both.
    made.weft = {e.Attribute("weft", made.warp.text), e.Attribute("weft-colours", made.warp.color_text),
                 made.warp.thickness, made.warp.gap};
    // Both expressions of both thread systems are tried here, so that a mistake is reported with
    // its entry before the cloth is packed.
    for (const Threads& threads : {made.warp, made.weft})
        if (!getpat(threads.text, kThreadAlphabet).symbols || !getpat(threads.color_text, made.color_alphabet).symbols)
            throw Fault(e, "an expression cannot be read");
    uint32_t code = 0;
    // Shafts count from 1 and bits from 0: lifts of 1 and 3 give binary 101, which is 5.
    for (const int shaft : e.Numbers("lifts", 0))
        code |= 1u << (shaft - 1);
    codetieup(made, code, e.Number("step", 1, 7, 1));
    return pack_weaving(made);
}

void write_records(const std::string& path, LibraryKind kind, const Element& source,
                   std::vector<uint8_t> (*make)(const Element&)) {
    std::vector<Record> records;
    // An item and its icon share id and name and differ in type, so the id moves on only with the
    // second record.
    for (int16_t id = 1; const auto& entry : source.children) {
        const std::vector<uint8_t> record = make(*entry);
        // The icon is drawn from the packed record, and so from the same bytes that are stored.
        const OwnedHandle icon = library_item_icon(kind, record);
        BigWriter stored;
        stored.PutRect(PicView(icon.get()).bounds());
        for (const uint32_t pixel : PicView(icon.get()).all())
            stored.Int(pixel);
        records.push_back({get_library_item_ostype(kind), id, entry->TextAttribute("name"), record});
        records.push_back({get_library_item_icon_ostype(kind), id++, entry->TextAttribute("name"), stored.Release()});
    }
    if (!WriteResourceFile(path, records, get_library_ostype(kind), 'KVPC'))
        throw std::runtime_error(path + ": cannot be written");
}

// --- Pictures

// On white, each pixel the mean of a square.
ItemThumbnail thumbnail_of(const Sheet& sheet, int most) {
    // Whole steps only: what is left over at the right and the bottom isn't seen. The sheet and
    // `most` must be at least kItemThumbnailSide, or the step is 0 and no pixel is read;
    // add_picture asks for that size at least.
    const int step = std::min({sheet.width, sheet.height, most}) / kItemThumbnailSide;
    ItemThumbnail pixels;
    for (int i = 0; i < kItemThumbnailSide * kItemThumbnailSide; ++i) {
        uint32_t mean = 0;
        // A running mean: the pixel numbered k counts for 1 / (k + 1), so the first replaces the
        // starting 0 and the fourth adds a quarter.
        for (int k = 0; k < step * step; ++k) {
            // The thumbnail's column and row choose the square, and k runs through it row by row.
            const uint32_t pixel = sheet.pixels[size_t((i / kItemThumbnailSide * step + k / step) * sheet.width +
                                                       i % kItemThumbnailSide * step + k % step)];
            // The top byte is transparency, and times 257 it fills 16 bits: 255 becomes 65535,
            // which is all white.
            mean = mix_colors_float(mean, mix_colors(pixel, 0xFFFFFF, static_cast<uint16_t>((pixel >> 24) * 257)),
                                    1.0f / float(k + 1));
        }
        pixels.push_back(mean & 0xFFFFFF);
    }
    return pixels;
}

void add_picture(portfolio_port& port, const Element& e) {
    constexpr int kNozzleColumns = 4, kPatternDetail = 96;
    e.Allow({"name", "size", "rows"});
    const bool pattern = port.header.kind == kPatternLibraryType, nozzle = port.header.kind == kNozzleLibraryType;
    const auto side = static_cast<int16_t>(e.Number("size", kItemThumbnailSide, 1024));
    // Nozzles hold four items to a row, other pictures one. With two rows and a size of 64 a
    // nozzle is 256 wide and 128 high and holds eight items.
    const int columns = nozzle ? kNozzleColumns : 1, rows = e.Number("rows", 1, 8, 1);
    layer* image = make_picture_scrap(static_cast<int16_t>(side * rows), static_cast<int16_t>(side * columns), 0);
    if (!image) throw Fault(e, "there is no memory for it");
    ItemExtras extras{.nozzle = {side, side, 1, {static_cast<int16_t>(rows * columns), 1, 1}}};
    for (int item = 0; item < rows * columns; ++item) {
        // Patterns are drawn to repeat, so that what crosses one edge goes on at the opposite one.
        // The item's number varies the drawing within a nozzle.
        const Sheet sheet = draw_sheet(e, side, side, pattern, item);
        // Item 5 at size 64 goes to column 1 of row 1, with its corner at (64, 64).
        const Rect cell = offset_rect({0, 0, side, side}, item % columns * side, item / columns * side);
        image->color_plane->pb_put_rect(&cell, sheet.pixels.data());
        // The first item stands for them all. Of a pattern at most the upper left 96 pixels are
        // shown, so that its detail isn't lost in scaling.
        if (item == 0) extras.thumbnail = thumbnail_of(sheet, pattern ? kPatternDetail : side);
    }
    image->bounds = image->whole();
    image->wrap_kind = 1;
    image->mask_on = true;
    image->opacity = UINT16_MAX;
    // The result is kept, so that the scrap is disposed of before a failed save throws.
    const bool saved = save_floating_item(port, *image, e.TextAttribute("name"), extras);
    dispose_picture_scrap(image);
    if (!saved) throw Fault(e, "it cannot be stored");
}

void write_pictures(const std::string& path, OSType kind, const Element& source) {
    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    FSSpec file;
    SpecFromPath(path, &file);
    // Opening is tried only if the file could be created; otherwise the port is null and the error
    // below is thrown.
    const OwnedPort port(create_port_file(file.name, file.vRefNum, file.parID, kind)
                             ? open_port_file(file.name, file.vRefNum, file.parID)
                             : nullptr);
    if (!port) throw std::runtime_error(path + ": cannot be written");
    PortfolioChange change(*port);
    // The newest item is listed first.
    for (const auto& entry : source.children | std::views::reverse)
        add_picture(*port, *entry);
    // Reached once all pictures are in: a Fault from one of them leaves without committing.
    if (!change.Commit()) throw std::runtime_error(path + ": cannot be written");
}

} // namespace

int make_libraries(const std::string& resources, const std::string& sources) {
    const auto source = [&](const char* name) { return ReadSource(sources + '/' + name + ".xml"); };
    NoAlerts = true;
    try {
        // If this fails, the run ends before any library is touched.
        if (!RIP_init()) throw std::runtime_error("the raster library does not start");
        write_pictures(resources + "/Patterns/Umbrane.patterns", kPatternLibraryType, *source("Patterns"));
        write_pictures(resources + "/Nozzles/Umbrane.nozzles", kNozzleLibraryType, *source("Nozzles"));
        write_pictures(resources + "/Umbrane.portfolio", kImagePortfolioType, *source("Portfolio"));
        write_records(resources + "/Umbrane.weaves", LibraryKind::Weaves, *source("Weaves"), cloth);
        write_records(resources + "/Umbrane.gradients", LibraryKind::Gradients, *source("Gradients"), gradient);
    } catch (const std::exception& fault) {
        std::fprintf(stderr, "%s\n", fault.what());
        return 1;
    }
    return 0;
}
