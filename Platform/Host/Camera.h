// A source of live pictures.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

struct CameraFrame {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels; // 0xRRGGBB
};

class Camera {
public:
    virtual ~Camera() = default;
    // Waits a moment for the next one; nothing when none comes.
    virtual std::optional<CameraFrame> Next() = 0;
};

// The machine's first camera. Looking for one does not turn it on; opening gives null when it can't be used.
bool HasVideoDevice();
std::unique_ptr<Camera> OpenVideoDevice();
