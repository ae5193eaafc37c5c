// Text as bytes in the system's encoding, Mac Roman: one byte is one character. TQzString is what functions take; the
// holder chooses a fixed capacity or one that grows.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>

// Whether the system's script has characters of two bytes. It has none here.
inline bool QzIsJapanSystem() { return false; }

// Text beyond the capacity is cut off silently.
class TQzString {
public:
    virtual ~TQzString() = default;
    TQzString(const TQzString&) = delete;
    TQzString& operator=(const TQzString& other);

    const char* StrGet() const { return text ? text : ""; }
    const char* GetString() const { return StrGet(); }
    uint32_t Length() const { return length; }
    uint32_t ByteLength() const { return length; }
    uint32_t MaxLength() const { return capacity; }
    virtual bool IsDynamic() const { return false; }

    void FromText(const char* source, uint32_t bytes);
    // Null leaves the string as it is.
    void FromCPtr(const char* source);
    void FromPPtr(const unsigned char* source);
    void ToCPtr(char* destination) const;
    void ToPPtr(unsigned char* destination) const; // at most 255 bytes
    explicit operator std::string() const { return StrGet(); }

    TQzString& operator+=(const TQzString& other);
    TQzString& operator+=(char c);

    // In the order of the user's language, over the first 255 bytes.
    bool operator<(const TQzString& other) const;
    bool operator>(const TQzString& other) const;
    bool operator<=(const TQzString& other) const;
    bool operator>=(const TQzString& other) const;
    // Byte by byte.
    bool operator==(const TQzString& other) const;
    bool IsEqualNotCaseSensitive(const TQzString& other) const;

    // 0 at or past the end.
    uint8_t GetCharAt(int32_t i) const;
    uint8_t operator[](int32_t i) const { return GetCharAt(i); }
    // The position found, or -1.
    int32_t SearchStr(const TQzString& sought, int32_t start = 0) const;
    int32_t FindCharPos(char c, int32_t start = 0) const;
    int32_t FindCharPosFromRight(char c, int32_t start) const;
    int32_t FindCharPosFromRight(char c) const;

    void SetLength(uint32_t n);
    void SubString(uint32_t start, uint32_t count); // keeps that part only
    bool EraseStr(int32_t start, int32_t count);
    void InsertStr(const TQzString& inserted, int32_t i);

    // The decimal value, commas left out.
    int32_t ToInt32() const;
    // Strings in resources may hold texts for two platforms, "@W...@M...": keeps the one for this program.
    void TranslateAfterRead();

protected:
    TQzString(char* storage, uint32_t capacity) : text(storage), capacity(capacity) {}
    // Makes room for as many bytes; a fixed string never grows.
    virtual void Grow(uint32_t) {}
    void Append(const char* source, uint32_t bytes);

    char* text;
    uint32_t length = 0;
    uint32_t capacity;
};

template <uint32_t Capacity>
class TQzFixedString : public TQzString {
public:
    TQzFixedString() : TQzString(storage, Capacity) {}
    TQzFixedString(const char* source) : TQzFixedString() { FromCPtr(source); }
    TQzFixedString(const TQzString& other) : TQzFixedString() { TQzString::operator=(other); }
    TQzFixedString(const TQzFixedString& other) : TQzFixedString() { TQzString::operator=(other); }
    TQzFixedString& operator=(const TQzFixedString& other) { return TQzString::operator=(other), *this; }
    using TQzString::operator=;

private:
    char storage[Capacity + 1] = {};
};

using TQzString15 = TQzFixedString<15>;
using TQzString31 = TQzFixedString<31>;
using TQzString63 = TQzFixedString<63>;
using TQzString255 = TQzFixedString<255>;
using TQzString1023 = TQzFixedString<1023>;

class TQzDynamicString : public TQzString {
public:
    TQzDynamicString() : TQzString(nullptr, 0) {}
    TQzDynamicString(const char* source);
    TQzDynamicString(const std::string& source);
    TQzDynamicString(const std::wstring& source);
    TQzDynamicString(const TQzString& other);
    TQzDynamicString(const TQzDynamicString& other);
    ~TQzDynamicString() override;
    TQzDynamicString& operator=(const TQzDynamicString& other) { return TQzString::operator=(other), *this; }
    using TQzString::operator=;

    bool IsDynamic() const override { return true; }
    explicit operator std::wstring() const;

protected:
    void Grow(uint32_t bytes) override;
};

TQzString1023 operator+(const TQzString& a, const TQzString& b);

// -1, 0 or 1 in the order of the user's language.
int32_t QzCompareStrings(const TQzString& a, const TQzString& b);
void QzUpperString(TQzString& text);

// Two tables that translate bytes between platforms, and their names.
class TQzAsciiTranslationTable {
public:
    // A name that does not fit the data is absent.
    void InitFromResourceData(const unsigned char* data, uint32_t size);

    unsigned char tables[2][256] = {};
    std::string names[2];
};
