// The record in which files keep a text, big-endian.
#include "Source/Text/TextLayer.h"

namespace {

// What each version has brought.
constexpr uint16_t kOldest = 1, kWithCurve = 2, kInPoints = 3, kWithMethods = 4, kLastKnown = 10;
// The length of the whole record stands behind the two bytes of the version. PackData writes a
// zero there first and patches it at the end.
constexpr size_t kSizeOffset = 2;
// The low six bits of a byte whose upper two hold the justification.
constexpr uint8_t kFlatColour = 0, kColorMethodBits = 0x3F;
constexpr int kJustificationShift = 6;

// A pattern lends its first pixel.
bool UnpackColorPattern(BigReader& in, uint32_t& colour) {
    if (in.Byte() == kFlatColour) return colour = in.UInt(), true;
    const Rect r = in.GetRect();
    const int width = r.right - r.left, height = r.bottom - r.top;
    // Checked before the product is made, since a negative side would turn into a huge unsigned
    // length.
    if (width < 0 || height < 0) return false;
    // The whole block is taken from the reader, four bytes for each pixel, so that the next field
    // is found behind it: 8 by 8 pixels move it on by 256 bytes.
    colour = BigReader(in.Bytes(size_t{4} * width * height)).UInt();
    return true;
}

// How large the text is, how it is turned and how it and its shadow are painted.
text_parameters UnpackMeasures(BigReader& in) {
    const auto point = [&] {
        // In the record y comes before x, so it is read into a name of its own first.
        const float y = in.Short();
        return Vector2D{static_cast<float>(in.Short()), y};
    };
    text_parameters p;
    for (float* value : {&p.point_size, &p.ratio, &p.angle, &p.slant, &p.tracking, &p.leading, &p.body.opacity,
                         &p.body.blur, &p.body.direction})
        *value = in.Get<float>();
    p.centre = point();
    for (float* value : {&p.shadow.opacity, &p.shadow.blur, &p.shadow.direction})
        *value = in.Get<float>();
    p.shadow_offset = point();
    return p;
}

} // namespace

// The order of the writes is the order in which UnpackData reads, so a field changed here must
// change there too.
std::vector<uint8_t> CText::PackData() const {
    const text_parameters& p = fParameters;
    const std::string text = GetText(), font = p.font;
    const auto whole = [](float value) { return static_cast<int>(std::lround(value)); };
    const auto byte = [](int value) { return static_cast<uint8_t>(value); };
    BigWriter out;
    out.Short(kWithMethods).Short(0).Short(static_cast<int>(text.size())).Short(static_cast<int>(font.size()));
    for (const float value : {p.point_size, p.ratio, p.angle, p.slant, p.tracking, p.leading, p.body.opacity,
                              p.body.blur, p.body.direction})
        out.Put<float>(value);
    out.Short(whole(p.centre.y)).Short(whole(p.centre.x));
    out.Put<float>(p.shadow.opacity).Put<float>(p.shadow.blur).Put<float>(p.shadow.direction);
    out.Short(whole(p.shadow_offset.y)).Short(whole(p.shadow_offset.x));
    // The first zero lies where version 1 has its switches, and UnpackData skips the other three.
    // A justification of 2 gives 0x80 in the shared byte.
    out.Byte(0).Byte(byte(p.justification << kJustificationShift | fColorMethods)).Zeros(3).Byte(fEditingShadow);
    out.Byte(byte(p.shadow_method)).Byte(byte(p.body.blur_method)).Byte(byte(p.shadow.blur_method));
    out.Byte(fStoredFlag).Byte(byte(p.justification)).Byte(0);
    out.Text(text).Text(font);
    out.Byte(kFlatColour).Int(p.body.colour).Byte(kFlatColour).Int(p.shadow.colour);
    GetCurve().PackData(out.Short(p.curve_mode));
    // The shadow's offset was rounded to whole numbers above; here it follows exactly.
    out.Short(p.body.method).Short(p.shadow.method).Put<float>(p.shadow_offset.x).Put<float>(p.shadow_offset.y);
    out.PatchAt<uint16_t>(kSizeOffset, static_cast<uint16_t>(out.Size()));
    return out.Release();
}

bool CText::HasCurve(std::span<const uint8_t> record) {
    const uint16_t version = BigReader(record).UShort();
    return version >= kWithCurve && version <= kLastKnown;
}

bool CText::UnpackData(std::span<const uint8_t> record, bool hostOrderCurveFloats) {
    BigReader in(record);
    // A version outside 2 to 10 is read by the layout of version 1.
    const uint16_t version = HasCurve(record) ? GetBig<uint16_t>(record.data()) : kOldest;
    in.Skip(4);
    const size_t text_length = in.UShort(), font_length = in.UShort();
    text_parameters p = UnpackMeasures(in);
    const uint8_t flags = in.Byte(), methods = in.Byte();
    fColorMethods = methods & kColorMethodBits;
    in.Skip(2);
    // Version 1 keeps its switches as single bits, so its shadow method can be just 0 or 1. Later
    // ones give each a byte.
    if (version == kOldest) {
        const auto bit = [flags](int number) { return flags >> number & 1; };
        p.shadow_method = bit(3), fEditingShadow = bit(4), fStoredFlag = bit(5);
        p.shadow.blur_method = bit(6), p.body.blur_method = bit(7);
        p.justification = methods >> kJustificationShift;
    } else {
        in.Skip(1);
        fEditingShadow = in.Byte();
        p.shadow_method = in.Byte(), p.body.blur_method = in.Byte(), p.shadow.blur_method = in.Byte();
        fStoredFlag = in.Byte();
        p.justification = in.Byte();
        in.Skip(1);
    }

    const std::string_view text = in.Text(text_length);
    p.set_font(in.Text(font_length));
    if (!UnpackColorPattern(in, p.body.colour) || !UnpackColorPattern(in, p.shadow.colour)) return false;
    DTCurve curve;
    if (version >= kWithCurve) {
        p.curve_mode = in.Short() & 0xFF;
        if (!curve.UnpackData(in, hostOrderCurveFloats)) return false;
    }
    if (version >= kWithMethods) {
        p.body.method = in.Short(), p.shadow.method = in.Short();
        // Takes the place of the rounded offset from UnpackMeasures. Items in braces are evaluated
        // from left to right, so x is read first.
        p.shadow_offset = {in.Get<float>(), in.Get<float>()};
    }
    if (version < kInPoints) p.point_size /= PixelsPerPoint();
    // One question to the reader covers all the fields above, and it comes before the parameters,
    // the curve and the text are set.
    if (!in.Good() || text_length > kLongestText || !SetParameters(p)) return false;
    SetCurve(curve, p.centre);
    // The text ends at its first null. Without one, find gives npos and substr keeps everything.
    ChangeText(text.substr(0, text.find('\0')));
    return true;
}
