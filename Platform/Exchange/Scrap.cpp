/*
 * Keeps one clipboard state for the whole program and translates between its own flavours and the
 * desktop's types. A copy begins with ClearCurrentScrap; flavours are then put or promised, and
 * their types offered outside, while promised bytes are made when somebody asks for them. What
 * another program has copied is read at the first question that names the current reference.
 * Clearing, like news of a change from outside, raises the counter behind the reference, so that
 * calls with an older one are refused instead of mixing two contents.
 */
#include "Platform/Exchange/Scrap.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "Platform/Events/EventInternals.h"

#include <cstring>

namespace {

constexpr const char* kPlainText = "text/plain";
constexpr const char* kUnicodeText = "text/plain;charset=utf-8";
constexpr const char* kPng = "image/png";
constexpr const char* kPictures[] = {kPng, "image/bmp", "image/tiff", "image/jpeg"};

struct Flavor {
    ScrapFlavorType type = 0;
    uint32_t flags = 0;
    std::optional<std::vector<uint8_t>> data; // none: promised, or a picture that isn't stored
};

struct {
    // Cast to a pointer, this number is the ScrapRef; it is compared, never dereferenced. It
    // starts at 1, so the first reference isn't null.
    uintptr_t state = 1;
    bool own = false;
    bool read = false;                // another program's contents are known
    std::vector<std::string> offered; // since the clipboard was cleared
    std::vector<Flavor> flavors;
    std::optional<ImagePixels> picture; // the program's own, once somebody has asked for it
    std::vector<uint8_t> png;           // in its place, once another program has
    ScrapPromiseKeeperUPP keeper = nullptr;
    const void* keeperData = nullptr;
} scrap;

ScrapRef Reference() { return reinterpret_cast<ScrapRef>(scrap.state); }

std::vector<uint8_t> Bytes(std::string_view text) { return {text.begin(), text.end()}; }
std::string_view Text(const std::vector<uint8_t>& data) {
    return {reinterpret_cast<const char*>(data.data()), data.size()};
}

// A line feed becomes a carriage return, but one that follows a carriage return is dropped: a CR
// LF b LF c ends as a CR b CR c. Zeros at the end go, too.
std::string TextFromDesktop(const std::vector<uint8_t>& data) {
    std::string lines;
    const std::string_view text = Text(data);
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\n' && i > 0 && text[i - 1] == '\r') continue;
        lines += text[i] == '\n' ? '\r' : text[i];
    }
    while (lines.ends_with('\0'))
        lines.pop_back();
    return lines;
}

std::vector<uint8_t> TextForDesktop(std::string text) {
    std::ranges::replace(text, '\r', '\n');
    return Bytes(text);
}

std::optional<ImagePixels> PixelsOf(const std::vector<uint8_t>& data) {
    Handle block = nullptr;
    if (PtrToHand(data.data(), &block, static_cast<int32_t>(data.size())) != noErr) return {};
    const OwnedHandle picture(block);
    return PixelsFromPicture(reinterpret_cast<PicHandle>(block));
}

// Compares beginnings, so that text/plain also finds text/plain;charset=utf-8.
bool Offers(const std::vector<std::string>& types, std::string_view type) {
    return std::ranges::any_of(types, [type](const std::string& offered) { return offered.starts_with(type); });
}

std::optional<ImagePixels> ImageFromDesktop() {
    Host& host = CurrentHost();
    if (const std::string file = host.CopiedPictureFile(); !file.empty()) return ReadImageFile(file);
    const std::vector<std::string> types = host.ClipboardTypes();
    for (const char* type : kPictures)
        if (Offers(types, type))
            if (auto image = DecodeImage(host.ClipboardData(type))) return image;
    return {};
}

Flavor* Find(ScrapFlavorType type) {
    const auto found = std::ranges::find(scrap.flavors, type, &Flavor::type);
    return found == scrap.flavors.end() ? nullptr : &*found;
}

