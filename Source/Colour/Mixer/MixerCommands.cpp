/*
 * Loads, saves, merges and clears the mixer's paint and swatches, and keeps the brush size. The
 * state is g_ColorMixCanvas, with on_disk as the base for merging and the flags loaded and
 * something_changed. load_saved_mixer has to run before the canvas is changed, which pad() and
 * load see to; the change then ends in mixer_changed, which sets the flag and has the palette
 * redrawn. ColorMixPersistData writes only when that flag is set, and first takes in what the
 * files have gained since on_disk was made. ResetColorMixer drops the flag, so saving must come
 * before it.
 */
#include "Source/Colour/Mixer/MixerCommands.h"

#include "Platform/Basics/FileReplacement.h"
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/XmlMessages.h"
#include "Source/Colour/ColourPicker.h"
#include "Source/Colour/ColourSet.h"
#include "Source/Colour/ColourSetMaking.h"
#include "Source/Colour/ColourState.h"
#include "Source/Colour/ColourTokens.h"
#include "Source/Colour/Mixer/MixerFiles.h"
#include "Source/Colour/Mixer/MixerPad.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Signature.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/FileIO/Backups.h"
#include "Source/FileIO/RememberedFolders.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Workspaces/ContentsManager.h"

#include <memory>

struct CMDParams;

Fixed global_MixerBrushSize = 24 * kFixedOne;

