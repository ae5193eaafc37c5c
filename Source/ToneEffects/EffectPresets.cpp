#include "Source/ToneEffects/EffectPresets.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/Digest.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/NameDialog.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Workspaces/ContentsManager.h"

namespace {

int16_t presets_file() { return ContentsManager::GetInstance()->GetUmbranePresets()->GetFRefNum(); }

// Empty unless it has that size.
std::span<const std::byte> record_of(Handle resource, size_t size) {
    if (!DecryptHandle(resource) || HandleBytes(resource).size() != size) return {};
    return std::as_bytes(HandleBytes(resource));
}

} // namespace

std::vector<std::string> EffectPresets::Names() {
    keys_.clear();
    std::vector<std::string> names;
    const ResFileScope presets(presets_file());
    for (int16_t index = 1; presets_file() != -1 && index <= Count1Resources(type_); ++index) {
        const Handle resource = Get1IndResource(type_, index);
        if (record_of(resource, settings_.size()).empty()) continue;
        Str255 key = {};
        GetResInfo(resource, nullptr, nullptr, key);
        CStringSubstitution::getInstance()->getDisplayString(keys_.emplace_back(TextOf(key)), names.emplace_back());
    }
    return names;
}

void EffectPresets::Fill(Popup& popup) {
    popup.Empty();
    for (const std::string& name : Names())
        popup.Append(PStr(name));
    popup.Modify();
}

bool EffectPresets::Load(int index) {
    if (index < 0 || index >= std::ssize(keys_)) return false;
    const ResFileScope presets(presets_file());
    const std::span<const std::byte> record = record_of(Get1NamedResource(type_, PStr(keys_[index])), settings_.size());
    std::ranges::copy(record, settings_.begin());
    return !record.empty();
}

bool EffectPresets::Remove(int index) {
    if (index < 0 || index >= std::ssize(keys_)) return false;
    const ResFileScope presets(presets_file());
    const Handle resource = Get1NamedResource(type_, PStr(keys_[index]));
    if (!resource) return false;
    DestroyResourceAndHandle(resource);
    UpdateResFile(presets_file());
    return true;
}

int EffectPresets::Save() {
    constexpr int16_t kAskName = 539, kUntitled = 6, kReplace = 538, kCancel = 2;
    std::string name;
    {
        NameDialog asking(kAskName, IndexedString(1, kUntitled));
        if (presets_file() == -1 || !asking.DoModal()) return -1;
        name = asking.name;
    }
    const std::vector<std::string> names = Names();
    if (const auto shown = std::ranges::find(names, name); shown != names.end()) name = keys_[shown - names.begin()];
    int16_t id = -1;
    {
        const ResFileScope presets(presets_file());
        if (const Handle old = Get1NamedResource(type_, PStr(name))) GetResInfo(old, &id, nullptr, nullptr);
    }
    if (id != -1 && caution_alrt(kReplace) == kCancel) return -1;
    if (!add_resource(presets_file(), static_cast<int32_t>(settings_.size()), settings_.data(), type_, id, PStr(name),
                      true))
        return -1;
    UpdateResFile(presets_file());
    Names();
    return static_cast<int>(std::ranges::find(keys_, name) - keys_.begin());
}

static constexpr int16_t kPresetsMenu = 534;

PresetDialog::PresetDialog(int16_t id, const EffectPass& pass, EffectWorker work, EffectPresets presets, int16_t popup,
                           int16_t save)
    : EffectDialog(id, pass, std::move(work)), presets_(std::move(presets)), save_(save),
      popup_(AddPopup(popup, kPresetsMenu, choice_, [this] { presets_.Load(choice_ - 1); })) {
    presets_.Fill(popup_);
    if (Dialog()) recheck_popup(&popup_, false);
}

bool PresetDialog::Hit(int16_t item, const EventRecord&) {
    const int saved = item == save_ ? presets_.Save() : -1;
    if (saved < 0) return false;
    presets_.Fill(popup_);
    choice_ = static_cast<int16_t>(saved + 1);
    return true;
}
