/*
 * Paints brush previews by playing a made-up stroke through the real brush engine into a temporary
 * document and copying the result into a pic. Buttons that need a new stroke join a shared queue;
 * processNextPreview paints the front one and invalidates it, so that its next update draws the
 * finished pic. The engine works on program-wide state such as bdef, the stroke array and the main
 * buffer, so scope objects borrow that state and put it back when they end.
 */
#include "Source/VuvudAzo/BLView/BLPreviews.h"

#include "Platform/Look/Look.h"
#include "RIPLib/Source/BrushEngine/DyeFlow.h"
#include "RIPLib/Source/BrushEngine/PenType.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/BrushPreview.h"
#include "Source/CanvasOps/EditFill.h"
#include "Source/Colour/ColourState.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Changes.h"
#include "Source/Document/PictureCreation.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Scripting/Recording.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/WetMedia/WatercolourLayer.h"
#include "Source/strokes/StrokeDriver.h"
#include "Source/strokes/StrokeLibrary.h"

#include <cmath>
#include <cstring>
#include <numbers>

namespace {

constexpr uint32_t kRed = 0xFF0000;
constexpr float kLargestInCell = 7, kLargestInMainPreview = 14;

// A wave around the origin, along which the pen comes down and lifts.
std::vector<BrushSavePnt> wave(int width, int height, int half_waves) {
    constexpr int kPoints = 48;
    const auto fixed = [](double value) { return static_cast<Fixed>(std::lround(value * kFixedOne)); };
    std::vector<BrushSavePnt> points(kPoints);
    for (int i = 0; i < kPoints; ++i) {
        // Dividing by kPoints - 1 makes the last point land exactly on 1, so phase ends at pi:
        // pressure starts and ends at 0.25 and nears 1 halfway. For a width of 100, x runs from
        // -42 to 42, while y stays within a fifth of the height from the origin.
        const double along = i / (kPoints - 1.0), phase = along * std::numbers::pi;
        points[i] = {.x = fixed((along - 0.5) * width * 0.84),
                     .y = fixed(height * 0.2 * std::sin(phase * half_waves)),
                     .time = i,
                     .pressure = fixed(0.25 + 0.75 * std::sin(phase)),
                     .wheel = fixed(bdef.mouse_wheel)};
    }
    return points;
}

// Until the end of the scope strokes go into that document, unrecorded, and the stored stroke is another.
class PreviewTarget {
public:
    // Each exchange installs the preview's value and keeps the old one for the destructor.
    // stroke_array then points into the caller's points, so these must outlive this object.
    PreviewTarget(canvas& doc, std::span<BrushSavePnt> stroke)
        : document_(std::exchange(canvas::main_buffer, &doc)), points_(std::exchange(stroke_array, stroke.data())),
          count_(std::exchange(nstroke, static_cast<int16_t>(stroke.size()))), steps_(std::exchange(stroke_steps, 0)),
          playback_(std::exchange(stroke_playback, true)), delayed_(std::exchange(bdef.delayed_diffuse, false)) {}
    ~PreviewTarget() {
        // Has to be read before main_buffer goes back, or it would tell about the layer of the
        // program's own document.
        const bool made_layer = canvas::main_buffer->current_layer;
        canvas::main_buffer = document_;
        stroke_array = points_, nstroke = count_, stroke_steps = steps_;
        stroke_playback = playback_, bdef.delayed_diffuse = delayed_;
        // The drawing buffer was set up for the preview document; it is set again only if there is
        // a document to return to and its layer is not locked.
        clear_drawing_buffer();
        if (document_ && !IsLayerLocked()) set_drawing_buffer();
        if (made_layer) note_change(Change::layers);
    }

private:
    // Being the first member, it is destroyed last, so the pause lasts until the destructor above
    // has put everything back.
    RecordingPause pause_;
    canvas* document_;
    BrushSavePnt* points_;
    int16_t count_;
    double steps_;
    bool playback_, delayed_;
};

bool playback_stroke(canvas& doc, int half_waves, const PreviewGround& ground) {
    constexpr int16_t kTimeBudget = 30;
    std::vector<BrushSavePnt> stroke = wave(doc.width, doc.height, half_waves);
    if (bdef.is_wet_brush()) finish_drying(); // of the picture: one layer dries at a time
    RandomBuffer::OwnChances chances;
    const RandomBuffer::OwnChances::Use own(chances); // or the water in the picture would flow another way
    // Declared after the stroke and the chances, so it ends before them and the globals never
    // point to freed points.
    const PreviewTarget target(doc, stroke);
    fill_with_checkerboard(&doc, PictureLayerType{}, ground.light, ground.dark, ground.square);
    if (bdef.is_wet_brush()) load_background_into_water_color_layer(false);
    if (bdef.is_liquid_ink_brush()) do_new_liquid_ink_layer(true, false);
    // Returning early is fine for the globals, as the destructor of target restores them; the
    // caller marks the failure with a cross.
    if (!set_drawing_buffer()) return false;
    set_pen_type();
    // The wave lies around the origin, so the stroke is played at the middle of the document: a
    // width of 100 gives 50 as a Fixed.
    const Fixed centre[] = {doc.width * kFixedOne / 2, doc.height * kFixedOne / 2};
    const bool painted = play_stroke(centre, true, true, 1, kTimeBudget);
    // The cast gives null without a layer or for a layer of another kind, so only watercolour is
    // run dry, before the caller reads the pixels.
    if (auto* water = dynamic_cast<water_color_layer*>(doc.current_layer)) water->RunDry();
    return painted;
}

} // namespace

