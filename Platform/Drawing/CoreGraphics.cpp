/*
 * Draws filled and stroked paths with smooth edges into 32-bit maps, for a port or for a bitmap in
 * memory. Paths become contours in pixels; CGContext::fill turns them into rows of coverage,
 * weakens these by the clip mask and blends premultiplied colours into the map. Clips narrow a
 * rectangle in the state and, where they do not follow pixel edges, a shared mask. Changed pixels
 * gather in one damage rectangle, which CGContextFlush passes to the port; releasing a context
 * flushes it first.
 */
#include "Platform/Drawing/CoreGraphics.h"

#include "Platform/Drawing/PortDrawing.h"
#include "Platform/Drawing/VectorContext.h"

namespace {

// Each channel of `color` times `share` of 256.
uint32_t part(uint32_t color, uint32_t share) {
    // Two channels are scaled at once, each with eight free bits above it. Even 255 * 256 + 128
    // fits 16 bits, so none spills into its neighbour. A channel of 200 with share 128 gives
    // (25600 + 128) >> 8 = 100.
    uint32_t rb = ((color & 0xFF00FF) * share + 0x800080) >> 8 & 0xFF00FF;
    uint32_t ag = ((color >> 8 & 0xFF00FF) * share + 0x800080) & 0xFF00FF00;
    return rb | ag;
}

uint32_t over(uint32_t under, uint32_t color) {
    // `color` must be premultiplied, or the sum could overflow a channel. Adding alpha >> 7
    // stretches 255 to 256: an opaque colour leaves nothing of what is under it, and alpha 0
    // leaves all of it.
    uint32_t alpha = color >> 24;
    return color + part(under, 256 - alpha - (alpha >> 7));
}

// `kept` are the bits of a pixel that drawing leaves alone.
void blendRow(uint32_t* pixels, const uint32_t* colors, const uint8_t* coverage, int count, uint32_t kept) {
    for (int i = 0; i < count; ++i) {
        uint32_t share = coverage[i], under = pixels[i];
        // Full coverage of 255 becomes 256 in the same way, so the colour then arrives unweakened.
        uint32_t result = over(under, part(colors[i], share + (share >> 7)));
        pixels[i] = (result & ~kept) | (under & kept);
    }
}

void swapBytes(uint32_t* pixels, int count) {
    for (int i = 0; i < count; ++i)
        pixels[i] = __builtin_bswap32(pixels[i]);
}

uint32_t colorOf(const CGFloat* c) {
    // Components come as red, green, blue, alpha and are packed with alpha on top. Values outside
    // 0 to 1 are clamped; 0.5 becomes 128. The colour is not yet premultiplied.
    auto byte = [](CGFloat value) { return static_cast<uint32_t>(std::clamp(value, 0.f, 1.f) * 255 + 0.5f); };
    return byte(c[3]) << 24 | byte(c[0]) << 16 | byte(c[1]) << 8 | byte(c[2]);
}

uint32_t withAlpha(uint32_t color, float alpha) {
    return (color & 0xFFFFFF) | static_cast<uint32_t>(static_cast<float>(color >> 24) * alpha + 0.5f) << 24;
}

// The transform turns y upwards: with height 100, y = 30 falls on row 70. The caller owns the
// context until CGContextRelease deletes it.
CGContextRef startContext(const PixMap& map, int height) {
    auto context = std::make_unique<CGContext>();
    context->map = map;
    context->state.clip = map.bounds;
    context->state.transform = {1, 0, 0, -1, 0, static_cast<float>(height)};
    return context.release();
}

// The tolerance absorbs the rounding errors that transforms leave in coordinates.
bool isWhole(float value) { return std::fabs(value - std::round(value)) < 1e-3f; }

// The whole pixels of a path that is an upright rectangle on pixel edges.
bool pixelRect(std::span<const Contour> contours, Rect* rect) {
    if (contours.size() != 1 || contours[0].points.size() != 4) return false;
    const auto& p = contours[0].points;
    // The first edge may be vertical or horizontal. Either way points 0 and 2 are opposite
    // corners, so testing these two for whole pixels is enough.
    bool upright = (p[0].x == p[1].x && p[1].y == p[2].y && p[2].x == p[3].x && p[3].y == p[0].y) ||
                   (p[0].y == p[1].y && p[1].x == p[2].x && p[2].y == p[3].y && p[3].x == p[0].x);
    if (!upright || !isWhole(p[0].x) || !isWhole(p[0].y) || !isWhole(p[2].x) || !isWhole(p[2].y)) return false;
    // Clamped first because a Rect holds 16-bit coordinates.
    auto whole = [](float value) { return static_cast<int>(std::lround(std::clamp(value, -32768.f, 32767.f))); };
    SetRect(rect, whole(std::min(p[0].x, p[2].x)), whole(std::min(p[0].y, p[2].y)), whole(std::max(p[0].x, p[2].x)),
            whole(std::max(p[0].y, p[2].y)));
    return true;
}

std::shared_ptr<const ClipMask> maskOf(const Region& region) {
    auto mask = std::make_shared<ClipMask>();
    mask->bounds = region.bounds();
    size_t width = RectWidthOf(mask->bounds);
    // resize fills with 0, so pixels in the bounds but outside the region's rectangles stay masked
    // out.
    mask->coverage.resize(width * RectHeightOf(mask->bounds));
    for (const Rect& r : region.rects())
        for (int y = r.top; y < r.bottom; ++y)
            std::fill_n(&mask->coverage[(y - mask->bounds.top) * width + r.left - mask->bounds.left], RectWidthOf(r),
                        uint8_t{255});
    return mask;
}

} // namespace

