/*
 * Moves values between a buffer in memory and variables, either as text or as big-endian bytes.
 * Numbers and characters pass through read and write of the base class, which copy at the shared
 * position and reset the flags first, so a failure must be noticed before the next call wipes it.
 * The text readers look one character ahead: skipBlanks fetches the first character, readDigits
 * stops on the one behind the number, and leave puts that back for the next value.
 */
#include "Source/Core/Qz/Stream.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>

// Offset 10 with direction 2 leads to 90 in a buffer of 100 bytes. A target outside the buffer
// fails and leaves the position alone, as does an unknown direction, though without failing. Going
// exactly to the end is allowed but already sets kStreamEnd.
void TQzstrstream::seek(int32_t offset, int direction) {
    flags = kStreamGood;
    const auto size = static_cast<int64_t>(buffer.size());
    if (direction < 0 || direction > 2) return;
    int64_t target = offset;
    if (direction == 1) target += static_cast<int64_t>(position);
    if (direction == 2) target = size - offset;
    if (target < 0 || target > size) {
        changestate(kStreamFailed);
        return;
    }
    position = static_cast<size_t>(target);
    if (target == size) changestate(kStreamEnd);
}

bool TQzstrstream::get(char& c) { return read(&c, 1) == 1; }

void TQzstrstream::putback(char c) {
    // The buffer is written to only when the character differs from the one that stands there.
    if (position == 0)
        changestate(kStreamFailed);
    else if (buffer[--position] != c)
        buffer[position] = c;
}

uint32_t TQzstrstream::read(void* destination, uint32_t count) {
    flags = kStreamGood;
    // Relies on the position lying within the buffer; otherwise the subtraction would wrap around
    // to a huge count.
    const auto copied = static_cast<uint32_t>(std::min<size_t>(count, buffer.size() - position));
    if (copied > 0) std::memcpy(destination, buffer.data() + position, copied);
    position += copied;
    // Taking exactly the last bytes leaves the state good; the end shows when a read asks for more
    // than is left.
    if (copied < count) changestate(kStreamEnd);
    return copied;
}

void TQzstrstream::write(const void* source, uint32_t count) {
    flags = kStreamGood;
    // At position 0 there is nothing to empty, so flushing could make no room. The test below is
    // repeated because FlushBuffer may fail or free too little; a value is written whole or not at
    // all.
    if (writable && position > 0 && count > buffer.size() - position) FlushBuffer();
    if (!writable || fail() || count > buffer.size() - position) {
        changestate(kStreamFailed);
        return;
    }
    if (count > 0) std::memcpy(buffer.data() + position, source, count);
    position += count;
}

namespace {

bool IsWhite(char c) { return c == ' ' || c == '\n' || c == '\r' || c == '\t'; }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }

} // namespace

// The first character that is not blank, 0 at the end.
char TQzTextStream::skipBlanks() {
    char c = 0;
    while (get(c))
        if (!IsWhite(c)) return c;
    return 0;
}

// Takes the character that ended a number or word back, unless it was a blank or the end.
void TQzTextStream::leave(char terminator) {
    // At the end the last get did not advance, so a putback would step onto a character already
    // used and the next value would read it again.
    if (!eof() && !IsWhite(terminator)) putback(terminator);
}

// Reads digits from c on; c is the character behind them afterwards. False without a digit.
bool TQzTextStream::readDigits(char& c, uint32_t& value) {
    // Without a digit both c and value stay as they were. When the text ends behind a digit, c
    // still holds that digit, since a failed get does not change it; callers therefore ask eof
    // before they judge c.
    if (!IsDigit(c)) return false;
    value = 0;
    do
        value = value * 10 + static_cast<uint32_t>(c - '0');
    while (get(c) && IsDigit(c));
    return true;
}

