/*
 * Builds colour transforms from the profiles that the current style names and runs pixels through
 * them for printers, the screen, scans and imported pictures. Initialize finds the profiles,
 * completes the style and combines the lasting transforms; those for scans and imports are made by
 * their own prepare calls, which must come before the pixels. The style's arrows choose the chain
 * of profiles for each transform. A way that is closed or lacks a profile leaves its transform
 * null, and conversions then answer not_available and write nothing.
 */
#include "Source/Colour/KodakEngine.h"

#include "Platform/Basics/CoreFoundation.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Workspaces/ContentsManager.h"

#include <algorithm>
#include <strings.h>

namespace {

// The ways between the devices that a style can open.
enum Arrow : size_t {
    // Indexes into the style's arrows. The unnamed ones count on from kToComposite, so
    // kToSeparations is 4 and kSeparationsToComposite is 8.
    kFromInput = 0,
    kToComposite = 3,
    kToSeparations,
    kToMonitor,
    kCompositeToMonitor,
    kSeparationsToMonitor,
    kSeparationsToComposite
};
// What the style does with the profile of an exchanged picture: take the usual one or a fixed one.
// Any other stored value means no profile.
enum Action : int32_t { kUsual, kConstant };
constexpr int kColours = 3, kFourInks = 4, kSixInks = 6;

// True when there is nothing to tell.
bool kodak_error(SpStatus status) {
    if (status == SpStatus::success) return true;
    constexpr int16_t kTexts = 15501, kFailed = 1, kIncompatible = 4;
    // An incompatible transform gets its own message even when the engine offers a text; other
    // failures show that text, or a general message when it is empty.
    const std::string text = SpGetErrorText();
    if (status == SpStatus::incompatible || text.empty())
        stop_alert(kTexts, status == SpStatus::incompatible ? kIncompatible : kFailed, nullptr);
    else
        error(text.c_str());
    return false;
}

bool combine(std::span<const SpLink> links, SpXform& transform) {
    return kodak_error(SpCombineXforms(links, transform));
}

// Styles store profiles by this text and find_profile compares it exactly, so a change in how it
// is put together would empty the fields of saved styles. Maker and model are used when both tags
// load, then the description, then the profile's name.
std::string GetProfileDesc(const SpProfile& profile) {
    std::string maker, model;
    if (SpProfileLoadTag(profile, 'dmnd', maker) && SpProfileLoadTag(profile, 'dmdd', model))
        return maker + ' ' + model;
    return SpProfileLoadTag(profile, 'desc', model) ? model : SpProfileGetName(profile);
}

// The profile of a field of the style; a field that names none of these is emptied.
SpProfile find_profile(std::string& field, std::span<const SpProfile> group) {
    // When two profiles share a description, the first in the group is taken.
    const auto found = field.empty() ? group.end() : std::ranges::find(group, field, GetProfileDesc);
    if (found != group.end()) return *found;
    field.clear();
    return nullptr;
}

// Pixels go through a transform in pieces, as bytes from the highest channel down.
constexpr int kPiece = 512;

// The pixel 0x00112233 becomes 11 22 33 with three channels and 00 11 22 33 with four.
void spread(const uint32_t* from, int count, int channels, uint8_t* to) {
    for (int i = 0; i < count; ++i)
        for (int channel = channels; channel-- > 0;)
            *to++ = static_cast<uint8_t>(from[i] >> 8 * channel);
}

CMMResult to_bytes(const SpXform& transform, const uint32_t* from, int from_channels, uint8_t* to, int to_channels,
                   int count) {
    if (!transform) return CMMResult::not_available;
    uint8_t bytes[kPiece * kFourInks];
    // 1200 pixels go as pieces of 512, 512 and 176. After a failure the pieces already converted
    // stay in `to`.
    for (int done = 0; done < count; done += kPiece) {
        const int piece = std::min(kPiece, count - done);
        spread(from + done, piece, from_channels, bytes);
        if (SpEvaluate(transform, bytes, from_channels, to + ptrdiff_t{done} * to_channels, to_channels, piece) !=
            SpStatus::success)
            return CMMResult::failed;
    }
    return CMMResult::done;
}

CMMResult to_pixels(const SpXform& transform, const uint32_t* from, int from_channels, uint32_t* to, int to_channels,
                    int count) {
    if (!transform) return CMMResult::not_available;
    // Between two sets of three colours the top byte isn't part of the colour and is carried over.
    // With four inks on either side it holds an ink, so nothing of it is kept.
    const uint32_t kept = from_channels == kColours && to_channels == kColours ? 0xFF000000 : 0;
    // Room for four channels at most, which is why six inks go through to_bytes and never come
    // here.
    uint8_t bytes[kPiece * kFourInks];
    for (int done = 0; done < count; done += kPiece) {
        const int piece = std::min(kPiece, count - done);
        const CMMResult result = to_bytes(transform, from + done, from_channels, bytes, to_channels, piece);
        if (result != CMMResult::done) return result;
        // The whole piece has been read by now, so `from` and `to` may be the same array.
        const uint8_t* byte = bytes;
        for (int i = done; i < done + piece; ++i) {
            // The first byte ends up in the highest channel used, the reverse of spread.
            uint32_t pixel = 0;
            for (int channel = 0; channel < to_channels; ++channel)
                pixel = pixel << 8 | *byte++;
            to[i] = pixel | (from[i] & kept);
        }
    }
    return CMMResult::done;
}

} // namespace

