// What controls do and show, by the names that layouts give them.
//
// Each area adds its rows in a file of its own whose name ends in Controls.cpp, with one function that the build finds:
//
//     void add_paper_controls(ControlTables& t) {
//         t.fixed("Set Paper Scale", set_paper_scale);
//         t.slider("Set Paper Scale", pp_scale_changeproc, [](slider* s) { s->value = &paper_scale; });
//         t.atStart([] { update_bool_dispatcher(UpdateCategory::PaperInverted, paper_inverted, false); });
//     }
#pragma once

#include "Platform/Basics/Types.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class CPalettedBuddy;
struct CMDParams;
struct EventRecord;
struct masked_24_bit_object;
struct palette_obj;
struct popup_record;
struct quickdraw_rect_object;
struct rect_program_object;
struct scroll_bar_object;
struct slider;

// What a function is called with.
struct ControlCall {
    palette_obj* control; // null from a menu
    const CMDParams& params;
    int16_t menu = 0, item = 0; // 0 unless a menu made the choice
    int16_t modifiers = 0;

    // Empty without a control, or when it has no value of that kind.
    std::optional<Fixed> fixed() const;
    std::optional<int16_t> choice() const;
    std::optional<bool> onOff() const;
};

struct ScrollMetrics {
    int16_t minimum = 0, extent = 0, value = 0, visible = 0;
};

class ControlTables {
public:
    template <class Signature>
    using Proc = std::function<Signature>;
    using Name = std::string_view;

    // --- The cases of function_dispatcher, by function name. The first three do nothing without such a value.

    void fixed(Name function, Proc<void(Fixed)> set);
    void choice(Name function, Proc<void(int16_t)> set);
    void onOff(Name function, Proc<void(bool)> set);
    void button(Name function, Proc<void()> press);
    void documentButton(Name function,
                        Proc<void()> press); // does nothing beside an open dialog, whose layer it may take
    void special(Name function, Proc<void(const ControlCall&)> call);

    // --- The procedures of controls, by function name

    // `stuff` points the record's value at the setting, once; `change` runs while the user drags. Both may be null.
    void slider(Name function, Proc<void()> change, Proc<void(::slider*)> stuff);
    // Of programmed areas, such as swatches.
    void programHit(Name function, Proc<bool(rect_program_object*, const EventRecord&)> hit,
                    Proc<void()> doubleClick = nullptr);

    // --- By category name

    // Fills a programmed area's picture in the offscreen pass; in the window pass it may draw over it.
    void compute(Name category, Proc<void(Handle pic, const Rect& area, int16_t pass)> compute);
    // Of drawing areas: procedures, or a buddy that does all of it.
    void draw(Name category, Proc<void(quickdraw_rect_object*, const Rect& area)> draw);
    void areaHit(Name category, Proc<bool(quickdraw_rect_object*, const EventRecord&)> hit);
    void buddy(Name category, Proc<std::unique_ptr<CPalettedBuddy>(quickdraw_rect_object*)> make);
    // Of masked pictures.
    void pictureHit(Name category, Proc<bool(masked_24_bit_object*, const EventRecord&)> hit);
    void pictureDraw(Name category, Proc<void(masked_24_bit_object*)> draw);
    void indicator(Name category, Proc<void(masked_24_bit_object*)> place); // moves its extra rectangle
    // The hit procedure is mostly one call of scroll_bar_object::track.
    void scrollBar(Name category, Proc<bool(scroll_bar_object*, const EventRecord&)> hit,
                   Proc<ScrollMetrics(scroll_bar_object*)> metrics);
    // Gives a pop-up its menu or items, and its first choice.
    void menu(Name category, Proc<void(popup_record*)> stuff);

    void doubleClick(Name radioGroup, Proc<void(int16_t choice)> call); // "Tool" or "Mixer Tool"
    // Runs once when all palettes stand, to push the present values into their categories.
    void atStart(Proc<void()> show) { starts.push_back(std::move(show)); }

    // --- For the controls

    // Rows by the number of their name. A name without a row gives an empty procedure.
    template <class Signature>
    struct Table {
        int16_t (*number)(Name);
        std::map<int16_t, Proc<Signature>> rows;

        const Proc<Signature>& operator[](int16_t n) const {
            static const Proc<Signature> none;
            const auto found = rows.find(n);
            return found == rows.end() ? none : found->second;
        }
        const Proc<Signature>& operator[](Name name) const { return (*this)[number(name)]; }
    };

    ControlTables();
    Table<void(const ControlCall&)> functions;
    Table<void()> sldr_changeproc, rect_prog_dblclick_proc;
    Table<void(::slider*)> sldr_stuffingproc;
    Table<bool(rect_program_object*, const EventRecord&)> rect_prog_hit_proc;
    Table<void(Handle, const Rect&, int16_t)> compute_proc;
    Table<void(quickdraw_rect_object*, const Rect&)> draw_proc;
    Table<bool(quickdraw_rect_object*, const EventRecord&)> qd_hit_proc;
    Table<std::unique_ptr<CPalettedBuddy>(quickdraw_rect_object*)> create_buddy;
    Table<bool(masked_24_bit_object*, const EventRecord&)> m24_hit_proc;
    Table<void(masked_24_bit_object*)> m24_draw_proc, indicator_proc;
    Table<bool(scroll_bar_object*, const EventRecord&)> sb_hit_proc;
    Table<ScrollMetrics(scroll_bar_object*)> sb_metrics_proc;
    Table<void(popup_record*)> stuffing_proc;
    Table<void(int16_t)> rb_dblclick_proc;
    std::vector<Proc<void()>> starts;
    std::vector<std::string> refused; // rows whose name is unknown or has a row already

private:
    template <class Signature>
    void Add(Table<Signature>& table, Name name, Proc<Signature> procedure);
};

// With the rows of all areas.
const ControlTables& control_tables();
