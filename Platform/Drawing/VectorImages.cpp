/*
 * Turns PNG and JPEG data or plain pixels into images, and paints images and gradients into a
 * context. Pixels are stored weighted with alpha, which blending and halving depend on. Both kinds
 * of drawing end in the context's fill, which gets a painter for rows of pixels; the painter takes
 * each pixel centre back through the inverse transform and looks up the colour there. A gradient's
 * function is sampled once, when the shading is made, so the shading does not need it afterwards.
 * Images and functions count their holders, while providers and shadings are deleted by their one
 * release.
 */
#include "Platform/Basics/Files.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Drawing/VectorContext.h"

#include <cstring>

// Holds a copy of the callbacks, so the caller's struct may go away after creation. The info
// pointer must stay good until releaseInfo has run.
struct CGFunction {
    int holders = 1;
    void* info = nullptr;
    CGFunctionCallbacks callbacks;
};
struct CGShading {
    bool radial = false, extendStart = false, extendEnd = false;
    // In the coordinates of the caller; drawing brings pixels back to them instead of moving these
    // points.
    PathPoint start, end;
    // Read for radial shadings alone; axial ones leave them at 0.
    float startRadius = 0, endRadius = 0;
    // Entry i is the colour at i / 255 of the way, so 0 and 255 are the exact ends.
    std::array<uint32_t, 256> colors{}; // weighted
};

// ---- Data

static CGDataProviderRef providerOf(const std::string& path) {
    // The whole file is read here, so a missing file shows as a null provider at once and not
    // later, when the image is made.
    std::vector<uint8_t> bytes;
    return ReadFile(path, &bytes) == noErr ? new CGDataProvider{path, std::move(bytes)} : nullptr;
}

CGDataProviderRef CGDataProviderCreateWithFilename(const char* path) { return providerOf(path); }

// There is no count of holders: one release ends the provider. Images made from it have pixels of
// their own and live on.
void CGDataProviderRelease(CGDataProviderRef provider) { delete provider; }

// ---- Images

static CGImageRef imageOf(const std::optional<ImagePixels>& decoded) {
    // The decoded rows lie close together, so the width serves as the row length too.
    return decoded ? CGImageFromPixels(decoded->pixels.data(), decoded->width, decoded->height, decoded->width)
                   : nullptr;
}

// Takes colours not yet weighted. `rowWords` is the distance between rows in pixels and may be
// larger than the width; the padding is skipped. The new image belongs to the caller, with one
// holder.
CGImageRef CGImageFromPixels(const uint32_t* pixels, size_t width, size_t height, size_t rowWords) {
    auto image = new CGImage;
    image->width = static_cast<int>(width);
    image->height = static_cast<int>(height);
    image->pixels.reserve(width * height);
    // Stays at 0xFF000000 as long as every pixel has alpha 255; a single lower alpha clears a bit
    // for good, and the image then counts as having alpha.
    uint32_t alphas = 0xFF000000;
    for (size_t y = 0; y < height; ++y)
        for (size_t x = 0; x < width; ++x) {
            uint32_t pixel = pixels[y * rowWords + x];
            alphas &= pixel;
            // For example 0x80FF0000, half-covering red, is stored as 0x80800000.
            image->pixels.push_back(Weighted(pixel));
        }
    image->hasAlpha = alphas != 0xFF000000;
    return image;
}

CGImageRef CGImageCreateWithPNGDataProvider(CGDataProviderRef provider, const CGFloat*, bool, int) {
    constexpr uint8_t signature[] = {0x89, 'P', 'N', 'G'};
    // The same decoder serves PNG and JPEG, so the first bytes are compared here to give null for
    // data of another format.
    if (!provider || provider->bytes.size() < 8 || std::memcmp(provider->bytes.data(), signature, 4)) return nullptr;
    return imageOf(DecodeImage(provider->bytes));
}

CGImageRef CGImageCreateWithJPEGDataProvider(CGDataProviderRef provider, const CGFloat*, bool, int) {
    if (!provider || provider->bytes.size() < 4 || provider->bytes[0] != 0xFF || provider->bytes[1] != 0xD8)
        return nullptr;
    return imageOf(DecodeImage(provider->bytes));
}

// Copies the pixels, so later drawing in the context does not change the image. They are weighted
// already and must not go through Weighted again, which would darken translucent colours.
CGImageRef CGBitmapContextCreateImage(CGContextRef context) {
    auto image = new CGImage;
    image->width = RectWidthOf(context->map.bounds);
    image->height = RectHeightOf(context->map.bounds);
    for (int y = 0; y < image->height; ++y) {
        // Rows are found by rowBytes, since a row in memory may be longer than the visible width.
        const auto* row = reinterpret_cast<const uint32_t*>(context->map.baseAddr +
                                                            static_cast<ptrdiff_t>(y) * context->map.rowBytes);
        image->pixels.insert(image->pixels.end(), row, row + image->width);
    }
    return image;
}

