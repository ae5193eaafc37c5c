/*
 * Ties dialog items to settings so that a change shows at once. Check boxes, popups and other
 * items go through OnEvent, which has the setting written, refreshes the controls and calls
 * Changed; sliders report through a callback to TakeSliders instead. EffectDialog adds a pane, and
 * its Changed runs the effect's worker on the previewed part and draws the outcome. The functions
 * at the end draw small items and turn slider values into text.
 */
#include "Source/ToneEffects/EffectDialog.h"

#include "Platform/Basics/Text.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Look/Look.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/DocumentView/Display/DialogPreview.h"
#include "Source/Program/ChangedSettings.h"
#include "Source/Program/StartFacts.h"
#include "Source/Shell/EventLoop.h"

#include <numbers>
#include <ranges>
#include <utility>

// The innermost open dialog. Slider callbacks capture nothing and find their dialog here; a dialog
// remembers the one behind it, so they must close in reverse order of opening.
LiveDialog* LiveDialog::front_ = nullptr;

LiveDialog::LiveDialog(int16_t id, WindowRef edit_window)
    : CDialogHandler(id, edit_window), behind_(std::exchange(front_, this)) {}

LiveDialog::~LiveDialog() { front_ = behind_; }

slider* LiveDialog::AddSlider(int16_t item, double minimum, double maximum, int16_t title, SliderReport report,
                              std::function<double()> get, std::function<void(double)> set) {
    constexpr int16_t kTitles = 2;
    if (!Dialog()) return nullptr;
    Binding& bound = bindings_.emplace_back(item, std::move(get), std::move(set));
    bound.value = bound.taken = RoundHalfUp(bound.get() * kFixedOne);
    bound.control = MakeSlider(item, minimum, maximum, bound.value, title ? IndexedString(kTitles, title) : "", report,
                               title_width);
    // A binding without a control counts as a check box in ShowSettings and OnEvent, so a failed
    // slider must not stay in the list.
    if (!bound.control) {
        bindings_.pop_back();
        return nullptr;
    }
    bound.control->minimum = RoundHalfUp(minimum * kFixedOne);
    bound.control->changed = [] { front_->TakeSliders(); };
    return bound.control;
}

// Only those that have moved, so that the other settings keep all their digits.
void LiveDialog::TakeSliders() {
    // taken is the value last passed on; the exchange brings it up to date and compares the old
    // one. A setting that Fixed cannot hold exactly is thus left as it was until its slider moves.
    // A value of 32768 is passed on as 0.5.
    for (Binding& bound : bindings_)
        if (bound.control && std::exchange(bound.taken, bound.value) != bound.value)
            bound.set(bound.value / double{kFixedOne});
    Changed();
}

void LiveDialog::Bind(Binding check_box) {
    if (!Dialog()) return;
    SetControlValue(check_box.item, check_box.get() != 0);
    bindings_.push_back(std::move(check_box));
}

Popup& LiveDialog::AddPopup(int16_t item, int16_t menu, int16_t& choice, std::function<void()> chosen) {
    // The entry is made even without a dialog, so there is something to return; its popup is then
    // not installed. choice is handed on by address and must outlive the dialog.
    Choice& added = choices_.emplace_back();
    added.chosen = std::move(chosen);
    if (Dialog()) added.popup.Install(main_rsrcid, Dialog(), item, menu, nullptr, &choice, true);
    return added.popup;
}

Popup& LiveDialog::AddSourcePopup(int16_t item, int16_t menu, int16_t& choice) {
    Popup& popup = AddPopup(item, menu, choice);
    if (!popup.menu) return popup;
    stuff_mask_menu(popup.menu);
    popup.Modify();
    recheck_popup(&popup, false);
    return popup;
}

void LiveDialog::ShowSettings() {
    for (Binding& bound : bindings_) {
        if (bound.control) {
            set_slider(bound.control, RoundHalfUp(bound.get() * kFixedOne));
            // Marks the shown value as already taken, or the next slider move would write this
            // rounded value back into its setting.
            bound.taken = bound.value;
        } else {
            SetControlValue(bound.item, bound.get() != 0);
        }
    }
    for (Choice& choice : choices_)
        recheck_popup(&choice.popup, true);
}

