/*
 * Turns the current item of a library and its settings into a record of bytes, and takes such a
 * record up again. chosen_item writes the name and then what put_settings adds for the kind;
 * take_chosen_item reads the name, selects the item and passes the rest to the recall function for
 * its kind. Writer and readers share one order of fields with no tags between them, so they have
 * to change together. store_chosen_items and recall_chosen_item keep these records in the settings
 * file, one for each kind.
 */
#include "Source/ContentLibraries/ChosenItems.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Resources.h"
#include "Source/ContentLibraries/GradientOptions.h"
#include "Source/ContentLibraries/GradientRecord.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryPictures.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/NozzleMaking.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/ContentLibraries/PaperGrain.h"
#include "Source/ContentLibraries/PaperSettings.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/ContentLibraries/Weaving.h"
#include "Source/ContentLibraries/WeavingSettings.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Document/Picture.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/SettingsRecords.h"

namespace {

using enum LibraryKind;

constexpr ResType kChosen = 'CHIT'; // numbered by kind: the name, and then how the item is set

std::vector<uint8_t> stored_choice(LibraryKind kind) {
    if (SettingsFile() == -1) return {};
    // Get1Resource looks in the current resource file alone, so the settings file has to be the
    // current one during the call.
    const ResFileScope settings(SettingsFile());
    const Handle record = Get1Resource(kChosen, static_cast<int16_t>(kind));
    if (!record) return {};
    // Copied, since the handle belongs to the open resource file and not to the caller.
    const std::span<uint8_t> bytes = HandleBytes(record);
    return {bytes.begin(), bytes.end()};
}

// Not as the user does it: the style of automatic painting would follow.
void recall_paper(const std::string& name) {
    // Without a name, or when the library lacks it, the paper in use stays.
    if (name.empty() || !library_selector(Papers).SelectByKey(name)) return;
    new_paper_grain(name);
    show_current_item(Papers);
    update_selector_picture(Papers, name);
}

// Reads the eight bytes that put_settings writes for a pattern: four of scale, two of wrap kind,
// two of shift. The picture is fetched after the rescaling, so the wrap goes to the pattern that
// is current by then. A wrap kind out of range is brought to the nearest valid one.
void recall_pattern_settings(BigReader& in) {
    if (const Fixed scale = buildable_scale(in.Int()); scale != kFixedOne) rescale_pattern(scale);
    picture* pattern = GetCurrentPatternFromLibrary();
    if (!pattern) return;
    pattern->wrap_kind = std::clamp<int16_t>(in.Short(), kPlainGrid, kColumnsShifted);
    pattern->wrap_shift = in.Short();
    follow_clone_source();
}

void recall_nozzle_settings(BigReader& in) {
    if (const Fixed scale = buildable_scale(in.Int()); scale != kFixedOne) rescale_nozzle(scale);
    // Read before the path, which has no length of its own and takes all that is left, but set
    // after the reload, so that the recorded grid has the last word.
    const bool grid = in.Byte();
    reload_nozzle(std::string(in.Text(in.Left())));
    set_hose_grid(grid);
}

// Threads that can't be unpacked leave those in use. The name is that of the chosen item, whatever
// the packed threads say.
void recall_threads(std::optional<weaving> cloth, const std::string& name) {
    if (!cloth) return;
    cloth->name = name;
    global_weaving = std::move(cloth);
    setup_fiber_scale_sliders();
}

// The order here is the format that the recall functions read. Parts of variable length come last,
// because their readers take everything to the end. A missing ramp, weaving or pattern adds
// nothing after the name.
void put_settings(LibraryKind kind, BigWriter& out) {
    const picture* pattern = GetCurrentPatternFromLibrary();
    if (kind == Papers) out.Byte(directional_grain);
    if (kind == Gradients && global_ramp) out.Bytes(pack_ramp(*global_ramp));
    if (kind == Weaves && global_weaving) out.Bytes(pack_weaving(*global_weaving));
    if (kind == Patterns && pattern) out.Put<Fixed>(pattern_scale).Short(pattern->wrap_kind).Short(pattern->wrap_shift);
    if (kind == Nozzles) out.Put<Fixed>(nozzle_scale).Byte(structured_clone_layout.grid).Text(loaded_nozzle_path());
}

} // namespace

std::vector<uint8_t> chosen_item(LibraryKind kind) {
    const std::string name = current_item_name(kind);
    if (name.empty()) return {};
    BigWriter record;
    put_settings(kind, record.Pascal(name));
    return record.Data();
}

// Patterns and nozzles answer with the very item, as its name may not be unique; for other kinds
// the name has to do, and a paper may also be a carried one.
PairItem item_in_use(LibraryKind kind) {
    if (kind == Patterns) return GetCurrentPatternItem();
    if (kind == Nozzles) return GetCurrentNozzleItem();
    return {.name = current_item_name(kind), .carried = kind == Papers ? carried_paper() : nullptr};
}

static bool take_item(LibraryKind kind, const PairItem& item) {
    if (kind != Patterns && kind != Nozzles) return goto_library_item(kind, item.name);
    // The setter is called even when nothing is found; the answer then tells the caller so.
    const StoredItem found = item.find(kind);
    kind == Patterns ? set_pattern(found) : set_nozzle(found);
    show_current_item(kind);
    return static_cast<bool>(found);
}

bool take_chosen_item(LibraryKind kind, const std::vector<uint8_t>& choice, const PairItem* which) {
    BigReader in(choice);
    const std::string name(in.Pascal());
    if (kind == Papers) {
        // Read before the paper is chosen, as it comes first after the name. A paper answers true
        // even when its name is gone, so recall_chosen_item doesn't put the first paper in its
        // place.
        set_directional_grain(in.Byte());
        which && which->carried ? take_carried_paper(which->carried) : recall_paper(name);
        return true;
    }
    // The item is selected before its settings are read, since they are applied to whatever is
    // current. With `which`, that very item is taken, but the record still needs a name.
    if (name.empty() || !(which ? take_item(kind, *which) : goto_library_item(kind, name))) return false;
    // A ramp that can't be unpacked leaves the gradient as the library has it, and the choice
    // still counts as taken.
    if (const auto ramp = kind == Gradients ? unpack_ramp(in.Bytes(in.Left())) : std::nullopt) take_ramp(*ramp);
    if (kind == Patterns) recall_pattern_settings(in);
    if (kind == Nozzles) recall_nozzle_settings(in);
    if (kind == Weaves) recall_threads(unpack_weaving(in.Bytes(in.Left())), name);
    return true;
}

// A kind without a current item gives an empty record and is passed over, so what was stored for
// it before stays.
void store_chosen_items() {
    for (const LibraryKind kind : {Papers, Gradients, Patterns, Nozzles, Weaves})
        if (const std::vector<uint8_t> record = chosen_item(kind); !record.empty())
            WriteRecord(kChosen, static_cast<int16_t>(kind), record);
}

void recall_chosen_item(LibraryKind kind) {
    // A kind with no stored record has no name either, and so starts with its first item.
    if (!take_chosen_item(kind, stored_choice(kind))) set_library_item_by_index(kind, 0);
}
