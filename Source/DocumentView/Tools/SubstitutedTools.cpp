// The eraser, the rubber stamp, dodge and burn paint with brushes of their own, which the settings file keeps with what
// the user has changed. The cloner takes the brush library to its category.
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/BrushPaletteState.h"
#include "Source/BrushLibrary/ContentPaths.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/BrushLibrary/TemporaryControls.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Framework/DataSource.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Recording.h"

#include <optional>
#include <sstream>

using Tessary::Umbrane::Framework::DataSource;
namespace DataSourceNames = Tessary::Umbrane::Framework::DataSourceNames;

namespace Tessary::Umbrane::Tools {
namespace {

DataSource<bool> eraser_is_hard(DataSourceNames::kEraserModeSource, false);
DataSource<bool> stamp_is_hard(DataSourceNames::kRubberStampModeSource, false);
bool inverted = false; // the eraser's edge, while the option key is held
// The two flags combine as an exclusive or: a soft setting with the key held erases hard, and a
// hard setting with the key held erases soft.
bool erases_hard() { return eraser_is_hard.getValue() != inverted; }

// By the numbers of their resources.
namespace ToolBrush {
// DefaultOf picks the kind of brush by ranges of these numbers, and the settings file stores
// brushes under them. Reordering them would give a tool the brush that was saved for another.
enum : int16_t { HardStamp = 1, SoftStamp, HardEraser, SoftEraser, Dodge, Burn };
}

// The logarithm is stored beside the radius, so both have to change together; FixLog takes a
// fixed-point number, hence the conversion.
void SetRadius(BrushDefinition& b, float radius) {
    b.radius = radius;
    b.radius_log = static_cast<float>(FixLog(to_fixed(radius)));
}

// DefaultDensity also starts from this brush, so whatever it doesn't set again itself, such as the
// profile and the mouse settings, changes for dodge and burn too.
BrushDefinition DefaultEraser() {
    BrushDefinition b;
    b.dab_type = DabType::Eraser;
    b.dab_flags = DabFlag::SaveRestoreMouseParams; // a mouse presses fully, whatever it does with the last brush
    b.pen_type = PenMethod::WetRemoveDensity;
    b.liquid_ink_type = LiquidInkType::Erase;
    SetRadius(b, 15);
    b.min_radius_fraction = 0.5f;
    b.feature_size = 2.5f; // in liquid ink wider ones leave stripes
    b.profile = DabProfile::Rounded;
    b.opacity = 1;
    b.behavior_flags = BehaviorFlag::FullEdge;
    b.wet = true;
    b.volume = 1.2f;
    b.advance = 0.1f;
    b.min_advance = 1.1f;
    b.mouse_pressure = b.mouse_wheel = 1;
    // Every input is switched off here first, then opacity alone is given to the pressure.
    // DefaultDensity relies on this and adds only the radius for dodge.
    for (int8_t* animator :
         {&b.radius_animator, &b.angle_animator, &b.feature_size_animator, &b.jitter_animator, &b.grain_animator,
          &b.bleed_animator, &b.resat_animator, &b.depth_animator, &b.volume_animator})
        *animator = Animator::None;
    b.opacity_animator = Animator::Pressure;
    return b;
}

BrushDefinition DefaultStamp() {
    BrushDefinition b;
    b.pen_type = PenMethod::CloneOpacity;
    b.radius = 25;
    b.min_radius_fraction = 1;
    b.radius_log = 1.05f;
    b.spread = 0.7f;
    b.feature_size = b.min_feature_size = 1;
    b.profile = DabProfile::Trapezoid;
    b.opacity = 1;
    b.grain = 0.35f;
    b.advance = 0.15f;
    b.min_advance = 1;
    b.behavior_flags = BehaviorFlag::FullEdge;
    return b;
}

// Dodge and burn differ in what they do to the density, and in how the pressure acts.
BrushDefinition DefaultDensity(bool dodge) {
    // Taken from the eraser for its animators and mouse settings. The lines below must then undo
    // what makes it an eraser: the dab type, the pen type, the liquid ink type and the wetness.
    BrushDefinition b = DefaultEraser();
    b.dab_type = DabType::Circular;
    b.dab_flags = DabFlag::NewFormat;
    if (dodge) b.dab_flags |= DabFlag::SaveRestoreDamping | DabFlag::SaveRestoreMouseParams;
    b.pen_type = dodge ? PenMethod::RemoveDensity : PenMethod::IncreaseDensity;
    b.liquid_ink_type = 0;
    b.behavior_flags = BehaviorFlag::Grain;
    SetRadius(b, 44.96f);
    // Dodge varies its radius with the pressure, down to 0.356 of 44.96, about 16. Burn has the
    // fraction 1 and no animator, so its size stays the same.
    b.min_radius_fraction = dodge ? 0.356f : 1;
    b.radius_animator = dodge ? Animator::Pressure : Animator::None;
    b.base_angle = 24.9f;
    b.spread = 0.7f;
    b.feature_size = b.min_feature_size = 1;
    b.factor = 0.25f;
    b.rand_rad = 0.5f;
    b.speckle_scale = 5;
    b.random_size = 0.3f;
    b.bristle_random_size = 0.7f;
    b.opacity = 0.033f;
    b.grain = b.smoothing = b.plow = 1;
    b.wet = false;
    b.diffuse_accurate = true;
    b.smoothness = 1.42f;
    b.min_volume = 1;
    b.random_volume = 0.3f;
    b.bristle_random_volume = 0.6f;
    b.wetness = 38;
    b.dry_rate = 0.03f;
    b.evaporation_threshold = 0.53f;
    b.diffusion_amount = 0.87f;
    b.diffuse_direction = 270;
    b.advance = 0.499f;
    b.min_advance = 1;
    b.flow = 400;
    b.damping = 0.5f;
    b.ncubicintermediates = 3;
    b.njitter = 10;
    return b;
}

// Numbers 1 and 2 give the stamp, 3 and 4 the eraser, and the rest dodge or burn: 6 fails both
// comparisons and isn't Dodge, so it ends in DefaultDensity(false).
BrushDefinition DefaultOf(int16_t toolBrush) {
    BrushDefinition b = toolBrush <= ToolBrush::SoftStamp    ? DefaultStamp()
                        : toolBrush <= ToolBrush::SoftEraser ? DefaultEraser()
                                                             : DefaultDensity(toolBrush == ToolBrush::Dodge);
    // The stamp starts out as a trapezoid and the eraser rounded, so just the soft stamp and the
    // hard eraser need another profile.
    if (toolBrush == ToolBrush::SoftStamp) b.profile = DabProfile::Rounded;
    if (toolBrush == ToolBrush::HardEraser) b.profile = DabProfile::Trapezoid;
    b.thinness = b.depth = b.resat = 1;
    b.oil_profile = DabProfile::SoftRound;
    b.bristle_fraction = b.is_eraser() ? 1 : 0.42f; // thinner hairs leave gaps where it first touches liquid ink
    b.z_drawing_type = DepthDrawingType::Pen;
    b.z_drawing_mask = DepthDrawingMask::DrawColor;
    b.color_variability_type = ColorVariability::Rgb;
    return b;
}

// As it will be read from the settings, to the last bit: a script then repeats also the tool's first strokes.
BrushDefinition StoredDefaultOf(int16_t toolBrush) {
    BrushDefinition brush = DefaultOf(toolBrush);
    std::stringstream text;
    brush.save_to_XML(text, false);
    // A string stream keeps its reading and writing positions apart, so reading starts at the
    // beginning of the text without a seek.
    brush.open_from_XML(text, "");
    return brush;
}

// As the user has it, and as it was at first.
constexpr ResType kCurrent = 'SBBC', kDefault = 'SBBD';

// Looks in the current resource file alone, so the caller has to hold a ResourceHelper for the
// settings. False means that nothing is stored or that the text could not be read; callers then
// try the next source, which replaces the brush.
bool Read(ResType type, int16_t id, BrushDefinition& brush) {
    const Handle stored = Get1Resource(type, id);
    if (!stored) return false;
    // The text is copied by the size of the handle, as a resource has no terminating zero.
    std::istringstream text(std::string(*stored, static_cast<size_t>(GetHandleSize(stored))));
    return brush.open_from_XML(text, "");
}

// Converts an eraser whose opacity was meant for single dabs into one limited over the whole
// stroke. FullEdge also marks the work as done: SwitchIn comes here each time, and without the
// early return the opacity would be raised again and again.
void LimitEachStroke(BrushDefinition& b) {
    if (!b.is_eraser() || b.behavior_flags & BehaviorFlag::FullEdge) return;
    b.behavior_flags |= BehaviorFlag::FullEdge;
    b.dab_flags |= DabFlag::SaveRestoreMouseParams;
    b.opacity = eraser_opacity_from_dabs(b.opacity);
}

// Loads a brush when the tool comes and saves it when the tool goes. Derived classes name the
// brush through ToolBrushId and extend SwitchIn and SwitchOut, which are virtual, so BeginTool,
// EndTool and ResetTool here also run their additions.
class SubstitutedBrushTool : public CBrushTool {
public:
    void BeginTool(int16_t) override { SwitchIn(); }
    void EndTool(int16_t next) override {
        CBrushTool::EndTool(next);
        SwitchOut();
    }
    // SwitchOut comes first, since it saves the brush as it stands and would otherwise overwrite
    // the default. The default must then be saved as the current brush, because SwitchIn reads
    // that one first and would bring back the user's changes.
    void ResetTool() override {
        SwitchOut();
        const int16_t brushId = ToolBrushId();
        {
            const ResourceHelper settings(SettingsFile());
            if (!Read(kDefault, brushId, brush)) brush = StoredDefaultOf(brushId);
        }
        Save(brushId);
        SwitchIn();
    }
    bool IsSubstitutedBrushTool() const override { return true; }

protected:
    // The answer may change while the tool is in use, as the edge settings and the option key do
    // for stamp and eraser.
    virtual int16_t ToolBrushId() const = 0;

