// Gives the controls of a layout their places and their stored form.
#include "Source/Palettes/ControlNames.h"
#include "Tools/ResourceMaker/Palettes.h"

#include <algorithm>
#include <cmath>
#include <sstream>

namespace {

using namespace ControlFlag;

// Measures are in pixels: the height of a plain control, the standard gap between controls and the
// width of one that shows an icon.
constexpr int kLine = 20, kGap = 4, kIconWidth = 24;
constexpr int kLabelColumn = 64, kReadoutWidth = 42, kScrollStrip = 11;
constexpr int kLetter = 6;         // about the width of one
constexpr int kFlexible = -1;      // takes what room there is
constexpr int kInBar = 120;        // the room of such a control in the property bar
constexpr int16_t kGroupIds = 100; // each radio group has so many ids

// The place given to an element. The anchors are bits of ControlFlag, which Control puts into the
// flags of what it writes.
struct Box {
    int left, top, width, height;
    uint32_t anchors = 0;
    Rect rect() const { return RectOf(left, top, width, height); }
};

bool IsOneOf(const Element& e, std::initializer_list<std::string_view> tags) {
    return std::ranges::find(tags, e.tag) != tags.end();
}
// A choice is a row unless its direction is "column", so each choice is either a row or a column.
bool IsRow(const Element& e) { return e.tag == "row" || (e.tag == "choice" && e.Attribute("direction") != "column"); }
bool IsColumn(const Element& e) { return e.tag == "column" || (e.tag == "choice" && !IsRow(e)); }
int GapOf(const Element& e) { return e.Number("gap", 0, 100, e.tag == "choice" ? 2 : kGap); }

// The width an element asks for, or kFlexible. The order of the tests matters: a width of its own
// wins, and alternates, which share one place, ask for that of their first child. A picture is not
// held to kIconWidth, since Area centres its icon in the place it gets.
int WidthOf(const Element& e) {
    if (e.Has("width")) return e.Number("width", 1, 4000);
    if (e.tag == "alternates" && !e.children.empty()) return WidthOf(*e.children.front());
    if (e.Has("icon") && e.tag != "picture") return kIconWidth;
    if (e.tag == "scroll") return kScrollStrip;
    if (!IsRow(e)) return kFlexible;
    // Starts one gap below zero, because each child adds a gap: three of 24 with a gap of 2 make
    // -2 + 3 * 26 = 76. A single flexible child makes the whole row flexible.
    int sum = -GapOf(e);
    for (const auto& child : e.children) {
        if (WidthOf(*child) == kFlexible) return kFlexible;
        sum += WidthOf(*child) + GapOf(e);
    }
    return sum;
}

// The height an element asks for, which is known for each tag. A stack without a height of its own
// counts as one line of 20, so a taller one has to state it.
int HeightOf(const Element& e) {
    if (e.Has("height")) return e.Number("height", 1, 4000);
    if (e.tag == "divider" || e.tag == "space") return 1;
    if (!IsRow(e) && !IsColumn(e) && e.tag != "alternates") return e.Has("icon") ? 22 : kLine;
    // A column adds up, a row or alternates take the tallest. Two controls of 20 in a column with
    // a gap of 4 make -4 + 24 + 24 = 44.
    int height = IsColumn(e) ? -GapOf(e) : 0;
    for (const auto& child : e.children)
        height = IsColumn(e) ? height + HeightOf(*child) + GapOf(e) : std::max(height, HeightOf(*child));
    return height;
}

std::string Checked(const Element& e, const char* attribute, int16_t (*number)(std::string_view),
                    std::string standard = {}) {
    // Reads a name and makes sure that the program knows it, so that a misspelt one fails here.
    // The lookup answers below zero for an unknown name. An empty name passes, as the attribute
    // may be left out.
    const std::string name = e.Has(attribute) ? e.TextAttribute(attribute) : standard;
    constexpr size_t kGuidLength = 36;
    // A function may also be given by an identifier of 36 letters with four dashes. It is not
    // looked up, only its shape is tested.
    const bool guid = number == NameToCommand && name.size() == kGuidLength && std::ranges::count(name, '-') == 4;
    if (!name.empty() && !guid && number(name) < 0)
        throw Fault(e, std::string("there is no ") + (number == NameToCommand ? "function" : "category") + " \"" +
                           name + '"');
    return name;
}
// An absent attribute falls back to the element's `category`, so an area with one category for
// drawing and hitting names it once.
std::string Category(const Element& e, const char* attribute) {
    return Checked(e, attribute, NameToCategory, e.TextAttribute("category"));
}

std::vector<Fixed> FixedNumbers(const Element& e, const char* attribute, size_t count) {
    std::istringstream in(e.Attribute(attribute));
    std::vector<Fixed> numbers;
    // The clamp keeps the product within the 32 bits of a Fixed.
    for (double number; in >> number;)
        numbers.push_back(static_cast<Fixed>(std::lround(std::clamp(number, -32767.0, 32767.0) * kFixedOne)));
    if (numbers.size() != count)
        throw Fault(e, e.tag + " needs " + attribute + " with " + std::to_string(count) + " numbers");
    return numbers;
}

// The label and the key of a command come first where the control names one.
std::string ToolTip(const Element& e) {
    // Without a key the tip stands alone. The label "Zoom" with the key "Z" and the tip "In"
    // becomes "Zoom ({Z}): In".
    const std::string own = e.TextAttribute("tip");
    if (!e.Has("key")) return own;
    return e.TextAttribute("label") + " ({" + e.Attribute("key") + "})" + (own.empty() ? "" : ": " + own);
}

// Fills the three fields that the stored parts have in common. It works for any part with members
// of these names; the caller sets the rest.
template <class Part>
Part Named(const Element& e) {
    Part part;
    part.tool_tip = ToolTip(e);
    part.command_name = Checked(e, "function", NameToCommand);
    part.update_category = Category(e, "category");
    return part;
}

packed_slider_object SliderOf(const Element& e) {
    constexpr const char* kReadouts[] = {"degrees", "diameter", "0.0",      "0.00",          "0.000",
                                         "whole",   "percent",  "exponent", "fine-exponent", "percent-above-one",
                                         "pixels",  "direction"};
    auto part = Named<packed_slider_object>(e);
    const std::vector<Fixed> range = FixedNumbers(e, "range", 2);
    const auto readout = std::ranges::find(kReadouts, e.Attribute("readout", "0.0"));
    if (readout == std::end(kReadouts)) throw Fault(e, "there is no readout \"" + e.Attribute("readout") + '"');
    // The stored kind is the place in kReadouts plus 1, so "0.0" is 3. A name inserted between the
    // others would shift the kinds after it.
    part.readout_kind = static_cast<int16_t>(readout - kReadouts + 1);
    // A slider starts at the low end of its range.
    part.value = part.min_value = range[0];
    part.max_value = range[1];
    const bool whole = part.readout_kind == Readout::Whole || part.readout_kind == Readout::Pixels;
    // Without a step of its own a slider of whole numbers or pixels moves by 1, another by a
    // hundredth of its range: 0 to 50 gives 0.5. The difference is taken in 64 bits, since from
    // -32767 to 32767 it would not fit into 32.
    part.step = e.Has("step") ? FixedNumbers(e, "step", 1)[0]
                : whole       ? kFixedOne
                              : static_cast<Fixed>((int64_t{range[1]} - range[0]) / 100);
    return part;
}

// Walks down the elements and hands each a Box. Column and Children divide a box among children,
// Place chooses by tag who goes on, and Control writes the single controls into the list. A choice
// leaves its element, its group and the next value in members, where the controls below it find
// them. In the bar, sizes are fixed rather than shared out.
class Layouter {
public:
    Layouter(PaletteMaker& maker, ControlList& list, bool inBar) : maker_(maker), list_(list), in_bar_(inBar) {}

