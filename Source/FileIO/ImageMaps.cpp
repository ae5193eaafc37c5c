/*
 * Writes the clickable areas of a document as text files in three formats. Each writer builds a
 * Map, which walks the document's items once and gathers those that are marked as areas and have
 * an address. The writer then appends its lines to the map's text, and Save puts the text into the
 * document's folder. save_image_maps runs the writers that are switched on, and the functions for
 * the default address keep the document's note and its flag together.
 */
#include "Source/FileIO/ImageMaps.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/FileIO/Backups.h"
#include "Source/FileIO/SavedFile.h"

#include <algorithm>
#include <cmath>

bool saveNCSAMap = false, saveCERNMap = false, saveClientSideMap = false;

namespace {

// No text of a document may begin a line of its own.
std::string one_line(std::string text) {
    // The character is taken as unsigned so that the bytes of UTF-8 from 0x80 up are kept. As a
    // signed char they would be negative and go with the control characters.
    std::erase_if(text, [](unsigned char c) { return c < ' ' || c == 0x7F; });
    return text;
}

// Each character is replaced once, from the original text, so the ampersands of the new entities
// are not escaped again. Quotes matter because names and addresses stand inside quoted attributes.
std::string for_html(const std::string& text) {
    std::string safe;
    for (const char c : text)
        safe += c == '&' ? "&amp;" : c == '<' ? "&lt;" : c == '>' ? "&gt;" : c == '"' ? "&quot;" : std::string(1, c);
    return safe;
}

std::string address_of(const cruiser& item) { return item.note ? one_line(UTF8FromPascal(item.note.get())) : ""; }

std::string pair(int x, int y) { return std::to_string(x) + ',' + std::to_string(y); }

struct Area {
    enum Form : uint8_t { None, Rectangle, Oval, Outline } form;
    std::string name, address;
    Rect box;
    bool is_shape = false;
    std::vector<std::string> corners = {};

    int X() const { return (box.left + box.right) / 2; }
    int Y() const { return (box.top + box.bottom) / 2; }
    int HalfWidth() const { return (box.right - box.left) / 2; }
    int HalfHeight() const { return std::abs((box.bottom - box.top) / 2); }
    // The smaller half, so that the circle stays inside the box: a box of 100 by 60 gives 30.
    int Radius() const { return std::min(HalfWidth(), HalfHeight()); }
    bool IsRound() const {
        // Round means that the halves differ by less than a fifth: 55 to 50 passes, 50 to 40 does
        // not. A height of zero is ruled out first, as it would be the divisor.
        return HalfHeight() && std::abs(1 - static_cast<float>(HalfWidth()) / static_cast<float>(HalfHeight())) < 0.2f;
    }
    std::string TopLeft() const { return pair(box.left, box.top); }
    std::string BottomRight() const { return pair(box.right, box.bottom); }
    std::string Corners(const char* before, const char* after) const {
        std::string all;
        for (const std::string& corner : corners)
            all += before + corner + after;
        return all;
    }
};

Area area_of(const cruiser& item) {
    // With several form flags set the first one in this order wins.
    const auto form = item.flags & kMapRectangle ? Area::Rectangle
                      : item.flags & kMapOval    ? Area::Oval
                      : item.flags & kMapOutline ? Area::Outline
                                                 : Area::None;
    Area area{form, one_line(UTF8FromPascal(item.name)), address_of(item), item.bounds};
    // From here on the item is known to be a shape, which the cast below relies on.
    if (item.kind != CruiserKind::Shape) return area;
    area.is_shape = true;
    // Rounds 16.16 numbers to the nearest whole one, halves upwards: 2.5 is 0x28000, becomes
    // 0x30000 and gives 3. The sum is made in 64 bits so that large values can't overflow.
    const auto whole = [](Fixed value) { return static_cast<int>((int64_t{value} + 0x8000) >> 16); };
    for (const control_point& point : static_cast<const shape&>(item).points())
        area.corners.push_back(pair(whole(point.point.xy[0]), whole(point.point.xy[1])));
    return area;
}

struct Map {
    // The document's note counts as the default address only while its flag is set.
    explicit Map(canvas& doc) : elsewhere(doc.flags & kMapDefault ? address_of(doc) : "") {
        int items = 0;
        CruiserIterator walk(&doc.children, true, true);
        // Every item the walk yields is counted, but one without an address gives no area, even if
        // it is marked as one.
        for (; const cruiser* item = walk.next_item(); ++items)
            if (item->flags & kMapArea && !address_of(*item).empty()) areas.push_back(area_of(*item));
        counts = std::to_string(items) + " total floaters, " + std::to_string(areas.size()) + " have URLs";
    }
    void putstr(const std::string& line) { text += line + '\r'; }

    int16_t Save(const canvas& doc, const std::string& name) const {
        const std::string folder = doc.getPathPOSIX().UTF8();
        // The folder's path is joined to the name as it is, with no separator added. The caller's
        // name already has the ending of the format.
        const OSErr error = write_file_of_user(folder + name, text);
        if (error == noErr) return 0;
        say_not_written(error, folder + name);
        return error == dskFulErr ? 1 : -1;
    }

    std::vector<Area> areas; // the lowest first
    std::string elsewhere, counts, text;
};

} // namespace

