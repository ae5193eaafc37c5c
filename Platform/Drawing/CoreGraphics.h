// Smooth vector drawing: paths, fills, strokes, clips, images and gradients with transparency. A context of a port or a
// bitmap has its origin at the lower left with y upwards; FlipContext turns that to the upper left and downwards.
#pragma once

#include "Platform/Basics/CoreFoundation.h"
#include "Platform/Drawing/QuickDraw.h"

#include <string>

using CGFloat = float;

struct CGPoint {
    CGFloat x = 0;
    CGFloat y = 0;
};
struct CGSize {
    CGFloat width = 0;
    CGFloat height = 0;
};
struct CGRect {
    CGPoint origin;
    CGSize size;
};
inline CGPoint CGPointMake(CGFloat x, CGFloat y) { return {x, y}; }
inline CGRect CGRectMake(CGFloat x, CGFloat y, CGFloat width, CGFloat height) { return {{x, y}, {width, height}}; }

struct CGContext;
struct CGImage;
struct CGColorSpace;
struct CGDataProvider;
struct CGFunction;
struct CGShading;
using CGContextRef = CGContext*;
using CGImageRef = CGImage*;
using CGColorSpaceRef = const CGColorSpace*;
using CGDataProviderRef = CGDataProvider*;
using CGFunctionRef = CGFunction*;
using CGShadingRef = CGShading*;

// ---- Contexts

// Between the two calls the port takes no other drawing. The context starts with the port's visible region as clip.
OSStatus QDBeginCGContext(CGrafPtr port, CGContextRef* context);
OSStatus QDEndCGContext(CGrafPtr port, CGContextRef* context);
OSStatus CreateCGContextForPort(CGrafPtr port, CGContextRef* context);
// Native words 0xAARRGGBB, premultiplied. Without data the context owns zeroed pixels; rowBytes 0 means no padding.
CGContextRef CGBitmapContextCreate(void* data, size_t width, size_t height, size_t bitsPerComponent, size_t rowBytes,
                                   CGColorSpaceRef space, uint32_t bitmapInfo);
void* CGBitmapContextGetData(CGContextRef context);
CGImageRef CGBitmapContextCreateImage(CGContextRef context);
void CGContextRelease(CGContextRef context);
void CGContextFlush(CGContextRef context);
void FlipContext(CGContextRef context);

inline constexpr uint32_t kCGImageAlphaPremultipliedFirst = 2;
inline constexpr uint32_t kCGImageAlphaFirst = 4;

// ---- State. The current path is not part of it.

void CGContextSaveGState(CGContextRef context);
void CGContextRestoreGState(CGContextRef context);
void CGContextTranslateCTM(CGContextRef context, CGFloat x, CGFloat y);
void CGContextRotateCTM(CGContextRef context, CGFloat angle);
void CGContextSetLineWidth(CGContextRef context, CGFloat width);
enum CGLineCap { kCGLineCapButt, kCGLineCapRound, kCGLineCapSquare };
enum CGLineJoin { kCGLineJoinMiter, kCGLineJoinRound, kCGLineJoinBevel };
void CGContextSetLineJoin(CGContextRef context, CGLineJoin join);
void CGContextSetAlpha(CGContextRef context, CGFloat alpha);
enum CGInterpolationQuality {
    kCGInterpolationDefault,
    kCGInterpolationNone,
    kCGInterpolationLow,
    kCGInterpolationHigh
};

// All colour spaces are the screen's red, green and blue.
CGColorSpaceRef CGColorSpaceCreateDeviceRGB();
void CGColorSpaceRelease(CGColorSpaceRef space);
// Red, green, blue, alpha from 0 to 1.
void CGContextSetFillColor(CGContextRef context, const CGFloat* components);
void CGContextSetStrokeColor(CGContextRef context, const CGFloat* components);
void CGContextSetRGBFillColor(CGContextRef context, CGFloat red, CGFloat green, CGFloat blue, CGFloat alpha);
void CGContextSetRGBStrokeColor(CGContextRef context, CGFloat red, CGFloat green, CGFloat blue, CGFloat alpha);

