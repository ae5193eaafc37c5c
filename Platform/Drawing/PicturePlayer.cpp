/*
 * Plays a stored drawing by turning its codes back into calls that draw in the current port,
 * scaled from the picture's frame to a target rectangle. DrawPicture copies the codes, sets a
 * plain pen, colours and text style and runs a Player. Its play loop hands each code to step,
 * which must consume exactly that code's data, since only the reader's position tells where the
 * next code starts. Patterns, positions and shapes are kept because later codes refer back to
 * them. PixelsFromPicture takes the same path on a temporary port.
 */
#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Time.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Drawing/PortDrawing.h"
#include "Platform/Drawing/StoredPixels.h"
#include "Platform/Events/AppleEvents.h"
#include "Platform/Events/EventQueue.h"

namespace {

constexpr OSErr kDamagedPicture = -50;
constexpr size_t kMostPixels = 100'000'000;

class Player {
public:
    // The frame must not be empty, as both scales divide by its size; DrawPicture tests that
    // first. A frame 200 wide drawn into 100 gives an across_ of 0.5.
    Player(std::span<const uint8_t> codes, const Rect& frame, const Rect& to)
        : in_(codes), originH_(frame.left), originV_(frame.top), to_(to),
          across_(static_cast<double>(RectWidthOf(to)) / RectWidthOf(frame)),
          down_(static_cast<double>(RectHeightOf(to)) / RectHeightOf(frame)), port_(CurrentPort()), clip_(port_.clip) {}

    // Success comes only from the end code 0xFF; running out of bytes counts as damage. Version 1
    // starts with the byte 0x11 and has one-byte codes, while version 2 starts with the words
    // 0x0011 and 0x02FF and has two-byte codes.
    OSErr play() {
        if (in_.Byte() == 0x11) {
            in_.Skip(1);
        } else {
            in_.Seek(2);
            wide_ = in_.UShort() == 0x02FF;
            if (!wide_) return kDamagedPicture;
        }
        const uint32_t began = TickCount();
        while (in_.Good()) {
            // Each code may paint all of a large picture, and a small file has thousands.
            constexpr uint32_t kLong = 60;
            if (TickCount() - began > kLong && CheckEventQueueForUserCancel()) return userCanceledErr;
            // Codes of version 2 start at even places, so a code with an odd amount of data is
            // followed by a filler byte.
            if (wide_ && in_.Position() % 2) in_.Skip(1);
            int code = wide_ ? in_.UShort() : in_.Byte();
            if (in_.Good() && code == 0xFF) return noErr;
            if (in_.Good() && !step(code)) return kDamagedPicture;
        }
        return kDamagedPicture;
    }

private:
    // The clamp keeps the cast to int in range. Halves round up on both sides of zero: 2.5 becomes
    // 3 and -2.5 becomes -2.
    static int scaled(int value, double by) {
        return static_cast<int>(std::floor(std::clamp(value * by, -1e6, 1e6) + 0.5));
    }
    int mapH(int h) const { return to_.left + scaled(h - originH_, across_); }
    int mapV(int v) const { return to_.top + scaled(v - originV_, down_); }
    // Edges are scaled, not sizes, so rectangles that touch in the picture still touch when drawn.
    // With 0 to 3 and 3 to 6 at half size, the shared edge lands on 2 for both.
    Rect map(const Rect& r) const {
        Rect result;
        SetRect(&result, mapH(r.left), mapV(r.top), mapH(r.right), mapV(r.bottom));
        return result;
    }
    // Lines never get so thin that they vanish.
    static int thickness(int size, double by) { return size > 0 ? std::max(1, scaled(size, by)) : 0; }
    Point point() {
        Point p;
        p.v = in_.Short(), p.h = in_.Short();
        return p;
    }
    RGBColor color() { return {in_.UShort(), in_.UShort(), in_.UShort()}; }
    Pattern pattern() {
        Pattern p;
        for (uint8_t& row : p.pat)
            row = in_.Byte();
        return p;
    }

