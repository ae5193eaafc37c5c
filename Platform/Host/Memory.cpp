/*
 * Stands in for a desktop: what Play queues comes out of Next in order, and what the program
 * paints lands in a picture through Show. Resize and SetForeignClipboard change the state first
 * and then queue an input, so the program hears of them as of any other. Both clocks count from
 * the same number, now.
 */
#include "Platform/Host/Memory.h"

namespace {

constexpr double kLook = 0.00001;
constexpr int64_t kFirstDay = 1'767'225'600; // the first of January 2026

} // namespace

MemoryHost::MemoryHost(int width, int height) : width(width), height(height), picture(size_t(width) * height) {}

double MemoryHost::SecondsSinceStart() { return now += kLook; }
int64_t MemoryHost::UnixTime() { return kFirstDay + static_cast<int64_t>(now); }

std::optional<HostInput> MemoryHost::Next(double seconds) {
    // The idle function may play input, so the queue is looked at again afterwards. It can shorten
    // the wait but not stretch it: of 2 seconds, an answer of 0.5 lets 0.5 pass.
    if (inputs.empty() && seconds > 0 && !gone) now += idle ? std::min(seconds, idle(seconds)) : seconds;
    if (inputs.empty()) return {};
    HostInput input = std::move(inputs.front());
    inputs.pop_front();
    if (input.time == 0) input.time = now;
    // An input with an earlier time of its own doesn't turn the clock back: at 5, one of 3 leaves
    // 5.
    now = std::max(now, input.time);
    if (input.kind == HostInput::Kind::pointerMove) pointer = input.x;
    return input;
}

std::optional<HostRect> MemoryHost::PartWithPointer() {
    if (!meeting) return {};
    // The column itself belongs to the right part: with 720, a pointer at 719 is on the left.
    return pointer < meeting ? HostRect{0, 0, meeting, height} : HostRect{meeting, 0, width, height};
}

void MemoryHost::Resize(int newWidth, int newHeight) {
    width = newWidth;
    height = newHeight;
    picture.assign(size_t(width) * height, 0);
    HostInput input;
    input.kind = HostInput::Kind::resize;
    input.width = width;
    input.height = height;
    Play(std::move(input));
}

void MemoryHost::Show(const uint32_t* pixels, int stride, std::span<const HostRect> changed) {
    for (const HostRect& area : changed) {
        // An area from -10 to 20 copies and counts 20 pixels a row.
        const int left = std::max(0, area.left), right = std::min(width, area.right);
        if (left >= right) continue;
        for (int y = std::max(0, area.top); y < std::min(height, area.bottom); ++y) {
            std::copy(pixels + ptrdiff_t(y) * stride + left, pixels + ptrdiff_t(y) * stride + right,
                      picture.begin() + ptrdiff_t(y) * width + left);
            pixelsShown += right - left;
        }
    }
}

void MemoryHost::SetForeignClipboard(const std::string& type, std::vector<uint8_t> data) {
    offered = {type};
    provider = [data = std::move(data)](const std::string&) { return data; };
    HostInput input;
    input.kind = HostInput::Kind::clipboardChanged;
    Play(std::move(input));
}

std::vector<uint8_t> MemoryHost::ClipboardData(const std::string& type) {
    // Before the first offer the provider is empty, but so is the list, and it isn't called.
    return std::ranges::find(offered, type) != offered.end() ? provider(type) : std::vector<uint8_t>();
}

void MemoryHost::OfferClipboard(std::vector<std::string> types,
                                std::function<std::vector<uint8_t>(const std::string& type)> provide) {
    offered = std::move(types);
    provider = std::move(provide);
}

std::unique_ptr<Camera> MemoryHost::OpenCamera() {
    struct Still : Camera {
        std::optional<CameraFrame> Next() override { return frame; }
        std::optional<CameraFrame> frame;
    };
    auto camera = std::make_unique<Still>();
    // A later SetCamera doesn't reach a camera that is already open.
    camera->frame = sight;
    return camera;
}
