// The brush's outline in a window of its own that lets everything through: a ring turned as the brush is, a dot where
// the pen's barrel points, and a bar that leans with the pen.
#include "Platform/Drawing/CoreGraphics.h"
#include "Platform/Windows/Windows.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/BrushGhost.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/brushcontrols/MediaControls.h"

#include <numbers>

namespace {

constexpr float kRingThickness = 1.75f, kMarkerDiameter = 6, kIndicatorWidth = 2.5f, kIndicatorLengthMin = 40;
constexpr float kLargestRadius = 2000; // no screen would show more of it

using Colour = std::array<CGFloat, 4>;
struct Gradient {
    Colour from, to;
};
constexpr Gradient kRing{{0.902f, 0.902f, 0.902f, 1}, {0.663f, 0.663f, 0.663f, 1}};
constexpr Gradient kMarker{{1, 1, 1, 1}, {0.663f, 0.663f, 0.663f, 1}};
constexpr Gradient kIndicator{{0, 0, 0, 0}, {0.5f, 0.5f, 0.5f, 0.9f}};

// Core Graphics calls this for each point of a shading, with the share of the way from 0 to 1.
// Halfway along kIndicator the alpha is 0.5 * 0.9 = 0.45.
void Mix(void* info, const CGFloat* share, CGFloat* out) {
    const auto& g = *static_cast<const Gradient*>(info);
    for (size_t i = 0; i < 4; ++i)
        out[i] = g.from[i] + *share * (g.to[i] - g.from[i]);
}

// Fills the clip; radii of 0 and above make the gradient radial.
void Shade(CGContextRef context, const Gradient& gradient, CGPoint from, CGPoint to, CGFloat endRadius = -1) {
    // One number goes in and four come out, red, green, blue and alpha, each held between 0 and 1.
    constexpr CGFloat kDomain[] = {0, 1}, kRange[] = {0, 1, 0, 1, 0, 1, 0, 1};
    constexpr CGFunctionCallbacks kCallbacks{0, Mix, nullptr};
    const CGColorSpaceRef space = CGColorSpaceCreateDeviceRGB();
    // The function keeps only a pointer to the gradient, which therefore has to last until the
    // shading is drawn. Mix only reads it, so casting the const away changes nothing.
    const CGFunctionRef function =
        CGFunctionCreate(const_cast<Gradient*>(&gradient), 1, kDomain, 4, kRange, &kCallbacks);
    // Neither kind extends past its ends, so parts of the clip beyond them stay unpainted.
    const CGShadingRef shading = endRadius < 0
                                     ? CGShadingCreateAxial(space, from, to, function, false, false)
                                     : CGShadingCreateRadial(space, from, 0, to, endRadius, function, false, false);
    CGContextDrawShading(context, shading);
    CGShadingRelease(shading);
    CGFunctionRelease(function);
    CGColorSpaceRelease(space);
}

// Brings back the transform and the clip at the end of a scope. A copy would restore twice and
// take away a state that belongs to the caller.
class SaveTransformState {
public:
    explicit SaveTransformState(CGContextRef context) : context(context) { CGContextSaveGState(context); }
    ~SaveTransformState() { CGContextRestoreGState(context); }
    SaveTransformState(const SaveTransformState&) = delete;
    SaveTransformState& operator=(const SaveTransformState&) = delete;

private:
    CGContextRef context;
};

// Takes half the sides: 3 and 3 give a square of 6 around the origin.
CGRect Around(float x, float y) { return CGRectMake(-x, -y, 2 * x, 2 * y); }
CGFloat Radians(float degrees) { return degrees * std::numbers::pi_v<float> / 180; }

// Oils and flat hairs know no angle of the dab: they turn with the wheel, or with what a mouse has for one.
bool held_by_wheel(const BrushDefinition& brush) {
    const bool stiff_flat = brush.is_flat_brush() && !brush.is_deformable_brush();
    return (brush.dab_type == DabType::DigitalOilTool || stiff_flat) && brush.angle_animator == Animator::Wheel;
}

// The picture is drawn into the window when that is made and again when the pen's angles change
// enough; following the pointer only moves the window. invalidate throws the window away, and the
// next draw makes one with the brush measured anew.
class EnhancedBrushGhost : public CBrushGhost {
public:
    explicit EnhancedBrushGhost(UmbrEditArea& area) : area(area) {}
    ~EnhancedBrushGhost() override { invalidate(); }