// A copy is the same object with one more holder, so it needs a release of its own.
CGImageRef CGImageCreateCopy(CGImageRef image) { return CGImageRetain(image); }
CGImageRef CGImageRetain(CGImageRef image) {
    if (image) ++image->holders;
    return image;
}
void CGImageRelease(CGImageRef image) {
    if (image && --image->holders == 0) delete image;
}
size_t CGImageGetWidth(CGImageRef image) { return image ? image->width : 0; }
size_t CGImageGetHeight(CGImageRef image) { return image ? image->height : 0; }

namespace {

// Blends two weighted colours, share 0 giving a and 256 giving b exactly. Two channels are worked
// on at a time, with 8 free bits above each: 255 * 256 + 128 is still below 65536, so nothing
// spills into the neighbour. The 0x80 in each half rounds: 0 and 255 at share 128 give 128.
uint32_t mix(uint32_t a, uint32_t b, uint32_t share) {
    uint32_t rb = ((a & 0xFF00FF) * (256 - share) + (b & 0xFF00FF) * share + 0x800080) >> 8 & 0xFF00FF;
    uint32_t ag = ((a >> 8 & 0xFF00FF) * (256 - share) + (b >> 8 & 0xFF00FF) * share + 0x800080) & 0xFF00FF00;
    return rb | ag;
}

// Averages pairs of pixels in the directions asked for. Odd sizes round up and the last pixel is
// paired with itself: a width of 5 becomes 3, and the third column is column 4 unchanged. In a
// direction that is not halved both partners are the same pixel, which mix returns as it is.
CGImage halved(const CGImage& image, bool across, bool down) {
    CGImage half;
    half.width = across ? (image.width + 1) / 2 : image.width;
    half.height = down ? (image.height + 1) / 2 : image.height;
    half.pixels.resize(static_cast<size_t>(half.width) * half.height);
    for (int y = 0; y < half.height; ++y) {
        int y0 = down ? 2 * y : y, y1 = down ? std::min(y0 + 1, image.height - 1) : y0;
        const uint32_t* upper = &image.pixels[static_cast<size_t>(y0) * image.width];
        const uint32_t* lower = &image.pixels[static_cast<size_t>(y1) * image.width];
        for (int x = 0; x < half.width; ++x) {
            int x0 = across ? 2 * x : x, x1 = across ? std::min(x0 + 1, image.width - 1) : x0;
            half.pixels[static_cast<size_t>(y) * half.width + x] =
                mix(mix(upper[x0], upper[x1], 128), mix(lower[x0], lower[x1], 128), 128);
        }
    }
    return half;
}

// Colours of an image stretched over the unit square that `place` puts on the pixels, first row at y = 0.
PaintRow stretched(const CGImage& source, const Affine& place, bool nearest, float alpha) {
    // The painter shares this private copy, so it does not depend on the source image living on,
    // and halving leaves the source alone.
    auto image = std::make_shared<CGImage>(source);
    // Lengths in pixels of the sides of the placed square, right for turned images too.
    float across = std::hypot(place.a, place.b), down = std::hypot(place.c, place.d);
    // Blending four neighbours would skip pixels when shrinking by more than half, so the image is
    // halved first. An image 1000 wide drawn 300 wide is halved once, to 500, as 500 is less than
    // 600.
    while (!nearest && (image->width >= 2 * across || image->height >= 2 * down) && image->width * image->height > 1) {
        bool x = image->width >= 2 * across && image->width > 1, y = image->height >= 2 * down && image->height > 1;
        // One pixel wide and drawn under half a pixel wide, an image meets the loop condition but
        // cannot shrink that way; without this the loop would not end.
        if (!x && !y) break;
        *image = halved(*image, x, y);
    }
    // From pixels to the unit square, then up to image pixels. The size must be the one after
    // halving.
    Affine back =
        Affine{static_cast<float>(image->width), 0, 0, static_cast<float>(image->height), 0, 0}.after(place.inverse());
    // Full alpha gives 256, which skips the final blend below.
    uint32_t share = static_cast<uint32_t>(alpha * 256);
    // An image at its own size, pixel on pixel, has nothing to blend.
    const auto about = [](float value, float whole) { return std::abs(value - whole) < 1e-6f; };
    const PathPoint corner = back.apply(0, 0);
    // Unscaled, not turned, perhaps upside down, and on whole pixels. The small tolerances absorb
    // rounding in the inverse.
    const bool own_size = about(back.a, 1) && back.b == 0 && back.c == 0 && about(std::abs(back.d), 1) &&
                          std::abs(corner.x - std::round(corner.x)) < 5e-4f &&
                          std::abs(corner.y - std::round(corner.y)) < 5e-4f;
    return [=](int x, int y, int count, uint32_t* colors) {
        auto at = [&](int u, int v) {
            // Places outside the image take the nearest edge pixel, so edges do not fade when
            // neighbours are blended.
            return image->pixels[static_cast<size_t>(std::clamp(v, 0, image->height - 1)) * image->width +
                                 std::clamp(u, 0, image->width - 1)];
        };
        const PathPoint first = back.apply(x + 0.5f, y + 0.5f);
        const int column = static_cast<int>(std::floor(first.x)), row = static_cast<int>(std::floor(first.y));
        for (int i = 0; i < count; ++i) {
            PathPoint p = back.apply(x + i + 0.5f, y + 0.5f);
            if (own_size) {
                colors[i] = at(column + i, row);
            } else if (nearest) {
                colors[i] = at(static_cast<int>(std::floor(p.x)), static_cast<int>(std::floor(p.y)));
            } else {
                // Pixel centres lie at halves, hence the 0.5. The extra 1/1024 keeps rounding
                // errors from slipping to the pixel before: 2.99999 becomes 3.00097, so column 3
                // is taken with share 0.
                float px = p.x - 0.5f + 1 / 1024.f, py = p.y - 0.5f + 1 / 1024.f, fx = std::floor(px),
                      fy = std::floor(py);
                int u = static_cast<int>(fx), v = static_cast<int>(fy);
                uint32_t right = static_cast<uint32_t>((px - fx) * 256), below = static_cast<uint32_t>((py - fy) * 256);
                colors[i] = mix(mix(at(u, v), at(u + 1, v), right), mix(at(u, v + 1), at(u + 1, v + 1), right), below);
            }
            // All four channels shrink together, as weighted colours require.
            if (share < 256) colors[i] = mix(0, colors[i], share);
        }
    };
}

// Images stand upright in contexts of either direction.
PaintRow paintOf(const CGContext& context, const CGRect& rect, const CGImage& image) {
    float h = rect.size.height;
    // The first image row belongs at the top. For a rect at y 10 of height 20 it lies at 30 when y
    // runs upwards, and at 10 in a flipped context.
    Affine square{
        rect.size.width, 0, 0, context.flipped ? h : -h, rect.origin.x, rect.origin.y + (context.flipped ? 0 : h)};
    return stretched(image, context.state.transform.after(square), context.state.quality == kCGInterpolationNone,
                     context.state.alpha);
}

} // namespace

