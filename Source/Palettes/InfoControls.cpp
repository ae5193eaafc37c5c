/*
 * Draws the readouts of an info palette: the pointer's place, the rectangle being dragged, the
 * colour under the dropper tool, the picture's measurements and a small preview. Setters store the
 * place and rectangle in variables shared by the drawing functions, and InfoPal_ShowPlaces then
 * asks for the redraw. The functions are registered by name in add_info_controls, which also
 * arranges for the two saved display choices to be recalled.
 */
#include "Platform/Look/Look.h"
#include "Source/Colour/ColourState.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/LengthUnits.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Thumbnails.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/FileIO/Printing/PrintLoop.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/InfoPalette.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/SettingsRecords.h"
#include "Source/Shell/NewPicture.h"

#include <cmath>

using Tessary::Umbrane::Tools::CToolSelector;

namespace {

// In picture pixels. Setting this or the rectangle below redraws nothing until InfoPal_ShowPlaces
// is called, so both can be renewed for one redraw.
Point g_ptMouse;
Rect g_rInfo;
int16_t g_nInfoPaletteRGBMode = InfoRGBMode::Values, g_nInfoPalettePreviewMode = InfoPreviewMode::Canvas;

constexpr ResType kChoices = 'INFC'; // the two above
constexpr int16_t kLabels = 9878, kDimensions = 6;
// Each name is the first label of a run that DrawFields counts through: kX covers 2 and 3, kRed
// covers 10 to 12.
enum Label : int16_t { kSeparator = 1, kX, kW = 4, kTop = 6, kBottom = 8, kRed = 10, kHue = 13 };
enum Dimension : int16_t { kWidth = 101, kHeight, kResolution, kPerInch, kPerCentimetre };
constexpr int kRow = 13;

// The type of number must match the format, as snprintf takes it on trust; output beyond 63
// characters is cut off.
std::string Printed(const char* format, auto number) {
    char text[64];
    std::snprintf(text, sizeof text, format, number);
    fix_decimal(text);
    return text;
}

// Units other than pixels need the resolution of the open picture, so main_buffer must not be null
// then; the callers check it first.
std::string Length(int pixels) {
    const canvas* doc = canvas::main_buffer;
    if (prefs.units == LengthUnit::Pixels) return std::to_string(pixels);
    return Printed("%.2f", pixels2units(pixels, static_cast<int16_t>(prefs.units), doc->resolution, pixels));
}

// Rows in the middle of the area, with labels from the first on.
void DrawFields(const Rect& area, int16_t label, const std::vector<std::string>& values) {
    const int labelWidth = label_width("W") + 8;
    // Three rows take 39 pixels, so in an area 60 high they begin 10 below its top. The max keeps
    // rows that do not fit from starting above the area.
    int top = area.top + std::max(0, (RectHeightOf(area) - kRow * static_cast<int>(values.size())) / 2);
    for (const std::string& value : values) {
        draw_label(IndexedString(kLabels, label++) + IndexedString(kLabels, kSeparator),
                   make_rect(top, area.left, top + kRow, area.right));
        draw_value(value, make_rect(top, area.left + labelWidth, top + kRow, area.right));
        top += kRow;
    }
}

void DrawLengths(const Rect& area, int16_t label, int first, int second, bool show) {
    // With nothing to show, the labels remain and the values are empty. Length is not called then,
    // which matters when no picture is open.
    const bool known = show && canvas::main_buffer;
    DrawFields(area, label, {known ? Length(first) : "", known ? Length(second) : ""});
}

bool ToolDragsRectangle() {
    using namespace ToolNumber;
    constexpr int16_t kTools[] = {LayerAdjuster, RectSelection, OvalSelection, Crop,
                                  PathAdjuster,  RectShape,     OvalShape};
    return std::ranges::find(kTools, CToolSelector::CurrentTool()) != std::end(kTools);
}

// The mask lets callers pass a colour that is merely shifted. The division rounds down: 128 gives
// 50, 254 gives 99 and 255 gives 100.
std::string Percent(uint32_t byte) { return Printed("%u%%", (byte & 255) * 100 / 255); }

std::string FormatRGBValue(uint32_t byte) {
    if (g_nInfoPaletteRGBMode == InfoRGBMode::Percent) return Percent(byte);
    return Printed(g_nInfoPaletteRGBMode == InfoRGBMode::Hexadecimal ? "%X" : "%u", byte & 255);
}

void InfoPalDrawXY(quickdraw_rect_object* area, const Rect&) {
    DrawLengths(area->hit_rect, kX, g_ptMouse.h, g_ptMouse.v,
                CToolSelector::CurrentTool() != ToolNumber::PerspectiveGrid);
}

void InfoPalDrawWH(quickdraw_rect_object* area, const Rect&) {
    DrawLengths(area->hit_rect, kW, RectWidthOf(g_rInfo), RectHeightOf(g_rInfo), ToolDragsRectangle());
}

void InfoPalDrawTL_HSV(quickdraw_rect_object* area, const Rect&) {
    // One area serves two purposes: colour parts for the dropper, two edges of the rectangle for
    // other tools.
    if (CToolSelector::CurrentTool() != ToolNumber::Dropper)
        return DrawLengths(area->hit_rect, kTop, g_rInfo.top, g_rInfo.left, ToolDragsRectangle());
    const uint32_t hsv = *cur_hsv_color;
    // Hue is the top byte and is scaled by 25/64, that is 100/256, so 128 gives 50% and 255 gives
    // 99%. The other two go through Percent, where 255 is 100%.
    DrawFields(area->hit_rect, kHue, {Printed("%u%%", (hsv >> 24) * 25 / 64), Percent(hsv >> 16), Percent(hsv >> 8)});
}

void InfoPalDrawBR_RGB(quickdraw_rect_object* area, const Rect&) {
    if (CToolSelector::CurrentTool() != ToolNumber::Dropper)
        return DrawLengths(area->hit_rect, kBottom, g_rInfo.bottom, g_rInfo.right, ToolDragsRectangle());
    const uint32_t rgb = *cur_rgb_color;
    // Red is in bits 16 to 23, green and blue below; FormatRGBValue masks off whatever lies above
    // the byte it is given.
    DrawFields(area->hit_rect, kRed, {FormatRGBValue(rgb >> 16), FormatRGBValue(rgb >> 8), FormatRGBValue(rgb)});
}

void InfoPalDrawDimensions(quickdraw_rect_object* area, const Rect&) {
    const canvas* doc = canvas::main_buffer;
    if (!doc) return;
    // Starts one row above the area, because next moves the row before returning it and the first
    // call must land on the top.
    Rect row = make_rect(area->hit_rect.top - kRow, area->hit_rect.left, area->hit_rect.top, area->hit_rect.right);
    const auto next = [&row] { return row = offset_rect(row, 0, kRow); };
    for (const auto& [label, pixels] : {std::pair{kWidth, doc->width}, {kHeight, doc->height}}) {
        draw_label(IndexedString(kDimensions, label), next());
        draw_value(Length(pixels) + ' ' + title_of_unit(static_cast<int16_t>(prefs.units)), next());
        // The third row is used up even when the size is already in pixels and nothing is drawn
        // there, so the rows below keep their places in any unit.
        next();
        if (prefs.units != LengthUnit::Pixels)
            draw_label('(' + std::to_string(pixels) + ' ' + title_of_unit(LengthUnit::Pixels) + ')', row);
    }
    const bool perInch = doc->units[3] == 1;
    draw_label(IndexedString(kDimensions, kResolution), next());
    // The resolution is held per inch and converted only for display.
    draw_value(Printed("%.1f ", perInch ? doc->resolution : dpu_to_dpcm(doc->resolution)) +
                   IndexedString(kDimensions, perInch ? kPerInch : kPerCentimetre),
               next());
}

Rect Fitted(const Rect& area, double height, double width) {
    // The smaller scale makes both sides fit: 200 high and 400 wide in a square of 100 gives 0.25,
    // hence 50 by 100.
    const double scale = std::min(RectHeightOf(area) / height, RectWidthOf(area) / width);
    return centred_rect(area, static_cast<int>(height * scale + 0.5), static_cast<int>(width * scale + 0.5));
}

// The paper in the area, and the picture on it, as they would be printed.
bool GetLayoutParams(const Rect& area, const canvas& doc, Rect& paper, Rect& image) {
    constexpr double kPoints = 72;
    const PrintedPage sheet = current_printed_page();
    // Without a usable page there is no scale to work out, and the caller leaves the preview
    // empty.
    if (EmptyRect(&sheet.page) || EmptyRect(&sheet.paper)) return false;
    const double height = RectHeightOf(sheet.page), width = RectWidthOf(sheet.page);
    // Points of paper for each pixel: 72 to the inch over a resolution of 300 gives 0.24, unless
    // the picture is scaled to fill the page.
    const double perPixel =
        sheet.size_to_fit ? std::min(height / doc.height, width / doc.width) : kPoints / doc.resolution;
    paper = Fitted(area, RectHeightOf(sheet.paper), RectWidthOf(sheet.paper));
    const double scale = static_cast<double>(RectHeightOf(paper)) / RectHeightOf(sheet.paper);
    const auto shown = [scale](double points) {
        // The limits keep a very large print within the 16-bit coordinates of a Rect.
        return static_cast<int>(std::clamp(points * scale + 0.5, -4000.0, 4000.0));
    };
    const Rect page = offset_rect(make_rect(0, 0, shown(height), shown(width)),
                                  paper.left + shown(sheet.page.left - sheet.paper.left),
                                  paper.top + shown(sheet.page.top - sheet.paper.top));
    // Centred on the printable page, not on the paper. It may be larger than both, and the preview
    // then clips it to the paper.
    image = centred_rect(page, shown(doc.height * perPixel), shown(doc.width * perPixel));
    return true;
}

void InfoPalDrawPreview(quickdraw_rect_object* control, const Rect&) {
    canvas* doc = canvas::main_buffer;
    // Drawn before the checks, so the frame is there without a picture too.
    Look::well(control->hit_rect, {});
    if (!doc || !doc->thumbnails) return;
    const Rect area = inset_rect(control->hit_rect, 2, 2);
    // In canvas mode the paper is simply the whole area, and clipping to it cuts nothing off.
    Rect paper = area, image = Fitted(area, doc->height, doc->width);
    if (g_nInfoPalettePreviewMode == InfoPreviewMode::Page) {
        if (!GetLayoutParams(area, *doc, paper, image)) return;
        Look::fill(paper, 0xAAAAAA);
    }
    const CRegionClipper clip(paper, nullptr);
    // The longer side decides the size of the thumbnail asked for. In page mode the image can be
    // far larger than the area, so the request stops at 512.
    const auto size = static_cast<int16_t>(std::min(std::max(RectHeightOf(image), RectWidthOf(image)), 512));
    draw_masked_pic(doc->thumbnails->Get(doc, size), image, nullptr, false);
}

} // namespace

