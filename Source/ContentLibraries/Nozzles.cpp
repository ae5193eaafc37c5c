/*
 * Keeps the picture that the image hose paints from, together with its layout, its scale and the
 * places reached in its ranks. A library item comes in through instantiate_nozzle, which makes a
 * scaled picture of it and hands that to set_hose_source, where the source is swapped, the
 * sequence starts again and the palettes are told. Ownership depends on the origin: the library's
 * picture belongs to current_nozzle_from_library and outlasts its use by the hose, while any other
 * source is disposed of as soon as it is replaced. Strokes see this state through CurrentNozzle,
 * and recordings through rec_current_nozzle.
 */
#include "Source/ContentLibraries/Nozzles.h"

#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/BrushLibrary/BrushBuild.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryPictures.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/LibraryTokens.h"
#include "Source/ContentLibraries/NozzleMaking.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/PictureCreation.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Workspaces/WorkspaceElements.h"
#include "Source/brushcontrols/SizeOpacityGrain.h"

picture* structured_clone_source = nullptr;
NozzleLayout structured_clone_layout;
// Applies to library items when they are made into pictures; kFixedOne is their own size.
Fixed nozzle_scale = kFixedOne;
std::array<uint16_t, 3> hose_sequence{};

namespace {

constexpr LibraryKind kKind = LibraryKind::Nozzles;
constexpr int16_t kNozzleScaleCategory = 246; // which has no name

// Stays set while the hose paints from a file, so that rescaling and checking out still find the
// library's nozzle.
PairItem current_item;
picture* current_nozzle_from_library = nullptr;
// Kept between uses, so that the dialog proposes the last answer.
Fixed checkout_scale = kFixedOne;

// The order matters. Nothing is touched until the new picture exists, so a failure leaves the hose
// as it was. current_item comes before set_hose_source, which reads the name from it. The hose
// lets go of its source before the old library picture is disposed of, and the new one is entered
// as the library's before the hose gets it, or a later change of source would dispose of it.
bool instantiate_nozzle(const StoredItem& item) {
    NozzleLayout layout;
    picture* made = scaled_library_picture(item, nozzle_scale, &layout);
    if (made) {
        current_item = PairItem::of(kKind, item);
        set_hose_source(nullptr);
        dispose_picture_scrap(std::exchange(current_nozzle_from_library, made));
        set_hose_source(made, layout);
    }
    return made;
}

// A percentage in one of its items.
class PercentDialog : public CDialogHandler {
public:
    PercentDialog(int16_t id, int16_t item, int16_t proposed)
        : CDialogHandler(id, nullptr), percent(proposed), item(item) {
        constexpr int16_t kNoDialog = 217;
        if (!Dialog()) {
            stop_alert(kNoDialog);
            return;
        }
        PutLong(item, proposed);
        SelectDialogItemText(Dialog(), item, 0, INT16_MAX);
    }
    using CDialogHandler::PutLong;

    int16_t percent;

private:
    // Reads the field into percent, with 1 and 10000 as its bounds; callers look at percent only
    // after DoModal has returned true.
    bool OnOk() override {
        constexpr int16_t kMost = 10000;
        return GetShortIText(GetHandle(item), &percent, 1, kMost);
    }
    DialogChoice OnEvent(int16_t hit, const EventRecord&) override {
        if (hit != item) SelectDialogItemText(Dialog(), item, 0, INT16_MAX); // its label
        return DialogChoice::None;
    }

    int16_t item;
};

bool checkout_scale_dialog() {
    constexpr int16_t kDialog = 224, kPercent = 3;
    // Percent and fixed point are converted both ways here: half of kFixedOne is proposed as 50,
    // and 50 becomes half of kFixedOne again.
    PercentDialog dialog(kDialog, kPercent, trueround(100.0 * checkout_scale / kFixedOne));
    if (!dialog.DoModal()) return false;
    checkout_scale = to_fixed(dialog.percent / 100.0);
    return true;
}

} // namespace

// Without a source all parameters keep their defaults. The three next fields point into
// hose_sequence itself, so a place written through them is still there for the following stroke,
// until set_hose_source clears it.
StructuredCloneParams CurrentNozzle() {
    const NozzleLayout& layout = structured_clone_layout;
    if (!structured_clone_source) return {};
    // Only whole items count: a width of 640 with items of 100 gives 6 columns, and the last 40
    // pixels belong to none. The layout of a source therefore needs an item width other than zero.
    return {.columns = static_cast<int16_t>(structured_clone_source->width / layout.item_width),
            .item_width = layout.item_width,
            .item_height = layout.item_height,
            .rank1_count = layout.counts[0],
            .rank2_count = layout.counts[1],
            .rank3_count = layout.counts[2],
            .ranks = layout.ranks,
            .align_to_grid = layout.grid,
            .rank1_next = &hose_sequence[0],
            .rank2_next = &hose_sequence[1],
            .rank3_next = &hose_sequence[2],
            .nozzle = structured_clone_source};
}

// Takes over the source unless it is the library's. Passing the present source again keeps the
// picture and just replaces its layout and restarts the sequence. The name shown is that of the
// document's file, of current_item for a library picture, or empty for none.
void set_hose_source(picture* source, const NozzleLayout& layout) {
    picture* previous = std::exchange(structured_clone_source, source);
    if (previous != current_nozzle_from_library && previous != source) dispose_picture(previous);
    structured_clone_layout = layout;
    // A place reached in the old ranks may lie beyond the counts of the new ones.
    hose_sequence = {};
    const canvas* doc = as_document(source);
    const std::string name = doc      ? doc->getFileName().StrGet()
                             : source ? item_name(LibraryKind::Nozzles, current_item.name)
                                      : "";
    update_text_dispatcher(UpdateCategory::NozzleName, PStr(name), false);
    update_void_dispatcher(UpdateCategory::CurrentNozzle, false);
    update_bool_dispatcher(UpdateCategory::NozzleUseBrushGrid, layout.grid, false);
}

