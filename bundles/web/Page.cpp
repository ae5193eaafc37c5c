/*
 * Shows one HTML document: litehtml parses and lays it out, Duktape runs its scripts, and the
 * desktop paints. The constructor parses, then Start loads frames and runs the scripts, so it has
 * to be called once the owner has stored the page. Clicks change the state in `controls` and run
 * the handlers of the elements; scripts come back through nativeSet and nativeGet. A frame is
 * another Page kept in the control of its element, and Draw and Click pass down to it.
 */
#include "bundles/web/Page.h"

#include <fstream>
#include <sstream>

namespace {

// A window's page has depth 0 and a frame one more than the page around it. Set asks for `depth <
// 3`, so the deepest frame has depth 3, which also ends pages that frame themselves.
constexpr int kDeepestFrame = 3;

// The sizes of select, input and iframe matter beyond looks: the library only keeps a box for
// them, which Draw fills and Click tests.
constexpr const char* kBaseStyles = R"(
html, body, div, p, h1, h2, h3, ul, ol { display: block }
head, script, style, link, title, option { display: none }
body { margin: 8px; color: CanvasText }
body html, body body { display: inline; margin: 0 !important }
p, ul, ol { margin: 1em 0 } ul, ol { padding-left: 20px } li { display: list-item; list-style-type: disc }
h1, h2, h3, b, strong { font-weight: bold } h1 { font-size: 2em } h2 { font-size: 1.5em } i, em { font-style: italic }
a { color: LinkText } br { display: block }
table { display: table } tbody { display: table-row-group } tr { display: table-row } td { display: table-cell }
img, select, input, iframe { display: inline-block }
select { width: 200px; height: 24px } input { width: 16px; height: 16px; vertical-align: middle }
iframe { width: 300px; height: 150px }
)";

// The little of the document model that scripts get.
constexpr const char* kModel = R"(
var window = this, location = {}, document = {getElementById: function (id) {
  var element = {};
  ['src', 'innerText', 'checked', 'selectedIndex'].forEach(function (name) {
    Object.defineProperty(element, name, {get: function () { return nativeGet(id, name); },
                                          set: function (value) { nativeSet(id, name, String(value)); }});
  });
  return element;
}};
Object.defineProperty(location, 'href', {set: function (link) { nativeSet('', 'href', String(link)); }});
)";

// Placements of elements count from the top of the document and need `origin` to become places in
// the window. The drawing callbacks get places that already include it, and so leave it out.
Rect rect_of(const litehtml::position& p, Point origin = {}) {
    return {static_cast<int16_t>(p.top() + origin.v), static_cast<int16_t>(p.left() + origin.h),
            static_cast<int16_t>(p.bottom() + origin.v), static_cast<int16_t>(p.right() + origin.h)};
}
// Red in the high byte, blue in the low one: 255, 128, 0 gives 0xFF8000. Alpha is dropped.
uint32_t packed(litehtml::web_color c) { return static_cast<uint32_t>(c.red << 16 | c.green << 8 | c.blue); }

// Finds plain "<script>" tags without attributes. When the closing tag is missing, the rest of the
// text is taken. The line end after each script keeps a comment in its last line from swallowing
// the next one.
std::string scripts_in(const std::string& html) {
    const std::string opening = "<script>";
    std::string scripts;
    for (size_t at = 0; (at = html.find(opening, at)) != html.npos;) {
        at += opening.size();
        scripts += html.substr(at, html.find("</script>", at) - at) + '\n';
    }
    return scripts;
}

// Start gives the page to the heap as its user data, which is how the static callbacks find their
// way back to it.
Page& page_of(duk_context* script) {
    duk_memory_functions heap;
    duk_get_memory_functions(script, &heap);
    return *static_cast<Page*>(heap.udata);
}

} // namespace

// A file that can't be opened gives an empty text, not an error.
std::string read_local(const QUrl& url) {
    std::ostringstream text;
    text << std::ifstream(url.toLocalFile().toStdString(), std::ios::binary).rdbuf();
    return text.str();
}

