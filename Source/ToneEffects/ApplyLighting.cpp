// Shines spot lights on the picture.
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Events/CarbonEvents.h"
#include "Platform/Look/Look.h"
#include "RIPLib/Source/Combine/ColourModels.h"
#include "Source/Colour/ColourPicker.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Fonts/TextDrawing.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shell/EventLoop.h"
#include "Source/ToneEffects/EffectDialog.h"
#include "Source/ToneEffects/Lights.h"

#include <numbers>

namespace {

// Shared by the dialog, which edits it, compute_lighting, which shades from it, and rec_lighting,
// which writes it out. Exposure and ambient light stay after the run.
lighting current;    // its lights are there only while the effect runs
size_t cl_index = 0; // the style that was chosen last

struct token_head {
    float exposure, ambient[3];
    int16_t count;
};
constexpr token_field number(const char* keyword, size_t offset, double least, double most, int16_t label) {
    return {keyword, kFloatField, offset, least, most, {label, least < most ? list_row::kSlider : list_row::kPlain},
            false,   "%5.2f"};
}
using L = lighting_record;
constexpr token_field kHead[] = {number("exposure", offsetof(token_head, exposure), 0, 2, 191),
                                 number("ambient red", offsetof(token_head, ambient[0]), 0, 1, 192),
                                 number("green", offsetof(token_head, ambient[1]), 0, 1, 193),
                                 number("blue", offsetof(token_head, ambient[2]), 0, 1, 194),
                                 {"lights", kShortField, offsetof(token_head, count), 0, 1000, {195}}};
// The limits take in the dialog's sliders, 0.1 to 10 for the distance and 0.01 to pi for the
// spread. Pi as a float rounds up, past its double, and the most for the spread still admits it.
constexpr token_field kLight[] = {number("x", offsetof(L, x), 1, 0, 196),
                                  number("y", offsetof(L, y), 1, 0, 197),
                                  number("dist", offsetof(L, distance), 0.0999, 10, 198),
                                  number("vx", offsetof(L, vx), 1, 0, 199),
                                  number("vy", offsetof(L, vy), 1, 0, 200),
                                  number("vz", offsetof(L, vz), 1, 0, 201),
                                  number("spread", offsetof(L, spread), 0.000999, 3.142592653589793, 202),
                                  number("brightness", offsetof(L, brightness), 0, 2, 203),
                                  {"color", kColourField, offsetof(L, color), 1, 0, {204}}};
constexpr listing_token kForm{token_lighting, kHead, kLight, "  light", "end_lighting"};

void rec_lighting() {
    const auto& [red, green, blue] = current.ambient;
    const token_head head{current.exposure, {red, green, blue}, static_cast<int16_t>(current.lights.size())};
    rec_listing(kForm, &head, current.lights);
}

bool compute_lighting(const EffectPass& pass) {
    LitRectangle lit(current, pass.area);
    return change_rows(pass, {1, 176}, [&](int row, std::span<uint32_t> pixels) { lit.Shade(row, pixels); });
}

// The whole rectangle is shown small, with a mark for the spot of each light and one for where it comes from.
class LightingDialog : public LiveDialog {
public:
    // The order matters: Sample needs the dialog's pane, and ChooseStyle fills current before the
    // sliders are made from it. Opening thus replaces the lights in current by those of the style
    // chosen last, when there are styles.
    explicit LightingDialog(const EffectPass& pass) : LiveDialog(87) {
        if (!Dialog()) return;
        Sample(pass);
        ChooseStyle(cl_index);
        const auto add = [&](int16_t item, double least, double most, int16_t title, SliderReport report,
                             float L::*value) {
            // Light() is asked at each call, so the sliders follow the chosen light; the member
            // pointer is captured by value because the callbacks outlive the call that passed it.
            AddSlider(
                item, least, most, title, report, [=, this] { return Light().*value; },
                [=, this](double v) { Light().*value = static_cast<float>(v); });
        };
        add(kBrightness, 0, 2, 41, f42_report_proc, &L::brightness);
        add(kDistance, 0.1, 10, 42, f42_report_proc, &L::distance);
        add(kSpread, 0.01, std::numbers::pi, 44, degrees_report_proc, &L::spread);
        AddSlider(
            kElevation, std::numbers::pi / 180, std::numbers::pi / 2, 43, degrees_report_proc,
            [this] { return Elevation(); }, [this](double angle) { Aim(angle); });
        AddSlider(kExposure, 0, 2, current.exposure, 46, f42_report_proc);
        AddSlider(kAmbient, 0, 1, 45, f42_report_proc, AmbientLevel, [this](double level) { SetAmbient(level); });
        for (const int16_t item : {kPane, kLightColour, kAmbientColour, kStyles})
            AddHandler(item);
    }

private:
    enum Item : int16_t {
        kPane = 3,
        kBrightness,
        kDistance,
        kElevation,
        kSpread,
        kLightColour,
        kExposure,
        kAmbient,
        kAmbientColour,
        kStyles = 13
    };
    static constexpr int kMargin = 18, kCellHeight = 84, kSpotReach = 3, kAimReach = 2;