// ---- Paths. Points are transformed when they are added.

void CGContextBeginPath(CGContextRef context);
void CGContextMoveToPoint(CGContextRef context, CGFloat x, CGFloat y);
void CGContextAddLineToPoint(CGContextRef context, CGFloat x, CGFloat y);
void CGContextAddRect(CGContextRef context, CGRect rect);
void CGContextAddEllipseInRect(CGContextRef context, CGRect rect);
void CGContextAddRoundRect(CGContextRef context, CGRect rect, CGFloat radius);
// Radians from the x axis, counter-clockwise with y upwards. A line joins the current point to the start.
void CGContextAddArc(CGContextRef context, CGFloat x, CGFloat y, CGFloat radius, CGFloat startAngle, CGFloat endAngle,
                     int clockwise);
void CGContextClosePath(CGContextRef context);

// ---- Drawing. Fills, strokes and clips empty the path.

void CGContextFillPath(CGContextRef context);
void CGContextEOFillPath(CGContextRef context);
void CGContextStrokePath(CGContextRef context);
void CGContextFillRect(CGContextRef context, CGRect rect);
void CGContextClearRect(CGContextRef context, CGRect rect);
void CGContextFillEllipseInRect(CGContextRef context, CGRect rect);
// Pairs of points, one segment each.
void CGContextStrokeLineSegments(CGContextRef context, const CGPoint* points, size_t count);

void CGContextClip(CGContextRef context);
void CGContextEOClip(CGContextRef context);
void CGContextClipToRect(CGContextRef context, CGRect rect);

// ---- Images

// Counted references to pixels that don't change.
CGImageRef CGImageCreateCopy(CGImageRef image);
// Null when the data is of another kind or damaged.
CGImageRef CGImageCreateWithPNGDataProvider(CGDataProviderRef provider, const CGFloat* decode, bool interpolate,
                                            int intent);
CGImageRef CGImageCreateWithJPEGDataProvider(CGDataProviderRef provider, const CGFloat* decode, bool interpolate,
                                             int intent);
// From 0xAARRGGBB words, not premultiplied.
CGImageRef CGImageFromPixels(const uint32_t* pixels, size_t width, size_t height, size_t rowWords);
CGImageRef CGImageRetain(CGImageRef image);
void CGImageRelease(CGImageRef image);
size_t CGImageGetWidth(CGImageRef image);
size_t CGImageGetHeight(CGImageRef image);
void CGContextDrawImage(CGContextRef context, CGRect rect, CGImageRef image);

CGDataProviderRef CGDataProviderCreateWithFilename(const char* path);
void CGDataProviderRelease(CGDataProviderRef provider);

// ---- Gradients

struct CGFunctionCallbacks {
    unsigned version = 0;
    void (*evaluate)(void* info, const CGFloat* in, CGFloat* out) = nullptr;
    void (*releaseInfo)(void* info) = nullptr;
};
// One input from 0 to 1; red, green, blue and alpha out.
CGFunctionRef CGFunctionCreate(void* info, size_t inputs, const CGFloat* domain, size_t outputs, const CGFloat* range,
                               const CGFunctionCallbacks* callbacks);
void CGFunctionRelease(CGFunctionRef function);
CGShadingRef CGShadingCreateAxial(CGColorSpaceRef space, CGPoint start, CGPoint end, CGFunctionRef function,
                                  bool extendStart, bool extendEnd);
CGShadingRef CGShadingCreateRadial(CGColorSpaceRef space, CGPoint start, CGFloat startRadius, CGPoint end,
                                   CGFloat endRadius, CGFunctionRef function, bool extendStart, bool extendEnd);
void CGShadingRelease(CGShadingRef shading);
// Fills the clip.
void CGContextDrawShading(CGContextRef context, CGShadingRef shading);