    // The property bar shows the tool's brush; strokes bring it into force.
    virtual void SwitchIn() {
        constexpr int16_t kVersion = 8;
        // Remembered because SwitchOut must save under the number that was loaded. When an edge
        // setting changes, the listener is called with the new value already in place, and
        // ToolBrushId would name the other brush.
        taken = ToolBrushId();
        {
            const ResourceHelper settings(SettingsFile());
            // The user's brush goes before the stored default, and the built-in one is the last
            // resort. A text that fails to parse counts as missing.
            if (!Read(kCurrent, taken, brush) && !Read(kDefault, taken, brush)) brush = StoredDefaultOf(taken);
        }
        LimitEachStroke(brush);
        if (brush.version_number == 0) brush.version_number = kVersion;
        BrushSubstitution& brushes = BrushSubstitution::instance();
        // The address of the member is handed over, so this object has to outlive the
        // substitution; SwitchOut ends it.
        brushes.setSubstitution(&brush);
        // The substitution is in force just while the property bar is updated, so that the bar
        // reads the tool's brush; the main brush is back before this returns.
        brushes.switchToSubstitution();
        UpdateBrushPropBar();
        brushes.switchToMain();
    }
    virtual void SwitchOut() {
        BrushSubstitution::instance().stopSubstitution();
        Save(taken);
        UpdateBrushPropBar();
    }

private:
    // Replaces the stored brush by removing the old resource and adding a new one under the same
    // type and number. The text is complete before the file is touched.
    void Save(int16_t brushId) {
        std::ostringstream text;
        brush.save_to_XML(text, false);
        const ResourceHelper settings(SettingsFile());
        if (const Handle old = Get1Resource(kCurrent, brushId)) {
            // Removing a resource takes it out of the file's map but leaves its memory to the
            // caller, so the handle still has to be disposed of.
            RemoveResource(old);
            DisposeHandle(old);
        }
        const std::string bytes = text.str();
        Handle stored = nullptr;
        if (PtrToHand(bytes.data(), &stored, static_cast<int32_t>(bytes.size())) != noErr) return;
        // From here on the handle belongs to the resource file. It's written before it is
        // released, and released instead of disposed of, so the map never points at freed memory.
        AddResource(stored, kCurrent, brushId, PStr(""));
        WriteResource(stored);
        ReleaseResource(stored);
        UpdateResFile(CurResFile());
    }

