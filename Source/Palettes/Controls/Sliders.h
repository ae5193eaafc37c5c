// Controls that edit a number: the slider with its readout, the field, and the upright slider with notches.
#pragma once

#include "Platform/Events/ClickMemory.h"
#include "Platform/Text/TextEdit.h"
#include "Source/Dialogs/DialogSliders.h"
#include "Source/Palettes/PaletteObject.h"

#include <optional>

class CDropDownSliderControl;

// Formats a value by its readout kind; null for a kind without a form.
SliderReport sldr_reportproc_dispatcher(int16_t kind);
// What a typed number means; empty for a kind that takes none. A slider drops the fraction of whole kinds.
std::optional<Fixed> readout_to_value(int16_t kind, double typed, bool inSlider);

// A line of text in a field, which can be edited while its control has the focus.
class PaletteTextBox {
public:
    PaletteTextBox() = default;
    PaletteTextBox(const PaletteTextBox&) = delete;
    ~PaletteTextBox() { Deactivate(); }

    std::string Text() const;
    void SetText(std::string_view text); // all of it selected
    bool IsActive() const { return edit_; }
    void Activate(WindowRef window, const Rect& field, bool number);
    void Deactivate();
    void Draw(const Rect& field, bool enabled, bool number) const;
    void OpenedBy(const EventRecord& click) { opened_.Remember(click.where); }
    void Click(const EventRecord& event);
    void Key(const EventRecord& event);
    void Idle();

private:
    std::string text_;
    TEHandle edit_ = nullptr;
    ClickMemory opened_;
};

// What the two that can have the focus share.
struct focus_control {
    virtual ~focus_control() = default;
    virtual bool Open() = 0;   // takes the focus for typing; false when nothing can be typed into it now
    virtual void Commit() = 0; // ends the editing, and runs the function
    virtual void Cancel() = 0; // ends it with what was there before
    PaletteTextBox box;
};

struct SliderDisposer {
    void operator()(slider* record) const { dispose_slider(record); }
};

// It shows the setting that its record points to; a value pushed to it only redraws it.
struct slider_object : packed_control<packed_slider_object>, focus_control {
    std::unique_ptr<slider, SliderDisposer> record;
    bool tracking = false;

    slider_object(const packed_palette_obj& header, const packed_slider_object& part);

    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    bool hit(const EventRecord& event) override;
    bool keydown(const EventRecord& event) override;
    bool HasRORect() const override { return true; }
    void IdealResize() override;
    void OnParentResize(int dh, int dv) override;
    bool HasFixed() override { return true; }
    Fixed GetFixed() override;
    void SetShort(int16_t, bool redraw) override { Update(redraw); }
    void SetFixed(Fixed, bool redraw) override { Update(redraw); }
    bool Open() override;
    void Commit() override;
    void Cancel() override;
    std::string ValueText(bool withUnit) const;

private:
    void place_record();
    bool edited = false; // since it took the focus
};

// Its text is its value.
struct edit_text_object : packed_control<packed_edit_text_object, dimmable>, focus_control {
    std::unique_ptr<slider, SliderDisposer> record; // of the pop-up slider; may be null
    Fixed min_value = 0, max_value = 0, step = 0;
    int16_t readout_kind = Readout::None;
    int16_t commit_modifiers = 0;

    edit_text_object(const packed_palette_obj& header, const packed_edit_text_object& part);
    edit_text_object(const packed_palette_obj& header, const packed_slider_object& part);
    // In place of a slider, elsewhere.
    edit_text_object(const slider_object& other, palette* p, palette_state* state, int16_t modifiers);
    ~edit_text_object() override;

    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    bool hit(const EventRecord& event) override;
    bool keydown(const EventRecord& event) override;
    bool HasRORect() const override { return flags & ControlFlag::DropDown; }
    void IdealResize() override;
    void OnParentResize(int dh, int dv) override;
    bool HasFixed() override { return true; }
    bool HasShort() override { return min_value || max_value; }
    bool HasString() override { return !HasShort(); }
    Fixed GetFixed() override;
    int16_t GetShort() override { return static_cast<int16_t>((GetFixed() + 0x8000) >> 16); }
    void GetString(unsigned char* text) override;
    void Update(bool redraw) override;
    void SetBool(bool value, bool redraw) override { SetShort(value, redraw); }
    void SetShort(int16_t value, bool redraw) override;
    void SetFixed(Fixed value, bool redraw) override;
    void SetString(const unsigned char* text, bool redraw) override;
    bool Open() override;
    void Commit() override;
    void Cancel() override;
    void ShowValue(Fixed value, bool redraw);

private:
    void split(const Rect& whole);
    bool is_bound() const { return record && record->value != &own_value; }
    // Then what is told from elsewhere waits for who gives the typing up.
    bool is_typed_into() const { return box.IsActive() && box.Text() != text_before; }
    void Show(std::string_view text, bool redraw);

    Fixed own_value = 0; // what the pop-up slider moves while no setting is bound
    std::string shown;   // the text of own_value, which is more exact than its text
    Fixed value_before = 0;
    std::string text_before; // both without what is being typed
    std::unique_ptr<CDropDownSliderControl> drop_down;
};

struct narrow_slider_object : packed_control<packed_narrow_slider_object> {
    static constexpr int kThumbHeight = 8;

    narrow_slider_object(const packed_palette_obj& header, const packed_narrow_slider_object& part);
    bool draw(Handle pic, const Rect& area, int16_t pass) override;
    bool hit(const EventRecord& event) override;
    bool HasShort() override { return true; }
    int16_t GetShort() override { return position; }
    void SetShort(int16_t value, bool redraw) override;

private:
    int notch() const;
    int offset() const;
    Rect thumb() const;
};