// --- Profiles and transforms

void CKodakCML::Initialize(CCMStyleList& styles) {
    const std::string name = ContentsManager::DefaultFileName(ContentType::ColorProfiles);
    TQzStringUTF8 users;
    ContentsManager::GetInstance()->GetUserFolder()->GetFileFullPathName(users);
    Initialize(styles, {users.UTF8() + name, ShippedFile(name)});
}

void CKodakCML::Initialize(CCMStyleList& styles, std::vector<std::string> folders) {
    constexpr size_t kMostProfiles = 200;
    // All profiles and transforms are dropped after the search, so with no profiles or no chosen
    // style the object stays empty and converts nothing.
    const std::vector<SpProfile> installed = SpProfileSearch(std::move(folders), kMostProfiles);
    *this = {};
    // Without any, something is wrong with the installation, not with the style: it stays as it is.
    if (installed.empty()) return error("get_all_profiles returned NULL");
    StyleInfoRecStruct* chosen = styles.GetCurrentStyle();
    if (!chosen) return;
    // This comes first because it empties fields whose profile is gone, which the ini file should
    // then show, and because it sets the profiles and the style that RebuildTransforms reads.
    CompleteOptions(*chosen, installed);
    styles.update_ini_file();
    RebuildTransforms();
}

void CKodakCML::CompleteOptions(StyleInfoRecStruct& chosen, std::span<const SpProfile> installed) {
    // The standard profile classes for scanners, printers and monitors.
    const std::vector<SpProfile> inputs = SpProfileSearchRefine('scnr', installed);
    const std::vector<SpProfile> outputs = SpProfileSearchRefine('prtr', installed);
    const std::vector<SpProfile> monitors = SpProfileSearchRefine('mntr', installed);
    // Internal and RGB exchange profiles may be of either class. Monitors come first, so they win
    // when a scanner has the same description.
    std::vector<SpProfile> of_light = monitors;
    of_light.insert(of_light.end(), inputs.begin(), inputs.end());

    internal = find_profile(chosen.internal_profile, of_light);
    input = find_profile(chosen.input_profile, inputs);
    monitor = find_profile(chosen.monitor_profile, monitors);
    composite = find_profile(chosen.composite_printer_profile, outputs);
    separations = find_profile(chosen.separations_printer_profile, outputs);
    const auto exchange = [](StyleInfoRecStruct::Exchange& fields, std::span<const SpProfile> group) {
        return ExchangeProfiles{find_profile(fields.default_import, group), find_profile(fields.constant_import, group),
                                find_profile(fields.constant_export, group)};
    };
    rgb = exchange(chosen.rgb, of_light);
    cmyk = exchange(chosen.cmyk, outputs);
    // Copied last, so that this copy also has the emptied fields.
    style = chosen;
}

SpRender CKodakCML::GetCurrentIRGBRenderIntent() const {
    constexpr SpRender kIntents[] = {SpRender::automatic, SpRender::preferred, SpRender::perceptual,
                                     SpRender::colorimetric, SpRender::saturation};
    const auto chosen = static_cast<size_t>(style.rendering_intent);
    // The style's number is an index into the table: 3 gives colorimetric. A negative one becomes
    // huge as size_t and, like any other beyond the table, gives perceptual.
    return chosen < std::size(kIntents) ? kIntents[chosen] : SpRender::perceptual;
}

// The chain must not be empty, as its ends are overwritten below. In internal, separations,
// monitor the first becomes the input with intent `first`, the last the output with intent `last`,
// and separations is simulated with the style's own intent.
std::vector<SpLink> CKodakCML::Links(const Chain& chain, SpRender first, SpRender last) const {
    std::vector<SpLink> links;
    for (const SpProfile& profile : chain)
        links.push_back({profile, GetCurrentIRGBRenderIntent(), SpRole::simulation});
    links.front() = {chain.front(), first, SpRole::input};
    links.back() = {chain.back(), last, SpRole::output};
    return links;
}

