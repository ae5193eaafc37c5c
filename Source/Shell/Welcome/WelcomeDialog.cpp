/*
 * Shows one branded window with two web views in it, and puts off what the user chose until that
 * window is gone. do_welcome_screen makes the only CWelcomeDialog; its Open loads the layout,
 * makes the views and hooks up links and keys. When a page is complete, a static callback reaches
 * the dialog through pWelcomeDialog and writes lists, preferences and frame targets into the page.
 * To close with an action, the action is stored in queued_action, the dialog is deleted, and an
 * Apple event to the program itself follows; do_queued_welcome_action then takes the action out
 * and runs it.
 */
#include "Source/Shell/Welcome/WelcomeDialog.h"

#include "Platform/Basics/Files.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/StartFacts.h"
#include "Source/Shell/AppleEventHandlers.h"
#include "Source/Shell/FileCommands.h"
#include "Source/Shell/Welcome/BrandedWindow.h"
#include "Source/Shell/Welcome/Help.h"
#include "Source/Shell/Welcome/SplashScreen.h"
#include "Source/Shell/Welcome/WelcomeActions.h"
#include "Source/Shell/Welcome/WelcomeFrames.h"

#include <filesystem>

bool gShowWelcome = false;

namespace {

struct PageSet {
    const char *folder, *left, *right;
};
// Indexed by the WelcomePage numbers, so the rows must keep the order of that enum. Content has no
// folder of its own; its pages lie directly in the HTML folder.
constexpr PageSet kPages[] = {
    {"Welcome/", "WelcomeLeft.html", "Redirect.html"},
    {"About/", "AboutLeft.html", "AboutRight.html"},
    {"", "ContentLeft.html", "ContentRight.html"},
    {"Videos/", "VideosLeft.html", "VideosRight.html"},
};

class CWelcomeDialog;
// Null while no screen is shown. The callbacks and the free functions below find the dialog here.
CWelcomeDialog* pWelcomeDialog = nullptr;
// Outlives the dialog, since it holds the action between the closing and the event that runs it.
std::function<void()> queued_action;

void turn_artists_page() {
    constexpr int16_t kBrandTexts = 9880, kArtistsFolder = 8;
    std::vector<FolderEntry> entries;
    ListFolder(GetHTMLPath() + IndexedString(kBrandTexts, kArtistsFolder), &entries);
    const auto artists = std::ranges::count(entries, true, &FolderEntry::isFolder);
    // Pages count from 1 to the number of artists' folders. With 3 folders, 2 becomes 3 and 3 goes
    // back to 1; without folders it stays at 1.
    prefs.artists_page = artists > prefs.artists_page ? prefs.artists_page + 1 : 1;
}

class CWelcomeDialog : public CBrandedWindow {
public:
    CWelcomeDialog() { CQuickGuide::instance().Disable(false); }
    ~CWelcomeDialog() override {
        // There is no handler when Open gave up early.
        if (keys) RemoveEventHandler(keys);
        frames.reset();
        CQuickGuide::instance().Enable(true);
    }

    // Gives false when there is no WebKit or the dialog can't be shown; the caller then deletes
    // the half-opened object.
    bool Open(int16_t number, bool show) {
        // A number outside the table gets empty names instead of a read past its end.
        const PageSet page = number >= 0 && number < std::ssize(kPages) ? kPages[number] : PageSet{"", "", ""};
        const std::string folder = GetHTMLPath() + page.folder;
        Load(folder, "layout.xml", "Welcome.png");
        // Done before the pages load, because AnyPageComplete writes the new number into them.
        turn_artists_page();
        if (!CocoaBundle::GetInstance().IsWebkitAvailable() || !DoDialog(show)) return false;
        SetWindowTitle(window, "Welcome");
        left = MakeView(leftPlace, folder + page.left, on_left_page_complete, show);
        right = MakeView(rightPlace, folder + page.right, on_right_page_complete, show);
        frames = std::make_unique<WelcomeFrames>(*left, *right);
        associate_welcome_links();
        const EventTypeSpec key{kEventClassKeyboard, kEventRawKeyDown};
        InstallApplicationEventHandler(OnKey, 1, &key, nullptr, &keys);
        return true;
    }

    std::unique_ptr<CWebControl> left, right;
    // Holds references to both views, so it is declared after them and goes before them.
    std::unique_ptr<WelcomeFrames> frames;

private:
    std::unique_ptr<CWebControl> MakeView(const Rect& place, const std::string& page, WebCallback loaded, bool show) {
        auto view = std::make_unique<CWebControl>(window, place);
        view->Navigate(page);
        view->SetPageCompleteCallback(loaded);
        // A view with a window of its own has to join the dialog's group and come to the front, or
        // the picture could cover it.
        if (const WindowRef container = view->GetContainerWindow()) {
            SetWindowGroup(container, group);
            BringToFront(container);
        }
        view->Show(show);
        return view;
    }

    // Sets the two places that Open needs for its views. Elements for other platforms are passed
    // over, and a position other than "left" counts as right.
    void ProcessXML(const Node& root) override {
        for (const Node* web = root.children.firstOf("web"); web; web = root.children.nextOf("web"))
            if (web->attributes["platform"] == "mac")
                (web->attributes["position"] == "left" ? leftPlace : rightPlace) = PlaceOf(*web);
    }
    void DisplayText() override {}
    // Its pages stay above it.
    void mouse_down_event(const EventRecord&) override {
        for (const auto* view : {left.get(), right.get()})
            if (view->GetContainerWindow()) BringToFront(view->GetContainerWindow());
    }

