// A screen in memory. Input is played into it, and its time only moves when the program waits.
#pragma once

#include "Platform/Host/Host.h"

#include <deque>

class MemoryHost : public Host {
public:
    explicit MemoryHost(int width = 1440, int height = 900);

    // Adds input at the end; a time of 0 becomes the time at which it is read.
    void Play(HostInput input);
    // Called when the program waits and nothing is left to read. It may play more; false ends the program's input.
    std::function<bool()> idle;
    void Advance(double seconds) { now += seconds; }
    const std::vector<uint32_t>& Picture() const { return picture; }
    int Width() const { return width; }
    int Height() const { return height; }
    const HostCursor& Cursor() const { return cursor; }
    const std::string& Title() const { return title; }
    const std::vector<std::string>& Links() const { return links; }
    int Beeps() const { return beeps; }
    // Puts something on the clipboard as another program would.
    void SetForeignClipboard(const std::string& type, std::vector<uint8_t> data);
    size_t PixelsShown() const { return pixelsShown; } // counted over all calls of Show

    double Now() override { return now; }
    std::optional<HostInput> Next(double seconds) override;
    HostRect ScreenSize() override { return {0, 0, width, height}; }
    void Show(const uint32_t* pixels, int stride, std::span<const HostRect> changed) override;
    void SetTitle(const std::string& text) override { title = text; }
    void SetCursor(const HostCursor& picture) override { cursor = picture; }
    void SetFullScreen(bool) override {}
    void SetTextPlace(int, int, int) override {}
    bool DarkDesktop() override { return true; }
    void Beep() override { ++beeps; }
    bool OpenLink(const std::string& address) override;
    double DoubleClickSeconds() override { return 0.5; }
    std::vector<std::string> ClipboardTypes() override;
    std::vector<uint8_t> ClipboardData(const std::string& type) override;
    void OfferClipboard(std::vector<std::string> types,
                        std::function<std::vector<uint8_t>(const std::string& type)> provide) override;

private:
    int width, height;
    double now = 1;
    std::deque<HostInput> inputs;
    std::vector<uint32_t> picture;
    HostCursor cursor;
    std::string title;
    std::vector<std::string> links;
    int beeps = 0;
    size_t pixelsShown = 0;
    std::vector<std::string> offered;
    std::function<std::vector<uint8_t>(const std::string&)> provider;
};
