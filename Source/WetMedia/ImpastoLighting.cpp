// The dialog for the light on thick paint: a sphere under the same light, with a mark for each of the lights.
#include "Platform/Basics/Resources.h"
#include "Platform/Controls/Controls.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Events/Keys.h"
#include "Platform/Look/Look.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Colour/ColourPicker.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/BesidePicture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/DocumentView/WindowEvents.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/WetMedia/LightSphere.h"
#include "Source/WetMedia/LiquidInkLayer.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int kWhite = 4096 * kFixedOne; // the light that shows as white, times the preview's exposure
// Where the dialog stood when it was last closed; empty until then, and the dialog is placed
// beside the picture.
std::optional<Point> last_position;

// Edits the document's own light in place, since emap_ is a reference, so the picture behind shows
// what is being tried. The sliders work on values_, which hold the same numbers as fixed point:
// TakeValues fills them from the light and GiveValues writes them back. before_ is the light to
// return to, and the one that undo gets on OK.
class LightingDialog : public CDialogHandler {
public:
    explicit LightingDialog(canvas& doc)
        : CDialogHandler(299, UmbrEditArea::GetCurrent()->GetWindow(), last_position ? &*last_position : nullptr),
          doc_(doc), emap_(lighting_of(&doc)), before_(emap_) {
        if (!Dialog()) return;
        if (!last_position) place_beside_picture(Dialog());
        // The rows follow the order of enum Value, because slider i is made for values_[i] and
        // later looked up by that name.
        static constexpr struct {
            int16_t item, label;
            double most;
            SliderReport report;
        } kSliders[] = {{3, 2, 2, percent_report_proc},  {4, 3, 1, percent_report_proc}, {5, 4, 1, percent_report_proc},
                        {6, 11, 1, percent_report_proc}, {8, 5, 2, f42_report_proc},     {9, 7, 7, f42_report_proc},
                        {10, 6, 2, f42_report_proc},     {11, 8, 1, f42_report_proc}};
        constexpr int16_t kTitleWidth = 76;
        TakeValues();
        // Starts the preview at an exposure where the brightest entry of the map just shows as
        // white: a maximum of 8192 gives 0.5. The maximum is at least 4096, so it never starts
        // above 1. TakeValues leaves this value alone.
        values_[kPreview] = kWhite / compute_emap_maximum(emap_);
        for (size_t i = 0; i < std::size(kSliders); ++i)
            sliders_[i] = MakeSlider(kSliders[i].item, 0, kSliders[i].most, values_[i],
                                     IndexedString(299, kSliders[i].label), kSliders[i].report, kTitleWidth);
        open_ = this;
        // While one of these four is dragged only the sphere follows. The document is redrawn by
        // ShowChange when OnEvent gets the slider's item. The lambda captures nothing and finds
        // the dialog through open_.
        for (const Value live : {kBrightness, kConcentration, kExposure, kPreview})
            sliders_[live]->changed = [] {
                open_->GiveValues();
                open_->emap_.compute_map();
                open_->HandleItem(kSphere);
            };
        AddHandler(kSphere);
        AddHandler(kColor);
        SetControlValue(kShowMarks, true);
        SetControlValue(kVisible, doc_.impasto_shown);
    }
    // Runs after OK and Cancel alike, so the last redraw with the final light happens here.
    ~LightingDialog() override {
        if (!Dialog()) return;
        Point& place = last_position.emplace();
        GetDialogPosition(Dialog(), &place.h, &place.v);
        recompute_all_liquid_ink_layers();
        doc_.Invalidate();
    }

private:
    enum Item : int16_t { kSphere = 7, kColor = 12, kShowMarks = 13, kVisible = 14, kUsual = 16 };
    enum Value { kAmount, kShine, kPicture, kReflection, kBrightness, kConcentration, kExposure, kPreview, kValues };

    // Null when there are no lights; callers must then leave out brightness, concentration and
    // colour.
    illuminant* light() { return light_ < emap_.light_count ? &emap_.lights[static_cast<size_t>(light_)] : nullptr; }

