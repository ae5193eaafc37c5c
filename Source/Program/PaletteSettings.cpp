/*
 * Reads and writes one settings record of 16 bytes and paints the area around pictures in its
 * colour. Visit gives each field's place once, for both directions, and RecordID finds the record
 * for both.
 */
#include "Source/Program/PaletteSettings.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Look/Look.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Palettes/PaletteObject.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/SettingsRecords.h"

namespace {

constexpr ResType kType = 'PSTS';
constexpr size_t kSize = 16;

template <class Record, class Field>
constexpr void Visit(Record& settings, Field field) {
    field(0, settings.options);
    field(12, settings.background);
}
static_assert(FieldsFit<palettes_settings>(kSize, NumbersOf(kType), [](auto field) {
    palettes_settings settings;
    Visit(settings, field);
}));

// The first record counts, whatever its number.
int16_t RecordID() {
    // Stays 1 when the file is not open or holds no such record yet.
    int16_t id = 1;
    if (SettingsFile() == -1) return id;
    const ResFileScope settings(SettingsFile());
    if (const Handle first = Get1IndResource(kType, 1)) GetResInfo(first, &id, nullptr, nullptr);
    return id;
}

} // namespace

palettes_settings read_palettes_settings() {
    palettes_settings settings;
    LoadFields(kType, RecordID(), kSize, [&](const FieldReader& field) { Visit(settings, field); });
    return settings;
}

void write_palettes_settings(const palettes_settings& settings) {
    // Zeroed first, as bytes 10 and 11 belong to no field.
    std::array<uint8_t, kSize> record{};
    Visit(settings, FieldWriter{record.data()});
    WriteRecord(kType, RecordID(), record, "PSTS");
}

void apply_window_background() {
    const uint32_t stored = read_palettes_settings().background & 0xFFFFFF;
    // A stored 0xCACACA is not shown itself but replaced by the look's well colour, so the
    // background follows a change of look.
    const uint32_t colour = stored == palettes_settings::kUsualBackground ? Look::colours().well : stored;
    // The new colour is in place before the redrawing below; an unchanged one costs no redrawing.
    if (std::exchange(window_background_color, colour) == colour) return;
    for (canvas* document : buffers)
        gray_border(document); // it lies within their last tiles
    inval_all_buffers();
}
