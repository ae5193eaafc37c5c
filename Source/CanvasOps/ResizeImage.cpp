/*
 * Scales the whole document by one factor. A script and a direct caller meet in resize_the_image,
 * which checks the document and the size it would get before it lets Resized do the work. Resized
 * gives its base class the new page, the mapping of points and the resampling of pixels, and Apply
 * puts them to use. The scale is recorded only after Apply has succeeded.
 */
#include "Source/CanvasOps/ResizeImage.h"

#include "Source/CanvasOps/Flip.h"
#include "Source/CanvasOps/Resampling.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"

namespace {

int16_t Scaled(int size, double scale) {
    // Clamped before the cast, so that a huge product cannot overflow. Halves go up: 5 at 0.5
    // gives floor(3.0) = 3.
    return static_cast<int16_t>(std::clamp(std::floor(size * scale + 0.5), 0.0, 32767.0));
}

class Resized : public NewPictures {
public:
    Resized(canvas& doc, double scale) : NewPictures(doc), scale(scale) {}

private:
    void Move(double& x, double& y) const override {
        x *= scale;
        y *= scale;
    }
    Rect NewPage() const override { return {0, 0, Scaled(doc.height, scale), Scaled(doc.width, scale)}; }
    void Convert(picture_database& from, const Rect& old_place, picture_database& to, const Rect& new_place,
                 Samples kind) const override {
        // One group for rows and one for columns, each with the old start and length, the new
        // start and length, and the scale.
        resample(from, to, kind,
                 {old_place.top, RectHeightOf(old_place), new_place.top, RectHeightOf(new_place), scale},
                 {old_place.left, RectWidthOf(old_place), new_place.left, RectWidthOf(new_place), scale});
    }

    double scale;
};

struct scaling {
    double scale = 1;
};
constexpr token_field kScale[] = {{"scale", kDoubleField, offsetof(scaling, scale), 0.01, 100, {231}, false, "%8.5f"}};

} // namespace

bool resize_the_image(double scale) {
    constexpr int16_t kTitle = 156;
    canvas* doc = canvas::main_buffer;
    if (!doc || doc->frame_stack) return false;
    const int height = Scaled(doc->height, scale), width = Scaled(doc->width, scale);
    // make_all_plain stands last, so it is not called for a size that is refused.
    if (height < 1 || width < 1 || height > kLargestSide || width > kLargestSide || !make_all_plain(doc)) return false;
    const ProgressScope progress(kTitle);
    if (!Resized(*doc, scale).Apply(token_resize_image)) return false;
    const scaling values{scale};
    rec_fields(token_resize_image, kScale, &values);
    return true;
}

bool proc_resize_image(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    scaling values;
    if (!handle_fields(token_resize_image, kScale, &values, mode, channel, header, cursor, alternate)) return false;
    // A resize that is refused does not make the handler fail.
    if (mode == kPlayMode) resize_the_image(values.scale);
    return true;
}
