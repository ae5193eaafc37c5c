/*
 * Opens pages of the manual in the desktop's browser and keeps the quick guide's page in step with
 * the card or palette last used. The do_html_help overloads end in the one that takes a string,
 * which picks an address or a file and hands it to show_page. Pages of the manual go through
 * page_of_manual first, which copies them to the user's folder with the present keys written in.
 * The single CQuickGuide registers ShowHelpTopic for help links when it is made, so such links
 * take the same path through the copied manual.
 */
#include "Source/Shell/Welcome/Help.h"

#include "Platform/Basics/CoreFoundation.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Process.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/Framework/StringTable.h"
#include "Source/Palettes/Controls/Browser.h"
#include "Source/Palettes/Controls/ScoreCards.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/KeysInTexts.h"
#include "Source/Workspaces/WorkspaceManager.h"

#include <filesystem>
#include <fstream>
#include <optional>

namespace {

using Tessary::Umbrane::Tools::CToolSelector;

constexpr int16_t kHelpPages = 601, kHelpFolder = 6, kGuideFolder = 11;
constexpr int16_t kCardPages = 602, kPalettePages = 604;
constexpr std::string_view kHelpLink = "umbrane://help/";

std::string help_folder() { return ShippedFile(IndexedString(kHelpPages, kHelpFolder)); }

// Copies all pages of the manual, with the keys in force. False after a message.
bool write_manual(const std::string& folder) {
    constexpr int16_t kNotCreated = 21;
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    std::vector<FolderEntry> pages;
    ListFolder(help_folder(), &pages);
    for (const FolderEntry& page : pages) {
        std::vector<uint8_t> contents;
        // Folders and pages that cannot be read are passed over in silence; only a copy that
        // cannot be written ends the work.
        if (page.isFolder || ReadFile(help_folder() + '/' + page.name, &contents) != noErr) continue;
        std::string text(contents.begin(), contents.end());
        if (page.name.ends_with(".html")) text = WithKeysInForce(text);
        const std::string copy = folder + page.name;
        // The flush brings a write error out here, where it can be reported; in the stream's
        // destructor it would be lost.
        if (!(std::ofstream(copy, std::ios::binary) << text).flush())
            return say_of_file(kNotCreated, copy.c_str()), false;
    }
    return true;
}

// The path of a page of the manual. Browsers show files, so it lies in the user's folder, written once for the keys of
// each workspace. Empty after a message.
std::string page_of_manual(const std::string& name) {
    static std::optional<std::string> written_for;
    const std::string folder = FolderPath(kApplicationSupportFolderType) + "/umbrane/Manual/",
                      current = CWorkspaceManager::GetInstance()->GetCurrentWSFolderName().UTF8();
    std::error_code error;
    // written_for starts out empty, so the first call of a run writes the manual afresh. Later
    // calls do so when the workspace has changed or the page is not there.
    if (written_for != current || !std::filesystem::exists(folder + name, error)) {
        if (!write_manual(folder)) return {};
        // Noted only after success, so that a failed writing is tried again at the next call.
        written_for = current;
    }
    return folder + name;
}

// Changes blanks alone: "My Page.html" becomes "My%20Page.html", while a "%20" already there is
// not escaped twice.
std::string without_blanks(std::string_view address) {
    std::string written;
    for (const char c : address)
        written += c == ' ' ? "%20" : std::string(1, c);
    return written;
}

std::string file_address(const std::string& path) { return without_blanks("file://" + path); }

void show_page(const std::string& addressOrPath) {
    constexpr int16_t kNoBrowser = 807;
    // An empty text means there is nothing to show, or that page_of_manual has already given its
    // message, so no second alert follows.
    if (addressOrPath.empty() || OpenWithDesktop(addressOrPath) == noErr) return;
    ParamTextUTF8(1, addressOrPath);
    stop_alert(kNoBrowser);
}

void ShowHelpTopic(const std::string& url) {
    if (url.size() <= kHelpLink.size()) return;
    const std::string page = page_of_manual(url.substr(kHelpLink.size()));
    if (!page.empty()) show_page(file_address(page));
}

} // namespace