Affine Affine::after(const Affine& in) const {
    // The result applies `in` first and then this transform, so the order of the two matters.
    return {a * in.a + c * in.b, b * in.a + d * in.b,        a * in.c + c * in.d,
            b * in.c + d * in.d, a * in.tx + c * in.ty + tx, b * in.tx + d * in.ty + ty};
}

Affine Affine::inverse() const {
    float det = a * d - b * c;
    // A flattened transform has no inverse; the zero matrix sends every point to the origin
    // instead of dividing by zero.
    if (det == 0) return {0, 0, 0, 0, 0, 0};
    return {d / det, -b / det, -c / det, a / det, (c * ty - d * tx) / det, (b * tx - a * ty) / det};
}

// ---- Contexts

OSStatus CreateCGContextForPort(CGrafPtr port, CGContextRef* out) {
    PixMap map = MapOf(*port);
    int left = map.bounds.left, top = map.bounds.top;
    Region visible = port->visible & Region(port->portRect) & Region(map.bounds);
    visible.offset(-left, -top);
    // The context works on a copy of the map whose top left pixel is (0, 0); the visible region is
    // shifted alike. Damage is shifted back when it is flushed.
    OffsetRect(&map.bounds, -left, -top);
    // Measured to the port's bottom edge, not the map's: with the map's top at -20 and the port's
    // bottom at 300, y = 0 lies at row 320.
    CGContextRef context = startContext(map, port->portRect.bottom - top);
    GraphicsState& state = context->state;
    state.transform.tx = static_cast<float>(port->portRect.left - left);
    state.clip = visible.bounds();
    // A rectangular region is fully described by the clip, so only other shapes pay for a mask.
    if (!visible.empty() && !visible.isRect()) state.mask = maskOf(visible);
    context->port = port;
    context->hasAlpha = port->hasCoverage;
    *out = context;
    return noErr;
}

OSStatus QDBeginCGContext(CGrafPtr port, CGContextRef* context) { return CreateCGContextForPort(port, context); }

OSStatus QDEndCGContext(CGrafPtr, CGContextRef* context) {
    // Releasing also flushes the damage to the port, so drawing is reported no later than here.
    CGContextRelease(*context);
    *context = nullptr;
    return noErr;
}

