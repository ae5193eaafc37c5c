// Gives the picture a lit relief.
#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Text.h"
#include "Source/Colour/ColourPicker.h"
#include "Source/Colour/ColourState.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Program/ChangedSettings.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Program/SettingsRecords.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/ToneEffects/EffectDialog.h"
#include "Source/ToneEffects/EffectSources.h"
#include "Source/ToneEffects/SurfaceRelief.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/WetMedia/LightSphere.h"

#include <numbers>

namespace {

// File-level because surface_rect is handed nothing but a pass: the dialog edits these in place,
// play overwrites them with a token's values, and the recorder reads them back.
surface_settings settings;
constexpr float kFirstExposure = std::numbers::sqrt2_v<float>; // where its slider starts
constexpr double kMostSoftness = 50;

// The effect's own light, kept from run to run.
emap_impasto& em() {
    // Built on first use. The higher exposure is balanced by dividing the first light's brightness
    // by as much, so their product stays what init_lightvec gave: a brightness of 1 becomes about
    // 0.707 under an exposure of 1.414.
    static emap_impasto light = [] {
        emap_impasto made;
        made.init_lightvec();
        made.exposure = kFirstExposure;
        made.lights[0].brightness /= kFirstExposure;
        return made;
    }();
    return light;
}

// What the dialog was left with comes back the next day, with its lights behind it. A channel belongs to its picture.
constexpr ResType kKept = 'SURF';
// Writing and reading walk this same list, so the order and width of the stored numbers agree: six
// 16-bit values, then soften. Adding or moving a field changes the record's layout, and kNumbers
// has to follow. The slope is left out, since a preview sets it to zero anyway.
template <class Settings, class Field>
void for_each_kept(Settings& s, Field field) {
    for (auto* value : {&s.source, &s.amount, &s.specular, &s.diffuse, &s.reflection, &s.inverted})
        field(*value);
    field(s.soften);
}

void keep_settings() {
    BigWriter data;
    surface_settings kept = settings;
    // Only the copy is changed: the record gets paper for a mask source, while the running session
    // goes on with its mask.
    if (kept.source > 2) kept.source = 1;
    for_each_kept(kept, [&]<class Number>(const Number& value) { data.Put<Number>(value); });
    data.Bytes(pack_emap_impasto(em()));
    WriteRecord(kKept, 0, data.Data());
}

void take_kept_settings() {
    static bool taken = false;
    // A second load would put the stored values over what the dialog or a token has set since.
    if (std::exchange(taken, true)) return;
    constexpr size_t kNumbers = 6 * sizeof(int16_t) + sizeof(Fixed);
    const std::vector<uint8_t> data = LoadRecord(kKept, 0, kNumbers + pack_emap_impasto(em()).size());
    // The numbers take 6 * 2 + 4 = 16 bytes and the packed light follows them. The light is
    // unpacked first, so if it is refused the numbers are not read either and settings keep their
    // defaults.
    if (data.empty() || !unpack_emap_impasto(em(), std::span(data).subspan(kNumbers))) return;
    BigReader in(data);
    for_each_kept(settings, [&]<class Number>(Number& value) { value = in.Get<Number>(); });
    settings.source = std::clamp<int16_t>(settings.source, 1, 2);
}

// A preview clears the slope so that it is measured from the source now chosen. Playback opens no
// dialog, so the slope its token gave stays in force.
bool surface_rect(const EffectPass& pass) {
    if (pass.preview) settings.slope = 0;
    return apply_surface(pass, settings, em());
}

// Joins settings, exposure and light count so that one table of offsets covers the token's head.
// The base lies first, which lets offsetof(S, ...) serve for the whole; it fills 24 bytes, putting
// exposure at 24 and count at 28. New members belong after count, or the two constants below must
// change.
struct token_head : surface_settings {
    float exposure = 1;
    int16_t count = 0;
};
using S = surface_settings;
constexpr size_t kExposureAt = sizeof(S), kCountAt = kExposureAt + sizeof(float);
constexpr token_field number(const char* keyword, size_t offset, double least, double most, int16_t label) {
    return {keyword, kFloatField, offset, least, most, {label, list_row::kSlider}, false, "%6.3f"};
}
constexpr token_field kHead[] = {
    {"using", kShortField, offsetof(S, source), 1, 255, {111, list_row::kPopup}},
    {"amount", kShortField, offsetof(S, amount), 0, 200, {303, list_row::kSlider}},
    {"picture", kShortField, offsetof(S, specular), 0, 4096, {304, list_row::kSlider}},
    {"shine", kShortField, offsetof(S, diffuse), 0, 4096, {305, list_row::kSlider}},
    {"zscale", kFloatField, offsetof(S, slope), 1, 0, {0, list_row::kNone}, false, "%8.5f"},
    number("exposure", kExposureAt, 0, 2, 306),
    {"nlights", kShortField, kCountAt, 1, CEmap::kLights, {0, list_row::kNone}},
    {"refl", kShortField, offsetof(S, reflection), 0, 4096, {317, list_row::kSlider}, true},
    {"soften", kFixedField, offsetof(S, soften), 0, kMostSoftness, {318}, true, "%4.1f"},
    {"inv", kShortField, offsetof(S, inverted), 0, 1, {319}, true}};
// An old token's head ends with nlights, the seventh entry of kHead. A field inserted before that
// would upset both this count and the stored layout.
constexpr size_t kOldHeadFields = 7;
constexpr token_field kLight[] = {number("brightness", offsetof(illuminant, brightness), -1, 2, 308),
                                  {"conc", kShortField, offsetof(illuminant, conc), 0, 255, {309, list_row::kSlider}},
                                  number("dir_x", offsetof(illuminant, x), -1, 1, 310),
                                  number("dir_y", offsetof(illuminant, y), -1, 1, 311),
                                  number("dir_z", offsetof(illuminant, z), -1, 1, 312),
                                  number("red", offsetof(illuminant, red), 0, 1, 313),
                                  number("green", offsetof(illuminant, green), 0, 1, 314),
                                  number("blue", offsetof(illuminant, blue), 0, 1, 315)};
constexpr listing_token kForm{token_new_apply_surface_texture, kHead, kLight, "light", "end_apply_surface_texture"};

void rec_new_apply_surface_texture() {
    // The count in the head tells a reader how many lights follow, so just the first light_count
    // are copied and the spare slots stay out of the token.
    const token_head head{settings, em().exposure, em().light_count};
    rec_listing(kForm, &head, std::vector(em().lights.begin(), em().lights.begin() + head.count));
}

// Edits settings and em() in place, so surface_rect previews them directly and RestoreOnCancel has
// to bring the earlier values back. A change to a light sets relight_, and Changed then recomputes
// the map before anything is drawn from it.
class SurfaceDialog : public EffectDialog {
public:
    explicit SurfaceDialog(const EffectPass& pass) : EffectDialog(33, pass, surface_rect) {
        if (!Dialog()) return;
        // Source 4 stands for mask 1, source 5 for mask 2. If the picture has no such mask, the
        // dialog starts with paper.
        if (settings.source > 2 && EffectSource::Mask(settings.source - 3).kind() == EffectSource::kNone)
            settings.source = 1;
        RestoreOnCancel(settings);
        RestoreOnCancel(em());
        AddSourcePopup(5, 55, settings.source);
        AddSlider(6, 0, kMostSoftness, settings.soften, 118, f41_report_proc);
        AddShare(8, 2, settings.amount, 100, 55);
        AddShare(9, 1, settings.diffuse, 4096, 103);
        AddShare(10, 1, settings.specular, 4096, 104);
        AddShare(11, 1, settings.reflection, 4096, 119);
        // The light sliders call Light() each time instead of holding a reference, so they follow
        // chosen_ when another light is picked.
        AddSlider(
            13, 0, 2, 41, f42_report_proc, [this] { return Light().brightness; },
            [this](double value) { Light().brightness = static_cast<float>(value), relight_ = true; });
        AddSlider(
            14, 0, 7, 89, whole_number_report_proc, [this] { return Light().conc; },
            [this](double value) { Light().conc = RoundHalfUp<int16_t>(value), relight_ = true; });
        AddSlider(
            15, 0, 2, 46, f42_report_proc, [] { return em().exposure; },
            [this](double value) { em().exposure = static_cast<float>(value), relight_ = true; });
        // This slider scales the drawing of the sphere and not the effect, so it neither sets
        // relight_ nor is stored.
        AddSlider(16, 0, 1, display_, 90, f42_report_proc);
        AddHandler(kSphere);
        AddHandler(kColour);
    }

private:
    enum Item : int16_t { kSphere = 12, kColour = 17 };

