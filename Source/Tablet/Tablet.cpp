/*
 * Collects mouse and tablet events into samples that the painting code reads one at a time. An
 * application event handler passes each event to Note, which queues presses, drags and releases
 * and keeps the latest move as the hover sample. Proximity records say which pen is near; AddPen
 * needs the latest one to know what a sample's pen data means. At a press, SyncOSMouseDown drops
 * the samples before it, and ReadScaledPacket then hands out the stroke until the button is up.
 * Tilt goes through a table that LeanOfTilt interpolates.
 */
#include "Source/Tablet/Tablet.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Events/PenTap.h"
#include "Source/Core/Utilities.h"

#include <numbers>

std::unique_ptr<TQzTablet> tablet;
bool wacom_available = false;

// The object is kept even when no tablet is found, since strokes with the mouse pass through it
// too.
void test_wacom() {
    tablet = std::make_unique<TQzTablet>();
    wacom_available = tablet->HasTablet();
}

void close_wacom() { tablet.reset(); }

// --- Tilt: a table in steps of 5 degrees, interpolated between them

namespace {

constexpr int kSteps = 15; // to each side
constexpr int kRow = 2 * kSteps + 1;
// Tilt is counted in units of which 7 make one step of the table.
constexpr int kUnitsPerStep = 7;

struct TiltCell {
    int32_t altitude = 0, bearing = 0; // 0 to 255
};

// Built at the first call and kept. Rows follow the vertical tilt, columns the horizontal one, and
// the upright pen lies in the middle.
const std::array<TiltCell, kRow * kRow>& TiltCells() {
    static const auto cells = [] {
        std::array<TiltCell, kRow * kRow> made;
        constexpr double kTurn = 2 * std::numbers::pi;
        for (int row = -kSteps; row <= kSteps; ++row)
            for (int column = -kSteps; column <= kSteps; ++column) {
                const double a = row * std::numbers::pi / 36, b = column * std::numbers::pi / 36;
                double bearing = std::atan2(a, b);
                // atan2 gives minus half a turn to half a turn; this moves the lower half up, so
                // that bearings run from 0 to a full turn.
                if (bearing < 0) bearing += kTurn;
                // Scaled so that 15 steps, or 75 degrees, give 255; the corners of the table go
                // beyond that and are clamped.
                const double altitude = std::sqrt(a * a + b * b) * 12 * 255 / (5 * std::numbers::pi);
                // One step each way lies at row 16, column 16: 17 units a step times the root of 2
                // gives altitude 24, and an eighth of a turn gives bearing 31.
                made[static_cast<size_t>((row + kSteps) * kRow + column + kSteps)] = {
                    std::clamp(Truncate<int32_t>(altitude), 0, 255),
                    std::clamp(Truncate<int32_t>(bearing * 255 / kTurn), 0, 255)};
            }
        return made;
    }();
    return cells;
}

struct TiltIndex {
    int step;
    double fraction;
};
TiltIndex IndexOfTilt(int tilt) {
    // Rounds down, also below zero, so that the fraction is never negative. A tilt of 10 gives
    // step 1 and 3/7; a tilt of -3 gives step -1 and 4/7.
    const int step = static_cast<int>(std::floor(tilt / double(kUnitsPerStep)));
    // Beyond the table the outermost cell holds, with nothing to interpolate.
    if (std::abs(step) > kSteps) return {step < 0 ? 0 : 2 * kSteps, 0};
    return {step + kSteps, (tilt - step * kUnitsPerStep) / double(kUnitsPerStep)};
}

struct Lean {
    double altitude, bearing;
};
Lean Between(const Lean& from, Lean to, double fraction) {
    // A bearing of 0 is also the end of the turn.
    if (to.bearing == 0 && from.bearing >= 129) to.bearing = 256;
    return {std::lerp(from.altitude, to.altitude, fraction), std::lerp(from.bearing, to.bearing, fraction)};
}

} // namespace

PenLean LeanOfTilt(int tiltX, int tiltY) {
    const TiltIndex x = IndexOfTilt(tiltX), y = IndexOfTilt(tiltY);
    const auto cell = [&](int right, int down) {
        // The neighbour of the last row or column is that row or column itself.
        const int column = std::min(x.step + right, 2 * kSteps), row = std::min(y.step + down, 2 * kSteps);
        const TiltCell& found = TiltCells()[static_cast<size_t>(row * kRow + column)];
        return Lean{double(found.altitude), double(found.bearing)};
    };
    // Blends along the vertical tilt in two neighbouring columns first, then between the two
    // results.
    const Lean lean =
        Between(Between(cell(0, 0), cell(0, 1), y.fraction), Between(cell(1, 0), cell(1, 1), y.fraction), x.fraction);
    // Between can reach 256, which gives 1 here and is turned back to 0, as both mean the same
    // direction.
    const double bearing = lean.bearing / 256;
    return {std::clamp(lean.altitude / 256, 0.0, 1.0), bearing >= 1 ? bearing - 1 : bearing};
}

