/*
 * Keeps the controls of palettes, answers questions about them and draws them. Controls are owned
 * by lists on the palette, on its states and on cards, and are passed around as plain pointers
 * gathered from these lists. Their flags decide which edges move when the parent is resized.
 * Drawing goes through draw_palette: the controls are first put together in a picture, which is
 * copied to the window, then the frame is drawn, and then each control gets a second pass directly
 * in the window.
 */
#include "Source/Palettes/PaletteObject.h"

#include "Platform/Basics/Text.h"
#include "Platform/Look/Look.h"
#include "Source/Palettes/Controls/ScoreCards.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/FunctionDispatcher.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/Program/SharedMenus.h"
#include "Source/Shell/Commands/CustomCommands.h"

OwnedHandle palette_background;
bool background_8_bit = false;

// --- Lists of controls

TQueue::TQueue() = default;
TQueue::~TQueue() = default;

// The list takes ownership. The pointer answered stays good while the control is in it, since the
// object itself does not move when the list grows.
palette_obj* TQueue::PushBack(std::unique_ptr<palette_obj> control) {
    return controls_.emplace_back(std::move(control)).get();
}

// Hands ownership to the caller: dropping the answer destroys the control. Null when it is not in
// this list.
std::unique_ptr<palette_obj> TQueue::Remove(const palette_obj* control) {
    const auto found = std::ranges::find(controls_, control, &std::unique_ptr<palette_obj>::get);
    if (found == controls_.end()) return nullptr;
    std::unique_ptr<palette_obj> removed = std::move(*found);
    controls_.erase(found);
    return removed;
}

// A copy, so that a loop over it may add to or remove from the list. It does not keep a removed
// control alive.
std::vector<palette_obj*> TQueue::Items() const {
    std::vector<palette_obj*> items;
    for (const auto& control : controls_)
        items.push_back(control.get());
    return items;
}

std::vector<palette_obj*> TQueue::Backwards() const {
    std::vector<palette_obj*> items = Items();
    std::ranges::reverse(items);
    return items;
}

static void Append(std::vector<palette_obj*>& to, const TQueue& controls) {
    std::ranges::copy(controls.Items(), std::back_inserter(to));
}

palette_state* palette::find_state(int16_t id) {
    const auto found = std::ranges::find(states, id, &palette_state::id);
    return found == states.end() ? nullptr : &*found;
}

// The palette's own controls come first and those of the state after them, which is also the order
// of drawing: the state's lie on top. What lies on cards is not included.
std::vector<palette_obj*> palette::shown_controls() const {
    std::vector<palette_obj*> shown = controls.Items();
    if (state) Append(shown, state->controls);
    return shown;
}

std::vector<palette_obj*> palette::all_controls() const {
    std::vector<palette_obj*> all = controls.Items();
    // Only cards among the palette's own controls are opened. The test of the type is what permits
    // the cast.
    for (const palette_obj* control : controls.Items())
        if (control->type == ControlType::ScoreCard)
            Append(all, static_cast<const score_card_object*>(control)->controls);
    for (const palette_state& one : states)
        Append(all, one.controls);
    return all;
}

// --- A control

palette_obj::palette_obj() = default;

palette_obj::palette_obj(const packed_palette_obj& header) : packed_palette_obj(header) {
    using namespace ControlFlag;
    if (name == "\r") name.clear();
    // A control with neither flag would have its left edge moved by follow_parent while the right
    // one stood still. Pinning it keeps its width. The same holds for the top below.
    if (!(flags & (RightFollows | LeftPinned))) flags |= LeftPinned;
    if (!(flags & (BottomFollows | TopPinned))) flags |= TopPinned;
}

// Both rectangles start out alike, the name is cut to kLongestName, and a control without a state
// gets state id 0.
palette_obj::palette_obj(int16_t itsId, int16_t itsType, uint32_t itsFlags, palette* p, palette_state* itsState,
                         const Rect& rect, std::string_view itsName)
    : packed_palette_obj{.id = itsId,
                         .type = itsType,
                         .flags = itsFlags,
                         .state_id = itsState ? itsState->id : int16_t{0},
                         .hit_rect = rect,
                         .draw_rect = rect,
                         .name = std::string(itsName.substr(0, kLongestName))},
      owner(p), state(itsState) {}

// The copy points to the same owner, state and card, but is in none of their lists until someone
// adds it. The extra rectangle starts empty.
palette_obj::palette_obj(const palette_obj& other)
    : packed_palette_obj(other), owner(other.owner), state(other.state), card(other.card) {
    extra_rect = {};
}

// The update table, the menu updates, the focus and the control under the pointer all refer to
// controls without owning them. Each must let go here, or it would be left with a dangling
// pointer.
palette_obj::~palette_obj() {
    remove_from_update_table(this);
    if (flags & ControlFlag::Bound) unregister_from_menu_update(nullptr, 0, this);
    if (get_obj_with_focus() == this) set_obj_with_focus(nullptr);
    forget_obj_with_over(this);
}

