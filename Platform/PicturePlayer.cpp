/*
 * Plays a recorded QuickDraw picture into the current port, or into a port of its own to get its
 * pixels. DrawPicture copies the codes out of the handle, gives the port a plain state and starts
 * Player; play fetches one code after another, and step reads its data and draws. The reader's
 * position is shared by all of this, so a code must be read to its last byte even when nothing is
 * drawn, or the codes after it are misread. Damage found halfway ends the drawing with an error,
 * and what was drawn before it stays.
 */
#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Images.h"
#include "Platform/PackBits.h"
#include "Platform/PortDrawing.h"

namespace {

constexpr OSErr kDamagedPicture = -50;
constexpr size_t kMostPixels = 100'000'000;

// Pixels as a drawing stores them, in the colours of the screen.
struct StoredPixels {
    // Its baseAddr points into whichever vector below was filled, so it holds only while this
    // struct lives and that vector is not resized.
    PixMap map;
    std::vector<uint32_t> words; // colours
    std::vector<uint8_t> bits;   // or one bit a pixel
    Rect from, to;
    int mode = srcCopy;
    std::optional<Region> mask;
};

// Keeps the picture's state from code to code. The pen, text position and rectangles stay in
// picture coordinates and are mapped when drawn, while polygon_ and region_ are kept already
// mapped. The frame must not be empty, since the scales divide by its size.
class Player {
public:
    Player(std::span<const uint8_t> codes, const Rect& frame, const Rect& to)
        : in_(codes), originH_(frame.left), originV_(frame.top), to_(to),
          across_(static_cast<double>(RectWidthOf(to)) / RectWidthOf(frame)),
          down_(static_cast<double>(RectHeightOf(to)) / RectHeightOf(frame)), port_(CurrentPort()), clip_(port_.clip) {}

    // Success needs the end code 0xFF; running out of data first counts as damage. A first byte of
    // 0x11 means one-byte codes. Otherwise 0x02FF must stand at offset 2, and codes take two
    // bytes.
    OSErr play() {
        if (in_.Byte() == 0x11) {
            in_.Skip(1);
        } else {
            in_.Seek(2);
            wide_ = in_.UShort() == 0x02FF;
            if (!wide_) return kDamagedPicture;
        }
        while (in_.Good()) {
            // Two-byte codes start at even offsets, so an odd amount of data, such as a string of
            // 4 letters with its length byte, is followed by one byte of padding.
            if (wide_ && in_.Position() % 2) in_.Skip(1);
            int code = wide_ ? in_.UShort() : in_.Byte();
            if (in_.Good() && code == 0xFF) return noErr;
            if (in_.Good() && !step(code)) return kDamagedPicture;
        }
        return kDamagedPicture;
    }

private:
    // Clamps before the cast, as converting a double beyond the range of int is undefined. Halves
    // round upwards on both sides of zero: 2.5 gives 3 and -2.5 gives -2.
    static int scaled(int value, double by) {
        return static_cast<int>(std::floor(std::clamp(value * by, -1e6, 1e6) + 0.5));
    }
    int mapH(int h) const { return to_.left + scaled(h - originH_, across_); }
    int mapV(int v) const { return to_.top + scaled(v - originV_, down_); }
    // Maps edges and not sizes, so rectangles that touch in the picture still touch after
    // rounding.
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
    // Braces evaluate from left to right, so red, green and blue are read in their stored order;
    // function arguments would not promise that.
    RGBColor color() { return {in_.UShort(), in_.UShort(), in_.UShort()}; }
    Pattern pattern() {
        Pattern p;
        for (uint8_t& row : p.pat)
            row = in_.Byte();
        return p;
    }

