/*
 * Holds separate helpers for the look of dialogs. The label and number fonts come from the string
 * list kFontNames, read once on first use and then kept; the keyboard pair goes around the editing
 * of a number field; the poof, the gradient and the window picture each do their whole work in one
 * call. The gradient turns its colour into hue, saturation and brightness, shifts these for both
 * ends, and turns them back for the shading.
 */
#include "Source/Fonts/InterfaceFonts.h"

#include <algorithm>
#include <cmath>

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/Controls.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Text/Fonts.h"
#include "Platform/Windows/Windows.h"

namespace {

constexpr int16_t kFontNames = 16031; // as the translation has them
constexpr int16_t kGeneva = 3, kMonaco = 4, kUsualSize = 9;

struct SmallFont {
    int16_t font = 0;
    int16_t size = 0;
};

// Matching is exact, case included; an unknown or empty name gives the family in otherwise.
int16_t NamedFont(std::string_view name, int16_t otherwise) {
    constexpr std::pair<std::string_view, int16_t> fonts[] = {
        {"applFont", 1}, {"systemFont", 0}, {"geneva", kGeneva}, {"monaco", kMonaco},
        {"times", 20},   {"helvetica", 21}, {"symbol", 23}};
    const auto* found = std::ranges::find(fonts, name, &std::pair<std::string_view, int16_t>::first);
    return found == std::end(fonts) ? otherwise : found->second;
}

// A missing, zero or negative size falls back to kUsualSize.
int16_t SizeAt(int16_t entry) {
    Str255 text = {};
    int32_t size = 0;
    GetIndString(text, kFontNames, entry);
    if (text[0]) StringToNum(text, &size);
    return size > 0 ? static_cast<int16_t>(size) : kUsualSize;
}

const SmallFont& LabelFont() {
    static const SmallFont font = [] {
        Str255 name = {};
        GetIndString(name, kFontNames, 1);
        return SmallFont{NamedFont(TextOf(name), kGeneva), SizeAt(2)};
    }();
    return font;
}

// Any installed font can be named for numbers.
const SmallFont& NumericFont() {
    static const SmallFont font = [] {
        Str255 name = {};
        int16_t family = 0;
        GetIndString(name, kFontNames, 10);
        if (name[0]) GetFNum(name, &family);
        // GetFNum gives 0 for a name that is not installed, and also for the system font; both go
        // on to the fixed names, where systemFont is 0 and anything unknown becomes Monaco.
        return SmallFont{family ? family : NamedFont(TextOf(name), kMonaco), SizeAt(11)};
    }();
    return font;
}

void Use(const SmallFont& font) {
    TextFont(font.font);
    TextSize(font.size);
}

struct Shade {
    float hue = 0, saturation = 0, brightness = 0;
};

// Hue counts sixths of the circle, from 0 up to 6: red 0, green 2, blue 4. (0.2, 0.4, 0.8) has
// range 0.6 and gives hue 3.67, saturation 0.75, brightness 0.8. Greys get hue 0 and black
// saturation 0, which avoids dividing by zero.
Shade ShadeOf(float red, float green, float blue) {
    const float most = std::max({red, green, blue}), range = most - std::min({red, green, blue});
    float hue = 0;
    if (range > 0)
        hue = most == red     ? std::fmod((green - blue) / range + 6, 6.0f)
              : most == green ? (blue - red) / range + 2
                              : (red - green) / range + 4;
    return {hue, most > 0 ? range / most : 0, most};
}

// The inverse of ShadeOf. For hue 0 with full saturation and brightness, k is 5, 3 and 1, the
// clamped values are 0, 1 and 1, and the result is pure red.
std::array<CGFloat, 3> ColorOf(const Shade& shade) {
    const auto channel = [&](float n) {
        const float k = std::fmod(n + shade.hue, 6.0f);
        return shade.brightness * (1 - shade.saturation * std::clamp(std::min(k, 4 - k), 0.0f, 1.0f));
    };
    return {channel(5), channel(3), channel(1)};
}

struct Gradient {
    std::array<CGFloat, 3> lower, upper;

    static void Evaluate(void* info, const CGFloat* in, CGFloat* out) {
        const auto& ends = *static_cast<const Gradient*>(info);
        for (int i = 0; i < 3; ++i)
            out[i] = std::lerp(ends.lower[i], ends.upper[i], *in);
        out[3] = 1;
    }
};

// The cloud grows and thins out; stage runs from 0 to 1.
void DrawCloud(CGContextRef context, float size, float stage) {
    constexpr int kPuffs = 7;
    // Even at stage 1 reach and puff add up to 0.36 of size, so the cloud stays inside its square.
    const float reach = size * (0.12f + 0.16f * stage), puff = size * (0.2f - 0.12f * stage);
    CGContextSetRGBFillColor(context, 0.86f, 0.86f, 0.88f, 0.85f * (1 - stage));
    for (int i = 0; i < kPuffs; ++i) {
        const float turn = 6.2832f * static_cast<float>(i) / kPuffs + stage;
        const float x = size / 2 + reach * std::cos(turn), y = size / 2 + reach * std::sin(turn);
        CGContextFillEllipseInRect(context, CGRectMake(x - puff, y - puff, 2 * puff, 2 * puff));
    }
}

} // namespace

