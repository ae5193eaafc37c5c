// The commands that transform layers freely or by numbers.
#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "Source/CanvasOps/Distort.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/OutlineDialog.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/CanvasOps/Reshaping.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/FormDialog.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Scripting/Vocabulary.h"

namespace {

// Turns a percentage into a Fixed factor: 100 gives kFixedOne, 50 half of it.
Fixed share_of(double percent) { return RoundHalfUp(percent / 100 * kFixedOne); }

// Number fields whose outline follows them over the document. Behind them stands a check box "Smooth".
class NumbersWithOutline : public OutlineDialog {
public:
    // Toggled by the check box in OnEvent and read by the caller after the dialog has run. A
    // derived dialog that wants another start must set it before Begin, which puts it into the
    // check box.
    bool smooth = true;

protected:
    // Value points at a member of the derived dialog, so what is typed lands there directly and
    // needs no copying back.
    struct Field {
        double* value;
        double least, most;
    };
    NumbersWithOutline(int16_t id, UmbrEditArea& area) : OutlineDialog(id, area), arrows_(Dialog()) {}

    // The derived constructor calls this last, when its own members hold their starting values:
    // ShowOutline is virtual and reads them at once. Without a dialog the fields are kept but
    // nothing is shown.
    void Begin(std::vector<Field> fields) {
        fields_ = std::move(fields);
        if (!Dialog()) return;
        for (size_t i = 0; i < fields_.size(); ++i)
            arrows_.TrapUpDownArrow(ItemOf(i), fields_[i].least, fields_[i].most, 1.0);
        SetControlValue(ItemOf(fields_.size()), smooth);
        ShowFields();
        SelectField(0);
        ShowOutline();
    }
    void SelectField(size_t field) { SelectDialogItemText(Dialog(), ItemOf(field), 0, INT16_MAX); }
    void ShowFields(size_t first = 0) {
        for (size_t i = first; i < fields_.size(); ++i)
            PutDouble(ItemOf(i), *fields_[i].value);
    }
    // Called after each value taken from a field, also when it is the same as before, and may
    // itself change values that were not typed.
    virtual void ShowOutline() = 0;

private:
    // Fields take the dialog items from 3 on without a gap, and the check box comes right after
    // the last: with six fields they are 3 to 8 and the box is 9.
    static constexpr int16_t kFirstField = 3;
    static int16_t ItemOf(size_t field) { return static_cast<int16_t>(kFirstField + field); }

    DialogChoice OnEvent(int16_t item, const EventRecord& event) override {
        // Items 1 and 2 give a negative difference, which becomes a huge size_t and so leaves by
        // the test against the number of fields below.
        const auto hit = static_cast<size_t>(item - kFirstField);
        if (hit == fields_.size()) SetControlValue(item, smooth = !smooth);
        if (hit >= fields_.size()) return DialogChoice::None;
        arrows_.HandleEvent(item, event);
        double typed = 0;
        // While a number is half typed or out of range, value and outline stay as they were; OnOk
        // is where it is insisted on.
        if (!TypedNumber(item, fields_[hit].least, fields_[hit].most, &typed)) return DialogChoice::None;
        Take(fields_[hit], typed);
        ShowOutline();
        return DialogChoice::None;
    }
    // Reads each field once more, since the last text typed may never have been taken. The first
    // field that fails ends it with false, and those before it have been taken by then.
    bool OnOk() override {
        for (size_t i = 0; i < fields_.size(); ++i) {
            double typed = 0;
            if (!GetDoubleIText(GetHandle(ItemOf(i)), &typed, fields_[i].least, fields_[i].most, true)) return false;
            Take(fields_[i], typed);
        }
        return true;
    }
    // Fields show one decimal; a value that nobody has changed keeps all of its own.
    static void Take(const Field& field, double typed) {
        // A value and its text with one decimal differ by up to 0.05, and the rest allows for
        // rounding. A width of 33.333 is shown as 33.3, which is 0.033 off and leaves it alone; a
        // typed 33.4 is 0.067 off and replaces it.
        if (std::abs(typed - *field.value) > 0.051) *field.value = typed;
    }

