// Counted objects: strings, addresses, lists, and the bundle, which is how the program finds the files that ship with
// it. What a call with Create or Copy in its name answers belongs to the caller, who releases it.
//
// The program's folder. An executable finds its files relative to itself:
//     <folder>/umbrane                       the program
//     <folder>/Resources/Umbrane.rsrc        its resource files, made by the build, and its content
//     <folder>/Resources/English.lproj/...   texts that differ by language, looked up before the plain ones
//     <folder>/PlugIns/...                   bundles loaded by name
// Programs elsewhere in the build folder (tests) find the same `Resources` in a folder above them.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct FSRef;

using CFIndex = int32_t;
struct CFRange {
    CFIndex location = 0;
    CFIndex length = 0;
};
constexpr CFRange CFRangeMake(CFIndex location, CFIndex length) { return {location, length}; }

class CFObject {
public:
    virtual ~CFObject() = default;
    CFObject(const CFObject&) = delete;
    CFObject& operator=(const CFObject&) = delete;

protected:
    CFObject() = default;

private:
    friend const CFObject* CFRetain(const CFObject*);
    friend void CFRelease(const CFObject*);
    mutable CFIndex holders_ = 1;
};
using CFTypeRef = const CFObject*;
CFTypeRef CFRetain(CFTypeRef object);
void CFRelease(CFTypeRef object); // null is fine

// Their insides stand here for the conversion to CFTypeRef; read and change them through the calls below.
class CFString final : public CFObject {
public:
    explicit CFString(std::u16string text = {}) : text(std::move(text)) {}
    std::u16string text;
};
class CFArray final : public CFObject {
public:
    ~CFArray() override;
    std::vector<CFTypeRef> values;
};
class CFNumber final : public CFObject {
public:
    bool isReal = false;
    int64_t whole = 0;
    double real = 0;
};
class CFBoolean final : public CFObject {
public:
    explicit CFBoolean(bool value) : value(value) {}
    const bool value;
};
class CFLocale final : public CFObject {};
class CFURL final : public CFObject {
public:
    ~CFURL() override;
    std::string path; // of a file; empty for any other address
    bool isFolder = false;
    const CFString* address = nullptr;
};
class CFBundle final : public CFObject {
public:
    ~CFBundle() override;
    std::string folder;     // that holds Resources
    std::string executable; // or the shared object
    void* library = nullptr;
};
using CFStringRef = const CFString*;
using CFURLRef = const CFURL*;
using CFArrayRef = const CFArray*;
using CFMutableArrayRef = CFArray*;
using CFNumberRef = const CFNumber*;
using CFBundleRef = CFBundle*;
// All of these are CFObjects first, which callers that don't see their classes can't tell.
template <class Kind>
const Kind* CFRetain(const Kind* object) {
    CFRetain(reinterpret_cast<CFTypeRef>(object));
    return object;
}
template <class Kind>
void CFRelease(const Kind* object) {
    CFRelease(reinterpret_cast<CFTypeRef>(object));
}
using CFAllocatorRef = const void*; // there is one; pass kCFAllocatorDefault
inline constexpr CFAllocatorRef kCFAllocatorDefault = nullptr;

// --- Strings: UTF-16, with the accents as they came ---

using CFStringEncoding = uint32_t;
inline constexpr CFStringEncoding kCFStringEncodingMacRoman = 0;
inline constexpr CFStringEncoding kCFStringEncodingISOLatin1 = 0x0201;
inline constexpr CFStringEncoding kCFStringEncodingASCII = 0x0600;
inline constexpr CFStringEncoding kCFStringEncodingUnicode = 0x0100; // UTF-16 of this machine
inline constexpr CFStringEncoding kCFStringEncodingUTF8 = 0x08000100;
inline constexpr CFStringEncoding kCFStringEncodingUTF16BE = 0x10000100;
inline constexpr CFStringEncoding kCFStringEncodingUTF16LE = 0x14000100;
inline constexpr CFStringEncoding kCFStringEncodingUTF32BE = 0x18000100;
inline constexpr CFStringEncoding kCFStringEncodingUTF32LE = 0x1C000100;
inline CFStringEncoding CFStringGetSystemEncoding() { return kCFStringEncodingMacRoman; }

enum CFStringCompareFlags : uint32_t {
    kCFCompareCaseInsensitive = 1,
    kCFCompareBackwards = 4,
    kCFCompareAnchored = 8,
    kCFCompareNonliteral = 16, // accents joined or apart are equal
};
enum CFComparisonResult : int32_t { kCFCompareLessThan = -1, kCFCompareEqualTo = 0, kCFCompareGreaterThan = 1 };

// Null when the text is not sound in its encoding.
CFStringRef CFStringCreateWithBytes(CFAllocatorRef, const uint8_t* bytes, CFIndex count, CFStringEncoding encoding,
                                    Boolean hasByteOrderMark);
CFStringRef CFStringCreateWithCString(CFAllocatorRef, const char* text, CFStringEncoding encoding);
CFStringRef CFStringCreateWithCharacters(CFAllocatorRef, const UniChar* characters, CFIndex count);
CFStringRef CFSTR(const char* text); // a constant in UTF-8, never released

CFIndex CFStringGetLength(CFStringRef string); // in UTF-16 units, as all positions
void CFStringGetCharacters(CFStringRef string, CFRange range, UniChar* buffer);
// Converts as many units as fit. What the encoding lacks becomes `lossByte`; with 0 the conversion ends there.
CFIndex CFStringGetBytes(CFStringRef string, CFRange range, CFStringEncoding encoding, uint8_t lossByte,
                         Boolean withByteOrderMark, uint8_t* buffer, CFIndex bufferSize, CFIndex* usedBytes);

// Plain C++ forms.
std::string UTF8FromCFString(CFStringRef string);
CFStringRef CFStringCreateWithUTF8(std::string_view text);

// --- Lists, numbers, truth values, the user's locale ---

inline constexpr int32_t kCFNumberShortType = 8;
inline constexpr int32_t kCFNumberDoubleType = 13;
Boolean CFNumberGetValue(CFNumberRef number, int32_t type, void* value); // false when it does not fit
Boolean CFEqual(CFTypeRef a, CFTypeRef b);

// --- Addresses ---

enum CFURLPathStyle : int32_t { kCFURLPOSIXPathStyle = 0, kCFURLHFSPathStyle = 1 };
CFURLRef CFURLCreateWithFileSystemPath(CFAllocatorRef, CFStringRef path, CFURLPathStyle style, Boolean isDirectory);
CFURLRef CFURLCreateFromFSRef(CFAllocatorRef, const FSRef* ref);
Boolean CFURLGetFSRef(CFURLRef url, FSRef* ref); // false when there is no such file
CFStringRef CFURLGetString(CFURLRef url);        // "file:///...", with escapes; owned by the url
std::string PathFromURL(CFURLRef url);           // empty for an address that is not a file

// --- Bundles ---

// Null when the program's folder holds no Resources.
CFBundleRef CFBundleGetMainBundle();
CFURLRef CFBundleCopyBundleURL(CFBundleRef bundle); // the folder named above
CFURLRef CFBundleCopyExecutableURL(CFBundleRef bundle);
CFURLRef CFBundleCopyResourcesDirectoryURL(CFBundleRef bundle);

// The path of a shipped file; empty when it is missing. For code that needs no bundle.
std::string ShippedFile(std::string_view name);
