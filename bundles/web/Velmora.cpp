/*
 * Offers windows that show web pages, through functions that take a WindowRef. Each window has a
 * View in `views`, which fetches a text, makes a Page of it and passes on drawing, pointer and
 * scrolling. __WebInitForCarbon has to come first, because all else goes through `desktop`.
 * Network work runs in threads of its own, while results are taken up from desktop->Later. Calls
 * for a window that is not in `views` change nothing.
 */
#include "bundles/web/Page.h"

#include <QSslSocket>
#include <future>
#include <optional>
#include <thread>

WebDesktop* desktop = nullptr;

namespace {

constexpr int kPatience = 60'000; // milliseconds
constexpr int kWebPort = 80, kSecurePort = 443, kLargestPage = 1 << 22, kLineHeight = 36;

WebCallback own_links = nullptr;

// --- The network, which is waited for in threads

template <class Result, class Take>
void when_ready(std::shared_future<Result> result, Take take) {
    // Looks without waiting and puts itself off again until the result is there, so `take` runs
    // from desktop->Later and not in the worker's thread. The future is a shared one because the
    // closure holding it gets copied.
    desktop->Later(0.05, [=] {
        result.wait_for(std::chrono::seconds(0)) == std::future_status::ready ? take(result.get())
                                                                              : when_ready(result, take);
    });
}

template <class Work, class Take>
void in_background(Work work, Take take) {
    std::packaged_task<decltype(work())()> task(work);
    // The future must be taken before the task moves into the thread. Nobody joins that thread, so
    // `work` has to own what it uses.
    when_ready(task.get_future().share(), take);
    std::thread(std::move(task)).detach();
}

// A connection is enough; nothing is sent. Port 80 stands in when the address names none.
bool is_reachable(const QUrl& server) {
    QTcpSocket socket;
    socket.connectToHost(server.host(), static_cast<quint16>(server.port(kWebPort)));
    return socket.waitForConnected(kPatience);
}

std::optional<std::string> download(const QUrl& url) {
    QSslSocket socket;
    const bool secure = url.scheme() == "https";
    const auto port = static_cast<quint16>(url.port(secure ? kSecurePort : kWebPort));
    secure ? socket.connectToHostEncrypted(url.host(), port) : socket.connectToHost(url.host(), port);
    if (!(secure ? socket.waitForEncrypted(kPatience) : socket.waitForConnected(kPatience))) return {};
    const QByteArray path = url.toEncoded(QUrl::RemoveScheme | QUrl::RemoveAuthority | QUrl::RemoveFragment);
    // With HTTP/1.0 the server closes the connection after its answer, and that ends the loop
    // below.
    socket.write("GET " + (path.isEmpty() ? "/" : path) + " HTTP/1.0\r\nHost: " + url.host().toUtf8() + "\r\n\r\n");
    QByteArray answer;
    // The size is tested before each read, so the last piece may carry the answer beyond 4194304
    // bytes.
    while (answer.size() < kLargestPage && socket.waitForReadyRead(kPatience))
        answer += socket.readAll();
    // The body starts 4 bytes on, behind the empty line that ends the headers. Without that line
    // there is no result, and Fetch drops the answer.
    const qsizetype head = answer.indexOf("\r\n\r\n");
    if (head < 0) return {};
    return answer.mid(head + 4).toStdString();
}

// --- Windows. A link may close its window, so that it is followed only when the page has done with the click.

class View : public WebListener, public PageOwner, public std::enable_shared_from_this<View> {
public:
    void Navigate(const QUrl& target) {
        url = target;
        // Counted up before Fetch notes the number, so that answers still under way for the former
        // page, its frames included, are dropped.
        ++visit;
        Fetch(url, [this](const std::string& html) {
            // The old page stays on view, with its place, until the new text is here.
            scrolled = 0;
            page = std::make_unique<Page>(*this, url, html);
            // Started once `page` is set and not from the constructor, since scripts may call back
            // into this view.
            page->Start();
        });
    }

    void Fetch(const QUrl& target, std::function<void(const std::string&)> take) override {
        const auto arrive = [=, weak = weak_from_this(), asked = visit](const std::optional<std::string>& html) {
            // The weak pointer lets a window close while a text is under way; the lock then keeps
            // the view alive through `take`.
            const auto view = weak.lock();
            if (!view || view->visit != asked || !html) return;
            take(*html);
            desktop->Invalidate(view->window);
            // Called for the texts of frames too, each with its own address.
            if (view->loaded) view->loaded(target.toEncoded().constData());
        };
        // Local files also arrive through Later, so `take` never runs before Fetch has returned.
        if (target.isLocalFile())
            desktop->Later(0, [=] { arrive(desktop->WithKeys(read_local(target))); });
        else
            in_background([=] { return download(target); }, arrive);
    }

    void Act(const std::string& link) override {
        desktop->Later(0, [link, weak = weak_from_this()] {
            // The callback is looked up when the link is acted on, not when it is clicked.
            if (own_links && !weak.expired()) own_links(link.c_str());
        });
    }

    void Follow(const QUrl& link, bool newWindow, bool fromNetwork) override {
        // Keeps a page from the network from leading to local files or other schemes.
        if (fromNetwork && !link.scheme().startsWith("http")) return;
        newWindow ? desktop->OpenInBrowser(link.toEncoded().toStdString()) : Navigate(link);
    }

