/*
 * Turns source elements into Mac resources: alerts, dialogs, menus, strings and data described
 * field by field. MakeRecords chooses a maker by the element's tag; the maker checks the
 * attributes, builds the bytes in a BigWriter and hands them to the output. Alerts, dialogs and
 * bare item lists share AddItems, which may also write a control record for an item before it
 * writes the list itself. Input that breaks a rule throws a Fault that carries the element
 * concerned.
 */
#include "Tools/ResourceMaker/Records.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"

#include <algorithm>
#include <cstdlib>
#include <set>

namespace {

constexpr int kCentredWindow = 0x300A; // in the upper part of the main screen
constexpr int kHiddenDistance = 16384; // to the right, as hiding an item moves it

struct Size {
    int width = 0;
    int height = 0;
};

Size AreaOf(const Element& e) { return {e.Number("width", 1, 4000), e.Number("height", 1, 4000)}; }

// --- Items of dialogs ---

enum class Content { kTitle, kNothing, kControl, kId };
// The content tells ItemData what follows the item's head: letters, nothing, or a number of two
// bytes. The controlKind counts only for items with a control record.
struct ItemKind {
    const char* tag;
    uint8_t code;
    bool enabled;
    Content content;
    int controlKind;
};
// Pop-up, slider and scroll bar share code 7 and differ only in the kind written to their control
// record.
constexpr ItemKind kItemKinds[] = {
    {"button", 4, true, Content::kTitle, 0},    {"checkbox", 5, true, Content::kTitle, 0},
    {"radio", 6, true, Content::kTitle, 0},     {"popup", 7, true, Content::kControl, 400},
    {"slider", 7, true, Content::kControl, 48}, {"scrollbar", 7, true, Content::kControl, 16},
    {"text", 8, false, Content::kTitle, 0},     {"edit", 16, true, Content::kTitle, 0},
    {"icon", 32, false, Content::kId, 0},       {"picture", 64, false, Content::kId, 0},
    {"user", 0, true, Content::kNothing, 0},
};
// Joined to the code of an item: a disabled text is 8 + 128 = 136.
constexpr uint8_t kDisabled = 128;

// A control of its own record, which the item names. A pop-up keeps its menu and the width of its title in the range.
int AddControl(const Element& item, const ItemKind& kind, const Rect& bounds, Output& output) {
    const bool isPopup = std::string_view(kind.tag) == "popup";
    const int lowest = isPopup ? item.Number("menu", -32768, 32767) : item.Number("min", -32768, 32767, 0);
    const int highest = isPopup ? item.Number("title-width", 0, 2000, 0) : item.Number("max", -32768, 32767, 100);
    BigWriter control;
    control.PutRect(bounds).Short(item.Number("value", -32768, 32767, 0)).Byte(1).Byte(0);
    // The highest value comes before the lowest in the record, the other way round from the
    // reading above.
    control.Short(highest).Short(lowest).Short(kind.controlKind).Int(0).Pascal(item.Text());
    // The counter belongs to the output and not to the dialog, so the controls of two dialogs get
    // different numbers.
    const int id = output.nextControl++;
    output.add({'CNTL', static_cast<int16_t>(id), {}, control.Release()}, item);
    return id;
}

// Makes the bytes that AddItems writes after the length byte of an item. For a control it also
// adds the control's record to the output, so it must run just once for each item.
std::vector<uint8_t> ItemData(const Element& item, const ItemKind& kind, const Rect& bounds, Output& output) {
    BigWriter data;
    switch (kind.content) {
    case Content::kTitle: {
        const std::string text = item.Text();
        // AddItems keeps the length in a single byte.
        if (text.size() > 255) throw Fault(item, "longer than 255 letters");
        data.Text(text);
        break;
    }
    case Content::kControl:
        data.Short(AddControl(item, kind, bounds, output));
        break;
    case Content::kId:
        // The attribute has the same name as the tag: an icon item gives its number in "icon", a
        // picture in "picture".
        data.Short(item.Number(kind.tag, -32768, 32767));
        break;
    case Content::kNothing:
        break;
    }
    return data.Release();
}

// Writes the item list of a dialog, sorted by the items' own numbers and not by their order in the
// source. The area serves only to check the places.
void AddItems(const Element& owner, Size area, Output& output) {
    std::vector<const Element*> items(owner.children.size());
    for (const auto& item : owner.children) {
        const auto n = static_cast<size_t>(item->Number("n", 1, 255));
        // No number may exceed the count and none may come twice, so after this loop every slot is
        // filled and the next loop may use the pointers unchecked. With three items numbered 1, 2
        // and 4, the 4 is refused.
        if (n > items.size())
            throw Fault(*item,
                        "item " + std::to_string(n) + " of " + std::to_string(items.size()) + ": a number is left out");
        if (items[n - 1]) throw Fault(*item, "a second item " + std::to_string(n));
        items[n - 1] = item.get();
    }
    BigWriter list;
    // The list begins with its count less one: three items give 2, and an empty list gives -1.
    list.Short(static_cast<int>(items.size()) - 1);
    for (const Element* item : items) {
        item->Allow(
            {"n", "at", "enabled", "hidden", "menu", "title-width", "min", "max", "value", "icon", "picture", "use"});
        const auto* kind = std::ranges::find(kItemKinds, std::string_view(item->tag), &ItemKind::tag);
        if (kind == std::end(kItemKinds)) throw Fault(*item, "no such item: " + item->tag);
        const bool hidden = item->Flag("hidden");
        // A hidden item may leave out its place and then gets an empty rectangle at the corner.
        const std::vector<int> at = hidden && !item->Has("at") ? std::vector<int>(4) : item->Numbers("at", 4);
        // Checked before a hidden item is moved, since its shifted place would lie outside any
        // dialog.
        if (at[0] < 0 || at[1] < 0 || at[2] < 0 || at[3] < 0 || at[0] + at[2] > area.width ||
            at[1] + at[3] > area.height)
            throw Fault(*item, "item " + item->Attribute("n") + " reaches out of its dialog");
        // A hidden item at left 20 is written at 16404. With areas of at most 4000 the right edge
        // stays below 20385, which fits 16 bits.
        const Rect bounds = RectOf(at[0] + (hidden ? kHiddenDistance : 0), at[1], at[2], at[3]);
        const std::vector<uint8_t> data = ItemData(*item, *kind, bounds, output);
        const bool enabled = item->Flag("enabled", kind->enabled);
        // The four zero bytes keep room for the handle that the Dialog Manager puts there in
        // memory.
        list.Int(0).PutRect(bounds).Byte(static_cast<uint8_t>(kind->code | (enabled ? 0 : kDisabled)));
        // The length is the true one, without the filling byte that keeps the next item at an even
        // offset: five letters give the length 5, the letters and one zero.
        list.Byte(static_cast<uint8_t>(data.size())).Bytes(data).Zeros(data.size() & 1);
    }
    // The list takes the id of its owner, and the alert or dialog record names that same id.
    output.add({'DITL', IdOf(owner), {}, list.Release()}, owner);
}

void MakeAlert(const Element& e, Output& output) {
    e.Allow({"id", "name", "use", "width", "height", "default"});
    const Size area = AreaOf(e);
    // Four times the same: shown, one sound, and the highest bit for item 2.
    const int stages = e.Number("default", 1, 2, 1) == 2 ? 0xDDDD : 0x5555;
    BigWriter alert;
    alert.PutRect(RectOf(0, 0, area.width, area.height)).Short(IdOf(e)).Short(stages).Short(kCentredWindow);
    Add(output, e, 'ALRT', alert);
    AddItems(e, area, output);
}

void MakeDialog(const Element& e, Output& output) {
    e.Allow({"id", "name", "use", "width", "height", "title", "window", "close", "visible"});
    static const std::map<std::string, int> kWindows = {
        {"movable", 5}, {"plain", 1}, {"document", 4}, {"floating", 1057}};
    const auto window = kWindows.find(e.Attribute("window", "movable"));
    if (window == kWindows.end()) throw Fault(e, "no such window: " + e.Attribute("window"));
    const Size area = AreaOf(e);
    BigWriter dialog;
    dialog.PutRect(RectOf(0, 0, area.width, area.height)).Short(window->second);
    // Each flag fills the first byte of a pair. The four zero bytes are the reference value, and
    // the id after them is that of the item list.
    dialog.Byte(e.Flag("visible")).Byte(0).Byte(e.Flag("close")).Byte(0).Int(0).Short(IdOf(e));
    // The fields before the title take 20 bytes. "Open" adds 5 with its length byte, which makes
    // 25, so one zero follows and the window's position starts at 26. The size is asked only after
    // the title has been written, because C++17 works out the left part of such a chain first.
    dialog.Pascal(e.TextAttribute("title")).Zeros(dialog.Size() & 1).Short(kCentredWindow);
    Add(output, e, 'DLOG', dialog);
    AddItems(e, area, output);
}

// An item list without a window of its own. Width and height are not stored; they only bound the
// items.
void MakeItems(const Element& e, Output& output) {
    e.Allow({"id", "use", "width", "height"});
    AddItems(e, AreaOf(e), output);
}

// --- Menus ---

int StyleOf(const Element& item) {
    static const std::map<std::string, int> kStyles = {{"bold", 1}, {"italic", 2}, {"underline", 4}};
    int style = 0;
    // Each word sets one bit, so "bold italic" gives 3 and a repeated word changes nothing.
    for (const std::string& word : Words(item.Attribute("style"))) {
        if (!kStyles.contains(word)) throw Fault(item, "no such style: " + word);
        // A pop-up has no default for its menu, while the range of the other controls falls back
        // to 0 to 100.
        style |= kStyles.at(word);
    }
    return style;
}

void MakeMenu(const Element& e, Output& output) {
    e.Allow({"id", "name", "use", "title", "enabled"});
    static const std::map<std::string, int> kMarks = {{"", 0}, {"check", 0x12}, {"diamond", 0x13}, {"bullet", 0xA5}};
    constexpr int kHasSubmenu = 0x1B;
    // Bit 0 stands for the whole menu and bit n for item n, counted from 1.
    uint32_t enabled = e.Flag("enabled", true) ? 0xFFFFFFFF : 0xFFFFFFFE;
    BigWriter items;
    int n = 0;
    for (const auto& item : e.children) {
        ++n;
        item->Allow({"key", "mark", "submenu", "icon", "style", "enabled", "use"});
        const bool divider = item->tag == "divider";
        if (!divider && item->tag != "item") throw Fault(*item, "a menu has items and dividers, no " + item->tag);
        // A divider as item 3 clears bit 3, which leaves 0xFFFFFFF7 in an enabled menu. The flags
        // have no bits for items from 32 on, and shifting by 32 or more would be undefined.
        if (n < 32 && (divider || !item->Flag("enabled", true))) enabled &= ~(uint32_t{1} << n);
        const std::string text = divider ? "-" : item->Text();
        const std::string key = item->TextAttribute("key");
        // The list ends with a zero byte, and an empty text would write just that as its length.
        if (text.empty()) throw Fault(*item, "an item without a text ends the menu");
        if (key.size() > 1) throw Fault(*item, "a shortcut is one letter");
        if (!kMarks.contains(item->Attribute("mark"))) throw Fault(*item, "no such mark: " + item->Attribute("mark"));
        // The default 0 lies outside the permitted range and so can only mean that there is no
        // submenu.
        const int submenu = item->Number("submenu", 1, 255, 0);
        // Stored as the distance from 256: icon 257 becomes 1, and an item without an icon gets 0.
        const int icon = item->Number("icon", 257, 511, 256) - 256;
        // A submenu takes over two bytes: its sign stands in place of the shortcut, and its id
        // below in place of the mark. A shortcut or mark given along with a submenu is therefore
        // not written.
        const int keyCode = submenu ? kHasSubmenu : key.empty() ? 0 : static_cast<uint8_t>(key[0]);
        items.Pascal(text).Byte(static_cast<uint8_t>(icon)).Byte(static_cast<uint8_t>(keyCode));
        items.Byte(static_cast<uint8_t>(submenu ? submenu : kMarks.at(item->Attribute("mark"))));
        items.Byte(static_cast<uint8_t>(StyleOf(*item)));
    }
    BigWriter menu;
    // The eight zeros cover the menu's size, its definition and a filler; the zero at the end
    // closes the items.
    menu.Short(IdOf(e)).Zeros(8).Int(enabled).Pascal(e.TextAttribute("title")).Bytes(items.Data()).Byte(0);
    Add(output, e, 'MENU', menu);
}

void MakeMenuBar(const Element& e, Output& output) {
    e.Allow({"id", "name", "use", "menus"});
    const std::vector<int> menus = e.Numbers("menus", 0);
    BigWriter bar;
    // This is the full count, not one less as in an item list.
    bar.Short(static_cast<int>(menus.size()));
    for (const int menu : menus)
        bar.Short(menu);
    Add(output, e, 'MBAR', bar);
}

void MakeString(const Element& e, Output& output) {
    e.Allow({"id", "name", "use"});
    if (e.Text().size() > 255) throw Fault(e, "longer than 255 letters");
    BigWriter text;
    text.Pascal(e.Text());
    Add(output, e, 'STR ', text);
}

// --- Records field by field ---

double RealNumber(const Element& e, const std::string& word) {
    char* end = nullptr;
    const double value = std::strtod(word.c_str(), &end);
    // strtod stops at the first character it cannot use, so anything left over, as in "1.5x", is
    // refused. An empty word leaves nothing over and needs its own test.
    if (word.empty() || *end) throw Fault(e, '"' + word + "\" is no number");
    return value;
}

void PutHex(const Element& e, BigWriter& out) {
    std::string digits;
    // The words are joined before they are cut into pairs, so spaces may fall anywhere: "1 23 4"
    // gives the bytes 0x12 and 0x34.
    for (const std::string& word : Words(e.rawText))
        digits += word;
    if (digits.size() % 2) throw Fault(e, "half a byte");
    for (size_t i = 0; i < digits.size(); i += 2)
        out.Byte(static_cast<uint8_t>(ParseNumber(e, "0x" + digits.substr(i, 2), 0, 255)));
}

void PutTextField(const Element& e, BigWriter& out) {
    const std::string text = e.Text();
    // For "pascal" the length byte counts as part of the field. With size 8, "abc" is written as
    // 3, the letters and four zeros; as "chars" it is the letters and five zeros. Without a size
    // the field is just as long as its content.
    const size_t used = text.size() + (e.tag == "pascal");
    const auto size = static_cast<size_t>(e.Number("size", 0, 65535, static_cast<int>(used)));
    if (used > size || (e.tag == "pascal" && text.size() > 255)) throw Fault(e, "the text is longer than its field");
    if (e.tag == "pascal") out.Byte(static_cast<uint8_t>(text.size()));
    out.Text(text).Zeros(size - used);
}

void PutFields(const Element& parent, BigWriter& out) {
    using Put = void (*)(const Element&, const std::string&, BigWriter&);
    // The whole-number fields but "long64" take both signed and unsigned values: in a "byte", -1
    // and 255 write the same 0xFF. "fixed" is rounded to the nearest step.
    static const std::map<std::string, Put> kFields = {
        {"byte", [](auto& e, auto& w, auto& out) { out.Byte(static_cast<uint8_t>(ParseNumber(e, w, -128, 255))); }},
        {"short", [](auto& e, auto& w, auto& out) { out.Short(static_cast<int>(ParseNumber(e, w, -32768, 65535))); }},
        {"int",
         [](auto& e, auto& w, auto& out) { out.Int(static_cast<uint32_t>(ParseNumber(e, w, INT32_MIN, UINT32_MAX))); }},
        {"long64",
         [](auto& e, auto& w, auto& out) { out.template Put<int64_t>(ParseNumber(e, w, INT64_MIN, INT64_MAX)); }},
        {"fixed", [](auto& e, auto& w,
                     auto& out) { out.Int(static_cast<uint32_t>(std::llround(RealNumber(e, w) * kFixedOne))); }},
        {"float", [](auto& e, auto& w, auto& out) { out.template Put<float>(static_cast<float>(RealNumber(e, w))); }},
        {"double", [](auto& e, auto& w, auto& out) { out.template Put<double>(RealNumber(e, w)); }},
        {"code", [](auto& e, auto& w, auto& out) { out.Int(FourCharacters(e, w)); }},
        {"zeros", [](auto& e, auto& w, auto& out) { out.Zeros(static_cast<size_t>(ParseNumber(e, w, 0, 1 << 24))); }},
    };
    for (const auto& field : parent.children) {
        if (field->tag == "repeat") {
            // The children are read anew on each pass, and repeats may be nested. Zero times
            // writes nothing.
            for (int i = field->Number("times", 0, 65535); i > 0; --i)
                PutFields(*field, out);
        } else if (field->tag == "hex") {
            PutHex(*field, out);
        } else if (field->tag == "pascal" || field->tag == "chars") {
            PutTextField(*field, out);
        } else if (kFields.contains(field->tag)) {
            // One element may hold several values: a "short" with "1 2 3" writes six bytes, and an
            // empty one writes none.
            for (const std::string& word : Words(field->rawText))
                kFields.at(field->tag)(*field, word, out);
        } else {
            throw Fault(*field, "no such field: " + field->tag);
        }
    }
}

void MakeData(const Element& e, Output& output) {
    e.Allow({"id", "name", "use", "type", "file"});
    BigWriter data;
    // The bytes of the file come first and the fields are added after them, so either may be used
    // alone.
    if (e.Has("file")) {
        std::vector<uint8_t> bytes;
        if (ReadFile(output.folder + '/' + e.Attribute("file"), &bytes) != noErr)
            throw Fault(e, e.Attribute("file") + " cannot be read");
        data.Bytes(bytes);
    }
    PutFields(e, data);
    Add(output, e, FourCharacters(e, e.Attribute("type")), data);
}

} // namespace