// Packs into a writer that is thrown away, so the size cannot differ from what packdeep writes.
size_t palette_obj::packsizedeep() {
    BigWriter out;
    packdeep(out);
    return out.Size();
}

// The innermost holder counts: the card before the state, the state before the palette. With
// neither of the first two, an owner is required.
std::vector<palette_obj*> palette_obj::siblings() const {
    return (card ? card->controls : state ? state->controls : owner->controls).Items();
}

const control_names& palette_obj::names() const {
    // Static, because a reference to it is handed out.
    static const control_names none;
    return none;
}

void palette_obj::translate(int dh, int dv) {
    // Moving takes all four rectangles along, whereas OnParentResize adjusts only the first two.
    for (Rect* rect : {&hit_rect, &draw_rect, &readout_rect, &extra_rect})
        OffsetRect(rect, dh, dv);
    translatedeep(dh, dv);
}

bool palette_obj::PtInside(Point where) const {
    return PtInRect(where, &hit_rect) || (HasRORect() && PtInRect(where, &readout_rect));
}

bool palette_obj::takes_click(Point where) const { return (flags & ControlFlag::Clickable) && PtInside(where); }

// With the left edge pinned and the right following, 10 to 60 becomes 10 to 80 when the parent
// grows by 20: the control stretches. Without the pin it becomes 30 to 80 and merely moves.
void palette_obj::follow_parent(Rect& rect, int dh, int dv) const {
    if (flags & ControlFlag::RightFollows) rect.right += dh;
    if (!(flags & ControlFlag::LeftPinned)) rect.left += dh;
    if (flags & ControlFlag::BottomFollows) rect.bottom += dv;
    if (!(flags & ControlFlag::TopPinned)) rect.top += dv;
}

void palette_obj::OnParentResize(int dh, int dv) {
    follow_parent(hit_rect, dh, dv);
    follow_parent(draw_rect, dh, dv);
}

void palette_obj::AddRemoveUpdateTable(bool add) { update_table_manager(add, names().update_category, this); }

bool palette_obj::in_sight() const {
    return owner && state_id == owner->state_id && (!card || (card->Visible() && !card->closed));
}

void palette_obj::Refresh(const Rect& area, bool redraw) const {
    if (!in_sight() || !owner->window || !IsWindowVisible(owner->window)) return;
    // Either draws at once or leaves the area to the next update of the window.
    if (redraw)
        draw_palette(owner, &area, 0);
    else
        InvalWindowRect(owner->window, &area);
}

void palette_obj::run(const std::string& function, int modifiers, int32_t menuSelection) {
    function_dispatcher(PStr(function), this, menuSelection, static_cast<int16_t>(modifiers));
}

void enable_disable_palette_object(bool enable, palette_obj* object, bool redraw) {
    if (object) object->Enable(enable, redraw);
}

void get_object_function(palette_obj* object, unsigned char* name) {
    const bool runsIt =
        object && object->type != ControlType::MaskedPicture && object->type != ControlType::ProgrammedArea;
    // A null object and the two types excluded above give an empty name. The limit is 63
    // characters, as a Str63 spends its first byte on the length.
    SetPascal(name, runsIt ? std::string_view(object->names().command_name) : std::string_view(), sizeof(Str63) - 1);
}

void set_object_label(palette_obj* object, const unsigned char* text) {
    const std::string_view label = TextOf(text);
    // An unchanged label ends here and causes no update.
    if (!object || object->name == label) return;
    object->name = label;
    object->Update(false);
}

// --- Drawing a palette

void palette_get_content_rect(const palette* p, Rect& content) {
    GetWindowPortBounds(p->window, &content);
    if (!(p->flags & PaletteFlag::ScoreCards)) return;
    // A port from 0 to 225 leaves 1 to 217 for the cards.
    content.left += 1;
    content.right -= kCardStrip;
    if (p->flags & PaletteFlag::BottomStrip) content.bottom -= kGrowBoxHeight;
}

void background_fill(Handle pic, int16_t top, int16_t left) {
    const Rect all = PicView(pic).bounds();
    if (!palette_background) return fill_pic_rect(pic, &all, Look::colours().panel);
    const auto fill = background_8_bit ? fill_pic_with_pic8_pattern : fill_pic_with_pic_pattern;
    // The place of the piece within the palette goes along, so that the pattern continues across
    // pieces drawn separately.
    fill(pic, left, top, palette_background.get());
}

// Both rectangles are in the palette's coordinates, and `place` is the part that the picture
// covers. With `place` from 100 and `rect` from 90 to 130, columns 0 to 30 of the picture are
// filled. False when they do not meet.
bool palette_fill_rect(Handle pic, const Rect& place, const Rect& rect, uint32_t colour) {
    Rect part;
    if (!SectRect(&place, &rect, &part)) return false;
    OffsetRect(&part, -place.left, -place.top);
    fill_pic_rect(pic, &part, colour);
    return true;
}

