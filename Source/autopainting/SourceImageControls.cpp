// The photograph that a document is painted from: choosing it, and its card.
#include "Platform/Basics/Text.h"
#include "Platform/Look/Look.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Thumbnails.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/OpenAndSave.h"
#include "Source/FileIO/RememberedFolders.h"
#include "Source/Framework/StringTable.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/FileCommands.h"
#include "Source/ToneEffects/EffectFrame.h"
#include "Source/autopainting/AutoPainter.h"

// Neither may take the picture away from an open dialog.
void CMDSourceImageSelectImage(const CMDParams&) {
    if (in_moveable_modal) return;
    Str255 prompt{};
    Tessary::Umbrane::Framework::String::Table::instance()->getPascalString(prompt, L"General", L"Select Source Image");
    SavedSFState& folders = *SavedSFState::GetInstance();
    const SFDirectory before = folders.BeginAmongPhotographs();
    // With a document open, the photograph is read into a canvas of its own, embedded and disposed
    // of here. Without one it is opened as a document and becomes its own source. The remembered
    // folder is put back where no picture was opened.
    if (canvas* doc = canvas::main_buffer) {
        canvas* source = read_file(nullptr, {.although_open = true, .add_to_recent = false}, prompt);
        if (!source) return void(folders.Open = before);
        doc->EmbedCloneSourceFromCanvas(*source);
        dispose_picture(source);
        return;
    }
    has_selection = false;
    open_document(nullptr, true, prompt);
    // Asks for main_buffer again, because open_document may have ended without a document.
    canvas::main_buffer ? canvas::main_buffer->EmbedCloneSourceFromSelf() : void(folders.Open = before);
}

// Shared by the menu command and the handler use_picture_as_source; does nothing without a
// document.
static void use_open_image() {
    if (canvas::main_buffer && !in_moveable_modal) canvas::main_buffer->EmbedCloneSourceFromSelf();
}

void CMDSourceImageUseOpenImage(const CMDParams&) { use_open_image(); }

COMMAND_HANDLER(use_picture_as_source, use_open_image)

namespace {

// Takes the click when the document has no clone source yet, or when the source is its photograph
// or the current pattern. With another clone source it returns false and leaves that in place.
bool source_image_hit(masked_24_bit_object*, const EventRecord&) {
    if (!canvas::main_buffer ||
        (clone_source && !AutoPainting::currently_photopainting() && clone_source != GetCurrentPatternFromLibrary()))
        return false;
    CMDSourceImageSelectImage(CMDParams(0, 0, true));
    return true;
}

// Shows the photograph on the card, or the two buttons for choosing one when there is none.
// Without a control it updates just the buttons.
void SourceImageRedraw(masked_24_bit_object* control) {
    canvas* doc = canvas::main_buffer;
    if (doc) AutoPainting::follow_source_layer();
    const bool shown = AutoPainting::currently_photopainting();
    show_hide_objects_in_updt_cat(!shown, UpdateCategory::CSSelectImageUpdate, false);
    show_hide_objects_in_updt_cat(!shown, UpdateCategory::CSUseOpenImageUpdate, false);
    enable_disable_objects_in_updt_cat(doc, UpdateCategory::CSUseOpenImageUpdate, false);
    if (!control) return;
    const PicView pic(control->picture.get());
    // Fills the card before the tests below, so that it is blank rather than out of date when they
    // return early.
    std::ranges::fill(pic.all(), Look::colours().field);
    if (!pic || !shown || !doc->thumbnails) return;
    // Marked first, so that Get doesn't answer with a thumbnail from before a change to the
    // source.
    doc->thumbnails->Dirty(static_cast<cruiser*>(clone_source));
    // The longer side of the largest thumbnail that fits the card both ways. For a card of 120 by
    // 90 and a document of 2000 by 1000 it is min(120, 180) = 120, which makes 120 by 60; for 1000
    // by 2000 it is min(240, 90) = 90.
    const int longer = std::max(doc->width, doc->height),
              side = std::min(pic.width * longer / doc->width, pic.height * longer / doc->height);
    const PixMapHandle map = doc->thumbnails->Get(static_cast<cruiser*>(clone_source), static_cast<int16_t>(side));
    if (!map) return;
    const int rows = (*map)->bounds.bottom, columns = (*map)->bounds.right;
    // A thumbnail larger than the card would be copied past its edges.
    if (rows > pic.height || columns > pic.width) return;
    const auto* from = reinterpret_cast<const uint32_t*>((*map)->baseAddr);
    // Centres the thumbnail: 60 rows in a card of 90 begin at row 15. Advancing by columns takes
    // its rows to lie without padding between them.
    for (int v = 0; v < rows; ++v, from += columns)
        std::transform(from, from + columns, pic.row((pic.height - rows) / 2 + v) + (pic.width - columns) / 2,
                       [](uint32_t pixel) { return pixel & kColourBits; });
}

} // namespace

void add_source_image_controls(ControlTables& t) {
    t.pictureHit("CS Palette Click", source_image_hit);
    t.pictureDraw("CS Palette Click", SourceImageRedraw);
    t.choice("CS Tracing Paper Opacity", [](int16_t tenths_clear) {
        if (!can_use_tracing_paper(nullptr)) return;
        // The menu counts how clear the paper is in tenths, the preference how opaque: 3 becomes
        // 0.7. The setting is shared, so every buffer is redrawn.
        prefs.tracing_paper_opacity = std::clamp(1 - tenths_clear / 10.0f, 0.0f, 1.0f);
        inval_all_buffers();
        update_frames_for_tracing_paper();
    });
}
