/*
 * Stores, edits, searches and compares byte strings held as a buffer, a length and a capacity. New
 * text enters through FromText or Append, which ask the virtual Grow for room and then cut to the
 * capacity they really have, so the same code serves fixed and growing strings. Each edit keeps a
 * zero at text[length]. The buffer is null only in a growing string that has not obtained storage,
 * and its length is then 0.
 */
#include "Source/Core/Qz/ByteString.h"

#include "Platform/Basics/Text.h"
#include "Source/Core/Allocator.h"
#include "Source/Core/Qz/UnicodeString.h"

#include <algorithm>
#include <cstring>
#include <string_view>

void TQzString::FromText(const char* source, uint32_t bytes) {
    // Text ends at the first zero byte, even when more bytes are announced. With 0 bytes the
    // source is not read at all.
    if (bytes > 0) bytes = static_cast<uint32_t>(strnlen(source, bytes));
    if (bytes > capacity) Grow(bytes);
    length = std::min(bytes, capacity);
    if (!text) return;
    // The source may overlap this string's own text, hence memmove. Such a source cannot cause
    // growth, as it ends within the present length.
    if (length > 0) std::memmove(text, source, length);
    text[length] = 0;
}

void TQzString::FromCPtr(const char* source) {
    if (source) FromText(source, static_cast<uint32_t>(std::strlen(source)));
}

// The first byte is the length, the text follows it.
void TQzString::FromPPtr(const unsigned char* source) {
    if (source) FromText(reinterpret_cast<const char*>(source) + 1, source[0]);
}

// The destination needs room for Length() + 1 bytes.
void TQzString::ToCPtr(char* destination) const { std::memcpy(destination, StrGet(), length + 1); }

void TQzString::ToPPtr(unsigned char* destination) const { SetPascal(destination, {StrGet(), length}); }

TQzString& TQzString::operator=(const TQzString& other) {
    if (this != &other) FromText(other.StrGet(), other.length);
    return *this;
}

void TQzString::Append(const char* source, uint32_t bytes) {
    const std::string appended(source, bytes); // the source may be this string, whose storage moves
    if (length + bytes > capacity) Grow(length + bytes);
    if (!text) return;
    // What does not fit is dropped, also after a failed Grow: a string of capacity 15 that holds
    // 12 bytes takes 3 of 5.
    bytes = std::min(bytes, capacity - length);
    std::memcpy(text + length, appended.data(), bytes);
    length += bytes;
    text[length] = 0;
}

TQzString& TQzString::operator+=(const TQzString& other) { return Append(other.StrGet(), other.length), *this; }

TQzString& TQzString::operator+=(char c) { return Append(&c, 1), *this; }

bool TQzString::operator<(const TQzString& other) const { return QzCompareStrings(*this, other) < 0; }
bool TQzString::operator>(const TQzString& other) const { return QzCompareStrings(*this, other) > 0; }
bool TQzString::operator<=(const TQzString& other) const { return QzCompareStrings(*this, other) <= 0; }
bool TQzString::operator>=(const TQzString& other) const { return QzCompareStrings(*this, other) >= 0; }

bool TQzString::operator==(const TQzString& other) const { return std::strcmp(StrGet(), other.StrGet()) == 0; }

bool TQzString::IsEqualNotCaseSensitive(const TQzString& other) const {
    // Works on growing copies, so neither operand is changed or cut.
    TQzDynamicString a(*this), b(other);
    QzUpperString(a);
    QzUpperString(b);
    return a == b;
}

uint8_t TQzString::GetCharAt(int32_t i) const {
    // A negative index reads the first character, not 0.
    const auto position = static_cast<uint32_t>(std::max(i, 0));
    return position < length ? static_cast<uint8_t>(text[position]) : 0;
}

int32_t TQzString::SearchStr(const TQzString& sought, int32_t start) const {
    // This also turns away an empty string, whose buffer may be null, so even an empty sought text
    // is not found there.
    if (start < 0 || static_cast<uint32_t>(start) >= length) return -1;
    const size_t found = std::string_view(text, length).find(sought.StrGet(), static_cast<size_t>(start));
    return found == std::string_view::npos ? -1 : static_cast<int32_t>(found);
}

int32_t TQzString::FindCharPos(char c, int32_t start) const {
    if (start < 0 || static_cast<uint32_t>(start) >= length) return -1;
    const size_t found = std::string_view(text, length).find(c, static_cast<size_t>(start));
    return found == std::string_view::npos ? -1 : static_cast<int32_t>(found);
}

int32_t TQzString::FindCharPosFromRight(char c, int32_t start) const {
    if (start < 0 || static_cast<uint32_t>(start) >= length) return -1;
    // Finds the last match at or before start: for '.' in "a.b.c", start 2 gives 1.
    const size_t found = std::string_view(text, length).rfind(c, static_cast<size_t>(start));
    return found == std::string_view::npos ? -1 : static_cast<int32_t>(found);
}

int32_t TQzString::FindCharPosFromRight(char c) const {
    return FindCharPosFromRight(c, static_cast<int32_t>(length) - 1);
}

void TQzString::SetLength(uint32_t n) {
    // Can only shorten. An empty string always returns here, so a null buffer is never written.
    if (n >= length) return;
    length = n;
    text[length] = 0;
}

void TQzString::SubString(uint32_t start, uint32_t count) {
    if (start >= length) return SetLength(0);
    // The front goes first, then the length is cut: 2 and 3 on "abcdef" leave "cdef", then "cde".
    if (start > 0) EraseStr(0, static_cast<int32_t>(start));
    SetLength(count);
}

