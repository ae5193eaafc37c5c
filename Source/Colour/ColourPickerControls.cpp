// The controls with which a colour is chosen: ring, triangle and strip, the squares of the two colours, the sliders.
#include "RIPLib/Source/BrushEngine/BrushState.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/Colour/ColourManagement.h"
#include "Source/Colour/ColourPicker.h"
#include "Source/Colour/ColourState.h"
#include "Source/Colour/ColourTokens.h"
#include "Source/Colour/ColourWheel.h"
#include "Source/Colour/Mixer/MixerPad.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/DialogSliders.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Framework/Events.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Preferences.h"
#include "Source/brushcontrols/BrushUse.h"

namespace {

// While the current colour is dragged, its square also shows the one before.
std::optional<uint32_t> last_picked_color;

// The edited colour packs hue, saturation and value from the top byte down. The cast keeps the
// lowest byte after the shift, so edited(16) of 0x80FF4000 is the saturation, 0xFF.
uint8_t edited(int shift) { return static_cast<uint8_t>(*cur_hsv_color >> shift); }
uint32_t as_painted(uint32_t rgb) { return is_grayscale_mode() ? compute_gray_color(rgb) : rgb; }

// --- Ring, triangle and strip

template <class Shape>
Shape shape_of(const masked_24_bit_object* control) {
    // The minimums keep a control of no size from yielding a shape of zero width or height.
    return {std::max(2, RectWidthOf(control->hit_rect)), std::max(3, RectHeightOf(control->hit_rect))};
}

// Turns a place in the window into one in the control's picture, whose origin is the top left of
// hit_rect.
Point inside(const masked_24_bit_object* control, Point where) {
    return {static_cast<int16_t>(where.v - control->hit_rect.top),
            static_cast<int16_t>(where.h - control->hit_rect.left)};
}

// A top byte of 255 marks a clear pixel, so a press beside the ring within its rectangle misses.
// The bounds are tested first because the row is read at that place.
bool is_on_shape(const masked_24_bit_object* control, Point where) {
    const PicView view(control->picture.get());
    const Point place = inside(control, where);
    const Rect all = view.bounds();
    return PtInRect(place, &all) && view.row(place.v)[place.h] >> 24 != 255;
}

// The triangle is kReach smaller than its picture on each side. Its own coordinates therefore
// start kReach in, and callers shift places with moved() on the way in and out.
ColourTriangle triangle_of(const masked_24_bit_object* control) {
    const auto [width, height] = shape_of<ColourTriangle>(control);
    constexpr int kAround = 2 * ColourTriangle::kReach;
    return {std::max(2, width - kAround), std::max(3, height - kAround)};
}

Point moved(Point place, int by) { return {static_cast<int16_t>(place.v + by), static_cast<int16_t>(place.h + by)}; }

// Centres the indicator on a place in the picture. OffsetRect takes a distance, hence the
// subtraction of where it is now: with hit_rect.left 10, place.h 30 and a width of 9, its left
// edge lands on 36.
void place_indicator(masked_24_bit_object* control, Point place) {
    Rect& indicator = control->extra_rect;
    OffsetRect(&indicator, control->hit_rect.left + place.h - RectWidthOf(indicator) / 2 - indicator.left,
               control->hit_rect.top + place.v - RectHeightOf(indicator) / 2 - indicator.top);
}

// Follows the pointer, which sets the `bits` of the edited colour; the last colour is recorded.
bool drag_colour(masked_24_bit_object* control, const EventRecord& event, uint32_t bits,
                 const std::function<uint32_t(Point)>& at) {
    // Only the press has to hit the shape. Later places go to `at` untested, so `at` must cope
    // with places outside it.
    if (!is_on_shape(control, event.where)) return false;
    // Must come before the first step, which changes the colour.
    if (editing_current_color()) last_picked_color = as_painted(*cur_rgb_color);
    const auto step = [&](Point where) {
        // Replaces only the bits this control governs: with the hue mask, 0x40FF8000 and a new hue
        // of 0x90 give 0x90FF8000. A place that gives the same colour again causes no update.
        if (const uint32_t hsv = (*cur_hsv_color & ~bits) | at(inside(control, where)); hsv != *cur_hsv_color)
            drag_color_hsv(hsv);
    };
    step(event.where);
    follow_pointer(control->window(), step);
    // Cleared before the drag is ended, so that a square drawn from then on is undivided again.
    last_picked_color.reset();
    end_color_drag();
    return true;
}

// Shared by ring and strip. Their pictures depend on size alone and so are painted once, and a
// drag in them replaces the hue byte and leaves saturation and value.
template <class Shape>
void add_hue_control(ControlTables& t, std::string_view name) {
    t.pictureDraw(name, [](masked_24_bit_object* control) {
        // It never changes, and is clear until it is painted.
        const auto pixels = PicView(control->picture.get()).all();
        if (std::ranges::all_of(pixels, [](uint32_t pixel) { return pixel >> 24 == 255; }))
            shape_of<Shape>(control).paint(control->picture.get());
    });
    t.pictureHit(name, [](masked_24_bit_object* control, const EventRecord& event) {
        return drag_colour(control, event, 0xFF000000,
                           [&](Point where) { return uint32_t{shape_of<Shape>(control).hue_at(where)} << 24; });
    });
}

void add_wheel(ControlTables& t) {
    add_hue_control<HueRing>(t, "Color Hue Ring");
    t.indicator("Color Hue Ring", [](masked_24_bit_object* ring) {
        place_indicator(ring, shape_of<HueRing>(ring).place_of(edited(24)));
    });

    add_hue_control<HueStrip>(t, "Horizontal Hue Picker");
    t.indicator("Horizontal Hue Picker", [](masked_24_bit_object* control) {
        const auto [width, height] = shape_of<HueStrip>(control);
        // Scales the hue to the longer side: on a strip 200 wide, hue 128 lies at 100 and hue 255
        // at 199, still inside.
        const auto along = static_cast<int16_t>(std::max(width, height) * edited(24) >> 8),
                   across = static_cast<int16_t>(std::min(width, height) / 2);
        // Point takes the vertical coordinate first, so a horizontal strip has `along` second.
        place_indicator(control, width > height ? Point{across, along} : Point{along, across});
    });

    t.pictureDraw("Color Triangle", [](masked_24_bit_object* control) {
        // Unlike the ring, the triangle's pixels depend on the edited hue, so it is painted at
        // each draw.
        triangle_of(control).paint(control->picture.get(), edited(24));
    });
    t.indicator("Color Triangle", [](masked_24_bit_object* control) {
        place_indicator(control, moved(triangle_of(control).place_of(edited(16), edited(8)), ColourTriangle::kReach));
    });
    t.pictureHit("Color Triangle", [](masked_24_bit_object* control, const EventRecord& event) {
        // shade_at gives saturation above value in sixteen bits; shifted by eight they fall into
        // the middle bytes, so 0xFF80 becomes 0x00FF8000 and the hue is kept.
        return drag_colour(control, event, 0x00FFFF00, [&](Point where) {
            return uint32_t{triangle_of(control).shade_at(moved(where, -ColourTriangle::kReach))} << 8;
        });
    });
}

// --- The squares

// Variations of a colour as the brush would make them; strokes don't notice that chance was asked.
class Variations {
public:
    Variations() { get_color_modify_proc(&modify); }
    ~Variations() {
        seed = saved_seed;
        random_going = was_going;
    }