    bool draw(WinPoint p, bool eraseOnly) override {
        if (eraseOnly) {
            erase();
            return true;
        }
        if (suspended) return false;
        if (shown && p == place) return true;
        // Fails when the brush is too large or the system gives no window, and then there is no
        // ghost to show.
        if (!window && !CreateWindow()) return false;
        place = p;
        // The window is moved before it is shown, so that it does not appear at its old place
        // first.
        Move();
        if (!std::exchange(shown, true)) ShowWindow(window);
        return true;
    }
    // This also ends a suspension, so the next draw can show the ghost again.
    void erase() override {
        suspended = false;
        if (std::exchange(shown, false)) HideWindow(window);
    }
    void invalidate() override {
        shown = false;
        if (window) DisposeWindow(std::exchange(window, nullptr));
    }
    bool isGhostVisible() const override { return shown; }
    void suspend() override { suspended = true; }
    void resume() override { suspended = false; }
    bool isSuspended() const override { return suspended; }

    void setBrushMetrics(float newTilt, float newBearing, float newRotation, float newWheel) override {
        // Small changes are passed over to save drawing. Each value is compared with the last one
        // taken, so a slow turn still adds up: after a tilt of 45 degrees, 45.9 is ignored and
        // 47.7 is taken.
        const auto take = [](float& value, float now, float step) {
            if (std::abs(now - value) <= step) return false;
            value = now;
            return true;
        };
        // All four calls have to run so that each value is stored; joined with || they would stop
        // at the first change. Tilt comes as a share of 90 degrees, and bearing and rotation as
        // shares of a turn that are mirrored here: 0.25 becomes 270.
        const bool changes[] = {take(tilt, 90 * newTilt, 2), take(bearing, 360 - 360 * newBearing, 4),
                                take(rotation, 360 - 360 * newRotation, 4), take(wheel, newWheel, 2)};
        // Without a window the new values just wait, as CreateWindow draws with them.
        if (window && std::ranges::find(changes, true) != std::end(changes)) Draw();
    }
    // Only stored here; the window follows at the next Move.
    void SetBristles(int dx, int dy) { bristles = {dx, dy}; }

private:
    // Grows with the brush but stays readable for small ones: a radius of 10 gives 40 instead of
    // 22, and one of 50 gives 110.
    float IndicatorLength() const { return std::max(kIndicatorLengthMin, 2.2f * std::max(radius_a, radius_b)); }

    void UpdateRadius() {
        constexpr float kFlat = 0.3f, kKnife = 0.05f, kThinnest = 0.15f;
        const BrushDefinition& brush = *BrushSubstitution::instance().getCurrentBrush();
        const auto side = static_cast<float>(dab_size_on_screen(area));
        // Whole pixels and at least 1, so that a thin brush on a small zoom still has an outline:
        // 0.3 of 101 is 30, and of 2 is 1.
        const auto share = [side](float part) { return std::max(1.0f, std::trunc(side * part)); };
        float w = side, h = side;
        nib_rotation = held_by_wheel(brush) ? 360 - 360 * static_cast<float>(global_mouse_wheel) / kFixedOne : 0;
        // The order of the tests counts: a brush that is both flat and deformable gets the flat
        // share.
        if (brush.is_flat_brush()) {
            h = share(kFlat);
        } else if (brush.is_deformable_brush()) {
            h = share(std::max(kThinnest, brush.thinness));
        } else if (brush.is_palette_knife()) {
            w = share(kKnife);
        } else {
            w = share(brush.thinness);
            // The base angle is in radians and runs the other way. It must not replace the
            // rotation that the wheel has given above.
            if (!held_by_wheel(brush)) nib_rotation = 360 - brush.base_angle * 180 / std::numbers::pi_v<float>;
        }
        // The height becomes the half across and the width the upright one, so an unturned flat
        // nib stands upright: a side of 100 gives 15 across and 50 upright.
        radius_a = h / 2;
        radius_b = w / 2;
    }

