/*
 * Paints sample strokes with the real brush engine and returns them as pictures. For a stroke,
 * take_up first readies the engine and the document for a brush, paint_along then turns a path
 * into pen points and runs them, and shown_row combines colours, depth and wet paint into visible
 * rows. The engine keeps its state in globals, so take_up has to be repeated whenever another
 * brush or document is used. prepare_engine must have succeeded before, since it sets the resource
 * file and pattern that the rest share.
 */
#include "Tools/ContentMaker/Samples.h"

#include "Frameworks/Renderer/Emap.h"
#include "Frameworks/Renderer/Renderer.h"
#include "Platform/Basics/Resources.h"
#include "RIPLib/Source/BrushEngine/EngineHost.h"
#include "RIPLib/Source/BrushEngine/RakeBrush.h"
#include "RIPLib/Source/BrushEngine/StrokeEntry.h"
#include "RIPLib/Source/BrushEngine/WaterSheet.h"
#include "RIPLib/Source/StrokeBrushes/Brush.h"
#include "Source/BrushLibrary/VariantPictures.h"
#include "Source/Core/ByteSwappers.h"

#include <cmath>
#include <functional>
#include <numbers>
#include <utility>

namespace {

constexpr double kTurn = 2 * std::numbers::pi;
// Set by prepare_engine and handed to the engine in each take_up; -1 until then.
int16_t resource_file = -1;
Sheet pattern_in_hand;

// A path from 0 to 1 as a pen reports it: about every three pixels.
struct Path {
    // The length decides how many points are taken and does not stretch the path, so a rough
    // figure will do.
    std::function<double(double)> x, y, pressure;
    double length = 100;
};

std::vector<BrushSavePnt> pen_points(const Path& path) {
    // A length of 300 gives 100 steps and 101 points, both ends included. Very short paths still
    // get three points.
    const int steps = std::max(2, static_cast<int>(path.length / 3));
    std::vector<BrushSavePnt> points;
    for (int i = 0; i <= steps; ++i) {
        const double t = static_cast<double>(i) / steps;
        points.push_back(EngineHost::point(path.x(t), path.y(t), path.pressure(t)));
    }
    return points;
}

// Rises from 0 to 1 at the middle and falls back to 0, so a stroke begins and ends without
// pressure.
double swell(double t) { return std::sin(t * kTurn / 2); }

// What a brush takes up from all the paint under it.
uint32_t color_around(picture* target, PictureLayerType plane, int16_t h, int16_t v, Fixed radius) {
    // The radius is in 16.16 fixed point and is cut to whole pixels. Nine points are read, at the
    // centre and at this distance round it; below a radius of 1 they are all the same pixel.
    const int reach = radius >> 16;
    uint32_t sums[3] = {}, count = 0;
    for (const int down : {-reach, 0, reach})
        for (const int across : {-reach, 0, reach}) {
            const uint32_t pixel = HostPicture::of(target).view.plane(plane)->GetPixel(v + down, h + across);
            for (int i = 0; i < 3; ++i)
                sums[i] += pixel >> (8 * i) & 255;
            ++count;
        }
    // The sums were gathered from the lowest byte up, so they go back in reverse order.
    return (sums[2] / count) << 16 | (sums[1] / count) << 8 | sums[0] / count;
}

void take_up(EngineHost& host, const BrushDefinition& brush, const std::vector<uint8_t>& dab, const Paper& paper) {
    *glbUmbrane.application_rsrcid = resource_file;
    // The speckles stay from one sample to the next and are installed just once.
    if (speckles.points.empty()) install_speckle_fpu();
    glbFunc.load_median_dye_pixel = color_around;
    host.brush = brush;
    host.brush.clone_sample = false; // there is no source, and no nozzle
    // The change is made in the host's copy, while the tests below go on reading the brush as it
    // was given.
    if (brush.stroke_type == StrokeType::ImageHose) host.brush.stroke_type = StrokeType::Single;
    HostPicture& target = HostPicture::of(*glbUmbrane.main_drawing_picture);
    // A plain layer alone is converted to the brush's medium. This lets stroke_sample take up a
    // second brush on a document that the first has already made wet.
    if (target.view.kind == CruiserKind::Layer) {
        if (brush.is_wet_brush())
            target.make_watercolour();
        else if (brush.is_liquid_ink_brush())
            target.make_liquid_ink();
        else if (brush.z_drawing_mask & DepthDrawingMask::DrawDepth && !target.view.depth)
            target.add_depth();
    }
    host.set_paper(paper.columns, paper.rows,
                   [&](int column, int row) { return paper.cells[static_cast<size_t>(row) * paper.columns + column]; });
    // The bristles are set up before the brush is built, and so are the sides of the dab, which
    // are the root of its size: 3600 bytes make 60 by 60.
    if (brush.stroke_type == StrokeType::Rake) init_bristles();
    *glbUmbrane.penpic_nrows = *glbUmbrane.penpic_ncols = static_cast<int16_t>(std::lround(std::sqrt(dab.size())));
    host.build(dab.empty() ? nullptr : dab.data());
    CBrushInit();
    // Picks the engine for this kind of dab; paint_along calls SetUp on it before each stroke.
    if (brush.is_computed_brush())
        (*glbUmbrane.fBrushGlobals)->current = (*glbUmbrane.fBrushes)[EngineOfDabType(brush.dab_type)];
}

// Runs the water for a fixed 300 steps with no new water added, then turns the result into
// colours.
void let_dry(const PictureView& view) {
    constexpr int kMostSteps = 300;
    WaterSheet sheet(view, find_water(view, {0, 0, view.height, view.width}), kMostSteps);
    const std::vector water{WaterSettings(brush())};
    for (int step = 0; step < kMostSteps; ++step)
        sheet.Step(water, {}, true);
    // The sheet must be stored first, because render_dye is given the view and not the sheet. It
    // then works in strips one tile wide, the last cut off at the picture's edge.
    sheet.Store();
    for (int left = 0; left < view.width; left += kTileSide)
        render_dye(view, {0, left, view.height, std::min<int>(left + kTileSide, view.width)});
}

void paint_along(EngineHost& host, const Path& path) {
    // Done for each stroke, so that no stroke starts from what the one before left behind.
    if (host.brush.is_computed_brush()) (*glbUmbrane.fBrushGlobals)->current->SetUp();
    auto points = pen_points(path);
    // A path knows nothing of the wheel, so the brush's own setting is put into the points.
    for (BrushSavePnt& point : points)
        point.wheel = to_fixed(host.brush.mouse_wheel);
    // The wells need the first point, so they are loaded before the points are moved away.
    load_wells(points.front(), pBSR->color, false, false);
    host.stroke(std::move(points));
    // Drying follows each stroke, so the next line of a sample meets dry paint.
    if (host.brush.is_wet_brush()) let_dry(glbFunc.view_picture(*glbUmbrane.main_drawing_picture));
}

// Thick paint in the light that new pictures have.
void light(const PictureView& view, int row, std::vector<uint32_t>& pixels) {
    // The map of the lights is the same for all samples and is reckoned once.
    static const CEmap lights = [] {
        CEmap made;
        made.init_lightvec();
        made.compute_map();
        return made;
    }();
    const auto depth_of = [&](int v) {
        std::vector<uint32_t> depth(pixels.size());
        view.depth->pb_get(v, 0, view.width, depth.data());
        for (uint32_t& value : depth)
            value = 0xFF000000 | (value + Renderer::kStackedDepthOffset);
        return depth;
    };
    // Relief is found by comparing a row with the one above. The top row is compared with itself,
    // which gives it no slope downwards.
    Renderer::apply_impasto(&lights, pixels.data(), depth_of(row).data(), depth_of(std::max(row - 1, 0)).data(),
                            view.width, true);
}

// Wet paint shows over the colours.
std::vector<uint32_t> shown_row(HostPicture& target, int row) {
    const PictureView& view = target.view;
    std::vector<uint32_t> pixels(static_cast<size_t>(view.width)), wet(pixels.size());
    view.color->pb_get(row, 0, view.width, pixels.data());
    // In liquid ink the depth plane holds the bits of a float. Where it is above 0 there is ink,
    // and its colour replaces the one below.
    for (int h = 0; view.kind == CruiserKind::LiquidInk && h < view.width; ++h)
        if (std::bit_cast<float>(view.depth->GetPixel(row, h)) > 0) pixels[h] = view.wet->GetPixel(row, h) & 0xFFFFFF;
    // The light falls on the dry layer before digital wet paint is laid over it, so the wet paint
    // is not shaded.
    if (view.depth && view.kind == CruiserKind::Layer) light(view, row, pixels);
    // Watercolour is already in the colours, as let_dry has rendered it there.
    if (!view.digital_wet || view.kind == CruiserKind::WaterColor) return pixels;
    constexpr float fringe = 0.35f;
    view.digital_wet->pb_get(row, 0, view.width, wet.data());
    Renderer::applyWetPaint(pixels.data(), wet.data(), view.width, fringe);
    return pixels;
}

// Tells which brushes would show little or nothing on a blank document; these are given stripes by
// lay_ground first.
bool needs_paint(const BrushDefinition& brush) {
    using namespace PenMethod;
    constexpr int16_t kOnPaint[] = {Eraser, RemoveDensity, IncreaseDensity, Drop, HardDrop, GrainDrop, HardGrainDrop};
    return brush.resat == 0 || std::ranges::count(kOnPaint, brush.pen_type) != 0;
}

bool clones(const BrushDefinition& brush) {
    return brush.clone_sample ||
           (brush.pen_type >= PenMethod::CloneOpacity && brush.pen_type <= PenMethod::GrainCloneBandpassOpacity);
}

// Something to rub out, to smear or to clone.
void lay_ground(HostPicture& target, int width, int height, int margin = 20, int stripe = 40) {
    // One row is made and then repeated. With a stripe of 40, columns 0 to 39 get the first colour
    // and 40 to 79 the second; the margin stays blank above and below.
    std::vector<uint32_t> line(static_cast<size_t>(width));
    for (int h = 0; h < width; ++h)
        line[static_cast<size_t>(h)] = h / stripe % 2 ? 0x4A7A5C : 0xD8A24A;
    for (int v = margin; v < height - margin; ++v)
        target.view.color->pb_put(static_cast<int16_t>(v), 0, static_cast<int16_t>(width), line.data());
}

// The pixels are copied as one block, so the target must have exactly the size of the pattern.
void lay_pattern(HostPicture& target) {
    const Rect all{0, 0, target.view.height, target.view.width};
    target.view.color->pb_put_rect(&all, pattern_in_hand.pixels.data());
}

// Its water carries away what is there, and is shown without colour.
bool moves_wash(const BrushDefinition& brush) { return brush.is_wet_brush() && brush.pickup >= 0.1f; }

// For brushes that lift, move, soften or keep out wet paint: one that lays the same medium.
std::optional<BrushDefinition> same_medium(const BrushDefinition& brush) {
    // Starts as a copy, so that the ground keeps the other traits of the brush. The first case
    // that fits is taken, and an empty result means that the brush needs no wet ground.
    BrushDefinition ground = brush;
    if (brush.is_liquid_ink_brush() && brush.liquid_ink_type != LiquidInkType::InkPlusColor)
        ground.liquid_ink_type = LiquidInkType::InkPlusColor;
    else if (brush.pen_type == PenMethod::WetRemoveDensity)
        ground.pen_type = PenMethod::GrainWetSubtractive;
    else if (brush.pen_type == PenMethod::DigitalWetRemoveDensity)
        ground.pen_type = PenMethod::GrainDigitalWetSubtractive;
    else if (moves_wash(brush))
        ground.dry_rate = 1;
    else
        return {};
    // Thin but fully wet paint, with radius and volume held constant, makes an even layer for the
    // brush to work on.
    ground.opacity = 0.1f;
    ground.wetness = 1;
    if (std::exchange(ground.jitter, 0) > 0) ground.advance = 0.2f; // laid evenly, also for a brush that scatters
    ground.radius_animator = ground.volume_animator = Animator::None;
    return ground;
}

} // namespace

