#include "Source/WetMedia/Impasto.h"

#include "Platform/Basics/Endian.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Core/Alerts.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shell/Commands/MenuCategories.h"

#include <cmath>

namespace {

constexpr size_t kRecordSize = 702;

// Each number of the record in its place. Files differ in nothing but what they do with it.
template <typename Emap, typename Number>
void for_each_number(Emap& emap, Number number) {
    number(4, emap.light_count);
    size_t place = 6;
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
    number(666, emap.amount), number(668, emap.picture), number(670, emap.shine), number(676, emap.refl);
}

} // namespace

std::vector<uint8_t> pack_emap(const CEmap& emap) {
    std::vector<uint8_t> data(kRecordSize);
    for_each_number(emap, [&](size_t place, auto value) { PutBig<decltype(value)>(&data[place], value); });
    return data;
}

bool unpack_emap(CEmap& emap, std::span<const uint8_t> data) {
    if (data.size() != kRecordSize) return false;
    bool finite = true;
    CEmap read = emap;
    for_each_number(read, [&](size_t place, auto& value) {
        value = GetBig<std::remove_reference_t<decltype(value)>>(&data[place]);
        finite &= std::isfinite(static_cast<double>(value));
    });
    if (!finite || read.light_count < 0 || read.light_count > read.light_capacity) return false;
    emap = read;
    return true;
}

bool emap_impasto::compute_map() {
    constexpr int16_t kOutOfMemory = 11;
    const bool made = CEmap::compute_map();
    if (!made) stop_alrt(kOutOfMemory);
    return made;
}

bool emap_impasto::get_clone_color(int32_t x, int32_t y, int16_t* out) const {
    if (!clone_source) return false;
    int16_t color[3];
    pb_get_tmap_color(clone_source, clone_source->width * x * 8, clone_source->height * y * 8, color);
    std::copy_n(color, 3, out);
    return true;
}

bool create_impasto_db(picture* p) {
    constexpr uint32_t kFlat = 32768;
    return p->depth_plane.valid() ||
           (picture_database::new_database(p->depth_plane, p, p->width, p->height, kFlat, kLongData, false, 0, 65535) &&
            p->depth_plane.valid());
}

bool create_impasto(canvas* doc) {
    if (!doc->impasto) {
        doc->impasto = new emap_impasto;
        doc->impasto->init_lightvec();
        doc->impasto->compute_map();
    }
    if (create_impasto_db(doc)) return true;
    delete std::exchange(doc->impasto, nullptr);
    return false;
}

void impasto_new_clone() {
    canvas* doc = canvas::main_buffer;
    if (doc && doc->impasto && doc->impasto->refl > 0 && doc->impasto_shown) doc->Invalidate();
}

// --- Whether it shows

namespace {

struct impasto_display {
    int16_t visible = 0;
};
constexpr token_field kDisplay[] = {
    {"visible", kShortField, offsetof(impasto_display, visible), 0, 1, {445, list_row::kCheckBox}}};

} // namespace

void toggle_impasto() {
    canvas* doc = canvas::main_buffer;
    if (!doc || (!doc->impasto && !create_impasto(doc))) return;
    doc->impasto_shown = !doc->impasto_shown;
    const impasto_display now{doc->impasto_shown};
    rec_fields(token_impasto_toggle, kDisplay, &now);
    doc->Invalidate();
    update_menu_category(MenuFact::ImpastoShown, doc->impasto_shown);
}

bool proc_impasto_toggle(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    impasto_display wanted;
    if (!handle_fields(token_impasto_toggle, kDisplay, &wanted, mode, channel, header, cursor, alternate)) return false;
    canvas* doc = canvas::main_buffer;
    if (mode != kPlayMode || !doc || doc->impasto_shown == (wanted.visible != 0)) return true;
    doc->impasto_shown = wanted.visible != 0;
    doc->Invalidate();
    return true;
}

// Old scripts hold it; it never did anything.
bool proc_impasto_clear(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    return handle_bare_token(token_impasto_clear, mode, channel, header, cursor, alternate);
}