    illuminant& Light() { return em().lights[chosen_]; }

    // Shows a stored integer as a share of its unit and rounds on the way back: 1638 of 4096 shows
    // as about 0.4, and 0.4 gives 1638.4, stored as 1638. The setting is held by reference and
    // must outlive the dialog.
    void AddShare(int16_t item, double most, int16_t& setting, double unit, int16_t title) {
        AddSlider(
            item, 0, most, title, percent_sign_report_proc, [&setting, unit] { return setting / unit; },
            [&setting, unit](double share) { setting = RoundHalfUp<int16_t>(share * unit); });
    }

    void HandleItem(int16_t item) override {
        const PortGuard port(GetDialogPort(Dialog()));
        // Halving display_ doubles the maximum handed to the preview; the floor of 0.01 keeps the
        // divisor from reaching zero.
        if (item == kSphere)
            display_emap_preview(em(), ItemArea(Dialog(), item), Truncate(brightest_ / std::max(display_, 0.01)),
                                 chosen_);
        if (item == kColour) draw_swatch(Dialog(), item, color_of(Light()));
        EffectDialog::HandleItem(item);
    }

    void Changed() override {
        // The map has to be ready before the sphere is drawn and before the base class reacts.
        // Sliders that leave the lights and exposure alone skip this work.
        if (std::exchange(relight_, false)) em().compute_map();
        HandleItem(kSphere);
        HandleItem(kColour);
        EffectDialog::Changed();
    }
    // For changes made outside the sliders, which must first be moved to the chosen light's
    // values.
    void LightsChanged() {
        relight_ = true;
        ShowSettings();
        Changed();
    }