    BrushDefinition brush;
    int16_t taken = 0; // the brush is this one
};

// The id is assigned by CreateTool after construction, so ToolBrushId gives the right answer only
// from BeginTool on, not in a constructor.
class DensityTool : public SubstitutedBrushTool {
    int16_t ToolBrushId() const override { return id == ToolNumber::Dodge ? ToolBrush::Dodge : ToolBrush::Burn; }
};

// Adds the clone source to the brush. SwitchIn and SwitchOut both clear the clone points, so
// whoever wants to keep the source calls KeepSource before them and GoOnWithSource after them.
class RubberStampTool : public SubstitutedBrushTool, Framework::IDataListener {
public:
    RubberStampTool() { stamp_is_hard.registerForChangeNotifications(this, false); }

    // The hand takes its place for as long as the space bar is held: it then goes on with its source.
    void EndTool(int16_t next) override {
        // Must come before the base class, whose EndTool reaches SwitchOut and with it
        // ForgetSource.
        KeepSource();
        SubstitutedBrushTool::EndTool(next);
        set_clone_type(bdef.clone_type, true, true); // a cloner may have more points than the stamp
    }
    void BeginTool(int16_t previous) override {
        SubstitutedBrushTool::BeginTool(previous);
        GoOnWithSource();
    }

private:
    struct Source {
        Point from, to;
        bool is_placed; // on the picture, by a stroke
    };

