/*
 * Keeps the light on thick paint and the depth planes it falls on: making them, packing the light
 * for storage, undoing changes to it, and carrying both light and visibility through scripts. The
 * light belongs to the document and is made on demand by lighting_of, while create_impasto adds
 * the depth plane. Whoever changes the light first copies it, then changes it, calls compute_map
 * and hands the copy to keep_light. In scripts the lighting travels as recorded_lighting, which is
 * parsed, read, printed, listed or played, with percentages where the light itself holds shares of
 * 4096.
 */
#include "Source/WetMedia/Impasto.h"

#include "Frameworks/Renderer/Renderer.h"
#include "Platform/Basics/Endian.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Thumbnails.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/WetMedia/LiquidInkLayer.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace {

constexpr size_t kRecordSize = 702;

// Each number of the record in its place. Files differ in nothing but what they do with it.
template <typename Emap, typename Number>
void for_each_number(Emap& emap, Number number) {
    number(4, emap.light_count);
    size_t place = 6;
    // A light takes 32 bytes: two shorts and seven numbers of four bytes. The first starts at 6,
    // the second at 38, and 20 would fit before 646. Slots beyond light_count are written and read
    // as well.
    for (auto& light : emap.lights) {
        number(place, light.kind), number(place + 2, light.conc);
        place += 4;
        for (auto* value : {&light.brightness, &light.x, &light.y, &light.z, &light.red, &light.green, &light.blue})
            number(place, *value), place += 4;
    }
    number(646, emap.exposure);
    for (size_t i = 0; i < 3; ++i)
        number(650 + 4 * i, emap.settings[i]);
    number(662, emap.depth_scale);
    // No number fills bytes 672 to 675. Like the other gaps they are zero when packed and ignored
    // when read.
    number(666, emap.amount), number(668, emap.picture), number(670, emap.shine), number(676, emap.refl);
}

} // namespace

std::vector<uint8_t> pack_emap_impasto(const CEmap& emap) {
    std::vector<uint8_t> data(kRecordSize);
    for_each_number(emap, [&](size_t place, auto value) { PutBig<decltype(value)>(&data[place], value); });
    return data;
}

// Works on a copy, so a record of the wrong size or with an infinite or NaN number leaves emap as
// it was. What the record doesn't hold keeps its value, and the map isn't recomputed here.
bool unpack_emap_impasto(CEmap& emap, std::span<const uint8_t> data) {
    if (data.size() != kRecordSize) return false;
    bool finite = true;
    CEmap read = emap;
    for_each_number(read, [&](size_t place, auto& value) {
        value = GetBig<std::remove_reference_t<decltype(value)>>(&data[place]);
        finite &= std::isfinite(static_cast<double>(value));
    });
    if (!finite) return false;
    // The count is used as a bound when walking the lights, so a stored one may not exceed the
    // slots.
    read.light_count = std::clamp<int16_t>(read.light_count, 0, read.light_capacity);
    emap = read;
    return true;
}

bool emap_impasto::compute_map() {
    const bool made = CEmap::compute_map();
    if (!made) stop_alert(kNoMemoryMessage);
    return made;
}

// Without a clone source it returns false and leaves out untouched; otherwise it writes three
// components.
bool emap_impasto::get_clone_color(int32_t x, int32_t y, int16_t* out) const {
    if (!clone_source) return false;
    int16_t color[3];
    pb_get_tmap_color(clone_source, clone_source->width * x * 8, clone_source->height * y * 8, color);
    std::copy_n(color, 3, out);
    return true;
}

bool create_impasto_db(picture* p) {
    constexpr uint32_t kFlat = 32768;
    // A plane that is there already is kept with its relief. A new one must also prove valid after
    // it was made.
    return p->depth_plane.valid() ||
           (picture_database::new_database(p->depth_plane, p, p->width, p->height, kFlat, kLongData, false, 0, 65535) &&
            p->depth_plane.valid());
}

emap_impasto& lighting_of(canvas* doc) {
    if (!doc->impasto) {
        doc->impasto = new emap_impasto;
        doc->impasto->init_lightvec();
        doc->impasto->compute_map();
    }
    // The cast is unchecked, so whatever sets doc->impasto must store an emap_impasto there.
    return static_cast<emap_impasto&>(*doc->impasto);
}

bool has_thick_paint(const cruiser& item) {
    const auto* p = dynamic_cast<const picture*>(&item);
    // Items that aren't pictures come out of the cast as null and count as having no thick paint.
    return p && p->kind == CruiserKind::Layer && has_content(p->depth_plane);
}

