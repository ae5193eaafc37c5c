/*
 * Holds a CGImage under a reference of its own, released on destruction, and fills one from a
 * picture file by trying PNG, then JPEG.
 */
#include "Source/Framework/NativePicture.h"

namespace Tessary::Umbrane::Framework {

NativePicture::NativePicture(CGImageRef source) : image(source ? CGImageCreateCopy(source) : nullptr) {}
// NativeClone hands over a reference to own, so it is kept as it is, without another copy.
NativePicture::NativePicture(const NativePicture* other) : image(other ? other->NativeClone() : nullptr) {}
NativePicture::~NativePicture() { CGImageRelease(image); }

CGImageRef NativePicture::NativeClone() const { return image ? CGImageCreateCopy(image) : nullptr; }

std::unique_ptr<NativePicture> NativePicture::Load(const TQzStringUTF8& path) {
    CGDataProviderRef file = CGDataProviderCreateWithFilename(path.StrGet());
    if (!file) return nullptr;
    CGImageRef decoded = CGImageCreateWithPNGDataProvider(file, nullptr, false, 0);
    if (!decoded) decoded = CGImageCreateWithJPEGDataProvider(file, nullptr, false, 0);
    CGDataProviderRelease(file);
    if (!decoded) return nullptr;
    auto picture = std::make_unique<NativePicture>(decoded);
    // The constructor copied the image, so the decoder's reference has to be dropped here.
    CGImageRelease(decoded);
    return picture;
}

} // namespace Tessary::Umbrane::Framework