    // Shortcuts close it and go on to their commands. With Alt, Escape closes it for good.
    static OSStatus OnKey(EventHandlerCallRef, EventRef event, void*) {
        enum : uint32_t { kReturn = 36, kEscape = 53, kEnter = 76 };
        if (GetDialogFromWindow(FrontNonFloatingWindow())) return eventNotHandledErr; // an alert stands above it
        const auto code = EventParameter<uint32_t>(event, kEventParamKeyCode, typeUInt32);
        const auto held = EventParameter<uint32_t>(event, kEventParamKeyModifiers, typeUInt32);
        const bool shortcut = held & cmdKey;
        // Has to be set here, as the test below closes the screen for Escape with or without Alt.
        if (code == kEscape && held & optionKey) prefs.show_welcome = false;
        if (shortcut || code == kEscape)
            dispose_welcome_screen();
        else if (code == kReturn || code == kEnter)
            close_welcome_screen_for([] { do_file_new(0); });
        // A shortcut is passed on so that its command still runs after the closing. Other keys end
        // here, even those that did nothing.
        return shortcut ? eventNotHandledErr : OSStatus{noErr};
    }

    static void on_left_page_complete(const char* url) {
        CWebControl& view = *pWelcomeDialog->left;
        if (std::strstr(url, "WelcomeLeft.html")) {
            // The index is handed out once: the exchange leaves -1 for later loads of the page. It
            // must be set before loadImage is called.
            view.SetJavascriptValue("global_glory_index", std::to_string(std::exchange(gRandomGloryIndex, -1)));
            view.CallJavascriptFunction("loadImage");
            prefs.welcome_first_visit = false;
            WriteLists(view);
        } else if (std::strstr(url, "AboutLeft.html")) {
            view.SetJavascriptValue("global_version", BuildVersionString());
            view.CallJavascriptFunction("reloadCopyright");
        } else if (std::strstr(url, "WebLeft.html")) {
            pWelcomeDialog->frames->WriteLeftFrameTarget();
        }
        AnyPageComplete(view, url);
    }

    static void on_right_page_complete(const char* url) {
        CWebControl& view = *pWelcomeDialog->right;
        // The welcome page can stand on the right as well, and then gets the same lists as on the
        // left.
        const bool welcome = std::strstr(url, "WelcomeRight.html");
        if (welcome) WriteLists(view);
        if (welcome || std::strstr(url, "WebRight.html")) pWelcomeDialog->frames->WriteRightFrameTarget();
        view.SetCheckboxValue("showCheck", prefs.show_welcome);
        AnyPageComplete(view, url);
    }

    static void WriteLists(CWebControl& view) {
        WriteTemplateList(view);
        WriteMRUList(view);
    }

    static void AnyPageComplete(CWebControl& view, const char* url) {
        if (IsOnlineProtocol(url)) pWelcomeDialog->frames->IFrameLoaded();
        // The pages get at least two digits: 7 is written as "07", 12 as "12".
        view.SetJavascriptValue("global_artists_page",
                                (prefs.artists_page < 10 ? "0" : "") + std::to_string(prefs.artists_page));
    }

    ModalMenus menus;
    Rect leftPlace, rightPlace;
    EventHandlerRef keys = nullptr;
};

} // namespace

bool welcome_screen_available() { return !CocoaBundle::Path().empty(); }

void do_welcome_screen(int16_t page, bool show) {
    if (pWelcomeDialog) return;
    // An action left over from an earlier closing is dropped.
    queued_action = nullptr;
    pWelcomeDialog = new CWelcomeDialog;
    if (!pWelcomeDialog->Open(page, show)) delete std::exchange(pWelcomeDialog, nullptr);
}

void dispose_welcome_screen() {
    if (!pWelcomeDialog) return;
    // The pointer is cleared before the destructor runs, so that code called from there finds no
    // dialog.
    delete std::exchange(pWelcomeDialog, nullptr);
    // Sent after a plain closing too; with nothing queued, do_queued_welcome_action does nothing.
    SendAppleEvent(kOwnEvents, kQueuedAction, gOurSN, typeNull, nullptr, 0);
}

void centre_welcome_screen() {
    if (pWelcomeDialog) pWelcomeDialog->Centre();
}

// Without a screen the action is neither queued nor run. It is stored before the disposal, since
// that sends the event that asks for it.
void close_welcome_screen_for(std::function<void()> action, int16_t reopen) {
    if (!pWelcomeDialog) return;
    queued_action = [=] {
        action();
        if (reopen >= 0) do_welcome_screen(reopen, true);
    };
    dispose_welcome_screen();
}

void do_queued_welcome_action() {
    // Taken out before it runs, because an action that reopens the screen makes do_welcome_screen
    // clear queued_action, which would destroy the function while it is running.
    if (const auto action = std::exchange(queued_action, nullptr)) action();
}

void prep_welcome() {
    const size_t tip = prefs.tutorial_page;
    // Tips count from 1. With 3 tips, 1 becomes 2, 2 becomes 3, and 3 or 0 becomes 1.
    prefs.tutorial_page = tip > 0 && tip < GetTutorials().size() ? prefs.tutorial_page + 1 : 1;
    if (gShowWelcome && prefs.show_welcome) SendAppleEvent(kOwnEvents, kShowWelcome, gOurSN, typeNull, nullptr, 0);
}