// --- Samples as they arrive

namespace {

constexpr size_t kMostSamples = 10000;
enum : uint32_t { kHasZ = 0x200, kHasPressure = 0x400, kHasWheel = 0x800, kHasTiltAndRotation = 0x1000 };

CursorType TypeOf(const TabletProximityRec& pen) {
    constexpr uint16_t kWacom = 1386;
    const uint16_t type = pen.vendorPointerType;
    // The vendor's own type can tell an airbrush or an art pen from a pen. When it is missing,
    // only the pointer type is left to go by.
    if (pen.vendorID == kWacom && type != 0) {
        const bool isTip = pen.pointerType == 1;
        switch (type & 0x0F06) {
        case 0x0006:
            return CursorType::Cursor;
        case 0x0004:
            return CursorType::Airbrush;
        case 0x0906:
            return isTip ? CursorType::ArtPen : CursorType::ArtPenEraser;
        default:
            return isTip ? CursorType::Pen : CursorType::Eraser;
        }
    }
    switch (pen.pointerType) {
    case 1:
        return CursorType::Pen;
    case 2:
        return CursorType::Cursor;
    case 3:
        return CursorType::Eraser;
    default:
        return CursorType::Unknown;
    }
}

constexpr EventTypeSpec kEvents[] = {
    {kEventClassMouse, kEventMouseMoved},   {kEventClassMouse, kEventMouseDragged},
    {kEventClassMouse, kEventMouseDown},    {kEventClassMouse, kEventMouseUp},
    {kEventClassTablet, kEventTabletPoint}, {kEventClassTablet, kEventTabletProximity}};

} // namespace

TQzTablet::TQzTablet() { InstallApplicationEventHandler(HandleEvent, std::size(kEvents), kEvents, this, &handler); }

// The handler holds a pointer to this object, so it must not outlive it.
TQzTablet::~TQzTablet() { RemoveEventHandler(handler); }

OSStatus TQzTablet::HandleEvent(EventHandlerCallRef, EventRef event, void* tablet) {
    static_cast<TQzTablet*>(tablet)->Note(event);
    // The event is only looked at; reporting it as not handled lets it go on to the rest of the
    // program.
    return eventNotHandledErr;
}

void TQzTablet::Note(EventRef event) {
    // Asked of every event first, whatever its class, because a mouse event can carry a proximity
    // record as well.
    if (TabletProximityRec record; GetEventParameter(event, kEventParamTabletProximityRec, typeTabletProximityRec,
                                                     nullptr, sizeof record, nullptr, &record) == noErr)
        return NoteProximity(record);
    if (GetEventClass(event) != kEventClassMouse) return;

    Sample sample;
    const uint32_t kind = GetEventKind(event);
    sample.where = EventParameter<Point>(event, kEventParamMouseLocation, typeQDPoint);
    sample.x = sample.where.h;
    sample.y = sample.where.v;
    // In ticks, the same unit that SyncOSMouseDown compares.
    sample.event_time = EventTimeToTicks(GetEventTime(event));
    sample.is_press = kind == kEventMouseDown;
    sample.button_down = kind == kEventMouseDown || kind == kEventMouseDragged;
    if (TabletPointRec point; GetEventParameter(event, kEventParamTabletPointRec, typeTabletPointRec, nullptr,
                                                sizeof point, nullptr, &point) == noErr) {
        AddPen(point, sample);
        double place[2] = {};
        GetEventParameter(event, kEventParamPenPlace, typeHIPoint, nullptr, sizeof place, nullptr, place);
        sample.x = place[0];
        sample.y = place[1];
    }
    if (kind == kEventMouseMoved) {
        // A modifier key tells a pen's place once more, without the pen.
        if (sample.is_tablet || !hover || hover->where != sample.where) hover = sample;
        return;
    }
    // When nobody reads, the oldest sample makes room for the newest.
    if (samples.size() == kMostSamples) samples.pop_front();
    samples.push_back(sample);
}

