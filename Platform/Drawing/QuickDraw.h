// Drawing in whole pixels: ports, pens, shapes, text and copies of pixels. Every call without a port draws into the
// current one, in its local coordinates and within its clip and visible region.
#pragma once

#include "Platform/Basics/Types.h"
#include "Platform/Drawing/Regions.h"

#include <array>
#include <memory>
#include <string_view>

// ---- Pixels

struct ColorSpec {
    int16_t value = 0;
    RGBColor rgb;
};

// Lives in a handle of 8 + 8 * (ctSize + 1) bytes; ctSize is the last index.
struct ColorTable {
    uint32_t ctSeed = 0;
    int16_t ctFlags = 0;
    int16_t ctSize = -1;
    ColorSpec ctTable[1];
};
using CTabPtr = ColorTable*;
using CTabHandle = ColorTable**;

CTabHandle NewColorTable(int entries);
void DisposeCTable(CTabHandle table);
// A seed that no other table of this run has.
uint32_t GetCTSeed();

enum class PixelOrder : uint8_t {
    Native, // 32-bit words 0xTTRRGGBB
    Bytes,  // top byte, red, green, blue from the lowest address
};

inline constexpr int16_t RGBDirect = 16;
inline constexpr uint32_t kPixelFormatARGB = 'ARGB';

// Rows of pixels. One bit a pixel: set is black, the high bit leftmost.
struct BitMap {
    Ptr baseAddr = nullptr;
    int32_t rowBytes = 0;
    Rect bounds;
    int16_t pixelSize = 1;
    struct GrafPort* port = nullptr; // whose damage copies into these pixels add to
};

// Colour pixels: 32 bits direct, or 8 bits through a table (without one: grey, 0 black).
struct PixMap : BitMap {
    PixMap() { pixelSize = 32; }
    PixelOrder order = PixelOrder::Native;
    int16_t pixelType = RGBDirect;
    int16_t cmpCount = 3;
    int16_t cmpSize = 8;
    uint32_t pixelFormat = kPixelFormatARGB;
    Fixed hRes = 72 << 16;
    Fixed vRes = 72 << 16;
    CTabHandle pmTable = nullptr;
};
using PixMapPtr = PixMap*;
using PixMapHandle = PixMap**;

// A 32-bit direct map without pixels or table.
PixMapHandle NewPixMap();
// Frees the record and its table, never the pixels.
void DisposePixMap(PixMapHandle map);
Ptr GetPixBaseAddr(PixMapHandle map);
int32_t GetPixRowBytes(PixMapHandle map);

// ---- Patterns

struct Pattern {
    uint8_t pat[8] = {};
    friend bool operator==(const Pattern&, const Pattern&) = default;
};

// A colour pattern of 8 by 8 pixels.
struct PixPat {
    uint32_t pixels[8][8] = {};
};
using PixPatHandle = PixPat**;

Pattern* GetQDGlobalsBlack(Pattern* pattern);
Pattern* GetQDGlobalsGray(Pattern* pattern);
// Pattern `index`, counted from 1, of a 'PAT#' resource; all zero when missing.
void GetIndPattern(Pattern* pattern, int16_t listID, int16_t index);

// ---- Ports

enum TransferMode : int16_t {
    srcCopy = 0,
    srcOr = 1,
    srcXor = 2,
    srcBic = 3,
    notSrcCopy = 4,
    notSrcOr = 5,
    notSrcXor = 6,
    notSrcBic = 7,
    patCopy = 8,
    patOr = 9,
    patXor = 10,
    patBic = 11,
    notPatCopy = 12,
    notPatOr = 13,
    notPatXor = 14,
    notPatBic = 15,
    ditherCopy = 64,
};

enum TextStyleBits : uint8_t { normal = 0, bold = 1, italic = 2, underline = 4 };

struct PictureRecorder;

// What changed, as a few rectangles: places far apart stay apart.
class Damage {
public:
    void add(const Rect& rect);
    bool empty() const { return count_ == 0; }
    std::span<const Rect> rects() const { return std::span(rects_).first(count_); } // may overlap

private:
    std::array<Rect, 8> rects_;
    std::array<int64_t, 8> drawn_{}; // pixels that really changed in each
    size_t count_ = 0;
};

struct GrafPort {
    std::unique_ptr<PixMap> ownMap;    // over the port's own pixels or the screen
    PixMap* ownMapPointer = nullptr;   // what the handle of that map points to
    PixMapHandle portPixMap = nullptr; // where drawing goes; its bounds say which local coordinates the pixels have
    Rect portRect;                     // the part that belongs to the port, in local coordinates
    Point screenOrigin;                // where the pixel at the bounds' top left stands on the screen
    Region clip;
    Region visible;

    Point pnLoc;
    Point pnSize{1, 1};
    int16_t pnMode = patCopy;
    Pattern pnPat;
    PixPatHandle pnPixPat = nullptr;
    Pattern bkPat;
    RGBColor foreground;
    RGBColor background;

