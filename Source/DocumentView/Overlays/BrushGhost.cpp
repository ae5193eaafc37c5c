/*
 * Shows the brush's outline at the pointer: a dab is painted into memory, its dark pixels become a
 * region, and the region is inverted on the screen. That region is built once around (0, 0) and
 * only moved afterwards, so invalidate has to be called when the brush or its size on the screen
 * changes. The functions at the end work out that size from the brush, the zoom and, for a mouse,
 * the pressure, and the outline is built from their results.
 */
#include "Source/DocumentView/Overlays/BrushGhost.h"

#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Drawing/RegionBuilder.h"
#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/RakeBrush.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/Tablet/Tablet.h"
#include "Source/WetMedia/WatercolourLayer.h"
#include "Source/brushcontrols/MediaControls.h"

#include <numbers>

namespace {

constexpr double kFlatSizeCorrector = 0.9;
constexpr int kLargestDab = 2000;    // larger ghosts are enlarged from a smaller dab
constexpr int kLargestGhost = 30000; // what a region can hold

// The dark pixels of a square picture of a dab, whose columns and rows a function places on the screen.
template <class Place>
Region painted_part(const std::vector<uint32_t>& pixels, int side, const Place& on_screen) {
    // Only the lowest byte decides. Pixels the dab leaves alone keep the white they were filled
    // with and so stay outside.
    const auto inside = [](uint32_t pixel) { return (pixel & 0xFF) < 0x80; };
    RegionBuilder builder;
    for (int y = 0; y < side; ++y) {
        // Each band ends where the next one begins, so an enlarged dab has no gaps between its
        // rows.
        builder.beginBand(on_screen(y), on_screen(y + 1));
        const uint32_t* row = pixels.data() + static_cast<size_t>(y) * static_cast<size_t>(side);
        // Each turn takes one run of dark pixels. In a row of light, dark, dark, light the first
        // turn adds the span from 1 to 3, and the second finds nothing more and ends the loop.
        for (const uint32_t *from = row, *end = row + side; from != end;) {
            from = std::find_if(from, end, inside);
            const uint32_t* to = std::find_if_not(from, end, inside);
            if (from != to) builder.addSpan(on_screen(from - row), on_screen(to - row));
            from = to;
        }
    }
    return builder.take();
}

// What remains after crossing the dab with itself moved one pixel each way are the pixels with all
// four neighbours inside; taking them off leaves a rim one pixel wide. A square of 3 by 3 loses
// only its centre.
Region rim_of(const Region& dab) {
    Region inner = dab;
    for (const auto& [h, v] : {std::pair{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
        Region moved = dab;
        moved.offset(h, v);
        inner = inner & moved;
    }
    return dab - inner;
}

// With exclusive or, so that a second drawing takes it away.
class PlainBrushGhost : public CBrushGhost {
public:
    explicit PlainBrushGhost(UmbrEditArea& area) : area(area) {}

    // While shown is true, place and outline must stay as they were drawn, because the outline is
    // taken away by inverting exactly the same pixels again.
    bool draw(WinPoint p, bool eraseOnly) override {
        // Paint that still flows would change the pixels under the outline.
        const auto* wet = dynamic_cast<const water_color_layer*>(area.GetCanvas()->current_layer);
        if (wet && !wet->dry()) return erase(), false;
        if (shown && p == place && valid) return true;
        if (shown) Xor();
        shown = false;
        if (eraseOnly) return true;
        if (!valid && !MakeOutline()) return false;
        place = p;
        Xor();
        return shown = true;
    }
    // Calls that come twice do no harm: the second finds shown false, where another inversion
    // would bring the outline back.
    void erase() override {
        if (std::exchange(shown, false)) Xor();
    }
    // The outline has to leave the screen before valid is cleared, as MakeOutline may then replace
    // the region needed to undo it.
    void invalidate() override {
        erase();
        valid = false;
    }
    bool isGhostVisible() const override { return shown; }

private:
    void Xor() {
        const PortGuard port(GetWindowPort(area.GetWindow()));
        const ClipGuard clip;
        Rect visible;
        clip_image_area(area, &visible);
        ClipRect(&visible);
        // Moves a copy, since the outline itself has to stay around (0, 0) for the next place.
        Region placed = outline;
        placed.offset(place.h, place.v);
        InvertRgn(&placed);
    }

    bool MakeOutline() {
        const BrushDefinition& brush = *BrushSubstitution::instance().getCurrentBrush();
        const int full_side = dab_size_on_screen(area);
        if (full_side < 1 || full_side > kLargestGhost) return false;
        // Rounded up, so that the dab stays within the limit: 2000 gives 1, 2001 gives 2, and 5000
        // gives 3 with a side of 5000 / 3 + 5 = 1671.
        const int step = (full_side + kLargestDab - 1) / kLargestDab; // pixels of the screen for one of the dab
        const int side = step == 1 ? full_side : full_side / step + 5;
        // Puts the middle of the dab at 0, so that the outline can be moved straight to the
        // pointer.
        const auto on_screen = [=](ptrdiff_t place) { return (static_cast<int>(place) - side / 2) * step; };
        std::vector<uint32_t> pixels(static_cast<size_t>(side) * static_cast<size_t>(side), 0xFFFFFFFF);
        const bool inForce = &brush == &bdef; // as in the middle of a played stroke
        // The substitution has to be in place before penpic_body is read and the dab is built. It
        // is only undone below if the brush was not already the one in force.
        BrushSubstitution::instance().switchToSubstitution();
        const Handle captured = penpic_body;
        display_brush_dab(captured ? reinterpret_cast<const uint8_t*>(*captured) : nullptr,
                          brush_size_on_screen(area) / step, to_fixed(brush.base_angle), pixels.data(),
                          static_cast<int16_t>(side), static_cast<int16_t>(side), side * 4);
        if (!inForce) BrushSubstitution::instance().switchToMain();

        const Region dab = painted_part(pixels, side, on_screen);
        constexpr int kLargestFilled = 6;
        // Very small dabs would be nearly all rim and stay filled, and static bristles keep their
        // separate spots whole.
        outline = brush.dab_type == DabType::StaticBristle || side <= kLargestFilled ? dab : rim_of(dab);
        if (brush.dab_type == DabType::PaletteKnife) { // its blade begins at the pen
            const double angle = 2 * std::numbers::pi *
                                 (brush.angle_animator == Animator::None    ? 0
                                  : brush.angle_animator == Animator::Wheel ? brush.mouse_wheel
                                                                            : brush.mouse_bearing);
            // Half the size away from the pen: with 40 pixels, an angle of 0 moves the outline 20
            // to the left, and a quarter turn moves it 20 down.
            outline.offset(static_cast<int>(std::lround(-std::cos(angle) * full_side / 2)),
                           static_cast<int>(std::lround(std::sin(angle) * full_side / 2)));
        }
        // An empty outline stays invalid, so draw reports that there is nothing to show and tries
        // again next time.
        return valid = !outline.empty();
    }

    UmbrEditArea& area;
    Region outline; // around (0, 0)
    WinPoint place;
    bool valid = false;
    bool shown = false;
};

} // namespace

// What the hand presses is only known of a mouse.
static double size_in_hand(const BrushDefinition& brush) {
    TQzScaledTabletPacket hand;
    const bool pen = tablet && tablet->ReadScaledHoverPacket(hand) && hand.has_pressure;
    const bool keeps_size = brush.is_palette_knife() || brush.is_deformable_brush(); // hairs that bend also spread
    // A pen that reports pressure is hovering here and has none to go by yet, so the full size is
    // shown.
    if (pen || keeps_size || brush.radius_animator != Animator::Pressure) return 1;
    const bool own = brush.dab_flags & DabFlag::SaveRestoreMouseParams;
    // The global pressure is 16.16, so 32768 means 0.5. With SizeInvert a pressure of 0.25 gives a
    // size of 0.75.
    const double pressure = own ? brush.mouse_pressure : global_mouse_pressure / 65536.0;
    return brush.behavior_flags & BehaviorFlag::SizeInvert ? 1 - pressure : pressure;
}

// How far the copies of a stroke that is painted several times over mostly reach to its sides, in the brush's radii.
// They lie in any direction, and anywhere up to the most.
static double reach_of_copies(const BrushDefinition& brush) {
    if (brush.stroke_type != StrokeType::Multi || brush.njitter < 1) return 1;
    // With a jitter of 2 and an njitter of 3 the farthest is 2 * 3 / 4 = 1.5. 2 / pi is the mean
    // share of a distance that falls to one side over all directions, which makes the result about
    // 1.95.
    const double farthest = brush.jitter * brush.njitter / (brush.njitter + 1.0);
    return 1 + farthest * 2 / std::numbers::pi;
}

Fixed brush_size_on_screen(const UmbrEditArea& area) {
    const BrushDefinition& brush = *BrushSubstitution::instance().getCurrentBrush();
    // For rakes neither the pressure nor the copies of a stroke count.
    const double radius = rakes(brush) ? brush.painted_radius() * reach_of_rake(brush)
                                       : radius_at(brush, size_in_hand(brush)) * reach_of_copies(brush);
    const double size = radius * area.GetCanvas()->zoom / kFixedOne;
    // A flat brush is cut to whole pixels before it is corrected: 10.7 becomes 10 and then 9.
    return to_fixed(brush.is_flat_brush() ? std::floor(size) * kFlatSizeCorrector : size);
}

int dab_size_on_screen(const UmbrEditArea& area) {
    const int32_t type = BrushSubstitution::instance().getCurrentBrush()->dab_type;
    const Fixed size = brush_size_on_screen(area);
    if (type == DabType::SinglePixel) return 1;
    // A radius of 10.5 gives 2 * 11.5 = 23 here, while the other dabs below drop the fraction and
    // get 2 * 10 + 5 = 25.
    if (type == DabType::StaticBristle) return static_cast<int>(2 * (size / 65536.0 + 1));
    return 2 * (size >> 16) + 5;
}

std::unique_ptr<CBrushGhost> MakeBrushGhost(UmbrEditArea& area, bool enhanced) {
    if (enhanced) return MakeEnhancedBrushGhost(area);
    return std::make_unique<PlainBrushGhost>(area);
}