// An empty chain means that no open way leads to the composite printer. The direct arrow wins over
// the way through the separations.
CKodakCML::Chain CKodakCML::CompositeChain() const {
    const auto& open = style.arrows;
    if (!composite) return {};
    if (open[kToComposite]) return {internal, composite};
    if (open[kToSeparations] && open[kSeparationsToComposite] && separations) return {internal, separations, composite};
    return {};
}

// The direct arrow wins, then the way through the separations, then the one through the composite
// printer. That last one can itself pass through the separations, which makes a chain of four
// profiles.
CKodakCML::Chain CKodakCML::PreviewChain() const {
    const auto& open = style.arrows;
    if (!monitor) return {};
    if (open[kToMonitor]) return {internal, monitor};
    if (open[kToSeparations] && open[kSeparationsToMonitor] && separations) return {internal, separations, monitor};
    Chain chain = open[kCompositeToMonitor] ? CompositeChain() : Chain();
    // Without a way to the composite printer the chain must stay empty: the monitor alone has no
    // source.
    if (!chain.empty()) chain.push_back(monitor);
    return chain;
}

// Relies on the transforms being null at the start, as Initialize leaves them, since a closed way
// is skipped and not cleared. The first failure ends the work, and transforms made before it stay
// in use.
bool CKodakCML::RebuildTransforms() {
    if (!internal) return false;
    const SpRender intent = GetCurrentIRGBRenderIntent();
    if (style.arrows[kToSeparations] && separations &&
        !combine(Links({internal, separations}, SpRender::colorimetric, intent), to_separations))
        return false;
    if (const Chain chain = CompositeChain(); !chain.empty()) {
        std::vector<SpLink> links = Links(chain, SpRender::preferred, intent);
        if (!combine(links, to_composite)) return false;
        // The way back runs through the same profiles with the same intents, from last to first.
        std::ranges::reverse(links);
        if (!combine(links, from_composite)) return false;
    }
    const Chain chain = PreviewChain();
    // Two profiles are internal and monitor, with no printer between them. With three or more a
    // printer is simulated, so the first link takes the style's intent.
    const SpRender first = chain.size() == 2 ? SpRender::preferred : intent;
    // No way to the screen is no failure: `preview` stays null and pixels are not matched.
    return chain.empty() || combine(Links(chain, first, SpRender::preferred), preview);
}

// --- Printers

bool CKodakCML::CompositeIs(uint32_t space) const {
    // A printer counts when both directions exist. They are tested first because the header can be
    // read only from a profile that was found.
    return to_composite && from_composite && SpProfileGetHeader(composite).space == space;
}

bool CKodakCML::SeparationsAre(uint32_t space) const {
    return to_separations && SpProfileGetHeader(separations).space == space;
}

CMMResult CKodakCML::ConvertRGBtoRGB(const uint32_t* from, uint8_t* to, int count) {
    // One transform serves printers with three, four or six channels, so each conversion first
    // checks for the printer that fits its channel count. Otherwise the engine would be given the
    // wrong number of bytes for a pixel.
    if (!IsRGBConversionAvailable()) return CMMResult::not_available;
    return to_bytes(to_composite, from, kColours, to, kColours, count);
}

CMMResult CKodakCML::ConvertRGBtoCMYK(const uint32_t* from, uint32_t* to, int count) {
    if (!IsCMYKConversionAvailable()) return CMMResult::not_available;
    return to_pixels(to_composite, from, kColours, to, kFourInks, count);
}

CMMResult CKodakCML::ConvertCMYKtoRGB(const uint32_t* from, uint32_t* to, int count) {
    if (!IsCMYKConversionAvailable()) return CMMResult::not_available;
    return to_pixels(from_composite, from, kFourInks, to, kColours, count);
}

CMMResult CKodakCML::ConvertRGBtoHexachrome(const uint32_t* from, uint8_t* to, int count) {
    if (!IsHexachromeConversionAvailable()) return CMMResult::not_available;
    // Six inks don't fit into a 32-bit pixel, so `to` needs six bytes for each.
    return to_bytes(to_composite, from, kColours, to, kSixInks, count);
}

CMMResult CKodakCML::ConvertInternalToSepPrinter(const uint32_t* from, void* to, int count) {
    // The separations profile decides the layout of `to`: 100 pixels take 600 bytes with six inks
    // and 400 as packed four-ink pixels. The caller has to provide for the right one.
    if (IsSepsHexachromeConversionAvailable())
        return to_bytes(to_separations, from, kColours, static_cast<uint8_t*>(to), kSixInks, count);
    return to_pixels(to_separations, from, kColours, static_cast<uint32_t*>(to), kFourInks, count);
}

// --- The screen