// Parsing already calls back into this page, for example into import_css, which reads `url`. So
// `document` must stay declared after the members that those callbacks use.
Page::Page(PageOwner& owner, QUrl address, const std::string& html, int depth)
    : owner(owner), url(std::move(address)), depth(depth), scripts(scripts_in(html)),
      document(ReadDocument(html.c_str(), this, kBaseStyles)) {}

Page::~Page() {
    document.reset(); // it gives its fonts back
    if (engine) duk_destroy_heap(engine);
}

// --- Scripts

void Page::Start() {
    // An id is needed since frames are kept and found by it. This comes before the test for local
    // files, so pages from the network get their frames too.
    for (const Element& frame : document->root()->select_all("iframe[id][src]"))
        Set(frame->get_attr("id"), "src", frame->get_attr("src"));
    // Without an engine Run does nothing, and that is what keeps scripts and handlers of other
    // pages from running.
    if (!url.isLocalFile()) return;
    engine = duk_create_heap(nullptr, nullptr, nullptr, this, nullptr);
    if (!engine) return;
    duk_push_c_function(engine, ScriptSets, 3);
    duk_put_global_string(engine, "nativeSet");
    duk_push_c_function(engine, ScriptGets, 2);
    duk_put_global_string(engine, "nativeGet");
    // The model makes `location`, so it runs before that object is fetched below, and the page's
    // scripts come last so that they find `hash` set.
    Run(kModel);
    duk_get_global_string(engine, "location");
    // An address ending in "#two" gives "#two", one without a fragment gives "#".
    duk_push_string(engine, ("#" + url.fragment()).toStdString().c_str());
    duk_put_prop_string(engine, -2, "hash");
    duk_pop(engine);
    Run(scripts);
}

// The protected call drops results and errors alike; what a script did before it failed stays
// done.
void Page::Run(const std::string& script) {
    if (engine) duk_peval_string_noresult(engine, script.c_str());
}

// Makes the attribute the body of a function whose `this` is the element:
// onclick="go(this.checked)" at id a runs go with the state of a. A missing attribute gives an
// empty body.
void Page::Handler(const Element& element, Text name) {
    Run(std::string("(function () {") + element->get_attr(name, "") + "}).call(document.getElementById('" +
        element->get_attr("id") + "'));");
}

duk_ret_t Page::ScriptSets(duk_context* script) {
    const auto text = [&](int i) { return duk_safe_to_string(script, i); };
    page_of(script).Set(text(0), text(1), text(2));
    return 0;
}

duk_ret_t Page::ScriptGets(duk_context* script) {
    // An id not seen before gets a fresh control here, unchecked and with index 0.
    const Control& control = page_of(script).controls[duk_safe_to_string(script, 0)];
    const std::string_view property = duk_safe_to_string(script, 1);
    if (property == "checked") return duk_push_boolean(script, control.checked), 1;
    if (property == "selectedIndex") return duk_push_int(script, control.selected), 1;
    // The number returned tells Duktape how many results lie on its stack, so other properties,
    // such as src, read as undefined.
    return 0;
}

// Scripts, Start and the window functions all change elements through here. An id that the
// document lacks changes nothing, not even `controls`.
void Page::Set(const std::string& id, const std::string& property, const std::string& value) {
    // The model sends this with an empty id, so it must be handled before the search for an
    // element.
    if (property == "href") return on_anchor_click(value.c_str(), nullptr);
    const Element element = document->root()->select_one("#" + id);
    if (!element) return;
    const bool isFrame = element->get_tagName() == std::string_view("iframe");
    if (property == "checked") controls[id].checked = value == "true";
    if (property == "selectedIndex") controls[id].selected = std::atoi(value.c_str());
    if (property == "innerText") {
        element->clearRecursive();
        // Escaped so that the value appears as text: "a<b" goes in as "a&lt;b" and makes no tag.
        const std::string html = QString::fromStdString(value).toHtmlEscaped().toStdString();
        AppendHtml(*document, *element, html.c_str());
    }
    if (property == "src" && !isFrame) {
        element->set_attr("src", value.c_str());
        // The image took its own copy of the source when it was parsed, so the attributes have to
        // be read again.
        element->parse_attributes();
    }
    // Only a local page may put a local file into a frame.
    if (const QUrl target = Resolved(value);
        property == "src" && isFrame && depth < kDeepestFrame && (url.isLocalFile() || !target.isLocalFile()))
        owner.Fetch(target, [=, this, page = std::weak_ptr(alive)](const std::string& html) {
            // The text arrives later, when this page may be gone. `alive` dies with the page, so
            // the weak pointer tells this before `this` is touched.
            if (page.expired()) return;
            controls[id].frame = std::make_shared<Page>(owner, target, html, depth + 1);
            controls[id].frame->Start();
        });
    // Redraws after each change to an element that exists; the text of a new frame asks for its
    // own redraw when it arrives.
    desktop->Invalidate(owner.window);
}