void CGContextDrawImage(CGContextRef context, CGRect rect, CGImageRef image) {
    // A side of zero would give a square that has no inverse.
    if (!image || rect.size.width == 0 || rect.size.height == 0) return;
    context->fill(context->rectPath(rect), false, paintOf(*context, rect, *image));
}

// ---- Gradients

CGFunctionRef CGFunctionCreate(void* info, size_t inputs, const CGFloat*, size_t outputs, const CGFloat*,
                               const CGFunctionCallbacks* callbacks) {
    // One input and four outputs match what shadingOf passes to evaluate. After a refusal
    // releaseInfo does not run, so the info remains the caller's.
    if (inputs != 1 || outputs != 4 || !callbacks->evaluate) return nullptr;
    return new CGFunction{1, info, *callbacks};
}

void CGFunctionRelease(CGFunctionRef function) {
    if (!function || --function->holders > 0) return;
    if (function->callbacks.releaseInfo) function->callbacks.releaseInfo(function->info);
    delete function;
}

static CGShadingRef shadingOf(CGFunctionRef function, CGPoint start, CGPoint end, bool extendStart, bool extendEnd) {
    if (!function) return nullptr;
    auto shading = new CGShading;
    shading->start = {start.x, start.y};
    shading->end = {end.x, end.y};
    shading->extendStart = extendStart;
    shading->extendEnd = extendEnd;
    for (int i = 0; i < 256; ++i) {
        // Opaque black stands in for outputs that the callback does not write.
        CGFloat at = static_cast<float>(i) / 255, out[4] = {0, 0, 0, 1};
        function->callbacks.evaluate(function->info, &at, out);
        uint32_t color = 0;
        // Outputs come as red, green, blue, alpha; starting with alpha gives 0xAARRGGBB. An output
        // of 1, 0, 0, 0.5 becomes 0x80FF0000 before weighting.
        for (int c : {3, 0, 1, 2})
            color = color << 8 | static_cast<uint32_t>(std::clamp(out[c], 0.f, 1.f) * 255 + 0.5f);
        shading->colors[i] = Weighted(color);
    }
    return shading;
}