    int16_t txFont = 0;
    int16_t txSize = 0;
    uint8_t txFace = 0;
    int16_t txMode = srcOr;

    Damage damage;                // what was drawn since it was last taken, from the pixels' top left
    std::vector<uint32_t> pixels; // of ports that own them
    bool onScreen = false;
    // An overlay: the top byte is how much a pixel covers, and the colours are weighted with it. What is drawn covers.
    bool hasCoverage = false;
    PictureRecorder* recorder = nullptr; // between OpenPicture and ClosePicture
};
using GrafPtr = GrafPort*;
using CGrafPtr = GrafPort*;
using GWorldPtr = GrafPort*;

// A port with its own white pixels, for windows and bars.
CGrafPtr NewPort(int width, int height);
// Keeps the pixels of the common part; new ones are white.
void ResizePort(CGrafPtr port, int width, int height);
void DisposePort(CGrafPtr port);
// What was drawn since the last call, counted from the pixels' top left; empties it.
Region TakePortDamage(CGrafPtr port);
// For code that writes pixels itself; local coordinates.
void AddPortDamage(CGrafPtr port, const Rect& rect);
// The first pixel of a 32-bit port, and the words from one row to the next.
uint32_t* PortPixels(CGrafPtr port);
int32_t PortRowWords(CGrafPtr port);

// A port over the pixels of the current device, which is the whole screen unless an offscreen device is current.
CGrafPtr CreateNewPort();

void GetPort(GrafPtr* port);
void SetPort(GrafPtr port);
Rect* GetPortBounds(CGrafPtr port, Rect* bounds);
PixMapHandle GetPortPixMap(CGrafPtr port);
const BitMap* GetPortBitMapForCopyBits(CGrafPtr port);
RgnHandle GetPortVisibleRegion(CGrafPtr port, RgnHandle region);

// These change the current port.
void GetClip(RgnHandle region);
void SetClip(RgnHandle region);
void ClipRect(const Rect* rect);
void GlobalToLocal(Point* point);
void LocalToGlobal(Point* point);

void RGBForeColor(const RGBColor* color);
void RGBBackColor(const RGBColor* color);
enum ClassicColor : int32_t { blackColor = 33, whiteColor = 30, redColor = 205, greenColor = 341, blueColor = 409 };
void ForeColor(int32_t classicColor);
void BackColor(int32_t classicColor);

// Puts the current port back, and with it nothing else.
class PortGuard {
public:
    [[nodiscard]] explicit PortGuard(CGrafPtr port) {
        GetPort(&saved_);
        SetPort(port);
    }
    [[nodiscard]] PortGuard() { GetPort(&saved_); }
    ~PortGuard() { SetPort(saved_); }
    PortGuard(const PortGuard&) = delete;
    PortGuard& operator=(const PortGuard&) = delete;

private:
    GrafPtr saved_ = nullptr;
};

// Puts the clip of the port back that was current when the guard was made.
class ClipGuard {
public:
    [[nodiscard]] ClipGuard();
    ~ClipGuard();
    ClipGuard(const ClipGuard&) = delete;
    ClipGuard& operator=(const ClipGuard&) = delete;

private:
    GrafPtr port_;
    Region saved_;
};

// Puts pen, colours and text settings of the current port back.
class PenGuard {
public:
    [[nodiscard]] PenGuard();
    ~PenGuard();
    PenGuard(const PenGuard&) = delete;
    PenGuard& operator=(const PenGuard&) = delete;

private:
    struct State;
    GrafPtr port_;
    std::unique_ptr<State> state_;
};

// ---- Pen and lines

struct PenState {
    Point pnLoc;
    Point pnSize{1, 1};
    int16_t pnMode = patCopy;
    Pattern pnPat;
};

void PenNormal();
void PenSize(int width, int height);
void PenMode(int mode);
void PenPat(const Pattern* pattern);
void GetPen(Point* location);
void MoveTo(int h, int v);
void Move(int dh, int dv);
// Both end points are drawn; the pen hangs down and right of the line.
void LineTo(int h, int v);
void Line(int dh, int dv);

// ---- Shapes. Frames lie inside; paint uses the pen's pattern and mode, erase the background, fill a pattern.

void FrameRect(const Rect* rect);
void PaintRect(const Rect* rect);
void EraseRect(const Rect* rect);
void InvertRect(const Rect* rect);

void FrameOval(const Rect* rect);
void PaintOval(const Rect* rect);
void FillOval(const Rect* rect, const Pattern* pattern);

void FrameRoundRect(const Rect* rect, int ovalWidth, int ovalHeight);

// Degrees, clockwise from the top.
void FrameArc(const Rect* rect, int startAngle, int arcAngle);
void PaintArc(const Rect* rect, int startAngle, int arcAngle);

struct Polygon {
    std::vector<Point> points;
};
using PolyHandle = Polygon*;
void FramePoly(PolyHandle polygon);

