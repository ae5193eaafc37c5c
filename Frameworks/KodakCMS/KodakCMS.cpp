/*
 * Loads colour profiles with Little CMS, joins them into transforms and runs 8-bit pixels through
 * these. SpProfileSearch and SpProfileLoadFromBuffer both hand the bytes to Open, which gives a
 * profile or null. SpCombineXforms turns a chain of profiles into a transform, and SpEvaluate
 * applies it. Open and SpCombineXforms empty last_error before they start and Little CMS fills it
 * through a handler, so SpGetErrorText has to be asked before the next such call.
 */
#include "Frameworks/KodakCMS/KodakCMS.h"

#include "Platform/Basics/Files.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <lcms2.h>
#include <sstream>
#include <utility>

namespace fs = std::filesystem;

struct SpProfileData {
    std::vector<uint8_t> bytes;
    std::string name;
    std::unique_ptr<void, decltype(&cmsCloseProfile)> opened{nullptr, cmsCloseProfile};
};

struct SpXformData {
    std::unique_ptr<void, decltype(&cmsDeleteTransform)> made{nullptr, cmsDeleteTransform};
    int from_channels = 0, to_channels = 0;
};

namespace {

std::string last_error;

void ListenForErrors() {
    // Cleared first, so that an older failure is not taken for one of the call that starts here.
    last_error.clear();
    cmsSetLogErrorHandler([](cmsContext, cmsUInt32Number, const char* text) { last_error = text; });
}

SpProfile Open(std::vector<uint8_t> bytes, std::string name) {
    ListenForErrors();
    auto profile = std::make_shared<SpProfileData>();
    profile->bytes = std::move(bytes);
    profile->name = std::move(name);
    if (profile->bytes.empty()) return nullptr;
    profile->opened.reset(cmsOpenProfileFromMem(profile->bytes.data(), static_cast<uint32_t>(profile->bytes.size())));
    return profile->opened ? profile : nullptr;
}

// A variable that is unset or empty counts as missing. With HOME=/home/me and no XDG variables
// this adds /home/me/.local/share/icc, /usr/local/share/color/icc and /usr/share/color/icc, in
// this order.
void AddDesktopFolders(std::vector<std::string>& folders) {
    const auto setting = [](const char* name, const std::string& otherwise) {
        const char* value = std::getenv(name);
        return value && *value ? value : otherwise;
    };
    folders.push_back(setting("XDG_DATA_HOME", setting("HOME", "") + "/.local/share") + "/icc");
    std::istringstream shared(setting("XDG_DATA_DIRS", "/usr/local/share:/usr/share"));
    for (std::string folder; std::getline(shared, folder, ':');)
        folders.push_back(folder + "/color/icc");
}

std::vector<fs::path> FilesBelow(const std::string& folder) {
    constexpr uintmax_t kLargestProfile = 32 << 20;
    std::vector<fs::path> files;
    // A missing folder sets error at once and gives an empty list. A file whose size cannot be had
    // is merely left out: file_size then returns the largest number there is, which is above the
    // limit.
    std::error_code error, ignored;
    for (fs::recursive_directory_iterator at(folder, fs::directory_options::skip_permission_denied, error), end;
         !error && at != end; at.increment(error))
        if (at->is_regular_file(ignored) && at->file_size(ignored) <= kLargestProfile) files.push_back(at->path());
    // A directory walk has no fixed order; sorting makes the same files come first when room runs
    // out.
    std::ranges::sort(files);
    return files;
}

uint32_t IntentOf(const SpLink& link) {
    switch (link.intent) {
    case SpRender::preferred:
        // The header may hold a number beyond the four intents; 7, for example, becomes 3, the
        // absolute one.
        return std::min<uint32_t>(cmsGetHeaderRenderingIntent(link.profile->opened.get()),
                                  INTENT_ABSOLUTE_COLORIMETRIC);
    case SpRender::perceptual:
        return INTENT_PERCEPTUAL;
    case SpRender::saturation:
        return INTENT_SATURATION;
    default:
        return INTENT_RELATIVE_COLORIMETRIC;
    }
}

} // namespace

std::string SpGetErrorText() { return last_error; }

std::vector<SpProfile> SpProfileSearch(std::vector<std::string> folders, size_t room) {
    AddDesktopFolders(folders);
    std::vector<SpProfile> found;
    for (const std::string& folder : folders)
        for (const fs::path& file : FilesBelow(folder)) {
            // This counts profiles, not files, so a file that cannot be read or opened takes up no
            // room.
            if (found.size() == room) return found;
            std::vector<uint8_t> bytes;
            if (ReadFile(file, &bytes) != noErr) continue;
            if (SpProfile profile = Open(std::move(bytes), file.filename())) found.push_back(std::move(profile));
        }
    return found;
}