    // Size, bounds, then for other shapes each row where the spans change, with the places where they do.
    Region region() {
        // The size counts itself and the bounds, 10 bytes, so a region of just that size is a
        // plain rectangle.
        int size = in_.UShort();
        Rect bounds = in_.GetRect();
        if (size <= 10) return Region(bounds);
        size_t end = in_.Position() + size - 10;
        std::vector<Rect> rects;
        // Sorted places where the current row goes in or out of the region. A place listed for a
        // row toggles: if 10 and 20 are followed by 20 and 30, the edges become 10 and 30.
        std::vector<int> edges;
        int top = in_.Short();
        while (in_.Good() && top != 0x7FFF && in_.Position() < end) {
            for (int h = in_.Short(); in_.Good() && h != 0x7FFF; h = in_.Short()) {
                auto at = std::lower_bound(edges.begin(), edges.end(), h);
                if (at != edges.end() && *at == h)
                    edges.erase(at);
                else
                    edges.insert(at, h);
            }
            int bottom = in_.Short();
            if (bottom == 0x7FFF || bottom <= top) break;
            for (size_t i = 0; i + 1 < edges.size(); i += 2) {
                Rect r;
                SetRect(&r, edges[i], top, edges[i + 1], bottom);
                rects.push_back(r);
            }
            top = bottom;
        }
        in_.Seek(in_.Position() <= end ? end : SIZE_MAX); // a region that overran its size is damaged
        Region result;
        result.setRects(rects);
        return result;
    }

    Region mapped(const Region& region) const {
        if (across_ == 1 && down_ == 1) {
            Region moved = region;
            moved.offset(to_.left - originH_, to_.top - originV_);
            return moved;
        }
        std::vector<Rect> rects;
        for (const Rect& r : region.rects())
            rects.push_back(map(r));
        Region result;
        result.setRects(rects);
        return result;
    }

    // Returns false for data that can't be played. Cases that return true without testing the
    // reader rely on play, whose loop ends as damaged once the reader has run out.
    bool step(int code) {
        if (code >= 0x30 && code < 0x90) return shape(code);
        switch (code) {
        case 0x00:
            return true;
        case 0x01:
            // Each clip code starts again from the clip the port had at first, so a picture can
            // widen its own earlier clip but never draw outside the caller's.
            port_.clip = clip_ & mapped(region());
            return in_.Good();
        case 0x02:
            port_.bkPat = pattern();
            return true;
        case 0x03:
            TextFont(in_.Short());
            return true;
        case 0x04:
            TextFace(in_.Byte());
            return true;
        case 0x05:
            TextMode(in_.Short());
            return true;
        case 0x07: {
            Point size = point();
            PenSize(thickness(size.h, across_), thickness(size.v, down_));
            return true;
        }
        case 0x08:
            PenMode(in_.Short());
            return true;
        case 0x09:
            port_.pnPat = pattern();
            return true;
        case 0x0A:
            fillPattern_ = pattern();
            return true;
        case 0x12:
            return colorPattern(port_.bkPat);
        case 0x13:
            return colorPattern(port_.pnPat);
        case 0x14:
            return colorPattern(fillPattern_);
        case 0x0B:
            oval_ = point();
            return true;
        case 0x0C:
            originH_ += in_.Short();
            originV_ += in_.Short();
            return true;
        case 0x0D:
            TextSize(thickness(in_.Short(), down_));
            return true;
        case 0x0E:
            ForeColor(in_.Int());
            return true;
        case 0x0F:
            BackColor(in_.Int());
            return true;
        case 0x1A:
            port_.foreground = color();
            return true;
        case 0x1B:
            port_.background = color();
            return true;
        case 0x20:
            pen_ = point();
            return line(point());
        case 0x21:
            return line(point());
        case 0x22:
            pen_ = point();
            [[fallthrough]];
        case 0x23: {
            int dh = static_cast<int8_t>(in_.Byte()), dv = static_cast<int8_t>(in_.Byte());
            Point end;
            SetPt(&end, pen_.h + dh, pen_.v + dv);
            return line(end);
        }
        case 0x28:
            text_ = point();
            return text();
        case 0x29:
            // Text offsets are unsigned and count from the start of the previous text, because
            // text() leaves text_ where it was.
            return moveText(in_.Byte(), 0);
        case 0x2A:
            return moveText(0, in_.Byte());
        case 0x2B: {
            int dh = in_.Byte(), dv = in_.Byte();
            return moveText(dh, dv);
        }
        case 0x90:
        case 0x91:
        case 0x98:
        case 0x99:
        case 0x9A:
        case 0x9B:
            return pixels(code);
        default:
            return skip(code);
        }
    }