    // Answers where it ends.
    int Column(const Element& parent, const Box& box, int margin, int gap) {
        // The height of the box is not used here; what the children need decides where the column
        // ends.
        int top = box.top + margin;
        bool first = true, flush = false, stretched = false;
        for (const auto& child : parent.children) {
            if (child->tag == "state") continue;
            flush = child->Flag("flush");
            // A flush child ignores the margin. As the first it also takes back the one above it,
            // so it touches the top of the box.
            top += first ? (flush ? -margin : 0) : gap;
            const int side = flush ? 0 : margin, room = box.width - 2 * side;
            const int width = WidthOf(*child) == kFlexible ? room : WidthOf(*child);
            if (width > room) throw Fault(*child, "is wider than its place");
            // Children above a stretching one keep the vertical anchors of the box. Those below it
            // follow the bottom, since the stretching one grows between them and the top.
            uint32_t anchors = stretched ? BottomFollows : box.anchors & (BottomFollows | TopPinned);
            if (child->Flag("stretch")) anchors = BottomFollows | TopPinned, stretched = true;
            const bool centred = IsOneOf(*child, {"picture", "swatch", "stack"});
            // A child that fills the width, or is centred in it, takes the horizontal anchors of
            // the box. A narrower one gets none.
            if (width == room || centred) anchors |= box.anchors & (RightFollows | LeftPinned);
            Place(*child,
                  {box.left + side + (centred ? (room - width) / 2 : 0), top, width, HeightOf(*child), anchors});
            top += HeightOf(*child);
            first = false;
        }
        // By now `flush` is that of the last child, which then has no margin below it. A column
        // without children takes no room, not even for its margins.
        return first ? box.top : top + (flush ? 0 : margin);
    }