    bool Hit(int16_t item, const EventRecord&) override {
        constexpr int16_t kPrompt = 384;
        const PortGuard port(GetDialogPort(Dialog()));
        if (item == kSphere) track_light(em(), ItemArea(Dialog(), item), true, chosen_, [this] { LightsChanged(); });
        uint32_t colour = color_of(Light());
        // A click in the sphere has already reported itself through LightsChanged, so it ends here
        // with false, as does a colour choice that was called off.
        if (item != kColour || !choose_local_color(colour, colour, PStr(message_text(kPrompt)))) return false;
        set_color(Light(), colour);
        // An assignment, not a comparison: it marks the map as out of date and returns true.
        return relight_ = true;
    }

    void ChangedBeside(uint16_t what) override {
        if (what & ChangedSetting::CurrentColor) set_color(Light(), fore_rgb_color);
        LightsChanged();
    }

    bool OnKey(char key, const EventRecord&) override {
        if (!is_delete_key(key) || !remove_light(em(), chosen_)) return false;
        LightsChanged();
        return true;
    }

    int chosen_ = 0;
    bool relight_ = false;
    // Measured once while the dialog is built, so the map must have been computed before. The
    // sphere's scale then stays put while the lights are edited.
    int brightest_ = compute_emap_maximum(em());
    double display_ = 1;
};

void do_surface_texture(bool playback) {
    if (!playback) take_kept_settings();
    std::optional<EffectPass> pass = choose_effect_target(playback, [playback](EffectPass& chosen) {
        // play may just have replaced the lights, and the dialog measures the map as it is built,
        // so the map is computed ahead of both. If that fails, no dialog opens.
        if (!em().compute_map()) return false;
        if (chosen.on_layer() && chosen.doc->selection_active) chosen.masked = true;
        return playback || SurfaceDialog(chosen).DoModal();
    });
    if (pass && !playback) keep_settings();
    if (!pass) return;
    if (pass->on_layer() && settings.soften > 0) {
        // Softening reaches past the edge, so a layer's area grows by the rounded softness plus 2:
        // a softness of 3 adds 5 on each side. It is then clipped to the layer's bounds, and an
        // empty result ends the effect.
        const int margin = 2 + static_cast<int>(DivideHalfUp(settings.soften, kFixedOne));
        Rect bounds = pass->target->bounds;
        OffsetRect(&bounds, -pass->target->offset_h, -pass->target->offset_v);
        InsetRect(&pass->area, -margin, -margin);
        if (!SectRect(&pass->area, &bounds, &pass->area)) return;
    }
    apply_effect({token_surface_texture, surface_rect, rec_new_apply_surface_texture}, *pass);
}

void play(const surface_settings& values, float exposure, std::span<const illuminant> lights) {
    take_kept_settings(); // or they would come in place of these
    settings = values;
    settings.soften = std::clamp(settings.soften, 0, Truncate(kMostSoftness * kFixedOne));
    em().exposure = exposure;
    // Lights beyond kLights are dropped, which keeps the copy inside the array.
    em().light_count = static_cast<int16_t>(std::min<size_t>(lights.size(), CEmap::kLights));
    std::ranges::copy(lights.first(em().light_count), em().lights.begin());
    do_surface_texture(true);
}

} // namespace