    // Keeps a source only when there is exactly one point and room for just one. The old value is
    // cleared first, so a source that has since gone can't come back.
    void KeepSource() {
        source.reset();
        if (clone_max == 1 && clone_cnt == 1)
            source = Source{.from = {.v = clone_org_v[0], .h = clone_org_h[0]},
                            .to = {.v = clone_dest_v[0], .h = clone_dest_h[0]},
                            .is_placed = !clone_awaiting};
    }
    void GoOnWithSource() {
        if (!source) return;
        const RecordingPause pause; // in a script it has never been away
        BrushSubstitution::instance().switchToSubstitution();
        add_clone_src_cp(source->from);
        // A source that was chosen but not yet used by a stroke has no place on the picture; it
        // comes back alone and goes on waiting for one.
        if (source->is_placed) add_clone_dest_cp(source->to);
        BrushSubstitution::instance().switchToMain();
    }

    int16_t ToolBrushId() const override {
        return stamp_is_hard.getValue() ? ToolBrush::HardStamp : ToolBrush::SoftStamp;
    }
    void SwitchIn() override {
        constexpr int16_t kStampControls = 13;
        ForgetSource();
        SubstitutedBrushTool::SwitchIn();
        // set_tool has already shown the stamp's controls with choice 0 from its table; this later
        // call corrects the choice to 1 for the soft stamp.
        show_tool_controls(kStampControls, stamp_is_hard.getValue() ? 0 : 1, 1);
    }
    void SwitchOut() override {
        SubstitutedBrushTool::SwitchOut();
        ForgetSource();
    }
    // Else the new source would go with the old place on the picture.
    static void ForgetSource() {
        reset_clone_cp();
        set_clone_src_cp_to_corners();
    }
    // Every living stamp listens, also one that is suspended. Only the current one swaps its
    // brush; a suspended one reads the setting when its next SwitchIn asks for the brush.
    void onSourceChanged(const Framework::IDataSource*) override {
        if (CToolSelector::GetCurrentTool() != this) return;
        {
            const RecordingPause pause; // the edge says it all
            KeepSource();
            SwitchOut();
            SwitchIn();
            GoOnWithSource();
        }
        // Outside the block, so that the pause has ended and this one command is recorded.
        rec_hard_mode(id);
    }

    std::optional<Source> source; // while another tool is in its place
};

// The option key exchanges the hard and the soft eraser for as long as it is held.
class EraserTool : public SubstitutedBrushTool, Framework::IDataListener {
public:
    EraserTool() { eraser_is_hard.registerForChangeNotifications(this, false); }

