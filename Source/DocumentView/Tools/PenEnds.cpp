#include "Source/DocumentView/Tools/PenEnds.h"

#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "Source/BrushLibrary/ContentPaths.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/Colour/ColourState.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/BrushGhost.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/DocumentView/Tools/StrokePoints.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Program/StartFacts.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/Tablet/Tablet.h"
#include "Source/strokes/Spooler.h"

using Tessary::Umbrane::Tools::CToolSelector;
using Tessary::Umbrane::Tools::StrokePoints;

namespace {

// What was in use with one end of one pen.
struct EndState {
    CursorType kind;
    uint32_t serial_number, vendor_type;
    int16_t tool = ToolNumber::Brush;
    uint32_t foreground = 0, background = 0;
    BrushKeys brush;

    bool IsOf(const TQzTabletEventData& e) const {
        return kind == e.cursor_type && serial_number == e.serial_number && vendor_type == e.vendor_pointer_type;
    }
    void Save() {
        tool = CToolSelector::ChosenTool();
        foreground = pBSR->color;
        background = pBSR->bkg_color;
        brush = CurrentBrushSelection::keys();
    }
    // An end that erases has only that tool; all else stays in hand.
    bool Erases() const { return kind == CursorType::Eraser && tool == ToolNumber::Eraser; }
    void Restore() const {
        // A colour that a script sets puts the rubber stamp away, with its source.
        const bool others = foreground != pBSR->color || background != pBSR->bkg_color;
        if (others && !Erases()) set_fg_bg_colors(foreground, background);
        if (tool != CToolSelector::ChosenTool()) set_tool(tool);
        if (tool != ToolNumber::Brush) return;
        const BrushKeys now = CurrentBrushSelection::keys();
        if (now.category != brush.category || now.variant != brush.variant)
            address_variant(brush.library, brush.category, brush.variant, false);
    }
};

std::vector<std::unique_ptr<EndState>> ends;
EndState* current = nullptr; // of the pen that is near
TQzTabletEventData last_change;

// Whose colours and brush stay in hand while an end erases, and the tool that it has put away. What is chosen once it
// has left is for that end, too.
struct OtherEnd {
    EndState* state;
    int16_t tool;
};
std::optional<OtherEnd> other;

// A stroke in progress ends with the old settings, and goes on at the same place with the new ones.
class StrokeBreak {
public:
    StrokeBreak() {
        const DocEvent e(nullptr);
        if (!brush_tracking || !e.IsValid()) return;
        place = StrokePoints::Instance().OnScreen();
        CToolSelector::Instance()->OnMouseUp(e);
    }
    ~StrokeBreak() {
        DocEvent e(nullptr);
        if (!place || !e.IsValid()) return;
        e.SetFromWindowPoint(*place, false);
        CToolSelector::Instance()->OnMouseDown(e);
    }
    StrokeBreak(const StrokeBreak&) = delete;
    StrokeBreak& operator=(const StrokeBreak&) = delete;

private:
    std::optional<WinPoint> place;
};

// The brush that a kind of pen begins with; 0: that kind has no settings of its own.
int16_t FirstBrushOf(CursorType kind) {
    switch (kind) {
    case CursorType::Pen:
    case CursorType::Eraser:
        return 1;
    case CursorType::ArtPen:
        return 3;
    case CursorType::ArtPenEraser:
        return 7;
    default:
        return 0;
    }
}

std::string FirstBrushName(int16_t index) {
    constexpr int16_t kFirstBrushes = 29;
    const ResourceHelper texts(application_rsrcid);
    return IndexedString(kFirstBrushes, index);
}

EndState& Begin(const TQzTabletEventData& e) {
    ends.push_back(std::make_unique<EndState>(EndState{e.cursor_type, e.serial_number, e.vendor_pointer_type}));
    EndState& state = *ends.back();
    state.Save();
    if (e.cursor_type == CursorType::Eraser) {
        state.tool = ToolNumber::Eraser;
        return state;
    }
    const int16_t first = FirstBrushOf(e.cursor_type);
    if (const std::string category = FirstBrushName(first); !category.empty()) {
        state.tool = ToolNumber::Brush;
        state.brush.category = category;
        state.brush.variant = FirstBrushName(static_cast<int16_t>(first + 1));
    }
    return state;
}

void PutEraserAway() {
    if (pen_erases()) set_tool(other->tool);
    current = other->state;
}

// Some pens don't tell that they leave, but then a mouse has moved since.
bool IsNear() {
    TQzScaledTabletPacket last;
    return last_change.change == TQzTabletEventData::entering && tablet && tablet->ReadScaledHoverPacket(last) &&
           last.is_tablet;
}

} // namespace

void process_QzTablet_event(const TQzTabletEventData& e) {
    last_change = e;
    if (e.change == TQzTabletEventData::leaving && current) current->Save();
    if (e.change != TQzTabletEventData::entering) return;
    CSpooler::getInstance().tableCalc(false);
    if (FirstBrushOf(e.cursor_type) == 0) {
        if (current) current->Save();
        current = nullptr;
        return;
    }
    const bool erased = other && current && current->Erases();
    if (current && current->IsOf(e) && (!erased || pen_erases())) return;
    if (UmbrEditArea* area = UmbrEditArea::GetCurrent())
        if (CBrushGhost* ghost = area->getBrushGhost()) ghost->erase();

    const StrokeBreak pause;
    const ScopedValue lent(colours_are_lent, true); // they are not for what is selected, and the brush keeps them
    if (erased) PutEraserAway();
    if (current) current->Save();
    other = {current, CToolSelector::ChosenTool()};
    const auto known = std::ranges::find_if(ends, [&](const auto& end) { return end->IsOf(e); });
    current = known != ends.end() ? known->get() : &Begin(e);
    if (!current->Erases()) other.reset();
    current->Restore();
}

void put_eraser_away() {
    if (other && pen_erases()) PutEraserAway();
}

void take_up_pen() {
    if (const TQzTabletEventData last = last_change; IsNear()) process_QzTablet_event(last);
}

bool pen_erases() {
    return current && current->kind == CursorType::Eraser && CToolSelector::ChosenTool() == ToolNumber::Eraser;
}

bool eraser_points() { return pen_erases() && IsNear(); }