bool TQzString::EraseStr(int32_t start, int32_t count) {
    if (start < 0 || count < 1 || static_cast<uint32_t>(start) >= length) return false;
    const uint32_t from = static_cast<uint32_t>(start);
    const uint32_t erased = std::min(static_cast<uint32_t>(count), length - from);
    // The extra byte carries the terminating zero along: erasing 2 bytes at 1 from "abcdef" moves
    // 4 bytes and leaves "adef".
    std::memmove(text + from, text + from + erased, length - from - erased + 1);
    length -= erased;
    return true;
}

void TQzString::InsertStr(const TQzString& inserted, int32_t i) {
    if (i < 0 || static_cast<uint32_t>(i) > length || inserted.length == 0) return;
    // Builds the result apart from the buffer, so a string can be inserted into itself. In a fixed
    // string the end is lost: 3 bytes put into 14 of 15 push out the last 2.
    std::string whole(StrGet(), length);
    whole.insert(static_cast<size_t>(i), inserted.StrGet(), inserted.length);
    FromText(whole.data(), static_cast<uint32_t>(whole.size()));
}

int32_t TQzString::ToInt32() const {
    std::string digits(StrGet());
    std::erase(digits, ',');
    // Reading stops at the first character that is no digit, and text without a number gives 0.
    // Values out of range are clamped: "3,000,000,000" gives 2147483647.
    const long long value = std::strtoll(digits.c_str(), nullptr, 10);
    return static_cast<int32_t>(std::clamp<long long>(value, INT32_MIN, INT32_MAX));
}

void TQzString::TranslateAfterRead() {
    if (GetCharAt(0) != '@') return;
    // "@WCtrl@MCmd" loses its first 8 bytes and leaves "Cmd"; "@MCmd@WCtrl" becomes "Cmd@WCtrl"
    // and is cut at the next '@'. Without "@M" the leading '@' is found instead, and the string
    // ends up empty.
    if (const int32_t ours = SearchStr(TQzString15("@M")); ours >= 0) EraseStr(0, ours + 2);
    if (const int32_t next = FindCharPos('@'); next >= 0) SetLength(static_cast<uint32_t>(next));
}

TQzDynamicString::TQzDynamicString(const char* source) : TQzDynamicString() { FromCPtr(source); }
TQzDynamicString::TQzDynamicString(const std::string& source) : TQzDynamicString() {
    FromText(source.data(), static_cast<uint32_t>(source.size()));
}
TQzDynamicString::TQzDynamicString(const std::wstring& source) : TQzDynamicString(w_to_mb(source)) {}
TQzDynamicString::TQzDynamicString(const TQzString& other) : TQzDynamicString() { TQzString::operator=(other); }
TQzDynamicString::TQzDynamicString(const TQzDynamicString& other) : TQzDynamicString() { TQzString::operator=(other); }
TQzDynamicString::~TQzDynamicString() { Qzfree(text); }
TQzDynamicString::operator std::wstring() const { return mb_to_w(StrGet()); }

void TQzDynamicString::Grow(uint32_t bytes) {
    // Room for half as much again, so that text built character by character is not copied each time.
    const uint32_t room = capacity == 0 ? bytes : std::max(bytes, capacity + capacity / 2);
    // The extra byte holds the terminating zero, which capacity does not count. On failure the old
    // buffer and capacity stay valid, and the callers cut their text to them.
    auto* moved = static_cast<char*>(Qzrealloc(text, size_t{room} + 1));
    if (!moved) return;
    text = moved;
    // A first allocation has undefined contents, so the zero is set before anyone reads the text.
    text[length] = 0;
    capacity = room;
}

// The sum is cut at 1023 bytes, whatever the operands hold.
TQzString1023 operator+(const TQzString& a, const TQzString& b) {
    TQzString1023 both(a);
    both += b;
    return both;
}

int32_t QzCompareStrings(const TQzString& a, const TQzString& b) {
    return CompareString(PStr({a.StrGet(), a.Length()}), PStr({b.StrGet(), b.Length()}), nullptr);
}

void QzUpperString(TQzString& text) {
    std::string upper(text.StrGet());
    // The length parameter has 16 bits, so long text goes in pieces: 70000 bytes as 32767, 32767
    // and 4466.
    for (size_t done = 0; done < upper.size(); done += INT16_MAX)
        UppercaseText(upper.data() + done, static_cast<int16_t>(std::min<size_t>(upper.size() - done, INT16_MAX)),
                      smCurrentScript);
    text.FromCPtr(upper.c_str());
}

void TQzAsciiTranslationTable::InitFromResourceData(const unsigned char* data, uint32_t size) {
    uint32_t position = 0;
    for (auto& table : tables) {
        // Data that ends early leaves this table and all that follows unchanged. Rows and columns
        // are exchanged on reading: entry 65 comes from byte 1 * 16 + 4 = 20 of its table.
        if (size - position < 256) return;
        // Stored column by column.
        for (int i = 0; i < 256; ++i)
            table[i] = data[position + static_cast<uint32_t>(i % 16 * 16 + i / 16)];
        position += 256;
    }
    for (std::string& name : names) {
        // The first test keeps the subtraction from wrapping. At position 512 of 520 bytes a name
        // may have at most 7 characters; a longer one ends the reading.
        if (position >= size || data[position] > size - position - 1) return;
        name.assign(reinterpret_cast<const char*>(data) + position + 1, data[position]);
        position += 1u + data[position];
    }
}