CGShadingRef CGShadingCreateAxial(CGColorSpaceRef, CGPoint start, CGPoint end, CGFunctionRef function, bool extendStart,
                                  bool extendEnd) {
    return shadingOf(function, start, end, extendStart, extendEnd);
}

CGShadingRef CGShadingCreateRadial(CGColorSpaceRef, CGPoint start, CGFloat startRadius, CGPoint end, CGFloat endRadius,
                                   CGFunctionRef function, bool extendStart, bool extendEnd) {
    CGShadingRef shading = shadingOf(function, start, end, extendStart, extendEnd);
    if (!shading) return nullptr;
    shading->radial = true;
    shading->startRadius = startRadius;
    shading->endRadius = endRadius;
    return shading;
}
void CGShadingRelease(CGShadingRef shading) { delete shading; }

// How far along the gradient a point lies, from 0 to 1; below or above outside of it; nothing where no circle passes.
static std::optional<float> placeIn(const CGShading& s, PathPoint p) {
    float dx = s.end.x - s.start.x, dy = s.end.y - s.start.y, px = p.x - s.start.x, py = p.y - s.start.y;
    if (!s.radial) {
        // The point is projected on the axis: from (0, 0) to (10, 0), the point (5, 3) gives 50 /
        // 100 = 0.5. If both ends coincide there is no direction and nothing is drawn.
        float length = dx * dx + dy * dy;
        return length > 0 ? std::optional((px * dx + py * dy) / length) : std::nullopt;
    }
    // The largest t whose circle, between the first and the last one, passes through the point.
    float dr = s.endRadius - s.startRadius, a = dx * dx + dy * dy - dr * dr, b = px * dx + py * dy + s.startRadius * dr;
    // A circle at t has its centre and radius interpolated, so t solves a * t * t - 2 * b * t + c
    // = 0.
    float c = px * px + py * py - s.startRadius * s.startRadius;
    std::array<float, 2> roots;
    // The radius changes as fast as the centre moves, so the square term drops out and one root is
    // left.
    if (std::fabs(a) < 1e-6f) {
        if (b == 0) return std::nullopt;
        roots = {c / (2 * b), c / (2 * b)};
    } else {
        float root = b * b - a * c;
        if (root < 0) return std::nullopt;
        root = std::sqrt(root);
        // Sorted, because a negative `a` swaps the two. With both centres at the origin and radii
        // 0 to 10, the point (5, 0) gives a = -100, b = 0, c = 25 and the roots 0.5 and -0.5.
        roots = {std::max((b + root) / a, (b - root) / a), std::min((b + root) / a, (b - root) / a)};
    }
    for (float t : roots) {
        bool drawn = (t >= 0 || s.extendStart) && (t <= 1 || s.extendEnd);
        // A circle of negative radius solves the equation too but does not exist, so the smaller
        // root gets its turn.
        if (drawn && s.startRadius + t * dr >= 0) return t;
    }
    return std::nullopt;
}

void CGContextDrawShading(CGContextRef context, CGShadingRef shading) {
    if (!shading) return;
    Affine back = context->state.transform.inverse();
    const Rect& clip = context->state.clip;
    auto side = [](int value) { return static_cast<float>(value); };
    // The whole clip is painted, since an extended gradient has no border of its own. The corners
    // are in pixels already and must not be transformed.
    Contour all{{{side(clip.left), side(clip.top)},
                 {side(clip.right), side(clip.top)},
                 {side(clip.right), side(clip.bottom)},
                 {side(clip.left), side(clip.bottom)}},
                true};
    context->fill(std::span(&all, 1), false, [&](int x, int y, int count, uint32_t* colors) {
        for (int i = 0; i < count; ++i) {
            std::optional<float> t = placeIn(*shading, back.apply(x + i + 0.5f, y + 0.5f));
            // Axial places come back without a limit, so the ends are tested here. Pixels outside
            // get 0, fully transparent.
            bool drawn = t && (*t >= 0 || shading->extendStart) && (*t <= 1 || shading->extendEnd);
            colors[i] = drawn ? shading->colors[static_cast<int>(std::clamp(*t, 0.f, 1.f) * 255 + 0.5f)] : 0;
        }
    });
}
