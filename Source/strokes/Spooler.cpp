/*
 * Turns tablet samples into stroke points. A press brings the pressure table up to date and lines
 * the tablet up with the mouse event; after that dragEvent delivers points until a packet says
 * that the pen is up. stroke_done carries that state between the calls, and hovering goes through
 * the same conversion without touching it. The curve arithmetic at the end stands apart from the
 * sampling.
 */
#include "Source/strokes/Spooler.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Drawing/QuickDraw.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/Shell/BrushTracking.h"
#include "Source/Tablet/Tablet.h"
#include "Source/brushcontrols/MediaControls.h"
#include "Source/strokes/StrokeDriver.h"

std::unique_ptr<CSpooler> CSpooler::mpInstance;

CSpooler& CSpooler::getInstance() {
    // Made on first use, so a call after dispose() would build a fresh one.
    if (!mpInstance) mpInstance = std::make_unique<CSpooler>();
    return *mpInstance;
}

void CSpooler::dispose() { mpInstance.reset(); }

void CSpooler::init() { tableCalc(true); }

// Each level's share of the highest is divided by scale, capped at 1 and raised to power. Five
// levels with a scale of 0.5 and a power of 1 give 0, 0.5, 1, 1, 1.
std::vector<Fixed> PressureTable(int levels, Fixed scale, Fixed power) {
    const int last = levels - 1;
    // A device with at most two levels has no gradation to map, so both entries are full pressure.
    if (last <= 1) return {kFixedOne, kFixedOne};
    std::vector<Fixed> table;
    for (int i = 0; i <= last; ++i) {
        const Fixed share = std::min(FixedQuotient(FixRatio(i, last), scale), kFixedOne);
        table.push_back(std::clamp(FixedPower(share, power), 0, kFixedOne));
    }
    return table;
}

void CSpooler::tableCalc(bool force) {
    if (!wacom_available) return;
    const int levels = tablet->GetPressureLevels();
    // The level count doesn't reveal a change of pscale or ppower, which is what `force` is for.
    if (!force && levels == table_levels) return;
    table_levels = levels;
    pressure_table = PressureTable(levels, pscale, ppower);
}

void CSpooler::mouseDown(Point local, uint32_t time) {
    tableCalc(false);
    LocalToGlobal(&local);
    // A missing tablet counts as a finished stroke, so dragEvent returns before it uses the
    // pointer.
    stroke_done = !tablet || !tablet->SyncOSMouseDown(time, local.h, local.v);
}

void CSpooler::mouseUp() { BrushSubstitution::instance().switchToMain(); }

bool CSpooler::dragEvent(BrushSavePnt* p) {
    if (stroke_done) return false;
    if (!tablet->HasSample()) {
        constexpr double kTick = 1.0 / 60;
        show_waiting_paint();
        PumpUntil([] { return tablet->HasSample(); }, {.timeout = kTick, .timers = true});
    }
    const TQzScaledTabletPacket packet = tablet->ReadScaledPacket();
    convertPacket(packet, p);
    // The packet that reports the lifted pen still fills *p, although the answer is false.
    stroke_done = !packet.button_down;
    return packet.button_down;
}

bool CSpooler::moveEvent(BrushSavePnt* p) {
    TQzScaledTabletPacket packet;
    if (!tablet || !tablet->ReadScaledHoverPacket(packet)) return false;
    convertPacket(packet, p);
    return true;
}

void CSpooler::convertPacket(const TQzScaledTabletPacket& packet, BrushSavePnt* p) const {
    const bool has_pressure = packet.has_pressure && !pressure_table.empty();
    // Brushes take 0 for what the device can't tell, and not for a pen that stands upright. The stroke may be played
    // with another one than the current.
    const auto told = [](double value) { return std::max(to_fixed(value), 1); };
    const auto level = std::clamp<int>(packet.pressure_level, 0, static_cast<int>(pressure_table.size()) - 1);
    *p = {.x = DoubleToFixed(packet.x),
          .y = DoubleToFixed(packet.y),
          .time = static_cast<int32_t>(packet.event_time),
          .pressure = has_pressure ? pressure_table[static_cast<size_t>(level)] : global_mouse_pressure,
          .tilt = packet.has_tilt ? told(packet.altitude) : to_fixed(bdef.mouse_tilt),
          .bearing = packet.has_tilt ? told(packet.bearing) : to_fixed(bdef.mouse_bearing),
          .wheel = packet.has_wheel ? to_fixed(packet.wheel) : global_mouse_wheel,
          .rotation = packet.has_rotation ? told(packet.rotation) : 0};
}

void CubicCurve::CatmullGeomToCoef() {
    a = static_cast<float>(-0.5 * g0 + 1.5 * g1 - 1.5 * g2 + 0.5 * g3);
    b = static_cast<float>(g0 - 2.5 * g1 + 2.0 * g2 - 0.5 * g3);
    c = static_cast<float>(-0.5 * g0 + 0.5 * g2);
    d = g1;
}