    bool CreateWindow() {
        // Has to come first, since the limit, the window's size and the drawing all use the radii.
        UpdateRadius();
        if (std::max(radius_a, radius_b) > kLargestRadius) return false;
        const float reach = std::trunc(std::max({radius_a, radius_b, IndicatorLength()}));
        // Leaves room for the bar in each direction and for the marker: radii of 15 and 50 give a
        // reach of 110 and a half of (12 + 220) / 2 = 116.
        half = static_cast<int>(2 * kMarkerDiameter + 2 * reach) / 2;
        Rect r;
        SetRect(&r, 0, 0, 2 * half, 2 * half);
        constexpr WindowAttributes kAttributes = kWindowIgnoreClicksAttribute | kWindowNoActivatesAttribute;
        if (CreateNewWindow(kOverlayWindowClass, kAttributes, &r, &window) != noErr) return false;
        Draw();
        return true;
    }

    void Move() {
        const BrushDefinition& brush = *BrushSubstitution::instance().getCurrentBrush();
        Point centre = place;
        // The ring goes where the bristles touch, not where the pen is. dy counts upwards, so it
        // is taken off.
        if (brush.is_deformable_brush()) {
            centre.h = static_cast<int16_t>(centre.h + bristles.h);
            centre.v = static_cast<int16_t>(centre.v - bristles.v);
        } else if (brush.is_palette_knife()) {
            centre.h = static_cast<int16_t>(centre.h - radius_a);
        }
        Rect content;
        GetWindowBounds(area.GetWindow(), kWindowContentRgn, &content);
        // The pointer's place is local to the document's window, while MoveWindow wants the
        // screen's coordinates.
        MoveWindow(window, static_cast<int16_t>(content.left + centre.h - half),
                   static_cast<int16_t>(content.top + centre.v - half), false);
    }

    float NibRotation() const {
        const BrushDefinition& brush = *BrushSubstitution::instance().getCurrentBrush();
        // The nib lies on the page and turns with it; only what the pen tells belongs to the hand.
        const float page = static_cast<float>(area.GetCanvas()->angle) / kFixedOne * 180 / std::numbers::pi_v<float>;
        const float turned = !brush.is_flat_brush()                    ? nib_rotation + rotation - page
                             : brush.dab_type == DabType::PaletteKnife ? bearing
                             : brush.dab_type == DabType::BristleSpray ? rotation - page
                                                                       : nib_rotation - page;
        // Adding two turns keeps fmod from giving a negative angle: -90 becomes 630 and then 270.
        return std::fmod(turned + 720, 360.0f);
    }
    // A full turn counts as none. As a pen's rotation of 0 is stored as 360, it brings up no
    // marker.
    static bool Turns(float angle) {
        return angle > 0 && angle < 360 && !BrushSubstitution::instance().getCurrentBrush()->is_palette_knife();
    }

    void Draw() {
        CGContextRef context = nullptr;
        if (QDBeginCGContext(GetWindowPort(window), &context) != noErr) return;
        FlipContext(context);
        // The window keeps its last picture, which would show through the new one.
        CGContextClearRect(context, CGRectMake(0, 0, 2 * half, 2 * half));
        CGContextTranslateCTM(context, half, half);
        {
            // Ends before the bar is drawn, since that follows the pen's bearing and must not turn
            // with the nib.
            const SaveTransformState turned(context);
            if (Turns(NibRotation())) CGContextRotateCTM(context, Radians(NibRotation()));
            DrawRing(context);
            if (std::max(radius_a, radius_b) > kMarkerDiameter && Turns(rotation)) DrawRotationMarker(context);
        }
        // A pen held upright with a bearing of 0 or a full turn has no direction to show.
        if (tilt != 0 || std::fmod(bearing, 360.0f) != 0) DrawOrientation(context);
        QDEndCGContext(GetWindowPort(window), &context);
    }