// Returns false if the file is missing or cannot be opened. On success it is left open, because
// take_up gives its number to the engine for each sample.
bool prepare_engine(const std::string& path, const Sheet& pattern) {
    pattern_in_hand = pattern;
    InstallFlippers();
    FSRef file;
    Boolean is_folder;
    if (FSPathMakeRef(reinterpret_cast<const uint8_t*>(path.c_str()), &file, &is_folder) != noErr) return false;
    return FSOpenResourceFile(&file, 0, nullptr, fsRdPerm, &resource_file) == noErr;
}

// Bristles and oils need room to show what they are, so a sample is painted large and reduced.
ImagePixels stroke_sample(const LibraryBrush& original, const Paper& paper, uint32_t color, int shown_width,
                          int shown_height) {
    // A sample of 151 by 24 is painted at 302 by 48 and one of 30 by 30 at 90 by 90. A brush of
    // single pixels is painted at its true size, as reducing would blur it.
    const int scale = original.brush.dab_type == DabType::SinglePixel ? 1 : shown_width > shown_height ? 2 : 3;
    const int width = shown_width * scale, height = shown_height * scale;
    BrushDefinition brush = original.brush;
    if (brush.is_eraser()) brush.pen_type = PenMethod::Eraser; // it takes any paint, and is shown on dry paint
    // Keeps the brush in proportion to the card. At a painted height of 48 the radius stays
    // between 2.4 and 10.56, so tiny brushes can be seen and huge ones do not fill the card.
    const float largest = static_cast<float>(height) * (width > height ? 0.22f : 0.12f);
    brush.radius = std::clamp(brush.radius, static_cast<float>(height) * 0.05f, largest);
    brush.wetness = std::min(brush.wetness, kMostWaterOnCard);
    int lines = 1; // a brush of several lines paints each by itself
    // The number of lines is read before the scatter is cleared, and the loop in paint_stroke then
    // draws them.
    if (brush.stroke_type == StrokeType::Multi) {
        lines = brush.njitter;
        brush.stroke_type = StrokeType::Single;
        brush.jitter = brush.h_jitter = brush.v_jitter = 0; // a line has but one shade
    }
    EngineHost host(width, height);
    // This and the pattern below are declared beside the host, not inside the branches, so that
    // they last while strokes clone from them.
    HostPicture source(width, height, 0);
    if (clones(brush)) {
        lay_ground(source, width, height, 0, height / 3);
        host.clone_from(source);
        brush.clone_type = CloneType::NoOffsetClone0;
    }
    HostPicture pattern(pattern_in_hand.width, pattern_in_hand.height, 0);
    // Relies on the sources from Pattern onwards being those that need a picture to paint from.
    if (brush.brush_source >= BrushSource::Pattern) {
        lay_pattern(pattern);
        host.clone_from(pattern);
    }
    const auto paint_stroke = [&] {
        take_up(host, brush, original.dab, paper);
        if (needs_paint(brush)) lay_ground(host.document, width, height, 2 * scale, height / 3);
        host.set_color(moves_wash(brush) ? 0xFFFFFF : strong_on_white(color));
        // The margin keeps the whole width of the brush on the card. The wave is at least 1 pixel
        // high even if the brush nearly fills the height.
        const double margin = brush.radius + 2.0 * scale, wave = std::max(1.0, height / 2.0 - margin);
        for (int line = 0; line < lines; ++line) {
            const double apart = lines == 1 ? 0 : 0.6 * wave * std::sin(5.0 * line);
            paint_along(
                host, {[=](double t) { return margin + t * (width - 2 * margin); },
                       [=](double t) { return height / 2.0 + apart - (wave - std::abs(apart)) * std::sin(t * kTurn); },
                       swell, width * 1.5});
        }
    };
    // Taken from the adjusted brush, so the ground shares its limits on water.
    std::optional<BrushDefinition> ground = same_medium(brush);
    const auto lay_medium = [&] {
        constexpr int kLines = 4;
        if (!ground) return;
        // Each of the four lines covers a quarter of the height. At 48 the radius is 6 and the
        // centres are at 6, 18, 30 and 42, so neighbours just touch.
        ground->radius = static_cast<float>(height) / (2 * kLines);
        if (brush.liquid_ink_type == LiquidInkType::SoftenInkPlusColor) { // it needs edges
            ground->radius *= 0.3f;
            ground->feature_size = 4;
        }
        // This puts the ground's brush into the engine, which is why paint_stroke takes up its own
        // again.
        take_up(host, *ground, original.dab, paper);
        host.set_color(strong_on_white(color));
        for (int line = 0; line < kLines; ++line)
            paint_along(host,
                        {[=](double t) { return t * width; }, [=](double) { return height * (line + 0.5) / kLines; },
                         [](double) { return 1.0; }, 1.0 * width});
    };
    // A resist works on ink that comes after it, so here the medium is laid over the stroke; in
    // the other cases it goes beneath.
    const bool keeps_out = brush.is_liquid_ink_brush() && brush.liquid_ink_type == LiquidInkType::Resist;
    if (!keeps_out) lay_medium();
    paint_stroke();
    if (keeps_out) lay_medium();
    return picture_on_card(shown_width, shown_height, scale, [&](int row) { return shown_row(host.document, row); });
}

