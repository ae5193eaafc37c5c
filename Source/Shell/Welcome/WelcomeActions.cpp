/*
 * Turns clicks on umbrane links in the welcome pages into program commands, and fills the two
 * lists those pages offer. associate_welcome_links gives the web control a handler for each
 * prefix. Links in kActions come to do_internal_action, which cuts off the prefix and leaves the
 * work to close_welcome_screen_for, so that it runs once the screen is gone. The close, left,
 * right and check links have handlers of their own and skip that path. A choice from a list comes
 * back as a number, so writer and reader must see the same order.
 */
#include "Source/Shell/Welcome/WelcomeActions.h"

#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Document/Picture.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/OpenAndSave.h"
#include "Source/FileIO/RememberedFolders.h"
#include "Source/Framework/StringTable.h"
#include "Source/Palettes/PaletteMode.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Preferences.h"
#include "Source/Shell/DocumentMenus.h"
#include "Source/Shell/FileCommands.h"
#include "Source/Shell/PreferenceDialogs.h"
#include "Source/Shell/RecentDocuments.h"
#include "Source/Shell/Welcome/Help.h"
#include "Source/Shell/Welcome/WelcomeDialog.h"
#include "Source/Shell/Welcome/WelcomeFrames.h"
#include "Source/Workspaces/Templates.h"

#include <filesystem>

namespace {

using Text = const std::string&;

constexpr int16_t kBrandTexts = 9880, kRecentPrompt = 10, kTemplatesPrompt = 11;
constexpr uint32_t kLongestName = 25;

// --- Actions get what follows their prefix. Lists count from 1, since their first line is a prompt.

size_t index_in(Text rest) { return static_cast<size_t>(std::strtoll(rest.c_str(), nullptr, 10)) - 1; }

// Fewer than two characters after the prefix count as no path and bring up the open dialog.
void file_open(Text rest) {
    if (rest.size() < 2) return do_file_open();
    has_selection = false;
    if (FSSpec file; SpecFromPath(url_decode(rest), &file) == noErr) open_document(&file, true);
}

void open_template(Text rest) {
    // The link "3" gives index 2. The prompt's "0", or text that isn't a number, wraps round to a
    // huge index and fails the test, so nothing opens.
    if (const std::vector<std::string> all = template_files(); index_in(rest) < all.size())
        open_template_with_path(all[index_in(rest)].c_str());
}

// To be painted on at once, not to have a photograph painted on it.
void blank_page(Text) {
    PaletteModeTabHandler& cards = PaletteModeTabHandler::instance();
    if (cards.getPaletteMode() != PaletteModeTabHandler::kPainting)
        cards.setPaletteMode(PaletteModeTabHandler::kPainting);
    new_blank_page();
}

void do_workspace(Text rest) {
    if (rest.size() < 2) return;
    const bool photo = rest.starts_with("PhotoPainting");
    PaletteModeTabHandler& cards = PaletteModeTabHandler::instance();
    const int16_t cards_before = cards.getPaletteMode();
    cards.setPaletteMode(photo);
    if (!photo) return do_file_new(0);
    has_selection = false;
    // The main buffer is remembered so that a change of it can show whether a picture was really
    // opened.
    const canvas* before = canvas::main_buffer;
    Str255 prompt = {};
    Tessary::Umbrane::Framework::String::Table::instance()->getPascalString(prompt, L"General", L"Select Source Image");
    SavedSFState& folders = *SavedSFState::GetInstance();
    const SFDirectory folder_before = folders.BeginAmongPhotographs();
    if (FSSpec photograph; choose_file(&photograph, prompt)) {
        // A photograph that is in front already leaves the main buffer as it was, which would look
        // like a failure. This has to be asked before open_document runs.
        const bool in_front = before && open_already(PathFromSpec(photograph)) == before;
        open_document(&photograph, true);
        if (in_front || canvas::main_buffer != before) return CMDSourceImageUseOpenImage({0, 0, true});
    }
    // Reached when the dialog is cancelled or nothing was opened: the folder and the palettes go
    // back to what they were.
    folders.Open = folder_before;
    cards.setPaletteMode(cards_before);
}

struct Action {
    std::string_view prefix;
    void (*run)(Text rest);
    // The page of the welcome screen to show again after the action; -1 leaves the screen closed.
    int16_t reopen = -1;
};
// The slash at the end of a prefix keeps "color/" from matching "color_tutor/". Prefixes without
// one pass on whatever follows them.
constexpr Action kActions[] = {
    {"umbrane://new/", [](Text) { do_file_new(0); }},
    {"umbrane://blank/", blank_page},
    {"umbrane://open/", file_open},
    {"umbrane://movie/",
     [](Text) {
         CMDNewMovie({0, 0, true});
     }},
    {"umbrane://template/", open_template},
    {"umbrane://color/", [](Text) {}, WelcomePage::About}, // as empty as its command
    {"umbrane://tracking/", [](Text) { activate_prefs_dialog(2); }, WelcomePage::About},
    {"umbrane://color_tutor/", [](Text) { do_html_help(HelpPage::colour_tutor); }, WelcomePage::About},
    {"umbrane://whatsnew/", [](Text) { do_html_help(HelpPage::whats_new); }, WelcomePage::Welcome},
    {"umbrane://devtools/", [](Text) {}},
    {"umbrane://mru/", [](Text rest) { open_recent_document_at(index_in(rest)); }},
    {"umbrane://workspace/", do_workspace},
    {"umbrane://guidebook", [](Text) { open_guidebook(); }, WelcomePage::Welcome},
    {"umbrane://videos", do_video_browser, WelcomePage::Welcome},
};

void do_internal_action(Text url) {
    for (const Action& action : kActions)
        if (url.starts_with(action.prefix))
            close_welcome_screen_for([&action, url] { action.run(url.substr(action.prefix.size())); }, action.reopen);
}

constexpr std::string_view kCheck = "umbrane://check/";
void show_checked(Text url) {
    // With fewer than two characters after the prefix the preference stays as it is; otherwise
    // whatever doesn't start with "true" turns it off.
    if (url.size() >= kCheck.size() + 2) prefs.show_welcome = url.substr(kCheck.size()).starts_with("true");
}

} // namespace