void fill_with_creator_checks(canvas& doc) {
    constexpr PreviewGround checks;
    fill_with_checkerboard(&doc, PictureLayerType{}, checks.light, checks.dark, checks.square);
}

OwnedHandle paint_stroke_preview(int16_t width, int16_t height, int half_waves, const PreviewGround& ground) {
    constexpr double kResolution = 72;
    constexpr int16_t kPixels = 1;
    const FSSpec nowhere;
    canvas* doc = new_canvas(width, height, kResolution, kPixels, kPixels, kPixels, kWhitePixel, &nowhere, false);
    if (!doc) return nullptr;
    // By the time this returns, main_buffer is the program's document again, so doc can be
    // disposed of below without leaving it dangling.
    const bool painted = playback_stroke(*doc, half_waves, ground);
    int16_t rows = 0, columns = 0;
    double scale = 1;
    const PixMapHandle map = canvas_to_pixmap(doc, &rows, &columns, &scale, 0);
    doc->dirty = false;
    dispose_picture(doc);
    OwnedHandle pic(map ? make_new_pic(rows, columns) : nullptr);
    const PicView view(pic.get());
    // Copied row by row, because the pixmap steps by its own row bytes, which need not equal four
    // bytes times the width.
    for (int v = 0; v < view.height; ++v)
        std::memcpy(view.row(v), GetPixBaseAddr(map) + v * GetPixRowBytes(map), view.width * sizeof(uint32_t));
    free_pixmap(map);
    for (int h = 0; !painted && h < view.width; ++h) {
        // Two diagonals, one pixel each per column: in a pic of 40 by 20 the last column, 39,
        // gives v = 19 and so marks rows 19 and 0. v stays below the height because h stays below
        // the width.
        const int v = view.height * h / view.width;
        view.row(v)[h] = view.row(view.height - v - 1)[h] = kRed;
    }
    return pic;
}

// --- The queue

std::deque<BLPreviewButton*> BLPreviewButton::sDirtyPreviewList;

void BLPreviewButton::recalculatePreview() {
    pending_ = !isVisible();
    if (pending_ || std::ranges::count(sDirtyPreviewList, this)) return;
    // Only the first in the queue needs this: processNextPreview invalidates each button that it
    // has painted, and that leads to the next update.
    if (sDirtyPreviewList.empty()) invalidate();
    sDirtyPreviewList.push_back(this);
}

// A button hidden while it waits leaves the queue and becomes pending instead. The qualified call
// skips overrides such as the comparison in BLMainPreview, so a pending preview is queued in any
// case.
void BLPreviewButton::showSelf(bool on) {
    if (!on)
        pending_ |= std::erase(sDirtyPreviewList, this) > 0;
    else if (pending_)
        BLPreviewButton::recalculatePreview();
}

void BLPreviewButton::processNextPreview() {
    if (sDirtyPreviewList.empty()) return;
    BLPreviewButton* next = sDirtyPreviewList.front();
    // Removed before it is painted, so that a new request made from then on can queue it again.
    sDirtyPreviewList.pop_front();
    next->calculateStroke();
    next->invalidate();
}

