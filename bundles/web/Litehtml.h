// What differs between the versions of the library: 0.6 of Debian 12 and 13, and 0.9 behind them.
#pragma once

#include <litehtml/litehtml.h>

#if __has_include(<litehtml/context.h>)

// Lets a page draw its grounds in one way with either library. Here the library calls once for
// each ground, so the call is passed straight on; the other branch gets a list and takes it apart.
struct PageContainer : litehtml::document_container {
    virtual void DrawGround(const litehtml::background_paint& ground) = 0;
    void draw_background(litehtml::uint_ptr, const litehtml::background_paint& ground) override { DrawGround(ground); }
    // Nothing to do, because Page sets its clip on the desktop when it draws.
    void set_clip(const litehtml::position&, const litehtml::border_radiuses&, bool, bool) override {}
};

inline litehtml::document::ptr ReadDocument(const char* html, litehtml::document_container* container,
                                            const char* baseStyles) {
    // Made at the first call from the styles given then; the styles of later calls are not looked
    // at. It is static because the documents are given its address and must not outlive it.
    static litehtml::context context = [baseStyles] {
        litehtml::context made;
        made.load_master_stylesheet(baseStyles);
        return made;
    }();
    return litehtml::document::createFromUTF8(html, container, &context);
}

inline void AppendHtml(litehtml::document& document, litehtml::element& parent, const char* html) {
    document.append_children_from_utf8(parent, html);
}

#else

struct PageContainer : litehtml::document_container {
    virtual void DrawGround(const litehtml::background_paint& ground) = 0;
    void draw_background(litehtml::uint_ptr, const std::vector<litehtml::background_paint>& grounds) override {
        for (auto ground = grounds.rbegin(); ground != grounds.rend(); ++ground) // the last one lies below the others
            DrawGround(*ground);
    }
    void set_clip(const litehtml::position&, const litehtml::border_radiuses&) override {}
};

// Here the styles go into each document by themselves, so that calls may differ in them.
inline litehtml::document::ptr ReadDocument(const char* html, litehtml::document_container* container,
                                            const char* baseStyles) {
    return litehtml::document::createFromString(html, container, baseStyles);
}

inline void AppendHtml(litehtml::document& document, litehtml::element& parent, const char* html) {
    document.append_children_from_string(parent, html);
}

#endif