void InfoPal_SetMousePt(Point picture) { g_ptMouse = picture; }
void InfoPal_SetSelRect(Rect picture) { g_rInfo = picture; }
void InfoPal_ShowPlaces(bool redraw) {
    using namespace UpdateCategory;
    for (const int16_t category : {InfoPosition, InfoWH, InfoTopLeft, InfoBottomRight})
        update_void_dispatcher(category, redraw);
}
int16_t InfoPal_GetRGBMode() { return g_nInfoPaletteRGBMode; }
int16_t InfoPal_GetPreviewMode() { return g_nInfoPalettePreviewMode; }

void InfoPalSetRGBMode(int16_t mode) {
    constexpr int16_t kFirstFact = 119;
    // Choosing the current mode again does nothing. The new mode is stored before the updates
    // below, so whatever they redraw reads it.
    if (std::exchange(g_nInfoPaletteRGBMode, mode) == mode) return;
    // The categories follow the mode numbers from 119 on; one is switched on and the other two
    // off.
    for (const int16_t each : {InfoRGBMode::Values, InfoRGBMode::Percent, InfoRGBMode::Hexadecimal})
        update_menu_category(static_cast<int16_t>(kFirstFact + each), each == mode);
    // The RGB rows are the sole readout that depends on this mode; the HSV rows stay in percent.
    update_void_dispatcher(UpdateCategory::InfoBottomRight, false);
}