    void Place(const Element& e, const Box& box) {
        // Comes before the test for rows and columns, because a choice is one of these too and
        // would lose its group.
        if (e.tag == "choice") return Choice(e, box);
        if (e.tag == "alternates") return Alternates(e, box);
        if (e.tag == "stack") return Stack(e, box);
        IsRow(e) || IsColumn(e) ? Children(e, box) : Control(e, box);
    }

private:
    void Children(const Element& e, const Box& box) {
        if (!IsRow(e)) return void(Column(e, box, 0, GapOf(e)));
        // The extra gap balances the one counted after the last child. In a box of 200 with a gap
        // of 4, a child of 50 and two flexible ones leave 204 - 54 - 4 - 4 = 142 to share, 71
        // each.
        int left = box.left, room = box.width + GapOf(e), sharing = 0;
        for (const auto& child : e.children)
            room -= std::max(WidthOf(*child), 0) + GapOf(e), sharing += WidthOf(*child) == kFlexible;
        // Each flexible child needs at least one pixel. The bar is exempt, as its flexible
        // controls get kInBar instead of a share.
        if (!in_bar_ && room < sharing) throw Fault(e, "its controls are wider than their place");
        bool moves = false; // it follows one that stretches
        for (const auto& child : e.children) {
            int width = WidthOf(*child);
            uint32_t anchors = (box.anchors & (BottomFollows | TopPinned)) | (moves ? box.anchors & RightFollows : 0);
            if (width == kFlexible) {
                // Dividing what is left by the number still waiting spends every pixel: 143 for
                // two gives 71 and then 72.
                width = in_bar_ ? kInBar : room / sharing--;
                room -= width;
                // Only the last flexible child takes the horizontal anchors and so grows with the
                // box. Those after it move with the right edge, and those before it stay.
                if (!sharing) anchors |= box.anchors & (RightFollows | LeftPinned), moves = true;
            }
            // Dividers and scroll bars span the height of the row unless they state their own; the
            // rest are centred in it.
            const bool tall = IsOneOf(*child, {"divider", "scroll"}) && !child->Has("height");
            const int height = tall ? box.height : HeightOf(*child);
            // Holds for the next control alone, as Control clears it. The last member of a choice
            // is left out, so a gap follows the group.
            packed_ = in_bar_ && e.tag == "choice" && child != e.children.back();
            Place(*child, {left, box.top + (box.height - height) / 2, width, height, anchors});
            left += width + GapOf(e);
        }
    }