    // Codes that draw nothing here.
    bool skip(int code) {
        struct Length {
            int first, last, bytes;
        };
        static constexpr Length fixed[] = {{0x06, 0x06, 4}, {0x10, 0x10, 8}, {0x15, 0x16, 2}, {0x17, 0x19, 0},
                                           {0x1C, 0x1C, 0}, {0x1D, 0x1D, 6}, {0x1E, 0x1E, 0}, {0x1F, 0x1F, 6},
                                           {0xA0, 0xA0, 2}, {0xB0, 0xCF, 0}};
        for (const Length& l : fixed)
            if (code >= l.first && code <= l.last) return in_.Skip(l.bytes), true;
        if (code == 0xA1) in_.Skip(2);
        if (code < 0x20 || code == 0x8200) return false; // the latter are pixels packed as films are
        // The length is a word below 0xB0, a long from 0xD0 to 0xFF and from 0x8100 on, and twice
        // the code's high byte between 0x100 and 0x7FFF: 0x0C00 has 24 bytes. Codes 0x8000 to
        // 0x80FF have none.
        if (code < 0xB0)
            in_.Skip(in_.UShort());
        else if (code < 0x100 || code >= 0x8100)
            in_.Skip(in_.UInt());
        else if (code < 0x8000)
            in_.Skip((code >> 8) * 2);
        return true;
    }

    // pen_ keeps the unscaled end, so a chain of relative lines doesn't pile up rounding errors.
    bool line(Point to) {
        MoveTo(mapH(pen_.h), mapV(pen_.v));
        LineTo(mapH(to.h), mapV(to.v));
        pen_ = to;
        return true;
    }

    bool moveText(int dh, int dv) {
        SetPt(&text_, text_.h + dh, text_.v + dv);
        return text();
    }

    bool text() {
        std::string_view text = in_.Pascal();
        MoveTo(mapH(text_.h), mapV(text_.v));
        DrawText(text.data(), 0, static_cast<int>(text.size()));
        return true;
    }

    // The high digit is the kind of shape; the low one frames, paints, erases, inverts or fills a new shape (0 to 4) or
    // the last of that kind (8 to 12).
    bool shape(int code) {
        // 0x4A gives kind 4, verb 2 and the repeat bit: erase the last round rectangle.
        int kind = code >> 4, verb = code & 7;
        bool again = code & 8;
        if (kind <= 6) {
            if (!again) rects_[kind] = in_.GetRect();
            Rect r = map(rects_[kind]);
            // Corner sizes tell the kinds apart: the stored oval for kind 4, none for a plain
            // rectangle, and the full width and height for kind 5, which makes an oval.
            int width = kind == 4 ? scaled(oval_.h, across_) : RectWidthOf(r);
            int height = kind == 4 ? scaled(oval_.v, down_) : RectHeightOf(r);
            if (kind == 3) width = height = 0;
            if (kind == 6) {
                // The angles follow repeated arcs as well, so they are read whatever the verb is.
                int start = in_.Short(), arc = in_.Short();
                if (verb == 0) FrameArc(&r, start, arc);
                if (verb == 1 || verb == 4) PaintArc(&r, start, arc);
                return true;
            }
            if (verb == 0) {
                FrameRoundRect(&r, width, height);
                return true;
            }
            // A round rectangle's inside as a region serves all the others.
            Region inside;
            OpenRgn();
            FrameRoundRect(&r, width, height);
            CloseRgn(&inside);
            return drawInside(inside, verb);
        }
        if (kind == 7) {
            if (!again && !readPolygon()) return false;
            if (verb == 0) {
                FramePoly(&polygon_);
                return true;
            }
            Region inside;
            OpenRgn();
            FramePoly(&polygon_);
            CloseRgn(&inside);
            return drawInside(inside, verb);
        }
        if (!again) region_ = mapped(region());
        if (verb == 0)
            FrameRgn(&region_);
        else
            drawInside(region_, verb);
        return true;
    }

    // Framing never gets here, as shape handles verb 0 itself. Verbs above 4 draw nothing and
    // still count as played.
    bool drawInside(Region& inside, int verb) {
        switch (verb) {
        case 1:
            PaintRgn(&inside);
            break;
        case 2:
            EraseRgn(&inside);
            break;
        case 3:
            InvertRgn(&inside);
            break;
        case 4:
            FillRgn(&inside, &fillPattern_);
            break;
        }
        return true;
    }

    // The size counts itself and the bounds, 10 bytes, then 4 bytes a point: 26 means four points.
    // The bounds are read only to get past them.
    bool readPolygon() {
        int size = in_.UShort();
        if (size < 10) return false;
        in_.GetRect();
        polygon_.points.clear();
        for (int i = 0; i < (size - 10) / 4 && in_.Good(); ++i) {
            Point p = point();
            SetPt(&p, mapH(p.h), mapV(p.v));
            polygon_.points.push_back(p);
        }
        return in_.Good();
    }

