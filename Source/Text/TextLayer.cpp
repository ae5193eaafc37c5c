/*
 * Keeps a text's characters, look and curve in agreement with the bounds of its layer. Changes of
 * parameters, resolution or curve end in TotalUpdate, which brings the curve and the placement of
 * the letters up to date and then measures the bounds; changed characters need just the measuring.
 * New bounds also reach the thumbnails and an enclosing group of the active document, while
 * redrawing is left to the caller. The functions for layers copy a text's parameters, alter the
 * copy and hand it back through SetParameters, so that its checks and rounding apply.
 */
#include "Source/Text/TextLayer.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/Combine/CombineSetup.h"
#include "Source/Colour/ColourState.h"
#include "Source/Core/FilledText.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Thumbnails.h"
#include "Source/DocumentView/Display/CanvasDisplay.h"
#include "Source/Text/TextPanel.h"
#include "Source/Text/TextPlacement.h"
#include "Source/Text/TextTool.h"
#include "Source/Text/TextUndo.h"

namespace {

constexpr int16_t kNewName = 635, kNameFormat = 636;
constexpr size_t kLongestName = 31;
constexpr float kLargest = 30000;

bool IsSound(const TStandardProperties& part) {
    return is_within(part.opacity, kLargest) && is_within(part.blur, kLargest) && is_within(part.direction, kLargest);
}

// Numbers out of range make SetParameters refuse the whole set, whereas unknown codes for
// justification, shadow or curve don't count here and are mended afterwards.
bool IsSound(const text_parameters& p) {
    for (const float value : {p.point_size, p.ratio, p.angle, p.slant, p.tracking, p.leading, p.text_offset})
        if (!is_within(value, kLargest)) return false;
    return is_place(p.centre) && is_place(p.shadow_offset) && IsSound(p.body) && IsSound(p.shadow);
}

// Codes beyond the known ones act as the last of them.
void KeepKnown(int32_t& code, int32_t last) { code = code < 0 || code > last ? last : code; }

std::string OnOneLine(const CText& text) {
    std::string line = text.GetText();
    std::ranges::replace(line, kCarriageReturn, ' ');
    return line;
}

} // namespace

text_cruiser::~text_cruiser() {
    // Called first, while the layer still has its text.
    forget_text(this);
    delete text;
}

void text_cruiser::Render(const DTAffine2D& view, uint32_t* pixels, int32_t rows, int32_t columns, const Rect* rect) {
    if (text) text->Render(view, pixels, rows, columns, rect);
}

void text_cruiser::RenderOpaque(const DTAffine2D& view, uint32_t* pixels, int32_t rows, int32_t columns,
                                const Rect* rect) {
    if (text) text->RenderOpaque(view, pixels, rows, columns, rect);
}

bool text_cruiser::LetsThrough() const {
    const auto mixes = [](const TStandardProperties& part) {
        return part.opacity < 1 || (part.method != kCombineDefault && part.method != kCombineNormal);
    };
    // The shadow's opacity and method matter just when the text has a shadow. Without a text
    // nothing lets through.
    return text && (mixes(text->Parameters().body) ||
                    (text->GetShadowMethod() != kNoShadow && mixes(text->Parameters().shadow)));
}

// The placement is made from fParameters and fCurveTransform, so these two must stay declared
// before fPlacement in the class; members are built in that order.
CText::CText(text_cruiser* layer, float resolution)
    : fLayer(layer), fResolution(resolution),
      fPlacement(std::make_unique<CTextPlacement>(fParameters, fCurveTransform)) {}

// Defined here because the header merely declares CTextPlacement, and unique_ptr needs the whole
// type to delete it.
CText::~CText() = default;

bool CText::Empty() const { return fPlacement->Count() == 0; }

std::string CText::GetText() const { return fPlacement->GetText(); }

// Replaces everything without a step of undo, a recording or a redraw, and cuts off what exceeds
// the longest text.
void CText::ChangeText(std::string_view text) {
    fPlacement->Replace({0, fPlacement->Count()}, text.substr(0, kLongestText));
    UpdateFloaterBounds();
}

