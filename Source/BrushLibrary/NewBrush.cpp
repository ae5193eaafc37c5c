/*
 * Writes the brush in hand to the user's folders under a name asked for in a dialog.
 * do_save_variant puts it in the current category, do_save_brush in a new one with an icon; both
 * come to make_category when the category has no folder yet. They read the global bdef and
 * CurrentBrushSelection, and change them only for the time of saving. Once a variant is written,
 * the changes of the old one are forgotten first, and then the new one is selected.
 */
#include "Source/BrushLibrary/NewBrush.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Drawing/Images.h"
#include "Source/BrushLibrary/BrushCache.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/ContentPaths.h"
#include "Source/BrushLibrary/VariantEditing.h"
#include "Source/BrushLibrary/VariantFiles.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/BrushLibrary/XmlMessages.h"
#include "Source/CanvasOps/Engines/Resample.h"
#include "Source/Core/Qz/UnicodeString.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/NameDialog.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/Picture.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Workspaces/ContentFiles.h"
#include "Source/Workspaces/WorkspaceElements.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace {

// Names of files.
class BrushName : public NameDialog {
public:
    using NameDialog::NameDialog;

protected:
    bool IsGood(const std::string& typed) const override {
        // The dialog gives MacRoman, while the check for folder names wants UTF-8. A name must
        // pass both this and the rule for variants.
        return TQzStringUTF8::FromUTF8(UTF8FromMacRoman(typed)).IsFolderNameCompliant() && can_name_variant(typed);
    }
};

// Of those that ship, too: the user has a folder for each.
std::vector<std::string> categories() {
    return folders_in(compute_library_path(brush_library_name, ContentDomain::User));
}

std::string new_category_key(const std::string& name) { return new_key("brushlibrary", name, categories()); }

// After the current category, with a number.
std::string free_category_name() {
    constexpr size_t kLongest = 20;
    // Cut to 20 characters before the number, so "Oils" gives "Oils 2", or "Oils 3" when that
    // folder is there. Numbers start at 2, as the current category counts as the first.
    const std::string base = CurrentBrushSelection::getCategoryDisplayName().substr(0, kLongest) + ' ';
    const std::vector<std::string> taken = categories();
    int number = 2;
    while (std::ranges::count(taken, base + std::to_string(number)))
        ++number;
    return base + std::to_string(number);
}

// The category's first variant takes it, too.
class CategoryName : public BrushName {
public:
    CategoryName() : BrushName(7, free_category_name(), 23) {}

private:
    bool IsGood(const std::string& typed) const override {
        const BrushKeys brush{brush_library_name, new_category_key(typed), {}};
        std::error_code error;
        // Besides the rules for names, the key made from this one must not be that of a category
        // that ships.
        return BrushName::IsGood(typed) && !fs::exists(compute_category_path(brush, ContentDomain::Resources), error);
    }
};

class VariantName : public BrushName {
public:
    VariantName() : BrushName(1317, CurrentBrushSelection::getVariantDisplayName()) {
        // The member's initializer has run by now, so the checkbox starts with what the brush has
        // set.
        SetControlValue(kColours, with_colours);
    }

    bool with_colours = bdef.pen_control_flags & PenControlFlag::SaveColors;

private:
    static constexpr int16_t kColours = 5;

    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        // Flips the member and the checkbox together. The brush's own flag isn't touched;
        // do_save_variant reads the member after the dialog.
        if (item == kColours) SetControlValue(item, with_colours = !with_colours);
        return DialogChoice::None;
    }
};

ImagePixels icon_of(canvas& doc) {
    constexpr int kSide = 30;
    const Rect& r = doc.effect_rect;
    const int width = r.right - r.left, height = r.bottom - r.top;
    ImagePixels icon{.width = kSide, .height = kSide};
    // Rows are read as they are asked for, counted from the top of the rectangle. The scaled ones
    // are appended, so they have to come in order from the top. The mask clears the highest byte
    // of a pixel.
    resize_pixels(
        height, width, kSide, kSide,
        [&](int row, uint32_t* out) {
            read_wet_combined(&doc, {false, r.top + row, r.left, width}, out);
        },
        [&](int, const uint32_t* in) {
            for (int h = 0; h < kSide; ++h)
                icon.pixels.push_back(in[h] & 0xFFFFFF);
        });
    return icon;
}

// Its dab, or where a variant has no picture that of its category.
ImagePixels icon_of_variant() {
    const BrushKeys brush = CurrentBrushSelection::keys();
    std::optional<ImagePixels> picture = ReadImageFile(get_variant_picture(brush, VariantFile::DabPreview));
    // The first picture found stays. When neither domain has an icon, a single white pixel is
    // used, so there is something to encode.
    for (const ContentDomain domain : kUsersThenShipped)
        if (!picture) picture = ReadImageFile(compute_category_icon_path(brush, domain));
    return picture.value_or(ImagePixels{1, 1, {0xFFFFFFFF}});
}

