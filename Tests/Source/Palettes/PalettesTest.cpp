/*
 * Checks how palette controls are read from stored bytes, how fields and labels turn text into
 * numbers and numbers into text, and how small pictures and soft shadows are drawn. The control
 * tests build bytes with Stored, a common header followed by the control's own record, and hand
 * them to Unpacked, which returns null for bytes it refuses. The drawing tests make pictures with
 * Pic and compare exact pixel values. The update category table lives outside the controls it
 * lists, so one test follows what happens when a listed control is destroyed.
 */
#include "Platform/Basics/Text.h"
#include "Source/Palettes/ControlNames.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/Controls/PopupsAndText.h"
#include "Source/Palettes/Controls/Sliders.h"
#include "Source/Palettes/PackedPalettes.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/SoftShadows.h"
#include "Source/Palettes/UpdateCategories.h"

#include <gtest/gtest.h>

namespace {

// The handle holds an 8-byte Rect and then 4 bytes for each pixel, with no padding between rows. A
// picture of 3 rows by 2 columns therefore takes 8 + 24 = 32 bytes. The caller owns the result.
OwnedHandle Pic(int16_t height, int16_t width, uint32_t pixel) {
    OwnedHandle pic(NewHandle(8 + 4 * height * width));
    *reinterpret_cast<Rect*>(*pic) = {0, 0, height, width};
    std::ranges::fill(PicView(pic.get()).all(), pixel);
    return pic;
}

// The header must come before the control's own record, because unpack_object reads the type from
// it to know what follows.
template <class Part>
std::vector<uint8_t> Stored(int16_t type, const Part& part, uint32_t flags = 0) {
    BigWriter out;
    WritePacked(out, packed_palette_obj{.type = type, .flags = flags, .hit_rect = {0, 0, 20, 100}});
    WritePacked(out, part);
    return out.Release();
}

// All calls share one table of groups, which starts empty. The span need only last for the call's
// reader, while the returned control belongs to the caller.
std::unique_ptr<palette_obj> Unpacked(std::span<const uint8_t> bytes) {
    BigReader in(bytes);
    static rb_groups none;
    return unpack_object(in, none);
}

// Writes a default record and counts the bytes, so the result is the stored size. Plain sizeof
// could also count padding that is not stored.
template <class Record>
size_t SizeOf() {
    BigWriter out;
    WritePacked(out, Record{});
    return out.Size();
}

} // namespace

TEST(ControlTables, EveryRowHasAKnownNameOfItsOwn) { EXPECT_EQ(control_tables().refused, std::vector<std::string>()); }

TEST(ControlNames, MatchExactly) {
    // Case and trailing spaces matter, and an unknown or empty name gives -1. Two names may share
    // a number, as both names for 103 do.
    const std::pair<const char*, int> cases[] = {
        {"4-Point Tiling", 0}, {"Custom Strokes", 488}, {"Blue", 103}, {"Color Blue", 103},
        {"blue", -1},          {"Blue ", -1},           {"", -1}};
    for (const auto& [name, number] : cases)
        EXPECT_EQ(NameToCategory(name), number) << name;
}

TEST(PackedRecords, HaveTheirStoredSizes) {
    // Sizes are compared by position, so a record added here needs its size at the same place in
    // the list below. The narrow slider, for example, is 17th in both, with 208 bytes.
    const std::vector<size_t> sizes = {SizeOf<packed_palette>(),
                                       SizeOf<packed_palette_state>(),
                                       SizeOf<packed_rb_group>(),
                                       SizeOf<packed_palette_obj>(),
                                       SizeOf<packed_button_2_state_object>(),
                                       SizeOf<packed_check_box_object>(),
                                       SizeOf<packed_radio_btn_object>(),
                                       SizeOf<packed_push_btn_object>(),
                                       SizeOf<packed_mini_btn_object>(),
                                       SizeOf<packed_rect_rb_icon_object>(),
                                       SizeOf<packed_masked_24_bit_object>(),
                                       SizeOf<packed_rect_picture_object>(),
                                       SizeOf<packed_rect_picture_menu_object>(),
                                       SizeOf<packed_rect_flat_color_object>(),
                                       SizeOf<packed_slider_object>(),
                                       SizeOf<packed_edit_text_object>(),
                                       SizeOf<packed_narrow_slider_object>(),
                                       SizeOf<packed_popup_object>(),
                                       SizeOf<packed_menu_bar_object>(),
                                       SizeOf<packed_text_object>(),
                                       SizeOf<packed_quickdraw_rect_object>(),
                                       SizeOf<packed_rect_program_object>(),
                                       SizeOf<packed_scroll_bar_object>()};
    EXPECT_EQ(sizes, (std::vector<size_t>{146, 120, 154, 76,  214, 202, 138, 206, 198, 140, 274, 130,
                                          132, 138, 222, 200, 208, 220, 28,  140, 258, 264, 132}));
}