bool CText::SetParameters(const text_parameters& wanted) {
    if (!IsSound(wanted)) return false;
    fParameters = wanted;
    fParameters.centre = {std::round(wanted.centre.x), std::round(wanted.centre.y)};
    KeepKnown(fParameters.justification, kJustifyRight);
    KeepKnown(fParameters.shadow_method, kInsideShadow);
    KeepKnown(fParameters.curve_mode, kBentOnCurve);
    for (TStandardProperties* part : {&fParameters.body, &fParameters.shadow}) {
        part->colour &= 0xFFFFFF;
        part->opacity = std::clamp(part->opacity, 0.f, 1.f);
        // A negative blur counts by its size, and colours keep their lower 24 bits. Such values
        // are mended rather than refused.
        part->blur = std::abs(part->blur);
    }
    TotalUpdate();
    return true;
}

void CText::SetResolution(float pixels_per_inch) {
    // The point size stays, so the text changes its size in pixels; keep_text_size makes up for
    // that.
    fResolution = pixels_per_inch;
    TotalUpdate();
}

// A resolution of 72.27 gives 2.05 / 3, about 0.683 pixels for a point, and twice the resolution
// gives twice as many.
float CText::PixelsPerPoint() const { return fResolution / 72.27f * 2.05f / 3; }

void CText::SetCurve(const DTCurve& curve, Vector2D centre) {
    if (!curve.IsSound()) return;
    fCurveTransform.SetCurve(curve);
    text_parameters moved = fParameters;
    moved.centre = centre;
    // The curve's own text position is copied into the parameters, so that the two agree.
    moved.text_offset = curve.fTextPos;
    // SetParameters updates everything when it accepts. If it refuses, the curve has been replaced
    // all the same, and the update is still due.
    if (!SetParameters(moved)) TotalUpdate();
}

std::optional<DTCurve> CText::FittingCurve(float length_before) const {
    const float length = fPlacement->LineLength();
    if (fParameters.curve_mode == kNoCurve || length == length_before) return {};
    DTCurve curve = GetCurve();
    // A text that became shorter starts from the pieces of a default curve before fitting,
    // provided its curve is still as it was made.
    if (length < length_before && curve.IsAsMade()) curve.fBeziers = DTCurve().fBeziers;
    curve.Fit(length, fParameters.centre.y - GetPixelSize());
    if (curve.fBeziers == GetCurve().fBeziers) return {};
    return curve;
}

void CText::TakeFittingCurve(const DTCurve& fitting) {
    const float offset = fParameters.text_offset;
    // The centre makes up for the difference between the two curves at the text's offset: if the
    // way there grows from 50 to 80 in x, the centre moves 30 to the left.
    SetCurve(fitting, fParameters.centre + GetCurve().WayTo(offset) - fitting.WayTo(offset));
}

void CText::TotalUpdate() {
    // The order matters: the curve follows the parameters, the letters are placed, and the bounds
    // are measured from the placed letters.
    fCurveTransform.Follow(fParameters);
    fPlacement->UpdateProperties(translate_font_name(fParameters.font), letter_form(fParameters, GetPixelSize() / 12));
    UpdateFloaterBounds();
}

void CText::UpdateFloaterBounds() {
    // The width of a rectangle has 16 bits too.
    constexpr Rect kReach{-8000, -8000, 24000, 24000};
    DTBounds bounds = fPlacement->GetDisplayBounds();
    bounds.Inset(-1, -1);
    const Rect covered = bounds.PixelRect();
    // From -8000 to 24000 is a width of 32000, still below the 32767 that 16 bits can hold.
    SectRect(&covered, &kReach, &fLayer->bounds);
    fLayer->offset_h = fLayer->bounds.left;
    fLayer->offset_v = fLayer->bounds.top;
    fLayer->SetCacheDirty(true);
    canvas* doc = canvas::main_buffer;
    // Without an active document the layer has its new bounds, and there are no thumbnails or
    // groups to tell.
    if (!doc) return;
    if (doc->thumbnails) {
        doc->thumbnails->Dirty(static_cast<cruiser*>(fLayer));
        doc->thumbnails->DirtyCombined();
    }
    cruiser* outer = real_find_enclosing_group(doc, fLayer);
    // The group's rectangle depends on its members, so it is computed after the layer's bounds are
    // set.
    if (outer && outer->kind == CruiserKind::Group) compute_group_rect(static_cast<cruiser_group*>(outer));
}