    // The data must be read in stored order: head, both rectangles, mode, mask if the code is odd,
    // then rows. The source rectangle stays in the stored pixels' own coordinates; only the
    // destination and the mask are mapped.
    bool pixels(int code) {
        bool direct = code == 0x9A || code == 0x9B;
        if (direct) in_.Skip(4);
        StoredPixels stored;
        if (!stored.readHead(in_, direct)) return false;
        Rect from = in_.GetRect(), to = map(in_.GetRect());
        int mode = in_.Short();
        Region mask = code & 1 ? mapped(region()) : Region();
        if (!stored.readRows(in_, code >= 0x98)) return false;
        CopyBits(&stored.map(), GetPortBitMapForCopyBits(&port_), &from, &to, mode, code & 1 ? &mask : nullptr);
        return true;
    }

    // Only the one-bit form of a colour pattern is used.
    bool colorPattern(Pattern& result) {
        constexpr int kSolidColor = 2;
        int type = in_.Short();
        result = pattern();
        if (type == kSolidColor) {
            in_.Skip(6);
            return true;
        }
        // The coloured pixels are read and dropped, since the next code starts behind them.
        StoredPixels stored;
        return stored.readHead(in_, false) && stored.readRows(in_, true);
    }

    BigReader in_;
    int originH_, originV_;
    Rect to_;
    double across_, down_; // scale
    GrafPort& port_;
    // The port's clip at the start. It is set from port_, so it must be declared after it.
    Region clip_;
    bool wide_ = false;
    Point pen_, text_, oval_;
    Pattern fillPattern_;
    // Indexed by kind, 3 to 6, and unmapped, so a repeat follows a changed origin; polygon_ and
    // region_ hold port coordinates.
    Rect rects_[7];
    Polygon polygon_;
    Region region_;
};

} // namespace

// Stays set until PictureWasStopped reads and clears it, so one question covers several drawings.
static bool wasStopped = false;
bool PictureWasStopped() { return std::exchange(wasStopped, false); }

OSErr DrawPicture(PicHandle picture, const Rect* rect) {
    std::span<const uint8_t> bytes = HandleBytes(reinterpret_cast<Handle>(picture));
    if (bytes.size() < sizeof(Picture) + 2) return kDamagedPicture;
    Rect frame = (*picture)->picFrame;
    if (EmptyRect(&frame) || EmptyRect(rect)) return kDamagedPicture;
    // A drawing starts with a plain pen and leaves the port as it was.
    PenGuard pen;
    ClipGuard clip;
    GrafPort& port = CurrentPort();
    Pattern background = std::exchange(port.bkPat, {});
    PenNormal();
    ForeColor(blackColor);
    BackColor(whiteColor);
    TextFont(0), TextSize(0), TextFace(normal), TextMode(srcOr);
    // Drawing may move the handle's block.
    std::vector<uint8_t> codes(bytes.begin() + sizeof(Picture), bytes.end());
    const OSErr result = Player(codes, frame, *rect).play();
    wasStopped |= result == userCanceledErr;
    port.bkPat = background;
    return result;
}

std::optional<ImagePixels> PixelsFromPicture(PicHandle picture) {
    if (!picture || GetHandleSize(reinterpret_cast<Handle>(picture)) < 12) return std::nullopt;
    Rect frame = (*picture)->picFrame, whole;
    SetRect(&whole, 0, 0, RectWidthOf(frame), RectHeightOf(frame));
    if (EmptyRect(&whole) || static_cast<size_t>(whole.right) * whole.bottom > kMostPixels) return std::nullopt;
    std::unique_ptr<GrafPort, void (*)(GrafPort*)> port(NewPort(whole.right, whole.bottom), DisposePort);
    // Declared after the port so that it is destroyed first, while the port still exists.
    PortGuard guard(port.get());
    if (DrawPicture(picture, &whole) != noErr) return std::nullopt;
    ImagePixels image{whole.right, whole.bottom, std::move(port->pixels)};
    // If no pixel has anything in its top byte, the drawing carries no alpha and the pixels are
    // made opaque: 0x00FF0000 becomes 0xFFFF0000.
    image.hasAlpha = std::any_of(image.pixels.begin(), image.pixels.end(), [](uint32_t p) { return p >> 24; });
    if (!image.hasAlpha)
        for (uint32_t& pixel : image.pixels)
            pixel |= 0xFF000000;
    return image;
}