// False when the user keeps the one that is there, or it can't be written.
bool save_icon(const ImagePixels& icon, const std::string& path) {
    constexpr int16_t kReplaceCategory = 8, kVariant = 129;
    if (std::error_code error; fs::exists(path, error)) {
        ParamText(PStr(message_text(kVariant)), nullptr, nullptr, nullptr);
        // Any answer but 1 keeps the old icon, and make_category then stops before it has made a
        // folder.
        if (caution_alrt(kReplaceCategory) != 1) return false;
    }
    // The message comes only when writing fails. The path is UTF-8, the message MacRoman.
    return ReplaceFileContents(path, EncodeJPEG(icon)) == noErr ||
           say_file_not_saved(MacRomanFromUTF8(fs::path(path).filename().string()));
}

// What was changed has gone into a new variant.
void leave_variant_as_kept() {
    // Works on the keys still selected, so it must run before the selection moves to the new
    // variant.
    if (!brush_is_lent()) forget_changes_of(CurrentBrushSelection::keys());
    brush_is_taken();
}

bool has_category(const BrushKeys& brush) {
    std::error_code error;
    return std::ranges::any_of(kUsersThenShipped, [&](ContentDomain domain) {
        return fs::exists(compute_category_path(brush, domain), error);
    });
}

// It begins with the brush in hand.
void make_category(const BrushKeys& brush, const ImagePixels& icon) {
    const std::string folder = compute_category_path(brush, ContentDomain::User);
    std::error_code error;
    // The icon goes first: when the user declines to replace one, no category is left half made.
    if (folder.empty() || !save_icon(icon, compute_category_icon_path(brush, ContentDomain::User))) return;
    fs::create_directories(folder, error); // saving the variant says when this has failed

    const std::string key = CurrentBrushSelection::getCategoryKey(),
                      shown = CurrentBrushSelection::getCategoryDisplayName();
    // save_variant takes no category but uses the selected one, so the new category is selected
    // for this call only. It is put back before the result is looked at, so a failure doesn't
    // leave it selected, and leave_variant_as_kept sees the old variant's keys.
    CurrentBrushSelection::setCategory(brush.category, brush.category);
    const bool saved = save_variant(brush.variant, false, true, true);
    CurrentBrushSelection::setCategory(key, shown);
    if (!saved) return;
    leave_variant_as_kept();
    // The selector has to list the new category before the brush can be looked up in it.
    update_brush_selector();
    goto_brush_by_key(brush.category, brush.variant);
}

} // namespace

void do_save_variant() {
    std::string name;
    int32_t flags = bdef.pen_control_flags;
    {
        VariantName dialog;
        if (!dialog.DoModal()) return;
        const BrushKeys current = CurrentBrushSelection::keys();
        // A name left as proposed writes over the current variant. Another one gets a new key
        // within the category.
        name = dialog.name == CurrentBrushSelection::getVariantDisplayName()
                   ? current.variant
                   : new_variant_key(current.category, dialog.name);
        flags = dialog.with_colours ? flags | PenControlFlag::SaveColors : flags & ~PenControlFlag::SaveColors;
    }
    bool saved = false;
    {
        // The choice about colours holds for saving only. It also covers make_category, which
        // returns from inside this block.
        const ScopedValue kept(bdef.pen_control_flags, flags);
        // One that came along with a look may have no category here.
        const BrushKeys brush{brush_library_name, CurrentBrushSelection::getCategoryKey(), name};
        if (!has_category(brush)) return make_category(brush, icon_of_variant());
        // The last argument tells whether this is a new variant; make_category passes true, as its
        // variant is always new.
        saved = save_variant(name, false, true, name != CurrentBrushSelection::getVariantKey());
    }
    if (!saved) return;
    leave_variant_as_kept();
    select_variant(CurrentBrushSelection::getCategoryKey(), name, true);
}

void do_save_brush() {
    canvas* doc = canvas::main_buffer;
    bool is_rect = false;
    // is_selection fills is_rect, so it must be asked first. A selection of another shape is
    // passed over in favour of the variant's picture.
    const ImagePixels icon = is_selection(doc, &is_rect) && is_rect ? icon_of(*doc) : icon_of_variant();
    CategoryName dialog;
    if (!dialog.DoModal()) return;
    // The same key that CategoryName has checked. The name typed also serves for the first
    // variant.
    const std::string category = new_category_key(dialog.name);
    make_category({brush_library_name, category, new_variant_key(category, dialog.name)}, icon);
}