int16_t depth_method_of_piece(canvas& doc) {
    const bool has_relief =
        std::ranges::any_of(with_members(&doc), [](const cruiser* item) { return has_thick_paint(*item); });
    return has_relief ? Renderer::kReplaceDepth : Renderer::kIgnoreDepth;
}

bool create_impasto(canvas* doc) {
    const bool had_light = doc->impasto != nullptr;
    lighting_of(doc);
    if (create_impasto_db(doc)) return true;
    // Only a light made by this very call is taken back. One that was there before stays, even
    // though the plane failed.
    if (!had_light) delete std::exchange(doc->impasto, nullptr);
    return false;
}

void impasto_new_clone() {
    canvas* doc = canvas::main_buffer;
    // A redraw is needed only when the light reflects something and is being shown.
    if (doc && doc->impasto && doc->impasto->refl > 0 && doc->impasto_shown) doc->Invalidate();
}

namespace {

// Undo step for a change of the light. Replaying swaps the kept light with the document's, so
// afterwards the item holds what the opposite direction needs; undo and redo are therefore the
// same act, and the flag goes unread.
struct former_light : undo_item {
    emap_impasto light;

    explicit former_light(const emap_impasto& light) : light(light) {}
    void replay(undo_stack_entry& step, bool) override {
        std::swap(light, lighting_of(step.canvas));
        recompute_all_liquid_ink_layers();
        // Thumbnails were drawn under the other light.
        if (step.canvas->thumbnails) step.canvas->thumbnails->Empty();
        step.canvas->Invalidate();
    }
    bool shows_itself() const override { return true; }
};

} // namespace

// The document must already have its new light. The two are compared as packed records, so only
// what a record holds counts as a change; without one there is no undo step and the document isn't
// marked dirty.
void keep_light(canvas& doc, const emap_impasto& before) {
    if (pack_emap_impasto(before) == pack_emap_impasto(*doc.impasto)) return;
    if (init_other_undo(&doc, kUndoRecords, token_impasto_lighting, false))
        add_undo_item(std::make_unique<former_light>(before));
    done_with_undo();
    doc.dirty = true;
}

// --- Whether it shows

namespace {

struct impasto_display {
    // A short rather than a bool, because kDisplay addresses it by offset as a short field.
    int16_t visible = 0;
};
constexpr token_field kDisplay[] = {
    {"visible", kShortField, offsetof(impasto_display, visible), 0, 1, {445, list_row::kCheckBox}}};

} // namespace

void toggle_impasto() {
    canvas* doc = canvas::main_buffer;
    if (!doc || !create_impasto(doc)) return; // raised ink may have made the light alone
    // Flipped before the calls below, since the recording and the menu are given the new state.
    doc->impasto_shown = !doc->impasto_shown;
    rec_impasto_toggle(doc->impasto_shown);
    recompute_all_liquid_ink_layers();
    doc->Invalidate();
    update_menu_category(MenuFact::ImpastoShown, doc->impasto_shown);
}

void rec_impasto_toggle(bool shown) {
    const impasto_display now{shown};
    rec_fields(token_impasto_toggle, kDisplay, &now);
}

bool proc_impasto_toggle(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    impasto_display wanted;
    if (!handle_fields(token_impasto_toggle, kDisplay, &wanted, mode, channel, header, cursor, alternate)) return false;
    canvas* doc = canvas::main_buffer;
    // The script names a state, but toggle_impasto flips it. With "visible 1" on a document that
    // already shows its impasto nothing may happen, or it would be hidden.
    if (mode == kPlayMode && doc && doc->impasto_shown != (wanted.visible != 0)) toggle_impasto();
    return true;
}

// Old scripts hold it; it never did anything.
bool proc_impasto_clear(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    return handle_bare_token(token_impasto_clear, mode, channel, header, cursor, alternate);
}

// --- In scripts