TQzTextStream& TQzTextStream::operator>>(int32_t& value) {
    char c = skipBlanks();
    const bool negative = c == '-';
    if (c == '-' || c == '+') get(c);
    uint32_t magnitude = 0;
    if (!readDigits(c, magnitude)) {
        value = 0;
        changestate(kStreamFailed);
        return *this;
    }
    // Negated while unsigned, so that -2147483648 works: its magnitude 0x80000000 has no positive
    // int32_t.
    value = static_cast<int32_t>(negative ? 0 - magnitude : magnitude);
    leave(c);
    return *this;
}

TQzTextStream& TQzTextStream::operator>>(uint32_t& value) {
    char c = skipBlanks();
    const bool negative = c == '-';
    if (negative) get(c);
    uint32_t magnitude = 0;
    if (!readDigits(c, magnitude)) {
        // The signed reader sets 0 here; this one keeps the old value. It also takes no leading
        // plus sign.
        changestate(kStreamFailed);
        return *this;
    }
    value = negative ? 0 - magnitude : magnitude;
    leave(c);
    return *this;
}

TQzTextStream& TQzTextStream::operator>>(int16_t& value) {
    int32_t wide = value;
    *this >> wide;
    value = static_cast<int16_t>(wide);
    return *this;
}

TQzTextStream& TQzTextStream::operator>>(uint16_t& value) {
    // Starts from the old value, which thus survives a failed read.
    uint32_t wide = value;
    *this >> wide;
    value = static_cast<uint16_t>(wide);
    return *this;
}

// The value is assigned only at the very end, so a failure keeps the old one. For -1.5e2 the sign
// is -1, the whole part 1, the fraction makes it 1.5, the exponent 150, and the result is -150.
TQzTextStream& TQzTextStream::operator>>(double& value) {
    const auto fail = [this]() -> TQzTextStream& { return changestate(kStreamFailed), *this; };
    char c = skipBlanks();
    const double sign = c == '-' ? -1 : 1;
    if (c == '-' || c == '+') get(c);
    uint32_t whole = 0;
    if (!readDigits(c, whole) && c != '.') return fail();
    double magnitude = whole;
    if (!eof() && c == '.')
        for (double place = 0.1; get(c) && IsDigit(c); place /= 10)
            magnitude += (c - '0') * place;
    if (!eof() && (c == 'e' || c == 'E')) {
        get(c);
        const bool negative = c == '-';
        if (c == '-' || c == '+') get(c);
        uint32_t exponent = 0;
        if (eof() || !readDigits(c, exponent)) return fail();
        // Exponents above 4 or below -5 give 0: 1e4 reads as 10000, 1e5 as 0. The factor -1.0
        // makes the unsigned exponent a double before it is negated.
        magnitude =
            exponent <= (negative ? 5u : 4u) ? magnitude * std::pow(10.0, negative ? -1.0 * exponent : exponent) : 0;
    }
    // Colons and slashes behind a number are swallowed as separators, so 3:4 can be read as 3 and
    // then 4.
    while (!eof() && (c == ':' || c == '/'))
        get(c);
    leave(c);
    value = sign * magnitude;
    return *this;
}

TQzTextStream& TQzTextStream::operator>>(float& value) {
    double wide = value;
    *this >> wide;
    value = static_cast<float>(wide);
    return *this;
}

TQzTextStream& TQzTextStream::operator>>(char& value) {
    value = skipBlanks();
    return *this;
}

TQzTextStream& TQzTextStream::operator>>(bool& value) {
    skipBlanks();
    // The character found is used up and its value does not count: 0 reads as true as well.
    value = !eof();
    return *this;
}

void TQzTextStream::readWord(char* destination, uint32_t size) {
    std::string word;
    for (char c = skipBlanks(); !eof() && c != 0; get(c)) {
        if (IsWhite(c)) {
            putback(c);
            break;
        }
        word += c;
    }
    // The size must be at least 1, or size - 1 wraps around. A longer word is consumed whole but
    // stored cut: with size 4, table becomes tab.
    const size_t copied = std::min<size_t>(word.size(), size - 1);
    std::memcpy(destination, word.data(), copied);
    destination[copied] = 0;
}