    // The brush's procedure is asked first whether it is active and whether it works in HSV, then
    // changes the colour in place. If it declines, the original is returned, not one that has been
    // to HSV and back.
    uint32_t around(uint32_t rgb) const {
        if (!modify || !modify(kIsActive, nullptr, nullptr)) return rgb;
        const bool in_hsv = modify(kWorksInHsv, nullptr, nullptr);
        uint32_t colour = in_hsv ? rgb2hsv(rgb) : rgb;
        return !modify(kModifyColor, nullptr, &colour) ? rgb : in_hsv ? hsv2rgb(colour) : colour;
    }

private:
    // These initialisers run before the constructor's body, so the state of chance is saved before
    // the procedure is fetched.
    ColorModifyProc modify = nullptr;
    int32_t saved_seed = seed;
    bool was_going = random_going;
};

// Draws the four kinds of square: `current` picks the main or the background colour, `varies` adds
// the brush's variations to each pixel, and `framed` allows the frame and with it the divided
// square.
struct Square {
    bool current, varies, framed;

    void operator()(Handle pic, const Rect&, int16_t pass) const {
        constexpr int kLowestFramed = 20;
        const PicView view(pic);
        if (pass != DrawPass::Offscreen || !view) return;
        // The frame is 2 pixels wide on the square being edited and 1 on the other. Squares less
        // than 20 pixels high have none.
        const int frame = !framed || view.height < kLowestFramed ? 0 : current == editing_current_color() ? 2 : 1;
        const uint32_t colour = current ? pBSR->color : pBSR->bkg_color;
        const uint32_t right_half = current && frame ? last_picked_color.value_or(colour) : colour;
        const Variations variations;
        // Paint from the mixer is shown only between drags; during one, the colour being dragged
        // has to be seen.
        const bool mixed = varies && !last_picked_color && ChargeWellFromMixer() && brush_uses(BrushUse::MixedColors);
        const auto taken_up = [&view](int h, int v) {
            // Maps a pixel to a place in the well from -1 up to 1: in a width of 40, pixel 0 gives
            // -1 and pixel 20 gives 0.
            const auto across = [](int place, int size) {
                return 2 * static_cast<float>(place) / static_cast<float>(size) - 1;
            };
            return gPixelBlend(MixerWellColor(across(h, view.width), across(v, view.height)), 0xFFFFFF);
        };
        // The loop below skips the frame, which therefore keeps this black.
        std::ranges::fill(view.all(), 0);
        for (int v = frame; v < view.height - frame; ++v)
            for (int h = frame; h < view.width - frame; ++h) {
                const uint32_t plain = h < view.width / 2 ? colour : right_half;
                const uint32_t base = mixed ? taken_up(h, v) : plain;
                // Variation comes before the conversion to gray, so that varied colours are gray
                // too. The mask keeps the top byte zero, which is opaque.
                view.row(v)[h] = as_painted(varies ? variations.around(base) : base) & 0xFFFFFF;
            }
        // Comes last, since the engine is to see the finished pixels. It may work in place, and
        // without a preview the pixels stay as they are.
        if (prefs.color_management)
            GetUmbraneCMM()->MatchPixelsPreview(view.pixels, view.pixels, view.width * view.height);
    }
};

void color_dblclick(bool current) {
    const uint32_t rgb = current ? fore_rgb_color : back_rgb_color;
    uint32_t chosen = rgb;
    // `menus` lives only as long as this statement, so the modal state has ended before the colour
    // is set.
    if (const ModalMenus menus; !choose_local_color(rgb, chosen, nullptr)) return;
    // set_color_rgb isn't told which of the two colours is meant, so the choice is made first.
    edit_color(current);
    set_color_rgb(chosen, true);
}

// `category` names the drawing of the square and `function` its clicks: one click makes its colour
// the edited one, a double click opens the dialog.
void add_square(ControlTables& t, std::string_view category, std::string_view function, bool current) {
    t.compute(category, Square{current, current, true});
    t.programHit(
        function,
        [current](rect_program_object*, const EventRecord&) {
            constexpr int16_t kBackground = 413;
            if (editing_current_color() != current) edit_color(current);
            if (!current) show_hint_once(kBackground);
            return true;
        },
        [current] { color_dblclick(current); });
}

struct ColorClickResponder : Tessary::Umbrane::Framework::EventResponder {
    using EventResponder::EventResponder;
    void onClick(const Tessary::Umbrane::Framework::Object*) override { color_dblclick(true); }
} color_click(Tessary::Umbrane::Framework::EventResponderNames::kCurrentColorClickEvent);

// --- The sliders

void add_channel(ControlTables& t, std::string_view function, Fixed* value, void (*set)(Fixed)) {
    // The slider reads the channel through the pointer when it is updated, while changes go
    // through `set`, followed by rgb_respond for the colour as a whole.
    t.slider(function, rgb_dragged, [value](slider* s) { s->value = value; });
    t.fixed(function, [set](Fixed now) {
        set(now);
        rgb_respond();
    });
}

} // namespace

void add_colour_picker_controls(ControlTables& t) {
    add_wheel(t);
    add_square(t, "Current Color", "Set Current Color", true);
    add_square(t, "Background Color", "Set Background Color", false);
    // Neither of these has a frame, so they show no earlier colour during a drag.
    t.compute("Flat Color", Square{true, false, false});
    t.compute("Variable Color", Square{true, true, false});
    t.pictureHit("Swap Colors", [](masked_24_bit_object*, const EventRecord&) { return swap_colors(), true; });
    t.programHit("Show Color Palette", [](rect_program_object*, const EventRecord&) { return true; });
    t.programHit("Toggle HSV RGB Square", [](rect_program_object*, const EventRecord& event) {
        return hsv_square_hit(event.modifiers & shiftKey), true;
    });

    add_channel(t, "Set Red", &red_fixed, set_red_fixed);
    add_channel(t, "Set Green", &green_fixed, set_green_fixed);
    add_channel(t, "Set Blue", &blue_fixed, set_blue_fixed);
    t.onOff("Toggle Printable Colors Only", use_printable_color_changeproc);
    t.atStart([] {
        for (const int16_t category : {UpdateCategory::CurrentColor, UpdateCategory::CurrentColor2})
            update_void_dispatcher(category, false);
    });
}