    void Draw() override {
        const Rect all = desktop->Bounds(window);
        desktop->Fill(all, 0, Colour(border ? "Field" : "Canvas"));
        if (page) page->Draw(Frame(), all, scrolled);
        // Asked for after the page has drawn itself, as that is when its height is worked out.
        const int height = all.bottom, whole = page ? page->Height() : 0;
        if (!scrolls || whole <= height) return;
        // Drawing the page may have left the clip of a frame behind.
        desktop->Clip(all);
        // The bar shows the visible share: with height 400, whole 1000 and 200 scrolled away, it
        // runs from 80 to 240.
        desktop->Fill({static_cast<int16_t>(scrolled * height / whole), static_cast<int16_t>(all.right - 4),
                       static_cast<int16_t>((scrolled + height) * height / whole), all.right},
                      2, Colour("GrayText"));
    }
    void Hover(Point where) override {
        // From the window to the document: the frame's corner goes off and the scrolled part comes
        // on.
        if (page && page->Hover(where.h - Frame().left, where.v - Frame().top + scrolled)) desktop->Invalidate(window);
    }
    void Click(Point where) override {
        if (page) page->Click(where.h - Frame().left, where.v - Frame().top + scrolled);
        desktop->Invalidate(window);
    }
    void Scroll(int lines) override {
        if (!scrolls || !page) return;
        const int hidden = page->Height() - (Frame().bottom - Frame().top);
        // Positive lines go towards the top: from 100, one line gives 64 and minus one gives 136,
        // if the page is long enough. A page shorter than its frame has a negative `hidden` and
        // stays at 0.
        scrolled = std::clamp(scrolled - lines * kLineHeight, 0, std::max(hidden, 0));
        desktop->Invalidate(window);
    }

    QUrl url;
    std::unique_ptr<Page> page;
    std::optional<Rect> frame;
    WebCallback loaded = nullptr;
    bool scrolls = false, border = false;

private:
    static uint32_t Colour(const char* name) {
        // Skips the first letter and reads the rest as hexadecimal: "#808080" gives 0x808080.
        return static_cast<uint32_t>(std::stoul(desktop->SystemColour(name).substr(1), nullptr, 16));
    }
    Rect Frame() const { return frame.value_or(desktop->Bounds(window)); }

    int visit = 0, scrolled = 0;
};

// Holds the lasting reference to each view; once it is erased, answers under way find their weak
// pointers expired.
std::map<WindowRef, std::shared_ptr<View>> views;

View* view_of(WindowRef window) { return views.contains(window) ? views[window].get() : nullptr; }
Page* page_of(WindowRef window) { return view_of(window) ? view_of(window)->page.get() : nullptr; }

} // namespace

bool __WebInitForCarbon(WebDesktop* lent) { return (desktop = lent); }

OSStatus OpenWebWindow(WindowRef* window, const char* url, Rect global, bool allowScrolling, bool border) {
    const auto view = std::make_shared<View>();
    view->border = border;
    *window = view->window = desktop->Open(global, *view);
    if (!*window) return memFullErr;
    // Entered before navigating, because NavigateWebWindow finds the view through this map.
    views[*window] = view;
    NavigateWebWindow(*window, url, allowScrolling);
    return noErr;
}

void DestroyWebWindow(WindowRef window) {
    // Erasing an unknown window gives 0, so a second call closes nothing.
    if (views.erase(window)) desktop->Close(window);
}

void NavigateWebWindow(WindowRef window, const char* url, bool allowScrolling) {
    View* view = view_of(window);
    if (!view) return;
    view->scrolls = allowScrolling;
    // A null address changes the scrolling alone; a leading slash marks a local path.
    if (url) view->Navigate(url[0] == '/' ? QUrl::fromLocalFile(url) : QUrl(url));
}

void RefreshWebWindow(WindowRef window) {
    if (View* view = view_of(window)) view->Navigate(view->url);
}

void SetWebWindowBounds(WindowRef window, const Rect* frame) {
    View* view = view_of(window);
    // The first frame differs from none and so redraws; setting an equal one again does not.
    if (view && std::exchange(view->frame, *frame) != *frame) desktop->Invalidate(window);
}

void SetupUmbraneURLCallback(WebCallback callback) { own_links = callback; }

void SetFrameLoadCallback(WindowRef window, WebCallback callback) {
    if (View* view = view_of(window)) view->loaded = callback;
}

void RunJavaScript(const char* script, WindowRef window) {
    // There is no page until the first text has arrived, so scripts sent earlier are dropped. The
    // load callback tells when it has.
    if (Page* page = page_of(window); page && script) page->Run(script);
}

void AddOptionToSelect(WindowRef window, const char* selectId, const char* text) {
    if (Page* page = page_of(window); page && selectId && text) page->AddOption(selectId, text);
}

void SetCheckboxValue(WindowRef window, const char* id, bool on) {
    // Goes through Set, so the page must contain the id, and no onclick handler runs.
    if (Page* page = page_of(window); page && id) page->Set(id, "checked", on ? "true" : "false");
}

bool UnsolicitedConnectionAllowed(const char* host, ReachedCallback reached, bool* asynchronous, void* context) {
    // The answer comes later through `reached`, which gets `context` back unchanged, so that must
    // stay valid until then. `host` is copied into the address before the thread starts.
    in_background([server = QUrl(QString("http://") + host)] { return is_reachable(server); },
                  [=](bool reachable) { reached(reachable, context); });
    return *asynchronous = true;
}