namespace {

bool something_changed = false, loaded = false;
std::unique_ptr<CColorMixCanvas> on_disk; // the mixer as it was last read or written

// What differs between the colours and the pad, so that reading, writing and the dialogs are
// written once for both. name is an index in the list kFileNames, the prompts are indices in
// kTextList, and folder selects the remembered folder of each kind.
struct MixerFile {
    OSType type;
    int16_t name, save_prompt, open_prompt;
    SFDirectory SavedSFState::*folder;
    std::string (*pack)(const CColorMixCanvas&);
    bool (*unpack)(CColorMixCanvas&, std::string_view);
};
constexpr int16_t kFileNames = 3;
constexpr MixerFile kColours{
    'MSWT', 69, 198, 199, &SavedSFState::ColorMixerColors, pack_mixer_colors, unpack_mixer_colors};
constexpr MixerFile kPad{'SCRT', 71, 200, 201, &SavedSFState::ColorMixerPad, pack_mixer_scratch, unpack_mixer_scratch};

std::string usual_path(const MixerFile& file, ContentDomain domain) {
    const ContentsManager& contents = *ContentsManager::GetInstance();
    if (!contents.IsInitialized()) return {};
    return contents.PathOf(domain, FileNameFromMacRoman(IndexedString(kFileNames, file.name)));
}

// canvas can be given because ColorMixPersistData reads into a copy and must not touch the live
// pad.
bool read(const MixerFile& file, const std::string& path, CColorMixCanvas& canvas = g_ColorMixCanvas) {
    std::vector<uint8_t> bytes;
    if (ReadFile(path, &bytes) != noErr) return false;
    return file.unpack(canvas, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

bool write(const MixerFile& file, const std::string& path) {
    const std::string contents = file.pack(g_ColorMixCanvas);
    CreateFile(path, kUmbraneSignature, file.type);
    return ReplaceFileContents(path, {reinterpret_cast<const uint8_t*>(contents.data()), contents.size()}) == noErr;
}

// The pad with what was kept of it, which would otherwise come later and replace the change.
CColorMixCanvas& pad() {
    load_saved_mixer();
    return g_ColorMixCanvas;
}

bool load(const MixerFile& file, const std::string& path) {
    constexpr int16_t kCannotOpen = 347;
    // Comes first because the kept mixer is read only once: if that happened after this file was
    // read, it would replace what the user has just opened.
    load_saved_mixer();
    if (!read(file, path)) return say_of_file(kCannotOpen, path.c_str()), false;
    mixer_changed();
    return true;
}

void ask_and_load(const MixerFile& file) {
    constexpr OSType kColourSet = 'PCST'; // has the same lines
    const OSType types[] = {file.type, 'TEXT', kColourSet};
    FSSpec chosen;
    OSType type = 0;
    // The count cuts the list: colours may come from all three types, the pad only from its own.
    // The test compares addresses, so file must refer to the constant itself, not to a copy.
    if (POpenFileDialog(&chosen, type, PStr(IndexedString(kTextList, file.open_prompt)), &file == &kColours ? 3 : 1,
                        types, DoUpdateEvent, nullptr, &(SavedSFState::GetInstance()->*file.folder)))
        load(file, PathFromSpec(chosen));
}

void ask_and_save(const MixerFile& file) {
    load_saved_mixer();
    FSSpec chosen;
    if (!PSaveFileDialog(&chosen, PStr(IndexedString(kTextList, file.save_prompt)),
                         PStr(IndexedString(kFileNames, file.name)), DoUpdateEvent, nullptr, file.type,
                         &(SavedSFState::GetInstance()->*file.folder)))
        return;
    const std::string path = PathFromSpec(chosen);
    const FileOfUser place(path);
    if (!place || !write(file, path)) say_file_not_saved(MacRomanFromUTF8(path.substr(path.rfind('/') + 1)));
}

void show_mixer() {
    for (int16_t n = 0; n < CColorMixCanvas::kSwatches; ++n)
        update_void_dispatcher(static_cast<int16_t>(UpdateCategory::ComputeMixerSwatch1 + n), false);
    update_void_dispatcher(UpdateCategory::MixerPaletteUpdate, false);
}

} // namespace

void mixer_changed() {
    something_changed = true;
    show_mixer();
}

static uint32_t step_before_mixing = 0;
void note_mixing() { step_before_mixing = newest_undo_stamp(canvas::main_buffer); }
// Holds while the newest undo step is still the one noted: noted at stamp 7, it turns false when
// the picture gets another. A noted 0 gives false, which covers the time before the first mixing.
bool mixed_last() { return step_before_mixing && step_before_mixing == newest_undo_stamp(canvas::main_buffer); }

void load_saved_mixer() {
    if (std::exchange(loaded, true)) return;
    read(kColours, usual_path(kColours, ContentDomain::User));
    // A user's pad that cannot be read whole gives way to the one in the resources. The colours
    // have no second source and stay as they are.
    if (!read(kPad, usual_path(kPad, ContentDomain::User))) read(kPad, usual_path(kPad, ContentDomain::Resources));
    // Taken after both reads, as the base that tells changes made here from changes made in the
    // files.
    on_disk = std::make_unique<CColorMixCanvas>(g_ColorMixCanvas);
}

void ResetColorMixer() {
    something_changed = false;
    // A mixer that was not loaded has nothing to clear. With loaded false again, the next
    // load_saved_mixer reads the files anew.
    if (!std::exchange(loaded, false)) return;
    g_ColorMixCanvas.ResetSwatches();
    g_ColorMixCanvas.Clear();
    g_ColorMixCanvas.scale = 1;
    show_mixer();
}

bool ColorMixPersistData() {
    if (!something_changed) return true;
    const std::string colours = usual_path(kColours, ContentDomain::User),
                      paint = usual_path(kPad, ContentDomain::User);
    const FileTurn turn(paint); // written last
    if (on_disk) {
        // Starts as a copy of the base, so a file that cannot be opened counts as unchanged in the
        // merge and takes nothing from the pad.
        CColorMixCanvas theirs = *on_disk;
        read(kColours, colours, theirs);
        read(kPad, paint, theirs);
        take_in_mixer_changes(g_ColorMixCanvas, *on_disk, theirs);
        show_mixer();
    }
    // The pad is written only if the colours went well. When either fails, the flag stays set and
    // the base stays old, so the next call merges and writes again.
    something_changed = !(write(kColours, colours) && write(kPad, paint));
    if (on_disk && !something_changed) *on_disk = g_ColorMixCanvas;
    return !something_changed;
}

bool load_mixer_colors(const std::string& path) { return load(kColours, path); }
bool load_mixer_scratch(const std::string& path) { return load(kPad, path); }

// --- The brush's size

void SetMixerBrushSize(Fixed size) {
    // From one pixel to the side of the pad: a request for 0 becomes 1. The dispatcher is given
    // the clamped value, not the one asked for.
    global_MixerBrushSize = std::clamp(size, kFixedOne, CColorMixCanvas::kSide * kFixedOne);
    g_ColorMixCanvas.SetMixerBrushSize(static_cast<float>(global_MixerBrushSize) / kFixedOne);
    update_fixed_dispatcher(UpdateCategory::MixerBrushSize, global_MixerBrushSize, false);
}

void MixerBrushSize_respond_proc() {
    rec_long_parameter_change(parameter_MixerBrushSize_slider, global_MixerBrushSize);
}

bool proc_MixerBrushSize_slider(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    constexpr parameter_field kField{parameter_MixerBrushSize_slider, kPercent, {27, list_row::kSlider}, 1, 50};
    Fixed size = 0;
    if (!handle_parameter(kField, &size, mode, channel, cursor)) return false;
    if (mode != kPlayMode) return true;
    SetMixerBrushSize(size);
    MixerBrushSize_respond_proc();
    return true;
}

// --- Commands

void CMDLoadMixerColors(const CMDParams&) { ask_and_load(kColours); }
void CMDSaveMixerColors(const CMDParams&) { ask_and_save(kColours); }
void CMDLoadMixerScratch(const CMDParams&) { ask_and_load(kPad); }
void CMDSaveMixerScratch(const CMDParams&) { ask_and_save(kPad); }

void CMDResetMixerColors(const CMDParams&) {
    pad().ResetSwatches();
    mixer_changed();
}

void CMDMixerPaletteClear(const CMDParams&) {
    pad().Clear();
    // Clearing counts as mixing, so mixed_last holds after it as after a stroke.
    note_mixing();
    pad().scale = 1;
    mixer_changed();
}

void CMDChangeMixerBack(const CMDParams&) {
    constexpr int16_t kChooseColour = 536;
    uint32_t chosen = 0;
    if (!choose_local_color(pad().background & 0xFFFFFF, chosen, PStr(message_text(kChooseColour)))) return;
    // The chooser was given 24 bits without alpha; the background is kept opaque, so the top byte
    // is set again.
    pad().background = 0xFF000000 | chosen;
    mixer_changed();
}

void CMDAddSwatchToColorSet(const CMDParams&) {
    if (pad().current_swatch < 0) return;
    // Scripts add the colour in hand.
    const uint32_t in_hand = fore_rgb_color, swatch = pad().swatches[static_cast<size_t>(pad().current_swatch)];
    // The swatch's colour is recorded before the adding and the old colour after it, so a played
    // script ends with the same colour in hand as before.
    rec_color_change(true, swatch & 0xFFFFFF);
    add_color_to_color_set(swatch);
    rec_color_change(true, in_hand);
    record_tool_without_colour();
}

void CMDMakeMixerColorSet(const CMDParams&) {
    // One row, filled anew at each call, so a returned span is good only until the next row is
    // asked for. The paint is blended with the background and loses its alpha, so thin paint
    // enters the set as it looks on the pad.
    std::array<uint32_t, CColorMixCanvas::kSide> seen;
    make_color_set_of(CColorMixCanvas::kSide, [&](int y) {
        std::transform(pad().Row(y), pad().Row(y) + seen.size(), seen.begin(),
                       [](uint32_t paint) { return gPixelBlend(paint, g_ColorMixCanvas.background) & 0xFFFFFF; });
        return std::span<const uint32_t>(seen);
    });
}

void CMDSubtractiveColorMixing(const CMDParams&) { g_ColorMixCanvas.ToggleMixingMode(); }

void CMDToggleMixerBrushLoading(const CMDParams& params) {
    if (!params.mayRun) return;
    update_bool_dispatcher(UpdateCategory::ToggleUsePickUpColor, g_ColorMixCanvas.ToggleUseMixerBrushLoading(), false);
}