void associate_welcome_links() {
    for (const Action& action : kActions)
        CWebControl::Associate({action.prefix, do_internal_action});
    CWebControl::Associate({"umbrane://close/", [](Text) { dispose_welcome_screen(); }});
    // Both prefixes share one handler, since a single link can carry parts for either side.
    CWebControl::Associate({"umbrane://right/", WelcomeFrames::navigate_internal});
    CWebControl::Associate({"umbrane://left/", WelcomeFrames::navigate_internal});
    CWebControl::Associate({kCheck, show_checked});
}

// The prompt goes first and takes place 0, which is why index_in subtracts one. Names lose folder
// and extension and are shortened for display only; opening goes by place.
void WriteTemplateList(CWebControl& view) {
    view.AddOptionToSelect("templates", UTF8FromMacRoman(IndexedString(kBrandTexts, kTemplatesPrompt)));
    for (const std::string& path : template_files()) {
        TQzStringUTF8 name = TQzStringUTF8::FromUTF8(std::filesystem::path(path).stem().string());
        shortenFileName(name, kLongestName);
        view.AddOptionToSelect("templates", name.UTF8());
    }
}

void WriteMRUList(CWebControl& view) {
    view.AddOptionToSelect("mru", UTF8FromMacRoman(IndexedString(kBrandTexts, kRecentPrompt)));
    for (const std::string& title : recent_document_titles())
        view.AddOptionToSelect("mru", title);
}

// Each %XX becomes one byte, so a UTF-8 letter of two bytes needs two codes. "%41" gives 4 * 16 +
// 1 = 65, an "A". A digit that isn't hexadecimal counts as 0, and a plus sign stays a plus.
std::string url_decode(std::string_view text) {
    const auto digit = [](char c) {
        // The mask keeps a negative char away from toupper, which isn't defined for it.
        const size_t value = std::string_view("0123456789ABCDEF").find(static_cast<char>(std::toupper(c & 0x7F)));
        return value == std::string_view::npos ? 0 : value;
    };
    std::string decoded;
    for (size_t i = 0; i < text.size(); ++i) {
        // A percent sign without two characters after it is copied as it stands.
        const bool code = text[i] == '%' && i + 2 < text.size();
        decoded += code ? static_cast<char>(digit(text[i + 1]) * 16 + digit(text[i + 2])) : text[i];
        if (code) i += 2;
    }
    return decoded;
}