void InfoPal_SetPreviewMode(int16_t mode) {
    g_nInfoPalettePreviewMode = mode;
    update_void_dispatcher(UpdateCategory::InfoPreview, false);
}

void save_info_choices() {
    WriteRecord(
        kChoices, 0,
        std::array{static_cast<uint8_t>(g_nInfoPaletteRGBMode), static_cast<uint8_t>(g_nInfoPalettePreviewMode)});
}

static void RecallChoices() {
    const std::vector<uint8_t> record = LoadRecord(kChoices, 0, 2);
    // With no saved record the initial modes stay.
    if (record.empty()) return;
    // The setters are used rather than the variables, so that the menu and the palette follow the
    // recalled choices.
    InfoPalSetRGBMode(record[0]);
    InfoPal_SetPreviewMode(record[1]);
}

void add_info_controls(ControlTables& t) {
    t.draw("Info Preview", InfoPalDrawPreview);
    t.draw("Info Docinfo", InfoPalDrawDimensions);
    t.draw("Info XY", InfoPalDrawXY);
    t.draw("Info WH", InfoPalDrawWH);
    t.draw("Info TL", InfoPalDrawTL_HSV);
    t.draw("Info BR", InfoPalDrawBR_RGB);
    // Handed over to be run later and not called here, since it updates menu items and readouts.
    t.atStart(RecallChoices);
}
