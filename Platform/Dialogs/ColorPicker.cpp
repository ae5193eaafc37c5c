/*
 * Lets the user choose a colour in a modal dialog that holds one value of hue, saturation and
 * brightness. The square and the strip write into that value directly through a reference, while
 * the number and code fields reach it through readField. Either way show() follows, which rewrites
 * the fields and redraws the controls, so that all of them agree. The loop in run() ends with
 * Choose, Cancel or the loss of the dialog. GetColor hands the result out after Choose alone.
 */
#include "Platform/Dialogs/ColorPicker.h"

#include "Platform/Basics/Text.h"
#include "Platform/Controls/ControlRecord.h"
#include "Platform/Dialogs/DialogItems.h"
#include "Platform/Drawing/CoreGraphics.h"
#include "Platform/Events/Keys.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

constexpr int kSquare = 200;
constexpr int kHueWidth = 18;
constexpr int kMargin = 16;
constexpr int kGap = 8;
constexpr int16_t kMovableDialogProc = 5;

struct Hsv {
    float hue = 0, saturation = 0, value = 0; // 0 to 1
};

// The hue counts in sixths of the circle from red, then is scaled to 0 to 1. For 0xFF8000 red is
// the largest, so (0.502 - 0) / 1 = 0.502, and a sixth of that is 0.084. Greys have no hue and get
// 0, black also a saturation of 0 without dividing by it.
Hsv hsvOf(uint32_t rgb) {
    const float r = (rgb >> 16 & 255) / 255.0f, g = (rgb >> 8 & 255) / 255.0f, b = (rgb & 255) / 255.0f;
    const float most = std::max({r, g, b}), range = most - std::min({r, g, b});
    Hsv colour{0, most > 0 ? range / most : 0, most};
    if (range <= 0) return colour;
    float hue = most == r ? (g - b) / range : most == g ? 2 + (b - r) / range : 4 + (r - g) / range;
    // Reds that lean to blue come out below zero: 0xFF0080 gives -0.502, which becomes 5.498 and
    // then 0.916.
    if (hue < 0) hue += 6;
    colour.hue = hue / 6;
    return colour;
}

// Each channel is the same curve, shifted along the hue circle. For hue 0 and full saturation, red
// has k = 5, so the clamped part is 0 and it stays full; green has k = 3 and blue k = 1, both give
// 1 and drop to 0. The colour must lie within 0 to 1, or one channel would spill into the next.
// The top byte stays 0.
uint32_t rgbOf(const Hsv& colour) {
    const auto channel = [&](float shift) {
        const float k = std::fmod(shift + colour.hue * 6, 6.0f);
        const float part = colour.value * (1 - colour.saturation * std::clamp(std::min(k, 4 - k), 0.0f, 1.0f));
        return static_cast<uint32_t>(part * 255 + 0.5f);
    };
    return channel(5) << 16 | channel(3) << 8 | channel(1);
}