    EditControlHelper arrows_;
    std::vector<Field> fields_;
};

constexpr double kFarthest = 32000;

class DistortDialog : public NumbersWithOutline {
public:
    DistortDialog(UmbrEditArea& area, const Rect& r) : NumbersWithOutline(1313, area) {
        const double left = r.left, top = r.top, right = r.right, bottom = r.bottom;
        // Clockwise from the top left. Each corner gives two fields, x before y, so corner n has
        // the fields 2n and 2n + 1; Drag counts on that.
        corners = {Place{left, top}, {right, top}, {right, bottom}, {left, bottom}};
        std::vector<Field> fields;
        for (Place& corner : corners)
            for (double* value : {&corner.x, &corner.y})
                fields.push_back({value, -kFarthest, kFarthest});
        Begin(std::move(fields));
    }
    quad corners;

private:
    void ShowOutline() override { Show({corners.begin(), corners.end()}); }
    void Drag(int handle, Place start) override {
        Place& corner = corners[static_cast<size_t>(handle)];
        // Each position is reckoned from the corner as it was at the press, so that the steps of a
        // drag don't add up their errors, and the corner keeps its distance from the pointer.
        const Place before = corner;
        Follow([&](Place at) {
            corner = {before.x + at.x - start.x, before.y + at.y - start.y};
            ShowOutline();
        });
        // The numbers are brought up to date after the drag, and the x of the dragged corner is
        // selected: handle 2 selects field 4.
        ShowFields();
        SelectField(2 * static_cast<size_t>(handle));
    }
};

class TransformDialog : public NumbersWithOutline {
public:
    // Needs a reference layer that has a source. The values are taken apart from the transform it
    // has now, so that an untouched dialog starts from the present state.
    TransformDialog(UmbrEditArea& area, const layer& item)
        : NumbersWithOutline(1312, area), now_(item.ref_transform), source_(reference_source(&item)->bounds),
          values_(plain_form(now_)),
          shown_(values_), corner_{now_.dest_x / double{kFixedOne}, now_.dest_y / double{kFixedOne}} {
        constexpr double kSteepest = 89, kLargest = 1000;
        // A mirrored layer has a negative height and may go from -1000 to -1, another from 1 to
        // 1000. Neither can reach zero, where the layer would have no area, nor change its sign
        // here.
        const bool mirrored = values_.height < 0;
        smooth = item.ref_interpolation != 0;
        // The corner must stay in the fields 4 and 5, as ShowOutline writes these anew when it
        // moves the corner.
        Begin({{&values_.width, 1, kLargest},
               {&values_.height, mirrored ? -kLargest : 1, mirrored ? -1 : kLargest},
               {&values_.slant, -kSteepest, kSteepest},
               {&values_.angle, -360, 360},
               {&corner_.x, -kFarthest, kFarthest},
               {&corner_.y, -kFarthest, kFarthest}});
    }
    ref_trans Answer() const {
        const standard_xform matrix{share_of(values_.width), share_of(values_.height), radians_of(values_.angle),
                                    radians_of(values_.slant)};
        // Starts from the transform at the opening for what the dialog doesn't ask, such as the
        // source point. The destination is written after the matrix and comes from the corner
        // fields.
        ref_trans t = now_;
        standard_xform_to_transform(&matrix, &t);
        t.dest_x = RoundHalfUp(corner_.x * kFixedOne);
        t.dest_y = RoundHalfUp(corner_.y * kFixedOne);
        return t;
    }

private:
    void ShowOutline() override {
        std::vector<Place> corners = Corners();
        const Place middle{(corners[0].x + corners[2].x) / 2, (corners[0].y + corners[2].y) / 2};
        // Values as last shown mean that this is the first outline or that just the corner was
        // typed; then the middle is remembered. Otherwise the corner moves by as much as the
        // middle has strayed: if widening takes the middle from 100 to 150, the corner goes 50 to
        // the left. The remembered middle stays, so that rounding doesn't pile up over several
        // changes.
        if (std::exchange(shown_, values_) == values_) {
            middle_ = middle;
        } else { // it turns and grows about its middle
            corner_ = {Settled(corner_.x + middle_.x - middle.x, now_.dest_x),
                       Settled(corner_.y + middle_.y - middle.y, now_.dest_y)};
            ShowFields(4);
            corners = Corners();
        }
        Show(std::move(corners), false);
    }
    // Upright pixels stay whole: half of one is left towards where the corner began, so that it comes back there.
    double Settled(double corner, Fixed begun) const {
        constexpr double kHardly = 0.05;
        // Any quarter turn counts as upright, since the remainder is taken to the nearest multiple
        // of 90: 269.98 leaves -0.02.
        const bool upright = std::abs(values_.slant) < kHardly && std::abs(std::remainder(values_.angle, 90)) < kHardly;
        // With a start at 10, a corner at 12.5 becomes 12.45 and rounds to 12, and one at 7.5
        // becomes 7.55 and rounds to 8.
        return upright ? std::round(corner - std::copysign(kHardly, corner - begun / double{kFixedOne})) : corner;
    }
    // Clockwise from the top left, so that 0 and 2 are opposite each other and the middle lies
    // halfway between them, turned or not.
    std::vector<Place> Corners() const {
        const ref_trans t = Answer();
        std::vector<Place> corners;
        for (const auto& [x, y] : {std::pair{source_.left, source_.top},
                                   {source_.right, source_.top},
                                   {source_.right, source_.bottom},
                                   {source_.left, source_.bottom}}) {
            Fixed place[2] = {x * kFixedOne, y * kFixedOne};
            reference_to_instance(&t, place);
            corners.push_back({place[0] / double{kFixedOne}, place[1] / double{kFixedOne}});
        }
        return corners;
    }