void CText::RedrawFloater() const { RedrawChange(fLayer->bounds, false); }

void CText::RedrawChange(const Rect& before, bool at_once) const {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    Rect both;
    UnionRect(&before, &fLayer->bounds, &both);
    // The negative inset widens the area by the margin, so that box and handles drawn outside the
    // bounds are renewed with the text.
    InsetRect(&both, -text_marks_margin(*doc), -text_marks_margin(*doc));
    if (at_once) draw_picture(doc, &both, nullptr);
    inval_picture_rect(doc, &both);
}

int16_t text_marks_margin(const canvas& doc) {
    constexpr int kScreenPixels = 8;
    // The 8 screen pixels are converted to the picture's, plus 1 for the fraction cut off: 9 at
    // full size, 17 at half. The lower limit of 2048 stops at 1/32, where the margin is 257; it
    // also keeps a scale of 0 from dividing.
    return static_cast<int16_t>(
        kScreenPixels * kFixedOne / std::max(doc.transforms.picture_to_window.GetScale(), 2048) + 1);
}

text_cruiser* new_text(const Fixed* where, const canvas* doc) {
    auto* item = new text_cruiser;
    GetIndString(item->name, kMessageList, kNewName);
    item->text = new CText(item, doc->resolution);
    text_parameters first;
    first.centre = {std::clamp(FromFixed(where).x, -kLargest, kLargest),
                    std::clamp(FromFixed(where).y, -kLargest, kLargest)};
    first.set_font(text_panel_settings().font);
    first.point_size = text_panel_settings().point_size;
    first.body.colour = fore_rgb_color;
    item->text->SetParameters(first);
    return item;
}

text_cruiser* copytext(const text_cruiser* item) {
    auto* copy = new text_cruiser(*item);
    copy->CleanLMAttr();
    // The pointer copied from the source is overwritten, not deleted, for that text still belongs
    // to the source. Until this line, destroying the copy would delete it.
    copy->text = new CText(copy, canvas::main_buffer ? canvas::main_buffer->resolution : item->text->GetResolution());
    copy->text->UnpackData(item->text->PackData(), false);
    text_parameters as_high = copy->text->Parameters(); // in pixels, like all that comes with it from another picture
    // From a resolution of 144 to one of 72, a size of 24 becomes 48, as each point now yields
    // half as many pixels.
    as_high.point_size *= item->text->GetResolution() / copy->text->GetResolution();
    copy->text->SetParameters(as_high);
    return copy;
}

void update_text_layer_name(text_cruiser* item) {
    if (item->text->Empty()) return GetIndString(item->name, kMessageList, kNewName);
    const std::string name = IndexedString(kMessageList, kNameFormat);
    // A format of 8 characters leaves 31 + 2 - 8 = 25 for the text; the 2 stands for the
    // placeholder that the text replaces.
    const std::string text = OnOneLine(*item->text).substr(0, kLongestName + 2 - name.size());
    SetPascal(item->name, filled_text(name, {text}), kLongestName);
}

void name_after_text(const CText& text, cruiser* made) { SetPascal(made->name, OnOneLine(text), kLongestName); }

void translate_text(text_cruiser* item, const Fixed* offset) {
    text_parameters moved = item->text->Parameters();
    // SetParameters rounds the moved centre to whole pixels.
    moved.centre += FromFixed(offset);
    item->text->SetParameters(moved);
}

void keep_text_size(text_cruiser* item) {
    CText& text = *item->text;
    const float now = canvas::main_buffer->resolution, before = text.GetResolution();
    if (now == before) return;
    add_undo_text_parameters(item);
    text_parameters same = text.Parameters();
    // Going from 300 to 150 pixels per inch turns 12 points into 24. The new size is worked out
    // before SetResolution replaces the old resolution, and set after it.
    same.point_size *= before / now;
    text.SetResolution(now);
    text.SetParameters(same);
    if (item->selected) update_text_state(item);
}

void move_text_shadow(text_cruiser* item, Fixed dx, Fixed dy) {
    const Fixed step[] = {dx, dy};
    text_parameters moved = item->text->Parameters();
    // Unlike the centre, the shadow's offset keeps its fractions, so small steps add up.
    moved.shadow_offset += FromFixed(step);
    item->text->SetParameters(moved);
}