// Where the colour lies in a square of saturation and value, and on a strip of hues.
struct ColourField : Control {
    // Keeps a reference to the edited colour, which must outlive the control.
    ColourField(WindowRef owner, const Rect& place, Hsv& edited, bool hues)
        : Control(owner, place), colour(edited), isHue(hues) {}
    void draw() override {
        const PortGuard port(GetWindowPort(window));
        std::vector<uint32_t> pixels(static_cast<size_t>(RectWidthOf(bounds)) * RectHeightOf(bounds));
        size_t at = 0;
        for (int v = 0; v < RectHeightOf(bounds); ++v) {
            for (int h = 0; h < RectWidthOf(bounds); ++h) {
                // Samples the middle of each pixel: in a square 200 wide, x runs from 0.0025 to
                // 0.9975.
                const float x = (h + 0.5f) / RectWidthOf(bounds), y = (v + 0.5f) / RectHeightOf(bounds);
                // The strip varies the hue downwards at full saturation and value. The square
                // keeps the hue, with saturation growing to the right and value falling downwards.
                // rgbOf leaves the top byte empty, so it is filled here.
                pixels[at++] = 0xFF000000 | rgbOf(isHue ? Hsv{y, 1, 1} : Hsv{colour.hue, x, 1 - y});
            }
        }
        CGImageRef image =
            CGImageFromPixels(pixels.data(), RectWidthOf(bounds), RectHeightOf(bounds), RectWidthOf(bounds));
        DrawImageInWindow(window, bounds, image, false);
        CGImageRelease(image);
        Rect mark;
        if (isHue) {
            // A hue of 0.5 on a strip 200 high puts the mark 100 below the top, five pixels high
            // from 98 up to 103.
            const int y = bounds.top + static_cast<int>(colour.hue * RectHeightOf(bounds));
            SetRect(&mark, bounds.left, y - 2, bounds.right, y + 3);
        } else {
            const int x = bounds.left + static_cast<int>(colour.saturation * RectWidthOf(bounds));
            const int y = bounds.top + static_cast<int>((1 - colour.value) * RectHeightOf(bounds));
            SetRect(&mark, x - 5, y - 5, x + 6, y + 6);
        }
        const ClipGuard clip;
        // At an edge the mark reaches beyond the field, for example at full saturation, where its
        // centre is on the right edge. Clipping to the bounds keeps it off the neighbours.
        Region inside = GetWindowPort(window)->clip & Region(bounds);
        SetClip(&inside);
        Look::outline(mark, isHue ? 1 : 5.5f, 2, 0x000000);
        // White goes over the black, so that the mark shows on light and dark colours alike.
        Look::outline(mark, isHue ? 1 : 5.5f, 1, 0xFFFFFF);
        if (state().focus) Look::focusRing(bounds, 0);
    }
    bool showsGround() const override { return false; }
    // Takes a position as fractions from the left and the top. Clamping lets a drag that leaves
    // the field go on along its edge. `changed` must be filled before this runs, since an empty
    // std::function throws when called.
    void set(float x, float y) {
        x = std::clamp(x, 0.0f, 1.0f), y = std::clamp(y, 0.0f, 1.0f);
        if (isHue) {
            // A hue of 1 would be the same red as 0 but place the mark below the strip; 0.9999 of
            // 200 still falls on row 199.
            colour.hue = std::min(y, 0.9999f);
        } else {
            colour.saturation = x, colour.value = 1 - y;
        }
        changed();
    }
    ControlPartCode track(Point where, ControlPartCode part, EventModifiers, ControlActionUPP) override {
        // The point of the press counts before any movement does, so a plain click also sets the
        // colour.
        do {
            set(float(where.h - bounds.left) / RectWidthOf(bounds), float(where.v - bounds.top) / RectHeightOf(bounds));
        } while (FollowPress(window, &where));
        return part;
    }
    bool takesFocus() const override { return true; }
    ControlPartCode key(const EventRecord& event) override {
        const int character = static_cast<int>(event.message & charCodeMask);
        // 28 to 31 are the arrow keys. Other keys are reported as unused.
        if (character < 28 || character > 31) return kControlNoPart;
        const float step = event.modifiers & shiftKey ? 0.1f : 0.01f;
        const float dx = character == kLeftCharacter ? -step : character == kRightCharacter ? step : 0;
        const float dy = character == kUpCharacter ? -step : character == kDownCharacter ? step : 0;
        // set() measures from the top, so the value is turned over: at 0.5, the up key gives y =
        // 0.49 and a value of 0.51. On the strip, right acts like down and left like up, and the
        // hue stops at the ends instead of going round.
        isHue ? set(0, colour.hue + dy + dx) : set(colour.saturation + dx, 1 - colour.value + dy);
        return kControlButtonPart;
    }
    Hsv& colour;
    bool isHue;
    std::function<void()> changed;
};

struct Sample : Control {
    // The earlier colour is copied, the present one is referred to, so a redraw shows each change.
    Sample(WindowRef owner, const Rect& place, const uint32_t& before, const Hsv& now)
        : Control(owner, place), old(before), colour(now) {}
    void draw() override {
        Look::roundRect(bounds, 3, old, Look::colours().line);
        // The earlier colour fills the whole box first; the present one then covers the right
        // half.
        Rect right = bounds;
        right.left = static_cast<int16_t>((bounds.left + bounds.right) / 2);
        Look::roundRect(right, 3, rgbOf(colour), Look::colours().line);
    }
    ControlPartCode partAt(Point) const override { return kControlNoPart; }
    uint32_t old;
    const Hsv& colour;
};