    const ref_trans now_;
    const Rect source_;
    // The fields write into the first; the second holds what the last outline was made from, and
    // the difference tells ShowOutline whether the shape has changed.
    plain_transform values_, shown_;
    Place corner_, middle_{};
};

} // namespace

// The function given last makes the selected floater a reference layer and reports whether there
// is one now. The hint waits for the same condition, as without such a layer there is nothing to
// transform.
void CMDFreeTransform(const CMDParams&) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    const auto prepare = [doc] { return prepare_reshaping(*doc, false); };
    constexpr int16_t kHowToTransform = 381;
    reshape_by_hand(*doc, L"Free Transform", prepare, [] {
        floater_to_reference();
        return current_reference() != nullptr;
    });
    if (current_reference()) show_hint_once(kHowToTransform);
}
void CMDCommitTransform(const CMDParams&) { commit_current_reference(); }

void CMDSetTransform(const CMDParams&) {
    layer* item = current_reference();
    if (!item || !UmbrEditArea::GetCurrent()) return;
    ref_trans answer;
    bool smooth = false;
    {
        // The block ends the dialog before the layer is changed, so answer and check box are
        // copied out of it first.
        TransformDialog asking(*UmbrEditArea::GetCurrent(), *item);
        if (!asking.Run()) return;
        answer = asking.Answer();
        smooth = asking.smooth;
    }
    // Recorded when the layer has accepted the transform, and from the layer itself; a refused one
    // is reported and leaves no trace in the script.
    if (set_reference_transform(item, answer, item->ref_retain_mask, smooth, token_set_transform))
        rec_set_transform(*item);
    else
        stop_alert(kTooLargeMessage);
}

void CMDDistort(const CMDParams&) {
    if (!UmbrEditArea::GetCurrent()) return;
    reshape_after_dialog(*canvas::main_buffer, L"Distort", false, [] {
        quad corners;
        bool smooth = false;
        {
            // The corners begin as the upright rectangle around the selected floaters, and the
            // distortion is told by where these four are moved.
            DistortDialog asking(*UmbrEditArea::GetCurrent(), selected_floaters_rect());
            const quad as_it_was = asking.corners;
            if (!asking.Run() || asking.corners == as_it_was) return false; // computed anew, all would lose sharpness
            corners = asking.corners;
            smooth = asking.smooth;
        }
        return perform_distort(corners, smooth);
    });
    set_last_effect(CMDDistort);
}

void CMDSetDuplicateTransform(const CMDParams&) {
    constexpr int16_t kDialog = 1314;
    constexpr double kFar = 10000, kLargest = 1000;
    // Copies are edited, so a cancelled dialog leaves the transform for duplicates as it was.
    plain_transform values = plain_form(dup_transform);
    Place offset{dup_transform.dest_x / double{kFixedOne}, dup_transform.dest_y / double{kFixedOne}};
    FormDialog asking(kDialog);
    asking.AddNumber(3, offset.x, -kFar, kFar, 1);
    asking.AddNumber(4, offset.y, -kFar, kFar, 1);
    asking.AddNumber(5, values.width, 1, kLargest, 1);
    asking.AddNumber(6, values.height, 1, kLargest, 1);
    asking.AddNumber(7, values.slant, -89, 89, 1);
    asking.AddNumber(8, values.angle, -360, 360, 1);
    if (!asking.DoModal()) return;
    // The scales go over as Fixed factors but slant and angle in degrees, because
    // set_duplicate_transform makes radians of them itself.
    set_duplicate_transform(
        {offset.x, offset.y, share_of(values.width), share_of(values.height), values.slant, values.angle});
}
