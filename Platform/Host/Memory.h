// A screen in memory. Input is played into it, and its time moves only while the program waits, and by a hair each time
// that it looks at the clock, so that loops on the clock end.
#pragma once

#include "Platform/Host/Host.h"

#include <deque>

class MemoryHost : public Host, private ClockSource {
public:
    explicit MemoryHost(int width = 1440, int height = 900);

    // Adds input at the end; a time of 0 becomes the time at which it is read.
    void Play(HostInput input) { inputs.push_back(std::move(input)); }
    // Called when the program is about to wait up to so long and nothing is left to read. It may play more; it answers
    // how long the wait is.
    std::function<double(double seconds)> idle;
    // No input will follow what is left: loops that wait for the user end.
    void Leave() { gone = true; }
    void Resize(int newWidth, int newHeight);

    int Width() const { return width; }
    int Height() const { return height; }
    const std::vector<uint32_t>& Picture() const { return picture; } // 0xRRGGBB
    size_t PixelsShown() const { return pixelsShown; }               // by all calls of Show together
    const HostCursor& Cursor() const { return cursor; }
    const std::string& Title() const { return title; }
    void SetDark(bool on) { dark = on; }
    // The window lies over two monitors, which meet in this column; 0: over one.
    void SetMonitorsMeet(int column) { meeting = column; }
    int Beeps() const { return beeps; }
    // Plugs in a camera that always sees this.
    void SetCamera(CameraFrame frame) { sight = std::move(frame); }
    // Puts something on the clipboard as another program would.
    void SetForeignClipboard(const std::string& type, std::vector<uint8_t> data);

    ClockSource* Clock() override { return this; }
    std::optional<HostInput> Next(double seconds) override;
    bool Gone() override { return gone && inputs.empty(); }
    HostRect ScreenSize() override { return {0, 0, width, height}; }
    std::optional<HostRect> PartWithPointer() override;
    void Show(const uint32_t* pixels, int stride, std::span<const HostRect> changed) override;
    void SetTitle(const std::string& text) override { title = text; }
    void SetCursor(const HostCursor& picture) override { cursor = picture; }
    void SetFullScreen(bool) override {}
    void SetTextPlace(int, int, int) override {}
    bool DarkDesktop() override { return dark; }
    void Beep() override { ++beeps; }
    double DoubleClickSeconds() override { return 0.5; }
    bool HasCamera() override { return sight.has_value(); }
    std::unique_ptr<Camera> OpenCamera() override;
    std::vector<std::string> ClipboardTypes() override { return offered; }
    std::vector<uint8_t> ClipboardData(const std::string& type) override;
    void OfferClipboard(std::vector<std::string> types,
                        std::function<std::vector<uint8_t>(const std::string& type)> provide) override;

private:
    double SecondsSinceStart() override;
    int64_t UnixTime() override;

    int width, height;
    int meeting = 0;
    double pointer = 0; // its column
    double now = 1;
    bool gone = false;
    std::deque<HostInput> inputs;
    std::vector<uint32_t> picture;
    size_t pixelsShown = 0;
    HostCursor cursor;
    std::string title;
    int beeps = 0;
    std::optional<CameraFrame> sight;
    bool dark = true;
    std::vector<std::string> offered;
    std::function<std::vector<uint8_t>(const std::string&)> provider;
};