    // Without lights the controls set up the next one.
    L& Light() { return chosen_ < current.lights.size() ? current.lights[chosen_] : next_; }
    // vz is the sine of the elevation; a trace above 1 would make asin give NaN, hence the clamp.
    double Elevation() { return std::asin(std::clamp(Light().vz, -1.0f, 1.0f)); }
    static double AmbientLevel() { return std::ranges::max(current.ambient); }

    // The colour gives the proportions and the level their size: 0xFF8000 at 0.5 gives 0.5, 0.251
    // and 0.
    void SetAmbient(double level) {
        for (int c = 0; c < 3; ++c)
            current.ambient[c] = static_cast<float>((ambient_colour_ >> (16 - 8 * c) & 255) * level / 255);
    }
    // Writes a direction of length 1 from the elevation and heading_: heading 0 and 30 degrees
    // give 0.866, 0 and 0.5.
    void Aim(double elevation) {
        Light().vx = static_cast<float>(std::cos(heading_) * std::cos(elevation));
        Light().vy = static_cast<float>(std::sin(heading_) * std::cos(elevation));
        Light().vz = static_cast<float>(std::sin(elevation));
    }
    // A change of the chosen light must pass through here, or Aim would turn the new light to the
    // heading of the old one.
    void light_change(size_t index) {
        chosen_ = index;
        heading_ = std::atan2(Light().vy, Light().vx);
    }

    void ChooseStyle(size_t index) {
        // An index past the end takes the last style, and an empty list gives 0 rather than
        // wrapping below it.
        cl_index = std::min(index, styles_.empty() ? 0 : styles_.size() - 1);
        if (!styles_.empty()) restore_lighting(styles_[cl_index], current);
        ambient_colour_ = 0;
        // Splits the ambient light into its level and a colour whose strongest part is 255: 0.5,
        // 0.25 and 0 become level 0.5 and 0xFF8000. With no ambient light the colour is white, so
        // the slider then raises a neutral one.
        for (const float value : current.ambient)
            ambient_colour_ =
                ambient_colour_ << 8 | (AmbientLevel() > 0 ? RoundHalfUp<uint8_t>(value / AmbientLevel() * 255) : 255);
        light_change(0);
    }

    // Fills source_ with a small copy of the pass's area, row after row, and narrows image_ to
    // where it is shown, centred in the pane. The lesser scale makes both sides fit, and a side is
    // at least one pixel even for a very long, thin picture, so Place may divide by it.
    void Sample(const EffectPass& pass) {
        image_ = ItemArea(Dialog(), kPane);
        InsetRect(&image_, kMargin, kMargin);
        const double scale =
            std::min(double(RectWidthOf(image_)) / pass.width(), double(RectHeightOf(image_)) / pass.height());
        const int width = std::max(1, RoundHalfUp(pass.width() * scale)),
                  height = std::max(1, RoundHalfUp(pass.height() * scale));
        OffsetRect(&image_, (RectWidthOf(image_) - width) / 2, (RectHeightOf(image_) - height) / 2);
        image_.right = static_cast<int16_t>(image_.left + width),
        image_.bottom = static_cast<int16_t>(image_.top + height);
        // Spreads count samples evenly from the first to the last pixel, rounding to the nearest:
        // 10 out of 100 take 0, 11, 22 and so on to 99. A single sample takes the first, which
        // avoids a division by 0.
        const auto place = [](int first, int size, int i, int count) {
            return static_cast<int16_t>(first + (count > 1 ? ((count - 1) / 2 + i * (size - 1)) / (count - 1) : 0));
        };
        std::vector<uint32_t> row(pass.width());
        for (int j = 0; j < height; ++j) {
            const int y = place(pass.area.top, pass.height(), j, height);
            read_wet_combined(pass.target, {false, y, pass.area.left, pass.width()}, row.data());
            for (int i = 0; i < width; ++i) {
                const uint32_t pixel = row[static_cast<size_t>(place(0, pass.width(), i, width))];
                // On a layer the top byte says how much paper shows through; times 257 it fills 16
                // bits, so that 255 becomes 65535, all paper.
                const auto clear = static_cast<uint16_t>(pass.on_layer() ? CPixel(pixel).Top() * 257 : 0);
                source_.push_back(RIP_mix_colors(pixel, pass.doc->paper_color, clear));
            }
        }
    }

