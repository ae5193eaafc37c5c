/*
 * Draws the current colour as rounded squares, one for each size in use, and publishes them
 * through data sources. Nothing here watches fore_rgb_color, so update_color_pictures has to be
 * called after it changes.
 */
#include "Source/Colour/ColourPictures.h"

#include "Source/Colour/ColourState.h"
#include "Source/Framework/DataSource.h"
#include "Source/Framework/NativePicture.h"

namespace DataSourceNames = Tessary::Umbrane::Framework::DataSourceNames;
using Tessary::Umbrane::Framework::DataSource;
using Tessary::Umbrane::Framework::NativePicture;

namespace {

// A rounded square in the current colour.
class ColourPicture {
public:
    ColourPicture(const char* name, size_t itsSide) : source(name, nullptr), side(itsSide) {}

    void update() {
        constexpr CGFloat kCorner = 3;
        const auto channel = [](int shift) { return static_cast<CGFloat>(fore_rgb_color >> shift & 0xFF) / 255; };
        CGContextRef context = CGBitmapContextCreate(nullptr, side, side, 8, 0, CGColorSpaceCreateDeviceRGB(),
                                                     kCGImageAlphaPremultipliedFirst);
        // Without a context the picture before stays published.
        if (!context) return;
        CGContextSetRGBFillColor(context, channel(16), channel(8), channel(0), 1);
        CGContextAddRoundRect(context, CGRectMake(0, 0, side, side), kCorner);
        CGContextFillPath(context);
        CGImageRef image = CGBitmapContextCreateImage(context);
        // `previous` keeps the old picture alive to the end of the method. The source still points
        // to it until the next line, so freeing it at once would leave that pointer dangling.
        const auto previous = std::exchange(picture, std::make_unique<NativePicture>(image));
        source = picture.get();
        CGImageRelease(image);
        CGContextRelease(context);
    }

private:
    DataSource<NativePicture*> source;
    // Owns what `source` points to.
    std::unique_ptr<NativePicture> picture;
    size_t side;
};

ColourPicture toolbox_picture(DataSourceNames::kCurrentColorPicture, 26),
    fill_picture(DataSourceNames::kCurrentFillColorPicture, 18);

} // namespace

void update_color_pictures() {
    toolbox_picture.update();
    fill_picture.update();
}