CGContextRef CGBitmapContextCreate(void* data, size_t width, size_t height, size_t bitsPerComponent, size_t rowBytes,
                                   CGColorSpaceRef, uint32_t) {
    // The upper limit is what the 16-bit edges of the map's bounds can hold.
    if (bitsPerComponent != 8 || width == 0 || height == 0 || width > 32767 || height > 32767) return nullptr;
    if (rowBytes == 0) rowBytes = width * 4;
    if (rowBytes < width * 4) return nullptr;
    std::vector<uint32_t> own;
    // Without memory from the caller the context keeps its own, which starts as transparent zeros
    // and is packed tightly, whatever rowBytes said.
    if (!data) {
        own.resize(width * height);
        rowBytes = width * 4;
        data = own.data();
    }
    PixMap map;
    SetRect(&map.bounds, 0, 0, static_cast<int>(width), static_cast<int>(height));
    map.baseAddr = static_cast<Ptr>(data);
    map.rowBytes = static_cast<int32_t>(rowBytes);
    CGContextRef context = startContext(map, static_cast<int>(height));
    // Moving the vector keeps its buffer in place, so the address already stored in the map stays
    // valid.
    context->pixels = std::move(own);
    context->hasAlpha = true;
    return context;
}

void* CGBitmapContextGetData(CGContextRef context) { return context->map.baseAddr; }

void CGContextFlush(CGContextRef context) {
    if (!context->port) return;
    // Taking the damage out while reading it keeps a second flush from reporting the same area
    // again.
    Rect damage = std::exchange(context->damage, {});
    const Rect& bounds = MapOf(*context->port).bounds;
    OffsetRect(&damage, bounds.left, bounds.top);
    AddPortDamage(context->port, damage);
}

void CGContextRelease(CGContextRef context) {
    if (!context) return;
    CGContextFlush(context);
    delete context;
}

void FlipContext(CGContextRef context) {
    Affine& t = context->state.transform;
    // For a fresh context of height 100, d goes from -1 to 1 and ty from 100 to 0: y then grows
    // downwards from the top row.
    t = t.after({1, 0, 0, -1, 0, t.ty});
    context->flipped = !context->flipped;
}

// ---- State

void CGContextSaveGState(CGContextRef context) { context->saved.push_back(context->state); }
void CGContextRestoreGState(CGContextRef context) {
    // A restore without a matching save changes nothing. The clip is part of the state and
    // clipping only narrows it, so this is the way to widen it again; the path is not part of it.
    if (context->saved.empty()) return;
    context->state = std::move(context->saved.back());
    context->saved.pop_back();
}

void CGContextTranslateCTM(CGContextRef context, CGFloat x, CGFloat y) {
    // The new step applies to points before the existing transform, so x and y are in the caller's
    // current units.
    context->state.transform = context->state.transform.after({1, 0, 0, 1, x, y});
}
void CGContextRotateCTM(CGContextRef context, CGFloat angle) {
    // The angle is in radians.
    float c = std::cos(angle), s = std::sin(angle);
    context->state.transform = context->state.transform.after({c, s, -s, c, 0, 0});
}
void CGContextSetLineWidth(CGContextRef context, CGFloat width) { context->state.lineWidth = width; }
void CGContextSetLineJoin(CGContextRef context, CGLineJoin join) { context->state.join = join; }
void CGContextSetAlpha(CGContextRef context, CGFloat alpha) { context->state.alpha = std::clamp(alpha, 0.f, 1.f); }

CGColorSpaceRef CGColorSpaceCreateDeviceRGB() {
    // All callers share this one object, so releasing a colour space has nothing to free.
    static const CGColorSpace screen;
    return &screen;
}
void CGColorSpaceRelease(CGColorSpaceRef) {}
void CGContextSetFillColor(CGContextRef context, const CGFloat* components) {
    context->state.fill = colorOf(components);
}
void CGContextSetStrokeColor(CGContextRef context, const CGFloat* components) {
    context->state.stroke = colorOf(components);
}
void CGContextSetRGBFillColor(CGContextRef context, CGFloat red, CGFloat green, CGFloat blue, CGFloat alpha) {
    CGContextSetFillColor(context, std::array{red, green, blue, alpha}.data());
}
void CGContextSetRGBStrokeColor(CGContextRef context, CGFloat red, CGFloat green, CGFloat blue, CGFloat alpha) {
    CGContextSetStrokeColor(context, std::array{red, green, blue, alpha}.data());
}