    void DrawRing(CGContextRef context) const {
        const SaveTransformState clipped(context);
        CGContextBeginPath(context);
        CGContextAddEllipseInRect(context, Around(radius_a, radius_b));
        // The even-odd clip leaves only what lies between the two ellipses. A nib too thin for a
        // hole gets no inner one and is filled.
        if (radius_a > kRingThickness && radius_b > kRingThickness)
            CGContextAddEllipseInRect(context, Around(radius_a - kRingThickness, radius_b - kRingThickness));
        CGContextEOClip(context);
        Shade(context, kRing, CGPointMake(-radius_a, -radius_b), CGPointMake(radius_a, radius_b));
    }

    void DrawRotationMarker(CGContextRef context) const {
        const SaveTransformState moved(context);
        // Centres the dot on the thickness of the ring at one upright end: for a radius_b of 50
        // that is -49.125.
        CGContextTranslateCTM(context, 0, kRingThickness / 2 - radius_b);
        CGContextBeginPath(context);
        CGContextAddEllipseInRect(context, Around(kMarkerDiameter / 2, kMarkerDiameter / 2));
        CGContextClip(context);
        // The light centre lies off the middle, which makes the dot look round. The shading
        // reaches 6 from the middle but the clip only 3, so the darkest part is never seen.
        Shade(context, kMarker, CGPointMake(-1.5f, 1.2f), CGPointMake(0, 0), kMarkerDiameter);
    }

    void DrawOrientation(CGContextRef context) const {
        constexpr float kFullTilt = 65;
        const SaveTransformState turned(context);
        // A tilt of 65 degrees gives the whole length and 32.5 half of it, so 110 becomes 55; a
        // very small tilt still leaves a bar as long as it is wide.
        const float length = std::max(kIndicatorWidth, IndicatorLength() * tilt / kFullTilt);
        CGContextRotateCTM(context, Radians(bearing));
        CGContextBeginPath(context);
        // The bar begins a little behind the centre, but the shading starts at the centre, where
        // it is still clear, and so that piece stays empty.
        CGContextAddRoundRect(
            context, CGRectMake(-kIndicatorWidth, -kIndicatorWidth / 2, length + kIndicatorWidth, kIndicatorWidth),
            kIndicatorWidth / 2);
        CGContextClip(context);
        Shade(context, kIndicator, CGPointMake(0, 0), CGPointMake(length, 0));
    }

    UmbrEditArea& area;
    WindowRef window = nullptr; // since the brush or the zoom changed last
    int half = 0;               // of its sides
    WinPoint place;
    bool shown = false;
    bool suspended = false;
    float radius_a = 30, radius_b = 30;        // across and upright, in pixels of the screen
    float tilt = 0, bearing = 0, rotation = 0; // degrees
    float wheel = 0;
    float nib_rotation = 0;
    WinPoint bristles; // how far the bristles bend away
};

} // namespace

std::unique_ptr<CBrushGhost> MakeEnhancedBrushGhost(UmbrEditArea& area) {
    return std::make_unique<EnhancedBrushGhost>(area);
}

void SetDeformableGhost(int dx, int dy, int, Point*, int, int) {
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    // Only the enhanced ghost of the current document takes the bend; without a document, or with
    // a plain ghost, the call does nothing. Zeros put the ring back at the pointer.
    if (auto* ghost = area ? dynamic_cast<EnhancedBrushGhost*>(area->getBrushGhost()) : nullptr)
        ghost->SetBristles(dx, dy);
}