namespace {

// The surface's shares as percentages, then the lights.
struct recorded_lighting {
    int16_t amount = 0, picture = 0, shine = 0, refl = 0;
    float exposure = 1;
    std::vector<illuminant> lights;
};
// A whole share, as the emap counts picture, shine and refl. Only amount is a percentage there
// too.
constexpr int kWhole = 4096;
// The surface has five shorts and one long, 14 bytes, plus 8 for the header. A light has seven
// longs and one short, 30 bytes, and no header of its own.
constexpr int kSurfaceSize = 22, kLightSize = 30; // in a token; the first with its header

// Calls item(value, type) for each part of a light as tokens hold it.
template <typename Light, typename Item>
void for_each_part(Light& light, Item item) {
    item(light.brightness, kItemLongs), item(light.conc, kItemShorts);
    for (auto* value : {&light.x, &light.y, &light.z, &light.red, &light.green, &light.blue})
        item(*value, kItemLongs);
}

// Writes one token for the whole lighting, into the channel or, when that is null, into the
// running recording. The length in the header covers all the lights: with two of them it is 22 +
// 60 = 82. The order of the values must match that in read.
void record(session_channel* channel, const recorded_lighting& l) {
    const auto put = [channel](const auto& value, int16_t type) {
        channel ? token_put_inner(channel, &value, sizeof value, type) : token_put(&value, sizeof value, type);
    };
    const auto count = static_cast<int16_t>(l.lights.size());
    put(token_header{token_impasto_lighting, 0, kSurfaceSize + kLightSize * count}, kItemHeader);
    for (const int16_t value : {l.amount, l.picture, l.shine, l.refl})
        put(value, kItemShorts);
    put(l.exposure, kItemLongs), put(count, kItemShorts);
    for (const illuminant& light : l.lights)
        for_each_part(light, put);
}

// Begins with the amount, so the header must have been taken from the channel already. After the
// first failed read good stays false and the remaining reads are skipped.
bool read(session_channel* channel, recorded_lighting& l) {
    bool good = true;
    const auto get = [&](auto& value, int16_t type) {
        good = good && session_get_bytes(channel, &value, sizeof value, type) == kSessionRead;
    };
    int16_t count = 0;
    for (int16_t* value : {&l.amount, &l.picture, &l.shine, &l.refl})
        get(*value, kItemShorts);
    get(l.exposure, kItemLongs), get(count, kItemShorts);
    // Lights beyond the last slot are read and dropped.
    for (illuminant light; good && count > 0; --count) {
        for_each_part(light, get);
        if (std::ssize(l.lights) < CEmap::kLights) l.lights.push_back(light);
    }
    return good;
}

// Takes the text that print writes: a line for the surface, a line for each light, and a closing
// line. On false, l may be partly filled and shouldn't be used.
bool parse(char** cursor, recorded_lighting& l) {
    int16_t count = 0;
    if (!kw_short(cursor, "amount", &l.amount, 0, 200) || !kw_short(cursor, "picture", &l.picture, 0, 100) ||
        !kw_short(cursor, "shine", &l.shine, 0, 100) || !kw_short(cursor, "refl", &l.refl, 0, 100) ||
        !kw_float(cursor, "exposure", &l.exposure, 0, 2) || !kw_short(cursor, "nlights", &count, 1, CEmap::kLights) ||
        !assure_eol(cursor))
        return false;
    // The list gets its size first and each light is parsed into its place. With "nlights 2"
    // exactly two light lines must follow, since the next one has to be the end.
    for (l.lights.resize(static_cast<size_t>(count)); illuminant & light : l.lights)
        if (!continuation_line(cursor, "light") || !kw_float(cursor, "brightness", &light.brightness, -1, 2) ||
            !kw_short(cursor, "conc", &light.conc, 0, 255) || !kw_float(cursor, "dir_x", &light.x, -1, 1) ||
            !kw_float(cursor, "dir_y", &light.y, -1, 1) || !kw_float(cursor, "dir_z", &light.z, -1, 1) ||
            !kw_float(cursor, "red", &light.red, 0, 1) || !kw_float(cursor, "green", &light.green, 0, 1) ||
            !kw_float(cursor, "blue", &light.blue, 0, 1) || !assure_eol(cursor))
            return false;
    return continuation_line(cursor, "end_impasto_lighting");
}

// Words and their order must stay those that parse expects, or printed scripts can't be read back.
void print(const recorded_lighting& l) {
    char line[256];
    std::snprintf(line, sizeof line,
                  "impasto_lighting amount %d picture %d shine %d refl %d exposure %6.3f nlights %d\n", l.amount,
                  l.picture, l.shine, l.refl, l.exposure, static_cast<int>(l.lights.size()));
    script_output(line);
    for (const illuminant& light : l.lights) {
        std::snprintf(line, sizeof line,
                      "light brightness %6.3f conc %d dir_x %6.3f dir_y %6.3f dir_z %6.3f red %6.3f green %6.3f "
                      "blue %6.3f\n",
                      light.brightness, light.conc, light.x, light.y, light.z, light.red, light.green, light.blue);
        script_output(line);
    }
    script_output("end_impasto_lighting\n");
}

// As the token holds them.
bool list(session_channel* channel) {
    // Has the values in token order, so that the fields below can address them by offset.
    struct surface {
        int16_t amount, picture, shine, refl;
        float exposure;
        int16_t count;
    } s{};
    constexpr auto kSlider = list_row::kSlider;
    static constexpr token_field kSurface[] = {
        {"amount", kShortField, offsetof(surface, amount), 1, 200, {303, kSlider}},
        {"picture", kShortField, offsetof(surface, picture), 1, 100, {304, kSlider}},
        {"shine", kShortField, offsetof(surface, shine), 1, 100, {305, kSlider}},
        {"refl", kShortField, offsetof(surface, refl), 1, 100, {317, kSlider}},
        {"exposure", kFloatField, offsetof(surface, exposure), 1, 0, {0, list_row::kNone}},
        {"nlights", kShortField, offsetof(surface, count), 1, 0, {0, list_row::kNone}}};
    static constexpr token_field kLight[] = {
        {"brightness", kFloatField, offsetof(illuminant, brightness), 0, 2, {308, kSlider}},
        {"conc", kShortField, offsetof(illuminant, conc), 1, 100, {309, kSlider}},
        {"dir_x", kFloatField, offsetof(illuminant, x), -1, 1, {310, kSlider}},
        {"dir_y", kFloatField, offsetof(illuminant, y), -1, 1, {311, kSlider}},
        {"dir_z", kFloatField, offsetof(illuminant, z), -1, 1, {312, kSlider}},
        {"red", kFloatField, offsetof(illuminant, red), 0, 1, {313, kSlider}},
        {"green", kFloatField, offsetof(illuminant, green), 0, 1, {314, kSlider}},
        {"blue", kFloatField, offsetof(illuminant, blue), 0, 1, {315, kSlider}}};
    // The token has a single header, but handle_fields works from one, so each part is given a
    // header with the length of that part alone.
    const auto list_part = [channel](std::span<const token_field> fields, void* values, int32_t length) {
        token_header part{token_impasto_lighting, 0, length};
        return handle_fields(part.token, fields, values, kListMode, channel, &part, nullptr, false);
    };
    bool good = list_part(kSurface, &s, kSurfaceSize);
    // The count was filled in by listing the surface just before, and now says how many lights
    // follow.
    for (illuminant light; good && s.count-- > 0;)
        good = list_part(kLight, &light, kTokenHeaderSize + kLightSize);
    return good;
}

// Applies a recorded lighting to the current document and records it again. The list may not hold
// more lights than the emap has slots; read sees to that by dropping the surplus.
bool play(const recorded_lighting& l) {
    canvas* doc = canvas::main_buffer;
    if (!doc || !create_impasto(doc)) return false;
    emap_impasto& emap = lighting_of(doc);
    // A copy, because emap is the document's own light and is overwritten below. It becomes the
    // undo step.
    const emap_impasto before = emap;
    // Cuts downwards: 50 percent gives 2048, and 33 gives 1351.
    const auto share = [](int percent) { return static_cast<int16_t>(percent * kWhole / 100); };
    emap.amount = l.amount, emap.picture = share(l.picture), emap.shine = share(l.shine), emap.refl = share(l.refl);
    emap.exposure = l.exposure;
    emap.light_count = static_cast<int16_t>(l.lights.size());
    std::ranges::copy(l.lights, emap.lights.begin());
    emap.compute_map();
    keep_light(*doc, before);
    recompute_all_liquid_ink_layers();
    doc->Invalidate();
    record(nullptr, l);
    return true;
}

} // namespace

void rec_impasto_lighting(const CEmap& emap) {
    // Rounds to the nearest percent, which makes up for the cut in play: 1351 gives (135100 +
    // 2048) / 4096 = 33. Without the added half it would come back as 32.
    const auto percent = [](int share) { return static_cast<int16_t>((share * 100 + kWhole / 2) / kWhole); };
    record(nullptr, {emap.amount,
                     percent(emap.picture),
                     percent(emap.shine),
                     percent(emap.refl),
                     emap.exposure,
                     {emap.lights.begin(), emap.lights.begin() + emap.light_count}});
}

// Parsing turns text into a token, printing turns a token into text, and playing applies it. The
// text is parsed completely before anything is recorded, so faulty text puts nothing into the
// channel. Any other mode skips the token.
bool proc_impasto_lighting(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    recorded_lighting l;
    switch (mode) {
    case kParseMode:
        if (!parse(cursor, l)) return false;
        record(channel, l);
        return true;
    case kPrintMode:
        if (!read(channel, l)) return false;
        print(l);
        return true;
    case kPlayMode:
        return read(channel, l) && play(l);
    case kListMode:
        return list(channel);
    default:
        return skip_token(channel, header);
    }
}