// Item numbers start at 1 and must match the order of the list built in Picker. The four fields
// must stay consecutive, because show(), run() and readField() count through them.
enum Item : DialogItemIndex { kChoose = 1, kCancel, kRed, kGreen, kBlue, kCode, kFirstLabel };

class Picker {
public:
    // Lays the parts out from left to right: strip at 228, labels at 258, fields at 310, which
    // makes the width 398. If the list or the dialog can't be made, dialog_ stays null and run()
    // returns false.
    Picker(Point where, const std::string& prompt, uint32_t start) : colour_(hsvOf(start)) {
        constexpr int kTop = 4, kFieldWidth = 72;
        const int strip = kMargin + kSquare + 12, labels = strip + kHueWidth + 12, fields = labels + 44 + kGap;
        const int width = fields + kFieldWidth + kMargin,
                  height = kTop + kSquare + 16 + Look::kDialogControlHeight + kMargin;
        std::vector<ItemSource> items(kFirstLabel - 1);
        const int buttons = kTop + kSquare + 16;
        items[kChoose - 1] = {kButtonDialogItem, BoxAt(width - kMargin - 80, buttons, 80, Look::kDialogControlHeight),
                              "Choose"};
        items[kCancel - 1] = {kButtonDialogItem, BoxAt(width - kMargin - 168, buttons, 80, Look::kDialogControlHeight),
                              "Cancel"};
        static constexpr const char* names[] = {"Red", "Green", "Blue", "Hex"};
        for (int i = 0; i < 4; ++i) {
            const int top = kTop + 56 + i * 32;
            items[kRed - 1 + i] = {
                kEditTextDialogItem, BoxAt(fields, top, kFieldWidth, Look::kDialogControlHeight), {}};
            // Labels are appended behind the six fixed items, so those keep their numbers. Their
            // gap of 8 to the fields is within what styleLabels accepts.
            items.push_back({kStaticTextDialogItem, BoxAt(labels, top, 44, Look::kDialogControlHeight), names[i]});
        }
        Rect bounds = BoxAt(where.h, where.v, width, height);
        if (where == Point{}) {
            const Rect screen = ScreenBounds();
            // Two fifths of the spare height go above: 280 of 700.
            OffsetRect(&bounds, (RectWidthOf(screen) - width) / 2, (RectHeightOf(screen) - height) * 2 / 5);
        }
        Handle list = MakeItemList(items);
        dialog_ = list ? NewDialog(nullptr, &bounds, PStr(MacRomanFromUTF8(prompt.empty() ? "Colour" : prompt)), false,
                                   kMovableDialogProc, kFirstWindow, false, nullptr, list)
                       : nullptr;
        if (!dialog_) return;
        const WindowRef window = GetDialogWindow(dialog_);
        // These controls are no items of the dialog, so ModalDialog doesn't report them. They call
        // show(0) themselves, and as no field has number 0, every field is rewritten.
        const auto addField = [&](const Rect& place, bool hues) {
            ControlRef control = nullptr;
            MakeControl<ColourField>(&control, window, &place, colour_, hues);
            static_cast<ColourField*>(control)->changed = [this] { show(0); };
            return control;
        };
        const Rect square = BoxAt(kMargin, kTop, kSquare, kSquare), hues = BoxAt(strip, kTop, kHueWidth, kSquare);
        const Rect sample = BoxAt(labels, kTop, width - kMargin - labels, 40);
        square_ = addField(square, false);
        hues_ = addField(hues, true);
        MakeControl<Sample>(&sample_, window, &sample, start, colour_);
        show(0);
        // makeDialog gave the focus to the first edit field; this moves it to the square, where
        // the arrow keys work at once.
        SetKeyboardFocus(window, square_, kControlButtonPart);
    }
    ~Picker() {
        // The controls refer to colour_, so they go while it still exists.
        if (dialog_) DisposeDialog(dialog_);
    }
    // The controls hold the address of this object and of its colour, so it must not be copied.
    Picker(const Picker&) = delete;
    Picker& operator=(const Picker&) = delete;

