// Pictures that controls show, and guards for drawing in windows.
#pragma once

#include "Platform/Drawing/CoreGraphics.h"
#include "Platform/Windows/Windows.h"
#include "Source/Core/Qz/UnicodeString.h"

#include <memory>

namespace Tessary::Umbrane::Framework {

class NativePicture {
public:
    explicit NativePicture(CGImageRef image); // null gives an empty picture; the caller keeps its reference
    explicit NativePicture(const NativePicture* other);
    virtual ~NativePicture();
    NativePicture(const NativePicture&) = delete;
    NativePicture& operator=(const NativePicture&) = delete;

    // A PNG or JPEG file, whatever its name says; null for any other and for damaged ones.
    static std::unique_ptr<NativePicture> Load(const TQzStringUTF8& path);

    bool Valid() const { return image; }
    size_t getWidth() const { return image ? CGImageGetWidth(image) : 0; }
    size_t getHeight() const { return image ? CGImageGetHeight(image) : 0; }
    CGImageRef GetPicture() const { return image; } // stays the picture's
    CGImageRef NativeClone() const;                 // the caller releases it

private:
    CGImageRef image;
};

// Draws in a window, when one is given, and puts the current port back.
class SavePortHelper : PortGuard {
public:
    explicit SavePortHelper(WindowRef window) {
        if (window) SetPortWindowPort(window);
    }
};

// Clips to a rectangle, when one is given, and puts the clip back.
class SaveRgnHelper : ClipGuard {
public:
    explicit SaveRgnHelper(const ::Rect* clip) {
        if (clip) ClipRect(clip);
    }
};

} // namespace Tessary::Umbrane::Framework