    void Stack(const Element& e, const Box& box) {
        for (const auto& child : e.children) {
            // Left, top, width and height, counted from the corner of the stack. Children may
            // overlap, but not leave it.
            const std::vector<int> at = child->Numbers("at", 4);
            if (at[0] < 0 || at[1] < 0 || at[0] + at[2] > box.width || at[1] + at[3] > box.height)
                throw Fault(*child, "leaves its stack");
            Place(*child, {box.left + at[0], box.top + at[1], at[2], at[3], box.anchors});
        }
    }

    void AddGroup(const packed_rb_group& group) {
        // The count rises with each group, and Choice derives its ids from it.
        WritePacked(list_.groups, group);
        ++list_.group_count;
    }

    void Choice(const Element& e, const Box& box) {
        choice_ = &e;
        // Groups get blocks of a hundred ids from 1000 on: with two groups already written the
        // next starts at 1200. The groups of alternates use up a block as well. Plain controls are
        // numbered from 1, below these blocks while there are fewer than 1000.
        group_ = {.first_id = static_cast<int16_t>(kGroupIds * (10 + list_.group_count)),
                  .count = kGroupIds,
                  .command_name = Checked(e, "function", NameToCommand),
                  .double_click_name = e.Attribute("double-click")};
        next_value_ = 0;
        Children(e, box);
        // Written after the children, because a radio button among them changes the flags of the
        // group.
        AddGroup(group_);
        choice_ = nullptr;
    }

    void Alternates(const Element& e, const Box& box) {
        if (!choice_) throw Fault(e, "alternates stand in a choice");
        // All of them get the same box, since they take turns in one place.
        for (const auto& child : e.children)
            Control(*child, box);
        // The children have moved next_value_ past themselves, so the group reaches back from
        // there. In a group from 1000, two alternates after two icons leave it at 4 and begin at
        // 1002. This relies on their values following one another.
        const auto count = static_cast<int16_t>(e.children.size()),
                   first = static_cast<int16_t>(group_.first_id + next_value_ - count);
        AddGroup({first, first, count, packed_rb_group::kAlternates});
    }

    template <class Part>
    void Write(packed_palette_obj header, int16_t type, const Part& part) {
        // The header is a copy, so a caller can use its own again for a second control, as Area
        // does. The steps below fill in what was left open: an id of 0 becomes the running number,
        // and an empty place to draw becomes the place to hit.
        header.type = type;
        if (!header.id) header.id = static_cast<int16_t>(list_.control_count + 1);
        if (EmptyBox(header.draw_rect)) header.draw_rect = header.hit_rect;
        WritePacked(list_.controls, header);
        WritePacked(list_.controls, part);
        ++list_.control_count;
    }
    static bool EmptyBox(const Rect& r) { return r.right <= r.left; }

    // A member of the current choice.
    template <class Part>
    Part Member(const Element& e, packed_palette_obj& header) {
        if (!choice_) throw Fault(e, e.tag + " stands in a choice");
        auto part = Named<Part>(e);
        // The category is that of the choice, not of the member, so the members of one choice are
        // updated together.
        part.update_category = Category(*choice_, "category");
        // Without a value a member takes the one after its predecessor's. The limit of 99 keeps
        // its id within the block of the group.
        part.choice = static_cast<int16_t>(e.Number("value", 0, kGroupIds - 1, next_value_));
        // The member with the value 0 is the one selected at first.
        part.selected = part.choice == 0;
        next_value_ = part.choice + 1;
        // The header is taken by reference, so this id reaches the caller, whose Write then leaves
        // it alone.
        header.id = static_cast<int16_t>(group_.first_id + part.choice);
        return part;
    }