void goto_zelk_online(const char* address) { show_page(without_blanks(address)); }

void do_html_help(const std::string& page, bool online) {
    if (online) return goto_zelk_online(page.c_str());
    const std::string help = IndexedString(kHelpPages, kHelpFolder) + '/';
    // A page below the help folder is served from the user's copy, under its name without that
    // folder; other paths are opened where they ship.
    show_page(page.starts_with(help) ? page_of_manual(page.substr(help.size()))
              : page.empty()         ? ""
                                     : ShippedFile(page));
}

void do_html_help(HelpPage page) {
    do_html_help(UTF8FromMacRoman(IndexedString(kHelpPages, static_cast<int16_t>(page))), false);
}

void do_html_help(const std::wstring& category, const std::wstring& key, bool online) {
    do_html_help(TQzStringUTF8(Tessary::Umbrane::Framework::String::Table::instance()->getString(category, key)).UTF8(),
                 online);
}

void open_guidebook() { do_html_help(L"601", L"12", false); }

void do_video_browser(const std::string&) {
    do_html_help(ShippedFile("Videos/Intro.flv").empty() ? "HTML/Videos/VideosRight.html"
                                                         : "HTML/Videos/VideosLeft.html",
                 false);
}

// --- The quick guide

CQuickGuide::CQuickGuide() : activeCard(CardNumber::QuickGuide) { CWebControl::Associate({kHelpLink, ShowHelpTopic}); }

CQuickGuide& CQuickGuide::instance() {
    static CQuickGuide guide;
    return guide;
}

// Keeps at most one of activeCard and activePalette set: taking one clears the other, so a return
// to the earlier card counts as a change and loads its page again.
void CQuickGuide::SetActive(const score_card_object* card, int16_t palette) {
    if (card) {
        // After MoreHelp the first click on a card only turns following on again and leaves the
        // page as it is; the exchange must therefore run before the cards are compared.
        if (!std::exchange(follow, true) || card->card_number == activeCard) return;
        activeCard = card->card_number;
        activePalette = 0;
    } else {
        if (palette >= PaletteNumber::FirstWithCards || palette == activePalette) return;
        activePalette = palette;
        activeCard = 0;
    }
    Navigate();
}

// Skips the comparison in SetActive, since a new tool needs another place on the page although the
// palette stays the same.
void CQuickGuide::ShowTool() {
    activePalette = PaletteNumber::Tools;
    activeCard = 0;
    Navigate();
}

void CQuickGuide::Navigate() {
    std::string page =
        activePalette > 0 ? IndexedString(kPalettePages, activePalette) : IndexedString(kCardPages, activeCard);
    // A slash in an entry is part of a file's name, which Mac paths write as a colon. This must
    // come before the folders are joined on, whose slashes have to stay.
    std::ranges::replace(page, '/', ':');
    browser_object* browser = browser_object::OfCard(CardNumber::QuickGuide);
    if (!browser || page.empty()) return;
    const std::string path = help_folder() + '/' + IndexedString(kHelpPages, kGuideFolder) + '/' + page;
    const bool of_tools = activePalette == PaletteNumber::Tools;
    // The tools share one page, with the tool's number as the anchor: tool 12 gives "#12" at the
    // end. An anchor needs an address, so the path becomes one here.
    browser->Navigate(of_tools ? file_address(path) + '#' + std::to_string(CToolSelector::CurrentTool()) : path);
}

void CQuickGuide::MoreHelp() {
    follow = false;
    do_html_help(HelpPage::manual);
}

void CQuickGuide::Enable(bool now) {
    if (browser_object* browser = browser_object::OfCard(CardNumber::QuickGuide)) browser->Enable(true, now);
}

void CQuickGuide::Disable(bool hide) {
    if (browser_object* browser = browser_object::OfCard(CardNumber::QuickGuide))
        hide ? browser->ShowHide(false) : browser->Enable(false, true);
}

void CMDQuickGuideMoreHelp(const CMDParams&) { CQuickGuide::instance().MoreHelp(); }