// ---- Drawing

std::vector<Contour> CGContext::rectPath(const CGRect& rect) const {
    const auto& [o, s] = rect;
    const Affine& t = state.transform;
    // The corners are transformed one by one, so the outline also holds for a rotated context.
    return {{{t.apply(o.x, o.y), t.apply(o.x + s.width, o.y), t.apply(o.x + s.width, o.y + s.height),
              t.apply(o.x, o.y + s.height)},
             true}};
}

void CGContext::fill(std::span<const Contour> contours, bool evenOdd, const PaintRow& paint) {
    // One row as wide as the clip is enough for all rows, because none may reach beyond the clip.
    std::vector<uint32_t> colors(RectWidthOf(state.clip));
    std::vector<uint8_t> masked;
    auto row = [&](int x, int y, int count, const uint8_t* coverage) {
        paint(x, y, count, colors.data());
        if (const ClipMask* mask = state.mask.get()) {
            // The shares go into a copy since `coverage` is read-only and the rectangle path below
            // reuses its row. 128 of 255 under a mask of 128 gives (16384 + 127) / 255 = 64.
            masked.assign(coverage, coverage + count);
            const uint8_t* shares = mask->at(x, y);
            for (int i = 0; i < count; ++i)
                masked[i] = static_cast<uint8_t>((masked[i] * shares[i] + 127) / 255);
            coverage = masked.data();
        }
        uint32_t* pixels = PixelAt(map, x, y);
        // Blending needs native words: the row is swapped before and swapped back after.
        if (map.order == PixelOrder::Bytes) swapBytes(pixels, count);
        // Without alpha the top byte of each pixel is left as it was.
        blendRow(pixels, colors.data(), coverage, count, hasAlpha ? 0 : 0xFF000000);
        if (map.order == PixelOrder::Bytes) swapBytes(pixels, count);
        Rect changed;
        SetRect(&changed, x, y, x + count, y + 1);
        UnionRect(&damage, &changed, &damage);
    };
    Rect whole;
    if (!pixelRect(contours, &whole)) {
        // Rectangles on pixel edges avoid this general route: they are cut to the clip and drawn
        // with full coverage, and nothing is drawn if no part is left.
        FillContours(contours, state.clip, evenOdd, state.smooth, row);
    } else if (SectRect(&whole, &state.clip, &whole)) {
        std::vector<uint8_t> full(RectWidthOf(whole), 255);
        for (int y = whole.top; y < whole.bottom; ++y)
            row(whole.left, y, RectWidthOf(whole), full.data());
    }
}

void CGContext::fill(std::span<const Contour> contours, bool evenOdd, uint32_t color) {
    // The state's alpha goes in before the weighting, because blendRow expects premultiplied
    // colours from every paint function.
    uint32_t weighted = Weighted(withAlpha(color, state.alpha));
    fill(contours, evenOdd, [=](int, int, int count, uint32_t* colors) { std::fill_n(colors, count, weighted); });
}

void CGContextFillPath(CGContextRef context) {
    context->fill(context->path, false, context->state.fill);
    // Filling uses up the path, so the next one starts empty.
    context->path.clear();
}
void CGContextEOFillPath(CGContextRef context) {
    context->fill(context->path, true, context->state.fill);
    context->path.clear();
}

void CGContextStrokePath(CGContextRef context) {
    const GraphicsState& state = context->state;
    // The path is already in pixels, so the width has to be scaled by the transform. The outline
    // is filled without the even-odd rule, so places where it overlaps itself stay filled.
    context->fill(StrokeContours(context->path, state.lineWidth * state.transform.scale(),
                                 static_cast<StrokeCap>(state.cap), static_cast<StrokeJoin>(state.join)),
                  false, state.stroke);
    context->path.clear();
}