DialogChoice LiveDialog::OnEvent(int16_t item, const EventRecord& event) {
    const auto bound = std::ranges::find(bindings_, item, &Binding::item);
    const auto choice = std::ranges::find(choices_, item, [](const Choice& c) { return c.popup.item; });
    if (bound != bindings_.end()) {
        if (bound->control) return DialogChoice::None; // it has told of its moves
        bound->set(bound->get() == 0);
    } else if (choice != choices_.end()) {
        // Who chooses a preset again wants its settings back.
        if (!popup_respond(&choice->popup) && !choice->chosen) return DialogChoice::None;
        if (choice->chosen) choice->chosen();
    } else if (!Hit(item, event)) {
        return DialogChoice::None;
    }
    ShowSettings();
    Changed();
    return DialogChoice::None;
}

DialogChoice LiveDialog::OnDeactivate(const EventRecord& event) {
    process_modal_event(event, Dialog());
    if (changed_mask) ChangedBeside(changed_mask);
    return DialogChoice::None;
}

void LiveDialog::OnCancel() {
    // Newest first, so when a setting was saved twice the oldest copy is the one that remains.
    for (const auto& restore : std::views::reverse(restorers_))
        restore();
}

// --- With a preview

EffectDialog::EffectDialog(int16_t id, const EffectPass& pass, EffectWorker work, Pane pane)
    : LiveDialog(id), pass(pass), work_(std::move(work)), pane_(pane.item) {
    if (!Dialog()) return;
    const Rect area = ItemArea(Dialog(), pane_);
    preview_init(Dialog(), pass.target, &pass.area, &area, pane.changes_transparency, pane.composited, false);
    if (pane.whole_page) preview_whole_page([this] { Changed(); });
    AddHandler(pane_);
}

EffectDialog::~EffectDialog() { preview_term(); }

void EffectDialog::Changed() { draw_effect_preview(pass.masked, work_, pass.plane); }

void EffectDialog::HandleItem(int16_t item) {
    // Named in full so that a mere redraw renews the preview without the extra work a derived
    // Changed may do.
    if (item == pane_) EffectDialog::Changed();
}

void EffectDialog::TrackCursor(const EventRecord& local) { preview_null_event(local); }

DialogChoice EffectDialog::OnEvent(int16_t item, const EventRecord& event) {
    if (item != pane_) return LiveDialog::OnEvent(item, event);
    preview_mouse_down(LocalEvent(GetDialogWindow(Dialog()), event));
    return DialogChoice::None;
}

void draw_effect_preview(bool masked, const EffectWorker& work, EffectPlane plane) {
    EffectPass pass{.doc = canvas::main_buffer, .masked = masked, .preview = true, .plane = plane};
    try {
        const WaitCursor busy;
        // pass is shared by the calls and gets its target and area anew in each. A worker that
        // returns false, a missing target or lack of memory sets preview_error, and draw_preview
        // still runs.
        preview_error = !preview_by_lines([&] {
            preview_clip_rect(&pass.target, &pass.area, false);
            return pass.target && work(pass);
        });
    } catch (const std::bad_alloc&) {
        preview_error = true;
    }
    draw_preview();
}

void draw_swatch(DialogRef dialog, int16_t item, uint32_t colour) {
    const PortGuard port(GetDialogPort(dialog));
    Look::colourField(ItemArea(dialog, item), colour & kColourBits, false);
}

// The pixels lie row by row without gaps, so the span must hold at least width times height of
// them.
void draw_pixels(std::span<const uint32_t> pixels, const Rect& area) {
    const PicHandle picture =
        PictureFromPixels(pixels.data(), RectWidthOf(area), RectHeightOf(area), RectWidthOf(area));
    if (picture) DrawPicture(picture, &area);
    KillPicture(picture);
}

void percent_sign_report_proc(int32_t value, unsigned char* text, bool) {
    trimmed_percent_report_proc(value, text, true);
}

void whole_number_report_proc(int32_t value, unsigned char* text, bool) {
    SetPascal(text, std::to_string(DivideHalfUp(value, kFixedOne)));
}

void degrees_report_proc(int32_t radians, unsigned char* text, bool) {
    // The value is in radians as Fixed: 102944 is about 1.5708 and reads 90°. The text is turned
    // into MacRoman for the degree sign, which takes two bytes in UTF-8.
    SetPascal(text,
              MacRomanFromUTF8(std::to_string(RoundHalfUp(radians * 180.0 / kFixedOne / std::numbers::pi)) + "°"));
}
