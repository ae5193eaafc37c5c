#include "Source/BrushLibrary/NewBrush.h"

#include "Platform/Basics/Text.h"
#include "Platform/Drawing/Images.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/VariantEditing.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/Core/Qz/UnicodeString.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/NameDialog.h"
#include "Source/Document/Picture.h"
#include "Source/Selections/SelectionState.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace {

class CategoryName : public NameDialog {
public:
    CategoryName() : NameDialog(7, CurrentBrushSelection::getCategoryDisplayName(), 23) {}

private:
    bool IsGood(const std::string& typed) const override {
        return TQzStringUTF8::FromUTF8(UTF8FromMacRoman(typed)).IsFolderNameCompliant();
    }
};

// Each pixel is the mean of those it covers.
ImagePixels icon_of(canvas& doc) {
    constexpr int kSide = 30;
    const Rect& r = doc.effect_rect;
    const int width = r.right - r.left, height = r.bottom - r.top;
    std::vector<uint32_t> pixels(static_cast<size_t>(width) * static_cast<size_t>(height));
    doc.color_plane->pb_get_rect(&r, pixels.data());
    ImagePixels icon{.width = kSide, .height = kSide};
    for (int i = 0; i < kSide * kSide; ++i) {
        const int left = i % kSide * width / kSide, right = std::max(left + 1, (i % kSide + 1) * width / kSide);
        const int top = i / kSide * height / kSide, bottom = std::max(top + 1, (i / kSide + 1) * height / kSide);
        const auto count = static_cast<uint64_t>(right - left) * static_cast<uint64_t>(bottom - top);
        uint64_t red = 0, green = 0, blue = 0;
        for (int y = top; y < bottom; ++y)
            for (int x = left; x < right; ++x) {
                const uint32_t pixel = pixels[static_cast<size_t>(y * width + x)];
                red += pixel >> 16 & 255, green += pixel >> 8 & 255, blue += pixel & 255;
            }
        icon.pixels.push_back(static_cast<uint32_t>(red / count << 16 | green / count << 8 | blue / count));
    }
    return icon;
}

void save_icon(canvas& doc, const std::string& path) {
    constexpr int16_t kReplaceCategory = 8;
    if (fs::exists(path)) {
        ParamText(PStr(IndexedString(1, 129)), nullptr, nullptr, nullptr);
        if (caution_alrt(kReplaceCategory) != 1) return;
    }
    WriteJPEG(path, icon_of(doc));
}

} // namespace

void do_save_brush() {
    constexpr int16_t kNoRectangle = 623;
    canvas* doc = canvas::main_buffer;
    bool is_rect = false;
    if (!is_selection(doc, &is_rect) || !is_rect) {
        stop_alert(kNoRectangle);
        return;
    }
    CategoryName dialog;
    if (!dialog.DoModal()) return;
    const std::string& name = dialog.name;
    const BrushKeys brush{brush_library_name, name, name};
    const std::string folder = compute_category_path(brush, ContentDomain::User);
    std::error_code error;
    if (folder.empty() || (fs::create_directories(folder, error), error)) return;
    save_icon(*doc, compute_category_icon_path(brush, ContentDomain::User));

    const std::string key = CurrentBrushSelection::getCategoryKey(),
                      shown = CurrentBrushSelection::getCategoryDisplayName();
    CurrentBrushSelection::setCategory(name, name);
    const bool saved = save_variant(name, false, true);
    CurrentBrushSelection::setCategory(key, shown);
    if (!saved) return;
    update_brush_selector();
    goto_brush_by_key(name, name);
}