// An unknown name falls back to the first paper, so the list must not be empty. The result refers
// into that list and lasts no longer than it does.
const Paper& paper_of(const LibraryBrush& brush, const std::vector<Paper>& papers) {
    const auto paper = std::ranges::find(papers, brush.paper, &Paper::name);
    return paper == papers.end() ? papers.front() : *paper;
}

ImagePixels paper_sheet(const std::vector<Paper>& papers, const LibraryBrush& brush) {
    constexpr int column = 320, row = 200, columns = 3;
    ImagePixels sheet{.width = column * columns,
                      .height = row * static_cast<int>((papers.size() + columns - 1) / columns)};
    sheet.pixels.assign(static_cast<size_t>(sheet.width) * sheet.height, 0xFFFFFFFF);
    for (size_t i = 0; i < papers.size(); ++i) {
        const Paper& paper = papers[i];
        EngineHost host(column, row);
        take_up(host, brush.brush, brush.dab, paper);
        host.set_color(0x303860);
        // Seven level lines with pressure from 1/7 to 1, 25 pixels apart, show how the paper's
        // grain fills as the pen presses harder.
        for (int line = 0; line < 7; ++line)
            paint_along(host,
                        {[](double t) { return column * (0.42 + 0.54 * t); }, [=](double) { return 20.0 + 25 * line; },
                         [=](double) { return (line + 1) / 7.0; }, column / 2});
        // Four pixels are left free at the right and the bottom, where the white of the sheet
        // parts the fields.
        for (int v = 0; v < row - 4; ++v)
            for (int h = 0; h < column - 4; ++h) {
                // The paper is repeated when it is smaller than the field.
                const uint32_t cell =
                    paper.cells[static_cast<size_t>(v % paper.rows) * paper.columns + h % paper.columns];
                // The left two fifths, 128 pixels, show the bare paper inverted, so cell 0, which
                // stands out most, is white. The rest shows the strokes. Paper 4 begins 320 across
                // and 200 down.
                sheet.pixels[(i / columns * row + v) * sheet.width + i % columns * column + h] =
                    0xFF000000 | (h < column * 2 / 5 ? (255 - cell) * 0x10101 : host.document.pixel(h, v));
            }
    }
    return sheet;
}