TEST(PackedRecords, DamagedControlsAreRefused) {
    // This is 76 bytes of header and 208 of slider, 284 together. It must unpack, or the refusals
    // below would prove nothing; the next check drops one byte and leaves 283.
    const std::vector<uint8_t> sound = Stored(ControlType::NarrowSlider, packed_narrow_slider_object{});
    EXPECT_TRUE(Unpacked(sound));
    EXPECT_FALSE(Unpacked(std::span(sound).first(sound.size() - 1)));
    // From here on the length is left alone and a single value or the type is what causes the
    // refusal.
    EXPECT_FALSE(Unpacked(Stored(ControlType::NarrowSlider, packed_narrow_slider_object{.positions = 1})));
    EXPECT_FALSE(Unpacked(Stored(ControlType::MenuBar, packed_menu_bar_object{.menu_count = 6})));
    EXPECT_FALSE(Unpacked(Stored(ControlType::MenuBar, packed_menu_bar_object{.title_spacing = 0})));
    EXPECT_FALSE(Unpacked(Stored(ControlType::ScoreCard, packed_nothing{})));
}

TEST(UpdateCategories, AFreedSlotIsTakenFirstAndDestroyedControlsLeave) {
    constexpr int16_t kCategory = UpdateCategory::PathTop;
    palette_obj a, b, c;
    for (palette_obj* control : {&a, &b, &c})
        update_table_manager(true, kCategory, control);
    // Removing a leaves a hole in the first slot and does not move b and c up. The next control
    // added has to fill that hole before the unused fourth slot.
    update_table_manager(false, kCategory, &a);
    {
        palette_obj d;
        update_table_manager(true, kCategory, &d);
        EXPECT_EQ(update_slots(kCategory), (std::vector<palette_obj*>{&d, &b, &c, nullptr}));
    }
    // The end of the block destroyed d, which must have taken itself out of the table. Otherwise
    // the slot would still point at a dead object.
    EXPECT_EQ(update_slots(kCategory).front(), nullptr);
    show_hide_objects_in_updt_cat(false, kCategory, false);
    // Hiding twice must count as hiding once. A single show then brings b back to the empty
    // rectangle it was made with.
    show_hide_objects_in_updt_cat(false, kCategory, false);
    EXPECT_TRUE(is_put_away(b));
    show_hide_objects_in_updt_cat(true, kCategory, false);
    EXPECT_EQ(b.hit_rect, Rect());
}

TEST(Fields, ReadWhatIsTypedByTheirKind) {
    // Percent divides by 100, and PercentAboveOne adds 1 to that, so 50 gives 1.5. Degrees become
    // radians, 90 giving 1.5708. The last two kinds show the limits: a huge number stops at the
    // maximum of 8, and text that is no number ends at the minimum of -8.
    const struct {
        int16_t kind;
        const char* typed;
        double value;
    } cases[] = {{Readout::Percent, "50%", 0.5},   {Readout::PercentAboveOne, "50", 1.5},
                 {Readout::Diameter, "2.0", 0},    {Readout::Diameter, "0", -8},
                 {Readout::Degrees, "90", 1.5708}, {Readout::OneDecimal, "-3", -3},
                 {Readout::Whole, "99999999", 8},  {Readout::Exponent, "nonsense", -8}};
    for (const auto& [kind, typed, value] : cases) {
        const packed_slider_object part{.min_value = -8 * kFixedOne, .max_value = 8 * kFixedOne, .readout_kind = kind};
        const auto field = Unpacked(Stored(ControlType::Slider, part, ControlFlag::DropDown));
        field->SetString(PStr(typed), false);
        // One step of a Fixed is 1/65536, about 0.000015, so the tolerance leaves room for a few
        // steps of rounding.
        EXPECT_NEAR(field->GetFixed() / 65536.0, value, 1e-4) << typed;
    }
    // The fraction is dropped and not rounded, so 3.9 gives 3.
    EXPECT_EQ(readout_to_value(Readout::Whole, 3.9, true), 3 * kFixedOne);
}

TEST(Fields, TakeDirectionsRoundTheCircle) {
    const auto typed = [](const char* text, double highest, int16_t kind = Readout::Direction) {
        const packed_slider_object part{.max_value = static_cast<Fixed>(highest * kFixedOne), .readout_kind = kind};
        const auto field = Unpacked(Stored(ControlType::Slider, part, ControlFlag::DropDown));
        field->SetString(PStr(text), false);
        return field->GetFixed() / 65536.0;
    };
    // Direction wraps round the circle: -2.5 becomes 357.5 degrees, or 6.23955 radians, and 450
    // becomes 90. A full 360 stays at the top and does not fall back to 0.
    EXPECT_NEAR(typed("-2.5", 6.2831), 6.23955, 1e-4);
    EXPECT_NEAR(typed("450", 6.28318), 1.5708, 1e-4);
    EXPECT_NEAR(typed("360", 6.28318), 6.28318, 1e-4);
    // Degrees does not wrap. 400 stops at the maximum and -2.5 at 0, where Direction would have
    // gone round.
    EXPECT_NEAR(typed("400", 6.28318, Readout::Degrees), 6.28318, 1e-4);
    EXPECT_EQ(typed("-2.5", 1.57079, Readout::Degrees), 0);
}