    // Size, bounds, then for other shapes each row where the spans change, with the places where they do.
    Region region() {
        // The size counts itself and the bounds, 2 + 8 = 10 bytes, so a plain rectangle has
        // nothing more.
        int size = in_.UShort();
        Rect bounds = in_.GetRect();
        if (size <= 10) return Region(bounds);
        size_t end = in_.Position() + size - 10;
        std::vector<Rect> rects;
        // The sorted places where the current row goes in or out of the region. A place named
        // again is taken out: 0, 10 and then, at a lower row, 10, 20 leave 0, 20.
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
            // The next row's top closes the band above it, so edges is turned into rectangles
            // before that row changes it.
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

    // False makes play give up. Cases that return true without looking at the reader rely on play,
    // which tests Good before the next code.
    bool step(int code) {
        if (code >= 0x30 && code < 0x90) return shape(code);
        switch (code) {
        case 0x00:
            return true;
        case 0x01:
            // Cuts the clip the port had at the start, not the last one, so a picture can widen
            // its clip again but not go beyond the caller's.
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
        case 0x0B:
            oval_ = point();
            return true;
        case 0x0C:
            // Moving the origin by 10 draws later coordinates 10 units further left, as mapH
            // subtracts it.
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
            // The offsets are signed bytes counted from pen_: 0xFE is -2.
            int dh = static_cast<int8_t>(in_.Byte()), dv = static_cast<int8_t>(in_.Byte());
            Point end;
            SetPt(&end, pen_.h + dh, pen_.v + dv);
            return line(end);
        }
        case 0x28:
            text_ = point();
            return text();
        case 0x29:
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
        if (code <= 0x14) return false; // colour patterns are not understood
        // The code itself tells the form of its length: 16 bits up to 0xAF, 32 bits up to 0xFF and
        // from 0x8100, and between 0x100 and 0x7FFF twice the high byte, so 0x0C00 skips 24 bytes.
        // 0x8000 to 0x80FF have no data.
        if (code < 0xB0)
            in_.Skip(in_.UShort());
        else if (code < 0x100 || code >= 0x8100)
            in_.Skip(in_.UInt());
        else if (code < 0x8000)
            in_.Skip((code >> 8) * 2);
        return true;
    }

    bool line(Point to) {
        MoveTo(mapH(pen_.h), mapV(pen_.v));
        LineTo(mapH(to.h), mapV(to.v));
        // Kept unscaled, so that rounding does not add up along a chain of lines.
        pen_ = to;
        return true;
    }

    // Offsets count from where the last string began, not from its end, since text leaves text_
    // alone.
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
        // 0x3A is kind 3, verb 2 and again: erase the last rectangle.
        int kind = code >> 4, verb = code & 7;
        bool again = code & 8;
        if (kind <= 6) {
            if (!again) rects_[kind] = in_.GetRect();
            Rect r = map(rects_[kind]);
            // The corner ovals decide the form: none for a rectangle, the size last set for a
            // round one, and the full width and height for an oval.
            int width = kind == 4 ? scaled(oval_.h, across_) : RectWidthOf(r);
            int height = kind == 4 ? scaled(oval_.v, down_) : RectHeightOf(r);
            if (kind == 3) width = height = 0;
            if (kind == 6) {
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

    bool readPolygon() {
        // The size counts itself and the bounds, so 26 means (26 - 10) / 4 = 4 points.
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

    bool pixels(int code) {
        StoredPixels stored;
        if (!readPixels(code, stored)) return false;
        Rect to = map(stored.to);
        Region mask = stored.mask ? mapped(*stored.mask) : Region();
        if (EmptyRect(&stored.from) || EmptyRect(&to)) return true;
        CopyBits(&stored.map, GetPortBitMapForCopyBits(&port_), &stored.from, &to, stored.mode,
                 stored.mask ? &mask : nullptr);
        return true;
    }

    bool readPixels(int code, StoredPixels& stored);
    bool readRow(std::span<uint8_t> row, bool packed, int unit);

    BigReader in_;
    int originH_, originV_;
    Rect to_;
    double across_, down_; // scale
    GrafPort& port_;
    Region clip_;
    bool wide_ = false;
    Point pen_, text_, oval_;
    Pattern fillPattern_;
    Rect rects_[7];
    Polygon polygon_;
    Region region_;
};

bool Player::readRow(std::span<uint8_t> row, bool packed, int unit) {
    // A packed row has its length in front, in two bytes if it unpacks to more than 250 and in one
    // otherwise; a plain row has none.
    size_t size = packed ? (row.size() > 250 ? in_.UShort() : in_.Byte()) : row.size();
    std::span<const uint8_t> data = in_.Bytes(size);
    if (!in_.Good()) return false;
    if (packed) return UnpackBytes(data, row, unit);
    std::copy(data.begin(), data.end(), row.begin());
    return true;
}

bool Player::readPixels(int code, StoredPixels& stored) {
    bool direct = code == 0x9A || code == 0x9B;
    if (direct) in_.Skip(4);
    int rowBytes = in_.UShort();
    // The top bit tells a map with its own depth and colours from a plain bitmap: 0x8028 is such a
    // map with rows of 40 bytes.
    bool isColor = rowBytes & 0x8000;
    rowBytes &= 0x3FFF;
    PixMap& map = stored.map;
    map.bounds = in_.GetRect();
    int packType = 0, planes = 1;
    map.pixelSize = 1;
    std::vector<uint32_t> table;
    if (isColor || direct) {
        in_.Skip(2);
        packType = in_.Short();
        in_.Skip(4 + 8 + 2);
        map.pixelSize = in_.Short();
        planes = in_.Short();
        in_.Skip(2 + 12);
        if (!direct) {
            in_.Skip(4);
            bool inOrder = in_.UShort() & 0x8000;
            // The table gives its last index, so 15 means 16 entries and -1 none.
            int last = in_.Short();
            for (int i = 0; i <= last && in_.Good(); ++i) {
                size_t value = in_.UShort();
                if (inOrder) value = i;
                uint32_t word = WordOf(color());
                if (value > 255) return false;
                table.resize(std::max(table.size(), value + 1));
                table[value] = word;
            }
        }
    }
    stored.from = in_.GetRect();
    stored.to = in_.GetRect();
    stored.mode = in_.Short();
    if (code & 1) stored.mask = region();

    int width = RectWidthOf(map.bounds), height = RectHeightOf(map.bounds), depth = map.pixelSize;
    bool known = direct ? depth == 16 || depth == 32 : depth == 1 || depth == 2 || depth == 4 || depth == 8;
    // Tested before the pixel memory is taken. A row must hold its pixels (10 of 4 bits need 5
    // bytes), which keeps the loops below within it, and as each row takes at least one byte, a
    // short picture cannot claim a huge height.
    if (!in_.Good() || !known || width <= 0 || height <= 0 || static_cast<size_t>(width) * height > kMostPixels ||
        rowBytes * 8 < width * depth || in_.Left() < static_cast<size_t>(height))
        return false;

    bool packed = code >= 0x98 && rowBytes >= 8 && packType != 1;
    // Packed 32-bit rows hold whole planes without the padding, so 10 pixels unpack to 30 bytes,
    // or 40 with a fourth plane.
    if (direct && depth == 32 && packed && packType != 2) rowBytes = width * (planes == 4 ? 4 : 3);
    if (direct && packType == 2) {
        packed = false;
        rowBytes = width * 3;
        planes = 0; // red, green, blue pixel by pixel
    }
    std::vector<uint8_t> row(rowBytes);
    if (!isColor && !direct) {
        stored.bits.resize(static_cast<size_t>(rowBytes) * height);
        for (int y = 0; y < height; ++y)
            if (!readRow(std::span(stored.bits).subspan(static_cast<size_t>(y) * rowBytes, rowBytes), packed, 1))
                return false;
        map.baseAddr = reinterpret_cast<Ptr>(stored.bits.data());
        map.rowBytes = rowBytes;
        return true;
    }

    // An 8-bit pixel can name any of 256 entries; those the table lacks become 0.
    table.resize(256);
    stored.words.resize(static_cast<size_t>(width) * height);
    for (int y = 0; y < height; ++y) {
        if (!readRow(row, packed, depth == 16 ? 2 : 1)) return false;
        uint32_t* to = &stored.words[static_cast<size_t>(y) * width];
        for (int x = 0; x < width; ++x) {
            if (depth == 16) {
                uint32_t c = GetBig<uint16_t>(&row[2 * x]);
                // Repeats the high bits below, so that the whole range is reached: 31 becomes 255
                // and 16 becomes 132.
                auto wide = [](uint32_t five) { return five << 3 | five >> 2; };
                to[x] = wide(c >> 10 & 31) << 16 | wide(c >> 5 & 31) << 8 | wide(c & 31);
            } else if (depth == 32 && planes == 0) {
                to[x] = uint32_t{row[3 * x]} << 16 | uint32_t{row[3 * x + 1]} << 8 | row[3 * x + 2];
            } else if (depth == 32 && !packed) {
                to[x] = GetBig<uint32_t>(&row[4 * x]);
            } else if (depth == 32) {
                // Planes lie one after another. With four planes and a width of 10, pixel 2 has
                // its top byte at 2, red at 12, green at 22 and blue at 32.
                const uint8_t* c = &row[planes == 4 ? width + x : x];
                to[x] = uint32_t{c[0]} << 16 | uint32_t{c[width]} << 8 | c[2 * width];
                if (planes == 4) to[x] |= uint32_t{row[x]} << 24;
            } else {
                int bit = x * depth;
                // The leftmost pixel has the highest bits: at depth 4, pixel 3 starts at bit 12,
                // so byte 1 is shifted by 8 - 4 - 4 = 0.
                to[x] = table[row[bit >> 3] >> (8 - depth - (bit & 7)) & ((1 << depth) - 1)];
            }
        }
    }
    map.pixelSize = 32;
    map.rowBytes = width * 4;
    map.baseAddr = reinterpret_cast<Ptr>(stored.words.data());
    return true;
}

} // namespace

OSErr DrawPicture(PicHandle picture, const Rect* rect) {
    std::span<const uint8_t> bytes = HandleBytes(reinterpret_cast<Handle>(picture));
    if (bytes.size() < sizeof(Picture) + 2) return kDamagedPicture;
    Rect frame = (*picture)->picFrame;
    if (EmptyRect(&frame) || EmptyRect(rect)) return kDamagedPicture;
    // A drawing starts with a plain pen and leaves the port as it was.
    PenGuard pen;
    ClipGuard clip;
    GrafPort& port = CurrentPort();
    // Put back by hand below, so a return added in between would lose it.
    Pattern background = std::exchange(port.bkPat, {});
    PenNormal();
    ForeColor(blackColor);
    BackColor(whiteColor);
    TextFont(0), TextSize(0), TextFace(normal), TextMode(srcOr);
    // Drawing may move the handle's block.
    std::vector<uint8_t> codes(bytes.begin() + sizeof(Picture), bytes.end());
    OSErr result = Player(codes, frame, *rect).play();
    port.bkPat = background;
    return result;
}

std::optional<ImagePixels> PixelsFromPicture(PicHandle picture) {
    if (!picture || GetHandleSize(reinterpret_cast<Handle>(picture)) < 12) return std::nullopt;
    Rect frame = (*picture)->picFrame, whole;
    SetRect(&whole, 0, 0, RectWidthOf(frame), RectHeightOf(frame));
    if (EmptyRect(&whole) || static_cast<size_t>(whole.right) * whole.bottom > kMostPixels) return std::nullopt;
    // Declared before the guard, so that the port still exists when the guard is destroyed.
    std::unique_ptr<GrafPort, void (*)(GrafPort*)> port(NewPort(whole.right, whole.bottom), DisposePort);
    PortGuard guard(port.get());
    if (DrawPicture(picture, &whole) != noErr) return std::nullopt;
    ImagePixels image{whole.right, whole.bottom, std::move(port->pixels)};
    // Without a single top byte set, the picture knows no transparency and its pixels become
    // opaque: 0x00336699 turns into 0xFF336699. One is enough to leave them as they are.
    image.hasAlpha = std::any_of(image.pixels.begin(), image.pixels.end(), [](uint32_t p) { return p >> 24; });
    if (!image.hasAlpha)
        for (uint32_t& pixel : image.pixels)
            pixel |= 0xFF000000;
    return image;
}