    Point SpotOf(const L& light) const {
        return {RoundHalfUp<int16_t>(image_.top + light.y * RectHeightOf(image_)),
                RoundHalfUp<int16_t>(image_.left + light.x * RectWidthOf(image_))};
    }
    // The arm shows the heading alone: it is 16 long whatever the elevation, so 0.3 and 0.4 are
    // scaled by 32 to 10 across and 13 down. A light from straight above has its aim mark on its
    // spot.
    Point AimOf(const L& light) const {
        constexpr float kArm = 16;
        const float length = std::hypot(light.vx, light.vy), scale = length > 0 ? kArm / length : 0;
        const Point spot = SpotOf(light);
        return {RoundHalfUp<int16_t>(spot.v + light.vy * scale), RoundHalfUp<int16_t>(spot.h + light.vx * scale)};
    }
    static Rect Mark(Point middle, int reach) {
        Rect r{0, 0, 1, 1};
        OffsetRect(&r, middle.h, middle.v);
        InsetRect(&r, -reach, -reach);
        return r;
    }

    void DrawMarks(const L& light) const {
        const Point spot = SpotOf(light), aim = AimOf(light);
        // First a black rim, one pixel larger all round, then the colour on top. The pen hangs
        // below and right of its point, so the 3 pixel pen starts one up and left to stay centred.
        for (const int rim : {1, 0}) {
            set_draw_color(rim ? 0 : light.color);
            PenSize(1 + 2 * rim, 1 + 2 * rim);
            MoveTo(spot.h - rim, spot.v - rim);
            LineTo(aim.h - rim, aim.v - rim);
            for (const Rect& mark : {Mark(spot, kSpotReach + rim), Mark(aim, kAimReach + rim)})
                PaintOval(&mark);
        }
    }

    void DrawPane() const {
        const int width = RectWidthOf(image_), height = RectHeightOf(image_);
        // Shade changes the pixels in place, so each drawing starts from the unlit sample; shading
        // the last result would light it twice.
        std::vector<uint32_t> pixels = source_;
        LitRectangle lit(current, {0, 0, static_cast<int16_t>(height), static_cast<int16_t>(width)});
        for (int row = 0; row < height; ++row)
            lit.Shade(row, std::span(pixels).subspan(row * width, width));
        const Rect pane = ItemArea(Dialog(), kPane);
        const ClipGuard clip;
        const PenGuard pen;
        ClipRect(&pane);
        Look::fill(pane, Look::colours().panel);
        draw_pixels(pixels, image_);
        for (const L& light : current.lights)
            DrawMarks(light);
    }

    void DrawStyles() const {
        // Get1NamedResource searches only the current resource file, so the library must be that
        // file during the loop.
        const ResFileScope library(GetLightingRsrcid());
        Rect cell = ItemArea(Dialog(), kStyles);
        Look::fill(cell, Look::colours().field);
        for (size_t i = 0; i < styles_.size(); ++i, cell.top = cell.bottom) {
            cell.bottom = static_cast<int16_t>(cell.top + kCellHeight);
            Look::listRow(cell, i == cl_index, true);
            Rect picture{0, 0, kLightingPictureHeight, kLightingPictureWidth}, label = cell;
            OffsetRect(&picture, cell.left + 3, cell.top + 3);
            Look::fill(picture, Look::colours().control);
            if (const Handle stored = Get1NamedResource('LITP', PStr(styles_[i])))
                DrawPicture(reinterpret_cast<PicHandle>(stored), &picture);
            label.top = picture.bottom;
            Look::text(label, UTF8FromMacRoman(display_string(styles_[i])), Look::panelFont(), Look::colours().text,
                       Look::Align::centre);
        }
    }

    void HandleItem(int16_t item) override {
        // Drawing also comes from within mouse tracking, so the port is set here and not left to
        // the caller.
        const PortGuard port(GetDialogPort(Dialog()));
        if (item == kPane) return DrawPane();
        if (item == kStyles) return DrawStyles();
        draw_swatch(Dialog(), item, item == kLightColour ? Light().color : ambient_colour_);
    }
    void Changed() override {
        for (const int16_t item : {kPane, kLightColour, kAmbientColour, kStyles})
            HandleItem(item);
    }

    // The reverse of SpotOf. Points outside are held to the edge, so a light dragged off the
    // picture stops there: with a width of 200 the most is 199 / 200.
    void Place(L& light, Point where) const {
        const auto share = [](int at, int from, int to) {
            return static_cast<float>(std::clamp(at, from, to - 1) - from) / (to - from);
        };
        light.x = share(where.h, image_.left, image_.right);
        light.y = share(where.v, image_.top, image_.bottom);
    }