    void TakeValues() {
        const auto fixed = [](double value) { return static_cast<Fixed>(value * kFixedOne + 0.5); };
        values_[kAmount] = fixed(emap_.amount / 100.0);
        // A share of 4096 times 16 is 65536, which is 1 in fixed point.
        values_[kShine] = emap_.shine * 16, values_[kPicture] = emap_.picture * 16,
        values_[kReflection] = emap_.refl * 16;
        values_[kExposure] = fixed(emap_.exposure);
        if (!light()) return;
        values_[kBrightness] = fixed(light()->brightness);
        values_[kConcentration] = light()->conc * kFixedOne;
    }
    void GiveValues() {
        // The added half rounds to the nearest percent. An amount of 29 becomes 19005 in fixed
        // point, and times 100 that is just under 29 * 65536; cut off, it would return as 28.
        emap_.amount = static_cast<int16_t>((int64_t{values_[kAmount]} * 100 + 0x8000) >> 16);
        emap_.shine = static_cast<int16_t>(values_[kShine] >> 4);
        emap_.picture = static_cast<int16_t>(values_[kPicture] >> 4);
        emap_.refl = static_cast<int16_t>(values_[kReflection] >> 4);
        emap_.exposure = static_cast<float>(values_[kExposure]) / kFixedOne;
        if (!light()) return;
        light()->brightness = static_cast<float>(values_[kBrightness]) / kFixedOne;
        light()->conc = static_cast<int16_t>((values_[kConcentration] + 0x8000) >> 16);
    }
    // Called after each finished change of the light. The map comes first, as the sphere is drawn
    // from it; then the sliders take the values as the light really holds them, after rounding.
    void ShowChange() {
        emap_.compute_map();
        TakeValues();
        for (slider* s : sliders_)
            draw_slider(s);
        HandleItem(kSphere);
        HandleItem(kColor);
        doc_.Invalidate();
    }

