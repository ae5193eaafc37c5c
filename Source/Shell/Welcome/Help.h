// Help pages, shown by the desktop's browser, and the quick guide, which follows the user from card to card.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>

struct score_card_object;

enum class HelpPage : int16_t { manual = 2, colour_tutor = 4, whats_new = 5 }; // entries of string list 601
void do_html_help(HelpPage page);
void do_html_help(const std::string& page, bool online); // an address, or a path among the resources
void do_html_help(const std::wstring& category, const std::wstring& key, bool online);
void open_guidebook();
void goto_zelk_online(const char* address);
void do_video_browser(const std::string& url);

class CQuickGuide {
public:
    static CQuickGuide& instance();

    void SetActive(const score_card_object* card, int16_t palette); // where the user clicked
    void ShowTool();                                                // another one was taken
    void Navigate();
    void MoreHelp();

    void Enable(bool now);
    void Disable(bool hide);

private:
    CQuickGuide();

    int16_t activeCard, activePalette = 0;
    bool follow = true;
};
