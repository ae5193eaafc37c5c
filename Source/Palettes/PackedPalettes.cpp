/*
 * Builds the palettes from packed records in the resource file and brings them to their starting
 * state. Each 'K7PA' record is read in one pass: the palette, its radio groups and controls, then
 * each of its states with its own. The reader has no way to skip a part, so anything unknown or
 * unsound gives up the whole palette. init_palettes runs this once the ground is restored, and
 * then applies mode, custom palettes and layout. The property bar is laid out separately whenever
 * its width is set.
 */
#include "Source/Palettes/PackedPalettes.h"

#include "Platform/Basics/Resources.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/Controls/Browser.h"
#include "Source/Palettes/Controls/Buttons.h"
#include "Source/Palettes/Controls/Pictures.h"
#include "Source/Palettes/Controls/PopupsAndText.h"
#include "Source/Palettes/Controls/Sliders.h"
#include "Source/Palettes/Lists/ThumbnailLists.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteMode.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/SettingsRecords.h"
#include "Source/Program/StartFacts.h"
#include "Source/Shell/Commands/CustomPalettes.h"

namespace {

// Serves the parts without a rule of their own; an overload for the exact type is preferred to the
// conversion to control_names.
bool IsSound(const control_names&) { return true; }
bool IsSound(const packed_slider_object& part) { return part.min_value <= part.max_value; }
bool IsSound(const packed_narrow_slider_object& part) { return part.positions >= 2; }
// The count may not go beyond the array of ids in the part itself, and a spacing of 0 is refused.
bool IsSound(const packed_menu_bar_object& part) {
    return part.menu_count >= 0 && part.menu_count <= std::ssize(part.menu_ids) && part.title_spacing > 0;
}

template <class Control, class Part, class... More>
std::unique_ptr<Control> Make(const packed_palette_obj& header, BigReader& in, More&... more) {
    // The part is read before it is judged, so a record that ends too early gives null and not a
    // control with half its values.
    const Part part = ReadPacked<Part>(in);
    return in.Good() && IsSound(part) ? std::make_unique<Control>(header, part, more...) : nullptr;
}

// The radio groups and controls of a palette, or of one of its states.
bool Unpack(BigReader& in, palette* p, palette_state* state) {
    // The groups are read before the controls, because unpack_object hands them to the buttons it
    // makes.
    rb_groups& groups = state ? state->groups : p->groups;
    for (int i = 0; i < (state ? state->group_count : p->group_count) && in.Good(); ++i)
        groups.push_back({ReadPacked<packed_rb_group>(in)});
    for (int i = 0; i < (state ? state->control_count : p->control_count); ++i) {
        std::unique_ptr<palette_obj> control = unpack_object(in, groups);
        // The size of an unknown control is not known, so the start of the next one cannot be
        // found and reading has to stop.
        if (!control) return false;
        // The control keeps a pointer to its state, so a state must stay where it is as long as
        // its controls live. Controls of the palette itself have no state and the id 0.
        control->state = state;
        control->state_id = state ? state->id : int16_t{0};
        control->MoveToPalette(p);
        (state ? state->controls : p->controls).PushBack(std::move(control));
    }
    return in.Good();
}

// The user's pattern for the ground of palettes, if the settings have one.
void restore_palette_background() {
    constexpr size_t kHeader = 14;
    if (SettingsFile() == -1) return;
    const ResFileScope settings(SettingsFile());
    const std::span<uint8_t> record = HandleBytes(Get1Resource('K7BP', 1));
    // The header is needed in full before its fields are read.
    if (record.size() < kHeader) return;
    Rect bounds;
    const FieldReader read{record.data()};
    read(0, background_8_bit), read(10, bounds.bottom), read(12, bounds.right);
    // The picture is a Rect followed by the bytes after the header: a record of 1038 bytes gives 8
    // + 1024.
    OwnedHandle pic(NewHandle(static_cast<int32_t>(sizeof bounds + record.size() - kHeader)));
    if (!pic) return;
    std::memcpy(*pic, &bounds, sizeof bounds);
    std::ranges::copy(record.subspan(kHeader), *pic + sizeof bounds);
    // The picture replaces the present ground only if it can be read at the depth the record
    // names.
    if (background_8_bit ? bool(PicPixels<uint8_t>(pic.get())) : bool(PicView(pic.get())))
        palette_background = std::move(pic);
}

} // namespace