bool proc_new_apply_surface_texture(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                    bool alternate) {
    token_head head;
    head.reflection = 0;
    // After the seven old fields an old token holds a whole number of lights. The three later
    // fields take less room than one light, so a newer token leaves a remainder. When parsing, the
    // header is not touched.
    const bool old = mode != kParseMode &&
                     (header->length - kTokenHeaderSize - stored_size(token_fields(kHead).first(kOldHeadFields))) %
                             stored_size(kLight) ==
                         0;
    // Fields an old token lacks keep their defaults: no reflection, no softening, not inverted.
    if (mode == kParseMode ? !parse_fields(kHead, &head, cursor)
                           : !read_fields(token_fields(kHead).first(old ? kOldHeadFields : std::size(kHead)), &head,
                                          channel, mode == kListMode))
        return false;
    if (mode == kPrintMode) print_line(keyword_of_token(kForm.token, false), kHead, &head);
    std::vector<illuminant> lights;
    if (!handle_items(kForm, &head, head.count, lights, mode, channel, cursor)) return false;
    if (mode == kPlayMode) play(head, head.exposure, lights);
    return true;
}

// The older token: one white light from one of eight sides.
bool proc_surface_texture(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    struct Old {
        int16_t amount = 0, direction = 0, source = 1, shiny = false;
    } old;
    static constexpr token_field kFields[] = {
        {"amount", kShortField, offsetof(Old, amount), 1, 0, {303}},
        {"light_direction", kShortField, offsetof(Old, direction), 1, 0, {289, list_row::kRadioButtons, 8}},
        {"using", kShortField, offsetof(Old, source), 1, 255, {111, list_row::kPopup}},
        {nullptr, kShortField, offsetof(Old, shiny), 0, 1, {316, list_row::kCheckBox}}};
    // The fourth field has no keyword, so the text form gets the first three fields and the bare
    // word "shiny" instead.
    if (!handle_flagged(token_surface_texture, kFields, token_fields(kFields).first(3), &old, "shiny", old.shiny, mode,
                        channel, header, cursor))
        return false;
    if (mode != kPlayMode) return true;
    constexpr float kDiagonal = 0.70710671f, kEighth = std::numbers::pi_v<float> / 4;
    // Steps of 45 degrees: direction 0 gives (10 - 0) % 8 = 2, or 90 degrees; 1 gives 45, 2 gives
    // 0 and 3 gives 315. A direction outside 0 to 7 takes angle 0.
    const float angle =
        old.direction >= 0 && old.direction < 8 ? static_cast<float>((10 - old.direction) % 8) * kEighth : 0;
    // A wide light on the picture's own colours: a narrow one would leave all that is flat in the dark.
    const illuminant light{
        .brightness = 1.15f, .x = std::cos(angle) * kDiagonal, .y = std::sin(angle) * kDiagonal, .z = kDiagonal};
    // A slope of 1 keeps the source from being measured, and without the shiny flag the gloss is
    // zero.
    play({.source = old.source, .amount = old.amount, .specular = old.shiny ? S().specular : int16_t{0}, .slope = 1}, 1,
         {&light, 1});
    return true;
}

EFFECT_COMMAND(ApplySurfaceTexture, do_surface_texture(false))
