/*
 * Makes new documents from the active one and sets that one as the source from which brushes
 * clone. open_clone does the shared work: it dries the watercolour, has create_clone make a
 * document of the same size and, unless empty paper is wanted, copies the composited image in
 * blocks before the window opens. do_clone and quick_clone put the recording for scripts around
 * it, while clone_open opens a file in place of a new picture. Menu commands and scripts reach
 * these three through the functions at the end.
 */
#include "Source/Shell/CloneCommands.h"

#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Core/FilledText.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/LengthUnits.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/DocumentFile.h"
#include "Source/Document/PictureCreation.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/FileIO/OpenAndSave.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/RecordedDocuments.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/brushcontrols/ColourVariability.h"

namespace {

// "Clone of harbour.rif", or "Clone 2 of harbour.rif" beside it, with the middle cut out of a long one. Scripts find
// their documents by these names.
TQzStringUTF8 clone_name(const canvas& source) {
    constexpr int16_t kFirst = 5, kFurther = 808;
    constexpr uint32_t kLongest = 31;
    const std::string of = source.getNameOnDisk().UTF8();
    std::string text = filled_text(UTF8FromMacRoman(message_text(kFirst)), {of});
    for (int number = 2;; ++number) {
        TQzStringUTF8 name = TQzStringUTF8::FromUTF8(text);
        // Shortened before the comparison, because two long names can become the same once their
        // middle is cut out. The number stays out of the source's name, so each round tries a new
        // text: "Clone of a.rif", "Clone 2 of a.rif", "Clone 3 of a.rif".
        shortenFileName(name, kLongest);
        if (std::ranges::none_of(buffers,
                                 [&](const canvas* doc) { return doc->getNameOnDisk().UTF8() == name.UTF8(); }))
            return name;
        text = filled_text(UTF8FromMacRoman(message_text(kFurther)), {std::to_string(number), of});
    }
}

// An empty document of the source's size and kind; brushes clone from the source now.
canvas* create_clone(canvas& source) {
    constexpr int16_t kCannotMake = 73;
    const TQzStringUTF8 name = clone_name(source);
    use_as_clone_source(&source);
    clone_tracing = false;
    FSSpec file;
    getCanvasFSSpec(&source, &file);
    // The copied record keeps the source's folder, but needs a name of its own: a short one here,
    // with the long one emptied. The full name follows through setNameOnDisk.
    SetPascal(file.name, ShortFileName(name.UTF8()), 63);
    file.realName[0] = 0;
    // The new picture is filled with an opaque paper colour; the source's own value, with its top
    // byte as it was, is copied below.
    canvas* clone = make_picture(source.height, source.width, &file, source.paper_color | 0xFF000000, true);
    if (!clone) {
        stop_alert(kCannotMake);
        return nullptr;
    }
    clone->setNameOnDisk(name);
    clone->resolution = source.resolution;
    std::ranges::copy(source.units, clone->units);
    // The first unit is percent whatever the source uses; the other units stay those of the
    // source.
    clone->units[0] = LengthUnit::Percent;
    clone->paper_color = source.paper_color;
    clone->file_type->SetFileType(source.file_type->GetFileType());
    return clone;
}

// A square of pixels, of this side or as large as memory allows.
std::unique_ptr<uint32_t[]> create_scan_buffer(int& side) {
    // Tries 240, 120, 60, 30, 15, 7, 3 and 1. The caller's side is changed along with it, so that
    // it fits the buffer; the result is null only when not even one pixel could be had.
    for (;; side /= 2) {
        std::unique_ptr<uint32_t[]> buffer(new (std::nothrow) uint32_t[size_t(side) * side]);
        if (buffer || side == 1) return buffer;
    }
}

bool clone_copy_composited(canvas& clone, canvas& source) {
    constexpr int16_t kTitle = 23;
    int side = 240;
    const std::unique_ptr<uint32_t[]> block = create_scan_buffer(side);
    if (!block) {
        stop_alert(kNoMemoryMessage);
        return false;
    }
    const ProgressScope progress(kTitle);
    composite_start();
    for (int top = 0; top < source.height; top += side) {
        // The last blocks are cut to the picture: a height of 500 gives rows of blocks of 240, 240
        // and 20.
        const int height = std::min(side, source.height - top);
        for (int left = 0; left < source.width; left += side) {
            const int width = std::min(side, source.width - left);
            const Rect area{static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(top + height),
                            static_cast<int16_t>(left + width)};
            pb_get_composited_bitmap(&source, block.get(), static_cast<int16_t>(height), static_cast<int16_t>(width),
                                     &area);
            for (int i = 0; i < height * width; ++i)
                block[i] |= 0xFF000000;
            // The rows lie packed at the width of this block and not at side, which matters in the
            // narrower block at the right edge.
            for (int row = 0; row < height; ++row)
                clone.color_plane->pb_put(top + row, left, width, &block[row * width]);
        }
        wk_fraction(double(top + height) / source.height, false);
    }
    gray_border(&clone);
    return true;
}

// With its window; null when it could not be made.
canvas* open_clone(bool empty) {
    canvas* source = canvas::main_buffer;
    if (!source) return nullptr;
    // Has to come before the copy, so that the clone shows the paint as it ends up.
    let_watercolour_dry(*source); // it flows no further beside its clone
    canvas* clone = create_clone(*source);
    if (!clone) return nullptr;
    if (!empty && !clone_copy_composited(*clone, *source)) {
        // The clone has no window yet, so it must be disposed of here.
        dispose_picture(clone);
        return nullptr;
    }
    return make_edit_window(clone, false) ? clone : nullptr;
}

// The second number of each field is its byte offset in an array of four int16_t. That array, the
// bits in PreferredClone and the members of QuickClone all keep the same order.
constexpr token_field kQuickClone[] = {
    {"clear_image", kShortField, 0, 0, 1, {507}},
    {"tracing_paper", kShortField, 2, 0, 1, {508}},
    {"switch_brush", kShortField, 4, 0, 1, {509}},
    {"clone_color", kShortField, 6, 0, 1, {15}},
};

// What the user has chosen in the preferences.
QuickClone PreferredClone() {
    // Bit 0 is the first option: a value of 5 has bits 0 and 2, which means empty paper and the
    // cloner tool.
    const auto has = [](int bit) { return (prefs.quick_clone_options >> bit & 1) != 0; };
    return {has(0), has(1), has(2), has(3)};
}

} // namespace

