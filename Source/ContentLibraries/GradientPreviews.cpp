/*
 * Draws gradients by looking up each pixel's place in a table of colours from start to end.
 * ramp_square() builds a table for the gradient it is given, while the two compute_ functions
 * share sample_ramp and call test_update_ramp() before they read it. render_square() finds the
 * table entry from the distance or direction to the middle, and leaves linear gradients to
 * render_linear(). Only the compute_ functions match the finished pixels to the screen.
 */
#include "Source/ContentLibraries/GradientPreviews.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "Source/Colour/ColourManagement.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/Program/Preferences.h"

namespace {

constexpr int kSide = kPreviewSquareSide, kHalf = kSide / 2;

struct Laying {
    int16_t type;
    Fixed angle, spirality;
};

// The entry of the table for a distance from the middle: the last one in the corners.
int entry_away(int dx, int dy) {
    static const int32_t scale = Truncate(1.0 * kFixedOne / FixedVectorLength(kFixedOne, kFixedOne) * kFixedOne) >> 1;
    return isqrt((dx * dx + dy * dy) << 16) * scale >> 16;
}

void render_linear(std::span<uint32_t> pixels, const uint32_t* table, Fixed angle) {
    const int height = static_cast<int>(pixels.size()) / kSide;
    const Fract across = FracCos(angle), down = -FracSin(angle);
    const Fixed a = across >> 8, b = down >> (height == kSide ? 8 : 9);
    // The corners of the picture are projected on the gradient's direction; the lowest and highest
    // give its extent, so the colours just span the picture at any angle. A picture of half height
    // counts its rows for half as much.
    const auto [low, high] = std::minmax({0, a, b, a + b});
    const double length = high - low, scale = std::trunc(kFixedOne / length * kFractOne);
    // A whole gradient is 1 << 30, and shifting by 18 makes that 4096 entries. At angle 0 a column
    // adds 1 << 24, or 64 entries, so the 64 columns show entries 0 to 4032. The clamp catches
    // what rounding carries past either end.
    const int32_t per_column = Truncate(across * scale / kFractOne), per_row = Truncate(down * scale / kFractOne);
    const int32_t start = Truncate(-low / length * kFractOne);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < kSide; ++x)
            pixels[static_cast<size_t>(y * kSide + x)] =
                table[std::clamp((start + y * per_row + x * per_column) >> 18, 0, kRampEnd)];
}

void render_square(std::span<uint32_t> pixels, const uint32_t* table, const Laying& how) {
    if (how.type == RampType::Linear) return render_linear(pixels, table, how.angle);
    const int height = static_cast<int>(pixels.size()) / kSide;
    const uint16_t turn = turn_fraction(how.angle);
    uint32_t* pixel = pixels.data();
    for (int dy = -height / 2; dy < height / 2; ++dy)
        for (int dx = -kHalf; dx < kHalf; ++dx) {
            const int away = entry_away(dx, dy);
            // The distance becomes a fraction of a turn, nearly 1 in the corner, and is multiplied
            // by the spirality. The cast to 16 bits on the next line drops whole turns, so several
            // of them simply wrap.
            const int twist = how.type == RampType::Spiral ? FixedProduct(away << 4, how.spirality) : 0;
            const auto around = static_cast<uint16_t>(frac_atan2(dy, dx) + turn + twist);
            *pixel++ = table[how.type == RampType::Radial ? away : around >> 4];
        }
}

void match_for_screen(std::span<uint32_t> pixels) {
    if (prefs.color_management)
        GetUmbraneCMM()->MatchPixelsPreview(pixels.data(), pixels.data(), static_cast<int>(pixels.size()));
}

} // namespace

// The gradient is taken by value so that a two-point one can get the present colours without
// changing the caller's. A spirality of 0 is drawn as one turn, since a spiral without twist would
// look like a circular gradient.
OwnedHandle ramp_square(ramp_record ramp) {
    if (ramp.two_point) ramp.colors = {back_rgb_color, fore_rgb_color};
    OwnedHandle pic(make_new_pic(kSide, kSide));
    if (pic)
        render_square(PicView(pic.get()).all(), ramp_table(ramp).data(),
                      {ramp.type, ramp.angle, ramp.spirality ? ramp.spirality : kFixedOne});
    return pic;
}

void compute_grad_square(Handle pic, const Rect&, int16_t message) {
    if (message != kComputePixels) return;
    const Rect frame = PicView(pic).bounds();
    if (frame.right != kSide || (frame.bottom != kSide && frame.bottom != kHalf)) return;
    test_update_ramp();
    render_square(PicView(pic).all(), sample_ramp, {ramp_type_index, ramp_angle, ramp_spirality});
    match_for_screen(PicView(pic).all());
}

void compute_linear_grad(Handle pic, const Rect&, int16_t message) {
    if (message != kComputePixels) return;
    test_update_ramp();
    const std::span<uint32_t> pixels = PicView(pic).all();
    const auto width = static_cast<size_t>(PicView(pic).bounds().right);
    // Every row is alike: the column alone picks the entry. In a bar 100 wide, column 50 shows
    // entry 2048 and column 99 entry 4055.
    for (size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = sample_ramp[i % width * kRampEnd / width];
    match_for_screen(pixels);
}