// Asks the promise keeper when the flavour is still owed; null when there is none.
Flavor* Delivered(ScrapFlavorType type) {
    const Flavor* flavor = Find(type);
    // A picture may have been delivered as pixels or PNG, with no data in the flavour. Without
    // this test the keeper would be asked again each time.
    const bool isPicture = type == kScrapFlavorTypePicture && (scrap.picture || !scrap.png.empty());
    const bool isThere = flavor && (flavor->data || isPicture);
    if (flavor && !isThere && scrap.keeper) scrap.keeper(Reference(), type, const_cast<void*>(scrap.keeperData));
    // Looked up anew, because the keeper delivers through PutScrapFlavor, which may add a flavour
    // and so move the vector's elements.
    return Find(type);
}

// Null when there is none, or a damaged one.
const ImagePixels* PictureOf(const Flavor* flavor) {
    if (!scrap.picture && flavor) scrap.picture = flavor->data ? PixelsOf(*flavor->data) : DecodeImage(scrap.png);
    return scrap.picture ? &*scrap.picture : nullptr;
}

// Gives the flavour's bytes, after asking for them if they were promised. A picture held only as
// pixels or PNG becomes a PICT here and is stored, so the next request finds it ready. The pointer
// holds only until the flavours change.
const std::vector<uint8_t>* DataOf(ScrapFlavorType type) {
    Flavor* flavor = Delivered(type);
    const bool isOwed = flavor && !flavor->data && type == kScrapFlavorTypePicture;
    if (const ImagePixels* picture = isOwed ? PictureOf(flavor) : nullptr) {
        const OwnedHandle stored(reinterpret_cast<Handle>(
            PictureFromPixels(picture->pixels.data(), picture->width, picture->height, picture->width)));
        if (stored) flavor->data.emplace(*stored.get(), *stored.get() + GetHandleSize(stored.get()));
    }
    return flavor && flavor->data ? &*flavor->data : nullptr;
}

// For text the UTF-8 flavour goes first, since it may have characters that the Mac Roman one
// lacks. A promise that isn't kept gives an empty result.
std::vector<uint8_t> ProvideToDesktop(const std::string& type) {
    if (type == kPng) {
        const ImagePixels* picture = scrap.png.empty() ? PictureOf(Delivered(kScrapFlavorTypePicture)) : nullptr;
        if (picture) scrap.png = EncodePNG(*picture);
        // From here on the PNG alone stands for the picture, so that not both are kept; PictureOf
        // decodes it when pixels are wanted again.
        if (!scrap.png.empty()) scrap.picture.reset();
        return scrap.png;
    }
    if (const auto* whole = DataOf(kScrapFlavorTypeUTF8)) return TextForDesktop(std::string(Text(*whole)));
    const std::vector<uint8_t>* data = DataOf(kScrapFlavorTypeText);
    return data ? TextForDesktop(UTF8FromMacRoman(Text(*data))) : std::vector<uint8_t>();
}

// Only once for each copy: on Wayland the desktop refuses a second offer after the same key press, and the library then
// believes that the clipboard is still the program's own.
void OfferToDesktop() {
    std::vector<std::string> types;
    if (Find(kScrapFlavorTypeText)) types = {kUnicodeText, kPlainText};
    if (Find(kScrapFlavorTypePicture)) types.emplace_back(kPng);
    // A promise that is delivered later leaves the types as they were, so it ends here and makes
    // no second offer.
    if (types == scrap.offered) return;
    scrap.offered = types;
    CurrentHost().OfferClipboard(std::move(types), ProvideToDesktop);
}

void ForgetPicture() {
    scrap.picture.reset();
    scrap.png = {};
}

void ReadFromDesktop() {
    if (scrap.own || scrap.read) return;
    // Set before the desktop is asked, so that a reading that brought nothing isn't repeated until
    // ClipboardChanged.
    scrap.read = true;
    scrap.flavors.clear();
    Host& host = CurrentHost();
    const std::vector<std::string> types = host.ClipboardTypes();
    if (types.empty())
        return; // or the program that has copied hangs, and the next question would wait for seconds, too
    const bool file = !host.CopiedPictureFile().empty();
    if (file || std::ranges::any_of(kPictures, [&](const char* type) { return Offers(types, type); }))
        scrap.flavors.push_back({kScrapFlavorTypePicture, 0, {}});
    if (file || !Offers(types, kPlainText)) return; // a file's name is offered as text
    const std::string text = TextFromDesktop(host.ClipboardData(kPlainText));
    scrap.flavors.push_back({kScrapFlavorTypeText, 0, Bytes(MacRomanFromUTF8(text))});
    if (!FitsMacRoman(text)) scrap.flavors.push_back({kScrapFlavorTypeUTF8, 0, Bytes(text)});
}