    // Writes the label of a field at the left of the box, and answers the rest.
    Box AfterLabel(const Element& e, Box box) {
        if (!e.Has("label")) return box;
        const std::string text = e.TextAttribute("label");
        // In the bar the label is still written, but with no width, so the field keeps the whole
        // box.
        const int width = in_bar_ ? 0 : LabelWidth(e, box);
        // Only anchors go into the flags, without Clickable, and without RightFollows the label
        // doesn't grow along with its field.
        Write({.flags = box.anchors & ~RightFollows,
               .hit_rect = Box{box.left, box.top, width, box.height}.rect(),
               .name = text},
              ControlType::Label, packed_text_object{});
        return {box.left + width, box.top, box.width - width, box.height, box.anchors};
    }
    static int LabelWidth(const Element& e, const Box& box) {
        constexpr int kWholeRow = 150;
        const int guess = static_cast<int>(e.TextAttribute("label").size()) * kLetter + 6;
        // In a box of 150 or more labels share a column of 64, which lines the controls up. In a
        // narrower one the length decides, up to half the box: "Size" takes 4 * 6 + 6 = 30 of 100.
        return !e.Has("label") ? 0
                               : e.Number("label-width", 0, 1000,
                                          box.width >= kWholeRow ? kLabelColumn : std::min(guess, box.width / 2));
    }

    void Control(const Element& e, const Box& box);
    bool Button(const Element& e, packed_palette_obj header);
    bool Value(const Element& e, packed_palette_obj header, const Box& box);
    bool Area(const Element& e, packed_palette_obj header, const Box& box);

