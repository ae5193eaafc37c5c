// Compiled palettes in memory: a palette, its states and radio groups, and what all of its controls have in common.
// Places are local to the palette's window.
#pragma once

#include "Platform/Basics/Memory.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Windows/Windows.h"
#include "Source/Palettes/PackedRecords.h"

#include <list>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

namespace Tessary::Umbrane::Commands {
class CCommand;
}
struct palette;
struct palette_obj;
struct palette_state;
struct score_card_object;

// Controls in the order in which they are drawn. It owns them.
class TQueue {
public:
    TQueue();
    ~TQueue();
    palette_obj* PushBack(std::unique_ptr<palette_obj> control);
    std::unique_ptr<palette_obj> Remove(const palette_obj* control); // null when it is not here
    // A copy of the list, so that controls may come and go while it is walked.
    std::vector<palette_obj*> Items() const;
    std::vector<palette_obj*> Backwards() const;
    int16_t Count() const { return static_cast<int16_t>(controls_.size()); }

private:
    std::vector<std::unique_ptr<palette_obj>> controls_;
};

struct rb_group : packed_rb_group {
    palette_obj* selected = nullptr;
    bool holds(int16_t id) const { return id >= first_id && id < first_id + count; }
};
using rb_groups = std::list<rb_group>; // buttons point to theirs

// One of the layouts between which a palette switches.
struct palette_state : packed_palette_state {
    palette* owner = nullptr;
    rb_groups groups;
    TQueue controls;
};

namespace PaletteFlag {
enum : uint32_t {
    ScoreCards = 0x01,
    ScrollBar = 0x02,
    GrowBox = 0x04,
    AlternateSize = 0x08,
    BottomStrip = 0x10, // left free below the cards
    MovedUp = 0x20,     // by upward_shift, to make room for a card
};
}

struct palette : packed_palette {
    uint32_t flags = 0;
    bool visible = false;
    bool gave_way = false;                              // comes back when the screen is wide again
    std::optional<std::pair<Rect, Rect>> stepped_aside; // from and to: one of the user's own, for a column of cards
    WindowRef window = nullptr;
    rb_groups groups;
    TQueue controls; // shown in every state
    std::list<palette_state> states;
    palette_state* state = nullptr; // the current one
    int16_t scroll_offset = 0;      // of its cards
    int16_t upward_shift = 0;
    int16_t resource_file = -1;

    palette_state* find_state(int16_t id);
    // The common controls, then those of the current state.
    std::vector<palette_obj*> shown_controls() const;
    // Also those of all other states and on its cards.
    std::vector<palette_obj*> all_controls() const;
};

// A control draws in one of three passes, and says whether it did.
namespace DrawPass {
enum : int16_t {
    Shadows = 1,
    Offscreen = 2, // into the picture, whose corner is that of the area
    Window = 3,    // under a clip that the caller has set
};
}

struct palette_obj : packed_palette_obj {
    palette* owner = nullptr;
    palette_state* state = nullptr;
    score_card_object* card = nullptr;
    std::unique_ptr<Tessary::Umbrane::Commands::CCommand> command; // of a button on a custom palette

    palette_obj();
    explicit palette_obj(const packed_palette_obj& header);
    palette_obj(int16_t id, int16_t type, uint32_t flags, palette* p, palette_state* state, const Rect& rect,
                std::string_view name);
    palette_obj(const palette_obj& other); // without its extra rectangle and command
    virtual ~palette_obj();

    virtual bool draw(Handle pic, const Rect& area, int16_t pass) { return false; }
    virtual bool hit(const EventRecord& event) { return false; } // true: the click was for it
    virtual bool HasContextMenu() const { return false; }        // else the second button doesn't press it
    virtual bool keydown(const EventRecord& event) { return false; }
    virtual void packdeep(BigWriter& out) {} // the part of its class
    size_t packsizedeep();
    virtual const control_names& names() const;

