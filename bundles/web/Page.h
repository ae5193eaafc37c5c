// One HTML document with its scripts, form controls and frames.
#pragma once

#include "bundles/web/Litehtml.h"
#include "bundles/web/Velmora.h"

#include <QUrl>
#include <duktape.h>
#include <map>

extern WebDesktop* desktop;

// What a page asks of the window that shows it.
struct PageOwner {
    virtual ~PageOwner() = default;
    virtual void Follow(const QUrl& link, bool newWindow, bool fromNetwork) = 0;
    virtual void Act(const std::string& link) = 0; // one of the program's scheme
    // Hands over the text later, unless the window has gone on to another page.
    virtual void Fetch(const QUrl& url, std::function<void(const std::string&)> take) = 0;
    WindowRef window = nullptr;
};

std::string read_local(const QUrl& url);

// A page from the network runs no scripts and sees no local files.
class Page : PageContainer {
public:
    Page(PageOwner& owner, QUrl url, const std::string& html, int depth = 0);
    virtual ~Page();
    void Start(); // runs its scripts and loads its frames

    void Draw(const Rect& place, const Rect& clip, int scrolled);
    int Height() const { return document->height(); }
    // Places count from the top of the document.
    bool Hover(int x, int y); // true when it looks different now
    void Click(int x, int y);

    void Run(const std::string& script);
    void AddOption(const std::string& id, const std::string& text) { controls[id].options.push_back(text); }
    void Set(const std::string& id, const std::string& property, const std::string& value);

private:
    struct Control {
        std::vector<std::string> options;
        int selected = 0;
        bool checked = false;
        std::shared_ptr<Page> frame;
    };
    using Element = litehtml::element::ptr;
    using Text = const char*;
    using Handle = litehtml::uint_ptr;

    static duk_ret_t ScriptSets(duk_context* script);
    static duk_ret_t ScriptGets(duk_context* script);
    QUrl Resolved(const std::string& link) const { return url.resolved(QUrl(QString::fromStdString(link))); }
    std::string LocalPath(Text link) const;
    auto FormControls() const { return document->root()->select_all("[id]"); }
    void Handler(const Element& element, Text name);

    Handle create_font(Text, int size, int weight, litehtml::font_style, unsigned, litehtml::font_metrics*) override;
    void delete_font(Handle font) override { delete reinterpret_cast<WebFont*>(font); }
    int text_width(Text text, Handle font) override { return desktop->Width(text, *reinterpret_cast<WebFont*>(font)); }
    void draw_text(Handle, Text, Handle font, litehtml::web_color, const litehtml::position&) override;
    void draw_list_marker(Handle, const litehtml::list_marker& marker) override;
    void DrawGround(const litehtml::background_paint& ground) override;
    void draw_borders(Handle, const litehtml::borders&, const litehtml::position&, bool) override;
    void get_image_size(Text source, Text, litehtml::size& size) override;
    void on_anchor_click(Text link, const Element& anchor) override;
    void import_css(std::string& text, const std::string& link, std::string&) override;
    void get_client_rect(litehtml::position& client) const override;
    void get_media_features(litehtml::media_features& media) const override {
        media.type = litehtml::media_type_screen;
    }
    std::string resolve_color(const std::string& name) const override { return desktop->SystemColour(name); }
    int pt_to_px(int points) const override { return points * 4 / 3; }
    int get_default_font_size() const override { return 13; }
    Text get_default_font_name() const override { return "sans-serif"; }
    Element create_element(Text, const litehtml::string_map&, const litehtml::document::ptr&) override { return {}; }
    void load_image(Text, Text, bool) override {}
    void set_caption(Text) override {}
    void set_base_url(Text) override {}
    void link(const litehtml::document::ptr&, const Element&) override {}
    void set_cursor(Text) override {}
    void transform_text(std::string&, litehtml::text_transform) override {}
    void del_clip() override {}
    void get_language(std::string& language, std::string&) const override { language = "en"; }

    PageOwner& owner;
    QUrl url;
    int depth;
    std::string scripts;
    duk_context* engine = nullptr;
    std::map<std::string, Control> controls; // by id
    Rect place;
    Point origin; // of the document in the window
    litehtml::document::ptr document;
    std::shared_ptr<bool> alive = std::make_shared<bool>();
};
