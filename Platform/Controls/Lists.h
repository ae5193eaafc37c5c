// Lists of cells in rows and columns with scroll bars. A cell keeps a few bytes of the program's; a definition
// procedure may draw them.
#pragma once

#include "Platform/Events/EventQueue.h"

struct GrafPort;
using CGrafPtr = GrafPort*;
struct Window;
using WindowRef = Window*;
struct Control;
using ControlRef = Control*;

using Cell = Point; // v the row, h the column, from 0
using ListBounds = Rect;

struct ListRec;
using ListPtr = ListRec*;
using ListHandle = ListRec**;
using ListRef = ListHandle;

// Messages of a definition procedure.
inline constexpr int16_t lInitMsg = 0;
inline constexpr int16_t lDrawMsg = 1;
inline constexpr int16_t lHiliteMsg = 2;
inline constexpr int16_t lCloseMsg = 3;
// `offset` and `length` say where the cell's bytes lie in *(*list)->cells.
using ListDefProcPtr = void (*)(int16_t message, bool selected, Rect* area, Cell cell, int16_t offset, int16_t length,
                                ListHandle list);
using ListDefUPP = ListDefProcPtr;

inline constexpr int8_t lOnlyOne = -128;
inline constexpr int8_t lNoNilHilite = 2;

// The open part of a list; the layer keeps more behind it.
struct ListRec {
    Rect rView; // without the scroll bars
    CGrafPtr port = nullptr;
    Point cellSize;
    ListBounds visible;
    ControlRef vScroll = nullptr;
    ControlRef hScroll = nullptr;
    int8_t selFlags = 0; // lOnlyOne, lNoNilHilite
    bool lActive = true;
    ListBounds dataBounds;
    Handle cells = nullptr;     // the bytes of all cells
    void* userHandle = nullptr; // the program's own, a full pointer
    void* refCon = nullptr;
};

struct ListDefSpec {
    ListDefProcPtr procedure = nullptr; // null draws the cell's bytes as text
};

OSStatus CreateCustomList(const Rect* view, const ListBounds* data, Point cellSize, const ListDefSpec* definition,
                          WindowRef window, bool drawIt, bool hasGrow, bool scrollHorizontal, bool scrollVertical,
                          ListHandle* list);
// The form with texts in the cells.
ListHandle LNew(const Rect* view, const ListBounds* data, Point cellSize, ListDefProcPtr definition, WindowRef window,
                bool drawIt, bool hasGrow, bool scrollHorizontal, bool scrollVertical);
void LDispose(ListHandle list);

int16_t LAddRow(int16_t count, int16_t beforeRow, ListHandle list);
// A count of 0 takes all rows.
void LDelRow(int16_t count, int16_t fromRow, ListHandle list);
void LSetCell(const void* data, int16_t length, Cell cell, ListHandle list);

void LSetSelect(bool select, Cell cell, ListHandle list);
// With `next` the first selected cell from `cell` on, else whether `cell` itself is selected.
bool LGetSelect(bool next, Cell* cell, ListHandle list);

// Tracks the pointer in cells and scroll bars until release; true for a double click.
bool LClick(Point local, uint16_t modifiers, ListHandle list);
// Arrows, page keys, home, end and the first letters of a text choose cells; false for other keys.
bool LKey(const EventRecord& event, ListHandle list);

void LRect(Rect* area, Cell cell, ListHandle list);
void LScroll(int16_t columns, int16_t rows, ListHandle list);
void LAutoScroll(ListHandle list);
void LSetDrawingMode(bool drawIt, ListHandle list);
void LUpdate(RgnHandle area, ListHandle list);