    void translate(int dh, int dv);
    virtual void translatedeep(int dh, int dv) {}
    virtual bool HasRORect() const { return false; }
    virtual bool PtInside(Point where) const;
    virtual palette_obj* FindObject(Point where) { return PtInside(where) ? this : nullptr; }
    virtual void ShowHide(bool show) {}
    virtual void IdealResize() {}
    virtual void OnParentResize(int dh, int dv);

    virtual bool HasFixed() { return false; }
    virtual bool HasShort() { return false; }
    virtual bool HasBool() { return false; }
    virtual bool HasString() { return false; }
    virtual Fixed GetFixed() { return -kFixedOne; }
    virtual int16_t GetShort() { return -1; }
    virtual bool GetBool() { return false; }
    virtual void GetString(unsigned char* text) { text[0] = 0; }

    virtual void AddRemoveUpdateTable(bool add);
    virtual void Update(bool redraw) { Refresh(draw_rect, redraw); }
    virtual void Enable(bool enable, bool redraw) {}
    virtual bool IsEnabled() const { return true; }
    virtual void SetBool(bool value, bool redraw) {}
    virtual void SetShort(int16_t value, bool redraw) {}
    virtual void SetFixed(Fixed value, bool redraw) {}
    virtual void SetPixel(uint32_t pixel, bool redraw) {}
    virtual void SetString(const unsigned char* text, bool redraw) {}
    virtual void SetPicId(int16_t id, bool redraw) {}

    virtual int16_t GetCursor(const EventRecord& event) { return -1; }
    virtual void MoveToPalette(palette* p) { owner = p; }
    virtual bool HandlesOptionKey(const EventRecord& event) { return false; }
    virtual void OnPaletteVisibilityChange(bool visible) {}

    WindowRef window() const { return owner ? owner->window : nullptr; }
    bool takes_click(Point where) const;
    // All on its card, else those of its state, else the palette's common ones; itself among them.
    std::vector<palette_obj*> siblings() const;
    // In its palette's current state, and not on a closed or hidden card.
    bool in_sight() const;
    // Draws a part of its window now or later, when it is in sight.
    void Refresh(const Rect& area, bool redraw) const;
    // Moves the edges of a rectangle as the control's flags say.
    void follow_parent(Rect& rect, int dh, int dv) const;
    // Runs a function with this control, which may be gone afterwards.
    void run(const std::string& function, int modifiers, int32_t menuSelection = 0);
};

// A control whose class has a stored part, and perhaps more that isn't stored.
template <class Part, class... More>
struct packed_control : palette_obj, Part, More... {
    packed_control(const packed_palette_obj& header, const Part& part) : palette_obj(header), Part(part) {}

    void packdeep(BigWriter& out) override { WritePacked<Part>(out, *this); }
    const control_names& names() const override { return *this; }
    void Enable(bool enable, bool redraw) override {
        if constexpr (requires { this->disabled; })
            if (std::exchange(this->disabled, !enable) == enable) Update(redraw);
    }
    bool IsEnabled() const override {
        if constexpr (requires { this->disabled; }) return !this->disabled;
        return true;
    }
};

// For one whose stored part doesn't tell whether it is disabled.
struct dimmable {
    bool disabled = false;
};

void enable_disable_palette_object(bool enable, palette_obj* object, bool redraw);
// The name of the function that it runs.
void get_object_function(palette_obj* object, unsigned char* name);
// Gives it another label, as long as it has room for.
void set_object_label(palette_obj* object, const unsigned char* text);

// Draws a part of the window; null is all of it.
inline constexpr uint32_t kDrawFrameOnly = 1;
void draw_palette(palette* p, const Rect* area, uint32_t flags);
// What the controls may take of the window.
void palette_get_content_rect(const palette* p, Rect& content);

// The ground of palettes: the user's pattern, or the look's colour. The picture stands at that place of the window.
void background_fill(Handle pic, int16_t top, int16_t left);
extern OwnedHandle palette_background;
extern bool background_8_bit;
// Fills what a picture, which stands at `place`, has of a rectangle; false when it has nothing.
bool palette_fill_rect(Handle pic, const Rect& place, const Rect& rect, uint32_t colour);

int16_t GetMenuIDFromMap(int16_t id); // the menu that a layout means