    PaletteMaker& maker_;
    ControlList& list_;
    bool in_bar_;
    bool packed_ = false; // the next control of the bar follows without a gap
    const Element* choice_ = nullptr;
    packed_rb_group group_;
    int next_value_ = 0;
};

// Button, Value and Area each answer false, with nothing written, for a tag that is not theirs, so
// that Control can ask the next.
bool Layouter::Button(const Element& e, packed_palette_obj header) {
    const int16_t icon = e.Has("icon") ? maker_.IconNamed(e, "icon").id : int16_t{-1};
    if (e.tag == "check") {
        Write(header, ControlType::CheckBox, Named<packed_check_box_object>(e));
    } else if (e.tag == "toggle") {
        auto part = Named<packed_button_2_state_object>(e);
        part.picture_ids[2] = maker_.IconNamed(e, "icon").id;
        // Without a picture of its own for the other state the button shows the same one in both.
        part.picture_ids[3] = e.Has("icon-on") ? maker_.IconNamed(e, "icon-on").id : icon;
        Write(header, ControlType::TwoStateButton, part);
    } else if (e.tag == "button" && icon == -1) {
        Write(header, ControlType::PushButton, Named<packed_push_btn_object>(e));
    } else if (e.tag == "button" && e.Has("category")) {
        auto part = Named<packed_mini_btn_object>(e);
        part.picture_id = icon;
        Write(header, ControlType::MiniButton, part);
    } else if (e.tag == "button") {
        auto part = Named<packed_rect_picture_object>(e);
        part.picture_id = icon;
        Write(header, ControlType::PictureButton, part);
    } else if (e.tag == "menu") {
        auto part = Named<packed_rect_picture_menu_object>(e);
        part.picture_id = icon;
        part.menu_id = maker_.MenuOf(e);
        if (header.name.empty()) header.name = part.tool_tip; // it has no tip of its own
        Write(header, ControlType::PictureMenu, part);
    } else if (e.tag == "icon") {
        auto part = Member<packed_rect_rb_icon_object>(e, header);
        part.picture_id = maker_.IconNamed(e, "icon").id;
        Write(header, ControlType::Icon, part);
    } else if (e.tag == "radio") {
        const auto part = Member<packed_radio_btn_object>(e, header);
        // Marks the whole group and has to happen before Choice writes it.
        group_.flags = packed_rb_group::kPlain;
        Write(header, ControlType::RadioButton, part);
    } else {
        return false;
    }
    return true;
}

bool Layouter::Value(const Element& e, packed_palette_obj header, const Box& box) {
    if (e.tag == "slider") {
        // Label, track and readout share the box. From 0 with a width of 200, the label takes 64,
        // the readout begins at 158, and the track has 158 - 4 - 64 = 90 between them.
        const int label = LabelWidth(e, box), readout = box.left + box.width - kReadoutWidth;
        header.draw_rect = box.rect();
        header.hit_rect = RectOf(box.left + label, box.top, readout - kGap - box.left - label, box.height);
        header.readout_rect = RectOf(readout, box.top, kReadoutWidth, box.height);
        if (!in_bar_ && header.hit_rect.right - header.hit_rect.left < kLine)
            throw Fault(e, "has no room for its track");
        Write(header, ControlType::Slider, SliderOf(e));
    } else if (e.tag == "number") {
        header.hit_rect = AfterLabel(e, box).rect();
        // A number is stored as a slider too; this flag is what sets it apart.
        header.flags |= DropDown;
        Write(header, ControlType::Slider, SliderOf(e));
    } else if (e.tag == "field") {
        header.hit_rect = AfterLabel(e, box).rect();
        auto part = Named<packed_edit_text_object>(e);
        const std::vector<int> range = e.Has("range") ? e.Numbers("range", 2) : std::vector{0, 0};
        part.lowest = static_cast<int16_t>(range[0]), part.highest = static_cast<int16_t>(range[1]);
        Write(header, ControlType::EditText, part);
    } else if (e.tag == "popup") {
        auto part = Named<packed_popup_object>(e);
        // The popup keeps its label within its own part instead of a separate control, so
        // AfterLabel is not used.
        const int label = in_bar_ ? 0 : LabelWidth(e, box);
        part.menu_id = maker_.MenuOf(e);
        part.bind_flag = -1;
        part.show_label = e.Has("label");
        part.label_rect = RectOf(box.left, box.top, label, box.height);
        header.draw_rect = box.rect();
        header.hit_rect = part.button_rect = RectOf(box.left + label, box.top, box.width - label, box.height);
        Write(header, ControlType::Popup, part);
    } else if (e.tag == "notches") {
        auto part = Named<packed_narrow_slider_object>(e);
        part.positions = static_cast<int16_t>(e.Number("positions", 2, 100));
        Write(header, ControlType::NarrowSlider, part);
    } else if (e.tag == "label") {
        auto part = Named<packed_text_object>(e);
        part.format = e.TextAttribute("format");
        header.flags &= ~Clickable;
        // Without a `label` attribute the text inside the element is shown.
        if (header.name.empty()) header.name = e.Text();
        Write(header, ControlType::Label, part);
    } else {
        return false;
    }
    return true;
}

bool Layouter::Area(const Element& e, packed_palette_obj header, const Box& box) {
    if (e.tag == "area") {
        auto part = Named<packed_quickdraw_rect_object>(e);
        part.draw_name = Category(e, "draw");
        part.hit_name = Category(e, "hit");
        Write(header, ControlType::DrawingArea, part);
        // The header is used again for a scroll bar over the right 11 pixels of the area. Write
        // filled in only its own copy, so the id and the place to draw are still open and are set
        // for the strip.
        header.hit_rect.left = static_cast<int16_t>(header.hit_rect.right - kScrollStrip);
        // Following the right edge without being pinned at the left, the strip moves with the area
        // instead of growing.
        if (header.flags & RightFollows) header.flags &= ~LeftPinned;
    }
    if (e.tag == "scroll" || (e.tag == "area" && e.Flag("scroll"))) {
        auto part = Named<packed_scroll_bar_object>(e);
        part.proc_name = part.update_category;
        Write(header, ControlType::ScrollBar, part);
    } else if (e.tag == "swatch") {
        auto part = Named<packed_rect_program_object>(e);
        part.compute_name = Category(e, "compute");
        Write(header, ControlType::ProgrammedArea, part);
    } else if (e.tag == "picture") {
        auto part = Named<packed_masked_24_bit_object>(e);
        part.command_name = Category(e, "procedures");
        part.indicator_name = Checked(e, "indicator", NameToCategory);
        part.computed = true;
        if (e.Has("icon")) {
            const auto icon = maker_.IconNamed(e, "icon");
            if (icon.width > box.width || icon.height > box.height) throw Fault(e, "its icon is larger than its place");
            part.picture_id = icon.id;
            // The icon keeps its size in the middle of the box: 40 in a box of 60 begins 10 from
            // the left.
            header.hit_rect = RectOf(box.left + (box.width - icon.width) / 2, box.top + (box.height - icon.height) / 2,
                                     icon.width, icon.height);
        }
        if (e.Has("indicator-icon")) {
            const auto icon = maker_.IconNamed(e, "indicator-icon");
            part.second_picture_id = icon.id;
            header.flags |= SecondPicture;
            // The indicator starts at the upper left corner of the box, not at that of the centred
            // icon.
            header.extra_rect = RectOf(box.left, box.top, icon.width, icon.height);
        }
        Write(header, ControlType::MaskedPicture, part);
    } else if (e.tag == "browser") {
        Write(header, ControlType::Browser, packed_nothing{});
    } else if (e.tag == "divider") {
        header.flags &= ~Clickable;
        // The bar runs across, so its dividers stand upright. Elsewhere the longer side of the box
        // decides.
        Write(header, in_bar_ || box.height > box.width ? ControlType::VerticalDivider : ControlType::HorizontalDivider,
              packed_nothing{});
    } else {
        // An area that doesn't scroll has been written above, and a space takes up room without
        // being written at all.
        return e.tag == "area" || e.tag == "space";
    }
    return true;
}

void Layouter::Control(const Element& e, const Box& box) {
    e.Allow({"label",  "label-width", "tip",        "key",       "function",       "category",  "width",
             "height", "at",          "flush",      "stretch",   "icon",           "icon-on",   "value",
             "range",  "step",        "readout",    "menu",      "format",         "draw",      "hit",
             "scroll", "compute",     "procedures", "indicator", "indicator-icon", "positions", "use"});
    // The exchange clears packed_, so the mark applies to this control and not to the ones after
    // it.
    packed_palette_obj header{.flags = box.anchors | Clickable | (std::exchange(packed_, false) ? NoGap : 0u),
                              .hit_rect = box.rect(),
                              .name = e.TextAttribute("label")};
    if (header.name.size() > packed_palette_obj::kLongestName) throw Fault(e, "a label has at most 31 letters");
    if (ToolTip(e).size() >= sizeof(Str63)) throw Fault(e, "a tip has at most 63 letters");
    // The first that knows the tag ends the chain. A tag none of them knows is a Fault.
    if (!Button(e, header) && !Value(e, header, box) && !Area(e, header, box))
        throw Fault(e, "no such control: " + e.tag);
}

} // namespace

// Lays the children out from `top` down and answers where they end, so a caller can go on from
// there. The width is pinned on both sides, and there are no vertical anchors, so only a `stretch`
// child brings them in.
int LayOutColumn(PaletteMaker& maker, const Element& parent, int width, int margin, int top, ControlList& list) {
    return Layouter(maker, list, false).Column(parent, {0, top, width, 0, RightFollows | LeftPinned}, margin, kGap);
}

void LayOutBar(PaletteMaker& maker, const std::vector<const Element*>& parts, ControlList& list) {
    Layouter layouter(maker, list, true);
    for (const Element* part : parts)
        for (const auto& child : part->children) {
            // The controls of the bar get a size but no place: each top-level one starts at 0, 0.
            // One Layouter serves all parts, and the list receives the controls in their order.
            const int width = WidthOf(*child);
            layouter.Place(*child, {0, 0, width == kFlexible ? kInBar : width, HeightOf(*child)});
        }
}