    void EndTool(int16_t next) override {
        SubstitutedBrushTool::EndTool(next);
        // The flag belongs to the file and not to the tool, so without this the next eraser would
        // start out exchanged.
        inverted = false;
    }
    void OnMouseDown(const DocEvent& e) override { CBrushTool::OnMouseDown(TakeOption(e)); }
    void OnTrackCursor(const DocEvent& e) override { CBrushTool::OnTrackCursor(TakeOption(e)); }

private:
    int16_t ToolBrushId() const override { return erases_hard() ? ToolBrush::HardEraser : ToolBrush::SoftEraser; }
    void SwitchIn() override {
        constexpr int16_t kEraserControls = 15;
        SubstitutedBrushTool::SwitchIn();
        show_tool_controls(kEraserControls, ToolBrushId() == ToolBrush::HardEraser ? 0 : 1);
    }
    // Swaps the brush when the state of the key differs from the last event, and returns the event
    // without modifiers so that CBrushTool doesn't act on the option key. The key has to be held
    // alone: option with shift leaves the set edge.
    DocEvent TakeOption(const DocEvent& e) {
        const bool option = (e.modifiers & kToolModifiers) == optionKey;
        // This runs on each movement of the cursor; the test keeps the settings file from being
        // written every time.
        if (option != inverted) {
            // The old brush is saved and its outline erased before the other one, which may have
            // another size, is loaded.
            SwitchOut();
            inverted = option;
            EraseGhost(UmbrEditArea::GetCurrent(), false);
            SwitchIn();
        }
        DocEvent plain = e;
        if (option) plain.modifiers = 0;
        return plain;
    }
    void onSourceChanged(const Framework::IDataSource*) override {
        if (CToolSelector::GetCurrentTool() != this) return;
        SwitchOut();
        // The chosen edge takes effect as it is, even with the key held; the next mouse event with
        // the key still down exchanges it again.
        inverted = false;
        SwitchIn();
        rec_hard_mode(id);
    }
};

// --- The cloner

std::string category_before_cloner; // empty while the tool has not changed it
bool changing_category = false;

void GoToCategory(const std::string& key) {
    changing_category = true;
    goto_brush_by_key(key);
    changing_category = false;
}

class ClonerTool : public CBrushTool {
public:
    void BeginTool(int16_t) override {
        // After a moment with another tool the category is already remembered. Storing it again
        // would put the cloners' own category in its place, and there would be no way back.
        if (!category_before_cloner.empty()) return;
        category_before_cloner = CurrentBrushSelection::getCategoryKey();
        GoToCategory(key_of(StandardBrush::cloners));
    }
};

} // namespace
} // namespace Tessary::Umbrane::Tools

using namespace Tessary::Umbrane::Tools;

// The memory is emptied in any case, so the next BeginTool starts afresh. The way back is taken
// only from the cloners; a category the user has chosen since then stays.
void leave_cloner_category() {
    const std::string before = std::exchange(category_before_cloner, {});
    if (!before.empty() && CurrentBrushSelection::getCategoryKey() == key_of(StandardBrush::cloners))
        GoToCategory(before);
}

// True during the jump made by GoToCategory, when the key may still be the old one, and afterwards
// for as long as the cloners stay chosen.
bool cloner_keeps_tool() {
    return changing_category || (!category_before_cloner.empty() &&
                                 CurrentBrushSelection::getCategoryKey() == key_of(StandardBrush::cloners));
}

// An opacity of 0.15 for each dab becomes 0.5 for the stroke; from 0.3 on the result is capped at
// 1.
float eraser_opacity_from_dabs(float opacity) { return std::min(1.0f, opacity / 0.3f); }

void SetHardMode(int16_t tool, bool hard) {
    if (tool == ToolNumber::Eraser) eraser_is_hard.setValue(hard);
    if (tool == ToolNumber::RubberStamp) stamp_is_hard.setValue(hard);
}

// The eraser comes first and the stamp second, as set_hard_modes expects. These are the settings
// themselves, without the option key.
std::pair<bool, bool> hard_modes() { return {eraser_is_hard.getValue(), stamp_is_hard.getValue()}; }
void set_hard_modes(const std::pair<bool, bool>& modes) {
    SetHardMode(ToolNumber::Eraser, modes.first);
    SetHardMode(ToolNumber::RubberStamp, modes.second);
}

// For the eraser the edge in force is recorded, with the option key counted in: a soft setting
// with the key held is recorded as hard.
void rec_hard_mode(int16_t tool) {
    if (tool == ToolNumber::Eraser) rec_subtool(tool, erases_hard());
    if (tool == ToolNumber::RubberStamp) rec_subtool(tool, stamp_is_hard.getValue());
}

std::unique_ptr<CTool> MakeSubstitutedBrushTool(int16_t id) {
    switch (id) {
    case ToolNumber::Eraser:
        return std::make_unique<EraserTool>();
    case ToolNumber::RubberStamp:
        return std::make_unique<RubberStampTool>();
    case ToolNumber::Cloner:
        return std::make_unique<ClonerTool>();
    default:
        return std::make_unique<DensityTool>();
    }
}