ImagePixels sample_sheet(const std::vector<BrushCategory>& categories, const std::vector<Paper>& papers) {
    constexpr int width = 960, row = 120;
    // The height starts at 0 and grows by one strip for each brush, in step with the pixels
    // appended.
    ImagePixels sheet{.width = width};
    for (const BrushCategory& category : categories)
        for (const LibraryBrush& source : category.brushes) {
            // A new document for each brush, so that no paint or wetness passes to the next strip.
            EngineHost host(width, row);
            take_up(host, source.brush, source.dab, paper_of(source, papers));
            const auto paint = [&](uint32_t color, Path path) {
                host.set_color(color);
                paint_along(host, path);
            };
            const double middle = row / 2.0;
            if (needs_paint(source.brush)) lay_ground(host.document, width, row);
            // The marks go from left to right: a swelling wave, a line of rising pressure, a tight
            // zigzag, two crossing strokes and a spiral.
            paint(0x203048, {[](double t) { return 30 + 260 * t; },
                             [=](double t) { return middle - 25 * std::sin(t * kTurn); }, swell, 300});
            paint(0x203048, {[](double t) { return 320 + 130 * t; }, [=](double t) { return middle + 35 - 60 * t; },
                             [](double t) { return t; }, 150});
            paint(0x8A3324,
                  {[](double t) { return 480 + 180 * t; },
                   [=](double t) { return middle + 38 * std::sin(t * kTurn * 6); }, [](double) { return 0.6; }, 1000});
            paint(0x1F5FA8, {[](double t) { return 700 + 110 * t; }, [=](double) { return middle - 10; },
                             [](double) { return 1.0; }, 110});
            // Crosses the blue stroke just painted, which shows whether the brush covers, mixes or
            // smears.
            paint(0xE0A010, {[](double t) { return 740 + 30 * t; }, [=](double t) { return 15 + 90 * t; },
                             [](double) { return 1.0; }, 95});
            // Two turns, in which the radius shrinks from 35 to 10.5 while the pressure grows from
            // 0.2 to 0.7.
            paint(0x202020, {[](double t) { return 870 + 35 * std::cos(t * kTurn * 2) * (1 - t * 0.7); },
                             [=](double t) { return middle + 35 * std::sin(t * kTurn * 2) * (1 - t * 0.7); },
                             [](double t) { return 0.2 + 0.5 * t; }, 400});
            for (int v = 0; v < row; ++v)
                for (const uint32_t pixel : shown_row(host.document, v))
                    sheet.pixels.push_back(0xFF000000 | pixel);
            sheet.height += row;
        }
    return sheet;
}
