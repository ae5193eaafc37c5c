/*
 * Sets up the one screen device, remembers which device is current, and makes the pixel maps,
 * colour tables and offscreen worlds that drawing goes to. The main device is made on first use;
 * SetMainScreen then gives it its size and the caller's pixels, and derives the desktop region
 * from them. An offscreen world is an ordinary port whose own pixel map has been given other
 * bounds and, in one case, other pixels. Device and port are set together through SetGWorld.
 */
#include "Platform/Basics/Memory.h"
#include "Platform/Drawing/QuickDraw.h"

namespace {

// Bit 15 is the sign bit, so the flags become negative; TestDeviceAttribute still finds it,
// because shifting a negative number right keeps the bit.
constexpr int16_t kActive = static_cast<int16_t>(1 << 15);
constexpr int16_t kMainScreen = 1 << mainScreen, kScreenDevice = 1 << screenDevice;

GDHandle currentDevice = nullptr;
Region desktop;

GDHandle makeDevice(int16_t refNum) {
    auto device = new GDevice;
    device->gdRefNum = refNum;
    device->gdPMap = NewPixMap();
    return new GDPtr(device);
}

} // namespace

GDHandle GetMainDevice() {
    static GDHandle device = [] {
        GDHandle made = makeDevice(0);
        (*made)->gdFlags = static_cast<int16_t>(kActive | kMainScreen | kScreenDevice);
        return made;
    }();
    return device;
}

// Only the pointer to the pixels is stored, so they must outlive their use as the screen. With
// 1024 by 768 and a menu bar of 20, the desktop runs from row 20 to 768.
void SetMainScreen(int width, int height, uint32_t* pixels, int32_t rowBytes, int menuBarHeight) {
    GDevice& device = **GetMainDevice();
    SetRect(&device.gdRect, 0, 0, width, height);
    PixMap& map = **device.gdPMap;
    map.bounds = device.gdRect;
    map.baseAddr = reinterpret_cast<Ptr>(pixels);
    map.rowBytes = rowBytes;
    SetRectRgn(&desktop, 0, menuBarHeight, width, height);
}

// Hands over the damage gathered so far and leaves a fresh rectangle, so the same damage isn't
// reported twice.
Rect TakeScreenDamage() { return std::exchange((*GetMainDevice())->damage, {}); }
RgnHandle GetGrayRgn() { return &desktop; }

GDHandle GetDeviceList() { return GetMainDevice(); }
GDHandle GetNextDevice(GDHandle) { return nullptr; }
// Null stands for the main device, so SetGDevice(nullptr) goes back to the screen.
GDHandle GetGDevice() { return currentDevice ? currentDevice : GetMainDevice(); }
void SetGDevice(GDHandle device) { currentDevice = device; }

GDHandle NewGDevice(int16_t refNum, int32_t) { return makeDevice(refNum); }

void DisposeGDevice(GDHandle device) {
    // The main device lives in a static handle and must not be freed.
    if (!device || device == GetMainDevice()) return;
    // Without this GetGDevice would go on returning the freed handle.
    if (currentDevice == device) currentDevice = nullptr;
    DisposePixMap((*device)->gdPMap);
    delete *device;
    delete device;
}

bool TestDeviceAttribute(GDHandle device, int attribute) { return (*device)->gdFlags >> attribute & 1; }

// ---- Pixel maps and colour tables

PixMapHandle NewPixMap() { return new PixMapPtr(new PixMap); }

void DisposePixMap(PixMapHandle map) {
    if (!map) return;
    DisposeCTable((*map)->pmTable);
    delete *map;
    delete map;
}

Ptr GetPixBaseAddr(PixMapHandle map) { return (*map)->baseAddr; }
int32_t GetPixRowBytes(PixMapHandle map) { return (*map)->rowBytes; }

CTabHandle NewColorTable(int entries) {
    // Eight bytes of head come before the entries. ctSize holds the last index, not the count: 255
    // for 256 entries.
    Handle handle = NewHandleClear(8 + entries * static_cast<int>(sizeof(ColorSpec)));
    if (!handle) return nullptr;
    auto table = reinterpret_cast<CTabHandle>(handle);
    (*table)->ctSeed = GetCTSeed();
    (*table)->ctSize = static_cast<int16_t>(entries - 1);
    return table;
}
void DisposeCTable(CTabHandle table) { DisposeHandle(reinterpret_cast<Handle>(table)); }

uint32_t GetCTSeed() {
    static uint32_t seed = 1024; // below are the seeds of standard tables
    return ++seed;
}

// ---- Offscreen worlds

OSErr NewGWorld(GWorldPtr* world, int16_t depth, const Rect* bounds, CTabHandle, GDHandle, GWorldFlags) {
    *world = nullptr;
    // Depth 0 is taken as 32. The world is already null here, so a caller sees null after an
    // error.
    if ((depth != 32 && depth != 0) || EmptyRect(bounds)) return paramErr;
    CGrafPtr port = NewPort(RectWidthOf(*bounds), RectHeightOf(*bounds));
    PixMap& map = *port->ownMap;
    // Bounds need not start at zero: left 10 and right 110 make 100 columns, the first of which is
    // column 10.
    map.bounds = port->portRect = *bounds;
    map.order = PixelOrder::Bytes;
    // NewPort has already filled the pixels; they are swapped to agree with the order just set, so
    // 0xFF000000 becomes 0x000000FF.
    for (uint32_t& pixel : port->pixels)
        pixel = __builtin_bswap32(pixel);
    port->visible.setRect(*bounds);
    *world = port;
    return noErr;
}

OSErr NewGWorldFromPtr(GWorldPtr* world, uint32_t pixelFormat, const Rect* bounds, CTabHandle, GDHandle, GWorldFlags,
                       Ptr pixels, int32_t rowBytes) {
    *world = nullptr;
    if ((pixelFormat != kPixelFormatARGB && pixelFormat != 32) || EmptyRect(bounds)) return paramErr;
    // An empty port, since the pixels are the caller's; the map keeps just their address, so they
    // must last as long as the world is drawn in.
    CGrafPtr port = NewPort(0, 0);
    PixMap& map = *port->ownMap;
    map.bounds = port->portRect = *bounds;
    map.baseAddr = pixels;
    map.rowBytes = rowBytes;
    port->visible.setRect(*bounds);
    *world = port;
    return noErr;
}

void DisposeGWorld(GWorldPtr world) { DisposePort(world); }

void GetGWorld(CGrafPtr* port, GDHandle* device) {
    GetPort(port);
    *device = GetGDevice();
}
void SetGWorld(CGrafPtr port, GDHandle device) {
    SetPort(port);
    SetGDevice(device);
}
PixMapHandle GetGWorldPixMap(GWorldPtr world) { return GetPortPixMap(world); }