// Lines and frames up to CloseRgn become the outline of a region and are not drawn.
void OpenRgn();
void CloseRgn(RgnHandle region);
void FrameRgn(RgnHandle region);
void PaintRgn(RgnHandle region);
void EraseRgn(RgnHandle region);
void InvertRgn(RgnHandle region);
void FillRgn(RgnHandle region, const Pattern* pattern);

// ---- Text. The baseline stands at the pen, which ends behind the text. Strings are Mac Roman.

struct FontInfo {
    int16_t ascent = 0;
    int16_t descent = 0;
    int16_t widMax = 0;
    int16_t leading = 0;
};

// Font 0 is the system font, 1 the application font, 3 the label font, 4 the one with figures of equal width.
void TextFont(int font);
void TextSize(int size);
void TextFace(int styleBits);
void TextMode(int mode);
void DrawString(ConstStr255Param text);
void DrawText(const void* text, int first, int count);
int16_t CharWidth(int character);
int16_t StringWidth(ConstStr255Param text);
// The same for UTF-8.
void DrawTextUTF8(std::string_view text);
int16_t TextWidthUTF8(std::string_view text);

// ---- Copies. With black on white the colours stay as they are; other port colours tint them. The top byte of
// 32-bit pixels is copied and never means transparency.

void CopyBits(const BitMap* source, const BitMap* destination, const Rect* sourceRect, const Rect* destinationRect,
              int mode, RgnHandle mask);
// The mask's channels weight the source: 0 shows it, 255 keeps the destination.
void CopyMask(const BitMap* source, const BitMap* mask, const BitMap* destination, const Rect* sourceRect,
              const Rect* maskRect, const Rect* destinationRect);
void CopyDeepMask(const BitMap* source, const BitMap* mask, const BitMap* destination, const Rect* sourceRect,
                  const Rect* maskRect, const Rect* destinationRect, int mode, RgnHandle maskRegion);
// Moves pixels within the rectangle; what comes free is erased and handed out as the update region, if one is given.
void ScrollRect(const Rect* rect, int dh, int dv, RgnHandle update);

// ---- Devices and offscreen worlds

struct GDevice {
    Rect gdRect;
    PixMapHandle gdPMap = nullptr;
    int16_t gdFlags = 0;
    int16_t gdType = 2;
    int16_t gdRefNum = 0;
    GDevice* next = nullptr;
    Rect damage; // of ports that draw on the device itself
};
using GDPtr = GDevice*;
using GDHandle = GDevice**;

inline constexpr int screenActive = 15;
inline constexpr int screenDevice = 13;
inline constexpr int mainScreen = 11;

GDHandle GetMainDevice();
GDHandle GetDeviceList();
GDHandle GetNextDevice(GDHandle device);
GDHandle GetGDevice();
void SetGDevice(GDHandle device);
GDHandle NewGDevice(int16_t refNum, int32_t mode);
void DisposeGDevice(GDHandle device);
bool TestDeviceAttribute(GDHandle device, int attribute);
// The desktop: the region of all screens, without the menu bar. Owned by the layer.
RgnHandle GetGrayRgn();

using GWorldFlags = uint32_t;
// 32-bit worlds have PixelOrder::Bytes, unlike the program's own pixels. Bounds (0, 0) for depth 0.
OSErr NewGWorld(GWorldPtr* world, int16_t depth, const Rect* bounds, CTabHandle colors, GDHandle device,
                GWorldFlags flags);
// Draws into the caller's pixels, native words.
OSErr NewGWorldFromPtr(GWorldPtr* world, uint32_t pixelFormat, const Rect* bounds, CTabHandle colors, GDHandle device,
                       GWorldFlags flags, Ptr pixels, int32_t rowBytes);
void DisposeGWorld(GWorldPtr world);
void GetGWorld(CGrafPtr* port, GDHandle* device);
void SetGWorld(CGrafPtr port, GDHandle device);
PixMapHandle GetGWorldPixMap(GWorldPtr world);

// ---- The screen, for the windows that compose it

// The screen picture and the height of its menu bar. Ports made with CreateNewPort draw into it.
void SetMainScreen(int width, int height, uint32_t* pixels, int32_t rowBytes, int menuBarHeight);
// What such ports drew since the last call.
Rect TakeScreenDamage();

// Shows what was drawn at once, for loops that don't come back to the event loop. The region may be null.
void QDFlushPortBuffer(CGrafPtr port, RgnHandle region);
bool QDIsPortBuffered(CGrafPtr port);

// Drags the grey outline of a region in the current port until the button goes up, and moves the region along. Beyond
// `slop` the outline vanishes, and a release there leaves the region where it was. `axis` 1 moves across only, 2 up and
// down only. The answer has the way down in its high and the way right in its low half.
inline constexpr int32_t kDragCancelled = static_cast<int32_t>(0x80008000);
int32_t DragGrayRgn(RgnHandle region, Point start, const Rect* limit, const Rect* slop, int axis, void (*action)());
