#include "Source/Shell/Welcome/BrandedWindow.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Platform/Look/Look.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Palettes/SmallPictures.h"

#include <filesystem>

namespace {
constexpr int16_t kBrandTexts = 9880, kHTMLFolder = 4, kCopyrightText = 12;
}

std::string BuildVersionString() { return "1.0.0.0"; }

std::string GetHTMLPath() { return ShippedFile(IndexedString(kBrandTexts, kHTMLFolder)) + '/'; }

std::vector<std::string> files_in(const std::string& folder, std::string_view extension) {
    std::vector<std::string> paths;
    std::vector<FolderEntry> entries;
    ListFolder(folder, &entries);
    // The extension is passed without its dot and compared without regard to case, so "html" also
    // finds "Page.HTML".
    const std::string wanted = '.' + std::string(extension);
    for (const FolderEntry& entry : entries)
        if (const std::filesystem::path path = std::filesystem::path(folder) / entry.name;
            !entry.isFolder && !entry.name.starts_with('.') &&
            strcasecmp(path.extension().c_str(), wanted.c_str()) == 0)
            paths.push_back(path);
    // Sorted by bytes, which puts "B.html" before "a.html".
    std::ranges::sort(paths);
    return paths;
}

CBrandedWindow::~CBrandedWindow() {
    // Kept aside, so that the window can still be disposed of whatever Destroy does to the member.
    if (const WindowRef own = window) {
        Destroy();
        DisposeWindow(own);
    }
    if (group) ReleaseWindowGroup(group);
}

// --- The layout

void CBrandedWindow::Load(const std::string& folder, const char* layout, const char* pictureName) {
    // A layout that can't be read is passed over, and the items keep what they had.
    Tessary::Umbrane::XML::Document file;
    if (file.load(TQzStringUTF8::FromUTF8(folder + layout)) && file.root()) ProcessXML(*file.root());
    picture = NativePicture::Load(TQzStringUTF8::FromUTF8(folder + pictureName));
    // Set after the layout, so the real version replaces any text given there.
    items[kVersion].text = BuildVersionString();
}

const CBrandedWindow::Node* CBrandedWindow::ForPlatform(const Node& root, const std::string& name) {
    const Node* first = root.children.firstOf(name);
    // An element not marked for this platform gives way to the next of the same name, which is
    // taken without looking at its mark. Null when there is none.
    return !first || first->attributes["platform"] == "mac" ? first : root.children.nextOf(name);
}

Rect CBrandedWindow::PlaceOf(const Node& node) {
    const int x = Number(node, "x"), y = Number(node, "y");
    return make_rect(y, x, y + Number(node, "height"), x + Number(node, "width"));
}

void CBrandedWindow::ProcessXML(const Node& root) {
    // These names have to stand in the order of the items' indices.
    constexpr const char* kNames[] = {"major-message", "minor-message", "version", "copyright"};
    for (size_t i = 0; i < items.size(); ++i) {
        const Node* element = ForPlatform(root, kNames[i]);
        if (!element) continue;
        // Set before the element is read, so a text in the layout takes precedence.
        if (i == kCopyright) items[i].text = UTF8FromMacRoman(IndexedString(kBrandTexts, kCopyrightText));
        LoadXmlNode(items[i], *element);
    }
}

// Whatever the element doesn't mention stays as it was in the item.
void CBrandedWindow::LoadXmlNode(TextItem& item, const Node& element) {
    if (const Node* font = element.children.firstOf("font")) {
        item.size = static_cast<int16_t>(Number(*font, "size"));
        item.face = font->attributes["face"];
    }
    if (const Node* colour = element.children.firstOf("color")) {
        // The channels are shifted in one after another: 255, 128 and 0 become 0xFF8000.
        item.colour = 0;
        for (const char* channel : {"red", "green", "blue"})
            item.colour = item.colour << 8 | static_cast<uint8_t>(Number(*colour, channel));
    }
    if (const Node* place = element.children.firstOf("layout")) item.bounds = PlaceOf(*place);
    if (const Node* text = element.children.firstOf("text")) item.text = text->attributes["data"];
}

// --- The window

bool CBrandedWindow::DoDialog(bool show) {
    constexpr int kAbovePalettes = 5;
    if (!picture) return false;
    const Rect bounds =
        centred_rect(ScreenBounds(), static_cast<int>(picture->getHeight()), static_cast<int>(picture->getWidth()));
    WindowRef made = nullptr;
    if (CreateNewWindow(kPlainWindowClass, kWindowNoActivatesAttribute, &bounds, &made) != noErr) return false;
    KeepOnMonitor(made);
    // The calls below use the window member, so Init has to come before them.
    Init(made);
    CreateWindowGroup(kWindowGroupAttrMoveTogether, &group);
    SetWindowGroupParent(group, GetWindowGroupOfClass(kFloatingWindowClass));
    SetWindowGroupLevel(group, kAbovePalettes);
    SetWindowGroup(window, group);
    ShowHide(window, show);
    DrawWindow();
    return true;
}

void CBrandedWindow::Centre() {
    Rect place;
    GetWindowBounds(window, kWindowContentRgn, &place);
    place = centred_rect(ScreenBounds(), RectHeightOf(place), RectWidthOf(place));
    MoveWindow(window, place.left, place.top, false);
    KeepOnMonitor(window);
}

void CBrandedWindow::SetInfo(const unsigned char* major, const unsigned char* minor) {
    // A Pascal string begins with its length, so null and empty both mean that this message stays.
    const bool hasMajor = major && major[0], hasMinor = minor && minor[0];
    if (!hasMajor && !hasMinor) return; // what is shown stays
    if (hasMajor) items[kMajor].text = UTF8FromPascal(major);
    if (hasMinor) items[kMinor].text = UTF8FromPascal(minor);
    DrawWindow();
    PresentScreen();
}

void CBrandedWindow::DrawWindow() {
    CGContextRef context = nullptr;
    if (!window || QDBeginCGContext(GetWindowPort(window), &context) != noErr) return;
    const PortGuard port(GetWindowPort(window));
    // The picture covers the earlier texts, so it has to be painted before the new ones.
    DrawWindowBackground(context);
    QDEndCGContext(GetWindowPort(window), &context);
    DisplayText();
}

void CBrandedWindow::DrawWindowBackground(CGContextRef context) {
    CGContextDrawImage(context, CGRectMake(0, 0, picture->getWidth(), picture->getHeight()), picture->GetPicture());
}

void CBrandedWindow::DisplayText() {
    for (const TextItem& item : items) {
        // Family 0 is the system font, used when the layout names no face or one that is not
        // installed.
        int16_t family = 0;
        if (!item.face.empty()) GetFNum(PStr(MacRomanFromUTF8(item.face)), &family);
        Look::paragraph(item.bounds, item.text, {family, item.size}, item.colour, Look::Align::centre);
    }
}