TEST(Labels, PrintOnlyFormatsWithOneNumber) {
    // A doubled percent sign takes no argument, so it may stand beside the one number. %s and %n
    // want a pointer and the second %d another argument, which SetShort does not have, so the
    // label stays empty.
    const std::pair<const char*, const char*> cases[] = {
        {"%d px", "12 px"}, {"%.1f%%", "12.0%"}, {"%s", ""}, {"%d %d", ""}, {"%n", ""}};
    for (const auto& [format, text] : cases) {
        const auto label = Unpacked(Stored(ControlType::Label, packed_text_object{.format = format}));
        label->SetShort(12, false);
        EXPECT_EQ(label->name, text) << format;
    }
}

TEST(SmallPictures, CopyByTheirRules) {
    const Rect one{0, 0, 1, 1}, two{0, 0, 1, 2};
    // The target starts as black with 0x40 in its high byte. An untouched pixel can thus be told
    // from a black one that was written, since the copies that do write leave that byte 0.
    const auto copied = [&](uint32_t source, auto copy) {
        const OwnedHandle from = Pic(1, 2, source), to = Pic(1, 2, 0x40000000);
        copy(from.get(), to.get());
        return *PicView(to.get()).pixels;
    };
    EXPECT_EQ(
        copied(0xFFFFFF, [&](Handle a, Handle b) { ghosted_unmasked_pic_to_pic_general(a, &one, b, &one, 0x8000); }),
        0x808080u);
    // The high byte says how much of the target shows through. 0xFF keeps the target whole, and
    // 0x80 lets white through at 127 of 255, which is 0x7F.
    EXPECT_EQ(copied(0xFFFFFFFF, [&](Handle a, Handle b) { masked_pic_to_pic_general(a, &one, b, &one); }),
              0x40000000u);
    EXPECT_EQ(copied(0x80FFFFFF, [&](Handle a, Handle b) { masked_pic_to_pic_general(a, &one, b, &one); }), 0x7F7F7Fu);
    // The rectangles differ in width, 1 against 2, and the copy leaves the target alone instead of
    // stretching.
    EXPECT_EQ(copied(0xFFFFFF, [&](Handle a, Handle b) { unmasked_pic_to_pic_general(a, &one, b, &two); }),
              0x40000000u);
}

TEST(SmallPictures, TextWhoseSizeIsNotItsRectangleIsRefused) {
    std::stringstream text;
    // The text gives the size in bytes, 8 + 4 * 6 = 32, then the edges with the bottom 3 ahead of
    // the right 2, then the pixels in hexadecimal.
    serialize_pic(Pic(3, 2, 0xABC).get(), text);
    EXPECT_EQ(text.str(), "Has Icon\r32\r0\r3\r0\r2\rabc abc abc abc abc abc\r");
    // 12 bytes do fit the one pixel given, but a rectangle of 3 by 2 needs 32, so the two
    // disagree.
    std::stringstream tooShort("Has Icon\r12\r0\r3\r0\r2\rabc\r");
    EXPECT_EQ(deserialize_pic(tooShort), nullptr);
}

TEST(SoftShadows, DoNotDependOnTheAreaThatIsDrawn) {
    EXPECT_EQ(arbshadow_kernal_table[256], 2048);
    // The part cuts through the knob, whose columns 28 and 29 lie inside it, so the comparison
    // covers pixels near the shadow's edge and not just plain background.
    const Rect knob{10, 10, 24, 30}, all{0, 0, 40, 40}, part{12, 28, 40, 40};
    const OwnedHandle whole = Pic(40, 40, 0xFFFFFF), cut = Pic(28, 12, 0xFFFFFF);
    render_outside_shadow(knob, 3, 3, 6, 0x8000, whole.get(), all, false);
    render_outside_shadow(knob, 3, 3, 6, 0x8000, cut.get(), part, false);
    EXPECT_EQ(PicView(whole.get()).row(20)[22], 0x7F7F7Fu);
    // Row 0 and column 0 of the cut picture are row 12 and column 28 of the whole one.
    for (int v = 0; v < 28; ++v)
        EXPECT_TRUE(std::ranges::equal(std::span(PicView(cut.get()).row(v), 12),
                                       std::span(PicView(whole.get()).row(v + 12) + 28, 12)))
            << v;
}