void do_clone() {
    // The source is recorded while it is still the active document. The command and the clone's
    // name follow only when the clone exists.
    rec_current_document();
    if (!open_clone(false)) return;
    rec_token(token_clone);
    rec_document_name();
}

void clone_open(const FSRef* file, bool fromScript) {
    if (!canvas::main_buffer) return;
    rec_current_document();
    // Before opening, since main_buffer is the opened file afterwards, as the recorded name below
    // shows.
    use_as_clone_source(canvas::main_buffer);
    clone_tracing = false;
    if (open_file(file, fromScript, true, true))
        rec_pascal_string(token_clone_open, PStr(canvas::main_buffer->getFileName().StrGet()));
}

void quick_clone(const QuickClone& options) {
    rec_current_document();
    if (!open_clone(options.clearImage)) return;
    // create_clone has switched tracing off, and this call toggles, so it is made only when
    // tracing is still off.
    if (options.tracingPaper && !clone_tracing) toggle_tracing_paper(false);
    if (options.switchBrush)
        set_tool(ToolNumber::Cloner);
    else if (options.cloneColor && !brush_uses_clone_color())
        set_clone_sample(true);
    const QuickClone preferred = PreferredClone();
    const int16_t recorded[] = {preferred.clearImage, preferred.tracingPaper, preferred.switchBrush,
                                preferred.cloneColor};
    rec_fields(token_quick_clone, kQuickClone, recorded);
    rec_document_name();
}

void CMDClone(const CMDParams& params) {
    // With the option key the user chooses a file to take the clone's place.
    params.keyEvent.modifiers& optionKey ? clone_open(nullptr, false) : do_clone();
}
void CMDCloneOpen(const CMDParams&) { clone_open(nullptr, false); }
void CMDQuickClone(const CMDParams&) { quick_clone(PreferredClone()); }

// It paints nothing, but counts as an effect.
void CMDAutoClone(const CMDParams& params) {
    if (params.mayRun) set_last_effect(CMDAutoClone);
}

// --- In scripts

COMMAND_HANDLER(clone, do_clone)

bool proc_clone_open(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    static constexpr token_field kFields[] = {{nullptr, kStringField, 0, 1, 0, {93}}};
    Str255 name = {};
    if (!handle_fields(token_clone_open, kFields, name, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    FSRef file;
    make_local_FSRef(&file, name);
    clone_open(&file, true);
    return true;
}

bool proc_quick_clone(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    int16_t options[4] = {};
    if (!handle_fields(token_quick_clone, kQuickClone, options, mode, channel, header, cursor, alternate)) return false;
    // Only a value of exactly 1 switches an option on; the array starts with all of them off.
    if (mode == kPlayMode) quick_clone({options[0] == 1, options[1] == 1, options[2] == 1, options[3] == 1});
    return true;
}
