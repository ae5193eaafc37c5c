/*
 * Gathers the rows that the areas register and finds them again by number. The first call of
 * control_tables() runs the add functions listed in ControlAreas.inc on one object, which is then
 * shared as constant. Procedures pass through Add, which keeps the first row for a number and
 * notes the name of a later one in `refused`. Setters that want a value are wrapped to take a
 * ControlCall, so they share one table with buttons and special functions.
 */
#include "Source/Palettes/ControlTables.h"

#include "Platform/Basics/Text.h"
#include "Source/Palettes/ControlNames.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Palettes/PaletteObject.h"
#include "Source/Shell/EventLoop.h"

// The list is included twice: here each AREA line becomes a declaration, and in control_tables() a
// call.
#define AREA(add) void add(ControlTables& t);
#include "ControlAreas.inc"
#undef AREA

const ControlTables& control_tables() {
    // An add function must not call control_tables() itself, because entering the initialization
    // of a static local again from within is undefined.
    static const ControlTables tables = [] {
        ControlTables t;
#define AREA(add) add(t);
#include "ControlAreas.inc"
#undef AREA
        return t;
    }();
    return tables;
}

std::optional<Fixed> ControlCall::fixed() const {
    return control && control->HasFixed() ? std::optional(control->GetFixed()) : std::nullopt;
}

std::optional<int16_t> ControlCall::choice() const {
    return control && control->HasShort() ? std::optional(control->GetShort()) : std::nullopt;
}

std::optional<bool> ControlCall::onOff() const {
    return control && control->HasBool() ? std::optional(control->GetBool()) : std::nullopt;
}

// The number function given here fixes which set of names a table understands; command 5 and
// category 5 are unrelated.
ControlTables::ControlTables()
    : functions{NameToCommand}, sldr_changeproc{NameToCommand}, rect_prog_dblclick_proc{NameToCommand},
      sldr_stuffingproc{NameToCommand}, rect_prog_hit_proc{NameToCommand},
      compute_proc{NameToCategory}, draw_proc{NameToCategory}, qd_hit_proc{NameToCategory},
      create_buddy{NameToCategory}, m24_hit_proc{NameToCategory}, m24_draw_proc{NameToCategory},
      indicator_proc{NameToCategory}, sb_hit_proc{NameToCategory}, sb_metrics_proc{NameToCategory},
      stuffing_proc{NameToCategory}, rb_dblclick_proc{NameToRadioButtonDoubleClick} {}

template <class Signature>
void ControlTables::Add(Table<Signature>& table, Name name, Proc<Signature> procedure) {
    const int16_t number = table.number(name);
    // A null procedure means no row, not an error, so slider() and programHit() can pass on an
    // absent one.
    if (!procedure) return;
    // Names that share a number compete for one row: if two names both give 12, the second is
    // refused, however it is spelled.
    if (number < 0 || !table.rows.try_emplace(number, std::move(procedure)).second) refused.emplace_back(name);
}

// Reads the value when the control is used and skips `set` if there is none, as for a choice from
// a menu. `set` must not be null: the wrapper around it isn't, so Add would keep the row.
template <class Value>
static auto WithValue(std::optional<Value> (ControlCall::*read)() const, std::function<void(Value)> set) {
    return [read, set = std::move(set)](const ControlCall& call) {
        if (const std::optional<Value> value = (call.*read)()) set(*value);
    };
}

void ControlTables::fixed(Name function, Proc<void(Fixed)> set) {
    special(function, WithValue(&ControlCall::fixed, std::move(set)));
}
void ControlTables::choice(Name function, Proc<void(int16_t)> set) {
    special(function, WithValue(&ControlCall::choice, std::move(set)));
}
void ControlTables::onOff(Name function, Proc<void(bool)> set) {
    special(function, WithValue(&ControlCall::onOff, std::move(set)));
}
void ControlTables::button(Name function, Proc<void()> press) {
    special(function, [press = std::move(press)](const ControlCall&) { press(); });
}
// The modal state is tested at each press, not when the row is added.
void ControlTables::documentButton(Name function, Proc<void()> press) {
    button(function, [press = std::move(press)] {
        if (!in_moveable_modal) press();
    });
}
// The five methods above end here, so a name can have a row from only one of them or from a direct
// call.
void ControlTables::special(Name function, Proc<void(const ControlCall&)> call) { Add(functions, function, call); }

void ControlTables::slider(Name function, Proc<void()> change, Proc<void(::slider*)> stuff) {
    Add(sldr_changeproc, function, change);
    Add(sldr_stuffingproc, function, stuff);
}
void ControlTables::programHit(Name function, Proc<bool(rect_program_object*, const EventRecord&)> hit,
                               Proc<void()> twice) {
    Add(rect_prog_hit_proc, function, hit);
    Add(rect_prog_dblclick_proc, function, twice);
}
void ControlTables::compute(Name category, Proc<void(Handle, const Rect&, int16_t)> procedure) {
    Add(compute_proc, category, procedure);
}
void ControlTables::draw(Name category, Proc<void(quickdraw_rect_object*, const Rect&)> procedure) {
    Add(draw_proc, category, procedure);
}
void ControlTables::areaHit(Name category, Proc<bool(quickdraw_rect_object*, const EventRecord&)> hit) {
    Add(qd_hit_proc, category, hit);
}
void ControlTables::buddy(Name category, Proc<std::unique_ptr<CPalettedBuddy>(quickdraw_rect_object*)> make) {
    Add(create_buddy, category, make);
}
void ControlTables::pictureHit(Name category, Proc<bool(masked_24_bit_object*, const EventRecord&)> hit) {
    Add(m24_hit_proc, category, hit);
}
void ControlTables::pictureDraw(Name category, Proc<void(masked_24_bit_object*)> procedure) {
    Add(m24_draw_proc, category, procedure);
}
void ControlTables::indicator(Name category, Proc<void(masked_24_bit_object*)> place) {
    Add(indicator_proc, category, place);
}
void ControlTables::scrollBar(Name category, Proc<bool(scroll_bar_object*, const EventRecord&)> hit,
                              Proc<ScrollMetrics(scroll_bar_object*)> metrics) {
    Add(sb_hit_proc, category, hit);
    Add(sb_metrics_proc, category, metrics);
}
void ControlTables::menu(Name category, Proc<void(popup_record*)> stuff) { Add(stuffing_proc, category, stuff); }
void ControlTables::doubleClick(Name group, Proc<void(int16_t)> call) { Add(rb_dblclick_proc, group, call); }