void CGContextFillRect(CGContextRef context, CGRect rect) {
    context->fill(context->rectPath(rect), false, context->state.fill);
}

void CGContextClearRect(CGContextRef context, CGRect rect) {
    // A port without coverage has no transparent pixels: what is cleared there is white.
    uint32_t clear = context->hasAlpha ? 0 : 0xFFFFFF;
    const ClipMask* mask = context->state.mask.get();
    // Does not go through fill, which would blend: pixels are overwritten here, the top byte
    // included. Smoothing is off, and any mask share above 0 clears the pixel completely.
    FillContours(context->rectPath(rect), context->state.clip, false, false,
                 [&](int x, int y, int count, const uint8_t* coverage) {
                     uint32_t* pixels = PixelAt(context->map, x, y);
                     // Without a mask the coverage stands in for the shares, so the test below
                     // then asks the same thing twice.
                     const uint8_t* shares = mask ? mask->at(x, y) : coverage;
                     for (int i = 0; i < count; ++i)
                         if (coverage[i] && shares[i]) pixels[i] = InOrder(clear, context->map.order);
                     Rect changed;
                     SetRect(&changed, x, y, x + count, y + 1);
                     UnionRect(&context->damage, &changed, &context->damage);
                 });
}

void CGContextFillEllipseInRect(CGContextRef context, CGRect rect) {
    // Starts a new path, so one that was being built is dropped.
    CGContextBeginPath(context);
    CGContextAddEllipseInRect(context, rect);
    CGContextFillPath(context);
}
void CGContextStrokeLineSegments(CGContextRef context, const CGPoint* points, size_t count) {
    CGContextBeginPath(context);
    // Points are taken in pairs and an odd last one is ignored: 5 points give 2 lines. Writing i +
    // 1 < count also keeps a count of 0 from wrapping around.
    for (size_t i = 0; i + 1 < count; i += 2) {
        CGContextMoveToPoint(context, points[i].x, points[i].y);
        CGContextAddLineToPoint(context, points[i + 1].x, points[i + 1].y);
    }
    CGContextStrokePath(context);
}

// ---- Clips

void CGContext::clipTo(std::span<const Contour> contours, bool evenOdd) {
    Rect whole;
    if (pixelRect(contours, &whole)) {
        // An existing mask stays usable: it has its own bounds, and the clip only shrinks inside
        // them.
        SectRect(&state.clip, &whole, &state.clip);
        return;
    }
    // A new mask is made each time because saved states may still share the old one.
    auto mask = std::make_shared<ClipMask>();
    mask->bounds = state.clip;
    int width = RectWidthOf(state.clip);
    mask->coverage.resize(static_cast<size_t>(width) * RectHeightOf(state.clip));
    Rect used;
    FillContours(contours, state.clip, evenOdd, state.smooth, [&](int x, int y, int count, const uint8_t* coverage) {
        uint8_t* to = &mask->coverage[static_cast<size_t>(y - state.clip.top) * width + x - state.clip.left];
        const uint8_t* before = state.mask ? state.mask->at(x, y) : nullptr;
        // Multiplying by the earlier mask keeps what it excluded excluded; pixels without a row
        // here stay 0.
        for (int i = 0; i < count; ++i)
            to[i] = static_cast<uint8_t>(before ? (coverage[i] * before[i] + 127) / 255 : coverage[i]);
        Rect row;
        SetRect(&row, x, y, x + count, y + 1);
        UnionRect(&used, &row, &used);
    });
    // Only now may the clip change, since the rows above are placed relative to the old one, which
    // remains the mask's bounds. If the path covers nothing, `used` is empty and later drawing has
    // no effect.
    state.clip = used;
    state.mask = std::move(mask);
}

void CGContextClip(CGContextRef context) {
    // Clipping uses up the path just as filling does.
    context->clipTo(context->path, false);
    context->path.clear();
}
void CGContextEOClip(CGContextRef context) {
    context->clipTo(context->path, true);
    context->path.clear();
}
void CGContextClipToRect(CGContextRef context, CGRect rect) { context->clipTo(context->rectPath(rect), false); }