std::vector<SpProfile> SpProfileSearchRefine(uint32_t device_class, std::span<const SpProfile> profiles) {
    std::vector<SpProfile> found;
    std::ranges::copy_if(profiles, std::back_inserter(found),
                         [=](const SpProfile& p) { return SpProfileGetHeader(p).device_class == device_class; });
    return found;
}

SpStatus SpProfileLoadFromBuffer(std::span<const uint8_t> bytes, SpProfile& profile) {
    profile = Open({bytes.begin(), bytes.end()}, "");
    return profile ? SpStatus::success : SpStatus::bad_profile;
}

SpHeader SpProfileGetHeader(const SpProfile& profile) {
    // A six-channel profile may say '6CLR' or 'MCH6'; both come out as 'MCH6', so callers compare
    // with one value.
    const cmsColorSpaceSignature space = cmsGetColorSpace(profile->opened.get());
    return {cmsGetDeviceClass(profile->opened.get()), space == cmsSig6colorData ? cmsSigMCH6Data : space};
}

std::string SpProfileGetName(const SpProfile& profile) { return profile->name; }

// The tag must be one that Little CMS reads as localized text, because the result is cast to that
// type without a check. More than 255 letters are cut off, and text is left alone when the answer
// is false.
bool SpProfileLoadTag(const SpProfile& profile, uint32_t tag, std::string& text) {
    const auto* texts =
        static_cast<const cmsMLU*>(cmsReadTag(profile->opened.get(), static_cast<cmsTagSignature>(tag)));
    char letters[256] = {};
    if (!texts || !cmsMLUgetASCII(texts, "en", "US", letters, sizeof letters)) return false;
    text = letters;
    return true;
}

const std::vector<uint8_t>& SpProfileSaveToBuffer(const SpProfile& profile) { return profile->bytes; }

SpStatus SpCombineXforms(std::span<const SpLink> chain, SpXform& transform) {
    ListenForErrors();
    transform = nullptr;
    if (chain.size() < 2 || !std::ranges::all_of(chain, [](const SpLink& link) { return link.profile != nullptr; }))
        return SpStatus::bad_profile;
    std::vector<cmsHPROFILE> profiles;
    std::vector<uint32_t> intents;
    std::vector<cmsBool> keeps_black;
    const auto add = [&](const SpLink& link) {
        profiles.push_back(link.profile->opened.get());
        intents.push_back(IntentOf(link));
        keeps_black.push_back(link.intent == SpRender::automatic);
    };
    for (const SpLink& link : chain) {
        add(link);
        // One entry in the list carries the colours one way, so a simulated device stands there
        // twice: first to take them with its own intent, then to give them back. RGB, simulated
        // press and screen become RGB, press, press, screen.
        if (link.role == SpRole::simulation) add({link.profile, SpRender::colorimetric, SpRole::input});
    }
    // 1 stands for a fully adapted observer. It matters for the absolute intent, which a preferred
    // link can yield.
    std::vector<double> adaptation(profiles.size(), 1);
    const uint32_t from = cmsFormatterForColorspaceOfProfile(profiles.front(), 1, false);
    const uint32_t to = cmsFormatterForColorspaceOfProfile(profiles.back(), 1, false);
    if (!from || !to) return SpStatus::bad_profile;
    auto combined = std::make_shared<SpXformData>();
    // Once made, the transform no longer needs the profiles, so SpXformData does not hold on to
    // them.
    combined->made.reset(cmsCreateExtendedTransform(nullptr, static_cast<uint32_t>(profiles.size()), profiles.data(),
                                                    keeps_black.data(), intents.data(), adaptation.data(), nullptr, 0,
                                                    from, to, 0));
    if (!combined->made) return SpStatus::incompatible;
    combined->from_channels = T_CHANNELS(from);
    combined->to_channels = T_CHANNELS(to);
    transform = std::move(combined);
    return SpStatus::success;
}

// The channel counts are checked, the buffer lengths are not: 10 pixels from RGB to CMYK read 30
// bytes and write 40. The transform must not be null, nor count negative, as it is made unsigned.
SpStatus SpEvaluate(const SpXform& transform, const uint8_t* from, int from_channels, uint8_t* to, int to_channels,
                    int count) {
    if (transform->from_channels != from_channels || transform->to_channels != to_channels)
        return SpStatus::incompatible;
    cmsDoTransform(transform->made.get(), from, to, static_cast<uint32_t>(count));
    return SpStatus::success;
}