int16_t IdOf(const Element& e) { return static_cast<int16_t>(e.Number("id", -32768, 32767)); }
// Takes left before top, but a Rect holds top, left, bottom, right: RectOf(10, 20, 100, 50) gives
// {20, 10, 70, 110}.
Rect RectOf(int left, int top, int width, int height) {
    return {static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(top + height),
            static_cast<int16_t>(left + width)};
}
void Add(Output& output, const Element& e, OSType type, BigWriter& data) {
    output.add({type, IdOf(e), e.TextAttribute("name"), data.Release()}, e);
}

OSType FourCharacters(const Element& element, const std::string& text) {
    // Converted first, so that each character is one byte and the length can be tested. "STR" gets
    // the space that its type needs, and the first character ends up in the highest byte.
    std::string code = MacRomanFromUTF8(text, 0);
    if (code.size() == 3) code += ' ';
    if (code.size() != 4) throw Fault(element, '"' + text + "\" has not four characters");
    return GetBig<uint32_t>(code.data());
}

// An unknown tag answers false and throws nothing, which leaves the decision to the caller.
// PaletteMaker::MenuOf also comes through here with a menu it has put together itself.
bool MakeRecords(const Element& entry, Output& output) {
    static const std::map<std::string, void (*)(const Element&, Output&)> kMakers = {
        {"alert", MakeAlert},   {"dialog", MakeDialog},   {"items", MakeItems},
        {"menu", MakeMenu},     {"menubar", MakeMenuBar}, {"text", MakeString},
        {"cursor", MakeCursor}, {"icon", MakeIcon},       {"data", MakeData},
    };
    const auto maker = kMakers.find(entry.tag);
    if (maker == kMakers.end()) return false;
    maker->second(entry, output);
    return true;
}