void BLPreviewButton::calculateStroke() {
    const Rect area = getStrokeRect();
    const auto width = static_cast<int16_t>(RectWidthOf(area)), height = static_cast<int16_t>(RectHeightOf(area));
    // When there is no memory for a new stroke, the previous one stays in view.
    if (OwnedHandle stroke = paint_stroke_preview(width, height, half_waves_)) stroke_ = std::move(stroke);
}

void BLPreviewButton::updateSelf() {
    Look::well(rect, {});
    draw_pic(stroke_.get(), getStrokeRect());
    if (pressed) Look::outline(rect, 0, 2, Look::colours().accent);
}

// --- Cells

void BLGridItem::setBrush(const BLTrackerItem& brush) {
    brush_ = brush;
    recalculatePreview();
}

void BLGridItem::calculateStroke() {
    if (!brush_.brush) return;
    // While this lives, setCurrentBrush replaces bdef without telling the listeners; its end puts
    // the brush and its dab back, so it must span the painting.
    const BLStBrushState borrowed;
    if (brush_.dab) take_dab_file(brush_.dab);
    BLBrushController::instance().setCurrentBrush(brush_.brush, false, kLargestInCell);
    BLPreviewButton::calculateStroke();
}

bool BLGridItem::mouseDownSelf(const EventRecord&) {
    // The message goes out only if the button is released inside the cell, but the click counts as
    // handled either way.
    if (!!brush_.brush && trackPress(pressed)) broadcastValueMessage();
    return true;
}

// --- The current brush

Rect BLMainPreview::getDabRect() const {
    constexpr int kDabWidth = 80;
    return make_rect(rect.top + 1, rect.left + 1, rect.bottom - 1, rect.left + 1 + kDabWidth);
}

Rect BLMainPreview::getStrokeRect() const {
    return make_rect(rect.top + 1, getDabRect().right, rect.bottom - 1, rect.right - 1);
}

void BLMainPreview::recalculatePreview() {
    // Brushes of radius 14 or more are painted at 14 and look alike, so a change between two such
    // radii is no reason to repaint. From 20 to 30 the smaller is 20 and shown_ simply takes over
    // 30; from 10 to 30 it is 10, and the comparison below finds a difference.
    if (std::min(shown_.radius, bdef.radius) >= kLargestInMainPreview) shown_.radius = bdef.radius;
    if (shown_ != bdef || shown_colours_ != std::pair(fore_rgb_color, back_rgb_color))
        BLPreviewButton::recalculatePreview();
}

void BLMainPreview::calculateStroke() {
    constexpr int16_t kOffscreenPass = 2;
    constexpr Fixed kDarkening = 3084;
    const BLStBrushState borrowed;
    shown_colours_ = {fore_rgb_color, back_rgb_color};
    // shown_ is copied before the radius is limited, so recalculatePreview later compares full
    // radii with each other.
    BLBrushController::instance().setCurrentBrush(shown_ = bdef, false, kLargestInMainPreview);
    BLPreviewButton::calculateStroke();
    const Rect area = getDabRect();
    if (!dab_)
        dab_.reset(make_new_pic(static_cast<int16_t>(RectHeightOf(area)), static_cast<int16_t>(RectWidthOf(area))));
    // The dab is computed with show_brush on, whatever the setting was, and the setting returns
    // straight afterwards.
    const bool outlined = std::exchange(show_brush, true);
    compute_brush_preview_colors(dab_.get(), kOffscreenPass, kWhitePixel, kDarkening);
    show_brush = outlined;
    const PicView view(dab_.get());
    // Multiplying by 0x010101 repeats one grey in three bytes. The line starts at 0x999999 and
    // gets lighter downwards: in 60 rows the last is 79 + 153 = 232, or 0xE8E8E8.
    for (int v = 0; v < view.height; ++v) // a line between dab and stroke
        view.row(v)[view.width - 1] = static_cast<uint32_t>(v * 81 / view.height + 153) * 0x010101;
}

void BLMainPreview::updateSelf() {
    BLPreviewButton::updateSelf();
    draw_pic(dab_.get(), getDabRect());
}

void BLScratchPad::updateSelf() {
    Look::roundRect(rect, 0, Look::colours().panel, Look::colours().line);
    // The clip that update_event has set also limits which controls are redrawn. The panel comes
    // first, since it would cover the scroll bars and the picture.
    Region area;
    GetClip(&area);
    UpdateControls(getWindow(), &area); // its scroll bars
    if (UmbrEditArea* view = doc_.GetEditArea()) update_canvas(*view);
}