// The point holds only readings. What the pen is able to measure, and its type, come from the
// proximity record, so that must have been noted before.
void TQzTablet::AddPen(const TabletPointRec& point, Sample& sample) {
    const auto unit = [](double value, double whole) { return std::clamp(value / whole, 0.0, 1.0); };
    sample.is_tablet = true;
    sample.eraser = near.pointerType == 3;
    sample.cursor_type = TypeOf(near);
    sample.has_z = near.capabilityMask & kHasZ;
    sample.has_pressure = near.capabilityMask & kHasPressure;
    sample.has_wheel = near.capabilityMask & kHasWheel;
    sample.has_tilt = near.capabilityMask & kHasTiltAndRotation;
    // One capability bit covers tilt and rotation together, so rotation is believed only after a
    // value other than 0 has come. From then on it holds, even when the pen turns back to 0.
    turns = turns || point.rotation != 0;
    sample.has_rotation = sample.has_tilt && turns;
    // Sixteen bits of pressure, 0 to 65535, become 0 to 4095.
    sample.pressure_level = static_cast<int16_t>(point.pressure >> 4);
    if (sample.has_z) sample.z = point.absZ;
    if (sample.has_pressure) sample.pressure = unit(sample.pressure_level, kPressureLevels - 1);
    // A negative wheel reading is clamped to 0. A pen without a wheel counts as fully open.
    sample.wheel = sample.has_wheel ? unit(point.tangentialPressure >> 3, kPressureLevels - 1) : 1;
    if (sample.has_tilt) {
        // The shift turns the signed 16 bits into -64 to 63, the units that the table expects.
        const PenLean lean = LeanOfTilt(point.tiltX >> 9, point.tiltY >> 9);
        sample.altitude = lean.altitude;
        sample.bearing = lean.bearing;
    }
    // Rotation comes in 64ths of a degree: 5760 is 90 degrees and gives 0.25.
    if (sample.has_rotation) sample.rotation = unit(point.rotation, 360 * 64);
}

// --- Reading

bool TQzTablet::SyncOSMouseDown(uint32_t time, int32_t h, int32_t v) {
    // Time and place together identify the press that the program got from the system among those
    // noted here.
    const auto press = std::ranges::find_if(samples, [&](const Sample& sample) {
        return sample.is_press && sample.event_time == time && sample.where.h == h && sample.where.v == v;
    });
    if (press == samples.end()) return false;
    // Older samples go, while the press itself stays as the first to be read. If no press matches,
    // the queue is left as it was.
    samples.erase(samples.begin(), press);
    // Lets each drag of the stroke arrive by itself instead of merged with others.
    // ReadScaledPacket turns merging on again when the button is up.
    SetMouseCoalescingEnabled(false, nullptr);
    return true;
}

// Whoever reads is busy, and the main loop hands out no events meanwhile. The release stays for it.
void TQzTablet::TakeWaitingDrag() {
    constexpr EventTypeSpec kDragOrUp[] = {{kEventClassMouse, kEventMouseDragged}, {kEventClassMouse, kEventMouseUp}};
    const EventRef next = FindQueuedEvent(std::size(kDragOrUp), kDragOrUp);
    if (!next) return;
    if (GetEventKind(next) == kEventMouseUp) return Note(next);
    EventRef drag = nullptr;
    // Takes the drag out of the queue without waiting. It won't reach the handler by that way, so
    // it is noted by hand, and it has to be released here.
    if (ReceiveNextEvent(1, kDragOrUp, kEventDurationNoWait, true, &drag) != noErr) return;
    Note(drag);
    ReleaseEvent(drag);
}

bool TQzTablet::HasSample() {
    // The system's queue is consulted only when no sample is left.
    if (samples.empty()) TakeWaitingDrag();
    return !samples.empty();
}

TQzScaledTabletPacket TQzTablet::ReadScaledPacket() {
    TakeWaitingDrag();
    // When the button is up already, the rest of the stroke waits in the queue.
    const bool down = !samples.empty() || Button();
    if (!down) TakeWaitingDrag();
    if (samples.empty()) {
        // With nothing new, the last sample is given again, with the button as it is now.
        last.button_down = down;
    } else {
        last = samples.front();
        samples.pop_front();
    }
    if (!last.button_down) SetMouseCoalescingEnabled(true, nullptr);
    return last;
}

bool TQzTablet::ReadScaledHoverPacket(TQzScaledTabletPacket& packet) const {
    // Without a hover sample the packet is left untouched and the result is false.
    if (hover) packet = *hover;
    return hover.has_value();
}

// --- Pens that come and go

void TQzTablet::NoteProximity(const TabletProximityRec& record) {
    if (record.pointerID != 0) return; // a second pen on the same tablet
    // Compared before near is overwritten: the same pen coming back keeps its known rotation,
    // another one has to show it anew.
    turns = turns && record.uniqueID == near.uniqueID;
    near = record;
    changes.push_back(record);
}

// Gives one change per call, oldest first, and an empty result when there is none.
TQzTabletEventData TQzTablet::ProximityChangeHook() {
    if (changes.empty()) return {};
    const TabletProximityRec record = changes.front();
    changes.pop_front();
    // A pen that leaves reports only that; type and numbers come with one that enters.
    if (!record.enterProximity) return {.change = TQzTabletEventData::leaving};
    return {TQzTabletEventData::entering, TypeOf(record), record.pointerSerialNumber, record.vendorPointerType};
}
