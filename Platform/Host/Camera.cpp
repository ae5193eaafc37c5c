/*
 * Reads live pictures from a camera through Linux's V4L2 interface. The first usable device is
 * opened, asked for YUYV at the size it already has, and made to stream into buffers that it
 * shares with the program. Each request for a frame waits for a filled buffer, converts it to RGB
 * and hands the buffer back. When opening fails halfway, destroying the object undoes what was
 * done so far.
 */
#include "Platform/Host/Camera.h"

#include <algorithm>
#include <fcntl.h>
#include <linux/videodev2.h>
#include <poll.h>
#include <span>
#include <string>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <unistd.h>

namespace {

int OpenFirstDevice() {
    constexpr int kMostDevices = 16;
    constexpr uint32_t kNeeded = V4L2_CAP_VIDEO_CAPTURE | V4L2_CAP_STREAMING;
    for (int n = 0; n < kMostDevices; ++n) {
        const int device = open(("/dev/video" + std::to_string(n)).c_str(), O_RDWR | O_NONBLOCK | O_CLOEXEC);
        if (device < 0) continue;
        v4l2_capability able{};
        // device_caps speaks of this node alone; one camera may have several, and not each of them
        // delivers pictures.
        if (ioctl(device, VIDIOC_QUERYCAP, &able) == 0 && (able.device_caps & kNeeded) == kNeeded) return device;
        close(device);
    }
    return -1;
}

// Video levels: brightness from 16 to 235, and two differences around 128.
uint32_t PixelOf(int brightness, int blue, int red) {
    // Counted in 256ths, with 128 added for rounding. Without colour, brightness 16 gives 128 >> 8
    // = 0 and 235 gives 65390 >> 8 = 255; what lies beyond is clamped.
    const int light = 298 * (brightness - 16) + 128, u = blue - 128, v = red - 128;
    const auto level = [](int value) { return static_cast<uint32_t>(std::clamp(value >> 8, 0, 255)); };
    return level(light + 409 * v) << 16 | level(light - 100 * u - 208 * v) << 8 | level(light + 516 * u);
}

class VideoDevice : public Camera {
public:
    ~VideoDevice() override {
        for (const std::span<uint8_t> memory : buffers)
            munmap(memory.data(), memory.size());
        if (device >= 0) close(device);
    }

    bool Start() {
        v4l2_format asked{};
        asked.type = V4L2_BUF_TYPE_VIDEO_CAPTURE;
        if (!Ask(VIDIOC_G_FMT, &asked)) return false;
        asked.fmt.pix.pixelformat = V4L2_PIX_FMT_YUYV;
        // A driver may accept the call and put another format into the record, so the answer is
        // checked, too.
        if (!Ask(VIDIOC_S_FMT, &asked) || asked.fmt.pix.pixelformat != V4L2_PIX_FMT_YUYV) return false;
        format = asked.fmt.pix;
        format.width &= ~1u; // two pixels share their colour
        format.bytesperline = std::max(format.bytesperline, 2 * format.width);
        v4l2_requestbuffers request{};
        request.count = 2, request.type = asked.type, request.memory = V4L2_MEMORY_MMAP;
        if (!Ask(VIDIOC_REQBUFS, &request)) return false;
        // The driver may grant another number than 2. Each buffer is queued before streaming
        // starts, since only queued ones are filled.
        for (uint32_t index = 0; index < request.count; ++index) {
            v4l2_buffer buffer = Buffer(index);
            // Next reads height rows of bytesperline bytes without checking again, so a shorter
            // buffer must not pass.
            if (!Ask(VIDIOC_QUERYBUF, &buffer) || buffer.length < format.bytesperline * format.height) return false;
            void* memory = mmap(nullptr, buffer.length, PROT_READ, MAP_SHARED, device, buffer.m.offset);
            if (memory == MAP_FAILED) return false;
            buffers.emplace_back(static_cast<uint8_t*>(memory), buffer.length);
            if (!Ask(VIDIOC_QBUF, &buffer)) return false;
        }
        return Ask(VIDIOC_STREAMON, &asked.type);
    }

    std::optional<CameraFrame> Next() override {
        constexpr int kMostMilliseconds = 3000;
        pollfd waiting{device, POLLIN, 0};
        v4l2_buffer buffer = Buffer(0);
        if (poll(&waiting, 1, kMostMilliseconds) <= 0 || !Ask(VIDIOC_DQBUF, &buffer)) return {};
        CameraFrame frame{static_cast<int>(format.width), static_cast<int>(format.height), {}};
        for (uint32_t y = 0; y < format.height; ++y) {
            // Four bytes hold two pixels: brightness, blue, brightness, red. Both pixels share the
            // two colour values.
            const uint8_t* pair = &buffers[buffer.index][y * format.bytesperline];
            for (uint32_t x = 0; x < format.width; x += 2, pair += 4)
                for (const int brightness : {pair[0], pair[2]})
                    frame.pixels.push_back(PixelOf(brightness, pair[1], pair[3]));
        }
        // Only after the copy, for the driver may overwrite the buffer from now on.
        Ask(VIDIOC_QBUF, &buffer);
        return frame;
    }

private:
    bool Ask(size_t request, void* record) const { return ioctl(device, request, record) == 0; }
    static v4l2_buffer Buffer(uint32_t index) {
        v4l2_buffer buffer{};
        buffer.index = index, buffer.type = V4L2_BUF_TYPE_VIDEO_CAPTURE, buffer.memory = V4L2_MEMORY_MMAP;
        return buffer;
    }

    const int device = OpenFirstDevice();
    v4l2_pix_format format{};
    std::vector<std::span<uint8_t>> buffers;
};

} // namespace

bool HasVideoDevice() {
    const int device = OpenFirstDevice();
    return device >= 0 && close(device) == 0;
}

std::unique_ptr<Camera> OpenVideoDevice() {
    auto camera = std::make_unique<VideoDevice>();
    return camera->Start() ? std::move(camera) : nullptr;
}