    // A spot is moved, the other mark aimed; elsewhere a light is made and aimed.
    bool EditLights(Point where) {
        const auto hits = [&](Point middle, int reach) {
            const Rect mark = Mark(middle, reach + 1);
            return PtInRect(where, &mark);
        };
        const auto hit = std::ranges::find_if(
            current.lights, [&](const L& l) { return hits(SpotOf(l), kSpotReach) || hits(AimOf(l), kAimReach); });
        // The spot goes before the aim mark, so a light from straight above, whose marks coincide,
        // is moved.
        const bool moves = hit != current.lights.end() && hits(SpotOf(*hit), kSpotReach);
        if (hit != current.lights.end()) {
            light_change(hit - current.lights.begin());
        } else if (PtInRect(where, &image_)) {
            // Starts as a copy of the chosen light, or of next_, and so takes over its colour and
            // brightness. Turning it to heading 0 keeps its elevation, as the horizontal length
            // stays the same; light_change(0) then counts on create_light having put it first.
            L made = Light();
            Place(made, where);
            made.vx = std::hypot(made.vx, made.vy), made.vy = 0;
            create_light(current, made);
            light_change(0);
        } else {
            return false;
        }
        Point now = where;
        for (MouseTrackingResult what = 0; what != kMouseTrackingMouseUp;) {
            HandleItem(kPane);
            if (TrackMouseLocation(GetDialogPort(Dialog()), &now, &what) != noErr) break;
            // The exchange stores the new place and returns the old one, so a report without
            // movement changes nothing. A release is handled like a move before the loop ends.
            if (std::exchange(where, now) == now) continue;
            if (moves) {
                Place(Light(), now);
            } else {
                // Only the heading follows the mouse, not its distance from the spot; the
                // elevation is kept and passed back to Aim.
                heading_ = std::atan2(now.v - SpotOf(Light()).v, now.h - SpotOf(Light()).h);
                Aim(Elevation());
            }
        }
        return true;
    }

    bool Hit(int16_t item, const EventRecord& event) override {
        constexpr int16_t kAmbientPrompt = 383, kLightPrompt = 384;
        const Point where = LocalEvent(GetDialogWindow(Dialog()), event).where;
        const auto choose = [](uint32_t& colour, int16_t prompt) {
            return choose_local_color(colour, colour, PStr(message_text(prompt)));
        };
        if (item == kPane) return EditLights(where);
        if (item == kLightColour) return !current.lights.empty() && choose(Light().color, kLightPrompt);
        if (item == kAmbientColour && choose(ambient_colour_, kAmbientPrompt)) SetAmbient(AmbientLevel());
        if (item == kStyles) ChooseStyle((where.v - ItemArea(Dialog(), kStyles).top) / kCellHeight);
        return true;
    }

    bool OnKey(char key, const EventRecord&) override {
        if (!is_delete_key(key) || current.lights.empty()) return false;
        // chosen_ is a valid index here: it comes from a hit, or is 0, and the list is not empty.
        // After the erasure it might not be, so the first light is chosen, or next_ when none is
        // left.
        current.lights.erase(current.lights.begin() + chosen_);
        light_change(0);
        ShowSettings();
        Changed();
        return true;
    }

    const std::vector<std::string> styles_ = lighting_styles();
    Rect image_;
    std::vector<uint32_t> source_;
    size_t chosen_ = 0;
    L next_{.vx = std::cos(0.5f), .vz = std::sin(0.5f)};
    double heading_ = 0; // kept apart: a light from straight above has none
    uint32_t ambient_colour_ = 0xFFFFFF;
};

void do_lighting(bool playback) {
    run_effect({token_lighting, compute_lighting, rec_lighting, ask_with<LightingDialog>}, playback);
    // Cleared only after the run, since the functions given to run_effect read the lights from
    // current.
    current.lights.clear();
}

} // namespace

bool proc_lighting(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    // Both parts are read into locals, the head before the items because it holds their count;
    // current changes only when both succeed and the mode is to play.
    token_head head{};
    std::vector<L> lights;
    if (!handle_head(kForm.token, kHead, &head, mode, channel, cursor) ||
        !handle_items(kForm, &head, head.count, lights, mode, channel, cursor))
        return false;
    if (mode != kPlayMode) return true;
    current = {head.exposure, {head.ambient[0], head.ambient[1], head.ambient[2]}, std::move(lights)};
    do_lighting(true);
    return true;
}

EFFECT_COMMAND(ApplyLighting, do_lighting(false))