    void HandleItem(int16_t item) override {
        const PortGuard port(GetDialogPort(Dialog()));
        const Rect area = ItemArea(Dialog(), item);
        // The floor of 256 keeps a preview slider at zero from dividing by zero. A chosen light of
        // -1 means that no marks are drawn.
        if (item == kSphere)
            return display_emap_preview(emap_, area, kWhite / std::max(values_[kPreview], 256),
                                        show_marks_ ? light_ : -1);
        DrawSwatch(area);
    }
    void DrawSwatch(Rect area) {
        if (!light()) return;
        const RGBColor line = Look::rgb(Look::colours().line), color = Look::rgb(color_of(*light()));
        RGBForeColor(&line);
        FrameRect(&area);
        InsetRect(&area, 1, 1);
        RGBForeColor(&color);
        PaintRect(&area);
    }
    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        if (item == kSphere) {
            const PortGuard port(GetDialogPort(Dialog()));
            // light_ is passed by reference and becomes the light that was hit or added.
            // ShowChange runs for every step of the drag.
            track_light(emap_, ItemArea(Dialog(), kSphere), show_marks_, light_, [this] { ShowChange(); });
        } else if (item == kColor && light()) {
            Str255 prompt;
            GetIndString(prompt, kMessageList, 384);
            uint32_t color = color_of(*light());
            if (!choose_local_color(color, color, prompt)) return DialogChoice::None;
            set_color(*light(), color);
            ShowChange();
        } else if (item == kShowMarks) {
            SetControlValue(item, show_marks_ = !show_marks_);
            HandleItem(kSphere);
        } else if (item == kVisible) {
            // Takes effect on the document at once; OnCancel puts it back.
            SetControlValue(item, doc_.impasto_shown = !doc_.impasto_shown);
            recompute_all_liquid_ink_layers();
            doc_.Invalidate();
        } else if (item == kUsual) {
            SetUsualLight();
        } else if (std::ranges::find(sliders_, item, &slider::item) != std::end(sliders_)) {
            GiveValues();
            ShowChange();
        }
        return DialogChoice::None;
    }
    // One can paint meanwhile, to see the light on it.
    void OnEventEditWindow(const EventRecord& event, Point local) override {
        UmbrEditArea* area = UmbrEditArea::GetCurrent();
        Rect image;
        clip_image_area(*area, &image);
        if (PtInRect(local, &image) && Tessary::Umbrane::Tools::CToolSelector::Instance()->IsBrushingTool()) {
            EDI__mouse_down_event(DocEvent(event, false, true));
            const auto now = [area] {
                Point where;
                GetGlobalMouse(&where);
                return DocEvent(area->GetWindow(), where, false, GetCurrentKeyModifiers());
            };
            // The stroke is run to its end in here: null events while the button is down, then the
            // release. When edit_null_active says that no stroke is going on, neither is sent.
            while (edit_null_active() && StillDown())
                EDI__null_event(now());
            if (edit_null_active()) EDI__mouse_up_event(now());
        }
    }
    bool OnKey(char key, const EventRecord& event) override {
        if (event.modifiers & cmdKey && (key == 'z' || key == 'y')) {
            Replay(key == 'z');
            return true;
        }
        // When remove_light refuses because just one light is left, the key counts as not handled.
        if ((key != kBackspaceCharacter && key != kDeleteCharacter) || !remove_light(emap_, light_)) return false;
        ShowChange();
        return true;
    }
    void SetUsualLight() {
        emap_impasto usual;
        usual.settings = emap_.settings, usual.depth_scale = emap_.depth_scale; // which are not set here
        usual.init_lightvec();
        // Assigns into the document's own object, to which emap_ refers. ShowChange then computes
        // its map.
        emap_ = usual;
        light_ = 0;
        ShowChange();
    }
    // Steps know nothing of what is being tried here. Where one changes the light, that begins anew.
    void Replay(bool undoing) {
        // The document gets its former light back before the step runs. A lighting step swaps its
        // light with the document's, and would otherwise carry off the one being tried.
        const emap_impasto tried = std::exchange(emap_, before_);
        undoing ? undo(false) : redo();
        // The same light as before means that the step concerned something else, so the trial goes
        // on. If it differs, it is the new starting point, and the first light is chosen because
        // the number of lights may have changed.
        if (pack_emap_impasto(emap_) == pack_emap_impasto(before_))
            emap_ = tried;
        else
            before_ = emap_, light_ = 0;
        ShowChange();
    }
    bool OnOk() override {
        keep_light(doc_, before_);
        // Also set when the light is unchanged, for keep_light then leaves the flag alone.
        doc_.dirty = true;
        rec_impasto_lighting(emap_);
        if (doc_.impasto_shown != shown_before_) rec_impasto_toggle(doc_.impasto_shown);
        update_menu_category(MenuFact::ImpastoShown, doc_.impasto_shown);
        return true;
    }
    // Returns the light and its visibility only. Strokes painted while the dialog was open stay.
    void OnCancel() override {
        emap_ = before_;
        doc_.impasto_shown = shown_before_;
        emap_.compute_map();
        recompute_all_liquid_ink_layers();
        doc_.Invalidate();
    }

    static inline LightingDialog* open_ = nullptr;
    canvas& doc_;
    emap_impasto& emap_;
    emap_impasto before_;
    // Initialised from doc_, so it must be declared after it.
    bool shown_before_ = doc_.impasto_shown, show_marks_ = true;
    int light_ = 0;
    Fixed values_[kValues] = {};
    slider* sliders_[kValues] = {};
};

} // namespace

bool impasto_dialog() {
    canvas* doc = canvas::main_buffer;
    if (!doc || !UmbrEditArea::GetCurrent()) return false;
    // With no depth plane yet, impasto is switched on, which also makes the plane and records the
    // toggle. If there is a plane and it is hidden, it stays hidden until the user ticks the box.
    if (!doc->impasto_shown && !doc->depth_plane.valid()) toggle_impasto();
    if (!create_impasto(doc)) return false; // with a depth plane raised ink can be hidden, too
    return LightingDialog(*doc).DoModal();
}