TQzTextStream& TQzTextStream::operator>>(TQzString& value) {
    constexpr size_t kLongest = 256;
    std::string text;
    char c = skipBlanks();
    const bool quoted = c == '"';
    if (quoted) get(c);
    // The end is tested before the backslash, so an escaped quote or blank joins the text without
    // ending it. Characters beyond the limit are still consumed, which leaves the stream behind
    // the whole text.
    for (; !eof(); get(c)) {
        if (quoted ? c == '"' : IsWhite(c)) break;
        if (c == '\\' && !get(c)) break;
        if (text.size() < kLongest) text += c;
    }
    value.FromCPtr(text.c_str());
    return *this;
}

TQzTextStream& TQzTextStream::operator<<(const char* value) {
    write(value, static_cast<uint32_t>(std::strlen(value)));
    return *this;
}
TQzTextStream& TQzTextStream::operator<<(char value) {
    put(value);
    return *this;
}
TQzTextStream& TQzTextStream::operator<<(int32_t value) { return *this << std::to_string(value).c_str(); }
TQzTextStream& TQzTextStream::operator<<(uint32_t value) { return *this << std::to_string(value).c_str(); }

TQzTextStream& TQzTextStream::operator<<(double value) {
    constexpr int kPrecision = 8;
    std::string text = value < 0 ? "-" : "";
    value = std::fabs(value);
    // Written as a negation so that it catches NaN too, which like large values must not reach the
    // cast to int32_t.
    if (!(value < INT32_MAX)) return *this << (text + std::to_string(INT32_MAX)).c_str();
    double rest = value - std::floor(value);
    text += std::to_string(static_cast<int32_t>(value));
    // Digits are cut off, not rounded.
    for (int i = 0; i < kPrecision && rest > 1e-32; ++i) {
        // The point comes with the first decimal, so 3.0 is written as 3 and 2.25 as 2.25.
        if (i == 0) text += '.';
        rest *= 10;
        const double digit = std::floor(rest);
        text += static_cast<char>('0' + static_cast<int>(digit));
        rest -= digit;
    }
    return *this << text.c_str();
}

TQzTextStream& TQzTextStream::operator<<(float value) {
    // Rounded to nine decimals first, because the writer for double cuts off after eight.
    return *this << std::floor(static_cast<double>(value) * 1e9 + 0.5) * 1e-9;
}

TQzTextStream& TQzTextStream::operator<<(const TQzString& value) {
    std::string text = "\"";
    for (const char* c = value.StrGet(); *c; ++c) {
        // Escaped as operator>> expects it; a bare quote would end the text there.
        if (*c == '\\' || *c == '"') text += '\\';
        text += *c;
    }
    return *this << (text + '"').c_str();
}

// Reader and writer both choose the width of the length by this, so a string must be read into one
// of the same sort as it was written from.
static bool HasByteLength(const TQzString& value) { return !value.IsDynamic() && value.MaxLength() < 256; }

TQzByteSwapStream& TQzByteSwapStream::operator>>(TQzString& value) {
    uint32_t length = 0;
    if (HasByteLength(value)) {
        uint8_t shortLength = 0;
        *this >> shortLength;
        length = shortLength;
    } else {
        *this >> length;
    }
    // Emptied first, so that a failure below does not leave the old text.
    value.SetLength(0);
    if (fail()) return *this;
    if (length > buffer.size() - position) {
        changestate(kStreamFailed);
        return *this;
    }
    value.FromText(buffer.data() + position, length);
    value.TranslateAfterRead();
    position += length;
    return *this;
}

TQzByteSwapStream& TQzByteSwapStream::operator<<(const TQzString& value) {
    if (HasByteLength(value))
        *this << static_cast<uint8_t>(value.ByteLength());
    else
        *this << value.ByteLength();
    // Skipped after a failed length, since write would reset the flags and could hide that
    // failure.
    if (good()) write(value.StrGet(), value.ByteLength());
    return *this;
}