void set_hose_grid(bool on) {
    structured_clone_layout.grid = on;
    rec_short_parameter_change(parameter_hose_use_brush_grid_check_box, on);
    update_bool_dispatcher(UpdateCategory::NozzleUseBrushGrid, on, false);
}

// The choice of nozzle has to come first, because set_nozzle returns the scale to full size and a
// new source brings its own grid setting. The scale is left out for a nozzle from a file, since
// applying one would put the library's item in its place.
void rec_current_nozzle() {
    if (!structured_clone_source) return;
    const bool from_library = structured_clone_source == current_nozzle_from_library;
    from_library ? rec_library_change(kKind) : rec_nozzle_load();
    if (from_library) rec_long_parameter_change(parameter_nozzle_scale_slider, nozzle_scale);
    rec_short_parameter_change(parameter_hose_use_brush_grid_check_box, structured_clone_layout.grid);
}

// --- From the libraries

picture* GetCurrentNozzleFromLibrary() { return current_nozzle_from_library; }
std::string GetCurrentNozzleName() { return current_item.name; }
PairItem GetCurrentNozzleItem() { return current_item; }

void set_nozzle(const StoredItem& item) {
    if (!item) return;
    // Must precede instantiate_nozzle, which reads the scale from nozzle_scale.
    set_nozzle_scale(kFixedOne);
    if (!instantiate_nozzle(item)) return;
    rec_library_change(kKind);
    update_selector_picture(kKind, item.name);
}

void set_nozzle_scale(Fixed scale) {
    nozzle_scale = scale;
    update_fixed_dispatcher(kNozzleScaleCategory, scale, false);
}

// Works from current_item, so a source that came from a file gives way to the library's nozzle.
void rescale_nozzle(Fixed scale) {
    set_nozzle_scale(scale);
    instantiate_nozzle(current_item.find(kKind));
}

// Passes on the number alone; the picture keeps its size until noz_scale_respond makes it anew.
void noz_scale_changeproc() { update_fixed_dispatcher(kNozzleScaleCategory, nozzle_scale, true); }

void noz_scale_respond() {
    rescale_nozzle(nozzle_scale);
    rec_long_parameter_change(parameter_nozzle_scale_slider, nozzle_scale);
}

// --- Commands

void check_out_nozzle() {
    // The layout is filled in for the chosen scale and goes into the document as a note, from
    // which it can be cut into items again. The token is recorded only once the window is open.
    if (!checkout_scale_dialog()) return;
    NozzleLayout layout;
    canvas* doc = checked_out_document(current_item.find(kKind), checkout_scale, &layout);
    if (doc && make_edit_window(doc, false)) {
        doc->AddNote(PStr(nozzle_note(layout)));
        const Rect whole = doc->whole();
        dirty_selection(&whole);
        external_set_pencil(kDrawInside); // selected, as in its file, which would lose the outlines otherwise
        rec_token(token_check_out_nozzle);
    }
}

void add_sclone_to_nozzle_library() {
    constexpr int16_t kNameDialog = 1901, kReplace = 131;
    if (canvas* doc = as_document(structured_clone_source))
        add_document_to_library(kKind, *doc, kNameDialog, kReplace, {.nozzle = structured_clone_layout});
}

// Items of 40 by 60 have a natural radius of (40 + 60) / 4 = 25. A brush of radius 50 is then
// shown as 200 percent, and an answer of 300 sets a radius of 75.
void nozzle_scale_dialog() {
    constexpr int16_t kDialog = 221, kPresent = 3, kWanted = 4;
    constexpr double kSmallest = 0.1, kLargest = 4000;
    // The radius at which items come in their own size.
    const double natural = (structured_clone_layout.item_width + structured_clone_layout.item_height) / 4.0;
    PercentDialog dialog(kDialog, kWanted, 100);
    // An item size of zero would divide by zero, so 100 is shown instead.
    if (dialog.Dialog()) dialog.PutLong(kPresent, natural > 0 ? longtrueround(bdef.radius / natural * 100) : 100);
    if (!dialog.DoModal()) return;
    set_max_radius(to_fixed(std::clamp(natural * dialog.percent / 100, kSmallest, kLargest)), false);
    rec_long_parameter_change(parameter_max_radius_slider, to_fixed(bdef.radius));
    standard_build_test();
}

// --- In scripts

bool proc_nozzle_scale_slider(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    // A script takes the path of a slider that was let go, so the picture is made anew and the
    // change is recorded.
    const auto change = [](Fixed scale) {
        set_nozzle_scale(scale);
        noz_scale_respond();
    };
    return handle_scale(parameter_nozzle_scale_slider, 339, change, mode, channel, cursor);
}

bool proc_hose_use_brush_grid_check_box(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_check_box(parameter_hose_use_brush_grid_check_box, 267, set_hose_grid, mode, channel, cursor);
}

// Old scripts have it; it means nothing any more.
bool proc_hose_add_to_mask_check_box(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_check_box(
        parameter_hose_add_to_mask_check_box, 266, [](bool) {}, mode, channel, cursor);
}

COMMAND_HANDLER(check_out_nozzle, check_out_nozzle)
