// Dialogs of effects. Their controls are bound to the effect's settings, and what they show follows every change, also
// while a slider is dragged:
//
//   struct PosterDialog : EffectDialog {
//       explicit PosterDialog(const EffectPass& pass) : EffectDialog(kDialog, pass, poster_rect) {
//           RestoreOnCancel(settings);
//           AddSlider(4, 2, 128, settings.levels, kLevelsTitle, f41_report_proc);
//       }
//   };
#pragma once

#include "Platform/Basics/Rounding.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/ToneEffects/EffectFrame.h"

#include <list>

// A dialog whose changes show at once, somewhere. Palettes and other windows stay alive beside it.
class LiveDialog : public CDialogHandler {
public:
    ~LiveDialog() override;

protected:
    explicit LiveDialog(int16_t id, WindowRef edit_window = nullptr);

    // The settings have been changed by a control.
    virtual void Changed() {}
    // An item was hit that nothing is bound to; true when it has changed the settings.
    virtual bool Hit(int16_t item, const EventRecord& event) { return false; }
    // Something was changed in a palette, a ChangedSetting.
    virtual void ChangedBeside(uint16_t what) {}

    // Titles are entries of string list 2. A setting of type Fixed is a 16.16 number.
    slider* AddSlider(int16_t item, double minimum, double maximum, int16_t title, SliderReport report,
                      std::function<double()> get, std::function<void(double)> set);
    template <class Number>
    slider* AddSlider(int16_t item, double minimum, double maximum, Number& setting, int16_t title,
                      SliderReport report) {
        constexpr double kUnit = std::is_same_v<Number, Fixed> ? kFixedOne : 1;
        return AddSlider(
            item, minimum, maximum, title, report, [&setting] { return setting / kUnit; },
            [&setting](double value) {
                if constexpr (std::is_integral_v<Number>)
                    setting = RoundHalfUp<Number>(value * kUnit);
                else
                    setting = static_cast<Number>(value);
            });
    }
    template <class Flag>
    void AddCheckBox(int16_t item, Flag& setting) {
        Bind({.item = item,
              .get = [&setting] { return setting != 0; },
              .set = [&setting](double on) { setting = on != 0; }});
    }
    // With its own copy of a menu, to which items may be added. `chosen` hears of the user's choices.
    Popup& AddPopup(int16_t item, int16_t menu, int16_t& choice, std::function<void()> chosen = {});
    // The same with the document's masks behind the menu's items and a line.
    Popup& AddSourcePopup(int16_t item, int16_t menu, int16_t& choice);

    template <class Settings>
    void RestoreOnCancel(Settings& settings) {
        restorers_.push_back([&settings, before = settings] { settings = before; });
    }
    void ShowSettings(); // after they were changed otherwise than by their controls

    DialogChoice OnEvent(int16_t item, const EventRecord& event) override;
    DialogChoice OnDeactivate(const EventRecord& event) override;
    void OnCancel() override;

    int16_t title_width = 96; // of the sliders that are added

private:
    struct Binding {
        int16_t item = 0;
        std::function<double()> get;
        std::function<void(double)> set;
        slider* control = nullptr; // null for a check box
        Fixed value = 0, taken = 0;
    };
    struct Choice {
        Popup popup;
        std::function<void()> chosen;
    };
    void Bind(Binding check_box);
    void TakeSliders();

    static LiveDialog* front_;
    LiveDialog* behind_;
    std::list<Binding> bindings_;
    std::list<Choice> choices_;
    std::vector<std::function<void()>> restorers_;
};

// With a pane in which the worker's result shows.
class EffectDialog : public LiveDialog {
public:
    struct Pane {
        int16_t item = 3;
        bool changes_transparency = false;
        bool composited = false; // the rows are shown as they are, without the other layers
        bool whole_page = false; // made smaller: for workers that need no neighbours
    };
    EffectDialog(int16_t id, const EffectPass& pass, EffectWorker work)
        : EffectDialog(id, pass, std::move(work), Pane{}) {}
    EffectDialog(int16_t id, const EffectPass& pass, EffectWorker work, Pane pane);
    ~EffectDialog() override;

protected:
    void Changed() override;
    void ChangedBeside(uint16_t) override { Changed(); }
    void HandleItem(int16_t item) override;
    void TrackCursor(const EventRecord& local) override;
    DialogChoice OnEvent(int16_t item, const EventRecord& event) override;

    const EffectPass pass;

private:
    EffectWorker work_;
    int16_t pane_;
};

// Runs a worker on what the pane shows, and draws it.
void draw_effect_preview(bool masked, const EffectWorker& work, EffectPlane plane = EffectPlane::colours);
void draw_swatch(DialogRef dialog, int16_t item, uint32_t colour);
// Into the current port.
void draw_pixels(std::span<const uint32_t> pixels, const Rect& area);

constexpr bool is_delete_key(char key) { return key == 8 || key == 127; }

void percent_sign_report_proc(int32_t value, unsigned char* text, bool);
void whole_number_report_proc(int32_t value, unsigned char* text, bool);
void degrees_report_proc(int32_t radians, unsigned char* text, bool);