namespace {

void DrawOffscreen(const std::vector<palette_obj*>& controls, const Rect& area) {
    const auto height = static_cast<int16_t>(RectHeightOf(area)), width = static_cast<int16_t>(RectWidthOf(area));
    // The scratch picture is too small for a whole palette, and taken when a control's procedure redraws another.
    const Handle scratch = quick_make_new_pic(height, width);
    const OwnedHandle own(scratch ? nullptr : make_new_pic(height, width));
    const Handle pic = scratch ? scratch : own.get();
    // Without memory for the whole area, it is drawn in two halves, and these are halved again if
    // need be: 101 rows become 50 and 51. A single row that still finds no room is given up, which
    // ends the recursion.
    if (!pic) {
        if (height == 1) return;
        Rect upper = area, lower = area;
        upper.bottom = lower.top = static_cast<int16_t>(area.top + height / 2);
        DrawOffscreen(controls, upper);
        DrawOffscreen(controls, lower);
        return;
    }
    background_fill(pic, area.top, area.left);
    for (palette_obj* control : controls)
        control->draw(pic, area, DrawPass::Offscreen);
    ClipRect(&area);
    draw_pic(pic, area);
    // Gives the shared picture back, so that the next caller can take it. One made here is freed
    // by its owner instead.
    if (scratch) dispose_quick_pic();
}

// Cards lie on the desktop's ground, with their scroll bar beside them; the bars along the top end in a line.
void DrawFrame(palette& p, const Rect& area, const Rect& content) {
    Rect port;
    GetWindowPortBounds(p.window, &port);
    ClipRect(&area);
    const Look::Palette& colours = Look::colours();
    if (!(p.flags & PaletteFlag::ScoreCards)) {
        if (is_in_property_bar(&p))
            Look::fill(make_rect(port.bottom - 1, port.left, port.bottom, port.right), colours.line);
        return;
    }
    // Only the margins are filled, so the cards that have just been copied to the window are not
    // painted over.
    const Region outside = Region(port) - Region(content);
    for (const Rect& margin : outside.rects())
        Look::fill(margin, colours.ground);
    if (p.flags & PaletteFlag::GrowBox)
        Look::growBox(make_rect(port.bottom - kGrowBoxHeight, content.right + 1, port.bottom, port.right));
}

} // namespace

void draw_palette(palette* p, const Rect* area, uint32_t flags) {
    // A palette whose state id is set while the state itself is not there is not drawn at all.
    if (!p || !p->window || !IsWindowVisible(p->window) || (p->state_id && !p->state)) return;
    const PortGuard port(GetWindowPort(p->window));
    const ClipGuard clip;
    const PenGuard pen;
    Rect wanted, content, inner;
    area ? void(wanted = *area) : void(GetWindowPortBounds(p->window, &wanted));
    palette_get_content_rect(p, content);
    const std::vector<palette_obj*> controls = p->shown_controls();
    // `inner` is the part of the wanted area within the content. It is filled in only when
    // controls are asked for, so it may be read only if this is true.
    const bool withControls = !(flags & kDrawFrameOnly) && SectRect(&wanted, &content, &inner);
    if (withControls) DrawOffscreen(controls, inner);
    DrawFrame(*p, wanted, content);
    for (palette_obj* control : controls) {
        // The main scroll bar stands outside the content.
        const bool bar = control->type == ControlType::ScrollBar;
        Rect part;
        // The scroll bar is measured against the whole wanted area and is drawn even when only the
        // frame is asked for. For the others, the first test keeps `inner` from being read unset.
        if (!(bar || withControls) || !SectRect(bar ? &wanted : &inner, &control->draw_rect, &part)) continue;
        // Each control is confined to its own rectangle within the area, so its drawing cannot
        // spill over its neighbours.
        ClipRect(&part);
        control->draw(nullptr, part, DrawPass::Window);
    }
}

int16_t GetMenuIDFromMap(int16_t id) {
    constexpr int16_t kPluginLayers = 149;
    constexpr std::pair<int16_t, int16_t> kMap[] = {
        {132, 179}, {212, 169}, {540, 23}, {211, 168}, {143, 182}, {26, 16},   {100, 37},  {102, 38}, {214, 39},
        {215, 40},  {216, 41},  {217, 42}, {218, 43},  {219, 44},  {220, 45},  {221, 46},  {222, 47}, {223, 48},
        {224, 49},  {225, 50},  {533, 51}, {160, 187}, {210, 167}, {209, 166}, {299, 171}, {300, 172}};
    if (id == kPluginLayers) return MenuIDPFloaters;
    const auto found = std::ranges::find(kMap, id, &std::pair<int16_t, int16_t>::first);
    // An id that is not in the table stands for itself: 132 becomes 179, but 133 stays 133.
    return found == std::end(kMap) ? id : found->second;
}