// --- The pointer

bool Page::Hover(int x, int y) {
    litehtml::position::vector changed;
    return document->on_mouse_over(x, y, x, y, changed);
}

// Looks at controls first and leaves the rest to the library. The loop meets every element with an
// id; those that are no frame, input or select fall through to the calls at the end.
void Page::Click(int x, int y) {
    for (const Element& element : FormControls()) {
        const litehtml::position box = element->get_placement();
        if (!box.is_point_inside(x, y)) continue;
        const std::string_view tag = element->get_tagName();
        Control& control = controls[element->get_attr("id")];
        // Turned into places within the frame: a click at 120, 90 in a box at 100, 50 becomes 20,
        // 40. That fits because frames are drawn unscrolled.
        if (control.frame) return control.frame->Click(x - box.x, y - box.y);
        if (tag == "input") {
            // Changed before the handler runs, so that it reads the new state.
            control.checked = !control.checked;
            return Handler(element, "onclick");
        }
        if (tag == "select") {
            const int chosen = desktop->Choose(owner.window, rect_of(box, origin), control.options, control.selected);
            // Stores the choice and compares it with the former one, so choosing the same option
            // again runs no handler.
            if (std::exchange(control.selected, chosen) != chosen) Handler(element, "onchange");
            return;
        }
    }
    litehtml::position::vector changed;
    // Tells the library which element lies under the pointer, as the button calls act on that one.
    // A link then comes back through on_anchor_click.
    document->on_mouse_over(x, y, x, y, changed);
    document->on_lbutton_down(x, y, x, y, changed);
    document->on_lbutton_up(x, y, x, y, changed);
}

void Page::on_anchor_click(Text link, const Element& anchor) {
    // The program's own links are handed on letter by letter.
    const bool own = strncasecmp(link, "umbrane:", 8) == 0;
    if (own && url.isLocalFile()) return owner.Act(link);
    // `anchor` is null when a script sets href, which then stays in this window; a target of
    // whatever value asks for a new one. An own link on a page from the network meets neither
    // branch and is dropped.
    if (!own) owner.Follow(Resolved(link), anchor && anchor->get_attr("target"), !url.isLocalFile());
}

// --- Drawing

void Page::Draw(const Rect& area, const Rect& limit, int scrolled) {
    // Set before render, during which the library may ask get_client_rect for this size.
    place = area;
    // With the area at 20 and 50 scrolled away, the document begins at -30, above the window's
    // edge.
    origin = {static_cast<int16_t>(area.top - scrolled), area.left};
    // The part shared by both, so that a frame never paints outside the page around it.
    const Rect clip{std::max(area.top, limit.top), std::max(area.left, limit.left), std::min(area.bottom, limit.bottom),
                    std::min(area.right, limit.right)};
    // Laid out anew at each drawing. Height, Hover and Click work with the layout made here.
    document->render(area.right - area.left);
    desktop->Clip(clip);
    const litehtml::position shown(clip.left, clip.top, clip.right - clip.left, clip.bottom - clip.top);
    document->draw(0, origin.h, origin.v, &shown);
    for (const Element& element : FormControls()) {
        const std::string_view tag = element->get_tagName();
        const Control& control = controls[element->get_attr("id")];
        const Rect box = rect_of(element->get_placement(), origin);
        const auto chosen = static_cast<size_t>(control.selected);
        // Set again for each element, because a frame drawn before has narrowed it to its own box.
        desktop->Clip(clip);
        if (tag == "input") desktop->CheckBox(box, control.checked);
        // An index beyond the options shows an empty text; a negative one became a huge size_t and
        // ends up there too.
        if (tag == "select") desktop->Select(box, chosen < control.options.size() ? control.options[chosen] : "");
        if (control.frame) control.frame->Draw(box, clip, 0);
    }
}