int16_t save_NCSA_map_data(canvas& doc, const std::string& picture_name) {
    Map map(doc);
    map.putstr("# NCSA image map of " + one_line(picture_name));
    map.putstr("");
    for (const Area& a : map.areas) {
        map.putstr("# " + a.name);
        if (a.form == Area::Rectangle) map.putstr("rect " + a.address + ' ' + a.TopLeft() + ' ' + a.BottomRight());
        // The circle is given by its centre and a point on its edge: centre 50,40 and radius 20
        // make "50,40 70,40". An oval is thus cut down to the circle that fits into it.
        if (a.form == Area::Oval)
            map.putstr("circle " + a.address + ' ' + pair(a.X(), a.Y()) + ' ' + pair(a.X() + a.Radius(), a.Y()));
        if (a.form == Area::Outline) map.putstr(a.is_shape ? "poly " + a.address + ' ' + a.Corners("", " ") : "");
    }
    if (!map.elsewhere.empty()) map.putstr("default " + map.elsewhere);
    map.putstr("");
    map.putstr("# " + map.counts);
    map.putstr("");
    return map.Save(doc, picture_name + ".NCSA.map");
}

int16_t save_CERN_map_data(canvas& doc, const std::string& picture_name) {
    Map map(doc);
    map.putstr("# CERN image map of " + one_line(picture_name));
    map.putstr("default");
    for (const Area& a : map.areas) {
        map.putstr("# " + a.name);
        if (a.form == Area::Rectangle)
            map.putstr("rectangle (" + a.TopLeft() + ") (" + a.BottomRight() + ") " + a.address);
        // Here the circle is its centre and the radius as a number, such as "(50,40) 20".
        if (a.form == Area::Oval)
            map.putstr("circle (" + pair(a.X(), a.Y()) + ") " + std::to_string(a.Radius()) + ' ' + a.address);
        if (a.form == Area::Outline) map.putstr((a.is_shape ? "polygon " + a.Corners("(", ") ") : "") + a.address);
    }
    if (!map.elsewhere.empty()) map.putstr("default " + map.elsewhere);
    map.putstr("# " + map.counts);
    map.putstr("");
    return map.Save(doc, picture_name + ".CERN.map");
}

int16_t save_client_side_map_data(canvas& doc, const std::string& picture_name) {
    Map map(doc);
    // Control characters go first, then the name is escaped once for both the comment and the
    // attribute.
    const std::string name = for_html(one_line(picture_name));
    map.putstr("<!-- Image map of " + name + " -->");
    map.putstr("<map name=\"" + name + "\">");
    std::ranges::reverse(map.areas); // a browser takes the first that fits
    // Leaves the tag open after the address, so that coordinates can follow or, for the default,
    // the bracket alone.
    const auto begin = [](const std::string& form, const std::string& address) {
        return "<area shape=\"" + form + "\" href=\"" + for_html(address) + '"';
    };
    for (const Area& a : map.areas) {
        const auto put = [&](const std::string& form, const std::string& places) {
            map.putstr(begin(form, a.address) + " coords=\"" + places);
        };
        if (a.form == Area::Oval && a.IsRound()) {
            put("circle", pair(a.X(), a.Y()) + ',' + std::to_string(a.Radius()) + "\">");
        } else if (a.form == Area::Rectangle || a.form == Area::Oval) {
            // A long oval is given as its whole box, since a circle inside it would miss much of
            // it.
            put("rect", a.TopLeft() + ',' + a.BottomRight() + "\">");
        } else if (a.form == Area::Outline) {
            if (a.is_shape) put("poly", a.Corners("", ","));
            map.putstr("\">");
            map.putstr("");
        }
    }
    if (!map.elsewhere.empty()) map.putstr(begin("default", map.elsewhere) + '>');
    map.putstr("</map>");
    map.putstr("");
    map.putstr("<!-- " + map.counts + " -->");
    map.putstr("");
    return map.Save(doc, picture_name + ".CS.htm");
}

// The first byte of a Pascal string is its length, so a default address alone is enough.
bool has_map_areas(canvas& doc) { return !Map(doc).areas.empty() || default_address(doc)[0]; }

const unsigned char* default_address(const canvas& doc) {
    // Static, so that the pointer to the empty string stays good after the return.
    static constexpr unsigned char kNone[1] = {};
    return doc.note ? doc.note.get() : kNone;
}

void set_default_address(canvas& doc, const unsigned char* address) {
    // The flag follows the address even when the text is the same as before; the note is replaced
    // and the document marked as changed only for a new text.
    doc.flags = address[0] ? doc.flags | kMapDefault : doc.flags & ~kMapDefault;
    if (TextOf(address) == TextOf(default_address(doc))) return;
    doc.AddNote(address);
    doc.dirty = true;
}

int16_t save_image_maps(canvas& doc, const std::string& picture_name) {
    // A format that is switched off counts as success, so the next one still gets its turn. The
    // first result other than 0 is kept and ends the work.
    int16_t result = saveNCSAMap ? save_NCSA_map_data(doc, picture_name) : int16_t{0};
    if (result == 0 && saveCERNMap) result = save_CERN_map_data(doc, picture_name);
    if (result == 0 && saveClientSideMap) result = save_client_side_map_data(doc, picture_name);
    return result;
}
