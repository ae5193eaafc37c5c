#include "Source/strokes/StrokeTokens.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Time.h"
#include "Source/Core/Alerts.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/strokes/StrokeDriver.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <vector>

namespace {

constexpr size_t kMostPoints = 20; // in a token

// How a token holds its points: the first one whole, the others by their steps from point to point.
enum PointFlags : uint16_t {
    kLongX = 0x0001,
    kLongY = 0x0002,
    kTiltChanges = 0x0004,
    kBearingChanges = 0x0008,
    kWheelChanges = 0x0010,
    kRotationChanges = 0x0020,
};
struct pen_value {
    Fixed BrushSavePnt::* member;
    uint16_t flag;
};
constexpr pen_value kPenValues[] = {{&BrushSavePnt::tilt, kTiltChanges},
                                    {&BrushSavePnt::bearing, kBearingChanges},
                                    {&BrushSavePnt::rotation, kRotationChanges},
                                    {&BrushSavePnt::wheel, kWheelChanges}};
constexpr Fixed kFull = kFixedOne; // of a pen value
constexpr int32_t kPointSize = 32;

std::vector<BrushSavePnt> waiting;

// --- Recording. A point's eight numbers are stored in this order.

std::array<int32_t, 8> numbers_of(const BrushSavePnt& p) {
    return {p.x, p.y, p.time, p.pressure, p.tilt, p.bearing, p.wheel, p.rotation};
}
BrushSavePnt point_of(const std::array<int32_t, 8>& n) {
    return {.x = n[0], .y = n[1], .time = n[2], .pressure = n[3], .tilt = n[4], .bearing = n[5], .wheel = n[6], .rotation = n[7]};
}

class TokenPut {
public:
    explicit TokenPut(session_channel* channel) : channel_(channel) {}
    template <typename T>
    void operator()(const T& value, int16_t type) const {
        channel_ ? token_put_inner(channel_, &value, sizeof value, type) : token_put(&value, sizeof value, type);
    }
    void header(int16_t token, uint16_t flags, int32_t payload) const {
        (*this)(token_header{token, flags, kTokenHeaderSize + payload}, kItemHeader);
    }
    void byte(int value) const { (*this)(static_cast<uint8_t>(value), kItemBytes); }
    void word(int value) const { (*this)(static_cast<uint16_t>(value), kItemShorts); }

private:
    session_channel* channel_;
};

uint16_t flags_of(const std::vector<BrushSavePnt>& points) {
    constexpr int32_t kFarthest = 0x7FFFFE;
    const auto is_far = [](Fixed from, Fixed to) { return std::abs(int64_t{to} - from) > kFarthest; };
    uint16_t flags = 0;
    for (size_t i = 1; i < points.size(); ++i) {
        if (is_far(points[i - 1].x, points[i].x)) flags |= kLongX;
        if (is_far(points[i - 1].y, points[i].y)) flags |= kLongY;
        for (const auto& [member, flag] : kPenValues)
            if (points[i].*member != points[0].*member) flags |= flag;
    }
    return flags;
}

int32_t step_size(uint16_t flags) {
    int32_t size = (flags & kLongX ? 4 : 2) + (flags & kLongY ? 4 : 2) + 2;
    for (const auto& [member, flag] : kPenValues)
        size += flags & flag ? 2 : 0;
    return size;
}

// The reference follows what a reader will see, so that what is cut off doesn't add up.
void put_distance(const TokenPut& put, bool exact, Fixed to, Fixed& reference) {
    if (exact) {
        put(static_cast<int32_t>(static_cast<uint32_t>(to) - static_cast<uint32_t>(reference)), kItemLongs);
        reference = to;
    } else {
        const int32_t step = (to - reference) >> 8;
        put.word(step);
        reference += step * 256;
    }
}

void flush(session_channel* channel, std::vector<BrushSavePnt>& points) {
    if (points.empty()) return;
    const TokenPut put(channel);
    if (points.size() == 1) {
        put.header(token_point_9, 0, kPointSize);
        put(numbers_of(points[0]), kItemLongs);
    } else {
        const uint16_t flags = flags_of(points);
        const auto steps = static_cast<int32_t>(points.size() - 1);
        put.header(token_stroke_multipoint_9, flags, 2 + kPointSize + steps * step_size(flags));
        put.word(steps + 1);
        put(numbers_of(points[0]), kItemLongs);
        Fixed x = points[0].x, y = points[0].y;
        for (size_t i = 1; i < points.size(); ++i) {
            const BrushSavePnt& p = points[i];
            put_distance(put, flags & kLongX, p.x, x);
            put_distance(put, flags & kLongY, p.y, y);
            put.byte(std::min(p.time - points[i - 1].time, 255));
            put.byte(std::min(p.pressure, 0xFFFF) >> 8);
            for (const auto& [member, flag] : kPenValues)
                if (flags & flag) put.word(std::min(p.*member, 0xFFFF));
        }
    }
    points.clear();
}

} // namespace

void rec_stroke_start() {
    waiting.clear();
    rec_token(token_stroke_start);
}

void rec_point(BrushSavePnt* p) {
    waiting.push_back(*p);
    if (waiting.size() == kMostPoints) flush(nullptr, waiting);
}

void rec_stroke_end() {
    flush(nullptr, waiting);
    rec_token(token_stroke_end);
}
