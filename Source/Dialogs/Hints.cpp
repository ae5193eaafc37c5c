/*
 * Decides whether a hint is due, then fills in its keys and names and shows it. The variants all
 * end in show_hint and differ in what they remember: a time for each text, or for each text with
 * its names. While a OneHint lives, the first hint silences the rest.
 */
#include "Source/Dialogs/Hints.h"

#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"
#include "Platform/Windows/Help.h"
#include "Source/Core/FilledText.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/OneHint.h"

#include <map>

static bool only_one = false, is_told = false;

OneHint::OneHint() { only_one = true; }
OneHint::~OneHint() { only_one = is_told = false; }

void show_hint(int16_t text, const std::vector<std::string>& names) {
    if (only_one && std::exchange(is_told, true)) return;
    if (!dialog_hooks.script_plays())
        ShowPassingHelp(filled_text(dialog_hooks.with_keys(UTF8FromMacRoman(IndexedString(kTextList, text))), names));
}

static std::map<int16_t, double> shown_at; // in seconds since the start

bool hint_is_due(int16_t text) {
    return !(only_one && is_told) && !dialog_hooks.script_plays() && !shown_at.contains(text);
}

void show_hint_once(int16_t text, const std::vector<std::string>& names) {
    // A hint held back here is not recorded, so it stays due for later.
    if (!hint_is_due(text)) return;
    shown_at[text] = SecondsSinceStart();
    show_hint(text, names);
}

void show_hint_seldom(int16_t text, const std::vector<std::string>& names) {
    constexpr double kTimeToForget = 300;
    static std::map<std::pair<int16_t, std::vector<std::string>>, double> told_at;
    const double now = SecondsSinceStart();
    const auto last = told_at.find({text, names});
    // Silent calls do not renew the time: told at 0 s, a hint is silent at 200 s and shown again
    // at 310 s.
    const bool is_known = last != told_at.end() && now - last->second < kTimeToForget;
    if (is_known || (only_one && is_told) || dialog_hooks.script_plays()) return;
    told_at[{text, names}] = now;
    show_hint(text, names);
}

void show_hint_until_rest(int16_t text) {
    constexpr double kTimeToRead = 2;
    const auto last = shown_at.find(text);
    // Shown at 10 s and called at 11 s, it is forgotten and shown anew; called next at 14 s, it
    // stays silent.
    if (last != shown_at.end() && SecondsSinceStart() - last->second < kTimeToRead) shown_at.erase(last);
    show_hint_once(text);
}
