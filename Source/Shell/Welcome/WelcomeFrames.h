// Which pages the two views of the welcome screen show, and whether their frames come from the network or from the
// pages that ship.
#pragma once

#include "Platform/Events/CarbonEvents.h"
#include "Source/Shell/Welcome/WebControl.h"

std::vector<std::string> GetTutorials(); // the file names of the tips
bool IsOnlineProtocol(std::string_view url);
// What follows the key in a link, up to a semicolon; empty when the key isn't there.
std::string get_target_browser_url(const std::string& url, std::string_view key);
std::string get_server_name(std::string_view address);

class WelcomeFrames {
public:
    WelcomeFrames(CWebControl& leftView, CWebControl& rightView);
    WelcomeFrames(const WelcomeFrames&) = delete;
    ~WelcomeFrames();

    static void navigate_internal(const std::string& url); // for links that begin with "left" or "right"

    void WriteLeftFrameTarget() { WriteTarget(left, "global_left_frame", "setLeftFrame"); }
    void WriteRightFrameTarget() { WriteTarget(right, "global_right_frame", "setRightFrame"); }
    void IFrameLoaded(); // one from the network

private:
    struct Side {
        CWebControl& view;
        std::string online, offline; // addresses
    };

    void CheckServer(const std::string& host);
    void WriteTarget(const Side& side, const char* variable, const char* function) const;
    void GoOfflineIn(double seconds);
    void StopTimer();

    Side left, right;
    bool online = false;
    int framesLoaded = 0;
    EventLoopTimerRef timer = nullptr;
};
