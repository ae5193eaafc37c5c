// The pen and the mouse as strokes read them: every sample with its own time, place and pressure, kept from the moment
// it arrives until it is read.
#pragma once

#include "Platform/Events/CarbonEvents.h"

#include <deque>
#include <optional>

// The end of a pen, or another thing that points.
enum class CursorType : uint8_t {
    Pen = 1,
    Eraser = 2,
    Cursor = 3,
    Airbrush = 4,
    ArtPen = 5,
    ArtPenEraser = 6,
    Unknown = 7
};

// A sample. What the device cannot tell has its neutral value, and its has_ flag is off.
struct TQzScaledTabletPacket {
    bool is_tablet = false;
    bool button_down = false;
    bool eraser = false;
    bool has_pressure = false;
    bool has_wheel = false;
    bool has_tilt = false; // altitude and bearing
    bool has_z = false;
    bool has_rotation = false;
    CursorType cursor_type = CursorType::Unknown;
    uint32_t event_time = 0;    // ticks
    int16_t pressure_level = 0; // 0 to TQzTablet::kPressureLevels - 1
    double x = 0, y = 0;        // on the whole screen, with fractions
    double z = 0;
    // 0 to 1
    double pressure = 1;
    double wheel = 0;
    double altitude = 0; // 0 upright
    double bearing = 0;
    double rotation = 0;
};

// A pen came near or went away.
struct TQzTabletEventData {
    enum Change : uint8_t { none, entering, leaving };
    Change change = none;
    CursorType cursor_type = CursorType::Unknown;
    // Tell one physical pen from another.
    uint32_t serial_number = 0;
    uint32_t vendor_pointer_type = 0;
};

class TQzTablet {
public:
    static constexpr int16_t kPressureLevels = 4096;

    TQzTablet();
    ~TQzTablet();
    TQzTablet(const TQzTablet&) = delete;
    TQzTablet& operator=(const TQzTablet&) = delete;

    bool HasTablet() const { return handler != nullptr; }
    int16_t GetPressureLevels() const { return kPressureLevels; }

    // Reading begins with the press of that time (ticks) and place; false when it is not there.
    bool SyncOSMouseDown(uint32_t time, int32_t h, int32_t v);
    // A sample has arrived that was not read yet.
    bool HasSample();
    // The next sample. Without a new one the last comes again, with the button as it is now.
    TQzScaledTabletPacket ReadScaledPacket();
    // Where the pointer is while no button is down; false before it has moved.
    bool ReadScaledHoverPacket(TQzScaledTabletPacket& packet) const;

    bool HasNewProximityEvent() const { return !changes.empty(); }
    // The oldest change not told yet.
    TQzTabletEventData ProximityChangeHook();

private:
    struct Sample : TQzScaledTabletPacket {
        bool is_press = false;
        Point where;
    };

    static OSStatus HandleEvent(EventHandlerCallRef, EventRef event, void* tablet);
    void Note(EventRef event);
    void NoteProximity(const TabletProximityRec& record);
    void AddPen(const TabletPointRec& point, Sample& sample);
    void TakeWaitingDrag();

    std::deque<Sample> samples; // not read yet
    Sample last;
    std::optional<Sample> hover;
    std::deque<TabletProximityRec> changes;
    TabletProximityRec near; // the pen in use
    bool turns = false;      // it has told how it is turned, as few can
    EventHandlerRef handler = nullptr;
};

// The program's one tablet; lives from the start to quitting.
extern std::unique_ptr<TQzTablet> tablet;
extern bool wacom_available;
void test_wacom();
void close_wacom();

// How a pen leans, from its tilts in degrees: altitude and bearing from 0 to 1.
struct PenLean {
    double altitude = 0, bearing = 0;
};
PenLean LeanOfTilt(int tiltX, int tiltY);
