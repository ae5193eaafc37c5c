// Unicode text: file names, paths, interface texts. Positions and counts are in UTF-16 units.
#pragma once

#include "Platform/Basics/CoreFoundation.h"
#include "Platform/Basics/Types.h"

#include <memory>
#include <string>
#include <string_view>

struct HFSUniStr255;

class TQzString;

// Wide strings hold a whole character in each element. Bytes are in the system's encoding unless the name says so;
// text that cannot be converted gives an empty string.
std::wstring mb_to_w(const std::string& text);
std::wstring utf8_to_w(const std::string& text);
std::string w_to_mb(const std::wstring& text);
std::wstring CFStringGetWideString(CFStringRef text);
CFStringRef CFStringCreateWithWideString(const std::wstring& text); // the caller releases it

class TQzStringUTF8 {
public:
    TQzStringUTF8() = default;
    TQzStringUTF8(char c);
    TQzStringUTF8(const TQzString& text);
    TQzStringUTF8(const std::string& text); // in the system's encoding
    TQzStringUTF8(const std::wstring& text);
    static TQzStringUTF8 FromUTF8(std::string_view text);

    void FromCPtr(const char* utf8);
    void FromPPtr(const unsigned char* text); // length-prefixed, in the system's encoding
    void FromCFStringRef(CFStringRef text);

    // UTF-8, as file systems take it; valid until the string changes or goes.
    const char* StrGet() const;
    std::string UTF8() const;
    // UTF-8 into a buffer; false when it does not fit with its terminating zero.
    bool ToCPtr(char* buffer, uint32_t size) const;
    // In the system's encoding, into 256 bytes; false when it does not fit or cannot be converted.
    bool ToPPtr(unsigned char* buffer) const;
    // Leaves a fixed string alone that might be too short.
    void ToTQzString(TQzString& out) const;
    // kQzFailed for more than 254 units.
    int32_t ToUnicode(HFSUniStr255* out) const;
    explicit operator std::string() const; // in the system's encoding; empty when it cannot be converted
    explicit operator std::wstring() const;
    CFStringRef GetCFStringRef() const; // valid until the string changes or goes
    const std::u16string& Units() const { return units; }

    uint32_t Length() const { return static_cast<uint32_t>(units.size()); }
    TQzStringUTF8& operator+=(char c);
    TQzStringUTF8& operator+=(const TQzStringUTF8& other);
    friend TQzStringUTF8 operator+(TQzStringUTF8 a, const TQzStringUTF8& b) { return a += b; }

    // An accented letter equals its letter with a combining accent.
    bool operator==(const TQzStringUTF8& other) const;
    bool IsEqualNotCaseSensitive(const TQzStringUTF8& other) const;

    bool IsCharAt(uint32_t i, char c) const;
    // The position found, or -1.
    int32_t FindFirstNot(char c) const;
    int32_t FindFirstOf(const char* set) const;
    int32_t FindCharPos(char c, uint32_t start = 0) const;
    int32_t FindCharPosFromRight(char c, uint32_t start) const;
    int32_t FindCharPosFromRight(char c) const;
    int32_t SearchStr(const TQzStringUTF8& sought) const;

    void ToUpper();
    void Replace(char from, char to, uint32_t start = 0);
    void InsertStr(const TQzStringUTF8& inserted, uint32_t i);
    void SubString(uint32_t start, uint32_t count); // keeps that part only
    bool EraseStr(uint32_t start, uint32_t count);
    void SetLength(uint32_t n);
    void Empty() { units.clear(); } // deletes the text

    // Whether the text can be the name of a folder on every system.
    bool IsFolderNameCompliant() const;

private:
    std::u16string units;
    mutable std::string bytes;
    mutable std::shared_ptr<const CFString> reference;
};