void set_9pt_label_font() { Use(LabelFont()); }
int16_t get_numeric_font() { return NumericFont().font; }
int16_t get_numeric_font_size() { return NumericFont().size; }

bool SetRomanKeyScript(int16_t& previous) {
    const auto current = static_cast<int16_t>(GetScriptManagerVariable(smKeyScript));
    if (current == smRoman) return false;
    KeyScript(smRoman);
    previous = current;
    return true;
}

// Acts only while Roman is still on, so a keyboard chosen in the meantime stays.
void SetPreviousKeyScript(int16_t script) {
    if (script != smRoman && GetScriptManagerVariable(smKeyScript) == smRoman) KeyScript(script);
}

bool ShowPoof(Point where, int16_t size) {
    constexpr int16_t kUsual = 64;
    constexpr int kFrames = 5;
    constexpr uint32_t kTicksEach = 4;
    const int16_t side = size > 0 ? std::min(size, kUsual) : kUsual;
    Rect place{0, 0, side, side};
    OffsetRect(&place, where.h - side / 2, where.v - side / 2);
    WindowRef window = nullptr;
    if (CreateNewWindow(kOverlayWindowClass, kWindowIgnoreClicksAttribute, &place, &window) != noErr) return false;
    ShowWindow(window);
    // Five frames of four ticks block the caller for about a third of a second. A failed context
    // ends the show early but still reaches DisposeWindow.
    for (int i = 0; i < kFrames; ++i) {
        CGContextRef context = nullptr;
        if (QDBeginCGContext(GetWindowPort(window), &context) != noErr) break;
        // The puffs are translucent and would pile up on the last frame.
        CGContextClearRect(context, CGRectMake(0, 0, side, side));
        DrawCloud(context, side, static_cast<float>(i) / kFrames);
        QDEndCGContext(GetWindowPort(window), &context);
        Delay(kTicksEach, nullptr);
    }
    DisposeWindow(window);
    return true;
}

void DrawGradientInRect(CGContextRef context, float red, float green, float blue, const CGRect& area) {
    const Shade shade = ShadeOf(red, green, blue);
    const Shade upper{shade.hue, std::max(shade.saturation - 0.12f, 0.0f), std::min(shade.brightness + 0.3f, 1.0f)};
    // Near-grey colours lose their saturation at the bottom instead of gaining 0.12, which would
    // tint them: a grey of 0.5 runs from 0.455 up to 0.8.
    const Shade lower{shade.hue, shade.saturation > 0.04f ? std::min(shade.saturation + 0.12f, 1.0f) : 0,
                      std::max(shade.brightness - 0.045f, 0.0f)};
    Gradient ends{ColorOf(lower), ColorOf(upper)};

    constexpr CGFloat kUnit[8] = {0, 1, 0, 1, 0, 1, 0, 1};
    const CGFunctionCallbacks callbacks{0, Gradient::Evaluate, nullptr};
    // The function keeps only the address of ends, which must therefore live until the shading is
    // drawn.
    const CGFunctionRef function = CGFunctionCreate(&ends, 1, kUnit, 4, kUnit, &callbacks);
    const CGPoint bottom{0, area.origin.y}, top{0, area.origin.y + area.size.height};
    const CGShadingRef shading = CGShadingCreateAxial(nullptr, bottom, top, function, false, false);
    CGContextSaveGState(context);
    CGContextClipToRect(context, area);
    CGContextDrawShading(context, shading);
    CGContextRestoreGState(context);
    CGShadingRelease(shading);
    CGFunctionRelease(function);
}

CGImageRef NSWindowGetCGImageRef(WindowRef window) {
    DrawControls(window);
    const PixMapHandle map = GetPortPixMap(GetWindowPort(window));
    const auto width = static_cast<size_t>(RectWidthOf((*map)->bounds)),
               height = static_cast<size_t>(RectHeightOf((*map)->bounds));
    const auto* first = reinterpret_cast<const uint32_t*>(GetPixBaseAddr(map));
    // Rows can be wider than the picture, so whole rows are copied and their length is handed on.
    const size_t rowWords = static_cast<size_t>(GetPixRowBytes(map)) / sizeof *first;
    std::vector<uint32_t> opaque(first, first + rowWords * height);
    for (uint32_t& pixel : opaque)
        pixel |= 0xFF000000;
    return CGImageFromPixels(opaque.data(), width, height, rowWords);
}