// Reads the common header, whose type decides which part follows and which class is made from it.
// Null stands for an unknown type, a part that is not sound or a record that ends too early.
std::unique_ptr<palette_obj> unpack_object(BigReader& in, rb_groups& groups) {
    using namespace ControlType;
    const auto header = ReadPacked<packed_palette_obj>(in);
    switch (header.type) {
    case MaskedPicture:
        return Make<masked_24_bit_object, packed_masked_24_bit_object>(header, in);
    case Icon:
        return Make<rect_rb_icon_object, packed_rect_rb_icon_object>(header, in, groups);
    case AlternateIcon: {
        auto icon = Make<rect_rb_icon_X_object, packed_rect_rb_icon_object>(header, in, groups);
        // This type has one more number behind the same part as Icon. It has to be read here, or
        // the next control would start too early; if the record ends before it, the last test in
        // Unpack notices.
        if (icon) icon->second_picture_id = in.Short();
        return icon;
    }
    case Shadow:
        return Make<shaped_shadow_object, packed_shaped_shadow_object>(header, in);
    // These four share a class and have no part to read; the type in the header tells them apart.
    case VerticalDivider:
    case HorizontalDivider:
    case VerticalRail:
    case HorizontalRail:
        return Make<divider_object, packed_nothing>(header, in);
    case TwoStateButton:
        return Make<button_2_state_object, packed_button_2_state_object>(header, in);
    case ProgrammedArea:
        return Make<rect_program_object, packed_rect_program_object>(header, in);
    case Slider:
        // A drop-down slider becomes a text field but is stored with a slider's part, so the part
        // read is the same for both.
        if (header.flags & ControlFlag::DropDown) return Make<edit_text_object, packed_slider_object>(header, in);
        return Make<slider_object, packed_slider_object>(header, in);
    case Popup:
        return Make<popup_object, packed_popup_object>(header, in);
    case Label:
        return Make<text_object, packed_text_object>(header, in);
    case PushButton:
        return Make<push_btn_object, packed_push_btn_object>(header, in);
    case MiniButton:
        return Make<mini_btn_object, packed_mini_btn_object>(header, in);
    case FlatColour:
        return Make<rect_flat_color_object, packed_rect_flat_color_object>(header, in);
    case PictureButton:
        return Make<rect_picture_object, packed_rect_picture_object>(header, in);
    case DrawingArea:
        return Make<quickdraw_rect_object, packed_quickdraw_rect_object>(header, in);
    case ScrollBar:
        return Make<scroll_bar_object, packed_scroll_bar_object>(header, in);
    case NarrowSlider:
        return Make<narrow_slider_object, packed_narrow_slider_object>(header, in);
    case CheckBox:
        return Make<check_box_object, packed_check_box_object>(header, in);
    case RadioButton:
        return Make<radio_btn_object, packed_radio_btn_object>(header, in, groups);
    case MenuBar:
        return Make<menu_bar_object, packed_menu_bar_object>(header, in);
    case EditText:
        return Make<edit_text_object, packed_edit_text_object>(header, in);
    case Browser:
        return unpack_browser_object(header, in);
    case PictureMenu:
        return Make<rect_picture_menu_object, packed_rect_picture_menu_object>(header, in);
    }
    return nullptr;
}

palette* unpack_palette(std::span<const uint8_t> record) {
    BigReader in(record);
    auto fresh = std::make_unique<palette>();
    static_cast<packed_palette&>(*fresh) = ReadPacked<packed_palette>(in);
    const int16_t number = fresh->number;
    // Tested before the palette is entered with the manager, so there is nothing to undo yet.
    if (!in.Good() || number < 1) return nullptr;
    // The manager owns the palette from here, so a later failure has to go through DisposePalette.
    palette* p = CPaletteMgr::SetAt(number, std::move(fresh));
    const int16_t height = p->height; // 0 for one that has only states
    // The window is made at least 1 high even where the record says 0; the recorded height is put
    // back afterwards. Controls are read only if the window could be made.
    bool sound = create_floating_palette(p, {0, 0, std::max<int16_t>(height, 1), p->width}) && Unpack(in, p, nullptr);
    p->height = height;
    for (int i = 0; sound && i < p->state_count; ++i) {
        palette_state& state = p->states.emplace_back();
        static_cast<packed_palette_state&>(state) = ReadPacked<packed_palette_state>(in);
        state.owner = p;
        sound = Unpack(in, p, &state);
    }
    if (!sound) return DisposePalette(p), nullptr;
    // The recorded state is taken out and 0 put in its place, so the change goes from no state to
    // the first one. A record with 0 shows none.
    if (const int16_t first = std::exchange(p->state_id, 0)) change_palette_state(p, first, false);
    return p;
}

