/*
 * Swaps a tool's own brush into bdef while it paints and puts the user's back afterwards.
 * saved_main holds the user's brush meanwhile, so whether it is set tells the methods which of the
 * two bdef now is. Each swap rebuilds the variant. The eraser's dab for liquid ink lies on top of
 * this: it is written to whichever brush is current, and ToolBrushInForce ties both changes to a
 * scope.
 */
#include "Source/DocumentView/Tools/BrushSubstitution.h"

#include "RIPLib/Source/BrushEngine/PenType.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Scripting/Recording.h"

// A script that takes the tool gets its brush with it. The points that are set for cloning stay.
static void build_unrecorded() {
    const RecordingPause pause;
    const ScopedValue kept(reset_clone_points_on_brush_build, false);
    build_current_variant(false);
}

BrushSubstitution::BrushSubstitution() = default;
BrushSubstitution::~BrushSubstitution() = default;

BrushSubstitution& BrushSubstitution::instance() {
    static BrushSubstitution substitution;
    return substitution;
}

void BrushSubstitution::switchToSubstitution() {
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    // A second call must not get through: it would save the tool's brush as if it were the user's.
    if (saved_main || !substitution || (area && area->vuvudAzo)) return;
    saved_main = std::make_unique<BrushDefinition>(bdef);
    bdef = *substitution;
    build_unrecorded();
}

void BrushSubstitution::switchToMain() {
    if (!saved_main) return;
    *substitution = bdef;
    bdef = *saved_main;
    saved_main.reset();
    build_unrecorded();
}

void BrushSubstitution::stopSubstitution() { setSubstitution(nullptr); }

void BrushSubstitution::setSubstitution(BrushDefinition* brush) {
    UmbrEditArea::invalidateBrushGhost();
    // Leaving the swap under the old pointer lets changes reach the old tool's brush. With null
    // the user's brush then simply stays.
    const bool inForce = saved_main != nullptr;
    switchToMain();
    substitution = brush;
    if (inForce) switchToSubstitution();
}

BrushDefinition* BrushSubstitution::getSubstitution() const { return saved_main ? &bdef : substitution; }
BrushDefinition* BrushSubstitution::getCurrentBrush() const {
    return saved_main || !substitution ? &bdef : substitution;
}
BrushDefinition* BrushSubstitution::getMainBrush() const { return saved_main ? saved_main.get() : &bdef; }

// --- An eraser on liquid ink

namespace {

bool inkEraserDab = false;

void SetDab(int32_t type) {
    BrushSubstitution& brushes = BrushSubstitution::instance();
    brushes.getCurrentBrush()->dab_type = type;
    // Only the user's own brush is built here. A tool's brush is built by the swap, so the dab has
    // to be set before it.
    if (!brushes.getSubstitution()) build_current_variant(false);
}

} // namespace

void take_ink_eraser_dab() {
    const canvas* doc = canvas::main_buffer;
    const cruiser* current = doc ? doc->current_layer : nullptr;
    if (inkEraserDab || !current || current->kind != CruiserKind::LiquidInk || is_channel(doc->get_selected_mask()) ||
        !BrushSubstitution::instance().getCurrentBrush()->is_eraser())
        return;
    inkEraserDab = true;
    SetDab(DabType::LiquidInkCamelHair);
}

void return_ink_eraser_dab() {
    if (std::exchange(inkEraserDab, false)) SetDab(DabType::Eraser);
}

ToolBrushInForce::ToolBrushInForce() {
    take_ink_eraser_dab();
    BrushSubstitution::instance().switchToSubstitution();
    set_pen_type();
}

ToolBrushInForce::~ToolBrushInForce() {
    BrushSubstitution::instance().switchToMain();
    return_ink_eraser_dab();
}