// The handle is the address of a WebFont, which the library holds until it gives it back to
// delete_font. Weights from 600 count as bold, and each style but the normal one as italic.
Page::Handle Page::create_font(Text, int size, int weight, litehtml::font_style style, unsigned,
                               litehtml::font_metrics* metrics) {
    auto* font = new WebFont{size, weight >= 600, style != litehtml::font_style()};
    desktop->Measure(*font);
    metrics->ascent = font->ascent;
    metrics->descent = font->descent;
    metrics->height = font->ascent + font->descent;
    metrics->x_height = size / 2;
    metrics->draw_spaces = false;
    return reinterpret_cast<Handle>(font);
}

void Page::draw_text(Handle, Text text, Handle handle, litehtml::web_color colour, const litehtml::position& at) {
    const WebFont& font = *reinterpret_cast<WebFont*>(handle);
    // The library gives the top of the text, the desktop wants the baseline: top 100 with an
    // ascent of 11 gives 111.
    desktop->Text({static_cast<int16_t>(at.y + font.ascent), static_cast<int16_t>(at.x)}, text, font, packed(colour));
}

void Page::draw_list_marker(Handle, const litehtml::list_marker& marker) {
    // Half the width as radius makes a disc, whatever marker the style asks for.
    desktop->Fill(rect_of(marker.pos), marker.pos.width / 2, packed(marker.color));
}

// The colour goes first so that the image lies on it. A colour with alpha 0 is left out, others
// are painted solid, and the top left radius serves for all corners.
void Page::DrawGround(const litehtml::background_paint& ground) {
    if (ground.color.alpha)
        desktop->Fill(rect_of(ground.clip_box), ground.border_radius.top_left_x, packed(ground.color));
    if (ground.image.empty()) return;
    const litehtml::position at(ground.position_x, ground.position_y, ground.image_size.width,
                                ground.image_size.height);
    desktop->Image(rect_of(at), LocalPath(ground.image.c_str()));
}

// Paints each side as a solid strip inside the box, whatever its visible style. With x 10, width
// 100 and a right border of 2, that strip runs from 108 to 110. Later sides cover the corners of
// earlier ones.
void Page::draw_borders(Handle, const litehtml::borders& borders, const litehtml::position& p, bool) {
    const auto side = [](const litehtml::border& border, const litehtml::position& strip) {
        if (border.width > 0 && border.style > litehtml::border_style_hidden)
            desktop->Fill(rect_of(strip), 0, packed(border.color));
    };
    side(borders.top, {p.x, p.y, p.width, borders.top.width});
    side(borders.left, {p.x, p.y, borders.left.width, p.height});
    side(borders.bottom, {p.x, p.bottom() - borders.bottom.width, p.width, borders.bottom.width});
    side(borders.right, {p.right() - borders.right.width, p.y, borders.right.width, p.height});
}

// Pages from the network get an empty path here, both for the size of an image and for its
// drawing.
std::string Page::LocalPath(Text link) const {
    return url.isLocalFile() ? Resolved(link).toLocalFile().toStdString() : "";
}

void Page::get_image_size(Text source, Text, litehtml::size& size) {
    const Point pixels = desktop->ImageSize(LocalPath(source));
    size.width = pixels.h;
    size.height = pixels.v;
}

void Page::import_css(std::string& text, const std::string& link, std::string&) {
    // Otherwise `text` stays as the library passed it.
    if (url.isLocalFile()) text = read_local(Resolved(link));
}

void Page::get_client_rect(litehtml::position& client) const {
    client = {0, 0, place.right - place.left, place.bottom - place.top};
}
