/*
 * Chooses between network addresses and shipped pages for the frames inside the welcome pages.
 * navigate_internal takes a link apart into an online and an offline address for each side, has
 * the server checked and then loads the pages; once these are complete, the dialog asks for their
 * targets, and WriteTarget picks by the online flag. If the server answers no, or not in time, a
 * timer clears the flag and writes both targets again. The callbacks carry no object, so they find
 * the current one in open_frames.
 */
#include "Source/Shell/Welcome/WelcomeFrames.h"

#include "Source/Program/Preferences.h"
#include "Source/Shell/Welcome/BrandedWindow.h"

namespace {

WelcomeFrames* open_frames = nullptr;

std::string GetCurrentTutorPage() {
    const std::vector<std::string> tips = GetTutorials();
    // Pages count from 1. A page of 0 wraps round to a huge index and gives an empty name.
    const size_t index = prefs.tutorial_page - 1u;
    return index < tips.size() ? tips[index] : "";
}

std::string GetChannelTag(const std::string& key) {
    Tessary::Umbrane::XML::Document file;
    if (!file.load(TQzStringUTF8::FromUTF8(ShippedFile("Channel Data"))) || !file.root()) return {};
    // A tag with the right key but an empty url is passed over, and the search goes on.
    for (const auto* tag = file.root()->children.firstOf("tag"); tag; tag = file.root()->children.nextOf("tag"))
        if (tag->attributes["key"] == key && !tag->attributes["url"].empty()) return tag->attributes["url"];
    return {};
}

// Links carry addresses without a scheme, so it is added here. A part that mentions "channeltag"
// stands for the address listed under the channel's key. Empty stays empty, which callers read as
// no address.
std::string online_address(const std::string& part, const char* channel) {
    if (part.find("channeltag") != part.npos) return GetChannelTag(channel);
    return part.empty() ? part : "http://" + part;
}

} // namespace

std::vector<std::string> GetTutorials() {
    std::vector<std::string> tips = files_in(GetHTMLPath() + "offlineTips", "HTML");
    // Only the file name is kept; without a slash, rfind gives npos, and adding 1 makes that 0, so
    // nothing is cut.
    for (std::string& tip : tips)
        tip.erase(0, tip.rfind('/') + 1);
    return tips;
}

bool IsOnlineProtocol(std::string_view url) {
    return url.starts_with("http://") || url.starts_with("https://") || url.starts_with("ftp://");
}

std::string get_target_browser_url(const std::string& url, std::string_view key) {
    const size_t at = url.find(key);
    if (at == url.npos) return {};
    const std::string rest = url.substr(at + key.size());
    // Without a semicolon the whole rest is taken: for the key "left/", both "left/a;right/b" and
    // "left/a" give "a".
    return rest.substr(0, rest.find(';'));
}

std::string get_server_name(std::string_view address) {
    if (const size_t scheme = address.find("://"); scheme != address.npos) address.remove_prefix(scheme + 3);
    return std::string(address.substr(0, address.find('/')));
}

WelcomeFrames::WelcomeFrames(CWebControl& leftView, CWebControl& rightView) : left{leftView}, right{rightView} {
    open_frames = this;
}

WelcomeFrames::~WelcomeFrames() {
    // The timer's callback uses open_frames without a test, so it must be stopped before the
    // pointer is cleared.
    StopTimer();
    open_frames = nullptr;
}

void WelcomeFrames::navigate_internal(const std::string& url) {
    if (!open_frames) return;
    WelcomeFrames& f = *open_frames;
    // The slash ends the key, so "left" doesn't match "leftonline".
    const auto part = [&](const std::string& key) { return get_target_browser_url(url, "umbrane://" + key + '/'); };
    const std::string leftOnline = online_address(part("leftonline"), "LeftWelcome"), leftOffline = part("leftoffline");
    const std::string rightOnline = online_address(part("rightonline"), "RightWelcome");
    const std::string rightOffline = part("rightoffline");
    // A link with none of the four addresses keeps the earlier ones and starts no new check.
    if (!(leftOnline + leftOffline + rightOnline + rightOffline).empty()) {
        // One server is asked on behalf of both sides, the left one if it has an address.
        f.CheckServer(get_server_name(leftOnline.empty() ? rightOnline : leftOnline));
        f.left.online = leftOnline.empty() ? leftOffline : leftOnline;
        // The left offline part is a folder, to which the name of the current tip is added.
        f.left.offline = leftOffline.empty() ? "" : leftOffline + GetCurrentTutorPage();
        f.right.online = rightOnline.empty() ? rightOffline : rightOnline;
        f.right.offline = rightOffline;
    }
    // Comes last, so that the addresses are in place when the new pages are complete and ask for
    // them.
    if (!part("right").empty()) f.right.view.Navigate(GetHTMLPath() + part("right"));
    if (!part("left").empty()) f.left.view.Navigate(GetHTMLPath() + part("left"));
}

// Without a host or a check function the frames go offline at once. When the check sets later, its
// first result holds until the callback answers or five seconds have passed.
void WelcomeFrames::CheckServer(const std::string& host) {
    constexpr double kPatience = 5;
    const auto check = CocoaBundle::GetInstance().UnsolicitedConnectionAllowed;
    const ReachedCallback answered = [](bool reachable, void*) {
        if (open_frames) reachable ? open_frames->StopTimer() : open_frames->GoOfflineIn(0);
    };
    bool later = false;
    online = !host.empty() && check && check(host.c_str(), answered, &later, nullptr);
    // The next page from the network counts as the first again.
    framesLoaded = 0;
    later ? GoOfflineIn(kPatience) : StopTimer();
}

void WelcomeFrames::GoOfflineIn(double seconds) {
    StopTimer();
    const EventLoopTimerUPP goOffline = [](EventLoopTimerRef, void*) {
        open_frames->StopTimer();
        // Cleared before the writing, since WriteTarget chooses by it.
        open_frames->online = false;
        open_frames->WriteRightFrameTarget();
        open_frames->WriteLeftFrameTarget();
    };
    InstallEventLoopTimer(GetMainEventLoop(), seconds, 0, goOffline, nullptr, &timer);
}

void WelcomeFrames::StopTimer() {
    if (timer) RemoveEventLoopTimer(std::exchange(timer, nullptr));
}

void WelcomeFrames::WriteTarget(const Side& side, const char* variable, const char* function) const {
    const std::string& target = online ? side.online : side.offline;
    // An empty target leaves the page's variable alone, but the function is called all the same.
    if (!target.empty()) side.view.SetJavascriptValue(variable, target);
    side.view.CallJavascriptFunction(function);
}

void WelcomeFrames::IFrameLoaded() {
    // Only the first network page since the last check sets the frames.
    if (++framesLoaded != 1) return;
    left.view.CallJavascriptFunction("setFrame");
    right.view.CallJavascriptFunction("setFrame");
}