// Tells whether the file has palette records at all, not whether each could be unpacked: a bad one
// brings an alert and the loop goes on.
bool restore_new_interface_data(int16_t resourceFile) {
    const ResFileScope file(resourceFile);
    const int16_t count = Count1Resources('K7PA');
    for (int16_t index = 1; index <= count; ++index) {
        UseResFile(resourceFile); // the procedures of controls open others
        const Handle record = Get1IndResource('K7PA', index);
        if (palette* p = unpack_palette(HandleBytes(record)))
            p->resource_file = resourceFile;
        else
            stop_alert(kNoMemoryMessage);
        // Released only now, since unpacking reads straight from its bytes.
        ReleaseResource(record);
    }
    return count > 0;
}

// How wide the row is.
static int lay_out_bar(palette_state& state, bool with_labels) {
    // Returns where a further control would begin, so the gap behind the last one is counted too.
    constexpr int kMargin = 6;
    const int gap = with_labels ? kBarGap : kBarGapAfterLabel;
    int left = kMargin;
    for (palette_obj* control : state.controls.Items()) {
        Rect& r = control->draw_rect;
        // Controls that are put away are passed over and take no room in the row.
        if (is_put_away(*control)) continue;
        const bool is_label = control->type == ControlType::Label;
        // The size is settled first, as both the centring and the next place depend on it.
        control->IdealResize();
        // Centres the control in the height: one of 20 in a bar of 36 begins at 8, and one taller
        // than the bar at 0.
        control->translate(left - r.left, std::max(0, (state.height - RectHeightOf(r)) / 2) - r.top);
        // A label that is left out shrinks to no width, and left stays where it is, so the next
        // control takes its place.
        if (is_label && !with_labels)
            r.right = r.left;
        else
            left = r.right + (control->flags & ControlFlag::NoGap ? 0 : is_label ? kBarGapAfterLabel : gap);
    }
    return left;
}

void resize_property_bar(int width) {
    constexpr int kHeight = 36;
    palette* bar = CPaletteMgr::GetAt(PaletteNumber::Controls);
    if (!bar) return;
    // The bar is never narrower than get_property_bar_width, but the labels are judged by the
    // width asked for.
    const int whole = std::max<int>(get_property_bar_width(), width);
    for (palette_state& state : bar->states) {
        state.width = state.alternate_width = static_cast<int16_t>(whole);
        // Set before the row is laid out, because lay_out_bar centres by it.
        state.height = state.alternate_height = kHeight;
        // In a narrow window the labels give way to what can be used; the tips still name it.
        if (lay_out_bar(state, true) > width) lay_out_bar(state, false);
    }
    size_palette(bar, whole, kHeight);
}

void init_palettes() {
    constexpr int16_t kLastLayout = 2;
    CThumbListSettings::GetThumbListSettings()->Init();
    restore_palette_background();
    // Read before the palettes are restored, so that nothing done by those steps can change which
    // mode is set.
    const auto mode = static_cast<int16_t>(prefs.palette_mode);
    // What follows works on the palettes, so without records there is nothing to go on with.
    if (!restore_new_interface_data(application_rsrcid)) return;
    RestoreDefaultPalettes();
    PaletteModeTabHandler::instance().setPaletteMode(mode);
    restore_custom_palettes();
    // Comes after the custom palettes, so that they exist when the layout is applied.
    restore_palette_layout('PLOC', kLastLayout);
    rebuild_palette_layout_menu();
    // Runs the registered starts when palettes, mode and layout are in place.
    for (const auto& show : control_tables().starts)
        show();
    UpdateTracingOpacity();
    set_tool(ToolNumber::Brush);
}