bool IsCurrent(ScrapRef reference) {
    if (reference != Reference()) return false;
    ReadFromDesktop();
    return true;
}

} // namespace

void ClipboardChanged() {
    ++scrap.state;
    scrap.own = scrap.read = false;
    scrap.flavors.clear();
    ForgetPicture();
    scrap.keeper = nullptr;
}

OSStatus GetCurrentScrap(ScrapRef* reference) {
    GlanceAtDesktop();
    *reference = Reference();
    return noErr;
}

OSStatus GetScrapFlavorFlags(ScrapRef reference, ScrapFlavorType type, uint32_t* flags) {
    if (!IsCurrent(reference)) return internalScrapErr;
    const Flavor* flavor = Find(type);
    if (!flavor) return noTypeErr;
    *flags = flavor->flags;
    return noErr;
}

// Learning the size makes the data: a promised flavour is delivered or a picture converted, and
// the result is kept for the call that fetches it.
OSStatus GetScrapFlavorSize(ScrapRef reference, ScrapFlavorType type, int32_t* size) {
    *size = 0;
    return GetScrapFlavorData(reference, type, size, nullptr);
}

OSStatus GetScrapFlavorData(ScrapRef reference, ScrapFlavorType type, int32_t* size, void* data) {
    if (!IsCurrent(reference)) return internalScrapErr;
    const std::vector<uint8_t>* found = DataOf(type);
    if (!found) return noTypeErr;
    const auto whole = static_cast<int32_t>(found->size());
    // With room for 10 bytes and a flavour of 25, 10 are copied and the size becomes 25, which
    // tells the caller that some are missing.
    if (data && *size > 0) std::memcpy(data, found->data(), std::min(*size, whole));
    *size = whole;
    return noErr;
}

std::optional<ImagePixels> GetScrapPicture(ScrapRef reference) {
    if (!IsCurrent(reference) || !Find(kScrapFlavorTypePicture)) return {};
    if (!scrap.own) return ImageFromDesktop();
    const ImagePixels* picture = PictureOf(Delivered(kScrapFlavorTypePicture));
    return picture ? std::optional(*picture) : std::nullopt;
}

OSStatus ClearCurrentScrap() {
    ++scrap.state;
    scrap.own = true;
    scrap.flavors.clear();
    ForgetPicture();
    scrap.keeper = nullptr;
    scrap.offered.clear();
    return noErr;
}

OSStatus PutScrapFlavor(ScrapRef reference, ScrapFlavorType type, uint32_t flags, int32_t size, const void* data) {
    // Another program's contents can't be added to. ClearCurrentScrap must come first, and the
    // reference be fetched after it, since clearing makes the old one stale.
    if (reference != Reference() || !scrap.own) return internalScrapErr;
    if (size < 0 && data) return paramErr;
    Flavor* flavor = Find(type);
    // The flags are taken only for a new flavour; one that is put again, as when a promise is
    // delivered, keeps its first flags.
    if (!flavor) flavor = &scrap.flavors.emplace_back(Flavor{type, flags, {}});
    const auto* bytes = static_cast<const uint8_t*>(data);
    // What is promised anew is no longer as it was.
    flavor->data = size < 0 ? std::nullopt : std::optional(std::vector<uint8_t>(bytes, bytes + size));
    if (type == kScrapFlavorTypePicture) ForgetPicture();
    OfferToDesktop();
    return noErr;
}

OSStatus PutScrapPicture(ScrapRef reference, ImagePixels picture) {
    // Enters the flavour without data first. That call forgets any earlier picture, so the pixels
    // must be set after it.
    const OSStatus error =
        PutScrapFlavor(reference, kScrapFlavorTypePicture, kScrapFlavorMaskNone, kScrapFlavorSizeUnknown, nullptr);
    if (error == noErr) scrap.picture = std::move(picture);
    return error;
}

OSStatus SetScrapPromiseKeeper(ScrapRef reference, ScrapPromiseKeeperUPP keeper, const void* data) {
    if (reference != Reference()) return internalScrapErr;
    scrap.keeper = keeper;
    scrap.keeperData = data;
    return noErr;
}