    bool run() {
        if (!dialog_) return false;
        ShowWindow(GetDialogWindow(dialog_));
        SelectWindow(GetDialogWindow(dialog_));
        DialogItemIndex item = 0;
        while (true) {
            ModalDialog(nullptr, &item);
            if (item == kChoose) {
                // readField ignores a code that is half typed, so it is checked here before the
                // dialog may close. After askForCode none of the tests below match, and the loop
                // goes on.
                if (typedCode()) return true;
                askForCode();
            }
            // ModalDialog leaves 0 when the dialog or the host has gone, which counts as giving
            // up.
            if (item == kCancel || item == 0) return false;
            if (item >= kRed && item <= kCode) readField(item);
        }
    }
    uint32_t colour() const { return rgbOf(colour_); }

private:
    Handle field(DialogItemIndex item) const {
        Handle handle = nullptr;
        GetDialogItem(dialog_, item, nullptr, &handle, nullptr);
        return handle;
    }

    // Everything follows the colour, except the field in which the user types.
    void show(DialogItemIndex typedIn) {
        const uint32_t rgb = colour();
        for (int i = 0; i < 3; ++i) {
            if (kRed + i != typedIn)
                SetDialogItemText(field(static_cast<DialogItemIndex>(kRed + i)),
                                  PStr(std::to_string(rgb >> (16 - 8 * i) & 255)));
        }
        // Just enough for the sign, six digits and the closing zero.
        char code[8];
        std::snprintf(code, sizeof code, "#%06X", static_cast<unsigned>(rgb));
        if (typedIn != kCode) SetDialogItemText(field(kCode), PStr(code));
        for (ControlRef control : {square_, hues_, sample_})
            control->refresh();
    }

    std::optional<uint32_t> typedCode() const {
        Str255 text;
        GetDialogItemText(field(kCode), text);
        std::string digits(TextOf(text));
        std::erase_if(digits, [](char c) { return c == '#' || c == ' '; }); // pasted, it may have more of them
        // After this test stoul gets six hexadecimal digits and can't throw. "# FF 80 00" passes
        // as FF8000, "#12AB" doesn't.
        if (digits.size() != 6 || digits.find_first_not_of("0123456789abcdefABCDEF") != digits.npos) return {};
        return static_cast<uint32_t>(std::stoul(digits, nullptr, 16));
    }

    // What was typed is no colour: the field shows the one that holds, and waits for another.
    void askForCode() {
        SysBeep(1);
        show(0);
        // Selected after show() has replaced the text, so that the next typing overwrites the
        // whole code.
        SelectDialogItemText(dialog_, kCode, 0, INT16_MAX);
    }

    void readField(DialogItemIndex item) {
        uint32_t rgb = colour();
        if (item == kCode) {
            const std::optional<uint32_t> code = typedCode();
            if (!code) return;
            rgb = *code;
        } else {
            Str255 text;
            GetDialogItemText(field(item), text);
            int32_t number = 0;
            StringToNum(text, &number);
            const int shift = 16 - 8 * (item - kRed);
            // Replaces one byte and keeps the others: 300 typed for green in 0x102030 is held to
            // 255 and gives 0x10FF30.
            rgb = (rgb & ~(255u << shift)) | static_cast<uint32_t>(std::clamp(number, 0, 255)) << shift;
        }
        const float hue = colour_.hue;
        colour_ = hsvOf(rgb);
        // A grey has no hue of its own and hsvOf reports 0. Keeping the former hue stops the
        // square and the strip from jumping to red.
        if (colour_.saturation == 0) colour_.hue = hue;
        show(item);
    }

    Hsv colour_;
    DialogRef dialog_ = nullptr;
    ControlRef square_ = nullptr, hues_ = nullptr, sample_ = nullptr;
};

} // namespace

bool GetColor(Point where, ConstStr255Param prompt, const RGBColor* start, RGBColor* chosen) {
    const PortGuard port;
    // The start colour is read before `chosen` is written, so both may point to the same variable.
    const uint32_t first = Look::packed(*start);
    Picker picker(where, UTF8FromPascal(prompt), first);
    if (!picker.run()) return false;
    *chosen = Look::rgb(picker.colour());
    return true;
}
