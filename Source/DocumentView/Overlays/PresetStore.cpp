/*
 * Keeps named settings as resources of the presets file and offers them in a pop-up. Names reads
 * the file and notes the stored name of each usable record; Load and Remove then find their preset
 * through that list, so an index is good only for the latest listing. Settings pass through one
 * buffer: Load fills it from a record, and Save writes it out. The palette class owns such a
 * buffer and packs or unpacks the caller's values around those calls.
 */
#include "Source/DocumentView/Overlays/PresetStore.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/Digest.h"
#include "Source/Core/RecordLayouts.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/NameDialog.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Workspaces/ContentsManager.h"

namespace {

// Empty when it is longer, or damaged.
std::span<const std::byte> record_of(Handle resource, ResType type, size_t size) {
    if (!DecryptHandle(resource)) return {};
    const std::span<const std::byte> record = std::as_bytes(HandleBytes(resource));
    // A record may be shorter than the settings but must end on a whole number. Callers take an
    // empty result as a refusal, so a record without bytes is refused too.
    return record.size() > size || EndsWithinNumber(NumbersOf(type).value_or(""), record.size())
               ? std::span<const std::byte>()
               : record;
}

} // namespace

std::vector<std::string> PresetStore::Names() {
    // keys_ and the returned names grow together, so one index fits both. A resource that is
    // passed over takes no place in either, which is why an index here is not the resource's index
    // in the file.
    keys_.clear();
    std::vector<std::string> names;
    const ResFileScope presets(PresetsFile());
    for (int16_t index = 1; PresetsFile() != -1 && index <= Count1Resources(type_); ++index) {
        const Handle resource = Get1IndResource(type_, index);
        if (record_of(resource, type_, settings_.size()).empty()) continue;
        Str255 key = {};
        GetResInfo(resource, nullptr, nullptr, key);
        CStringSubstitution::getInstance()->getDisplayString(keys_.emplace_back(TextOf(key)), names.emplace_back());
    }
    return names;
}

void PresetStore::Fill(Popup& popup) {
    popup.Empty();
    for (const std::string& name : Names())
        popup.Append(PStr(name));
    popup.Modify();
}

bool PresetStore::Load(int index) {
    if (index < 0 || index >= std::ssize(keys_)) return false;
    const ResFileScope presets(PresetsFile());
    const std::span<const std::byte> record =
        record_of(Get1NamedResource(type_, PStr(keys_[index])), type_, settings_.size());
    if (record.empty()) return false;
    // The defaults go in first and the record over them. With 20 bytes of settings and a record of
    // 12, the last 8 bytes keep their defaults. All checks come earlier, so a failed load leaves
    // the settings as they were.
    std::ranges::copy(defaults_, settings_.begin());
    std::ranges::copy(record, settings_.begin());
    return true;
}

// keys_ still holds the removed name afterwards, so the caller has to list the names again before
// it uses another index.
bool PresetStore::Remove(int index) {
    if (index < 0 || index >= std::ssize(keys_)) return false;
    const ResFileScope presets(PresetsFile());
    const Handle resource = Get1NamedResource(type_, PStr(keys_[index]));
    if (!resource) return false;
    DestroyResourceAndHandle(resource);
    UpdateResFile(PresetsFile());
    return true;
}

int PresetStore::Save() {
    constexpr int16_t kAskName = 539, kReplace = 538, kLockedOrFull = 563, kCancel = 2;
    std::string name;
    {
        NameDialog asking(kAskName, message_text(kUntitledMessage));
        if (PresetsFile() == -1 || !asking.DoModal()) return -1;
        name = asking.name;
    }
    const std::vector<std::string> names = Names();
    // The user types a name as it is shown, while the file knows it by its key. Taking over the
    // key replaces the existing preset instead of adding a second one that looks the same.
    if (const auto shown = std::ranges::find(names, name); shown != names.end()) name = keys_[shown - names.begin()];
    int16_t id = -1;
    {
        const ResFileScope presets(PresetsFile());
        // This asks the file and not keys_, so it also finds a preset that Names left out as
        // damaged or too long.
        if (const Handle old = Get1NamedResource(type_, PStr(name))) GetResInfo(old, &id, nullptr, nullptr);
    }
    if (id != -1 && caution_alrt(kReplace) == kCancel) return -1;
    if (!add_resource(PresetsFile(), static_cast<int32_t>(settings_.size()), settings_.data(), type_, id, PStr(name),
                      true))
        return stop_alert(kLockedOrFull), -1;
    UpdateResFile(PresetsFile());
    Names();
    return static_cast<int>(std::ranges::find(keys_, name) - keys_.begin());
}

// --- On a palette

void PresetPopup::AddRows(ControlTables& t, const std::string& name, std::vector<uint8_t> defaults,
                          std::function<std::vector<uint8_t>()> pack,
                          std::function<void(std::span<const uint8_t>)> unpack) {
    // The store keeps a span over record_ and copies its defaults from it, so the record must be
    // filled first and never change its size later. For the same reason pack may not return more
    // bytes than the defaults have.
    record_ = std::move(defaults);
    store_.emplace(type_, std::as_writable_bytes(std::span(record_)), std::as_bytes(std::span(record_)));
    t.menu(name + " Presets Popup", [this](popup_record* popup) { popup->menu = menu_ = NewMenu(0, PStr("")); });
    t.choice(name + " Presets Popup", [=, this](int16_t index) {
        if (store_->Load(index)) unpack(record_);
        Choose(index);
    });
    t.button(name + " Add Preset", [=, this] {
        std::ranges::copy(pack(), record_.begin());
        const int saved = store_->Save();
        if (saved < 0) return;
        // List ends by choosing nothing, so the new preset can be chosen only after it.
        List();
        Choose(saved);
    });
    t.button(name + " Delete Preset", [this] {
        if (store_->Remove(chosen_)) List();
    });
}

void PresetPopup::List() {
    if (!menu_) return;
    while (const uint16_t count = CountMenuItems(menu_))
        DeleteMenuItem(menu_, static_cast<int16_t>(count));
    for (const std::string& name : store_->Names())
        AppendMenuItemText(menu_, PStr(name));
    Deselect();
}

void PresetPopup::Choose(int index) {
    update_short_dispatcher(category_, static_cast<int16_t>(chosen_ = index), false);
}