CMMResult CKodakCML::MatchPixelsPreview(const uint32_t* from, uint32_t* to, int count) {
    const CMMResult result = to_pixels(preview, from, kColours, to, kColours, count);
    // With the transform dropped, later calls answer not_available, so the message isn't repeated
    // for each piece of the screen.
    if (result == CMMResult::failed) {
        preview = nullptr; // before the message, which redraws windows
        kodak_error(SpStatus::incompatible);
    }
    return result;
}

CMMResult CKodakCML::OutputPreview(const BitMap& from, uint32_t* to, const Rect& area) {
    // Without a transform no row is touched. An empty area counts as done.
    CMMResult result = preview ? CMMResult::done : CMMResult::not_available;
    const auto* pixels = reinterpret_cast<const uint32_t*>(from.baseAddr);
    for (int y = area.top; y < area.bottom && result == CMMResult::done; ++y) {
        // The same offset is used on both sides, so `to` must be laid out like `from`. With 400
        // bytes to a row and bounds from 0, 0, row 2 and column 5 are at 2 * 100 + 5 = 205.
        const ptrdiff_t at = ptrdiff_t{y - from.bounds.top} * (from.rowBytes / 4) + area.left - from.bounds.left;
        result = to_pixels(preview, pixels + at, kColours, to + at, kColours, area.right - area.left);
    }
    return result;
}

// --- Pictures that come and go

bool CKodakCML::PrepareTransformForAcquiredImage() {
    // The profiles and the arrow are tested before combining, so no null profile gets into the
    // links. MatchPixelsAcquire depends on this having succeeded.
    return input && internal && style.arrows[kFromInput] &&
           combine(Links({input, internal}, SpRender::preferred, GetCurrentIRGBRenderIntent()), acquire);
}

CMMResult CKodakCML::MatchPixelsAcquire(const uint32_t* from, uint32_t* to, int count) {
    return to_pixels(acquire, from, kColours, to, kColours, count);
}

CMMResult CKodakCML::SetImportProfile(std::span<const uint8_t> profile) {
    // Forgets the former picture's profile first, so that a picture with none, or with one that
    // can't be read, falls back on the style's default import profile.
    embedded = nullptr;
    return !profile.empty() && kodak_error(SpProfileLoadFromBuffer(profile, embedded)) ? CMMResult::done
                                                                                       : CMMResult::failed;
}

CMMResult CKodakCML::PrepareImportTransform(CMMSpace space) {
    import = nullptr;
    const bool inks = space == CMMSpace::cmyk;
    const ExchangeProfiles& profiles = inks ? cmyk : rgb;
    const int32_t action = (inks ? style.cmyk : style.rgb).import_action;
    // A constant import profile overrides the one that came with the picture; the usual action
    // prefers the picture's own and then the style's default.
    const SpProfile source = action == kConstant ? profiles.constant_import
                             : action != kUsual  ? nullptr
                             : embedded          ? embedded
                                                 : profiles.default_import;
    if (!internal || !source) return CMMResult::failed;
    // Nothing needs converting between equal profiles. `import` stays null although the result is
    // done, so ApplyImportTransform then answers not_available and leaves `to` alone.
    if (strcasecmp(GetProfileDesc(source).c_str(), GetProfileDesc(internal).c_str()) == 0) return CMMResult::done;
    return combine(Links({source, internal}, SpRender::preferred, GetCurrentIRGBRenderIntent()), import)
               ? CMMResult::done
               : CMMResult::failed;
}

CMMResult CKodakCML::PrepareIETransform(CMMSpace first, CMMSpace second) {
    // A space of none is skipped, so two of them count as done. The first failure ends the
    // preparation.
    for (const CMMSpace space : {first, second})
        if (space != CMMSpace::none && PrepareImportTransform(space) != CMMResult::done) return CMMResult::failed;
    return CMMResult::done;
}

CMMResult CKodakCML::ApplyImportTransform(const uint32_t* from, uint32_t* to, int count, CMMSpace space) {
    // The value of CMMSpace is used as the number of channels, so the two must stay in step.
    return to_pixels(import, from, static_cast<int>(space), to, kColours, count);
}

std::vector<uint8_t> CKodakCML::GetExportProfile(CMMSpace space) {
    const bool inks = space == CMMSpace::cmyk;
    const int32_t action = (inks ? style.cmyk : style.rgb).export_action;
    // By default inks are described by the separations profile and RGB by the internal one. An
    // empty result means that there is no profile to go with the picture.
    const SpProfile profile = action == kConstant ? (inks ? cmyk : rgb).constant_export
                              : action != kUsual  ? nullptr
                              : inks              ? separations
                                                  : internal;
    return profile ? SpProfileSaveToBuffer(profile) : std::vector<uint8_t>();
}
