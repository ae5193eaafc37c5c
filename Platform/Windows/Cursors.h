// Cursors and colour icons, as resources hold them and as pictures.
#pragma once

#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Host/Host.h"

struct Cursor {
    uint16_t data[16] = {};
    uint16_t mask[16] = {};
    Point hotSpot;
};
using CursPtr = Cursor*;
using CursHandle = Cursor**;

// A colour cursor. Its pixels go through the map's colour table at the moment when it is set.
struct CCrsr {
    int16_t crsrType = 0;
    PixMapHandle crsrMap = nullptr; // indexed, owns its pixels
    uint16_t crsr1Data[16] = {};
    uint16_t crsrMask[16] = {};
    Point crsrHotSpot;
    std::vector<uint8_t> indexes; // the map's pixels
};
using CCrsrHandle = CCrsr**;

struct CIcon {
    PixMap iconPMap; // indexed; both maps point into the storage below
    BitMap iconMask;
    std::vector<uint8_t> indexes;
    std::vector<uint8_t> maskBits;
};
using CIconHandle = CIcon**;

Cursor* GetQDGlobalsArrow(Cursor* arrow);
// Resources 'CURS', 'crsr' and 'cicn'; null when missing or damaged.
CursHandle GetCursor(int16_t id);
CCrsrHandle GetCCursor(int16_t id);
CIconHandle GetCIcon(int16_t id);
void DisposeCIcon(CIconHandle icon);
void PlotCIcon(const Rect* rect, CIconHandle icon);

// Shown at once, also during a drag.
void InitCursor();
void SetCursor(const Cursor* cursor);
void SetCCursor(CCrsrHandle cursor);

HostCursor ImageOfCursor(const Cursor& cursor);
HostCursor ImageOfCCursor(CCrsrHandle cursor);
